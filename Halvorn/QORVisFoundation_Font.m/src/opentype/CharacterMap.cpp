/*
 * Picks one segmented subtable of a "cmap" table when constructed and lays four parallel arrays
 * over it. Each lookup then searches the ends of the segments and turns the code into a glyph by
 * the number or the list of its segment. In symbol fonts, codes below 0x100 first move up to
 * U+F000.
 */
#include "opentype/CharacterMap.h"

#include <functional>

namespace {

constexpr char16_t SymbolPage = 0xF000;

struct EncodingRecord {
  uint16_t platformID, encodingID;
  uint16_t offsetHigh, offsetLow;
};

}  // namespace

CharacterMap::CharacterMap(const SfntBytes& table) {
  constexpr int windows = 3, symbols = 0, unicode = 1, segmented = 4;
  const auto records = SfntArray<EncodingRecord>::Counted(table, 2);
  SfntBytes chosen;
  for (size_t i = 0, numTables = records.GetCount(); i < numTables; ++i) {
    const EncodingRecord record = records[i];
    if (record.platformID != windows || (record.encodingID != symbols && record.encodingID != unicode))
      continue;
    const SfntBytes subtable = table.Subtable(size_t{record.offsetHigh} << 16 | record.offsetLow);
    if (subtable.U16(0) != segmented) continue;
    chosen = subtable;
    isSymbolFont = record.encodingID == symbols;
    // A Unicode subtable ends the search; one for symbols gives way to a later match.
    if (!isSymbolFont) break;
  }
  segCount = chosen.U16(6) / 2u;
  endCode = {chosen, 14, segCount};
  // Two bytes lie between these arrays: with 3 segments the ends fill bytes 14 to 19, and the
  // starts begin at 22.
  startCode = {chosen, 16 + 2 * segCount, segCount};
  idDelta = {chosen, 16 + 4 * segCount, segCount};
  idRangeOffset = {chosen, 16 + 6 * segCount, chosen.GetSize()};
  if (idRangeOffset.GetCount() < segCount) *this = {};
}

char16_t CharacterMap::Fold(char16_t code) const {
  const bool isSymbol = isSymbolFont && code >= SymbolPage + 0x20 && code <= SymbolPage + 0xFF;
  return isSymbol ? static_cast<char16_t>(code - SymbolPage) : code;
}

int CharacterMap::FindGlyph(char16_t code) const {
  return FindInSegments(isSymbolFont && code < 0x100 ? static_cast<char16_t>(code + SymbolPage) : code);
}

int CharacterMap::FindInSegments(char16_t code) const {
  constexpr uint16_t none = 0xFFFF;
  const size_t segment = endCode.FindLowerBound(code, std::identity());
  if (code == none || segment == segCount || code < startCode[segment]) return 0;
  const uint16_t offset = idRangeOffset[segment];  // in bytes, from where it stands
  if (offset == none) return 0;
  // Halving turns bytes into entries: in segment 2, offset 4 and the fourth character lead to
  // entry 2 + 2 + 3 = 7.
  const int glyph = offset == 0 ? code : idRangeOffset[segment + offset / 2u + (code - startCode[segment])];
  // The sum wraps at 16 bits: 65 + 65507 gives 36. A 0 from the list means no glyph and takes no
  // delta.
  return glyph == 0 && offset != 0 ? 0 : (glyph + idDelta[segment]) & 0xFFFF;
}
