#pragma once

#include "sections/QORVisClippingGeom.h"
#include "sections/QORVisFullZonesSurfaceComputer.h"
#include "sections/QORVisTriangle2D.h"
#include "sections/QORVisWallExtender.h"

class QOR3DViewpoint;
class QOR3DViewport;
class QOR4x4Matrix;
struct QORVisSectionView;

// Space as clipping geometries divide it: a mesh of tetrahedra in zones, of which the full ones are kept and
// the others cut away; their surfaces; and those as a view sees them. Each is computed when it is first asked
// for, and kept until there are new geometries. A copy shares them. It takes no lock.
class QOR_EXPORT QORVisProfileSectionManager {
 public:
  enum Location { Outside = 0, Inside = 1, OnBoundary = 2 };

  // Holds references; passes over null.
  HRESULT SetClippingGeomList(const list<QORVisClippingGeom>& geoms);

  // Without references. All that computes answers E_FAIL without sections.
  HRESULT GetTetrahedronList(list<QORVisTetrahedron>& tetrahedra);
  HRESULT GetLimitrophTetrahedronList(list<QORVisTetrahedron>& tetrahedra);
  HRESULT GetFullZones(QORRawCollint& fullZones);
  HRESULT ComputeFullZones();

  // These compute nothing: they fail until the zones are known.
  HRESULT IsFullTetrahedron(const QORVisTetrahedron* tetrahedron, int& full) const;
  // E_FAIL also for a point on a face.
  HRESULT ComputeVertexInsideZoneNum(const QORMathPoint& point, int& zone) const;
  // Whether only empty zones have the point. Walls go on beyond the mesh.
  bool IsCut(const QORMathPoint& point) const;
  // Those of the full zones, which go on as well. Null until they are known.
  const std::vector<QORVisZoneSurface>* GetEndlessSurfaces() const {
    return _fullZones.Size() > 0 ? &_endlessSurfaces : nullptr;
  }

  const QORVisSectionBox& GetBox() const { return _box; }

  // Both write the Location of the point.
  static HRESULT ComputeVertexInsideTetrahedra(const QORMathPoint& point,
                                               const QORVisTetrahedron* tetrahedron, int& where);
  static HRESULT ComputeVertexInsideTetrahedra(const QORMathPoint& point, const QORMathPoint& a,
                                               const QORMathPoint& b, const QORMathPoint& c,
                                               const QORMathPoint& d, int& where);

  // The triangles around the full zones, zone by zone and counter-clockwise from inside. Indices are offsets
  // of floats; a vertex has the inward normal of its first triangle. The arrays come from new[]. E_FAIL, and
  // nothing written, when no full zone has a wall.
  HRESULT ComputeFullZoneSurfaces(float*& vertices, float*& normals, int& floatCount, int*& indices,
                                  int*& zoneTriangleCounts, int& zoneCount);

  // Triangles that cover the screen once, six floats each. Each has the planes of the walls that are seen
  // through it, the nearest first: four floats in the frame of the eye, which they face. Its attribute is 1
  // when what lies before them is cut away. The matrix places the geometries. The arrays come from new[].
  HRESULT ComputeScreenBasedPartitioning(QOR3DViewpoint* viewpoint, QOR3DViewport* viewport,
                                         const QOR4x4Matrix& matrix, float width, float height,
                                         float pixelsPerMM, float ratio, float*& positions,
                                         int& triangleCount, int*& planeCounts, int& planeTotal,
                                         int*& attributes, float*& planes);

 private:
  HRESULT ComputeTetrahedronList();
  HRESULT ComputeLimitrophTetrahedronList();
  HRESULT ComputeSurfaces();
  HRESULT ComputeScreenPartitioningTriangle2D(const QORVisSectionView& view);
  const QORVisTetrahedron* WalkTo(const QORMathPoint& point) const;
  // Appends the planes of its walls, and answers its attribute.
  int ListPlanes(const QORVisTriangle2D& cell, const QORVisSectionView& view,
                 std::vector<float>& planes) const;

  QORVisHeldList<QORVisClippingGeom> _geoms;
  // Each is empty until it is computed.
  QORVisHeldList<QORVisTetrahedron> _mesh, _limitroph;
  QORRawCollint _fullZones;
  std::vector<QORVisZoneSurface> _surfaces, _endlessSurfaces;
  QORVisSectionBox _box;  // of the mesh
  QORVisHeldList<QORVisTriangle2D> _partition;
  std::vector<double> _viewOfPartition;
};
