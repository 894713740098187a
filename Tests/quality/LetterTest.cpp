/*
 * Checks how a support's l_QORSupport handles deferred drawing, dynamic mode, picking, highlights,
 * ambiances, shadows, appearances, copies, stored view modes and light placement. The fixture
 * plays the host application: it overrides the connect tool's Impl hooks, hands out its one stage
 * as the viewer, and appends a character to heard for dynamic mode and view mode events. Tests
 * change a setting through the manager, the view mode services or letter itself, then compare
 * frame counts, pixels, heard or captured reports. Effects set on the environment are followed by
 * a Draw before frames are counted again.
 */
#include <cstring>
#include <functional>
#include <gtest/gtest.h>

#include "Engine/VKLMath.h"
#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "drawing/QORGraphicsDriver.h"
#include "environment/QORVisLightSourceManager.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "quality/VisCustomizers.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QORVid3DBagRep.h"
#include "settings/StoredSettings.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/VisViewModeServices.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"

namespace {

using Manager = QORVisRenderingQualityManager;
using Texts = std::vector<std::string>;

// A host with one viewer.
class Letter : public StoredSettings, public HalvornToVisuFConnectTool {
 protected:
  // The stage's own address serves as the viewer pointer. It is only a token: GetSupportImpl casts
  // it back to a Stage, so a pointer that did not come from here must not reach that hook.
  static QORVizViewer* ViewerOf(Stage& stage) { return reinterpret_cast<QORVizViewer*>(&stage); }
  bool GetSupportImpl(QORVizViewer*& of, QORSupport*& found) override {
    found = &reinterpret_cast<Stage*>(of)->GetSupport();
    return true;
  }
  // Starts the host's list of viewers over. The comma operator makes the assignment first and then
  // returns true, which here and in the other hooks is the hook's result and not the value found.
  bool QORVizViewer_InitViewerClassListImpl() override { return next = viewer, true; }
  bool QORVizViewer_GetNextClassElementImpl(QORVizViewer*& found) override {
    // Gives the viewer once and leaves null in next, so a second call yields null and a walk over
    // the viewers comes to an end.
    return found = std::exchange(next, nullptr), true;
  }
  bool Get_QORVisualizationDeferredSchedulerImpl(QORVisualizationDeferredScheduler*& scheduler) override {
    return scheduler = reinterpret_cast<QORVisualizationDeferredScheduler*>(this), true;
  }
  bool ActivateDynamicModeImpl(QORVisualizationDeferredScheduler*&, unsigned on) override {
    heard += on ? '+' : '-';
    return true;
  }
  bool DispatchViewModeModifiedEventImpl(QORVizViewer*) override {
    heard += 'v';
    return true;
  }

  // Plays the host's idle loop: prepares a deferred drawing, then steps until letter says it has
  // ended. Steps that draw nothing are not counted, because draw is added as 0 or 1. The limit of
  // 2000 ends the loop for a picture that would go on drawing, well above the largest count
  // expected, 900.
  int CountFrames() {
    letter.ComputeDeferredDraw();
    letter.InitDeferredDraw();
    int frames = 0;
    for (bool draw; frames < 2000;) {
      letter.NextDeferredStep(draw);
      frames += draw;
      if (letter.EndDeferredDraw()) break;
    }
    return frames;
  }

  // The order of these members matters: viewer, support and letter are initialized from stage.
  // heard comes before stage and so is destroyed after it, which keeps the log valid for events
  // sent while the stage is torn down.
  std::string heard;
  QORVizViewer* next = nullptr;
  Stage stage;
  QORVizViewer* const viewer = ViewerOf(stage);
  QORSupport& support = stage.GetSupport();
  l_QORSupport& letter = support.GetLetter();
};

// The counts show that effects do not add up: the one that needs the most frames sets the length.
// Each step below therefore adds an effect slower than those before, or makes the slowest one
// shorter.
TEST_F(Letter, APictureTakesTheFramesOfItsSlowestEffect) {
  const QORHolder<QORVisInfiniteEnvironment> environment(QORVisInfiniteEnvironment::Create());
  support.SetInfiniteEnvironment(environment.get());
  letter.ModifyQuality(VisQuality::Static, "Occlusion", "true");
  EXPECT_EQ(CountFrames(), 4);
  // A callback that keeps returning true lengthens the picture from 4 frames to 6, but does not
  // keep it from ending.
  letter.ActivateContinuousDraw([](const QORViewer*) { return true; });
  EXPECT_EQ(CountFrames(), 6);

  environment->SetReflectedLighting(QORVisSSRData());
  stage.Draw();
  // Reflections set on the environment change nothing until the quality allows them through
  // InterObjReflMode; then 64 frames replace the 6.
  EXPECT_EQ(CountFrames(), 6) << "the quality forbids them";
  letter.ModifyQuality(VisQuality::Static, "InterObjReflMode", "SSR");
  EXPECT_EQ(CountFrames(), 64);

  environment->SetAmbOcclusion(QORVisSSAOData());
  stage.Draw();
  letter.ModifyQuality(VisQuality::Static, "AOMode", "HQAO");
  EXPECT_EQ(CountFrames(), 900);
  letter.ModifyQuality(VisQuality::Static, "HQAOMinQuality", "High");
  // A higher minimum quality shortens the accumulation from 900 to 166 frames. That is still more
  // than the 64 of the reflections, so occlusion goes on deciding the count.
  EXPECT_EQ(CountFrames(), 166);

  QORVisExposureAutomaticBasicData exposure;
  exposure._eyeAdaptation = 1;
  environment->SetExposure(exposure);
  stage.Draw();
  // Eye adaptation needs 200 frames and overtakes the 166; accumulated ray traced reflections then
  // overtake it with 300.
  EXPECT_EQ(CountFrames(), 200);
  letter.SetRTReflectionsSettings({VisRTReflectionsInfo::Accumulated});
  EXPECT_EQ(CountFrames(), 300);
  EXPECT_TRUE(letter.IsDeferedDrawOnModificationsEnabled());
}

TEST_F(Letter, ContinuousCallbacksRestartThePictureAndMayRemoveOneAnother) {
  // Both handles are declared before the callbacks because the second one captures them by
  // reference and reads them when it is called, after the assignments are done.
  VisDrawServices::Handle older, newer;
  int calls = 0;
  older = VisDrawServices::ActivateContinuousDraw(viewer,
                                                  [this](const QORViewer*) { return heard += 'o', true; });
  newer =
      VisDrawServices::ActivateContinuousDraw(support, [&, mark = std::string(40, 'n')](const QORViewer*) {
        // In its fifth call the callback removes itself and the older one. mark is a captured
        // copy, long enough to need heap memory in common string implementations, and is read
        // after the removal: the callable must stay alive until its own call returns.
        if (++calls == 5) {
          VisDrawServices::DeactivateContinuousDraw(support, newer);
          VisDrawServices::DeactivateContinuousDraw(viewer, older);
        }
        heard += mark.back();
        return calls == 5;
      });
  // An empty callback for a null viewer must still give a handle that can be handed back, without
  // disturbing the two callbacks above.
  VisDrawServices::DeactivateContinuousDraw(support, VisDrawServices::ActivateContinuousDraw(nullptr, {}));
  EXPECT_GE(CountFrames(), 4);
  // Five calls of the newer callback and none of the older: no 'o' is heard, although the older
  // one was registered first and stays registered until the fifth call.
  EXPECT_EQ(heard, "nnnnn");
}

TEST_F(Letter, TheHostHearsOfEachKindOfMotionOnce) {
  {
    Stage other;
    l_QORSupport& moving = other.GetSupport().GetLetter();
    // A stop without a start must stay silent; otherwise heard would begin with '-'.
    moving.StopViewpointAnimation();
    for (int i = 0; i < 2; ++i) moving.StartViewpointAnimation(), moving.StartManipulation();
    moving.StopViewpointAnimation();
    // Two starts of each kind give one '+' per kind. The single stop of the animation is not heard
    // yet, whereas the single stop of the manipulation below is, though it was started twice as
    // well.
    EXPECT_EQ(heard, "++");
    moving.StopManipulation();
    sQORVisForceDynamicMode(other.GetSupport(), 1);
    EXPECT_EQ(heard, "++-+");
  }
  // Destroying the stage ends what was still going on, the animation and the forced mode, so the
  // three '+' are balanced by three '-'. The inner scope exists to make this happen before the
  // check.
  EXPECT_EQ(heard, "++-+--");
}

TEST_F(Letter, PushesOfPickingAndHighlightComeUndone) {
  ReportCapture reports;
  Manager::PushActivateGPUPicking(support, 1, {.fast = 1});
  // The second push switches picking off on top of the first. Popping it must bring back both the
  // activation and the data of the first push, here fast.
  Manager::PushActivateGPUPicking(support, 0, {});
  EXPECT_FALSE(Manager::IsGPUPickingActivated(support));
  Manager::PopActivateGPUPicking(support);
  EXPECT_TRUE(Manager::IsGPUPickingActivated(support) && Manager::GetGPUPickingData(support).fast);
  Manager::PopActivateGPUPicking(support);
  EXPECT_FALSE(Manager::IsGPUPickingActivated(support) || Manager::IsGPUPickingOverridden(support));
  // This pop is one more than the pushes. It must be reported, with the text of the failed
  // condition, instead of taking something from an empty stack.
  Manager::PopActivateGPUPicking(support);
  EXPECT_EQ(reports.Texts(), Texts{"m_GPUPickingStack.size()"});

  const QORVisHighlightRenderingData before = Manager::getHighlightRendering(support, 1);
  Manager::PushPreHighlightRenderingMode(support, 2);
  EXPECT_NE(Manager::getHighlightRendering(support, 1), before);
  // No push in this test matches this pop; it comes between the pre-highlight push and its own
  // pop, and the rendering must still return to what it was before.
  Manager::PopHighlightRenderingMode(support);
  Manager::PopPreHighlightRenderingMode(support);
  EXPECT_EQ(Manager::getHighlightRendering(support, 1), before);
}

TEST_F(Letter, AnAmbianceIsHeldOrTranslated) {
  const QORHolder<QORVisAmbiance> read(QORVisAmbiance::Create(nullptr));
  const QORHolder<QORVisPostEffects> effects(QORVisPostEffects::Create());
  // The value is cast from a bare number to reach the failing branch; the same call with
  // Translated succeeds.
  EXPECT_EQ(Manager::GetAmbiance(support, *read, Manager::FallbackAmbiance::EType{5}), E_FAIL);
  EXPECT_EQ(Manager::GetAmbiance(support, *read, Manager::FallbackAmbiance::Translated), S_OK);
  EXPECT_TRUE(read->GetID() == "Basic");
  support.SetInfiniteEnvironment("Shiny");
  // With no ambiance set, Translated builds one from the current environment, so the ID follows
  // the environment from "Basic" to "Shiny".
  EXPECT_EQ(Manager::GetResultAmbiance(support, *read, Manager::FallbackAmbiance::Translated), S_OK);
  EXPECT_TRUE(read->GetID() == "Shiny");
  EXPECT_EQ(letter.GetResultPostEffects(*effects, false), E_FAIL);
  EXPECT_EQ(Manager::GetPostEffects(support, *effects), S_OK);

  const QORHolder<QORVisAmbiance> own(QORVisAmbiance::Create("Mine"));
  own->SetRotationAngles(0, 0, 1);
  Manager::SetAmbiance(viewer, own.get(), effects.get());
  EXPECT_TRUE(Manager::IsPLMAmbiance(support));
  // Once an ambiance is held, None is enough to read it, as no translation is needed. Its ID is
  // compared along with its contents.
  EXPECT_EQ(Manager::GetAmbiance(support, *read, Manager::FallbackAmbiance::None), S_OK);
  EXPECT_TRUE(*read == *own && read->GetID() == "Mine");
}

TEST_F(Letter, ANewDefaultForTheMovingViewReachesTheViewersThatFollowIt) {
  // Makes this viewer follow the default, which is what lets the change below reach it without
  // another call on letter.
  letter.SetDefaultDynamicRenderingQuality();
  const QORVisDynamicRenderingQualityData before = Manager::GetDefaultDynamicQuality(0);
  QORVisDynamicRenderingQualityData quality = before;
  quality.depthOfFieldOff = 1;
  Manager::SetDefaultDynamicQuality(quality);
  EXPECT_FALSE(letter.GetCurrentQuality(false).AllowDoF);
  EXPECT_TRUE(letter.IsDefaultDynamicRenderingQuality());
  // The default is not part of this stage, so it is put back for the tests that run later. The
  // checks above are EXPECTs, which do not leave the test early and skip this.
  Manager::SetDefaultDynamicQuality(before);
}

TEST_F(Letter, ShadowsAreCustomizedWithinTheirRanges) {
  using Shadows = VisCustomizeShadows;
  ReportCapture reports;
  Shadows::CustomizeCascade(&support, 8, 50, 0);
  // 8 is the last count allowed and 9 the first refused: the refused call is reported and leaves
  // the 8 in place.
  Shadows::CustomizeCascade(&support, 9, 1, 0);
  // Comparisons with NAN are false, so it fails a range check written as two comparisons joined by
  // &&, as in the reported text.
  Shadows::CustomizeCascadeSplit(&support, Shadows::Split::Manual, NAN);
  Shadows::CustomizePCF(nullptr, true);
  Shadows::CustomizeShadows(&support, Shadows::Filtering::PCF, Shadows::Quality::Ultra, true, 0.5f);
  Shadows::CustomizeShadowFiltering(&support, Shadows::Filtering::ESM, Shadows::Quality::Medium);
  EXPECT_EQ(reports.Texts(), (Texts{"iNbCascade >= 1 && iNbCascade <= 8",
                                    "iPracticalFactor >= 0.f && iPracticalFactor <= 1.f", "iSupport"}));
  VisShadowsInfo info;
  letter.GetShadowsInfo(info);
  EXPECT_EQ(std::tuple(info.cascadeCount, info.splitMode, info.pcfSamples, info.esmOn, info.esmLevel),
            std::tuple(8, 2, 144, false, 5));
  // The bias of 0.5 given with PCF reaches the PCF table down to this entry, while the same entry
  // of the PCSS table holds 4.
  EXPECT_EQ(std::pair(info.pcfBias.blocks[1].bias[7], info.pcssBias.blocks[1].bias[7]), std::pair(0.5f, 4.f));

  QORVisSSAOData occlusion;
  VisQualityData quality;
  quality.SSAOMaxSampling = 12;
  VisCustomizeAO::ApplyQualityOnData(occlusion, quality);
  EXPECT_EQ(std::tuple(occlusion._samplingQuality, occlusion._blur, occlusion._blurLevel),
            std::tuple(0, 0, 0));
}

TEST_F(Letter, EveryAppearanceGivesAPictureAndACopyDrawsTheSame) {
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.Add(MakeBall(0, 0, 0, 1, 0xFF0000FF));
  stage.Draw();
  const std::vector<uint32_t> plain = stage.GetPixels();
  // Walks the appearances by number, up to and including QAAutomation. An appearance must show the
  // ball against the background, and only Basic and QAAutomation may, and must, match the picture
  // drawn without any appearance.
  for (int type = 0; type <= VisAppearance::QAAutomation; ++type) {
    VisViewModeServices::ActivateAppearance(viewer, {.type = VisAppearance::Type{type}});
    stage.Draw();
    EXPECT_NE(stage.At(100, 75), stage.At(0, 0)) << type;
    const bool isPlain = type == VisAppearance::Basic || type == VisAppearance::QAAutomation;
    EXPECT_EQ(stage.GetPixels() == plain, isPlain) << type;
    // Only the types from CastAluminum to Brass are expected to have texture tiles, so the others
    // end their round here.
    if (type < VisAppearance::CastAluminum || type > VisAppearance::Brass) continue;
    const VisMaterial& material = *letter.GetDefaultMaterialApplication()->GetNonPerformanceMaterial();
    for (const char* name : {"albedo", "roughness"}) {
      // Declared inside the loop so that it starts empty for each name; a tile found for "albedo"
      // cannot hide a missing "roughness".
      IVisTexturePtr tile;
      material.GetParameterTexture(material.GetParameterIndex(name), tile);
      EXPECT_TRUE(tile) << type << name;
    }
  }
  letter.ActivateAppearance({.type = VisAppearance::Plaster});
  const QORHolder<QORSupport> copy(createSupport(&support, nullptr, nullptr));
  EXPECT_TRUE(copy->GetLetter().IsAppearanceActivated() &&
              copy->GetLetter().GetAppearance() == letter.GetAppearance());
  VisViewModeServices::RemoveAppearance(viewer);
  stage.Draw();
  EXPECT_EQ(stage.GetPixels(), plain);
}

TEST_F(Letter, ACopiedSupportDrawsTheSameBytes) {
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.Add(MakeBall(0, 0, 0, 1, 0xFF0000FF));
  float point[] = {0, 0.3f, 0}, normal[] = {0, -1, 0};
  const std::function<void()> settings[] = {
      [&] { support.SetGlobalAmbientLight(0.9f, 0.1f, 0.1f); },
      [&] { support.AddClippingPlane(1, point, normal, 0); },
      [&] { support.SetInfiniteEnvironment("Shiny"); },
      [&] { letter.ActivateAppearance({.type = VisAppearance::Copper}); },
      [&] { support.SetViewMode(QORViewHiddenLines, 1); },
  };
  std::vector<uint32_t> before;
  // The settings pile up: step i draws with those of steps 0 to i. Each step must first change the
  // picture, since otherwise a copy that dropped the setting would go unnoticed. In the first
  // round before is empty, so that check holds for any picture.
  for (size_t i = 0; i < std::size(settings); ++i) {
    settings[i]();
    stage.Draw();
    EXPECT_TRUE(stage.GetPixels() != before) << i;
    before = stage.GetPixels();
    const QORHolder<QORSupport> copy(createSupport(&support, nullptr, nullptr));
    EXPECT_TRUE(copy->GetLetter().GetCurrentQuality(false) == letter.GetCurrentQuality(false)) << i;
    copy->Draw();
    const QORHolder<QORPixelImage> picture(
        copy->GrabPixelImage(0, 0, Stage::Width, Stage::Height, nullptr, 0)),
        own(support.GrabPixelImage(0, 0, Stage::Width, Stage::Height, nullptr, 0));
    // Compares four bytes for each pixel. Both images come through GrabPixelImage, so they are
    // read in the same way.
    EXPECT_EQ(
        std::memcmp(picture->GetPixelsToRead(), own->GetPixelsToRead(), 4 * Stage::Width * Stage::Height), 0)
        << i;
  }
}

TEST_F(Letter, AViewModeAndItsAppearanceComeBackFromTheSettings) {
  const int mode = QORViewFaces | QORViewAppearance;
  const VisAppearance appearance{
      VisAppearance::CustomMetal, 0.2f, {1, 0, 0.5f, 1}, 0.7f, true, {0, 1, 0, 0.5f}, 1};
  // Ray tracing is added only to what is written; the mode read back below must equal mode without
  // that bit.
  VisViewModeServices::WriteDefaultViewModeToSettings(mode | QORViewRayTracing, appearance, support);
  StartAgain();
  // The fallback QORViewEdges must not be used, as a default is stored. Applying the same mode
  // twice is announced twice.
  for (int i = 0; i < 2; ++i) VisViewModeServices::ApplyDefaultViewMode(viewer, QORViewEdges);
  EXPECT_EQ(heard, "vv");
  EXPECT_EQ(support.GetViewMode(), mode);

  Stage other;
  VisViewModeServices::CopyViewModeAndAppearance(viewer, ViewerOf(other));
  VisAppearance read;
  EXPECT_EQ(VisViewModeServices::GetAppearance(ViewerOf(other), read), S_OK);
  EXPECT_EQ(read, appearance);
  other.GetSupport().GetLetter().SetViewModeWindowType("Other");
  // Nothing was written for the window type "Other", so the fallback, 4, comes back.
  EXPECT_EQ(VisViewModeServices::ReadDefaultViewModeFromSettings(other.GetSupport(), 4), 4);
}

TEST_F(Letter, ALightIsPlacedByTheFirstWayThatShowsIt) {
  QOR3DLightSourceRep* const light =
      QOR3DLightSourceRep::CreateRep(QORPositionalLight, {}, {0, 0, 0}, {0, 0, -1}, 30);
  // 2^40 ways that lead nowhere.
  QOR3DBagRep* top = MakeBag({}, light);
  // Each round doubles the ways from top to the light, through left and right. A search that
  // follows every way would not finish in practice. This graph is not added to the stage, and the
  // light joined it before it joined the dialog.
  for (int i = 0; i < 40; ++i) {
    QOR3DBagRep *const left = MakeBag({}, top), *const right = MakeBag({}, top);
    top = MakeBag({}, left);
    top->AddChild(*right);
  }
  // Translation is in elements 12 to 14. The step puts the light at (2, 0, 0), and the quarter
  // turn around it takes the x axis to the y axis, giving (0, 2, 0), the 0 and 2 expected below.
  const double quarterTurn[] = {0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1},
               step[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 2, 0, 0, 1};
  stage.GetViewpoint().SetMain3DViewpoint(1);
  QORVid3DBagRep* const dialog = QORVid3DBagRep::CreateRep();
  dialog->SetMatrix(QOR4x4Matrix(step));
  dialog->AddChild(*light);
  stage.Add(MakeBag(QOR4x4Matrix(quarterTurn), dialog));
  std::vector<QOR3DLightSourceRep*> lights;
  QORVisLightSourceManager::Placements placements;
  QORVisLightSourceManager::Get()->GetLightFromMain3DViewpoint(support, lights, &placements);
  // Stops the test here when the count is wrong, because the next check reads the first placement.
  ASSERT_EQ(placements.size(), 1u);
  EXPECT_EQ(std::pair(placements[0][3][0], placements[0][3][1]), std::pair(0.0, 2.0));
  // top never became part of the stage, so the test has to destroy it itself.
  top->Destroy();
}

}  // namespace
