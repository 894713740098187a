#include "clouds/OOCPointData.h"

#include <cstring>
#include <new>

namespace oocpc::visu {

namespace {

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

// Calls `convert` for each element of this kind, which the compiler unrolls.
void ForEach(const MetaData& element, const BlockData& block, uint32_t vertexSize, uint8_t* vertices,
             const std::vector<uint32_t>* chosen, auto convert) {
  const uint8_t* const first = static_cast<const uint8_t*>(block.points) + element.sourceOffset;
  uint8_t* to = vertices + element.destinationOffset;
  if (chosen) {
    for (const uint32_t point : *chosen) {
      convert(first + size_t{point} * block.stride, to);
      to += vertexSize;
    }
    return;
  }
  const uint8_t* from = first;
  for (uint32_t i = 0; i < block.count; ++i, from += block.stride, to += vertexSize) convert(from, to);
}

}  // namespace

std::shared_ptr<uint8_t[]> ConvertPoints(const BlockData& block, const std::vector<MetaData>& layout,
                                         uint32_t vertexSize, const QORMathPoint& origin,
                                         const std::vector<uint32_t>* chosen) {
  const size_t count = chosen ? chosen->size() : block.count;
  std::shared_ptr<uint8_t[]> vertices(new (std::nothrow) uint8_t[count * vertexSize]);
  if (!vertices) return nullptr;
  for (const MetaData& element : layout) {
    const auto run = [&](auto convert) {
      ForEach(element, block, vertexSize, vertices.get(), chosen, convert);
    };
    const uint32_t size = element.size;
    const Type type = element.type;
    if (element.layout == LayoutPosition && size == 3 * sizeof(float))
      run([&](const uint8_t* from, uint8_t* to) { ConvertPosition<float>(from, origin, to); });
    else if (element.layout == LayoutPosition)
      run([&](const uint8_t* from, uint8_t* to) { ConvertPosition<double>(from, origin, to); });
    else if (type != TypeNative && type != TypeFloat)
      run([type](const uint8_t* from, uint8_t* to) {
        const float value = ToFloat(from, type);
        std::memcpy(to, &value, sizeof value);
      });
    else if (size == sizeof(uint32_t))
      run([](const uint8_t* from, uint8_t* to) { std::memcpy(to, from, sizeof(uint32_t)); });
    else
      run([size](const uint8_t* from, uint8_t* to) { std::memcpy(to, from, size); });
  }
  return vertices;
}

}  // namespace oocpc::visu
