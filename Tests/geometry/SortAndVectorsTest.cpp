/*
 * Checks sorting, merging of nearly equal entries and searching, for single numbers, groups of
 * numbers and pointers, and then the 4x4 matrix functions. Merging and searching work on sorted
 * data, and merging rewrites the map that the sort has filled, so that it still leads from each
 * original entry to the one that stands for it.
 */
#include <gmock/gmock.h>
#include <numeric>

#include "geometry/MultipleSort.h"
#include "geometry/VisVecMath.h"

namespace {

using testing::ElementsAre;

TEST(Sort, TheMapLeadsToTheValueThatStandsForEach) {
  double values[] = {2, 1.1, 1, 1.05};
  int map[4], count = 4;
  SingleSort(values, count, map);
  EXPECT_THAT(map, ElementsAre(3, 2, 0, 1));
  // Neighbours 0.05 apart merge in a chain, so 1, 1.05 and 1.1 all become 1, though the ends
  // differ by more than 0.06.
  SingleStrip(values, &count, map, 0.06);
  EXPECT_EQ(count, 2);
  EXPECT_THAT(map, ElementsAre(1, 0, 0, 0));
  EXPECT_EQ(SingleSearch(values, count, 2.05, 0.06), 1);
  EXPECT_EQ(SingleSearch(values, count, 1, 0), 0);
  EXPECT_EQ(SingleSearch(values, count, 10, 0.06), -1);

  // Total and places count ints, not pairs: the first pair ends up at ints 4 and 5, and its double
  // shares them. INT32_MIN would overflow a comparison by subtraction.
  int items[] = {1, 5, INT32_MIN, 9, 1, 2, 1, 5}, places[8], total = 8;
  MultipleSort(items, 2, total, places);
  MultipleStrip(items, 2, &total, places, 0);
  EXPECT_THAT(std::vector(items, items + total), ElementsAre(INT32_MIN, 9, 1, 2, 1, 5));
  EXPECT_THAT(places, ElementsAre(4, 5, 0, 1, 2, 3, 4, 5));
  const int key[] = {1, 2};
  // The result is an offset in ints as well; groups of size 0 find nothing.
  EXPECT_EQ(MultipleSearch(items, 2, total, key, 0), 2);
  EXPECT_EQ(MultipleSearch(items, 0, total, key, 0), -1);
}

TEST(Sort, ARunOfPointersSpansNoMoreThanTheTolerance) {
  float values[] = {2, 1.1f, 1, 1.05f};
  float* items[] = {values, values + 1, values + 2, values + 3};
  int map[4], count = 4;
  MultipleSortOpt(items, 1, count, map);
  // Unlike the chain of single values, a run is measured from its first entry: 1.05 joins 1, but
  // 1.1 is too far off and stays.
  MultipleStripOpt(items, 1, &count, map, 0.06f);
  EXPECT_THAT(std::vector(items, items + count), ElementsAre(values + 2, values + 1, values));
  EXPECT_THAT(map, ElementsAre(2, 1, 0, 0));
}

TEST(Sort, LongListsThatAreSortedReversedOrEqual) {
  // Sorted, reversed and equal input is where a simple quicksort turns quadratic or recurses too
  // deeply.
  for (const int step : {1, -1, 0}) {
    std::vector<int> values(200000);
    std::vector<int*> items;
    for (int& value : values) value = step * static_cast<int>(items.size()), items.push_back(&value);
    MultipleSortOpt(items.data(), 1, static_cast<int>(items.size()), nullptr);
    EXPECT_TRUE(std::ranges::is_sorted(items, {}, [](int* item) { return *item; }));
    // This reorders the very values that the pointers refer to, so it has to follow the check of
    // the pointers.
    SingleSort(values.data(), static_cast<int>(values.size()), nullptr);
    EXPECT_TRUE(std::ranges::is_sorted(values));
  }
}

TEST(VecMath, ProductsAndInverses) {
  const mat4 turn{{0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 1, 2, 3, 1}},
      stretch{{2, 0, 0, 0, 0, 4, 0, 0, 0, 0, 8, 0, 0, 0, 0, 1}};
  mat4 product, inverse, rigid;
  vec4 v;
  // The left matrix acts first: (1, 0, 0) turns to (0, 1, 0), moves to (1, 3, 3) and is stretched
  // to (2, 12, 24).
  mult(v, mult(product, turn, stretch), {1, 0, 0, 1});
  EXPECT_THAT((std::array{v.x, v.y, v.z, v.w}), ElementsAre(2, 12, 24, 1));
  mult(v, invert(inverse, product), v);
  EXPECT_THAT((std::array{v.x, v.y, v.z, v.w}), ElementsAre(1, 0, 0, 1));
  EXPECT_THAT(invert_rot_trans(rigid, turn).m, testing::ElementsAreArray(invert(inverse, turn).m));
  // A matrix without an inverse yields a default one.
  EXPECT_THAT(invert(inverse, mat4{{0}}).m, testing::ElementsAreArray(mat4().m));
}

}  // namespace
