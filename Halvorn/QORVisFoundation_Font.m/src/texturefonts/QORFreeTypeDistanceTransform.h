#pragma once

#include <cstddef>
#include <vector>

#include "System/QORExport.h"

// Turns the picture of a glyph into distances from its edge: above 127 inside, below outside. Enlarged, such
// a picture still shows where the edge runs.
class QOR_EXPORT QORFreeTypeDistanceTransform {
 public:
  // Levels a pixel of distance.
  void SetScale(float scale) { _scale = scale; }
  // `out` may be the image itself.
  void Apply(const unsigned char* image, size_t width, size_t height, unsigned char* out);

 private:
  struct Offset {
    int x = 0, y = 0;
  };

  std::vector<float> Transform(const std::vector<unsigned char>& coverage);
  void Update(size_t x, size_t y, int dx, int dy);

  float _scale = 1;
  size_t _width = 0, _height = 0;
  // While one picture is worked on: how far a pixel lies from the edge, and which pixel of it is the nearest.
  std::vector<float> _distances;
  std::vector<Offset> _offsets;
};
