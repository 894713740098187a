#pragma once

#include <cstdint>

#include "System/QORSysTypes.h"

class IVisTexture;
class IVisTexturePtr;
class QORPixelImage;

// Turns textures into images and into the bytes of files. The caller releases the images, and frees the bytes
// with `::operator delete`. What can't be done is reported.
class QOR_EXPORT IVisTextureExporter {
 public:
  enum ImageType : int32_t {
    ePNG = 0,
    eDDS = 1,
    eBasis = 2  // the Basis or KTX2 file that the texture came from
  };

  // In the simplest form that holds all of the texture.
  static HRESULT Export(const IVisTexturePtr& texture, char*& bytes, uint64_t& size, ImageType& type);
  // Texels of a format that such files don't have come in a wider one.
  static HRESULT ExportDDS(const IVisTexturePtr& texture, char*& bytes, uint64_t& size);
  static HRESULT ExportBasis(const IVisTexturePtr& texture, char*& bytes, uint64_t& size);

  // The first layer with its levels, or the faces of a cube map without. Null for volumes and for formats
  // that pixel images don't have.
  static QORPixelImage* Export(const IVisTexture& texture);
  static QORPixelImage* Export(const IVisTexturePtr& texture);
  // The same in three channels, for textures of three or four.
  static QORPixelImage* ExportOmitAlpha(const IVisTexture& texture);
  static QORPixelImage* ExportOmitAlpha(const IVisTexturePtr& texture);
};
