#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "System/QORExport.h"

// Worker threads and their tasks, which are gathered in nodes that can be waited for:
//   node = pool.CreateNode(); task = vTaskDetail::vPooledTask::CreateNode(function);
//   node->AddTask(task); task->Release();
//   vSynchroNode(node).Wait(); node->Release();
// An exception that leaves a task ends the process.
namespace VKL {

class vTaskNode;

class QOR_EXPORT vWorkerThread {
 public:
  vWorkerThread() = default;
  vWorkerThread(const vWorkerThread&) = delete;
  vWorkerThread& operator=(const vWorkerThread&) = delete;
  // Ends the threads after the tasks that they are at.
  ~vWorkerThread();

  // Starts threads so that `count` can work, with the one that waits. With 1 all tasks run in Wait, in the
  // order in which they came.
  void RunPool(int count);
  // An empty node whose tasks run here, with one reference.
  vTaskNode* CreateNode();

 private:
  friend class vTaskNode;
  void Work();

  std::vector<std::thread> m_threads;
  std::mutex m_mutex;  // guards what follows and the tasks of all nodes
  std::condition_variable m_wake;
  std::deque<vTaskNode*> m_queue;  // each node once for each of its tasks, with a reference
  bool m_ending = false;
};

// A task, or a node that holds tasks.
class QOR_EXPORT vTaskNode {
 public:
  explicit vTaskNode(std::function<void()> task) : m_task(std::move(task)) {}
  explicit vTaskNode(vWorkerThread& pool) : m_pool(&pool) {}
  vTaskNode(const vTaskNode&) = delete;
  vTaskNode& operator=(const vTaskNode&) = delete;

  // Hands over a task, which may start at once. The node takes a reference of its own.
  void AddTask(vTaskNode* task);
  void AddRef() { m_references.fetch_add(1, std::memory_order_relaxed); }
  void Release() {
    if (m_references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
  }

 private:
  friend class vWorkerThread;
  friend class vSynchroNode;
  ~vTaskNode();
  // Runs the first task that nobody took yet, if any. The lock is the pool's, released meanwhile.
  void RunNext(std::unique_lock<std::mutex>& lock);
  void Wait();

  std::atomic<uint32_t> m_references{1};
  std::function<void()> m_task;
  vWorkerThread* m_pool = nullptr;
  std::deque<vTaskNode*> m_waiting;
  unsigned m_unfinished = 0;
  std::condition_variable m_changed;
};

namespace vTaskDetail {
struct vPooledTask {
  template <class F>
  static vTaskNode* CreateNode(F&& function) {
    return new vTaskNode(std::function<void()>(std::forward<F>(function)));
  }
};
}  // namespace vTaskDetail

// Waits for a node.
class QOR_EXPORT vSynchroNode {
 public:
  explicit vSynchroNode(vTaskNode* node) : m_node(node) { m_node->AddRef(); }
  vSynchroNode(const vSynchroNode&) = delete;
  vSynchroNode& operator=(const vSynchroNode&) = delete;
  ~vSynchroNode() { m_node->Release(); }

  // Returns when every task handed to the node has run; helps meanwhile.
  void Wait() { m_node->Wait(); }

 private:
  vTaskNode* const m_node;
};

}  // namespace VKL
