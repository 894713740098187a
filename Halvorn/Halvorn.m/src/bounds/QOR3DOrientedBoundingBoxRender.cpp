#include "bounds/QOR3DOrientedBoundingBoxRender.h"

#include <algorithm>
#include <vector>

#include "Math/QORMath3x3Matrix.h"
#include "Math/QORMathConstant.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "bounds/QORMeasuredSurface.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "primitives/QOR3DPlanarFaceGP.h"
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

HRESULT QOR3DOrientedBoundingBoxRender::ComputeOrientedBox(QORMathPointf& min, QORMathPointf& max,
                                                           QOR4x4Matrix& frame) {
  if (!_root) return S_FALSE;
  _hasMean = true;
  _root->Draw(*this, 1);
  const QORMath3x3Matrix covariance(_covariance[0], _covariance[1], _covariance[2]);
  const double norm = covariance.InfiniteNorm();
  if (!(norm >= QOREpsilon)) return E_FAIL;

  int count;
  double spreads[3];  // falling
  QORMathVector axes[3];
  (covariance / norm).EigenVectors(count, spreads, axes);
  if (count != 3) return E_FAIL;
  const QORMathVector& least = axes[static_cast<float>(spreads[1]) > static_cast<float>(spreads[2]) ? 2 : 1];
  const QORMathVector across = least ^ axes[0];
  frame = QOR4x4Matrix(least, axes[0], across, QORMathVector());

  QOR3DBoundingBoxRender box(*_support, QORMathTransformation(least, axes[0], across, {}),
                             QOR3DBoundingBoxRender::BoxOnly, false);
  _root->Draw(box, 1);
  return box.GetBoundingBox(min, max);
}

void QOR3DOrientedBoundingBoxRender::DrawRepresentation(QORRep& rep) {
  if (!_root) _root = &rep;
}

int QOR3DOrientedBoundingBoxRender::ViewMode(int mask) const {
  return QORGetMeasuredViewMode(QORRender::ViewMode(~0)) & mask;
}

QORRender* QOR3DOrientedBoundingBoxRender::PushMatrix(QOR4x4Matrix& matrix) {
  _matrices.push_back(matrix * _matrices.back());
  return this;
}

QORRender* QOR3DOrientedBoundingBoxRender::PushMatrix(QOR3x3Matrix&) {
  _matrices.emplace_back();
  return this;
}

void QOR3DOrientedBoundingBoxRender::PopMatrix(QORRender*) {
  if (_matrices.size() > 1) _matrices.pop_back();
}

int QOR3DOrientedBoundingBoxRender::IsDrawable(const QORGraphicAttributeSet&,
                                               const QOR3DBoundingSphere& sphere, const QORRep&,
                                               QORGraphicMaterial*) {
  return !sphere.IsInfinite();
}

void QOR3DOrientedBoundingBoxRender::Add(const float* points, int count) {
  for (int i = 0; points && i < count; ++i) {
    const QORMathVector offset = _matrices.back() * QORMathPoint(points + size_t{3} * i) - _mean;
    if (!std::isfinite(offset.SquareNorm())) continue;
    if (_hasMean) {
      for (int row = 0; row < 3; ++row) _covariance[row] += offset * offset[row];
    } else {
      _mean += offset / ++_count;
    }
  }
}

// Each vertex once, however a body is stored: the triangulation would tilt the axes.
void QOR3DOrientedBoundingBoxRender::Add(const QORMeasuredSurface& surface) {
  std::vector<const float*> vertices;
  vertices.reserve(surface.GetSize());
  surface.ForEachVertex([&](const float* vertex) { vertices.push_back(vertex); });
  std::ranges::sort(vertices);
  vertices.erase(std::ranges::unique(vertices).begin(), vertices.end());
  for (const float* const vertex : vertices) Add(vertex, 1);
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

void QOR3DOrientedBoundingBoxRender::DrawQORViz3DLine(QORViz3DLine* line) {
  if (!line) return;
  const float* points;
  unsigned count, kind;
  line->GetReadOnly(&points, &count, &kind);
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
