/*
 * Stores an octree as levels of child bits, writes it to a flat buffer and tests placed octrees
 * for overlap. An iterator turns the octree and its matrix into a Tree of vectors in double
 * precision, with a bit count index for each level but no copy of the bytes. Overlap then descends
 * two such trees together and gives up a pair of boxes as soon as one direction separates them. A
 * plain box is a Tree without levels, so both kinds of query take the same path.
 */
#include "Engine/VisOctreeTools.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <memory>
#include <new>
#include <vector>

#include "Engine/VKLMath.h"

namespace {

using Vector = VKL::vTVec3<double>;

// Entry i belongs to bit i of a node's byte. The walk through the tree and ComputeChildPosition
// both rely on this order.
constexpr int childSigns[8][3] = {{-1, -1, -1}, {1, -1, -1}, {1, 1, -1}, {-1, 1, -1},
                                  {-1, -1, 1},  {1, -1, 1},  {1, 1, 1},  {-1, 1, 1}};

uint32_t CountBits(const uint8_t* bytes, size_t size) {
  uint32_t count = 0;
  for (; size >= 8; bytes += 8, size -= 8) {
    uint64_t word;
    // Copied because the bytes need not be aligned for a 64-bit word. Their order in the word does
    // not matter for counting.
    std::memcpy(&word, bytes, 8);
    count += std::popcount(word);
  }
  for (; size; ++bytes, --size) count += std::popcount(*bytes);
  return count;
}

// A level with the means to find a node's children in the next one.
class Level {
 public:
  // Notes the running count at the start of every block of 64 bytes: 130 bytes give three entries,
  // for 0, 64 and 128. The bytes themselves stay with the octree.
  Level(const uint8_t* bytes, uint32_t size) : m_bytes(bytes) {
    m_ranks.reserve(size / blockSize + 1);
    for (uint32_t at = 0; at < size; at += blockSize) {
      m_ranks.push_back(m_childCount);
      m_childCount += CountBits(bytes + at, std::min(size - at, blockSize));
    }
  }
  uint8_t operator[](uint32_t node) const { return m_bytes[node]; }
  uint32_t GetChildCount() const { return m_childCount; }
  // The next level has one byte for each occupied child, in order, so the number of bits in front
  // of a node is the index of its first child. For node 70 that is the count noted for block 1
  // plus the bits of bytes 64 to 69.
  uint32_t GetFirstChild(uint32_t node) const {
    const uint32_t block = node / blockSize;
    return m_ranks[block] + CountBits(m_bytes + block * blockSize, node % blockSize);
  }

 private:
  static constexpr uint32_t blockSize = 64;
  const uint8_t* m_bytes;
  std::vector<uint32_t> m_ranks;  // occupied children in front of each block
  uint32_t m_childCount = 0;
};

}  // namespace

QORVizOctree::QORVizOctree(float x, float y, float z, float halfSize, int levelCount)
    : m_center{x, y, z}, m_halfSize(halfSize), m_levelCount(static_cast<uint32_t>(std::max(levelCount, 0))) {}

QORVizOctree::~QORVizOctree() {
  for (_QORVizOctreeLevel* level : m_levels) delete level;
}

void QORVizOctree::AddLevel(_QORVizOctreeLevel* level) {
  // Owns the level while the list grows, so that it is not lost if appending throws.
  std::unique_ptr<_QORVizOctreeLevel> held(level);
  m_levels.AppendItem(level);
  held.release();
}

// Needs at least one level.
void QORVizOctree::ClearLastLevel() {
  const int last = m_levels.Size() - 1;
  delete m_levels[last];
  m_levels.RemoveAt(last);
}

uint32_t QORVizOctree::ComputeStreamSize() const {
  // Three words for the centre, one for the half size and one for the number of levels. Levels of
  // 1 and 8 bytes make 20 + 5 + 12 = 37. The sum has 64 bits so that a stream too long for the
  // result is noticed; it answers 0, and BuildBuffer then returns null.
  uint64_t size = 5 * sizeof(uint32_t);
  for (const _QORVizOctreeLevel* level : m_levels) size += sizeof(uint32_t) + (level ? level->size : 0);
  return size <= UINT32_MAX ? static_cast<uint32_t>(size) : 0;
}

uint8_t* QORVizOctree::BuildBuffer() const {
  const uint32_t size = ComputeStreamSize();
  uint8_t* const buffer = size ? new (std::nothrow) uint8_t[size] : nullptr;
  if (!buffer) return nullptr;
  uint8_t* at = buffer;
  const auto write = [&at](const void* bytes, size_t count) {
    // An empty level may have no bytes at all, and memcpy must not get a null pointer even for a
    // count of 0.
    if (count) std::memcpy(at, bytes, count);
    at += count;
  };
  const uint32_t levelCount = GetCurrentNbLevels();
  write(m_center, sizeof m_center);
  write(&m_halfSize, sizeof m_halfSize);
  write(&levelCount, sizeof levelCount);
  for (const _QORVizOctreeLevel* level : m_levels) {
    // A null level is written as size 0, just as ComputeStreamSize counts it; the two have to
    // agree or the buffer does not fit.
    const uint32_t levelSize = level ? level->size : 0;
    write(&levelSize, sizeof levelSize);
    if (level) write(level->bytes, levelSize);
  }
  return buffer;
}

// Child 1 of a cube at the origin with half size 4 lies at (2, -2, -2) with half size 2. A child
// number above 7 keeps the centre but still halves the size.
void QORVizOctree::ComputeChildPosition(unsigned child, const float* center, float halfSize,
                                        float* childCenter, float& childHalfSize) {
  childHalfSize = halfSize * 0.5f;
  for (int i = 0; i < 3; ++i)
    childCenter[i] = child < 8 ? center[i] + childHalfSize * childSigns[child][i] : center[i];
}

// A box, and what of it is occupied. Without levels it is full.
struct QORVizOctreeIterator::Tree {
  Vector center;
  // From the centre to the middle of three faces, already placed by the matrix, so they may be
  // scaled or skewed.
  Vector halfEdges[3];
  std::vector<Level> levels;

  struct Node {
    uint32_t depth = 0;
    uint32_t index = 0;  // among the occupied nodes of this depth
    double size = 1;     // relative to the whole
    Vector center;
  };

  // Without levels the root itself is a leaf, which is what makes a plain box full.
  bool IsLeaf(const Node& node) const { return node.depth >= levels.size(); }

  // Calls until one answers true.
  template <class F>
  bool AnyChild(const Node& node, F&& function) const {
    const Level& level = levels[node.depth];
    // The index starts at the first occupied child and moves on only for occupied ones, since the
    // others have no byte in the next level.
    Node child{node.depth + 1, level.GetFirstChild(node.index), node.size * 0.5, {}};
    const uint8_t occupied = level[node.index];
    for (int i = 0; i < 8; ++i) {
      if (!(occupied >> i & 1)) continue;
      child.center = node.center;
      for (int axis = 0; axis < 3; ++axis)
        child.center += halfEdges[axis] * (child.size * childSigns[i][axis]);
      if (function(child)) return true;
      ++child.index;
    }
    return false;
  }

  static bool Overlap(const Tree& a, const Tree& b, double tolerance);
};

namespace {

// Directions in which two kinds of boxes can be apart, with the extent of a box of size 1 of each kind.
struct Separation {
  Vector normal;
  // All boxes of a tree have parallel edges, so these are worked out once and multiplied by a
  // node's size.
  double extentA, extentB;
};

double Extent(const Vector* halfEdges, const Vector& normal) {
  return std::abs(halfEdges[0].Dot(normal)) + std::abs(halfEdges[1].Dot(normal)) +
         std::abs(halfEdges[2].Dot(normal));
}

// Two such boxes are apart exactly if they are apart along a face normal of either or along a
// cross product of one edge from each, at most 15 directions. The face normals are cross products
// too, because skewed edges are not perpendicular to the faces.
std::vector<Separation> FindSeparations(const Vector* a, const Vector* b) {
  std::vector<Separation> separations;
  const auto add = [&](const Vector& u, const Vector& v) {
    Vector normal = u.Cross(v);
    const double length = normal.Length();
    if (!(length > 1e-9 * u.Length() * v.Length())) return;  // parallel edges
    // With length 1, distances along the normal are true lengths that the tolerance can be added
    // to.
    normal /= length;
    separations.push_back({normal, Extent(a, normal), Extent(b, normal)});
  };
  for (int i = 0; i < 3; ++i) {
    add(a[i], a[(i + 1) % 3]);
    add(b[i], b[(i + 1) % 3]);
  }
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) add(a[i], b[j]);
  return separations;
}

}  // namespace

bool QORVizOctreeIterator::Tree::Overlap(const Tree& a, const Tree& b, double tolerance) {
  const std::vector<Separation> separations = FindSeparations(a.halfEdges, b.halfEdges);
  // These only decide which of two boxes is split next.
  const double extentA = a.halfEdges[0].Length(), extentB = b.halfEdges[0].Length();

  const auto meet = [&](const auto& self, const Node& nodeA, const Node& nodeB) -> bool {
    const Vector between = nodeB.center - nodeA.center;
    for (const Separation& s : separations) {
      // Cubes with half size 1 and centres 2.05 apart along an axis meet with a tolerance of 0.1,
      // as 2.05 is not above 2.1.
      if (std::abs(between.Dot(s.normal)) > nodeA.size * s.extentA + nodeB.size * s.extentB + tolerance)
        return false;
    }
    const bool leafA = a.IsLeaf(nodeA), leafB = b.IsLeaf(nodeB);
    if (leafA && leafB) return true;
    // Splits the larger box, or the one that still can be split. Two leaves are already dealt
    // with, so AnyChild never gets a leaf, for which there is no level.
    if (leafB || (!leafA && nodeA.size * extentA >= nodeB.size * extentB))
      return a.AnyChild(nodeA, [&](const Node& child) { return self(self, child, nodeB); });
    return b.AnyChild(nodeB, [&](const Node& child) { return self(self, nodeA, child); });
  };
  return meet(meet, {0, 0, 1, a.center}, {0, 0, 1, b.center});
}

QORVizOctreeIterator::QORVizOctreeIterator(const QORVizOctree* octree, const float* matrix)
    : m_tree(std::make_unique<Tree>()) {
  VKL::vTMatrix44<double> placement;
  if (matrix) std::copy_n(matrix, 16, placement.GetData());
  const float* const center = octree->GetCenter();
  // The centre is transformed as a point and the half edges as vectors, since the translation must
  // not change an edge.
  m_tree->center = (VKL::vTPoint3<double>(center[0], center[1], center[2]) * placement).AsVector();
  for (int i = 0; i < 3; ++i) {
    Vector halfEdge;
    halfEdge[i] = octree->GetHalfSize();
    m_tree->halfEdges[i] = halfEdge * placement;
  }
  uint32_t nodeCount = 1;
  for (const _QORVizOctreeLevel* level : octree->GetLevels()) {
    // A level must have exactly one byte for each bit set in the level above: after a root byte of
    // 0x05 the next has 2. This keeps the child indices within the bytes. The first level that
    // does not fit ends the tree, and the nodes there count as full.
    if (!level || !level->bytes || level->size != nodeCount) break;
    nodeCount = m_tree->levels.emplace_back(level->bytes, level->size).GetChildCount();
    // The level without bits has been added, so its nodes are no leaves and have no children: such
    // a tree meets nothing.
    if (nodeCount == 0) break;
  }
}

// Defined here, where Tree is complete, as unique_ptr needs to delete it.
QORVizOctreeIterator::~QORVizOctreeIterator() = default;

int QORVizOctreeIterator::Intersect(const QORVizOctreeIterator& other, float tolerance) const {
  return Tree::Overlap(*m_tree, *other.m_tree, tolerance);
}

int QORVizOctreeIterator::Intersect(const float* query, float tolerance) const {
  const Tree box{{query[0], query[1], query[2]}, {{query[3], 0, 0}, {0, query[4], 0}, {0, 0, query[5]}}, {}};
  return Tree::Overlap(*m_tree, box, tolerance);
}

void QORVizOctreeIterator::VisitCubes(const Watcher& watcher) const {
  const auto visit = [&](const auto& self, const Tree::Node& node) -> bool {
    double halfEdges[9];
    // Three edges one after the other, with x, y and z of each.
    for (int i = 0; i < 9; ++i) halfEdges[i] = m_tree->halfEdges[i / 3][i % 3] * node.size;
    const double center[] = {node.center.x, node.center.y, node.center.z};
    const bool isLast = m_tree->IsLeaf(node);
    if (watcher(center, halfEdges, isLast) && !isLast)
      m_tree->AnyChild(node, [&](const Tree::Node& child) { return self(self, child); });
    // False keeps AnyChild going, so that the siblings are visited too.
    return false;
  };
  visit(visit, {0, 0, 1, m_tree->center});
}
