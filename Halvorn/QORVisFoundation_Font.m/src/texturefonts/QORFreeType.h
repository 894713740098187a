#pragma once

#include <cstddef>
#include <cstdint>

#include "System/QORSysTypes.h"

class QORFreeTypeFactory;
class QORUnicodeString;

// What the classes of this folder have in common. They draw texts as small pictures of glyphs, which FreeType
// makes; QORFreeTypeFontManager is the way in.
//
// Positions are counted in 1/64 of a sample. Most modes have one sample a pixel, those for subpixels three
// from left to right.
namespace QORFreeType {

enum FontWeight : int32_t { FontWeightNormal = 400, FontWeightBold = 700 };
enum FontStyle : int32_t { FontStyleUpright = 0, FontStyleItalic = 1 };

// How glyphs are fitted to the pixels. Single bits, so that a mask can hold several.
enum RenderMode : int32_t {
  RenderDefault = 0,  // as hinted
  RenderHinted = 1,
  RenderAutoHinted = 2,
  RenderUnhinted = 4,
  RenderLight = 8,
  RenderMono = 16,
  RenderSubpixel = 32,
  RenderSubpixelAutoHinted = 64,
  RenderSubpixelUnhinted = 128,
  RenderSubpixelLight = 256
};

// Where a text is to be drawn.
enum FormatHint : int32_t {
  FormatHint2D = 0,
  FormatHint3D = 1,
  FormatHint3DAlphaTested = 2  // its glyphs are pictures of distances, sharp at any size
};
inline constexpr int FormatHintCount = 3;

// Switches of a face, kept as one word.
class FaceOptions {
 public:
  constexpr explicit FaceOptions(uint32_t bits = 0) : _bits(bits) {}
  constexpr uint32_t GetBits() const { return _bits; }
  friend constexpr bool operator==(FaceOptions, FaceOptions) = default;

  // The font's own table chooses the render mode of each size.
  constexpr bool GetGasp() const { return Get(Gasp); }
  constexpr void SetGasp(bool on) { Set(Gasp, on); }
  constexpr bool GetKerning() const { return Get(Kerning); }
  constexpr void SetKerning(bool on) { Set(Kerning, on); }
  // Other fonts help out with characters that the face lacks.
  constexpr bool GetLinking() const { return Get(Linking); }
  constexpr void SetLinking(bool on) { Set(Linking, on); }
  // Evens out what hinting did to the space between two glyphs.
  constexpr bool GetAutoKerning() const { return Get(AutoKerning); }
  constexpr void SetAutoKerning(bool on) { Set(AutoKerning, on); }
  // Glyphs may stand between two pixels.
  constexpr bool GetSubpixelPositioning() const { return Get(SubpixelPositioning); }
  constexpr void SetSubpixelPositioning(bool on) { Set(SubpixelPositioning, on); }
  // Of the pen that draws the outlines, in 1/16 pixel; 0 fills them.
  static constexpr int MaxStrokeRadius = 255;
  constexpr int GetStrokeRadius() const { return static_cast<int>(_bits >> RadiusShift & MaxRadius); }
  constexpr void SetStrokeRadius(int radius) {
    _bits = (_bits & ~(MaxRadius << RadiusShift)) | (static_cast<uint32_t>(radius) & MaxRadius)
                                                        << RadiusShift;
  }

 private:
  enum Bit : uint32_t { Gasp = 1, Kerning = 2, Linking = 4, AutoKerning = 8, SubpixelPositioning = 16 };
  static constexpr uint32_t RadiusShift = 5, MaxRadius = MaxStrokeRadius;

  constexpr bool Get(Bit bit) const { return (_bits & bit) != 0; }
  constexpr void Set(Bit bit, bool on) { _bits = on ? _bits | bit : _bits & ~bit; }

  uint32_t _bits;
};

// In pixels.
struct GlobalMetrics {
  int32_t pixelSize = 0;  // of the em square
  int32_t height = 0;     // ascent and descent
  int32_t lineSpacing = 0;
  int32_t ascent = 0, descent = 0;
  int32_t maxAdvance = 0;
};

struct GlyphAdvance {
  int32_t x = 0, y = 0;
  int32_t rsbDelta = 0, lsbDelta = 0;  // what hinting did to the right and the left side
};

// The picture of a glyph. Width and left bearing are counted in samples, the others in pixels.
struct ImageMetrics {
  int32_t width = 0, height = 0;
  int32_t channels = 0;       // samples a pixel
  int32_t top = 0, left = 0;  // from the pen
};

struct PenPoint {
  int32_t x = 0, y = 0;
};

// The character at a place of a text. One that takes two units stands at the first of them; the other one is
// an empty character without width.
constexpr char32_t SecondHalf = 0x110000;
QOR_EXPORT char32_t GetCharacter(const QORUnicodeString& text, size_t place);

// Whether texts may be drawn this way: decided once a process.
QOR_EXPORT bool QORVidUseFreeType();
QOR_EXPORT HRESULT CreateFreeTypeFactory(QORFreeTypeFactory** factory);

}  // namespace QORFreeType
