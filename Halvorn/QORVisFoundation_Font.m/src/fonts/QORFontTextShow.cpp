// Lays texts out and turns them into lines and triangles.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "Math/QORMathConstant.h"
#include "System/QORLetterMarks.h"
#include "System/QORMutex.h"
#include "System/QORReportsAfterLock.h"
#include "fonts/FontFormats.h"
#include "fonts/GlyphPen.h"
#include "fonts/QORFont.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "outlines/GlyphContours.h"
#include "outlines/OutlineGlyph.h"
#include "outlines/QOROutlineFont.h"
#include "outlines/QORStrokeFont.h"
#include "twod/QOR2DGeometricTextGP.h"

using Attributes = QOR2DGeomTextAttributeSet;

constinit QOR2DGeomTextTriPrimitiveList QORFont::s2DTextTriPrimitives;
constinit QOR2DGeomTextPolylineList QORFont::s2DTextPolylines;
constinit QOR2DGeomTextPixmapList QORFont::s2DTextPixmaps;
constinit QOR2DGeomTextPixmap QORFont::s2DTextPixmap;

namespace {

// Modes 11 to 19 and 21 to 29 are 90 to 10 percent.
int GetDetail(int mode) {
  return (10 - mode % 10) * 10;
}

bool IsTriangleMode(int mode) {
  return mode == 0 || (mode > 10 && mode < 20);
}
bool IsLineMode(int mode) {
  return mode == 2 || (mode > 20 && mode < 30);
}

void Place(float* points, int count, const QORMathPoint2Df& origin, const float* matrix) {
  for (float* const end = points + 2 * count; points != end; points += 2) {
    const float x = points[0], y = points[1];
    points[0] = (matrix ? x * matrix[0] + y * matrix[1] : x) + origin.x;
    points[1] = (matrix ? x * matrix[2] + y * matrix[3] : y) + origin.y;
  }
}

QORFont* GetDefaultFont() {
  const char* const name = QORFont::sGetDefaultFont();
  return name ? QORFont::sGetFont(name, 0xFFFFFFFF, false) : nullptr;
}

// As the sign for missing characters may be, which then has the code of "_".
bool IsEmpty(const OutlineGlyph& glyph) {
  return glyph.contours[0] && glyph.contours[0]->points.empty();
}

std::u16string Widen(int length, const char* text) {
  std::u16string wide;
  for (int i = 0; i < length && text; ++i) wide += static_cast<unsigned char>(text[i]);
  return wide;
}

}  // namespace

void QORFont::sComputeGeomAttributeSet(Attributes& out, const float* position, QORUnicodeString, float height,
                                       int horizontalAnchor, int verticalAnchor, int pitchMode,
                                       const QORFont* font, int textPath, float angle, float spacing,
                                       float ratio, float slantAngle, int kerning, unsigned version) {
  const QORVizFontCriticalSection lock;
  constexpr float unsetSpacing = -9000;
  out.fontVersion = version == 0xFFFFFFFF ? QOR2DGeometricTextGP::GetTextVersion() : version;
  font = font ? GetFontForVersion(const_cast<QORFont*>(font), out.fontVersion) : GetDefaultFont();

  out.x = position[0], out.y = position[1];
  out.height = height < 0.0001f ? 10 : height;
  out.horizontalAnchor = static_cast<int16_t>(horizontalAnchor);
  out.verticalAnchor = static_cast<int16_t>(verticalAnchor);
  out.pitchMode = static_cast<int16_t>(pitchMode);
  out.textPath = static_cast<int16_t>(textPath);
  out.angle = angle, out.ratio = ratio, out.slantAngle = slantAngle;
  out.kerning = kerning;
  // Strokes need some air between them; outlines bring their own.
  if (font && spacing < unsetSpacing) spacing = font->CanBeFilled() ? 0 : 1 / 7.f;
  out.spacing = spacing;
  out.baselineAngle = static_cast<float>(angle * QORDegreeToRadian);
  out.upAngle = static_cast<float>((angle + 90. - slantAngle) * QORDegreeToRadian);

  const int unitHeight = font ? font->GetUnitHeight() : 100;
  const float scale = height / static_cast<float>(unitHeight);
  out.scale = out.scaleY = scale;
  out.scaleX = scale * ratio;

  const double turn = angle * QORDegreeToRadian, slant = slantAngle * QORDegreeToRadian;
  const double upright = PrintSlantMatrix ? std::cos(slant) : slantAngle > 90 ? -1 : 1;
  const double cosine = std::cos(turn), sine = std::sin(turn);
  out.matrix[0] = static_cast<float>(out.scaleX * cosine);
  out.matrix[1] = static_cast<float>((std::sin(slant) * cosine - upright * sine) * scale);
  out.matrix[2] = static_cast<float>(out.scaleX * sine);
  out.matrix[3] = static_cast<float>((sine * std::sin(slant) + upright * cosine) * scale);
}

void QORFont::sComputeTextGlobalMetrics(QOR2DGeomTextBoundingBox& box, QORUnicodeString text,
                                        Attributes& attributes, const QORFont* font) {
  const QORReportingLock lock(s_MutexForQORFont);
  const QORVizFontCriticalSection fontLock;
  if (!font) font = GetDefaultFont();
  if (font) const_cast<QORFont*>(font)->Compute2DGeomTextBoundingBox(text, attributes, box);
}

HRESULT QORFont::GetTextPolyLine(QORUnicodeString, Attributes&, QOR2DGeomTextPolylineList& out) {
  out.polylineCount = 0;
  return E_NOTIMPL;
}

HRESULT QORFont::GetTextPolygon(QORUnicodeString, Attributes&, QOR2DGeomTextTriPrimitiveList& out) {
  out.Clear();
  return E_NOTIMPL;
}

void* QORFont::Show2DText(int mode, float, unsigned char*, int length, const char* text,
                          Attributes& attributes, QOR2DGeomTextBoundingBox& box) {
  return Show2DText(mode, nullptr, length, Widen(length, text).c_str(), attributes, box);
}

void* QORFont::Tess2DText(int& flag, int length, const char* text, Attributes& attributes,
                          QOR2DGeomTextBoundingBox& box) {
  return Show2DText(flag ? 0 : 2, nullptr, length, Widen(length, text).c_str(), attributes, box);
}

void* QORFont::Show2DText(int mode, PixmapRenderingInformationType* pixmapInfo, int length,
                          const char16_t* text, Attributes& attributes, QOR2DGeomTextBoundingBox& box) {
  const unsigned version =
      attributes.fontVersion == 0xFFFFFFFF ? QOR2DGeometricTextGP::GetTextVersion() : attributes.fontVersion;
  if (QORFont* const other = GetFontForVersion(this, version); other && other != this) {
    return other->Show2DText(mode, pixmapInfo, length, text, attributes, box);
  }
  if (GetTextLayout() != GlyphByGlyph) return ShowWholeText(mode, length, text, attributes, box);

  s2DTextPolylines.Clear();
  s2DTextTriPrimitives.Clear();
  if (mode == 1) s2DTextPixmaps.Clear();
  if (mode == 3) s2DTextPixmap.Clear();
  const std::u16string joined = JoinMarks({text, static_cast<size_t>(std::max(length, 0))});
  text = joined.c_str();
  PrepareGlyphs(text, length);
  if (!_replacementGlyph) return nullptr;
  if (pixmapInfo && (mode == 1 || mode == 3)) {
    return ShowPixmaps(mode, *pixmapInfo, length, text, attributes, box);
  }
  return ShowGlyphs(mode, length, text, attributes, box, version);
}

void* QORFont::ShowWholeText(int mode, int length, const char16_t* text, Attributes& attributes,
                             const QOR2DGeomTextBoundingBox& box) {
  if (!IsTriangleMode(mode) && !IsLineMode(mode)) return nullptr;
  QORUnicodeString string;
  string.BuildFromUCChar(text, length);
  auto* const outlines = mode > 10 ? dynamic_cast<QOROutlineFont*>(this) : nullptr;
  if (outlines) outlines->SetFontTesselationLevel(GetDetail(mode));
  const float* const matrix = GetTextLayout() == TextInFontUnits ? attributes.matrix : nullptr;
  if (IsTriangleMode(mode)) {
    GetTextPolygon(string, attributes, s2DTextTriPrimitives);
    Place(s2DTextTriPrimitives.vertices, s2DTextTriPrimitives.vertexCount, box.textOrigin, matrix);
    return &s2DTextTriPrimitives;
  }
  GetTextPolyLine(string, attributes, s2DTextPolylines);
  if (outlines) outlines->TessellationLevel = 100;
  Place(s2DTextPolylines.points, s2DTextPolylines.pointCount, box.textOrigin, matrix);
  return &s2DTextPolylines;
}

OutlineGlyph* QORFont::GetOutlineGlyph(char16_t code) const {
  const auto* entry = static_cast<const GlyphTableEntry*>(_glyphs[code]);
  if (!entry || !entry->description) entry = static_cast<const GlyphTableEntry*>(_replacementGlyph);
  return entry ? entry->description : nullptr;
}

bool QORFont::ShowSmallText(const QORUnicodeString& text, const Attributes& attributes,
                            const QOR2DGeomTextBoundingBox& box, float pixels) {
  const std::u16string joined =
      JoinMarks({text.ConvertToUCChar(), static_cast<size_t>(text.GetLengthInChar())});
  const int length = static_cast<int>(joined.size());
  s2DTextPolylines.Clear();
  s2DTextTriPrimitives.Clear();
  PrepareGlyphs(joined.data(), length);
  if (_replacementGlyph)
    ShowGlyphs(0, length, joined.data(), attributes, box, attributes.fontVersion, pixels);
  return true;
}

bool QORFont::ShowStrokes(char16_t code, QORMathPoint2Df at, int advance, const QORMathPoint2Df& origin,
                          const float* matrix, float pixels) const {
  constexpr float mostStretched = 1.2f;  // a colon as wide as its place would look like "="
  const auto* const font = dynamic_cast<const QORStrokeFont*>(sDefaultStrokeFont);
  const QORStrokeGlyph* const letter = font ? font->GetGlyph(code) : nullptr;
  if (!letter || letter->isBorrowed) return false;
  const auto height = static_cast<float>(GetUnitHeight()), room = static_cast<float>(advance);
  const float unit = height / static_cast<float>(font->GetUnitHeight()), pixel = height / pixels;
  // Two pixels keep letters apart, but narrow ones take one of these: "f" needs its bar, "0" its hole.
  const float most = std::max({room - 2 * pixel, std::min(room - pixel, 2 * pixel), pixel});
  const auto width = static_cast<float>(letter->right - letter->left);
  const bool isUnderscore = code == u'_';  // rows of these make a line
  const float unitX = isUnderscore ? room / width : std::min(mostStretched * unit, most / width);
  at.x += (room - unitX * static_cast<float>(letter->left + letter->right)) / 2;
  const float place[] = {origin.x + at.x * matrix[0] + at.y * matrix[1],
                         origin.y + at.x * matrix[2] + at.y * matrix[3]};
  const float stretched[] = {matrix[0] * unitX, matrix[1] * unit, matrix[2] * unitX, matrix[3] * unit};
  letter->AddPolylines(place, stretched, s2DTextPolylines);
  return true;
}

void* QORFont::ShowGlyphs(int mode, int length, const char16_t* text, const Attributes& attributes,
                          const QOR2DGeomTextBoundingBox& box, unsigned version, float pixels) {
  const auto* const stroke = dynamic_cast<const QORStrokeFont*>(this);
  const int pitch = _fontTextOverride == 0xFFFF ? attributes.pitchMode : stroke ? _fontTextOverride : 1;
  const bool stretchesGap = stroke && version == 1000;
  const bool isSmall = pixels > 0 && !IsForSymbols();
  GlyphPen pen(attributes, box.textOrigin, _fontMetrics[1] * attributes.spacing,
               stretchesGap ? attributes.ratio : 1);
  for (int i = 0; i < length; ++i) {
    const char16_t code = text[i];
    if (code == QORJoinedMark && i > 0) continue;
    if (stroke) {
      const QORStrokeGlyph* const glyph = stroke->GetGlyphOrReplacement(code);
      GlyphCell cell = glyph->GetCell();
      if (pitch != 1) stroke->SetFixedWidth(code, glyph, cell);
      const QORMathPoint2Df place = pen.Place(cell, (cell.right + cell.left) * 0.5f);
      if (mode == 2) glyph->AddPolylines(&place.x, attributes.matrix, s2DTextPolylines);
      continue;
    }
    const OutlineGlyph* const glyph = GetOutlineGlyph(code);
    GlyphCell cell{_fontMetrics[0], _fontMetrics[2], _fontMetrics[3], _fontMetrics[4]};
    if (glyph) cell = {glyph->top, glyph->bottom, glyph->right, glyph->left};
    if (pitch != 1) cell.right = _fontMetrics[3], cell.left = _fontMetrics[4];
    const QORMathPoint2Df place = pen.Place(cell, static_cast<float>((cell.right - cell.left) / 2));
    if (!glyph) continue;
    if (mode == 2) {
      glyph->AddPolylines(&place.x, attributes.matrix, s2DTextPolylines);
    } else if (!isSmall || IsEmpty(*glyph) ||
               !ShowStrokes(glyph->code, {}, glyph->right - glyph->left, place, attributes.matrix, pixels)) {
      glyph->AddTriangles(&place.x, attributes.matrix, s2DTextTriPrimitives);
    }
  }
  if (mode == 1) return &s2DTextPixmaps;
  if (mode == 2) return &s2DTextPolylines;
  if (mode == 3) return &s2DTextPixmap;
  return &s2DTextTriPrimitives;
}
