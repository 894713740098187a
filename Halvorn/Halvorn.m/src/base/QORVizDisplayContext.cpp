/*
 * Fills and serves the 63 thicknesses and 63 line types of a viewer. The constructor lays default
 * tables over the member defaults; getters and setters then work on the same two arrays, where
 * number n is entry n - 1. Setters that take a number skip one out of range, while getters fall
 * back on entry 1. The font name and directory belong together, and the file they name may be
 * deleted when the name changes or the context dies.
 */
#include "base/QORVizDisplayContext.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"

QORImplementClass(QORVizDisplayContext, QORBaseUnknown);

namespace {

struct DefaultLine {
  uint16_t pattern, ratio;
  int segmentCount;
  float segments[6];
};
constexpr DefaultLine masks[] = {{0xFFFF, 1, 0, {}},
                                 {0x3333, 4, 2, {1, -1}},
                                 {0x7777, 4, 2, {4, -1.5f}},
                                 {0x0C3F, 2, 4, {7, -1, 1, -1}},
                                 {0x5757, 8, 6, {7, -1, 1, -1, 1, -1}},
                                 {0xCCCC, 1, 2, {0.5f, -0.5f}},
                                 {0x7FFB, 4, 4, {2, -1, 10, -1}},
                                 {0xFFFF, 1, 0, {}}};
constexpr uint8_t symbols[] = {70, 71, 72, 73, 74, 83, 84, 212, 213, 67, 66};  // the line types after them

constexpr float widestMillimetres[] = {0.35f, 0.7f, 1, 1.4f, 2, 2.3f, 2.6f};  // of 2 to 8 pixels

}  // namespace

QORVizDisplayContext::QORVizDisplayContext() : _fontName("LINE.font") {
  // Counts back from the end: the seven widths land in entries 56 to 62, which are thicknesses 57
  // to 63, with 2 to 8 pixels. Thicknesses 1 to 56 keep the member defaults of 0.13 mm and one
  // pixel.
  Thickness* thickness = std::end(_thicknesses) - std::size(widestMillimetres);
  uint16_t pixels = 2;
  for (const float millimetres : widestMillimetres) *thickness++ = {millimetres, pixels++, 0};

  // The eight masks become line types 1 to 8 and the eleven symbols 9 to 19. Types 20 to 63 keep
  // the defaults, a solid mask with visibility 0.
  Line* line = _lines;
  for (const DefaultLine& mask : masks) {
    line->pattern = mask.pattern;
    line->ratio = mask.ratio;
    line->visibility = 1;
    line->segmentCount = static_cast<uint16_t>(mask.segmentCount);
    std::copy_n(mask.segments, mask.segmentCount, line->segments);
    ++line;
  }
  for (const uint8_t symbol : symbols) {
    line->pattern = symbol;
    line->type = 2;
    line->visibility = 1;
    ++line;
  }
}

QORVizDisplayContext::~QORVizDisplayContext() {
  DeleteTemporaryFont();
}

// The font may be a copy that was made for this context. An installed one stays.
void QORVizDisplayContext::DeleteTemporaryFont() const {
  const char* const temporary = QORGetEnv("QORTemp");
  // The font that the constructor names has no directory, so it is never taken for a temporary
  // copy.
  if (!temporary || !*temporary || _fontDirectory.GetLengthInByte() == 0) return;
  QORUnicodeString font;
  QORMakePath(_fontDirectory, QORGetPlainName(_fontName), font);
  if (QORIsBelow(font, temporary)) QORDeleteFile(font);
}

void QORVizDisplayContext::SetThicknessTable(const uint16_t* pixels, const float* millimetres,
                                             const uint16_t* visibilities) {
  // Each array must hold at least 55 elements. Thicknesses 56 to 63 stay as the constructor made
  // them.
  for (int i = 0; i < 55; ++i) _thicknesses[i] = {millimetres[i], pixels[i], visibilities[i]};
}

void QORVizDisplayContext::GetLinetype(int lineType, uint16_t& pattern, uint16_t& ratio,
                                       uint16_t& type) const {
  const Line& line = GetLine(lineType);
  // The fields have 32 bits because SetLineTypeTable fills them from such arrays; here only the
  // low 16 come out, so 0x1FFFF is answered as 0xFFFF.
  pattern = static_cast<uint16_t>(line.pattern);
  ratio = static_cast<uint16_t>(line.ratio);
  type = static_cast<uint16_t>(line.type);
}

void QORVizDisplayContext::SetLinetype(int lineType, uint16_t pattern, uint16_t ratio, uint16_t type) {
  if (!IsNumber(lineType)) return;
  Line& line = _lines[lineType - 1];
  line.pattern = pattern;
  line.ratio = ratio;
  line.type = type;
}

void QORVizDisplayContext::SetLineTypeVisibility(int lineType, uint16_t visibility) {
  if (IsNumber(lineType)) _lines[lineType - 1].visibility = visibility;
}

void QORVizDisplayContext::GetLinetypeSegments(int lineType, unsigned& count, float*& segments) const {
  const Line& line = GetLine(lineType);
  count = IsNumber(lineType) ? line.segmentCount : 0;
  // From malloc, so the caller must use free and not delete[]. If the allocation fails, the count
  // becomes 0 to match the null pointer.
  segments = count ? static_cast<float*>(std::malloc(count * sizeof(float))) : nullptr;
  if (segments)
    std::copy_n(line.segments, count, segments);
  else
    count = 0;
}

void QORVizDisplayContext::SetLinetypeSegments(int lineType, unsigned count, const float* segments) {
  // The segments of types 1 to 8 are built in and stay unchanged.
  if (!IsNumber(lineType) || lineType < 9) return;
  Line& line = _lines[lineType - 1];
  // Null clears the segments, and a longer list is cut: 25 lengths leave the first 20.
  line.segmentCount = static_cast<uint16_t>(segments ? std::min(count, MaxSegments) : 0);
  std::copy_n(segments, line.segmentCount, line.segments);
}

void QORVizDisplayContext::GetLineTypeTable(uint32_t* patterns, uint32_t* ratios, uint32_t* types,
                                            uint16_t* visibilities) const {
  for (const Line& line : _lines) {
    *patterns++ = line.pattern;
    *ratios++ = line.ratio;
    *types++ = line.type;
    *visibilities++ = line.visibility;
  }
}

void QORVizDisplayContext::SetLineTypeTable(const uint32_t* patterns, const uint32_t* ratios,
                                            const uint32_t* types, const uint16_t* visibilities) {
  // Segments are not part of the table, so they keep their old values here.
  for (Line& line : _lines) {
    line.pattern = *patterns++;
    line.ratio = *ratios++;
    line.type = *types++;
    line.visibility = *visibilities++;
  }
}

void QORVizDisplayContext::GetLineTypeFontName(QORUnicodeString& name, QORUnicodeString& directory) const {
  name = _fontName;
  directory = _fontDirectory;
}

void QORVizDisplayContext::SetLineTypeFontName(const QORUnicodeString& name,
                                               const QORUnicodeString& directory) {
  // Must come before the assignments, because it builds the path of the old file from both
  // members.
  if (!(name == _fontName)) DeleteTemporaryFont();
  _fontName = name;
  _fontDirectory = directory;
}
