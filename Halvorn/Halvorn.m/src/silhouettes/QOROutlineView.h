#pragma once

#include "Math/QORMathPoint.h"
#include "Math/QORTolerance.h"

// How a rep is seen, in the frame of its vertices.
struct QOROutlineView {
  QORMathPointf eye;     // in perspective
  QORMathVectorf sight;  // otherwise
  bool isPerspective = false;

  // Of any length.
  QORMathVector GetSight(const QORMathPoint& point) const {
    return isPerspective ? point - QORMathPoint(eye) : QORMathVector(sight);
  }
  // Whether the front of what has this normal at the point is seen. By the angle, so that neither the size of
  // a triangle nor the distance of the eye counts.
  bool IsFront(const QORMathPoint& point, const QORMathVector& normal) const {
    const QORMathVector toPoint = GetSight(point);
    const double product = toPoint * normal;
    return product < 0 && product * product > QORGetDefaultTolerance().GetSquareEpsilon() *
                                                  toPoint.SquareNorm() * normal.SquareNorm();
  }
};
