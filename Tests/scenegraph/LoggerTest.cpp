/*
 * Checks the text that a global logger writes to the console or to an HTML page, and the JSON
 * dumps of a rep tree. Tests that depend on an environment variable run in a process of their own,
 * get a temporary directory there and set the variable before they first use the code under test.
 * They then compare captured output, or files read back from that directory. The test of the JSON
 * text needs no variable and stays in the test process.
 */
#include <filesystem>
#include <gmock/gmock.h>
#include <nlohmann/json.hpp>
#include <thread>

#include "format/QORReadWriteQmv.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QORGraphicPrimitive.h"
#include "reps/QOR3DBagRep.h"
#include "scenegraph/SGTextDebugRepTree.h"
#include "scenegraph/_SGLogger.h"
#include "support/OwnProcess.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

namespace {

// The target is read once, at the first use.
void InOwnProcess(void check(const TemporaryDirectory&)) {
  ExpectInOwnProcess([&] {
    check(TemporaryDirectory());
    return !testing::Test::HasFailure();
  });
}

// Moves on by one character after a hit, so overlapping hits count too: "aa" is found twice in
// "aaa".
int Count(const std::string& text, const std::string& part) {
  int count = 0;
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; ++at) ++count;
  return count;
}

TEST(Logger, WritesLinesToTheConsole) {
  InOwnProcess([](const TemporaryDirectory&) {
    setenv("SG_LOGS", "[CONSOLE]", 1);
    testing::internal::CaptureStdout();
    // No group is open yet, so the output must still begin with the START line.
    g_Logger.EndGroup("none runs");
    {
      const _SGLogger::Group group("Import");
      g_Logger.StartLog(_SGLogger::Error, "file", 1);
      g_Logger << "<a> " << 0.5 << " ";
      // S_FALSE comes out as a hexadecimal number, the other two by name.
      for (const HRESULT code : {S_OK, S_FALSE, E_INVALIDARG}) g_Logger.LogHRESULT(code);
      g_Logger.Log(_SGLogger::Detail, static_cast<QORRep*>(nullptr));
    }
    // The whole output must match, so an extra line would fail. The 20 characters before REP are
    // the date, the time and a space after each.
    EXPECT_THAT(
        testing::internal::GetCapturedStdout(),
        testing::MatchesRegex("={17} START Import\n[-0-9]{10} [:0-9]{8} <a> 0.5 S_OK0x00000001E_INVALIDARG\n"
                              "[-0-9: ]{20}REP Logging: passed QORRep is null\n={17} END Import\n"));
  });
}

TEST(Logger, WritesAPageWithNestedGroupsAndSavedReps) {
  InOwnProcess([](const TemporaryDirectory& directory) {
    setenv("SG_LOGS", directory.Path("log.html").c_str(), 1);
    setenv("SG_QMV_Path", directory.Path().c_str(), 1);
    QORRep* const square = MakeSquare(0, 0, 0, 1, 0xFF0000FF);
    {
      const _SGLogger::Group outer("outer"), inner("<inner>");
      g_Logger.Log(_SGLogger::Error, "<script>'&", square);
    }
    g_Logger.Log(_SGLogger::Warning, "after");
    square->Destroy();

    const std::string page = directory.Read("log.html");
    // Markup characters in names and messages must come out escaped, or they would become part of
    // the page. The message inside the groups links to its saved rep.
    EXPECT_THAT(page, ContainsRegex("^<html>.*SG_LOG.*outer.*grp[0-9]+-0.*&lt;inner&gt;.*grp[0-9]+-1.*"
                                    "'red'>- &lt;script&gt;&#39;&amp;<a href='[^']*/out2.qmv'>.* ms.* ms.*"
                                    "'orange'>after</font></div>\r\n$"));
    EXPECT_THAT(page, Not(HasSubstr("http")));
    EXPECT_EQ(Count(page, "<div"), Count(page, "</div>"));
    QORRep* const loaded = QORReadQmv(directory.Path("out2.qmv").c_str(), 0, QORQMVCompoundStorage);
    ASSERT_TRUE(loaded);
    EXPECT_TRUE(loaded->GetGeomElement(0));
    loaded->Destroy();
  });
}

TEST(Logger, KeepsThreadsApartAndAppendsToAnOlderPage) {
  InOwnProcess([](const TemporaryDirectory& directory) {
    directory.Write("log.html", "older");
    setenv("SG_LOGS", directory.Path("log.html").c_str(), 1);
    // Leaves a line open on this thread; the lines of the other threads must not end up in it.
    g_Logger.StartLog(_SGLogger::Detail, "never ended", 1);
    {
      std::vector<std::jthread> threads;
      for (int t = 0; t < 4; ++t) {
        threads.emplace_back([t] {
          for (int i = 0; i < 50; ++i) g_Logger.Log(_SGLogger::Information, t, t, t);
        });
      }
    }
    const std::string page = directory.Read("log.html");
    EXPECT_THAT(page, testing::StartsWith("older<div"));
    // Thread 2 logs 2, 2, 2 as one message, so 222 must appear fifty times; pieces mixed between
    // threads would lower the count.
    for (const char digit : {'0', '1', '2', '3'})
      EXPECT_EQ(Count(page, "'green'>" + std::string(3, digit) + "</font>"), 50);
  });
}

TEST(RepTreeDump, IsJsonOfTheWantedDepth) {
  QOR3DCustomRep* const square = MakeSquare(0, 0, 0, 1, 0xFF0000FF);
  square->GetGP(0)->SetZRWId(5);
  QORModelIdentificator noAddress(7);
  square->SetNewId(noAddress);
  QOR4x4Matrix placement;
  placement.SetTranslation(QORMathVector(1.5, 0, 0));
  QOR3DBagRep* const bag = MakeBag(placement, square);
  QOR3DBagRep* const hidden = QOR3DBagRep::CreateRep();
  hidden->SetShowMode(1, 0);
  bag->AddChild(hidden);
  bag->SetZRWId(4000000000);
  const auto dump = [&](SGTextDebugRepTreeSettings settings, int depth) {
    return nlohmann::json::parse(SGTextDebugRepTree::DebugRepTreeToString(bag, settings, depth));
  };

  auto all = dump({}, -1);
  EXPECT_TRUE(all.contains("QOR3DBagRep"));
  EXPECT_EQ(all["data"].dump(), R"({"ZRWId":"4000000000","show":"1"})");
  EXPECT_EQ(all["children"][0]["primitives"][0]["ZRWId"], "5");
  EXPECT_EQ(all["children"][0]["model"].front(), "0x7");
  EXPECT_EQ(all["children"][1]["data"]["show"], "0");
  EXPECT_EQ(all["children"][1].size(), 2u);
  // Depth 2 reaches the children. The hidden bag keeps its place in the list as a mere word.
  auto chosen = dump({.writesMatrices = true, .skipsHidden = true}, 2);
  EXPECT_THAT(chosen["data"]["matrix"].get<std::string>(), HasSubstr(" 1.5 "));
  EXPECT_EQ(chosen["children"][1], "Hidden");
  // Depth 1 ends at the root, and its children become dots.
  EXPECT_EQ(dump({}, 1)["children"].dump(), R"(["...","..."])");
  bag->Destroy();
}

TEST(RepTreeDump, NumbersItsFilesAndFollowsNoLink) {
  InOwnProcess([](const TemporaryDirectory& directory) {
    setenv("QORTemp", directory.Path().c_str(), 1);
    directory.Write("victim", "kept");
    // The first name is already taken by a link. Writing through it would overwrite the victim, so
    // that text must stay and a dump must still reach number 2.
    std::filesystem::create_symlink(directory.Path("victim"), directory.Path("dbgSceneGraphDump_1.json"));
    QORRep* const rep = QOR3DBagRep::CreateRep();
    for (int i = 0; i < 2; ++i) SGTextDebugRepTree::DebugRepTree(rep, {}, 0);
    EXPECT_EQ(directory.Read("victim"), "kept");
    EXPECT_EQ(directory.Read("dbgSceneGraphDump_2.json"), "\"...\"");
    rep->Destroy();
  });
}

}  // namespace
