#pragma once

#include "settings/QORGeomVisuTessParam.h"

// A record of tessellation choices. Each thread can make one override the visualization settings for itself.
class QOR_EXPORT QORGeomVisuTessSetting {
 public:
  using SAGMode = QORGeomVisuTessParam::AccuracyMode;
  enum MeshType : uint32_t {};

  // The sag is the largest distance between the exact geometry and its facets, that of curves a ratio to it.
  // The AA modes bring their own sags; the coarse one must be allowed. Other modes are ignored.
  void Set3DSagInformations(SAGMode mode, double sag, double curveSag);
  void Get3DSagInformations(SAGMode& mode, double& sag, double& curveSag) const;
  void Set2DSagInformations(SAGMode mode, double sag);
  void Get2DSagInformations(SAGMode& mode, double& sag) const;
  double Get3DSag() const { return _3DSag; }
  double Get2DSag() const { return _2DSag; }
  double GetCurveSag() const { return _curveSag; }
  SAGMode GetSagMode3D() const { return _sagMode3D; }
  SAGMode GetSagMode2D() const { return _sagMode2D; }

  void SetEdgeHighCurvatureStepInformations(unsigned char activated, double threshold);
  void GetEdgeHighCurvatureStepInformations(unsigned char& activated, double& threshold) const;

  unsigned char GetUseTessellationCache() const { return _useTessellationCache; }
  void SetUseTessellationCache(unsigned char use) { _useTessellationCache = use; }
  unsigned char GetUsePersistentVertexCache() const { return _usePersistentVertexCache; }
  void SetUsePersistentVertexCache(unsigned char use) { _usePersistentVertexCache = use; }
  unsigned char GetAdaptiveQualityTessellation() const { return _adaptiveQuality; }
  void SetAdaptiveQualityTessellation(unsigned char adaptive) { _adaptiveQuality = adaptive; }
  // Serves as the optimized mesh mode.
  uint32_t GetRegularizationFlag() const { return _regularizationFlag; }
  void SetRegularizationFlag(uint32_t flag) { _regularizationFlag = flag; }
  uint32_t GetMaxTrianglesThreshold() const { return _maxTrianglesThreshold; }
  uint32_t GetRepColor() const { return _repColor; }
  void SetRepColor(uint32_t color) { _repColor = color; }
  MeshType GetMeshType() const { return _meshType; }
  void SetMeshType(MeshType type) { _meshType = type; }
  unsigned char AreDecorationsRequested() const { return _decorationsRequested; }
  void RequestDecorations(unsigned char request) { _decorationsRequested = request; }

  // What the overriding record decides; the rest stays with the settings. The largest number of triangles is
  // its own in any case.
  enum OverridingFlag : unsigned {
    Override3DAccuracy = 0x1,  // that of the mode in force
    Override2DAccuracy = 0x2,
    OverrideOptimizedMeshMode = 0x4,
    Override3DCurveAccuracy = 0x10,
    Override2DAccuracyMode = 0x20,
    Override3DAccuracyMode = 0x40,
    OverrideEdgeHighCurvatureStep = 0x100,
    OverrideAdaptiveQuality = 0x200  // and the high-curvature step
  };
  // For this thread. The caller keeps the record alive while it overrides; null ends that.
  static void SetOverridingSettings(QORGeomVisuTessSetting* settings, unsigned flags);
  static QORGeomVisuTessSetting* GetOverridingSettings(unsigned* flags);

  // The visualization settings as they are overridden.
  static unsigned QORGet3DAccuracyMode();
  static unsigned QORGet2DAccuracyMode();
  static double QORGet3DFixedAccuracy();
  static double QORGet3DProportionnalAccuracy();
  static double QORGet2DFixedAccuracy();
  static double QORGet2DProportionnalAccuracy();
  static double QORGet3DCurveAccuracy();
  static unsigned QORGetOptimizedMeshMode();
  static unsigned char QORGetAdaptiveQualityTessellation();
  static double QORGetEdgeHighCurvatureStepThreshold();
  static unsigned char QORGetEdgeHighCurvatureStepThresholdActivated();
  static unsigned QORGetMaxTrianglesThreshold();

 private:
  static const QORGeomVisuTessSetting* Overriding(unsigned anyOfFlags);

  static constinit thread_local QORGeomVisuTessSetting* g_OverridingSettings;
  static constinit thread_local unsigned g_OverridingFlag;

  double _3DSag = 0.2;
  double _2DSag = 0.02;
  double _curveSag = 1;
  double _edgeHighCurvatureStepThreshold = -1;
  SAGMode _sagMode2D = SAGMode::Fixed;
  SAGMode _sagMode3D = SAGMode::Fixed;
  uint32_t _regularizationFlag = 0;
  uint32_t _maxTrianglesThreshold = 10000000;
  uint32_t _repColor = 0;
  MeshType _meshType{};
  unsigned char _useTessellationCache = 1;
  unsigned char _usePersistentVertexCache = 0;
  unsigned char _adaptiveQuality = 0;
  unsigned char _decorationsRequested = 0;
  unsigned char _edgeHighCurvatureStepActivated = 0;
};

// Further tessellation switches of the process.
class QOR_EXPORT QORGeomVisuPrivateSettings {
 public:
  // Whether the coarse AA mode may be chosen; on when QOR_ALLOWED_AACOARSE is defined.
  static unsigned char AllowAACoarse();
  static void AllowAACoarse(unsigned char allow);
  // Only kept for applications.
  static unsigned char FullDecodeMonoVertexAndInfinitePlane();
  static void FullDecodeMonoVertexAndInfinitePlane(unsigned char on);
};

// How many pixels a point of a text's size has on the screen, in units of 96 to the inch. Always 1: nothing
// tells the library of another screen, and a host scales its text sizes itself.
QOR_EXPORT float QORGetDisplayerPointToPixelScale(int = 0, float* second = nullptr);
