// The state of a support that its letter keeps.

#include <gtest/gtest.h>
#include <string>

#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QOR3DLodRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"
#include "textures/QORTexturePixelImage.h"

namespace {

using Watcher = QORSupportUpdateWatcher;
constexpr uint32_t Red = 0xCC3311FF;

// A support with two slave places of which the first is null, so whatever passes settings on has
// to step over the gap to reach the second.
class MasterSupport : public QORSupport {
 public:
  MasterSupport() : QORSupport(200, 200, nullptr) {}
  int GetNbSlaveWindow() const override { return 2; }
  QORSupport* GetSlaveWindow(int index) const override { return index ? slave.get() : nullptr; }

  const Held<QORSupport> slave{new QORSupport(200, 200, nullptr)};
};

class Letter : public testing::Test {
 protected:
  // Plays one picture from its start to its end and counts the steps that ask for a drawing. The
  // order is fixed: InitDeferredDraw once, then NextDeferredStep and EndDeferredDraw in turn until
  // the latter reports the end.
  int CountFramesOfAPicture() {
    letter.InitDeferredDraw();
    int frames = 0;
    do {
      bool draw = false;
      letter.NextDeferredStep(draw);
      frames += draw;
    } while (!letter.EndDeferredDraw());
    return frames;
  }

  const Held<MasterSupport> support{new MasterSupport};
  l_QORSupport& letter = support->GetLetter();
};

TEST_F(Letter, TheMovingViewGetsNoMoreThanTheStillOne) {
  support->SetNbJitteringSamples(8);
  unsigned factor = 0;
  EXPECT_TRUE(support->Is_Super_Sampling_FSAA(factor));
  EXPECT_EQ(factor, 8u);
  EXPECT_EQ(support->slave->GetAAFactor(), 8u);

  QORVisDynamicRenderingQualityData limits;
  // A factor of 16 asks for more than the still view has, so the moving view is held to its 8.
  limits.antiAliasing.factor = 16;
  limits.ambientOcclusion.sampling = 0;
  limits.outlineOff = 1;
  // The flag is cleared first, so that a set flag afterwards proves that the new limits changed
  // something; giving the same limits again below leaves it clear.
  support->SetUpdatePassAlgoFlag(0);
  support->SetDynamicRenderingQuality(limits);
  EXPECT_TRUE(support->GetUpdatePassAlgoFlag());
  // This refers to the letter's own data and is no copy, which is why the change made to the still
  // view at the end of the test shows up in it.
  const VisQualityData& moving = letter.GetCurrentQuality(false);
  EXPECT_EQ(moving.AntiAliasing.AAFactor, 8u);
  EXPECT_EQ(moving.SSAOMaxSampling, 8u);
  EXPECT_FALSE(moving.AllowOutline);
  EXPECT_TRUE(support->slave->GetLetter().GetCurrentQuality(false) == moving);
  support->SetUpdatePassAlgoFlag(0);
  support->SetDynamicRenderingQuality(limits);
  EXPECT_FALSE(support->GetUpdatePassAlgoFlag());

  VisQualityData still = letter.GetCurrentQuality(true);
  still.AllowGroundShadow = false;
  letter.ModifyQuality(VisQuality::Static, still);
  EXPECT_FALSE(moving.AllowGroundShadow);
}

TEST_F(Letter, APictureTakesAsManyFramesAsItsGreediestEffect) {
  letter.ComputeDeferredDraw();
  EXPECT_EQ(CountFramesOfAPicture(), 1);
  letter.ActivateGPUPicking(true, {});
  EXPECT_EQ(CountFramesOfAPicture(), 4);
  // Picking took 4 frames; the effects share their frames instead of queuing, so with this one the
  // picture takes 8 and not the sum.
  support->SetAntiAliasingInfo({.PostProcessAA = VisAntialiasingInfo::Technique::TAA});
  letter.ComputeDeferredDraw();
  support->Draw();  // a frame of its own is no step
  EXPECT_EQ(CountFramesOfAPicture(), 8);
}

TEST_F(Letter, RayTracingGivesTheViewModeBackAsItFoundIt) {
  support->SetViewMode(QORViewPolygons, 1);
  // Kept to prove that switching ray tracing off brings back the earlier mode, polygons included,
  // and does not merely clear the new one.
  const int before = support->GetViewMode();
  letter.EnableRTVM();
  support->SetViewMode(QORViewRayTracing, 1);
  EXPECT_TRUE(letter.IsRayTracingActivatedInCurrentMode());
  EXPECT_TRUE(letter.GetStayReadyForSpriteFlag());
  support->SetViewMode(QORViewRayTracing, 0);
  EXPECT_FALSE(letter.IsRayTracingActivated());
  EXPECT_FALSE(letter.GetStayReadyForSpriteFlag());
  EXPECT_EQ(support->GetViewMode(), before);
  EXPECT_TRUE(support->GetPolygonMode());
}

TEST_F(Letter, TheViewModeChoosesTheDefaultMaterial) {
  const auto material = [this]() -> QORGraphicMaterial* {
    const VisMaterialApplication* const application = letter.GetDefaultMaterialApplication();
    return application ? application->GetGraphicMaterial() : nullptr;
  };
  const Held<QORGraphicMaterial> own(new QORGraphicMaterial);
  support->SetGraphicMaterial(own.get());
  EXPECT_EQ(material(), own.get());
  support->SetViewMode(QORViewMaterials, 1);
  EXPECT_NE(material(), nullptr);
  // The view mode outranks the support's own material, which is still set at this point; after
  // leaving the mode and resetting the material there is none.
  EXPECT_EQ(material(), letter.GetGASLookMaterial(0));
  support->SetViewMode(QORViewMaterials, 0);
  support->ResetGraphicMaterial();
  EXPECT_EQ(material(), nullptr);
}

TEST_F(Letter, NewSupportsFollowTheUsersSettings) {
  QORSetHighlightMode(2);
  QORSetGPUPicking(1);
  // The settings are read when a support is made. This one picks them up, while the support of the
  // fixture, made earlier, stays as it was, and putting them back to 0 does not reach into the new
  // one.
  const Held<QORSupport> other(new QORSupport(10, 10, nullptr));
  QORSetHighlightMode(0);
  QORSetGPUPicking(0);
  EXPECT_TRUE(other->GetHighlightRenderingData().polite);
  EXPECT_TRUE(other->GetLetter().GetHighlightRendering(1).IsPlain());
  EXPECT_TRUE(other->GetLetter().IsGPUPickingActivated());
  EXPECT_FALSE(support->IsAdvancedHighlightActivated());
  EXPECT_FALSE(letter.IsGPUPickingActivated());
}

TEST(Highlight, OnlyADriverWithAdvancedTechniquesTakesItAwayFromTheCulling) {
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetViewpoint().AddRepForHighlight(MakeSquare(0, 0, 0, 1, Red));
  const auto isDrawn = [&stage](unsigned on, uint32_t flags) {
    QORVisAdvancedHighlightData data;
    data.flags = flags;
    stage.GetSupport().ActivateAdvancedHighlight(on, data);
    stage.Draw();
    // An empty picture has the colour of its corner everywhere, so a single differing pixel proves
    // that something was drawn.
    return stage.GetPixels() != std::vector(stage.GetPixels().size(), stage.At(0, 0));
  };
  constexpr auto Plain = QORVisAdvancedHighlightData::PlainAllowed;
  constexpr auto Advanced = QORVisAdvancedHighlightData::AdvancedAllowed;
  // The stage's support offers no advanced techniques, so the culling still draws the highlight
  // although the flags do not allow the plain kind.
  EXPECT_TRUE(isDrawn(1, Advanced));
  struct AdvancedSupport : QORSupport {
    AdvancedSupport() : QORSupport(10, 10, nullptr) {}
    bool HasAdvancedHighlights() const override { return true; }
  };
  const Held<QORSupport> advanced(new AdvancedSupport);
  // Only index 0 gets the data that allows advanced drawing alone, so the answer changes for false
  // and stays plain for true.
  advanced->GetLetter().SetHighlightRendering(0, stage.GetSupport().GetHighlightRenderingData());
  EXPECT_FALSE(advanced->IsHighlightPlain(false));
  EXPECT_TRUE(advanced->IsHighlightPlain(true));
  EXPECT_TRUE(isDrawn(1, Advanced | Plain));
  EXPECT_TRUE(stage.GetSupport().IsAdvancedHighlightActivated());
  EXPECT_TRUE(isDrawn(0, Advanced));
  EXPECT_FALSE(stage.GetSupport().IsAdvancedHighlightActivated());
}

TEST(UpdateWatcher, HearsOfChangesInTheMainViewpoints) {
  const Held<QORSupport> support(new QORSupport(100, 100, nullptr));
  l_QORSupport& letter = support->GetLetter();
  constexpr int Highlights = 7;
  // Which of two products the change puts out of date.
  const auto spoils = [&](auto change) {
    // Drawing first settles whatever earlier changes left behind, so only the change itself can
    // clear the flags set next.
    support->Draw();
    letter.SetUpToDateFlag(Watcher::Sprites);
    letter.SetUpToDateFlag(Highlights);
    change();
    // Sprites come first and highlights second; true means that the change cleared the flag.
    return std::pair(!letter.GetUpToDateFlag(Watcher::Sprites), !letter.GetUpToDateFlag(Highlights));
  };
  QOR3DViewpoint* const main = new QOR3DViewpoint;
  QOR3DViewpoint* const other = new QOR3DViewpoint;
  main->SetMain3DViewpoint(1);
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), MakeSquare(0, 0, 0, 1, Red));
  main->AddRep(bag);
  QOR3DLodRep* const lod = QOR3DLodRep::CreateRep();
  lod->AddLod(MakeSquare(0, 0, 0, 1, Red), 0);
  main->AddRep(lod);
  QOR3DLightSourceRep* const lamp = QOR3DLightSourceRep::CreateRep();
  main->AddRep(lamp);
  // Neither the paint nor its picture is used by a rep in these viewpoints, yet changes to them
  // count against the sprites.
  const Held<QORGraphicMaterial> paint(new QORGraphicMaterial);
  const Held<QORTexturePixelImage> picture(new QORTexturePixelImage(1, 1, RGB));
  paint->SetTextureImage(picture.get());

  EXPECT_EQ(spoils([&] { support->AddViewpoint(main, 0); }), std::pair(true, true));
  // Only the first viewpoint was made a main one, so adding this one spoils nothing.
  EXPECT_EQ(spoils([&] { support->AddViewpoint(other, 0); }), std::pair(false, false));
  EXPECT_EQ(spoils([&] { support->Draw(); }), std::pair(false, false));
  EXPECT_EQ(spoils([&] { bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(1, 0, 0))); }), std::pair(true, false));
  EXPECT_EQ(spoils([&] { lod->GetLod(0)->SetColor(3); }), std::pair(true, false));
  EXPECT_EQ(spoils([&] { lamp->SetActive(0); }), std::pair(true, false));
  EXPECT_EQ(spoils([&] { paint->SetColor(QORDiffuseColor, 1, 0, 0); }), std::pair(true, false));
  EXPECT_EQ(spoils([&] { picture->SetImagePixelsModification(); }), std::pair(true, false));
  EXPECT_EQ(spoils([&] { picture->ChangeFormat(L); }), std::pair(true, false));
  EXPECT_EQ(spoils([&] { main->AddRepForHighlight(MakeSquare(0, 0, 0, 1, Red)); }), std::pair(false, true));
  EXPECT_EQ(spoils([&] { other->AddRep(MakeSquare(0, 0, 0, 1, Red)); }), std::pair(false, false));
  EXPECT_EQ(spoils([&] { support->RemoveViewpoint(main), main->Release(); }), std::pair(false, false));
}

// The letters of the steps, in the order in which they run.
std::string RunSteps(QORVisDeferredDrawStack& stack) {
  std::string order;
  stack.InitSteps();
  do {
    bool draw;
    stack.NextStep(draw);
    order += draw ? 'D' : 'R';
    // A count of -1 never runs out by itself, so the loop is cut after eight letters.
    if (order.size() == 8) stack.ForceStepToFinish();
  } while (!stack.EndStep());
  return order;
}

TEST(QORVisDeferredDrawStack, StepsTakeTurnsUnlessOneIsSticky) {
  using Stack = QORVisDeferredDrawStack;
  const struct {
    int count;
    unsigned flags;
    // The results of two runs on the same stack. Count 3 and two draws alternate as RDRDR; a
    // sticky step finishes its three turns before the draws; KeepProgress remembers that the
    // single turn is done and omits it from the second run.
    const char *first, *second;
  } cases[] = {{3, 0, "RDRDR", "RDRDR"},
               {3, Stack::Sticky, "RRRDD", "RRRDD"},
               {1, Stack::KeepProgress, "RDD", "DD"},
               {-1, 0, "RDRDRRRR", "RDRDRRRR"}};
  for (const auto& [count, flags, first, second] : cases) {
    Stack stack;
    stack.AddStep(Stack::RayTracingStep, count, flags);
    stack.SetMinimumDraw(2);
    // The larger minimum wins, hence two D in each result.
    stack.SetMinimumDraw(1);
    stack.ComputeSteps();
    EXPECT_EQ(RunSteps(stack), first);
    EXPECT_EQ(RunSteps(stack), second);
  }
}

}  // namespace
