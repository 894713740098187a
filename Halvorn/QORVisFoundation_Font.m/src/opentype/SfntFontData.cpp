#include "opentype/SfntFontData.h"

#include <cstring>
#include <fcntl.h>
#include <string>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "fonts/QORFontMetrics.h"

namespace {

// In the order of SfntTable.
constexpr const char* Tags[] = {"CFF ", "cmap", "GDEF", "glyf", "GPOS", "GSUB", "head", "hhea", "hmtx",
                                "kern", "loca", "maxp", "name", "OS/2", "PCLT", "post", "vhea", "vmtx"};
static_assert(std::size(Tags) == SfntTableCount);

// Maps a file for reading; null when that can't be done.
void* MapFile(const char* path, size_t& size) {
  const int file = open(path, O_RDONLY | O_CLOEXEC);
  if (file < 0) return nullptr;
  struct stat info;
  void* map = MAP_FAILED;
  if (fstat(file, &info) == 0 && S_ISREG(info.st_mode) && info.st_size > 0) {
    size = static_cast<size_t>(info.st_size);
    map = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
  }
  close(file);
  return map == MAP_FAILED ? nullptr : map;
}

// A segmented map (format 4): arrays of the segments' last and first characters, then of a number to add to
// them and of places in a list of glyphs.
int FindInSegments(const SfntBytes& map, unsigned code) {
  const size_t count = map.U16(6) / 2u;
  const size_t ends = 14, starts = ends + 2 * count + 2, deltas = starts + 2 * count;
  const size_t offsets = deltas + 2 * count;
  size_t low = 0, high = count;
  while (low < high) {
    const size_t middle = (low + high) / 2;
    if (map.U16(ends + 2 * middle) < code) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  const size_t start = map.U16(starts + 2 * low);
  if (low == count || code < start) return 0;
  const unsigned delta = map.U16(deltas + 2 * low);
  const size_t place = offsets + 2 * low, offset = map.U16(place);
  if (offset == 0) return (code + delta) & 0xFFFF;
  if (offset == 0xFFFF) return 0;
  const unsigned glyph = map.U16(place + offset + 2 * (code - start));
  return glyph == 0 ? 0 : (glyph + delta) & 0xFFFF;
}

QORUnicodeString ReadText(const SfntBytes& bytes) {
  std::u16string text;
  for (size_t i = 0; i + 1 < bytes.GetSize(); i += 2) text += static_cast<char16_t>(bytes.U16(i));
  QORUnicodeString result;
  result.BuildFromUCChar(text.data(), static_cast<int>(text.size()));
  return result;
}

}  // namespace

SfntFontData::~SfntFontData() {
  if (_file) munmap(_file, _fileSize);
}

HRESULT SfntFontData::LoadSfntFontFile(const char* path, uint32_t faceOffset) {
  if (!path) return E_FAIL;
  if (_file) return S_OK;
  _file = MapFile(path, _fileSize);
  if (!_file) return E_FAIL;
  ReadDirectory({static_cast<const unsigned char*>(_file), _fileSize}, faceOffset);
  _numGlyphs = GetTable(SfntMaxp).U16(4);
  FindCharacterMap();
  return S_OK;
}

void SfntFontData::ReadDirectory(const SfntBytes& file, uint32_t offset) {
  const size_t count = file.U16(size_t{offset} + 4);
  for (size_t i = 0; i < count; ++i) {
    const SfntBytes record = file.From(offset + 12 + 16 * i, 16);
    if (record.GetSize() < 16) break;
    for (size_t table = 0; table < SfntTableCount; ++table) {
      if (memcmp(record.GetData(), Tags[table], 4) == 0)
        _tables[table] = file.From(record.U32(8), record.U32(12));
    }
  }
}

void SfntFontData::FindCharacterMap() {
  constexpr int Windows = 3, Symbols = 0, Unicode = 1, Segmented = 4;
  const SfntBytes& table = GetTable(SfntCmap);
  const size_t count = table.U16(2);
  for (size_t record = 4; record < 4 + 8 * count && table.Has(record, 8); record += 8) {
    const int encoding = table.U16(record + 2);
    if (table.U16(record) != Windows || (encoding != Symbols && encoding != Unicode)) continue;
    const SfntBytes map = table.From(table.U32(record + 4));
    if (map.U16(0) != Segmented) continue;
    _characterMap = map;
    _isSymbolFont = encoding == Symbols;
    if (!_isSymbolFont) return;
  }
}

int SfntFontData::GetGlyphIndex(char16_t code) const {
  if (_characterMap.IsEmpty() || code == 0xFFFF) return 0;
  // Texts may name symbols by their byte alone.
  if (_isSymbolFont && code < 0x100) code = static_cast<char16_t>(code + 0xF000);
  const int glyph = FindInSegments(_characterMap, code);
  return glyph < _numGlyphs ? glyph : 0;
}

char SfntFontData::GetGdefGlyphClass(int glyph) const {
  const SfntBytes& table = GetTable(SfntGDEF);
  const unsigned value =
      table.U16(4) ? FindSfntClass(table.From(table.U16(4)), static_cast<unsigned>(glyph)) : 0;
  return value < 5 ? "\0blmc"[value] : '\0';
}

int SfntFontData::GetKernPairValue(int left, int right) const {
  const SfntBytes& table = GetTable(SfntKern);
  constexpr int CurrentVersion = 0;
  if (table.U16(0) != CurrentVersion) return 0;
  const uint32_t pair = static_cast<uint32_t>(left) << 16 | static_cast<uint16_t>(right);
  constexpr size_t pairs = 18;
  size_t low = 0, high = table.U16(10);
  while (low < high) {
    const size_t middle = (low + high) / 2, record = pairs + 6 * middle;
    const uint32_t found = table.Has(record, 6) ? table.U32(record) : UINT32_MAX;
    if (found == pair) return table.I16(record + 4);
    if (found < pair) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return 0;
}

bool SfntFontData::GetGlyphOffsets(int glyph, uint32_t& begin, uint32_t& end) const {
  if (glyph < 0 || glyph >= _numGlyphs) return false;
  const SfntBytes& locations = GetTable(SfntLoca);
  const auto place = static_cast<size_t>(glyph);
  switch (GetTable(SfntHead).U16(50)) {
    case 0:
      begin = 2 * uint32_t{locations.U16(2 * place)};
      end = 2 * uint32_t{locations.U16(2 * place + 2)};
      return locations.Has(2 * place, 4);
    case 1:
      begin = locations.U32(4 * place);
      end = locations.U32(4 * place + 4);
      return locations.Has(4 * place, 8);
    default:
      return false;
  }
}

SfntBytes SfntFontData::GetGlyphData(int glyph) const {
  uint32_t begin, end;
  return GetGlyphOffsets(glyph, begin, end) && begin < end ? GetTable(SfntGlyf).From(begin, end - begin)
                                                           : SfntBytes();
}

SfntBytes SfntFontData::GetGlyphHeader(int glyph) const {
  uint32_t begin, end;
  return GetGlyphOffsets(glyph, begin, end) ? GetTable(SfntGlyf).From(begin, 10) : SfntBytes();
}

SfntBytes SfntFontData::GetLongMetric(SfntTable header, SfntTable metrics, int glyph) const {
  const int count = GetTable(header).U16(34);
  if (glyph < 0 || count == 0) return {};
  // Glyphs at the end share the last width.
  return GetTable(metrics).From(4 * static_cast<size_t>(std::min(glyph, count - 1)), 4);
}

HRESULT SfntFontData::ReadGlyphExtentAndAdvance(int glyph, int& top, int& bottom, int& advance) const {
  advance = GetAdvanceWidth(glyph);
  if (glyph < 0 || glyph >= _numGlyphs || !HasSfntTable(SfntGlyf)) return E_FAIL;
  const SfntBytes header = GetGlyphHeader(glyph);
  top = header.I16(8);
  bottom = header.I16(4);
  return S_OK;
}

HRESULT SfntFontData::ReadHorizontalHeader(QORFontHorHeader& header) const {
  const SfntBytes& table = GetTable(SfntHhea);
  header = {table.U16(10), table.I16(12), table.I16(14), table.I16(16)};
  return table.Has(10, 8) ? S_OK : E_FAIL;
}

HRESULT SfntFontData::ReadVerticalHeader(QORFontVerHeader& header) const {
  const SfntBytes& table = GetTable(SfntVhea);
  header = {table.U16(10), table.I16(12), table.I16(14), table.I16(16)};
  return table.Has(10, 8) ? S_OK : E_FAIL;
}

HRESULT SfntFontData::ReadFontMetricsFields(OTFMetricsStruct& metrics, bool vertical) const {
  const SfntBytes &os2 = GetTable(SfntOS2), &header = GetTable(SfntHhea), &columns = GetTable(SfntVhea);
  if (!os2.Has(74, 4)) return E_FAIL;
  metrics.avgCharWidth = os2.U16(2);
  const int selection = os2.U16(62);
  metrics.italic = selection & 1;
  metrics.underlined = selection & 2;
  metrics.struckOut = selection & 16;
  metrics.firstChar = os2.U16(64);
  metrics.lastChar = os2.U16(66);
  metrics.ascent = os2.I16(74);
  metrics.descent = os2.I16(76);
  metrics.height = metrics.ascent + metrics.descent;
  if (!HasSfntTable(SfntHead)) return E_FAIL;
  metrics.internalLeading = metrics.height - GetUnitsPerEm();
  if (!header.Has(4, 6)) return E_FAIL;
  if (vertical && columns.Has(4, 4)) {
    metrics.ascent = columns.I16(4);
    metrics.descent = columns.I16(6);
    metrics.height = metrics.ascent - metrics.descent;
  }
  const int lineHeight = header.I16(4) - header.I16(6) + header.I16(8);
  metrics.externalLeading = std::max(0, lineHeight - metrics.ascent - metrics.descent);
  metrics.pitch = GetTable(SfntPCLT).U16(8);
  return HasSfntTable(SfntPCLT) ? S_OK : E_FAIL;
}

HRESULT SfntFontData::ReadOS2WeightWidth(int& weight, int& width) const {
  const SfntBytes& table = GetTable(SfntOS2);
  if (!table.Has(4, 4)) return E_FAIL;
  weight = table.U16(4);
  width = table.U16(6);
  return S_OK;
}

HRESULT SfntFontData::ReadPanose(QORFontPanose& panose) const {
  const SfntBytes table = GetTable(SfntOS2).From(32, 10);
  panose = {table.U8(0), table.U8(1), table.U8(2), table.U8(3), table.U8(4),
            table.U8(5), table.U8(6), table.U8(7), table.U8(8), table.U8(9)};
  return table.GetSize() == 10 ? S_OK : E_FAIL;
}

HRESULT SfntFontData::ReadPostScriptInfo(QORFontPostScriptInfo& info) const {
  const SfntBytes& table = GetTable(SfntPost);
  info = {static_cast<float>(table.I16(4)), table.I16(8), table.I16(10), table.U32(12)};
  return table.Has(4, 12) ? S_OK : E_FAIL;
}

HRESULT SfntFontData::ReadNameTableStrings(QORFontNames& names) const {
  constexpr int Windows = 3, English = 0x409;
  QORUnicodeString* const fields[] = {&names.notice,         &names.familyName, &names.subfamilyName,
                                      &names.uniqueId,       &names.fullName,   &names.version,
                                      &names.postScriptName, &names.trademark};
  const SfntBytes& table = GetTable(SfntName);
  if (!table.Has(0, 6)) return E_FAIL;
  const SfntBytes texts = table.From(table.U16(4));
  const size_t count = table.U16(2);
  for (size_t i = 0; i < count; ++i) {
    const SfntBytes record = table.From(6 + 12 * i, 12);
    if (record.GetSize() < 12) return E_FAIL;
    const size_t field = record.U16(6);
    if (record.U16(0) != Windows || record.U16(4) != English || field >= std::size(fields)) continue;
    *fields[field] = ReadText(texts.From(record.U16(10), record.U16(8)));
  }
  return S_OK;
}

HRESULT SfntFontData::ReadAdvanceWidths(uint16_t& count, int32_t*& widths) const {
  if (!HasSfntTable(SfntMaxp)) return E_FAIL;
  count = _numGlyphs;
  widths = new int32_t[count];
  for (int i = 0; i < count; ++i) widths[i] = GetAdvanceWidth(i);
  return HasSfntTable(SfntHmtx) ? S_OK : E_FAIL;
}
