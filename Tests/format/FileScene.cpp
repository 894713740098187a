/*
 * Builds one scene graph that gathers many kinds of reps, primitives, materials and filters, and
 * gives tests the means to write, read, draw and pick such a graph. The constructor puts together
 * what the helpers above it return and hangs it under one root. Save turns a root into bytes and
 * Load turns bytes back into a root, so a test can compare two saves or damage the bytes in
 * between. Draw and CountHits each set up a stage of their own, lend it the root and take the root
 * off again before the stage ends. The constant arrays at the top are shared by most helpers, so a
 * change to one of them changes many records at once.
 */
#include "FileScene.h"

#include <algorithm>
#include <cstdlib>

#include "Engine/VisCore.h"
#include "Image/QORPixelImage.h"
#include "Math/QORMathTransformation.h"
#include "System/QORUuid.h"
#include "bounds/QOR3DBoundingBoxRep.h"
#include "clouds/QOR3DPointCloudRep.h"
#include "composites/QORCompPolyhedralFlags.h"
#include "filters/QORVisClippingFilter.h"
#include "fonts/QORFont.h"
#include "format/QORQMVRep.h"
#include "format/QORQmvHeader.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORViz3DFixedPlan.h"
#include "mesh/QORViz3DLODFace.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizExtendedPrimitiveSetWithMaterial.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLightSourceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QOR3DVolumeGP.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "reps/QOR3DBagRepWithBox.h"
#include "reps/QOR3DBagRepWithToleranceScale.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DFinalRep.h"
#include "reps/QOR3DFinalReps.h"
#include "reps/QOR3DLDHReps.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QOR3DMirrorRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QOR3DVoxelVolumeRep.h"
#include "reps/QORISO3DBagRep.h"
#include "reps/QORVizVoxelRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DFixedSizeNodeGroupRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalRepConverter.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "shapes/QOR3DTorusRep.h"
#include "support/Held.h"
#include "support/HelperReps.h"
#include "support/Stage.h"
#include "support/TextFormat.h"
#include "support/UVCylinder.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizMonoWireRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "surfacic/QORVizUVRRep.h"
#include "textures/QORTexturePixelImage.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DFixedArrowGP.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DImagePixelGP.h"
#include "twod/QOR2DLeafReps.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DNurbsGP.h"
#include "twod/QOR2DPolyBezierGP.h"
#include "twod/QOR2DPolyPolygonGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DQuadStripGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DScissorBagRep.h"
#include "twod/QOR2DSymbolGP.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

// Four corners of a square of side 2 around the origin, counter-clockwise from the lower left,
// three floats each. Some helpers pass fewer: a count of 9 floats, or of 3 points, leaves out the
// upper left corner.
constexpr float Quad[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0};
constexpr float Normals[] = {0, 0, 1, 0, 0.6f, 0.8f, 0, 0, 1, 0, 0, 1};
constexpr float Up[] = {0, 0, 1};
// These indices count floats, not vertices: 6 is the third corner, which starts at Quad[6]. The
// first three values are one half of the square and the last three the other, so a count of 1
// takes only the lower right half.
constexpr int Triangles[] = {0, 3, 6, 0, 6, 9};
// Float offsets again. The order 0, 3, 9, 6 goes zigzag, so the triangles 0, 3, 9 and 3, 9, 6 fill
// the square. The length counts indices.
constexpr int Strip[] = {0, 3, 9, 6}, StripLength[] = {4};
constexpr int Border[] = {0, 3, 6};

// Two faces on one buffer, one of them with edges.
QOR3DCustomRep* MakePart() {
  // It has four vertices but draws one triangle. All twelve floats are needed nonetheless, because
  // the next face takes its strip from this buffer and reaches offset 9.
  QOR3DFaceGP* const face = new QOR3DFaceGP(Quad, 12, Normals, 12, Triangles, 1, nullptr, 0, nullptr, nullptr,
                                            0, nullptr, nullptr, 0, 0x15, nullptr, nullptr);
  QOR3DFaceGP* const other = new QOR3DFaceGP(face->GetVertexBuffer(), nullptr, 0, Strip, 1, StripLength,
                                             nullptr, 0, nullptr, nullptr);
  QOR3DCustomRep* const part = MakeRep(face, FaceLook(0xCC3311FF));
  part->AddGP(other, FaceLook(0x33AA44FF));
  part->AddGP(new QOR3DEdgeGP(face, other, Border, 3), LineLook(0xFFFF00FF));
  // A count of 2 takes only the first side of Border, and no second face is named, unlike for the
  // edge before.
  part->AddGP(new QOR3DEdgeGPHighCurvatureStep(face, nullptr, Border, 2), LineLook(0x00FFFFFF));
  // One parameter for each of the three points that the edge names.
  const float parameters[] = {0, 0.5f, 1};
  part->AddGP(new QOR3DEdgeGPWithCrvParams(face, nullptr, Border, 3, parameters), LineLook(0xFFFFFFFF));
  // The second face of an edge may have fewer vertices than the edge names.
  QOR3DFaceGP* const small = new QOR3DFaceGP(Quad, 9, Normals, 9, Triangles, 1, nullptr, 0, nullptr, nullptr,
                                             0, nullptr, Quad, 3, 0x15, nullptr, Normals);
  part->AddGP(small, FaceLook(0x3344AAFF));
  // Strip names offset 9. The first face has it, with floats up to 11, but the nine floats of the
  // small one end with the vertex at offset 6.
  part->AddGP(new QOR3DEdgeGP(face, small, Strip, 4), LineLook(0xFF8000FF));
  QORCompositeTPtr<QORCompPolyhedralFlags> flags;
  GetPolyhedralFlagsFromRep(part, flags, true);
  flags->SetTopologyFlag(5);
  part->SetLayerNumber(7);
  part->SetDIZId(1234);
  return part;
}

// The order of the primitives matters to the constructor of FileScene, which fetches numbers 0 and
// 6 from here: the line that MakeRep gets and the planar face. Adding something before the face
// would make it share another primitive.
QOR3DCustomRep* MakePrimitives() {
  const float points[] = {-1.5f, 1, 0, 1.5f, 1, 0, 1.5f, -1, 0};
  // Vertex numbers here, not float offsets as in Triangles. They visit the three points out of
  // order, so the line differs from one drawn without indices.
  const unsigned indices[] = {0, 2, 1};
  const QORMathPointf origin(0.2f, 0.3f, 0);
  QOR3DCustomRep* const rep = MakeRep(new QOR3DLineGP(points, 3, 1, 1), LineLook(0xFF0000FF));
  const auto add = [&](QORGraphicPrimitive* gp) { rep->AddGP(gp, LineLook(0x80FF80FF)); };
  add(new QOR3DPolylineGP(points, 2, 1));
  add(new QOR3DInternalSmoothEdgeGP(points, 3, 1, 1));
  add(new QOR3DIndexedLineGP(points, 3, 3, indices, 1, 1, 1));
  add(new QOR3DMarkerGP(points, 1, STAR, 1));
  add(new QOR3DMarkerGP(points, 3, CROSS, 1));
  add(new QOR3DPlanarFaceGP(Quad, 12, Up, Triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                            0x15, nullptr, nullptr));
  // The text has letters outside ASCII, so its length in bytes need not be its number of letters.
  add(new QOR3DAnnotationTextGP(origin, "Größe", BASECENTER, 0, 0, 0));
  QOR3DArrowGP* const arrow = new QOR3DArrowGP(origin, QORMathDirectionf(1, 0, 0), 1, 1, 0);
  arrow->AssociateText("x");
  add(arrow);
  add(new QOR3DFixedArrowGP(origin, QORMathDirectionf(0, 1, 0), 10, 3, 0));
  add(new QOR3DFixedPlanGP(origin, QORMathDirectionf(1, 0, 0), QORMathDirectionf(0, 1, 0), 5));
  QORPixelImage* const image = new QORPixelImage(4, 4, RGB);
  add(new QOR3DImagePixelGP(origin, image, 2, 3));
  // Gives up the reference that came with new, after the primitive has got the image. From here on
  // the image belongs to the primitive.
  image->Release();
  // Vertex numbers of two of the four corners: the diagonal from the upper left to the lower
  // right.
  const unsigned others[] = {3, 1};
  add(new QOR3DIndexedLineGPVBO(Quad, 4, 2, others, 1, 1, 1));
  // The array serves twice, as the coordinates of the two points and as the parameters along the
  // line.
  add(new QOR3DLineGPWithCrvParams(points, 2, 1, 1, points));
  add(new QOR3DLightSourceGP(QORPositionalLight, QORLightSourceMode{1}, origin, QORMathDirectionf(1, 0, 0),
                             30, 2, 3, 4, 5));
  return rep;
}

// The primitives that no 2D rep of their own holds.
QOR2DCustomRep* MakeDrawing(const QORGraphicAttributeSet& look) {
  // The knots fit a curve of degree 2 with four control points: 4 + 2 + 1 = 7. The first and last
  // value stand three times each, so the curve begins and ends at its outer points, and it runs
  // over the range from 0 to 2 that is passed with it. Changing the number of points means
  // changing knots and weights too.
  const float points[] = {0, 0, 1, 0, 0, 1, 1, 1}, knots[] = {0, 0, 0, 1, 2, 2, 2}, weights[] = {1, 2, 1, 1};
  // Three floats for each of the four points of the quad strip: red, green, blue and white.
  const float colors[] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 1, 1, 1};
  const int counts[] = {4}, kinds[] = {0}, lengths[] = {3}, indices[] = {0, 1, 2};
  const QORMathPoint2Df origin(-1, 0.5f);
  const Held<QORPixelImage> image(new QORPixelImage(2, 2, RGBA));
  QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep(new QOR2DRectangleGP(1, -1, -1, 0, 0), look);
  // The elements of a braced list are evaluated from left to right, so the primitives are created
  // and added in the order in which they stand here, after the rectangle that the rep begins with.
  for (QORGraphicPrimitive* const gp : std::initializer_list<QORGraphicPrimitive*>{
           new QOR2DLineGeometryGP(points, 3, weights, 1, 1), new QOR2DQuadStripGP(points, 4, colors, 200),
           new QOR2DTextGP(origin, "a"), new QOR2DFixedArrowGP(origin, QORMathDirection2Df(1, 0), 8, 2, 1),
           new QOR2DImagePixelGP(origin, image.get(), 1, 2, 3), new QOR2DSymbolGP(origin, points, 4),
           new QOR2DNurbsGP(2, knots, 7, points, 4, 0, 2, weights, 1), new QOR2DPolyBezierGP(points, 4),
           new QOR2DPolyPolygonGP(points, counts, 1, 1),
           new QOR2DPolygonGP(points, 3, 1, 1, kinds, lengths, indices),
           new QOR2DGeometricTextGP(points, "H", 1, 0, 3, 1, QORFont::sGetFont("SSS2.font", 0, false), 0, 10,
                                    0, 1, 0, 0, 0xFFFFFFFF)})
    rep->AddGP(gp, look);
  return rep;
}

// A sheet with a leaf of every kind, cut by a polygon.
QOR2DTo3DRep* MakeSheet() {
  // No length is passed with the scissor, so the array has to tell it: after the leading 1 and 4
  // come eight floats, the four corners of a square from -2 to 2. Whoever adds a corner must
  // change the count in front as well.
  const float points[] = {0, 0, 1, 0, 1, 1}, scissor[] = {1, 4, -2, -2, 2, -2, 2, 2, -2, 2};
  QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
  // Halves what is on the sheet and moves it one to the right: the point (2, 2) lands at (2, 1).
  sheet->SetMatrix(QOR3x3Matrix(QORMathVector2Df(0.5f, 0), QORMathVector2Df(0, 0.5f), QORMathPoint2Df(1, 0)));
  QOR2DScissorBagRep* const window = QOR2DScissorBagRep::CreateRep();
  window->SetScissorPolygon(scissor);
  const QORGraphicAttributeSet look(0xFF040430, 0x4060FFFF);
  window->AddChild(MakeDrawing(look));
  window->AddChild(QOR2DLineRep::CreateRep(points, 3, 1, 1));
  window->AddChild(QOR2DPointRep::CreateRep(points, 3, CROSS, 1));
  window->AddChild(QOR2DArcCircleRep::CreateRep(0, 0, 1, 0, 3, 0));
  window->AddChild(QOR2DArcEllipseRep::CreateRep(0, 0, 1, 2, 0, 3, 0.5, 0));
  window->AddChild(QOR2DPolygonRep::CreateRep(points, 3, 1, 0, nullptr, nullptr, nullptr));
  window->AddChild(QOR2DAnnotationTextRep::CreateRep(QORMathPoint2Df(0, 0), "text", BASELEFT, 0, 0));
  sheet->AddChild(window);
  return QOR2DTo3DRep::CreateRep(sheet, QORMathPointf(0, 0, 1), QORMathDirectionf(1, 0, 0),
                                 QORMathDirectionf(0, 1, 0), 2);
}

// Makes a set of primitives that share a colour, and takes over the caller's references: each
// primitive is released at the end, once the set has it, so callers can pass the result of new
// directly. Faces get an extended set with one look per face, other types a simple set with a
// single look for all.
template <class... Primitive>
QORVizPrimitiveSet* MakeSet(QORVizGeomType type, uint32_t color, Primitive*... primitives) {
  constexpr size_t count = sizeof...(primitives);
  QORVizPrimitive* const given[] = {primitives...};
  // The set gets this array, and nothing here frees it. It comes from malloc, as do the other
  // arrays of plain pointers and looks that are handed to sets and reps; memory from new[] or from
  // the stack would not do in its place.
  auto** const array = static_cast<QORVizPrimitive**>(std::malloc(sizeof given));
  std::copy_n(given, count, array);
  QORVizPrimitiveSet* set;
  if (type == QORVizFace) {
    // One entry per primitive, although all are equal, because the extended set reads a look for
    // each of its faces.
    auto* const looks =
        static_cast<QORGraphicAttributeSet*>(std::malloc(count * sizeof(QORGraphicAttributeSet)));
    std::fill_n(looks, count, FaceLook(color));
    set = new QORVizExtendedPrimitiveSet(count, array, looks, type, 0);
  } else {
    const QORGraphicAttributeSet look = LineLook(color);
    set = new QORVizSimplePrimitiveSet(count, array, &look, type, 0);
  }
  (primitives->Release(), ...);
  return set;
}

// A square with its border, its corners and a coarser triangle.
QORVizVertexBufferRep* MakeBody(QORVizVertexBuffer* buffer) {
  // Float offsets into the buffer. The two triangles make up the square, and the border names the
  // first corner again at its end: five points for four sides.
  const unsigned triangle[] = {0, 3, 6}, other[] = {0, 6, 9}, border[] = {0, 3, 6, 9, 0};
  // The faces bring no coordinates, only indices, so they can be drawn only with the buffer of the
  // rep. Up has room for one normal, which has to serve the whole face.
  const auto makeFace = [](const unsigned* corners) {
    return new QORViz3DFace(corners, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, Up, 0, nullptr);
  };
  auto** const sets = static_cast<QORVizPrimitiveSet**>(std::malloc(3 * sizeof(QORVizPrimitiveSet*)));
  sets[0] = MakeSet(QORVizFace, 0x88AA33FF, makeFace(triangle), makeFace(other));
  sets[1] = MakeSet(QORVizBoundaryEdge, 0x0000FFFF, new QORViz3DEdge(border, 5, 2, 1));
  sets[2] = MakeSet(QORVizFreePoint, 0xFF00FFFF, new QORViz3DMarker(Quad, 3, CROSS, 1),
                    new QORVizIndexed3DMarker(3, STAR));
  QORVizVertexBufferRep* const body = QORVizVertexBufferRep::CreateRep(buffer, 3, sets);
  // The body is given a sag of 0.25 and its further level one of 0.5, so the level with the single
  // triangle is the coarser one.
  body->SetSag(0.25f);
  body->AddLOD(makeFace(triangle), 0.5f, FaceLook(0x8888FFFF));
  // The corners are about 1.41 from the centre, so a radius of 2 holds them. Keep it large enough
  // if Quad grows.
  body->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2, 0));
  return body;
}

// Copies the items into memory from malloc, for arrays that are handed over to sets, reps and
// primitives. Copying backward is what makes the one-line return work: the algorithm returns where
// its last written item is, which is the start of the array. For three items at p it starts from p
// + 3 and returns p, whereas a forward copy would return p + 3.
template <class T>
T* NewArray(std::initializer_list<T> items) {
  return std::copy_backward(items.begin(), items.end(),
                            static_cast<T*>(std::malloc(sizeof(T) * items.size())) + items.size());
}

// A buffer over the first corners of Quad, which has four, so the count must not exceed 4.
// Positions and normals are passed a second time to fill the further channels, which the buffer
// made in the constructor of FileScene leaves empty.
QORVizVertexBuffer* MakeBuffer(unsigned vertexCount) {
  // The casts only fit the parameter types. Both arrays are constants, so nobody may write through
  // these pointers.
  float *const points = const_cast<float*>(Quad), *const normals = const_cast<float*>(Normals);
  return new QORViz3DFaceMutableVertexBuffer(vertexCount, vertexCount, points, normals, points, 3, normals,
                                             nullptr, 0x15);
}

// With materials on the rep, on a face and on a group. One face has more vertices than the rep, in a buffer
// of its own.
QORVizVertexBufferRep* MakePainted() {
  const Held<QORGraphicMaterial> red(new QORGraphicMaterial), textured(new QORGraphicMaterial);
  red->SetColor(QORDiffuseColor, 1, 0, 0);
  red->SetCoefficient(QORTransparency, 0.25f);
  const Held<QORTexturePixelImage> image(new QORTexturePixelImage(4, 4, RGB));
  textured->SetTextureImage(image.get());
  QORMaterialApplication inRed(red.get(), 2, 5), inTexture(textured.get(), 1, 7);
  // The rotation and the mapping are set before the group and the rep get this application, so
  // that both get it complete.
  inTexture.SetUVRotation(0.5f);
  VisMappingOperatorInfo projection;
  projection.m_ImplicitMOP = VisMaterialEnum::eMappingCubic;
  projection.m_Projection = QOR4x4Matrix(QORMathVectorf(0.1f, 2, 3));
  projection.m_UVTransform = QOR3x3Matrix(QORMathVector2Df(0.3f, 4));
  VisMaterialApplication& mapped = *inTexture.GetVisuImpl();
  // AddMapping returns the number of the new mapping, and the slot is then pointed at that number.
  // The mapping therefore has to be filled in beforehand.
  mapped.SetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Custom2, mapped.AddMapping(projection, -1));

  // The first face reads offsets 0, 3 and 6, which the nine floats of the common buffer cover. The
  // second also reads 9, the fourth corner, which only the buffer with four vertices has; without
  // its own buffer it would read past the end.
  const Held<QORVizVertexBuffer> common(MakeBuffer(3)), own(MakeBuffer(4));
  // Both faces use the same offsets and differ in the length: the first reads 3 from the start of
  // lengths, the second starts one entry later and reads 4.
  const unsigned fan[] = {0, 3, 6, 9}, lengths[] = {3, 4};
  // This face has its three corners twice, as a strip and as a fan. The second face has only a
  // fan.
  const Held<QORViz3DFace> first(
      new QORViz3DFace(nullptr, 0, fan, 1, lengths, fan, 1, lengths, nullptr, 0, nullptr)),
      second(new QORViz3DFace(nullptr, 0, nullptr, 0, nullptr, fan, 1, lengths + 1, nullptr, 1, own.get()));
  // One list for each face, in the order of the faces. Only the first is filled, so the second
  // face has no material of its own. The lists have constructors, so they come from new[] and not
  // from NewArray.
  auto* const applications = new list<QORMaterialApplication>[2];
  applications[0].AppendItem(&inRed);
  QORGroupOfFacesWithMaterials group("top");
  group.AddFace(1);
  group.AddMaterialApplication(inTexture);
  QORVizPrimitiveSet* const faces =
      new QORVizExtendedPrimitiveSetWithMaterial(2, NewArray<QORVizPrimitive*>({first.get(), second.get()}),
                                                 NewArray({FaceLook(0x445566FF), FaceLook(0x665544FF)}),
                                                 applications, 1, NewArray({&group}), QORVizFace);
  QORVizPrimitiveSet* const symbols = MakeSet(
      QORVizOtherGeom, 0xFFFFFFFF,
      new QORViz3DFixedPlan(QORMathPointf(), QORMathDirectionf(1, 0, 0), QORMathDirectionf(0, 1, 0), 5, 1));
  QORVizVertexBufferRep* const rep = QORVizVertexBufferRep::CreateRep(
      common.get(), 4,
      NewArray({faces, MakeSet(QORVizWireEdge, 0x00FF00FF, new QORViz3DLine(Quad, 3, 1, 1, 0)),
                MakeSet(QORVizIsopar, 0x00FF00FF, new QORViz3DLine(Quad, 2, 1, 1, 0)), symbols}));
  rep->AddLOD(new QORViz3DLODFace(fan, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, Up), 0.5f,
              FaceLook(0x8888FFFF));
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2, 0));
  rep->AddMaterialApplication(inRed);
  rep->AddMaterialApplication(inTexture);
  return rep;
}

// Two faces on one buffer, one with a material; an edge, an iso, elements, a level and a group.
QORSurfacicRep* MakeSurfacic() {
  // The order of the calls matters: the edge asks the rep for its faces 0 and 1, so both must have
  // been added before it. Faces, level and rep all refer to the same buffer.
  QORSurfacicRep* const rep = QORSurfacicRep::CreateRep();
  const Held<QORVizVertexBuffer> buffer(MakeBuffer(4));
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const auto makeFace = [&](const int* corners) {
    return new QOR3DFaceGP(buffer.get(), corners, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr);
  };
  rep->AddGeomFace(makeFace(Triangles), QORAllocateAttributes(FaceLook(0x112233FF)));
  // The second half of the square, as the offsets start at 0, 6, 9. It has a material and no
  // attributes, the other way round from the first face.
  rep->AddGeomFace(makeFace(Triangles + 3), nullptr, material.get(), nullptr);
  rep->AddGeomEdge(new QOR3DEdgeGP(rep->GeomFace(0), rep->GeomFace(1), Border, 3));
  rep->SetGeomEdgesAttribut(LineLook(0x332211FF));
  // Two lines of different lengths that are added as one iso, with a count of 2 and one look for
  // both.
  QOR3DLineGP* lines[] = {new QOR3DLineGP(Quad, 2, 1, 1), new QOR3DLineGP(Quad, 3, 1, 1)};
  rep->AddGeomIso(lines, QORAllocateAttributes(LineLook(0x777777FF)), 2);
  const float base[] = {1.5f, -1, 0}, axis[] = {0, 0.5f, 0};
  rep->AddGeomElt(QOROtherElement, new QOR3DCylinderGP(base, axis, 0.2f, 0.05f),
                  QORAllocateAttributes(FaceLook(0xAA00AAFF)));
  // Two rings of three points each, the first at height 0 and the second at height 1. They belong
  // to the two points of the centre line, from (1.1, 1.1, 0) to (1.1, 1.1, 1). The counts 2 and 3
  // passed along must match: 2 * 3 points are 18 floats.
  float* const rings = NewArray<float>({1, 1, 0, 1.2f, 1, 0, 1, 1.2f, 0, 1, 1, 1, 1.2f, 1, 1, 1, 1.2f, 1});
  rep->AddGeomElt(
      QOROtherElement,
      new QOR3DCurvedPipeGP(NewArray<float>({1.1f, 1.1f, 0, 1.1f, 1.1f, 1}), 2, rings, 3, Up, Up, 0.1f),
      QORAllocateAttributes(FaceLook(0x00AAAAFF)));
  rep->AddGeomElt(QORVolumeElement, new QOR3DVolumeGP, nullptr);
  rep->SetVertexBuffer(buffer.get());
  rep->SetGeomSag(0.25f);
  rep->AddLOD(makeFace(Triangles), QORAllocateAttributes(FaceLook(0x445566FF)), 1000);
  QORGroupOfFacesWithMaterials group("Lid");
  group.AddFace(1);
  rep->AddGroupOfFacesWithMaterials(&group);
  return rep;
}

QOR3DRep* MakeVoxelTree() {
  QORVizPtrList<_QORVizOctreeLevel> levels;
  // The vectors end with the loop, so each level gets an array of its own with a copy of the
  // bytes. The size is stored beside it because the array can't tell it. The levels are appended
  // in the order in which the tree has them.
  for (const auto& bytes : {std::vector<uint8_t>{0x41}, std::vector<uint8_t>{0x80, 0x03}}) {
    auto* const level = new _QORVizOctreeLevel;
    level->size = static_cast<uint32_t>(bytes.size());
    level->bytes = new uint8_t[bytes.size()];
    std::ranges::copy(bytes, level->bytes);
    levels.AppendItem(level);
  }
  return QORVizVoxelRep::CreateRep(QORMathPointf(1, 1, 0), 0.5f, levels);
}

// A wire, and voxels, in a bag that says so.
QOR3DBagRep* MakeWires() {
  QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
  wire->AddGeomElt(QORWireEdge, new QOR3DLineGP(Quad, 3, 1, 1), QORAllocateAttributes(LineLook(0x8800FFFF)));
  // Added with empty attributes and given its look afterwards, by type and by number within the
  // type. The number 0 is thus the point, although the wire edge was added before it.
  wire->AddGeomElt(QORBoundaryPoint, new QOR3DMarkerGP(Quad, 1, CROSS, 1), QORAllocateAttributes({}));
  wire->SetGeomEltAttribut(QORBoundaryPoint, 0, LineLook(0xFF8800FF));
  QOR3DBagRep* const bag = QOR3DSemanticBagRep::CreateRep(QOR3DSemanticBagRep::Wires);
  bag->AddChild(*wire);
  // Two by two by two voxels of one byte each, so the string must have exactly eight characters
  // before its end.
  bag->AddChild(*QOR3DVoxelVolumeRep::CreateRep(2, 2, 2, IVisTextureFormat::eL8, "a..b...c", "."));
  bag->AddChild(*MakeVoxelTree());
  return bag;
}

// Hidden: old files can't hold all of them.
QOR3DBagRep* MakeHelpers() {
  QOR3DBagRep* const helpers = QOR3DBagRep::CreateRep();
  // Goes by the list of kinds, so a kind added there becomes part of the scene, and of what is
  // saved, without a change here.
  for (const HelperReps::Kind& kind : HelperReps::kinds) helpers->AddChild(kind.make());
  helpers->AddChild(
      QOR3DMirrorRep::CreateRep(Quad, 12, Up, Triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr));
  helpers->SetShowMode(1, 0);
  return helpers;
}

// Their coarse levels are shown, and share a square.
QOR3DBagRep* MakeProducts() {
  // This one square is the coarse content of both the level rep and the level bag below, each time
  // within a bag of its own.
  QOR3DRep* const square = MakeSquare(-1.7f, -1.2f, 2, 0.1f, 0x40C0FFFF);
  QOR3DLodRep* const levels = QOR3DLodRep::CreateRep();
  levels->AddLod(MakeSquare(-1.7f, -1.2f, 2, 0.2f, 0xFF0000FF), 0);
  // The finest level has the value 0 and this one a value barely above it, so the coarse level is
  // good enough for any ordinary view. The fine squares are red and the shared one is light blue,
  // so a picture shows which level was taken.
  levels->AddLod(MakeBag({}, square), 1e-9f);
  QOR3DLodBagRep* const levelBag = QOR3DLodBagRep::CreateRep();
  // Moves the second pair up by 0.4, as otherwise its square would lie exactly on that of the
  // first.
  levelBag->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 0.4f, 0)));
  // The ordinary child is the fine level of such a bag. Coarser ones go in through AddLodRep, with
  // the value from which they apply.
  levelBag->AddChild(MakeSquare(-1.7f, -1.2f, 2, 0.2f, 0xFF0000FF));
  levelBag->AddLodRep(MakeBag({}, square), 1e-9f);
  QOR3DFilterBagRepWithToleranceScale* const scaled = QOR3DFilterBagRepWithToleranceScale::CreateRep();
  scaled->SetToleranceScale(2);
  QOR3DPLMBagRep* const product = QOR3DPLMBagRep::CreateRep();
  product->SetPLMRenderingStyle(3, 300);
  for (QORRep* const child : std::initializer_list<QORRep*>{
           levels, levelBag, scaled, QOR3DNoOccObsPLMBagRep::CreateRep(), QOR3DFinalFilterBagRep::CreateRep(),
           QOR3DFinalPLMBagRep::CreateRep(), QOR3DFinalLightSourceRep::CreateRep(),
           QOR3DLDHBagRep::CreateRep(), QOR3DLDHGeomRep::CreateRep(), QORISO3DBagRep::CreateRep(0)})
    product->AddChild(child);
  return product;
}

// Bags without a record of their own, one of a file, and one of wires.
QOR3DBagRep* MakeOthers() {
  // A bag that collects the less common reps. The file named below is only referred to, nothing
  // here opens or creates it.
  QOR3DBagRep* const others = QOR3DFinalBagRep::CreateRep();
  others->AddChild(*QOR3DBagRepWithBox::CreateRep());
  others->AddChild(*QORQMVRep::CreateRep("elsewhere.qmv"));
  others->AddChild(*MakeWires());
  others->AddChild(*Vis3DNodeGroupRep::CreateRep());
  others->AddChild(*Vis3DFixedSizeNodeGroupRep::CreateRep());
  others->AddChild(*Vis3DBillboardRep::CreateRep());
  others->AddChild(*QOR3DBoundingBoxRep::CreateRep());
  others->AddChild(*MakeHelpers());
  others->AddChild(*MakeProducts());
  return others;
}

// Two squares that one filter cuts, each in its own place.
QOR3DBagRep* MakeClipped() {
  // The plane goes through the origin and leans at 45 degrees between x and y. Each bag has its
  // square at its own origin and moves it by its matrix, so the same filter object can serve both.
  const float point[] = {0, 0, 0}, normal[] = {1, 1, 0};
  const Held<QORVisFilter> filter(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0x3C));
  QOR3DBagRep* const both = QOR3DBagRep::CreateRep();
  for (const float x : {0.5f, 1.5f}) {
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(x, -1.2f, 1.5f)));
    bag->AddFilter(filter.get());
    bag->AddChild(*MakeSquare(0, 0, 0, 0.2f, 0xFFFF00FF));
    both->AddChild(*bag);
  }
  return both;
}

// Its letters are larger than the view: a bag makes them small.
QOR3DBagRep* MakeTextureText() {
  const auto format =
      GetTextFormat("DejaVu Serif", 24, QORFreeType::FontWeightBold, QORFreeType::FormatHint3D);
  auto* const text = new QORFreeTypeTextGP(QORMathPointf(-3, 1, 0), "Maß", format.get());
  // The colours have four floats and the offset three. The offset moves the shadow to the right,
  // down and, with -1 in z, behind the letters.
  const float red[] = {1, 0, 0, 1}, blue[] = {0, 0, 1, 1}, offset[] = {3, -3, -1};
  text->SetOutline(1), text->SetOutlineRadius(32), text->SetOutlineColor(red);
  text->SetShadow(1), text->SetShadowOffset(offset), text->SetShadowColor(blue);
  // Makes one unit of the text as large as one pixel of the stage. The origin of the text shrinks
  // as well: its -3 and 1 put it three pixels to the left of and one above the place of the bag.
  constexpr float Scale = 1.f / Stage::PixelsPerUnit;
  return MakeBag(QOR4x4Matrix(QORMathVectorf(Scale, 0, 0), QORMathVectorf(0, Scale, 0),
                              QORMathVectorf(0, 0, Scale), QORMathVectorf(-0.5f, 0.9f, 2)),
                 MakeRep(text, LineLook(0x00FF00FF)));
}

// Two groups share a square. One also has its corners, in the same buffer and with instances.
QOR3DBagRep* MakeGroups() {
  VisCoreFactory* factory;
  VisCoreFactory::GetCoreFactory(factory);
  // Takes the array by reference, so that sizeof gives all its bytes: 48 for the twelve floats of
  // Quad and 16 for the strip. A pointer passed here would give only its own size.
  const auto makeBuffer = [&](const auto& data) {
    VisRawBuffer* buffer;
    factory->CreateCPUGPURawBuffer(sizeof data, VisRawBufferAllocation_Default, VisRawBufferContent_Any, data,
                                   &buffer);
    return Held<VisRawBuffer>(buffer);
  };
  // The leading 9 is no vertex and must be skipped: the indices start at byte 2, which is one
  // 16-bit value, and seven of the eight are used. 0xFFFF starts a new strip, so 0, 1, 3 and 3, 1,
  // 2 are the two halves of the square. These are vertex numbers, not float offsets.
  const uint16_t strip[] = {9, 0, 1, 3, 0xFFFF, 3, 1, 2};
  const Held<VisRawBuffer> points = makeBuffer(Quad), corners = makeBuffer(strip);
  VisVerticesDescription* vertices;
  VisIndicesDescription* indices;
  factory->CreateVerticesDescription(&vertices);
  factory->CreateIndicesDescription(&indices);
  vertices->SetComponent(VisVertexComponent_Position, points.get(), 4, 3, VisDataType_Float, 0,
                         VisVerticesDescriptionCardinality_PerVertex, 0);
  // One normal for all vertices, hence the single cardinality: Up has only three floats, and one
  // per vertex would need twelve. The temporary handle ends with this statement, after which the
  // description has to keep the buffer.
  vertices->SetComponent(VisVertexComponent_Normal, makeBuffer(Up).get(), 4, 3, VisDataType_Float, 0,
                         VisVerticesDescriptionCardinality_Single, 0);
  indices->SetIndices(corners.get(), 7, VisDataType_UInt16, 2);
  VisPrimitive *const square = new VisPrimitive, *const dots = new VisPrimitive;
  square->SetVerticesDescription(vertices), dots->SetVerticesDescription(vertices);
  square->StoreIndicesDescription(indices, VisDrawType_TriangleStripRestart);
  // Without indices, the four vertices are drawn in the order of the buffer.
  dots->StoreIndicesDescription(nullptr, VisDrawType_Points);
  // Only now, since both primitives needed the descriptions. From here on the primitives keep
  // them.
  vertices->Release(), indices->Release();

  const Held<VisAttribute> look(new VisAttribute), instanced(new VisAttribute);
  look->SetGAS(FaceLook(0x123456FF));
  instanced->SetGAS(LineLook(0x654321FF));
  // Four instances, as the buffer of points that doubles as the instance buffer has four entries.
  // The same variable also supplies the point type, so changing the count changes that too.
  uint32_t instanceCount = 4;
  VisRawBuffer* instances = points.get();
  QOR4x4Matrix textureMatrix(QORMathVectorf(1, 2, 3));
  instanced->SetValue(VisAttributeID_TextureMatrix, VisDataType_Matrix4x4Object, &textureMatrix);
  instanced->SetValue(VisAttributeID_PointType, VisDataType_UInt32, &instanceCount);
  instanced->SetValue(VisAttributeID_InstanceCount, VisDataType_UInt32, &instanceCount);
  // The value of this attribute is itself a pointer, so the address of the pointer is passed, not
  // the pointer.
  instanced->SetValue(VisAttributeID_InstanceBuffer, VisDataType_Pointer, &instances);
  QOR3DBagRep* const both = QOR3DBagRep::CreateRep();
  VisPrimitiveGroupRep* const groups[] = {VisPrimitiveGroupRep::CreateRep(),
                                          VisPrimitiveGroupRep::CreateRep()};
  // Each group takes over one reference to what it gets. The square goes into two groups and new
  // gave it one reference, so it needs a second. The dots go into one group and need none.
  square->AddRef();
  for (VisPrimitiveGroupRep* const group : groups) {
    group->AddVisPrimitive(square, *look);
    group->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2, 0));
    both->AddChild(*group);
  }
  groups[1]->AddVisPrimitive(dots, *instanced);
  return both;
}

QOR3DLightSourceRep* MakeLight() {
  QOR3DLightSourceRep* const light = QOR3DLightSourceRep::CreateRep();
  light->SetShadowFlag(1);
  light->SetUpAndRightParameters({0, 1, 0}, {1, 0, 0});
  light->SetRectangleArea(2, 3);
  // A single grey pixel with the value 7. The array that holds it is a temporary and ends with
  // this statement, so the image has to be made within it.
  QORTexturePixelImage* const profile =
      new QORTexturePixelImage(1, 1, L, std::array<unsigned char, 1>{7}.data());
  light->SetProfile(profile);
  profile->Release();
  return light;
}

// Small ones, in a row from this height on.
QOR3DBagRep* MakeRow(float y, std::initializer_list<QOR3DRep*> reps) {
  // A tenth of the size: a shape two units wide takes 0.2, which fits the step of 0.26 between
  // neighbours. Beginning at -1.8, the fourteenth shape stands at -1.8 + 13 * 0.26 = 1.58. A
  // longer row has to be checked against the width of the view.
  constexpr float Scale = 0.1f;
  QOR3DBagRep* const row = QOR3DBagRep::CreateRep();
  for (float x = -1.8f; QOR3DRep* const rep : reps) {
    row->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(Scale, 0, 0), QORMathVectorf(0, Scale, 0),
                                        QORMathVectorf(0, 0, Scale), QORMathVectorf(x, y, 3)),
                           rep));
    x += 0.26f;
  }
  return row;
}

QOR3DBagRep* MakeShapes() {
  const QORMathAxis axis;
  QOR3DCurvedPipeRep* const pipe = QOR3DCurvedPipeRep::CreateRep(0.5f, 0.05f);
  const float base[] = {0, -1, 0}, along[] = {0, 2, 0};
  // The pipe is created from two numbers and gets its geometry only here, as level 0: a cylinder
  // with the same 0.5 and 0.05, from -1 to 1 along y.
  pipe->AddLOD(0, new QOR3DCylinderGP(base, along, 0.5f, 0.05f));
  return MakeRow(1.37f, {QOR3DCylinderRep::CreateRep({0, -1, 0}, {0, 1, 0}, 1, nullptr), pipe,
                         QOR3DTorusRep::CreateRep(axis, 0.8, 0.3, 0, 3, 0.05),
                         QOR3DCuboidRep::CreateRep({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 3),
                         QOR3DSimpleConeRep::CreateRep({0, -1, 0}, {0, 1, 0}, 1, 6),
                         QOR3DSimpleSphereRep::CreateRep({}, 1, 4),
                         QOR3DCanonicalCuboidRep::CreateRep({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                         QOR3DCanonicalSphereRep::CreateRep({}, 1),
                         QOR3DCanonicalPartialSphereRep::CreateRep(axis, 1, 0, 3, 0, 1),
                         QOR3DCanonicalCylinderRep::CreateRep({0, -1, 0}, {0, 1, 0}, 1),
                         QOR3DCanonicalConeRep::CreateRep({0, -1, 0}, {0, 1, 0}, 1, 0.5),
                         QOR3DCanonicalTorusRep::CreateRep({}, {0, 0, 1}, 0.3, 0.8),
                         QOR3DCanonicalPartialTorusRep::CreateRep(axis, 0.3, 0.8, 2),
                         QOR3DCanonicalCurvedPipeRep::CreateRep({{-1, 0, 0}, {0, 0, 0}, {1, 1, 0}}, 0.3,
                                                                {-1, 0, 0}, {1, 1, 0})});
}

// A UV body, a UV wire, a proxy, and a rep that names a file.
QOR3DBagRep* MakeBodies() {
  // Two points at distance 1 from the origin. They lie on the circle of radius 1 that the line
  // gets as its geometry, and have to stay on it if either is changed.
  const float arc[] = {1, 0, 0, 0, 1, 0};
  auto* const line = new QORVizUV3DCanonicalLine(arc, 2, 1, 1, 0);
  line->SetGeometry(Held<QORUVGeometry>(new QORUVCircle({}, {0, 0, 1}, 1)).get());
  QORVizMonoWireRep* const wire = QORVizMonoWireRep::CreateRep();
  wire->SetWireEdge(line, LineLook(0x00FF00FF));
  // The count of 1 takes only the first point, so the marker stands at the start of the line.
  wire->SetWirePoints(new QORVizUV3DMarker(arc, 1, DOT, 1), nullptr, LineLook(0x00FF00FF));
  wire->SetMesh0Quality(0.3f);
  wire->SetBoundingElement({{}, 1.5f});
  QORVizSurfacicRepProxy* const proxy = QORVizSurfacicRepProxy::CreateRep();
  // Set by the conversion below, which makes a full rep of the cone. The proxy is then built from
  // it, and the handle around it lets it go when that statement ends.
  QORSurfacicRep* full;
  QOR3DCanonicalRepConverter::ConvertToSurfacicRepWithTopology(
      *Held<QOR3DCanonicalRep>(QOR3DCanonicalConeRep::CreateRep({0, -1, 0}, {0, 1, 0}, 1, 0.5)), full, true);
  proxy->BuildFrom(Held<QORSurfacicRep>(full).get(), 1);
  // Files refine them, which a frame does only from near by, so they are hidden.
  QORVizUV3DRep* const body = UVCylinder::MakeCylinder();
  for (QOR3DRep* const rep : std::initializer_list<QOR3DRep*>{body, wire}) rep->SetShowMode(1, 0);
  return MakeRow(-1.37f, {body, wire, proxy, QORVizUVRRep::CreateRep("elsewhere.uvr")});
}

}  // namespace

// Makes the pieces first and adds them to the root at the end. Some are used more than once on
// purpose: one part in two bags, one vertex buffer in two bodies, and primitives of one rep in
// another. Such sharing has to survive a file.
FileScene::FileScene() {
  QOR3DBagRep* const all = QOR3DBagRep::CreateRep();
  // The member takes over the new bag at once, and the plain pointer is only for adding children.
  root.reset(all);
  QOR3DCustomRep* const part = MakePart();
  QOR3DBagRep* const wrapped =
      MakeBag(QOR4x4Matrix(QORMathVectorf(0.3f, 0.4f, 0.5f)), MakeBall(0, 0, 0, 0.7f, 0x8080FFFF));
  wrapped->SetUuid(QORUuid("00112233-4455-6677-8899-aabbccddeeff"));
  wrapped->SetHighlightMode(1, 0);
  QOR3DCustomRep* const primitives = MakePrimitives();
  QOR3DCustomRep* const same = QOR3DCustomRep::CreateRep();
  // The second 6 puts a primitive twice into the same rep. The rep takes one reference per
  // distinct primitive, so one is added only if the primitive isn't in it yet: for 0 and the first
  // 6 the index is negative and AddRef runs, for the second 6 it doesn't. The first rep keeps its
  // own references throughout.
  for (const int index : {0, 6, 6}) {
    QORGraphicPrimitive* const gp = primitives->GetGP(index);
    if (same->GetGeomIndex(gp) < 0) gp->AddRef();
    same->AddGP(gp, LineLook(0x102030FF));
  }
  QOR3DBagRepWithToleranceScale* const scaled = QOR3DBagRepWithToleranceScale::CreateRep();
  scaled->SetToleranceScale(0.25f);
  scaled->AddChild(*MakeSquare(-1, 1, 1, 0.3f, 0xFF00FFFF));
  QOR3DFinalRep* const plain = QOR3DFinalRep::CreateRep();
  plain->SetShowMode(1, 0);
  // Positions and normals only, in contrast to MakeBuffer.
  QORVizVertexBuffer* const buffer = new QORViz3DFaceMutableVertexBuffer(
      4, 4, const_cast<float*>(Quad), const_cast<float*>(Normals), nullptr, 0, nullptr, nullptr, 0x15);
  QOR3DBagRep* const body = MakeBag(QOR4x4Matrix(QORMathVectorf(-1, -1, 0.5f)), MakeBody(buffer));
  QORVizVertexBufferRep* const sameBuffer = MakeBody(buffer);
  // Has to wait until both bodies have the buffer.
  buffer->Release();
  for (QORRep* const child :
       std::initializer_list<QORRep*>{wrapped,
                                      MakeBag(QOR4x4Matrix(), part),
                                      MakeBag(QOR4x4Matrix(QORMathVectorf(1, 0, 0)), part),
                                      primitives,
                                      same,
                                      scaled,
                                      MakeSheet(),
                                      plain,
                                      body,
                                      sameBuffer,
                                      MakeBag(QOR4x4Matrix(QORMathVectorf(-1.5f, 0, -1)), MakePainted()),
                                      MakeOthers(),
                                      MakeSurfacic(),
                                      MakeClipped(),
                                      MakeTextureText(),
                                      MakeGroups(),
                                      MakeLight(),
                                      QOR3DPointCloudRep::CreateRep(),
                                      MakeShapes(),
                                      MakeBodies()})
    all->AddChild(*child);
}

// Writes the graph and returns the bytes, or an empty string if the writer reports an error. As
// the header has no time in it, equal graphs can give equal bytes, which is what tests rely on
// when they compare a file with the save of what was read from it.
std::string Save(QORRep& root, QORVizTargetQMV target) {
  QORQMVSetting settings(QORQMVSetting::Usual);
  QORQmvHeader header;  // without a time
  char* bytes;
  unsigned size;
  // Anything but zero is a failure. In that case the buffer is neither read nor freed, as it may
  // never have been set.
  if (QmvWriteMain(&root, QORQMVCompoundStorage, target, bytes, size, settings, nullptr, &header, nullptr))
    return {};
  const std::string file(bytes, size);
  std::free(bytes);
  return file;
}

// Reads from the memory of the string, which the caller keeps alive during the call. The size is
// passed as unsigned, so a file must be smaller than 4 GiB. The caller gets status and root
// together and has to let go of the root, which is null when the file was refused.
qmvFileStatus Load(const std::string& file, int maxThreads) {
  return QmvReadMain(QORQMVCompoundStorage, 6, nullptr, file.data(), static_cast<unsigned>(file.size()),
                     nullptr, nullptr, maxThreads, nullptr);
}

// Returns the pixels of one picture. The root must be a 3D rep, since the cast doesn't check it.
// The rep leaves the viewpoint before the stage ends, and the pixels are those drawn before that.
std::vector<uint32_t> Draw(QORRep& root) {
  Stage stage;
  auto* const rep = static_cast<QOR3DRep*>(&root);
  stage.Add(rep);
  stage.Draw();
  stage.GetViewpoint().RemoveRep(rep);  // it is the caller's
  return stage.GetPixels();
}

// Counts the paths picked in a square window around the given point; the one half size serves for
// both directions. The same demand on the type of the root holds as for Draw. No picture is drawn
// first, as the picking render goes through the viewpoints by itself.
int CountHits(QORRep& root, float x, float y, float halfSize) {
  Stage stage;
  auto* const rep = static_cast<QOR3DRep*>(&root);
  stage.Add(rep);
  // Filled by the render, which is given it on construction, so the list must be declared first
  // and outlive it.
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), x, y, halfSize, halfSize, hits);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  stage.GetViewpoint().RemoveRep(rep);
  return hits.GetPathCount();
}
