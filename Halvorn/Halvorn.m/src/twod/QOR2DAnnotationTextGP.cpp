/*
 * Two primitives that keep a text with its position and draw it at once through the same call of
 * the render. The text is stored as given and goes through ConvertRTL at each drawing, so Get and
 * Stream still deliver the original. Stream and UnStream must keep the same order of fields, since
 * nothing in the data names them.
 */
#include "twod/QOR2DAnnotationTextGP.h"

#include <cstdlib>

#include "primitives/QORAnnotationFontScope.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/ConvertRTL.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DAnnotationTextGP, QORDynamicGP);
QORImplementClass(QOR2DTextGP, QORDynamicGP);

namespace {

// The streamer allocates the string with malloc and leaves it to the caller, so it is freed here
// once the text has been built from it. The pointer starts as null, which free accepts.
QORUnicodeString ReadText(QORStreamer& streamer) {
  char* read = nullptr;
  streamer.ReadString(read);
  QORUnicodeString text(read);
  std::free(read);
  return text;
}

}  // namespace

QOR2DAnnotationTextGP::QOR2DAnnotationTextGP(const QORMathPoint2Df& position, const QORUnicodeString& text,
                                             QORAnchorPoint anchor, float height, int option)
    : _position(position), _height(height), _option(option), _anchor(anchor), _text(text) {}
QOR2DAnnotationTextGP::~QOR2DAnnotationTextGP() = default;

// The position points into the primitive, at x with y right after it, so it is valid only as long
// as the primitive lives.
void QOR2DAnnotationTextGP::Get(const float** position, const char** text, QORAnchorPoint* anchor,
                                float* height, int* option) const {
  *position = &_position.x;
  *text = _text.ConvertToChar();
  *anchor = _anchor;
  *height = _height;
  *option = _option;
}

void QOR2DAnnotationTextGP::GetAnnotationTextFont(int& font, int& height) const {
  font = _font;
  height = _fontHeight;
}

void QOR2DAnnotationTextGP::SetAnnotationTextFont(int font, int height) {
  _font = font;
  _fontHeight = height;
}

void QOR2DAnnotationTextGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit2DAnnotationTextGP(*this);
}

void QOR2DAnnotationTextGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  if (_text.IsEmpty()) return;
  // The font holds for as long as this object lives, so it needs a name: a temporary would end
  // before the text is drawn.
  const QORAnnotationFontScope font(_font, _fontHeight);
  render.ImmediateDraw2DAnnotationText(&_position.x, ConvertRTL(_text), _anchor, _height, _option, nullptr,
                                       nullptr);
}

// The tag comes first and is written only on demand. The base class gets 0, or a second tag would
// follow. UnStream reads no tag: its caller must have consumed it.
void QOR2DAnnotationTextGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DAnnotationTextTag);
  QORDynamicGP::Stream(streamer, 0);
  streamer.WriteFloat(&_position.x, 2);
  streamer.WriteString(_text.ConvertToChar());
  streamer.WriteInt(_anchor);
  streamer.WriteFloat(_height);
  for (const int value : {_option, _font, _fontHeight}) streamer.WriteInt(value);
}

void QOR2DAnnotationTextGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  streamer.ReadFloat(&_position.x, 2);
  _text = ReadText(streamer);
  int anchor;
  streamer.ReadInt(anchor);
  // The number comes from outside, so one below BOTTOMLEFT or above TOPRIGHT becomes BOTTOMLEFT
  // instead of an enum value that no drawing code knows.
  _anchor = anchor >= BOTTOMLEFT && anchor <= TOPRIGHT ? static_cast<QORAnchorPoint>(anchor) : BOTTOMLEFT;
  streamer.ReadFloat(_height);
  for (int* const value : {&_option, &_font, &_fontHeight}) streamer.ReadInt(*value);
}

QOR2DTextGP::QOR2DTextGP(const QORMathPoint2Df& position, const QORUnicodeString& text)
    : _position(position), _text(text) {}
QOR2DTextGP::~QOR2DTextGP() = default;

void QOR2DTextGP::Get(const float** position, const char** text) const {
  *position = &_position.x;
  *text = _text.ConvertToChar();
}

void QOR2DTextGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  // Height 0 asks for the default size, and BASELEFT puts the start of the text at the position.
  // No font is set here, unlike in the annotation text.
  if (!_text.IsEmpty())
    render.ImmediateDraw2DAnnotationText(&_position.x, ConvertRTL(_text), BASELEFT, 0, 0, nullptr, nullptr);
}

void QOR2DTextGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DTextTag);
  QORDynamicGP::Stream(streamer, 0);
  streamer.WriteFloat(&_position.x, 2);
  streamer.WriteString(_text.ConvertToChar());
}

// Reads in the order of Stream, without the tag.
void QOR2DTextGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  streamer.ReadFloat(&_position.x, 2);
  _text = ReadText(streamer);
}
