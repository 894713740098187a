#include "fonts/FontFormats.h"

#include <memory>

#include "fonts/QORFontMapManager.h"
#include "outlines/QOROutlineFont.h"
#include "outlines/QORStrokeFont.h"

QORFont* MakeFont(const char* fileName, int fontIndex) {
  if (HasFileExtension(fileName, "font") || HasFileExtension(fileName, "FONT")) {
    auto font = std::make_unique<QORStrokeFont>(fontIndex);
    font->ReadFontFile();
    return font.release();
  }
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
}

void ReadOutlineFontHeaders() {}

void ResetFontClasses() {
  QOROutlineFont::sResetOutlineEnvironment();
}
