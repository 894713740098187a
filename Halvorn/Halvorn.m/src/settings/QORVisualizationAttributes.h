#pragma once

// All settings of the visualization, one a row. From the rows follow the operations of the attribute
// interface and of the controller, the controller's cache, the defaults, the ranges, and the groups that are
// reset together. A new setting is a new row, and a line in QORVisualizationSettings.h and its source.
//
//   Value(type, name, key in the repository, group, default[, smallest[, largest]])
//   Color(name, key in the repository, group, default as 0xRRGGBB)
//
// Writing a value that is out of range fails, but a mode that does not exist becomes mode 0.

// clang-format off
#define QORVisualizationAttributes(Value, Color)                                                             \
  Value(bool, ColorBackgroundMode, "BGMode", Display, 1)                                                     \
  Color(BackgroundRGB, "Background", Display, 0x333366)                                                      \
  Color(NoShowBackgroundRGB, "NoShowBackgroundRGB", Display, 0x96B9A5)                                       \
  Color(SelectedElementRGB, "Highlight", Display, 0xFF7600)                                                  \
  Color(AdvancedSelectedElementRGB, "AdvancedHighlightColor", Display, 0x009BFF)                             \
  Color(SelectedEdgeRGB, "EdgeHighlight", Display, 0xFF0000)                                                 \
  Color(PreselectedElementRGB, "PrehighlightColor", Display, 0xFF7600)                                       \
  Color(AdvancedPreSelectedElementRGB, "AdvancedPreHighlightColor", Display, 0xF7F7F7)                       \
  Value(uint32_t, PreselectedElementLinetype, "PreHighlight", Display, 4, 1, 7)                              \
  Color(UnderIntensifiedRGB, "Lowlight", Display, 0x436655)                                                  \
  Color(UpdateNeededRGB, "UpdateNeeded", Display, 0xFF0000)                                                  \
  Color(HandlesRGB, "Handle", Display, 0x00FF00)                                                             \
  Value(bool, BorderEdgesMode, "BorderEdgesMode", Display, 0)                                                \
  Color(BorderEdgesRGB, "BorderEdgesRGB", Display, 0x00FF00)                                                 \
  Value(uint32_t, BorderEdgesThickness, "BorderEdgesThickness", Display, 3, 1, 55)                           \
  Value(uint32_t, HighlightMode, "HighlightMode", Display, 0)                                                \
  Value(uint32_t, PreHighlightMode, "PreHighlightMode", Display, 0)                                          \
  Value(bool, AllZBufferElementMode, "AllZBufferElementMode", Display, 0)                                    \
  Value(bool, AntiAliasingMode, "AntiAliasing", Display, 0)                                                  \
  Value(float, AntiAliasingOffset, "AntiAliasingOffset", Display, 0.2f, 0, 0.9f)                             \
  Value(QORVizSettingMode, FullSceneAntiAliasingMode, "FullSceneAntiAliasingMode", Display, 0, 2, 9)         \
  Value(bool, EdgeHighCurvatureStepThresholdActivated, "EdgeHighCurvatureStepThresholdActivated", Display, 0)\
  Value(float, EdgeHighCurvatureStepThreshold, "EdgeHighCurvatureStepThreshold", Display, 0.02f)             \
  Value(bool, AAOnSSAO, "AAOnSSAO", Display, 0)                                                              \
  Value(bool, AADynamic, "AADynamic", Display, 0)                                                            \
  Value(bool, OutlinesDynamic, "OutlinesDynamic", Performance, 1)                                            \
  Value(bool, DisplayCurrentScale, "DisplayCurrentScale", Display, 0)                                        \
  Value(QORVizSettingMode, SLIMode, "SLIMode", Performance, 0, 0, 2)                                         \
  Value(bool, StaticBatchingMode, "StaticBatchingMode", Display, 0)                                          \
  Value(bool, UnloadMemoryFromGPU, "UnloadMemoryFromGPU", Performance, 0)                                    \
  Value(bool, MeshCompressionNormalEnable, "MeshCompressionNormalEnable", Performance, 0)                    \
  Value(bool, PreSelectionMode, "PreSelection", Navigation, 1)                                               \
  Value(bool, PreSelNavigatorStartedByArrowKeys, "PreSelNavigatorStartedByArrowKeys", Navigation, 0)         \
  Value(bool, OtherSelectionTimeoutActivity, "Selection", Navigation, 0)                                     \
  Value(float, OtherSelectionTimeout, "Delay", Navigation, 2, 0.1f, 10)                                      \
  Value(bool, HighlightActivation, "HighlightActivation", Navigation, 1)                                     \
  Value(bool, NoZBufferSelectionMode, "ZBuffer", Navigation, 0)                                              \
  Value(bool, BoundingBoxSelectionMode, "Bounding Box", Navigation, 0)                                       \
  Value(uint32_t, MaxSelectionMove, "MaxSelectionMove", Navigation, 50, 0, 10000000)                         \
  Value(bool, DisplayDrillList, "DrillListDisplay", Navigation, 1)                                           \
  Value(bool, AuxiliaryDrillViewer, "AuxiliaryDrillViewer", Navigation, 0)                                   \
  Value(bool, FaceHLDrill, "FaceHLDrill", Navigation, 0)                                                     \
  Value(bool, DisplayImmersiveDrillViewer, "DisplayImmersiveDrillViewer", Navigation, 1)                     \
  Value(bool, Gravity, "Gravity", Navigation, 0)                                                             \
  Value(uint32_t, GravityAxis, "GravityAxis", Navigation, 0, 0, 2)                                           \
  Value(bool, FollowGroundMode, "FollowGroundMode", Navigation, 0)                                           \
  Value(float, FollowGroundAltitude, "FollowGroundAltitude", Navigation, 0, 0)                               \
  Value(bool, ViewpointAnimationMode, "Viewpoint", Navigation, 1)                                            \
  Value(bool, RotationSphereMode, "RotationSphereMode", Navigation, 0)                                       \
  Value(bool, MouseFreeMode, "MouseFreeMode", Navigation, 0)                                                 \
  Value(bool, NavigIconMode, "NavigIconMode", Navigation, 0)                                                 \
  Value(bool, FlyCollisionMode, "FlyCollisionMode", Navigation, 0)                                           \
  Value(uint32_t, FlyCollisionType, "FlyCollisionType", Navigation, 0, 0, 1)                                 \
  Value(float, FlyCollisionSphereRadius, "FlyCollisionSphereRadius", Navigation, 1000, 0)                    \
  Value(uint32_t, FlySensitivity, "FlySensitivity", Navigation, 100, 1, 255)                                 \
  Value(uint32_t, FlySpeedMode, "FlySpeedMode", Navigation, 0, 0, 1)                                         \
  Value(uint32_t, FlySpeed, "FlySpeed", Navigation, 0, 0, 1000)                                              \
  Value(uint32_t, MouseSpeedValue, "MouseSpeedValue", Navigation, 0, 0, 100)                                 \
  Value(uint32_t, KeyboardRotationAngleValue, "KeyboardRotationAngleValue", Navigation, 9, 0, 360)           \
  Value(bool, OcclusionCullingMode, "OcclusionCullingMode", Performance, 0)                                  \
  Value(uint32_t, Viz3DAccuracyMode, "3DAccuracy", Performance, 1)                                           \
  Value(float, Viz3DProportionnalAccuracy, "3DPpAccuracy", Performance, 0.2f, 0.01f, 1)                      \
  Value(float, Viz3DFixedAccuracy, "3DFxAccuracy", Performance, 0.2f, 0.01f, 10)                             \
  Value(float, Viz3DCurveAccuracy, "3DCvAccuracyRatio", Performance, 1, 0.1f, 1)                             \
  Value(uint32_t, OptimizedMeshMode, "OptimizedMeshMode", Performance, 0)                                    \
  Value(bool, AdaptiveQualityTessellation, "AdaptiveQualityTessellation", Display, 0)                        \
  Value(bool, Viz2DAccuracyMode, "2DAccuracy", Performance, 1)                                               \
  Value(float, Viz2DProportionnalAccuracy, "2DPpAccuracy", Performance, 0.02f, 0.01f, 1)                     \
  Value(float, Viz2DFixedAccuracy, "2DFxAccuracy", Performance, 0.02f, 0.01f, 10)                            \
  Value(float, StaticLOD, "StaticLOD", Performance, 0.5f, 0, 40)                                             \
  Value(float, DynamicLOD, "DynamicLOD", Performance, 3, 0, 40)                                              \
  Value(bool, GenerateLODsOnSave, "GenerateLODsOnSave", Performance, 0)                                      \
  Value(uint32_t, StaticCull, "StaticCull", Performance, 2, 0, 400)                                          \
  Value(uint32_t, DynamicCull, "DynamicCull", Performance, 3, 0, 400)                                        \
  Value(float, CullVanishingRatio, "CullVanishingRatio", Performance, 100, 0, 100)                           \
  Value(QORVizSettingMode, TransparencyMode, "Transparency", Performance, 0, 1, 5)                           \
  Value(QORVizSettingMode, GraphicsAPI, "GraphicsAPI", Performance, 0, 0, 1)                                 \
  Value(bool, MinimumFPSMode, "FPSMode", Performance, 0)                                                     \
  Value(uint32_t, NumberOfMinimumFPS, "NumberFPS", Performance, 10, 1, 30)                                   \
  Value(bool, MinimumSpaceFPSMode, "SpaceFPSMode", Performance, 0)                                           \
  Value(uint32_t, NumberOfMinimumSpaceFPS, "NumberSpaceFPS", Performance, 20, 0, 30)                         \
  Value(bool, IsoparGenerationMode, "Isopar Generation", Performance, 0)                                     \
  Value(uint32_t, NbIsopars, "NbIsopars", Performance, 1, 0, 10)                                             \
  Value(bool, TwoSideLightingMode, "TwoSideLightingMode", Performance, 1)                                    \
  Value(QORVizSettingMode, BackFaceCullingMode, "BackFaceCullingMode", Performance, 0, 0, 3)                 \
  Value(bool, LightViewerMode, "LightViewerMode", Performance, 0)                                            \
  Value(bool, LineicQmvMode, "LineicQmv", Ungrouped, 0)                                                      \
  Value(bool, ShaderMode, "ShaderMode", Performance, 1)                                                      \
  Value(bool, HaloMode, "HaloMode", Performance, 0)                                                          \
  Value(uint32_t, PickingWindowSize, "PickingWindowSize", Performance, 4, 1, 100)                            \
  Value(bool, AccuratePickingMode, "AccuratePickingMode", Performance, 0)                                    \
  Value(uint32_t, AccuratePickingWindowSize, "AccuratePickingWindowSize", Performance, 1, 1, 100)            \
  Value(uint32_t, MouseDoubleClicDelay, "MouseDoubleClicDelay", Performance, 500, 0, 2000)                   \
  Value(uint32_t, AmbientActivation, "AmbientActivation", Lighting, 1)                                       \
  Value(float, DefaultDiffuseAmbientCoefficient, "DefaultDiffuseAmbientCoefficient", Lighting, 1)            \
  Value(float, DefaultSpecularCoefficient, "DefaultSpecularCoefficient", Lighting, 1)                        \
  Value(float, DefaultShininess, "DefaultShininess", Lighting, 0.585938f)                                    \
  Value(bool, OpaqueFaces, "OpaqueFaces", Display, 0)                                                        \
  Value(uint32_t, LDHTargetFramerate, "LDHTargetFramerate", Performance, 30)                                 \
  Value(uint32_t, ViewModeUIVersion, "ViewModeUIVersion", Display, 1)

// Settings that the attribute interface does not offer.
#define QORFurtherVisualizationAttributes(Value)                                                             \
  Value(bool, FastGPUPicking, "FastGPUPicking", Ungrouped, 0)                                                \
  Value(bool, GPUPicking, "GPUPicking", Ungrouped, 0)                                                        \
  Value(uint32_t, GhostedTransparencyValue, "GhostedTransparencyValue", Navigation, 90, 0, 100)              \
  Value(bool, HighlightHiddenObjects, "HighlightHiddenObjects", Navigation, 0)                               \
  Value(bool, PreHighlightHiddenObjects, "PreHighlightHiddenObjects", Navigation, 0)                         \
  Value(bool, PlvNavigationMode, "PlvNavigationMode", Ungrouped, 0)                                          \
  Value(bool, TightReframeMode, "TightReframeMode", Navigation, 0)                                           \
  Value(uint32_t, Outline, "Outline", Performance, 0)                                                        \
  Value(uint32_t, CompassConfiguration, "Compass", Ungrouped, 0)                                             \
  Value(uint32_t, AnimationEdgeMode, "AnimationEdgeMode", Navigation, 0)                                     \
  Value(uint32_t, HiddenEdgeMode, "HiddenEdgeMode", Performance, 0)                                          \
  Value(uint32_t, UndoMode, "UndoMode", Performance, 1)                                                      \
  Value(uint32_t, HighlightBox, "Highlight Box", Navigation, 0)                                              \
  Value(uint32_t, SharpeSmoothEdgesRatio, "SharpeSmoothEdgesMode", Display, 0)                               \
  Value(uint32_t, AxisSystemLength, "AxisSystemLength", Display, 10)
// clang-format on
