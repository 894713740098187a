// What lists of fonts show of Type 1 fonts.
#include "fonts/QORFontReport.h"
#include "outlines/PostScriptText.h"
#include "outlines/QORType1Font.h"

constinit EnvType1FontGeneralInformationType* QORType1Font::sEnvType1FontGenInfo = nullptr;
constinit int QORType1Font::sEnvType1FontCount = 0;
constinit bool QORType1Font::sEnvType1FontGenInfoFilled = false;

namespace {

// The PCLStrokeWeight of bold fonts, and the one that stands for none told.
constexpr int BoldStroke = 3, NoStroke = -1000;

}  // namespace

void QORType1Font::sInitializeType1StaticData() {
  // Frees the table of an earlier call.
  sResetType1Environment();
  // Has room for every PostScript font, though only the first sEnvType1FontCount entries are used.
  // The PostScript table must be filled before.
  sEnvType1FontGenInfo = new EnvType1FontGeneralInformationType[static_cast<size_t>(sEnvPostScriptFontCount)];
  for (int i = 0; i < sEnvPostScriptFontCount; ++i) {
    if (sGetRegistryEntry(i).fontType != QORFontTypePostScript) continue;
    sEnvType1FontGenInfo[sEnvType1FontCount++].postScriptIndex = i;
  }
}

void QORType1Font::sResetType1Environment() {
  delete[] std::exchange(sEnvType1FontGenInfo, nullptr);
  sEnvType1FontCount = 0;
  sEnvType1FontGenInfoFilled = false;
}

QORType1Font::Entry QORType1Font::sInitializeType1StaticFontInformation(int type1Index) {
  return sInitializePostScriptStaticFontInformation(sEnvType1FontGenInfo[type1Index].postScriptIndex);
}

int QORType1Font::sFindType1Index(int fontIndex) {
  const int postScriptIndex = sFindPostScriptIndex(fontIndex);
  // If entries 0, 2 and 3 of the PostScript table are Type 1 fonts, they sit at 0, 1 and 2 here,
  // and 3 is found at 2.
  for (int i = 0; i < sEnvType1FontCount; ++i) {
    if (sEnvType1FontGenInfo[i].postScriptIndex == postScriptIndex) return i;
  }
  QORThrowFontError(FoInUnknown, fontIndex);
}

void QORType1Font::sReadInfGeneralInformation(int type1Index) {
  const Entry entry = sInitializeType1StaticFontInformation(type1Index);
  EnvType1FontHeaderType& info = sEnvType1FontGenInfo[type1Index].header;
  if (info.infState != MetricsFileState::NotLookedFor) return;
  // Set before the search, so that a font without a file isn't looked for again.
  info.infState = MetricsFileState::Missing;
  info.MSMenuName = sGetPlainName(entry.font);
  const std::string file = sFindMetricsFile(entry.font.fontPath, ".inf");
  if (file.empty()) return;
  // Set before the items are read: after one that throws, later calls return at once with what was
  // read so far.
  info.infState = MetricsFileState::Found;
  const char* const path = entry.font.fontPath.c_str();
  std::string value;
  if (sReadAsciiFileItem(file, "PCLStrokeWeight", value)) {
    if (value.find_first_not_of(' ') == value.npos) QORThrowFontError(FoInBadWeight, path);
    entry.header.PCLStrokeWeight = ToInteger(value);
  }
  if (sReadAsciiFileItem(file, "MSMenuName", value)) {
    std::string_view name;
    if (!FindBetween(value, '(', ')', name)) QORThrowFontError(FoInBadMSMenuName, path);
    info.MSMenuName = name;
  }
  if (sReadAsciiFileItem(file, "CapHeight", value))
    entry.header.CapHeight = static_cast<uint16_t>(ToInteger(value));
}

void QORType1Font::sReadFileItselfHeaderGeneralInformation(const File& file, const Entry& entry) {
  EnvOutlineFontHeaderType& header = entry.header;
  // FullName is filled last, so it tells that all the others are there. A read that throws before
  // leaves it empty, and the next call starts over.
  if (!header.FullName.empty()) return;
  const std::string_view plainName = sGetPlainName(entry.font);
  // A missing key gives the fallback; a key without its text in parentheses is an error.
  const auto read = [&](const char* key, unsigned error, std::string_view missing) {
    const std::string_view item = file.FindItem(key);
    std::string_view value = missing;
    if (!item.empty() && !FindBetween(item, '(', ')', value)) QORThrowFontError(error, file.path.c_str());
    return std::string(value);
  };
  header.FamilyName = read("FamilyName", FoInBadFamilyName, plainName);
  header.Weight = read("Weight", FoInBadWeight, header.PCLStrokeWeight == BoldStroke ? "Bold" : "Regular");
  header.FontName = plainName;
  if (std::string_view item = file.FindItem("FontName"); !item.empty()) {
    // Drops the key's own slash: in "FontName /Abc def" the next one starts the name, which gives
    // "Abc".
    item.remove_prefix(1);
    std::string_view name;
    if (!FindBetween(item, '/', ' ', name)) QORThrowFontError(FoInBadFontName, file.path.c_str());
    header.FontName = name;
  }
  std::string_view pitch = file.FindItem("isFixedPitch");
  // The first word is the key, so a header without it counts as variable.
  header.IsVariablePitch = TakeWord(pitch).empty() || TakeWord(pitch) == "false";
  if (std::string_view angle = file.FindItem("ItalicAngle"); !TakeWord(angle).empty()) {
    header.ItalicAngle = static_cast<float>(ToNumber(angle));
  }
  header.FullName = read("FullName", FoInBadFullName, plainName);
}

void QORType1Font::sComputeType1FontGeneralInformation() {
  // The flag is set before the work, so this runs once until sResetType1Environment clears it.
  if (std::exchange(sEnvType1FontGenInfoFilled, true)) return;
  for (int i = 0; i < sEnvType1FontCount; ++i) {
    const Entry entry = sInitializeType1StaticFontInformation(i);
    // One that can't be read leaves the others their names.
    CatchFontErrors([&] {
      // In this order, as the stroke weight may stand in for the header's Weight.
      sReadInfGeneralInformation(i);
      sReadFileItselfHeaderGeneralInformation(File(entry.font.fontPath), entry);
    });
    EnvOutlineFontHeaderType& header = entry.header;
    const EnvType1FontHeaderType& info = sEnvType1FontGenInfo[i].header;
    const bool hasMenuName = info.infState == MetricsFileState::Found;
    // A stroke weight from the ".inf" file outranks the header's Weight, so 3 is bold even beside
    // "Regular".
    const bool isBold = hasMenuName && header.PCLStrokeWeight != NoStroke
                            ? header.PCLStrokeWeight == BoldStroke
                            : sIsBoldWeight(header.Weight);
    sFillTabNames(header, header.FullName, hasMenuName ? info.MSMenuName : header.FontName, hasMenuName,
                  isBold);
  }
}
