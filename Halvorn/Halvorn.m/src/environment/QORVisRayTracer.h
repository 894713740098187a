#pragma once

#include "Math/QORMathPoint.h"
#include "base/QORVizBaseIUnknown.h"
#include "environment/QORVisRayTracingProperties.h"
#include "quality/VisQualityData.h"
#include "textures/IVisTexturePtr.h"

class QOR3DBagRep;
class QOR3DLightSourceRep;
class QOR3DViewer;
class QOR3DViewpoint;
class QORSupport;
class QORVisAmbiance;
class QORVisPostEffects;
class QORVisSupportRayTracer;
class QORVisuTextureData;

// Base of ray tracers, which other libraries make through a QORIVisRayTracerFactory. A support stops it,
// tells it what has changed, gives it the views anew and starts it; then it asks for steps until the pictures
// are complete. Several supports may share one, which serves them in turn. All calls come from the viewer's
// thread.
class QOR_EXPORT QORVisRayTracer : public QORVizBaseIUnknown {
 public:
  enum EMode : int { Progressive = 0, Blocking = 1, NoMode = 3 };
  // The only output that supports ask for.
  static constexpr int FinalPicture = 2;
  // Their content is agreed between the application and the ray tracer.
  struct VisRayTracingBatchSettings;
  struct VisRayTracingBatchResult;

  EMode GetMode() const { return _mode; }
  void SetMode(EMode mode) { _mode = mode; }
  const QORVisRayTracingProperties& GetProperties() const { return _properties; }
  void SetProperties(const QORVisRayTracingProperties& properties) { _properties = properties; }
  void SetFactoryName(const char*) {}

  // What it shows. The scene may be null.
  virtual void SetScene(QOR3DBagRep* root) = 0;
  virtual void SceneModified() {}
  virtual void DefineEnvironmentPlane(int /*active*/, const QORMathPointf& /*origin*/,
                                      const QORMathDirectionf& /*normal*/, float /*offset*/) {}
  virtual void UpdateAmbiance(const QORVisAmbiance&) {}
  virtual void UpdatePostEffects(const QORVisPostEffects&) {}
  virtual void UpdateQuality(const VisQualityData::CorvanePreciseData&) {}
  virtual void UpdateHarwareProperties(const QORVisRayTracingProperties::Hardware&) {}
  virtual void AddShadow(const QOR3DLightSourceRep&, const QORVisRTShadowProperties&) {}
  virtual void ResetShadows() {}
  virtual void SetAOProperties(const QORVisRTAOProperties&) {}

  // Views are counted in the order in which they come. Of a picture of that size, only the rectangle is
  // traced. The viewpoint is the caller's, and may end after the call. It still has its place in the window
  // (GetGLViewport): who asks it for rays does so on a clone after SetGLViewport(0, 0, 0, 0). Its world scale
  // (GetWorldScale) is left to the ray tracer.
  virtual void AddViewpoint(unsigned /*width*/, unsigned /*height*/, float /*pixelsPerMM*/, float /*ratioWH*/,
                            const QOR3DViewpoint&, unsigned /*x*/, unsigned /*y*/, unsigned /*tracedWidth*/,
                            unsigned /*tracedHeight*/) {}
  virtual void AddViewpoint(unsigned width, unsigned height, float pixelsPerMM, float ratioWH,
                            const QOR3DViewpoint& viewpoint) {
    AddViewpoint(width, height, pixelsPerMM, ratioWH, viewpoint, 0, 0, 0, 0);
  }
  virtual void RemoveAllViewpoints() = 0;

  virtual void StartComputation() = 0;
  // Non-zero when all is complete. When a view has a new picture, it sets both outputs, the first to that
  // view.
  virtual int ComputeStep(int output, int* view, int* part) = 0;
  virtual void StopComputation() = 0;
  virtual bool ErrorOccured() { return false; }
  // From 0 to 1.
  virtual float GetComputingRatio(int output, unsigned view, int part) = 0;
  // The picture comes as a texture or else as data, with a reference for the caller.
  virtual IVisTexturePtr GetResultTexturePtr(unsigned /*view*/) { return {}; }
  virtual QORVisuTextureData* GetResultTextureData(int output, unsigned view, int part) = 0;
  virtual HRESULT RenderBatch_Blocking(const VisRayTracingBatchSettings&, VisRayTracingBatchResult&) {
    return E_NOTIMPL;
  }

  // One that can pause keeps its scene for as long as it has users.
  virtual bool SupportPauseMode() { return false; }
  virtual void SetPausableMode(bool) {}
  virtual void AddUser(const void*) {}
  virtual void RemoveUser(const void*) {}
  virtual void SetViewer(QOR3DViewer*) {}
  // Null when the support lets it go.
  virtual void SetSupport(const QORSupport*) {}

 private:
  friend class QORVisSupportRayTracer;

  QORVisRayTracingProperties _properties;
  EMode _mode = NoMode;
  QORVisSupportRayTracer* _served = nullptr;  // whose scene and views it has
  uint64_t _materials = 0;                    // that it knows of
};
