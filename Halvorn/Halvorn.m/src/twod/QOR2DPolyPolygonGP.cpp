#include "twod/QOR2DPolyPolygonGP.h"

#include <cstdlib>

#include "base/QORVizMetaClass.h"
#include "drawing/QORGraphicsDriver.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DPolyPolygonGP, QORDynamicGP);

QOR2DPolyPolygonGP::QOR2DPolyPolygonGP() = default;
QOR2DPolyPolygonGP::QOR2DPolyPolygonGP(const float* points, const int* counts, int contourCount, int fill)
    : _counts(counts, contourCount), _fill(fill) {
  const int total = QOR2DSumUp(_counts.Get(), _counts.Size());
  _points = QOR2DPoints(points, total);
}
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
  if (_points.Size() == 0 || _points.Size() != QOR2DSumUp(_counts.Get(), _counts.Size())) return;
  if (!_fill) {
    const float* contour = _points.GetFloats();
    for (const int count : _counts) {
      render.ImmediateDraw2DPolygon(contour, count, 0, 0, nullptr, nullptr, nullptr, TessNone);
      contour += 2 * count;
    }
    return;
  }
  if (!_area) FillArea();
  const Area& area = *_area;
  if (area.kinds.Size() != 0)
    render.ImmediateDraw2DPolygon(area.points.GetFloats(), area.points.Size(), 1, area.kinds.Size(),
                                  area.kinds.Get(), area.lengths.Get(), area.indices.Get(), TessNone);
}

void QOR2DPolyPolygonGP::FillArea() {
  _area = std::make_unique<Area>();
  float* const own = const_cast<float*>(_points.GetFloats());
  float* points = own;
  int count = 0;
  int *lengths = nullptr, *kinds = nullptr, *indices = nullptr;
  long long total = 1;
  constexpr int EvenOdd = 0;
  TesselationOpt(&points, _counts.Size(), _counts.Get(), &count, &lengths, &kinds, &indices, EvenOdd, &total);
  _area->points = QOR2DPoints(points, static_cast<int>(total - 1));
  _area->kinds = QOR2DArray<int>(kinds, count);
  _area->lengths = QOR2DArray<int>(lengths, count);
  _area->indices = QOR2DArray<int>(indices, QOR2DSumUp(lengths, count));
  for (int* const array : {lengths, kinds, indices}) std::free(array);
  // Where contours cross there are more points than before, in an array of their own.
  if (points != own) std::free(points);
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
  _area.reset();
}
