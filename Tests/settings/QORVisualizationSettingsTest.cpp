/*
 * Checks how visualization settings take their defaults, refuse values, are locked, saved, reset
 * and rolled back. Values go in and out through plain get and set functions, an attribute
 * interface and text files written into the fixture's two directories. A typical test changes
 * settings, saves or commits them, calls StartAgain and reads them back; a file written by a test
 * counts only from the StartAgain that follows it. What a test sets up besides the settings, such
 * as a host, a recording or an environment variable, it also ends itself, because later tests run
 * in the same process.
 */
#include <array>
#include <cmath>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "StoredSettings.h"
#include "System/QORIASettingController.h"
#include "System/QORInstantiateComponent.h"
#include "System/QORRecord.h"
#include "System/QORSysWeakRef.h"
#include "settings/QORIVizVisualizationSettingAtt.h"
#include "settings/QORVisualizationRepository.h"
#include "settings/QORVisualizationSettings.h"
#include "settings/QORVizVisualizationSettingCtrl.h"
#include "support/ReportCapture.h"

namespace {

using Settings = QORVizVisualizationSettingCtrl;
using Rgb = std::array<unsigned, 3>;

using VisualizationSettings = StoredSettings;

// Gathers the three output values into one array, so that a colour is compared as a whole. The
// array starts uninitialised, hence the getter has to write all three components.
Rgb Get(void (*get)(unsigned*, unsigned*, unsigned*)) {
  Rgb color;
  get(&color[0], &color[1], &color[2]);
  return color;
}

// Defines an environment variable for a while.
class Environment {
 public:
  // The 1 lets the value replace one that is already there. The destructor removes the variable
  // instead of putting a former value back, so use names that nothing else in the process needs.
  Environment(const char* name, const char* value) : _name(name) { setenv(name, value, 1); }
  ~Environment() { unsetenv(_name); }

 private:
  // Only the pointer is kept, so the name must outlive the object; the tests pass string literals.
  const char* _name;
};

}  // namespace

TEST_F(VisualizationSettings, HaveDefaultsWithoutStoredOnes) {
  // Rows hold plain int getters. Results of another type, such as the colours, don't fit the table
  // and are compared after the loop.
  constexpr struct {
    int (*get)();
    int expected;
  } numbers[] = {{QORGetColorBackgroundMode, 1},
                 {QORGetBorderEdgesThickness, 3},
                 {QORGetOpaqueFaces, 0},
                 {QORGetGhostedTransparencyValue, 90},
                 {QORGetTransparencyMode, 1},
                 {QORGetBackFaceCullingMode, 0},
                 {QORGetShaderMode, 1},  // since the driver can
                 {QORGetTwoSideLightingMode, 1},
                 {QORGetHighlightActivation, 1},
                 {QORGetPickingWindowSize, 4},
                 {QORGetMaxSelectionMove, 50},
                 {QORGetGravity, 0},
                 {QORGetFlySensitivity, 100},
                 {QORGetMouseDoubleClicDelay, 500},
                 {QORGetStaticCull, 2},
                 {QORGetDynamicCull, 3},
                 {QORGetLDHTargetFramerate, 15},
                 {QORGet3DAccuracyMode, 1},
                 {QORGetAxisSystemLength, 10},
                 {QORGetUndoMode, 1},
                 {QORGetNbIsopars, 1}};
  // The number shown on failure counts pointers, not rows. Where a pointer takes 8 bytes and a row
  // 16, it is twice the row: a failure in row 5, counted from 0, prints 10.
  for (const auto& [get, expected] : numbers) EXPECT_EQ(get(), expected) << &get - &numbers[0].get;
  EXPECT_EQ(QORGetPreselectedElement(), 4u);
  EXPECT_EQ(QORGet3DFixedAccuracy(), 0.2f);
  EXPECT_EQ(QORGetDynamicLOD(), 3);
  EXPECT_EQ(QORGetCullVanishingRatio(), 100);
  EXPECT_EQ(QORGetDefaultShininess(), 0.585938f);
  EXPECT_EQ(Get(QORGetBackgroundRGB), (Rgb{51, 51, 102}));
  EXPECT_EQ(Get(QORGetSelectedElementRGB), (Rgb{255, 118, 0}));
  EXPECT_EQ(Get(QORGetNoShowBackgroundRGB), (Rgb{150, 185, 165}));
  // A default doesn't count as chosen: the rate above is 15 while this flag stays 0.
  EXPECT_EQ(QORIsLDHTargetFramerateExplicit(), 0);
}

namespace {

// Body of the child process in the death test below. Eight threads ask for settings at once, and
// the exit code carries the verdict: 1 from the first thread that reads a wrong value, 0 when all
// have been joined.
void ReadManySettings() {
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([] {
      // No gtest assertion here, since a failure recorded in the child would not reach the parent;
      // the exit code does.
      if (QORGetPickingWindowSize() != 4 || QORGetDynamicLOD() != 3 || QORGetUndoMode() != 1) std::exit(1);
    });
  }
  for (std::thread& thread : threads) thread.join();
  std::exit(0);
}

}  // namespace

TEST(VisualizationSettingsDeathTest, ManyThreadsMayAskFirst) {
  // This style starts the test program afresh for the child and runs just this test there. A mere
  // fork would inherit settings that earlier tests had already loaded, and the threads would no
  // longer be the first to ask.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(ReadManySettings(), testing::ExitedWithCode(0), "");
}

namespace {

// Creates the settings component by its class name and hands the resulting interface pointer to a
// handle. Since found starts as null, a creation that writes nothing gives a null pointer, which
// is why the restart test checks the handle before using it.
QORHandler<QORIVizVisualizationSettingAtt> GetAttributes() {
  void* found = nullptr;
  QORInstantiateComponent("QORVizVisualizationSettingCtrl", QORIVizVisualizationSettingAtt::ClassId(),
                          &found);
  return QORHandler<QORIVizVisualizationSettingAtt>::Adopt(
      static_cast<QORIVizVisualizationSettingAtt*>(found));
}

// All attributes, read and changed through their own operations.
std::vector<double> ReadAll(QORIVizVisualizationSettingAtt& settings) {
  // One slot for each attribute, in the order of the list macro. The restart test indexes this
  // vector with enumerators of Settings, so the two orders must agree.
  std::vector<double> values;
// Handed to QORVisualizationAttributes, which applies it to attributes with a single value. Each
// use declares a local variable named after the attribute, and the getter's name is pasted
// together from it.
#define ReadValue(Type, Name, ...)           \
  Type Name{};                               \
  EXPECT_EQ(settings.Get##Name(Name), S_OK); \
  values.push_back(static_cast<double>(Name));
// Packs a colour into one number so that it takes one slot like any other attribute: (1, 2, 3)
// becomes 0x010203, that is 66051.
#define ReadColor(Name, ...)                                      \
  unsigned Name[3];                                               \
  EXPECT_EQ(settings.Get##Name(Name[0], Name[1], Name[2]), S_OK); \
  values.push_back(Name[0] << 16 | Name[1] << 8 | Name[2]);
  QORVisualizationAttributes(ReadValue, ReadColor);
  return values;
}

// The overloads are chosen by the type of the attribute and give ChangeAll a value to write in
// place of the present one.
bool Other(bool on) {
  return !on;
}
// Halving stays between 0 and the present value, so a limit above isn't crossed; 0 would stay 0
// and gets 0.5 instead.
float Other(float value) {
  return value == 0 ? 0.5f : value / 2;
}
// Goes down by one where it can, so as not to pass an upper limit: 4 gives 3. From 0 and 1 it goes
// up, to 1 and 2, so the result is never 0.
uint32_t Other(uint32_t value) {
  return value > 1 ? value - 1 : value + 1;
}
// The argument only selects this overload; the result is mode 2 whatever the present mode is.
QORVizSettingMode Other(QORVizSettingMode) {
  return QORVizSettingMode{2};
}

// Walks the same attribute list as ReadAll, so an attribute added to the list is changed and
// compared without further work here.
void ChangeAll(QORIVizVisualizationSettingAtt& settings) {
// Reads the present value first because Other derives the new one from it. The name in the message
// tells which of the many expansions failed.
#define ChangeValue(Type, Name, ...) \
  Type Name{};                       \
  settings.Get##Name(Name);          \
  EXPECT_EQ(settings.Set##Name(Other(Name)), S_OK) << #Name;
#define ChangeColor(Name, ...) EXPECT_EQ(settings.Set##Name(1, 2, 3), S_OK);
  QORVisualizationAttributes(ChangeValue, ChangeColor);
}

}  // namespace

TEST_F(VisualizationSettings, AllSurviveARestartAndCanBeReset) {
  const auto settings = GetAttributes();
  ASSERT_TRUE(settings);
  std::vector<double> defaults = ReadAll(*settings);
  ChangeAll(*settings);
  std::vector<double> changed = ReadAll(*settings);
  QORSaveVisualizationRepository();
  // From here on the values have to come from the saved files. The interface obtained before stays
  // in use and must show them too.
  StartAgain();
  // Both are chosen anew by each process.
  for (const int own : {Settings::OcclusionCullingMode, Settings::ShaderMode}) changed[own] = defaults[own];
  EXPECT_EQ(ReadAll(*settings), changed);
  // Guards the comparison above: had ChangeAll changed nothing, it would hold without proving that
  // anything was saved.
  EXPECT_NE(changed, defaults);

  QORInitializeVisualizationRepository(QORResetSettings, QORAllSettings);
  EXPECT_EQ(ReadAll(*settings), defaults);
  ChangeAll(*settings);
  // Unlike the reset above, this ends with opaque faces at 1, so that slot is adjusted before the
  // comparison.
  QORInitializeVisualizationRepository(QORWriteDefaultSettings, 0);
  defaults[Settings::OpaqueFaces] = 1;
  EXPECT_EQ(ReadAll(*settings), defaults);
  // This getter gives 90 among the defaults, but 0 here. ReadAll has just matched the defaults in
  // all slots but the adjusted one, so only this getter shows the difference.
  EXPECT_EQ(QORGetGhostedTransparencyValue(), 0);
}

TEST_F(VisualizationSettings, AreStoredUnderKeysOfTheirOwn) {
  QORSetBoundingBoxSelectionMode(1);
  QORSetSelectedElementRGB(1, 2, 3);
  QORSetSharpeSmoothEdgesRatio(7);
  QORSetOtherSelectionTimeout(2.5f);
  QORSaveVisualizationRepository();
  // Each line holds key, type, number of values and the values, separated by tabs. Keys are sorted
  // and may differ from the function names: the selection timeout, set last, comes second as
  // Delay. Only the four settings that were changed appear.
  EXPECT_EQ(user.Read("VisualizationRepository.set"),
            "Bounding Box\tunsigned int\t1\t1\n"
            "Delay\tfloat\t1\t2.5\n"
            "Highlight\tunsigned int\t3\t1\t2\t3\n"
            "SharpeSmoothEdgesMode\tunsigned int\t1\t7\n");
}

TEST_F(VisualizationSettings, RefuseWhatIsOutOfRange) {
  // Order matters, since rows build on what earlier ones left. Some setters keep the former value:
  // thickness 56 and 0 leave 55. Others fall back: culling mode 7 gives 0 although 3 was set
  // before. The accurate picking window may not exceed the ordinary one, so its 5 is refused while
  // that is 4 and taken once that is 5.
  constexpr struct {
    int (*get)();
    void (*set)(int);
    int written, expected;
  } cases[] = {{QORGetBorderEdgesThickness, QORSetBorderEdgesThickness, 55, 55},
               {QORGetBorderEdgesThickness, QORSetBorderEdgesThickness, 56, 55},
               {QORGetBorderEdgesThickness, QORSetBorderEdgesThickness, 0, 55},
               {QORGet3DAccuracyMode, QORSet3DAccuracyMode, -1, 1},
               {QORGetAccuratePickingWindowSize, QORSetAccuratePickingWindowSize, 5, 1},
               {QORGetPickingWindowSize, QORSetPickingWindowSize, 5, 5},
               {QORGetAccuratePickingWindowSize, QORSetAccuratePickingWindowSize, 5, 5},
               {QORGetBackFaceCullingMode, QORSetBackFaceCullingMode, 3, 3},
               {QORGetBackFaceCullingMode, QORSetBackFaceCullingMode, 7, 0},
               {QORGetTransparencyMode, QORSetTransparencyMode, 5, 5},
               {QORGetTransparencyMode, QORSetTransparencyMode, 6, 1},
               {QORGetSLIMode, QORSetSLIMode, 3, 0},
               {QORGetAntiAliasingMode, QORSetAntiAliasingMode, 5, 1},
               {QORGetGravity, QORSetGravity, 1, 2},
               {QORGetSharpnessMode, QORSetSharpnessMode, -1, 0},
               {QORGetWysiwygMode, QORSetWysiwygMode, 3, 0}};
  for (const auto& [get, set, written, expected] : cases) {
    set(written);
    // The case number again counts pointers: a row of two pointers and two ints spans three of
    // them with 8-byte pointers, so the second row prints 3.
    EXPECT_EQ(get(), expected) << "case " << &get - &cases[0].get << " of " << written;
  }
  // The 9 comes first to show that a refused mode gives 0 rather than keeping the former one.
  for (const unsigned mode : {9u, 1u, 10u}) {
    QORSetFullSceneAntiAliasingMode(mode);
    EXPECT_EQ(QORGetFullSceneAntiAliasingMode(), mode == 9 ? 9 : 0) << mode;
  }
  // One component above 255 refuses the whole colour; the 255 given for red isn't taken over
  // either.
  QORSetHandlesRGB(255, 255, 256);
  EXPECT_EQ(Get(QORGetHandlesRGB), (Rgb{0, 255, 0}));

  QORSetAntiAliasingOffset(0.9f);
  QORSetAntiAliasingOffset(0.91f);
  // NaN compares false with every limit, so a check that only asks whether a value is too small or
  // too large would let it through.
  QORSetAntiAliasingOffset(std::nanf(""));
  EXPECT_EQ(QORGetAntiAliasingOffset(), 0.9f);
  QORSet3DFixedAccuracy(0.005f);
  EXPECT_EQ(QORGet3DFixedAccuracy(), 0.2f);
  // With this variable defined, 0.005 is accepted, and without a restart. Each of the two accuracy
  // setters also switches the mode to its own kind: 0 after the proportional one, 1 after the
  // fixed one.
  const Environment allowed("QOR_ALLOWED_ACCURACY_10-3", "");
  QORSet3DProportionnalAccuracy(0.005f);
  EXPECT_EQ(QORGet3DProportionnalAccuracy(), 0.005f);
  EXPECT_EQ(QORGet3DAccuracyMode(), 0);
  QORSet3DFixedAccuracy(0.005f);
  EXPECT_EQ(QORGet3DAccuracyMode(), 1);
}

TEST_F(VisualizationSettings, BackFaceCullingIsSwitchedWithinItsFamily) {
  // The attribute is a mere on or off, while four modes are stored. They form two pairs, 0 with 1
  // and 3 with 2, and switching stays within the pair: on turns 3 into 2, off turns 2 back into 3.
  Settings& settings = Settings::Get();
  for (const auto& [before, on, after] :
       std::vector<std::array<int, 3>>{{3, 1, 2}, {2, 0, 3}, {0, 1, 1}, {1, 0, 0}}) {
    QORSetBackFaceCullingMode(before);
    EXPECT_EQ(settings.SetBackFaceCullingMode(on != 0), S_OK);
    EXPECT_EQ(QORGetBackFaceCullingMode(), after);
    // Starts as the opposite of what is expected, so a getter that writes nothing is noticed.
    bool isOn = !on;
    EXPECT_EQ(settings.GetBackFaceCullingMode(isOn), S_OK);
    EXPECT_EQ(isOn, on != 0);
  }
}

TEST_F(VisualizationSettings, AreResetInGroups) {
  const auto change = [] {
    QORSetAxisSystemLength(20);
    QORSetOpaqueFaces(1);
    QORSetNbIsopars(5);
    QORSetGravityAxis(2);
    QORSetAmbientActivation(0);
  };
  const auto isChanged = [] {
    return std::array{QORGetNbIsopars() == 5, QORGetGravityAxis() == 2, QORGetOpaqueFaces() == 1,
                      QORGetAxisSystemLength() == 20, QORGetAmbientActivation() == 0};
  };
  // Row number is the group that is reset, and false marks a setting that went back, in the order
  // of isChanged. Axis length goes back with group 3, together with opaque faces, and also alone
  // with group 4. Group 6 touches none of the five.
  const std::array<bool, 5> expected[] = {
      {false, false, false, false, false}, {false, true, true, true, true}, {true, false, true, true, true},
      {true, true, false, false, true},    {true, true, true, false, true}, {true, true, true, true, false},
      {true, true, true, true, true}};
  for (int group = 0; group < 7; ++group) {
    change();
    QORInitializeVisualizationRepository(QORResetSettings, group);
    EXPECT_EQ(isChanged(), expected[group]) << group;
  }
  // A reset goes back to the administrator's value where there is one: 1 here, not the built-in 0.
  administrator.Write("VisualizationRepository.set", "GravityAxis\tint\t1\t1\n");
  StartAgain();
  QORSetGravityAxis(2);
  QORInitializeVisualizationRepository(QORResetSettings, QORNavigationSettings);
  EXPECT_EQ(QORGetGravityAxis(), 1);
}

TEST_F(VisualizationSettings, GoThroughTheAutomationOfAHost) {
  // Static, because a local struct and a lambda without captures can't use the automatic variables
  // of the test.
  static std::string calls;
  struct Automation : QORIASettingController {
    static HRESULT Note(const std::string& call) { return calls += call + " ", S_OK; }
    HRESULT Commit() override { return Note("commit"); }
    HRESULT Rollback() override { return Note("rollback"); }
    HRESULT ResetToAdminValues() override { return Note("all"); }
    HRESULT ResetToAdminValuesByName(const QORUnicodeString*, int count) override {
      return Note(std::to_string(count));
    }
    HRESULT SaveRepository() override { return Note("save"); }
  };
  // Set before the host takes over. Its methods only take notes, so the value must still be 10 at
  // the end, even after the reset.
  QORSetFlySpeed(10);
  QORRegisterComponent("QORVizVisualizationSettingCtrl", []() -> QORBaseUnknown* { return new Automation; });
  for (const int group : {QORAllSettings, QORNavigationSettings, QORLightingSettings})
    QORInitializeVisualizationRepository(QORResetSettings, group);
  QORCommitVisualizationRepository();
  QORSaveVisualizationRepository();
  QORRollbackVisualizationRepository();
  void* attributes = nullptr;
  // The host implements only the controller interface, yet asking for the attributes must still
  // succeed while it is registered.
  EXPECT_EQ(QORInstantiateComponent("QORVizVisualizationSettingCtrl",
                                    QORIVizVisualizationSettingAtt::ClassId(), &attributes),
            S_OK)
      << "what the host doesn't take over";
  // Ends the takeover; otherwise later tests in this process would talk to this host.
  QORRegisterComponent("QORVizVisualizationSettingCtrl", nullptr);
  // Resetting everything is one call, while a group is passed as a list of names: 34 for
  // navigation, 4 for lighting.
  EXPECT_EQ(calls, "all 34 4 commit save rollback ");
  EXPECT_EQ(QORGetFlySpeed(), 10) << "this host resets nothing";
}

TEST_F(VisualizationSettings, RollbackReturnsToTheCommit) {
  QORSetFlySpeed(10);
  QORCommitVisualizationRepository();
  QORSetFlySpeed(20);
  QORSetFlySensitivity(5);
  QORRollbackVisualizationRepository();
  EXPECT_EQ(QORGetFlySpeed(), 10);
  // Wasn't changed before the commit, so rollback leads to its default.
  EXPECT_EQ(QORGetFlySensitivity(), 100);
}

TEST_F(VisualizationSettings, CanBeLocked) {
  // 'V' stands for unlocked and 'O' for locked, as the calls around it show.
  EXPECT_EQ(QORGetLockGravityAxis(), 'V');
  EXPECT_EQ(QORSetLockGravityAxis(2), 0);
  EXPECT_EQ(QORGetLockGravityAxis(), 'O');
  QORSettingInfo info;
  EXPECT_EQ(GetAttributes()->GetBoundingBoxSelectionModeInfo(&info), S_OK);
  EXPECT_STREQ(info.GetAttribute(), "BoundingBoxSelectionMode");
  EXPECT_EQ(info.SetLock(true), S_OK);
  EXPECT_EQ(QORGetLockBoundingBoxSelectionMode(), 'O');

  // A second line with the word lock makes the administrator's value binding: writing 3 changes
  // nothing, and the attempt to unlock returns -1.
  administrator.Write("VisualizationRepository.set", "NbIsopars\tint\t1\t7\nNbIsopars\tlock\n");
  StartAgain();
  QORSetNbIsopars(3);
  EXPECT_EQ(QORGetNbIsopars(), 7);
  EXPECT_EQ(QORSetLockNbIsopars(0), -1);
}

// Also that of sizes which follow from others as long as nobody chooses them.
TEST_F(VisualizationSettings, OfTheAdministratorReachWhoSavedOtherOnes) {
  // The user's file now exists but holds no static cull, so the administrator's later value must
  // still get through.
  QORSetFlySpeed(10);
  QORSaveVisualizationRepository();
  administrator.Write("VisualizationRepository.set", "StaticCull\tint\t1\t40\n");
  StartAgain();
  EXPECT_EQ(QORGetStaticCull(), 40);
  EXPECT_EQ(QORGetDynamicCull(), 3);
  // Nobody has chosen the dynamic cull, so it follows the level of detail with the fraction cut
  // off: 7.9 gives 7.
  for (const float level : {7.9f, 3.f}) {
    QORSetDynamicLOD(level);
    EXPECT_EQ(QORGetDynamicCull(), static_cast<int>(level));
  }
}

TEST_F(VisualizationSettings, FollowWhatOthersWriteToTheRepository) {
  const unsigned window = 9;
  // Goes past the setters straight into the repository. The getter keeps giving 4 until the commit
  // makes it look there again.
  QORGetVisualizationRepository()->WriteSetting("PickingWindowSize", &window);
  EXPECT_EQ(QORGetPickingWindowSize(), 4);
  QORCommitVisualizationRepository();
  EXPECT_EQ(QORGetPickingWindowSize(), 9);
}

TEST_F(VisualizationSettings, OfOlderVersionsAreRead) {
  // The old file has StaticLOD, whose 7.9 becomes a static cull of 7, and one block of 85 integers
  // in which each element holds its own index. Axis length 74 therefore comes from element 74. Fly
  // sensitivity 100 can't stem from the block, which ends at 84.
  std::string block = "StaticLOD\tfloat\t1\t7.9\nUndoMode\tint\t1\t2\nIntegers\tint\t85";
  for (int i = 0; i < 85; ++i) block += "\t" + std::to_string(i);
  user.Write("VisualizationRepository.set", block + "\n");
  StartAgain();
  EXPECT_EQ(QORGetAxisSystemLength(), 74);
  EXPECT_EQ(QORGetUndoMode(), 2);
  EXPECT_EQ(QORGetFlySensitivity(), 100);
  EXPECT_EQ(QORGetStaticCull(), 7);
}

TEST_F(VisualizationSettings, DamagedFileGivesDefaultsAndIsKeptAside) {
  // The last line breaks off in the middle of its type. Complete lines before it still count,
  // while gravity axis falls back to its default.
  const std::string damaged = "PickingWindowSize\tint\t1\t8\nFlySpeed\tint\t1\t3\nGravityAxis\tin";
  user.Write("VisualizationRepository.set", damaged);
  {
    ReportCapture reports;
    StartAgain();
    EXPECT_EQ(reports.Texts().size(), 1u);
  }
  EXPECT_EQ(QORGetPickingWindowSize(), 8);
  EXPECT_EQ(QORGetGravityAxis(), 0);
  QORSetGravityAxis(1);
  QORSaveVisualizationRepository();
  // Saving must not destroy the damaged text: it is kept unchanged under this name beside the new
  // file.
  EXPECT_EQ(user.Read("VisualizationRepository.set.damaged1"), damaged);
  StartAgain();
  EXPECT_EQ(QORGetGravityAxis(), 1);
}

// Sessions of old versions show the defaults of their day, but not in place of what somebody chose.
TEST_F(VisualizationSettings, OfRecordedSessionsHaveFormerDefaults) {
  QORSetBackgroundRGB(1, 2, 3);
  QORSetDefaultShininess(0.1f);
  QORSaveVisualizationRepository();
  // The replayed level selects the former defaults, which show after the restart. The chosen
  // background stays, but the chosen shininess of 0.1 gives way to 0.585938 until the replay has
  // ended.
  QORRecord::StartReplay({{"VisuSettingLevel", 2}});
  StartAgain();
  EXPECT_EQ(Get(QORGetPreselectedElementRGB), (Rgb{0, 200, 200}));
  EXPECT_EQ(QORGetHighlightMode(), 1u);
  EXPECT_EQ(Get(QORGetBackgroundRGB), (Rgb{1, 2, 3}));
  EXPECT_EQ(QORGetDefaultShininess(), 0.585938f);
  QORRecord::Stop();

  QORRecord::StartCapture();
  StartAgain();
  EXPECT_EQ(QORGetHighlightMode(), 0u);
  // A capture notes the level in force, 5, so that a later replay can ask for the same defaults.
  EXPECT_EQ(QORRecord::Stop()["VisuSettingLevel"], 5);

  // Brings back the former highlight mode without a replay; the chosen shininess is left alone
  // this time.
  const Environment former("QORHighlightOldDefault", "");
  StartAgain();
  EXPECT_EQ(QORGetHighlightMode(), 1u);
  EXPECT_EQ(QORGetDefaultShininess(), 0.1f);
}

TEST(ProcessSettings, TransientAccuracyRemainsKnown) {
  float accuracy = 0;
  QORSetTransientAccMode(0.5f);
  EXPECT_EQ(QORGetTransientAccMode(accuracy), 1);
  QORUnsetTransientAccMode();
  // The result tells whether the transient accuracy is in force; the value 0.5 is still handed out
  // after it has been unset.
  EXPECT_EQ(QORGetTransientAccMode(accuracy), 0);
  EXPECT_EQ(accuracy, 0.5f);
}

TEST_F(VisualizationSettings, CurveAccuracyIsMapped) {
  // The three pairs lie on a straight line, 0.3 + (accuracy - 0.1) * 7 / 9: for 0.55 that is 0.3 +
  // 0.35 = 0.65.
  for (const auto& [accuracy, expected] : {std::pair{0.1f, 0.3f}, {0.55f, 0.65f}, {1.f, 1.f}}) {
    QORSet3DCurveAccuracy(accuracy);
    EXPECT_FLOAT_EQ(QORGetRealXo3DCurveAccuracy(), expected);
  }
}
