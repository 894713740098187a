#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class IVisTexture;
class QORPixelImage;
class QORTexturePixelImage;

// A picture as the driver samples it: colours as the raster has them, the bottom row first, in all levels of
// detail down to one texel. It never changes.
class SoftTexture {
 public:
  struct Level {
    int width, height;
    std::vector<uint32_t> texels;
  };

  // Kept until the image tells of a change or ends; for any thread. Null for an image without pixels. Of cube
  // maps and volumes it is the first picture.
  static std::shared_ptr<const SoftTexture> Get(QORTexturePixelImage& image);
  // These tell neither: they are kept while their texels have the same hash, and frames ask for them.
  static std::shared_ptr<const SoftTexture> Get(const IVisTexture& texture);
  static std::shared_ptr<const SoftTexture> Get(QORPixelImage& image);
  static void Forget(const QORTexturePixelImage* image);
  static void Forget(const IVisTexture* texture);
  static void BeginFrame();

  const std::vector<Level>& GetLevels() const { return _levels; }
  bool HasAlpha() const { return _hasAlpha; }
  // Whether its source had floating-point texels, which no gamma encodes.
  bool IsLinear() const { return _isLinear; }

 private:
  // Without levels for null.
  explicit SoftTexture(const QORPixelImage* image);
  // The one that is kept for the source, or else that of the image which `make` answers.
  static std::shared_ptr<const SoftTexture> GetHashed(const void* source, auto&& hash, auto&& make);
  // False when it can't be read.
  bool AddLevel(const QORPixelImage* image);
  void AddHalf();

  std::vector<Level> _levels;
  bool _hasAlpha = false;
  bool _isLinear = false;
};
