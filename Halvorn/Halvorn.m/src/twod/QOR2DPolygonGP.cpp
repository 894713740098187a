/*
 * Holds a polygon given either by its points alone or by primitives that index into them. Both
 * ways to fill it, the constructor with arguments and UnStream, end in CheckPrimitives, so Draw
 * and Get can count on indices that fit the points. GetArea serves the form without primitives and
 * leaves the triangles to _area.
 */
#include "twod/QOR2DPolygonGP.h"

#include <algorithm>

#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DPolygonGP, QORGraphicPrimitive);

QOR2DPolygonGP::QOR2DPolygonGP(const float* points, int count, int fill, int primitiveCount, const int* kinds,
                               const int* lengths, const int* indices)
    : _points(points, count),
      _fill(fill),
      _kinds(kinds, primitiveCount),
      _lengths(lengths, primitiveCount),
      _indices(indices, QOR2DSumUp(lengths, primitiveCount)) {
  CheckPrimitives();
}
QOR2DPolygonGP::~QOR2DPolygonGP() = default;

// Kinds and lengths must pair up, the lengths must add up to the number of indices, and each index
// must name a point: with 5 points 1 to 5 pass, 0 and 6 do not. A polygon without primitives
// passes with its points kept.
void QOR2DPolygonGP::CheckPrimitives() {
  const bool isSound = _kinds.Size() == _lengths.Size() &&
                       _indices.Size() == QOR2DSumUp(_lengths.Get(), _lengths.Size()) &&
                       std::all_of(_indices.begin(), _indices.end(),
                                   [this](int index) { return index >= 1 && index <= _points.Size(); });
  if (isSound) return;
  _kinds = _lengths = _indices = {};
  // The points go too, since points without primitives would count as one polygon. Draw then does
  // nothing.
  _points = {};
}

void QOR2DPolygonGP::Get(const float** points, int* count, int* fill, int* primitiveCount, const int** kinds,
                         const int** lengths, const int** indices) const {
  *points = _points.GetFloats();
  *count = _points.Size();
  *fill = _fill;
  *primitiveCount = _kinds.Size();
  *kinds = _kinds.Get();
  *lengths = _lengths.Get();
  *indices = _indices.Get();
}

const QOR2DArea::Triangles& QOR2DPolygonGP::GetArea() const {
  const int count = _points.Size();
  // All points form a single contour here.
  return _area.Get(_points, 1, &count);
}

void QOR2DPolygonGP::Draw(QORRender& render) {
  if (_points.Size() != 0) render.Draw2DPolygon(*this);
}
void QOR2DPolygonGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit2DPolygonGP(*this);
}

void QOR2DPolygonGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DPolygonTag);
  QORGraphicPrimitive::Stream(streamer, 0);
  _points.Stream(streamer);
  streamer.WriteInt(_fill);
  for (const QOR2DArray<int>* const array : {&_kinds, &_lengths, &_indices}) array->Stream(streamer);
}

void QOR2DPolygonGP::UnStream(QORStreamer& streamer) {
  // The triangles kept so far belong to the points about to be replaced.
  _area.Reset();
  QORGraphicPrimitive::UnStream(streamer);
  _points.UnStream(streamer);
  streamer.ReadInt(_fill);
  for (QOR2DArray<int>* const array : {&_kinds, &_lengths, &_indices}) array->UnStream(streamer);
  CheckPrimitives();
}
