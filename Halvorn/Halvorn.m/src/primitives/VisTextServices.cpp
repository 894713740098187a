/*
 * Draws texts into pictures of one byte a pixel by adding the coverage of letter after letter to a
 * Canvas. Annotation texts take their glyphs from screen fonts and give a list of pictures, one
 * for each font. A FreeType text is laid out as textured quads instead, and each quad is copied
 * from the atlas that the layout filled. In both cases letters are moved up by the descent, so
 * that what hangs below the base line has room.
 */
#include "primitives/VisTextServices.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QORCharacterFont.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "texturefonts/QORFreeTypeTextureFont.h"
#include "textures/QORTexturePixelImage.h"
#include "twod/QOR2DAnnotationTextGP.h"

namespace {

// A picture of coverage that letters are added to.
class Canvas {
 public:
  Canvas(int width, int height) : _width(width), _height(height) {
    // A size of zero or less makes no image; Add then does nothing and Take gives null, which
    // callers turn into E_FAIL.
    if (width > 0 && height > 0) _image.reset(new QORPixelImage(width, height, L));
    if (_image && !_image->IsValid()) _image.reset();
  }

  // The box of a letter may overlap its neighbour's, which must not be wiped. What lies outside is cut off.
  void Add(int left, int bottom, int width, int height, const unsigned char* coverage, size_t stride) {
    if (!_image) return;
    unsigned char* const pixels = _image->GetPixelsToModify();
    // The bounds count from the letter's own corner: a letter 10 wide at left 5 on a canvas 12
    // wide is drawn for x from 0 to 6, and one at left -2 starts with x = 2.
    for (int y = std::max(0, -bottom); y < std::min(height, _height - bottom); ++y) {
      for (int x = std::max(0, -left); x < std::min(width, _width - left); ++x) {
        unsigned char& pixel = pixels[static_cast<size_t>(bottom + y) * _width + left + x];
        const int added = coverage[y * stride + x];
        // Adds a share of what is still missing to 255, rounded: 128 on 128 gives 128 + 64 = 192.
        // The sum can't pass 255, and a coverage of 0 leaves the pixel as it was.
        pixel = static_cast<unsigned char>(pixel + (added * (255 - pixel) + 127) / 255);
      }
    }
  }

  // Null for one without pixels.
  QORHolder<QORPixelImage> Take() { return std::move(_image); }

 private:
  const int _width, _height;
  QORHolder<QORPixelImage> _image;
};

QORHolder<QORPixelImage> DrawAnnotation(const QORUnicodeString& text, const QORScreenFont& font) {
  Canvas canvas(font.GetTextWidth(text), font.GetMetrics().height);
  // The pen moves by the advance, not by the width of the glyph, so boxes may overlap or leave
  // gaps.
  int pen = 0;
  for (const QORScreenGlyph* const glyph : font.GetGlyphs(text)) {
    canvas.Add(pen + glyph->left, font.GetMetrics().descent + glyph->bottom, glyph->width, glyph->height,
               glyph->coverage, glyph->width);
    pen += glyph->advance;
  }
  return canvas.Take();
}

HRESULT GetAnnotationImages(const QORUnicodeString* text, list<QORPixelImage>& images) {
  // Made at the first call and kept until the process ends, so no destructor runs at exit.
  static const QORCharacterFont& fonts = *new QORCharacterFont;
  images.Empty();
  if (!text) return E_FAIL;
  // Pictures are gathered here first: when one font fails, the holders free the others and the
  // list stays empty rather than half filled.
  std::vector<QORHolder<QORPixelImage>> made;
  for (int i = 1; i < QORCharacterFont::Styles * QORCharacterFont::Sizes; ++i)
    if (!made.emplace_back(DrawAnnotation(*text, fonts.GetScreenFont(i)))) return E_FAIL;
  for (QORHolder<QORPixelImage>& image : made) images.AppendItem(image.release());
  return S_OK;
}

}  // namespace

HRESULT VisTextServices::Get2DAnnotationImages(const QOR2DAnnotationTextGP* iGP,
                                               list<QORPixelImage>& images) {
  // A null primitive is passed on as a null text, so that the list is emptied in that case too.
  return GetAnnotationImages(iGP ? &iGP->GetText() : nullptr, images);
}

HRESULT VisTextServices::Get3DAnnotationImages(const QOR3DAnnotationTextGP* iGP,
                                               list<QORPixelImage>& images) {
  return GetAnnotationImages(iGP ? &iGP->GetText() : nullptr, images);
}

HRESULT VisTextServices::GetFreeTypeTextGPImages(const QORFreeTypeTextGP* iGP, QORPixelImage*& image,
                                                 int& width, int& height) {
  // Set before any check, so that the caller finds null after each failure.
  image = nullptr;
  if (!QORCheckPointer(iGP)) return E_FAIL;
  // Held until the return, as the face is cloned and the glyphs are laid out below.
  const QORVizFontCriticalSection lock;
  const QORFreeTypeTextFormat* const format = iGP->GetTextFormat();
  const QORFreeTypeFace* const gpFaceOriginal = format ? format->GetFace() : nullptr;
  if (!QORCheckPointer(gpFaceOriginal)) return E_FAIL;
  // A face and an atlas of our own leave those that frames use as they are.
  QORFreeTypeFace* gpFace = nullptr;
  gpFaceOriginal->Clone(&gpFace);
  if (!QORCheckPointer(gpFace)) return E_FAIL;
  const QORHolder<QORFreeTypeFace> face(gpFace);
  // Declared after the face it uses, and so destroyed before it.
  const QORHolder<QORFreeTypeTextureFont> font(new QORFreeTypeTextureFont(nullptr, gpFace));

  QORFreeType::GlobalMetrics metrics;
  unsigned vertexCount = 0;
  float *positions = nullptr, *uvs = nullptr;
  int right, top;
  if (FAILED(face->GetGlobalMetrics(&metrics)) ||
      FAILED(font->TesselateString2DBasic(iGP->GetString(), 0, 0, nullptr, 0, nullptr, vertexCount,
                                          &positions, &uvs, right, top, width, height)))
    return E_FAIL;
  // The layout hands over both arrays, which go back through free and not delete. Each has two
  // floats a vertex.
  const std::unique_ptr<float, void (*)(void*)> ownPositions(positions, std::free), ownUVs(uvs, std::free);
  const QORPixelImage* const atlas = font->GetTexturePixelImage();
  // Asked for only after the layout, which is what puts the letters into the atlas.
  if (!atlas) return E_FAIL;
  int atlasWidth, atlasHeight;
  atlas->GetSize(atlasWidth, atlasHeight);

  Canvas canvas(right, metrics.descent + top);
  // Rounded and not cut off, since a product a little below a whole number would lose a texel. In
  // an atlas 256 wide, 0.25 gives 64 and 0.3125 gives 80, a letter of 16 columns.
  const auto texel = [](float uv, int size) { return static_cast<int>(std::lround(uv * size)); };
  // Four vertices make one quad, so the third corner lies two vertices, or four floats, after the
  // first.
  for (unsigned vertex = 0; vertex < vertexCount; vertex += 4) {
    // The first corner of a quad is the lower left one, the third lies across.
    const float *corner = positions + 2 * vertex, *low = uvs + 2 * vertex, *high = low + 4;
    const int x = texel(low[0], atlasWidth), y = texel(low[1], atlasHeight);
    canvas.Add(static_cast<int>(corner[0]), static_cast<int>(corner[1]) + metrics.descent,
               texel(high[0], atlasWidth) - x, texel(high[1], atlasHeight) - y,
               atlas->GetPixelsToRead() + static_cast<size_t>(y) * atlasWidth + x, atlasWidth);
  }
  // The reference passes to the caller.
  image = canvas.Take().release();
  return image ? S_OK : E_FAIL;
}
