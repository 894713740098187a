#pragma once

#include <cstdint>

#include "System/QORSysTypes.h"

class QORPixelImage;
class QORVizTextureWithMipMap;

// How an environment picture is convolved for lighting: for glossy materials in several levels of roughness,
// or once for diffuse ones.
struct QOREnvMapGeneratorDesc {
  enum Convolution : int { Lambert = 1, GGX = 2 };

  uint8_t flags[4] = {1, 1, 0, 1};
  QORPixelImage* source = nullptr;
  int convolution = GGX;
  int filter = 3;
  int height = 0;  // of the result
  int sampleCount = 1024;
  int levelCount = 6;
  float maximum = 1000;  // where the source is cut, if it is limited
  uint8_t limited = 1;
  int steps = 24;
};

// Makes such pictures from one by latitude and longitude, or from a cube map, as QOREnvironmentMap has them.
// Level n of GGX has the roughness n / levelCount. The height is rounded so that every level can be halved.
class QOR_EXPORT QOREnvMapGenerator {
 public:
  // E_INVALIDARG without a source that can be read.
  static HRESULT Begin(const QOREnvMapGeneratorDesc&, unsigned sampleCount, void*& handle);
  // One step does it all. The texture, of floats, is the generator's until End.
  static HRESULT StepLatLong(void* handle, QORVizTextureWithMipMap*& texture);
  static HRESULT End(void* handle);
};
