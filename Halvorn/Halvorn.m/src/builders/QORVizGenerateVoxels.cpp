#include "builders/QORVizGenerateVoxels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "System/QORGetEntryPoint.h"
#include "bounds/QORExtent.h"
#include "bounds/QORMeasuredSurface.h"
#include "geometry/QORIntersectBox.h"
#include "reps/QORVizVoxelRep.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "visit/VisSGVisitor.h"

namespace {

constexpr const char *Library = "QORVisVoxels.dll", *Entry = "QORVizGenerateVoxelsImpl";
using Generator = QORVizVoxelRep*(QORRep*, float);

using Triangle = std::array<float, 9>;

// In the frame of the root.
class TriangleCollector final : public VisSGOperatingVisitor {
 public:
  static std::vector<Triangle> Collect(QORRep& root) {
    TriangleCollector collector;
    VisSGVisitor visitor(&collector);
    collector._context = &visitor.GetVisitorContext();
    visitor.VisitSG(*root.GetIVisSGNode());
    visitor.SetOperatingVisitor(nullptr);
    return std::move(collector._triangles);
  }

  using VisSGOperatingVisitor::Visit;
  // Shapes have no primitives of triangles.
  HRESULT Visit(IVisSGObject& object, unsigned char&) override {
    void* node = nullptr;
    if (FAILED(object.QueryInterface(IID_IVisSGNode, &node))) return S_OK;
    object.Release();
    auto* const rep = static_cast<QORRep*>(object.GetObject());
    QORGraphicPrimitive* const gp = rep->GetGeomElement(0);
    if (auto* const shape = QORSysDynamicCast<QOR3DCanonicalRep>(rep))
      Add(QORMeasuredSurface(*shape));
    else if (auto* const cylinder = QORSysDynamicCast<QOR3DCylinderGP>(gp))
      Add(QORMeasuredSurface(*cylinder));
    else if (auto* const pipe = QORSysDynamicCast<QOR3DCurvedPipeGP>(gp))
      Add(QORMeasuredSurface(*pipe));
    return S_OK;
  }

  HRESULT VisitTriangle(_VisDataType type, void* first, void* second, void* third) override {
    const auto read = [type](const void* corner) {
      double at[3] = {NAN, NAN, NAN};
      VisSGValue(type, corner).ConvertData(0, VisDataType_Doublex3, at);
      return QORMathPoint(at[0], at[1], at[2]);
    };
    Add(read(first), read(second), read(third));
    return S_OK;
  }

 private:
  void Add(const QORMeasuredSurface& surface) {
    surface.ForEachTriangle([this](const float* a, const float* b, const float* c) {
      Add(QORMathPointf(a), QORMathPointf(b), QORMathPointf(c));
    });
  }
  void Add(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c) {
    QOR4x4Matrix matrix;
    _context->GetLocalToGlobalMatrix(matrix);
    Triangle triangle;
    float* out = triangle.data();
    for (const QORMathPoint& corner : {matrix * a, matrix * b, matrix * c})
      for (const double number : {corner.x, corner.y, corner.z}) *out++ = static_cast<float>(number);
    if (std::ranges::all_of(triangle, [](float number) { return std::isfinite(number); }))
      _triangles.push_back(triangle);
  }

  const VisSGVisitorContext* _context = nullptr;
  std::vector<Triangle> _triangles;
};

struct Cube {
  float center[3];
  size_t first, count;  // of the triangles that meet it
};

// Refines all cubes of a level at once.
class Refinement {
 public:
  Refinement(const std::vector<Triangle>& triangles, const Cube& root, float halfSize)
      : _triangles(triangles), _cubes{root}, _halfSize(halfSize) {
    _met.resize(triangles.size());
    for (size_t i = 0; i < _met.size(); ++i) _met[i] = static_cast<uint32_t>(i);
  }

  float GetEdge() const { return 2 * _halfSize; }

  // Null when there would be too many cubes.
  _QORVizOctreeLevel* AddLevel() {
    std::vector<uint8_t> occupied;
    std::vector<Cube> children;
    std::vector<uint32_t> met;
    float halfSize = 0;
    for (const Cube& cube : _cubes) {
      uint8_t& bits = occupied.emplace_back();
      for (unsigned i = 0; i < 8; ++i) {
        Cube child{{}, met.size(), 0};
        QORVizOctree::ComputeChildPosition(i, cube.center, _halfSize, child.center, halfSize);
        FindTriangles(cube, child, halfSize, met);
        if (child.count == 0) continue;
        bits |= 1 << i;
        children.push_back(child);
      }
      if (children.size() > MostCubes || met.size() > MostMeetings) return nullptr;
    }
    _cubes = std::move(children);
    _met = std::move(met);
    _halfSize = halfSize;
    auto* const level = new _QORVizOctreeLevel;
    level->size = static_cast<uint32_t>(occupied.size());
    level->bytes = new uint8_t[occupied.size()];
    std::ranges::copy(occupied, level->bytes);
    return level;
  }

 private:
  static constexpr size_t MostCubes = size_t{1} << 22, MostMeetings = size_t{1} << 25;

  void FindTriangles(const Cube& cube, Cube& child, float halfSize, std::vector<uint32_t>& met) const {
    constexpr float axes[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    const float halfSizes[3] = {halfSize, halfSize, halfSize};
    for (size_t i = cube.first; i < cube.first + cube.count; ++i) {
      if (QORIntersectTriangleBox(child.center, axes, halfSizes, _triangles[_met[i]].data(), nullptr, 0))
        met.push_back(_met[i]);
    }
    child.count = met.size() - child.first;
  }

  const std::vector<Triangle>& _triangles;
  std::vector<Cube> _cubes;
  std::vector<uint32_t> _met;  // numbers of triangles, cube by cube
  float _halfSize;
};

}  // namespace

extern "C" QOR_EXPORT QORVizVoxelRep* QORVizGenerateVoxelsImpl(QORRep* rep, float value) {
  if (!rep || !rep->GetIVisSGNode() || !(value > 0)) return nullptr;
  const std::vector<Triangle> triangles = TriangleCollector::Collect(*rep);
  if (triangles.empty()) return nullptr;
  QORExtent extent;
  for (const Triangle& triangle : triangles)
    for (int i = 0; i < 9; i += 3) extent.Add(QORMathPoint(triangle[i], triangle[i + 1], triangle[i + 2]));
  const QORMathVector size = extent.max - extent.min;
  const QORMathPointf center(extent.min + size * 0.5);
  const Cube root{{center.x, center.y, center.z}, 0, triangles.size()};
  auto halfSize = static_cast<float>(std::max({size.x, size.y, size.z}) / 2);
  // What lies on the border belongs to the cube.
  constexpr float Margin = 1 + 1e-5f;
  halfSize = std::max(halfSize * Margin, value / 2);

  constexpr int MostLevels = 24;  // floats tell no finer ones apart
  Refinement refinement(triangles, root, halfSize);
  QORVizPtrList<_QORVizOctreeLevel> levels;
  while (refinement.GetEdge() > value && levels.Size() < MostLevels) {
    _QORVizOctreeLevel* const level = refinement.AddLevel();
    if (!level) break;
    levels.AppendItem(level);
  }
  return QORVizVoxelRep::CreateRep(center, halfSize, levels);
}

namespace {

[[gnu::constructor]] void RegisterGenerator() {
  QORRegisterEntryPoint(Library, Entry, reinterpret_cast<void*>(QORVizGenerateVoxelsImpl));
}

}  // namespace

QORVizVoxelRep* QORVizGenerateVoxels(QORRep* rep, float value) {
  const QORLibraryHandler* const handler = QORGetEntryPoint(Library, Entry, nullptr, 1, 1, 0);
  return handler ? reinterpret_cast<Generator*>(handler->EntryPoint)(rep, value) : nullptr;
}
