#pragma once

#include "SoftLanes.h"
#include "SoftRaster.h"

// Decides pixel by pixel what is cut away. Places and depths are those of the raster.
class SoftCutter {
 public:
  // Of the pixels that are asked for among the four from (x, y) to the right: those on whose rays something
  // is kept between the two depths.
  virtual SoftLanes::Ints Keeps(int x, int y, SoftLanes::Ints asked, SoftLanes::Floats nearest,
                                SoftLanes::Floats farthest) const = 0;
  // A quick look at a whole area: true only when nothing is kept there between the depths.
  virtual bool CutsAll(const SoftRaster::Rectangle&, float, float) const { return false; }
  virtual ~SoftCutter() = default;
};
