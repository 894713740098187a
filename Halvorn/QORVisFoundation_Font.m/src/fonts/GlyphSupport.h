#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORExport.h"

// Base of what fonts keep for their glyphs: they own such objects without knowing their class.
class QOR_EXPORT OutlineSupportBase {
 public:
  OutlineSupportBase() = default;
  OutlineSupportBase(const OutlineSupportBase&) = delete;
  OutlineSupportBase& operator=(const OutlineSupportBase&) = delete;
  virtual ~OutlineSupportBase() = default;
};
using GlyphDescriptionBase = OutlineSupportBase;

// A glyph with its extent in font units. Any real coordinate replaces the first values at once.
class QOR_EXPORT GlyphBoundsAccumulator : public OutlineSupportBase {
 public:
  char16_t code = 0;
  int32_t top = -100000, bottom = 100000, right = -100000, left = 100000;
};

// The different characters of a text: a few in place, more as marks in a table of all codes.
class GlyphCodeSet {
 public:
  int GetCount() const { return _count; }
  bool IsEmpty() const { return _count == 0; }

 private:
  friend void BuildGlyphCodeList(GlyphCodeSet& set, int count, const char16_t* codes);
  friend std::vector<char16_t>& GrowTextCodeBuffer(GlyphCodeSet& set);
  static constexpr int InlineCount = 5;

  int _count = 0;
  char16_t _inline[InlineCount];
  std::unique_ptr<bool[]> _present;
  std::vector<char16_t> _codes;
};
using GlyphContourSink = GlyphCodeSet;

// Adds codes; those that are present already count once.
QOR_EXPORT void BuildGlyphCodeList(GlyphCodeSet& set, int count, const char16_t* codes);
// The codes as a list that the set owns: in order of insertion while they are few, else ascending.
QOR_EXPORT std::vector<char16_t>& GrowTextCodeBuffer(GlyphCodeSet& set);

// The cell that a character takes in a text, in font units around the glyph's origin.
struct GlyphCell {
  int top = 0, bottom = 0, right = 0, left = 0;
};

// What a character takes in a text. It comes with the values of the text's font; where another font helps
// out, its own ones take their place.
struct GlyphMeasure {
  GlyphCell cell;
  float scaleX, scaleY, scale;  // text units for a font unit
  int unitHeight;
  bool stretchesGap;       // whether the gap before it grows with the text's width ratio
  int kerning = 0;         // what the next character added to the cell's right
  bool isCarried = false;  // a mark on a character before it, which takes no room along the path
};

struct GlyphPoint {
  int16_t x, y;
};

// Applies a 2 x 2 matrix (row by row), then an offset.
inline QORMathPoint2Df TransformGlyphPoint(const float* offset, const float* matrix, GlyphPoint point) {
  return QORMathPoint2Df((point.x * matrix[0] + offset[0]) + point.y * matrix[1],
                         (point.x * matrix[2] + offset[1]) + point.y * matrix[3]);
}
inline void TransformGlyphPointShort(const float* offset, const float* matrix, GlyphPoint point, float* out) {
  const QORMathPoint2Df placed = TransformGlyphPoint(offset, matrix, point);
  out[0] = placed.x, out[1] = placed.y;
}
