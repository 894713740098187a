#pragma once

#include <string>

#include "outlines/GlyphPixmap.h"
#include "outlines/OutlineGlyph.h"

class QORPostScriptFont;

// A character of a Type 1 or CID-keyed font: its charstring, decrypted, and the shapes drawn from that.
class QOR_EXPORT QORPostScriptGlyph : public OutlineGlyph {
 public:
  QORPostScriptGlyph(char16_t code, std::string name, const std::vector<unsigned char>& charString,
                     QORPostScriptFont& font, int part = 0, unsigned char byteCode = 0);

  void Tessellate(QOROutlineFont& font, int pass, int updateFontExtents) override;
  // The first half of that, which in pass 0 also sets the metrics.
  std::unique_ptr<GlyphContours> MakeOutline(QOROutlineFont& font, int pass, int updateFontExtents);
  const GlyphPixmap* GetPixmap(float angle, bool forSmallText) override;

  const std::string name;
  QORPostScriptFont& font;
  const int part;  // of the font, which has the subroutines

 private:
  // Draws the character with the TrueType font that looks like this one.
  void RenderTextToDIB(float angle);
  std::unique_ptr<GlyphPixmap> DrawPixmap(float angle, int size) const;

  struct Pixmaps {
    float angle;
    std::unique_ptr<GlyphPixmap> large, small;
  };
  std::vector<Pixmaps> _pixmaps;
  const unsigned char _byteCode;  // in the font's own encoding
};
