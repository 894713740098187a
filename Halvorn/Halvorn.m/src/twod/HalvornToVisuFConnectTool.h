#pragma once

#include "System/QORExport.h"

class QORFrameManager;
class QORGraphicWindow;
class QORManipulator;
class QORRep;
class QORSupport;
class QORVisualizationDeferredScheduler;

// The hook by which a host viewer above the library serves it. The host derives from it; the last one built is asked.
// Every operation answers false, and leaves its outputs alone, when there is no host or nothing may be shown.
class QOR_EXPORT HalvornToVisuFConnectTool {
 public:
  HalvornToVisuFConnectTool(const HalvornToVisuFConnectTool&) = delete;
  HalvornToVisuFConnectTool& operator=(const HalvornToVisuFConnectTool&) = delete;

  // Null without a host.
  static HalvornToVisuFConnectTool* GetImplInstance() { return _implInstance; }
  // The process works without graphics: the host's viewers are not there.
  static bool IsNonVisuMode();
  static void SetNonVisuMode(bool on);

// One operation: the static one that the library calls, and the one with the suffix Impl that the host overrides.
#define ToHost0(Operation)                                      \
  static bool Operation() {                                     \
    return IsHostThere() && _implInstance->Operation##Impl();   \
  }                                                             \
  virtual bool Operation##Impl() { return false; }
#define ToHost1(Operation, A)                                   \
  static bool Operation(A a) {                                  \
    return IsHostThere() && _implInstance->Operation##Impl(a);  \
  }                                                             \
  virtual bool Operation##Impl(A) { return false; }
#define ToHost2(Operation, A, B)                                  \
  static bool Operation(A a, B b) {                               \
    return IsHostThere() && _implInstance->Operation##Impl(a, b); \
  }                                                               \
  virtual bool Operation##Impl(A, B) { return false; }

  // The frame manager and the requests to draw that the library passes on.
  ToHost1(CreateQORFrameManager, QORFrameManager*&)
  ToHost1(DeleteQORFrameManager, QORFrameManager*&)
  ToHost0(DeleteInstance_QORVisuIdleListener)
  ToHost1(Get_QORVisualizationDeferredScheduler, QORVisualizationDeferredScheduler*&)
  ToHost2(DrawRequest, QORVisualizationDeferredScheduler*, QORGraphicWindow*)
  ToHost2(DrawRequest, QORFrameManager*, QORGraphicWindow*)
  ToHost2(DrawDeferredRequest, QORVisualizationDeferredScheduler*, QORGraphicWindow*)
  ToHost1(DoDrawJob, QORFrameManager*)
  ToHost2(NeedDrawEvent, QORFrameManager*, int&)
  ToHost2(SetNewAlgoOnGW, QORFrameManager*, QORGraphicWindow*)
  ToHost1(ResetAndRedraw, QORFrameManager*&)

  // The host forgets the manipulator of a rep.
  ToHost2(DereferenceRep, QORManipulator*&, QORRep*)

  // Whether somebody else takes over what the support draws: then nothing is culled.
  ToHost2(IsTechVizCapturedSupport, QORSupport*&, unsigned&)

#undef ToHost0
#undef ToHost1
#undef ToHost2

 protected:
  HalvornToVisuFConnectTool();
  virtual ~HalvornToVisuFConnectTool();

 private:
  static bool IsHostThere() { return _implInstance && !IsNonVisuMode(); }

  static HalvornToVisuFConnectTool* _implInstance;
};
