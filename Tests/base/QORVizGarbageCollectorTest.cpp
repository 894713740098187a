/*
 * Checks the reference counts of QORVizGarbageCollector, which are kept by address outside the
 * objects, and the order of QORVizPtrHeap. The heap is compared with a sorted vector that
 * undergoes the same changes.
 */
#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>
#include <random>

#include "base/QORVizGarbageCollector.h"
#include "base/QORVizPtrHeap.h"

namespace {

TEST(QORVizGarbageCollector, CountsByAddress) {
  QORVizGarbageCollector collector;
  const int object = 0, other = 0;
  // Starting at 255 makes the next AddRef pass the range of one byte.
  EXPECT_TRUE(collector.Insert(&object, 255));
  EXPECT_FALSE(collector.Insert(&object, 7));
  EXPECT_EQ(256u, collector.AddRef(&object));
  EXPECT_EQ(255u, collector.Release(&object));
  EXPECT_EQ(255u, collector.GetRefCount(&object));
  // An address that was not inserted gives 0 and is not added.
  EXPECT_EQ(0u, collector.AddRef(&other));
  EXPECT_TRUE(collector.Remove(&object));
  EXPECT_FALSE(collector.Remove(&object));
}

TEST(QORVizPtrHeap, IsOrderedByTheBytesOfItsKeys) {
  std::mt19937_64 random(3);
  std::vector<void*> keys(300);
  QORVizPtrHeap heap;
  for (void*& key : keys) {
    key = reinterpret_cast<void*>(random());
    EXPECT_TRUE(heap.Add(key, key));
    EXPECT_FALSE(heap.Add(key, nullptr));
  }
  // The bytes are compared as they lie in memory. On a little-endian machine 0x0100 is stored as
  // 00 01 and so comes before 0x0001, stored as 01 00.
  std::ranges::sort(keys, [](void* a, void* b) { return std::memcmp(&a, &b, sizeof a) < 0; });

  void** value;
  EXPECT_EQ(keys[100], heap.Remove(keys[100]));
  EXPECT_EQ(nullptr, heap.Remove(keys[100]));
  EXPECT_FALSE(heap.Find(keys[100], value));
  keys.erase(keys.begin() + 100);
  // Find gives the place of the value inside the heap. Writing there changes what is returned
  // later, but not the position, which depends on the key.
  ASSERT_TRUE(heap.Find(keys[7], value));
  *value = keys[7] = &heap;

  EXPECT_EQ(keys.back(), heap.RemoveHighest());
  keys.pop_back();
  for (void* key : keys) EXPECT_EQ(key, heap.RemoveLowest());
  EXPECT_EQ(nullptr, heap.RemoveLowest());
  EXPECT_EQ(nullptr, heap.RemoveHighest());
}

}  // namespace
