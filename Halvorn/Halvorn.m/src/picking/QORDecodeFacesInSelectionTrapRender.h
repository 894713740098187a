#pragma once

#include "mesh/QORVizFaceTree.h"
#include "picking/QORPickingNoOutsideRender.h"

// Finds the faces of one rep that have a vertex inside the window:
//   QORDecodeFacesInSelectionTrapRender faces(support, x, y, dx, dy, hits);
//   faces.DrawPath(path, viewpoint, 0);
// Each becomes a path of its own, with its inside vertex that lies nearest to where the ray begins.
class QOR_EXPORT QORDecodeFacesInSelectionTrapRender : public QORPickingNoOutsideRender {
  QORDeclareClass;

  // The middle of the window and half its size.
  QORDecodeFacesInSelectionTrapRender(const QORSupport& support, float x, float y, float dx, float dy,
                                      QORPickPathList& hits);

  void DrawQORViz3DFace(QORViz3DFace* face) override;

 protected:
  bool IsPickable(const QORGraphicAttributeSet& attributes) override;
  // Only faces are recorded.
  void Record(QORRep&) override {}
  // Only vertices in the window count.
  bool FindTriangles(const Mesh& mesh, std::vector<unsigned>& found) override {
    return QORPickingRender::FindElements(mesh.tree->GetBoxes(), found);
  }
  using QORPickingNoOutsideRender::PickTriangle3D;
  int PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int id) override;

 private:
  QORMathPoint _nearest;
  double _distance = 0;  // of the nearest vertex, infinite before there is one
};
