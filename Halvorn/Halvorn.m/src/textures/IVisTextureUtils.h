#pragma once

#include "Engine/VKLTexture.h"
#include "Image/QORPixelImage.h"
#include "textures/IVisTextureHeader.h"

// Texel formats: what they are, and their counterparts in the engine, in pixel images and in DDS files.
struct QOR_EXPORT IVisTextureUtils {
  // Undefined, with a line in the engine's log, for formats that the engine doesn't know.
  static VKL::vTextureFormat::Type ConvertFormatTo_vTexture(IVisTextureFormat::Type format);
  // BADFORMAT when pixel images have no such format.
  static QORPixelImageFormat ConvertFormatTo_QORPixelImage(IVisTextureFormat::Type format);

  // UnknownFormat and eUnknownFormat when there is no counterpart.
  static VKL::SUPPORTED_FORMAT::Type ConvertFormatToDDS(IVisTextureFormat::Type format);
  static IVisTextureFormat::Type ConvertFormatFromDDS(VKL::SUPPORTED_FORMAT::Type format);

  // Both 0 for compressed formats.
  static unsigned GetBytesPerTexel(IVisTextureFormat::Type format);
  static unsigned GetChannelCount(IVisTextureFormat::Type format);
  static bool IsCompressed(IVisTextureFormat::Type format);
  static bool HasAlpha(IVisTextureFormat::Type format);
};
