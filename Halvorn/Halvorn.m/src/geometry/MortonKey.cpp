/*
 * Builds octree cell keys by interleaving the bits of three cell numbers, and takes them apart
 * again. Spread and Gather are inverses for numbers of up to 21 bits; positions and neighbours are
 * worked out on the separate cell numbers that GetCoordinate recovers.
 */
#include "geometry/MortonKey.h"

namespace {

// Each step moves the upper half of every group of bits away from the lower one.
constexpr uint64_t Masks[] = {0x1FFFFF,           0x1F00000000FFFF,   0x1F0000FF0000FF,
                              0x100F00F00F00F00F, 0x10C30C30C30C30C3, 0x1249249249249249};
constexpr int Steps = 5;

// Bit i goes to bit 3i.
uint64_t Spread(uint64_t bits) {
  bits &= Masks[0];
  // Shifts by 32, 16, 8, 4 and 2. The masks drop the copies that are not wanted: 5, bits 0 and 2,
  // becomes 0x41, bits 0 and 6.
  for (int i = 1; i <= Steps; ++i) bits = (bits | bits << (64 >> i)) & Masks[i];
  return bits;
}

uint32_t Gather(uint64_t bits) {
  bits &= Masks[Steps];
  for (int i = Steps; i >= 1; --i) bits = (bits | bits >> (64 >> i)) & Masks[i - 1];
  return static_cast<uint32_t>(bits);
}

uint32_t CellOf(float coordinate, uint64_t depth) {
  // Rounds down: 0.7 at depth 2 is 2.8, so cell 2 of 4. A coordinate of 1 would give 4, which is
  // outside.
  return static_cast<uint32_t>(double{coordinate} * (1u << depth));
}

}  // namespace

// Each cell number must be below 2^depth, or its bits run into the leading 1. Cell (1, 0, 1) at
// depth 1 has the code 8 + 1 + 4 = 13.
MortonKey::MortonKey(uint32_t x, uint32_t y, uint32_t z, uint64_t depth)
    : MortonKey(uint64_t{1} << 3 * depth | Spread(x) | Spread(y) << 1 | Spread(z) << 2, depth) {}

MortonKey::MortonKey(float x, float y, float z, uint64_t depth)
    : MortonKey(CellOf(x, depth), CellOf(y, depth), CellOf(z, depth), depth) {}

std::pair<MortonKey, MortonKey> MortonKey::GetChildrenRange(uint64_t levels) const {
  // Appends only zeros for the first cell and only ones for the last: two levels below the root,
  // 64 to 127.
  const uint64_t first = GetCode() << 3 * levels, count = uint64_t{1} << 3 * levels;
  return {{first, GetDepth() + levels}, {first + count - 1, GetDepth() + levels}};
}

uint32_t MortonKey::GetCoordinate(int axis) const {
  // The leading 1 is removed first, as it would otherwise come out as one more bit of x.
  return Gather((GetCode() ^ uint64_t{1} << GetMSBIndex()) >> axis);
}

MortonKey::Point MortonKey::GetPosition(float i, float j, float k) const {
  const float size = 1.f / (1u << GetDepth());
  return {(GetCoordinate(0) + i) * size, (GetCoordinate(1) + j) * size, (GetCoordinate(2) + k) * size};
}

MortonKey MortonKey::GetNeighbour(NeighbourMask mask) const {
  uint32_t cell[3];
  for (int axis = 0; axis < 3; ++axis) {
    cell[axis] = GetCoordinate(axis);
    if (mask >> axis & 1) cell[axis] += mask >> (3 + axis) & 1 ? 1 : -1;
    // Catches both sides: a step below 0 wraps round to a huge number, and one past the end gives
    // 2^depth.
    if (cell[axis] >> GetDepth()) return InvalidKey;
  }
  return {cell[0], cell[1], cell[2], GetDepth()};
}

std::array<MortonKey, 26> MortonKey::EnumerateNeighbours() const {
  std::array<MortonKey, 26> neighbours;
  for (size_t i = 0; i < neighbours.size(); ++i) neighbours[i] = GetNeighbour(neighbourMasks[i]);
  return neighbours;
}
