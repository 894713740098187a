/*
 * Saves, loads and sums up screen triangles with their clipping planes. The body behind the base
 * class's part is three counts, the vertices, the triangles, and then each list of planes behind
 * its own count. GetRequiredBufferSizeForSave, SaveToBuffer and InitFromBuffer must agree on this
 * layout, so a change to one needs the others.
 */
#include "filters/QORVisClipVolFullScreenDataComputer.h"

#include <algorithm>
#include <span>
#include <utility>

#include "filters/QORVisDataBlock.h"
#include "filters/l_QORVisClippingVolume.h"

namespace {

using FullScreen = QORVisClipVolFullScreenDataComputer;

size_t SizeOf(const auto& array) {
  return std::span(array).size_bytes();
}

uint32_t SumOf(const auto& array) {
  return l_QORVisClippingVolume::BinarySum32(array.data(), SizeOf(array));
}

}  // namespace

FullScreen::QORVisClipVolFullScreenDataComputer(std::vector<QORMathPoint2Df> vertices,
                                                std::vector<ProjTriangle> triangles,
                                                std::vector<PlanesList> planesLists)
    : _vertices(std::move(vertices)),
      _triangles(std::move(triangles)),
      _planesLists(std::move(planesLists)) {}

uint32_t FullScreen::GetTotalPlanesCount() const {
  uint32_t count = 0;
  for (const PlanesList& planes : _planesLists) count += planes.size();
  return count;
}

// The sums wrap at 32 bits, and the order of the lists does not affect them.
uint32_t FullScreen::ComputeCheckValue(uint32_t mode) const {
  if (mode > Version) return 0;
  uint32_t sum = SumOf(_triangles) + SumOf(_vertices);
  for (const PlanesList& planes : _planesLists) sum += SumOf(planes);
  return sum;
}

uint32_t FullScreen::GetRequiredBufferSizeForSave() const {
  // Added up in 64 bits, so that the total does not wrap before GetSizeWithHeader gets it. A list
  // of 6 planes adds 4 + 6 * 16 = 100 bytes.
  uint64_t size = 3 * sizeof(uint32_t) + SizeOf(_vertices) + SizeOf(_triangles);
  for (const PlanesList& planes : _planesLists) size += sizeof(uint32_t) + SizeOf(planes);
  return GetSizeWithHeader(size);
}

unsigned char* FullScreen::SaveToBuffer(unsigned char* out) const {
  out = QORVisClippingVolumesDataComputer::SaveToBuffer(out);
  if (!out) return nullptr;
  QORVisBlockWriter writer(out);
  writer.WriteWords(_vertices.size(), _triangles.size(), _planesLists.size());
  writer.WriteArray(_vertices);
  writer.WriteArray(_triangles);
  for (const PlanesList& planes : _planesLists) {
    writer.WriteWords(planes.size());
    writer.WriteArray(planes);
  }
  return writer.GetPosition();
}

bool FullScreen::InitFromBuffer(uint32_t, const unsigned char* data, uint32_t size) {
  QORVisBlockReader reader(data, size);
  uint32_t vertexCount, triangleCount, listCount;
  if (!reader.Read(vertexCount, triangleCount, listCount) || !reader.ReadArray(_vertices, vertexCount) ||
      !reader.ReadArray(_triangles, triangleCount))
    return false;
  // The indices are checked once here, so that users can follow them without a test: with 4
  // vertices the highest allowed is 3.
  for (const ProjTriangle& triangle : _triangles)
    if (std::ranges::max(triangle.indices) >= vertexCount || triangle.planesList >= listCount) return false;
  _planesLists.clear();
  // Lists are appended one at a time, so that a count too high for the data fails at the first
  // list that is missing.
  for (uint32_t i = 0, count; i < listCount; ++i)
    if (!reader.Read(count) || !reader.ReadArray(_planesLists.emplace_back(), count)) return false;
  return reader.GetBytesLeft() == 0;
}
