/*
 * Implements what rings have in common however they store composites: the circle of a rep's rings,
 * the admission of composites and the passing on of events. Storage is reached through BorrowView,
 * BorrowViewFromTag and TraverseAll, which concrete rings supply. Each link is kept twice, as the
 * counted _next and as the atomic _neighbour, and SetNext writes both. A closed circle holds
 * references to its own rings, so it has to be cut before they can end.
 */
#include "composites/QORSGCompositeRing.h"

#include "composites/QORCompRenderable.h"
#include "graph/QORRep.h"

namespace {

template <class Action>
class Visitor : public QORSGTraverse<QORSGCompositeRing::CompositePtr> {
 public:
  explicit Visitor(Action action) : _action(action) {}
  bool operator()(QORSGCompositeRing::CompositePtr& composite) override {
    _action(*composite);
    return true;
  }

 private:
  Action _action;
};

}  // namespace

QORSGCompositeRing::~QORSGCompositeRing() = default;

// This ring and those behind it.
std::vector<QORSGCompositeRing::Ptr> QORSGCompositeRing::GetChain() {
  // Counted pointers keep the rings alive while callers cut the links. Called on B in the circle
  // A, B, C, it gives B, C, A.
  std::vector<Ptr> chain{Ptr(this)};
  for (QORSGCompositeRing* ring = _neighbour; ring && ring != this; ring = ring->_neighbour)
    chain.push_back(Ptr(ring));
  return chain;
}

// Without memory, too, as for a rep that ends.
void QORSGCompositeRing::DissolveChain() {
  QORRep* owner = nullptr;
  // In a circle of A and B the walk cuts A, then B, then meets A again, whose next is now null,
  // and ends.
  for (Ptr ring = this; ring;) {
    QORRep* const rep = std::exchange(ring->_rep, nullptr);
    if (rep && rep->GetCompositeRing() == ring.Get()) owner = rep;
    // Taken before the cut, which may drop the last other reference to the next ring.
    Ptr next = ring->GetNext();
    ring->SetNext(nullptr);
    ring = std::move(next);
  }
  // Done last, when no ring of the chain has a link or a rep left.
  if (owner) owner->SetCompositeRing(nullptr);
}

HRESULT QORSGCompositeRing::SetAssociation(QORRep* rep, QOREAssociationPropagationMode mode) {
  if (!rep && mode == QORAssociateChain) {
    DissolveChain();
    return S_OK;
  }
  if (mode == QORAssociateChain && _next) {
    HRESULT result = S_OK;
    // One ring's failure doesn't keep the others from being tried; it only shows in the result.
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
  // A ring without a context skips this test. One that has a context and is in this rep's chain
  // already finds itself, and gets E_FAIL too.
  if (head && GetContext() && head->GetChainedRingForContext(*GetContext())) return E_FAIL;
  rep->SetCompositeRing(this);
  return S_OK;
}

uint64_t QORSGCompositeRing::Count() const {
  struct Counter : QORSGConstTraverse<CompositePtr> {
    // The new count doubles as the answer to go on: the first visit returns 1, which is true,
    // where count++ would give 0 and stop.
    bool operator()(const CompositePtr&) override { return ++count; }
    uint64_t count = 0;
  } counter;
  TraverseAll(counter);
  return counter.count;
}

QORSGCompositeRing* QORSGCompositeRing::GetChainedRingForContext(const QORSGContext& context) {
  return _GetChainedRingForContext(context, this);
}

QORSGCompositeRing* QORSGCompositeRing::_GetChainedRingForContext(const QORSGContext& context,
                                                                  const QORSGCompositeRing* start) {
  if (GetContext() == &context) return this;
  // start marks where the circle closes, so a context that no ring has ends in null instead of an
  // endless round.
  QORSGCompositeRing* const next = _neighbour;
  return next && next != start ? next->_GetChainedRingForContext(context, start) : nullptr;
}

HRESULT QORSGCompositeRing::TraverseChain(QORSGTraverse<Ptr>& visitor) {
  for (Ptr& ring : GetChain()) {
    if (!visitor(ring)) return E_FAIL;
  }
  return S_OK;
}

HRESULT QORSGCompositeRing::TraverseChain(QORSGConstTraverse<Ptr>& visitor) const {
  for (Ptr ring = const_cast<QORSGCompositeRing*>(this);;) {
    const bool goesOn = visitor(ring);
    ring = ring->GetNext();
    // Tested ahead of goesOn, so that a stop at the last ring still gives S_OK.
    if (!ring || ring.Get() == this) return S_OK;
    if (!goesOn) return E_FAIL;
  }
}

void QORSGCompositeRing::DetachRepFromChain() {
  // Only the rings forget the rep; their links to each other stay.
  for (const Ptr& ring : GetChain()) ring->SetRep(nullptr);
}

void QORSGCompositeRing::AddToChain(Ptr ring) {
  if (!ring) return;
  QORSGCompositeRing* last = this;
  while (last->_next && last->_next.Get() != this) last = last->_next.Get();
  // Linked first, so that whoever follows _neighbour meanwhile doesn't come to a ring without a
  // next one. With A and B present, C points to A before B points to C.
  ring->SetNext(this);
  last->SetNext(std::move(ring));
}

void QORSGCompositeRing::RemoveFromChain() {
  const Ptr hold(this);  // the chain's reference may be the last one
  std::vector<Ptr> others;
  if (_next) {
    others = GetChain();
    others.erase(others.begin());
    // Closes the gap: when A leaves A, B, C, the link of C goes to B. When B alone is left it gets
    // no next one, rather than itself.
    others.back()->SetNext(others.size() == 1 ? nullptr : others.front());
    SetNext(nullptr);
  }
  QORRep* const rep = std::exchange(_rep, nullptr);
  // When the rep refers to another ring, the others still hang on that one.
  if (!rep || rep->GetCompositeRing() != this) return;
  rep->SetCompositeRing(nullptr);
  // The others lose the ring that they hung on, and go back to the rep one by one.
  for (const Ptr& ring : others) {
    ring->SetNext(nullptr);
    ring->SetRep(nullptr);
  }
  for (const Ptr& ring : others) rep->SetCompositeRing(ring.Get());
}

HRESULT QORSGCompositeRing::Admit(const QORSGComposite& composite, bool takesServices) {
  bool isService = false;
  for (const QORTraitRawInfo& trait : composite.GetTraits()) {
    const auto mode = trait.GetCompositeMode();
    if (mode == QORTraitRawInfo::Unplaced) return E_FAIL;
    isService |= mode == QORTraitRawInfo::Manager;
    const int tag = trait.GetTraitTag();
    if (tag >= QORTraitRawInfo::TagCount) return E_FAIL;
    QOROnStackBorrowPtr<QORSGComposite> present;
    if (tag == QORTraitRawInfo::NoTag) {
      BorrowView(trait, present);
    } else {
      BorrowViewFromTag(tag, present);
    }
    if (present.Ptr() == &composite) return S_FALSE;
    // The second composite of a ring meets the first under the trait that all share, which is no
    // conflict; under another trait it means that the kind is taken.
    if (present && mode != QORTraitRawInfo::Common) return E_FAIL;
  }
  return isService == takesServices ? S_OK : E_FAIL;
}

HRESULT QORSGCompositeRing::Tell(QORERingOperation operation, QORERingOpMode mode) {
  return mode == QORRingSilent ? S_OK : OnRingEvt(QORRingEvt(operation));
}

HRESULT QORSGCompositeRing::PassOn(const QORRingEvt& event) {
  Visitor visitor([&](QORSGComposite& composite) { composite.OnRingEvt(event); });
  return TraverseAll(visitor);
}

HRESULT QORSGCompositeRing::PassOn(const QORRepEvt& event) {
  Visitor visitor([&](QORSGComposite& composite) { composite.OnRepEvt(event); });
  return TraverseAll(visitor);
}

uint32_t QORSGCompositeRing::GetSizeOfComposites(int withObject) {
  uint32_t size = 0;
  Visitor visitor([&](QORSGComposite& composite) { size += composite.GetSizeInBytes(withObject); });
  TraverseAll(visitor);
  return size;
}

bool RingDeletingTraverse::operator()(QORSGCompositeRing::CompositePtr& composite) {
  if (!composite) return true;
  // Told while the owner is still set, so the composite can still reach it.
  composite->OnRingEvt(QORRingEvt(QORRingDestroyed));
  composite->SetOwner(nullptr);
  return true;
}

bool IsRenderableRing(QORSGCompositeRing* ring) {
  QOROnStackBorrowPtr<QORCompRenderable> renderable;
  return ring && SUCCEEDED(ring->BorrowViewFromTag(QORCompRenderable::Trait().GetTraitTag(), renderable));
}
