#pragma once

#include <typeinfo>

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

// Whether a render has nothing to push for the rep, its bounds are as simple as most, and no mapping operator
// may yet move its vertices.
inline bool QORIsPlain(QOR3DRep& part) {
  using Set = QORGraphicAttributeSet;
  const QOR3DRep& rep = part;
  const QORGraphicAttributeSet& attributes = rep.GetRepGAS();
  const QOR3DBoundingSphere& sphere = rep.GetBoundingElement();
  return !attributes.Has(Set::Highlighted) && !attributes.Has(Set::Lowlighted) &&
         !attributes.Has(Set::Hidden) && rep.GetInheritanceMode() == 0 && !rep.IsFiltered() &&
         rep.IsWorldScalable() && !rep.GetCompositeRing() && !sphere.IsInvalid() && !sphere.IsEmpty() &&
         !sphere.IsInfinite() && !sphere.IsContain() && sphere.GetRadiusMM() == 0 && !rep.HasOwnLook() &&
         (!QORMappingOperator::IsInUse() || part.GetIsValidTC());
}
