#pragma once

#include "SoftMatrix.h"
#include "SoftRaster.h"

class QORViewpoint;

// How a viewpoint shows its scene in a rectangle of the picture.
struct SoftView {
  // The whole picture, as viewpoints ask for it.
  struct Screen {
    float width, height, mmInUnit, pixelRatio;
  };

  SoftView(QORViewpoint& viewpoint, const SoftRaster::Rectangle& area, const Screen& screen);

  SoftMatrix toEye, toClip;
  SoftRaster::Rectangle area;
  SoftRaster::Rectangle shown;  // a clipped sheet leaves out a part of the area
};
