/*
 * Holds a strip of points with a colour for each and one alpha for the whole, and hands itself to
 * the render. Colours are stored as plain floats, so their number can differ from what the points
 * need, and Draw checks this.
 */
#include "twod/QOR2DQuadStripGP.h"

#include <cstdint>

#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DQuadStripGP, QORGraphicPrimitive);

// The colours are sized by _points, which must therefore stay declared ahead of _colors. Above
// 715827882 points the product would overflow an int; no colours are kept then, and Draw skips the
// strip.
QOR2DQuadStripGP::QOR2DQuadStripGP(const float* points, int count, const float* colors, unsigned char alpha)
    : _points(points, count),
      _colors(colors, _points.Size() <= INT32_MAX / ColorSize ? _points.Size() * ColorSize : 0),
      _alpha(alpha) {}
QOR2DQuadStripGP::~QOR2DQuadStripGP() = default;

void QOR2DQuadStripGP::Get(const float** points, int* count, const float** colors,
                           unsigned char* alpha) const {
  *points = _points.GetFloats();
  *count = _points.Size();
  *colors = _colors.Get();
  *alpha = _alpha;
}

// With 4 points and 11 floats, 11 / 3 is 3 and nothing is drawn; 12 floats are enough.
void QOR2DQuadStripGP::Draw(QORRender& render) {
  // Every point needs its colour.
  if (_points.Size() != 0 && _colors.Size() / ColorSize >= _points.Size()) render.Draw2DQuadStrip(*this);
}
void QOR2DQuadStripGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit2DQuadStripGP(*this);
}

void QOR2DQuadStripGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DQuadStripTag);
  QORGraphicPrimitive::Stream(streamer, 0);
  _points.Stream(streamer);
  _colors.Stream(streamer);
  streamer.WriteUChar(_alpha);
}

void QOR2DQuadStripGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  _points.UnStream(streamer);
  _colors.UnStream(streamer);
  streamer.ReadUChar(_alpha);
}
