/*
 * Collects the tessellation parameters from the settings into one object, and works out from them
 * the accuracies that suit a given geometry. The caller first supplies the scale or a tolerance
 * object, and the bounding sphere, then asks for the categories it wants. Once a tolerance object
 * is set, scale, model size and resolution come from it and no longer from the values kept here.
 * The computed accuracies build on what has just been written to the result, so the order within a
 * request matters.
 */
#include "settings/QORExtISGTessParamAccess.h"

#include "Math/QORTolerance.h"
#include "System/QORTrace.h"
#include "settings/QORGeomVisuTessSetting.h"
#include "settings/QORVisualizationSettings.h"

QORMetaClass* QORExtISGTessParamAccess::MetaObject() {
  constexpr int Ordinary = 1;
  // Created on the first call and kept. The language lets only one thread initialise a local
  // static, so concurrent callers get the same object.
  static QORMetaClass* const meta = QORSysTSFindOrCreateMetaObject(
      "QORExtISGTessParamAccess", Ordinary, QORMakeGuid("{5B1C7A64-0D0E-4E0B-9C62-3B0C6A4F7D13}"),
      QORIGeomVisuTessParamAccess::MetaObject());
  return meta;
}

namespace {

using Param = QORGeomVisuTessParam;
using Setting = QORGeomVisuTessSetting;

HRESULT Fail(int step, const char* operation) {
  QORSysBftier(step, operation);
  return E_FAIL;
}

bool IsLocked(char lock) {
  // Only these two values mean unlocked; any other byte, 0 included, counts as a lock.
  return lock != 'V' && lock != 21;
}

}  // namespace

HRESULT QORExtISGTessParamAccess::SetGeometry(QORGeometry*) {
  return E_NOTIMPL;
}

HRESULT QORExtISGTessParamAccess::GetGeometry(QORGeometry*& geometry) {
  // Success here doesn't mean there is a geometry: the pointer is null, and callers must test it.
  geometry = nullptr;
  return S_OK;
}

HRESULT QORExtISGTessParamAccess::SetToleranceScale(double scale) {
  constexpr const char* operation = "QORExtISGTessParamAccess::SetToleranceScale";
  // A tolerance object brings its own scale, so a separate one is refused from then on.
  if (_tolerance) return Fail(100, operation);
  // Checked before anything is stored, so a refused scale leaves the former one in force.
  if (QORTolerance::ConvertScaleToScaleCategory(scale) == QORZRWScaleUndefined) return Fail(200, operation);
  _toleranceScale = scale;
  _modelSize *= scale;
  return S_OK;
}

HRESULT QORExtISGTessParamAccess::GetToleranceScale(double& scale) {
  scale = _tolerance ? _tolerance->GetScale() : _toleranceScale;
  return S_OK;
}

HRESULT QORExtISGTessParamAccess::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  _sphere = sphere;
  return S_OK;
}

HRESULT QORExtISGTessParamAccess::GetBoundingElement(QOR3DBoundingSphere& sphere) {
  if (_sphere) {
    sphere = *_sphere;
    return S_OK;
  }
  // The caller's sphere is made invalid, so that an old value can't be mistaken for an answer.
  sphere.SetInvalid();
  return E_FAIL;
}

HRESULT QORExtISGTessParamAccess::SetTolerance(const QORTolerance* tolerance) {
  // Can be set only once; a second object is refused, as is null.
  if (_tolerance || !tolerance) return Fail(100, "QORExtISGTessParamAccess::SetTolerance");
  _tolerance = tolerance;
  return S_OK;
}

HRESULT QORExtISGTessParamAccess::GetParam(GetMode mode, Category categories, Param& to) {
  to.Reset();
  // Empties the result again, so that a failed request never leaves it half filled. The step tells
  // in the report which check gave up.
  const auto fail = [&](int step) {
    to.Reset();
    return Fail(step, "QORExtISGTessParamAccess::GetParam");
  };
  if (mode != Stored && mode != Overridden) return fail(200);
  if (categories == 0) return fail(210);
  // Only adds the locks of the other categories asked for. Alone it fills in nothing, and the
  // request still succeeds.
  const bool locks = categories & Locks;
// The setting, or what overrides it.
#define Read(Name) (mode == Stored ? ::QORGet##Name() : Setting::QORGet##Name())

  if (categories & Accuracies) {
    const auto mode3D = static_cast<Param::AccuracyMode>(Read(3DAccuracyMode));
    const auto mode2D = static_cast<Param::AccuracyMode>(Read(2DAccuracyMode));
    if (FAILED(to.SetAccuracyMode(Param::Dimension3D, mode3D))) return fail(300);
    if (FAILED(to.SetAccuracyMode(Param::Dimension2D, mode2D))) return fail(330);
    to.SetAccuracy(Param::Dimension3D, Param::Fixed, Read(3DFixedAccuracy));
    to.SetAccuracy(Param::Dimension3D, Param::Proportional, Read(3DProportionnalAccuracy));
    to.SetAccuracy(Param::Dimension2D, Param::Fixed, Read(2DFixedAccuracy));
    to.SetAccuracy(Param::Dimension2D, Param::Proportional, Read(2DProportionnalAccuracy));
    // This is a factor on the 3D accuracy, not a length. It is stored under the 3D mode, and
    // ComputeGeomAccuracies must read it back under the same one. In the AA modes it is 1, so
    // curves start from the accuracy of the surfaces.
    to.SetAccuracy(Param::DimensionCurve, mode3D, Param::IsAA(mode3D) ? 1 : Read(3DCurveAccuracy));
    to.SetRealXo3DCurveAccuracyRatio(QORGetRealXo3DCurveAccuracy());
    float transient;
    // The call also fills in the accuracy, so it has to come before the next line uses it.
    to.SetTransientAccuracyMode(QORGetTransientAccMode(transient) != 0);
    to.SetTransientAccuracy(transient);
    if (locks) {
      to.SetLockAccuracyMode(Param::Dimension3D, IsLocked(QORGetLock3DAccuracyMode()));
      to.SetLockAccuracy(Param::Dimension3D, Param::Fixed, IsLocked(QORGetLock3DFixedAccuracy()));
      to.SetLockAccuracy(Param::Dimension3D, Param::Proportional,
                         IsLocked(QORGetLock3DProportionnalAccuracy()));
      to.SetLockAccuracyMode(Param::Dimension2D, IsLocked(QORGetLock2DAccuracyMode()));
      to.SetLockAccuracy(Param::Dimension2D, Param::Fixed, IsLocked(QORGetLock2DFixedAccuracy()));
      to.SetLockAccuracy(Param::Dimension2D, Param::Proportional,
                         IsLocked(QORGetLock2DProportionnalAccuracy()));
      to.SetLockAccuracy(Param::DimensionCurve, mode3D, IsLocked(QORGetLock3DCurveAccuracy()));
    }
    // Reads modes and accuracies back from the result, so it must follow all the setters above.
    ComputeGeomAccuracies(to);
  }
  if (categories & MaxAngle) {
    to.SetMaxAngleAccuracyMode(QORGetMaxAngleAccuracyMode());
    to.SetMaxAngle(QORGetMaxAngle());
  }
  if (categories & MeshQuality) {
    to.SetAdaptiveQualityActivated(Read(AdaptiveQualityTessellation) != 0);
    to.SetOptimizedMeshMode(Read(OptimizedMeshMode));
    to.SetMaxTrianglesThreshold(Setting::QORGetMaxTrianglesThreshold());
    if (locks) {
      to.SetLockAdaptiveQualityActivated(IsLocked(QORGetLockAdaptiveQualityTessellation()));
      to.SetLockOptimizedMeshMode(IsLocked(QORGetLockOptimizedMeshMode()));
    }
  }
  if (categories & Isopars) {
    to.SetIsoparGeneration(QORGetIsoparGeneration());
    to.SetInstantIsoparGeneration(QORGetInstantIsoparGeneration());
    to.SetNbIsopars(QORGetNbIsopars());
    if (locks) to.SetLockIsoparGeneration(IsLocked(QORGetLockIsoparGeneration()));
  }
  if (categories & EdgeHighCurvatureStep) {
    to.SetEdgeHighCurvatureStepThresholdActivated(Read(EdgeHighCurvatureStepThresholdActivated) != 0);
    to.SetEdgeHighCurvatureStepThreshold(Read(EdgeHighCurvatureStepThreshold));
    if (locks) {
      to.SetLockEdgeHighCurvatureStepThresholdActivated(
          IsLocked(QORGetLockEdgeHighCurvatureStepThresholdActivated()));
      to.SetLockEdgeHighCurvatureStepThreshold(IsLocked(QORGetLockEdgeHighCurvatureStepThreshold()));
    }
  }
  if (categories & UVMesh) {
    to.SetUVMesh0Mode(QORGetUVMesh0Mode());
    to.SetUVMesh0Accuracy(QORGetTargetSagForMesh0());
    to.SetUVExternalDiscretizationMode(QORGetExternalDiscretizationMode());
  }
  if (categories & Sharpness) to.SetSharpnessMode(QORGetSharpnessMode());
  if (categories & Wysiwyg) to.SetWysiwygMode(QORGetWysiwygMode());
#undef Read
  return S_OK;
}

// The accuracies that follow from the settings for this size and scale. Nothing may be finer than the
// resolution of the model, a 3D accuracy not even than ten times it. Those that need a size are left out
// without one.
void QORExtISGTessParamAccess::ComputeGeomAccuracies(Param& to) const {
  const double scale = _tolerance ? _tolerance->GetScale() : _toleranceScale;
  const double modelSize = _tolerance ? _tolerance->GetModelSize() : _modelSize;
  // Without a tolerance object a scale of 1 gives a resolution of 0.001, and so a least 3D
  // accuracy of 0.01.
  const double resolution = _tolerance ? _tolerance->GetResolution() : 0.001 * scale;
  const float radius = _sphere ? _sphere->GetRadius() : 0;
  // Proportional accuracies are percentages of the radius: 0.5 at a radius of 200 comes to about
  // 1.
  const double hundredth = radius * 0.01f;

  // Raises the caller's variable too, so what is derived from it later starts from the raised
  // value. At scale 1 a fixed 3D accuracy of 0.002 becomes 0.01, and a curve ratio of 0.2 then
  // gives 0.002, which is above the resolution and stays.
  const auto store = [&to](Param::Dimension dimension, double& accuracy, double least) {
    if (least > accuracy) {
      accuracy = least;
      to.ComputedGeomAccuracyHasBeenAdjustedByResolution(dimension, true);
    }
    to.SetComputedGeomAccuracy(dimension, accuracy);
  };

  bool isTransient = false;
  Param::AccuracyMode mode{};
  double accuracy = 0;
  to.GetTransientAccuracyMode(isTransient);
  to.GetAccuracyMode(Param::Dimension3D, mode);
  // The transient accuracy takes the place of the 3D one whatever the 3D mode is, and depends on
  // the scale alone.
  if (isTransient) {
    to.GetTransientAccuracy(accuracy);
    accuracy *= scale;
  } else {
    to.GetAccuracy(Param::Dimension3D, mode, accuracy);
    // In the AA modes the size decides the factor: in a model of 1000, a sphere with a radius of
    // 10 or more gets an accuracy ten times as coarse as a smaller one.
    if (mode == Param::Proportional)
      accuracy *= hundredth;
    else if (Param::IsAA(mode) && radius >= 0.01 * modelSize)
      accuracy *= 10 * scale;
    else
      accuracy *= scale;
  }
  // The AA modes count among those that need a size, since their factor depends on the radius. A
  // transient accuracy may go down to the resolution itself.
  if (isTransient || mode == Param::Fixed || _sphere) {
    store(Param::Dimension3D, accuracy, isTransient ? resolution : 10 * resolution);
    double ratio = 1;
    to.GetAccuracy(Param::DimensionCurve, mode, ratio);
    accuracy *= ratio;
    store(Param::DimensionCurve, accuracy, resolution);
  }

  // Mode and accuracy are used again for 2D from here on, so the 3D and curve values must have
  // been stored by now.
  to.GetAccuracyMode(Param::Dimension2D, mode);
  to.GetAccuracy(Param::Dimension2D, mode, accuracy);
  // Any mode but the proportional one is taken as a length to be scaled. A proportional 0.1 at a
  // radius of 50 gives about 0.05.
  accuracy *= mode == Param::Proportional ? hundredth : scale;
  if (mode == Param::Fixed || _sphere) store(Param::Dimension2D, accuracy, resolution);
}
