/*
 * Stores a rectangle as two opposite corners with a fill flag and hands itself to a render or a
 * visitor, which fetch the values through Get. Stream and UnStream must keep to the same order,
 * flag before corners.
 */
#include "twod/QOR2DRectangleGP.h"

#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DRectangleGP, QORGraphicPrimitive);

// The corners stay as given, without sorting, so x1 may be greater than x2.
QOR2DRectangleGP::QOR2DRectangleGP(int fill, float x1, float y1, float x2, float y2)
    : _fill(fill), _corners{x1, y1, x2, y2} {}
QOR2DRectangleGP::~QOR2DRectangleGP() = default;

void QOR2DRectangleGP::Get(int* fill, float* x1, float* y1, float* x2, float* y2) const {
  *fill = _fill;
  *x1 = _corners[0];
  *y1 = _corners[1];
  *x2 = _corners[2];
  *y2 = _corners[3];
}

void QOR2DRectangleGP::Draw(QORRender& render) {
  render.Draw2DRectangle(*this);
}
void QOR2DRectangleGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit2DRectangleGP(*this);
}

void QOR2DRectangleGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DRectangleTag);
  QORGraphicPrimitive::Stream(streamer, 0);
  streamer.WriteInt(_fill);
  // Goes out as x1, y1, x2, y2, the order of the array.
  streamer.WriteFloat(_corners, 4);
}

void QOR2DRectangleGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  streamer.ReadInt(_fill);
  streamer.ReadFloat(_corners, 4);
}
