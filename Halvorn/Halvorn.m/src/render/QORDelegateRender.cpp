/*
 * Passes visibility queries, attributes and primitives on to an owning render, so that what is
 * handed to the delegate is drawn by the owner's own methods. The owner is held by reference and
 * must outlive the delegate. The base part comes from the default constructor of QORRender, which
 * makes no further delegate.
 */
#include "render/QORDelegateRender.h"

QORImplementClass(QORDelegateRender, QORRender);

QORDelegateRender::QORDelegateRender(QORRender& owner) : _owner(owner) {}

int QORDelegateRender::IsSeen(const float* point, const float* normal) {
  return _owner.IsSeen(point, normal);
}
void QORDelegateRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes) {
  _owner.SetCurrentAttribute(attributes);
}
void QORDelegateRender::Draw3DMarker(QOR3DMarkerGP& gp) {
  _owner.Draw3DMarker(gp);
}
void QORDelegateRender::Draw3DLine(QOR3DLineGP& gp) {
  // This is the override above, so the call reaches the owner. QORRender::SetCurrentAttribute
  // returns at once while the look it told still holds; after a change of impositions it tells the
  // difference before the line is drawn.
  SetCurrentAttribute(_owner.GetCurrentAttribute());
  _owner.Draw3DLine(gp);
}
void QORDelegateRender::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  _owner.Draw3DIndexedLine(gp);
}
void QORDelegateRender::Draw3DEdge(QOR3DEdgeGP& gp) {
  _owner.Draw3DEdge(gp);
}
void QORDelegateRender::Draw3DFace(QOR3DFaceGP& gp) {
  _owner.Draw3DFace(gp);
}
void QORDelegateRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  _owner.Draw3DPlanarFace(gp);
}
void QORDelegateRender::Draw3DCylinder(QOR3DCylinderGP& gp, int facing) {
  _owner.Draw3DCylinder(gp, facing);
}
void QORDelegateRender::Draw3DCylinder1DTexture(QOR3DCylinderGP& gp, int facing) {
  _owner.Draw3DCylinder1DTexture(gp, facing);
}
void QORDelegateRender::Draw3DCylinder2DTexture(QOR3DCylinderGP& gp, int facing) {
  _owner.Draw3DCylinder2DTexture(gp, facing);
}
void QORDelegateRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  _owner.Draw3DCurvedPipe(gp);
}
void QORDelegateRender::Draw3DCurvedPipe1DTexture(QOR3DCurvedPipeGP& gp) {
  _owner.Draw3DCurvedPipe1DTexture(gp);
}
void QORDelegateRender::Draw3DCurvedPipe2DTexture(QOR3DCurvedPipeGP& gp) {
  _owner.Draw3DCurvedPipe2DTexture(gp);
}
void QORDelegateRender::DrawDynamicGP(QORDynamicGP& gp) {
  _owner.DrawDynamicGP(gp);
}
void QORDelegateRender::DrawQORViz3DFace(QORViz3DFace* face) {
  _owner.DrawQORViz3DFace(face);
}

// Answers 1 for whatever kind and count, without preparing anything.
int QORDelegateRender::PrepareGPMaps(unsigned, unsigned, unsigned) {
  return 1;
}
void QORDelegateRender::UpdateOwnerFrameCounter(unsigned storage, unsigned space) {
  _owner.UpdateFrameCounterOnGPUStorage(storage, space);
}
