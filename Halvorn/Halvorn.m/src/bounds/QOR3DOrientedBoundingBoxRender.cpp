/*
 * Finds a tight box around a rep from the spread of its vertices. The first drawing records the
 * root, the running mean and the largest triangle; ComputeOrientedBox then draws the root again to
 * sum the covariance, whose eigenvectors give the first frame. Further frames come from the axes
 * of the rep and from the largest triangle. Measure draws the root into a bounding box render for
 * each frame, and the box with the least surface wins.
 */
#include "bounds/QOR3DOrientedBoundingBoxRender.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Math/QORMath3x3Matrix.h"
#include "Math/QORMathConstant.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "bounds/QORMeasuredSurface.h"
#include "geometry/QORPlace.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/VisPrimitiveRuns.h"
#include "reps/QOR3DRep.h"
#include "support/QORSupport.h"

HRESULT QORVizGetOrientedBoundingBox(QOR3DRep* rep, QORMathPointf& min, QORMathPointf& max,
                                     QOR4x4Matrix& frame) {
  if (!rep) return S_FALSE;
  const QORHolder<QORSupport> support(new QORSupport(100, 100, nullptr));
  QOR3DOrientedBoundingBoxRender render(*support);
  rep->Draw(render, 1);
  return render.ComputeOrientedBox(min, max, frame);
}

// Also of what is flat.
static float GetSurface(const QORMathVectorf& size) {
  // Half the area is enough to compare. A flat box of 4 by 3 by 0 gives 12, where its volume would
  // be 0 like that of any other flat box.
  return size.x * size.y + size.y * size.z + size.z * size.x;
}

HRESULT QOR3DOrientedBoundingBoxRender::ComputeOrientedBox(QORMathPointf& min, QORMathPointf& max,
                                                           QOR4x4Matrix& frame) {
  if (!_root) return S_FALSE;
  // Switches Add from the mean to the covariance and stops AddTriangle, so it must be set before
  // the second drawing.
  _hasMean = true;
  _root->Draw(*this, 1);
  const QORMath3x3Matrix covariance(_covariance[0], _covariance[1], _covariance[2]);
  const double norm = covariance.InfiniteNorm();
  // Written as a negation so that a norm that is not a number fails too.
  if (!(norm >= QOREpsilon)) return E_FAIL;

  int count;
  double spreads[3];  // falling
  QORMathVector axes[3];
  (covariance / norm).EigenVectors(count, spreads, axes);
  if (count != 3) return E_FAIL;
  // Compared as floats, so a difference by rounding alone counts as a tie. Spreads of 5, 1 and 1
  // take axes[1], and 5, 2 and 1 take axes[2].
  const QORMathVector& least = axes[static_cast<float>(spreads[1]) > static_cast<float>(spreads[2]) ? 2 : 1];
  const HRESULT result = Measure(least, axes[0], min, max, frame);

  // Few vertices, or many on one side, draw these directions away from the sides of a shape. For a cube they
  // may be any.
  const auto tryAlong = [&](std::array<QORMathVector, 3> own) {
    // For a unit axis this product is the spread along it. With spreads of 9, 1 and 4 along x, y
    // and z the order is y, z, x, so Measure gets y as the first axis and x as the second, least
    // and greatest as in the call above.
    std::ranges::sort(own, {}, [&](const QORMathVector& axis) { return axis * (covariance * axis); });
    QORMathPointf low, high;
    QOR4x4Matrix other;
    // Only a strictly smaller box replaces the one at hand, so on a tie the earlier frame stays.
    if (SUCCEEDED(Measure(own[0], own[2], low, high, other)) &&
        GetSurface(high - low) < GetSurface(max - min))
      min = low, max = high, frame = other;
  };
  tryAlong({{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}});
  // Zero when no triangle was found. Above zero, no side has zero length either, which the
  // divisions below rely on. When a face of 4 by 3 is cut into two triangles, the sides 4 and 3
  // both give its own directions, while the diagonal of 5 gives a frame that can lose to them.
  if (const QORMathVector across = _largest[0] ^ _largest[1]; across.Norm() > 0)
    for (const QORMathVector& side : _largest) {
      const QORMathVector normal = across / across.Norm(), along = side / side.Norm();
      tryAlong({normal, along, normal ^ along});
    }
  return result;
}

HRESULT QOR3DOrientedBoundingBoxRender::Measure(const QORMathVector& first, const QORMathVector& second,
                                                QORMathPointf& min, QORMathPointf& max,
                                                QOR4x4Matrix& frame) const {
  // Completes a right-handed frame, for which the two given axes must be unit vectors at right
  // angles. The box render gets the same three axes, so the corners it returns belong to the frame
  // returned here.
  const QORMathVector third = first ^ second;
  frame = QOR4x4Matrix(first, second, third, QORMathVector());
  QOR3DBoundingBoxRender box(*_support, QORMathTransformation(first, second, third, {}),
                             QOR3DBoundingBoxRender::BoxOnly, false);
  _root->Draw(box, 1);
  return box.GetBoundingBox(min, max);
}

void QOR3DOrientedBoundingBoxRender::DrawRepresentation(QORRep& rep) {
  // Reps below the first one come through here too and must not take its place.
  if (!_root) _root = &rep;
}

int QOR3DOrientedBoundingBoxRender::ViewMode(int mask) const {
  // The whole mode is asked for and cut down to the mask last, so the change is made with all bits
  // known.
  return QORGetMeasuredViewMode(QORRender::ViewMode(~0)) & mask;
}

QORRender* QOR3DOrientedBoundingBoxRender::PushMatrix(QOR4x4Matrix& matrix) {
  // Each entry is the full product from the root down, so Add needs only the last one and a pop
  // has nothing to undo.
  _matrices.push_back(matrix * _matrices.back());
  return this;
}

QORRender* QOR3DOrientedBoundingBoxRender::PushMatrix(QOR3x3Matrix&) {
  // Pushed to keep pushes and pops paired.
  _matrices.emplace_back();
  return this;
}

void QOR3DOrientedBoundingBoxRender::PopMatrix(QORRender*) {
  // The first entry stays, as the other methods read the last one without a check.
  if (_matrices.size() > 1) _matrices.pop_back();
}

int QOR3DOrientedBoundingBoxRender::IsDrawable(const QORGraphicAttributeSet&,
                                               const QOR3DBoundingSphere& sphere, const QORRep&,
                                               QORGraphicMaterial*) {
  return !sphere.IsInfinite();
}

void QOR3DOrientedBoundingBoxRender::Add(const float* points, int count) {
  for (int i = 0; points && i < count; ++i) {
    // The index is widened first, since three times a large count can exceed an int.
    const QORMathVector offset = _matrices.back() * QORMathPoint(points + size_t{3} * i) - _mean;
    if (!std::isfinite(offset.SquareNorm())) continue;
    if (_hasMean) {
      // Adds the products of the offset's coordinates row by row. For x at 2, 4 and 9 the mean is
      // 5, and the offsets -3, -1 and 4 add 26 to the first entry.
      for (int row = 0; row < 3; ++row) _covariance[row] += offset * offset[row];
    } else {
      // A running mean, with no large sum to keep: 2, 4 and 9 lead it through 2 and 3 to 5.
      _mean += offset / ++_count;
    }
  }
}

void QOR3DOrientedBoundingBoxRender::AddTriangle(const float* a, const float* b, const float* c) {
  if (_hasMean) return;
  const QOR4x4Matrix& matrix = _matrices.back();
  // Corners are placed first, as triangles under different matrices can only be compared in the
  // space of the root.
  const QORMathPoint from = matrix * QORMathPoint(a), by = matrix * QORMathPoint(b),
                     to = matrix * QORMathPoint(c);
  const QORMathVector sides[] = {by - from, to - by, from - to};
  // Compares squares of twice the area. The sides start at zero and the test is strict, so a
  // triangle without area never gets in, and of equal ones the first stays.
  if ((sides[0] ^ sides[1]).SquareNorm() > (_largest[0] ^ _largest[1]).SquareNorm())
    std::ranges::copy(sides, _largest);
}

void QOR3DOrientedBoundingBoxRender::Add(const QORMeasuredSurface& surface) {
  surface.ForEachTriangle([this](auto... corners) { AddTriangle(corners...); });
  std::vector<Place> places;
  places.reserve(surface.GetSize());
  surface.ForEachVertex([&](const float* vertex) { places.push_back({vertex[0], vertex[1], vertex[2]}); });
  AddEachOnce(std::move(places));
}

// However a surface is stored: its triangulation would tilt the axes.
void QOR3DOrientedBoundingBoxRender::AddEachOnce(std::vector<Place> places) {
  // Done before the sort, as a NaN would break the order the sort relies on.
  std::erase_if(places, [](const Place& place) { return !QORIsPlace(place.data()); });
  std::ranges::sort(places);
  // Equal places are neighbours after the sort. A square stored as two separate triangles has six
  // corners, two of them repeated on the diagonal; four remain, so the diagonal gets no extra
  // weight.
  places.erase(std::ranges::unique(places).begin(), places.end());
  for (const Place& place : places) Add(place.data(), 1);
}

void QOR3DOrientedBoundingBoxRender::Draw3DFace(QOR3DFaceGP& gp) {
  Add(QORMeasuredSurface(gp));
}

void QOR3DOrientedBoundingBoxRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  Draw3DFace(gp);
}

void QOR3DOrientedBoundingBoxRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  Add(QORMeasuredSurface(gp));
}

void QOR3DOrientedBoundingBoxRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  Add(QORMeasuredSurface(gp));
}

void QOR3DOrientedBoundingBoxRender::Draw3DCanonicalRep(QOR3DCanonicalRep& rep) {
  Add(QORMeasuredSurface(rep));
}

void QOR3DOrientedBoundingBoxRender::DrawQORViz3DFace(QORViz3DFace* face) {
  Add(QORMeasuredSurface(face, GetCurrentVertexBuffer()));
}

void QOR3DOrientedBoundingBoxRender::DrawVisPrimitive(VisPrimitive& primitive) {
  std::vector<Place> places;
  ForEachRun(primitive, VisDrawTypeMask_All, [&](unsigned type, const float* points, int count) {
    if (type & VisDrawTypeMask_Triangles)
      ForEachTriangleOfRun(type, points, count, [this](auto... corners) { AddTriangle(corners...); });
    // Points of all runs go into one list, so a corner shared by two runs of the primitive counts
    // once.
    for (; count > 0; --count, points += 3) places.push_back({points[0], points[1], points[2]});
  });
  AddEachOnce(std::move(places));
}

void QOR3DOrientedBoundingBoxRender::DrawQORViz3DLine(QORViz3DLine* line) {
  if (!line) return;
  const float* points;
  unsigned count, kind;
  line->GetReadOnly(&points, &count, &kind);
  // Points of a line count as often as they are given: a closed line that repeats its first point
  // counts it twice.
  Add(points, static_cast<int>(count));
}

void QOR3DOrientedBoundingBoxRender::DrawQORViz3DMarker(QORViz3DMarker* marker) {
  if (!marker) return;
  const float* points;
  int count;
  QORSymbolType symbol;
  marker->GetReadOnly(&points, &count, &symbol);
  Add(points, count);
}
