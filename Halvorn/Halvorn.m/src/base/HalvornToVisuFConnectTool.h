#pragma once

#include <utility>

#include "System/QORSysTypes.h"

class QOR2DViewpoint;
class QOR3DScalePlaneRep;
class QOREPickingAlgo;
class QORFrameManager;
class QORGraphicAttributeSet;
class QORGraphicWindow;
class QORIndicator;
class QORManipulator;
class QORMetaClass;
class QORRender;
class QORRep;
class QORRepPath;
class QORSupport;
class QORSwapEvent;
class QORUpdateEvent;
class QORViewer;
class QORViewpoint;
class QORVisualizationDeferredScheduler;
class QORVizDisplayContext;
class QORVizViewer;
class VisGPGPUPrimitive;
class VisGPGPUProgram;
class VisMultipipeData;
class l_QORSupport;
template <class T>
class list;
enum QORVisRepresentationRole : int;

// The hook by which a host viewer above the library serves it. The host derives from it; the last one built
// is asked. Every operation answers false, and leaves its outputs alone, when there is no host or nothing may
// be shown.
class QOR_EXPORT HalvornToVisuFConnectTool {
 public:
  HalvornToVisuFConnectTool(const HalvornToVisuFConnectTool&) = delete;
  HalvornToVisuFConnectTool& operator=(const HalvornToVisuFConnectTool&) = delete;

  // Null without a host.
  static HalvornToVisuFConnectTool* GetImplInstance() { return _implInstance; }
  static void RegisterImplInstance(HalvornToVisuFConnectTool* instance) { _implInstance = instance; }
  // The process works without graphics: the host's viewers are not there.
  static bool IsNonVisuMode();
  static void SetNonVisuMode(bool on);

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"  // names below only tell what a parameter is
// One operation: the static one that the library calls, and the one with the suffix Impl that the host
// overrides.
#define ToHost(Operation, ...)                                                                     \
  template <class... Arguments>                                                                    \
  static bool Operation(Arguments&&... arguments) {                                                \
    return IsHostThere() && _implInstance->Operation##Impl(std::forward<Arguments>(arguments)...); \
  }                                                                                                \
  virtual bool Operation##Impl(__VA_ARGS__) {                                                      \
    return false;                                                                                  \
  }                                                                                                \
  static_assert(true)

  // The frame manager, the deferred scheduler, and the requests to draw that the library passes on to them.
  ToHost(CreateQORFrameManager, QORFrameManager*&);
  ToHost(DeleteQORFrameManager, QORFrameManager*&);
  ToHost(DeleteInstance_QORVisuIdleListener);
  ToHost(Get_QORVisualizationDeferredScheduler, QORVisualizationDeferredScheduler*&);
  ToHost(DrawRequest, QORVisualizationDeferredScheduler*, QORGraphicWindow*);
  virtual bool DrawRequestImpl(QORFrameManager*, QORGraphicWindow*) {
    return false;
  }
  ToHost(DrawDeferredRequest, QORVisualizationDeferredScheduler*, QORGraphicWindow*);
  ToHost(DoDrawJob, QORFrameManager*);
  ToHost(NeedDrawEvent, QORFrameManager*, int& needed);
  ToHost(SetNewAlgoOnGW, QORFrameManager*, QORGraphicWindow*);
  ToHost(ResetAndRedraw, QORFrameManager*&);
  ToHost(AddDeferredWindow, QORVisualizationDeferredScheduler*, QORSupport*);
  ToHost(RemoveDeferredWindow, QORVisualizationDeferredScheduler*, QORSupport*);
  ToHost(ActivateDynamicMode, QORVisualizationDeferredScheduler*&, unsigned on);
  ToHost(IsDynamicMode, const l_QORSupport*, int& dynamic);
  ToHost(IsDrawingDeferredDraw, QORSupport*, int& drawing);
  ToHost(CreateQORUpdateEvent, QORUpdateEvent*&);
  ToHost(CreateQORSwapEvent, QORSwapEvent*&);
  ToHost(ReleaseQORUpdateEvent, QORUpdateEvent*&);
  ToHost(ReleaseQORSwapEvent, QORSwapEvent*&);

  // Viewers.
  ToHost(GetSupport, QORVizViewer*&, QORSupport*&);
  ToHost(GetGraphicSize, QORVizViewer*&, float& width, float& height);
  ToHost(GetQORViewer, QORVizViewer*, QORViewer*&);
  ToHost(GetDisplayContext, QORVizViewer*&, QORVizDisplayContext*&);
  ToHost(GetMain2DViewpoint, QORVizViewer*, QOR2DViewpoint*&);
  ToHost(QORVizViewer_GetCurrentViewer, QORVizViewer*&);
  ToHost(QORVizViewer_InitViewerClassList);
  ToHost(QORVizViewer_GetNextClassElement, QORVizViewer*&);
  ToHost(DispatchViewModeModifiedEvent, QORVizViewer*);
  ToHost(DispatchInfiniteEnvModifiedEvent, QORVizViewer*);
  ToHost(InvalidInfiniteEnv, QORVizViewer*, int update);
  ToHost(UpdateStereoOnCIDViewers);

  // Viewpoints.
  ToHost(Invalidate, QORViewpoint*, void*& token, QORVisRepresentationRole& role);
  ToHost(StartAnimation, QORViewpoint*, void*& data);
  ToHost(StopAnimation, QORViewpoint*, void*& data);
  // May move the near plane that suits this far plane.
  ToHost(AdjustNearPlane, float farPlane, float& nearPlane);
  // May replace the indicator of a 3D viewpoint, which is attached when the answer is true and `attach` set.
  ToHost(AdjustIndicator, QORIndicator*&, int& attach);
  ToHost(QOR2DViewpoint_AttachIndicator, QOR2DViewpoint*, QORIndicator*&);

  // Windows that several machines or pipes draw together.
  ToHost(MetaObject_QORGraphicWindow, QORMetaClass*&);
  ToHost(GetMultipipeData, const QORSupport* window, VisMultipipeData*&);
  ToHost(IsMultipipeActivated, VisMultipipeData*, int& activated);
  ToHost(IsSlaveWindow, const QORSupport* window, int& slave);
  ToHost(GetMasterGWForPassiveStereoCulling, const QORSupport* window, QORSupport*& master);
  ToHost(GetSlaveWindowIndex, VisMultipipeData*, int& index);
  ToHost(IsTechVizCapturedSupport, QORSupport*&, unsigned& captured);

  // Reps.
  ToHost(DereferenceRep, QORManipulator*&, QORRep*);
  ToHost(UpdatePathElementBounding, QORRep*);
  ToHost(ComputeScaleInCylindric, QOR3DScalePlaneRep*, QORVizViewer*&);
  ToHost(Picking, QOREPickingAlgo*, float x, float y, QORRender*, QORRepPath*, list<QORViewpoint>&, int, int);
  ToHost(MetaObject_QORPolitnessHighlightCullingRender, QORMetaClass*&);
  ToHost(ComputePoliteAlpha, QORRender*, QORGraphicAttributeSet*, int, int& alpha);
  ToHost(GetPoliteFaceMode, QORRender*, int& mode);

  // Graphics hardware.
  ToHost(GetVideoMemory, unsigned& bytes);
  ToHost(SetVisGPGPUProgram, VisGPGPUPrimitive*, VisGPGPUProgram*&, HRESULT&);
  ToHost(ReleaseVisGPGPUProgram, VisGPGPUProgram*&);
  ToHost(Compute, VisGPGPUPrimitive*, HRESULT&);
  ToHost(Prepare, VisGPGPUPrimitive*, void*, void*);

#undef ToHost
#pragma GCC diagnostic pop

 protected:
  HalvornToVisuFConnectTool();
  virtual ~HalvornToVisuFConnectTool();

 private:
  static bool IsHostThere() {
    return _implInstance && !IsNonVisuMode();
  }

  static HalvornToVisuFConnectTool* _implInstance;
};
