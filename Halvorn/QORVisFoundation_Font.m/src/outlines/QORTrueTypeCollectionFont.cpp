#include "outlines/QORTrueTypeCollectionFont.h"

#include <charconv>
#include <cstring>

#include "fonts/QORFontResourceError.h"

QORImplementClass(QORTrueTypeCollectionFont, QOROpenTypeFont);

namespace {

// Tag, version, number of fonts, then the offset of each.
constexpr size_t HeaderSize = 12;

struct FileCloser {
  void operator()(FILE* file) const { fclose(file); }
};
using File = std::unique_ptr<FILE, FileCloser>;

// Reads the number at an offset; 0 beyond the end.
uint32_t ReadNumber(FILE* file, size_t offset) {
  unsigned char bytes[4];
  if (fseek(file, static_cast<long>(offset), SEEK_SET) != 0 || fread(bytes, sizeof(bytes), 1, file) != 1)
    return 0;
  return SfntBytes(bytes, sizeof(bytes)).U32(0);
}

File Open(const std::string& path) {
  File file(fopen(path.c_str(), "rb"));
  if (!file) QORThrowFontError(FoInNotReadable, path.c_str());
  return file;
}

bool IsCollection(FILE* file) {
  constexpr uint32_t tag = 0x74746366;  // "ttcf"
  return ReadNumber(file, 0) == tag;
}

}  // namespace

int QORTrueTypeCollectionFont::sGetEmbeddedFontCount(const std::string& path) {
  const File file = Open(path);
  if (!IsCollection(file.get())) return 1;
  constexpr uint32_t maxCount = 1000;  // a damaged file may say anything
  const uint32_t count = ReadNumber(file.get(), 8);
  return count <= maxCount ? static_cast<int>(count) : 0;
}

uint32_t QORTrueTypeCollectionFont::sGetFontOffset(const std::string& name, const std::string& path) {
  const File file = Open(path);
  if (!IsCollection(file.get())) return 0;
  uint32_t number = 0;
  if (const size_t position = name.rfind('_'); position != name.npos) {
    std::from_chars(name.data() + position + 1, name.data() + name.size(), number);
  }
  if (number >= ReadNumber(file.get(), 8)) number = 0;
  return ReadNumber(file.get(), HeaderSize + 4 * size_t{number});
}

int QORTrueTypeCollectionFont::sGetFontNumber(const std::string& path, uint32_t offset) {
  const int count = sGetEmbeddedFontCount(path);
  const File file = Open(path);
  for (int i = 0; i < count; ++i)
    if (ReadNumber(file.get(), HeaderSize + 4 * static_cast<size_t>(i)) == offset) return i;
  return 0;
}
