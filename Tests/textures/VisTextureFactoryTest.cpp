/*
 * Checks the ways in which textures are made from files, buffers and pixel images, and the DDS
 * files that the exporter writes. The two Load functions feed the factory from disk and from
 * memory, while WriteDDS turns a texture into the bytes of a file that Load can read again.
 * Failure shows as a null texture or an empty string, in some cases with a captured report. Many
 * checks compare texture pointers, which compares the contents and not the objects.
 */
#include <array>
#include <cstring>
#include <gtest/gtest.h>

#include "System/QORString.h"
#include "TextureSupport.h"
#include "support/Held.h"
#include "support/ImageSupport.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/VisTextureFactory.h"
#include "textures/VisTextureFactoryImpl.h"
#include "textures/vDDSExporter.h"

namespace {

using Format = IVisTextureFormat;
using Type = IVisTextureType;

IVisTexturePtr Load(const std::string& file) {
  return VisTextureFactory::CreateTextureFromFile(file.c_str(), true, true);
}
// The second parameter picks this overload: the string is the content of a file here, not its
// name. Its length is passed on, so zero bytes inside do no harm.
IVisTexturePtr Load(const std::string& bytes, bool inMemory) {
  return VisTextureFactory::CreateTextureFromBuffer(bytes.data(), static_cast<int>(bytes.size()), true,
                                                    inMemory);
}

// Returns an empty string when the export fails, which the tests use as the sign of a refusal. The
// exporter hands over a block that the caller frees, so it is copied into the string first.
std::string WriteDDS(const IVisTexturePtr& texture) {
  char* bytes = nullptr;
  uint64_t size = 0;
  if (vDDSExporter().Export(texture, bytes, size) != S_OK) return {};
  const std::string file(bytes, size);
  ::operator delete(bytes);
  return file;
}

TEST(VisTextureFactory, ReadsPictures) {
  const TemporaryDirectory directory;
  const Image picture = Make(3, 2, RGBA, [] {
    std::vector<int> pixels(24);
    // The values run from 0 to 230, so they fit into a byte, and the alpha differs from pixel to
    // pixel. A lost channel or a swapped row would show.
    for (int i = 0; i < 24; ++i) pixels[i] = 10 * i;
    return pixels;
  }());
  const Image floats(picture->Duplicate(RGB_f));
  // The rows hold references to the images above, which therefore have to outlive the table.
  const struct {
    const char *format, *file;
    const Image& image;
    Format::Type texture;
  } files[] = {{"PNG", "a.png", picture, Format::eRGBA8},
               {"PNG", "wrongly named.jpg", picture, Format::eRGBA8},
               {"TIFF", "a.Tif", picture, Format::eRGBA8},
               {"BMP", "a.bmp", picture, Format::eRGBA8},
               {"JPEG", "\xC3\xA9t\xC3\xA9.jpg", picture, Format::eRGB8},
               {"HDR", "a.hdr", floats, Format::eRGB32F}};
  // The second PNG shows that the content decides and not the extension, a.Tif that case doesn't
  // matter, and the JPEG that a UTF-8 name works. JPEG has no alpha, hence three channels.
  for (const auto& [format, file, image, textureFormat] : files) {
    SCOPED_TRACE(file);
    ASSERT_EQ(image->WriteToFile(format, directory.Path(file).c_str()), 0);
    const IVisTexturePtr texture = Load(directory.Path(file));
    ASSERT_TRUE(texture);
    unsigned width, height;
    texture->GetSize(width, height);
    // Both sizes in one number: 32 means 3 x 2.
    EXPECT_EQ(width * 10 + height, 32u);
    EXPECT_EQ(texture->GetFormat(), textureFormat);
    EXPECT_EQ(texture->GetFileName(), directory.Path(file));
    // The expected texels come from reading the same file again, so the losses of JPEG affect both
    // sides alike. Only the RGBA files are also held against the original picture.
    const Image read(QORPixelImage::CreateFromFile(directory.Path(file).c_str()));
    const std::vector<int> pixels = Pixels(read);
    EXPECT_EQ(Texels(texture), Bytes(pixels.begin(), pixels.end()));
    if (textureFormat == Format::eRGBA8) {
      EXPECT_EQ(pixels, Pixels(picture)) << "unchanged";
    }
    // Compares contents: the same file read from memory has to give an equal texture.
    EXPECT_EQ(Load(directory.Read(file), true), texture);
  }
}

TEST(VisTextureFactory, EqualFilesShareTexelsUntilOneTextureChanges) {
  const TemporaryDirectory directory;
  const Image picture = Make(2, 1, RGB, {1, 2, 3, 4, 5, 6});
  for (const char* const name : {"a.png", "b.png"}) picture->WriteToFile("PNG", directory.Path(name).c_str());
  const IVisTexturePtr first = Load(directory.Path("a.png")), second = Load(directory.Path("b.png"));
  // Two files with the same content end in one block of texels, although the textures are separate
  // objects.
  EXPECT_EQ(VisTexture::GetSharedTexels(*first), VisTexture::GetSharedTexels(*second));
  const Bytes original = Texels(first), changed = {9, 9, 9, 9, 9, 9};
  const auto change = [&](IVisTexture& texture) {
    texture.Update(changed.data(), Format::eRGB8, 2, 1, 0, 0, true, true);
  };
  // The block is still shared at this point, so the first texture needs a copy of its own before
  // it writes, or the second would change with it.
  change(*first);
  EXPECT_EQ(Texels(first), changed);
  EXPECT_EQ(Texels(second), original);
  change(*second);  // which had them for itself by now
  // Even the change by the remaining holder must not show in a later load of the same file.
  EXPECT_EQ(Texels(Load(directory.Path("a.png"))), original);
}

TEST(VisTextureFactory, RefusesWhatIsNoPicture) {
  const TemporaryDirectory directory;
  directory.Write("empty.png", "");
  directory.Write("text.png", "no picture");
  // The empty name stands for the directory itself, which exists but is no file to read.
  for (const char* name : {"empty.png", "text.png", "missing.png", ""})
    EXPECT_FALSE(Load(directory.Path(name)));
  EXPECT_FALSE(VisTextureFactory::CreateTextureFromFile(nullptr, true, true));
  // The signature alone, with no header behind it, must not lead to a read past the four bytes.
  EXPECT_FALSE(VisTextureFactory::CreateTextureFromBuffer("DDS ", 4, true, true));
  // The size is signed, and a negative one has to be refused before it is used as a length.
  EXPECT_FALSE(VisTextureFactory::CreateTextureFromBuffer("x", -1, true, true));
  // The cast picks the overload for pixel images, as a bare nullptr would fit others too.
  EXPECT_FALSE(VisTextureFactory::CreateTexture(static_cast<const QORPixelImage*>(nullptr), true, true));
  EXPECT_FALSE(VisTextureFactory::CreateTexture(Image(new QORPixelImage).Get(), true, true));
  // The map states a size but has no face to take pixels from.
  const Held<QORVizCubicEnvMap> withoutFaces(new QORVizCubicEnvMap(9000, 9000, L));
  EXPECT_FALSE(VisTextureFactory::CreateTexture(withoutFaces.get(), true, true));
}

TEST(VisTextureFactory, SaysThatItCannotTranscode) {
  const TemporaryDirectory directory;
  // The 12 bytes that identify a KTX2 file and 9 of filler, 21 in all: enough to be recognized,
  // with no usable content.
  const std::string ktx2("\xABKTX 20\xBB\r\n\x1A\n and more", 21);
  directory.Write("a.ktx2", ktx2);
  ReportCapture reports;
  EXPECT_FALSE(Load(directory.Path("a.ktx2")));
  EXPECT_FALSE(Load(ktx2, true));
  const std::vector<std::string> texts = reports.Texts();
  // One report for the file and one for the buffer.
  ASSERT_EQ(texts.size(), 2u);
  for (const std::string& text : texts) EXPECT_NE(text.find("not supported"), std::string::npos) << text;
}

TEST(VisTextureFactory, LayersAndVolumes) {
  const Image a = Make(2, 1, L, {1, 2}), b = Make(2, 1, L, {3, 4}), other = Make(1, 2, L, {3, 4}),
              bits(new QORPixelImage(2, 1, RGB_S3TC_DXT1));
  // The third image has as many texels as the others but is 1 x 2 instead of 2 x 1, and the fourth
  // is compressed. The calls below pick their images by offset and count.
  const QORPixelImage* images[] = {a.Get(), b.Get(), other.Get(), bits.Get()};
  const IVisTexturePtr layers = VisTextureFactory::CreateTextureLayer(images, 2, true, true);
  EXPECT_EQ(Texels(layers), (Bytes{1, 2, 3, 4}));
  EXPECT_EQ(layers->GetType(), Type::eTexture2D);
  // A single image with a count is repeated for each layer.
  EXPECT_EQ(Texels(VisTextureFactory::CreateTextureLayer(a.Get(), 3, true, true)), (Bytes{1, 2, 1, 2, 1, 2}));
  const IVisTexturePtr volume = VisTextureFactory::CreateTexture3D(images, 2, true, true);
  EXPECT_EQ(volume->GetType(), Type::eTexture3D);
  EXPECT_EQ(Texels(volume), (Bytes{1, 2, 3, 4}));
  // Three images include the one of another shape, which refuses the whole call.
  EXPECT_FALSE(VisTextureFactory::CreateTextureLayer(images, 3, true, true));
  EXPECT_FALSE(VisTextureFactory::CreateTextureLayer(images + 3, 1, true, true)) << "compressed";
  EXPECT_FALSE(VisTextureFactory::CreateTexture3D(images, 0, true, true));
}

// The driver at hand keeps all textures in memory; others decide by the flag.
TEST(VisTextureFactory, TheSecondFlag) {
  const Image image = Make(1, 1, L, {1});
  // Adds nothing to the base class, so the calls below run its own decisions: without the second
  // flag it makes no texture.
  class Factory final : public VisTextureFactoryImpl {
  } factory;
  VisTextureFactoryImpl& base = factory;
  EXPECT_FALSE(base.CreateTexture(image.Get(), true, false));
  EXPECT_FALSE(base.CreateTextureLayer(image.Get(), 1, true, false));
  EXPECT_TRUE(base.CreateTexture(image.Get(), true, true));
  EXPECT_TRUE(VisTextureFactory::CreateTexture(image.Get(), true, false));
}

struct Kind {
  const char* name;
  IVisTextureHeader header;
};

TEST(vDDSExporter, ReadsBackUnchanged) {
  ReportCapture reports;
  const Kind kinds[] = {{"plain", Describe(8, 12, Format::eL8)},
                        {"levels", Describe(16, 8, Format::eL8, 5)},
                        {"cube", Describe(8, 8, Format::eL8, 4, Type::eTextureCube)},
                        {"volume", Describe(8, 4, Format::eL8, 3, Type::eTexture3D, 6)},
                        {"layers", Describe(8, 4, Format::eL8, 2, Type::eTexture2D, 3)},
                        {"cubes", Describe(4, 4, Format::eL8, 2, Type::eTextureCube, 3)}};
  const Format::Type formats[] = {
      Format::eL8,        Format::eRGB8,        Format::eRGBA8,     Format::eBGRA8,
      Format::eDXT1,      Format::eDXT3,        Format::eDXT5,      Format::eRGBA16F,
      Format::eR32F,      Format::eRGB32F,      Format::eRGBA32F,   Format::eBC4_UNORM,
      Format::eBC5_UNORM, Format::eBC6H_UFLOAT, Format::eBC7_UNORM, Format::eBC7_UNORM_SRGB};
  for (const Kind& kind : kinds) {
    // 6 kinds times 16 formats. Small levels matter for the block formats: 8 x 4 shrinks to 4 x 2,
    // which still takes a whole 4 x 4 block.
    for (const Format::Type format : formats) {
      SCOPED_TRACE(std::string(kind.name) + " " + std::to_string(format));
      IVisTextureHeader header = kind.header, read;
      // Replaces the eL8 that the table above uses throughout.
      header.format = format;
      const IVisTexturePtr texture = Fill(header);
      const std::string file = WriteDDS(texture);
      if (format == Format::eRGB8 && header.type == Type::eTextureCube && header.depth > 1) {
        EXPECT_TRUE(file.empty()) << "such files have no place for it";
        continue;
      }
      const IVisTexturePtr copy = Load(file, true);
      ASSERT_TRUE(copy);
      copy->GetHeader(read);
      // Compares all bytes of the header, so a difference in any field fails.
      EXPECT_EQ(std::memcmp(&read, &header, sizeof header), 0);
      EXPECT_EQ(Texels(copy), Texels(texture));
    }
  }
}

// Exports a filled texture and cuts out the header, which follows the 4 bytes of the signature. A
// refused export leaves it all zero, so that the checks on it fail.
VKL::vDDSHeader HeaderOf(const IVisTextureHeader& header) {
  const std::string file = WriteDDS(Fill(header));
  VKL::vDDSHeader result{};
  if (file.size() >= 128) std::memcpy(&result, file.data() + 4, sizeof result);
  return result;
}

TEST(vDDSExporter, Headers) {
  const VKL::vDDSHeader compressed = HeaderOf(Describe(256, 256, Format::eDXT1, 9));
  // Caps, height, width and pixel format make 0x1007; the level count and the linear size add a
  // bit each.
  EXPECT_EQ(compressed.flags, 0x1007u + 0x20000 + 0x80000);
  // Level 0 only: 64 x 64 blocks of 8 bytes.
  EXPECT_EQ(compressed.pitchOrLinearSize, 32768u);
  EXPECT_EQ(compressed.caps, 0x401008u);
  const VKL::vDDSHeader cube = HeaderOf(Describe(64, 64, Format::eRGBA8, 1, Type::eTextureCube));
  EXPECT_EQ(cube.caps, 0x1008u);
  // The cube bit 0x200 and the six face bits, which sum up to 0xFC00.
  EXPECT_EQ(cube.caps2, 0xFE00u);
  const VKL::vDDSHeader volume = HeaderOf(Describe(4, 4, Format::eL8, 1, Type::eTexture3D, 8));
  // The depth bit 0x800000 joins the basic 0x1007.
  EXPECT_EQ(volume.flags, 0x801007u);
  EXPECT_EQ(volume.caps2, 0x200000u);
  EXPECT_EQ(volume.depth, 8u);
  // Blue lies in the lowest byte, the top row comes first.
  const std::string file = WriteDDS(MakeTexture(Describe(1, 2, Format::eRGB8), {1, 2, 3, 4, 5, 6}));
  // In memory the bottom row comes first and red leads. Turning both the rows and the channels
  // around reverses the six bytes completely. They start at 128, right after the signature and the
  // plain header.
  EXPECT_EQ(file.substr(128), "\x06\x05\x04\x03\x02\x01");
}

TEST(vDDSExporter, Refusals) {
  ReportCapture reports;
  EXPECT_EQ(WriteDDS(nullptr), "");
  EXPECT_EQ(WriteDDS(MakeTexture(Describe(1, 1, Format::eLA8), Count(2))), "");
  EXPECT_EQ(WriteDDS(MakeTexture(Describe(1, 1, Format::eR16F), Count(2))), "");
  EXPECT_EQ(WriteDDS(MakeTexture(Describe(1, 1, Format::eL8, 0), Count(1))), "");
  // One report for each of the four refusals above: no texture, two formats and no levels.
  EXPECT_EQ(reports.Take().size(), 4u);
  // 2 x 2 needs 4 bytes and there are 3, so the export must not read on.
  EXPECT_EQ(WriteDDS(MakeTexture(Describe(2, 2, Format::eL8), Count(3))), "") << "texels are missing";
}

}  // namespace
