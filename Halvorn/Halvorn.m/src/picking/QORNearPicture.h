#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "Math/QORMathPoint.h"
#include "geometry/QORBoxTree.h"

class QOR4x4Matrix;

// The space behind the pixels of a view, which count from the cursor. Depths run from 0 on its near plane to
// 1 on the far one, in such steps that flat surfaces recede evenly from pixel to pixel, also in perspective.
// Without rays, as on a sheet, all lies at depth 0.
class QORNearSpace {
 public:
  struct Rays {
    QORMathPoint At(const QORMathVector2D& pixel) const { return origin + right * pixel.x + down * pixel.y; }

    QORMathPoint origin;
    QORMathVector right, down;
  };
  // Of a flat surface, how deep it lies.
  struct Plane {
    double At(const QORMathVector2D& pixel) const { return depth + slope * pixel; }
    // From one pixel to the next.
    double GetStep() const { return std::abs(slope.x) + std::abs(slope.y); }

    double depth = 0;
    QORMathVector2D slope{0, 0};
  };

  QORNearSpace() = default;
  // Where the rays begin on the near plane, and where they end on the far one.
  QORNearSpace(const Rays& begin, const Rays& end);

  // Before everything for what lies behind the eye.
  double GetDepth(const QORMathPoint& place) const;
  // No number for what lies behind the eye.
  QORMathVector2D GetPixel(const QORMathPoint& place) const;
  QORMathPoint GetPlace(const QORMathVector2D& pixel, double depth) const;
  Plane GetPlane(const QORMathPoint& place, const QORMathVector& normal) const;
  // What a trifle of the way between the planes adds to a depth, and what the width of a pixel does.
  double GetRounding(double depth) const;
  double GetWidth(double depth) const;
  // Along the rays, and 1 long from plane to plane.
  const QORMathVector& GetSight() const { return _sight; }
  // The same from another frame. It tells where boxes are seen.
  class Frame;

 private:
  Rays _begin, _end;
  QORMathVector _sight{0, 0, 0}, _toRight{0, 0, 0}, _toBottom{0, 0, 0};
  double _spread = 1;  // of the rays, from plane to plane
  double _width = 0;   // of a pixel on the near plane, as a part of that way
};

class QORNearSpace::Frame {
 public:
  Frame(const QORNearSpace& space, const QOR4x4Matrix& toRoot);
  // The pixels around it; all, unless it lies before the eye.
  std::pair<QORMathVector2D, QORMathVector2D> Find(const QORBoxTree::Box& box) const;

 private:
  struct Axis {
    std::pair<double, double> Find(const QORBoxTree::Box& box) const;

    double factors[3], start;
  };
  Axis _right, _down, _spread;
};

// What can be seen around a cursor. Places are watched while faces are drawn, each of them once: a surface
// that covers a place marks it as hidden, by its depth at this very pixel. A small picture tells which faces
// show.
class QORNearPicture {
 public:
  struct Surface {
    int face;
    int layer;    // the lower one covers the other, whatever their depths
    double rank;  // at one depth the lower one covers the other, or else the later face
    QORNearSpace::Plane plane;
  };

  QORNearPicture() = default;
  // A square around the cursor; what can be seen ends at low and high.
  QORNearPicture(double reach, const QORMathVector2D& low, const QORMathVector2D& high);

  // Before its layer is drawn a place needs no depth. No face hides a place of its own.
  void Watch(int place, const QORMathVector2D& pixel, int layer, int face);
  void SetDepth(int place, double depth, const QORNearSpace& space);
  bool IsHidden(int place) const { return _places[static_cast<size_t>(place)].isHidden; }

  // Layers come one after the other.
  void Draw(std::span<const QORMathVector2D> convexOutline, const Surface& surface);
  // Only where others leave it, which is asked for each point of the picture.
  using Keeps = std::function<bool(const QORMathVector2D& pixel)>;
  void DrawCut(std::span<const QORMathVector2D> convexOutline, const Surface& surface, const Keeps& keeps);
  // A stretch along one of the rows of points.
  void DrawRow(int row, double left, double right, const Surface& surface);
  int GetRowCount() const { return _rows.count; }
  double GetRow(int row) const { return _rows.At(row); }

  // Of the pixels within a radius of the cursor, which face each shows.
  template <class Take>
  void ForEachPixel(double radius, const Take& take) const {
    for (int row = 0; row < _rows.count; row += PointsPerPixel)
      for (int column = 0; column < _columns.count; column += PointsPerPixel) {
        const int shown = _shown[GetPoint(row, column)];
        if (shown >= 0 && GetPixel(row, column).Norm() <= radius)
          take(_surfaces[static_cast<size_t>(shown)].face);
      }
  }
  // Whether there is a point or a place that it would tell of.
  bool IsWanted(const QORMathVector2D& low, const QORMathVector2D& high);
  // Whether nothing can be seen there that lies so deep or deeper.
  bool Covers(const QORMathVector2D& low, const QORMathVector2D& high, int layer, double depth) const;
  // Behind which nothing at all can be seen; none while there are gaps.
  std::optional<double> GetFarthest(int layer);

 private:
  static constexpr int PointsPerPixel = 2;
  struct Axis {
    Axis() = default;
    Axis(double low, double high, double step);
    double At(int i) const { return first + i * step; }
    // The first and the last one from here to there, which may lie before the first.
    std::pair<int, int> Find(double low, double high) const;
    int FindNearest(double pixel) const;

    double first = 0, step = 1;  // the first is a pixel
    int count = 0;
  };
  struct Place {
    QORMathVector2D pixel{0, 0};
    int layer = 0, face = -1;
    double depth = 0, rounding = 0, width = 0;  // of a pixel, as a depth
    bool isHidden = false;
    int border = -1;  // of a face that may end here, and on which side of that it lies
    QORMathVector2D inwards{0, 0};
  };

  size_t GetPoint(int row, int column) const { return static_cast<size_t>(row) * _columns.count + column; }
  QORMathVector2D GetPixel(int row, int column) const { return {_columns.At(column), _rows.At(row)}; }
  std::vector<int>::iterator FindWatched(std::vector<int>& row, double left) const;
  // Places in a box, or a trifle beside it, until the answer ends their watch.
  void ForEachWatched(const QORMathVector2D& low, const QORMathVector2D& high, const auto& endsWatch);
  bool IsInFront(const Surface& surface, const Surface& other, const QORMathVector2D& pixel) const;
  static bool Hides(std::span<const QORMathVector2D> outline, const Surface& surface, Place& place);

  Axis _columns, _rows;
  std::vector<int> _shown;  // of the surfaces, -1 for none
  std::vector<Surface> _surfaces;
  std::vector<Place> _places;
  std::vector<std::vector<int>> _watched;  // the places that are nearest to each row

  size_t _gap = 0;  // no point before it is one
  struct Farthest {
    size_t point;
    int shown, layer;
    double depth;
  };
  std::optional<Farthest> _farthest;
};
