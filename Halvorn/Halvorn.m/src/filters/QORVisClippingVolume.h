#pragma once

#include <vector>

#include "Math/QORMathPoint.h"

// A closed mesh of triangles that a filter clips with. A new volume has one reference.
class QOR_EXPORT QORVisClippingVolume {
 public:
  struct TriangleIndices {
    unsigned indices[3];
  };
  struct Triangle {
    QORMathDirection normal;  // against the right-hand rule
    unsigned indices[3];
  };

  // Null without triangles, and when one of them has no area or a corner that isn't among the points.
  static QORVisClippingVolume* Create(const QORMathPoint* points, unsigned pointCount,
                                      const TriangleIndices* triangles, unsigned triangleCount);
  QORVisClippingVolume(const QORVisClippingVolume&) = delete;
  QORVisClippingVolume& operator=(const QORVisClippingVolume&) = delete;
  void AddRef() { ++_references; }
  void Release();

  unsigned GetVerticesCount() const { return static_cast<unsigned>(_vertices.size()); }
  const QORMathPoint* GetVertices() const { return _vertices.data(); }
  unsigned GetTrianglesCount() const { return static_cast<unsigned>(_triangles.size()); }
  const Triangle* GetTriangles() const { return _triangles.data(); }

 protected:
  QORVisClippingVolume() = default;
  virtual ~QORVisClippingVolume();

 private:
  bool AddTriangle(const unsigned (&indices)[3]);

  std::vector<QORMathPoint> _vertices;
  std::vector<Triangle> _triangles;
  int _references = 1;
};
