#pragma once

#include <cstdint>
#include <cstdio>
#include <vector>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class SfntFontData;
struct QOR2DGeomTextPolylineList;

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
  int advanceWidth = 0;
  // Of the parts that a composite glyph was put together from; empty for a simple one.
  std::vector<int> componentContourCounts;
};

// Read the outline of a glyph from "glyf". E_FAIL for a damaged one; its outline is empty.
QOR_EXPORT HRESULT LoadGlyfOutlineFromFontData(const SfntFontData& data, int glyph, GlyphOutline& outline);
QOR_EXPORT HRESULT LoadGlyfOutline(FILE* file, uint32_t faceOffset, int glyph, GlyphOutline& outline);

// Turns each contour into a closed line. A curve becomes ten pieces of equal parameter range at factor 1, and
// one at 0.1.
QOR_EXPORT HRESULT FlattenOutlineContours(const GlyphOutline& outline, float tessellationFactor,
                                          QOR2DGeomTextPolylineList& lines);
