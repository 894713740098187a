// How the driver draws UV primitives: refined for each frame, where their rep asks for it.
#include "SoftDrawRender.h"
#include "surfacic/QORRefinementEngine.h"
#include "surfacic/QORVizUVShapePrimitives.h"
#include "viewpoint/QOR3DViewpoint.h"

using Engine = QORRefinementEngine;

namespace {

QORViz3DFaceView GetView(const Engine::_MeshCBData_& mesh) {
  QORViz3DFaceView view;
  view.indices[view.Triangles] = mesh.indices;
  view.count[view.Triangles] = mesh.triangleCount;
  view.indexType = mesh.indexType;
  view.packed = true;
  return view;
}

}  // namespace

void SoftDrawRender::DrawQORVizUV3DFace(QORVizUV3DFace* face) {
  const auto draw = [this](const Engine::_MeshCBData_& mesh) {
    const QORViz3DFaceView view = GetView(mesh);
    Prepare();
    const SoftCoordinates coordinates =
        mesh.textures ? SoftCoordinates{mesh.textures, 3, mesh.vertexCount} : SoftCoordinates();
    _geometry.DrawFace(mesh.vertices, mesh.vertexCount, mesh.normals, mesh.vertexCount, view,
                       _shading.GetShader(coordinates).get());
    if (_caps.IsGathering()) _caps.AddFace(mesh.vertices, mesh.vertexCount, view);
  };
  QORVizVertexBuffer* const own = face->GetVertexBuffer();
  if (!_refinement || !Engine::Refine(face, own ? own : GetCurrentVertexBuffer(), _quality, draw))
    DrawQORViz3DFace(face);
}

// The faces of one rep come between two calls; what they make together is drawn at its end.
void SoftDrawRender::ActivateOutlineComputation(unsigned on) {
  if (!on && _outlineBuilder) {
    const float* points;
    const void* const* tags;
    int count;
    _outlineBuilder->ComputeOutlines();
    _outlineBuilder->GetOutlines(points, count, tags);
    if (count != 0) ImmediateDraw3DLine(points, 2 * count, QORLineSegments, TessNone);
  }
  _outlineBuilder.reset();
}

void SoftDrawRender::DrawQORVizUV3DFace_Outline(QORVizUV3DFace* face, QOR3DViewpoint*, QOR3DViewport*) {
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
