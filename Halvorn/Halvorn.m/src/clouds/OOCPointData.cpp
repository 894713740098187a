/*
 * Turns the records of points that an engine holds into packed vertices for drawing. ConvertPoints
 * allocates the vertices and walks through the points in batches; for each batch, Convert picks
 * one conversion per element of the layout, and Batch::ForEach applies it to the points. Source
 * records are only read.
 */
#include "clouds/OOCPointData.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace oocpc::visu {

namespace {

// Copied as bytes, since an element may start at an offset that doesn't suit the alignment of T.
template <class T>
T Read(const uint8_t* from) {
  T value;
  std::memcpy(&value, from, sizeof value);
  return value;
}

template <class Number>
void ConvertPosition(const uint8_t* from, const QORMathPoint& origin, uint8_t* to) {
  Number point[3];
  std::memcpy(point, from, sizeof point);
  // With doubles, subtracting before the narrowing keeps digits that a float far from zero would
  // lose: 5,000,000.25 less an origin of 5,000,000 gives 0.25, while 5,000,000.25 itself would
  // become 5,000,000.
  const float moved[] = {static_cast<float>(point[0] - origin.x), static_cast<float>(point[1] - origin.y),
                         static_cast<float>(point[2] - origin.z)};
  std::memcpy(to, moved, sizeof moved);
}

float ToFloat(const uint8_t* from, Type type) {
  switch (type) {
    case TypeInt8:
      return Read<int8_t>(from);
    case TypeInt16:
      return Read<int16_t>(from);
    case TypeInt32:
    case TypeInt32Alternative:
      return static_cast<float>(Read<int32_t>(from));
    case TypeDouble:
      return static_cast<float>(Read<double>(from));
    default:
      return 0;
  }
}

// Some points of a block, from `first` to `end`: few enough for the cache, so that one element can be taken
// after the other.
struct Batch {
  void ForEach(const MetaData& element, auto convert) const {
    const uint8_t* const points = static_cast<const uint8_t*>(block.points) + element.sourceOffset;
    uint8_t* to = vertices + first * vertexSize + element.destinationOffset;
    // An index in `chosen` names a record of the block, while i is the place among the vertices,
    // so chosen points come out without gaps: with {4, 9}, record 9 becomes vertex 1.
    if (chosen) {
      for (size_t i = first; i < end; ++i, to += vertexSize)
        convert(points + size_t{(*chosen)[i]} * block.stride, to);
      return;
    }
    const uint8_t* from = points + first * block.stride;
    for (size_t i = first; i < end; ++i, from += block.stride, to += vertexSize) convert(from, to);
  }

  const BlockData& block;
  const std::vector<uint32_t>* const chosen;
  uint8_t* const vertices;
  const size_t vertexSize, first, end;
};

// A position is told by its size, not its type: 12 bytes are three floats, anything else three
// doubles, and both become three floats. Other elements whose type is neither native nor float
// become one float; the rest are copied as they are.
void Convert(const Batch& batch, const MetaData& element, const QORMathPoint& origin) {
  const uint32_t size = element.size;
  const Type type = element.type;
  if (element.layout == LayoutPosition && size == 3 * sizeof(float))
    batch.ForEach(element,
                  [&](const uint8_t* from, uint8_t* to) { ConvertPosition<float>(from, origin, to); });
  else if (element.layout == LayoutPosition)
    batch.ForEach(element,
                  [&](const uint8_t* from, uint8_t* to) { ConvertPosition<double>(from, origin, to); });
  else if (type != TypeNative && type != TypeFloat)
    batch.ForEach(element, [type](const uint8_t* from, uint8_t* to) {
      const float value = ToFloat(from, type);
      std::memcpy(to, &value, sizeof value);
    });
  else if (size == sizeof(uint32_t))
    batch.ForEach(element, [](const uint8_t* from, uint8_t* to) { std::memcpy(to, from, sizeof(uint32_t)); });
  else
    batch.ForEach(element, [size](const uint8_t* from, uint8_t* to) { std::memcpy(to, from, size); });
}

}  // namespace

std::shared_ptr<uint8_t[]> ConvertPoints(const BlockData& block, const std::vector<MetaData>& layout,
                                         uint32_t vertexSize, const QORMathPoint& origin,
                                         const std::vector<uint32_t>* chosen) {
  const size_t count = chosen ? chosen->size() : block.count;
  std::shared_ptr<uint8_t[]> vertices(new (std::nothrow) uint8_t[count * vertexSize]);
  if (!vertices) return nullptr;
  constexpr size_t BatchSize = 256;
  // 600 points give batches from 0 to 256, 256 to 512 and 512 to 600. Without points the loop
  // doesn't run, and the result is a pointer to no bytes, not null.
  for (size_t first = 0; first < count; first += BatchSize) {
    const Batch batch{block, chosen, vertices.get(), vertexSize, first, std::min(first + BatchSize, count)};
    for (const MetaData& element : layout) Convert(batch, element, origin);
  }
  return vertices;
}

}  // namespace oocpc::visu
