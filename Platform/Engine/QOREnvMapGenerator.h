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
  float maximum = 1000;
  uint8_t limited = 1;
  int steps = 24;
};

// Makes such pictures step by step. There is no generator yet: no step gives a picture, and writers leave
// these pictures out.
class QOR_EXPORT QOREnvMapGenerator {
 public:
  static HRESULT Begin(const QOREnvMapGeneratorDesc&, unsigned sampleCount, void*& handle);
  static HRESULT StepLatLong(void* handle, QORVizTextureWithMipMap*& texture);
  static HRESULT End(void* handle);
};
