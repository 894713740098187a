#pragma once

#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGContext.h"
#include "graph/QORRep.h"

// Changes of rings that take none while they are on a rep: they leave it meanwhile.
HRESULT QORSGAddToRingOfRep(QORSGCompositeRing& ring, QORRep* rep,
                            QORCompositeTPtr<QORSGComposite> composite);
// A ring that is empty then stays off.
HRESULT QORSGRemoveFromRingOfRep(QORSGCompositeRing& ring, QORCompositeTPtr<QORSGComposite> composite);

// The ring of a rep for a context; null without one.
QORCompositeTPtr<QORSGCompositeRing> QORSGGetRingOfRep(const QORRep& rep, int contextId);

// The composite of a kind in the ring of a context. What is missing is made when wanted; otherwise E_FAIL
// means that there is no ring, and null that the ring has no such composite.
template <class Ring, class Composite, class Kind>
HRESULT QORSGGetFromRep(QORRep* rep, int contextId, QORCompositeTPtr<Kind>& found, bool create) {
  if (!rep) return E_INVALIDARG;
  QORCompositeTPtr<QORSGCompositeRing> ring = QORSGGetRingOfRep(*rep, contextId);
  if (!ring && !create) return E_FAIL;
  if (!ring) ring = new Ring(QORSGContext::Get(contextId));
  QORCompositeTPtr<QORSGComposite> composite = ring->GetViewFromTag(Kind::Trait().GetTraitTag());
  if (!composite && create) {
    composite = new Composite;
    if (FAILED(QORSGAddToRingOfRep(*ring, rep, composite))) return E_FAIL;
  }
  found = static_cast<Kind*>(composite.Get());
  return S_OK;
}
