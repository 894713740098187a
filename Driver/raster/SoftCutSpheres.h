#pragma once

#include <vector>

#include "SoftCutter.h"
#include "SoftMatrix.h"

// Keeps what lies in one of its spheres.
class SoftCutSpheres final : public SoftCutter {
 public:
  // The matrix leads from the picture to the frame of the sphere.
  void Add(const double* center, double radius, const SoftMatrix& fromPicture);
  SoftLanes::Ints Keeps(int x, int y, SoftLanes::Ints asked, SoftLanes::Floats nearest,
                        SoftLanes::Floats farthest) const override;
  bool CutsAll(const SoftRaster::Rectangle& area, float nearest, float farthest) const override;

 private:
  std::vector<SoftMatrix> _toUnitBalls;
};
