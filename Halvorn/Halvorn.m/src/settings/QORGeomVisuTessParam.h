#pragma once

#include <optional>

#include "System/QORSysTypes.h"

// What a parameter of the set becomes. The second form can be locked by the settings too.
#define QORParameter(Type, Name)         \
  HRESULT Set##Name(Type value) {        \
    return Set(_##Name, value);          \
  }                                      \
  HRESULT Get##Name(Type& value) const { \
    return Get(_##Name, value);          \
  }
#define QORLockedParameter(Type, Name)      \
  QORParameter(Type, Name);                 \
  HRESULT SetLock##Name(bool lock) {        \
    return SetLock(_##Name, lock);          \
  }                                         \
  HRESULT GetLock##Name(bool& lock) const { \
    return lock = _##Name.lock, S_OK;       \
  }

// The tessellation parameters that apply to something. Each may be absent: its getter then fails and leaves
// the output alone. Locks are told apart from values.
class QOR_EXPORT QORGeomVisuTessParam {
 public:
  enum Dimension { Dimension2D = 0, Dimension3D = 1, DimensionCurve = 2 };
  enum AccuracyMode {
    Proportional = 0,  // the accuracy is a factor of the element's size
    Fixed = 1,         // it is a length
    AA = 2,            // it follows from the element's size in two steps
    AACoarse = 3       // likewise, doubled
  };
  static constexpr bool IsAA(AccuracyMode mode) { return mode == AA || mode == AACoarse; }

  // Which mode a dimension uses, and the accuracy of each mode. The AA modes have a fixed nominal accuracy.
  // That of curves is a ratio to the 3D one, whatever the mode.
  HRESULT SetAccuracyMode(Dimension dimension, AccuracyMode mode);
  HRESULT GetAccuracyMode(Dimension dimension, AccuracyMode& mode) const;
  HRESULT SetLockAccuracyMode(Dimension dimension, bool lock);
  HRESULT GetLockAccuracyMode(Dimension dimension, bool& lock) const;
  HRESULT SetAccuracy(Dimension dimension, AccuracyMode mode, double accuracy);
  HRESULT GetAccuracy(Dimension dimension, AccuracyMode mode, double& accuracy) const;
  HRESULT SetLockAccuracy(Dimension dimension, AccuracyMode mode, bool lock);
  HRESULT GetLockAccuracy(Dimension dimension, AccuracyMode mode, bool& lock) const;
  QORParameter(double, RealXo3DCurveAccuracyRatio);
  QORParameter(bool, TransientAccuracyMode);
  QORParameter(double, TransientAccuracy);

  // What follows for a geometry, and whether the resolution of its model forbade less.
  HRESULT SetComputedGeomAccuracy(Dimension dimension, double accuracy);
  HRESULT GetComputedGeomAccuracy(Dimension dimension, double& accuracy) const;
  HRESULT ComputedGeomAccuracyHasBeenAdjustedByResolution(Dimension dimension, bool adjusted);
  HRESULT HasComputedGeomAccuracyBeenAdjustedByResolution(Dimension dimension, bool& adjusted) const;

  QORParameter(int32_t, MaxAngleAccuracyMode);
  QORParameter(double, MaxAngle);
  QORLockedParameter(uint32_t, OptimizedMeshMode);
  QORLockedParameter(bool, AdaptiveQualityActivated);
  QORParameter(uint32_t, MaxTrianglesThreshold);
  QORLockedParameter(int32_t, IsoparGeneration);
  QORParameter(int32_t, InstantIsoparGeneration);
  QORParameter(int32_t, NbIsopars);
  QORLockedParameter(bool, EdgeHighCurvatureStepThresholdActivated);
  QORLockedParameter(double, EdgeHighCurvatureStepThreshold);
  QORParameter(int32_t, UVMesh0Mode);
  QORParameter(double, UVMesh0Accuracy);
  QORParameter(int32_t, UVExternalDiscretizationMode);
  QORParameter(int32_t, WTTVisuMode);
  QORParameter(int32_t, WTTRegularizationMode);
  QORParameter(int32_t, SharpnessMode);
  QORParameter(int32_t, WysiwygMode);

  // Makes all absent and unlocked.
  HRESULT Reset();

 private:
  template <class T>
  struct Locked {
    std::optional<T> value;
    bool lock = false;
  };

  template <class T>
  HRESULT Set(std::optional<T>& parameter, T value) {
    parameter = value;
    _pristine = false;
    return S_OK;
  }
  template <class T>
  HRESULT Set(Locked<T>& parameter, T value) {
    return Set(parameter.value, value);
  }
  template <class T>
  static HRESULT Get(const std::optional<T>& parameter, T& value) {
    if (!parameter) return E_FAIL;
    value = *parameter;
    return S_OK;
  }
  template <class T>
  static HRESULT Get(const Locked<T>& parameter, T& value) {
    return Get(parameter.value, value);
  }
  template <class T>
  HRESULT SetLock(Locked<T>& parameter, bool lock) {
    parameter.lock = lock;
    _pristine = false;
    return S_OK;
  }
  // Null where there is no such accuracy to store.
  const Locked<double>* FindAccuracy(Dimension dimension, AccuracyMode mode) const;
  Locked<double>* FindAccuracy(Dimension dimension, AccuracyMode mode);

  Locked<AccuracyMode> _accuracyMode[2];
  Locked<double> _accuracy[2][2];
  Locked<double> _curveAccuracy;
  std::optional<double> _computedAccuracy[3];
  bool _adjusted[3] = {};

  std::optional<double> _RealXo3DCurveAccuracyRatio;
  std::optional<bool> _TransientAccuracyMode;
  std::optional<double> _TransientAccuracy;
  std::optional<int32_t> _MaxAngleAccuracyMode;
  std::optional<double> _MaxAngle;
  Locked<uint32_t> _OptimizedMeshMode;
  Locked<bool> _AdaptiveQualityActivated;
  std::optional<uint32_t> _MaxTrianglesThreshold;
  Locked<int32_t> _IsoparGeneration;
  std::optional<int32_t> _InstantIsoparGeneration;
  std::optional<int32_t> _NbIsopars;
  Locked<bool> _EdgeHighCurvatureStepThresholdActivated;
  Locked<double> _EdgeHighCurvatureStepThreshold;
  std::optional<int32_t> _UVMesh0Mode;
  std::optional<double> _UVMesh0Accuracy;
  std::optional<int32_t> _UVExternalDiscretizationMode;
  std::optional<int32_t> _WTTVisuMode;
  std::optional<int32_t> _WTTRegularizationMode;
  std::optional<int32_t> _SharpnessMode;
  std::optional<int32_t> _WysiwygMode;

  bool _pristine = true;  // nothing was written since the last reset
};

#undef QORParameter
#undef QORLockedParameter
