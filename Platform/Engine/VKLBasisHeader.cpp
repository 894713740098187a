/*
 * Recognises Basis Universal and KTX2 files by their first bytes and reads size, levels and slices
 * without decoding a picture. Read picks one of two readers by the signature; a reader that
 * refuses returns a header without levels, which the checks shared by both forms turn into no
 * result. Numbers come through Field and ranges through GetBlock, which answer 0 or nothing
 * outside the file, so the readers needn't test each access.
 */
#include "Engine/VKLBasisHeader.h"

#include <algorithm>
#include <bit>
#include <string_view>

#include "System/QORFiles.h"

namespace VKL {
namespace {

using Bytes = std::span<const uint8_t>;

// The second length is explicit because that signature ends in a zero byte, which a plain literal
// would lose.
constexpr std::string_view KTX2Signature = "\xABKTX 20\xBB\r\n\x1A\n", BasisSignature("sB\x13\0", 4);
constexpr unsigned MaxExtent = 16384, MaxSlices = 2048;
// 402,653,184 texels: one picture of 16384 × 16384 with all its levels takes about 358 million and
// passes, two layers of it don't.
constexpr uint64_t MaxTexels = uint64_t{3} << 27;

std::string_view AsText(Bytes bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// A number with its lowest byte first; 0 outside the bytes.
struct Field {
  unsigned place, size;

  // The bytes 0x34 0x12 give 0x1234. A field that is only partly inside counts as outside.
  uint32_t In(Bytes bytes) const {
    uint32_t value = 0;
    for (unsigned i = 0; place + size <= bytes.size() && i < size; ++i)
      value |= uint32_t{bytes[place + i]} << 8 * i;
    return value;
  }
};

// Empty when it doesn't lie in the file.
Bytes GetBlock(Bytes file, uint64_t place, uint64_t size) {
  // The sum is made in 64 bits, so places and sizes taken from 32-bit fields can't wrap round. A
  // size of 0 gives an empty block too, which callers treat as missing.
  return place + size <= file.size() ? file.subspan(place, size) : Bytes();
}

bool SaysThatRowsGoUp(Bytes keysAndValues) {
  // 14 letters of the key, its zero byte and 2 letters of the value make 17; without the length
  // the text would stop at the zero.
  constexpr std::string_view Up("KTXorientation\0ru", 17);
  return AsText(keysAndValues).find(Up) != std::string_view::npos;
}

vBasisHeader ReadKTX2(Bytes file) {
  constexpr Field Format{12, 4}, Width{20, 4}, Height{24, 4}, Depth{28, 4}, Layers{32, 4}, Faces{36, 4},
      Levels{40, 4}, KeysPlace{56, 4}, KeysSize{60, 4};
  constexpr unsigned LevelIndex = 80, LevelSize = 24;
  constexpr Field DataPlace{0, 4}, DataSize{8, 4};
  // A layer count of 0 stands for a single one; 4 layers of 6 faces become 24 slices.
  const unsigned faces = Faces.In(file), layers = std::max(Layers.In(file), 1u);
  if (Format.In(file) || Depth.In(file) || (faces != 1 && faces != 6) || layers > MaxSlices) return {};

  vBasisHeader header{Width.In(file), Height.In(file), Levels.In(file), layers * faces};
  header.isKTX2 = true;
  header.isCubemap = faces == 6;
  header.isFlipped = SaysThatRowsGoUp(GetBlock(file, KeysPlace.In(file), KeysSize.In(file)));
  // bit_width(16384) is 15, the longest possible chain of levels; this bounds the loop before a
  // number from the file drives it.
  if (header.levelCount > std::bit_width(MaxExtent)) return {};
  for (unsigned level = 0; level < header.levelCount; ++level) {
    const Bytes entry = GetBlock(file, LevelIndex + level * LevelSize, LevelSize);
    // An index entry beyond the end reads as size 0, so a file cut off in its index is refused
    // like one cut off in its data.
    if (GetBlock(file, DataPlace.In(entry), DataSize.In(entry)).empty()) return {};
  }
  return header;
}

vBasisHeader ReadBasis(Bytes file) {
  constexpr Field DataSize{8, 4}, Slices{14, 3}, Images{17, 3}, Flags{21, 2}, Type{23, 1}, SlicesPlace{65, 4};
  constexpr unsigned HeaderSize = 77, SliceSize = 23, IsFlipped = 2, IsAlpha = 1;
  constexpr Field Image{0, 3}, Level{3, 1}, SliceFlags{4, 1}, Width{5, 2}, Height{7, 2};
  enum { Pictures, Layers, Cubemaps, Video, Volume };
  const unsigned type = Type.In(file);
  if (GetBlock(file, HeaderSize, DataSize.In(file)).empty() || type > Volume || Images.In(file) > MaxSlices)
    return {};

  vBasisHeader header;
  // Pictures need not be alike: the first is the texture.
  header.sliceCount = type == Pictures ? 1 : Images.In(file);
  header.isCubemap = type == Cubemaps;
  header.isVolume = type == Volume;
  header.isFlipped = Flags.In(file) & IsFlipped;
  // The block is a whole number of entries, so the steps end exactly at empty. A table outside the
  // file gives no round at all, hence no levels, and Read refuses it.
  for (Bytes slice = GetBlock(file, SlicesPlace.In(file), uint64_t{Slices.In(file)} * SliceSize);
       !slice.empty(); slice = slice.subspan(SliceSize)) {
    // Alpha may have slices of its own, beside those of the colours.
    if (!(SliceFlags.In(slice) & IsAlpha)) header.texelCount += uint64_t{Width.In(slice)} * Height.In(slice);
    // Texels are counted for every image above, but size and levels come from image 0 alone: its
    // levels 0 to 9 give a count of 10.
    if (Image.In(slice) > 0) continue;
    if (Level.In(slice) == 0) header.width = Width.In(slice), header.height = Height.In(slice);
    header.levelCount = std::max(header.levelCount, Level.In(slice) + 1);
  }
  return header;
}

}  // namespace

bool vBasisHeader::HasSignature(Bytes start) {
  return AsText(start).starts_with(KTX2Signature) || AsText(start).starts_with(BasisSignature);
}

bool vBasisHeader::HasSignature(const char* fileName) {
  const QORFileHolder file(QOROpenFile(fileName, "rb"));
  uint8_t start[kSignatureSize];
  // Only the bytes really read are compared, so a file shorter than a signature doesn't match it.
  return file && HasSignature({start, std::fread(start, 1, sizeof start, file.get())});
}

std::optional<vBasisHeader> vBasisHeader::Read(Bytes file) {
  if (!HasSignature(file)) return {};
  vBasisHeader header = AsText(file).starts_with(KTX2Signature) ? ReadKTX2(file) : ReadBasis(file);
  const unsigned extent = std::max(header.width, header.height);
  // A picture of 256 × 64 may have 9 levels, from 256 down to 1, as bit_width(256) is 9.
  if (!header.width || !header.height || extent > MaxExtent || !header.levelCount ||
      header.levelCount > std::bit_width(extent) || !header.sliceCount)
    return {};
  if (header.isCubemap && (header.sliceCount % 6 != 0 || header.width != header.height)) return {};
  uint64_t announced = 0;
  for (unsigned level = 0; level < header.levelCount; ++level)
    announced += uint64_t{header.GetWidth(level)} * header.GetHeight(level) * header.sliceCount;
  // The larger of the slice table's sum and what the header's own numbers imply must keep the
  // limit; KTX2 files have only the second.
  header.texelCount = std::max(header.texelCount, announced);
  return header.texelCount <= MaxTexels ? std::optional(header) : std::nullopt;
}

}  // namespace VKL
