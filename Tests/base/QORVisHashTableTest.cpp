/*
 * Checks the growth, order and lookup of QORVisHashTable, first with fixed numbers and then
 * against a std::map under random changes. Keys are small numbers cast to pointers and are not
 * dereferenced.
 */
#include <gtest/gtest.h>
#include <map>
#include <random>

#include "base/QORVisHashTable.h"

namespace {

void* Key(uintptr_t number) {
  return reinterpret_cast<void*>(number);
}

TEST(QORVisHashTable, GrowsShrinksAndStaysPacked) {
  EXPECT_EQ(11, QORVisHashTable(8).GetBucketCount());
  QORVisHashTable table;
  EXPECT_EQ(5, table.GetBucketCount());
  for (int i = 1; i <= 400; ++i) table.Insert(Key(i), Key(2 * i));
  EXPECT_EQ(797, table.GetBucketCount());
  table.Remove(Key(1));
  // The last entry fills the gap of a removed one, so the order is now 400, 2, 3 and so on up to
  // 399, which has no successor.
  EXPECT_EQ(Key(400), table.Get(0));
  void* value;
  EXPECT_EQ(Key(2), table.Next(Key(400), value));
  EXPECT_EQ(Key(4), value);
  EXPECT_EQ(nullptr, table.Next(Key(399), value));
  // Four neighbours share a hash value.
  EXPECT_EQ(Key(8), table.KeyLocate(2));
  // Keys 8 to 11 all give 2 when divided by 4, so the chain ends at 11.
  EXPECT_EQ(Key(9), table.NextWithKey(Key(8)));
  EXPECT_EQ(nullptr, table.NextWithKey(Key(11)));
  // This leaves 199 of the 400 entries.
  for (int i = 2; i <= 201; ++i) table.Remove(Key(i));
  EXPECT_EQ(223, table.GetBucketCount());
}

TEST(QORVisHashTable, AgreesWithAMapUnderRandomChanges) {
  QORVisHashTable table;
  std::map<void*, void*> expected;
  std::mt19937 random(1);
  for (int step = 0; step < 20000; ++step) {
    void* const key = Key(1 + random() % 300);
    // Nine of ten steps insert during the first 2000 steps, one of ten during the next 2000, and
    // so on in turn, so the table both fills and drains.
    if (random() % 10 < (step / 2000 % 2 ? 1u : 9u)) {
      // For a known key both containers must refuse and keep the old value, which the lookup below
      // would reveal.
      ASSERT_EQ(expected.emplace(key, Key(step)).second, table.Insert(key, Key(step)));
    } else {
      expected.erase(key);
      table.Remove(key);
    }
    ASSERT_EQ(static_cast<int>(expected.size()), table.Size());
    if (expected.empty()) continue;
    void* value;
    void* const some = table.Locate(table.Get(random() % table.Size()), value);
    ASSERT_EQ(expected.at(some), value);
  }
}

}  // namespace
