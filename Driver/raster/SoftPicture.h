#pragma once

#include "SoftRaster.h"

// What is drawn pixel by pixel: a text or an image. It waits in the queue; then several threads may draw it
// at once, each in rows of its own.
class SoftPicture {
 public:
  explicit SoftPicture(SoftRaster::Rows rows = {}) : _rows(rows) {}
  // Those that it may reach.
  const SoftRaster::Rows& GetRows() const { return _rows; }
  // By SoftRaster::Mix alone.
  virtual void Draw(SoftRaster& raster, SoftRaster::Rows rows) const = 0;

 protected:
  ~SoftPicture() = default;

  SoftRaster::Rows _rows;
};
