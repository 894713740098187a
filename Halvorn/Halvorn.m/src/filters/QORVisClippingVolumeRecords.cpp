/*
 * Packs unit normals into 32 bits for the shader records, by folding the sphere onto a square and
 * storing its two coordinates as 16-bit integers.
 */
#include "filters/QORVisClippingVolumeRecords.h"

namespace {

uint32_t PackNormal(const VKL::vTVec3<float>& normal) {
  return PackSnorm16x2(EncodeNormalOctahedral(normal));
}

}  // namespace

std::array<float, 2> EncodeNormalOctahedral(const VKL::vTVec3<float>& normal) {
  // Projects onto the octahedron |x| + |y| + |z| = 1, so the normal must not be zero.
  const auto [x, y, z] = normal * (1 / (std::abs(normal.x) + std::abs(normal.y) + std::abs(normal.z)));
  if (z >= 0) return {x, y};
  // The lower half folds outwards over the diagonals: (0, 0, -1) becomes (1, 1).
  return {std::copysign(1 - std::abs(y), x), std::copysign(1 - std::abs(x), y)};
}

uint32_t PackSnorm16x2(const std::array<float, 2>& values) {
  const auto pack = [](float value) -> uint32_t {
    // The 16-bit cast keeps the sign bits of a negative value out of the other half: -0.5 gives
    // -16384, or 0xC000.
    return static_cast<uint16_t>(std::lround(std::fmax(-1.f, std::fmin(value, 1.f)) * INT16_MAX));
  };
  return pack(values[0]) | pack(values[1]) << 16;
}

QORVisTriangleData::QORVisTriangleData(const Vector& face, const Vector& edge01, const Vector& edge12,
                                       const Vector& edge02, uint32_t i0, uint32_t i1, uint32_t i2,
                                       float inverseGram)
    : indices{i0, i1, i2},
      inverseGram(inverseGram),
      faceNormal(PackNormal(face)),
      edgeNormal01(PackNormal(edge01)),
      edgeNormal12(PackNormal(edge12)),
      edgeNormal02(PackNormal(edge02)) {}
