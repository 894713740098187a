#include "SoftRaster.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cmath>
#include <span>
#include <utility>

#include "SoftColor.h"
#include "SoftCutter.h"
#include "SoftShades.h"
#include "threading/QORParallelFor.h"

using namespace SoftLanes;
using SoftColor::Opaque;

namespace {

constexpr int Half = SoftRaster::Subpixels / 2;

uint32_t Mix(uint32_t below, uint32_t above) {
  const uint32_t alpha = (above >> 24) + (above >> 31);  // 0 to 256
  const uint32_t rest = 256 - alpha;
  const uint32_t redBlue = ((below & 0xFF00FF) * rest + (above & 0xFF00FF) * alpha) >> 8 & 0xFF00FF;
  const uint32_t green = ((below & 0x00FF00) * rest + (above & 0x00FF00) * alpha) >> 8 & 0x00FF00;
  return (below & Opaque) | redBlue | green;
}

constexpr double LeastPush = 0x1p-20;
// How much a line on a face lies before it at least, so that marks of the face leave it.
constexpr float LeastStep = static_cast<float>(LeastPush) / 8;

// A face that lies on a cut stays, however its corners were rounded.
Ints Keeps(const SoftCutter& cutter, int x, int y, Ints asked, Floats z, float pushed) {
  const float margin = std::fabs(pushed) / 128 + 0x1p-23f;
  return cutter.Keeps(x, y, asked, z - (pushed + margin), z - (pushed - margin));
}

// The colours of four pixels come with the alpha of the picture.
struct FlatShade {
  uint32_t color;
  uint32_t At(float) const { return color; }
  Ints At(Floats) const { return Ints{} + static_cast<int32_t>(color); }
};

struct TableShade {
  const uint32_t* shades;
  uint32_t At(float light) const {
    return shades[std::abs(light) < 0x1p31f ? static_cast<uint8_t>(static_cast<int>(light)) : 0];
  }
  Ints At(Floats light) const {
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

// Along the axis on which a line is longer it has one pixel a step. They start at its lower end there,
// whichever comes first: so an edge has the same pixels and depths as the outline on which it lies.
struct Steps {
  Steps(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b)
      : isSteep(std::abs(int64_t{b.y} - a.y) > std::abs(int64_t{b.x} - a.x)),
        isReversed(std::pair(Get(b), b.z) < std::pair(Get(a), a.z)),
        tail(isReversed ? b : a),
        head(isReversed ? a : b),
        first(Get(tail) >> 8),
        count((Get(head) >> 8) - first + 1) {}

  int32_t Get(const SoftRaster::Vertex& end) const { return isSteep ? end.y : end.x; }

  const bool isSteep, isReversed;
  const SoftRaster::Vertex &tail, &head;
  const int first, count;
};

float GetPush(const SoftRaster::Plane& plane, float steps) {
  return static_cast<float>(steps * (std::max(std::fabs(plane.zX), std::fabs(plane.zY)) + LeastPush));
}

// Lines keep no places between pixels. So one that lies on another may come out this much farther, and shows
// all the same.
float GetRounding(float slope, float pixels) {
  return static_cast<float>(LeastPush) / 4 + std::abs(slope) * pixels;
}

double GetLength(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b) {
  return std::hypot(static_cast<double>(b.x) - a.x, static_cast<double>(b.y) - a.y) / SoftRaster::Subpixels;
}

// Bound of a row on one edge, stepped from row to row without rounding.
class EdgeBound {
 public:
  // ceil(numerator / divisor), where the numerator grows by `step` with each row.
  EdgeBound(int64_t numerator, int64_t step, int64_t divisor) : _divisor(divisor) {
    Divide(numerator, divisor, _value, _rest);
    Divide(step, divisor, _valueStep, _restStep);
  }

  int64_t Get() const { return _value; }
  void Step() {
    _value += _valueStep;
    _rest += _restStep;
    if (_rest >= _divisor) {
      _rest -= _divisor;
      --_value;
    }
  }

 private:
  // numerator = value * divisor - rest, with a rest from 0 up to the divisor.
  static void Divide(int64_t numerator, int64_t divisor, int64_t& value, int64_t& rest) {
    value = numerator / divisor;
    if (numerator % divisor > 0) ++value;
    rest = value * divisor - numerator;
  }

  int64_t _value, _rest;
  int64_t _valueStep, _restStep;
  int64_t _divisor;
};

}  // namespace

// Edge functions are 0 or more inside, at the centre of the first pixel and with their steps.
struct SoftRaster::Setup {
  int left, top, right, bottom;  // the last two are outside
  int firstRow, lastRow;         // to be drawn; the last one is outside
  int lastBlock;                 // where the last four pixels of a row begin
  int64_t edge[3], edgeX[3], edgeY[3];
  int64_t abX, abY, acX, acY, area;
  bool isSmall;  // its edge functions fit in 32 bits
  bool isTiny;   // and four columns hold it
  float z = 0, zX = 0, zY = 0, pushed = 0;
  // A shaded face is pushed no further than to where it ends, for one that is turned away may go on there,
  // and show along the outline. The bounds count from the first pixel, as does the surface before it is
  // pushed. Both are as good as exact, or roundings would bring a steep part before its mark.
  struct Bound {
    double first, perX, perY;
  };
  Plane surface{};
  Bound bounds[3];
  int boundCount = 0;
  bool isMark = false;  // bounded only where what it covers is or will be
  float light = 0, lightX = 0, lightY = 0;
  int32_t number = 0;

  template <class Visit>
  void ForEachRow(int x, Visit visit) const;
  // Calls `visit` with each row, and the first and the last column in it.
  template <class Visit>
  void ForEachSpan(Visit visit) const;
  // Of the longest side, in pixels.
  double GetLength() const {
    const int64_t bcX = acX - abX, bcY = acY - abY;
    const int64_t square = std::max({abX * abX + abY * abY, acX * acX + acY * acY, bcX * bcX + bcY * bcY});
    return std::sqrt(static_cast<double>(square)) / Subpixels;
  }
  void BoundPush(int faceOffset, float nearer);
  double GetPush(int x, int y) const {
    double push = pushed;
    for (const Bound& bound : std::span(bounds, boundCount))
      push = std::min(push, bound.first + bound.perX * (x - left) + bound.perY * (y - top));
    return push;
  }
};

void SoftRaster::Resize(int width, int height, int margin) {
  _margin = margin;
  width = std::max(width, 1) + 2 * margin;
  height = std::max(height, 1) + 2 * margin;
  const bool isSameSize = _colors && _width == width && _height == height;
  _width = width;
  _height = height;
  constexpr int LeastHeight = 8;
  _bandHeight = std::max((_height + MostBands - 1) / MostBands, LeastHeight);
  const size_t count = static_cast<size_t>(_width) * _height;
  // The last pixels are read and written together with those behind them.
  if (!isSameSize) {
    _surfaces.clear();
    _colors.reset(new uint32_t[count + Lanes]());
    _depths.reset(new float[count + Lanes]());
  }
  _layers.clear();
  _gaps.assign((_height + _bandHeight - 1) / _bandHeight, {});
  _outlines.assign(_gaps.size(), {});
  _mixedDepths.assign(_gaps.size(), {});
  _masks = {};
  _clip = {0, 0, _width, _height};
  Clear(Opaque);
}

void SoftRaster::FindPlainState() {
  _isPlain = _test == DepthTest::Nearer && _writeDepth && !_blend && _masks.counts.empty() && !_keepsLayers;
}

void SoftRaster::Clear(uint32_t color) {
  FinishWaiting();
  ForgetSurfaces();
  const size_t count = static_cast<size_t>(_width) * _height;
  std::fill_n(_colors.get(), count, color);
  std::fill_n(_depths.get(), count, Nowhere);
  for (std::vector<Gap>& gaps : _gaps) gaps.clear();
  for (std::vector<float>& depths : _outlines) depths.clear();
  for (std::vector<float>& depths : _mixedDepths) depths.clear();
}

void SoftRaster::ClearDepth(const Rectangle& area) {
  FinishWaiting();
  ForgetSurfaces();
  for (std::vector<float>& depths : _outlines) depths.clear();
  const int left = std::clamp(area.left, 0, _width);
  const int right = std::clamp(area.right, left, _width);
  for (int y = std::max(area.top, 0); y < std::min(area.bottom, _height); ++y) {
    std::fill_n(&_depths[static_cast<size_t>(y) * _width + left], right - left, Nowhere);
    std::vector<float>& mixed = _mixedDepths[y / _bandHeight];
    if (!mixed.empty())
      std::fill_n(&mixed[static_cast<size_t>(y % _bandHeight) * _width + left], right - left, Nowhere);
  }
}

std::vector<float> SoftRaster::GetNearestDepths() const {
  std::vector<float> depths(_depths.get(), _depths.get() + static_cast<size_t>(_width) * _height);
  size_t first = 0;
  for (const std::vector<float>& mixed : _mixedDepths) {
    const size_t count = std::min(mixed.size(), depths.size() - first);
    for (size_t i = 0; i < count; ++i) depths[first + i] = std::min(depths[first + i], mixed[i]);
    first += static_cast<size_t>(_width) * _bandHeight;
  }
  return depths;
}

void SoftRaster::SetClip(const Rectangle& clip) {
  FinishWaiting();
  _clip.left = std::clamp(clip.left, 0, _width);
  _clip.top = std::clamp(clip.top, 0, _height);
  _clip.right = std::clamp(clip.right, _clip.left, _width);
  _clip.bottom = std::clamp(clip.bottom, _clip.top, _height);
}

bool SoftRaster::IsKept(size_t place, float z, float pushed) const {
  const uint32_t index = static_cast<uint32_t>(place), width = _width;
  return Keeps(*_cutter, index % width, index / width, Lane == 0, Floats{} + z, pushed)[0];
}

bool SoftRaster::Passes(size_t place, float z, float pushed) const {
  if (_masks.most != 0 && _masks.counts[place] != _masks.most) return false;
  if (_test != DepthTest::None && (z <= _depths[place]) != (_test == DepthTest::Nearer)) return false;
  return !_cutter || IsKept(place, z, pushed);
}

inline void SoftRaster::Write(size_t place, float z, uint32_t color, float pushed) {
  if (!_isPlain) return WriteWithState(place, z, color, pushed, _blend);
  if (z <= _depths[place] && (!_cutter || IsKept(place, z, pushed))) {
    _depths[place] = z;
    _colors[place] = color | _leastAlpha;
  }
}

inline void SoftRaster::WriteWithState(size_t place, float z, uint32_t color, float pushed, bool blend) {
  if (_drawsMask) {
    if (_masks.counts[place] + 1 == _masks.most) _masks.counts[place] = _masks.most;
    return;
  }
  if (!Passes(place, z, pushed)) return;
  if (_keepsLayers) return KeepFragment(place, z, color);
  if (_writeDepth) _depths[place] = z;
  _colors[place] = blend ? ::Mix(_colors[place], color) : color | _leastAlpha;
}

bool SoftRaster::IsHidden(const Rectangle& area, float z, float farthest) const {
  const int left = std::max(area.left, _clip.left), right = std::min(area.right, _clip.right);
  const int top = std::max(area.top, _clip.top), bottom = std::min(area.bottom, _clip.bottom);
  if (left >= right || top >= bottom) return true;
  constexpr int LargestArea = 64 * 64;  // beyond that, looking costs more than it saves
  if (_test != DepthTest::Nearer || _drawsMask || (right - left) * (bottom - top) > LargestArea) return false;
  const int last = left + (right - left - 1) / Lanes * Lanes;
  const Ints isInArea = Lane + last < right;
  bool isFirstSeen = true;
  for (int y = top; y < bottom; ++y) {
    const float* const depths = &_depths[static_cast<size_t>(y) * _width];
    Ints isSeen = isInArea & (z <= Load<Floats>(depths + last));
    for (int x = left; x < last; x += Lanes) isSeen |= z <= Load<Floats>(depths + x);
    if (!IsAny(isSeen)) continue;
    if (!_cutter) return false;
    if (std::exchange(isFirstSeen, false) && _cutter->CutsAll({left, y, right, bottom}, z, farthest))
      return true;
    for (int x = left; x < right; x += Lanes) {
      const Ints asked = (Lane + x < right) & (z <= Load<Floats>(depths + x));
      if (IsAny(asked) && IsAny(_cutter->Keeps(x, y, asked, Floats{} + z, Floats{} + farthest))) return false;
    }
  }
  return true;
}

void SoftRaster::BeginMask() {
  FinishWaiting();
  if (_masks.most++ == 0) _masks.counts.assign(static_cast<size_t>(_width) * _height, 0);
  _drawsMask = true;
  _isPlain = false;
}

void SoftRaster::RemoveMask() {
  FinishWaiting();
  if (_masks.most == 0) return;
  if (--_masks.most == 0) _masks.counts.clear();
  for (uint8_t& count : _masks.counts) count = std::min(count, _masks.most);
  FindPlainState();
}

void SoftRaster::SetAnyOrder(bool isAny) {
  FinishWaiting();
  _numbers.assign(isAny ? static_cast<size_t>(_width) * _height + Lanes : 0, 0);
}

// Layers.

void SoftRaster::BeginLayers() {
  FinishWaiting();
  _keepsLayers = true;
  _keepsMixed = _isPlain = false;
  _layers.resize((_height + _bandHeight - 1) / _bandHeight);
}

void SoftRaster::BeginMixedLayers() {
  FinishWaiting();
  _keepsMixed = true;
  _keepsLayers = false;
  FindPlainState();
  _layers.resize((_height + _bandHeight - 1) / _bandHeight);
}

void SoftRaster::EndLayers() {
  FinishWaiting();
  std::vector<size_t> bands;
  size_t count = 0;
  for (size_t band = 0; band < _layers.size(); ++band) {
    if (_layers[band].fragments.size() > 1) bands.push_back(band);
    count += _layers[band].fragments.size();
  }
  constexpr size_t LeastFragments = 1 << 14;  // that are worth the effort
  if (count >= LeastFragments)
    QORParallelFor(bands.size(), [&](size_t i) { MixFragments(bands[i]); });
  else
    for (const size_t band : bands) MixFragments(band);
  constexpr size_t MostKept = 1 << 18;  // for the next picture
  for (Layers& layers : _layers)
    if (layers.fragments.capacity() > MostKept) layers = {};
  _keepsLayers = _keepsMixed = false;
  FindPlainState();
}

void SoftRaster::KeepFragment(size_t place, float z, uint32_t color) {
  // Of a band. What comes after that many lies above them, however far it is.
  constexpr size_t LeastLimit = 1 << 20, MostLayers = 32;
  const uint32_t pixelCount = _width * _bandHeight;
  const size_t band = static_cast<uint32_t>(place) / pixelCount;
  auto& [fragments, lastHiding, lasts] = _layers[band];
  if (fragments.size() >= std::max(LeastLimit, MostLayers * pixelCount)) MixFragments(band);
  if (fragments.empty()) fragments.resize(1), lasts.resize(pixelCount);
  uint32_t& last = lasts[place - band * pixelCount];
  fragments.push_back({last, z, color});
  last = static_cast<uint32_t>(fragments.size() - 1);
  if (_keepsMixed) lastHiding = last;
}

void SoftRaster::MixFragments(size_t band) {
  auto& [fragments, lastHiding, lasts] = _layers[band];
  std::vector<Fragment> chain;
  uint32_t* const colors = &_colors[band * _width * _bandHeight];
  float* const depths = &_depths[band * _width * _bandHeight];
  std::vector<float>& mixed = _mixedDepths[band];
  for (size_t place = 0; place < lasts.size(); ++place) {
    uint32_t next = std::exchange(lasts[place], 0);
    if (next == 0) continue;
    chain.clear();
    for (; next != 0; next = fragments[next].next)
      chain.push_back({next, fragments[next].z, fragments[next].color});
    // Of two at one depth the later one comes to lie above; here each has its own number.
    std::ranges::sort(
        chain, [](const Fragment& a, const Fragment& b) { return a.z != b.z ? a.z > b.z : a.next < b.next; });
    if (lastHiding != 0) {
      const auto hides = [last = lastHiding](const Fragment& fragment) { return fragment.next <= last; };
      // Since then something may have come before them.
      std::erase_if(chain, [&](const Fragment& each) { return hides(each) && each.z >= depths[place]; });
      const auto nearest = std::ranges::find_if(chain.rbegin(), chain.rend(), hides);
      if (nearest != chain.rend()) depths[place] = nearest->z;
    }
    for (const Fragment& fragment : chain) colors[place] = ::Mix(colors[place], fragment.color);
    if (chain.empty() || chain.back().next <= lastHiding) continue;
    if (mixed.empty()) mixed.resize(lasts.size(), Nowhere);
    mixed[place] = std::min(mixed[place], chain.back().z);
  }
  fragments.resize(1);
  lastHiding = 0;
}

void SoftRaster::Pixel(int x, int y, float z, uint32_t color) {
  FinishWaiting();
  if (x >= _clip.left && x < _clip.right && y >= _clip.top && y < _clip.bottom)
    Write(static_cast<size_t>(y) * _width + x, z, color);
}

void SoftRaster::Mix(int x, int y, float z, uint32_t color) {
  if (x < _clip.left || x >= _clip.right || y < _clip.top || y >= _clip.bottom) return;
  const size_t place = static_cast<size_t>(y) * _width + x;
  if (!_keepsMixed || _drawsMask || z >= _depths[place]) return WriteWithState(place, z, color, 0, true);
  if (Passes(place, z, 0)) KeepFragment(place, z, color);
}

void SoftRaster::FillRun(int x, int y, int count, float z, uint32_t color) {
  if (y < _clip.top || y >= _clip.bottom) return;
  const int end = std::min(x + count, _clip.right);
  for (x = std::max(x, _clip.left); x < end; ++x) Write(static_cast<size_t>(y) * _width + x, z, color);
}

void SoftRaster::Setup::BoundPush(int faceOffset, float nearer) {
  // A line along the side is drawn beside it by as much.
  constexpr double LineError = 0.7;
  // With all of their slopes, two faces that recede towards one side would come to one depth along it.
  constexpr double SlopePart = 0.875;
  for (int i = 0; i < 3; ++i) {
    const auto x = static_cast<double>(edgeX[i]), y = static_cast<double>(edgeY[i]), square = x * x + y * y;
    const double outwards = -SlopePart * (surface.zX * x + surface.zY * y) / square;
    if (!(outwards > 0)) continue;
    const double along = std::abs(surface.zX * y - surface.zY * x) / std::sqrt(square);
    // A mark lies between its part, whose corners may have been rounded with others, and the lines on that.
    const double least = nearer != 0 ? LeastPush - LeastStep / 2 : LeastPush;
    bounds[boundCount++] = {
        faceOffset * (least + LineError * along + outwards * static_cast<double>(edge[i])),
        faceOffset * outwards * x, faceOffset * outwards * y};
  }
}

// False when there is nothing to draw.
inline bool SoftRaster::SetUp(const Vertex& a, const Vertex& b, const Vertex& c, Rows rows, Setup& s) const {
  s.left = std::max(GetFirstPixel(std::min({a.x, b.x, c.x})), _clip.left);
  s.right = std::min(GetFirstPixel(std::max({a.x, b.x, c.x})), _clip.right);
  s.top = std::max(GetFirstPixel(std::min({a.y, b.y, c.y})), _clip.top);
  s.bottom = std::min(GetFirstPixel(std::max({a.y, b.y, c.y})), _clip.bottom);
  s.firstRow = std::max(s.top, rows.top);
  s.lastRow = std::min(s.bottom, rows.bottom);
  if (s.left >= s.right || s.firstRow >= s.lastRow) return false;  // also all between the centres of pixels

  s.abX = int64_t{b.x} - a.x, s.abY = int64_t{b.y} - a.y;
  s.acX = int64_t{c.x} - a.x, s.acY = int64_t{c.y} - a.y;
  s.area = s.abX * s.acY - s.acX * s.abY;
  if (s.area == 0) return false;

  const Vertex* corners[4] = {&a, &b, &c, &a};
  if (s.area < 0) std::swap(corners[1], corners[2]);
  const int64_t x = int64_t{s.left} * Subpixels + Half, y = int64_t{s.top} * Subpixels + Half;
  for (int i = 0; i < 3; ++i) {
    const Vertex& from = *corners[i];
    const int64_t dx = int64_t{corners[i + 1]->x} - from.x, dy = int64_t{corners[i + 1]->y} - from.y;
    // A centre on an edge belongs to the triangle to the right of it or below it.
    const int64_t excluded = dy < 0 || (dy == 0 && dx > 0) ? 0 : 1;
    s.edge[i] = dx * (y - from.y) - dy * (x - from.x) - excluded;
    s.edgeX[i] = -dy * Subpixels;
    s.edgeY[i] = dx * Subpixels;
  }

  constexpr int64_t SmallSize = 64 * Subpixels;
  s.lastBlock = std::max(_width - Lanes, 0);
  s.isSmall = _isPlain && s.right - s.left <= 4 * Lanes &&
              std::max({std::abs(s.abX), std::abs(s.abY), std::abs(s.acX), std::abs(s.acY)}) <= SmallSize;
  s.isTiny = s.isSmall && s.right - s.left <= Lanes;
  return true;
}

// Most triangles of a large model are next to nothing, and hidden by others.
inline bool SoftRaster::MayShow(const Setup& s, const Vertex& a, const Vertex& b, const Vertex& c) const {
  const float nearest = std::min({a.z, b.z, c.z});
  return !s.isTiny || MayShow(s, [nearest](int, int) { return nearest; });
}

bool SoftRaster::MayShow(const Vertex& a, const Vertex& b, const Vertex& c) const {
  Setup s;
  return SetUp(a, b, c, {0, _height}, s) && MayShow(s, a, b, c);
}

template <class Shade>
void SoftRaster::FillAsPainter(const Setup& s, const Shade& shade) {
  struct ShadePainter final : Painter {
    ShadePainter(const Setup& setup, const Shade& from) : s(setup), shade(from) {}
    void GetColors(int x, int y, int count, uint32_t* colors) override {
      const float light = s.light + s.lightY * static_cast<float>(y - s.top);
      for (int i = 0; i < count; ++i)
        colors[i] = shade.At(light + s.lightX * static_cast<float>(x + i - s.left)) | Opaque;
    }
    const Setup& s;
    const Shade& shade;
  } painter(s, shade);
  Fill(s, static_cast<Painter*>(&painter));
}

void SoftRaster::Triangle(const Vertex& a, const Vertex& b, const Vertex& c, const Paint& paint, Rows rows,
                          int faceOffset) {
  Setup s;
  if (!SetUp(a, b, c, rows, s) || (!paint.painter && !MayShow(s, a, b, c))) return;
  if (paint.plane) return FillInPlane(s, paint, faceOffset);
  const double scale = static_cast<double>(Subpixels) / static_cast<double>(s.area);
  const int64_t x = int64_t{s.left} * Subpixels + Half, y = int64_t{s.top} * Subpixels + Half;
  const double fromX = static_cast<double>(x - a.x) / Subpixels,
               fromY = static_cast<double>(y - a.y) / Subpixels;
  const auto getSlopes = [&](double toB, double toC) {
    return std::pair((toB * s.acY - toC * s.abY) * scale, (toC * s.abX - toB * s.acX) * scale);
  };
  const double zB = static_cast<double>(b.z) - a.z, zC = static_cast<double>(c.z) - a.z;
  const auto [zX, zY] = getSlopes(zB, zC);
  double z = a.z + zX * fromX + zY * fromY;
  s.surface = {z, zX, zY};
  if (faceOffset != 0 || paint.nearer != 0) {
    // Slivers have a slope without limit. It counts up to the depth that lies between the corners, or would
    // if a triangle of this slant were a few pixels long.
    constexpr double FewPixels = 4;
    const double farthest = std::max({zB, zC, 0.0}), range = farthest - std::min({zB, zC, 0.0});
    double step = std::max(std::fabs(zX), std::fabs(zY));
    if (step > range) step = std::min(step, range * std::max(FewPixels / s.GetLength(), 1.0));
    step += LeastPush;
    const double pushed = (faceOffset - paint.nearer) * step;
    z += pushed;
    s.pushed = static_cast<float>(pushed);
  }
  s.z = static_cast<float>(z);
  s.zX = static_cast<float>(zX);
  s.zY = static_cast<float>(zY);

  s.number = paint.number;
  if (paint.painter) {
    // Its own depths may be there already. Rounding can bring them before its nearest corner.
    const auto findDepths = [&s](int x, int y) {
      const Floats fromX = __builtin_convertvector(Lane + (x - s.left), Floats);
      return s.z - std::max(s.pushed, 0.f) + s.zY * static_cast<float>(y - s.top) + s.zX * fromX;
    };
    if (s.isTiny && !MayShow(s, findDepths)) return;
    if (faceOffset > 0) s.BoundPush(faceOffset, paint.nearer);
    return Fill(s, paint.painter);
  }
  // A mark lies before its part also where that one is painted, and so pushed less.
  s.isMark = paint.nearer != 0 && faceOffset > 0 && !_drawsMask;
  if (s.isMark) s.BoundPush(faceOffset, paint.nearer);
  if (!paint.shades) {
    const FlatShade shade{GetFlatColor(paint.color)};
    if (s.isMark) return FillAsPainter(s, shade);
    s.isSmall ? FillSmall(s, shade) : Fill(s, shade);
    return;
  }
  const auto [lightX, lightY] =
      getSlopes(static_cast<double>(b.light) - a.light, static_cast<double>(c.light) - a.light);
  s.light = static_cast<float>(a.light + lightX * fromX + lightY * fromY);
  s.lightX = static_cast<float>(lightX);
  s.lightY = static_cast<float>(lightY);
  if (s.isMark) return FillAsPainter(s, TableShade{paint.shades->GetAll()});
  if (!s.isSmall) return Fill(s, TableShade{paint.shades->GetAll()});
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
  Brush(SoftRaster& raster, const Setup& s, const Shade& shade)
      : _depths(raster._depths.get()),
        _colors(raster._colors.get()),
        _numbers(raster._numbers.empty() ? nullptr : raster._numbers.data()),
        _cutter(raster._cutter),
        _width(raster._width),
        _left(s.left),
        _top(s.top),
        _number(s.number),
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
    const Floats z = _z + _zY * fromY + _zX * fromX, depths = Load<Floats>(_depths + place);
    Ints passes = covered & (z <= depths);
    if (!IsAny(passes)) return;
    if (_cutter) [[unlikely]]
      passes = Keeps(*_cutter, x, y, passes, z, _pushed);
    if (_numbers) {
      const Ints numbers = Load<Ints>(_numbers + place);
      passes &= (z < depths) | (numbers <= _number);
      Store(_numbers + place, passes ? Ints{} + _number : numbers);
    }
    Store(_depths + place, passes ? z : depths);
    const Ints colors = _shade.At(_light + _lightY * fromY + _lightX * fromX);
    Store(_colors + place, passes ? colors : Load<Ints>(_colors + place));
  }

 private:
  float* const _depths;
  uint32_t* const _colors;
  int32_t* const _numbers;
  const SoftCutter* const _cutter;
  const int _width, _left, _top;
  const int32_t _number;
  const float _z, _zX, _zY, _pushed, _light, _lightX, _lightY;
  const Shade _shade;
};

// For a small triangle: calls `visit` with each row, the first of four columns in it, and those that it
// covers there from x on.
template <class Visit>
inline void SoftRaster::Setup::ForEachRow(int from, Visit visit) const {
  const int x = std::min(from, lastBlock);
  const Ints isInBox = (Lane + x < right) & (Lane + x >= from);
  const auto start = [&](int i) {
    const int32_t step = static_cast<int32_t>(edgeX[i]);
    const auto first = static_cast<int32_t>(edge[i] + edgeY[i] * (firstRow - top));
    return first + step * (x - left) + Lane * step;
  };
  const auto getStep = [&](int i) { return Ints{} + static_cast<int32_t>(edgeY[i]); };
  const Ints stepA = getStep(0), stepB = getStep(1), stepC = getStep(2);
  Ints a = start(0), b = start(1), c = start(2);
  for (int y = firstRow; y < lastRow; ++y) {
    visit(x, y, isInBox & ~((a | b | c) >> 31));
    a += stepA, b += stepB, c += stepC;
  }
}

template <class Find>
inline bool SoftRaster::MayShow(const Setup& s, const Find& findDepths) const {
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

template <class Visit>
inline void SoftRaster::Setup::ForEachSpan(Visit visit) const {
  // An edge bounds a row on the left where its function rises, else on the right. Level edges bound no row:
  // the box does.
  const int64_t skipped = firstRow - top;
  EdgeBound lefts[2] = {{0, 0, 1}, {0, 0, 1}};
  EdgeBound rights[2] = {{right - left, 0, 1}, {right - left, 0, 1}};
  int leftCount = 0, rightCount = 0;
  for (int i = 0; i < 3; ++i) {
    const int64_t first = edge[i] + edgeY[i] * skipped;
    if (edgeX[i] > 0) lefts[leftCount++] = EdgeBound(-first, -edgeY[i], edgeX[i]);
    if (edgeX[i] < 0) rights[rightCount++] = EdgeBound(first + 1, edgeY[i], -edgeX[i]);
  }
  for (int y = firstRow; y < lastRow; ++y) {
    const int64_t from = std::max({lefts[0].Get(), lefts[1].Get(), int64_t{0}});
    const int64_t to = std::min({rights[0].Get(), rights[1].Get(), int64_t{right - left}});
    if (from < to) visit(y, left + static_cast<int>(from), left + static_cast<int>(to));
    for (EdgeBound& bound : lefts) bound.Step();
    for (EdgeBound& bound : rights) bound.Step();
  }
}

template <class Shade>
void SoftRaster::Fill(const Setup& s, const Shade& shade) {
  s.ForEachSpan([&](int y, int left, int right) { Span(y, left, right, s, shade); });
}

void SoftRaster::FillInPlane(const Setup& s, const Paint& paint, int faceOffset) {
  Setup run;
  run.number = paint.number;
  run.pushed = GetPush(*paint.plane, faceOffset - paint.nearer);
  const uint32_t color = GetFlatColor(paint.color);
  s.ForEachSpan(
      [&](int y, int left, int right) { PlaneRun(run, y, left, right, *paint.plane, color, paint.painter); });
}

template <class Shade>
inline void SoftRaster::Span(int y, int left, int right, const Setup& s, const Shade& shade) {
  if (_isPlain) {
    const Brush brush(*this, s, shade);
    for (int from = left; from < right; from += Lanes) {
      const int x = std::min(from, s.lastBlock);
      brush.Put(x, y, (Lane + x < right) & (Lane + x >= from));
    }
    return;
  }
  const float fromY = static_cast<float>(y - s.top);
  const float z = s.z + s.zY * fromY, light = s.light + s.lightY * fromY;
  for (int x = left; x < right; ++x) {
    const float fromX = static_cast<float>(x - s.left);
    Write(static_cast<size_t>(y) * _width + x, z + s.zX * fromX, shade.At(light + s.lightX * fromX),
          s.pushed);
  }
}

// The painter gets only runs of pixels that will be seen.
void SoftRaster::Span(int y, int left, int right, const Setup& s, Painter* painter) {
  const size_t row = static_cast<size_t>(y) * _width;
  const float z = s.z + s.zY * static_cast<float>(y - s.top);
  const double surface = s.surface.z + s.surface.zY * (y - s.top);
  float depths[Painter::MostPixels], pushes[Painter::MostPixels];
  const auto passes = [&](int x, int i) {
    const double own = surface + s.surface.zX * (x - s.left);
    // Not if what it covers is yet to come.
    const bool isWhole = s.isMark && _depths[row + x] < own + 2 * s.pushed && GetGap(row + x) == 0;
    const double push = isWhole ? s.pushed : s.GetPush(x, y);
    // Its own depths may be there already, pushed all the way.
    depths[i] = z + s.zX * static_cast<float>(x - s.left);
    if (push < s.pushed) depths[i] = std::min(depths[i], static_cast<float>(own + push));
    pushes[i] = static_cast<float>(push);
    return Passes(row + x, depths[i], pushes[i]);
  };
  uint32_t colors[Painter::MostPixels];
  for (int x = left; x < right;) {
    int count = 0;
    while (count < Painter::MostPixels && x + count < right && passes(x + count, count)) ++count;
    if (count != 0) painter->GetColors(x, y, count, colors);
    for (int i = 0; i < count; ++i) {
      if (!(colors[i] & Opaque)) continue;
      Write(row + x + i, depths[i], colors[i], pushes[i]);
      if (pushes[i] < s.pushed) KeepGap(row + x + i, depths[i], s.pushed - pushes[i]);
    }
    x += std::max(count, 1);
  }
}

void SoftRaster::PlaneRun(Setup& run, int y, int left, int right, const Plane& plane, uint32_t color,
                          Painter* painter) {
  constexpr int Block = Plane::Block;
  run.top = y;
  run.lastBlock = std::max(_width - Lanes, 0);
  run.zX = static_cast<float>(plane.zX);
  for (run.left = left / Block * Block; run.left < right; run.left += Block) {
    run.z = plane.GetStart(run.left, y, run.pushed);
    const int first = std::max(left, run.left), last = std::min(right, run.left + Block);
    painter ? Span(y, first, last, run, painter) : Span(y, first, last, run, FlatShade{color});
  }
}

void SoftRaster::FaceRun(int y, int left, int right, const Plane& plane, uint32_t color, Painter* painter) {
  FinishWaiting();
  if (y < _clip.top || y >= _clip.bottom) return;
  Setup run;
  run.pushed = GetPush(plane, static_cast<float>(_faceOffset));
  PlaneRun(run, y, std::max(left, _clip.left), std::min(right, _clip.right), plane, GetFlatColor(color),
           painter);
}

void SoftRaster::LineStyle::Follow(const Vertex& a, const Vertex& b) {
  if (IsSolid() || (a.x == b.x && a.y == b.y && a.z == b.z)) return;
  const double length = IsWide() ? GetLength(a, b) : Steps(a, b).count - 1;
  phase = static_cast<float>(std::fmod(phase + length, 16 * std::max<int>(ratio, 1)));
  if (!IsWide() || length == 0) return;
  beforeX = static_cast<float>((static_cast<double>(b.x) - a.x) / length);
  beforeY = static_cast<float>((static_cast<double>(b.y) - a.y) / length);
}

// The depth at which a line is to be compared with a pixel, from whose centre it lies so far. Faces are
// pushed back by a step. Where one goes on evenly, lines within that gap are behind it all the same.
[[gnu::always_inline]] inline float SoftRaster::LookAround(const float* depths, int x, int y, float z,
                                                           float toX, float toY, bool isOutline) const {
  constexpr float Noise = 2e-7f;
  constexpr int FlatLength = 8;  // over which only flat surfaces go on evenly
  const bool isBehind = z > *depths;
  if (isBehind && !isOutline) return z;
  const auto getStep = [&](bool hasNext, ptrdiff_t way) { return hasNext ? depths[way] - *depths : 0; };
  const auto isEven = [](float before, float after) {
    constexpr float Unevenness = 0.1f;
    return std::abs(before + after) <= Noise + Unevenness * std::abs(after);
  };
  const float left = getStep(x > _clip.left, -1), right = getStep(x + 1 < _clip.right, 1);
  const bool isEvenAcross = isEven(left, right);
  if (!isEvenAcross && !isOutline) return z;
  const float upper = getStep(y > _clip.top, -_width), lower = getStep(y + 1 < _clip.bottom, _width);
  if (isEvenAcross && isEven(upper, lower)) {
    // Of a step. Curved surfaces that touch are only nearly the same.
    constexpr float Tolerance = 0.5f;
    const float step = std::max(std::abs(right), std::abs(lower)) + static_cast<float>(LeastPush),
                behind = z - (*depths - step + right * toX + lower * toY);
    if (isBehind || behind <= Noise + FlatTolerance * step) return z;
    const auto isFlat = [&](int at, int low, int high, ptrdiff_t way, float slope) {
      const auto goesOn = [&](int count) {
        return at + count >= low && at + count < high &&
               std::abs(depths[count * way] - *depths - static_cast<float>(count) * slope) <=
                   Noise * FlatLength + FlatTolerance * step;
      };
      return goesOn(FlatLength) || goesOn(-FlatLength);
    };
    const bool isOn = behind <= Tolerance * step && !(isFlat(x, _clip.left, _clip.right, 1, right) &&
                                                      isFlat(y, _clip.top, _clip.bottom, _width, lower));
    return isOn ? z : std::nextafter(*depths, Nowhere);
  }
  // The surface itself, and nothing that lies before it.
  constexpr float Steepest = 8;
  const float steepness =
      std::max(std::min(std::abs(left), std::abs(right)), std::min(std::abs(upper), std::abs(lower))) +
      static_cast<float>(LeastPush);
  const bool endsBeside =
      z <= *depths + std::min(std::max({left, right, upper, lower}), Steepest * steepness);
  return isBehind && endsBeside ? *depths : z;
}

void SoftRaster::Line(const Vertex& a, const Vertex& b, uint32_t color, const LineStyle& style, Rows rows) {
  if (a.x == b.x && a.y == b.y && a.z == b.z) return;
  const Steps steps(a, b);
  const Vertex &tail = steps.tail, &head = steps.head;
  const bool isSteep = steps.isSteep, isSolid = style.IsSolid();
  if (style.IsWide()) return WideLine(isSolid ? tail : a, isSolid ? head : b, color, style, rows);
  const int32_t fromMain = steps.Get(tail), toMain = steps.Get(head);
  const int32_t fromSide = isSteep ? tail.x : tail.y, toSide = isSteep ? head.x : head.y;
  const int first = steps.first;
  const int ratio = std::max<int>(style.ratio, 1), phase = static_cast<int>(style.phase);

  // What is stepped from counts from the clip, whatever the rows are.
  const int mainLow = isSteep ? _clip.top : _clip.left, mainHigh = isSteep ? _clip.bottom : _clip.right;
  const int start = std::max(0, mainLow - first), end = std::min(steps.count, mainHigh - first);
  if (start >= end) return;
  rows = {std::max(rows.top, _clip.top), std::min(rows.bottom, _clip.bottom)};
  if (rows.top >= rows.bottom) return;

  const double length = static_cast<double>(int64_t{toMain} - fromMain) / Subpixels;
  const double perPixel = length > 0 ? 1 / length : 0;
  const double slope = static_cast<double>(int64_t{toSide} - fromSide) / Subpixels * perPixel;
  // How far the centre of the first pixel lies on the line.
  const double offset = first + 0.5 - static_cast<double>(fromMain) / Subpixels + start;
  const int width = std::max<int>(style.width, 1);

  // The position across, with 32 bits behind the point.
  constexpr double One = 0x1p32;
  constexpr int64_t Above = MaxCoordinate / Subpixels * 2;  // so that the conversion rounds down
  const double side = static_cast<double>(fromSide) / Subpixels + slope * offset - (width - 1) * 0.5;
  const int64_t firstAcross = static_cast<int64_t>((side + Above) * One) - (Above << 32);
  const int64_t acrossStep = static_cast<int64_t>(slope * One);
  const float depthStep = static_cast<float>((static_cast<double>(head.z) - tail.z) * perPixel);
  const float depth = tail.z + depthStep * static_cast<float>(offset);
  const float nearest = std::min(a.z, b.z), farthest = std::max(a.z, b.z), pull = GetPull(a, b, style);
  const float* const surfaces = FindSurfaces(style);
  const float rounding =
      _lines == Lines::Following && !style.looksAround ? GetRounding(depthStep, 2.f / Subpixels) : 0;
  const bool looksAlong = steps.count > 2;  // beyond the ends, too
  const bool isOutline = style.isOutline, looksAround = style.looksAround, mayHaveGaps = MayHaveGaps(rows);
  const ptrdiff_t mainStride = isSteep ? _width : 1, sideStride = isSteep ? 1 : _width;

  // The steps that lie in the rows; of a flat line also a few beside them.
  int from = start, to = end;
  if (isSteep) {
    from = std::max(from, rows.top - first);
    to = std::min(to, rows.bottom - first);
  } else if (acrossStep != 0) {
    const auto getStep = [&](int row) {
      return start + (row - static_cast<double>(firstAcross) / One) * One / static_cast<double>(acrossStep);
    };
    const auto [enter, leave] = std::minmax({getStep(rows.top - width), getStep(rows.bottom)});
    from = SoftFirstPixel(enter, start, end, 1);
    to = SoftFirstPixel(leave, start, end, -1);
  }
  const int sideLow = isSteep ? _clip.left : rows.top, sideHigh = isSteep ? _clip.right : rows.bottom;
  const bool skipsHidden = _test == DepthTest::Nearer && !_drawsMask && !isOutline;
  int64_t across = firstAcross + acrossStep * (from - start);
  ptrdiff_t main = (ptrdiff_t{first} + from) * mainStride;
  for (int i = from; i < to; ++i, across += acrossStep, main += mainStride) {
    const int dashed = phase + (steps.isReversed ? steps.count - 1 - i : i);
    if (!isSolid && !(style.pattern >> (dashed / ratio & 15) & 1)) continue;
    // The centres of the first and the last pixel may lie beyond the ends.
    const float along = depth + depthStep * static_cast<float>(i - start);
    const float within = std::clamp(along, nearest, farthest) - pull,
                looked = looksAlong ? along - pull : within, z = looksAround ? looked : within;
    const int low = static_cast<int>(across >> 32);
    for (int j = std::max(low, sideLow); j < std::min(low + width, sideHigh); ++j) {
      const ptrdiff_t place = main + j * sideStride;
      const float face = _depths[place];
      float compared = z, own = looked, gap = 0;
      if (z > face) {
        if (z <= face + rounding)
          compared = face, own = std::min(looked, face);
        else if (mayHaveGaps && z <= face + GetGap(place))
          compared = face - LeastStep, gap = GetGap(place);
        else if (skipsHidden)
          continue;
      }
      if (surfaces) {
        const float toLine = static_cast<float>(static_cast<double>(across) / One + width * 0.5 - 1 - j);
        const int at = first + i;
        const float found = LookAround(surfaces + place, isSteep ? j : at, isSteep ? at : j, own,
                                       isSteep ? toLine : 0, isSteep ? 0 : toLine, isOutline);
        if (found != own) compared = found;
      }
      if (isOutline && compared <= face && !IsNearestOutline(place, looked)) continue;
      Write(place, compared, color, -pull);
      if (gap != 0) MoveGap(place, face, gap);
    }
  }
}

// Outlines leave no depths, and faces give way to those close behind them. So of several in one pixel only
// the nearest may show.
bool SoftRaster::IsNearestOutline(size_t place, float z) {
  constexpr float Noise = 1e-6f;
  const size_t pixelCount = static_cast<size_t>(_width) * _bandHeight, band = place / pixelCount;
  std::vector<float>& depths = _outlines[band];
  if (depths.empty()) depths.assign(pixelCount, Nowhere);
  float& nearest = depths[place - band * pixelCount];
  if (z > nearest + Noise) return false;
  nearest = std::min(nearest, z);
  return true;
}

void SoftRaster::KeepGap(size_t place, float z, float missing) {
  const size_t pixelCount = static_cast<size_t>(_width) * _bandHeight, band = place / pixelCount;
  std::vector<Gap>& gaps = _gaps[band];
  if (gaps.empty()) gaps.resize(pixelCount);
  // It has no sign. Rounded down, it would lose lines that lie just within it.
  gaps[place - band * pixelCount] = {
      static_cast<uint16_t>(std::bit_cast<uint32_t>(z)),
      static_cast<uint16_t>((std::bit_cast<uint32_t>(missing) + 0x7FFF) >> 15)};
}

// After a line that lies on the face, so that others still do.
void SoftRaster::MoveGap(size_t place, float face, float gap) {
  if (_depths[place] == face - LeastStep) KeepGap(place, face - LeastStep, gap + LeastStep);
}

// Lines are drawn band by band.
bool SoftRaster::MayHaveGaps(Rows rows) const {
  const int band = rows.top / _bandHeight;
  return rows.bottom > (band + 1) * _bandHeight || !_gaps[band].empty();
}

// None where something else has come before the face.
float SoftRaster::GetGap(size_t place) const {
  const size_t pixelCount = static_cast<size_t>(_width) * _bandHeight, band = place / pixelCount;
  if (_gaps[band].empty()) return 0;
  const Gap gap = _gaps[band][place - band * pixelCount];
  return gap.face == static_cast<uint16_t>(std::bit_cast<uint32_t>(_depths[place]))
             ? std::bit_cast<float>(uint32_t{gap.depth} << 15)
             : 0;
}

bool SoftRaster::ShowsLine(const Vertex& a, const Vertex& b, const LineStyle& style, double part) {
  const double atX = std::lerp<double>(a.x, b.x, part) / Subpixels - 0.5,
               atY = std::lerp<double>(a.y, b.y, part) / Subpixels - 0.5;
  const int x = static_cast<int>(std::lround(atX)), y = static_cast<int>(std::lround(atY));
  if (x < _clip.left || x >= _clip.right || y < _clip.top || y >= _clip.bottom) return false;
  const float z = std::lerp(a.z, b.z, static_cast<float>(part)) - GetPull(a, b, style);
  const size_t place = static_cast<size_t>(y) * _width + x;
  if (!style.looksAround) KeepSurfaces();
  const float* const surfaces = FindSurfaces(style);
  // Lines that are there already hide none.
  if (!Passes(place, surfaces ? std::min(z, _depths[place]) : z, 0)) return false;
  return !surfaces || LookAround(surfaces + place, x, y, z, static_cast<float>(atX - x),
                                 static_cast<float>(atY - y), style.isOutline) <= surfaces[place];
}

float SoftRaster::GetPull(const Vertex& a, const Vertex& b, const LineStyle& style) {
  if (style.nearer == 0) return 0;
  const double slope = std::fabs(static_cast<double>(b.z) - a.z) / std::max(GetLength(a, b), 1.0);
  return static_cast<float>(style.nearer * (slope + LeastPush));
}

SoftRaster::Middle::Middle(const Vertex& at, float pull)
    : x(static_cast<double>(at.x) / Subpixels - 0.5),
      y(static_cast<double>(at.y) / Subpixels - 0.5),
      z(at.z - pull),
      pull(pull) {}

SoftRaster::Middle::Middle(const Vertex& a, const Vertex& b, float pull) : Middle(a, pull) {
  const double length = GetLength(a, b), perPixel = 1 / (length * Subpixels);
  alongX = static_cast<float>((static_cast<double>(b.x) - a.x) * perPixel);
  alongY = static_cast<float>((static_cast<double>(b.y) - a.y) * perPixel);
  slope = static_cast<float>((static_cast<double>(b.z) - a.z) / length);
}

static inline Floats GetSize(Floats v) {
  return v < 0 ? -v : v;
}
static inline Floats Min(Floats a, Floats b) {
  return a < b ? a : b;
}
static inline Floats Max(Floats a, Floats b) {
  return a < b ? b : a;
}

// Of four pixels: how much a surface recedes from one to the next, by the depths of those up to two before
// and behind them. `usual` is by how much at least two of the four steps recede, which no rim changes.
static inline Floats FindSlope(const Floats (&depths)[5], Floats& usual) {
  const Floats before = depths[2] - depths[1], after = depths[3] - depths[2];
  const Floats a = GetSize(depths[1] - depths[0]), b = GetSize(before), c = GetSize(after),
               d = GetSize(depths[4] - depths[3]);
  usual = Max(usual, Min(Max(Min(a, b), Min(c, d)), Min(Max(a, b), Max(c, d))));
  return b < c ? before : after;
}

void SoftRaster::KeepSurfaces() {
  if (_lines == Lines::None || std::exchange(_knowsSurfaces, true)) return;
  const size_t count = static_cast<size_t>(_width) * _height, margin = GetSurfaceMargin();
  if (_surfaces.empty()) _surfaces.assign(count + 2 * margin, Nowhere);
  std::atomic<bool> hasAny = false;
  QORParallelFor(_gaps.size(), [&](size_t band) {
    const size_t pixelCount = static_cast<size_t>(_width) * _bandHeight, first = band * pixelCount,
                 last = std::min(first + pixelCount, count);
    float* const surfaces = &_surfaces[margin];
    std::copy(_depths.get() + first, _depths.get() + last, surfaces + first);
    if (std::any_of(surfaces + first, surfaces + last, [](float z) { return z != Nowhere; })) hasAny = true;
    if (_gaps[band].empty()) return;
    for (size_t place = first; place < last; ++place) surfaces[place] += GetGap(place);
  });
  _hasSurfaces = hasAny;
}

// The depths of four pixels that lie so far beside the middle, which has those in `z`. Where the middle lies
// on a surface, they do, too. They leave that its depth, so that whatever comes later shows on it as well,
// unless they are to stay before it. `isBehind` are those whose middle would lie behind the surface if that
// went on.
Floats SoftRaster::FollowSurface(size_t place, Floats z, Floats toX, Floats toY, bool isNearer,
                                 Ints& isBehind) const {
  const float* const first = &_surfaces[place + GetSurfaceMargin()];
  if (!IsAny(Load<Floats>(first) != Nowhere)) {
    isBehind = Ints{};
    return z;
  }
  Floats along[5], across[5], step = {};
  for (int i = 0; i < 5; ++i) {
    along[i] = Load<Floats>(first + i - 2);
    across[i] = Load<Floats>(first + ptrdiff_t{i - 2} * _width);
  }
  const Floats slopeX = FindSlope(along, step), slopeY = FindSlope(across, step);
  step += static_cast<float>(LeastPush);
  constexpr float Tolerance = 0.25f, Steeper = 2.5f;  // for surfaces that are curved
  constexpr float ThinLine = 0.5f;                    // each pixel of one has the depth of its middle
  const Floats surface = along[2], depths = Load<Floats>(&_depths[place]),
               there = z + slopeX * toX + slopeY * toY, nearest = there - ThinLine * step;
  const Ints isOn = (Max(GetSize(slopeX), GetSize(slopeY)) <= Steeper * step) &
                    (there - Tolerance * step <= surface) & (there >= surface - (2 + Tolerance) * step);
  // Before marks of the face, which lie a little before it. Others may have come before it meanwhile.
  const Floats before = surface - (FlatTolerance / 2 * step + LeastStep);
  const Floats own = Min(isNearer ? there : before, depths - LeastStep);
  isBehind = there > surface - (1 - FlatTolerance) * step;
  return isOn ? nearest <= depths ? own : there : z;
}

// Whether a surface hides it as it does thin lines.
bool SoftRaster::IsMiddleHidden(const Middle& middle, float along) const {
  const double atX = middle.x + along * middle.alongX, atY = middle.y + along * middle.alongY;
  const int x = static_cast<int>(std::lround(atX)), y = static_cast<int>(std::lround(atY));
  if (x < _clip.left || x >= _clip.right || y < _clip.top || y >= _clip.bottom) return false;
  const float* const surface = &_surfaces[GetSurfaceMargin() + static_cast<size_t>(y) * _width + x];
  const float z = middle.z + middle.slope * along;
  return LookAround(surface, x, y, z, static_cast<float>(atX - x), static_cast<float>(atY - y), false) >
         *surface;
}

// The covered ones of four pixels, from this one on.
void SoftRaster::PutAround(const Middle& middle, int x, int y, Ints covered, uint32_t color,
                           bool mayHaveGaps) {
  const float toY = static_cast<float>(y - middle.y);
  const Floats toX = __builtin_convertvector(Lane, Floats) + static_cast<float>(x - middle.x),
               along = toX * middle.alongX + toY * middle.alongY, own = middle.z + middle.slope * along;
  const size_t place = static_cast<size_t>(y) * _width + x;
  const Floats depths = Load<Floats>(&_depths[place]), farthest = depths + middle.rounding;
  Floats z = own;
  if (FollowsSurfaces() && _test != DepthTest::None) {
    Ints isBehind;
    z = FollowSurface(place, own, toX - along * middle.alongX, toY - along * middle.alongY, middle.pull > 0,
                      isBehind);
    isBehind &= covered & (z <= farthest);
    if (IsAny(isBehind)) [[unlikely]]
      for (int i = 0; i < Lanes; ++i)
        if (isBehind[i] && IsMiddleHidden(middle, along[i])) covered[i] = 0;
  }
  Floats gaps = {};
  for (int i = 0; mayHaveGaps && i < Lanes; ++i)
    if (covered[i]) gaps[i] = GetGap(place + i);
  if (!_isPlain) {
    z = z <= farthest ? Min(z, depths) : z;
    for (int i = 0; i < Lanes; ++i)
      if (covered[i]) Write(place + i, z[i], color, z[i] - own[i] - middle.pull);
  } else {
    Ints passes = covered & (z <= farthest);
    if (!IsAny(passes)) return;
    if (_cutter) [[unlikely]]
      passes = Keeps(*_cutter, x, y, passes, own, -middle.pull);
    Store(&_depths[place], passes ? z : depths);
    Store(&_colors[place], passes ? Ints{} + static_cast<int32_t>(color) : Load<Ints>(&_colors[place]));
  }
  for (int i = 0; mayHaveGaps && i < Lanes; ++i)
    if (gaps[i] != 0) MoveGap(place + i, depths[i], gaps[i]);
}

// Apart, so that runs that follow no surface don't pay for it.
[[gnu::noinline]] void SoftRaster::RunAround(const Middle& middle, int y, int left, int right,
                                             uint32_t color) {
  const int lastBlock = std::max(_width - Lanes, 0);
  const bool mayHaveGaps = MayHaveGaps({y, y + 1});
  for (int from = left; from < right; from += Lanes) {
    const int x = std::min(from, lastBlock);
    PutAround(middle, x, y, (Lane + x < right) & (Lane + x >= from), color, mayHaveGaps);
  }
}

void SoftRaster::RunAround(const Vertex& place, int x, int y, int count, uint32_t color, Rows rows) {
  if (!FollowsSurfaces()) return Run(x, y, count, place.z, color, rows);
  if (y >= std::max(rows.top, _clip.top) && y < std::min(rows.bottom, _clip.bottom))
    RunAround(Middle(place, 0), y, std::max(x, _clip.left), std::min(x + count, _clip.right),
              GetFlatColor(color));
}

// Bars, for the solid line a single one with round ends, so that lines that meet have no notches.
void SoftRaster::WideLine(const Vertex& a, const Vertex& b, uint32_t color, const LineStyle& style,
                          Rows rows) {
  color = GetFlatColor(color);
  const double dx = static_cast<double>(b.x) - a.x, dy = static_cast<double>(b.y) - a.y;
  const double length = GetLength(a, b), radius = style.width * 0.5;
  const double alongX = length > 0 ? dx / length : 0, alongY = length > 0 ? dy / length : 0;  // for one pixel
  Middle middle(a, b, GetPull(a, b, style));
  if (_lines == Lines::Following) middle.rounding = GetRounding(middle.slope, 0.5f);
  const auto fill = [&](const Vertex& first, const Vertex& second, const Vertex& third) {
    if (style.plane) {
      const Paint paint{.color = color, .nearer = style.nearer, .plane = style.plane};
      return Triangle(first, second, third, paint, rows, 0);
    }
    Setup s;
    if (!SetUp(first, second, third, rows, s)) return;
    if (!s.isSmall)
      return s.ForEachSpan([&](int y, int left, int right) { RunAround(middle, y, left, right, color); });
    for (int from = s.left; from < s.right; from += Lanes)
      s.ForEachRow(from, [&](int x, int y, Ints covered) {
        PutAround(middle, x, y, covered, color, MayHaveGaps({y, y + 1}));
      });
  };
  const auto corner = [&](double at, double side) {
    return Vertex{static_cast<int32_t>(std::lround(a.x + alongX * at - alongY * side)),
                  static_cast<int32_t>(std::lround(a.y + alongY * at + alongX * side)),
                  static_cast<float>(a.z + (static_cast<double>(b.z) - a.z) * at / length), 1};
  };
  const auto drawBar = [&](double from, double to) {
    const Vertex corners[4] = {corner(from, -radius), corner(from, radius), corner(to, radius),
                               corner(to, -radius)};
    fill(corners[0], corners[1], corners[2]);
    fill(corners[0], corners[2], corners[3]);
  };

  if (style.IsSolid()) {
    if (length > 0) drawBar(0, length);
    for (const Vertex& end : {a, b}) Disc(Middle(end, GetPull(a, b, style)), radius, color, style, rows);
  } else if (length > 0) {
    // Only the dashes that can be seen.
    double first = 0, last = length;
    const auto limit = [&](double from, double step, double low, double high) {
      if (step == 0) return;
      const double enter = (low - from) / step, leave = (high - from) / step;
      first = std::max(first, std::min(enter, leave));
      last = std::min(last, std::max(enter, leave));
    };
    limit(a.x, alongX, (_clip.left - radius) * Subpixels, (_clip.right + radius) * Subpixels);
    limit(a.y, alongY, (_clip.top - radius) * Subpixels, (_clip.bottom + radius) * Subpixels);
    const int ratio = std::max<int>(style.ratio, 1);
    const auto isOn = [&](double at) { return style.pattern >> (static_cast<int>(at) / ratio & 15) & 1; };
    // Between the bars of a dash that goes round a corner, on its outer side.
    if (style.phase > 0 && isOn(style.phase) && isOn(style.phase - 0.01)) {
      const double side = style.beforeX * alongY > style.beforeY * alongX ? -radius : radius;
      fill(a,
           Vertex{static_cast<int32_t>(std::lround(a.x - style.beforeY * side)),
                  static_cast<int32_t>(std::lround(a.y + style.beforeX * side)), a.z, 1},
           corner(0, side));
    }
    int part = static_cast<int>(style.phase + first) / ratio;
    for (double at = first; at < last; ++part) {
      const double next = std::min((part + 1.0) * ratio - style.phase, last);
      if (style.pattern >> (part & 15) & 1) drawBar(at, next);
      at = next;
    }
  }
}

void SoftRaster::Disc(const Middle& middle, double radius, uint32_t color, const LineStyle& style,
                      Rows rows) {
  rows = {std::max(rows.top, _clip.top), std::min(rows.bottom, _clip.bottom)};
  Setup run;
  if (style.plane) run.pushed = GetPush(*style.plane, -style.nearer);
  const double x = middle.x + 0.5, y = middle.y + 0.5;
  const int top = std::max(static_cast<int>(std::floor(y - radius)), rows.top),
            bottom = std::min(static_cast<int>(std::ceil(y + radius)) + 1, rows.bottom);
  for (int row = top; row < bottom; ++row) {
    const double distance = row + 0.5 - y, square = radius * radius - distance * distance;
    if (square < 0) continue;
    const double half = std::sqrt(square);
    const int left = std::max(static_cast<int>(std::ceil(x - half - 0.5)), _clip.left),
              right = std::min(static_cast<int>(std::floor(x + half - 0.5)) + 1, _clip.right);
    if (style.plane)
      PlaneRun(run, row, left, right, *style.plane, color, nullptr);
    else
      RunAround(middle, row, left, right, color);
  }
}
