#pragma once

#include "composite/QORSGComposite.h"

class QORRender;
class QORRepPath;

enum QORERingOpMode { QORRingAnnounce = 0, QORRingSilent = 1 };
enum QOREAssociationPropagationMode { QORAssociateRing = 0, QORAssociateChain = 1 };

// Holds the composites of one rep for one context. A rep refers to one ring; the rings of its other contexts
// are chained behind that in a circle. A ring alone has no next one.
class QOR_EXPORT QORSGCompositeRing : public QORSGComposite {
 public:
  using Ptr = QORCompositeTPtr<QORSGCompositeRing>;

  static const QORTraitRawInfo& Trait();

  // Puts the ring on a rep, or takes it off its rep. E_FAIL when the rep has a ring of this context already.
  virtual HRESULT SetAssociation(QORRep* rep, QOREAssociationPropagationMode mode);
  virtual QORRep* GetAssociation();

  virtual HRESULT AddComposite(QORCompositeTPtr<QORSGComposite> composite, QORERingOpMode mode) = 0;
  virtual HRESULT RemoveComposite(QORCompositeTPtr<QORSGComposite> composite, QORERingOpMode mode) = 0;
  // The composite of a kind; null, or an empty loan, without one.
  virtual QORCompositeTPtr<QORSGComposite> GetView(const QORTraitRawInfo& trait) = 0;
  virtual QORCompositeTPtr<QORSGComposite> GetViewFromTag(int tag) = 0;
  virtual HRESULT BorrowView(const QORTraitRawInfo& trait, QOROnStackBorrowBasePtr& view) = 0;
  virtual HRESULT BorrowViewFromTag(int tag, QOROnStackBorrowBasePtr& view) = 0;
  virtual HRESULT TraverseAll(QORSGTraverse<QORCompositeTPtr<QORSGComposite>>& visitor) = 0;
  virtual HRESULT TraverseAll(QORSGConstTraverse<QORCompositeTPtr<QORSGComposite>>& visitor) const = 0;
  virtual uint64_t Count() const;
  virtual void Flush() = 0;

  // Of the rep's other contexts; without a reference.
  virtual QORSGCompositeRing* GetChainedRingForContext(const QORSGContext& context);
  // The ring that the library itself uses: -1 for what is drawn.
  virtual QORSGCompositeRing* GetReserved(int contextId) = 0;
  // Visits the rings as they were at the call, so that the visitor may change the chain.
  virtual HRESULT TraverseChain(QORSGTraverse<Ptr>& visitor);
  virtual void DetachRepFromChain();

 protected:
  friend class QORRep;

  // The rep's other rings stay on the rep.
  virtual void RemoveFromChain();
  virtual void AddToChain(Ptr ring);
  virtual QORRep* GetRep() const = 0;
  virtual void SetRep(QORRep* rep) = 0;
  virtual Ptr GetNext() const = 0;
  virtual void SetNext(Ptr next) = 0;

 private:
  std::vector<Ptr> GetChain();
};

// Whether a composite draws in place of the rep; then the rep has nothing more to do. Composites that draw
// are still to come. `decision` keeps the answer of IsOkToDraw for the caller, -1 while nobody asked; it may
// be null.
inline bool QORSGDrawShadingOverride(QORRep*, QORRender*, int, int*) {
  return false;
}
inline bool QORSGDrawPathOverride(QORRep*, QORRender*, int, QORRepPath&) {
  return false;
}
