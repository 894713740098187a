#pragma once

#include <optional>

#include "Engine/VKLBasisProgram.h"

namespace VKL {

// A Basis Universal or KTX2 file, to be transcoded by vBasisProgram. Without that program, and for damaged
// files, load and isValidHeader refuse with a line in the log; of other files they say nothing.
class QOR_EXPORT vBasisImage {
 public:
  virtual ~vBasisImage() = default;

  bool load(const char* fileName);
  void setBasisFileRawData(const vSharedBytes& bytes, size_t count);
  bool isValidHeader() const { return Check("A texture in memory"); }
  const vSharedBytes& getBasisFileRawData() const { return m_fileBytes; }
  size_t getBasisFileRawDataSize() const { return m_fileSize; }

  virtual unsigned getWidth() const { return m_header.width; }
  virtual unsigned getHeight() const { return m_header.height; }
  virtual unsigned getNumMipLevels() const { return m_header.levelCount; }
  // Layers × faces, or the depth of a volume.
  virtual unsigned getNumSlices() const { return m_header.sliceCount; }
  virtual bool isCubemap() const { return m_header.isCubemap; }
  virtual bool isVolume() const { return m_header.isVolume; }
  virtual bool isEncodedWithYFlip() const { return m_header.isFlipped; }
  virtual bool isKTX2() const { return m_header.isKTX2; }

  // The wanted one, or RGBA where blocks can't be had: of cube maps in KTX2 files, and of images that can't
  // be flipped because their height is no multiple of that of a block.
  EUsageFormat getPossibleUsage(EUsageFormat wanted) const;
  // Of all images of all levels once transcoded.
  virtual size_t getTextureFullSize(EUsageFormat usage) const;
  // One image into the destination, which holds at least its size. The first call transcodes them all.
  virtual bool getImage(unsigned level, unsigned slice, void* destination, EUsageFormat usage,
                        bool flip) const;

 private:
  bool Check(const char* name) const;

  vSharedBytes m_fileBytes;
  size_t m_fileSize = 0;
  vBasisHeader m_header;  // without levels for what isn't such a file
  mutable std::optional<EUsageFormat> m_transcodedUsage;
  mutable vBasisProgram::Images m_images;
};

}  // namespace VKL
