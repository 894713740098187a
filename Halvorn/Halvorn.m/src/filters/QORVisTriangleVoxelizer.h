#pragma once

#include <vector>

#include "geometry/MortonKey.h"

// Finds the cells of a grid over the unit box that a triangle touches. One that lies on the border of two
// cells touches both: the tolerance is the fraction by which every test is widened.
class QOR_EXPORT QORVisTriangleVoxelizer {
 public:
  using Point = VKL::vTPoint3<float>;
  using Vector = VKL::vTVec3<float>;

  QORVisTriangleVoxelizer(const Point& a, const Point& b, const Point& c, const Vector& normal,
                          unsigned depth, float tolerance);

  // Appends.
  void CollectCells(std::vector<MortonKey>& cells) const;

  // About how many cells it will find, and how many columns of cells it will try at most.
  double EstimateCells() const;
  double CountColumns() const;

 private:
  using Cell = std::array<uint32_t, 3>;

  // The triangle as seen along an axis.
  class Shadow {
   public:
    Shadow(const QORVisTriangleVoxelizer& triangle, int along);
    bool Touches(const Cell& cell) const;

   private:
    struct Axis {
      float u, v;
      double low, high;  // the centres of the cells that touch lie between them
    };

    int _u, _v;
    Axis _axes[3];
  };

  uint32_t CellOf(double position) const;
  int GetDominantAxis() const;
  void ScanColumns(int along, std::vector<MortonKey>& cells) const;

  Point _corners[3];  // in cells
  Vector _normal;
  unsigned _depth;
  double _tolerance;
  Cell _first, _last;
};
