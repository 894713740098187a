#pragma once

#include <cstdint>

// What a texel holds. Files and documents store these numbers. Those without a name are further uncompressed
// formats of four channels; IVisTextureUtils knows the properties of all.
struct IVisTextureFormat {
  enum Type : int32_t {
    eUnknownFormat = -1,
    eA8 = 0,
    eL8 = 1,
    eLA8 = 2,
    eRGB8 = 3,
    eRGBA8 = 4,
    eBGR8 = 6,
    eBGRA8 = 7,
    eDXT1 = 9,
    eDXT3 = 10,
    eDXT5 = 11,
    eR16F = 12,
    eRGBA16F = 13,
    eR32F = 18,
    eRGB32F = 19,
    eRGBA32F = 20,
    eBC4_UNORM = 25,
    eBC5_UNORM = 26,
    eBC6H_UFLOAT = 27,
    eBC7_UNORM = 28,
    eBC7_UNORM_SRGB = 29,
    eDepth16 = 30,
    eDepth24 = 31,
    eDepth24Stencil8 = 32,
    eDepth32F = 33,
    eDepth32FStencil8 = 34,
    eUndefined = 35,  // not set yet
    eNbFormat = 36
  };
};

struct IVisTextureType {
  enum Type : uint32_t {
    eTexture2D = 0,    // of one or more layers
    eTexture3D = 1,    // a volume
    eTextureCube = 2,  // six faces a layer
    eNotSet = 0xFFFFFFFF
  };
};

struct IVisTextureHeader {
  uint32_t width = 0;
  uint32_t height = 0;
  uint32_t depth = 1;  // slices of a volume, layers of all others; 0 counts as 1
  IVisTextureType::Type type = IVisTextureType::eNotSet;
  uint32_t mipmapLevelCount = 1;
  IVisTextureFormat::Type format = IVisTextureFormat::eUndefined;
};
