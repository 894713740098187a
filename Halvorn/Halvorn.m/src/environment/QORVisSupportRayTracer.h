#pragma once

#include <map>
#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORHandler.h"
#include "System/QORString.h"
#include "environment/QORVisRayTracingProperties.h"
#include "quality/VisQualityData.h"
#include "textures/IVisTextureHeader.h"
#include "textures/IVisTexturePtr.h"

class QOR3DViewer;
class QOR3DViewpoint;
class QORSupport;
class QORViewpoint;
class QORVisAmbiance;
class QORVisPostEffects;
class QORVisRayTracer;
class QORVisuTextureData;
class VisSubSupportData;

// Stands between a support and its QORVisRayTracer: finds that by the name of its factory, hands it the
// scene, the views and their surroundings, runs its steps, and keeps the pictures that the driver draws.
class QOR_EXPORT QORVisSupportRayTracer {
 public:
  // A ray tracer that the host names and sets up, which wins; or the default one, as a view mode.
  enum EMode : int { ClapMode = 0, ViewMode = 1 };
  enum ERayTracerStatus : int { Idle = 0, Working = 1 };
  enum ERefreshMode : int { NothingNew = 0, NewPicture = 1, JustAdded = 2 };
  static constexpr const char* DefaultFactory = "YWZCorvaneRayTracerFactory";
  // Red, green, blue and alpha, in a byte each.
  static constexpr IVisTextureFormat::Type OutputFormat{8};

  QORVisSupportRayTracer();
  QORVisSupportRayTracer(const QORVisSupportRayTracer&) = delete;
  QORVisSupportRayTracer& operator=(const QORVisSupportRayTracer&) = delete;
  ~QORVisSupportRayTracer();

  // A mode may be on without a ray tracer, when none is installed.
  void Activate(bool on, EMode mode, QORSupport& support);
  bool IsActivated(EMode mode) const { return mode == ClapMode ? _clapMode : mode == ViewMode && _viewMode; }
  bool IsActivated() const { return _clapMode || _viewMode; }
  // A new name takes effect with UpdateRayTracer.
  void SetClapFactoryName(const char* name);
  const QORString& GetClapFactoryName() const { return _clapFactoryName; }
  void UpdateRayTracer(QORSupport& support);
  // Until the next change of mode, this picture is all that the ray tracer shows.
  void SetFakeMode(const IVisTexturePtr& picture);
  QORVisRayTracer* GiveRayTracer() const { return _rayTracer; }
  void AssociateViewer(QOR3DViewer* viewer);
  void Clean() { _DestroyRayTracer(true); }

  void SetClapProperties(const QORVisRayTracingProperties& properties) { _clapProperties = properties; }
  const QORVisRayTracingProperties& GetClapProperties() const { return _clapProperties; }
  // Those in force, as of the last update.
  const QORVisRayTracingProperties& GetProperties() const { return _properties; }
  // With `force` the ray tracer hears of the hardware even if that is the same.
  void UpdateProperties(QORSupport& support, bool force = false);
  void SetBatchPreviewMode(QORSupport& support, unsigned width, unsigned height);
  void UnsetBatchPreviewMode(QORSupport& support);
  bool GetBatchPreviewMode(unsigned& width, unsigned& height) const;

  // What the next picture must hand over again.
  void InvalidAmbiance() { _ambianceInvalid = true; }
  void InvalidGeometry() { _geometryInvalid = true, _ambianceInvalid |= _ambianceFollowsGeometry; }
  void InvalidQuality() { _qualityInvalid = true; }
  void InvalidViewpoints() { _viewpointsInvalid = true; }

  // With `refresh` a new picture starts. Runs one step of it, or with `blocking` all, and answers non-zero
  // when it is complete. Further calls answer 0 until Reset.
  int Compute(bool deferred, bool dynamic, bool blocking, bool refresh, QORSupport& support,
              const VisSubSupportData& subSupport);
  void Reset() { _busy = false; }
  ERayTracerStatus GetRayTracerStatus() const { return _status; }
  bool HasFailed() const;

  // The views that are traced are counted from 0; a viewpoint in stereo has two.
  // Those of this viewpoint that have news; -1 for none.
  void GiveViewpointIDToRefresh(const QORViewpoint* viewpoint, int views[2], ERefreshMode modes[2]) const;
  void SetViewpointRefreshed(int view);
  // Whether all have a new picture.
  bool IsVisuRefreshNecessary() const;
  // Null beyond the last one.
  QOR3DViewpoint* GetViewpoint(unsigned view) const;
  IVisTexturePtr GetResultTexturePtr(unsigned view) const;
  // With a reference for the caller; null when the ray tracer brings textures.
  QORVisuTextureData* GetResultTexture(unsigned view, bool = false) const;
  // How much of the traced picture is to be shown, from 0 to 1.
  float GetWeightedComputingRatio(unsigned view) const;
  void SetWeightedRatio(float ratio) { _weightedRatio = ratio; }

  // The textures in which the driver composes what each viewpoint shows.
  IVisTexturePtr GenerateOutputTexturePtr(QORViewpoint* viewpoint, int width, int height);
  // Any of them for a view that has none.
  IVisTexturePtr GetOutputTexturePtr(unsigned view) const;
  // Drops those of viewpoints that have left.
  void UpdateVpList(QORSupport& support);

 private:
  using Viewpoints = std::vector<QORHandler<QOR3DViewpoint>>;
  struct View;
  struct Camera {
    bool IsNear(const Camera& other) const;

    const QOR3DViewpoint* viewpoint;
    QORMathVectorf frame[3];  // origin, sight and up
    int projection;
  };
  struct Rectangle {
    int x, y, width, height;
  };

  QORString GetFactoryName() const;
  void _DestroyRayTracer(bool unregister);
  void LeavePaused();
  void _DestroyViewpoints();
  static void _UpdateHardwareProperties(QORVisRayTracingProperties::Hardware& hardware);
  void TakeViewModeProperties(QORSupport& support);

  void StartPicture(bool deferred, const QORVisRayTracingQuality& quality, QORSupport& support,
                    const VisSubSupportData& subSupport);
  void _RefreshQuality(QORSupport& support);
  void _RefreshAmbiance(QORSupport& support);
  void HandOver(const QORVisAmbiance* ambiance, QORHandler<QORVisPostEffects> effects);
  void _RefreshGeometry(QOR3DViewpoint* viewpoint);
  void _RefreshGround(QORSupport& support);
  void _RefreshViewpoints(const Viewpoints& viewpoints, const QORVisRayTracingQuality& quality,
                          const QORSupport& support, const VisSubSupportData& subSupport);
  void _AddViewpoint(const QORSupport& support, const QOR3DViewpoint& eye, QOR3DViewpoint& viewpoint,
                     const Rectangle& traced, int width, int height);
  bool MustWait() const;
  int ComputeProgressively();
  int ComputeAtOnce();
  int GiveUp();
  void _UpdateTextureData(unsigned view);

  bool _clapMode = false;
  bool _viewMode = false;
  QORString _clapFactoryName = DefaultFactory;
  QORHandler<QORVisRayTracer> _rayTracer;
  bool _recreate = true;
  QORString _factoryName;  // of the last ray tracer
  bool _isPaused = false;  // that one has been let go, but still counts on us

  QORVisRayTracingProperties _properties;
  QORVisRayTracingProperties _clapProperties;
  bool _batchPreview = false;
  unsigned _batchSize[2] = {};

  // What the ray tracer has been told.
  bool _geometryInvalid = true;
  bool _viewpointsInvalid = true;
  bool _qualityInvalid = true;
  bool _ambianceInvalid = true;
  bool _ambianceFollowsGeometry = false;
  VisQualityData _quality;
  QORHandler<QORVisAmbiance> _ambiance;
  unsigned _ambianceTexels = 0;  // its textures may be painted on
  QORHandler<QORVisPostEffects> _effects;
  std::vector<View> _views;
  std::vector<Camera> _cameras;
  std::map<const QORViewpoint*, IVisTexturePtr> _outputs;

  bool _busy = false;
  ERayTracerStatus _status = Idle;
  bool _waitsForResult = true;  // not while all views move: a remote ray tracer may then lag behind
  unsigned _stepCount = 0;
  uint64_t _startTime = 0;
  uint64_t _lastStepTime = 0;
  float _weightedRatio = 1;
};
