/*
 * Checks threads, waiting points and per-thread values against real threads. TestThread runs a
 * given function in Begin, and the tests bring what it saw back through captured variables. These
 * are read after a join, which also orders the memory accesses, so plain variables suffice there.
 */
#include <atomic>
#include <chrono>
#include <functional>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

#include "System/QORThreads.h"

using namespace std::chrono_literals;

namespace {

class TestThread : public QORThreads {
 public:
  explicit TestThread(std::function<void()> work)
      : QORThreads("a name of more than 15 characters"), _work(work) {}
  // Join has to happen here and not in the base class: Begin is virtual and uses _work, so the
  // thread must end while this part of the object still exists.
  ~TestThread() override { Join(); }
  int Begin(void* arg) override {
    _arg = reinterpret_cast<uint64_t>(arg);
    _work();
    return 0;
  }

  uint64_t _arg = 0;

 private:
  std::function<void()> _work;
};

}  // namespace

TEST(QORThreads, KnowsItselfAndEndsOnce) {
  QORThreads* seen = nullptr;
  uint32_t seenId = 0;
  TestThread thread([&] {
    seen = QORThreads::GetCurrentThread();
    seenId = QORThreads::GetCurrentThreadId();
  });
  EXPECT_EQ(thread.GetThreadId(), 0u);
  // The 7 travels to Begin as the bits of a pointer, and Begin turns it back into a number.
  EXPECT_EQ(thread.Run(7), 0);
  const uint32_t id = thread.GetThreadId();
  EXPECT_GE(id, 16u);
  EXPECT_EQ(thread.Join(), 0);
  EXPECT_EQ(thread.Join(), 0);
  EXPECT_EQ(thread._arg, 7u);
  EXPECT_EQ(seen, &thread);
  EXPECT_TRUE(QORThreads::CompareThreadId(seenId, id));
  EXPECT_FALSE(QORThreads::CompareThreadId(seenId, QORThreads::GetCurrentThreadId()));
}

TEST(QORThreads, MainThreadIsOneObjectWhoeverAsks) {
  QORThreads* const main = QORThreads::GetMainThread();
  EXPECT_EQ(QORThreads::GetCurrentThread(), main);
  // Thread identifiers lie 16 above the system's own, so 0 stays free for a thread that has not
  // run.
  EXPECT_EQ(main->GetThreadId(), static_cast<uint32_t>(getpid()) + 16);
  std::thread([&] {
    QORThreads* const foreign = QORThreads::GetCurrentThread();
    EXPECT_NE(foreign, main);
    EXPECT_EQ(foreign, QORThreads::GetCurrentThread());
    EXPECT_EQ(foreign->GetThreadId(), QORThreads::GetCurrentThreadId());
    EXPECT_EQ(QORThreads::GetMainThread(), main);
  }).join();
}

TEST(QORWaitingPoint, StaysOpenUntilReset) {
  QORWaitingPoint gate(0, -1);
  gate.Broadcast();
  gate.Wait();
  gate.Wait();
  gate.Reset();
  std::atomic<int> passed = 0;
  std::thread first([&] { gate.Wait(), ++passed; });
  std::thread second([&] { gate.Wait(), ++passed; });
  // This gives both threads time to reach Wait. A slow start cannot fail the check, since passed
  // would still be 0.
  std::this_thread::sleep_for(20ms);
  EXPECT_EQ(passed, 0);
  gate.Broadcast();
  first.join();
  second.join();
  EXPECT_EQ(passed, 2);
  // A point created with 1 as its first argument is already open; otherwise this line would block
  // for good.
  QORWaitingPoint(1, 1).Wait();
}

TEST(QORSysTSThreadLocalStorage, KeepsAValueForEachThread) {
  int mine = 0;
  int theirs = 0;
  const int key = QORSysTSThreadLocalStorage::CreateNewKey();
  EXPECT_EQ(QORSysTSThreadLocalStorage::SetValue(key, &mine), S_OK);
  std::thread([&] {
    EXPECT_EQ(QORSysTSThreadLocalStorage::GetValue(key), nullptr);
    EXPECT_EQ(QORSysTSThreadLocalStorage::SetValue(key, &theirs), S_OK);
    EXPECT_EQ(QORSysTSThreadLocalStorage::GetValue(key), &theirs);
  }).join();
  EXPECT_EQ(QORSysTSThreadLocalStorage::GetValue(key), &mine);
  // key + 1 counts as unknown because key is the latest one created here.
  for (const int unknown : {-1, 0, key + 1}) {
    EXPECT_EQ(QORSysTSThreadLocalStorage::SetValue(unknown, &mine), E_INVALIDARG);
    EXPECT_EQ(QORSysTSThreadLocalStorage::GetValue(unknown), nullptr);
  }
}
