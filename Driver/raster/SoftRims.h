#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "SoftShader.h"

// Marks parts where there is no line to mark: by the rim of what one sees of them. Their faces only leave a
// note of where that is, and the rims follow when all have come.
class SoftRims {
 public:
  explicit SoftRims(SoftRaster& raster) : _raster(raster) {}

  struct Look {
    uint32_t color;
    int width;
    bool followsView;  // where the part reaches beyond it
    bool operator==(const Look&) const = default;
  };

  // What is noted from now on doesn't belong to what came before.
  void BeginPart() { _isNewPart = true; }
  // For the faces of the part at hand.
  std::shared_ptr<const SoftShader> MakeShader(const Look& look);
  // The view may reach beyond the picture.
  void Draw(const SoftRaster::Rectangle& view);

 private:
  class Note;

  bool IsOnRim(int x, int y, const SoftRaster::Rectangle& view) const;

  SoftRaster& _raster;
  std::vector<Look> _parts;
  bool _isNewPart = true;
  std::vector<uint32_t> _seen;  // for each pixel one more than the number of its part
};
