/*
 * Passes requests for textures on to one implementation shared by the whole process. The first
 * request makes GetImpl choose it, and later ones reuse that choice. The Create functions hold no
 * state and check no arguments; what they return is what the implementation returns. The mapping
 * from usage to format stands apart from this and also serves the transcoding in VisTexture.
 */
#include "textures/VisTextureFactory.h"

#include "drawing/QORGraphicsDriver.h"
#include "textures/VisTextureFactoryImpl.h"

// The initializer of the static runs once, even when several threads ask first at the same time.
// If CreateTextureFactory gives null, a plain VisTextureFactoryImpl takes its place. The object is
// not deleted here, so textures can still be created while other statics are being destroyed.
VisTextureFactoryImpl* VisTextureFactory::GetImpl() {
  static VisTextureFactoryImpl* const s_impl = [] {
    VisTextureFactoryImpl* const drivers = CreateTextureFactory();
    return drivers ? drivers : new VisTextureFactoryImpl;
  }();
  return s_impl;
}

// Must name the format that transcoding really delivers: UpdateBasisCPUData computes the size from
// it and rejects the image if the sizes differ. For 8 × 8 texels that is 256 bytes as RGBA8, 32 as
// DXT1 and 64 as DXT5.
IVisTextureFormat::Type VisTextureFactory::_UsageToIVisTextureFormat(VKL::EUsageFormat usage) {
  switch (usage) {
    case VKL::eUsageNone:
      return IVisTextureFormat::eRGBA8;
    case VKL::eUsageRGB:
      return IVisTextureFormat::eDXT1;
    case VKL::eUsageNormalMap:
      return IVisTextureFormat::eBC5_UNORM;
    case VKL::eUsageGrayscale:
      return IVisTextureFormat::eBC4_UNORM;
    // Usages without a case of their own get a format with alpha, so none is lost.
    default:
      return IVisTextureFormat::eDXT5;
  }
}

// Declares a variable and returns, so it has to be the last statement of a function and can appear
// once in it. Without a factory the arguments are not evaluated and the result is a null pointer.
#define ASK_FACTORY(call)                           \
  VisTextureFactoryImpl* const factory = GetImpl(); \
  return factory ? factory->call : IVisTexturePtr()

IVisTexturePtr VisTextureFactory::CreateTextureFromFile(const char* fileName, bool flag, bool inMemory,
                                                        VKL::EUsageFormat usage) {
  ASK_FACTORY(CreateTextureFromFile(fileName, flag, inMemory, usage));
}
IVisTexturePtr VisTextureFactory::CreateTextureFromBuffer(const void* bytes, int count, bool flag,
                                                          bool inMemory, VKL::EUsageFormat usage) {
  ASK_FACTORY(CreateTextureFromBuffer(bytes, count, flag, inMemory, usage));
}
IVisTexturePtr VisTextureFactory::CreateTexture(const QORPixelImage* image, bool flag, bool inMemory) {
  ASK_FACTORY(CreateTexture(image, flag, inMemory));
}
// The static type of the pointer selects this overload, and selects again among those of the
// factory.
IVisTexturePtr VisTextureFactory::CreateTexture(const QORTexturePixelImage* image, bool flag, bool inMemory) {
  ASK_FACTORY(CreateTexture(image, flag, inMemory));
}
IVisTexturePtr VisTextureFactory::CreateTextureLayer(const QORPixelImage* image, unsigned count, bool flag,
                                                     bool inMemory) {
  ASK_FACTORY(CreateTextureLayer(image, count, flag, inMemory));
}
// Takes an array with one pointer for each layer; the overload above takes one image and a count.
IVisTexturePtr VisTextureFactory::CreateTextureLayer(const QORPixelImage* const* images, unsigned count,
                                                     bool flag, bool inMemory) {
  ASK_FACTORY(CreateTextureLayer(images, count, flag, inMemory));
}
IVisTexturePtr VisTextureFactory::CreateTextureLayerFromFiles(const char* const* fileNames, unsigned count,
                                                              bool flag, bool inMemory) {
  ASK_FACTORY(CreateTextureLayerFromFiles(fileNames, count, flag, inMemory));
}
IVisTexturePtr VisTextureFactory::CreateTexture3D(const QORPixelImage* const* images, unsigned count,
                                                  bool flag, bool inMemory) {
  ASK_FACTORY(CreateTexture3D(images, count, flag, inMemory));
}
// Takes a reference, so the caller has to rule out null before the call.
IVisTexturePtr VisTextureFactory::CreateCopy(const IVisTexture& texture) {
  ASK_FACTORY(CreateCopy(texture));
}
IVisTexturePtr VisTextureFactory::CreateTextureGPUOnly(IVisTextureFormat::Type format, unsigned width,
                                                       unsigned height, unsigned value) {
  ASK_FACTORY(CreateTextureGPUOnly(format, width, height, value));
}
IVisTexturePtr VisTextureFactory::CreateTextureLayerGPUOnly(IVisTextureFormat::Type format, unsigned width,
                                                            unsigned height, unsigned layerCount,
                                                            unsigned value) {
  ASK_FACTORY(CreateTextureLayerGPUOnly(format, width, height, layerCount, value));
}
// The depth stands where CreateTextureLayerGPUOnly has its layer count. Both are plain unsigned,
// so mixing up the two functions compiles without complaint.
IVisTexturePtr VisTextureFactory::CreateTexture3DGPUOnly(IVisTextureFormat::Type format, unsigned width,
                                                         unsigned height, unsigned depth, unsigned value) {
  ASK_FACTORY(CreateTexture3DGPUOnly(format, width, height, depth, value));
}
// One size is enough because the faces of a cube map are square.
IVisTexturePtr VisTextureFactory::CreateTextureCubeGPUOnly(IVisTextureFormat::Type format, unsigned size,
                                                           unsigned value) {
  ASK_FACTORY(CreateTextureCubeGPUOnly(format, size, value));
}
IVisTexturePtr VisTextureFactory::CreateSparseTexture(const VisSparseTexture::Desc& description) {
  ASK_FACTORY(CreateSparseTexture(description));
}
