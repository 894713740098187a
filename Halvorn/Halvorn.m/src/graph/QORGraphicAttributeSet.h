#pragma once

#include "System/QORSysTypes.h"

enum _VisAttributeID : int;
enum _VisDataType : int;

// What an element is, and so how it meets the others.
enum QORAttributeType : unsigned {
  QORTypeOverlay = 0,  // painted over everything
  QORTypeEdge = 1,     // hidden by faces
  QORTypeSkin = 2,     // a face that is seen from both sides
  QORTypeVolume = 3    // a face of a solid
};

// The line type without gaps; the others are numbers in the user's table of patterns.
constexpr unsigned QORSolidLine = 1;

// Colour indices with a meaning of their own.
enum QORColorIndex : unsigned {
  QORColorWhite = 248,
  QORColorBlack = 249,
  QORColorTrue = 250,  // where the colour map keeps a true colour that is drawn
  QORColorHighlight = 251,
  QORColorLowlight = 252,
  QORColorContrast = 253,  // shows on the background
  QORColorBackground = 254
};

// The attributes that a rep imposes on all below it: bits of QORRep::SetInheritanceMode and of
// QORRender::InheritAttributes.
enum QORInheritanceBit : int {
  QORInheritNothing = 0,
  QORInheritHighlight = 0x01,  // for renders only
  QORInheritColor = 0x04,
  QORInheritThickness = 0x10,
  QORInheritLineType = 0x40,
  QORInheritASMColor = 0x400,  // the colour of an assembly
  QORInheritAlpha = 0x1000,
  QORInherit2DMode = 0x40000  // suspends the others
};
// What ends such an imposition.
constexpr int QOREndInheritance(int bit) {
  return 2 * bit;
}

// How one element is drawn and picked, packed into two words. Reps, primitives, renders and display lists
// copy it around and read the words directly, so the layout is binding. Setters map a value out of range to a
// default and tell whether anything changed.
class QORGraphicAttributeSet {
 public:
  enum Bit : uint32_t {
    NotPickable = 1 << 0,
    Highlighted = 1 << 1,
    Lowlighted = 1 << 2,
    Hidden = 1 << 3,
    ShowFree = 1 << 6,
    Transparent = 1 << 7,
  };
  static constexpr unsigned DefaultColor = QORColorContrast;
  static constexpr unsigned RGBAColor = 255;  // this colour index stands for the colour of the second word
  static constexpr unsigned LastThickness = 55;

  constexpr QORGraphicAttributeSet() = default;
  constexpr QORGraphicAttributeSet(uint32_t firstWord, uint32_t secondWord)
      : _attributes(firstWord), _rgba(secondWord) {}
  // In a true colour, 0xRRGGBBAA. The alpha counts only in the transparent mode.
  static constexpr QORGraphicAttributeSet FromRGBA(uint32_t rgba, QORAttributeType type) {
    QORGraphicAttributeSet set;
    set.SetColor(RGBAColor);
    set.SetType(type);
    set._rgba = rgba;
    return set;
  }
  friend constexpr bool operator==(const QORGraphicAttributeSet&, const QORGraphicAttributeSet&) = default;

  constexpr uint32_t GetFirstWord() const { return _attributes; }
  constexpr uint32_t GetSecondWord() const { return _rgba; }
  constexpr bool Has(Bit bit) const { return _attributes & bit; }

  // 1 means: not pickable, hidden.
  constexpr unsigned GetPickMode() const { return Field(0, 1); }
  constexpr unsigned GetHighlightMode() const { return Field(1, 1); }
  constexpr unsigned GetLowlightMode() const { return Field(2, 1); }
  constexpr unsigned GetShowMode() const { return Field(3, 1); }
  constexpr unsigned GetType() const { return Field(4, 2); }  // a QORAttributeType
  constexpr unsigned GetShowFreeMode() const { return Field(6, 1); }
  constexpr unsigned GetTransparentMode() const { return Field(7, 1); }
  constexpr unsigned GetPriority() const { return Field(8, 4); }
  // 55 + k is the fixed thickness k.
  constexpr unsigned GetThickness() const { return Field(12, 6); }
  constexpr unsigned GetLineType() const { return Field(18, 6); }
  constexpr unsigned GetColor() const { return Field(24, 8); }
  constexpr unsigned GetAlpha() const { return _rgba & 0xFF; }
  constexpr unsigned GetBlue() const { return _rgba >> 8 & 0xFF; }
  constexpr unsigned GetGreen() const { return _rgba >> 16 & 0xFF; }
  constexpr unsigned GetRed() const { return _rgba >> 24; }

  constexpr bool SetPickMode(unsigned v) { return SetField(0, 1, v); }
  constexpr bool SetHighlightMode(unsigned v) { return SetField(1, 1, v); }
  constexpr bool SetLowlightMode(unsigned v) { return SetField(2, 1, v); }
  constexpr bool SetShowMode(unsigned v) { return SetField(3, 1, v); }
  constexpr bool SetType(unsigned v) { return SetField(4, 2, v); }
  constexpr bool SetShowFreeMode(unsigned v) { return SetField(6, 1, v); }
  // An opaque element becomes visibly transparent.
  constexpr bool SetTransparentMode(unsigned v) {
    const bool alphaChanges = v == 1 && GetAlpha() == 255;
    if (alphaChanges) _rgba = (_rgba & ~0xFFu) | 179;
    return SetField(7, 1, v) || alphaChanges;
  }
  constexpr bool SetPriority(unsigned v) { return SetField(8, 4, v); }
  constexpr bool SetThickness(unsigned v) { return SetField(12, 6, v <= LastThickness ? v : 1); }
  constexpr bool SetFixedThickness(unsigned v) { return SetField(12, 6, LastThickness + (v <= 8 ? v : 0)); }
  // Takes what GetThickness answers, be it a fixed one.
  constexpr bool TakeThickness(unsigned v) {
    return v > LastThickness ? SetFixedThickness(v - LastThickness) : SetThickness(v);
  }
  constexpr bool SetLineType(unsigned v) { return SetField(18, 6, v <= 63 ? v : 1); }
  constexpr bool SetColor(unsigned v) { return SetField(24, 8, v <= 255 ? v : DefaultColor); }
  constexpr bool SetColorRGBA(unsigned r, unsigned g, unsigned b, unsigned a) {
    const uint32_t rgba =
        Component(r, 0) << 24 | Component(g, 0) << 16 | Component(b, 0) << 8 | Component(a, 255);
    const bool changed = rgba != _rgba;
    _rgba = rgba;
    return SetField(24, 8, RGBAColor) || changed;
  }

  // One field by its identifier, as or from a value of the given type; colour components as numbers from 0 to
  // 1 when the type is a floating one. S_OK, E_INVALIDARG for a type that the field doesn't have, E_FAIL for
  // a value out of range, which changes nothing.
  QOR_EXPORT HRESULT GetAttribute(_VisAttributeID id, _VisDataType type, void* data) const;
  QOR_EXPORT HRESULT SetAttribute(_VisAttributeID id, _VisDataType type, const void* data);

 private:
  constexpr unsigned Field(int shift, int width) const { return _attributes >> shift & ((1u << width) - 1); }
  constexpr bool SetField(int shift, int width, unsigned value) {
    const uint32_t mask = ((1u << width) - 1) << shift;
    const uint32_t attributes = (_attributes & ~mask) | (value << shift & mask);
    const bool changed = attributes != _attributes;
    _attributes = attributes;
    return changed;
  }
  static constexpr uint32_t Component(unsigned value, uint32_t fallback) {
    return static_cast<int32_t>(value) < 256 ? value & 0xFF : fallback;
  }

  // Bits from the lowest: not pickable, highlight, lowlight, hidden, type (2), show-free, transparent,
  // priority (4), thickness (6), line type (6), colour index (8).
  uint32_t _attributes = 0xFD040400;
  // Bytes from the lowest: alpha, blue, green, red.
  uint32_t _rgba = 0x000000FF;
};
static_assert(sizeof(QORGraphicAttributeSet) == 8);
