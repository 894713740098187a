#pragma once

#include <cstdint>
#include <memory>
#include <vector>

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
  static void Forget(const QORTexturePixelImage* image);

  const std::vector<Level>& GetLevels() const { return _levels; }
  bool HasAlpha() const { return _hasAlpha; }

 private:
  explicit SoftTexture(const QORTexturePixelImage& image);
  // False when it can't be read.
  bool AddLevel(const QORPixelImage* image);
  void AddHalf();

  std::vector<Level> _levels;
  bool _hasAlpha = false;
};
