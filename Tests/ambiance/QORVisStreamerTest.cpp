// Preferences and source text: the streamer, post effects, the bags of an ambiance, the graphics optimizer.

#include <cmath>
#include <gtest/gtest.h>

#include "../settings/StoredSettings.h"
#include "System/QORSysPreferenceRepository.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisAttributeNames.h"
#include "ambiance/QORVisEffectData.h"
#include "ambiance/QORVisGraphicsOptimizerSettings.h"
#include "ambiance/QORVisPostEffects.h"
#include "ambiance/QORVisStreamer.h"
#include "base/QORVisBaseEnv.h"
#include "support/Held.h"

namespace {

using Level = QORVisStreamer::Level;
using Streamer = StoredSettings;
using Effects = QORVisPostEffects;

TEST_F(Streamer, EveryKindOfParameterComesBack) {
  QORVisEffectData effect;
  effect._shaderFile = "a.fx";
  effect._position = QORVisAfterAll;
  QORVisParameters& bag = effect._parameters;
  bag.SetParamValue("value", 7.5f);
  bag.SetParamColorRGBA("rgba", {0.1f, 0.2f, 0.3f, 0.4f});
  bag.SetParamColorRGB("rgb", {0.1f, 0.2f, 0.3f, 1});
  bag.SetParamTexture("texture", QORString("t.png"));
  bag.SetParamState("state", -3);
  bag.SetParamBool("bool", true);
  bag.SetParamString("string", "text");
  bag.SetParamShaderOption("option", true, 4);
  bag.SetParamUVTransfo("uv", {1, 2}, {3, 4}, 5);
  bag.SetParamDirection("direction", {0, 1, 0});
  bag.SetParamVector("vector", QORMathVectorf(1, 2, 3));
  bag.SetParamPosition("position", {0.1, 0.2, 0.3});
  bag.SetParamVector2D("vector2", {4, 5});
  bag.SetParamPosition2D("position2", {0.6, 0.7});
  bag.SetParamMatrix("matrix", QOR4x4Matrix(QORMathVectorf(1, 2, 3)));
  // Writer and reader are separate streamers with StartAgain between them, so the reader can't
  // lean on anything the writer holds.
  QORVisStreamer("Test").WriteEffectData("Object", effect);
  StartAgain();
  QORVisEffectData read;
  QORVisStreamer("Test").ReadEffectData("Object", read);
  EXPECT_TRUE(read == effect);
  // Equality of effect data passes over some members, such as _technique, so the position is
  // checked on its own.
  EXPECT_EQ(read._position, QORVisAfterAll);
}

TEST_F(Streamer, RemovingANameSparesThoseThatStartLikeIt) {
  QORVisStreamer streamer("Test");
  // The second A must not be listed again, which leaves three names.
  for (const char* name : {"A", "A.B", "A", "C"}) {
    streamer.AddName(name);
    // While the level lives, keys are written beneath its name, such as A.x; its end returns the
    // streamer to the level above.
    const Level level(streamer, name);
    streamer.WriteInt("x", 1);
  }
  EXPECT_EQ(streamer.ReadTotal(), 3u);
  // The keys of A start with "A.", but so does "A.B.x", which belongs to another name and has to
  // survive.
  EXPECT_EQ(streamer.RemoveName("A"), S_OK);
  EXPECT_EQ(streamer.SwapNames(0, 1), S_OK);
  // Only two names are left after the removal, so index 2 is out of range.
  EXPECT_EQ(streamer.SwapNames(0, 2), E_FAIL);
  QORString name;
  streamer.ReadName(1, name);
  EXPECT_EQ(name, "A.B");
  for (const auto& [object, kept] : {std::pair{"A", 0}, {"A.B", 1}}) {
    const Level level(streamer, object);
    int x = 0;
    EXPECT_EQ(streamer.ReadInt("x", x), kept);
  }
}

TEST_F(Streamer, ListsKeepWhatOtherApplicationsAdd) {
  // Each call uses a streamer of its own, as a separate application would.
  const auto add = [](const char* name) {
    QORVisStreamer streamer("Test");
    streamer.AddName(name);
    const Level level(streamer, name);
    streamer.WriteInt("x", 1);
  };
  // Lists only names whose x can be read, so a name that has lost its content shows up as missing.
  const auto getNames = [] {
    QORVisStreamer streamer("Test");
    std::vector<std::string> names;
    QORString name;
    for (unsigned i = 0; SUCCEEDED(streamer.ReadName(i, name)); ++i) {
      const Level level(streamer, name);
      int x = 0;
      if (streamer.ReadInt("x", x)) names.push_back(name.CastToCharPtr());
    }
    return names;
  };
  add("First");
  // Plays another application that writes to the file behind the back of this process: it raises
  // the total from 1 to 2 and appends Name1 with its content. Each line holds key, type, count and
  // value, separated by tabs.
  std::string file = user.Read("Test.pref");
  const std::string total = "Total\tunsigned int\t1\t";
  ASSERT_NE(file.find(total + '1'), file.npos);
  file.replace(file.find(total + '1'), total.size() + 1, total + '2');
  user.Write("Test.pref", file + "Name1\tQORString\t1\tSecond\nSecond.x\tint\t1\t1\n");
  // The new name has to be merged with what the file holds now. Going by the total known in
  // memory, it would become Name1 and displace Second.
  add("Third");
  EXPECT_EQ(getNames(), (std::vector<std::string>{"First", "Second", "Third"}));
  // Reading once more after a restart shows that the merged list reached the file, not just
  // memory.
  StartAgain();
  EXPECT_EQ(getNames(), (std::vector<std::string>{"First", "Second", "Third"}));
}

TEST_F(Streamer, NamesWithDotsAreFoundInOlderStores) {
  auto& repository = *QORSysPreferenceRepository::GetPreferenceRepository("Test");
  // These keys go straight to the repository, with the names as they are and no list of names
  // beside them.
  for (const char* key : {"Studio.x", "Studio 1.5.x", "Studio.5.x"}) {
    const int value = 1;
    repository.WritePreference(key, &value);
  }
  const auto has = [](const char* name) {
    QORVisStreamer streamer("Test");
    const Level level(streamer, name);
    int x = 0;
    return streamer.ReadInt("x", x) && x == 1;
  };
  for (const char* name : {"Studio", "Studio 1.5", "Studio.5"}) {
    QORVisStreamer("Test").AddName(name);
    EXPECT_TRUE(has(name)) << name;
  }
  // "Studio.5.x" also starts with "Studio." and must stay.
  QORVisStreamer("Test").RemoveName("Studio");
  EXPECT_TRUE(!has("Studio") && has("Studio.5"));
  QORVisStreamer("Test").RemoveName("Studio 1.5");
  EXPECT_FALSE(has("Studio 1.5"));
}

TEST_F(Streamer, DamagedValuesCountAsAbsent) {
  QORVisStreamer streamer("Test");
  // A total this large would wrap to 0 when a name is added, or make a search run through four
  // billion entries, so it has to count as no total at all.
  streamer.WriteUInt("Total", ~0u);
  streamer.AddName("New");
  EXPECT_EQ(streamer.FindName("New"), S_OK);
  const Level level(streamer, "New");
  streamer.WriteFloat("nan", NAN);
  // Types are stored with the values: an integer isn't read as a float, and a failed read leaves
  // the variable of the caller untouched.
  streamer.WriteInt("integer", 1);
  streamer.WriteUInt("Num", ~0u);
  streamer.WriteUInt("Effects.Num", ~0u);
  // The count of effects is unusable too, yet the one effect present is found, although indices 0
  // and 1 before it are empty.
  streamer.WriteString("Effects.Effect2.Name", "late.fx");
  float value = 2;
  EXPECT_FALSE(streamer.ReadFloat("nan", value) || streamer.ReadFloat("integer", value));
  EXPECT_EQ(value, 2);
  QORVisParameters bag;
  streamer.ReadParameters(bag);
  EXPECT_EQ(bag.GetParamNumber(), 0u);
  EXPECT_EQ(streamer.ReadEffects().size(), 1u);
}

TEST(Dump, LevelsAreVariablesAndCalls) {
  QORVisStreamer streamer;
  // From here on writing produces source text instead of preferences.
  streamer.BeginDump("Thing");
  {
    // The level with the empty name stands for obj itself; those with a type each declare a
    // variable, data0 and then data1. The enclosing braces matter, because a level writes its
    // closing part when it ends, and that has to happen before TakeCode.
    const Level object(streamer, ""), outer(streamer, "x", "Outer");
    streamer.WriteFloat("a", 0.5f, "_a");
    streamer.WriteFloat("b", 1, "_b");
    // Without a member name the value has no counterpart in the source, so it doesn't appear in
    // the text.
    streamer.WriteFloat("hidden", 1);
    Level inner(streamer, "y", "Inner");
    streamer.WriteString("s", "a\\\"b", "_s");
    // When inner ends, its last 2 variables become the arguments of a call on the object:
    // obj->Add(data0, data1).
    inner.EndWith("Add", 2);
  }
  // The backslash and the quote in the string are each escaped once more, so that the generated
  // literal yields the original text.
  EXPECT_STREQ(streamer.TakeCode("").ConvertToChar(),
               "Thing* obj = Thing::Create();\n\nOuter data0;\ndata0._a=0.5f;\ndata0._b=1;\n"
               "\nInner data1;\ndata1._s=\"a\\\\\\\"b\";\n\nobj->Add(data0, data1);\n");
}

TEST(PostEffects, ABagOfAnotherVariantStartsFromItsDefaults) {
  const Held<Effects> effects(Effects::Create());
  Effects::ToneMapping::Photographic photographic;
  EXPECT_FALSE(effects->GetToneMapping(photographic));
  photographic.exposure = 3;
  effects->SetToneMapping(photographic);
  QORVisParameters bag;
  // The bag names another variant than the one set. Its W is applied to a fresh Filmic, and
  // nothing of the photographic settings may carry over.
  bag.SetParamState("Type", Effects::ToneMapping::eFilmic);
  bag.SetParamValue("W", 5);
  effects->Set(Effects::eToneMapping, bag);
  Effects::ToneMapping::Filmic filmic, expected;
  expected.w = 5;
  EXPECT_TRUE(effects->GetToneMapping(filmic));
  EXPECT_EQ(filmic, expected);
  EXPECT_FALSE(effects->Get(Effects::EObjectType{6}, bag));

  effects->SetMotionBlur({2});
  // The bag is filled before Unset, so that it alone can bring the effect back to the state kept
  // in the clone.
  effects->Get(Effects::eMotionBlur, bag);
  const Held<Effects> before(effects->Clone());
  effects->Unset(Effects::eMotionBlur);
  EXPECT_EQ(effects->GetMotionBlurType(), Effects::MotionBlur::eNone);
  effects->Set(Effects::eMotionBlur, bag);
  EXPECT_TRUE(*effects == *before);

  QORVisParameters table;
  table.SetParamState("Type", Effects::ColorGrading::eLUT);
  table.SetParamTexture("LookupTable", QORString("table.png"));
  effects->Set(Effects::eColorGrading, table);
  effects->Get(Effects::eColorGrading, bag);
  QORString file;
  bag.GetParamTexture("LookupTable", file);
  EXPECT_EQ(file, "table.png");
}

TEST(AmbianceBags, CarryEveryMemberAndResetWhatTheyLack) {
  using Ambiance = QORVisAmbiance;
  const Held<Ambiance> source(Ambiance::Create("a")), copy(Ambiance::Create("b"));
  source->SetRotationAngles(10, 20, 30);
  source->SetTranslation({1, 2, 3});
  Ambiance::Background::BackPlate plate;
  plate.image = QORString("plate.png");
  plate.sizeScaling = Ambiance::Background::BackPlate::eFitHeight;
  source->SetBackground(plate);
  source->SetBackgroundGeometry(Ambiance::BackgroundGeometry{5, {0, 0, 1}});
  source->SetBackgroundGeometry(Ambiance::BackgroundGeometry::Sphere());
  source->SetGround(Ambiance::Ground::Transparent{0.5f, 0.25f, 0.75f});
  source->SetSkyLight(Ambiance::SkyLight{{0, 1, 0}, 2, 3, true});
  source->SetAmbientOcclusion(Ambiance::RenderSettings::AmbientOcclusion{2, 3, 1, false});
  Ambiance::Light light;
  light.SetDirection({1, 0, 0});
  light.axis = Ambiance::Light::eCamera;
  source->AddLight(light);
  // Set with index 0 changes an existing light and needs one to be there.
  copy->AddLight({});
  // Runs through the enumerators by number, which relies on them being consecutive; index 0
  // matters only to the kinds that form a list.
  for (int type = Ambiance::eTransformation; type <= Ambiance::eSkyLight; ++type) {
    QORVisParameters bag;
    source->Get(Ambiance::EObjectType{type}, 0, bag);
    copy->Set(Ambiance::EObjectType{type}, 0, bag);
  }
  EXPECT_TRUE(*copy == *source);

  // An empty bag resets what it lacks: the axis falls from eCamera back to eGlobal.
  copy->ModifyLight(0, QORVisParameters());
  copy->GetLight(0, light);
  EXPECT_EQ(light.axis, Ambiance::Light::eGlobal);

  QORVisParameters bag, back;
  bag.SetParamState("Type", Ambiance::EnvironmentLight::eLatLong);
  bag.SetParamValue("RotationY", 40);
  copy->SetEnvironmentLight(bag);
  copy->GetEnvironmentLight(back);
  float angle = 0;
  back.GetParamValue("RotationY", angle);
  EXPECT_NEAR(angle, 40, 1e-3);
}

TEST_F(Streamer, TheGraphicsOptimizerReadsItsPreferencesOnce) {
  using Optimizer = QORVisGraphicsOptimizerSettings;
  // The setting is global, so the old value is kept here and put back at the end for the tests
  // that follow.
  const unsigned managed = QORVisBaseEnv::IsNewQualityMgtActive();
  QORVisBaseEnv::SetNewQualityMgtActive(0);
  auto* const preferences =
      QORSysPreferenceRepository::GetPreferenceRepository("GraphicsOptimizer_Parameters_OVL");
  const struct {
    unsigned stored, fallbacks;
    int quality, most;
  } cases[] = {{1, 6, 1, 2}, {4, 0, 1, 1}, {7, 0, 1, 0}, {9, 0, 2, 2}};
  // Stored 1, 4 and 7 all give quality 1, but a maximum of 2, 1 and 0. Only 1 leads to fallbacks.
  for (const auto& c : cases) {
    preferences->WritePreference("XaSSAO", &c.stored);
    preferences->WritePreference("XaEnvironment", &c.stored);
    // Drops the values read for the previous case; without it each case would see those of the
    // first.
    Optimizer::InvalidateSettings();
    QORVisSSAOQuality quality, most;
    unsigned fallbacks;
    Optimizer::GetSSAOQuality(quality);
    // The first getter has read all settings at once. The maximum must still come from them,
    // although the preference is gone by now.
    preferences->DelPreference("XaSSAO");
    Optimizer::GetSSAOQualityMax(most);
    Optimizer::GetEnvironmentFallbacks(fallbacks);
    EXPECT_EQ(std::tuple(int{quality}, int{most}, fallbacks), std::tuple(c.quality, c.most, c.fallbacks));
  }
  QORVisBaseEnv::SetNewQualityMgtActive(managed);
  // Keeps the values of the last case from reaching later tests.
  Optimizer::InvalidateSettings();
}

TEST(AttributeNames, EndWhereTheCodesEnd) {
  EXPECT_STREQ(QORVisColorName(239), "EDGEHIGHLIGHT");
  EXPECT_STREQ(QORVisSymbolName(29), "MANIPULATOR_TRIANGLE");
  // Codes without a name give null, both in a gap such as 238 and past the end such as 256.
  EXPECT_FALSE(QORVisColorName(238) || QORVisColorName(256) || QORVisLineTypeName(0) || QORVisRepTypeName(4));
}

}  // namespace
