/*
 * Declares a ring with a single pointer in place of a list, which is enough as it takes one kind
 * of composite. Calls that name a trait are reduced to its tag and compared with Tag. Other
 * contexts are reached through the chain of rings by GetReserved.
 */
#pragma once

#include "composites/QORCompPolyhedralFlags.h"
#include "composites/QORSGCompositeHost.h"
#include "composites/QORSGCompositeRing.h"

// A ring of context 0 that holds polyhedral flags and nothing else: many reps of stored models have them.
class QOR_EXPORT QORSGCompositeRingZero
    : public QORSGCompositeHost1Dedicated<QORSGCompositeRing, QORSGComposite> {
 public:
  // The context is always 0, whichever is given.
  explicit QORSGCompositeRingZero(QORSGContext&) {}

  const QORSGContext* GetContext() const override;
  QORSGContext* GetContext() override;
  HRESULT OnRingEvt(const QORRingEvt& event) override { return PassOn(event); }
  HRESULT OnRepEvt(const QORRepEvt& event) override { return PassOn(event); }
  uint32_t GetSizeInBytes(int withObject) override;

  // Fails once the ring is on a rep. Otherwise a second composite replaces the first.
  HRESULT AddComposite(CompositePtr composite, QORERingOpMode mode) override;
  HRESULT RemoveComposite(CompositePtr composite, QORERingOpMode mode) override;
  CompositePtr GetView(const QORTraitRawInfo& trait) override;
  CompositePtr GetViewFromTag(int tag) override;
  HRESULT BorrowView(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& view) override;
  HRESULT BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) override;
  HRESULT TraverseAll(QORSGTraverse<CompositePtr>& visitor) override;
  HRESULT TraverseAll(QORSGConstTraverse<CompositePtr>& visitor) const override;
  uint64_t Count() const override { return _composite ? 1 : 0; }
  void Flush() override;
  QORSGCompositeRing* GetReserved(int contextId) override;

 protected:
  ~QORSGCompositeRingZero() override;

 private:
  // A compile-time constant, so Trait() and GetTraitTag() of the flags must stay constexpr.
  static constexpr int Tag = QORCompPolyhedralFlags::Trait().GetTraitTag();

  CompositePtr _composite;
};
