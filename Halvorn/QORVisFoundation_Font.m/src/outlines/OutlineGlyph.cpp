/*
 * Keeps a glyph's data and its shapes of both passes, and hands out those of pass 1 when present,
 * otherwise those of pass 0.
 */
#include "outlines/OutlineGlyph.h"

#include "outlines/GlyphContours.h"
#include "outlines/GlyphTriangles.h"

OutlineGlyph::OutlineGlyph(int size, const unsigned char* data) : data(data, data + size) {}
// Defined here because deleting the shapes needs their complete types.
OutlineGlyph::~OutlineGlyph() = default;

void OutlineGlyph::Tessellate(QOROutlineFont&, int, int) {}

void OutlineGlyph::ReleaseFontQualityShapes() {
  contours[1].reset();
  triangles[1].reset();
}

void OutlineGlyph::AddPolylines(const float* offset, const float* matrix,
                                QOR2DGeomTextPolylineList& out) const {
  // Without either shape nothing is appended.
  const auto& finest = contours[1] ? contours[1] : contours[0];
  if (finest) finest->AddPolylines(offset, matrix, out);
}

void OutlineGlyph::AddTriangles(const float* offset, const float* matrix,
                                QOR2DGeomTextTriPrimitiveList& out) const {
  const auto& finest = triangles[1] ? triangles[1] : triangles[0];
  if (finest) finest->AddTriangles(offset, matrix, out);
}

const GlyphPixmap* OutlineGlyph::GetPixmap(float, bool) {
  return nullptr;
}
