#include "textures/QORPixelImageManager.h"

#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "System/QORMutex.h"
#include "System/QORString.h"
#include "textures/QORVisPixelImage.h"
#include "textures/VisResourceManager.h"
#include "textures/l_QORVisPixelImage.h"

namespace {

class ChangedImages {
 public:
  void Add(const QORString& name) {
    const std::lock_guard lock(m_mutex);
    if (std::find(m_names.begin(), m_names.end(), name) == m_names.end()) m_names.push_back(name);
  }
  std::vector<QORString> TakeAll() {
    const std::lock_guard lock(m_mutex);
    return std::exchange(m_names, {});
  }

 private:
  QORMutex m_mutex;
  std::vector<QORString> m_names;
};

ChangedImages& GetChangedImages() {
  static ChangedImages& images = *new ChangedImages;
  return images;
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
  VisResourceManager* const manager = VisResourceManager::GetInstance();
  return manager ? manager->GivePixelImage(name) : nullptr;
}

void QORPixelImageManager::RemoveImage(const QORString& name) {
  if (VisResourceManager* const manager = VisResourceManager::GetInstance()) manager->RemovePixelImage(name);
}

void QORPixelImageManager::InvalidateImage(const QORString& name) {
  GetChangedImages().Add(name);
  if (QORVisPixelImage* const image = GetVisImage(name)) image->SetUpdated(true);
}

void QORPixelImageManager::Update() {
  for (const QORString& name : GetChangedImages().TakeAll()) {
    QORVisPixelImage* const image = GetVisImage(name);
    if (!image) continue;
    image->Update();
    if (image->GetUpdated()) GetChangedImages().Add(name);  // another state of it waits
  }
}
