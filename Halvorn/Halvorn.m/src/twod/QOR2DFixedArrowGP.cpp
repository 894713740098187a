/*
 * Draws an arrow and its label in sheet coordinates, with lengths that are converted from
 * millimetres anew at each drawing, so zooming doesn't change their size on the screen. Stream and
 * UnStream handle the same fields in the same order and must change together.
 */
#include "twod/QOR2DFixedArrowGP.h"

#include <cstdlib>
#include <cstring>

#include "primitives/QORArrowShape.h"
#include "stream/QORStreamer.h"
#include "support/QORSupport.h"
#include "twod/QOR2DGPTags.h"
#include "twod/QOR2DPixelSize.h"

QORImplementClass(QOR2DFixedArrowGP, QORDynamicGP);

QOR2DFixedArrowGP::QOR2DFixedArrowGP(const QORMathPoint2Df& anchor, const QORMathDirection2Df& direction,
                                     int length, int headLength, int offset)
    : _anchor(anchor), _direction(direction), _length(length), _headLength(headLength), _offset(offset) {}
QOR2DFixedArrowGP::~QOR2DFixedArrowGP() = default;

void QOR2DFixedArrowGP::Get(QORMathPoint2Df& anchor, QORMathDirection2Df& direction, int& length,
                            int& headLength, int& offset, char*& text) const {
  anchor = _anchor;
  direction = _direction;
  length = _length;
  headLength = _headLength;
  offset = _offset;
  // The copy comes from strdup, so it has to go back through free and not delete.
  text = _text.IsEmpty() ? nullptr : strdup(_text.ConvertToChar());
}

void QOR2DFixedArrowGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  const QORSupport* const support = render.GetSupport();
  const QORMathPointf anchor(_anchor.x, _anchor.y, 0);
  // One millimetre of the screen in units of the sheet. A pixel size of 0.5, 4 support units per
  // millimetre and a ratio of 1 give 2, so a length of 20 becomes 40.
  const float scale = QORGet2DPixelSize(render, _anchor) * render.GetMMInSupportUnit() *
                      (support ? support->GetLargeScreenRatio() : 1);
  const float head = static_cast<float>(_headLength) * scale;
  // The side is the direction turned left by a quarter.
  const QORMathVectorf direction(_direction.x, _direction.y, 0), side(-_direction.y, _direction.x, 0);
  // The shaft gets what the head leaves: with length 20, head 5 and scale 2 that is 40 - 10 = 30.
  const QORArrowShape arrow(anchor + direction * (static_cast<float>(_offset) * scale), direction, side,
                            static_cast<float>(_length) * scale - head, head);
  QORMathPoint2Df points[QORArrowShape::Count];
  for (int i = 0; i < QORArrowShape::Count; ++i)
    points[i] = QORMathPoint2Df(arrow.points[i].x, arrow.points[i].y);
  // The points are read as consecutive floats, which needs them to be two floats each without
  // gaps.
  render.ImmediateDraw2DPolyline(&points[0].x, QORArrowShape::Count, TessNone);
  if (!_text.IsEmpty())
    render.ImmediateDraw2DAnnotationText(&arrow.label.x, _text, BASELEFT, 0, 0, nullptr, nullptr);
}

void QOR2DFixedArrowGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DFixedArrowTag);
  QORDynamicGP::Stream(streamer, 0);
  streamer.WriteFloat(&_anchor.x, 2);
  streamer.WriteFloat(&_direction.x, 2);
  for (const int value : {_length, _headLength, _offset}) streamer.WriteInt(value);
  streamer.WriteString(_text.ConvertToChar());
}

void QOR2DFixedArrowGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  streamer.ReadFloat(&_anchor.x, 2);
  streamer.ReadFloat(&_direction.x, 2);
  for (int* const value : {&_length, &_headLength, &_offset}) streamer.ReadInt(*value);
  char* text = nullptr;
  streamer.ReadString(text);
  _text = QORUnicodeString(text);
  // The buffer is freed only after _text has been made from it.
  std::free(text);
}
