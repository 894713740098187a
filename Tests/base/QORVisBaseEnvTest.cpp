/*
 * Checks how QORVisBaseEnv reads its switches from the environment. EXPECT_WITH starts a child
 * process, in which Check first sets the variables and then evaluates the condition, and the exit
 * code carries the answer back to the parent. The parent sets no variable itself, so no case can
 * influence the next.
 */
#include <cstdlib>
#include <gtest/gtest.h>

#include "base/QORVisBaseEnv.h"
#include "support/CommaLocale.h"

namespace {

// Switches are read once, so each case runs in a process of its own.
class QORVisBaseEnvTest : public testing::Test {
 protected:
  // In this style the child runs the test binary anew instead of going on from a fork, so it
  // cannot inherit a switch that the parent has already read.
  QORVisBaseEnvTest() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

struct Variable {
  const char* name;
  const char* value;
};

// The condition comes as a callable and not as a bool, since its evaluation has to wait until the
// variables are set.
bool Check(std::initializer_list<Variable> variables, auto&& condition) {
  for (const Variable& variable : variables) setenv(variable.name, variable.value, 1);
  return condition();
}

// The list is variadic because the preprocessor splits a braced list at its commas. The lambda
// captures nothing, so a condition cannot use local variables of the test. The child exits with 0
// for true and 1 for false.
#define EXPECT_WITH(condition, ...)                                                                \
  EXPECT_EXIT(std::_Exit(Check(__VA_ARGS__, [] { return static_cast<bool>(condition); }) ? 0 : 1), \
              testing::ExitedWithCode(0), "")

using Env = QORVisBaseEnv;

}  // namespace

TEST_F(QORVisBaseEnvTest, Defaults) {
  // Nothing is set here, but the child still inherits the environment of the caller, so these
  // variables must be unset there.
  EXPECT_WITH(Env::IsQORRepAddRefReleaseMode() && Env::SGUseTBBAlloc() && !Env::SGAssertIfLifecycleIssue() &&
                  Env::UseVisPoolAllocator() && Env::GetCheckLifecycle() == 1 && Env::GetDrawVersion() == 3 &&
                  Env::GetDeferredDrawVersion() == 5 && Env::GetAmbianceVersion() == 3 &&
                  Env::GetHighlightVersion() == 1 && Env::HCSSE_Forced_Threshold_Value() == 0.02 &&
                  Env::IsPipeliningActivated() && Env::IsNewQualityMgtActive() == 1 && Env::IsNotAnTKZ(),
              {});
}

TEST_F(QORVisBaseEnvTest, Values) {
  EXPECT_WITH(!Env::IsQORRepAddRefReleaseMode(), {{"QORRep_AddRef_Release", "0"}});
  EXPECT_WITH(Env::IsQORRepAddRefReleaseMode(), {{"QORRep_AddRef_Release", "no"}});
  // ReplayPurify wins over SG_UseTBB.
  EXPECT_WITH(!Env::SGUseTBBQMVsMT() && !Env::SGUseTBBAlloc(), {{"SG_UseTBB", "1"}, {"ReplayPurify", ""}});
  EXPECT_WITH(Env::VisSg_Force_Nodes_Deletion_Mode() == 3, {{"VisSgForceNodesDeletionMode", "3"}});
  // The whole text must be a number, so this gives 0 and not 3.
  EXPECT_WITH(Env::VisSg_Force_Nodes_Deletion_Mode() == 0, {{"VisSgForceNodesDeletionMode", "3x"}});
  EXPECT_WITH(Env::VisSg_Force_Nodes_Deletion_Mode() == 0, {{"VisSgForceNodesDeletionMode", "7"}});
  EXPECT_WITH(Env::GetCheckLifecycle() == 2, {{"VisCheckLifecycle", "VASSERT"}});
  EXPECT_WITH(Env::GetCheckLifecycle() == 1, {{"VisCheckLifecycle", "maybe"}});
  EXPECT_WITH(!Env::IsPipeliningActivated(), {{"VisPipelining", "Off"}});
  // A threshold that is no number neither forces the activation nor replaces the default of 0.02.
  EXPECT_WITH(Env::Is_HCSSE_Enabled() && !Env::Is_HCSSE_Activation_Forced() &&
                  Env::HCSSE_Forced_Threshold_Value() == 0.02,
              {{"HCSSE_ENABLED", "1"}, {"HCSSE_FORCE_ACTIVATE_THRESHOLD", "abc"}});
  // The temporary CommaLocale lives until the end of the full expression, so it is still there
  // when the threshold is read.
  EXPECT_WITH((CommaLocale(), Env::HCSSE_Forced_Threshold_Value()) == 0.5,
              {{"HCSSE_ENABLED", "1"}, {"HCSSE_FORCE_ACTIVATE_THRESHOLD", "0.5"}});
  // Names are compared whole: "Trace" is not found in "Traces".
  EXPECT_WITH(Env::GetVisMaterialDebugMode("Traces") && Env::GetVisMaterialDebugMode("RenderOriginalMat") &&
                  !Env::GetVisMaterialDebugMode("Trace") && !Env::GetVisMaterialDebugMode("ConvertZRW"),
              {{"VisMaterialDebug", "Traces,RenderOriginalMat"}});
}
