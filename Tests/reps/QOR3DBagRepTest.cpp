/*
 * Checks the bag that groups reps in the scene graph: which children it accepts, who ends whom,
 * how its bounds follow its content, and what observers hear. Small graphs of leaves with hand-set
 * spheres make the expected bounds easy to work out. Ownership is told by reference counts, parent
 * counts and weak references, since a part lives as long as a bag or another holder has it.
 * Several tests let threads end, extend, climb or measure shared graphs at once; they use barriers
 * or joins so that setup and cleanup do not overlap with the other thread's work.
 */
#include <atomic>
#include <barrier>
#include <cmath>
#include <gtest/gtest.h>
#include <iterator>
#include <thread>

#include "Engine/VisSGTypes.h"
#include "System/QORReportSink.h"
#include "System/QORRunOnThreads.h"
#include "System/QORUuid.h"
#include "geometry/CreateBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORParentsLock.h"
#include "graph/QORRepWeakRef.h"
#include "occurrence/VisSGObserver.h"
#include "primitives/PrimitiveSupport.h"
#include "reps/QOR3DBagRepWithBox.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLineRep.h"

namespace {

QOR4x4Matrix Moved(double x) {
  return QOR4x4Matrix(QORMathVectorf(static_cast<float>(x), 0, 0));
}

// The leaf has no primitives. Its sphere is set by hand, so the bounds of a bag above can be
// worked out on paper.
QOR3DCustomRep* MakeLeaf(float x = 0, float radius = 1) {
  QOR3DCustomRep* const leaf = QOR3DCustomRep::CreateRep();
  leaf->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(x, 0, 0), radius));
  return leaf;
}

QOR3DBagRep* MakeBag(std::initializer_list<QORRep*> children) {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  // EXPECT and not ASSERT, as the latter returns without a value and cannot stand in a function
  // that gives one back.
  for (QORRep* const child : children) EXPECT_EQ(bag->AddChild(child), S_OK);
  return bag;
}

}  // namespace

TEST(QOR3DBagRep, AcceptsOnlyWhatMakesAGraph) {
  QOR3DCustomRep* const leaf = MakeLeaf();
  QOR3DBagRep* const inner = MakeBag({leaf});
  QOR3DBagRep* const outer = MakeBag({inner});
  EXPECT_EQ(outer->AddChild(static_cast<QORRep*>(nullptr)), E_INVALIDARG);
  EXPECT_EQ(outer->AddChild(outer), E_INVALIDARG);
  // A child that is already there gets another code than one that can never be a child, so callers
  // can tell the two apart.
  EXPECT_EQ(outer->AddChild(inner), E_FAIL);
  // A walk below an ancestor would never end.
  EXPECT_EQ(inner->AddChild(outer), E_INVALIDARG);
  // AddChild takes a pointer or a reference, and both ways have to notice the cycle.
  EXPECT_EQ(inner->AddChild(*outer), E_INVALIDARG);
  QORRep* const plain = QORRep::CreateRep();
  // A plain rep is no 3D rep. As the bag refused it, it still belongs to the test, which ends it.
  EXPECT_EQ(outer->AddChild(plain), E_INVALIDARG);
  plain->Destroy();
  // None of the refused calls may have left a trace in the list.
  EXPECT_EQ(outer->GetChildren()->Size(), 1);
  outer->Destroy();
}

TEST(QOR3DBagRep, ChildrenEndWithTheirLastHolder) {
  QOR3DCustomRep* const shared = MakeLeaf();
  QOR3DCustomRep* const held = MakeLeaf();
  QOR3DBagRep* const first = MakeBag({shared, held, MakeLeaf()});
  QOR3DBagRep* const second = MakeBag({shared});
  // This reference is the test's own. It is what remains as a count of 1 once first has ended,
  // while shared lives on through its second parent.
  held->AddRef();
  first->Destroy();
  EXPECT_EQ(shared->GetNbParents(), 1);
  EXPECT_EQ(held->GetRefCount(), 1u);
  second->Destroy();
  // Whatever becomes of further bags, the holder's reference is his.
  for (const bool isDestroyed : {false, true, false}) {
    QOR3DBagRep* const next = MakeBag({held});
    // Destroy and Release both end a bag that nobody else holds, and neither may take more from
    // held than the bag's own share.
    isDestroyed ? next->Destroy() : static_cast<void>(next->Release());
    EXPECT_EQ(held->GetRefCount(), 1u);
  }
  QOR3DBagRep* const left = MakeBag({held});
  held->Destroy();
  // Destroy takes the part out of its bag at once, but the reference keeps the rep itself alive.
  // The bag left is then empty.
  EXPECT_TRUE(held->GetRefCount() == 1 && held->GetNbParents() == 0);
  left->Destroy();

  QOR3DBagRep* const last = MakeBag({held});
  // The weak reference shows the end of the part without delaying it. After the Release below, the
  // bag is the last holder, so Destroy really ends the rep.
  const QORRep_WR isAlive(held);
  held->Release();
  held->Destroy();  // only the bag holds it
  EXPECT_FALSE(isAlive.GiveRep());
  last->Destroy();
}

// Two threads each own one of two bags with the same 100 parts. In every round both put the parts
// into a passing bag and then end their own bag, so whichever comes last ends the parts.
TEST(QOR3DBagRep, ThreadsShareAPartAndOneOfThemEndsIt) {
  constexpr int PartCount = 100, RoundCount = 30;
  QOR3DBagRep* bags[2];
  std::atomic<int> refused = 0;
  std::barrier both(2);
  const auto work = [&](int own) {
    for (int round = 0; round < RoundCount; ++round) {
      // Only thread 0 fills the shared array, while the other waits at the barrier. The second
      // wait at the end of the round keeps it from refilling before both bags have ended.
      if (own == 0) {
        for (QOR3DBagRep*& bag : bags) bag = MakeBag({});
        for (int i = 0; i < PartCount; ++i) {
          QOR3DCustomRep* const part = MakeLeaf();
          for (QOR3DBagRep* const bag : bags) bag->AddChild(part);
        }
      }
      both.arrive_and_wait();
      QOR3DBagRep* const passing = MakeBag({});
      // A part must accept a new parent even while the other thread takes it out of its bags.
      // Failures are counted, to be checked once both threads are done.
      for (QORRep* const part : *bags[own]->GetChildren()) refused += FAILED(passing->AddChild(*part));
      passing->Destroy();
      bags[own]->Destroy();
      both.arrive_and_wait();
    }
  };
  std::jthread other(work, 1);
  work(0);
  other.join();
  EXPECT_EQ(refused, 0);
}

// For the data-race checks: the part that was let go of belongs to whoever holds it.
TEST(QOR3DBagRep, EndsWhileAnotherThreadGivesBackWhatItHolds) {
  for (int round = 0; round < 200; ++round) {
    QOR3DCustomRep* const held = MakeLeaf();
    held->AddRef();
    // After this only the test's reference keeps the part. The bag becomes a second holder, and
    // the two let go at the same time.
    held->Destroy();
    QOR3DBagRep* const bag = MakeBag({held});
    // The thread is joined at the end of each round, after the bag has ended, so the two endings
    // overlap and no round runs into the next.
    const std::jthread other([held] { held->Release(); });
    bag->Destroy();
  }
}

// For the data-race checks: whoever looks above a part meets bags that others are ending.
TEST(QOR3DBagRep, EndsWhileAnotherThreadLooksAboveItsParts) {
  QOR3DCustomRep* const part = MakeLeaf();
  QOR3DBagRep* const home = MakeBag({part});
  std::atomic<bool> isOver = false;
  {
    // The inner block joins this thread before home ends, so part has a parent for as long as
    // passing bags come and go.
    const std::jthread other([&] {
      for (int round = 0; round < 2000; ++round) {
        QOR3DBagRepWithBox* const passing = QOR3DBagRepWithBox::CreateRep();
        passing->AddChild(part);
        passing->Release();
      }
      isOver = true;
    });
    while (!isOver) {
      // The lock holds for a whole walk, so that no parent met on the way can be taken away under
      // it. It is let go between walks, which gives the other thread its turn.
      const QORParentsLock lock;
      // GetRepAbove gives null after the last parent. A parent is either home or a passing bag,
      // and neither has anything above it.
      for (int i = 0; const QORRep* const above = part->GetRepAbove(i); ++i)
        EXPECT_FALSE(above->GetRepAbove(0));
    }
  }
  home->Destroy();
}

TEST(QOR3DBagRep, IteratesFromTheLastChild) {
  QOR3DCustomRep* const leaves[] = {MakeLeaf(), MakeLeaf(), MakeLeaf()};
  QOR3DBagRep* const bag = MakeBag({leaves[0], leaves[1], leaves[2]});
  void* iterator;
  QORRep* child;
  bag->StartIterationOnChildren(iterator);
  for (int i = 2; i >= 0; --i) {
    ASSERT_EQ(bag->GetNextChild(iterator, child), S_OK);
    EXPECT_EQ(child, leaves[i]);
  }
  EXPECT_EQ(bag->GetNextChild(iterator, child), E_FAIL);
  // Removal works once. After it the leaf is the caller's, who ends it apart from the bag.
  EXPECT_EQ(bag->RemoveChild(leaves[1]), S_OK);
  EXPECT_EQ(bag->RemoveChild(leaves[1]), E_FAIL);
  leaves[1]->Destroy();
  bag->Destroy();
}

TEST(QOR3DBagRep, BoundsFollowItsContent) {
  QOR3DCustomRep* const near = MakeLeaf(0);
  QOR3DCustomRep* const far = MakeLeaf(10);
  QOR3DBagRep* const inner = MakeBag({near, far});
  QOR3DBagRep* const outer = MakeBag({inner});
  inner->SetMatrix(Moved(100));
  // The spheres of radius 1 at 0 and 10 reach from -1 to 11, so their centre is 5 and their radius
  // 6; the matrix of inner adds 100 to the centre.
  EXPECT_FLOAT_EQ(outer->GetBoundingElement().GetCenter().x, 105);
  EXPECT_NEAR(outer->GetBoundingElement().GetRadius(), 6, 1e-4);

  far->SetShowMode(1, 0);
  // With far hidden only near counts, which lies at 0 + 100. The bounds with hidden parts stay at
  // 105, and hidden reports that there are such parts.
  EXPECT_FLOAT_EQ(outer->GetBoundingElement().GetCenter().x, 100);
  int hidden = 0;
  EXPECT_FLOAT_EQ(outer->GetNoshowBoundingElement(hidden).GetCenter().x, 105);
  EXPECT_EQ(hidden, 1);
  EXPECT_FLOAT_EQ(outer->GetShowBoundingElement().GetCenter().x, 100);

  near->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(-4, 0, 0), 1));
  // The edit of a leaf has to reach the outermost bag, two levels up, or that one would go on
  // giving its old sphere.
  EXPECT_TRUE(outer->IsInvalid());
  EXPECT_FLOAT_EQ(outer->GetBoundingElement().GetCenter().x, 96);
  inner->ResetMatrix();
  EXPECT_FLOAT_EQ(outer->GetBoundingElement().GetCenter().x, -4);
  outer->Destroy();
}

TEST(QOR3DBagRep, BoundsFollowHoweverItIsShown) {
  const auto bySet = [](QORRep& rep, uint32_t hidden) {
    QORGraphicAttributeSet attributes = rep.GetRepGAS();
    attributes.SetShowMode(hidden);
    rep.SetGraphicAttributeSet(attributes);
  };
  const auto byAttribute = [](QORRep& rep, uint32_t hidden) {
    EXPECT_EQ(rep.SetAttribute(VisAttributeID_NoShow, VisDataType_UInt32, &hidden), S_OK);
  };
  const auto byMode = [](QORRep& rep, uint32_t hidden) { rep.SetShowMode(static_cast<int>(hidden), 0); };
  // The plus turns each lambda into a plain function pointer, so that one list can hold all three
  // ways of hiding.
  for (void (*const show)(QORRep&, uint32_t) : {+bySet, +byAttribute, +byMode}) {
    QOR3DCustomRep* const far = MakeLeaf(10);
    QOR3DBagRep* const inner = MakeBag({MakeLeaf(0), far});
    QOR3DBagRep* const outer = MakeBag({inner});
    const auto getCenter = [&] { return outer->GetBoundingElement().GetCenter().x; };
    EXPECT_FLOAT_EQ(getCenter(), 5);
    show(*far, 1);
    EXPECT_FLOAT_EQ(getCenter(), 0);
    // Hiding the outer bag itself makes it answer for all its content, so far counts again and the
    // centre is back at 5.
    show(*outer, 1);
    EXPECT_FLOAT_EQ(getCenter(), 5);  // while it is hidden, with all it holds
    show(*outer, 0);
    EXPECT_FLOAT_EQ(getCenter(), 0);
    show(*far, 0);
    EXPECT_FLOAT_EQ(getCenter(), 5);
    outer->Destroy();
  }
}

// Importers and degenerate triangles bring such numbers. What has them is told once, and never culled.
TEST(QOR3DBagRep, PartsWithoutAPlaceLeaveTheOthersTheirs) {
  // The sink's lambda can reach a static without a capture.
  static int reports;
  const QORReportSink former = QORSetReportSink([](const QORReport&) { ++reports; });
  for (const float odd : {INFINITY, NAN}) {
    reports = 0;
    QOR3DBagRep* const lost = MakeBag({MakeLeaf()});
    lost->SetMatrix(Moved(odd));
    const float points[] = {0, 0, 0, 1, 0, 0, 1, odd, 0};
    QOR3DCustomRep* const torn = MakeLeaf();
    torn->SetBoundingElement(QORGetSphereAround(points, 3));
    QOR3DBagRep* const bag = MakeBag({lost, MakeLeaf(0, odd), torn, MakeLeaf(4)});
    EXPECT_TRUE(bag->GetBoundingElement().IsContain());
    // What has a place spans x from 0 to 5: torn keeps its sound points at 0 and 1, and the leaf
    // at 4 reaches from 3 to 5. Hence a centre and a radius of 2.5.
    EXPECT_NEAR(bag->GetBoundingElement().GetCenter().x, 2.5, 1e-5);
    EXPECT_NEAR(bag->GetBoundingElement().GetRadius(), 2.5, 1e-5);
    EXPECT_EQ(reports, 2);
    bag->Destroy();
  }
  // The sink is shared by the whole process, so later tests must get the former one back.
  QORSetReportSink(former);
}

TEST(QOR3DBagRep, HasNoPerspective) {
  QOR3DBagRep* const bag = MakeBag({});
  // For column vectors the 3 would be a shift along x. Read for row vectors it falls into the
  // perspective column, which a placement leaves out, so the identity remains.
  const double forColumnVectors[] = {1, 0, 0, 3, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  bag->SetMatrix(QOR4x4Matrix(forColumnVectors));
  EXPECT_TRUE(bag->GetPlacement()->IsIdentity());
  bag->Destroy();
}

// Unions one by one would grow with each level, and lie beside the middle.
TEST(QOR3DBagRep, BoundsStayCloseHoweverDeepItIs) {
  constexpr int Side = 6;
  constexpr float Middle = (Side - 1) / 2.f, Radius = 0.5f;
  for (const int levels : {1, 2, 3}) {
    QOR3DBagRep* const root = QOR3DBagRep::CreateRep();
    for (int z = 0; z < Side; ++z) {
      // Where a level is missing, the name stands for the bag above: with one level, floor and row
      // are both root. The comparisons below keep a bag from being added to itself.
      QOR3DBagRep* const floor = levels > 1 ? MakeBag({}) : root;
      for (int y = 0; y < Side; ++y) {
        QOR3DBagRep* const row = levels > 2 ? MakeBag({}) : floor;
        for (int x = 0; x < Side; ++x) {
          QOR3DBagRep* const part = MakeBag({MakeLeaf(0, Radius)});
          part->SetMatrix(QOR4x4Matrix(QORMathVectorf(x, y, z)));
          row->AddChild(part);
        }
        if (row != floor) floor->AddChild(row);
      }
      if (floor != root) root->AddChild(floor);
    }
    const QORMathPointf away(100, 0, 0);
    QOR3DCustomRep* const hidden = MakeLeaf(away.x);
    hidden->SetShowMode(1, 0);
    // The first child holds or is the part at (0, 0, 0), which has no shift, so the hidden leaf
    // lies at x = 100 for any number of levels.
    static_cast<QOR3DBagRep*>((*root->GetChildren())[0])->AddChild(hidden);

    const QOR3DBoundingSphere& shown = root->GetBoundsOf(QORContent::Shown);
    EXPECT_LT(shown.GetCenter().DistanceTo({Middle, Middle, Middle}), 0.1f) << levels;
    // The corner parts lie 4.33 from the middle, and their far sides 4.83, so no sphere around the
    // middle can be smaller. The box around all parts has a half diagonal of 5.20, and 2 percent
    // above that is allowed.
    const float least = std::sqrt(3.f) * Middle + Radius, box = std::sqrt(3.f) * (Middle + Radius);
    // The distance is added because a centre beside the middle needs a larger radius to hold the
    // same corners.
    EXPECT_GE(shown.GetRadius() + shown.GetCenter().DistanceTo({Middle, Middle, Middle}), least) << levels;
    EXPECT_LT(shown.GetRadius(), 1.02f * box) << levels;
    const QOR3DBoundingSphere& whole = root->GetBoundsOf(QORContent::Whole);
    EXPECT_GE(whole.GetRadius(), whole.GetCenter().DistanceTo(away) + 1) << levels;
    root->Destroy();
  }
}

TEST(QOR3DBagRep, BoundsAreWholeForThreadsThatAskAtOnce) {
  constexpr int PartCount = 60;
  QOR3DCustomRep* const moving = MakeLeaf();
  QOR3DBagRep* const assemblies[] = {MakeBag({}), MakeBag({}), MakeBag({}), MakeBag({})};
  for (int i = 0; i < PartCount; ++i) {
    // One moving leaf lies in all 60 parts, and the parts lie in all four assemblies, so one edit
    // makes every sphere stale and the threads meet on the same ones.
    QOR3DBagRep* const part = MakeBag({moving, MakeLeaf(10)});
    part->SetMatrix(Moved(i));
    for (QOR3DBagRep* const assembly : assemblies) EXPECT_EQ(assembly->AddChild(part), S_OK);
  }
  for (int round = 0; round < 200; ++round) {
    const auto x = static_cast<float>(-round);
    moving->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(x, 0, 0), 1));
    std::atomic<int> next = 0, wrong = 0;
    QORRunOnThreads(std::size(assemblies), [&] {
      const int own = next++;
      for (int i = 0; i < PartCount; ++i) {
        // Odd threads go forwards and even ones backwards, so they come upon stale parts from both
        // ends.
        auto* const part =
            static_cast<QOR3DBagRep*>((*assemblies[own]->GetChildren())[own % 2 ? i : PartCount - 1 - i]);
        // The moving leaf starts at x - 1 and the other ends at 11, which gives (12 - x) / 2, or 6
        // in the first round.
        wrong += std::abs(part->GetBoundingElement().GetRadius() - (12 - x) / 2) > 1e-3;
      }
      // The parts are shifted by 0 to 59, so the assembly reaches from x - 1 to 70, which gives
      // (71 - x) / 2. A wider tolerance applies, as this sphere is drawn around many.
      wrong += std::abs(assemblies[own]->GetBoundingElement().GetRadius() - (11 - x + PartCount) / 2) > 0.1;
    });
    ASSERT_EQ(wrong, 0) << round;
  }
  for (QOR3DBagRep* const assembly : assemblies) assembly->Destroy();
}

// Applications have parts whose size changes without an edit.
TEST(QOR3DBagRep, BoundsFollowPartsThatWantToBeAskedEachTime) {
  struct Growing : QOR3DRep {
    // Reporting itself invalid each time makes the bag ask again, although the change of size
    // tells nobody.
    int IsInvalid() override { return 1; }
    void ComputeBoundingElement(int) override { GetSphere() = QOR3DBoundingSphere(QORMathPointf(), size); }
    float size = 1;
  };
  auto* const part = new Growing;
  QOR3DBagRep* const bag = MakeBag({part});
  for (const float size : {1.f, 2.f, 3.f}) {
    part->size = size;
    bag->SetInvalid();
    EXPECT_EQ(bag->GetBoundingElement().GetRadius(), size);
  }
  bag->Destroy();
}

TEST(QOR3DBagRep, ObserversHearOfNewPlacements) {
  struct Observer : VisSGObserver {
    void RegisterSceneGraphEdge(QORRep&, QORRep&) override {}
    void UnregisterSceneGraphEdge(QORRep&, QORRep&) override {}
    void FeatureModified(QORRep&, const VisSGOccurrenceUpdateData& change) override {
      changes += change.kind == VisSGFeature_Matrix && change.parameter == 1;
    }
    int changes = 0;
  } observer;
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  observer.RegisterRootRep(*bag);
  bag->SetMatrix(Moved(1));
  bag->SetMatrix(Moved(1));
  // Setting the placement that is already there is no change, so only the first call is heard.
  EXPECT_EQ(observer.changes, 1);
  float elements[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  EXPECT_EQ(bag->SetAttribute(VisAttributeID_Matrix, VisDataType_Float4x4, elements), S_OK);
  // An identity is kept as no matrix at all, even if it comes in as an attribute.
  EXPECT_EQ(bag->GetMatrix(), nullptr);
  elements[12] = 5;
  bag->SetAttribute(VisAttributeID_Matrix, VisDataType_Float4x4, elements);
  double read[16];
  EXPECT_EQ(bag->GetAttribute(VisAttributeID_Matrix, VisDataType_Double4x4, read), S_OK);
  // Element 12 is the shift along x. It was written as a float and is read as a double, so the
  // attribute calls convert between the two.
  EXPECT_EQ(read[12], 5);
  EXPECT_EQ(bag->GetAttribute(VisAttributeID_Color, VisDataType_Float, nullptr), E_INVALIDARG);
  observer.UnregisterRep(*bag);
  bag->Destroy();
}

TEST(QOR3DBagRep, WhatAnObserverPutsElsewhereOutlivesTheBag) {
  struct Observer : VisSGObserver {
    void RegisterSceneGraphEdge(QORRep&, QORRep&) override {}
    // This is called while the bag is ending and takes each child away. The child is given to
    // another bag at that very moment and must not end with the first.
    void UnregisterSceneGraphEdge(QORRep&, QORRep& child) override {
      EXPECT_EQ(home->AddChild(&child), S_OK);
    }
    void FeatureModified(QORRep&, const VisSGOccurrenceUpdateData&) override {}
    QOR3DBagRep* const home = MakeBag({});
  } observer;
  QOR3DCustomRep* const part = MakeLeaf();
  QOR3DBagRep* const bag = MakeBag({part});
  const uint32_t references = part->GetRefCount();
  observer.RegisterRootRep(*bag);
  bag->Destroy();
  // The part had one bag before and has one now, so its count is the same.
  EXPECT_EQ(part->GetRefCount(), references);
  observer.home->Destroy();
}

TEST(QOR3DBagRep, CopiesOwnWhatTheyHave) {
  QOR3DBagRepWithBox* const source = QOR3DBagRepWithBox::CreateRep();
  const float box[] = {0, 1, 2, 3, 4, 5};
  source->SetMatrix(Moved(1));
  source->SetUuid(QORUuid());
  source->SetBoundingBox(box);
  QOR3DBagRepWithBox* const copy = new QOR3DBagRepWithBox(*source);
  copy->SetMatrix(Moved(2));
  EXPECT_TRUE(source->GetMatrix()->IsEqualTo(Moved(1)));
  // With the source gone, the copy can read its identifier only if it has one of its own.
  source->Destroy();
  QORUuid uuid;
  EXPECT_EQ(copy->GetUuid(uuid), S_OK);
  copy->Destroy();
}

TEST(QOR3DBagRep, ItsBoundsFollowARepThatTakesThePlaceOfAnother) {
  auto* const line = QOR3DLineRep::CreateRep(QORMathPointf(0, 0, 0), QORMathPointf(0, 2, 0));
  QOR3DBagRep* const bag = MakeBag({line});
  // Bounds are asked for beforehand, so that there is a known sphere which the assignment has to
  // replace.
  bag->GetBoundingElement();
  const Held<QOR3DLineRep> other(QOR3DLineRep::CreateRep(QORMathPointf(8, 0, 0), QORMathPointf(8, 2, 0)));
  *line = *other;
  EXPECT_EQ(bag->GetBoundingElement().GetCenter(), QORMathPointf(8, 1, 0));
  bag->Destroy();
}

TEST(QOR3DBagRep, KeepsItsPartsInSightAsItTakesThePlaceOfAnother) {
  QOR3DBagRep* const bag = MakeBag({MakeLeaf(1)});
  QOR3DBagRep* const outer = MakeBag({bag});
  QOR3DBagRep* const other = MakeBag({MakeLeaf(100)});
  other->SetMatrix(Moved(5));
  for (QOR3DBagRep* const known : {outer, other}) known->GetBoundingElement();
  *bag = *other;
  // The bag takes over the placement of 5 but keeps its own leaf at 1, which gives 6. The leaf at
  // 100 stays with other.
  EXPECT_EQ(outer->GetBoundingElement().GetCenter(), QORMathPointf(6, 0, 0));
  other->Destroy();
  outer->Destroy();
}

// Parts of an assembly that nothing else lies in: what they cost decides how large a scene may be.
TEST(QOR3DBagRep, LeavesStayLean) {
  EXPECT_LE(sizeof(QOR3DRep), 120u);
  EXPECT_LE(sizeof(QOR3DBagRep), 168u);  // with its only child
  EXPECT_LE(sizeof(QOR3DCustomRep), 144u);
  EXPECT_LE(sizeof(QOR3DFaceGP), 96u);
}
