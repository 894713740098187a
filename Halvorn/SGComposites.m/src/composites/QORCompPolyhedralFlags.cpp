/*
 * Keeps two bytes for a rep and finds, or on request makes, the composite that holds them. The
 * bytes are stored and returned unchecked, starting at 0.
 */
#include "composites/QORCompPolyhedralFlags.h"

#include "composites/QORSGCompositeRingZero.h"
#include "composites/QORSGRingsOfReps.h"

// The owner is held weakly, so this composite doesn't keep it alive.
HRESULT QORCompPolyhedralFlagsDefaultImpl::SetOwner(QORCompositeTWeakPtr<QORSGComposite> owner) {
  _owner = owner;
  return S_OK;
}

const QORSGContext* QORCompPolyhedralFlagsDefaultImpl::GetContext() const {
  // The context is the shared default one rather than one taken from the owner, so it can be asked
  // for before an owner is set.
  return &QORSGContext::Get(QORSGContext::Default);
}

QORSGContext* QORCompPolyhedralFlagsDefaultImpl::GetContext() {
  return &QORSGContext::Get(QORSGContext::Default);
}

HRESULT QORCompPolyhedralFlagsDefaultImpl::GetRepOriginFlag(unsigned char& flag) const {
  flag = _repOrigin;
  return S_OK;
}

HRESULT QORCompPolyhedralFlagsDefaultImpl::SetRepOriginFlag(unsigned char flag) {
  _repOrigin = flag;
  return S_OK;
}

HRESULT QORCompPolyhedralFlagsDefaultImpl::GetTopologyFlag(unsigned char& flag) const {
  flag = _topology;
  return S_OK;
}

HRESULT QORCompPolyhedralFlagsDefaultImpl::SetTopologyFlag(unsigned char flag) {
  _topology = flag;
  return S_OK;
}

HRESULT GetPolyhedralFlagsFromRep(QORRep* rep, QORCompositeTPtr<QORCompPolyhedralFlags>& flags, bool create) {
  // The ring is looked up under the same default context that GetContext returns; the two must
  // agree.
  return QORSGGetFromRep<QORSGCompositeRingZero, QORCompPolyhedralFlagsDefaultImpl>(
      rep, QORSGContext::Default, flags, create);
}
