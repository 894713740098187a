/*
 * Checks the life of a single job: the state it ends in after Execute or Schedule, the one
 * continuation a policy keeps, and the result a future hands out. The tests force states directly
 * instead of using threads, so each outcome depends only on the state set before or during the
 * run.
 */
#include <gtest/gtest.h>

#include "System/QORUnicodeString.h"
#include "TestJob.h"
#include "io/QORIOFuture.h"
#include "io/QORIOJobPolicies.h"
#include "io/QORIOJobQueue.h"

using enum QOREIOJobState;

TEST(QORIOJob, EndsAsItsStateAsks) {
  // A job starts in before, sets itself to during while it runs, and must end in after. A retry
  // request ends as Idle after a single run, a cancel request made beforehand prevents the run,
  // and Done or Running jobs are refused untouched.
  struct Case {
    QOREIOJobState before, during, after;
    HRESULT result;
    int runs;
  };
  const Case cases[] = {{Idle, Running, Done, S_OK, 1},
                        {Scheduled, Running, Done, S_OK, 1},
                        {Retry, Running, Done, S_OK, 1},
                        {Idle, ResetRequested, Idle, S_OK, 1},
                        {Idle, Retry, Idle, S_OK, 1},
                        {Idle, CancelRequested, Cancelled, S_OK, 1},
                        {Idle, Deferred, Deferred, S_OK, 1},
                        {Idle, Scheduled, Scheduled, E_FAIL, 1},
                        {CancelRequested, Running, Cancelled, S_OK, 0},
                        {Done, Running, Done, E_FAIL, 0},
                        {Running, Running, Running, E_FAIL, 0}};
  for (const Case& c : cases) {
    const TestJobPtr job = MakeJob(0, [&](QORIOJob* self, QORIOJob*) { self->ForceState(c.during); });
    job->ForceState(c.before);
    EXPECT_EQ(job->Execute(nullptr), c.result);
    EXPECT_EQ(job->GetState(), c.after);
    EXPECT_EQ(job->runs, c.runs);
  }
  EXPECT_EQ(TestJob::living, 0);
}

TEST(QORIOJob, GoesBackToIdleWhenNobodySchedulesIt) {
  // This name hides the enumerator Scheduled within the test, which is why the state is written
  // out in full below.
  struct Scheduled : TestJob {
    QORIOJob* _GetScheduler() override { return scheduler; }
    QORIOJob* scheduler = nullptr;
  };
  const TestJobPtr scheduler = MakeJob();
  const std::unique_ptr<Scheduled, ReleaseJob> job(new Scheduled);
  EXPECT_EQ(job->Schedule(nullptr), E_NOTIMPL);
  // A failed attempt must not leave the job Scheduled, or the next Schedule would be refused like
  // the last one here.
  EXPECT_EQ(job->GetState(), Idle);
  job->scheduler = scheduler.get();
  EXPECT_EQ(job->Schedule(nullptr), S_OK);
  EXPECT_EQ(job->GetState(), QOREIOJobState::Scheduled);
  EXPECT_EQ(scheduler->runs, 1);
  EXPECT_EQ(job->Schedule(nullptr), E_FAIL);
}

TEST(QORIOJobPolicies, KeepTheFirstJob) {
  const TestJobPtr first = MakeJob(), second = MakeJob();
  QORIOJobContinuationPolicy policy;
  EXPECT_EQ(policy.SetContinuation(first.get()), S_OK);
  EXPECT_EQ(policy.SetContinuation(second.get()), E_FAIL);
  EXPECT_EQ(policy.GetContinuation(), first.get());
}

TEST(QORIOFuture, KeepsTheResultWithoutTheJob) {
  struct Answer : TestJob {
    void* GetResult(int& size) override {
      size = sizeof(answer);
      return &answer;
    }
    QORUnicodeString answer;
  };
  auto* const job = new Answer;
  job->ForceState(Running);
  QORIOFuture<QORUnicodeString> future(*job);
  QORUnicodeString answer = "nothing";
  EXPECT_FALSE(future.TryGet(answer));
  EXPECT_EQ(answer, "nothing");

  job->answer = "file://x";
  job->ForceState(Done);
  job->Release();
  // The copy is made before either future has fetched the result, so each must fetch it for
  // itself. Once both have, the job is gone, and a further TryGet is served from what the future
  // kept.
  QORIOFuture<QORUnicodeString> copy = future;
  EXPECT_TRUE(future.TryGet(answer));
  EXPECT_EQ(answer, "file://x");
  EXPECT_TRUE(copy.TryGet(answer));
  EXPECT_EQ(TestJob::living, 0);
  EXPECT_TRUE(future.TryGet(answer));
}
