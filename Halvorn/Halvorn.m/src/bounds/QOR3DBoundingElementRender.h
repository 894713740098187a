#pragma once

#include <vector>

#include "culling/QORCullingRender.h"
#include "geometry/QOR3DBoundingSphere.h"

// A culling pass that finds the sphere around the bags of which something is seen, in the view or in the box
// of the support. Of nested bags the one counts that holds the visible leaf. Sheets don't count.
class QOR_EXPORT QOR3DBoundingElementRender : public QORCullingRender {
 public:
  explicit QOR3DBoundingElementRender(const QORSupport& support);
  // The copy has found nothing yet.
  QOR3DBoundingElementRender(const QOR3DBoundingElementRender& source) : QORCullingRender(source) {}

  const QOR3DBoundingSphere& GetBoundingElement() const { return _result; }

  using QORCullingRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  int EndDrawRepresentation(QORRep& rep, void*& data) override;

  // The tests through which primitives find that they are seen.
  using QORCullingRender::IsDrawable;
  int IsDrawable(float x, float y, float z) override { return Note(QORRepRender::IsDrawable(x, y, z)); }
  int CheckTriangleVersusBox(const float* triangle, QOR4x4Matrix* matrix, float tolerance) override;
  int CheckTriangleStripVersusBox(const float* vertices, int count, const void* indices, int indexType,
                                  QOR4x4Matrix* matrix, float tolerance) override;
  int CheckTriangleFanVersusBox(const float* vertices, int count, const void* indices, int indexType,
                                QOR4x4Matrix* matrix, float tolerance) override;
  int CheckPolylineVersusBox(const float* vertices, int count, int segmentsLeftOut, const void* indices,
                             int indexType, int stride, QOR4x4Matrix* matrix, float tolerance) override;

  // Reps ask for those tests only where they cross the box of the support; so the render asks too.
  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void Draw3DLine(QOR3DLineGP& gp) override;
  void Draw3DMarker(QOR3DMarkerGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void DrawQORViz3DLine(QORViz3DLine* line) override;
  using QORCullingRender::DrawQORVizUV3DFace;
  void DrawQORVizUV3DFace(QORVizUV3DFace* face) override;
  using QORCullingRender::DrawPrimitiveSet;
  void DrawPrimitiveSet(QORVizPrimitiveSet* set) override { QORRender::DrawPrimitiveSet(set); }
  // Those without such a test are seen where the bounds of their rep are.
  void Draw3DIndexedLine(QOR3DIndexedLineGP&) override { Note(1); }
  void DrawVisPrimitive(VisPrimitive&) override { Note(1); }
  void DrawDynamicGP(QORDynamicGP&) override { Note(1); }

 private:
  int Note(int isSeen);
  template <class Primitive>
  void TestDetailCulling(Primitive* primitive);

  std::vector<bool> _isSeen;  // for each bag under visit
  QOR3DBoundingSphere _result;
};
