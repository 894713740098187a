#include "threading/QORParallelFor.h"

#include "System/QORMemoryGuard.h"

#ifdef __SANITIZE_THREAD__

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>

#include "System/QORRunOnThreads.h"

// The check sees nothing of how oneTBB's library orders its threads, and would report each task.
void QORParallelFor(size_t count, const std::function<void(size_t)>& task) {
  std::atomic<size_t> next{0};
  std::once_flag failed;
  std::exception_ptr failure;
  const auto work = [&, isGuarded = QORMemoryGuard::IsHeld()] {
    const QORMemoryGuard guard(isGuarded);
    try {
      for (size_t i; (i = next++) < count;) task(i);
    } catch (...) {
      next = count;
      std::call_once(failed, [&] { failure = std::current_exception(); });
    }
  };
  QORRunOnThreads(std::min<size_t>(count, 4), work);
  if (failure) std::rethrow_exception(failure);
}

void QORParallelSort(std::span<uint64_t> numbers) {
  std::ranges::sort(numbers);
}

#else

#include <algorithm>
#include <atomic>
#include <system_error>
#include <tbb/global_control.h>
#include <tbb/parallel_for.h>
#include <tbb/parallel_sort.h>
#include <tbb/task_arena.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

// oneTBB ends the process when the system refuses it a thread. So as many are tried before it is first used:
// where one is refused, the caller does everything alone.
void ProbeThreads() {
  const int count = tbb::this_task_arena::max_concurrency();
  std::atomic<bool> isOver{false};
  std::vector<std::jthread> threads;
  // Also when memory runs out: they are waited for.
  const struct End {
    ~End() {
      isOver = true;
      isOver.notify_all();
    }
    std::atomic<bool>& isOver;
  } end{isOver};
  try {
    while (std::ssize(threads) + 1 < count) threads.emplace_back([&isOver] { isOver.wait(false); });
  } catch (const std::system_error&) {
    new tbb::global_control(tbb::global_control::max_allowed_parallelism, 1);  // for good
  }
}

// Threads may work on while the process ends. oneTBB gives up its scheduler then, and aborts whoever needs a
// new one, so the last is kept. Not earlier, as hosts may want to end it, and as children that are forked
// beside one have no threads to work on.
class Scheduler {
 public:
  // Where the end comes before the first use there is none, and the caller does everything alone.
  static bool Run(const auto& work) {
    const Stay stay;
    pid_t owner = _owner;
    if (owner == Nobody) _owner.compare_exchange_strong(owner, getpid());
    if (owner == Ended) return false;
    [[maybe_unused]] static const bool hasThreads = (ProbeThreads(), true);
    tbb::this_task_arena::isolate(work);
    return true;
  }

  // Must not wait for a lock that is never given back: by a thread that only the parent of a forked child
  // has, or by this one, where the handler of a signal ends the process.
  ~Scheduler() {
    pid_t owner = Nobody;
    if (_owner.compare_exchange_strong(owner, Ended) || owner != getpid() || Stay::depth > 0) return;
    [[gnu::used]] static tbb::task_arena& keeper = *new tbb::task_arena;
    keeper.initialize();
  }

 private:
  struct Stay {
    Stay() { ++depth; }
    ~Stay() { --depth; }
    static constinit thread_local int depth;
  };
  static constexpr pid_t Nobody = 0, Ended = -1;
  static constinit std::atomic<pid_t> _owner;  // the process that worked first
} const scheduler;
constinit thread_local int Scheduler::Stay::depth = 0;
constinit std::atomic<pid_t> Scheduler::_owner{Nobody};

}  // namespace

void QORParallelFor(size_t count, const std::function<void(size_t)>& task) {
  const bool isDone = Scheduler::Run([&, isGuarded = QORMemoryGuard::IsHeld()] {
    tbb::parallel_for(
        tbb::blocked_range<size_t>(0, count, 1),
        [&](const auto& range) {
          const QORMemoryGuard guard(isGuarded);
          for (size_t i = range.begin(); i != range.end(); ++i) task(i);
        },
        tbb::simple_partitioner());
  });
  for (size_t i = 0; !isDone && i < count; ++i) task(i);
}

void QORParallelSort(std::span<uint64_t> numbers) {
  if (!Scheduler::Run([&] { tbb::parallel_sort(numbers.begin(), numbers.end()); }))
    std::ranges::sort(numbers);
}

#endif
