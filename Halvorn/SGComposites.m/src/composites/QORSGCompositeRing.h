#pragma once

#include <atomic>

#include "composites/QORSGComposite.h"

enum QORERingOpMode { QORRingAnnounce = 0, QORRingSilent = 1 };
enum QOREAssociationPropagationMode { QORAssociateRing = 0, QORAssociateChain = 1 };

// Holds the composites of one rep for one context. A rep refers to one ring; the rings of its other contexts
// are chained behind that in a circle. A ring alone has no next one.
//
// Composites that are handed to a ring are kept by it. The rings of a context's services and of the render
// engine take changes at any time; the others only while they are on no rep: take them off
// (SetAssociation (null, QORAssociateRing)), change them and put them back.
class QOR_EXPORT QORSGCompositeRing : public QORSGComposite {
 public:
  using Ptr = QORCompositeTPtr<QORSGCompositeRing>;
  using CompositePtr = QORCompositeTPtr<QORSGComposite>;

  static constexpr QORTraitRawInfo Trait() {
    return {"F4B214CE-52CB-4FF1-950F-33DE7D25F9E9", QORTraitRawInfo::Unplaced};
  }

  // Puts the ring on a rep, or takes it off its rep. E_FAIL when the rep has a ring of this context already.
  virtual HRESULT SetAssociation(QORRep* rep, QOREAssociationPropagationMode mode);
  virtual QORRep* GetAssociation() { return _rep; }

  virtual HRESULT AddComposite(CompositePtr composite, QORERingOpMode mode) = 0;
  virtual HRESULT RemoveComposite(CompositePtr composite, QORERingOpMode mode) = 0;
  // The composite of a kind; null, or an empty loan, without one.
  virtual CompositePtr GetView(const QORTraitRawInfo& trait) = 0;
  virtual CompositePtr GetViewFromTag(int tag) = 0;
  virtual HRESULT BorrowView(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& view) = 0;
  virtual HRESULT BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) = 0;
  virtual HRESULT TraverseAll(QORSGTraverse<CompositePtr>& visitor) = 0;
  virtual HRESULT TraverseAll(QORSGConstTraverse<CompositePtr>& visitor) const = 0;
  virtual uint64_t Count() const;
  // Tells all composites that a series of changes is complete.
  virtual void Flush() = 0;

  // Of the rep's other contexts; without a reference.
  virtual QORSGCompositeRing* GetChainedRingForContext(const QORSGContext& context);
  const QORSGCompositeRing* GetChainedRingForContext(const QORSGContext& context) const {
    return const_cast<QORSGCompositeRing*>(this)->GetChainedRingForContext(context);
  }
  // The same by the context's number: -1 for what is drawn.
  virtual QORSGCompositeRing* GetReserved(int contextId) = 0;
  // Visits the rings as they were at the call, so that the visitor may change the chain. E_FAIL when the
  // visitor stopped.
  virtual HRESULT TraverseChain(QORSGTraverse<Ptr>& visitor);
  // Visits them as they are. E_FAIL when the visitor stopped before the last one.
  virtual HRESULT TraverseChain(QORSGConstTraverse<Ptr>& visitor) const;
  // This ring leaves, whichever is given.
  void RemoveFromChain(QORSGCompositeRing*) { SetAssociation(nullptr, QORAssociateRing); }
  virtual void DetachRepFromChain();

 protected:
  ~QORSGCompositeRing() override;

  // The rep's other rings stay on the rep.
  void RemoveFromChain();
  void AddToChain(Ptr ring);
  QORRep* GetRep() const { return _rep; }
  Ptr GetNext() const { return _neighbour.load(); }
  const Ptr& GetNextByRef() const { return _next; }
  void SetNext(Ptr ring) {
    _neighbour = ring.Get();
    _next = std::move(ring);
  }

  // Whether a ring of one composite a kind, for services of a context or for other composites, may take this
  // one: S_FALSE when it has it already.
  HRESULT Admit(const QORSGComposite& composite, bool takesServices);
  HRESULT Tell(QORERingOperation operation, QORERingOpMode mode);
  HRESULT PassOn(const QORRingEvt& event);
  HRESULT PassOn(const QORRepEvt& event);
  uint32_t GetSizeOfComposites(int withObject);

 private:
  friend class QORRep;

  void SetRep(QORRep* rep) { _rep = rep; }
  std::vector<Ptr> GetChain();
  void DissolveChain();
  QORSGCompositeRing* _GetChainedRingForContext(const QORSGContext& context, const QORSGCompositeRing* start);

  QORRep* _rep = nullptr;
  Ptr _next;
  // The same, for those who look through the chain while a frame adds a ring.
  std::atomic<QORSGCompositeRing*> _neighbour{nullptr};
};

// Tells the composites of a ring that it ends, and takes their owner away.
class RingDeletingTraverse final : public QORSGTraverse<QORSGCompositeRing::CompositePtr> {
 public:
  bool operator()(QORSGCompositeRing::CompositePtr& composite) override;
};

// Whether the ring can draw in place of its rep.
QOR_EXPORT bool IsRenderableRing(QORSGCompositeRing* ring);
