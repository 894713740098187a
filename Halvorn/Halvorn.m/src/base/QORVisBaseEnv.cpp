/*
 * Turns environment variables, and for some features the level kept in a recorded session, into
 * the switches that the library asks for. Most plain switches are read together into one constant
 * structure at the first question, so later changes of the environment don't reach them. The
 * others have storage of their own, because they depend on the record, can be set by the program
 * or may be asked for early. Versions pass through the record, so that a replay behaves like the
 * session it repeats.
 */
#include "base/QORVisBaseEnv.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string_view>
#include <strings.h>

#include "Engine/VKLKernel.h"
#include "System/QORGetEnv.h"
#include "System/QORNumericLocale.h"
#include "System/QORRecord.h"
#include "settings/QORVisualizationSettings.h"

namespace {

// Only the presence counts: a variable set to 0 is set as well.
bool IsSet(const char* name) {
  return QORGetEnv(name) != nullptr;
}

// 0 when the variable is not defined.
char FirstChar(const char* name) {
  // An empty value gives 0 too, its terminator. A test for != '0' is therefore on by default, and
  // one for == '1' off by default.
  const char* const value = QORGetEnv(name);
  return value ? *value : 0;
}

// Text that doesn't start with a number gives 0, the same as a missing variable.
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
  // The whole text must be a number from 0 to 4: "3" gives 3, while "3x" and "5" give 0.
  return *end == 0 && mode >= 0 && mode <= 4 ? static_cast<int>(mode) : 0;
}

bool PoolsAllowed() {
  const char* const tool = QORGetEnv("BVK_TKZ_EXECTOOL");
  // A string_view must not be built from a null pointer, hence the empty text.
  const std::string_view name = tool ? tool : "";
  return name != "MemoryCheck" && name != "KVVerifier" && Number("NoVisPoolAllocator") == 0;
}

// The switches that are read together.
struct Environment {
  // Reps and memory.
  bool _QORREP_ADDREF_RELEASE_MODE = FirstChar("QORRep_AddRef_Release") != '0';  // bags hold references
  // ReplayPurify turns the pool off by its mere presence, whatever SG_UseTBB_Alloc says.
  bool _SGUseTBBAlloc =
      FirstChar("SG_UseTBB_Alloc") != '0' && !IsSet("ReplayPurify");    // geometry from a pool
  bool _UseVisPoolAllocator = PoolsAllowed();                           // nodes of occurrences, too
  int _VisSg_Force_Nodes_Deletion_Mode = NodesDeletionMode();           // from 2 on, occurrences end later
  bool _ActivateNewRefPlaneVisu = !IsSet("DeactivateNewRefPlaneVisu");  // the engine draws reference planes

  // Files are read on several threads.
  bool _SGForceMonothreadedUnstreaming = FirstChar("SGForceMonothreadedUnstreaming") == '1';
  bool _SGUseTBBQMVsMT = FirstChar("SG_UseTBB") != '0' && !IsSet("ReplayPurify");

  // Drawing.
  bool _QORVisHeadlessAPI = FirstChar("QORVisHeadlessAPI") == '1';  // the driver is the library of this name
  bool _TESSELATION_MODE = IsSet("QORActivateVisTesselationOld");   // fills come from the driver only
  int _NUM_TRANSPARENCY_LAYERS = Number("QORVisTransparencyLayers");   // 0: no depth peeling
  int _QORVIS_FSAA_WHILE_MOVING = Number("QORVIS_FSAA_WHILE_MOVING");  // anti-aliasing stays
  bool _QOR_KERNING = IsSet("QOR_KERNING");                            // of all texts in OpenType fonts
  bool _QORVBOInShared = FirstChar("QORVBOInShared") != '0';  // geometry may exceed the device's memory
  // Edges of bodies that bend much are tessellated more finely, from this threshold on.
  bool _HCSSE_Enabled = Number("HCSSE_ENABLED") != 0;
  // These two keep their defaults unless the constructor below finds a threshold.
  bool _HCSSE_Activation_Forced = false;
  double _HCSSE_Forced_Threshold_Value = 0.02;
  bool _DEBUGLIGHTSCENEGRAPH = IsSet("QORVizDebugLSG");  // elements of bodies get a colour for each kind

  // Only hosts ask for these.
  bool _QORVISCHECKUP_SURFACICREP = IsSet("QORVISCHECKUP_SURFACICREP");
  bool _QORVISCHECKUP_QMVCONTAINER = IsSet("QORVISCHECKUP_QMVCONTAINER");
  bool _IS_FAST_OPEN_GA = !IsSet("TMC_QORFASTOPENGRAPHICATTRIBUTES");
  bool _HAS_ASSERT_IN_DESTROY_GP = IsSet("QORAssertInDestroyGP");
  bool _QORVIS_LDH_NOSHOW = IsSet("QORVisLDHNoShow");
  bool _DEBUGLIGHTSCENEGRAPHSTACK = IsSet("QORVizDebugLSGStack");
  bool _VIS_AREA_LIGHT_CLIP_QUAD = IsSet("Vis_AreaLight_ClipQuad");
  int _QORVIS_NB_SAMPLES_FSAA = Number("QORVIS_NB_SAMPLES_FSAA");
  bool _ALLOW_SGIX_ON_HPUX = IsSet("QORAllowSgixOnHpux");
  bool _QOR_DRAW_PIXELIMAGE_OLD_ALPHA = IsSet("QOR_DRAW_PIXELIMAGE_OLD_ALPHA");
  bool _QORUNWRAPSHM = IsSet("QORUnwrapSHM") || IsSet("QOR_UNFOLD_UV");
  bool _QOR_PRIORITIZE_SKETCHER_RENDERING = FirstChar("QOR_PRIORITIZE_SKETCHER_RENDERING") != '0';
  bool _QOR_VID_GP_TOOLBAR = FirstChar("VID_GP_TOOLBAR_VISIBILITY") != '0';
  bool _SG_MutexForQORSysDRMDocument = FirstChar("SG_MutexForQORSysDRMDocument") != '0';
  bool _SGStreamVis2DPrimitiveGroupRep = FirstChar("SG_StreamVis2DPrimitiveGroupRep") != '0';
  bool _SGAssertIfLifecycleIssue = FirstChar("SGAssertIfLifecycleIssue") == '1';
  bool _ONE_CONTAINER_QMV = FirstChar("ONE_CONTAINER_QMV") != '0';

  // Runs after the members above have their values, so it can rely on _HCSSE_Enabled: without
  // that, the threshold isn't even read.
  Environment() {
    const char* const threshold = _HCSSE_Enabled ? QORGetEnv("HCSSE_FORCE_ACTIVATE_THRESHOLD") : nullptr;
    if (!threshold) return;
    // strtod follows the numeric locale, and with a decimal comma it would stop after the 0 of
    // 0.05. This object has to live across that call.
    const QORNumericLocaleC numeric;
    char* end;
    const double value = std::strtod(threshold, &end);
    // Nothing was converted, so the feature isn't forced. Text after a number is tolerated:
    // "0.05x" counts as 0.05.
    if (end == threshold) return;
    _HCSSE_Activation_Forced = true;
    _HCSSE_Forced_Threshold_Value = value;
  }
};

// Built once, even when several threads ask first together; being constant afterwards, it is read
// without a lock.
const Environment& _InitEnv() {
  static const Environment environment;
  return environment;
}

// A main record that neither captures nor replays counts as none.
QORRecord* ActiveRecord() {
  QORRecord* const record = QORRecord::GetMain();
  return record && (record->IsCapture() || record->IsReplay()) ? record : nullptr;
}

// A replay takes the level of its recording, 0 when that didn't know the feature; a capture notes the level.
int FollowRecord(const char* key, int level) {
  QORRecord* const record = ActiveRecord();
  if (record && record->IsReplay()) {
    // Without this reset, a key missing from the recording could leave the current level in force.
    level = 0;
    record->GetSoftwareRecordLevel(key, level);
  } else if (record) {
    record->SetSoftwareRecordLevel(key, level);
  }
  return level;
}

int _InitDraw() {
  return FollowRecord("VisDrawVersion", 3);
}

// Without an active record the version is 5. With one it is 0, unless QOR_RECORD_DEFERREDMODE is
// set: then a capture notes 5 and uses it, and a replay takes the recorded version, where 0 is
// raised to 1.
int _InitDeferredDraw() {
  constexpr int Current = 5;
  if (!ActiveRecord()) return Current;
  if (!IsSet("QOR_RECORD_DEFERREDMODE")) return 0;
  const int recorded = FollowRecord("VisDeferredDrawVersion", Current);
  return recorded == 0 ? 1 : recorded;
}

int _InitAmbianceVersioning() {
  // The variable wins over the record, and a capture then notes no level for this key.
  if (IsSet("QORVIS_AMBIANCE_VERSION")) return Number("QORVIS_AMBIANCE_VERSION");
  return FollowRecord("VisAmbianceVersion", 3);
}

int _InitHighlightVersioning() {
  if (IsSet("QORVIS_HIGHLIGHT_VERSION")) return Number("QORVIS_HIGHLIGHT_VERSION");
  const int version = FollowRecord("VisHighlightVersion", 1);
  const char* const least = QORGetEnv("QORVIS_HIGHLIGHT_MINIMUM_VERSION");
  // The minimum applies after the record: a replay at version 0 with a minimum of 2 gives 2,
  // whereas a capture has already noted 1.
  return least ? std::max(version, std::atoi(least)) : version;
}

// The position of a name is its bit: Traces is 1, ConvertZRW 2, the last one 128. Moving an entry
// changes the masks that callers get.
constexpr const char* materialDebugModes[] = {"Traces",
                                              "ConvertZRW",
                                              "StreamOriginalMat",
                                              "RenderOriginalMat",
                                              "ConvertOnlyPhysical",
                                              "EVisuPBRAsPerfMat",
                                              "SpecGlossToKVPBR_InvertNormY",
                                              "SpecGlossToKVPBR_ForceHighlt"};

std::atomic<unsigned>& _InitVisMaterialDebugMode() {
  static std::atomic<unsigned> _VIS_MATERIAL_DEBUG_MODE = [] {
    const char* const value = QORGetEnv("VisMaterialDebug");
    const std::string_view text = value ? value : "";
    unsigned bits = 0;
    for (unsigned i = 0; i < std::size(materialDebugModes); ++i) {
      // Looks for the name anywhere in the text, so any separator will do: "Traces,ConvertZRW"
      // gives 1 | 2 = 3. A new name that contains another one would switch on both.
      if (text.find(materialDebugModes[i]) != text.npos) bits |= 1u << i;
    }
    return bits;
  }();
  return _VIS_MATERIAL_DEBUG_MODE;
}

// Here the name must match exactly. Null and unknown names give 0, which changes no bit and tests
// as off.
unsigned MaterialDebugBit(const char* name) {
  for (unsigned i = 0; name && i < std::size(materialDebugModes); ++i) {
    if (std::string_view(name) == materialDebugModes[i]) return 1u << i;
  }
  return 0;
}

// With an active record, pipelining needs an explicit 2 or "forced". Otherwise VisPipelining
// decides when it is set, and VisDisablePipelining only in its absence; with neither, pipelining
// is on.
bool _InitPipeliningMode() {
  const char* const value = QORGetEnv("VisPipelining");
  if (ActiveRecord()) return value && (*value == '2' || Is(value, "forced"));
  if (!value) return !IsSet("VisDisablePipelining") || FirstChar("VisDisablePipelining") == '0';
  return *value != '0' && !Is(value, "disabled") && !Is(value, "off");
}

int ReadAmbianceDefault() {
  const char* const value = QORGetEnv("QORVIS_AMBIANCE_NEWDEFAULT");
  if (value) return std::atoi(value);
  // Without an explicit number the default is on, except in tests and where one of the two
  // rasterizer variables is set.
  return QORVisBaseEnv::IsNotAnTKZ() && !IsSet("VisForceSoftwareRasterizer") && !IsSet("VisRasterType");
}

// A value in VisQuality or the presence of VisQuality_OFF settles it without the record; only the
// default of 1 is noted or replaced there.
unsigned ReadNewQualityMgt() {
  const char* const value = QORGetEnv("VisQuality");
  if (value && *value) return static_cast<unsigned>(std::atoi(value));
  return IsSet("VisQuality_OFF") ? 0 : static_cast<unsigned>(FollowRecord("VisQuality", 1));
}

// Wider than the unsigned answer, so that -1 lies outside its range: even 4294967295 can be stored
// without looking undecided.
constinit std::atomic<int64_t> _NEW_QUALITY_MGT_ACTIVE{-1};  // -1 until it is decided

std::atomic<bool>& _InitPipeliningSequential() {
  static std::atomic<bool> _PIPELINING_SEQUENTIAL =
      IsSet("VisPipeliningSequential") && FirstChar("VisPipeliningSequential") != '0';
  return _PIPELINING_SEQUENTIAL;
}

}  // namespace

constinit std::atomic<int> QORVisBaseEnv::_CHECK_LIFECYCLE{-1};

// The mode is 1 unless the text asks for 0 or 2; unknown words leave it at 1. If another thread
// has stored a mode meanwhile, the exchange fails and puts that mode into `unread`, so both return
// the same.
int QORVisBaseEnv::_InitCheckLifecycle() {
  const char* const value = QORGetEnv("VisCheckLifecycle");
  int mode = 1;
  if (value && (*value == '0' || Is(value, "disabled") || Is(value, "off"))) mode = 0;
  if (value && (*value == '2' || Is(value, "vassert"))) mode = 2;
  int unread = -1;
  return _CHECK_LIFECYCLE.compare_exchange_strong(unread, mode) ? mode : unread;
}

// This getter and those like it read the same structure, so the first one called fixes the answers
// of them all.
int QORVisBaseEnv::IsQORRepAddRefReleaseMode() {
  return _InitEnv()._QORREP_ADDREF_RELEASE_MODE;
}
int QORVisBaseEnv::SGAssertIfLifecycleIssue() {
  return _InitEnv()._SGAssertIfLifecycleIssue;
}
int QORVisBaseEnv::HasAssertInDestroyGP() {
  return _InitEnv()._HAS_ASSERT_IN_DESTROY_GP;
}
int QORVisBaseEnv::SGUseTBBAlloc() {
  return _InitEnv()._SGUseTBBAlloc;
}
bool QORVisBaseEnv::UseVisPoolAllocator() {
  return _InitEnv()._UseVisPoolAllocator;
}
// When the variable starts with 1, loading the library isn't even tried; otherwise a failed load
// means no graphics.
int QORVisBaseEnv::IsQORVisNoGraphicalAPI() {
  // Apart from the others: the library may ask for them while it loads.
  static const bool _QORVisNoGraphicalAPI =
      FirstChar("QORVisNoGraphicalAPI") == '1' || !VKL::vDynamicLoader::PreloadLibrary("VisREBase");
  return _QORVisNoGraphicalAPI;
}
int QORVisBaseEnv::IsQORVisHeadlessAPI() {
  return _InitEnv()._QORVisHeadlessAPI;
}

int QORVisBaseEnv::IsFastOpenGA() {
  return _InitEnv()._IS_FAST_OPEN_GA;
}
int QORVisBaseEnv::HasLDHNoShow() {
  return _InitEnv()._QORVIS_LDH_NOSHOW;
}
int QORVisBaseEnv::SGForceMonothreadedUnstreaming() {
  return _InitEnv()._SGForceMonothreadedUnstreaming;
}
int QORVisBaseEnv::SG_MutexForQORSysDRMDocument() {
  return _InitEnv()._SG_MutexForQORSysDRMDocument;
}
int QORVisBaseEnv::SGUseTBBQMVsMT() {
  return _InitEnv()._SGUseTBBQMVsMT;
}
int QORVisBaseEnv::SGStreamVis2DPrimitiveGroupRep() {
  return _InitEnv()._SGStreamVis2DPrimitiveGroupRep;
}
int QORVisBaseEnv::ONE_CONTAINER_QMV() {
  return _InitEnv()._ONE_CONTAINER_QMV;
}

int QORVisBaseEnv::NumTransparencyLayers() {
  return _InitEnv()._NUM_TRANSPARENCY_LAYERS;
}
int QORVisBaseEnv::IsVisAreaLightClipQuad() {
  return _InitEnv()._VIS_AREA_LIGHT_CLIP_QUAD;
}
int QORVisBaseEnv::Get_Nb_Samples_FSAA() {
  return std::max(_InitEnv()._QORVIS_NB_SAMPLES_FSAA, 0);
}
// `samples` is written in either case, but is a count to use only when the answer is true.
int QORVisBaseEnv::Is_Super_Sampling_FSAA(unsigned& samples) {
  samples = static_cast<unsigned>(_InitEnv()._QORVIS_NB_SAMPLES_FSAA);
  return _InitEnv()._QORVIS_NB_SAMPLES_FSAA > 0;
}
int QORVisBaseEnv::Is_FSAA_While_Moving() {
  return _InitEnv()._QORVIS_FSAA_WHILE_MOVING;
}
int QORVisBaseEnv::AllowSgixOnHPUX() {
  return _InitEnv()._ALLOW_SGIX_ON_HPUX;
}
int QORVisBaseEnv::IsKerningEnabled() {
  return _InitEnv()._QOR_KERNING;
}
int QORVisBaseEnv::IsDrawPixelImageWithOldAlpha() {
  return _InitEnv()._QOR_DRAW_PIXELIMAGE_OLD_ALPHA;
}
int QORVisBaseEnv::IsUnwrapSHM() {
  return _InitEnv()._QORUNWRAPSHM;
}
int QORVisBaseEnv::HasSketcherRenderingPrioritized() {
  return _InitEnv()._QOR_PRIORITIZE_SKETCHER_RENDERING;
}
int QORVisBaseEnv::IsVBOInSharedAllowed() {
  return _InitEnv()._QORVBOInShared;
}
int QORVisBaseEnv::IsVIDGPtoolbarAvailable() {
  return _InitEnv()._QOR_VID_GP_TOOLBAR;
}
int QORVisBaseEnv::IsTessalationMode() {
  return _InitEnv()._TESSELATION_MODE;
}
bool QORVisBaseEnv::IsActivateNewRefPlaneVisu() {
  return _InitEnv()._ActivateNewRefPlaneVisu;
}
bool QORVisBaseEnv::Is_HCSSE_Enabled() {
  return _InitEnv()._HCSSE_Enabled;
}
bool QORVisBaseEnv::Is_HCSSE_Activation_Forced() {
  return _InitEnv()._HCSSE_Activation_Forced;
}
double QORVisBaseEnv::HCSSE_Forced_Threshold_Value() {
  return _InitEnv()._HCSSE_Forced_Threshold_Value;
}
int QORVisBaseEnv::VisSg_Force_Nodes_Deletion_Mode() {
  return _InitEnv()._VisSg_Force_Nodes_Deletion_Mode;
}

bool QORVisBaseEnv::IsForcedHQAOAreaShadows() {
  static const bool forced = IsSet("VisForceHQAOAreaShadows");
  return forced;
}
bool QORVisBaseEnv::IsForcedHQAOPrepass() {
  // Forced area shadows bring the prepass with them, but not the other way round.
  static const bool forced = IsSet("VisForceHQAOPrepass") || IsForcedHQAOAreaShadows();
  return forced;
}

// The first question decides for good, with the record as it is then.
bool QORVisBaseEnv::IsPipeliningActivated() {
  static const bool _PIPELINING = _InitPipeliningMode();
  return _PIPELINING;
}
bool QORVisBaseEnv::IsPipeliningSequential() {
  return _InitPipeliningSequential();
}
void QORVisBaseEnv::SetPipeliningSequential(bool on) {
  _InitPipeliningSequential() = on;
}

int QORVisBaseEnv::IsCheckUpSurfacicRep() {
  return _InitEnv()._QORVISCHECKUP_SURFACICREP;
}
int QORVisBaseEnv::IsCheckUpQMVContainer() {
  return _InitEnv()._QORVISCHECKUP_QMVCONTAINER;
}
int QORVisBaseEnv::IsDebugLightSceneGraph() {
  return _InitEnv()._DEBUGLIGHTSCENEGRAPH;
}
int QORVisBaseEnv::IsDebugLightSceneGraphStack() {
  return _InitEnv()._DEBUGLIGHTSCENEGRAPHSTACK;
}

bool QORVisBaseEnv::GetVisMaterialDebugMode(const char* name) {
  return _InitVisMaterialDebugMode() & MaterialDebugBit(name);
}
unsigned QORVisBaseEnv::GetVisMaterialDebugBit(const char* name) {
  return MaterialDebugBit(name);
}
unsigned QORVisBaseEnv::GetVisMaterialDebugBits() {
  return _InitVisMaterialDebugMode();
}
void QORVisBaseEnv::SetVisMaterialDebugMode(const char* name, bool on) {
  if (on) {
    // Changes the bits in one atomic step, so simultaneous changes to other modes aren't lost.
    _InitVisMaterialDebugMode() |= MaterialDebugBit(name);
  } else {
    _InitVisMaterialDebugMode() &= ~MaterialDebugBit(name);
  }
}

// Settled by the first call: a record that becomes active later neither receives this level nor
// changes it. The same holds for the three versions below.
int QORVisBaseEnv::GetDrawVersion() {
  static const int _QORVIS_DRAW_VERSION = _InitDraw();
  return _QORVIS_DRAW_VERSION;
}

int QORVisBaseEnv::GetDeferredDrawVersion() {
  static const int _QORVIS_DEFEREDDRAW_VERSION = _InitDeferredDraw();
  return _QORVIS_DEFEREDDRAW_VERSION;
}

int QORVisBaseEnv::GetAmbianceVersion() {
  static const int _QORVIS_AMBIANCE_VERSION = _InitAmbianceVersioning();
  return _QORVIS_AMBIANCE_VERSION;
}

int QORVisBaseEnv::GetHighlightVersion() {
  static const int _QORVIS_HIGHLIGHT_VERSION = _InitHighlightVersioning();
  return _QORVIS_HIGHLIGHT_VERSION;
}

// Mode 0 needs version 1 or more, mode 1 version 3 or more; modes 2 and 3 follow the default
// switch, and any other mode is off. A replay at version 2 thus has mode 0 without mode 1.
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
  // VIS_APPEARANCE decides whenever it is set, also with 0. Without it, the mode needs a non-zero
  // UI version and no test.
  static const bool activated = IsSet("VIS_APPEARANCE") ? Number("VIS_APPEARANCE") != 0
                                                        : IsNotAnTKZ() && QORGetViewModeUIVersion() != 0;
  return activated;
}

unsigned QORVisBaseEnv::IsNewQualityMgtActive() {
  int64_t value = _NEW_QUALITY_MGT_ACTIVE;
  // The setting may be worked out by two threads, but only one stores it. When the exchange fails,
  // `value` receives what is there, perhaps from SetNewQualityMgtActive; when it succeeds, `value`
  // is still -1 and must be read again.
  if (value < 0 && _NEW_QUALITY_MGT_ACTIVE.compare_exchange_strong(value, ReadNewQualityMgt()))
    value = _NEW_QUALITY_MGT_ACTIVE;
  return static_cast<unsigned>(value);
}
void QORVisBaseEnv::SetNewQualityMgtActive(unsigned value) {
  _NEW_QUALITY_MGT_ACTIVE = value;
}

// An active record or BVK_TKZ_UUID marks a test. The answer is kept from the first call, so a
// record that starts later doesn't change it.
bool QORVisBaseEnv::IsNotAnTKZ() {
  static const bool notATest = !ActiveRecord() && !IsSet("BVK_TKZ_UUID");
  return notATest;
}
