/*
 * Runs tasks through a worker pool and waits for them. Tasks are added to a node, a vSynchroNode
 * is made from that node, and its Wait returns once they have all run. Whoever creates a task or
 * node gives back its own reference with Release.
 */
#include <atomic>
#include <gtest/gtest.h>
#include <stdexcept>

#include "Engine/VKLTask.h"

namespace {

template <class F>
void Add(VKL::vTaskNode* node, F&& function) {
  VKL::vTaskNode* const task = VKL::vTaskDetail::vPooledTask::CreateNode(std::forward<F>(function));
  node->AddTask(task);
  task->Release();
}

TEST(VKLTask, WaitReturnsWhenEveryTaskHasRun) {
  VKL::vWorkerThread pool;
  pool.RunPool(4);
  std::atomic<int> done{0};
  for (int round = 0; round < 100; ++round) {
    VKL::vTaskNode* const node = pool.CreateNode();
    for (int i = 0; i < 50; ++i) {
      Add(node, [&done] {
        std::this_thread::yield();
        ++done;
      });
    }
    VKL::vSynchroNode synchro(node);
    // Given up before Wait, so synchro has to keep the node alive by itself.
    node->Release();
    synchro.Wait();
    ASSERT_EQ(done, 50 * (round + 1));
  }
}

TEST(VKLTask, WithoutWorkersTasksRunInWaitInTheirOrder) {
  VKL::vWorkerThread pool;
  // A pool of 1 leaves the work to the waiting thread, so the tasks run one after the other and
  // order needs no lock.
  pool.RunPool(1);
  VKL::vTaskNode* const node = pool.CreateNode();
  std::vector<int> order;
  for (int i = 0; i < 5; ++i) {
    Add(node, [&order, i, caller = std::this_thread::get_id()] {
      EXPECT_EQ(std::this_thread::get_id(), caller);
      order.push_back(i);
    });
  }
  EXPECT_TRUE(order.empty());
  VKL::vSynchroNode(node).Wait();
  EXPECT_EQ(order, (std::vector<int>{0, 1, 2, 3, 4}));
  node->Release();
}

TEST(VKLTaskDeathTest, ExceptionInATaskIsFatal) {
  // The statement runs in a child process, whose error output has to contain the text.
  EXPECT_DEATH(
      {
        VKL::vWorkerThread pool;
        VKL::vTaskNode* const node = pool.CreateNode();
        Add(node, [] { throw std::runtime_error("lost otherwise"); });
        VKL::vSynchroNode(node).Wait();
      },
      "lost otherwise");
}

}  // namespace
