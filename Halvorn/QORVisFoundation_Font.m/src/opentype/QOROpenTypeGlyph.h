#pragma once

#include <cstdio>

#include "opentype/SfntGlyph.h"

class QOROpenTypeFont;
class SfntFontData;

// A character of an OpenType font. Its glyph may belong to another font that helps out.
class QOR_EXPORT QOROpenTypeGlyph : public SfntGlyph {
 public:
  // Other fonts don't help out while the variable AlternateFontMode is set.
  QOROpenTypeGlyph(QOROpenTypeFont& font, char16_t character);
  // A glyph that is known already.
  QOROpenTypeGlyph(QOROpenTypeFont& font, char16_t character, int glyphIndex);

  char16_t GetGlyphCodeChar() const { return code; }
  QOROpenTypeFont& GetFont() const { return *_Font; }
  bool IsFromAssociatedFont() const { return _FromAssociatedFont; }
  // In that font. 0 is the sign for missing characters.
  int GetGlyphIndex() const { return _GlyphIndex; }

  float GetGlyphTessellationFactor() const { return _TessellationFactor; }
  void SetGlyphTessellationFactor(float factor) { SetTessellationFactor(factor); }

  struct Metrics {
    int top = 0, bottom = 0;
    int advance = 0;  // to the next character
  };
  // Cubic outlines reach to the base line.
  Metrics GetOpenTypeGlyphMetrics();
  // The same for a caller who holds the file of the glyph's font open.
  HRESULT GetOpenTypeGlyphMetricsFromFile(FILE* file, Metrics& metrics);

  // Of GlyphOutlinePoint. The points belong to the glyph.
  QORRawCollPV GetGlyphOutlinePoints() { return GetPoints(GlyphOutlinePoint::OpenType); }
  // The contours of each part that the glyph is put together from; a simple glyph is one part.
  void GetGlyphCompositeData(int& isComposite, int& componentCount, QORRawCollint& contourCounts);
  int GetContourCount();

 private:
  HRESULT LoadOutline(GlyphOutline& outline) override;
  HRESULT BuildGlyfOutline(GlyphOutline& outline);
  HRESULT BuildCFFOutline(GlyphOutline& outline);  // CID-keyed or not
  void ReadMetrics(const SfntFontData& data);
  void ReadGlyfMetrics(const SfntFontData& data);
  void ComputeOutlineMetrics(const GlyphOutline& outline);

  QOROpenTypeFont* _Font;
  int _GlyphIndex;
  bool _FromAssociatedFont = false;

  bool _MetricsReady = false;
  int _YMax = 0, _YMin = 0, _AdvanceWidth = 0;
  int _ContourCount = -1;  // until the outline was read
  std::vector<int> _ComponentContourCounts;
};
