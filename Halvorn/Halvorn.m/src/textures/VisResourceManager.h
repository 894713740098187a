#pragma once

#include <atomic>
#include <vector>

#include "Image/QORPixelImage.h"
#include "System/QORHandler.h"
#include "System/QORMutex.h"
#include "System/list.h"
#include "textures/VisResourceFactory.h"

class QORVisPixelImage;

// The driver textures and changing pixel images of the process, by name. A texture that nobody else holds is
// handed out again to whoever asks for the same kind, and goes after a few clean-ups.
class QOR_EXPORT VisResourceManager {
 public:
  static VisResourceManager* GetInstance();
  // Users that announce themselves; the last to leave takes the manager along, with all that it holds.
  static void IncInstance();
  static void DecInstance();

  // With a reference for the caller; null when there is no such texture to be had. Rectangles keep sizes that
  // are no powers of two, but don't go with multisampling.
  QORVisuTexture* GenerateTexture(const QORString& name, const void* key,
                                  const QORVisuTextureParameters* parameters, unsigned width, unsigned height,
                                  QORTextureFormat format, unsigned isRectangle, unsigned storeInRam,
                                  unsigned multiSampling, unsigned floatMode, unsigned isPowerOfTwo);
  QORVisuTexture* GenerateCubeMap(const QORString& name, const void* key,
                                  const QORVisuTextureParameters* parameters, unsigned width, unsigned height,
                                  QORTextureFormat format, unsigned storeInRam, unsigned multiSampling,
                                  unsigned floatMode);
  // Without a reference; null when there is none.
  QORVisuTexture* GiveTexture(const QORString& name) const;
  // Appends all of this name; with a key, those in use under that key.
  void GiveTexture(const QORString& name, const void* key, list<QORVisuTexture>& textures) const;
  void Clean();
  unsigned GetTexturesNumber() const;

  // A new image with a reference for the caller; null when the name is taken.
  QORVisPixelImage* GeneratePixelImage(const QORString& name, unsigned width, unsigned height,
                                       QORPixelImageFormat format);
  // Without a reference.
  QORVisPixelImage* GivePixelImage(const QORString& name) const;
  QORHandler<QORVisPixelImage> HoldPixelImage(const QORString& name) const;
  QORVisPixelImage* GiveVisPixelImage(const QORString& name) const { return GivePixelImage(name); }
  // Its texture follows at the image's next update.
  void UpdateImage(const QORString& name);
  void RemovePixelImage(const QORString& name);
  // Lets go of the images that nobody else holds.
  void CleanPixelImageManager();

  // In MiB.
  float ComputeUsedMemoryForTexture() const;
  float ComputeUsedMemoryForPixelImage() const;
  float ComputeGlobalUsedMemory() const;

  // While on, a texture is only reused after one clean-up, so that late readers show.
  void SetDebugMode(unsigned isOn) { m_isDebugging = isOn != 0; }

 private:
  VisResourceManager() = default;
  ~VisResourceManager();

  QORVisuTexture* FindOrCreate(const QORString& name, const void* key,
                               const VisTextureTokenDesc& description);
  template <class IsOld>
  void RemoveImages(IsOld isOld);

  static std::atomic<VisResourceManager*> _instance;
  static uint32_t _nbInstance;

  std::vector<VisTextureToken> m_textures;
  std::vector<VisPixelImageToken> m_images;
  std::atomic<bool> m_isDebugging = false;
  mutable QORMutex m_textureMutex;
  mutable QORMutex m_imageMutex;
};
