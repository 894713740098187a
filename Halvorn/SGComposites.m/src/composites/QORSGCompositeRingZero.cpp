/*
 * Holds at most one composite, the polyhedral flags of a rep, and is its owner. It has to be
 * filled before it is put on a rep: from then on additions and removals fail and Flush tells
 * nothing. Lookups go by the tag alone, also when a whole trait is given.
 */
#include "composites/QORSGCompositeRingZero.h"

#include "io/QORSGSceneReadLock.h"

QORSGCompositeRingZero::~QORSGCompositeRingZero() {
  // The composite may live on in other hands and must not point to a ring that is gone.
  if (_composite) _composite->SetOwner(nullptr);
}

const QORSGContext* QORSGCompositeRingZero::GetContext() const {
  return &QORSGContext::Get(QORSGContext::Default);
}

QORSGContext* QORSGCompositeRingZero::GetContext() {
  return &QORSGContext::Get(QORSGContext::Default);
}

uint32_t QORSGCompositeRingZero::GetSizeInBytes(int withObject) {
  return GetSizeOfComposites(withObject);
}

HRESULT QORSGCompositeRingZero::AddComposite(CompositePtr composite, QORERingOpMode mode) {
  // Checked before the arguments, so on a rep even null gives E_FAIL.
  if (GetRep()) return E_FAIL;
  if (!composite) return E_INVALIDARG;
  if (!composite->IsTraitSupported(Tag)) return E_NOTIMPL;
  // The former composite loses its owner first. If the same one is added again, it gets this ring
  // back as owner below.
  if (_composite) _composite->SetOwner(nullptr);
  _composite = composite;
  composite->SetOwner(this);
  Tell(QORRingCompositeAdded, mode);
  return S_OK;
}

HRESULT QORSGCompositeRingZero::RemoveComposite(CompositePtr composite, QORERingOpMode mode) {
  if (GetRep()) return E_FAIL;
  if (!composite) return E_INVALIDARG;
  if (!(_composite == composite)) return E_FAIL;
  _composite = nullptr;
  // The parameter still holds a reference, so the composite exists here even if the ring had the
  // last other one.
  composite->SetOwner(nullptr);
  Tell(QORRingCompositeRemoved, mode);
  return S_OK;
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingZero::GetView(const QORTraitRawInfo& trait) {
  return GetViewFromTag(trait.GetTraitTag());
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingZero::GetViewFromTag(int tag) {
  const QORSGSceneReadLock lock;
  return tag == Tag ? _composite : nullptr;
}

HRESULT QORSGCompositeRingZero::BorrowView(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& view) {
  return BorrowViewFromTag(trait.GetTraitTag(), view);
}

HRESULT QORSGCompositeRingZero::BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) {
  return view.Lend(tag == Tag ? _composite.Get() : nullptr);
}

HRESULT QORSGCompositeRingZero::TraverseAll(QORSGTraverse<CompositePtr>& visitor) {
  const QORSGSceneReadLock lock;
  // There is nothing to go on to, so the visitor's answer isn't needed.
  if (_composite) visitor(_composite);
  return S_OK;
}

HRESULT QORSGCompositeRingZero::TraverseAll(QORSGConstTraverse<CompositePtr>& visitor) const {
  const QORSGSceneReadLock lock;
  if (_composite) visitor(_composite);
  return S_OK;
}

void QORSGCompositeRingZero::Flush() {
  if (!GetRep()) Tell(QORRingFlush, QORRingAnnounce);
}

QORSGCompositeRing* QORSGCompositeRingZero::GetReserved(int contextId) {
  return contextId == QORSGContext::Default ? this : GetChainedRingForContext(QORSGContext::Get(contextId));
}
