#pragma once

#include <vector>

#include "Math/QORMathPoint.h"

// A closed polygon over the picture, arranged for a million questions. What it winds around lies inside,
// whatever its direction and however often it crosses itself.
class QOR_EXPORT QORLasso {
 public:
  // In pixels. What lies on the border of a selection is inside, whichever side rounding has put it.
  static constexpr float BorderWidth = 0x1p-10f;

  // Two numbers for each point.
  QORLasso(const float* points, int count);

  // Whether the polygon turns once, and always to the same side.
  bool IsConvex() const { return _isConvex; }
  bool IsPointInside(const QORMathPoint2D& point) const { return WindsAround(point) || IsOnBorder(point); }
  // Suffices for what lies off the border.
  bool WindsAround(const QORMathPoint2D& point) const;
  // A segment may touch the sides, and run along them.
  bool IsLineInside(const QORMathPoint2D& from, const QORMathPoint2D& to) const;
  // Whether the border comes into the rectangle. When it doesn't, all of it lies where its corners lie.
  bool MeetsRectangle(const QORMathPoint2D& low, const QORMathPoint2D& high) const;

 private:
  struct Side {
    QORMathPoint2D from, to;
  };

  bool FindConvexity() const;
  bool IsOnBorder(const QORMathPoint2D& point) const;
  size_t GetBand(double y) const;
  // Calls with each side that comes between these heights, maybe more than once; ends when that answers true.
  bool AnySideBetween(double low, double high, const auto& test) const;

  std::vector<Side> _sides;  // none without a length
  // Those that come into each of the equally high bands from the top to the bottom.
  std::vector<std::vector<Side>> _bands;
  double _top = 0, _bandHeight = 0;
  bool _isConvex;
};
