/*
 * Draws an image at a 2D position through the render, and writes it to and reads it from a stream.
 * The primitive holds one reference on its image: the constructors that receive an image add it,
 * UnStream makes a new image, and the destructor gives the reference back. Without an image
 * nothing is drawn, and the stream carries a 0 in its place.
 */
#include "twod/QOR2DImagePixelGP.h"

#include <utility>

#include "Image/QORPixelImage.h"
#include "System/QORNewOrThrow.h"
#include "base/QORVizMetaClass.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "twod/QOR2DGPTags.h"

QORImplementClass(QOR2DImagePixelGP, QORDynamicGP);

QOR2DImagePixelGP::QOR2DImagePixelGP(const QORMathPoint2Df& position, QORPixelImage* image, int alphaMode,
                                     int offsetX, int offsetY)
    : _position(position), _image(image), _alphaMode(alphaMode), _offsetX(offsetX), _offsetY(offsetY) {
  if (_image) _image->AddRef();
}

// The copy shares the image. It needs a reference of its own, since the destructors of both
// primitives release one.
QOR2DImagePixelGP::QOR2DImagePixelGP(const QOR2DImagePixelGP& source)
    : QORDynamicGP(source),
      _position(source._position),
      _image(source._image),
      _alphaMode(source._alphaMode),
      _offsetX(source._offsetX),
      _offsetY(source._offsetY) {
  if (_image) _image->AddRef();
}

QOR2DImagePixelGP::~QOR2DImagePixelGP() {
  if (_image) _image->Release();
}

void QOR2DImagePixelGP::Get(const float** position, QORPixelImage** image, int* alphaMode, int* offsetX,
                            int* offsetY) const {
  *position = &_position.x;
  *image = _image;
  *alphaMode = _alphaMode;
  *offsetX = _offsetX;
  *offsetY = _offsetY;
}

const QORVizMetaClass& QOR2DImagePixelGP::MetaClass() const {
  return QORVizMeta2DPrimitive;
}

void QOR2DImagePixelGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  if (_image) render.ImmediateDraw2DImagePixel(&_position.x, _image, _alphaMode, _offsetX, _offsetY);
}

// UnStream reads the fields in this same order, so a change here needs its match there. It doesn't
// read the tag.
void QOR2DImagePixelGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(QOR2DImagePixelTag);
  QORDynamicGP::Stream(streamer, 0);
  streamer.WriteFloat(&_position.x, 2);
  for (const int value : {_alphaMode, _offsetX, _offsetY}) streamer.WriteInt(value);
  streamer.WriteUChar(_image != nullptr);
  if (_image && FAILED(_image->Stream(streamer, 0, QORStreamRaw))) streamer.SetCorrupted();
}

void QOR2DImagePixelGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  streamer.ReadFloat(&_position.x, 2);
  for (int* const value : {&_alphaMode, &_offsetX, &_offsetY}) streamer.ReadInt(*value);
  unsigned char hasImage;
  streamer.ReadUChar(hasImage);
  if (!hasImage) return;
  // The member is null before the release, so if making the new image throws, the destructor
  // doesn't release the old one again.
  if (_image) std::exchange(_image, nullptr)->Release();
  _image = QORNewOrThrow<QORPixelImage>();
  _image->UnStream(streamer);
}
