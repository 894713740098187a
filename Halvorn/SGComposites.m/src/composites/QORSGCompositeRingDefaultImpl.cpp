/*
 * Stores the composites of a ring in a list that lookups search from the front. A ring is filled
 * first and then put on a rep, since additions and removals fail while GetRep gives one. Each
 * change updates the list and the owner before the composites hear of it.
 */
#include "composites/QORSGCompositeRingDefaultImpl.h"

#include "io/QORSGSceneReadLock.h"

QORSGCompositeRingDefaultImpl::~QORSGCompositeRingDefaultImpl() {
  _composites.Dismiss();
}

uint32_t QORSGCompositeRingDefaultImpl::GetSizeInBytes(int withObject) {
  return GetSizeOfComposites(withObject) + (withObject ? sizeof(*this) : 0);
}

HRESULT QORSGCompositeRingDefaultImpl::AddComposite(CompositePtr composite, QORERingOpMode mode) {
  if (GetRep()) return E_FAIL;
  if (!composite) return E_INVALIDARG;
  const HRESULT admitted = Admit(*composite, false);
  // S_FALSE means that the ring has this composite already: the caller gets S_OK, without a second
  // entry or event.
  if (admitted != S_OK) return FAILED(admitted) ? admitted : S_OK;
  _composites.Add(composite);
  composite->SetOwner(this);
  Tell(QORRingCompositeAdded, mode);
  return S_OK;
}

HRESULT QORSGCompositeRingDefaultImpl::RemoveComposite(CompositePtr composite, QORERingOpMode mode) {
  // Remove comes last in the test because it changes the list.
  if (GetRep() || !composite || !_composites.Remove(composite)) return E_FAIL;
  composite->SetOwner(nullptr);
  Tell(QORRingCompositeRemoved, mode);
  return S_OK;
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingDefaultImpl::GetView(const QORTraitRawInfo& trait) {
  const QORSGSceneReadLock lock;
  // The counted pointer is made while the lock is still held.
  return _composites.Find(trait.GetTraitGUID());
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingDefaultImpl::GetViewFromTag(int tag) {
  const QORSGSceneReadLock lock;
  return _composites.Find(tag);
}

HRESULT QORSGCompositeRingDefaultImpl::BorrowView(const QORTraitRawInfo& trait,
                                                  QOROnStackBorrowBasePtr& view) {
  return view.Lend(_composites.Find(trait.GetTraitGUID()));
}

HRESULT QORSGCompositeRingDefaultImpl::BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) {
  return QORTraitRawInfo::IsTag(tag) ? view.Lend(_composites.Find(tag)) : E_INVALIDARG;
}

HRESULT QORSGCompositeRingDefaultImpl::TraverseAll(QORSGTraverse<CompositePtr>& visitor) {
  const QORSGSceneReadLock lock;
  // A visitor that stops early isn't reported.
  _composites.Traverse(visitor);
  return S_OK;
}

HRESULT QORSGCompositeRingDefaultImpl::TraverseAll(QORSGConstTraverse<CompositePtr>& visitor) const {
  const QORSGSceneReadLock lock;
  _composites.Traverse(visitor);
  return S_OK;
}

void QORSGCompositeRingDefaultImpl::Flush() {
  // Changes end before the ring goes back on a rep, so that is when to call this; on a rep it does
  // nothing.
  if (!GetRep()) Tell(QORRingFlush, QORRingAnnounce);
}

QORSGCompositeRing* QORSGCompositeRingDefaultImpl::GetReserved(int contextId) {
  return GetChainedRingForContext(QORSGContext::Get(contextId));
}
