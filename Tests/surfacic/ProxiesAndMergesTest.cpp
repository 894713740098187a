/*
 * Compares what a body shows with what other forms of it show: the proxy built from it, its merged
 * primitives, and the groups that the compiled path draws. Draw and Pick each set up a Stage of
 * their own, add the rep, read the result and take the rep out again, so two calls with equal
 * arguments differ only by the rep. MakeRichBody and MakeMappedMaterial supply the input. The
 * Groups tests also change the UV quality of the whole process and set it back to 4.
 */
#include <gtest/gtest.h>

#include "Bodies.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/QORVisAppliedMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "quality/VisQualityData.h"
#include "reps/QORMapOnce.h"
#include "support/UVCylinder.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORRefinementEngine.h"
#include "surfacic/QORVizMergedFaces.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "surfacic/QORVizVBOGroupBuilder.h"
#include "textures/QORTexturePixelImage.h"

namespace {

constexpr int AllBits = QORViewFaces | QORViewEdges | QORViewMaterials | QORViewOutlines;
// Modes[0] is the only entry with materials, so the comparisons of textures use it by its index.
constexpr int Modes[] = {QORViewFaces | QORViewMaterials, QORViewFaces | QORViewEdges, QORViewEdges};

// `compiled` gives the render a storage manager.
std::vector<uint32_t> Draw(QOR3DRep& rep, int viewMode, bool compiled = false) {
  Stage stage;
  stage.GetSupport().SetViewMode(viewMode, 1);
  // Bits that were not asked for are switched off, whatever the stage starts with. For
  // QORViewEdges this clears faces, materials and outlines.
  stage.GetSupport().SetViewMode(AllBits & ~viewMode, 0);
  VisQualityData quality = stage.GetSupport().GetLetter().GetCurrentQuality(true);
  quality.ForceCompiledPath = compiled;
  stage.GetSupport().GetLetter().ModifyQuality(VisQuality::Static, quality);
  stage.Add(&rep);
  stage.Draw();
  // The rep belongs to the caller, who may draw it again on another stage, so it leaves this
  // viewpoint before the stage goes.
  stage.GetViewpoint().RemoveRep(&rep);
  // More than 100 pixels must differ from the background 0xFF. Without this, two empty pictures
  // would pass as equal.
  EXPECT_GT(std::ssize(stage.GetPixels()) - std::ranges::count(stage.GetPixels(), 0xFFu), 100);
  return stage.GetPixels();
}

Held<QORSurfacicRep> MakeRichBody(bool editMode) {
  Held<QORSurfacicRep> body = MakeBody();
  // Five points of three floats. The first three make the closed wire; the two from offset 9 on
  // make the iso line, and the first of these also carries the marker.
  const float points[] = {-1, 0.8f, 0, 1, 0.8f, 0, 0, 1.2f, 0, -1, -1, 0, 1, -1, 0};
  body->AddGeomElt(QORWireEdge, new QOR3DLineGP(points, 3, 1, QORLineClosed),
                   QORAllocateAttributes(LineLook(Green)));
  body->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(points + 9, 1, CROSS, 1),
                   QORAllocateAttributes(LineLook(Red)));
  QOR3DLineGP* iso = new QOR3DLineGP(points + 9, 2, 1, QORLineOpen);
  body->AddGeomIso(&iso, QORAllocateAttributes(LineLook(Blue)), 1);
  // The mode is set after the last element is added, so the switch has the wire, the marker and
  // the iso line to deal with as well as the faces.
  EXPECT_EQ(body->SetEditMode(editMode), S_OK);
  return body;
}

Held<QORGraphicMaterial> MakeMappedMaterial() {
  // Four texels of three bytes: red, green, blue and yellow. With nearest filtering and
  // QORTextureReplace they are neither blended nor shaded, so a shifted coordinate shows as
  // another plain colour.
  unsigned char squares[] = {255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 0};
  const Held<QORTexturePixelImage> image(new QORTexturePixelImage(2, 2, RGB, squares));
  Held<QORGraphicMaterial> material(new QORGraphicMaterial(image.get(), QORTextureReplace, QORTextureNearest,
                                                           QORTextureNearest, QORNoMapping, QORTextureRepeat,
                                                           QORTextureRepeat, nullptr, nullptr));
  material->SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
  return material;
}

// Runs four combinations of edit mode and allocation mode. In each, the proxy must match its
// source pixel for pixel, then leave it alone when it is exploded, and at last outlive it.
TEST(Proxy, ShowsWhatItsSourceShowed) {
  for (const bool editMode : {false, true}) {
    for (const int allocMode : {0, 1}) {
      SCOPED_TRACE(testing::Message() << "edit mode " << editMode << ", allocation mode " << allocMode);
      Held<QORSurfacicRep> body = MakeRichBody(editMode);
      const Held<QORGraphicMaterial> yellow(new QORGraphicMaterial), other(new QORGraphicMaterial);
      yellow->SetColor(QORDiffuseColor, 1, 1, 0);
      yellow->SetMaterialPropertiesActivation(1);
      body->SetGeomFaceMaterial(1, yellow.get(), 1);
      QORGroupOfFacesWithMaterials group;  // of equal materials the first one shows
      group.AddFace(0);
      // Both lists get the two materials in the same order, yellow first. If the proxy reversed
      // the order while copying, the look of `other` would come out on top and the pictures would
      // differ.
      for (const auto& material : {yellow.get(), other.get()}) {
        group.AddMaterialApplication({material, 1, 0});
        body->AddMaterialApplication({material, 1, 2});
      }
      body->AddGroupOfFacesWithMaterials(&group);
      body->AddLOD(MakeFace(0), nullptr, 1000);
      const Held<QORVizSurfacicRepProxy> proxy(QORVizSurfacicRepProxy::CreateRep());
      proxy->BuildFrom(body.get(), allocMode);
      // The number of sets depends on the kinds of elements, not on the edit mode or the
      // allocation mode.
      EXPECT_EQ(proxy->GetNbSets(), 5u);
      for (const int mode : Modes) {
        EXPECT_TRUE(Draw(*proxy, mode) == Draw(*body, mode)) << mode;
        EXPECT_TRUE(Draw(*proxy, mode, true) == Draw(*body, mode, true)) << mode;
      }
      // Taken before Explode and before the source is released, as the reference for both steps.
      const auto before = Draw(*body, QORViewFaces), shape = Draw(*proxy, QORViewEdges);
      proxy->Explode();
      // Draws the source, not the proxy: exploding the proxy must not alter anything that the two
      // may share.
      EXPECT_TRUE(Draw(*body, QORViewFaces) == before);
      if (allocMode) {
        for (QOR3DRep* const rep : {static_cast<QOR3DRep*>(body.get()), static_cast<QOR3DRep*>(proxy.get())})
          rep->AddMaterialApplication({MakeMappedMaterial().get(), 1, 1});
        EXPECT_TRUE(Draw(*proxy, Modes[0]) == Draw(*body, Modes[0])) << "textures lie on each face by itself";
      }
      // Drops the test's hold on the source, so the proxy has to live on what it holds itself. The
      // textures added above do not count in the next pictures, since those views leave
      // QORViewMaterials out.
      body.reset();
      EXPECT_TRUE(Draw(*proxy, QORViewFaces) == before && Draw(*proxy, QORViewEdges) == shape);
      EXPECT_EQ(proxy->SwitchToFull(), nullptr) << "it lies below no file";
    }
  }
}

// The face carries a mapped texture and then a decal with a projector. The face set of the proxy
// must take its mapping operator from the texture, although the decal was applied later.
TEST(Proxy, LaysTexturesBelowDecalsAsItsSource) {
  const Held<QORGraphicMaterial> mapped = MakeMappedMaterial();
  QORVisAppliedMaterial materials;
  materials.AddMaterialApplication({mapped.get(), 1, 1});
  QORMaterialApplication decal(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 0);
  const Held<QORDecalProjector> projector(new QORDecalProjector);
  decal.GetVisuImpl()->SetDecalProjector(projector.get(), true, false);
  materials.AddMaterialApplication(decal);
  const Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  body->AddGeomFace(MakeFace(0), nullptr, materials.GetListOfMaterialApplication(), nullptr);
  const Held<QORVizSurfacicRepProxy> proxy(QORVizSurfacicRepProxy::CreateRep());
  proxy->BuildFrom(body.get(), 1);
  EXPECT_EQ(proxy->GetSet(QORVizFace)->GetMappingOperator(0), mapped->GetMappingOperator());
  // The application is built anew here, so it has to be found by its values and not by its
  // address.
  materials.RemoveMaterialApplication({mapped.get(), 1, 1});
  EXPECT_EQ(materials.GetMappingOperator(), nullptr) << "the decal alone is left";
}

// Others would do it again while one draws.
TEST(Bodies, AreMappedByTheFirstReaderAlsoWhereAGroupOfFacesCoversAMaterial) {
  // Face 0 gets a mapped material of its own and is also in a group with another one, so two
  // mappings compete for the same vertices. One call must settle that and leave the coordinates
  // marked as valid, or the next reader would map again.
  const Held<QORSurfacicRep> body = MakeRichBody(true);
  body->SetGeomFaceMaterial(0, MakeMappedMaterial().get(), 1);
  QORGroupOfFacesWithMaterials group;
  group.AddFace(0);
  group.AddMaterialApplication({MakeMappedMaterial().get(), 1, 0});
  body->AddGroupOfFacesWithMaterials(&group);
  QORMapBeforeReading(*body);
  EXPECT_TRUE(body->GetIsValidTC());
}

// All that a view shows, by number.
std::vector<int> Pick(QOR3DRep& rep, int viewMode) {
  Stage stage;
  stage.Add(&rep);
  QORPickPathList hits;
  QORPickingRender render(stage.GetSupport(), 100, 75, 100, 75, hits);
  // The bits are set on the picking render itself: first all are cleared, then only the wanted
  // ones are set.
  render.SetViewMode(QORViewAnyBits, 0);
  render.SetViewMode(viewMode, 1);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  stage.GetViewpoint().RemoveRep(&rep);
  std::vector<int> numbers;
  for (const QORPickPath* const hit : hits.GetPickPathList()) numbers.push_back(hit->GetCurrentSubElement());
  // Sorting makes the order of the hits irrelevant but keeps duplicates, so an element that is hit
  // twice in one rep and once in the other still counts as a difference.
  std::ranges::sort(numbers);
  return numbers;
}

// Three modes times four ways to leave something out make twelve views. In each, the proxy must
// report the element numbers of the body, though it keeps the elements in sets.
TEST(Proxy, IsPickedByTheNumbersOfItsSourceWhateverIsShown) {
  const Held<QORSurfacicRep> body = MakeRichBody(true);
  const float points[] = {-1, 1, 0, 1, 1, 0};
  body->AddGeomElt(QORInternalSmoothEdge, new QOR3DLineGP(points, 2, QORCopyPoints, QORLineOpen), nullptr);
  body->AddGeomElt(QOROtherElement, new QOR3DMarkerGP(points, 1, CROSS, QORCopyPoints), nullptr);
  const int last = body->GetGeomIndex(body->GeomElt(QOROtherElement, 0));
  const Held<QORVizSurfacicRepProxy> proxy(QORVizSurfacicRepProxy::CreateRep());
  proxy->BuildFrom(body.get(), 1);
  for (const int shown : Modes) {
    for (const int leftOut :
         {0, int{QORViewWithoutSmoothEdges}, int{QORViewWithoutPoints}, int{QORViewWithoutWires}}) {
      const std::vector<int> numbers = Pick(*body, shown | leftOut);
      // The marker added last has the highest number and shows in all twelve views. Elements that
      // are left out must therefore still be counted, or its number would shrink.
      EXPECT_EQ(numbers.back(), last);
      EXPECT_EQ(Pick(*proxy, shown | leftOut), numbers) << shown << ' ' << leftOut;
    }
  }
}

TEST(MergedPrimitives, ShowTheSameUntilTheBodyChanges) {
  for (const bool editMode : {false, true}) {
    const Held<QORSurfacicRep> plain = MakeRichBody(editMode), body = MakeRichBody(editMode);
    Stage stage;
    QORPickPathList hits;
    // Serves only as the argument of RenderVBO_UpdateFaces; nothing is drawn with it and the hits
    // are not read.
    QORPickingRender render(stage.GetSupport(), 0, 0, 1, 1, hits);
    EXPECT_EQ(body->RenderVBO_UpdateFaces(render), S_OK);
    EXPECT_EQ(body->RenderVBO_UpdateDMUEdge(), S_OK);
    EXPECT_EQ(body->RenderVBO_UpdateEdgeOneGAPreEdge(QORWireEdge), S_OK);
    // Free points are no edges, so there is nothing to merge and the call has to fail.
    EXPECT_EQ(body->RenderVBO_UpdateEdgeOneGAPreEdge(QORFreePoint), E_FAIL);
    for (const int mode : Modes) EXPECT_TRUE(Draw(*body, mode) == Draw(*plain, mode)) << mode;
    // The look changes after the merge. Were the merged faces still drawn, they would show the old
    // look of face 0.
    for (const auto& rep : {plain.get(), body.get()}) rep->SetGeomFaceAttribut(0, FaceLook(White));
    EXPECT_TRUE(Draw(*body, QORViewFaces) == Draw(*plain, QORViewFaces));
    // The values 0, 0x100 and so on up to 0x1100 give 18 different looks. With the three faces
    // from before that makes 21, which is too many to merge.
    for (uint32_t i = 0; i < 18; ++i) body->AddGeomFace(MakeFace(0), QORAllocateAttributes(FaceLook(i << 8)));
    EXPECT_EQ(body->RenderVBO_UpdateFaces(render), E_FAIL) << "21 looks";
  }
}

TEST(MergedPrimitives, KeepEachTriangleOfStripsAndFansAndItsSense) {
  const auto getTriangles = [](const QOR3DFaceGP& face) {
    std::vector<std::array<unsigned, 3>> triangles;
    QORViz3DFaceView view;
    QORVizRenumbering::GetIndices(face)->GetView(view);
    view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
      // Triangles with a repeated corner cover nothing, and strips may use them as joints, so they
      // are dropped on both sides of the comparison.
      if (a == b || b == c || a == c) return;
      auto& corners = triangles.emplace_back(std::array{a, b, c});
      // Turns the smallest index to the front without changing the sense: (5, 3, 9) becomes (3, 9,
      // 5), while its mirror image (9, 3, 5) becomes (3, 5, 9) and stays different.
      std::ranges::rotate(corners, std::ranges::min_element(corners));
    });
    std::ranges::sort(triangles);
    return triangles;
  };
  const std::vector<float> zeros(3 * 40);
  int indices[40];
  // Indices are offsets into the float array, so vertex i starts at 3 * i. The positions can all
  // be zero because only indices are compared.
  for (int i = 0; i < 40; ++i) indices[i] = 3 * i;
  const int lengths[] = {3, 4, 5, 6, 7, 8};
  // One triangle, three runs of 3 to 5 indices and six runs of 3 to 8. A run of n gives n - 2
  // triangles, so there are 1 + 6 + 21 = 28. The last run ends at index 5 + 33 = 38 of 40. Odd and
  // even lengths both occur, as the sense alternates along a strip.
  const Held<QOR3DFaceGP> face(new QOR3DFaceGP(zeros.data(), 120, zeros.data(), 120, indices, 1, indices + 1,
                                               3, lengths, indices + 5, 6, lengths, nullptr, 0, 0x15, nullptr,
                                               nullptr));
  const Held<QOR3DFaceGP> merged(QORVizFillFaceVBO({{}, {face.get()}}));
  EXPECT_EQ(getTriangles(*merged), getTriangles(*face));
}

TEST(Groups, TakeThePlaceOfSetsWhereTheGPUKeepsGeometry) {
  // A tolerance so coarse that the cylinder keeps its flat sides; both paths then have the same
  // shape to draw.
  QORVizSetUVQuality(1000);
  const Held<QORVizUV3DRep> rep(UVCylinder::MakeCylinder());
  rep->SetVBODrawable(true);
  QORVizPrimitiveSet &faces = *rep->GetSet(QORVizFace), &edges = *rep->GetSet(QORVizInternalSharpEdge);
  for (const int mode : Modes) EXPECT_TRUE(Draw(*rep, mode) == Draw(*rep, mode, true)) << mode;
  // Reset before the ASSERT below, which leaves the test when it fails and would otherwise pass
  // the coarse setting on to later tests.
  QORVizSetUVQuality(4);
  ASSERT_TRUE(faces.GetNumberOfVBOPrimitives() == 1 && edges.GetNumberOfVBOPrimitives() == 1);
  // The side has 12 triangles and each end 4, so the one merged face has 3 * 20 = 60 corners.
  EXPECT_EQ(static_cast<QORViz3DFace*>(faces.GetVBOPrimitive(0))->GetNVert(), 3u * (12 + 4 + 4));
  const auto& segments = static_cast<QORViz3DEdge&>(*edges.GetVBOPrimitive(0));
  // Two circles of six sides, each side a separate segment with two ends: 2 * 6 * 2 = 24.
  EXPECT_EQ(segments.GetSize(), 24u);
  EXPECT_NEAR(std::abs(segments.GetVertexBuffer()->GetBarTangent1ReadOnly()[1]), 1, 1e-5);

  const unsigned ends[] = {0, 3};
  // The groups were built from the edge that is replaced here, so SetPrimitive must discard them.
  // The new edge has no curve, and the builder makes no group of it.
  edges.SetPrimitive(1, new QORViz3DEdge(ends, 2, 2, 1));
  EXPECT_EQ(edges.GetNumberOfVBOPrimitives(), 0u) << "they hold the old edge";
  EXPECT_EQ(QORVizVBOGroupBuilder().BuildEdgeGroups(edges, rep->GetVertexBuffer()), 0u) << "a plain edge";
}

TEST(Groups, LayTexturesByTheCoordinatesThatTheirMaterialNames) {
  using Set = QORVisTextureCoordinateSet;
  QORVizSetUVQuality(1000);
  // Covers the two predefined names and one that only the application knows. The operator is the
  // same each time; only the name of the coordinate set changes.
  for (const char* const set : {Set::s_DefaultTCSet, Set::s_LegacyUVSet, "own"}) {
    const Held<QORVizUV3DRep> rep(UVCylinder::MakeCylinder());
    rep->SetVBODrawable(true);
    const Held<QORGraphicMaterial> material = MakeMappedMaterial();
    QORMaterialApplication application(material.get(), 1, 0);
    QORMaterialApplicationOperations::SetExplicitMapping(&application, VisMaterialEnum::eUVSlot_Default, set,
                                                         material->GetMappingOperator());
    rep->AddMaterialApplication(application);
    EXPECT_TRUE(Draw(*rep, Modes[0]) == Draw(*rep, Modes[0], true)) << set;
  }
  // Reached even after a failed comparison, since EXPECT, unlike ASSERT, does not leave the test.
  QORVizSetUVQuality(4);
}

}  // namespace
