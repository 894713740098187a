/*
 * Converts between textures and the bytes of a Radiance HDR picture, a text header followed by
 * four bytes for each pixel. Writing exports the texture, brings it to floats if need be and
 * encodes it behind the header in one block. Reading takes the header line by line, checks the
 * extents against the bytes that are left, and decodes these into floats for a new texture.
 */
#include "units/RadianceHDR.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <string_view>

#include "Image/QORPixelImage.h"
#include "Image/QORRGBE.h"
#include "System/QORHolder.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/VisTextureFactory.h"

namespace vis::unit {
namespace {

constexpr size_t PixelSize = 4;

// The next one that isn't empty.
std::string_view TakeLine(std::string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of('\n'), text.size()));
  const std::string_view line = text.substr(0, text.find('\n'));
  // Takes no more than one newline behind the line, because pixels follow the last header line and
  // their first byte may be a 10 itself.
  text.remove_prefix(std::min(line.size() + 1, text.size()));
  return line;
}

// The positive number behind the name of an axis, else 0.
int TakeExtent(std::string_view& line, std::string_view axis) {
  const auto skipSpaces = [&] { line.remove_prefix(std::min(line.find_first_not_of(' '), line.size())); };
  skipSpaces();
  if (!line.starts_with(axis)) return 0;
  line.remove_prefix(axis.size());
  skipSpaces();
  int extent = 0;
  // Without digits, or with too large a number, from_chars leaves the 0. From "-Y 512 +X 1024" the
  // axis "-Y" gives 512 and leaves " +X 1024" for the next call.
  line.remove_prefix(std::from_chars(line.data(), line.data() + line.size(), extent).ptr - line.data());
  return std::max(extent, 0);
}

IVisTexturePtr RefuseLine(const char* expectation, std::string_view line) {
  constexpr size_t LongestShown = 200;
  // The line isn't terminated, so its length is passed along, capped because a file without
  // newlines is one long line.
  std::printf("Error: %s, but found this instead:\n%.*s\n", expectation,
              static_cast<int>(std::min(line.size(), LongestShown)), line.data());
  return nullptr;
}

}  // namespace

std::vector<char> BuildRadianceHeader(int width, int height) {
  const std::string header = QORRGBE::MakeHeader(width, height);
  return {header.begin(), header.end()};
}

HRESULT WriteRadianceHDR(const IVisTexturePtr& texture, char*& bytes, uint64_t& size) {
  bytes = nullptr;
  size = 0;
  QORHolder<QORPixelImage> image(texture ? IVisTextureExporter::Export(texture) : nullptr);
  if (image && !image->GetFloatingPixelsToRead()) image.reset(image->Duplicate(RGB_f));
  const float* const pixels = image ? image->GetFloatingPixelsToRead() : nullptr;
  // Nothing to write counts as success, so callers have to look at bytes and not just at the
  // result.
  if (!pixels) return S_OK;
  int width, height;
  image->GetSize(width, height);
  const std::vector<char> header = BuildRadianceHeader(width, height);
  size = header.size() + PixelSize * width * height;
  // The caller owns the block, which has to go back through ::operator delete.
  bytes = static_cast<char*>(::operator new(size));
  char* const block = std::ranges::copy(header, bytes).out;
  const int channels = image->GetBytesPerPixel() / int{sizeof *pixels};
  QORRGBE::EncodePicture(pixels, width, height, channels, reinterpret_cast<unsigned char*>(block));
  return S_OK;
}

std::vector<float> DecodeRadiancePixels(const unsigned char* pixels, int width, int height) {
  std::vector<float> floats(size_t{3} * width * height);
  // The first row in the file becomes the last of the floats: with a height of 2 it goes to y = 1
  // and the second to y = 0.
  for (int y = height - 1; y >= 0; --y, pixels += PixelSize * width)
    QORRGBE::Decode(pixels, width, floats.data() + size_t{3} * width * y);
  return floats;
}

IVisTexturePtr ReadRadianceHDR(const void* bytes, size_t size) {
  if (!bytes || size == 0) return nullptr;
  std::string_view rest(static_cast<const char*>(bytes), size);
  if (const std::string_view line = TakeLine(rest); line != "#?RADIANCE" && line != "#?RGBE")
    return RefuseLine("First line in HDR file needs to be magic token", line);
  if (const std::string_view line = TakeLine(rest); line != QORRGBE::FormatLine)
    return RefuseLine("Second line in HDR file needs to be format specifier", line);
  std::string_view extents = TakeLine(rest);
  // The height must be taken first, as each call eats the front of the line; axes in another order
  // or direction yield 0.
  const int height = TakeExtent(extents, "-Y"), width = TakeExtent(extents, "+X");
  // Multiplied in 64 bits, where two positive ints can't overflow. A picture of 2 by 2 needs at
  // least 16 bytes; this must hold before decoding, which checks nothing.
  if (!width || !height || uint64_t{1} * width * height > rest.size() / PixelSize) {
    std::printf("Error: No valid dimensions found in HDR file\n");
    return nullptr;
  }
  std::vector<float> floats =
      DecodeRadiancePixels(reinterpret_cast<const unsigned char*>(rest.data()), width, height);
  // The image is given a pointer into floats, which is declared earlier and so outlives it.
  const QORHolder<QORPixelImage> image(new QORPixelImage(width, height, RGB_f, floats.data(), QORPixelsKeep));
  return VisTextureFactory::CreateTexture(image.get(), false, true);
}

}  // namespace vis::unit
