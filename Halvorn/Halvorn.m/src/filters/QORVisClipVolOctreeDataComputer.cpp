/*
 * Builds one octree for each clipping volume, turns both into flat buffers, and saves and loads
 * them. The constructor voxelizes the volumes in turn and stops at the first octree that cannot be
 * generated; IsComplete then tells, and the size for saving is zero. The buffers are shared by all
 * volumes, so each volume is described with the place where its nodes begin. A loaded block is
 * accepted only when the item sizes add up and the leaves name triangles that exist.
 */
#include "filters/QORVisClipVolOctreeDataComputer.h"

#include "filters/QORVisDataBlock.h"

namespace {

using Computer = QORVisClipVolOctreeDataComputer;
using Octree = QORVisClippingVolumeOctree;

uint64_t SumSavedSizes(const auto& items) {
  uint64_t size = 0;
  for (const auto& item : items) size += item.GetRequiredBufferSizeForSave();
  return size;
}

// Each item has its size in front, which ReadItems needs to find where it ends.
void WriteItems(QORVisBlockWriter& writer, const auto& items) {
  for (const auto& item : items) {
    const uint64_t size = item.GetRequiredBufferSizeForSave();
    writer.WriteWords(size);
    item.SaveToBuffer(writer.Skip(size));
  }
}

// Their sizes must add up to the total.
template <class Item>
bool ReadItems(QORVisBlockReader& reader, uint32_t count, uint32_t total, std::vector<Item>& items,
               const Item& fresh) {
  items.clear();
  // The total counts down, and a size above the rest is refused before it is subtracted, so the
  // total does not wrap. With a total of 100, sizes of 60 and 40 end at 0; 60 and 50 fail at the
  // second.
  for (uint32_t i = 0, size; i < count; ++i, total -= size) {
    if (!reader.Read(size) || size > total ||
        !items.emplace_back(fresh).InitFromBuffer(reader.Take(size), size))
      return false;
  }
  return total == 0;
}

bool NamesOnlyTrianglesOf(const Octree& octree, const Computer::Volume& volume) {
  return std::ranges::all_of(octree.GetLeaves(), [&](const Octree::Node& leaf) {
    return std::ranges::max(leaf.triangles) < volume.GetTriangles().size();
  });
}

}  // namespace

constinit std::atomic<uint32_t> Computer::s_IDCounter{0};

Computer::QORVisClipVolOctreeDataComputer(const std::vector<Volume>& volumes, uint32_t depth,
                                          bool signedDistances, bool debug)
    : _volumes(volumes),
      _octrees(volumes.size(), Octree(depth)),
      _hasDistances(signedDistances),
      _isDebug(debug) {
  for (size_t i = 0; i < _volumes.size(); ++i) {
    _octrees[i].Voxelize(_volumes[i], Octree::DefaultTolerance);
    if (!_octrees[i].Generated()) return;
    if (signedDistances) _octrees[i].ComputeSignedDistances(_volumes[i], Octree::DefaultTolerance);
  }
}

bool Computer::IsComplete() const {
  // True without any volumes, which is why saving tests for that itself.
  return std::ranges::all_of(_octrees, &Octree::Generated);
}

QORVisClippingVolumeData Computer::DescribeVolume(size_t index, size_t firstNode) const {
  return QORVisClippingVolumeData(_volumes[index].GetBox().GetInverseTransform(), firstNode,
                                  _octrees[index].Depth());
}

bool Computer::GenerateDistanceFieldBuffers(std::vector<QORVisClippingVolumeData>& volumes,
                                            std::vector<QORVisOctreeNodeData>& nodes) const {
  if (!_hasDistances) return false;
  for (size_t i = 0; i < _volumes.size(); ++i) {
    // Described before its nodes are appended, while the size of the buffer is still the index of
    // its first node: if the first volume adds 9 nodes to an empty buffer, the second starts at 9.
    volumes.push_back(DescribeVolume(i, nodes.size()));
    _octrees[i].GenerateDistanceFieldBuffers(nodes);
  }
  return true;
}

bool Computer::GenerateTriangleListBuffers(std::vector<QORVisClippingVolumeData>& volumes,
                                           std::vector<QORVisOctreeNodeData>& nodes,
                                           std::vector<uint32_t>& triangleIndices,
                                           std::vector<QORVisTriangleData>& triangles,
                                           std::vector<QORVisVertexData>& vertices) const {
  if (_hasDistances) return false;
  for (size_t i = 0; i < _volumes.size(); ++i) {
    volumes.push_back(DescribeVolume(i, nodes.size()));
    // Gets the number of triangles before this volume adds its own, so it must stay ahead of the
    // next line.
    _octrees[i].GenerateTriangleListBuffers(nodes, triangleIndices, triangles.size());
    _volumes[i].GenerateTriangleListBuffers(vertices, triangles);
  }
  return true;
}

uint32_t Computer::ComputeCheckValue(uint32_t mode) const {
  // The flag takes the lowest bit: 3 volumes with distances give 7, without them 6.
  return mode == Version ? 2 * _volumes.size() + _hasDistances : 0;
}

uint32_t Computer::GetRequiredBufferSizeForSave() const {
  if (_volumes.empty() || !IsComplete()) return 0;
  // Five words come first, and each item has one for its size: 3 volumes make 5 + 3 + 3 = 11
  // words, or 44 bytes, besides the items.
  return GetSizeWithHeader((5 + _volumes.size() + _octrees.size()) * sizeof(uint32_t) +
                           SumSavedSizes(_volumes) + SumSavedSizes(_octrees));
}

unsigned char* Computer::SaveToBuffer(unsigned char* out) const {
  out = QORVisClippingVolumesDataComputer::SaveToBuffer(out);
  if (!out) return nullptr;
  QORVisBlockWriter writer(out);
  writer.WriteWords(_hasDistances ? UINT32_MAX : 0, _volumes.size(), SumSavedSizes(_volumes), _octrees.size(),
                    SumSavedSizes(_octrees));
  WriteItems(writer, _volumes);
  WriteItems(writer, _octrees);
  return writer.GetPosition();
}

bool Computer::InitFromBuffer(uint32_t, const unsigned char* data, uint32_t size) {
  QORVisBlockReader reader(data, size);
  uint32_t hasDistances, volumeCount, volumesSize, octreeCount, octreesSize;
  if (!reader.Read(hasDistances, volumeCount, volumesSize, octreeCount, octreesSize)) return false;
  _hasDistances = hasDistances != 0;
  // The volumes are read first, since the leaves are checked against them; equal counts pair each
  // octree with its volume.
  return volumeCount == octreeCount && ReadItems(reader, volumeCount, volumesSize, _volumes, Volume()) &&
         ReadItems(reader, octreeCount, octreesSize, _octrees, Octree(1)) &&
         std::ranges::equal(_octrees, _volumes, NamesOnlyTrianglesOf);
}
