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

constexpr int ShownImposedColor = 239;  // shows through impositions, until the next colour
constexpr int RGBAIndex = 255;

// Values of ColorInheritance and ASMColorInheritance.
enum {
  NotInherited,
  Inherited,
  InheritedHighlight,
  InheritedLowlight,
  BackFromHighlight,
  EndedFromHighlight = 8
};

constexpr float ByteToUnit = 0.003921569f;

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
    const int a = static_cast<int>(color[i] * 255 + 0.5f), b = static_cast<int>(other[i] * 255 + 0.5f);
    color[i] = static_cast<float>(a ^ b) / 255;
  }
}

bool ShowsEdgesOnFaces(const QORRender& render) {
  constexpr int Both = QORViewFaces | QORViewEdges;
  return render.ViewMode(Both | QORViewMonochromeFaces) == Both;
}

bool IsEdgeType(int elementType) {
  return elementType == QORVizOutlines || elementType == QORVizEdges || elementType == QORVizDefaultElements;
}

}  // namespace

bool QORDrawRender::ReadColor(int index, float* color) const {
  if (!_colorMap) return false;
  _colorMap->GetColor(index, &color[0], &color[1], &color[2]);
  return true;
}

void QORDrawRender::GetOwnColor(const QORGraphicAttributeSet& attributes, float* color) const {
  color[3] = 1;
  if (attributes.GetColor() != RGBAIndex) return void(ReadColor(attributes.GetColor(), color));
  const Rgba own(attributes.GetSecondWord());
  std::copy_n(own.color, 3, color);
  color[3] = own.alpha;
}

void QORDrawRender::SetForeground(const int& colorIndex) {
  const int index = colorIndex;
  if (!_colorMap || Get2DModeInheritanceCounter() > 0) return;
  const int state = ColorInheritance(), asmState = ASMColorInheritance();
  if (asmState == Inherited) {
    IsEdgeType(_elementType) ? SendAssemblyEdge() : SendImposedForeground(index);
  } else if (state == InheritedLowlight) {
    if (!ViewMode(QORViewMaterials)) return;
    BeginForcedColor();
    SendForeground(index);
  } else if (state == Inherited || state == BackFromHighlight) {
    SendImposedForeground(index);
  } else if (state == InheritedHighlight || asmState == InheritedHighlight) {
    SendHighlightedForeground(index);
  } else {
    SendForeground(index);
  }
}

// Whatever its own colour, an edge is black on faces, and has the colour of the assembly without them.
void QORDrawRender::SendAssemblyEdge() {
  Rgba shown(0x000000FF);
  if (!ShowsEdgesOnFaces(*this)) {
    if (_savedColorIndex == RGBAIndex)
      shown = Rgba(_savedColor);
    else
      ReadColor(_savedColorIndex, shown.color);
  }
  std::copy_n(shown.color, 3, _color);
  if (!AlphaInheritance()) _alpha = shown.alpha;
  SendColor(_alpha);
  EndForcedColor();
}

// An imposed colour stays, but for the one that shows through.
bool QORDrawRender::SendShownForeground(int index) {
  if (index == ShownImposedColor && !_color239Applied) {
    _color239Applied = 1;
    SendForeground(index);
  } else if (_color239Applied) {
    _color239Applied = 0;
    SendForeground(_color, GetImposedAlpha());
  } else {
    return false;
  }
  return true;
}

void QORDrawRender::SendImposedForeground(int index) {
  if (SendShownForeground(index)) return;
  if (!AlphaInheritance()) _alpha = 1;
  SendMissingAlpha();
}

void QORDrawRender::SendHighlightedForeground(int index) {
  if (GetFurtive()) {
    float color[3], highlight[3];
    ReadColor(index, color);
    ReadColor(QORColorHighlight, highlight);
    Invert(color, highlight);
    SendForeground(color);
  } else if (_color239Applied && index != ShownImposedColor && HighlightInheritance()) {
    _color239Applied = 0;
    SendForeground(QORColorHighlight);
  } else {
    SendShownForeground(index);
  }
}

void QORDrawRender::SendForeground(int index) {
  float color[3];
  if (ReadColor(index, color)) SendForeground(color, index == QORColorHighlight ? 1 : GetImposedAlpha());
}

void QORDrawRender::SendForeground(const float* color, float alpha) {
  std::copy_n(color, 3, _color);
  if (!AlphaInheritance()) _alpha = 1;
  const bool half =
      _mainViewpointPass && ViewMode(QORViewTransparent) && _elementType == QORVizTransparentElements;
  SendColor(half ? 0.5f : alpha);
  EndForcedColor();
}

void QORDrawRender::BeginForcedColor() {
  if (ViewMode(QORViewMaterials)) {
    _savedForcedColor = _forcedColor;
    _forcedColor = 1;
  }
  _colorInheritance = BackFromHighlight;
}

void QORDrawRender::EndForcedColor() {
  if (_colorInheritance != EndedFromHighlight || !ViewMode(QORViewMaterials)) return;
  _forcedColor = _savedForcedColor;
  _colorInheritance = NotInherited;
}

void QORDrawRender::SetForegroundRGBA(int rgba) {
  if (Get2DModeInheritanceCounter() > 0) return;
  const Rgba given(rgba);
  const int state = ColorInheritance(), asmState = ASMColorInheritance();
  const bool imposedAlpha = AlphaInheritance() == Inherited;
  if (asmState == Inherited) {
    if (IsEdgeType(_elementType)) return SendAssemblyEdge();
    if (imposedAlpha) return SendMissingAlpha();
    _alpha = given.alpha;
    SendColor(_alpha);
  } else if (state == InheritedLowlight) {
    BeginForcedColor();
  } else if (state == InheritedHighlight || asmState == InheritedHighlight) {
    if (_colorMap) _colorMap->SetColor(QORColorTrue, given.color[0], given.color[1], given.color[2]);
    SetForeground(QORColorTrue);
  } else {
    const bool imposedColor = state == Inherited || state == BackFromHighlight;
    if (imposedColor && imposedAlpha) return SendMissingAlpha();
    if (!imposedColor) std::copy_n(given.color, 3, _color);
    if (!imposedAlpha) _alpha = given.alpha;
    SendColor(_alpha);
  }
  EndForcedColor();
}

// An imposed colour of the map came without it.
void QORDrawRender::SendMissingAlpha() {
  if (_sentAlpha != _alpha) SendColor(_alpha);
}

// An alpha is imposed whatever the colour is that comes with it. When nothing is imposed any more, nothing is
// left of what was, and colours are the same whatever came before them.
void QORDrawRender::InheritAttributes(const QORGraphicAttributeSet* attributes, int flags) {
  const int imposedBefore = AlphaInheritance();
  QORRender::InheritAttributes(attributes, flags);
  if (!imposedBefore && AlphaInheritance()) _alpha = static_cast<float>(attributes->GetAlpha()) / 255;
  const int counters[] = {_highlightCounter, _colorCounter,    _asmColorCounter,         _alphaCounter,
                          _lineWidthCounter, _lineTypeCounter, _2DModeInheritanceCounter};
  if (std::ranges::all_of(counters, [](int counter) { return counter == 0; })) {
    static constinit const QORRenderState initial;
    _savedColor = initial._savedColor;
    _savedColorIndex = initial._savedColorIndex;
    _lowlightPending = false;
    _color239Applied = 0;
  }
  _isAttributeStale = true;
}

void QORDrawRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes) {
  if (std::exchange(_isAttributeStale, false)) {
    // Unlike the next ones in all that is told.
    QORGraphicAttributeSet other;
    other.SetColor(attributes.GetColor() ^ 1);
    other.SetThickness(attributes.GetThickness() ^ 1);
    _currentAttribute = other;
  }
  QORRender::SetCurrentAttribute(attributes);
}

void QORDrawRender::SetAlphaFilterValue(float value) {
  if (value == _alphaFilterValue) return;
  _alphaFilterValue = value;
  if (QORGraphicMaterial* const material = GetCurrentMaterial()) SetMaterialProperties(*material);
  // The same attributes again would send nothing.
  const QORGraphicAttributeSet attributes = GetCurrentAttribute();
  QORGraphicAttributeSet other(attributes.GetFirstWord(), attributes.GetSecondWord() == 0);
  if (attributes.GetColor() != QORGraphicAttributeSet::RGBAColor) other.SetColor(0);
  SetCurrentAttribute(other);
  SetCurrentAttribute(attributes);
  SendColor(_sentAlpha);  // what is imposed isn't sent with them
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
  const int components = type / 8 + 1;
  if (components != 2 && components <= 4) {
    for (int i = 0; i < std::min(count * components, 4); ++i) color[i] = ReadNumber(type % 8, data, i);
    for (float& channel : color) channel = std::max(channel, 0.0f);
  }
  SetColor(color[0], color[1], color[2], color[3]);
}

void QORDrawRender::SetVisNormal(int count, _VisDataType type, void* data) {
  float normal[3] = {};
  const int components = type / 8 + 1;
  if (type % 8 >= VisDataType_Int8 && (components == 1 || components == 3))
    for (int i = 0; i < std::min(count * components, 3); ++i) normal[i] = ReadNumber(type % 8, data, i);
  SetNormal(normal[0], normal[1], normal[2]);
}
