/*
 * A planar face that differs in handing itself to the mirror calls of the render and the visitor.
 */
#include "primitives/QOR3DMirrorGP.h"

#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"

QORImplementClass(QOR3DMirrorGP, QOR3DPlanarFaceGP);

QOR3DMirrorGP::~QOR3DMirrorGP() = default;

void QOR3DMirrorGP::Draw(QORRender& render) {
  render.Draw3DMirror(*this);
}

void QOR3DMirrorGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DMirrorGP(*this);
}
