#pragma once

#include <vector>

#include "fonts/GlyphSupport.h"

struct QOR2DGeomTextTriPrimitiveList;

// The inside of a glyph, cut into triangles.
class QOR_EXPORT GlyphTriangles : public GlyphDescriptionBase {
 public:
  enum FillRule { EvenOdd = 1, ByWinding = 2 };

  // Fills closed contours; `points` holds x and y of each point. Empty when nothing can be filled.
  void Fill(const float* points, const std::vector<int32_t>& pointCounts, FillRule rule);
  // Appends the triangles. Without a matrix, they are only moved.
  virtual void AddTriangles(const float* offset, const float* matrix,
                            QOR2DGeomTextTriPrimitiveList& out) const;

  // As the tessellator answers them: indices count from 1.
  std::vector<int32_t> kinds, indexCounts, indices;
  std::vector<float> vertices;  // x, y
};
