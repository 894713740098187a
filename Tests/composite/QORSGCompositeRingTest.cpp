/*
 * Tests how rings chain up on a rep through QORSGCompositeRing and QORSGCompositeHost. A small
 * Ring supplies the storage that the base classes ask for: the rep, the next ring and one
 * composite. The tests join rings with different contexts to a rep by SetAssociation, take the
 * head away, destroy the rep, and tell by the static count of living rings whether something still
 * holds them.
 */
#include <gtest/gtest.h>

#include "composite/QORSGCompositeHost.h"
#include "composite/QORSGCompositeRing.h"
#include "rep/QORRep.h"

namespace {

using Composite = QORCompositeTPtr<QORSGComposite>;

// Their addresses serve as three distinct contexts; nothing here reads through the cast pointers.
int contexts[3];
QORSGContext* Context(int i) {
  return reinterpret_cast<QORSGContext*>(&contexts[i]);
}

// Holds one composite at most.
class Ring : public QORSGCompositeHost<QORSGCompositeRing, QORSGComposite> {
 public:
  explicit Ring(int context) : QORSGCompositeHost(Context(context)) { ++alive; }
  ~Ring() override { --alive; }

  HRESULT OnRepEvt(const QORRepEvt& event) override {
    events += event.GetChange() == QORRepShowModeChanged;
    return S_OK;
  }
  HRESULT AddComposite(Composite added, QORERingOpMode) override {
    composite = added;
    return S_OK;
  }
  HRESULT RemoveComposite(Composite, QORERingOpMode) override { return E_NOTIMPL; }
  Composite GetView(const QORTraitRawInfo&) override { return composite; }
  Composite GetViewFromTag(int) override { return composite; }
  HRESULT BorrowView(const QORTraitRawInfo&, QOROnStackBorrowBasePtr&) override { return E_FAIL; }
  HRESULT BorrowViewFromTag(int, QOROnStackBorrowBasePtr&) override { return E_FAIL; }
  HRESULT TraverseAll(QORSGTraverse<Composite>&) override { return E_NOTIMPL; }
  HRESULT TraverseAll(QORSGConstTraverse<Composite>& visitor) const override {
    if (composite) visitor(composite);
    return S_OK;
  }
  void Flush() override {}
  QORSGCompositeRing* GetReserved(int) override { return nullptr; }

  static inline int alive = 0;
  int events = 0;
  Composite composite;

 protected:
  QORRep* GetRep() const override { return rep; }
  void SetRep(QORRep* owner) override { rep = owner; }
  Ptr GetNext() const override { return next; }
  void SetNext(Ptr ring) override { next = ring; }

 private:
  // A plain pointer: the ring doesn't keep its rep alive, whereas the rep holds its rings. If both
  // counted each other, neither would ever go.
  QORRep* rep = nullptr;
  Ptr next;
};

}  // namespace

TEST(QORSGCompositeRing, RepKeepsTheOthersWhenItsHeadLeaves) {
  QORRep* const rep = QORRep::CreateRep();
  const QORCompositeTPtr<Ring> first(new Ring(0)), second(new Ring(1)), third(new Ring(2));
  for (const auto& ring : {first, second, third})
    EXPECT_EQ(ring->SetAssociation(rep, QORAssociateRing), S_OK);
  EXPECT_EQ(rep->GetCompositeRing(), first.Get());
  // The second ring already stands for context 1, so another one with it is refused.
  EXPECT_EQ(QORCompositeTPtr<Ring>(new Ring(1))->SetAssociation(rep, QORAssociateRing), E_FAIL);
  rep->SetCompositeRing(first.Get());  // joined to itself, it would never end

  // The rep has to take the next ring as its head now, or the two others would be lost to it.
  EXPECT_EQ(first->SetAssociation(nullptr, QORAssociateRing), S_OK);
  EXPECT_EQ(rep->GetCompositeRing(), second.Get());
  EXPECT_EQ(second->GetChainedRingForContext(*Context(2)), third.Get());
  EXPECT_EQ(second->GetChainedRingForContext(*Context(0)), nullptr);
  EXPECT_EQ(first->GetAssociation(), nullptr);
  rep->Destroy();
  // The test still holds this ring, so it outlives the rep and must have dropped its pointer to
  // it.
  EXPECT_EQ(third->GetAssociation(), nullptr);
}

TEST(QORSGCompositeRing, DiesWithItsRep) {
  QORRep* const rep = QORRep::CreateRep();
  {
    const QORCompositeTPtr<Ring> ring(new Ring(0));
    ring->SetAssociation(rep, QORAssociateRing);
    // The temporary pointer is gone at the end of the statement, so from then on the chain alone
    // holds this ring.
    QORCompositeTPtr<Ring>(new Ring(1))->SetAssociation(rep, QORAssociateRing);
    rep->SetShowMode(1, 0);
    // Sets the value that it already has, so no second event is sent.
    rep->SetShowMode(1, 0);
    EXPECT_EQ(ring->events, 1);
  }
  EXPECT_EQ(Ring::alive, 2);
  rep->Destroy();
  EXPECT_EQ(Ring::alive, 0);
}

TEST(QORSGCompositeHost, TraitsAndListeners) {
  const QORCompositeTPtr<Ring> ring(new Ring(0));
  const Composite listener(new Ring(1));
  EXPECT_TRUE(ring->IsTraitSupported(QORSGComposite::Trait().GetTraitGUID()));
  EXPECT_FALSE(ring->IsTraitSupported(QORTraitRawInfo::NoTag));
  EXPECT_EQ(ring->GetTraits().size(), 2u);
  EXPECT_EQ(ring->Count(), 0u);
  ring->AddComposite(listener, QORRingSilent);
  EXPECT_EQ(ring->Count(), 1u);
  ring->RegisterEvtListener(listener);
  // Registering twice must not leave a reference behind: one removal brings the listener back to
  // two, which AddRef raises to three.
  ring->RegisterEvtListener(listener);
  EXPECT_EQ(ring->UnRegisterEvtListener(listener), S_OK);
  EXPECT_EQ(listener->AddRef(), 3);  // held here and as a composite
  listener->Release();
}
