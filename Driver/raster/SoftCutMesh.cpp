/*
 * Answers for groups of pixels whether a stretch of their rays lies in a closed mesh or meets its
 * surface. The constructor rasterizes the triangles once: pieces, chained per cell of a row, hold
 * the covered pixels and their depths, and passages, chained per square tile, hold the range of
 * depths there. Keeps sums the turns of the pieces behind the stretch; CutsAll first looks for
 * passages and then lets one pixel speak for the area; Crosses reads rows kept apart for each
 * wall. Nothing changes after construction.
 */
#include "SoftCutMesh.h"

#include <algorithm>
#include <cmath>

using namespace SoftLanes;

namespace {

using Corner = SoftCutMesh::Corner;
using Rectangle = SoftRaster::Rectangle;

// Rays pass a hair beside the centres, through which the edges of tidy models like to run.
constexpr double SampleX = 0.5 + 0x1.6ap-11, SampleY = 0.5 + 0x1.bbp-12;

// All of the view when a corner lies behind the eye.
Rectangle GetCover(std::span<const Corner> corners, const Rectangle& view) {
  double left = INFINITY, top = INFINITY, right = -INFINITY, bottom = -INFINITY;
  for (const auto& [x, y, z, w] : corners) {
    if (!(w > 0)) return view;
    left = std::min(left, x / w), right = std::max(right, x / w);
    top = std::min(top, y / w), bottom = std::max(bottom, y / w);
  }
  return {SoftFirstPixel(left, view.left, view.right, SampleX),
          SoftFirstPixel(top, view.top, view.bottom, SampleY),
          SoftFirstPixel(right, view.left, view.right, SampleX),
          SoftFirstPixel(bottom, view.top, view.bottom, SampleY)};
}

// The line through two corners; the other way round, exactly its negative.
std::array<double, 3> Join(const Corner& a, const Corner& b) {
  // Neighbours run along a shared edge in opposite directions, yet their borders in a row come out
  // bit for bit the same: where one ends, the other begins, and no pixel is counted twice or
  // missed.
  return {a[1] * b[3] - a[3] * b[1], a[3] * b[0] - a[0] * b[3], a[0] * b[1] - a[1] * b[0]};
}

}  // namespace

SoftCutMesh::SoftCutMesh(std::span<const Corner> corners, std::span<const Triangle> triangles, Rule rule,
                         const Rectangle& view, std::span<const SoftPlane> walls)
    : _rule(rule), _area(GetCover(corners, view)) {
  if (_area.left >= _area.right || _area.top >= _area.bottom) {
    _area = {};
    return;
  }
  // A group that starts up to three pixels before the area still reaches into it: with the area
  // from 100 on, the one at 98 covers 98 to 101.
  _area.left -= Lanes - 1;
  _columns = (_area.right - _area.left + CellWidth - 1) / CellWidth;
  _cells.resize(static_cast<size_t>(_columns) * (_area.bottom - _area.top));
  _tiles.resize(static_cast<size_t>(_columns) * ((_area.bottom - _area.top) / CellWidth + 1));
  _pieces.reserve(4 * _cells.size());
  _rowsOfWalls.resize(walls.size());
  for (const Triangle& triangle : triangles) {
    const auto& [a, b, c] = triangle.corners;
    const bool hasPlane = triangle.wall >= 0 && triangle.wall < std::ssize(walls);
    Add({corners[a], corners[b], corners[c]}, triangle, hasPlane ? &walls[triangle.wall] : nullptr);
  }
}

// Without the division, so that nothing has to be cut off at the eye.
void SoftCutMesh::Add(const std::array<Corner, 3>& corners, const Triangle& triangle,
                      const SoftPlane* plane) {
  const auto& [a, b, c] = corners;
  const Line edges[] = {Join(b, c), Join(c, a), Join(a, b)};
  const double determinant = edges[0][0] * a[0] + edges[0][1] * a[1] + edges[0][2] * a[3];
  // Multiplied by it, the edge functions rise towards the inside, whichever way the corners run.
  const auto step = static_cast<int8_t>(triangle.turn != 0 ? triangle.turn : determinant > 0 ? 1 : -1);
  Line depth;
  for (int i = 0; i < 3; ++i)
    depth[i] = plane ? -plane->equation[i < 2 ? i : 3] / plane->equation[2]
                     : (edges[0][i] * a[2] + edges[1][i] * b[2] + edges[2][i] * c[2]) / determinant;

  const Rectangle cover = GetCover(std::array{a, b, c}, _area);
  // Before the test for flat triangles, since one that covers no pixel must still keep CutsAll
  // from speaking for its tiles.
  AddPassages(corners, cover, edges, step, depth);
  if (triangle.turn == 0 && !std::isnormal(determinant)) return;
  Rows* const rows = plane ? &_rowsOfWalls[triangle.wall].emplace_back(Rows{cover.top, step, {}}) : nullptr;
  for (int row = cover.top; row < cover.bottom; ++row) {
    const double y = row + SampleY;
    int left = cover.left, right = cover.right;
    for (const auto& edge : edges) {
      const double rest = edge[1] * y + edge[2], rise = edge[0] * step;
      const int border = SoftFirstPixel(-rest / edge[0], _area.left, _area.right, SampleX);
      if (rise > 0) left = std::max(left, border);
      if (rise < 0) right = std::min(right, border);
      if (rise == 0 && rest * step < 0) right = left;
    }
    // Empty rows are kept too, as Crosses finds a row by its distance from the top.
    if (rows) rows->covered.push_back({left, right});
    if (left >= right) continue;
    uint32_t* const cells = &_cells[static_cast<size_t>(row - _area.top) * _columns];
    // Starts three pixels early, since a group may begin in one cell and end in the next. A
    // triangle over pixels 17 to 30 of the area gets a piece with left 17 in cell 0, which serves
    // the last two lanes of a group at 15.
    for (int column = std::max(left - (Lanes - 1) - _area.left, 0) / CellWidth, first;
         (first = _area.left + column * CellWidth) < right; ++column) {
      _pieces.push_back({cells[column],
                         static_cast<float>(depth[0] * (first + SampleX) + depth[1] * y + depth[2]),
                         static_cast<float>(depth[0]), static_cast<int8_t>(std::max(left - first, 0)),
                         static_cast<int8_t>(std::min(right - first, CellWidth + Lanes)), step});
      cells[column] = static_cast<uint32_t>(_pieces.size() - 1);
    }
  }
}

void SoftCutMesh::AddPassages(const std::array<Corner, 3>& corners, const Rectangle& cover, const Line* edges,
                              int side, const Line& depth) {
  double nearest = INFINITY, farthest = -INFINITY;
  for (const auto& [x, y, z, w] : corners) {
    // Behind the eye the division gives no bound, so the range stays open.
    nearest = std::min(nearest, w > 0 ? z / w : -INFINITY);
    farthest = std::max(farthest, w > 0 ? z / w : INFINITY);
  }
  // Tiles overlap, so that nothing slips between their pixels.
  constexpr double Reach = CellWidth / 2 + 1, Rounding = 1e-6;
  const auto getReach = [](const Line& line) { return Reach * (std::abs(line[0]) + std::abs(line[1])); };
  const auto getTile = [](int pixel, int low, int high) {
    return (std::clamp(pixel, low, high - 1) - low) / CellWidth;
  };
  for (int row = getTile(cover.top - 1, _area.top, _area.bottom);
       row <= getTile(cover.bottom, _area.top, _area.bottom); ++row) {
    const auto atMiddle = [&](const Line& line, int column) {
      return line[0] * (_area.left + (column + 0.5) * CellWidth) +
             line[1] * (_area.top + (row + 0.5) * CellWidth) + line[2];
    };
    // Most walls are narrow strips across the picture, so each edge tells where to begin or to end.
    double first = getTile(cover.left - 1, _area.left, _area.right),
           last = getTile(cover.right, _area.left, _area.right);
    for (const Line& edge : std::span(edges, 3)) {
      const double height = atMiddle(edge, 0) * side + getReach(edge), rise = edge[0] * side * CellWidth;
      // Solves for the first column whose tile still touches the inner side of the edge: height
      // -40 and rise 16 give ceil(2.5) = 3, where the value is 8.
      if (rise > 0) first = std::max(first, std::ceil(-height / rise));
      if (rise < 0) last = std::min(last, std::floor(-height / rise));
      if (rise == 0 && height < 0) last = -1;
    }
    if (first > last) continue;
    for (int column = static_cast<int>(first); column <= last; ++column) {
      // Without a finite depth the reach is NaN, and fmax and fmin below then fall back on the
      // range of the corners.
      const double z = atMiddle(depth, column), reach = std::isfinite(z) ? getReach(depth) : NAN;
      uint32_t& chain = _tiles[static_cast<size_t>(row) * _columns + column];
      _passages.push_back({chain, static_cast<float>(std::fmax(nearest, z - reach) - Rounding),
                           static_cast<float>(std::fmin(farthest, z + reach) + Rounding)});
      chain = static_cast<uint32_t>(_passages.size() - 1);
    }
  }
}

// With the pixels that it covers, and its depths there.
inline void SoftCutMesh::ForEachPiece(int x, int y, auto&& visit) const {
  // Outside the area nothing is visited, so Keeps finds a winding of 0: kept by KeepsEven, cut by
  // the other rules.
  if (x < _area.left || x >= _area.right || y < _area.top || y >= _area.bottom) return;
  const unsigned column = x - _area.left;
  const Ints places = Lane + static_cast<int>(column % CellWidth);
  const Floats steps = __builtin_convertvector(places, Floats);
  for (uint32_t i = _cells[static_cast<size_t>(y - _area.top) * _columns + column / CellWidth]; i != 0;
       i = _pieces[i].next) {
    const Piece& piece = _pieces[i];
    visit(piece, (places >= int{piece.left}) & (places < int{piece.right}), piece.z + piece.zX * steps);
  }
}

Ints SoftCutMesh::Keeps(int x, int y, Ints asked, Floats nearest, Floats farthest) const {
  Ints winding{}, crosses{};
  ForEachPiece(x, y, [&](const Piece& piece, Ints covered, Floats z) {
    // Crossings beyond the far end are enough, as a stretch without one of its own is inside or
    // outside as a whole. With steps 1 at depth 0.5 and -1 at 0.7, a stretch that ends at 0.6 sums
    // to -1, inside; one that ends at 0.4 sums to 0, outside.
    const Ints isBehind = z > farthest;
    winding += covered & isBehind & int{piece.step};
    crosses |= covered & ~isBehind & (z >= nearest);
  });
  // The lowest bit tells odd from even for negative sums too, such as -1.
  return asked & (crosses | (_rule == KeepsWound ? winding != 0 : (winding & 1) == int{_rule == KeepsOdd}));
}

// Where no triangle passes, one pixel tells of all.
bool SoftCutMesh::CutsAll(const Rectangle& area, float nearest, float farthest) const {
  const Rectangle part = area.Intersect(_area);
  for (int row = (part.top - _area.top) / CellWidth;
       part.left < part.right && _area.top + row * CellWidth < part.bottom; ++row) {
    for (int column = (part.left - _area.left) / CellWidth; _area.left + column * CellWidth < part.right;
         ++column) {
      for (uint32_t i = _tiles[static_cast<size_t>(row) * _columns + column]; i != 0; i = _passages[i].next)
        if (_passages[i].nearest <= farthest && _passages[i].farthest >= nearest) return false;
    }
  }
  // No triangle passes the area between the depths, so the count behind them is the same
  // throughout, and its first pixel is asked alone.
  return !IsAny(Keeps(area.left, area.top, Lane == 0, Floats{} + nearest, Floats{} + farthest));
}

Ints SoftCutMesh::Crosses(int x, int y, int wall) const {
  Ints winding{};
  if (wall < 0 || wall >= std::ssize(_rowsOfWalls)) return winding;
  const Ints places = Lane + x;
  for (const Rows& rows : _rowsOfWalls[wall]) {
    if (y < rows.top || y - rows.top >= std::ssize(rows.covered)) continue;
    const auto [left, right] = rows.covered[y - rows.top];
    // Triangles of the wall that overlap with opposite steps cancel out here.
    winding += (places >= left) & (places < right) & rows.step;
  }
  return winding != 0;
}
