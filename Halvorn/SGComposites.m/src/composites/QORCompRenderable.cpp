/*
 * Draws a rep on behalf of its ring, guarding against the rep calling back into the same
 * composite, and lets a walk over rings find such a composite.
 */
#include "composites/QORCompRenderable.h"

#include "composites/QORSGCompositeRing.h"
#include "graph/QORRep.h"
#include "render/QORRepRender.h"

HRESULT QORCompRenderableDefaultImpl::OnRingEvt(const QORRingEvt& event) {
  return QORSGFollowClassicRep(*this, event, _classicRep);
}

HRESULT QORCompRenderableDefaultImpl::Render(QORRepRender& render, int inside) {
  // The rep is tested before the flag is taken, so a missing rep leaves no flag to reset.
  QORRep* const rep = _classicRep ? _classicRep->GetRep() : nullptr;
  // The rep may be the one that asks: then it draws itself.
  if (!rep || _isDrawing.exchange(true)) return E_FAIL;
  rep->Draw(render, inside);
  _isDrawing = false;
  return S_OK;
}

bool FindRenderable::operator()(QORCompositeTPtr<QORSGComposite>& ring) {
  const bool isRing = ring && ring->IsTraitSupported(QORSGCompositeRing::Trait().GetTraitGUID());
  _isFound = isRing && IsRenderableRing(static_cast<QORSGCompositeRing*>(ring.Get()));
  return !_isFound;
}
