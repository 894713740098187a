#include "composites/QORCompRenderable.h"

#include "render/QORRepRender.h"
#include "rep/QORRep.h"

HRESULT QORCompRenderableDefaultImpl::OnRingEvt(const QORRingEvt& event) {
  return QORSGFollowClassicRep(*this, event, _classicRep);
}

HRESULT QORCompRenderableDefaultImpl::Render(QORRepRender& render, int inside) {
  QORRep* const rep = _classicRep ? _classicRep->GetRep() : nullptr;
  if (!rep) return E_FAIL;
  rep->Draw(render, inside);
  return S_OK;
}
