/*
 * Checks the bags and reps with special behaviour: levels of detail, product bags, load handling
 * and skinning. The level tests draw small squares or lines on a Stage and read the pixels, so the
 * colour or row that appears tells which level was chosen. The others ask the reps directly for
 * bounds, counts, events and return codes. Reps that no stage takes over are held by Own, which
 * ends them through Destroy.
 */
#include <gtest/gtest.h>

#include "Engine/VisCore.h"
#include "composites/QORCompSkeleton.h"
#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGProfiler.h"
#include "geometry/QORAABox.h"
#include "graph/QORRepPath.h"
#include "reps/QOR3DFinalReps.h"
#include "reps/QOR3DLDHReps.h"
#include "reps/QOR3DLineRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QORGPUSkinningServices.h"
#include "reps/QORLDHEventSubscriberPriv.h"
#include "reps/QORVizBasePathElementRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/Held.h"
#include "support/Stage.h"

namespace {

// Written as red, green, blue and alpha from the highest byte down, as the pixels of a Stage are
// read.
constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF, Blue = 0x0000FFFF;

// Reps are ended by Destroy instead of delete, so a plain unique_ptr would not do.
struct Destroyer {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
template <class Rep>
using Own = std::unique_ptr<Rep, Destroyer>;

TEST(LodReps, ChangeLevelWhereTheirSagsSay) {
  // A sag of 1e9 is too coarse for the view, so the first level stays; one of 1e-9 is fine enough
  // for the coarser level to replace it.
  for (const auto& [sag, color] : {std::pair(1e9f, Red), {1e-9f, Green}}) {
    QOR3DLodRep* const rep = QOR3DLodRep::CreateRep();
    // A null level is refused with -1, while a real one returns its index.
    EXPECT_EQ(rep->AddLod(nullptr, 0), -1);
    rep->AddLod(MakeSquare(-1, 0, 0, 0.3f, Red), 0);
    rep->AddLod(MakeSquare(-1, 0, 0, 0.3f, Blue), 0);
    EXPECT_EQ(rep->AddLod(MakeSquare(-1, 0, 0, 0.3f, Green), sag), 2);
    // Index 3 does not exist and must do no harm; index 1 takes out the blue level, which leaves
    // red and green.
    rep->SuppressLod(3), rep->SuppressLod(1);
    QOR3DLodBagRep* const bag = QOR3DLodBagRep::CreateRep();
    // Moves the bag's square to x = 1, beside that of the other rep at -1, so one picture tests
    // both kinds.
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(1, 0, 0)));
    bag->AddChild(MakeSquare(0, 0, 0, 0.3f, Red));
    // Its sag of 1e10 is too large in both cases, so blue must not be seen.
    bag->AddLodRep(MakeSquare(0, 0, 0, 0.3f, Blue), 1e10f);
    bag->AddLodRep(MakeSquare(0, 0, 0, 0.3f, Green), sag);
    EXPECT_FALSE(bag->IsObservable());

    Stage stage, expected;
    stage.Add(rep), stage.Add(bag);
    for (const float x : {-1.f, 1.f}) expected.Add(MakeSquare(x, 0, 0, 0.3f, color));
    stage.Draw(), expected.Draw();
    // Compares whole pictures, but only as a bool, which keeps the pixels out of a failure
    // message.
    EXPECT_TRUE(stage.GetPixels() == expected.GetPixels()) << sag;
    bag->RemoveAllLodReps();
    EXPECT_TRUE(bag->IsObservable());
    QOR3DRep* const square = MakeSquare(0, 0, 0, 1, Red);
    bag->AddLodRep(square, 1), bag->AddLodRep(square, 2);
    // The same rep added with another sag is no second level.
    EXPECT_EQ(bag->GetLodRepCount(), 1u);
  }
}

TEST(LodReps, SagsGrowWithTheMatrixOfTheirBag) {
  for (const bool isScaledItself : {false, true}) {
    constexpr float Scale = 100;
    const QOR4x4Matrix larger(QORMathVectorf(Scale, 0, 0), QORMathVectorf(0, Scale, 0),
                              QORMathVectorf(0, 0, Scale), QORMathVectorf());
    QOR3DLodBagRep* const bag = QOR3DLodBagRep::CreateRep();
    bag->AddChild(MakeSquare(0, 0, 0, 1 / Scale, Red));
    // In the bag's own units the sag is 0.001, about a twentieth of a pixel, which would let green
    // through. Enlarged 100 times it is 0.1, too coarse to be shown.
    bag->AddLodRep(MakeSquare(0, 0, 0, 1 / Scale, Green), 0.1f / Scale);  // five pixels beside it
    if (isScaledItself) bag->SetMatrix(larger);
    Stage stage;
    // The scale sits either on the bag itself or on one above it, and both must count.
    stage.Add(isScaledItself ? bag : MakeBag(larger, bag));
    stage.Draw();
    EXPECT_EQ(stage.At(100, 75), Red) << isScaledItself;
  }
}

TEST(LodReps, TheHiddenSpaceFramesLevelsOfABagWithoutChildren) {
  QOR3DLodBagRep* const bag = QOR3DLodBagRep::CreateRep();
  QOR3DRep* const level = MakeSquare(5, 0, 0, 1, Red);
  // Hidden, so that only a view of the hidden space has something to frame.
  level->SetShowMode(1, 0);
  bag->AddLodRep(level, 1);
  Stage stage;
  stage.Add(bag);
  QOR3DViewpoint& viewpoint = stage.GetViewpoint();
  viewpoint.SetShowSpace(0);
  viewpoint.Reframe(200, 150, 4, 1);
  // Eye plus sight direction times focus distance is the point looked at, which must lie at the
  // level's x = 5.
  EXPECT_NEAR(viewpoint.GetEyePosition().x + viewpoint.GetSightDirection().x * viewpoint.GetFocusDistance(),
              5, 1e-3);
}

// A pick runs through the finest level, whichever is shown.
TEST(LodReps, APathShowsTheLevelOfTheViewInItsPlace) {
  // The row follows from the height of the line: 75 - 50 * 0.5 = 50 for the first level and 75 +
  // 50 * 0.5 = 100 for the second.
  for (const auto& [sag, row] : {std::pair(1e9f, 50), {1e-9f, 100}}) {
    const Own<QOR3DLodRep> rep(QOR3DLodRep::CreateRep());
    for (const float y : {0.5f, -0.5f})
      rep->AddLod(
          MakeBag(QOR4x4Matrix(QORMathVectorf(0, y, 0)), QOR3DLineRep::CreateRep({-1, 0, 0}, {1, 0, 0})),
          y > 0 ? 0 : sag);
    const Held<QORRepPath> path(new QORRepPath);
    // The path names level 0 and the line in it, whichever level the view will choose.
    path->AddRep(*rep, 0), path->AddRep(*rep->GetLod(0), 0),
        path->AddRep(*(*rep->GetLod(0)->GetChildren())[0], 0);
    Stage stage;
    stage.Add(new QORVizBasePathElementRep(path.get(), 0));
    stage.Draw();
    // The line lies on the border of two pixel rows, so both are read. The shift drops alpha, and
    // any colour left is the line.
    EXPECT_NE((stage.At(100, row - 1) | stage.At(100, row)) >> 8, 0u) << sag;
  }
}

TEST(ProductBags, KeepFiveStylesAndTellWhetherTheyAreObserved) {
  const Own<QOR3DFinalPLMBagRep> bag(QOR3DFinalPLMBagRep::CreateRep());
  bag->SetPLMRenderingStyle(4, 7), bag->SetPLMRenderingStyle(5, 8);
  const Own<QORRep> copy(new QOR3DFinalPLMBagRep(*bag));
  EXPECT_EQ(copy->GetPLMRenderingStyle(4), 7u);
  // Valid indexes are 0 to 4; the style set at 5 was ignored and reads as 0.
  EXPECT_EQ(copy->GetPLMRenderingStyle(5), 0u);
  EXPECT_TRUE(bag->IsObservable() && bag->IsAKindOf("QOR3DFilterBagRep"));
  const Own<QORRep> unobserved(QOR3DNoOccObsPLMBagRep::CreateRep());
  ASSERT_TRUE(unobserved);
  EXPECT_FALSE(unobserved->IsObservable());
  const Own<QOR3DLightSourceRep> light(QOR3DLightSourceRep::CreateRep());
  const Own<QORRep> observed(QOR3DFinalLightSourceRep::CreateRep(*light));
  ASSERT_TRUE(observed);
  EXPECT_TRUE(observed->IsObservable());
}

TEST(LoadHandlingReps, HaveTheirBoxWithoutContent) {
  // Reads a profiler count of the default context. It is compared with its value at the start, as
  // other reps may have raised it before.
  const auto count = [] {
    float value = 0;
    QORSGContext::Get(QORSGContext::Default).GetSGProfiler()->GetStatValue("LDH_LOADINDICATOR_NBINIT", value);
    return value;
  };
  const float before = count();
  Own<QOR3DLDHBagRep> bag(QOR3DLDHBagRep::CreateRep());
  EXPECT_EQ(count(), before + 1);
  // Centre and half edges: the sphere around it has the radius 5, from 3 * 3 + 4 * 4 = 25.
  const QORAABox box({1, 0, 0}, QORMathVectorf(3, 4, 0));
  QORAABox kept;
  // No box was set yet, so there is none to give.
  EXPECT_EQ(bag->GetBoundingBox(kept), E_FAIL);
  EXPECT_EQ(bag->SetBoundingBox(box), S_OK);
  EXPECT_TRUE(bag->GetBoundingBox(kept) == S_OK && kept.IsSimilar(box));
  bag->SetInvalid();
  EXPECT_EQ(bag->GetShowBoundingElement().GetRadius(), 5);

  const Own<QOR3DLDHGeomRep> leaf(QOR3DLDHGeomRep::CreateRep());
  EXPECT_EQ(leaf->SetBoundingBox(bag.get()), S_OK);
  EXPECT_TRUE(leaf->GetBoundingBox(kept) == S_OK && kept.Contains(box));
  EXPECT_EQ(leaf->GetBoundingElement(), bag->GetBoundingElement());

  // The sphere is that of the box again, whatever was in the bag, and however it left.
  const Own<QOR3DBagRep> above(QOR3DBagRep::CreateRep());
  above->AddChild(bag.get());
  // Two long, so its sphere has the radius 1 and cannot be taken for the 5 of the box.
  const Own<QOR3DLineRep> line(QOR3DLineRep::CreateRep({}, {2, 0, 0}));
  for (const bool isHidden : {false, true}) {
    for (const bool isEmptied : {false, true}) {
      line->SetShowMode(isHidden, 0);
      bag->AddChild(line.get());
      // Any content, even hidden, puts the box out of use: a hidden line leaves the shown bounds
      // empty.
      EXPECT_EQ(above->GetShowBoundingElement().IsEmpty(), isHidden);
      if (!isHidden) {
        EXPECT_EQ(above->GetShowBoundingElement().GetRadius(), 1);
      }
      isEmptied ? bag->Empty() : bag->RemoveChild(*line);
      // Asked of the bag above, so the change also has to travel up to it.
      EXPECT_EQ(above->GetShowBoundingElement().GetRadius(), 5);
    }
  }
  // Unlinked first, so that the reset below really ends the bag and the count falls.
  above->RemoveChild(*bag);
  bag.reset();
  EXPECT_EQ(count(), before);
}

TEST(LoadHandlingReps, TellSubscribersOfTheirEvents) {
  const Own<QOR3DLDHBagRep> bag(QOR3DLDHBagRep::CreateRep());
  void* found = nullptr;
  ASSERT_EQ(bag->QueryInterface(QORILDHEventSubscriber::ClassId(), &found), S_OK);
  const Held<QORILDHEventSubscriber> events(static_cast<QORILDHEventSubscriber*>(found));
  int calls = 0;
  // The handler adds one to the int that was registered as the receiver, here calls.
  const QORCallbackMethod method{[](const QORCallbackMethod&, void* to, const char*, void*, QORNotification*,
                                    void*, int) { ++*static_cast<int*>(to); },
                                 {}};
  // An event value outside the known ones is refused with the id 0.
  EXPECT_EQ(events->AddLDHCallback(&calls, QORILDHEventSubscriber::Event{4}, method, nullptr), 0);
  const int id = events->AddLDHCallback(&calls, QORILDHEventSubscriber::EndLoad, method, nullptr);
  bag->DispatchEvent(QORLDHEventSubscriberPriv::LDH_START_LOAD());
  bag->DispatchEvent(QORLDHEventSubscriberPriv::LDH_END_LOAD());
  events->RemoveLDHCallback(&calls, id);
  bag->DispatchEvent(QORLDHEventSubscriberPriv::LDH_END_LOAD());
  // Of the three events only the second counts: the first is of another kind, the third comes
  // after the removal.
  EXPECT_EQ(calls, 1);
}

TEST(Skinning, ARefusedSkeletonLeavesTheFormerOne) {
  const auto makeBuffer = [](unsigned size) {
    VisCoreFactory* factory;
    VisCoreFactory::GetCoreFactory(factory);
    VisRawBuffer* buffer;
    // Large enough for the longest buffer made here, since size bytes are read from it.
    const char data[32] = {};
    factory->CreateCPUGPURawBuffer(size, VisRawBufferAllocation_Default, VisRawBufferContent_Any, data,
                                   &buffer);
    return Held<VisRawBuffer>(buffer);
  };
  const Held<VisRawBuffer> a = makeBuffer(16), b = makeBuffer(16), c = makeBuffer(16),
                           longer = makeBuffer(32);
  const Own<VisPrimitiveGroupRep> rep(VisPrimitiveGroupRep::CreateRep());
  QORGPUSkinningServices services;
  // The two buffers must be of one size; 16 and 32 bytes do not match.
  EXPECT_EQ(services.AddSkeleton(rep.get(), a.get(), longer.get()), E_FAIL);
  EXPECT_EQ(services.RemoveSkeleton(rep.get()), E_FAIL);
  EXPECT_EQ(services.AddSkeleton(rep.get(), a.get(), b.get()), S_OK);
  // A valid second skeleton replaces the first instead of being refused.
  EXPECT_EQ(services.AddSkeleton(rep.get(), a.get(), c.get()), S_OK);
  EXPECT_EQ(services.AddSkeleton(rep.get(), longer.get(), b.get()), E_FAIL);
  const auto composite = rep->GetCompositeRing()->GetViewFromTag(QORCompSkeleton::Trait().GetTraitTag());
  ASSERT_TRUE(composite);
  VisRawBuffer *first, *second;
  static_cast<QORCompSkeleton&>(*composite).GetSkeleton(first, second);
  // The pair a and c of the last accepted call is still there, untouched by the refused one.
  EXPECT_TRUE(first == a.get() && second == c.get());
  EXPECT_EQ(services.RemoveSkeleton(rep.get()), S_OK);
  // One removal is enough, even after two accepted calls.
  EXPECT_EQ(services.RemoveSkeleton(rep.get()), E_FAIL);

  EXPECT_EQ(services.AddAnimation(rep.get(), a.get(), 3, nullptr, 2), E_FAIL);
  EXPECT_EQ(services.AddAnimation(rep.get(), a.get(), 3, nullptr, 1), S_OK);
  EXPECT_EQ(services.RemoveAnimation(rep.get()), S_OK);
  EXPECT_EQ(services.RemoveAnimation(rep.get()), E_FAIL);
}

}  // namespace
