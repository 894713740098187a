#pragma once

#include <array>
#include <functional>
#include <vector>

#include "Math/QORMathPoint.h"

class QORPixelImage;

// A picture in linear light, mostly that of all directions by latitude and longitude: +z is the top row, +x
// the middle, and +y lies to the left of that. What it computes is the same on any number of threads.
class QOR_EXPORT QOREnvironmentMap {
 public:
  using Color = std::array<float, 4>;
  // A picture, and where its middle, right edge and top edge lie as seen from within a cube.
  struct Face {
    const QORPixelImage* image;
    QORMathVectorf forward, right, up;
  };

  QOREnvironmentMap() = default;
  // Bytes are taken to be in sRGB. Values are cut at the maximum. The faces of a cube map are unfolded. Empty
  // for an image that can't be read.
  explicit QOREnvironmentMap(const QORPixelImage* image, float maximum = 1e6f);
  // Empty when a face is missing.
  explicit QOREnvironmentMap(const std::array<Face, 6>& faces, float maximum = 1e6f);
  // Twice as wide as high. The function is called on several threads, with directions of length 1.
  QOREnvironmentMap(int height, const std::function<Color(const QORMathVectorf&)>& light);

  bool IsEmpty() const { return _texels.empty(); }
  int GetWidth() const { return _width; }
  int GetHeight() const { return _height; }
  // The bottom row first.
  const std::vector<Color>& GetTexels() const { return _texels; }
  // These interpolate; the map is not empty. The direction has any length; u and v run from 0 to 1.
  Color Toward(const QORMathVectorf& direction) const;
  Color At(float u, float v, bool wraps = false) const;

  // What a white matt surface shows, by its normal.
  QOREnvironmentMap ConvolveLambert(int height) const;
  // What a surface of this roughness reflects when it is seen head-on.
  QOREnvironmentMap ConvolveGGX(float roughness, int height, int sampleCount) const;

 private:
  // Means by solid angle, at most this high.
  QOREnvironmentMap Shrink(int height) const;
  QOREnvironmentMap Resample(int height) const;

  int _width = 0;
  int _height = 0;
  std::vector<Color> _texels;
};
