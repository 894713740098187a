/*
 * Keeps textures and pixel images in two vectors, each under its own mutex and with one reference
 * of the manager's per entry. A texture request becomes a description, for which FindOrCreate
 * looks for a fitting idle entry before it makes a new one; Clean counts down the life of idle
 * textures and drops those that have none left. Pixel images have no such life: they stay under a
 * unique name until they are removed by name or swept while idle. The first GetInstance makes the
 * manager, and the last DecInstance deletes it.
 */
#include "textures/VisResourceManager.h"

#include <algorithm>
#include <mutex>

#include "System/QORReferenceCount.h"
#include "textures/QORVisPixelImage.h"

using Lock = std::lock_guard<QORMutex>;

constinit std::atomic<VisResourceManager*> VisResourceManager::_instance{nullptr};
constinit uint32_t VisResourceManager::_nbInstance = 0;

namespace {

// Initialised at compile time, so static initialisers elsewhere can already use the manager.
constinit QORMutex instanceMutex;

constexpr int CleanUpsSurvived = 3;

// The factor is 1 / 1048576, so 4194304 bytes give 4.
float ToMiB(uint64_t bytes) {
  return static_cast<float>(bytes) * 9.536743e-7f;
}

unsigned GetBytesPerTexel(QORTextureFormat format) {
  if (format >= 0 && format <= 3) return 1;
  return format == QORTextureFormatRGBA || format == QORTextureFormatFloat ? 4 : 0;
}

}  // namespace

VisResourceManager* VisResourceManager::GetInstance() {
  // Once the manager exists, this atomic read spares the lock; the second test below keeps two
  // threads from each making one.
  if (VisResourceManager* const manager = _instance) return manager;
  const Lock lock(instanceMutex);
  if (!_instance) _instance = new VisResourceManager;
  return _instance;
}

void VisResourceManager::IncInstance() {
  const Lock lock(instanceMutex);
  ++_nbInstance;
}

void VisResourceManager::DecInstance() {
  const Lock lock(instanceMutex);
  // A surplus call leaves the count at 0. The pointer is cleared before the destructor runs, so a
  // later GetInstance makes a new manager.
  if (_nbInstance > 0 && --_nbInstance == 0) delete _instance.exchange(nullptr);
}

VisResourceManager::~VisResourceManager() {
  for (const VisTextureToken& token : m_textures) token.texture->Release();
  for (const VisPixelImageToken& token : m_images) token.image->Release();
}

QORVisuTexture* VisResourceManager::GenerateTexture(const QORString& name, const void* key,
                                                    const QORVisuTextureParameters* parameters,
                                                    unsigned width, unsigned height, QORTextureFormat format,
                                                    unsigned isRectangle, unsigned storeInRam,
                                                    unsigned multiSampling, unsigned floatMode,
                                                    unsigned isPowerOfTwo) {
  // Settled before the description is built, so that the search for a reusable texture and the
  // creation of a new one go by the same mode.
  if (floatMode == 0 && format == QORTextureFormatFloat) floatMode = 3;
  return FindOrCreate(
      name, key,
      {parameters ? *parameters : QORVisuTextureParameters(), static_cast<int>(width),
       static_cast<int>(height), format, isRectangle && multiSampling == 0, false, multiSampling,
       static_cast<unsigned char>(storeInRam), static_cast<int>(floatMode), isPowerOfTwo == 1});
}

QORVisuTexture* VisResourceManager::GenerateCubeMap(const QORString& name, const void* key,
                                                    const QORVisuTextureParameters* parameters,
                                                    unsigned width, unsigned height, QORTextureFormat format,
                                                    unsigned storeInRam, unsigned multiSampling,
                                                    unsigned floatMode) {
  if (floatMode == 0 && format == QORTextureFormatFloat) floatMode = 2;
  return FindOrCreate(name, key,
                      {parameters ? *parameters : QORVisuTextureParameters(), static_cast<int>(width),
                       static_cast<int>(height), format, false, true, multiSampling,
                       static_cast<unsigned char>(storeInRam), static_cast<int>(floatMode), true});
}

QORVisuTexture* VisResourceManager::FindOrCreate(const QORString& name, const void* key,
                                                 const VisTextureTokenDesc& description) {
  const Lock lock(m_textureMutex);
  // Held once means by the manager alone. When debugging, life must also be 2, which is the state
  // after exactly one clean-up found the texture idle.
  auto token = std::ranges::find_if(m_textures, [&](const VisTextureToken& candidate) {
    return QORIsHeldOnce(candidate.texture) && IsSameResource(*candidate.texture, description) &&
           (!m_isDebugging || candidate.life == CleanUpsSurvived - 1);
  });
  if (token == m_textures.end()) {
    QORVisuTexture* const texture = CreateTextureResource(description);
    if (!texture) return nullptr;
    // The creation's reference becomes the manager's, and the AddRef below is the caller's.
    // Insertion may move the vector's elements, hence the new iterator.
    token = m_textures.insert(token, {texture, 0, {}, nullptr});
  }
  token->name = name;
  token->key = key;
  token->life = CleanUpsSurvived;
  token->texture->AddRef();
  return token->texture;
}

QORVisuTexture* VisResourceManager::GiveTexture(const QORString& name) const {
  const Lock lock(m_textureMutex);
  // Several textures may bear one name, since FindOrCreate doesn't look for duplicates; the first
  // in the vector is taken.
  const auto token = std::ranges::find(m_textures, name, &VisTextureToken::name);
  return token != m_textures.end() ? token->texture : nullptr;
}

void VisResourceManager::GiveTexture(const QORString& name, const void* key,
                                     list<QORVisuTexture>& textures) const {
  const Lock lock(m_textureMutex);
  // Full life means that no clean-up has found the texture idle since it was handed out, so one
  // just let go still counts as in use.
  for (const VisTextureToken& token : m_textures)
    if (token.name == name && (!key || (token.key == key && token.life == CleanUpsSurvived)))
      textures.AppendItem(token.texture);
}

void VisResourceManager::Clean() {
  const Lock lock(m_textureMutex);
  std::erase_if(m_textures, [](VisTextureToken& token) {
    // Life only runs down while the texture is idle, as the first test skips the decrement. From 3
    // it survives three clean-ups, at 2, 1 and 0, and goes at the fourth.
    if (!QORIsHeldOnce(token.texture) || token.life-- > 0) return false;
    token.texture->Release();
    return true;
  });
}

unsigned VisResourceManager::GetTexturesNumber() const {
  const Lock lock(m_textureMutex);
  return static_cast<unsigned>(m_textures.size());
}

QORVisPixelImage* VisResourceManager::GeneratePixelImage(const QORString& name, unsigned width,
                                                         unsigned height, QORPixelImageFormat format) {
  const Lock lock(m_imageMutex);
  // GivePixelImage locks the same mutex again, so QORMutex must be recursive. Holding it from here
  // to the insertion keeps two threads from taking one name.
  if (GivePixelImage(name)) return nullptr;
  auto* const image = new QORVisPixelImage(static_cast<int>(width), static_cast<int>(height), format);
  if (!image->IsValid()) {
    image->Release();
    return nullptr;
  }
  m_images.push_back({image, name});
  // The first reference stays with the list; this one is the caller's.
  image->AddRef();
  return image;
}

QORVisPixelImage* VisResourceManager::GivePixelImage(const QORString& name) const {
  const Lock lock(m_imageMutex);
  const auto token = std::ranges::find(m_images, name, &VisPixelImageToken::name);
  return token != m_images.end() ? token->image : nullptr;
}

QORHandler<QORVisPixelImage> VisResourceManager::HoldPixelImage(const QORString& name) const {
  const Lock lock(m_imageMutex);
  // The handler is built before the lock is let go, so the image can't be removed in between.
  return GivePixelImage(name);
}

void VisResourceManager::UpdateImage(const QORString& name) {
  const Lock lock(m_imageMutex);
  if (QORVisPixelImage* const image = GivePixelImage(name)) image->SetUpdated(true);
}

template <class IsOld>
void VisResourceManager::RemoveImages(IsOld isOld) {
  const Lock lock(m_imageMutex);
  // Gives up the manager's reference together with the entry; an image that others hold lives on
  // without a name here.
  std::erase_if(m_images, [&](const VisPixelImageToken& token) {
    if (!isOld(token)) return false;
    token.image->Release();
    return true;
  });
}

void VisResourceManager::RemovePixelImage(const QORString& name) {
  RemoveImages([&](const VisPixelImageToken& token) { return token.name == name; });
}

void VisResourceManager::CleanPixelImageManager() {
  RemoveImages([](const VisPixelImageToken& token) { return QORIsHeldOnce(token.image); });
}

float VisResourceManager::ComputeUsedMemoryForTexture() const {
  const Lock lock(m_textureMutex);
  uint64_t bytes = 0;
  for (const VisTextureToken& token : m_textures) {
    int width, height;
    token.texture->GetDimension(width, height);
    const unsigned samples = token.texture->IsMultiSampleMode() ? token.texture->GetMultiSampling() : 1;
    // The cast comes first to keep the product in 64 bits: 32768 by 32768 texels of 4 bytes would
    // wrap to 0 in 32. With 4 samples of 4 bytes, 1024 by 1024 texels make 16 MiB.
    bytes += uint64_t(width) * height * samples * GetBytesPerTexel(token.texture->GetFormat());
  }
  return ToMiB(bytes);
}

float VisResourceManager::ComputeUsedMemoryForPixelImage() const {
  const Lock lock(m_imageMutex);
  uint64_t bytes = 0;
  for (const VisPixelImageToken& token : m_images) {
    int width, height;
    token.image->GetSize(width, height);
    bytes += QORPixelImage::GetByteCount(width, height, token.image->GetFormat());
  }
  return ToMiB(bytes);
}

float VisResourceManager::ComputeGlobalUsedMemory() const {
  // Each sum takes its own lock in turn, so the total is no snapshot of a single moment.
  return ComputeUsedMemoryForTexture() + ComputeUsedMemoryForPixelImage();
}
