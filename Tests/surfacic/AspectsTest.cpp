/*
 * Checks by pixels how bodies of faces and edges are drawn: under a box filter, as solids, without
 * attributes, with hidden edges and with textures. ForBoth runs most checks twice, on a body and
 * on a proxy built from it, as both have to look alike. Other tests compare a textured UV rep with
 * its conversion to a standard rep, and the last one hands primitives to a proxy directly. Some
 * tests change settings that outlast a stage, and these have to be set back at the end.
 */
#include <gtest/gtest.h>

#include "Bodies.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORVisAppliedMaterial.h"
#include "mesh/QORVizExtendedPrimitiveSetWithMaterial.h"
#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "reps/QOR3DBagRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/UVCylinder.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORRefinementEngine.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "surfacic/QORVizUVRepConversion.h"
#include "textures/QORTexturePixelImage.h"

namespace {

// The background: no colour, but full alpha in the lowest byte.
constexpr uint32_t Black = 0xFF;
constexpr int Middle = Stage::Height / 2;

Held<QORVizSurfacicRepProxy> MakeProxy(QORSurfacicRep& body) {
  Held<QORVizSurfacicRepProxy> proxy(QORVizSurfacicRepProxy::CreateRep());
  proxy->BuildFrom(&body, 1);
  return proxy;
}

// The body itself, then its proxy.
void ForBoth(const Held<QORSurfacicRep>& body, auto&& check) {
  check(*body);
  SCOPED_TRACE("proxy");
  // The proxy is a temporary that lives until the check returns, so a check must not keep the rep
  // beyond that.
  check(*MakeProxy(*body));
}

// Faces are drawn whole or not at all, and seams never.
TEST(BodyAspects, ABoxTakesAwayBodiesWithoutAnyPrimitiveInIt) {
  const Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  for (const float left : {-1.8f, 0.8f})
    body->AddGeomFace(MakeFace(left), QORAllocateAttributes(FaceLook(Red)));
  const int corners[] = {0, 3};
  auto* const seam = new QOR3DEdgeGP(body->GeomFace(0), nullptr, corners, 2);
  seam->SetSeam(1);
  body->AddGeomEdge(seam);
  // An edge also counts right beside the box.
  const int border[] = {0, 9};
  body->AddGeomEdge(new QOR3DEdgeGP(body->GeomFace(1), nullptr, border, 2));
  const float normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
  ForBoth(body, [&](QOR3DRep& rep) {
    // The first box, from -0.2 to 0.2, lies in the gap between the faces, inside the extent of the
    // body but without any primitive. The second ends 0.005 before the face at 0.8, and the third
    // reaches into it.
    for (const auto& [right, isSeen] : {std::pair(0.2f, false), {0.795f, true}, {1.f, true}}) {
      Stage stage;
      stage.GetViewpoint().SetMain3DViewpoint(1);
      const float points[] = {-0.2f, 0, 0, right, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
      stage.GetSupport().SetBoxPointAndNormal(6, points, normals);
      stage.Add(&rep);
      stage.Draw();
      // Pixel 160 is x = (160 - 100) / 50 = 1.2, outside all three boxes, so it shows that the
      // filter keeps the face whole and does not clip it.
      EXPECT_EQ(stage.At(160, Middle) != Black, isSeen);
      // Add takes over a reference, but here the rep still belongs to its Held. It must leave the
      // viewpoint before the stage ends, or the next round would use a rep that has been let go.
      stage.GetViewpoint().RemoveRep(&rep);
    }
  });
}

// The box holds none of the corners of a face that is larger.
TEST(BodyAspects, ABoxKeepsLargeFacesWhereverTheyLie) {
  const Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  body->AddGeomFace(MakeFace(-0.5f), QORAllocateAttributes(FaceLook(Red)));
  const float normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
  const float points[] = {0.9f, 0, 0, 1.1f, 0, 0, 0, -0.1f, 0, 0, 0.1f, 0, 0, 0, -1, 0, 0, 1};
  ForBoth(body, [&](QOR3DRep& rep) {
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.GetSupport().SetBoxPointAndNormal(6, points, normals);
    // This time the bag keeps the reference it takes over, so one is added for it and the rep need
    // not be removed.
    rep.AddRef();
    // A quarter turn and a shift take (x, y) to (1 - y, x), so the body's origin lands at (1, 0),
    // in the middle of the box and at pixel 150. Tested in the body's own frame without this
    // matrix, the box would lie elsewhere.
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(0, 1, 0), QORMathVectorf(-1, 0, 0), QORMathVectorf(0, 0, 1),
                                   QORMathVectorf(1, 0, 0)),
                      &rep));
    stage.Draw();
    EXPECT_NE(stage.At(150, Middle), Black);
  });
}

// A green square towards the eye, and behind it a red one that looks away.
TEST(BodyAspects, ASolidShowsItsInsideThroughTransparentFaces) {
  // The mode is shared by all stages, so the former one is put back at the end.
  const int former = QORGetBackFaceCullingMode();
  QORSetBackFaceCullingMode(1);
  for (const bool isTransparent : {false, true}) {
    const Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
    // The red square spans x from 0 to 1 at z = -1, and both its normal and the turn of its
    // corners face away from the eye.
    const float points[] = {0, -.5f, -1, 0, .5f, -1, 1, .5f, -1, 1, -.5f, -1}, normal[] = {0, 0, -1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    QORGraphicAttributeSet front = FaceLook(0x00FF0080);
    front.SetTransparentMode(isTransparent);
    body->AddGeomFace(MakeFace(-1), QORAllocateAttributes(front));
    body->AddGeomFace(new QOR3DFaceGP(points, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                      nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                      QORAllocateAttributes(FaceLook(Red)));
    QORGraphicAttributeSet solid;
    // The type is set on the body as a whole, not on its faces; it is what makes the two faces a
    // solid.
    solid.SetType(QORTypeVolume);
    body->SetGraphicAttributeSet(solid);
    ForBoth(body, [&](QOR3DRep& rep) {
      Stage stage;
      stage.Add(&rep);
      stage.Draw();
      // Pixel 125 is x = 0.5, on the red square. Its back is left out while the front is opaque,
      // and must appear once the front is transparent.
      EXPECT_EQ(stage.At(125, Middle) != Black, isTransparent);
      stage.GetViewpoint().RemoveRep(&rep);
    });
  }
  QORSetBackFaceCullingMode(former);
}

TEST(BodyAspects, AFaceWithoutAttributesHidesAndIsHidden) {
  const Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  body->AddGeomFace(MakeFace(-1, 2), nullptr);
  ForBoth(body, [&](QOR3DRep& rep) {
    Stage stage;
    stage.Add(&rep);
    // The number serves as both x and z: the left square lies behind the plane z = 0 and the right
    // one in front of it.
    for (const float z : {-0.5f, 0.5f}) stage.Add(MakeSquare(z, 0, z, 0.4f, Red));
    stage.Draw();
    // The face has no look of its own, yet it must still cover the left square at x = -0.5 and
    // leave the right one at x = 0.5 visible.
    EXPECT_NE(stage.At(75, Middle), Red);
    EXPECT_EQ(stage.At(125, Middle), Red);
    stage.GetViewpoint().RemoveRep(&rep);
  });
}

// Also smooth ones where these are faint.
TEST(BodyAspects, HiddenEdgesShowThroughFaces) {
  const float line[] = {-1.4f, 0, -1, 1.4f, 0, -1, 0, 0, 0};
  const int ends[] = {0, 3};
  // This face has no triangles and only lends its points to the edge, which runs from x = -1.4 to
  // 1.4 behind the body.
  const Held<QOR3DFaceGP> carrier(new QOR3DFaceGP(line, 9, nullptr, 0, nullptr, 0, nullptr, 0, nullptr,
                                                  nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr,
                                                  nullptr));
  for (const bool isSmooth : {false, true}) {
    SCOPED_TRACE(isSmooth);
    // A new body for each kind of edge, as the edge stays in it.
    const auto body = MakeBody();
    auto* const edge = new QOR3DEdgeGP(carrier.get(), nullptr, ends, 2);
    isSmooth ? body->AddGeomElt(QORInternalSmoothEdge, edge, nullptr) : body->AddGeomEdge(edge);
    ForBoth(body, [&](QOR3DRep& rep) {
      for (const bool isOn : {false, true}) {
        Stage stage;
        stage.GetSupport().SetViewMode(QORViewEdges | QORViewTransparentSmoothEdges, 1);
        stage.GetSupport().SetViewMode(QORViewHiddenEdges, isOn);
        stage.Add(&rep);
        stage.Draw();
        int white = 0;
        // The line covers columns 30 to 170. At y = 0 it lies on the border between two rows, so a
        // hit in either one counts.
        for (int x = 30; x < 170; ++x)
          white += stage.At(x, Middle) == White || stage.At(x, Middle - 1) == White;
        // A line drawn in full would give about 140 white columns, so the upper bound demands
        // gaps, as in a dashed line. With the mode off, the faces must cover it completely.
        EXPECT_TRUE(isOn ? white > 20 && white < 120 : white == 0) << white;
        stage.GetViewpoint().RemoveRep(&rep);
      }
    });
  }
}

// Half of a cylinder of radius 1 from 4 corners, red on its left half and green on its right one.
Held<QORVizUV3DRep> MakeTexturedArch(QORGraphicMaterial& material, QORMappingOperator* mapping = nullptr) {
  // Two rows of three vertices, at y = -1 and y = 1, with the middle one on top at z = 1. Along
  // the arc the first texture coordinate goes 0, 0.5, 1.
  const float points[] = {-1, -1, 0, 0, -1, 1, 1, -1, 0, -1, 1, 0, 0, 1, 1, 1, 1, 0};
  const float normals[] = {-1, 0, 0, 0, 0, 1, 1, 0, 0, -1, 0, 0, 0, 0, 1, 1, 0, 0};
  const float textures[] = {0, 0, 0, 0.5f, 0, 0, 1, 0, 0, 0, 1, 0, 0.5f, 1, 0, 1, 1, 0};
  // Here indices count vertices, unlike those of QOR3DFaceGP, which count floats.
  const unsigned triangles[] = {0, 1, 4, 0, 4, 3, 1, 2, 5, 1, 5, 4};
  auto** const faces = static_cast<QORVizPrimitive**>(std::malloc(sizeof(void*)));
  // The exact shape, with its axis along y, is what refinement can take new vertices from.
  const Held<QORUVGeometry> shape(new QORUVCylinder({}, {0, 1, 0}, 1));
  faces[0] = new QORVizUV3DCanonicalFace(triangles, 4, nullptr, 0, nullptr, nullptr, 0, nullptr, 2, nullptr,
                                         1, 0, nullptr, shape.get());
  // Kept apart because the array goes to the set; this function's own reference is released once
  // the set exists.
  QORVizPrimitive* const face = faces[0];
  auto* const applications = new list<QORMaterialApplication>[1];
  QORMaterialApplication application(&material, 1, 0);
  applications[0].AppendItem(&application);
  QORVizPrimitiveSet* const set = new QORVizExtendedPrimitiveSetWithMaterial(
      1, faces, QORAllocateAttributes(FaceLook(White)), applications, 0, nullptr, QORVizFace);
  face->Release();
  // The applied material is asked of the finished set, so the mapping can only be added now.
  if (mapping) set->GetVisAppliedMaterial(0)->SetMappingOperator(mapping);
  Held<QORVizUV3DRep> rep(QORVizUV3DRep::CreateRep());
  rep->SetVertexBuffer(Held<QORVizVertexBuffer>(new QORVizOptimizedMutableVertexBuffer(
                                                    6, 6, points, normals, textures, 3, nullptr, nullptr))
                           .get());
  rep->SetSets(1, &set);
  rep->SetBoundingElement({{}, 1.5f});
  // Each of the two chords spans 90 degrees and so lies up to 1 - cos(45 degrees), about 0.29,
  // inside the arc.
  rep->SetMesh0Quality(0.3f);
  return rep;
}

Held<QORGraphicMaterial> MakeTwoColors() {
  // One red texel and one green one. Nearest filtering keeps the border between them sharp, and
  // replacing leaves out the shading, so tests can compare exact colours.
  const unsigned char bytes[] = {255, 0, 0, 255, 0, 255, 0, 255};
  const Held<QORTexturePixelImage> image(new QORTexturePixelImage(2, 1, RGBA, bytes));
  return Held<QORGraphicMaterial>(new QORGraphicMaterial(image.get(), QORTextureReplace, QORTextureNearest,
                                                         QORTextureNearest, QORNoMapping, QORTextureRepeat,
                                                         QORTextureRepeat, nullptr, nullptr));
}

TEST(BodyAspects, TexturesStayInPlaceOnRefinedFaces) {
  const auto material = MakeTwoColors();
  const auto rep = MakeTexturedArch(*material);
  float sag;
  const Held<QORRep> converted(QORVizConvertUVRepToStdRep(*rep, sag));
  // The first quality is so lax that the coarse mesh will do, the second asks for a finer one, and
  // the third round draws the converted rep.
  for (const auto& [shown, quality] :
       {std::pair<QORRep*, float>(rep.get(), 1000), {rep.get(), 0.2f}, {converted.get(), 1}}) {
    QORVizSetUVQuality(quality);
    Stage stage;
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    stage.Add(static_cast<QOR3DRep*>(shown));
    stage.Draw();
    // These are x = -0.8, -0.4 and -0.06, each checked with its mirror image. Pixels 97 and 103
    // lie 3 pixels from the border of the colours, so even a small shift of the texture shows.
    for (const int x : {60, 80, 97}) {
      EXPECT_EQ(stage.At(x, Middle), Red) << x << ", " << quality;
      EXPECT_EQ(stage.At(200 - x, Middle), Green) << x << ", " << quality;
    }
    stage.GetViewpoint().RemoveRep(static_cast<QOR3DRep*>(shown));
  }
  // The quality is global and would otherwise carry over into later tests.
  QORVizSetUVQuality(4);
}

TEST(BodyAspects, MaterialsOfFacesComeThroughConversion) {
  const auto material = MakeTwoColors();
  const Held<QORMappingOperator> mapping(new QORMappingOperator);
  const auto rep = MakeTexturedArch(*material, mapping.get());
  float sag;
  const Held<QORRep> converted(QORVizConvertUVRepToStdRep(*rep, sag));
  const auto* const body = QORSysDynamicCast<QORSurfacicRep>(converted.get());
  // Ends the test on a failed cast, as the calls below go through this pointer.
  ASSERT_TRUE(body);
  QORGraphicMaterial* found = nullptr;
  QORMappingOperator* operation = nullptr;
  EXPECT_EQ(body->GetGeomFaceMaterial(0, found), S_OK);
  EXPECT_EQ(body->GetGeomFaceMappingOperator(0, operation), S_OK);
  // Compares addresses: conversion has to pass on the same objects, not equal ones.
  EXPECT_TRUE(found == material.get() && operation == mapping.get());
}

// As a loader hands over what it read on another thread.
TEST(Proxy, TakesOverWhatWasReadBesideIt) {
  const auto body = MakeBody();
  body->SetEditMode(0);
  const Held<QORVizSurfacicRepProxy> proxy(QORVizSurfacicRepProxy::CreateRep());
  proxy->SetAllocMode(1);
  proxy->SetBoundingElement(body->GetBoundingElement());
  // A switch without data comes first, and the real one below must still work after it.
  proxy->CommitSwitch(nullptr);

  auto** const faces = static_cast<QORVizPrimitive**>(std::malloc(3 * sizeof(void*)));
  // The set gets duplicates, so the body keeps its own faces.
  for (int i = 0; i < 3; ++i) faces[i] = QORVizRenumbering::GetIndices(*body->GeomFace(i))->Duplicate();
  QORVizPrimitive* const made[] = {faces[0], faces[1], faces[2]};
  const QORGraphicAttributeSet look = FaceLook(Red);
  QORVizPrimitiveSet* set = new QORVizSimplePrimitiveSet(3, faces, &look, QORVizFace, 0);
  for (QORVizPrimitive* const face : made) face->Release();
  QORViz3DFace* unwanted = QORVizRenumbering::GetIndices(*body->GeomFace(0));
  // GetIndices lends its result, while the data hands over a reference of its own.
  unwanted->AddRef();
  QORGraphicAttributeSet unused;
  _TemporarySwitchData data;
  data.setCount = data.lodCount = 1;
  data.sets = &set;
  data.lodFaces = &unwanted;  // there is no level for it
  data.lodAttributes = &unused;
  data.repPosition = 7;
  // QORHold takes a reference of its own and release passes it on to the data, so the body keeps
  // its buffer.
  data.vertexBuffer = QORHold(body->GetVertexBuffer()).release();
  proxy->CommitSwitch(&data);
  // The buffer must be the very one of the body, not a copy.
  EXPECT_TRUE(proxy->GetRepPosInStreamer() == 7 && proxy->GetVertexBuffer() == body->GetVertexBuffer());
  Stage stage;
  stage.Add(proxy.get());
  stage.Draw();
  // At x = -0.8, 0 and 0.8, spread over the body, so that one missing face does not go unnoticed.
  for (const int x : {60, 100, 140}) EXPECT_EQ(stage.At(x, Middle), Red);
  stage.GetViewpoint().RemoveRep(proxy.get());
}

}  // namespace
