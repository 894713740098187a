/*
 * Owns the commands of one render and runs them on workers that last as long as the process.
 * Submit starts a large command alone and gathers small ones into batches, each a task under one
 * node. Flush runs the remainder on the calling thread, then waits for the node before commands
 * and filter stacks are destroyed.
 */
#include "bounds/vBoundingBoxCmdPool.h"

#include <cstdlib>

#include "Engine/VKLTask.h"
#include "System/QORGetEnv.h"

namespace {

constexpr size_t MostPending = 64, MostHeld = 1 << 14;

size_t ReadSize(const char* variable, int fallback) {
  const char* const text = QORGetEnv(variable);
  // A negative setting becomes 0 here, as it would turn into a huge size_t.
  return std::max(text ? std::atoi(text) : fallback, 0);
}

VKL::vWorkerThread& GetWorkers(int count) {
  // Initialized once, so a later count changes nothing.
  static VKL::vWorkerThread& workers = [count]() -> VKL::vWorkerThread& {
    constexpr int MostWorkers = 256;
    auto* const pool = new VKL::vWorkerThread;
    pool->RunPool(std::min(count, MostWorkers) + 1);  // with the thread that waits
    return *pool;
  }();
  return workers;
}

}  // namespace

size_t QORGetLargestInlinePrimitive() {
  static const size_t size = ReadSize("SET_BBRENDER_MT_VERT_THRES", 100);
  return size;
}

vBoundingBoxCmdPool::vBoundingBoxCmdPool(int workerCount) : _workerCount(workerCount) {}

vBoundingBoxCmdPool::~vBoundingBoxCmdPool() {
  // Set before waiting, so that queued batches skip their remaining commands; one already running
  // finishes. Pending ones are destroyed without a run.
  _isStopped = true;
  Wait();
}

const vBoundingBoxFilterStack* vBoundingBoxCmdPool::Keep(std::unique_ptr<vBoundingBoxFilterStack> filters) {
  return _filters.emplace_back(std::move(filters)).get();
}

void vBoundingBoxCmdPool::Submit(std::unique_ptr<vBoundingBoxDrawBase> command, size_t size) {
  static const size_t batchSize = ReadSize("SET_BBRENDER_MT_BATCH_THRES", 1000);
  vBoundingBoxDrawBase* const held = _commands.emplace_back(std::move(command)).get();
  if (size > batchSize) return Start({held});
  _pending.push_back(held);
  _pendingSize += size;
  // With a batch size of 1000, commands of 400 start together at the third, when the sum is 1200.
  if (_pending.size() < MostPending && _pendingSize <= batchSize) return;
  _pendingSize = 0;
  Start(std::exchange(_pending, {}));
}

void vBoundingBoxCmdPool::Start(Batch batch) {
  if (!_node) _node = GetWorkers(_workerCount).CreateNode();
  VKL::vTaskNode* const task =
      VKL::vTaskDetail::vPooledTask::CreateNode([this, batch = std::move(batch)] { RunBatch(batch); });
  _node->AddTask(task);
  task->Release();
}

void vBoundingBoxCmdPool::RunBatch(const Batch& batch) {
  for (vBoundingBoxDrawBase* const command : batch) {
    if (!_isStopped) command->Execute(_results);
  }
}

void vBoundingBoxCmdPool::Flush() {
  _pendingSize = 0;
  RunBatch(std::exchange(_pending, {}));
  Wait();
}

bool vBoundingBoxCmdPool::IsFull() const {
  return _commands.size() + _filters.size() >= MostHeld;
}

void vBoundingBoxCmdPool::Wait() {
  // Batches hold bare pointers into _commands, so the clearing below must come after the wait. The
  // null left in _node lets the next Start create a new one.
  if (VKL::vTaskNode* const node = std::exchange(_node, nullptr)) {
    VKL::vSynchroNode(node).Wait();
    node->Release();
  }
  _commands.clear();
  _filters.clear();
}
