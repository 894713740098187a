// What fonts answer about their metrics.
#include "fonts/QORFontMetrics.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "fonts/QORFont.h"
#include "opentype/QOROpenTypeFont.h"
#include "outlines/QORPostScriptFont.h"
#include "outlines/QORTrueTypeFont.h"

namespace {

bool ReadsFilesAnew() {
  static const bool isSet = QORGetEnv("DISABLEOPENTYPEPERFO");
  return isSet;
}

}  // namespace

// The tables that one question is answered from: those that the font keeps or, with DISABLEOPENTYPEPERFO,
// those of its file as it is now. There are none for other formats, and when the file can't be read.
class QORFont::Tables {
 public:
  explicit Tables(QORFont& font) : _data(font.GetSfntFontData()) {
    if (!_data || !ReadsFilesAnew()) return;
    const auto* const openType = dynamic_cast<const QOROpenTypeFont*>(&font);
    const QORFileHolder file(QOROpenFile(font._fontFilePath.c_str(), "rb"));
    _fresh = std::make_unique<SfntFontData>();
    const bool isRead =
        file && SUCCEEDED(_fresh->LoadSfntHeaders(file.get(), openType ? openType->GetFontFaceOffset() : 0));
    _data = isRead ? _fresh.get() : nullptr;
  }

  explicit operator bool() const { return _data; }
  const SfntFontData* operator->() const { return _data; }

 private:
  const SfntFontData* _data;
  std::unique_ptr<SfntFontData> _fresh;
};

QORFont& QORFont::FindSfntGlyph(char16_t, int&) {
  return *this;
}

HRESULT QORFont::GetFontHorHeader(QORFontHorHeader& header) {
  const Tables tables(*this);
  return tables ? tables->ReadHorizontalHeader(header) : E_FAIL;
}

HRESULT QORFont::GetFontVerHeader(QORFontVerHeader& header) {
  const Tables tables(*this);
  return tables ? tables->ReadVerticalHeader(header) : E_FAIL;
}

HRESULT QORFont::GetFontMetrics(QORFontMetrics& metrics) {
  if (_fontKind == QORFontTypeStroke) return S_OK;
  if (!GetSfntFontData()) return QORPostScriptFont::GetPSFontMetrics(_fontFilePath.c_str(), metrics);
  const Tables tables(*this);
  if (!tables || FAILED(tables->ReadOS2WeightWidth(metrics.weight, metrics.widthClass))) return E_FAIL;
  OTFMetricsStruct text;
  // Documents of the time of these fonts count on the metrics of columns.
  const bool vertical = dynamic_cast<const QORTrueTypeFont*>(this);
  tables->ReadFontMetricsFields(text, vertical);
  const auto* const openType = dynamic_cast<const QOROpenTypeFont*>(this);
  if (openType && openType->isCFFTablePresent()) metrics.stemWidth = openType->GetStemWidth();
  metrics.ascender = text.ascent;
  metrics.descender = text.descent;
  metrics.capHeight = text.height - text.internalLeading - std::abs(text.descent);
  metrics.firstChar = text.firstChar;
  metrics.lastChar = text.lastChar;
  const HRESULT result = tables->ReadAdvanceWidths(metrics.numberOfWidths, metrics.widths);
  return ReadsFilesAnew() ? S_OK : result;
}

HRESULT QORFont::GetFontNames(QORFontNames& names) {
  const Tables tables(*this);
  if (!tables) return E_FAIL;
  const HRESULT result = tables->ReadNameTableStrings(names);
  return ReadsFilesAnew() ? result : S_OK;
}

HRESULT QORFont::GetFontPanoseInfo(QORFontPanose& panose) {
  const Tables tables(*this);
  return tables ? tables->ReadPanose(panose) : E_FAIL;
}

HRESULT QORFont::GetFontPostscriptInfo(QORFontPostScriptInfo& info) {
  const Tables tables(*this);
  if (!tables) return E_FAIL;
  info = {};
  return tables->ReadPostScriptInfo(info);
}

HRESULT QORFont::GetGlyphHorHeader(char16_t code, QORGlyphHorHeader& header) {
  int glyph = -1, xMax, xMin;
  const Tables tables(FindSfntGlyph(code, glyph));
  if (!tables) return E_FAIL;
  if (glyph < 0) glyph = tables->GetGlyphIndexFromCmapCache(code);
  SfntLongMetric metric;
  if (FAILED(tables->ReadLongHorMetric(std::min(glyph, tables->GetNumberOfHMetrics() - 1), metric)))
    return E_FAIL;
  header.advanceWidth = metric.advance;
  header.leftSideBearing = metric.sideBearing;
  if (!tables->HasSfntTable(SfntLoca)) return E_FAIL;
  if (FAILED(tables->ReadGlyphXBounds(glyph, xMax, xMin))) return S_OK;
  header.xExtent = static_cast<int16_t>(header.leftSideBearing - xMin + xMax);
  header.rightSideBearing = static_cast<int16_t>(header.advanceWidth - header.xExtent);
  return S_OK;
}

HRESULT QORFont::GetGlyphVerHeader(char16_t code, QORGlyphVerHeader& header) {
  const Tables tables(*this);
  if (!tables) return E_FAIL;
  const int glyph = tables->GetGlyphIndexFromCmapCache(code);
  SfntLongMetric metric;
  if (FAILED(tables->ReadLongVerMetric(std::min(glyph, tables->GetNumOfLongVerMetrics() - 1), metric)))
    return E_FAIL;
  header.advanceHeight = metric.advance;
  header.topSideBearing = metric.sideBearing;
  if (!tables->HasSfntTable(SfntLoca)) return E_FAIL;
  int yMax, yMin;
  if (FAILED(tables->ReadGlyphYBounds(glyph, yMax, yMin))) return S_OK;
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
  const Tables tables(*this);
  if (!tables) return ReadsFilesAnew() ? E_FAIL : S_OK;
  if (!tables->HasSfntTable(SfntCmap)) return E_FAIL;
  count = lastChar + 1;
  widths = new int[static_cast<size_t>(count)]();
  for (int code = firstChar; code <= lastChar; ++code) {
    const int glyph = tables->GetGlyphIndexFromCmapCache(static_cast<char16_t>(code));
    if (glyph < metrics.numberOfWidths) widths[code] = glyphWidths[static_cast<size_t>(glyph)];
  }
  return S_OK;
}
