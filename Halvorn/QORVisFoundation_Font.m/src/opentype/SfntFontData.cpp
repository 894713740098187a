#include "opentype/SfntFontData.h"

#include <string>

#include "opentype/GposRecord.h"

namespace {

enum Platform { UnicodePlatform = 0, MacintoshPlatform = 1, WindowsPlatform = 3 };

QORUnicodeString ReadText(const SfntBytes& bytes, int platform) {
  std::u16string text;
  if (platform == MacintoshPlatform) {
    text.assign(bytes.GetData(), bytes.GetData() + bytes.GetSize());
  } else {
    for (size_t i = 0; bytes.Has(i, 2); i += 2) text += static_cast<char16_t>(bytes.U16(i));
  }
  QORUnicodeString result;
  result.BuildFromUCChar(text.data(), static_cast<int>(text.size()));
  return result;
}

HRESULT ReadLongMetric(const SfntArray<SfntLongMetric>& metrics, int glyph, SfntLongMetric& metric) {
  if (glyph < 0 || static_cast<size_t>(glyph) >= metrics.GetCount()) return E_FAIL;
  metric = metrics[static_cast<size_t>(glyph)];
  return S_OK;
}

uint32_t GetKernKey(int left, int right) {
  return static_cast<uint32_t>(left) << 16 | static_cast<uint32_t>(right);
}

}  // namespace

HRESULT SfntFontData::GetSfntTableOffset(SfntTable table, uint32_t& offset) const {
  if (!HasSfntTable(table)) return E_FAIL;
  offset = static_cast<uint32_t>(tables[table].GetData() - file.GetData());
  return S_OK;
}

HRESULT SfntFontData::ReadHorizontalHeader(QORFontHorHeader& header) const {
  if (!tables[SfntHhea].Has(10, sizeof(header))) return E_FAIL;
  header = tables[SfntHhea].Read<QORFontHorHeader>(10);
  return S_OK;
}

HRESULT SfntFontData::ReadVerticalHeader(QORFontVerHeader& header) const {
  if (!tables[SfntVhea].Has(10, sizeof(header))) return E_FAIL;
  header = tables[SfntVhea].Read<QORFontVerHeader>(10);
  return S_OK;
}

HRESULT SfntFontData::ReadFontMetricsFields(OTFMetricsStruct& metrics, bool vertical) const {
  constexpr int italic = 1, underlined = 2, struckOut = 16;
  if (!HasSfntTable(SfntOS2)) return E_FAIL;
  metrics.avgCharWidth = xAvgCharWidth;
  metrics.italic = fsSelection & italic;
  metrics.underlined = fsSelection & underlined;
  metrics.struckOut = fsSelection & struckOut;
  metrics.firstChar = usFirstCharIndex;
  metrics.lastChar = usLastCharIndex;
  metrics.ascent = usWinAscent;
  metrics.descent = usWinDescent;
  if (!HasSfntTable(SfntHead)) return E_FAIL;
  metrics.height = metrics.ascent + metrics.descent;
  metrics.internalLeading = metrics.height - unitsPerEm;
  if (!HasSfntTable(SfntHhea)) return E_FAIL;
  if (vertical && HasSfntTable(SfntVhea)) {
    metrics.ascent = vertTypoAscender;
    metrics.descent = vertTypoDescender;
    metrics.height = metrics.ascent - metrics.descent;
  }
  metrics.externalLeading = std::max(0, ascender - descender + lineGap - metrics.ascent - metrics.descent);
  metrics.pitch = pcltPitch;
  return HasSfntTable(SfntPCLT) ? S_OK : E_FAIL;
}

HRESULT SfntFontData::ReadOS2WeightWidth(int& weight, int& width, uint32_t* unicodeRange) const {
  if (!HasSfntTable(SfntOS2)) return E_FAIL;
  weight = usWeightClass;
  width = usWidthClass;
  if (unicodeRange) std::copy(ulUnicodeRange.begin(), ulUnicodeRange.end(), unicodeRange);
  return S_OK;
}

HRESULT SfntFontData::ReadPanose(QORFontPanose& values) const {
  const SfntBytes panose = tables[SfntOS2].From(32, 10);
  if (panose.GetSize() < 10) return E_FAIL;
  values = {panose.U8(0), panose.U8(1), panose.U8(2), panose.U8(3), panose.U8(4),
            panose.U8(5), panose.U8(6), panose.U8(7), panose.U8(8), panose.U8(9)};
  return S_OK;
}

bool SfntFontData::IsForSymbols() const {
  constexpr int noFit = 1, pictorial = 5;  // kinds of families
  QORFontPanose panose;
  ReadPanose(panose);
  return cmap.IsForSymbols() || panose.familyType == noFit || panose.familyType == pictorial;
}

HRESULT SfntFontData::ReadPostScriptInfo(QORFontPostScriptInfo& info) const {
  info = post;
  return HasSfntTable(SfntPost) ? S_OK : E_FAIL;
}

HRESULT SfntFontData::ReadNameTableStrings(QORFontNames& names, bool anyPlatform) const {
  constexpr int english = 0x409;
  QORUnicodeString* const fields[] = {&names.notice,         &names.familyName, &names.subfamilyName,
                                      &names.uniqueId,       &names.fullName,   &names.version,
                                      &names.postScriptName, &names.trademark};
  if (!HasSfntTable(SfntName)) return E_FAIL;
  // The best record of each name: the last one for Windows, else the first of the others.
  NameRecord chosen[std::size(fields)] = {};
  for (size_t i = 0; i < nameRecords.GetCount(); ++i) {
    const NameRecord record = nameRecords[i];
    if (record.nameID >= std::size(fields)) continue;
    const bool isOther = record.platformID == UnicodePlatform || record.platformID == MacintoshPlatform;
    if ((record.platformID == WindowsPlatform && record.languageID == english) ||
        (anyPlatform && isOther && chosen[record.nameID].length == 0)) {
      chosen[record.nameID] = record;
    }
  }
  for (const NameRecord& record : chosen) {
    if (record.length == 0) continue;
    *fields[record.nameID] = ReadText(nameTexts.From(record.offset, record.length), record.platformID);
  }
  return S_OK;
}

int SfntFontData::GetGlyphIndexFromCmapCache(char16_t code) const {
  const int glyph = cmap.FindGlyph(code);
  return glyph < numGlyphs ? glyph : 0;
}

HRESULT SfntFontData::GetGlyphIndicesForRange(int* glyphs, unsigned first, unsigned last) const {
  if (!glyphs || cmap.IsEmpty()) return E_FAIL;
  for (unsigned number = first; number < std::min(last, 0x10000u); ++number) {
    const auto code = static_cast<char16_t>(number);
    if (const int glyph = GetGlyphIndexFromCmapCache(code)) glyphs[cmap.Fold(code)] = glyph;
  }
  return S_OK;
}

HRESULT SfntFontData::ReadLongHorMetric(int glyph, SfntLongMetric& metric) const {
  return ReadLongMetric(hMetrics, glyph, metric);
}

HRESULT SfntFontData::ReadLongVerMetric(int glyph, SfntLongMetric& metric) const {
  return ReadLongMetric(vMetrics, glyph, metric);
}

uint16_t SfntFontData::GetAdvanceWidth(int glyph) const {
  SfntLongMetric metric{};
  ReadLongHorMetric(std::min(glyph, GetNumberOfHMetrics() - 1), metric);
  return metric.advance;
}

HRESULT SfntFontData::ReadAdvanceWidths(uint16_t& count, int32_t*& widths) const {
  if (!HasSfntTable(SfntMaxp)) return E_FAIL;
  count = numGlyphs;
  widths = new int32_t[count];
  for (int i = 0; i < count; ++i) widths[i] = GetAdvanceWidth(i);
  return hMetrics.IsEmpty() ? E_FAIL : S_OK;
}

bool SfntFontData::ReadLocaEntry(int glyph, uint32_t& offset) const {
  const auto entry = static_cast<size_t>(glyph);
  if (entry < locaShort.GetCount()) {
    offset = 2u * locaShort[entry];
    return true;
  }
  offset = locaLong[entry];
  return entry < locaLong.GetCount();
}

SfntBytes SfntFontData::GetGlyphData(int glyph) const {
  uint32_t begin, end;
  if (!ReadLocaEntry(glyph, begin) || !ReadLocaEntry(glyph + 1, end) || end <= begin) return {};
  return tables[SfntGlyf].From(begin, end - begin);
}

bool SfntFontData::ReadGlyphHeader(int glyph, SfntGlyphHeader& header) const {
  uint32_t offset;
  if (glyph >= numGlyphs || !HasSfntTable(SfntGlyf) || !ReadLocaEntry(glyph, offset)) return false;
  header = tables[SfntGlyf].Read<SfntGlyphHeader>(offset);
  if (header.numberOfContours == 0) header = {};
  return true;
}

HRESULT SfntFontData::ReadGlyphXBounds(int glyph, int& xMax, int& xMin) const {
  SfntGlyphHeader header;
  if (!ReadGlyphHeader(glyph, header)) return E_FAIL;
  xMax = header.xMax, xMin = header.xMin;
  return S_OK;
}

HRESULT SfntFontData::ReadGlyphYBounds(int glyph, int& yMax, int& yMin) const {
  SfntGlyphHeader header;
  if (!ReadGlyphHeader(glyph, header)) return E_FAIL;
  yMax = header.yMax, yMin = header.yMin;
  return S_OK;
}

HRESULT SfntFontData::ReadGlyphExtentAndAdvance(int glyph, int& top, int& bottom, int& advance) const {
  if (hMetrics.IsEmpty()) return E_FAIL;
  advance = GetAdvanceWidth(glyph);
  return ReadGlyphYBounds(glyph, top, bottom);
}

HRESULT SfntFontData::GetGdefGlyphClass(char16_t code, char& letter) const {
  constexpr char letters[] = {'b', 'l', 'm', 'c'};
  const unsigned value = glyphClassDef.GetClass(GetGlyphIndexFromCmapCache(code));
  if (value == 0) return E_FAIL;
  if (value <= std::size(letters)) letter = letters[value - 1];
  return S_OK;
}

int SfntFontData::GetKernPairValue(char16_t left, char16_t right) const {
  const size_t count = kernPairs.GetCount();
  if (count == 0) return 0;
  const uint32_t key = GetKernKey(GetGlyphIndexFromCmapCache(left), GetGlyphIndexFromCmapCache(right));
  const auto getKey = [](const SfntKernPair& pair) { return GetKernKey(pair.left, pair.right); };
  size_t place = 0;
  if (areKernPairsSorted) {
    place = kernPairs.FindLowerBound(key, getKey);
  } else {
    while (place < count && getKey(kernPairs[place]) != key) ++place;
  }
  return getKey(kernPairs[place]) == key ? kernPairs[place].value : 0;
}

HRESULT SfntFontData::GetLoadedGPOSInfo(char16_t first, char16_t second, GPOSInfo& firstAdjust,
                                        GPOSInfo& secondAdjust, const char* scriptTag,
                                        bool& markAttachment) const {
  if (!gpos || !scriptTag) return E_FAIL;
  GposPair pair{GetGlyphIndexFromCmapCache(first), GetGlyphIndexFromCmapCache(second), '\0', firstAdjust,
                secondAdjust};
  if (pair.first == 0) return E_FAIL;
  GetGdefGlyphClass(first, pair.firstClass);
  return gpos->PositionPair(pair, scriptTag, markAttachment);
}

int SfntFontData::AttachMark(std::u16string_view letter, char16_t mark, const char* scriptTag,
                             GPOSInfo& onCarrier, GPOSInfo& onMark) const {
  if (!gpos || !scriptTag) return -1;
  std::vector<GposCarrier> carriers;
  for (const char16_t code : letter)
    carriers.push_back({GetGlyphIndexFromCmapCache(code), carriers.empty() ? 'b' : 'm'});
  return gpos->AttachMark(carriers, GetGlyphIndexFromCmapCache(mark), scriptTag, onCarrier, onMark);
}
