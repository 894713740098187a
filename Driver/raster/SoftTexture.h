#pragma once

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "Engine/VKLTexture.h"
#include "Image/QORPixelImage.h"

class IVisTexture;
class QORTexturePixelImage;

// A picture as the driver samples it: colours as the raster has them, the bottom row first, in all levels of
// detail down to one texel ("mipmaps"). It never changes.
//
// The first level takes most of the memory and of the time, and most pictures are only seen from afar. So
// that of a large texture waits until somebody needs it.
class SoftTexture {
 public:
  struct Level {
    std::span<uint32_t> GetRow(int y) const {
      return {&texels[static_cast<size_t>(y) * width], size_t(width)};
    }

    struct Free {
      void operator()(void* block) const { std::free(block); }
    };

    int width, height;
    mutable std::unique_ptr<uint32_t[], Free> texels;
  };

  // For any thread. Null for an image without pixels. Of cube maps and volumes it is the first picture.
  // `weighsByAlpha` is for colours that show only as much as their alpha says.
  //
  // Kept until the image tells of a change or ends. Images that share their pixels have one.
  static std::shared_ptr<const SoftTexture> Get(QORTexturePixelImage& image, bool weighsByAlpha = false);
  // These tell neither: they are kept while their texels have the same hash, and frames ask for them.
  // Textures that share texels have one.
  static std::shared_ptr<const SoftTexture> Get(const IVisTexture& texture, bool weighsByAlpha = false);
  static std::shared_ptr<const SoftTexture> Get(QORPixelImage& image, bool weighsByAlpha = false);
  static void Forget(const QORTexturePixelImage* image);
  static void Forget(const IVisTexture* texture);
  static void BeginFrame();

  const std::vector<Level>& GetLevels() const {
    MakeFirstLevel();
    return _levels;
  }
  // Here the first one may lack its texels until somebody has called the next operation, on any thread.
  const std::vector<Level>& GetLevelsSoFar() const { return _levels; }
  void MakeFirstLevel() const {
    if (!_hasFirstLevel.load(std::memory_order_acquire)) FillFirstLevel();
  }
  bool HasAlpha() const { return _hasAlpha; }
  // Colours are multiplied by their alpha, so that means of them are right.
  bool IsWeighed() const { return _isWeighed; }
  // Whether its source had floating-point texels, which no gamma encodes.
  bool IsLinear() const { return _isLinear; }

 private:
  SoftTexture() = default;
  // Of an image or a texture.
  static std::shared_ptr<const SoftTexture> Make(const auto& source, bool weighsByAlpha);
  static std::shared_ptr<const SoftTexture> MakeOnce(const QORTexturePixelImage& image, bool weighsByAlpha);
  // The one that is kept for the source, or for its texels, or else what `make` answers.
  static std::shared_ptr<const SoftTexture> GetHashed(const void* source, uint64_t layout, auto&& hash,
                                                      auto&& make, const VKL::vSharedBytes& texels = nullptr);
  void SetFormat(QORPixelImageFormat format);
  // Those that the source brings.
  void AddLevels(const IVisTexture& texture);
  void AddLevels(const QORPixelImage& image);
  // False when it can't be read.
  bool AddLevel(const QORPixelImage* image);
  // Of a format with a byte for each channel.
  bool AddLevel(int width, int height, QORPixelImageFormat format, const unsigned char* bytes, size_t size);
  Level& NewLevel(int width, int height);
  void AddHalves();  // down to one texel
  void WeighByAlpha();
  // Of a first level that waits.
  void ReadSource(const unsigned char* source, size_t first, std::span<uint32_t> texels) const;
  void FillFirstLevel() const;

  std::vector<Level> _levels;
  std::weak_ptr<uint8_t[]> _source;  // of the first level; once it has changed, frames get another texture
  QORPixelImageFormat _sourceFormat = BADFORMAT;
  mutable std::atomic<bool> _hasFirstLevel = true;
  mutable std::once_flag _isFilled;
  bool _hasAlpha = false;
  bool _isWeighed = false;
  bool _isLinear = false;
};
