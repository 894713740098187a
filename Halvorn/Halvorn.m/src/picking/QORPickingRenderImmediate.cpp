// How the picking render tests texts and pictures, and what lies on sheets.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "Image/QORPixelImage.h"
#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickingRender.h"
#include "primitives/QORCharacterFont.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "primitives/QORTextPlace.h"
#include "twod/QOR2DTriangles.h"
#include "viewpoint/QORViewpoint.h"

namespace {

// Sessions that were recorded before areas took notice of clipped views are replayed as they were.
bool ReadTestCursorSwitch() {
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

bool IsTestCursorOutsideClipped2DViewportActive() {
  static const bool clipped = ReadTestCursorSwitch();
  return clipped;
}

constexpr float ImageDimension = 0.5f;  // on a sheet: after points, before lines

}  // namespace

// One pixel to the right and one up at a point, whatever the frame and the scale of the world do to the axes.
void QORPickingRender::GetPixelAxes(const QORMathPoint& position, QORMathVector& right,
                                    QORMathVector& up) const {
  // By the rays through three corners of the viewpoint's part of the picture.
  QORViewpoint& viewpoint = *GetOuterViewpoint();
  int x, y, width, height;
  viewpoint.GetGLViewport(x, y, width, height);
  const bool isPart = width >= 1 && height >= 1;
  const QORMathVector2Df size =
      isPart ? QORMathVector2Df(static_cast<float>(width), static_cast<float>(height)) : GetPictureSize();
  const float left = isPart ? static_cast<float>(x) : 0,
              bottom = GetPictureSize().y - (isPart ? static_cast<float>(y) : 0);
  const Ray rays[] = {ComputeRay(viewpoint, left, bottom), ComputeRay(viewpoint, left + size.x, bottom),
                      ComputeRay(viewpoint, left, bottom - size.y)};
  const QOR4x4Matrix toRoot = GetTopMatrix() && !IsFlattened() ? *GetTopMatrix() : QOR4x4Matrix();
  const QORMathVector sight = (rays[1].begin - rays[0].begin) ^ (rays[2].begin - rays[0].begin);
  const double depth =
      IsOnSheet() ? 0 : (toRoot * position - rays[0].begin) * sight / ((rays[0].end - rays[0].begin) * sight);
  const auto atDepth = [&](int i) { return rays[i].begin + (rays[i].end - rays[i].begin) * depth; };
  QOR4x4Matrix toElement;
  toRoot.GetInvertedMatrix(toElement);
  right = toElement * (atDepth(1) - atDepth(0)) / size.x;
  up = toElement * (atDepth(2) - atDepth(0)) / size.y;
}

// The corners come in their order around it.
bool QORPickingRender::PickQuadrangle(const float* a, const float* b, const float* c, const float* d,
                                      int edgesFirst) {
  if (IsOnSheet() && IsCursorOutsideClipped2DViewport()) return false;
  const auto pick = [&](const float* second, const float* third) {
    return (IsOnSheet() ? PickTriangle2D(a, second, third, edgesFirst)
                        : PickTriangle3D(a, second, third, nullptr, 0)) != 0;
  };
  const bool hit = pick(b, c);
  return LooksFurther(hit) ? pick(c, d) || hit : hit;
}

// A rectangle of the screen at the depth of a point: the offset of its lower left corner, and its size.
void QORPickingRender::PickPixelRectangle(const QORMathPoint& position, float left, float bottom, int width,
                                          int height, float sheetDimension) {
  if (!GetOuterViewpoint() || width <= 0 || height <= 0) return;
  QORMathVector right, up;
  const QORMathPoint anchor = GetTrap().Place(position);
  GetPixelAxes(anchor, right, up);
  // Planes leave or take it as a whole, by its anchor.
  if (!IsOnSheet() && !_trap.clipping.IsInsidePlanes(anchor)) return;
  const QORCuts clipping = _trap.clipping;
  _trap.clipping.ClearPlanes();
  // Only the anchor is flattened: the corners lie in the frame of the trap already.
  const std::optional<QOR4x4Matrix> flattening = std::exchange(_trap.flattening, std::nullopt);
  const QORMathPoint corner = anchor + right * left + up * bottom;
  const QORMathPointf a(corner), b(corner + right * width), c(corner + right * width + up * height),
      d(corner + up * height);
  if (PickQuadrangle(&a.x, &b.x, &c.x, &d.x, 0)) {
    if (IsOnSheet() && !TestsAllElements()) _current_path->SetDimension(sheetDimension);
    AddPickPath();
  }
  _trap.flattening = flattening;
  _trap.clipping = clipping;
}

void QORPickingRender::ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                                     QORAnchorPoint anchor, float height, int) {
  const QORCharacterFont* const font = GetCharacterFont();
  if (_skipDepth || !position || !font || IsOnSheet()) return;
  const int index = font->GetAnnotationFontIndex(height, GetPixelFromModelRatio(QORMathPointf(position)));
  if (index == QORCharacterFont::TooSmall) return;
  int w, h, descent;
  font->GetStringSize(text, &w, &h, &descent, index);
  PickPixelRectangle(QORMathPoint(position), -QORGetTextLeft(anchor, w), -QORGetTextBelow(anchor, h, descent),
                     w, h, 2);
}

void QORPickingRender::ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx,
                                                 int dy, int) {
  if (_skipDepth || !position || !image || IsOnSheet()) return;
  int w, h;
  image->GetSize(w, h);
  PickPixelRectangle(QORMathPoint(position), static_cast<float>(dx - w / 2.0),
                     static_cast<float>(dy - h / 2.0), w, h, 2);
}

void QORPickingRender::ImmediateDrawFreeTypeText(const QORFreeTypeTextGP* gp) {
  if (_skipDepth || !gp) return;
  QORMathPointf low, high;
  gp->GetBoundingBox(low, high);
  if (low.x == high.x || low.y == high.y) return;
  const float a[] = {low.x, low.y, low.z}, b[] = {high.x, low.y, low.z};
  const float c[] = {high.x, high.y, low.z}, d[] = {low.x, high.y, low.z};
  if (PickQuadrangle(a, b, c, d, 1)) AddPickPath();
}

// On sheets. Shown in space, they lie in the plane z = 0.

void QORPickingRender::ImmediateDraw2DMarker(const float* points, int count, QORSymbolType symbol) {
  constexpr int WideSymbol = 33;
  bool hit = false;
  for (int i = 0; points && i < count && (!hit || TestsAllElements()); ++i) {
    const float* const point = points + 2 * size_t(i);
    const float inSpace[] = {point[0], point[1], 0};
    hit |= (!IsOnSheet()                                  ? PickPoint3D(inSpace, 0, nullptr, 0)
            : symbol == WideSymbol && !TestsAllElements() ? PickWideSymbol(inSpace)
                                                          : PickPoint2D(point, 0)) != 0;
  }
  if (hit) AddPickPath();
}

bool QORPickingRender::PickWideSymbol(const float* point) {
  constexpr float HalfSize = 7;
  const QORMathPoint2Df pixel = ToPixel(QORMathPointf(point));
  if (!std::isfinite(pixel.x + pixel.y)) return false;
  if (std::abs(pixel.x - _pickWindow.x) > HalfSize + _pickWindow.dx ||
      std::abs(pixel.y - _pickWindow.y) > HalfSize + _pickWindow.dy || IsCursorOutsideClipped2DViewport())
    return false;
  SetPickPath(GetTrap()._pickOrigin, 0);
  return true;
}

void QORPickingRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) {
  if (_skipDepth || !points || count < 2) return;
  if (!IsOnSheet()) {
    std::vector<float> inSpace;
    for (int i = 0; i < count; ++i) inSpace.insert(inSpace.end(), {points[2 * i], points[2 * i + 1], 0});
    return ImmediateDraw3DLine(inSpace.data(), count, kind, flag);
  }
  bool hit = false;
  const int end = kind >= QORLineClosed ? count : count - 1;
  for (int i = 0; i < end; i += kind == QORLineSegments ? 2 : 1) {
    hit |= PickLine2D(points + 2 * size_t(i), points + 2 * size_t((i + 1) % count), 1) != 0;
    if (!hit || TestsAllElements()) continue;
    AddPickPath();
    hit = false;
  }
  if (hit) AddPickPath();
}

void QORPickingRender::ImmediateDraw2DAnnotationText(const float* position, const QORUnicodeString& text,
                                                     QORAnchorPoint anchor, float height, int option,
                                                     const QORGraphicAttributeSet*,
                                                     const QORGraphicAttributeSet*) {
  const QORCharacterFont* const font = GetCharacterFont();
  if (_skipDepth || !position || !font) return;
  if (!IsOnSheet()) {
    const float inSpace[] = {position[0], position[1], 0};
    return ImmediateDraw3DAnnotationText(inSpace, text, anchor, height, option);
  }
  const float pixel = GetPixelFromModelRatio();
  const int index = font->GetAnnotationFontIndex(height, pixel);
  int w = 1, h = 1, descent = 0;
  if (index != QORCharacterFont::TooSmall) {
    font->GetStringSize(text, &w, &h, &descent, index);
  } else if (!(height > 0)) {
    return;
  } else if (height / pixel >= 1) {
    // Too small to be read, a text is shown as a bar.
    w = text.GetLengthInChar();
    h = 3;
  }
  PickPixelRectangle(QORMathPoint(position[0], position[1], 0), -QORGetTextLeft(anchor, w),
                     -QORGetTextBelow(anchor, h, descent), w, h, 2);
}

// Here the offsets are those of the lower left corner.
void QORPickingRender::ImmediateDraw2DImagePixel(const float* position, const QORPixelImage* image, int,
                                                 int dx, int dy) {
  if (_skipDepth || !position || !image) return;
  int w, h;
  image->GetSize(w, h);
  PickPixelRectangle(QORMathPoint(position[0], position[1], 0), static_cast<float>(dx),
                     static_cast<float>(dy), w, h, ImageDimension);
}

void QORPickingRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int primitiveCount,
                                              const int* kinds, const int* lengths, const int* indices,
                                              TessFlag flag) {
  if (_skipDepth || !points || (count <= 0 && primitiveCount <= 0)) return;
  if (primitiveCount <= 0 && !fill) {
    ImmediateDraw2DLine(points, count, 1, flag);
    const float closing[] = {points[0], points[1], points[2 * count - 2], points[2 * count - 1]};
    return ImmediateDraw2DLine(closing, 2, 0, flag);
  }
  const bool hit = primitiveCount > 0 ? PickPrimitives(points, count, primitiveCount, kinds, lengths, indices)
                                      : PickPolygon(points, count);
  if (!hit) return;
  if (IsTestCursorOutsideClipped2DViewportActive() && IsCursorOutsideClipped2DViewport())
    ForgetHit(*_current_path);
  else
    AddPickPath();
}

// In space all elements of a sheet are as deep as its plane under the cursor, so that the last one covers the
// others. One that was hit beside the cursor would come before or behind them. A sheet that is seen nearly
// edge-on may lie far from where the ray meets its plane.
void QORPickingRender::LayOnSheet(QORPickPath& hit) const {
  const Trap& trap = GetTrap();
  const QORMathPoint origin = trap.Place(QORMathPoint());
  const QORMathVector normal =
      (trap.Place(QORMathPoint(1, 0, 0)) - origin) ^ (trap.Place(QORMathPoint(0, 1, 0)) - origin);
  constexpr double LeastSlope = 1.0 / 64;
  const double facing = trap._pickRay * normal;
  if (std::abs(facing) < LeastSlope * trap._pickRay.Norm() * normal.Norm()) return;
  const double way = (origin - trap._pickOrigin) * normal / facing;
  float depth;
  if (std::isfinite(way) && GetDepth(trap._pickOrigin + trap._pickRay * way, depth)) hit.SetDeep(depth);
}

// As areas are filled: where a way out of the polygon crosses its outline an odd number of times.
bool QORPickingRender::IsCursorInPolygon(const float* points, int count) const {
  const Trap& trap = GetTrap();
  // Where the ray meets the plane z = 0 of the element.
  const QORMathPoint origin = trap.Place(QORMathPoint());
  const QORMathVector u = trap.Place(QORMathPoint(1, 0, 0)) - origin,
                      v = trap.Place(QORMathPoint(0, 1, 0)) - origin;
  const QORMathVector ray = IsOnSheet() ? QORMathVector(0, 0, 1) : trap._pickRay,
                      way = trap._pickOrigin - origin;
  const double volume = (u ^ v) * ray;
  const QORMathPoint cursor((way ^ v) * ray / volume, (u ^ way) * ray / volume, 0);
  bool inside = false;
  for (size_t i = 0; i < size_t(count); ++i) {
    const float *const a = points + 2 * i, *const b = points + 2 * ((i + 1) % count);
    if ((a[1] > cursor.y) != (b[1] > cursor.y))
      inside ^= cursor.x < a[0] + (cursor.y - a[1]) * (double{b[0]} - a[0]) / (double{b[1]} - a[1]);
  }
  return inside;
}

// Whether the fan from its first corner covers nothing else.
static bool IsFan(const float* points, int count) {
  const auto corner = [&](int i) { return QORMathPoint2D(points[2 * i], points[2 * i + 1]); };
  bool turnsLeft = false, turnsRight = false;
  for (int i = 2; i < count; ++i) {
    const double turn = (corner(i - 1) - corner(0)) ^ (corner(i) - corner(0));
    turnsLeft |= turn > 0, turnsRight |= turn < 0;
  }
  return !(turnsLeft && turnsRight);
}

// The fan of a hollow polygon also covers what lies outside it.
bool QORPickingRender::PickPolygon(const float* points, int count) {
  if (count < 3) return false;
  const auto corner = [&](int i) { return points + 2 * size_t(i % count); };
  bool hit = false;
  const auto goesOn = [&] { return LooksFurther(hit); };
  for (int i = 0; IsOnSheet() && i < count && goesOn(); ++i)
    hit |= PickLine2D(corner(i), corner(i + 1), 2) != 0;
  if (!goesOn()) return hit;
  // Who looks for what is near finds an area from beside, too: all of it, or else its sides.
  const bool testsCorners = !IsOnSheet() && JudgesWholeElements(),
             looksAround = !IsOnSheet() && TestsAllElements();
  if (!testsCorners && !(looksAround && IsFan(points, count)) && !IsCursorInPolygon(points, count)) {
    for (int i = 0; looksAround && i < count; ++i) {
      const float *const from = corner(i), *const to = corner(i + 1);
      const float side[] = {from[0], from[1], 0, to[0], to[1], 0};
      hit |= PickLine3D(side, side + 3, 2, nullptr, 0) != 0;
    }
    return hit;
  }
  for (int i = 2; i < count && goesOn(); ++i) hit |= PickTriangle2D(points, corner(i - 1), corner(i), 1) != 0;
  return hit;
}

bool QORPickingRender::PickPrimitives(const float* points, int count, int primitiveCount, const int* kinds,
                                      const int* lengths, const int* indices) {
  bool hit = false;
  const auto pick = [&](const float* a, const float* b, const float* c) {
    hit |= PickTriangle2D(a, b, c, 1) != 0;
    return LooksFurther(hit);
  };
  QORVisit2DTriangles(points, count, primitiveCount, kinds, lengths, indices, pick);
  return hit;
}

void QORPickingRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float*) {
  if (_skipDepth || !points || IsCursorOutsideClipped2DViewport()) return;
  bool hit = false;
  for (int i = 0; i + 2 < count && LooksFurther(hit); ++i) {
    const float* const corner = points + 2 * size_t(i);
    hit |= PickTriangle2D(corner, corner + 2, corner + 4, 1) != 0;
  }
  if (hit) AddPickPath();
}
