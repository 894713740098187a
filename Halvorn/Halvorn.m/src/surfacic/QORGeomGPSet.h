#pragma once

#include <cstdlib>
#include <memory>
#include <vector>

#include "System/QORSysTypes.h"
#include "graph/QORGraphicAttributeSet.h"
#include "surfacic/QORGeomType.h"

class QORGeomGPSetOneGAS;
class QORGeomGPSetUpgraded;
class QORGraphicPrimitive;

// The primitives of one type, with one attribute set for all or one for each. Sets form a list by rising
// type, which its head owns.
//
// A set takes over the reference on a primitive, which counts as shared meanwhile, and attribute sets, which
// come from malloc. What it refuses stays the caller's. Outside its slots it answers null or E_FAIL.
class QOR_EXPORT QORGeomGPSet {
 public:
  // Free points, wire edges and other elements have attributes of their own.
  static QORGeomGPSet* Allocate(int size, QORGeomType type);
  // Both end the old set, whose content and place behind `previous` the new one takes.
  static QORGeomGPSetUpgraded* ConstructUpgraded(QORGeomGPSetOneGAS* old, QORGeomGPSet* previous);
  static QORGeomGPSetOneGAS* ConstructDowngraded(QORGeomGPSetUpgraded* old, QORGeomGPSet* previous);
  QORGeomGPSet(const QORGeomGPSet&) = delete;
  QORGeomGPSet& operator=(const QORGeomGPSet&) = delete;
  virtual ~QORGeomGPSet();

  QORGeomType GetType() const { return _type; }
  // Without the last slot when that holds a buffer.
  int GetSize() const { return static_cast<int>(_gps.size()) - (_withBuffer && !_gps.empty()); }
  unsigned WithBuffer() const { return _withBuffer; }
  void SetBuffer(unsigned on) { _withBuffer = on & 1; }
  // The number of slots, which only grows.
  virtual HRESULT Resize(unsigned size);
  // 3 the object; other modes this set and those behind it, with 1 the object too.
  virtual unsigned GetSizeInBytes(int mode) const = 0;

  QORGraphicPrimitive* GetGP(int index) const { return Has(index) ? _gps[index] : nullptr; }
  // Not one in edition.
  HRESULT SetGP(int index, QORGraphicPrimitive* gp);

  unsigned WithGAS() const { return _type >= QORFreePoint && _type <= QOROtherElement; }
  // Whether it has attributes for each primitive beside the common ones.
  virtual unsigned WithNotStreamedGas() const { return 0; }
  virtual QORGraphicAttributeSet* GetGAS() const { return nullptr; }
  virtual HRESULT SetGAS(QORGraphicAttributeSet*) { return E_FAIL; }
  virtual QORGraphicAttributeSet* GetGAS(int) const { return nullptr; }
  virtual HRESULT SetGAS(int, QORGraphicAttributeSet*) { return E_FAIL; }

  QORGeomGPSet* GetNext() const { return _next; }
  // The former ones become the caller's.
  void SetNext(QORGeomGPSet* next) { _next = next; }
  // From this set on.
  QORGeomGPSet* Get(QORGeomType type);
  // Takes a list over, of other types than this one has, and answers the new head.
  QORGeomGPSet* Insert(QORGeomGPSet* sets);

 protected:
  struct Free {
    void operator()(void* block) const { std::free(block); }
  };
  using Attributes = std::unique_ptr<QORGraphicAttributeSet, Free>;

  QORGeomGPSet(int size, QORGeomType type) : _type(type), _gps(size) {}
  bool Has(int index) const { return static_cast<size_t>(index) < _gps.size(); }
  unsigned CountBytes(int mode, size_t object, size_t attributes) const;

 private:
  template <class Set>
  static Set* Convert(QORGeomGPSetOneGAS* old, QORGeomGPSet* previous);

  const QORGeomType _type;
  bool _withBuffer = false;
  std::vector<QORGraphicPrimitive*> _gps;
  QORGeomGPSet* _next = nullptr;
};

// One attribute set for all.
class QOR_EXPORT QORGeomGPSetOneGAS : public QORGeomGPSet {
 public:
  using QORGeomGPSet::GetGAS;
  using QORGeomGPSet::SetGAS;
  QORGraphicAttributeSet* GetGAS() const override { return _common.get(); }
  HRESULT SetGAS(QORGraphicAttributeSet* attributes) override;
  unsigned GetSizeInBytes(int mode) const override;

 protected:
  friend class QORGeomGPSet;
  QORGeomGPSetOneGAS(int size, QORGeomType type) : QORGeomGPSet(size, type) {}

 private:
  Attributes _common;
};

// One for each primitive.
class QOR_EXPORT QORGeomGPSetPerGAS : public QORGeomGPSet {
 public:
  HRESULT Resize(unsigned size) override;
  using QORGeomGPSet::GetGAS;
  using QORGeomGPSet::SetGAS;
  QORGraphicAttributeSet* GetGAS(int index) const override {
    return Has(index) ? _own[index].get() : nullptr;
  }
  HRESULT SetGAS(int index, QORGraphicAttributeSet* attributes) override;
  unsigned GetSizeInBytes(int mode) const override;

 private:
  friend class QORGeomGPSet;
  QORGeomGPSetPerGAS(int size, QORGeomType type) : QORGeomGPSet(size, type), _own(size) {}

  std::vector<Attributes> _own;
};

// One for all, which is streamed, and a value for each primitive, which is drawn.
class QOR_EXPORT QORGeomGPSetUpgraded : public QORGeomGPSetOneGAS {
 public:
  HRESULT Resize(unsigned size) override;
  unsigned WithNotStreamedGas() const override { return 1; }
  using QORGeomGPSetOneGAS::GetGAS;
  using QORGeomGPSetOneGAS::SetGAS;
  QORGraphicAttributeSet* GetGAS(int index) const override { return Has(index) ? &_values[index] : nullptr; }
  // It copies the value.
  HRESULT SetGAS(int index, QORGraphicAttributeSet* attributes) override;

 private:
  friend class QORGeomGPSet;
  QORGeomGPSetUpgraded(int size, QORGeomType type) : QORGeomGPSetOneGAS(size, type), _values(size) {}

  mutable std::vector<QORGraphicAttributeSet> _values;
};

// A copy in a block from malloc.
QOR_EXPORT QORGraphicAttributeSet* QORAllocateAttributes(const QORGraphicAttributeSet& attributes);
