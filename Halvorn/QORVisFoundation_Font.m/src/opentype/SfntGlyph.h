#pragma once

#include <array>
#include <vector>

#include "System/QORRawColl.h"
#include "System/QORSysTypes.h"
#include "fonts/GlyphSupport.h"
#include "fonts/QOR2DGeomText.h"
#include "opentype/GlyphOutlinePoint.h"

class QORFont;
struct GlyphOutline;

// A character of a TrueType or OpenType font with its shapes, which are made when they are first asked for. A
// space has none, and a damaged glyph neither. A derived class reads the outline.
class QOR_EXPORT SfntGlyph : public GlyphBoundsAccumulator {
 public:
  ~SfntGlyph() override;

  // The outline as closed lines.
  const QOR2DGeomTextPolylineList& GetGlyphPolylineList();
  // Its inside; empty without a graphics driver.
  const QOR2DGeomTextTriPrimitiveList& GetGlyphTriPrimitiveList();

  // Three numbers each: the font's ascent, height of capitals and descent; and widths that only a font
  // service of the system would tell, all 0.
  HRESULT GetGlyphFontMetrics(int* vertical, int* horizontal) const;

 protected:
  explicit SfntGlyph(char16_t character) { code = character; }

  virtual HRESULT LoadOutline(GlyphOutline& outline) = 0;
  void CopyFontMetrics(const QORFont& font);
  // Of GlyphOutlinePoint. The points belong to the glyph.
  QORRawCollPV GetPoints(GlyphOutlinePoint::Style style);
  // From 0.1 to below 1; the shapes are made anew. Other values are ignored.
  void SetTessellationFactor(float factor);

  float _TessellationFactor = 1;

 private:
  void ClearGlyphSamples();

  std::array<int, 3> _FontMetricsCopy{};
  std::vector<GlyphOutlinePoint> _Points;
  bool _hasPolylines = false, _hasTriangulation = false;
  QOR2DGeomTextPolylineList _PolylineResults;
  QOR2DGeomTextTriPrimitiveList _TriangulationResults;
};
