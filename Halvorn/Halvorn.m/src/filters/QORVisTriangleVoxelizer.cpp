/*
 * Turns a triangle in the unit box into the keys of the grid cells that it touches. The
 * constructor scales the corners to units of cells and finds the range of cells around them.
 * CollectCells takes that whole range where it is a single row, and otherwise scans it column by
 * column. In each column the triangle's plane narrows the cells to try, and the shadows along the
 * three axes decide on the rest.
 */
#include "filters/QORVisTriangleVoxelizer.h"

#include <algorithm>

#include "filters/QORVisClippingVolumeBoundingBoxf.h"

QORVisTriangleVoxelizer::QORVisTriangleVoxelizer(const Point& a, const Point& b, const Point& c,
                                                 const Vector& normal, unsigned depth, float tolerance)
    : _corners{a, b, c}, _normal(normal), _depth(depth), _tolerance(tolerance) {
  // From here on a cell has the size 1: at depth 3 a coordinate of 0.5 becomes 4.
  for (Point& corner : _corners) corner = Point(corner.AsVector() * static_cast<float>(1u << depth));
  const QORVisClippingVolumeBoundingBoxf box{_corners[0], _corners[1], _corners[2]};
  for (int axis = 0; axis < 3; ++axis) {
    _first[axis] = CellOf(box.GetInterval(axis).low * (1 - _tolerance));
    _last[axis] = CellOf(box.GetInterval(axis).high * (1 + _tolerance));
  }
}

uint32_t QORVisTriangleVoxelizer::CellOf(double position) const {
  // Positions outside the grid go to its nearest cell. At depth 3 the far border 8.0 gives cell 7,
  // so a triangle on that border still has a cell.
  return position > 0 ? static_cast<uint32_t>(std::min<double>(position, (1u << _depth) - 1)) : 0;
}

// The sides of the shadow are the only lines that can separate it from a cell within its range.
QORVisTriangleVoxelizer::Shadow::Shadow(const QORVisTriangleVoxelizer& triangle, int along)
    : _u((along + 1) % 3), _v((along + 2) % 3) {
  const auto& corners = triangle._corners;
  for (int i = 0; i < 3; ++i) {
    const Vector edge = corners[(i + 1) % 3] - corners[i];
    // The axis is perpendicular to the edge. An edge without length gives a zero axis, which every
    // cell passes.
    const float u = -edge[_v], v = edge[_u];
    const auto place = [&](int k) { return double{u} * corners[k][_u] + double{v} * corners[k][_v]; };
    const auto [low, high] = std::minmax({place(0), place(1), place(2)});
    // Half of what a cell covers on the axis, so that testing its centre is enough. An edge (2, 0)
    // gives the axis (0, 2); if the triangle spans 1 to 4 along v, that is 2 to 8 on the axis, and
    // with the reach of 1 centres pass from 1 to 9, which are the cells 0 to 4.
    const double reach = (double{std::abs(u)} + std::abs(v)) * 0.5 * (1 + triangle._tolerance);
    _axes[i] = {u, v, low - reach, high + reach};
  }
}

bool QORVisTriangleVoxelizer::Shadow::Touches(const Cell& cell) const {
  return std::ranges::all_of(_axes, [&](const Axis& axis) {
    const double place = axis.u * (cell[_u] + 0.5) + axis.v * (cell[_v] + 0.5);
    return place >= axis.low && place <= axis.high;
  });
}

int QORVisTriangleVoxelizer::GetDominantAxis() const {
  const float x = std::abs(_normal.x), y = std::abs(_normal.y), z = std::abs(_normal.z);
  // The component chosen is the largest, so ScanColumns can divide by it and gets slopes of at
  // most 1.
  return z >= x && z >= y ? 2 : y > x ? 1 : 0;
}

void QORVisTriangleVoxelizer::CollectCells(std::vector<MortonKey>& cells) const {
  int flatAxes = 0, flatAxis = 0;
  for (int axis = 0; axis < 3; ++axis)
    if (_first[axis] == _last[axis]) ++flatAxes, flatAxis = axis;
  // With one flat axis the columns run along it and are one cell high. The normal may have no part
  // along that axis, which is why ScanColumns doesn't divide by it then.
  if (flatAxes < 2) return ScanColumns(flatAxes == 1 ? flatAxis : GetDominantAxis(), cells);
  // At least two axes are flat here, so the range is a row of cells or a single one, and a
  // triangle that reaches from end to end touches them all.
  for (uint32_t x = _first[0]; x <= _last[0]; ++x)
    for (uint32_t y = _first[1]; y <= _last[1]; ++y)
      for (uint32_t z = _first[2]; z <= _last[2]; ++z) cells.emplace_back(x, y, z, _depth);
}

// A cell touches the triangle when the plane crosses it and it touches all three shadows.
void QORVisTriangleVoxelizer::ScanColumns(int along, std::vector<MortonKey>& cells) const {
  const int u = (along + 1) % 3, v = (along + 2) % 3;
  const Shadow front(*this, along), side(*this, u), top(*this, v);
  const bool isSlab = _first[along] == _last[along];
  const double slopeU = isSlab ? 0 : -double{_normal[u]} / _normal[along];
  const double slopeV = isSlab ? 0 : -double{_normal[v]} / _normal[along];
  // How far the plane rises or falls between the middle of a column and its corners.
  const double reach = (std::abs(slopeU) + std::abs(slopeV)) / 2;
  const Point& origin = _corners[0];
  Cell cell;
  for (cell[u] = _first[u]; cell[u] <= _last[u]; ++cell[u]) {
    for (cell[v] = _first[v]; cell[v] <= _last[v]; ++cell[v]) {
      if (!front.Touches(cell)) continue;
      const double middle =
          origin[along] + slopeU * (cell[u] + 0.5 - origin[u]) + slopeV * (cell[v] + 0.5 - origin[v]);
      const uint32_t first = std::max(_first[along], CellOf((middle - reach) * (1 - _tolerance)));
      const uint32_t last = std::min(_last[along], CellOf((middle + reach) * (1 + _tolerance)));
      // If the plane leaves just one cell, the front shadow has already shown that the column
      // meets the triangle, so the other two needn't be asked.
      for (cell[along] = first; cell[along] <= last; ++cell[along])
        if (first == last || (side.Touches(cell) && top.Touches(cell)))
          cells.emplace_back(cell[0], cell[1], cell[2], _depth);
    }
  }
}

double QORVisTriangleVoxelizer::EstimateCells() const {
  // Half of each component is the area of the shadow along that axis. For legs of 8 cells in a
  // plane of constant z, from cell 0 to cell 8 each, the estimate is 1 + 32 + 8 + 8 = 49.
  const Vector twiceShadows = (_corners[1] - _corners[0]).Cross(_corners[2] - _corners[0]);
  double cells = 1;
  for (int axis = 0; axis < 3; ++axis)
    cells += std::abs(twiceShadows[axis]) / 2 + (_last[axis] - _first[axis]);
  return cells;
}

double QORVisTriangleVoxelizer::CountColumns() const {
  // Adding 1.0 turns the counts into doubles, so their products can't overflow 32 bits. The
  // largest side of the range is the bound, whichever axis is scanned.
  const auto extent = [&](int axis) { return _last[axis] - _first[axis] + 1.0; };
  return std::max({extent(0) * extent(1), extent(1) * extent(2), extent(2) * extent(0)});
}
