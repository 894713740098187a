#include <gtest/gtest.h>

#include "composites/QORCompClassicRep.h"
#include "composites/QORCompCustomPassFilter.h"
#include "composites/QORCompDrawInformations.h"
#include "composites/QORCompMesh.h"
#include "composites/QORCompPolyhedralFlags.h"
#include "composites/QORCompShading.h"
#include "composites/QORCompStreamOptionsForRep.h"
#include "composites/QORCompVizPrimitiveCache.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGCompositeRingManagerImpl.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "composites/QORSGCompositeRingZero.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGProfiler.h"
#include "rep/QORRep.h"
#include "rep/QORRepWeakRef.h"

namespace {

using Composite = QORCompositeTPtr<QORSGComposite>;
using Ring = QORSGCompositeRing::Ptr;

QORSGContext& Context(int id) {
  return QORSGContext::Get(id);
}

struct DestroyRep {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
using Rep = std::unique_ptr<QORRep, DestroyRep>;
Rep MakeRep() {
  return Rep(QORRep::CreateRep());
}

// Remembers what it is told.
class Listener : public QORSGCompositeHost1<QORCompShading, QORSGComposite> {
 public:
  ~Listener() override { --alive; }
  Listener() { ++alive; }
  HRESULT OnRingEvt(const QORRingEvt& event) override {
    ringEvents.push_back(event.GetOperation());
    return S_OK;
  }
  HRESULT OnRepEvt(const QORRepEvt& event) override {
    repEvents += event.GetChange() == QORRepShowModeChanged;
    return S_OK;
  }
  HRESULT SetDiffuseColor(const QORMathVectorf&) override { return E_NOTIMPL; }
  HRESULT GetDiffuseColor(QORMathVectorf&) const override { return E_NOTIMPL; }

  static inline int alive = 0;
  std::vector<QORERingOperation> ringEvents;
  int repEvents = 0;
};

}  // namespace

TEST(QORSGCompositeRing, RepKeepsTheOthersWhenItsHeadLeaves) {
  const Rep rep = MakeRep();
  const Ring render(new QORSGCompositeRingOVL(Context(-1)));
  const Ring first(new QORSGCompositeRingDefaultImpl(Context(0)));
  const Ring second(new QORSGCompositeRingDefaultImpl(Context(1)));
  for (const Ring& ring : {render, first, second})
    EXPECT_EQ(ring->SetAssociation(rep.get(), QORAssociateRing), S_OK);
  EXPECT_EQ(rep->GetCompositeRing(), render.Get());
  const Ring another(new QORSGCompositeRingDefaultImpl(Context(1)));
  EXPECT_EQ(another->SetAssociation(rep.get(), QORAssociateRing), E_FAIL);
  rep->SetCompositeRing(render.Get());  // joined to itself, it would never end

  EXPECT_EQ(render->SetAssociation(nullptr, QORAssociateRing), S_OK);
  EXPECT_EQ(rep->GetCompositeRing(), first.Get());
  EXPECT_EQ(first->GetChainedRingForContext(Context(1)), second.Get());
  EXPECT_EQ(second->GetReserved(0), first.Get());
  EXPECT_EQ(first->GetReserved(-1), nullptr);
  EXPECT_EQ(second->GetAssociation(), rep.get());
}

TEST(QORSGCompositeRing, HearsItsRepAndDiesWithIt) {
  const QORCompositeTPtr<Listener> kept(new Listener);
  {
    const Rep rep = MakeRep();
    const Ring ring(new QORSGCompositeRingDefaultImpl(Context(0)));
    EXPECT_EQ(ring->AddComposite(kept, QORRingAnnounce), S_OK);
    QORSGGetRenderRing(rep.get(), true);
    ring->SetAssociation(rep.get(), QORAssociateRing);
    rep->GetRepWeakRef()->Release();  // moves the ring into a record
    EXPECT_EQ(QORSGGetRenderRing(rep.get(), false).Get(), rep->GetCompositeRing());
    const QORCompositeTPtr<Listener> first(new Listener);
    QORSGGetRenderRing(rep.get(), false)->AddComposite(first, QORRingSilent);
    rep->SetShowMode(1, 0);
    rep->SetShowMode(1, 0);
    EXPECT_EQ(first->repEvents, 1);
    EXPECT_EQ(kept->GetOwner(), ring.Get());
    EXPECT_EQ(Listener::alive, 2);
  }
  EXPECT_EQ(Listener::alive, 1);
  EXPECT_EQ(kept->GetOwner(), nullptr);
  EXPECT_EQ(kept->ringEvents, (std::vector{QORRingCompositeAdded, QORRingDestroyed}));
}
