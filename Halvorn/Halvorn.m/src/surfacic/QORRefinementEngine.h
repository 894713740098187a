#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QOR3DViewpoint;
class QOR3DViewport;
class QORVizUV3DEdge;
class QORVizUV3DFace;
class QORVizUV3DLine;
class QORVizVertexBuffer;

// How many pixels a refined body may be off; 4 at first. It is to be changed between frames.
QOR_EXPORT float QORVizGetUVQuality();
QOR_EXPORT void QORVizSetUVQuality(float quality);
// They halve and double it, and fail from 1 and 32 on.
QOR_EXPORT HRESULT QORVizIncreaseUVQuality();
QOR_EXPORT HRESULT QORVizDecreaseUVQuality();

// Refines one UV primitive at a time for a render, and hands the result to a callback, during which it is
// valid. The error falls with the square of the steps, of which each segment gets as many, 16 at most, as
// bring quality / scale down to the UV quality. After a failure the render takes the primitive as it is.
class QOR_EXPORT QORRefinementEngine {
 public:
  // Indices are vertex numbers of 8, 16 or 32 bits (types 0, 1, 2); all arrays have three floats a vertex.
  struct _MeshCBData_ {
    unsigned triangleCount;
    const void* indices;
    unsigned indexType;
    const float* vertices;
    unsigned vertexCount;
    const float* normals;
    const float* textures;  // may be null
  };
  struct BarsCBData {
    unsigned vertexCount;
    const void* indices;  // null: the vertices in their order
    unsigned indexType;
    const float* vertices;
    int kind;  // a QORLineKind
  };
  using MeshCallback = void (*)(void* context, _MeshCBData_& mesh);
  using BarsCallback = void (*)(void* context, BarsCBData& bars);
  enum Type : int { Canonical = 0 };

  virtual HRESULT RefineLine(QORVizUV3DLine* line) = 0;
  virtual HRESULT RefineEdge(QORVizUV3DEdge* edge, QORVizVertexBuffer* buffer) = 0;
  virtual HRESULT RefineFace(QORVizUV3DFace* face, QORVizVertexBuffer* buffer) = 0;

  // That of the calling thread, which keeps it alive; null for another type.
  static QORRefinementEngine* GetEngine(int type, int safety);
  void Release() {}

  void SetQuality(float quality) { _quality = quality; }
  void SetScale(float scale) { _scale = scale; }
  void SetViewpoint(QOR3DViewpoint* viewpoint) { _viewpoint = viewpoint; }
  void SetViewport(QOR3DViewport* viewport) { _viewport = viewport; }
  void SetMeshCallback(MeshCallback callback, void* context) { _onMesh = callback, _meshContext = context; }
  void SetBarsCallback(BarsCallback callback, void* context) { _onBars = callback, _barsContext = context; }

  // For renders, whose quality is in pixels: whether the action has got the refined primitive.
  template <class Action>
  static bool Refine(QORVizUV3DFace* face, QORVizVertexBuffer* buffer, float pixels, Action action) {
    QORRefinementEngine& engine = Prepare(pixels);
    engine.SetMeshCallback(Call<Action, _MeshCBData_>, &action);
    return SUCCEEDED(engine.RefineFace(face, buffer));
  }
  template <class Action>
  static bool Refine(QORVizUV3DEdge* edge, QORVizVertexBuffer* buffer, float pixels, Action action) {
    QORRefinementEngine& engine = Prepare(pixels);
    engine.SetBarsCallback(Call<Action, BarsCBData>, &action);
    return SUCCEEDED(engine.RefineEdge(edge, buffer));
  }
  template <class Action>
  static bool Refine(QORVizUV3DLine* line, float pixels, Action action) {
    QORRefinementEngine& engine = Prepare(pixels);
    engine.SetBarsCallback(Call<Action, BarsCBData>, &action);
    return SUCCEEDED(engine.RefineLine(line));
  }

 protected:
  ~QORRefinementEngine() = default;

  float _quality = 0, _scale = 1;
  QOR3DViewpoint* _viewpoint = nullptr;
  QOR3DViewport* _viewport = nullptr;
  MeshCallback _onMesh = nullptr;
  BarsCallback _onBars = nullptr;
  void *_meshContext = nullptr, *_barsContext = nullptr;

 private:
  static QORRefinementEngine& Prepare(float pixels);
  template <class Action, class Data>
  static void Call(void* action, Data& data) {
    (*static_cast<Action*>(action))(data);
  }
};
