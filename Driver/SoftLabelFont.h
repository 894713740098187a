#pragma once

#include <mutex>
#include <unordered_map>
#include <vector>

#include "drawinfo/vICharacterFont.h"

// The letters of a screen font as a texture, for texts that are drawn from draw information.
class SoftLabelFont final : public vITextureFont {
 public:
  static constexpr int Size = 512;  // of the texture, in texels

  explicit SoftLabelFont(const QORScreenFont& font) : _font(font), _texels(size_t{Size} * Size) {}

  // White, with the coverage as alpha.
  IVisTexturePtr GetTexture() const override;
  // Fails when the texture is full.
  HRESULT AddCharacters(const QORUnicodeString& text) override;
  float GetHeight() const override { return static_cast<float>(_font.GetMetrics().height); }
  float GetDescent() const override { return static_cast<float>(_font.GetMetrics().descent); }
  void GetStringSize(const QORUnicodeString& text, float& width, float& height) const override;
  // Of each character the left corners and then the right ones, the upper one first.
  HRESULT LayOut(const QORUnicodeString& text, std::vector<Corner>& corners) override;

  // Row 0 is the lowest one. Letters that are there don't change.
  const uint8_t* GetRow(int row) const { return &_texels[size_t{Size} * static_cast<size_t>(row)]; }

 private:
  struct Place {
    int x, y;
  };

  bool Add(const QORScreenGlyph& glyph);

  const QORScreenFont _font;
  mutable std::mutex _mutex;
  std::unordered_map<const QORScreenGlyph*, Place> _places;
  Place _next{};
  int _rowHeight = 0;
  std::vector<uint8_t> _texels;
};

// That of the driver.
class SoftCharacterFont final : public vICharacterFont {
 public:
  static SoftCharacterFont& Get();

  SoftLabelFont& GetLabelFont();
  vITextureFont* GetTextureFont(unsigned) override { return &GetLabelFont(); }
};
