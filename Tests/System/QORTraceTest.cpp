/*
 * Checks which traces speak and what their reports contain. The fixture names the active traces in
 * an environment variable and catches reports in ReportCapture, from which the tests read text,
 * kind, detail and source file. The variable must be set before a trace is created. Abend reports
 * and stack traces are checked without that fixture.
 */
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <vector>

#include "System/QORStackTrace.h"
#include "System/QORSysLogAbend.h"
#include "System/QORTrace.h"
#include "support/ReportCapture.h"

namespace {

using Texts = std::vector<std::string>;

struct TraceTest : testing::Test {
  TraceTest() { setenv("QORSysTraces", "Other,TestTrace,QORSysBftier", 1); }
  ~TraceTest() override { unsetenv("QORSysTraces"); }
  ReportCapture reports;
};

}  // namespace

TEST_F(TraceTest, OnlyNamedTracesSpeak) {
  // "Test" is the beginning of a listed name, which must not be enough: names are compared whole.
  QORTrace named("TestTrace"), shorter("Test");
  named.Print("%d of %s\n", 3, "many");
  shorter.Print("nothing");
  // The line break at the end of the format is not part of the reported text.
  EXPECT_EQ(reports.Texts(), Texts{"3 of many"});
  named.SetActive(false);
  named.Print("nothing");
  QORSysBftier(200, "QORGeomVisuTessParamAccess::GetParam", 0);
  EXPECT_EQ(reports.Texts(), Texts{"QORGeomVisuTessParamAccess::GetParam failed at step 200"});
}

TEST_F(TraceTest, AHandleIsNullWhileItsTraceIsOff) {
  ZMOSysTrace* trace = nullptr;
  ZMOSysTraceCreate__(trace, "TestTrac");
  EXPECT_EQ(trace, nullptr);
  // Destroying a null handle is allowed, so callers need not ask whether the trace was on.
  ZMOSysTraceDestroy__(trace);
  ZMOSysTraceCreate__(trace, "TestTrace");
  ASSERT_NE(trace, nullptr);
  // Much longer than a usual line buffer. The test asks for more than 1000 characters of it, so a
  // cut is allowed but an overflow is not.
  trace->Info("%s", std::string(5000, 'x').c_str());
  trace->Error("/a/Halvorn/b.cpp", 5, "%s", "broken");
  ZMOSysTraceDestroy__(trace);
  EXPECT_EQ(trace, nullptr);
  const auto entries = reports.Take();
  ASSERT_EQ(entries.size(), 2u);
  EXPECT_GT(entries[0].text.size(), 1000u);
  EXPECT_EQ(entries[1].kind, QORReportKind::TraceError);
  EXPECT_EQ(entries[1].detail, "TestTrace");
  EXPECT_EQ(entries[1].sourceFile, "Halvorn/b");
}

TEST(QORSysLogAbend, TakesTheTextAsItIs) {
  ReportCapture reports;
  QORSysLogAbend("100%s");
  const auto entries = reports.Take();
  ASSERT_EQ(entries.size(), 1u);
  EXPECT_EQ(entries[0].kind, QORReportKind::Abend);
  EXPECT_EQ(entries[0].text, "100%s");
}

TEST(QORStackTrace, NamesItsFrames) {
  const QORStackTrace trace;
  char text[256] = "";
  bool isNamed = false;
  for (int i = 0; i < trace.GetFrameCount(); ++i) {
    EXPECT_TRUE(trace.GetFrame(i, text, sizeof text));
    isNamed |= std::string(text).find("SystemTests") != std::string::npos;
  }
  EXPECT_TRUE(isNamed);
  char little[4];
  // A name cut to fit a small buffer still counts as success, whereas an index past the last frame
  // fails and empties the text.
  EXPECT_TRUE(trace.GetFrame(0, little, sizeof little));
  EXPECT_FALSE(trace.GetFrame(trace.GetFrameCount(), text, sizeof text));
  EXPECT_STREQ(text, "");
}
