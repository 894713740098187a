#pragma once

#include "System/QORSysTypes.h"

class IVisTexturePtr;
class QORCommand;
class QORPixelImage;
class QORString;
class QORSupport;
class QORVisAmbiance;
class QORVisHighlightRenderingData;
class QORVisInfiniteEnvironment;
class QORVisPostEffects;
class QORVizViewer;
struct QORVisDynamicRenderingQualityData;
struct QORVisGPUPickingData;
struct QORVisICCProfile;
struct QORVisRayTracingProperties;

// Where a host chooses how its viewers render. Most of it is done by the letter of the support, l_QORSupport,
// which tells more. For the main thread.
class QOR_EXPORT QORVisRenderingQualityManager {
 public:
  struct FallbackAmbiance {
    enum EType : int { None = 0, Translated = 1, TranslatedWithSameMaps = 2 };
  };
  struct VisInfEnvClone {
    enum Mode : int { Root = 0, Result = 1 };
  };

  QORVisRenderingQualityManager() = delete;

  // What lies around the scene.
  // A fallback is made from the environment when that is no ambiance.
  static HRESULT GetAmbiance(const QORSupport& support, QORVisAmbiance& ambiance,
                             FallbackAmbiance::EType fallback);
  static HRESULT GetResultAmbiance(const QORSupport& support, QORVisAmbiance& ambiance,
                                   FallbackAmbiance::EType fallback);
  static HRESULT GetPostEffects(const QORSupport& support, QORVisPostEffects& effects);
  static void SetAmbiance(QORSupport& support, QORVisAmbiance* ambiance, QORVisPostEffects* effects);
  // Also tells the host.
  static void SetAmbiance(QORVizViewer* viewer, QORVisAmbiance* ambiance, QORVisPostEffects* effects);
  static bool IsPLMAmbiance(const QORSupport& support);
  // With a reference for the caller; null when there is none.
  static QORVisInfiniteEnvironment* CloneInfiniteEnvironment(const QORSupport& support,
                                                             VisInfEnvClone::Mode mode);
  static void SetStyle(QORSupport& support, const QORString& name);
  static const QORString& GetStyle(const QORSupport& support);
  // Both hide it, and nest.
  static void FilterGround(QORSupport& support, int on);
  static void FilterGrid(QORSupport& support, int on);
  static bool IsGroundLocked(const QORSupport& support);

  // The moving view.
  // What supports leave out, unless they were told otherwise: as it was set, at first by the user's settings,
  // or also fitted to the machine.
  static const QORVisDynamicRenderingQualityData& GetDefaultDynamicQuality(int customized);
  static void SetDefaultDynamicQuality(const QORVisDynamicRenderingQualityData& quality);
  // Fits it anew, and hands it to the viewers that follow it.
  static void UpdateDefaultDynamicQuality();
  static void UpdateDynamicWithStaticQuality(QORSupport& support);

  // Highlight.
  // Kind 0 is the highlight, 1 the prehighlight.
  static void SetHighlightRendering(QORSupport& support, int kind, const QORVisHighlightRenderingData& data);
  static const QORVisHighlightRenderingData& getHighlightRendering(const QORSupport& support, int kind);
  // The modes are those of the user's settings; an unknown one changes nothing.
  static void UpdateHighlightDataFromMode(unsigned mode, QORVisHighlightRenderingData& data);
  static void PushHighlightRenderingMode(QORSupport& support, unsigned mode);
  static void PushHighlightRenderingMode(QORSupport& support, const QORVisHighlightRenderingData& data);
  static void PopHighlightRenderingMode(QORSupport& support);
  static void UpdatePreHighlightDataFromMode(unsigned mode, QORVisHighlightRenderingData& data);
  static void PushPreHighlightRenderingMode(QORSupport& support, unsigned mode);
  static void PushPreHighlightRenderingMode(QORSupport& support, const QORVisHighlightRenderingData& data);
  static void PopPreHighlightRenderingMode(QORSupport& support);

  // Picking on the GPU.
  static void ActivateGPUPicking(QORSupport& support, unsigned on, const QORVisGPUPickingData& data);
  static void PushActivateGPUPicking(QORSupport& support, unsigned on, const QORVisGPUPickingData& data);
  static void PopActivateGPUPicking(QORSupport& support);
  static int IsGPUPickingActivated(const QORSupport& support);
  static bool IsGPUPickingOverridden(const QORSupport& support);
  static const QORVisGPUPickingData& GetGPUPickingData(const QORSupport& support);

  // Colours and ways to draw.
  static void ActivateICCProfile(QORSupport& support, const QORVisICCProfile& profile);
  static void DeactivateICCProfile(QORSupport& support);
  static HRESULT GetICCProfile(const QORSupport& support, QORVisICCProfile& profile);
  static bool IsICCProfileActivated(const QORSupport& support);
  static bool IsGammaCorrectionAvailable(const QORSupport& support);
  static void SetMulticolorCapping(QORSupport& support, bool on);
  static bool GetMulticolorCapping(const QORSupport& support);
  static void ActivateAlternateRepVisu(QORSupport& support, bool on);
  static bool IsAlternateRepVisuActivated(const QORSupport& support);
  // Draws by the driver's engine, which keeps what it has recorded of the scene from frame to frame: large
  // ones come faster, but the first picture later. Custom reps take part only with the environment variable
  // VisSGObserver_3DCustomRep=1.
  static void ForceActivateOptimizedRendering(QORSupport& support, bool on);
  static bool IsOptimizedRenderingForced(const QORSupport& support);
  // Whether the depths of a picture (GrabPixelZImage) are also those of transparent parts, as at first.
  static void RequestTransparencyInZMap(QORSupport& support, bool on);

  // Ray tracing, see QORVisRayTracingUtils.
  static void ActivateRayTracing(QORSupport& support, const char* factoryName);
  static bool IsRayTracingActivated(const QORSupport& support);
  static bool IsRayTracerWorking(const QORSupport& support);
  static void GetRayTracingFactoryName(const QORSupport& support, QORString& name);
  static bool IsRayTracingViewModeAvailable();
  static void EnableRTVM(QORSupport& support);
  static const QORVisRayTracingProperties& GetRayTracingProperties(const QORSupport& support);
  static void SetRayTracingProperties(QORSupport& support, const QORVisRayTracingProperties& properties);
  static void UpdateRayTracingProperties(QORSupport& support);
  static void SetRayTracingBatchPreviewMode(const QORSupport& support, unsigned width, unsigned height);
  static void UnsetRayTracingBatchPreviewMode(const QORSupport& support);
  static void ActivateRayTracingWarning(bool on);
  static bool ShowRayTracingWarning(QORCommand* parent);
  // Always of the first view.
  static QORPixelImage* GenerateRayTracingPicture(const QORSupport& support, unsigned);
  // Shows this picture as if it had been traced.
  static void ActivateFakeRayTracing(QORSupport& support, const IVisTexturePtr& picture);
  // Without effect; older hosts call them.
  static void SetRayTracingFixedResolutionMode(QORSupport&, unsigned, unsigned) {}
  static void UnsetRayTracingFixedResolutionMode(QORSupport&) {}
};

// Makes the host draw as if the view moved; calls nest. That takes a HalvornToVisuFConnectTool of the host
// which also answers Get_QORVisualizationDeferredScheduler with a pointer.
QOR_EXPORT HRESULT sQORVisForceDynamicMode(QORSupport& support, int on);
QOR_EXPORT int sQORVisGetDynamicMode(const QORSupport& support);
