#include "base/QORVisBaseEnv.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string_view>
#include <strings.h>

#include "Engine/VKLKernel.h"
#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "settings/QORVisualizationSettings.h"

namespace {

bool IsSet(const char* name) {
  return QORGetEnv(name) != nullptr;
}

// 0 when the variable is not defined.
char FirstChar(const char* name) {
  const char* const value = QORGetEnv(name);
  return value ? *value : 0;
}

int Number(const char* name) {
  const char* const value = QORGetEnv(name);
  return value ? std::atoi(value) : 0;
}

bool Is(const char* value, const char* word) {
  return strcasecmp(value, word) == 0;
}

int NodesDeletionMode() {
  const char* const value = QORGetEnv("VisSgForceNodesDeletionMode");
  if (!value) return 0;
  char* end;
  const long mode = std::strtol(value, &end, 10);
  return *end == 0 && mode >= 0 && mode <= 4 ? static_cast<int>(mode) : 0;
}

bool PoolsAllowed() {
  const char* const tool = QORGetEnv("BVK_TKZ_EXECTOOL");
  const std::string_view name = tool ? tool : "";
  return name != "MemoryCheck" && name != "KVVerifier" && Number("NoVisPoolAllocator") == 0;
}

// The switches that are read together.
struct Environment {
  bool checkUpSurfacicRep = IsSet("QORVISCHECKUP_SURFACICREP");
  bool checkUpQMVContainer = IsSet("QORVISCHECKUP_QMVCONTAINER");
  bool fastOpenGA = !IsSet("TMC_QORFASTOPENGRAPHICATTRIBUTES");
  bool assertInDestroyGP = IsSet("QORAssertInDestroyGP");
  bool ldhNoShow = IsSet("QORVisLDHNoShow");
  bool debugLightSceneGraph = IsSet("QORVizDebugLSG");
  bool debugLightSceneGraphStack = IsSet("QORVizDebugLSGStack");
  int transparencyLayers = Number("QORVisTransparencyLayers");
  bool areaLightClipQuad = IsSet("Vis_AreaLight_ClipQuad");
  int samplesFSAA = Number("QORVIS_NB_SAMPLES_FSAA");
  bool sgixOnHPUX = IsSet("QORAllowSgixOnHpux");
  int fsaaWhileMoving = Number("QORVIS_FSAA_WHILE_MOVING");
  bool kerning = IsSet("QOR_KERNING");
  bool oldAlpha = IsSet("QOR_DRAW_PIXELIMAGE_OLD_ALPHA");
  bool unwrapSHM = IsSet("QORUnwrapSHM") || IsSet("QOR_UNFOLD_UV");
  bool sketcherPrioritized = FirstChar("QOR_PRIORITIZE_SKETCHER_RENDERING") != '0';
  bool vboInShared = FirstChar("QORVBOInShared") != '0';
  bool vidGPToolbar = FirstChar("VID_GP_TOOLBAR_VISIBILITY") != '0';
  bool repAddRefRelease = FirstChar("QORRep_AddRef_Release") != '0';
  bool headless = FirstChar("QORVisHeadlessAPI") == '1';
  bool oldTessellation = IsSet("QORActivateVisTesselationOld");
  bool monothreadedUnstreaming = FirstChar("SGForceMonothreadedUnstreaming") == '1';
  bool mutexForDRMDocument = FirstChar("SG_MutexForQORSysDRMDocument") != '0';
  bool tbbFiles = FirstChar("SG_UseTBB") != '0' && !IsSet("ReplayPurify");
  bool tbbAlloc = FirstChar("SG_UseTBB_Alloc") != '0' && !IsSet("ReplayPurify");
  bool stream2DPrimitiveGroups = FirstChar("SG_StreamVis2DPrimitiveGroupRep") != '0';
  bool assertIfLifecycleIssue = FirstChar("SGAssertIfLifecycleIssue") == '1';
  bool oneContainer = FirstChar("ONE_CONTAINER_QMV") != '0';
  bool hcsse = Number("HCSSE_ENABLED") != 0;
  bool hcsseForced = false;
  double hcsseThreshold = 0.02;
  int nodesDeletionMode = NodesDeletionMode();
  bool poolAllocator = PoolsAllowed();
  bool newRefPlane = !IsSet("DeactivateNewRefPlaneVisu");
  bool noGraphics =
      FirstChar("QORVisNoGraphicalAPI") == '1' || !VKL::vDynamicLoader::PreloadLibrary("VisREBase");

  Environment() {
    const char* const threshold = hcsse ? QORGetEnv("HCSSE_FORCE_ACTIVATE_THRESHOLD") : nullptr;
    if (!threshold) return;
    char* end;
    const double value = std::strtod(threshold, &end);
    if (end == threshold) return;
    hcsseForced = true;
    hcsseThreshold = value;
  }
};

const Environment& Env() {
  static const Environment environment;
  return environment;
}

QORRecord* ActiveRecord() {
  QORRecord* const record = QORRecord::GetMain();
  return record && (record->IsCapture() || record->IsReplay()) ? record : nullptr;
}

// A replay takes the level of its recording, 0 when that didn't know the feature; a capture notes the level.
int FollowRecord(const char* key, int level) {
  QORRecord* const record = ActiveRecord();
  if (record && record->IsReplay()) {
    level = 0;
    record->GetSoftwareRecordLevel(key, level);
  } else if (record) {
    record->SetSoftwareRecordLevel(key, level);
  }
  return level;
}

constexpr const char* materialDebugModes[] = {"Traces",
                                              "ConvertZRW",
                                              "StreamOriginalMat",
                                              "RenderOriginalMat",
                                              "ConvertOnlyPhysical",
                                              "EVisuPBRAsPerfMat",
                                              "SpecGlossToKVPBR_InvertNormY",
                                              "SpecGlossToKVPBR_ForceHighlt"};

std::atomic<unsigned>& MaterialDebugMode() {
  static std::atomic<unsigned> modes = [] {
    const char* const value = QORGetEnv("VisMaterialDebug");
    const std::string_view text = value ? value : "";
    unsigned bits = 0;
    for (unsigned i = 0; i < std::size(materialDebugModes); ++i) {
      if (text.find(materialDebugModes[i]) != text.npos) bits |= 1u << i;
    }
    return bits;
  }();
  return modes;
}

unsigned MaterialDebugBit(const char* name) {
  for (unsigned i = 0; name && i < std::size(materialDebugModes); ++i) {
    if (std::string_view(name) == materialDebugModes[i]) return 1u << i;
  }
  return 0;
}

bool ReadPipelining() {
  const char* const value = QORGetEnv("VisPipelining");
  if (ActiveRecord()) return value && (*value == '2' || Is(value, "forced"));
  if (!value) return !IsSet("VisDisablePipelining") || FirstChar("VisDisablePipelining") == '0';
  return *value != '0' && !Is(value, "disabled") && !Is(value, "off");
}

int ReadAmbianceDefault() {
  const char* const value = QORGetEnv("QORVIS_AMBIANCE_NEWDEFAULT");
  if (value) return std::atoi(value);
  return QORVisBaseEnv::IsNotAnTKZ() && !IsSet("VisForceSoftwareRasterizer") && !IsSet("VisRasterType");
}

unsigned ReadNewQualityMgt() {
  const char* const value = QORGetEnv("VisQuality");
  if (value && *value) return static_cast<unsigned>(std::atoi(value));
  return IsSet("VisQuality_OFF") ? 0 : static_cast<unsigned>(FollowRecord("VisQuality", 1));
}

constinit std::atomic<int64_t> newQualityMgt{-1};  // -1 until it is decided

std::atomic<bool>& PipeliningSequential() {
  static std::atomic<bool> sequential =
      IsSet("VisPipeliningSequential") && FirstChar("VisPipeliningSequential") != '0';
  return sequential;
}

}  // namespace

constinit std::atomic<int> QORVisBaseEnv::_CHECK_LIFECYCLE{-1};

int QORVisBaseEnv::_InitCheckLifecycle() {
  const char* const value = QORGetEnv("VisCheckLifecycle");
  int mode = 1;
  if (value && (*value == '0' || Is(value, "disabled") || Is(value, "off"))) mode = 0;
  if (value && (*value == '2' || Is(value, "vassert"))) mode = 2;
  int unread = -1;
  return _CHECK_LIFECYCLE.compare_exchange_strong(unread, mode) ? mode : unread;
}

int QORVisBaseEnv::IsQORRepAddRefReleaseMode() {
  return Env().repAddRefRelease;
}
int QORVisBaseEnv::SGAssertIfLifecycleIssue() {
  return Env().assertIfLifecycleIssue;
}
int QORVisBaseEnv::HasAssertInDestroyGP() {
  return Env().assertInDestroyGP;
}
int QORVisBaseEnv::SGUseTBBAlloc() {
  return Env().tbbAlloc;
}
bool QORVisBaseEnv::UseVisPoolAllocator() {
  return Env().poolAllocator;
}
int QORVisBaseEnv::IsQORVisNoGraphicalAPI() {
  return Env().noGraphics;
}
int QORVisBaseEnv::IsQORVisHeadlessAPI() {
  return Env().headless;
}

int QORVisBaseEnv::IsFastOpenGA() {
  return Env().fastOpenGA;
}
int QORVisBaseEnv::HasLDHNoShow() {
  return Env().ldhNoShow;
}
int QORVisBaseEnv::SGForceMonothreadedUnstreaming() {
  return Env().monothreadedUnstreaming;
}
int QORVisBaseEnv::SG_MutexForQORSysDRMDocument() {
  return Env().mutexForDRMDocument;
}
int QORVisBaseEnv::SGUseTBBQMVsMT() {
  return Env().tbbFiles;
}
int QORVisBaseEnv::SGStreamVis2DPrimitiveGroupRep() {
  return Env().stream2DPrimitiveGroups;
}
int QORVisBaseEnv::ONE_CONTAINER_QMV() {
  return Env().oneContainer;
}

int QORVisBaseEnv::NumTransparencyLayers() {
  return Env().transparencyLayers;
}
int QORVisBaseEnv::IsVisAreaLightClipQuad() {
  return Env().areaLightClipQuad;
}
int QORVisBaseEnv::Get_Nb_Samples_FSAA() {
  return std::max(Env().samplesFSAA, 0);
}
int QORVisBaseEnv::Is_Super_Sampling_FSAA(unsigned& samples) {
  samples = static_cast<unsigned>(Env().samplesFSAA);
  return Env().samplesFSAA > 0;
}
int QORVisBaseEnv::Is_FSAA_While_Moving() {
  return Env().fsaaWhileMoving;
}
int QORVisBaseEnv::AllowSgixOnHPUX() {
  return Env().sgixOnHPUX;
}
int QORVisBaseEnv::IsKerningEnabled() {
  return Env().kerning;
}
int QORVisBaseEnv::IsDrawPixelImageWithOldAlpha() {
  return Env().oldAlpha;
}
int QORVisBaseEnv::IsUnwrapSHM() {
  return Env().unwrapSHM;
}
int QORVisBaseEnv::HasSketcherRenderingPrioritized() {
  return Env().sketcherPrioritized;
}
int QORVisBaseEnv::IsVBOInSharedAllowed() {
  return Env().vboInShared;
}
int QORVisBaseEnv::IsVIDGPtoolbarAvailable() {
  return Env().vidGPToolbar;
}
int QORVisBaseEnv::IsTessalationMode() {
  return Env().oldTessellation;
}
bool QORVisBaseEnv::IsActivateNewRefPlaneVisu() {
  return Env().newRefPlane;
}
bool QORVisBaseEnv::Is_HCSSE_Enabled() {
  return Env().hcsse;
}
bool QORVisBaseEnv::Is_HCSSE_Activation_Forced() {
  return Env().hcsseForced;
}
double QORVisBaseEnv::HCSSE_Forced_Threshold_Value() {
  return Env().hcsseThreshold;
}
int QORVisBaseEnv::VisSg_Force_Nodes_Deletion_Mode() {
  return Env().nodesDeletionMode;
}

bool QORVisBaseEnv::IsForcedHQAOAreaShadows() {
  static const bool forced = IsSet("VisForceHQAOAreaShadows");
  return forced;
}
bool QORVisBaseEnv::IsForcedHQAOPrepass() {
  static const bool forced = IsSet("VisForceHQAOPrepass") || IsForcedHQAOAreaShadows();
  return forced;
}

bool QORVisBaseEnv::IsPipeliningActivated() {
  static const bool activated = ReadPipelining();
  return activated;
}
bool QORVisBaseEnv::IsPipeliningSequential() {
  return PipeliningSequential();
}
void QORVisBaseEnv::SetPipeliningSequential(bool on) {
  PipeliningSequential() = on;
}

int QORVisBaseEnv::IsCheckUpSurfacicRep() {
  return Env().checkUpSurfacicRep;
}
int QORVisBaseEnv::IsCheckUpQMVContainer() {
  return Env().checkUpQMVContainer;
}
int QORVisBaseEnv::IsDebugLightSceneGraph() {
  return Env().debugLightSceneGraph;
}
int QORVisBaseEnv::IsDebugLightSceneGraphStack() {
  return Env().debugLightSceneGraphStack;
}

bool QORVisBaseEnv::GetVisMaterialDebugMode(const char* name) {
  return MaterialDebugMode() & MaterialDebugBit(name);
}
void QORVisBaseEnv::SetVisMaterialDebugMode(const char* name, bool on) {
  if (on) {
    MaterialDebugMode() |= MaterialDebugBit(name);
  } else {
    MaterialDebugMode() &= ~MaterialDebugBit(name);
  }
}

int QORVisBaseEnv::GetDrawVersion() {
  static const int version = FollowRecord("VisDrawVersion", 3);
  return version;
}

int QORVisBaseEnv::GetDeferredDrawVersion() {
  static const int version = [] {
    if (!ActiveRecord()) return 5;
    if (!IsSet("QOR_RECORD_DEFERREDMODE")) return 0;
    const int recorded = FollowRecord("VisDeferredDrawVersion", 5);
    return recorded == 0 ? 1 : recorded;
  }();
  return version;
}

int QORVisBaseEnv::GetAmbianceVersion() {
  static const int version = IsSet("QORVIS_AMBIANCE_VERSION") ? Number("QORVIS_AMBIANCE_VERSION")
                                                              : FollowRecord("VisAmbianceVersion", 3);
  return version;
}

int QORVisBaseEnv::GetHighlightVersion() {
  static const int version =
      IsSet("QORVIS_HIGHLIGHT_VERSION")
          ? Number("QORVIS_HIGHLIGHT_VERSION")
          : std::max(FollowRecord("VisHighlightVersion", 1), IsSet("QORVIS_HIGHLIGHT_MINIMUM_VERSION")
                                                                 ? Number("QORVIS_HIGHLIGHT_MINIMUM_VERSION")
                                                                 : INT32_MIN);
  return version;
}

bool QORVisBaseEnv::IsAmbianceActivated(int mode) {
  if (mode == 0) return GetAmbianceVersion() > 0;
  if (mode == 1) return GetAmbianceVersion() > 2;
  static const bool activated = ReadAmbianceDefault() != 0;
  return (mode == 2 || mode == 3) && activated;
}

bool QORVisBaseEnv::IsHighlightActivated(int mode) {
  static const bool activated = Number("ADVANCEDPOLITENESS_MARKERANDEDGES") != 0;
  return mode == 0 && activated;
}

bool QORVisBaseEnv::IsAppearanceViewModeActivated() {
  static const bool activated = IsSet("VIS_APPEARANCE") ? Number("VIS_APPEARANCE") != 0
                                                        : IsNotAnTKZ() && QORGetViewModeUIVersion() != 0;
  return activated;
}

unsigned QORVisBaseEnv::IsNewQualityMgtActive() {
  int64_t value = newQualityMgt;
  if (value < 0 && newQualityMgt.compare_exchange_strong(value, ReadNewQualityMgt())) value = newQualityMgt;
  return static_cast<unsigned>(value);
}
void QORVisBaseEnv::SetNewQualityMgtActive(unsigned value) {
  newQualityMgt = value;
}

bool QORVisBaseEnv::IsNotAnTKZ() {
  static const bool notATest = !ActiveRecord() && !IsSet("BVK_TKZ_UUID");
  return notATest;
}
