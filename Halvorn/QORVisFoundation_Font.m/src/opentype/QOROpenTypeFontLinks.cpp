// Looks for fonts that show what a font lacks.
#include <algorithm>
#include <cstring>
#include <strings.h>

#include "Image/QORScreenFont.h"
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "fonts/FontFormats.h"
#include "fonts/FontUtilities.h"
#include "fonts/QORFontLinks.h"
#include "fonts/QORFontReport.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "opentype/QOROpenTypeFont.h"

namespace {

// The registry's entry of this name, or -1. Missing fonts are no error here, as they are for sGetFont.
int FindEntry(const QORUnicodeString& name) {
  // Proxies take the last places before sEnvFontCount, and the user's fonts follow after it. With
  // 100 fonts, 5 of them proxies, and 103 in all, the loop compares 0 to 94 and 100 to 102.
  const int firstProxy = QORFont::sEnvFontCount - QORFont::_numProxyFontsInEnv;
  for (int i = 0; i < QORFont::sEnvIncludingTTEFontCount; ++i) {
    const bool isProxy = i >= firstProxy && i < QORFont::sEnvFontCount;
    if (!isProxy && strcasecmp(QORFont::sEnvFontGenInfo[i].fontName.c_str(), name.ConvertToChar()) == 0)
      return i;
  }
  return -1;
}

// Takes -1 as well, so the result of FindEntry can be passed on unchecked. An entry without a
// loaded font is loaded here by its name, which makes this more costly than a look at the
// registry.
QOROpenTypeFont* GetFontOfEntry(int index) {
  if (index < 0) return nullptr;
  const EnvFontGeneralInformationType& entry = QORFont::sEnvFontGenInfo[index];
  if (entry.fontType != QORFontTypeTrueType && entry.fontType != QORFontTypeOpenType) return nullptr;
  return QOROpenTypeFont::sGetOpenTypeFont(entry.font ? entry.font
                                                      : QORFont::sGetFont(entry.fontName.c_str(), 0, false));
}

struct FamilyAndStyle {
  explicit FamilyAndStyle(int index) {
    QORUnicodeString unused;
    int isVariablePitch = 0;
    float italicAngle = 0;
    // The texts that are not needed all go into the same string, so its content means nothing
    // afterwards.
    QORFont::sGetFontOtherGeneralInformation(index, unused, unused, bold, italic, family, isVariablePitch,
                                             italicAngle, unused, unused, unused);
  }

  QORUnicodeString family;
  int bold = 0, italic = 0;
};

// Writes found in every case, with 0 for a null font, so a caller's earlier value does not survive
// a failed test.
bool HasGlyph(const QOROpenTypeFont* font, char16_t code, int& found) {
  found = font ? font->GetTables()->GetGlyphIndexFromCmapCache(code) : 0;
  return found > 0;
}

// A text without a comma gives one part, even when it is empty. FollowLink relies on this when it
// reads the first part before it checks the count.
void GetListOfCommaSeparatedStrings(QORListValQORUnicodeString& parts, const QORUnicodeString& text) {
  int begin = 0;
  for (int end; (end = text.SearchSubString(",", begin)) >= 0; begin = end + 1) {
    parts.Append(text.GetSubString(begin, end - begin));
  }
  parts.Append(text.GetSubString(begin));
}

// What both start with, whatever their case.
QORUnicodeString GetCommonString(QORUnicodeString a, QORUnicodeString b) {
  // The parameters are copies, so the caller's strings keep their case. "Serif" and "SERIFBD" give
  // "serif", which suits GetRequiredFontForStyle because it compares prefixes without regard to
  // case.
  a.ToLower();
  b.ToLower();
  int length = 0;
  while (length < std::min(a.GetLengthInChar(), b.GetLengthInChar()) && a[length] == b[length]) ++length;
  return a.GetSubString(0, length);
}

// A link is the name of a file, and for a collection behind a comma the family of one of its fonts.
QOROpenTypeFont* FollowLink(const QORUnicodeString& link) {
  // These lists count from 1: parts[1] is the file and parts[2] the family.
  QORListValQORUnicodeString parts;
  GetListOfCommaSeparatedStrings(parts, link);
  const int first = FindEntry(parts[1]);
  // A plain file, or a collection without a family, is settled by the entry found for the file
  // name. An unknown file also ends here, as GetFontOfEntry turns -1 into null.
  if (first < 0 || parts.Size() < 2 || strcasestr(parts[1].ConvertToChar(), ".ttc") == nullptr) {
    return GetFontOfEntry(first);
  }
  const EnvFontGeneralInformationType* const entries = QORFont::sEnvFontGenInfo;
  for (int i = 0; i < QORFont::sEnvFontCount - QORFont::_numProxyFontsInEnv; ++i) {
    // The fonts of a collection are separate entries with the same path, so the path finds the
    // collection and the family picks the font. If no family fits, the link leads nowhere rather
    // than to the first font of the file.
    if (entries[i].fontPath == entries[first].fontPath && FamilyAndStyle(i).family.Compare(parts[2])) {
      return GetFontOfEntry(i);
    }
  }
  return nullptr;
}

// Asks the screen fonts which of them shows the character, then looks for the registry entry with
// the same file and the same place in it. The result is null if the registry does not have that
// font.
QOROpenTypeFont* GetFontOfScreen(char16_t code) {
  const QORScreenFont font = QORScreenFont(QORScreenFontDescription()).GetFontOf(code);
  const std::string path = font.IsValid() ? font.GetFile().ConvertToChar() : "";
  for (int i = 0; !path.empty() && i < QORFont::sEnvFontCount - QORFont::_numProxyFontsInEnv; ++i) {
    const EnvFontGeneralInformationType& entry = QORFont::sEnvFontGenInfo[i];
    if (entry.fontPath != path) continue;
    // The registry knows a font in a collection by its byte offset and the screen font by its
    // number, so the offset is turned into a number before the two are compared.
    const int number = entry.faceOffset == 0 ? 0 : GetEmbeddedFontNumber(path, entry.faceOffset);
    if (number == font.GetFaceIndex()) return GetFontOfEntry(i);
  }
  return nullptr;
}

// What stands in place of the system's links while fonts are tested.
QORUnicodeString GetRegSimulationFilePath() {
  constexpr char name[] = "FontLinkingRegistrySimulation";
  const char* const directory = QORGetEnv("BVK_TKZ_IN");
  const char* const slash = QORGetEnv("BVK_TKZ_SLASH");
  // The place named by the environment comes first and the font roots after it. With neither
  // variable set, the first path is the bare name, which is looked up in the working directory.
  std::vector<std::string> paths = {std::string(directory ? directory : "") + (slash ? slash : "") + name};
  for (const std::string& root : QORFont::sGetFontRoots()) paths.push_back(root + "/" + name);
  for (const std::string& path : paths) {
    if (QORFileAccess(path.c_str(), 0) == 0) return path.c_str();
  }
  // Reached when none of the paths exists. The error is reported and the caller gets an empty
  // path.
  ReportFontError(FoFileDoesNotExist, name);
  return {};
}

}  // namespace

// Searches in a fixed order: the user's fonts for private codes, the links of the family and of
// the fonts they lead to, then the screen fonts. A hit is finally exchanged for a font of the same
// family in this font's style, if one shows the character. On success found is the glyph's index
// in the returned font.
QOROpenTypeFont* QOROpenTypeFont::GetAssociatedFontForCodeChar(char16_t code, int& found) {
  const QORVizFontCriticalSection lock;
  found = 0;
  const bool isPrivate = code >= 0xE000 && code <= 0xF8FF;
  QOROpenTypeFont* font = isPrivate ? GetAssociatedTTEFont(code, found) : nullptr;
  // A value of -1 ends the search as well: user fonts were opened but none shows the code, so null
  // is returned without a look at the links.
  if (found != 0) return font;

  Names names;
  names.Append(familyName);
  // The list grows while it is walked, because GetFontPtrForName appends the family of each linked
  // font. If A links to B and B to C, the names become A, B, C and the links of C are followed
  // too. Families already listed are not added again, so fonts that link to each other do not keep
  // the loop running.
  for (int cursor = 1; !font && cursor <= names.Size(); ++cursor) {
    font = GetAssociatedFontForCodeChar(names, cursor, code, found);
    if (!font) font = GetAssociatedFontForCodeCharInternal(names, cursor, code, found);
  }
  // The screen fonts are left out in tests and recorded sessions, whose results then rest on the
  // simulated or recorded links.
  if (!font && !sTestFont && !IsSessionRecorded()) {
    font = GetFontOfScreen(code);
    if (!HasGlyph(font, code, found)) font = nullptr;
  }
  const QORFontStyle style = GetFontStyle();
  if (!font || style == QORFontStyleRegular || style == font->GetFontStyle()) return font;
  int foundInStyle;
  QOROpenTypeFont* const inStyle = GetSameStyleFont(font, (style & QORFontStyleBold) != 0,
                                                    (style & QORFontStyleItalic) != 0, code, foundInStyle);
  // The index belongs to one font, so it must change together with the font. If no font of the
  // wanted style has the character, the first hit and its index stay.
  if (inStyle) found = foundInStyle;
  return inStyle ? inStyle : font;
}

// Gets the links of one family from the simulation file, the recorded session or the system, and
// tries them in turn. A recorded session has one list for all families, so names[cursor] plays no
// part there.
QOROpenTypeFont* QOROpenTypeFont::GetAssociatedFontForCodeChar(Names& names, int cursor, char16_t code,
                                                               int& found) {
  QORUnicodeString value;
  if (sTestFont) {
    // Only machines with the fonts that the simulation names.
    if (FindEntry("msgothic.ttc") < 0) return nullptr;
    value = ReadFontLinkData(names[cursor], GetRegSimulationFilePath().ConvertToChar());
  } else if (IsSessionRecorded()) {
    return GetFontPtrFromValueString(names, GetRecordReplayFallbackFonts(), code, found);
  } else {
    ReadSystemFontLinks(names[cursor], value);
  }
  return GetFontPtrFromValueString(names, value, code, found);
}

// Second source for the same family, tried after the system's links. It yields nothing in tests
// and recorded sessions, which bring their own lists.
QOROpenTypeFont* QOROpenTypeFont::GetAssociatedFontForCodeCharInternal(Names& names, int cursor,
                                                                       char16_t code, int& found) {
  if (sTestFont || IsSessionRecorded()) return nullptr;
  return GetFontPtrFromValueString(names, GetFontLinkList(names[cursor]), code, found);
}

// The order of the entries decides, as the first font with the character wins. Without entries,
// found keeps the value it came with.
QOROpenTypeFont* QOROpenTypeFont::GetFontPtrFromValueString(Names& names, const Names& entries, char16_t code,
                                                            int& found) {
  for (const QORUnicodeString& entry : entries) {
    QOROpenTypeFont* const font = GetFontPtrForName(names, entry);
    if (HasGlyph(font, code, found)) return font;
  }
  return nullptr;
}

// Each entry ends with a line feed or a null character.
QOROpenTypeFont* QOROpenTypeFont::GetFontPtrFromValueString(Names& names, const QORUnicodeString& value,
                                                            char16_t code, int& found) {
  // An entry is taken when its end mark is reached, so "a\nb\n" gives "a" and "b", while text
  // behind the last mark is not taken.
  Names entries;
  for (int begin = 0, end = 0; end < value.GetLengthInChar(); ++end) {
    if (value[end] != u'\n' && value[end] != u'\0') continue;
    entries.Append(value.GetSubString(begin, end - begin));
    begin = end + 1;
  }
  return GetFontPtrFromValueString(names, entries, code, found);
}

QOROpenTypeFont* QOROpenTypeFont::GetFontPtrForName(Names& names, const QORUnicodeString& entry) {
  auto link = linkedFonts.find(entry);
  // Failed links are kept as null too, so an entry that leads nowhere is searched for once and not
  // again for each character.
  if (link == linkedFonts.end()) link = linkedFonts.emplace(entry, FollowLink(entry)).first;
  QOROpenTypeFont* const font = link->second;
  // This feeds the loop in GetAssociatedFontForCodeChar, which later follows the links of this
  // family as well. It happens even if the font lacks the character at hand.
  if (font && !names.Locate(font->familyName)) names.Append(font->familyName);
  return font;
}

void QOROpenTypeFont::GetAllAssociatedTTEFonts(QORListValQORUnicodeString& names) const {
  names.RemoveAll();
  const bool isSimulated = IsSessionRecorded() || sTestFont;
  (isSimulated ? ReadEudcFontSimulation : ReadEudcFontSettings)(familyName, names);
}

// Leaves one of three results in found: the glyph's index, 0 if no user font could be opened, or
// -1 if some were opened but none shows the character. GetAssociatedFontForCodeChar depends on the
// difference between the last two.
QOROpenTypeFont* QOROpenTypeFont::GetAssociatedTTEFont(char16_t code, int& found) const {
  const QORVizFontCriticalSection lock;
  Names names;
  GetAllAssociatedTTEFonts(names);
  found = 0;
  for (const QORUnicodeString& name : names) {
    QOROpenTypeFont* const font = GetFontOfEntry(FindEntry(name));
    if (!font) continue;
    // Such files have a glyph for every code, but most are empty.
    if (HasGlyph(font, code, found) && QOROpenTypeGlyph(*font, code, found).GetContourCount() > 0)
      return font;
    found = -1;
  }
  return nullptr;
}

// The flags are compared as numbers and not as truth values, so callers must pass 0 or 1 as the
// registry holds them.
bool QOROpenTypeFont::CheckFontForFamilyAndStyle(const QORUnicodeString& family, int fontIndex, int bold,
                                                 int italic) {
  const FamilyAndStyle font(fontIndex);
  return font.bold == bold && font.italic == italic && font.family.Compare(family);
}

QOROpenTypeFont* QOROpenTypeFont::GetRequiredFontForStyle(const QORUnicodeString& family,
                                                          const QORUnicodeString& prefix, int bold,
                                                          int italic, char16_t code, int& found) {
  const QORVizFontCriticalSection lock;
  found = 0;
  const auto length = static_cast<size_t>(prefix.GetLengthInByte());
  // An empty prefix finds nothing. Without this test a comparison over zero bytes would match
  // every entry.
  for (int i = 0; length > 0 && i < sEnvFontCount - _numProxyFontsInEnv; ++i) {
    // This cheap test on the file name comes first, so that family and style are asked for, and
    // fonts loaded, for few entries.
    if (strncasecmp(sEnvFontGenInfo[i].fontName.c_str(), prefix.ConvertToChar(), length) != 0) continue;
    QOROpenTypeFont* const font =
        CheckFontForFamilyAndStyle(family, i, bold, italic) ? GetFontOfEntry(i) : nullptr;
    if (HasGlyph(font, code, found)) return font;
  }
  return nullptr;
}

// Narrows the search to file names that begin like the font's own. For a family "Serif Pro" in
// "serifb.ttf" the prefix is "serif", which also admits "serifi.ttf". If family and file name
// share no beginning, nothing is found.
QOROpenTypeFont* QOROpenTypeFont::GetSameStyleFont(const QOROpenTypeFont* font, int bold, int italic,
                                                   char16_t code, int& found) {
  found = 0;
  if (!font) return nullptr;
  const QORUnicodeString family = FamilyAndStyle(font->_fontIndex).family;
  return GetRequiredFontForStyle(family, GetCommonString(family, font->_fontName.c_str()), bold, italic, code,
                                 found);
}

const char* QOROpenTypeFont::GetCharScript(char16_t code) {
  // The rows must stay in ascending order without overlaps, because the search below halves the
  // table. Tags have four characters, filled up with blanks as in "lao ".
  static constexpr struct {
    char16_t first, last;
    const char* tag;
  } scripts[] = {
      {0x0000, 0x02AF, "latn"}, {0x0370, 0x03FF, "grek"}, {0x0400, 0x052F, "cyrl"}, {0x0530, 0x058F, "armn"},
      {0x0590, 0x05FF, "hebr"}, {0x0600, 0x06FF, "arab"}, {0x0700, 0x074F, "syrc"}, {0x0780, 0x07BF, "thaa"},
      {0x0900, 0x097F, "deva"}, {0x0980, 0x09FF, "beng"}, {0x0A00, 0x0A7F, "guru"}, {0x0A80, 0x0AFF, "gujr"},
      {0x0B00, 0x0B7F, "orya"}, {0x0B80, 0x0BFF, "taml"}, {0x0C00, 0x0C7F, "telu"}, {0x0C80, 0x0CFF, "knda"},
      {0x0D00, 0x0D7F, "mlym"}, {0x0D80, 0x0DFF, "sinh"}, {0x0E00, 0x0E7F, "thai"}, {0x0E80, 0x0EFF, "lao "},
      {0x0F00, 0x0FFF, "tibt"}, {0x1000, 0x109F, "mymr"}, {0x10A0, 0x10FF, "geor"}, {0x1100, 0x11FF, "jamo"},
      {0x1200, 0x137F, "ethi"}, {0x13A0, 0x13FF, "cher"}, {0x1400, 0x167F, "cans"}, {0x1680, 0x169F, "ogam"},
      {0x16A0, 0x16FF, "runr"}, {0x1780, 0x17FF, "khmr"}, {0x1800, 0x18AF, "mong"}, {0x1E00, 0x1EFF, "latn"},
      {0x1F00, 0x1FFF, "grek"}, {0x2800, 0x28FF, "brai"}, {0x3040, 0x30FF, "kana"}, {0x3100, 0x312F, "bopo"},
      {0x4E00, 0x9FAF, "hani"}, {0xA000, 0xA4CF, "yi  "}, {0xAC00, 0xD7AF, "hang"}};
  // Finds the first range that ends at or after the code; the start is checked afterwards. 0x05D0
  // gives "hebr", while 0x0300 arrives at the Greek row, lies before its start 0x0370 and so gives
  // "DFLT".
  const auto* const script = std::lower_bound(std::begin(scripts), std::end(scripts), code,
                                              [](const auto& row, char16_t c) { return row.last < c; });
  return script != std::end(scripts) && code >= script->first ? script->tag : "DFLT";
}
