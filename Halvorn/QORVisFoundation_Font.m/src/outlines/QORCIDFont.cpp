#include "outlines/QORCIDFont.h"

#include <algorithm>

#include "System/QORFiles.h"
#include "fonts/QORFontResourceError.h"
#include "outlines/PostScriptText.h"
#include "outlines/QORPostScriptGlyph.h"

// Reads parts of a font file; nothing beyond its end.
class QORCIDFont::PartialFile {
 public:
  explicit PartialFile(const std::string& path) : _file(QOROpenFile(path.c_str(), "rb")) {
    if (!_file) QORThrowFontError(FoInNotReadable, path.c_str());
    fseek(_file, 0, SEEK_END);
    _size = static_cast<uint64_t>(std::max(ftell(_file), 0L));
  }
  ~PartialFile() { fclose(_file); }
  PartialFile(const PartialFile&) = delete;
  PartialFile& operator=(const PartialFile&) = delete;

  uint64_t GetSize() const { return _size; }
  bool Read(uint64_t offset, uint64_t count, std::string& bytes) const {
    if (offset > _size || count > _size - offset) return false;
    bytes.resize(count);
    return fseek(_file, static_cast<long>(offset), SEEK_SET) == 0 &&
           fread(bytes.data(), 1, count, _file) == count;
  }

 private:
  FILE* const _file;
  uint64_t _size = 0;
};

namespace {

uint32_t ReadBigEndian(std::string_view bytes) {
  uint32_t value = 0;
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

}  // namespace

std::string QORCIDFont::ReadCIDFontHeader(const std::string& path, uint32_t& dataStart) {
  constexpr std::string_view dataMark = "StartData";
  constexpr uint64_t step = 1 << 16;
  const PartialFile file(path);
  std::string header, more;
  while (header.size() < file.GetSize()) {
    file.Read(header.size(), std::min(step, file.GetSize() - header.size()), more);
    const size_t from = header.size() - std::min(header.size(), dataMark.size());
    header += more;
    const size_t mark = header.find(dataMark, from);
    if (mark == header.npos) continue;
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
  if (entry.header.FullName.empty()) entry.header.FullName = ReadString(header, "/FullName");
  return collection;
}

QORCIDFont::QORCIDFont(int fontIndex) : QORPostScriptFont(fontIndex) {
  const Entry entry = sFindEntry(fontIndex);
  const std::string header = ReadCIDFontHeader(_fontFilePath, _dataStart);
  const Collection collection = ParseCIDFontHeader(header, entry);
  sReadAfmGeneralInformation(entry);
  _fontMetrics[0] = _fontMetrics[1] = static_cast<int16_t>(entry.header.CapHeight);
  _fontTextOverride = static_cast<uint16_t>(entry.header.IsVariablePitch);
  _map = QORCMAP::sFind(collection.registry, collection.ordering);
  if (!_map) QORThrowFontError(FoInNoCMAPFile, _fontFilePath.c_str());
  ParseCIDFontDictionary(header);
  ReadAfmOtherInformation();
  ReadCIDSubroutines();
  SetDefaultGlyph();
}

QORCIDFont::Part QORCIDFont::ParsePart(std::string_view text) {
  Part part;
  std::string_view value, list;
  if (FindValue(text, "/FontMatrix", value) && FindBetween(value, '[', ']', list)) {
    // The file has it column by column.
    for (const int place : {0, 2, 1, 3}) {
      part.matrix[place] = static_cast<float>(1000 * ToNumber(TakeWord(list)));
    }
  }
  if (FindValue(text, "/lenIV", value)) part.lenIV = ToInteger(value);
  if (FindValue(text, "/SubrMapOffset", value)) part.subroutineMap = static_cast<uint32_t>(ToInteger(value));
  if (FindValue(text, "/SDBytes", value)) part.offsetSize = ToInteger(value);
  if (FindValue(text, "/SubrCount", value)) part.subroutineCount = ToInteger(value);
  return part;
}

void QORCIDFont::ParseCIDFontDictionary(std::string_view header) {
  constexpr int16_t usualBox[] = {1000, -200, 1000, -200};
  std::copy(std::begin(usualBox), std::end(usualBox), _glyphExtents);
  std::string_view value, list;
  if (FindValue(header, "/FontBBox", value) &&
      (FindBetween(value, '[', ']', list) || FindBetween(value, '{', '}', list))) {
    for (const int place : {3, 1, 2, 0}) {
      _glyphExtents[place] = static_cast<int16_t>(ToNumber(TakeWord(list)));
    }
  }
  _glyphExtents[4] = _glyphExtents[0], _glyphExtents[5] = _glyphExtents[1];

  const auto read = [&](const char* key) {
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
  header.remove_prefix(header.find("/FDArray"));
  for (int i = 0; i < partCount && FindValue(header, "dup", value); ++i) {
    header.remove_prefix(static_cast<size_t>(value.data() - header.data()));
    const size_t end = std::min(header.find("currentdict"), header.size());
    _parts.push_back(ParsePart(header.substr(0, end)));
    header.remove_prefix(end);
  }
  if (_parts.empty()) QORThrowFontError(FoInBadCIDHeader, _fontFilePath.c_str());
}

void QORCIDFont::ReadCIDSubroutines() {
  const PartialFile file(_fontFilePath);
  std::string offsets, bytes;
  for (Part& part : _parts) {
    const auto size = static_cast<size_t>(std::clamp(part.offsetSize, 1, 4));
    const auto count = static_cast<size_t>(std::max(part.subroutineCount, 0));
    if (count == 0 || !file.Read(uint64_t{_dataStart} + part.subroutineMap, (count + 1) * size, offsets))
      continue;
    const auto getOffset = [&](size_t i) {
      return ReadBigEndian(std::string_view(offsets).substr(i * size, size));
    };
    part.subroutines.resize(count);
    uint64_t total = 0;
    for (size_t i = 0; i < count; ++i) {
      const uint32_t begin = getOffset(i), end = getOffset(i + 1);
      // In a damaged map they overlap.
      if (end <= begin || (total += end - begin) > file.GetSize()) continue;
      if (!file.Read(uint64_t{_dataStart} + begin, end - begin, bytes)) continue;
      part.subroutines[i] = sDecryptCharString(bytes, part.lenIV);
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
  glyphIndex = static_cast<uint16_t>(ToInteger(glyphName));
  _map->CIDToCode(glyphIndex, codes.first);
  return codes;
}

std::unique_ptr<OutlineGlyph> QORCIDFont::ReadGlyph(const PartialFile& file, char16_t code, int cid) {
  const auto partSize = static_cast<size_t>(_partSize), size = partSize + static_cast<size_t>(_offsetSize);
  std::string map, bytes;
  // The entry of the next glyph tells the end of this one.
  if (cid >= _glyphCount || !file.Read(uint64_t{_dataStart} + _mapOffset + cid * size, 2 * size, map))
    return {};
  const std::string_view entry = map;
  const uint32_t part = ReadBigEndian(entry.substr(0, partSize));
  const uint32_t begin = ReadBigEndian(entry.substr(partSize, size - partSize));
  const uint32_t end = ReadBigEndian(entry.substr(size + partSize));
  if (end <= begin || part >= _parts.size()) return {};
  if (!file.Read(uint64_t{_dataStart} + begin, end - begin, bytes)) return {};
  char name[8];
  snprintf(name, sizeof(name), "uni%x", code);
  return std::make_unique<QORPostScriptGlyph>(code, name, sDecryptCharString(bytes, _parts[part].lenIV),
                                              *this, static_cast<int>(part));
}

void QORCIDFont::LoadDescriptionList(int count, char16_t* codes) {
  try {
    const PartialFile file(_fontFilePath);
    for (int i = 0; i < count; ++i) {
      auto* const entry = static_cast<GlyphTableEntry*>(_glyphs[codes[i]]);
      if (!entry) continue;
      if (std::unique_ptr<OutlineGlyph> glyph = ReadGlyph(file, codes[i], entry->glyphIndex)) {
        SetDescription(codes[i], glyph.release());
      } else {
        entry->top = entry->right = GlyphTableEntry::NoMetrics;
        entry->bottom = entry->left = -GlyphTableEntry::NoMetrics;
      }
    }
  } catch (const QORError_var& error) {
    // The file went away while texts are shown.
    if (!error->IsAKindOf(QORFontResourceError::ClassName())) throw;
    sSendErrorMessage("QORFont", error.Get());
  }
}

void QORCIDFont::SetDefaultGlyph() {
  const auto prepare = [&](char16_t code, uint16_t cid) {
    GlyphTableEntry& entry = GetOrMakeEntry(code);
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
      QORFontResourceError error(FoInDefaultCharUndefined);
      error.SetParameters(1, _fontFilePath.c_str());
      sSendErrorMessage("QORFont", &error);
      return;
    }
  }
  TessGlyphList(1, &_replacementCode, 0);
  _replacementGlyph = _glyphs[_replacementCode];
}

void QORCIDFont::sComputeCIDFontGeneralInformation() {
  for (EnvPostScriptFontGeneralInformationType& info : sEnvPostScriptFontGenInfo()) {
    const Entry entry = sGetEntry(info);
    if (entry.font.fontType != QORFontTypeCID) continue;
    EnvOutlineFontHeaderType& header = entry.header;
    std::string fontName(sGetPlainName(entry.font));
    try {
      sReadAfmGeneralInformation(entry);
      uint32_t dataStart;
      fontName = ParseCIDFontHeader(ReadCIDFontHeader(entry.font.fontPath, dataStart), entry).fontName;
    } catch (const QORError_var& error) {
      // The others have names all the same.
      if (!error->IsAKindOf(QORFontResourceError::ClassName())) throw;
      sSendErrorMessage("QORFont", error.Get());
    }
    const bool isBold = header.Weight == "Bold" || header.Weight == "bold" || header.Weight == "BOLD";
    sFillTabNames(header, header.FullName, header.FontName.empty() ? fontName : header.FontName, false,
                  isBold);
  }
}
