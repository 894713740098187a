#pragma once

#include <map>

#include "sections/QORVisHeldList.h"
#include "sections/QORVisTriangle2D.h"
#include "sections/QORVisTriangle3D.h"

// A flat ring of shared vertices, on the screen or in space. It grows by the triangles that adjoin it, and is
// then cut into as few as its outline needs. Around a hole the ring runs there and back.
template <class Triangle>
class QOR_EXPORT QORVisSectionPolygon {
 public:
  using Vertex = typename Triangle::Vertex;
  using Triangles = QORVisHeldList<Triangle>;

  // The same area in fewer triangles. Only those with the same walls merge, and the new ones have these too.
  static Triangles MergeGroups(const Triangles& triangles);

  const QORVisHeldList<const Vertex>& GetVertices() const { return _ring; }
  // The first one gives the ring its turn. False for a later one that shares no edge with the ring.
  bool AddTriangle(const Triangle& triangle);
  // Drops vertices that aren't corners.
  void Simplify();
  // Appends the triangles, which turn as the ring does, and empties it. E_FAIL for fewer than three vertices.
  HRESULT Triangulate(Triangles& triangles);

 protected:
  QORVisHeldList<const Vertex> _ring;

 private:
  static void MergeTriangles(std::vector<Triangle*> group, Triangles& merged);

  const Vertex* At(int index) const { return _ring[index % _ring.Size()]; }
  void RemoveSpikes();
  // Positive where the way from a over b to c turns as the ring does.
  double Turn(const Vertex* a, const Vertex* b, const Vertex* c) const;
  bool IsEar(int index) const;

  QORMathVector _normal;  // that of its largest triangle; along z on the screen
};

using QORVisSectionPolygon2D = QORVisSectionPolygon<QORVisTriangle2D>;

class QOR_EXPORT QORVisSectionPolygon3D : public QORVisSectionPolygon<QORVisTriangle3D> {
 public:
  // The points that one plane has put on edges, so that neighbouring polygons share them.
  using Intersections = std::map<std::pair<const Vertex*, const Vertex*>, QORVisHeldList<const Vertex>>;

  // Keeps what has normal * point + offset <= 0 of a convex ring.
  void CutWithPlane(const QORMathVector& normal, double offset, Intersections& intersections);
};
