/*
 * Splits a number of items into ranges, runs a kernel on each and merges the job lists they return
 * into one. The parameter of the suite chooses between RunLoop() and RunTasks(), so both must keep
 * the same rules.
 */
#include <algorithm>
#include <gtest/gtest.h>
#include <stdexcept>

#include "io/QORSGMsgLoopJobs.h"
#include "io/QORSGParallelJobs.h"

namespace {

class QORSGParallelJobsTest : public testing::TestWithParam<bool> {
 protected:
  void Run(size_t count, const QORSGParallelJobs::Kernel& kernel) {
    GetParam() ? parallel.RunLoop(count, jobs, kernel) : parallel.RunTasks(count, jobs, kernel);
  }

  QORSGParallelJobs parallel;
  QORSGMsgLoopJobs jobs;
};

}  // namespace

TEST_P(QORSGParallelJobsTest, VisitsEachItemOnceAndMergesAll) {
  for (const size_t count : {0, 1, 3, 64, 1025, 10007}) {
    std::vector<std::atomic<int>> visits(count);
    // Merging adds to the count, so it has to start at zero for each size.
    jobs.SetRepCount(QORSGRepCountType::VisibleQMV, 0);
    Run(count, [&](size_t first, size_t last) {
      // Each range fills a list of its own, so the kernels share only the atomic visits.
      QORSGMsgLoopJobs part;
      for (size_t i = first; i < last; ++i) {
        ++visits[i];
        part.IncrementRepCount(QORSGRepCountType::VisibleQMV);
      }
      return part;
    });
    EXPECT_TRUE(std::ranges::all_of(visits, [](int times) { return times == 1; })) << count;
    EXPECT_EQ(jobs.GetRepCount(QORSGRepCountType::VisibleQMV), count);
  }
}

TEST_P(QORSGParallelJobsTest, WhatARangeThrowsReachesTheCaller) {
  const auto kernel = [](size_t first, size_t) {
    // Only one range starts at 0; the others finish normally.
    if (first == 0) throw std::runtime_error("the first range");
    return QORSGMsgLoopJobs();
  };
  EXPECT_THROW(Run(5000, kernel), std::runtime_error);
}

INSTANTIATE_TEST_SUITE_P(TasksAndLoop, QORSGParallelJobsTest, testing::Bool());
