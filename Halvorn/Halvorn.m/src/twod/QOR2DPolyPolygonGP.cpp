/*
 * Draws several closed contours, either each as an outline or all together as a filled area. The
 * points lie in one array and the counts divide it, so the two must agree. For the filled form
 * _area turns the contours into triangles, which belong to the present points and must be reset
 * whenever these change.
 */
#include "twod/QOR2DPolyPolygonGP.h"

#include "base/QORVizMetaClass.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DPolyPolygonGP, QORDynamicGP);

QOR2DPolyPolygonGP::QOR2DPolyPolygonGP() = default;
QOR2DPolyPolygonGP::QOR2DPolyPolygonGP(const float* points, const int* counts, int contourCount, int fill)
    : _counts(counts, contourCount), _fill(fill) {
  // The caller gives no total, so it comes from the counts: contours of 4 and 3 need 7 points.
  const int total = QOR2DSumUp(_counts.Get(), _counts.Size());
  _points = QOR2DPoints(points, total);
}
// The area is left out on purpose here: the copy starts with an empty one and gets its triangles
// when drawn filled.
QOR2DPolyPolygonGP::QOR2DPolyPolygonGP(const QOR2DPolyPolygonGP& source)
    : QORDynamicGP(source), _points(source._points), _counts(source._counts), _fill(source._fill) {}
QOR2DPolyPolygonGP::~QOR2DPolyPolygonGP() = default;

void QOR2DPolyPolygonGP::Get(const float** points, const int** counts, int* contourCount, int* fill) const {
  *points = _points.GetFloats();
  *counts = _counts.Get();
  *contourCount = _counts.Size();
  *fill = _fill;
}

const QORVizMetaClass& QOR2DPolyPolygonGP::MetaClass() const {
  return QORVizMeta2DPrimitive;
}

void QOR2DPolyPolygonGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  // UnStream reads points and counts separately. If their totals differed, the loop below could
  // run past the points.
  if (_points.Size() == 0 || _points.Size() != QOR2DSumUp(_counts.Get(), _counts.Size())) return;
  if (!_fill) {
    const float* contour = _points.GetFloats();
    for (const int count : _counts) {
      render.ImmediateDraw2DPolygon(contour, count, 0, 0, nullptr, nullptr, nullptr, TessNone);
      // A point is two floats, so after a contour of 4 the next one starts at float 8.
      contour += 2 * count;
    }
    return;
  }
  const QOR2DArea::Triangles& area = _area.Get(_points, _counts.Size(), _counts.Get());
  if (area.kinds.Size() != 0)
    render.ImmediateDraw2DPolygon(area.points.GetFloats(), area.points.Size(), 1, area.kinds.Size(),
                                  area.kinds.Get(), area.lengths.Get(), area.indices.Get(), TessNone);
}

void QOR2DPolyPolygonGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DPolyPolygonTag);
  QORDynamicGP::Stream(streamer, 0);
  _points.Stream(streamer);
  _counts.Stream(streamer);
  streamer.WriteInt(_fill);
}

void QOR2DPolyPolygonGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  _points.UnStream(streamer);
  _counts.UnStream(streamer);
  streamer.ReadInt(_fill);
  // Otherwise the triangles of the former contours could be drawn for the new ones.
  _area.Reset();
}
