#include "outlines/QORType1Font.h"

#include <algorithm>

#include "System/QORFiles.h"
#include "System/QORSysHost.h"
#include "fonts/FontUtilities.h"
#include "fonts/QORFontResourceError.h"
#include "outlines/PostScriptText.h"
#include "outlines/QORPostScriptGlyph.h"

QORImplementClass(QORType1Font, QORFont);

namespace {

constexpr int16_t NoExtent = -10000;
constexpr uint16_t NoCapHeight = 60000;

// Takes the bytes that follow a length and an operator such as "RD"; false when they are cut off.
bool TakeBinary(std::string_view& rest, std::string_view& bytes) {
  const int length = ToInteger(TakeWord(rest));
  TakeWord(rest);
  if (length < 0 || static_cast<size_t>(length) >= rest.size()) return false;
  bytes = rest.substr(1, static_cast<size_t>(length));
  rest.remove_prefix(1 + bytes.size());
  std::string_view end;
  TakeLine(rest, end);
  return true;
}

std::vector<int> FindIntegers(std::string_view dictionary, std::string_view key) {
  std::string_view line, list;
  std::vector<int> values;
  if (!FindValue(dictionary, key, line) || !FindBetween(line, '[', ']', list)) return values;
  for (auto word = TakeWord(list); !word.empty(); word = TakeWord(list)) values.push_back(ToInteger(word));
  return values;
}

}  // namespace

QORType1Font::File::File(const std::string& path)
    : path(path), isSegmented(path.ends_with(".pfb") || path.ends_with(".PFB")) {
  std::vector<char> bytes;
  if (QORReadFile(path.c_str(), bytes) != 0) QORThrowFontError(FoInNotReadable, path.c_str());
  content.assign(bytes.begin(), bytes.end());
  header = isSegmented ? sLoadPFBHeader(path, content) : sLoadFileItselfHeader(content);
}

QORType1Font::QORType1Font(int fontIndex) : QORPostScriptFont(fontIndex) {
  const Entry entry = sFindEntry(fontIndex);
  if (RelatedTrueTypeRecord* const face = GetRelatedTrueType()) {
    face->isUnicode = UnicodeDetermination(_fontName.c_str(), face->weight, face->italic, face->faceName);
  }
  const File file(_fontFilePath);
  sReadInfGeneralInformation(entry);
  sReadFileItselfHeaderGeneralInformation(file, entry);
  ReadFileItselfHeaderOtherInformation(file);
  _fontTextOverride = static_cast<uint16_t>(entry.header.IsVariablePitch);
  if (!ReadAfmOtherInformation()) QORThrowFontError(FoInNotReadable, _fontFilePath.c_str());
  const uint16_t capHeight = entry.header.CapHeight;
  _fontMetrics[0] = _fontMetrics[1] =
      capHeight == NoCapHeight ? FindCapHeight() : static_cast<int16_t>(capHeight);
  try {
    const std::string text = file.ReadPrivateText();
    const size_t end = ReadSubroutines(text);
    ReadPrivateDictionary(text);
    ReadCharStrings(std::string_view(text).substr(end));
    SetDefaultGlyph();
  } catch (const QORError_var& error) {
    if (error->IsAKindOf(QORFontResourceError::ClassName())) sSendErrorMessage("QORFont", error.Get());
    QORThrowFontError(FoInType1FontReading, _fontFilePath.c_str());
  }
  _encoding.clear();
  if (_glyphExtents[0] == NoExtent) {
    TesselateWholeFont();
  } else {
    TessGlyphList(1, &_replacementCode, 0);
  }
}

void QORType1Font::ReadFileItselfHeaderOtherInformation(const File& file) {
  std::string_view list;
  if (const auto item = file.FindItem("FontMatrix"); !item.empty()) {
    if (!FindBetween(item, '[', ']', list)) QORThrowFontError(FoInBadFontName, _fontFilePath.c_str());
    // The file has it column by column.
    for (const int place : {0, 2, 1, 3}) _matrix[place] = static_cast<float>(1000 * ToNumber(TakeWord(list)));
  }
  const RelatedTrueTypeRecord* const face = GetRelatedTrueType();
  if (face && !face->isUnicode) _hasEncoding = sReadTextEncoding(file.header, _encoding);

  std::fill(std::begin(_glyphExtents), std::end(_glyphExtents), NoExtent);
  if (const auto item = file.FindItem("FontBBox"); !item.empty()) {
    if (!FindBetween(item, '{', '}', list) && !FindBetween(item, '[', ']', list)) {
      QORThrowFontError(FoInBadFontName, _fontFilePath.c_str());
    }
    for (const int place : {3, 1, 2, 0})
      _glyphExtents[place] = static_cast<int16_t>(ToNumber(TakeWord(list)));
    _glyphExtents[4] = _glyphExtents[0], _glyphExtents[5] = _glyphExtents[1];
  }
  const auto read = [&](const char* key, int16_t& value) {
    std::string_view item = file.FindItem(key);
    if (!TakeWord(item).empty()) value = static_cast<int16_t>(ToInteger(TakeWord(item)));
  };
  read("UnderlinePosition", _underlinePosition);
  read("UnderlineThickness", _underlineThickness);
}

size_t QORType1Font::ReadSubroutines(std::string_view text) {
  const size_t start = std::min(text.find("/Subrs"), text.find("/CharStrings"));
  std::string_view line;
  if (FindValue(text.substr(0, start), "/lenIV", line)) _lenIV = ToInteger(line);
  if (start == text.npos || text.substr(start).starts_with("/CharStrings")) return 0;
  std::string_view rest = text.substr(start);
  TakeLine(rest, line);
  TakeWord(line);
  const int count = ToInteger(line);
  const char* const path = _fontFilePath.c_str();
  if (count < 0 || static_cast<size_t>(count) > rest.size()) QORThrowFontError(FoInBadSubrIndex, path, 0);
  _subroutines.resize(static_cast<size_t>(count));
  for (int i = 0; i < count; ++i) {
    if (TakeWord(rest) != "dup") QORThrowFontError(FoInDupMissing, path, i);
    const int number = ToInteger(TakeWord(rest));
    if (number < 0 || number >= count) QORThrowFontError(FoInBadSubrIndex, path, i);
    std::string_view bytes;
    if (!TakeBinary(rest, bytes)) QORThrowFontError(FoInSubrRDMissing, path, i);
    _subroutines[number] = sDecryptCharString(bytes, _lenIV);
  }
  return text.size() - rest.size();
}

// That of a flat letter, in Latin, Greek or Cyrillic.
int16_t QORType1Font::FindCapHeight() const {
  constexpr int16_t usual = 700;
  for (const char16_t code : {u'H', u'\u0397', u'\u041D'}) {
    const auto* const entry = static_cast<const GlyphTableEntry*>(_glyphs[code]);
    if (entry && entry->top > 0) return entry->top;
  }
  return usual;
}

void QORType1Font::ReadPrivateDictionary(std::string_view text) {
  text = text.substr(0, text.find("/CharStrings"));
  // Zones below the base line that depths snap to; the first one is the descent.
  const std::vector<int> lower = FindIntegers(text, "/OtherBlues");
  _fontMetrics[2] = static_cast<int16_t>(lower.size() >= 2 ? lower[1] : 0);
  _fontMetrics[3] = _fontMetrics[4] = 0;
  std::string_view group;
  UpdateCharacterSet(FindValue(text, "/LanguageGroup", group) && TakeWord(group) == "1");
}

void QORType1Font::UpdateCharacterSet(bool isAsian) {
  const int codePage = QORGetSystemCodePage();
  std::string& name = sEnvFontGenInfo[_fontIndex].characterSet;
  if (!isAsian) {
    name = codePage == 1250 || codePage == 1251 ? "Eastern" : "Western";
  } else {
    name = codePage == 949   ? "Korean"
           : codePage == 950 ? "Traditional Chinese"
           : codePage == 936 ? "Simplified Chinese"
                             : "Japanese";
  }
}

void QORType1Font::ReadCharStrings(std::string_view text) {
  const char* const path = _fontFilePath.c_str();
  const size_t start = text.find("/CharStrings");
  if (start == text.npos) QORThrowFontError(FoInCharStringsMissing, path);
  std::string_view rest = text.substr(start), line;
  TakeLine(rest, line);
  TakeWord(line);
  const int count = ToInteger(line);
  for (int i = 0; i < count; ++i) {
    std::string_view name = TakeWord(rest), bytes;
    if (!name.starts_with('/')) QORThrowFontError(FoInCharStringsIncomplete, path);
    name.remove_prefix(1);
    if (!TakeBinary(rest, bytes) || std::ssize(bytes) < _lenIV) QORThrowFontError(FoInCharRDMissing, path, i);
    AddGlyph(name, bytes);
  }
}

void QORType1Font::AddGlyph(std::string_view name, std::string_view charString) {
  const bool isMissingGlyph = name == ".notdef";
  RelatedTrueTypeRecord* const face = GetRelatedTrueType();
  if (face && !face->isUnicode && !_hasEncoding) {
    QORFontResourceError error(FoInNotImplEnc);
    error.SetParameters(1, _fontFilePath.c_str());
    sSendErrorMessage("QORFont", &error);
    ForgetRelatedTrueType();
  } else if (face && !face->isUnicode && !isMissingGlyph) {
    const auto code = _encoding.find(name);
    _byteCode = code != _encoding.end() ? code->second : name == "minus" ? '-' : ' ';
  }

  const std::vector<unsigned char> plain = sDecryptCharString(charString, _lenIV);
  const auto make = [&](char16_t code) {
    return std::make_unique<QORPostScriptGlyph>(code, std::string(name), plain, *this, 0, _byteCode);
  };
  const auto addIfFree = [&](char16_t code) {
    if (code != 0 && !GetOrMakeEntry(code).description) SetDescription(code, make(code).release());
  };
  GlyphCodes codes = DetermineUnicodeCode(name);
  char16_t main = codes.first;
  if (_hasSpecificEncoding) {
    const FontSpecificCharacter character = DetermineFontSpecificUnicodeCode(name);
    main = character.code;
    codes = {character.unicode[0], character.unicode[1]};
    addIfFree(character.substitute);
  }
  if (isMissingGlyph) {
    _missingGlyph = make(main);
  } else if (main != 0 || !_hasSpecificEncoding) {
    SetDescription(main, make(main).release());
    if (_hasSpecificEncoding) addIfFree(codes.first);
  }
  addIfFree(codes.second);
}

void QORType1Font::SetDefaultGlyph() {
  _replacementCode = u'_';
  GlyphTableEntry& entry = GetOrMakeEntry(_replacementCode);
  if (!entry.description) entry.description = _missingGlyph.release();
  _missingGlyph.reset();
  if (!entry.description) QORThrowFontError(FoInDefaultCharUndefined, _fontFilePath.c_str());
  _replacementGlyph = &entry;
}

void QORType1Font::TesselateWholeFont() {
  std::vector<char16_t> codes;
  for (int code = 0; code < QORGlyphTable::Count; ++code) {
    const auto* const entry = static_cast<const GlyphTableEntry*>(_glyphs[static_cast<char16_t>(code)]);
    if (entry && entry->description) codes.push_back(static_cast<char16_t>(code));
  }
  TessGlyphList(static_cast<int>(codes.size()), codes.data(), 1);
}
