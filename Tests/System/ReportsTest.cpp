/*
 * Checks the reporting of failed conditions, fatal errors and environment values. A failed check
 * builds a report with expression, detail and shortened source file, and passes it to the current
 * sink: a ReportCapture, a throwing function, or standard error by default. Tests that end the
 * process or read standard error run in a child process.
 */
#include <cstdlib>
#include <gtest/gtest.h>
#include <stdexcept>

#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "System/QORGetEnv.h"
#include "System/QORReportsAfterLock.h"
#include "support/ReportCapture.h"

TEST(QORCheck, ReportsAndGoesOn) {
  ReportCapture reports;
  int evaluations = 0;
  EXPECT_TRUE(QORCheckTrue(++evaluations == 1));
  // The comment inside the expression does not reach the reported text, as the preprocessor
  // removes comments before it quotes an argument. The count of 2 shows that each expression was
  // evaluated once.
  EXPECT_FALSE(QORCheckTrue(++evaluations == 0 /* never */, "100%s"));
  EXPECT_EQ(evaluations, 2);
  int* pMat = nullptr;
  EXPECT_FALSE(QORCheckPointer(pMat));

  const auto entries = reports.Take();
  ASSERT_EQ(entries.size(), 2u);
  EXPECT_EQ(entries[0].kind, QORReportKind::CheckTrue);
  EXPECT_EQ(entries[0].text, "++evaluations == 0");
  EXPECT_EQ(entries[0].detail, "100%s");
  EXPECT_TRUE(entries[0].sourceFile.ends_with("/ReportsTest"));
  EXPECT_EQ(entries[1].text, "pMat");
}

TEST(QORCheck, NamesSourceFilesFromTheProjectOn) {
  char buffer[64];
  // The name starts at the last folder called exactly Halvorn; Halvorn.m does not count. The dot
  // in a.b is not taken for a file extension.
  EXPECT_STREQ(QORReportedSourceFile("/home/a.b/Halvorn/Halvorn/Halvorn.m/src/rep/QORRep.cpp", buffer, 64),
               "Halvorn/Halvorn.m/src/rep/QORRep");
  EXPECT_STREQ(QORReportedSourceFile("Halvorn/Halvorn.m/src/QORRep", buffer, 64),
               "Halvorn/Halvorn.m/src/QORRep");
  EXPECT_STREQ(QORReportedSourceFile("/home/Halvorn/Driver/SoftSupport.cpp", buffer, 64),
               "Driver/SoftSupport");
  // A size of 5 leaves room for four characters and the closing zero.
  EXPECT_STREQ(QORReportedSourceFile("QORRep.cpp", buffer, 5), "QORR");
}

TEST(QORCheckDeathTest, ReportsGoToStandardErrorOnOneLine) {
  EXPECT_EXIT(
      {
        CheckFailure__("50% of %s", "/x/Halvorn/a.cpp", 7, "why");
        std::_Exit(0);
      },
      testing::ExitedWithCode(0), "^50% of %s: why \\(Halvorn/a:7\\)\n$");
}

TEST(QORReportsAfterLock, SendsAllAtTheEndOfTheOutermostThoughTheSinkThrows) {
  // Static, so that the lambda can use it without a capture and still convert to a plain function.
  static int heard = 0;
  const QORReportSink former = QORSetReportSink([](const QORReport&) {
    ++heard;
    throw std::runtime_error("The log is full");
  });
  {
    const QORReportsAfterLock outer;
    {
      const QORReportsAfterLock inner;
      // heard is 0 here, so the check fails and its report waits. The end of inner sends nothing,
      // or heard would not be 0 below.
      QORCheckTrue(heard == 1);
    }
    QORCheckTrue(heard == 2);
    EXPECT_EQ(heard, 0);
  }
  QORSetReportSink(former);
  // Both reports arrived: the exception from the first did not stop the second, nor did it leave
  // the destructor, which would end the process.
  EXPECT_EQ(heard, 2);
}

TEST(QORFatalErrorDeathTest, QuotesTheExpressionAndEndsTheProcess) {
  const int m_cRef = 2;
  EXPECT_EXIT(QORAssertFatal(m_cRef == 1 || m_cRef == 0), testing::KilledBySignal(SIGABRT),
              "^AssertionFailed:m_cRef == 1 \\|\\| m_cRef == 0 \\(.*ReportsTest:[0-9]+\\)\n$");
  // A condition that holds lets the process go on.
  QORAssertFatal(m_cRef == 2);
}

TEST(QORGetEnv, ValuesOutliveTheVariable) {
  setenv("QORTestSwitch", "first", 1);
  const char* first = QORGetEnv("QORTestSwitch");
  char* copy = nullptr;
  EXPECT_EQ(QORGetEnvValue("QORTestSwitch", &copy), 0);
  setenv("QORTestSwitch", "", 1);
  EXPECT_STREQ(QORGetEnv("QORTestSwitch"), "");
  EXPECT_EQ(QORGetEnvValue("QORTestSwitch"), 0);
  unsetenv("QORTestSwitch");
  // The pointer from QORGetEnv keeps its old value after the variable was changed and removed. The
  // other function gives a copy that the caller must free.
  EXPECT_STREQ(first, "first");
  EXPECT_STREQ(copy, "first");
  std::free(copy);

  EXPECT_EQ(QORGetEnv("QORTestSwitch"), nullptr);
  // copy still points to freed memory here; the failure sets it to null.
  EXPECT_NE(QORGetEnvValue("QORTestSwitch", &copy), 0);
  EXPECT_EQ(copy, nullptr);
  EXPECT_EQ(QORGetEnv("qortestswitch"), nullptr);
}
