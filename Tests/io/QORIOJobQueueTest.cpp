/*
 * Checks the order in which job queues give out jobs, how a size limit drops the least urgent, and
 * what becomes of references and states. The fixture keeps one reference to each job it makes, so
 * a test can still look at a job that a queue has popped or dropped. Its queues are locals of the
 * test bodies and are gone before the fixture counts living jobs.
 */
#include <gmock/gmock.h>
#include <limits>
#include <string>
#include <thread>
#include <vector>

#include "TestJob.h"
#include "io/QORIOJobQueue.h"
#include "io/QORIOTaskManager.h"

using enum QOREIOJobState;
using testing::ElementsAre;

namespace {

// The destructor gives up the fixture's references and then expects no living job, so a reference
// that a queue failed to release fails the test.
class QORIOJobQueueTest : public testing::Test {
 protected:
  ~QORIOJobQueueTest() override {
    jobs.clear();
    EXPECT_EQ(TestJob::living, 0);
  }

  TestJob* Make(float priority) {
    jobs.push_back(MakeJob(priority));
    jobs.back()->ForceState(Scheduled);
    return jobs.back().get();
  }
  TestJob* Push(QORIOJobQueue& queue, float priority) {
    TestJob* const job = Make(priority);
    QORIOJob* evicted;
    EXPECT_EQ(queue.PushBack(job, evicted), S_OK);
    // The reference to an evicted job passes to the caller, who has to release it.
    if (evicted) evicted->Release();
    return job;
  }
  static std::vector<QORIOJob*> PopAll(QORIOJobQueue& queue) {
    std::vector<QORIOJob*> popped;
    // TryPop hands over a reference too. The collected pointers stay valid after its release
    // because the fixture still holds the jobs.
    for (QORIOJob* job; SUCCEEDED(queue.TryPop(job)); job->Release()) popped.push_back(job);
    return popped;
  }

  std::vector<TestJobPtr> jobs;
};

}  // namespace

TEST_F(QORIOJobQueueTest, GivesOutTheMostUrgentAndOfEqualsTheFirst) {
  QORIOJobQueue queue;
  QORIOJob* const a = Push(queue, 1);
  QORIOJob* const b = Push(queue, 2);
  QORIOJob* const c = Push(queue, 1);
  QORIOJob* const d = Push(queue, 2);
  QORIOJob* const e = Push(queue, 0);
  EXPECT_EQ(queue.Remove(d), S_OK);
  EXPECT_EQ(queue.Remove(d), E_FAIL);
  e->TrySetPriority(9);
  // A changed priority takes effect with the sort: e at 9 comes first, then b at 2, then a and c
  // at 1 in the order of their pushes.
  queue.Sort();
  EXPECT_THAT(PopAll(queue), ElementsAre(e, b, a, c));
}

TEST_F(QORIOJobQueueTest, AFullQueueKeepsTheMostUrgent) {
  QORIOJobQueue queue(2);
  QORIOJob* const low = Push(queue, 1);
  EXPECT_EQ(queue.GetThreshold(), std::numeric_limits<float>::lowest());
  Push(queue, 2);
  EXPECT_EQ(queue.GetThreshold(), 1);
  QORIOJob* evicted;
  // A full queue wants more than its threshold: 1 against 1 is refused, 3 pushes out low.
  EXPECT_EQ(queue.PushBack(Make(1), evicted), E_FAIL);
  EXPECT_EQ(queue.PushBack(Make(3), evicted), S_OK);
  EXPECT_EQ(evicted, low);
  EXPECT_EQ(low->Release(), 1);
  // A lower limit keeps newcomers out but doesn't drop jobs already held.
  queue.SetSizeLimit(1);
  EXPECT_EQ(queue.Size(), 2);

  queue.Clear();
  EXPECT_EQ(jobs[1]->GetState(), Idle);
  queue.SetSizeLimit(0);
  EXPECT_EQ(queue.PushBack(Make(9), evicted), E_FAIL);
  EXPECT_EQ(queue.GetThreshold(), std::numeric_limits<float>::max());
}

TEST_F(QORIOJobQueueTest, MergingDropsTheLeastUrgentOfBoth) {
  QORIOJobQueue queue(3), other(3);
  QORIOJob* const own5 = Push(queue, 5);
  QORIOJob* const own3 = Push(queue, 3);
  QORIOJob* const own1 = Push(queue, 1);
  QORIOJob* const other5 = Push(other, 5);
  Push(other, 3);
  Push(other, 2);
  int taken = -1, dropped = -1;
  // Of 5, 3, 1 and 5, 3, 2 the best three stay. Own jobs win ties, so only the other 5 is taken,
  // and own 1 and the other 3 and 2 are dropped.
  EXPECT_EQ(queue.Merge(other, &taken, &dropped), S_OK);
  EXPECT_EQ(taken, 1);
  EXPECT_EQ(dropped, 3);
  EXPECT_EQ(other.Size(), 0);
  EXPECT_EQ(own1->GetState(), Idle);
  taken = -1;
  queue.Merge(other, &taken, nullptr);
  EXPECT_EQ(taken, -1);
  EXPECT_THAT(PopAll(queue), ElementsAre(own5, other5, own3));
}

TEST_F(QORIOJobQueueTest, RunsContinuationsThatAreScheduled) {
  std::vector<QORIOJob*> parents;
  const auto note = [&](QORIOJob*, QORIOJob* parent) { parents.push_back(parent); };
  const TestJobPtr a = MakeJob(0, note), b = MakeJob(0, note), c = MakeJob(0, note);
  a->continuation = b.get();
  b->continuation = c.get();
  a->ForceState(Scheduled);
  b->ForceState(Scheduled);
  QORIOJobQueue queue;
  QORIOJob* evicted;
  queue.PushBack(a.get(), evicted);
  int count = 0;
  EXPECT_EQ(queue.TryPopAndExecute(count), S_OK);
  EXPECT_THAT(parents, ElementsAre(nullptr, a.get()));
  // The count covers the whole chain of three, though c is idle and doesn't run.
  EXPECT_EQ(count, 3);
  EXPECT_EQ(b->GetState(), Done);
  EXPECT_EQ(c->GetState(), Idle);
  EXPECT_EQ(queue.TryPopAndExecute(count), E_FAIL);

  c->ForceState(CancelRequested);
  queue.PushBack(c.get(), evicted);
  EXPECT_EQ(queue.TryPopAndExecute(count), S_OK);
  EXPECT_EQ(c->GetState(), Cancelled);
  EXPECT_EQ(c->runs, 0);
}

TEST_F(QORIOJobQueueTest, AStoppedSharedQueueGivesOutNothing) {
  QORIOSharedJobQueue queue;
  std::thread waiter([&] {
    int count = 0;
    // The loop ends at the first failure, so an empty queue has to block its caller until a job
    // comes or the queue is stopped.
    while (SUCCEEDED(queue.TryPopAndExecute(count))) {
    }
  });
  TestJob* const job = Push(queue, 1);
  EXPECT_TRUE(job->WaitForState(Done, 0));
  queue.SetStopped(true);
  waiter.join();
  Push(queue, 1);
  QORIOJob* popped;
  EXPECT_EQ(queue.TryPop(popped), E_FAIL);
  EXPECT_EQ(queue.Size(), 1);
}

// Owners change priorities while a queue sorts, and what goes with a job may use the queue that drops it.
TEST_F(QORIOJobQueueTest, SharedQueuesStandWhatOwnersDo) {
  QORIOSharedJobQueue queue;
  for (int i = 0; i < 500; ++i) Push(queue, static_cast<float>(i));
  std::thread owner([&] {
    for (int round = 0; round < 200; ++round) {
      for (const TestJobPtr& job : jobs) job->TrySetPriority(static_cast<float>((round * 7919) % 503));
    }
  });
  for (int i = 0; i < 200; ++i) queue.Sort();
  owner.join();
  EXPECT_EQ(queue.Size(), 500);

  struct Nosy : TestJob {
    explicit Nosy(QORIOJobQueue& queue) : _queue(queue) {}
    ~Nosy() override { _queue.Size(); }
    QORIOJobQueue& _queue;
  };
  auto* const nosy = new Nosy(queue);
  QORIOJob* evicted;
  queue.PushBack(nosy, evicted);
  // The queue now holds the last reference. Clear thus runs a destructor that calls Size, which
  // would hang if the queue still held a plain lock.
  nosy->Release();
  queue.Clear();
}

TEST_F(QORIOJobQueueTest, TheTaskManagerTakesAJobOutOfAllQueues) {
  QORIOJobQueue first;
  QORIOSharedJobQueue second;
  QORIOTaskManager& manager = QORIOTaskManager::Get();
  manager.RecordQueue(&first);
  manager.RecordQueue(&second);
  TestJob* const job = Push(first, 1);
  Push(first, 1);
  QORIOJob* evicted;
  second.PushBack(job, evicted);
  EXPECT_EQ(manager.RemoveJobFromQueues(job), S_OK);
  EXPECT_EQ(first.Size() + second.Size(), 1);
  // The queues are locals, so the manager has to forget them before they go. Removing one twice
  // does no harm.
  manager.RemoveQueue(&first);
  manager.RemoveQueue(&second);
  EXPECT_EQ(manager.RemoveQueue(&second), S_OK);
}
