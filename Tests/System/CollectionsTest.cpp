/*
 * Checks the pointer list, the collections of values and the hash tables. The list counts from 0
 * and answers null outside its range, while the collections count from 1 and return 0 when nothing
 * is found. Two long tests repeat each random step on a standard container and compare the
 * results, with fixed seeds so that a failure can be repeated. The lists and tables store
 * addresses, so the items are declared before them and live longer.
 */
#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <string>
#include <thread>
#include <unordered_set>
#include <vector>

#include "System/QORHashTable.h"
#include "System/QORListVal.h"
#include "System/list.h"
#include "support/ReportCapture.h"

namespace {

// Each item holds its own index, so the numbers from Values tell which addresses a list contains.
// Giving Make the same index twice stores the same address twice.
struct ListTest : testing::Test {
  int items[8] = {0, 1, 2, 3, 4, 5, 6, 7};

  list<int> Make(std::initializer_list<int> indices) {
    list<int> made;
    for (int index : indices) made.AppendItem(&items[index]);
    return made;
  }
  static std::vector<int> Values(const list<int>& values) {
    std::vector<int> found;
    for (const int* item : values) found.push_back(*item);
    return found;
  }
};

using Ints = std::vector<int>;

}  // namespace

TEST_F(ListTest, FindsAndRemovesTheLastOccurrence) {
  list<int> values = Make({0, 1, 0, 2});
  EXPECT_EQ(values.Find(&items[0]), 2);
  // Removal takes the same occurrence that Find reports: index 2 goes and the item at 0 stays.
  EXPECT_EQ(values.RemoveItem(&items[0]), 2);
  EXPECT_EQ(Values(values), (Ints{0, 1, 2}));
  EXPECT_EQ(values.RemoveItem(&items[7]), -1);
  EXPECT_EQ(values[-1], nullptr);
  EXPECT_EQ(values[3], nullptr);
  EXPECT_EQ(values.InsertItem(0, &items[5]), 0);
  // An index beyond the end appends, here at 4 after four items.
  EXPECT_EQ(values.InsertItem(9, &items[6]), 4);
  values.Swap(0, 4);
  EXPECT_EQ(Values(values), (Ints{6, 0, 1, 2, 5}));
}

TEST_F(ListTest, AWalkSurvivesRemovalAndInsertionBeforeItsCursor) {
  list<int> values = Make({0, 1, 2, 3});
  Ints met;
  values.ResetCursor();
  while (int* item = values.Next()) {
    met.push_back(*item);
    // The cursor has to move with the items. After meeting 1 it stands at 2, and removing the
    // first item must bring it to 1, or the walk would skip 2. The insertion in front must push it
    // on, or 2 would be met twice.
    if (*item == 1) values.RemoveItem(&items[0]);
    if (*item == 2) values.InsertItem(0, &items[7]);
  }
  EXPECT_EQ(met, (Ints{0, 1, 2, 3}));
  EXPECT_EQ(values.Next(), nullptr);
}

TEST_F(ListTest, ReusesTheRoomOfRemovedItems) {
  list<int> queue = Make({0, 1, 2, 3, 4, 5});
  for (int i = 0; i < 1000; ++i) {
    EXPECT_EQ(queue.FindUnique(&items[i % 6]), 0);
    queue.RemoveAt(0);
    // The size returns to 6 in each round, so the new item always lands at index 5. After 1000
    // rounds the queue starts with 1000 % 6 = 4.
    ASSERT_EQ(queue.AppendItem(&items[i % 6]), 5);
  }
  EXPECT_EQ(queue.FindUnique(&items[7]), -1);
  EXPECT_EQ(Values(queue), (Ints{4, 5, 0, 1, 2, 3}));
  queue.RemoveAt(1);
  queue.RemoveAt(3);
  EXPECT_EQ(Values(queue), (Ints{4, 0, 1, 3}));
}

TEST_F(ListTest, CopiesHaveArraysOfTheirOwn) {
  list<int> values = Make({0, 1, 2});
  values.ResetCursor();
  values.Next();
  list<int> copy = values;
  // The copy takes over the cursor as well, so its walk continues with the second item.
  EXPECT_EQ(copy.Next(), &items[1]);
  copy.RemoveAt(0);
  copy.AppendItem(&items[4]);
  EXPECT_EQ(Values(values), (Ints{0, 1, 2}));
  EXPECT_EQ(Values(copy), (Ints{1, 2, 4}));
  copy = list<int>();
  EXPECT_EQ(copy.Size(), 0);
  values.Empty();
  EXPECT_EQ(values.AppendItem(&items[3]), 0);
  EXPECT_EQ(Values(values), (Ints{3}));
}

TEST_F(ListTest, OneItemNeedsNoArray) {
  // Lists of one item are moved, swapped and copied here, each time together with a list of
  // another size or a later change that must not reach the copy.
  list<int> one = Make({3});
  list<int> moved = std::move(one);
  list<int> two = Make({1, 2});
  two.swap(moved);
  EXPECT_EQ(Values(two), (Ints{3}));
  EXPECT_EQ(Values(moved), (Ints{1, 2}));
  EXPECT_EQ(one.Size(), 0);
  const list<int> copy = two;
  two.RemoveAt(0);
  two.AppendItem(&items[4]);
  two.InsertItem(0, &items[5]);
  EXPECT_EQ(Values(two), (Ints{5, 4}));
  EXPECT_EQ(Values(copy), (Ints{3}));
}

TEST_F(ListTest, ManyItemsLeaveInAnyOrder) {
  Ints numbers(3000);
  std::vector<int*> expected;
  list<int> values;
  for (int& number : numbers) {
    expected.push_back(&number);
    values.AppendItem(&number);
  }
  std::mt19937 random(1);
  for (int round = 1; round <= 20000; ++round) {
    int* const item = &numbers[random() % numbers.size()];
    const auto place = std::ranges::find(expected, item);
    ASSERT_EQ(values.HasUnique(item), place != expected.end());
    // Rounds 1 to 3999 only remove. Rounds 4000 to 7999 append an item that is absent and remove
    // one that is present, and so on in turns, so the list shrinks and fills again.
    if (round / 4000 % 2 == 1 && place == expected.end()) {
      ASSERT_EQ(values.AppendItem(item), static_cast<int>(expected.size()));
      expected.push_back(item);
    } else {
      ASSERT_EQ(values.RemoveUnique(item), place != expected.end());
      if (place != expected.end()) expected.erase(place);
    }
    ASSERT_EQ(values.Size(), static_cast<int>(expected.size()));
    if (round % 1500 != 0) continue;
    // Whoever looks first puts the list in order, also for the others.
    const auto look = [&] {
      // A failed ASSERT leaves only this lambda, so the thread is still joined.
      for (size_t i = 0; i < expected.size(); ++i) ASSERT_EQ(values[static_cast<int>(i)], expected[i]);
    };
    std::thread other(look);
    look();
    // The next round changes the list, so the other reader must have finished.
    other.join();
  }
  const list<int> copy = values;
  EXPECT_TRUE(std::ranges::equal(copy, expected));
}

TEST_F(ListTest, AWalkSurvivesTheRemovalOfMany) {
  Ints numbers(4000);
  list<int> values;
  for (int& number : numbers) values.AppendItem(&number);
  for (int i = 0; i < 3000; ++i) values.Next();
  // 7 and 4000 share no factor, so the even indices are each removed once, in scattered order.
  // Items 0 to 2999 have been met and 3000 is gone, which leaves 3001 as the next.
  for (int i = 0; i < 4000; i += 2) EXPECT_TRUE(values.RemoveUnique(&numbers[i * 7 % 4000]));
  EXPECT_EQ(values.Next(), &numbers[3001]);
}

TEST(QORRawColl, PositionsStartAtOne) {
  // The 2 creates no elements: the first value appended is found at position 1.
  QORRawCollint values(2);
  for (int value : {5, 6, 5, 7, 6, 5}) values.Append(value);
  EXPECT_EQ(values[1], 5);
  EXPECT_EQ(values.Locate(7), 4);
  EXPECT_EQ(values.Locate(9), 0);

  QORRawCollint copy = values;
  copy.RemoveDuplicates();
  EXPECT_EQ(std::vector<int>(copy.begin(), copy.end()), (Ints{5, 6, 7}));
  // Appending the collection to itself gives 5 6 7 5 6 7. Removing position 1 and then everything
  // from position 4 on leaves 6 7 5, position 9 changes nothing, and the swap gives 5 7 6.
  copy.Append(copy);
  copy.RemovePosition(1);
  copy.RemovePosition(4, 100);
  copy.RemovePosition(9);
  copy.Swap(1, 3);
  EXPECT_EQ(std::vector<int>(copy.begin(), copy.end()), (Ints{5, 7, 6}));
  EXPECT_EQ(copy.RemoveValue(7), 2);
  EXPECT_NE(copy, values);
}

TEST(QORRawColl, APositionOutsideIsReportedAndZero) {
  ReportCapture reports;
  QORRawCollfloat values;
  values.Append(1.f);
  // The write to position 0 is reported and lost: later reads outside still give 0 and the first
  // element keeps its value.
  values[0] = 3.f;
  EXPECT_EQ(values[2], 0.f);
  EXPECT_EQ(values[1], 1.f);
  EXPECT_EQ(reports.Take().size(), 2u);
  const QORListValQORUnicodeString names;
  EXPECT_TRUE(names[1].IsEmpty());
}

TEST(QORListVal, ComparesElementByElement) {
  QORListValQORUnicodeString a, b;
  a.Append("x");
  b.Append(QORUnicodeString("x"));
  EXPECT_EQ(a, b);
  EXPECT_EQ(a.Locate("x"), 1);
  b[1] = "y";
  EXPECT_EQ(a[1], "x");
  EXPECT_NE(a, b);

  QORSetValQORUnicodeString keys;
  EXPECT_TRUE(keys.Add("FoInNotExist"));
  EXPECT_FALSE(keys.Add("FoInNotExist"));
  EXPECT_TRUE(keys.Contains("FoInNotExist"));
}

namespace {

// The hash is stored apart from the value so that a test can make different records collide.
struct Record {
  unsigned int hash;
  int value;
};
unsigned int HashOf(void* record) {
  return static_cast<Record*>(record)->hash;
}
// Gives 0 for equal records, like strcmp. The function below gives 1 for them.
int Difference(void* a, void* b) {
  return static_cast<Record*>(a)->value != static_cast<Record*>(b)->value;
}
int Sameness(void* a, void* b) {
  return !Difference(a, b);
}

}  // namespace

// The two tables read their compare functions in opposite ways.
TEST(QORHashTable, RefusesEqualEntries) {
  // All three share one hash. Only copy equals an earlier record, by value and not by address, so
  // it alone is refused.
  Record one{1, 10}, two{1, 20}, copy{1, 10};
  QORHashTable byDifference(HashOf, Difference, 4);
  QORSysSimpleHashTable bySameness(4, HashOf, Sameness);
  for (QORHashTableBase* table :
       {static_cast<QORHashTableBase*>(&byDifference), static_cast<QORHashTableBase*>(&bySameness)}) {
    EXPECT_EQ(table->Insert(&one), 1);
    EXPECT_EQ(table->Insert(&two), 1);
    EXPECT_EQ(table->Insert(&copy), 0);
    EXPECT_EQ(table->Insert(nullptr), 0);
    EXPECT_EQ(table->Size(), 2);
    EXPECT_EQ(table->Locate(&copy), &one);
    // The hash alone selects here, and of the two records with hash 1 the one inserted first is
    // returned.
    EXPECT_EQ(table->KeyLocate(1), &one);
    EXPECT_EQ(table->KeyLocate(2), nullptr);
  }
}

TEST(QORHashTable, AgreesWithASetThroughGrowthAndRemoval) {
  std::vector<Record> records;
  // Three records share each hash, and the hashes are multiples of 4096. A table that looked only
  // at the low 12 bits would put them all into one chain.
  for (int i = 0; i < 3000; ++i) records.push_back({static_cast<unsigned int>(i / 3) * 4096, i});
  QORHashTable table(HashOf, Difference, 0);
  std::unordered_set<void*> expected;
  std::mt19937 random(5);
  for (int step = 0; step < 20000; ++step) {
    Record* record = &records[random() % records.size()];
    // Insertions are about twice as frequent as removals, so the table grows while entries keep
    // leaving it.
    if (random() % 3) {
      ASSERT_EQ(table.Insert(record), expected.insert(record).second ? 1 : 0);
    } else {
      ASSERT_EQ(table.Remove(record), expected.erase(record) ? record : nullptr);
    }
  }
  ASSERT_EQ(table.Size(), static_cast<int>(expected.size()));
  for (int i = 0; i < table.Size(); ++i) EXPECT_EQ(expected.count(table.Get(i)), 1u);
  for (Record& record : records) EXPECT_EQ(table.Locate(&record) != nullptr, expected.count(&record) == 1);
  table.RemoveAll();
  // Hash 0 belonged to the first three records, so finding nothing shows that no old chain is
  // left.
  EXPECT_EQ(table.KeyLocate(0), nullptr);
  EXPECT_EQ(table.Insert(&records[0]), 1);
}
