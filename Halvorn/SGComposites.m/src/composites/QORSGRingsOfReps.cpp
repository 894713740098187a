/*
 * Both changes take the ring off its rep, change its composites while it is free, and then chain
 * it to the rep again. If it can't be taken off, nothing is changed.
 */
#include "composites/QORSGRingsOfReps.h"

QORSGCompositeRing::Ptr QORSGGetRingOfRep(const QORRep& rep, int contextId) {
  QORSGCompositeRing* const head = rep.GetCompositeRing();
  return head ? head->GetChainedRingForContext(QORSGContext::Get(contextId)) : nullptr;
}

HRESULT QORSGAddToRingOfRep(QORSGCompositeRing& ring, QORRep* rep,
                            QORSGCompositeRing::CompositePtr composite) {
  // Keeps the ring alive should leaving the rep drop the last other reference.
  const QORSGCompositeRing::Ptr hold(&ring);
  if (FAILED(ring.SetAssociation(nullptr, QORAssociateRing))) return E_FAIL;
  const HRESULT added = ring.AddComposite(std::move(composite), QORRingAnnounce);
  // After a failed add, a ring with other composites still goes back, or the rep would lose those
  // too.
  const bool isWanted = SUCCEEDED(added) || ring.Count() != 0;
  const HRESULT associated = isWanted ? ring.SetAssociation(rep, QORAssociateChain) : S_OK;
  return SUCCEEDED(added) && SUCCEEDED(associated) ? S_OK : E_FAIL;
}

HRESULT QORSGRemoveFromRingOfRep(QORSGCompositeRing& ring, QORSGCompositeRing::CompositePtr composite) {
  const QORSGCompositeRing::Ptr hold(&ring);
  // Must be read before the next step clears it.
  QORRep* const rep = ring.GetAssociation();
  if (FAILED(ring.SetAssociation(nullptr, QORAssociateRing))) return E_FAIL;
  const HRESULT removed = ring.RemoveComposite(std::move(composite), QORRingAnnounce);
  const HRESULT associated = rep && ring.Count() ? ring.SetAssociation(rep, QORAssociateChain) : S_OK;
  return SUCCEEDED(removed) && SUCCEEDED(associated) ? S_OK : E_FAIL;
}
