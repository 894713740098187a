// Shows texts as pictures.
#include <algorithm>
#include <vector>

#include "Image/QORPixelImage.h"
#include "System/QORLetterMarks.h"
#include "fonts/GlyphPen.h"
#include "fonts/QORFont.h"
#include "outlines/GlyphPixmap.h"
#include "outlines/OutlineGlyph.h"
#include "outlines/QOROutlineFont.h"
#include "outlines/QORStrokeFont.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "viewpoint/QORViewpoint.h"

namespace {

struct PlacedPixmap {
  const GlyphPixmap* pixmap;
  QORMathPoint2Df place;
};

QORMathPoint2Df Project(const PixmapRenderingInformationType& info, float x, float y) {
  QORMathPoint2Df pixel;
  info.viewpoint->ComputePixelFromModel(QORMathPointf(x, y, 0), pixel, info.width, info.height,
                                        info.pixelsPerMM, info.ratio);
  return pixel;
}

// One picture for each character that has one, and the way from each to the next.
void FillList(const std::vector<PlacedPixmap>& glyphs, float scale,
              const PixmapRenderingInformationType& info, QOR2DGeomTextPixmapList& list) {
  const PlacedPixmap* previous = nullptr;
  for (const PlacedPixmap& glyph : glyphs) {
    if (!glyph.pixmap) continue;
    if (previous) {
      QOR2DGeomTextPixmapList::Entry& entry = list.entries[list.count - 1];
      entry.offsetX = glyph.place.x - previous->place.x;
      entry.offsetY = glyph.place.y - previous->place.y;
    } else {
      list.x = glyph.place.x, list.y = glyph.place.y;
    }
    const int count = list.count;
    AddGlyphPixmapToList(*glyph.pixmap, scale, info.colour, list);
    if (list.count > count) previous = &glyph;
  }
}

// The pixels that the text covers.
struct ScreenBox {
  ScreenBox(const PixmapRenderingInformationType& info, QOR2DGeomTextAttributeSet& attributes,
            QOR2DGeomTextBoundingBox& box) {
    float corners[8];
    QOR2DGeometricTextGP::sComputeBoundingBox(attributes, box, corners);
    QORMathPoint2Df low = Project(info, corners[0], corners[1]), high = low;
    for (int i = 2; i < 8; i += 2) {
      const QORMathPoint2Df pixel = Project(info, corners[i], corners[i + 1]);
      low = QORMathPoint2Df(std::min(low.x, pixel.x), std::min(low.y, pixel.y));
      high = QORMathPoint2Df(std::max(high.x, pixel.x), std::max(high.y, pixel.y));
    }
    static constexpr float limit = 1 << 20;  // of a text that fills the screen many times
    const auto truncate = [](float value) { return static_cast<int>(std::clamp(value, -limit, limit)); };
    left = truncate(low.x), right = truncate(high.x);
    top = truncate(low.y), bottom = truncate(high.y) + 1;
  }
  int GetWidth() const { return right - left + 1; }
  int GetHeight() const { return bottom - top; }
  // Rows of an image count from the bottom.
  QORMathPoint2Df ToImage(const QORMathPoint2Df& pixel) const {
    return QORMathPoint2Df(pixel.x - static_cast<float>(left), static_cast<float>(bottom) - pixel.y);
  }

  int left, right, top, bottom;
};

}  // namespace

void* QORFont::ShowPixmaps(int mode, const PixmapRenderingInformationType& info, int length,
                           const char16_t* text, QOR2DGeomTextAttributeSet& attributes,
                           QOR2DGeomTextBoundingBox& box) {
  const bool forSmallText = info.smallGlyphs != 0;
  const float scale = info.pixelFactor * attributes.height / (forSmallText ? 20.f : 60.f);
  const auto* const stroke = dynamic_cast<const QORStrokeFont*>(this);
  GlyphPen pen(attributes, box.textOrigin, _fontMetrics[1] * attributes.spacing);
  std::vector<PlacedPixmap> glyphs;
  for (int i = 0; i < length; ++i) {
    if (text[i] == QORJoinedMark && i > 0) continue;
    OutlineGlyph* const glyph = stroke ? nullptr : GetOutlineGlyph(text[i]);
    GlyphCell cell{_fontMetrics[0], _fontMetrics[2], _fontMetrics[3], _fontMetrics[4]};
    if (stroke) cell = stroke->GetGlyphOrReplacement(text[i])->GetCell();
    if (glyph) cell = {glyph->top, glyph->bottom, glyph->right, glyph->left};
    const QORMathPoint2Df place = pen.Place(cell, static_cast<float>((cell.right - cell.left) / 2));
    glyphs.push_back({glyph ? glyph->GetPixmap(info.angle, forSmallText) : nullptr, place});
  }
  if (mode == 1) {
    FillList(glyphs, scale, info, s2DTextPixmaps);
    return &s2DTextPixmaps;
  }

  QOR2DGeomTextPixmap& result = s2DTextPixmap;
  result.x = box.textOrigin.x, result.y = box.textOrigin.y;
  if (glyphs.empty()) {
    result.anchorX = result.anchorY = 0.5f;
    result.image = new QORPixelImage(1, 1, RGBA);
    return &result;
  }
  if (!info.viewpoint) return nullptr;
  result.x = glyphs.front().place.x, result.y = glyphs.front().place.y;
  const ScreenBox screen(info, attributes, box);
  const QORMathPoint2Df anchor = screen.ToImage(Project(info, box.textOrigin.x, box.textOrigin.y));
  result.anchorX = anchor.x, result.anchorY = anchor.y;
  constexpr int64_t maxPixels = 1 << 26;
  if (int64_t{screen.GetWidth()} * screen.GetHeight() > maxPixels) return nullptr;
  result.image = new QORPixelImage(screen.GetWidth(), screen.GetHeight(), RGBA);
  if (!result.image || !result.image->GetPixelsToRead()) {
    result.Clear();
    return nullptr;
  }
  for (const PlacedPixmap& glyph : glyphs) {
    if (!glyph.pixmap) continue;
    result.image->SetXPixelSize(glyph.pixmap->image->GetXPixelSize());
    result.image->SetYPixelSize(glyph.pixmap->image->GetYPixelSize());
    const QORMathPoint2Df place = screen.ToImage(Project(info, glyph.place.x, glyph.place.y));
    PlaceGlyphsForShow2DText(*glyph.pixmap, &place.x, scale, info.colour, result);
  }
  return &result;
}
