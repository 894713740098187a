// Looks for fonts that show what a font lacks.
#include <algorithm>
#include <strings.h>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORListVal.h"
#include "System/QORRecord.h"
#include "fonts/QORFontLinks.h"
#include "fonts/QORFontResourceError.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "opentype/QOROpenTypeFont.h"

namespace {

constexpr uint32_t AnyVersion = 0xFFFFFFFF;

bool IsRecordingOrReplaying() {
  const QORRecord* const record = QORRecord::GetMain();
  return record && (record->IsCapture() || record->IsReplay());
}

QOROpenTypeFont* GetOpenTypeFont(const char* name) {
  const QORFont* const font = QORFont::sGetFont(name, AnyVersion, false);
  return font ? QOROpenTypeFont::sGetOTFForTTF(font->_fontIndex) : nullptr;
}

QORUnicodeString GetFamily(int index) {
  QORUnicodeString unused, family;
  int number = 0;
  float angle = 0;
  QORFont::sGetFontOtherGeneralInformation(index, unused, unused, number, number, family, number, angle,
                                           unused, unused, unused);
  return family;
}

// Names are added once, whatever their case.
void AddName(std::vector<QORUnicodeString>& names, const QORUnicodeString& name) {
  if (name.IsEmpty()) return;
  for (const QORUnicodeString& known : names) {
    if (known.Compare(name)) return;
  }
  names.push_back(name);
}

// The font of a link: a file name, and for a collection behind a comma the family of one of its fonts. The
// links of that family count, too.
QOROpenTypeFont* GetFontPtrForName(std::vector<QORUnicodeString>& names, const QORUnicodeString& link) {
  const int comma = link.FindPosition(",");
  const QORUnicodeString file = comma < 0 ? link : link.GetSubString(0, comma);
  const QORUnicodeString face = comma < 0 ? QORUnicodeString() : link.GetSubString(comma + 1);
  // Missing fonts are no error here.
  const EnvFontGeneralInformationType* const first = QORFont::sEnvFontGenInfo;
  const EnvFontGeneralInformationType* const end = first + std::max(QORFont::sEnvFontCount, 0);
  const auto found = std::find_if(first, end, [&](const EnvFontGeneralInformationType& entry) {
    return strcasecmp(entry.fontName.c_str(), file.ConvertToChar()) == 0;
  });
  if (found == end) return nullptr;
  AddName(names, face);
  for (auto entry = found; entry != end; ++entry) {
    if (entry->fontPath != found->fontPath) continue;
    const QORUnicodeString family = GetFamily(static_cast<int>(entry - first));
    if (!face.IsEmpty() && !family.Compare(face)) continue;
    AddName(names, family);
    return GetOpenTypeFont(entry->fontName.c_str());
  }
  return nullptr;
}

// What stands in place of the system's links while fonts are tested.
QORUnicodeString GetRegSimulationFilePath() {
  constexpr char name[] = "FontLinkingRegistrySimulation";
  const char* const directory = QORGetEnv("BVK_TKZ_IN");
  const char* const slash = QORGetEnv("BVK_TKZ_SLASH");
  std::vector<std::string> paths = {std::string(directory ? directory : "") + (slash ? slash : "") + name};
  for (const std::string& root : QORFont::sGetFontRoots()) paths.push_back(root + "/" + name);
  for (const std::string& path : paths) {
    if (QORFileAccess(path.c_str(), 0) == 0) return path.c_str();
  }
  QORFontResourceError error(FoFileDoesNotExist);
  error.SetParameters(1, name);
  QORFont::sSendErrorMessage("QORFont", &error);
  return {};
}

// The links to a font with this name, the usual fonts of the machine last.
std::vector<QORUnicodeString> GetLinks(const QORUnicodeString& name) {
  std::vector<QORUnicodeString> links;
  const auto append = [&](const QORListValQORUnicodeString& list) {
    for (int i = 1; i <= list.Size(); ++i) links.push_back(list[i]);
  };
  if (IsRecordingOrReplaying() && !QORFont::sTestFont) {
    append(GetRecordReplayFallbackFonts());
    return links;
  }
  QORUnicodeString lines;
  if (QORFont::sTestFont) {
    lines = ReadFontLinkData(name, GetRegSimulationFilePath().ConvertToChar());
  } else {
    ReadSystemFontLinks(name, lines);
  }
  for (int begin = 0, end; (end = lines.SearchSubString("\n", begin)) >= 0; begin = end + 1) {
    links.push_back(lines.GetSubString(begin, end - begin));
  }
  if (!QORFont::sTestFont) append(GetFontLinkList(name));
  return links;
}

// Fonts of this family and style whose files are named alike.
std::vector<QOROpenTypeFont*> FindFontsInStyle(const QOROpenTypeFont& font, int bold, int italic) {
  std::vector<QOROpenTypeFont*> result;
  const QORUnicodeString family = GetFamily(font._fontIndex);
  const std::string name = family.ConvertToChar();
  const auto isSame = [](char a, char b) { return strncasecmp(&a, &b, 1) == 0; };
  const auto common = static_cast<size_t>(
      std::mismatch(name.begin(), name.end(), font._fontName.begin(), font._fontName.end(), isSame).first -
      name.begin());
  for (int i = 0; common > 0 && i < QORFont::sEnvFontCount; ++i) {
    const std::string& file = QORFont::sEnvFontGenInfo[i].fontName;
    if (strncasecmp(file.c_str(), name.c_str(), common) != 0) continue;
    int isBold, isItalic;
    QORFont::sGetFontStyle(i, isBold, isItalic);
    if (isBold != bold || isItalic != italic || !GetFamily(i).Compare(family)) continue;
    if (QOROpenTypeFont* const found = GetOpenTypeFont(file.c_str())) result.push_back(found);
  }
  return result;
}

}  // namespace

std::vector<QOROpenTypeFont::LinkedFont> QOROpenTypeFont::FindLinkedFonts() const {
  std::vector<LinkedFont> result;
  int bold, italic;
  sGetFontStyle(_fontIndex, bold, italic);
  std::vector<QORUnicodeString> names = {_familyName};
  for (size_t i = 0; i < names.size(); ++i) {
    for (const QORUnicodeString& link : GetLinks(names[i])) {
      QOROpenTypeFont* const font = GetFontPtrForName(names, link);
      const auto isKnown = [&](const LinkedFont& known) { return known.font == font; };
      if (!font || font == this || std::any_of(result.begin(), result.end(), isKnown)) continue;
      int foundBold, foundItalic;
      sGetFontStyle(font->_fontIndex, foundBold, foundItalic);
      const bool wantsOther = (bold || italic) && (foundBold != bold || foundItalic != italic);
      result.push_back(
          {font, wantsOther ? FindFontsInStyle(*font, bold, italic) : std::vector<QOROpenTypeFont*>()});
    }
  }
  return result;
}

QOROpenTypeFont* QOROpenTypeFont::GetAssociatedFontForCodeChar(char16_t code, int& glyph) {
  const QORVizFontCriticalSection lock;
  const auto has = [&](const QOROpenTypeFont& font) {
    glyph = font._sfnt.GetGlyphIndex(code);
    return glyph > 0;
  };
  if (code >= 0xE000 && code <= 0xF8FF) {
    // Characters that users made themselves.
    QORListValQORUnicodeString files;
    const bool isSimulated = IsRecordingOrReplaying() || sTestFont;
    (isSimulated ? ReadEudcFontSimulation : ReadEudcFontSettings)(_familyName, files);
    for (int i = 1; i <= files.Size(); ++i) {
      QOROpenTypeFont* const font = files[i].IsEmpty() ? nullptr : GetOpenTypeFont(files[i].ConvertToChar());
      if (font && has(*font) && !font->_sfnt.GetGlyphData(glyph).IsEmpty()) return font;
    }
    if (files.Size() > 0) {
      glyph = 0;
      return nullptr;
    }
  }
  if (!_linkedFonts) _linkedFonts = std::make_unique<std::vector<LinkedFont>>(FindLinkedFonts());
  for (const LinkedFont& linked : *_linkedFonts) {
    if (!has(*linked.font)) continue;
    const int found = glyph;
    for (QOROpenTypeFont* const font : linked.inStyle) {
      if (has(*font)) return font;
    }
    glyph = found;
    return linked.font;
  }
  return nullptr;
}

const char* QOROpenTypeFont::GetCharScript(char16_t code) {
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
  const auto* const script = std::lower_bound(std::begin(scripts), std::end(scripts), code,
                                              [](const auto& row, char16_t c) { return row.last < c; });
  return script != std::end(scripts) && code >= script->first ? script->tag : "DFLT";
}
