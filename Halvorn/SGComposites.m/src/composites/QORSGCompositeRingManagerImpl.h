/*
 * Declares the ring in which a QORSGContext keeps its services, to be found by tag or by trait.
 * Its own state is an array, a list and the mutex beside them. Ring events are passed on, whereas
 * whatever would tie this ring to a rep or to a chain of rings is refused or answered with null.
 */
#pragma once

#include "composites/QORCompositePtrList.h"
#include "composites/QORSGCompositeHost.h"
#include "composites/QORSGCompositeRing.h"

// The services of a context, for any thread. Silent changes are seen only after Flush. The ring never is on a
// rep.
class QOR_EXPORT QORSGCompositeRingManagerImpl
    : public QORSGCompositeHost1<QORSGCompositeRing, QORSGComposite> {
 public:
  // QORSGContext calls this from its own constructor, when its other members may not exist yet:
  // the address may be kept, but the context must not be used here.
  explicit QORSGCompositeRingManagerImpl(QORSGContext& context) : QORSGCompositeHost(&context) {}

  HRESULT OnRingEvt(const QORRingEvt& event) override { return PassOn(event); }
  HRESULT OnRepEvt(const QORRepEvt&) override { return E_UNEXPECTED; }
  uint32_t GetSizeInBytes(int withObject) override;

  HRESULT SetAssociation(QORRep*, QOREAssociationPropagationMode) override { return E_UNEXPECTED; }
  HRESULT AddComposite(CompositePtr composite, QORERingOpMode mode) override;
  // Succeeds for composites that the ring doesn't hold, too.
  HRESULT RemoveComposite(CompositePtr composite, QORERingOpMode mode) override;
  CompositePtr GetView(const QORTraitRawInfo& trait) override;
  CompositePtr GetViewFromTag(int tag) override;
  HRESULT BorrowView(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& view) override;
  HRESULT BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) override;
  HRESULT TraverseAll(QORSGTraverse<CompositePtr>& visitor) override;
  HRESULT TraverseAll(QORSGConstTraverse<CompositePtr>& visitor) const override;
  void Flush() override;

  using QORSGCompositeRing::GetChainedRingForContext;
  // The using-declaration keeps the overloads of the base class visible, which this override would
  // hide. Even the ring's own context gets null.
  QORSGCompositeRing* GetChainedRingForContext(const QORSGContext&) override { return nullptr; }
  QORSGCompositeRing* GetReserved(int) override { return nullptr; }
  HRESULT TraverseChain(QORSGTraverse<Ptr>&) override { return E_NOTIMPL; }
  HRESULT TraverseChain(QORSGConstTraverse<Ptr>&) const override { return E_NOTIMPL; }

 protected:
  ~QORSGCompositeRingManagerImpl() override;

 private:
  QORSGComposite* Find(int tag) const;
  QORSGComposite* Find(const QORTraitRawInfo& trait) const;
  void Publish();
  QORCompositePtrList GetPublished() const;

  mutable QORMutex _mutex;  // never while a service is called
  // One place for each tag, so an index must lie between 0 and TagCount - 1.
  CompositePtr _byTag[QORTraitRawInfo::TagCount];
  QORCompositePtrList _composites;
};
