/*
 * Keeps a texture's texels in main memory as one packed run of bytes and works out from the header
 * alone where a level or an image lies in it. Writers get the texels through PrepareTexels, which
 * makes them private first, or put a new buffer in their place, so whoever holds the earlier bytes
 * can go on reading them. Readers take a shared reference from GetTexels, usually by way of
 * FindTexels, which checks the range against the byte count. The hash and the search for
 * transparent texels are cached in CPUData, so a change to the bytes must come with TexelsChanged.
 * The Update overloads end by telling VisTextureUsers.
 */
#include "textures/VisTexture.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "Engine/VKLBasisImage.h"
#include "Engine/VKLHash.h"
#include "Engine/VKLReadTexels.h"
#include "Engine/VKLTexture.h"
#include "System/QORFiles.h"
#include "System/QORMemoryGuard.h"
#include "System/QORUnicodeString.h"
#include "base/QORVisualizationScheduler.h"
#include "materials/VisTextureUsers.h"
#include "textures/IVisTexturePtr.h"
#include "textures/VisTextureFactory.h"

using VKL::vTextureUtils;
using Format = VKL::vTextureFormat::Type;

namespace {

bool IsVolume(const IVisTextureHeader& header) {
  return header.type == IVisTextureType::eTexture3D;
}

unsigned GetFaceCount(const IVisTextureHeader& header) {
  return header.type == IVisTextureType::eTextureCube ? 6 : 1;
}

// The header's depth counts layers unless the texture is a volume. Passing it on for a 2D texture
// with 5 layers would give the size of five images instead of one, so it is replaced by 1.
uint64_t GetImageSize(const IVisTextureHeader& header, unsigned level, Format format) {
  const unsigned depth = IsVolume(header) ? header.depth : 1;
  return vTextureUtils::ComputeImageSizeInBytes(header.width, header.height, depth, level, format);
}

// Leaves out depth, type and level count. Equal results mean that single images have the same
// layout, which is what Redefine needs to carry layers over into a texture with more of them.
bool HaveSameImages(const IVisTextureHeader& a, const IVisTextureHeader& b) {
  return a.width == b.width && a.height == b.height && a.format == b.format;
}

// The caller owns the memory, which comes from QORMemoryGuard. Null when the allocation fails.
void* Copy(const uint8_t* bytes, uint64_t size) {
  void* const copy = QORMemoryGuard::Allocate(size);
  if (copy) std::memcpy(copy, bytes, size);
  return copy;
}

}  // namespace

// The memory is obtained before anything is touched, so a failure leaves the old texels in place.
// An existing CPUData is refilled, not replaced: textures that share it get the new texels, too.
bool VisTexture::CPUDataWithHeader::Allocate(uint64_t size) {
  VKL::vSharedBytes texels = VKL::AllocateSharedBytes(size);
  if (!texels) return false;
  std::memset(texels.get(), 0, size);
  if (!data) data = new CPUData;
  data->texels = std::move(texels);
  data->texelByteCount = size;
  data->TexelsChanged();
  // The weak reference lets GetTexels find the texels again after data->texels was reset, as long
  // as another owner keeps them alive.
  lastTexels = data->texels;
  return true;
}

// Needs data with texels; PrepareTexels checks this first. If TakeOver succeeds, the bytes are
// used where they are. Otherwise a copy takes their place and the other holders keep the old
// buffer. The bytes are equal either way, so the cached hash needs no reset here.
bool VisTexture::CPUDataWithHeader::MakePrivate() {
  if (VKL::vReadTexels::TakeOver(data->texels)) return true;
  VKL::vSharedBytes copy = VKL::AllocateSharedBytes(data->texelByteCount);
  if (!copy) return false;
  std::memcpy(copy.get(), data->texels.get(), data->texelByteCount);
  data->texels = std::move(copy);
  lastTexels = data->texels;
  return true;
}

// Returns an owning reference, so the texels outlive the call even if the data drops them
// meanwhile. Once the last holder is gone, lock() gives null and the texture counts as one without
// texels.
VKL::vSharedBytes VisTexture::CPUDataWithHeader::GetTexels() const {
  if (!data) return nullptr;
  return data->texels ? data->texels : lastTexels.lock();
}

bool VisTexture::CPUDataWithHeader::ComputeHash(uint32_t& hash) const {
  const VKL::vSharedBytes texels = GetTexels();
  if (!texels) return false;
  if (!data->isHashValid) {
    // The hash function takes its length as an int, so the count is capped at 2147483647 bytes.
    // Texels beyond that don't influence the result, and equal hashes are therefore no proof of
    // equal textures.
    constexpr uint64_t most = std::numeric_limits<int>::max();
    VKL::MurmurHash3_x86_32(texels.get(), static_cast<int>(std::min(data->texelByteCount, most)), 0, &hash);
    data->hash = hash;
    // Set after the hash is stored: another thread that sees the flag must also find the value.
    data->isHashValid = true;
  }
  hash = data->hash;
  return true;
}

// Hashes first, which also stores the result in the source, so that both sides own a valid hash
// and the bytes are read once. The search for transparent texels is not carried over; the new data
// starts unsearched. Without texels the result has the header but null data.
VisTexture::CPUDataWithHeader VisTexture::CPUDataWithHeader::Share() const {
  CPUDataWithHeader result{header, {}, GetTexels()};
  uint32_t hash;
  if (!ComputeHash(hash)) return result;
  CPUData& copy = *(result.data = new CPUData);
  copy.texels = GetTexels();
  copy.texelByteCount = data->texelByteCount;
  copy.file = data->file;
  copy.fileByteCount = data->fileByteCount;
  copy.usage = data->usage;
  copy.fileType = data->fileType;
  copy.hash = hash;
  copy.isHashValid = true;
  return result;
}

// A cube map of depth 2 has 12 images a level. A depth of 0 counts as one layer.
uint64_t VisTexture::GetImageCount(const IVisTextureHeader& header) {
  return IsVolume(header) ? 1 : uint64_t{GetFaceCount(header)} * std::max(header.depth, 1u);
}

// Sums the sizes of one image over the earlier levels, multiplies by the images a level, then
// steps to the image. For RGBA8, 4 × 4 with 2 layers, image 1 of level 1 starts at 64 * 2 + 1 * 16
// = 144 and has 16 bytes. The image index is not checked against the count.
std::pair<uint64_t, uint64_t> VisTexture::GetDataOffsetAndSize(const IVisTextureHeader& header,
                                                               unsigned mipLevel, unsigned image) {
  const Format format = IVisTextureUtils::ConvertFormatTo_vTexture(header.format);
  const uint64_t size = GetImageSize(header, mipLevel, format);
  if (size == 0) return {0, 0};
  uint64_t offset = 0;
  for (unsigned level = 0; level < mipLevel; ++level) offset += GetImageSize(header, level, format);
  return {offset * GetImageCount(header) + image * size, size};
}

uint64_t VisTexture::GetDataSize(const IVisTextureHeader& header, unsigned mipLevel) {
  const Format format = IVisTextureUtils::ConvertFormatTo_vTexture(header.format);
  if (mipLevel != kAllMipLevels) return GetImageSize(header, mipLevel, format) * GetImageCount(header);
  uint64_t size = 0;
  for (unsigned level = 0; level < header.mipmapLevelCount; ++level) {
    const uint64_t levelSize = GetImageSize(header, level, format);
    // One level without a size makes the whole chain 0, which callers take as a refusal. A partial
    // sum would pass for a valid but too small buffer.
    if (levelSize == 0) return 0;
    size += levelSize;
  }
  return size * GetImageCount(header);
}

// Everything is built in a local result and assigned at the very end, so each early return leaves
// the target as it was.
void VisTexture::UpdateBasisCPUData(CPUDataWithHeader& target, const VKL::vBasisImage& image,
                                    VKL::EUsageFormat usage) {
  // The image may not offer the wanted usage. The format, the size and the stored usage below must
  // follow the one it really offers.
  usage = image.getPossibleUsage(usage);
  const size_t size = image.getTextureFullSize(usage);
  IVisTextureHeader header;
  header.width = image.getWidth();
  header.height = image.getHeight();
  header.mipmapLevelCount = image.getNumMipLevels();
  header.format = VisTextureFactory::_UsageToIVisTextureFormat(usage);
  header.type = image.isCubemap()  ? IVisTextureType::eTextureCube
                : image.isVolume() ? IVisTextureType::eTexture3D
                                   : IVisTextureType::eTexture2D;
  // Slices of a cube map include its faces, so 12 slices become a depth of 2. The type must be set
  // before this line because GetFaceCount reads it.
  header.depth = image.getNumSlices() / GetFaceCount(header);
  // The loop below moves through the buffer in steps computed from the header, while the buffer
  // has the size the image reports. Unless the two agree, the writes would end short of the buffer
  // or run past it.
  if (size == 0 || size != GetDataSize(header, kAllMipLevels)) return;

  CPUDataWithHeader result;
  if (!result.Allocate(size)) return;
  const bool flip = !image.isEncodedWithYFlip();
  uint8_t* texels = result.data->texels.get();
  for (unsigned level = 0; level < header.mipmapLevelCount; ++level) {
    unsigned width, height, depth;
    vTextureUtils::ComputeImageSize(header.width, header.height, header.depth, level, &width, &height,
                                    &depth);
    // A volume counts as one image a level elsewhere, but it is transcoded slice by slice. The
    // slices get fewer with each level: a depth of 8 leaves 4 at level 1.
    const uint64_t imageCount = IsVolume(header) ? depth : GetImageCount(header);
    const uint64_t imageSize = GetDataSize(header, level) / imageCount;
    for (unsigned i = 0; i < imageCount; ++i, texels += imageSize) {
      // Keeps the layer and swaps the face within it: image 8 is face 2 of layer 1 and reads from
      // 6 + CubeFaceOrder[2].
      const unsigned source = image.isCubemap() ? i - i % 6 + VKL::CubeFaceOrder[i % 6] : i;
      if (!image.getImage(level, source, texels, usage, flip)) return;
    }
  }

  result.header = header;
  CPUData& data = *result.data;
  data.file = image.getBasisFileRawData();
  data.fileByteCount = image.getBasisFileRawDataSize();
  data.usage = usage;
  data.fileType = image.isKTX2() ? eKTX2File : eBasisFile;
  // Replaces the target's data pointer instead of filling the old CPUData, so textures that still
  // share the old data are not changed.
  target = result;
}

// The accessor for floating-point pixels is not const, hence the cast. The result is const again,
// and callers here just read from it.
const void* VisTexture::GetPixels(const QORPixelImage& image) {
  if (_IsFloat32Format(image.GetFormat()))
    return const_cast<QORPixelImage&>(image).GetFloatingPixelsToModify();
  return image.GetPixelsToRead();
}

// A compressed height of 10 takes three rows of blocks, 12 lines, and leaves 2 unused: true. A
// height of 8 fills its blocks, and one of 3 has a single row of blocks, so both give false.
bool VisTexture::HasPaddingBelow(QORPixelImageFormat format, unsigned height) {
  return _IsCompressedFormat(format) && height > 4 && height % 4 != 0;
}

// With a line progression CopyPixels turns the blocks over itself. Without one they are copied as
// they lie, which works just when no unused lines have to change sides.
bool VisTexture::CanCopyBlocks(const QORPixelImage& image) {
  int width, height;
  image.GetSize(width, height);
  return image.GetDXTnLineProgression() != 0 || !HasPaddingBelow(image.GetFormat(), height);
}

bool VisTexture::CopyPixels(const QORPixelImage& image, uint8_t* texels, uint64_t size) {
  const void* const pixels = GetPixels(image);
  int width, height;
  image.GetSize(width, height);
  const QORPixelImageFormat format = image.GetFormat();
  // The size must match exactly: it is the room in the texture, and the same number of bytes is
  // read from the image.
  if (!pixels || size == 0 || size != QORPixelImage::GetByteCount(width, height, format)) return false;
  if (!CanCopyBlocks(image)) return false;
  std::memcpy(texels, pixels, size);
  // Flipped after the copy and in the texture's memory, so the image itself is not modified.
  if (_IsCompressedFormat(format) && image.GetDXTnLineProgression() != 0)
    VKL::vDDSImage::flip(texels, width, height, 1, size,
                         IVisTextureUtils::ConvertFormatToDDS(_ConvertFormat(format)), true);
  return true;
}

IVisTextureFormat::Type VisTexture::_ConvertFormat(const QORPixelImageFormat& format) {
  switch (format) {
    case BILEVEL:
    case BADFORMAT:
      return IVisTextureFormat::eUndefined;
    case RGB_S3TC_DXT1:
      return IVisTextureFormat::eDXT1;
    case R_16f:
      return IVisTextureFormat::eR16F;
    default:
      // Searches the opposite conversion for the first texture format that maps to this pixel
      // format. Where several do, the lowest enumerator wins; the cases above bypass the search
      // and fix their answer.
      for (int texture = IVisTextureFormat::eL8; texture <= IVisTextureFormat::eRGBA32F; ++texture)
        if (const auto type = static_cast<IVisTextureFormat::Type>(texture);
            IVisTextureUtils::ConvertFormatTo_QORPixelImage(type) == format)
          return type;
      return IVisTextureFormat::eUnknownFormat;
  }
}

void VisTexture::GetMipMapDimensions(unsigned level, unsigned width, unsigned height, unsigned& levelWidth,
                                     unsigned& levelHeight, bool isCompressed) {
  unsigned depth;
  GetMipMapDimensions(level, width, height, 1, levelWidth, levelHeight, depth, isCompressed);
}

// A compressed 16 × 16 texture is 2 × 2 at level 3 and is reported as 4 × 4. The lower limit
// applies to the depth as well, which the overload without depth discards.
void VisTexture::GetMipMapDimensions(unsigned level, unsigned width, unsigned height, unsigned depth,
                                     unsigned& levelWidth, unsigned& levelHeight, unsigned& levelDepth,
                                     bool isCompressed) {
  vTextureUtils::ComputeImageSize(width, height, depth, level, &levelWidth, &levelHeight, &levelDepth);
  if (!isCompressed) return;
  for (unsigned* const size : {&levelWidth, &levelHeight, &levelDepth}) *size = std::max(*size, 4u);
}

// The count is both input and output. DXT1 with 16 × 16, a first size of 128 and 5 levels adds 128
// + 32 + 8 = 168 and stops at side 4, because the next side of 2 would be less than a block: the
// count becomes 3. Uncompressed chains stop when the shorter side reaches 1.
unsigned VisTexture::_TextureWithMipSize(unsigned width, unsigned height, unsigned firstSize,
                                         bool isCompressed, unsigned& levelCount) {
  unsigned total = 0, side = std::min(width, height), size = firstSize;
  for (unsigned level = 0; level < levelCount; ++level, side /= 2, size /= 4) {
    total += size;
    if (side >= 2 && !(isCompressed && side / 2 < 4)) continue;
    levelCount = level + 1;
    break;
  }
  return total;
}

// Deleted on the spot only if the scheduler does not take the texture over; after a true result it
// must not be touched here.
void VisTexture::_Destroy() {
  if (!QORVisualizationScheduler::DestroyIVisTexture(this)) delete this;
}

VisTexture::VisTexture(const IVisTextureHeader& header, CPUData* data) : m_content{header, data, {}} {}

// A file that can't be loaded is reported and changes nothing. The read-only flag is not
// consulted, since it concerns images and not a reload from a file.
void VisTexture::Update(const char* fileName, VKL::EUsageFormat usage, bool) {
  VKL::vBasisImage image;
  if (!fileName) return;
  if (!image.load(fileName)) {
    QORReportNotRead(fileName, "A texture is renewed only from Basis and KTX2 files");
    return;
  }
  UpdateBasisCPUData(m_content, image, usage);
  VisTextureUsers::TellNewTexels(*this);
}

void VisTexture::Update(const IVisTextureUpdateData& update) {
  if (!update.texels || (!m_content.data && (!update.redefine || m_isReadOnly))) return;
  IVisTextureHeader& header = m_content.header;
  // A request to redefine with the same size, format and depth is handled as an ordinary write,
  // which keeps the levels and the type that the texture has.
  const bool isRedefined =
      update.redefine && !(HaveSameImages(update.header, header) && update.header.depth == header.depth);
  if (isRedefined) {
    IVisTextureHeader newHeader = update.header;
    newHeader.type = newHeader.depth > 1 ? IVisTextureType::eTexture3D : IVisTextureType::eTexture2D;
    newHeader.mipmapLevelCount = 1;
    const uint64_t size = GetDataSize(newHeader, 0);
    // The buffer may be larger than the new texture needs, but not smaller. The check comes before
    // the header changes, so a refusal leaves the texture intact.
    if (update.firstMipLevel != 0 || size == 0 || size > update.size) return;
    if (!m_content.data) m_content.data = new CPUData;
    header = newHeader;
    // The caller's buffer is adopted without a copy. A later write through PrepareTexels separates
    // the two if they still share it.
    m_content.data->texels = update.texels;
    m_content.data->texelByteCount = update.size;
    m_content.data->TexelsChanged();
    return VisTextureUsers::TellNewTexels(*this);
  }

  // Gives the end of a range, cut at what exists: first 2 and count 5 of 4 levels end at 4. The
  // first index is widened to 64 bits so that the sum can't wrap around.
  const auto getEnd = [](uint64_t first, uint32_t count, uint64_t all) {
    return count == IVisTextureUpdateData::All ? all : std::min(first + count, all);
  };
  const uint64_t levelEnd = getEnd(update.firstMipLevel, update.mipLevelCount, header.mipmapLevelCount);
  const uint64_t layerEnd = getEnd(update.firstLayer, update.layerCount, GetImageCount(header));
  if (update.firstMipLevel >= levelEnd || update.firstLayer >= layerEnd) return;
  // Must be asked before PrepareTexels, which would create zeroed texels and hide that there were
  // none. A texture without texels has to be started at level 0.
  const bool hasTexels = m_content.data && m_content.data->texels;
  if ((!hasTexels && update.firstMipLevel != 0) || !PrepareTexels()) return;
  const uint8_t* source = update.texels.get();
  uint64_t left = update.size;
  // The source holds the chosen layers of one level, then those of the next, without gaps. The
  // loop stops at the first level that the source or the texture can't cover in full; levels
  // written before it stay.
  for (unsigned level = update.firstMipLevel; level < levelEnd; ++level) {
    const auto [offset, imageSize] = GetDataOffsetAndSize(header, level, update.firstLayer);
    const uint64_t size = imageSize * (layerEnd - update.firstLayer);
    if (size > left || offset + size > m_content.data->texelByteCount) break;
    std::memcpy(m_content.data->texels.get() + offset, source, size);
    source += size, left -= size;
  }
  VisTextureUsers::TellNewTexels(*this);
}

// No byte count comes with the pointer, so the caller must provide as many bytes as PlaceImage
// computes for the image. If the image redefines the texture, the number of levels is kept.
void VisTexture::Update(const void* texels, IVisTextureFormat::Type format, unsigned width, unsigned height,
                        unsigned layer, unsigned mipLevel, bool, bool) {
  if (!texels) return;
  const unsigned levelCount = std::max(m_content.header.mipmapLevelCount, 1u);
  const auto [place, size] = PlaceImage(format, width, height, layer, mipLevel, levelCount);
  if (!place) return;
  std::memcpy(place, texels, size);
  VisTextureUsers::TellNewTexels(*this);
}

void VisTexture::Update(const QORPixelImage* image, unsigned layer, bool, bool) {
  // Pixels are asked for before PlaceImage, because that may already redefine the texture and zero
  // its texels.
  if (!image || !GetPixels(*image)) return;
  int width, height;
  image->GetSize(width, height);
  const auto [place, size] = PlaceImage(_ConvertFormat(image->GetFormat()), width, height, layer, 0, 1);
  if (!place) return;
  CopyPixels(*image, place, size);
  VisTextureUsers::TellNewTexels(*this);
}

std::pair<uint8_t*, uint64_t> VisTexture::PlaceImage(IVisTextureFormat::Type format, unsigned width,
                                                     unsigned height, unsigned layer, unsigned mipLevel,
                                                     unsigned levelCount) {
  if (m_isReadOnly) return {};
  // A reference on purpose: after Redefine it shows the new header, from which size and offset are
  // computed below.
  const IVisTextureHeader& header = m_content.header;
  // Layers count from 1, and 0 also means the first one: layers 0 and 1 give index 0, layer 3
  // gives index 2.
  const unsigned index = layer > 0 ? layer - 1 : 0;
  unsigned levelWidth, levelHeight, levelDepth;
  vTextureUtils::ComputeImageSize(header.width, header.height, header.depth, mipLevel, &levelWidth,
                                  &levelHeight, &levelDepth);
  // Small levels of compressed textures may come in the size of their block.
  const unsigned least = _IsCompressedFormat(format) ? 4 : 1;
  const auto matches = [least](unsigned size, unsigned levelSize) {
    return size == levelSize || size == std::max(levelSize, least);
  };
  // In a volume the index selects a slice, and a level has fewer of them than the header says:
  // with a depth of 8, level 2 has 2.
  const bool fits = format == header.format && matches(width, levelWidth) && matches(height, levelHeight) &&
                    index < (IsVolume(header) ? levelDepth : GetImageCount(header)) &&
                    mipLevel < header.mipmapLevelCount && m_content.data && m_content.data->texels;
  if (!fits) {
    // The depth grows to reach the index but never shrinks. Writing layer 3 of a one-layer texture
    // makes it 3 deep and keeps the old layer if size and format agree; a write to the first image
    // starts over with zeros.
    const unsigned depth = std::max(index + 1, header.depth);
    if (mipLevel != 0 ||
        !Redefine({width, height, depth, IVisTextureType::eTexture2D, levelCount, format}, index > 0))
      return {};
  }
  // Comes before any pointer is taken, since it may move the texels to another buffer.
  if (!PrepareTexels()) return {};
  // Computed with depth 1 to get a single slice; for a volume GetDataOffsetAndSize would give the
  // size of the whole level.
  const uint64_t size = vTextureUtils::ComputeImageSizeInBytes(
      header.width, header.height, 1, mipLevel, IVisTextureUtils::ConvertFormatTo_vTexture(format));
  const uint64_t offset = GetDataOffsetAndSize(header, mipLevel, 0).first + index * size;
  if (size == 0 || offset + size > m_content.data->texelByteCount) return {};
  return {m_content.data->texels.get() + offset, size};
}

bool VisTexture::Redefine(const IVisTextureHeader& header, bool keepsImages) {
  const uint64_t size = GetDataSize(header, kAllMipLevels);
  const IVisTextureHeader oldHeader = m_content.header;
  // Holds the old texels while Allocate replaces them, or there would be nothing left to copy
  // from. Their size is read now for the same reason.
  const VKL::vSharedBytes oldTexels = m_content.GetTexels();
  const uint64_t oldSize = oldTexels ? m_content.data->texelByteCount : 0;
  if (size == 0 || !m_content.Allocate(size)) return false;
  m_content.header = header;
  if (!keepsImages || !HaveSameImages(header, oldHeader)) return true;
  const unsigned levelCount = std::min(header.mipmapLevelCount, oldHeader.mipmapLevelCount);
  // Each level is copied on its own because its start moves when layers are added: going from 2 to
  // 3 layers, level 1 begins after three images instead of two. The smaller of the two level sizes
  // is copied, and the added layer stays zero.
  for (unsigned level = 0; level < levelCount; ++level) {
    const uint64_t from = GetDataOffsetAndSize(oldHeader, level, 0).first;
    const uint64_t count = std::min(GetDataSize(oldHeader, level), GetDataSize(header, level));
    if (from + count > oldSize) break;
    std::memcpy(m_content.data->texels.get() + GetDataOffsetAndSize(header, level, 0).first,
                oldTexels.get() + from, count);
  }
  return true;
}

bool VisTexture::PrepareTexels() {
  if (!m_content.data || !m_content.data->texels) {
    const uint64_t size = GetDataSize(m_content.header, kAllMipLevels);
    return size > 0 && m_content.Allocate(size);
  }
  // The caller is about to write, so the cached results are dropped here. On the path above
  // Allocate does it.
  m_content.data->TexelsChanged();
  return m_content.MakePrivate();
}

// A volume reports its depth in size[2] and in the result. Layers appear in the result alone: 5
// layers return 5 with size[2] at 0, and a cube map of depth 2 returns 12.
unsigned VisTexture::GetSize(unsigned size[3]) const {
  const IVisTextureHeader& header = m_content.header;
  size[0] = size[1] = size[2] = 0;
  if (header.type <= IVisTextureType::eTextureCube) size[0] = header.width, size[1] = header.height;
  if (IsVolume(header)) size[2] = header.depth;
  return GetFaceCount(header) * std::max(header.depth, 1u);
}

unsigned VisTexture::GetSizeInBytes(unsigned mipLevel) const {
  const uint64_t size = GetDataSize(m_content.header, mipLevel);
  // A size that does not fit into unsigned is answered with 0 rather than a wrapped, plausible
  // number.
  return size <= std::numeric_limits<unsigned>::max() ? static_cast<unsigned>(size) : 0;
}

// Returns an empty range unless the requested bytes lie wholly within the texels. For all levels
// the offset stays 0. The range owns a reference, so its texels last as long as it does.
VisTexture::Range VisTexture::FindTexels(unsigned mipLevel) const {
  const IVisTextureHeader& header = m_content.header;
  Range range{m_content.GetTexels()};
  if (!range.texels || (mipLevel != kAllMipLevels && mipLevel >= header.mipmapLevelCount)) return {};
  if (mipLevel != kAllMipLevels) range.offset = GetDataOffsetAndSize(header, mipLevel, 0).first;
  range.size = GetDataSize(header, mipLevel);
  if (range.size == 0 || range.offset + range.size > m_content.data->texelByteCount) return {};
  return range;
}

// Goes through FindTexels, so a chain that is not complete in memory gives null, like a texture of
// another class.
VKL::vSharedBytes VisTexture::GetSharedTexels(const IVisTexture& texture) {
  const auto* const inMemory = dynamic_cast<const VisTexture*>(&texture);
  return inMemory ? inMemory->FindTexels(kAllMipLevels).texels : nullptr;
}

void* VisTexture::GetData(unsigned mipLevel, bool) const {
  // The whole chain is served by GetRawData instead.
  if (mipLevel == kAllMipLevels) return nullptr;
  const Range range = FindTexels(mipLevel);
  return range.texels ? Copy(range.texels.get() + range.offset, range.size) : nullptr;
}

void* VisTexture::GetRawData() const {
  const Range range = FindTexels(kAllMipLevels);
  return range.texels ? Copy(range.texels.get(), range.size) : nullptr;
}

IVisTextureData VisTexture::GetMipData(unsigned mipLevel) const {
  const Range range = FindTexels(mipLevel);
  if (!range.texels) return {};
  VKL::vSharedBytes copy = VKL::AllocateSharedBytes(range.size);
  if (!copy) return {};
  std::memcpy(copy.get(), range.texels.get() + range.offset, range.size);
  const bool isWhole = mipLevel == kAllMipLevels;
  // The whole chain is described as starting at level 0 with the full count, a single level by its
  // own number and a count of 1.
  return {std::move(copy), range.size, isWhole ? 0 : mipLevel,
          isWhole ? m_content.header.mipmapLevelCount : 1};
}

bool VisTexture::IsEqual(const IVisTexturePtr& other) const {
  return other && IsEqual(*other);
}

bool VisTexture::IsEqual(const IVisTexture& other) const {
  if (this == &other) return true;
  const auto* const texture = dynamic_cast<const VisTexture*>(&other);
  if (!texture) return false;
  const CPUData *const data = m_content.data, *const otherData = texture->m_content.data;
  // Shared data settles it without a look at the texels, and so does the lack of data on both
  // sides.
  if (data == otherData) return true;
  const IVisTextureHeader &header = m_content.header, &otherHeader = texture->m_content.header;
  if (header.width != otherHeader.width || header.height != otherHeader.height ||
      header.depth != otherHeader.depth)
    return false;
  if (!data || !otherData) return true;
  // Uses hashes that are already there but computes none. Different ones prove a difference; equal
  // ones still need the comparison of bytes below.
  if (data->isHashValid && otherData->isHashValid && data->hash != otherData->hash) return false;
  if (data->texelByteCount != otherData->texelByteCount) return false;
  const VKL::vSharedBytes texels = m_content.GetTexels(), otherTexels = texture->m_content.GetTexels();
  if (!texels || !otherTexels) return texels == otherTexels;
  return texels == otherTexels || std::memcmp(texels.get(), otherTexels.get(), data->texelByteCount) == 0;
}

// Pictures often bring an alpha that hides nothing. Only plain texels are searched for it, and once.
bool VisTexture::IsTransparent() const {
  const IVisTextureFormat::Type format = m_content.header.format;
  if (m_isOpaque || !m_content.data || !IVisTextureUtils::HasAlpha(format)) return false;
  // Other formats with alpha are reported as transparent without a search.
  if (format != IVisTextureFormat::eRGBA8 && format != IVisTextureFormat::eLA8) return true;
  CPUData& data = *m_content.data;
  if (!data.isSearched) {
    const VKL::vSharedBytes texels = m_content.GetTexels();
    if (!texels) return true;
    const unsigned size = IVisTextureUtils::GetBytesPerTexel(format);
    uint8_t common = 255;
    // Alpha is the last byte of a texel: offsets 3, 7, 11 for RGBA8 and 1, 3, 5 for LA8. The AND
    // stays 255 just when every alpha is 255; a single 254 clears a bit. Every level is included.
    for (uint64_t i = size - 1; i < data.texelByteCount; i += size) common &= texels[i];
    data.hasClearTexels = common != 255;
    // Set after the result, so that a thread which finds the flag set reads a finished answer.
    data.isSearched = true;
  }
  return data.hasClearTexels;
}

bool VisTexture::GetHeader(IVisTextureHeader& header) const {
  header = m_content.header;
  return true;
}

IVisTexture::ETextureFileType VisTexture::GetTextureFileType() const {
  return m_content.data ? m_content.data->fileType : eNoFile;
}

// The pointer belongs to the data and must not be freed by the caller. Without data the file type
// is eNoFile, so the data is not dereferenced then.
const void* VisTexture::GetFileBuffer() const {
  return IsBasisTexture() ? m_content.data->file.get() : nullptr;
}

uint64_t VisTexture::GetFileBufferSize() const {
  return IsBasisTexture() ? m_content.data->fileByteCount : 0;
}

VKL::EUsageFormat VisTexture::GetTextureUsage() const {
  return IsBasisTexture() ? m_content.data->usage : VKL::eUsageNone;
}
