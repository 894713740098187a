#include "fonts/FontFormats.h"

#include <algorithm>
#include <memory>

#include "fonts/QORFontMapManager.h"
#include "outlines/QORCIDFont.h"
#include "outlines/QORStrokeFont.h"
#include "outlines/QORType1Font.h"

QORFont* MakeFont(const char* fileName, int fontIndex) {
  if (HasFileExtension(fileName, "font") || HasFileExtension(fileName, "FONT")) {
    auto font = std::make_unique<QORStrokeFont>(fontIndex);
    font->ReadFontFile();
    return font.release();
  }
  const auto has = [&](std::initializer_list<const char*> extensions) {
    return std::any_of(extensions.begin(), extensions.end(),
                       [&](const char* extension) { return HasFileExtension(fileName, extension); });
  };
  if (has({"pfb", "PFB", "pfa", "PFA", "ps", "PS"})) return new QORType1Font(fontIndex);
  if (has({"cid", "CID"})) return new QORCIDFont(fontIndex);
  return nullptr;
}

QORFont* GetFontForVersion(QORFont* font, unsigned) {
  return font;
}

int GetEmbeddedFontCount(const std::string&) {
  return 1;
}

uint32_t GetEmbeddedFontOffset(const std::string&, const std::string&) {
  return 0;
}

void InitializeFontClasses() {
  QOROutlineFont::sInitializeOutlineStaticData();
  QORPostScriptFont::sInitializePostScriptStaticData();
  QORCMAP::sBuildCMapTable();
}

void ReadOutlineFontHeaders() {
  QORType1Font::sComputeType1FontGeneralInformation();
  QORCIDFont::sComputeCIDFontGeneralInformation();
}

void ResetFontClasses() {
  QORCMAP::sResetCMapTable();
  QORPostScriptFont::sResetPostScriptEnvironment();
  QOROutlineFont::sResetOutlineEnvironment();
}
