#include "SoftFaceQueue.h"

#include <algorithm>
#include <array>

#include "threading/QORParallelFor.h"

namespace {

// In triangles: what is worth the effort, what one processor takes at a time, and what waits at
// most. The more waits, the less is known of what hides it.
constexpr size_t LeastWork = 1 << 14, GroupWork = 1 << 13, MostWork = 1 << 19;
constexpr size_t MostFaces = 1 << 14;

constexpr int MostBands = 64;

int GetBandHeight(const SoftRaster& raster) {
  constexpr int LeastHeight = 8;
  return std::max((raster.GetHeight() + MostBands - 1) / MostBands, LeastHeight);
}

}  // namespace

// Neighbours in the queue, and what may show of them.
class SoftFaceQueue::Group final : public SoftGeometry::Taker {
 public:
  struct Triangle {
    SoftRaster::Vertex a, b, c;
    uint32_t color;
    uint32_t face;  // whose surface gives the shades; NoFace for the colour
  };
  static constexpr uint32_t NoFace = 0xFFFFFFFF;

  void Begin(const SoftRaster& raster, size_t firstFace) {
    first = firstFace;
    triangles.clear();
    for (auto& band : bands) band.clear();
    _raster = &raster;
    _bandHeight = GetBandHeight(raster);
  }
  void Take(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b, const SoftRaster::Vertex& c,
            const SoftRaster::Paint& paint) override {
    if (!_raster->MayShow(a, b, c)) return;
    const auto number = static_cast<uint32_t>(triangles.size());
    triangles.push_back({a, b, c, paint.color, paint.shades ? face : NoFace});
    const int lastRow = _raster->GetHeight() - 1;
    const int top = std::clamp(std::min({a.GetRow(), b.GetRow(), c.GetRow()}), 0, lastRow);
    const int bottom = std::clamp(std::max({a.GetRow(), b.GetRow(), c.GetRow()}), 0, lastRow);
    for (int band = top / _bandHeight; band <= bottom / _bandHeight; ++band) bands[band].push_back(number);
  }

  size_t first = 0, last = 0;  // faces; the last one is outside
  uint32_t face = 0;           // at hand
  std::vector<Triangle> triangles;
  std::array<std::vector<uint32_t>, MostBands> bands;  // their numbers

 private:
  const SoftRaster* _raster = nullptr;
  int _bandHeight = 0;
};

SoftFaceQueue::SoftFaceQueue(SoftRaster& raster, const SoftGeometry& geometry)
    : _raster(raster), _geometry(geometry), _workers([&raster] {
        return Worker{SoftGeometry(raster), {}};
      }) {}

SoftFaceQueue::~SoftFaceQueue() {
  Finish();
}

void SoftFaceQueue::Add(const QORVizVertexBuffer& buffer, const QORViz3DFaceView& face) {
  Add(buffer, face, face.GetIndexCount() / 3 + 1);
}

// A run may be longer than what one processor takes at a time.
void SoftFaceQueue::Add(const QORVizVertexBuffer& buffer, SoftTriangleRun run) {
  while (!run.indices.empty()) {
    const SoftTriangleRun part = run.TakeFirst(3 * GroupWork);
    Add(buffer, part, part.indices.size() / 3 + 1);
  }
}

void SoftFaceQueue::Add(const QORVizVertexBuffer& buffer, const Shape& shape, size_t work) {
  if (_faces.empty()) _raster.SetWaiting(this);
  if (_models.empty() || _modelNumber != _geometry.GetModelNumber()) {
    _modelNumber = _geometry.GetModelNumber();
    _models.push_back(_geometry.GetModel());
  }
  _faces.push_back({&buffer, shape, _geometry.GetFaceLook(), _models.size() - 1, work});
  _work += work;
  if (_work >= MostWork || _faces.size() == MostFaces) Finish();
}

void SoftFaceQueue::Finish() {
  _raster.SetWaiting(nullptr);
  if (_work >= LeastWork)
    Spread();
  else if (!_faces.empty())
    DrawFaces(0, _faces.size(), nullptr);
  _faces.clear();
  _models.clear();
  _work = 0;
}

void SoftFaceQueue::DrawFaces(size_t first, size_t last, Group* group) {
  SoftGeometry& geometry = _workers.local().geometry;
  geometry.SetViewOf(_geometry);
  geometry.SetTaker(group);
  size_t model = _models.size();
  for (size_t i = first; i != last; ++i) {
    const Face& face = _faces[i];
    if (model != face.model) geometry.SetModel(_models[model = face.model]);
    if (geometry.IsHidden(*face.buffer, false)) continue;
    if (group) group->face = static_cast<uint32_t>(i);
    geometry.SetFaceLook(face.look);
    std::visit([&](const auto& shape) { geometry.DrawFace(*face.buffer, shape); }, face.shape);
  }
}

void SoftFaceQueue::Spread() {
  size_t groupCount = 0;
  for (size_t i = 0, work = GroupWork; i != _faces.size(); ++i) {
    if (work >= GroupWork) {
      if (groupCount == _groups.size()) _groups.emplace_back();
      _groups[groupCount++].Begin(_raster, i);
      work = 0;
    }
    _groups[groupCount - 1].last = i + 1;
    work += _faces[i].work;
  }
  const std::span groups(_groups.data(), groupCount);
  QORParallelFor(groupCount, [&](size_t i) { DrawFaces(groups[i].first, groups[i].last, &groups[i]); });
  const int height = GetBandHeight(_raster);
  QORParallelFor((_raster.GetHeight() + height - 1) / height, [&](size_t band) {
    const int top = static_cast<int>(band) * height;
    DrawBand(groups, band, top, top + height);
  });
}

void SoftFaceQueue::DrawBand(std::span<const Group> groups, size_t band, int top, int bottom) {
  SoftShades& shades = _workers.local().shades;
  uint32_t face = Group::NoFace;
  SoftRaster::Paint paint;
  for (const Group& group : groups) {
    for (const uint32_t number : group.bands[band]) {
      const Group::Triangle& triangle = group.triangles[number];
      if (face != triangle.face) {
        face = triangle.face;
        paint.shades = face == Group::NoFace ? nullptr : shades.Get(_faces[face].look.surface);
      }
      paint.color = triangle.color;
      _raster.Triangle(triangle.a, triangle.b, triangle.c, paint, top, bottom);
    }
  }
}
