#pragma once

#include <cstdint>
#include <vector>

struct GlyphOutline;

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
  // TrueType fonts flag less: no starts of contours, and of control points only those that stand alone or end
  // a contour. A glyph's first point has StartsContour when it is a control point before a point on the
  // outline, StartsCurve when it is one of several.
  enum Style { OpenType, TrueType };

  uint16_t flags;
  float x, y;
};

std::vector<GlyphOutlinePoint> MakeOutlinePoints(const GlyphOutline& outline, GlyphOutlinePoint::Style style);
