#include "SoftRaster.h"

#include <algorithm>
#include <bit>
#include <cmath>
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

// A step is how much a surface recedes from one pixel to the next, and at least this.
constexpr double LeastPush = 0x1p-20;

template <class Number>
Number Min(Number a, Number b) {
  return a < b ? a : b;
}
template <class Number>
Number Max(Number a, Number b) {
  return a < b ? b : a;
}

// How a surface recedes from each pixel to the next: the upper halves of two floats, the last bit of which
// tells that it is uneven.
uint32_t ToSlopes(double x, double y, bool isUneven = false) {
  const auto toHalf = [](double slope) {
    return (std::bit_cast<uint32_t>(static_cast<float>(slope)) + 0x8000) >> 16;
  };
  return (toHalf(x) & ~1u) | toHalf(y) << 16 | isUneven;
}

template <class Number, class Bits>
struct Slopes {
  explicit Slopes(Bits slopes)
      : x(std::bit_cast<Number>(slopes << 16)),
        y(std::bit_cast<Number>(slopes & -0x10000)),
        sizeX(std::bit_cast<Number>(slopes << 16 & 0x7FFFFFFF)),
        sizeY(std::bit_cast<Number>(slopes & 0x7FFF0000)) {}
  Number GetStep() const { return Max(sizeX, sizeY); }

  Number x, y, sizeX, sizeY;
};

// Pixels know the plane that they show, so that a line is compared with it at a place of its own, which lies
// so far from the centre. Answers the depth there: what lies on the plane stays just before it, and keeps its
// slopes, so that whatever comes later shows on it as well. The farther away, the less the plane tells. An
// uneven surface may recede as much again up to its outline, where its triangles are up to a step apart.
template <class Number, class Bits>
Number Meet(Number z, Number toX, Number toY, Number depth, Bits there, Bits& slopes) {
  const Slopes<Number, Bits> surface(there), own(slopes);
  const Number recedes = surface.x * toX + surface.y * toY, along = z - recedes, step = surface.GetStep(),
               tolerance = SoftRaster::FlatTolerance * step + static_cast<float>(LeastPush) / 4,
               unsure = (Max(toX, -toX) + Max(toY, -toY)) * (SoftRaster::FlatTolerance / 2) * step,
               farthest =
                   depth + tolerance + unsure + ((there & 1) != 0 ? step + Max(recedes, Number{}) : Number{});
  const auto isOn = (along <= farthest) & (along >= depth - tolerance - unsure);
  slopes = isOn ? there : slopes;
  return along > farthest ? along
                          : Min(depth, isOn ? along - tolerance / 2 : z - (own.x * toX + own.y * toY));
}

// A face that lies on a cut stays, however its corners were rounded.
Ints Keeps(const SoftCutter& cutter, int x, int y, Ints asked, Floats z, float pushed, Ints slopes) {
  const Floats margin = (std::fabs(pushed) + Slopes<Floats, Ints>(slopes).GetStep()) / 128 + 0x1p-23f;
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
  uint32_t slopes = 0;
  float light = 0, lightX = 0, lightY = 0;
  int32_t number = 0;

  template <class Visit>
  void ForEachRow(int x, Visit visit) const;
  // Calls `visit` with each row, and the first and the last column in it.
  template <class Visit>
  void ForEachSpan(Visit visit) const;
  // Of the longest side, in square pixels.
  double GetSquareLength() const {
    const int64_t bcX = acX - abX, bcY = acY - abY;
    const int64_t square = std::max({abX * abX + abY * abY, acX * acX + acY * acY, bcX * bcX + bcY * bcY});
    return static_cast<double>(square) / (Subpixels * Subpixels);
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
    _colors.reset(new uint32_t[count + Lanes]());
    _depths.reset(new float[count + Lanes]());
    _slopes.reset(new uint32_t[count + Lanes]());
  }
  _layers.clear();
  _mixedDepths.assign((_height + _bandHeight - 1) / _bandHeight, {});
  _masks = {};
  _clip = {0, 0, _width, _height};
  Clear(Opaque);
}

void SoftRaster::FindPlainState() {
  _isPlain = _test == DepthTest::Nearer && _writeDepth && !_blend && _masks.counts.empty() && !_keepsLayers;
}

void SoftRaster::Clear(uint32_t color) {
  FinishWaiting();
  const size_t count = static_cast<size_t>(_width) * _height;
  std::fill_n(_colors.get(), count, color);
  std::fill_n(_depths.get(), count, Nowhere);
  for (std::vector<float>& depths : _mixedDepths) depths.clear();
}

void SoftRaster::ClearDepth(const Rectangle& area) {
  FinishWaiting();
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

bool SoftRaster::IsKept(size_t place, float z, uint32_t slopes, float pushed) const {
  const uint32_t index = static_cast<uint32_t>(place), width = _width;
  return Keeps(*_cutter, index % width, index / width, Lane == 0, Floats{} + z, pushed,
               Ints{} + static_cast<int32_t>(slopes))[0];
}

bool SoftRaster::Passes(size_t place, float z, uint32_t slopes, float pushed) const {
  if (_masks.most != 0 && _masks.counts[place] != _masks.most) return false;
  if (_test != DepthTest::None && (z <= _depths[place]) != (_test == DepthTest::Nearer)) return false;
  return !_cutter || IsKept(place, z, slopes, pushed);
}

inline void SoftRaster::Write(size_t place, float z, uint32_t color, uint32_t slopes, float pushed) {
  if (!_isPlain) return WriteWithState(place, z, color, slopes, pushed, _blend);
  if (z <= _depths[place] && (!_cutter || IsKept(place, z, slopes, pushed))) {
    _depths[place] = z;
    _slopes[place] = slopes;
    _colors[place] = color | _leastAlpha;
  }
}

inline void SoftRaster::WriteWithState(size_t place, float z, uint32_t color, uint32_t slopes, float pushed,
                                       bool blend) {
  if (_drawsMask) {
    if (_masks.counts[place] + 1 == _masks.most) _masks.counts[place] = _masks.most;
    return;
  }
  if (!Passes(place, z, slopes, pushed)) return;
  if (_keepsLayers) return KeepFragment(place, z, color);
  if (_writeDepth) _depths[place] = z, _slopes[place] = slopes;
  _colors[place] = blend ? ::Mix(_colors[place], color) : color | _leastAlpha;
}

bool SoftRaster::IsHidden(const Rectangle& area, float z, float farthest, float reach) const {
  const int left = std::max(area.left, _clip.left), right = std::min(area.right, _clip.right);
  const int top = std::max(area.top, _clip.top), bottom = std::min(area.bottom, _clip.bottom);
  if (left >= right || top >= bottom) return true;
  constexpr int LargestArea = 64 * 64;  // beyond that, looking costs more than it saves
  if (_test != DepthTest::Nearer || _drawsMask || (right - left) * (bottom - top) > LargestArea) return false;
  const int last = left + (right - left - 1) / Lanes * Lanes;
  const Ints isInArea = Lane + last < right;
  // As far as lines may lie behind round surfaces.
  const float most = reach == 0 ? 0 : 2 * reach + 1 + FlatTolerance;
  const auto isBefore = [&](size_t place) {
    const Floats depths = Load<Floats>(&_depths[place]);
    if (most == 0) return z <= depths;
    const Slopes<Floats, Ints> surface(Load<Ints>(&_slopes[place]));
    return z - static_cast<float>(LeastPush) / 4 <= depths + most * (surface.sizeX + surface.sizeY);
  };
  bool isFirstSeen = true;
  for (int y = top; y < bottom; ++y) {
    const size_t row = static_cast<size_t>(y) * _width;
    Ints isSeen = isInArea & isBefore(row + last);
    for (int x = left; x < last; x += Lanes) isSeen |= isBefore(row + x);
    if (!IsAny(isSeen)) continue;
    if (!_cutter) return false;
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
  uint32_t slopes = 0;
  const float there = TestsDepth() ? Meet(z, 0.f, 0.f, _depths[place], _slopes[place], slopes) : z;
  if (!_keepsMixed || _drawsMask || there >= _depths[place])
    return WriteWithState(place, there, color, slopes, there - z, true);
  if (Passes(place, there, slopes, there - z)) KeepFragment(place, there, color);
}

void SoftRaster::FillRun(int x, int y, int count, float z, uint32_t color) {
  if (y < _clip.top || y >= _clip.bottom) return;
  const int end = std::min(x + count, _clip.right);
  for (x = std::max(x, _clip.left); x < end; ++x) Write(static_cast<size_t>(y) * _width + x, z, color);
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
  // Seen edge-on it has a slope without limit. It counts up to the depth that lies between the corners of one
  // that is a quarter of a pixel high, or would if a triangle of this slant were a few pixels long.
  constexpr double FewPixels = 4;
  const double farthest = std::max({zB, zC, 0.0}), range = farthest - std::min({zB, zC, 0.0}),
               slope = std::max(std::fabs(zX), std::fabs(zY)), square = s.GetSquareLength();
  double step = slope;
  if (step > range) step = std::min(step, range * FewPixels / std::min(std::sqrt(square), 1.0));
  const double part = step < slope ? step / slope : 1;
  // Of a sliver the rounded corners hardly tell how it slants, and round surfaces turn away beside narrow
  // triangles.
  constexpr double Sliver = 1.0 / 16, Narrow = 2;
  const double height = paint.isRound ? Narrow : Sliver, area = height * Subpixels * Subpixels;
  const bool isUneven = static_cast<double>(s.area) * static_cast<double>(s.area) < area * area * square;
  s.slopes = ToSlopes(zX * part, zY * part, isUneven);
  const double pushed = (faceOffset - paint.nearer) * (step + LeastPush);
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
      return s.z - std::max(s.pushed, 0.f) + s.zY * static_cast<float>(y - s.top) + s.zX * fromX;
    };
    if (s.isTiny && !MayShow(s, findDepths)) return;
    return Fill(s, paint.painter);
  }
  if (!paint.shades) {
    const FlatShade shade{GetFlatColor(paint.color)};
    s.isSmall ? FillSmall(s, shade) : Fill(s, shade);
    return;
  }
  const auto [lightX, lightY] =
      getSlopes(static_cast<double>(b.light) - a.light, static_cast<double>(c.light) - a.light);
  s.light = static_cast<float>(a.light + lightX * fromX + lightY * fromY);
  s.lightX = static_cast<float>(lightX);
  s.lightY = static_cast<float>(lightY);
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
        _slopes(raster._slopes.get()),
        _numbers(raster._numbers.empty() ? nullptr : raster._numbers.data()),
        _cutter(raster._cutter),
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
    const Floats z = _z + _zY * fromY + _zX * fromX, depths = Load<Floats>(_depths + place);
    Ints passes = covered & (z <= depths);
    if (!IsAny(passes)) return;
    if (_cutter) [[unlikely]]
      passes = Keeps(*_cutter, x, y, passes, z, _pushed, Ints{} + static_cast<int32_t>(_ownSlopes));
    if (_numbers) {
      const Ints numbers = Load<Ints>(_numbers + place);
      passes &= (z < depths) | (numbers <= _number);
      Store(_numbers + place, passes ? Ints{} + _number : numbers);
    }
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
  const int _width, _left, _top;
  const int32_t _number;
  const uint32_t _ownSlopes;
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
  run.slopes = ToSlopes(paint.plane->zX, paint.plane->zY);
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
    int count = 0;
    while (count < Painter::MostPixels && x + count < right && passes(x + count, count)) ++count;
    if (count != 0) painter->GetColors(x, y, count, colors);
    for (int i = 0; i < count; ++i) {
      if (colors[i] & Opaque) Write(row + x + i, depths[i], colors[i], s.slopes, s.pushed);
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
  run.slopes = ToSlopes(plane.zX, plane.zY);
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
  const float pull = GetPull(a, b, style);
  const uint32_t own = steps.count > 2 ? ToSlopes(isSteep ? 0 : depthStep, isSteep ? depthStep : 0) : 0;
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
  const bool skipsHidden = _test == DepthTest::Nearer && !_drawsMask;
  const float least = static_cast<float>(-offset), most = static_cast<float>(length - offset);
  int64_t across = firstAcross + acrossStep * (from - start);
  ptrdiff_t main = (ptrdiff_t{first} + from) * mainStride;
  for (int i = from; i < to; ++i, across += acrossStep, main += mainStride) {
    const int dashed = phase + (steps.isReversed ? steps.count - 1 - i : i);
    if (!isSolid && !(style.pattern >> (dashed / ratio & 15) & 1)) continue;
    // The centres of the first and the last pixel may lie beyond the ends.
    const float on = static_cast<float>(i - start), toMain = std::clamp(on, least, most) - on,
                z = depth + depthStep * (on + toMain) - pull;
    const int low = static_cast<int>(across >> 32);
    for (int j = std::max(low, sideLow); j < std::min(low + width, sideHigh); ++j) {
      const ptrdiff_t place = main + j * sideStride;
      const float toSide =
          static_cast<float>(static_cast<double>(across) / One + width * 0.5 - 1 - j + slope * toMain);
      uint32_t slopes = own;
      const float there = Meet(z, isSteep ? toSide : toMain, isSteep ? toMain : toSide, _depths[place],
                               _slopes[place], slopes);
      if (skipsHidden && there > _depths[place]) continue;
      Write(place, there, color, slopes, there - z - pull);
    }
  }
}

bool SoftRaster::ShowsLine(const Vertex& a, const Vertex& b, const LineStyle& style, double part) {
  const double atX = std::lerp<double>(a.x, b.x, part) / Subpixels - 0.5,
               atY = std::lerp<double>(a.y, b.y, part) / Subpixels - 0.5;
  const int x = static_cast<int>(std::lround(atX)), y = static_cast<int>(std::lround(atY));
  if (x < _clip.left || x >= _clip.right || y < _clip.top || y >= _clip.bottom) return false;
  const float pull = GetPull(a, b, style), z = std::lerp(a.z, b.z, static_cast<float>(part)) - pull;
  const size_t place = static_cast<size_t>(y) * _width + x;
  uint32_t slopes = 0;
  const float there = Meet(z, static_cast<float>(atX - x), static_cast<float>(atY - y), _depths[place],
                           _slopes[place], slopes);
  return Passes(place, there, slopes, there - z - pull);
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

// The covered ones of four pixels, from this one on.
void SoftRaster::PutAround(const Middle& middle, int x, int y, Ints covered, uint32_t color) {
  const float toY = static_cast<float>(y - middle.y);
  const Floats toX = __builtin_convertvector(Lane, Floats) + static_cast<float>(x - middle.x),
               along = toX * middle.alongX + toY * middle.alongY, own = middle.z + middle.slope * along;
  const size_t place = static_cast<size_t>(y) * _width + x;
  const Floats depths = Load<Floats>(&_depths[place]);
  const Ints there = Load<Ints>(&_slopes[place]);
  Ints slopes =
      Ints{} + static_cast<int32_t>(ToSlopes(middle.slope * middle.alongX, middle.slope * middle.alongY));
  const Floats z = Meet(own, along * middle.alongX - toX, along * middle.alongY - toY, depths, there, slopes);
  if (!_isPlain) {
    for (int i = 0; i < Lanes; ++i)
      if (covered[i]) Write(place + i, z[i], color, slopes[i], z[i] - own[i] - middle.pull);
    return;
  }
  Ints passes = covered & (z <= depths);
  if (!IsAny(passes)) return;
  if (_cutter) [[unlikely]]
    passes = Keeps(*_cutter, x, y, passes, own, -middle.pull, slopes);
  Store(&_depths[place], passes ? z : depths);
  Store(&_slopes[place], passes ? slopes : there);
  Store(&_colors[place], passes ? Ints{} + static_cast<int32_t>(color) : Load<Ints>(&_colors[place]));
}

void SoftRaster::RunAround(const Middle& middle, int y, int left, int right, uint32_t color) {
  const int lastBlock = std::max(_width - Lanes, 0);
  for (int from = left; from < right; from += Lanes) {
    const int x = std::min(from, lastBlock);
    PutAround(middle, x, y, (Lane + x < right) & (Lane + x >= from), color);
  }
}

void SoftRaster::RunAround(const Vertex& place, int x, int y, int count, uint32_t color, Rows rows) {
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
  const Middle middle(a, b, GetPull(a, b, style));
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
      s.ForEachRow(from, [&](int x, int y, Ints covered) { PutAround(middle, x, y, covered, color); });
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
  if (style.plane) {
    run.pushed = GetPush(*style.plane, -style.nearer);
    run.slopes = ToSlopes(style.plane->zX, style.plane->zY);
  }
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
