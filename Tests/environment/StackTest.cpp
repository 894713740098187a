// Ambiances, overloads and styles on a support, its ground, and the way back to an ambiance.

#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <random>
#include <thread>

#include "../settings/StoredSettings.h"
#include "System/QORSysPreferenceRepository.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisGraphicsOptimizerSettings.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "ambiance/QORVisStreamer.h"
#include "base/QORVisBaseEnv.h"
#include "environment/QORVisAmbianceTranslator.h"
#include "environment/QORVisEffectOverload.h"
#include "environment/QORVisInfiniteEnvGroundOverload.h"
#include "environment/QORVisInfiniteEnvMainOverload.h"
#include "environment/QORVisStyle.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DFixedSizeNodeGroupRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

using Env = QORVisInfiniteEnvironment;
using Ambiance = QORVisAmbiance;
using Main = QORVisInfiniteEnvMainOverload;

// The members of all blocks, as source text.
std::string Describe(const QORVisInfiniteEnvironmentExtendedData& data) {
  QORVisStreamer streamer;
  streamer.BeginDump({});
  // The level is opened even for a null block and only the fields are skipped, so callers can pass
  // optional blocks without a check.
  const auto add = [&streamer](QORVisEnvBlock* block) {
    const QORVisStreamer::Level level(streamer, "Block", "Block");
    if (block) streamer.WriteFields(block->Fields());
  };
  // A copy, because the fields are asked for through a non-const pointer while the data is const.
  QORVisPlaneEnvExtendedData plane = data.Plane(0);
  for (const auto& light : data.Lights()) add(light.get());
  for (const auto& background : data.Backgrounds()) add(background.get()), add(background->GetShaderData());
  // std::tie holds references, so the three parts are not copied. The reference binding keeps the
  // tuple itself alive to the end of the function.
  const auto& [lighting, effects, colors] =
      std::tie(data.GlobalLighting(), data.Effects(), data.ColorProcessing());
  for (QORVisEnvBlock* const block : std::initializer_list<QORVisEnvBlock*>{
           &plane, lighting.GetGIData(), lighting.GetSSAOData(), lighting.GetHQAOData(),
           lighting.GetSkyLightingData(), lighting.GetReflectedLightingData(), effects.GetBloomData(),
           effects.GetDOFData(), effects.GetMotionBlurData(), colors.GetExposureData(),
           colors.GetToneMappingData(), colors.GetColorGradingData(), data.Media().GetMediaData()})
    add(block);
  // The cast just satisfies the signature of add, which reads the fields and changes nothing.
  for (const QORVisEffectData& effect : effects.CustomEffects()) add(&const_cast<QORVisEffectData&>(effect));
  return streamer.TakeCode({}).ConvertToChar();
}

class StackTest : public StoredSettings {
 protected:
  StackTest() { stage.GetViewpoint().SetMain3DViewpoint(1); }

  // Wraps the ambiance and the effects of the fixture in a new environment. Tests go on changing
  // these two afterwards and expect the shown result to follow without another call.
  void ShowAmbiance() {
    support.SetInfiniteEnvironment(Held<Env>(Env::Create(ambiance.get(), effects.get())).get());
  }
  // Asks the support for its result anew. Call it again after a change instead of keeping the
  // reference.
  const QORVisInfiniteEnvironmentExtendedData& Result() {
    return *letter.GetResultInfEnv()->GetExtendedData();
  }
  QORVisColorf Background() {
    // The colour that the support reports follows the environment once the result has been asked
    // for, so this call has to come before the query. Alpha is not queried and keeps its default.
    Result();
    QORVisColorf color;
    support.GetBackgroundColor(color.RGBA(), color.RGBA() + 1, color.RGBA() + 2);
    return color;
  }
  double GroundHeight() {
    bool found = false;
    QORMathPoint origin;
    QORMathVector normal;
    letter.ComputeResultGroundProperties(found, origin, normal, radius);
    // NAN fails both EXPECT_EQ and EXPECT_NEAR, so a ground that was not found cannot pass for one
    // at some height.
    return found ? origin.z : NAN;
  }

  Stage stage;
  QORSupport& support = stage.GetSupport();
  l_QORSupport& letter = support.GetLetter();
  const Held<Ambiance> ambiance{Ambiance::Create("Mine")};
  const Held<QORVisPostEffects> effects{QORVisPostEffects::Create()};
  // Filled by GroundHeight() as a side result, so it belongs to the latest call.
  float radius = 0;
};

TEST_F(StackTest, ChangesOfAnAmbianceAndItsEffectsReachTheResult) {
  ShowAmbiance();
  EXPECT_TRUE(Result().Backgrounds().empty());
  ambiance->SetBackground(Ambiance::Background::Gradient());
  // Stops the test here if there is no background, because the next line reads number 0.
  ASSERT_EQ(Result().Backgrounds().size(), 1u);
  EXPECT_TRUE(Result().Background(0)->GetShaderData()->_parameters.IsParamAvailable("u_Matrix"));
  // The duller the ground, the more blur passes its mirror image takes: one at glossiness 0.5, up
  // to four at 0.05.
  for (const auto& [glossiness, passes] : {std::pair{0.5f, 1u}, {0.3f, 2u}, {0.15f, 3u}, {0.05f, 4u}}) {
    ambiance->SetGround(Ambiance::Ground::Transparent{0.5f, glossiness, 1});
    EXPECT_EQ(Result().Plane(0)._mirrorBlurNum, passes);
  }
  ambiance->SetSkyLight(Ambiance::SkyLight{{0, 0, -1}, 0, 2, true});
  EXPECT_EQ(Result().Light(0)->_intensity, 11);
  EXPECT_EQ(Result().GlobalLighting().GetProceduralIBLData()->_inputType, QORVisProceduralIBLData::Shot);

  effects->SetMotionBlur({2});
  effects->SetToneMapping(QORVisPostEffects::ToneMapping::Filmic());
  EXPECT_EQ(Result().Effects().GetMotionBlurCameraMotionData()->_strength, 2);
  // Filmic tone mapping brings a fixed exposure with it and switches the separate gamma correction
  // off.
  EXPECT_TRUE(Result().ColorProcessing().GetExposureFixData());
  EXPECT_FALSE(Result().ColorProcessing().GammaCorrection()._activation);
  effects->UnsetMotionBlur();
  EXPECT_FALSE(Result().Effects().GetMotionBlurType());
}

TEST_F(StackTest, SupportsOfOneEnvironmentDrawAtOnce) {
  ambiance->SetGround(Ambiance::Ground::Transparent{0.5f, 0.5f, 1});
  ShowAmbiance();
  Stage other;
  other.GetViewpoint().SetMain3DViewpoint(1);
  // Both supports get the very same object, so its state is shared by the two threads below. The
  // cast removes the const that the getter adds.
  other.GetSupport().SetInfiniteEnvironment(const_cast<Env*>(letter.GetCurrentInfEnv()));
  // Each round changes the red again, so a result left over from the round before shows as the
  // wrong colour.
  for (const float red : {1, 0, 1, 0}) {
    ambiance->SetBackground(Ambiance::Background::Color{{red, 0, 1, 1}});
    {
      // The ambiance is changed before the thread starts and not during the drawing. The jthread
      // joins at the closing brace, so both pictures are complete when the pixels are read.
      const std::jthread drawing([&] { other.Draw(); });
      stage.Draw();
    }
    for (const Stage* const each : {&stage, &other}) EXPECT_EQ(each->At(2, 2), red ? 0xFF00FFFF : 0x0000FFFF);
  }
}

TEST_F(StackTest, AnAmbianceThatIsTranslatedBackKeepsItsLightsAndGround) {
  ambiance->SetRotationAngles(0, 0, 90);
  // The two calls complement each other: the first gives the height, the second the kind of
  // ground, and both are found again in the ambiance that is translated back.
  ambiance->SetGround(Ambiance::Ground{-3});
  ambiance->SetGround(Ambiance::Ground::Transparent{0.5f, 0.75f, 1});
  Ambiance::Light light;
  light.SetDirection({1, 0, 0});
  light.value = 2;
  ambiance->AddLight(light);
  // The same light is added a second time, now fixed to the camera, so the rotation of the
  // ambiance must not turn it.
  light.axis = Ambiance::Light::eCamera;
  ambiance->AddLight(light);
  effects->SetBloom({0.5f, 0.25f});
  ShowAmbiance();

  const Held<Ambiance> back(QORVisAmbianceTranslator::Generate(support, true, true));
  ASSERT_EQ(back->GetNumLights(), 2u);
  for (const unsigned i : {0, 1}) {
    QORMathDirectionf direction;
    back->GetLight(i, light);
    light.GetDirection(direction);
    EXPECT_NEAR(light.value, 2, 1e-5);
    // A turn of 90 degrees about z takes (1, 0, 0) to (0, 1, 0), so light 0 is checked in y. Light
    // 1 keeps its x.
    EXPECT_NEAR(i ? direction.x : direction.y, 1, 1e-5);  // the one in the scene was turned
  }
  Ambiance::Ground::Transparent ground;
  QORMathVector translation;
  back->GetGround(ground);
  back->GetTranslation(translation);
  EXPECT_EQ(ground, (Ambiance::Ground::Transparent{0.5f, 0.75f, 1}));
  // The ground height of -3 returns as a translation, not as a height.
  EXPECT_EQ(translation.z, -3);
  EXPECT_TRUE(*Held<QORVisPostEffects>(QORVisAmbianceTranslator::GeneratePostEffects(support, true)) ==
              *effects);
}

TEST_F(StackTest, PresetsBecomeAmbiances) {
  // Without any environment the plain background of the support is what gets translated.
  EXPECT_EQ(Held<Ambiance>(QORVisAmbianceTranslator::Generate(support, true, true))->GetBackgroundType(),
            Ambiance::Background::eUniform);
  stage.Add(MakeBall(0, 0, 0, 1, 0xFF0000FF));
  support.SetInfiniteEnvironment("Road");
  const Held<Ambiance> road(QORVisAmbianceTranslator::Generate(support, false, true));
  Ambiance::Ground ground;
  QORMathVector center;
  road->GetGround(ground);
  road->GetTranslation(center);
  EXPECT_EQ(road->GetBackgroundGeometryType(), Ambiance::BackgroundGeometry::eSphere);
  EXPECT_EQ(road->GetEnvironmentLightType(), Ambiance::EnvironmentLight::eCubeMap);
  // The height counts from the centre of the ambiance, so only the sum of both can be compared
  // with the ground that the support finds.
  EXPECT_NEAR(center.z + ground.height, GroundHeight(), 1e-4);
  support.SetInfiniteEnvironment("LightBlue");
  EXPECT_EQ(
      Held<Ambiance>(QORVisAmbianceTranslator::Generate(support, false, true))->GetEnvironmentLightType(),
      Ambiance::EnvironmentLight::eLatLong);
}

TEST_F(StackTest, TheGroundFollowsTheLowestVertexUnlessItIsLocked) {
  // The square is turned upright and stands on an edge.
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(QORMathVector(1, 0, 0), {0, 0, 1}, {0, -1, 0}, {0, 0, 3}),
                                   MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  stage.Add(bag);
  support.SetInfiniteEnvironment("Shiny");
  // The matrix takes the y axis of the square to z and lifts it by 3, so its edge at y = -1 ends
  // up at 3 - 1 = 2.
  EXPECT_NEAR(GroundHeight(), 2, 1e-5);
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, -1)));
  EXPECT_NEAR(GroundHeight(), -1, 1e-5);
  support.LockInfiniteEnvGroundUpdate(1);
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, -2)));
  stage.Draw();
  // The lock holds the height even though the bag has moved and a frame was drawn in between.
  EXPECT_NEAR(GroundHeight(), -1, 1e-5);
  support.LockInfiniteEnvGroundUpdate(0);
  // Unlocking is enough: the move made under the lock is caught up with, without another edit.
  EXPECT_NEAR(GroundHeight(), -2, 1e-5);

  const QORVisIntrospectionData* const measured = letter.GetIntrospectionData();
  const Env* const result = letter.GetResultInfEnv();
  stage.Draw();
  // A frame without changes must not measure the scene again or build a new result, so even the
  // addresses stay the same.
  EXPECT_EQ(letter.GetIntrospectionData(), measured);
  EXPECT_EQ(letter.GetResultInfEnv(), result);
}

TEST_F(StackTest, TheGroundFollowsWhatTheViewModeShows) {
  stage.Add(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  const float point[] = {0, 0, -3};
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  // The marker at z = -3 is the lowest thing in the scene, but it is a free point, which the view
  // mode below hides. The square at 0 then decides.
  body->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(point, 1, CROSS, 1), nullptr);
  stage.Add(body);
  support.SetInfiniteEnvironment("Shiny");
  EXPECT_NEAR(GroundHeight(), -3, 1e-5);
  support.SetViewMode(QORViewWithoutPoints, 1);
  EXPECT_NEAR(GroundHeight(), 0, 1e-5);
  support.SetViewMode(QORViewWithoutPoints, 0);
  EXPECT_NEAR(GroundHeight(), -3, 1e-5);
}

TEST_F(StackTest, TheGroundStaysWhereItIsWhenTheCameraMoves) {
  // Puts an upright square, reaching one unit up and down, into the given bag at height z.
  // Counting its vertices would give 2 - 1 = 1 for the first bag, not the expected 2.
  const auto add = [this](QOR3DBagRep* bag, double z) {
    bag->AddChild(*MakeBag(QOR4x4Matrix(QORMathVector(1, 0, 0), {0, 0, 1}, {0, -1, 0}, {}),
                           MakeSquare(0, 0, 0, 1, 0xFF0000FF)));
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, static_cast<float>(z))));
    stage.Add(bag);
  };
  add(Vis3DFixedSizeNodeGroupRep::CreateRep(), 2);
  add(Vis3DBillboardRep::CreateRep(Vis3DBillboardType_Spherical), 3);
  support.SetInfiniteEnvironment("Shiny");
  EXPECT_NEAR(GroundHeight(), 2, 1e-5);  // what keeps its size on the screen counts by its place
  stage.GetViewpoint().SetAngle(stage.GetViewpoint().GetAngle() * 2);
  stage.GetViewpoint().Rotate({1, 0, 0}, {0, 0, 0});
  // Forces a new measurement. Without it the second check might just see the stored height and say
  // nothing about the camera.
  letter.ForceFlagToUpdate(QORSupportUpdateWatcher::Introspection);
  EXPECT_NEAR(GroundHeight(), 2, 1e-5);
}

TEST_F(StackTest, TheGroundOverloadPlacesBothKindsOfGround) {
  support.SetInfiniteEnvironment("Road");
  const Held<QORVisInfiniteEnvGroundOverload> overload(QORVisInfiniteEnvGroundOverload::Create(support));
  support.PushOverloadInfiniteEnvironment(overload.get());
  overload->SetMode(QORVisInfiniteEnvGroundOverload::Place);
  overload->SetOrigin({0, 0, 7});
  overload->SetRadius(50);
  // This call also fills radius, so it has to stay ahead of the check that follows.
  EXPECT_EQ(GroundHeight(), 7);
  EXPECT_FLOAT_EQ(radius, 50);

  // Now an ambiance brings its own ground, far below and inside a sphere. The overload still has
  // to win, with the same origin and radius.
  ambiance->SetGround(Ambiance::Ground{-60});
  ambiance->SetGround(Ambiance::Ground::Physical());
  ambiance->SetBackgroundGeometry(Ambiance::BackgroundGeometry{100, {}});
  ambiance->SetBackgroundGeometry(Ambiance::BackgroundGeometry::Sphere());
  ShowAmbiance();
  EXPECT_EQ(GroundHeight(), 7);
  EXPECT_EQ(radius, 50);
  overload->SetMode(QORVisInfiniteEnvGroundOverload::Remove);
  // NAN is unequal to itself, so this needs isnan and not a comparison.
  EXPECT_TRUE(std::isnan(GroundHeight()));
}

TEST_F(StackTest, TheMainOverloadActsByGroupsAndIsRemembered) {
  {
    // A support of its own, gone with its overload at the closing brace. What the second half
    // finds can therefore only come from the stored settings.
    const Held<QORSupport> other(new QORSupport(10, 10, nullptr));
    const Held<Main> main(other->GetLetter().GenerateMainOverload());
    main->SetBackgroundMode(Main::Background::Uniform);
    main->SetBackgroundColor({1, 0, 0, 0.5f}, {});
    main->SetLightSourcesMode(Main::LightSources::Replace);
    main->SetLightSourcesNumber(5);
    main->SetExposuredMode(Main::Exposure::Fixed);
    main->SetGlobalMode(Main::Global::Reorient);
    main->SetGlobalUpDirection(Main::Global::PlusX);
  }
  StartAgain();
  support.SetInfiniteEnvironment("Neon");
  const Held<Main> main(letter.GenerateMainOverload());
  // The remembered settings have no effect until their group is activated: these are the five
  // lights of the preset itself.
  EXPECT_EQ(Result().Lights().size(), 5u);
  main->Activate(Main::eEnvironment, true);
  // The overload replaces the lights of the preset. The ambiance further down has no lights and
  // gives the same two, so they come from the overload.
  EXPECT_EQ(Result().Lights().size(), 2u);
  EXPECT_EQ(Result().Plane(0)._normal, QORMathVectorf(1, 0, 0));
  EXPECT_NEAR(Background().Red(), 0.5, 0.01);
  // The exposure was stored as well, but it belongs to the camera group, which is activated just
  // below.
  EXPECT_FALSE(Result().ColorProcessing().GetExposureType());
  main->Activate(Main::eCamera, true);
  EXPECT_TRUE(Result().ColorProcessing().GetExposureType());

  ShowAmbiance();
  EXPECT_EQ(Result().Lights().size(), 2u);
  EXPECT_TRUE(Result().Backgrounds().empty());
  // The overload works on the result and leaves the ambiance that the user owns as it was.
  EXPECT_EQ(ambiance->GetNumLights(), 0u);
  main->Reset(Main::eEnvironment, &support);
  // After the reset the result shows the lights of the ambiance again, which has none.
  EXPECT_TRUE(Result().Lights().empty());
}

TEST_F(StackTest, AStyleColorsTheBackgroundUnlessAnEnvironmentIsPushed) {
  stage.Add(MakeBall(0, 0, 0, 1, 0xFF0000FF));
  support.SetBackgroundColor(1, 0, 0);
  stage.Draw();
  const auto first = stage.GetPixels();
  const Held<QORVisStyle> style(QORVisStyle::Create("Engraving"));
  letter.SetStyle(style.get());
  // The background set above has no green at all, so this value can only come from the style.
  EXPECT_FLOAT_EQ(Background().Green(), 0.299f);
  style->Activate(0, false);
  EXPECT_EQ(Result().Effects().CustomEffects().size(), 1u);
  support.PushInfiniteEnvironment("DarkMirror");
  // A pushed environment takes the place of the style, so the effect counted before is gone while
  // it is on top.
  EXPECT_TRUE(Result().Effects().CustomEffects().empty());
  // Set while another environment is pushed. It is the pop on the next line that has to bring it
  // into the result.
  support.SetInfiniteEnvironment("LightBlue");
  support.PopInfiniteEnvironment();
  EXPECT_EQ(Result().Plane(0)._color.Alpha(), 254);
  stage.Draw();
  letter.SetStyle("None");
  support.SetInfiniteEnvironment("None");
  stage.Draw();
  // Style and environment are both taken off before this, so nothing of either may be left in the
  // picture.
  EXPECT_EQ(stage.GetPixels(), first);
}

TEST_F(StackTest, AfterAnEnvironmentTheBackgroundIsTheUsersAgain) {
  const auto window = QORHandler<QORSupport>::Adopt(new QORSupport(100, 100, nullptr));
  const auto getRed = [&] {
    // The colour is brought up to date with the result, so the result is asked for first.
    window->GetLetter().GetResultInfEnv();
    float red, green, blue;
    window->GetBackgroundColor(&red, &green, &blue);
    return red;
  };
  window->SetInfiniteEnvironment("LightBlue");
  EXPECT_GT(getRed(), 0.25f);
  // 51 / 255 is 0.2. The limit of 0.25 tells this colour from the one of the environment, which
  // has to stay visible for now.
  QORSetBackgroundRGB(51u, 0u, 0u);
  EXPECT_GT(getRed(), 0.25f);
  window->SetInfiniteEnvironment("None");
  // The colour was set while the environment covered it and has to be kept until the environment
  // ends.
  EXPECT_EQ(getRed(), 0.2f);
}

TEST_F(StackTest, EveryChangeIsInTheNextResult) {
  const auto getResult = [this] {
    stage.Draw();
    return Describe(*letter.GetResultInfEnv()->GetExtendedData());
  };
  using Changes = std::vector<std::function<void()>>;
  // Applies the changes one after another without undoing them and expects each to alter the
  // described result. A failure prints the index in the list.
  const auto expectAll = [&](const Changes& changes) {
    std::string former = getResult();
    for (size_t i = 0; i < changes.size(); ++i) {
      changes[i]();
      // The exchange returns the old text and stores the new one. The second argument is bound by
      // reference and read in the comparison, so it is the new text in whatever order the
      // arguments are evaluated.
      EXPECT_NE(std::exchange(former, getResult()), former) << i;
    }
  };
  const Held<Main> main(letter.GenerateMainOverload());
  main->Activate(Main::eEnvironment, true);
  main->Activate(Main::eCamera, true);
  // As the changes pile up, a value comes after the mode it belongs to: origin and radius of the
  // ground follow Place and precede Remove. Put elsewhere, a value might leave the result
  // unchanged and fail the check.
  const Changes overloads = {[&] { main->SetGroundMode(Main::Ground::Place); },
                             [&] {
                               main->SetGroundOrigin({0, 0, 5});
                             },
                             [&] { main->SetGroundRadius(3); },
                             [&] { main->SetGroundMode(Main::Ground::Remove); },
                             [&] { main->SetLightSourcesMode(Main::LightSources::Add); },
                             [&] { main->SetLightSourcesNumber(1); },
                             [&] { main->SetLightSourcesIntensity(3); },
                             [&] {
                               main->SetLightSourceDirection(0, {1, 0, 0});
                             },
                             [&] { main->SetEnvLightingMode(Main::EnvLighting::BuiltInMap); },
                             [&] { main->SetEnvLightingMap(Main::EnvLighting::Neon4); },
                             [&] { main->SetEnvLightingMainAxis(Main::EnvLighting::ThirdAxis); },
                             [&] { main->SetEnvLightingIntensity(2); },
                             [&] { main->SetEnvLightingRotation(30); },
                             [&] { main->SetAOdMode(Main::AO::Set); },
                             [&] { main->SetAORadius(7); },
                             [&] { main->SetAOIntensity(0.5f); },
                             [&] { main->SetExposureEV(2), main->SetExposuredMode(Main::Exposure::Fixed); },
                             [&] { main->SetExposuredMode(Main::Exposure::Automatic); },
                             [&] { main->SetExposureEVC(1); },
                             [&] { main->SetExposureEVMin(-3); },
                             [&] { main->SetExposureEVMax(3); }};

  // Starts empty and gets its blocks one by one in the second list. The overloads are tried on it
  // first, and later on an environment made from an ambiance.
  const Held<Env> own(Env::Create());
  support.SetInfiniteEnvironment(own.get());
  const Held<QORVisEffectOverload> effect(QORVisEffectOverload::Create({}, 0));
  const Held<QORVisStyle> style(QORVisStyle::Create("Old"));
  expectAll(overloads);
  // Environment, effect and style are also changed after the support has received them, so the
  // result has to follow objects that it already holds.
  expectAll({[&] { main->SetBackgroundMode(Main::Background::Sky); },
             [&] {
               main->SetBackgroundColor({1, 0, 0, 1}, {0, 1, 0, 1});
             },
             [&] { main->SetGlobalMode(Main::Global::Reorient), main->SetGlobalRotation(20); },
             [&] { main->SetGlobalUpDirection(Main::Global::PlusY); },
             [&] { main->Activate(Main::eBackground, false); }, [&] { own->AddSky({}, {}); },
             [&] { own->AddLight({}); }, [&] { own->SetBloom(QORVisBloomBasicData()); },
             [&] { own->SetMedia(QORVisMediaSkyScatteringData()); },
             [&] { support.PushOverloadInfiniteEnvironment(effect.get()); },
             [&] { effect->ModifyParamValue("u_Size", 3.f); }, [&] { letter.SetStyle(style.get()); },
             [&] { style->ModifyEffectParamValue(0, "u_EdgeStrength", 3.f); },
             [&] { style->Activate(1, false); },
             [&] { support.PopOverloadInfiniteEnvironment(effect.get()); }});

  // Clears what the first run has left. Otherwise the second run would set values that are already
  // there, such as the ground origin, and see no difference.
  main->Reset(Main::eEnvironment, nullptr);
  main->Reset(Main::eCamera, nullptr);
  ambiance->SetGround(Ambiance::Ground::Transparent());
  ambiance->SetBackgroundGeometry(Ambiance::BackgroundGeometry::Sphere());
  // Gives the last change of the final list something to take away.
  effects->SetToneMapping(QORVisPostEffects::ToneMapping::Photographic());
  ShowAmbiance();
  expectAll(overloads);
  // The environment group would lie over what the ambiance is about to change. The camera group
  // stays active.
  main->Activate(Main::eEnvironment, false);
  Ambiance::Light light;
  Ambiance::EnvironmentLight map;
  map.type = Ambiance::EnvironmentLight::eCubeMap;
  // Order matters here too: a light is added before it is modified, and the lights are emptied
  // after that.
  expectAll({[&] { ambiance->SetBackground(Ambiance::Background::Color()); },
             [&] { ambiance->SetBackground(Ambiance::Background{0.5f}); },
             [&] { ambiance->SetBackground(Ambiance::Background::LatLong()); },
             [&] {
               ambiance->SetBackgroundGeometry(Ambiance::BackgroundGeometry{9, {1, 2, 3}});
             },
             [&] { ambiance->SetGround(Ambiance::Ground{-2}); },
             [&] { ambiance->SetGround(Ambiance::Ground::Physical()); },
             [&] {
               ambiance->SetTranslation({1, 2, 3});
             },
             [&] { ambiance->SetRotationAngles(10, 20, 30); }, [&] { ambiance->AddLight(light); },
             [&] { ambiance->ModifyLight(0, (light.value = 2, light)); }, [&] { ambiance->EmptyLights(); },
             [&] { ambiance->SetEnvironmentLight(map); },
             [&] {
               ambiance->SetSkyLight(Ambiance::SkyLight{{0, 0, -1}, 0, 1, true});
             },
             [&] {
               ambiance->SetAmbientOcclusion({2, 3, 4, true});
             },
             [&] { ambiance->SetReflections({false}); },
             [&] {
               effects->SetBloom({0.5f, 0.25f});
             },
             [&] { effects->SetDepthOfField({}); }, [&] { effects->SetColorGrading({}); },
             [&] { effects->UnsetToneMapping(); }});
}

TEST_F(StackTest, WhateverWasShownTheFirstPictureComesBack) {
  stage.Add(MakeBall(0, 0, 0, 1, 0xFF8040FF));
  support.SetBackgroundColor(0.2f, 0.4f, 0.6f);
  support.SetGlobalAmbientLight(0.1f, 0.2f, 0.3f);
  stage.Draw();
  const auto first = stage.GetPixels();
  ambiance->SetBackground(Ambiance::Background::Gradient());
  const Held<Env> own(Env::Create(ambiance.get(), effects.get()));
  const Held<QORVisInfiniteEnvGroundOverload> ground(QORVisInfiniteEnvGroundOverload::Create(support));
  const Held<QORVisEffectOverload> effect(QORVisEffectOverload::Create({}, 0));
  const char* const names[] = {"Neon", "Shiny", "Road", "None", "LightBlue", "OVL_studio_panel_1"};
  // The seed is fixed and the numbers are used through plain remainders, so a failing round can be
  // repeated. The standard leaves the results of its distributions to each library, but not those
  // of this engine.
  std::minstd_rand random(1);
  const auto change = [&](unsigned kind) {
    // Drawn for every kind, also for those that do not use a name.
    const char* const name = names[random() % std::size(names)];
    if (kind == 0) support.PushInfiniteEnvironment(name);
    if (kind == 1) support.PushInfiniteEnvironment(own.get());
    // Two kinds push an environment and two pop one, so the stack stays shallow, and a pop may
    // also find nothing pushed.
    if (kind == 2 || kind == 3) support.PopInfiniteEnvironment();
    if (kind == 4) support.SetInfiniteEnvironment(name);
    if (kind == 5) support.PushOverloadInfiniteEnvironment(ground.get());
    if (kind == 6) support.PushOverloadInfiniteEnvironment(effect.get());
    // Takes off either the ground overload by name or, with null, whichever one the support
    // chooses.
    if (kind == 7) support.PopOverloadInfiniteEnvironment(random() % 2 ? ground.get() : nullptr);
    if (kind == 8)
      letter.SetStyle(random() % 2 ? Held<QORVisStyle>(QORVisStyle::Create("Old")).get() : nullptr);
    if (kind == 9) Held<Main>(letter.GenerateMainOverload())->Activate(Main::eEnvironment, random() % 2);
    if (kind == 10) support.ActivateGridPlane(random() % 2, {0, 0, 1}, {1, 0, 0});
  };
  for (int round = 0; round < 8; ++round) {
    for (int i = 0; i < 12; ++i) {
      change(random() % 11);
      // About one change in three is drawn, so some changes meet a fresh result and others pile up
      // before the next frame.
      if (random() % 3 == 0) stage.Draw();
    }
    while (support.IsEnvironmentActivated("PushEnv")) support.PopInfiniteEnvironment();
    // A round makes 12 changes, and each pushes at most one overload, so 12 pops are enough.
    for (int i = 0; i < 12; ++i) support.PopOverloadInfiniteEnvironment(nullptr);
    letter.SetStyle("None");
    Held<Main>(letter.GenerateMainOverload())->Activate(Main::eEnvironment, false);
    support.ActivateGridPlane(0, {0, 0, 1}, {1, 0, 0});
    support.SetInfiniteEnvironment("None");
    stage.Draw();
    // Ends the test at the first round that differs, as the later rounds would start from a state
    // that is already wrong.
    ASSERT_EQ(stage.GetPixels(), first) << round;
    QORVisColorf ambient;
    support.GetGlobalAmbientLight(ambient.RGBA(), ambient.RGBA() + 1, ambient.RGBA() + 2);
    // Alpha is compared with itself and so drops out: the getter delivers three channels.
    EXPECT_EQ(ambient, QORVisColorf(0.1f, 0.2f, 0.3f, ambient.Alpha()));
    EXPECT_EQ(Background(), QORVisColorf(0.2f, 0.4f, 0.6f, Background().Alpha()));
  }
}

TEST_F(StackTest, AWeakMachineGetsAPlainerEnvironment) {
  // The switch is global to the process, so its value is kept here and put back at the end.
  const unsigned managed = QORVisBaseEnv::IsNewQualityMgtActive(), weakest = 0;
  QORVisBaseEnv::SetNewQualityMgtActive(0);
  QORSysPreferenceRepository::GetPreferenceRepository("GraphicsOptimizer_Parameters_OVL")
      ->WritePreference("XaEnvironment", &weakest);
  // The settings are read again after this, so it has to follow the written preference and come
  // before the environment is set.
  QORVisGraphicsOptimizerSettings::InvalidateSettings();
  support.SetInfiniteEnvironment("Shiny");
  // On the weakest level the preset gets a uniform background, a ground without mirror image, and
  // no shadow.
  EXPECT_TRUE(Result().Background(0)->GetUniformData());
  EXPECT_EQ(Result().Plane(0)._mirrorCoef, 0);
  EXPECT_FALSE(support.IsEnvironmentActivated("Shadow"));
  QORVisBaseEnv::SetNewQualityMgtActive(managed);
  // Drops the settings that were read for the weak machine, so they do not carry over to whatever
  // asks next.
  QORVisGraphicsOptimizerSettings::InvalidateSettings();
}

}  // namespace
