#pragma once

#include <algorithm>
#include <limits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "filters/QORVisClippingVolumeBoundingBoxf.h"
#include "filters/QORVisClippingVolumeRecords.h"

class QORVisClippingVolume;

// A clipping volume in its unit box, prepared to tell how far a point is from its surface, and on which side.
// The normal of the nearest face, edge or vertex tells the side; all point inwards.
class QOR_EXPORT QORVisClippingVolumeAdditionalData {
 public:
  using Point = VKL::vTPoint3<float>;
  using Vector = VKL::vTVec3<float>;

  // The three records are saved as they are.
  struct Vertex {
    Point position;
    Vector normal;
  };
  struct Triangle {
    Vector normal;
    uint32_t indices[3] = {};
    float inverseGram = 0;
  };
  class Edge {
   public:
    struct Hash {
      QOR_EXPORT uint64_t operator()(const Edge& edge) const;
    };

    Edge(uint32_t a, uint32_t b) : _first(std::min(a, b)), _second(std::max(a, b)) {}
    uint32_t First() const { return _first; }
    uint32_t Second() const { return _second; }
    friend auto operator<=>(const Edge&, const Edge&) = default;

   private:
    uint32_t _first, _second;
  };

  QORVisClippingVolumeAdditionalData() = default;
  explicit QORVisClippingVolumeAdditionalData(const QORVisClippingVolume& volume);

  const QORVisClippingVolumeBoundingBoxf& GetBox() const { return _box; }
  const std::vector<Vertex>& GetVertices() const { return _vertices; }
  const std::vector<Triangle>& GetTriangles() const { return _triangles; }

  // In the unit box, negative inside. It tries every triangle; an octree is much faster. The tolerance widens
  // the faces.
  float ComputeSignedDistance(const Point& point, float tolerance) const;

  // Appends.
  void GenerateTriangleListBuffers(std::vector<QORVisVertexData>& vertices,
                                   std::vector<QORVisTriangleData>& triangles) const;

  uint64_t GetRequiredBufferSizeForSave() const;
  bool SaveToBuffer(unsigned char* out) const;
  bool InitFromBuffer(const unsigned char* data, uint64_t size);

 private:
  friend class QORVisClippingVolumeOctree;

  // The nearest of the triangles tried so far.
  struct Nearest {
    float distance = std::numeric_limits<float>::max();
    bool isInside = false;

    float GetSignedDistance() const { return isInside ? -distance : distance; }
  };

  // Replaces what is farther.
  void ComputeSignedDistanceToTriangle(const Point& point, uint32_t index, float tolerance,
                                       Nearest& nearest) const;
  const Vector& GetEdgeNormal(const Triangle& triangle, int from, int to) const {
    return _edges.at({triangle.indices[from], triangle.indices[to]});
  }
  void AddTriangle(const Vector& normal, const unsigned (&indices)[3]);
  bool IsConsistent() const;

  std::vector<Triangle> _triangles;
  std::vector<Vertex> _vertices;
  std::unordered_map<Edge, Vector, Edge::Hash> _edges;
  QORVisClippingVolumeBoundingBoxf _box;
};
