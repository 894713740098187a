#pragma once

#include <vector>

#include "System/QORBaseUnknown.h"
#include "primitives/QORCharacterFont.h"
#include "textures/IVisTexturePtr.h"

// A font of the render engine whose glyphs lie in a texture: a text is drawn as one quadrilateral a
// character. Lengths are in pixels.
class QOR_EXPORT vITextureFont : public QORBaseUnknown {
 public:
  struct Corner {
    float position[3];
    float uv[2];
  };

  virtual IVisTexturePtr GetTexture() const = 0;
  // Brings the glyphs of the text into the texture.
  virtual HRESULT AddCharacters(const QORUnicodeString& text) = 0;
  virtual float GetHeight() const = 0;
  virtual float GetDescent() const = 0;
  virtual void GetStringSize(const QORUnicodeString& text, float& width, float& height) const = 0;
  // Four corners a character, from the start of the base line.
  virtual HRESULT LayOut(const QORUnicodeString& text, std::vector<Corner>& corners) = 0;
};

// The character font of a render engine; the driver's is GetGlobalCharacterFont.
class QOR_EXPORT vICharacterFont : public QORCharacterFont {
 public:
  // The font keeps it. Null where there is none.
  virtual vITextureFont* GetTextureFont(unsigned) { return nullptr; }
};
