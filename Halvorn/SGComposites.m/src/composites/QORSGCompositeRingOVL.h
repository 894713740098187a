#pragma once

#include "base/QORVizAllocator.h"
#include "composites/QORSGCompositeHost.h"
#include "composites/QORSGCompositeList.h"
#include "composites/QORSGCompositeRing.h"

// The ring of what is drawn, in context -1. Most reps have one, hence the slots of their own for what the
// render engine looks up with every rep. It takes any composite at any time, without a lock.
class QOR_EXPORT QORSGCompositeRingOVL
    : public QORSGCompositeHost1Dedicated<QORSGCompositeRing, QORSGComposite> {
 public:
  static void* operator new(size_t size) { return QORVizAllocator::PermanentNew(size); }
  static void operator delete(void* ring) { QORVizAllocator::PermanentDeallocate(ring); }

  // The context is always -1, whichever is given.
  explicit QORSGCompositeRingOVL(QORSGContext&) {}

  const QORSGContext* GetContext() const override;
  QORSGContext* GetContext() override;
  HRESULT OnRingEvt(const QORRingEvt& event) override { return PassOn(event); }
  HRESULT OnRepEvt(const QORRepEvt& event) override { return PassOn(event); }
  uint32_t GetSizeInBytes(int withObject) override;

  HRESULT AddComposite(CompositePtr composite, QORERingOpMode mode) override;
  HRESULT RemoveComposite(CompositePtr composite, QORERingOpMode mode) override;
  CompositePtr GetView(const QORTraitRawInfo& trait) override;
  CompositePtr GetViewFromTag(int tag) override;
  HRESULT BorrowView(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& view) override;
  HRESULT BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) override;
  HRESULT TraverseAll(QORSGTraverse<CompositePtr>& visitor) override;
  HRESULT TraverseAll(QORSGConstTraverse<CompositePtr>& visitor) const override;
  uint64_t Count() const override;
  void Flush() override;
  QORSGCompositeRing* GetReserved(int contextId) override;

 protected:
  ~QORSGCompositeRingOVL() override;

 private:
  QORSGComposite* Find(int tag);
  QORSGComposite* Find(const QORTraitRawInfo& trait);
  // The slot for composites of this tag; null for the others.
  CompositePtr* GetSlot(int tag);
  void Exchange(CompositePtr& slot, CompositePtr composite, QORERingOpMode mode);

  CompositePtr _drawInformations;
  CompositePtr _customPassFilter;
  QORSGCompositeList _composites;
};
using QORSGCompositeRingZIZ = QORSGCompositeRingOVL;

// The ring for what the render engine and its like attach to a rep. The first ring of a rep may be another
// one, which takes no changes: composites of context -1 go here. Null when there is none and none is wanted.
QOR_EXPORT QORCompositeTPtr<QORSGCompositeRing> QORSGGetRenderRing(QORRep* rep, bool create);
