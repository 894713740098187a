#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>

#include "System/QORExport.h"
#include "System/list.h"

// One level of an octree: a byte for each node of the level above that is occupied, in their order, with a
// bit for each occupied child. Level 0 is the byte of the root. The bytes come from `new uint8_t[size]`.
struct _QORVizOctreeLevel {
  uint32_t size = 0;
  uint32_t flags = 0;  // the top bit marks levels read from a stream
  uint8_t* bytes = nullptr;

  _QORVizOctreeLevel() = default;
  _QORVizOctreeLevel(const _QORVizOctreeLevel&) = delete;
  _QORVizOctreeLevel& operator=(const _QORVizOctreeLevel&) = delete;
  ~_QORVizOctreeLevel() { delete[] bytes; }
};

// A part as a tree of cubes, refined level by level. It owns its levels.
class QOR_EXPORT QORVizOctree {
 public:
  // The number of levels is what the tree will have; AddLevel brings them.
  QORVizOctree(float x, float y, float z, float halfSize, int levelCount);
  QORVizOctree(const QORVizOctree&) = delete;
  QORVizOctree& operator=(const QORVizOctree&) = delete;
  virtual ~QORVizOctree();

  // Null stands for a level that holds nothing.
  void AddLevel(_QORVizOctreeLevel* level);
  void ClearLastLevel();

  const float* GetCenter() const { return m_center; }
  float GetHalfSize() const { return m_halfSize; }
  uint32_t GetNbLevels() const { return m_levelCount; }
  uint32_t GetCurrentNbLevels() const { return static_cast<uint32_t>(m_levels.Size()); }
  const QORVizPtrList<_QORVizOctreeLevel>& GetLevels() const { return m_levels; }

  // Centre, half size, number of levels, then each level's size and bytes; little-endian words of 32 bits.
  uint32_t ComputeStreamSize() const;
  // The caller frees it with delete[]; null when there is no memory.
  uint8_t* BuildBuffer() const;

  // Centre and half size of a child: children 0 to 3 go round the square of the lower half, 4 to 7 round that
  // of the upper one.
  static void ComputeChildPosition(unsigned child, const float* center, float halfSize, float* childCenter,
                                   float& childHalfSize);

 private:
  float m_center[3];
  float m_halfSize;
  uint32_t m_levelCount;
  QORVizPtrList<_QORVizOctreeLevel> m_levels;
};

// An octree placed by a matrix, for overlap tests. The octree must outlive it and keep its levels.
class QOR_EXPORT QORVizOctreeIterator {
 public:
  // 16 values, row by row, translation last; null for the identity.
  QORVizOctreeIterator(const QORVizOctree* octree, const float* matrix);
  ~QORVizOctreeIterator();

  // 1 when occupied cubes come closer than the tolerance, else 0. The query is a box along the axes: its
  // centre and its half sizes. A tree counts as full below its last sound level.
  int Intersect(const QORVizOctreeIterator& other, float tolerance) const;
  int Intersect(const float* query, float tolerance) const;

  // Shows the occupied cubes: each before those that it consists of, which are left out when the answer is
  // false. A cube comes as its centre and half its edges, nine numbers.
  using Watcher = std::function<bool(const double* center, const double* halfEdges, bool isLast)>;
  void VisitCubes(const Watcher& watcher) const;

 private:
  struct Tree;
  std::unique_ptr<Tree> m_tree;
};
