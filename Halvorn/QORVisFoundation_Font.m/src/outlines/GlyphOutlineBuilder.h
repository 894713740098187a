#pragma once

#include <memory>
#include <vector>

#include "fonts/GlyphSupport.h"

class GlyphContours;

// Records the outline of a glyph as its font draws it, then turns it into closed lines.
class QOR_EXPORT GlyphOutlineBuilder : public GlyphDescriptionBase {
 public:
  enum SegmentKind : uint8_t { Line, Curve };

  void BeginContour(const QORMathPoint2Df& point);
  // A line has one point, its end; a cubic curve has two control points before it.
  void AddSegment(SegmentKind kind, const QORMathPoint2Df* points);

  // Curves are divided until their middle lies within the tolerance of the chord's.
  std::unique_ptr<GlyphContours> Flatten(double tolerance) const;

 private:
  std::vector<uint32_t> _segmentCounts;  // of each contour
  std::vector<SegmentKind> _segments;
  std::vector<QORMathPoint2Df> _points;  // a contour's start, then those of its segments
};
