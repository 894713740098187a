/*
 * Unpacks the largest picture of a block-compressed texture into an ordinary image, and copies
 * half floats and volumes as they are. ReadFirstPicture finds the row of BlockFormats for the
 * texture, checks the amount of data and makes the image; Decode then walks over the blocks of 4
 * by 4 texels and places what the row's decoder returns. Each decoder gets its own Bits, which
 * hands out the block from its lowest bit upwards. The order of the Take calls is therefore the
 * layout of the format: one call moved or left out shifts all fields after it.
 */
#include "SoftBlocks.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <ranges>
#include <string_view>

#include "Image/QORPixelImage.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureUtils.h"

namespace SoftBlocks {
namespace {

// Texels run row by row, four channels each. They are wider than a byte because BC6H leaves 16
// bits in a channel.
constexpr unsigned Side = 4, Count = Side * Side;
using Texels = unsigned[Count][4];

// Of a block, from the lowest.
class Bits {
 public:
  // A block of 8 bytes fills the lower half and the rest stays zero. The first byte has to land in
  // the lowest bits, which holds on little-endian machines; size may be 16 at most.
  Bits(const uint8_t* block, size_t size) { std::memcpy(&_bits, block, size); }
  // Removes the lowest bits and returns them: of 10110, Take(3) returns 110 and leaves 10. Take(0)
  // returns 0 and removes nothing, which the decoders use for fields that a mode lacks. The mask
  // needs a count below 32.
  unsigned Take(unsigned count) {
    const unsigned value = static_cast<unsigned>(_bits) & ((1u << count) - 1);
    return _bits >>= count, value;
  }

 private:
  __uint128_t _bits = 0;
};

// Takes 64 bits in all, two ends of 8 and sixteen indices of 3, so that DecodeBC5 can call it
// twice on one reader.
void DecodeChannel(Bits& bits, Texels& texels, int channel) {
  // The order of the ends chooses the palette. With first > last there are six values between
  // them; otherwise four, and the entries 6 and 7 keep 0 and 255.
  const unsigned first = bits.Take(8), last = bits.Take(8), steps = first > last ? 7 : 5;
  unsigned palette[8] = {first, last, 0, 0, 0, 0, 0, 255};
  // Rounds to the nearest: ends 200 and 60 make 7 steps, and i = 1 gives (6 * 200 + 60 + 3) / 7 =
  // 180.
  for (unsigned i = 1; i < steps; ++i) palette[i + 1] = ((steps - i) * first + i * last + steps / 2) / steps;
  for (auto& texel : texels) texel[channel] = palette[bits.Take(3)];
}

void DecodeBC4(Bits bits, Texels& texels) {
  DecodeChannel(bits, texels, 0);
}

void DecodeBC5(Bits bits, Texels& texels) {
  constexpr float Half = 127.5f;
  DecodeChannel(bits, texels, 0);
  DecodeChannel(bits, texels, 1);
  for (auto& texel : texels) {
    const float x = texel[0] / Half - 1, y = texel[1] / Half - 1;
    // The normal has length 1, so z follows from x and y. Rounding or filtering can make x and y
    // too long together, and max keeps the root from a negative number: 255 and 255 give z = 0,
    // stored as 128.
    texel[2] = std::lround(Half + Half * std::sqrt(std::max(1 - x * x - y * y, 0.0f)));
  }
}

// The ways in which BC6H and BC7 divide a block: the subset of each texel, in one bit or two, and the texels
// of the later subsets whose index lacks its highest bit, as that of texel 0 does.
constexpr uint16_t Halves[64] = {
    0xCCCC, 0x8888, 0xEEEE, 0xECC8, 0xC880, 0xFEEC, 0xFEC8, 0xEC80, 0xC800, 0xFFEC, 0xFE80, 0xE800, 0xFFE8,
    0xFF00, 0xFFF0, 0xF000, 0xF710, 0x008E, 0x7100, 0x08CE, 0x008C, 0x7310, 0x3100, 0x8CCE, 0x088C, 0x3110,
    0x6666, 0x366C, 0x17E8, 0x0FF0, 0x718E, 0x399C, 0xAAAA, 0xF0F0, 0x5A5A, 0x33CC, 0x3C3C, 0x55AA, 0x9696,
    0xA55A, 0x73CE, 0x13C8, 0x324C, 0x3BDC, 0x6996, 0xC33C, 0x9966, 0x0660, 0x0272, 0x04E4, 0x4E40, 0x2720,
    0xC936, 0x936C, 0x39C6, 0x639C, 0x9336, 0x9CC6, 0x817E, 0xE718, 0xCCF0, 0x0FCC, 0x7744, 0xEE22};
constexpr uint32_t Thirds[64] = {
    0xAA685050, 0x6A5A5040, 0x5A5A4200, 0x5450A0A8, 0xA5A50000, 0xA0A05050, 0x5555A0A0, 0x5A5A5050,
    0xAA550000, 0xAA555500, 0xAAAA5500, 0x90909090, 0x94949494, 0xA4A4A4A4, 0xA9A59450, 0x2A0A4250,
    0xA5945040, 0x0A425054, 0xA5A5A500, 0x55A0A0A0, 0xA8A85454, 0x6A6A4040, 0xA4A45000, 0x1A1A0500,
    0x0050A4A4, 0xAAA59090, 0x14696914, 0x69691400, 0xA08585A0, 0xAA821414, 0x50A4A450, 0x6A5A0200,
    0xA9A58000, 0x5090A0A8, 0xA8A09050, 0x24242424, 0x00AA5500, 0x24924924, 0x24499224, 0x50A50A50,
    0x500AA550, 0xAAAA4444, 0x66660000, 0xA5A0A5A0, 0x50A050A0, 0x69286928, 0x44AAAA44, 0x66666600,
    0xAA444444, 0x54A854A8, 0x95809580, 0x96969600, 0xA85454A8, 0x80959580, 0xAA141414, 0x96960000,
    0xAAAA1414, 0xA05050A0, 0xA0A5A5A0, 0x96000000, 0x40804080, 0xA9A8A9A8, 0xAAAAAA44, 0x2A4A5254};
constexpr uint8_t SecondOfTwo[64] = {15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15,
                                     15, 2,  8,  2,  2,  8,  8,  15, 2,  8,  2,  2,  8,  8,  2,  2,
                                     15, 15, 6,  8,  2,  8,  15, 15, 2,  8,  2,  2,  2,  15, 15, 6,
                                     6,  2,  6,  8,  15, 15, 2,  2,  15, 15, 15, 15, 15, 2,  2,  15};
constexpr uint8_t SecondOfThree[64] = {3, 3,  15, 15, 8, 3,  15, 15, 8,  8,  6,  6,  6,  5,  3,  3,
                                       3, 3,  8,  15, 3, 3,  6,  10, 5,  8,  8,  6,  8,  5,  15, 15,
                                       8, 15, 3,  5,  6, 10, 8,  15, 15, 3,  15, 5,  15, 15, 15, 15,
                                       3, 15, 5,  5,  5, 8,  5,  10, 5,  10, 8,  13, 15, 12, 3,  3};
constexpr uint8_t ThirdOfThree[64] = {15, 8, 8,  3,  15, 15, 3,  8,  15, 15, 15, 15, 15, 15, 15, 8,
                                      15, 8, 15, 3,  15, 8,  15, 8,  3,  15, 6,  10, 15, 15, 10, 8,
                                      15, 3, 15, 10, 10, 8,  9,  10, 6,  15, 8,  15, 3,  6,  6,  8,
                                      15, 3, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 3,  15, 15, 8};

struct Partition {
  // Thirds has two bits for each texel, so texel 5 is found in bits 10 and 11; Halves has one. An
  // undivided block doesn't look at number.
  unsigned GetSubset(unsigned i) const {
    return subsets == 3 ? Thirds[number] >> 2 * i & 3 : subsets == 2 ? Halves[number] >> i & 1 : 0;
  }
  // Reads the index of each texel, as 64ths of the way from one end of its subset to the other.
  void ReadWeights(Bits& bits, unsigned width, unsigned (&weights)[Count]) const {
    const unsigned most = (1u << width) - 1;
    for (unsigned i = 0; i < Count; ++i) {
      // The missing highest bit counts as 0, and one bit less is read. Taking the full width here
      // would shift the indices of all later texels.
      const bool isShort = i == 0 || (subsets == 2 && i == SecondOfTwo[number]) ||
                           (subsets == 3 && (i == SecondOfThree[number] || i == ThirdOfThree[number]));
      // With a width of 2, the indices 0 to 3 become 0, 21, 43 and 64, so that the last one
      // reaches the other end exactly.
      weights[i] = (64 * bits.Take(width - isShort) + most / 2) / most;
    }
  }

  unsigned subsets, number;
};

// Adding 32 rounds to the nearest: Mix(10, 20, 21) is (43 * 10 + 21 * 20 + 32) / 64 = 13. Ends of
// 16 bits don't overflow.
unsigned Mix(unsigned first, unsigned last, unsigned weight) {
  return ((64 - weight) * first + weight * last + 32) / 64;
}

// All but the first are numbers of bits.
constexpr struct {
  // The row is the number of zero bits before the first 1 in the block. lowOfEnd is a lowest bit
  // that each end has for itself, lowOfSubset one that both ends of a subset share. With the bits
  // that tell the mode, each row adds up to 128, less the highest index bits that ReadWeights
  // doesn't read.
  unsigned subsets, partition, rotation, selector, color, alpha, lowOfEnd, lowOfSubset, index, secondIndex;
} BC7Modes[] = {{3, 4, 0, 0, 4, 0, 1, 0, 3, 0}, {2, 6, 0, 0, 6, 0, 0, 1, 3, 0},
                {3, 6, 0, 0, 5, 0, 0, 0, 2, 0}, {2, 6, 0, 0, 7, 0, 1, 0, 2, 0},
                {1, 0, 2, 1, 5, 6, 0, 0, 2, 3}, {1, 0, 2, 0, 7, 8, 0, 0, 2, 2},
                {1, 0, 0, 0, 7, 7, 1, 0, 4, 0}, {2, 6, 0, 0, 5, 5, 1, 0, 2, 0}};

void DecodeBC7(Bits bits, Texels& texels) {
  constexpr int Alpha = 3;
  size_t number = 0;
  while (number < std::size(BC7Modes) && !bits.Take(1)) ++number;
  // Eight zeros name no mode. The texels then keep the zeros that Decode gave them.
  if (number == std::size(BC7Modes)) return;
  const auto& mode = BC7Modes[number];
  const Partition partition{mode.subsets, bits.Take(mode.partition)};
  const unsigned rotation = bits.Take(mode.rotation), selector = bits.Take(mode.selector);
  const unsigned endCount = 2 * mode.subsets, lowWidth = mode.lowOfEnd + mode.lowOfSubset;
  unsigned ends[6][4];
  // The block holds all ends of one channel before those of the next, so the channel is the outer
  // loop. Ends 2 * s and 2 * s + 1 belong to subset s.
  for (int c = 0; c < 4; ++c)
    for (unsigned i = 0; i < endCount; ++i) ends[i][c] = bits.Take(c == Alpha ? mode.alpha : mode.color);
  for (unsigned i = 0, low = 0; i < endCount; ++i) {
    // A shared bit is read at the even end and kept for the odd one after it. Without either kind,
    // lowWidth is 0 and nothing is read.
    if (mode.lowOfEnd || i % 2 == 0) low = bits.Take(lowWidth);
    for (int c = 0; c < 4; ++c) {
      const unsigned width = (c == Alpha ? mode.alpha : mode.color) + lowWidth;
      // Widens to 8 bits by repeating the highest bits below: of 5 bits, 22 becomes 176 | 5 = 181,
      // and 31 becomes 255.
      const unsigned value = (ends[i][c] << lowWidth | low) << (8 - width);
      ends[i][c] = c == Alpha && !mode.alpha ? 255 : value | value >> width;
    }
  }
  unsigned weights[2][Count];
  partition.ReadWeights(bits, mode.index, weights[0]);
  if (mode.secondIndex) partition.ReadWeights(bits, mode.secondIndex, weights[1]);
  for (unsigned i = 0; i < Count; ++i) {
    const auto* const pair = ends + 2 * partition.GetSubset(i);
    // Where there are two lists of indices, alpha uses the second and the colours the first; a
    // selector of 1 exchanges them.
    for (int c = 0; c < 4; ++c)
      texels[i][c] = Mix(pair[0][c], pair[1][c], weights[mode.secondIndex && (c == Alpha) != selector][i]);
    // Rotations 1 to 3 exchange alpha with red, green or blue. It has to follow the mixing, since
    // until then alpha has its own width and weights.
    if (rotation) std::swap(texels[i][rotation - 1], texels[i][Alpha]);
  }
}

// A word of a layout is a channel, an end, and the hexadecimal place of a bit, or the first and last of
// several. An end with fewer bits than end 0 is a difference from it.
constexpr struct {
  unsigned code;
  std::string_view layout;
} BC6HModes[] = {
    {0, "g24 b24 b34 r009 g009 b009 r104 g34 g203 g104 b30 g303 b104 b31 b203 r204 b32 r304 b33"},
    {1, "g25 g345 r006 b301 b24 g006 b25 b32 g24 b006 b33 b354 r105 g203 g105 g303 b105 b203 r205 r305"},
    {2, "r009 g009 b009 r104 r0A g203 g103 g0A b30 g303 b103 b0A b31 b203 r204 b32 r304 b33"},
    {6, "r009 g009 b009 r103 r0A g34 g203 g104 g0A g303 b103 b0A b31 b203 r203 b30 b32 r303 g24 b33"},
    {10, "r009 g009 b009 r103 r0A b24 g203 g103 g0A b30 g303 b104 b0A b203 r203 b312 r303 b343"},
    {14, "r008 b24 g008 g24 b008 b34 r104 g34 g203 g104 b30 g303 b104 b31 b203 r204 b32 r304 b33"},
    {18, "r007 g34 b24 g007 b32 g24 b007 b334 r105 g203 g104 b30 g303 b104 b31 b203 r205 r305"},
    {22, "r007 b30 b24 g007 g254 b007 g35 b34 r104 g34 g203 g105 g303 b104 b31 b203 r204 b32 r304 b33"},
    {26, "r007 b31 b24 g007 b25 g24 b007 b354 r104 g34 g203 g104 b30 g303 b105 b203 r204 b32 r304 b33"},
    {30, "r005 g34 b301 b24 g005 g25 b25 b32 g24 b005 g35 b33 b354 r105 g203 g105 g303 b105 b203 r205 r305"},
    {3, "r009 g009 b009 r109 g109 b109"},
    {7, "r009 g009 b009 r108 r0A g108 g0A b108 b0A"},
    {11, "r009 g009 b009 r107 r0BA g107 g0BA b107 b0BA"},
    {15, "r009 g009 b009 r103 r0FA g103 g0FA b103 b0FA"}};

// Into half floats.
void DecodeBC6H(Bits bits, Texels& texels) {
  unsigned code = bits.Take(2);
  // Codes 0 and 1 are complete in two bits. Others have three more above them: 2 and then 3 make 2
  // | 3 << 2 = 14.
  if (code > 1) code |= bits.Take(3) << 2;
  const auto mode = std::ranges::find_if(BC6HModes, [&](const auto& known) { return known.code == code; });
  if (mode == std::end(BC6HModes)) return;
  // Both start at zero, because bits are added one by one, and widths counts how many each end has
  // got.
  unsigned ends[4][3] = {}, widths[4][3] = {};
  for (const auto word : std::views::split(mode->layout, ' ')) {
    const auto toPlace = [](char digit) { return digit >= 'A' ? digit - 'A' + 10 : digit - '0'; };
    const size_t c = std::string_view("rgb").find(word[0]);
    const int end = word[1] - '0', last = toPlace(word.back());
    // Runs in either direction: "g203" reads the bits 0, 1, 2 and 3 of green of end 2, while
    // "r0BA" reads bit 11 of red of end 0 before bit 10.
    for (int place = toPlace(word[2]);; place += place < last ? 1 : -1) {
      ends[end][c] |= bits.Take(1) << place, ++widths[end][c];
      if (place == last) break;
    }
  }
  const unsigned width = widths[0][0], most = (1u << width) - 1;
  // Downwards, because differences refer to end 0 as it was packed. It has to be widened last.
  for (int end = 3; end >= 0; --end)
    for (int c = 0; c < 3; ++c) {
      unsigned& value = ends[end][c];
      const unsigned sign = 1u << widths[end][c] >> 1;
      // Extends the sign of the difference: of 5 bits, 29 is (29 ^ 16) - 16 = -3. The sum wraps
      // around within the width of end 0.
      if (widths[end][c] < width) value = (ends[0][c] + (value ^ sign) - sign) & most;
      // Spreads the value over 16 bits: 512 of 10 bits becomes 32800. Zero and the greatest value
      // are set apart, so that they reach 0 and 0xFFFF exactly.
      if (width < 16 && value != 0) value = value == most ? 0xFFFF : ((value << 16) + 0x8000) >> width;
    }
  // Only layouts with two subsets give any bits to ends 2 and 3.
  const bool isDivided = widths[2][0] != 0;
  const Partition partition{isDivided ? 2u : 1u, bits.Take(isDivided ? 5 : 0)};
  unsigned weights[Count];
  partition.ReadWeights(bits, isDivided ? 3 : 4, weights);
  for (unsigned i = 0; i < Count; ++i) {
    const auto* const pair = ends + 2 * partition.GetSubset(i);
    // The factor brings 0xFFFF to 31743, which is 0x7BFF, the greatest finite half float, so no
    // texel becomes infinite.
    for (int c = 0; c < 3; ++c) texels[i][c] = Mix(pair[0][c], pair[1][c], weights[i]) * 31 / 64;
  }
}

struct BlockFormat {
  IVisTextureFormat::Type format;
  void (*decode)(Bits, Texels&);
  // In bytes, like channelSize. The channels have to match the pixels of imageFormat, since Decode
  // computes places in the image from them.
  unsigned blockSize;
  QORPixelImageFormat imageFormat;
  unsigned channelCount, channelSize;
  bool isTopFirst;  // as in their files: these blocks can't be turned over
};
constexpr BlockFormat BlockFormats[] = {
    {IVisTextureFormat::eBC4_UNORM, DecodeBC4, 8, L, 1, 1, false},
    {IVisTextureFormat::eBC5_UNORM, DecodeBC5, 16, RGB, 3, 1, false},
    {IVisTextureFormat::eBC6H_UFLOAT, DecodeBC6H, 16, RGB_16f, 3, 2, true},
    {IVisTextureFormat::eBC7_UNORM, DecodeBC7, 16, RGBA, 4, 1, true},
    {IVisTextureFormat::eBC7_UNORM_SRGB, DecodeBC7, 16, RGBA, 4, 1, true}};

size_t CountBlocks(size_t length) {
  return (length + Side - 1) / Side;
}

void Decode(const BlockFormat& format, const uint8_t* block, size_t width, size_t height, uint8_t* pixels) {
  // Turning several rows of blocks over has brought their padding to the start.
  const size_t padding = format.isTopFirst || height < Side ? 0 : CountBlocks(height) * Side - height;
  // With a height of 10, three rows of blocks hold 12 rows of texels. The padding is then 2, and
  // the first two rows are skipped.
  for (size_t row = 0; row < height + padding; row += Side)
    for (size_t column = 0; column < width; column += Side, block += format.blockSize) {
      Texels texels = {};
      format.decode(Bits(block, format.blockSize), texels);
      for (unsigned i = 0; i < Count; ++i) {
        // In the padding y wraps around to a huge number, and the test against height drops it
        // along with the texels below the picture.
        const size_t x = column + i % Side, y = row + i / Side - padding;
        if (x >= width || y >= height) continue;
        // Blocks that begin at the top are written from the last row of the image upwards.
        const size_t place = (format.isTopFirst ? height - 1 - y : y) * width + x;
        uint8_t* next = pixels + place * format.channelCount * format.channelSize;
        for (unsigned c = 0; c < format.channelCount; ++c)
          for (unsigned byte = 0; byte < format.channelSize; ++byte) *next++ = texels[i][c] >> 8 * byte & 255;
      }
    }
}

}  // namespace

QORPixelImage* ReadFirstPicture(const IVisTexture& texture) {
  const IVisTextureFormat::Type format = texture.GetFormat();
  const auto blocks = std::ranges::find(BlockFormats, format, &BlockFormat::format);
  const bool hasBlocks = blocks != std::end(BlockFormats);
  const QORPixelImageFormat imageFormat = hasBlocks ? blocks->imageFormat
                                          : format == IVisTextureFormat::eR16F
                                              ? R_16f
                                              : IVisTextureUtils::ConvertFormatTo_QORPixelImage(format);
  // Of the formats without blocks, only half floats and volumes go on from here.
  if (imageFormat == BADFORMAT || (!hasBlocks && imageFormat != R_16f && imageFormat != RGBA_16f &&
                                   texture.GetType() != IVisTextureType::eTexture3D))
    return nullptr;
  unsigned width, height;
  texture.GetSize(width, height);
  const IVisTextureData data = texture.GetMipData(0);
  // Covers one picture of the largest size, so of a volume only the first slice is copied.
  const size_t size = hasBlocks ? CountBlocks(width) * CountBlocks(height) * blocks->blockSize
                                : QORPixelImage::GetByteCount(width, height, imageFormat);
  // Tested before the image exists, so that nothing has to be released on this way out.
  if (!data.texels || size == 0 || data.size < size) return nullptr;
  auto* const image = new QORPixelImage(width, height, imageFormat);
  uint8_t* pixels = image->GetPixelsToModify();
  if (!pixels) pixels = reinterpret_cast<uint8_t*>(image->GetFloatingPixelsToModify());
  if (!pixels) return image;
  if (hasBlocks)
    Decode(*blocks, data.texels.get(), width, height, pixels);
  else
    std::memcpy(pixels, data.texels.get(), size);
  return image;
}

}  // namespace SoftBlocks
