/*
 * Converts an exact shape to its stored bytes and back. One table, Kinds, gives for each type the
 * codes in the headers and the fields that the versions keep; ValuesOf turns those fields into a
 * list of pointers, which Write and ReadValues both walk, so the order of values can't differ
 * between them. A reader calls ReadHeader first, as ReadValues relies on the type and version
 * found there, and passes the same bytes to both, header included.
 */
#include "sections/QORVisDecoration.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <vector>

#include "sections/QORSGDecorationOptions.h"

namespace {

using enum QORSGDecorationOptions::Version;

enum Field : unsigned {
  Point = 1,
  Axis = 2,
  // x and y of the unit axis; the sign of z is that of the size.
  PackedAxis = 4,
  Size = 8,
  MinorRadius = 16
};

struct Kind {
  uint32_t code;  // in a binary header
  char digit;     // in a text header
  // Sets of Field bits: what the versions with doubles store, and what Floats stores.
  unsigned doubles, floats;
  bool areFloatsWhole;
};

// By QORVisMeasurableType.
constexpr Kind Kinds[] = {
    {1, '1', 0, 0, true},
    {2, '2', Point | Axis, 0, false},
    {3, '3', Point | Axis | Size, Point | PackedAxis | Size, false},
    {4, '4', Point | Axis | Size, Point | PackedAxis | Size, false},
    {5, '5', Point | Size, Point | Size, true},
    {7, '6', Point | Axis, 0, false},
    {8, '7', Point | Axis | Size, Point | Size, false},
    {9, '8', Point | Axis | Size | MinorRadius, Point | PackedAxis | Size | MinorRadius, true}};

constexpr size_t ShortHeader = 2, LongHeader = 8;

bool Exists(int version) {
  return version >= BinaryHeader && version <= KindOnly;
}

size_t HeaderSize(int version) {
  return version <= PaddedHeader ? LongHeader : ShortHeader;
}

unsigned FieldsOf(QORVisMeasurableType type, int version) {
  // Kinds is indexed by type, so its rows must keep the order of QORVisMeasurableType.
  return version == KindOnly ? 0 : version == Floats ? Kinds[type].floats : Kinds[type].doubles;
}

// In the order of the bytes.
std::vector<double*> ValuesOf(QORVisDecoration& shape, unsigned fields) {
  std::vector<double*> values;
  for (int c = 0; c < (fields & Point ? 3 : 0); ++c) values.push_back(&shape.point[c]);
  for (int c = 0; c < (fields & Axis ? 3 : fields & PackedAxis ? 2 : 0); ++c)
    values.push_back(&shape.axis[c]);
  if (fields & Size) values.push_back(&shape.size);
  if (fields & MinorRadius) values.push_back(&shape.minorRadius);
  return values;
}

double UnpackZ(double x, double y) {
  // Rounded x and y may give a sum of squares just above 1, whose root would be NaN without the
  // max.
  return std::sqrt(std::max(0.0, 1 - x * x - y * y));
}

// Where z is near 0, the last bit of x or y moves it by 0.0003: a neighbouring float may serve much better.
void RoundForPacking(QORMathVector& axis) {
  constexpr double GoodEnough = 1e-5;
  const auto x = static_cast<float>(axis.x), y = static_cast<float>(axis.y);
  const auto error = [&](double a, double b) { return std::abs(UnpackZ(a, b) - std::abs(axis.z)); };
  axis.x = x, axis.y = y;
  // Tries the nine pairs of nearest floats; aiming at -2 and 2 makes nextafter move even from -1
  // and 1.
  for (const float a : {x, std::nextafter(x, -2.f), std::nextafter(x, 2.f)})
    for (const float b : {y, std::nextafter(y, -2.f), std::nextafter(y, 2.f)})
      if (error(a, b) + GoodEnough < error(axis.x, axis.y)) axis.x = a, axis.y = b;
}

template <class T>
void Put(std::string& bytes, T value) {
  auto raw = std::bit_cast<std::array<char, sizeof(T)>>(value);
  if (std::endian::native == std::endian::little) std::ranges::reverse(raw);
  bytes.append(raw.data(), raw.size());
}

template <class T>
T Take(std::string_view& bytes) {
  std::array<char, sizeof(T)> raw{};
  // copy stops at the end of the bytes, so a short input leaves zeros in raw and removes no more
  // than there is.
  bytes.remove_prefix(bytes.copy(raw.data(), raw.size()));
  if (std::endian::native == std::endian::little) std::ranges::reverse(raw);
  return std::bit_cast<T>(raw);
}

}  // namespace

std::string QORVisDecoration::Write(int asVersion) const {
  if (!Exists(asVersion)) return {};
  std::string bytes;
  if (asVersion == BinaryHeader) {
    Put<uint32_t>(bytes, asVersion);
    Put(bytes, Kinds[type].code);
  } else {
    bytes = {static_cast<char>('0' + asVersion), Kinds[type].digit};
    bytes.resize(HeaderSize(asVersion));
  }
  const unsigned fields = FieldsOf(type, asVersion);
  QORVisDecoration stored = *this;
  if (fields & PackedAxis) {
    stored.axis.Normalize();
    RoundForPacking(stored.axis);
    // Size carries the sign of z, so it mustn't be negative itself; a size of 0 becomes -0.0.
    if (stored.axis.z < 0) stored.size = -size;
  }
  for (const double* value : ValuesOf(stored, fields))
    asVersion == Floats ? Put(bytes, static_cast<float>(*value)) : Put(bytes, *value);
  return bytes;
}

bool QORVisDecoration::ReadHeader(std::string_view bytes) {
  if (bytes.size() < ShortHeader) return false;
  const Kind* kind = std::end(Kinds);
  // A text header starts with '2' to '5'; "43" gives version 4 and row 2 of Kinds, counted from 0.
  // The integer of a binary header starts with its high byte, which is 0 for version 1.
  if (bytes[0] >= '0' + PaddedHeader && bytes[0] <= '0' + KindOnly) {
    version = bytes[0] - '0';
    kind = std::ranges::find(Kinds, bytes[1], &Kind::digit);
  } else if (bytes.size() >= LongHeader) {
    version = Take<int32_t>(bytes);
    kind = std::ranges::find(Kinds, Take<uint32_t>(bytes), &Kind::code);
  }
  if (kind == std::end(Kinds)) return false;
  type = static_cast<QORVisMeasurableType>(kind - Kinds);
  return true;
}

bool QORVisDecoration::ReadValues(std::string_view bytes) {
  if (!Exists(version)) return false;
  const unsigned fields = FieldsOf(type, version);
  const std::vector<double*> values = ValuesOf(*this, fields);
  // Example: Point, PackedAxis and Size are 6 floats, so version 3 needs 2 + 24 = 26 bytes.
  // Further bytes are ignored.
  if (bytes.size() <
      HeaderSize(version) + values.size() * (version == Floats ? sizeof(float) : sizeof(double)))
    return false;
  bytes.remove_prefix(HeaderSize(version));
  for (double* value : values) *value = version == Floats ? Take<float>(bytes) : Take<double>(bytes);
  if (!std::ranges::all_of(values, [](const double* value) { return std::isfinite(*value); })) return false;
  if (fields & PackedAxis) {
    axis.z = UnpackZ(axis.x, axis.y);
    // signbit also sees the sign of -0.0, which a comparison with 0 would miss.
    if (std::signbit(size)) axis.z = -axis.z, size = -size;
  }
  isWhole = version == Floats ? Kinds[type].areFloatsWhole : version != KindOnly;
  return true;
}
