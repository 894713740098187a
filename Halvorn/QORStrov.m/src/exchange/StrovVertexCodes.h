#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

// The two ways in which documents compress vertices.
namespace strov {

// One coordinate of positions in 16 bits: steps of a 65,535th of the box, counted from the last one below it.
class Quantizer {
 public:
  Quantizer(float min, float max)
      : _min(min), _step(static_cast<double>(max - min) / Steps), _base(std::floor(min / _step)) {}

  uint16_t Encode(double value) const {
    const double quantum = std::floor(value / _step + 0.5) - _base;
    return _step > 0 && quantum > 0 ? static_cast<uint16_t>(std::min(quantum, Steps)) : 0;
  }
  float Decode(uint16_t quantum) const {
    return _step > 0 ? static_cast<float>((_base + quantum) * _step) : _min;
  }

 private:
  static constexpr double Steps = 65535;

  float _min;
  double _step, _base;
};

// A normal in 24 bits: its place on an octahedron whose lower half is folded outwards.
using Oct24 = std::array<uint8_t, 3>;

inline void FoldOctahedron(double& u, double& v) {
  const double formerU = u;
  u = (1 - std::abs(v)) * (u >= 0 ? 1 : -1);
  v = (1 - std::abs(formerU)) * (v >= 0 ? 1 : -1);
}

inline Oct24 EncodeOct24Normal(const std::array<float, 3>& normal) {
  const double length = std::abs(normal[0]) + std::abs(normal[1]) + std::abs(normal[2]);
  if (!(length > 0) || std::isinf(length)) return {};
  double u = normal[0] / length, v = normal[1] / length;
  if (normal[2] < 0) FoldOctahedron(u, v);
  const auto twelveBits = [](double t) { return static_cast<uint32_t>((0.5 * t + 0.5) * 4095 + 0.5); };
  const uint32_t code = twelveBits(u) << 12 | twelveBits(v);
  return {static_cast<uint8_t>(code >> 16), static_cast<uint8_t>(code >> 8), static_cast<uint8_t>(code)};
}

inline std::array<float, 3> DecodeOct24Normal(const Oct24& bytes) {
  const uint32_t code = bytes[0] << 16 | bytes[1] << 8 | bytes[2];
  double x = 2 * ((code >> 12) / 4095.0) - 1, y = 2 * ((code & 4095) / 4095.0) - 1;
  const double z = 1 - std::abs(x) - std::abs(y);
  if (z <= 0) FoldOctahedron(x, y);
  const double length = std::sqrt(x * x + y * y + z * z);
  return {static_cast<float>(x / length), static_cast<float>(y / length), static_cast<float>(z / length)};
}

}  // namespace strov
