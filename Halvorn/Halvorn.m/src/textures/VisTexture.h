#pragma once

#include <atomic>
#include <string>
#include <utility>

#include "Image/QORPixelImage.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureUtils.h"

namespace VKL {
class vBasisImage;
}

// A texture in memory. Graphics drivers derive theirs from it.
//
// Texels lie level after level; in a level its images, layer after layer, a cube map with six faces a layer.
// A volume has one image a level, with all its slices.
class QOR_EXPORT VisTexture : public IVisTexture {
 public:
  // Shared by copies of a texture.
  class QOR_EXPORT CPUData : public VKL::vSmartPtrObject {
   public:
    VKL::vSharedBytes texels;
    VKL::vSharedBytes file;  // of a Basis or KTX2 texture
    uint64_t texelByteCount = 0;
    uint64_t fileByteCount = 0;
    VKL::EUsageFormat usage = VKL::eUsageNone;
    ETextureFileType fileType = eNoFile;
    // Worked out by whichever reader asks first.
    std::atomic<uint32_t> hash = 0;
    std::atomic<bool> isHashValid = false;
    std::atomic<bool> isSearched = false, hasClearTexels = false;

    void TexelsChanged() { isHashValid = false, isSearched = false; }
  };

  struct QOR_EXPORT CPUDataWithHeader {
    IVisTextureHeader header;
    VKL::vSmartPtr<CPUData> data;  // null when nothing could be loaded
    // A driver may drop the texels of the data while somebody else still holds them.
    std::weak_ptr<uint8_t[]> lastTexels;

    // New texels, all zero; creates the data when there is none. False, and no change, without memory.
    bool Allocate(uint64_t size);
    // A copy of the texels when others hold them, too: they keep what they have.
    bool MakePrivate();
    VKL::vSharedBytes GetTexels() const;
    bool ComputeHash(uint32_t& hash) const;
    // The same with data of its own, which shares the texels until one of the two changes; without data when
    // no texels are in memory.
    CPUDataWithHeader Share() const;
  };

  // A frame under way may still draw with it.
  void _Destroy() override;

  VisTexture(const VisTexture&) = default;
  VisTexture& operator=(const VisTexture&) = default;

  // Where an image of a level lies, and its size; (0, 0) for formats without size.
  static std::pair<uint64_t, uint64_t> GetDataOffsetAndSize(const IVisTextureHeader& header,
                                                            unsigned mipLevel, unsigned image);
  // Of one level or all, with all images.
  static uint64_t GetDataSize(const IVisTextureHeader& header, unsigned mipLevel);
  // Images a level: layers × faces, 1 for a volume.
  static uint64_t GetImageCount(const IVisTextureHeader& header);

  // Transcodes all images and keeps the file. Changes nothing for an image that can't be transcoded.
  static void UpdateBasisCPUData(CPUDataWithHeader& target, const VKL::vBasisImage& image,
                                 VKL::EUsageFormat usage);
  // The pixels in memory, also those of images that keep them elsewhere while they change.
  static const void* GetPixels(const QORPixelImage& image);
  // Copies the pixels into an image of a texture of the same format; false when they don't have this size,
  // or when their blocks can't be taken over.
  static bool CopyPixels(const QORPixelImage& image, uint8_t* texels, uint64_t size);
  // Whether an image has several rows of blocks that it does not fill. In a texture they lie as in a DDS file
  // that was turned over, with the unused rows at the bottom; an image can only hold them from the top.
  static bool HasPaddingBelow(QORPixelImageFormat format, unsigned height);
  static bool CanCopyBlocks(const QORPixelImage& image);

  // eUnknownFormat for pixel formats that textures don't have.
  static IVisTextureFormat::Type _ConvertFormat(const QORPixelImageFormat& format);
  static unsigned _GetUncompressedFormatSize(IVisTextureFormat::Type format) {
    return IVisTextureUtils::GetBytesPerTexel(format);
  }
  static bool _IsCompressedFormat(const IVisTextureFormat::Type& format) {
    return IVisTextureUtils::IsCompressed(format);
  }
  static bool _IsCompressedFormat(const QORPixelImageFormat& format) {
    return format >= RGB_S3TC_DXT1 && format <= RGBA_S3TC_DXT5;
  }
  static bool _IsFloat16Format(QORPixelImageFormat format) {
    return format == R_16f || format == RGB_16f || format == RGBA_16f;
  }
  static bool _IsFloat32Format(QORPixelImageFormat format) {
    return format == RGB_f || format == RGBA_f || format == R_f;
  }
  static bool _IsFloatFormat(QORPixelImageFormat format) { return _IsFloat32Format(format); }

  // Levels of compressed textures don't shrink below a block.
  static void GetMipMapDimensions(unsigned level, unsigned width, unsigned height, unsigned& levelWidth,
                                  unsigned& levelHeight, bool isCompressed);
  static void GetMipMapDimensions(unsigned level, unsigned width, unsigned height, unsigned depth,
                                  unsigned& levelWidth, unsigned& levelHeight, unsigned& levelDepth,
                                  bool isCompressed);
  // Bytes of a chain whose first level has this size; cuts the count at the last level that makes sense.
  static unsigned _TextureWithMipSize(unsigned width, unsigned height, unsigned firstSize, bool isCompressed,
                                      unsigned& levelCount);

  void Update(const char* fileName, VKL::EUsageFormat usage, bool) override;
  void Update(const IVisTextureUpdateData& update) override;
  void Update(const void* texels, IVisTextureFormat::Type format, unsigned width, unsigned height,
              unsigned layer, unsigned mipLevel, bool, bool) override;
  void Update(const QORPixelImage* image, unsigned layer, bool, bool) override;
  void SetDebugName(const char*) override {}
  void SetName(const char*) override {}
  void UnlinkExternalTexture() override {}
  void UpdateExternalTexture(uint64_t, uint64_t) override {}
  void UpdateSparsely(const VisSparseTexture::UpdateDesc&) override {}

  IVisTextureFormat::Type GetFormat() const override { return m_content.header.format; }
  IVisTextureType::Type GetType() const override { return m_content.header.type; }
  using IVisTexture::GetSize;
  unsigned GetSize(unsigned size[3]) const override;
  unsigned GetMipmapLevelCount() const override { return m_content.header.mipmapLevelCount; }
  unsigned GetSizeInBytes(unsigned mipLevel) const override;
  void* GetData(unsigned mipLevel, bool = false) const override;
  void* GetRawData() const override;
  IVisTextureData GetMipData(unsigned mipLevel) const override;
  bool ComputeHash(unsigned& hash) const override { return m_content.ComputeHash(hash); }
  // All levels, without a copy. They stay as they are while somebody holds them; null without any in memory.
  static VKL::vSharedBytes GetSharedTexels(const IVisTexture& texture);
  bool IsSparse() const override { return false; }
  bool IsEqual(const IVisTexturePtr& other) const override;
  bool IsEqual(const IVisTexture& other) const override;
  bool IsTransparent() const override;
  bool GetHeader(IVisTextureHeader& header) const override;
  void SetFileName(const char* name) override { m_fileName = name ? name : ""; }
  const char* GetFileName() const override { return m_fileName.c_str(); }
  bool IsBasisTexture() const override { return GetTextureFileType() != eNoFile; }
  ETextureFileType GetTextureFileType() const override;
  const void* GetFileBuffer() const override;
  uint64_t GetFileBufferSize() const override;
  VKL::EUsageFormat GetTextureUsage() const override;

 protected:
  VisTexture(const IVisTextureHeader& header, CPUData* data);
  ~VisTexture() override = default;

  // Whatever its format says, this texture has no transparent texels.
  void SetOpaque(bool isOpaque) { m_isOpaque = isOpaque; }
  // Images no longer change it.
  void SetReadOnly(bool isReadOnly) { m_isReadOnly = isReadOnly; }

 private:
  friend class VisTextureFactoryImpl;

  IVisTexture* ShareLink() const override { return new VisTexture(*this); }
  HRESULT DeleteD3DTextureInterop() override { return E_NOTIMPL; }
  HRESULT LockD3DTextureInterop() override { return E_NOTIMPL; }
  HRESULT UnlockD3DTextureInterop() override { return E_NOTIMPL; }

  // Texels of one level or all.
  struct Range {
    VKL::vSharedBytes texels;  // null when there are none
    uint64_t offset = 0;
    uint64_t size = 0;
  };
  Range FindTexels(unsigned mipLevel) const;
  // The place for the texels of an image and their size. A first level that doesn't fit redefines the
  // texture, with so many levels. Null when there is no place.
  std::pair<uint8_t*, uint64_t> PlaceImage(IVisTextureFormat::Type format, unsigned width, unsigned height,
                                           unsigned layer, unsigned mipLevel, unsigned levelCount);
  bool Redefine(const IVisTextureHeader& header, bool keepsImages);
  // Creates them when there are none; otherwise they become private.
  bool PrepareTexels();

  CPUDataWithHeader m_content;
  std::string m_fileName;
  bool m_isOpaque = false;
  bool m_isReadOnly = false;
};
