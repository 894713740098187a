/*
 * Gives the default visitor its ladder: a visit hands its primitive on as a more general kind,
 * until VisitGraphicPrimitive is reached. The calls on the way are virtual, so a derived visitor
 * that overrides one rung also receives the kinds below it. A mirror, for example, passes planar
 * face, face and bounding primitive before it arrives.
 */
#include "primitives/QORIGPVisitor.h"

namespace {

// Primitives inherit singly, so each one starts with its bases. That spares this file all their headers.
template <class Base>
const Base& As(const auto& gp) {
  // The classes are incomplete here, so static_cast could not convert between them. The address is
  // kept as it is, which is right only while the base lies at offset zero; the compiler does not
  // check that Base is a base at all.
  return reinterpret_cast<const Base&>(gp);
}

}  // namespace

void QORGPDefaultVisitor::VisitDynamicGP(const QORDynamicGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
void QORGPDefaultVisitor::Visit3DBoundingGP(const QOR3DBoundingGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
// Cylinders and pipes join the ladder at the bounding primitive, so an override for faces does not
// see them.
void QORGPDefaultVisitor::Visit3DCylinderGP(const QOR3DCylinderGP& gp) {
  Visit3DBoundingGP(As<QOR3DBoundingGP>(gp));
}
void QORGPDefaultVisitor::Visit3DCurvedPipeGP(const QOR3DCurvedPipeGP& gp) {
  Visit3DBoundingGP(As<QOR3DBoundingGP>(gp));
}
void QORGPDefaultVisitor::Visit3DFaceGP(const QOR3DFaceGP& gp) {
  Visit3DBoundingGP(As<QOR3DBoundingGP>(gp));
}
void QORGPDefaultVisitor::Visit3DPlanarFaceGP(const QOR3DPlanarFaceGP& gp) {
  Visit3DFaceGP(As<QOR3DFaceGP>(gp));
}
void QORGPDefaultVisitor::Visit3DMirrorGP(const QOR3DMirrorGP& gp) {
  Visit3DPlanarFaceGP(As<QOR3DPlanarFaceGP>(gp));
}
void QORGPDefaultVisitor::Visit3DEdgeGP(const QOR3DEdgeGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
void QORGPDefaultVisitor::Visit3DLineGP(const QOR3DLineGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
// Goes past Visit3DLineGP: a visitor that wants both sorts of lines must override both.
void QORGPDefaultVisitor::Visit3DIndexedLineGP(const QOR3DIndexedLineGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
void QORGPDefaultVisitor::Visit3DMarkerGP(const QOR3DMarkerGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
void QORGPDefaultVisitor::Visit2DQuadStripGP(const QOR2DQuadStripGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
void QORGPDefaultVisitor::Visit2DPolygonGP(const QOR2DPolygonGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
void QORGPDefaultVisitor::Visit2DRectangleGP(const QOR2DRectangleGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
void QORGPDefaultVisitor::Visit2DLineGP(const QOR2DLineGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
void QORGPDefaultVisitor::Visit2DMarkerGP(const QOR2DMarkerGP& gp) {
  VisitGraphicPrimitive(As<QORGraphicPrimitive>(gp));
}
// Arcs, texts, arrows and fixed plans take the way over VisitDynamicGP, where a visitor can catch
// or ignore them together.
void QORGPDefaultVisitor::Visit2DArcCircleGP(const QOR2DArcCircleGP& gp) {
  VisitDynamicGP(As<QORDynamicGP>(gp));
}
void QORGPDefaultVisitor::Visit2DGeometricTextGP(const QOR2DGeometricTextGP& gp) {
  VisitDynamicGP(As<QORDynamicGP>(gp));
}
void QORGPDefaultVisitor::Visit2DAnnotationTextGP(const QOR2DAnnotationTextGP& gp) {
  VisitDynamicGP(As<QORDynamicGP>(gp));
}
void QORGPDefaultVisitor::Visit3DAnnotationTextGP(const QOR3DAnnotationTextGP& gp) {
  VisitDynamicGP(As<QORDynamicGP>(gp));
}
void QORGPDefaultVisitor::Visit3DFixedPlanGP(const QOR3DFixedPlanGP& gp) {
  VisitDynamicGP(As<QORDynamicGP>(gp));
}
void QORGPDefaultVisitor::Visit3DFixedArrowGP(const QOR3DFixedArrowGP& gp) {
  VisitDynamicGP(As<QORDynamicGP>(gp));
}
void QORGPDefaultVisitor::Visit3DArrowGP(const QOR3DArrowGP& gp) {
  VisitDynamicGP(As<QORDynamicGP>(gp));
}
