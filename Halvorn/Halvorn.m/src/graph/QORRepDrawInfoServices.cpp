/*
 * Looks up draw information through the rep's composite rings: from the head to the ring reserved
 * for the render engine, and from there to its view. The second method builds on the first.
 */
#include "graph/QORRepDrawInfoServices.h"

#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGContext.h"
#include "graph/QORRep.h"

bool QORRepDrawInfoServices::GetCompDrawInformationsBorrow(
    const QORRep& rep, QOROnStackBorrowPtr<QORCompDrawInformations>& informations) {
  QORSGCompositeRing* const head = rep.GetCompositeRing();
  QORSGCompositeRing* const ring = head ? head->GetReserved(QORSGContext::RenderEngine) : nullptr;
  if (ring) ring->BorrowViewFromTag(QORCompDrawInformations::Trait().GetTraitTag(), informations);
  return informations.IsValid();
}

vDrawInformation* QORRepDrawInfoServices::GetDrawInformation(const QORRep& rep) {
  QOROnStackBorrowPtr<QORCompDrawInformations> informations;
  vDrawInformation* first = nullptr;
  // The borrow must succeed before informations is used, and a failed call gives null whatever it
  // left in first.
  const bool found = GetCompDrawInformationsBorrow(rep, informations) &&
                     SUCCEEDED(informations->GetVDrawInformation(0, first));
  return found ? first : nullptr;
}
