/*
 * Copies columns of floats into interleaved vertices and packs unit vectors on the way. The
 * constructor settles the layout and how many whole vertices fit; the two public writes differ in
 * how they number their source vertices and meet in the private one, which goes attribute by
 * attribute. The writer keeps a bare pointer, so the destination has to outlive it.
 */
#include "strategies/vStreamWriters.h"

#include <cmath>
#include <cstring>

#include "filters/QORVisClippingVolumeRecords.h"

using Stream = vIDrawInfoStream;

uint32_t PackUnitVector(const float* vector, UnitVectorSetup setup) {
  const std::array<float, 2> code = EncodeNormalOctahedral({vector[0], vector[1], vector[2]});
  if (setup == UnitVectorSetup::Octahedral8) {
    // Scales to the range from -127 to 127 and keeps the two's complement byte: 0.5 and -1 become
    // 0x40 and 0x81, together 0x8140.
    const auto byte = [](float x) {
      return static_cast<uint8_t>(std::lround(std::clamp(x, -1.f, 1.f) * 127));
    };
    return byte(code[0]) | uint32_t{byte(code[1])} << 8;
  }
  const uint32_t word = PackSnorm16x2(code);
  // Drops the lower four bits of each half for the 12-bit code: 0x7FFF8001 becomes 0x7FF800.
  return setup == UnitVectorSetup::Octahedral12 ? (word >> 4 & 0xFFF) | word >> 20 << 12 : word;
}

vVertexWriter::vVertexWriter(const VBDesc& layout, std::span<std::byte> destination,
                             UnitVectorSetup unitVectors)
    : _layout(layout), _destination(destination.data()), _unitVectors(unitVectors) {
  if (layout.attributes.empty()) return;
  const Stream::AttributeDesc& first = layout.attributes[0];
  // Attributes in several buffers, or reaching past their stride, are laid out anew in one. The
  // sum is taken in 64 bits so that a large offset can't wrap and seem to fit.
  const bool isLaidOut = std::ranges::all_of(layout.attributes, [&](const Stream::AttributeDesc& each) {
    return each.stream == first.stream && each.stride == first.stride &&
           uint64_t{each.offset} + each.GetSize() <= each.stride;
  });
  for (Stream::AttributeDesc& attribute : _layout.attributes) attribute.stream = 0;
  if (!isLaidOut) _layout.ComputeOffsetsAndStrides();
  // Rounds down to whole vertices: 100 bytes with a stride of 32 hold 3, and the last 4 bytes stay
  // untouched.
  if (GetStride() != 0) _capacity = destination.size() / GetStride();
}

void vVertexWriter::Write(size_t first, size_t count, const vVertexArrays& vertices, auto numberOf) const {
  // Has to come before the subtraction, which would wrap.
  if (first >= _capacity) return;
  count = std::min(count, _capacity - first);
  const size_t stride = GetStride();
  for (const Stream::AttributeDesc& attribute : _layout.attributes) {
    const vVertexColumn column =
        attribute.role < vVertexArrays::RoleCount ? vertices[attribute.role] : vVertexColumn();
    const size_t size = attribute.GetSize();
    // Coordinates that are no numbers keep a texture off the face, beside others that show it.
    const bool isPlace = attribute.role == Stream::eUV && attribute.type == Stream::eFloat;
    const auto forAll = [&](auto write) {
      std::byte* out = _destination + first * stride + attribute.offset;
      for (size_t i = 0; i < count; ++i, out += stride) {
        if (const size_t number = numberOf(i); number < column.count)
          write(out, column[number]);
        else if (isPlace)
          std::fill_n(reinterpret_cast<float*>(out), attribute.count, NAN);
        else
          std::memset(out, 0, size);
      }
    };
    if (attribute.type == Stream::eFloat && attribute.count == 3 && column.dimension >= 3) {
      forAll([](std::byte* out, const float* value) { std::memcpy(out, value, 3 * sizeof(float)); });
    } else if (attribute.type == Stream::eUInt && attribute.count == 1 && column.dimension == 3) {
      forAll([&](std::byte* out, const float* value) {
        const uint32_t word = PackUnitVector(value, _unitVectors);
        std::memcpy(out, &word, sizeof word);
      });
    } else {
      // Pads or cuts: two floats of a column in an attribute of three get a third of 0. Values for
      // other types aren't converted but zeroed.
      const size_t copied =
          attribute.type == Stream::eFloat ? std::min(size, column.dimension * sizeof(float)) : 0;
      forAll([&](std::byte* out, const float* value) {
        std::memcpy(out, value, copied);
        std::memset(out + copied, 0, size - copied);
      });
    }
  }
}

// In blocks, so that the destination stays in the cache from one column to the next.
void vVertexWriter::Write(size_t first, const vVertexArrays& vertices) const {
  constexpr size_t Block = 512;
  for (size_t start = 0; start < vertices.count; start += Block)
    Write(first + start, std::min(Block, vertices.count - start), vertices,
          [start](size_t i) { return start + i; });
}

void vVertexWriter::Write(size_t first, const vVertexArrays& vertices,
                          std::span<const uint32_t> numbers) const {
  Write(first, numbers.size(), vertices, [numbers](size_t i) { return numbers[i]; });
}
