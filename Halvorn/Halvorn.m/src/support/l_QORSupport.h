#pragma once

#include <array>
#include <vector>

#include "System/QOREventSubscriber.h"
#include "System/QORHandler.h"
#include "System/QORMutex.h"
#include "System/QORString.h"
#include "ambiance/QORVisHighlightRenderingData.h"
#include "culling/VisSGCullingResultsService.h"
#include "environment/QORVisSupportRayTracer.h"
#include "graph/QORSupportTypes.h"
#include "support/QORSupportChange.h"
#include "support/QORSupportDebugAids.h"
#include "support/QORSupportNotes.h"
#include "support/QORSupportPasses.h"
#include "support/QORSupportQuality.h"
#include "support/QORSupportSprites.h"
#include "support/QORSupportUpdateWatcher.h"
#include "support/QORVisDeferredDrawStack.h"
#include "support/VisAppearance.h"
#include "support/VisDrawServices.h"
#include "support/VisSubSupportData.h"

class CustomPassManager;
class QORGraphicMaterial;
class QORSupport;
class QORViewpoint;
class QORMathPoint;
class QORMathVector;
class QORSupportEnvironmentBinding;
class QORVisAmbiance;
class QORVisEnvMapGenConfig;
class QORVisInfiniteEnvGroundOverload;
class QORVisInfiniteEnvMainOverload;
class QORVisInfiniteEnvironment;
class QORVisIntrospectionData;
class QORVisPostEffects;
class QORVisStyle;
class QORVisRenderingStyleSet;
class VisMaterialApplication;
class VisSGUniqueOccurrenceIDHandler;
struct vDirectStats;
struct vGPUMemoryStat;

// The part of a support's state that does not depend on its window, and that the services of the library
// reach directly. Every support has one of its own. Most setters repeat themselves on the slave windows.
//
// What nothing else here needs to know lies in parts, base classes with a header each. A part reaches the
// others through the support, and has a Copy if a copy of the letter takes over some of it.
class QOR_EXPORT l_QORSupport : public QOREventSubscriber,
                                public QORSupportQuality,
                                public QORSupportPasses,
                                public QORSupportSprites,
                                public QORSupportNotes,
                                public QORSupportDebugAids {
  QORDeclareClass;

  // What stands for an ambiance where the environment is none; see QORVisAmbianceTranslator.
  struct FallbackAmbiance {
    enum EType : int { None = 0, Translated = 1, TranslatedWithSameMaps = 2 };
  };
  // Hosts and drivers know further types.
  enum EWatermarkType : int { PlainWatermark = 0, GammaWatermark = 1 };
  // What a driver wants to know of the scene before it draws.
  enum IntrospectionBit : unsigned { SceneBox = 1, LowestZ = 8, LowestY = 16, LowestX = 32 };

  explicit l_QORSupport(QORSupport& support);
  ~l_QORSupport() override;
  // Makes this support draw like the other one.
  void Copy(const l_QORSupport& source);

  // The passes that the application adds to the frames.
  std::shared_ptr<CustomPassManager> GetCustomPassManager() const { return _customPasses; }

  QORSupport& GetSupport() const { return _support; }

  // The first steps of a frame. Main viewpoints follow the active cameras of their scenes, and the
  // support shows the active ambiance of the first.
  void RefreshFromScene();
  void UpdateIntrospectionData();
  // Asks the next frame to find out anew what it must know of the scene.
  void UpdateIntrospection() { _introspectionRequested = true; }
  void ForceIntrospectionEachFrame(bool on) { _introspectionEachFrame = on; }
  void DefineIntrospection(unsigned bits, unsigned alsoInDynamic);
  void IntrospectionType(unsigned& bits, unsigned& alsoInDynamic) const;
  // What was last measured; null and E_FAIL before that.
  const QORVisIntrospectionData* GetIntrospectionData() const { return _introspectionData; }
  HRESULT GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const;

  // Whether what was derived from the scene still holds; the products are those of QORSupportUpdateWatcher.
  bool GetUpToDateFlag(int product) const { return _watcher.IsUpToDate(product); }
  void SetUpToDateFlag(int product) { _watcher.SetUpToDate(product, true); }
  void ForceFlagToUpdate(int product) { _watcher.SetUpToDate(product, false); }
  void LockUpdateWatcher();
  void UnlockUpdateWatcher();
  void _InvalidViewpointList();

  // Pictures that take several frames, see QORVisDeferredDrawStack.
  void ComputeDeferredDraw();
  void InitDeferredDraw() { _deferredDraw.InitSteps(); }
  // A step of the ray tracer is done by this call.
  void NextDeferredStep(bool& draw);
  int EndDeferredDraw() { return _deferredDraw.EndStep(); }
  void LockDeferredDraw() { _deferredDraw.Lock(); }
  void UnlockDeferredDraw() { _deferredDraw.Unlock(); }
  bool IsDeferredDrawActivated() const { return _deferredDraw.IsActivated(); }
  bool IsDeferredDrawRunning() const { return _deferredDraw.IsRunning(); }
  bool IsDynamicDeferredStep() const { return _deferredDraw.IsDynamicStep(); }
  QORVisDeferredDrawStack::EType GetCurrentDeferredStep() const { return _deferredDraw.GetCurrentStep(); }
  unsigned GetCurrentDeferredStepCount() const { return _deferredDraw.GetCurrentStepCount(); }
  // Whether the host is drawing such a frame.
  int IsDrawingDeferredDraw() const;
  // Whether a change of the scene calls for more than one frame.
  bool IsDeferedDrawOnModificationsEnabled() const;
  // See VisDrawServices. An empty callback is not taken.
  VisDrawServices::Handle ActivateContinuousDraw(VisDrawServices::Callback callback);
  void DeactivateContinuousDraw(VisDrawServices::Handle handle);

  // The host draws with the quality of the moving view while any of these is under way. Forcing and the
  // animations of viewpoints nest. Each calls ActivateDynamicModeImpl of its HalvornToVisuFConnectTool, and
  // IsDynamicModeImpl answers whether the view moves: no, without such a tool, or where it has no scheduler.
  int IsDynamicMode() const;
  // Whether it also does so for the first frame after any change.
  int IsDynamicModeOnDraw() const;
  void ForceDynamicMode(int on) { NestMotion(Forced, on); }
  void StartAnimations() { SetMotion(Animation, 1); }
  void StopAnimations() { SetMotion(Animation, 0); }
  void StartManipulation() { SetMotion(Manipulation, 1); }
  void StopManipulation() { SetMotion(Manipulation, 0); }
  void StartViewpointManipulation() { SetMotion(ViewpointManipulation, 1); }
  void StopViewpointManipulation() { SetMotion(ViewpointManipulation, 0); }
  void StartViewpointAnimation() { NestMotion(ViewpointAnimation, 1); }
  void StopViewpointAnimation() { NestMotion(ViewpointAnimation, 0); }

  // The environment, see QORVisInfiniteEnvironmentStack.
  const QORVisInfiniteEnvironment* GetResultInfEnv();
  const QORVisInfiniteEnvironment* GetCurrentInfEnv() const;
  const QORVisInfiniteEnvironment* GetRootInfEnv() const;
  void ComputeResultGroundProperties(bool& found, QORMathPoint& origin, QORMathVector& normal, float& radius);
  void ComputeCurrentGroundProperties(bool& found, QORMathPoint& origin, QORMathVector& normal,
                                      float& radius);
  // With a reference for the caller.
  QORVisInfiniteEnvMainOverload* GenerateMainOverload();
  QORVisInfiniteEnvGroundOverload* GetGroundOverload() const { return _groundOverload; }
  void SetGroundOverload(QORVisInfiniteEnvGroundOverload* overload);
  void SetStyle(const QORString& id);
  void SetStyle(QORVisStyle* style);
  const QORString& GetStyle() const;
  // Each type of window has a default environment of its own.
  void GetInfEnvWindowType(QORString& type) const { type = _infEnvWindowType; }
  void SetInfEnvWindowType(const QORString& type) { _infEnvWindowType = type; }
  void CloneInfiniteEnvironment(const QORSupport& source, unsigned withOverloads);
  void SetWorldOrientation(QORVisWorldOrientation orientation);
  bool IsGroundUpdateLocked() const;
  void InvalidAmbiance();
  void TellChange(QORSupportChange change);
  // By the name of a property or by its number, see QORVisInfiniteEnvironment::EProperty.
  unsigned IsEnvironmentActivated(const char* property) const;
  unsigned IsEnvironmentActivated(int property) const;
  // By a QORVisInfiniteEnvironmentOverload::EProperty.
  bool IsEnvironmentOverloaded(int property) const;
  bool IsSSAOActivated() const;
  bool IsVoxelAOActivated() const;
  // The support's own has no alpha.
  void GetBackgroundColor(QORVisColorf& color, bool afterModifiers) const;
  // Both hide it, and nest.
  void FilterGround(int on) { Filter(_groundFilters, on); }
  void FilterGrid(int on) { Filter(_gridFilters, on); }
  bool IsGroundFiltered() const { return _groundFilters > 0; }
  bool IsGridFiltered() const { return _gridFilters > 0; }
  QORVisEnvMapGenConfig* GetEnvMapGenConfig() const { return _envMapGenConfig; }
  void SetEnvMapGenConfig(QORVisEnvMapGenConfig* config);

  // While the support shows another ambiance of its scene, this one waits for the end of that. One with the
  // name of a predefined environment is shown as that environment.
  void SetAmbiance(QORVisAmbiance* ambiance, QORVisPostEffects* effects);
  // Before and after the overloads. E_FAIL without an ambiance and without a fallback.
  HRESULT GetAmbiance(QORVisAmbiance& ambiance, FallbackAmbiance::EType fallback) const {
    return _GetAmbiance(ambiance, fallback, false);
  }
  HRESULT GetResultAmbiance(QORVisAmbiance& ambiance, FallbackAmbiance::EType fallback) const {
    return _GetAmbiance(ambiance, fallback, true);
  }
  // With `generate`, those of an environment that holds none are translated.
  HRESULT GetResultPostEffects(QORVisPostEffects& effects, bool generate) const;
  // Null unless the environment is made of them.
  const QORVisAmbiance* GetResultAmbiance() const;
  const QORVisPostEffects* GetResultPostEffects() const;

  // 0 highlight, else prehighlight.
  const QORVisHighlightRenderingData& GetHighlightRendering(unsigned which) const {
    return _highlightRendering[which != 0];
  }
  void SetHighlightRendering(unsigned which, const QORVisHighlightRenderingData& data);
  void PushHighlightRendering(unsigned which, const QORVisHighlightRenderingData& data);
  void PopHighlightRendering(unsigned which);

  // What reps without a material of their own are drawn with, as the view mode has it; null for none.
  VisMaterialApplication* GetDefaultMaterialApplication() const { return _defaultMaterialApplication; }
  void UpdateDefaultMaterialApplication();
  // It shows while the view mode has its bit, which activating and removing switch.
  const VisAppearance& GetAppearance() const { return _appearance; }
  void SetAppearance(const VisAppearance& appearance);
  void ActivateAppearance(const VisAppearance& appearance);
  void RemoveAppearance();
  bool IsAppearanceActivated() const;
  // The materials that show the colours of the graphic attributes, from 0 to 2.
  QORGraphicMaterial* GetGASLookMaterial(int index) const;
  void SetGASLookMaterial(QORGraphicMaterial* material, int index);
  QORVisRenderingStyleSet* GetCustomRenderingStyle() const { return _customRenderingStyle; }
  void SetCustomRenderingStyle(QORVisRenderingStyleSet* style);

  void ActivateGPUPicking(bool on, const QORVisGPUPickingData& data);
  // Null until it is first activated.
  VisSGUniqueOccurrenceIDHandler* GetUniqueOccurrenceIDManager() const { return _occurrenceIds.get(); }
  // Pairs nest; after the last one it is as the user's settings have it.
  void PushActivateGPUPicking(bool on, const QORVisGPUPickingData& data);
  void PopActivateGPUPicking();
  bool IsGPUPickingOverridden() const { return !m_GPUPickingStack.empty(); }
  bool IsGPUPickingActivated() const { return _gpuPicking; }
  const QORVisGPUPickingData& GetGPUPickingData() const { return _gpuPickingData; }

  // Ray tracing. Once it is enabled as a view mode, the support switches it with that mode's bit.
  void EnableRTVM();
  bool IsRTVMEnabled() const { return _rayTracingViewModeEnabled; }
  void ActivateRayTracingViewMode(bool on) { ActivateRayTracing(on, QORVisSupportRayTracer::ViewMode); }
  void ActivateRayTracingClapMode(bool on);
  void StoreViewModeForRayTracing(int viewMode) { _viewModeBeforeRayTracing = viewMode; }
  int GetStoreViewModeForRayTracing() const { return _viewModeBeforeRayTracing; }
  bool IsRayTracingActivated() const { return _rayTracer.IsActivated(); }
  bool IsRayTracingActivatedInCurrentMode() const;
  const QORVisRayTracingProperties& GetClapRayTracingProperties() const {
    return _rayTracer.GetClapProperties();
  }
  void SetClapRayTracingProperties(const QORVisRayTracingProperties& properties);
  const QORVisRayTracingProperties& GetRayTracingProperties() const { return _rayTracer.GetProperties(); }
  void UpdateRaytracingProperties() { _rayTracer.UpdateProperties(_support); }
  const QORString& GetClapRayTracingFactoryName() const { return _rayTracer.GetClapFactoryName(); }
  void SetClapRayTracingFactoryName(const char* name);
  void SetRayTracingBatchPreviewMode(unsigned width, unsigned height) {
    _rayTracer.SetBatchPreviewMode(_support, width, height);
  }
  void UnsetRayTracingBatchPreviewMode() { _rayTracer.UnsetBatchPreviewMode(_support); }
  void SetFakeRayTracing(const IVisTexturePtr& picture) { _rayTracer.SetFakeMode(picture); }
  // The deferred step that is due, or else a whole picture in the quality of the moving view.
  void ComputeRayTracing(bool deferred);
  bool IsRayTracerWorking() const {
    return _rayTracer.GetRayTracerStatus() == QORVisSupportRayTracer::Working;
  }
  QORVisRayTracer* GiveRayTracer() const { return _rayTracer.GiveRayTracer(); }
  QORVisSupportRayTracer& GiveSupportRayTracer() { return _rayTracer; }
  // Whether a frame may be culled while the last is drawn; never while a moving view is traced.
  void ActivatePipelining(bool on) { _pipelining = on; }
  bool IsPipeliningActivated() const;

  // A sub-support draws a rectangle of a larger picture. For others the getters answer the whole.
  const VisSubSupportData& GetSubSupportData() const { return _subSupportData; }
  void SetSubSupportData(const VisSubSupportData& data) { _subSupportData = data; }
  int IsSubSupport() const { return _subSupportData.IsSubSupport(); }
  void SetAsSubSupport(int on);
  void SetSubSupportPositionAndSize(float x, float y, float width, float height);
  void GetSubSupportPositionAndSize(float& x, float& y, float& width, float& height) const;
  void GetSubSupportPosition(float& x, float& y) const;
  void GetSubSupportSize(float& width, float& height) const;
  void SetZoomForDefaultSize(float zoom) { _subSupportData.SetZoomForDefaultSize(zoom); }
  void GetZoomForDefaultSize(float& zoom) const;

  // Whether reps that have an alternate one are drawn as that.
  bool IsAlternateRepVisuActivated() const { return _alternateReps; }
  void ActivateAlternateRepVisu(bool on) { _alternateReps = on; }

  // What the host knows of the culling, for loading data on demand.
  VisSGCullingServicesHandler& GetCullingServicesHandler() { return _cullingServices; }
  const VisSGCullingServicesHandler& GetCullingServicesHandler() const { return _cullingServices; }
  VisSGCullingResultsService* GetCullingResultsService() const {
    return _cullingServices.GetCullingResultsService();
  }

  // 0 unless the support is a display of an immersive installation, which draws no deferred frames.
  int GetCIDSupportType() const { return _cidSupportType; }
  void SetCIDSupportType(int iCidSupportType);
  // The variable "VisWaterMark" decides which kinds there are.
  void ActivateWatermarkVisibility() { _watermarkVisible = true; }
  bool IsEngineWatermarkVisible(EWatermarkType type) const;

  // What the driver counts.
  virtual void GetMemoryStats(QORViewpoint* viewpoint, uint64_t counters[11], float ratios[2]);
  virtual void GetObserverStats(QORViewpoint* viewpoint, vDirectStats& stats);
  virtual void GetGPUMemoryStats(vGPUMemoryStat& stats);

 private:
  struct Watermarks;
  enum Motion { Manipulation, ViewpointManipulation, Animation, ViewpointAnimation, Forced, MotionCount };

  static const Watermarks& _InitEngineWatermark();
  HRESULT _GetAmbiance(QORVisAmbiance& ambiance, FallbackAmbiance::EType fallback, bool result) const;
  void Filter(unsigned& depth, int on);

  void AddRayTracingSteps(int lightingFrames);
  void AddDrawSteps(const QORVisInfiniteEnvironment* environment, int lightingFrames);
  void CallContinuousDrawCallbacks();
  void SetMotion(Motion motion, unsigned depth);
  void NestMotion(Motion motion, int begin);
  void ActivateRayTracing(bool on, QORVisSupportRayTracer::EMode mode);

  QORSupport& _support;

  QORSupportUpdateWatcher _watcher;
  QORMutex _watcherMutex;
  bool _introspectionRequested = true;
  bool _introspectionEachFrame = false;
  unsigned _introspection = 0;
  unsigned _introspectionInDynamic = 0;
  QORHandler<QORVisIntrospectionData> _introspectionData;
  QORHandler<QORVisInfiniteEnvGroundOverload> _groundOverload;
  std::unique_ptr<QORSupportEnvironmentBinding> _sceneAmbiance;
  QORString _infEnvWindowType;
  QORHandler<QORVisEnvMapGenConfig> _envMapGenConfig;
  unsigned _groundFilters = 0;
  unsigned _gridFilters = 0;

  QORVisDeferredDrawStack _deferredDraw;
  bool _needsDeferredDraw = false;
  std::list<VisDrawServices::Callback> _continuousDraws;
  std::list<VisDrawServices::Callback>* _endedContinuousDraws = nullptr;  // keeps them while any is called
  std::array<unsigned, MotionCount> _motions{};

  std::array<QORVisHighlightRenderingData, 2> _highlightRendering;
  std::array<std::vector<QORVisHighlightRenderingData>, 2> _savedHighlightRendering;
  VisAppearance _appearance;
  QORHandler<VisMaterialApplication> _defaultMaterialApplication;
  std::array<QORHandler<QORGraphicMaterial>, 3> _gasLookMaterials;
  QORHandler<QORVisRenderingStyleSet> _customRenderingStyle;

  std::vector<std::pair<bool, QORVisGPUPickingData>> m_GPUPickingStack;
  bool _gpuPicking = false;
  QORVisGPUPickingData _gpuPickingData;
  std::shared_ptr<VisSGUniqueOccurrenceIDHandler> _occurrenceIds;
  QORVisSupportRayTracer _rayTracer;
  bool _rayTracingViewModeEnabled = false;
  int _viewModeBeforeRayTracing = 0;
  bool _pipelining = false;

  std::shared_ptr<CustomPassManager> _customPasses;
  VisSubSupportData _subSupportData;
  VisSGCullingServicesHandler _cullingServices;
  bool _alternateReps = false;
  bool _watermarkVisible = false;
  int _cidSupportType = 0;
};
