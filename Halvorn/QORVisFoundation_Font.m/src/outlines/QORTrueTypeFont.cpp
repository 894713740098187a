#include "outlines/QORTrueTypeFont.h"

#include <algorithm>
#include <cstdlib>

QORImplementClass(QORTrueTypeFont, QORFont);

QORTrueTypeFont::QORTrueTypeFont(int fontIndex) : QOROutlineFont(fontIndex), _openType(fontIndex) {
  GlyphsFromMetrics = true;
  _fontTextOverride = _openType._fontTextOverride;
  std::copy(std::begin(_openType._fontMetrics), std::end(_openType._fontMetrics), _fontMetrics);
  std::copy(std::begin(_openType._glyphExtents), std::end(_openType._glyphExtents), _glyphExtents);
  if (!_openType.GetSfnt().HasSfntTable(SfntVhea)) return;
  // Fonts for columns have the metrics of these.
  OTFMetricsStruct metrics;
  _openType.GetSfnt().ReadFontMetricsFields(metrics, true);
  const int depth = std::abs(metrics.descent);
  const auto top = static_cast<int16_t>(metrics.height - depth), bottom = static_cast<int16_t>(-depth);
  _fontMetrics[0] = _glyphExtents[0] = _glyphExtents[4] = top;
  _fontMetrics[2] = _glyphExtents[1] = _glyphExtents[5] = bottom;
  _fontMetrics[1] = static_cast<int16_t>(metrics.ascent - metrics.descent);
}

QOROpenTypeGlyph& QORTrueTypeFont::GetGlyph(char16_t code) {
  QOROpenTypeGlyph& glyph = _openType.GetGlyph(code);
  return &glyph.GetFont() == &_openType ? glyph : _openType.GetGlyph(0);
}

void QORTrueTypeFont::MeasureCharacter(char16_t code, char16_t, const QOR2DGeomTextAttributeSet&,
                                       GlyphMeasure& measure) {
  const QOROpenTypeGlyph::Metrics& metrics = GetGlyph(code).GetOpenTypeGlyphMetrics();
  measure.cell = {metrics.top, metrics.bottom, metrics.advance, 0};
  measure.stretchesGap = true;
}

template <class Append>
HRESULT QORTrueTypeFont::PlaceGlyphs(const QORUnicodeString& text,
                                     const QOR2DGeomTextAttributeSet& attributes, Append append) {
  const float gap = _fontMetrics[1] * attributes.spacing;
  _openType.TessellationLevel = std::exchange(TessellationLevel, 100);
  bool hasMemory = true;
  int pen = 0;
  for (int i = 0; hasMemory && i < text.GetLengthInChar(); ++i) {
    QOROpenTypeGlyph& glyph = GetGlyph(text.ConvertToUCChar()[i]);
    const float offset[] = {static_cast<float>(pen), 0};
    hasMemory = append(glyph, offset);
    pen = static_cast<int>(gap + static_cast<float>(glyph.GetOpenTypeGlyphMetrics().advance + pen));
  }
  _openType.TessellationLevel = 100;
  return hasMemory ? S_OK : E_FAIL;
}

HRESULT QORTrueTypeFont::GetTextPolyLine(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                                         QOR2DGeomTextPolylineList& out) {
  out.Clear();
  return PlaceGlyphs(text, attributes, [&](QOROpenTypeGlyph& glyph, const float* offset) {
    return out.Append(glyph.GetGlyphPolylineList(), offset);
  });
}

HRESULT QORTrueTypeFont::GetTextPolygon(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                                        QOR2DGeomTextTriPrimitiveList& out) {
  out.Clear();
  return PlaceGlyphs(text, attributes, [&](QOROpenTypeGlyph& glyph, const float* offset) {
    return out.Append(glyph.GetGlyphTriPrimitiveList(), offset);
  });
}
