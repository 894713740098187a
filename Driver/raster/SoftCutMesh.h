#pragma once

#include <array>
#include <span>
#include <vector>

#include "SoftCutter.h"
#include "SoftPlane.h"
#include "SoftRaster.h"

// Cuts by closed meshes. It knows at which depths the ray of each pixel passes their triangles, and a point
// is inside by the crossings behind it; so the eye may be anywhere.
class SoftCutMesh final : public SoftCutter {
 public:
  enum Rule { KeepsOdd, KeepsEven, KeepsWound };  // the last: the crossings in and out don't cancel
  using Corner = std::array<double, 4>;           // in the picture, before the division
  struct Triangle {
    std::array<unsigned, 3> corners;
    int wall = 0;
    // The sign with which the eye sees them, clockwise in the picture as 1. Those of a wall far narrower than
    // long don't tell it; then 0 is none.
    int turn = 0;
  };

  // Nobody asks about pixels outside the view. Triangles of the walls whose planes are given may reach as far
  // as they like: their corners don't tell the depth.
  SoftCutMesh(std::span<const Corner> corners, std::span<const Triangle> triangles, Rule rule,
              const SoftRaster::Rectangle& view, std::span<const SoftPlane> walls = {});

  SoftLanes::Ints Keeps(int x, int y, SoftLanes::Ints asked, SoftLanes::Floats nearest,
                        SoftLanes::Floats farthest) const override;
  bool CutsAll(const SoftRaster::Rectangle& area, float nearest, float farthest) const override;
  // The pixels whose rays enter or leave through that wall.
  SoftLanes::Ints Crosses(int x, int y, int wall) const;

 private:
  // What a triangle covers of a cell: of some pixels of one row, and the three behind them.
  struct Piece {
    uint32_t next;  // 0 ends the chain
    float z, zX;    // at the first pixel of the cell
    int8_t left, right, step;
  };
  // Between which depths a triangle passes a square of the picture, also one that covers no pixel.
  struct Passage {
    uint32_t next;
    float nearest, farthest;
  };
  // The pixels that a triangle of a wall covers, row by row. There may be thousands of walls, and caps ask
  // only for their own.
  struct Rows {
    int top, step;
    std::vector<std::array<int, 2>> covered;
  };
  using Line = std::array<double, 3>;   // a linear function of x and y
  static constexpr int CellWidth = 16;  // and the side of a tile

  void Add(const std::array<Corner, 3>& corners, const Triangle& triangle, const SoftPlane* plane);
  void AddPassages(const std::array<Corner, 3>& corners, const SoftRaster::Rectangle& cover,
                   const Line* edges, int side, const Line& depth);
  void ForEachPiece(int x, int y, auto&& visit) const;

  const Rule _rule;
  SoftRaster::Rectangle _area;  // of the cells
  int _columns = 0;
  std::vector<uint32_t> _cells;
  std::vector<Piece> _pieces{1};
  std::vector<std::vector<Rows>> _rowsOfWalls;
  std::vector<uint32_t> _tiles;
  std::vector<Passage> _passages{1};
};
