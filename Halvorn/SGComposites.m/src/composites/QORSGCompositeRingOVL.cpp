/*
 * Keeps the composites that the render engine attaches to a rep. Draw informations and the custom
 * pass filter have a slot each, and all other kinds go into one list. GetSlot makes that choice
 * for additions, removals and lookups alike. A change in the list is told as a ring event, while a
 * change in a slot at most has the rep observed anew. QORSGGetRenderRing finds such a ring on a
 * rep or puts a new one there.
 */
#include "composites/QORSGCompositeRingOVL.h"

#include "composites/QORCompCustomPassFilter.h"
#include "composites/QORCompDrawInformations.h"
#include "composites/QORSGContext.h"
#include "graph/QORRep.h"
#include "occurrence/VisSGObservableStatus.h"

namespace {

constexpr int DrawInformationsTag = QORCompDrawInformations::Trait().GetTraitTag();
constexpr int CustomPassFilterTag = QORCompCustomPassFilter::Trait().GetTraitTag();

// The tag is compared before the cast, which is valid for draw informations only. Null gives
// false, so empty slots can be passed.
bool IsForBatches(const QORSGComposite* composite) {
  return composite && composite->GetTrait().GetTraitTag() == DrawInformationsTag &&
         static_cast<const QORCompDrawInformations*>(composite)->GetBatchingParameters();
}

}  // namespace

QORSGCompositeRingOVL::~QORSGCompositeRingOVL() {
  _drawInformations = nullptr;
  _customPassFilter = nullptr;
  _composites.Dismiss();
}

const QORSGContext* QORSGCompositeRingOVL::GetContext() const {
  return &QORSGContext::Get(QORSGContext::RenderEngine);
}

QORSGContext* QORSGCompositeRingOVL::GetContext() {
  return &QORSGContext::Get(QORSGContext::RenderEngine);
}

uint32_t QORSGCompositeRingOVL::GetSizeInBytes(int withObject) {
  return GetSizeOfComposites(withObject) + (withObject ? sizeof(*this) : 0);
}

QORSGCompositeRing::CompositePtr* QORSGCompositeRingOVL::GetSlot(int tag) {
  if (tag == DrawInformationsTag) return &_drawInformations;
  return tag == CustomPassFilterTag ? &_customPassFilter : nullptr;
}

// A kind with a slot is never looked for in the list, even while its slot is empty.
QORSGComposite* QORSGCompositeRingOVL::Find(int tag) {
  const CompositePtr* const slot = GetSlot(tag);
  return slot ? slot->Get() : _composites.Find(tag);
}

// Slots are chosen by the trait's tag, but the list is searched by GUID, so a composite there is
// found even if the trait has another tag.
QORSGComposite* QORSGCompositeRingOVL::Find(const QORTraitRawInfo& trait) {
  const CompositePtr* const slot = GetSlot(trait.GetTraitTag());
  return slot ? slot->Get() : _composites.Find(trait.GetTraitGUID());
}

// A bag that was drawn before may be one drawable from now on, or no more.
void QORSGCompositeRingOVL::Exchange(CompositePtr& slot, CompositePtr composite, QORERingOpMode mode) {
  // Worked out before the move, which drops the old composite and empties the new pointer. Either
  // one counts: if informations with batching parameters are replaced by null, this is true
  // because of the old ones.
  const bool isForBatches = IsForBatches(slot.Get()) || IsForBatches(composite.Get());
  slot = std::move(composite);
  if (isForBatches && mode != QORRingSilent && GetRep() && GetRep()->GetObserverHook())
    VisSGObservableStatus::ObserveAnew(*GetRep());
}

HRESULT QORSGCompositeRingOVL::AddComposite(CompositePtr composite, QORERingOpMode mode) {
  if (!composite) return E_INVALIDARG;
  // The ring doesn't become the owner, unlike QORSGCompositeRingZero.
  composite->SetOwner(nullptr);
  if (CompositePtr* const slot = GetSlot(composite->GetTrait().GetTraitTag())) {
    // A second composite of such a kind takes the place of the first, and no QORRingCompositeAdded
    // is told.
    Exchange(*slot, std::move(composite), mode);
    return S_OK;
  }
  _composites.Add(std::move(composite));
  Tell(QORRingCompositeAdded, mode);
  return S_OK;
}

HRESULT QORSGCompositeRingOVL::RemoveComposite(CompositePtr composite, QORERingOpMode mode) {
  if (!composite) return E_INVALIDARG;
  CompositePtr* const slot = GetSlot(composite->GetTrait().GetTraitTag());
  if (slot && *slot == composite) {
    Exchange(*slot, nullptr, mode);
    return S_OK;
  }
  // A composite with a slot's tag that isn't the one in the slot gets here, too. AddComposite
  // never lists such kinds, so it ends with E_FAIL.
  if (!_composites.Remove(composite)) return E_FAIL;
  Tell(QORRingCompositeRemoved, mode);
  return S_OK;
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingOVL::GetView(const QORTraitRawInfo& trait) {
  return Find(trait);
}

QORSGCompositeRing::CompositePtr QORSGCompositeRingOVL::GetViewFromTag(int tag) {
  return Find(tag);
}

HRESULT QORSGCompositeRingOVL::BorrowView(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& view) {
  return view.Lend(Find(trait));
}

HRESULT QORSGCompositeRingOVL::BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) {
  return QORTraitRawInfo::IsTag(tag) ? view.Lend(Find(tag)) : E_INVALIDARG;
}

HRESULT QORSGCompositeRingOVL::TraverseAll(QORSGTraverse<CompositePtr>& visitor) {
  // The slots come first, then the list. A visitor that returns false ends the walk, and the
  // result still is S_OK.
  if ((!_drawInformations || visitor(_drawInformations)) &&
      (!_customPassFilter || visitor(_customPassFilter)))
    _composites.Traverse(visitor);
  return S_OK;
}

HRESULT QORSGCompositeRingOVL::TraverseAll(QORSGConstTraverse<CompositePtr>& visitor) const {
  if ((!_drawInformations || visitor(_drawInformations)) &&
      (!_customPassFilter || visitor(_customPassFilter)))
    _composites.Traverse(visitor);
  return S_OK;
}

uint64_t QORSGCompositeRingOVL::Count() const {
  // With both slots filled and three composites in the list this is 5.
  return _composites.size() + (_drawInformations ? 1 : 0) + (_customPassFilter ? 1 : 0);
}

void QORSGCompositeRingOVL::Flush() {
  Tell(QORRingFlush, QORRingAnnounce);
}

QORSGCompositeRing* QORSGCompositeRingOVL::GetReserved(int contextId) {
  return contextId == QORSGContext::RenderEngine ? this
                                                 : GetChainedRingForContext(QORSGContext::Get(contextId));
}

QORSGCompositeRing::Ptr QORSGGetRenderRing(QORRep* rep, bool create) {
  if (!rep) return nullptr;
  QORSGCompositeRing* const head = rep->GetCompositeRing();
  // The first ring may be of another context: a QORSGCompositeRingZero passes the question on to
  // its chain, and a QORSGCompositeRingOVL returns itself.
  QORSGCompositeRing::Ptr ring = head ? head->GetReserved(QORSGContext::RenderEngine) : nullptr;
  if (ring || !create) return ring;
  ring = new QORSGCompositeRingOVL(QORSGContext::Get(QORSGContext::RenderEngine));
  ring->SetAssociation(rep, QORAssociateChain);
  return ring;
}
