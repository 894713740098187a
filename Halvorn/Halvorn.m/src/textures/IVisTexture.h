#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "Engine/VKLSmartPtr.h"
#include "Engine/VKLTexture.h"
#include "System/QORSysTypes.h"
#include "textures/IVisTextureHeader.h"
#include "textures/VisSparseTexture.h"

class IVisTexturePtr;
class QORPixelImage;

// Texels of one or all levels.
struct IVisTextureData {
  VKL::vSharedBytes texels;
  uint64_t size = 0;
  uint32_t firstMipLevel = 0;
  uint32_t mipLevelCount = 0;
};

// New texels for some levels and layers: level after level, in each the layers one after the other.
struct IVisTextureUpdateData {
  static constexpr uint32_t All = 0xFFFFFFFF;

  IVisTextureHeader header;  // width, height, depth and format of the texels
  VKL::vSharedBytes texels;
  uint64_t size = 0;
  uint32_t firstMipLevel = 0;
  uint32_t mipLevelCount = All;
  uint32_t firstLayer = 0;
  uint32_t layerCount = All;
  bool redefine = false;  // the texture may take on the size and format of the header, and share the texels
};

// A picture with levels of detail, layers, slices or faces, as materials and lights use it. Held by
// IVisTexturePtr, made by VisTextureFactory. Row 0 is the bottom row. Updates of one texture and readers of
// it are not synchronised.
class QOR_EXPORT IVisTexture : public VKL::vSmartPtrObject {
 public:
  enum ETextureFileType : int32_t { eNoFile = 0, eBasisFile = 1, eKTX2File = 2 };
  static constexpr uint32_t kAllMipLevels = 0xFFFFFFFF;

  IVisTexture(const IVisTexture&) = default;
  IVisTexture& operator=(const IVisTexture&) { return *this; }

  // New content. Where the first level doesn't fit, the texture takes on its size and format, for data only
  // with `redefine`; other levels then change nothing. Of files only Basis and KTX2 ones are read: open
  // others as an image. With an image, layers count from 1, and 0 is the first, too; cube faces are layers.
  virtual void Update(const char* fileName, VKL::EUsageFormat usage, bool) = 0;
  virtual void Update(const IVisTextureUpdateData& data) = 0;
  virtual void Update(const void* texels, IVisTextureFormat::Type format, unsigned width, unsigned height,
                      unsigned layer, unsigned mipLevel, bool, bool) = 0;
  virtual void Update(const QORPixelImage* image, unsigned layer, bool, bool) = 0;

  // For textures of a graphics driver; others ignore them.
  virtual void SetDebugName(const char* name) = 0;
  virtual void SetName(const char* name) = 0;
  virtual void UnlinkExternalTexture() = 0;
  virtual void UpdateExternalTexture(uint64_t, uint64_t) = 0;
  virtual void UpdateSparsely(const VisSparseTexture::UpdateDesc& update) = 0;

  virtual IVisTextureFormat::Type GetFormat() const = 0;
  virtual IVisTextureType::Type GetType() const = 0;
  // Width, height and, of a volume, depth. Answers the number of images: layers × faces.
  virtual unsigned GetSize(unsigned size[3]) const = 0;
  void GetSize(unsigned& width, unsigned& height) const;
  virtual unsigned GetMipmapLevelCount() const = 0;
  // Of one level or all; 0 when it doesn't fit.
  virtual unsigned GetSizeInBytes(unsigned mipLevel) const = 0;
  // Copies that the caller frees with `::operator delete`; null when there are no texels.
  virtual void* GetData(unsigned mipLevel, bool = false) const = 0;
  virtual void* GetRawData() const = 0;
  // One level or all; empty when there are no texels.
  virtual IVisTextureData GetMipData(unsigned mipLevel) const = 0;
  // Of the texels; false without any.
  virtual bool ComputeHash(unsigned& hash) const = 0;

  virtual bool IsSparse() const = 0;
  // Whether both have the same size and texels.
  virtual bool IsEqual(const IVisTexturePtr& other) const = 0;
  virtual bool IsEqual(const IVisTexture& other) const = 0;
  // Whether texels may be transparent.
  virtual bool IsTransparent() const = 0;
  virtual bool GetHeader(IVisTextureHeader& header) const = 0;

  // The file that the texture was read from, in UTF-8; empty for others.
  virtual void SetFileName(const char* name) = 0;
  virtual const char* GetFileName() const = 0;
  // A texture from a Basis or KTX2 file keeps the bytes of the file.
  virtual bool IsBasisTexture() const = 0;
  virtual ETextureFileType GetTextureFileType() const = 0;
  virtual const void* GetFileBuffer() const = 0;
  virtual uint64_t GetFileBufferSize() const = 0;
  virtual VKL::EUsageFormat GetTextureUsage() const = 0;

 protected:
  IVisTexture() = default;
  ~IVisTexture() override = default;

 private:
  friend class QORVisReflectionProbe;
  friend class QORVisSceneImpl;

  // Another texture with the same texels: an update of one changes both.
  virtual IVisTexture* ShareLink() const = 0;
  virtual HRESULT DeleteD3DTextureInterop() = 0;
  virtual HRESULT LockD3DTextureInterop() = 0;
  virtual HRESULT UnlockD3DTextureInterop() = 0;
};

inline void IVisTexture::GetSize(unsigned& width, unsigned& height) const {
  unsigned size[3];
  GetSize(size);
  width = size[0], height = size[1];
}
