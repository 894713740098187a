/*
 * Lays out texts with cached glyphs on a SfntPen and keeps a process-wide list of the registered
 * TrueType fonts. GetTextPolyLine and GetTextPolygon prepare their output and give PlaceGlyphs a
 * function that appends one glyph. GetFontMetrics and GetCharBoundingBox instead parse the file
 * they are given, apart from the font's own tables. The static functions share the list, its count
 * and a flag: sInitializeTrueTypeStaticData has to fill the list before ReadTableData or
 * sComputeTrueTypeFontGeneralInformation can find anything in it.
 */
#include "outlines/QORTrueTypeFont.h"

#include <algorithm>
#include <cmath>

#include "System/QORLetterMarks.h"
#include "opentype/SfntPen.h"

QORImplementClass(QORTrueTypeFont, QORFont);

constinit EnvTrueTypeFontGeneralInformationType* QORTrueTypeFont::sEnvTrueTypeFontGenInfo = nullptr;
constinit int QORTrueTypeFont::sEnvTrueTypeFontCount = 0;
constinit bool QORTrueTypeFont::sEnvTrueTypeFontGenInfoFilled = false;

QORTrueTypeFont::QORTrueTypeFont(int fontIndex) : SfntFont(fontIndex), _openType(fontIndex) {
  GlyphsFromMetrics = true;
  _fontTextOverride = _openType._fontTextOverride;
  // Fonts for columns have the metrics of these.
  TTFMetricsStruct metrics;
  GetSfnt().ReadFontMetricsFields(metrics, true);
  // With a vertical header the height comes from the metrics just read, otherwise from the
  // OpenType engine.
  SetCell(metrics, GetSfnt().HasSfntTable(SfntVhea) ? metrics.height : _openType._fontMetrics[1]);
}

QORTrueTypeFont::QORTrueTypeFont() {
  GlyphsFromMetrics = true;
  SetFontType(QORFontTypeTrueType);
}

QORTrueTypeGlyph* QORTrueTypeFont::GetGlyph(char16_t code) {
  // The cache keeps glyphs by code and level of detail; the function builds one that it lacks and
  // scales it before anyone sees it.
  return _glyphCache.Get(code, TessellationLevel, [&](float scale) {
    auto glyph = std::make_unique<QORTrueTypeGlyph>(*this, code);
    glyph->SetScale(scale);
    return glyph;
  });
}

HRESULT QORTrueTypeFont::GetGlyphMetrics(char16_t code, int* vertical, int* horizontal) {
  GetGlyph(code)->GetGlyphFontMetrics(vertical, horizontal);
  return S_OK;
}

void QORTrueTypeFont::MeasureCharacter(char16_t code, const QOR2DGeomTextAttributeSet&,
                                       GlyphMeasure& measure) {
  const QORTrueTypeGlyph& glyph = *GetGlyph(code);
  measure.cell = {glyph.top, glyph.bottom, glyph.right, glyph.left};
  measure.stretchesGap = true;
}

template <class Append>
HRESULT QORTrueTypeFont::PlaceGlyphs(const QORUnicodeString& text,
                                     const QOR2DGeomTextAttributeSet& attributes, Append append) {
  // Rounded down to keep the pen on whole units: height 1466 with spacing 0.25 gives 366, not
  // 366.5.
  const float gap = std::floor(_fontMetrics[1] * attributes.spacing);
  SfntPen pen(attributes.textPath);
  bool hasMemory = true;
  std::u16string codes = JoinMarks({text.ConvertToUCChar(), static_cast<size_t>(text.GetLengthInChar())});
  std::erase(codes, QORJoinedMark);
  // Ends at the first glyph that can't be appended; those before it stay in the output, and the
  // result is E_FAIL.
  for (size_t i = 0; hasMemory && i < codes.size(); ++i) {
    QORTrueTypeGlyph& glyph = *GetGlyph(codes[i]);
    const QORMathPoint2Df place = pen.Place({glyph.top, glyph.bottom, glyph.GetAdvance()}, gap);
    hasMemory = append(glyph, &place.x);
  }
  // Reached after a failed append too, so a reduced level holds for one text and doesn't leak into
  // the next.
  TessellationLevel = 100;
  return hasMemory ? S_OK : E_FAIL;
}

HRESULT QORTrueTypeFont::GetTextPolyLine(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                                         QOR2DGeomTextPolylineList& out) {
  out.Clear();
  return PlaceGlyphs(text, attributes, [&](QORTrueTypeGlyph& glyph, const float* offset) {
    return out.Append(glyph.GetGlyphPolylineList(), offset);
  });
}

HRESULT QORTrueTypeFont::GetTextPolygon(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                                        QOR2DGeomTextTriPrimitiveList& out) {
  StartPolygon(out);
  return PlaceGlyphs(text, attributes, [&](QORTrueTypeGlyph& glyph, const float* offset) {
    return AppendToPolygon(glyph, offset, nullptr, out);
  });
}

HRESULT QORTrueTypeFont::GetFontMetrics(FILE* file, TTFMetricsStruct& metrics) const {
  SfntFontData data;
  // The offset selects this font's face when the file is a collection.
  data.LoadSfntHeaders(file, _openType.GetFontFaceOffset());
  return data.ReadFontMetricsFields(metrics, true);
}

HRESULT QORTrueTypeFont::GetCharBoundingBox(FILE* file, char16_t code, int& top, int& bottom, int& right,
                                            int& left) const {
  top = bottom = right = left = 0;
  SfntFontData data;
  data.LoadSfntHeaders(file, _openType.GetFontFaceOffset());
  // left isn't passed on and stays 0, while the advance goes into right.
  return data.ReadGlyphExtentAndAdvance(data.GetGlyphIndexFromCmapCache(code), top, bottom, right);
}

void QORTrueTypeFont::sInitializeTrueTypeStaticData() {
  // Frees an earlier list, so this can be called again to pick up a changed registry.
  sResetTrueTypeEnvironment();
  const FontTable fonts = sListFonts(QORFontTypeTrueType);
  sEnvTrueTypeFontGenInfo = new EnvTrueTypeFontGeneralInformationType[fonts.size()];
  std::ranges::copy(fonts, sEnvTrueTypeFontGenInfo);
  sEnvTrueTypeFontCount = static_cast<int>(fonts.size());
}

void QORTrueTypeFont::ReadTableData(int entry) {
  if (entry >= 0 && entry < sEnvTrueTypeFontCount) sReadHeader(sEnvTrueTypeFontGenInfo[entry]);
}

void QORTrueTypeFont::sComputeTrueTypeFontGeneralInformation() {
  // The flag is set before the work, so the headers are completed once until the next reset.
  if (std::exchange(sEnvTrueTypeFontGenInfoFilled, true)) return;
  sCompleteHeaders({sEnvTrueTypeFontGenInfo, static_cast<size_t>(sEnvTrueTypeFontCount)});
}

void QORTrueTypeFont::sResetTrueTypeEnvironment() {
  // The pointer, count and flag are cleared together: count 0 keeps ReadTableData away from the
  // null pointer. Resetting twice does no harm, since deleting null does nothing.
  delete[] std::exchange(sEnvTrueTypeFontGenInfo, nullptr);
  sEnvTrueTypeFontCount = 0;
  sEnvTrueTypeFontGenInfoFilled = false;
}
