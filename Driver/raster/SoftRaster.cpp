/*
 * Fills a picture that keeps a colour, a depth and a slope for each pixel, at place y * width + x.
 * Triangle turns three corners into a Setup, with depth and light as planes over the pixels, and
 * hands it to Fill, FillSmall or FillInPlane. In the plain state Brush writes four pixels at once;
 * otherwise they go one by one through Write to WriteWithState, which heeds masks, layers and
 * blending. FindPlainState sums that state up in _isPlain, so it has to follow a change of any
 * part of it. What still waits is finished before such a change, because it was meant for the
 * state before.
 */
#include "SoftRaster.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SoftColor.h"
#include "SoftCoverage.h"
#include "SoftCutter.h"
#include "SoftShades.h"
#include "SoftSlope.h"

using namespace SoftLanes;
using SoftColor::Opaque;

namespace {

constexpr int Half = SoftRaster::Subpixels / 2;

// The colours of four pixels come with the alpha of the picture.
struct FlatShade {
  uint32_t color;
  uint32_t At(float) const { return color; }
  Ints At(Floats) const { return Ints{} + static_cast<int32_t>(color); }
};

struct TableShade {
  const uint32_t* shades;
  uint32_t At(float light) const {
    // The light is cut to a whole number and its low byte is the place: 200.7 gives 200. What
    // doesn't fit an int, or is no number, takes place 0, since its conversion would be undefined.
    return shades[std::abs(light) < 0x1p31f ? static_cast<uint8_t>(static_cast<int>(light)) : 0];
  }
  Ints At(Floats light) const {
    // Brush asks for four colours even when fewer pixels are covered. The light of the others is
    // extrapolated beyond the triangle, so the mask has to keep the places within 256 entries.
    const Ints places = __builtin_convertvector(light, Ints) & 255;
    const auto get = [&](int lane) { return static_cast<int32_t>(shades[places[lane]]); };
    return Ints{get(0), get(1), get(2), get(3)} | static_cast<int32_t>(Opaque);
  }
};

// For a few pixels of a surface without gloss.
struct LooseShade {
  const SoftShadeTable& shades;
  Ints At(Floats light) const {
    return shades.GetLoose(__builtin_convertvector(light, Ints) & 255) | static_cast<int32_t>(Opaque);
  }
};

}  // namespace

// What a triangle, or a block of a PlaneRun, needs besides its coverage. z and light hold at the
// centre of pixel (left, top) and grow by zX, zY, lightX and lightY per pixel. z already contains
// pushed, which is kept apart for the cutter.
struct SoftRaster::Setup : SoftCoverage {
  float z = 0, zX = 0, zY = 0, pushed = 0;
  uint32_t slopes = 0;
  float light = 0, lightX = 0, lightY = 0;
  int32_t number = 0;
};

void SoftRaster::Resize(int width, int height, int margin) {
  _margin = margin;
  width = std::max(width, 1) + 2 * margin;
  height = std::max(height, 1) + 2 * margin;
  _width = _height = 0;  // until there is memory for it: the next frame tries again
  constexpr int LeastHeight = 8;
  // Rounded up, so that no more than MostBands bands arise: 1080 rows give bands of 17 rows, and
  // so 64 of them. A picture of 300 rows would get 5, and takes 8 instead.
  _bandHeight = std::max((height + MostBands - 1) / MostBands, LeastHeight);
  const size_t count = static_cast<size_t>(width) * height;
  // There is some room to spare, which costs nothing until it is used: windows get and lose their outlines,
  // and are resized in many small steps.
  const auto fit = []<class T>(std::vector<T>& values, size_t size) {
    // A size of 1000 reserves 1500, which then serves sizes from 375 to 1500. The swap frees the
    // old memory before the new is reserved, so both never exist at once; the values are lost, and
    // Clear sets colours and depths anew.
    if (size > values.capacity() || size < values.capacity() / 4) {
      std::vector<T>().swap(values);
      values.reserve(size + size / 2);
    }
    values.resize(size);
  };
  // The last pixels are read and written together with those behind them.
  fit(_colors, count + Lanes);
  fit(_depths, count + Lanes);
  fit(_slopes, count + Lanes);
  // Two rows for each band, where GetBorderPlace looks for them: with bands of 17 rows, row 16 of
  // the picture has row 2 here and row 17 has row 3.
  constexpr size_t MostRows = 2 * MostBands;
  fit(_borderDepths, MostRows * width);
  fit(_borderSlopes, MostRows * width);
  // Has to come after the vectors were fitted, for that may move their memory and leave older
  // pointers dangling.
  _layers.SetPicture(_colors.data(), _depths.data(), count, static_cast<size_t>(width) * _bandHeight);
  _width = width;
  _height = height;
  _masks = {};
  _ways.clear();
  _clip = {0, 0, _width, _height};
  Clear(Opaque);
}

// Plain means that a pixel which is at least as near replaces what is there, with no more
// questions. A cutter doesn't end this state: Write and Brush ask it themselves.
void SoftRaster::FindPlainState() {
  _isPlain = _test == DepthTest::Nearer && _writeDepth && !_blend && _masks.counts.empty() && !_keepsLayers;
}

void SoftRaster::Begin(uint32_t color) {
  // Layers that are still open belong to a picture that never came to EndLayers, so they are
  // dropped rather than ended.
  if (_keepsLayers || _keepsMixed) _layers.Drop();
  _masks.counts.clear();
  _masks.most = 0;
  _drawsMask = _blend = _keepsLayers = _keepsMixed = false;
  _clip = {0, 0, _width, _height};
  _leastAlpha = Opaque;
  _test = DepthTest::Nearer;
  _writeDepth = true;
  _faceOffset = 0;
  _numbers.clear();
  FindPlainState();
  Clear(color);
}

// Works on the whole picture, whatever the clip. Nowhere is the largest finite float, so that the
// first thing drawn with the test Nearer passes.
void SoftRaster::Clear(uint32_t color) {
  FinishWaiting();
  const size_t count = static_cast<size_t>(_width) * _height;
  std::fill_n(_colors.data(), count, color);
  std::fill_n(_depths.data(), count, Nowhere);
  _layers.ForgetDepths();
}

void SoftRaster::ClearDepth(const Rectangle& area) {
  FinishWaiting();
  const int left = std::clamp(area.left, 0, _width);
  // Clamped from `left` on, so that the count below is never negative: an area from -5 to -1 gives
  // 0 and 0, and clears nothing.
  const int right = std::clamp(area.right, left, _width);
  for (int y = std::max(area.top, 0); y < std::min(area.bottom, _height); ++y) {
    const size_t first = static_cast<size_t>(y) * _width + left;
    std::fill_n(&_depths[first], right - left, Nowhere);
    _layers.ForgetDepths(first, right - left);
  }
}

std::vector<float> SoftRaster::GetNearestDepths() const {
  std::vector<float> depths(_depths.data(), _depths.data() + static_cast<size_t>(_width) * _height);
  _layers.AddDepths(depths);
  return depths;
}

// Whatever comes in, the clip ends up within the picture and its far sides never lie before the
// near ones. Pixel, Mix and FillRun rely on this: they compare with the clip alone before they
// compute a place.
void SoftRaster::SetClip(const Rectangle& clip) {
  FinishWaiting();
  _clip.left = std::clamp(clip.left, 0, _width);
  _clip.top = std::clamp(clip.top, 0, _height);
  _clip.right = std::clamp(clip.right, _clip.left, _width);
  _clip.bottom = std::clamp(clip.bottom, _clip.top, _height);
}

bool SoftRaster::IsKept(size_t place, float z, uint32_t slopes, float pushed) const {
  // Gets the pixel back from its place: with a width of 640, place 1930 is column 10 of row 3. The
  // cutter looks at four pixels at a time, so only the first lane is asked for and read.
  const uint32_t index = static_cast<uint32_t>(place), width = _width;
  return _cutter->KeepsSurface(index % width, index / width, Lane == 0, Floats{} + z, pushed,
                               Ints{} + static_cast<int32_t>(slopes), _horizon)[0];
}

// A pixel shows through masks only where its count has reached `most`, that is, where all of them
// cover it. Farther is the exact opposite of Nearer, so an equal depth fails it. The cutter comes
// last, when the cheaper tests have passed.
bool SoftRaster::Passes(size_t place, float z, uint32_t slopes, float pushed) const {
  if (_masks.most != 0 && _masks.counts[place] != _masks.most) return false;
  if (_test != DepthTest::None && (z <= _depths[place]) != (_test == DepthTest::Nearer)) return false;
  return !_cutter || IsKept(place, z, slopes, pushed);
}

void SoftRaster::WriteWithState(size_t place, float z, uint32_t color, uint32_t slopes, float pushed,
                                bool blend) {
  if (_drawsMask) {
    // Counts a pixel once per mask, and only where the masks around this one cover it. In the
    // second mask a 1 becomes 2, a 0 stays, and a 2 stays when another triangle covers the pixel
    // again. Depths play no part.
    if (_masks.counts[place] + 1 == _masks.most) _masks.counts[place] = _masks.most;
    return;
  }
  if (!Passes(place, z, slopes, pushed)) return;
  if (_keepsLayers) return _layers.Add(place, z, color, false);
  // Depth and slope are written together, as the slope describes the plane to which the depth
  // belongs.
  if (_writeDepth) _depths[place] = z, _slopes[place] = slopes;
  _colors[place] = blend ? SoftColor::Mix(_colors[place], color) : color | _leastAlpha;
}

bool SoftRaster::IsHidden(const Rectangle& area, float z, float farthest) const {
  const int left = std::max(area.left, _clip.left), right = std::min(area.right, _clip.right);
  const int top = std::max(area.top, _clip.top), bottom = std::min(area.bottom, _clip.bottom);
  if (left >= right || top >= bottom) return true;
  constexpr int LargestArea = 64 * 64;  // beyond that, looking costs more than it saves
  // False stands for "may show" here, which is always a valid answer: the caller then draws, and
  // the pixels are tested one by one.
  if (_test != DepthTest::Nearer || _drawsMask || (right - left) * (bottom - top) > LargestArea) return false;
  // Where the last four pixels start. From 10 up to 17 that is 14, and isInArea leaves out the
  // lane of pixel 17. The blocks before it lie wholly inside and need no mask.
  const int last = left + (right - left - 1) / Lanes * Lanes;
  const Ints isInArea = Lane + last < right;
  const auto isBefore = [&](size_t place) { return z <= Load<Floats>(&_depths[place]); };
  bool isFirstSeen = true;
  for (int y = top; y < bottom; ++y) {
    const size_t row = static_cast<size_t>(y) * _width;
    Ints isSeen = isInArea & isBefore(row + last);
    for (int x = left; x < last; x += Lanes) isSeen |= isBefore(row + x);
    if (!IsAny(isSeen)) continue;
    if (!_cutter) return false;
    // Asked once, at the first row with something in sight. The rows above are known to be hidden,
    // so the rectangle may start at y. If it isn't cut as a whole, the cutter is asked block by
    // block below.
    if (std::exchange(isFirstSeen, false) && _cutter->CutsAll({left, y, right, bottom}, z, farthest))
      return true;
    for (int x = left; x < right; x += Lanes) {
      const Ints asked = (Lane + x < right) & isBefore(row + x);
      if (IsAny(asked) && IsAny(_cutter->Keeps(x, y, asked, Floats{} + z, Floats{} + farthest))) return false;
    }
  }
  return true;
}

void SoftRaster::BeginMask() {
  FinishWaiting();
  // The first mask starts from zeros; one within another goes on with the counts that are there,
  // and WriteWithState raises them where they had reached the former `most`.
  if (_masks.most++ == 0) _masks.counts.assign(static_cast<size_t>(_width) * _height, 0);
  _drawsMask = true;
  _isPlain = false;
}

void SoftRaster::RemoveMask() {
  FinishWaiting();
  if (_masks.most == 0) return;
  if (--_masks.most == 0) _masks.counts.clear();
  // Puts the outer mask back in force: when `most` falls from 2 to 1, pixels with 2 come down to 1
  // and match again, beside those that had 1 all along. After the last mask there are no counts
  // left to change.
  for (uint8_t& count : _masks.counts) count = std::min(count, _masks.most);
  FindPlainState();
}

void SoftRaster::SetAnyOrder(bool isAny) {
  FinishWaiting();
  // Zero lies below the numbers of triangles, which start at 1. Spare places at the end are needed
  // because Brush loads four at a time. Empty means off, and gives Brush a null pointer.
  _numbers.assign(isAny ? static_cast<size_t>(_width) * _height + Lanes : 0, 0);
}

void SoftRaster::BeginLayers() {
  FinishWaiting();
  _keepsLayers = true;
  _keepsMixed = _isPlain = false;
  _layers.Begin();
}

void SoftRaster::BeginMixedLayers() {
  FinishWaiting();
  _keepsMixed = true;
  _keepsLayers = false;
  // The plain state may go on here, unlike in BeginLayers: what isn't mixed goes straight into the
  // picture, and Mix alone looks at _keepsMixed.
  FindPlainState();
  _layers.Begin();
}

void SoftRaster::EndLayers() {
  FinishWaiting();
  _layers.End();
  _keepsLayers = _keepsMixed = false;
  FindPlainState();
}

void SoftRaster::Pixel(int x, int y, float z, uint32_t color) {
  FinishWaiting();
  if (x >= _clip.left && x < _clip.right && y >= _clip.top && y < _clip.bottom)
    Write(static_cast<size_t>(y) * _width + x, z, color);
}

// Doesn't finish what waits, as the other single pixels do, so that pictures can be drawn through
// it by several threads. The clip is therefore tested first and nothing but this place is touched.
void SoftRaster::Mix(int x, int y, float z, uint32_t color) {
  if (x < _clip.left || x >= _clip.right || y < _clip.top || y >= _clip.bottom) return;
  const size_t place = static_cast<size_t>(y) * _width + x;
  uint32_t slopes = 0;
  const float there =
      TestsDepth() ? SoftSlope::Meet(z, 0.f, 0.f, _depths[place], _slopes[place], _horizon, slopes) : z;
  // At the same depth as what is there it is mixed at once, and so keeps its place in the order.
  // Only what lies strictly nearer goes on to wait in the layers, and has to ask Passes itself
  // because it bypasses WriteWithState.
  if (!_keepsMixed || _drawsMask || there >= _depths[place])
    return WriteWithState(place, there, color, slopes, there - z, true);
  if (Passes(place, there, slopes, there - z)) _layers.Add(place, there, color, true);
}

void SoftRaster::FillRun(int x, int y, int count, float z, uint32_t color) {
  if (y < _clip.top || y >= _clip.bottom) return;
  const int end = std::min(x + count, _clip.right);
  for (x = std::max(x, _clip.left); x < end; ++x) Write(static_cast<size_t>(y) * _width + x, z, color);
}

// Most triangles of a large model are next to nothing, and hidden by others.
inline bool SoftRaster::MayShow(const Setup& s, const Vertex& a, const Vertex& b, const Vertex& c) const {
  // The nearest corner stands for all the pixels, so a triangle may be kept in vain but isn't lost
  // by this simplification. One that isn't tiny counts as showing without a look.
  const float nearest = std::min({a.z, b.z, c.z});
  return !s.isTiny || MayShow(s, [nearest](int, int) { return nearest; });
}

bool SoftRaster::MayShow(const Vertex& a, const Vertex& b, const Vertex& c) const {
  Setup s;
  return s.Find(a, b, c, _clip, {0, _height}, _width, _isPlain) && MayShow(s, a, b, c);
}

void SoftRaster::Triangle(const Vertex& a, const Vertex& b, const Vertex& c, const Paint& paint, Rows rows,
                          int faceOffset) {
  Setup s;
  // With a painter the quick look is put off until the depths of the single pixels are known,
  // further down.
  if (!s.Find(a, b, c, _clip, rows, _width, _isPlain) || (!paint.painter && !MayShow(s, a, b, c))) return;
  if (paint.plane) return FillInPlane(s, paint, faceOffset);
  const double scale = static_cast<double>(Subpixels) / static_cast<double>(s.area);
  // The centre of the first pixel, in subpixels: column 10 has it at 10 * 256 + 128 = 2688. If a.x
  // is 2560, fromX is half a pixel.
  const int64_t x = int64_t{s.left} * Subpixels + Half, y = int64_t{s.top} * Subpixels + Half;
  const double fromX = static_cast<double>(x - a.x) / Subpixels,
               fromY = static_cast<double>(y - a.y) / Subpixels;
  // Solves for the plane through three corners, given by how much b and c exceed a. With b 1024
  // subpixels to the right of a, c 1024 below it and an area of 1024 * 1024, the scale is 1/4096;
  // a rise of 0.4 towards b then gives 0.4 * 1024 / 4096 = 0.1 per pixel.
  const auto getSlopes = [&](double toB, double toC) {
    return std::pair((toB * s.acY - toC * s.abY) * scale, (toC * s.abX - toB * s.acX) * scale);
  };
  const double zB = static_cast<double>(b.z) - a.z, zC = static_cast<double>(c.z) - a.z;
  const auto [zX, zY] = getSlopes(zB, zC);
  double z = a.z + zX * fromX + zY * fromY;
  // Seen edge-on it has a slope without limit. It counts up to the depth that lies between the corners of one
  // that is a quarter of a pixel high, or would if a triangle of this slant were a few pixels long.
  constexpr double FewPixels = 4;
  const double farthest = std::max({zB, zC, 0.0}), range = farthest - std::min({zB, zC, 0.0}),
               slope = std::max(std::fabs(zX), std::fabs(zY)), square = s.GetSquareLength();
  double step = slope;
  // A slope of 0.5 where the corners differ by just 0.01 counts as 0.04 if the triangle is a pixel
  // long or more, and as 0.08 if it is half a pixel long. `part` then shortens both slopes alike,
  // which keeps their direction.
  if (step > range) step = std::min(step, range * FewPixels / std::min(std::sqrt(square), 1.0));
  const double part = step < slope ? step / slope : 1;
  // Of a sliver the rounded corners hardly tell how it slants, and round surfaces turn away beside narrow
  // triangles. Lines on uneven ground reach over others than their own where these are short.
  constexpr double Sliver = 1.0 / 16, Narrow = 2, Short = 8;
  const double height = paint.turn != Turn::None ? Narrow : Sliver, area = height * Subpixels * Subpixels;
  // Squares on both sides save a root: it asks whether the area divided by the length, which is
  // the height, is below the limit. At 10 pixels of length and 1.5 of height a surface that turns
  // is uneven, while one with Turn::None is not.
  const bool isUneven = static_cast<double>(s.area) * static_cast<double>(s.area) < area * area * square ||
                        (paint.turn == Turn::Uneven && square < Short * Short);
  s.slopes = SoftSlope::Pack(zX * part, zY * part, isUneven);
  // Seen face-on it has no slope. Less of the least step would be lost by rounding, and more come before
  // lines.
  constexpr float LeastPart = 1 / 16.f;
  const float nearerFaceOn = paint.nearer > 0 ? std::max(paint.nearer, LeastPart) : 0;
  // Depths grow away from the eye, so a positive push moves the face back. With an offset of 1 and
  // `nearer` 0.01 it is 0.99 of the step, but only 1 - 1/16 of the least step. The least step
  // still separates faces whose slope is 0.
  const double least = SoftSlope::GetLeastStep(std::min({a.z, b.z, c.z}), _horizon),
               pushed = (faceOffset - paint.nearer) * step + (faceOffset - nearerFaceOn) * least;
  z += pushed;
  s.pushed = static_cast<float>(pushed);
  s.z = static_cast<float>(z);
  s.zX = static_cast<float>(zX);
  s.zY = static_cast<float>(zY);

  s.number = paint.number;
  if (paint.painter) {
    // Its own depths may be there already. Rounding can bring them before its nearest corner.
    const auto findDepths = [&s](int x, int y) {
      const Floats fromX = __builtin_convertvector(Lane + (x - s.left), Floats);
      // Takes back a push away from the eye but keeps one towards it, so that the nearer of the
      // two depths is tested.
      return s.z - std::max(s.pushed, 0.f) + s.zY * static_cast<float>(y - s.top) + s.zX * fromX;
    };
    if (s.isTiny && !MayShow(s, findDepths)) return;
    return Fill(s, paint.painter);
  }
  if (!paint.shades) {
    const FlatShade shade{GetFlatColor(paint.color)};
    // FillSmall uses Brush without asking for the plain state, so isSmall may be true only in that
    // state; Find is told _isPlain for its part.
    s.isSmall ? FillSmall(s, shade) : Fill(s, shade);
    return;
  }
  const auto [lightX, lightY] =
      getSlopes(static_cast<double>(b.light) - a.light, static_cast<double>(c.light) - a.light);
  s.light = static_cast<float>(a.light + lightX * fromX + lightY * fromY);
  s.lightX = static_cast<float>(lightX);
  s.lightY = static_cast<float>(lightY);
  if (!s.isSmall) return Fill(s, TableShade{paint.shades->GetAll()});
  // Asked with the number of pixels in the box, an upper bound of what gets drawn. On null the
  // colours come from GetLoose instead, for each four pixels anew.
  if (const uint32_t* const shades = paint.shades->GetFor((s.right - s.left) * (s.lastRow - s.firstRow)))
    FillSmall(s, TableShade{shades});
  else
    FillSmall(s, LooseShade{*paint.shades});
}

// Draws in the plain state, four pixels at a time. It has copies of what it reads, for the compiler can't
// tell that no pixel lies over the raster.
template <class Shade>
class SoftRaster::Brush {
 public:
  // Holds bare pointers into the vectors of the raster, so it must not live on across Resize or
  // SetAnyOrder. It is made anew for each small triangle or span.
  Brush(SoftRaster& raster, const Setup& s, const Shade& shade)
      : _depths(raster._depths.data()),
        _colors(raster._colors.data()),
        _slopes(raster._slopes.data()),
        _numbers(raster._numbers.empty() ? nullptr : raster._numbers.data()),
        _cutter(raster._cutter),
        _horizon(raster._horizon),
        _width(raster._width),
        _left(s.left),
        _top(s.top),
        _number(s.number),
        _ownSlopes(s.slopes),
        _z(s.z),
        _zX(s.zX),
        _zY(s.zY),
        _pushed(s.pushed),
        _light(s.light),
        _lightX(s.lightX),
        _lightY(s.lightY),
        _shade(shade) {}

  // The covered ones, from this one on.
  void Put(int x, int y, Ints covered) const {
    const size_t place = static_cast<size_t>(y) * _width + x;
    const Floats fromX = __builtin_convertvector(Lane + (x - _left), Floats);
    const float fromY = static_cast<float>(y - _top);
    // Added up in the same order as in Span, which goes pixel by pixel: first the row, then the
    // column. Another order could round differently, and the same triangle would get other depths
    // outside the plain state.
    const Floats z = _z + _zY * fromY + _zX * fromX, depths = Load<Floats>(_depths + place);
    Ints passes = covered & (z <= depths);
    if (!IsAny(passes)) return;
    if (_cutter) [[unlikely]]
      passes = _cutter->KeepsSurface(x, y, passes, z, _pushed, Ints{} + static_cast<int32_t>(_ownSlopes),
                                     _horizon);
    if (_numbers) {
      const Ints numbers = Load<Ints>(_numbers + place);
      // At equal depths the higher number wins: 3 can't replace 5, but 7 can. What is strictly
      // nearer wins with any number.
      passes &= (z < depths) | (numbers <= _number);
      Store(_numbers + place, passes ? Ints{} + _number : numbers);
    }
    // Four values are written back even if fewer pass; the rest get what was just loaded. Another
    // thread must therefore not write to any of these four pixels meanwhile.
    Store(_depths + place, passes ? z : depths);
    Store(_slopes + place, passes ? Ints{} + static_cast<int32_t>(_ownSlopes) : Load<Ints>(_slopes + place));
    const Ints colors = _shade.At(_light + _lightY * fromY + _lightX * fromX);
    Store(_colors + place, passes ? colors : Load<Ints>(_colors + place));
  }

 private:
  float* const _depths;
  uint32_t* const _colors;
  uint32_t* const _slopes;
  int32_t* const _numbers;
  const SoftCutter* const _cutter;
  const float _horizon;
  const int _width, _left, _top;
  const int32_t _number;
  const uint32_t _ownSlopes;
  const float _z, _zX, _zY, _pushed, _light, _lightX, _lightY;
  const Shade _shade;
};

template <class Find>
inline bool SoftRaster::MayShow(const Setup& s, const Find& findDepths) const {
  // One call of ForEachRow covers just the four columns from s.left on, which is why this is asked
  // for tiny triangles alone.
  Ints shows{};
  s.ForEachRow(s.left, [&](int x, int y, Ints covered) {
    shows |= covered & (findDepths(x, y) <= Load<Floats>(&_depths[static_cast<size_t>(y) * _width + x]));
  });
  return IsAny(shows);
}

// Looks at every pixel of the box: cheaper than divisions as long as there are few.
template <class Shade>
void SoftRaster::FillSmall(const Setup& s, const Shade& shade) {
  const Brush brush(*this, s, shade);
  for (int from = s.left; from < s.right; from += Lanes)
    s.ForEachRow(from, [&](int x, int y, Ints covered) { brush.Put(x, y, covered); });
}

template <class Shade>
void SoftRaster::Fill(const Setup& s, const Shade& shade) {
  // With a painter, Shade is a pointer to it, and the call goes to the Span that is no template,
  // as that is the better match.
  s.ForEachSpan([&](int y, int left, int right) { Span(y, left, right, s, shade); });
}

// Takes only the coverage from the triangle. Depths come from the shared plane, so that neighbours
// in it agree to the last bit, however their own corners were rounded.
void SoftRaster::FillInPlane(const Setup& s, const Paint& paint, int faceOffset) {
  const uint32_t color = GetFlatColor(paint.color);
  s.ForEachSpan([&](int y, int left, int right) {
    PlaneRun(y, left, right, *paint.plane, faceOffset - paint.nearer, color, paint.painter, paint.number);
  });
}

template <class Shade>
inline void SoftRaster::Span(int y, int left, int right, const Setup& s, const Shade& shade) {
  if (_isPlain) {
    const Brush brush(*this, s, shade);
    for (int from = left; from < right; from += Lanes) {
      // At the right edge the block moves left rather than reach into the next row, which may
      // belong to another thread. With lastBlock 6 and pixels 0 to 9, the third block starts at 6
      // instead of 8, and the mask lets only 8 and 9 through.
      const int x = std::min(from, s.lastBlock);
      brush.Put(x, y, (Lane + x < right) & (Lane + x >= from));
    }
    return;
  }
  const float fromY = static_cast<float>(y - s.top);
  const float z = s.z + s.zY * fromY, light = s.light + s.lightY * fromY;
  for (int x = left; x < right; ++x) {
    const float fromX = static_cast<float>(x - s.left);
    Write(static_cast<size_t>(y) * _width + x, z + s.zX * fromX, shade.At(light + s.lightX * fromX), s.slopes,
          s.pushed);
  }
}

// The painter gets only runs of pixels that will be seen.
void SoftRaster::Span(int y, int left, int right, const Setup& s, Painter* painter) {
  const size_t row = static_cast<size_t>(y) * _width;
  const float z = s.z + s.zY * static_cast<float>(y - s.top);
  float depths[Painter::MostPixels];
  const auto passes = [&](int x, int i) {
    depths[i] = z + s.zX * static_cast<float>(x - s.left);
    return Passes(row + x, depths[i], s.slopes, s.pushed);
  };
  uint32_t colors[Painter::MostPixels];
  for (int x = left; x < right;) {
    // Gathers neighbours that pass, 64 at most, and keeps their depths for the writing. If 10 to
    // 12 pass and 13 doesn't, the painter is asked for three; the next turn finds none at 13 and
    // steps over it.
    int count = 0;
    while (count < Painter::MostPixels && x + count < right && passes(x + count, count)) ++count;
    if (count != 0) painter->GetColors(x, y, count, colors);
    for (int i = 0; i < count; ++i) {
      // Goes through Write although the pixel has passed already, because Write also sees to
      // blending and layers.
      if (colors[i] & Opaque) Write(row + x + i, depths[i], colors[i], s.slopes, s.pushed);
    }
    x += std::max(count, 1);
  }
}

void SoftRaster::PlaneRun(int y, int left, int right, const Plane& plane, float steps, uint32_t color,
                          Painter* painter, int32_t number) {
  constexpr int Block = Plane::Block;
  const double step = std::max(std::fabs(plane.zX), std::fabs(plane.zY));
  Setup run;
  run.top = y;
  run.lastBlock = std::max(_width - Lanes, 0);
  run.zX = static_cast<float>(plane.zX);
  run.slopes = SoftSlope::Pack(plane.zX, plane.zY);
  run.number = number;
  // Blocks start at multiples of 64, not at `left`, so that depths and pushes round alike for
  // whoever draws the pixel. A run from 70 up to 200 uses the blocks at 64, 128 and 192, and draws
  // from 70 in the first. `left` must not be negative, as the division rounds towards zero.
  for (run.left = left / Block * Block; run.left < right; run.left += Block) {
    run.z = plane.GetStart(run.left, y);
    run.pushed = static_cast<float>(steps * (step + SoftSlope::GetLeastStep(run.z, _horizon)));
    run.z += run.pushed;
    const int first = std::max(left, run.left), last = std::min(right, run.left + Block);
    painter ? Span(y, first, last, run, painter) : Span(y, first, last, run, FlatShade{color});
  }
}

void SoftRaster::FaceRun(int y, int left, int right, const Plane& plane, uint32_t color, Painter* painter) {
  FinishWaiting();
  if (y < _clip.top || y >= _clip.bottom) return;
  // A run beside the clip ends up with its right before its left, and its spans are then empty.
  // Number 0 lies below that of any triangle, so at equal depth it doesn't replace one while they
  // come in any order.
  PlaneRun(y, std::max(left, _clip.left), std::min(right, _clip.right), plane,
           static_cast<float>(_faceOffset), GetFlatColor(color), painter, 0);
}
