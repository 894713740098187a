#pragma once

#include <vector>

#include "System/QORBaseUnknown.h"
#include "System/QORUnicodeString.h"
#include "texturefonts/QORFreeType.h"
#include "texturefonts/QORFreeTypeTextureAtlas.h"

class QORFreeTypeFace;
class QORFreeTypeTextFormat;
class QORTexturePixelImage;
struct EffectParams;

// Turns texts into quads that show parts of an atlas. A glyph gets into the atlas when a text first needs it.
// Fonts for texts in 3D may keep pictures of distances, see QORFreeTypeDistanceTransform.
class QOR_EXPORT QORFreeTypeTextureFont : public QORBaseUnknown {
  QORDeclareClass;

  // Without an atlas, it has a small one of its own.
  QORFreeTypeTextureFont(QORFreeTypeTextureAtlas* atlas, QORFreeTypeFace* face);
  QORFreeTypeTextureFont(QORFreeTypeTextureAtlas* atlas, const QORFreeTypeTextFormat* format);

  QORFreeTypeFace* GetFace() const { return _face; }
  void SetFace(QORFreeTypeFace* face);
  // Whether it draws what the format asks for.
  bool IsFormatCompatible(const QORFreeTypeTextFormat* format) const;
  bool HasDistances() const { return _hint == QORFreeType::FormatHint3DAlphaTested; }

  // Puts the text's glyphs into the atlas. A full atlas grows, and is emptied; the other fonts that use it
  // notice.
  HRESULT CacheString(const QORUnicodeString& text);
  void ClearCache() { _images.clear(); }

  // The text as one quad a character: from the lower left corner on around, 2 floats a vertex, in pixels. The
  // caller frees both arrays with free. `points` are the places of the glyphs, or null. With flipY, y grows
  // downwards.
  HRESULT TesselateString2D(const QORUnicodeString& text, float x, float y,
                            const QORFreeType::PenPoint* points, unsigned char flipY, EffectParams* effect,
                            unsigned& vertexCount, float** positions, float** uvs);
  // The same in samples. Also answers where the last quad ends, where the highest one does, and the text's
  // size.
  HRESULT TesselateString2DBasic(const QORUnicodeString& text, float x, float y,
                                 const QORFreeType::PenPoint* points, unsigned char flipY,
                                 EffectParams* effect, unsigned& vertexCount, float** positions, float** uvs,
                                 int& lastRight, int& top, int& width, int& height);

  // 0 without one.
  unsigned GetAtlasTextureId() const { return _atlas->Texture(); }
  // Changes when the quads of texts are out of date.
  unsigned GetAtlasTextureToken() const { return _atlas->GetGeneration(); }
  QORTexturePixelImage* GetTexturePixelImage() const { return _atlas->GetTexturePixelImage(); }

  // The same font with glyphs drawn by a pen of this radius, in 1/16 pixel. It lives as long as this one has
  // its face.
  QORFreeTypeTextureFont* GetOutlineFont(int radius);

 protected:
  ~QORFreeTypeTextureFont() override;

 private:
  struct Image {
    char32_t code;
    unsigned generation;  // of the atlas that it is in, 0 for none
    float uv[4];
    QORFreeType::ImageMetrics metrics;
  };
  // A quad in samples.
  struct Quad {
    float left, bottom, right, top;
    float uv[4];
  };

  QORFreeTypeTextureFont(QORFreeTypeTextureAtlas* atlas, QORFreeTypeFace* face, QORFreeType::FormatHint hint);
  void GetFaceData();
  QORFreeTypeTextureFont* CreateOutlineFont(QORFreeTypeTextureAtlas* atlas, QORFreeTypeFace* face);
  void ReserveBuffer(size_t size) {
    if (_buffer.size() < size) _buffer.resize(size);
  }
  Image* FindImage(char32_t code);
  FreetypeFontStatus FindTexture(Image* image);
  FreetypeFontStatus FindTextures(const QORUnicodeString& text);
  bool FitsIntoAtlas(const QORUnicodeString& text);
  bool Cached(const QORUnicodeString& text);
  // Of the picture of a glyph, on each side.
  int GetMargin() const { return HasDistances() ? 6 : 0; }
  void ApplyDistanceTransform(size_t width, size_t height);
  template <class Adapt>
  HRESULT Tesselate(const QORUnicodeString& text, float x, float y, const QORFreeType::PenPoint* points,
                    bool flipY, unsigned& vertexCount, float** positions, float** uvs, const Adapt& adapt);

  QORFreeTypeTextureAtlas* _atlas;
  QORFreeTypeFace* _face;
  QORFreeType::FormatHint _hint;
  std::vector<unsigned char> _buffer;
  std::vector<Image> _images;  // sorted by code

  // What the face was like when it was set.
  QORUnicodeString _family;
  QORFreeType::FontWeight _weight = QORFreeType::FontWeightNormal;
  QORFreeType::FontStyle _style = QORFreeType::FontStyleUpright;
  QORFreeType::RenderMode _renderMode = QORFreeType::RenderHinted;
  QORFreeType::GlobalMetrics _metrics;

  std::vector<QORFreeTypeTextureFont*> _outlineFonts;
};
