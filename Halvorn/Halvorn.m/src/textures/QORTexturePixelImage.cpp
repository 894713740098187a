/*
 * Manages images used as textures: it loads them from files, shares them by path name and keeps
 * track of changes to their pixels and transparency. HoldImage looks in the shared list, reads the
 * file if need be and enlists the result. Each image is also noted among the living ones from its
 * constructor to its destructor, shared or not. One lock guards these lists, and it must be
 * recursive, because methods that hold it call others that take it.
 */
#include "textures/QORTexturePixelImage.h"

#include <cstring>
#include <map>
#include <utility>

#include "System/QORCallbackManager.h"
#include "System/QORFatalError.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "System/QORMutex.h"
#include "System/QORUnicodeString.h"
#include "System/list.h"
#include "base/QORVisBaseEnv.h"
#include "drawing/QORGraphicsDriver.h"
#include "graph/QORGraphRevision.h"
#include "materials/QORMaterialNotification.h"
#include "stream/QORStreamer.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizDDS.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORVizVolumeTexture.h"

QORImplementClass(QORTexturePixelImage, QORPixelImage);

namespace {

// Size and time of change.
using FileState = std::pair<uint64_t, int64_t>;

// The shared list and the map by name hold the same images and change together in Enlist and
// Unlist. The number in the key lets several images have one name and puts the one enlisted first
// in front.
struct Images {
  QORMutex mutex;
  list<QORTexturePixelImage> shared;
  // The same by path name and number, which follow the order of the list.
  std::map<std::pair<QORString, uint64_t>, QORTexturePixelImage*> named;
  // Only grows. The first image gets 1, as 0 marks one that is not in the list.
  uint64_t lastNumber = 0;
  // Holds no references; the destructor takes the image out.
  list<QORTexturePixelImage> living;
  // Files that hold no image, or are missing. Each frame asks for them again.
  std::map<QORString, FileState> unreadable;
};

// Never destroyed: images may outlive the end of the program's main function.
Images& GetImages() {
  static Images& images = *new Images;
  return images;
}

bool IsDDS(const QORString& format) {
  return format == "DDS" || format == "dds";
}

// What follows the last dot, or the one before when that is a number.
QORUnicodeString GetExtension(const QORUnicodeString& name) {
  // "wood.dds.1" has its last dot at 8 and the one before at 4, which gives "dds". "wood.7" has no
  // earlier dot and keeps "7"; "wood.PNG" gives "png".
  const int last = name.SearchSubString(".", -1, QORUnicodeString::SearchBackward);
  if (last < 0) return {};
  QORUnicodeString extension = name.GetSubString(last + 1);
  int number;
  if (last > 0 && extension.ConvertToNum(&number, "%d")) {
    const int previous = name.SearchSubString(".", last - 1, QORUnicodeString::SearchBackward);
    if (previous >= 0) extension = name.GetSubString(previous + 1, last - previous - 1);
  }
  extension.ToLower();
  return extension;
}

// A DDS file is read as a texture, of which only the first picture is kept; the texture itself
// goes at the end. Null when the file can't be read.
QORHolder<QORPixelImage> ReadImage(const QORString& name) {
  const QORUnicodeString path = name.ConvertToUnicode();
  if (GetExtension(path) != "dds") return QORHolder<QORPixelImage>(QORPixelImage::CreateFromFileEx(path));
  const QORHolder<QORTexturePixelImage> texture(CreateTextureFromDDSFile(path, 1));
  return QORHolder<QORPixelImage>(ExtractPixelImageFromTexture(texture.get()));
}

}  // namespace

QORTexturePixelImage::QORTexturePixelImage(int width, int height, QORPixelImageFormat format)
    : QORPixelImage(width, height, format) {
  Register();
}

// Without pixels the image counts as possibly transparent, as nothing can be tested yet. Pixels of
// BILEVEL are not passed on to the base.
QORTexturePixelImage::QORTexturePixelImage(int width, int height, QORPixelImageFormat format,
                                           const unsigned char* pixels)
    : QORPixelImage(width, height, format, format == BILEVEL ? nullptr : const_cast<unsigned char*>(pixels),
                    QORPixelsKeep),
      m_mayBeTransparent(!pixels || HasTransparentPixels()) {
  Register();
}

QORTexturePixelImage::QORTexturePixelImage(const QORPixelImage& image) : QORPixelImage(image) {
  // The base's method is named outright, so that no notification goes out for an image still being
  // made.
  if (GetFormat() == BILEVEL) QORPixelImage::ChangeFormat(L);
  m_mayBeTransparent = HasTransparentPixels();
  Register();
}

// Takes over the path name but does not enter the shared list.
QORTexturePixelImage::QORTexturePixelImage(const QORTexturePixelImage& other)
    : QORPixelImage(other), m_pathName(other.m_pathName), m_mayBeTransparent(other.m_mayBeTransparent) {
  if (GetFormat() == BILEVEL) QORPixelImage::ChangeFormat(L);
  Register();
}

QORTexturePixelImage::~QORTexturePixelImage() {
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) QORAssertFatal(m_cRef == 0);
  Images& images = GetImages();
  {
    // Taken off both lists under the lock, so that no other thread finds an image that is going
    // away. The driver is told only after the lock is free.
    const std::lock_guard lock(images.mutex);
    images.living.RemoveUnique(this);
    if (m_listNumber) Unlist();
  }
  if (m_isKnownToDriver) RemoveTextureImage(this);
}

void QORTexturePixelImage::Register() {
  Images& images = GetImages();
  const std::lock_guard lock(images.mutex);
  images.living.AppendItem(this);
}

QORTexturePixelImage* QORTexturePixelImage::Create(const QORPixelImage& image) {
  return new QORTexturePixelImage(image);
}

// The pointer comes without a reference; the one the list has keeps the image alive until it is
// removed.
QORTexturePixelImage* QORTexturePixelImage::GetImage(const QORString& name, QORReadOnlyState state) {
  return HoldImage(name, state).Get();
}

QORTexturePixelImage* QORTexturePixelImage::GetImageFromList(const QORString& name) {
  return HoldImageFromList(name).Get();
}

// Null for an empty name or a file that can't be read. The lock is not held while the file is
// read, so others aren't kept waiting; two threads may therefore read the same file, and the later
// one drops its image for the one in the list.
QORHandler<QORTexturePixelImage> QORTexturePixelImage::HoldImage(const QORString& name,
                                                                 QORReadOnlyState state) {
  if (name.IsEmpty()) return nullptr;
  if (const auto known = HoldImageFromList(name)) return known;
  Images& images = GetImages();
  QORUnicodeString path = name.ConvertToUnicode();
  QORExpandString(path);
  QORFileInfo info;
  QORGetFileInfo(path, info);  // zeros when it is missing
  // Taken before the file is read. If the file changes meanwhile, the state noted for a failure is
  // the old one, and the next call tries again.
  const FileState fileState(info.size, info.modificationTime);
  {
    const std::lock_guard lock(images.mutex);
    const auto failure = images.unreadable.find(name);
    // A file that failed is left alone until its size or time changes. This covers missing files
    // too, whose zeros stay the same until they appear.
    if (failure != images.unreadable.end() && failure->second == fileState) return nullptr;
  }
  const QORHolder<QORPixelImage> source = ReadImage(name);
  QORHolder<QORTexturePixelImage> image(source ? Create(*source) : nullptr);

  // Held from here to the end, so that nobody can enlist the same name between the search and
  // Enlist.
  const std::lock_guard lock(images.mutex);
  if (!image || !image->IsValid()) {
    images.unreadable.insert_or_assign(name, fileState);
    return nullptr;
  }
  // Done before the image is enlisted, so no other thread gets to see it unlocked.
  if (state == QORReadOnly) image->LockAsReadOnly();
  image->SetPathName(name);
  // Somebody may have been quicker.
  if (const auto known = HoldImageFromList(name)) return known;
  image->Enlist();
  // The reference from Create passes to the list, and the handler takes one of its own while the
  // lock still holds.
  return image.release();
}

QORHandler<QORTexturePixelImage> QORTexturePixelImage::HoldImageFromList(const QORString& name) {
  if (name.IsEmpty()) return nullptr;
  Images& images = GetImages();
  const std::lock_guard lock(images.mutex);
  // Numbers start at 1, so this finds the first entry of the name: of ("a", 3) and ("a", 7) it is
  // the one with 3. The handler is made under the lock, before anyone can remove the image.
  const auto first = images.named.lower_bound({name, 0});
  return first != images.named.end() && first->first.first == name ? first->second : nullptr;
}

// Counts from 0 and gives null past the end, which EmptyList needs to stop.
QORTexturePixelImage* QORTexturePixelImage::GetImageFromList(int index) {
  Images& images = GetImages();
  const std::lock_guard lock(images.mutex);
  return images.shared[index];
}

// The caller holds the lock, and the image is not listed yet. It takes no reference; that is left
// to the caller.
void QORTexturePixelImage::Enlist() {
  Images& images = GetImages();
  const auto entry = images.named.emplace(std::pair(m_pathName, images.lastNumber + 1), this).first;
  try {
    images.shared.AppendItem(this);
  } catch (const std::bad_alloc&) {
    // If the list can't grow, the entry by name goes as well, so the two stay alike. The number is
    // counted up only after both succeeded.
    images.named.erase(entry);
    throw;
  }
  m_listNumber = ++images.lastNumber;
}

void QORTexturePixelImage::Unlist() {
  Images& images = GetImages();
  images.shared.RemoveUnique(this);
  // The key needs the number, so that is cleared last.
  images.named.erase({m_pathName, m_listNumber});
  m_listNumber = 0;
}

void QORTexturePixelImage::SetPathName(const QORString& name) {
  Images& images = GetImages();
  const std::lock_guard lock(images.mutex);
  // The entry must come out under the old name, before the member changes. An image that isn't
  // listed has number 0 and finds none. The number is kept: ("a", 3) renamed to "b" comes before
  // ("b", 5), as it does in the list.
  auto entry = images.named.extract({m_pathName, m_listNumber});
  m_pathName = name;
  if (!entry) return;
  entry.key().first = name;
  images.named.insert(std::move(entry));
}

// Gives 1 when the image is listed already, and otherwise adds it with a reference for the list.
// Null is ignored.
int QORTexturePixelImage::AddList(QORTexturePixelImage* image) {
  if (!image) return 0;
  Images& images = GetImages();
  const std::lock_guard lock(images.mutex);
  if (image->m_listNumber) return 1;
  image->Enlist();
  image->AddRef();
  return 0;
}

int QORTexturePixelImage::RemoveList(QORTexturePixelImage* image) {
  if (!image) return 0;
  {
    Images& images = GetImages();
    const std::lock_guard lock(images.mutex);
    if (!image->m_listNumber) return 1;
    image->Unlist();
  }
  // After the lock is free, since this may be the last reference and the destructor then calls the
  // driver.
  image->Release();
  return 0;
}

// Asks for the first image each time, because each removal shifts the others.
void QORTexturePixelImage::EmptyList() {
  while (QORTexturePixelImage* const first = GetImageFromList(0)) RemoveList(first);
}

list<QORTexturePixelImage>& QORTexturePixelImage::GetListImage() {
  return GetImages().shared;
}

int QORTexturePixelImage::GetListLength() {
  Images& images = GetImages();
  const std::lock_guard lock(images.mutex);
  return images.shared.Size();
}

void QORTexturePixelImage::SetImagePixelsModification() {
  QORPixelImage::SetImagePixelsModification();
  m_storageID = 0;
  if (GetExistingCallbackManager()) QORGraphRevision::Materials.Change();  // a material may show it
}

// Goes through the living images, not just the shared ones, so textures without a name are reached
// as well.
void QORTexturePixelImage::SetAllImagePixelsModification() {
  Images& images = GetImages();
  const std::lock_guard lock(images.mutex);
  for (QORTexturePixelImage* image : images.living) image->m_storageID = 0;
}

// Both are needed: a format with an alpha channel of its own, and pixels that may use it.
// Compressed formats give 0.
int QORTexturePixelImage::IsTransparent() const {
  const QORPixelImageFormat format = GetFormat();
  return m_mayBeTransparent && (format == LA || format == RGBA);
}

bool QORTexturePixelImage::HasTransparentPixels() const {
  // Bytes per texel, with alpha as the last of them; 0 for formats that are not tested.
  const int step = GetFormat() == LA ? 2 : GetFormat() == RGBA ? 4 : 0;
  if (step == 0 || !QORPixelImage::GetPixelsToRead()) return false;
  int width, height;
  QORPixelImage::GetSize(width, height);
  const unsigned char* alpha = QORPixelImage::GetPixelsToRead() + step - 1;
  for (int y = 0; y < height; ++y) {
    unsigned char common = 255;
    // The bits of a row's alpha values are joined by AND, which leaves 255 only if each of them is
    // 255; a single 254 makes it 254. The test comes once per row, so the search ends at the first
    // row with transparency.
    for (int x = 0; x < width; ++x, alpha += step) common &= *alpha;
    if (common != 255) return true;
  }
  return false;
}

// Goes from cheap to costly. Images with the same path name count as equal without a look at their
// pixels; otherwise size, format and every byte must agree.
bool QORTexturePixelImage::IsEqual(const QORTexturePixelImage& other) const {
  if (this == &other) return true;
  if (!GetPathName().IsEmpty() && GetPathName() == other.GetPathName()) return true;
  int width, height, otherWidth, otherHeight;
  GetSize(width, height);
  other.GetSize(otherWidth, otherHeight);
  if (width != otherWidth || height != otherHeight || GetFormat() != other.GetFormat()) return false;
  const QORMMPIBuffer *const pixels = GetPixelsBufferToRead(), *const others = other.GetPixelsBufferToRead();
  return pixels && others && pixels->GetSize() == others->GetSize() &&
         std::memcmp(pixels->GetBufferForRead(), others->GetBufferForRead(), pixels->GetSize()) == 0;
}

void QORTexturePixelImage::SendMaterialNotification(QORMaterialNotificationType type) {
  QORCallbackManager* const manager = GetExistingCallbackManager();
  if (!manager) return;
  QORMaterialNotification notification(type);
  manager->DispatchCallbacks(nullptr, &notification, this);
}

// Notifies only when the answer of IsTransparent differs from the one before, which the caller
// must fetch before it changes the format or the pixels.
void QORTexturePixelImage::SetTransparency(bool mayBeTransparent, int before) {
  m_mayBeTransparent = mayBeTransparent;
  if (IsTransparent() != before) SendMaterialNotification(QORMaterialChanged);
}

int QORTexturePixelImage::ChangeFormat(QORPixelImageFormat format) {
  const int wasTransparent = IsTransparent();
  if (QORPixelImage::ChangeFormat(format) != 0) return 1;
  SetImagePixelsModification();
  // The new pixels are not searched, so alpha is assumed to matter: a change from RGB to RGBA
  // turns the answer from 0 to 1 and sends a notification.
  SetTransparency(true, wasTransparent);
  return 0;
}

int QORTexturePixelImage::Modify(int width, int height, QORPixelImageFormat format, unsigned char* pixels,
                                 QORDeallocatePixels mode) {
  // The comparisons rely on the order of the formats in their enumeration.
  const bool hasBytes = (format >= L && format <= RGBA) || format == B8G8R8 || format == B8G8R8A8 ||
                        (format >= RGB_S3TC_DXT1 && format <= RGBA_S3TC_DXT5);
  // Refused before anything is touched, so the image stays as it was.
  if (mode == QORPixelsKeep || !hasBytes || GetByteCount(width, height, format) == 0) return 1;
  const int wasTransparent = IsTransparent();
  if (QORPixelImage::Modify(width, height, format, pixels, QORPixelsKeep) != 0) return 1;
  SetImagePixelsModification();
  SetTransparency(!pixels || HasTransparentPixels(), wasTransparent);
  return 0;
}

// DDS takes textures of any type, other formats only plain ones. Gives 0 on success and 1 on
// failure.
int QORTexturePixelImage::WriteToFile(const QORString& format, const QORString& path) {
  if (IsDDS(format)) return SUCCEEDED(SaveTextureIntoDDSFile(path.ConvertToUnicode(), this)) ? 0 : 1;
  return GetTextureType() == QORPlainTexture ? QORPixelImage::WriteToFile(format, path) : 1;
}

HRESULT QORTexturePixelImage::Stream(QORStreamer& streamer, int option, QORStreamFormat format) {
  const HRESULT result = QORPixelImage::Stream(streamer, option, format);
  // The name follows the base's data; UnStream must read in the same order.
  streamer.WriteString(GetPathName().CastToCharPtr());
  return result;
}

HRESULT QORTexturePixelImage::Stream(QORStreamer& streamer, int option) {
  const HRESULT result = QORPixelImage::Stream(streamer, option);
  streamer.WriteString(GetPathName().CastToCharPtr());
  return result;
}

HRESULT QORTexturePixelImage::UnStream(QORStreamer& streamer) {
  const HRESULT result = QORPixelImage::UnStream(streamer);
  char* name;
  streamer.ReadString(name);
  // Goes through the setter so that the key of a listed image follows. The string allocated by the
  // streamer can be freed afterwards.
  SetPathName(name);
  std::free(name);
  // Not part of what is written here, so it is found anew from the pixels.
  m_mayBeTransparent = HasTransparentPixels();
  return result;
}

namespace {

// Levels and slices count from 1. A group without its first member gives null, and a plain texture
// stands for itself.
const QORPixelImage* FindFirstImage(const QORTexturePixelImage* texture) {
  switch (texture->GetTextureType()) {
    case QORTextureWithMipMap:
      return static_cast<const QORVizTextureWithMipMap*>(texture)->GetMipMap(1);
    case QORVolumeTexture:
      return static_cast<const QORVizVolumeTexture*>(texture)->GetSlice(1);
    case QORCubicEnvMap:
      return static_cast<const QORVizCubicEnvMap*>(texture)->GetFace(QORVizPositiveX);
    case QORVolumeTextureWithMipMap: {
      const auto* const slice = static_cast<const QORVizVolumeTextureWithMipMap*>(texture)->GetSlice(1);
      return slice ? slice->GetMipMap(1) : nullptr;
    }
    case QORCubicEnvMapWithMipMap: {
      const auto* const face =
          static_cast<const QORVizCubicEnvMapWithMipMap*>(texture)->GetFace(QORVizPositiveX);
      return face ? face->GetMipMap(1) : nullptr;
    }
    default:
      return texture;
  }
}

}  // namespace

// Gives a new image that the caller owns, or null. Block-compressed pictures are unpacked to RGB
// or RGBA, those in the other listed formats keep theirs, and any further format gives null.
QORPixelImage* ExtractPixelImageFromTexture(const QORTexturePixelImage* texture) {
  const QORPixelImage* const image = texture ? FindFirstImage(texture) : nullptr;
  if (!image) return nullptr;
  // Groups as well as empty images have no pixels of their own.
  if (image->GetFormat() != BILEVEL && !image->GetPixelsBufferToRead()) return nullptr;
  switch (texture->GetFormat()) {
    case L:
    case LA:
    case RGB:
    case RGBA:
    case BILEVEL:
    case RGB_f:
    case RGBA_f:
    case R_f:
      return image->QORPixelImage::Duplicate();
    case RGB_S3TC_DXT1:
      return image->QORPixelImage::Duplicate(RGB);
    case RGBA_S3TC_DXT1:
    case RGBA_S3TC_DXT3:
    case RGBA_S3TC_DXT5:
      return image->QORPixelImage::Duplicate(RGBA);
    default:
      return nullptr;
  }
}
