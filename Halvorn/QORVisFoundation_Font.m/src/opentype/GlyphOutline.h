#pragma once

#include <cstdint>
#include <vector>

#include "System/QORExport.h"

class SfntFontData;
struct QOR2DGeomTextPolylineList;

// A point of an outline as applications get it. In a font with "glyf" outlines x and y count from the
// previous point of the same component, else from the origin.
struct GlyphOutlinePoint {
  enum Flag : uint16_t {
    StartsLine = 0x1,  // "glyf": after a curve, or as first point of the glyph
    IsWithinLines = 0x2,
    EndsLine = 0x4,  // "glyf": only where a curve follows
    StartsCurve = 0x8,
    IsControl = 0x10,
    EndsCurve = 0x20,
    StartsContour = 0x40,
    EndsContour = 0x80,
    HasTwoControls = 0x100  // "glyf": the next bits stand for three to seven points
  };
  uint16_t flags;
  float x, y;
};

// The outline of a glyph in font units: points on it, and control points beside it. Between two points on the
// outline lie any number of control points of quadratic curves, or two of a cubic one.
struct GlyphOutline {
  struct Point {
    float x, y;
    bool isOnCurve;
  };

  void Clear();
  int GetContourCount() const { return static_cast<int>(contourEnds.size()); }

  std::vector<Point> points;
  std::vector<uint32_t> contourEnds;  // behind the last point of each contour
  bool isCubic = false;
  // Of the parts that a composite glyph was put together from; empty for a simple one.
  std::vector<int> componentContourCounts;
};

// Reads the outline of a glyph from "glyf". False for a damaged one.
QOR_EXPORT bool LoadGlyfOutline(const SfntFontData& data, int glyph, GlyphOutline& outline);

// Turns each contour into a closed line. A curve becomes `detail` pieces of equal parameter range.
inline constexpr int MaxOutlineDetail = 10;
QOR_EXPORT void FlattenOutlineContours(const GlyphOutline& outline, int detail,
                                       QOR2DGeomTextPolylineList& lines);

QOR_EXPORT std::vector<GlyphOutlinePoint> GetOutlinePoints(const GlyphOutline& outline);
