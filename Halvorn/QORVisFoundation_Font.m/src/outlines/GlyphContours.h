#pragma once

#include <memory>
#include <vector>

#include "fonts/GlyphSupport.h"

class GlyphTriangles;
struct QOR2DGeomTextPolylineList;

// The outline of a glyph as closed lines. Outer contours run counter-clockwise, holes clockwise.
class QOR_EXPORT GlyphContours : public GlyphDescriptionBase {
 public:
  // All 0 without points.
  GlyphCell ComputeBounds() const;

  // Tells outer contours from holes.
  void ComputeOrientations();
  bool ContainsPoint(GlyphPoint point, int contour) const;
  // Puts the holes behind the contour that they lie in.
  void GroupHoles();

  std::unique_ptr<GlyphTriangles> Triangulate() const;
  // Appends the contours, each with its first point repeated at the end.
  virtual void AddPolylines(const float* offset, const float* matrix, QOR2DGeomTextPolylineList& out) const;

  std::vector<int32_t> pointCounts;  // of each contour
  std::vector<bool> isOuter;         // empty until ComputeOrientations
  std::vector<GlyphPoint> points;

 private:
  std::vector<size_t> GetFirstPoints() const;
  // The outer contour that a hole belongs to.
  int FindOuter(int hole, const std::vector<size_t>& firstPoints) const;
  bool ContainsPoint(GlyphPoint point, const GlyphPoint* contour, int count) const;
};
