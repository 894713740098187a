/*
 * Holds a chain of cubic arcs and draws it as one polyline. ImmediateDraw first offers the chain
 * itself to the render, then tests all its points against the view and splits each arc into as
 * many lines as its own bend needs.
 */
#include "twod/QOR2DPolyBezierGP.h"

#include <vector>

#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"
#include "twod/QOR2DPixelSize.h"

QORImplementClass(QOR2DPolyBezierGP, QORDynamicGP);

QOR2DPolyBezierGP::QOR2DPolyBezierGP(const float* points, int count) : _points(points, count) {}
QOR2DPolyBezierGP::~QOR2DPolyBezierGP() = default;

void QOR2DPolyBezierGP::Get(const float** points, int* count) const {
  *points = _points.GetFloats();
  *count = _points.Size();
}

void QOR2DPolyBezierGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport* viewport) {
  render.ImmediateDraw2DNurbsOrPolyBezier(*this);
  if (_points.Size() < 4) return;
  const std::span points(_points.Get(), static_cast<size_t>(_points.Size()));
  if (viewport && QORLiesBesideView(points, render, *viewport)) return;
  const float pixelSize = QORGet2DPixelSize(render, points[0]);
  std::vector<QORMathPoint2Df> line{_points.Get()[0]};
  // Neighbours share a point, hence the steps of 3: 7 points make arcs at 0 and 3. Points left
  // over that fill no arc are not drawn.
  for (int arc = 0; arc + 3 < _points.Size(); arc += 3) {
    const QORMathPoint2Df* const p = _points.Get() + arc;
    const int count = QORCountLinesOfArc({p, 4}, pixelSize);
    // Starts at 1, as the line already ends at the first point of this arc. In the last step t is
    // 1, and the weights 0, 0, 0, 1 give the end point exactly.
    for (int i = 1; i <= count; ++i) {
      const float t = static_cast<float>(i) / static_cast<float>(count), s = 1 - t;
      const float weights[4] = {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
      QORMathPoint2Df point;
      for (int k = 0; k < 4; ++k) {
        point.x += weights[k] * p[k].x;
        point.y += weights[k] * p[k].y;
      }
      line.push_back(point);
    }
  }
  render.ImmediateDraw2DPolyline(&line[0].x, static_cast<int>(line.size()), TessDone);
}

void QOR2DPolyBezierGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DPolyBezierTag);
  QORDynamicGP::Stream(streamer, 0);
  _points.Stream(streamer);
}

void QOR2DPolyBezierGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  _points.UnStream(streamer);
}
