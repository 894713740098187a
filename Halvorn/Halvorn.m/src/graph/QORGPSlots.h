#pragma once

#include <cstdint>
#include <span>

#include "graph/QORGraphicAttributeSet.h"

class QORGraphicPrimitive;

// The primitives of a custom rep, each with its attributes, in drawing order. Most reps hold one, which needs
// no array.
struct QORGPSlot {
  QORGraphicPrimitive* gp;
  QORGraphicAttributeSet attributes;
};
union QORGPSlotStorage {
  QORGPSlotStorage() : array(nullptr) {}
  QORGPSlot single;
  QORGPSlot* array;  // permanent; its size follows from the count
};

// Works on the two members that a rep keeps where it has room for them. The rep has one reference on each
// primitive, however many slots it takes; primitives in edition are refused.
class QORGPSlots {
 public:
  QORGPSlots(int32_t& count, QORGPSlotStorage& storage) : _count(count), _storage(storage) {}

  std::span<const QORGPSlot> GetAll() const { return {Get(), static_cast<size_t>(_count)}; }
  QORGPSlot* Get() const { return _count > 1 ? _storage.array : &_storage.single; }
  QORGPSlot& operator[](int index) const { return Get()[index]; }
  QORGraphicPrimitive* GetGP(int index) const {
    return index >= 0 && index < _count ? Get()[index].gp : nullptr;
  }
  // Those of the first one stand for an index out of range, the default ones for an empty list.
  const QORGraphicAttributeSet& GetAttributes(int index) const;
  int FindFirst(const QORGraphicPrimitive* gp) const;

  // All or none; takes over the references.
  bool Add(QORGraphicPrimitive* const* gps, const QORGraphicAttributeSet* const* attributes, int count);
  // Both work on the last slot with the primitive and hand the reference back.
  bool Remove(QORGraphicPrimitive* gp);
  bool Replace(QORGraphicPrimitive* oldGP, QORGraphicPrimitive* newGP,
               const QORGraphicAttributeSet* attributes);
  // False when nothing changes.
  bool SetAttributes(int index, const QORGraphicAttributeSet& attributes);
  void ReleaseAll();

 private:
  // Before this end.
  int FindLast(const QORGraphicPrimitive* gp, int end) const;
  bool IncreaseLists(int count);

  int32_t& _count;
  QORGPSlotStorage& _storage;
};
