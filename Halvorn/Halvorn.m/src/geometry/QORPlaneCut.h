#pragma once

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>
#include <vector>

#include "Math/QORMathPoint.h"

// Where a plane passes through the triangles of a solid. Whoever closes solids that are cut asks here, so
// that what is picked of a cap is what the picture shows of it.
class QORPlaneCut {
 public:
  // Two corners in one place may differ by so much of their distance from the origin, and have to lie on one
  // side.
  static constexpr double CornerRounding = 1e-7;

  // Kept is where x a + y b + z c + d >= 0.
  explicit QORPlaneCut(const double* equation) {
    std::copy_n(equation, 4, _equation);
    _rounding = CornerRounding * QORMathVector(equation).Norm();
  }

  template <class Number>
  double GetHeight(const Number* point) const {
    const double height =
        point[0] * _equation[0] + point[1] * _equation[1] + point[2] * _equation[2] + _equation[3];
    const double reach = std::abs(point[0]) + std::abs(point[1]) + std::abs(point[2]);
    return std::abs(height) > _rounding * reach ? height : 0;
  }

  struct Segment {
    QORMathPoint from, to;
  };
  // What a triangle tells about the cut through its solid.
  struct Passage {
    bool isCut = false;      // there is a segment
    bool isEntered = false;  // it leads from the plane into what is kept
  };
  // Along the outline of a solid the segments turn one way. A solid that none of its triangles enters only
  // touches the plane from beyond, and needs no cap: nothing else of it is seen.
  template <class Number>
  Passage Cut(const Number* a, const Number* b, const Number* c, Segment& segment) const {
    const Number* const corners[] = {a, b, c};
    const double heights[] = {GetHeight(a), GetHeight(b), GetHeight(c)};
    const int keptCount = (heights[0] >= 0) + (heights[1] >= 0) + (heights[2] >= 0),
              innerCount = (heights[0] > 0) + (heights[1] > 0) + (heights[2] > 0);
    if (keptCount == 0 || innerCount == 3 || !std::isfinite(heights[0] + heights[1] + heights[2])) return {};
    const Passage passage{.isCut = keptCount != 3, .isEntered = innerCount != 0};
    if (!passage.isCut) return passage;
    for (int from = 2, to = 0; to < 3; from = to++) {
      const bool leaves = heights[from] >= 0;
      if (leaves == (heights[to] >= 0)) continue;
      // From the inside to the outside, so that neighbours get the same point.
      const int inside = leaves ? from : to, outside = leaves ? to : from;
      const QORMathPoint start(corners[inside]);
      (leaves ? segment.from : segment.to) =
          start +
          (QORMathPoint(corners[outside]) - start) * (heights[inside] / (heights[inside] - heights[outside]));
    }
    return passage;
  }

  // Where triangles are missing, doubled or turned, or leave cracks, the outline is joined to rings, each of
  // which turns one way. There are none where it is that already.
  struct Rings {
    std::vector<Segment> segments;
    bool turnAlike = true;  // but for a few triangles
  };
  QOR_EXPORT static Rings CloseGaps(std::span<const Segment> outline);
  // By the crossings on one side, those from the left less those from the right.
  static bool IsInside(int winding, bool turnAlike) { return turnAlike ? winding != 0 : winding % 2 != 0; }

  struct Line {
    QORMathPoint origin{};
    QORMathVector along{}, across{};  // within the plane of the cut
  };
  // The stretches of a line that are inside.
  QOR_EXPORT static std::vector<std::pair<double, double>> FindHeld(const Line& line, const Rings& outline);
  // Where another plane ends the cap. Both have equations.
  QOR_EXPORT static std::vector<Segment> FindEdges(const Rings& outline, const double* plane,
                                                   const double* limit);

  // Across a closed outline, on the side from which it turns left. The length is twice the area.
  static QORMathVector GetTurn(std::span<const Segment> outline) {
    QORMathVector turn;
    for (const auto& [from, to] : outline) turn += (from - outline[0].from) ^ (to - outline[0].from);
    return turn;
  }
  // Of two caps in one place the smaller one shows.
  static double GetArea(std::span<const Segment> outline) { return GetTurn(outline).Norm() / 2; }

 private:
  double _equation[4];
  double _rounding;
};
