#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "System/QOREventSubscriber.h"
#include "System/QORHandler.h"
#include "System/QORMutex.h"
#include "System/QORString.h"
#include "ambiance/QORVisDynamicRenderingQualityData.h"
#include "ambiance/QORVisHighlightRenderingData.h"
#include "culling/VisSGCullingResultsService.h"
#include "environment/QORVisSupportRayTracer.h"
#include "graph/QORSupportTypes.h"
#include "quality/VisQualityData.h"
#include "support/QORSupportUpdateWatcher.h"
#include "support/QORVisDeferredDrawStack.h"
#include "support/VisSubSupportData.h"

class CustomPassManager;
class QORGraphicMaterial;
class QORSupport;
class QORViewpoint;
class QORMathPoint;
class QORMathVector;
class QORSupportEnvironmentBinding;
class QORVisInfiniteEnvGroundOverload;
class QORVisInfiniteEnvMainOverload;
class QORVisInfiniteEnvironment;
class QORVisIntrospectionData;
class QORVisStyle;
class QORVisRenderingStyleSet;
class VisMaterialApplication;
class VisSGUniqueOccurrenceIDHandler;
struct vDirectStats;
struct vGPUMemoryStat;

// For picking by a picture of identifiers.
struct QORVisGPUPickingData {
  uint32_t fast = 0;
};

struct VisShadowsInfo {
  bool fitsBoundingBox = true;  // else shadow maps cover the bounding sphere of the scene
};

struct VisOcclusionInfo {
  float factor = 1;  // above 1, what is nearly hidden counts as hidden
  uint32_t option = 0;
};

struct VisDownsamplingInfo {
  uint32_t option = 1;
  float factor = 1;  // of the picture's width and height
};

struct ZMode {
  using Mode = VisQuality::DepthMode;
};

// Switches for the passes of a driver.
struct QORVisAlgo {
  enum Type : int { GammaCorrection = 7, Count = 14 };
};

// The part of a support's state that does not depend on its window, and that the services of the library
// reach directly. Every support has one of its own. Most setters repeat themselves on the slave windows.
class QOR_EXPORT l_QORSupport : public QOREventSubscriber {
  QORDeclareClass;

  // How much wider than the view a sensor sees, for viewers that let the surroundings through.
  struct VisSensorUpdateInfo {
    float widenRate = 1.1f;
    uint8_t passThroughMode = 1;
  };
  // Drivers know further ones.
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
  void NextDeferredStep(bool& draw) { _deferredDraw.NextStep(draw); }
  int EndDeferredDraw() { return _deferredDraw.EndStep(); }
  void LockDeferredDraw() { _deferredDraw.Lock(); }
  void UnlockDeferredDraw() { _deferredDraw.Unlock(); }
  bool IsDeferredDrawActivated() const { return _deferredDraw.IsActivated(); }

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
  void GetShadowsInfo(VisShadowsInfo& info) const { info = _shadowsInfo; }
  void SetShadowsInfo(const VisShadowsInfo& info);

  // 0 highlight, else prehighlight.
  const QORVisHighlightRenderingData& GetHighlightRendering(unsigned which) const {
    return _highlightRendering[which != 0];
  }
  void SetHighlightRendering(unsigned which, const QORVisHighlightRenderingData& data);

  // What reps without a material of their own are drawn with, as the view mode has it; null for none.
  VisMaterialApplication* GetDefaultMaterialApplication() const { return _defaultMaterialApplication; }
  void UpdateDefaultMaterialApplication();
  // The materials that show the colours of the graphic attributes, from 0 to 2.
  QORGraphicMaterial* GetGASLookMaterial(int index) const;
  void SetGASLookMaterial(QORGraphicMaterial* material, int index);
  QORVisRenderingStyleSet* GetCustomRenderingStyle() const { return _customRenderingStyle; }
  void SetCustomRenderingStyle(QORVisRenderingStyleSet* style);

  void ActivateGPUPicking(bool on, const QORVisGPUPickingData& data);
  // Null until it is first activated.
  VisSGUniqueOccurrenceIDHandler* GetUniqueOccurrenceIDManager() const { return _occurrenceIds.get(); }
  bool IsGPUPickingActivated() const { return _gpuPicking; }
  const QORVisGPUPickingData& GetGPUPickingData() const { return _gpuPickingData; }

  // Ray tracing. Once it is enabled as a view mode, the support switches it with that mode's bit.
  void EnableRTVM() { _rayTracingViewModeEnabled = true; }
  bool IsRTVMEnabled() const { return _rayTracingViewModeEnabled; }
  void ActivateRayTracingViewMode(bool on);
  void StoreViewModeForRayTracing(int viewMode) { _viewModeBeforeRayTracing = viewMode; }
  int GetStoreViewModeForRayTracing() const { return _viewModeBeforeRayTracing; }
  bool IsRayTracingActivated() const { return _rayTracer.IsActivated(); }
  bool IsRayTracingActivatedInCurrentMode() const;
  const QORVisRayTracingProperties& GetClapRayTracingProperties() const {
    return _rayTracer.GetClapProperties();
  }
  void SetClapRayTracingProperties(const QORVisRayTracingProperties& properties);
  void UpdateRaytracingProperties() { _rayTracer.UpdateProperties(_support); }

  const VisSubSupportData& GetSubSupportData() const { return _subSupportData; }
  void SetSubSupportData(const VisSubSupportData& data) { _subSupportData = data; }
  int IsSubSupport() const { return _subSupportData.IsSubSupport(); }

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
  void AddDebugMode(l_QORSupportDebugMode mode);
  unsigned char GetDebugModeFlag(l_QORSupportDebugMode mode) const;

  void GetViewModeWindowType(QORString& type) const { type = _viewModeWindowType; }
  void SetViewModeWindowType(const QORString& type) { _viewModeWindowType = type; }
  bool HasViewModeContextualFilter() const { return _hasViewModeContextualFilter; }
  void SetHasViewModeContextualFilter(bool has) { _hasViewModeContextualFilter = has; }
  bool GetGlobalClippingPlanesActivationFlag() const { return _globalClippingPlanes; }
  void SetGlobalClippingPlanesActivationFlag(bool on) { _globalClippingPlanes = on; }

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
  struct StartUpSwitches;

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
  bool IsViewMoving() const;
  void ModifyDynamicQuality(const QORVisDynamicRenderingQualityData& limits);
  void SetSinglePassStereo(bool on);

  QORSupport& _support;

  QORSupportUpdateWatcher _watcher;
  QORMutex _watcherMutex;
  bool _introspectionRequested = true;
  unsigned _introspection = 0;
  unsigned _introspectionInDynamic = 0;
  QORHandler<QORVisIntrospectionData> _introspectionData;
  QORHandler<QORVisInfiniteEnvGroundOverload> _groundOverload;
  std::unique_ptr<QORSupportEnvironmentBinding> _sceneAmbiance;
  QORString _infEnvWindowType;
  QORVisDeferredDrawStack _deferredDraw;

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
  QORHandler<VisMaterialApplication> _defaultMaterialApplication;
  std::array<QORHandler<QORGraphicMaterial>, 3> _gasLookMaterials;
  QORHandler<QORVisRenderingStyleSet> _customRenderingStyle;

  bool _gpuPicking = false;
  QORVisGPUPickingData _gpuPickingData;
  std::shared_ptr<VisSGUniqueOccurrenceIDHandler> _occurrenceIds;
  QORVisSupportRayTracer _rayTracer;
  bool _rayTracingViewModeEnabled = false;
  int _viewModeBeforeRayTracing = 0;

  std::shared_ptr<CustomPassManager> _customPasses;
  VisSubSupportData _subSupportData;
  VisSGCullingServicesHandler _cullingServices;
  std::array<bool, QORVisAlgo::Count> _algos{};
  std::vector<l_QORSupportDebugMode> _debugModes;
  QORString _viewModeWindowType = "Default";
  VisSensorUpdateInfo _sensorUpdateInfo;
  SectionProfile _sectionProfile;
  bool _alternateReps = false;
  bool _hasViewModeContextualFilter = false;
  bool _globalClippingPlanes = false;
  bool _singlePassStereo = false;
};
