// Primitives that compute what they draw for the current view, and those of the render engine.

#include <mutex>

#include "Engine/VisCore.h"
#include "base/QORVisualizationScheduler.h"
#include "drawing/QORDrawRender.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "mesh/QORVizDynamicPrimitive.h"
#include "primitives/QORDynamicGP.h"
#include "textures/VisPrimitive.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

constinit QORMutex QORDrawRender::_mutexDynamicGP(0, 1, 0);

class QORDrawRender::ViewChange {
 public:
  ViewChange(QORDrawRender& render, QORViewpoint& viewpoint, QORViewport& viewport)
      : _render(render),
        _viewpoint(render.GetUnmovedViewpoint()),
        _viewport(render.GetUnmovedViewport()),
        _pixelSize(render._pixelSize),
        _modelCulling(render._modelCulling),
        _modelSag(render._modelSag) {
    render.ChangeViewpoint(&viewpoint);
    render.ChangeViewport(&viewport);
    render.UpdateScale(viewpoint);
    const double scale = viewpoint.Is3D() ? static_cast<QOR3DViewpoint&>(viewpoint).GetMatrix().GetScaling()
                                          : static_cast<QOR2DViewpoint&>(viewpoint).GetMatrix().GetScaling();
    render._modelCulling = static_cast<float>(render._modelCulling * scale);
    render._modelSag = static_cast<float>(render._modelSag * scale);
  }
  ~ViewChange() {
    _render.ChangeViewpoint(_viewpoint);
    _render.ChangeViewport(_viewport);
    _render._pixelSize = _pixelSize;
    _render._modelCulling = _modelCulling;
    _render._modelSag = _modelSag;
  }
  ViewChange(const ViewChange&) = delete;
  ViewChange& operator=(const ViewChange&) = delete;

 private:
  QORDrawRender& _render;
  QORViewpoint* _viewpoint;
  QORViewport* _viewport;
  float _pixelSize, _modelCulling, _modelSag;
};

template <class Primitive>
void QORDrawRender::DrawImmediately(Primitive& primitive) {
  const QORVisualizationScheduler* const scheduler = QORVisualizationScheduler::GetInstance();
  std::unique_lock guard(_mutexDynamicGP, std::defer_lock);
  if (scheduler && scheduler->GetMultithreadFlag() != 0) guard.lock();
  primitive.ImmediateDraw(*this, GetViewpoint(), GetViewport());
}

void QORDrawRender::DrawDynamicGP(QORDynamicGP& gp) {
  DrawImmediately(gp);
}

void QORDrawRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) {
  DrawImmediately(primitive);
}

void QORDrawRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive, QORViewpoint* viewpoint,
                                               QORViewport* viewport) {
  if (!viewpoint || !viewport) return;
  const ViewChange change(*this, *viewpoint, *viewport);
  DrawQORVizDynamicPrimitive(primitive);
}

void QORDrawRender::DrawDynamicGP(QORDynamicGP& gp, QORViewpoint* viewpoint, QORViewport* viewport) {
  if (!viewpoint || !viewport) return;
  const ViewChange change(*this, *viewpoint, *viewport);
  DrawDynamicGP(gp);
}

void QORDrawRender::Draw2DGeometricText(QOR2DGeometricTextGP& gp, QORViewpoint* viewpoint,
                                        QORViewport* viewport) {
  if (!viewpoint || !viewport) return;
  const ViewChange change(*this, *viewpoint, *viewport);
  Draw2DGeometricText(gp);
}

void QORDrawRender::Draw2DArcCircle(QOR2DArcCircleGP& gp, QORViewpoint* viewpoint, QORViewport* viewport) {
  if (!viewpoint || !viewport) return;
  const ViewChange change(*this, *viewpoint, *viewport);
  Draw2DArcCircle(gp);
}

void QORDrawRender::Draw2DArcEllipse(QOR2DArcEllipseGP& gp, QORViewpoint* viewpoint, QORViewport* viewport) {
  if (!viewpoint || !viewport) return;
  const ViewChange change(*this, *viewpoint, *viewport);
  Draw2DArcEllipse(gp);
}

void QORDrawRender::DrawVisPrimitive(VisPrimitive& primitive) {
  BeginDrawVisPrimitive();
  VisVerticesDescription* vertices = nullptr;
  unsigned count = 0;
  bool goesOn = SUCCEEDED(primitive.GetVerticesDescription(vertices)) &&
                SUCCEEDED(primitive.GetNumberOfIndicesDescription(count)) &&
                SUCCEEDED(SetVisVerticesDescription(vertices));
  for (unsigned i = 0; goesOn && i < count; ++i) {
    VisIndicesDescription* indices = nullptr;
    unsigned type = 0;
    if (FAILED(primitive.RetrieveIndicesDescription(i, indices, type))) continue;
    if (!(type & _drawHints)) goesOn = DrawIndexSet(*vertices, indices, type);
    if (indices) indices->Release();
  }
  EndDrawVisPrimitive();
  if (vertices) vertices->Release();
}

bool QORDrawRender::DrawIndexSet(VisVerticesDescription& vertices, VisIndicesDescription* indices,
                                 unsigned type) {
  unsigned count = 0, multiplicity, offset;
  if (!indices && (FAILED(vertices.GetNumberOfComponents(count)) || count == 0)) return false;
  if (type == VisDrawType_Points) SetPointSpriteRenderingState();
  SetPrimitiveType(type);
  VisRawBuffer* buffer = nullptr;
  _VisDataType dataType;
  if (indices) {
    if (SUCCEEDED(SetVisIndicesDescription(indices)) &&
        SUCCEEDED(indices->GetIndices(buffer, count, dataType, offset)))
      DrawElements(count);
  } else {
    _VisVertexComponent component;
    _VisVerticesDescriptionCardinality cardinality;
    if (SUCCEEDED(
            vertices.GetComponent(0, component, buffer, count, multiplicity, dataType, offset, cardinality)))
      DrawArrays(count);
  }
  if (buffer) buffer->Release();
  if (type == VisDrawType_Points) UnsetPointSpriteRenderingState();
  return true;
}
