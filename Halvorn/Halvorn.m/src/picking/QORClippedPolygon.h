/*
 * Cuts a triangle down by half-spaces, one plane after another, and holds the convex corners that
 * remain. Both public ways to clip end in the private Clip, which measures each corner's height
 * over a plane and drops what lies above 0. ClipByPlanes belongs before Move: it judges by the
 * triangle as it came, which Move leaves untransformed.
 */
#pragma once

#include <algorithm>
#include <optional>
#include <utility>

#include "filters/QORCuts.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/VisPolygonAlgorithms.h"

// What planes keep of a flat, convex polygon. It begins as a triangle.
class QORClippedPolygon {
 public:
  // A plane adds one corner at most.
  static constexpr int MaxCorners = 3 + 2 * QOR3DViewport::MaxPlanes;

  QORClippedPolygon(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c)
      : _triangle{Corner(a), Corner(b), Corner(c)}, _count(3) {
    std::copy_n(_triangle, 3, _corners);
  }

  void Clip(const QOR3DViewport& planes) {
    const auto isInside = [&](const Corner& p) { return planes.IsInside(QORMathPoint(p), 0) != 0; };
    // The bounds are convex, so when all corners are inside no plane can cut; an empty polygon
    // returns here too.
    if (std::all_of(_corners, _corners + _count, isInside)) return;
    double a[QOR3DViewport::MaxPlanes], b[QOR3DViewport::MaxPlanes], c[QOR3DViewport::MaxPlanes],
        d[QOR3DViewport::MaxPlanes];
    int count = QOR3DViewport::MaxPlanes;
    planes.GetPlanesEquation(a, b, c, d, count);
    for (int i = 0; i < count; ++i) Clip(QORMathVector(a[i], b[i], c[i]), d[i]);
  }
  void ClipByPlanes(const QORCuts& cuts, bool isOfSolid) {
    const Corner &a = _triangle[0], &b = _triangle[1], &c = _triangle[2];
    cuts.ForEachPlane([&](const QORPlaneCut& plane) {
      const std::optional<bool> isKept = plane.KeepsFlat(&a.x, &b.x, &c.x, isOfSolid);
      // No value means that the plane has to cut. Clip drops positive heights, hence the signs:
      // for the normal (0, 0, 1) and offset -2 the height is 2 - z, so z = 5 stays and z = 0 goes.
      if (!isKept)
        Clip(-plane.GetNormal(), -plane.GetEquation()[3]);
      else if (!*isKept)
        _count = 0;
    });
  }

  void Move(const QOR4x4Matrix& matrix) {
    for (int i = 0; i < _count; ++i) _corners[i] = Corner(matrix * _corners[i]);
  }

  int GetCount() const { return _count; }
  // Wraps round, so that the index after the last corner gives the first; the polygon must not be
  // empty, as i % 0 is undefined.
  QORMathPoint operator[](int i) const { return _corners[i % _count]; }

 private:
  // Only those in use are ever set.
  struct Corner {
    Corner() {}
    explicit Corner(const QORMathPoint& p) : x(p.x), y(p.y), z(p.z) {}
    operator QORMathPoint() const { return {x, y, z}; }

    double x, y, z;
  };

  void Clip(const QORMathVector& normal, double offset) {
    struct Placed {
      Corner corner;
      double height;
      operator QORMathPoint() const { return corner; }
    };
    // A copy, since the cut writes _corners anew from index 0 while the old corners are still
    // being read.
    Placed placed[MaxCorners];
    bool isCut = false;
    for (int i = 0; i < _count; ++i) {
      const QORMathPoint p = _corners[i];
      placed[i].corner = _corners[i];
      placed[i].height = normal * QORMathVector(p) + offset;
      isCut |= placed[i].height > 0;
    }
    if (!isCut) return;  // most planes cut nothing away
    VisPolygonAlgorithms::AppendCut(
        placed, static_cast<size_t>(std::exchange(_count, 0)), [](const Placed& p) { return p.height; },
        [](const QORMathPoint& p, const QORMathPoint& q, double t) { return p + (q - p) * t; },
        // Rounding may make the polygon hollow, and add corners where none can be.
        [this](const QORMathPoint& p) {
          if (_count < MaxCorners) _corners[_count++] = Corner(p);
        });
  }

  Corner _triangle[3];  // as it came
  Corner _corners[MaxCorners];
  int _count;
};
