#pragma once

#include "System/QORExport.h"

// Short answers to questions about tessellation. The overriding settings apply, see QORGeomVisuTessSetting.
// Whatever can't be found out has the value of the built-in settings.
class QOR_EXPORT QORGeomVisuTessParamHelper {
 public:
  static int Get2DAccuracyMode();
  static int Get3DAccuracyMode();
  static double Get2DFixedAccuracy();
  static double Get2DProportionalAccuracy();
  static double Get3DFixedAccuracy();
  static double Get3DProportionalAccuracy();
  // Those of the modes in force.
  static double GetUsedSetting2DAccuracy();
  static double GetUsedSetting3DAccuracy();
  // How exact an element of this size must be.
  static double GetComputed2DGeomAccuracy(double radius, double toleranceScale);
  static double GetComputed3DGeomAccuracy(double radius, double toleranceScale);

  static int GetUVExternalDiscretizationMode();
  static bool GetTransientAccuracyMode(double& accuracy);
  // All that follow ask the settings directly or through an access; the results are the same.
  static bool GetEdgeHighCurvatureStepThresholdActivated(bool throughAccess);
  static double GetEdgeHighCurvatureStepThresholdOnlyIfActivated(bool throughAccess);  // else -1
  static int GetSharpnessMode(bool throughAccess);
  static int GetWysiwygMode(bool throughAccess);
};
