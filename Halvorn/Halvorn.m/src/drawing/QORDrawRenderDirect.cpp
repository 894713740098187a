// Primitives that compute what they draw for the current view.

#include <mutex>

#include "base/QORVisualizationScheduler.h"
#include "drawing/QORDrawRender.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "mesh/QORVizDynamicPrimitive.h"
#include "primitives/QORDynamicGP.h"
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
