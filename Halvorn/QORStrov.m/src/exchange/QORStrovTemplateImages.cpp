/*
 * Turns the images of a package into textures and pixel images, and adds new images to a package.
 * Reading goes from an index to the image's bytes, past a budget that may refuse them, and on by
 * format: DDS and Basis files go whole to the texture factory, while PNG, JPEG and HDR are decoded
 * to pixels first. GetTexture and GetTexturePixelImage cache their results by image and keepAlpha,
 * failures included. Writing stores the encoded bytes in a binary buffer and keeps the records and
 * the JSON entries in step.
 */
#include <algorithm>
#include <climits>
#include <cstdio>

#include "Image/QORPixelImageIO.h"
#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "exchange/QORStrovTemplate.h"
#include "exchange/StrovImageCodes.h"
#include "exchange/StrovJSON.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORVizDDS.h"
#include "textures/VisTextureFactory.h"

using namespace strov;

namespace {

IVisTexturePtr TextureOfFile(QORStrovTemplate::Bytes bytes, int usage) {
  // The factory takes an int, so a larger file is refused here instead of being cut by the cast.
  // Empty bytes also arrive when the budget has refused an image.
  if (bytes.empty() || bytes.size() > INT_MAX) return {};
  return VisTextureFactory::CreateTextureFromBuffer(bytes.data(), static_cast<int>(bytes.size()), true, true,
                                                    static_cast<VKL::EUsageFormat>(usage));
}

void ReportUnreadable(const QORStrovBinaryRecord& picture) {
  CheckFailure__("A picture of a package is missing, or can't be read", __FILE__, __LINE__,
                 picture.m_Uri.c_str());
}

}  // namespace

IVisTexturePtr QORStrovTemplate::GetTexture(int index, bool keepAlpha) {
  const QORStrovImageRecord* image = ImageAt(index);
  const QORStrovBinaryRecord* binary = image ? BinaryAt(image->m_Binary) : nullptr;
  if (!binary) return {};
  // The new cache entry starts out null, so a failed image is remembered: later calls return null
  // without asking the handler or reporting it again.
  const auto [place, isNew] = m_TextureCache.try_emplace({index, keepAlpha});
  if (!isNew) return place->second;

  QORStrovTextureNotification notification{
      binary->m_Uri.c_str(), image->m_ByteOffset, image->m_ByteLength, keepAlpha, {}};
  if (m_Handler) m_Handler->OnTextureLoading(notification);
  // A texture from the handler is used as it is. Nothing is decoded then, and OnTextureLoaded
  // isn't called.
  if (notification.texture) return place->second = notification.texture;
  place->second = notification.texture = MakeTexture(index, keepAlpha);
  if (!place->second) ReportUnreadable(*binary);
  // The handler is told about a failed load too, with a null texture.
  if (m_Handler) m_Handler->OnTextureLoaded(notification);
  return place->second;
}

// Asks the budget before a decoder sees the bytes. A refusal gives empty bytes, which the callers
// treat like an unreadable image.
QORStrovTemplate::Bytes QORStrovTemplate::GetBytesToDecode(int image) const {
  const Bytes bytes = GetImageBytes(image);
  return m_ImageBudget.Take(bytes.size(), m_PackageSize) ? bytes : Bytes();
}

IVisTexturePtr QORStrovTemplate::MakeTexture(int index, bool keepAlpha) const {
  if (IsDDSImage(index)) return LoadDDSTexture(index);
  if (IsBasisImage(index)) {
    const IVisTexturePtr texture = LoadBasisTexture(index);
    // LoadBasisTexture leaves the counting to its caller, whereas DecodeImage below counts its
    // pixels itself.
    m_ImageBudget.Count(texture);
    return texture;
  }
  const auto image = QORHolder<QORPixelImage>(DecodeImage(index, keepAlpha));
  return image ? VisTextureFactory::CreateTexture(image.get(), true, true) : IVisTexturePtr();
}

IVisTexturePtr QORStrovTemplate::LoadBasisTexture(int image) const {
  return IsBasisImage(image) ? TextureOfFile(GetBytesToDecode(image), m_Images[image].m_Usage)
                             : IVisTexturePtr();
}

IVisTexturePtr QORStrovTemplate::LoadDDSTexture(int image) const {
  return IsDDSImage(image) ? TextureOfFile(GetBytesToDecode(image), VKL::eUsageNone) : IVisTexturePtr();
}

QORPixelImage* QORStrovTemplate::DecodeImage(int index, bool keepAlpha) const {
  // An index without a record counts as OtherImage. The format is checked before the bytes are
  // asked for, so an image that can't be decoded here takes nothing from the budget.
  const int format = ImageAt(index) ? m_Images[index].m_Format : OtherImage;
  const Bytes bytes = format == PNG || format == JPEG || format == HDR ? GetBytesToDecode(index) : Bytes();
  if (bytes.empty()) return nullptr;
  // Other programs label all kinds of pictures "png"; only a Targa one can't be told by its first bytes.
  QORPixelImage* image = ReadMemGenericPixelImage(bytes.data(), bytes.size());
  if (!image && format == PNG) image = ReadImageFromTemporaryFile(bytes, "tga");
  // Counted before the alpha is dropped, so the budget sees the image at its decoded size.
  m_ImageBudget.Count(image);
  if (image && !keepAlpha && image->GetFormat() == RGBA) image->ChangeFormat(RGB);
  return image;
}

// Takes the index of a texture but caches by its image, so textures with the same image share one
// set of pixels. The caller gets a reference of its own and must release it.
QORPixelImage* QORStrovTemplate::GetTexturePixelImage(int texture, bool keepAlpha) {
  if (!TextureAt(texture)) return nullptr;
  const int image = m_Textures[texture].m_Image;
  const auto [place, isNew] = m_PixelImageCache.try_emplace({image, keepAlpha});
  if (isNew) {
    const bool isTextureFile = IsDDSImage(image) || IsBasisImage(image);
    // DDS and Basis files have no pixels to decode here, so these are exported from the finished
    // texture, which GetTexture caches as well.
    place->second =
        QORHolder<QORPixelImage>(isTextureFile ? IVisTextureExporter::Export(GetTexture(image, keepAlpha))
                                               : DecodeImage(image, keepAlpha));
    const QORStrovImageRecord* const record = place->second ? nullptr : ImageAt(image);
    if (const QORStrovBinaryRecord* binary = record ? BinaryAt(record->m_Binary) : nullptr)
      ReportUnreadable(*binary);
  }
  // The cache keeps its reference; the one added here passes to the caller.
  return QORHold(place->second.get()).release();
}

QORTexturePixelImage* QORStrovTemplate::GetTextureImage(int texture, bool keepAlpha) {
  const auto pixels = QORHolder<QORPixelImage>(GetTexturePixelImage(texture, keepAlpha));
  if (!pixels) return nullptr;
  // Indexing m_Textures needs no check: GetTexturePixelImage has returned null for an unknown
  // texture.
  auto& image = m_TextureImageCache[{m_Textures[texture].m_Image, keepAlpha}];
  if (!image) image = QORHolder<QORTexturePixelImage>(QORTexturePixelImage::Create(*pixels));
  return QORHold(image.get()).release();
}

// The extension alone chooses the reader. An unknown one gives null without opening the file.
QORPixelImage* QORStrovTemplate::ReadImageFile(const std::string& path) {
  const std::string extension = ExtensionOf(path);
  if (extension == "dds") return CreateTextureFromDDSFile(path.c_str(), 1);
  for (const char* known : {"png", "jpg", "jpeg", "bmp", "tif", "tiff", "hdr"})
    if (extension == known) return QORPixelImage::CreateFromFileEx(path.c_str(), QORReadOnly);
  return nullptr;
}

std::string QORStrovTemplate::WriteTemporaryFile(Bytes bytes, const char* extension) const {
  const char* chosen = QORGetEnv("QORTemp");
  // QORTemp, if set and not empty, takes precedence over the usual temporary directory.
  const QORUnicodeString directory = chosen && *chosen ? chosen : QORGetTempDirectory();
  QORUnicodeString path;
  if (QORCreateDirectoryR(directory) < 0 ||
      QORCreateTemporaryFile(directory, (std::string("strxtmp.") + extension).c_str(), path) != 0)
    return {};
  // Listed before anything is written, so a file left behind by a failed write is still on record.
  m_TemporaryFiles.emplace_back(path.ConvertToChar());
  const QORFileHolder file(QOROpenFile(path, "wbp"));
  // fwrite may only have filled a buffer, so a full disk can show up as late as the flush. The
  // holder closes the file on return, before the caller opens it by its path.
  const bool isWhole = file && std::fwrite(bytes.data(), 1, bytes.size(), file.get()) == bytes.size() &&
                       std::fflush(file.get()) == 0;
  return isWhole ? m_TemporaryFiles.back() : std::string();
}

QORPixelImage* QORStrovTemplate::ReadImageFromTemporaryFile(Bytes bytes, const char* extension) const {
  const std::string path = WriteTemporaryFile(bytes, extension);
  if (path.empty()) return nullptr;
  QORPixelImage* image = QORPixelImage::CreateFromFileEx(path.c_str());
  QORDeleteFile(path.c_str());
  // WriteTemporaryFile has just appended this path, so the last one in the list is the one
  // deleted.
  m_TemporaryFiles.pop_back();
  return image;
}

int QORStrovTemplate::AddPictureOnce(const PictureKey& key, const IVisTexturePtr& texture,
                                     const std::function<int()>& addImage) {
  // Different textures can have equal keys, so the key only narrows the search and the texture
  // itself decides.
  for (auto [same, end] = m_ImageOfPicture.equal_range(key); same != end; ++same)
    if (same->second.first == texture) return same->second.second;
  const int image = addImage();
  // A failure isn't remembered, so the next call for the same texture tries again.
  if (image >= 0) m_ImageOfPicture.emplace(key, std::pair(texture, image));
  return image;
}

int QORStrovTemplate::AddImageFromTexture(const IVisTexturePtr& pTex, bool keepAlpha, VisJSONValue& images,
                                          const QORStrovImageNotification& notification, ImageFormat format) {
  if (!QORCheckTrue(pTex)) return -1;
  const bool isBasis = pTex->GetTextureFileType() != IVisTexture::eNoFile;
  QORStrovImageRecord image;
  image.m_Uid = notification.uid;
  image.m_Format = isBasis ? Basis : notification.handled && notification.isJPEG ? JPEG : PNG;
  image.m_Usage = pTex->GetTextureUsage();
  // The handler has taken over this picture, so its entry gets a uid and a format but no bytes.
  if (notification.handled) return AddImageEntry(image, {}, images);

  return AddPictureOnce({image.m_Uid, uint64_t(pTex->GetFormat()), keepAlpha}, pTex, [&] {
    const std::vector<char> bytes = EncodeTexture(pTex, keepAlpha, format);
    // Replaces the format chosen above, since the bytes are now in the one asked of the encoder.
    image.m_Format = format;
    return bytes.empty() ? -1 : AddImageEntry(image, bytes, images);
  });
}

int QORStrovTemplate::AddImageEntry(QORStrovImageRecord image, Bytes bytes, VisJSONValue& images) {
  // m_ByteLength holds 32 bits, so a larger image is refused before a buffer is made for it.
  if (!QORCheckTrue(bytes.size() <= INT32_MAX)) return -1;
  const int count = GetImageCount();
  image.m_Name = "img_" + std::to_string(count);
  if (!bytes.empty()) {
    QORStrovBufferRecord buffer{.m_Size = std::ssize(bytes), .m_Kind = ImageData};
    std::ranges::copy(bytes, AddBinaryBuffer(buffer));
    image.m_Binary = buffer.m_Binary;
    image.m_ByteOffset = 0;
    image.m_ByteLength = static_cast<int32_t>(bytes.size());
  }
  // An index below the old count means that no record was added, so no entry may follow either.
  // With 5 images, a result of 5 is new and its entry lands at position 5, while 2 is returned as
  // it is.
  if (const int index = AddImage(image); index < count) return index;

  VisJSONValue& entry = Append(images);
  entry["name"] = image.m_Name;
  if (const char* format = WordOf(imageFormatWords, image.m_Format)) entry["format"] = format;
  if (image.m_Format == Basis) entry["usage"] = WordOf(usageWords, image.m_Usage, "");
  WriteIndex(entry, "binary", image.m_Binary);
  WriteIndex(entry, "byteLength", image.m_ByteLength);
  WriteIndex(entry, "byteOffset", image.m_ByteOffset);
  entry["uid"] = image.m_Uid;
  return count;
}
