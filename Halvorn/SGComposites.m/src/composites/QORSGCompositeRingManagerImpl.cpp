/*
 * Keeps the services of a context behind a mutex, in a list and a table indexed by tag. Changes go
 * into the list; Publish then switches it and rebuilds the table, at once for announced changes
 * and at the next Publish for silent ones. Owners are set and events sent after the mutex is
 * released, so that composites may call back into the ring.
 */
#include "composites/QORSGCompositeRingManagerImpl.h"

using Lock = std::lock_guard<QORMutex>;

QORSGCompositeRingManagerImpl::~QORSGCompositeRingManagerImpl() {
  RingDeletingTraverse dismiss;
  _composites.TraverseAll(dismiss);
}

uint32_t QORSGCompositeRingManagerImpl::GetSizeInBytes(int withObject) {
  return GetSizeOfComposites(withObject) + (withObject ? sizeof(*this) : 0);
}

HRESULT QORSGCompositeRingManagerImpl::AddComposite(CompositePtr composite, QORERingOpMode mode) {
  if (!composite) return E_FAIL;
  const HRESULT admitted = Admit(*composite, true);
  if (admitted != S_OK) return FAILED(admitted) ? admitted : S_OK;
  {
    const Lock lock(_mutex);
    _composites.PushBack(composite);
    if (mode != QORRingSilent) Publish();
  }
  composite->SetOwner(this);
  Tell(QORRingCompositeAdded, mode);
  return S_OK;
}

HRESULT QORSGCompositeRingManagerImpl::RemoveComposite(CompositePtr composite, QORERingOpMode mode) {
  if (!composite) return E_INVALIDARG;
  {
    const Lock lock(_mutex);
    _composites.Remove(composite);
    // After a silent removal the table still holds the service, and a search by its tag finds it
    // until the next Publish.
    if (mode != QORRingSilent) Publish();
  }
  composite->SetOwner(nullptr);
  Tell(QORRingCompositeRemoved, mode);
  return S_OK;
}

// The caller holds the mutex. The table is emptied first, so that removed services leave it, and
// then filled by each composite's own trait. Admit has already refused tags from 22 up, so the
// index isn't checked here.
void QORSGCompositeRingManagerImpl::Publish() {
  _composites.Switch();
  for (CompositePtr& composite : _byTag) composite = nullptr;
  for (const CompositePtr& composite : _composites) {
    const int tag = composite ? composite->GetTrait().GetTraitTag() : QORTraitRawInfo::NoTag;
    if (tag != QORTraitRawInfo::NoTag) _byTag[tag] = composite;
  }
}

QORSGComposite* QORSGCompositeRingManagerImpl::Find(int tag) const {
  return QORTraitRawInfo::IsTag(tag) ? _byTag[tag].Get() : nullptr;
}

QORSGComposite* QORSGCompositeRingManagerImpl::Find(const QORTraitRawInfo& trait) const {
  // A tag decides alone: when the table has no entry for it, the list isn't searched by
  // identifier.
  if (trait.GetTraitTag() != QORTraitRawInfo::NoTag) return Find(trait.GetTraitTag());
  for (const CompositePtr& composite : _composites) {
    if (composite && composite->IsTraitSupported(trait.GetTraitGUID())) return composite.Get();
  }
  return nullptr;
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingManagerImpl::GetView(const QORTraitRawInfo& trait) {
  const Lock lock(_mutex);
  return Find(trait);
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingManagerImpl::GetViewFromTag(int tag) {
  const Lock lock(_mutex);
  return Find(tag);
}

HRESULT QORSGCompositeRingManagerImpl::BorrowView(const QORTraitRawInfo& trait,
                                                  QOROnStackBorrowBasePtr& view) {
  const Lock lock(_mutex);
  const int tag = trait.GetTraitTag();
  // BorrowViewFromTag locks again, so this needs a QORMutex that one thread may take twice.
  return tag == QORTraitRawInfo::NoTag ? view.Lend(Find(trait)) : BorrowViewFromTag(tag, view);
}

HRESULT QORSGCompositeRingManagerImpl::BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) {
  const Lock lock(_mutex);
  return QORTraitRawInfo::IsTag(tag) ? view.Lend(Find(tag)) : E_INVALIDARG;
}

// Visitors see the services as they were at the call, and may change them.
QORCompositePtrList QORSGCompositeRingManagerImpl::GetPublished() const {
  const Lock lock(_mutex);
  return _composites;
}

HRESULT QORSGCompositeRingManagerImpl::TraverseAll(QORSGTraverse<CompositePtr>& visitor) {
  // The copy is a temporary that lasts until the traversal returns, and the mutex is free by then.
  return GetPublished().TraverseAll(visitor);
}

HRESULT QORSGCompositeRingManagerImpl::TraverseAll(QORSGConstTraverse<CompositePtr>& visitor) const {
  return GetPublished().TraverseAll(visitor);
}

void QORSGCompositeRingManagerImpl::Flush() {
  const QORCompositePtrList former = GetPublished();  // what leaves ends outside of the lock
  {
    const Lock lock(_mutex);
    Publish();
  }
  Tell(QORRingFlush, QORRingAnnounce);
}
