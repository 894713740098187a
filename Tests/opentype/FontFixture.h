#pragma once

#include <gtest/gtest.h>

#include "System/QORFiles.h"
#include "TestFont.h"
#include "opentype/QOROpenTypeFont.h"
#include "support/FontEnvironment.h"

// For tests with fonts of their own, and with those of the machine if they ask for them.
class FontFixture : public testing::Test {
 protected:
  using Attributes = QOR2DGeomTextAttributeSet;

  explicit FontFixture(bool withSystemFonts = false) : environment(withSystemFonts) {}

  static QOROpenTypeFont* Get(const char* name) {
    return dynamic_cast<QOROpenTypeFont*>(QORFont::sGetFont(name, 21000, false));
  }
  // The fonts that were fetched before are gone.
  QOROpenTypeFont* Add(const char* name, const std::string& file) const {
    environment.Write(std::string("Fonts/") + name, file);
    QORFont::sResetEnvironment();
    return Get(name);
  }
  QOROpenTypeFont* Add(const char* name, TestFont font) const { return Add(name, font.Build()); }
  static QORFileHolder Open(const QORFont& font) {
    return QORFileHolder(QOROpenFile(font._fontFilePath.c_str(), "rb"));
  }

  // From (0, 0), one unit for a font unit.
  static Attributes MakeAttributes(const QORFont& font, int path = 0, unsigned version = 21000) {
    constexpr float origin[2] = {};
    constexpr int alwaysKerned = 1;
    Attributes attributes;
    QORFont::sComputeGeomAttributeSet(attributes, origin, "", font._fontMetrics[1], 0, 3, 1, &font, path, 0,
                                      0, 1, 0, alwaysKerned, version);
    return attributes;
  }

  FontEnvironment environment;
};
