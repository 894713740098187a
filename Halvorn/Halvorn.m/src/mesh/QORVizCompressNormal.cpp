/*
 * Turns directions into short codes and back, in four families. The 36-bit code keeps two
 * components and a case number; the 16-bit code keeps signs, the swaps that sorted the components
 * and two table rows; the polar codes keep hemisphere, quadrant and two angles; the octahedral
 * codes keep a point in a square. Encoder and decoder of a family must agree on bit layout and
 * step counts, so a change to one needs its counterpart in the other. The tables of the 16-bit and
 * polar codes are built on first use and only read after that.
 */
#include "mesh/QORVizCompressNormal.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <type_traits>
#include <utility>

#include "Math/QORTolerance.h"

namespace {

template <class T>
struct Vector {
  T x, y, z;
};

// Without a length worth mentioning the vector stays.
template <class T>
bool Normalize(Vector<T>& v) {
  const T square = v.x * v.x + v.y * v.y + v.z * v.z;
  // Written as a negation so that a NaN square fails here too. The vector is then untouched, and
  // the caller decides what to do with it.
  if (!(square > QORGetDefaultTolerance().GetSquareEpsilon())) return false;
  const T length = std::sqrt(square);
  v = {v.x / length, v.y / length, v.z / length};
  return true;
}

}  // namespace

// 36 bits.

namespace {

constexpr float Short = 32767;

// The axes have the cases from 6 on, in the order of the others: x, -x, y, -y, z, -z.
constexpr unsigned char FirstAxis = 6, CaseCount = 12;

// The exact comparison works because Normalize divides a vector along an axis by its own length.
// (0, -2, 0) becomes (0, -1, 0) and gives 6 + 2 * 1 + 1 = 9; a vector off the axes gives -1.
int FindAxis(const Vector<float>& v) {
  const float components[] = {v.x, v.y, v.z};
  for (int axis = 0; axis < 3; ++axis) {
    if (std::abs(components[axis]) == 1 && components[(axis + 1) % 3] == 0 && components[(axis + 2) % 3] == 0)
      return FirstAxis + 2 * axis + (components[axis] < 0);
  }
  return -1;
}

// `unit` is 1 in the type of the output, `root` the component that follows from the two others.
template <class T, class Root>
void Decode36(T a, T b, unsigned char c, T unit, Root root, T& x, T& y, T& z) {
  if (c >= CaseCount) return;
  T* const components[] = {&x, &y, &z};
  const bool isAxis = c >= FirstAxis;
  // Case 9 gives 9 % 6 / 2 = 1, so y is the component left out, and as 9 is odd it is negative.
  // The two other values fill the remaining components in the order x, y, z.
  const int largest = c % FirstAxis / 2;
  const T value = isAxis ? unit : root(a, b);
  T others[] = {isAxis ? T{0} : a, isAxis ? T{0} : b};
  for (int i = 0, other = 0; i < 3; ++i)
    *components[i] = i == largest ? (c % 2 ? -value : value) : others[other++];
}

}  // namespace

void QORVizCompressNormal36(float x, float y, float z, short& a, short& b, unsigned char& c) {
  Vector<float> v{x, y, z};
  if (!Normalize(v)) v = {0, 0, 0};
  // For an axis a and b are not written, so a caller that passes them on has to set them first, as
  // Simulate36 does.
  if (const int axis = FindAxis(v); axis >= 0) {
    c = static_cast<unsigned char>(axis);
    return;
  }
  const float ax = std::abs(v.x), ay = std::abs(v.y), az = std::abs(v.z);
  const auto store = [&](int largest, float value, float first, float second) {
    // (0.6, 0, 0.8) has z as its largest component, so c is 2 * 2 + 0 = 4, a is 0.6 * 32767 cut to
    // 19660, and b is 0.
    c = static_cast<unsigned char>(2 * largest + !(value >= 0));
    a = static_cast<short>(first * Short);
    b = static_cast<short>(second * Short);
  };
  // The comparisons are strict, so a tie goes to the later component: (1, 1, 0) leaves out y, and
  // (1, 1, 1) leaves out z. In a normalized vector the one left out is at least about 0.577, which
  // keeps the decoder's root well away from 0.
  if (ax > ay && ax > az) return store(0, v.x, v.y, v.z);
  if (ay > az) return store(1, v.y, v.x, v.z);
  store(2, v.z, v.x, v.y);
}

void QORVizUnCompressNormal36(short a, short b, unsigned char c, short& x, short& y, short& z) {
  const auto root = [](short u, short v) {
    const double rest = 32767.0 * 32767.0 - (u * u + v * v);
    // Two stored numbers that are too long together would make the rest negative; the max then
    // gives a root of 0 instead of NaN.
    return static_cast<short>(std::sqrt(std::max(rest, 0.0)));
  };
  Decode36<short>(a, b, c, 32767, root, x, y, z);
}

void QORVizUnCompressNormal36(short a, short b, unsigned char c, float& x, float& y, float& z) {
  constexpr float k = 1 / Short;
  const auto root = [](float u, float v) {
    return static_cast<float>(std::sqrt(std::max(1 - double{u * u + v * v}, 0.0)));
  };
  Decode36<float>(a * k, b * k, c, 1, root, x, y, z);
}

void QORVizUnCompressNormal36(short a, short b, unsigned char c, double& x, double& y, double& z) {
  constexpr double k = 1 / 32767.0;
  const auto root = [](double u, double v) { return std::sqrt(std::max(1 - (u * u + v * v), 0.0)); };
  Decode36<double>(a * k, b * k, c, 1, root, x, y, z);
}

namespace {

template <class T>
void Simulate36(float x, float y, float z, T& outX, T& outY, T& outZ) {
  short a = 0, b = 0;
  unsigned char c;
  QORVizCompressNormal36(x, y, z, a, b, c);
  QORVizUnCompressNormal36(a, b, c, outX, outY, outZ);
}

}  // namespace

void QORVizSimulateNormalCompression36(float x, float y, float z, short& outX, short& outY, short& outZ) {
  Simulate36(x, y, z, outX, outY, outZ);
}
void QORVizSimulateNormalCompression36(float x, float y, float z, float& outX, float& outY, float& outZ) {
  Simulate36(x, y, z, outX, outY, outZ);
}

// 16 bits: signs, how the components were sorted, and two numbers of 5 bits.

namespace {

constexpr int Steps = 32;
constexpr float LargestSmallest = 0.57735026f;  // of a direction of length 1

// Row k stands for the share k / 31. If the smallest component is that share of 1 / sqrt(3),
// length is what remains for the two larger ones together. sine and cosine belong to the angle
// whose tangent is k / 31, as 961 is 31 squared.
struct OctantTables {
  float ratio[Steps], length[Steps], sine[Steps], cosine[Steps];

  OctantTables() {
    const auto sixDecimals = [](double value) { return static_cast<float>(std::round(value * 1e6) / 1e6); };
    for (int k = 0; k < Steps; ++k) {
      const double share = k / 31.0;
      ratio[k] = sixDecimals(std::atan(share));
      length[k] = sixDecimals(std::sqrt(1 - share * share / 3));
      sine[k] = sixDecimals(k / std::sqrt(961.0 + k * k));
      cosine[k] = sixDecimals(31 / std::sqrt(961.0 + k * k));
    }
  }
};

const OctantTables& GetOctantTables() {
  static const OctantTables tables;
  return tables;
}

// A binary search, which needs the table to rise with k. lower and upper close in until they are
// neighbours; then the nearer row wins, and a tie goes to the lower one.
int FindRatio(float ratio) {
  const float* const table = GetOctantTables().ratio;
  int lower = 0, upper = Steps - 1;
  while (upper - lower > 1) {
    const int middle = lower + (upper - lower) / 2;
    (ratio <= table[middle] ? upper : lower) = middle;
  }
  return std::abs(table[upper] - ratio) < std::abs(table[lower] - ratio) ? upper : lower;
}

}  // namespace

// The three swaps sort the absolute values to p >= q >= k, and bits 12, 10 and 11 note which of
// them took place. (0, 0, -1) sets bit 13 for its sign and bit 12 for the first swap; both table
// rows are 0, so the code is 0x3000.
unsigned short QORVizCompressNormal(float x, float y, float z) {
  int code = (x < 0) << 15 | (y < 0) << 14 | (z < 0) << 13;
  float p = std::abs(x), q = std::abs(z), k = std::abs(y);
  if (q > p) {
    std::swap(p, q);
    code |= 1 << 12;
  }
  if (k > p) {
    std::swap(k, p);
    code |= 1 << 10;
  }
  if (k > q) {
    std::swap(k, q);
    code |= 1 << 11;
  }
  // The clamp keeps the row within 5 bits when k is a little above its limit; a larger one would
  // spill into the swap bits.
  const int smallest = std::clamp(static_cast<int>(k / LargestSmallest * 31), 0, Steps - 1);
  // Without a length q / p would be 0 / 0, so such a vector gets the last row.
  return static_cast<unsigned short>(code | smallest << 5 | (p <= 1e-10f ? Steps - 1 : FindRatio(q / p)));
}

void QORVizUnCompressNormal(unsigned short code, float& x, float& y, float& z) {
  const OctantTables& tables = GetOctantTables();
  const int i = code >> 5 & 31, j = code & 31;
  x = tables.length[i] * tables.cosine[j];
  y = static_cast<float>(i) * 0.018042196f;
  z = tables.length[i] * tables.sine[j];
  // The swaps are undone in the reverse of the order in which they were made, and the signs come
  // last because they belong to the original axes. 0x3000 starts as (1, 0, 0); bit 12 makes it (0,
  // 0, 1) and bit 13 (0, 0, -1).
  if (code & 1 << 11) std::swap(y, z);
  if (code & 1 << 10) std::swap(x, y);
  if (code & 1 << 12) std::swap(z, x);
  if (code & 1 << 15) x = -x;
  if (code & 1 << 14) y = -y;
  if (code & 1 << 13) z = -z;
}

// Polar codes.

namespace {

constexpr double HalfPi = M_PI / 2;

// To the nearest; halves go down.
int Round(double v) {
  // The cast cuts toward 0, so this finds the nearest number only from 0 up: -2.7 would give -2.
  const int whole = static_cast<int>(v);
  return whole + (v - whole > 0.5);
}

// The azimuth of a direction, and where its projection lies on the unit circle; zeros on the z axis.
struct Azimuth {
  double x = 0, y = 0, angle = 0;

  Azimuth(const Vector<double>& v) {
    const double length = std::sqrt(v.x * v.x + v.y * v.y);
    // With x and y both 0 no branch of the encoders' quadrant chains applies, so a pole gets the
    // azimuth code 0.
    if (!(length > 0)) return;
    x = v.x / length;
    y = v.y / length;
    angle = std::atan2(y, x);
  }
};

// The polar angle within its hemisphere, as a part of the right angle.
double GetHeight(const Vector<double>& v, bool isSouth) {
  // In the north 0 is the pole and 1 the equator; in the south 0 is the equator and 1 the pole.
  // The inner clamp catches a z that rounding has pushed past 1, for which acos would give NaN.
  const double angle = std::acos(std::clamp(v.z, -1.0, 1.0));
  return std::clamp((isSouth ? angle - HalfPi : angle) / HalfPi, 0.0, 1.0);
}

// The cosines cover a right angle with both ends included, so the sine of step k can be read at
// the mirrored step, last - k. The azimuth tables stop one step short of 90 degrees, as that angle
// is step 0 of the next quadrant.
struct PolarTables {
  static constexpr int Fine = 65536, Coarse = 32768, Azimuths = 16384;
  double fine[Fine], coarse[Coarse], azimuthCosine[Azimuths], azimuthSine[Azimuths];

  PolarTables() {
    for (int k = 0; k < Fine; ++k) fine[k] = std::cos(HalfPi * k / (Fine - 1));
    for (int k = 0; k < Coarse; ++k) coarse[k] = std::cos(HalfPi * k / (Coarse - 1));
    // The cosine of the rounded HalfPi is about 6e-17. An exact 0 here keeps that remainder out of
    // the poles and the equator.
    fine[Fine - 1] = coarse[Coarse - 1] = 0;
    for (int k = 0; k < Azimuths; ++k) {
      azimuthCosine[k] = std::cos(k * M_PI / Coarse);
      azimuthSine[k] = std::sin(k * M_PI / Coarse);
    }
  }
};

const PolarTables& GetPolarTables() {
  // These are 131072 doubles, or 1 MiB, on the heap. They are not freed, so they stay usable until
  // the process ends.
  static const PolarTables* const tables = new PolarTables;
  return *tables;
}

// A point of the first quadrant turned into another one.
Vector<double> Turn(unsigned quadrant, double cosine, double sine, double radius, double z) {
  constexpr int signs[][2] = {{1, 1}, {-1, 1}, {-1, -1}, {1, -1}};
  // Each quadrant adds 90 degrees, which makes sine and cosine change places in the odd ones:
  // quadrant 1 turns (c, s) into (-s, c). The quadrant must be 0 to 3, which the two-bit fields of
  // the codes ensure.
  if (quadrant % 2) std::swap(cosine, sine);
  return {signs[quadrant][0] * cosine * radius, signs[quadrant][1] * sine * radius, z};
}

template <class T>
void Store(const Vector<double>& v, T* out) {
  out[0] = static_cast<T>(v.x), out[1] = static_cast<T>(v.y), out[2] = static_cast<T>(v.z);
}

float GetSquare(const float* v) {
  return v[0] * v[0] + v[1] * v[1] + v[2] * v[2];
}

template <class T>
void Decode32(unsigned count, const unsigned short* words, T* out) {
  const PolarTables& tables = GetPolarTables();
  for (; count > 0; --count, words += 2, out += 3) {
    const bool isSouth = words[0] >> 15;
    const int k = words[0] & 0x7FFF, rest = PolarTables::Coarse - 1 - k, p = words[1] & 0x3FFF;
    // In the north k counts from the pole, so z is its cosine and the radius its sine; in the
    // south it counts from the equator, and the two change places. The word 65535 has k = 32767
    // and rest = 0, so z is -1 and the radius 0.
    const double z = isSouth ? -tables.coarse[rest] : tables.coarse[k];
    const double radius = isSouth ? tables.coarse[k] : tables.coarse[rest];
    Store(Turn(words[1] >> 14, tables.azimuthCosine[p], tables.azimuthSine[p], radius, z), out);
    if constexpr (std::is_same_v<T, float>) {
      const float square = GetSquare(out);
      // Floats just below 1 are about 6e-8 apart, and those above it further, so this divides
      // whenever the square is not exactly 1.
      if (std::abs(square - 1) > 1e-8f) {
        const float length = std::sqrt(square);
        for (int i = 0; i < 3; ++i) out[i] /= length;
      }
    }
  }
}

Vector<double> Decode35(unsigned char flags, unsigned short t, unsigned short p) {
  const double* const table = GetPolarTables().fine;
  constexpr int Last = PolarTables::Fine - 1;
  const bool isSouth = flags & 1;
  // t plays the part that k has in Decode32, but the hemisphere comes from bit 0 of the flags and
  // the quadrant from bits 1 and 2.
  return Turn(flags >> 1 & 3, table[p], table[Last - p], isSouth ? table[t] : table[Last - t],
              isSouth ? -table[Last - t] : table[t]);
}

}  // namespace

void InitPolarDecodeTables() {
  GetPolarTables();
}

void EncodePolarVector32(const double* direction, unsigned short* words) {
  Vector<double> v{direction[0], direction[1], direction[2]};
  Normalize(v);
  // The equator counts as south, where its height is 0, so (1, 0, 0) gives the words 32768 and 0.
  const bool isSouth = v.z <= 0;
  words[0] = static_cast<unsigned short>(Round(GetHeight(v, isSouth) * 32767) + (isSouth ? 32768 : 0));

  // Just below an axis the nearest azimuth is the axis itself, which belongs to the next quadrant.
  const double near = std::sin(M_PI / 65536);
  const Azimuth a(v);
  const auto encode = [](int quadrant, double angle) {
    // The quadrant fills the top two bits and the angle the 14 below. 135 degrees gives 16384 +
    // 8192 = 24576. An angle that rounds up to 16384 carries into the quadrant, which is right, as
    // it is step 0 of the next one.
    return quadrant * 16384 + Round(angle * 32768 / M_PI);
  };
  int word = 0;
  if (a.x > 0 && a.y >= 0) {
    word = encode(0, a.angle);
  } else if (a.x > 0 && a.y >= -near) {
    word = 0;
  } else if (a.x < 0 && a.y > 0 && a.y <= near) {
    word = 2 * 16384;
  } else if (a.x <= 0 && a.y > 0) {
    word = encode(1, a.angle - HalfPi);
  } else if (a.x < 0 && a.x >= -near && a.y < 0) {
    word = 3 * 16384;
  } else if (a.x < 0 && a.y <= 0) {
    // On the negative x axis atan2 answers pi or -pi, depending on the sign of the zero, so the
    // angle is set and not computed.
    word = encode(2, a.y == 0 ? 0 : a.angle + M_PI);
  } else if (a.x >= 0 && a.y < 0) {
    word = encode(3, a.angle + HalfPi);
  }
  words[1] = static_cast<unsigned short>(word);
}

void DecodePolarVectors32(unsigned count, const unsigned short* words, float* directions) {
  Decode32(count, words, directions);
}
void DecodePolarVectors32(unsigned count, const unsigned short* words, double* directions) {
  Decode32(count, words, directions);
}

void EncodePolarVector35(const float* direction, unsigned char* flags, unsigned short* words) {
  Vector<double> v{direction[0], direction[1], direction[2]};
  Normalize(v);
  const bool isSouth = v.z <= 0;
  words[0] = static_cast<unsigned short>(Round(GetHeight(v, isSouth) * 65535));

  const Azimuth a(v);
  int quadrant = 0;
  double angle = 0;
  if (a.x > 0 && a.y >= 0) {
    angle = a.angle;
  } else if (a.x <= 0 && a.y > 0) {
    quadrant = 1;
    angle = a.angle - HalfPi;
  } else if (a.x < 0 && a.y <= 0) {
    quadrant = 2;
    angle = a.y == 0 ? 0 : a.angle + M_PI;
  } else if (a.x >= 0 && a.y < 0) {
    quadrant = 3;
    angle = a.angle + HalfPi;
  }
  *flags = static_cast<unsigned char>(quadrant << 1 | isSouth);
  // Step 65535 is the full 90 degrees here, so a direction just short of an axis can get that axis
  // within its own quadrant and needs no branch of its own as in the 32-bit code.
  words[1] = static_cast<unsigned short>(Round(std::clamp(angle / HalfPi, 0.0, 1.0) * 65535));
}

void EncodePolarVector35(unsigned count, const float* directions, unsigned char* flags,
                         unsigned short* words) {
  // The offsets are computed as size_t because 3 * i would wrap in 32 bits from about 1.4 billion
  // directions on.
  for (unsigned i = 0; i < count; ++i)
    EncodePolarVector35(directions + size_t{3} * i, flags + i, words + size_t{2} * i);
}

void DecodePolarVectors35(unsigned char flags, unsigned short t, unsigned short p, float* direction,
                          int normalize) {
  Store(Decode35(flags, t, p), direction);
  if (!normalize) return;
  // By the square: it is that close to 1.
  const float square = GetSquare(direction);
  for (int i = 0; i < 3; ++i) direction[i] /= square;
}

void DecodePolarVectors35(unsigned char flags, unsigned short t, unsigned short p, double* direction) {
  Store(Decode35(flags, t, p), direction);
}

void DecodePolarVectors35(unsigned count, const unsigned char* flags, const unsigned short* words,
                          float* directions, int normalize) {
  for (; count > 0; --count, ++flags, words += 2, directions += 3)
    DecodePolarVectors35(*flags, words[0], words[1], directions, normalize);
}

void DecodePolarVectors35(unsigned count, const unsigned char* flags, const unsigned short* words,
                          double* directions) {
  for (; count > 0; --count, ++flags, words += 2, directions += 3)
    DecodePolarVectors35(*flags, words[0], words[1], directions);
}

// Octahedral codes: the direction lies on an octahedron, whose lower half is folded over the upper one.

namespace {

float Sign(float v) {
  // 0 counts as positive; with a sign of 0 the fold would wipe out the coordinate.
  return v >= 0 ? 1.f : -1.f;
}

// A fold exchanges the diamond |x| + |y| <= 1 with the corners outside it, and a second fold gives
// the point back, so encoder and decoder share it. (0, 0, -1) lands on (0, 0), folds to (1, 1),
// and folds back to (0, 0).
struct Square {
  float x, y;

  // From -1 to 1 both ways.
  Square Fold() const { return {(1 - std::abs(y)) * Sign(x), (1 - std::abs(x)) * Sign(y)}; }
};

// Both coordinates from 0 to `max`.
std::array<int, 2> EncodeOctahedral(const float* v, float max) {
  const float sum = std::abs(v[0]) + std::abs(v[1]) + std::abs(v[2]);
  if (!(sum > 0)) return {};
  Square p{v[0] / sum, v[1] / sum};
  if (v[2] < 0) p = p.Fold();
  // With a max of 255 the value 0 becomes 127.5 and rounds to 128, which decodes as about 0.004;
  // no code stands for exactly 0.
  const auto code = [max](float value) { return static_cast<int>(std::round((value * 0.5f + 0.5f) * max)); };
  return {code(p.x), code(p.y)};
}

void DecodeOctahedral(int x, int y, float max, float* out) {
  Square p{static_cast<float>(x) / max * 2 - 1, static_cast<float>(y) / max * 2 - 1};
  const float z = 1 - std::abs(p.x) - std::abs(p.y);
  // After the fold |x| + |y| + |z| is 1 again for codes within the range, so the length below
  // cannot be 0. At z = 0 the fold changes nothing.
  if (z <= 0) p = p.Fold();
  const float length = std::sqrt(p.x * p.x + p.y * p.y + z * z);
  out[0] = p.x / length, out[1] = p.y / length, out[2] = z / length;
}

unsigned char* NewCodes(const float* directions, int count, size_t size) {
  // A failed malloc also gives null, which is why the loops of the encoders test the array before
  // they write.
  return directions && count > 0 ? static_cast<unsigned char*>(std::malloc(size * static_cast<size_t>(count)))
                                 : nullptr;
}

}  // namespace

unsigned char* EncodeOctahedralNormals16(const float* directions, int count) {
  unsigned char* const codes = NewCodes(directions, count, 2);
  for (int i = 0; codes && i < count; ++i) {
    const auto [x, y] = EncodeOctahedral(directions + size_t{3} * i, 255);
    codes[2 * i] = static_cast<unsigned char>(x);
    codes[2 * i + 1] = static_cast<unsigned char>(y);
  }
  return codes;
}

unsigned char* EncodeOctahedralNormals24(const float* directions, int count) {
  unsigned char* const codes = NewCodes(directions, count, 3);
  unsigned char* code = codes;
  for (int i = 0; codes && i < count; ++i) {
    // Two numbers of 12 bits share three bytes: 0xABC and 0x123 become AB, C1 and 23.
    const auto [x, y] = EncodeOctahedral(directions + size_t{3} * i, 4095);
    *code++ = static_cast<unsigned char>(x >> 4);
    *code++ = static_cast<unsigned char>((x & 15) << 4 | y >> 8);
    *code++ = static_cast<unsigned char>(y);
  }
  return codes;
}

void DecodeOctahedralNormals16(const unsigned char* codes, int count, float* directions) {
  if (!codes || !directions) return;
  for (; count > 0; --count, codes += 2, directions += 3)
    DecodeOctahedral(codes[0], codes[1], 255, directions);
}

void DecodeOctahedralNormals24(const unsigned char* codes, int count, float* directions) {
  if (!codes || !directions) return;
  for (; count > 0; --count, codes += 3, directions += 3)
    DecodeOctahedral(codes[0] << 4 | codes[1] >> 4, (codes[1] & 15) << 8 | codes[2], 4095, directions);
}
