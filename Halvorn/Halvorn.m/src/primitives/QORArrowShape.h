#pragma once

#include "Math/QORMathPoint.h"

// The lines of an arrow: a shaft, and a triangle of the given length in the plane that the side vector opens.
struct QORArrowShape {
  QORArrowShape(const QORMathPointf& start, const QORMathVectorf& direction, const QORMathVectorf& side,
                float shaft, float head) {
    const QORMathPointf base = start + direction * shaft;
    const QORMathVectorf half = side * (head / 5);
    points[0] = start;
    points[1] = points[5] = base;
    points[2] = base + half;
    points[3] = base + direction * head;
    points[4] = base - half;
    label = base + half * 3;
  }

  static constexpr int Count = 6;
  QORMathPointf points[Count];
  QORMathPointf label;  // beside the head: where its base line begins
};
