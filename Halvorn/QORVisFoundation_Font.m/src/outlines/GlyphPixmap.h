#pragma once

#include "fonts/GlyphSupport.h"

class QORPixelImage;
struct QOR2DGeomTextPixmap;
struct QOR2DGeomTextPixmapList;

// A picture of a glyph, drawn once and then used in any size: one byte a pixel, 255 inside the glyph.
class QOR_EXPORT GlyphPixmap : public GlyphDescriptionBase {
 public:
  // Takes the caller's reference of the image.
  GlyphPixmap(QORPixelImage* image, float originX, float originY)
      : image(image), originX(originX), originY(originY) {}
  ~GlyphPixmap() override;

  QORPixelImage* const image;
  const float originX, originY;  // the glyph's origin in its picture, in pixels
};

// A smaller copy in this colour (red, green, blue) whose opacity is the glyph's coverage. From scale 1 on the
// picture itself is zoomed, without colour. Null when nothing is left. The caller gets a reference.
QOR_EXPORT QORPixelImage* ScaleGlyphPixmap(const GlyphPixmap& glyph, float scale,
                                           const unsigned char* colour);
// Appends that copy.
QOR_EXPORT void AddGlyphPixmapToList(const GlyphPixmap& glyph, float scale, const unsigned char* colour,
                                     QOR2DGeomTextPixmapList& list);
// Draws the smaller copy into the picture of a text, its origin at this position. Where glyphs overlap the
// greater opacity counts. From scale 1 on nothing is drawn.
QOR_EXPORT void PlaceGlyphsForShow2DText(const GlyphPixmap& glyph, const float* position, float scale,
                                         const unsigned char* colour, QOR2DGeomTextPixmap& target);
