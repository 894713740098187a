#pragma once

#include "SoftLighting.h"
#include "SoftRays.h"

class QORVisPlaneEnvExtendedData;
class QORVisColorf;
class l_QORSupport;

// The ground of an environment with its grid, and the land beyond it up to the horizon. It is found along the
// ray of each pixel, so that no near or far plane cuts it, and it hides nothing of the scene. All is in the
// frame of the eye.
class SoftGround {
 public:
  // The ground of an ambiance has no edge unless a sphere gives it one.
  SoftGround(const QORVisPlaneEnvExtendedData& plane, bool isOfAmbiance, l_QORSupport& letter,
             const SoftRays& rays, const SoftLighting& lighting);

  void Draw(SoftRaster& raster) const;
  void DrawGrid(SoftRaster& raster) const;

 private:
  struct Hit {
    SoftLanes::Floats place;  // along the two axes of the grid
    float share;              // of the radius; infinite for a ray that misses the plane
  };

  bool IsSeen() const;
  Hit Cast(int x, int y) const;
  // In the frame of the eye, and far away for a ray that misses the plane.
  SoftLanes::Floats GetPoint(const Hit& hit) const;
  // What a point gets of these lights.
  SoftLanes::Floats GetLight(SoftLanes::Floats point,
                             std::span<const SoftLighting::Light* const> lights) const;
  SoftLanes::Floats Shade(const QORVisColorf& own, SoftLanes::Floats light) const;
  void DrawUnderLamps(SoftRaster& raster) const;
  float GetFading(float share) const;
  float GetGridCover(const Hit& hit, int x, int y) const;
  bool MayShowGrid(const SoftRaster::Rectangle& tile) const;
  void DrawLand(SoftRaster& raster) const;
  void DrawGrid(SoftRaster& raster, const SoftRaster::Rectangle& tile) const;

  const QORVisPlaneEnvExtendedData& _plane;
  const SoftRays& _rays;
  const SoftLighting& _lighting;
  SoftLanes::Floats _origin = {}, _normal, _axes[2];
  float _radius = 0;
  bool _isEven = true;  // no lamp stands near the ground
  // Without alpha where they are not shown.
  SoftLanes::Floats _color = {}, _gridColor = {}, _landColor = {};
};
