#pragma once

#include "Engine/VKLTexture.h"
#include "textures/IVisTexturePtr.h"
#include "textures/VisSparseTexture.h"

class QORPixelImage;
class QORTexturePixelImage;
class VisTextureFactoryImpl;

// Makes textures with the factory of the graphics driver, or in memory when that has none. Answers an empty
// pointer for all that cannot be read or made. Names of files are UTF-8. Images stay the caller's.
//
// The second flag of an operation asks for texels in memory. A driver may answer textures without them when
// it is not set.
class QOR_EXPORT VisTextureFactory {
 public:
  // DDS files bring their levels, layers, slices and faces along, others are one picture.
  static IVisTexturePtr CreateTextureFromFile(const char* fileName, bool, bool inMemory,
                                              VKL::EUsageFormat usage = VKL::eUsageNone);
  static IVisTexturePtr CreateTextureFromBuffer(const void* bytes, int count, bool, bool inMemory,
                                                VKL::EUsageFormat usage = VKL::eUsageNone);
  static IVisTexturePtr CreateTexture(const QORPixelImage* image, bool, bool inMemory);
  // With all levels, faces or slices of the image.
  static IVisTexturePtr CreateTexture(const QORTexturePixelImage* image, bool, bool inMemory);
  // Layers: one image repeated, or images of one size and format.
  static IVisTexturePtr CreateTextureLayer(const QORPixelImage* image, unsigned count, bool, bool inMemory);
  static IVisTexturePtr CreateTextureLayer(const QORPixelImage* const* images, unsigned count, bool,
                                           bool inMemory);
  static IVisTexturePtr CreateTextureLayerFromFiles(const char* const* fileNames, unsigned count, bool,
                                                    bool inMemory);
  // A volume of slices of one size and format.
  static IVisTexturePtr CreateTexture3D(const QORPixelImage* const* images, unsigned count, bool,
                                        bool inMemory);
  // Another texture with the same texels, until one of the two changes; null for those that keep none in
  // memory.
  static IVisTexturePtr CreateCopy(const IVisTexture& texture);

  // Only drivers make these.
  static IVisTexturePtr CreateTextureGPUOnly(IVisTextureFormat::Type format, unsigned width, unsigned height,
                                             unsigned);
  static IVisTexturePtr CreateTextureLayerGPUOnly(IVisTextureFormat::Type format, unsigned width,
                                                  unsigned height, unsigned layerCount, unsigned);
  static IVisTexturePtr CreateTexture3DGPUOnly(IVisTextureFormat::Type format, unsigned width,
                                               unsigned height, unsigned depth, unsigned);
  static IVisTexturePtr CreateTextureCubeGPUOnly(IVisTextureFormat::Type format, unsigned size, unsigned);
  static IVisTexturePtr CreateSparseTexture(const VisSparseTexture::Desc& description);

  // Makes the factory now instead of at the first texture.
  static void _Init() { GetImpl(); }
  // What files that are transcoded for this use become.
  static IVisTextureFormat::Type _UsageToIVisTextureFormat(VKL::EUsageFormat usage);

 private:
  static VisTextureFactoryImpl* GetImpl();
};
