/*
 * Declares the creators that a driver can override and the loaders that it can reuse. Creators
 * with an inMemory flag answer null when it is not set; otherwise those that can work in memory
 * run a loader and pass its Content to _CreateTexture. The loaders are not virtual and keep
 * nothing in the factory, which has no fields, so results travel only through Content. A driver
 * can therefore replace just the last step, or a whole creator.
 */
#pragma once

#include "Engine/VisEngineForward.h"
#include "textures/VisTexture.h"
#include "textures/VisTextureFactory.h"

// What stands behind VisTextureFactory. A graphics driver derives its own; this one makes textures in memory,
// and only when the second flag asks for them. Loaders generate no levels and compress nothing.
class QOR_EXPORT VisTextureFactoryImpl {
 public:
  VisTextureFactoryImpl() = default;
  VisTextureFactoryImpl(const VisTextureFactoryImpl&) = delete;
  VisTextureFactoryImpl& operator=(const VisTextureFactoryImpl&) = delete;

  // Each repetition has its own texels, so the memory grows with the count.
  virtual IVisTexturePtr CreateTextureLayer(const QORPixelImage* image, unsigned count, bool, bool inMemory);
  virtual IVisTexturePtr CreateTextureLayer(const QORPixelImage* const* images, unsigned count, bool,
                                            bool inMemory);
  virtual IVisTexturePtr CreateTextureLayerFromFiles(const char* const* fileNames, unsigned count, bool,
                                                     bool inMemory);
  // Has no texels to start from, so this class answers null and only an override can give a
  // texture.
  virtual IVisTexturePtr CreateTextureGPUOnly(IVisTextureFormat::Type format, unsigned width, unsigned height,
                                              unsigned);
  virtual IVisTexturePtr CreateTextureLayerGPUOnly(IVisTextureFormat::Type format, unsigned width,
                                                   unsigned height, unsigned layerCount, unsigned);
  // One slice that is null, compressed or unlike the first makes the whole call answer null.
  virtual IVisTexturePtr CreateTexture3D(const QORPixelImage* const* images, unsigned count, bool,
                                         bool inMemory);
  virtual IVisTexturePtr CreateTexture3DGPUOnly(IVisTextureFormat::Type format, unsigned width,
                                                unsigned height, unsigned depth, unsigned);
  virtual IVisTexturePtr CreateTextureCubeGPUOnly(IVisTextureFormat::Type format, unsigned size, unsigned);
  // Also sets the opacity from the image, which the overload for plain pixel images does not do.
  virtual IVisTexturePtr CreateTexture(const QORTexturePixelImage* image, bool, bool inMemory);
  virtual IVisTexturePtr CreateTexture(const QORPixelImage* image, bool, bool inMemory);
  virtual IVisTexturePtr CreateSparseTexture(const VisSparseTexture::Desc& description);
  virtual IVisTexturePtr CreateTextureFromFile(const char* fileName, bool, bool inMemory,
                                               VKL::EUsageFormat usage);
  // A null pointer or a count of 0 or less answers null.
  virtual IVisTexturePtr CreateTextureFromBuffer(const void* bytes, int count, bool, bool inMemory,
                                                 VKL::EUsageFormat usage);
  // This and the external context creators below answer null here, as they need a graphics
  // interface that this class does not have.
  virtual IVisTexturePtr CreateD3DTextureInterop(IVisTextureFormat::Type format, unsigned width,
                                                 unsigned height, unsigned, unsigned);
  virtual IVisTexturePtr CreateTextureFromExternalGLCtx(IVisTextureFormat::Type format, unsigned width,
                                                        unsigned height, HGLRC context, void*, unsigned,
                                                        const OpenGLSharing::SyncCallback& synchronise);
  virtual IVisTexturePtr CreateTextureFromExternalVKCtx(IVisTextureFormat::Type format, unsigned width,
                                                        unsigned height,
                                                        const VulkanSharing::MemoryObject& memory,
                                                        const VulkanSharing::TimelineSemaphore& semaphore);
  virtual IVisTexturePtr CreateTextureFromExternalVKCtx(IVisTextureFormat::Type format, unsigned width,
                                                        unsigned height,
                                                        const VulkanSharing::MemoryObject& memory, void*);
  // Not virtual: a driver influences the copy through _CreateTexture. Textures that do not derive
  // from VisTexture give null.
  IVisTexturePtr CreateCopy(const IVisTexture& texture);
  virtual bool RemoveFromCache(const char* fileName);
  virtual void CleanUnusedItems();
  virtual unsigned GetNumberOfItems();
  // Wraps what was loaded into a texture; drivers answer their own, derived from VisTexture.
  virtual IVisTexturePtr _CreateTexture(VisTexture::CPUDataWithHeader content);

 protected:
  using Content = VisTexture::CPUDataWithHeader;

  // The factory lives as long as the process.
  ~VisTextureFactoryImpl() = default;

  // Content without data means failure.
  Content _LoadImage(const QORPixelImage* image);
  Content _LoadImage(const QORTexturePixelImage* image);
  // With isSingle, images points to one image that is repeated count times; otherwise to count
  // images. With isVolume they become slices instead of layers.
  Content _LoadImageArray(const QORPixelImage* const* images, unsigned count, bool isSingle, bool isVolume);
  Content _LoadImageFromBuffer(const void* bytes, int count, VKL::EUsageFormat usage);
  // Adds sharing between equal files to _DecodeFile, which does the reading proper. Call this one
  // unless the sharing is unwanted.
  Content _LoadImageFromFile(const char* fileName, VKL::EUsageFormat usage);
  Content _DecodeFile(const char* fileName, VKL::EUsageFormat usage);
  // Copies the bytes before reading them. The count must be positive.
  Content _LoadBasisTextureFromBuffer(const void* bytes, int count, VKL::EUsageFormat usage);
  Content _LoadBasisTextureFromFile(const char* fileName, VKL::EUsageFormat usage);
  // Shared last step of both Basis loaders, once the image was read.
  Content _GenerateBasisCPUData(const VKL::vBasisImage& image, VKL::EUsageFormat usage);
  // The caller frees the bytes with `::operator delete`.
  static bool _LoadFullFile(const char* fileName, char*& bytes, int& count);
  // Passes null through, so the caller has to test the answer.
  static const void* _ChooseBufferFromFormat(const QORPixelImage* image) {
    return image ? VisTexture::GetPixels(*image) : nullptr;
  }
  // Whether the images can be layers: of one size and uncompressed format.
  static HRESULT _CheckArray(const QORPixelImage* const* images, unsigned count);
};
