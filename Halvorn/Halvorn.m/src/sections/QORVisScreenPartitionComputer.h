#pragma once

#include <functional>

#include "geometry/QOR4x4Matrix.h"
#include "sections/QORVisFullZonesSurfaceComputer.h"
#include "sections/QORVisTriangle2D.h"

class QOR3DViewpoint;
class QOR3DViewport;

// A view of clipping geometries, which the matrix places in the frame of the viewpoint and of the viewport.
struct QORVisSectionView {
  QOR3DViewpoint& viewpoint;
  const QOR3DViewport& viewport;
  const QOR4x4Matrix& matrix;
  float width, height, pixelsPerMM, ratio;

  // Where the line of sight through a pixel meets the near and the far plane.
  std::pair<QORMathPoint, QORMathPoint> GetRay(const QORMathPoint2D& pixel) const;
  // Not negative where a normal at this point looks towards the eye.
  double Faces(const QORMathPoint& point, const QORMathVector& normal) const;
  // All that a partition depends on.
  std::vector<double> GetState() const;
};

// Divides the screen into triangles through each of which the same walls of full zones are seen, between the
// near and the far plane.
class QORVisScreenPartitionComputer {
 public:
  using Triangles2D = QORVisHeldList<QORVisTriangle2D>;
  using CutTest = std::function<bool(const QORMathPoint&)>;

  QORVisScreenPartitionComputer(const std::vector<QORVisZoneSurface>& surfaces, CutTest isCut,
                                const QORVisSectionView& view)
      : _surfaces(surfaces), _isCut(std::move(isCut)), _view(view) {}

  Triangles2D Compute() const;
  // The partition by these triangles of walls. Those seen edge-on cover nothing, but cells end at them.
  static Triangles2D ComputeTriangles2DOverlapping(const Triangles2D& triangles, float width, float height);

 private:
  using Triangles3D = QORVisHeldList<QORVisTriangle3D>;

  Triangles3D ComputeVisibleTriangles() const;
  Triangles2D ProjectTriangles(const Triangles3D& visible) const;
  void ComputeFrontClippingAtt(const Triangles2D& partition) const;

  const std::vector<QORVisZoneSurface>& _surfaces;
  CutTest _isCut;
  const QORVisSectionView& _view;
};
