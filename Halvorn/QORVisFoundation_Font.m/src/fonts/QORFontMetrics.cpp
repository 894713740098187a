// What fonts answer about their metrics.
#include "fonts/QORFontMetrics.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "fonts/QORFont.h"
#include "opentype/QOROpenTypeFont.h"
#include "outlines/QORPostScriptFont.h"
#include "outlines/QORTrueTypeFont.h"

namespace {

// The loca table locates TrueType outlines. Fonts with CFF outlines have none, so the glyph header
// functions return E_FAIL for them, but only after advance and bearing have been set.
bool HasGlyphBounds(const SfntFontData& data) {
  constexpr uint16_t noFormat = 0xFFFF;
  return data.HasSfntTable(SfntLoca) && data.GetSfntMetricsValue() != noFormat;
}

}  // namespace

// Made anew on the stack for each question. It must be tested as a condition before -> is used.
class QORFont::Tables : public SfntTables {
 public:
  explicit Tables(QORFont& font) : SfntTables(font, font.GetSfntFontData()) {}
};

// Leaves the glyph number untouched; GetGlyphHorHeader recognises by its -1 that it has to look
// the code up itself.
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
  // Succeeds without writing anything, so the values that the caller put in beforehand remain.
  if (_fontKind == QORFontTypeStroke) return S_OK;
  if (!GetSfntFontData()) return QORPostScriptFont::GetPSFontMetrics(_fontFilePath.c_str(), metrics);
  const Tables tables(*this);
  if (!tables || FAILED(tables->ReadOS2WeightWidth(metrics.weight, metrics.widthClass))) return E_FAIL;
  OTFMetricsStruct text;
  // Documents of the time of these fonts count on the metrics of columns.
  const bool vertical = dynamic_cast<const QORTrueTypeFont*>(this);
  tables->ReadFontMetricsFields(text, vertical);
  const auto* const openType = dynamic_cast<const QOROpenTypeFont*>(this);
  // Only fonts with a CFF table set the stem width. For others the caller's value stays, such as
  // the 80 from GetPrintFontMetrics.
  if (openType && openType->isCFFTablePresent()) metrics.stemWidth = openType->GetStemWidth();
  metrics.ascender = text.ascent;
  metrics.descender = text.descent;
  // With height 1200, internal leading 200 and descent -250 this gives 750. The absolute value
  // makes the sign of the descent irrelevant.
  metrics.capHeight = text.height - text.internalLeading - std::abs(text.descent);
  metrics.firstChar = text.firstChar;
  metrics.lastChar = text.lastChar;
  const HRESULT result = tables->ReadAdvanceWidths(metrics.numberOfWidths, metrics.widths);
  // When files are read anew, a failure to read the widths is not passed on; the other metrics are
  // set by then.
  return Tables::sReadsFilesAnew() ? S_OK : result;
}

HRESULT QORFont::GetFontNames(QORFontNames& names) {
  const Tables tables(*this);
  if (!tables) return E_FAIL;
  const HRESULT result = tables->ReadNameTableStrings(names);
  // The reverse of GetFontMetrics: here a failure counts only when files are read anew.
  return Tables::sReadsFilesAnew() ? result : S_OK;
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
  // The tables must be those of the font that FindSfntGlyph returns, because a glyph number is
  // valid only within its own font.
  const Tables tables(FindSfntGlyph(code, glyph));
  if (!tables) return E_FAIL;
  if (glyph < 0) glyph = tables->GetGlyphIndexFromCmapCache(code);
  SfntLongMetric metric;
  // A font may hold fewer long metrics than glyphs, the last advance then serving for the rest.
  // With 3 metrics glyph 500 reads entry 2.
  if (FAILED(tables->ReadLongHorMetric(std::min(glyph, tables->GetNumberOfHMetrics() - 1), metric)))
    return E_FAIL;
  header.advanceWidth = metric.advance;
  header.leftSideBearing = metric.sideBearing;
  if (!HasGlyphBounds(*tables)) return E_FAIL;
  if (FAILED(tables->ReadGlyphXBounds(glyph, xMax, xMin))) return S_OK;
  // With bearing 50, xMin 50 and xMax 550 the extent is 550; an advance of 600 then leaves 50 on
  // the right. If the bounds can't be read, both fields stay as they were and the result is still
  // S_OK.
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
  if (!HasGlyphBounds(*tables)) return E_FAIL;
  int yMax, yMin;
  if (FAILED(tables->ReadGlyphYBounds(glyph, yMax, yMin))) return S_OK;
  // The same sum from the top: bearing 100, yMin -200 and yMax 700 give 1000, and an advance of
  // 1100 leaves 100 at the bottom.
  header.yExtent = static_cast<int16_t>(header.topSideBearing - yMin + yMax);
  header.bottomSideBearing = static_cast<int16_t>(header.advanceHeight - header.yExtent);
  return S_OK;
}

HRESULT QORFont::GetPrintFontMetrics(int& ascender, int& descender, int& capHeight, int& stemWidth,
                                     int& firstChar, int& lastChar, int& count, int*& widths) {
  QORFontMetrics metrics;
  // Set before the call because GetFontMetrics leaves some fields alone, for stroke fonts all of
  // them.
  metrics.firstChar = metrics.lastChar = ' ';
  metrics.stemWidth = 80;
  const HRESULT result = GetFontMetrics(metrics);
  // Takes over the array before the result is tested, so that it is freed on failure too.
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
  if (!tables) return Tables::sReadsFilesAnew() ? E_FAIL : S_OK;
  if (!tables->HasSfntTable(SfntCmap)) return E_FAIL;
  // From here on the count is one of character codes, no longer of glyph widths.
  count = lastChar + 1;
  // Indexed by code from 0 and owned by the caller. With the range 32 to 255 it has 256 entries,
  // of which 0 to 31 stay zero, as do codes whose glyph lies beyond the widths read.
  widths = new int[static_cast<size_t>(count)]();
  for (int code = firstChar; code <= lastChar; ++code) {
    const int glyph = tables->GetGlyphIndexFromCmapCache(static_cast<char16_t>(code));
    if (glyph < metrics.numberOfWidths) widths[code] = glyphWidths[static_cast<size_t>(glyph)];
  }
  return S_OK;
}
