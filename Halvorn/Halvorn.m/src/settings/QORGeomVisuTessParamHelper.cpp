/*
 * Answers single questions about tessellation without the caller having to handle an access or a
 * set. Ask builds a new access and an empty set, has the set filled for one category and picks one
 * value from it, or returns the fallback if a step fails. Nothing is kept between calls, so an
 * answer reflects the settings at that moment. Some functions can also bypass the access and read
 * the settings directly.
 */
#include "settings/QORGeomVisuTessParamHelper.h"

#include "Math/QORMathConstant.h"
#include "settings/QORExtISGTessParamAccess.h"
#include "settings/QORGeomVisuTessSetting.h"
#include "settings/QORVisualizationSettings.h"

namespace {

using Param = QORGeomVisuTessParam;
using Access = QORExtISGTessParamAccess;

// What `get` finds among the parameters of the settings, or else the fallback.
template <class T, class Get>
T Ask(Access::Category category, T fallback, Get get, const double* radiusAndScale = nullptr) {
  Access access;
  // Sphere and scale are given only for computed accuracies; the other questions leave the access
  // with its defaults.
  if (radiusAndScale) {
    access.SetBoundingElement({QORMathOf, static_cast<float>(radiusAndScale[0])});
    // Each call multiplies the model size, so the access has to be a new one. Reused, a scale of
    // 10 given twice would make the size 100 times as large.
    if (FAILED(access.SetToleranceScale(radiusAndScale[1]))) return fallback;
  }
  Param parameters;
  T found = fallback;
  // The order counts: get may look into the set only once GetParam has filled it.
  const bool isFound = SUCCEEDED(access.GetParam(Access::Overridden, category, parameters)) &&
                       SUCCEEDED(get(parameters, found));
  // A get that wrote something and then failed still gives the fallback.
  return isFound ? found : fallback;
}

// Fixed, that is 1, is the answer when the mode can't be found.
int AskAccuracyMode(Param::Dimension dimension) {
  return Ask(Access::Accuracies, Param::Fixed, [=](const Param& parameters, Param::AccuracyMode& mode) {
    return parameters.GetAccuracyMode(dimension, mode);
  });
}

double AskAccuracy(Param::Dimension dimension, Param::AccuracyMode mode, double fallback) {
  return Ask(Access::Accuracies, fallback, [=](const Param& parameters, double& accuracy) {
    return parameters.GetAccuracy(dimension, mode, accuracy);
  });
}

// Looks up the mode first and then the accuracy of that very mode. With AACoarse in 3D this gives
// 0.4, which is stored under neither Fixed nor Proportional.
double AskUsedAccuracy(Param::Dimension dimension, double fallback) {
  return Ask(Access::Accuracies, fallback, [=](const Param& parameters, double& accuracy) {
    Param::AccuracyMode mode{};
    const HRESULT result = parameters.GetAccuracyMode(dimension, mode);
    return FAILED(result) ? result : parameters.GetAccuracy(dimension, mode, accuracy);
  });
}

double AskComputedAccuracy(Param::Dimension dimension, double radius, double scale, double fallback) {
  // Ask gets only a pointer to these two, radius first; they live until it returns.
  const double radiusAndScale[] = {radius, scale};
  // The fallback follows the scale: 0.2 in 3D at a scale of 10 becomes 2.
  return Ask(
      Access::Accuracies, fallback * scale,
      [=](const Param& parameters, double& accuracy) {
        return parameters.GetComputedGeomAccuracy(dimension, accuracy);
      },
      radiusAndScale);
}

// Both fallbacks serve as a length for Fixed and as a factor for Proportional.
constexpr double fallback2D = 0.02;
constexpr double fallback3D = 0.2;

}  // namespace

int QORGeomVisuTessParamHelper::Get2DAccuracyMode() {
  return AskAccuracyMode(Param::Dimension2D);
}

int QORGeomVisuTessParamHelper::Get3DAccuracyMode() {
  return AskAccuracyMode(Param::Dimension3D);
}

double QORGeomVisuTessParamHelper::Get2DFixedAccuracy() {
  return AskAccuracy(Param::Dimension2D, Param::Fixed, fallback2D);
}

double QORGeomVisuTessParamHelper::Get2DProportionalAccuracy() {
  return AskAccuracy(Param::Dimension2D, Param::Proportional, fallback2D);
}

double QORGeomVisuTessParamHelper::Get3DFixedAccuracy() {
  return AskAccuracy(Param::Dimension3D, Param::Fixed, fallback3D);
}

double QORGeomVisuTessParamHelper::Get3DProportionalAccuracy() {
  return AskAccuracy(Param::Dimension3D, Param::Proportional, fallback3D);
}

double QORGeomVisuTessParamHelper::GetUsedSetting2DAccuracy() {
  return AskUsedAccuracy(Param::Dimension2D, fallback2D);
}

double QORGeomVisuTessParamHelper::GetUsedSetting3DAccuracy() {
  return AskUsedAccuracy(Param::Dimension3D, fallback3D);
}

double QORGeomVisuTessParamHelper::GetComputed2DGeomAccuracy(double radius, double toleranceScale) {
  return AskComputedAccuracy(Param::Dimension2D, radius, toleranceScale, fallback2D);
}

double QORGeomVisuTessParamHelper::GetComputed3DGeomAccuracy(double radius, double toleranceScale) {
  return AskComputedAccuracy(Param::Dimension3D, radius, toleranceScale, fallback3D);
}

int QORGeomVisuTessParamHelper::GetUVExternalDiscretizationMode() {
  return Ask(Access::UVMesh, 0, [](const Param& parameters, int& mode) {
    return parameters.GetUVExternalDiscretizationMode(mode);
  });
}

bool QORGeomVisuTessParamHelper::GetTransientAccuracyMode(double& accuracy) {
  accuracy = 0;
  return Ask(Access::Accuracies, false, [&](const Param& parameters, bool& isOn) {
    // This writes past the fallback of Ask, so accuracy can be nonzero though the function returns
    // false: when the mode is off or absent but the set has an accuracy. It stays 0 if the set has
    // none or can't be filled.
    parameters.GetTransientAccuracy(accuracy);
    return parameters.GetTransientAccuracyMode(isOn);
  });
}

bool QORGeomVisuTessParamHelper::GetEdgeHighCurvatureStepThresholdActivated(bool throughAccess) {
  // The direct way honours an overriding record too, as the getter looks for one first.
  if (!throughAccess) return QORGeomVisuTessSetting::QORGetEdgeHighCurvatureStepThresholdActivated() != 0;
  return Ask(Access::EdgeHighCurvatureStep, false, [](const Param& parameters, bool& isOn) {
    return parameters.GetEdgeHighCurvatureStepThresholdActivated(isOn);
  });
}

double QORGeomVisuTessParamHelper::GetEdgeHighCurvatureStepThresholdOnlyIfActivated(bool throughAccess) {
  // Callers have to test for -1 before they use the result as a threshold.
  if (!GetEdgeHighCurvatureStepThresholdActivated(throughAccess)) return -1;
  if (!throughAccess) return QORGeomVisuTessSetting::QORGetEdgeHighCurvatureStepThreshold();
  // Also -1 if the switch is on but the threshold is absent from the set.
  return Ask(Access::EdgeHighCurvatureStep, -1., [](const Param& parameters, double& threshold) {
    return parameters.GetEdgeHighCurvatureStepThreshold(threshold);
  });
}

int QORGeomVisuTessParamHelper::GetSharpnessMode(bool throughAccess) {
  // The fallback 0 exists only on the way through the access; the direct answer is passed on as it
  // is.
  if (!throughAccess) return QORGetSharpnessMode();
  return Ask(Access::Sharpness, 0,
             [](const Param& parameters, int& mode) { return parameters.GetSharpnessMode(mode); });
}

int QORGeomVisuTessParamHelper::GetWysiwygMode(bool throughAccess) {
  if (!throughAccess) return QORGetWysiwygMode();
  return Ask(Access::Wysiwyg, 0,
             [](const Param& parameters, int& mode) { return parameters.GetWysiwygMode(mode); });
}
