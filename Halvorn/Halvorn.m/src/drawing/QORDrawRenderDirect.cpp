// Primitives that compute what they draw for the current view, and those of the render engine.

#include <mutex>

#include "Engine/VisCore.h"
#include "System/QORCheck.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "drawing/QORDrawRender.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "mesh/QORVizDynamicPrimitive.h"
#include "primitives/QORDynamicGP.h"
#include "primitives/VisGPGPUPrimitive.h"
#include "textures/l_VisRawBuffer.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

// One mutex for all renders, not one each. It is constant initialised, so it is ready before
// constructors of static objects run.
constinit QORMutex QORDrawRender::_mutexDynamicGP(0, 1, 0);

// Puts another viewpoint and viewport in force for the length of a scope. The constructor saves
// five values of the render before it sets the new view, and the destructor puts them back, also
// when a draw throws.
class QORDrawRender::ViewChange {
 public:
  ViewChange(QORDrawRender& render, QORViewpoint& viewpoint, QORViewport& viewport)
      : _render(render),
        _viewpoint(render.GetViewpoint()),
        _viewport(render.GetViewport()),
        _pixelSize(render._pixelSize),
        _modelCulling(render._modelCulling),
        _modelSag(render._modelSag) {
    render.ChangeViewpoint(&viewpoint);
    render.ChangeViewport(&viewport);
    render.UpdateScale(viewpoint);
    // Is3D decides which cast is valid. The scaling multiplies the culling and sag values already
    // in force, so nested changes compound: a scale of 2 inside one of 3 turns a sag of 1 into 6.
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
  // A copy would restore the view a second time.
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
  // Held for the whole ImmediateDraw, so that one such primitive at a time draws in the process,
  // whichever render it is drawn by.
  const std::lock_guard lock(_mutexDynamicGP);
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
  // Without a complete view nothing is drawn, not even in the current one.
  if (!viewpoint || !viewport) return;
  // The object has to be named: an unnamed one would be destroyed at the end of this line and the
  // draw would use the old view. The draws below that take a view work the same way.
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
  // Begin and End enclose failures too, so their calls stay paired. The vertices are released
  // after End, once the drawing is closed.
  BeginDrawVisPrimitive();
  VisVerticesDescription* vertices = nullptr;
  unsigned count = 0;
  bool goesOn = SUCCEEDED(primitive.GetVerticesDescription(vertices)) &&
                SUCCEEDED(primitive.GetNumberOfIndicesDescription(count)) &&
                SUCCEEDED(SetVisVerticesDescription(vertices));
  for (unsigned i = 0; goesOn && i < count; ++i) {
    VisIndicesDescription* indices = nullptr;
    unsigned type = 0;
    // A set that can't be retrieved is skipped, while a false from DrawIndexSet ends the loop.
    if (FAILED(primitive.RetrieveIndicesDescription(i, indices, type))) continue;
    // One bit in common with _drawHints leaves a set out: type 4 is skipped under hints 6. Its
    // reference is still released below.
    if (!(type & _drawHints)) goesOn = DrawIndexSet(*vertices, indices, type);
    if (indices) indices->Release();
  }
  EndDrawVisPrimitive();
  if (vertices) vertices->Release();
}

bool QORDrawRender::DrawIndexSet(VisVerticesDescription& vertices, VisIndicesDescription* indices,
                                 unsigned type) {
  unsigned count = 0, multiplicity, offset;
  // Without indices the vertices are drawn in order, so there must be at least one component to
  // take the count from. This is the one case that returns false; a set that fails further down
  // doesn't stop the next.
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
    // Component 0 stands for all: its count, which overwrites the number of components held so
    // far, is the number of vertices drawn.
    if (SUCCEEDED(
            vertices.GetComponent(0, component, buffer, count, multiplicity, dataType, offset, cardinality)))
      DrawArrays(count);
  }
  if (buffer) buffer->Release();
  // There is no return between setting and unsetting, so the sprite state doesn't carry over into
  // the next set.
  if (type == VisDrawType_Points) UnsetPointSpriteRenderingState();
  return true;
}

void QORDrawRender::DrawVisGPGPUPrimitive(VisGPGPUPrimitive& primitive) {
  // Buffers are bound once. If that fails, this frame computes nothing.
  if (!primitive.IsInteropInitialized() && !BindBuffers(primitive)) return;
  UnbindBufferObject();
  if (primitive.IsComputable() && FAILED(primitive.Compute()))
    CheckFailure__("Fail to compute the GPGPU Primitive", __FILE__, __LINE__);
}

// False when the next frame has to try again.
bool QORDrawRender::BindBuffers(VisGPGPUPrimitive& primitive) {
  VisVerticesDescription* pVerticesDescription = nullptr;
  HRESULT err = primitive.GetVerticesDescription(pVerticesDescription);
  if (!QORCheckTrue(SUCCEEDED(err) && pVerticesDescription, "Cannot retrieve Vertices description"))
    return false;
  // Joined by &&, the checks stop at the first failure, so one message is reported and nothing is
  // bound.
  const auto check = [&](HRESULT result, const char* message) {
    err = result;
    return QORCheckTrue(SUCCEEDED(err), message);
  };
  unsigned setCount = 0, componentCount = 0;
  if (check(primitive.GetNumberOfIndicesDescription(setCount), "Cannot retrieve the number of Indices") &&
      check(pVerticesDescription->GetNumberOfComponents(componentCount),
            "Cannot retrieve the number of Vertex") &&
      check(SetVisVerticesDescription(pVerticesDescription), "Cannot create VBO")) {
    // Each buffer is tried on its own: BindStorage reports one that fails, and the loops go on.
    for (unsigned i = 0; i < componentCount; ++i) BindVertices(primitive, *pVerticesDescription, i);
    for (unsigned i = 0; i < setCount; ++i) BindIndices(primitive, i);
    primitive.SetInteropInitalized();
  }
  pVerticesDescription->Release();
  return primitive.IsInteropInitialized();
}

// Gives the reference on the buffer back.
template <class Bind>
void QORDrawRender::BindStorage(VisRawBuffer* buffer, const char* failure, Bind bind) {
  const auto report = [](const char* text) { CheckFailure__(text, __FILE__, __LINE__); };
  _VisRawBufferContentHint hint = VisRawBufferContent_Any;
  // A null buffer ends up here too, since the cast of null gives null.
  if (const auto* const own = dynamic_cast<l_VisRawBuffer*>(buffer); !own) {
    report("Bad Cast : Cannot retrieve RawBuffer");
  } else if (!_gpuStorageManager) {
    report("_pGPUStorageManager is NULL");
  } else {
    // hint starts as Any, so only a buffer marked as indices is asked for as such.
    own->GetContentHint(hint);
    const QORVisGPUStorage* const storage =
        _gpuStorageManager->GetStorage(own->GetStorageID(), hint != VisRawBufferContent_Indices);
    if (!storage) report("Storage is NULL !");
    // Missing storage gives two messages, the reason and then the caller's failure.
    if (!storage || FAILED(bind(static_cast<unsigned>(storage->GetID())))) report(failure);
  }
  // Done on each path, so the callers must not release the buffer themselves.
  if (buffer) buffer->Release();
}

void QORDrawRender::BindVertices(VisGPGPUPrimitive& primitive, VisVerticesDescription& vertices,
                                 unsigned index) {
  VisRawBuffer* buffer = nullptr;
  _VisVertexComponent component;
  _VisDataType type;
  _VisVerticesDescriptionCardinality cardinality;
  unsigned count, multiplicity, offset;
  vertices.GetComponent(index, component, buffer, count, multiplicity, type, offset, cardinality);
  BindStorage(buffer, "Cannot Set VBO", [&](unsigned id) { return primitive.SetVBOID(id, component, 0); });
}

void QORDrawRender::BindIndices(VisGPGPUPrimitive& primitive, unsigned index) {
  VisIndicesDescription* indices = nullptr;
  unsigned drawType, count, offset;
  if (FAILED(primitive.RetrieveIndicesDescription(index, indices, drawType)) || !indices) return;
  VisRawBuffer* buffer = nullptr;
  _VisDataType type;
  if (SUCCEEDED(SetVisIndicesDescription(indices)) &&
      SUCCEEDED(indices->GetIndices(buffer, count, type, offset)))
    BindStorage(buffer, "Cannot Set IBO", [&](unsigned id) { return primitive.SetIBOID(id); });
  indices->Release();
}
