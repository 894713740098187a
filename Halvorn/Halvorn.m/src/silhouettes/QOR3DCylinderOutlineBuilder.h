#pragma once

#include "silhouettes/QORTubeOutlineBuilder.h"

class QOR3DCylinderGP;

// The silhouette of a cylinder: two lines along its side, and what is seen of the circles at its ends.
class QOR_EXPORT QOR3DCylinderOutlineBuilder : public QORTubeOutlineBuilder {
 public:
  // The circle at the base with the normals of the side, the way from there to the top, and its direction.
  // Only the first cylinder counts.
  void AddTesselation(const float* vertices, int count, const float* normals, const float* axis,
                      const float* capDirection);
  void AddTesselation(QOR3DCylinderGP& cylinder);
};
