#include "opentype/QOROpenTypeGlyph.h"

#include <algorithm>

#include "System/QORGetEnv.h"
#include "opentype/QOROpenTypeFont.h"

QOROpenTypeGlyph::QOROpenTypeGlyph(QOROpenTypeFont& font, char16_t character, int glyphIndex)
    : SfntGlyph(character), _Font(&font), _GlyphIndex(glyphIndex) {
  CopyFontMetrics(font);
}

QOROpenTypeGlyph::QOROpenTypeGlyph(QOROpenTypeFont& font, char16_t character)
    : QOROpenTypeGlyph(font, character, font.GetTables()->GetGlyphIndexFromCmapCache(character)) {
  static const bool usesOtherFonts = !QORGetEnv("AlternateFontMode");
  if (_GlyphIndex > 0 || character == 0 || !usesOtherFonts) return;
  int found;
  QOROpenTypeFont* const other = font.GetAssociatedFontForCodeChar(character, found);
  if (!other) return;
  _Font = other;
  _GlyphIndex = found;
  _FromAssociatedFont = true;
  CopyFontMetrics(*other);
}

HRESULT QOROpenTypeGlyph::LoadOutline(GlyphOutline& outline) {
  const HRESULT result = _Font->isCFFTablePresent() ? BuildCFFOutline(outline) : BuildGlyfOutline(outline);
  _ContourCount = outline.GetContourCount();
  return result;
}

HRESULT QOROpenTypeGlyph::BuildGlyfOutline(GlyphOutline& outline) {
  if (FAILED(_Font->LoadOutline(_GlyphIndex, outline))) return E_FAIL;
  _AdvanceWidth = outline.advanceWidth;
  _ComponentContourCounts = outline.componentContourCounts;
  return S_OK;
}

HRESULT QOROpenTypeGlyph::BuildCFFOutline(GlyphOutline& outline) {
  const HRESULT result = _Font->LoadOutline(_GlyphIndex, outline);
  _AdvanceWidth = outline.advanceWidth;  // a damaged glyph keeps its room, too
  if (!_MetricsReady) ComputeOutlineMetrics(outline);
  return result;
}

// A space is as high as it is wide, for texts in columns.
void QOROpenTypeGlyph::ComputeOutlineMetrics(const GlyphOutline& outline) {
  constexpr float limit = 32767;
  float top = outline.points.empty() ? static_cast<float>(_AdvanceWidth) : 0, bottom = 0;
  for (const GlyphOutline::Point& point : outline.points) {
    top = std::max(top, point.y);
    bottom = std::min(bottom, point.y);
  }
  _YMax = static_cast<int>(std::min(top, limit));
  _YMin = static_cast<int>(std::max(bottom, -limit));
  _MetricsReady = true;
}

void QOROpenTypeGlyph::ReadGlyfMetrics(const SfntFontData& data) {
  data.ReadGlyphYBounds(_GlyphIndex, _YMax, _YMin);
  _AdvanceWidth = data.GetAdvanceWidth(_GlyphIndex);
  // A composite glyph may take the advance of one of its parts.
  if (GlyphOutline outline; data.GetGlyphData(_GlyphIndex).I16(0) < 0) LoadOutline(outline);
  _MetricsReady = true;
}

void QOROpenTypeGlyph::ReadMetrics(const SfntFontData& data) {
  if (_Font->isCFFTablePresent()) {
    GetGlyphPolylineList();  // only the outline tells them, and what is measured will be shown
  } else {
    ReadGlyfMetrics(data);
  }
}

QOROpenTypeGlyph::Metrics QOROpenTypeGlyph::GetOpenTypeGlyphMetrics() {
  if (!_MetricsReady) ReadMetrics(*_Font->GetTables());
  return {_YMax, _YMin, _AdvanceWidth};
}

HRESULT QOROpenTypeGlyph::GetOpenTypeGlyphMetricsFromFile(FILE* file, Metrics& metrics) {
  if (!_MetricsReady) {
    SfntFontData data;
    if (FAILED(data.LoadSfntHeaders(file, _Font->GetFontFaceOffset()))) return E_FAIL;
    ReadMetrics(data);
  }
  metrics = GetOpenTypeGlyphMetrics();
  return S_OK;
}

int QOROpenTypeGlyph::GetContourCount() {
  if (_ContourCount < 0) GetGlyphPolylineList();
  return _ContourCount;
}

void QOROpenTypeGlyph::GetGlyphCompositeData(int& isComposite, int& componentCount,
                                             QORRawCollint& contourCounts) {
  const int contourCount = GetContourCount();
  isComposite = !_ComponentContourCounts.empty();
  contourCounts.RemoveAll();
  for (const int count : _ComponentContourCounts) contourCounts.Append(count);
  if (!isComposite) contourCounts.Append(contourCount);
  componentCount = contourCounts.Size();
}
