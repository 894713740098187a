#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "Math/QORMathPoint.h"

// A plane that cuts: which points, lines and triangles it keeps, and where it passes through a solid.
// Pictures and clicks ask here alike, also for the caps of solids. Sections stand in the faces of parts and
// lead through their axes, so what lies in the plane is kept, whichever side rounding has put it.
class QORPlaneCut {
 public:
  // Two corners in one place may differ by so much of their distance from the origin, and have to lie on one
  // side.
  static constexpr double CornerRounding = 1e-7;
  // Matrices may put them beside it by so much of how far they move them.
  static constexpr double PlacementRounding = 1e-12;

  QORPlaneCut() = default;  // keeps all
  // Kept is where x a + y b + z c + d >= 0.
  explicit QORPlaneCut(const double* equation) {
    std::copy_n(equation, 4, _equation);
    _rounding = CornerRounding * GetNormal().Norm();
  }
  // For the points that a matrix brings to where the plane stands. Its rows have four numbers.
  QORPlaneCut Before(const double* matrix) const {
    double equation[4];
    for (int row = 0; row < 4; ++row) equation[row] = QORMathVector(matrix + 4 * row) * GetNormal();
    equation[3] += _equation[3];
    QORPlaneCut plane(equation);
    plane._leastRounding =
        _leastRounding + PlacementRounding * GetNormal().Norm() * QORMathVector(matrix + 12).Norm();
    return plane;
  }

  const double* GetEquation() const { return _equation; }
  QORMathVector GetNormal() const { return QORMathVector(_equation); }

  enum class Side { Kept, Touching, Beyond };  // touching: kept, as it lies beside it only by a rounding
  template <class Number>
  Side FindSide(const Number* point) const {
    const double height = GetExactHeight(point);
    if (height != 0 && IsRounding(height, point)) return Side::Touching;
    return height >= 0 ? Side::Kept : Side::Beyond;
  }
  // 0 for what lies in the plane.
  template <class Number>
  double GetHeight(const Number* point) const {
    const double height = GetExactHeight(point);
    return IsRounding(height, point) ? 0 : height;
  }
  // Triangles in the plane stay or go as a whole; nothing for others. Where rounding hides the side, those of
  // a solid that look at what is kept bound what is cut away.
  template <class Number>
  std::optional<bool> KeepsFlat(const Number* a, const Number* b, const Number* c, bool isOfSolid) const {
    if (GetHeight(a) != 0 || GetHeight(b) != 0 || GetHeight(c) != 0) return {};
    if (!isOfSolid || (GetExactHeight(a) == 0 && GetExactHeight(b) == 0 && GetExactHeight(c) == 0))
      return true;
    const QORMathPoint corner(a);
    return ((QORMathPoint(b) - corner) ^ (QORMathPoint(c) - corner)) * GetNormal() <= 0;
  }
  // Shortens a segment to what is kept; false when nothing is.
  bool Clip(QORMathPoint& from, QORMathPoint& to) const {
    const double start = GetHeight(&from.x), end = GetHeight(&to.x);
    if (start < 0 && end < 0) return false;
    if (start < 0 || end < 0) (start < 0 ? from : to) = from + (to - from) * (start / (start - end));
    return true;
  }

  struct Segment {
    QORMathPoint from, to;
  };
  // Of the outline of a solid. In a damaged mesh, corners that should be one may lie on either side of a
  // plane that leads through them, and the outline has long gaps. So there is a second one, for which corners
  // just beyond the plane lie in it.
  struct Piece {
    Segment segment;
    bool isExact = true, isRough = true;
  };
  // How far beyond is just beyond, as a part of the height of a triangle.
  static constexpr double Roughness = 1 / 32.;
  // How far from the middle of what reaches that far a plane still matters.
  static double Widen(double reach) { return (1 + 2.1 * Roughness) * reach; }

  // Hands over the pieces that a triangle adds. Along the outline of a solid they turn one way. Answers
  // whether the triangle leads into what is kept. A solid none of whose triangles does so only touches the
  // plane from beyond, and needs no cap: nothing else of it is seen.
  template <class Number>
  bool Cut(const Number* a, const Number* b, const Number* c, auto&& add) const {
    const Number* const corners[] = {a, b, c};
    const double heights[] = {GetHeight(a), GetHeight(b), GetHeight(c)};
    const double lowest = std::min({heights[0], heights[1], heights[2]}),
                 highest = std::max({heights[0], heights[1], heights[2]}),
                 beyond = -Roughness * std::max(-lowest, highest);
    if (lowest > 0 || highest < beyond || !std::isfinite(heights[0] + heights[1] + heights[2])) return false;
    double rough[3];
    Piece piece;
    for (int i = 0; i < 3; ++i) {
      const bool isJustBeyond = heights[i] < 0 && heights[i] >= beyond;
      rough[i] = isJustBeyond ? 0 : heights[i];
      piece.isRough &= !isJustBeyond;
    }
    if (FindSegment(corners, heights, piece.segment)) add(piece);
    if (!piece.isRough && FindSegment(corners, rough, piece.segment)) {
      piece.isExact = false, piece.isRough = true;
      add(piece);
    }
    return highest > 0;
  }

  // Where triangles are missing, doubled or turned, or leave cracks, the outline is joined to rings, each of
  // which turns one way.
  struct Rings {
    std::vector<Segment> segments;
    bool turnAlike = true;  // but for a few triangles
  };
  QOR_EXPORT static Rings CloseGaps(std::span<const Piece> outline);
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
  template <class Number>
  bool FindSegment(const Number* const* corners, const double* heights, Segment& segment) const {
    const int keptCount = (heights[0] >= 0) + (heights[1] >= 0) + (heights[2] >= 0);
    if (keptCount == 0 || keptCount == 3) return false;
    for (int from = 2, to = 0; to < 3; from = to++) {
      const bool leaves = heights[from] >= 0;
      if (leaves == (heights[to] >= 0)) continue;
      // From the inside to the outside, so that neighbours get the same point.
      const int inside = leaves ? from : to, outside = leaves ? to : from;
      const QORMathPoint start(corners[inside]);
      (leaves ? segment.from : segment.to) =
          heights[inside] == 0 ? PutInPlane(start)
                               : start + (QORMathPoint(corners[outside]) - start) *
                                             (heights[inside] / (heights[inside] - heights[outside]));
    }
    return true;
  }
  // Else the cap would hide its own border.
  QORMathPoint PutInPlane(const QORMathPoint& corner) const {
    return corner - GetNormal() * (GetExactHeight(&corner.x) / GetNormal().SquareNorm());
  }

  template <class Number>
  double GetExactHeight(const Number* point) const {
    return point[0] * _equation[0] + point[1] * _equation[1] + point[2] * _equation[2] + _equation[3];
  }
  template <class Number>
  bool IsRounding(double height, const Number* point) const {
    const double reach = std::abs(point[0]) + std::abs(point[1]) + std::abs(point[2]);
    return std::abs(height) <= _rounding * reach + _leastRounding;
  }

  double _equation[4] = {};
  double _rounding = 0, _leastRounding = 0;
};
