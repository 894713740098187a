/*
 * Keeps a table of the installed Type 1 and CID-keyed fonts, and fills a font's glyph table with
 * the widths and heights from its AFM file. The table refers to the outline fonts' table by index,
 * so sInitializePostScriptStaticData needs that one filled first. Metrics files are found by
 * sFindMetricsFile, read whole and then taken apart as string views, which are valid only as long
 * as the text they point into. Installed fonts get their general values once, guarded by afmState;
 * a font object reads the file again for its characters. Fonts with codes of their own get their
 * Unicode codes in a second pass.
 */
#include "outlines/QORPostScriptFont.h"

#include <algorithm>

#include "Image/QORScreenFont.h"
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "fonts/FontUtilities.h"
#include "fonts/QORFontMetrics.h"
#include "fonts/QORFontReport.h"
#include "outlines/OutlineGlyph.h"
#include "outlines/PostScriptText.h"
#include "outlines/QORType1Font.h"

// Both arrays come from new[] and are freed by sResetPostScriptEnvironment. This one has room for
// every outline font, so only its first sEnvPostScriptFontCount entries stand for a PostScript
// font.
constinit EnvPostScriptFontGeneralInformationType* QORPostScriptFont::sEnvPostScriptFontGenInfo = nullptr;
constinit int QORPostScriptFont::sEnvPostScriptFontCount = 0;
constinit RelatedTTFFullName* QORPostScriptFont::sRelatedTrueTypeFullName = nullptr;
constinit int QORPostScriptFont::sRelatedTrueTypeFullNameCount = 0;

namespace {

// The system may have installed the same font in several forms and folders, of which one has the metrics.
std::string FindInstalledMetrics(const std::string& fontPath, const std::string& extension) {
  const std::vector<QORUnicodeString> files = QORScreenFont::GetInstalledFiles();
  // A font outside the list of installed files gets nothing, so it can't pick up the metrics of an
  // installed font that merely has the same file name.
  if (std::find(files.begin(), files.end(), QORUnicodeString(fontPath.c_str())) == files.end()) return {};
  const auto getName = [](std::string_view path) {
    // Without a slash, rfind gives npos, and npos + 1 wraps to 0: the path is kept whole.
    path.remove_prefix(path.rfind('/') + 1);
    return path.substr(0, path.rfind('.'));
  };
  for (const QORUnicodeString& file : files) {
    const std::string path = file.ConvertToChar();
    if (getName(path) != getName(fontPath)) continue;
    std::string metrics = path.substr(0, path.rfind('.')) + extension;
    if (QORFileAccess(metrics.c_str(), 4) == 0) return metrics;
  }
  return {};
}

// The TrueType fonts that stand in for PostScript fonts in pictures: a file name and a full name a line.
std::vector<RelatedTTFFullName> ReadRelatedFonts() {
  constexpr char fileName[] = "PostScriptRelatedTrueType";
  constexpr size_t maxFontName = 100, maxFullName = 200;
  const std::span<const std::string> roots = QORFont::sGetFontRoots();
  // The first root that has the file wins; the files of later roots aren't merged in.
  const auto root = std::find_if(roots.begin(), roots.end(), [&](const std::string& root) {
    return QORFileAccess((root + "/" + fileName).c_str(), 0) == 0;
  });
  if (root == roots.end()) QORThrowFontError(FoFileDoesNotExist, fileName);
  const std::string path = *root + "/" + fileName;
  std::string text;
  if (!ReadFontText(path, text)) QORThrowFontError(FoInTTFNotReadable, path.c_str());
  std::vector<RelatedTTFFullName> fonts;
  std::string_view rest = text;
  // The number is for error messages and counts lines that are skipped, too.
  for (int number = 1; !rest.empty(); ++number) {
    const size_t end = rest.find('\n');
    std::string_view line = rest.substr(0, end);
    // Checked before the line is looked at, so even a comment at the end of the file needs its
    // line break.
    if (end == rest.npos) QORThrowFontError(FoInTTFEOLMissing, path.c_str(), number);
    rest.remove_prefix(end + 1);
    // A line that starts with a slash is a comment. An empty line isn't skipped: it has no font
    // name and throws below.
    if (line.starts_with('/')) continue;
    RelatedTTFFullName font;
    font.fontName = TakeWord(line, " ");
    if (font.fontName.empty() || font.fontName.size() > maxFontName) {
      QORThrowFontError(FoInTTFInvalidName, font.fontName.c_str(), path.c_str());
    }
    // The full name may contain spaces; only those around it are cut off. "Abc  New Serif " gives
    // the font name "Abc" and the full name "New Serif".
    const size_t first = line.find_first_not_of(' '), last = line.find_last_not_of(' ');
    if (first == line.npos) QORThrowFontError(FoInTTFMissing, path.c_str(), number);
    font.fullName = line.substr(first, last + 1 - first);
    if (font.fullName.size() > maxFullName) {
      QORThrowFontError(FoInTTFInvalidFullName, font.fullName.c_str(), path.c_str());
    }
    fonts.push_back(std::move(font));
  }
  return fonts;
}

// The name points into the text of the AFM file, which must outlive the character.
struct AfmCharacter {
  std::string_view name;
  int code = 0, width = 0, bottom = 0, top = 0;
};

// A line such as "C 65 ; WX 722 ; N A ; B 15 0 706 674 ;". False when something is missing.
bool ReadAfmCharacter(std::string_view line, std::string_view widthKey, AfmCharacter& character) {
  bool hasWidth = false, hasBox = false;
  while (!line.empty()) {
    std::string_view field = line.substr(0, line.find(';'));
    // The last field may lack its semicolon. In "C 65 ; WX 722" the rest " WX 722" has 7
    // characters, and removing 8 would go past its end.
    line.remove_prefix(std::min(field.size() + 1, line.size()));
    // The order counts: each call takes a word off the field, the key first and then its value.
    const std::string_view key = TakeWord(field), value = TakeWord(field);
    if (key == "C") {
      character.code = ToInteger(value);
    } else if (key == widthKey) {
      character.width = ToInteger(value);
      // Judged by the text and not by the number, since 0 is a valid width.
      hasWidth = !value.empty();
    } else if (key == "N") {
      character.name = value;
    } else if (key == "B") {
      // The left edge has already been taken as the value. Of "B 15 0 706 674" this reads 0 as the
      // bottom, drops 706 and reads 674 as the top.
      character.bottom = ToInteger(TakeWord(field));
      TakeWord(field);
      const std::string_view top = TakeWord(field);
      character.top = ToInteger(top);
      hasBox = !top.empty();
    }
  }
  // The code may be missing and is then 0; width, box and name may not.
  return hasWidth && hasBox && !character.name.empty();
}

// What is said of the whole font: a small part of the file.
std::string_view FindGeneralMetrics(std::string_view text) {
  // Without the keyword, find gives npos and the whole text counts as general.
  return text.substr(0, text.find("StartCharMetrics"));
}

// The lines between "StartCharMetrics" and "EndCharMetrics".
std::string_view FindCharacterMetrics(std::string_view text) {
  const size_t start = text.find("StartCharMetrics");
  if (start == text.npos) return {};
  text.remove_prefix(start);
  // The first line returned is that of "StartCharMetrics" itself, so readers must skip what isn't
  // a character. Without "EndCharMetrics" the rest of the file is taken.
  return text.substr(0, text.find("EndCharMetrics"));
}

}  // namespace

void QORPostScriptFont::sInitializePostScriptStaticData() {
  // Frees the arrays of an earlier call, so that this can run again when the outline fonts' table
  // has changed.
  sResetPostScriptEnvironment();
  sEnvPostScriptFontGenInfo =
      new EnvPostScriptFontGeneralInformationType[static_cast<size_t>(sEnvOutlineFontCount)];
  for (int i = 0; i < sEnvOutlineFontCount; ++i) {
    // Two steps: the outline entry has the index of the registry entry, and only that one knows
    // the font's type.
    const int type = sEnvFontGenInfo[sEnvOutlineFontGenInfo[i].fontIndex].fontType;
    if (type != QORFontTypePostScript && type != QORFontTypeCID) continue;
    sEnvPostScriptFontGenInfo[sEnvPostScriptFontCount++].outlineIndex = i;
  }
  if (sEnvPostScriptFontCount > 0) CatchFontErrors(sReadRelatedFonts);
}

void QORPostScriptFont::sReadRelatedFonts() {
  // The whole file is read before the static members are touched. An error in any line throws here
  // and leaves the list empty, not half filled.
  std::vector<RelatedTTFFullName> fonts = ReadRelatedFonts();
  sRelatedTrueTypeFullName = new RelatedTTFFullName[fonts.size()];
  std::move(fonts.begin(), fonts.end(), sRelatedTrueTypeFullName);
  sRelatedTrueTypeFullNameCount = static_cast<int>(fonts.size());
}

void QORPostScriptFont::sResetPostScriptEnvironment() {
  // The pointers become null as they are freed, so a second reset deletes nothing.
  delete[] std::exchange(sEnvPostScriptFontGenInfo, nullptr);
  delete[] std::exchange(sRelatedTrueTypeFullName, nullptr);
  sEnvPostScriptFontCount = sRelatedTrueTypeFullNameCount = 0;
}

QORPostScriptFont::Entry QORPostScriptFont::sInitializePostScriptStaticFontInformation(int postScriptIndex) {
  EnvPostScriptFontGeneralInformationType& info = sEnvPostScriptFontGenInfo[postScriptIndex];
  // Has to come first: the next line dereferences the header pointer of this entry.
  sInitializeOutlineStaticFontInformation(info.outlineIndex);
  return {sGetRegistryEntry(postScriptIndex), *sEnvOutlineFontGenInfo[info.outlineIndex].header, info};
}

const EnvFontGeneralInformationType& QORPostScriptFont::sGetRegistryEntry(int postScriptIndex) {
  const int outlineIndex = sEnvPostScriptFontGenInfo[postScriptIndex].outlineIndex;
  return sEnvFontGenInfo[sEnvOutlineFontGenInfo[outlineIndex].fontIndex];
}

int QORPostScriptFont::sFindPostScriptIndex(int fontIndex) {
  for (int i = 0; i < sEnvPostScriptFontCount; ++i) {
    // Both are references into the same array, so equal addresses mean equal indices.
    if (&sGetRegistryEntry(i) == &sEnvFontGenInfo[fontIndex]) return i;
  }
  QORThrowFontError(FoInUnknown, fontIndex);
}

// The result points into the font's entry and is valid only as long as that is. "Abc.pfb" gives
// "Abc"; a name without a dot is returned whole.
std::string_view QORPostScriptFont::sGetPlainName(const EnvFontGeneralInformationType& font) {
  return std::string_view(font.fontName).substr(0, font.fontName.rfind('.'));
}

std::string QORPostScriptFont::sFindMetricsFile(const std::string& fontPath, const char* extension) {
  std::string capitals = extension;
  // Only the letters a to z change, whatever the locale: ".afm" becomes ".AFM".
  for (char& c : capitals) c = static_cast<char>(c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c);
  const std::string path = fontPath.substr(0, fontPath.rfind('.'));
  for (const std::string& tried : {path + extension, path + capitals}) {
    if (QORFileAccess(tried.c_str(), 4) == 0) return tried;
  }
  // The last resort, tried only when nothing lies beside the font; here the extension is used as
  // given, not in capitals.
  return FindInstalledMetrics(fontPath, extension);
}

bool QORPostScriptFont::sReadAsciiFileItem(const std::string& path, std::string_view key,
                                           std::string& value) {
  std::string text;
  if (!ReadFontText(path, text)) QORThrowFontError(FoInNotReadable, path.c_str());
  std::string_view found;
  if (!FindValue(text, key, found)) return false;
  // Copied, because what was found points into the local text. When the key is missing, the value
  // stays as the caller set it.
  value = found;
  return true;
}

QORPostScriptFont::QORPostScriptFont(int fontIndex) : QOROutlineFont(fontIndex) {
  GetFontStyle();  // mistakes in what lists of fonts show are reported there, and don't end the font
  // The list may be null, but its count is 0 then and the span is empty.
  for (const RelatedTTFFullName& related :
       std::span(sRelatedTrueTypeFullName, size_t(sRelatedTrueTypeFullNameCount))) {
    if (related.fontName != sEnvFontGenInfo[fontIndex].fontName) continue;
    auto record = std::make_unique<RelatedTrueTypeRecord>();
    GetTrueTypeGeneralInformation(related.fullName.c_str(), record->height, record->averageWidth,
                                  record->weight, record->italic, record->characterSet,
                                  record->pitchAndFamily, record->faceName);
    // Kept only when a face name came back; otherwise the unique_ptr deletes the record and
    // GetRelatedTrueType returns null.
    if (!record->faceName.IsEmpty()) m_pSubstituteData = record.release();
    // The first line for this font decides, even when its TrueType font wasn't found.
    break;
  }
}

QORPostScriptFont::~QORPostScriptFont() {
  ForgetRelatedTrueType();
}

void QORPostScriptFont::ForgetRelatedTrueType() {
  // Deleted through the getter, which casts the pointer back to the type that the constructor
  // made.
  delete GetRelatedTrueType();
  m_pSubstituteData = nullptr;
}

void QORPostScriptFont::sReadAfmGeneralInformation(const Entry& entry) {
  if (entry.info.afmState != MetricsFileState::NotLookedFor) return;
  std::string text;
  if (!ReadFontText(sFindMetricsFile(entry.font.fontPath, ".afm"), text)) {
    // Remembered as well, so that the folders aren't searched again for this font. Its header
    // keeps the values it had.
    entry.info.afmState = MetricsFileState::Missing;
    return;
  }
  // Set before the values are read: an empty weight throws below, and later calls then return at
  // the top instead of throwing again.
  entry.info.afmState = MetricsFileState::Found;
  // Cuts off the characters' lines, so that the keys are looked for only in the general part. This
  // must precede the searches, whose results point into the text.
  text.resize(FindGeneralMetrics(text).size());
  EnvOutlineFontHeaderType& header = entry.header;
  std::string_view value;
  if (FindValue(text, "Weight", value)) {
    header.Weight = TakeWord(value);
    if (header.Weight.empty()) QORThrowFontError(FoInBadWeight, entry.font.fontPath.c_str());
  }
  if (FindValue(text, "ItalicAngle", value)) header.ItalicAngle = static_cast<float>(ToNumber(value));
  // A font counts as variable unless the file says otherwise: a missing key or "false" gives true,
  // "true" gives false. The second spelling is tried only when the first isn't there.
  header.IsVariablePitch =
      !(FindValue(text, "IsFixedPitch", value) || FindValue(text, "isFixedPitch", value)) ||
      TakeWord(value) == "false";
  header.FontName = FindValue(text, "FontName", value) ? TakeWord(value) : sGetPlainName(entry.font);
  if (FindValue(text, "CapHeight", value)) header.CapHeight = static_cast<uint16_t>(ToInteger(value));
}

GlyphTableEntry& QORPostScriptFont::GetOrMakeEntry(char16_t code) {
  if (!_glyphs[code]) _glyphs[code] = new GlyphTableEntry;
  // The table holds pointers to a base type. The cast is right only while all entries are made as
  // GlyphTableEntry, as here.
  return *static_cast<GlyphTableEntry*>(_glyphs[code]);
}

void QORPostScriptFont::SetDescription(char16_t code, OutlineGlyph* description) {
  GlyphTableEntry& entry = GetOrMakeEntry(code);
  // The entry takes ownership and the former description is deleted. Don't pass the one it already
  // has, which would be deleted and yet kept.
  delete std::exchange(entry.description, description);
}

int16_t QORPostScriptFont::FindCapitalHeight() const {
  // In Latin, Greek or Cyrillic.
  for (const char16_t code : {u'H', u'\u0397', u'\u041D'}) {
    const auto* const entry = static_cast<const GlyphTableEntry*>(_glyphs[code]);
    // An entry without height above the baseline is passed over, so that the letter of the next
    // script can answer.
    if (entry && entry->top > 0) return entry->top;
  }
  return 0;
}

void QORPostScriptFont::SetFontBox(std::vector<double> box) {
  enum { Left, Bottom, Right, Top, Count };
  // Missing sides become 0 and surplus numbers are dropped, so every index below is valid.
  box.resize(Count);
  // The extents want another order than the file, with top and bottom twice: -168 -218 1000 898
  // becomes 898, -218, 1000, -168, 898, -218, before the conversion to font units.
  const int order[] = {Top, Bottom, Right, Left, Top, Bottom};
  std::transform(std::begin(order), std::end(order), _glyphExtents,
                 [&](int side) { return ToFontUnits(box[side]); });
}

void QORPostScriptFont::sScaleFontMatrix(std::vector<double> fontMatrix, float scaled[4]) {
  constexpr double unitsPerEm = 1000, limit = 1e6;
  // Drops the shift at the end of a matrix of six numbers and fills a short one with zeros. With
  // the swap, 0.001 0 0.000212 0.001 0 0 ends as 1, 0.212, 0, 1.
  fontMatrix.resize(4);
  // Files have it column by column.
  std::swap(fontMatrix[1], fontMatrix[2]);
  std::transform(fontMatrix.begin(), fontMatrix.end(), scaled, [&](double value) {
    // Limited before the cast, since a double beyond the range of float has no defined result
    // there.
    return static_cast<float>(std::clamp(unitsPerEm * value, -limit, limit));
  });
}

void QORPostScriptFont::ReadAfmOtherGeneralInformation() {
  std::string text;
  if (!ReadFontText(sFindMetricsFile(_fontFilePath, ".afm"), text)) return;
  std::string_view value;
  if (FindValue(text, "UnderlinePosition", value)) _underlinePosition = ToFontUnits(ToNumber(value));
  if (FindValue(text, "UnderlineThickness", value)) _underlineThickness = ToFontUnits(ToNumber(value));
}

bool QORPostScriptFont::ReadAfmOtherInformation() {
  std::string text;
  if (!ReadFontText(sFindMetricsFile(_fontFilePath, ".afm"), text)) {
    ReportFontError(FoAFMFileNotExist, (_fontFilePath.substr(0, _fontFilePath.rfind('.')) + ".AFM").c_str());
    return false;
  }
  std::string_view value;
  // Own codes are used only for a Type 1 font whose file asks for them, and only when the
  // environment variable is set. The order matters: the value is valid only after FindValue has
  // succeeded.
  _hasSpecificEncoding = _fontKind == QORFontTypePostScript &&
                         QORGetEnv("QOR_KVONLY_VIS_FONT_POSTSCRIPT_SPECIFIC_ENCODING_DISPLAY") &&
                         FindValue(FindGeneralMetrics(text), "EncodingScheme", value) &&
                         TakeWord(value) == "FontSpecific";

  std::string_view lines = FindCharacterMetrics(text), line;
  const std::string_view widthKey = _fontKind == QORFontTypeCID ? "W0X" : "WX";
  while (TakeLine(lines, line)) {
    AfmCharacter character;
    // Also skips lines that aren't characters, such as "StartCharMetrics 228".
    if (!ReadAfmCharacter(line, widthKey, character)) continue;
    uint16_t glyphIndex = 0;
    GlyphCodes codes;
    if (_hasSpecificEncoding) {
      // A character without a code has -1 in the file, which becomes 0xFFFF here. Several of them
      // share that code, and the first fills the entry.
      codes.first = static_cast<char16_t>(character.code);
      _specificCharacters.push_back({std::string(character.name), codes.first, 0, {}});
    } else {
      codes = FindCodes(character.name, glyphIndex);
    }
    for (const char16_t code : {codes.first, codes.second}) {
      // 0 means no code. An entry that exists is left alone, so the first character of the file
      // with a code wins.
      if (code == 0 || _glyphs[code]) continue;
      GlyphTableEntry& entry = GetOrMakeEntry(code);
      entry.top = static_cast<int16_t>(character.top);
      entry.bottom = static_cast<int16_t>(character.bottom);
      // The right side is the advance width and not the edge of the box, and the left is 0: the
      // entry spans the room the character takes in a line.
      entry.right = static_cast<int16_t>(character.width);
      entry.left = 0;
      entry.glyphIndex = glyphIndex;
      GlyphsFromMetrics = true;
    }
  }
  // Only after the loop, since all of the font's own codes must be known before others are added.
  if (_hasSpecificEncoding) AddUnicodeOfSpecificCharacters();
  return true;
}

// Makes the characters findable by their usual codes, too, where the font itself doesn't use these.
void QORPostScriptFont::AddUnicodeOfSpecificCharacters() {
  // Starting with 0 makes a missing code count as taken, so no entry is ever made for it.
  std::vector<char16_t> taken{0};
  bool hasMinus = false;
  for (const FontSpecificCharacter& character : _specificCharacters) {
    taken.push_back(character.code);
    hasMinus |= character.name == "minus";
  }
  for (FontSpecificCharacter& character : _specificCharacters) {
    const GlyphCodes codes = QORType1Font::sDetermineUnicodeCode(character.name);
    character.unicode[0] = codes.first, character.unicode[1] = codes.second;
    // Without a minus of its own, the font's hyphen is offered under the code of the minus sign,
    // too.
    if (!hasMinus && character.name == "hyphen") character.substitute = u'\u2212';
    // Copied from the entry of the font's own code. Without one there is nothing to copy, and the
    // codes stay as the name gave them.
    const auto* const source = static_cast<const GlyphTableEntry*>(_glyphs[character.code]);
    if (!source) continue;
    for (char16_t* const code : {&character.unicode[0], &character.unicode[1], &character.substitute}) {
      // The code belongs to another character and is struck out here. Otherwise a free code gets a
      // copy of the measures and is taken from then on: an "alpha" with the own code 97 is then
      // found under its Unicode code as well.
      if (std::find(taken.begin(), taken.end(), *code) != taken.end()) {
        *code = 0;
      } else if (!_glyphs[*code]) {
        GlyphTableEntry& entry = GetOrMakeEntry(*code);
        entry.top = source->top, entry.bottom = source->bottom;
        entry.right = source->right, entry.left = source->left;
        entry.glyphIndex = source->glyphIndex;
        taken.push_back(*code);
      }
    }
  }
}

FontSpecificCharacter QORPostScriptFont::DetermineFontSpecificUnicodeCode(std::string_view glyphName) const {
  for (const FontSpecificCharacter& character : _specificCharacters) {
    if (character.name == glyphName) return character;
  }
  // Without a match the name is empty, the code 0xFFFF and the other codes are 0.
  return {};
}

void QORPostScriptFont::sDecrypt(uint16_t& key, const unsigned char* cipher, unsigned char* plain,
                                 size_t length) {
  for (size_t i = 0; i < length; ++i) {
    // Kept aside because the next key depends on the cipher byte, which the next line overwrites
    // when decrypting in place.
    const unsigned char byte = cipher[i];
    plain[i] = static_cast<unsigned char>(byte ^ key >> 8);
    // Unsigned 32 bits are needed: the sum can reach 65790, and 65790 * 52845 + 22719 = 3476695269
    // is too much for an int. Only the low 16 bits go on. With key 4330 and byte 16, the plain
    // byte is 0 and the next key 48945.
    key = static_cast<uint16_t>((byte + uint32_t{key}) * 52845 + 22719);
  }
}

std::vector<unsigned char> QORPostScriptFont::sDecryptCharString(std::string_view cipher, int lenIV) {
  std::vector<unsigned char> plain(cipher.begin(), cipher.end());
  if (lenIV < 0) return plain;
  // Each charstring starts anew with this key, so it can be decrypted without those before it.
  uint16_t key = 4330;
  sDecrypt(key, plain.data(), plain.data(), plain.size());
  // The random bytes go only after decryption, because they move the key on for the bytes behind
  // them. A string of 3 bytes with a lenIV of 4 comes out empty.
  plain.erase(plain.begin(), plain.begin() + std::min<ptrdiff_t>(lenIV, std::ssize(plain)));
  return plain;
}

namespace {

int GetWeightClass(std::string_view weight) {
  constexpr std::pair<std::string_view, int> classes[] = {
      {"Thin", 100},      {"Ultra Light", 200}, {"Light", 300},      {"Normal", 400}, {"Medium", 500},
      {"Semi Bold", 600}, {"Bold", 700},        {"Ultra Bold", 800}, {"Black", 900}};
  const auto found = std::find_if(std::begin(classes), std::end(classes),
                                  [&](const auto& entry) { return entry.first == weight; });
  // The whole text must match: "Semi Bold" gives 600, but "SemiBold" gives 400 like any unknown
  // weight.
  return found == std::end(classes) ? 400 : found->second;
}

void ReadWidths(std::string_view lines, int count, QORFontMetrics& metrics) {
  std::vector<int32_t> widths;
  std::string_view line;
  bool isEncoded = true;
  // Stops at the number of characters that the file announces, or earlier when the lines run out.
  // A negative number reads nothing.
  while (static_cast<int>(widths.size()) < count && TakeLine(lines, line)) {
    AfmCharacter character;
    if (!line.starts_with("C ") && !line.starts_with("CX ")) continue;
    // The result is ignored on purpose of the count: a character with a missing part still gets
    // its place in the array, with width 0 if that is what is missing.
    ReadAfmCharacter(line, line.find("W0X ") == line.npos ? "WX" : "W0X", character);
    if (widths.empty()) metrics.firstChar = character.code;
    // Once a character has code -1, later codes no longer count. With 32, 33, -1 and 65, firstChar
    // is 32 and lastChar 33, but there are four widths.
    isEncoded = isEncoded && character.code != -1;
    if (isEncoded) metrics.lastChar = character.code;
    widths.push_back(character.width);
  }
  metrics.numberOfWidths = static_cast<uint16_t>(widths.size());
  metrics.widths = new int32_t[widths.size()];
  std::copy(widths.begin(), widths.end(), metrics.widths);
}

}  // namespace

HRESULT QORPostScriptFont::GetPSFontMetrics(const char* fontPath, QORFontMetrics& metrics) {
  const std::string path = fontPath;
  std::string text;
  if (path.rfind('.') == path.npos || !ReadFontText(sFindMetricsFile(path, ".afm"), text)) return E_FAIL;
  HRESULT result = E_FAIL;
  std::string_view rest = text, line;
  while (FAILED(result) && TakeLine(rest, line)) {
    int16_t width;
    result = sComputeWidthFromLongTabName(line, width);
    // 5 is the normal width: "Condensed" with -2 gives 3, "Extended" with 2 gives 7. The first
    // line of the file with such a word decides.
    if (SUCCEEDED(result)) metrics.widthClass = 5 + width;
  }
  std::string_view value;
  const auto read = [&](const char* key, int32_t& number) {
    // A missing key leaves the number as the caller set it.
    if (FindValue(text, key, value)) number = ToInteger(value);
  };
  if (FindValue(text, "Weight ", value)) metrics.weight = GetWeightClass(value);
  read("CapHeight", metrics.capHeight);
  read("Ascender", metrics.ascender);
  read("Descender", metrics.descender);
  int32_t count = 0;
  read("StartCharMetrics", count);
  // Limited because numberOfWidths has only 16 bits.
  ReadWidths(FindCharacterMetrics(text), std::min<int32_t>(count, UINT16_MAX), metrics);

  if (!path.ends_with(".pfb")) return result;
  // Overwrites the AFM text, so views taken from it are invalid from here on.
  if (!ReadFontText(sFindMetricsFile(path, ".inf"), text)) return E_FAIL;
  if (!FindValue(text, "StemWidth", value)) return result;
  metrics.stemWidth = ToInteger(value);
  // A stem width is enough for success, even when no word told the width class.
  return S_OK;
}
