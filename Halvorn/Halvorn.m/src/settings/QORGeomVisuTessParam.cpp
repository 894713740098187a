/*
 * Holds the accuracies of a set of tessellation parameters and the reset of the whole set. The
 * calls first check that the dimension, and where it matters the mode, has a slot, and answer
 * E_FAIL if not; the templates of the header then read or write it. Values and locks are
 * independent: a lock can be set on an absent value, and setting a value leaves its lock as it is.
 */
#include "settings/QORGeomVisuTessParam.h"

#include <utility>

namespace {

using Param = QORGeomVisuTessParam;

// Guards the arrays of three, which have a slot for curves too.
bool IsDimension(Param::Dimension dimension) {
  return dimension >= Param::Dimension2D && dimension <= Param::DimensionCurve;
}

// Guards the arrays of two, indexed by Dimension2D = 0 and Dimension3D = 1. DimensionCurve = 2
// would lie past their end.
bool HasModes(Param::Dimension dimension) {
  return dimension == Param::Dimension2D || dimension == Param::Dimension3D;
}

}  // namespace

HRESULT QORGeomVisuTessParam::SetAccuracyMode(Dimension dimension, AccuracyMode mode) {
  // 2D stops at Fixed = 1, so AA = 2 is refused there, while 3D takes all four modes.
  const AccuracyMode last = dimension == Dimension3D ? AACoarse : Fixed;
  if (!HasModes(dimension) || mode < Proportional || mode > last) return E_FAIL;
  return Set(_accuracyMode[dimension], mode);
}

HRESULT QORGeomVisuTessParam::GetAccuracyMode(Dimension dimension, AccuracyMode& mode) const {
  return HasModes(dimension) ? Get(_accuracyMode[dimension], mode) : E_FAIL;
}

HRESULT QORGeomVisuTessParam::SetLockAccuracyMode(Dimension dimension, bool lock) {
  return HasModes(dimension) ? SetLock(_accuracyMode[dimension], lock) : E_FAIL;
}

HRESULT QORGeomVisuTessParam::GetLockAccuracyMode(Dimension dimension, bool& lock) const {
  if (!HasModes(dimension)) return E_FAIL;
  lock = _accuracyMode[dimension].lock;
  return S_OK;
}

const QORGeomVisuTessParam::Locked<double>* QORGeomVisuTessParam::FindAccuracy(Dimension dimension,
                                                                               AccuracyMode mode) const {
  // Must come before the test of the mode, since any mode is accepted for curves.
  if (dimension == DimensionCurve) return &_curveAccuracy;
  const bool isStored = mode == Proportional || mode == Fixed;
  // The index is used only after both tests, as AA = 2 would lie outside the two stored modes.
  return HasModes(dimension) && isStored ? &_accuracy[dimension][mode] : nullptr;
}

QORGeomVisuTessParam::Locked<double>* QORGeomVisuTessParam::FindAccuracy(Dimension dimension,
                                                                         AccuracyMode mode) {
  // The const overload does the search for both. Casting const away is allowed because this object
  // is not const here.
  return const_cast<Locked<double>*>(std::as_const(*this).FindAccuracy(dimension, mode));
}

HRESULT QORGeomVisuTessParam::SetAccuracy(Dimension dimension, AccuracyMode mode, double accuracy) {
  Locked<double>* const found = FindAccuracy(dimension, mode);
  return found ? Set(*found, accuracy) : E_FAIL;
}

HRESULT QORGeomVisuTessParam::GetAccuracy(Dimension dimension, AccuracyMode mode, double& accuracy) const {
  // The AA accuracies are constants, found even in an empty set. SetAccuracy and the lock methods
  // fail for them in 3D, as FindAccuracy has no slot to give.
  if (dimension == Dimension3D && IsAA(mode)) {
    accuracy = mode == AA ? 0.2 : 0.4;
    return S_OK;
  }
  const Locked<double>* const found = FindAccuracy(dimension, mode);
  return found ? Get(*found, accuracy) : E_FAIL;
}

HRESULT QORGeomVisuTessParam::SetLockAccuracy(Dimension dimension, AccuracyMode mode, bool lock) {
  Locked<double>* const found = FindAccuracy(dimension, mode);
  return found ? SetLock(*found, lock) : E_FAIL;
}

HRESULT QORGeomVisuTessParam::GetLockAccuracy(Dimension dimension, AccuracyMode mode, bool& lock) const {
  const Locked<double>* const found = FindAccuracy(dimension, mode);
  if (!found) return E_FAIL;
  lock = found->lock;
  return S_OK;
}

HRESULT QORGeomVisuTessParam::SetComputedGeomAccuracy(Dimension dimension, double accuracy) {
  return IsDimension(dimension) ? Set(_computedAccuracy[dimension], accuracy) : E_FAIL;
}

HRESULT QORGeomVisuTessParam::GetComputedGeomAccuracy(Dimension dimension, double& accuracy) const {
  return IsDimension(dimension) ? Get(_computedAccuracy[dimension], accuracy) : E_FAIL;
}

HRESULT QORGeomVisuTessParam::ComputedGeomAccuracyHasBeenAdjustedByResolution(Dimension dimension,
                                                                              bool adjusted) {
  if (!IsDimension(dimension)) return E_FAIL;
  _adjusted[dimension] = adjusted;
  return S_OK;
}

HRESULT QORGeomVisuTessParam::HasComputedGeomAccuracyBeenAdjustedByResolution(Dimension dimension,
                                                                              bool& adjusted) const {
  if (!IsDimension(dimension)) return E_FAIL;
  adjusted = _adjusted[dimension];
  return S_OK;
}

HRESULT QORGeomVisuTessParam::Reset() {
  // Assigning a new object clears values and locks together and makes _pristine true again, so a
  // second reset in a row costs only the test.
  if (!_pristine) *this = QORGeomVisuTessParam();
  return S_OK;
}
