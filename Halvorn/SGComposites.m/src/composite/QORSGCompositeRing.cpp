/*
 * Links the rings of one rep into a circle, finds them by context, and takes them out again. Work
 * on the whole chain runs over a copied list from GetChain, whose references keep the rings alive
 * while links change. SetAssociation is the entry point: it leaves the linking to the rep, and the
 * unlinking to RemoveFromChain.
 */
#include "composite/QORSGCompositeRing.h"

#include "rep/QORRep.h"

const QORTraitRawInfo& QORSGCompositeRing::Trait() {
  static constexpr QORTraitRawInfo trait(QORMakeGuid("F4B214CE-52CB-4FF1-950F-33DE7D25F9E9"),
                                         QORTraitRawInfo::Unplaced);
  return trait;
}

// This ring and those behind it.
std::vector<QORSGCompositeRing::Ptr> QORSGCompositeRing::GetChain() {
  std::vector<Ptr> chain{Ptr(this)};
  // A ring alone ends at null, a circle ends on coming back to this ring.
  for (Ptr ring = GetNext(); ring && ring.Get() != this; ring = ring->GetNext()) chain.push_back(ring);
  return chain;
}

HRESULT QORSGCompositeRing::SetAssociation(QORRep* rep, QOREAssociationPropagationMode mode) {
  if (mode == QORAssociateChain && GetNext()) {
    HRESULT result = S_OK;
    // Ring mode keeps this from recursing. After a failure the remaining rings still get their
    // turn.
    for (const Ptr& ring : GetChain()) {
      if (FAILED(ring->SetAssociation(rep, QORAssociateRing))) result = E_FAIL;
    }
    return result;
  }
  if (!rep) {
    RemoveFromChain();
    return S_OK;
  }
  QORSGCompositeRing* const head = rep->GetCompositeRing();
  // This also refuses a ring with a context that already hangs on this rep, since the search finds
  // the ring itself.
  if (head && GetContext() && head->GetChainedRingForContext(*GetContext())) return E_FAIL;
  rep->SetCompositeRing(this);
  return S_OK;
}

QORRep* QORSGCompositeRing::GetAssociation() {
  return GetRep();
}

uint64_t QORSGCompositeRing::Count() const {
  struct Counter : QORSGConstTraverse<QORCompositeTPtr<QORSGComposite>> {
    // The count is at least 1 here, so the visitor answers true each time.
    bool operator()(const QORCompositeTPtr<QORSGComposite>&) override { return ++count; }
    uint64_t count = 0;
  } counter;
  TraverseAll(counter);
  return counter.count;
}

QORSGCompositeRing* QORSGCompositeRing::GetChainedRingForContext(const QORSGContext& context) {
  QORSGCompositeRing* ring = this;
  do {
    if (ring->GetContext() == &context) return ring;
    ring = ring->GetNext().Get();
  } while (ring && ring != this);
  return nullptr;
}

HRESULT QORSGCompositeRing::TraverseChain(QORSGTraverse<Ptr>& visitor) {
  for (Ptr& ring : GetChain()) {
    if (!visitor(ring)) return E_FAIL;
  }
  return S_OK;
}

void QORSGCompositeRing::DetachRepFromChain() {
  for (const Ptr& ring : GetChain()) ring->SetRep(nullptr);
}

void QORSGCompositeRing::AddToChain(Ptr ring) {
  if (!ring) return;
  // The new ring's old link is overwritten. With A and B in a circle, adding C to A sets C to A
  // and then B to C, which gives A, B, C, A.
  ring->SetNext(this);
  GetChain().back()->SetNext(ring);
}

void QORSGCompositeRing::RemoveFromChain() {
  // Holds this ring too: the chain's reference may be the last one.
  std::vector<Ptr> chain = GetChain();
  const size_t others = chain.size() - 1;
  if (others) {
    // The last ring in the list is the one before this. A single remaining ring must get null, not
    // a link to itself.
    chain.back()->SetNext(others == 1 ? nullptr : chain[1]);
    SetNext(nullptr);
  }
  QORRep* const rep = GetRep();
  SetRep(nullptr);
  if (!rep || rep->GetCompositeRing() != this) return;
  rep->SetCompositeRing(nullptr);
  // The others lose the ring that they hung on, and go back to the rep one by one.
  for (size_t i = 1; i < chain.size(); ++i) {
    chain[i]->SetNext(nullptr);
    chain[i]->SetRep(nullptr);
  }
  for (size_t i = 1; i < chain.size(); ++i) rep->SetCompositeRing(chain[i].Get());
}
