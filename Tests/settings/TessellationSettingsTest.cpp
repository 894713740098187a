/*
 * Checks how the accuracy of a tessellation is worked out from stored settings, the size of the
 * object and a tolerance scale. A Param carries values for each dimension; an Access fills it from
 * the settings or writes it back to them, and Helper answers single questions directly. A Setting
 * can override stored values for the thread that registers it, as far as its flags say. An Access
 * keeps the size and scale it was given, so these are set before GetParam.
 */
#include <memory>
#include <thread>

#include "Math/QORTolerance.h"
#include "StoredSettings.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "settings/QORExtISGTessParamAccess.h"
#include "settings/QORGeomVisuTessParamAccess.h"
#include "settings/QORGeomVisuTessParamHelper.h"
#include "settings/QORGeomVisuTessSetting.h"
#include "settings/QORVisualizationSettings.h"

namespace {

using Param = QORGeomVisuTessParam;
using Access = QORGeomVisuTessParamAccess;
using Helper = QORGeomVisuTessParamHelper;
using Setting = QORGeomVisuTessSetting;

class TessellationSettings : public StoredSettings {
 protected:
  // Overriding records are locals of the tests and are gone when this runs, so the pointer has to
  // be withdrawn before the next test asks for a setting.
  ~TessellationSettings() override { Setting::SetOverridingSettings(nullptr, 0); }

  // Created after the base class has set up the directories, so it starts from fresh settings. The
  // factory returns a bare pointer that this member owns.
  const std::unique_ptr<Access> access{Access::CreateParamAccess(nullptr)};
  Param param;
};

// -1 when it is absent.
double GetComputed(const Param& param, Param::Dimension dimension) {
  double accuracy = -1;
  param.GetComputedGeomAccuracy(dimension, accuracy);
  return accuracy;
}

bool IsAdjusted(const Param& param, Param::Dimension dimension) {
  bool adjusted = false;
  param.HasComputedGeomAccuracyBeenAdjustedByResolution(dimension, adjusted);
  return adjusted;
}

}  // namespace

TEST(QORGeomVisuTessParam, KnowsWhichAccuraciesThereAre) {
  Param param;
  // A value that no accuracy here has, to show that a failing getter leaves the variable alone.
  double accuracy = 7;
  EXPECT_LT(param.GetAccuracy(Param::Dimension3D, Param::Fixed, accuracy), 0);
  EXPECT_EQ(accuracy, 7);
  EXPECT_EQ(param.GetAccuracy(Param::Dimension3D, Param::AACoarse, accuracy), S_OK);
  EXPECT_EQ(accuracy, 0.4);
  EXPECT_LT(param.GetAccuracy(Param::Dimension2D, Param::AA, accuracy), 0);
  EXPECT_LT(param.SetAccuracy(Param::Dimension3D, Param::AA, 1), 0);
  EXPECT_LT(param.SetAccuracyMode(Param::Dimension2D, Param::AA), 0);
  EXPECT_LT(param.SetAccuracyMode(Param::DimensionCurve, Param::Fixed), 0);
  // A number just outside the three dimensions must be refused, not used as an index.
  EXPECT_LT(param.SetComputedGeomAccuracy(static_cast<Param::Dimension>(3), 1), 0);
  // The curve accuracy is shared by the modes: what is set under AA is read back under Fixed.
  EXPECT_EQ(param.SetAccuracy(Param::DimensionCurve, Param::AA, 0.5), S_OK);
  EXPECT_EQ(param.GetAccuracy(Param::DimensionCurve, Param::Fixed, accuracy), S_OK);
  EXPECT_EQ(accuracy, 0.5);

  EXPECT_EQ(param.SetLockIsoparGeneration(true), S_OK);
  EXPECT_EQ(param.Reset(), S_OK);
  // Starts as true so that the getter has to write false for the test to pass.
  bool lock = true;
  EXPECT_EQ(param.GetLockIsoparGeneration(lock), S_OK);
  EXPECT_FALSE(lock);
  // The curve accuracy set above is gone after Reset, absent rather than zero.
  EXPECT_LT(param.GetAccuracy(Param::DimensionCurve, Param::Fixed, accuracy), 0);
}

TEST_F(TessellationSettings, AccuracyFollowsFromSizeAndScale) {
  const float none = -1;
  // Fixed accuracy is multiplied by the scale: 0.2 times 10 gives 2. Proportional accuracy needs a
  // size and is absent without one; for radius 100 it is 0.2, while for radius 1 it comes out as
  // 0.01 and is reported as adjusted. In the AA modes the curve gets the 3D value, otherwise half
  // of it.
  const struct {
    int mode;
    float accuracy, radius;  // in 3D
    double scale, expected3D, expectedCurve;
    bool adjusted;
  } cases[] = {{Param::Fixed, 0.2f, none, 1, 0.2f, 0.1f, false},
               {Param::Fixed, 0.2f, none, 10, 2, 1, false},
               {Param::Proportional, 0.2f, 1, 1, 0.01, 0.005, true},
               {Param::Proportional, 0.2f, 100, 1, 0.2, 0.1, false},
               {Param::Proportional, 0.2f, none, 1, -1, -1, false},
               {Param::AA, 0, 100, 1, 0.2, 0.2, false},
               {Param::AA, 0, 10000, 1, 2, 2, false},
               {Param::AACoarse, 0, 10000, 1, 4, 4, false}};
  // The factor behind the halved curve values in the table; the AA rows show that it isn't applied
  // there.
  QORSet3DCurveAccuracy(0.5f);
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    if (c.mode == Param::Fixed) QORSet3DFixedAccuracy(c.accuracy);
    if (c.mode == Param::Proportional) QORSet3DProportionnalAccuracy(c.accuracy);
    // Needed for the AA rows, which have no accuracy of their own to set and would otherwise run
    // in the mode of the row before.
    QORSet3DAccuracyMode(c.mode);
    // A new access for each row, since size and scale would carry over into rows that have none.
    const std::unique_ptr<Access> asked(Access::CreateParamAccess(nullptr));
    if (c.radius != none) asked->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), c.radius));
    EXPECT_EQ(asked->SetToleranceScale(c.scale), S_OK);
    ASSERT_EQ(asked->GetParam(Access::Stored, Access::Accuracies, param), S_OK);
    EXPECT_NEAR(GetComputed(param, Param::Dimension3D), c.expected3D, 1e-6);
    EXPECT_NEAR(GetComputed(param, Param::DimensionCurve), c.expectedCurve, 1e-6);
    EXPECT_NEAR(GetComputed(param, Param::Dimension2D), 0.02 * c.scale, 1e-6);
    EXPECT_EQ(IsAdjusted(param, Param::Dimension3D), c.adjusted);
  }

  // The transient accuracy takes precedence over the settings, but 0.0001 is raised to 0.001.
  QORSetTransientAccMode(0.0001f);
  EXPECT_EQ(Helper::GetComputed3DGeomAccuracy(1, 1), 0.001);
  QORUnsetTransientAccMode();
  // The mode is still AACoarse from the last row, hence the same 4 as there. A negative scale
  // carries its sign into the result.
  EXPECT_DOUBLE_EQ(Helper::GetComputed3DGeomAccuracy(10000, 1), 4);
  EXPECT_DOUBLE_EQ(Helper::GetComputed3DGeomAccuracy(1, -1), -0.2);
  EXPECT_EQ(Helper::GetUsedSetting3DAccuracy(), 0.4);
}

TEST_F(TessellationSettings, ARecordOverridesWhatItsFlagsSay) {
  Setting record;
  record.Set3DSagInformations(Param::Fixed, 0.5, 0.7);
  // Only the 3D accuracy is flagged, so the 0.7 for curves in the same record has no effect.
  Setting::SetOverridingSettings(&record, Setting::Override3DAccuracy);
  EXPECT_EQ(Setting::QORGet3DFixedAccuracy(), 0.5);
  EXPECT_EQ(Setting::QORGet3DProportionnalAccuracy(), 0.2f);
  EXPECT_EQ(Setting::QORGet3DCurveAccuracy(), 1);
  // Overriding holds for the registering thread alone; another one still gets the stored 0.2.
  std::thread([] { EXPECT_EQ(Setting::QORGet3DFixedAccuracy(), 0.2f) << "of another user"; }).join();
  // The record has a single accuracy, and it replaces that of the mode in force. With the stored
  // mode now proportional, 0.5 moves there and the fixed accuracy shows its stored 0.2 again.
  QORSet3DAccuracyMode(Param::Proportional);
  EXPECT_EQ(Setting::QORGet3DFixedAccuracy(), 0.2f);
  EXPECT_EQ(Setting::QORGet3DProportionnalAccuracy(), 0.5);
  // With the mode flagged as well, the record's own Fixed decides where 0.5 belongs, while the
  // stored mode stays proportional.
  Setting::SetOverridingSettings(&record, Setting::Override3DAccuracy | Setting::Override3DAccuracyMode);
  EXPECT_EQ(Helper::Get3DAccuracyMode(), Param::Fixed);
  EXPECT_EQ(Helper::Get3DFixedAccuracy(), 0.5);
  EXPECT_EQ(QORGet3DAccuracyMode(), Param::Proportional);

  // Changes a record that is already registered. The threshold is -1, that is inactive, until its
  // flag is given.
  record.SetEdgeHighCurvatureStepInformations(1, 0.3);
  EXPECT_EQ(Helper::GetEdgeHighCurvatureStepThresholdOnlyIfActivated(true), -1);
  Setting::SetOverridingSettings(&record, Setting::OverrideAdaptiveQuality);
  EXPECT_EQ(Helper::GetEdgeHighCurvatureStepThresholdOnlyIfActivated(true), 0.3);
  EXPECT_EQ(Helper::GetEdgeHighCurvatureStepThresholdOnlyIfActivated(false), 0.3);

  double sag, curveSag;
  Param::AccuracyMode mode;
  // AACoarse has to be allowed first; until then the record gives back Fixed.
  record.Set3DSagInformations(Param::AACoarse, 1, 1);
  record.Get3DSagInformations(mode, sag, curveSag);
  EXPECT_EQ(mode, Param::Fixed);
  QORGeomVisuPrivateSettings::AllowAACoarse(1);
  record.Set3DSagInformations(Param::AACoarse, 1, 0.5);
  record.Get3DSagInformations(mode, sag, curveSag);
  EXPECT_EQ(mode, Param::AACoarse);
  // In this mode the given sags of 1 and 0.5 are not kept: the mode brings its own 0.4, and 1 for
  // curves.
  EXPECT_EQ(sag, 0.4);
  EXPECT_EQ(curveSag, 1);
  // The permission isn't part of the record, so it is withdrawn for the tests that follow.
  QORGeomVisuPrivateSettings::AllowAACoarse(0);
}

TEST_F(TessellationSettings, ParametersAreWrittenToTheSettings) {
  param.SetAccuracy(Param::Dimension3D, Param::Fixed, 0.5);
  param.SetAccuracy(Param::Dimension3D, Param::Proportional, 0.3);
  param.SetLockAccuracyMode(Param::Dimension3D, true);
  param.SetNbIsopars(4);
  param.SetMaxAngle(0.25);
  EXPECT_EQ(access->SetParam(Access::ToSettings,
                             Access::Locks | Access::Accuracies | Access::Isopars | Access::MaxAngle, param),
            S_OK);
  EXPECT_EQ(QORGet3DFixedAccuracy(), 0.5f);
  EXPECT_EQ(QORGet3DProportionnalAccuracy(), 0.3f);
  // QORSet3DProportionnalAccuracy by itself switches the mode to proportional. Writing both
  // accuracies at once must still end in Fixed.
  EXPECT_EQ(QORGet3DAccuracyMode(), Param::Fixed);
  EXPECT_EQ(QORGetLock3DAccuracyMode(), 'O');
  EXPECT_EQ(QORGetNbIsopars(), 4);
  EXPECT_EQ(QORGetMaxAngle(), 0.25f);
  QORSetMaxAngle(0.2182f);

  ASSERT_EQ(access->GetParam(Access::Stored, Access::Locks | Access::Accuracies, param), S_OK);
  bool lock = false;
  EXPECT_EQ(param.GetLockAccuracyMode(Param::Dimension3D, lock), S_OK);
  EXPECT_TRUE(lock);
}

TEST_F(TessellationSettings, WhatCannotBeWrittenFails) {
  // Takes param by reference, so each call writes it as the lines before have left it.
  const auto write = [&](Access::Category categories) {
    return access->SetParam(Access::ToSettings, categories, param);
  };
  EXPECT_LT(write(Access::Category{}), 0);
  // The same parameters fail with accuracies alone and with locks alone, but pass below with both
  // together.
  EXPECT_LT(write(Access::Accuracies), 0);
  EXPECT_LT(write(Access::Locks), 0);
  EXPECT_LT(write(Access::Sharpness), 0);
  EXPECT_EQ(write(Access::Locks | Access::Accuracies), S_OK);
  param.SetAccuracyMode(Param::Dimension3D, Param::AA);
  // AA goes only with a curve accuracy of 1, so 0.5 is refused and 1 is accepted.
  param.SetAccuracy(Param::DimensionCurve, Param::AA, 0.5);
  EXPECT_LT(write(Access::Accuracies), 0);
  param.SetAccuracy(Param::DimensionCurve, Param::AA, 1);
  EXPECT_EQ(write(Access::Accuracies), S_OK);
  // A computed accuracy is a result for one object, and parameters that contain one can't be
  // written back.
  param.SetComputedGeomAccuracy(Param::Dimension3D, 1);
  EXPECT_LT(write(Access::Accuracies), 0);
  param.SetMaxTrianglesThreshold(1);
  EXPECT_LT(write(Access::MeshQuality), 0);

  EXPECT_LT(access->GetParam(static_cast<Access::GetMode>(2), Access::Accuracies, param), 0);
  uint32_t triangles;
  // The threshold set above is gone, so a failing GetParam doesn't leave the former values in
  // place.
  EXPECT_LT(param.GetMaxTrianglesThreshold(triangles), 0);
}

TEST_F(TessellationSettings, AccessWithAToleranceTakesScaleAndSizeFromIt) {
  // SetTolerance isn't accessible from outside, so a local subclass makes it public for the test.
  struct Tolerant : QORExtISGTessParamAccess {
    using QORExtISGTessParamAccess::SetTolerance;
  } tolerant;
  double scale = 0;
  EXPECT_LT(tolerant.SetTolerance(nullptr), 0);
  EXPECT_EQ(tolerant.SetTolerance(&GetIsolatedScaledQORTolerance(5)), S_OK);
  // The tolerance can be given once, and from then on it alone decides the scale: setting that
  // directly fails too.
  EXPECT_LT(tolerant.SetTolerance(&GetIsolatedScaledQORTolerance(5)), 0);
  EXPECT_LT(tolerant.SetToleranceScale(1), 0);
  EXPECT_EQ(tolerant.GetToleranceScale(scale), S_OK);
  EXPECT_EQ(scale, 100);
  ASSERT_EQ(tolerant.GetParam(Access::Stored, Access::Accuracies, param), S_OK);
  // The default fixed accuracy of 0.2 times the scale of 100.
  EXPECT_NEAR(GetComputed(param, Param::Dimension3D), 20, 1e-5);

  QOR3DBoundingSphere sphere;
  EXPECT_LT(access->GetBoundingElement(sphere), 0);
  EXPECT_TRUE(sphere.IsInvalid());
  // Merely some pointer that isn't null and is never followed. It shows that GetGeometry succeeds
  // and writes null when no geometry was given.
  QORGeometry* geometry = reinterpret_cast<QORGeometry*>(&sphere);
  EXPECT_EQ(access->GetGeometry(geometry), S_OK);
  EXPECT_EQ(geometry, nullptr);
}
