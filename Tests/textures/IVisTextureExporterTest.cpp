/*
 * Turns textures into images and files with IVisTextureExporter, makes textures of the results
 * with VisTextureFactory, and compares the two ends. Many source textures come from Describe and
 * Fill. Buffers that the export functions allocate belong to the caller and are freed with
 * ::operator delete. Further tests build texture images by hand, some with missing parts, and
 * check how VisTextureReference keeps an image and its texture together.
 */
#include <gtest/gtest.h>

#include "Image/QORPixelImageIO.h"
#include "TextureSupport.h"
#include "support/ImageSupport.h"
#include "support/ReportCapture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizDDS.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORVizVolumeTexture.h"
#include "textures/VisTextureFactory.h"
#include "textures/VisTextureReference.h"

namespace {

using Format = IVisTextureFormat;
using Type = IVisTextureType;

// The texture that an exported image makes.
IVisTexturePtr Import(const Image& image) {
  // The cast gives null for an image that is not a QORTexturePixelImage, so this suits only
  // exports of that class.
  return VisTextureFactory::CreateTexture(dynamic_cast<const QORTexturePixelImage*>(image.Get()), true, true);
}

TEST(IVisTextureExporter, ImagesAndBack) {
  for (const Format::Type format :
       {Format::eL8, Format::eLA8, Format::eRGB8, Format::eRGBA8, Format::eBGR8, Format::eBGRA8,
        Format::eDXT1, Format::eDXT3, Format::eDXT5, Format::eR32F, Format::eRGB32F, Format::eRGBA32F}) {
    SCOPED_TRACE(format);
    const IVisTexturePtr plain = Fill(Describe(8, 4, format));
    const Image image(IVisTextureExporter::Export(plain));
    ASSERT_TRUE(image);
    EXPECT_EQ(VisTextureFactory::CreateTexture(image.Get(), true, true), plain);

    // 8x4 shrinks to 4x2, 2x1 and 1x1, so the small levels of the DXT formats don't fill a block.
    const IVisTexturePtr levels = Fill(Describe(8, 4, format, 4));
    const IVisTexturePtr copy = Import(Image(IVisTextureExporter::Export(levels)));
    EXPECT_EQ(copy, levels);
    EXPECT_EQ(copy->GetMipmapLevelCount(), 4u);

    const IVisTexturePtr cube = Fill(Describe(4, 4, format, 1, Type::eTextureCube));
    const Image faces(IVisTextureExporter::Export(cube));
    EXPECT_EQ(Import(faces), cube);
    const auto* const map = dynamic_cast<const QORVizCubicEnvMap*>(faces.Get());
    ASSERT_TRUE(map);
    EXPECT_EQ(map->GetFaceCount(), 6u);
  }
}

// Textures and texture images have a way each to and from files.
TEST(IVisTextureExporter, BothWaysToFilesAgree) {
  // Depth 5 with three levels gives 5, 2 and 1 slices, so the slices of that volume have differing
  // numbers of levels.
  const IVisTextureHeader kinds[] = {Describe(8, 4, Format::eL8),
                                     Describe(8, 4, Format::eL8, 4),
                                     Describe(4, 4, Format::eL8, 1, Type::eTextureCube),
                                     Describe(4, 4, Format::eL8, 3, Type::eTextureCube),
                                     Describe(8, 4, Format::eL8, 1, Type::eTexture3D, 3),
                                     Describe(8, 4, Format::eL8, 3, Type::eTexture3D, 5)};
  for (IVisTextureHeader header : kinds) {
    for (const Format::Type format :
         {Format::eL8, Format::eRGB8, Format::eRGBA8, Format::eDXT1, Format::eDXT3, Format::eDXT5,
          Format::eR32F, Format::eRGB32F, Format::eRGBA32F}) {
      SCOPED_TRACE(std::to_string(header.type) + " " + std::to_string(header.mipmapLevelCount) + " " +
                   std::to_string(format));
      header.format = format;
      const IVisTexturePtr texture = Fill(header);
      char* bytes = nullptr;
      uint64_t size = 0;
      ASSERT_EQ(IVisTextureExporter::ExportDDS(texture, bytes, size), S_OK);
      // First way: the exporter writes and the image reader reads. The buffer is freed before the
      // texels are compared, so the image has to own its pixels.
      const Image image(
          CreateTextureFromDDSBuffer(reinterpret_cast<unsigned char*>(bytes), static_cast<int>(size), 1));
      ::operator delete(bytes);
      ASSERT_TRUE(image);
      EXPECT_EQ(Texels(Import(image)), Texels(texture));

      if (format == Format::eRGBA8) continue;  // goes into files with blue first, and comes back so
      unsigned char* others = nullptr;
      int count = 0;
      ASSERT_EQ(SaveTextureIntoDDSBuffer(image.Get(), others, count), S_OK);
      EXPECT_EQ(Texels(VisTextureFactory::CreateTextureFromBuffer(others, count, true, true)),
                Texels(texture));
      ::operator delete(others);
    }
  }
}

TEST(IVisTextureExporter, RefusedImages) {
  ReportCapture reports;
  // The first three are refused with a report, the last two silently. A volume can't become an
  // image here, though ExportDDS writes volumes.
  const struct {
    IVisTextureHeader header;
    size_t reports;
  } textures[] = {{Describe(4, 4, Format::eUndefined), 1},
                  {Describe(4, 4, Format::eBC5_UNORM), 1},
                  {Describe(4, 4, Format::eL8, 1, Type::eTexture3D, 2), 1},
                  {Describe(4, 4, Format::eBC7_UNORM), 0},
                  {Describe(4, 4, Format::eRGBA16F), 0}};
  for (const auto& [header, count] : textures) {
    EXPECT_EQ(IVisTextureExporter::Export(MakeTexture(header, Count(256))), nullptr);
    // Take must also empty the capture, or the counts would add up from case to case.
    EXPECT_EQ(reports.Take().size(), count) << header.format;
  }
}

TEST(IVisTextureExporter, OmitsAlpha) {
  const IVisTexturePtr texture = Fill(Describe(2, 1, Format::eRGBA8, 2));
  const Image image(IVisTextureExporter::ExportOmitAlpha(texture));
  EXPECT_EQ(image->GetFormat(), RGB);
  // The two levels hold bytes 1 to 8 and 9 to 12; leaving out each fourth byte drops 4, 8 and 12.
  EXPECT_EQ(Texels(Import(image)), (Bytes{1, 2, 3, 5, 6, 7, 9, 10, 11}));
  const IVisTexturePtr floats = Fill(Describe(1, 1, Format::eRGBA32F));
  EXPECT_EQ(Pixels(Image(IVisTextureExporter::ExportOmitAlpha(floats))).size(), 12u);
  ReportCapture reports;
  EXPECT_EQ(IVisTextureExporter::ExportOmitAlpha(Fill(Describe(1, 1, Format::eL8))), nullptr);
  EXPECT_EQ(reports.Take().size(), 1u);
}

TEST(IVisTextureExporter, ChoosesTheSimplestFile) {
  const struct {
    IVisTextureHeader header;
    IVisTextureExporter::ImageType type;
  } textures[] = {{Describe(2, 2, Format::eRGBA8), IVisTextureExporter::ePNG},
                  {Describe(2, 2, Format::eBGR8), IVisTextureExporter::ePNG},
                  {Describe(2, 2, Format::eRGBA8, 2), IVisTextureExporter::eDDS},
                  {Describe(2, 2, Format::eRGBA8, 1, Type::eTexture2D, 2), IVisTextureExporter::eDDS},
                  {Describe(2, 2, Format::eRGBA8, 1, Type::eTextureCube), IVisTextureExporter::eDDS},
                  {Describe(2, 2, Format::eR32F), IVisTextureExporter::eDDS}};
  for (const auto& [header, expected] : textures) {
    const IVisTexturePtr texture = Fill(header);
    char* bytes = nullptr;
    uint64_t size = 0;
    IVisTextureExporter::ImageType type;
    ASSERT_EQ(IVisTextureExporter::Export(texture, bytes, size, type), S_OK);
    EXPECT_EQ(type, expected);
    const IVisTexturePtr copy =
        VisTextureFactory::CreateTextureFromBuffer(bytes, static_cast<int>(size), true, true);
    // PNG keeps red first, so a BGR8 texture comes back in another byte order and can't equal its
    // source.
    if (header.format != Format::eBGR8) {
      EXPECT_EQ(copy, texture);
    }
    ::operator delete(bytes);
  }
}

TEST(IVisTextureExporter, BasisFilesComeOutAsTheyWere) {
  auto* const data = new VisTexture::CPUData;
  data->file = Share({9, 8, 7});
  // These three bytes are no real KTX2 file, so getting them back shows that Export copies the
  // stored file instead of encoding texels.
  data->fileByteCount = 3;
  data->fileType = IVisTexture::eKTX2File;
  const IVisTexturePtr texture = new TestTexture(Describe(2, 2, Format::eDXT5, 2), data);
  char* bytes = nullptr;
  uint64_t size = 0;
  IVisTextureExporter::ImageType type;
  ASSERT_EQ(IVisTextureExporter::Export(texture, bytes, size, type), S_OK);
  EXPECT_EQ(type, IVisTextureExporter::eBasis);
  EXPECT_EQ(std::string(bytes, size), "\x09\x08\x07");
  ::operator delete(bytes);
}

TEST(VisTextureFactory, TextureImagesWithGaps) {
  // A volume of three slices with two levels; the second one has one slice.
  auto* const volume = new QORVizVolumeTextureWithMipMap(2, 1, L);
  for (int i = 0; i < 3; ++i) {
    auto* const slice = new QORVizSliceWithMipMap(2, 1, L);
    for (int level = 0; level < 2; ++level) {
      // Level 0 is two texels wide and level 1 one. Only the first byte is set: the last slice
      // gets 21 and 22.
      auto* const image = new QORVizMipMapPixelImage(2 - level, 1, L);
      image->GetPixelsToModify()[0] = static_cast<uint8_t>(10 * i + level + 1);
      slice->AddMipMap(image);
      // The slice holds its own reference, so the one from new is given up here; the same goes for
      // the slices and the face below.
      image->Release();
    }
    volume->AddSlice(slice);
    slice->Release();
  }
  const Image holder(volume);
  const IVisTexturePtr texture = Import(holder);
  EXPECT_EQ(texture->GetType(), Type::eTexture3D);
  // Texels run level by level. The three slices of level 0 give 1, 11 and 21, each followed by an
  // untouched zero; level 1 has room for one slice, so 12 and 22 are left out.
  EXPECT_EQ(Texels(texture), (Bytes{1, 0, 11, 0, 21, 0, 2}));

  auto* const cube = new QORVizCubicEnvMap(1, 1, L);
  unsigned char pixel = 7;
  auto* const face = new QORVizFacePixelImage(1, 1, QORVizNegativeY, L, &pixel, QORPixelsKeep);
  cube->AddFace(face);
  face->Release();
  const Image cubeHolder(cube);
  // The negative Y face lands in third place, and the five missing faces are filled with zeros.
  EXPECT_EQ(Texels(Import(cubeHolder)), (Bytes{0, 0, 7, 0, 0, 0}));
}

TEST(VisTextureFactory, TextureImagesTellWhetherTheyAreTransparent) {
  const unsigned char opaque[] = {1, 2, 3, 255}, transparent[] = {1, 2, 3, 254};
  for (const unsigned char* pixels : {opaque, transparent}) {
    const Image image(new QORTexturePixelImage(1, 1, RGBA, pixels));
    EXPECT_EQ(Import(image)->IsTransparent(), pixels == transparent);
  }
}

TEST(VisTextureReference, HoldsAnImageWithItsTexture) {
  auto* const image = new QORTexturePixelImage(1, 1, L);
  const Image holder(image);
  {
    VisTextureReference reference(image, true), copy = reference, other;
    EXPECT_TRUE(reference.GetGPUTexture());
    EXPECT_EQ(copy.GetCPUTexture(), image);
    EXPECT_EQ(copy, reference);
    EXPECT_NE(copy, other);
    // Clearing the CPU side leaves the texture, but clearing the GPU side further down empties the
    // whole reference.
    copy.SetCPUTexture(nullptr, true);
    EXPECT_TRUE(copy.GetGPUTexture());
    EXPECT_NE(copy, reference);
    other = reference;
    reference.SetGPUTexture(nullptr);
    EXPECT_EQ(reference, VisTextureReference());
    // No texture can be made of this.
    const Image invalid(new QORTexturePixelImage(0, 0, L));
    other.SetCPUTexture(static_cast<QORTexturePixelImage*>(invalid.Get()), true);
    EXPECT_EQ(other, VisTextureReference());
  }
  // After the scope only holder still has a reference, so AddRef must return 2; one left behind by
  // the three objects would make it 3. Release undoes this extra one.
  EXPECT_EQ(image->AddRef(), 2u);
  image->Release();
}

TEST(IVisTextureExporter, TexelsThatDDSFilesDontHaveComeInWiderOnes) {
  // Luminance is repeated into red, green and blue, BGR only changes its order, and half floats
  // become floats: 0xBE00 and 0xBFC00000 both stand for -1.5, stored low byte first.
  const struct {
    Format::Type format;
    Bytes texel, wider;
  } cases[] = {{Format::eLA8, {1, 2}, {1, 1, 1, 2}},
               {Format::eBGR8, {1, 2, 3}, {3, 2, 1}},
               {Format::eR16F, {0x00, 0xBE}, {0x00, 0x00, 0xC0, 0xBF}}};  // -1.5
  for (const auto& [format, texel, wider] : cases) {
    char* bytes = nullptr;
    uint64_t size = 0;
    ASSERT_EQ(IVisTextureExporter::ExportDDS(MakeTexture(Describe(1, 1, format), texel), bytes, size), S_OK);
    EXPECT_EQ(Texels(VisTextureFactory::CreateTextureFromBuffer(bytes, static_cast<int>(size), true, true)),
              wider);
    ::operator delete(bytes);
  }
}

TEST(IVisTextureExporter, RowsOfUnfilledBlocksKeepTheirPlaces) {
  // White and black, with other indices in each row.
  unsigned char blocks[] = {255, 255, 0, 0, 0x01, 0x04, 0x10, 0x40, 255, 255, 0, 0, 0x05, 0x50, 0xAA, 0xFF};
  // In each index byte two bits stand for one texel, lowest first. 0x01 to 0x40 move a single
  // black texel along the row, and the second block has two half-black rows, then a light and a
  // dark grey one, so a misplaced row shows.
  for (const int fromTop : {0, 1}) {
    const Image image(new QORPixelImage(4, 6, RGBA_S3TC_DXT1, blocks, QORPixelsKeep));
    // Six rows need two rows of blocks, the second only half used. The line progression says from
    // which end rows are counted, so it has to be set before the texture is made.
    image->SetDXTnLineProgression(fromTop);
    const IVisTexturePtr texture = VisTextureFactory::CreateTexture(image.Get(), true, true);
    char* bytes = nullptr;
    uint64_t size = 0;
    ASSERT_EQ(IVisTextureExporter::ExportDDS(texture, bytes, size), S_OK);
    const IVisTexturePtr read =
        VisTextureFactory::CreateTextureFromBuffer(bytes, static_cast<int>(size), true, true);
    ::operator delete(bytes);
    EXPECT_EQ(read, texture);
    const Image exported(IVisTextureExporter::Export(read));
    EXPECT_EQ(Pixels(Image(exported->Duplicate(RGBA))), Pixels(Image(image->Duplicate(RGBA)))) << fromTop;
  }
}

}  // namespace
