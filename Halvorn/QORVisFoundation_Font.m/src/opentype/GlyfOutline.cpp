// Reads outlines from "glyf" tables.
#include <span>
#include <utility>

#include "opentype/GlyphOutline.h"
#include "opentype/SfntFontData.h"

namespace {

constexpr size_t MaxPoints = 65535;
constexpr int MaxDepth = 8;  // of components within components
// Counted over the whole glyph, nested parts included, since composites of composites can multiply
// within the permitted depth.
constexpr int MaxComponents = 65535;
constexpr size_t HeaderSize = sizeof(SfntGlyphHeader);

// The SameOrPositive bits have two meanings: for a one-byte step they give a plus sign, otherwise
// they say that the coordinate repeats and takes no bytes.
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
  HasMatrix = 0x0080,
  UseMyMetrics = 0x0200
};

// Reads a coordinate, which counts from the previous one.
template <uint8_t Short, uint8_t SameOrPositive>
int ReadStep(uint8_t flags, const unsigned char*& next) {
  // Relies on ReadContours having added up the sizes of all steps and compared them with the data
  // beforehand.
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
  // Must agree with what ReadStep consumes, as the bounds check rests on these sizes.
  return flags & Short ? 1 : flags & SameOrPositive ? 0 : 2;
}

// Appends a simple glyph in two passes: the first over the flags finds where the x and y steps
// start and whether they fit, the second decodes all three streams side by side. A failure may
// leave contour ends without points, which LoadGlyfOutlineFromFontData clears away.
bool ReadContours(const SfntBytes& data, size_t contourCount, GlyphOutline& outline) {
  const size_t first = outline.points.size();
  size_t at = HeaderSize, count = 0;
  if (!data.Has(at, 2 * contourCount + 2)) return false;
  for (size_t i = 0; i < contourCount; ++i, at += 2) {
    const size_t end = size_t{data.U16(at)} + 1;
    // Ends must rise, so each contour holds at least one point.
    if (end <= count) return false;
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
    // A repeat byte of 3 stands for 4 points in all. A run that exceeds the glyph is cut, here and
    // in the second pass alike.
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
  // The flags need no bounds check this time, since the same bytes were walked above.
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

// A part of a composite glyph: another glyph, and how it is laid there.
class Component {
 public:
  // Reads the record at an offset, and moves that behind it.
  Component(const SfntBytes& data, size_t& at);

  // Moves the points from `first` on; the composite glyph's own ones start at `firstOfAll`.
  bool Place(std::vector<GlyphOutline::Point>& points, size_t firstOfAll, size_t first) const;

  unsigned flags;
  int glyph;

 private:
  int _arguments[2];  // an offset, or the numbers of two points that meet
  float _xx = 1, _xy = 0, _yx = 0, _yy = 1;
};

// Offsets are signed, point numbers are not. The caller compares `at` with the size of the data
// afterwards, which shows whether the record was cut off.
Component::Component(const SfntBytes& data, size_t& at) : flags(data.U16(at)), glyph(data.U16(at + 2)) {
  at += 4;
  const bool isSigned = flags & ArgumentsAreOffsets;
  for (int& argument : _arguments) {
    if (flags & ArgumentsAreWords) {
      argument = isSigned ? data.I16(at) : data.U16(at);
      at += 2;
    } else {
      argument = isSigned ? static_cast<int8_t>(data.U8(at)) : data.U8(at);
      at += 1;
    }
  }
  // Fixed-point numbers with 14 bits of fraction: 0x4000 is 1, 0x2000 is 0.5.
  const auto readScale = [&] { return static_cast<float>(data.I16(std::exchange(at, at + 2))) / 16384; };
  if (flags & HasScale) {
    _xx = _yy = readScale();
  } else if (flags & HasTwoScales) {
    for (float* const value : {&_xx, &_yy}) *value = readScale();
  } else if (flags & HasMatrix) {
    // The file stores the matrix by columns, hence _yx before _xy.
    for (float* const value : {&_xx, &_yx, &_xy, &_yy}) *value = readScale();
  }
}

bool Component::Place(std::vector<GlyphOutline::Point>& points, size_t firstOfAll, size_t first) const {
  const std::span own = std::span(points).subspan(first);
  // Scaling comes first and leaves the offset alone; points that are to meet are matched at their
  // scaled places.
  if (flags & (HasScale | HasTwoScales | HasMatrix)) {
    for (GlyphOutline::Point& point : own) {
      point = {_xx * point.x + _xy * point.y, _yx * point.x + _yy * point.y, point.isOnCurve};
    }
  }
  auto dx = static_cast<float>(_arguments[0]), dy = static_cast<float>(_arguments[1]);
  if (!(flags & ArgumentsAreOffsets)) {
    const size_t anchor = firstOfAll + static_cast<size_t>(_arguments[0]);
    const auto attached = static_cast<size_t>(_arguments[1]);
    // The anchor must belong to the parts laid before this one, the attached point to this part
    // itself.
    if (anchor >= first || attached >= own.size()) return false;
    dx = points[anchor].x - own[attached].x;
    dy = points[anchor].y - own[attached].y;
  }
  for (GlyphOutline::Point& point : own) point.x += dx, point.y += dy;
  return true;
}

// Reads a glyph by recursion, with all parts appended to one outline. Read handles a glyph at any
// permitted depth; ReadComponents calls it for each part and then moves just the points that this
// added.
class GlyphReader {
 public:
  GlyphReader(const SfntFontData& font, GlyphOutline& outline) : _font(font), _outline(outline) {}

  bool Read(int glyph, int& advanceWidth, int depth = 0) {
    if (depth > MaxDepth || glyph < 0 || glyph >= _font.GetNumGlyphs()) return false;
    advanceWidth = _font.GetAdvanceWidth(glyph);
    const SfntBytes data = _font.GetGlyphData(glyph);
    const int contourCount = data.I16(0);
    if (contourCount > 0) return ReadContours(data, static_cast<size_t>(contourCount), _outline);
    // No contours means success without points; only -1 marks a composite glyph here.
    return contourCount != -1 || ReadComponents(data, advanceWidth, depth);
  }

 private:
  bool ReadComponents(const SfntBytes& data, int& advanceWidth, int depth);

  const SfntFontData& _font;
  GlyphOutline& _outline;
  int _componentCount = 0;
};

bool GlyphReader::ReadComponents(const SfntBytes& data, int& advanceWidth, int depth) {
  const size_t firstOfAll = _outline.points.size();
  for (size_t at = HeaderSize; ++_componentCount <= MaxComponents;) {
    const Component component(data, at);
    const size_t first = _outline.points.size();
    const int firstContour = _outline.GetContourCount();
    int componentWidth;
    if (at > data.GetSize() || !Read(component.glyph, componentWidth, depth + 1)) return false;
    if (!component.Place(_outline.points, firstOfAll, first)) return false;
    // The last part with this flag decides the advance.
    if (component.flags & UseMyMetrics) advanceWidth = componentWidth;
    // Nested parts are counted with the outermost part that holds them, so the counts add up to
    // all contours.
    if (depth == 0) _outline.componentContourCounts.push_back(_outline.GetContourCount() - firstContour);
    if (!(component.flags & HasMoreComponents)) return true;
  }
  return false;
}

}  // namespace

// Read may fail with some parts already appended, hence the second Clear.
HRESULT LoadGlyfOutlineFromFontData(const SfntFontData& data, int glyph, GlyphOutline& outline) {
  outline.Clear();
  if (GlyphReader(data, outline).Read(glyph, outline.advanceWidth)) return S_OK;
  outline.Clear();
  return E_FAIL;
}

HRESULT LoadGlyfOutline(FILE* file, uint32_t faceOffset, int glyph, GlyphOutline& outline) {
  SfntFontData data;
  data.LoadSfntHeaders(file, faceOffset);
  return LoadGlyfOutlineFromFontData(data, glyph, outline);
}
