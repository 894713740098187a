#pragma once

#include "System/QORBaseUnknown.h"

class QORFreeTypeFace;
class QORFreeTypeFontCollection;
class QORFreeTypeFontFile;
class QORFreeTypeTextFormat;
class QORUnicodeString;
struct FT_LibraryRec_;

// Owns a FreeType library and makes what works with it. A factory and its faces belong to one thread at a
// time. What is created has one reference for the caller.
class QOR_EXPORT QORFreeTypeFactory : public QORBaseUnknown {
 public:
  QORFreeTypeFactory() = default;

  HRESULT CreateFace(QORFreeTypeFontFile* file, int faceIndex, QORFreeTypeFace** face);
  HRESULT CreateFontCollection(QORFreeTypeFontCollection** collection);
  HRESULT CreateFontFile(const QORUnicodeString& name, QORFreeTypeFontFile** file);
  HRESULT CreateTextFormat(QORFreeTypeFace* face, QORFreeTypeTextFormat** format);

  // Faces do that themselves where nobody has.
  HRESULT CreateLibrary();

 protected:
  ~QORFreeTypeFactory() override;

 private:
  FT_LibraryRec_* _library = nullptr;
};
