#include "environment/QORVisInfiniteEnvironmentOverload.h"

QORImplementClass(QORVisInfiniteEnvironmentOverload, QORVizBaseIUnknown);

QORVisInfiniteEnvironmentOverload::~QORVisInfiniteEnvironmentOverload() = default;

void QORVisInfiniteEnvironmentOverload::DeActivate(int off) {
  const bool wasActivated = IsActivated();
  if (off)
    ++_deactivations;
  else if (_deactivations > 0)
    --_deactivations;
  if (IsActivated() != wasActivated) SetModify();
}

void QORVisInfiniteEnvironmentOverload::ApplicateOverload(QORVisInfiniteEnvironmentExtendedData& data) const {
  if (_deactivations == 0) Overload(data);
}
