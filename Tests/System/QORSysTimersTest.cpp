/*
 * Checks clocks and host queries against bounds that hold on any ordinary machine, since exact
 * values cannot be known. Sleeps give the lower bounds, and the system's own time encloses the
 * calendar time from both sides.
 */
#include <cstdlib>
#include <ctime>
#include <gtest/gtest.h>

#include "System/QORSysHost.h"
#include "System/QORSysTimers.h"
#include "System/QORThreads.h"

TEST(QORSysTimers, LapTimerStartsAnewAtEachCall) {
  ZMOSysTimer timer;
  uint64_t processor = 0;
  uint64_t elapsed = 0;
  QORSleep(30);
  timer.GetTime(processor, elapsed);
  // 30 ms are 30000 microseconds. A sleeping thread uses hardly any processor time, so that figure
  // must stay below the elapsed one.
  EXPECT_GE(elapsed, 30000u);
  EXPECT_LT(processor, elapsed);
  uint64_t next = 0;
  timer.GetTime(processor, next);
  // Covers only the moment since the previous call; without the restart it would include the 30 ms
  // again.
  EXPECT_LT(next, elapsed);
}

TEST(QORSysTimers, ElapseTimeCountsMicroseconds) {
  QORSysElapseTime clock;
  QORSleep(20);
  EXPECT_GE(clock.GetElapse(), 20000.0);
  EXPECT_LT(clock.GetElapse(), 60e6);
}

TEST(QORSysTimers, CalendarTimeIsFormatted) {
  const time_t before = std::time(nullptr);
  const int64_t seconds = std::atoll(QORTime(0).Format("%s").c_str());
  EXPECT_GE(seconds, before);
  // QORGetTimeOfDay counts milliseconds, hence the division.
  EXPECT_LE(seconds, QORGetTimeOfDay() / 1000);
}

TEST(QORSysHost, MemoryIsPlausible) {
  uint64_t total = 0;
  uint64_t available = 0;
  ASSERT_EQ(QORGetPhysicalMemory(total, available), S_OK);
  EXPECT_GT(available, 0u);
  EXPECT_LT(available, total);
  uint64_t used[6];
  int last;
  ASSERT_EQ(QORGetMemoryInfo(used[0], used[1], used[2], used[3], used[4], used[5], last), S_OK);
  EXPECT_GT(used[1], 1024u);
  // The total is in bytes and used[1] in units of 1024 bytes.
  EXPECT_LT(used[1], total / 1024);
  EXPECT_EQ(used[4], 0u);
}

TEST(QORSysHost, CodePageFollowsTheUsersLanguage) {
  const char* const former = std::getenv("LC_ALL");
  // Copied, because setenv may invalidate the string that getenv returned.
  const std::string restore = former ? former : "";
  // The language alone does not decide: zh_TW gives 950 but zh_CN 936. An encoding suffix makes no
  // difference.
  const struct {
    const char* locale;
    int codePage;
  } cases[] = {{"ja_JP.UTF-8", 932}, {"zh_TW", 950},  {"zh_CN.UTF-8", 936}, {"ru_RU", 1251},
               {"pl", 1250},         {"de_DE", 1252}, {"C", 1252}};
  for (const auto& [locale, codePage] : cases) {
    setenv("LC_ALL", locale, 1);
    EXPECT_EQ(QORGetSystemCodePage(), codePage) << locale;
  }
  former ? setenv("LC_ALL", restore.c_str(), 1) : unsetenv("LC_ALL");
}
