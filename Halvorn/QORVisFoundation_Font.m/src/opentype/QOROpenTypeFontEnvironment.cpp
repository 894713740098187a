// What the font registry keeps about the fonts of these formats.
#include <cmath>
#include <iterator>

#include "fonts/QORFontMetrics.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "outlines/QORTrueTypeFont.h"

namespace {

// Applies to FamilyName alone. ShortTabName, LongTabName and the other names keep their full
// length.
constexpr size_t MaxFamilyLength = 59;

// Only the round hundreds from 100 to 900 have a name: 700 gives names[6], "Bold". Values such as
// 0, 650 or 950 fall back to "Regular".
const char* GetWeightName(int weight) {
  constexpr const char* names[] = {"Thin", "Ultra-light", "Light",      "Regular", "Medium",
                                   "Demi", "Bold",        "Ultra-bold", "Heavy"};
  return weight >= 100 && weight <= 900 && weight % 100 == 0 ? names[weight / 100 - 1] : "Regular";
}

void ReadHeader(const EnvFontGeneralInformationType& entry, EnvOutlineFontHeaderType& header) {
  constexpr int demi = 600;
  SfntFontData data;
  data.LoadSfntFontFile(entry.fontPath.c_str(), entry.faceOffset);
  QORFontNames names;
  data.ReadNameTableStrings(names);
  // The file name without its extension stands in for names that the font leaves empty. If the
  // extension does not occur in the name, find gives npos and substr keeps the whole name.
  const std::string file = entry.fontName.substr(0, entry.fontName.find("." + entry.fileExtension));
  const auto choose = [&](const QORUnicodeString& name) {
    return name.IsEmpty() ? file : std::string(name.ConvertToChar());
  };
  header.ShortTabName = header.LongTabName = choose(names.familyName);
  header.FamilyName = header.ShortTabName.substr(0, MaxFamilyLength);
  header.FullName = choose(names.fullName);
  header.FontName = choose(names.postScriptName);

  QORFontPostScriptInfo info;
  data.ReadPostScriptInfo(info);
  header.ItalicAngle = info.italicAngle;
  header.IsVariablePitch = info.isFixedPitch == 0;
  // Either sign is enough, since a font may state an angle near zero and still call its style
  // "Italic".
  header.IsItalic = std::abs(info.italicAngle) > 0.1f || names.subfamilyName.FindPosition("Italic") >= 0;

  int weight = 0, width = 0;
  data.ReadOS2WeightWidth(weight, width);
  header.Weight = GetWeightName(weight);
  // The name is tested too because a weight such as 650 lies above the limit but has got the
  // fallback name "Regular" and must not count as bold.
  header.IsBold = weight >= demi && header.Weight != "Regular";
  // Classes 1 to 9 become -4 to 4 with the normal class 5 at 0, so 3 gives -2. Values outside that
  // range count as normal.
  header.Width = static_cast<int16_t>(width >= 1 && width <= 9 ? width - 5 : 0);
}

}  // namespace

// A TrueType font gives the OpenType font that it holds, and an OpenType font gives itself. The
// result is null for an index outside the registry, an entry whose font is not loaded, a font of
// another kind, or while sTTFR17 is set.
QOROpenTypeFont* QOROpenTypeFont::sGetOTFForTTF(int fontIndex) {
  const QORVizFontCriticalSection lock;
  if (sTTFR17 || fontIndex < 0 || fontIndex >= sEnvIncludingTTEFontCount) return nullptr;
  QORFont* const font = sEnvFontGenInfo[fontIndex].font;
  auto* const trueType = dynamic_cast<QORTrueTypeFont*>(font);
  return trueType ? &trueType->GetOpenTypeFont() : dynamic_cast<QOROpenTypeFont*>(font);
}

// Walks the outline entries, which refer to the general registry by fontIndex, and fills the
// headers of TrueType and OpenType fonts. Entries of other formats are passed over.
void QOROpenTypeFont::sComputeOpenTypeFontGeneralInformation() {
  for (int i = 0; i < sEnvOutlineFontCount; ++i) {
    const EnvFontGeneralInformationType& entry = sEnvFontGenInfo[sEnvOutlineFontGenInfo[i].fontIndex];
    if (entry.fontType != QORFontTypeTrueType && entry.fontType != QORFontTypeOpenType) continue;
    sInitializeOutlineStaticFontInformation(i);
    ReadHeader(entry, *sEnvOutlineFontGenInfo[i].header);
  }
}
