/*
 * Stores a set of tessellation parameters in the visualization settings. SetParam checks the
 * request and hands one Writer to three functions, each of which writes the groups named by the
 * category bits and skips parameters absent from the set. The Writer carries the first failing
 * step from group to group, so that no setter runs after it and the step ends up in the trace.
 * Parameters that have no place in the settings make the request fail if the set holds them.
 */
#include <cmath>

#include "System/QORTrace.h"
#include "settings/QORExtISGTessParamAccess.h"
#include "settings/QORVisualizationSettings.h"
#include "settings/QORVizVisualizationSettingCtrl.h"

namespace {

using Param = QORGeomVisuTessParam;

// Goes through the parameters of a set up to the first failure, whose step it keeps. What was written before
// stays written.
class Writer {
 public:
  // Writes the parameter when the set has it.
  template <class Set>
  void Write(int step, HRESULT present, Set set) {
    // The getter has already run as an argument when this is tested; only the setter depends on
    // it.
    if (_failure || FAILED(present)) return;
    if (FAILED(set()))
      _failure = step;
    else
      _wroteToGroup = true;
  }
  // The settings can't take this parameter.
  void Refuse(int step, HRESULT present) {
    // A present parameter is the error here, the reverse of Write, where an absent one is merely
    // skipped.
    if (!_failure && SUCCEEDED(present)) _failure = step;
  }
  // Passes S_OK for the presence because a lock has no absent state: false is written just like
  // true.
  void Lock(int step, bool lock, int32_t (*set)(int)) {
    Write(step, S_OK, [&] { return set(lock); });
    _wroteLock |= !_failure;
  }
  // A group of which there is nothing to write is a mistake of the caller.
  void EndGroup(int step) {
    // Skipped parameters don't count as written, so a group whose parameters are all absent fails
    // with this step. A lock does count.
    if (!_failure && !_wroteToGroup) _failure = step;
    _wroteToGroup = false;
  }

  bool HasLocked() const { return _wroteLock; }
  int GetFailure() const { return _failure; }

 private:
  // 0 means no failure, so a step that can fail needs another number.
  int _failure = 0;
  bool _wroteToGroup = false;
  bool _wroteLock = false;
};

// The calls below share value and mode. A getter fills them as an argument of Write, and the
// setter's lambda reads them by reference within that same call. A getter moved ahead of an
// earlier Write would make that one store the wrong number.
void WriteAccuracies(const Param& from, bool locks, Writer& writer) {
  QORVizVisualizationSettingCtrl& to = QORVizVisualizationSettingCtrl::Get();
  double value = 0;
  const auto single = [&value] { return static_cast<float>(value); };
  Param::AccuracyMode mode{};
  // The accuracies first: writing one changes the mode too.
  writer.Write(200, from.GetAccuracy(Param::Dimension3D, Param::Proportional, value),
               [&] { return to.SetViz3DProportionnalAccuracy(single()); });
  writer.Write(201, from.GetAccuracy(Param::Dimension3D, Param::Fixed, value),
               [&] { return to.SetViz3DFixedAccuracy(single()); });
  writer.Write(203, from.GetAccuracyMode(Param::Dimension3D, mode),
               [&] { return to.SetViz3DAccuracyMode(mode); });
  // Has to be taken before the 2D mode overwrites the variable. Without a 3D mode in the set it is
  // still Proportional, and isAA is false.
  const bool isAA = Param::IsAA(mode);
  writer.Write(204, from.GetAccuracy(Param::Dimension2D, Param::Proportional, value),
               [&] { return to.SetViz2DProportionnalAccuracy(single()); });
  writer.Write(205, from.GetAccuracy(Param::Dimension2D, Param::Fixed, value),
               [&] { return to.SetViz2DFixedAccuracy(single()); });
  // The 2D setter takes a yes or no. A set holds only Proportional or Fixed for 2D, which give
  // false and true.
  writer.Write(207, from.GetAccuracyMode(Param::Dimension2D, mode),
               [&] { return to.SetViz2DAccuracyMode(mode == Param::Fixed); });

  // The mode passed here has no influence, since the set keeps one curve accuracy for all modes.
  const HRESULT hasCurve = from.GetAccuracy(Param::DimensionCurve, mode, value);
  // With an AA mode the curve ratio has to be 1, give or take 1e-6. A ratio of 1.5 is off by 0.5
  // and is refused with step 208, after which the write below does nothing. An absent ratio is not
  // refused, whatever value still holds.
  if (isAA && std::abs(value - 1) > 1e-6) writer.Refuse(208, hasCurve);
  writer.Write(209, hasCurve, [&] { return to.SetViz3DCurveAccuracy(single()); });
  writer.Refuse(210, from.GetRealXo3DCurveAccuracyRatio(value));

  bool isTransient = false;
  // Switching the mode off needs no accuracy. Switching it on without one in the set fails with
  // step 211.
  writer.Write(211, from.GetTransientAccuracyMode(isTransient), [&] {
    if (!isTransient) return QORUnsetTransientAccMode(), S_OK;
    if (FAILED(from.GetTransientAccuracy(value))) return E_FAIL;
    return QORSetTransientAccMode(single()), S_OK;
  });
  // Computed accuracies belong to one geometry, so a set that still holds one is refused.
  writer.Refuse(220, from.GetComputedGeomAccuracy(Param::Dimension3D, value));
  writer.Refuse(230, from.GetComputedGeomAccuracy(Param::DimensionCurve, value));
  writer.Refuse(240, from.GetComputedGeomAccuracy(Param::Dimension2D, value));

  if (locks) {
    // The comma drops the getter's result and returns the lock, which stays false if the getter
    // fails.
    const auto modeLock = [&](Param::Dimension dimension) {
      bool lock = false;
      return from.GetLockAccuracyMode(dimension, lock), lock;
    };
    const auto accuracyLock = [&](Param::Dimension dimension, Param::AccuracyMode of) {
      bool lock = false;
      return from.GetLockAccuracy(dimension, of, lock), lock;
    };
    writer.Lock(241, modeLock(Param::Dimension3D), QORSetLock3DAccuracyMode);
    writer.Lock(242, accuracyLock(Param::Dimension3D, Param::Fixed), QORSetLock3DFixedAccuracy);
    writer.Lock(243, accuracyLock(Param::Dimension3D, Param::Proportional),
                QORSetLock3DProportionnalAccuracy);
    writer.Lock(244, modeLock(Param::Dimension2D), QORSetLock2DAccuracyMode);
    writer.Lock(245, accuracyLock(Param::Dimension2D, Param::Fixed), QORSetLock2DFixedAccuracy);
    writer.Lock(246, accuracyLock(Param::Dimension2D, Param::Proportional),
                QORSetLock2DProportionnalAccuracy);
    writer.Lock(247, accuracyLock(Param::DimensionCurve, Param::Fixed), QORSetLock3DCurveAccuracy);
  }
  writer.EndGroup(250);
}

// The other groups of parameters that are stored.
void WriteSwitches(unsigned categories, const Param& from, Writer& writer) {
  using Defs = QORGeomVisuTessParamAccessDefs;
  QORVizVisualizationSettingCtrl& to = QORVizVisualizationSettingCtrl::Get();
  const bool locks = categories & Defs::Locks;
  bool on = false, lock = false;
  unsigned mode = 0;
  int number = 0;
  if (categories & Defs::MeshQuality) {
    writer.Write(400, from.GetAdaptiveQualityActivated(on),
                 [&] { return to.SetAdaptiveQualityTessellation(on); });
    writer.Write(410, from.GetOptimizedMeshMode(mode), [&] { return to.SetOptimizedMeshMode(mode); });
    // The variable only gives the getter a place to write; that the threshold is present is enough
    // to refuse it.
    writer.Refuse(420, from.GetMaxTrianglesThreshold(mode));
    if (locks) {
      from.GetLockAdaptiveQualityActivated(lock);
      writer.Lock(430, lock, QORSetLockAdaptiveQualityTessellation);
      from.GetLockOptimizedMeshMode(lock);
      writer.Lock(440, lock, QORSetLockOptimizedMeshMode);
    }
    writer.EndGroup(450);
  }
  if (categories & Defs::Isopars) {
    // The setter takes a switch, so 2 turns the generation on just as 1 does.
    writer.Write(500, from.GetIsoparGeneration(number),
                 [&] { return to.SetIsoparGenerationMode(number != 0); });
    writer.Refuse(510, from.GetInstantIsoparGeneration(number));
    writer.Write(520, from.GetNbIsopars(number),
                 [&] { return to.SetNbIsopars(static_cast<uint32_t>(number)); });
    if (locks) {
      from.GetLockIsoparGeneration(lock);
      writer.Lock(530, lock, QORSetLockIsoparGeneration);
    }
    writer.EndGroup(540);
  }
  if (categories & Defs::EdgeHighCurvatureStep) {
    double threshold = 0;
    writer.Write(600, from.GetEdgeHighCurvatureStepThresholdActivated(on),
                 [&] { return to.SetEdgeHighCurvatureStepThresholdActivated(on); });
    writer.Write(610, from.GetEdgeHighCurvatureStepThreshold(threshold),
                 [&] { return to.SetEdgeHighCurvatureStepThreshold(static_cast<float>(threshold)); });
    if (locks) {
      from.GetLockEdgeHighCurvatureStepThresholdActivated(lock);
      writer.Lock(600, lock, QORSetLockEdgeHighCurvatureStepThresholdActivated);
      from.GetLockEdgeHighCurvatureStepThreshold(lock);
      writer.Lock(610, lock, QORSetLockEdgeHighCurvatureStepThreshold);
    }
    writer.EndGroup(620);
  }
}

// The groups that only hold for the running process.
void WriteProcessValues(unsigned categories, const Param& from, Writer& writer) {
  using Defs = QORGeomVisuTessParamAccessDefs;
  int mode = 0;
  double value = 0;
  const auto writeMode = [&](HRESULT present, void (*set)(int)) {
    // These setters return nothing and the lambda answers S_OK, so step 0 is never recorded. Only
    // an empty group can fail in this function, under the number given to EndGroup.
    writer.Write(0, present, [&] { return set(mode), S_OK; });
  };
  const auto writeValue = [&](HRESULT present, void (*set)(float)) {
    writer.Write(0, present, [&] { return set(static_cast<float>(value)), S_OK; });
  };
  if (categories & Defs::MaxAngle) {
    writeMode(from.GetMaxAngleAccuracyMode(mode), QORSetMaxAngleAccuracyMode);
    writeValue(from.GetMaxAngle(value), QORSetMaxAngle);
    writer.EndGroup(300);
  }
  if (categories & Defs::UVMesh) {
    writeMode(from.GetUVMesh0Mode(mode), QORSetUVMesh0Mode);
    writeValue(from.GetUVMesh0Accuracy(value), QORSetTargetSagForMesh0);
    writeMode(from.GetUVExternalDiscretizationMode(mode), QORSetExternalDiscretizationMode);
    writer.EndGroup(700);
  }
  if (categories & Defs::Sharpness) {
    writeMode(from.GetSharpnessMode(mode), QORSetSharpnessMode);
    writer.EndGroup(900);
  }
  if (categories & Defs::Wysiwyg) {
    writeMode(from.GetWysiwygMode(mode), QORSetWysiwygMode);
    writer.EndGroup(1000);
  }
}

}  // namespace

HRESULT QORExtISGTessParamAccess::SetParam(SetMode mode, Category categories, const Param& from) {
  const auto fail = [](int step) {
    QORSysBftier(step, "QORExtISGTessParamAccess::SetParam");
    return E_FAIL;
  };
  // Steps 100 and 110 reject the request before any setting is touched.
  if (mode != ToSettings) return fail(100);
  if (categories == 0) return fail(110);
  Writer writer;
  if (categories & Accuracies) WriteAccuracies(from, categories & Locks, writer);
  WriteSwitches(categories, from, writer);
  WriteProcessValues(categories, from, writer);
  if (writer.GetFailure()) return fail(writer.GetFailure());
  // Locks needs at least one group that has locks. Locks alone, or with UVMesh only, gives 1100,
  // and in the second case the values are already written by then.
  return (categories & Locks) && !writer.HasLocked() ? fail(1100) : S_OK;
}
