// How the driver draws UV primitives: refined for each frame, where their rep asks for it.
#include "SoftDrawRender.h"
#include "surfacic/QORRefinementEngine.h"
#include "surfacic/QORVizUVShapePrimitives.h"

using Engine = QORRefinementEngine;

void SoftDrawRender::DrawQORVizUV3DFace(QORVizUV3DFace* face) {
  const auto draw = [this](const Engine::_MeshCBData_& mesh) {
    QORViz3DFaceView view;
    view.indices[view.Triangles] = mesh.indices;
    view.count[view.Triangles] = mesh.triangleCount;
    view.indexType = mesh.indexType;
    view.packed = true;
    Prepare();
    const SoftCoordinates coordinates =
        mesh.textures ? SoftCoordinates{mesh.textures, 3, mesh.vertexCount} : SoftCoordinates();
    _geometry.DrawFace(mesh.vertices, mesh.vertexCount, mesh.normals, mesh.vertexCount, view,
                       _shading.GetShader(coordinates));
    if (_caps.IsGathering()) _caps.AddFace(mesh.vertices, mesh.vertexCount, view);
  };
  QORVizVertexBuffer* const own = face->GetVertexBuffer();
  if (!_refinement || !Engine::Refine(face, own ? own : GetCurrentVertexBuffer(), _quality, draw))
    DrawQORViz3DFace(face);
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
