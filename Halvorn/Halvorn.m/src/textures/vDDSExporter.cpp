/*
 * Turns a texture with all its levels into the bytes of a DDS file in one block of memory. Export
 * finds the format in a table, lets a Writer work out the headers, and refuses what they cannot
 * express before it fetches texels or allocates. Writer::Write then puts down the magic word, the
 * headers and the texels, and converts each level in the copy, so the texture keeps its own texels
 * unchanged. The block is sized ahead from GetHeaderSize and VisTexture::GetDataSize, which must
 * agree with what Write puts down.
 */
#include "textures/vDDSExporter.h"

#include <cstring>

#include "Engine/VKLTexture.h"
#include "System/QORCheck.h"
#include "System/QORMemoryGuard.h"
#include "textures/IVisTexturePtr.h"
#include "textures/IVisTextureUtils.h"
#include "textures/VisTexture.h"

namespace {

using Flag = VKL::vDDSFlag;
using VKL::FourCC;
constexpr uint32_t ByCode = Flag::HasFourCC, Colour = Flag::IsRGB,
                   ColourAndAlpha = Flag::IsRGB | Flag::HasAlpha;

// The pixels go into the normal header, extendedCode into dxgiFormat of the extension. A format
// whose pixels carry the code Extended needs both; the others use extendedCode only for arrays of
// cube maps.
struct FileFormat {
  IVisTextureFormat::Type format;
  VKL::vDDSPixelFormat pixels;
  uint32_t extendedCode;  // 0 for none
};
constexpr uint32_t Extended = VKL::CodeDX10;
constexpr FileFormat formats[] = {
    {IVisTextureFormat::eL8, {32, Flag::IsLuminance, 0, 8, 0xFF, 0, 0, 0}, 61},
    {IVisTextureFormat::eRGB8, {32, Colour, 0, 24, 0xFF0000, 0xFF00, 0xFF, 0}, 0},
    {IVisTextureFormat::eRGBA8, {32, ColourAndAlpha, 0, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000}, 28},
    {IVisTextureFormat::eBGRA8, {32, ColourAndAlpha, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000}, 87},
    {IVisTextureFormat::eDXT1, {32, ByCode, FourCC("DXT1"), 0, 0, 0, 0, 0}, 71},
    {IVisTextureFormat::eDXT3, {32, ByCode, FourCC("DXT3"), 0, 0, 0, 0, 0}, 74},
    {IVisTextureFormat::eDXT5, {32, ByCode, FourCC("DXT5"), 0, 0, 0, 0, 0}, 77},
    {IVisTextureFormat::eRGBA16F, {32, ByCode, 113, 0, 0, 0, 0, 0}, 10},
    {IVisTextureFormat::eR32F, {32, ByCode, 114, 0, 0, 0, 0, 0}, 41},
    {IVisTextureFormat::eRGB32F, {32, ByCode, Extended, 0, 0, 0, 0, 0}, 6},
    {IVisTextureFormat::eRGBA32F, {32, ByCode, 116, 32, 0, 0, 0, 0}, 2},
    {IVisTextureFormat::eBC4_UNORM, {32, ByCode, FourCC("BC4U"), 0, 0, 0, 0, 0}, 80},
    {IVisTextureFormat::eBC5_UNORM, {32, ByCode, FourCC("ATI2"), 0, 0, 0, 0, 0}, 83},
    {IVisTextureFormat::eBC6H_UFLOAT, {32, ByCode, Extended, 0, 0, 0, 0, 0}, 95},
    {IVisTextureFormat::eBC7_UNORM, {32, ByCode, Extended, 0, 0, 0, 0, 0}, 98},
    {IVisTextureFormat::eBC7_UNORM_SRGB, {32, ByCode, Extended, 0, 0, 0, 0, 0}, 99},
};

// Null for a format without an entry, which Export refuses.
const FileFormat* FindFormat(IVisTextureFormat::Type format) {
  for (const FileFormat& entry : formats)
    if (entry.format == format) return &entry;
  return nullptr;
}

class Writer {
 public:
  Writer(const IVisTextureHeader& header, const FileFormat& format)
      : m_header(header),
        m_isCube(header.type == IVisTextureType::eTextureCube),
        m_isVolume(header.type == IVisTextureType::eTexture3D) {
    m_file.pixelFormat = format.pixels;
    // Only the extension counts cube maps.
    if (m_isCube && header.depth > 1) m_file.pixelFormat = {32, ByCode, Extended, 0, 0, 0, 0, 0};
    Describe();
    m_extension.dxgiFormat = format.extendedCode;
  }

  // False for what the file has no place for.
  bool IsPossible() const { return !IsExtended() || m_extension.dxgiFormat != 0; }
  // The first 4 bytes are the magic word.
  size_t GetHeaderSize() const { return 4 + sizeof m_file + (IsExtended() ? sizeof m_extension : 0); }

  void Write(const uint8_t* texels, uint8_t* out) const {
    // Moves out on with each record, so the order of the calls is the order in the file. The
    // caller provides room for the headers and all texels.
    const auto put = [&out](const void* record, size_t size) {
      std::memcpy(out, record, size);
      out += size;
    };
    put("DDS ", 4);
    put(&m_file, sizeof m_file);
    if (IsExtended()) put(&m_extension, sizeof m_extension);

    // A face comes with its levels, but layers lie together in their level.
    const unsigned imageCount = static_cast<unsigned>(VisTexture::GetImageCount(m_header));
    const unsigned chainCount = m_isCube ? imageCount : 1;
    for (unsigned chain = 0; chain < chainCount; ++chain) {
      // Faces are reordered within their own cube: chain 8 is the third face of the second cube
      // and takes image 6 + CubeFaceOrder[2].
      const unsigned image = m_isCube ? chain - chain % 6 + VKL::CubeFaceOrder[chain % 6] : 0;
      for (unsigned level = 0; level < m_header.mipmapLevelCount; ++level) {
        const auto [offset, imageSize] = VisTexture::GetDataOffsetAndSize(m_header, level, image);
        // The size from VisTexture is that of one image. Without cube maps the layers of a level
        // go out in one piece: 4 layers of 1024 bytes make 4096.
        const uint64_t size = imageSize * (imageCount / chainCount);
        put(texels + offset, size);
        // The level just written begins at out - size, because put has already moved out past it.
        Convert(out - size, size, level, imageCount / chainCount);
      }
    }
  }

 private:
  // The code in the pixel format alone decides, so GetHeaderSize, Write and IsPossible agree on
  // the extension. For eRGB8 there is no extended code: a single cube map of it can be written, an
  // array of them is refused.
  bool IsExtended() const { return m_file.pixelFormat.fourCC == Extended; }

  void Describe() {
    const bool hasLevels = m_header.mipmapLevelCount > 1;
    const bool isDXT1 = m_header.format == IVisTextureFormat::eDXT1;
    m_file.size = sizeof m_file;
    m_file.flags = Flag::Always | (hasLevels ? Flag::HasLevels : 0) | (m_isVolume ? Flag::HasDepth : 0) |
                   (isDXT1 ? Flag::HasLinearSize : 0);
    m_file.height = m_header.height;
    m_file.width = m_header.width;
    if (isDXT1 || m_header.format == IVisTextureFormat::eRGBA32F)
      m_file.pitchOrLinearSize = VKL::vTextureUtils::ComputeImageSizeInBytes(
          m_header.width, m_header.height, 1, 0, IVisTextureUtils::ConvertFormatTo_vTexture(m_header.format));
    m_file.depth = m_header.depth;
    m_file.mipMapCount = m_header.mipmapLevelCount;
    const bool hasSeveral = hasLevels || m_isVolume || m_isCube;
    m_file.caps = Flag::IsTexture | (hasLevels ? Flag::HasMipMaps : 0) | (hasSeveral ? Flag::IsComplex : 0);
    m_file.caps2 = m_isCube ? Flag::IsCubemap | Flag::AllFaces : m_isVolume ? Flag::IsVolume : 0;
    m_extension.resourceDimension = m_isVolume ? Flag::DimensionVolume : Flag::DimensionPicture;
    m_extension.miscFlag = m_isCube ? Flag::MiscCubemap : 0;
    // Counts whole cubes, not faces, although Write goes through the faces one by one.
    m_extension.arraySize = m_isCube && m_header.depth > 1 ? m_header.depth : 1;
  }

  // Files begin with the top row, and have blue first where there is no alpha.
  void Convert(uint8_t* texels, uint64_t size, unsigned level, unsigned imageCount) const {
    const VKL::SUPPORTED_FORMAT::Type format = IVisTextureUtils::ConvertFormatToDDS(m_header.format);
    unsigned width, height, depth;
    VKL::vTextureUtils::ComputeImageSize(m_header.width, m_header.height, m_isVolume ? m_header.depth : 1,
                                         level, &width, &height, &depth);
    // Layers are treated as slices, so one call flips them all: level 1 of a 64 x 64 picture with
    // 4 layers is 32 x 32 with depth 4.
    depth *= imageCount;
    // Relies on the order of the enumeration: formats from BC6H_SFLOAT on keep the row order of
    // the texture. Blocks of BC6H and BC7 cannot be mirrored by just moving their index rows, as
    // those of DXT1 can.
    const bool canBeFlipped = format < VKL::SUPPORTED_FORMAT::BC6H_SFLOAT;
    if (canBeFlipped)
      VKL::vDDSImage::flip(texels, width, height, depth, size, format,
                           IVisTextureUtils::IsCompressed(m_header.format));
    if (m_header.format == IVisTextureFormat::eRGB8)
      VKL::vDDSImage::convert_texture_pixel(texels, width, height, depth, size, m_file.pixelFormat, 3);
  }

  const IVisTextureHeader m_header;
  const bool m_isCube;
  const bool m_isVolume;
  VKL::vDDSHeader m_file{};
  VKL::vDDSHeaderDX10 m_extension{};
};

}  // namespace

// Sets bytes and size only on success. The block comes from QORMemoryGuard::Allocate and then
// belongs to the caller.
HRESULT vDDSExporter::Export(const IVisTexturePtr& texture, char*& bytes, uint64_t& size) {
  IVisTextureHeader header;
  if (!texture) Check_Pointer_Failed__("m_pSrcTexture", __FILE__, __LINE__, "IVisTexture is NULL");
  if (!texture || !texture->GetHeader(header)) return E_FAIL;
  const FileFormat* const format = FindFormat(header.format);
  if (!QORCheckPointer(format)) return E_FAIL;
  const Writer writer(header, *format);
  const uint64_t dataSize = VisTexture::GetDataSize(header, IVisTexture::kAllMipLevels);
  if (!QORCheckTrue(dataSize > 0) || !QORCheckTrue(writer.IsPossible())) return E_FAIL;

  const IVisTextureData data = texture->GetMipData(IVisTexture::kAllMipLevels);
  // Write takes offsets and sizes from the header alone, so data shorter than the header promises
  // has to stop here.
  if (data.size < dataSize) return E_FAIL;
  const uint64_t fileSize = writer.GetHeaderSize() + dataSize;
  auto* const file = static_cast<uint8_t*>(QORMemoryGuard::Allocate(fileSize));
  if (!file) return E_FAIL;
  writer.Write(data.texels.get(), file);
  bytes = reinterpret_cast<char*>(file);
  size = fileSize;
  return S_OK;
}
