#pragma once

#include <vector>

#include "fonts/QORFont.h"

struct QOR2DGeomTextAttributeSet;

// What may take the place of a font that is missing.
enum QORFontMapping : int32_t {
  QORFontMappingNone = 0,
  QORFontMappingSubstitutes = 1,  // 2 does the same
  QORFontMappingAlways = 3        // and "swiss.ttf" for fonts without substitute
};

// Finds fonts by the names that users see, and turns texts into shapes. It knows the fonts that were there at
// the first call.
class QOR_EXPORT VisFontServices {
 public:
  static VisFontServices* GetVisFontServices();
  static void sCleanup();

  // The font whose file, PostScript or family name this is; a family's font needs the style, too.
  QORFont* GetFont(const QORUnicodeString& name, QORFontStyle style, QORFontMapping mapping,
                   unsigned version);
  // S_OK and either lines or triangles, which are QORFont's and hold until the next text is shown.
  HRESULT GetStrokedText(const QORUnicodeString& text, const QORFont* font,
                         QOR2DGeomTextAttributeSet attributes, QOR2DGeomTextPolylineList*& lines,
                         QOR2DGeomTextTriPrimitiveList*& triangles);

 private:
  struct FontInfo {
    QORUnicodeString name, alias, family;
    QORFontStyle style;
  };
  void InitFontInfoCache();

  std::vector<FontInfo> _fonts;
};
