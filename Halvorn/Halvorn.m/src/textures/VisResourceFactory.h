#pragma once

#include "System/QORString.h"
#include "textures/QORVisuTexture.h"

class QORVisPixelImage;

// What VisResourceManager asks of a texture.
struct VisTextureTokenDesc {
  QORVisuTextureParameters parameters;
  int width, height;
  QORTextureFormat format;
  bool isRectangle, isCubeMap;
  unsigned multiSampling;
  unsigned char storeInRam;
  int floatMode;
  bool isPowerOfTwo;
};

// A texture that the manager has registered, and holds.
struct VisTextureToken {
  QORVisuTexture* texture;
  int life;  // clean-ups that it survives unused
  QORString name;
  const void* key;
};

// The same for a pixel image.
struct VisPixelImageToken {
  QORVisPixelImage* image;
  QORString name;
};

// A new texture with one reference; null when the driver makes none.
QORVisuTexture* CreateTextureResource(const VisTextureTokenDesc& description);
// Whether a texture is what the description asks for.
bool IsSameResource(const QORVisuTexture& texture, const VisTextureTokenDesc& description);
