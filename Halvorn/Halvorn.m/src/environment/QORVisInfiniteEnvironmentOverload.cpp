/*
 * Counts nested deactivations and passes Init and the Overload calls on to the derived class only
 * while the count is zero.
 */
#include "environment/QORVisInfiniteEnvironmentOverload.h"

QORImplementClass(QORVisInfiniteEnvironmentOverload, QORVizBaseIUnknown);

QORVisInfiniteEnvironmentOverload::~QORVisInfiniteEnvironmentOverload() = default;

void QORVisInfiniteEnvironmentOverload::DeActivate(int off) {
  // IsActivated is virtual, so its answers before and after are compared. Going from one
  // deactivation to two tells the stacks nothing; going from one to zero does.
  const bool wasActivated = IsActivated();
  if (off)
    ++_deactivations;
  else if (_deactivations > 0)
    --_deactivations;
  if (IsActivated() != wasActivated) SetModify();
}

void QORVisInfiniteEnvironmentOverload::InitOverload(const QORVisAmbiance* ambiance,
                                                     const QORVisInfiniteEnvironmentExtendedData& data) {
  if (_deactivations == 0) Init(ambiance, data);
}

void QORVisInfiniteEnvironmentOverload::ApplicateOverload(QORVisAmbiance& ambiance) const {
  if (_deactivations == 0) Overload(ambiance);
}

void QORVisInfiniteEnvironmentOverload::ApplicateOverload(QORVisPostEffects& effects) const {
  if (_deactivations == 0) Overload(effects);
}

void QORVisInfiniteEnvironmentOverload::ApplicateOverload(QORVisInfiniteEnvironmentExtendedData& data) const {
  if (_deactivations == 0) Overload(data);
}
