#include "twod/QOR2DGeometricTextGP.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <mutex>
#include <numeric>
#include <vector>

#include "Math/QORMathConstant.h"
#include "System/QORGetEnv.h"
#include "System/QORMutex.h"
#include "System/QORRecord.h"
#include "base/QORVizMetaClass.h"
#include "fonts/QORFont.h"
#include "fonts/QORFontCallbackManager.h"
#include "fonts/QORFontMapManager.h"
#include "fonts/VisFontServices.h"
#include "outlines/QORStrokeFont.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"
#include "twod/QOR2DPixelSize.h"

QORImplementClass(QOR2DGeometricTextGP, QORDynamicGP);

constinit QORMutex s_MutexForQORFont;

namespace {
constexpr unsigned char TextTag = 181;
constexpr float SpacingOfStrokes = 0.2f;  // without it their letters touch
}  // namespace

void QOR2DGeometricTextGP::Shape::Compute(const QORUnicodeString& text, const QORFont* wanted,
                                          float spacing) {
  font = const_cast<QORFont*>(wanted);
  if (const char* const name = font ? nullptr : QORFont::sGetDefaultFont()) {
    font = QORFont::sGetFont(name, 0xFFFFFFFF, false);
  }
  const QOR2DGeomTextAttributeSet wish = attributes;
  const float position[] = {wish.x, wish.y};
  QORFont::sComputeGeomAttributeSet(attributes, position, text, wish.height, wish.horizontalAnchor,
                                    wish.verticalAnchor, wish.pitchMode, font, wish.textPath, wish.angle,
                                    spacing, wish.ratio, wish.slantAngle, wish.kerning, wish.fontVersion);
  const float scale = QORFontMapManager::sGetFontMapManager().GetTextScale(font);
  attributes.scale *= scale, attributes.scaleX *= scale, attributes.scaleY *= scale;
  for (float& value : attributes.matrix) value *= scale;
  if (font) font->Compute2DGeomTextBoundingBox(text, attributes, box);
}

QOR2DGeometricTextGP::QOR2DGeometricTextGP(const float* position, QORUnicodeString text, float height,
                                           int horizontalAnchor, int verticalAnchor, int pitchMode,
                                           const QORFont* font, int textPath, float angle, float spacing,
                                           float ratio, float slantAngle, int kerning, unsigned version)
    : _text(std::move(text)), _spacing(spacing) {
  QOR2DGeomTextAttributeSet& wish = _shape.attributes;
  wish.x = position[0], wish.y = position[1];
  wish.height = height;
  wish.horizontalAnchor = static_cast<int16_t>(horizontalAnchor);
  wish.verticalAnchor = static_cast<int16_t>(verticalAnchor);
  wish.pitchMode = static_cast<int16_t>(pitchMode);
  wish.textPath = static_cast<int16_t>(textPath);
  wish.angle = angle, wish.ratio = ratio, wish.slantAngle = slantAngle;
  wish.kerning = kerning, wish.fontVersion = version;
  _shape.Compute(_text, font, spacing);
}

QOR2DGeometricTextGP::QOR2DGeometricTextGP(QORUnicodeString text, QOR2DGeomTextAttributeSet attributes,
                                           const QORFont* font)
    : _text(std::move(text)), _spacing(attributes.spacing) {
  _shape.attributes = attributes;
  _shape.Compute(_text, font, _spacing);
}

QOR2DGeometricTextGP::~QOR2DGeometricTextGP() = default;

void QOR2DGeometricTextGP::Get(int& length, const char16_t*& text, QORFont*& font,
                               QOR2DGeomTextAttributeSet*& attributes, QOR2DGeomTextBoundingBox*& box) {
  length = _text.GetLengthInChar();
  text = _text.ConvertToUCChar();
  font = _shape.font;
  attributes = &_shape.attributes;
  box = &_shape.box;
}

void QOR2DGeometricTextGP::GetStroke(int& length, const char16_t*& text, QORFont*& font,
                                     QOR2DGeomTextAttributeSet*& attributes, QOR2DGeomTextBoundingBox*& box) {
  Get(length, text, font, attributes, box);
  const std::lock_guard lock(s_MutexForQORFont);
  if (!_stroke) MakeStroke();
  font = _stroke->font;
  attributes = &_stroke->attributes;
  box = &_stroke->box;
}

// As wide as the text. Letters get so much air that three "I" show apart at 5 pixels.
void QOR2DGeometricTextGP::MakeStroke() {
  const char* const name = QORFont::sGetDefaultStrokeFontName();
  const QORFont* const font = name ? QORFont::sGetFont(name, 0xFFFFFFFF, false) : nullptr;
  auto stroke = std::make_unique<Shape>();
  QOR2DGeomTextAttributeSet& wish = stroke->attributes;
  wish = _shape.attributes;
  const bool isFixedPitch = _shape.font && _shape.font->_fontTextOverride == 0;
  wish.pitchMode = isFixedPitch ? wish.FixedPitch : wish.Proportional;
  const float spacing = (wish.spacing + (isFixedPitch ? 0 : 0.3f)) * wish.ratio;
  stroke->Compute(_text, font, spacing);
  if (const float stretch = _shape.box.length / stroke->box.length; std::isfinite(stretch)) {
    wish.ratio *= stretch;
    stroke->Compute(_text, font, spacing * stretch);
  }
  _stroke = std::move(stroke);
}

// In place of letters that it lacks, the stroke font shows outlines, which run together: texts with many of
// them stay filled. So do columns, where strokes touch.
QOR2DGeometricTextGP::Shape& QOR2DGeometricTextGP::GetSmall() {
  const int16_t path = _shape.attributes.textPath;
  if (!_shape.font || !_shape.font->CanBeFilled() || _shape.font->m_pSubstituteData ||
      path == QOR2DGeomTextAttributeSet::Down || path == QOR2DGeomTextAttributeSet::Up)
    return _shape;
  if (!_stroke) MakeStroke();
  const auto* const font = dynamic_cast<const QORStrokeFont*>(_stroke->font);
  if (!font) return _shape;
  const std::u16string_view text(_text.ConvertToUCChar(), static_cast<size_t>(_text.GetLengthInChar()));
  const auto lacking = std::ranges::count_if(text, [font](char16_t code) {
    const QORStrokeGlyph* const glyph = font->GetGlyph(code);
    return !glyph || glyph->isBorrowed;
  });
  return 4 * lacking > std::ssize(text) ? _shape : *_stroke;
}

HRESULT QOR2DGeometricTextGP::Show(QOR2DGeomTextPolylineList*& lines,
                                   QOR2DGeomTextTriPrimitiveList*& triangles) {
  return Show(_shape, 0, lines, triangles);
}

HRESULT QOR2DGeometricTextGP::Show(Shape& shape, int fillMode, QOR2DGeomTextPolylineList*& lines,
                                   QOR2DGeomTextTriPrimitiveList*& triangles) {
  lines = nullptr;
  triangles = nullptr;
  if (!shape.font || _text.IsEmpty()) return E_FAIL;
  const bool fill = shape.font->CanBeFilled() && QORFont::sTextFill;
  void* const shown = shape.font->Show2DText(fill ? fillMode : 2, nullptr, _text.GetLengthInChar(),
                                             _text.ConvertToUCChar(), shape.attributes, shape.box);
  if (fill) {
    triangles = static_cast<QOR2DGeomTextTriPrimitiveList*>(shown);
  } else {
    lines = static_cast<QOR2DGeomTextPolylineList*>(shown);
  }
  return S_OK;
}

void QOR2DGeometricTextGP::GetBoundingBox(float corners[8]) {
  sComputeBoundingBox(_shape.attributes, _shape.box, corners);
}

QOR2DGeometricTextGP::PickingRectangle::~PickingRectangle() {
  std::free(bottomLine);
  std::free(topLine);
}

void QOR2DGeometricTextGP::SetApplicativePickingRectangle(float start, float end, float lower, float upper) {
  _pickingRectangle.reset();
  if (!_shape.font) return;
  using Attributes = QOR2DGeomTextAttributeSet;
  const Attributes& attributes = _shape.attributes;
  const QOR2DGeomTextBoundingBox& box = _shape.box;
  const bool row = attributes.textPath != Attributes::Down && attributes.textPath != Attributes::Up;
  double line = row ? attributes.baselineAngle : attributes.upAngle;
  if (attributes.textPath == Attributes::Left || attributes.textPath == Attributes::Down) line += QORPI;
  // A row's middle lies above its start, a column's start is its middle.
  const double up = row ? box.middle : attributes.textPath == Attributes::Up ? box.bottom : 0;
  const double x = box.boxOrigin.x + up * std::cos(attributes.upAngle);
  const double y = box.boxOrigin.y + up * std::sin(attributes.upAngle);
  const double window[] = {x + start * std::cos(line),
                           y + start * std::sin(line),
                           x + end * std::cos(line),
                           y + end * std::sin(line),
                           lower,
                           upper};
  float values[6];
  for (int i = 0; i < 6; ++i) values[i] = static_cast<float>(window[i]);
  auto rectangle = std::make_unique<PickingRectangle>();
  _shape.font->ComputeTextApplicativeMetrics(rectangle->first, rectangle->last, rectangle->bottomLine,
                                             rectangle->topLine, _text, _shape.attributes, values);
  if (rectangle->bottomLine && rectangle->topLine) _pickingRectangle = std::move(rectangle);
}

void QOR2DGeometricTextGP::Draw(QORRender& render) {
  render.Draw2DGeometricText(*this);
}

void QOR2DGeometricTextGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit2DGeometricTextGP(*this);
}

const QORVizMetaClass& QOR2DGeometricTextGP::MetaClass() const {
  return QORVizMeta2DPrimitive;
}

void QOR2DGeometricTextGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(TextTag);
  QORDynamicGP::Stream(streamer, 0);
  const QOR2DGeomTextAttributeSet& attributes = _shape.attributes;
  streamer.WriteFloat(attributes.x);
  streamer.WriteFloat(attributes.y);
  streamer.WriteString(_text.ConvertToChar());
  QmvCharges::ChargeText(streamer, std::strlen(_text.ConvertToChar()));
  streamer.WriteFloat(attributes.height);
  for (const int16_t value : {attributes.horizontalAnchor, attributes.verticalAnchor, attributes.pitchMode}) {
    streamer.WriteShort(value);
  }
  streamer.WriteString(!_missingFont.IsEmpty() ? _missingFont.ConvertToChar()
                       : _shape.font           ? _shape.font->_fontName.c_str()
                                               : "");
  streamer.WriteShort(attributes.textPath);
  for (const float value : {attributes.angle, _spacing, attributes.ratio, attributes.slantAngle}) {
    streamer.WriteFloat(value);
  }
  streamer.WriteLong(attributes.kerning);
  streamer.WriteLong(static_cast<int>(attributes.fontVersion));
}

void QOR2DGeometricTextGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  const auto readText = [&] {
    char* read = nullptr;
    streamer.ReadString(read);
    QORUnicodeString text(read);
    std::free(read);
    return text;
  };
  QOR2DGeomTextAttributeSet& attributes = _shape.attributes;
  streamer.ReadFloat(attributes.x);
  streamer.ReadFloat(attributes.y);
  _text = readText();
  QmvCharges::ChargeText(streamer, std::strlen(_text.ConvertToChar()));
  streamer.ReadFloat(attributes.height);
  for (int16_t* const value :
       {&attributes.horizontalAnchor, &attributes.verticalAnchor, &attributes.pitchMode}) {
    streamer.ReadShort(*value);
  }
  const QORUnicodeString fontName = readText();
  streamer.ReadShort(attributes.textPath);
  for (float* const value : {&attributes.angle, &_spacing, &attributes.ratio, &attributes.slantAngle}) {
    streamer.ReadFloat(*value);
  }
  streamer.ReadLong(attributes.kerning);
  streamer.ReadULong(attributes.fontVersion);
  _stroke.reset();
  _pickingRectangle.reset();
  if (streamer.IsCorrupted()) return;
  const QORFont* const font = VisFontServices::GetVisFontServices()->GetFont(
      fontName, QORFontStyleRegular, QORFontMappingSubstitutes, 0xFFFFFFFF);
  _missingFont = font ? QORUnicodeString() : fontName;
  if (_missingFont.IsEmpty()) return _shape.Compute(_text, font, _spacing);
  const char* const missing = _missingFont.ConvertToChar();
  if (streamer.ReportLoss("The font of a text isn't there: another one stands in", missing))
    QORFontCallbackManager::GetQORFontCallbackManager()->DispachQORFontCallback(QORFontNotFound, missing);
  _shape.Compute(_text, nullptr, std::max(_spacing, SpacingOfStrokes));
}

namespace {

// The mode of QORFont::Show2DText in which a quarter of a circle as high as the text lies within a fraction
// of a pixel: the tenths of the lines that a curve has in large letters.
int GetFillMode(float heightInPixels) {
  constexpr float sharpness = 0.75f;
  const float tenths = std::ceil(std::sqrt(sharpness * heightInPixels));
  return tenths < 10 ? 20 - std::max(static_cast<int>(tenths), 1) : 0;
}

void ShowWide(const QOR2DGeomTextPolylineList& lines, float width, QORRender& render) {
  std::vector<QORMathPoint2Df> corners;
  const float* points = lines.points;
  for (int line = 0; line < lines.polylineCount; points += 2 * lines.polylinePointCounts[line++])
    for (int i = 1; i < lines.polylinePointCounts[line]; ++i) {
      const QORMathPoint2Df from(points[2 * i - 2], points[2 * i - 1]), to(points[2 * i], points[2 * i + 1]);
      const float length = std::hypot(to.x - from.x, to.y - from.y);
      if (!(length > 0)) continue;
      const QORMathVector2Df along = (to - from) * (width / 2 / length), across(-along.y, along.x);
      corners.insert(corners.end(), {from - along - across, from - along + across, to + along - across,
                                     to + along + across});
    }
  if (corners.empty()) return;
  constexpr int strip = 5, cornerCount = 4;
  const std::vector<int> kinds(corners.size() / cornerCount, strip), lengths(kinds.size(), cornerCount);
  std::vector<int> indices(corners.size());
  std::iota(indices.begin(), indices.end(), 1);
  render.ImmediateDraw2DPolygon(&corners[0].x, 0, 1, static_cast<int>(kinds.size()), kinds.data(),
                                lengths.data(), indices.data(), TessNone);
}

}  // namespace

// A large drawing has thousands of texts. A view shows few of them, or small ones.
void QOR2DGeometricTextGP::ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint,
                                         const QORViewport* viewport) {
  if (!viewpoint || !viewport) return ShowLetters(render, std::numeric_limits<float>::infinity());
  const float pixelSize = QORGet2DPixelSize(render, _shape.box.textOrigin);
  const float height = _shape.attributes.height;
  QOR2DBoundingBox extent = _shape.box.boundingBox;  // accents may reach beyond it
  extent.xmin -= height, extent.xmax += height;
  extent.ymin -= height, extent.ymax += height;
  if (QORLiesBesideView(extent, render, *viewport, pixelSize)) return;
  ShowLetters(render, height / pixelSize);
}

void QOR2DGeometricTextGP::ShowLetters(QORRender& render, float pixels, float strokeWidth) {
  constexpr float leastForAreas = 10;                     // smaller ones lose their thin parts
  const float leastForStrokes = strokeWidth > 0 ? 0 : 3;  // smaller lines run together to black bars
  const std::lock_guard lock(s_MutexForQORFont);
  Shape& shape = pixels < leastForAreas && pixels >= leastForStrokes ? GetSmall() : _shape;
  QOR2DGeomTextPolylineList* lines;
  QOR2DGeomTextTriPrimitiveList* triangles;
  if (FAILED(Show(shape, GetFillMode(pixels), lines, triangles))) return;
  if (triangles) {
    render.ImmediateDraw2DPolygon(triangles->vertices, 0, 1, triangles->primitiveCount,
                                  triangles->primitiveKinds, triangles->primitiveIndexCounts,
                                  triangles->indices, TessNone);
  }
  if (!lines) return;
  const bool isSubstitute = &shape != &_shape;
  if (isSubstitute && strokeWidth > 0) return ShowWide(*lines, strokeWidth, render);
  if (isSubstitute) {
    constexpr int onePixel = QORGraphicAttributeSet::LastThickness + 1;
    render.SetLineAttributes(onePixel, QORSolidLine);
  }
  const float* points = lines->points;
  for (int i = 0; i < lines->polylineCount; points += 2 * lines->polylinePointCounts[i++])
    render.ImmediateDraw2DPolyline(points, lines->polylinePointCounts[i], TessNone);
  if (isSubstitute) {
    const QORGraphicAttributeSet usual = render.GetShownAttribute(render.GetCurrentAttribute());
    render.SetLineAttributes(static_cast<int>(usual.GetThickness()), static_cast<int>(usual.GetLineType()));
  }
}

unsigned QOR2DGeometricTextGP::GetTextVersion() {
  static const unsigned version = [] {
    constexpr char key[] = "QOR2DGeometricTextVersion";
    int level = QORGetEnv("DisableVisLatestTextVersion")
                    ? 0
                    : static_cast<int>(QORFont::sGetVisuFontCurrentVersion());
    if (QORRecord* const record = QORRecord::GetMain()) {
      if (record->IsCapture()) record->SetSoftwareRecordLevel(key, level);
      if (record->IsReplay()) record->GetSoftwareRecordLevel(key, level);
    }
    return static_cast<unsigned>(level);
  }();
  return version;
}

void QOR2DGeometricTextGP::sComputeBoundingBox(QOR2DGeomTextAttributeSet& attributes,
                                               QOR2DGeomTextBoundingBox& box, float* corners) {
  if (!corners) return;
  using Attributes = QOR2DGeomTextAttributeSet;
  const QORMathVector2Df baseline(std::cos(box.baselineAngle), std::sin(box.baselineAngle));
  const QORMathVector2Df up(std::cos(box.upAngle), std::sin(box.upAngle));
  const QORMathVector2Df normal(-baseline.y, baseline.x);
  QORMathPoint2Df start = box.boxOrigin;
  QORMathVector2Df along = baseline * box.length, across = normal * box.thickness;
  switch (attributes.textPath) {
    case Attributes::Down:
      start += along * 0.5f;
      across = along * -1;
      along = up * -box.thickness;
      break;
    case Attributes::Left:
      start += up * box.bottom;
      along = along * -1;
      across = up * box.thickness;
      break;
    case Attributes::Up:
      start += up * box.bottom - along * 0.5f;
      across = along;
      along = up * box.thickness;
      break;
    default:
      start += normal * box.bottom;
  }
  const QORMathPoint2Df points[] = {start, start + along, start + along + across, start + across};
  for (const QORMathPoint2Df& point : points) *corners++ = point.x, *corners++ = point.y;
}
