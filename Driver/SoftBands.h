#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "SoftGeometry.h"
#include "threading/QORParallelFor.h"

// How triangles that several processors gather come into one picture: sorted into bands of rows, of which
// each processor then draws some.
class SoftBands {
 public:
  static constexpr uint32_t NoFace = 0xFFFFFFFF;
  struct Triangle {
    SoftRaster::Vertex a, b, c;
    uint32_t color;
    uint32_t face;  // whose surface gives the shades; NoFace for the colour
  };

  // What one processor gathers. Triangles that can't show are dropped at once.
  class Group final : public SoftGeometry::Taker {
   public:
    void Begin(const SoftRaster& raster) {
      triangles.clear();
      for (auto& band : _bands) band.clear();
      _raster = &raster;
      _bandHeight = GetHeight(raster);
    }
    void Take(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b, const SoftRaster::Vertex& c,
              const SoftRaster::Paint& paint) override {
      if (!_raster->MayShow(a, b, c)) return;
      const auto number = static_cast<uint32_t>(triangles.size());
      triangles.push_back({a, b, c, paint.color, paint.shades ? face : NoFace});
      const int lastRow = _raster->GetHeight() - 1;
      const int top = std::clamp(std::min({a.GetRow(), b.GetRow(), c.GetRow()}), 0, lastRow);
      const int bottom = std::clamp(std::max({a.GetRow(), b.GetRow(), c.GetRow()}), 0, lastRow);
      for (int band = top / _bandHeight; band <= bottom / _bandHeight; ++band) _bands[band].push_back(number);
    }

    uint32_t face = 0;  // at hand
    std::vector<Triangle> triangles;

   private:
    friend SoftBands;
    static constexpr int MostBands = 64;

    const SoftRaster* _raster = nullptr;
    int _bandHeight = 0;
    std::array<std::vector<uint32_t>, MostBands> _bands;  // numbers of triangles
  };

  // Calls the task with the first row of each band, and the row behind its last one.
  static void ForEachBand(const SoftRaster& raster, auto&& task) {
    const int height = GetHeight(raster);
    QORParallelFor((raster.GetHeight() + height - 1) / height, [&](size_t band) {
      const int top = static_cast<int>(band) * height;
      task(top, top + height);
    });
  }

  // In the order of the groups. `begin` is called for each band, and answers what tells the paint of a
  // triangle.
  static void Draw(SoftRaster& raster, std::span<const Group> groups, auto&& begin) {
    ForEachBand(raster, [&](int top, int bottom) {
      auto getPaint = begin();
      for (const Group& group : groups) {
        for (const uint32_t number : group._bands[top / (bottom - top)]) {
          const Triangle& triangle = group.triangles[number];
          raster.Triangle(triangle.a, triangle.b, triangle.c, getPaint(triangle), top, bottom);
        }
      }
    });
  }

 private:
  static int GetHeight(const SoftRaster& raster) {
    constexpr int LeastHeight = 8;
    return std::max((raster.GetHeight() + Group::MostBands - 1) / Group::MostBands, LeastHeight);
  }
};
