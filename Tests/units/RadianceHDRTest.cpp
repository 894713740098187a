/*
 * Writes small float images as Radiance HDR bytes and reads them back, checking exact bytes,
 * precision and refusals. Write and Floats convert between plain numbers and files or images, so
 * each test compares simple values. A refused file shows as a null result plus a message on
 * stdout.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "Image/QORPixelImageIO.h"
#include "support/ImageSupport.h"
#include "textures/IVisTextureExporter.h"
#include "textures/VisTextureFactory.h"
#include "units/RadianceHDR.h"

using namespace vis::unit;

namespace {

const std::string Start = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n";

std::string Write(int width, int height, std::vector<float> pixels) {
  const Image image(new QORPixelImage(width, height, RGB_f, pixels.data(), QORPixelsKeep));
  char* bytes;
  uint64_t size;
  WriteRadianceHDR(VisTextureFactory::CreateTexture(image.Get(), false, true), bytes, size);
  // The bytes are the caller's to free, so they are copied out first; the explicit size keeps
  // embedded zeros.
  const std::string file(bytes, size);
  ::operator delete(bytes);
  return file;
}

std::vector<float> Floats(const Image& image) {
  int width, height;
  image->GetSize(width, height);
  return {image->GetFloatingPixelsToRead(), image->GetFloatingPixelsToRead() + 3 * width * height};
}

TEST(RadianceHDR, WritesTheTopRowFirstAndClamps) {
  // The last pixel comes first. Its largest part, 1, is 0.5 * 2^1, so the exponent byte is 128 + 1
  // = 0x81 and the parts become 0x40, 0x80 and 0x20. Negative and NaN parts turn to 0, infinity
  // saturates.
  EXPECT_EQ(Write(1, 4, {1e-33f, 0, 0, -1, NAN, 1, INFINITY, 1, 0, 0.5f, 1, 0.25f}),
            Start + "-Y 4 +X 1\n" + std::string("\x40\x80\x20\x81\xFF\0\0\xFF\0\0\x80\x81\0\0\0\0", 16));
}

TEST(RadianceHDR, ComesBackWithinItsPrecision) {
  std::vector<float> pixels(3 * 9 * 5);
  for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = std::exp(static_cast<float>(i) / 3 - 20);
  const std::string file = Write(9, 5, pixels);
  const std::vector<float> read =
      Floats(Image(IVisTextureExporter::Export(ReadRadianceHDR(file.data(), file.size()))));
  // Values rise with i, so blue is the largest of its pixel and sets the shared exponent. Its
  // mantissa is at least 128, which bounds the step by blue / 128.
  for (size_t i = 0; i < pixels.size(); ++i) EXPECT_NEAR(read[i], pixels[i], pixels[i - i % 3 + 2] / 128);
  EXPECT_EQ(Floats(Image(ReadMemGenericPixelImage(file.data(), file.size()))), read);
}

TEST(RadianceHDR, RefusesOtherHeadersAndMissingPixels) {
  // The last size, 65536 * 65536, is 2^32 and would wrap to 0 in 32 bits.
  const std::pair<std::string, const char*> files[] = {{"#?RADIANCE\r\n", "First line"},
                                                       {"#?RGBE\nEXPOSURE=1\n", "Second line"},
                                                       {Start + "-Y 1 +X 1", "dimensions"},
                                                       {Start + "-Y -1 +X -1\nabcd", "dimensions"},
                                                       {Start + "-Y 65536 +X 65536\nabcd", "dimensions"}};
  for (const auto& [file, message] : files) {
    testing::internal::CaptureStdout();
    EXPECT_FALSE(ReadRadianceHDR(file.data(), file.size()));
    EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::HasSubstr(message));
  }
}

}  // namespace
