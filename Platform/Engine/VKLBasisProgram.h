#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "Engine/VKLBasisHeader.h"
#include "Engine/VKLTexture.h"

class QORPixelImage;

namespace VKL {

// Encodes and transcodes Basis Universal textures by running `basisu`, the format's own program, where the
// build was told of one. It is the only program that the library starts: by its full path, with fixed
// arguments, in a private directory, and with limits on time and memory. So a file that makes it abort or
// hang costs one texture.
class QOR_EXPORT vBasisProgram {
 public:
  struct Options {
    bool isUASTC = false;  // larger and better than ETC1S
    bool hasMipMaps = false;
    bool isLinear = false;     // else sRGB
    int qualityLevel = 128;    // of ETC1S, 1 to 255
    int compressionLevel = 2;  // with UASTC, 0 to 6
  };
  // Level after level, in each its slices; rows as in the file.
  using Images = std::vector<std::vector<uint8_t>>;

  // That of the build.
  vBasisProgram();
  // A run may take this long, and longer by the number of its texels.
  vBasisProgram(std::string path, std::chrono::milliseconds patience);

  bool IsAvailable() const;
  // A KTX2 file of a picture in bytes; empty when that fails.
  std::vector<uint8_t> EncodeKTX2(const QORPixelImage& image, const Options& options) const;
  // Empty when that fails. Cube maps in KTX2 files only come as RGBA.
  Images Transcode(std::span<const uint8_t> file, const vBasisHeader& header, EUsageFormat usage) const;

 private:
  bool Run(const std::string& directory, std::vector<std::string> arguments, uint64_t texelCount,
           uint64_t texelsPerSecond) const;

  const std::string _path;
  const std::chrono::milliseconds _patience;
};

}  // namespace VKL
