#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "System/QORExport.h"

class QOR3DLineGP;
class QOR3DViewpoint;
class QORRender;
struct QORViz3DFaceView;

// Finds the silhouette of a tessellated rep: the edges where a triangle that faces the viewer meets one that
// faces away and, unless that is switched off, those with one triangle only. Neighbours whose corners run in
// opposite directions face as if one of them were turned over.
//
// For each view: SetViewingParameters, AddTesselation for each face, ComputeOutlines, GetOutlines. The first
// view builds a table of edges. As long as the same faces come in the same order, later ones only look which
// way the triangles face; the first face that differs makes a new table.
class QOR_EXPORT QOROutlineBuilder {
 public:
  QOROutlineBuilder();
  QOROutlineBuilder(const QOROutlineBuilder&) = delete;
  QOROutlineBuilder& operator=(const QOROutlineBuilder&) = delete;
  virtual ~QOROutlineBuilder();

  // In the frame of the vertices. The eye counts in perspective, the direction otherwise.
  void SetViewingParameters(const float eye[3], const float sight[3], int perspective);
  // What the render looks through, with its scale of tolerances and the size of its pixels.
  void SetView(QORRender& render, const QOR3DViewpoint& viewpoint);
  void SetToleranceScale(float scale) { _toleranceScale = scale; }
  void SetBoundaryBarMode(char on) { _showsBoundary = on != 0; }

  // Triangles with an index beyond the vertices, with a vertex that isn't finite, are left out. The
  // tag comes back with the segments.
  void AddTesselation(const float* vertices, unsigned vertexCount, const QORViz3DFaceView& face,
                      const void* tag);
  // The same with indices that are places in the array of floats. Strips and fans lie back to back.
  void AddTesselation(const float* vertices, const int* triangles, int triangleCount, const int* strips,
                      const int* stripLengths, int stripCount, const int* fans, const int* fanLengths,
                      int fanCount, const void* tag);
  // Whether there were any in this view. Without them the outlines of the last one are computed again.
  bool HasFaces() const { return _nextFace != 0; }
  virtual void ComputeOutlines();

  // Six floats and the tags of the two faces for each segment; the second is null at a free edge. They are
  // the builder's, until it computes or clears outlines again.
  void GetOutlines(const float*& points, int& count, const void* const*& tags) const;
  // In the current attributes.
  void DrawOutlines(QORRender& render) const;
  // One primitive with all segments, or chains of them, along which dashes run on. They are the caller's.
  std::vector<QOR3DLineGP*> MakeOutlines(bool asChains) const;
  void ClearOutlines();
  // After an edit of the shape. The edges stay, for the case that triangles meet as before.
  void DropFaces();
  // Frees the table of edges.
  void ClearOutlinesTables();

 protected:
  // From the eye to the point, of any length.
  void SightVector(const float point[3], float sight[3]) const;
  // Not normalised.
  static void TriangleNormalDirection(const float a[3], const float b[3], const float c[3], float normal[3]);
  // Whether the viewer sees the front of what has this normal at the point.
  bool IsFront(const float point[3], const float normal[3]) const;
  void AddSegment(const float a[3], const float b[3], const void* tagA = nullptr, const void* tagB = nullptr);

 private:
  static constexpr int None = -1;
  using Point = std::array<float, 3>;
  using Triangle = std::array<int, 3>;  // of points

  struct Face {
    const void* tag;
    size_t firstTriangle;
    uint64_t content;  // a hash of the triangles
  };
  struct Edge {
    int triangles[2];  // the second may be None
    int points[2];     // the lower one first, unless the triangles are opposed
    // Whether their corners run in opposite directions, so that they show different sides of one surface.
    bool IsOpposed() const { return points[0] > points[1]; }
  };

  // A triangle without area, and the one that it follows.
  struct Sliver {
    int triangle, neighbour;
    bool isOpposed;
  };

  // Where faces meet at an angle, with the directions that these face.
  struct Corner {
    int edge;
    float normals[2][3];
  };

  struct Table {
    std::vector<Face> faces;
    std::vector<Point> points;
    std::vector<Triangle> triangles;
    std::vector<uint8_t> isFront;  // for each triangle
    std::vector<Edge> edges;       // once it is built; the opposed ones stand last
    size_t opposedCount = 0;
    size_t joints = 0;  // a hash of the triangles that have these edges
    std::vector<Sliver> slivers;
    std::vector<Corner> corners;
    float size[3] = {};
    bool isBuilt = false;
  };

  // Calls `f` with the corners of each sound triangle and whether it is seen from its front.
  void ForEachTriangle(const float* vertices, unsigned vertexCount, const QORViz3DFaceView& face,
                       auto f) const;
  enum Facing : int8_t { Away, Towards, Unsound };
  Facing GetFacing(const float a[3], const float b[3], const float c[3]) const;
  Facing LookClosely(const float a[3], const float b[3], const float c[3]) const;
  bool TakeOtherTable(const float* vertices, unsigned vertexCount, const QORViz3DFaceView& view);
  void DropFacesFrom(size_t face);
  bool TurnFace(const float* vertices, unsigned vertexCount, const QORViz3DFaceView& view);
  void WeldPoints();
  void FindEdges();
  void FindSlivers();
  void FindCorners();
  bool IsOutline(const Edge& edge, bool isOpposed) const;
  std::vector<char> FindPointsOnOutlines() const;  // a flag for each point
  void AddEndsBeforeNarrowFaces();
  void BuildTable();
  const void* GetTag(int triangle) const;
  std::vector<QOR3DLineGP*> MakeChains() const;

  float _eye[3] = {};
  float _sight[3] = {};
  bool _isPerspective = false;
  bool _showsBoundary = true;
  float _toleranceScale = 1;
  float _pixelSize = 0;  // in perspective at a distance of 1; 0 when nobody told

  Table _table;
  // Of a rep that is seen at several levels of detail; the last one used comes first.
  std::vector<Table> _otherTables;
  size_t _nextFace = 0;  // the one that AddTesselation gets next in this view

  std::vector<float> _segments;
  std::vector<const void*> _tags;
};
