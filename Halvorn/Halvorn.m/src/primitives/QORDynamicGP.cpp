/*
 * Passes drawing and visiting on to the render and the visitor, each through its own call for
 * dynamic primitives.
 */
#include "primitives/QORDynamicGP.h"

#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"

QORImplementClass(QORDynamicGP, QORGraphicPrimitive);

QORDynamicGP::~QORDynamicGP() = default;

void QORDynamicGP::Draw(QORRender& render) {
  render.DrawDynamicGP(*this);
}

void QORDynamicGP::Visit(QORIGPVisitor& visitor) const {
  visitor.VisitDynamicGP(*this);
}
