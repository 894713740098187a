/*
 * Builds a sparse octree over the unit box of a clipping volume and derives inside tests,
 * distances, shader records and saved blocks from it. MakeLeaves turns triangles into leaves
 * sorted by descending key, MakeInnerNodes appends each level of parents behind them, and
 * FindSidesOfMissingChildren then searches the leaves to mark empty cells as inside or outside.
 * That one order serves the binary searches by key and, read backwards, the root-first shader
 * records. Voxelize must come before ComputeSignedDistances, which fills the corners for the
 * distance field.
 */
#include "filters/QORVisClippingVolumeOctree.h"

#include <bit>
#include <functional>
#include <ranges>

#include "Engine/VKLKernel.h"
#include "filters/QORVisDataBlock.h"
#include "filters/QORVisTriangleVoxelizer.h"

namespace {

using Octree = QORVisClippingVolumeOctree;
using Node = Octree::Node;

// About a gigabyte, and some seconds.
constexpr double MaxCells = 1 << 24;
constexpr double MaxColumns = 1 << 29;

constexpr unsigned Children = 8;
constexpr unsigned ExistingChildren = 0xFF;
// The key takes 8 bytes, the child flags 2, the widened corner mask 2, the corners 8 and the
// triangle count 4.
constexpr uint32_t FixedNodeSize = 24;  // of a saved node, between its size and its triangles

uint64_t SavedSize(const Node& node) {
  return FixedNodeSize + node.triangles.size() * sizeof(uint32_t);
}

// To a cube with half edge radius. An axis on which the point lies within the cube adds 0.
float SquareDistance(const MortonKey::Point& point, const MortonKey::Point& center, float radius) {
  float square = 0;
  for (int axis = 0; axis < 3; ++axis) {
    const float gap = std::max(std::abs(point[axis] - center[axis]) - radius, 0.f);
    square += gap * gap;
  }
  return square;
}

bool ReadNode(QORVisBlockReader& nodes, Node& node) {
  uint32_t size, count;
  uint16_t done;
  if (!nodes.Read(size)) return false;
  QORVisBlockReader record(nodes.Take(size), size);
  if (!record.Read(node.key, node.childFlags, done, node.corners, count)) return false;
  node.cornersDone = static_cast<uint8_t>(done);
  return record.ReadArray(node.triangles, count);
}

}  // namespace

void Octree::Clear() {
  _nodes.clear();
  _levelStarts.clear();
  _isGenerated = _hasDistances = false;
}

// Relies on the descending order, hence std::greater. The pointer lasts only until _nodes grows or
// is replaced.
const Node* Octree::Find(MortonKey key) const {
  const auto found = std::ranges::lower_bound(_nodes, key, std::greater(), &Node::key);
  return found != _nodes.end() && found->key == key ? &*found : nullptr;
}

// A box without volume skips MakeLeaves but still counts as generated, with no nodes and a start
// of 0 for each level. An invalid depth or too many cells leaves the octree cleared.
void Octree::Voxelize(const Data& data, float tolerance) {
  VKL_PROFILE_SCOPE("clipping volume octree generation");
  Clear();
  if (!IsValidDepth(_depth) || (data.GetBox().HasVolume() && !MakeLeaves(data, tolerance))) return;
  MakeInnerNodes();
  FindSidesOfMissingChildren(data, tolerance);
  _isGenerated = true;
}

bool Octree::MakeLeaves(const Data& data, float tolerance) {
  const auto voxelizer = [&](const Data::Triangle& triangle) {
    const auto corner = [&](int i) { return data.GetVertices()[triangle.indices[i]].position; };
    return QORVisTriangleVoxelizer(corner(0), corner(1), corner(2), triangle.normal, _depth, tolerance);
  };
  double cellCount = 0, columnCount = 0;
  for (const Data::Triangle& triangle : data.GetTriangles()) {
    const QORVisTriangleVoxelizer one = voxelizer(triangle);
    cellCount += one.EstimateCells();
    columnCount += one.CountColumns();
  }
  // Tested before anything is collected, and in a form that NaN fails too.
  if (!(cellCount <= MaxCells && columnCount <= MaxColumns)) return false;

  std::vector<std::pair<MortonKey, uint32_t>> touches;
  touches.reserve(static_cast<size_t>(cellCount));
  std::vector<MortonKey> cells;
  for (uint32_t i = 0; i < data.GetTriangles().size(); ++i) {
    cells.clear();
    voxelizer(data.GetTriangles()[i]).CollectCells(cells);
    for (const MortonKey cell : cells) touches.emplace_back(cell, i);
  }
  // Brings the triangles of each cell together. Being stable, it keeps their indices ascending
  // within a cell.
  std::ranges::stable_sort(touches, [](const auto& a, const auto& b) { return a.first > b.first; });
  for (const auto& [cell, triangle] : touches) {
    if (_nodes.empty() || _nodes.back().key != cell) _nodes.emplace_back().key = cell;
    _nodes.back().triangles.push_back(triangle);
  }
  return true;
}

// Each level starts where the one below ends. With depth 2, 5 leaves under 2 parents give
// _levelStarts {5, 7} and a root at index 7.
void Octree::MakeInnerNodes() {
  for (size_t level = 0, next = 0; level < _depth; ++level) {
    const size_t end = _levelStarts.emplace_back(_nodes.size());
    // Only the first pass has leaves as children, so only it sets the side bit too: leaf child 3
    // gives 0x808, inner child 3 just 0x008.
    const unsigned flagsOfChild = level == 0 ? 1 | 1 << Node::SideShift : 1;
    for (; next < end; ++next) {
      // A copy, since emplace_back may move the nodes.
      const MortonKey child = _nodes[next].key;
      // Siblings are adjacent in descending order, so only the last node can already be the
      // parent.
      if (_nodes.back().key != child.GetParent()) _nodes.emplace_back().key = child.GetParent();
      _nodes.back().childFlags |= flagsOfChild << child.GetIndexWithinParent();
    }
  }
}

void Octree::FindSidesOfMissingChildren(const Data& data, float tolerance) {
  for (Node& node : std::span(_nodes).subspan(_levelStarts[0])) {
    for (unsigned child = 0; child < Children; ++child) {
      if (node.childFlags >> child & 1) continue;
      // No triangle touches a missing child, so the side of its centre holds for the whole cell.
      if (ComputeSignedDistance(data, node.key.GetChild(child).GetCenterPosition(), tolerance) >= 0)
        node.childFlags |= 1 << (Node::SideShift + child);
    }
  }
}

struct Octree::Search {
  const Data& data;
  Data::Point point;
  float tolerance;
  Data::Nearest nearest;
};

// Only the nearest triangle of all tells the side, and it may lie in none of the cells that touch the point.
float Octree::ComputeSignedDistance(const Data& data, const Data::Point& point, float tolerance) const {
  Search search{data, point, tolerance, {}};
  if (!_nodes.empty()) SearchCell(search, MortonKey(), GetLeaves());
  return search.nearest.GetSignedDistance();
}

// The child on the point's side comes first, so that most of the others are too far by then.
void Octree::SearchCell(Search& search, MortonKey cell, std::span<const Node> leaves) const {
  if (cell.GetDepth() == _depth) {
    for (const uint32_t triangle : leaves.front().triangles)
      search.data.ComputeSignedDistanceToTriangle(search.point, triangle, search.tolerance, search.nearest);
    return;
  }
  const Data::Point center = cell.GetCenterPosition();
  // Half the edge of a child, and also its offset from the centre along each axis: 0.25 at the
  // root, 0.125 one level down.
  const float radius = 0.25f / (1u << cell.GetDepth());
  unsigned nearest = 0;
  for (int axis = 0; axis < 3; ++axis) nearest |= (search.point[axis] >= center[axis]) << axis;
  // Ordered by the number of flipped axes: none, one, two, three.
  for (const unsigned flipped : {0, 1, 2, 4, 3, 5, 6, 7}) {
    const unsigned child = nearest ^ flipped;
    Data::Point middle = center;
    for (int axis = 0; axis < 3; ++axis) middle[axis] += child >> axis & 1 ? radius : -radius;
    // The part of the surface within a child can't be nearer than the child's cube.
    if (SquareDistance(search.point, middle, radius) > search.nearest.distance * search.nearest.distance)
      continue;
    // The lowest and highest leaf keys below the child. As leaves descend, last bounds the
    // beginning and first the end, both included.
    const auto [first, last] = cell.GetChild(child).GetChildrenRangeAbsolute(_depth);
    const auto begin = std::ranges::lower_bound(leaves, last, std::greater(), &Node::key);
    const auto end = std::ranges::upper_bound(begin, leaves.end(), first, std::greater(), &Node::key);
    if (begin != end) SearchCell(search, cell.GetChild(child), {begin, end});
  }
}

void Octree::ComputeSignedDistances(const Data& data, float tolerance) {
  VKL_PROFILE_SCOPE("clipping volume signed distance computation");
  // The inverse of a leaf's diagonal. At depth 3 it is about 4.62, so a distance of 0.1 becomes
  // 0.462 and is stored as 59. Distances beyond a diagonal are clamped to 127 or -127.
  const float perDiagonal = std::numbers::inv_sqrt3_v<float> * (1u << _depth);
  for (const Node& leaf : GetLeaves()) {
    for (unsigned corner = 0; corner < Children; ++corner) {
      if (leaf.cornersDone >> corner & 1) continue;
      const float distance = ComputeSignedDistance(data, leaf.key.GetCornerPosition(corner), tolerance);
      ShareCorner(leaf, corner,
                  static_cast<int8_t>(std::lround(std::clamp(distance * perDiagonal, -1.f, 1.f) * INT8_MAX)));
    }
  }
  _hasDistances = true;
}

// With the leaf itself, and those that lie a step towards the corner along any of the axes.
void Octree::ShareCorner(const Node& leaf, unsigned corner, int8_t value) {
  for (unsigned axes = 0; axes < Children; ++axes) {
    // The lower three bits choose the axes to step along, the upper three the direction on each.
    // With axes 0 it is the leaf itself.
    const Node* const found = Find(leaf.key.GetNeighbour(axes | corner << 3));
    if (!found) continue;
    Node& sharer = _nodes[found - _nodes.data()];
    // Seen from a neighbour, the point is flipped along the stepped axes: corner 5 of this leaf is
    // corner 4 of the one next to it along x.
    sharer.corners[corner ^ axes] = value;
    sharer.cornersDone |= 1 << (corner ^ axes);
  }
}

bool Octree::IsInside(const Data& data, const Data::Point& point) const {
  const Data::Point unit = data.GetBox().ToUnitBox(point);
  if (_nodes.empty() ||
      !(unit.x >= 0 && unit.x <= 1 && unit.y >= 0 && unit.y <= 1 && unit.z >= 0 && unit.z <= 1))
    return false;
  // A coordinate of exactly 1 belongs to the last cell. At depth 3 it would otherwise fall into
  // cell 8, while they run from 0 to 7.
  constexpr float BelowOne = 1 - std::numeric_limits<float>::epsilon();
  MortonKey cell(std::min(unit.x, BelowOne), std::min(unit.y, BelowOne), std::min(unit.z, BelowOne), _depth);
  if (Find(cell)) return ComputeSignedDistance(data, unit, DefaultTolerance) <= 0;
  // Climbs to the lowest existing ancestor, whose missing child holds the point. The root exists
  // whenever there are nodes, so the loop ends.
  for (;; cell = cell.GetParent()) {
    if (const Node* const parent = Find(cell.GetParent()))
      return !(parent->childFlags >> (Node::SideShift + cell.GetIndexWithinParent()) & 1);
  }
}

// The children of all nodes follow each other in the order of their parents.
void Octree::Flatten(std::vector<QORVisOctreeNodeData>& nodes, auto&& makeLeaf) const {
  nodes.reserve(nodes.size() + _nodes.size());
  // Inner nodes store the difference of the two, so the records can follow others in the vector. A
  // root with 3 children stores 1; if the node at index 1 is an inner one, its children begin at 4
  // and it stores 3.
  uint32_t index = 0, firstChild = 1;
  for (const Node& node : std::views::reverse(_nodes)) {
    nodes.push_back(node.key.GetDepth() == _depth
                        ? makeLeaf(node)
                        : QORVisOctreeNodeData(firstChild - index, node.childFlags));
    firstChild += std::popcount(node.childFlags & ExistingChildren);
    ++index;
  }
}

void Octree::GenerateDistanceFieldBuffers(std::vector<QORVisOctreeNodeData>& nodes) const {
  VKL_PROFILE_SCOPE("clipping volume octree distance field buffers generation");
  Flatten(nodes, [](const Node& leaf) { return std::bit_cast<QORVisOctreeNodeData>(leaf.corners); });
}

void Octree::GenerateTriangleListBuffers(std::vector<QORVisOctreeNodeData>& nodes,
                                         std::vector<uint32_t>& triangles, uint32_t triangleBase) const {
  VKL_PROFILE_SCOPE("clipping volume octree triangle list buffers generation");
  Flatten(nodes, [&](const Node& leaf) {
    // Both limits count from the front of the whole vector: after 10 earlier indices, a leaf with
    // 3 triangles gets 10 and 13.
    const size_t start = triangles.size();
    for (const uint32_t triangle : leaf.triangles) triangles.push_back(triangle + triangleBase);
    return QORVisOctreeNodeData(start, triangles.size());
  });
}

// Has to add up exactly what SaveToBuffer writes, including the size word before each node.
uint64_t Octree::GetRequiredBufferSizeForSave() const {
  if (!_isGenerated) return 0;
  uint64_t size = QORVisSealSize + 4 * sizeof(uint32_t) + _levelStarts.size() * sizeof(uint64_t);
  for (const Node& node : _nodes) size += sizeof(uint32_t) + SavedSize(node);
  return size;
}

bool Octree::SaveToBuffer(unsigned char* out) const {
  if (!out || !_isGenerated) return false;
  uint64_t nodesSize = 0;
  for (const Node& node : _nodes) nodesSize += SavedSize(node);
  QORVisBlockWriter writer(out);
  writer.Skip(QORVisSealSize);
  writer.WriteWords(_depth, _levelStarts.size(), _nodes.size(), nodesSize);
  writer.WriteArray(_levelStarts);
  for (const Node& node : _nodes) {
    writer.WriteWords(SavedSize(node));
    writer.Write(node.key, node.childFlags, uint16_t{node.cornersDone}, node.corners);
    writer.WriteWords(node.triangles.size());
    writer.WriteArray(node.triangles);
  }
  writer.Seal();
  return true;
}

bool Octree::InitFromBuffer(const unsigned char* data, uint64_t size) {
  QORVisBlockReader reader(data, size);
  uint32_t depth, levelCount, nodeCount, nodesSize;
  if (!reader.Take(QORVisSealSize) || !reader.Read(depth, levelCount, nodeCount, nodesSize)) return false;
  const uint64_t recordsSize = nodesSize + nodeCount * sizeof(uint32_t);
  // Filled separately, so this octree stays as it was when a check fails.
  Octree loaded(depth);
  // The node count is tested before it sizes the vector. As a node needs at least 24 bytes, a
  // nodesSize of 240 allows 10 nodes at most.
  if (!IsValidDepth(depth) || nodeCount > nodesSize / FixedNodeSize ||
      !reader.IsSealed(levelCount * sizeof(uint64_t) + recordsSize) ||
      !reader.ReadArray(loaded._levelStarts, levelCount))
    return false;
  QORVisBlockReader records(reader.Take(recordsSize), recordsSize);
  loaded._nodes.resize(nodeCount);
  for (Node& node : loaded._nodes)
    if (!ReadNode(records, node)) return false;
  if (records.GetBytesLeft() != 0 || !loaded.IsWellFormed()) return false;
  loaded._isGenerated = true;
  loaded._hasDistances = _hasDistances;
  *this = std::move(loaded);
  return true;
}

// Sound leaves, and above them the very nodes that they call for.
bool Octree::IsWellFormed() const {
  if (_levelStarts.empty() || _levelStarts[0] > _nodes.size()) return false;
  Octree expected(_depth);
  for (const Node& leaf : GetLeaves()) {
    // Rebuilt with the depth that a leaf must have. A valid code is a 1 bit followed by three bits
    // per level, so at depth 2 it lies from 64 to 127. Keys must strictly descend, which also
    // rules out duplicates.
    const MortonKey key(leaf.key.GetCode(), _depth);
    if (key.GetCode() >> 3 * _depth != 1 || leaf.triangles.empty() || leaf.childFlags != 0 ||
        (!expected._nodes.empty() && expected._nodes.back().key <= key))
      return false;
    expected._nodes.emplace_back().key = key;
  }
  expected.MakeInnerNodes();
  return _levelStarts == expected._levelStarts &&
         std::ranges::equal(_nodes, expected._nodes, [](const Node& node, const Node& model) {
           // The child bits and the side bits of existing children follow from the leaves. The
           // sides of missing children depend on the triangles, so they are left out of the
           // comparison.
           const unsigned existing = model.childFlags & ExistingChildren;
           const unsigned fixed = ExistingChildren | existing << Node::SideShift;
           return node.key.GetValue() == model.key.GetValue() &&
                  (node.childFlags & fixed) == model.childFlags;
         });
}
