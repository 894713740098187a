// What fonts answer about their metrics.
#include "fonts/QORFontMetrics.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "fonts/QORFont.h"
#include "opentype/QOROpenTypeFont.h"
#include "outlines/QORPostScriptFont.h"
#include "outlines/QORTrueTypeFont.h"

SfntFontData* QORFont::FindSfntGlyph(char16_t code, int& glyph) {
  SfntFontData* const data = GetSfntFontData();
  glyph = data ? data->GetGlyphIndexFromCmapCache(code) : 0;
  return data;
}

HRESULT QORFont::GetFontHorHeader(QORFontHorHeader& header) {
  const SfntFontData* const data = GetSfntFontData();
  return data ? data->ReadHorizontalHeader(header) : E_FAIL;
}

HRESULT QORFont::GetFontVerHeader(QORFontVerHeader& header) {
  const SfntFontData* const data = GetSfntFontData();
  return data ? data->ReadVerticalHeader(header) : E_FAIL;
}

HRESULT QORFont::GetFontMetrics(QORFontMetrics& metrics) {
  const SfntFontData* const data = GetSfntFontData();
  if (!data && _fontKind == QORFontTypeStroke) return S_OK;
  if (!data) return QORPostScriptFont::GetPSFontMetrics(_fontFilePath.c_str(), metrics);
  if (FAILED(data->ReadOS2WeightWidth(metrics.weight, metrics.widthClass))) return E_FAIL;
  OTFMetricsStruct text;
  // Documents of the time of these fonts count on the metrics of columns.
  const bool vertical = dynamic_cast<const QORTrueTypeFont*>(this);
  data->ReadFontMetricsFields(text, vertical);
  const auto* const openType = dynamic_cast<const QOROpenTypeFont*>(this);
  if (openType && openType->isCFFTablePresent()) metrics.stemWidth = openType->GetStemWidth();
  metrics.ascender = text.ascent;
  metrics.descender = text.descent;
  metrics.capHeight = text.height - text.internalLeading - std::abs(text.descent);
  metrics.firstChar = text.firstChar;
  metrics.lastChar = text.lastChar;
  return data->ReadAdvanceWidths(metrics.numberOfWidths, metrics.widths);
}

HRESULT QORFont::GetFontNames(QORFontNames& names) {
  const SfntFontData* const data = GetSfntFontData();
  if (!data) return E_FAIL;
  data->ReadNameTableStrings(names);
  return S_OK;
}

HRESULT QORFont::GetFontPanoseInfo(QORFontPanose& panose) {
  const SfntFontData* const data = GetSfntFontData();
  return data ? data->ReadPanose(panose) : E_FAIL;
}

HRESULT QORFont::GetFontPostscriptInfo(QORFontPostScriptInfo& info) {
  const SfntFontData* const data = GetSfntFontData();
  return data ? data->ReadPostScriptInfo(info) : E_FAIL;
}

HRESULT QORFont::GetGlyphHorHeader(char16_t code, QORGlyphHorHeader& header) {
  int glyph, xMax, xMin;
  const SfntFontData* const data = FindSfntGlyph(code, glyph);
  SfntLongMetric metric;
  if (!data || FAILED(data->ReadLongHorMetric(std::min(glyph, data->GetNumberOfHMetrics() - 1), metric)))
    return E_FAIL;
  header.advanceWidth = metric.advance;
  header.leftSideBearing = metric.sideBearing;
  if (!data->HasSfntTable(SfntLoca)) return E_FAIL;
  if (FAILED(data->ReadGlyphXBounds(glyph, xMax, xMin))) return S_OK;
  header.xExtent = static_cast<int16_t>(header.leftSideBearing - xMin + xMax);
  header.rightSideBearing = static_cast<int16_t>(header.advanceWidth - header.xExtent);
  return S_OK;
}

HRESULT QORFont::GetGlyphVerHeader(char16_t code, QORGlyphVerHeader& header) {
  const SfntFontData* const data = GetSfntFontData();
  if (!data) return E_FAIL;
  const int glyph = data->GetGlyphIndexFromCmapCache(code);
  SfntLongMetric metric;
  if (FAILED(data->ReadLongVerMetric(std::min(glyph, data->GetNumOfLongVerMetrics() - 1), metric)))
    return E_FAIL;
  header.advanceHeight = metric.advance;
  header.topSideBearing = metric.sideBearing;
  if (!data->HasSfntTable(SfntLoca)) return E_FAIL;
  int yMax, yMin;
  if (FAILED(data->ReadGlyphYBounds(glyph, yMax, yMin))) return S_OK;
  header.yExtent = static_cast<int16_t>(header.topSideBearing - yMin + yMax);
  header.bottomSideBearing = static_cast<int16_t>(header.advanceHeight - header.yExtent);
  return S_OK;
}

HRESULT QORFont::GetPrintFontMetrics(int& ascender, int& descender, int& capHeight, int& stemWidth,
                                     int& firstChar, int& lastChar, int& count, int*& widths) {
  QORFontMetrics metrics;
  metrics.firstChar = metrics.lastChar = ' ';
  metrics.stemWidth = 80;
  const HRESULT result = GetFontMetrics(metrics);
  const std::unique_ptr<int32_t[]> glyphWidths(metrics.widths);
  if (FAILED(result)) return E_FAIL;
  ascender = metrics.ascender;
  descender = metrics.descender;
  capHeight = metrics.capHeight;
  stemWidth = metrics.stemWidth;
  firstChar = metrics.firstChar;
  lastChar = metrics.lastChar;
  count = metrics.numberOfWidths;
  const SfntFontData* const data = GetSfntFontData();
  if (!data) return S_OK;
  count = lastChar + 1;
  widths = new int[static_cast<size_t>(count)]();
  for (int code = firstChar; code <= lastChar; ++code) {
    const int glyph = data->GetGlyphIndexFromCmapCache(static_cast<char16_t>(code));
    if (glyph < metrics.numberOfWidths) widths[code] = glyphWidths[static_cast<size_t>(glyph)];
  }
  return S_OK;
}
