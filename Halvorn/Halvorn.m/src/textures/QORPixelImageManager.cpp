/*
 * Makes, finds and removes pictures by name through the resource manager, and brings changed ones
 * up to date together. InvalidateImage marks a picture and notes its name; Update later takes the
 * noted names and updates those pictures. Publish copies an image into a named picture and then
 * invalidates it. The lock on the names is taken again by the same thread on that path, so it has
 * to be recursive.
 */
#include "textures/QORPixelImageManager.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <utility>
#include <vector>

#include "System/QORHolder.h"
#include "System/QORMutex.h"
#include "System/QORString.h"
#include "textures/QORVisPixelImage.h"
#include "textures/VisResourceManager.h"
#include "textures/l_QORVisPixelImage.h"

namespace {

// Several users may publish pictures of one name.
constinit QORMutex changeMutex;

// Under the lock.
std::vector<QORString>& GetChangedImages() {
  // Not destroyed, so it can still be used while the program ends.
  static auto& names = *new std::vector<QORString>;
  return names;
}

// A name is noted once, however often its picture changes before the next Update.
void AddChangedImage(const QORString& name) {
  std::vector<QORString>& names = GetChangedImages();
  if (std::ranges::find(names, name) == names.end()) names.push_back(name);
}

}  // namespace

QORPixelImage* QORPixelImageManager::GenerateImage(const QORString& name, unsigned width, unsigned height,
                                                   QORPixelImageFormat format) {
  VisResourceManager* const manager = VisResourceManager::GetInstance();
  QORVisPixelImage* const image =
      manager ? manager->GeneratePixelImage(name, width, height, format) : nullptr;
  if (image && image->GetLetter()) image->GetLetter()->SetName(name);
  return image;
}

QORPixelImage* QORPixelImageManager::GetImage(const QORString& name) {
  return GetVisImage(name);
}

QORVisPixelImage* QORPixelImageManager::GetVisImage(const QORString& name) {
  // The handler gives its reference back at once, so the pointer is good only while somebody else
  // holds the picture.
  return HoldVisImage(name).Get();
}

QORHandler<QORVisPixelImage> QORPixelImageManager::HoldVisImage(const QORString& name) {
  const VisResourceManager* const manager = VisResourceManager::GetInstance();
  return manager ? manager->HoldPixelImage(name) : nullptr;
}

void QORPixelImageManager::RemoveImage(const QORString& name) {
  if (VisResourceManager* const manager = VisResourceManager::GetInstance()) manager->RemovePixelImage(name);
}

// The name is noted even when no picture has it; Update skips it if that is still so.
void QORPixelImageManager::InvalidateImage(const QORString& name) {
  const std::lock_guard lock(changeMutex);
  AddChangedImage(name);
  if (const auto image = HoldVisImage(name)) image->SetUpdated(true);
}

void QORPixelImageManager::Update() {
  const std::lock_guard lock(changeMutex);
  // The list is emptied before the loop. Names added again inside it go to the new list and wait
  // for the next Update, so the loop ends and its range isn't changed under it.
  for (const QORString& name : std::exchange(GetChangedImages(), {})) {
    const auto image = HoldVisImage(name);
    if (!image) continue;
    image->Update();
    if (image->GetUpdated()) AddChangedImage(name);  // another state of it waits
  }
}

namespace {

bool HaveSameLayout(const QORPixelImage& a, const QORPixelImage& b) {
  int sizeA[2], sizeB[2];
  a.GetSize(sizeA[0], sizeA[1]);
  b.GetSize(sizeB[0], sizeB[1]);
  return sizeA[0] == sizeB[0] && sizeA[1] == sizeB[1] && a.GetFormat() == b.GetFormat();
}

// Between images of one layout.
void CopyPixels(const QORPixelImage& source, QORPixelImage& target) {
  if (&source == &target) return;
  const QORMMPIBuffer* const pixels = source.GetPixelsBufferToRead();
  void* const room = source.GetFloatingPixelsToRead() ? static_cast<void*>(target.GetFloatingPixelsToModify())
                                                      : target.GetPixelsToModify();
  if (pixels && room && source.GetbytesPerPixel() > 0)
    std::memcpy(room, pixels->GetBufferForRead(), pixels->GetSize());
  else
    target = source;
}

}  // namespace

void QORPixelImageManager::Publish(const QORString& name, const QORPixelImage& image, Existing existing) {
  const std::lock_guard lock(changeMutex);
  // Keep doesn't look for the old picture. GenerateImage then gives null if the name is taken, and
  // the picture there stays untouched.
  QORHolder<QORPixelImage> published =
      QORHold<QORPixelImage>(existing != Keep ? HoldVisImage(name).Get() : nullptr);
  // Only Replace gives up a picture of another layout, to make a new one under the name. Overwrite
  // keeps it and ends at the layout check further down.
  if (published && existing == Replace && !HaveSameLayout(*published, image)) {
    RemoveImage(name);
    published.reset();
  }
  if (!published) {
    int width, height;
    image.GetSize(width, height);
    published.reset(GenerateImage(name, width, height, image.GetFormat()));
  }
  if (!published || !HaveSameLayout(*published, image)) return;
  CopyPixels(image, *published);
  InvalidateImage(name);
}
