#pragma once

#include <array>
#include <unordered_map>
#include <vector>

#include "Math/QORMathPoint.h"
#include "SoftRaster.h"
#include "picking/VisGPUIDManager.h"

class QORSupport;

// An ID buffer ("colour picking"): reads identifiers from pictures of what the engine of a support draws, and
// draws as much of these as is wanted. What the engine leaves to the display lists has none.
class SoftIdentifiers final : public VisGPUIDManager {
 protected:
  bool _GetOutputData(QOR3DViewpoint& viewpoint, Identifiers& identifiers, int x, int y, int halfWidth,
                      int halfHeight) override;
  void _CleanUp(QOR3DViewpoint* viewpoint) override { _pictures.erase(viewpoint); }

 private:
  // Tells by some points whether a viewpoint still sees things where it saw them. Its near and far planes,
  // which follow what is visited, don't matter.
  class Camera {
   public:
    Camera() = default;
    Camera(const QORSupport& support, QOR3DViewpoint& viewpoint);
    bool IsThatOf(const QORSupport& support, QOR3DViewpoint& viewpoint) const {
      return Place(support, viewpoint) == _places;
    }

   private:
    struct Places {
      bool operator==(const Places&) const = default;

      std::array<QORMathPoint2D, 6> pixels;
      std::array<int, 4> port{};
    };
    Places Place(const QORSupport& support, QOR3DViewpoint& viewpoint) const;

    std::array<QORMathPoint, 6> _points;
    Places _places;
  };
  // Is drawn tile by tile, where somebody picks: a whole one takes longer than a frame.
  struct Picture {
    static constexpr int Tile = 128;

    explicit Picture(int width = 0, int height = 0);
    void ForEachTile(const SoftRaster::Rectangle& area, auto&& visit) const;
    // Around all tiles of a window that aren't known yet, if there are any.
    SoftRaster::Rectangle FindMissing(const SoftRaster::Rectangle& window) const;

    uint64_t number = 0;  // by the engine
    Camera camera;
    int width, height;
    std::vector<uint32_t> pixels;
    std::vector<bool> isKnown;  // by tile
  };

  std::unordered_map<const QOR3DViewpoint*, Picture> _pictures;
};
