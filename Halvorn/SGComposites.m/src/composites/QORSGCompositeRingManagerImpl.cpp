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
    if (mode != QORRingSilent) Publish();
  }
  composite->SetOwner(nullptr);
  Tell(QORRingCompositeRemoved, mode);
  return S_OK;
}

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
  if (trait.GetTraitTag() != QORTraitRawInfo::NoTag) return Find(trait.GetTraitTag());
  for (const CompositePtr& composite : _composites) {
    if (composite && composite->IsTraitSupported(trait.GetTraitGUID())) return composite.Get();
  }
  return nullptr;
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingManagerImpl::GetView(const QORTraitRawInfo& trait) {
  return Find(trait);
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingManagerImpl::GetViewFromTag(int tag) {
  return Find(tag);
}

HRESULT QORSGCompositeRingManagerImpl::BorrowView(const QORTraitRawInfo& trait,
                                                  QOROnStackBorrowBasePtr& view) {
  const int tag = trait.GetTraitTag();
  return tag == QORTraitRawInfo::NoTag ? view.Lend(Find(trait)) : BorrowViewFromTag(tag, view);
}

HRESULT QORSGCompositeRingManagerImpl::BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) {
  return QORTraitRawInfo::IsTag(tag) ? view.Lend(Find(tag)) : E_INVALIDARG;
}

HRESULT QORSGCompositeRingManagerImpl::TraverseAll(QORSGTraverse<CompositePtr>& visitor) {
  return _composites.TraverseAll(visitor);
}

HRESULT QORSGCompositeRingManagerImpl::TraverseAll(QORSGConstTraverse<CompositePtr>& visitor) const {
  return _composites.TraverseAll(visitor);
}

void QORSGCompositeRingManagerImpl::Flush() {
  {
    const Lock lock(_mutex);
    Publish();
  }
  Tell(QORRingFlush, QORRingAnnounce);
}
