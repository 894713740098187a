#pragma once

#include "System/QORExport.h"

class QOR3DViewpoint;
class QOR3DViewport;
class QORMathPoint;
class QORSupport;

// Widens what a viewpoint shows for drawings that see more than one eye does.
class QOR_EXPORT QORViewportServices {
 public:
  // How much; negative for not at all.
  static float ComputeWidenRate(const QORSupport& support, QOR3DViewpoint& viewpoint);
  // Both answer false, and change nothing, for a negative rate or a viewport that has not exactly six planes.
  static bool TransformToWidenViewport(QOR3DViewpoint& viewpoint, float rate);
  // Multiplies the angles between the sides and the sight, or, in a parallel view, the distances from the
  // middle. Without an eye, that is where the sides meet.
  static bool TransformToWidenViewport(QOR3DViewport& viewport, bool perspective, float rate,
                                       const QORMathPoint* eye);
};
