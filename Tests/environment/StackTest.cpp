// Ambiances, overloads and styles on a support, its ground, and the way back to an ambiance.

#include <cmath>
#include <gtest/gtest.h>

#include "../settings/StoredSettings.h"
#include "System/QORSysPreferenceRepository.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisGraphicsOptimizerSettings.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "base/QORVisBaseEnv.h"
#include "environment/QORVisAmbianceTranslator.h"
#include "environment/QORVisInfiniteEnvMainOverload.h"
#include "environment/QORVisStyle.h"
#include "reps/QOR3DBagRep.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"

namespace {

using Env = QORVisInfiniteEnvironment;
using Ambiance = QORVisAmbiance;
using Main = QORVisInfiniteEnvMainOverload;

class StackTest : public StoredSettings {
 protected:
  StackTest() { stage.GetViewpoint().SetMain3DViewpoint(1); }

  void ShowAmbiance() {
    support.SetInfiniteEnvironment(Held<Env>(Env::Create(ambiance.get(), effects.get())).get());
  }
  const QORVisInfiniteEnvironmentExtendedData& Result() {
    return *letter.GetResultInfEnv()->GetExtendedData();
  }
  QORVisColorf Background() {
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
    return found ? origin.z : NAN;
  }

  Stage stage;
  QORSupport& support = stage.GetSupport();
  l_QORSupport& letter = support.GetLetter();
  const Held<Ambiance> ambiance{Ambiance::Create("Mine")};
  const Held<QORVisPostEffects> effects{QORVisPostEffects::Create()};
  float radius = 0;
};

TEST_F(StackTest, ChangesOfAnAmbianceAndItsEffectsReachTheResult) {
  ShowAmbiance();
  EXPECT_TRUE(Result().Backgrounds().empty());
  ambiance->SetBackground(Ambiance::Background::Gradient());
  ASSERT_EQ(Result().Backgrounds().size(), 1u);
  EXPECT_TRUE(Result().Background(0)->GetShaderData()->_parameters.IsParamAvailable("u_Matrix"));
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
  EXPECT_TRUE(Result().ColorProcessing().GetExposureFixData());
  EXPECT_FALSE(Result().ColorProcessing().GammaCorrection()._activation);
  effects->UnsetMotionBlur();
  EXPECT_FALSE(Result().Effects().GetMotionBlurType());
}

TEST_F(StackTest, AnAmbianceThatIsTranslatedBackKeepsItsLightsAndGround) {
  ambiance->SetRotationAngles(0, 0, 90);
  ambiance->SetGround(Ambiance::Ground{-3});
  ambiance->SetGround(Ambiance::Ground::Transparent{0.5f, 0.75f, 1});
  Ambiance::Light light;
  light.SetDirection({1, 0, 0});
  light.value = 2;
  ambiance->AddLight(light);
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
    EXPECT_NEAR(i ? direction.x : direction.y, 1, 1e-5);  // the one in the scene was turned
  }
  Ambiance::Ground::Transparent ground;
  QORMathVector translation;
  back->GetGround(ground);
  back->GetTranslation(translation);
  EXPECT_EQ(ground, (Ambiance::Ground::Transparent{0.5f, 0.75f, 1}));
  EXPECT_EQ(translation.z, -3);
  EXPECT_TRUE(*Held<QORVisPostEffects>(QORVisAmbianceTranslator::GeneratePostEffects(support, true)) ==
              *effects);
}

TEST_F(StackTest, PresetsBecomeAmbiances) {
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
  EXPECT_NEAR(GroundHeight(), 2, 1e-5);
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, -1)));
  EXPECT_NEAR(GroundHeight(), -1, 1e-5);
  support.LockInfiniteEnvGroundUpdate(1);
  bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0, -2)));
  stage.Draw();
  EXPECT_NEAR(GroundHeight(), -1, 1e-5);
  support.LockInfiniteEnvGroundUpdate(0);
  EXPECT_NEAR(GroundHeight(), -2, 1e-5);

  const QORVisIntrospectionData* const measured = letter.GetIntrospectionData();
  const Env* const result = letter.GetResultInfEnv();
  stage.Draw();
  EXPECT_EQ(letter.GetIntrospectionData(), measured);
  EXPECT_EQ(letter.GetResultInfEnv(), result);
}

TEST_F(StackTest, TheGroundOverloadPlacesBothKindsOfGround) {
  support.SetInfiniteEnvironment("Road");
  const Held<QORVisInfiniteEnvGroundOverload> overload(QORVisInfiniteEnvGroundOverload::Create(support));
  support.PushOverloadInfiniteEnvironment(overload.get());
  overload->SetMode(QORVisInfiniteEnvGroundOverload::Place);
  overload->SetOrigin({0, 0, 7});
  overload->SetRadius(50);
  EXPECT_EQ(GroundHeight(), 7);
  EXPECT_FLOAT_EQ(radius, 50);

  ambiance->SetGround(Ambiance::Ground{-60});
  ambiance->SetGround(Ambiance::Ground::Physical());
  ambiance->SetBackgroundGeometry(Ambiance::BackgroundGeometry{100, {}});
  ambiance->SetBackgroundGeometry(Ambiance::BackgroundGeometry::Sphere());
  ShowAmbiance();
  EXPECT_EQ(GroundHeight(), 7);
  EXPECT_EQ(radius, 50);
  overload->SetMode(QORVisInfiniteEnvGroundOverload::Remove);
  EXPECT_TRUE(std::isnan(GroundHeight()));
}

TEST_F(StackTest, TheMainOverloadActsByGroupsAndIsRemembered) {
  {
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
  EXPECT_EQ(Result().Lights().size(), 5u);
  main->Activate(Main::eEnvironment, true);
  EXPECT_EQ(Result().Lights().size(), 2u);
  EXPECT_EQ(Result().Plane(0)._normal, QORMathVectorf(1, 0, 0));
  EXPECT_NEAR(Background().Red(), 0.5, 0.01);
  EXPECT_FALSE(Result().ColorProcessing().GetExposureType());
  main->Activate(Main::eCamera, true);
  EXPECT_TRUE(Result().ColorProcessing().GetExposureType());

  ShowAmbiance();
  EXPECT_EQ(Result().Lights().size(), 2u);
  EXPECT_TRUE(Result().Backgrounds().empty());
  EXPECT_EQ(ambiance->GetNumLights(), 0u);
  main->Reset(Main::eEnvironment, &support);
  EXPECT_TRUE(Result().Lights().empty());
}

TEST_F(StackTest, AStyleColorsTheBackgroundUnlessAnEnvironmentIsPushed) {
  stage.Add(MakeBall(0, 0, 0, 1, 0xFF0000FF));
  support.SetBackgroundColor(1, 0, 0);
  stage.Draw();
  const auto first = stage.GetPixels();
  const Held<QORVisStyle> style(QORVisStyle::Create("Engraving"));
  letter.SetStyle(style.get());
  EXPECT_FLOAT_EQ(Background().Green(), 0.299f);
  style->Activate(0, false);
  EXPECT_EQ(Result().Effects().CustomEffects().size(), 1u);
  support.PushInfiniteEnvironment("DarkMirror");
  EXPECT_TRUE(Result().Effects().CustomEffects().empty());
  support.SetInfiniteEnvironment("LightBlue");
  support.PopInfiniteEnvironment();
  EXPECT_EQ(Result().Plane(0)._color.Alpha(), 254);
  stage.Draw();
  letter.SetStyle("None");
  support.SetInfiniteEnvironment("None");
  stage.Draw();
  EXPECT_EQ(stage.GetPixels(), first);
}

TEST_F(StackTest, AWeakMachineGetsAPlainerEnvironment) {
  const unsigned managed = QORVisBaseEnv::IsNewQualityMgtActive(), weakest = 0;
  QORVisBaseEnv::SetNewQualityMgtActive(0);
  QORSysPreferenceRepository::GetPreferenceRepository("GraphicsOptimizer_Parameters_OVL")
      ->WritePreference("XaEnvironment", &weakest);
  QORVisGraphicsOptimizerSettings::InvalidateSettings();
  support.SetInfiniteEnvironment("Shiny");
  EXPECT_TRUE(Result().Background(0)->GetUniformData());
  EXPECT_EQ(Result().Plane(0)._mirrorCoef, 0);
  EXPECT_FALSE(support.IsEnvironmentActivated("Shadow"));
  QORVisBaseEnv::SetNewQualityMgtActive(managed);
  QORVisGraphicsOptimizerSettings::InvalidateSettings();
}

}  // namespace
