/*
 * Multiplies triples of floats by a matrix in place. Both entry points share one loop and differ
 * in the VKL type they load into and in the final normalizing.
 */
#include "batching/BatchTransforms.h"

namespace {

template <class Triple>
void Transform(float* x, float* y, float* z, size_t stride, size_t count, auto&& map) {
  for (size_t i = 0; i < count; ++i) {
    const auto at = [&](float* first) -> float& {
      // The stride counts bytes: with 12, triple 2 starts 24 bytes in.
      return *reinterpret_cast<float*>(reinterpret_cast<char*>(first) + i * stride);
    };
    // All three are read before one is written, as each result needs the old ones.
    const Triple mapped = map(Triple(at(x), at(y), at(z)));
    at(x) = static_cast<float>(mapped.x);
    at(y) = static_cast<float>(mapped.y);
    at(z) = static_cast<float>(mapped.z);
  }
}

}  // namespace

void TransformPoints(const VKL::vTMatrix44<double>& matrix, float* x, float* y, float* z, unsigned stride,
                     unsigned count) {
  Transform<VKL::vTPoint3<double>>(x, y, z, stride, count, [&](const auto& point) { return point * matrix; });
}

void TransformDirections(const VKL::vTMatrix44<double>& matrix, float* x, float* y, float* z, unsigned stride,
                         unsigned count) {
  Transform<VKL::vTVec3<double>>(x, y, z, stride, count,
                                 [&](const auto& direction) { return (direction * matrix).Normalize(); });
}
