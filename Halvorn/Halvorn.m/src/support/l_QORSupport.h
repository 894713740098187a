#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "Math/QORMathTransformation.h"
#include "System/QOREventSubscriber.h"
#include "System/QORHandler.h"
#include "System/QORMutex.h"
#include "System/QORString.h"
#include "ambiance/QORVisDynamicRenderingQualityData.h"
#include "ambiance/QORVisHighlightRenderingData.h"
#include "ambiance/QORVisICCProfile.h"
#include "culling/VisSGCullingResultsService.h"
#include "environment/QORVisSupportRayTracer.h"
#include "graph/QORSupportTypes.h"
#include "quality/VisQualityData.h"
#include "support/QORSupportUpdateWatcher.h"
#include "support/QORVisDeferredDrawStack.h"
#include "support/QORVisSensorEmul.h"
#include "support/VisAppearance.h"
#include "support/VisDrawServices.h"
#include "support/VisSubSupportData.h"
#include "support/VisSupportRecords.h"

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
class QOR_EXPORT l_QORSupport : public QOREventSubscriber {
  QORDeclareClass;

  // How much wider than the view a sensor sees, for viewers that let the surroundings through.
  struct VisSensorUpdateInfo {
    void SetEmulator(QORVisSensorEmul* source) { emulator = source; }
    QORVisSensorEmul* GetEmulator() const { return emulator.Get(); }

    float widenRate = 1.1f;
    uint8_t passThroughMode = 1;
    QORHandler<QORVisSensorEmul> emulator{};
  };
  // A texture that the driver is to show, and how.
  struct DebugTextureInfo {
    QORString name;
    bool flags[3] = {};
    int32_t index = -1;
    uint32_t options[3] = {};
    float scale = 255;
  };
  // What stands for an ambiance where the environment is none; see QORVisAmbianceTranslator.
  struct FallbackAmbiance {
    enum EType : int { None = 0, Translated = 1, TranslatedWithSameMaps = 2 };
  };
  enum EWatermarkType : int { PlainWatermark = 0, GammaWatermark = 1 };
  // Of these three, hosts and drivers know further values.
  enum EViewerType : int { DefaultViewer = 2 };
  struct ViewpointPersistence {
    // Kept: their display lists outlast DrawWithDefaultRender.
    enum Mode : int { Default = 0, Kept = 1 };
  };
  enum l_QORSupportDebugMode : int { DebugSprites = 0 };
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
  // animations of viewpoints nest.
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

  // Sprites are pictures that stand for what does not change between frames. The forcing calls nest.
  void ActivateSprites(int on);
  int AreSpritesActivated() const { return _forcedSpriteDeactivations == 0; }
  void ForceSpritesActivation(int on);
  void ForceSpritesGeneration(int on);
  void ForceSpritesDeactivation(int on);
  bool IsSpritesActivationForced() const { return _forcedSpriteActivations != 0; }
  void SetStayReadyForSpriteFlag(short on);
  int GetStayReadyForSpriteFlag() const { return _forcedSpriteGenerations ? 1 : _stayReadyForSprites; }
  void SetUpdateSpritesMapsFlag(short flag);
  int GetUpdateSpritesMapsFlag() const { return _updateSpritesMaps; }
  int AreSpritesUpToDate() const;
  // Tells the viewpoints whose sprites are stale, or with `force` all.
  void CheckSprites(bool force);

  // Quality: that of the still or the moving view as things are, or that of one render mode.
  const VisQualityData& GetCurrentQuality(bool isStatic) const;
  VisQuality::PresetID GetCurrentQuality(VisQuality::RenderMode mode, VisQualityData& quality) const;
  void SetCurrentQuality(VisQuality::RenderMode mode, VisQuality::PresetID preset,
                         const VisQualityData& quality, bool applyOverrides = true);
  void ModifyQuality(VisQuality::RenderMode mode, const VisQualityData& quality);
  void ModifyQuality(VisQuality::RenderMode mode, const QORUnicodeString& parameter,
                     const QORUnicodeString& value);
  // The set that was last applied as the custom preset, and whether there was one.
  bool IsCustomQualitySet(VisQuality::RenderMode mode, VisQualityData& quality) const;
  void CopyQualityData(const l_QORSupport& source) { _quality = source._quality; }
  // From now on the support's culling and sag precision follow the quality, the moving one while the view
  // moves. What the host sets in between holds until that changes.
  void TakePrecisionFromQuality();
  void UpdatePrecision();

  // In virtual reality one quality serves the still and the moving view.
  void SetRenderModeVR(bool on);
  bool IsRenderModeVR() const { return _renderModeVR; }
  void SetRenderModeLinked(bool linked, VisQuality::RenderMode mode);
  bool IsRenderModeLinked(VisQuality::RenderMode mode) const;
  // See VisQualityServices. Without a mode the name is empty.
  void PushOverrideMode(const QORString& name);
  QORString PopOverrideMode();
  QORString GetOverrideMode() const;

  // What the moving view leaves out; until it is set, as all supports do.
  void SetDynamicRenderingQuality(const QORVisDynamicRenderingQualityData& quality);
  const QORVisDynamicRenderingQualityData& GetDynamicRenderingQuality() const;
  // Copy leaves them out.
  void CopyDynamicQuality(const l_QORSupport& source);
  void SetDefaultDynamicRenderingQuality();
  int IsDefaultDynamicRenderingQuality() const { return _usesDefaultDynamicQuality; }
  bool IsOutlineAllowed() const;

  // Anti-aliasing of the still view.
  void GetAntiAliasingInfo(VisAntialiasingInfo& info) const { info = GetCurrentQuality(true).AntiAliasing; }
  void SetAntiAliasingInfo(const VisAntialiasingInfo& info);
  unsigned GetAAFactor() const { return GetCurrentQuality(true).AntiAliasing.AAFactor; }
  void SetAAFactor(unsigned factor);
  unsigned IsAAEnable() const { return GetAAFactor() != 0; }
  unsigned IsAAEnabledOnSSAO() const;
  unsigned GetAAOnSSAO() const { return GetCurrentQuality(true).AntiAliasing.UseAAOnSSAO; }
  void SetAAOnSSAO(unsigned iActivateAA);
  VisPostProcessAntialisingInfo GetPostProcessAA() const;
  void SetPostProcessAA(const VisPostProcessAntialisingInfo& postProcess);
  VisAntialiasingInfo::SSAA GetSSAAInfo() const {
    return GetCurrentQuality(true).AntiAliasing.SuperSamplingAA;
  }
  void SetSSAAInfo(VisAntialiasingInfo::SSAA superSampling);
  void InitAntialisingInfo();

  // Other parameters of the still view.
  VisQuality::DepthOffset GetDepthOffsetMode() const { return GetCurrentQuality(true).DepthOffset; }
  void SetDepthOffsetMode(VisQuality::DepthOffset offset);
  ZMode::Mode GetZMode() const { return GetCurrentQuality(true).DepthMode; }
  void SetZMode(ZMode::Mode mode);
  // Whether the cap of a cut solid has the solid's colour.
  bool GetMultiColorCapping() const { return GetCurrentQuality(true).EnableMultiColorCapping; }
  void SetMultiColorCapping(bool on);
  const VisDownsamplingInfo& GetDownsamplingInfo() const { return _downsamplingInfo; }
  void SetDownsamplingInfo(const VisDownsamplingInfo& info);
  void InitDownsamplingInfo() { _downsamplingInfo = {}; }
  const VisOcclusionInfo& GetOcclusionInfo() const { return _occlusionInfo; }
  void SetOcclusionInfo(const VisOcclusionInfo& info);
  bool _IsOcclusionEnabled() const { return GetCurrentQuality(true).Occlusion; }
  static bool _ComputeIBLShadowsActivation(const VisQualityData& quality, const QORSupport& support,
                                           const QORVisInfiniteEnvironment* environment);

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

  // While the support shows another ambiance of its scene, this one waits for the end of that.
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

  // The types are those of QORVisAlgo.
  void ActivateAlgo(int type, int on);
  unsigned IsAlgoActivated(int type) const;

  // Records for the passes of a driver.
  void GetShadowsInfo(VisShadowsInfo& info) const { info = _shadowsInfo; }
  void SetShadowsInfo(const VisShadowsInfo& info);
  void InitShadowsParameter() { _shadowsInfo = {}; }
  void GetTransparencyInfo(TransparencyInfo& info) const { info = _transparencyInfo; }
  void SetTransparencyInfo(const TransparencyInfo& info);
  void InitTransparencyParameter();
  void GetRTAOSettings(VisRTAOInfo& info) const { info = _rtaoInfo; }
  void SetRTAOSettings(const VisRTAOInfo& info);
  void GetRTReflectionsSettings(VisRTReflectionsInfo& info) const { info = _rtReflectionsInfo; }
  void SetRTReflectionsSettings(const VisRTReflectionsInfo& info);
  void ActivateICCProfile(const QORVisICCProfile& profile);
  void DeactivateICCProfile();
  bool IsICCProfileActivated() const { return _iccProfileOn; }
  // E_FAIL, with the last one, while none is active.
  HRESULT GetICCProfile(QORVisICCProfile& profile) const;
  VisLargeAsmRenderInfo::Composition GetLargeAsmRenderComposition() const {
    return _largeAssembly.composition;
  }
  void SetLargeAsmRenderComposition(VisLargeAsmRenderInfo::Composition composition) {
    ChangePasses(_largeAssembly.composition, composition);
  }
  VisLargeAsmRenderInfo::Step GetLargeAsmRenderStep() const;
  // Only while it is drawn in steps, and from the first on.
  bool SetLargeAsmRenderStep(VisLargeAsmRenderInfo::Step step);
  bool IsTechvizEnabled() const { return _techviz; }
  void SetTechvizActivation(bool on) { ChangePasses(_techviz, on); }
  bool IsGPGPUOnlyDrawActivated() const { return _gpgpuOnly; }
  void ActivateGPGPUOnlyDraw(bool on) { ChangePasses(_gpgpuOnly, on); }

  // 0 unless the support is a display of an immersive installation, which draws no deferred frames.
  int GetCIDSupportType() const { return _cidSupportType; }
  void SetCIDSupportType(int iCidSupportType);
  // The variable "VisWaterMark" decides which kinds there are.
  void ActivateWatermarkVisibility() { _watermarkVisible = true; }
  bool IsEngineWatermarkVisible(EWatermarkType type) const;

  // Aids for whoever debugs a driver. The lists hold each name once.
  void AddDebugMode(l_QORSupportDebugMode mode);
  void RemoveDebugMode(l_QORSupportDebugMode mode);
  unsigned char GetDebugModeFlag(l_QORSupportDebugMode mode) const;
  void AddDebugTexture(const QORString& name);
  void ClearDebugTexture() { _debugTextures.clear(); }
  void GetDebugTextureList(std::vector<QORString>& names) const { names = _debugTextures; }
  void AddDebugTextureInfo(const DebugTextureInfo& info);
  void ClearDebugTextureInfo() { _debugTextureInfos.clear(); }
  void GetDebugTextureInfoList(std::vector<DebugTextureInfo>& infos) const { infos = _debugTextureInfos; }
  // It is kept in lower case.
  void SetDebugVisuTextureFilter(QORUnicodeString filter);
  void GetDebugVisuTextureFilter(QORUnicodeString& filter) const { filter = _debugTextureFilter; }
  void GetDebugBVH(VisDebugBVH& info) const { info = _debugBVH; }
  void SetDebugBVH(const VisDebugBVH& info);
  void GetDebugShadowsInfo(VisDebugShadowsInfo& info) const { info = _debugShadows; }
  void SetDebugShadowsInfo(const VisDebugShadowsInfo& info) { _debugShadows = info; }
  unsigned GetDebugObserverMode() const { return _copied.debugObserver; }
  void SetDebugObserverMode(unsigned on) { _copied.debugObserver = on != 0; }
  bool GetProfilingInfo() const { return _profiling; }
  void SetProfilingInfo(bool on) { _profiling = on; }

  // Values that host and driver leave for one another; the library only keeps them.
  EViewerType GetViewerType() const { return _copied.viewerType; }
  void SetViewerType(EViewerType type) { _copied.viewerType = type; }
  QORViewpoint* GetMainViewpoint() const { return _copied.mainViewpoint; }
  void SetMainViewpoint(QORViewpoint* viewpoint) { _copied.mainViewpoint = viewpoint; }
  void GetViewpointPersistence(ViewpointPersistence::Mode& mode) const { mode = _viewpointPersistence; }
  void SetViewpointPersistence(ViewpointPersistence::Mode mode) { _viewpointPersistence = mode; }
  bool GetNoAnimationInReframe() const { return _noAnimationInReframe; }
  void SetNoAnimationInReframe(bool on) { _noAnimationInReframe = on; }
  QORMathTransformation& GetInteractionContextMatrix() { return _interactionContext; }
  void SetInteractionContextMatrix(const QORMathTransformation& matrix) { _interactionContext = matrix; }
  bool IsGraduatedBackground() const { return _copied.graduatedBackground; }
  void SetGraduatedBackground(bool on) { _copied.graduatedBackground = on; }
  int GetGraduatedBackgroundStyle() const { return _copied.graduatedBackgroundStyle; }
  void SetGraduatedBackgroundStyle(int style) { _copied.graduatedBackgroundStyle = style; }
  bool IsFastDrawRepPathEnabled() const { return _copied.fastDrawRepPath; }
  void EnableFastDrawRepPath() { _copied.fastDrawRepPath = true; }
  void DisableFastDrawRepPath() { _copied.fastDrawRepPath = false; }
  bool IsForceDisableDirectMode() const { return _copied.directModeDisabled; }
  void ForceDisableDirectMode(bool on) { _copied.directModeDisabled = on; }
  bool GetHybridDiffVisu() const { return _copied.hybridDiff; }
  void SetHybridDiffVisu(bool on) { _copied.hybridDiff = on; }
  bool IsOptimizedRenderingForced() const { return _optimizedRenderingForced; }
  void ForceActivateOptimizedRendering(bool on) { _optimizedRenderingForced = on; }
  void IsCullingRenderEnabled(bool& on) const { on = _cullingRenderEnabled; }
  void SetCullingRenderEnabled(bool on) { _cullingRenderEnabled = on; }
  void IsGPUStorageManagerAllowed(bool& on) const { on = _gpuStorageAllowed; }
  void SetGPUStorageManagerAllowed(bool on) { _gpuStorageAllowed = on; }
  bool GetRequestTranspInZMap() const { return _transparentInZMap; }
  void RequestTranspInZMap(bool on) { _transparentInZMap = on; }
  // An unknown kind has an empty record, and takes none.
  const VisContextData& GetContextData(VisContextData::Kind kind) const;
  bool SetContextData(VisContextData::Kind kind, const VisContextData& data);

  void GetViewModeWindowType(QORString& type) const { type = _viewModeWindowType; }
  void SetViewModeWindowType(const QORString& type) { _viewModeWindowType = type; }
  bool HasViewModeContextualFilter() const { return _hasViewModeContextualFilter; }
  void SetHasViewModeContextualFilter(bool has) { _hasViewModeContextualFilter = has; }
  bool GetGlobalClippingPlanesActivationFlag() const { return _globalClippingPlanes; }
  void SetGlobalClippingPlanesActivationFlag(bool on) {
    _globalClippingPlanes = on, _clippingPlanesChanged = true;
  }
  bool HaveGlobalClippingPlanesChanged() const { return _clippingPlanesChanged; }
  void SetGlobalClippingPlanesChanged(bool changed) { _clippingPlanesChanged = changed; }

  const VisSensorUpdateInfo& GetSensorUpdateInfo() const { return _sensorUpdateInfo; }
  void SetSensorUpdateInfo(const VisSensorUpdateInfo& info);
  bool IsSinglePassStereoEnabled() const { return _singlePassStereo; }
  void EnableSinglePassStereo() { SetSinglePassStereo(true); }
  void DisableSinglePassStereo() { SetSinglePassStereo(false); }

  // The outline that the graphics hardware draws where sections cut the model.
  bool GetGPUSectionProfileActivation() const { return _sectionProfile.on; }
  void SetGPUSectionProfileActivation(bool on);
  void GetGPUSectionProfileAttributes(int& lineWidth, int& lineType, QORVisColorf& color) const;
  void SetGPUSectionProfileAttributes(int lineWidth, int lineType, const QORVisColorf& color);

  // What the driver counts.
  virtual void GetMemoryStats(QORViewpoint* viewpoint, uint64_t counters[11], float ratios[2]);
  virtual void GetObserverStats(QORViewpoint* viewpoint, vDirectStats& stats);
  virtual void GetGPUMemoryStats(vGPUMemoryStat& stats);

 private:
  struct QualityEntry {
    VisQuality::PresetID preset = VisQuality::Invalid;
    VisQualityData quality;
    bool hasCustom = false;
    VisQualityData custom;  // without overrides
  };
  struct QualityTable {
    std::array<QualityEntry, VisQuality::GIBatch> entries;  // from Static on
    bool linked = false;
    bool linkedGI = false;
    std::vector<QORString> overrideModes;  // the innermost last
  };
  struct SectionProfile {
    bool on = false;
    int lineWidth = 1;
    int lineType = 1;
    QORVisColorf color{1, 1, 1, 1};
  };
  // Plain values that a copy takes over.
  struct CopiedValues {
    EViewerType viewerType = DefaultViewer;
    QORViewpoint* mainViewpoint = nullptr;
    bool graduatedBackground = false;
    int graduatedBackgroundStyle = 0;
    bool fastDrawRepPath = false;
    bool directModeDisabled = false;
    bool hybridDiff = false;
    bool debugObserver = false;
  };
  struct StartUpSwitches;
  struct Watermarks;
  enum Motion { Manipulation, ViewpointManipulation, Animation, ViewpointAnimation, Forced, MotionCount };

  // Calls the operation on the letter of every slave window.
  template <class Operation, class... Arguments>
  void Propagate(Operation operation, const Arguments&... arguments) const {
    for (int i = 0; i < CountSlaves(); ++i) {
      if (l_QORSupport* const slave = GetSlave(i)) (slave->*operation)(arguments...);
    }
  }
  int CountSlaves() const;
  l_QORSupport* GetSlave(int index) const;

  void _InitQualityInfo();
  QualityEntry& GetQualityEntry(VisQuality::RenderMode mode);
  const QualityEntry& GetQualityEntry(VisQuality::RenderMode mode) const;
  const QualityEntry& GetEntryInForce(VisQuality::RenderMode mode) const;
  template <class Change>
  void ChangeStillQuality(bool applyOverrides, Change change);
  void InvalidatePasses();
  void ModifyDynamicQuality(const QORVisDynamicRenderingQualityData& limits);
  void SetSinglePassStereo(bool on);
  // Stores a value; a new one changes the passes.
  template <class T>
  void ChangePasses(T& member, const T& value) {
    if (std::exchange(member, value) != value) InvalidatePasses();
  }
  void _UpdateDebugMode(l_QORSupportDebugMode mode);
  static const Watermarks& _InitEngineWatermark();
  HRESULT _GetAmbiance(QORVisAmbiance& ambiance, FallbackAmbiance::EType fallback, bool result) const;
  void Filter(unsigned& depth, int on);

  void AddRayTracingSteps(int lightingFrames);
  void AddDrawSteps(const QORVisInfiniteEnvironment* environment, int lightingFrames);
  void CallContinuousDrawCallbacks();
  void SetMotion(Motion motion, unsigned depth);
  void NestMotion(Motion motion, int begin);
  void ActivateRayTracing(bool on, QORVisSupportRayTracer::EMode mode);
  bool AreSpritesStale() const;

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

  int _spritesActivated = 0;
  int _stayReadyForSprites = 0;
  int _updateSpritesMaps = 0;
  unsigned _forcedSpriteActivations = 0;
  unsigned _forcedSpriteGenerations = 0;
  unsigned _forcedSpriteDeactivations = 0;

  QualityTable _quality;
  bool _renderModeVR = false;
  std::optional<std::pair<int32_t, float>> _precisionFromQuality;  // as last given to the support
  VisOcclusionInfo _occlusionInfo;
  VisDownsamplingInfo _downsamplingInfo;
  QORVisDynamicRenderingQualityData _dynamicQuality;
  bool _usesDefaultDynamicQuality = true;
  VisShadowsInfo _shadowsInfo;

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
  std::array<bool, QORVisAlgo::Count> _algos{};
  QORString _viewModeWindowType = "Default";
  VisSensorUpdateInfo _sensorUpdateInfo;
  SectionProfile _sectionProfile;
  bool _alternateReps = false;
  bool _hasViewModeContextualFilter = false;
  bool _globalClippingPlanes = false;
  bool _clippingPlanesChanged = false;
  bool _singlePassStereo = false;
  TransparencyInfo _transparencyInfo;
  VisRTAOInfo _rtaoInfo;
  VisRTReflectionsInfo _rtReflectionsInfo;
  VisLargeAsmRenderInfo _largeAssembly;
  QORVisICCProfile _iccProfile;
  bool _iccProfileOn = false;
  bool _techviz = false;
  bool _gpgpuOnly = false;
  bool _watermarkVisible = false;
  int _cidSupportType = 0;

  std::vector<l_QORSupportDebugMode> _debugModes;
  std::vector<QORString> _debugTextures;
  std::vector<DebugTextureInfo> _debugTextureInfos;
  QORUnicodeString _debugTextureFilter;
  VisDebugBVH _debugBVH;
  VisDebugShadowsInfo _debugShadows;
  bool _profiling = false;

  CopiedValues _copied;
  ViewpointPersistence::Mode _viewpointPersistence = ViewpointPersistence::Default;
  QORMathTransformation _interactionContext;
  VisContextData _contextData;
  bool _noAnimationInReframe = false;
  bool _optimizedRenderingForced = false;
  bool _cullingRenderEnabled = true;
  bool _gpuStorageAllowed = true;
  bool _transparentInZMap = true;
};
