#pragma once

#include <memory>
#include <vector>

#include "geometry/QOR3DViewport.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORPlaneCut.h"

class l_QORVisClippingSectionsFilter;
class l_QORVisClippingSphereFilter;
class l_QORVisClippingVolumesFilter;
class l_QORVisCurveClippingFilter;

// What is cut away around an element, by any number of planes, sections, volumes, spheres and curves: the one
// place that tells whether a point is kept. Each traversal has its own, in which filters come and go. They
// must not change meanwhile.
class QOR_EXPORT QORCuts {
 public:
  // In the flags of volumes, spheres and curves: they don't cut what an annotation marks as uncut. Sections
  // never do, and planes have VisClipPlaneDesc::SparesUncut.
  static constexpr unsigned SparesUncut = 0x10;

  QORCuts() = default;
  QORCuts(const QOR3DViewport& planes) { AddPlanes(planes, false, false); }

  // Most filters spare what is painted over everything, and some what an annotation marks as uncut.
  void AddPlanes(const QOR3DViewport& planes, bool cutsOverlays, bool sparesUncut);
  void ClearPlanes() { _planes.clear(); }
  // The matrix places the filter's bag. Each filter ends its last place.
  void Push(const l_QORVisClippingSectionsFilter& letter, const QOR4x4Matrix& placement);
  void Push(const l_QORVisClippingVolumesFilter& letter, const QOR4x4Matrix& placement);
  void Push(const l_QORVisClippingSphereFilter& letter, const QOR4x4Matrix& placement);
  void Push(const l_QORVisCurveClippingFilter& letter, const QOR4x4Matrix& placement);
  void Pop(const void* letter);
  void Clear();
  // All that others cut, or only of what is painted over everything, or marked as uncut.
  void Add(const QORCuts& others, bool ofOverlays = false, bool ofUncut = false);
  // From now on points are those of a frame that the matrix places.
  void MoveInto(const QOR4x4Matrix& frame);

  bool IsEmpty() const { return _planes.empty() && _regions.empty(); }
  bool IsOnlyPlanes() const { return _regions.empty(); }
  bool Keeps(const QORMathPoint& point) const { return IsInsidePlanes(point) && IsInRegions(point); }
  // The same of a point on a triangle.
  bool Keeps(const QORMathPoint& point, const QORMathPoint& corner, const QORMathVector& toSecond,
             const QORMathVector& toThird, bool isOfSolid) const;
  // Shortens the segment to a piece that is kept, the one nearest to its middle; false when there is none.
  // Where more than planes cut, it is followed in small steps.
  bool ClipSegment(QORMathPoint& a, QORMathPoint& b) const;

  // What planes alone leave is convex, and so can be computed.
  bool IsInsidePlanes(const QORMathPoint& point) const;
  bool ClipByPlanes(QORMathPoint& a, QORMathPoint& b) const;
  void ForEachPlane(auto&& visit) const {
    for (const Plane& plane : _planes) visit(plane.cut);
  }
  // What all others leave.
  bool IsInRegions(const QORMathPoint& point) const;

 private:
  class Region;
  class Sections;
  class Volumes;
  class Spheres;
  class Curves;
  struct Plane {
    QORPlaneCut cut;
    bool cutsOverlays, sparesUncut;
  };
  struct PlacedRegion {
    const void* letter;
    std::shared_ptr<const Region> region;  // null keeps all
    QOR4x4Matrix toRegion;
    bool cutsOverlays, sparesUncut;
  };

  void Push(const auto& letter, std::shared_ptr<const Region> region, const QOR4x4Matrix& placement,
            bool sparesUncut);

  std::vector<Plane> _planes;
  std::vector<PlacedRegion> _regions;
};
