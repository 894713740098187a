/*
 * Builds an octree of the cubes that the triangles of a representation meet. The triangles are
 * collected in the frame of the root, a cube is laid around them, and Refinement splits all cubes
 * of a level at once until their edge is no longer than the given value. Each level stores one
 * byte per parent cube, with a bit for each child that is met. The generator is registered when
 * the library loads, and QORVizGenerateVoxels reaches it through that entry.
 */
#include "builders/QORVizGenerateVoxels.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <vector>

#include "System/QORGetEntryPoint.h"
#include "bounds/QORExtent.h"
#include "geometry/QORIntersectBox.h"
#include "reps/QORVizVoxelRep.h"
#include "threading/QORParallelFor.h"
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
    // The context belongs to the visitor, so the pointer is of use only while the visitor lives,
    // and must be set before the visit.
    collector._context = &visitor.GetVisitorContext();
    visitor.VisitSG(*root.GetIVisSGNode());
    visitor.SetOperatingVisitor(nullptr);
    return std::move(collector._triangles);
  }

  HRESULT VisitTriangle(_VisDataType type, void* first, void* second, void* third) override {
    const auto read = [type](const void* corner) {
      // A corner that the conversion does not write stays NaN, at which Add drops the triangle.
      double at[3] = {NAN, NAN, NAN};
      VisSGValue(type, corner).ConvertData(0, VisDataType_Doublex3, at);
      return QORMathPoint(at[0], at[1], at[2]);
    };
    Add(read(first), read(second), read(third));
    return S_OK;
  }

 private:
  void Add(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c) {
    QOR4x4Matrix matrix;
    _context->GetLocalToGlobalMatrix(matrix);
    Triangle triangle;
    float* out = triangle.data();
    for (const QORMathPoint& corner : {matrix * a, matrix * b, matrix * c})
      for (const double number : {corner.x, corner.y, corner.z}) *out++ = static_cast<float>(number);
    // Tested after narrowing, since a finite double can be too large for a float.
    if (std::ranges::all_of(triangle, [](float number) { return std::isfinite(number); }))
      _triangles.push_back(triangle);
  }

  const VisSGVisitorContext* _context = nullptr;
  std::vector<Triangle> _triangles;
};

// The triangles of a cube are the slice of _met from first, count long. Octant 19 is child 3 of
// cube 2, as 19 / 8 is 2 and 19 % 8 is 3.
struct Cube {
  float center[3];
  size_t first, count;  // of the triangles that meet it
  size_t octant;        // of the level before, eight for each cube
};

// Refines all cubes of a level at once.
class Refinement {
 public:
  Refinement(const std::vector<Triangle>& triangles, const Cube& root, float halfSize)
      : _triangles(triangles), _cubes{root}, _halfSize(halfSize) {
    _met.resize(triangles.size());
    // The root cube starts with every triangle.
    for (size_t i = 0; i < _met.size(); ++i) _met[i] = static_cast<uint32_t>(i);
  }

  float GetEdge() const { return 2 * _halfSize; }

  // Null when there would be too many cubes.
  _QORVizOctreeLevel* AddLevel() {
    // The limits are 4194304 cubes and 33554432 meetings. Workers add to the counts after each
    // cube, so they may overshoot a little before they stop.
    constexpr size_t MostCubes = size_t{1} << 22, MostMeetings = size_t{1} << 25, MostParts = 64;
    struct Part {
      std::vector<Cube> cubes;
      std::vector<uint32_t> met;
    };
    const size_t octantCount = 8 * _cubes.size();
    std::vector<Part> parts(std::min(octantCount, MostParts));
    std::atomic<size_t> cubeCount = 0, meetingCount = 0;
    const auto isTooMuch = [&] { return cubeCount > MostCubes || meetingCount > MostMeetings; };
    QORParallelFor(parts.size(), [&](size_t i) {
      // The end of one part is the start of the next, so no octant is lost or doubled: 800 octants
      // in 64 parts give 0 to 12, then 12 to 25.
      const size_t end = octantCount * (i + 1) / parts.size();
      for (size_t octant = octantCount * i / parts.size(); octant < end && !isTooMuch(); ++octant) {
        const Cube cube = MakeCube(octant, parts[i].met);
        if (cube.count == 0) continue;
        parts[i].cubes.push_back(cube);
        ++cubeCount, meetingCount += cube.count;
      }
    });
    // Leaves before _cubes and _met are touched, so a refused level changes nothing.
    if (isTooMuch()) return nullptr;

    auto* const level = new _QORVizOctreeLevel;
    level->size = static_cast<uint32_t>(_cubes.size());
    // The parentheses set the bytes to zero, which the bits below rely on.
    level->bytes = new uint8_t[_cubes.size()]();
    _cubes.clear();
    _met.clear();
    // Joining the parts in order keeps the cubes sorted by octant, however the threads ran. The
    // next level's octants count on this order.
    for (const Part& part : parts) {
      for (Cube cube : part.cubes) {
        level->bytes[cube.octant / 8] |= 1 << cube.octant % 8;
        // Until now first counted within its own part. If 10 numbers are already joined, 4 becomes
        // 14; so the part's own numbers may be appended only after this loop.
        cube.first += _met.size();
        _cubes.push_back(cube);
      }
      _met.insert(_met.end(), part.met.begin(), part.met.end());
    }
    // Halved only now, because MakeCube needs the half size of the parents.
    _halfSize /= 2;
    return level;
  }

 private:
  Cube MakeCube(size_t octant, std::vector<uint32_t>& met) const {
    constexpr float axes[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
    const Cube& parent = _cubes[octant / 8];
    Cube cube{{}, met.size(), 0, octant};
    float halfSize = 0;
    QORVizOctree::ComputeChildPosition(octant % 8, parent.center, _halfSize, cube.center, halfSize);
    const float halfSizes[3] = {halfSize, halfSize, halfSize};
    // A child lies inside its parent, so only the parent's triangles can meet it.
    for (size_t i = parent.first; i < parent.first + parent.count; ++i) {
      const Triangle& triangle = _triangles[_met[i]];
      if (!LiesBeside(triangle, cube.center, halfSize) &&
          QORIntersectTriangleBox(cube.center, axes, halfSizes, triangle.data(), nullptr, 0))
        met.push_back(_met[i]);
    }
    cube.count = met.size() - cube.first;
    return cube;
  }

  // Most do, and it is quickly told.
  static bool LiesBeside(const Triangle& triangle, const float* center, float halfSize) {
    for (size_t axis = 0; axis < 3; ++axis) {
      const auto [low, high] = std::minmax({triangle[axis], triangle[axis + 3], triangle[axis + 6]});
      // Touching a side is not beside: around center 0 with half size 1, a lowest x of 1 goes on
      // to the exact test and 1.5 does not.
      if (low - center[axis] > halfSize || high - center[axis] < -halfSize) return true;
    }
    return false;
  }

  // Not a copy, so the caller's vector must outlive this and stay unchanged.
  const std::vector<Triangle>& _triangles;
  std::vector<Cube> _cubes;
  std::vector<uint32_t> _met;  // numbers of triangles, cube by cube
  float _halfSize;
};

}  // namespace

extern "C" QOR_EXPORT QORVizVoxelRep* QORVizGenerateVoxelsImpl(QORRep* rep, float value) {
  // Written as a negation so that NaN is refused too.
  if (!rep || !rep->GetIVisSGNode() || !(value > 0)) return nullptr;
  const std::vector<Triangle> triangles = TriangleCollector::Collect(*rep);
  if (triangles.empty()) return nullptr;
  QORExtent extent;
  for (const Triangle& triangle : triangles)
    for (int i = 0; i < 9; i += 3) extent.Add(QORMathPoint(triangle[i], triangle[i + 1], triangle[i + 2]));
  const QORMathVector size = extent.max - extent.min;
  const QORMathPointf center(extent.min + size * 0.5);
  const Cube root{{center.x, center.y, center.z}, 0, triangles.size(), 0};
  auto halfSize = static_cast<float>(std::max({size.x, size.y, size.z}) / 2);
  // What lies on the border belongs to the cube.
  constexpr float Margin = 1 + 1e-5f;
  // The lower bound gives a single point a cube of edge value, which then needs no level.
  halfSize = std::max(halfSize * Margin, value / 2);

  constexpr int MostLevels = 24;  // floats tell no finer ones apart
  Refinement refinement(triangles, root, halfSize);
  QORVizPtrList<_QORVizOctreeLevel> levels;
  // With a longest side of 8 and a value of 1, the margin makes the edge 8.00008; three halvings
  // leave 1.00001, still above 1, so there are four levels.
  while (refinement.GetEdge() > value && levels.Size() < MostLevels) {
    _QORVizOctreeLevel* const level = refinement.AddLevel();
    // The coarser levels already built are still used.
    if (!level) break;
    levels.AppendItem(level);
  }
  // Refinement halved its own copy, so halfSize is still that of the root.
  return QORVizVoxelRep::CreateRep(center, halfSize, levels);
}

namespace {

[[gnu::constructor]] void RegisterGenerator() {
  QORRegisterEntryPoint(Library, Entry, reinterpret_cast<void*>(QORVizGenerateVoxelsImpl));
}

}  // namespace

QORVizVoxelRep* QORVizGenerateVoxels(QORRep* rep, float value) {
  const QORLibraryHandler* const handler = QORGetEntryPoint(Library, Entry, nullptr, 1, 1, 0);
  // The cast goes unchecked, so Generator must keep the signature of QORVizGenerateVoxelsImpl.
  // Without a handler the result is null.
  return handler ? reinterpret_cast<Generator*>(handler->EntryPoint)(rep, value) : nullptr;
}
