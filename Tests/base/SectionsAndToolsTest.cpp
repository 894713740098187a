/*
 * Checks small global services: the flag set by authoring sections, the handling of incompatible
 * UV stacks, and the lookup of LOD tools. All three keep state for the whole process, so each test
 * brings it back or runs in a process of its own.
 */
#include <optional>

#include "base/QORVisLoadingAuthoringVisuSection.h"
#include "base/QORVisProtocolComputeLODs.h"
#include "base/QORVisSceneGraphCompatibility.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "support/OwnProcess.h"

namespace {

TEST(AuthoringSection, PutsTheFlagBackAlsoWhenSectionsOverlap) {
  std::optional<QORVisLoadingAuthoringVisuSection> first, second;
  first.emplace();
  SetIsReadingAuthoringVisu(false);
  second.emplace();
  EXPECT_TRUE(IsReadingAuthoringVisu());
  second.reset();
  EXPECT_FALSE(IsReadingAuthoringVisu());
  second.emplace();
  // The section that began first ends first here, so the flag cannot simply be treated like a
  // stack.
  first.reset();
  EXPECT_TRUE(IsReadingAuthoringVisu());
  second.reset();
  EXPECT_FALSE(IsReadingAuthoringVisu());
}

TEST(UVImpactMode, EndsTheProcessOutsideCompatibilitySections) {
  ExpectWith("UVImpactMode", "", [] {
    const QORVisSceneGraphCompatibilitySection outer(2);
    { const QORVisSceneGraphCompatibilitySection inner(0); }
    // Inside a section this call returns. The level must be 2 again, although the inner section
    // had set 0.
    DumpUVNonCompatibleStack();
    return QORGetSceneGraphCompatibility() == 2;
  });
  setenv("UVImpactMode", "", 1);
  // Death tests compare what goes to stderr, so stdout is sent there first. An exit status keeps
  // eight bits, hence 324 arrives as 68.
  EXPECT_EXIT((dup2(STDERR_FILENO, STDOUT_FILENO), DumpUVNonCompatibleStack()),
              testing::ExitedWithCode(324 % 256), "UV incompatible stack encountered : ");
  unsetenv("UVImpactMode");
}

struct LODTool : QORVisProtocolComputeLODs {
  // The static calls do not hand out the tool they use, so the test needs this pointer to release
  // it.
  static inline LODTool* newest = nullptr;
  static QORVizBaseCodeExtension* Create() { return newest = new LODTool; }
  // The sum tells tools apart: a new one answers 3 to a count of 3, while the old one, already at
  // 2, would answer 5.
  int DoComputeLODs(QORRep*, int count, double*) override { return levels += count; }
  int DoCleanLODs(QORRep*) override { return levels; }
  int levels = 0;
};

TEST(LODTools, AreFoundOnceTheyAreThereAndForgottenWhenTheyEnd) {
  EXPECT_EQ(LODTool::sDoComputeLODs(nullptr, 2, nullptr), 0);
  const QORVizBaseCodeExtensionID id("LODTool", LODTool::ToolName, LODTool::Protocol, LODTool::Create);
  EXPECT_EQ(LODTool::sDoComputeLODs(nullptr, 2, nullptr), 2);
  EXPECT_EQ(LODTool::sDoCleanLODs(nullptr), 2);
  LODTool::newest->Release();
  EXPECT_EQ(LODTool::sDoComputeLODs(nullptr, 3, nullptr), 3);
  LODTool::newest->Release();
}

}  // namespace
