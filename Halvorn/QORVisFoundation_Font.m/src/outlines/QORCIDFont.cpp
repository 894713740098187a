/*
 * Loads PostScript fonts whose glyphs are found by number (CID) instead of name. The text header
 * in front of the "StartData" mark is parsed for the character collection, the layout of the
 * binary part and the font's parts, each with its own matrix and subroutines. Characters become
 * CIDs through the collection's QORCMAP. Glyphs are then read from the file one at a time, through
 * the map of offsets behind the mark, so the constructor must have set _dataStart, the sizes and
 * _parts before any is loaded.
 */
#include "outlines/QORCIDFont.h"

#include <algorithm>

#include "System/QORFiles.h"
#include "fonts/QORFontReport.h"
#include "outlines/PostScriptText.h"
#include "outlines/QORPostScriptGlyph.h"

// Reads parts of a font file; nothing beyond its end.
class QORCIDFont::PartialFile {
 public:
  explicit PartialFile(const std::string& path) : _file(QOROpenFile(path.c_str(), "rb")) {
    if (!_file) QORThrowFontError(FoInNotReadable, path.c_str());
    fseek(_file.get(), 0, SEEK_END);
    // A failed ftell gives -1, which counts as an empty file.
    _size = static_cast<uint64_t>(std::max(ftell(_file.get()), 0L));
  }

  uint64_t GetSize() const { return _size; }
  bool Read(uint64_t offset, uint64_t count, std::string& bytes) const {
    // Compared by subtraction, as offset + count could overflow. It comes before the resize, so a
    // damaged count can't claim more memory than the file has bytes.
    if (offset > _size || count > _size - offset) return false;
    bytes.resize(count);
    return fseek(_file.get(), static_cast<long>(offset), SEEK_SET) == 0 &&
           fread(bytes.data(), 1, count, _file.get()) == count;
  }

 private:
  const QORFileHolder _file;
  uint64_t _size = 0;
};

namespace {

uint32_t ReadBigEndian(std::string_view bytes) {
  uint32_t value = 0;
  // Through unsigned char, or bytes from 0x80 on would be extended by their sign. Bytes 1 and 2
  // give 258; an empty text gives 0, which ReadGlyph uses when entries have no part number.
  for (const char byte : bytes) value = value << 8 | static_cast<unsigned char>(byte);
  return value;
}

// A name behind its slash.
std::string ReadName(std::string_view text, std::string_view key) {
  std::string_view value;
  return FindValue(text, key, value) ? std::string(TakeWord(value, "/ ")) : std::string();
}

std::string ReadString(std::string_view text, std::string_view key) {
  std::string_view value, found;
  if (FindValue(text, key, value)) FindBetween(value, '(', ')', found);
  return std::string(found);
}

std::vector<double> ReadNumbers(std::string_view text, std::string_view key) {
  std::string_view value;
  std::vector<double> numbers;
  if (FindValue(text, key, value)) FindNumbers(value, numbers);
  return numbers;
}

// First one matrix, then the other, both as PostScript writes them.
std::vector<double> Multiply(std::vector<double> a, std::vector<double> b) {
  // PostScript matrices have six numbers; the shift in the last two is dropped, and missing ones
  // become 0. {0.001, 0, 0, 0.001} followed by {1, 0, 0.2, 1} gives {0.001, 0, 0.0002, 0.001}.
  a.resize(4), b.resize(4);
  return {a[0] * b[0] + a[1] * b[2], a[0] * b[1] + a[1] * b[3], a[2] * b[0] + a[3] * b[2],
          a[2] * b[1] + a[3] * b[3]};
}

}  // namespace

// Returns the text before the mark, read in steps so that the glyph data needn't be loaded.
// dataStart is only set when the mark is found; otherwise all that could be read is returned.
std::string QORCIDFont::ReadCIDFontHeader(const std::string& path, uint32_t& dataStart) {
  constexpr std::string_view dataMark = "StartData";
  constexpr uint64_t step = 1 << 16;
  const PartialFile file(path);
  std::string header, more;
  while (header.size() < file.GetSize()) {
    if (!file.Read(header.size(), std::min(step, file.GetSize() - header.size()), more)) break;
    // Goes back by the mark's length, since it may lie across two steps.
    const size_t from = header.size() - std::min(header.size(), dataMark.size());
    header += more;
    const size_t mark = header.find(dataMark, from);
    if (mark == header.npos) continue;
    // One character separates the mark from the data: a mark at 5000 puts the data at 5010.
    dataStart = static_cast<uint32_t>(mark + dataMark.size() + 1);
    header.resize(mark);
    break;
  }
  return header;
}

QORCIDFont::Collection QORCIDFont::ParseCIDFontHeader(std::string_view header, const Entry& entry) {
  Collection collection;
  collection.fontName = ReadName(header, "/CIDFontName");
  if (collection.fontName.empty()) collection.fontName = sGetPlainName(entry.font);
  if (std::string registry = ReadString(header, "/Registry"); !registry.empty()) {
    collection.registry = std::move(registry);
  }
  if (std::string ordering = ReadString(header, "/Ordering"); !ordering.empty()) {
    collection.ordering = std::move(ordering);
  }
  // Writes to the font's shared header although the entry is const. A name that is already there
  // wins.
  if (entry.header.FullName.empty()) entry.header.FullName = ReadString(header, "/FullName");
  return collection;
}

// The order matters: the dictionary yields the parts whose subroutines are read next, and both are
// needed before SetCapHeight and SetDefaultGlyph draw glyphs. Without a map for the collection no
// character could be found, so the font is refused.
QORCIDFont::QORCIDFont(int fontIndex) : QORPostScriptFont(fontIndex) {
  const Entry entry = sInitializePostScriptStaticFontInformation(sFindPostScriptIndex(fontIndex));
  const std::string header = ReadCIDFontHeader(_fontFilePath, _dataStart);
  const Collection collection = ParseCIDFontHeader(header, entry);
  sReadAfmGeneralInformation(entry);
  // Also without metrics the glyphs keep their own widths: the font has no cell that they could share.
  _fontTextOverride = entry.header.IsVariablePitch != 0;
  _map = QORCMAP::sFind(collection.registry, collection.ordering);
  if (!_map) QORThrowFontError(FoInNoCMAPFile, _fontFilePath.c_str());
  ParseCIDFontDictionary(header);
  ReadAfmOtherInformation();
  ReadCIDSubroutines();
  SetCapHeight(entry.header.CapHeight);
  SetDefaultGlyph();
}

// Without a value from the metrics the letter H tells it, which takes a first guess to be drawn.
void QORCIDFont::SetCapHeight(uint16_t known) {
  const bool isKnown = known > 0 && known <= INT16_MAX;
  // Values above 32767 wouldn't fit the signed metrics and count as unknown. The guess stays when
  // the H gives no height.
  _fontMetrics[0] = _fontMetrics[1] = isKnown ? static_cast<int16_t>(known) : UsualCapHeight;
  if (isKnown) return;
  PrepareGlyphs(u"H", 1);
  if (const int16_t height = FindCapitalHeight()) _fontMetrics[0] = _fontMetrics[1] = height;
}

QORCIDFont::Part QORCIDFont::ParsePart(std::string_view text, const std::vector<double>& fontMatrix) {
  Part part;
  std::vector<double> matrix = ReadNumbers(text, "/FontMatrix");
  // A part's matrix is applied first, then the font's. If only one of them exists it is used
  // alone; with neither, part.matrix keeps its default, as do the values below whose keys are
  // missing.
  if (!fontMatrix.empty()) matrix = matrix.empty() ? fontMatrix : Multiply(matrix, fontMatrix);
  if (!matrix.empty()) sScaleFontMatrix(matrix, part.matrix);
  std::string_view value;
  if (FindValue(text, "/lenIV", value)) part.lenIV = ToInteger(value);
  if (FindValue(text, "/SubrMapOffset", value)) part.subroutineMap = static_cast<uint32_t>(ToInteger(value));
  if (FindValue(text, "/SDBytes", value)) part.offsetSize = ToInteger(value);
  if (FindValue(text, "/SubrCount", value)) part.subroutineCount = ToInteger(value);
  return part;
}

void QORCIDFont::ParseCIDFontDictionary(std::string_view header) {
  const std::vector<double> box = ReadNumbers(header, "/FontBBox");
  SetFontBox(box.empty() ? std::vector<double>{-200, -200, 1000, 1000} : box);

  std::string_view value;
  const auto read = [&](const char* key) {
    // Missing and negative numbers are refused alike.
    const int number = FindValue(header, key, value) ? ToInteger(value) : -1;
    if (number < 0) QORThrowFontError(FoInBadCIDHeader, _fontFilePath.c_str());
    return number;
  };
  _mapOffset = static_cast<uint32_t>(read("/CIDMapOffset"));
  _partSize = read("/FDBytes");
  _offsetSize = read("/GDBytes");
  _glyphCount = read("/CIDCount");
  const int partCount = read("/FDArray");
  constexpr int maxSize = 4;
  if (_partSize > maxSize || _offsetSize > maxSize)
    QORThrowFontError(FoInBadCIDHeader, _fontFilePath.c_str());
  // The scale may stand in the font's own matrix as well as in those of its parts.
  const size_t firstPart = header.find("/FDArray");
  // Only the text before the parts is searched, or the first part's matrix would be taken for the
  // font's and applied twice.
  const std::vector<double> matrix = ReadNumbers(header.substr(0, firstPart), "/FontMatrix");
  header.remove_prefix(firstPart);
  for (int i = 0; i < partCount && FindValue(header, "dup", value); ++i) {
    // The value is a view into the header, so its distance from the start tells how much to skip.
    // Each part's text ends at "currentdict", where the search for the next one begins.
    header.remove_prefix(static_cast<size_t>(value.data() - header.data()));
    const size_t end = std::min(header.find("currentdict"), header.size());
    _parts.push_back(ParsePart(header.substr(0, end), matrix));
    header.remove_prefix(end);
  }
  if (_parts.empty()) QORThrowFontError(FoInBadCIDHeader, _fontFilePath.c_str());
}

void QORCIDFont::ReadCIDSubroutines() {
  const PartialFile file(_fontFilePath);
  // In a damaged font each of many parts may claim the whole file.
  uint64_t bytesLeft = 4 * file.GetSize();
  const auto read = [&](uint64_t offset, uint64_t count, std::string& bytes) {
    if (count > bytesLeft || !file.Read(_dataStart + offset, count, bytes)) return false;
    bytesLeft -= count;
    return true;
  };
  std::string offsets, code;
  for (Part& part : _parts) {
    const auto size = static_cast<size_t>(std::clamp(part.offsetSize, 1, 4));
    const auto count = static_cast<size_t>(std::max(part.subroutineCount, 0));
    // One offset more than there are subroutines, the last telling where the code ends: 5
    // subroutines with 3-byte offsets take 18 bytes. A part whose table can't be read stays
    // without subroutines, and the others go on.
    if (count == 0 || !read(part.subroutineMap, (count + 1) * size, offsets)) continue;
    const auto getOffset = [&](size_t i) {
      return ReadBigEndian(std::string_view(offsets).substr(i * size, size));
    };
    const uint32_t first = getOffset(0), last = getOffset(count);
    if (last < first || !read(first, last - first, code)) continue;
    part.subroutines.resize(count);
    for (size_t i = 0; i < count; ++i) {
      const uint32_t begin = getOffset(i), end = getOffset(i + 1);
      // Stops at the first offset that runs backwards or past the end; the remaining subroutines
      // stay empty. As each one begins where the last ended, begin - first can't become negative.
      if (end < begin || end > last) break;
      part.subroutines[i] =
          sDecryptCharString(std::string_view(code).substr(begin - first, end - begin), part.lenIV);
    }
  }
}

bool QORCIDFont::FindGlyphIndex(char16_t code, uint16_t& glyphIndex) const {
  int cid = 0;
  if (!_map->CodeToCID(code, cid)) return false;
  glyphIndex = static_cast<uint16_t>(cid);
  return true;
}

GlyphCodes QORCIDFont::FindCodes(std::string_view glyphName, uint16_t& glyphIndex) const {
  GlyphCodes codes;
  // Here the glyph's name is its CID in digits: "34" gives 34, and a text without a number gives
  // 0.
  glyphIndex = static_cast<uint16_t>(ToInteger(glyphName));
  _map->CIDToCode(glyphIndex, codes.first);
  return codes;
}

std::unique_ptr<OutlineGlyph> QORCIDFont::ReadGlyph(const PartialFile& file, char16_t code, int cid) {
  // An entry holds the part's number, then the offset of the glyph. With sizes 1 and 3, CID 10
  // reads 8 bytes at 40 behind the map's start: byte 0 is the part, 1 to 3 the begin and 5 to 7
  // the end.
  const auto partSize = static_cast<size_t>(_partSize), size = partSize + static_cast<size_t>(_offsetSize);
  std::string map, bytes;
  // The entry of the next glyph tells the end of this one.
  if (cid >= _glyphCount || !file.Read(uint64_t{_dataStart} + _mapOffset + cid * size, 2 * size, map))
    return {};
  const std::string_view entry = map;
  const uint32_t part = ReadBigEndian(entry.substr(0, partSize));
  const uint32_t begin = ReadBigEndian(entry.substr(partSize, size - partSize));
  const uint32_t end = ReadBigEndian(entry.substr(size + partSize));
  // Equal offsets mean a glyph without data, which gets no description.
  if (end <= begin || part >= _parts.size()) return {};
  if (!file.Read(uint64_t{_dataStart} + begin, end - begin, bytes)) return {};
  // Just enough for "uni", four hexadecimal digits and the final zero.
  char name[8];
  snprintf(name, sizeof(name), "uni%x", code);
  return std::make_unique<QORPostScriptGlyph>(code, name, sDecryptCharString(bytes, _parts[part].lenIV),
                                              *this, static_cast<int>(part));
}

void QORCIDFont::LoadDescriptionList(int count, char16_t* codes) {
  // The file may go away while texts are shown.
  CatchFontErrors([&] {
    const PartialFile file(_fontFilePath);
    for (int i = 0; i < count; ++i) {
      // Codes without an entry in the table are skipped; the caller has to make it first.
      auto* const entry = static_cast<GlyphTableEntry*>(_glyphs[codes[i]]);
      if (!entry) continue;
      if (std::unique_ptr<OutlineGlyph> glyph = ReadGlyph(file, codes[i], entry->glyphIndex)) {
        SetDescription(codes[i], glyph.release());
      } else {
        entry->top = entry->right = GlyphTableEntry::NoMetrics;
        entry->bottom = entry->left = -GlyphTableEntry::NoMetrics;
      }
    }
  });
}

// Tries the underscore, then the space, as the glyph shown in place of missing ones. If neither
// can be loaded this is reported and _replacementGlyph isn't set here.
void QORCIDFont::SetDefaultGlyph() {
  const auto prepare = [&](char16_t code, uint16_t cid) {
    GlyphTableEntry& entry = GetOrMakeEntry(code);
    // An entry with metrics already has its glyph index and keeps it.
    if (entry.top == GlyphTableEntry::NoMetrics) entry.glyphIndex = cid;
    LoadDescriptionList(1, &code);
    return entry.description != nullptr;
  };
  uint16_t cid = 0;
  _replacementCode = u'_';
  const bool hasUnderscore = GlyphsFromMetrics ? _glyphs[u'_'] != nullptr : FindGlyphIndex(u'_', cid);
  if (!hasUnderscore || !prepare(u'_', cid)) {
    _replacementCode = u' ';
    if (!prepare(u' ', 0)) {
      ReportFontError(FoInDefaultCharUndefined, _fontFilePath.c_str());
      return;
    }
  }
  TessGlyphList(1, &_replacementCode, 0);
  _replacementGlyph = _glyphs[_replacementCode];
}

void QORCIDFont::sComputeCIDFontGeneralInformation() {
  for (int i = 0; i < sEnvPostScriptFontCount; ++i) {
    if (sGetRegistryEntry(i).fontType != QORFontTypeCID) continue;
    const Entry entry = sInitializePostScriptStaticFontInformation(i);
    EnvOutlineFontHeaderType& header = entry.header;
    // Set before anything can fail, so that an unreadable font still gets this name below.
    std::string fontName(sGetPlainName(entry.font));
    // One that can't be read leaves the others their names.
    CatchFontErrors([&] {
      // Before the font's header, so that a full name from the metrics takes precedence.
      sReadAfmGeneralInformation(entry);
      uint32_t dataStart;
      fontName = ParseCIDFontHeader(ReadCIDFontHeader(entry.font.fontPath, dataStart), entry).fontName;
    });
    sFillTabNames(header, header.FullName, header.FontName.empty() ? fontName : header.FontName, false,
                  sIsBoldWeight(header.Weight));
  }
}
