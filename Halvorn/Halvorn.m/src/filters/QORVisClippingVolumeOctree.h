#pragma once

#include <span>

#include "filters/QORVisClippingVolumeAdditionalData.h"
#include "geometry/MortonKey.h"

// The cells of a clipping volume's unit box that its surface touches, and the cells above them. Leaves list
// their triangles; inner nodes know on which side their missing children lie. Operations take the data that
// it was made from.
class QOR_EXPORT QORVisClippingVolumeOctree {
 public:
  using Data = QORVisClippingVolumeAdditionalData;

  struct Node {
    // Bit c: child c exists. Bit SideShift + c: a missing child lies outside, an existing one is a leaf.
    static constexpr int SideShift = 8;

    MortonKey key;
    uint16_t childFlags = 0;
    uint8_t cornersDone = 0;
    std::array<int8_t, 8> corners = {};  // signed distances; 127 is the diagonal of a cell
    std::vector<uint32_t> triangles;
  };

  static constexpr float DefaultTolerance = std::numeric_limits<float>::epsilon();
  static constexpr bool IsValidDepth(uint64_t depth) { return depth >= 1 && depth <= MortonKey::MaxDepth; }

  explicit QORVisClippingVolumeOctree(uint64_t depth) : _depth(depth) {}

  uint64_t Depth() const { return _depth; }
  void SetDepth(uint64_t depth) { _depth = depth; }
  bool Generated() const { return _isGenerated; }
  bool SignedDistancesComputed() const { return _hasDistances; }
  // By descending key: the leaves first, the root last.
  const std::vector<Node>& GetNodes() const { return _nodes; }
  std::span<const Node> GetLeaves() const {
    return {_nodes.data(), _levelStarts.empty() ? 0 : _levelStarts[0]};
  }
  void Clear();

  // It stays ungenerated when it would be too large. A flat volume gets no nodes.
  void Voxelize(const Data& data, float tolerance);
  void ComputeSignedDistances(const Data& data, float tolerance);

  // Of a point in the coordinates of the volume. The surface counts as inside.
  bool IsInside(const Data& data, const Data::Point& point) const;

  // Both append the nodes, the root first.
  void GenerateDistanceFieldBuffers(std::vector<QORVisOctreeNodeData>& nodes) const;
  void GenerateTriangleListBuffers(std::vector<QORVisOctreeNodeData>& nodes, std::vector<uint32_t>& triangles,
                                   uint32_t triangleBase) const;

  // 0 and false while it isn't generated.
  uint64_t GetRequiredBufferSizeForSave() const;
  bool SaveToBuffer(unsigned char* out) const;
  // Whoever uses it afterwards must check that the leaves name triangles of the volume.
  bool InitFromBuffer(const unsigned char* data, uint64_t size);

 private:
  struct Search;

  bool MakeLeaves(const Data& data, float tolerance);
  void MakeInnerNodes();
  void FindSidesOfMissingChildren(const Data& data, float tolerance);
  void ShareCorner(const Node& leaf, unsigned corner, int8_t value);
  float ComputeSignedDistance(const Data& data, const Data::Point& point, float tolerance) const;
  void SearchCell(Search& search, MortonKey cell, std::span<const Node> leaves) const;
  const Node* Find(MortonKey key) const;
  void Flatten(std::vector<QORVisOctreeNodeData>& nodes, auto&& makeLeaf) const;
  bool IsWellFormed() const;

  uint64_t _depth;
  std::vector<Node> _nodes;
  std::vector<uint64_t> _levelStarts;  // of the levels above the leaves, upwards
  bool _isGenerated = false;
  bool _hasDistances = false;
};
