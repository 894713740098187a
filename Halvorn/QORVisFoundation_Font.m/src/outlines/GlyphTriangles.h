/*
 * Holds a glyph's triangles in one list, which AddTriangles appends to a text's list and the
 * destructor frees.
 */
#pragma once

#include "fonts/GlyphSupport.h"
#include "fonts/QOR2DGeomText.h"

// The inside of a glyph, cut into triangles.
class QOR_EXPORT GlyphTriangles : public GlyphDescriptionBase {
 public:
  ~GlyphTriangles() override { list.Free(); }

  virtual void AddTriangles(const float* offset, const float* matrix,
                            QOR2DGeomTextTriPrimitiveList& out) const {
    out.Append(list, offset, matrix);
  }

  QOR2DGeomTextTriPrimitiveList list;
};
