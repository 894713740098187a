// Maps a font file and reads its headers.
#include "System/QORFiles.h"
#include "opentype/GposRecord.h"
#include "opentype/SfntFontData.h"

namespace {

// In the order of SfntTable.
constexpr const char* Tags[] = {"CFF ", "cmap", "GDEF", "glyf", "GPOS", "GSUB", "head", "hhea", "hmtx",
                                "kern", "loca", "maxp", "name", "OS/2", "PCLT", "post", "vhea", "vmtx"};
// Tags and SfntTable are matched by index alone. This check catches a table added to only one of
// them, but not two entries in a different order.
static_assert(std::size(Tags) == SfntTableCount);

}  // namespace

SfntFontData::SfntFontData() = default;

SfntFontData::~SfntFontData() = default;

// The path is needed only for the first full load. Once loaded is set, the call returns before
// opening anything, whatever path or faceOffset it is given.
HRESULT SfntFontData::LoadSfntFontFile(const char* path, uint32_t faceOffset) {
  if (!path) return E_FAIL;
  if (loaded) return S_OK;
  const QORFileHolder stream(QOROpenFile(path, "rb"));
  return LoadSfntTableDirectory(stream.get(), faceOffset);
}

// Works in two stages, so that an object with only its headers read can be completed by a later
// call. The headers must come first, because the steps after them read from the slices in tables.
// The stream may not be null even when the file is already mapped, as LoadSfntHeaders tests it
// before anything else.
HRESULT SfntFontData::LoadSfntTableDirectory(FILE* stream, uint32_t faceOffset) {
  if (FAILED(LoadSfntHeaders(stream, faceOffset))) return E_FAIL;
  if (loaded) return S_OK;
  // The 16-bit number at byte 4 of GDEF is an offset that counts from the start of GDEF itself.
  glyphClassDef = ClassDefinition(tables[SfntGDEF].Subtable(tables[SfntGDEF].U16(4)));
  gpos = GposRecord::LoadGposFeatures(tables[SfntGPOS]);
  ReadKernPairs();
  loaded = true;
  return S_OK;
}

HRESULT SfntFontData::LoadSfntHeaders(FILE* stream, uint32_t faceOffset) {
  if (!stream) return E_FAIL;
  // A file that is already mapped is kept and faceOffset is then ignored, so an object stays with
  // the face it was first read for. After a failed mapping file is still empty, and the next call
  // tries again.
  if (!file.IsEmpty()) return S_OK;
  const std::span bytes = mapping.Map(stream);
  file = SfntBytes(bytes.data(), bytes.size());
  if (file.IsEmpty()) return E_FAIL;
  // The directory fills tables, which the other steps read. ReadHeadFields has to precede
  // ReadLocaTable, which needs numGlyphs and indexToLocFormat.
  ReadDirectory(faceOffset);
  ReadHeadFields();
  ReadCmapTable();
  ReadLocaTable();
  ReadHmtxTable();
  ReadVmtxTable();
  ReadOS2Fields();
  ReadPostFields();
  ReadNameTableRecords();
  return S_OK;
}

// The faceOffset only finds the directory; the offsets in its entries count from the start of the
// file, so the slices are cut from file and not from directory. Entry 2, for example, starts 12 +
// 16 * 2 = 44 bytes behind faceOffset, with its tag at byte 0, its offset at 8 and its length at
// 12. If a tag occurs twice, the later entry wins.
void SfntFontData::ReadDirectory(uint32_t faceOffset) {
  constexpr size_t headerSize = 12, entrySize = 16;
  const SfntBytes directory = file.From(faceOffset);
  for (size_t i = 0, numTables = directory.U16(4); i < numTables; ++i) {
    const SfntBytes entry = directory.From(headerSize + entrySize * i);
    // The number of entries comes from the file and may promise more than it holds, so the loop
    // ends at the first entry that is cut short.
    if (entry.GetSize() < entrySize) break;
    for (size_t table = 0; table < SfntTableCount; ++table) {
      if (entry.U32(0) == MakeSfntTag(Tags[table])) tables[table] = file.From(entry.U32(8), entry.U32(12));
    }
  }
}

void SfntFontData::ReadHeadFields() {
  numGlyphs = tables[SfntMaxp].U16(4);
  unitsPerEm = tables[SfntHead].U16(18);
  indexToLocFormat = tables[SfntHead].U16(50);
  pcltPitch = tables[SfntPCLT].U16(8);
}

void SfntFontData::ReadCmapTable() {
  cmap = CharacterMap(tables[SfntCmap]);
}

void SfntFontData::ReadLocaTable() {
  // Without a head table indexToLocFormat means nothing, so neither array is set. The same holds
  // for a format other than 0 and 1.
  if (!HasSfntTable(SfntHead)) return;
  // A glyph's data ends where that of the next one starts, so there is one offset more than there
  // are glyphs: 100 glyphs need 101.
  if (indexToLocFormat == 0) locaShort = {tables[SfntLoca], 0, numGlyphs + 1u};
  if (indexToLocFormat == 1) locaLong = {tables[SfntLoca], 0, numGlyphs + 1u};
}

void SfntFontData::ReadHmtxTable() {
  const SfntBytes& header = tables[SfntHhea];
  ascender = header.I16(4);
  descender = header.I16(6);
  lineGap = header.I16(8);
  // Only so many glyphs have an advance of their own in hmtx; those after them share the last one.
  const size_t numberOfHMetrics = header.U16(34);
  hMetrics = {tables[SfntHmtx], 0, numberOfHMetrics};
}

void SfntFontData::ReadVmtxTable() {
  const SfntBytes& header = tables[SfntVhea];
  vertTypoAscender = header.I16(4);
  vertTypoDescender = header.I16(6);
  const size_t numOfLongVerMetrics = header.U16(34);
  vMetrics = {tables[SfntVmtx], 0, numOfLongVerMetrics};
}

void SfntFontData::ReadOS2Fields() {
  const SfntBytes& table = tables[SfntOS2];
  xAvgCharWidth = table.U16(2);
  usWeightClass = table.U16(4);
  usWidthClass = table.U16(6);
  for (size_t i = 0; i < ulUnicodeRange.size(); ++i) ulUnicodeRange[i] = table.U32(42 + 4 * i);
  fsSelection = table.U16(62);
  usFirstCharIndex = table.U16(64);
  usLastCharIndex = table.U16(66);
  usWinAscent = table.I16(74);
  usWinDescent = table.I16(76);
}

void SfntFontData::ReadPostFields() {
  const SfntBytes& table = tables[SfntPost];
  post.italicAngle = table.I16(4);
  post.underlinePosition = table.I16(8);
  post.underlineThickness = table.I16(10);
  post.isFixedPitch = table.U32(12);
}

void SfntFontData::ReadNameTableRecords() {
  const SfntBytes& table = tables[SfntName];
  const size_t nameCount = table.U16(2);
  nameRecords = {table, 6, nameCount};
  // The offsets of the texts in the name records count from here, not from the start of the table.
  nameTexts = table.From(table.U16(4));
}

// Those of the first subtable. Not every font sorts them as it should.
void SfntFontData::ReadKernPairs() {
  const SfntBytes& table = tables[SfntKern];
  constexpr int knownVersion = 0;
  if (table.U16(0) != knownVersion) return;
  // The pairs follow 4 bytes of table header, 6 of subtable header and 8 that begin with the
  // number of pairs: 4 + 6 = 10 for that number, and 10 + 8 = 18 for the first pair.
  kernPairs = {table, 18, table.U16(10)};
  for (size_t i = 1; i < kernPairs.GetCount() && areKernPairsSorted; ++i) {
    const SfntKernPair a = kernPairs[i - 1], b = kernPairs[i];
    // Orders by the left glyph, then by the right one. (5, 9) before (6, 2) is sorted; (5, 9)
    // before (5, 3) is not, and ends the loop. Equal neighbours count as sorted.
    areKernPairsSorted = std::pair(a.left, a.right) <= std::pair(b.left, b.right);
  }
}
