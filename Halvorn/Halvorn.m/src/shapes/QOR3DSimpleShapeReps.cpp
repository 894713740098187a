/*
 * Tessellates cones and spheres into one face and draws it. BuildFaces computes points, normals
 * and offsets in local arrays, has the face copy them and sets the bounding sphere. Offsets count
 * floats, so vertex i stands at 3 * i. Drawing passes OkToDraw and then DrawFace; a sphere may go
 * through lists of draws instead. A cone can be changed in place by running BuildFaces again.
 */
#include "shapes/QOR3DSimpleShapeReps.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "System/QORGetEnv.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepChange.h"
#include "graph/QORSupportTypes.h"
#include "reps/QOR3DLeafRep.h"
#include "shapes/QORShapeDrawing.h"

QORImplementClass(QOR3DSimpleConeRep, QOR3DRep);
QORImplementClass(QOR3DSimpleSphereRep, QOR3DRep);

using namespace QORShapeDrawing;
using Utils = vImplDrawableUtils;

namespace {

constexpr float Pi = std::numbers::pi_v<float>;
// Both give about four million vertices.
constexpr int MostSides = 2'000'000, FinestResolution = 2000;

// One sum tests all the numbers: a NaN or an infinity in a point carries through the distance, and
// one in the radius through the sum. A negative radius passes.
bool IsFinite(const QORMathPointf& a, const QORMathPointf& b, float radius) {
  return std::isfinite(QORMathPoint(a).DistanceTo(b) + radius);
}

}  // namespace

void QOR3DSimpleShapeRep::DrawFace(QORRender& render) {
  if (_face && render.ViewMode(QORViewFaces | QORViewOutlines | QORViewHiddenLines) &&
      !QORIsClippedAway(render, GetSphere(), *_face) && render.IsDrawable(GetRepGAS()))
    _face->Draw(render);
}

QOR3DSimpleConeRep::QOR3DSimpleConeRep(const QORMathPointf& base, const QORMathPointf& apex, float radius,
                                       int sideCount)
    : _sideCount(std::clamp(sideCount, 3, MostSides)) {
  SetType(*this, QORTypeVolume);
  BuildFaces(base, apex, radius);
}

QOR3DSimpleConeRep* QOR3DSimpleConeRep::CreateRep(const QORMathPointf& base, const QORMathPointf& apex,
                                                  float radius, int sideCount) {
  return IsFinite(base, apex, radius) ? new QOR3DSimpleConeRep(base, apex, radius, sideCount) : nullptr;
}

void QOR3DSimpleConeRep::Modify(const QORMathPointf& base, const QORMathPointf& apex, float radius) {
  if (!IsFinite(base, apex, radius)) return;
  // The change is told after the new face and bounds are in place, so whoever answers it finds the
  // new shape.
  BuildFaces(base, apex, radius);
  QORTellChange(*this, QORChange::Shape);
}

// Two fans, each with its centre and a ring whose last point is the first.
void QOR3DSimpleConeRep::BuildFaces(const QORMathPointf& base, const QORMathPointf& apex, float radius) {
  const QORMathDirectionf down(apex, base);
  // This vector is at right angles to the axis. For an axis along the third direction it would be
  // null, so the first direction takes its place.
  const QORMathDirectionf a =
      down.x == 0 && down.y == 0 ? QORMathDirectionf(1, 0, 0) : QORMathDirectionf(-down.y, down.x, 0);
  const QORMathDirectionf b = base == apex ? QORMathDirectionf(0, 1, 0) : QORMathDirectionf(down ^ a);
  const int fanSize = _sideCount + 2, lengths[] = {fanSize, fanSize};
  std::vector<QORMathPointf> points(2 * fanSize, base);
  std::vector<QORMathVectorf> normals(2 * fanSize, down);
  std::vector<int> fans(2 * fanSize);
  points[fanSize] = apex, normals[fanSize] = -down, fans[fanSize] = 3 * fanSize;
  for (int i = 1; i < fanSize; ++i) {
    // The remainder brings the last ring point back to exactly the angle of the first, so rounding
    // leaves no gap. With 4 sides the angles are 45, 135, 225, 315 and 45 degrees.
    const float angle = 2 * Pi * ((i - 1) % _sideCount) / _sideCount + Pi / 4;
    points[i] = points[fanSize + i] = base + (a * std::cos(angle) + b * std::sin(angle)) * radius;
    const QORMathVectorf tangent = b * std::cos(angle) - a * std::sin(angle);
    normals[fanSize + i] = QORMathDirectionf(tangent ^ QORMathDirectionf(apex, points[i]));
    fans[i] = 3 * i;
    // The ring of the side is walked backwards, with 4 sides as 33, 30, 27, 24, 21. It is seen
    // from the opposite end of the axis to the base, so walked alike one fan would face inwards.
    fans[fanSize + i] = 3 * (2 * fanSize - i);
  }
  _face.reset(new QOR3DFaceGP(&points[0].x, 6 * fanSize, &normals[0].x, 6 * fanSize, nullptr, 0, nullptr, 0,
                              nullptr, fans.data(), 2, lengths, nullptr, 3, QORCopyArrays, nullptr, nullptr));
  // From the middle of the axis the ring is farthest: height 8 and radius 3 give hypot(4, 3) = 5,
  // while the apex is 4 away.
  const double reach = std::hypot(QORMathPoint(base).DistanceTo(apex) / 2, radius);
  SetBoundingElement({base + (apex - base) / 2, static_cast<float>(reach)});
}

void QOR3DSimpleConeRep::DrawShading(QORRender& render, int inside) {
  if (OkToDraw(render, &inside)) DrawFace(render);
}

QOR3DSimpleSphereRep::QOR3DSimpleSphereRep(const QORMathPointf& center, float radius, int resolution,
                                           int half) {
  BuildFaces(center, radius, resolution, half);
}

QOR3DSimpleSphereRep::QOR3DSimpleSphereRep(const QORMathPointf& center, float radius, int resolution,
                                           QORModelIdentificator& identificator,
                                           QORVisuController* controller)
    : QOR3DSimpleShapeRep(identificator, controller) {
  BuildFaces(center, radius, resolution, Whole);
}

QOR3DSimpleSphereRep::~QOR3DSimpleSphereRep() {
  ClearDrawInformation();
}

QOR3DSimpleSphereRep* QOR3DSimpleSphereRep::CreateRep(const QORMathPointf& center, float radius,
                                                      int resolution, int half) {
  return IsFinite(center, {}, radius) ? new QOR3DSimpleSphereRep(center, radius, resolution, half) : nullptr;
}

// A strip from pole to pole between each two meridians.
void QOR3DSimpleSphereRep::BuildFaces(const QORMathPointf& center, float radius, int resolution, int half) {
  const int n = std::clamp(resolution, 3, FinestResolution), meridian = 3 * (n + 1);
  std::vector<QORMathPointf> points;
  std::vector<QORMathVectorf> normals;
  for (int i = 0; i <= n; ++i) {
    // A whole sphere repeats its first meridian exactly at i == n. A half spreads n steps over 180
    // degrees: for n = 4 these are 0, 45, 90, 135 and 180, or the same plus 180, where the sine is
    // negative.
    const float longitude = half == Whole ? 2 * Pi * (i % n) / n : Pi * i / n + (half > 0 ? Pi : 0);
    for (int j = 0; j <= n; ++j) {
      // In single precision the sine of Pi is not quite 0, and the meridians would not meet in one
      // point at the second pole.
      const float width = j == n ? 0 : std::sin(Pi * j / n);
      normals.emplace_back(width * std::cos(longitude), std::cos(Pi * j / n), width * std::sin(longitude));
      points.push_back(center + normals.back() * radius);
    }
  }
  std::vector<int> strips;
  // A pole opens and closes the strip, with pairs from the next meridian and this one between, 2 *
  // n offsets in all. For n = 3 the first strip is 0, 15, 3, 18, 6, 9.
  for (int first = 0; first < n * meridian; first += meridian) {
    strips.push_back(first);
    for (int j = 1; j < n; ++j) strips.insert(strips.end(), {first + meridian + 3 * j, first + 3 * j});
    strips.push_back(first + 3 * n);
  }
  const int floats = (n + 1) * meridian;
  _face.reset(new QOR3DFaceGP(&points[0].x, floats, &normals[0].x, floats, nullptr, 0, strips.data(), n,
                              std::vector<int>(n, 2 * n).data(), nullptr, 0, nullptr, nullptr, 3,
                              QORCopyArrays, nullptr, nullptr));
  // CreateRep admits a negative radius, whose points lie just as far out, hence the absolute
  // value. A half keeps the bounds of the whole sphere.
  SetBoundingElement({center, std::abs(radius)});
  SetType(*this, QORTypeVolume);
  vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*this);
}

void QOR3DSimpleSphereRep::UpdateTextureCoordinates(QORMappingOperator* mapping) {
  QORGraphicPrimitive* const face[] = {_face.get()};
  MapPrimitives(mapping, face);
}

vDrawInformation* QOR3DSimpleSphereRep::GetDrawInformation() {
  return vImplDrawableUtils::NeedDrawInformation(*this);
}

// Most spheres are handles that live for a few frames: lists of draws are made for them only on request.
void QOR3DSimpleSphereRep::DrawShading(QORRender& render, int inside) {
  // Read once, at the first drawing; the variable counts by being set, whatever its value.
  static const bool wantsLists = QORGetEnv("VisDrawInfoInVolatileSimpleSphereRep") != nullptr;
  if (!OkToDraw(render, &inside)) return;
  const vDrawInformation* const info =
      wantsLists && !render.ViewMode(QORViewOutlines) ? FindDrawLists(render, *this) : nullptr;
  if (!info) return DrawFace(render);
  Utils::ForEachDraw(render, *info, 0, [&](const DrawRecord& draw, const Utils::Look& look) {
    Utils::PushDraw(render, *info, draw, look);
  });
}
