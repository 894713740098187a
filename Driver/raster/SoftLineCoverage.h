#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <utility>

#include "SoftLanes.h"
#include "SoftRaster.h"
#include "SoftSlope.h"

// Four steps of a thin line, each with a pixel, or as many beside one another as the line is wide.
struct SoftLineSteps {
  int first;                         // its pixel along the axis of the line
  SoftLanes::Ints isOn, sides;       // whether each is to be drawn, and its first pixel across
  SoftLanes::Floats toMain, toSide;  // from the centre of that pixel to the line
  SoftLanes::Floats z;               // of the line there
};

// Which pixels a thin line covers. Along the axis on which it is longer it has one step a pixel. They start
// at its lower end there, whichever comes first: so an edge has the same pixels and depths as the outline on
// which it lies.
struct SoftLineCoverage {
  using Vertex = SoftRaster::Vertex;

  SoftLineCoverage(const Vertex& a, const Vertex& b)
      : isSteep(std::abs(int64_t{b.y} - a.y) > std::abs(int64_t{b.x} - a.x)),
        isReversed(std::pair(GetMain(b), b.z) < std::pair(GetMain(a), a.z)),
        tail(isReversed ? b : a),
        head(isReversed ? a : b),
        first(GetMain(tail) >> 8),
        count((GetMain(head) >> 8) - first + 1) {}

  // False when there is nothing to draw.
  bool Find(const SoftRaster::LineStyle& style, const SoftRaster::Rectangle& clip, SoftRaster::Rows rows,
            int pictureWidth);
  template <class Visit>
  void ForEachSteps(const SoftRaster::LineStyle& style, Visit visit) const;
  // Ways along the line's axis and across, as ways in the picture.
  SoftLanes::Floats GetX(SoftLanes::Floats main, SoftLanes::Floats side) const {
    return isSteep ? side : main;
  }
  SoftLanes::Floats GetY(SoftLanes::Floats main, SoftLanes::Floats side) const {
    return isSteep ? main : side;
  }
  // How long a step is, as those of slanted lines are longer than a pixel.
  double GetStepLength() const {
    const double main = static_cast<double>(GetMain(head)) - GetMain(tail),
                 side = static_cast<double>(GetSide(head)) - GetSide(tail);
    return main > 0 ? std::sqrt(main * main + side * side) / main : 1;
  }
  // Whether a dash covers the step in this pixel. They count up to where the line leaves a pixel, so that
  // pieces of it have those of the whole.
  bool IsOnDash(const SoftRaster::LineStyle& style, int pixel, double stepLength) const {
    const int start = GetMain(isReversed ? head : tail), leaves = isReversed ? 0 : SoftRaster::Subpixels - 1,
              way = std::abs(pixel * SoftRaster::Subpixels + leaves - start);
    return style.IsOn(style.GetPart(way * stepLength / SoftRaster::Subpixels));
  }
  // Across the line, so that it may be drawn there.
  SoftLanes::Ints IsInside(SoftLanes::Ints side) const { return (side >= sideLow) & (side < sideHigh); }

  // In the picture, of the pixel of a step. Where it isn't covered, one in these rows: others belong to other
  // threads.
  ptrdiff_t GetPlace(const SoftLineSteps& steps, int lane, int side, bool isCovered) const {
    return steps.first * mainStride +
           (isCovered ? lane * mainStride + side * sideStride : sideLow * sideStride);
  }

  const bool isSteep, isReversed;
  const Vertex &tail, &head;
  const int first, count;
  int width;
  int sideLow, sideHigh;  // the last one is outside
  ptrdiff_t mainStride, sideStride;
  uint32_t slopes;  // its own

 private:
  int32_t GetMain(const Vertex& end) const { return isSteep ? end.y : end.x; }
  int32_t GetSide(const Vertex& end) const { return isSteep ? end.x : end.y; }

  int _start, _from, _to;        // of the steps: the first within the clip, and those in the rows
  int64_t _across, _acrossStep;  // with 32 bits behind the point
  float _least, _most;           // the ends, from the centre of the first pixel
  float _slant, _depth, _depthStep;
};

[[gnu::always_inline]] inline bool SoftLineCoverage::Find(const SoftRaster::LineStyle& style,
                                                          const SoftRaster::Rectangle& clip,
                                                          SoftRaster::Rows rows, int pictureWidth) {
  constexpr int Subpixels = SoftRaster::Subpixels;
  // What is stepped from counts from the clip, whatever the rows are.
  const int mainLow = isSteep ? clip.top : clip.left, mainHigh = isSteep ? clip.bottom : clip.right;
  const int end = std::min(count, mainHigh - first);
  _start = std::max(0, mainLow - first);
  rows = {std::max(rows.top, clip.top), std::min(rows.bottom, clip.bottom)};
  if (_start >= end || rows.top >= rows.bottom) return false;

  const double length = static_cast<double>(int64_t{GetMain(head)} - GetMain(tail)) / Subpixels;
  const double perPixel = length > 0 ? 1 / length : 0;
  const double slope = static_cast<double>(int64_t{GetSide(head)} - GetSide(tail)) / Subpixels * perPixel;
  // How far the centre of the first pixel lies on the line.
  const double offset = first + 0.5 - static_cast<double>(GetMain(tail)) / Subpixels + _start;
  _least = static_cast<float>(-offset), _most = static_cast<float>(length - offset);
  _slant = static_cast<float>(slope);
  _depthStep = static_cast<float>((static_cast<double>(head.z) - tail.z) * perPixel);
  _depth = tail.z + _depthStep * static_cast<float>(offset);
  slopes = SoftSlope::OfLine |
           (count > 2 ? SoftSlope::Pack(isSteep ? 0 : _depthStep, isSteep ? _depthStep : 0) : 0);

  constexpr double One = 0x1p32;
  constexpr int64_t Above = SoftRaster::MaxCoordinate / Subpixels * 2;  // so that the conversion rounds down
  width = std::max<int>(style.width, 1);
  const double side = static_cast<double>(GetSide(tail)) / Subpixels + slope * offset - (width - 1) * 0.5;
  _across = static_cast<int64_t>((side + Above) * One) - (Above << 32);
  _acrossStep = static_cast<int64_t>(slope * One);

  // The steps that lie in the rows; of a flat line also a few beside them.
  _from = _start, _to = end;
  if (isSteep) {
    _from = std::max(_from, rows.top - first);
    _to = std::min(_to, rows.bottom - first);
  } else if (_acrossStep != 0) {
    const auto getStep = [&](int row) {
      return _start + (row - static_cast<double>(_across) / One) * One / static_cast<double>(_acrossStep);
    };
    const auto [enter, leave] = std::minmax({getStep(rows.top - width), getStep(rows.bottom)});
    _from = SoftFirstPixel(enter, _start, end, 1);
    _to = SoftFirstPixel(leave, _start, end, -1);
  }
  mainStride = isSteep ? pictureWidth : 1, sideStride = isSteep ? 1 : pictureWidth;
  sideLow = isSteep ? clip.left : rows.top, sideHigh = isSteep ? clip.right : rows.bottom;
  return true;
}

template <class Visit>
[[gnu::always_inline]] inline void SoftLineCoverage::ForEachSteps(const SoftRaster::LineStyle& style,
                                                                  Visit visit) const {
  using namespace SoftLanes;
  const bool isSolid = style.IsSolid();
  const double stepLength = isSolid ? 1 : GetStepLength();
  int64_t across = _across + _acrossStep * (_from - _start);
  for (int i = _from; i < _to; i += Lanes, across += Lanes * _acrossStep) {
    Ints isOn = Lane + i < _to;
    for (int lane = 0; !isSolid && lane < Lanes; ++lane)
      if (!IsOnDash(style, first + i + lane, stepLength)) isOn[lane] = 0;
    // The centres of the first and the last pixel may lie beyond the ends.
    const Floats on = __builtin_convertvector(Lane + (i - _start), Floats),
                 toMain = SoftSlope::Min(SoftSlope::Max(on, Floats{} + _least), Floats{} + _most) - on;
    const auto getAcross = [&](int lane) { return across + lane * _acrossStep; };
    const Ints sides =
                   ForEachLane<Ints>([&](int lane) { return static_cast<int32_t>(getAcross(lane) >> 32); }),
               parts = ForEachLane<Ints>([&](int lane) {
                 return static_cast<int32_t>(static_cast<uint32_t>(getAcross(lane)) >> 8);
               });
    const Floats toSide = __builtin_convertvector(parts, Floats) * 0x1p-24f + _slant * toMain +
                          (static_cast<float>(width) / 2 - 1);
    visit({first + i, isOn, sides, toMain, toSide, _depth + _depthStep * (on + toMain)});
  }
}
