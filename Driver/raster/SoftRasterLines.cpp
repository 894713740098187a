// Lines, and symbols that mark places.
#include <algorithm>
#include <cmath>
#include <utility>

#include "SoftCoverage.h"
#include "SoftCutter.h"
#include "SoftLineCoverage.h"
#include "SoftRaster.h"
#include "SoftSlope.h"

using namespace SoftLanes;

namespace {

double GetLength(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b) {
  return std::hypot(static_cast<double>(b.x) - a.x, static_cast<double>(b.y) - a.y) / SoftRaster::Subpixels;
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
  const SoftLineCoverage line(a, b);
  const double length = IsWide() ? GetLength(a, b) : (line.count - 1) * line.GetStepLength();
  phase = static_cast<float>(std::fmod(phase + length, 16 * std::max<int>(ratio, 1)));
  if (!IsWide() || length == 0) return;
  beforeX = static_cast<float>((static_cast<double>(b.x) - a.x) / length);
  beforeY = static_cast<float>((static_cast<double>(b.y) - a.y) / length);
}

// How a line is drawn.
struct SoftRaster::Pen {
  uint32_t color;
  float pull;
  bool skipsHidden;
};

// Of four steps of a line, the pixels in one row or column.
struct SoftRaster::Abreast {
  Ints side;
  ptrdiff_t places[Lanes];
  Floats z, toMain, toSide;  // of the line, and the ways to it from the centres
  Floats depths;             // of what is there
  Ints slopes;
};

// As IsBeyondBend, for the hidden ones: those that are seen all the same take the depth that is there. It is
// a part of PutSteps, and that one of Line, whose numbers they keep in registers.
[[gnu::always_inline]] inline void SoftRaster::LookBeyondBend(const SoftLineCoverage& line, const Abreast& at,
                                                              Ints hidden, Floats& there,
                                                              Ints& slopes) const {
  const Ints step = GetStepBeyond(at.toSide), next = at.side + step, isInReach = hidden & line.IsInside(next);
  ptrdiff_t places[Lanes];
  for (int lane = 0; lane < Lanes; ++lane)
    places[lane] = at.places[lane] + (isInReach[lane] ? step[lane] * line.sideStride : 0);
  const Floats towards = __builtin_convertvector(step, Floats), none{};
  const Ints beyond =
      isInReach &
      SoftSlope::LiesBeyondBend(
          at.z, line.GetX(at.toMain, at.toSide), line.GetY(at.toMain, at.toSide), at.depths, at.slopes,
          line.GetX(none, towards), line.GetY(none, towards),
          ForEachLane<Floats>([&](int lane) { return _depths[places[lane]]; }),
          ForEachLane<Ints>([&](int lane) { return static_cast<int32_t>(_slopes[places[lane]]); }), _horizon);
  for (int lane = 0; lane < Lanes; ++lane)
    if (beyond[lane] && (line.isSteep || IsInOneBand(at.side[lane], next[lane])))
      there[lane] = at.depths[lane], slopes[lane] = at.slopes[lane];
}

[[gnu::always_inline]] inline void SoftRaster::PutSteps(const SoftLineCoverage& line,
                                                        const SoftLineSteps& steps, const Pen& pen) {
  const ptrdiff_t first = steps.first * line.mainStride;
  // In these rows, too: others belong to other threads.
  const ptrdiff_t unused = line.sideLow * line.sideStride;
  const Floats z = steps.z - pen.pull;
  Ints seen{}, turning{};
  ptrdiff_t turningPlaces[Lanes];
  for (int i = 0; i < line.width; ++i) {
    Abreast at;
    at.side = steps.sides + i;
    const Ints covered = steps.isOn & line.IsInside(at.side);
    if (!IsAny(covered)) continue;
    for (int lane = 0; lane < Lanes; ++lane)
      at.places[lane] =
          first + (covered[lane] ? lane * line.mainStride + at.side[lane] * line.sideStride : unused);
    at.z = z, at.toMain = steps.toMain, at.toSide = steps.toSide - static_cast<float>(i);
    at.depths = ForEachLane<Floats>([&](int lane) { return _depths[at.places[lane]]; });
    at.slopes = ForEachLane<Ints>([&](int lane) { return static_cast<int32_t>(_slopes[at.places[lane]]); });

    Ints slopes = Ints{} + static_cast<int32_t>(line.slopes);
    Floats there = SoftSlope::Meet(z, line.GetX(at.toMain, at.toSide), line.GetY(at.toMain, at.toSide),
                                   at.depths, at.slopes, _horizon, slopes);
    if (const Ints hidden = covered & (there > at.depths); TestsDepth() && IsAny(hidden))
      LookBeyondBend(line, at, hidden, there, slopes);
    const Ints passes = pen.skipsHidden ? covered & (there <= at.depths) : covered;
    if (const Ints hidden = covered & ~passes; line.width > 1 && IsAny(hidden)) {
      const Ints mayTurn = hidden & SoftSlope::MayTurnAway(there, at.depths, at.slopes, pen.pull > 0);
      for (int lane = 0; lane < Lanes; ++lane)
        if (mayTurn[lane]) turningPlaces[lane] = at.places[lane];
      turning |= mayTurn;
    }
    if (!IsAny(passes)) continue;
    seen |= passes;
    for (int lane = 0; lane < Lanes; ++lane)
      if (passes[lane])
        Write(at.places[lane], there[lane], pen.color, slopes[lane], there[lane] - z[lane] - pen.pull);
  }
  const Ints turns = seen & turning;
  if (!IsAny(turns)) return;
  for (int lane = 0; lane < Lanes; ++lane) {
    if (!turns[lane] || !(line.isSteep || IsInOneBand(steps.sides[lane], steps.sides[lane] + 1))) continue;
    const ptrdiff_t place = turningPlaces[lane];
    Write(place, _depths[place], pen.color, _slopes[place], _depths[place] - z[lane] - pen.pull);
  }
}

void SoftRaster::Line(const Vertex& a, const Vertex& b, uint32_t color, const LineStyle& style, Rows rows) {
  if (a.x == b.x && a.y == b.y && a.z == b.z) return;
  SoftLineCoverage line(a, b);
  const bool isSolid = style.IsSolid();
  if (style.IsWide()) return WideLine(isSolid ? line.tail : a, isSolid ? line.head : b, color, style, rows);
  if (!line.Find(style, _clip, rows, _width)) return;
  const Pen pen{color, GetPull(a, b, style), _test == DepthTest::Nearer && !_drawsMask};
  line.ForEachSteps(style, [&](const SoftLineSteps& steps) { PutSteps(line, steps, pen); });
}

bool SoftRaster::IsBeyondBend(int x, int y, float toX, float toY, float z) const {
  const Ints step = GetStepBeyond(Floats{toX, toY});
  const int band = y / _bandHeight * _bandHeight;  // other threads draw in others
  const int otherX = std::clamp(x + step[0], _clip.left, _clip.right - 1),
            otherY = std::clamp(y + step[1], std::max(band, _clip.top),
                                std::min(band + _bandHeight, _clip.bottom) - 1);
  const size_t place = static_cast<size_t>(y) * _width + x,
               other = static_cast<size_t>(otherY) * _width + otherX;
  return other != place && SoftSlope::LiesBeyondBend(
                               z, toX, toY, _depths[place], _slopes[place], static_cast<float>(otherX - x),
                               static_cast<float>(otherY - y), _depths[other], _slopes[other], _horizon);
}

bool SoftRaster::ShowsLine(const Vertex& a, const Vertex& b, const LineStyle& style, double part) {
  const double atX = std::lerp<double>(a.x, b.x, part) / Subpixels - 0.5,
               atY = std::lerp<double>(a.y, b.y, part) / Subpixels - 0.5;
  const int x = static_cast<int>(std::lround(atX)), y = static_cast<int>(std::lround(atY));
  if (x < _clip.left || x >= _clip.right || y < _clip.top || y >= _clip.bottom) return false;
  const float pull = GetPull(a, b, style), z = std::lerp(a.z, b.z, static_cast<float>(part)) - pull;
  const size_t place = static_cast<size_t>(y) * _width + x;
  uint32_t slopes = 0;
  const float toX = static_cast<float>(atX - x), toY = static_cast<float>(atY - y);
  float there = SoftSlope::Meet(z, toX, toY, _depths[place], _slopes[place], _horizon, slopes);
  if (there > _depths[place] && IsBeyondBend(x, y, toX, toY, z)) there = _depths[place];
  return Passes(place, there, slopes, there - z - pull);
}

float SoftRaster::GetPull(const Vertex& a, const Vertex& b, const LineStyle& style) const {
  if (style.nearer == 0) return 0;
  const double slope = std::fabs(static_cast<double>(b.z) - a.z) / std::max(GetLength(a, b), 1.0);
  return static_cast<float>(style.nearer * (slope + SoftSlope::GetLeastStep(std::min(a.z, b.z), _horizon)));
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
      Ints{} + static_cast<int32_t>(SoftSlope::OfLine | SoftSlope::Pack(middle.slope * middle.alongX,
                                                                        middle.slope * middle.alongY));
  const Floats placeX = along * middle.alongX - toX, placeY = along * middle.alongY - toY;
  Floats z = SoftSlope::Meet(own, placeX, placeY, depths, there, _horizon, slopes);
  if (const Ints hidden = covered & (z > depths); TestsDepth() && IsAny(hidden)) {
    for (int i = 0; i < Lanes; ++i)
      if (hidden[i] && IsBeyondBend(x + i, y, placeX[i], placeY[i], own[i]))
        z[i] = depths[i], slopes[i] = there[i];
  }
  if (!_isPlain) {
    for (int i = 0; i < Lanes; ++i)
      if (covered[i]) Write(place + i, z[i], color, slopes[i], z[i] - own[i] - middle.pull);
    return;
  }
  Ints passes = covered & (z <= depths);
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
  const Middle middle(a, b, GetPull(a, b, style));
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
