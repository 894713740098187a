/*
 * Exchanges the set of one type, whose elements share a look, for a set with a look per element,
 * and gives the list back to the rep.
 */
#include "surfacic/QORSetOwnLooks.h"

#include <algorithm>
#include <utility>

#include "System/QORHolder.h"
#include "primitives/QORGraphicPrimitive.h"
#include "surfacic/QORSurfacicRep.h"

void QORSetOwnLooks(QORSurfacicRep& rep, QORGeomType type, std::span<const QORGraphicAttributeSet> looks) {
  QORGeomGPSet *const head = rep.GetGeomGPSet(), *set = head, *previous = nullptr;
  while (set && set->GetType() != type) previous = std::exchange(set, set->GetNext());
  // The first look is read without a check, so there must be one.
  if (!set || set->WithGAS() || std::ranges::count(looks, looks[0]) == std::ssize(looks)) return;
  auto* const separate = QORGeomGPSet::ConstructUpgraded(
      static_cast<QORGeomGPSetOneGAS*>(QORGeomGPSet::Allocate(set->GetSize(), type)), previous);
  separate->SetGAS(QORAllocateAttributes(looks[0]));
  for (int i = 0; i < set->GetSize(); ++i) {
    QORGraphicAttributeSet look = looks[i];
    // Both sets hold the primitive until the former one is deleted.
    separate->SetGP(i, QORHold(set->GetGP(i)).release());
    separate->SetGAS(i, &look);
  }
  separate->SetNext(set->GetNext());
  // The followers now hang on the new set and must not go with the former one.
  set->SetNext(nullptr);
  // A former head is left to SetGeomGPSet, which deletes it on taking the new one.
  if (previous) delete set;
  rep.SetGeomGPSet(previous ? head : separate);
}
