#pragma once

#include <cmath>

#include "SoftLanes.h"
#include "SoftRaster.h"
#include "SoftSlope.h"

// Decides pixel by pixel what is cut away. Places and depths are those of the raster.
class SoftCutter {
 public:
  // Of the pixels that are asked for among the four from (x, y) to the right: those on whose rays something
  // is kept between the two depths.
  virtual SoftLanes::Ints Keeps(int x, int y, SoftLanes::Ints asked, SoftLanes::Floats nearest,
                                SoftLanes::Floats farthest) const = 0;
  // The same for a surface that has these depths after it was pushed. One that lies on a cut stays, however
  // its corners were rounded.
  SoftLanes::Ints KeepsSurface(int x, int y, SoftLanes::Ints asked, SoftLanes::Floats z, float pushed,
                               SoftLanes::Ints slopes, float horizon) const {
    const SoftSlope::Slopes<SoftLanes::Floats, SoftLanes::Ints> surface(slopes);
    const SoftLanes::Floats margin =
        (std::fabs(pushed) + surface.GetStep()) / 128 + SoftSlope::GetLeastStep(z, horizon) / 8;
    return Keeps(x, y, asked, z - (pushed + margin), z - (pushed - margin));
  }
  // A quick look at a whole area: true only when nothing is kept there between the depths.
  virtual bool CutsAll(const SoftRaster::Rectangle&, float, float) const { return false; }
  virtual ~SoftCutter() = default;
};
