#include "mesh/QORVizUV3DPrimitives.h"

#include "render/QORRender.h"

void QORVizUV3DFace::Draw(QORRender& render) {
  if (QORVizVertexBuffer* const buffer = GetVertexBuffer()) render.SetCurrentVertexBuffer(buffer);
  render.DrawQORVizUV3DFace(this);
}

void QORVizUV3DEdge::Draw(QORRender& render) {
  if (!IsSeam()) render.DrawQORVizUV3DEdge(this);
}

void QORVizUV3DLine::Draw(QORRender& render) {
  render.DrawQORVizUV3DLine(this);
}
