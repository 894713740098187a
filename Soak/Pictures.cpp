/*
 * Stores pictures, reads them back and compares them. In memory, a pixel is red, green, blue and
 * alpha from the highest byte down. Files have no alpha and the opposite order of rows, so Save
 * and Load both go through y backwards, and each must change with the other.
 */
#include "Pictures.h"

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "System/QORString.h"

void Save(const Picture& picture, const std::string& path) {
  std::vector<unsigned char> bytes;
  for (int y = Stage::Height; y-- > 0;)
    for (int x = 0; x < Stage::Width; ++x)
      for (const int shift : {24, 16, 8}) bytes.push_back(picture[y * Stage::Width + x] >> shift & 255);
  const QORHolder<QORPixelImage> image(
      new QORPixelImage(Stage::Width, Stage::Height, RGB, bytes.data(), QORPixelsKeep));
  image->WriteToFile("PNG", path.c_str());
}

Picture Load(const std::string& path) {
  Picture picture(size_t{Stage::Width} * Stage::Height);
  const QORHolder<QORPixelImage> image(QORPixelImage::CreateFromFile(path.c_str()));
  int width = 0, height = 0;
  if (image) image->GetSize(width, height);
  // A file that can't be read leaves the width at 0, so the test ends before it uses the null
  // image. The result then has the full size but only zeros, which no loaded pixel can be, as
  // those end in 0xFF.
  if (width != Stage::Width || height != Stage::Height || image->GetFormat() != RGB) return picture;
  const unsigned char* bytes = image->GetPixelsToRead();
  for (int y = Stage::Height; y-- > 0;)
    for (int x = 0; x < Stage::Width; ++x, bytes += 3)
      picture[y * Stage::Width + x] = uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | 0xFF;
  return picture;
}

// All pictures have the size of the stage. The last one is painted white before the others are
// read, so it must be neither of them.
int MarkOdd(const Picture& a, const Picture& b, Picture& where) {
  constexpr int Shades = 24;
  constexpr uint32_t Black = 0xFF, Grey = 0xC0C0C0FF, White = 0xFFFFFFFF;
  where.assign(a.size(), White);
  int count = 0;
  for (int y = 0; y < Stage::Height; ++y)
    for (int x = 0; x < Stage::Width; ++x) {
      const int pixel = y * Stage::Width + x;
      if (a[pixel] == b[pixel]) continue;
      // Asked both ways: a thin line that only one picture has is missing in the other, though
      // each pixel of the other may still find its like beside the line.
      const bool isOdd = !ShowsNear(b, x, y, a[pixel], Shades) || !ShowsNear(a, x, y, b[pixel], Shades);
      where[pixel] = isOdd ? Black : Grey;
      count += isOdd;
    }
  return count;
}
