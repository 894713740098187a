/*
 * Makes textures through the base factory while overruling one choice of the caller: the unnamed
 * flag of each creating method is dropped and true passed on in its place. The exception is
 * CreateTextureGPUOnly, which builds the content itself and hands it to _CreateTexture. An
 * override added here has to replace the flag too, or its textures would follow the caller's wish.
 */
#pragma once

#include "textures/VisTextureFactoryImpl.h"

// All textures of this driver live in memory, whether the caller asks for that or not.
class SoftTextureFactory final : public VisTextureFactoryImpl {
  using Base = VisTextureFactoryImpl;

 public:
  using Base::CreateTexture;
  using Base::CreateTextureLayer;
  IVisTexturePtr CreateTextureLayer(const QORPixelImage* image, unsigned count, bool flag, bool) override {
    return Base::CreateTextureLayer(image, count, flag, true);
  }
  IVisTexturePtr CreateTextureLayer(const QORPixelImage* const* images, unsigned count, bool flag,
                                    bool) override {
    return Base::CreateTextureLayer(images, count, flag, true);
  }
  IVisTexturePtr CreateTexture3D(const QORPixelImage* const* images, unsigned count, bool flag,
                                 bool) override {
    return Base::CreateTexture3D(images, count, flag, true);
  }
  IVisTexturePtr CreateTexture(const QORTexturePixelImage* image, bool flag, bool) override {
    return Base::CreateTexture(image, flag, true);
  }
  IVisTexturePtr CreateTexture(const QORPixelImage* image, bool flag, bool) override {
    return Base::CreateTexture(image, flag, true);
  }
  // Starts from a format and a size alone, with no image to take texels from; the last argument
  // goes unread.
  IVisTexturePtr CreateTextureGPUOnly(IVisTextureFormat::Type format, unsigned width, unsigned height,
                                      unsigned) override {
    Content content{
        .header{.width = width, .height = height, .type = IVisTextureType::eTexture2D, .format = format},
        .data{},
        .lastTexels{}};
    const uint64_t size = VisTexture::GetDataSize(content.header, 0);
    // The size is tested first, so Allocate is never asked for 0 bytes. A size of 0 or a failed
    // allocation gives a null texture, which callers must expect.
    return size > 0 && content.Allocate(size) ? _CreateTexture(content) : IVisTexturePtr();
  }
  IVisTexturePtr CreateTextureFromFile(const char* fileName, bool flag, bool,
                                       VKL::EUsageFormat usage) override {
    return Base::CreateTextureFromFile(fileName, flag, true, usage);
  }
  IVisTexturePtr CreateTextureFromBuffer(const void* bytes, int count, bool flag, bool,
                                         VKL::EUsageFormat usage) override {
    return Base::CreateTextureFromBuffer(bytes, count, flag, true, usage);
  }
};
