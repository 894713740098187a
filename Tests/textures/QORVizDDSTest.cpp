/*
 * Checks that textures survive being saved as DDS and loaded again, and that damaged or unsuitable
 * input is refused. Write and Read wrap the two buffer functions, so a round trip is
 * Read(Write(texture)), compared through ContentsOf or PixelsOf. Describe and Join build files by
 * hand to test the loader alone, and HeaderOf picks the header out of a saved file. The byte
 * counts rest on one layout: 4 bytes of magic, 124 of header, 20 of extension for RGB_f, then the
 * texels.
 */
#include <cstring>
#include <gtest/gtest.h>

#include "Engine/VKLTexture.h"
#include "ImageGroups.h"
#include "System/QORUnicodeString.h"
#include "support/TemporaryDirectory.h"
#include "textures/QORVizDDS.h"

namespace {

using Texture = QORHolder<QORTexturePixelImage>;
using File = std::vector<unsigned char>;

// An empty File stands for a refused save. Size starts at -1 so that the expected 0 must come from
// the saver. A saved buffer belongs to the caller, who frees it with ::operator delete.
File Write(const QORPixelImage& texture) {
  unsigned char* bytes = nullptr;
  int size = -1;
  if (FAILED(SaveTextureIntoDDSBuffer(&texture, bytes, size))) {
    EXPECT_EQ(bytes, nullptr);
    EXPECT_EQ(size, 0);
    return {};
  }
  const File file(bytes, bytes + size);
  ::operator delete(bytes);
  return file;
}

Texture Read(const File& file, int isWritable = 1) {
  return Texture(CreateTextureFromDDSBuffer(file.data(), static_cast<int>(file.size()), isWritable));
}

VKL::vDDSHeader HeaderOf(const File& file) {
  VKL::vDDSHeader header;
  std::memcpy(&header, file.data() + 4, sizeof header);
  return header;
}

File Join(const VKL::vDDSHeader& header, const File& texels) {
  File file{'D', 'D', 'S', 'X'};  // the last one doesn't count
  const auto* const bytes = reinterpret_cast<const unsigned char*>(&header);
  file.insert(file.end(), bytes, bytes + sizeof header);
  file.insert(file.end(), texels.begin(), texels.end());
  return file;
}

// A picture without levels whose texels are told by masks.
VKL::vDDSHeader Describe(unsigned width, unsigned height, VKL::vDDSPixelFormat pixels) {
  VKL::vDDSHeader header{};
  header.size = 124, header.flags = 0x1007, header.caps = 0x1000;
  header.width = width, header.height = height;
  header.pixelFormat = pixels;
  return header;
}

TEST(QORVizDDS, AllTexturesInAllFormatsComeBack) {
  for (const QORTexturePixelImageType type : AllTextureTypes) {
    for (const QORPixelImageFormat format : {L, LA, RGB, RGBA, RGB_S3TC_DXT1, RGBA_S3TC_DXT1, RGBA_S3TC_DXT3,
                                             RGBA_S3TC_DXT5, RGB_f, RGBA_f, B8G8R8A8, R_f}) {
      SCOPED_TRACE(testing::Message() << "type " << type << ", format " << format);
      // Sides of 5 and 7 aren't multiples of four, so the block formats get partly filled blocks.
      const Texture texture = NewTexture(type, 5, 7, format);
      const Texture read = Read(Write(*texture));
      ASSERT_TRUE(read);
      EXPECT_EQ(read->GetMetaObject(), texture->GetMetaObject());
      EXPECT_EQ(read->GetFormat(), format);
      int width, height;
      read->GetSize(width, height);
      EXPECT_EQ(width, 5);
      EXPECT_EQ(height, 7);
      EXPECT_EQ(ContentsOf(*read), ContentsOf(*texture));
    }
  }
}

TEST(QORVizDDS, HeadersAndOrderOfTexels) {
  // Two rows: red below, blue above.
  const unsigned char pixels[] = {255, 0, 0, 9, 0, 0, 255, 8};
  // Images start with the bottom row and red, the file with the top row and blue, so {0, 0, 255,
  // 8} is written first, as {255, 0, 0, 8}. The size is 128 + 2 * 4 bytes.
  const File file = Write(*New<QORTexturePixelImage>(1, 2, RGBA, +pixels));
  ASSERT_EQ(file.size(), 136u);
  EXPECT_EQ(std::memcmp(file.data(), "DDS ", 4), 0);
  EXPECT_EQ(HeaderOf(file).flags, 0x100Fu);
  EXPECT_EQ(HeaderOf(file).pitchOrLinearSize, 4u);
  EXPECT_EQ(File(file.begin() + 128, file.end()), (File{255, 0, 0, 8, 0, 0, 255, 9}))
      << "blue first, from the top";

  // Float texels bring the extension, hence 4 + 124 + 20 = 148 bytes before one texel of 3 * 4.
  // Bit 0x8, which goes with a pitch, is missing here.
  const File floats = Write(*New<QORTexturePixelImage>(1, 1, RGB_f));
  ASSERT_EQ(floats.size(), 148u + 12);
  EXPECT_EQ(HeaderOf(floats).flags, 0x1007u);
  EXPECT_EQ(HeaderOf(floats).pixelFormat.rgbBitCount, 96u);
  const uint32_t extension[] = {6, 3, 0, 1, 0};
  EXPECT_EQ(std::memcmp(floats.data() + 128, extension, 20), 0);

  // Blocks store the size of the level instead of a row's pitch: 5 by 3 texels take 2 * 1 blocks
  // of 16 bytes.
  const VKL::vDDSHeader blocks = HeaderOf(Write(*New<QORTexturePixelImage>(5, 3, RGBA_S3TC_DXT5)));
  EXPECT_EQ(blocks.flags, 0x81007u);
  EXPECT_EQ(blocks.pitchOrLinearSize, 32u);
  const VKL::vDDSHeader volume = HeaderOf(Write(*NewTexture(QORVolumeTextureWithMipMap, 4, 4, L)));
  EXPECT_EQ(volume.flags, 0x82100Fu);
  EXPECT_EQ(volume.caps, 0x401008u);
  EXPECT_EQ(volume.caps2, 0x200000u);
  EXPECT_EQ(volume.depth, 4u);
  EXPECT_EQ(volume.mipMapCount, 3u);
  // Bit 0x200 marks the cube and the six bits from 0x400 to 0x8000 its faces.
  EXPECT_EQ(HeaderOf(Write(*NewTexture(QORCubicEnvMap, 4, 4, L))).caps2, 0xFE00u);
}

TEST(QORVizDDS, BlocksFromTheBottomAreTurned) {
  int count = 0;
  // Eight rows make two rows of blocks, so turning must swap blocks as well as the rows inside
  // them. The stored bytes change, so the images are compared after decoding to RGBA.
  const auto image = NewFilled<QORTexturePixelImage>(count, 4, 8, RGBA_S3TC_DXT5);
  image->SetDXTnLineProgression(0);
  const Texture read = Read(Write(*image));
  ASSERT_TRUE(read);
  EXPECT_EQ(read->GetDXTnLineProgression(), 1);
  const QORHolder<QORPixelImage> expected(image->Duplicate(RGBA)), pixels(read->Duplicate(RGBA));
  EXPECT_EQ(PixelsOf(*pixels), PixelsOf(*expected));
  // Five rows fill one row of blocks and a quarter of the next; turned, they would no longer line
  // up with the block borders.
  EXPECT_TRUE(Write(*New<QORTexturePixelImage>(4, 5, RGBA_S3TC_DXT5)).empty())
      << "half a block can't be turned";
}

TEST(QORVizDDS, RefusesIncompleteTextures) {
  const auto cube = New<QORVizCubicEnvMap>(4, 4, RGB);
  for (int i = 0; i < 5; ++i)
    cube->AddFace(New<QORVizFacePixelImage>(4, 4, static_cast<QORViz_CubeMap>(i), RGB).get());
  EXPECT_TRUE(Write(*cube).empty());
  const auto volume = New<QORVizVolumeTextureWithMipMap>(4, 4, RGB);
  // Depth halves with the levels, so two slices at the first level leave one at the second. Slice
  // 0 may have three levels, but slice 1 has no place for its smaller ones.
  for (int i = 0; i < 2; ++i) {
    const auto slice = New<QORVizSliceWithMipMap>(4, 4, RGB);
    int count = 0;
    AddLevels(*slice, 4, 4, 3, count);
    volume->AddSlice(slice.get());
  }
  EXPECT_TRUE(Write(*volume).empty()) << "the second slice has a level too many";
  EXPECT_TRUE(Write(*New<QORVizTextureWithMipMap>(4, 4, RGB)).empty());
  EXPECT_TRUE(Write(*New<QORVizVolumeTexture>(4, 4, RGB)).empty());
  for (const QORPixelImageFormat format : {BILEVEL, B8G8R8, RGBA_16f})
    EXPECT_TRUE(Write(*New<QORPixelImage>(4, 4, format)).empty()) << format;
  EXPECT_TRUE(Write(*New<QORPixelImage>()).empty());
  // A null texture fails before the outputs are touched: size keeps its 5, while the refusals in
  // Write set it to 0.
  unsigned char* bytes = nullptr;
  int size = 5;
  EXPECT_EQ(SaveTextureIntoDDSBuffer(nullptr, bytes, size), E_FAIL);
  EXPECT_EQ(size, 5);
}

TEST(QORVizDDS, TexelsByMask) {
  const struct {
    const char* name;
    VKL::vDDSPixelFormat pixels;
    File texel;
    QORPixelImageFormat format;
    std::vector<int> expected;
  } cases[] = {
      {"5, 6, 5 bits", {32, 0x40, 0, 16, 0xF800, 0x7E0, 0x1F, 0}, {0xFF, 0xFF}, RGB, {248, 252, 248}},
      {"4 bits with alpha",
       {32, 0x41, 0, 16, 0xF00, 0xF0, 0xF, 0xF000},
       {0x12, 0x8F},
       RGBA,
       {255, 17, 34, 136}},
      {"red first", {32, 0x40, 0, 32, 0xFF, 0xFF00, 0xFF0000, 0}, {1, 2, 3, 4}, RGB, {1, 2, 3}},
      {"10 bits", {32, 0x40, 0, 32, 0x3FF, 0xFFC00, 0x3FF00000, 0}, {0xFF, 3, 0, 0x20}, RGB, {255, 0, 127}},
      {"16 bits", {32, 0x20000, 0, 16, 0xFFFF, 0, 0, 0}, {0xFF, 0x7F}, L, {127}},
      {"grey with alpha", {32, 0x20001, 0, 8, 0xF, 0, 0, 0xF0}, {0x3F}, LA, {255, 51}},
      {"mask of no bit", {32, 0x40, 0, 24, 0xFF, 0xFF00, 0, 0}, {1, 2, 3}, BADFORMAT, {}},
      {"odd bit count", {32, 0x40, 0, 12, 0xF, 0xF0, 0xF00, 0}, {1, 2, 3}, BADFORMAT, {}},
      {"too many bits", {32, 0x40, 0, 64, 0xFF, 0xFF00, 0xFF0000, 0}, File(8), BADFORMAT, {}},
  };
  // Channels of 5 and 6 bits come out shifted up: 31 * 8 = 248 and 63 * 4 = 252. The others come
  // out scaled to 255 and rounded down. Bytes 0x12, 0x8F make 0x8F12, where red 15 gives 255 and
  // green 1 gives 17; ten bits holding 512 give 512 * 255 / 1023 = 127.
  for (const auto& [name, pixels, texel, format, expected] : cases) {
    SCOPED_TRACE(name);
    const Texture texture = Read(Join(Describe(1, 1, pixels), texel));
    ASSERT_EQ(texture != nullptr, format != BADFORMAT);
    if (!texture) continue;
    EXPECT_EQ(texture->GetFormat(), format);
    EXPECT_EQ(PixelsOf(*texture), expected);
  }

  // Rows with padding; a size of 0 counts as 1.
  VKL::vDDSHeader padded = Describe(1, 2, {32, 0x40, 0, 24, 0xFF0000, 0xFF00, 0xFF, 0});
  // Three bytes of texel and one of padding make a pitch of 4. The file starts with the top row
  // and blue, so 1, 2, 3 comes out last, as 3, 2, 1.
  padded.flags |= 0x8, padded.pitchOrLinearSize = 4;
  EXPECT_EQ(PixelsOf(*Read(Join(padded, {1, 2, 3, 0, 4, 5, 6, 0}))), (std::vector<int>{6, 5, 4, 3, 2, 1}));
  padded.width = padded.height = 0;
  EXPECT_EQ(PixelsOf(*Read(Join(padded, {1, 2, 3, 0}))), (std::vector<int>{3, 2, 1}));
  // A pitch of 2 is too small for a row of 3 bytes.
  padded.pitchOrLinearSize = 2;
  EXPECT_FALSE(Read(Join(padded, {1, 2, 3, 0})));
}

TEST(QORVizDDS, ClassesByFlags) {
  const VKL::vDDSPixelFormat grey{32, 0x20000, 0, 8, 0xFF, 0, 0, 0};
  const File texels(64, 1);
  VKL::vDDSHeader header = Describe(2, 2, grey);
  // A count of 1 gives a plain texture even with 0x8 and 0x400000 set, and so does a count of 2
  // without 0x8. The image uses 4 of the 64 bytes.
  header.caps = 0x401008, header.mipMapCount = 1;
  EXPECT_EQ(Read(Join(header, texels))->GetTextureType(), QORPlainTexture) << "one level";
  header.caps = 0x401000, header.mipMapCount = 2;
  EXPECT_EQ(Read(Join(header, texels))->GetTextureType(), QORPlainTexture) << "not complex";
  // The count of 2 stays from above, but without 0x400000 the cube gets no levels. Its two faces
  // take 4 bytes each.
  header.caps = 0x1008, header.caps2 = 0x200 | 0x400 | 0x8000;
  const Texture cube = Read(Join(header, File(8, 1)));
  ASSERT_EQ(cube->GetTextureType(), QORCubicEnvMap);
  EXPECT_EQ(static_cast<QORVizCubicEnvMap&>(*cube).GetFaceCount(), 2u);
  EXPECT_TRUE(static_cast<QORVizCubicEnvMap&>(*cube).GetFace(QORVizNegativeZ));
  EXPECT_FALSE(static_cast<QORVizCubicEnvMap&>(*cube).GetFace(QORVizNegativeX));

  EXPECT_TRUE(Read(Join(Describe(2, 2, grey), texels), 0)->IsReadOnly());
  EXPECT_FALSE(cube->IsReadOnly());
}

TEST(QORVizDDS, RefusesDamagedFiles) {
  // Floats are chosen for their extension, which the changes from offset 128 on damage. Offsets
  // count from the start of the file. Unless the sound file loads, the refusals below prove
  // nothing.
  const File sound = Write(*NewTexture(QORVolumeTextureWithMipMap, 4, 4, RGB_f));
  ASSERT_TRUE(Read(sound));
  const struct {
    const char* name;
    size_t offset;
    uint32_t value;
  } changes[] = {{"magic", 0, 0x20444444},   {"header size", 4, 123}, {"flags", 8, 0x1003},
                 {"width", 16, 0x80000000},  {"height", 12, 65535},   {"depth", 24, 0xFFFFFFFF},
                 {"levels", 28, 40},         {"pixel size", 76, 31},  {"no format", 80, 0},
                 {"both formats", 80, 0x44}, {"code", 84, 115},       {"caps", 108, 0},
                 {"dxgi format", 128, 2},    {"dimension", 132, 2},   {"cube without flag", 136, 4},
                 {"array", 140, 2}};
  for (const auto& [name, offset, value] : changes) {
    File file = sound;
    std::memcpy(&file[offset], &value, 4);
    EXPECT_FALSE(Read(file)) << name;
  }
  EXPECT_EQ(CreateTextureFromDDSBuffer(nullptr, 200, 1), nullptr);
  EXPECT_EQ(CreateTextureFromDDSBuffer(sound.data(), -1, 1), nullptr);
}

TEST(QORVizDDS, ThoseCutShortShowTheirWholeLevels) {
  int count = 0;
  const auto levels = New<QORVizTextureWithMipMap>(8, 8, RGBA);
  AddLevels(*levels, 8, 8, 4, count);
  File file = Write(*levels);
  file[28] = 5;  // one level more than there are
  const size_t texels[] = {64, 16, 4, 1}, header = 128;
  // The levels take 256, 64, 16 and 4 bytes, so they are whole at sizes 384, 448, 464 and 468. A
  // file of 383 bytes gives no texture, one of 447 a single level, one of 448 two.
  for (size_t size = 0; size <= file.size(); ++size) {
    const Texture read = Read(File(file.begin(), file.begin() + size));
    size_t whole = 0, end = header;
    while (whole < 4 && (end += 4 * texels[whole]) <= size) ++whole;
    ASSERT_EQ(bool(read), whole != 0) << size;
    EXPECT_TRUE(whole < 2 || static_cast<QORVizTextureWithMipMap&>(*read).GetMipMapCount() == whole);
  }

  const auto cube = New<QORVizCubicEnvMapWithMipMap>(4, 4, RGB);
  for (int i = 0; i < 6; ++i) {
    const auto face = New<QORVizFaceWithMipMap>(4, 4, static_cast<QORViz_CubeMap>(i), RGB);
    AddLevels(*face, 4, 4, 3, count);
    cube->AddFace(face.get());
  }
  file = Write(*cube);
  // The missing byte spoils the smallest level of the last face, and face 0 loses that level too.
  // Face 5 must still be found behind five faces of three stored levels, which comparing its 4 * 4
  // * 3 bytes shows.
  file.pop_back();
  const Texture read = Read(file);
  ASSERT_TRUE(read);
  auto& faces = static_cast<QORVizCubicEnvMapWithMipMap&>(*read);
  for (const QORViz_CubeMap side : {static_cast<QORViz_CubeMap>(0), static_cast<QORViz_CubeMap>(5)}) {
    ASSERT_EQ(faces.GetFace(side)->GetMipMapCount(), 2u);
    EXPECT_TRUE(std::equal(faces.GetFace(side)->GetMipMap(1)->GetPixelsToRead(),
                           faces.GetFace(side)->GetMipMap(1)->GetPixelsToRead() + 48,
                           cube->GetFace(side)->GetMipMap(1)->GetPixelsToRead()));
  }

  // Faces and slices that are there are shown: of 16 bytes each, or 21 with all levels.
  const auto countImages = [](QORTexturePixelImageType type, size_t available) {
    const File whole = Write(*NewTexture(type, 4, 4, L));
    const Texture texture = Read(File(whole.begin(), whole.begin() + 128 + available));
    return texture
               ? ContentsOf(*texture).size() - std::ranges::count(ContentsOf(*texture), std::vector<int>())
               : 0;
  };
  EXPECT_EQ(countImages(QORCubicEnvMap, 6 * 16 - 1), 5u);
  EXPECT_EQ(countImages(QORCubicEnvMap, 15), 0u);
  EXPECT_EQ(countImages(QORCubicEnvMapWithMipMap, 5 * 21 + 15), 5 * 3u);
  // Cubes are stored face by face: four whole faces and the first level of the fifth leave one
  // level that five faces share.
  EXPECT_EQ(countImages(QORCubicEnvMapWithMipMap, 4 * 21 + 16), 5u) << "levels that all faces have";
  EXPECT_EQ(countImages(QORVolumeTexture, 4 * 16 - 1), 3u);
  // Volumes are stored level by level. The second level has 2 slices of 4 bytes, so 7 bytes are
  // one too few and the 4 slices of the first remain.
  EXPECT_EQ(countImages(QORVolumeTextureWithMipMap, 4 * 16 + 7), 4u);
  EXPECT_EQ(countImages(QORVolumeTextureWithMipMap, 2 * 16 + 7), 2u);
}

TEST(QORVizDDS, FilesByName) {
  const TemporaryDirectory directory;
  const Texture texture = NewTexture(QORPlainTexture, 3, 3, RGB);
  const auto path = [&](const char* name) { return QORUnicodeString(directory.Path(name)); };
  for (const char* name : {"a.dds", "a.DDS", "a.Dds", "a.dds.DDS", "M\xC3\xBCller.dds"}) {
    EXPECT_EQ(SaveTextureIntoDDSFile(path(name), texture.get()), S_OK) << name;
    const Texture read(CreateTextureFromDDSFile(path(name), 1));
    ASSERT_TRUE(read) << name;
    EXPECT_EQ(ContentsOf(*read), ContentsOf(*texture)) << name;
  }
  const std::string content = directory.Read("a.dds");
  EXPECT_EQ(SaveTextureIntoDDSFile(path("a.dds.bak"), texture.get()), E_FAIL);
  // The content is a sound DDS file, so the name alone causes the refusal.
  directory.Write("a.dds.bak", content);
  EXPECT_EQ(CreateTextureFromDDSFile(path("a.dds.bak"), 1), nullptr);
  EXPECT_EQ(CreateTextureFromDDSFile(path("none.dds"), 1), nullptr);
  EXPECT_EQ(SaveTextureIntoDDSFile(path("none/a.dds"), texture.get()), E_FAIL);
  // A cube without faces has to be refused before the file is opened for writing, or the old
  // content would be lost.
  EXPECT_EQ(SaveTextureIntoDDSFile(path("a.dds"), New<QORVizCubicEnvMap>(4, 4, RGB).get()), E_FAIL);
  EXPECT_EQ(directory.Read("a.dds"), content) << "a failure leaves the file alone";
}

}  // namespace
