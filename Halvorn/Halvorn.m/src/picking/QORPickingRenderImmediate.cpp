// How the picking render tests texts and pictures, and what lies on sheets.

#include <algorithm>
#include <cstdio>

#include "Image/QORPixelImage.h"
#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "geometry/QORPredicates.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickingRender.h"
#include "primitives/QORCharacterFont.h"
#include "twod/QOR2DBoundingBox.h"
#include "viewpoint/QOR2DViewport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Sessions that were recorded before areas took notice of clipped views are replayed as they were.
bool ReadAreasAreClipped() {
  constexpr const char* Name = "TestCursorOutsideClipped2DViewport";
  if (QORGetEnv("RollbackTestCursorOutsideClipped2DViewport")) {
    std::puts(
        "[QORRecord] TestCursorOutsideClipped2DViewport is NOT active because you used the rollback "
        "variable.");
    return false;
  }
  QORRecord* const record = QORRecord::GetMain();
  if (!record) return true;
  int level = 1;
  if (record->IsCapture()) {
    record->SetSoftwareRecordLevel(Name, level);
  } else if (record->IsReplay()) {
    level = 0;
    record->GetSoftwareRecordLevel(Name, level);
  }
  std::puts(level ? "[QORRecord] TestCursorOutsideClipped2DViewport is ACTIVE. You can use "
                    "RollbackTestCursorOutsideClipped2DViewport=1 to force deactivation."
                  : "[QORRecord] TestCursorOutsideClipped2DViewport is NOT active. You should consider "
                    "re-capturing this Record TKZ.");
  return level != 0;
}

bool AreasAreClipped() {
  static const bool clipped = ReadAreasAreClipped();
  return clipped;
}

// Where a box of this size begins, seen from the anchor.
float GetLeft(QORAnchorPoint anchor, float width) {
  return -width * static_cast<float>(anchor % 3) / 2;
}
float GetBottom(QORAnchorPoint anchor, float height, float descent) {
  return anchor <= BOTTOMRIGHT ? 0 : anchor <= BASERIGHT ? -descent : -height;
}

}  // namespace

// A rectangle that faces the viewer, by the offset of its lower left corner and its size.
void QORPickingRender::PickFacingRectangle(const float* position, float left, float bottom, float width,
                                           float height) {
  const QOR3DViewpoint* const viewpoint = Get3DViewpoint();
  if (!viewpoint) return;
  const QORMathVectorf right(viewpoint->GetRightDirection()), up(viewpoint->GetUpDirection());
  const QORMathPointf corner = QORMathPointf(position) + right * left + up * bottom;
  const QORMathPointf upperLeft = corner + up * height, lowerRight = corner + right * width,
                      upperRight = upperLeft + right * width;
  if (PickTriangle3D(&corner.x, &upperLeft.x, &upperRight.x, nullptr, 0) ||
      PickTriangle3D(&corner.x, &upperRight.x, &lowerRight.x, nullptr, 0))
    AddPickPath();
}

void QORPickingRender::ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                                     QORAnchorPoint anchor, float height, int) {
  const QORCharacterFont* const font = GetCharacterFont();
  if (!position || !font || !Get3DViewpoint()) return;
  const float pixel = GetPixelFromModelRatio(QORMathPointf(position));
  const int index = font->GetAnnotationFontIndex(height, pixel);
  if (index == QORCharacterFont::TooSmall) return;
  int textWidth, textHeight, descent;
  font->GetStringSize(text, &textWidth, &textHeight, &descent, index);
  if (textWidth == 0) return;
  const float pixelHeight = pixel / Get3DViewpoint()->GetRatioWH();
  const float w = pixel * static_cast<float>(textWidth), h = pixelHeight * static_cast<float>(textHeight);
  PickFacingRectangle(position, GetLeft(anchor, w),
                      GetBottom(anchor, h, pixelHeight * static_cast<float>(descent)), w, h);
}

void QORPickingRender::ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx,
                                                 int dy, int) {
  if (!position || !image || !Get3DViewpoint()) return;
  int width, height;
  image->GetSize(width, height);
  const float pixel = GetPixelFromModelRatio(QORMathPointf(position));
  const float w = pixel * static_cast<float>(width), h = pixel * static_cast<float>(height);
  PickFacingRectangle(position, pixel * static_cast<float>(dx) - w / 2,
                      pixel * static_cast<float>(dy) - h / 2, w, h);
}

// On sheets. Shown in space, they lie in the plane z = 0.

void QORPickingRender::ImmediateDraw2DMarker(const float* points, int count, QORSymbolType symbol) {
  constexpr int WideSymbol = 33;
  for (int i = 0; points && i < count; ++i) {
    const float* const point = points + 2 * size_t(i);
    const float inSpace[] = {point[0], point[1], 0};
    const bool hit = !IsOnSheet()           ? PickPoint3D(inSpace, 0, nullptr, 0)
                     : symbol == WideSymbol ? PickWideSymbol(inSpace)
                                            : PickPoint2D(point, 0);
    if (hit) return AddPickPath();
  }
}

bool QORPickingRender::PickWideSymbol(const float* point) {
  constexpr float HalfSize = 7;
  const QORMathPoint2Df pixel = ToPixel(QORMathPointf(point));
  const QORMathPoint a = ComputeRay(*GetViewpoint(), pixel.x - HalfSize, pixel.y - HalfSize).begin;
  const QORMathPoint b = ComputeRay(*GetViewpoint(), pixel.x + HalfSize, pixel.y + HalfSize).begin;
  const QOR2DBoundingBox box(static_cast<float>(a.x), static_cast<float>(b.x), static_cast<float>(a.y),
                             static_cast<float>(b.y));
  if (Get2DViewport()->IsOutside(box, 1) || IsCursorOutsideClipped2DViewport()) return false;
  SetPickPath(GetTrap().origin, 0);
  return true;
}

void QORPickingRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) {
  if (!points || count < 2) return;
  if (!IsOnSheet()) {
    std::vector<float> inSpace;
    for (int i = 0; i < count; ++i) inSpace.insert(inSpace.end(), {points[2 * i], points[2 * i + 1], 0});
    return ImmediateDraw3DLine(inSpace.data(), count, kind, flag);
  }
  for (int i = 0; i + 1 < count; i += kind == 0 ? 2 : 1) {
    if (PickLine2D(points + 2 * size_t(i), points + 2 * size_t(i + 1), 1)) AddPickPath();
  }
}

bool QORPickingRender::IsCursorIn(float xmin, float xmax, float ymin, float ymax) const {
  const QORMathPoint& cursor = GetTrap().origin;
  return xmin <= cursor.x && cursor.x <= xmax && ymin <= cursor.y && cursor.y <= ymax;
}

void QORPickingRender::ImmediateDraw2DAnnotationText(const float* position, const QORUnicodeString& text,
                                                     QORAnchorPoint anchor, float height, int option,
                                                     const QORGraphicAttributeSet*,
                                                     const QORGraphicAttributeSet*) {
  const QORCharacterFont* const font = GetCharacterFont();
  if (!position || !font) return;
  if (!IsOnSheet()) {
    const float inSpace[] = {position[0], position[1], 0};
    return ImmediateDraw3DAnnotationText(inSpace, text, anchor, height, option);
  }
  const float pixel = GetPixelFromModelRatio();
  const int index = font->GetAnnotationFontIndex(height, pixel);
  int textWidth = 1, textHeight = 1, descent = 0;
  if (index != QORCharacterFont::TooSmall) {
    font->GetStringSize(text, &textWidth, &textHeight, &descent, index);
  } else if (height / pixel >= 1) {
    // Too small to be read, a text is shown as a bar.
    textWidth = text.GetLengthInChar();
    textHeight = 3;
  }
  if (textWidth == 0) return;
  const float w = pixel * static_cast<float>(textWidth), h = pixel * static_cast<float>(textHeight);
  const float left = position[0] + GetLeft(anchor, w);
  const float bottom = position[1] + GetBottom(anchor, h, pixel * static_cast<float>(descent));
  if (!IsCursorIn(left, left + w, bottom, bottom + h) || IsCursorOutsideClipped2DViewport()) return;
  SetPickPath(GetTrap().origin, 2);
  AddPickPath();
}

void QORPickingRender::ImmediateDraw2DImagePixel(const float* position, const QORPixelImage* image,
                                                 int alphaMode, int dx, int dy) {
  if (!position || !image) return;
  int width, height;
  image->GetSize(width, height);
  if (!IsOnSheet()) {
    // The offsets are those of the lower left corner here, and those of the middle there.
    const float inSpace[] = {position[0], position[1], 0};
    return ImmediateDraw3DImagePixel(inSpace, image, dx + width / 2, dy + height / 2, alphaMode);
  }
  const float pixel = GetPixelFromModelRatio();
  const float left = position[0] + pixel * static_cast<float>(dx);
  const float bottom = position[1] + pixel * static_cast<float>(dy);
  if (!IsCursorIn(left, left + pixel * static_cast<float>(width), bottom,
                  bottom + pixel * static_cast<float>(height)) ||
      IsCursorOutsideClipped2DViewport())
    return;
  SetPickPath(GetTrap().origin, 0.5f);
  AddPickPath();
}

void QORPickingRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int primitiveCount,
                                              const int* kinds, const int* lengths, const int* indices,
                                              TessFlag flag) {
  if (!points || count <= 0) return;
  if (primitiveCount <= 0 && !fill) {
    ImmediateDraw2DLine(points, count, 1, flag);
    const float closing[] = {points[0], points[1], points[2 * count - 2], points[2 * count - 1]};
    return ImmediateDraw2DLine(closing, 2, 0, flag);
  }
  const bool hit = primitiveCount > 0 ? PickPrimitives(points, count, primitiveCount, kinds, lengths, indices)
                                      : PickPolygon(points, count);
  if (hit && !(AreasAreClipped() && IsCursorOutsideClipped2DViewport())) AddPickPath();
}

// Areas may be hollow: points inside count, and the outline.
bool QORPickingRender::PickPolygon(const float* points, int count) {
  if (count < 3) return false;
  if (!IsOnSheet()) {
    for (int i = 2; i < count; ++i)
      if (PickTriangle2D(points, points + 2 * size_t(i - 1), points + 2 * size_t(i), 1)) return true;
    return false;
  }
  for (int i = 0; i < count; ++i)
    if (PickLine2D(points + 2 * size_t(i), points + 2 * size_t((i + 1) % count), 2)) return true;
  const QORMathPoint& cursor = GetTrap().origin;
  if (!IsInsidePolygon2D({static_cast<float>(cursor.x), static_cast<float>(cursor.y)}, points, count))
    return false;
  SetPickPath(cursor, 2);
  return true;
}

// Triangles (4), strips (5) and fans (6) whose indices start at 1.
bool QORPickingRender::PickPrimitives(const float* points, int count, int primitiveCount, const int* kinds,
                                      const int* lengths, const int* indices) {
  constexpr int Triangles = 4, Fan = 6;
  if (!kinds || !lengths || !indices) return false;
  const auto corner = [&](int index) {
    return index >= 1 && index <= count ? points + 2 * size_t(index - 1) : nullptr;
  };
  for (int i = 0; i < primitiveCount; indices += lengths[i++]) {
    if (kinds[i] < Triangles || kinds[i] > Fan) continue;
    for (int last = 2; last < lengths[i]; last += kinds[i] == Triangles ? 3 : 1) {
      const int first = kinds[i] == Fan ? 0 : last - 2;
      if (PickTriangle2D(corner(indices[first]), corner(indices[last - 1]), corner(indices[last]), 1))
        return true;
    }
  }
  return false;
}

void QORPickingRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float*) {
  for (int i = 0; points && i + 2 < count; ++i) {
    const float* const corner = points + 2 * size_t(i);
    if (PickTriangle2D(corner, corner + 2, corner + 4, 1)) return AddPickPath();
  }
}
