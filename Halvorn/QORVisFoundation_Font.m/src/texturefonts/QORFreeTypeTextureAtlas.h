#pragma once

#include <span>

#include "System/QORBaseUnknown.h"
#include "texturefonts/QORVisRectPacker.h"

class QORTexturePixelImage;

// What comes of putting a glyph into an atlas.
enum FreetypeFontStatus : int {
  FontStatusOk = 0,
  FontStatusNoGlyph = 2,
  FontStatusNoTexture = 3,
  FontStatusAtlasFull = 4
};

// One texture for the pictures of many glyphs, a byte a texel. Single pictures are never taken out: who finds
// it full resets it. Each new texture has a new generation, so that pictures of an older one are recognised.
class QOR_EXPORT QORFreeTypeTextureAtlas : public QORBaseUnknown {
 public:
  explicit QORFreeTypeTextureAtlas(unsigned width = 256, unsigned height = 256);

  float Width() const { return static_cast<float>(_width); }
  float Height() const { return static_cast<float>(_height); }
  // Empties it.
  void SetDimensions(unsigned width, unsigned height);
  // Makes room for one more attempt to pack: the first after a failure empties it, each further one doubles
  // its sides once more, too. False and no change when that is too large for a texture.
  bool PackingTry(unsigned attempt);
  struct Size {
    int width, height;
  };
  // Whether pictures of these sizes find room together once it is empty and as large as it becomes.
  bool CouldHold(std::span<const Size> pictures) const;
  // An empty texture of this size, unless there is one since the atlas was last emptied.
  HRESULT CreateTexture(unsigned width, unsigned height);
  // Free texels on each side of a picture.
  void SetPaddingX(unsigned padding) { _paddingX = padding; }
  void SetPaddingY(unsigned padding) { _paddingY = padding; }

  // The margins are free texels, too. `uv` receives the lower left and the upper right corner, 0 to 1.
  FreetypeFontStatus Pack(const unsigned char* image, unsigned width, unsigned height, unsigned marginX,
                          unsigned marginY, float* uv);

  // The driver's copy, 0 without one.
  virtual unsigned Texture();
  unsigned GetGeneration() const { return _generation; }
  // Null before it was needed.
  QORTexturePixelImage* GetTexturePixelImage() const { return _texture; }

 protected:
  ~QORFreeTypeTextureAtlas() override;

 private:
  // How often its sides may double.
  bool CanGrow(double factor) const;

  unsigned _width, _height;
  unsigned _paddingX = 0, _paddingY = 0;
  unsigned _generation = 0;
  bool _isCurrent = false;  // the texture
  QORVisRectPacker _packer;
  QORTexturePixelImage* _texture = nullptr;
};
