#include <atomic>
#include <cerrno>
#include <gtest/gtest.h>
#include <tbb/global_control.h>

#include "FileScene.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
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
  if (left == 0) errno = ENOMEM;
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

// Without the pool each rep is an allocation. Every third one fails once.
void ExpectRefusals(auto&& prepare, auto&& read) {
  ExpectNoFailureWith("SG_UseTBB_Alloc", "0", [&] {
    // oneTBB ends the process when a thread of its own gets no memory.
    const tbb::global_control alone(tbb::global_control::max_allowed_parallelism, 1);
    const auto file = prepare();
    const ReportCapture reports;
    int refused = 0;
    for (long first = 0, hasFailed = 1; hasFailed; first += 3) {
      untilFailure = first;
      QORRep* const root = read(file);
      hasFailed = untilFailure.exchange(-1) < 0;
      refused += !root;
      if (root) root->Destroy();
    }
    EXPECT_GT(refused, 100);
  });
}

TEST(Memory, FilesAreRefusedWhereverItRunsOut) {
  ExpectRefusals([] { return Save(*FileScene().root); },
                 [](const std::string& file) { return Load(file).root; });
}

TEST(Memory, PackagesAreRefusedWhereverItRunsOut) {
  const auto prepare = [] {
    char* stream = nullptr;
    uint64_t size = 0;
    EXPECT_EQ(S_OK, QORExportToStrov().Export(&*FileScene().root, nullptr, {}, stream, size));
    QORRep* root = nullptr;  // what the process makes once is there afterwards
    EXPECT_TRUE(QORStrovReader().Open(stream, size, root));
    root->Destroy();
    return std::string_view(stream, size);
  };
  ExpectRefusals(prepare, [](std::string_view stream) {
    QORRep* root = nullptr;
    return QORStrovReader().Open(stream.data(), stream.size(), root) ? root : nullptr;
  });
}

#endif
