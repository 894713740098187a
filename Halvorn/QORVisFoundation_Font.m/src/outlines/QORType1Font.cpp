/*
 * Reads a Type 1 font whole in its constructor: the registry's entry and the ".inf" file first,
 * then the file's header, then the decrypted private text. That text is read in the order
 * subroutines, private dictionary, charstrings, since the end of the subroutines and _lenIV are
 * needed by what follows. Charstrings become glyphs in the table under one or more codes, while
 * ".notdef" waits aside until the replacement character is settled. A font whose header gives no
 * box gets its extents from its glyphs at the end. The character set's name goes into a static
 * table, not into the font.
 */
#include "outlines/QORType1Font.h"

#include <algorithm>

#include "System/QORSysHost.h"
#include "fonts/FontUtilities.h"
#include "fonts/QORFontReport.h"
#include "outlines/GlyphContours.h"
#include "outlines/PostScriptText.h"
#include "outlines/QORPostScriptGlyph.h"

QORImplementClass(QORType1Font, QORFont);

namespace {

// Marks extents that the header's FontBBox hasn't filled. The constructor then measures the
// glyphs, and ChooseCapHeight leaves the extents out of its check.
constexpr int16_t NoExtent = -10000;

// Takes the bytes that follow a length and an operator such as "RD"; false when they are cut off.
bool TakeBinary(std::string_view& rest, std::string_view& bytes) {
  // Of "5 RD", a blank, five bytes and " ND", it takes the 5, drops the operator, skips one blank
  // and answers the five bytes.
  const int length = ToInteger(TakeWord(rest));
  TakeWord(rest);
  // The blank needs a byte too: with 5 bytes left, a length of 5 would reach one past the end.
  if (length < 0 || static_cast<size_t>(length) >= rest.size()) return false;
  bytes = rest.substr(1, static_cast<size_t>(length));
  rest.remove_prefix(1 + bytes.size());
  std::string_view end;
  TakeLine(rest, end);
  return true;
}

}  // namespace

// The name alone decides the form. Only a reference to the path is kept, so the caller's string
// must outlive this object.
QORType1Font::File::File(const std::string& path)
    : path(path), isSegmented(path.ends_with(".pfb") || path.ends_with(".PFB")) {
  if (!ReadFontText(path, content)) QORThrowFontError(FoInNotReadable, path.c_str());
  header = isSegmented ? sLoadPFBHeader(path, content) : sLoadFileItselfHeader(content);
}

QORType1Font::QORType1Font() {
  SetFontType(QORFontTypePostScript);
}

QORType1Font::~QORType1Font() = default;

QORType1Font::QORType1Font(int fontIndex) : QORPostScriptFont(fontIndex) {
  const int type1Index = sFindType1Index(fontIndex);
  const Entry entry = sInitializeType1StaticFontInformation(type1Index);
  // Settled before the header is read, which looks for an encoding only when this face isn't
  // Unicode.
  if (RelatedTrueTypeRecord* const face = GetRelatedTrueType()) {
    face->isUnicode = UnicodeDetermination(_fontName.c_str(), face->weight, face->italic, face->faceName);
  }
  const File file(_fontFilePath);
  // The ".inf" file comes first: its stroke weight stands in for a Weight that the header lacks.
  sReadInfGeneralInformation(type1Index);
  sReadFileItselfHeaderGeneralInformation(file, entry);
  ReadFileItselfHeaderOtherInformation(file);
  _fontTextOverride = static_cast<uint16_t>(entry.header.IsVariablePitch);
  if (!ReadAfmOtherInformation()) QORThrowFontError(FoInNotReadable, _fontFilePath.c_str());
  const bool isRead = CatchFontErrors([&] {
    const std::string text = file.ReadPrivateText();
    // Subroutine bytes could contain "/CharStrings" by chance, so that word is looked for only
    // behind them. This step also sets _lenIV, which the charstrings need.
    const size_t end = ReadSubroutines(text);
    ReadPrivateDictionary(std::string_view(text).substr(0, text.find("/CharStrings", end)),
                          entry.header.CapHeight);
    ReadCharStrings(std::string_view(text).substr(end));
    SetDefaultGlyph();
  });
  if (!isRead) QORThrowFontError(FoInType1FontReading, _fontFilePath.c_str());
  _encoding.clear();
  if (_glyphExtents[0] == NoExtent) TesselateWholeFont();
  TessGlyphList(1, &_replacementCode, 0);
}

void QORType1Font::ReadFileItselfHeaderOtherInformation(const File& file) {
  const auto findNumbers = [&](const char* key, std::vector<double>& numbers) {
    const std::string_view item = file.FindItem(key);
    if (!item.empty() && !FindNumbers(item, numbers))
      QORThrowFontError(FoInBadFontName, _fontFilePath.c_str());
    return !item.empty();
  };
  if (std::vector<double> matrix; findNumbers("FontMatrix", matrix)) sScaleFontMatrix(matrix, _matrix);
  const RelatedTrueTypeRecord* const face = GetRelatedTrueType();
  if (face && !face->isUnicode) _hasEncoding = file.ReadEncoding(_encoding);

  std::fill(std::begin(_glyphExtents), std::end(_glyphExtents), NoExtent);
  if (std::vector<double> box; findNumbers("FontBBox", box)) SetFontBox(box);
  const auto read = [&](const char* key, int16_t& value) {
    // Of "/UnderlinePosition -100 def" the first word taken is the key, the second the value -100.
    // Without the key, value stays as it is.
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
  // An entry takes at least one byte, so a count above the bytes left can't be true. The check
  // comes before resize, which would allocate for it.
  if (count < 0 || static_cast<size_t>(count) > rest.size()) QORThrowFontError(FoInBadSubrIndex, path, 0);
  _subroutines.resize(static_cast<size_t>(count));
  for (int i = 0; i < count; ++i) {
    if (TakeWord(rest) != "dup") QORThrowFontError(FoInDupMissing, path, i);
    // The entries name their own place, such as 7 in "dup 7 15 RD", and may come in any order.
    const int number = ToInteger(TakeWord(rest));
    if (number < 0 || number >= count) QORThrowFontError(FoInBadSubrIndex, path, i);
    std::string_view bytes;
    if (!TakeBinary(rest, bytes)) QORThrowFontError(FoInSubrRDMissing, path, i);
    _subroutines[number] = sDecryptCharString(bytes, _lenIV);
  }
  return text.size() - rest.size();
}

void QORType1Font::ReadPrivateDictionary(std::string_view text, uint16_t knownCapHeight) {
  _private = Type1PrivateDictionary(text);
  const bool isKnown = knownCapHeight != EnvOutlineFontHeaderType::NoCapHeight;
  _fontMetrics[0] = _fontMetrics[1] = isKnown ? static_cast<int16_t>(knownCapHeight) : ChooseCapHeight();
  _fontMetrics[2] = _private.OtherBlues.empty() ? int16_t{0} : _private.OtherBlues[0].top;
  _fontMetrics[3] = _fontMetrics[4] = 0;
  UpdateCharacterSet();
}

// Older fonts name the zone of the capitals right after that of the base line. Those of today sort their
// zones, so that it is the one of the small letters, and fonts of symbols name any.
int16_t QORType1Font::ChooseCapHeight() const {
  if (_private.BlueValues.size() < 2) return UsualCapHeight;
  const int16_t zone = _private.BlueValues[1].bottom;
  // A capital letter's height checks the zone: with letters of 700, a zone at 690 is kept, as 10
  // isn't above 70, but one at 450 gives 700.
  if (const int16_t letter = FindCapitalHeight())
    return std::abs(zone - letter) > letter / 10 ? letter : zone;
  const bool isAboveAllGlyphs = _glyphExtents[0] != NoExtent && zone > _glyphExtents[0];
  return zone <= 0 || isAboveAllGlyphs ? UsualCapHeight : zone;
}

double QORType1Font::ComputeBaseStemWidth() const {
  constexpr double usual = 70, none = -0.5;
  const double across = _matrix[0], up = _matrix[3];
  // none lies between the -1 of a missing width and 0, so a width of 0 counts as told. Upright
  // stems come first; level ones, which scale by the other matrix element, only stand in for them.
  if (_private.StdVW > none) return across * _private.StdVW;
  if (!_private.StemSnapV.empty()) return across * _private.StemSnapV[0];
  if (_private.StdHW > none) return up * _private.StdHW;
  if (!_private.StemSnapH.empty()) return up * _private.StemSnapH[0];
  return across * usual;
}

void QORType1Font::UpdateCharacterSet() {
  const int codePage = QORGetSystemCodePage();
  std::string& name = sEnvFontGenInfo[_fontIndex].characterSet;
  if (_private.LanguageGroup != 1) {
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
  // A count above the real entries meets a word without "/" and throws; 0 reads nothing.
  for (int i = 0; i < count; ++i) {
    std::string_view name = TakeWord(rest), bytes;
    if (!name.starts_with('/')) QORThrowFontError(FoInCharStringsIncomplete, path);
    name.remove_prefix(1);
    // ssize keeps the comparison signed: a negative _lenIV would otherwise turn into a huge
    // number.
    if (!TakeBinary(rest, bytes) || std::ssize(bytes) < _lenIV) QORThrowFontError(FoInCharRDMissing, path, i);
    AddGlyph(name, bytes);
  }
}

void QORType1Font::AddGlyph(std::string_view name, std::string_view charString) {
  const bool isMissingGlyph = name == ".notdef";
  RelatedTrueTypeRecord* const face = GetRelatedTrueType();
  // Without an encoding the codes for this face can't be told, so it is given up and the glyphs go
  // on without it.
  if (face && !face->isUnicode && !_hasEncoding) {
    ReportFontError(FoInNotImplEnc, _fontFilePath.c_str());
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
  GlyphCodes codes = sDetermineUnicodeCode(name);
  char16_t main = codes.first;
  if (_hasSpecificEncoding) {
    const FontSpecificCharacter character = DetermineFontSpecificUnicodeCode(name);
    main = character.code;
    codes = {character.unicode[0], character.unicode[1]};
    addIfFree(character.substitute);
  }
  // Kept aside: SetDefaultGlyph uses it only when the font has no "_" of its own.
  if (isMissingGlyph) {
    _missingGlyph = make(main);
  } else if (main != 0 || !_hasSpecificEncoding) {
    // release() hands the glyph to the table. Only with a specific encoding can codes.first differ
    // from main.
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

// Only as far as the font's extents need it: filling all glyphs of a damaged font may take hours.
void QORType1Font::TesselateWholeFont() {
  std::fill(std::begin(_glyphExtents), std::end(_glyphExtents), int16_t{0});
  for (int code = 0; code < QORGlyphTable::Count; ++code) {
    const auto* const entry = static_cast<const GlyphTableEntry*>(_glyphs[static_cast<char16_t>(code)]);
    if (entry && entry->description)
      static_cast<QORPostScriptGlyph*>(entry->description)->MakeOutline(*this, 0, 1);
  }
  _glyphExtents[4] = _glyphExtents[0], _glyphExtents[5] = _glyphExtents[1];
}
