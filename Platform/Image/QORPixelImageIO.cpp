#include "Image/QORPixelImageIO.h"

#include <cstdio>
#include <limits>
#include <memory>
#include <new>
#include <sys/stat.h>

#include "Image/QORPixelImageCodec.h"
#include "System/QORString.h"
#include "System/QORUnicodeString.h"

namespace {

using Codec = QORPixelImageCodec;
constexpr const Codec* codecs[] = {&Codec::PNG, &Codec::JPEG, &Codec::TIFF, &Codec::BMP,
                                   &Codec::HDR, &Codec::SGI,  &Codec::TGA};

// By name or extension, in any case.
const Codec* FindCodec(QORUnicodeString name) {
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

struct CloseFile {
  void operator()(std::FILE* file) const { std::fclose(file); }
};

// The content of a regular file of at most 4 GB.
class FileContent {
 public:
  explicit FileContent(const char* path) {
    const std::unique_ptr<std::FILE, CloseFile> file(std::fopen(path, "rb"));
    struct stat status;
    if (!file || fstat(fileno(file.get()), &status) != 0 || !S_ISREG(status.st_mode)) return;
    if (status.st_size <= 0 || status.st_size > std::numeric_limits<uint32_t>::max()) return;
    m_Bytes.reset(new (std::nothrow) unsigned char[status.st_size]);
    if (m_Bytes) m_Count = std::fread(m_Bytes.get(), 1, status.st_size, file.get());
  }
  const unsigned char* GetBytes() const { return m_Bytes.get(); }
  size_t GetCount() const { return m_Count; }

 private:
  std::unique_ptr<unsigned char[]> m_Bytes;
  size_t m_Count = 0;
};

QORPixelImage* Read(const Codec* codec, const void* bytes, size_t count, int readOnlyState = QORReadWrite) {
  if (!codec || !bytes || count == 0) return nullptr;
  QORPixelImage* image = nullptr;
  try {
    image = codec->read(static_cast<const unsigned char*>(bytes), count);
  } catch (const std::bad_alloc&) {
  }
  if (image && readOnlyState == QORReadOnly) image->LockAsReadOnly();
  return image;
}

QORPixelImage* ReadFile(const Codec* codec, const char* path, int readOnlyState = QORReadWrite) {
  const FileContent content(path);
  return Read(codec, content.GetBytes(), content.GetCount(), readOnlyState);
}

QORPixelImage* ReadAnyFile(const char* path, int readOnlyState) {
  const FileContent content(path);
  if (content.GetCount() == 0) return nullptr;
  const Codec* codec = FindCodec(content.GetBytes(), content.GetCount());
  if (!codec) {
    const std::string_view name(path);
    const size_t dot = name.rfind('.');
    if (dot != name.npos && FindCodec(QORUnicodeString(name.substr(dot + 1))) == &Codec::TGA)
      codec = &Codec::TGA;
  }
  return Read(codec, content.GetBytes(), content.GetCount(), readOnlyState);
}

// Calls the writer with the pixels in the form that it takes. False when there is none.
template <class Write>
bool WithPixels(const QORPixelImage& image, Write write) {
  const QORPixelImageFormat format = image.GetFormat();
  try {
    if (format >= L && format <= RGBA) return image.GetPixelsToRead() && write(image);
    if (format != BILEVEL && format != B8G8R8 && format != B8G8R8A8) return false;
    const QORPixelImageHolder plain(image.QORPixelImage::Duplicate(format == BILEVEL  ? L
                                                                   : format == B8G8R8 ? RGB
                                                                                      : RGBA));
    return plain && write(*plain.Get());
  } catch (const std::bad_alloc&) {
    return false;
  }
}

bool Encode(const QORPixelImage& image, const Codec& codec, std::vector<unsigned char>& bytes) {
  if (&codec == &Codec::HDR) return codec.write(image, bytes);
  return codec.write &&
         WithPixels(image, [&](const QORPixelImage& pixels) { return codec.write(pixels, bytes); });
}

int WriteFile(const QORPixelImage& image, const Codec* codec, const char* path) {
  std::vector<unsigned char> bytes;
  if (!codec || !Encode(image, *codec, bytes)) return 1;
  std::unique_ptr<std::FILE, CloseFile> file(std::fopen(path, "wb"));
  if (!file) return 1;
  const bool isWritten = std::fwrite(bytes.data(), 1, bytes.size(), file.get()) == bytes.size();
  if (std::fclose(file.release()) == 0 && isWritten) return 0;
  std::remove(path);
  return 1;
}

int HandOut(const std::vector<unsigned char>& bytes, unsigned char*& block, int& size) {
  if (bytes.empty() || bytes.size() > size_t{std::numeric_limits<int>::max()}) return 1;
  block = static_cast<unsigned char*>(::operator new(bytes.size(), std::nothrow));
  if (!block) return 1;
  std::memcpy(block, bytes.data(), bytes.size());
  size = static_cast<int>(bytes.size());
  return 0;
}

}  // namespace

QORPixelImage* QORPixelImage::CreateFromFile(const QORString& path, int readOnlyState, int) {
  return ReadAnyFile(path.CastToCharPtr(), readOnlyState);
}

QORPixelImage* QORPixelImage::CreateFromFile(const QORString& format, const QORString& path,
                                             int readOnlyState, int) {
  return ReadFile(FindCodec(format.ConvertToUnicode()), path.CastToCharPtr(), readOnlyState);
}

QORPixelImage* QORPixelImage::CreateFromFileEx(const QORUnicodeString& path, int readOnlyState) {
  return ReadAnyFile(path.ConvertToChar(), readOnlyState);
}

int QORPixelImage::WriteToFile(const QORString& format, const QORString& path) {
  return WriteFile(*this, FindCodec(format.ConvertToUnicode()), path.CastToCharPtr());
}

HRESULT QORPixelImage::WriteToFileEx(const QORString& format, const QORUnicodeString& path) {
  return WriteFile(*this, FindCodec(format.ConvertToUnicode()), path.ConvertToChar()) == 0 ? S_OK : E_FAIL;
}

QORPixelImage* ReadPNGPixelImage(const QORUnicodeString& path) {
  return ReadFile(&Codec::PNG, path.ConvertToChar());
}
QORPixelImage* ReadJPEGPixelImage(const QORUnicodeString& path) {
  return ReadFile(&Codec::JPEG, path.ConvertToChar());
}
QORPixelImage* ReadBMPPixelImage(const QORUnicodeString& path) {
  return ReadFile(&Codec::BMP, path.ConvertToChar());
}
QORPixelImage* ReadTIFFPixelImage(const QORUnicodeString& path) {
  return ReadFile(&Codec::TIFF, path.ConvertToChar());
}

QORPixelImage* ReadMemoryPNGPixelImage(const void* bytes, size_t count) {
  return Read(&Codec::PNG, bytes, count);
}
QORPixelImage* ReadMemoryJPEGPixelImage(const void* bytes, size_t count) {
  return Read(&Codec::JPEG, bytes, count);
}

QORPixelImage* ReadMemGenericPixelImage(const void* bytes, size_t count, int readOnlyState, int) {
  if (!bytes) return nullptr;
  return Read(FindCodec(static_cast<const unsigned char*>(bytes), count), bytes, count, readOnlyState);
}

int WriteToMemoryPNGPixelImage(const QORPixelImage& image, unsigned char*& bytes, int& size, int) {
  bytes = nullptr, size = 0;
  std::vector<unsigned char> encoded;
  return Encode(image, Codec::PNG, encoded) ? HandOut(encoded, bytes, size) : 1;
}

int WriteToMemoryJPEGPixelImage(const QORPixelImage& image, unsigned char*& bytes, int& size, int quality,
                                int) {
  bytes = nullptr, size = 0;
  std::vector<unsigned char> encoded;
  const auto write = [&](const QORPixelImage& pixels) { return QORWriteJPEG(pixels, quality, encoded); };
  return WithPixels(image, write) ? HandOut(encoded, bytes, size) : 1;
}
