/*
 * Draws one line of text at a point of the model and streams it. Draw wraps the base's drawing in
 * the element type for edges when the text is depth tested. ImmediateDraw takes its render from a
 * QORWorldScalePause and sets depth test and font around a single text call. Stream and UnStream
 * must keep to the same order of values.
 */
#include "primitives/QOR3DAnnotationTextGP.h"

#include <string>

#include "drawing/QORDrawRender.h"
#include "graph/QORVizElementType.h"
#include "primitives/QORAnnotationFontScope.h"
#include "primitives/QORIGPVisitor.h"
#include "primitives/QORWorldScalePause.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"
#include "twod/ConvertRTL.h"

QORImplementClass(QOR3DAnnotationTextGP, QORDynamicGP);

static constexpr unsigned char AnnotationTextTag = 89;

QOR3DAnnotationTextGP::QOR3DAnnotationTextGP(const QORMathPointf& position, const QORUnicodeString& text,
                                             QORAnchorPoint anchor, float height, int option,
                                             unsigned char depthTest)
    : _position(position),
      _height(height),
      _option(option),
      _anchor(anchor),
      _text(text),
      _depthTest(depthTest) {}

QOR3DAnnotationTextGP::~QOR3DAnnotationTextGP() = default;

void QOR3DAnnotationTextGP::Get(const float** position, const char** text, QORAnchorPoint* anchor,
                                float* height, int* option) const {
  *position = &_position.x;
  if (!_text.IsEmpty()) *text = _text.ConvertToChar();
  *anchor = _anchor;
  *height = _height;
  *option = _option;
}

void QOR3DAnnotationTextGP::SetAnnotationTextFont(int font, int height) {
  _font = font;
  _fontHeight = height;
}

void QOR3DAnnotationTextGP::GetAnnotationTextFont(int& font, int& height) const {
  font = _font;
  height = _fontHeight;
}

void QOR3DAnnotationTextGP::Draw(QORRender& render) {
  // The 1 here and the 0 after the base's drawing form a pair, so that the edge type doesn't carry
  // over to what is drawn next.
  if (_depthTest) render.InheritElementType(QORVizEdges, 1);
  QORDynamicGP::Draw(render);
  if (_depthTest) render.InheritElementType(QORVizEdges, 0);
}

void QOR3DAnnotationTextGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DAnnotationTextGP(*this);
}

void QOR3DAnnotationTextGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  if (_text.IsEmpty()) return;
  const QORWorldScalePause pause(render, _position);
  QORRender* const target = pause.GetRender();
  // Without a render from the pause nothing is drawn, and no state has been changed yet.
  if (!target) return;
  // The cast holds only for drawing renders; others get the text without the depth test being set.
  QORDrawRender* const drawing = target->IsADrawingRender() ? static_cast<QORDrawRender*>(target) : nullptr;
  if (drawing) drawing->SetZTestAnnotation(_depthTest != 0);
  {
    // The block ends the font's scope right after the text call, so the font holds for this text
    // alone.
    const QORAnnotationFontScope font(_font, _fontHeight);
    // Only the render gets the converted text; Stream writes _text without this conversion.
    target->ImmediateDraw3DAnnotationText(&_position.x, ConvertRTL(_text), _anchor, _height, _option);
  }
  // Switched off again even if it was off before, so later texts start without it.
  if (drawing) drawing->SetZTestAnnotation(false);
}

void QOR3DAnnotationTextGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(AnnotationTextTag);
  // The 0 keeps the base from writing a second tag.
  QORDynamicGP::Stream(streamer, 0);
  streamer.WriteFloat(&_position.x, 3);
  streamer.WriteFloat(_height);
  streamer.WriteInt(_option);
  streamer.WriteInt(_anchor);
  // The length goes ahead of the bytes, because UnStream sizes its buffer by it.
  streamer.WriteInt(_text.GetLengthInByte());
  streamer.WriteUChar(reinterpret_cast<const unsigned char*>(_text.ConvertToChar()), _text.GetLengthInByte());
  if (_font || _fontHeight || _depthTest)
    streamer.ReportLoss("Files hold texts without their style, size and depth test");
}

void QOR3DAnnotationTextGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  streamer.ReadFloat(&_position.x, 3);
  streamer.ReadFloat(_height);
  streamer.ReadInt(_option);
  int anchor, length;
  streamer.ReadInt(anchor);
  streamer.ReadInt(length);
  // Read as an int and checked before the cast, so a value outside the enum's range becomes
  // BOTTOMLEFT.
  _anchor = anchor >= BOTTOMLEFT && anchor <= TOPRIGHT ? static_cast<QORAnchorPoint>(anchor) : BOTTOMLEFT;
  // Emptied first, so that an early return leaves no text from before.
  _text = QORUnicodeString();
  // A negative length would turn into a huge size_t below, and CheckCount is asked before any
  // memory is taken.
  if (length <= 0 || !streamer.CheckCount(length, 1)) return;
  std::string text(static_cast<size_t>(length), '\0');
  streamer.ReadChar(text.data(), length);
  _text = QORUnicodeString(std::string_view(text));
}
