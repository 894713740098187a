#pragma once

#include "composites/QORSGCompositeHost.h"
#include "composites/QORSGCompositeList.h"
#include "composites/QORSGCompositeRing.h"

// The general ring of a rep: any composites, but one of each kind. Lookups take the read lock of the scene
// (QORSGResourcesManager::SGLock); whoever changes rings on another thread takes it for writing.
class QOR_EXPORT QORSGCompositeRingDefaultImpl
    : public QORSGCompositeHost1<QORSGCompositeRing, QORSGComposite> {
 public:
  QORSGCompositeRingDefaultImpl() = default;
  explicit QORSGCompositeRingDefaultImpl(QORSGContext& context) : QORSGCompositeHost(&context) {}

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
  uint64_t Count() const override { return _composites.size(); }
  void Flush() override;
  QORSGCompositeRing* GetReserved(int contextId) override;

  const QORSGCompositeList& GetComposites() const { return _composites; }

 protected:
  ~QORSGCompositeRingDefaultImpl() override;

 private:
  QORSGCompositeList _composites;
};
