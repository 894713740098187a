#pragma once

#include "opentype/QOROpenTypeFont.h"

// A font of a TrueType collection, a file that holds several.
class QOR_EXPORT QORTrueTypeCollectionFont : public QOROpenTypeFont {
  QORDeclareClass;

  using QOROpenTypeFont::QOROpenTypeFont;

  // Any other file counts as one font. All throw a font error when the file can't be read.
  static int sGetEmbeddedFontCount(const std::string& path);
  // Where the directory of a font lies. The number behind the last "_" of the name tells which one.
  static uint32_t sGetFontOffset(const std::string& name, const std::string& path);
  // The other way round; 0 for an unknown place.
  static int sGetFontNumber(const std::string& path, uint32_t offset);
};
