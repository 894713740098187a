/*
 * Measures single primitives and merges the findings into the boxes of a render. Execute takes the
 * shared boxes, evaluates on private copies without the lock, and merges again. Surfaces are
 * measured by vertex, or by clipped triangle where there are filters, and widen both boxes;
 * markers widen only _box.
 */
#include "bounds/vBoundingBoxCommands.h"

#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DMarkerGP.h"

namespace {

// Packed faces count without atomics, and several renders may measure one scene.
constinit std::mutex packedFaceCounts;

}  // namespace

void vBoundingBoxResults::Exchange(QORExtent& otherBox, QORExtent& otherBox3D) {
  const std::scoped_lock lock(mutex);
  // Adding comes before copying back, or the caller's findings would be overwritten. Boxes only
  // grow here, so the order in which commands arrive does not matter.
  box.Add(otherBox), box3D.Add(otherBox3D);
  otherBox = box, otherBox3D = box3D;
}

void vBoundingBoxDrawBase::Execute(vBoundingBoxResults& results) {
  results.Exchange(_box, _box3D);
  Evaluate();
  results.Exchange(_box, _box3D);
}

void vBoundingBoxDrawBase::AddSurface(const QORExtent& extent) {
  // A triangle that was clipped away arrives as an empty extent, which is not finite and is
  // dropped.
  if (extent.IsFinite()) _box.Add(extent), _box3D.Add(extent);
}

void vBoundingBoxDrawBase::EvaluateSurface(const QORMeasuredSurface& surface) {
  _setting.filters ? EvaluateTriangles(surface) : EvaluateVertices(surface);
}

void vBoundingBoxDrawBase::EvaluateVertices(const QORMeasuredSurface& surface) {
  AddSurface(surface.GetExtent(_setting.matrix));
}

void vBoundingBoxDrawBase::EvaluateTriangles(const QORMeasuredSurface& surface) {
  vBoundingBoxFilterStack::WorkSpace space;
  surface.ForEachTriangle([&](auto... points) {
    const QORMathPoint corners[] = {_setting.matrix * QORMathPoint(points)...};
    QORExtent whole;
    for (const QORMathPoint& corner : corners) whole.Add(corner);
    // Clipping can only shrink a triangle, so one whose box is already held needs no cut: with x
    // known from 0 to 10, one from 2 to 3 adds nothing there. A single corner that is not finite
    // drops the whole triangle.
    if (!HoldsSurface(whole) &&
        std::ranges::all_of(corners, [](const auto& p) { return QORExtent::Of(p).IsFinite(); }))
      AddSurface(_setting.filters->ClipTriangle(corners, space));
  });
}

void vBoundingBoxDrawBase::EvaluateMarkers(const float* points, size_t count) {
  for (size_t i = 0; i < count; ++i) {
    const QORExtent placed = QORExtent::Of(_setting.matrix * QORMathPoint(points + 3 * i));
    // The filters are asked last, as they cost most. _box grows within the loop, so later points
    // inside it skip them.
    if (!_box.Holds(placed) && placed.IsFinite() &&
        !(_setting.filters && _setting.filters->IsPointFiltered(placed.min)))
      _box.Add(placed);
  }
}

vBoundingBoxCmd_Draw3DFace::vBoundingBoxCmd_Draw3DFace(const Setting& setting, QOR3DFaceGP& face,
                                                       const QORExtent& bounds)
    : vBoundingBoxDrawBase(setting), _face(QORHold(&face)), _surface(face), _bounds(bounds) {}

vBoundingBoxCmd_Draw3DFace::~vBoundingBoxCmd_Draw3DFace() = default;

void vBoundingBoxCmd_Draw3DFace::Evaluate() {
  // Empty bounds would count as held by any box, because their infinities pass every comparison in
  // Holds. So bounds that are not finite lead to measuring the face.
  if (!_bounds.IsFinite() || !HoldsSurface(_bounds)) EvaluateSurface(_surface);
}

vBoundingBoxCmd_QORViz3DFace::vBoundingBoxCmd_QORViz3DFace(const Setting& setting, QORViz3DFace& face,
                                                           QORVizVertexBuffer& buffer)
    : vBoundingBoxDrawBase(setting), _face(face), _buffer(QORHold(&buffer)), _surface(&face, &buffer) {
  const std::scoped_lock lock(packedFaceCounts);
  _face.AddRef();
}

vBoundingBoxCmd_QORViz3DFace::~vBoundingBoxCmd_QORViz3DFace() {
  // Must be the same lock as in the constructor, since the count is not atomic.
  const std::scoped_lock lock(packedFaceCounts);
  _face.Release();
}

vBoundingBoxCmd_Draw3DMarker::vBoundingBoxCmd_Draw3DMarker(const Setting& setting, QOR3DMarkerGP& marker)
    : vBoundingBoxDrawBase(setting), _marker(QORHold(&marker)) {}

vBoundingBoxCmd_Draw3DMarker::~vBoundingBoxCmd_Draw3DMarker() = default;

void vBoundingBoxCmd_Draw3DMarker::Evaluate() {
  const float* points;
  int count;
  QORSymbolType symbol;
  _marker->GetReadOnly(&points, &count, &symbol);
  if (points && count > 0) EvaluateMarkers(points, count);
}
