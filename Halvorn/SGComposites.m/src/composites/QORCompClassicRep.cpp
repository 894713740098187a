/*
 * Holds a counted reference to a classic rep, and lets other composites of the same ring keep up
 * with the composite that holds it.
 */
#include "composites/QORCompClassicRep.h"

#include "composites/QORSGCompositeRing.h"
#include "reps/QOR3DRep.h"

QORCompClassicRepDefaultImpl::~QORCompClassicRepDefaultImpl() {
  if (_rep) _rep->Release();
}

uint32_t QORCompClassicRepDefaultImpl::GetSizeInBytes(int withObject) {
  return (withObject ? sizeof(*this) : 0) + (_rep ? _rep->GetSizeInBytes(withObject) : 0);
}

HRESULT QORCompClassicRepDefaultImpl::SetRep(QORRep* rep, unsigned char releasePrevious) {
  if (rep == _rep) return S_OK;
  if (rep) rep->AddRef();
  QORRep* const previous = std::exchange(_rep, rep);
  // Without releasePrevious, the reference held on the previous rep is not given up here.
  if (previous && releasePrevious) previous->Release();
  return S_OK;
}

HRESULT QORCompClassicRepDefaultImpl::GetBoundingSphere(QOR3DBoundingSphere& sphere) const {
  // The cast below is valid for 3D reps only.
  if (!_rep || !_rep->IsA3DRep()) return E_FAIL;
  sphere = static_cast<QOR3DRep*>(_rep)->GetBoundingElement();
  return S_OK;
}

HRESULT QORSGFollowClassicRep(const QORSGComposite& follower, const QORRingEvt& event,
                              QORCompositeTPtr<QORCompClassicRep>& classicRep) {
  const bool ends = event.GetOperation() == QORRingDestroyed;
  auto* const ring = static_cast<QORSGCompositeRing*>(follower.GetOwner());
  // A ring being destroyed isn't asked any more. Then, as without an owner, the follower's pointer
  // becomes null and lets go of its composite.
  const auto found = ring && !ends ? ring->GetView(QORCompClassicRep::Trait()) : nullptr;
  classicRep = static_cast<QORCompClassicRep*>(found.Get());
  return S_OK;
}
