#pragma once

#include <vector>

#include "composites/QORCompositePtr.h"

class QORCompOutOfCore;
class QORIOJob;
class QORRep;
class QORSGContext;

// How a kind of composite is found: by its identifier, or faster by its tag.
class QORTraitRawInfo {
 public:
  enum QORECompositionMode {
    None = 0,
    Single = 1,    // a ring holds at most one
    Common = 2,    // the trait that all composites share
    Unplaced = 3,  // no ring takes it
    Manager = 4,   // a service of a context
  };
  static constexpr int NoTag = -1;
  static constexpr int TagCount = 22;
  static constexpr bool IsTag(int tag) { return tag >= 0 && tag < TagCount; }

  constexpr QORTraitRawInfo() = default;
  constexpr QORTraitRawInfo(const GUID& guid, int tag, QORECompositionMode mode)
      : _guid(guid), _tag(tag), _mode(mode) {}
  constexpr QORTraitRawInfo(const GUID& guid, QORECompositionMode mode)
      : QORTraitRawInfo(guid, NoTag, mode) {}
  // From the registry form; costs nothing at run time.
  consteval QORTraitRawInfo(const char* guid, int tag, QORECompositionMode mode)
      : QORTraitRawInfo(QORMakeGuid(guid), tag, mode) {}
  consteval QORTraitRawInfo(const char* guid, QORECompositionMode mode)
      : QORTraitRawInfo(guid, NoTag, mode) {}

  constexpr const GUID& GetTraitGUID() const { return _guid; }
  constexpr int GetTraitTag() const { return _tag; }
  constexpr QORECompositionMode GetCompositeMode() const { return _mode; }

  static constexpr QORTraitRawInfo NaTValue() { return {}; }

  // An order for containers; different kinds may be equivalent.
  friend constexpr bool operator<(const QORTraitRawInfo& a, const QORTraitRawInfo& b) {
    return a._guid.Data1 < b._guid.Data1;
  }

 private:
  GUID _guid{};
  int _tag = NoTag;
  QORECompositionMode _mode = None;
};

// What composites and rings tell each other.
enum QORERingOperation {
  QORRingFlush = 0,
  QORRingCompositeAdded = 1,
  QORRingCompositeRemoved = 2,
  QORRingDestroyed = 3
};
class QORRingEvt {
 public:
  explicit QORRingEvt(QORERingOperation operation = QORRingFlush) : _operation(operation) {}
  QORERingOperation GetOperation() const { return _operation; }

 private:
  QORERingOperation _operation;
};

enum QORERepChange { QORRepShowModeChanged = 2, QORRepUnchanged = 5 };
class QORRepEvt {
 public:
  explicit QORRepEvt(QORRep* rep = nullptr, QORERepChange change = QORRepUnchanged)
      : _change(change), _rep(rep) {}
  QORERepChange GetChange() const { return _change; }
  QORRep* GetRep() const { return _rep; }

 private:
  QORERepChange _change;
  QORRep* _rep;
};

// Of the chain of a rep's rings; it carries nothing.
class QORRingChainEvt {};

enum QORECompositeChange : int32_t { QORCompositeModified = 1 };

class QORCompositeEvt;

// Names the jobs that belong together. No composite of this library has one.
class QORSGExecutionGroup {
 public:
  explicit QORSGExecutionGroup(const GUID& guid) : _guid(guid) {}
  virtual ~QORSGExecutionGroup() = default;

  const GUID& GetGuid() const { return _guid; }
  virtual HRESULT OnStart() { return E_NOTIMPL; }
  virtual HRESULT OnEnd() { return E_NOTIMPL; }
  virtual HRESULT Schedule(QORIOJob*) { return E_NOTIMPL; }
  virtual HRESULT UnSchedule(QORIOJob*) { return E_NOTIMPL; }

 private:
  GUID _guid;
};

// A component that adds data or behaviour to a rep or to a context without changing their class. Each kind is
// an abstract class below this one with a static Trait, by which rings find it; the hosts of
// QORSGCompositeHost.h supply the common operations.
class QOR_EXPORT QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"DCBAFE39-9FA8-47A3-8261-AACE48923AAA", QORTraitRawInfo::Common};
  }

  virtual int AddRef() = 0;
  virtual int Release() = 0;
  virtual HRESULT SetOwner(QORCompositeTWeakPtr<QORSGComposite> owner) = 0;
  virtual QORCompositeTWeakPtr<QORSGComposite> GetOwner() const = 0;

  virtual HRESULT OnRingEvt(const QORRingEvt& event) = 0;
  virtual HRESULT OnCompositeEvt(QORCompositeEvt& event) = 0;
  virtual HRESULT OnRepEvt(const QORRepEvt& event) = 0;
  virtual HRESULT DispatchCompositeEvt(QORCompositeEvt& event) = 0;
  virtual HRESULT RegisterEvtListener(const QORCompositeTPtr<QORSGComposite>& listener) = 0;
  virtual HRESULT UnRegisterEvtListener(const QORCompositeTPtr<QORSGComposite>& listener) = 0;

  // The own trait comes first.
  virtual std::vector<QORTraitRawInfo> GetTraits() const = 0;
  virtual QORTraitRawInfo GetTrait() const = 0;
  virtual bool IsTraitSupported(const int& tag) const = 0;
  virtual bool IsTraitSupported(const GUID& guid) const = 0;

  // The object itself counts only when asked to.
  virtual uint32_t GetSizeInBytes(int withObject) = 0;
  virtual const QORSGExecutionGroup* GetExecutionGroup() const = 0;
  virtual QORSGExecutionGroup* GetExecutionGroup() = 0;
  virtual const QORSGContext* GetContext() const = 0;
  virtual QORSGContext* GetContext() = 0;
  virtual HRESULT BorrowOutOfCoreView(QOROnStackBorrowPtr<QORCompOutOfCore>& view) = 0;

 protected:
  virtual void SetContext(QORSGContext* context) = 0;
  virtual ~QORSGComposite() = default;
};

class QORCompositeEvt {
 public:
  explicit QORCompositeEvt(QORECompositeChange modification = QORCompositeModified,
                           QORCompositeTPtr<QORSGComposite> composite = nullptr)
      : _modification(modification), _composite(std::move(composite)) {}
  QORECompositeChange& GetModification() { return _modification; }
  QORCompositeTPtr<QORSGComposite>& GetComposite() { return _composite; }

 private:
  QORECompositeChange _modification;
  QORCompositeTPtr<QORSGComposite> _composite;
};
