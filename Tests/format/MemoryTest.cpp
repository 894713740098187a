#include <atomic>
#include <gtest/gtest.h>

#include "FileScene.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"

// The checks of memory bring allocators of their own.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

extern "C" {
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
}

namespace {

// How many allocations of the process come before the one that fails; -1 for none.
constinit std::atomic<long> untilFailure{-1};

bool IsDue() {
  long left = untilFailure.load(std::memory_order_relaxed);
  while (left >= 0 && !untilFailure.compare_exchange_weak(left, left - 1)) {
  }
  return left == 0;
}

}  // namespace

#define OVER_ALL_LIBRARIES extern "C" __attribute__((visibility("default")))
OVER_ALL_LIBRARIES void* malloc(size_t size) {
  return IsDue() ? nullptr : __libc_malloc(size);
}
OVER_ALL_LIBRARIES void* calloc(size_t count, size_t size) {
  return IsDue() ? nullptr : __libc_calloc(count, size);
}
OVER_ALL_LIBRARIES void* realloc(void* block, size_t size) {
  return IsDue() ? nullptr : __libc_realloc(block, size);
}

TEST(Memory, FilesAreRefusedWhereverItRunsOut) {
  // Without the pool each rep is an allocation.
  ExpectNoFailureWith("SG_UseTBB_Alloc", "0", [] {
    const std::string file = Save(*FileScene().root);
    const ReportCapture reports;
    int refused = 0;
    for (long first = 0, hasFailed = 1; hasFailed; first += 3) {
      untilFailure = first;
      const qmvFileStatus read = Load(file);
      hasFailed = untilFailure.exchange(-1) < 0;
      refused += !read.root;
      if (read.root) read.root->Destroy();
    }
    EXPECT_GT(refused, 100);
  });
}

#endif
