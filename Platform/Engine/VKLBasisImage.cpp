/*
 * Holds the bytes of a texture file beside its parsed header and hands out transcoded images one
 * at a time. Setting new bytes renews size and header together and drops the claim to earlier
 * results; sizes and possible formats are then answered from the header alone. getImage keeps the
 * transcoded images of one usage, so alternating between usages transcodes again each time. This
 * cache changes inside a const method without a lock, so threads sharing an object must take
 * turns.
 */
#include "Engine/VKLBasisImage.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "Engine/VKLKernel.h"
#include "System/QORFiles.h"

namespace VKL {
namespace {

struct Format {
  vTextureFormat::Type ofTextures;
  SUPPORTED_FORMAT::Type ofFiles;
};

// The usage itself is the index, so the rows must keep the order of the enum; values outside its
// range get the row of eUsageNone.
Format GetFormat(EUsageFormat usage) {
  constexpr Format Formats[] = {
      {vTextureFormat::RGBA8, SUPPORTED_FORMAT::RGBA8},   {vTextureFormat::DXT1, SUPPORTED_FORMAT::DXT1},
      {vTextureFormat::DXT5, SUPPORTED_FORMAT::DXT5},     {vTextureFormat::DXT5, SUPPORTED_FORMAT::DXT5},
      {vTextureFormat::BC5, SUPPORTED_FORMAT::BC5_UNORM}, {vTextureFormat::BC4, SUPPORTED_FORMAT::BC4_UNORM}};
  return Formats[usage >= eUsageNone && usage <= eUsageGrayscale ? usage : eUsageNone];
}

}  // namespace

bool vBasisImage::load(const char* fileName) {
  std::vector<char> content;
  // The short look at the signature spares reading other files whole. Up to the copy below, a
  // failure leaves the former content in place.
  if (!vBasisHeader::HasSignature(fileName) || QORReadFile(fileName, content) != 0) return false;
  const vSharedBytes bytes = AllocateSharedBytes(content.size());
  if (!bytes) return false;
  std::memcpy(bytes.get(), content.data(), content.size());
  setBasisFileRawData(bytes, content.size());
  return Check(fileName);
}

void vBasisImage::setBasisFileRawData(const vSharedBytes& bytes, size_t count) {
  m_fileBytes = bytes;
  m_fileSize = bytes ? count : 0;
  // Bytes that can't be read give a default header, whose 0 levels make Check and getImage refuse.
  m_header = vBasisHeader::Read({bytes.get(), m_fileSize}).value_or(vBasisHeader());
  m_transcodedUsage.reset();
}

bool vBasisImage::Check(const char* name) const {
  if (!vBasisHeader::HasSignature({m_fileBytes.get(), m_fileSize})) return false;
  const char* const fault = !vBasisProgram().IsAvailable()
                                ? "Basis Universal and KTX2 textures are not supported"
                            : !m_header.levelCount ? "the texture is damaged, or its kind is not supported"
                                                   : nullptr;
  if (fault) LogDefault(vLogLevel_Error, "%s: %s", name, fault);
  return !fault;
}

EUsageFormat vBasisImage::getPossibleUsage(EUsageFormat wanted) const {
  constexpr unsigned BlockHeight = 4;
  if (m_header.isKTX2 && m_header.isCubemap) return eUsageNone;
  for (unsigned level = 0; level < m_header.levelCount && !m_header.isFlipped; ++level) {
    const unsigned height = m_header.GetHeight(level);
    // With two levels, a height of 100 gives 100 and 50, and 50 leaves 2 rows over, so blocks are
    // ruled out; 64 passes down to 1, since heights up to 4 fit in one block. Files whose rows
    // already go up skip this test.
    if (height > BlockHeight && height % BlockHeight != 0) return eUsageNone;
  }
  return wanted;
}

size_t vBasisImage::getTextureFullSize(EUsageFormat usage) const {
  size_t size = 0;
  for (unsigned level = 0; level < m_header.levelCount; ++level) {
    // A volume of 16 slices counts 4 at level 2, and at least 1 at any level; layers and faces
    // don't shrink.
    const size_t slices =
        m_header.isVolume ? std::max(m_header.sliceCount >> level, 1u) : m_header.sliceCount;
    size += slices * vTextureUtils::ComputeImageSizeInBytes(m_header.width, m_header.height, 1, level,
                                                            GetFormat(usage).ofTextures);
  }
  return size;
}

bool vBasisImage::getImage(unsigned level, unsigned slice, void* destination, EUsageFormat usage,
                           bool flip) const {
  if (level >= m_header.levelCount || slice >= m_header.sliceCount) return false;
  // Files keep all slices of a volume at every level, textures half of those before.
  if (m_header.isVolume) slice = std::min(slice << level, m_header.sliceCount - 1);
  // The usage is recorded before the attempt, so a failed transcoding is logged once and not
  // repeated until another usage or new bytes come.
  if (std::exchange(m_transcodedUsage, usage) != usage) {
    m_images = vBasisProgram().Transcode({m_fileBytes.get(), m_fileSize}, m_header, usage);
    if (m_images.empty()) LogDefault(vLogLevel_Error, "A Basis Universal texture could not be transcoded");
  }
  if (m_images.empty()) return false;
  // Images lie level by level: with 6 slices, slice 3 of level 2 is image 15.
  const std::vector<uint8_t>& image = m_images[level * m_header.sliceCount + slice];
  std::memcpy(destination, image.data(), image.size());
  const SUPPORTED_FORMAT::Type format = GetFormat(usage).ofFiles;
  if (flip) {
    // Only the copy is turned over; the kept image stays as transcoded for later calls with either
    // flip.
    vDDSImage::flip(destination, m_header.GetWidth(level), m_header.GetHeight(level), 1, image.size(), format,
                    format != SUPPORTED_FORMAT::RGBA8);
  }
  return true;
}

}  // namespace VKL
