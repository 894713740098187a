// Pictures, animations and textures.

#include <algorithm>

#include "Image/QORPixelImage.h"
#include "Image/QORPixelImageIO.h"
#include "Image/QORVizPixelImageAnimation.h"
#include "Readers.h"
#include "System/QORString.h"
#include "System/QORSysCRC32.h"
#include "System/QORUnicodeString.h"
#include "support/Held.h"
#include "support/TemporaryDirectory.h"
#include "textures/IVisTexture.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/QORVizDDS.h"
#include "textures/VisTextureFactory.h"

namespace {

using Bytes = std::vector<std::string>;

// The same for PNG and MNG, so both are walked alike.
constexpr size_t SignatureSize = 8;
constexpr std::string_view AnimationSignature = "\x8AMNG\r\n\x1A\n";

uint32_t GetLong(const char* bytes) {
  uint32_t value = 0;
  // The highest byte comes first: 0 0 1 2 gives 258. Without the cast, a byte from 0x80 up could
  // be negative and would set all the bits above it.
  for (int i = 0; i < 4; ++i) value = value << 8 | static_cast<unsigned char>(bytes[i]);
  return value;
}

std::string Long(uint64_t value) {
  std::string bytes;
  // Shifts by 24, 16, 8 and 0, the reverse of GetLong. Bits above the 32nd are lost.
  for (int shift = 32; (shift -= 8) >= 0;) bytes += static_cast<char>(value >> shift);
  return bytes;
}

// PNG files and animations are chunks: their length, name and content, and a checksum.
std::string MendChecksums(std::string file) {
  // Only the letters are compared, as the byte before them differs in the two formats. Other files
  // come back unchanged.
  if (file.size() < SignatureSize || (file.substr(1, 3) != "PNG" && file.substr(1, 3) != "MNG")) return file;
  // 12 bytes are the least chunk: length, name and checksum. The step below never goes past the
  // end, so the difference can't wrap.
  for (size_t place = SignatureSize; file.size() - place >= 12;) {
    const size_t length = GetLong(&file[place]);
    // A length that reaches past the file ends the walk, and the rest stays as it came.
    if (length > file.size() - place - 12) break;
    // The checksum covers name and content, not the length. A chunk at 8 with 13 bytes of content
    // has it at 29, and the next chunk begins at 33.
    file.replace(place + 8 + length, 4, Long(QORSysCRC32(&file[place + 4], 4 + length)));
    place += 12 + length;
  }
  return file;
}

Held<QORPixelImage> MakePicture() {
  Held<QORPixelImage> picture(new QORPixelImage(7, 5, RGB));
  // 7 by 5 pixels of three bytes are 105. The value rises every three pixels, up to 11 * 21 = 231,
  // which fits a byte.
  for (int i = 0; i < 105; ++i) picture->GetPixelsToModify()[i] = static_cast<unsigned char>(i / 9 * 21);
  return picture;
}

Bytes WritePictures() {
  const TemporaryDirectory folder;
  Bytes files;
  const Held<QORPixelImage> bright(new QORPixelImage(9, 2, RGB_f));
  // 9 by 2 pixels of three floats are 54. A brightness of 3 is more than formats of whole bytes
  // can hold.
  std::fill_n(bright->GetFloatingPixelsToModify(), 54, 3.f);
  bright->WriteToFile("HDR", folder.Path("HDR").c_str());
  for (const char* const format : {"BMP", "PNG", "JPEG", "TIFF"})
    MakePicture()->WriteToFile(format, folder.Path(format).c_str());
  for (const char* const format : {"HDR", "BMP", "PNG", "JPEG", "TIFF"}) files.push_back(folder.Read(format));
  // Formats that are only read, each with a run of four pixels.
  const std::string header("\x01\xDA\1\1\0\2\0\4\0\1\0\1", 12);
  // Header, filling and the two numbers take 12 + 500 + 4 + 4 = 520 bytes, which is where the run
  // starts and what the first number says.
  files.push_back(header + std::string(500, '\0') + Long(520) + Long(2) + "\4\7");
  // The length is given because a plain literal would end at its first zero.
  files.emplace_back("\0\0\12\0\0\0\0\0\0\0\0\0\2\0\2\0\30\0\203abc", 22);
  return files;
}

bool ReadPicture(std::string_view bytes) {
  const std::string file = MendChecksums(std::string(bytes));
  // The picture is let go at once, as only its acceptance counts.
  if (Held<QORPixelImage>(ReadMemGenericPixelImage(file.data(), file.size()))) return true;
  // One of these formats is told by the name only.
  const TemporaryDirectory folder;
  // Checksums are mended already, so both attempts see the same bytes.
  folder.Write("picture", file);
  return !!Held<QORPixelImage>(
      QORPixelImage::CreateFromFile("TGA", folder.Path("picture").c_str(), QORReadWrite, 0));
}

Bytes WriteAnimation() {
  const TemporaryDirectory folder;
  MakePicture()->WriteToFile("PNG", folder.Path("frame").c_str());
  // Without its signature, the picture is a row of chunks that can stand inside the animation.
  const std::string frame = folder.Read("frame").substr(SignatureSize);
  const auto chunk = [](const char* name, const std::string& content) {
    // The checksum is left 0 here, and ReadAnimation fills it in.
    return Long(content.size()) + name + content + Long(0);
  };
  // The screen is 9 by 6. DEFI moves the second picture by 3 and 2, so with its 7 by 5 pixels it
  // reaches over the edge.
  return {std::string(AnimationSignature) +
          chunk("MHDR", Long(9) + Long(6) + Long(10) + Long(0) + Long(2) + Long(0) + Long(1)) + frame +
          chunk("FRAM", std::string("\1a\0\2\0\0\0", 7) + Long(5)) +
          chunk("DEFI", Long(0) + Long(3) + Long(2)) + frame + chunk("MEND", "")};
}

bool ReadAnimation(std::string_view bytes) {
  const TemporaryDirectory folder;
  folder.Write("animation", MendChecksums(std::string(bytes)));
  return !!Held<QORVizPixelImageAnimation>(
      QORVizPixelImageAnimation::CreateQORVizPixelImageAnimationFromMNG(folder.Path("animation").c_str()));
}

Bytes WriteTexture() {
  unsigned char* bytes = nullptr;
  int size = 0;
  SaveTextureIntoDDSBuffer(MakePicture().get(), bytes, size);
  // Copied before the buffer is given back below.
  const std::string file(reinterpret_cast<char*>(bytes), size);
  ::operator delete(bytes);
  return {file};
}

bool ReadTexture(std::string_view bytes) {
  const auto size = static_cast<int>(bytes.size());
  const IVisTexturePtr texture = VisTextureFactory::CreateTextureFromBuffer(bytes.data(), size, false, true);
  // Runs even if the first reader refused the bytes, so both see every input. Accepted means
  // accepted by both.
  const Held<QORPixelImage> image(
      CreateTextureFromDDSBuffer(reinterpret_cast<const unsigned char*>(bytes.data()), size, 1));
  return texture && image;
}

const Readers readers = {
    {"picture", WritePictures, ReadPicture},
    {"animation", WriteAnimation, ReadAnimation},
    {"texture", WriteTexture, ReadTexture},
};

}  // namespace
