#pragma once

#include <cstdlib>
#include <memory>
#include <vector>

#include "System/QORSysTypes.h"
#include "graph/QORGraphicAttributeSet.h"
#include "surfacic/QORGeomType.h"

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
  QORGeomGPSet(const QORGeomGPSet&) = delete;
  QORGeomGPSet& operator=(const QORGeomGPSet&) = delete;
  ~QORGeomGPSet();

  QORGeomType GetType() const { return _type; }
  int GetSize() const { return static_cast<int>(_slots.size()); }
  unsigned WithGAS() const { return _type >= QORFreePoint && _type <= QOROtherElement; }
  // It only grows.
  HRESULT Resize(unsigned size);

  QORGraphicPrimitive* GetGP(int index) const;
  // Not one in edition.
  HRESULT SetGP(int index, QORGraphicPrimitive* gp);
  QORGraphicAttributeSet* GetGAS() const { return _common.get(); }
  HRESULT SetGAS(QORGraphicAttributeSet* attributes);
  QORGraphicAttributeSet* GetGAS(int index) const;
  HRESULT SetGAS(int index, QORGraphicAttributeSet* attributes);

  QORGeomGPSet* GetNext() const { return _next.get(); }
  // From this set on.
  QORGeomGPSet* Get(QORGeomType type);
  // Takes a list over and answers the new head.
  QORGeomGPSet* Insert(QORGeomGPSet* sets);

 private:
  struct Free {
    void operator()(void* block) const { std::free(block); }
  };
  using Attributes = std::unique_ptr<QORGraphicAttributeSet, Free>;
  struct Slot {
    QORGraphicPrimitive* gp = nullptr;
    Attributes attributes;
  };

  QORGeomGPSet(int size, QORGeomType type) : _type(type), _slots(size) {}
  bool Has(int index) const { return index >= 0 && index < GetSize(); }

  const QORGeomType _type;
  std::vector<Slot> _slots;
  Attributes _common;
  std::unique_ptr<QORGeomGPSet> _next;
};

// A copy in a block from malloc; null without memory.
QOR_EXPORT QORGraphicAttributeSet* QORAllocateAttributes(const QORGraphicAttributeSet& attributes);
