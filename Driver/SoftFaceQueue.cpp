/*
 * Holds faces with the model and look that were set when they came, and draws them together. Add
 * registers the queue with the raster, and Finish empties it when asked from outside, when too
 * much waits, or on destruction. A small load is drawn on the calling thread. A large one is split
 * by Spread into groups that DrawFaces sorts in parallel, and the bands made of them are then
 * painted.
 */
#include "SoftFaceQueue.h"

#include "threading/QORParallelFor.h"

namespace {

// In triangles: what is worth the effort, what one processor takes at a time, and what waits at
// most. The more waits, the less is known of what hides it.
constexpr size_t LeastWork = 1 << 14, GroupWork = 1 << 13, MostWork = 1 << 19;
constexpr size_t MostFaces = 1 << 14;

}  // namespace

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
  // Faces that follow each other under one model share an entry. They keep its index, which stays
  // right when the vector grows.
  if (_models.empty() || _modelNumber != _geometry.GetModelNumber()) {
    _modelNumber = _geometry.GetModelNumber();
    _models.push_back(_geometry.GetModel());
  }
  _faces.push_back({&buffer, shape, _geometry.GetFaceLook(), _models.size() - 1, work});
  _work += work;
  if (_work >= MostWork || _faces.size() == MostFaces) Finish();
}

void SoftFaceQueue::Finish() {
  // Comes before the drawing, so that the raster has no waiting queue to call back meanwhile.
  _raster.SetWaiting(nullptr);
  if (_work >= LeastWork)
    Spread();
  else if (!_faces.empty())
    DrawFaces(0, _faces.size(), nullptr);
  _faces.clear();
  _models.clear();
  _work = 0;
}

void SoftFaceQueue::DrawFaces(size_t first, size_t last, SoftBands::Group* group) {
  SoftGeometry& geometry = _workers.local().geometry;
  geometry.SetViewOf(_geometry);
  geometry.SetTaker(group);
  // This is no valid index, so the first face sets its model in any case.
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
  std::vector<size_t> firstFaces;
  // Starts full, so that the first face opens a group. Faces of 5000, 5000 and 3000 make two
  // groups: the second face joins at 5000, the third finds 10000 and opens the next.
  for (size_t i = 0, work = GroupWork; i != _faces.size(); ++i) {
    if (work >= GroupWork) {
      firstFaces.push_back(i);
      work = 0;
    }
    work += _faces[i].work;
  }
  if (_groups.size() < firstFaces.size()) _groups.resize(firstFaces.size());
  const std::span groups(_groups.data(), firstFaces.size());
  // The end of the last group, which is read as firstFaces[i + 1].
  firstFaces.push_back(_faces.size());
  QORParallelFor(groups.size(), [&](size_t i) {
    groups[i].Begin(_raster);
    DrawFaces(firstFaces[i], firstFaces[i + 1], &groups[i]);
  });
  SoftBands::Draw(_raster, groups, [this] {
    // Each painter remembers its last face and looks up shades only when the face changes.
    return [ this, &shades = _workers.local().shades, face = SoftBands::NoFace,
             paint = SoftRaster::Paint() ](const SoftBands::Triangle& triangle) mutable -> const auto& {
      if (face != triangle.face) {
        face = triangle.face;
        paint.shades = face == SoftBands::NoFace ? nullptr : shades.Get(_faces[face].look.surface);
      }
      paint.color = triangle.color;
      return paint;
    };
  });
}
