/*
 * Finds where the fonts of a collection file start and converts between a font's number and its
 * offset. The public functions share ReadFontOffsets, which opens the file and reads its header
 * anew at each call; the count alone is remembered, by path.
 */
#include "outlines/QORTrueTypeCollectionFont.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <string_view>

#include "System/QORFiles.h"
#include "fonts/QORFontResourceError.h"
#include "fonts/QORVizFontCriticalSection.h"

QORImplementClass(QORTrueTypeCollectionFont, QOROpenTypeFont);

namespace {

// Where the fonts of a file start; none for a damaged header, which may say anything.
std::vector<uint32_t> ReadFontOffsets(const char* path) {
  constexpr size_t headerSize = 12, maxCount = 1000;  // tag, version, count; then the offsets
  const QORFileHolder file(QOROpenFile(path, "rb"));
  if (!file) QORThrowFontError(FoInNotReadable, path);
  unsigned char bytes[headerSize + 4 * maxCount];
  const SfntBytes header(bytes, fread(bytes, 1, sizeof(bytes), file.get()));
  // A file with another tag is a single font that starts at 0.
  if (header.Has(0, 4) && header.U32(0) != MakeSfntTag("ttcf")) return {0};
  const size_t numFonts = header.U32(8);
  // Tested before the vector is sized, so a false count can't claim memory. A count above 1000
  // goes beyond the buffer and ends here too.
  if (!header.Has(headerSize, 4 * numFonts)) return {};
  std::vector<uint32_t> offsets(numFonts);
  for (size_t i = 0; i < numFonts; ++i) offsets[i] = header.U32(headerSize + 4 * i);
  return offsets;
}

}  // namespace

int QORTrueTypeCollectionFont::sGetEmbeddedFontCount(const char* path) {
  if (!path || !*path) return 0;
  const QORVizFontCriticalSection lock;
  // Never deleted, so it stays usable while other static objects are destroyed. The lock guards
  // it.
  static auto& counts = *new std::map<std::string, int>;
  auto known = counts.find(path);
  // When reading throws, nothing is stored and the next call tries again.
  if (known == counts.end()) known = counts.emplace(path, ReadFontOffsets(path).size()).first;
  return known->second;
}

uint32_t QORTrueTypeCollectionFont::sGetFontOffset(const char* name, const char* path) {
  if (!name || !path) return 0;
  const std::vector<uint32_t> offsets = ReadFontOffsets(path);
  const std::string_view text = name;
  size_t number = 0;
  if (const size_t position = text.rfind('_'); position != text.npos) {
    // Without digits number stays 0. "Name_2" takes the third offset, and a number past the end
    // takes the first.
    std::from_chars(name + position + 1, name + text.size(), number);
  }
  return offsets.empty() ? 0 : offsets[number < offsets.size() ? number : 0];
}

int QORTrueTypeCollectionFont::sGetFontNumber(const char* path, uint32_t offset) {
  const std::vector<uint32_t> offsets = ReadFontOffsets(path);
  const auto found = std::ranges::find(offsets, offset);
  return found == offsets.end() ? 0 : static_cast<int>(found - offsets.begin());
}
