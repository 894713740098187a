// How QORRender treats primitives: each becomes a simpler call on the same render, or nothing.

#include <utility>

#include "drawinfo/QORVisGPUStorageManager.h"
#include "drawinfo/vIVertexAssembly.h"
#include "mesh/QORVizPrimitive.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DMirrorGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "render/QORRender.h"
#include "shapes/Draw3DCanonicalRepDefault.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DQuadStripGP.h"
#include "twod/QOR2DRectangleGP.h"

// Unpacks primitives into plain arrays for the immediate calls, and leads special variants of a
// call to a plainer one on the same render. Textured, buffered and UV variants end in the plain
// face, edge or line call of their family, whose body here is empty, so by default nothing
// appears. Primitive sets work the other way round: each entry draws itself on this render, after
// its vertex buffer, and in one version its material, has been made current. That current buffer
// is state which outlasts a call.
void QORRender::Draw3DMarker(QOR3DMarkerGP& gp) {
  const float* points;
  int count;
  QORSymbolType symbol;
  gp.GetReadOnly(&points, &count, &symbol);
  ImmediateDraw3DMarker(points, count, symbol);
}

void QORRender::Draw3DLine(QOR3DLineGP& gp) {
  const float* points;
  int count, kind;
  gp.GetReadOnly(&points, &count, &kind);
  ImmediateDraw3DLine(points, count, kind, gp.GetTessStatus());
}

void QORRender::Draw2DMarker(QOR2DMarkerGP& gp) {
  const float* points;
  int count;
  QORSymbolType symbol;
  gp.Get(&points, &count, &symbol);
  ImmediateDraw2DMarker(points, count, symbol);
}

void QORRender::Draw2DLine(QOR2DLineGP& gp) {
  const float* points;
  int count, kind;
  gp.Get(&points, &count, &kind);
  ImmediateDraw2DLine(points, count, kind, gp.GetTessStatus());
}

void QORRender::Draw2DRectangle(QOR2DRectangleGP& gp) {
  int fill;
  float x1, y1, x2, y2;
  gp.Get(&fill, &x1, &y1, &x2, &y2);
  // Four x, y pairs that go round the outline, as a polygon needs; a crosswise order would make a
  // bow tie. For x1 = 0, y1 = 0, x2 = 4, y2 = 3 they are (4,3), (4,0), (0,0), (0,3).
  const float corners[] = {x2, y2, x2, y1, x1, y1, x1, y2};
  ImmediateDraw2DPolygon(corners, 4, fill, 0, nullptr, nullptr, nullptr, TessNone);
}

void QORRender::Draw2DQuadStrip(QOR2DQuadStripGP& gp) {
  const float *points, *colors;
  int count;
  unsigned char alpha;
  gp.Get(&points, &count, &colors, &alpha);
  // Alpha 0 stands for no alpha given, not for an invisible strip. By default both branches end in
  // the same call, since the version with alpha drops it and passes the rest on.
  if (alpha != 0)
    ImmediateDraw2DQuadStrip(points, count, colors, alpha);
  else
    ImmediateDraw2DQuadStrip(points, count, colors);
}

void QORRender::Draw2DPolygon(QOR2DPolygonGP& gp) {
  const float* points;
  int count, fill, primitiveCount;
  const int *kinds, *lengths, *indices;
  gp.Get(&points, &count, &fill, &primitiveCount, &kinds, &lengths, &indices);
  ImmediateDraw2DPolygon(points, count, fill, primitiveCount, kinds, lengths, indices, TessNone);
}

// Geometric text, circular arcs and elliptical arcs are not unpacked here but share DrawDynamicGP,
// which does nothing by default.
void QORRender::Draw2DGeometricText(QOR2DGeometricTextGP& gp) {
  DrawDynamicGP(gp);
}
void QORRender::Draw2DArcCircle(QOR2DArcCircleGP& gp) {
  DrawDynamicGP(gp);
}
void QORRender::Draw2DArcEllipse(QOR2DArcEllipseGP& gp) {
  DrawDynamicGP(gp);
}

void QORRender::Draw3DIndexedLine(QOR3DIndexedLineGP&) {}
void QORRender::Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) {
  Draw3DIndexedLine(gp);
}
void QORRender::Draw3DEdge(QOR3DEdgeGP&) {}
void QORRender::Draw3DBufferedEdge(QOR3DEdgeGP& gp) {
  Draw3DEdge(gp);
}

// Entry i is tested under the index first + i. Null entries are skipped but still take up an
// index: with first = 10, the third entry is tested as 12 even if the second is null.
void QORRender::Draw3DEdges(QOR3DEdgeGP** gps, int count, int first) {
  for (int i = 0; i < count; ++i) {
    if (gps[i] && IsDrawable(first + i)) Draw3DEdge(*gps[i]);
  }
}

void QORRender::DrawLightSource(QOR3DLightSourceGP&) {}

void QORRender::Draw3DFace(QOR3DFaceGP&) {}
void QORRender::Draw3DFace1DTexture(QOR3DFaceGP& gp) {
  Draw3DFace(gp);
}
void QORRender::Draw3DFace2DTexture(QOR3DFaceGP& gp) {
  Draw3DFace(gp);
}
void QORRender::Draw3DFaceMultiTexture(QOR3DFaceGP& gp) {
  Draw3DFace(gp);
}

// Unlike Draw3DEdges, this asks no IsDrawable and leaves the index list unused; only null entries
// are passed over.
void QORRender::Draw3DFaces(QOR3DFaceGP** gps, int count, int*) {
  for (int i = 0; i < count; ++i) {
    if (gps[i]) Draw3DFace(*gps[i]);
  }
}

// The textured lists go to Draw3DFaces as a whole, and from there to Draw3DFace, so the textured
// calls for single faces are not reached from here.
void QORRender::Draw3DFaces1DTexture(QOR3DFaceGP** gps, int count, int* indices) {
  Draw3DFaces(gps, count, indices);
}
void QORRender::Draw3DFaces2DTexture(QOR3DFaceGP** gps, int count, int* indices) {
  Draw3DFaces(gps, count, indices);
}
void QORRender::Draw3DFacesMultiTexture(QOR3DFaceGP** gps, int count, int* indices) {
  Draw3DFaces(gps, count, indices);
}
void QORRender::Draw3DBufferedFace(QOR3DFaceGP& gp, int) {
  Draw3DFace(gp);
}
// Goes through Draw3DBufferedFace and keeps the index, as the 2D texture variant does. The
// multi-texture variant goes straight to Draw3DFace, so a change to Draw3DBufferedFace does not
// reach it.
void QORRender::Draw3DBufferedFace1DTexture(QOR3DFaceGP& gp, int index) {
  Draw3DBufferedFace(gp, index);
}
void QORRender::Draw3DBufferedFace2DTexture(QOR3DFaceGP& gp, int index) {
  Draw3DBufferedFace(gp, index);
}
void QORRender::Draw3DBufferedFaceMultiTexture(QOR3DFaceGP& gp, int) {
  Draw3DFace(gp);
}

// Planar faces have an end point of their own and do not fall back on Draw3DFace. Mirrors arrive
// here too.
void QORRender::Draw3DPlanarFace(QOR3DPlanarFaceGP&) {}
void QORRender::Draw3DPlanarFace1DTexture(QOR3DPlanarFaceGP& gp) {
  Draw3DPlanarFace(gp);
}
void QORRender::Draw3DPlanarFace2DTexture(QOR3DPlanarFaceGP& gp) {
  Draw3DPlanarFace(gp);
}
void QORRender::Draw3DPlanarFaceMultiTexture(QOR3DPlanarFaceGP& gp) {
  Draw3DPlanarFace(gp);
}

void QORRender::Draw3DCylinder(QOR3DCylinderGP&, int) {}
void QORRender::Draw3DCylinder1DTexture(QOR3DCylinderGP& gp, int facing) {
  Draw3DCylinder(gp, facing);
}
void QORRender::Draw3DCylinder2DTexture(QOR3DCylinderGP& gp, int facing) {
  Draw3DCylinder(gp, facing);
}
void QORRender::Draw3DCylinderMultiTexture(QOR3DCylinderGP& gp, int facing) {
  Draw3DCylinder(gp, facing);
}
void QORRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP&) {}
void QORRender::Draw3DCurvedPipe1DTexture(QOR3DCurvedPipeGP& gp) {
  Draw3DCurvedPipe(gp);
}
void QORRender::Draw3DCurvedPipe2DTexture(QOR3DCurvedPipeGP& gp) {
  Draw3DCurvedPipe(gp);
}
void QORRender::Draw3DCurvedPipeMultiTexture(QOR3DCurvedPipeGP& gp) {
  Draw3DCurvedPipe(gp);
}
// The common end of 2D geometric text and arcs.
void QORRender::DrawDynamicGP(QORDynamicGP&) {}
void QORRender::DrawOOCPointCloudGP(QOR3DOOCPointCloudGP&) {}

void QORRender::AddInstance(QORRep*) {}

// Returns the buffer that was current before, so that a caller can put it back. Null is stored
// like any other value.
QORVizVertexBuffer* QORRender::SetCurrentVertexBuffer(QORVizVertexBuffer* buffer) {
  return std::exchange(_currentVertexBuffer, buffer);
}

void QORRender::DrawQORViz3DFace(QORViz3DFace*) {}
void QORRender::DrawQORViz3DFace1DTexture(QORViz3DFace* face) {
  DrawQORViz3DFace(face);
}
void QORRender::DrawQORViz3DFace2DTexture(QORViz3DFace* face) {
  DrawQORViz3DFace(face);
}
void QORRender::DrawQORViz3DFaceMultiTexture(QORViz3DFace* face) {
  DrawQORViz3DFace(face);
}
void QORRender::DrawQORViz3DEdge(QORViz3DEdge*) {}
void QORRender::DrawQORViz3DLine(QORViz3DLine*) {}
void QORRender::DrawQORViz3DMarker(QORViz3DMarker*) {}
void QORRender::DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker*) {}
void QORRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive&) {}
void QORRender::DrawVisPrimitive(VisPrimitive&) {}
void QORRender::DrawVisGPGPUPrimitive(VisGPGPUPrimitive&) {}
void QORRender::DrawQORVizVoxel(QORVizVoxelGP*) {}

// The buffered UV variants drop the index and, textured or not, go directly to DrawQORViz3DFace,
// past its own texture variants.
void QORRender::Draw3DBufferedUVFace(QORVizUV3DFace* face, int) {
  DrawQORViz3DFace(face);
}
void QORRender::Draw3DBufferedUVFace1DTexture(QORVizUV3DFace* face, int) {
  DrawQORViz3DFace(face);
}
void QORRender::Draw3DBufferedUVFace2DTexture(QORVizUV3DFace* face, int) {
  DrawQORViz3DFace(face);
}
void QORRender::DrawQORVizUV3DFace(QORVizUV3DFace* face) {
  DrawQORViz3DFace(face);
}
void QORRender::DrawQORVizUV3DEdge(QORVizUV3DEdge* edge) {
  DrawQORViz3DEdge(edge);
}
void QORRender::DrawQORVizUV3DLine(QORVizUV3DLine* line) {
  DrawQORViz3DLine(line);
}

// The versions with views drop the viewpoint and viewport and join the one-argument route, which
// ends in the plain QORViz call.
void QORRender::DrawQORVizUV3DFace(QORVizUV3DFace* face, QOR3DViewpoint*, QOR3DViewport*) {
  DrawQORVizUV3DFace(face);
}
void QORRender::DrawQORVizUV3DEdge(QORVizUV3DEdge* edge, QOR3DViewpoint*, QOR3DViewport*) {
  DrawQORVizUV3DEdge(edge);
}
void QORRender::DrawQORVizUV3DLine(QORVizUV3DLine* line, QOR3DViewpoint*, QOR3DViewport*) {
  DrawQORVizUV3DLine(line);
}

// Passes the views on to each primitive. It sets no materials, unlike the version without views,
// so entries here draw with whatever material is current. A null set draws nothing.
void QORRender::DrawPrimitiveSet(QORVizPrimitiveSet* set, QOR3DViewpoint* viewpoint,
                                 QOR3DViewport* viewport) {
  // A primitive may change the set while it draws.
  for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
    // The buffer must be current before the primitive draws. An entry without one uses the last
    // that was set: with buffers at entries 0 and 2 only, entry 1 draws with that of entry 0. The
    // last one stays current after the loop.
    if (QORVizVertexBuffer* buffer = set->GetVertexBuffer(i)) SetCurrentVertexBuffer(buffer);
    if (QORVizPrimitive* primitive = set->GetPrimitive(i)) primitive->Draw(*this, viewpoint, viewport);
  }
}

void QORRender::DrawPrimitiveSet(QORVizPrimitiveSet* set) {
  for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
    if (QORVizVertexBuffer* buffer = set->GetVertexBuffer(i)) SetCurrentVertexBuffer(buffer);
    // As with buffers, an entry without a material keeps that of an earlier entry, and the last
    // one set is not taken back at the end.
    if (QORGraphicMaterial* material = set->GetGraphicMaterial(i)) SetCurrentMaterial(material);
    if (QORVizPrimitive* primitive = set->GetPrimitive(i)) primitive->Draw(*this);
  }
}

void QORRender::SetDrawInfoShaderOption(unsigned) {}
// Touching the assembly is all that happens by default; it is not kept for later draws.
void QORRender::SetVertexAssembly(const vIVertexAssembly* assembly) {
  if (assembly) assembly->Touch();
}
void QORRender::PushSimpleDraw(const vIndexBufferRange&) {}
// The range is left unused, since the primitive can draw itself. PushSimpleDraw has no primitive
// to fall back on and so draws nothing.
void QORRender::PushDrawWithGP(const vIndexBufferRange&, QORGraphicPrimitive& gp, const QORVizMetaClass&) {
  gp.Draw(*this);
}
void QORRender::SetCurrentDrawIndirectDrawCount(unsigned) {}
void QORRender::SetCurrentDrawIndirectBuffer(VisRawBuffer*) {}

void QORRender::ImmediateDraw3DMarker(const float*, int, QORSymbolType) {}
// Kind 1 is how a polyline is told to the line calls, in 3D as in 2D.
void QORRender::ImmediateDraw3DPolyline(const float* points, int count, TessFlag flag) {
  ImmediateDraw3DLine(points, count, 1, flag);
}
void QORRender::ImmediateDraw3DLine(const float*, int, int, TessFlag) {}
void QORRender::ImmediateDraw3DAnnotationText(const float*, const QORUnicodeString&, QORAnchorPoint, float,
                                              int) {}
void QORRender::ImmediateDraw3DImagePixel(const float*, const QORPixelImage*, int, int, int) {}
void QORRender::ImmediateDraw2DMarker(const float*, int, QORSymbolType) {}
void QORRender::ImmediateDraw2DPolyline(const float* points, int count, TessFlag flag) {
  ImmediateDraw2DLine(points, count, 1, flag);
}
void QORRender::ImmediateDraw2DLine(const float*, int, int, TessFlag) {}
void QORRender::ImmediateDraw2DAnnotationText(const float*, const QORUnicodeString&, QORAnchorPoint, float,
                                              int, const QORGraphicAttributeSet*,
                                              const QORGraphicAttributeSet*) {}
void QORRender::ImmediateDraw2DImagePixel(const float*, const QORPixelImage*, int, int, int) {}
void QORRender::ImmediateDraw2DNurbsOrPolyBezier(QORDynamicGP&) {}
void QORRender::ImmediateDraw2DPolygon(const float*, int, int, int, const int*, const int*, const int*,
                                       TessFlag) {}
// Drops the alpha, so a render that handles only the plain strip still gets the points and
// colours.
void QORRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors,
                                         const unsigned char&) {
  ImmediateDraw2DQuadStrip(points, count, colors);
}
void QORRender::ImmediateDraw2DQuadStrip(const float*, int, const float*) {}
void QORRender::ImmediateDraw2DGeomText(QORFont*, const QORUnicodeString&, const QOR2DGeomTextAttributeSet&,
                                        float, int) {}
void QORRender::ImmediateDrawFreeTypeText(const QORFreeTypeTextGP*) {}
void QORRender::ImmediateDrawOcclusionBox(float, float, float, float, float, float) {}
void QORRender::ImmediateDrawTriangle(float*, float*, float*) {}
void QORRender::ReadFrontBuffer(const int*, QORPixelImage*) {}

// Without a storage manager there are no counters to bring up to date, and the call does nothing.
void QORRender::UpdateFrameCounterOnGPUStorage(unsigned storage, unsigned space) {
  if (_gpuStorageManager) _gpuStorageManager->UpdateFrameCounterOnStorage(storage, space);
}

// By default a mirror is just its planar face; nothing is reflected here.
void QORRender::Draw3DMirror(QOR3DMirrorGP& gp) {
  Draw3DPlanarFace(gp);
}
// This and the other canonical shapes below meet in Draw3DCanonicalRep, so a treatment common to
// them all belongs there.
void QORRender::Draw3DCanonicalCone(QOR3DCanonicalConeRep& rep) {
  Draw3DCanonicalRep(rep);
}
void QORRender::Draw3DCanonicalCuboid(QOR3DCanonicalCuboidRep& rep) {
  Draw3DCanonicalRep(rep);
}
void QORRender::Draw3DCanonicalCurvedPipe(QOR3DCanonicalCurvedPipeRep& rep) {
  Draw3DCanonicalRep(rep);
}
void QORRender::Draw3DCanonicalCylinder(QOR3DCanonicalCylinderRep& rep) {
  Draw3DCanonicalRep(rep);
}
void QORRender::Draw3DCanonicalPartialSphere(QOR3DCanonicalPartialSphereRep& rep) {
  Draw3DCanonicalRep(rep);
}
void QORRender::Draw3DCanonicalPartialTorus(QOR3DCanonicalPartialTorusRep& rep) {
  Draw3DCanonicalRep(rep);
}
void QORRender::Draw3DCanonicalSphere(QOR3DCanonicalSphereRep& rep) {
  Draw3DCanonicalRep(rep);
}
void QORRender::Draw3DCanonicalTorus(QOR3DCanonicalTorusRep& rep) {
  Draw3DCanonicalRep(rep);
}
// Hands this render and the shape to the shared default, with a null third argument and a request
// for no primitive cache.
void QORRender::Draw3DCanonicalRep(QOR3DCanonicalRep& rep) {
  Draw3DCanonicalRepDefault(*this, rep, nullptr, VizPrimitiveCacheNone);
}
