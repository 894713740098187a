#pragma once

#include <atomic>
#include <cstdint>

#include "Math/QORMathPoint.h"
#include "System/QORSysTypes.h"

class l_QORVisClippingVolume;

// A closed mesh of triangles that a filter clips with; they turn counter-clockwise when seen from outside.
// It never changes. A new volume has one reference.
class QOR_EXPORT QORVisClippingVolume {
 public:
  struct TriangleIndices {
    unsigned indices[3];
  };
  struct Triangle {
    QORMathDirection normal;  // against the right-hand rule: inwards
    unsigned indices[3] = {};
    uint32_t padding = 0;  // check values cover it
  };
  // As the versions of exported data.
  enum CheckMode : unsigned { CheckBySum = 0, CheckByHash = 1 };

  // Null without triangles, and when one of them has no area or a corner that isn't among the points.
  static QORVisClippingVolume* Create(const QORMathPoint* points, unsigned pointCount,
                                      const TriangleIndices* triangles, unsigned triangleCount);
  // A copy shares the mesh.
  QORVisClippingVolume(const QORVisClippingVolume& other);
  QORVisClippingVolume& operator=(const QORVisClippingVolume& other);
  void AddRef() { ++_references; }
  void Release();

  unsigned GetVerticesCount() const;
  const QORMathPoint* GetVertices() const;
  unsigned GetTrianglesCount() const;
  const Triangle* GetTriangles() const;
  // E_INVALIDARG behind the last one.
  HRESULT GetVertex(unsigned index, QORMathPoint& vertex) const;
  HRESULT GetTriangle(unsigned index, Triangle& triangle) const;

  // The same for the same mesh in every process; 0 for an unknown mode.
  uint32_t ComputeCheckValue(unsigned mode) const;

 protected:
  QORVisClippingVolume();
  virtual ~QORVisClippingVolume();

  l_QORVisClippingVolume* GetLetter() const { return _letter; }

 private:
  l_QORVisClippingVolume* _letter;
  std::atomic<int> _references{1};  // filters may end on another thread
};
