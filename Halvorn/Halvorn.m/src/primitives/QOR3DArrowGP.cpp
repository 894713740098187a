/*
 * Draws an arrow along a direction of the model, flat to the viewer, with an optional text.
 * ImmediateDraw derives the side of the head from the direction and the line of sight, keeps it in
 * _side, and passes the outline from QORArrowShape to the render as one polyline. Get reports the
 * side from there, so it depends on an earlier drawing. The side is not streamed.
 */
#include "primitives/QOR3DArrowGP.h"

#include <cmath>
#include <cstring>

#include "System/QORNewOrThrow.h"
#include "primitives/QORArrowShape.h"
#include "primitives/QORIGPVisitor.h"
#include "primitives/QORWorldScalePause.h"
#include "stream/QORStreamer.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QOR3DArrowGP, QORDynamicGP);

static constexpr unsigned char ArrowTag = 119;

QOR3DArrowGP::QOR3DArrowGP(const QORMathPointf& origin, const QORMathDirectionf& direction, int length,
                           int headLength, int offset)
    : _origin(origin), _direction(direction), _headLength(headLength), _offset(offset), _length(length) {}

QOR3DArrowGP::~QOR3DArrowGP() = default;

void QOR3DArrowGP::AssociateText(const char* text) {
  _text = QORUnicodeString(text);
}

void QOR3DArrowGP::Get(QORMathPointf& origin, QORMathDirectionf& direction, QORMathVectorf& side, int& length,
                       int& headLength, int& offset, char*& text) const {
  origin = _origin;
  direction = _direction;
  side = QORArrowShape::GetLast(_side);
  length = _length;
  headLength = _headLength;
  offset = _offset;
  // The caller gets a copy made by strdup and must release it with free. Without a text the
  // pointer is left unchanged, so it should be set beforehand.
  if (!_text.IsEmpty()) text = QOROrThrow(strdup(_text.ConvertToChar()));
}

void QOR3DArrowGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DArrowGP(*this);
}

void QOR3DArrowGP::ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport*) {
  // Checked before the cast below, which holds only for a 3D viewpoint.
  if (!viewpoint || !viewpoint->Is3D()) return;
  const QORMathDirectionf& sight = static_cast<const QOR3DViewpoint*>(viewpoint)->GetSightDirection();
  // Seen straight along its direction the arrow has no side: (0, 0, 1) and (0, 0, -1) give -1, and
  // their cross product is zero.
  if (std::abs(_direction * sight) == 1) return;
  const QORWorldScalePause pause(render, _origin);
  if (!pause.GetRender()) return;
  // The cross product is at right angles to both, which turns the head flat to the viewer:
  // direction (1, 0, 0) and sight (0, 0, -1) give (0, 1, 0).
  const QORMathVectorf side = QORArrowShape::Remember(_direction ^ sight, _side);
  const float head = static_cast<float>(_headLength);
  // The shaft is what the head leaves of the length: 100 with a head of 20 gives 80 and 20. The
  // offset moves the start along the direction.
  const QORArrowShape arrow(_origin + _direction * static_cast<float>(_offset), _direction, side,
                            static_cast<float>(_length) - head, head);
  pause.GetRender()->ImmediateDraw3DPolyline(&arrow.points[0].x, QORArrowShape::Count, TessNone);
  if (!_text.IsEmpty())
    pause.GetRender()->ImmediateDraw3DAnnotationText(&arrow.label.x, _text, BASELEFT, 0, 0);
}

void QOR3DArrowGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(ArrowTag);
  QORDynamicGP::Stream(streamer, 0);
  streamer.WriteFloat(&_origin.x, 3);
  streamer.WriteFloat(&_direction.x, 3);
  streamer.WriteInt(_length);
  streamer.WriteInt(_headLength);
  // Also tells UnStream whether a string follows: after 0 there is none.
  streamer.WriteInt(_text.GetLengthInByte());
  if (!_text.IsEmpty()) streamer.WriteString(_text.ConvertToChar());
  QORArrowShape::WriteOffset(streamer, _offset);
}

void QOR3DArrowGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  streamer.ReadFloat(&_origin.x, 3);
  streamer.ReadFloat(&_direction.x, 3);
  streamer.ReadInt(_length);
  streamer.ReadInt(_headLength);
  int textLength;
  streamer.ReadInt(textLength);
  // The length serves only as a yes or no here; a 0 clears any former text.
  _text = textLength ? streamer.ReadString() : QORUnicodeString();
  // The offset stands last in the record, so it can be read only after the text.
  _offset = QORArrowShape::ReadOffset(streamer);
}
