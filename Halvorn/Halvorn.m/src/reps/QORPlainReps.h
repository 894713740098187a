#pragma once

#include <typeinfo>
#include <utility>

#include "geometry/QOR3DBoundingSphere.h"
#include "materials/QORMappingOperator.h"
#include "reps/QOR3DRep.h"

// Most of a scene are bags and parts that bring along nothing but a matrix and primitives. Renders may walk
// these by themselves, in half the time that the protocol of all reps takes.

// Derived classes do more, or something else.
template <class Class>
bool QORIsExactly(const auto& object) {
  return &typeid(object) == &typeid(Class);
}

// Whether a render has nothing to push for the rep but its attributes and its matrix. Each state that the
// Draw of reps heeds belongs here: else frames, clicks, selections and boxes pass over it.
inline bool QORPushesNothing(const QOR3DRep& rep) {
  using Set = QORGraphicAttributeSet;
  const QORGraphicAttributeSet& attributes = rep.GetRepGAS();
  return !attributes.Has(Set::Highlighted) && !attributes.Has(Set::Lowlighted) &&
         !attributes.Has(Set::Hidden) && rep.GetInheritanceMode() == 0 && !rep.IsFiltered() &&
         rep.IsWorldScalable() && !rep.GetCompositeRing() && !rep.HasOwnLook();
}

// And its bounds are as simple as most, and no mapping operator may yet move its vertices.
inline bool QORIsPlain(QOR3DRep& part) {
  const QOR3DBoundingSphere& sphere = std::as_const(part).GetBoundingElement();
  return QORPushesNothing(part) && !sphere.IsInvalid() && !sphere.IsEmpty() && !sphere.IsInfinite() &&
         !sphere.IsContain() && sphere.GetRadiusMM() == 0 &&
         (!QORMappingOperator::IsInUse() || part.GetIsValidTC());
}
