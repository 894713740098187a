#pragma once

#include <vector>

#include "SoftGeometry.h"

struct VisClipPlaneDesc;

// The stage that knows what is cut away, and leaves each cut to the stage that makes it cheapest: rectangles
// and polygons to the raster, planes to the geometry.
class SoftCuts {
 public:
  SoftCuts(SoftRaster& raster, SoftGeometry& geometry) : _raster(raster), _geometry(geometry) {}

  // Forgets the scissor and the planes of the view before.
  void BeginView(const SoftRaster::Rectangle& shown);

  void SetScissor(const SoftRaster::Rectangle& scissor) { _raster.SetClip(_shown.Intersect(scissor)); }
  void RemoveScissor() { _raster.SetClip(_shown); }

  // Polygons in the plane of the current model: their number, negative without outlines, the number of points
  // of each, and two coordinates a point.
  void PushPolygons(const float* polygons);
  void PopPolygons() { _raster.RemoveMask(); }

  // Planes stand where the filter is that holds them. They hold from the geometry's next model on.
  void SetPlanes(const VisClipPlaneDesc& set, const SoftMatrix& model);
  void RemovePlanes() { _geometry.SetPlanes(nullptr, 0); }

 private:
  // A plane keeps the place where it was first seen, below the view.
  struct KnownPlane {
    int id;
    SoftGeometry::Plane plane;
  };

  SoftRaster& _raster;
  SoftGeometry& _geometry;
  SoftRaster::Rectangle _shown = {};
  std::vector<KnownPlane> _knownPlanes;
};
