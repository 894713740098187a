/*
 * Draws an arrow of constant screen size by turning its millimetres into model lengths at the
 * anchor, anew for each drawing. ImmediateDraw also remembers the perpendicular it used, which the
 * Get methods hand out later, so their answer depends on what was drawn before. Stream and
 * UnStream must handle the same fields in the same order, with the label in one of two forms
 * depending on the version of the stream.
 */
#include "primitives/QOR3DFixedArrowGP.h"

#include <cmath>
#include <cstring>
#include <string>

#include "drawing/QORDrawRender.h"
#include "primitives/QORArrowShape.h"
#include "primitives/QORIGPVisitor.h"
#include "primitives/QORWorldScalePause.h"
#include "stream/QORStreamer.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QOR3DFixedArrowGP, QORDynamicGP);

namespace {

constexpr unsigned char FixedArrowTag = 85;
constexpr int UnicodeVersion = 210042210;

// Arrows may be drawn in any order while this lives.
class AnyOrder {
 public:
  // The cast holds only for drawing renders; for others the pointer stays null and the object does
  // nothing.
  explicit AnyOrder(QORRender& render)
      : _render(render.IsADrawingRender() ? static_cast<QORDrawRender*>(&render) : nullptr) {
    if (!_render) return;
    // Saved before the change, so that the destructor restores all hints as they were.
    _hints = _render->GetDrawHints();
    _render->SetOrderIndependentDraw(true);
  }
  // A copy would put the hints back a second time, at the end of its own life.
  AnyOrder(const AnyOrder&) = delete;
  AnyOrder& operator=(const AnyOrder&) = delete;
  ~AnyOrder() {
    if (_render) _render->SetDrawHints(_hints);
  }

 private:
  QORDrawRender* const _render;
  unsigned _hints = 0;
};

}  // namespace

QOR3DFixedArrowGP::QOR3DFixedArrowGP(const QORMathPointf& anchor, const QORMathDirectionf& direction,
                                     const QORMathDirectionf&, int length)
    : QOR3DFixedArrowGP(anchor, direction, length, length / 5, 0) {}

QOR3DFixedArrowGP::QOR3DFixedArrowGP(const QORMathPointf& anchor, const QORMathDirectionf& direction,
                                     int length, int headLength, int offset)
    : _anchor(anchor), _direction(direction), _length(length), _headLength(headLength), _offset(offset) {}

QOR3DFixedArrowGP::~QOR3DFixedArrowGP() = default;

void QOR3DFixedArrowGP::ModifyDirection(QORMathDirectionf direction) {
  _direction = direction;
}

void QOR3DFixedArrowGP::Get(QORMathPointf& anchor, QORMathDirectionf& direction,
                            QORMathVectorf& perpendicular) const {
  anchor = _anchor;
  direction = _direction;
  // Goes through QORArrowShape, as the field is filled by drawing and not by a constructor.
  perpendicular = QORArrowShape::GetLast(_perpendicular);
}

void QOR3DFixedArrowGP::Get(QORMathPointf& anchor, QORMathDirectionf& direction,
                            QORMathVectorf& perpendicular, int& length, int& headLength, int& offset,
                            QORUnicodeString& text) const {
  Get(anchor, direction, perpendicular);
  length = _length;
  headLength = _headLength;
  offset = _offset;
  if (!_text.IsEmpty()) text = _text;
}

void QOR3DFixedArrowGP::Get(QORMathPointf& anchor, QORMathDirectionf& direction,
                            QORMathVectorf& perpendicular, int& length, int& headLength, int& offset,
                            char*& text) const {
  // Starts empty and is left so when the arrow has no label, which is how the null below comes
  // about.
  QORUnicodeString label;
  Get(anchor, direction, perpendicular, length, headLength, offset, label);
  text = label.IsEmpty() ? nullptr : strdup(label.ConvertToChar());
}

void QOR3DFixedArrowGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DFixedArrowGP(*this);
}

void QOR3DFixedArrowGP::ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport*) {
  if (!viewpoint || !viewpoint->Is3D()) return;
  const QORMathDirectionf& sight = static_cast<const QOR3DViewpoint*>(viewpoint)->GetSightDirection();
  // Seen exactly from its tip or tail, the arrow has no perpendicular, as the cross product below
  // would be zero.
  if (std::abs(_direction * sight) == 1) return;
  // Must live until the last draw call. It may have no render to offer, and then nothing is drawn.
  const QORWorldScalePause pause(render, _anchor);
  QORRender* const target = pause.GetRender();
  if (!target) return;
  // Declared after the pause and so destroyed before it: the hints are restored while the render
  // is still the one they came from.
  const AnyOrder anyOrder(*target);

  const QORSupport* const support = target->GetSupport();
  // Model units per millimetre at the anchor, enlarged for large screens. With a scale of 0.5, a
  // length of 50, a head of 10 and an offset of 4 give a start 2 from the anchor, a shaft of 20
  // and a head of 5.
  const float scale = target->GetMMFromModelRatio(_anchor) * (support ? support->GetLargeScreenRatio() : 1);
  const float head = static_cast<float>(_headLength) * scale;
  // Remembered for Get.
  const QORMathVectorf perpendicular = QORArrowShape::Remember(_direction ^ sight, _perpendicular);
  const QORArrowShape arrow(_anchor + _direction * (static_cast<float>(_offset) * scale), _direction,
                            perpendicular, static_cast<float>(_length) * scale - head, head);
  target->ImmediateDraw3DPolyline(&arrow.points[0].x, QORArrowShape::Count, TessNone);
  if (!_text.IsEmpty()) target->ImmediateDraw3DAnnotationText(&arrow.label.x, _text, BASELEFT, 0, 0);
}

void QOR3DFixedArrowGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(FixedArrowTag);
  QORDynamicGP::Stream(streamer, 0);
  streamer.WriteFloat(&_anchor.x, 3);
  streamer.WriteFloat(&_direction.x, 3);
  streamer.WriteInt(_length);
  streamer.WriteInt(_headLength);
  if (streamer.GetCurrentVersion() >= UnicodeVersion) {
    // The count is in characters here and in bytes in the older form below.
    streamer.WriteLong(_text.GetLengthInChar());
    streamer.WriteShort(reinterpret_cast<const short*>(_text.ConvertToUCChar()), _text.GetLengthInChar());
  } else {
    streamer.WriteInt(_text.GetLengthInByte());
    // Nothing follows a count of 0, and UnStream reads a string only after a positive one.
    if (!_text.IsEmpty()) streamer.WriteString(_text.ConvertToChar());
  }
  QORArrowShape::WriteOffset(streamer, _offset);
}

void QOR3DFixedArrowGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  streamer.ReadFloat(&_anchor.x, 3);
  streamer.ReadFloat(&_direction.x, 3);
  streamer.ReadInt(_length);
  streamer.ReadInt(_headLength);
  // A stream without a label sets no text, so an earlier one has to go first.
  _text = QORUnicodeString();
  int count;
  if (streamer.GetCurrentVersion() >= UnicodeVersion) {
    streamer.ReadLong(count);
    // The count comes from the stream and is checked before the string is made that large.
    if (count > 0 && streamer.CheckCount(count, sizeof(char16_t))) {
      std::u16string units(static_cast<size_t>(count), u'\0');
      streamer.ReadShort(reinterpret_cast<short*>(units.data()), count);
      _text.BuildFromUCChar(units.data(), count);
    }
  } else {
    streamer.ReadInt(count);
    if (count > 0) _text = streamer.ReadString();
  }
  _offset = QORArrowShape::ReadOffset(streamer);
}
