/*
 * Describes kinds as objects linked to their base kind, so that a test of kind is a walk up
 * pointers. A list gathers several kinds for one question: `|` between two kinds turns the left
 * one into a list and appends the right one, and each further `|` appends to a copy of that list.
 * IsAKindOf with a list tries its entries in order by the test for a single kind. Lists hold
 * addresses only, so the kinds must outlive them.
 */
#pragma once

#include <cstdint>
#include <vector>

#include "System/QORExport.h"

class QORVizMetaClassList;

// Kind of a primitive or of an iterator. The kinds form a tree and are told apart by their address.
class QOR_EXPORT QORVizMetaClass {
 public:
  // The name is kept, not copied.
  constexpr QORVizMetaClass(const char* name, const QORVizMetaClass* base) : _base(base), _name(name) {}
  // A copy would have an address of its own and so count as a different kind.
  QORVizMetaClass(const QORVizMetaClass&) = delete;
  QORVizMetaClass& operator=(const QORVizMetaClass&) = delete;

  const QORVizMetaClass* GetMetaObjectOfBaseClass() const { return _base; }
  const char* GetMetaName() const { return _name; }

  // Exact match by address: neither a derived kind nor another object with the same name passes.
  bool IsA(const QORVizMetaClass& other) const { return this == &other; }
  bool operator==(const QORVizMetaClass& other) const { return this == &other; }
  // This kind or one above it.
  bool IsAKindOf(const QORVizMetaClass& other) const {
    // The walk starts at this kind, so a kind is a kind of itself, and it ends at the null base of
    // a root. With C based on B and B on A, C.IsAKindOf(A) visits C, B and A and answers true;
    // A.IsAKindOf(C) runs from A to null and answers false.
    const QORVizMetaClass* kind = this;
    while (kind && kind != &other) kind = kind->_base;
    return kind != nullptr;
  }
  // Any kind of the list.
  bool IsAKindOf(const QORVizMetaClassList& list) const;

  // Implicit, so that a single kind can be passed where a list is expected.
  operator QORVizMetaClassList() const;
  QORVizMetaClassList operator|(const QORVizMetaClass& other) const;

 private:
  const QORVizMetaClass* _base;
  const char* _name;
};

// Kinds to look for, written as QORVizMetaEdge | QORVizMetaPoint. Every such expression allocates: keep the
// list where it is asked often.
class QORVizMetaClassList {
 public:
  void AddMetaClass(const QORVizMetaClass& kind) { _kinds.push_back(&kind); }
  // Looks for this very entry. A kind derived from an entry is not found here; IsAKindOf covers
  // that case.
  bool ContainsMetaClass(const QORVizMetaClass& kind) const {
    for (const QORVizMetaClass* entry : _kinds) {
      if (entry == &kind) return true;
    }
    return false;
  }
  // Null outside the list.
  const QORVizMetaClass* operator[](uint32_t index) const {
    // IsAKindOf relies on the null past the end to stop its loop.
    return index < _kinds.size() ? _kinds[index] : nullptr;
  }
  bool IsEmpty() const { return _kinds.empty(); }

  QORVizMetaClassList& operator|=(const QORVizMetaClass& kind) {
    AddMetaClass(kind);
    return *this;
  }
  // The left list is taken by value, so a named list stays as it was; `|=` is the form that
  // changes it.
  friend QORVizMetaClassList operator|(QORVizMetaClassList list, const QORVizMetaClass& kind) {
    return list |= kind;
  }

 private:
  std::vector<const QORVizMetaClass*> _kinds;
};

// This and the two operators below are defined here because they need the complete list type. An
// empty list matches no kind.
inline bool QORVizMetaClass::IsAKindOf(const QORVizMetaClassList& list) const {
  for (uint32_t i = 0; const QORVizMetaClass* kind = list[i]; ++i) {
    if (IsAKindOf(*kind)) return true;
  }
  return false;
}

inline QORVizMetaClass::operator QORVizMetaClassList() const {
  QORVizMetaClassList list;
  return list |= *this;
}

inline QORVizMetaClassList QORVizMetaClass::operator|(const QORVizMetaClass& other) const {
  return QORVizMetaClassList(*this) |= other;
}

// The kinds of this library.
extern QOR_EXPORT const QORVizMetaClass QORVizMetaUnknown;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaPrimitive;
extern QOR_EXPORT const QORVizMetaClass QORVizMeta3DPrimitive;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaBounding;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaFace;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaCurve;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaEdge;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaLight;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaPoint;
extern QOR_EXPORT const QORVizMetaClass QORVizMeta2DPrimitive;
extern QOR_EXPORT const QORVizMetaClass QORVizMeta2DCurve;
extern QOR_EXPORT const QORVizMetaClass QORVizMeta2DPoint;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaDynamicPrimitive;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaFixedPlan;

// Compared by address like those above, so other libraries must link to these exported objects
// instead of defining their own.
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIterator;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorSceneGraph;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorCollection;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorBody;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorPrimitive;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorBounding;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorFace;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorCurve;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorEdge;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorPoint;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorMeasurable;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorGraphicProperties;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorPointGraphicProperties;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorCurveGraphicProperties;
extern QOR_EXPORT const QORVizMetaClass QORVizMetaIteratorSurfaceGraphicProperties;
