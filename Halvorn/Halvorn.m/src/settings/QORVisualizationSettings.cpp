/*
 * Implements the plain functions through which the program reads, writes and locks single
 * visualization settings. Most are generated by macros, one line a setting, and convert between
 * the simple types of the callers and the attribute types of the controller, which holds the
 * values and checks the ranges. Setters drop the controller's result, so a caller learns of a
 * refused write only by reading the value back. Settings that need more than a conversion are
 * written out after the rows. The values at the end belong to the process alone: they live in
 * atomics and have no lock, commit or rollback.
 */
#include "settings/QORVisualizationSettings.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "base/QORVisBaseEnv.h"
#include "materials/ShaderPossible.h"
#include "settings/QORVisualizationRepository.h"
#include "settings/QORVizVisualizationSettingCtrl.h"

namespace {

[[gnu::always_inline]] inline QORVizVisualizationSettingCtrl& Settings() {
  return QORVizVisualizationSettingCtrl::Get();
}

}  // namespace

// The functions of a setting, by the type of its attribute. The last argument is the attribute's name.
#define DefineLock(Name, Attribute)                                        \
  char QORGetLock##Name() {                                                \
    QORSettingInfo info;                                                   \
    Settings().Get##Attribute##Info(&info);                                \
    return info.GetLock();                                                 \
  }                                                                        \
  int32_t QORSetLock##Name(int lock) {                                     \
    return SUCCEEDED(Settings().Set##Attribute##Lock(lock != 0)) ? 0 : -1; \
  }
// Separate from SetBoolean so that a setting can have a getter of its own, as Gravity does, or a
// getter alone, as OcclusionCullingMode does.
#define GetBoolean(Type, Name, Attribute) \
  Type QORGet##Name() {                   \
    bool on;                              \
    Settings().Get##Attribute(on);        \
    return on;                            \
  }
// Any number but 0 turns the setting on, so 2 and -1 count as 1. The lock functions come with the
// setter; their result is 0 for success and -1 for failure, not the HRESULT.
#define SetBoolean(Type, Name, Attribute) \
  void QORSet##Name(Type on) {            \
    Settings().Set##Attribute(on != 0);   \
  }                                       \
  DefineLock(Name, Attribute)
#define BooleanAs(Type, Name, Attribute) GetBoolean(Type, Name, Attribute) SetBoolean(Type, Name, Attribute)
#define Boolean(Type, Name) BooleanAs(Type, Name, Name)
// Negative numbers are dropped here, because the cast would turn -1 into 4294967295, which a row
// without a largest value could not tell from a real one. std::cmp_greater_equal compares by value
// for signed and unsigned types alike, so the same macro serves both. The upper limit is left to
// the controller.
#define NumberAs(Type, Name, Attribute)                                                            \
  Type QORGet##Name() {                                                                            \
    uint32_t value;                                                                                \
    Settings().Get##Attribute(value);                                                              \
    return static_cast<Type>(value);                                                               \
  }                                                                                                \
  void QORSet##Name(Type value) {                                                                  \
    if (std::cmp_greater_equal(value, 0)) Settings().Set##Attribute(static_cast<uint32_t>(value)); \
  }                                                                                                \
  DefineLock(Name, Attribute)
#define Number(Type, Name) NumberAs(Type, Name, Name)
// The range check is the controller's: for AntiAliasingOffset, with 0 to 0.9 in its row, writing 1
// fails and the caller is not told.
#define SetFloat(Name, Attribute)     \
  void QORSet##Name(float value) {    \
    Settings().Set##Attribute(value); \
  }                                   \
  DefineLock(Name, Attribute)
#define FloatAs(Name, Attribute)      \
  float QORGet##Name() {              \
    float value;                      \
    Settings().Get##Attribute(value); \
    return value;                     \
  }                                   \
  SetFloat(Name, Attribute)
#define Float(Name) FloatAs(Name, Name)
// All three pointers have to be valid, since they are dereferenced to bind the controller's
// reference parameters.
#define Color(Name)                                                   \
  void QORGet##Name(unsigned* red, unsigned* green, unsigned* blue) { \
    Settings().Get##Name(*red, *green, *blue);                        \
  }                                                                   \
  void QORSet##Name(unsigned red, unsigned green, unsigned blue) {    \
    Settings().Set##Name(red, green, blue);                           \
  }                                                                   \
  DefineLock(Name, Name)
// The mode starts as 0, so that is the answer if the controller writes nothing. Setters pass the
// number on as it is, and the controller turns a mode that does not exist into 0.
#define Mode(Type, Name)                           \
  Type QORGet##Name() {                            \
    QORVizSettingMode mode{};                      \
    Settings().Get##Name(mode);                    \
    return static_cast<Type>(mode);                \
  }                                                \
  void QORSet##Name(Type mode) {                   \
    Settings().Set##Name(QORVizSettingMode(mode)); \
  }                                                \
  DefineLock(Name, Name)

Boolean(int, ColorBackgroundMode);
Color(BackgroundRGB);
Color(NoShowBackgroundRGB);
Color(SelectedElementRGB);
Color(AdvancedSelectedElementRGB);
Color(SelectedEdgeRGB);
Color(PreselectedElementRGB);
Color(AdvancedPreSelectedElementRGB);
// The function name and the attribute name differ here; the second argument picks the row, the
// first only shapes the names that callers link to.
NumberAs(unsigned, PreselectedElement, PreselectedElementLinetype);
Color(UnderIntensifiedRGB);
Color(UpdateNeededRGB);
Color(HandlesRGB);
Boolean(int, BorderEdgesMode);
Color(BorderEdgesRGB);
// Writing 0 passes the sign check in NumberAs but is below the 1 to 55 of the row, so the old
// thickness stays.
Number(int, BorderEdgesThickness);
Number(unsigned, HighlightMode);
Number(unsigned, PreHighlightMode);
Number(int, GhostedTransparencyValue);
Boolean(int, OpaqueFaces);
Boolean(int, AllZBufferElementMode);
Boolean(int, AntiAliasingMode);
Float(AntiAliasingOffset);
Mode(unsigned, FullSceneAntiAliasingMode);
Boolean(unsigned, AAOnSSAO);
Boolean(unsigned, AADynamic);
// Outline, like HiddenEdgeMode, AnimationEdgeMode and SharpeSmoothEdgesRatio below, is a row
// outside the attribute interface, so clients of that interface cannot reach it; these functions
// use the controller itself.
Number(int, Outline);
Boolean(unsigned, OutlinesDynamic);
Number(int, HiddenEdgeMode);
Number(int, AnimationEdgeMode);
Number(int, SharpeSmoothEdgesRatio);
Boolean(int, HaloMode);
Boolean(int, DisplayCurrentScale);
Number(int, AxisSystemLength);
Number(int, CompassConfiguration);
Number(int, ViewModeUIVersion);

Number(int, AmbientActivation);
Float(DefaultDiffuseAmbientCoefficient);
Float(DefaultSpecularCoefficient);
Float(DefaultShininess);
Boolean(int, TwoSideLightingMode);
Mode(int, BackFaceCullingMode);

Boolean(int, PreSelectionMode);
Boolean(int, PreSelNavigatorStartedByArrowKeys);
Boolean(unsigned, OtherSelectionTimeoutActivity);
Float(OtherSelectionTimeout);
Boolean(int, HighlightActivation);
BooleanAs(int, HiddenObjectsHighlightActivation, HighlightHiddenObjects);
BooleanAs(int, HiddenObjectsPreHighlightActivation, PreHighlightHiddenObjects);
Boolean(int, NoZBufferSelectionMode);
Boolean(int, BoundingBoxSelectionMode);
Number(int, MaxSelectionMove);
Number(int, PickingWindowSize);
Boolean(int, AccuratePickingMode);
Number(int, AccuratePickingWindowSize);
Boolean(int, GPUPicking);
Boolean(int, FastGPUPicking);
Boolean(int, DisplayDrillList);
Boolean(int, AuxiliaryDrillViewer);
Boolean(int, FaceHLDrill);
Boolean(int, DisplayImmersiveDrillViewer);
Number(int, UndoMode);

Number(int, GravityAxis);
Boolean(int, FollowGroundMode);
Float(FollowGroundAltitude);
Boolean(int, ViewpointAnimationMode);
Boolean(int, RotationSphereMode);
Boolean(int, MouseFreeMode);
Boolean(int, NavigIconMode);
Boolean(int, PlvNavigationMode);
BooleanAs(int, TightReframeModeActivation, TightReframeMode);
Boolean(int, FlyCollisionMode);
Number(int, FlyCollisionType);
Float(FlyCollisionSphereRadius);
Number(int, FlySensitivity);
Number(int, FlySpeedMode);
Number(int, FlySpeed);
Number(int, MouseSpeedValue);
Number(int, MouseDoubleClicDelay);
Number(int, KeyboardRotationAngleValue);

Float(StaticLOD);
Float(DynamicLOD);
Boolean(int, GenerateLODsOnSave);
Number(int, StaticCull);
Number(int, DynamicCull);
Float(CullVanishingRatio);
Number(int, LDHTargetFramerate);
Mode(int, GraphicsAPI);
Mode(int, SLIMode);
Boolean(int, StaticBatchingMode);
Boolean(int, UnloadMemoryFromGPU);

// A name may start with a digit here because it is only ever pasted behind letters, as in
// QORGet3DAccuracyMode. The attribute names have to be identifiers by themselves, hence their Viz
// prefix.
NumberAs(int, 3DAccuracyMode, Viz3DAccuracyMode);
FloatAs(3DFixedAccuracy, Viz3DFixedAccuracy);
FloatAs(3DProportionnalAccuracy, Viz3DProportionnalAccuracy);
FloatAs(3DCurveAccuracy, Viz3DCurveAccuracy);
BooleanAs(int, 2DAccuracyMode, Viz2DAccuracyMode);
FloatAs(2DFixedAccuracy, Viz2DFixedAccuracy);
FloatAs(2DProportionnalAccuracy, Viz2DProportionnalAccuracy);
Number(unsigned, OptimizedMeshMode);
Boolean(int, AdaptiveQualityTessellation);
Boolean(int, MeshCompressionNormalEnable);
Boolean(int, LineicQmvMode);
Number(int, NbIsopars);

// Settings whose functions do more.

int QORGetTransparencyMode() {
  // Mode 1 is the answer if the controller writes nothing, matching what the setter falls back to.
  QORVizSettingMode mode{1};
  Settings().GetTransparencyMode(mode);
  return static_cast<int>(mode);
}
void QORSetTransparencyMode(int mode) {
  // Only 2 to 5 pass unchanged; 0, 6 and -1 all become 1. The row's default of 0 therefore cannot
  // be written through this function.
  Settings().SetTransparencyMode(QORVizSettingMode(mode >= 2 && mode <= 5 ? mode : 1));
}
// Only the lock functions are generated, as the getter and setter above replace those of Mode.
DefineLock(TransparencyMode, TransparencyMode);

int QORGetGravity() {
  bool on;
  Settings().GetGravity(on);
  // On is reported as 2, not 1. The setter takes any number but 0 as on, so a value read here can
  // be written back: 2 is stored as true and read as 2 again.
  return on ? 2 : 0;
}
SetBoolean(int, Gravity, Gravity);

int QORGetShaderMode() {
  bool on;
  // The order matters: without shader support the setting is not even read, and the variable is
  // looked at only after the controller has filled it in.
  return ShaderPossible() && SUCCEEDED(Settings().GetShaderMode(on)) && on;
}

GetBoolean(int, OcclusionCullingMode, OcclusionCullingMode);

unsigned char QORGetEdgeHighCurvatureStepThresholdActivated() {
  bool on;
  Settings().GetEdgeHighCurvatureStepThresholdActivated(on);
  // A forced activation wins over the stored setting but does not change it, so the user's choice
  // counts again once nothing forces it.
  return on || QORVisBaseEnv::Is_HCSSE_Activation_Forced();
}
SetBoolean(unsigned char, EdgeHighCurvatureStepThresholdActivated, EdgeHighCurvatureStepThresholdActivated);

float QORGetEdgeHighCurvatureStepThreshold() {
  // Goes with the forced activation above: the threshold then comes from the environment, and a
  // value written with the setter is stored but not returned.
  if (QORVisBaseEnv::Is_HCSSE_Activation_Forced())
    return static_cast<float>(QORVisBaseEnv::HCSSE_Forced_Threshold_Value());
  float threshold;
  Settings().GetEdgeHighCurvatureStepThreshold(threshold);
  return threshold;
}
SetFloat(EdgeHighCurvatureStepThreshold, EdgeHighCurvatureStepThreshold);

float QORGetRealXo3DCurveAccuracy() {
  // Stretches the accuracy range of 0.1 to 1 linearly onto 0.3 to 1: 0.1 gives 0.3, 0.55 gives
  // 0.45 * 0.7 / 0.9 + 0.3 = 0.65, and 1 gives 1. The clamp catches rounding at the ends.
  const float ratio = ((QORGet3DCurveAccuracy() - 0.1f) * 0.7f) / 0.9f + 0.3f;
  return std::clamp(ratio, 0.3f, 1.f);
}

GetBoolean(int, InstantIsoparGeneration, IsoparGenerationMode);
int QORGetIsoparGeneration() {
  // Starts with the controller's value, which remains if the repository has none under the key.
  // The key has to match the one in the row of IsoparGenerationMode.
  int stored = QORGetInstantIsoparGeneration();
  QORGetVisualizationRepository()->ReadSetting("Isopar Generation", &stored);
  return stored;
}
SetBoolean(int, IsoparGeneration, IsoparGenerationMode);

// A second name for the same value. It calls the generated getter, so the two cannot disagree.
float QORGetFlyCollisionShereRadius() {
  return QORGetFlyCollisionSphereRadius();
}
char QORGetLockFollowGroundAltitutde() {
  return QORGetLockFollowGroundAltitude();
}
// Adds lock functions under another name for the attribute of SharpeSmoothEdgesRatio. Locking by
// either name locks the same setting.
DefineLock(SharpeSmoothEdgesMode, SharpeSmoothEdgesRatio);

// constinit guarantees that the value is set at compile time, so even code that runs during static
// initialization reads the initial value. The setter stores whatever it is given, without a range
// check.
#define ProcessValue(Type, Name, Initial)                    \
  static constinit std::atomic<Type> current##Name{Initial}; \
  Type QORGet##Name() {                                      \
    return current##Name;                                    \
  }                                                          \
  void QORSet##Name(Type value) {                            \
    current##Name = value;                                   \
  }
ProcessValue(float, MaxAngle, 0.2182f);
ProcessValue(int, MaxAngleAccuracyMode, 0);
ProcessValue(float, TargetSagForMesh0, 0.1f);
ProcessValue(int, UVMesh0Mode, 0);
ProcessValue(int, ExternalDiscretizationMode, 0);

namespace {

constinit std::atomic<int> sharpnessMode{0};
constinit std::atomic<int> wysiwygMode{0};
constinit std::atomic<int> hasTransientAccuracy{0};
constinit std::atomic<float> transientAccuracy{0};

}  // namespace

int QORGetSharpnessMode() {
  return sharpnessMode;
}
void QORSetSharpnessMode(int mode) {
  // Anything but 1 switches the mode off, so 2 is stored as 0.
  sharpnessMode = mode == 1;
}

int QORGetWysiwygMode() {
  return wysiwygMode;
}
void QORSetWysiwygMode(int mode) {
  // 1 and 2 are kept; other numbers, such as 3 or -1, become 0.
  wysiwygMode = mode == 1 || mode == 2 ? mode : 0;
}

int QORGetTransientAccMode(float& accuracy) {
  // The accuracy is filled in whether or not one is in force, so callers have to look at the
  // returned flag before they use it.
  accuracy = transientAccuracy;
  return hasTransientAccuracy;
}
void QORSetTransientAccMode(float accuracy) {
  transientAccuracy = accuracy;
  hasTransientAccuracy = 1;
}
void QORUnsetTransientAccMode() {
  // Clears the flag only. After setting 0.05 and unsetting it, the getter returns 0 but still
  // hands out 0.05.
  hasTransientAccuracy = 0;
}
