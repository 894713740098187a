#pragma once

#include "environment/QORVisInfiniteEnvironmentOverload.h"

// Takes out of every environment what the graphics optimizer says that the machine can't afford.
class QORVisInfiniteEnvFallbackOverload : public QORVisInfiniteEnvironmentOverload {
 public:
  // All stacks share it; it lives as long as the process.
  static QORVisInfiniteEnvFallbackOverload& Get();
  static bool IsNeeded();

 protected:
  using QORVisInfiniteEnvironmentOverload::Overload;
  void Overload(QORVisInfiniteEnvironmentExtendedData& data) const override;
};
