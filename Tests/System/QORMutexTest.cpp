/*
 * Checks who may enter a QORMutex, and when, from the owning thread and from a second one.
 */
#include <gtest/gtest.h>
#include <thread>

#include "System/QORMutex.h"

namespace {

// Uses a fresh thread because the owner's own attempt says nothing about others. A successful try
// is undone in the thread that made it.
int TryFromAnotherThread(QORMutex& mutex) {
  int result = 0;
  std::thread([&] {
    result = mutex.TryLock();
    if (result == 0) mutex.Unlock();
  }).join();
  return result;
}

// constinit has the mutex ready before dynamic initialisation starts, so the initialiser below can
// lock it.
constinit QORMutex globalMutex(0, 1, 0);
const int lockedWhileLoading = globalMutex.Lock();

}  // namespace

TEST(QORMutex, OpensToOthersOnlyAfterTheLastUnlock) {
  QORMutex mutex;
  EXPECT_EQ(mutex.Lock(), 0);
  EXPECT_EQ(mutex.LockF(), 0);
  EXPECT_EQ(mutex.Unlock(), 0);
  EXPECT_NE(TryFromAnotherThread(mutex), 0);
  EXPECT_EQ(mutex.UnlockF(), 0);
  EXPECT_EQ(TryFromAnotherThread(mutex), 0);
}

TEST(QORMutex, PlainOneRefusesItsOwnThread) {
  QORMutex mutex(0, 0, 0);
  EXPECT_EQ(mutex.TryLock(), 0);
  EXPECT_NE(mutex.TryLock(), 0);
  mutex.Unlock();
}

TEST(QORMutex, GlobalOneServesOtherGlobals) {
  EXPECT_EQ(lockedWhileLoading, 0);
  EXPECT_NE(TryFromAnotherThread(globalMutex), 0);
  globalMutex.Unlock();
}
