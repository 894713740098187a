/*
 * Runs tasks on worker threads and on the thread that waits. AddTask puts a task into its node
 * and, if there are threads, the node into the pool's queue; workers and Wait both take tasks
 * through RunNext. The pool's mutex guards all of this and is released while a task runs.
 */
#include "Engine/VKLTask.h"

namespace VKL {

vWorkerThread::~vWorkerThread() {
  {
    std::lock_guard lock(m_mutex);
    m_ending = true;
  }
  m_wake.notify_all();
  for (std::thread& thread : m_threads) thread.join();
  for (vTaskNode* node : m_queue) node->Release();
}

void vWorkerThread::RunPool(int count) {
  // The waiting thread counts as one: on a fresh pool a count of 4 starts 3 threads. A smaller
  // count later stops none.
  std::lock_guard lock(m_mutex);
  while (static_cast<int>(m_threads.size()) + 1 < count) m_threads.emplace_back([this] { Work(); });
}

vTaskNode* vWorkerThread::CreateNode() {
  return new vTaskNode(*this);
}

void vWorkerThread::Work() {
  std::unique_lock lock(m_mutex);
  for (;;) {
    m_wake.wait(lock, [this] { return m_ending || !m_queue.empty(); });
    if (m_ending) return;
    vTaskNode* const node = m_queue.front();
    m_queue.pop_front();
    node->RunNext(lock);
    lock.unlock();
    node->Release();
    lock.lock();
  }
}

vTaskNode::~vTaskNode() {
  for (vTaskNode* task : m_waiting) task->Release();
}

void vTaskNode::AddTask(vTaskNode* task) {
  task->AddRef();
  std::lock_guard lock(m_pool->m_mutex);
  m_waiting.push_back(task);
  ++m_unfinished;
  m_changed.notify_all();
  // Without threads nobody would empty the queue; Wait runs the tasks itself.
  if (m_pool->m_threads.empty()) return;
  AddRef();
  m_pool->m_queue.push_back(this);
  m_pool->m_wake.notify_one();
}

void vTaskNode::RunNext(std::unique_lock<std::mutex>& lock) {
  if (m_waiting.empty()) return;  // somebody who waits was quicker
  vTaskNode* const task = m_waiting.front();
  m_waiting.pop_front();
  lock.unlock();
  [task]() noexcept { task->m_task(); }();
  task->Release();
  lock.lock();
  // Counted down only after the run, so Wait can't return while a task is still at work.
  if (--m_unfinished == 0) m_changed.notify_all();
}

void vTaskNode::Wait() {
  std::unique_lock lock(m_pool->m_mutex);
  while (m_unfinished) {
    if (m_waiting.empty())
      m_changed.wait(lock);
    else
      RunNext(lock);
  }
}

}  // namespace VKL
