/*
 * Turns pictures, DDS files, Basis files and texture images into one block of texels with a
 * header, and wraps that block into a texture. The public creators hand their input to a loader,
 * and the resulting Content goes to _CreateTexture, which answers null when it has no data. Files
 * and buffers pass through ReadOnce, which lets equal bytes share texels, and are tried as DDS,
 * then as Basis, then as an ordinary picture. Pixel images are described by a header, given memory
 * and copied in part by part, after a duplicate in another format where their blocks cannot be
 * copied directly.
 */
#include "textures/VisTextureFactoryImpl.h"

#include <algorithm>
#include <cstring>

#include "Engine/VKLBasisHeader.h"
#include "Engine/VKLBasisImage.h"
#include "Engine/VKLReadTexels.h"
#include "Image/QORPixelImageIO.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "System/QORUnicodeString.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORVizVolumeTexture.h"

namespace {

using Content = VisTexture::CPUDataWithHeader;

// A single picture counts as one layer with one level. Callers change depth, type or level count
// before they pass the header to Allocate, since the size is computed from them.
IVisTextureHeader Describe(const QORPixelImage& image) {
  int width, height;
  image.GetSize(width, height);
  const IVisTextureFormat::Type format = VisTexture::_ConvertFormat(image.GetFormat());
  return {unsigned(width), unsigned(height), 1, IVisTextureType::eTexture2D, 1, format};
}

// Zeroed texels for all that the header describes.
Content Allocate(const IVisTextureHeader& header) {
  // Content starts without data and each refusal below returns it that way. The header is set only
  // once the memory was obtained, so callers need to test the data alone.
  Content content;
  if (header.format < 0 || header.format == IVisTextureFormat::eUndefined) return content;
  // A depth of zero is also how ImageParts marks a cube map without faces, so this test makes such
  // an image a failed load.
  if (header.width == 0 || header.height == 0 || header.depth == 0) return content;
  // One block holds all levels; the loaders find their parts in it by offsets.
  const uint64_t size = VisTexture::GetDataSize(header, IVisTexture::kAllMipLevels);
  if (size > 0 && content.Allocate(size)) content.header = header;
  return content;
}

// Assigns the reader's buffer to the content as it stands, with no conversion of pixels. A format
// without a counterpart gives content without data, and the callers return that at once instead of
// trying the other decoders.
Content TakeOver(const VKL::vDDSImage& image) {
  Content content;
  const IVisTextureFormat::Type format = IVisTextureUtils::ConvertFormatFromDDS(image.get_format());
  if (format == IVisTextureFormat::eUnknownFormat) return content;
  const IVisTextureType::Type type = image.is_cubemap()  ? IVisTextureType::eTextureCube
                                     : image.is_volume() ? IVisTextureType::eTexture3D
                                                         : IVisTextureType::eTexture2D;
  // Depth means slices for a volume and array layers for the rest: a volume of 16 slices gives 16,
  // a flat file with an array of 3 gives 3.
  const unsigned depth = image.is_volume() ? image.get_depth() : image.get_array_size();
  content.header = {image.get_width(), image.get_height(), depth, type, image.get_num_mipmaps(), format};
  content.data = new VisTexture::CPUData;
  content.data->texels = image.get_buffer();
  content.data->texelByteCount = image.get_size();
  content.lastTexels = image.get_buffer();
  return content;
}

// Textures of equal files share their texels.
Content ReadOnce(std::string_view file, const std::string& kind, auto&& read) {
  // What is kept beside shared texels, so that a later reader of an equal file can rebuild its
  // content without decoding.
  struct About {
    IVisTextureHeader header;
    uint64_t byteCount;
    uint32_t hash;
  };
  Content content;
  // The callback decodes into the outer content and offers the texels together with their
  // description. If it is not called, the content stays empty and is rebuilt below.
  const VKL::vReadTexels::Texels texels =
      VKL::vReadTexels::Get(file, kind, [&]() -> VKL::vReadTexels::Texels {
        content = read();
        uint32_t hash;
        // Content that has a file, or whose hash cannot be computed, is not offered for sharing.
        // The outer content stays filled, so this call still answers what it decoded.
        if (!content.data || content.data->file || !content.ComputeHash(hash)) return {};
        return {content.data->texels, About{content.header, content.data->texelByteCount, hash}};
      });
  // Without shared texels the content is whatever was decoded here, a failure included. With
  // texels that are the ones decoded here it is complete already. Otherwise they come from another
  // read, and a new CPUData is built around them.
  if (!texels.bytes || (content.data && content.data->texels == texels.bytes)) return content;
  const auto& about = std::any_cast<const About&>(texels.about);
  content = {about.header, new VisTexture::CPUData, texels.bytes};
  content.data->texels = texels.bytes;
  content.data->texelByteCount = about.byteCount;
  // The hash was computed when the texels were offered, so it is taken over and marked valid.
  content.data->hash = about.hash;
  content.data->isHashValid = true;
  return content;
}

// The levels, slices and faces of a texture image, as textures count them.
class ImageParts {
 public:
  explicit ImageParts(const QORTexturePixelImage& image) : m_image(image) {}

  // Expects the header that the free Describe made from the same image, and overwrites only what
  // the kind of texture adds to it.
  void Describe(IVisTextureHeader& header) const {
    switch (m_image.GetTextureType()) {
      case QORTextureWithMipMap:
        header.mipmapLevelCount = As<QORVizTextureWithMipMap>().GetMipMapCount();
        break;
      case QORVolumeTextureWithMipMap:
        // Sets the level count alone and falls through for type and slices. The cast there is
        // applied to this kind too, so the mip-mapped class has to derive from the plain volume.
        header.mipmapLevelCount = As<QORVizVolumeTextureWithMipMap>().GetMipMapCount();
        [[fallthrough]];
      case QORVolumeTexture:
        header.type = IVisTextureType::eTexture3D;
        header.depth = As<QORVizVolumeTexture>().GetSliceCount();
        break;
      case QORCubicEnvMapWithMipMap:
        header.mipmapLevelCount = As<QORVizCubicEnvMapWithMipMap>().GetMipMapCount();
        [[fallthrough]];
      case QORCubicEnvMap:
        header.type = IVisTextureType::eTextureCube;
        // Without a face, the size is only what a file said.
        if (As<QORVizCubicEnvMap>().GetFaceCount() == 0) header.depth = 0;
        break;
      default:
        // A plain texture would end up here as well, which is why _LoadImage turns it away before
        // it builds the parts.
        header.format = IVisTextureFormat::eUnknownFormat;
    }
  }

  // Null for one that is missing.
  const QORPixelImage* Find(unsigned image, unsigned level) const {
    // Images and levels count from 0 here but from 1 in GetSlice and GetMipMap: image 2 at level 1
    // of a mip-mapped volume becomes GetSlice(3) and GetMipMap(2). Kinds without levels ignore the
    // level, and the flat mip-mapped kind ignores the image.
    switch (m_image.GetTextureType()) {
      case QORTextureWithMipMap:
        return As<QORVizTextureWithMipMap>().GetMipMap(level + 1);
      case QORVolumeTexture:
        return As<QORVizVolumeTexture>().GetSlice(image + 1);
      case QORVolumeTextureWithMipMap:
        return FindLevel(As<QORVizVolumeTextureWithMipMap>().GetSlice(image + 1), level);
      case QORCubicEnvMap:
        return As<QORVizCubicEnvMap>().GetFace(GetOrientation(image));
      case QORCubicEnvMapWithMipMap:
        return FindLevel(As<QORVizCubicEnvMapWithMipMap>().GetFace(GetOrientation(image)), level);
      default:
        return nullptr;
    }
  }

 private:
  template <class T>
  const T& As() const {
    return static_cast<const T&>(m_image);
  }
  template <class Part>
  static const QORPixelImage* FindLevel(const Part* part, unsigned level) {
    // A missing slice or face makes each of its levels missing, instead of being dereferenced.
    return part ? part->GetMipMap(level + 1) : nullptr;
  }
  // Faces are stored in the order of CubeFaceOrder, whose entries serve as the image library's
  // orientations. The index has to be 0 to 5.
  static QORViz_CubeMap GetOrientation(unsigned image) {
    return static_cast<QORViz_CubeMap>(VKL::CubeFaceOrder[image]);
  }

  // Only a reference, so the image must outlive this object.
  const QORTexturePixelImage& m_image;
};

// DXT1 becomes RGB, other formats become RGBA. The holder owns the duplicate; used as a temporary
// it lives until the end of the full expression, which is long enough for a recursive load that
// gets the raw pointer.
QORHolder<QORPixelImage> Decompress(const QORPixelImage& image) {
  return QORHolder<QORPixelImage>(image.Duplicate(image.GetFormat() == RGB_S3TC_DXT1 ? RGB : RGBA));
}

}  // namespace

// Bilevel images and those whose blocks cannot be copied are duplicated in another format, and the
// method calls itself with the duplicate. A null duplicate ends as empty content. If the copy
// fails, the allocated block is dropped rather than answered half filled.
Content VisTextureFactoryImpl::_LoadImage(const QORPixelImage* image) {
  if (!image) return {};
  if (image->GetFormat() == BILEVEL) {
    const QORHolder<QORPixelImage> grey(image->Duplicate(L));
    return _LoadImage(grey.get());
  }
  if (!VisTexture::CanCopyBlocks(*image)) return _LoadImage(Decompress(*image).get());
  const Content content = Allocate(Describe(*image));
  return content.data &&
                 VisTexture::CopyPixels(*image, content.data->texels.get(), content.data->texelByteCount)
             ? content
             : Content();
}

// Fills the block level by level, and within a level slice by slice or face by face. The order has
// to match the one in which Find is asked.
Content VisTextureFactoryImpl::_LoadImage(const QORTexturePixelImage* image) {
  if (!image) return {};
  // The cast picks the overload for pixel images; without it the method would call itself without
  // end.
  if (image->GetTextureType() == QORPlainTexture) return _LoadImage(static_cast<const QORPixelImage*>(image));
  const ImageParts parts(*image);
  IVisTextureHeader header = Describe(*image);
  parts.Describe(header);
  const Content content = Allocate(header);
  if (!content.data) return {};
  uint8_t* texels = content.data->texels.get();
  for (unsigned level = 0; level < header.mipmapLevelCount; ++level) {
    unsigned width, height, depth;
    VKL::vTextureUtils::ComputeImageSize(header.width, header.height, header.depth, level, &width, &height,
                                         &depth);
    // A cube has six faces at each level, while for other types the count is the depth computed
    // for that level.
    const unsigned count = header.type == IVisTextureType::eTextureCube ? 6 : depth;
    const uint64_t size = VisTexture::GetDataSize(header, level) / count;
    // The pointer advances even past a missing part, which keeps its zeroed texels and leaves the
    // later ones in place. If a cube level has 384 bytes, a face has 64, and the third starts at
    // 128 whether or not the second exists.
    for (unsigned i = 0; i < count; ++i, texels += size) {
      const QORPixelImage* const part = parts.Find(i, level);
      // One part that cannot be copied restarts the load with a duplicate of the whole image,
      // because all parts share the header's format. What was filled so far is dropped. The cast
      // relies on the duplicate being a texture image too.
      if (part && !VisTexture::CanCopyBlocks(*part))
        return _LoadImage(static_cast<const QORTexturePixelImage*>(Decompress(*image).get()));
      if (part) VisTexture::CopyPixels(*part, texels, size);
    }
  }
  return content;
}

// On failure the two results stay untouched. An empty file succeeds with a count of 0 and a
// pointer that must still be freed. Larger sizes than an int can hold are refused, as the count
// could not express them.
bool VisTextureFactoryImpl::_LoadFullFile(const char* fileName, char*& bytes, int& count) {
  std::vector<char> content;
  if (QORReadFile(fileName, content) != 0 || content.size() > INT32_MAX) return false;
  bytes = static_cast<char*>(::operator new(content.size()));
  std::ranges::copy(content, bytes);
  count = static_cast<int>(content.size());
  return true;
}

// Null entries are ruled out first, since Describe dereferences each image. All are then compared
// with the first one: 64 by 64 beside 64 by 32 gives E_FAIL.
HRESULT VisTextureFactoryImpl::_CheckArray(const QORPixelImage* const* images, unsigned count) {
  if (!images || count == 0 || std::count(images, images + count, nullptr) > 0) return E_FAIL;
  const IVisTextureHeader first = Describe(*images[0]);
  if (first.width == 0 || first.height == 0 || IVisTextureUtils::IsCompressed(first.format)) return E_FAIL;
  const bool areAlike = std::all_of(images, images + count, [&](const QORPixelImage* image) {
    const IVisTextureHeader header = Describe(*image);
    return header.width == first.width && header.height == first.height && header.format == first.format;
  });
  return areAlike ? S_OK : E_FAIL;
}

Content VisTextureFactoryImpl::_LoadImageArray(const QORPixelImage* const* images, unsigned count,
                                               bool isSingle, bool isVolume) {
  // With isSingle the array holds just one pointer, so only that one may be checked, however large
  // the count is.
  if (count == 0 || _CheckArray(images, isSingle ? 1 : count) != S_OK) return {};
  IVisTextureHeader header = Describe(*images[0]);
  header.depth = count;
  if (isVolume) header.type = IVisTextureType::eTexture3D;
  const Content content = Allocate(header);
  if (!content.data) return {};
  // The images are alike and have one level, so each takes an equal share: with 3 images in 300
  // bytes, the last starts at offset 200.
  const uint64_t size = content.data->texelByteCount / count;
  for (unsigned i = 0; i < count; ++i)
    if (!VisTexture::CopyPixels(*images[isSingle ? 0 : i], content.data->texels.get() + i * size, size))
      return {};
  return content;
}

Content VisTextureFactoryImpl::_LoadImageFromFile(const char* fileName, VKL::EUsageFormat usage) {
  if (!fileName) return {};
  std::vector<char> bytes;
  const char* const extension = std::strrchr(fileName, '.');
  // The extension is part of the key because ordinary pictures are decoded by it, so equal bytes
  // under another extension may not read alike. A file whose bytes cannot be read here is still
  // decoded, only without sharing.
  return QORReadFile(fileName, bytes) == 0
             ? ReadOnce({bytes.data(), bytes.size()}, extension ? extension : "",
                        [&] { return _DecodeFile(fileName, usage); })
             : _DecodeFile(fileName, usage);
}

Content VisTextureFactoryImpl::_DecodeFile(const char* fileName, VKL::EUsageFormat usage) {
  VKL::vDDSImage dds;
  if (dds.load(fileName, true, false)) return TakeOver(dds);
  // Comes after DDS and before ordinary pictures. A file with the Basis signature that fails to
  // load stops here and never reaches the picture reader.
  const Content content = _LoadBasisTextureFromFile(fileName, usage);
  // A texture of that kind has told why it isn't read.
  if (content.data || VKL::vBasisHeader::HasSignature(fileName)) return content;
  if (!std::strchr(fileName, '.')) {
    QORReportNotRead(fileName, "The name of a picture tells its format by its extension");
    return {};
  }
  const QORHolder<QORPixelImage> image(QORPixelImage::CreateFromFileEx(fileName));
  return _LoadImage(image.get());
}

Content VisTextureFactoryImpl::_LoadImageFromBuffer(const void* bytes, int count, VKL::EUsageFormat usage) {
  // A negative count must not get past this test, as the cast to size_t below would make it huge.
  if (!bytes || count <= 0) return {};
  // The decoders run inside this call, so the bytes need to stay valid only until it returns.
  return ReadOnce({static_cast<const char*>(bytes), static_cast<size_t>(count)}, "", [&] {
    VKL::vDDSImage dds;
    if (dds.load_from_buffer(bytes, count, true, false)) return TakeOver(dds);
    const Content content = _LoadBasisTextureFromBuffer(bytes, count, usage);
    if (content.data) return content;
    const QORHolder<QORPixelImage> image(ReadMemGenericPixelImage(bytes, count));
    return _LoadImage(image.get());
  });
}

Content VisTextureFactoryImpl::_LoadBasisTextureFromFile(const char* fileName, VKL::EUsageFormat usage) {
  VKL::vBasisImage image;
  return image.load(fileName) ? _GenerateBasisCPUData(image, usage) : Content();
}

Content VisTextureFactoryImpl::_LoadBasisTextureFromBuffer(const void* bytes, int count,
                                                           VKL::EUsageFormat usage) {
  // The Basis image takes shared bytes, so the caller's buffer is copied and remains the caller's.
  // The count must be positive, which _LoadImageFromBuffer has checked.
  const VKL::vSharedBytes file = VKL::AllocateSharedBytes(count);
  if (!file) return {};
  std::memcpy(file.get(), bytes, count);
  VKL::vBasisImage image;
  image.setBasisFileRawData(file, count);
  return image.isValidHeader() ? _GenerateBasisCPUData(image, usage) : Content();
}

Content VisTextureFactoryImpl::_GenerateBasisCPUData(const VKL::vBasisImage& image, VKL::EUsageFormat usage) {
  Content content;
  // Filled through the reference; if nothing is filled in, the content stays without data and
  // counts as a failure.
  VisTexture::UpdateBasisCPUData(content, image, usage);
  return content;
}

IVisTexturePtr VisTextureFactoryImpl::_CreateTexture(Content content) {
  return content.data ? new VisTexture(content.header, content.data) : nullptr;
}

IVisTexturePtr VisTextureFactoryImpl::CreateCopy(const IVisTexture& texture) {
  const auto* const source = dynamic_cast<const VisTexture*>(&texture);
  if (!source) return nullptr;
  // Goes through the virtual _CreateTexture, so a driver's factory gives the copy its own class.
  const IVisTexturePtr copy = _CreateTexture(source->m_content.Share());
  if (!copy) return nullptr;
  // File name and opacity are not part of the content and have to be carried over separately. The
  // cast holds because overrides answer classes derived from VisTexture.
  copy->SetFileName(source->GetFileName());
  static_cast<VisTexture&>(*copy).SetOpaque(source->m_isOpaque);
  return copy;
}

IVisTexturePtr VisTextureFactoryImpl::CreateTextureLayer(const QORPixelImage* image, unsigned count, bool,
                                                         bool inMemory) {
  // The address of the parameter serves as an array of one pointer. A null image is caught by
  // _CheckArray.
  return inMemory ? _CreateTexture(_LoadImageArray(&image, count, true, false)) : nullptr;
}

IVisTexturePtr VisTextureFactoryImpl::CreateTextureLayer(const QORPixelImage* const* images, unsigned count,
                                                         bool, bool inMemory) {
  return inMemory ? _CreateTexture(_LoadImageArray(images, count, false, false)) : nullptr;
}

IVisTexturePtr VisTextureFactoryImpl::CreateTexture3D(const QORPixelImage* const* images, unsigned count,
                                                      bool, bool inMemory) {
  return inMemory ? _CreateTexture(_LoadImageArray(images, count, false, true)) : nullptr;
}

IVisTexturePtr VisTextureFactoryImpl::CreateTexture(const QORPixelImage* image, bool, bool inMemory) {
  return inMemory ? _CreateTexture(_LoadImage(image)) : nullptr;
}

IVisTexturePtr VisTextureFactoryImpl::CreateTexture(const QORTexturePixelImage* image, bool, bool inMemory) {
  if (!inMemory) return nullptr;
  const IVisTexturePtr texture = _CreateTexture(_LoadImage(image));
  // A texture exists only if the image was not null, so the image can be asked here.
  if (texture) static_cast<VisTexture&>(*texture).SetOpaque(!image->IsTransparent());
  return texture;
}

IVisTexturePtr VisTextureFactoryImpl::CreateTextureFromFile(const char* fileName, bool, bool inMemory,
                                                            VKL::EUsageFormat usage) {
  if (!inMemory) return nullptr;
  const IVisTexturePtr texture = _CreateTexture(_LoadImageFromFile(fileName, usage));
  // The name is not null here, because the loader answers no content for a null name.
  if (texture) texture->SetFileName(fileName);
  return texture;
}

IVisTexturePtr VisTextureFactoryImpl::CreateTextureFromBuffer(const void* bytes, int count, bool,
                                                              bool inMemory, VKL::EUsageFormat usage) {
  return inMemory ? _CreateTexture(_LoadImageFromBuffer(bytes, count, usage)) : nullptr;
}

// This class loads no layers from files and answers null even when texels in memory are asked for.
IVisTexturePtr VisTextureFactoryImpl::CreateTextureLayerFromFiles(const char* const*, unsigned, bool, bool) {
  return nullptr;
}
IVisTexturePtr VisTextureFactoryImpl::CreateTextureGPUOnly(IVisTextureFormat::Type, unsigned, unsigned,
                                                           unsigned) {
  return nullptr;
}
IVisTexturePtr VisTextureFactoryImpl::CreateTextureLayerGPUOnly(IVisTextureFormat::Type, unsigned, unsigned,
                                                                unsigned, unsigned) {
  return nullptr;
}
IVisTexturePtr VisTextureFactoryImpl::CreateTexture3DGPUOnly(IVisTextureFormat::Type, unsigned, unsigned,
                                                             unsigned, unsigned) {
  return nullptr;
}
IVisTexturePtr VisTextureFactoryImpl::CreateTextureCubeGPUOnly(IVisTextureFormat::Type, unsigned, unsigned) {
  return nullptr;
}
IVisTexturePtr VisTextureFactoryImpl::CreateSparseTexture(const VisSparseTexture::Desc&) {
  return nullptr;
}
IVisTexturePtr VisTextureFactoryImpl::CreateD3DTextureInterop(IVisTextureFormat::Type, unsigned, unsigned,
                                                              unsigned, unsigned) {
  return nullptr;
}
IVisTexturePtr VisTextureFactoryImpl::CreateTextureFromExternalGLCtx(IVisTextureFormat::Type, unsigned,
                                                                     unsigned, HGLRC, void*, unsigned,
                                                                     const OpenGLSharing::SyncCallback&) {
  return nullptr;
}
IVisTexturePtr VisTextureFactoryImpl::CreateTextureFromExternalVKCtx(
    IVisTextureFormat::Type, unsigned, unsigned, const VulkanSharing::MemoryObject&,
    const VulkanSharing::TimelineSemaphore&) {
  return nullptr;
}
IVisTexturePtr VisTextureFactoryImpl::CreateTextureFromExternalVKCtx(IVisTextureFormat::Type, unsigned,
                                                                     unsigned,
                                                                     const VulkanSharing::MemoryObject&,
                                                                     void*) {
  return nullptr;
}
// The class keeps no items, so there is nothing to remove or count. Texels shared through ReadOnce
// are not reported here.
bool VisTextureFactoryImpl::RemoveFromCache(const char*) {
  return false;
}
void VisTextureFactoryImpl::CleanUnusedItems() {}
unsigned VisTextureFactoryImpl::GetNumberOfItems() {
  return 0;
}
