/*
 * Collects, over the primitives that a rep draws into it, whether points lay in or off a plane,
 * and turns the flags into one verdict. Lines, markers, texts and images send points to Test;
 * triangles and faces set _forced, which settles the verdict at 1. Dynamic primitives answer
 * through their iterator or are drawn with the source's views. SetPlane must come before the
 * drawing and GetVerdict after it, as no flag of the verdict is ever reset.
 */
#include "picking/QORIsInPlaneSupportRender.h"

#include <cmath>

#include "System/QORHolder.h"
#include "graph/QORSupportTypes.h"
#include "iterators/QORVizIteratorFactory.h"
#include "iterators/QORVizPrimitiveIterator.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizDynamicPrimitive.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QORDynamicGP.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "primitives/VisPrimitiveRuns.h"

QORImplementClass(QORIsInPlaneSupportRender, QORRender);

QORIsInPlaneSupportRender::QORIsInPlaneSupportRender(QORRender& source)
    : QORRender(*source.GetSupport()), _source(source) {}

void QORIsInPlaneSupportRender::SetPlane(const QORMathVectorf& normal, const QORMathPointf& point) {
  _normal = normal;
  _point = point;
}

int QORIsInPlaneSupportRender::GetVerdict() const {
  if (_forced) return 1;
  // With dynamic primitives alone one point in the plane is enough for 0; otherwise a single point
  // off it gives 1. A rep that drew nothing gets 0.
  return _dynamicMet && !_otherMet ? !_pointInPlane : _pointOffPlane;
}

// Every primitive once, whatever the view shows of it.
int QORIsInPlaneSupportRender::ViewMode(int mask) const {
  return mask & (QORViewFaces | QORViewEdges);
}

void QORIsInPlaneSupportRender::Test(const float* points, int count) {
  // Points of a dynamic primitive arrive here too, and must not count as another kind.
  if (!_drawsDynamic) _otherMet = true;
  for (int i = 0; points && i < count; ++i) {
    // The product is a distance only for a normal of length 1. With normal (0, 0, 1) through z =
    // 10, a point at z = 10.004 is in the plane and one at 10.006 is off.
    const bool inPlane = std::fabs(_normal * (QORMathPointf(points + 3 * i) - _point)) < Tolerance;
    (inPlane ? _pointInPlane : _pointOffPlane) = true;
  }
}

// The views are only borrowed, and only now: the source moves them into the rep's frame when it is asked.
void QORIsInPlaneSupportRender::DrawInView(auto& primitive) {
  _dynamicMet = true;
  // A nested primitive finds the views in place; borrowing again would clear them on return while
  // the outer one still draws.
  if (_drawsDynamic) return primitive.ImmediateDraw(*this, GetViewpoint(), GetViewport());
  QORViewpoint* const viewpoint = _source.GetViewpoint();
  // No point is tested then, but _dynamicMet stays set, so on its own the primitive gets 1.
  if (!viewpoint) return;
  ChangeViewpoint(viewpoint);
  ChangeViewport(_source.GetViewport());
  UpdateScale(*viewpoint);
  _drawsDynamic = true;
  primitive.ImmediateDraw(*this, viewpoint, GetViewport());
  _drawsDynamic = false;
  ChangeViewpoint(nullptr);
  ChangeViewport(nullptr);
}

void QORIsInPlaneSupportRender::DrawDynamicGP(QORDynamicGP& gp) {
  const QORHolder<QORVizPrimitiveIteratorFactory> factory(QORVizPrimitiveIteratorFactory::For(gp));
  const QORHolder<QORVizPrimitiveIterator> iterator(factory ? factory->CreateIterator() : nullptr);
  const HRESULT answer = iterator ? iterator->IsOnPlaneSupport(_point, _normal) : E_NOTIMPL;
  if (answer == E_NOTIMPL) return DrawInView(gp);
  // S_OK alone means in the plane; another answer, failures included, forces 1.
  _dynamicMet = true;
  (answer == S_OK ? _pointInPlane : _forced) = true;
}

void QORIsInPlaneSupportRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) {
  DrawInView(primitive);
}

void QORIsInPlaneSupportRender::DrawVisPrimitive(VisPrimitive& primitive) {
  ForEachRun(primitive, VisDrawTypeMask_All, [this](unsigned type, const float* points, int count) {
    if (type & VisDrawTypeMask_Triangles) _forced = true;
    Test(points, count);
  });
}

void QORIsInPlaneSupportRender::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  float* vertices;
  unsigned count;
  gp.GetVertices(vertices, count);
  Test(vertices, static_cast<int>(count));
}

void QORIsInPlaneSupportRender::DrawQORViz3DLine(QORViz3DLine* line) {
  const float* points;
  unsigned count, kind;
  line->GetReadOnly(&points, &count, &kind);
  Test(points, static_cast<int>(count));
}

void QORIsInPlaneSupportRender::DrawQORViz3DMarker(QORViz3DMarker* marker) {
  const float* points;
  int count;
  QORSymbolType symbol;
  marker->GetReadOnly(&points, &count, &symbol);
  Test(points, count);
}

void QORIsInPlaneSupportRender::ImmediateDraw3DMarker(const float* points, int count, QORSymbolType) {
  Test(points, count);
}

// Between two tested points a straight segment is no farther off the plane than its ends, so
// testing the points suffices.
void QORIsInPlaneSupportRender::ImmediateDraw3DLine(const float* points, int count, int, TessFlag) {
  Test(points, count);
}

void QORIsInPlaneSupportRender::ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString&,
                                                              QORAnchorPoint, float, int) {
  Test(position, 1);
}

void QORIsInPlaneSupportRender::ImmediateDraw3DImagePixel(const float* position, const QORPixelImage*, int,
                                                          int, int) {
  Test(position, 1);
}

void QORIsInPlaneSupportRender::ImmediateDrawFreeTypeText(const QORFreeTypeTextGP* gp) {
  // Test reads three floats from this address, so x, y and z must lie side by side.
  Test(&gp->GetPosition().x, 1);
}
