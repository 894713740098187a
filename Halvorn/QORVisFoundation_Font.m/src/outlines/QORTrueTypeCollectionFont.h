#pragma once

#include "opentype/QOROpenTypeFont.h"

// A font of a TrueType collection, a file that holds several. Its entry in the registry tells which one.
class QOR_EXPORT QORTrueTypeCollectionFont : public QOROpenTypeFont {
  QORDeclareClass;

  explicit QORTrueTypeCollectionFont(int fontIndex, int faceNumber = 0)
      : QOROpenTypeFont(fontIndex), _faceNumber(faceNumber) {}
  QORTrueTypeCollectionFont() = default;

  // As the maker of this object gave it.
  int GetFaceNumber() const { return _faceNumber; }

  // Any other file counts as one font. All throw a font error when the file can't be opened.
  //
  // A file is counted once in the life of the process.
  static int sGetEmbeddedFontCount(const char* path);
  // Where the directory of a font lies. The number behind the last "_" of the name tells which one.
  static uint32_t sGetFontOffset(const char* name, const char* path);
  // The other way round; 0 for an unknown place.
  static int sGetFontNumber(const char* path, uint32_t offset);

 private:
  int _faceNumber = 0;
};
