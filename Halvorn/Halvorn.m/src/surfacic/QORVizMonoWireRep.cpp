/*
 * Draws a single wire and its two end points as a body of their own. The setters put the
 * primitives in, RetrievePrimitiveFromDrawingIndex hands them out by number, and DrawShading
 * passes view mode, visibility, clipping and refinement before it draws the points and then the
 * wire. On its way out it puts the inside state of the render back and switches refinement off.
 */
#include "surfacic/QORVizMonoWireRep.h"

#include "adapters/VisSGBodyAdapter.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORSupportTypes.h"
#include "render/QORRender.h"
#include "reps/QOR3DLeafRep.h"
#include "surfacic/QORVizUV3DRep.h"
#include "surfacic/QORVizUVRepConversion.h"

QORImplementClass(QORVizMonoWireRep, QOR3DRep);

QORVizMonoWireRep* QORVizMonoWireRep::CreateRep() {
  return new QORVizMonoWireRep;
}

QORVizMonoWireRep::~QORVizMonoWireRep() {
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(
      RepEvent::QORVizMonoWireRepDeleted, this);
}

void* QORVizMonoWireRep::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGVizMonoWireRepAdapter>(size);
}
void QORVizMonoWireRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QORVizMonoWireRep::QueryInterface(const IID& iid, void** out) {
  // Both interfaces are answered with what the base gives for IID_IVisSGNode; other identifiers
  // pass through unchanged.
  const bool isOwn = iid == IID_IVisSG3DBody || iid == IID_IVisSG3DPrimitiveIterator;
  return QOR3DRep::QueryInterface(isOwn ? IID_IVisSGNode : iid, out);
}

IVisSG3DBody* QORVizMonoWireRep::GetIVisSG3DBody() const {
  return static_cast<IVisSG3DBody*>(GetInterface());
}

// What they replace goes back to the caller.
void QORVizMonoWireRep::SetWireEdge(QORViz3DLine* edge, const QORGraphicAttributeSet& attributes) {
  // Without release() first, reset() would drop the reference on the old edge, which is the
  // caller's from now on.
  _edge.release();
  _edge.reset(edge);
  _edgeAttributes = attributes;
}

void QORVizMonoWireRep::SetWirePoints(QORViz3DMarker* first, QORViz3DMarker* last,
                                      const QORGraphicAttributeSet& attributes) {
  _points[0].release(), _points[1].release();
  _points[0].reset(first), _points[1].reset(last);
  _pointAttributes = attributes;
}

QORVizPrimitive* QORVizMonoWireRep::RetrievePrimitiveFromDrawingIndex(unsigned index) const {
  // 2 is the wire, 0 and 1 are the points; 3 and above give null, as an empty place does.
  if (index == WireEdge) return _edge.get();
  return index <= LastPoint ? _points[index].get() : nullptr;
}

HRESULT QORVizMonoWireRep::ActivateRefinement(QORRender& render, int inside) {
  return QORVizActivateRefinement(render, GetBoundingElement(), _mesh0Quality, inside);
}

bool QORVizMonoWireRep::IsClippedAway(QORRender& render) const {
  const auto isInSight = [&](const auto& primitive) {
    // A missing primitive counts as out of sight, so a wire without points is judged by its edge
    // alone.
    return primitive && primitive->DetailCulling(&render);
  };
  return QORHasClippingBox(render) && !isInSight(_edge) && std::ranges::none_of(_points, isInSight);
}

void QORVizMonoWireRep::ListGeometry(QORRepGeometry& geometry) {
  QORVizListRefined(*this, geometry);
}

void QORVizMonoWireRep::DrawShading(QORRender& render, int inherited) {
  int inside = inherited;
  // OkToDraw may change `inside`, so it has to run before SetInside passes the value on.
  if (render.ViewMode(QORViewWithoutWires) || !render.ViewMode(QORViewAnyBits) ||
      !OkToDraw(render, &inside) || IsClippedAway(render))
    return;
  render.SetInside(inside);
  ActivateRefinement(render, inside);
  if (render.ViewMode(QORViewEdges | QORViewHiddenLines) && !render.ViewMode(QORViewWithoutVertices) &&
      render.IsDrawable(_pointAttributes)) {
    for (const int index : {FirstPoint, LastPoint}) {
      if (_points[index] && render.IsDrawable(index)) _points[index]->Draw(render);
    }
  }
  if (_edge && render.IsDrawable(_edgeAttributes) && render.IsDrawable(int{WireEdge})) _edge->Draw(render);
  render.SetInside(inherited);
  // Refinement is a state of the render: left on, it would still hold for whatever is drawn next.
  if (render.GetRefinement() != 0) render.ActivateRefinement(0);
}
