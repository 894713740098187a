/*
 * Tells whether triangles, fans, strips and polylines touch a box of any orientation, and derives
 * such boxes and their bounds. The primitive tests build a Box over the caller's arrays and bring
 * the vertices into its frame, where its centre is the origin and its faces are square to the
 * axes. There each vertex gets a side number per axis, which settles the cheap cases. What is left
 * is decided by cutting edges with faces and, for triangles, the edges of the box with the
 * triangle.
 */
#include "geometry/QORIntersectBox.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "Math/QORTolerance.h"
#include "geometry/QOR4x4Matrix.h"

namespace {

float Dot(const float* a, const float* b) {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

// A vertex in the frame of the box, and on which side it lies beyond it on each axis.
struct LocalPoint {
  // Lengths along the three axes of the box, measured from its centre.
  float at[3];
  // -1 beyond the low face, 1 beyond the high one, 0 between them, where the tolerance still
  // counts as between.
  int side[3];

  bool IsInside() const { return side[0] == 0 && side[1] == 0 && side[2] == 0; }
};

// Holds only pointers to the centre, axes, half sizes and matrix, so these must outlive it; the
// functions below make one on the stack for a single call.
class Box {
 public:
  Box(const float* center, const float* axes, const float* half, const QOR4x4Matrix* matrix, float tolerance)
      : _center(center), _axes(axes), _half(half), _matrix(matrix), _tolerance(tolerance) {}

  // The matrix comes before the shift to the centre. The dot products are lengths along the axes
  // only because the axes have length 1.
  LocalPoint ToLocal(const float* p) const {
    QORMathPointf point(p[0], p[1], p[2]);
    if (_matrix) _matrix->multiply(point);
    const float offset[] = {point.x - _center[0], point.y - _center[1], point.z - _center[2]};
    const float at[] = {Dot(offset, _axes), Dot(offset, _axes + 3), Dot(offset, _axes + 6)};
    return Classify(at);
  }

  // Also takes points that are already in the frame of the box, as a QORTriangleBoxState keeps
  // them; their sides are then worked out anew with the tolerance of this call.
  LocalPoint Classify(const float* at) const {
    LocalPoint local;
    for (int k = 0; k < 3; ++k) {
      local.at[k] = at[k];
      const float limit = _half[k] + _tolerance;
      // The second comparison yields 0 or 1. With a half size of 2 and a tolerance of 0.1, -2.05
      // gives 0, -2.2 gives -1 and 2.2 gives 1.
      local.side[k] = local.at[k] < -limit ? -1 : local.at[k] > limit;
    }
    return local;
  }

  bool TouchesSegment(const LocalPoint& a, const LocalPoint& b) const {
    for (int k = 0; k < 3; ++k) {
      // Two ends beyond the same face leave nothing of the segment that could reach the box. Ends
      // beyond different faces prove nothing yet.
      if (a.side[k] != 0 && a.side[k] == b.side[k]) return false;
    }
    return a.IsInside() || b.IsInside() || EdgeCrossesFace(a, b);
  }

  bool TouchesTriangle(const LocalPoint& a, const LocalPoint& b, const LocalPoint& c) const {
    for (int k = 0; k < 3; ++k) {
      if (a.side[k] != 0 && a.side[k] == b.side[k] && a.side[k] == c.side[k]) return false;
    }
    // In order of cost: a corner inside, an edge through a face, and last a triangle so large that
    // its corners and edges all stay outside while an edge of the box pierces it.
    return a.IsInside() || b.IsInside() || c.IsInside() || EdgeCrossesFace(a, b) || EdgeCrossesFace(b, c) ||
           EdgeCrossesFace(c, a) || BoxEdgeCrosses(a, b, c);
  }

  // A quick test of many vertices at once. It can't tell for those that a matrix moves.
  bool MayTouch(const float* vertices, int count, const void* indices, int indexType) const {
    if (_matrix) return true;
    float bounds[6];
    // These bounds enclose the turned box and are often larger than it, so a no is final but a yes
    // still needs the exact test.
    QORComputeBoxBounds(_center, _axes, _half, bounds);
    return QORVerticesOverlapBounds(vertices, count, indices, indexType, bounds, _tolerance);
  }

 private:
  // The least square of a divisor that the tests below accept, both for the length of an edge
  // along an axis and for a difference of plane values.
  static float SmallestSquare() {
    return static_cast<float>(1e6 * QORGetDefaultTolerance().GetDeterminant());
  }

  // Cuts the edge with the planes of the six faces and looks whether the cut lies within the face,
  // that is, within the limits of the other two axes.
  bool EdgeCrossesFace(const LocalPoint& a, const LocalPoint& b) const {
    for (int k = 0; k < 3; ++k) {
      const float length = b.at[k] - a.at[k];
      if (length * length < SmallestSquare()) continue;
      for (const int face : {-1, 1}) {
        // A face plane is crossed only when exactly one end lies beyond it; with both or neither
        // beyond, there is no cut to look at.
        if ((a.side[k] == face) == (b.side[k] == face)) continue;
        // The fraction of the way from a to b. With a half size of 1, a at -3 and b at 1, the low
        // face is met at (-1 + 3) / 4 = 0.5.
        const float along = (face * _half[k] - a.at[k]) / length;
        if (IsWithin(a, b, along, (k + 1) % 3) && IsWithin(a, b, along, (k + 2) % 3)) return true;
      }
    }
    return false;
  }

  bool IsWithin(const LocalPoint& a, const LocalPoint& b, float along, int axis) const {
    return std::abs(a.at[axis] + (b.at[axis] - a.at[axis]) * along) <= _half[axis] + _tolerance;
  }

  // For a triangle whose own edges miss the box.
  bool BoxEdgeCrosses(const LocalPoint& a, const LocalPoint& b, const LocalPoint& c) const {
    // Cuts each of the twelve box edges with the plane of the triangle and asks whether the cut
    // lies inside the triangle. The normal is the cross product of two sides and isn't brought to
    // length 1, as only signs and ratios of it are used.
    const LocalPoint* const corners[] = {&a, &b, &c};
    float e0[3], e1[3];
    for (int k = 0; k < 3; ++k) {
      e0[k] = b.at[k] - a.at[k];
      e1[k] = c.at[k] - b.at[k];
    }
    const float normal[] = {e0[1] * e1[2] - e0[2] * e1[1], e0[2] * e1[0] - e0[0] * e1[2],
                            e0[0] * e1[1] - e0[1] * e1[0]};
    // The axis with the greatest part of the normal. Leaving it out projects the triangle onto the
    // other two with the largest area, so the inside test below is least prone to rounding.
    int drop = 0;
    for (int k = 1; k < 3; ++k) {
      if (std::abs(normal[k]) > std::abs(normal[drop])) drop = k;
    }

    // Some corners beyond the face but not all. A triangle that doesn't straddle both faces that
    // meet in a box edge can't be pierced by it.
    const auto isStraddled = [&](int axis, int face) {
      const int beyond = (a.side[axis] == face) + (b.side[axis] == face) + (c.side[axis] == face);
      return beyond == 1 || beyond == 2;
    };
    const auto isInTriangle = [&](const float* p) {
      const int u = (drop + 1) % 3, v = (drop + 2) % 3;
      for (int i = 0; i < 3; ++i) {
        const float *const from = corners[i]->at, *const to = corners[(i + 1) % 3]->at;
        const float cross = (to[u] - from[u]) * (p[v] - from[v]) - (to[v] - from[v]) * (p[u] - from[u]);
        // The cross product is positive to the left of a side. Seen along an axis where the normal
        // is negative the corners run the other way round, so the sign is turned; either winding
        // works, and a point on a side counts as inside.
        if (cross * (normal[drop] < 0 ? -1 : 1) < 0) return false;
      }
      return true;
    };

    // k is the axis that the box edge runs along; m and n are the other two, on which it has fixed
    // coordinates.
    for (int k = 0; k < 3; ++k) {
      const int m = (k + 1) % 3, n = (k + 2) % 3;
      for (int signs = 0; signs < 4; ++signs) {
        // The two bits of signs pick one of the four parallel edges: 0 is low m and low n, 1 is
        // high m and low n, 2 is low m and high n, 3 is high in both.
        const int faceM = signs & 1 ? 1 : -1, faceN = signs & 2 ? 1 : -1;
        if (!isStraddled(m, faceM) || !isStraddled(n, faceN)) continue;
        float p[3];
        p[m] = faceM * _half[m];
        p[n] = faceN * _half[n];
        const float rest = normal[m] * (p[m] - a.at[m]) + normal[n] * (p[n] - a.at[n]);
        // The plane equation of the triangle at the low and the high end of the box edge; rest is
        // the part that both ends share.
        const float f0 = rest + normal[k] * (-_half[k] - a.at[k]);
        const float f1 = rest + normal[k] * (_half[k] - a.at[k]);
        // Both ends strictly on one side of the plane: the edge doesn't reach it. An end exactly
        // in the plane goes on.
        if ((f0 < 0 && f1 < 0) || (f0 > 0 && f1 > 0)) continue;
        const float range = f0 - f1;
        // With f0 = -1 and f1 = 3 the cut lies at -1 / -4 = 0.25 of the edge, so p[k] is -0.5
        // times the half size. An edge that runs almost within the plane has no clear cut, and its
        // middle stands for it.
        const float along = range * range > SmallestSquare() ? f0 / range : 0.5f;
        p[k] = (2 * along - 1) * _half[k];
        if (isInTriangle(p)) return true;
      }
    }
    return false;
  }

  const float* _center;
  const float* _axes;
  const float* _half;
  const QOR4x4Matrix* _matrix;
  float _tolerance;
};

// Calls `test` with a function that yields vertex i, whatever the indices are.
template <class Test>
int WithVertices(const float* vertices, const void* indices, int indexType, int64_t stride,
                 const Test& test) {
  // The stride counts only with indices; without them vertices are three floats apart. Both
  // offsets are formed in 64 bits, so large arrays don't overflow an int.
  if (!indices) return test([=](int i) { return vertices + 3 * int64_t{i}; });
  const auto indexed = [&](const auto* index) {
    return test([=](int i) { return vertices + stride * index[i]; });
  };
  switch (indexType) {
    case 0:
      return indexed(static_cast<const uint8_t*>(indices));
    case 1:
      return indexed(static_cast<const uint16_t*>(indices));
    case 2:
      return indexed(static_cast<const uint32_t*>(indices));
    default:
      // An unknown index type reads nothing and answers 0, which the callers pass on as no
      // contact.
      return 0;
  }
}

int TouchesFanOrStrip(const Box& box, bool isStrip, const float* vertices, int count, const void* indices,
                      int indexType) {
  // The check of the count must come first, as the first two vertices are read before the loop.
  if (count < 3 || !box.MayTouch(vertices, count, indices, indexType)) return 0;
  return WithVertices(vertices, indices, indexType, 1, [&](const auto& vertex) {
    LocalPoint first = box.ToLocal(vertex(0));
    LocalPoint second = box.ToLocal(vertex(1));
    for (int i = 2; i < count; ++i) {
      const LocalPoint third = box.ToLocal(vertex(i));
      if (box.TouchesTriangle(first, second, third)) return 1;
      // A fan keeps vertex 0, giving 0 1 2, 0 2 3, while a strip moves on, giving 0 1 2, 1 2 3.
      // Each vertex is brought into the frame once. The reversed winding of every other strip
      // triangle doesn't matter to the test.
      if (isStrip) first = second;
      second = third;
    }
    return 0;
  });
}

}  // namespace

void QORComputeBoxBounds(const float* center, const float* axes, const float* halfSizes, float* bounds) {
  for (int k = 0; k < 3; ++k) {
    // The reach of the box along a world axis is the sum of what its three half axes contribute.
    // Half sizes 2, 1, 1 turned by 45 degrees about z reach 1.41 + 0.71 = 2.12 in x.
    const float extent = std::abs(halfSizes[0] * axes[k]) + std::abs(halfSizes[1] * axes[3 + k]) +
                         std::abs(halfSizes[2] * axes[6 + k]);
    bounds[2 * k] = center[k] - extent;
    bounds[2 * k + 1] = center[k] + extent;
  }
}

int QORComputeBoxExtents(const float* corners, const float* center, const float* axes, float* halfSizes,
                         float& spread) {
  // Only the corner at index 7 is read. The absolute values below make it irrelevant which corner
  // of the box that is.
  const QORMathVectorf diagonal = QORMathPointf(corners + 3 * 7) - QORMathPointf(center);
  for (int k = 0; k < 3; ++k) halfSizes[k] = std::abs(diagonal * QORMathVectorf(axes + 3 * k));
  spread = 0;
  return 0;
}

// Positive for a right-handed triple, negative for a left-handed one;
// QORIntersectParallelepipedBox orders its axes by this sign.
float QORTripleProduct(const float* u, const float* v, const float* w) {
  return QORMathVectorf(u) * (QORMathVectorf(v) ^ QORMathVectorf(w));
}

int QORVerticesOverlapBounds(const float* vertices, int count, const void* indices, int indexType,
                             const float* bounds, float tolerance) {
  return WithVertices(vertices, indices, indexType, 1, [&](const auto& vertex) {
    for (int k = 0; k < 3; ++k) {
      const float low = bounds[2 * k] - tolerance, high = bounds[2 * k + 1] + tolerance;
      // Both start out true and the loop ends once both have fallen. With a count of 0 they stay
      // true, so no vertices means no overlap.
      bool allBelow = true, allAbove = true;
      for (int i = 0; i < count && (allBelow || allAbove); ++i) {
        allBelow &= vertex(i)[k] < low;
        allAbove &= vertex(i)[k] > high;
      }
      if (allBelow || allAbove) return 0;
    }
    return 1;
  });
}

// Call it for the triangles of one fan or strip in order, with the same box and matrix. Once the
// state is valid, the first two corners of the triangle are ignored and taken from it; clear
// isValid before a new fan or strip. Without a state every corner is transformed.
int QORIntersectTriangleBoxCached(const float* center, const float* axes, const float* halfSizes,
                                  const float* triangle, const QOR4x4Matrix* matrix, float tolerance,
                                  QORTriangleBoxState* state) {
  const Box box(center, axes, halfSizes, matrix, tolerance);
  const auto common = [&](int i) {
    return state && state->isValid ? box.Classify(state->shared[i]) : box.ToLocal(triangle + 3 * i);
  };
  const LocalPoint a = common(0), b = common(1), c = box.ToLocal(triangle + 6);
  if (state) {
    // A strip hands on its last two corners, a fan its first and last. This happens before the
    // test, so the chain goes on whatever the answer is.
    std::copy_n(state->isStrip ? b.at : a.at, 3, state->shared[0]);
    std::copy_n(c.at, 3, state->shared[1]);
    state->isValid = 1;
  }
  return box.TouchesTriangle(a, b, c);
}

int QORIntersectTriangleBox(const float* center, const float* axes, const float* halfSizes,
                            const float* triangle, const QOR4x4Matrix* matrix, float tolerance) {
  return QORIntersectTriangleBoxCached(center, axes, halfSizes, triangle, matrix, tolerance, nullptr);
}

int QORIntersectTriangleFanBox(const float* center, const float* axes, const float* halfSizes,
                               const float* vertices, int count, const void* indices, int indexType,
                               const QOR4x4Matrix* matrix, float tolerance) {
  const Box box(center, axes, halfSizes, matrix, tolerance);
  return TouchesFanOrStrip(box, false, vertices, count, indices, indexType);
}

int QORIntersectTriangleStripBox(const float* center, const float* axes, const float* halfSizes,
                                 const float* vertices, int count, const void* indices, int indexType,
                                 const QOR4x4Matrix* matrix, float tolerance) {
  const Box box(center, axes, halfSizes, matrix, tolerance);
  return TouchesFanOrStrip(box, true, vertices, count, indices, indexType);
}

int QORIntersectPolylineBox(const float* center, const float* axes, const float* halfSizes,
                            const float* vertices, int count, int segmentsLeftOut, const void* indices,
                            int indexType, int stride, const QOR4x4Matrix* matrix, float tolerance) {
  // The first vertex is read ahead of the loop, and the count is a divisor in it.
  if (count < 1) return 0;
  const Box box(center, axes, halfSizes, matrix, tolerance);
  return WithVertices(vertices, indices, indexType, stride, [&](const auto& vertex) {
    LocalPoint from = box.ToLocal(vertex(0));
    // Four vertices make four segments when closed, the last from 3 back to 0, and three when
    // open. A single closed vertex is tested as a point.
    for (int i = 0; i < count - segmentsLeftOut; ++i) {
      const LocalPoint to = box.ToLocal(vertex((i + 1) % count));
      if (box.TouchesSegment(from, to)) return 1;
      from = to;
    }
    return 0;
  });
}

// Pairs the six faces by opposite normals, makes one axis from each pair and checks that the axes
// are at right angles. The outputs are written only after all checks have passed.
int QORIntersectParallelepipedBox(const float* points, const float* normals, int unitNormals, float* center,
                                  float* axes, float* halfSizes) {
  const QORTolerance& tolerance = QORGetDefaultTolerance();
  QORMathVectorf normal[6];
  for (int i = 0; i < 6; ++i) {
    normal[i] = QORMathVectorf(normals[3 * i], normals[3 * i + 1], normals[3 * i + 2]);
    if (unitNormals) continue;
    const float square = normal[i].SquareNorm();
    // Written as a negation so that a square that is not a number is refused too.
    if (!(square > 1000 * tolerance.GetSquareEpsilon())) return 0;
    normal[i] /= std::sqrt(square);
  }

  // Opposite faces have opposite normals.
  int partner[6] = {-1, -1, -1, -1, -1, -1};
  int chosen[3];
  int pairs = 0;
  for (int i = 0; i < 6; ++i) {
    if (partner[i] >= 0) continue;
    int best = -1;
    for (int j = i + 1; j < 6; ++j) {
      // For exactly opposite unit normals the sum is zero, so the least sum finds the partner. A
      // free one is always left, since faces are taken off two at a time.
      if (partner[j] < 0 &&
          (best < 0 || (normal[i] + normal[j]).SquareNorm() < (normal[i] + normal[best]).SquareNorm()))
        best = j;
    }
    partner[i] = best;
    partner[best] = i;
    chosen[pairs++] = i;
  }
  // Swapping two entries changes only the order of the axes, so each keeps its own pair of faces
  // while the frame becomes right-handed.
  if (QORTripleProduct(&normal[chosen[0]].x, &normal[chosen[1]].x, &normal[chosen[2]].x) < 0)
    std::swap(chosen[1], chosen[2]);

  QORMathVectorf axis[3];
  for (int k = 0; k < 3; ++k) {
    // The difference evens out small deviations between the two normals. It has length 2 for exact
    // opposites and vanishes for equal ones, which are refused.
    axis[k] = normal[chosen[k]] - normal[partner[chosen[k]]];
    const float length = axis[k].Norm();
    if (!(length >= tolerance.GetEpsilon())) return 0;
    axis[k] /= length;
  }
  for (int k = 0; k < 3; ++k) {
    // The cosine may be 0.001 at most, about 0.06 degrees off a right angle.
    if (!(std::abs(axis[k] * axis[(k + 1) % 3]) <= 0.001f)) return 0;
  }

  // In a rectangular box each pair of faces bounds one axis on its own.
  float middle[3];
  for (int k = 0; k < 3; ++k) {
    const auto distance = [&](int face) {
      return axis[k] * QORMathVectorf(points[3 * face], points[3 * face + 1], points[3 * face + 2]);
    };
    // Where the two planes lie along the axis, counted from the world origin. With 5 and 1 the
    // middle is 3 and the half size 2; the absolute value also covers normals that point inwards.
    const float high = distance(chosen[k]), low = distance(partner[chosen[k]]);
    middle[k] = (high + low) / 2;
    halfSizes[k] = std::abs(high - low) / 2;
    for (int c = 0; c < 3; ++c) axes[3 * k + c] = axis[k][c];
  }
  for (int c = 0; c < 3; ++c) {
    // The three middles are coordinates in the frame of the axes; adding them up along the axes is
    // right only because these are perpendicular.
    center[c] = middle[0] * axis[0][c] + middle[1] * axis[1][c] + middle[2] * axis[2][c];
  }
  return 1;
}
