/*
 * Writes and reads the picture of an owner in one of two layouts that the file's version selects:
 * inside the owner's record, or through the resources of the file. A flag in front says whether a
 * picture follows. Both ways of reading pass through the list of the process, so that owners
 * naming the same picture share one object.
 */
#include "materials/QORTextureImageStream.h"

#include <mutex>

#include "System/QORMutex.h"
#include "System/QORNewOrThrow.h"
#include "drawing/QORGraphicsDriver.h"
#include "format/QORResourceQMVContainer.h"

namespace QORTextureImageStream {
namespace {

using Image = QORHandler<QORTexturePixelImage>;

void WriteImageInPlace(QORStreamer& streamer, QORTexturePixelImage& image) {
  const bool isShared = QORStreamer::IsShared(image);
  streamer.WriteChar(isShared);
  // On false the record ends with the index; the reader then finds that index valid and takes the
  // picture that it already has.
  if (isShared && !streamer.WriteSharedIndex(&image)) return;
  image.Stream(streamer, 0, QORStreamRaw);
}

// The process keeps one picture of each name. Its list is searched from end to end: files don't make it long.
Image GetListed(const Image& image) {
  constexpr int MaxListed = 2000;
  if (!image || image->GetPathName().IsEmpty()) return image;
  // Held over both the search and the addition, or two threads could list one name twice.
  const std::lock_guard lock(s_MutexForCreateKVFX0Effect);
  if (const Image listed = QORTexturePixelImage::HoldImageFromList(image->GetPathName())) return listed;
  if (QORTexturePixelImage::GetListLength() < MaxListed) QORTexturePixelImage::AddList(image.Get());
  return image;
}

Image ReadImageInPlace(QORStreamer& streamer) {
  const bool isShared = streamer.ReadBoolean();
  int index = -1;
  if (isShared) streamer.ReadInt(index);
  if (isShared && streamer.IsValidIndex(index))
    return streamer.GetMultiRefObject<QORTexturePixelImage>(index);
  Image image = QORNewOrThrow<QORTexturePixelImage>(1, 1, L);
  // The handler has its own reference by now; this gives back the one from creation.
  image->Release();
  if (FAILED(image->UnStream(streamer))) streamer.SetCorrupted();
  if (streamer.IsCorrupted()) return nullptr;
  // Comes before the index is registered, so that later uses of the index give the listed picture,
  // too.
  image = GetListed(image);
  if (isShared) streamer.AddMultiRefObject(image.Get(), index);
  return image;
}

}  // namespace

bool HasResources(const QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  // The versions with resources have a gap: 1102110 has them, 2100000 to 2100189 don't, 2100190
  // has them again.
  return version >= 2100190 || (version >= 1102110 && version < 2100000);
}

void Write(QORStreamer& streamer, QORTexturePixelImage* image) {
  const bool isInPlace = !HasResources(streamer);
  // Records in place take plain textures alone; another kind gets the flag for none and is read as
  // null.
  const bool isWritten = image && (!isInPlace || image->GetTextureType() == QORPlainTexture);
  streamer.WriteChar(isWritten);
  if (!isWritten) return;
  if (isInPlace) return WriteImageInPlace(streamer, *image);
  if (QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer())
    resources->AddResource(streamer, image);
}

Image Read(QORStreamer& streamer) {
  if (!streamer.ReadBoolean()) return nullptr;
  return HasResources(streamer) ? ReadResource(streamer) : ReadImageInPlace(streamer);
}

Image ReadResource(QORStreamer& streamer) {
  QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer();
  QORTexturePixelImage* read = nullptr;
  if (resources) resources->GetResource(streamer, read);
  if (!read) return nullptr;
  const Image image = GetListed(read);
  if (image.Get() != read) resources->ReplaceResource(read, image.Get());
  // Gives back the reference from GetResource. It has to wait until the container has been told of
  // the replacement, which needs the old address.
  read->Release();
  return image;
}

}  // namespace QORTextureImageStream
