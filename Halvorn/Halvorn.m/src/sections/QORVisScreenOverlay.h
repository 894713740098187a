#pragma once

#include "sections/QORVisHeldList.h"
#include "sections/QORVisTriangle2D.h"

// The screen in convex cells that never overlap, each with the walls that cover it whole.
class QORVisScreenOverlay {
 public:
  QORVisScreenOverlay(double width, double height);

  // Cells end at its edges; those inside get its first wall, unless they have it.
  void OverlayTriangle(const QORVisTriangle2D& triangle);
  // Cells end at it.
  void OverlaySegment(const QORMathPoint2D& a, const QORMathPoint2D& b);

  QORVisHeldList<QORVisTriangle2D> Triangulate() const;

 private:
  using Outline = std::vector<QORMathPoint2D>;  // counter-clockwise
  struct Cell {
    Outline outline;
    QORVisTriangle2D::Covers covers;
  };

  std::vector<Cell> _cells;
};
