#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
#include <utility>
#include <vector>

#include "SoftLanes.h"
#include "SoftLayers.h"

class SoftCutter;
class SoftShadeTable;
struct SoftLineCoverage;
struct SoftLineSteps;

// The last stage, the rasterizer: a colour picture with a depth buffer (a "z-buffer"), and what fills it:
// triangles, row by row ("scanlines"), lines and single pixels. Row 0 is the top row. All steps are exact or
// in a fixed order, so that the same calls give the same bytes everywhere.
class SoftRaster {
 public:
  // Coordinates are 1/256 pixels from the upper left corner. Those of triangles lie within MaxCoordinate.
  static constexpr int Subpixels = 256;
  static constexpr int MaxCoordinate = 1 << 29;

  struct Vertex {
    int32_t x, y;
    float z;      // -1 near to 0 far: floats are finest where perspective crowds the depths
    float light;  // place in the shades, 0.5 to 255.5

    int GetColumn() const { return x >> 8; }
    int GetRow() const { return y >> 8; }
  };

  // The first pixel whose centre lies at or behind a place in 1/256 pixels.
  static constexpr int GetFirstPixel(auto place) {
    return static_cast<int>((place + Subpixels / 2 - 1) >> 8);
  }

  // Those from `top` up to that above `bottom`.
  struct Rows {
    int top, bottom;
  };

  struct Rectangle {
    int left, top, right, bottom;  // the last two are outside

    Rectangle Intersect(const Rectangle& b) const {
      return {std::max(left, b.left), std::max(top, b.top), std::min(right, b.right),
              std::min(bottom, b.bottom)};
    }
  };

  static constexpr int MostBands = 64;

  enum class DepthTest : uint8_t { None, Nearer, Farther };  // the same depth counts as nearer

  // Gives the colours of the pixels from (x, y) to the right, which are to be drawn unless their alpha is 0.
  class Painter {
   public:
    static constexpr int MostPixels = 64;
    virtual void GetColors(int x, int y, int count, uint32_t* colors) = 0;

   protected:
    ~Painter() = default;
  };

  // Depths at the upper left corner of the picture, and their growth along both axes.
  struct Plane {
    // At the centre of a pixel. It counts from fixed columns, so that all that lies in one plane gives a
    // pixel the same.
    float At(int x, int y) const {
      const int block = x / Block * Block;
      return GetStart(block, y) + static_cast<float>(zX) * static_cast<float>(x - block);
    }
    float GetStart(int block, int y) const {
      return static_cast<float>(z + zX * (block + 0.5) + zY * (y + 0.5));
    }
    bool operator==(const Plane&) const = default;

    static constexpr int Block = 64;
    double z, zX = 0, zY = 0;
  };

  // How far the surface of a triangle turns away between its corners.
  enum class Turn : uint32_t { None, Round, Uneven };

  // Red in the lowest byte, alpha in the highest. With shades the pixels take one of these colours, which
  // have the same alpha.
  struct Paint {
    uint32_t color = 0xFF000000;
    SoftShadeTable* shades = nullptr;
    Painter* painter = nullptr;  // takes the place of both
    int32_t number = 0;          // while triangles come in any order
    float nearer = 0;            // by how much of a step
    // For what lies in one plane with others: all of them give a pixel the same depth.
    const Plane* plane = nullptr;
    Turn turn = Turn::None;
  };

  // 16 parts on (1) or off, from the lowest bit up, each `ratio` pixels long. The phase runs on from line to
  // line.
  struct LineStyle {
    // Moves the phase on to the end of a line.
    void Follow(const Vertex& a, const Vertex& b);
    bool IsSolid() const { return pattern == 0xFFFF; }
    int GetPartLength() const { return std::max<int>(ratio, 1); }
    // The part in which a line is so many pixels after its start.
    int GetPart(double way) const { return static_cast<int>(phase + way) / GetPartLength(); }
    bool IsOn(int part) const { return pattern >> (part & 15) & 1; }
    bool IsWide() const { return width > 2; }
    bool operator==(const LineStyle&) const = default;

    uint16_t width = 1;
    uint16_t pattern = 0xFFFF;
    uint16_t ratio = 1;
    float phase = 0;
    float beforeX = 0, beforeY = 0;  // the direction of the line before, for wide ones
    float nearer = 0;                // as in a paint
    const Plane* plane = nullptr;    // likewise, for wide ones
    bool isOutline = false;          // which the side that it ends doesn't hide
    bool isSeen = false;             // in its middle, and so in all its width
  };

  // Colours are mixed by their alpha while it lives, whatever was set.
  class Blending {
   public:
    explicit Blending(SoftRaster& raster) : _raster(raster), _before(raster._blend) { raster.SetBlend(true); }
    Blending(const Blending&) = delete;
    ~Blending() { _raster.SetBlend(_before); }

   private:
    SoftRaster& _raster;
    const bool _before;
  };

  // What is still to be drawn. It is asked to do so before anything else happens to the picture.
  class Waiting {
   public:
    virtual void Finish() = 0;

   protected:
    ~Waiting() = default;
  };
  void SetWaiting(Waiting* waiting) { _waiting = waiting; }
  void FinishWaiting() {
    if (_waiting) _waiting->Finish();
  }

  SoftRaster(int width, int height) { Resize(width, height); }
  // Clears the picture and forgets the clip. All around may lie a margin, which counts as a part of it here.
  void Resize(int width, int height, int margin = 0);
  int GetMargin() const { return _margin; }

  int GetWidth() const { return _width; }
  int GetHeight() const { return _height; }
  const uint32_t* GetColors() const { return _colors.data(); }
  uint32_t* GetColorsToChange() {
    FinishWaiting();
    return _colors.data();
  }
  // From -1 to 0, but for faces that were pushed beyond that, and for what is empty.
  const float* GetDepths() const { return _depths.data(); }
  // The same where nothing transparent lies nearer.
  std::vector<float> GetNearestDepths() const;
  static constexpr float Nowhere = std::numeric_limits<float>::max();
  // For a rectangle that counts from the lower left corner within the margin.
  Rectangle FromBottom(int x, int y, int width, int height) const {
    const int left = x + _margin, bottom = _height - _margin - y;
    return {left, bottom - height, left + width, bottom};
  }

  // A new picture. The last one may have been given up half way.
  void Begin(uint32_t color);
  void Clear(uint32_t color);
  void ClearDepth(const Rectangle& area);

  // Nothing is drawn outside; what exceeds the picture is cut off.
  void SetClip(const Rectangle& clip);
  const Rectangle& GetClip() const { return _clip; }
  bool ShowsNothing() const { return _clip.left >= _clip.right || _clip.top >= _clip.bottom; }
  // What is drawn between these two isn't seen: from then on, until the mask is removed, only the pixels that
  // it covers are drawn. A mask within another one narrows it.
  void BeginMask();
  void EndMask() {
    FinishWaiting();
    _drawsMask = false;
  }
  void RemoveMask();
  // Which pixels are covered by how many masks.
  struct Masks {
    std::vector<uint8_t> counts;  // empty for none
    uint8_t most = 0;
  };
  const Masks& GetMasks() const { return _masks; }
  // In place of the one in force, which the argument gets.
  void ExchangeMasks(Masks& masks) {
    FinishWaiting();
    std::swap(_masks, masks);
    FindPlainState();
  }
  // Only what it keeps is drawn; null for none.
  void SetCutter(const SoftCutter* cutter) {
    FinishWaiting();
    _cutter = cutter;
  }

  // The depth of what lies infinitely far away. Without perspective that is infinite, too.
  float GetHorizon() const { return _horizon; }
  void SetHorizon(float horizon) {
    if (horizon == _horizon) return;
    FinishWaiting();
    _horizon = horizon;
  }

  bool TestsDepth() const { return _test != DepthTest::None; }
  void SetDepthTest(DepthTest test, bool write) {
    if (test == _test && write == _writeDepth) return;
    FinishWaiting();
    _test = test;
    _writeDepth = write;
    FindPlainState();
  }
  // Mixes colours by their alpha. The alpha of the picture stays as it is.
  void SetBlend(bool blend) {
    if (blend == _blend) return;
    FinishWaiting();
    _blend = blend;
    FindPlainState();
  }
  // While on, what isn't mixed brings its alpha along. The picture is opaque otherwise.
  void SetAlphaKept(bool isKept) {
    FinishWaiting();
    _leastAlpha = isKept ? 0 : 0xFF000000;
  }
  // While on, all that passes the depth test waits for the end, and is then mixed pixel by pixel from far to
  // near.
  void BeginLayers();
  // Only what Mix draws waits, so that it mixes with all that lies behind it, whichever comes first. What
  // lies in one plane with what is there keeps its place. BeginLayers may follow before the end.
  void BeginMixedLayers();
  void EndLayers();
  // Steps by which faces are pushed back.
  void SetFaceOffset(int steps) {
    if (steps == _faceOffset) return;
    FinishWaiting();
    _faceOffset = steps;
  }
  // While on, which takes the plain state, triangles may come in any order: of those at one depth the one
  // with the highest number is seen, as if they came in the order of their numbers. These start at 1.
  void SetAnyOrder(bool isAny);

  // True only when nothing can be drawn in this area between these depths. For lines it holds the pixels
  // around them, too: there a surface is as far away as where they lie on it.
  bool IsHidden(const Rectangle& area, float z, float farthest = 0) const;
  // True only when Line would show nothing now. Looks at short lines alone.
  bool IsHidden(const Vertex& a, const Vertex& b, const LineStyle& style) const;

  // Comes before lines that are outlines, and before FindPieces, once all faces are there.
  void BeginOutlines();
  // Comes before lines behind faces. Where some with dashes lie on one another, as an edge and its outline
  // do, or edges of parts that touch, those of the first one count: others would fill its gaps.
  void BeginHiddenLines();

  // Whether a line that comes now would show at this part of its length.
  bool ShowsLine(const Vertex& a, const Vertex& b, const LineStyle& style, double part) const;
  // The ends of the pieces of a wide line that are hidden and seen as a whole, in turns, as its middle tells.
  // The first one is hidden, and may have no length. Comes before any of them is drawn: its round ends may
  // hide the next one.
  void FindPieces(const Vertex& a, const Vertex& b, const LineStyle& style, std::vector<Vertex>& ends) const;

  // Either orientation. Triangles that share an edge neither overlap nor leave a gap.
  void Triangle(const Vertex& a, const Vertex& b, const Vertex& c, const Paint& paint) {
    FinishWaiting();
    Triangle(a, b, c, paint, {0, _height});
  }
  // Includes both ends; without length there is nothing.
  void Line(const Vertex& a, const Vertex& b, uint32_t color, LineStyle& style) {
    FinishWaiting();
    Line(a, b, color, style, {0, _height});
    style.Follow(a, b);
  }

  // Several threads may draw at once, each in bands of rows of its own. Only in very narrow pictures they may
  // not.
  bool HasBands() const { return _width >= SoftLanes::Lanes; }
  int GetBandHeight() const { return _bandHeight; }
  // Whether what comes nearer just replaces what is there.
  bool IsPlain() const { return _isPlain && !_cutter; }
  void Triangle(const Vertex& a, const Vertex& b, const Vertex& c, const Paint& paint, Rows rows) {
    Triangle(a, b, c, paint, rows, _faceOffset);
  }
  void Line(const Vertex& a, const Vertex& b, uint32_t color, const LineStyle& style, Rows rows);
  // How much nearer a line shows than it lies.
  float GetPull(const Vertex& a, const Vertex& b, const LineStyle& style) const;
  void Run(int x, int y, int count, float z, uint32_t color, Rows rows) {
    if (y >= rows.top && y < rows.bottom) FillRun(x, y, count, z, color);
  }
  // A run of a symbol that marks a place.
  void RunAround(const Vertex& place, int x, int y, int count, uint32_t color, Rows rows);
  // A pixel, mixed by its alpha whatever was set.
  void Mix(int x, int y, float z, uint32_t color);
  // And look before what may show: false only when a triangle would change nothing now or later.
  bool MayShow(const Vertex& a, const Vertex& b, const Vertex& c) const;

  void Pixel(int x, int y, float z, uint32_t color);
  // The same for a run of pixels to the right.
  void Run(int x, int y, int count, float z, uint32_t color) {
    FinishWaiting();
    FillRun(x, y, count, z, color);
  }
  // A run of a face. The painter takes the place of the colour.
  void FaceRun(int y, int left, int right, const Plane& plane, uint32_t color, Painter* painter = nullptr);

 private:
  struct Setup;
  template <class Shade>
  class Brush;

  template <class Shade>
  void Fill(const Setup& setup, const Shade& shade);
  void FillInPlane(const Setup& setup, const Paint& paint, int faceOffset);
  void PlaneRun(int y, int left, int right, const Plane& plane, float steps, uint32_t color, Painter* painter,
                int32_t number);
  template <class Shade>
  void FillSmall(const Setup& setup, const Shade& shade);
  template <class Shade>
  void Span(int y, int left, int right, const Setup& setup, const Shade& shade);
  void Span(int y, int left, int right, const Setup& setup, Painter* painter);
  template <class Find>
  bool MayShow(const Setup& setup, const Find& findDepths) const;
  bool MayShow(const Setup& setup, const Vertex& a, const Vertex& b, const Vertex& c) const;
  void FindPlainState();
  void Triangle(const Vertex& a, const Vertex& b, const Vertex& c, const Paint& paint, Rows rows,
                int faceOffset);
  // Blocks of pixels in the plain state take it as it is.
  uint32_t GetFlatColor(uint32_t color) const { return _isPlain ? color | _leastAlpha : color; }
  // Of a wide line or a symbol.
  struct Middle {
    Middle(const Vertex& at, float pull, bool isSeen = false);
    Middle(const Vertex& a, const Vertex& b, float pull, bool isSeen);

    double x, y;  // where the centres of pixels are whole
    float z, pull, alongX = 0, alongY = 0, slope = 0;
    bool isSeen, isGap = false, asksPixels = false;
    int way = 0;  // of a hidden line with dashes
  };
  // The rows of a line may lie in two bands of the picture, which nobody draws together.
  bool IsInOneBand(int row, int other) const { return row / _bandHeight == other / _bandHeight; }
  // Of the two rows at each border between bands.
  size_t GetBorderPlace(int row) const {
    return static_cast<size_t>((row + 1) / _bandHeight * 2 + (row + 1) % _bandHeight) * _width;
  }
  // Of places so far from the centres of four pixels in a row whose planes hide them: which ones are seen all
  // the same.
  SoftLanes::Ints FindBeyondBend(int x, int y, SoftLanes::Ints hidden, SoftLanes::Floats toX,
                                 SoftLanes::Floats toY, SoftLanes::Floats z) const;
  struct Pen;
  struct Abreast;
  SoftLanes::Ints LookBeyond(const SoftLineCoverage& line, const Abreast& at, SoftLanes::Ints hidden,
                             bool isOutline) const;
  Abreast Meet(const SoftLineCoverage& line, const SoftLineSteps& steps, int beside, const Pen& pen) const;
  void PutSteps(const SoftLineCoverage& line, const SoftLineSteps& steps, const Pen& pen);
  void PutHiddenSteps(const SoftLineCoverage& line, SoftLineSteps steps, const Pen& pen, auto&& isGap);
  void PutAround(const Middle& middle, int x, int y, SoftLanes::Ints covered, uint32_t color);
  void RunAround(const Middle& middle, int y, int left, int right, uint32_t color);
  void WideLine(const Vertex& a, const Vertex& b, uint32_t color, const LineStyle& style, Rows rows);
  void HiddenLine(const Vertex& a, const Vertex& b, uint32_t color, const LineStyle& style, Rows rows);
  void Disc(const Middle& middle, double radius, uint32_t color, const LineStyle& style, Rows rows);
  void FillRun(int x, int y, int count, float z, uint32_t color);
  // Cuts go by the depth that a face had before it was pushed back.
  bool Passes(size_t place, float z, uint32_t slopes, float pushed) const;
  bool IsKept(size_t place, float z, uint32_t slopes, float pushed) const;
  void Write(size_t place, float z, uint32_t color, uint32_t slopes = 0, float pushed = 0);
  void WriteWithState(size_t place, float z, uint32_t color, uint32_t slopes, float pushed, bool blend);
  // Hidden lines with dashes. The gaps belong to them.
  int FindWay(const Vertex& a, const Vertex& b, const LineStyle& style) const;
  bool IsFree(size_t place, int way) const;
  void WriteHidden(size_t place, float z, uint32_t color, uint32_t slopes, float pushed, int way, bool isGap);

  int _width = 0;
  int _height = 0;
  int _margin = 0;
  int _bandHeight = 1;
  std::vector<uint32_t> _colors;
  std::vector<float> _depths;
  std::vector<uint32_t> _slopes;  // of the plane that each pixel shows
  std::vector<uint8_t> _ways;     // of the hidden lines with dashes
  // The rows beside the borders of bands, as they were before there were outlines: threads that draw on the
  // other side look at them.
  std::vector<float> _borderDepths;
  std::vector<uint32_t> _borderSlopes;
  uint32_t _leastAlpha = 0xFF000000;  // in its place
  Rectangle _clip = {};
  Masks _masks;
  bool _drawsMask = false;
  const SoftCutter* _cutter = nullptr;
  Waiting* _waiting = nullptr;
  float _horizon = std::numeric_limits<float>::infinity();
  DepthTest _test = DepthTest::Nearer;
  bool _writeDepth = true;
  bool _blend = false;
  int _faceOffset = 0;
  SoftLayers _layers;
  bool _keepsLayers = false;
  bool _keepsMixed = false;
  bool _isPlain = true;
  std::vector<int32_t> _numbers;  // of what is seen in each pixel, while triangles come in any order
};

inline void SoftRaster::Write(size_t place, float z, uint32_t color, uint32_t slopes, float pushed) {
  if (!_isPlain) return WriteWithState(place, z, color, slopes, pushed, _blend);
  if (z <= _depths[place] && (!_cutter || IsKept(place, z, slopes, pushed))) {
    _depths[place] = z;
    _slopes[place] = slopes;
    _colors[place] = color | _leastAlpha;
  }
}

// The first pixel from `low` on whose centre, or other sample, lies at or behind the coordinate; `high` at
// most.
inline int SoftFirstPixel(double coordinate, int low, int high, double sample = 0.5) {
  const double pixel = coordinate - sample;
  if (!(pixel > low)) return low;
  return pixel < high ? high - static_cast<int>(high - pixel) : high;
}
