/*
 * Lays a text out with a font when it is made or read, and shows it as filled areas or as lines,
 * depending on its height in pixels. Shape::Compute turns the wished attributes into the layout
 * and the box that bounds, picking and drawing rely on. A second shape in the stroke font is made
 * when GetStroke first asks for it. ImmediateDraw skips texts beside the view before it takes any
 * lock; ShowLetters then holds the font mutex from filling the font's shared lists until they are
 * drawn.
 */
#include "twod/QOR2DGeometricTextGP.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <utility>

#include "Math/QORMathConstant.h"
#include "System/QORGetEnv.h"
#include "System/QORMutex.h"
#include "System/QORRecord.h"
#include "System/QORReportsAfterLock.h"
#include "base/QORVizMetaClass.h"
#include "fonts/QORFont.h"
#include "fonts/QORFontCallbackManager.h"
#include "fonts/QORFontMapManager.h"
#include "fonts/VisFontServices.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"
#include "twod/QOR2DPixelSize.h"

QORImplementClass(QOR2DGeometricTextGP, QORDynamicGP);

// Initialised at compile time, so it can be locked even while static objects of other units are
// being constructed.
constinit QORMutex s_MutexForQORFont;

namespace {
constexpr unsigned char TextTag = 181;
constexpr float SpacingOfStrokes = 0.2f;  // without it their letters touch
}  // namespace

void QOR2DGeometricTextGP::Shape::Compute(const QORUnicodeString& text, const QORFont* wanted,
                                          float spacing) {
  font = const_cast<QORFont*>(wanted);
  // The default font is looked up only if none was wanted. Without a default either, the font
  // stays null, the box isn't computed, and Show fails later.
  if (const char* const name = font ? nullptr : QORFont::sGetDefaultFont()) {
    font = QORFont::sGetFont(name, 0xFFFFFFFF, false);
  }
  // A copy, since the call below writes to the attributes while it takes its input from them.
  const QOR2DGeomTextAttributeSet wish = attributes;
  const float position[] = {wish.x, wish.y};
  QORFont::sComputeGeomAttributeSet(attributes, position, text, wish.height, wish.horizontalAnchor,
                                    wish.verticalAnchor, wish.pitchMode, font, wish.textPath, wish.angle,
                                    spacing, wish.ratio, wish.slantAngle, wish.kerning, wish.fontVersion);
  const float scale = QORFontMapManager::sGetFontMapManager().GetTextScale(font);
  // Scales the layout after it is computed and before the box is measured, so that the box fits
  // what is drawn. All three scales and the matrix must get the same factor.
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
  // The position must point to two floats.
  wish.x = position[0], wish.y = position[1];
  wish.height = height;
  wish.horizontalAnchor = static_cast<int16_t>(horizontalAnchor);
  wish.verticalAnchor = static_cast<int16_t>(verticalAnchor);
  wish.pitchMode = static_cast<int16_t>(pitchMode);
  wish.textPath = static_cast<int16_t>(textPath);
  wish.angle = angle, wish.ratio = ratio, wish.slantAngle = slantAngle;
  wish.kerning = kerning, wish.fontVersion = version;
  // Comes last, since it reads the text and all the wishes set above.
  _shape.Compute(_text, font, spacing);
}

QOR2DGeometricTextGP::QOR2DGeometricTextGP(QORUnicodeString text, QOR2DGeomTextAttributeSet attributes,
                                           const QORFont* font)
    : _text(std::move(text)), _spacing(attributes.spacing) {
  // The spacing is kept apart in _spacing as well, because Stream and GetStroke take it from
  // there.
  _shape.attributes = attributes;
  _shape.Compute(_text, font, _spacing);
}

QOR2DGeometricTextGP::~QOR2DGeometricTextGP() = default;

void QOR2DGeometricTextGP::Get(int& length, const char16_t*& text, QORFont*& font,
                               QOR2DGeomTextAttributeSet*& attributes, QOR2DGeomTextBoundingBox*& box) {
  // The pointers lead into the primitive itself and are no copies: writing through the attributes
  // or the box changes this text, and none of them may be used after it is gone.
  length = _text.GetLengthInChar();
  text = _text.ConvertToUCChar();
  font = _shape.font;
  attributes = &_shape.attributes;
  box = &_shape.box;
}

void QOR2DGeometricTextGP::GetStroke(int& length, const char16_t*& text, QORFont*& font,
                                     QOR2DGeomTextAttributeSet*& attributes, QOR2DGeomTextBoundingBox*& box) {
  // Text and length are the same for both shapes; the other three are replaced below.
  Get(length, text, font, attributes, box);
  // Two threads may ask at the same time. The lock keeps the second from making another shape,
  // which would free the one whose pointers the first has handed out.
  const QORReportingLock lock(s_MutexForQORFont);
  if (!_stroke) {
    const char* const name = QORFont::sGetDefaultStrokeFontName();
    auto stroke = std::make_unique<Shape>();
    // Starts from the attributes of the main shape, so that position, height and anchors agree.
    stroke->attributes = _shape.attributes;
    stroke->Compute(_text, name ? QORFont::sGetFont(name, 0xFFFFFFFF, false) : nullptr, _spacing);
    _stroke = std::move(stroke);
  }
  font = _stroke->font;
  attributes = &_stroke->attributes;
  box = &_stroke->box;
}

HRESULT QOR2DGeometricTextGP::Show(QOR2DGeomTextPolylineList*& lines,
                                   QOR2DGeomTextTriPrimitiveList*& triangles) {
  return Show(0, lines, triangles);
}

HRESULT QOR2DGeometricTextGP::Show(int fillMode, QOR2DGeomTextPolylineList*& lines,
                                   QOR2DGeomTextTriPrimitiveList*& triangles) {
  // Cleared first, so both are null on failure; on success at most one is set.
  lines = nullptr;
  triangles = nullptr;
  if (!_shape.font || _text.IsEmpty()) return E_FAIL;
  const bool fill = _shape.font->CanBeFilled() && QORFont::sTextFill;
  // The result is untyped, so the casts below must follow the same `fill` that chose the mode: 2
  // asks for lines.
  void* const shown = _shape.font->Show2DText(fill ? fillMode : 2, nullptr, _text.GetLengthInChar(),
                                              _text.ConvertToUCChar(), _shape.attributes, _shape.box);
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
  // The font fills these two in, so it must have allocated them with malloc.
  std::free(bottomLine);
  std::free(topLine);
}

void QOR2DGeometricTextGP::SetApplicativePickingRectangle(float start, float end, float lower, float upper) {
  // Dropped before anything can fail, so that a text without a font or metrics has no rectangle
  // rather than an outdated one.
  _pickingRectangle.reset();
  if (!_shape.font) return;
  using Attributes = QOR2DGeomTextAttributeSet;
  const Attributes& attributes = _shape.attributes;
  const QOR2DGeomTextBoundingBox& box = _shape.box;
  const bool row = attributes.textPath != Attributes::Down && attributes.textPath != Attributes::Up;
  // The direction in which the text runs: rows follow the baseline and columns the up angle, while
  // Left and Down run against theirs, hence the half turn.
  double line = row ? attributes.baselineAngle : attributes.upAngle;
  if (attributes.textPath == Attributes::Left || attributes.textPath == Attributes::Down) line += QORPI;
  // A row's middle lies above its start, a column's start is its middle.
  const double up = row ? box.middle : attributes.textPath == Attributes::Up ? box.bottom : 0;
  const double x = box.boxOrigin.x + up * std::cos(attributes.upAngle);
  const double y = box.boxOrigin.y + up * std::sin(attributes.upAngle);
  // Start and end are distances along the text. A level row with its origin at (10, 5) and its
  // middle at 2 gives (10, 7) and (18, 7) for 0 and 8. Lower and upper pass unchanged.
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
  // Kept only if both lines came back; otherwise the rectangle goes out of scope and frees the one
  // it may have.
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
  // What is written are the wishes, not the computed box or scales: UnStream lays the text out
  // again with the fonts it finds. Both methods must keep the same order of fields.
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
  // Frees the buffer of the streamer after the text has been made from it.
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
  // Both were derived from the former text and font.
  _stroke.reset();
  _pickingRectangle.reset();
  // Leaves before the layout, so that corrupted values don't reach the font; the former box stays.
  if (streamer.IsCorrupted()) return;
  const QORFont* const font = VisFontServices::GetVisFontServices()->GetFont(
      fontName, QORFontStyleRegular, QORFontMappingSubstitutes, 0xFFFFFFFF);
  // Remembers a name only while no font was found for it, which is what Stream tests.
  _missingFont = font ? QORUnicodeString() : fontName;
  // An empty name without a font ends here as well: Compute takes the default font, and no loss is
  // reported.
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
  // 12 pixels give 0.75 * 12 = 9, so 3 tenths and mode 17. Up to 108 pixels there are 9 tenths,
  // mode 11, and anything higher gets mode 0, infinity included. A height of 0 counts as one
  // tenth, mode 19.
  const float tenths = std::ceil(std::sqrt(sharpness * heightInPixels));
  return tenths < 10 ? 20 - std::max(static_cast<int>(tenths), 1) : 0;
}

// Adds lines as areas.
void Widen(const QOR2DGeomTextPolylineList& lines, float width, QOR2DGeomTextTriPrimitiveList& out) {
  constexpr int strip = 5, cornerCount = 4;
  const float* points = lines.points;
  // The points of all lines lie in one array, so the step skips two floats for each point of the
  // line just done. A line of one point gives no area.
  for (int line = 0; line < lines.polylineCount; points += 2 * lines.polylinePointCounts[line++])
    for (int i = 1; i < lines.polylinePointCounts[line]; ++i) {
      const QORMathPoint2Df from(points[2 * i - 2], points[2 * i - 1]), to(points[2 * i], points[2 * i + 1]);
      const float length = std::hypot(to.x - from.x, to.y - from.y);
      // Segments without length, or with one that isn't a number, have no direction and are
      // skipped, as are those for which there is no memory.
      if (!(length > 0) || !out.ReserveMore(1, cornerCount, cornerCount)) continue;
      // Both vectors are half a width long. A segment from (0, 0) to (10, 0) of width 2 gets the
      // corners (-1, -1), (-1, 1), (11, -1) and (11, 1): it reaches past both ends, which closes
      // the gaps where segments meet. The corners zigzag, as a strip needs them.
      const QORMathVector2Df along = (to - from) * (width / 2 / length), across(-along.y, along.x);
      for (const QORMathPoint2Df& corner :
           {from - along - across, from - along + across, to + along - across, to + along + across}) {
        out.vertices[2 * out.vertexCount] = corner.x, out.vertices[2 * out.vertexCount + 1] = corner.y;
        // Indices count from 1: the count is raised before it is stored, so the vertex at place 0
        // gets index 1.
        out.indices[out.indexCount++] = ++out.vertexCount;
      }
      out.primitiveKinds[out.primitiveCount] = strip;
      out.primitiveIndexCounts[out.primitiveCount++] = cornerCount;
    }
}

}  // namespace

// A large drawing has thousands of texts. A view shows few of them, or small ones.
void QOR2DGeometricTextGP::ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint,
                                         const QORViewport* viewport) {
  // Without a view there is no pixel size to judge by. Infinity stands for a text of any size,
  // which nothing culls and which gets mode 0.
  if (!viewpoint || !viewport) return ShowLetters(render, std::numeric_limits<float>::infinity());
  const float pixelSize = QORGet2DPixelSize(render, _shape.box.textOrigin);
  if (QORLiesBesideView(GetReach(), render, *viewport, pixelSize)) return;
  // A height of 5 with pixels of 0.5 makes 10 pixels.
  ShowLetters(render, _shape.attributes.height / pixelSize);
}

// Accents leave the box, and so do wide letters of a mirrored column, whose box has no width. Slanted columns
// are longer than theirs, and old texts to the left may lie beside it. Others get no more room: clicks look
// closely at all that may be below them.
QOR2DBoundingBox QOR2DGeometricTextGP::GetReach(float strokeWidth) const {
  const QOR2DGeomTextAttributeSet& attributes = _shape.attributes;
  const QOR2DGeomTextBoundingBox& box = _shape.box;
  // At least one height, and more for wide letters: height 3 gives 4.5 with ratio 1.5, but 3 with
  // ratio 0.5. The absolute value is for mirrored texts, whose ratio is negative.
  float margin = attributes.height * std::max(1.f, std::abs(attributes.ratio)) + strokeWidth;
  if (attributes.slantAngle != 0) margin += std::abs(box.thickness);
  if (attributes.textPath == QOR2DGeomTextAttributeSet::Left) margin += std::abs(box.length);
  QOR2DBoundingBox reach = box.boundingBox;
  reach.xmin -= margin, reach.xmax += margin;
  reach.ymin -= margin, reach.ymax += margin;
  return reach;
}

void QOR2DGeometricTextGP::ShowLetters(QORRender& render, float pixels, float strokeWidth) {
  constexpr float leastForAreas = 10;                     // smaller ones lose their thin parts
  const float leastForStrokes = strokeWidth > 0 ? 0 : 3;  // smaller lines run together to black bars
  // Held to the end of the method, since the lists below belong to the font class and another text
  // would overwrite them while they are being drawn.
  const QORReportingLock lock(s_MutexForQORFont);
  QOR2DGeomTextPolylineList* lines = &QORFont::s2DTextPolylines;
  QOR2DGeomTextTriPrimitiveList* triangles = &QORFont::s2DTextTriPrimitives;
  // ShowSmallText stands last because it does the work and fills the shared lists; it may run only
  // once the other tests hold. If it fails, or without a stroke width for less than 3 pixels, Show
  // takes over and replaces both pointers.
  const bool isSmall = pixels < leastForAreas && pixels >= leastForStrokes && _shape.font &&
                       _shape.font->CanBeFilled() &&
                       _shape.font->ShowSmallText(_text, _shape.attributes, _shape.box,
                                                  pixels * std::abs(_shape.attributes.ratio));
  if (isSmall) {
    // The lines become areas, and the null left in their place keeps them from being drawn a
    // second time.
    if (strokeWidth > 0) Widen(*std::exchange(lines, nullptr), strokeWidth, *triangles);
  } else if (FAILED(Show(GetFillMode(pixels), lines, triangles))) {
    return;
  }
  if (triangles && triangles->primitiveCount > 0) {
    render.ImmediateDraw2DPolygon(triangles->vertices, 0, 1, triangles->primitiveCount,
                                  triangles->primitiveKinds, triangles->primitiveIndexCounts,
                                  triangles->indices, TessNone);
  }
  if (!lines) return;
  // Small letters get thin solid lines, whatever thickness and type the attributes ask for.
  if (isSmall) {
    constexpr int onePixel = QORGraphicAttributeSet::LastThickness + 1;
    render.SetLineAttributes(onePixel, QORSolidLine);
  }
  const float* points = lines->points;
  for (int i = 0; i < lines->polylineCount; points += 2 * lines->polylinePointCounts[i++])
    render.ImmediateDraw2DPolyline(points, lines->polylinePointCounts[i], TessNone);
  if (isSmall) {
    // Sets the line back to what the render shows for the current attribute, or what is drawn next
    // would be thin as well.
    const QORGraphicAttributeSet usual = render.GetShownAttribute(render.GetCurrentAttribute());
    render.SetLineAttributes(static_cast<int>(usual.GetThickness()), static_cast<int>(usual.GetLineType()));
  }
}

unsigned QOR2DGeometricTextGP::GetTextVersion() {
  // Worked out at the first call and kept for the whole process, so a later change of the
  // environment has no effect. Initialising a local static is safe between threads.
  static const unsigned version = [] {
    constexpr char key[] = "QOR2DGeometricTextVersion";
    int level = QORGetEnv("DisableVisLatestTextVersion")
                    ? 0
                    : static_cast<int>(QORFont::sGetVisuFontCurrentVersion());
    if (QORRecord* const record = QORRecord::GetMain()) {
      // A capture stores the level, and a replay replaces its own with the stored one, so both use
      // the same text version even if their environments differ.
      if (record->IsCapture()) record->SetSoftwareRecordLevel(key, level);
      if (record->IsReplay()) record->GetSoftwareRecordLevel(key, level);
    }
    return static_cast<unsigned>(level);
  }();
  return version;
}

void QOR2DGeometricTextGP::sComputeBoundingBox(QOR2DGeomTextAttributeSet& attributes,
                                               QOR2DGeomTextBoundingBox& box, float* corners) {
  // The caller provides room for eight floats.
  if (!corners) return;
  using Attributes = QOR2DGeomTextAttributeSet;
  const QORMathVector2Df baseline(std::cos(box.baselineAngle), std::sin(box.baselineAngle));
  const QORMathVector2Df up(std::cos(box.upAngle), std::sin(box.upAngle));
  // The baseline turned left by a quarter; it differs from `up` when the text is slanted.
  const QORMathVector2Df normal(-baseline.y, baseline.x);
  QORMathPoint2Df start = box.boxOrigin;
  QORMathVector2Df along = baseline * box.length, across = normal * box.thickness;
  switch (attributes.textPath) {
    case Attributes::Down:
      // In columns the length is their width, centred on the origin. Length 4, thickness 10 and
      // upright axes at (0, 0) give (2, 0), (2, -10), (-2, -10) and (-2, 0).
      start += along * 0.5f;
      // Has to come before the next line, which replaces the vector it is made from.
      across = along * -1;
      along = up * -box.thickness;
      break;
    case Attributes::Left:
      start += up * box.bottom;
      along = along * -1;
      across = up * box.thickness;
      break;
    case Attributes::Up:
      // The mirror image of Down: it starts at the bottom on the other side and runs upwards.
      start += up * box.bottom - along * 0.5f;
      across = along;
      along = up * box.thickness;
      break;
    default:
      start += normal * box.bottom;
  }
  // From the start of the text to its end, then back on the other side, so the corners follow the
  // reading direction and not the axes of the sheet.
  const QORMathPoint2Df points[] = {start, start + along, start + along + across, start + across};
  for (const QORMathPoint2Df& point : points) *corners++ = point.x, *corners++ = point.y;
}
