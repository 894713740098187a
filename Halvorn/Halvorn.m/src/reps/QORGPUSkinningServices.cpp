/*
 * Attaches skinning buffers to a primitive group through composites on its ring. The public
 * methods only choose the kind of composite and the setter; the templates Add and Remove find the
 * composite by its trait tag, change it and clear the draw information of the group. Two default
 * composites, one for skeletons and one for animations, are created when the ring has none of that
 * kind.
 */
#include "reps/QORGPUSkinningServices.h"

#include "Engine/VisCore.h"
#include "System/QORHolder.h"
#include "composites/QORCompSkeleton.h"
#include "composites/QORSGCompositeHost.h"
#include "composites/QORSGCompositeRing.h"
#include "reps/VisPrimitiveGroupRep.h"

namespace {

class QORCompSkeletonDefaultImpl final : public QORSGCompositeHost<QORCompSkeleton> {
 public:
  HRESULT SetSkeleton(VisRawBuffer* first, VisRawBuffer* second) override {
    if (!first || !second || first->GetSizeInBytes() != second->GetSizeInBytes()) return E_FAIL;
    // The new buffers are held before the old ones are let go, which happens when `held` ends.
    // Setting the same buffers again therefore can't drop their last reference in between.
    auto held = std::pair(QORHold(first), QORHold(second));
    _first.swap(held.first), _second.swap(held.second);
    return S_OK;
  }
  HRESULT GetSkeleton(VisRawBuffer*& first, VisRawBuffer*& second) const override {
    // The caller gets plain pointers, without references of its own.
    first = _first.get(), second = _second.get();
    return first ? S_OK : E_FAIL;
  }
  void RemoveSkeleton() override { _first.reset(), _second.reset(); }

 private:
  QORHolder<VisRawBuffer> _first, _second;
};

class QORCompSkinAnimationDefaultImpl final : public QORSGCompositeHost<QORCompSkinAnimation> {
 public:
  HRESULT SetAnimation(VisRawBuffer* first, unsigned firstCount, VisRawBuffer* second,
                       unsigned secondCount) override {
    if (!first) return E_FAIL;
    // Without a second buffer the present one is held once more, so that it survives the swap. Its
    // count is still replaced by the new one.
    auto held = std::pair(QORHold(first), QORHold(second ? second : _second.get()));
    _first.swap(held.first), _second.swap(held.second);
    _firstCount = firstCount, _secondCount = secondCount;
    return S_OK;
  }
  HRESULT GetAnimation(VisRawBuffer*& first, unsigned& firstCount, VisRawBuffer*& second,
                       unsigned& secondCount) const override {
    first = _first.get(), second = _second.get();
    firstCount = _firstCount, secondCount = _secondCount;
    return first ? S_OK : E_FAIL;
  }
  void RemoveAnimation() override {
    _first.reset(), _second.reset();
    _secondCount = 1;
  }

 private:
  QORHolder<VisRawBuffer> _first, _second;
  unsigned _firstCount = 0, _secondCount = 1;
};

template <class Default>
HRESULT Add(VisPrimitiveGroupRep* rep, auto fill) {
  QORSGCompositeRing* const ring = rep ? rep->GetCompositeRing() : nullptr;
  if (!ring) return E_FAIL;
  // A composite that is already there is filled in place through its abstract kind, so it needn't
  // be a Default.
  QORSGCompositeRing::CompositePtr composite = ring->GetViewFromTag(Default::Trait().GetTraitTag());
  const bool isNew = !composite;
  if (isNew) composite = new Default;
  // A new composite is filled before it goes on the ring, so buffers that are refused leave the
  // ring untouched. The setters, too, check their arguments before they change anything.
  if (!composite || FAILED(fill(*composite)) ||
      (isNew && FAILED(ring->AddComposite(composite, QORRingAnnounce))))
    return E_FAIL;
  rep->ClearDrawInformation();
  return S_OK;
}

template <class Kind>
HRESULT Remove(VisPrimitiveGroupRep* rep, void (Kind::*empty)()) {
  QORSGCompositeRing* const ring = rep ? rep->GetCompositeRing() : nullptr;
  if (!ring) return E_FAIL;
  // Without such a composite there is nothing to remove, which is reported as E_FAIL.
  const QORSGCompositeRing::CompositePtr composite = ring->GetViewFromTag(Kind::Trait().GetTraitTag());
  if (!composite) return E_FAIL;
  (static_cast<Kind&>(*composite).*empty)();
  // It was emptied first, so the buffers are let go even if somebody else still holds the
  // composite.
  ring->RemoveComposite(composite, QORRingAnnounce);
  rep->ClearDrawInformation();
  return S_OK;
}

}  // namespace

HRESULT QORGPUSkinningServices::AddSkeleton(VisPrimitiveGroupRep* rep, VisRawBuffer* first,
                                            VisRawBuffer* second) {
  return Add<QORCompSkeletonDefaultImpl>(rep, [&](QORSGComposite& skeleton) {
    return static_cast<QORCompSkeleton&>(skeleton).SetSkeleton(first, second);
  });
}

HRESULT QORGPUSkinningServices::AddAnimation(VisPrimitiveGroupRep* rep, VisRawBuffer* first,
                                             unsigned firstCount, VisRawBuffer* second,
                                             unsigned secondCount) {
  // Refused even when an earlier second buffer is present: only a count of 0 or 1 goes with a null
  // buffer.
  if (secondCount > 1 && !second) return E_FAIL;
  return Add<QORCompSkinAnimationDefaultImpl>(rep, [&](QORSGComposite& animation) {
    return static_cast<QORCompSkinAnimation&>(animation).SetAnimation(first, firstCount, second, secondCount);
  });
}

HRESULT QORGPUSkinningServices::RemoveSkeleton(VisPrimitiveGroupRep* rep) {
  return Remove(rep, &QORCompSkeleton::RemoveSkeleton);
}

HRESULT QORGPUSkinningServices::RemoveAnimation(VisPrimitiveGroupRep* rep) {
  return Remove(rep, &QORCompSkinAnimation::RemoveAnimation);
}
