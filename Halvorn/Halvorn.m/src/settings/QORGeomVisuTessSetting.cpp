/*
 * Keeps records of tessellation settings that can stand in for the global ones.
 * SetOverridingSettings installs a record with its flags for the current thread; the static
 * getters then answer from it where a flag covers the question, and otherwise from the global
 * function of the same name. The private switches, in contrast, are shared by the whole process.
 */
#include "settings/QORGeomVisuTessSetting.h"

#include <atomic>
#include <charconv>
#include <cstring>

#include "System/QORGetEnv.h"
#include "base/QORVisBaseEnv.h"
#include "settings/QORVisualizationSettings.h"

void QORGeomVisuTessSetting::Set3DSagInformations(SAGMode mode, double sag, double curveSag) {
  // A mode that is out of range or not allowed leaves the whole record as it was, sag and curve
  // sag included.
  if (mode < SAGMode::Proportional || mode > SAGMode::AACoarse) return;
  if (mode == SAGMode::AACoarse && !QORGeomVisuPrivateSettings::AllowAACoarse()) return;
  _sagMode3D = mode;
  const bool isAA = QORGeomVisuTessParam::IsAA(mode);
  // The AA modes ignore the sags given: a call with AA, 0.05 and 0.5 stores 0.2 here and a curve
  // sag of 1 below.
  _3DSag = !isAA ? sag : mode == SAGMode::AA ? 0.2 : 0.4;
  _curveSag = isAA ? 1 : curveSag;
}

void QORGeomVisuTessSetting::Get3DSagInformations(SAGMode& mode, double& sag, double& curveSag) const {
  mode = _sagMode3D;
  sag = _3DSag;
  curveSag = _curveSag;
}

void QORGeomVisuTessSetting::Set2DSagInformations(SAGMode mode, double sag) {
  // 2D has no AA modes, so they are ignored like any other unknown mode.
  if (mode != SAGMode::Proportional && mode != SAGMode::Fixed) return;
  _sagMode2D = mode;
  _2DSag = sag;
}

void QORGeomVisuTessSetting::Get2DSagInformations(SAGMode& mode, double& sag) const {
  mode = _sagMode2D;
  sag = _2DSag;
}

void QORGeomVisuTessSetting::SetEdgeHighCurvatureStepInformations(unsigned char activated, double threshold) {
  _edgeHighCurvatureStepActivated = activated;
  _edgeHighCurvatureStepThreshold = threshold;
}

void QORGeomVisuTessSetting::GetEdgeHighCurvatureStepInformations(unsigned char& activated,
                                                                  double& threshold) const {
  activated = _edgeHighCurvatureStepActivated;
  threshold = _edgeHighCurvatureStepThreshold;
}

// There is one pair per thread, so a record installed in one thread has no effect on the others.
// The record is not owned: it must stay alive until it is replaced or set to null.
constinit thread_local QORGeomVisuTessSetting* QORGeomVisuTessSetting::g_OverridingSettings = nullptr;
constinit thread_local unsigned QORGeomVisuTessSetting::g_OverridingFlag = 0;

void QORGeomVisuTessSetting::SetOverridingSettings(QORGeomVisuTessSetting* settings, unsigned flags) {
  g_OverridingSettings = settings;
  g_OverridingFlag = flags;
}

QORGeomVisuTessSetting* QORGeomVisuTessSetting::GetOverridingSettings(unsigned* flags) {
  if (flags) *flags = g_OverridingFlag;
  return g_OverridingSettings;
}

// The overriding record if it decides what one of the flags stands for.
const QORGeomVisuTessSetting* QORGeomVisuTessSetting::Overriding(unsigned anyOfFlags) {
  // Flags without a record give null as well, so the getters then turn to the global settings.
  return g_OverridingFlag & anyOfFlags ? g_OverridingSettings : nullptr;
}

unsigned QORGeomVisuTessSetting::QORGet3DAccuracyMode() {
  const QORGeomVisuTessSetting* const record = Overriding(Override3DAccuracyMode);
  return static_cast<unsigned>(record ? record->_sagMode3D : ::QORGet3DAccuracyMode());
}

unsigned QORGeomVisuTessSetting::QORGet2DAccuracyMode() {
  const QORGeomVisuTessSetting* const record = Overriding(Override2DAccuracyMode);
  return static_cast<unsigned>(record ? record->_sagMode2D : ::QORGet2DAccuracyMode());
}

double QORGeomVisuTessSetting::QORGet3DFixedAccuracy() {
  const QORGeomVisuTessSetting* const record = Overriding(Override3DAccuracy);
  // The record has a single 3D sag, so it answers only for the mode in force. With both 3D flags,
  // mode Fixed and sag 0.5, this gives 0.5 while the proportional getter goes to the global
  // settings. In an AA mode both getters go there.
  return record && QORGet3DAccuracyMode() == SAGMode::Fixed ? record->_3DSag : ::QORGet3DFixedAccuracy();
}

double QORGeomVisuTessSetting::QORGet3DProportionnalAccuracy() {
  const QORGeomVisuTessSetting* const record = Overriding(Override3DAccuracy);
  // The mode compared is the global one when only Override3DAccuracy is set, whatever mode the
  // record holds.
  return record && QORGet3DAccuracyMode() == SAGMode::Proportional ? record->_3DSag
                                                                   : ::QORGet3DProportionnalAccuracy();
}

double QORGeomVisuTessSetting::QORGet2DFixedAccuracy() {
  const QORGeomVisuTessSetting* const record = Overriding(Override2DAccuracy);
  // As in 3D, one sag serves two modes and counts only for the one in force.
  return record && QORGet2DAccuracyMode() == SAGMode::Fixed ? record->_2DSag : ::QORGet2DFixedAccuracy();
}

double QORGeomVisuTessSetting::QORGet2DProportionnalAccuracy() {
  const QORGeomVisuTessSetting* const record = Overriding(Override2DAccuracy);
  return record && QORGet2DAccuracyMode() == SAGMode::Proportional ? record->_2DSag
                                                                   : ::QORGet2DProportionnalAccuracy();
}

double QORGeomVisuTessSetting::QORGet3DCurveAccuracy() {
  const QORGeomVisuTessSetting* const record = Overriding(Override3DCurveAccuracy);
  // The mode needs no test, since the curve sag is a ratio that goes with all of them.
  return record ? record->_curveSag : ::QORGet3DCurveAccuracy();
}

unsigned QORGeomVisuTessSetting::QORGetOptimizedMeshMode() {
  const QORGeomVisuTessSetting* const record = Overriding(OverrideOptimizedMeshMode);
  return record ? record->_regularizationFlag : ::QORGetOptimizedMeshMode();
}

unsigned char QORGeomVisuTessSetting::QORGetAdaptiveQualityTessellation() {
  const QORGeomVisuTessSetting* const record = Overriding(OverrideAdaptiveQuality);
  return record ? record->_adaptiveQuality
                : static_cast<unsigned char>(::QORGetAdaptiveQualityTessellation());
}

double QORGeomVisuTessSetting::QORGetEdgeHighCurvatureStepThreshold() {
  // Either flag is enough, so overriding the adaptive quality takes the edge step from the record
  // too.
  const QORGeomVisuTessSetting* const record =
      Overriding(OverrideEdgeHighCurvatureStep | OverrideAdaptiveQuality);
  return record ? record->_edgeHighCurvatureStepThreshold : ::QORGetEdgeHighCurvatureStepThreshold();
}

unsigned char QORGeomVisuTessSetting::QORGetEdgeHighCurvatureStepThresholdActivated() {
  const QORGeomVisuTessSetting* const record =
      Overriding(OverrideEdgeHighCurvatureStep | OverrideAdaptiveQuality);
  if (record) return record->_edgeHighCurvatureStepActivated;
  // The environment switch applies only to the global setting; a record has been answered from
  // before it is asked.
  return QORVisBaseEnv::Is_HCSSE_Enabled() && ::QORGetEdgeHighCurvatureStepThresholdActivated();
}

unsigned QORGeomVisuTessSetting::QORGetMaxTrianglesThreshold() {
  // No flag is tested: an installed record decides the threshold even with flags of 0.
  if (g_OverridingSettings) return g_OverridingSettings->_maxTrianglesThreshold;
  // Worked out once per process, at the first call without a record. Later changes of the variable
  // have no effect.
  static const unsigned threshold = [] {
    unsigned chosen = 10000000;
    // Text that isn't a number, or one too large for unsigned, leaves 10000000, as from_chars then
    // writes nothing. What follows the digits is ignored: 5000x gives 5000.
    if (const char* const text = QORGetEnv("TESS_ACCURACY_BYPASS_THRESHOLD"))
      std::from_chars(text, text + std::strlen(text), chosen);
    return chosen;
  }();
  return threshold;
}

namespace {

std::atomic<unsigned char>& CoarseAllowed() {
  // Only the presence of the variable counts, not its text. It is looked up on first use, whether
  // that reads the switch or sets it.
  static std::atomic<unsigned char> s_AllowAACoarse{QORGetEnv("QOR_ALLOWED_AACOARSE") != nullptr};
  return s_AllowAACoarse;
}
constinit std::atomic<unsigned char> fullDecode{0};

}  // namespace

unsigned char QORGeomVisuPrivateSettings::AllowAACoarse() {
  return CoarseAllowed();
}
void QORGeomVisuPrivateSettings::AllowAACoarse(unsigned char allow) {
  // Counts for later calls of Set3DSagInformations; a record already in AACoarse keeps that mode.
  CoarseAllowed() = allow;
}

unsigned char QORGeomVisuPrivateSettings::FullDecodeMonoVertexAndInfinitePlane() {
  return fullDecode;
}
void QORGeomVisuPrivateSettings::FullDecodeMonoVertexAndInfinitePlane(unsigned char on) {
  fullDecode = on;
}

float QORGetDisplayerPointToPixelScale(int, float* second) {
  // The scale is 1 whatever the first argument, and second may be null.
  if (second) *second = 1;
  return 1;
}
