/*
 * Draws a polyline whose points are stored relative to a position, by adding the position to each
 * point at every draw. The stream holds the base class's data, the position and the points, in
 * this order.
 */
#include "twod/QOR2DSymbolGP.h"

#include <vector>

#include "System/QORGetEnv.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DSymbolGP, QORDynamicGP);

QOR2DSymbolGP::QOR2DSymbolGP(const QORMathPoint2Df& position, const float* points, int count)
    : _position(position), _points(points, count) {}
QOR2DSymbolGP::~QOR2DSymbolGP() = default;

void QOR2DSymbolGP::Get(const float** position, const float** points, int* count) const {
  *position = &_position.x;
  *points = _points.GetFloats();
  *count = _points.Size();
}

void QOR2DSymbolGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  // Line types follow a tessellated curve as one path.
  static const TessFlag flag = QORGetEnv("DISABLE_FORCETESSELLATE_2DSYMBOLGP") ? TessNone : TessDone;
  // Without this, placed[0] below would be read from an empty vector.
  if (_points.Size() == 0) return;
  std::vector<QORMathPoint2Df> placed;
  placed.reserve(static_cast<size_t>(_points.Size()));
  for (const QORMathPoint2Df& point : _points)
    placed.push_back(QORMathPoint2Df(_position.x + point.x, _position.y + point.y));
  // The points are handed over as a plain run of floats, x and y in turn.
  render.ImmediateDraw2DPolyline(&placed[0].x, _points.Size(), flag);
}

void QOR2DSymbolGP::Stream(QORStreamer& streamer, int writeTag) {
  // UnStream reads no tag, so whoever calls it must have consumed this one already.
  if (writeTag) streamer.WriteUChar(QOR2DSymbolTag);
  QORDynamicGP::Stream(streamer, 0);
  streamer.WriteFloat(&_position.x, 2);
  _points.Stream(streamer);
}

void QOR2DSymbolGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  streamer.ReadFloat(&_position.x, 2);
  _points.UnStream(streamer);
}
