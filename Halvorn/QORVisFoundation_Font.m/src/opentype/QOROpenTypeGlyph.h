#pragma once

#include <cstdint>

#include "fonts/QOR2DGeomText.h"

class QOROpenTypeFont;

// A character of an OpenType font with its shapes, which are made when they are first asked for. The glyph
// may belong to another font that helps out.
class QOR_EXPORT QOROpenTypeGlyph {
 public:
  // A curve of the outline becomes `detail` lines.
  QOROpenTypeGlyph(QOROpenTypeFont& font, int glyphIndex, int detail);
  ~QOROpenTypeGlyph();
  QOROpenTypeGlyph(const QOROpenTypeGlyph&) = delete;
  QOROpenTypeGlyph& operator=(const QOROpenTypeGlyph&) = delete;

  QOROpenTypeFont& GetFont() const { return _font; }
  // 0 is the sign for missing characters.
  int GetGlyphIndex() const { return _glyphIndex; }

  struct Metrics {
    int top = 0, bottom = 0;
    int advance = 0;  // to the next character
  };
  // Cubic outlines reach to the base line.
  const Metrics& GetOpenTypeGlyphMetrics();

  // The outline as closed lines. A space has none, and a damaged glyph neither.
  const QOR2DGeomTextPolylineList& GetGlyphPolylineList();
  // Its inside; empty without a graphics driver.
  const QOR2DGeomTextTriPrimitiveList& GetGlyphTriPrimitiveList();

 private:
  void BuildOutline();

  QOROpenTypeFont& _font;
  uint16_t _glyphIndex;
  uint8_t _detail;
  bool _hasMetrics = false, _hasOutline = false;
  Metrics _metrics;
  QOR2DGeomTextPolylineList _PolylineResults;
  QOR2DGeomTextTriPrimitiveList _TriangulationResults;
};
