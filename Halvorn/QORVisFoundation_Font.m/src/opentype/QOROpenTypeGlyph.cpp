#include "opentype/QOROpenTypeGlyph.h"

#include <algorithm>

#include "opentype/QOROpenTypeFont.h"

QOROpenTypeGlyph::QOROpenTypeGlyph(QOROpenTypeFont& font, int glyphIndex, int detail)
    : _font(font), _glyphIndex(static_cast<uint16_t>(glyphIndex)), _detail(static_cast<uint8_t>(detail)) {}

QOROpenTypeGlyph::~QOROpenTypeGlyph() {
  _PolylineResults.Free();
  _TriangulationResults.Free();
}

const QOROpenTypeGlyph::Metrics& QOROpenTypeGlyph::GetOpenTypeGlyphMetrics() {
  if (_hasMetrics) return _metrics;
  _hasMetrics = true;
  const SfntFontData& data = _font.GetSfnt();
  _metrics.advance = data.GetAdvanceWidth(_glyphIndex);
  if (_font.isCFFTablePresent()) {
    BuildOutline();
  } else {
    const SfntBytes header = data.GetGlyphHeader(_glyphIndex);
    _metrics.top = header.I16(8);
    _metrics.bottom = header.I16(4);
  }
  return _metrics;
}

void QOROpenTypeGlyph::BuildOutline() {
  if (_hasOutline) return;
  _hasOutline = true;
  static thread_local GlyphOutline outline;  // keeps its memory for the next glyph
  _font.LoadOutline(_glyphIndex, outline);
  FlattenOutlineContours(outline, _detail, _PolylineResults);
  if (!outline.isCubic) return;
  // The file doesn't tell the extent. A space is as high as it is wide, for texts in columns.
  if (outline.points.empty()) _metrics.top = _font.GetSfnt().GetAdvanceWidth(_glyphIndex);
  constexpr float limit = 32767;
  for (const GlyphOutline::Point& point : outline.points) {
    const int y = static_cast<int>(std::clamp(point.y, -limit, limit));
    _metrics.top = std::max(_metrics.top, y);
    _metrics.bottom = std::min(_metrics.bottom, y);
  }
}

const QOR2DGeomTextPolylineList& QOROpenTypeGlyph::GetGlyphPolylineList() {
  BuildOutline();
  return _PolylineResults;
}

const QOR2DGeomTextTriPrimitiveList& QOROpenTypeGlyph::GetGlyphTriPrimitiveList() {
  QOR2DGeomTextTriPrimitiveList& list = _TriangulationResults;
  const QOR2DGeomTextPolylineList& lines = GetGlyphPolylineList();
  if (list.primitiveCount == 0 && lines.polylineCount > 0) {
    list.Fill(lines.points, lines.polylineCount, lines.polylinePointCounts);
  }
  return list;
}
