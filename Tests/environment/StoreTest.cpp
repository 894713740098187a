// Predefined environments and styles, and how they are stored.

#include <cmath>
#include <gtest/gtest.h>
#include <set>

#include "../settings/StoredSettings.h"
#include "Image/QORPixelImage.h"
#include "System/QORGetEntryPoint.h"
#include "System/QORRecord.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "ambiance/QORVisStreamer.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "environment/QORVisStyle.h"
#include "environment/QORVisStyleFactory.h"
#include "support/Held.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "textures/VisTextureFactory.h"

namespace {

using Env = QORVisInfiniteEnvironment;
using Factory = QORVisInfiniteEnvironmentFactory;

// The tests share one pattern: build an object or write raw keys, store it under a name, create it
// again from that name, and compare the two with operator==, by single values or by the text that
// Dump gives. Many tests also count the reports, so a value that cannot be stored has to be
// reported and not just vanish.
class StoreTest : public StoredSettings {
 protected:
  // A store of that version with the keys that `write` gives it.
  static Held<Env> ReadOld(unsigned version, void (*write)(QORVisStreamer&)) {
    {
      // The inner block matters: level and streamer are destroyed before Env::Create reads the
      // name. The level is declared after the streamer it was made from, so it ends first.
      QORVisStreamer streamer(QORVisStreamer::EnvironmentRepository);
      // Tests call this more than once under the same name. Removing it first keeps keys of an
      // earlier call from mixing with the new ones.
      streamer.RemoveName("Old");
      streamer.AddName("Old");
      const QORVisStreamer::Level level(streamer, "Old");
      // Version 0 stands for a store without the Version key, so nothing is written for it. The
      // keys that write adds are relative to the "Old" level.
      if (version) streamer.WriteUInt("Version", version);
      write(streamer);
    }
    return Held<Env>(Env::Create("Old"));
  }

  // The texts add up over a whole test, so an expected count covers everything done since its
  // start.
  ReportCapture reports;
};

// Compares objects through the C code they write for themselves. Equal dumps prove equality only
// for what DumpCCode puts out, which is why some tests check further values next to it.
template <class Object>
std::string Dump(const Object& object) {
  QORUnicodeString code;
  object.DumpCCode(code);
  return code.ConvertToChar();
}

// All presets, and ambiances with each kind of background, ground and light.
std::vector<Held<Env>> MakeAll() {
  using A = QORVisAmbiance;
  // The order is fixed: presets first, then the six ambiances. Callers use the index as the stored
  // name.
  std::vector<Held<Env>> all;
  // This is a local list because GetPredefinedList returns a reference, and more names are
  // appended below.
  QORListValQORString names = Factory::GetPredefinedList("All");
  for (const char* name :
       {"Neutral", "DefaultGrid", "DarkBlueForTKZ", "Heat", "OutdoorOVL", "WhiteExperience"})
    names.Append(name);
  for (const QORString& name : names) {
    // Create gives null for some names, such as "None", and those are left out. The count in the
    // first test shows when a preset goes missing this way.
    if (Held<Env> preset(Factory::Create(name)); preset) all.push_back(std::move(preset));
  }
  // A store has no size without a sphere, and no height without a ground.
  const auto add = [&all](auto background, const auto& ground, float size) {
    // The size differs for each ambiance, from 1 to 6, so values that get mixed up between two
    // stores show as a difference.
    const Held<A> ambiance(A::Create("Mine"));
    const Held<QORVisPostEffects> effects(QORVisPostEffects::Create());
    // Only background types with an image member compile this assignment; colors and gradients
    // skip it. The parameter is taken by value, so the caller's object stays as it was.
    if constexpr (requires { background.image; }) background.image = QORString("sky.dds");
    ambiance->SetBackground(background);
    ambiance->SetGround(ground);
    // Ground and background geometry are each set twice: first the kind, then the figures. With
    // size 3 the ground gets -3 and the sphere gets 3 with the center {1, 2, 3}.
    ambiance->SetGround(A::Ground{-size});
    ambiance->SetBackgroundGeometry(A::BackgroundGeometry::Sphere());
    ambiance->SetBackgroundGeometry(A::BackgroundGeometry{size, {1, 2, 3}});
    ambiance->SetTranslation({size, 0, 0});
    all.emplace_back(Env::Create(ambiance.get(), effects.get()));
    return ambiance.get();  // the environment has it
  };
  A::EnvironmentLight light;
  light.type = A::EnvironmentLight::eLatLong;
  light.image = QORString("light.hdr");
  light.value = 3;
  A::Light lamp;
  lamp.axis = A::Light::eCamera;
  lamp.SetDirection({1, 1, 0});
  const A::Ground::Transparent clear{0.5f, 0.25f, 0.75f};
  const A::Ground::Physical solid;
  // Each call changes one more property through the returned pointer, after the environment was
  // made from the ambiance. The six calls together cover each background kind once and alternate
  // the two grounds.
  add(A::Background::Color(), clear, 1)->SetSkyLight(A::SkyLight{{0, 0, -1}, 5, 2, true});
  add(A::Background::Gradient(), solid, 2)->SetEnvironmentLight(light);
  add(A::Background::GradientWithHorizon{.horizonHeight = 0.5f}, clear, 3)->SetReflections({false});
  add(A::Background::CubeMap(), solid, 4)->SetAmbientOcclusion({2, 3, 4, false});
  add(A::Background::LatLong(), clear, 5)->SetRotationAngles(10, 20, 30);
  add(A::Background::BackPlate{{}, A::Background::BackPlate::eFitHeight}, solid, 6)->AddLight(lamp);
  return all;
}

// Both processes derive the name from the index alone, so index 0 is "My.0" on either side.
QORString StoredName(size_t index) {
  return QORString("My." + std::to_string(index));
}

TEST_F(StoreTest, AnotherProcessReadsEveryPresetAndKindOfAmbiance) {
  const std::vector<Held<Env>> all = MakeAll();
  // It stops here if a preset was skipped, since the comparisons below would pass without it.
  ASSERT_EQ(all.size(), 89u + 6);
  for (size_t i = 0; i < all.size(); ++i) all[i]->SaveToSettings(StoredName(i));
  EXPECT_EQ(reports.Texts().size(), 0u);
  ExpectNoFailureWith("STORED_IN", user.Path().c_str(), [&] {
    // The root has to be set before the first read. The path comes through the STORED_IN variable,
    // while the expected values come from `all`.
    QORSetSettingRoot(std::getenv("STORED_IN"));
    EXPECT_EQ(Env::GetEnvNumberInSettings(), all.size());
    for (size_t i = 0; i < all.size(); ++i) {
      const Held<Env> read(Env::Create(StoredName(i)));
      SCOPED_TRACE(all[i]->GetID().CastToCharPtr());
      // An ambiance is compared as a whole, so the checks on lights and extended data below are
      // for the other environments only.
      if (const QORVisAmbiance* const ambiance = all[i]->GetAmbiance()) {
        ASSERT_TRUE(read->GetAmbiance());
        EXPECT_TRUE(*read->GetAmbiance() == *ambiance);
        continue;
      }
      // What a store lacks is the size of the correction.
      if (QORVisIBLData lighting; SUCCEEDED(all[i]->GetSkyLightingData(lighting))) {
        // The expected object is adjusted after it was saved, so that both dumps show the same
        // size.
        lighting._correctionShapeSize = {1, 1, 1};
        all[i]->SetSkyLighting(lighting);
      }
      QORVisLightEnvData light, other;
      // GetLightData fails for an index past the last light, which ends the loop. It runs over the
      // lights of the original, so it finds a missing light but not an additional one.
      for (unsigned j = 0; SUCCEEDED(all[i]->GetLightData(j, light)); ++j) {
        ASSERT_EQ(read->GetLightData(j, other), S_OK);
        EXPECT_TRUE(light == other);
      }
      const auto &data = *all[i]->GetExtendedData(), &stored = *read->GetExtendedData();
      EXPECT_TRUE(stored.Plane(0) == data.Plane(0));
      EXPECT_EQ(stored.GetOverloadBg(), data.GetOverloadBg());
      EXPECT_TRUE(stored.GetOverloadBgColor() == data.GetOverloadBgColor());
      EXPECT_EQ(stored.GetOverloadLights(), data.GetOverloadLights());
      EXPECT_EQ(stored.GlobalLighting().GetOverloadGlobalIllumination(),
                data.GlobalLighting().GetOverloadGlobalIllumination());
      EXPECT_EQ(Dump(*read), Dump(*all[i]));
    }
  });
}

TEST_F(StoreTest, ADriverWithGammaCorrectionGetsOtherValues) {
  const auto test = [this](int groundRed, float lighting, float contrast) {
    // Creates every preset in the current gamma state, to show that none of them causes a report
    // there.
    MakeAll();
    EXPECT_EQ(reports.Texts().size(), 0u);
    const Held<Env> outdoor(Factory::Create("Outdoor")), plaza(Factory::Create("OVL_exterior_plaza_3"));
    QORVisIBLData sky;
    QORVisSSAOData occlusion;
    plaza->GetSkyLightingData(sky);
    Held<Env>(Factory::Create("Shiny"))->GetAmbOcclusionData(occlusion);
    EXPECT_EQ(outdoor->GetExtendedData()->Plane(0)._color.Red(), groundRed);
    EXPECT_FLOAT_EQ(sky._diffuseScaleFactor, lighting);
    EXPECT_FLOAT_EQ(occlusion._contrast, contrast);
  };
  ExpectInOwnProcess([&] {
    // The entry point is registered for the whole process, so this half runs in its own and the
    // values without gamma correction can still be tested afterwards. The plus sign turns the
    // lambda into a function pointer, which the cast needs.
    QORRegisterEntryPoint("VisREBase", "Driver_IsGammaCorrectionAvailable",
                          reinterpret_cast<void*>(+[] { return true; }));
    test(237, 1.5f, 3);
    // Failures of the checks have to be passed on through the result.
    return !HasFailure();
  });
  test(125, 0.9f, 2.45f);
}

TEST_F(StoreTest, NamesAndModesChooseThePreset) {
  // Preset names are case-sensitive: "Shiny" exists and "shiny" does not. An empty name gives null
  // too.
  for (const char* name : {"Basic", "None", "studio", "shiny", "Shiny studio", ""})
    EXPECT_FALSE(Factory::Create(name)) << name;
  EXPECT_TRUE(Held<Env>(Factory::Create("OVL_unheard_of"))->GetSkyLightingType());
  // Looking up lists is less strict than creating: "none" is found in lower case, and "all" and ""
  // give the very same list object, as the addresses show.
  EXPECT_TRUE(Factory::IsAPredefinedAmbiance("none", "PELMORAOther"));
  EXPECT_FALSE(Factory::IsAPredefinedAmbiance("Neutral", "All"));
  EXPECT_EQ(&Factory::GetPredefinedList("all"), &Factory::GetPredefinedList(""));
  // "Default" is resolved when Create is called, and the result carries the ID of the chosen
  // preset. With "None" as the default there is nothing to create.
  Env::SetDefaultEnv("Icy");
  EXPECT_EQ(Held<Env>(Env::Create("Default"))->GetID(), "Icy");
  Env::SetDefaultEnv("None");
  EXPECT_FALSE(Env::Create("Default"));

  // This one must be made before the capture starts, because the same name gives another
  // environment while recording: four lights and no sky lighting in place of one light with sky
  // lighting.
  const Held<Env> normal(Factory::Create("Shiny"));
  QORRecord::StartCapture();
  const Held<Env> recorded(Factory::Create("Shiny"));
  for (const QORString& name : Factory::GetPredefinedList("All")) Held<Env>{Factory::Create(name)};
  QORRecord::Stop();
  EXPECT_EQ(normal->GetExtendedData()->Lights().size(), 1u);
  EXPECT_EQ(recorded->GetExtendedData()->Lights().size(), 4u);
  EXPECT_TRUE(normal->GetSkyLightingType() && !recorded->GetSkyLightingType());
  EXPECT_EQ(reports.Texts().size(), 0u);
}

TEST_F(StoreTest, BlocksThatNoPresetHasComeBackOrAreReported) {
  const Held<Env> env(Env::Create());
  QORVisVoxelAOData voxels;
  voxels._size = 2;
  QORVisDOFShaderData blur;
  // Only the second shader file is set, so the empty first slot must not end the reading.
  blur._shaderFile[1] = "second.fx";
  QORVisPlaneEnvData plane;
  plane._positionMode = QORVisPlaneEnvData::QORVisPositionAutomaticRadiusManualWithZBuffer;
  env->SetAmbOcclusion(voxels);
  env->SetAmbOcclusion(QORVisHQAOData());
  env->SetSkyLighting(QORVisProceduralIBLData());
  env->SetDOF(blur);
  env->SetPlane(plane);
  env->SetPlaneTexture(QORVisPlaneInvisibleEnvData());
  env->SetExposure(QORVisExposureAutomaticHistogramData());
  env->SetColorGrading(QORVisColorGradingSMHData());
  env->SetToneMapping(QORVisToneMappingReinhardData());
  env->AddEffect({});
  env->SetMotionBlurData(QORVisMotionBlurCameraMotionData());
  env->Add2DTexturedBackground({}, {});
  env->AddBasicBackground({});
  env->SaveToSettings("Rare");
  // One of these blocks cannot be stored, and it has to be reported exactly once.
  EXPECT_EQ(reports.Texts().size(), 1u);
  // The store lacks background 0, so it is taken out of the original before the dumps are
  // compared.
  env->RemoveBackground(0);
  EXPECT_EQ(Dump(*Held<Env>(Env::Create("Rare"))), Dump(*env));
}

TEST_F(StoreTest, AnAmbianceComesBackWithItsEffects) {
  const Held<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Mine"));
  const Held<QORVisPostEffects> effects(QORVisPostEffects::Create());
  QORVisAmbiance::Background::LatLong picture;
  picture.image = QORString("sky.hdr");
  QORVisAmbiance::Light light;
  light.SetDirection({0, 1, 0});
  ambiance->SetBackground(picture);
  ambiance->SetGround(QORVisAmbiance::Ground::Physical());
  ambiance->SetRotationAngles(10, 20, 30);
  ambiance->AddLight(light);
  effects->SetToneMapping(QORVisPostEffects::ToneMapping::Photographic());
  effects->SetMotionBlur({3});
  const Held<Env> env(Env::Create(ambiance.get(), effects.get()));
  // The shown name differs from the stored name "Kept", so the test can tell the two apart when
  // they are listed.
  env->SetInfoName("Shown");
  env->SaveToSettings("Kept");
  StartAgain();
  QORString name, info;
  Env::EInternalType type;
  // The environment is found by its index, and the name returned here is what the reading below
  // uses.
  ASSERT_EQ(Env::GetCustomEnvNameFromSettings(0, name, info, type), S_OK);
  EXPECT_EQ(info, "Shown");
  EXPECT_EQ(type, Env::Ambiance);
  const Held<Env> read(Env::Create(name));
  EXPECT_TRUE(*read->GetAmbiance() == *ambiance);
  EXPECT_TRUE(*read->GetPostEffects() == *effects);
}

TEST_F(StoreTest, Version0HasFewerLevelsAndMayHaveGaps) {
  const auto env = ReadOld(0, [](QORVisStreamer& s) {
    s.WriteDirection("Light0.Direction", {1, 0, 0});
    s.WriteFloat("Light0.Angle", 3);
    // Light1 is left out on purpose. Reading closes the gap, so the stored Light2 becomes Light(1)
    // and the count is 2.
    s.WriteDirection("Light2.Direction", {0, 1, 0});
    s.WriteUInt("Light2.ShadowActivation", 1);
    s.WriteUInt("Plane.Activation", 1);
    s.WriteFloat("Plane.Mirror.Coef", 0.5f);
    s.WriteFloat("Plane.Ground.RadiusRatio", 2);
    s.WriteUInt("Plane.SkyLineFading", 7);
    s.WriteUInt("Plane.Grid.Num", 9);
    s.WriteUInt("Plane.Texture.Type", 1);
  });
  const auto& data = *env->GetExtendedData();
  ASSERT_EQ(data.Lights().size(), 2u);
  EXPECT_EQ(data.Light(0)->GetSunData()->_angle, 3);
  EXPECT_TRUE(data.Light(1)->_shadowActivation);
  const QORVisPlaneEnvData& plane = data.Plane(0);
  // The older keys land in today's fields: Plane.Mirror.Coef gives _mirrorCoef 0.5 and
  // Plane.Grid.Num gives _gridNum 9.
  EXPECT_EQ(std::tuple(plane._mirrorCoef, plane._groundRadiusRatio, plane._skyLineFading, plane._gridNum),
            std::tuple(0.5f, 2.f, 7u, 9u));
  EXPECT_EQ(data.GetOverloadBg(), 0);
  EXPECT_EQ(reports.Texts().size(), 2u);
}

TEST_F(StoreTest, LaterVersionsAreConverted) {
  // The same keys are written for every version, so the differences checked below come from the
  // version number alone.
  const auto write = [](QORVisStreamer& s) {
    s.WriteDirection("Lights.Light0.Direction", {1, 0, 0});
    s.WriteUInt("Lights.Light0.Shadow.MapSize", 1);
    s.WriteUInt("SkyLighting.Type", 2);
    s.WriteUInt("SkyLighting.ProceduralIBLSpecularSize", 64);
    s.WriteInt("SkyLighting.ProceduralIBLType", 1);
    s.WriteUInt("Plane.Activation", 1);
    s.WriteUInt("Plane.Ground.Texture.Type", 8);
    const QORVisStreamer::Level background(s, "Backgrounds.Background0");
    s.WriteDirection("Direction", {1, 0, 0});
    s.WriteUInt("BackgroundType", 3);
    // Levels nest, so the shader file ends up under Backgrounds.Background0.ShaderSky. Both levels
    // close in reverse order when the lambda returns.
    const QORVisStreamer::Level shader(s, "ShaderSky");
    s.WriteString("ShaderFile", "Ambiance_Background_CylinderMap");
    QORVisParameters bag;
    bag.SetParamTexture("skyMap", QORString("sky.png"));
    s.WriteParameters(bag);
  };
  // The versions lie on both sides of each conversion. A map size of 1 is read as 3 in version 3
  // but stays 1 from 7 on; the cylinder shader and its skyMap parameter are replaced up to 7; the
  // procedural size 64 and type 1 are taken over up to 8.
  for (const unsigned version : {3, 7, 8, 9}) {
    SCOPED_TRACE(version);
    const auto env = ReadOld(version, write);
    const auto& data = *env->GetExtendedData();
    const QORVisShaderBackgroundEnvData& shader = *data.Background(0)->GetShaderData();
    const QORVisProceduralIBLData& lighting = *data.GlobalLighting().GetProceduralIBLData();
    EXPECT_EQ(data.Light(0)->_shadowMapSize, version == 3 ? 3u : 1u);
    EXPECT_EQ(shader._shaderFile == "Ambiance_Background_LatLong", version <= 7);
    EXPECT_EQ(shader._parameters.IsParamAvailable("s_SkyMap") != 0, version <= 7);
    EXPECT_EQ(lighting._specularSize == 64 && lighting._inputType == 1, version <= 8);
    EXPECT_EQ(data.Plane(0).GetShaderData()->_shaderFile, "Ambiance_Ground_Tessellation");
  }
}

TEST_F(StoreTest, ADamagedStoreGivesAUsableEnvironment) {
  const auto env = ReadOld(9, [](QORVisStreamer& s) {
    // ~0u is the largest unsigned value, 4294967295, so reading must not trust a count to size a
    // list or to run a loop, nor a type or mode to be in range.
    for (const char* count :
         {"Lights.Num", "Backgrounds.Num", "Effects.Num", "Exposure.Num", "Bloom.Type", "Plane.PositionMode"})
      s.WriteUInt(count, ~0u);
    s.WriteUInt("Exposure.Type", 2);
    s.WriteDirection("Lights.Light3.Direction", {1, 0, 0});
    // Light3 is the only light with keys, so it becomes Light(0). Its direction is kept, and the
    // intensity that is not a number gives way to 1.
    s.WriteFloat("Lights.Light3.Intensity", NAN);
    s.WriteUInt("Plane.Activation", 1);
    s.WriteString("Plane.Radius", "wide");
  });
  const auto& data = *env->GetExtendedData();
  ASSERT_EQ(data.Lights().size(), 1u);
  EXPECT_EQ(data.Light(0)->_intensity, 1);
  // Text in place of a number and a mode out of range leave the plane equal to a newly constructed
  // one.
  EXPECT_TRUE(data.Plane(0) == QORVisPlaneEnvExtendedData());
  EXPECT_TRUE(data.Effects().CustomEffects().empty());
}

TEST_F(StoreTest, AGroundWithoutSenseIsDrawnLikeOneWithoutThoseKeys) {
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.Add(MakeBall(0, 0, 0, 1, 0xFF8040FF));
  const auto draw = [&stage](void (*write)(QORVisStreamer&)) {
    // The Held temporary ends with this statement, before Draw runs.
    stage.GetSupport().SetInfiniteEnvironment(ReadOld(9, write).get());
    stage.Draw();
    return stage.GetPixels();
  };
  // Being static, it can be used in the lambdas below without a capture. A lambda with captures
  // would not convert to the function pointer that draw takes.
  static constexpr auto writeSound = [](QORVisStreamer& s) {
    s.WriteUInt("Plane.Activation", 1);
    s.WriteDirection("Lights.Light0.Direction", {0, 0, -1});
  };
  const auto sound = draw(writeSound);
  const auto damaged = draw([](QORVisStreamer& s) {
    writeSound(s);
    s.WriteDirection("Plane.Direction", {NAN, 0, 0});
    s.WriteFloat("Plane.RadiusRatio", INFINITY);
    s.WriteFloat("Plane.Ground.RadiusRatio", NAN);
    s.WriteUInt("Plane.Grid.SubGrid.Num", ~0u);
  });
  // The pixels must match exactly: each bad value has to count as if its key were absent.
  EXPECT_EQ(damaged, sound);
  draw([](QORVisStreamer& s) {
    writeSound(s);
    s.WriteDirection("Plane.Normal", {0, 0, 0});
    s.WriteUInt("Plane.Grid.MainGrid.Num", 1000000000);
  });
  // This reads the last drawing, with a zero normal and a billion grid lines. A set of three means
  // that the two pixels differ from each other and from 0x000000FF, so something was still drawn.
  const std::set<uint32_t> colors{0x000000FF, stage.At(5, 5), stage.At(100, 75)};
  EXPECT_EQ(colors.size(), 3u);
}

TEST_F(StoreTest, PicturesAreStoredByTheirFiles) {
  const QORHolder<QORPixelImage> image(new QORPixelImage(8, 4, RGB));
  const QORString path = user.Path("sky.png").c_str();
  image->WriteToFile("PNG", path);
  for (const bool isFile : {true, false}) {
    // Both textures show the same picture, but only the one loaded from a file has a path that can
    // be stored.
    const IVisTexturePtr texture =
        isFile ? VisTextureFactory::CreateTextureFromFile(path.CastToCharPtr(), false, true)
               : VisTextureFactory::CreateTexture(image.get(), false, true);
    const Held<Env> env(Env::Create());
    QORVisIBLData lighting;
    lighting.SetSpecularMap(texture);
    env->SetSkyLighting(lighting);
    env->SaveToSettings("Lit");
    // The call overwrites lighting, so the next check sees what came from the store.
    EXPECT_EQ(Held<Env>(Env::Create("Lit"))->GetSkyLightingData(lighting), S_OK);
    EXPECT_EQ(lighting._specularMap, isFile ? path : "");

    const Held<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Mine"));
    QORVisAmbiance::Background::LatLong sky;
    sky.image = texture;
    ambiance->SetBackground(sky);
    Held<Env>(Env::Create(ambiance.get(), nullptr))->SaveToSettings("Sky");
    const Held<Env> read(Env::Create("Sky"));
    read->GetAmbiance()->GetBackground(sky);
    EXPECT_EQ(sky.image.GetPath(), isFile ? path : "");
    // Reports add up over both passes: none after the file, then two once the texture without a
    // file was saved in the lighting and in the ambiance.
    EXPECT_EQ(reports.Texts().size(), isFile ? 0u : 2u);
  }
}

// What a style makes of a red one.
QORVisColor ChangeBackground(QORVisStyle& style) {
  // The style is applied to fresh data, and each color modifier then works on the result of the
  // one before. This compares what a style does, beyond what its dump says.
  const Held<QORVisInfiniteEnvironmentExtendedData> data(QORVisInfiniteEnvironmentExtendedData::Create());
  style.ApplicateOverload(*data);
  QORVisColor color(255, 0, 0, 255);
  for (unsigned i = 0; i < data->BgColorModifierNum(); ++i) data->BgColorModifier(i)->Apply(color);
  return color;
}

TEST_F(StoreTest, EveryStyleComesBack) {
  QORListValQORString ids = QORVisStyleFactory::GetPredefinedList("All");
  ids.RemoveValue("None");
  ids.Append("Parchment");
  ids.Append("ColorBoost");
  for (const QORString& id : ids) {
    const Held<QORVisStyle> style(QORVisStyle::Create(id));
    // The swap moves the style away from its preset, so equal results show that the order of
    // effects was stored too. Index 9 is out of range and has to fail.
    EXPECT_EQ(style->SwapEffects(0, 1), S_OK);
    EXPECT_EQ(style->SwapEffects(0, 9), E_FAIL);
    // Each pass saves under the same name, so anything left from the previous style would show up
    // in the dump.
    style->SaveToSettings("Mine");
    StartAgain();
    const Held<QORVisStyle> read(QORVisStyle::Create("Mine"));
    EXPECT_EQ(Dump(*read), Dump(*style));
    EXPECT_EQ(ChangeBackground(*read), ChangeBackground(*style));
  }
  QORVisStyle::DeleteInSettings("Mine");
  QORVisEffectData effect;
  // After the deletion Create still returns a style, but one without a first effect.
  EXPECT_EQ(Held<QORVisStyle>(QORVisStyle::Create("Mine"))->GetEffectData(0, effect), E_FAIL);
  EXPECT_EQ(reports.Texts().size(), 0u);
}

}  // namespace
