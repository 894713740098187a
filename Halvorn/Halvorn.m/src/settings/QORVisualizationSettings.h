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

// What the library and its driver obey. All windows show a change with their next frame.

// Colours of the colour map, unless the host sets them there (support/QORColorMap.h). What is under the
// cursor has the colour of what is selected.
QORColorSetting(BackgroundRGB);
QORColorSetting(SelectedElementRGB);
QORColorSetting(SelectedEdgeRGB);
QORColorSetting(UnderIntensifiedRGB);
QORColorSetting(UpdateNeededRGB);
QORColorSetting(HandlesRGB);

QORSetting(int, BorderEdgesMode);  // whether they have a look of their own
QORColorSetting(BorderEdgesRGB);
QORSetting(int, BorderEdgesThickness);
// Views with QORViewMonochromeFaces show clear faces as opaque ones, and leave them out otherwise.
QORSetting(int, OpaqueFaces);
QORSetting(int, AllZBufferElementMode);  // lines are hidden by faces
QORSetting(int, BackFaceCullingMode);    // 0 to 3
QORSetting(int, HighlightActivation);
QORSetting(int, HiddenObjectsHighlightActivation);     // marks also show hidden parts (AddRepForHighlight)
QORSetting(int, HiddenObjectsPreHighlightActivation);  // likewise (AddPrehighlightRep)
QORSetting(int, NoZBufferSelectionMode);               // what is highlighted is filled, not only outlined
QOR_EXPORT int QORGetShaderMode();                     // 0 also where shaders are not possible

// Picks. Windows are measured in pixels.
QORSetting(int, PickingWindowSize);
QORSetting(int, AccuratePickingMode);
QORSetting(int, AccuratePickingWindowSize);  // at most PickingWindowSize
QORSetting(int, GPUPicking);                 // of new windows, as the next one
QORSetting(int, FastGPUPicking);

// Of new cameras.
QORSetting(int, Gravity);      // whether they are kept upright; the getter answers 0 or 2
QORSetting(int, GravityAxis);  // about which axis: 1 x, 2 y, else z

// Setting one of these edits the reps that follow it, which is for the thread that edits the scene.
QORSetting(int, AxisSystemLength);  // millimetres; also of reference planes with a fixed size
// Of canonical reps without a sag of their own; all else keeps the accuracy that it was made with. In mode 1
// the fixed accuracy holds, in 0 the proportional one.
QORSetting(int, 3DAccuracyMode);
QORSetting(float, 3DFixedAccuracy);
QORSetting(float, 3DProportionnalAccuracy);

// Of streamlines that are made from now on: a factor of the accuracy above.
QORSetting(float, 3DCurveAccuracy);
// Of arcs in 2D whose line type has symbols, and of round scissors that are made from now on.
QORSetting(int, 2DAccuracyMode);
QORSetting(float, 2DFixedAccuracy);
QORSetting(float, 2DProportionnalAccuracy);

// All others are only kept for the host, who applies them to windows and cameras: StaticCull by
// SetCullingPrecision of the support, StaticLOD by SetSagPrecision, TransparencyMode by its namesake.

// Colours and how things look.
QORSetting(int, ColorBackgroundMode);
QORColorSetting(NoShowBackgroundRGB);
QORColorSetting(AdvancedSelectedElementRGB);
QORColorSetting(PreselectedElementRGB);
QORColorSetting(AdvancedPreSelectedElementRGB);
QORSetting(unsigned, PreselectedElement);  // a line type from 1 to 7
QORSetting(unsigned, HighlightMode);
QORSetting(unsigned, PreHighlightMode);
QORSetting(int, GhostedTransparencyValue);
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
QORSetting(int, CompassConfiguration);
QORSetting(int, ViewModeUIVersion);  // also read once by the library: which view modes exclude others

// Light and transparency.
QORSetting(int, AmbientActivation);
QORSetting(float, DefaultDiffuseAmbientCoefficient);
QORSetting(float, DefaultSpecularCoefficient);
QORSetting(float, DefaultShininess);
QORSetting(int, TwoSideLightingMode);
QORSetting(int, TransparencyMode);  // 1 to 5

// Selection and picking. Windows are measured in pixels.
QORSetting(int, PreSelectionMode);
QORSetting(int, PreSelNavigatorStartedByArrowKeys);
QORSetting(unsigned, OtherSelectionTimeoutActivity);
QORSetting(float, OtherSelectionTimeout);
QORSetting(int, BoundingBoxSelectionMode);
QORSetting(int, MaxSelectionMove);
QORSetting(int, DisplayDrillList);
QORSetting(int, AuxiliaryDrillViewer);
QORSetting(int, FaceHLDrill);
QORSetting(int, DisplayImmersiveDrillViewer);
QORSetting(int, UndoMode);

// Navigation.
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
QORSetting(int, StaticCull);  // follows from the level of detail until it is chosen, as the next one
QORSetting(int, DynamicCull);
QORSetting(float, CullVanishingRatio);
QORSetting(int, LDHTargetFramerate);
QORSetting(int, GraphicsAPI);  // 0 or 1
QORSetting(int, SLIMode);      // 0 to 2
QORSetting(int, StaticBatchingMode);
QORSetting(int, UnloadMemoryFromGPU);

// For whoever tessellates.
QOR_EXPORT float QORGetRealXo3DCurveAccuracy();  // 3DCurveAccuracy, mapped from 0.1 … 1 to 0.3 … 1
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
