#pragma once

#include <memory>
#include <vector>

#include "fonts/GlyphSupport.h"

class GlyphContours;
class GlyphTriangles;
class GlyphPixmap;
class QOROutlineFont;
struct QOR2DGeomTextPolylineList;
struct QOR2DGeomTextTriPrimitiveList;

// The outline of a character, as the font file describes it and as lines and triangles. There are two of
// each: in the library's quality (pass 0), and in the font's own one (pass 1) when it has been set.
class QOR_EXPORT OutlineGlyph : public GlyphBoundsAccumulator {
 public:
  OutlineGlyph(int size, const unsigned char* data);
  ~OutlineGlyph() override;

  // Makes the shapes of one pass; done by the glyphs of each format.
  virtual void Tessellate(QOROutlineFont& font, int pass, int updateFontExtents);
  virtual void ReleaseFontQualityShapes();

  // Append the finest shapes that there are.
  virtual void AddPolylines(const float* offset, const float* matrix, QOR2DGeomTextPolylineList& out) const;
  virtual void AddTriangles(const float* offset, const float* matrix,
                            QOR2DGeomTextTriPrimitiveList& out) const;
  // A picture of the glyph, turned by about this angle in degrees; null when the format has none.
  virtual const GlyphPixmap* GetPixmap(float angle, bool forSmallText);

  std::vector<unsigned char> data;
  std::unique_ptr<GlyphContours> contours[2];
  std::unique_ptr<GlyphTriangles> triangles[2];
};
