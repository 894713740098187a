/*
 * Checks quality data as text, the splitting of lists and ranges, and how presets reach a viewer
 * and the settings. Values go from VisQualityData through the tools of a render mode, or the
 * repository, into a stage's l_QORSupport, where tests read them back with Current and Applied or
 * see them in the picture. Render modes hold their qualities separately unless they are linked.
 * Stored choices are tested by calling StartAgain and initializing a new stage, so that nothing is
 * read from the old one.
 */
#include <gtest/gtest.h>

#include "System/QORSettingRepository.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "quality/VisQualityRepository.h"
#include "quality/VisQualityServices.h"
#include "quality/VisQualityTools.h"
#include "settings/StoredSettings.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"

namespace {

using enum VisQuality::RenderMode;
using enum VisQuality::PresetID;
using Repository = VisQualityRepository;
using Services = VisQualityServices;

std::string Read(const VisQualityData& data, const char* name) {
  QORUnicodeString text;
  // GetValue returns 0 on success; any other result becomes "unknown", which lets tests compare
  // one string for both outcomes.
  return data.GetValue(name, text) == 0 ? text.ConvertToChar() : "unknown";
}

TEST(QualityData, ValuesAreWrittenAndReadAsTexts) {
  // Each row writes text under name and reads under readName, often a different parameter, to show
  // how values are linked. For example "16x (4xSS, 4xMS)" is 4 times 4, and its multisampling part
  // is read back as AAFactor 4. Rows with "Fog", "many" or "nan" show that an unusable text still
  // returns 0 and leaves a usable value, while "inf" is accepted. "True" reads back as false,
  // since case counts.
  const struct {
    const char *name, *text, *readName, *expected;
  } cases[] = {
      {"AAFactor", "4", "AASetting", "4x (4xMS)"},
      {"AASetting", "16x (4xSS, 4xMS)", "AAFactor", "4"},
      {"AASetting", "16x (16xSS)", "SuperSamplingAA", "16x"},
      {"DLSS", "Quality", "DLSS", "Quality"},
      {"MaxBloomQuality", "0", "BloomMaxBlurNbSamples", "2"},
      {"DownsamplingFactor", "Medium", "GIDownsamplingFactor", "0.7"},
      {"GIDownsamplingFactor", "0.6", "DownsamplingFactor", "0.6"},
      {"TranspMode", "Fog", "TranspMode", "ScreenDoor"},
      {"ShadowFiltering", "Fog", "ShadowFiltering", "ESM"},
      {"CullMinPixelSize", "many", "CullMinPixelSize", "2"},
      {"GaussSize", "inf", "GaussSize", "inf"},
      {"GaussSize", "nan", "GaussSize", "1.5"},
      {"AllowMirror", "true", "GroundReflMode", "Mirror"},
      {"UseAAOnSSAO", "true", "UseAAOnSSAO", "true"},
      {"CloseupFlakesMode", "True", "CloseupFlakesMode", "false"},
      {"", "High", "GIBloomGr", "High"},
      {"GILODGr", "User_3", "CorvanePreciseCausticsGr", "User_3"},
      {"GILODGr", "User_3", "DepthGr", "Invalid"},
  };
  for (const auto& c : cases) {
    // Fresh data for each row, so that no row sees what an earlier one wrote.
    VisQualityData data;
    EXPECT_EQ(data.SetValue(c.name, c.text), 0) << c.name;
    EXPECT_EQ(Read(data, c.readName), c.expected) << c.name << " = " << c.text;
  }
  VisQualityData data;
  EXPECT_EQ(data.SetValue("DLSS", "Fog"), 0);
  EXPECT_FALSE(data.IsUpscaling);
  EXPECT_EQ(data.SetValue("AAFactor", ""), 1);
  EXPECT_EQ(data.SetValue("Fog", "true"), 1);
  // AllowMirror can be written, as the table shows through GroundReflMode, but it cannot be read.
  EXPECT_EQ(Read(data, "AllowMirror"), "unknown");
  EXPECT_EQ(Read(VisQualityData::GetDisabledValues(), "DLSS"), "Performance");
  EXPECT_EQ(Read(VisQualityData::GetDisabledValues(), "Caustics"), "CausticsModeNone");
  // The disabled values name a DLSS mode, "Performance", although upscaling is off. A differing
  // mode does not count as a change while both sides are off, hence false.
  EXPECT_FALSE(data.CopyValue("DLSS", VisQualityData::GetDisabledValues())) << "it is off in both";
  data.SetValue("PostProcessAA", "FXAA");
  data.SetValue("DLSS", "None");
  // Switching DLSS off must not disturb the antialiasing chosen before.
  EXPECT_EQ(Read(data, "PostProcessAA"), "FXAA");
}

TEST(QualityServices, ListsAndRangesAreSplit) {
  // The list counts from 1. Spaces around a piece are trimmed: the piece holding one space is kept
  // as an empty one, while the piece with nothing between two separators is dropped, which leaves
  // three.
  const QORListValQORUnicodeString pieces = Services::GetListFromString("a; ;;b ", ';');
  ASSERT_EQ(pieces.Size(), 3);
  EXPECT_TRUE(pieces[1] == "a" && pieces[2].IsEmpty() && pieces[3] == "b");
  int minimum, maximum;
  // A leading dash is skipped and not taken as a sign, so the range is 1 to 4. A text without a
  // separating dash gives 0 and 0.
  Services::GetMinMax("-1-4", minimum, maximum);
  EXPECT_EQ(std::pair(minimum, maximum), std::pair(1, 4));
  Services::GetMinMax("8", minimum, maximum);
  EXPECT_EQ(std::pair(minimum, maximum), std::pair(0, 0));
}

// A host whose viewers are stages.
class Quality : public StoredSettings, public HalvornToVisuFConnectTool {
 protected:
  static QORVizViewer* ViewerOf(Stage& stage) { return reinterpret_cast<QORVizViewer*>(&stage); }
  bool GetSupportImpl(QORVizViewer*& of, QORSupport*& support) override {
    support = &reinterpret_cast<Stage*>(of)->GetSupport();
    return true;
  }
  // Lets a test switch between standing and moving by setting moves, with no real motion of the
  // view.
  bool IsDynamicModeImpl(const l_QORSupport*, int& dynamic) override {
    dynamic = moves;
    return true;
  }
  static VisQualityTools& Tools(VisQuality::RenderMode mode) { return *VisQualityTools::GetToolsOf(mode); }
  VisQualityData Current(VisQuality::RenderMode mode) {
    VisQualityData data;
    letter.GetCurrentQuality(mode, data);
    return data;
  }
  // Makes the same call as Current but keeps the returned preset and drops the data.
  VisQuality::PresetID Applied(VisQuality::RenderMode mode) {
    VisQualityData data;
    return letter.GetCurrentQuality(mode, data);
  }

  Stage stage;
  QORVizViewer* const viewer = ViewerOf(stage);
  l_QORSupport& letter = stage.GetSupport().GetLetter();
  bool moves = false;
};

TEST_F(Quality, APresetDecidesWhatIsDrawnWhileTheViewStandsAndMoves) {
  QOR3DCustomRep* const speck = MakeSquare(0, 0, 0, 0.02f, 0xFF0000FF);
  // The bounding sphere is kept small because culling by size goes by a rep's bounds; the square
  // has to be large enough for Ultra to show and small enough for Low to cull.
  speck->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 0, 0), 0.03f, 0));
  stage.Add(speck);
  const auto isDrawn = [this] {
    stage.Draw();
    return stage.At(100, 75) != stage.At(0, 0);
  };
  Tools(Static).ApplyPresetID(viewer, Ultra);
  Tools(Dynamic).ApplyPresetID(viewer, Low);
  EXPECT_TRUE(isDrawn());
  EXPECT_TRUE(letter.IsOutlineAllowed());
  // Nothing is applied again: the next draw alone has to pick up the Dynamic quality, and the one
  // after moves is reset has to return to Static.
  moves = true;
  EXPECT_FALSE(isDrawn());
  EXPECT_FALSE(letter.IsOutlineAllowed());
  EXPECT_EQ(stage.GetSupport().GetSagPrecision(), 10);
  moves = false;
  EXPECT_TRUE(isDrawn());
  Tools(Static).ApplyPresetID(viewer, Low);
  EXPECT_FALSE(isDrawn());
  // A culling precision set directly on the support takes the place of the preset's, so the speck
  // returns although Low is still applied.
  stage.GetSupport().SetCullingPrecision(0);
  EXPECT_TRUE(isDrawn());
}

TEST_F(Quality, ChoicesAndCustomPresetsSurviveARestart) {
  // Nothing has been stored yet, so Last falls back to Default, and to Immersive for virtual
  // reality.
  Services::InitViewer(viewer, Last);
  EXPECT_EQ(Applied(Static), Default);
  EXPECT_EQ(Applied(VirtualReality), Immersive);
  VisQualityData mine = Tools(Static).GetPresetData(viewer, Ultra);
  mine.CullMinPixelSize = 17;
  VisQualityData traced = Tools(GIBatch).GetPresetData(viewer, GIOptCaust);
  traced.SetValue("DLSS", "Balanced");
  // Stored straight in the repository without being applied to a viewer, so it is read back from
  // there and not through InitViewer.
  Repository::SetCustomPresetData(VisQuality::GIStatic, VisQualityData::GetDisabledValues());
  Tools(Static).ApplyPresetData(viewer, mine);
  Tools(GIBatch).ApplyPresetData(viewer, traced);
  Tools(Dynamic).ApplyPresetID(viewer, Medium);

  StartAgain();
  // The first stage still has its qualities in memory; only a new one shows what came from the
  // settings.
  Stage other;
  Services::InitViewer(ViewerOf(other), Last);
  VisQualityData data;
  EXPECT_EQ(Services::GetCurrentQuality(ViewerOf(other), Static, data), Custom);
  EXPECT_TRUE(data.HasSameValues(mine));
  EXPECT_EQ(Services::GetCurrentQuality(ViewerOf(other), GIBatch, data), Custom);
  EXPECT_TRUE(data.HasSameValues(traced));
  Repository::GetCustomPresetData(VisQuality::GIStatic, data = {});
  EXPECT_FALSE(data.IsUpscaling);
  EXPECT_EQ(Services::GetCurrentQuality(ViewerOf(other), Dynamic, data), Medium);
  EXPECT_EQ(other.GetSupport().GetCullingPrecision(), 17);
}

TEST_F(Quality, ModesAreLeftAsTheyWereEntered) {
  Services::InitViewer(viewer, Last);
  VisQualityData mine = Current(Static);
  mine.CullMinPixelSize = 17;
  Tools(Static).ApplyPresetData(viewer, mine);
  const VisQualityData moving = Current(Dynamic);
  // Both the Static and the Dynamic quality must return, and also the culling precision on the
  // support, which would stay wrong if only the data were restored.
  const auto expectAsBefore = [&] {
    EXPECT_EQ(Applied(Static), Custom);
    EXPECT_TRUE(Current(Static).HasSameValues(mine) && Current(Dynamic).HasSameValues(moving));
    EXPECT_EQ(stage.GetSupport().GetCullingPrecision(), 17);
  };

  Services::PushQualityMode("Low", viewer);
  Services::PushQualityMode("Ultra", viewer);
  EXPECT_EQ(stage.GetSupport().GetCullingPrecision(), 0);
  // The pop returns the name of the mode it leaves, and the one below takes effect again:
  // precision goes from Ultra's 0 to Low's 8, then back to the custom 17.
  EXPECT_TRUE(Services::PopQualityMode(viewer) == "Ultra");
  EXPECT_EQ(stage.GetSupport().GetCullingPrecision(), 8);
  Services::PopQualityMode(viewer);
  expectAsBefore();

  Services::StartVirtualRealityMode(viewer);
  EXPECT_EQ(Applied(Dynamic), Immersive);
  EXPECT_EQ(stage.GetSupport().GetCullingPrecision(), 4);
  Services::StopVirtualRealityMode(viewer);
  expectAsBefore();
}

TEST_F(Quality, LinkedViewsHaveOneQuality) {
  Repository::SetPresetLinked(Static, true);
  // Both ways into InitViewer, the stored choice and a given preset, must leave the two modes
  // alike. Applying Low to Static afterwards must carry its 8 over to Dynamic.
  for (const VisQuality::PresetID preset : {Last, Ultra}) {
    Services::InitViewer(viewer, preset);
    EXPECT_TRUE(Current(Dynamic).HasSameValues(Current(Static)));
  }
  Tools(Static).ApplyPresetID(viewer, Low);
  EXPECT_EQ(Current(Dynamic).CullMinPixelSize, 8);
}

TEST_F(Quality, OverridesUserPresetsAndLocksComeFromTheSettings) {
  VisQualityData data;
  data.CullMinPixelSize = 33;
  data.LODQuality = 7;
  Repository::SetPresetData(User_1, data, Static);
  Tools(Static).ApplyPresetID(viewer, User_1);
  // Data alone does not make a user preset usable: until it is active, applying it leaves the
  // viewer at Init.
  EXPECT_EQ(Applied(Static), Init);
  Repository::SetIsActive(User_1, true, Static);
  Repository::SetPresetName(User_1, "Draft", Static);
  // The tools are told of the change before the preset is looked up by its new name.
  Tools(Static).UpdateVQMUserPreset(User_1, Static);
  Tools(Static).ApplyPresetID(viewer, VisQualityTools::GetPresetID("Draft", Static));
  EXPECT_EQ(Current(Static).LODQuality, 7);

  QORListValQORUnicodeString overridden;
  overridden.Append("CullMinPixelSize");
  Repository::SetOverrideParameters(overridden, Static);
  Repository::SetOverrideData(Static, data);
  Tools(Static).ApplyPresetID(viewer, Ultra);
  // Only the parameters in the list are overridden. The override data also holds LODQuality 7, but
  // that name is not listed, so Ultra's 0.1 stays.
  EXPECT_EQ(Current(Static).CullMinPixelSize, 33);
  EXPECT_EQ(Current(Static).LODQuality, 0.1f);

  // The largest int stands where the settings keep something about the list; reading must give an
  // empty list instead of relying on such a number.
  const int wild = 0x7FFFFFFF;
  Repository::GetRepository()->WriteSetting("szOverrideParameters", &wild);
  EXPECT_EQ(Repository::GetOverrideParameters(Static).Size(), 0);

  EXPECT_FALSE(Repository::IsUserPresetLocked());
  Repository::SetUserPresetLock(true);
  Repository::SetParamOverrideLock(true, "AOMode");
  EXPECT_TRUE(Repository::IsUserPresetLocked() && Repository::IsParamOverrideLocked("AOMode"));
  EXPECT_FALSE(Repository::IsParamOverrideLocked(""));
}

TEST_F(Quality, LockedPresetsAndOverridesAreThoseOfTheAdministrator) {
  const TemporaryDirectory user, administrator;
  const auto store = [](const char* name, int cull) {
    VisQualityData data;
    data.CullMinPixelSize = cull;
    Repository::SetPresetName(User_1, name, Static);
    Repository::SetPresetData(User_1, data, Static);
    Repository::SetOverrideData(Static, data);
  };
  // The administrator's values are stored first with that directory as the only root. It then
  // becomes the second root behind the user's, and its locks must make reads return "Company" and
  // 17 even after "Mine" and 33 were stored.
  QORSetSettingRoot(administrator.Path().c_str());
  store("Company", 17);
  Repository::SetUserPresetLock(true);
  Repository::SetParamOverrideLock(true, "");
  Repository::Save();
  QORSetSettingRoot(user.Path().c_str(), administrator.Path().c_str());
  store("Mine", 33);
  EXPECT_EQ(Repository::GetPresetName(User_1, Static), "Company");
  EXPECT_EQ(Repository::GetPresetData(User_1, Static).CullMinPixelSize, 17);
  VisQualityData data;
  Repository::GetOverrideData(Static, data);
  EXPECT_EQ(data.CullMinPixelSize, 17);
  EXPECT_TRUE(Repository::IsParamOverrideLocked("AOMode"));
  // The root outlives this test, while the two directories are local to it, so it is reset before
  // they go.
  QORSetSettingRoot("");
}

TEST_F(Quality, AModificationIsKeptAndAnnounced) {
  struct Listener {
    void Hear(const char*, void*, QORNotification*, void*, int) { ++count; }
    int count = 0;
  } listener;
  const int id = AddCallback(&listener, &Tools(Static), VisQualityTools::PRESET_MODIFIED(), &Listener::Hear);
  Tools(Static).ApplyPresetID(viewer, High);
  letter.ModifyQuality(Static, "LODQuality", "0.5");
  // Neither applying a preset nor setting this value is announced; the modification below is the
  // first to be heard.
  EXPECT_EQ(listener.count, 0);
  // Equality passes over this parameter.
  letter.ModifyQuality(Static, "HQAOMaxQuality", "Ultra");
  EXPECT_EQ(listener.count, 1);
  EXPECT_EQ(Applied(Static), Modified);
  // Equality ignores the modified parameter, so the data still compares equal to High. The
  // announcement and the Modified state must therefore not depend on that comparison.
  EXPECT_TRUE(Current(Static) == Tools(Static).GetPresetData(viewer, High));
  // A change made to Static is carried over to Dynamic as well.
  EXPECT_EQ(Read(Current(Dynamic), "HQAOMaxQuality"), "Ultra");
  letter.ModifyQuality(Static, "OcclusionStrategy", "Fast");
  letter.ModifyQuality(Static, "Occlusion", "true");
  EXPECT_EQ(letter.GetOcclusionInfo().factor, 1.6f);
  // The listener is local to this test, so its callback must be removed before it goes out of
  // scope.
  RemoveCallback(&Tools(Static), id);
}

}  // namespace
