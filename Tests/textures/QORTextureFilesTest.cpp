// Pictures and textures go to another program and come from it, in all file formats.

#include "Image/QORPixelImageIO.h"
#include "OtherProgram.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "System/QORUnicodeString.h"
#include "textures/QORVizDDS.h"
#include "textures/QORVizTextureWithMipMap.h"

namespace {

// Adds paths as QORUnicodeString, which the functions for DDS and BMP files take, and a Convert
// that returns what the other program sees as an image.
class TextureFiles : public OtherProgram {
 protected:
  QORUnicodeString Path(const char* file) const { return QORUnicodeString(directory.Path(file)); }

  // What the other program finds in a file.
  Image Convert(const std::string& file) {
    // The Convert of this class hides the one of the base class, so the version with two files and
    // options must be called with OtherProgram:: in front.
    EXPECT_TRUE(OtherProgram::Convert(file, "converted.png"));
    return Image(QORPixelImage::CreateFromFileEx(Path("converted.png"), QORReadWrite));
  }
};

TEST_F(TextureFiles, PicturesInBothDirections) {
  const struct {
    const char* file;
    const char* format;
    // The format the picture is changed to before it is written. BMP, JPEG and HDR get pixels
    // without alpha here.
    QORPixelImageFormat pixels;
    int difference;
  } kinds[] = {{"a.png", "PNG", RGBA, 0},  {"a.tif", "TIFF", RGBA, 0}, {"a.bmp", "BMP", RGB, 0},
               {"a.jpg", "JPEG", RGB, 12}, {"a.hdr", "HDR", RGB_f, 2}, {"a.dds", "DDS", RGBA, 0}};
  for (const auto& [file, format, pixels, difference] : kinds) {
    SCOPED_TRACE(format);
    const Image image(picture->Duplicate(pixels));
    const QORHolder<QORTexturePixelImage> texture(new QORTexturePixelImage(*image));
    ASSERT_EQ(texture->WriteToFile(format, directory.Path(file).c_str()), 0);
    // The other program takes the numbers of HDR files for light, not for colours.
    if (pixels != RGB_f) {
      EXPECT_LE(Compare(Convert(file), picture), difference);
    }

    // The ending is taken over, so a.tif becomes theirs.tif, and the other program chooses the
    // output format by it.
    ASSERT_TRUE(OtherProgram::Convert(file, std::string("theirs") + std::strrchr(file, '.'),
                                      {"-define", "dds:compression=none"}));
    const std::string theirs = directory.Path(std::string("theirs") + std::strrchr(file, '.'));
    // The image belongs to the shared list and not to the test, so it is not put in a holder.
    // EmptyList below gives the images back.
    QORTexturePixelImage* const read = QORTexturePixelImage::GetImage(theirs.c_str(), QORReadOnly);
    ASSERT_TRUE(read);
    // The picture has now been encoded by both programs, so the loss may be twice as large: 24 for
    // JPEG, while lossless formats stay at 0.
    EXPECT_LE(Compare(Image(read->Duplicate()), picture), 2 * difference);
  }
  QORTexturePixelImage::EmptyList();
}

// The file of the other program tests runs of 8-bit indices. Its header and palette are then used
// again for a small hand-made picture with runs of 4-bit indices.
TEST_F(TextureFiles, TheirBMPWithRuns) {
  ASSERT_EQ(Image(picture->Duplicate(RGB))->WriteToFile("PNG", directory.Path("picture.png").c_str()), 0);
  ASSERT_TRUE(
      OtherProgram::Convert("picture.png", "runs.bmp",
                            {"-crop", "29x16+0+0", "-colors", "40", "-type", "Palette", "-compress", "RLE"}));
  std::vector<char> file;
  ASSERT_EQ(QORReadFile(Path("runs.bmp"), file), 0);
  // Byte 30 is the compression field, where 1 means runs of 8-bit indices. Without this check an
  // uncompressed file would pass and test nothing.
  ASSERT_EQ(file[30], 1) << "has no runs";
  EXPECT_EQ(Compare(Image(ReadMemGenericPixelImage(file.data(), file.size())), Convert("runs.bmp")), 0);
  // With the last 20 bytes gone the data ends too early, and the reader must return null instead
  // of half a picture.
  EXPECT_FALSE(ReadMemGenericPixelImage(file.data(), file.size() - 20));

  // The same header over two rows of four bits: a run, indices as they are, and a move.
  std::vector<char> small(file.begin(), file.begin() + (file[10] & 0xFF) + 256 * file[11]);
  // Width 6, height 2, 4 bits for a pixel and compression 2, runs of 4-bit indices. Single bytes
  // are enough, as the old values 29 and 16 left the higher bytes at zero.
  small[18] = 6, small[22] = 2, small[28] = 4, small[30] = 2;
  // 3, 0x12 is a run of three pixels 1 2 1. 0, 3 announces three plain indices, 3 4 5, and 0, 0
  // ends the row. 0, 2, 5, 0 moves five pixels to the right, 1, 0x60 sets one pixel to 6, and 0, 1
  // ends the picture.
  small.insert(small.end(), {3, 0x12, 0, 3, 0x34, 0x50, 0, 0, 0, 2, 5, 0, 1, 0x60, 0, 1});
  std::vector<int> expected;
  // Pixels passed over by the move have index 0. Palette entries follow the header, four bytes
  // each with blue first, so the channels are taken as 2, 1, 0. With a header of 40 bytes, red of
  // index 6 is byte 14 + 40 + 24 + 2 = 80.
  for (const int index : {1, 2, 1, 3, 4, 5, 0, 0, 0, 0, 0, 6})
    for (const int channel : {2, 1, 0})
      expected.push_back(small[14 + small[14] + 4 * index + channel] & 0xFF);
  EXPECT_EQ(Pixels(Image(ReadMemGenericPixelImage(small.data(), small.size()))), expected);
}

TEST_F(TextureFiles, DDSInAllFormatsWithLevels) {
  for (const QORPixelImageFormat format : {L, RGB, RGBA}) {  // it has no grey with alpha
    SCOPED_TRACE(format);
    const QORHolder<QORVizTextureWithMipMap> texture(new QORVizTextureWithMipMap(Width, Height, format));
    const Image first(picture->Duplicate(format)), second(first->CreateZoomedImage(Width / 2, Height / 2, 1));
    // Levels are added from the largest to the smallest, 32x16 and then 16x8.
    for (const Image* level : {&first, &second})
      texture->AddMipMap(QORHolder<QORVizMipMapPixelImage>(new QORVizMipMapPixelImage(**level)).get());
    ASSERT_EQ(SaveTextureIntoDDSFile(Path("ours.dds"), texture.get()), S_OK);
    // The file holds two levels, and [0] selects the full picture, which must be unchanged as
    // nothing here is compressed.
    EXPECT_EQ(Compare(Convert("ours.dds[0]"), first), 0);
  }
}

TEST_F(TextureFiles, TheirDDSWithLevels) {
  ASSERT_EQ(picture->WriteToFile("PNG", directory.Path("picture.png").c_str()), 0);
  for (const auto& [compression, format] :
       {std::pair("none", RGBA), std::pair("dxt1", RGB_S3TC_DXT1), std::pair("dxt5", RGBA_S3TC_DXT5)}) {
    SCOPED_TRACE(compression);
    ASSERT_TRUE(OtherProgram::Convert(
        "picture.png", "theirs.dds",
        {"-define", std::string("dds:compression=") + compression, "-define", "dds:mipmaps=3"}));
    const QORHolder<QORTexturePixelImage> texture(CreateTextureFromDDSFile(Path("theirs.dds"), 1));
    ASSERT_TRUE(texture);
    // This must hold before the cast to QORVizTextureWithMipMap below, so the test stops here if
    // the file came in as another type.
    ASSERT_EQ(texture->GetTextureType(), QORTextureWithMipMap);
    EXPECT_EQ(texture->GetFormat(), format);
    EXPECT_EQ(static_cast<QORVizTextureWithMipMap&>(*texture).GetMipMapCount(), 4u);
    EXPECT_LE(Compare(Image(ExtractPixelImageFromTexture(texture.get())), picture), 12);

    // The texture is saved in the format it was read in, so the compressed kinds go back as blocks
    // and the limit of 12 covers them as well.
    ASSERT_EQ(SaveTextureIntoDDSFile(Path("ours.dds"), texture.get()), S_OK);
    EXPECT_LE(Compare(Convert("ours.dds"), picture), 12);
  }
}

}  // namespace
