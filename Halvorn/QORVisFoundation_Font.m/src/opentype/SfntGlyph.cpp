/*
 * Makes the shapes of a glyph in stages and keeps them. LoadOutline of the derived class gives the
 * contours, these are flattened to polylines, and the polylines are filled with triangles. A flag
 * for each shape tells whether its stage is done. A new tessellation factor drops both shapes
 * together, since the triangles are made from the polylines, but leaves the outline points and the
 * copied metrics.
 */
#include "opentype/SfntGlyph.h"

#include <algorithm>

#include "fonts/QORFont.h"
#include "opentype/GlyphOutline.h"

SfntGlyph::~SfntGlyph() {
  ClearGlyphSamples();
}

void SfntGlyph::ClearGlyphSamples() {
  _PolylineResults.Free();
  _TriangulationResults.Free();
  _hasPolylines = _hasTriangulation = false;
}

void SfntGlyph::SetTessellationFactor(float factor) {
  // Written as a negation so that NaN is refused too, as it fails both comparisons.
  if (!(factor >= 0.1f && factor < 1)) return;
  _TessellationFactor = factor;
  ClearGlyphSamples();
}

void SfntGlyph::CopyFontMetrics(const QORFont& font) {
  std::copy_n(font._fontMetrics, _FontMetricsCopy.size(), _FontMetricsCopy.begin());
}

HRESULT SfntGlyph::GetGlyphFontMetrics(int* vertical, int* horizontal) const {
  if (!vertical || !horizontal) return E_FAIL;
  std::ranges::copy(_FontMetricsCopy, vertical);
  std::fill_n(horizontal, 3, 0);
  return S_OK;
}

QORRawCollPV SfntGlyph::GetPoints(GlyphOutlinePoint::Style style) {
  // The points are made once, in the style of the first call that yields any. The result holds
  // pointers into _Points, so the vector must not change while they are in use.
  if (GlyphOutline outline; _Points.empty() && SUCCEEDED(LoadOutline(outline))) {
    _Points = MakeOutlinePoints(outline, style);
  }
  QORRawCollPV result(static_cast<int>(_Points.size()));
  for (GlyphOutlinePoint& point : _Points) result.Append(&point);
  return result;
}

const QOR2DGeomTextPolylineList& SfntGlyph::GetGlyphPolylineList() {
  if (_hasPolylines) return _PolylineResults;
  static thread_local GlyphOutline outline;  // keeps its memory for the next glyph
  // A glyph whose outline can't be loaded counts as done and stays empty, so it is not read again.
  // If only the flattening fails, the flag stays false and the next call tries once more.
  _hasPolylines = FAILED(LoadOutline(outline)) ||
                  SUCCEEDED(FlattenOutlineContours(outline, _TessellationFactor, _PolylineResults));
  return _PolylineResults;
}

const QOR2DGeomTextTriPrimitiveList& SfntGlyph::GetGlyphTriPrimitiveList() {
  if (_hasTriangulation) return _TriangulationResults;
  const QOR2DGeomTextPolylineList& lines = GetGlyphPolylineList();
  // No polylines means nothing to fill, which also counts as done. When Fill fails, the next call
  // tries again.
  _hasTriangulation =
      lines.polylineCount == 0 ||
      _TriangulationResults.Fill(lines.points, lines.polylineCount, lines.polylinePointCounts);
  return _TriangulationResults;
}
