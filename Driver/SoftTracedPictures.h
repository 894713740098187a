#pragma once

#include "SoftRaster.h"

class QORSupport;

// Brings the pictures of a support's ray tracer into its frames. Where there is none, what was rasterised
// stays. Of a stereo pair the left eye is shown.
class SoftTracedPictures {
 public:
  SoftTracedPictures(QORSupport& support, SoftRaster& raster) : _support(support), _raster(raster) {}

  void BeginFrame() { _mainViewpointsDone = 0; }
  // For the main viewpoints in turn; false without a picture. What the area then shows also goes to the
  // viewpoint's output texture.
  bool ComposeNext(const SoftRaster::Rectangle& area);

 private:
  QORSupport& _support;
  SoftRaster& _raster;
  int _mainViewpointsDone = 0;
  bool _showsOldPictures = false;  // while a deferred picture is under way
};
