/*
 * Checks how QORSupport keeps its viewpoints, draws frames from clones of them and stores the
 * settings that the next frame reads. Frames are observed either through a subclass that records
 * what it would show or through the pixels of a stage. Several tests note reference counts before
 * a frame and compare them afterwards, since a frame must let go of everything it held. A
 * viewpoint's reference passes to the support when it is added. Tests that depend on something
 * happening for the first time run in a process of their own. The last ones check conversions of
 * pixels and of view mode bits.
 */
#include <future>
#include <gtest/gtest.h>
#include <memory>
#include <thread>
#include <vector>

#include "Engine/QORIVisView.h"
#include "System/QORGetEntryPoint.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "graph/QORVizViewModes.h"
#include "materials/VisMaterialNotifDispatcher.h"
#include "render/QORRepRender.h"
#include "reps/QOR3DBagRep.h"
#include "support/OwnProcess.h"
#include "support/QORColorMap.h"
#include "support/QORFallbackSupport.h"
#include "support/QORSupport.h"
#include "support/Stage.h"
#include "support/VisSubSupportData.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Notes what a frame shows in place of culling it.
class ObservedSupport : public QORSupport {
 public:
  using QORSupport::QORSupport;

  // One entry per frame, with one rep for each viewpoint in drawing order. The pointers are
  // compared but not followed.
  std::vector<std::vector<QORRep*>> frames;

  QORRender* CreateCullingRender() override { return new QORRepRender(*this); }
  QORDrawRender* CreateDrawingRender() override { return nullptr; }
  // The viewpoints are the frame's clones, and the first rep of such a clone is the bag of the
  // original. Comparing bags therefore tells which viewpoint was cloned.
  void DrawWithRender(QORRender*, list<QORViewpoint>& viewpoints) override {
    std::vector<QORRep*>& frame = frames.emplace_back();
    for (QORViewpoint* const viewpoint : viewpoints) frame.push_back(viewpoint->GetRepList()[0]);
  }
};

// The caller gets the one reference and hands it on by adding the viewpoint to a support.
QOR3DViewpoint* MakeViewpoint(int priority) {
  QOR3DViewpoint* const viewpoint = new QOR3DViewpoint;
  viewpoint->SetPriority(static_cast<QORViewpointPriority>(priority));
  return viewpoint;
}

TEST(QORSupport, ViewpointsAreKeptByPriority) {
  QORSupport* const support = new QORSupport(100, 100, nullptr);
  QOR3DViewpoint* const viewpoints[] = {MakeViewpoint(3), MakeViewpoint(1), MakeViewpoint(3),
                                        MakeViewpoint(3)};
  support->AddViewpoint(viewpoints[0], 1);
  support->AddViewpoint(viewpoints[1], 1);
  support->AddViewpoint(viewpoints[2], 1);
  // With 0 the viewpoint goes before those of equal priority, with 1 behind them. Adding it again
  // in the next line neither moves nor doubles it, hence the order 1, 3, 0, 2.
  support->AddViewpoint(viewpoints[3], 0);
  support->AddViewpoint(viewpoints[3], 1);
  const list<QORViewpoint>& kept = support->GetListOfViewpoint();
  EXPECT_EQ(std::vector<QORViewpoint*>(kept.begin(), kept.end()),
            (std::vector<QORViewpoint*>{viewpoints[1], viewpoints[3], viewpoints[0], viewpoints[2]}));

  support->RemoveViewpoint(viewpoints[0]);
  // Removal hands the reference back, so the caller has to release it.
  viewpoints[0]->Release();
  EXPECT_EQ(support->GetListOfViewpoint().Size(), 3);
  support->Release();
}

TEST(QORSupport, AFrameDrawsClonesAndLeavesNothingBehind) {
  ObservedSupport* const support = new ObservedSupport(100, 100, nullptr);
  QOR3DViewpoint* const first = MakeViewpoint(0);
  QOR3DViewpoint* const second = MakeViewpoint(1);
  QOR3DBagRep* const rep = QOR3DBagRep::CreateRep();
  first->AddRep(rep);
  support->AddViewpoint(first, 1);
  support->AddViewpoint(second, 1);
  // Noted once the viewpoints are in place, so any difference after drawing comes from the frames.
  const uint32_t references = rep->GetRefCount(), bagReferences = first->GetBag()->GetRefCount();
  support->Draw();
  // The second frame must look like the first, which it wouldn't if clones from the first had
  // stayed behind.
  support->Draw();
  ASSERT_EQ(support->frames.size(), 2u);
  for (const std::vector<QORRep*>& frame : support->frames)
    EXPECT_EQ(frame, (std::vector<QORRep*>{first->GetBag(), second->GetBag()}));
  EXPECT_EQ(rep->GetRefCount(), references);
  EXPECT_EQ(first->GetBag()->GetRefCount(), bagReferences);
  support->Release();
}

TEST(QORSupport, AFrameThatIsCutShortShowsWhatWasVisited) {
  // Asks for it once it is visited, as a timer may.
  struct Impatient : QOR3DCustomRep {
    explicit Impatient(QORSupport& shown) : support(shown) { SetBoundingElement({{}, 1}); }
    // Being visited sets the interruption in the middle of the frame, after the first square and
    // before the last.
    void DrawShading(QORRender&, int) override { support.SetInterruptDraw(1); }
    QORSupport& support;
  };
  constexpr uint32_t Red = 0xFF0000FF, Black = 0x000000FF;
  Stage stage;
  QORSupport& support = stage.GetSupport();
  // Without lighting the squares keep their exact colour, so the pixels can be compared for
  // equality.
  support.DisableLighting(1);
  support.UseTimer(1);
  stage.GetViewpoint().SetMain3DViewpoint(1);
  // Reps are visited in the order in which they are added: the left square is already through when
  // the interruption comes, and the right one is missed.
  stage.Add(MakeSquare(-1, 0, 0, 0.5f, Red));
  stage.Add(new Impatient(support));
  stage.Add(MakeSquare(1, 0, 0, 0.5f, Red));
  stage.Draw();
  EXPECT_EQ(stage.At(50, 75), Red);
  EXPECT_EQ(stage.At(150, 75), Black);
  stage.Draw();
  EXPECT_EQ(stage.At(50, 75), Black) << "until the timer is stopped";
}

TEST(QORSupport, AFrameClosesTheCacheOfDestroyedObjects) {
  QORSupport* const support = new QORSupport(100, 100, nullptr);
  support->AddViewpoint(MakeViewpoint(0), 1);
  // The render is an unnamed temporary, created and destroyed within this statement, before the
  // frame starts.
  std::unique_ptr<QORRender>(support->CreateCullingRender());
  support->Draw();
  EXPECT_EQ(QORVisualizationScheduler::GetCacheOfDestroyedElements(), nullptr);
  support->Release();
}

TEST(QORSupport, AFrameThatThrowsLeavesNothingBehindEither) {
  struct Throwing : ObservedSupport {
    using ObservedSupport::ObservedSupport;
    // Lets the frame fail while it is being set up, so that Draw is left by an exception instead
    // of by its normal end.
    QORDrawRender* CreateDrawingRender() override { throw 1; }
  };
  QORSupport* const support = new Throwing(100, 100, nullptr);
  QOR3DViewpoint* const viewpoint = MakeViewpoint(0);
  support->AddViewpoint(viewpoint, 1);
  // A higher count afterwards would mean that something of the failed frame still holds the bag.
  const uint32_t references = viewpoint->GetBag()->GetRefCount();
  EXPECT_THROW(support->Draw(), int);
  EXPECT_EQ(QORVisualizationScheduler::GetCacheOfDestroyedElements(), nullptr);
  EXPECT_EQ(viewpoint->GetBag()->GetRefCount(), references);
  support->Release();
}

TEST(QORSupport, PlanesWithoutDirectionAreLeftOut) {
  QORSupport* const support = new QORSupport(100, 100, nullptr);
  // Three planes, of which the second has a zero normal and is dropped. The third moves up, so the
  // point at index 1 has x = 3.
  float points[] = {1, 0, 0, 2, 0, 0, 3, 0, 0}, normals[] = {2, 0, 0, 0, 0, 0, 0, 1, 0};
  support->AddClippingPlane(3, points, normals, 1);
  QORMathPointf* kept;
  QORMathDirectionf* directions;
  ASSERT_EQ(support->GetClippingPlaneInfo(&kept, &directions), 2);
  EXPECT_EQ(kept[1].x, 3);
  EXPECT_EQ(directions[0].x, 2);  // as it was given
  // A count of 7 is refused as a whole, and the two planes from before stay.
  support->AddClippingPlane(7, points, normals, 1);
  EXPECT_EQ(support->GetClippingPlaneInfo(&kept, &directions), 2);
  EXPECT_TRUE(support->GetLetter().GetGlobalClippingPlanesActivationFlag());
  support->RemoveClippingPlane();
  EXPECT_EQ(support->GetClippingPlaneInfo(&kept, &directions), 0);
  EXPECT_FALSE(support->GetLetter().GetGlobalClippingPlanesActivationFlag());
  support->Release();
}

TEST(QORSupport, SettingsRaiseTheFlagsThatTheNextFrameReads) {
  QORSupport* const support = new QORSupport(100, 600, nullptr);
  // Clears the flag, makes the change and tells whether that raised the flag again.
  const auto takesNewPasses = [support](auto change) {
    support->SetUpdatePassAlgoFlag(0);
    change();
    return support->GetUpdatePassAlgoFlag() != 0;
  };
  EXPECT_FALSE(takesNewPasses([&] { support->SetViewMode(4, 1); }));
  EXPECT_TRUE(takesNewPasses([&] { support->SetViewMode(16, 1); }));
  EXPECT_TRUE(takesNewPasses([&] { support->SetOcclusionMode(2); }));
  // The same value again is no change and costs no new passes.
  EXPECT_FALSE(takesNewPasses([&] { support->SetOcclusionMode(2); }));
  // While the flag is locked, even a change that would raise it leaves it cleared.
  support->LockUpdatePassAlgoFlag();
  EXPECT_FALSE(takesNewPasses([&] { support->SetStereoMode(1, 0.5f); }));
  support->UnlockUpdatePassAlgoFlag();

  EXPECT_EQ(support->GetOcclusionMode(), 0);  // too narrow
  support->SetSeeThruMode(1);
  EXPECT_EQ(support->GetViewMode(), 11);
  EXPECT_EQ(support->ViewMode(4), 0);
  EXPECT_TRUE(support->GetLetter().GetDefaultMaterialApplication());  // as where materials are shown

  float red = 1, green = 1, blue = 1;
  support->SetAmbientActivation(0);
  support->GetGlobalAmbientLight(&red, &green, &blue);
  EXPECT_EQ(red + green + blue, 0);

  support->SetHighlightMode(2, 1);
  EXPECT_EQ(support->GetHighlightMode(), 2);
  // A second argument of 0 sets the mode and closes the gate behind it. The two calls that follow,
  // with 1 and with 0, are both ignored, so 3 remains.
  support->SetHighlightMode(3, 0);
  support->SetHighlightMode(1, 1);  // the gate is closed
  support->SetHighlightMode(4, 0);
  EXPECT_EQ(support->GetHighlightMode(), 3);
  support->Release();
}

// What the driver can do is asked once.
TEST(QORSupport, ShadowsNeedOnlyTheVersionThatIsAskedFor) {
  // An answer that an earlier test had already obtained from the driver would be kept, so the
  // entry point has to be registered in a fresh process, before the stage exists.
  ExpectInOwnProcess([] {
    constexpr QORVisShadowVersion Possible{1};
    const auto getAbility =
        +[](QORVisShadowVersion version) -> unsigned short { return version == Possible; };
    QORRegisterEntryPoint("VisREBase", "Driver_GetShadowMappingAbilityFlag",
                          reinterpret_cast<void*>(getAbility));
    Stage stage;
    // The mode is one more than the version it needs, so version 1 belongs to mode 2.
    constexpr int Mode = Possible + 1;
    stage.GetSupport().SetShadowMode(Mode);
    return stage.GetSupport().GetShadowMode() == Mode;
  });
}

TEST(QORSupport, ACopyShowsTheSameViewpoints) {
  QORSupport* const support = new QORSupport(640, 480, nullptr);
  QOR3DViewpoint* const viewpoint = MakeViewpoint(0);
  // The test's own reference lets it ask at the end whether both supports have given back theirs:
  // its Release must return 0.
  viewpoint->AddRef();
  support->AddViewpoint(viewpoint, 1);
  support->SetBackgroundColor(1, 0.5f, 0);
  support->SetCullingPrecision(7);
  QORSupport* const copy = new QORSupport(*support);
  // The original goes before the copy is read, so nothing below can come from shared memory that
  // has ended with it.
  support->Release();

  EXPECT_EQ(copy->GetListOfViewpoint()[0], viewpoint);
  float red, green, blue;
  copy->GetBackgroundColor(&red, &green, &blue);
  EXPECT_EQ(green, 0.5f);
  EXPECT_EQ(copy->GetCullingPrecision(), 7);
  float width, height;
  copy->GetLetter().GetSubSupportData().GetSubSupportSize(width, height);
  EXPECT_EQ(width, 640);
  copy->Release();
  EXPECT_EQ(viewpoint->Release(), 0u);
}

TEST(QORSupport, RendersWithoutASupportShareOne) {
  float width, height;
  QORFallbackSupport::GetInstance().GetWidthAndHeight(width, height);
  EXPECT_EQ(width, 100);
  EXPECT_EQ(&QORFallbackSupport::GetInstance(), &QORFallbackSupport::GetInstance());
}

TEST(QORSupport, AHostThatIsToldOfTheFirstMaterialsMayWaitForOtherThreads) {
  // The shared support is made on first use, which must not have happened in an earlier test.
  ExpectInOwnProcess([] {
    struct Host : VisMaterialNotifDispatcher::Subscriber {
      void OnMaterialCreated(QORGraphicMaterial*) override {
        // Reacts only to the first material on the thread that created the host. Materials made by
        // the other thread must not start another wait.
        if (std::this_thread::get_id() != own || other.valid()) return;
        other = std::async(std::launch::async, [] { return &QORFallbackSupport::GetInstance(); });
        // If making the support held a lock while telling the host, the other thread would wait
        // for that lock and this wait would run out after ten seconds.
        isFree = other.wait_for(std::chrono::seconds(10)) == std::future_status::ready;
      }
      const std::thread::id own = std::this_thread::get_id();
      std::future<const QORFallbackSupport*> other;
      bool isFree = false;
    } host;
    host.SubscribeForAllMaterialUpdates();
    const QORFallbackSupport* const support = &QORFallbackSupport::GetInstance();
    // Both threads must get the same object; the other one's result is asked for only if it
    // arrived in time.
    return host.isFree && host.other.get() == support;
  });
}

TEST(VisSubSupportData, PixelsStayInTheRectangle) {
  VisSubSupportData data;
  data.SetSubSupportPositionAndSize(100, 50, 200, 100);
  // The first point becomes 150 - 100 = 50 and 70 - 50 = 20. The second would be (300, 250) and is
  // limited to the size of 200 by 100; the third would be negative and becomes 0.
  const int cases[][4] = {{150, 70, 50, 20}, {400, 300, 200, 100}, {10, 10, 0, 0}};
  for (const auto& [globalX, globalY, expectedX, expectedY] : cases) {
    int x, y;
    data.ConvertGlobalToLocal(globalX, globalY, x, y);
    EXPECT_EQ(x, expectedX);
    EXPECT_EQ(y, expectedY);
  }
}

TEST(QORVizViewModes, RequestedBitsWin) {
  // Some expected values depend on this setting of the environment, so it is read here instead of
  // being assumed.
  const bool appearance = QORVisBaseEnv::IsAppearanceViewModeActivated();
  struct Case {
    unsigned bits;
    int on;
    unsigned current, expected;
  };
  // Where two bits exclude each other, the requested one replaces the current one: 0x2000 on top
  // of 0x1000 gives 0x2002, and the other way round gives 0x1002. If both are requested together,
  // 0x2000 wins. Taking 0x10 out of 0x50 leaves 0x40, which then needs the bits 0x3 and becomes
  // 0x43.
  for (const Case& c :
       {Case{0x20, 1, 0, 0x27}, Case{0x40, 1, 0, 0x43},
        Case{0x200000, 1, 0, appearance ? 0x200009u : 0x200001u}, Case{0x3000, 1, 0, 0x2002},
        Case{0x2000, 1, 0x1000, 0x2002}, Case{0x1000, 1, 0x2000, 0x1002}, Case{0x40, 1, 0x10, 0x50},
        Case{0x10, 0, 0x50, 0x43}, Case{0xFFFFFFFF, 1, 0, 0xFFDEA187}, Case{0x1, 0, 0xFFFFFFFF, 0xEFDFF916},
        Case{0x2, 0, 0xFFFFFFFF, appearance ? 0xFFFE0F9Du : 0xFFF00F9Du}})
    EXPECT_EQ(static_cast<unsigned>(QORVizGetValidViewerViewMode(c.bits, c.on, c.current)), c.expected)
        << std::hex << c.bits << (c.on ? " on " : " off ") << c.current;
  for (const int bits : {0, 0x100, 0x104}) EXPECT_EQ(QORVizGetValidRepFilterViewMode(bits, 1, 0), bits);
}

TEST(QORVizViewModes, FiltersTellWhatTheyNeed) {
  // Each row holds the viewer's mode, the filter's mode, the expected status and the bits still
  // needed. Filter 0x4 needs 0x804: a viewer that has 0x800 lacks just 0x4, and one that has both
  // gets status 0 with nothing to add.
  const int cases[][4] = {
      {0, 0, 0, 0},         {0, 0x4, 1, 0x804},   {0x800, 0x4, 1, 0x4},    {0x804, 0x4, 0, 0},
      {0x800, 0x100, 0, 0}, {0, 0x104, 1, 0x800}, {0x3000, 0x4, 3, 0x2002}};
  for (const auto& [viewer, filter, status, viewMode] : cases) {
    const QORVizViewModesFeedback feedback = QORVizValidateRepFilterViewerViewMode(viewer, filter);
    EXPECT_EQ(feedback.status, status) << std::hex << viewer << " with " << filter;
    EXPECT_EQ(feedback.viewMode, viewMode) << std::hex << viewer << " with " << filter;
  }
  int incompatible, removed;
  // -1 has all bits set, so the call tells which of all modes 0x10 would remove.
  QORVizGetIncompatibleAndRemovedViewModes(0x10, -1, incompatible, removed);
  EXPECT_EQ(incompatible, 0);
  EXPECT_EQ(removed, 0x10002187);
}

}  // namespace
