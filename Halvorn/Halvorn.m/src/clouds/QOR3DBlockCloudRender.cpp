/*
 * Draws the points of a block as instances of one unit cube, and leaves out cubes that their
 * neighbours hide. BuildInCoreRep asks FillGrid to sort the points into cells; if each point gets
 * a cell of its own, IsVisible picks the points whose cubes can be seen, and ConvertPoints makes
 * instance data of these alone. The grid and the list of visible points are filled anew for a
 * block, so their content is of use only within one build.
 */
#include "clouds/QOR3DBlockCloudRender.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "System/QORGetEnv.h"
#include "clouds/QORPointCloudEffect.h"
#include "reps/QOR3DRep.h"
#include "reps/VisPrimitiveGroupBuilder.h"

namespace {

constexpr uint64_t LargeBudget = 33'554'432;
// Checked before the grid is allocated. It also keeps the index of a cell within an int, which
// IsVisible needs.
constexpr double MaxCells = 1 << 27;

constexpr float H = 0.5f;
constexpr uint32_t Corners = 4;  // of a face
// clang-format off
constexpr float CubePositions[][3] = {
    {-H,  H,  H}, { H,  H,  H}, {-H, -H,  H}, { H, -H,  H},
    { H,  H,  H}, { H,  H, -H}, { H, -H,  H}, { H, -H, -H},
    { H,  H, -H}, {-H,  H, -H}, { H, -H, -H}, {-H, -H, -H},
    {-H,  H, -H}, {-H,  H,  H}, {-H, -H, -H}, {-H, -H,  H},
    {-H, -H,  H}, { H, -H,  H}, {-H, -H, -H}, { H, -H, -H},
    {-H,  H, -H}, { H,  H, -H}, {-H,  H,  H}, { H,  H,  H}};
// clang-format on
constexpr float CubeNormals[][3] = {{0, 0, 1}, {1, 0, 0}, {0, 0, -1}, {-1, 0, 0}, {0, -1, 0}, {0, 1, 0}};

// Positions and normals in turn.
std::vector<float> MakeVertices() {
  std::vector<float> vertices;
  for (size_t i = 0; i < std::size(CubePositions); ++i) {
    vertices.insert(vertices.end(), CubePositions[i], CubePositions[i] + 3);
    vertices.insert(vertices.end(), CubeNormals[i / Corners], CubeNormals[i / Corners] + 3);
  }
  return vertices;
}

// Two triangles a face, counterclockwise when seen from outside: the second face gives 4, 6, 5 and
// 5, 6, 7. Faces share no corners, because their normals differ.
std::vector<uint32_t> MakeTriangles() {
  std::vector<uint32_t> triangles;
  for (uint32_t first = 0; first < std::size(CubePositions); first += Corners)
    for (const uint32_t corner : {0, 2, 1, 1, 2, 3}) triangles.push_back(first + corner);
  return triangles;
}

}  // namespace

QOR3DBlockCloudRender::QOR3DBlockCloudRender()
    : _maxBlocks([] {
        // A negative count or text without a number becomes 0, which means the same as an unset
        // variable.
        const char* const count = QORGetEnv("VIS_OOC_MAX_BLOCK");
        return count ? static_cast<uint64_t>(std::max(std::atoi(count), 0)) : 0;
      }()) {}

// Settings.

void QOR3DBlockCloudRender::SetBlockDimension(float x, float y, float z) {
  _dimension[0] = x, _dimension[1] = y, _dimension[2] = z;
  TellEffect();
}

// Does nothing while there is no effect; SetEffect calls it again once there is one.
void QOR3DBlockCloudRender::TellEffect() {
  if (QORPointCloudEffect* const effect = GetEffect())
    effect->SetParameter(reinterpret_cast<const char*>(_dimension), QORPointCloudEffect::Float3, "u_BlockDim",
                         QORPointCloudEffect::PointShader);
}

bool QOR3DBlockCloudRender::SetEffect(QORPointCloudEffect* effect) {
  if (!QOR3DPointCloudRender::SetEffect(effect)) return false;
  TellEffect();
  return true;
}

void QOR3DBlockCloudRender::UseLargeBudget() {
  SetBudget(_maxBlocks != 0 ? _maxBlocks : LargeBudget);
}

int QOR3DBlockCloudRender::IsBoxOutside(const double box[6]) {
  double larger[6];
  // A point may lie on a side of the box, and its cube then reaches beyond it. Each side moves out
  // by a whole block: with a block of 10, 0 to 100 becomes -10 to 110.
  for (int i = 0; i < 6; ++i) larger[i] = box[i] + (i < 3 ? -_dimension[i] : _dimension[i - 3]);
  return QOR3DPointCloudRender::IsBoxOutside(larger);
}

HRESULT QOR3DBlockCloudRender::OutOfCore(uint32_t node, const BlockData& data) {
  return _maxBlocks != 0 ? QOR3DPointCloudRender::OutOfCore(node, data) : S_OK;
}

auto QOR3DBlockCloudRender::BuildLODRep(const BlockData& data) -> Rep {
  return _maxBlocks != 0 ? QOR3DPointCloudRender::BuildLODRep(data) : nullptr;
}

// Occlusion.

// False when the points don't fill a grid of that size, one to a cell.
bool QOR3DBlockCloudRender::FillGrid(const BlockData& data, const double min[3], const double max[3]) {
  double start[3], perCell[3], cells = 1;
  for (int axis = 0; axis < 3; ++axis) {
    const double size = _dimension[axis], span = max[axis] - min[axis] + size;
    // Points from 0 to 90 with blocks of 10 span 100, which makes 10 cells that start at -5; the
    // point at 90 falls at (90 + 5) * 0.1 = 9.5, so in cell 9. As perCell comes from the rounded
    // count, cells stretch or shrink a little to fill the span.
    const double count = std::floor(span / size + 0.5);
    if (!(size > 0 && count >= 1) || !((cells *= count) <= MaxCells)) return false;
    start[axis] = min[axis] - size / 2;
    perCell[axis] = count / span;
    _grid.count[axis] = static_cast<int>(count);
  }
  const auto position =
      std::ranges::find(GetInCoreLayout(), oocpc::visu::LayoutPosition, &oocpc::visu::MetaData::layout);
  if (position == GetInCoreLayout().end()) return false;
  _grid.isOccupied.assign(static_cast<size_t>(cells), 0);
  _grid.cellOfPoint.resize(data.count);
  const auto* record = static_cast<const uint8_t*>(data.points) + position->sourceOffset;
  for (uint32_t point = 0; point < data.count; ++point, record += data.stride) {
    float single[3];
    double place[3];
    if (position->size == sizeof single) {
      std::memcpy(single, record, sizeof single);
      std::ranges::copy(single, place);
    } else {
      std::memcpy(place, record, sizeof place);
    }
    uint32_t cell = 0;
    // From z to x, so that x runs fastest: in a grid of 10 by 10 by 5 the place (3, 4, 2) becomes
    // (2 * 10 + 4) * 10 + 3 = 243. IsVisible takes the index apart in the same order.
    for (int axis = 2; axis >= 0; --axis) {
      const double along = (place[axis] - start[axis]) * perCell[axis];
      // Keeps the index within isOccupied; the negated form turns NaN away as well.
      if (!(along >= 0 && along < _grid.count[axis])) return false;
      cell = cell * static_cast<uint32_t>(_grid.count[axis]) + static_cast<uint32_t>(along);
    }
    // A second point in a cell ends the attempt, but empty cells are allowed: they are what makes
    // their neighbours visible.
    if (std::exchange(_grid.isOccupied[cell], 1)) return false;
    _grid.cellOfPoint[point] = cell;
  }
  return true;
}

// On the outer layer, or beside an empty cell, be it only by a corner.
bool QOR3DBlockCloudRender::IsVisible(uint32_t cell) const {
  const auto [nx, ny, nz] = std::array{_grid.count[0], _grid.count[1], _grid.count[2]};
  const int x = static_cast<int>(cell) % nx, y = static_cast<int>(cell) / nx % ny,
            z = static_cast<int>(cell) / nx / ny;
  // Must come first: only an inner cell has neighbours on all sides, so only then do the indices
  // below stay in range. In a full grid of 3 by 3 by 3, cell 13 alone is hidden.
  if (x == 0 || y == 0 || z == 0 || x == nx - 1 || y == ny - 1 || z == nz - 1) return true;
  for (int dz = -1; dz <= 1; ++dz)
    for (int dy = -1; dy <= 1; ++dy)
      for (int dx = -1; dx <= 1; ++dx)
        if (!_grid.isOccupied[((z + dz) * ny + y + dy) * nx + x + dx]) return true;
  return false;
}

// Reps.

auto QOR3DBlockCloudRender::BuildInCoreRep(const BlockData& data, const double min[3], const double max[3])
    -> Rep {
  if (!MayBuild() || !data.points || data.count == 0) return nullptr;
  const std::vector<uint32_t>* chosen = nullptr;
  // FillGrid may stop halfway, so the grid may be read only after it succeeds. Otherwise `chosen`
  // stays null and all points are drawn.
  if (_hasOcclusion && FillGrid(data, min, max)) {
    _visiblePoints.clear();
    for (uint32_t point = 0; point < data.count; ++point)
      if (IsVisible(_grid.cellOfPoint[point])) _visiblePoints.push_back(point);
    chosen = &_visiblePoints;
  }
  const size_t count = chosen ? chosen->size() : data.count, size = GetVertexSize();
  VisPrimitiveGroupBuilder builder;
  builder.SetInstances(
      count, builder.MakeBuffer(ConvertPoints(data, GetInCoreLayout(), GetVertexSize(), GetOrigin(), chosen),
                                count * size, VisRawBufferContent_Other));
  const auto vertices = builder.MakeBuffer(MakeVertices());
  constexpr unsigned VertexSize = 6 * sizeof(float);
  builder.AddComponent(VisVertexComponent_Position, vertices, std::size(CubePositions), 3, VisDataType_Float,
                       0, VertexSize);
  builder.AddComponent(VisVertexComponent_Normal, vertices, std::size(CubePositions), 3, VisDataType_Float,
                       3 * sizeof(float), VertexSize);
  builder.SetIndices(MakeTriangles());
  builder.SetAttribute(VisAttributeID_ElementKind, QORTypeVolume);
  return Finish(builder.CreateRep(VisDrawType_Triangles));
}
