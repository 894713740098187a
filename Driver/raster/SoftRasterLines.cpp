// Lines, and symbols that mark places.
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "SoftCoverage.h"
#include "SoftCutter.h"
#include "SoftLineCoverage.h"
#include "SoftRaster.h"
#include "SoftSlope.h"

using namespace SoftLanes;

namespace {

double GetLength(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b) {
  const double x = static_cast<double>(b.x) - a.x, y = static_cast<double>(b.y) - a.y;
  return std::sqrt(x * x + y * y) / SoftRaster::Subpixels;
}

// The ways in which hidden lines may run. Marks have their own.
constexpr int Ways = 124, Marks = 128;

// Whether the line that has passed somewhere, if any, runs in about this way. Of one place, or of many.
template <class Number>
auto IsAlong(Number there, Number way) {
  constexpr int Near = Ways / 8;
  const Number turn = there < way ? way - there : there - way;
  return (there != 0) & ((there ^ way) < Marks) & ((turn <= Near) | (turn >= Ways - Near));
}

// From the centre of a pixel, the way to the first one beyond a place.
Ints GetStepBeyond(Floats to) {
  const Ints whole = __builtin_convertvector(to, Ints);
  const Floats rest = to - __builtin_convertvector(whole, Floats);
  return whole + (rest < 0) - (rest > 0);
}

}  // namespace

void SoftRaster::LineStyle::Follow(const Vertex& a, const Vertex& b) {
  if (IsSolid() || (a.x == b.x && a.y == b.y && a.z == b.z)) return;
  const double length = GetLength(a, b);
  phase = static_cast<float>(std::fmod(phase + length, 16 * GetPartLength()));
  if (!IsWide() || length == 0) return;
  beforeX = static_cast<float>((static_cast<double>(b.x) - a.x) / length);
  beforeY = static_cast<float>((static_cast<double>(b.y) - a.y) / length);
}

// How a line is drawn.
struct SoftRaster::Pen {
  uint32_t color = 0;
  float pull = 0;
  bool skipsHidden = false, isOutline = false, isWide = false;
  int way = 0;  // of a hidden line with dashes
};

// Of four steps of a line, the pixels in one row or column.
struct SoftRaster::Abreast {
  Ints covered, side;
  ptrdiff_t places[Lanes];
  Floats z, toMain, toSide;  // of the line, and the ways to it from the centres
  Floats depths;             // of what is there
  Ints slopes;
  Floats there;  // the depth of the line at the centres, which is hidden by less
  Ints ownSlopes;
};

// Those of the hidden ones that are seen all the same, as the pixel beyond the line tells: there an outline
// has left the side that it ends, and other lines may lie on a surface that bends away. It is a part of
// PutSteps, and that one of Line, whose numbers they keep in registers.
[[gnu::always_inline]] inline Ints SoftRaster::LookBeyond(const SoftLineCoverage& line, const Abreast& at,
                                                          Ints hidden, bool isOutline) const {
  // A pixel with its centre on an outline shows what begins there, to the right or below.
  const Ints step = isOutline ? (at.toSide > 0) * -2 - 1 : GetStepBeyond(at.toSide), next = at.side + step;
  const auto [low, high] =
      line.isSteep ? std::pair(_clip.left, _clip.right) : std::pair(_clip.top, _clip.bottom);
  hidden &= (next >= low) & (next < high);
  Floats depths{};
  Ints slopes{};
  for (int lane = 0; lane < Lanes; ++lane) {
    if (!hidden[lane]) continue;
    if (line.isSteep || IsInOneBand(at.side[lane], next[lane])) {
      const ptrdiff_t place = at.places[lane] + step[lane] * line.sideStride;
      depths[lane] = _depths[place], slopes[lane] = static_cast<int32_t>(_slopes[place]);
    } else if (isOutline) {
      const size_t place = GetBorderPlace(next[lane]) + at.places[lane] % _width;
      depths[lane] = _borderDepths[place], slopes[lane] = static_cast<int32_t>(_borderSlopes[place]);
    } else {
      hidden[lane] = 0;
    }
  }
  const Floats towards = __builtin_convertvector(step, Floats), none{};
  return hidden & SoftSlope::LiesBeyondBend(at.z, line.GetX(at.toMain, at.toSide),
                                            line.GetY(at.toMain, at.toSide), at.depths, at.slopes,
                                            line.GetX(none, towards), line.GetY(none, towards), depths,
                                            slopes, _horizon, isOutline);
}

// How the pixels that lie so far beside the first ones of the steps meet the line.
[[gnu::always_inline]] inline SoftRaster::Abreast SoftRaster::Meet(const SoftLineCoverage& line,
                                                                   const SoftLineSteps& steps, int beside,
                                                                   const Pen& pen) const {
  Abreast at;
  at.side = steps.sides + beside;
  at.covered = steps.isOn & line.IsInside(at.side);
  if (!IsAny(at.covered)) return at;
  for (int lane = 0; lane < Lanes; ++lane)
    at.places[lane] = line.GetPlace(steps, lane, at.side[lane], at.covered[lane]);
  at.z = steps.z - pen.pull, at.toMain = steps.toMain, at.toSide = steps.toSide - static_cast<float>(beside);
  at.depths = ForEachLane<Floats>([&](int lane) { return _depths[at.places[lane]]; });
  at.slopes = ForEachLane<Ints>([&](int lane) { return static_cast<int32_t>(_slopes[at.places[lane]]); });

  at.ownSlopes = Ints{} + static_cast<int32_t>(line.slopes);
  at.there = SoftSlope::Meet(at.z, line.GetX(at.toMain, at.toSide), line.GetY(at.toMain, at.toSide),
                             at.depths, at.slopes, _horizon, at.ownSlopes);
  if (Ints hidden = at.covered & (at.there > at.depths); TestsDepth() && IsAny(hidden)) {
    // Of two thin outlines the nearer one shows. A wide one covers the middle of the next segment, too.
    if (pen.isOutline && !pen.isWide) hidden &= (at.slopes & SoftSlope::OfLine) == 0;
    const Ints isSeen = LookBeyond(line, at, hidden, pen.isOutline);
    at.there = isSeen ? at.depths : at.there;
    at.ownSlopes = isSeen ? at.slopes : at.ownSlopes;
    // The side recedes as far as to its end, so that what repeats the outline shows there as well.
    for (int lane = 0; pen.isOutline && lane < Lanes; ++lane) {
      if (!isSeen[lane]) continue;
      const float way = std::copysign(std::max(std::abs(at.toSide[lane]), SoftSlope::Tolerance),
                                      at.toSide[lane]),
                  slope = (at.z[lane] - at.depths[lane]) / way;
      at.ownSlopes[lane] =
          static_cast<int32_t>(SoftSlope::Pack(line.isSteep ? slope : 0, line.isSteep ? 0 : slope));
    }
  }
  at.ownSlopes |= SoftSlope::OfLine;
  return at;
}

[[gnu::always_inline]] inline void SoftRaster::PutSteps(const SoftLineCoverage& line,
                                                        const SoftLineSteps& steps, const Pen& pen) {
  Ints seen{}, turning{};
  ptrdiff_t turningPlaces[Lanes];
  for (int i = 0; i < line.width; ++i) {
    const Abreast at = Meet(line, steps, i, pen);
    if (!IsAny(at.covered)) continue;
    const Ints passes = pen.skipsHidden ? at.covered & (at.there <= at.depths) : at.covered;
    if (const Ints hidden = at.covered & ~passes; line.width > 1 && IsAny(hidden)) {
      const Ints mayTurn = hidden & SoftSlope::MayTurnAway(at.there, at.depths, at.slopes, pen.pull > 0);
      for (int lane = 0; lane < Lanes; ++lane)
        if (mayTurn[lane]) turningPlaces[lane] = at.places[lane];
      turning |= mayTurn;
    }
    if (!IsAny(passes)) continue;
    seen |= passes;
    for (int lane = 0; lane < Lanes; ++lane)
      if (passes[lane])
        Write(at.places[lane], at.there[lane], pen.color, at.ownSlopes[lane], at.there[lane] - steps.z[lane]);
  }
  const Ints turns = seen & turning;
  if (!IsAny(turns)) return;
  for (int lane = 0; lane < Lanes; ++lane) {
    if (!turns[lane] || !(line.isSteep || IsInOneBand(steps.sides[lane], steps.sides[lane] + 1))) continue;
    const ptrdiff_t place = turningPlaces[lane];
    Write(place, _depths[place], pen.color, _slopes[place], _depths[place] - steps.z[lane]);
  }
}

// Most lines of a large model are short, and hidden by others.
bool SoftRaster::IsHidden(const Vertex& a, const Vertex& b, const LineStyle& style) const {
  constexpr int ShortLength = 16;
  constexpr float Rounding = 1e-6f;
  const auto [left, right] = std::minmax({a.GetColumn(), b.GetColumn()});
  const auto [top, bottom] = std::minmax({a.GetRow(), b.GetRow()});
  if (std::max(right - left, bottom - top) >= ShortLength || _test != DepthTest::Nearer || _drawsMask ||
      style.isSeen || style.plane)
    return false;
  const int reach = style.width / 2 + 1, lastBlock = std::max(_width - Lanes, 0);
  const Rectangle area =
      Rectangle{left - reach, top - reach, right + reach + 1, bottom + reach + 1}.Intersect(_clip);
  const float z = std::min(a.z, b.z) - GetPull(a, b, style) - Rounding;
  Floats farthest = Floats{} - Nowhere, steepest{};
  for (int y = area.top; y < area.bottom; ++y)
    for (int from = area.left; from < area.right; from += Lanes) {
      const int x = std::min(from, lastBlock);
      const Ints isAsked = (Lane + x < area.right) & (Lane + x >= from);
      const size_t place = static_cast<size_t>(y) * _width + x;
      const Floats there = Load<Floats>(&_depths[place]);
      if (IsAny(isAsked & (z <= there))) return false;
      farthest = isAsked ? SoftSlope::Max(farthest, there) : farthest;
      steepest = SoftSlope::Max(
          steepest, SoftSlope::Slopes<Floats, Ints>(isAsked & Load<Ints>(&_slopes[place])).GetStep());
    }
  const auto getMost = [](Floats values) { return std::max({values[0], values[1], values[2], values[3]}); };
  // Where it lies beside the centres of pixels, Meet and LiesBeyondBend let it be so many steps behind them.
  const float steps = static_cast<float>(4 * reach + 1) + SoftSlope::Tolerance;
  return z > getMost(farthest) + steps * getMost(steepest);
}

// The number of the way in which a hidden line with dashes runs, whichever end comes first; 0 for others.
int SoftRaster::FindWay(const Vertex& a, const Vertex& b, const LineStyle& style) const {
  if (_ways.empty() || _test != DepthTest::Farther || style.IsSolid()) return 0;
  const double x = static_cast<double>(b.x) - a.x, y = static_cast<double>(b.y) - a.y;
  const double turn = std::abs(y) > std::abs(x) ? 3 - x / y : x != 0 ? 1 + y / x : 1;
  return static_cast<int>(turn * Ways / 4) % Ways + 1 + (style.nearer != 0 ? Marks : 0);
}

// Whether no other one has passed there in about this way.
bool SoftRaster::IsFree(size_t place, int way) const {
  return !IsAlong<int>(_ways[place], way);
}

void SoftRaster::WriteHidden(size_t place, float z, uint32_t color, uint32_t slopes, float pushed, int way,
                             bool isGap) {
  if (!Passes(place, z, slopes, pushed)) return;
  _ways[place] = static_cast<uint8_t>(way);
  if (!isGap) Write(place, z, color, slopes, pushed);
}

[[gnu::always_inline]] inline void SoftRaster::PutHiddenSteps(const SoftLineCoverage& line,
                                                              SoftLineSteps steps, const Pen& pen,
                                                              auto&& isGap) {
  using Bytes = uint8_t __attribute__((vector_size(4 * Lanes)));
  steps.isOn &= line.IsInside(steps.sides);
  // Those beside it count, too: lines that lie less than a pixel apart share some of their pixels, not all.
  const Ints hasLower = steps.isOn & (steps.sides > line.sideLow),
             hasUpper = steps.isOn & (steps.sides < line.sideHigh - 1);
  const Ints ways = ForEachLane<Ints>([&](int lane) {
    const uint8_t* const at = &_ways[line.GetPlace(steps, lane, steps.sides[lane], steps.isOn[lane])];
    return at[0] | at[-(hasLower[lane] & line.sideStride)] << 8 | at[hasUpper[lane] & line.sideStride] << 16;
  });
  steps.isOn &=
      std::bit_cast<Ints>(IsAlong(std::bit_cast<Bytes>(ways), Bytes{} + static_cast<uint8_t>(pen.way))) == 0;
  const Abreast at = Meet(line, steps, 0, pen);
  if (!IsAny(at.covered)) return;
  const Ints isHidden = at.covered & (at.there > at.depths);
  for (int lane = 0; lane < Lanes; ++lane)
    if (isHidden[lane])
      WriteHidden(at.places[lane], at.there[lane], pen.color, at.ownSlopes[lane],
                  at.there[lane] - steps.z[lane], pen.way, isGap(steps.first + lane));
}

// It looks at the lines before it, and so at a band of the picture at a time, as when several threads draw.
void SoftRaster::HiddenLine(const Vertex& a, const Vertex& b, uint32_t color, const LineStyle& style,
                            Rows rows) {
  const int reach = style.width / 2 + 1;
  const auto [top, bottom] = std::minmax({a.GetRow(), b.GetRow()});
  const int first = std::max(rows.top, top - reach) / _bandHeight,
            last = std::min(rows.bottom - 1, bottom + reach) / _bandHeight;
  for (int band = first; band <= last; ++band)
    Line(a, b, color, style, {band * _bandHeight, (band + 1) * _bandHeight});
}

void SoftRaster::Line(const Vertex& a, const Vertex& b, uint32_t color, const LineStyle& style, Rows rows) {
  if (a.x == b.x && a.y == b.y && a.z == b.z) return;
  SoftLineCoverage line(a, b);
  const bool isSolid = style.IsSolid();
  const int way = FindWay(a, b, style);
  if (way != 0 && rows.bottom - rows.top > _bandHeight && (style.width > 1 || !line.isSteep))
    return HiddenLine(a, b, color, style, rows);
  if (style.IsWide() || (way != 0 && style.width > 1))
    return WideLine(isSolid ? line.tail : a, isSolid ? line.head : b, color, style, rows);
  if (!line.Find(style, _clip, rows, _width)) return;
  const Pen pen{.color = color,
                .pull = GetPull(a, b, style),
                .skipsHidden = _test == DepthTest::Nearer && !_drawsMask,
                .isOutline = style.isOutline,
                .way = way};
  if (way == 0)
    return line.ForEachSteps(style, [&](const SoftLineSteps& steps) { PutSteps(line, steps, pen); });
  const double stepLength = line.GetStepLength();
  const auto isGap = [&](int pixel) { return !line.IsOnDash(style, pixel, stepLength); };
  line.ForEachSteps({}, [&](const SoftLineSteps& steps) { PutHiddenSteps(line, steps, pen, isGap); });
}

void SoftRaster::FindPieces(const Vertex& a, const Vertex& b, const LineStyle& style,
                            std::vector<Vertex>& ends) const {
  const LineStyle thin;
  SoftLineCoverage line(a, b);
  if (!line.Find(thin, _clip, {0, _height}, _width)) return ends.assign({a, b});
  const Pen pen{.pull = GetPull(a, b, style), .isOutline = style.isOutline, .isWide = true};
  const Pen asOutline{.pull = pen.pull, .isOutline = true, .isWide = true};
  const double from = line.isSteep ? line.tail.y : line.tail.x,
               length = (line.isSteep ? line.head.y : line.head.x) - from;
  ends.assign({line.tail});
  bool wasSeen = false;
  line.ForEachSteps(thin, [&](const SoftLineSteps& steps) {
    const Abreast at = Meet(line, steps, 0, pen);
    Ints isSeen = at.covered & (at.there <= at.depths);
    // A mark may repeat an outline, which the side that it ends doesn't hide either.
    if (pen.pull > 0 && IsAny(at.covered & ~isSeen))
      isSeen |= at.covered & (Meet(line, steps, 0, asOutline).there <= at.depths);
    for (int lane = 0; lane < Lanes; ++lane) {
      if (!steps.isOn[lane] || (isSeen[lane] != 0) == wasSeen) continue;
      // Other lines, which are wide as well, may cover a pixel beyond it where they meet.
      const double way = (steps.first + lane + (wasSeen ? 1.0 : -1.0)) * Subpixels - from,
                   part = way > 0 ? std::min(way / length, 1.0) : 0;
      const auto lerp = [part](double tail, double head) { return std::lerp(tail, head, part); };
      ends.push_back({static_cast<int32_t>(std::lround(lerp(line.tail.x, line.head.x))),
                      static_cast<int32_t>(std::lround(lerp(line.tail.y, line.head.y))),
                      static_cast<float>(lerp(line.tail.z, line.head.z)), 1});
      wasSeen = !wasSeen;
    }
  });
  ends.push_back(line.head);
}

void SoftRaster::BeginOutlines() {
  FinishWaiting();
  for (int row = _bandHeight; row < _height; row += _bandHeight) {
    const size_t from = static_cast<size_t>(row - 1) * _width, to = GetBorderPlace(row - 1);
    std::copy_n(&_depths[from], 2 * _width, &_borderDepths[to]);
    std::copy_n(&_slopes[from], 2 * _width, &_borderSlopes[to]);
  }
}

void SoftRaster::BeginHiddenLines() {
  FinishWaiting();
  _ways.assign(_depths.size(), 0);
}

Ints SoftRaster::FindBeyondBend(int x, int y, Ints hidden, Floats toX, Floats toY, Floats z) const {
  const auto clamp = [](Ints value, int low, int high) {
    return SoftSlope::Min(SoftSlope::Max(value, Ints{} + low), Ints{} + high);
  };
  const int band = y / _bandHeight * _bandHeight;  // other threads draw in others
  const Ints here = Lane + x, stepX = clamp(here + GetStepBeyond(toX), _clip.left, _clip.right - 1) - here,
             stepY = clamp(GetStepBeyond(toY), std::max(band, _clip.top) - y,
                           std::min(band + _bandHeight, _clip.bottom) - 1 - y);
  const size_t place = static_cast<size_t>(y) * _width + x;
  const auto there = [&](int lane) { return place + lane + stepX[lane] + ptrdiff_t{stepY[lane]} * _width; };
  const auto depths = ForEachLane<Floats>([&](int lane) { return _depths[there(lane)]; });
  const auto slopes = ForEachLane<Ints>([&](int lane) { return static_cast<int32_t>(_slopes[there(lane)]); });
  return hidden & ((stepX | stepY) != 0) &
         SoftSlope::LiesBeyondBend(z, toX, toY, Load<Floats>(&_depths[place]), Load<Ints>(&_slopes[place]),
                                   __builtin_convertvector(stepX, Floats),
                                   __builtin_convertvector(stepY, Floats), depths, slopes, _horizon);
}

bool SoftRaster::ShowsLine(const Vertex& a, const Vertex& b, const LineStyle& style, double part) const {
  const double atX = std::lerp<double>(a.x, b.x, part) / Subpixels - 0.5,
               atY = std::lerp<double>(a.y, b.y, part) / Subpixels - 0.5;
  const int x = static_cast<int>(std::lround(atX)), y = static_cast<int>(std::lround(atY));
  if (x < _clip.left || x >= _clip.right || y < _clip.top || y >= _clip.bottom) return false;
  const float pull = GetPull(a, b, style), z = std::lerp(a.z, b.z, static_cast<float>(part)) - pull;
  const size_t place = static_cast<size_t>(y) * _width + x;
  uint32_t slopes = 0;
  const float toX = static_cast<float>(atX - x), toY = static_cast<float>(atY - y);
  float there = SoftSlope::Meet(z, toX, toY, _depths[place], _slopes[place], _horizon, slopes);
  if (there > _depths[place] && FindBeyondBend(x, y, Ints{-1}, Floats{toX}, Floats{toY}, Floats{z})[0])
    there = _depths[place];
  return Passes(place, there, slopes, there - z - pull);
}

float SoftRaster::GetPull(const Vertex& a, const Vertex& b, const LineStyle& style) const {
  // Behind faces a mark covers the same pixels as the line that it repeats.
  if (style.nearer == 0 || _test == DepthTest::Farther) return 0;
  // Seen face-on it has no slope: a quarter of the least step tells what lies on it, as the tolerance does
  // elsewhere.
  constexpr double FaceOn = 1 / (4 * SoftSlope::Tolerance);
  const double slope = std::fabs(static_cast<double>(b.z) - a.z) / std::max(GetLength(a, b), 1.0),
               least = SoftSlope::GetLeastStep(std::min(a.z, b.z), _horizon);
  return static_cast<float>(style.nearer * (slope + FaceOn * least));
}

SoftRaster::Middle::Middle(const Vertex& at, float pull, bool isSeen)
    : x(static_cast<double>(at.x) / Subpixels - 0.5),
      y(static_cast<double>(at.y) / Subpixels - 0.5),
      z(at.z - pull),
      pull(pull),
      isSeen(isSeen) {}

SoftRaster::Middle::Middle(const Vertex& a, const Vertex& b, float pull, bool isSeen)
    : Middle(a, pull, isSeen) {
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
      Ints{} + static_cast<int32_t>(SoftSlope::OfLine | SoftSlope::Pack(middle.slope * middle.alongX,
                                                                        middle.slope * middle.alongY));
  const Floats placeX = along * middle.alongX - toX, placeY = along * middle.alongY - toY;
  Floats z = SoftSlope::Meet(own, placeX, placeY, depths, there, _horizon, slopes);
  Ints passes = covered & (z <= depths);
  if (const Ints hidden = covered & ~passes; TestsDepth() && IsAny(hidden)) {
    // A line that is seen in its middle covers the surface beside it, and a mark also the lines there. Both
    // leave its depth, or what comes later would show before what hides it.
    Ints isSeen{};
    if (middle.isSeen) isSeen = middle.pull > 0 ? hidden : hidden & ((there & SoftSlope::OfLine) == 0);
    if (const Ints others = hidden & ~isSeen; IsAny(others))
      isSeen |= FindBeyondBend(x, y, others, placeX, placeY, own);
    z = isSeen ? depths : z, slopes = isSeen ? there : slopes;
    passes |= isSeen;
  }
  slopes |= SoftSlope::OfLine;
  if (!_isPlain) {
    for (int i = 0; i < Lanes; ++i)
      if (const float pushed = z[i] - own[i] - middle.pull; covered[i] && middle.way == 0)
        Write(place + i, z[i], color, slopes[i], pushed);
      else if (covered[i] && (!middle.asksPixels || IsFree(place + i, middle.way)))
        WriteHidden(place + i, z[i], color, slopes[i], pushed, middle.way, middle.isGap);
    return;
  }
  if (!IsAny(passes)) return;
  if (_cutter) [[unlikely]]
    passes = _cutter->KeepsSurface(x, y, passes, own, -middle.pull, slopes, _horizon);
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
  Middle middle(a, b, GetPull(a, b, style), style.isSeen);
  const auto fill = [&](const Vertex& first, const Vertex& second, const Vertex& third) {
    if (style.plane) {
      const Paint paint{.color = color, .nearer = style.nearer, .plane = style.plane};
      return Triangle(first, second, third, paint, rows, 0);
    }
    SoftCoverage s;
    if (!s.Find(first, second, third, _clip, rows, _width, _isPlain)) return;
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
    // Where a part in front hides the rest, they must not reach over that.
    for (const Vertex& end : {a, b}) Disc(Middle(end, GetPull(a, b, style)), radius, color, style, rows);
  } else if (length > 0) {
    middle.way = FindWay(a, b, style);
    // Only the dashes that can be seen.
    double first = 0, last = length;
    const auto limit = [](double& first, double& last, double start, double step, double low, double high) {
      if (step == 0) return;
      const double enter = (low * Subpixels - start) / step, leave = (high * Subpixels - start) / step;
      first = std::max(first, std::min(enter, leave));
      last = std::min(last, std::max(enter, leave));
    };
    limit(first, last, a.x, alongX, _clip.left - radius, _clip.right + radius);
    limit(first, last, a.y, alongY, _clip.top - radius, _clip.bottom + radius);
    const Rows shown{std::max(rows.top, _clip.top), std::min(rows.bottom, _clip.bottom)};
    const auto getEnd = [&](int part) { return (part + 1.0) * style.GetPartLength() - style.phase; };
    // The middle of a hidden bar tells whether it lies on another line, a pixel or more from the bar before.
    // If each pixel did, slivers of it would show in the gaps: that is left to bars whose middle lies beside
    // these rows, which others may draw.
    const auto beginBar = [&](int part) {
      middle.isGap = !style.IsOn(part);
      if (middle.way == 0) return !middle.isGap;
      double from = std::max(getEnd(part - 1), 0.0) + 1, to = std::max(std::min(getEnd(part), length), from);
      limit(from, to, a.x, alongX, _clip.left, _clip.right);
      limit(from, to, a.y, alongY, shown.top, shown.bottom);
      const double at = (from + to) / 2;
      const int x = static_cast<int>(std::floor((a.x + alongX * at) / Subpixels)),
                y = static_cast<int>(std::floor((a.y + alongY * at) / Subpixels));
      middle.asksPixels = x < _clip.left || x >= _clip.right || y < shown.top || y >= shown.bottom;
      return middle.asksPixels || IsFree(static_cast<size_t>(y) * _width + x, middle.way);
    };
    int part = style.GetPart(first);
    // Between the bars of a dash that goes round a corner, on its outer side.
    if (style.phase > 0 && style.IsOn(style.GetPart(0)) && style.IsOn(style.GetPart(-0.01)) &&
        beginBar(part)) {
      const double side = style.beforeX * alongY > style.beforeY * alongX ? -radius : radius;
      fill(a,
           Vertex{static_cast<int32_t>(std::lround(a.x - style.beforeY * side)),
                  static_cast<int32_t>(std::lround(a.y + style.beforeX * side)), a.z, 1},
           corner(0, side));
    }
    for (double at = first; at < last; ++part) {
      const double next = std::min(getEnd(part), last);
      if (beginBar(part)) drawBar(at, next);
      at = next;
    }
  }
}

void SoftRaster::Disc(const Middle& middle, double radius, uint32_t color, const LineStyle& style,
                      Rows rows) {
  rows = {std::max(rows.top, _clip.top), std::min(rows.bottom, _clip.bottom)};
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
      PlaneRun(row, left, right, *style.plane, -style.nearer, color, nullptr, 0);
    else
      RunAround(middle, row, left, right, color);
  }
}
