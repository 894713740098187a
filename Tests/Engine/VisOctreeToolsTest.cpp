/*
 * Tests overlap queries on octrees and the buffer a tree is stored in. A level holds one byte per
 * node whose bits tell which of the eight children exist, and the next level has one byte for each
 * of these children, in order. Fill builds such a tree and works out the cubes of the last level,
 * which serve as a slow but simple reference for the iterator's answers. An iterator joins a tree
 * with a matrix that places it, or null to leave it where it is.
 */
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <random>
#include <set>
#include <vector>

#include "Engine/VisOctreeTools.h"

namespace {

struct Cube {
  float center[3];
  float halfSize;
};

// Fills a tree whose cube goes from -8 to 8 with random cubes of its last level, and tells them.
std::vector<Cube> Fill(QORVizOctree& tree, int levelCount, unsigned seed) {
  std::mt19937 random(seed);
  // This start is fixed, so the returned cubes fit only a tree with the same centre and half size.
  std::vector<Cube> nodes{{{0, 0, 0}, 8}};
  for (int k = 0; k < levelCount; ++k) {
    auto* const level = new _QORVizOctreeLevel;
    level->size = static_cast<uint32_t>(nodes.size());
    level->bytes = new uint8_t[nodes.size()];
    std::vector<Cube> children;
    for (size_t i = 0; i < nodes.size(); ++i) {
      // Sets one to three different bits, so a node has at least one child and no level runs
      // empty.
      level->bytes[i] = static_cast<uint8_t>(1 << random() % 8 | 1 << random() % 8 | 1 << random() % 8);
      for (unsigned child = 0; child < 8; ++child) {
        if (!(level->bytes[i] >> child & 1)) continue;
        Cube& cube = children.emplace_back();
        QORVizOctree::ComputeChildPosition(child, nodes[i].center, nodes[i].halfSize, cube.center,
                                           cube.halfSize);
      }
    }
    tree.AddLevel(level);
    nodes = children;
  }
  return nodes;
}

bool AreClose(const Cube& cube, const float* query, float tolerance) {
  // A gap on one axis is enough to separate two boxes.
  for (int i = 0; i < 3; ++i)
    if (std::abs(cube.center[i] - query[i]) > cube.halfSize + query[3 + i] + tolerance) return false;
  return true;
}

TEST(VisOctreeTools, OverlapsAreThoseOfTheOccupiedCubes) {
  QORVizOctree tree(0, 0, 0, 8, 5);
  const std::vector<Cube> cubes = Fill(tree, 5, 1);
  ASSERT_GT(cubes.size(), 100u);
  const QORVizOctreeIterator whole(&tree, nullptr);
  std::mt19937 random(2);
  int hits = 0;
  for (int i = 0; i < 2000; ++i) {
    float query[6];
    for (int axis = 0; axis < 3; ++axis) {
      query[axis] = static_cast<float>(random() % 1800) / 100 - 9;
      query[3 + axis] = static_cast<float>(random() % 100) / 50;
    }
    bool expected = false;
    for (const Cube& cube : cubes) expected = expected || AreClose(cube, query, 0.1f);
    ASSERT_EQ(whole.Intersect(query, 0.1f), expected) << i;
    hits += expected;
  }
  // Both answers have to be frequent, or the comparison above would prove little.
  EXPECT_GT(hits, 100);
  EXPECT_LT(hits, 1900);
}

TEST(VisOctreeTools, TreesMeetWhereTheirMatricesPutThem) {
  QORVizOctree tree(1, 0, 0, 1, 1);
  // Turned by 45 degrees about z and moved: the cube reaches sqrt(2) along x.
  const float c = std::sqrt(0.5f);
  const auto meets = [&](float x) {
    const float matrix[16] = {c, c, 0, 0, -c, c, 0, 0, 0, 0, 1, 0, x, 0, 0, 1};
    return QORVizOctreeIterator(&tree, nullptr).Intersect(QORVizOctreeIterator(&tree, matrix), 0.5f);
  };
  // The turned centre lies at x + c; the first cube ends at 2.
  EXPECT_EQ(meets(2 + 0.49f + std::sqrt(2.0f) - c), 1);
  // The near end of the turned cube is at x + c - sqrt(2), so its gap to 2 is 0.51 here and 0.49
  // above, on either side of the tolerance of 0.5.
  EXPECT_EQ(meets(2 + 0.51f + std::sqrt(2.0f) - c), 0);
}

TEST(VisOctreeTools, UnsoundLevelsLeaveTheirParentsFull) {
  QORVizOctree tree(0, 0, 0, 8, 2);
  const float lowCorner[6] = {-7, -7, -7, 0.5f, 0.5f, 0.5f}, highCorner[6] = {7, 7, 7, 0.5f, 0.5f, 0.5f};
  EXPECT_EQ(QORVizOctreeIterator(&tree, nullptr).Intersect(highCorner, 0), 1);

  auto* const root = new _QORVizOctreeLevel;
  root->size = 1;
  root->bytes = new uint8_t[1]{1};
  tree.AddLevel(root);
  auto* const tooShort = new _QORVizOctreeLevel;
  // Nothing is put into this level although the root announces one child. That child then counts
  // as full and still meets lowCorner, while the children the root leaves out keep highCorner
  // free.
  tree.AddLevel(tooShort);
  const QORVizOctreeIterator iterator(&tree, nullptr);
  EXPECT_EQ(iterator.Intersect(lowCorner, 0), 1);
  EXPECT_EQ(iterator.Intersect(highCorner, 0), 0);
}

TEST(VisOctreeTools, Buffer) {
  QORVizOctree tree(1, 2, 3, 8, 3);
  Fill(tree, 2, 3);
  const uint32_t second = tree.GetLevels()[1]->size;
  // Twenty bytes come first, then for each level a 4-byte size and its bytes. The root's byte is
  // at 24, the second size at 25 to 28, and the second level's bytes begin at 29.
  ASSERT_EQ(tree.ComputeStreamSize(), 20 + 4 + 1 + 4 + second);
  const std::unique_ptr<uint8_t[]> buffer(tree.BuildBuffer());
  uint32_t words[6];
  std::memcpy(words, buffer.get(), sizeof words);
  EXPECT_EQ(words[4], 2u);
  EXPECT_EQ(words[5], 1u);
  EXPECT_EQ(std::memcmp(buffer.get() + 29, tree.GetLevels()[1]->bytes, second), 0);
  tree.ClearLastLevel();
  EXPECT_EQ(tree.ComputeStreamSize(), 25u);
}

}  // namespace
