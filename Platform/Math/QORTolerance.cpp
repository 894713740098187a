/*
 * Finds the category of a scale and hands out one shared tolerance for each category.
 */
#include "Math/QORTolerance.h"

#include <algorithm>
#include <cmath>

#include "System/QORCheck.h"

constinit const QORTolerance QORDefaultTolerance;

void QORToleranceError() {
  CheckFailure__("QORTolerance: no such scale category", __FILE__, __LINE__);
}

QORZRWScaleCategory QORTolerance::ConvertScaleToScaleCategory(double& scale) {
  if (!std::isfinite(scale) || scale <= 0) return QORZRWScaleUndefined;
  // Rounds the decimal exponent: 0.01 gives 3 - 2 = 1, while 1e6 gives 9, clamped to 5.
  const int category = QORZRWScaleNormal + static_cast<int>(std::lround(std::log10(scale)));
  return static_cast<QORZRWScaleCategory>(std::clamp(category, 1, 5));
}

const QORTolerance& GetIsolatedScaledQORTolerance(int category) {
  static constexpr QORTolerance tolerances[] = {QORTolerance(0), QORTolerance(1), QORTolerance(2),
                                                QORTolerance(3), QORTolerance(4), QORTolerance(5)};
  // Other numbers get entry 0, whose getters report the error.
  return tolerances[IsQORZRWScaleCategoryAllowed(category) ? category : 0];
}
