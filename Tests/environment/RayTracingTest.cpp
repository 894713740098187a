/*
 * Checks how a support hands its scene to a ray tracer and brings the result to the screen. A
 * registered factory supplies a fake tracer, which logs what it is told and answers each request
 * for a result with a two-coloured picture whose colours reveal row and pass. The tests change the
 * scene, the environment or the settings, draw through the stage either at once or by deferred
 * steps, and then compare the log, the recorded viewpoints or single pixels. Pixels are packed as
 * red, green, blue and alpha from the top byte down, so a shift by 8 drops alpha.
 */
#include <cstring>
#include <gtest/gtest.h>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "System/QORInstantiateComponent.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisPostEffects.h"
#include "environment/QORIVisAddOns.h"
#include "environment/QORVisRayTracer.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DBagRepWithToleranceScale.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QOR3DProjectionBagRep.h"
#include "reps/QORVid3DBagRep.h"
#include "support/QORColorMap.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"
#include "textures/QORVisuTextureData.h"
#include "textures/VisTextureFactory.h"

namespace {

using Manager = QORVisRenderingQualityManager;

// Its pictures are green in the lower half and blue above, and brighter with each of three passes.
struct Tracer : QORVisRayTracer {
  void SetScene(QOR3DBagRep* root) override {
    log += root ? "scene " : "noscene ";
    scene = root;
  }
  void AddUser(const void*) override { ++users; }
  void RemoveUser(const void*) override { --users; }
  void UpdateAmbiance(const QORVisAmbiance&) override { log += "ambiance "; }
  // Kept as a value and left out of the log, so the exact log comparisons do not depend on how
  // often effects are handed over.
  void UpdatePostEffects(const QORVisPostEffects& told) override { toneMapping = told.GetToneMappingType(); }
  void UpdateQuality(const VisQualityData::CorvanePreciseData&) override { log += "quality "; }
  // A call that switches the plane off leaves no trace in the log.
  void DefineEnvironmentPlane(int active, const QORMathPointf&, const QORMathDirectionf&, float) override {
    if (active) log += "ground ";
  }
  using QORVisRayTracer::AddViewpoint;
  void AddViewpoint(unsigned, unsigned, float, float, const QOR3DViewpoint& eye, unsigned x, unsigned y,
                    unsigned width, unsigned height) override {
    views.push_back({x, y, width, height});
    eyes.push_back(eye.GetOrigin().x);
  }
  void RemoveAllViewpoints() override { views.clear(), eyes.clear(); }
  void StartComputation() override { steps = 0; }
  void StopComputation() override {}
  // Views take turns: with two of them the steps serve 0, 1, 0, 1, 0, 1, and the sixth returns
  // true because 3 * 2 is reached. A failing step returns before it writes view and part.
  int ComputeStep(int, int* view, int* part) override {
    if (steps == failsAt) return failed = true, 0;
    *view = static_cast<int>(steps++ % views.size()), *part = 0;
    return steps >= 3 * views.size();
  }
  bool ErrorOccured() override { return failed; }
  bool SupportPauseMode() override { return pauses; }
  float GetComputingRatio(int, unsigned, int) override { return 1; }
  QORVisuTextureData* GetResultTextureData(int, unsigned view, int) override {
    const auto [x, y, width, height] = views[view];
    auto* const data =
        QORVisuTextureData::Create(width, height, QORTextureFormatRGB, QORVisuTextureData::UnsignedByte, 0);
    // Rounds up, so a pass counts from its first step on: with two views, steps 1 and 2 give pass
    // 1 and step 3 gives pass 2.
    const size_t passes = (steps + views.size() - 1) / views.size();
    // Row 0 is the bottom row. Rows below height / 2 get channel 1, green, the others channel 2,
    // blue. Three passes give 85, 170 and 255, which just fits a byte.
    for (unsigned i = 0; i < width * height; ++i)
      data->GetBuffer(0)[3 * i + (i / width < height / 2 ? 1 : 2)] = static_cast<uint8_t>(85 * passes);
    return data;
  }

  std::string log;
  const QOR3DBagRep* scene = nullptr;
  int users = 0, toneMapping = -1;
  std::vector<std::array<unsigned, 4>> views;
  std::vector<float> eyes;
  // With 1000 no test run fails by itself, because one view is done after 3 steps and two views
  // after 6.
  size_t steps = 0, failsAt = 1000;
  bool failed = false, pauses = false;
};

class RayTracing : public testing::Test {
 protected:
  struct Factory : QORIVisRayTracerFactory {
    // Adds a reference for the caller, so the one that the fixture holds stays its own.
    QORVisRayTracer* GetRayTracer() override { return current->AddRef(), current; }
  };

  RayTracing() {
    current = tracer.get();
    QORRegisterComponent("TestTracer", []() -> QORBaseUnknown* { return new Factory; });
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.Add(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
    stage.Draw();
    // Taken before any ray tracer is activated, as the measure for every test that expects to be
    // back at the rasterised scene.
    rasterised = stage.GetPixels();
  }
  ~RayTracing() override { QORRegisterComponent("TestTracer", nullptr); }

  // With dynamic quality on, a plain Draw() already gives the finished picture. Otherwise the
  // tests reach it through DrawDeferred(). The properties are set before the activation, so the
  // tracer starts with them.
  void Start(bool alsoWhileMoving) {
    QORVisRayTracingProperties properties;
    if (alsoWhileMoving) properties.dynamicQuality.state = QORVisRayTracingQuality::On;
    Manager::SetRayTracingProperties(support, properties);
    Manager::ActivateRayTracing(support, "TestTracer");
  }
  // As a host does it; answers what each frame shows in its lower half.
  std::vector<uint32_t> DrawDeferred() {
    std::vector<uint32_t> frames;
    letter.InitDeferredDraw();
    // The limit turns a drawing that does not come to rest into a failed test instead of an
    // endless loop.
    for (int step = 0; step < 100; ++step) {
      bool draw;
      letter.NextDeferredStep(draw);
      // Row 100 lies below the middle row 75, so a traced frame shows green here, with the pass as
      // its brightness.
      if (draw) stage.Draw(), frames.push_back(stage.At(100, 100) >> 8);
      if (letter.EndDeferredDraw()) return frames;
    }
    ADD_FAILURE() << "it never rests";
    return frames;
  }

  // Static because the factory is created by a lambda without captures and has no way to the
  // running fixture. Each constructor points it to its own tracer.
  static inline Tracer* current;
  // Declared before the stage and so destroyed after it: the support can still take itself off the
  // tracer's users while it goes down.
  const QORHolder<Tracer> tracer{new Tracer};
  Stage stage;
  QORSupport& support = stage.GetSupport();
  l_QORSupport& letter = support.GetLetter();
  std::vector<uint32_t> rasterised;
};

TEST_F(RayTracing, ABlockingPictureIsTheFrameAndOnlyChangesAreHandedOver) {
  support.SetInfiniteEnvironment("Shiny");
  Start(true);
  stage.Draw();
  // The exchange also empties the log, so each comparison covers just the calls since the last
  // one.
  EXPECT_EQ(std::exchange(tracer->log, ""), "quality ambiance scene ground ");
  // The picture is traced with 80 by 60 pixels, yet the next line finds it at pixel (199, 149)
  // too: it is stretched over the whole stage.
  EXPECT_EQ(tracer->views, (std::vector<std::array<unsigned, 4>>{{0, 0, 80, 60}}));
  EXPECT_EQ(std::pair(stage.At(0, 0) >> 8, stage.At(199, 149) >> 8), std::pair(0xFFu, 0xFF00u));
  EXPECT_FALSE(Manager::IsRayTracerWorking(support));
  stage.Draw();
  // Quality, ambiance and scene are unchanged and not handed over again. The ground plane is told
  // with this frame as well.
  EXPECT_EQ(std::exchange(tracer->log, ""), "ground ");
  // Same place, size and colour as the square of the constructor: the scene counts as edited, but
  // the rasterised picture at the end still equals the stored one.
  stage.Add(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  support.SetInfiniteEnvironment("None");
  stage.Draw();
  EXPECT_EQ(std::exchange(tracer->log, ""), "ambiance scene ");

  Manager::ActivateRayTracing(support, nullptr);
  stage.Draw();
  // Switching off hands over a null scene, so the tracer keeps no pointer to a bag that it no
  // longer shows.
  EXPECT_EQ(tracer->log, "noscene ");
  EXPECT_EQ(stage.GetPixels(), rasterised);
}

TEST_F(RayTracing, HearsOfColoursAndLightsOfTheHostAndOfEffectsThatEnd) {
  QOR3DLightSourceRep* const light = QOR3DLightSourceRep::CreateRep();
  light->SetApplicativeMode(1);
  stage.Add(light);
  Start(true);
  const auto draw = [this] { return stage.Draw(), std::exchange(tracer->log, ""); };
  draw();
  // The second draw is the control: without a change nothing is logged, so later entries belong to
  // the edit just before them.
  EXPECT_EQ(draw(), "");
  support.SetBackgroundColor(1, 0, 0);
  EXPECT_EQ(draw(), "ambiance ");
  // Goes past the setter of the support and straight to its colour map, which has to be noticed
  // just the same.
  support.GetColorMap()->SetColor(QORColorBackground, 0, 1, 0);
  EXPECT_EQ(draw(), "ambiance ");
  support.SetGlobalAmbientLight(0.1f, 0.2f, 0.3f);
  EXPECT_EQ(draw(), "ambiance ");
  const float red[] = {1, 0, 0, 1};
  light->SetColorParameters(nullptr, red, nullptr);
  EXPECT_EQ(draw(), "ambiance scene ");
  support.SetInfiniteEnvironment("City");
  draw();
  EXPECT_GT(tracer->toneMapping, 0);
  support.SetInfiniteEnvironment("None");
  draw();
  // An ended effect has to be handed over too. Otherwise the value of the former environment would
  // stay in the tracer.
  EXPECT_EQ(tracer->toneMapping, 0);

  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Own"));
  float texel[] = {1, 0, 0, 1};
  const QORHolder<QORPixelImage> image(new QORPixelImage(1, 1, RGBA_f, texel, QORPixelsKeep));
  QORVisAmbiance::Background::LatLong background;
  background.image = VisTextureFactory::CreateTexture(image.get(), false, true);
  ambiance->SetBackground(background);
  letter.SetAmbiance(ambiance.get(), nullptr);
  draw();
  EXPECT_EQ(draw(), "");
  // Only the content of the texture changes here. The ambiance and the texture object stay the
  // same, so comparing pointers would not reveal the edit.
  texel[2] = 1;
  background.image.GetTexture()->Update(texel, IVisTextureFormat::eRGBA32F, 1, 1, 0, 0, false, true);
  EXPECT_EQ(draw(), "ambiance ");
}

// The picture has the place of the faces that the ray tracer was given.
TEST_F(RayTracing, WhatIsNotTracedLiesOverThePicture) {
  constexpr uint32_t Yellow = 0xFFFF00FF, Magenta = 0xFF00FFFF;
  // One line lies in the plane of the red square, the other one unit behind it. Both reach from
  // -1.5 to 1.5 and so stick out beyond the square, which ends at 1.
  const float across[] = {-1.5f, 0.5f, 0, 1.5f, 0.5f, 0}, behind[] = {-1.5f, -0.5f, -1, 1.5f, -0.5f, -1};
  for (const float* const ends : {across, behind})
    stage.Add(MakeRep(new QOR3DLineGP(ends, 2, QORCopyPoints, QORLineOpen), LineLook(Yellow)));
  stage.GetViewpoint().AddFurtiveRep(MakeSquare(-1.75f, 1.25f, 0, 0.2f, Magenta));
  QOR3DCustomRep* const selected = MakeSquare(1.75f, 1.25f, 0, 0.2f, 0x0000FFFF);
  selected->SetHighlightMode(1, 0);
  stage.GetViewpoint().AddRepForHighlight(selected);
  QOR3DCustomRep* const highlighted = MakeSquare(1.75f, 0.75f, 0, 0.2f, 0x0000FFFF);  // where it stands
  highlighted->SetHighlightMode(1, 0);
  stage.Add(highlighted);
  stage.Draw();
  const int top = 75 - static_cast<int>(1.25f * Stage::PixelsPerUnit);
  // Read while the scene is still rasterised, so that both ways of ray tracing can be held against
  // it.
  const uint32_t highlight = stage.At(100 + static_cast<int>(1.75f * Stage::PixelsPerUnit), top);
  // First the tracer is chosen by name and draws at once, then the view mode picks it and the
  // picture comes in steps. The overlay has to be the same.
  for (const bool byName : {true, false}) {
    SCOPED_TRACE(byName);
    if (byName) {
      Start(true);
      stage.Draw();
    } else {
      Manager::ActivateRayTracing(support, nullptr);
      // The view mode names no tracer, so the factory has to be registered under this name before
      // the mode is switched on.
      QORRegisterComponent("YWZCorvaneRayTracerFactory", []() -> QORBaseUnknown* { return new Factory; });
      letter.EnableRTVM();
      support.SetViewMode(QORViewRayTracing, 1);
      DrawDeferred();
    }
    const auto isLine = [&](float x, float y) {
      int lit = 0;
      // World y points up and rows count down from the top, with the origin at pixel (100, 75). A
      // line may land one row off, so three rows are searched.
      const int row = 75 - static_cast<int>(y * Stage::PixelsPerUnit);
      for (int i = -1; i <= 1; ++i)
        lit += stage.At(100 + static_cast<int>(x * Stage::PixelsPerUnit), row + i) == Yellow;
      return lit > 0;
    };
    EXPECT_TRUE(isLine(0, 0.5f));
    EXPECT_FALSE(isLine(0, -0.5f)) << "a traced face hides it";
    EXPECT_TRUE(isLine(1.3f, -0.5f));
    // The middle row is where green meets blue, so the mask looks at red and alpha alone: no red
    // and full alpha means the picture, not the rasterised square.
    EXPECT_EQ(stage.At(100, 75) & 0xFF0000FF, 0xFFu) << "the red square is traced";
    EXPECT_EQ(stage.At(100 - static_cast<int>(1.75f * Stage::PixelsPerUnit), top), Magenta);
    for (const int y : {top, top + Stage::PixelsPerUnit / 2})
      EXPECT_EQ(stage.At(100 + static_cast<int>(1.75f * Stage::PixelsPerUnit), y), highlight);
  }
  // The registration is global and would reach later tests, so it is taken back once the mode that
  // uses it is off.
  support.SetViewMode(QORViewRayTracing, 0);
  QORRegisterComponent("YWZCorvaneRayTracerFactory", nullptr);
}

// It shares its look and its vertices with a part that is traced.
TEST_F(RayTracing, WhatIsCutByASphereIsNotTraced) {
  QOR3DCustomRep* const part = MakeSquare(0, 0, 0, 0.25f, 0xFFFF00FF);
  for (const float x : {-1.5f, 1.5f}) stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(x, 1, 1)), part));
  auto* const cut = QOR3DFilterBagRep::CreateRep();
  const QORHolder<QORVisClippingSphereFilter> sphere(QORVisClippingSphereFilter::Create(0));
  sphere->AddClippingSphere(QORMathPoint(0, 0, 0), 50);
  cut->AddFilter(sphere.get());
  cut->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(0, 1, 1)), part));
  stage.Add(cut);
  stage.Draw();
  ASSERT_EQ(stage.At(100, 25), 0xFFFF00FFu);
  Start(true);
  stage.Draw();
  EXPECT_EQ(stage.At(100, 25), 0xFFFF00FFu);
  // The bag at x = -1.5 holds the same part without a filter and shows the blue of the picture's
  // upper half. The choice is thus made per place in the tree, not per part.
  EXPECT_EQ(stage.At(25, 25) >> 8, 0xFFu);
}

TEST_F(RayTracing, HasAQualityOfItsOwn) {
  VisQualityData former, still;
  // Read before ray tracing starts, as the values that the settings made during it must leave
  // alone.
  letter.GetCurrentQuality(VisQuality::Static, former);
  Start(true);
  EXPECT_TRUE(letter.GetMultiColorCapping());
  letter.SetMultiColorCapping(false);
  EXPECT_FALSE(letter.GetMultiColorCapping());
  letter.SetAAFactor(4);
  letter.SetPostProcessAA({VisAntialiasingInfo::Technique::FXAA, {}});
  EXPECT_EQ(letter.GetAAFactor(), 4u);
  letter.GetCurrentQuality(VisQuality::Static, still);
  EXPECT_TRUE(still.HasSameValues(former));
}

TEST_F(RayTracing, HearsOfEveryEditOfTheSceneAndOfNoOther) {
  QOR3DCustomRep* const part = MakeSquare(0, 0, 0, 0.5f, 0xFF0000FF);
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), part);
  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  part->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 0));
  QOR3DLightSourceRep* const light = QOR3DLightSourceRep::CreateRep();
  bag->AddChild(*light);
  QOR3DFilterBagRep* const filtered = QOR3DFilterBagRep::CreateRep();
  bag->AddChild(*filtered);
  QORVid3DBagRep* const simple = QORVid3DBagRep::CreateRep();
  bag->AddChild(*simple);
  QOR3DBagRepWithToleranceScale* const scaled = QOR3DBagRepWithToleranceScale::CreateRep();
  bag->AddChild(*scaled);
  QOR3DProjectionBagRep* const badge = QOR3DProjectionBagRep::CreateRep();
  bag->AddChild(*badge);
  const QORHolder<QORVisClippingSphereFilter> sphere(QORVisClippingSphereFilter::Create(0));
  stage.Add(bag);
  Start(false);
  DrawDeferred();
  // The edits build on each other: the material is recoloured while the part still has it, and its
  // applications are removed later. A failure prints the index in this array.
  const std::function<void()> edits[] = {
      [&] { bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(1, 0, 0))); },
      [&] { bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(2, 0, 0))); },  // its bounds are out of date already
      [&] { part->SetAttribut(0, FaceLook(0x00FF00FF)); },
      [&] { material->SetColor(QORDiffuseColor, 0, 0, 1); },
      [&] { part->SetGraphicAttributeSet(FaceLook(0x0000FFFF)); },
      [&] { part->RemoveAllMaterialApplication(); },
      [&] { light->SetShadowFlag(1); },
      [&] { filtered->AddFilter(sphere.get()); },
      [&] { simple->AddFilter(sphere.get()); },
      [&] { scaled->SetToleranceScale(2); },
      [&] { badge->SetRelativeScale(0.5f); },
      [&] { bag->AddChild(*MakeSquare(0, 0, 1, 0.5f, 0xFF0000FF)); }};
  for (const auto& edit : edits) {
    tracer->log.clear();
    edit();
    letter.InitDeferredDraw();  // just the first step: no frame, and nobody asks for bounds
    bool draw;
    letter.NextDeferredStep(draw);
    letter.EndDeferredDraw();
    EXPECT_NE(tracer->log.find("scene"), std::string::npos) << &edit - edits;
  }
  tracer->log.clear();
  stage.GetViewpoint().AddRepForHighlight(MakeSquare(0, 0, 0, 0.2f, 0xFF0000FF));
  DrawDeferred();
  // Also rules out "noscene", which contains the same word. A highlight is drawn over the picture
  // and is no edit of the traced scene.
  EXPECT_EQ(tracer->log.find("scene"), std::string::npos);
}

TEST_F(RayTracing, SupportsThatShareARayTracerAreServedInTurn) {
  Stage other;
  other.GetViewpoint().SetMain3DViewpoint(1);
  Start(true);
  QORVisRayTracingProperties properties;
  properties.dynamicQuality.state = QORVisRayTracingQuality::On;
  Manager::SetRayTracingProperties(other.GetSupport(), properties);
  Manager::ActivateRayTracing(other.GetSupport(), "TestTracer");
  EXPECT_EQ(tracer->users, 2);
  for (Stage* const each : {&stage, &other, &stage, &other}) {
    each->Draw();
    EXPECT_EQ(tracer->scene, each->GetViewpoint().GetBag());
  }
  // The loop ended with the other stage, so this draw gives the tracer the scene of the first one
  // back. The other support must not clear it when it leaves.
  stage.Draw();
  Manager::ActivateRayTracing(other.GetSupport(), nullptr);
  EXPECT_EQ(tracer->users, 1);
  EXPECT_EQ(tracer->scene, stage.GetViewpoint().GetBag());
  Manager::ActivateRayTracing(support, nullptr);
  EXPECT_EQ(tracer->users, 0);
}

TEST_F(RayTracing, APausedRayTracerHasEachSupportAsAUserUntilThatEnds) {
  tracer->pauses = true;
  for (const bool showsPicture : {false, true}) {
    SCOPED_TRACE(showsPicture);
    {
      Stage other;
      for (int i = 0; i < 2; ++i) {
        Manager::ActivateRayTracing(other.GetSupport(), "TestTracer");
        if (showsPicture) other.GetSupport().GetLetter().SetFakeRayTracing({});
        Manager::ActivateRayTracing(other.GetSupport(), nullptr);
      }
      // Two rounds of switching on and off still count as one user, since a paused tracer keeps
      // the support. The count drops when the support is destroyed at the end of the block.
      EXPECT_EQ(tracer->users, 1);
    }
    EXPECT_EQ(tracer->users, 0);
  }
}

TEST_F(RayTracing, AProgressivePictureIsShownAfterEachPassOfBothEyes) {
  Start(false);
  // Green values 85, 170 and 255 in the middle byte, one per pass.
  const std::vector<uint32_t> passes{0x5500, 0xAA00, 0xFF00};
  EXPECT_EQ(DrawDeferred(), passes);
  support.SetStereoMode(1, 0.5f);
  // Two eyes need six steps, yet there are still three frames, because a frame waits until both
  // eyes have the same pass.
  EXPECT_EQ(DrawDeferred(), passes);
  ASSERT_EQ(tracer->eyes.size(), 2u);
  EXPECT_NE(tracer->eyes[0], tracer->eyes[1]);
}

TEST_F(RayTracing, AfterAFailureOrWithoutARayTracerTheSceneIsRasterised) {
  // The first step succeeds and the second fails, so a picture has already been begun when the
  // error comes.
  tracer->failsAt = 1;
  for (const bool blocking : {true, false}) {
    tracer->failed = false;
    Start(blocking);
    blocking ? stage.Draw() : void(DrawDeferred());
    EXPECT_TRUE(tracer->failed);
    // In a traced picture this corner would be blue.
    EXPECT_EQ(stage.At(0, 0), rasterised[0]);
    EXPECT_FALSE(Manager::IsRayTracerWorking(support));
  }
  Manager::ActivateRayTracing(support, "Absent");
  DrawDeferred();
  EXPECT_EQ(stage.At(0, 0), rasterised[0]);
}

TEST_F(RayTracing, ASubSupportTracesItsShareOfTheView) {
  stage.GetViewpoint().SetGLViewport(20, 0, 100, 100);
  letter.SetAsSubSupport(1);
  letter.SetSubSupportPositionAndSize(70, -10, 200, 50);
  Start(false);
  DrawDeferred();
  // In x the support covers 70 to 270 and the viewport 20 to 120, which leaves 70 to 120: offset
  // 50, width 50. In y, -10 to 40 meets 0 to 100: offset 0, height 40.
  EXPECT_EQ(tracer->views, (std::vector<std::array<unsigned, 4>>{{50, 0, 50, 40}}));
}

TEST_F(RayTracing, AFakePictureIsShownAndGivenBack) {
  const QORHolder<QORPixelImage> image(new QORPixelImage(Stage::Width, Stage::Height, RGBA));
  const size_t size = 4 * Stage::Width * Stage::Height;
  for (size_t i = 0; i < size; ++i)
    image->GetPixelsToModify()[i] = i % 4 == 3 ? 255 : static_cast<uint8_t>(i % 251);
  // Before a ray tracer or a fake picture is activated there is nothing to generate.
  EXPECT_EQ(Manager::GenerateRayTracingPicture(support, 0), nullptr);
  Manager::ActivateFakeRayTracing(support, VisTextureFactory::CreateTexture(image.get(), false, true));
  stage.Draw();
  // The first pixel of the image holds the bytes 0, 1, 2, 255 and shows up in the last row: images
  // start at the bottom, At() counts from the top.
  EXPECT_EQ(stage.At(0, Stage::Height - 1), 0x000102FFu);
  const QORHolder<QORPixelImage> picture(Manager::GenerateRayTracingPicture(support, 0));
  support.SetViewMode(QORViewRayTracing, 0);
  ASSERT_TRUE(picture);
  EXPECT_EQ(std::memcmp(picture->GetPixelsToRead(), image->GetPixelsToRead(), size), 0);
}

}  // namespace
