#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "Math/QORMathPoint.h"

struct QOROutlineView;
struct QORViz3DFaceView;

// The triangles of a rep, which way they face, and the edges where they meet. A triangle without area has no
// edge: its neighbours meet across it.
//
// The first view adds all faces and builds the edges; later ones turn the faces.
class QOROutlineTable {
 public:
  static constexpr int None = -1;

  void AddFace(const float* vertices, unsigned vertexCount, const QORViz3DFaceView& face,
               const QOROutlineView& view, const void* tag);
  // False when the face with this number was another one.
  bool TurnFace(size_t number, const float* vertices, unsigned vertexCount, const QORViz3DFaceView& face,
                const QOROutlineView& view, const void* tag);
  void DropFacesFrom(size_t number);
  size_t GetFaceCount() const { return _faces.size(); }

  // Points that rounding may have parted become one, if they lie closer than the resolution in this scale.
  void Build(float toleranceScale);
  bool IsBuilt() const { return _isBuilt; }

  struct Edge {
    int triangles[2];  // with area, which may reach beyond the edge; the second may be None
    int points[2];     // the lower one first, unless the triangles are opposed
    // Whether their corners run in opposite directions, so that they show different sides of one surface.
    bool IsOpposed() const { return points[0] > points[1]; }
  };
  std::span<const Edge> GetEdges(bool areOpposed) const {
    const std::span<const Edge> all(_edges);
    return areOpposed ? all.last(_opposedCount) : all.first(all.size() - _opposedCount);
  }

  const QORMathPointf& GetPoint(int point) const { return _points[point]; }
  bool IsFront(int triangle) const { return _isFront[triangle]; }
  const void* GetTag(int triangle) const;

 private:
  using Triangle = std::array<int, 3>;  // of points
  struct Face {
    const void* tag;
    size_t firstTriangle;
    uint64_t content;  // a hash of the triangles
  };
  struct Side;

  void WeldPoints(float toleranceScale);
  std::vector<uint8_t> FindSlivers() const;
  void FindEdges(const std::vector<uint8_t>& slivers);
  void AddEdges(int point, std::span<const Side> onEdge);
  std::span<Side> DropDoubles(int point, std::span<Side> onEdge, const std::vector<uint8_t>& slivers) const;
  void JoinAcrossSlivers(const std::vector<uint8_t>& slivers);

  std::vector<Face> _faces;
  std::vector<QORMathPointf> _points;
  std::vector<Triangle> _triangles;
  std::vector<uint8_t> _isFront;  // for each triangle

  std::vector<Edge> _edges;  // the opposed ones stand last
  size_t _opposedCount = 0;
  size_t _joints = 0;  // a hash of the triangles that have these edges, and of those without area
  bool _isBuilt = false;
};
