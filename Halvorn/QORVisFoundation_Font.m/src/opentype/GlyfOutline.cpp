// Reads outlines from "glyf" tables.
#include "opentype/GlyphOutline.h"
#include "opentype/SfntFontData.h"

namespace {

constexpr size_t MaxPoints = 65535;
constexpr int MaxDepth = 8;  // of components within components
constexpr int MaxComponents = 65535;
constexpr size_t HeaderSize = 10;

enum PointFlag : uint8_t {
  OnCurve = 0x01,
  ShortX = 0x02,
  ShortY = 0x04,
  Repeat = 0x08,
  SameOrPositiveX = 0x10,
  SameOrPositiveY = 0x20
};

enum ComponentFlag : uint16_t {
  ArgumentsAreWords = 0x0001,
  ArgumentsAreOffsets = 0x0002,
  HasScale = 0x0008,
  HasMoreComponents = 0x0020,
  HasTwoScales = 0x0040,
  HasMatrix = 0x0080
};

// Reads a coordinate, which counts from the previous one.
template <uint8_t Short, uint8_t SameOrPositive>
int ReadStep(uint8_t flags, const unsigned char*& next) {
  if (flags & Short) {
    const int step = *next++;
    return flags & SameOrPositive ? step : -step;
  }
  if (flags & SameOrPositive) return 0;
  next += 2;
  return static_cast<int16_t>(next[-2] << 8 | next[-1]);
}
template <uint8_t Short, uint8_t SameOrPositive>
size_t GetStepSize(uint8_t flags) {
  return flags & Short ? 1 : flags & SameOrPositive ? 0 : 2;
}

bool ReadContours(const SfntBytes& data, size_t contourCount, GlyphOutline& outline) {
  const size_t first = outline.points.size();
  size_t at = HeaderSize, count = 0;
  if (!data.Has(at, 2 * contourCount + 2)) return false;
  for (size_t i = 0; i < contourCount; ++i, at += 2) {
    const size_t end = size_t{data.U16(at)} + 1;
    if (end < count) return false;
    count = end;
    outline.contourEnds.push_back(static_cast<uint32_t>(first + count));
  }
  at += 2 + size_t{data.U16(at)};  // behind the instructions
  if (first + count > MaxPoints || at > data.GetSize()) return false;

  // A byte of flags may stand for several points. Then come all steps in x, then those in y.
  const unsigned char* const flags = data.GetData() + at;
  const unsigned char* const end = data.GetData() + data.GetSize();
  const unsigned char* next = flags;
  size_t xSize = 0, ySize = 0;
  for (size_t i = 0; i < count;) {
    if (next == end) return false;
    const uint8_t flag = *next++;
    if (flag & Repeat && next == end) return false;
    const size_t repeated = std::min(count - i, flag & Repeat ? size_t{*next++} + 1 : 1);
    xSize += repeated * GetStepSize<ShortX, SameOrPositiveX>(flag);
    ySize += repeated * GetStepSize<ShortY, SameOrPositiveY>(flag);
    i += repeated;
  }
  if (static_cast<size_t>(end - next) < xSize + ySize) return false;

  outline.points.resize(first + count);
  GlyphOutline::Point* point = outline.points.data() + first;
  const GlyphOutline::Point* const last = point + count;
  const unsigned char *xs = next, *ys = next + xSize;
  int x = 0, y = 0;
  for (next = flags; point < last;) {
    const uint8_t flag = *next++;
    for (int repeated = flag & Repeat ? *next++ : 0; repeated >= 0 && point < last; --repeated, ++point) {
      x += ReadStep<ShortX, SameOrPositiveX>(flag, xs);
      y += ReadStep<ShortY, SameOrPositiveY>(flag, ys);
      *point = {static_cast<float>(x), static_cast<float>(y), (flag & OnCurve) != 0};
    }
  }
  return true;
}

float ReadScale(const SfntBytes& data, size_t& at) {
  at += 2;
  return static_cast<float>(data.I16(at - 2)) / 16384;
}

class GlyphReader {
 public:
  GlyphReader(const SfntFontData& font, GlyphOutline& outline) : _font(font), _outline(outline) {}

  bool Read(int glyph, int depth = 0) {
    if (depth > MaxDepth || glyph < 0 || glyph >= _font.GetNumGlyphs()) return false;
    const SfntBytes data = _font.GetGlyphData(glyph);
    const int contourCount = data.I16(0);
    if (contourCount > 0) return ReadContours(data, static_cast<size_t>(contourCount), _outline);
    return contourCount != -1 || ReadComponents(data, depth);
  }

 private:
  bool ReadComponents(const SfntBytes& data, int depth);

  const SfntFontData& _font;
  GlyphOutline& _outline;
  int _componentCount = 0;
};

bool GlyphReader::ReadComponents(const SfntBytes& data, int depth) {
  GlyphOutline& outline = _outline;
  const size_t firstOfAll = outline.points.size();
  size_t at = HeaderSize;
  unsigned flags;
  do {
    if (!data.Has(at, 6) || ++_componentCount > MaxComponents) return false;
    flags = data.U16(at);
    const int glyph = data.U16(at + 2);
    at += 4;
    const size_t first = outline.points.size();
    const int firstContour = outline.GetContourCount();
    if (!Read(glyph, depth + 1)) return false;
    if (depth == 0) outline.componentContourCounts.push_back(outline.GetContourCount() - firstContour);

    int arguments[2];
    if (flags & ArgumentsAreWords) {
      arguments[0] = flags & ArgumentsAreOffsets ? data.I16(at) : data.U16(at);
      arguments[1] = flags & ArgumentsAreOffsets ? data.I16(at + 2) : data.U16(at + 2);
      at += 4;
    } else {
      const uint8_t bytes[] = {data.U8(at), data.U8(at + 1)};
      for (int i = 0; i < 2; ++i)
        arguments[i] = flags & ArgumentsAreOffsets ? static_cast<int8_t>(bytes[i]) : bytes[i];
      at += 2;
    }
    float xx = 1, xy = 0, yx = 0, yy = 1;
    if (flags & HasScale) {
      xx = yy = ReadScale(data, at);
    } else if (flags & HasTwoScales) {
      xx = ReadScale(data, at);
      yy = ReadScale(data, at);
    } else if (flags & HasMatrix) {
      xx = ReadScale(data, at);
      yx = ReadScale(data, at);
      xy = ReadScale(data, at);
      yy = ReadScale(data, at);
    }
    const auto end = outline.points.end();
    const auto component = outline.points.begin() + static_cast<ptrdiff_t>(first);
    if (flags & (HasScale | HasTwoScales | HasMatrix)) {
      for (auto point = component; point != end; ++point) {
        const float x = point->x, y = point->y;
        point->x = xx * x + xy * y;
        point->y = yx * x + yy * y;
      }
    }
    auto dx = static_cast<float>(arguments[0]), dy = static_cast<float>(arguments[1]);
    if (!(flags & ArgumentsAreOffsets)) {
      // A point of the component comes to lie on one of those before it.
      const size_t anchor = firstOfAll + static_cast<size_t>(arguments[0]);
      const size_t attached = first + static_cast<size_t>(arguments[1]);
      if (anchor >= first || attached >= outline.points.size()) return false;
      dx = outline.points[anchor].x - outline.points[attached].x;
      dy = outline.points[anchor].y - outline.points[attached].y;
    }
    for (auto point = component; point != end; ++point) point->x += dx, point->y += dy;
  } while (flags & HasMoreComponents);
  return true;
}

}  // namespace

bool LoadGlyfOutline(const SfntFontData& data, int glyph, GlyphOutline& outline) {
  outline.Clear();
  if (GlyphReader(data, outline).Read(glyph)) return true;
  outline.Clear();
  return false;
}
