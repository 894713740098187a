#pragma once

#include "System/QOREventSubscriber.h"
#include "System/QORString.h"
#include "ambiance/QORVisColor.h"
#include "ambiance/QORVisHighlightRenderingData.h"
#include "io/VisSGCullingResultsService.h"
#include "support/VisSubSupportData.h"

class QORSupport;
class QORVisRenderingStyleSet;
class VisMaterialApplication;

// The part of a support's state that does not depend on its window, and that the services of the library
// reach directly. Every support has one of its own.
class QOR_EXPORT l_QORSupport : public QOREventSubscriber {
  QORDeclareClass;

  // How much wider than the view a sensor sees, for viewers that let the surroundings through.
  struct VisSensorUpdateInfo {
    float widenRate = 1.1f;
    uint8_t passThroughMode = 1;
  };

  explicit l_QORSupport(QORSupport& support);
  ~l_QORSupport() override;
  // Makes this support draw like the other one.
  void Copy(const l_QORSupport& source);

  QORSupport& GetSupport() const { return _support; }

  // Steps of a frame. Nothing is deferred, introspected or watched yet.
  void RefreshFromScene() {}
  void LockDeferredDraw() {}
  void UnlockDeferredDraw() {}
  void ComputeDeferredDraw() {}
  void UpdateIntrospectionData() {}
  void UpdateIntrospection() {}
  void LockUpdateWatcher() {}
  void UnlockUpdateWatcher() {}
  void ForceFlagToUpdate(int) {}
  void _InvalidViewpointList() {}

  // Sprites are pictures that stand for what does not change between frames.
  int AreSpritesActivated() const { return 0; }
  void ForceSpritesActivation(int) {}
  void SetUpdateSpritesMapsFlag(int flag) { _updateSpritesMaps = flag; }
  int GetUpdateSpritesMapsFlag() const { return _updateSpritesMaps; }

  const VisSubSupportData& GetSubSupportData() const { return _subSupportData; }
  void SetSubSupportData(const VisSubSupportData& data) { _subSupportData = data; }
  int IsSubSupport() const { return _subSupportData.IsSubSupport(); }

  // 0 highlight, else prehighlight.
  const QORVisHighlightRenderingData& GetHighlightRendering(unsigned which) const {
    return _highlightRendering[which != 0];
  }
  void SetHighlightRendering(unsigned which, const QORVisHighlightRenderingData& data) {
    _highlightRendering[which != 0] = data;
  }

  // What replaces the materials or the look of all reps; null for none.
  VisMaterialApplication* GetDefaultMaterialApplication() const { return nullptr; }
  QORVisRenderingStyleSet* GetCustomRenderingStyle() const { return nullptr; }

  // Whether reps that have an alternate one are drawn as that.
  bool IsAlternateRepVisuActivated() const { return _alternateReps; }
  void ActivateAlternateRepVisu(bool on) { _alternateReps = on; }

  // What the host knows of the culling, for loading data on demand.
  VisSGCullingServicesHandler& GetCullingServicesHandler() { return _cullingServices; }
  const VisSGCullingServicesHandler& GetCullingServicesHandler() const { return _cullingServices; }
  VisSGCullingResultsService* GetCullingResultsService() const {
    return _cullingServices.GetCullingResultsService();
  }

  int IsAlgoActivated(int) const { return 0; }
  int IsRayTracingActivated() const { return 0; }
  int IsRayTracingActivatedInCurrentMode() const { return 0; }

  void GetViewModeWindowType(QORString& type) const { type = _viewModeWindowType; }
  void SetViewModeWindowType(const QORString& type) { _viewModeWindowType = type; }

  unsigned char IsGlobalClippingPlanesActivated() const { return _globalClippingPlanes; }
  void SetGlobalClippingPlanesActivationFlag(bool on) { _globalClippingPlanes = on; }

  const VisSensorUpdateInfo& GetSensorUpdateInfo() const { return _sensorUpdateInfo; }
  void SetSensorUpdateInfo(const VisSensorUpdateInfo& info) { _sensorUpdateInfo = info; }
  unsigned char IsSinglePassStereoEnabled() const { return _singlePassStereo; }
  void SetSinglePassStereo(bool on) { _singlePassStereo = on; }

  // The outline that the graphics hardware draws where sections cut the model. Slave windows follow.
  bool GetGPUSectionProfileActivation() const { return _sectionProfile; }
  void SetGPUSectionProfileActivation(bool on);
  void GetGPUSectionProfileAttributes(int& lineWidth, int& lineType, QORVisColorf& color) const;
  void SetGPUSectionProfileAttributes(int lineWidth, int lineType, const QORVisColorf& color);

 private:
  // Unless somebody says otherwise.
  static bool AreAlternateRepsWanted();

  QORSupport& _support;
  VisSubSupportData _subSupportData;
  QORVisHighlightRenderingData _highlightRendering[2];
  QORString _viewModeWindowType = "Default";
  VisSensorUpdateInfo _sensorUpdateInfo;
  VisSGCullingServicesHandler _cullingServices;
  int _updateSpritesMaps = 0;
  bool _globalClippingPlanes = false;
  bool _singlePassStereo = false;
  bool _alternateReps = AreAlternateRepsWanted();
  bool _sectionProfile = false;
  int _sectionProfileLineWidth = 1;
  int _sectionProfileLineType = 1;
  QORVisColorf _sectionProfileColor{1, 1, 1, 1};
};
