#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "SoftLighting.h"
#include "SoftRays.h"
#include "SoftSkyMaps.h"
#include "System/QORHandler.h"

class QOR3DViewpoint;
class QORMaterialIBLParameters;
class QORSupport;
class QORVisInfiniteEnvironment;
class QORVisProceduralIBLData;
class SoftGround;
struct _LightsParameters;

// The stage that knows what lies around the scene: it draws backgrounds and ground of the support's
// environment in main 3D views, and gathers the light that the shading uses.
class SoftEnvironment {
 public:
  SoftEnvironment(QORSupport& support, SoftRaster& raster);
  ~SoftEnvironment();

  void BeginFrame() { _maps.BeginFrame(); }
  // Before and after the elements of a view, which may do without its environment.
  void BeginView(const SoftView& view, QORViewpoint& viewpoint, bool isShown);
  void DrawGrid() const;
  void EndView();

  // Takes the place of the sky lighting until null is given.
  void SetLocalSky(const QORMaterialIBLParameters* parameters);
  // Its ambient light is left to the caller.
  SoftLighting& GetLighting() { return _lighting; }

 private:
  SoftGround GetGround() const;
  void AddOwnLights();
  void AddSceneLights(QOR3DViewpoint& viewpoint, bool withDefaults);
  void AddLight(const _LightsParameters& light, const SoftMatrix& modelToEye);
  SoftSkyLight FindSky();
  // The surroundings as the backgrounds show them at a place.
  SoftSkyMap* Shoot(const QORVisProceduralIBLData& source);

  QORSupport& _support;
  SoftRaster& _raster;
  SoftSkyMaps _maps;
  std::unique_ptr<SoftSkyMap> _shot;
  SoftLanes::Floats _behindShot = {};
  std::vector<const SoftSkyMap*> _mapsInShot;
  QORHandler<QORVisInfiniteEnvironment> _shown;  // in this view
  std::optional<SoftRays> _rays;
  SoftLighting _lighting;
  SoftSkyLight _sky;
};
