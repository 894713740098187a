// How the attributes of a replay become the colours that a driver gets.

#include <algorithm>
#include <cstring>
#include <utility>

#include "Engine/VisSGTypes.h"
#include "drawing/QORDrawRender.h"
#include "graph/QORSupportTypes.h"
#include "graph/QORVizElementType.h"
#include "support/QORColorMap.h"

namespace {

// About 1/255, so that 255 becomes 1 and 128 about 0.502.
constexpr float ByteToUnit = 0.003921569f;

// Red is in the highest byte and alpha in the lowest: 0xFF800040 gives 1, 0.502, 0 and alpha
// 0.251.
struct Rgba {
  explicit Rgba(uint32_t value)
      : color{(value >> 24) * ByteToUnit, (value >> 16 & 0xFF) * ByteToUnit,
              (value >> 8 & 0xFF) * ByteToUnit},
        alpha((value & 0xFF) * ByteToUnit) {}
  float color[3];
  float alpha;
};

// Colours of both inverted against each other, as a furtive element shows them.
void Invert(float* color, const float* other) {
  for (int i = 0; i < 3; ++i) {
    // Both go back to bytes for the exclusive or. Adding 0.5 rounds, since truncation could lose
    // one where the float lies just below a whole number. 255 against 200 gives 55, or 0.216, and
    // two equal colours give black.
    const int a = static_cast<int>(color[i] * 255 + 0.5f), b = static_cast<int>(other[i] * 255 + 0.5f);
    color[i] = static_cast<float>(a ^ b) / 255;
  }
}

}  // namespace

// Fills three channels and leaves alpha to the caller. Without a colour table it writes nothing.
bool QORDrawRender::ReadColor(int index, float* color) const {
  if (!_colorMap) return false;
  _colorMap->GetColor(index, &color[0], &color[1], &color[2]);
  return true;
}

// Writes four floats. A colour from the table is opaque; an RGBA one carries its channels and
// alpha in the second word.
void QORDrawRender::GetOwnColor(const QORGraphicAttributeSet& attributes, float* color) const {
  color[3] = 1;
  if (attributes.GetColor() != QORGraphicAttributeSet::RGBAColor)
    return void(ReadColor(attributes.GetColor(), color));
  const Rgba own(attributes.GetSecondWord());
  std::copy_n(own.color, 3, color);
  color[3] = own.alpha;
}

// Highlights are solid, and a colour of the table has no alpha but an imposed one. A lowlight keeps that of
// the colour below it.
void QORDrawRender::SetForeground(const int& index) {
  // other has room for four because GetOwnColor writes an alpha too, though Invert reads three.
  float color[3], other[4];
  if (!ReadColor(index, color)) return;
  const bool isHighlight = index == QORColorHighlight,
             hasAlpha = GetImposedLook().kinds != QORInheritNothing ||
                        _toldAttribute.GetColor() == QORGraphicAttributeSet::RGBAColor;
  if (isHighlight && GetFurtive() && HighlightInheritance()) {
    GetOwnColor(_toldAttribute, other);
    Invert(color, other);
  }
  // In this case 0.5 replaces the other alpha, that of a highlight included.
  const bool isHalf =
      _mainViewpointPass && ViewMode(QORViewTransparent) && _elementType == QORVizTransparentElements;
  const float alpha = hasAlpha && !isHighlight ? Rgba(_toldAttribute.GetSecondWord()).alpha : 1;
  SetColor(color[0], color[1], color[2], isHalf ? 0.5f : alpha);
}

void QORDrawRender::SetForegroundRGBA(int rgba) {
  // The conversion to unsigned matters: with red at 128 or more the int is negative, and shifting
  // it right would drag the sign bit along.
  const Rgba given(rgba);
  SetColor(given.color[0], given.color[1], given.color[2], given.alpha);
}

void QORDrawRender::SetAlphaFilterValue(float value) {
  // Returning early spares a repeated material update and TellLook for a value already in force.
  if (value == _alphaFilterValue) return;
  _alphaFilterValue = value;
  if (QORGraphicMaterial* const material = GetCurrentMaterial()) SetMaterialProperties(*material);
  TellLook();
}

void QORDrawRender::SetCurrentVisAttributePointType(unsigned type) {
  SetPointTypeAttribute(type);
}
void QORDrawRender::SetCurrentVisAttributePointSize(float size) {
  SetPointSizeAttribute(size);
}

void QORDrawRender::GetGlobalAmbientLight(float& red, float& green, float& blue) const {
  red = _ambientLight.Red();
  green = _ambientLight.Green();
  blue = _ambientLight.Blue();
}

void QORDrawRender::SetGlobalAmbientLight(float red, float green, float blue) {
  _ambientLight.SetRGB(red, green, blue);
}

// Vertex data.

namespace {

template <class T>
float Read(const void* data, int index, double scale) {
  T value;
  // Copied bytewise because data need not be aligned for T; index counts elements, not bytes.
  std::memcpy(&value, static_cast<const char*>(data) + index * sizeof(T), sizeof(T));
  return static_cast<float>(static_cast<double>(value) * scale);
}

float ReadNumber(int kind, const void* data, int index) {
  switch (kind) {
    case VisDataType_UInt8:
      return Read<uint8_t>(data, index, 1 / 255.0);
    case VisDataType_UInt16:
      return Read<uint16_t>(data, index, 1 / 65535.0);
    case VisDataType_UInt32:
      return Read<uint32_t>(data, index, 0x1p-32);
    case VisDataType_Int8:
      return Read<int8_t>(data, index, 1 / 255.0);
    case VisDataType_Int16:
      return Read<int16_t>(data, index, 1 / 65535.0);
    case VisDataType_Int32:
      return Read<int32_t>(data, index, 0x1p-32);
    case VisDataType_Float:
      return Read<float>(data, index, 1);
    default:
      return Read<double>(data, index, 1);
  }
}

}  // namespace

void QORDrawRender::SetVisColor(int count, _VisDataType type, void* data) {
  float color[4] = {1, 1, 1, 1};
  // The type packs two facts: 18 is kind 2 with 18 / 8 + 1 = 3 components. Two components, or more
  // than four, leave the colour white.
  const int components = type / 8 + 1;
  if (components != 2 && components <= 4) {
    // Channels that get no value keep 1, so three components with a count of 1 give an opaque
    // colour.
    for (int i = 0; i < std::min(count * components, 4); ++i) color[i] = ReadNumber(type % 8, data, i);
    for (float& channel : color) channel = std::max(channel, 0.0f);
  }
  SetColor(color[0], color[1], color[2], color[3]);
}

void QORDrawRender::SetVisNormal(int count, _VisDataType type, void* data) {
  float normal[3] = {};
  const int components = type / 8 + 1;
  // Kinds numbered below Int8 and other component counts are refused, and the zero normal is set
  // instead.
  if (type % 8 >= VisDataType_Int8 && (components == 1 || components == 3))
    for (int i = 0; i < std::min(count * components, 3); ++i) normal[i] = ReadNumber(type % 8, data, i);
  SetNormal(normal[0], normal[1], normal[2]);
}
