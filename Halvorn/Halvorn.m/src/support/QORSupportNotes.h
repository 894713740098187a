/*
 * Stores settings and hands them back, without redrawing or telling anyone about a change. The
 * values fall into two groups: those in CopiedValues go along as a block when Copy runs, the
 * others stay with their own support. The activation of global clipping planes is the exception:
 * it lies outside the block, yet Copy carries it over through its setter, so that the change flag
 * is raised as well.
 */
#pragma once

#include "Math/QORMathTransformation.h"
#include "System/QORString.h"
#include "support/VisSupportRecords.h"

class QORViewpoint;

// Part of a support's letter: values that host and driver leave for one another; the library only keeps them.
class QOR_EXPORT QORSupportNotes {
 public:
  // Of these, hosts and drivers know further values.
  enum EViewerType : int { DefaultViewer = 2 };
  struct ViewpointPersistence {
    // Kept: their display lists outlast DrawWithDefaultRender.
    enum Mode : int { Default = 0, Kept = 1 };
  };

  EViewerType GetViewerType() const { return _copied.viewerType; }
  void SetViewerType(EViewerType type) { _copied.viewerType = type; }
  QORViewpoint* GetMainViewpoint() const { return _copied.mainViewpoint; }
  // The pointer is stored as it is and not released here, so the caller has to reset it before the
  // viewpoint goes away.
  void SetMainViewpoint(QORViewpoint* viewpoint) { _copied.mainViewpoint = viewpoint; }
  void GetViewpointPersistence(ViewpointPersistence::Mode& mode) const { mode = _viewpointPersistence; }
  void SetViewpointPersistence(ViewpointPersistence::Mode mode) { _viewpointPersistence = mode; }
  bool GetNoAnimationInReframe() const { return _noAnimationInReframe; }
  void SetNoAnimationInReframe(bool on) { _noAnimationInReframe = on; }
  // The reference is writable: callers can alter the matrix in place, without going through the
  // setter.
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
  unsigned GetDebugObserverMode() const { return _copied.debugObserver; }
  // Only on or off is kept: a mode of 4 goes in, and GetDebugObserverMode gives back 1.
  void SetDebugObserverMode(unsigned on) { _copied.debugObserver = on != 0; }
  bool IsOptimizedRenderingForced() const { return _optimizedRenderingForced; }
  void ForceActivateOptimizedRendering(bool on) { _optimizedRenderingForced = on; }
  void IsCullingRenderEnabled(bool& on) const { on = _cullingRenderEnabled; }
  void SetCullingRenderEnabled(bool on) { _cullingRenderEnabled = on; }
  void IsGPUStorageManagerAllowed(bool& on) const { on = _gpuStorageAllowed; }
  void SetGPUStorageManagerAllowed(bool on) { _gpuStorageAllowed = on; }
  bool GetRequestTranspInZMap() const { return _transparentInZMap; }
  void RequestTranspInZMap(bool on) { _transparentInZMap = on; }
  bool GetProfilingInfo() const { return _profiling; }
  void SetProfilingInfo(bool on) { _profiling = on; }
  // An unknown kind has an empty record, and takes none.
  const VisContextData& GetContextData(VisContextData::Kind kind) const;
  // Returns whether the data was stored; for another kind than Default the call changes nothing.
  bool SetContextData(VisContextData::Kind kind, const VisContextData& data);

  void GetViewModeWindowType(QORString& type) const { type = _viewModeWindowType; }
  void SetViewModeWindowType(const QORString& type) { _viewModeWindowType = type; }
  bool HasViewModeContextualFilter() const { return _hasViewModeContextualFilter; }
  void SetHasViewModeContextualFilter(bool has) { _hasViewModeContextualFilter = has; }
  bool GetGlobalClippingPlanesActivationFlag() const { return _globalClippingPlanes; }
  // The change flag goes up even if the value is the same as before. Callers that want to report
  // real changes only must compare first, as Copy does.
  void SetGlobalClippingPlanesActivationFlag(bool on) {
    _globalClippingPlanes = on, _clippingPlanesChanged = true;
  }
  bool HaveGlobalClippingPlanesChanged() const { return _clippingPlanesChanged; }
  // Whoever has dealt with a change clears the flag here; setting the activation doesn't lower it,
  // not even when it returns to its earlier value.
  void SetGlobalClippingPlanesChanged(bool changed) { _clippingPlanesChanged = changed; }

 protected:
  void Copy(const QORSupportNotes& source);

 private:
  // Copy assigns this struct as a whole, so a field added here is copied without further code. A
  // field added outside it stays behind unless Copy gets a line for it.
  struct CopiedValues {
    EViewerType viewerType = DefaultViewer;
    // After a copy both supports point to the same viewpoint.
    QORViewpoint* mainViewpoint = nullptr;
    bool graduatedBackground = false;
    int graduatedBackgroundStyle = 0;
    bool fastDrawRepPath = false;
    bool directModeDisabled = false;
    bool hybridDiff = false;
    bool debugObserver = false;
  };

  CopiedValues _copied;
  ViewpointPersistence::Mode _viewpointPersistence = ViewpointPersistence::Default;
  QORMathTransformation _interactionContext;
  VisContextData _contextData;
  QORString _viewModeWindowType = "Default";
  bool _hasViewModeContextualFilter = false;
  bool _globalClippingPlanes = false;
  // Starts lowered, so the initial activation state doesn't count as a change.
  bool _clippingPlanesChanged = false;
  bool _noAnimationInReframe = false;
  bool _optimizedRenderingForced = false;
  // This flag and the next two start as true, unlike the other switches, so a support that nobody
  // has set up allows them.
  bool _cullingRenderEnabled = true;
  bool _gpuStorageAllowed = true;
  bool _transparentInZMap = true;
  bool _profiling = false;
};
