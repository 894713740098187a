#pragma once

#include <atomic>

#include "System/QORExport.h"

// Switches of the process. Most come from environment variables, which are read once: all those of the first
// group at the first question to any of them. Some follow a recorded session, so that a replay sees the
// values of its day.
class QOR_EXPORT QORVisBaseEnv {
 public:
  // The representation core and memory.
  static int IsQORRepAddRefReleaseMode();  // parent links hold references
  static int SGAssertIfLifecycleIssue();
  static int HasAssertInDestroyGP();
  static int SGUseTBBAlloc();
  static bool UseVisPoolAllocator();
  // What a broken lifecycle does: 0 nothing, 1 ends the process, 2 depends on the class.
  static int GetCheckLifecycle() {
    const int mode = _CHECK_LIFECYCLE.load(std::memory_order_relaxed);
    return mode >= 0 ? mode : _InitCheckLifecycle();
  }
  static void SetCheckLifecycle(int mode) { _CHECK_LIFECYCLE = mode; }

  // Without graphics, or drawing without a window.
  static int IsQORVisNoGraphicalAPI();
  static int IsQORVisHeadlessAPI();
  static int IsNewVisu() { return 1; }
  static bool DeactivateNewVisu() { return false; }

  // Files.
  static int IsFastOpenGA();
  static int HasLDHNoShow();
  static int SGForceMonothreadedUnstreaming();
  static int SG_MutexForQORSysDRMDocument();
  static int SGUseTBBQMVsMT();
  static int SGStreamVis2DPrimitiveGroupRep();
  static int ONE_CONTAINER_QMV();

  // Drawing.
  static int NumTransparencyLayers();
  static int IsVisAreaLightClipQuad();
  static int Get_Nb_Samples_FSAA();
  static int Is_Super_Sampling_FSAA(unsigned& samples);
  static int Is_FSAA_While_Moving();
  static int AllowSgixOnHPUX();
  static int IsKerningEnabled();
  static int IsDrawPixelImageWithOldAlpha();
  static int IsUnwrapSHM();
  static int HasSketcherRenderingPrioritized();
  static int IsVBOInSharedAllowed();
  static int IsVIDGPtoolbarAvailable();
  static int IsTessalationMode();
  static bool IsActivateNewRefPlaneVisu();
  static bool Is_HCSSE_Enabled();
  static bool Is_HCSSE_Activation_Forced();
  static double HCSSE_Forced_Threshold_Value();
  static int VisSg_Force_Nodes_Deletion_Mode();
  static bool IsForcedHQAOAreaShadows();
  static bool IsForcedHQAOPrepass();
  static bool IsPipeliningActivated();
  static bool IsPipeliningSequential();
  static void SetPipeliningSequential(bool on);

  // Debugging aids.
  static int IsCheckUpSurfacicRep();
  static int IsCheckUpQMVContainer();
  static int IsDebugLightSceneGraph();
  static int IsDebugLightSceneGraphStack();
  // By the name that the variable VisMaterialDebug lists, such as "Traces".
  static bool GetVisMaterialDebugMode(const char* name);
  static void SetVisMaterialDebugMode(const char* name, bool on);
  // For those who ask often: the bit of a mode, and the bits of all that are on.
  static unsigned GetVisMaterialDebugBit(const char* name);
  static unsigned GetVisMaterialDebugBits();

  // Versions of features, which follow a recorded session.
  static int GetDrawVersion();
  static int GetDeferredDrawVersion();
  static bool IsDeferredDrawRecordable() { return GetDeferredDrawVersion() > 0; }
  static int GetAmbianceVersion();
  static int GetHighlightVersion();
  static bool IsAmbianceActivated(int mode);
  static bool IsHighlightActivated(int mode);
  static bool IsAppearanceViewModeActivated();
  static unsigned IsNewQualityMgtActive();
  static void SetNewQualityMgtActive(unsigned value);
  // False in test sessions and while a session is recorded or replayed.
  static bool IsNotAnTKZ();
  static bool IsAnTKZ() { return !IsNotAnTKZ(); }

 private:
  static int _InitCheckLifecycle();
  static std::atomic<int> _CHECK_LIFECYCLE;  // -1 until it is read
};
