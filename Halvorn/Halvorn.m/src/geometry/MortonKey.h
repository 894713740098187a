#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <utility>

#include "Engine/VKLMath.h"

// A cell of an octree over the unit box, in one word that is stored as it is. From the lowest bit: the depth
// (4 bits), the place of the code's leading 1 (6 bits), the code. Below that 1 the code holds the bits of x,
// y and z in turn, so deeper cells compare greater, and the cells below a cell follow each other.
class QOR_EXPORT MortonKey {
 public:
  // Bits 0 to 2: the axes along which a step goes. Bits 3 to 5: those along which it goes upwards.
  using NeighbourMask = uint8_t;
  using Point = VKL::vTPoint3<float>;

  static constexpr unsigned MaxDepth = 15;
  // Across the faces, the edges and the corners.
  static constexpr std::array<NeighbourMask, 26> neighbourMasks = {
      1, 9, 2, 18, 4, 36, 3, 11, 19, 27, 5, 13, 37, 45, 6, 22, 38, 54, 7, 15, 23, 31, 39, 47, 55, 63};
  static const MortonKey InvalidKey;

  // The root.
  constexpr MortonKey() : MortonKey(1, 0) {}
  MortonKey(uint32_t x, uint32_t y, uint32_t z, uint64_t depth);
  // Of a point with coordinates from 0 to below 1.
  MortonKey(float x, float y, float z, uint64_t depth);
  constexpr MortonKey(uint64_t code, uint64_t depth) : MortonKey(code, depth, 3 * depth) {}
  constexpr MortonKey(uint64_t code, uint64_t depth, uint64_t msbIndex)
      : _value(code << CodeShift | (msbIndex & 63) << 4 | (depth & 15)) {}

  constexpr uint64_t GetValue() const { return _value; }
  constexpr uint64_t GetCode() const { return _value >> CodeShift; }
  constexpr uint64_t GetDepth() const { return _value & 15; }
  constexpr uint64_t GetMSBIndex() const { return _value >> 4 & 63; }
  // Children and corners have the number x + 2y + 4z.
  constexpr unsigned GetIndexWithinParent() const { return GetCode() & 7; }

  constexpr MortonKey GetParent() const { return {GetCode() >> 3, GetDepth() - 1}; }
  constexpr MortonKey GetChild(unsigned index) const { return {GetCode() << 3 | index, GetDepth() + 1}; }
  constexpr MortonKey GetChild(unsigned i, unsigned j, unsigned k) const {
    return GetChild(i + 2 * j + 4 * k);
  }
  // The first and the last cell so many levels below, or at that depth.
  std::pair<MortonKey, MortonKey> GetChildrenRange(uint64_t levels) const;
  std::pair<MortonKey, MortonKey> GetChildrenRangeAbsolute(uint64_t depth) const {
    return GetChildrenRange(depth - GetDepth());
  }

  Point GetCenterPosition() const { return GetPosition(0.5f, 0.5f, 0.5f); }
  Point GetCornerPosition(unsigned i, unsigned j, unsigned k) const { return GetPosition(i, j, k); }
  Point GetCornerPosition(unsigned index) const {
    return GetPosition(index & 1, index >> 1 & 1, index >> 2 & 1);
  }

  // Invalid keys stand for the cells outside the box.
  MortonKey GetNeighbour(NeighbourMask mask) const;
  std::array<MortonKey, 26> EnumerateNeighbours() const;

  friend constexpr bool operator==(MortonKey a, MortonKey b) { return a.GetCode() == b.GetCode(); }
  friend constexpr auto operator<=>(MortonKey a, MortonKey b) { return a.GetCode() <=> b.GetCode(); }

 private:
  static constexpr int CodeShift = 10;

  uint32_t GetCoordinate(int axis) const;
  Point GetPosition(float i, float j, float k) const;

  uint64_t _value;
};

inline constexpr MortonKey MortonKey::InvalidKey{0, 0};
