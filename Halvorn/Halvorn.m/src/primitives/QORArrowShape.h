#pragma once

#include "Math/QORMathPoint.h"
#include "primitives/QORGPTypes.h"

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

  // Of the label, so that it stays off the arrow: the side vector points so far to the right and up.
  static QORAnchorPoint GetAnchor(float right, float up) {
    constexpr float Little = -0.1f;
    if (up < Little) return right < Little ? TOPRIGHT : TOPLEFT;
    return right < Little ? BASERIGHT : BASELEFT;
  }

  static constexpr int Count = 6;
  QORMathPointf points[Count];
  QORMathPointf label;  // beside the head
};
