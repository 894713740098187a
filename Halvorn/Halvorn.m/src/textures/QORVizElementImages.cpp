/*
 * Implements the copying and streaming of the single images that cube maps and volumes are built
 * from. A face puts a header with its orientation before the pixel record of the base class, and
 * reading follows the same order. Duplicates are copy-constructed first and converted in place
 * afterwards. The two classes that hold levels supply only what the group template asks of them:
 * an empty twin to fill and, for a face, the orientation.
 */
#include "textures/QORVizElementImages.h"

#include "stream/QORStreamer.h"

QORImplementClass(QORVizFacePixelImage, QORPixelImage);
QORImplementClass(QORVizMipMapPixelImage, QORPixelImage);
QORImplementClass(QORVizSlicePixelImage, QORPixelImage);
QORImplementClass(QORVizFaceWithMipMap, QORVizFacePixelImage);
QORImplementClass(QORVizSliceWithMipMap, QORVizSlicePixelImage);

namespace {

// The result of ChangeFormat is dropped, so a caller who depends on the new format must check the
// format of what it gets.
template <class Image>
Image* Converted(Image* copy, QORPixelImageFormat format) {
  if (copy) copy->ChangeFormat(format);
  return copy;
}

}  // namespace

QORVizFacePixelImage::QORVizFacePixelImage(int width, int height, QORViz_CubeMap orientation,
                                           QORPixelImageFormat format)
    : QORPixelImage(width, height, format), m_orientation(orientation) {}

QORVizFacePixelImage::QORVizFacePixelImage(int width, int height, QORViz_CubeMap orientation,
                                           QORPixelImageFormat format, unsigned char* pixels,
                                           QORDeallocatePixels mode)
    : QORPixelImage(width, height, format, pixels, mode), m_orientation(orientation) {}

QORVizFacePixelImage::QORVizFacePixelImage(const QORPixelImage& image) : QORPixelImage(image) {}

QORPixelImage* QORVizFacePixelImage::Duplicate() const {
  return new QORVizFacePixelImage(*this);
}
QORPixelImage* QORVizFacePixelImage::Duplicate(QORPixelImageFormat format) const {
  return Converted(new QORVizFacePixelImage(*this), format);
}

HRESULT QORVizFacePixelImage::Stream(QORStreamer& streamer, int option, QORStreamFormat format) {
  // Version of the layout. Both readers below accept only 0, so a changed layout needs a new
  // number.
  streamer.WriteInt(0);
  streamer.WriteInt(format);
  streamer.WriteInt(m_orientation);
  return QORPixelImage::Stream(streamer, option, format);
}

HRESULT QORVizFacePixelImage::Stream(QORStreamer& streamer, int option) {
  return Stream(streamer, option, QORStreamDefault);
}

HRESULT QORVizFacePixelImage::UnStream(QORStreamer& streamer) {
  int version, streamFormat, orientation;
  streamer.ReadInt(version);
  // An unknown version ends the reading before the orientation is touched.
  if (version != 0) return E_FAIL;
  streamer.ReadInt(streamFormat);
  streamer.ReadInt(orientation);
  m_orientation = static_cast<QORViz_CubeMap>(orientation);
  return QORPixelImage::UnStream(streamer);
}

// Moves the stream past two integers, so UnStream cannot simply follow on the same position.
void QORVizFacePixelImage::GetStreamFormat(QORStreamer& streamer, QORStreamFormat& format) {
  int version, streamFormat;
  streamer.ReadInt(version);
  streamer.ReadInt(streamFormat);
  if (version == 0) format = static_cast<QORStreamFormat>(streamFormat);
}

QORPixelImage* QORVizMipMapPixelImage::Duplicate() const {
  return new QORVizMipMapPixelImage(*this);
}
QORPixelImage* QORVizMipMapPixelImage::Duplicate(QORPixelImageFormat format) const {
  auto* const copy = new QORVizMipMapPixelImage(*this);
  // Unlike faces and slices, a level that cannot be converted gives null, and a group that is
  // being copied leaves it out.
  if (!copy || copy->ChangeFormat(format) == 0) return copy;
  copy->Release();
  return nullptr;
}

QORPixelImage* QORVizSlicePixelImage::Duplicate() const {
  return new QORVizSlicePixelImage(*this);
}
QORPixelImage* QORVizSlicePixelImage::Duplicate(QORPixelImageFormat format) const {
  return Converted(new QORVizSlicePixelImage(*this), format);
}

QORVizFaceWithMipMap* QORVizFaceWithMipMap::CreateEmpty(QORPixelImageFormat format) const {
  int width, height;
  GetSize(width, height);
  return new QORVizFaceWithMipMap(width, height, GetOrientation(), format);
}
// Stands between stream format and image count in the group's record; ReadPlace must take exactly
// what is written here.
void QORVizFaceWithMipMap::WritePlace(QORStreamer& streamer) const {
  streamer.WriteInt(GetOrientation());
}
void QORVizFaceWithMipMap::ReadPlace(QORStreamer& streamer) {
  int orientation;
  streamer.ReadInt(orientation);
  SetOrientation(static_cast<QORViz_CubeMap>(orientation));
}

QORVizSliceWithMipMap* QORVizSliceWithMipMap::CreateEmpty(QORPixelImageFormat format) const {
  return CreateLike<QORVizSliceWithMipMap>(format);
}
