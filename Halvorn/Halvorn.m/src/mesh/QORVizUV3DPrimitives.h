#pragma once

#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DLine.h"

// Faces, edges and lines of shapes that know their surfaces. They reach operations of their own in a render,
// which may refine them; most take them as the packed primitives that they also are.

class QOR_EXPORT QORVizUV3DFace : public QORViz3DFace {
 public:
  using QORViz3DFace::Draw;
  using QORViz3DFace::QORViz3DFace;
  void Draw(QORRender& render) override;
};

class QOR_EXPORT QORVizUV3DEdge : public QORViz3DEdge {
 public:
  using QORViz3DEdge::Draw;
  using QORViz3DEdge::QORViz3DEdge;
  void Draw(QORRender& render) override;
};

class QOR_EXPORT QORVizUV3DLine : public QORViz3DLine {
 public:
  using QORViz3DLine::Draw;
  using QORViz3DLine::QORViz3DLine;
  void Draw(QORRender& render) override;
};
