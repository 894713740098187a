// What lists of fonts show of Type 1 fonts.
#include "System/QORFiles.h"
#include "fonts/QORFontResourceError.h"
#include "outlines/PostScriptText.h"
#include "outlines/QORType1Font.h"

using Info = EnvPostScriptFontGeneralInformationType;

namespace {

constexpr int BoldStroke = 3, NoStroke = -1000;

}  // namespace

void QORType1Font::sReadInfGeneralInformation(const Entry& entry) {
  Info& info = entry.info;
  if (info.infState != Info::NotLookedFor) return;
  info.infState = Info::Missing;
  info.menuName = sGetPlainName(entry.font);
  std::vector<char> content;
  const std::string inf = sFindMetricsFile(entry.font.fontPath, ".inf");
  if (inf.empty() || QORReadFile(inf.c_str(), content) != 0) return;
  info.infState = Info::Found;
  const std::string_view text(content.data(), content.size());
  const char* const path = entry.font.fontPath.c_str();
  std::string_view value;
  if (FindValue(text, "PCLStrokeWeight", value)) {
    if (value.find_first_not_of(' ') == value.npos) QORThrowFontError(FoInBadWeight, path);
    entry.header.PCLStrokeWeight = ToInteger(value);
  }
  if (FindValue(text, "MSMenuName", value)) {
    std::string_view name;
    if (!FindBetween(value, '(', ')', name)) QORThrowFontError(FoInBadMSMenuName, path);
    info.menuName = name;
  }
  if (FindValue(text, "CapHeight", value)) entry.header.CapHeight = static_cast<uint16_t>(ToInteger(value));
}

void QORType1Font::sReadFileItselfHeaderGeneralInformation(const File& file, const Entry& entry) {
  EnvOutlineFontHeaderType& header = entry.header;
  if (!header.FullName.empty()) return;
  const std::string_view plainName = sGetPlainName(entry.font);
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
    item.remove_prefix(1);
    std::string_view name;
    if (!FindBetween(item, '/', ' ', name)) QORThrowFontError(FoInBadFontName, file.path.c_str());
    header.FontName = name;
  }
  std::string_view pitch = file.FindItem("isFixedPitch");
  header.IsVariablePitch = TakeWord(pitch).empty() || TakeWord(pitch) == "false";
  if (std::string_view angle = file.FindItem("ItalicAngle"); !TakeWord(angle).empty()) {
    header.ItalicAngle = static_cast<float>(ToNumber(angle));
  }
  header.FullName = read("FullName", FoInBadFullName, plainName);
}

void QORType1Font::sComputeType1FontGeneralInformation() {
  for (Info& info : sEnvPostScriptFontGenInfo()) {
    const Entry entry = sGetEntry(info);
    if (entry.font.fontType != QORFontTypePostScript) continue;
    try {
      sReadInfGeneralInformation(entry);
      sReadFileItselfHeaderGeneralInformation(File(entry.font.fontPath), entry);
    } catch (const QORError_var& error) {
      // The others have names all the same.
      if (!error->IsAKindOf(QORFontResourceError::ClassName())) throw;
      sSendErrorMessage("QORFont", error.Get());
    }
    EnvOutlineFontHeaderType& header = entry.header;
    const bool hasMenuName = info.infState == Info::Found;
    const std::string& weight = header.Weight;
    const bool isBold = hasMenuName && header.PCLStrokeWeight != NoStroke
                            ? header.PCLStrokeWeight == BoldStroke
                            : weight == "Bold" || weight == "bold" || weight == "BOLD";
    sFillTabNames(header, header.FullName, hasMenuName ? info.menuName : header.FontName, hasMenuName,
                  isBold);
  }
}
