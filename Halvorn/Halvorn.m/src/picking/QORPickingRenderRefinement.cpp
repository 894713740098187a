// How the picking render tests UV primitives: refined as they are in the picture.
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "picking/QORPickingRender.h"
#include "surfacic/QORRefinementEngine.h"

using Engine = QORRefinementEngine;

void QORPickingRender::DrawQORVizUV3DFace(QORVizUV3DFace* face) {
  const auto test = [this](const Engine::_MeshCBData_& mesh) {
    bool hit = false;
    // This points into the mesh of the callback and must be null again afterwards. Hence the early
    // end below is a break and not a return.
    _vertexNormals = mesh.normals;
    for (unsigned i = 0; i < mesh.triangleCount; ++i) {
      // The offsets count floats, three to a vertex: index 7 becomes 21.
      for (unsigned k = 0; k < 3; ++k)
        _corners[k] = size_t{3} * QORVizIndices::Get(mesh.indices, mesh.indexType, 3 * i + k);
      const float *const a = mesh.vertices + _corners[0], *const b = mesh.vertices + _corners[1],
                         *const c = mesh.vertices + _corners[2];
      CutTriangle(a, b, c);
      if (!PickTriangle3D(a, b, c, nullptr, static_cast<int>(i))) continue;
      // Where triangles are picked one by one, each hit gets its own path at once; otherwise the
      // hits share one path, added after the loop.
      hit = !(_subSubElementsMode & Triangles);
      if (!hit) AddPickPath();
      if (StopsAfterFirstPick()) break;
    }
    _vertexNormals = nullptr;
    if (hit) AddPickPath();
  };
  if (_skipDepth) return;
  // The unrefined face is tested where refinement is off or Refine returns false.
  if (!_refinement || !Engine::Refine(face, GetCurrentVertexBuffer(), _quality, test)) DrawQORViz3DFace(face);
}

void QORPickingRender::DrawQORVizUV3DEdge(QORVizUV3DEdge* edge) {
  const auto draw = [this](const Engine::BarsCBData& bars) {
    ImmediateDraw3DLine(bars.vertices, static_cast<int>(bars.vertexCount), bars.kind, TessNone);
  };
  // Unlike a face, an edge under _skipDepth is not dropped here but goes on to DrawQORViz3DEdge.
  if (!_refinement || _skipDepth || !Engine::Refine(edge, GetCurrentVertexBuffer(), _quality, draw))
    DrawQORViz3DEdge(edge);
}

void QORPickingRender::DrawQORVizUV3DLine(QORVizUV3DLine* line) {
  const auto draw = [this](const Engine::BarsCBData& bars) {
    ImmediateDraw3DLine(bars.vertices, static_cast<int>(bars.vertexCount), bars.kind, TessNone);
  };
  if (!_refinement || !Engine::Refine(line, _quality, draw)) DrawQORViz3DLine(line);
}
