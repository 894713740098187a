#pragma once

#include <atomic>
#include <cstddef>

#include "System/QORSysTypes.h"

class IVisSGFilter;
class IVisSGObject;
class QORFilterEventSender;
class QORRepRender;
class QORStreamer;
class QORVisBeforeDrawData;
class QORVisFilter;
class QORVisFiltersStack;
class QORVisPublisher;
class VisSGFilterVisitor;
class VisSGVisitor;
class l_QORVisFilter;
struct VisClipPlaneDesc;
enum QORFilterNotificationType : int;

// Points to a filter while it lives, and outlives it.
class QOR_EXPORT QORVisFilterWeakRef {
 public:
  void AddRef() { ++_references; }
  void Release();
  // Without a reference.
  QORVisFilter* GiveFilter() const { return _filter; }

 private:
  friend class QORVisFilter;

  explicit QORVisFilterWeakRef(QORVisFilter* filter) : _filter(filter) {}
  void KillRef() { _filter = nullptr; }

  std::atomic<QORVisFilter*> _filter;
  std::atomic<int> _references{1};
};

// A filter changes what a traversal shows, and how: applications hand it to a viewpoint, a support or a
// filter bag, and renders and visitors push and pop it. Behind this envelope a letter does the work; derived
// classes choose it. Its scene-graph interface lies right before it in the same block.
class QOR_EXPORT QORVisFilter {
 public:
  // A copy shares the letter, and so all settings; it has its own references and subscribers.
  QORVisFilter(const QORVisFilter& other);
  QORVisFilter& operator=(const QORVisFilter& other);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);

  void AddRef() { ++_references; }
  void Release();
  // With a reference for the caller.
  QORVisFilterWeakRef* GetWeakRef();

  // Every filter class has a number, which is never stored; a filter is of its own and of every base class's
  // type. A class of the application draws its number once.
  static constexpr unsigned _sQORVisFilterType = 0;
  static unsigned GetFilterType() { return _sQORVisFilterType; }
  static unsigned GetNewFilterID();
  virtual int IsATypeOfFilter(unsigned type) const;

  virtual IVisSGObject* GetInterface() const;
  IVisSGFilter* GetIVisSGFilter() const;
  // E_FAIL for an interface that it lacks.
  virtual HRESULT QueryInterface(const GUID& iid, void** out);

  void Push(QORRepRender& render, QORVisFiltersStack& stack);
  void Pop(QORRepRender& render, QORVisFiltersStack& stack);
  HRESULT Push(VisSGVisitor& visitor, QORVisFiltersStack& stack);
  HRESULT Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack);

  // Both tell what the filter does: one to those who act on it, one for a dump.
  virtual void Visit(VisSGFilterVisitor& visitor) const;
  HRESULT Publish(QORVisPublisher& publisher);

  // Catches up with changes of the scene. The datum, with a reference for the caller, does so for the bags
  // that hold the filter; it is null for one that needs no updates.
  void Update();
  QORVisBeforeDrawData* GiveUpdateData();

  // Appends the planes that fit; the first flags stand for both sets.
  static void MergeClippingPlanes(VisClipPlaneDesc* destination, const VisClipPlaneDesc* source);

  // The code of its class in streams; 0 for a class that has no record.
  virtual unsigned char GetType() const { return 0; }
  // E_FAIL, and nothing written, without a record in this version and after DesactivateStreaming. Whoever
  // reads a filter has read its code.
  HRESULT Stream(QORStreamer& streamer, int withKind);
  void UnStream(QORStreamer& streamer);
  void DesactivateStreaming();
  bool IsStreamingActive() const;

  // Subscribe here to hear of changes.
  QORFilterEventSender* GetSender() const { return _sender; }
  void SendFilterNotification(QORFilterNotificationType type);

 protected:
  QORVisFilter();
  // Takes over the caller's reference on the letter, which may be null.
  explicit QORVisFilter(l_QORVisFilter* letter);
  virtual ~QORVisFilter();

  // Adds a reference of its own.
  void SetLetter(l_QORVisFilter* letter);
  l_QORVisFilter* GetLetter() const { return _letter; }
  template <class Letter>
  Letter& GetLetterAs() const {
    return *static_cast<Letter*>(_letter);
  }

  void ActivateAutomaticUpdate();
  // The notification that a setting changed. The second form sends it after a success, and hands that on.
  void NotifyChange();
  HRESULT NotifyChange(HRESULT result);

 private:
  l_QORVisFilter* _letter;
  QORFilterEventSender* const _sender;
  QORVisFilterWeakRef* _weakRef = nullptr;
  QORVisBeforeDrawData* _updateData = nullptr;
  std::atomic<int> _references{1};  // the bags that share it may be read on several threads
};
