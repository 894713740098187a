#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "bounds/vBoundingBoxCommands.h"

namespace VKL {
class vTaskNode;
}

// Hands the commands of one render to the workers of the process, small ones in batches. The first pool
// decides how many workers there are.
class vBoundingBoxCmdPool {
 public:
  explicit vBoundingBoxCmdPool(int workerCount);
  // Commands that have not begun never will.
  ~vBoundingBoxCmdPool();

  vBoundingBoxResults& GetResults() { return _results; }
  // The stack lives until the next Flush.
  const vBoundingBoxFilterStack* Keep(std::unique_ptr<vBoundingBoxFilterStack> filters);
  // The size is in vertices or indices.
  void Submit(std::unique_ptr<vBoundingBoxDrawBase> command, size_t size);
  // Returns when all commands have run.
  void Flush();
  // Whether it holds so many that they had better be flushed.
  bool IsFull() const;

 private:
  using Batch = std::vector<vBoundingBoxDrawBase*>;

  void Start(Batch batch);
  void RunBatch(const Batch& batch);
  void Wait();

  const int _workerCount;
  vBoundingBoxResults _results;
  VKL::vTaskNode* _node = nullptr;
  std::atomic<bool> _isStopped = false;
  std::vector<std::unique_ptr<vBoundingBoxFilterStack>> _filters;
  std::vector<std::unique_ptr<vBoundingBoxDrawBase>> _commands;
  Batch _pending;
  size_t _pendingSize = 0;
};

// Primitives up to this size are measured at once: SET_BBRENDER_MT_VERT_THRES.
size_t QORGetLargestInlinePrimitive();
