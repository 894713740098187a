/*
 * Counts destructor calls to show when a reference-counted object dies. Each Thing adds one to a
 * counter owned by the test; the counter is atomic because the last reference may be dropped on
 * another thread, and it has to outlive the object. The tests go from racing threads and plain
 * counting to forced destruction and a class that puts off its own deletion.
 */
#include <atomic>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

#include "Engine/VKLSmartPtr.h"

namespace {

struct Thing : VKL::vSmartPtrObject {
  explicit Thing(std::atomic<int>& dead) : dead(dead) {}
  ~Thing() override { ++dead; }
  std::atomic<int>& dead;
};
using ThingPtr = VKL::vSmartPtr<Thing>;

// Empty pointers are used by objects that are built while libraries load.
constinit const ThingPtr emptyAtLoad;

TEST(VKLSmartPtr, LastReferenceDestroysOnceWhileOthersCopyAndDrop) {
  std::atomic<int> dead{0};
  for (int round = 0; round < 200; ++round) {
    ThingPtr first(new Thing(dead));
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
      threads.emplace_back([mine = first]() mutable {
        for (int n = 0; n < 50; ++n) ThingPtr copy(mine);
        mine = nullptr;
      });
    }
    // Competes with the four threads, so any of the five may drop the last reference.
    first = emptyAtLoad;
    for (std::thread& thread : threads) thread.join();
    ASSERT_EQ(dead, round + 1);
  }
}

TEST(VKLSmartPtr, CountsFollowCopiesMovesAndAssignments) {
  std::atomic<int> dead{0};
  auto* const thing = new Thing(dead);
  EXPECT_EQ(thing->GetReferenceCount(), 0u);
  ThingPtr a(thing), b(a);
  EXPECT_EQ(thing->GetReferenceCount(), 2u);
  // Two references are held, yet the weak count is 1: it does not rise with each pointer.
  EXPECT_EQ(thing->GetWeakReferenceCount(), 1u);

  b = std::move(a);
  EXPECT_TRUE(a) << "a move between references to one object leaves both";
  a = thing;
  EXPECT_EQ(thing->GetReferenceCount(), 2u);
  ThingPtr c(std::move(a));
  EXPECT_EQ(a, nullptr);
  EXPECT_EQ(b, c);
  EXPECT_NE(a, c);

  b = c = nullptr;
  EXPECT_EQ(dead, 1);
  EXPECT_EQ(VKL::vSmartPtrObject::s_NullLink.strong, 0xFFFFFFFFu);
}

TEST(VKLSmartPtr, DestroyedObjectLeavesEmptyReferences) {
  std::atomic<int> dead{0};
  ThingPtr a(new Thing(dead)), b(a);
  a->Destroy();
  EXPECT_EQ(dead, 1);
  EXPECT_EQ(b, nullptr);
  b = new Thing(dead);
  a = b;
  // Both references have let go of the first object by now, without destroying it a second time.
  EXPECT_EQ(dead, 1);
}

// Textures of a driver go later, on the thread that draws.
TEST(VKLSmartPtr, ObjectMayOutliveItsLastReference) {
  struct Late : Thing {
    using Thing::Thing;
    void _Destroy() override {}
  };
  std::atomic<int> dead{0};
  auto* const late = new Late(dead);
  ThingPtr reference(late);
  // Ends in the empty _Destroy instead of a deletion, so the object and its count can still be
  // read.
  reference = nullptr;
  EXPECT_EQ(dead, 0);
  EXPECT_EQ(late->GetReferenceCount(), 0u);
  delete late;
  EXPECT_EQ(dead, 1);
}

}  // namespace
