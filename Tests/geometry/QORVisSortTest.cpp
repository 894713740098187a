/*
 * Checks the heap sort of plain arrays and the two sorts of row pointers, along with the indices
 * they hand back. The rows themselves stay put and only pointers to them move, so a pointer tells
 * which row went where.
 */
#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <numeric>
#include <random>
#include <vector>

#include "geometry/QORVisSort.h"

namespace {

TEST(QORVisSort, TheHeapSortTellsWherePlacesOrLabelsWent) {
  using Three = std::array<int, 3>;
  Three values{3, 1, 2}, indices{};
  QORVisHeapSort(values.data(), 3, indices.data(), QORVisSortRanks);
  EXPECT_EQ((Three{1, 2, 3}), values);
  // The value 3 went from place 0 to 2, hence the leading 2. These indices then serve as labels:
  // sorted along with 3, 1, 2 they read 0, 1, 2.
  EXPECT_EQ((Three{2, 0, 1}), indices);
  double reals[] = {3, 1, 2};
  QORVisHeapSort(reals, 3, indices.data(), QORVisSortGiven);
  EXPECT_EQ((Three{0, 1, 2}), indices);
}

TEST(QORVisSort, RowsComeInOrderWithTheIndicesOfEachMode) {
  std::mt19937 random(2);
  for (const int count : {1, 2, 49, 50, 60, 1000}) {
    for (const bool presorted : {false, true}) {
      std::vector<std::array<float, 2>> items(count);
      // Only 81 different rows exist, so longer lists hold many equal ones, which the addresses
      // still tell apart.
      for (auto& item : items) item = {float(random() % 9), float(random() % 9)};
      if (presorted) std::ranges::sort(items);
      constexpr int Intro = -1, Label = 100;
      for (const int mode : {0, 1, 2, Intro}) {
        std::vector<float*> rows;
        for (auto& item : items) rows.push_back(item.data());
        std::vector<int> indices(count);
        std::iota(indices.begin(), indices.end(), Label);
        if (mode == Intro)
          QORVisIntroSortMOpt(rows.data(), 2, count, indices.data(), 1);
        else
          QORVisHeapSortMOpt(rows.data(), 2, count, indices.data(), mode);
        ASSERT_TRUE(std::ranges::is_sorted(rows, {}, [](float* row) { return std::pair(row[0], row[1]); }));
        for (int i = 0; i < count; ++i) {
          // In these two modes entry i tells where row i went, with places counted from mode *
          // Label; otherwise it is the label of the row that now stands at place i.
          if (mode == QORVisSortRanks || mode == QORVisSortGiven)
            ASSERT_EQ(items[i].data(), rows[indices[i] - mode * Label]);
          else
            ASSERT_EQ(items[indices[i] - Label].data(), rows[i]);
        }
      }
    }
  }
}

}  // namespace
