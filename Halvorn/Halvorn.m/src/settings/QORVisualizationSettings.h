#pragma once

#include <cstdint>

#include "System/QORExport.h"

// The user's settings of the visualization, and what all threads may ask at any time: a getter costs about as
// much as reading a global. Setters leave a setting as it is when the value is out of range. The settings are
// committed, saved and reset in QORVisualizationRepository.h.
//
// Each setting has four functions: QORGet<Name>, QORSet<Name>, QORGetLock<Name>, which answers 'V' for a
// setting that may be changed, and QORSetLock<Name>, which answers 0, or -1 when the administrator locked it.
#define QORSettingLock(Name)          \
  QOR_EXPORT char QORGetLock##Name(); \
  QOR_EXPORT int32_t QORSetLock##Name(int lock)
#define QORSetting(Type, Name)              \
  QOR_EXPORT Type QORGet##Name();           \
  QOR_EXPORT void QORSet##Name(Type value); \
  QORSettingLock(Name)
// A colour has components from 0 to 255.
#define QORColorSetting(Name)                                                   \
  QOR_EXPORT void QORGet##Name(unsigned* red, unsigned* green, unsigned* blue); \
  inline void QORGet##Name(int* red, int* green, int* blue) {                   \
    unsigned color[3];                                                          \
    QORGet##Name(&color[0], &color[1], &color[2]);                              \
    *red = static_cast<int>(color[0]);                                          \
    *green = static_cast<int>(color[1]);                                        \
    *blue = static_cast<int>(color[2]);                                         \
  }                                                                             \
  QOR_EXPORT void QORSet##Name(unsigned red, unsigned green, unsigned blue);    \
  QORSettingLock(Name)

// Colours and how things look.
QORSetting(int, ColorBackgroundMode);
QORColorSetting(BackgroundRGB);
QORColorSetting(NoShowBackgroundRGB);
QORColorSetting(SelectedElementRGB);
QORColorSetting(AdvancedSelectedElementRGB);
QORColorSetting(SelectedEdgeRGB);
QORColorSetting(PreselectedElementRGB);
QORColorSetting(AdvancedPreSelectedElementRGB);
QORSetting(unsigned, PreselectedElement);  // a line type from 1 to 7
QORColorSetting(UnderIntensifiedRGB);
QORColorSetting(UpdateNeededRGB);
QORColorSetting(HandlesRGB);
QORSetting(int, BorderEdgesMode);
QORColorSetting(BorderEdgesRGB);
QORSetting(int, BorderEdgesThickness);
QORSetting(unsigned, HighlightMode);
QORSetting(unsigned, PreHighlightMode);
QORSetting(int, GhostedTransparencyValue);
QORSetting(int, OpaqueFaces);            // faces are painted opaque whatever their attributes say
QORSetting(int, AllZBufferElementMode);  // lines are hidden by faces
QORSetting(int, AntiAliasingMode);
QORSetting(float, AntiAliasingOffset);
QORSetting(unsigned, FullSceneAntiAliasingMode);  // 0 off, or 2 to 9
QORSetting(unsigned, AAOnSSAO);
QORSetting(unsigned, AADynamic);
QORSetting(int, Outline);
QORSetting(unsigned, OutlinesDynamic);
QORSetting(int, HiddenEdgeMode);
QORSetting(int, AnimationEdgeMode);
QORSetting(int, SharpeSmoothEdgesRatio);
QORSetting(int, HaloMode);
QORSetting(int, DisplayCurrentScale);
QORSetting(int, AxisSystemLength);  // millimetres
QORSetting(int, CompassConfiguration);
QORSetting(int, ViewModeUIVersion);

// Light and transparency.
QORSetting(int, AmbientActivation);
QORSetting(float, DefaultDiffuseAmbientCoefficient);
QORSetting(float, DefaultSpecularCoefficient);
QORSetting(float, DefaultShininess);
QORSetting(int, TwoSideLightingMode);
QORSetting(int, TransparencyMode);     // 1 to 5
QORSetting(int, BackFaceCullingMode);  // 0 to 3
QOR_EXPORT int QORGetShaderMode();     // 0 also where shaders are not possible

// Selection and picking. Windows are measured in pixels.
QORSetting(int, PreSelectionMode);
QORSetting(int, PreSelNavigatorStartedByArrowKeys);
QORSetting(unsigned, OtherSelectionTimeoutActivity);
QORSetting(float, OtherSelectionTimeout);
QORSetting(int, HighlightActivation);
QORSetting(int, HiddenObjectsHighlightActivation);
QORSetting(int, HiddenObjectsPreHighlightActivation);
QORSetting(int, NoZBufferSelectionMode);  // what is highlighted shines through
QORSetting(int, BoundingBoxSelectionMode);
QORSetting(int, MaxSelectionMove);
QORSetting(int, PickingWindowSize);
QORSetting(int, AccuratePickingMode);
QORSetting(int, AccuratePickingWindowSize);  // at most PickingWindowSize
QORSetting(int, GPUPicking);
QORSetting(int, FastGPUPicking);
QORSetting(int, DisplayDrillList);
QORSetting(int, AuxiliaryDrillViewer);
QORSetting(int, FaceHLDrill);
QORSetting(int, DisplayImmersiveDrillViewer);
QORSetting(int, UndoMode);

// Navigation.
QORSetting(int, Gravity);      // whether views are kept upright; the getter answers 0 or 2
QORSetting(int, GravityAxis);  // about which axis: 1 x, 2 y, else z
QORSetting(int, FollowGroundMode);
QORSetting(float, FollowGroundAltitude);
QORSetting(int, ViewpointAnimationMode);
QORSetting(int, RotationSphereMode);
QORSetting(int, MouseFreeMode);
QORSetting(int, NavigIconMode);
QORSetting(int, PlvNavigationMode);
QORSetting(int, TightReframeModeActivation);
QORSetting(int, FlyCollisionMode);
QORSetting(int, FlyCollisionType);
QORSetting(float, FlyCollisionSphereRadius);
QORSetting(int, FlySensitivity);
QORSetting(int, FlySpeedMode);
QORSetting(int, FlySpeed);
QORSetting(int, MouseSpeedValue);
QORSetting(int, MouseDoubleClicDelay);
QORSetting(int, KeyboardRotationAngleValue);

// Speed of frames, and what it may cost in detail.
QOR_EXPORT int QORGetOcclusionCullingMode();
QORSetting(float, StaticLOD);
QORSetting(float, DynamicLOD);
QORSetting(int, GenerateLODsOnSave);
QORSetting(int, StaticCull);
QORSetting(int, DynamicCull);
QORSetting(float, CullVanishingRatio);
QORSetting(int, LDHTargetFramerate);
QORSetting(int, GraphicsAPI);  // 0 or 1
QORSetting(int, SLIMode);      // 0 to 2
QORSetting(int, StaticBatchingMode);
QORSetting(int, UnloadMemoryFromGPU);

// Tessellation. In accuracy mode 1 the fixed accuracy holds, in 0 the proportional one.
QORSetting(int, 3DAccuracyMode);
QORSetting(float, 3DFixedAccuracy);
QORSetting(float, 3DProportionnalAccuracy);
QORSetting(float, 3DCurveAccuracy);
QOR_EXPORT float QORGetRealXo3DCurveAccuracy();  // the same, mapped from 0.1 … 1 to 0.3 … 1
QORSetting(int, 2DAccuracyMode);
QORSetting(float, 2DFixedAccuracy);
QORSetting(float, 2DProportionnalAccuracy);
QORSetting(unsigned, OptimizedMeshMode);
QORSetting(int, AdaptiveQualityTessellation);
QORSetting(unsigned char, EdgeHighCurvatureStepThresholdActivated);
QORSetting(float, EdgeHighCurvatureStepThreshold);
QORSetting(int, MeshCompressionNormalEnable);
QORSetting(int, LineicQmvMode);
QORSetting(int, IsoparGeneration);  // reads the repository, also before a commit
QOR_EXPORT int QORGetInstantIsoparGeneration();
QORSetting(int, NbIsopars);

// Spellings that applications know.
QOR_EXPORT float QORGetFlyCollisionShereRadius();
QOR_EXPORT char QORGetLockFollowGroundAltitutde();
QORSettingLock(SharpeSmoothEdgesMode);

// Choices of the running process, which are not stored.
#define QORProcessSetting(Type, Name) \
  QOR_EXPORT Type QORGet##Name();     \
  QOR_EXPORT void QORSet##Name(Type value)
QORProcessSetting(float, MaxAngle);
QORProcessSetting(int, MaxAngleAccuracyMode);
QORProcessSetting(float, TargetSagForMesh0);
QORProcessSetting(int, UVMesh0Mode);
QORProcessSetting(int, ExternalDiscretizationMode);
QORProcessSetting(int, SharpnessMode);  // 0 or 1
QORProcessSetting(int, WysiwygMode);    // 0 to 2
// An accuracy that holds in place of the settings until it is taken back. The getter answers whether there is
// one, and delivers the last one in any case.
QOR_EXPORT int QORGetTransientAccMode(float& accuracy);
QOR_EXPORT void QORSetTransientAccMode(float accuracy);
QOR_EXPORT void QORUnsetTransientAccMode();

#undef QORSettingLock
#undef QORSetting
#undef QORColorSetting
#undef QORProcessSetting
