#pragma once

#include "System/QORExport.h"

class QORString;
class QORVisInfiniteEnvironment;

// Builds the predefined environments: "Neutral", which changes nothing, and "DefaultGrid".
class QOR_EXPORT QORVisInfiniteEnvironmentFactory {
 public:
  QORVisInfiniteEnvironmentFactory() = delete;

  // With a reference for the caller; null for any other name.
  static QORVisInfiniteEnvironment* Create(const QORString& name);
};
