/*
 * Adds pictures to the document's "images" array, from pixels in memory, from files or from
 * textures, and answers the index of the entry, or -1. A notification travels along each path but
 * that of SetTextureImage: the handler may take the picture over or name an outside URI in it, and
 * WriteImageData then leaves the bytes out of the document. Pixels are looked up by a key of their
 * content, while textures go to m_StrovTemplate unless they have an outside URI.
 */
#include <bit>
#include <climits>

#include "Engine/VKLHash.h"
#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "System/QORString.h"
#include "exchange/SerializerCtx.h"
#include "exchange/StrovImageCodes.h"
#include "textures/IVisTexture.h"

using namespace strov;

namespace {

uint32_t HashOf(std::string_view bytes) {
  // The hash takes its length as an int, so bytes past INT_MAX don't count. Empty input gives 0.
  const size_t size = std::min<size_t>(bytes.size(), INT_MAX);
  uint32_t hash = 0;
  if (size > 0) VKL::MurmurHash3_x86_32(bytes.data(), static_cast<int>(size), 0, &hash);
  return hash;
}

// An image may be gone once it is written: a hash stands for its pixels.
QORStrovTemplate::PictureKey GetKey(const QORPixelImage& image, std::string_view pixels, ImageFormat format) {
  int width, height;
  image.GetSize(width, height);
  // The hash alone isn't enough, as the same bytes can be 2 by 8 or 4 by 4 pixels. A width of 640
  // fills the upper half of its number and a height of 480 the lower.
  return {VKL::SecretHash(pixels), uint64_t(width) << 32 | uint64_t(height),
          uint64_t(image.GetFormat()) << 32 | uint64_t(format),
          uint64_t{std::bit_cast<uint32_t>(image.GetXPixelSize())} << 32 |
              std::bit_cast<uint32_t>(image.GetYPixelSize())};
}

}  // namespace

bool SerializerCtx::Notify(QORStrovImageNotification& notification) const {
  if (_handler) _handler->OnTextureExport(notification);
  return notification.handled;
}

int SerializerCtx::WriteImageData(QORStrovTemplate::Bytes bytes, int format,
                                  const QORStrovImageNotification& notification) {
  QORStrovImageRecord image;
  image.m_Format = format;
  image.m_Uid = notification.uid;
  const bool isOutside = !notification.externalUri.IsNull();
  // An outside binary has a length of -1 when the bytes aren't known here.
  if (isOutside && !notification.handled)
    image.m_Binary = m_StrovTemplate.AddExternalBinary(notification.externalUri.ConvertToChar(),
                                                       bytes.empty() ? -1 : std::ssize(bytes));
  return m_StrovTemplate.AddImageEntry(
      image, isOutside || notification.handled ? QORStrovTemplate::Bytes() : bytes, m_RootJson["images"]);
}

int SerializerCtx::WritePixelImage(const QORPixelImage* iImage, ImageFormat wanted) {
  if (!QORCheckPointer(iImage) || iImage->GetFormat() == BILEVEL || !iImage->IsValid()) return -1;
  const ImageFormat format = ChooseFormat(*iImage, wanted);
  QORStrovImageNotification notification;
  notification.pixelImage = iImage;
  // This first call comes before any pixels are read. The second one below has the uid, which
  // needs them.
  if (Notify(notification)) return WriteImageData({}, format, notification);

  std::vector<char> bytes;
  std::string_view content;
  if (format == DDS) {
    bytes = EncodeImage(*iImage, format);
    content = {bytes.data(), bytes.size()};
  } else if (const QORMMPIBuffer* pixels = iImage->GetPixelsBufferToRead()) {
    content = {reinterpret_cast<const char*>(pixels->GetBufferForRead()), pixels->GetSize()};
  }
  notification.uid = HashOf(content);
  if (Notify(notification)) return WriteImageData({}, format, notification);
  // Encoding other than DDS waits until here, so it is spared when the handler takes the image
  // over.
  const auto write = [&] {
    if (format != DDS) bytes = EncodeImage(*iImage, format);
    return bytes.empty() ? -1 : WriteImageData(bytes, format, notification);
  };
  const bool isOutside = !notification.externalUri.IsNull();
  // An image with an outside URI bypasses the lookup, because its entry depends on that URI and
  // not just on its pixels.
  return isOutside ? write() : m_StrovTemplate.AddPictureOnce(GetKey(*iImage, content, format), {}, write);
}

int SerializerCtx::WriteImageFile(const QORString& path) {
  std::vector<char> bytes;
  if (QORReadFile(path.CastToCharPtr(), bytes) != 0 || bytes.empty()) return -1;
  // A file with a known extension goes in byte for byte. Others are decoded and written as PNG, or
  // what ChooseFormat takes instead.
  if (const int format = CodeOf(imageFormatWords, ExtensionOf(path.CastToCharPtr()), -1); format >= 0)
    return WriteImageData(bytes, format, {});
  const QORHolder<QORPixelImage> pxImg(QORPixelImage::CreateFromFile(path, QORReadOnly));
  return QORCheckTrue(pxImg) ? WritePixelImage(pxImg.get()) : -1;
}

int SerializerCtx::WriteTextureImage(const IVisTexturePtr& texture, bool keepAlpha, const std::string& name) {
  QORStrovImageNotification notification;
  notification.texture = texture;
  notification.name = name.c_str();
  if (texture && !Notify(notification)) {
    texture->ComputeHash(notification.uid);
    Notify(notification);
    // With a URI the texture needn't be encoded, so the entry gets no bytes.
    if (!notification.externalUri.IsNull())
      return WriteImageData({}, notification.isJPEG ? JPEG : PNG, notification);
  }
  return m_StrovTemplate.AddImageFromTexture(texture, keepAlpha, m_RootJson["images"], notification);
}

void SerializerCtx::SetTextureImage(const IVisTexturePtr& iTex, VisJSONValue& object) {
  if (!QORCheckTrue(iTex.Get())) return;
  QORStrovImageNotification notification;
  iTex->ComputeHash(notification.uid);
  // A photograph would grow many times as PNG.
  const std::string extension = ExtensionOf(iTex->GetFileName());
  const ImageFormat format = extension == "jpg" || extension == "jpeg" ? JPEG : PNG;
  const int ret = m_StrovTemplate.AddImageFromTexture(iTex, true, m_RootJson["images"], notification, format);
  if (QORCheckTrue(ret >= 0)) object["image"] = ret;
}
