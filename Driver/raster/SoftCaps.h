#pragma once

#include <span>
#include <vector>

#include "SoftPlane.h"
#include "SoftRaster.h"
#include "SoftShades.h"
#include "bounds/QORExtent.h"
#include "mesh/QORViz3DFace.h"

// Closes solids where walls cut them. The triangles that a wall passes through give the outline of the cut,
// which is filled row by row; all others cost a look at the box of their face. Faces wait until all
// processors look at their triangles.
class SoftCaps {
 public:
  // Below the view. The whole plane gives outlines; caps beyond the bounds are dropped.
  struct Wall {
    SoftPlane plane;
    QORExtent bounds{{-QORExtent::Infinite, -QORExtent::Infinite, -QORExtent::Infinite},
                     {QORExtent::Infinite, QORExtent::Infinite, QORExtent::Infinite}};
  };

  explicit SoftCaps(SoftRaster& raster) : _raster(raster) {}

  void SetView(const SoftMatrix& toEye, const SoftMatrix& toPicture);
  // What was gathered must have been drawn.
  void SetWalls(const std::vector<Wall>& walls);
  bool HasWalls() const { return !_walls.empty(); }

  // The next faces are those of a solid with caps of this surface; null for others.
  void SetSurface(const SoftSurface* surface);
  bool IsGathering() const { return _isGathering; }
  void SetModel(const SoftMatrix& model) { _model = model; }
  // False when no face over these points can add anything.
  bool MayMeet(const float* points, size_t count);
  void AddFace(const float* points, size_t count, const QORViz3DFaceView& face) {
    AddLastingFace(points, count, face);
    ReadFaces();
  }
  // Its arrays stay until all faces have been read.
  void AddLastingFace(const float* points, size_t count, const QORViz3DFaceView& face) {
    constexpr size_t MostFaces = 1 << 14;
    _faces.push_back({points, count, face, _model, _surface});
    if (_faces.size() >= MostFaces) ReadFaces();
  }
  void ReadFaces();
  bool HasLastingFaces() const { return !_faces.empty(); }
  // Forgets those that weren't read.
  void DropFaces() {
    _faces.clear();
    _solidEnds.clear();
  }
  void EndSolid() {
    if (!_faces.empty() || _hasOutlines) _solidEnds.push_back(_faces.size());
  }

  // Draws all caps so far as far as the planes keep them, and tells in `wall` whose it is at.
  void Draw(std::span<const SoftPlane> planes, int& wall);

 private:
  struct Segment {
    QORMathPoint from, to;
  };
  struct Face {
    const float* points;
    size_t count;
    QORViz3DFaceView view;
    SoftMatrix model;
    SoftSurface surface;
  };
  // Where a wall passes through a triangle.
  struct Cut {
    int wall;
    Segment segment;
  };
  struct OpenWall : Wall {
    std::vector<Segment> outline;  // of the solid at hand
    uint32_t color = 0;
  };
  struct Cap {
    size_t first, count;  // of its segments
    int wall;
    uint32_t color;
    double size;
  };
  struct Crossing {
    int row, column, step;
    auto operator<=>(const Crossing&) const = default;
  };

  bool FindWallsThrough(const float* points, size_t count, const SoftMatrix& model,
                        std::vector<int>& walls) const;
  std::vector<Cut> FindCuts(const Face& face) const;
  void FindCuts(std::span<const float> corners, const SoftMatrix& model, const std::vector<int>& walls,
                std::vector<Cut>& cuts) const;
  uint32_t GetColor(const SoftPlane& plane, const SoftSurface& surface) const;
  void CloseSolid();
  void FindCrossings(std::span<const Segment> outline);
  void AddEdge(const double* from, const double* to);
  void Fill(const Cap& cap, std::span<const SoftPlane> planes);

  SoftRaster& _raster;
  SoftMatrix _toPicture, _fromPicture, _fromEye, _model;
  SoftSurface _surface;
  bool _isGathering = false;
  std::vector<OpenWall> _walls;
  std::vector<int> _metWalls;
  std::vector<Face> _faces;
  std::vector<size_t> _solidEnds;  // how many of them there were
  bool _hasOutlines = false;
  std::vector<Cap> _caps;
  std::vector<Segment> _segments;
  std::vector<Crossing> _crossings;
  std::vector<SoftPlane> _limits;  // in the picture
};
