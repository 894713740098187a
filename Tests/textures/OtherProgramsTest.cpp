// Texture files go to ImageMagick and come from it.

#include <tuple>

#include "OtherProgram.h"
#include "TextureSupport.h"
#include "textures/IVisTextureExporter.h"
#include "textures/VisTextureFactory.h"
#include "textures/vDDSExporter.h"

namespace {

using Format = IVisTextureFormat;

// Load brings a file of the directory in as a texture, and WriteAndRead sends a texture the other
// way: our DDS exporter writes it, the other program turns it into PNG, and our reader takes that
// PNG as an image to compare.
class OtherPrograms : public OtherProgram {
 protected:
  IVisTexturePtr Load(const std::string& file) const {
    return VisTextureFactory::CreateTextureFromFile(directory.Path(file).c_str(), true, true);
  }

  // One image of what the other program reads from our file.
  Image WriteAndRead(const IVisTexturePtr& texture, int image = 0) {
    char* bytes = nullptr;
    uint64_t size = 0;
    EXPECT_EQ(vDDSExporter().Export(texture, bytes, size), S_OK);
    // The string takes a copy of the exported bytes, so the buffer, which belongs to the caller,
    // can be released right after.
    directory.Write("ours.dds", std::string(bytes, size));
    ::operator delete(bytes);
    // The number in brackets selects one picture of a file that holds several, such as a face of a
    // cube.
    EXPECT_TRUE(Convert("ours.dds[" + std::to_string(image) + "]", "ours.png"));
    return Image(QORPixelImage::CreateFromFile(directory.Path("ours.png").c_str(), QORReadWrite, 0));
  }
};

TEST_F(OtherPrograms, CompressedFilesAndBack) {
  const struct {
    const char* compression;
    Format::Type format;
    QORPixelImageFormat imageFormat;
    // Largest channel difference that is accepted. Block compression loses detail, so those kinds
    // get 12, while uncompressed pixels must match exactly.
    int difference;
  } kinds[] = {{"none", Format::eBGRA8, B8G8R8A8, 0},
               {"dxt1", Format::eDXT1, RGBA_S3TC_DXT1, 12},
               {"dxt5", Format::eDXT5, RGBA_S3TC_DXT5, 12}};
  ASSERT_EQ(picture->WriteToFile("PNG", directory.Path("picture.png").c_str()), 0);
  for (const auto& [compression, format, imageFormat, difference] : kinds) {
    SCOPED_TRACE(compression);
    ASSERT_TRUE(
        Convert("picture.png", "theirs.dds",
                {"-define", std::string("dds:compression=") + compression, "-define", "dds:mipmaps=3"}));
    const IVisTexturePtr texture = Load("theirs.dds");
    ASSERT_TRUE(texture);
    EXPECT_EQ(texture->GetFormat(), format);
    // Three mipmaps are asked for besides the full picture, which makes four levels: 32x16, 16x8,
    // 8x4 and 4x2.
    EXPECT_EQ(texture->GetMipmapLevelCount(), 4u);
    for (int level = 0; level < 2; ++level) {
      Bytes texels = Texels(texture, level);
      // The image uses the memory of texels without owning it, so texels is declared first and
      // outlives it.
      const Image read(
          new QORPixelImage(Width >> level, Height >> level, imageFormat, texels.data(), QORPixelsKeep));
      const Image expected(picture->CreateZoomedImage(Width >> level, Height >> level, 1));
      // The two programs shrink the picture in their own ways, so the smaller level gets 8 more:
      // 20 instead of 12 for dxt1, and 8 instead of 0 for none.
      EXPECT_LE(Compare(read, expected), difference + 8 * level) << level;
    }
    // The texture that came from their file now goes out through our exporter, which tests the way
    // back for the same format.
    EXPECT_LE(Compare(WriteAndRead(texture), picture), difference);
  }
}

TEST_F(OtherPrograms, PicturesAndBack) {
  // The lossless formats must return the very same colours. JPEG is encoded once by us and once by
  // the other program, and 12 covers both losses.
  for (const auto& [format, name, difference] :
       {std::tuple("PNG", "png", 0), std::tuple("TIFF", "tif", 0), std::tuple("BMP", "bmp", 0),
        std::tuple("JPEG", "jpg", 12)}) {
    SCOPED_TRACE(name);
    const std::string ours = std::string("ours.") + name, theirs = std::string("theirs.") + name;
    ASSERT_EQ(picture->WriteToFile(format, directory.Path(ours).c_str()), 0);
    ASSERT_TRUE(Convert(ours, theirs));
    const IVisTexturePtr texture = Load(theirs);
    ASSERT_TRUE(texture);
    EXPECT_LE(Compare(Image(IVisTextureExporter::Export(texture)), picture), difference);
  }
  // HDR files hold floating-point colours with an exponent shared by the channels of a pixel, so
  // the picture goes there as floats and may come back off by 2 through rounding.
  const Image floats(picture->Duplicate(RGB_f));
  ASSERT_EQ(floats->WriteToFile("HDR", directory.Path("ours.hdr").c_str()), 0);
  ASSERT_TRUE(Convert("ours.hdr", "theirs.hdr"));
  EXPECT_LE(Compare(Image(IVisTextureExporter::Export(Load("theirs.hdr"))), picture), 2);
}

TEST_F(OtherPrograms, ReadWhatWeWrite) {
  for (const QORPixelImageFormat format : {L, RGB, B8G8R8A8}) {
    SCOPED_TRACE(format);  // not RGBA: that program takes the first byte for blue whatever the file says
    const Image image(picture->Duplicate(format));
    // The expected picture is the one already changed to the format. For L that is the grey
    // version, so the loss of colour does not count as a difference.
    EXPECT_EQ(Compare(WriteAndRead(VisTextureFactory::CreateTexture(image.Get(), true, true)), image), 0);
  }
  // Each face with its level in another grey.
  const IVisTextureHeader header = Describe(2, 2, Format::eRGB8, 2, IVisTextureType::eTextureCube);
  Bytes texels(VisTexture::GetDataSize(header, IVisTexture::kAllMipLevels));
  // A face of 2 by 2 RGB pixels takes 12 bytes, so the first 72 bytes are six faces: bytes 0 to 11
  // hold 0, bytes 12 to 23 hold 10, and bytes 60 to 71 hold 50.
  for (size_t i = 0; i < 72; ++i) texels[i] = static_cast<uint8_t>(i / 12 * 10);
  // Pictures in the file follow the order of CubeFaceOrder: where that gives 3 for a picture, its
  // grey must be 30. One channel of one pixel is enough, as a face has a single grey.
  for (const unsigned face : {1, 2, 3})
    EXPECT_EQ(Pixels(WriteAndRead(MakeTexture(header, texels), face))[0], int(VKL::CubeFaceOrder[face]) * 10);
}

TEST_F(OtherPrograms, RareKindsOfPicturesAreReadAsTheirPNG) {
  ASSERT_EQ(picture->WriteToFile("PNG", directory.Path("source.png").c_str()), 0);
  const auto read = [&](const char* file) {
    // Our own reader decodes the file. The result is brought to RGBA so that it has as many values
    // as the PNG, whatever format the file was read in.
    const Image image(QORPixelImage::CreateFromFile(directory.Path(file).c_str()));
    return Pixels(Image(image ? image->Duplicate(RGBA) : nullptr));
  };
  // The first string is the name of the file to make, and the rest are the options that give it
  // its rare form.
  const std::vector<std::string> cases[] = {
      {"grey.tif", "-type", "GrayscaleAlpha", "-depth", "16"},
      {"old.bmp", "-alpha", "off", "-define", "bmp:format=bmp2", "-type", "TrueColor"},
      {"few.bmp", "-alpha", "off", "-define", "bmp:format=bmp2", "-colors", "16"}};
  for (const std::vector<std::string>& arguments : cases) {
    const char* const file = arguments[0].c_str();
    ASSERT_TRUE(Convert("source.png", file, {arguments.begin() + 1, arguments.end()}) &&
                Convert(file, "back.png"));
    // The PNG was made by the other program from the same rare file, so its decoding is the
    // measure for ours.
    const std::vector<int> ours = read(file), theirs = read("back.png");
    ASSERT_EQ(ours.size(), theirs.size()) << file;
    // A difference of 1 leaves room for rounding, as when 16 bits are reduced to 8.
    for (size_t i = 0; i < ours.size(); ++i) ASSERT_NEAR(ours[i], theirs[i], 1) << file << " " << i;
    if (arguments[0].ends_with(".bmp")) {
      // The header size follows the 14 bytes of the BMP file header. 12 is the old short header,
      // so this makes sure that the option took effect and the old form was really read.
      EXPECT_EQ(directory.Read(file)[14], 12) << "the size of the header";
    }
  }
}

}  // namespace
