/*
 * Checks that the thread holding a QORResourceLock may enter it again, while other threads stay
 * out until the last matching unlock. The lock is used through its own methods and through the
 * standard guards.
 */
#include <atomic>
#include <chrono>
#include <gtest/gtest.h>
#include <mutex>
#include <shared_mutex>
#include <thread>

#include "System/QORResourceLock.h"

using namespace std::chrono_literals;

TEST(QORResourceLock, WriterReadsAndWritesAgain) {
  QORResourceLock lock(1);
  std::atomic<bool> entered = false;
  lock.WriteLock();
  lock.ReadLock();
  lock.WriteLock();
  std::thread reader([&] {
    std::shared_lock guard(lock);
    entered = true;
  });
  lock.WriteUnlock();
  lock.WriteUnlock();  // the inner read lock still keeps others out
  // A reader that starts late cannot make the next check fail, since no entry is expected yet.
  std::this_thread::sleep_for(20ms);
  EXPECT_FALSE(entered);
  lock.ReadUnlock();
  reader.join();
  EXPECT_TRUE(entered);
}

TEST(QORResourceLock, ReaderReadsAgainWhileAWriterWaits) {
  QORResourceLock lock(1);
  std::atomic<bool> written = false;
  lock.ReadLock();
  std::thread writer([&] {
    std::lock_guard guard(lock);
    written = true;
  });
  // Gives the writer time to queue up. If the second ReadLock gave way to a waiting writer, both
  // threads would wait forever.
  std::this_thread::sleep_for(20ms);
  lock.ReadLock();
  lock.ReadUnlock();
  EXPECT_FALSE(written);
  lock.ReadUnlock();
  writer.join();
  EXPECT_TRUE(written);
}

TEST(QORResourceLock, WritersExcludeEachOther) {
  QORResourceLock lock(1);
  int count = 0;
  auto add = [&] {
    for (int i = 0; i < 10000; ++i) {
      std::lock_guard guard(lock);
      ++count;
    }
  };
  std::thread other(add);
  add();
  other.join();
  // count is a plain int, so overlapping writers could lose increments and end below 2 * 10000.
  EXPECT_EQ(count, 20000);
}
