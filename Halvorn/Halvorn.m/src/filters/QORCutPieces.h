#pragma once

#include <algorithm>
#include <vector>

#include "Math/QORMathPoint.h"
#include "filters/l_QORVisFilter.h"

// A segment or a convex polygon that walls part, until each piece is kept or cut away as a whole.
class QORCutPieces {
 public:
  using Points = std::vector<QORMathPoint>;

  explicit QORCutPieces(Points element) : _pieces{std::move(element)} {}

  // side(point) is the distance from the plane of a wall, and 0 up to a margin; reaches(points) tells whether
  // the wall, or the way straight up from it, has some of what lies between these points.
  void Split(auto&& side, auto&& reaches) {
    for (size_t i = 0, count = _pieces.size(); i < count; ++i) {
      Points other = SplitOne(_pieces[i], side, reaches);
      if (!other.empty()) _pieces.push_back(std::move(other));
    }
  }

  // Appends what holds(point) keeps of it, as segments or triangles.
  VisFilterResult Keep(auto&& holds, Points& elements) const {
    size_t kept = 0;
    for (const Points& piece : _pieces) {
      if (!holds(GetMiddle(piece))) continue;
      ++kept;
      if (piece.size() == 2) elements.insert(elements.end(), {piece[0], piece[1]});
      for (size_t i = 2; i < piece.size(); ++i)
        elements.insert(elements.end(), {piece[0], piece[i - 1], piece[i]});
    }
    return kept == 0                ? VisFilterResult_Filtered
           : kept == _pieces.size() ? VisFilterResult_Kept
                                    : VisFilterResult_Cut;
  }

  static QORMathPoint GetMiddle(const Points& points) {
    QORMathVector sum;
    for (const QORMathPoint& point : points) sum += QORMathVector(point);
    return QORMathPoint(sum / static_cast<double>(points.size()));
  }

 private:
  // Leaves one side of the plane in the piece and answers the other; nothing where the wall doesn't part it.
  static Points SplitOne(Points& piece, auto&& side, auto&& reaches) {
    if (!reaches(piece)) return {};  // of thousands of walls, most part others
    std::vector<double> sides;
    for (const QORMathPoint& point : piece) sides.push_back(side(point));
    const auto [lowest, highest] = std::ranges::minmax(sides);
    if (lowest >= 0 || highest <= 0) return {};
    Points left, right, onPlane;
    const auto addToAll = [&](const QORMathPoint& point) {
      for (Points* const points : {&left, &right, &onPlane}) points->push_back(point);
    };
    for (size_t i = 0, count = piece.size(); i < count; ++i) {
      const double from = sides[i], to = sides[(i + 1) % count];
      from == 0 ? addToAll(piece[i]) : (from > 0 ? left : right).push_back(piece[i]);
      const bool returns = count == 2 && i == 1;  // along a segment
      if (from * to < 0 && !returns)
        addToAll(piece[i] + (piece[(i + 1) % count] - piece[i]) * (from / (from - to)));
    }
    if (!reaches(onPlane)) return {};
    piece = std::move(left);
    return right;
  }

  std::vector<Points> _pieces;
};
