#pragma once

#include <cstdint>

#include "System/QORExport.h"

// Order of magnitude that a model is built in: 1 to 5, each ten times the one before; 0 is not known.
enum QORZRWScaleCategory : int32_t { QORZRWScaleUndefined = 0, QORZRWScaleNormal = 3 };

// Reports the use of a tolerance whose scale category does not exist.
QOR_EXPORT void QORToleranceError();

// The small values that geometry is compared with, in millimetres where they are lengths. They differ because
// one value cannot be a length, an angle, a ratio of areas and a determinant at once.
class QORTolerance {
 public:
  explicit constexpr QORTolerance(int category = QORZRWScaleNormal)
      : m_Scale(category == 1   ? 0.01
                : category == 2 ? 0.1
                : category == 4 ? 10.
                : category == 5 ? 100.
                                : 1.),
        m_Error(category < 1 || category > 5) {}

  double GetScale() const { return Checked(m_Scale); }
  double GetModelSize() const { return Checked(1e6 * m_Scale); }
  // Points closer than this coincide.
  double GetResolution() const { return Checked(1e-3 * m_Scale); }
  // Below this a number, an angle or the length of an axis is zero.
  double GetEpsilon() const { return Checked(1e-6); }
  // The same for squared lengths, areas, and their ratios.
  double GetSquareEpsilon() const { return Checked(1e-12); }
  // Sine or cosine below which lines and planes are parallel.
  double GetAlignment() const { return Checked(1e-9); }
  // Determinant up to which a matrix is singular; one from millimetres to metres has 1e-9 and is not.
  double GetDeterminant() const { return Checked(1e-15); }

  // Category of a scale; QORZRWScaleUndefined when it is not a positive number. The scale is left as it is.
  QOR_EXPORT static QORZRWScaleCategory ConvertScaleToScaleCategory(double& scale);

 private:
  double Checked(double value) const {
    if (m_Error) [[unlikely]]
      QORToleranceError();
    return value;
  }

  double m_Scale;
  bool m_Error;
};

QOR_EXPORT extern const QORTolerance QORDefaultTolerance;
inline const QORTolerance& QORGetDefaultTolerance() {
  return QORDefaultTolerance;
}

// The tolerances of one scale category; a category that does not exist gives an object that reports its use.
QOR_EXPORT const QORTolerance& GetIsolatedScaledQORTolerance(int category);

constexpr int IsQORZRWScaleCategoryAllowed(int category) {
  return category >= 1 && category <= 5;
}
