/*
 * Chooses the class that reads a font file, answers questions about collections with a fallback
 * when reading fails, and takes the static data of all font classes through its life.
 * InitializeFontClasses builds that data, ReadOutlineFontHeaders lets the four file formats
 * compute their general information, and ResetFontClasses takes it down.
 */
#include "fonts/FontFormats.h"

#include <memory>

#include "fonts/QORFontMapManager.h"
#include "fonts/QORFontReport.h"
#include "outlines/QORCIDFont.h"
#include "outlines/QORStrokeFont.h"
#include "outlines/QORTrueTypeCollectionFont.h"
#include "outlines/QORTrueTypeFont.h"
#include "outlines/QORType1Font.h"

namespace {

// A file that can't be read counts as one font, which will lack all characters.
template <class Read>
auto ReadCollection(const Read& read, decltype(read()) otherwise) {
  // When read() throws, the assignment doesn't happen and `otherwise` still holds the caller's
  // fallback.
  CatchFontErrors([&] { otherwise = read(); });
  return otherwise;
}

}  // namespace

QORFont* MakeFont(const char* fileName, int fontIndex) {
  const auto has = [&](std::initializer_list<const char*> extensions) {
    return HasFileExtension(fileName, extensions);
  };
  if (has({"font", "FONT"})) {
    // ReadFontFile may throw; until release() hands the font to the caller, the unique_ptr deletes
    // it in that case.
    auto font = std::make_unique<QORStrokeFont>(fontIndex);
    font->ReadFontFile();
    return font.release();
  }
  if (has({"ttf", "TTF", "tte", "TTE"})) return new QORTrueTypeFont(fontIndex);
  if (has({"otf", "OTF"})) return new QOROpenTypeFont(fontIndex);
  if (has({"ttc", "TTC"})) return new QORTrueTypeCollectionFont(fontIndex);
  if (has({"cid", "CID"})) return new QORCIDFont(fontIndex);
  // Any other extension ends here, so the result is never null.
  return new QORType1Font(fontIndex);
}

QORFont* GetFontForVersion(QORFont* font, unsigned version) {
  constexpr unsigned firstWithOpenType = 18000, none = 0xFFFFFFFF;
  // The value 0xFFFFFFFF needs its own test, as it would otherwise count as a very late version.
  // So 17999 and 0xFFFFFFFF keep the font, while 18000 goes on to the cast.
  if (version < firstWithOpenType || version == none || QORFont::sTTFR17) return font;
  auto* const trueType = dynamic_cast<QORTrueTypeFont*>(font);
  return trueType ? &trueType->GetOpenTypeFont() : font;
}

int GetEmbeddedFontCount(const std::string& path) {
  return ReadCollection([&] { return QORTrueTypeCollectionFont::sGetEmbeddedFontCount(path.c_str()); }, 1);
}

uint32_t GetEmbeddedFontOffset(const std::string& name, const std::string& path) {
  return ReadCollection([&] { return QORTrueTypeCollectionFont::sGetFontOffset(name.c_str(), path.c_str()); },
                        0);
}

int GetEmbeddedFontNumber(const std::string& path, uint32_t offset) {
  return ReadCollection([&] { return QORTrueTypeCollectionFont::sGetFontNumber(path.c_str(), offset); }, 0);
}

void InitializeFontClasses() {
  // The data shared by the formats comes first, and TrueType precedes OpenType; ResetFontClasses
  // keeps the opposite order for these.
  QOROutlineFont::sInitializeOutlineStaticData();
  QORPostScriptFont::sInitializePostScriptStaticData();
  QORType1Font::sInitializeType1StaticData();
  QORCIDFont::sInitializeCIDStaticData();
  QORTrueTypeFont::sInitializeTrueTypeStaticData();
  QOROpenTypeFont::sInitializeOpenTypeStaticData();
}

void ReadOutlineFontHeaders() {
  QORType1Font::sComputeType1FontGeneralInformation();
  QORCIDFont::sComputeCIDFontGeneralInformation();
  QORTrueTypeFont::sComputeTrueTypeFontGeneralInformation();
  QOROpenTypeFont::sComputeOpenTypeFontGeneralInformation();
}

void ResetFontClasses() {
  QORType1Font::sResetType1Environment();
  QORCIDFont::sResetCIDEnvironment();
  QOROpenTypeFont::sResetOpenTypeEnvironment();
  QORTrueTypeFont::sResetTrueTypeEnvironment();
  QORPostScriptFont::sResetPostScriptEnvironment();
  QOROutlineFont::sResetOutlineEnvironment();
}
