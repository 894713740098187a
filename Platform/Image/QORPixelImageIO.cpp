/*
 * Connects files and memory blocks with the codecs. Reading picks a codec by name or by content,
 * decodes the complete bytes and then locks the image if asked to. Writing first brings the pixels
 * into a form that the codec takes and encodes into a vector, which then goes to a file or into a
 * block for the caller. Failures come back as null or a nonzero result, and those of files are
 * reported as well.
 */
#include "Image/QORPixelImageIO.h"

#include <limits>
#include <new>

#include "Image/QORPixelImageCodec.h"
#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "System/QORMemoryGuard.h"
#include "System/QORString.h"

namespace {

using Codec = QORPixelImageCodec;
// The first codec that matches wins, so the order counts where two tests accept the same bytes.
constexpr const Codec* codecs[] = {&Codec::PNG, &Codec::JPEG, &Codec::TIFF, &Codec::BMP,
                                   &Codec::HDR, &Codec::SGI,  &Codec::TGA};

// By name or extension, in any case.
const Codec* FindCodec(QORUnicodeString name) {
  // The parameter is a copy, so the caller's string keeps its case.
  name.ToUpper();
  if (name == "JPG") return &Codec::JPEG;
  if (name == "TIF") return &Codec::TIFF;
  if (name == "RGB") return &Codec::SGI;
  for (const Codec* codec : codecs)
    if (name == codec->name) return codec;
  return nullptr;
}

const Codec* FindCodec(const unsigned char* bytes, size_t count) {
  for (const Codec* codec : codecs)
    if (codec->matches(bytes, count)) return codec;
  return nullptr;
}

QORPixelImage* Read(const Codec* codec, const void* bytes, size_t count, int readOnlyState = QORReadWrite) {
  // A null codec is allowed, so the result of FindCodec can be passed on untested.
  if (!codec || !bytes || count == 0) return nullptr;
  QORPixelImage* image = nullptr;
  try {
    image = codec->read(static_cast<const unsigned char*>(bytes), count);
  } catch (const std::bad_alloc&) {
    // Vectors inside a codec may throw; the exception ends here instead of reaching the callers.
    return QORMemoryGuard::NoMemory();
  }
  if (image && readOnlyState == QORReadOnly) image->LockAsReadOnly();
  return image;
}

QORPixelImage* Read(const Codec* codec, const std::vector<char>& content, int readOnlyState) {
  return Read(codec, content.data(), content.size(), readOnlyState);
}

QORPixelImage* OrReport(QORPixelImage* image, const QORUnicodeString& path) {
  if (!image) QORReportNotRead(path, "This is no picture that can be read");
  return image;
}

QORPixelImage* ReadFile(const Codec* codec, const QORUnicodeString& path, int readOnlyState = QORReadWrite) {
  std::vector<char> content;
  // Without a codec the file isn't opened, but the failure is still reported.
  const bool isRead = codec && QORReadFile(path, content) == 0;
  return OrReport(isRead ? Read(codec, content, readOnlyState) : nullptr, path);
}

QORPixelImage* ReadAnyFile(const QORUnicodeString& path, int readOnlyState) {
  std::vector<char> content;
  if (QORReadFile(path, content) != 0) return OrReport(nullptr, path);
  const Codec* codec = FindCodec(reinterpret_cast<const unsigned char*>(content.data()), content.size());
  // The extension is a last resort and counts for TGA alone: "a.tga" is tried as TGA, while
  // unknown content in "a.png" is refused.
  if (!codec) {
    const int dot = path.SearchSubString(".", -1, QORUnicodeString::SearchBackward);
    if (dot >= 0 && FindCodec(path.GetSubString(dot + 1)) == &Codec::TGA) codec = &Codec::TGA;
  }
  return OrReport(Read(codec, content, readOnlyState), path);
}

// Calls the writer with the pixels in the form that it takes. False when there is none.
template <class Write>
bool WithPixels(const QORPixelImage& image, Write write) {
  const QORPixelImageFormat format = image.GetFormat();
  // The comparison relies on L, LA, RGB and RGBA having the values 0 to 3. The pointer is tested
  // because an image can be without pixels.
  if (format >= L && format <= RGBA) return image.GetPixelsToRead() && write(image);
  if (format != BILEVEL && format != B8G8R8 && format != B8G8R8A8) return false;
  // Bilevel rows become one grey byte a pixel, and blue-first formats get the usual order.
  // Compressed, 16-bit and floating formats were refused above.
  const QORPixelImageFormat plainFormat = format == BILEVEL ? L : format == B8G8R8 ? RGB : RGBA;
  // The converted copy lives until the writer returns; the given image isn't changed.
  const QORPixelImageHolder plain(image.QORPixelImage::Duplicate(plainFormat));
  return plain && write(*plain.Get());
}

bool Encode(const QORPixelImage& image, const Codec& codec, std::vector<unsigned char>& bytes) try {
  // WithPixels refuses floating formats, so HDR must go past it.
  if (&codec == &Codec::HDR) return codec.write(image, bytes);
  const auto write = [&](const QORPixelImage& pixels) { return codec.write(pixels, bytes); };
  return codec.write && WithPixels(image, write);
} catch (const std::bad_alloc&) {
  QORMemoryGuard::NoMemory();
  return false;
}

int WriteFile(const QORPixelImage& image, const Codec* codec, const QORUnicodeString& path) {
  std::vector<unsigned char> bytes;
  // Encoding is complete before the path is touched, so a picture that can't be encoded leaves an
  // existing file as it was.
  if (!codec || !Encode(image, *codec, bytes)) {
    CheckFailure__("A picture can't be written in this format", __FILE__, __LINE__, path.CastToCharPtr());
    return 1;
  }
  return QORReplaceFile(path, bytes.data(), bytes.size()) == 0 ? 0 : 1;
}

int HandOut(const std::vector<unsigned char>& bytes, unsigned char*& block, int& size) {
  // The size is handed out as an int, so more than 2,147,483,647 bytes are refused.
  if (bytes.empty() || bytes.size() > size_t{std::numeric_limits<int>::max()}) return 1;
  // The block passes to the caller; without memory it stays null and size is not set.
  block = static_cast<unsigned char*>(QORMemoryGuard::Allocate(bytes.size()));
  if (!block) return 1;
  std::memcpy(block, bytes.data(), bytes.size());
  size = static_cast<int>(bytes.size());
  return 0;
}

}  // namespace

QORPixelImage* QORPixelImage::CreateFromFile(const QORString& path, int readOnlyState, int) {
  return ReadAnyFile(path.ConvertToUnicode(), readOnlyState);
}

QORPixelImage* QORPixelImage::CreateFromFile(const QORString& format, const QORString& path,
                                             int readOnlyState, int) {
  return ReadFile(FindCodec(format.ConvertToUnicode()), path.ConvertToUnicode(), readOnlyState);
}

QORPixelImage* QORPixelImage::CreateFromFileEx(const QORUnicodeString& path, int readOnlyState) {
  return ReadAnyFile(path, readOnlyState);
}

int QORPixelImage::WriteToFile(const QORString& format, const QORString& path) {
  return WriteFile(*this, FindCodec(format.ConvertToUnicode()), path.ConvertToUnicode());
}

HRESULT QORPixelImage::WriteToFileEx(const QORString& format, const QORUnicodeString& path) {
  // The int result of WriteFile is 0 for success, so it can't be returned as an HRESULT directly.
  return WriteFile(*this, FindCodec(format.ConvertToUnicode()), path) == 0 ? S_OK : E_FAIL;
}

QORPixelImage* ReadPNGPixelImage(const QORUnicodeString& path) {
  // The codec is fixed here: content of another format fails, as it isn't searched for a match.
  return ReadFile(&Codec::PNG, path);
}
QORPixelImage* ReadJPEGPixelImage(const QORUnicodeString& path) {
  return ReadFile(&Codec::JPEG, path);
}
QORPixelImage* ReadBMPPixelImage(const QORUnicodeString& path) {
  return ReadFile(&Codec::BMP, path);
}
QORPixelImage* ReadTIFFPixelImage(const QORUnicodeString& path) {
  return ReadFile(&Codec::TIFF, path);
}

QORPixelImage* ReadMemoryPNGPixelImage(const void* bytes, size_t count, uint64_t maxPixels) {
  // The header is counted before decoding, so a picture that is too large costs no pixel memory: a
  // limit of 1,000,000 refuses 2000 x 1000. A damaged header counts as 0, passes this test and is
  // left to the decoder.
  if (!bytes || QORCountPNGPixels(static_cast<const unsigned char*>(bytes), count) > maxPixels)
    return nullptr;
  return Read(&Codec::PNG, bytes, count);
}
QORPixelImage* ReadMemoryJPEGPixelImage(const void* bytes, size_t count, uint64_t maxPixels) {
  if (!bytes || QORCountJPEGPixels(static_cast<const unsigned char*>(bytes), count) > maxPixels)
    return nullptr;
  return Read(&Codec::JPEG, bytes, count);
}

QORPixelImage* ReadMemGenericPixelImage(const void* bytes, size_t count, int readOnlyState, int) {
  // This precedes FindCodec, whose tests look at the bytes. With no path there is no extension to
  // fall back on.
  if (!bytes) return nullptr;
  return Read(FindCodec(static_cast<const unsigned char*>(bytes), count), bytes, count, readOnlyState);
}

int WriteToMemoryPNGPixelImage(const QORPixelImage& image, unsigned char*& bytes, int& size, int) {
  // Cleared first, so that a failure leaves null and 0 behind.
  bytes = nullptr, size = 0;
  std::vector<unsigned char> encoded;
  return Encode(image, Codec::PNG, encoded) ? HandOut(encoded, bytes, size) : 1;
}

int WriteToMemoryJPEGPixelImage(const QORPixelImage& image, unsigned char*& bytes, int& size, int quality,
                                int) try {
  bytes = nullptr, size = 0;
  std::vector<unsigned char> encoded;
  // The write function of a codec takes no quality, so this calls QORWriteJPEG itself. It
  // therefore bypasses Encode and needs its own handler for std::bad_alloc.
  const auto write = [&](const QORPixelImage& pixels) { return QORWriteJPEG(pixels, quality, encoded); };
  return WithPixels(image, write) ? HandOut(encoded, bytes, size) : 1;
} catch (const std::bad_alloc&) {
  QORMemoryGuard::NoMemory();
  return 1;
}
