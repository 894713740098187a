#pragma once

#include <cstdint>
#include <vector>

#include "SoftSymbol.h"

class QORPixelImage;
class SoftDrawQueue;
class SoftGeometry;
class SoftRaster;

// Draws what stands at a point of the model and keeps its size in pixels: symbols, dashes and images.
class SoftSprites {
 public:
  SoftSprites(SoftRaster& raster, const SoftGeometry& geometry, SoftDrawQueue& queue)
      : _raster(raster), _geometry(geometry), _queue(queue) {}

  void DrawSymbol(const float* point, const SoftSymbol::Runs& runs, uint32_t color, uint32_t background);
  void DrawMarkers(const float* points, int count, QORSymbolType symbol, uint32_t color, uint32_t background);
  // From the point to the right.
  void DrawDash(const float* point, int length, uint32_t color);
  // With its centre or its lower left corner at the position, moved by pixels to the right and upwards. Bits
  // show the colour. Other images have their own ones, which can be mixed with it.
  void DrawImage(const float* position, const QORPixelImage& image, int dx, int dy, bool centered,
                 uint32_t color, bool isTinted);

 private:
  SoftRaster& _raster;
  const SoftGeometry& _geometry;
  SoftDrawQueue& _queue;
  std::vector<SoftSymbol::Runs> _dashes;  // by their length
};
