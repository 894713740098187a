#pragma once

#include <atomic>
#include <vector>

#include "filters/QORVisClippingVolume.h"

// The arrays of a QORVisClippingVolume. The setters serve its building: first the vertices, then the
// triangles.
class QOR_EXPORT l_QORVisClippingVolume {
 public:
  void AddRef() { ++_references; }
  void Release();

  // A new count forgets the content; fewer vertices also forget the triangles.
  void SetVerticesCount(unsigned count);
  bool SetVertex(unsigned index, const QORMathPoint& vertex);
  bool SetTrianglesCount(unsigned count);
  // False for an index out of range and for a triangle without area.
  bool SetTriangle(unsigned index, const unsigned corners[3]);

  unsigned GetVerticesCount() const { return static_cast<unsigned>(_vertices.size()); }
  const QORMathPoint* GetVertices() const { return _vertices.data(); }
  unsigned GetTrianglesCount() const { return static_cast<unsigned>(_triangles.size()); }
  const QORVisClippingVolume::Triangle* GetTriangles() const { return _triangles.data(); }

  // The sum of the whole words of 32 bits.
  static uint32_t BinarySum32(const void* data, size_t size);

 private:
  ~l_QORVisClippingVolume() = default;

  std::vector<QORMathPoint> _vertices;
  std::vector<QORVisClippingVolume::Triangle> _triangles;
  std::atomic<int> _references{1};
};
