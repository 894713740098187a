// How the driver draws UV primitives: refined for each frame, where their rep asks for it.
#include <algorithm>
#include <memory>

#include "SoftDrawQueue.h"
#include "SoftDrawRender.h"
#include "surfacic/QORRefinementEngine.h"
#include "surfacic/QORVizUVShapePrimitives.h"
#include "viewpoint/QOR3DViewpoint.h"

using Engine = QORRefinementEngine;

namespace {

// Points the view straight at the engine's indices without copying, so it lasts no longer than the
// mesh it was made from.
QORViz3DFaceView GetView(const Engine::_MeshCBData_& mesh) {
  QORViz3DFaceView view;
  view.indices[view.Triangles] = mesh.indices;
  view.count[view.Triangles] = mesh.triangleCount;
  view.indexType = mesh.indexType;
  view.packed = true;
  return view;
}

// What the engine makes is valid during the callback only.
class RefinedMesh : public SoftMesh {
 public:
  // Lays positions, normals and texture coordinates end to end in _floats, each 3 * pointCount
  // long. With 4 vertices, length is 12, so normals start at float 12 and coordinates at 24. The
  // offsets count on positions and normals being present; only textures may be null.
  explicit RefinedMesh(const Engine::_MeshCBData_& mesh) {
    pointCount = normalCount = mesh.vertexCount;
    const size_t length = 3 * pointCount;
    _floats.reserve(3 * length);
    for (const float* const array : {mesh.vertices, mesh.normals, mesh.textures})
      if (array) _floats.insert(_floats.end(), array, array + length);
    points = _floats.data();
    normals = points + length;
    if (mesh.textures) coordinates = {normals + length, 3, pointCount};

    const QORViz3DFaceView view = GetView(mesh);
    // Indices are copied out as 32 bits whatever type the engine used, so that the face refers to
    // memory of this object.
    _corners.resize(view.GetIndexCount());
    for (unsigned i = 0; i < _corners.size(); ++i) _corners[i] = view.At(view.Triangles, i);
    face.packed = true;
    face.indices[face.Triangles] = _corners.data();
    face.count[face.Triangles] = mesh.triangleCount;
  }

  SoftCoordinates coordinates;

 private:
  // The pointers in points, normals, coordinates and face lead into these two vectors, which must
  // stay unchanged after construction.
  std::vector<float> _floats;
  std::vector<uint32_t> _corners;
};

}  // namespace

// What can't be refined is drawn as it is.
void SoftDrawRender::DrawQORVizUV3DFace(QORVizUV3DFace* face) {
  QORVizVertexBuffer* const own = face->GetVertexBuffer();
  QORVizVertexBuffer* const buffer = own ? own : GetCurrentVertexBuffer();
  if (!_refinement || !buffer) return DrawQORViz3DFace(face);
  Prepare();
  // Queues a way to make the mesh instead of the mesh. The lambda captures nothing and takes what
  // it needs from source. Caps and shaders rule this path out, as they need the refined points or
  // coordinates at once.
  if (face == _record && !_caps.IsGathering() && !_shading.HasShaders()) {
    const auto make = [](const SoftDrawQueue::Source& source) -> SoftDrawQueue::Mesh {
      auto* const face = static_cast<QORVizUV3DFace*>(const_cast<void*>(source.primitive));
      auto* const buffer = const_cast<QORVizVertexBuffer*>(source.buffer);
      SoftDrawQueue::Mesh mesh;
      const auto take = [&](const Engine::_MeshCBData_& refined) {
        mesh = std::make_shared<RefinedMesh>(refined);
      };
      // Refine fills mesh through take before it returns. If it refuses, the face's unrefined
      // triangles stand in; null means that there is no view of those either.
      if (Engine::Refine(face, buffer, source.detail, take)) return mesh;
      QORViz3DFaceView view;
      if (!face->GetView(view)) return nullptr;
      return std::make_shared<SoftMesh>(SoftMesh::Borrow(*buffer, view));
    };
    // With _quality 8, a UV quality of 2 and 300 from GetNVert, the estimate is 4 * 300 / 3 = 400
    // triangles. The cap comes before the conversion to an integer, which drops fractions.
    const float steps = std::max(_quality / QORVizGetUVQuality(), 1.0f);  // for each triangle
    constexpr float MostSteps = 256;
    return _queue.AddFace({make, face, buffer->GetVerticesReadOnly(), buffer, _quality},
                          static_cast<size_t>(std::min(steps, MostSteps)) * face->GetNVert() / 3);
  }
  const auto draw = [this](const Engine::_MeshCBData_& refined) {
    const auto mesh = std::make_shared<RefinedMesh>(refined);
    if (_caps.IsGathering()) _caps.AddFace(mesh->points, mesh->pointCount, mesh->face);
    _queue.AddFace(mesh, _shading.GetShader(mesh->coordinates));
  };
  if (!Engine::Refine(face, buffer, _quality, draw)) DrawQORViz3DFace(face);
}

// The faces of one rep come between two calls; what they make together is drawn at its end.
void SoftDrawRender::ActivateOutlineComputation(unsigned on) {
  // Either kind of call ends the current builder, but only one with zero draws its lines first.
  if (!on && _outlineBuilder) {
    const float* points;
    const void* const* tags;
    int count;
    _outlineBuilder->ComputeOutlines();
    _outlineBuilder->GetOutlines(points, count, tags);
    // The count is in segments while the draw call takes points: 3 segments are 6 points.
    if (count != 0) ImmediateDraw3DLine(points, 2 * count, QORLineSegments, TessNone);
  }
  _outlineBuilder.reset();
}

void SoftDrawRender::DrawQORVizUV3DFace_Outline(QORVizUV3DFace* face, QOR3DViewpoint*, QOR3DViewport*) {
  // The first face makes the builder and sets its view for those that follow. If MoveView fails,
  // this face is left out and the next one tries again.
  if (!_outlineBuilder) {
    if (!MoveView()) return;
    _outlineBuilder = std::make_unique<QOROutlineBuilder>();
    _outlineBuilder->SetView(*this, static_cast<QOR3DViewpoint&>(*_movedView.viewpoint));
  }
  QORVizVertexBuffer* const own = face->GetVertexBuffer();
  QORVizVertexBuffer* const buffer = own ? own : GetCurrentVertexBuffer();
  const auto add = [&](const Engine::_MeshCBData_& mesh) {
    _outlineBuilder->AddTesselation(mesh.vertices, mesh.vertexCount, GetView(mesh), face);
  };
  QORViz3DFaceView view;
  if ((!_refinement || !Engine::Refine(face, buffer, _quality, add)) && buffer && face->GetView(view))
    _outlineBuilder->AddTesselation(buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices(), view, face);
}

void SoftDrawRender::DrawQORVizUV3DEdge(QORVizUV3DEdge* edge) {
  const auto draw = [this](const Engine::BarsCBData& bars) {
    ImmediateDraw3DLine(bars.vertices, static_cast<int>(bars.vertexCount), bars.kind, TessNone);
  };
  // Merged edges are single segments.
  if (dynamic_cast<QORVizUV3DStdEdgeVBO*>(edge)) {
    const float* const points = edge->GetVertexBuffer()->GetVerticesReadOnly();
    // These are indices into the vertices, two to a segment: {4, 7} copies floats 12 to 14 and 21
    // to 23, one line of two points.
    const std::vector<unsigned> ends = edge->GetVerticesInFace(nullptr);
    std::vector<float> segments;
    for (size_t i = 0; points && i < ends.size(); ++i)
      segments.insert(segments.end(), points + size_t{3} * ends[i], points + size_t{3} * ends[i] + 3);
    return ImmediateDraw3DLine(segments.data(), static_cast<int>(segments.size() / 3), QORLineSegments,
                               TessNone);
  }
  if (!_refinement || edge->IsSeam() || !Engine::Refine(edge, GetCurrentVertexBuffer(), _quality, draw))
    DrawQORViz3DEdge(edge);
}

void SoftDrawRender::DrawQORVizUV3DLine(QORVizUV3DLine* line) {
  const auto draw = [this](const Engine::BarsCBData& bars) {
    ImmediateDraw3DLine(bars.vertices, static_cast<int>(bars.vertexCount), bars.kind, TessNone);
  };
  if (!_refinement || !Engine::Refine(line, _quality, draw)) DrawQORViz3DLine(line);
}
