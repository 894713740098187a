#pragma once

#include <memory>
#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORUnicodeString.h"
#include "primitives/QORDynamicGP.h"

class QORFreeTypeTextFormat;
class QORFreeTypeTextureFont;
namespace QORFreeType {
struct PenPoint;
}

// A text at a point whose letters are rectangles of a texture, the atlas of its texture font. Renders fetch
// the rectangles in the layout that suits them.
class QOR_EXPORT QORFreeTypeTextGP : public QORDynamicGP {
  QORDeclareClass;

  static constexpr unsigned char Tag = 188;

  QORFreeTypeTextGP();
  QORFreeTypeTextGP(const QORMathPointf& position, const QORUnicodeString& text,
                    QORFreeTypeTextFormat* format);
  QORFreeTypeTextGP(const QORFreeTypeTextGP&) = delete;
  QORFreeTypeTextGP& operator=(const QORFreeTypeTextGP&) = delete;

  const QORUnicodeString& GetString() const { return _text; }
  const QORMathPointf& GetPosition() const { return _position; }
  QORFreeTypeTextFormat* GetTextFormat() const;
  // Where the pen stands before each character and after the last one; null until the text has been drawn.
  const QORFreeType::PenPoint* GetBasePoints() const { return _basePoints.get(); }
  // That of the format, unless another one has been set.
  QORFreeTypeTextureFont* GetTextureFont() const;
  void SetTextureFont(QORFreeTypeTextureFont* font);

  // How the corners of the letters follow each other. Points have two coordinates, or three.
  enum TessellationFormat : uint32_t {
    Any = 0,
    Quads2D = 1,
    Triangles2D = 2,
    Strip2D = 3,
    Quads3D = 4,
    Triangles3D = 5,
    Strip3D = 6
  };
  // The arrays stay with the primitive and hold until the next call; their sizes count floats. Any is
  // answered with 2D quads. With flipY, y grows downwards.
  HRESULT Get(int& first, const float*& positions, unsigned& vertexCount, unsigned& positionSize,
              const float*& textureCoordinates, unsigned& textureCoordinateSize, TessellationFormat& layout,
              int flipY) const;
  // Nothing is written without a format.
  void GetBoundingBox(QORMathPointf& minimum, QORMathPointf& maximum) const;

  // Effects. Colours are red, green, blue and alpha.
  void SetOutline(unsigned char on) { _outline = on; }
  unsigned char GetOutline() const { return _outline; }
  void SetOutlineColor(const float color[4]);
  void GetOutlineColor(float* color) const;
  void SetOutlineRadius(int radius) { _outlineRadius = radius; }
  int GetOutlineRadius() const { return _outlineRadius; }
  void SetShadow(unsigned char on) { _shadow = on; }
  unsigned char GetShadow() const { return _shadow; }
  void SetShadowColor(const float color[4]);
  void GetShadowColor(float* color) const;
  void SetShadowOffset(const float offset[3]);
  void GetShadowOffset(float* offset) const;

  // The direction of writing, see QORFreeTypePen; others than 0 to 3 are 0.
  void SetOrientation(int orientation);
  int GetOrientation() const { return _orientation; }
  // The text stands on its head when both are on.
  void SetInvertFlag(int on) { _invert = on; }
  int GetInvertFlag() const { return _invert; }
  void SetUseInvertFlag(int on) { _useInvert = on; }
  int GetUseInvertFlag() const { return _useInvert; }

  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;
  // Streams name the font by family, size, weight and style. The font manager belongs to the thread that
  // draws, so a text that was read asks it only when it needs its format.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QORFreeTypeTextGP() override;

 private:
  struct FontName;

  void FollowFormat() const;
  void PlaceCharacters();
  void Tesselate(QORFreeTypeTextureFont& font, TessellationFormat layout, bool flipY) const;

  QORUnicodeString _text;
  std::unique_ptr<FontName> _fontName;               // of a text that was read
  mutable QORFreeTypeTextFormat* _format = nullptr;  // counted, as is the font
  mutable QORFreeTypeTextureFont* _textureFont = nullptr;
  QORMathPointf _position;
  mutable bool _hasFontOfFormat = false;
  mutable int32_t _renderMode = 0;  // of the format, when the font was chosen and the characters were placed
  mutable std::unique_ptr<QORFreeType::PenPoint[]> _basePoints;

  // What the texture font has made of the text, as long as its atlas is the same.
  mutable std::vector<float> _positions;
  mutable std::vector<float> _textureCoordinates;
  mutable unsigned _atlasToken = 0;
  mutable TessellationFormat _layout = Any;
  mutable bool _isFlipped = false;
  mutable bool _isValid = false;

  unsigned char _outline = 0;
  unsigned char _shadow = 0;
  int _outlineRadius = 0;
  float _outlineColor[4] = {};
  float _shadowColor[4] = {};
  float _shadowOffset[3] = {};
  int _orientation = 0;
  int _invert = 0;
  int _useInvert = 0;
};
