/*
 * Turns UV lines, edges and faces into finer points or triangles and passes them to a callback.
 * The number of steps follows from the quality set on the engine and the UV quality that all
 * threads share. Each thread has one engine whose arrays are used again, so the next refinement on
 * that thread overwrites the last result. Quality and callback have to be set before a Refine
 * call, and Prepare brings the engine into a known state for that.
 */
#include "surfacic/QORRefinementEngine.h"

#include <atomic>
#include <cmath>

#include "mesh/QORVizUV3DPrimitives.h"
#include "mesh/QORVizVertexBuffer.h"
#include "surfacic/QORUVSubdivision.h"

namespace {

constinit std::atomic<float> uvQuality{4};

class CanonicalRefinementEngineImpl final : public QORRefinementEngine {
 public:
  HRESULT RefineLine(QORVizUV3DLine* line) override {
    const int steps = GetSteps();
    return line && steps && QORUVSubdivision::RefineLine(*line, steps, _points) ? SendBars() : E_NOTIMPL;
  }

  HRESULT RefineEdge(QORVizUV3DEdge* edge, QORVizVertexBuffer* buffer) override {
    const int steps = GetSteps();
    return edge && buffer && steps && QORUVSubdivision::RefineEdge(*edge, *buffer, steps, _points)
               ? SendBars()
               : E_NOTIMPL;
  }

  HRESULT RefineFace(QORVizUV3DFace* face, QORVizVertexBuffer* buffer) override {
    const int steps = GetSteps();
    if (!face || !buffer || !steps || !QORUVSubdivision::CanRefine(*face)) return E_NOTIMPL;
    // The callback is promised three floats a vertex, so texture coordinates of another size are
    // left out.
    const float* const textures =
        buffer->GetNumberOfTextureCoordinates() == 3 ? buffer->GetTexturesReadOnly() : nullptr;
    QORUVSubdivision::RefineFace(*face, *buffer, textures, steps, _mesh);
    if (!_onMesh || _mesh.points.empty()) return E_FAIL;
    // Points and normals are passed as plain floats from the first x on, which needs vectors of
    // three floats without gaps. Without points there would be no first one, hence the check
    // above.
    _MeshCBData_ data = {static_cast<unsigned>(_mesh.triangles.size() / 3),
                         _mesh.triangles.data(),
                         2,
                         &_mesh.points[0].x,
                         static_cast<unsigned>(_mesh.points.size()),
                         &_mesh.normals[0].x,
                         _mesh.textures.empty() ? nullptr : &_mesh.textures[0].x};
    _onMesh(_meshContext, data);
    return S_OK;
  }

 private:
  // 0 for a quality that is no number.
  int GetSteps() const {
    constexpr double Most = 16;
    if (!std::isfinite(_quality)) return 0;
    // At a UV quality of 4 and a scale of 1, a quality of 100 gives 5 steps, 10 gives 2 (1.58
    // rounded up), and 2000 gives 16 instead of 23.
    const double steps = std::ceil(std::sqrt(double{_quality} / (QORVizGetUVQuality() * _scale)));
    // Asked this way round, a root of a negative number, which is NaN, becomes 1 and never reaches
    // the cast.
    return static_cast<int>(steps > 1 ? std::min(steps, Most) : 1);
  }

  HRESULT SendBars() {
    if (!_onBars) return E_FAIL;
    // There must be at least one point here.
    BarsCBData data = {static_cast<unsigned>(_points.size()), nullptr, 2, &_points[0].x, QORLineOpen};
    _onBars(_barsContext, data);
    return S_OK;
  }

  QORUVSubdivision::Mesh _mesh;
  std::vector<QORMathPointf> _points;
};

}  // namespace

QORRefinementEngine* QORRefinementEngine::GetEngine(int type, int) {
  thread_local CanonicalRefinementEngineImpl engine;
  return type == Canonical ? &engine : nullptr;
}

QORRefinementEngine& QORRefinementEngine::Prepare(float pixels) {
  // Callbacks of an earlier use may point to an action that has left its caller's stack, so both
  // are cleared.
  QORRefinementEngine& engine = *GetEngine(Canonical, 0);
  engine.SetQuality(pixels);
  engine.SetScale(1);
  engine.SetMeshCallback(nullptr, nullptr);
  engine.SetBarsCallback(nullptr, nullptr);
  return engine;
}

float QORVizGetUVQuality() {
  return uvQuality;
}

void QORVizSetUVQuality(float quality) {
  uvQuality = quality;
}

HRESULT QORVizIncreaseUVQuality() {
  // A smaller number means a finer result: from 4 this succeeds twice, by way of 2 to 1.
  if (uvQuality <= 1) return E_FAIL;
  uvQuality = uvQuality / 2;
  return S_OK;
}

HRESULT QORVizDecreaseUVQuality() {
  if (uvQuality >= 32) return E_FAIL;
  uvQuality = uvQuality * 2;
  return S_OK;
}
