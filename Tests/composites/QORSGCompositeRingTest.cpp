/*
 * Tests rings, which hold composites for a context and can be hung on a rep. Rings of different
 * contexts on one rep form a chain whose head the rep returns, and the tests follow it as rings
 * join, leave, are walked or end with the rep. The class of a ring decides which composites it
 * takes. A default ring refuses changes while it is on a rep, whereas the render ring takes them.
 * The helpers for flags, options and caches also keep these in rings on the rep.
 */
#include <gtest/gtest.h>

#include "composites/QORCompClassicRep.h"
#include "composites/QORCompCustomPassFilter.h"
#include "composites/QORCompMesh.h"
#include "composites/QORCompPolyhedralFlags.h"
#include "composites/QORCompRenderable.h"
#include "composites/QORCompShading.h"
#include "composites/QORCompStreamOptionsForRep.h"
#include "composites/QORCompVizPrimitiveCache.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGCompositeRingManagerImpl.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "composites/QORSGCompositeRingZero.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGProfiler.h"
#include "graph/QORRep.h"
#include "graph/QORRepWeakRef.h"

namespace {

using Composite = QORCompositeTPtr<QORSGComposite>;
using Ring = QORSGCompositeRing::Ptr;

QORSGContext& Context(int id) {
  return QORSGContext::Get(id);
}

// Reps are ended by Destroy, so the plain delete of unique_ptr does not fit.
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
    // The comparison gives 0 or 1, so only changes of the show mode are counted.
    repEvents += event.GetChange() == QORRepShowModeChanged;
    return S_OK;
  }
  HRESULT SetDiffuseColor(const QORMathVectorf&) override { return E_NOTIMPL; }
  HRESULT GetDiffuseColor(QORMathVectorf&) const override { return E_NOTIMPL; }

  // Shared by the instances, so a test can see which of them a ring has let die.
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
  // Context 1 already has a ring on this rep.
  const Ring another(new QORSGCompositeRingDefaultImpl(Context(1)));
  EXPECT_EQ(another->SetAssociation(rep.get(), QORAssociateRing), E_FAIL);
  rep->SetCompositeRing(render.Get());  // joined to itself, it would never end

  // The head leaves: the rep must go on to first, and the links between the others must not lead
  // through render any more.
  EXPECT_EQ(render->SetAssociation(nullptr, QORAssociateRing), S_OK);
  EXPECT_EQ(rep->GetCompositeRing(), first.Get());
  EXPECT_EQ(first->GetChainedRingForContext(Context(1)), second.Get());
  // Looks up another ring of the chain by context: 0 gives first, and -1 gives nothing now that
  // render has left.
  EXPECT_EQ(second->GetReserved(0), first.Get());
  EXPECT_EQ(first->GetReserved(-1), nullptr);
  EXPECT_EQ(second->GetAssociation(), rep.get());
}

TEST(QORSGCompositeRing, AWalkStopsAtTheRingThatDraws) {
  const Rep rep = MakeRep();
  const Ring first(new QORSGCompositeRingDefaultImpl(Context(0))),
      second(new QORSGCompositeRingDefaultImpl(Context(1)));
  // Added before the ring goes on the rep, since it takes no changes there.
  second->AddComposite(new QORCompRenderableDefaultImpl, QORRingSilent);
  for (const Ring& ring : {first, second}) ring->SetAssociation(rep.get(), QORAssociateRing);
  struct Counter : QORSGConstTraverse<Ring> {
    // True means go on. With limit 9 both rings are counted; with limit 1 the first call compares
    // 1 < 1, and this false stops the walk and makes TraverseChain return E_FAIL.
    bool operator()(const Ring&) override { return ++count < limit; }
    int count = 0, limit = 9;
  } all, one;
  one.limit = 1;
  EXPECT_EQ(std::as_const(*first).TraverseChain(all), S_OK);
  EXPECT_EQ(all.count, 2);
  EXPECT_EQ(std::as_const(*first).TraverseChain(one), E_FAIL);

  // Called by hand here: the finder goes on past the ring without a renderable and stops at the
  // one that has it, so its false means found, not failed.
  FindRenderable find;
  Composite visited = first;
  EXPECT_TRUE(find(visited));
  visited = second;
  EXPECT_FALSE(find(visited));
  EXPECT_TRUE(find.IsFound());
}

TEST(QORSGCompositeRing, HearsItsRepAndDiesWithIt) {
  const QORCompositeTPtr<Listener> kept(new Listener);
  {
    const Rep rep = MakeRep();
    const Ring ring(new QORSGCompositeRingDefaultImpl(Context(0)));
    EXPECT_EQ(ring->AddComposite(kept, QORRingAnnounce), S_OK);
    // Makes the render ring first, so a chain of two rings stands when the weak reference is asked
    // for below.
    QORSGGetRenderRing(rep.get(), true);
    ring->SetAssociation(rep.get(), QORAssociateRing);
    rep->GetRepWeakRef()->Release();  // moves the ring into a record
    EXPECT_EQ(QORSGGetRenderRing(rep.get(), false).Get(), rep->GetCompositeRing());
    const QORCompositeTPtr<Listener> first(new Listener);
    QORSGGetRenderRing(rep.get(), false)->AddComposite(first, QORRingSilent);
    rep->SetShowMode(1, 0);
    // The same mode again is no change and sends no second event.
    rep->SetShowMode(1, 0);
    EXPECT_EQ(first->repEvents, 1);
    EXPECT_EQ(kept->repEvents, 1) << "it is in the ring of another context";
    EXPECT_EQ(kept->GetOwner(), ring.Get());
    EXPECT_EQ(Listener::alive, 2);
  }
  // Locals end in reverse order, so the handles of first and ring are gone before the rep is
  // destroyed. Only the listener held outside the block is left.
  EXPECT_EQ(Listener::alive, 1);
  EXPECT_EQ(kept->GetOwner(), nullptr);
  // A composite that outlives its ring hears of the end, without a removal before it.
  EXPECT_EQ(kept->ringEvents, (std::vector{QORRingCompositeAdded, QORRingDestroyed}));
}

TEST(QORSGCompositeRing, StandsBesideAWeakReference) {
  // Ring and weak reference are put on the rep in both orders, since each must survive the arrival
  // of the other.
  for (const bool comesFirst : {false, true}) {
    QORRep_WR remembered;
    {
      const Rep rep = MakeRep();
      const Ring ring(new QORSGCompositeRingDefaultImpl(Context(0)));
      if (!comesFirst) remembered = rep.get();
      rep->SetCompositeRing(ring.Get());
      if (comesFirst) remembered = rep.get();
      EXPECT_EQ(rep->GetCompositeRing(), ring.Get());
      EXPECT_EQ(remembered.GiveRep(), rep.get());
      // Taking the ring away must not cut the weak reference.
      rep->SetCompositeRing(nullptr);
      EXPECT_EQ(rep->GetCompositeRing(), nullptr);
      EXPECT_TRUE(remembered == rep.get());
    }
    EXPECT_EQ(remembered.GiveRep(), nullptr);
  }
}

TEST(QORSGCompositeRing, TakesOneCompositeOfAKind) {
  const Composite mesh(new QORCompMeshDefaultImpl), otherMesh(new QORCompMeshDefaultImpl);
  const Composite classicRep(new QORCompClassicRepDefaultImpl), profiler(new QORSGProfilerDefaultImpl);
  const Composite flags(new QORCompPolyhedralFlagsDefaultImpl), ring(new QORSGCompositeRingZero(Context(0)));
  // The second entry is the same mesh again, the third another one of its kind. The number of
  // composites held follows as the ninth result.
  const Composite all[] = {mesh, mesh, otherMesh, classicRep, flags, profiler, ring, nullptr};
  const auto fill = [&](const Ring& taker) {
    std::vector<HRESULT> results;
    for (const Composite& composite : all) results.push_back(taker->AddComposite(composite, QORRingAnnounce));
    results.push_back(static_cast<HRESULT>(taker->Count()));
    return results;
  };
  using Results = std::vector<HRESULT>;
  // Each ring is a temporary that ends with its statement, so the same composites are free for the
  // next. Adding the mesh twice succeeds but counts once: mesh, classic rep and flags make 3.
  EXPECT_EQ(fill(new QORSGCompositeRingDefaultImpl(Context(0))),
            (Results{S_OK, S_OK, E_FAIL, S_OK, S_OK, E_FAIL, E_FAIL, E_INVALIDARG, 3}));
  // Takes the profiler alone, and answers null with E_FAIL like the other kinds.
  EXPECT_EQ(fill(new QORSGCompositeRingManagerImpl(Context(0))),
            (Results{E_FAIL, E_FAIL, E_FAIL, E_FAIL, E_FAIL, S_OK, E_FAIL, E_FAIL, 1}));
  // Takes the flags alone, with one code for kinds it does not support and another for null.
  EXPECT_EQ(
      fill(new QORSGCompositeRingZero(Context(0))),
      (Results{E_NOTIMPL, E_NOTIMPL, E_NOTIMPL, E_NOTIMPL, S_OK, E_NOTIMPL, E_NOTIMPL, E_INVALIDARG, 1}));
  EXPECT_EQ(flags->GetOwner(), nullptr);
}

TEST(QORSGCompositeRing, TakesNoChangesOnItsRep) {
  const Rep rep = MakeRep();
  const Composite mesh(new QORCompMeshDefaultImpl);
  const Ring ring(new QORSGCompositeRingDefaultImpl(Context(0)));
  ring->AddComposite(mesh, QORRingAnnounce);
  ring->SetAssociation(rep.get(), QORAssociateRing);
  // On the rep both removing and adding fail and the content stays; the ring has to be taken off
  // first.
  EXPECT_EQ(ring->RemoveComposite(mesh, QORRingAnnounce), E_FAIL);
  EXPECT_EQ(ring->AddComposite(new QORCompClassicRepDefaultImpl, QORRingAnnounce), E_FAIL);
  EXPECT_EQ(ring->GetView(QORCompMesh::Trait()), mesh);
  EXPECT_EQ(ring->GetViewFromTag(-1), nullptr);  // no composite answers to "no tag"
  ring->SetAssociation(nullptr, QORAssociateRing);
  EXPECT_EQ(rep->GetCompositeRing(), nullptr);
  EXPECT_EQ(ring->RemoveComposite(mesh, QORRingAnnounce), S_OK);
}

TEST(QORSGCompositeRing, PublishesSilentServicesLater) {
  const Ring ring(new QORSGCompositeRingManagerImpl(Context(0)));
  ring->AddComposite(new QORSGProfilerDefaultImpl, QORRingSilent);
  // The service is hidden from GetView until Flush publishes it.
  EXPECT_EQ(ring->GetView(QORSGProfiler::Trait()), nullptr);
  ring->Flush();
  EXPECT_NE(ring->GetView(QORSGProfiler::Trait()), nullptr);
}

// A bag's first ring may be one that takes no changes.
TEST(QORSGCompositeRing, FindsTheRenderRingBehindOthers) {
  const Rep rep = MakeRep();
  QORCompositeTPtr<QORCompPolyhedralFlags> flags, same;
  // With false nothing is created, so the first call fails. With true the flags are made once and
  // then found again.
  EXPECT_EQ(GetPolyhedralFlagsFromRep(rep.get(), flags, false), E_FAIL);
  EXPECT_EQ(GetPolyhedralFlagsFromRep(rep.get(), flags, true), S_OK);
  EXPECT_EQ(GetPolyhedralFlagsFromRep(rep.get(), same, true), S_OK);
  EXPECT_EQ(flags, same);

  // The flags stand in another ring, which must not pass for the render ring.
  EXPECT_EQ(QORSGGetRenderRing(rep.get(), false), nullptr);
  const QORCompositeTPtr<QORCompCustomPassFilterImpl> filter(new QORCompCustomPassFilterImpl);
  EXPECT_EQ(QORSGGetRenderRing(rep.get(), true)->AddComposite(filter, QORRingAnnounce), S_OK);
  filter->SetFilters({CustomPassFilter::Generate()});
  QOROnStackBorrowPtr<QORCompCustomPassFilter> found;
  QORSGGetRenderRing(rep.get(), false)->BorrowViewFromTag(16, found);
  ASSERT_TRUE(found);
  EXPECT_EQ(found->GetFilters().size(), 1u);
  // The render ring has joined the chain since, and the same flags must still be found.
  EXPECT_EQ(GetPolyhedralFlagsFromRep(rep.get(), same, false), S_OK);
  EXPECT_EQ(flags, same);
}

TEST(QORSGCompositeRing, RingOfOptionsLeavesWithItsLastComposite) {
  const Rep rep = MakeRep();
  QORCompositeTPtr<QORCompStreamOptionsForRep> options, same;
  QORCompositeTPtr<QORCompVizPrimitiveCache> cache;
  // Creates the cache along with a ring to hold it. Removing the cache empties the ring, which
  // then leaves the rep, so a second removal finds nothing.
  EXPECT_EQ(GetVizPrimitiveCacheFromRep(rep.get(), cache, true), S_OK);
  EXPECT_EQ(RemoveVizPrimitiveCacheFromRep(rep.get()), S_OK);
  EXPECT_EQ(rep->GetCompositeRing(), nullptr);
  EXPECT_EQ(RemoveVizPrimitiveCacheFromRep(rep.get()), E_FAIL);

  EXPECT_EQ(GetStreamOptionsForRepFromRep(rep.get(), options, true), S_OK);
  // There is a ring now but no cache in it: the call succeeds and overwrites the old pointer with
  // null, so a caller must look at the pointer and not just at the result.
  EXPECT_EQ(GetVizPrimitiveCacheFromRep(rep.get(), cache, false), S_OK);
  EXPECT_EQ(cache, nullptr);
  EXPECT_EQ(GetVizPrimitiveCacheFromRep(rep.get(), cache, true), S_OK);
  // Streaming is allowed from the start, so true changes nothing and gives S_FALSE.
  EXPECT_EQ(options->SetAllowStreamingInQMV(true), S_FALSE);
  EXPECT_EQ(options->SetAllowStreamingInQMV(false), S_OK);
  // This time the ring stays, since the options are still in it.
  EXPECT_EQ(RemoveVizPrimitiveCacheFromRep(rep.get()), S_OK);
  EXPECT_EQ(GetStreamOptionsForRepFromRep(rep.get(), same, false), S_OK);
  EXPECT_EQ(same, options) << "a refusal stays, for writers to find";
}
