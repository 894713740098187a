/*
 * Narrows a culling render to lights by overriding its callbacks. Drawing a primitive and most
 * changes of state get empty bodies, so reps are still traversed but these calls leave nothing
 * behind, and the tests on a bounding sphere are answered without looking at it. What is not
 * overridden keeps the behaviour of QORCullingRender, so a kind of primitive added there needs an
 * empty override here as well.
 */
#pragma once

#include "culling/QORCullingRender.h"

// A culling pass that records nothing of a viewpoint but its light sources.
class QOR_EXPORT QORLightSourceRender : public QORCullingRender {
 public:
  explicit QORLightSourceRender(const QORSupport& support);

  using QORCullingRender::Draw;
  // An overload, not an override: the inherited Draw for a list of viewpoints stays callable
  // through the using declaration and is unchanged.
  void Draw(QORViewpoint& viewpoint);

  // One word for the process, which bodies set when they are drawn on a path, and which hosts read and clear.
  static unsigned GetFlag();
  // Replaces the whole word. To add a bit, merge it with GetFlag first; those two steps together
  // are not atomic.
  static void SetFlag(unsigned flag);
  static void ResetFlag() { SetFlag(0); }

  // A light has no bounds, and shines from wherever it is.
  using QORCullingRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere&, const QORRep& rep,
                 QORGraphicMaterial* material) override {
    // Picks the inherited overload without a sphere, so attributes, rep and material still decide.
    // Without the using declaration this override would hide it.
    return IsDrawable(attributes, rep, material);
  }
  using QORCullingRender::IsToSmall;
  // 0 for every sphere, so a rep is never dropped for its size.
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }

  // States that mean nothing to a light.
  void SetScissor(int x, int y, int width, int height) override {
    // The qualified call goes straight to QORRepRender, past any handling in QORCullingRender.
    // UnsetScissor skips the same level, which keeps the pair matched.
    QORRepRender::SetScissor(x, y, width, height);
  }
  void UnsetScissor() override { QORRepRender::UnsetScissor(); }
  void SetPolygonOffset(int) override {}
  void SetPolygonMode(int) override {}
  void SetColorMask(int) override {}
  void SetClippingMode(int) override {}
  // Adding and removing are both empty; giving just one of them a body would unbalance the pair.
  // The same holds for the scissor and reference pairs below.
  void AddClippingPlanes(float*) override {}
  void RemoveClippingPlanes(float*) override {}
  void DrawScissor(float*, const QORGraphicAttributeSet&) override {}
  void EndDrawScissor() override {}
  void PushReference() override {}
  void PopReference() override {}

  // Primitives.
  using QORCullingRender::DrawPrimitiveSet;
  using QORCullingRender::DrawQORVizUV3DEdge;
  using QORCullingRender::DrawQORVizUV3DFace;
  using QORCullingRender::DrawQORVizUV3DLine;
  void Draw2DMarker(QOR2DMarkerGP&) override {}
  void Draw2DLine(QOR2DLineGP&) override {}
  void Draw2DRectangle(QOR2DRectangleGP&) override {}
  void Draw2DQuadStrip(QOR2DQuadStripGP&) override {}
  void Draw2DPolygon(QOR2DPolygonGP&) override {}
  void Draw2DGeometricText(QOR2DGeometricTextGP&) override {}
  void Draw2DArcCircle(QOR2DArcCircleGP&) override {}
  void Draw2DArcEllipse(QOR2DArcEllipseGP&) override {}
  void Draw3DMarker(QOR3DMarkerGP&) override {}
  void Draw3DLine(QOR3DLineGP&) override {}
  void Draw3DIndexedLine(QOR3DIndexedLineGP&) override {}
  void Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO&) override {}
  void Draw3DEdge(QOR3DEdgeGP&) override {}
  void Draw3DEdges(QOR3DEdgeGP**, int, int) override {}
  void Draw3DBufferedEdge(QOR3DEdgeGP&) override {}
  void Draw3DFace(QOR3DFaceGP&) override {}
  void Draw3DBufferedFace(QOR3DFaceGP&, int) override {}
  void Draw3DPlanarFace(QOR3DPlanarFaceGP&) override {}
  void Draw3DMirror(QOR3DMirrorGP&) override {}
  void Draw3DCylinder(QOR3DCylinderGP&, int) override {}
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP&) override {}
  void DrawDynamicGP(QORDynamicGP&) override {}
  void DrawOOCPointCloudGP(QOR3DOOCPointCloudGP&) override {}
  void DrawQORViz3DFace(QORViz3DFace*) override {}
  void DrawQORViz3DEdge(QORViz3DEdge*) override {}
  void DrawQORViz3DLine(QORViz3DLine*) override {}
  void DrawQORViz3DMarker(QORViz3DMarker*) override {}
  void DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker*) override {}
  void DrawQORVizUV3DFace(QORVizUV3DFace*) override {}
  void DrawQORVizUV3DEdge(QORVizUV3DEdge*) override {}
  void DrawQORVizUV3DLine(QORVizUV3DLine*) override {}
  void DrawPrimitiveSet(QORVizPrimitiveSet*) override {}
  void DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive&) override {}
  void DrawVisPrimitive(VisPrimitive&) override {}
  void DrawVisGPGPUPrimitive(VisGPGPUPrimitive&) override {}
  void DrawQORVizVoxel(QORVizVoxelGP*) override {}

 protected:
  void Draw3DCanonicalRep(QOR3DCanonicalRep&) override {}
};
