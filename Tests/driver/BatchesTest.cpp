/*
 * Draws one scene through display lists and through the engine and counts the pixels in which the
 * pictures differ. BatchedScene holds a stage for either way and the tree they share: top, the bag
 * to be batched, four places and a body in each. Batch asks for merging by a composite on the
 * bag's ring, EndBatch takes it away, and IsBatched looks for the result, which the tests read
 * only after a frame has followed Batch. The tests vary bodies, places, materials and filters,
 * before or after batching. Some draw a single stage twice and compare its own pictures.
 */
#include <gtest/gtest.h>

#include "Engine/QORPathElement.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisLayerFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "graph/QORRepPath.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/Vis3DNodeGroupRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/Held.h"
#include "support/Roads.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/QORTexturePixelImage.h"

// The engine shows a bag whose parts are merged as display lists show it, and merges no part that would look
// another way.

namespace {

using namespace BoxBodies;

// Faces without edges; a test that needs edges, wires or points adds them to the body returned
// here.
QORSurfacicRep* MakeBody(uint32_t color) {
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  body->AddGeomFace(MakeFaceGP(MakeBoxFace<uint16_t>(false)), QORAllocateAttributes(FaceLook(color)));
  return body;
}

// A flat rectangle of 2 by 3 units at height 3, with texture coordinates that run once from 0 to 1
// in both directions, so that any shift of a texture is seen.
QORSurfacicRep* MakeTile(uint32_t color) {
  const float corners[] = {0, 0, 3, 2, 0, 3, 2, 3, 3, 0, 3, 3}, normal[] = {0, 0, 1};
  const float coordinates[] = {0, 0, 1, 0, 1, 1, 0, 1};
  // A corner is named by the offset of its first float: 6 is the third corner, (2, 3, 3).
  const int triangles[] = {0, 3, 6, 0, 6, 9};
  QORSurfacicRep* const tile = QORSurfacicRep::CreateRep();
  tile->AddGeomFace(new QOR3DFaceGP(corners, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                    nullptr, coordinates, 2, QORCopyArrays, nullptr, nullptr),
                    QORAllocateAttributes(FaceLook(color)));
  return tile;
}

// Four bodies, each in a bag of its own, in a bag that is batched, in a bag with filters.
struct BatchedScene {
  // The distance moves the parts and the eye alike, so the picture should stay the same while the
  // coordinates grow. At 1e6 neighbouring floats are 0.0625 apart, so vertices merged into plain
  // world coordinates would visibly jump. The makers are plain function pointers: a lambda passed
  // here can't capture anything.
  explicit BatchedScene(QOR3DBagRep* (*makePlace)(), double distance = 0,
                        QORSurfacicRep* (*makeBody)(uint32_t) = MakeBody) {
    for (int i = 0; i < 4; ++i) {
      // No edge runs through the centre of a pixel: there the rounding of merged vertices decides which face
      // is seen.
      const double place[] = {
          0.3, 0, -0.1, 0, 0.05, 0.28, 0.15, 0, 0.09, -0.15, 0.27, 0, 0.9 * i - 1.7 + distance, -0.205, 0, 1};
      places[i] = makePlace();
      // The last four numbers hold the position, which puts the parts at x = -1.7, -0.8, 0.1 and
      // 1, plus the distance.
      places[i]->SetMatrix(QOR4x4Matrix(place));
      // Bodies 0 and 2 are red, 1 and 3 green. Tests that make their own bodies can tell the two
      // sorts apart by this colour alone.
      places[i]->AddChild(*(bodies[i] = makeBody(i % 2 ? 0x40C040FF : 0xC04040FF)));
      bag->AddChild(*places[i]);
    }
    top->AddChild(*bag);
    Take(engine, Engine);
    // Both stages get the same top and the same view modes, so an edit to the tree reaches both. A
    // test that changes a view mode has to do so on both.
    for (Stage* const stage : {&lists, &engine}) {
      stage->GetViewpoint().SetOrigin(QORMathPointf(static_cast<float>(distance), 0, 10));
      stage->GetSupport().SetViewMode(QORViewEdges, 0);
      stage->GetSupport().SetViewMode(QORViewMaterials, 1);
      stage->Add(top);
    }
  }
  // This is only a request: for parts that would look different when merged, the same call leaves
  // IsBatched false.
  void Batch() {
    QORSGGetRenderRing(bag, true)->AddComposite(
        QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
  }
  // Looks the composite up on the bag, so it belongs after Batch.
  void EndBatch() {
    QORSGGetRenderRing(bag, true)->RemoveComposite(vImplDrawableUtils::GetComposite(*bag), QORRingAnnounce);
  }
  bool IsBatched() const { return vImplDrawableUtils::GetRepDrawInformation(*bag, 0); }
  // Not one pixel may differ. As this draws a frame on each stage, it also gives the engine its
  // chance to merge after Batch.
  void Compare() {
    lists.Draw();
    engine.Draw();
    EXPECT_EQ(CountDifferences(lists.GetPixels(), engine.GetPixels()), 0);
  }

  Stage lists, engine;
  QOR3DFilterBagRep* const top = QOR3DFilterBagRep::CreateRep();
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  // places[i] holds bodies[i]. Tests use the places to build paths to a part and the bodies to
  // alter it.
  QOR3DBagRep* places[4];
  QORSurfacicRep* bodies[4];
};

QOR3DBagRep* MakePlace() {
  return QOR3DBagRep::CreateRep();
}
// The value is passed by its address, so the type given has to describe T: Float for a float,
// UInt32 for a uint32_t.
template <class T>
QOR3DBagRep* MakeGroup(_VisAttributeID id, _VisDataType type, T value) {
  Vis3DNodeGroupRep* const group = Vis3DNodeGroupRep::CreateRep();
  group->SetAttribute(id, type, &value);
  return group;
}

TEST(Batches, HoldOnlyWhatTheyShowAsItIs) {
  // The last field says whether merging is expected. Parts that keep a fixed size or have a mode
  // of their own must stay unmerged, but their pictures are compared all the same.
  const std::tuple<const char*, QOR3DBagRep* (*)(), double, bool> scenes[] = {
      {"plain", MakePlace, 0, true},
      {"far out", MakePlace, 1e6, true},
      {"of fixed size", [] { return MakeGroup(VisAttributeID_FixedSize, VisDataType_Float, 10.0f); }, 0,
       false},
      {"in wire frame",
       [] { return MakeGroup(VisAttributeID_RenderingMode, VisDataType_UInt32, uint32_t{QORViewEdges}); }, 0,
       false},
      {"with a view mode",
       [] {
         QOR3DBagRep* const bag = MakePlace();
         bag->SetViewMode(QORViewEdges, 1, 0);
         return bag;
       },
       0, false}};
  for (const auto& [name, makePlace, distance, isBatched] : scenes) {
    SCOPED_TRACE(name);
    BatchedScene scene(makePlace, distance);
    scene.Batch();
    scene.Compare();
    // Asked after Compare, because the frame drawn there decides what is merged.
    EXPECT_EQ(scene.IsBatched(), isBatched);
  }
}

// Also where the first part has no edge.
TEST(Batches, ShowPointsOnWiresOnEdges) {
  BatchedScene scene(MakePlace, 0, [](uint32_t color) {
    QORSurfacicRep* const body = MakeBody(color);
    // True for bodies 0 and 2, so the bag starts with a part without edges and then alternates.
    const bool isFirst = color == 0xC04040FF;
    const int ends[] = {12, 15};
    if (!isFirst) {
      body->AddGeomEdge(new QOR3DEdgeGP(body->GeomFace(0), nullptr, ends, 2));
      body->SetGeomEdgesAttribut(LineLook(0x4040FFFF));
    }
    // The wire and the markers below use the same eight corners, so points, wire and edges meet in
    // the same places and their order decides what is seen.
    body->AddGeomElt(QORWireEdge, new QOR3DLineGP(Corners, 8, QORCopyPoints, QORLineOpen),
                     QORAllocateAttributes(LineLook(0xFFFF40FF)));
    body->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(Corners, 8, CROSS, 1), nullptr);
    return body;
  });
  // The constructor has switched edges off; without this no edge would be compared.
  for (Stage* const stage : {&scene.lists, &scene.engine}) stage->GetSupport().SetViewMode(QORViewEdges, 1);
  scene.Batch();
  scene.Compare();
  EXPECT_TRUE(scene.IsBatched());
}

TEST(Batches, ShowTrianglesOnTheBodyBeforeThem) {
  // Half of the tile made below, in the same plane. Depth can't tell them apart, so the triangle
  // must win by coming later in the bag.
  Held<VisPrimitive> triangle = MakeVisPrimitive({0, 0, 3, 2, 0, 3, 2, 3, 3}, VisDrawType_Triangles);
  VisPrimitiveGroupRep* const group =
      VisPrimitiveGroupRep::CreateRep(triangle.release(), *MakeAttribute(FaceLook(0x4040FFFF)));
  // The tile is 2 by 3, so its farthest corners lie about 1.8 from this centre and the radius of 2
  // holds the triangle.
  group->SetBoundingElement({{1, 1.5f, 3}, 2});
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  bag->AddChild(*MakeTile(0xC04040FF));
  bag->AddChild(*group);
  QORSGGetRenderRing(bag, true)->AddComposite(
      QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
  Stage stage;
  stage.Add(bag);
  stage.Draw();
  // The picture drawn before the stage changes over to the engine is the measure for the one drawn
  // after it.
  const std::vector<uint32_t> expected = stage.GetPixels();
  Take(stage, Engine);
  stage.Draw();
  EXPECT_EQ(CountDifferences(expected, stage.GetPixels()), 0);
  EXPECT_TRUE(vImplDrawableUtils::GetRepDrawInformation(*bag, 0));
}

TEST(Batches, ShowAnImposedThicknessAndLineTypeInTheirWireFrame) {
  BatchedScene scene([] {
    QOR3DBagRep* const bag = MakePlace();
    QORGraphicAttributeSet wide = LineLook(0);
    wide.SetThickness(5);
    wide.SetLineType(2);
    bag->SetGraphicAttributeSet(wide);
    // Thickness and line type are all that is handed down; the colour 0 in this look is not meant
    // to reach the parts.
    bag->SetInheritanceMode(QORInheritThickness | QORInheritLineType);
    return bag;
  });
  for (Stage* const stage : {&scene.lists, &scene.engine}) {
    // Faces off and edges on leaves the wire frame, the one thing on which thickness and line type
    // show here.
    stage->GetSupport().SetViewMode(QORViewFaces, 0);
    stage->GetSupport().SetViewMode(QORViewEdges, 1);
  }
  scene.Batch();
  scene.Compare();
  EXPECT_TRUE(scene.IsBatched());
}

// Those of a single texel.
void NameOwnCoordinates(QORSurfacicRep& tile) {
  // Four corners with two zeros each: the whole tile reads its colour from one point of the image.
  const float coordinates[8] = {};
  auto* const set = QORVisTextureCoordinateSet::Build(4, 2, coordinates);
  // The name is the only link between the two: SetExplicitMapping below has to ask for the same
  // text.
  set->SetIdentifier("own");
  QORVizVertexBufferEditHelper edit;
  ASSERT_EQ(edit.Reset(tile.GeomFace(0)->GetVertexBuffer(), &tile), S_OK);
  ASSERT_EQ(edit.AddTextureCoordinateSet(set), S_OK);
  QORMaterialApplicationOperations::SetExplicitMapping(tile.GetMaterialApplication(),
                                                       VisMaterialEnum::eUVSlot_Default, "own", nullptr);
}

// Projected on the parts, moved by them, moved by the assembly but not by its parts, and with the coordinates
// that the parts name for a material above them, whether or not they have one of their own.
TEST(Batches, LeaveTexturesWhereTheyLie) {
  // Four texels in red, green, blue and white, so that a texture moved by half its width changes
  // colour.
  unsigned char pixels[] = {255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255, 255, 255, 255};
  const Held<QORTexturePixelImage> image(new QORTexturePixelImage(2, 2, RGBA, pixels));
  for (const std::string_view how : {"projected", "moved", "moved above", "named below", "named alone"}) {
    SCOPED_TRACE(how);
    const bool isProjected = how == "projected";
    const Held<QORGraphicMaterial> material(new QORGraphicMaterial(
        image.get(), QORTextureReplace, QORTextureNearest, QORTextureNearest,
        isProjected ? QORPlanarMapping : QORNoMapping, QORTextureRepeat, QORTextureRepeat, nullptr, nullptr));
    constexpr int Forced = 2;
    BatchedScene scene(MakePlace, 0, MakeTile);
    for (float u = 0; QORSurfacicRep* const body : scene.bodies) {
      // In the case "named alone" the part has an application without a material; it serves to
      // name the coordinates for the material on top.
      body->AddMaterialApplication(
          QORMaterialApplication(how == "named alone" ? nullptr : material.get(), Forced, 1));
      // The parts are moved by 0.25, 0.5, 0.75 and 1. As the texture repeats, the last one looks
      // unmoved, while the others would be wrong if merging kept one shift for all.
      if (how == "moved") body->SetUVTranslation(u += 0.25f, 0);
    }
    if (how == "moved above") {
      scene.top->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 2));
      scene.top->SetUVTranslation(0.5f, 0);
    }
    if (how.starts_with("named")) {
      // Comes after the loop that adds the applications, because the name is set on what
      // GetMaterialApplication returns.
      for (QORSurfacicRep* const body : scene.bodies) NameOwnCoordinates(*body);
      QOR3DBagRep* const above = how == "named alone" ? scene.top : scene.bag;
      above->AddMaterialApplication(QORMaterialApplication(material.get(), Forced, 0));
    }
    // Whether the parts are merged is not asked here: the engine may leave them alone, as long as
    // the picture agrees.
    scene.Batch();
    scene.Compare();
  }
}

TEST(Batches, ShowTheMaterialAboveWhereItWins) {
  constexpr int Usual = 1;
  // One texel makes a plain colour: red for a green value of 0, yellow for 255.
  const auto makeMaterial = [](unsigned char green) {
    unsigned char pixel[] = {255, green, 0, 255};
    const Held<QORTexturePixelImage> image(new QORTexturePixelImage(1, 1, RGBA, pixel));
    return Held<QORGraphicMaterial>(new QORGraphicMaterial(image.get(), QORTextureReplace, QORTextureNearest,
                                                           QORTextureNearest, QORNoMapping, QORTextureRepeat,
                                                           QORTextureRepeat, nullptr, nullptr));
  };
  // The layers lie on either side of layer 2, which the parts use, and all applications have the
  // same strength, so the layer is what differs between the two rounds.
  for (const unsigned layer : {1, 3}) {
    BatchedScene scene(MakePlace, 0, MakeTile);
    // Each body gets a material object of its own. The four look alike, and merging is expected
    // nevertheless.
    for (QORSurfacicRep* const body : scene.bodies)
      body->AddMaterialApplication(QORMaterialApplication(makeMaterial(0).get(), Usual, 2));
    scene.Batch();
    scene.top->AddMaterialApplication(QORMaterialApplication(makeMaterial(255).get(), Usual, layer));
    scene.Compare();
    EXPECT_TRUE(scene.IsBatched());
  }
}

// Computed ones go with the material that is covered.
TEST(Batches, TakeTextureCoordinatesBack) {
  unsigned char pixels[] = {255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255, 255, 255, 255};
  const Held<QORTexturePixelImage> image(new QORTexturePixelImage(2, 2, RGBA, pixels));
  const Held<QORGraphicMaterial> material(
      new QORGraphicMaterial(image.get(), QORTextureReplace, QORTextureNearest, QORTextureNearest,
                             QORNoMapping, QORTextureRepeat, QORTextureRepeat, nullptr, nullptr));
  QORMaterialApplication mapped(material.get(), 1, 2);
  mapped.SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
  BatchedScene scene(MakePlace);
  // From here on the scene is shown by the engine's stage alone, so no frame of the other stage
  // touches the parts in between.
  scene.lists.GetViewpoint().RemoveRep(scene.top);
  for (QORSurfacicRep* const body : scene.bodies) body->AddMaterialApplication(mapped);
  // Draws the parts once before they are batched, so that merging meets parts that have already
  // been drawn with the mapping operator.
  scene.engine.Draw();
  scene.Batch();
  scene.engine.Draw();
  EXPECT_TRUE(scene.IsBatched());
  // Uses the same image in layer 1 but has no mapping operator. If the computed coordinates stayed
  // on the parts, this material would pick them up.
  scene.top->AddMaterialApplication(QORMaterialApplication(material.get(), 1, 1));
  scene.engine.Draw();
  const std::vector<uint32_t> shown = scene.engine.GetPixels();
  Take(scene.engine, DisplayLists);
  scene.engine.Draw();
  EXPECT_EQ(CountDifferences(shown, scene.engine.GetPixels()), 0);
}

// The engine leaves another place of the bag to the culling pass, which computes texture coordinates there.
TEST(Batches, ShowClearPartsOnceInTheFrameThatEndsThem) {
  BatchedScene scene(MakePlace);
  // An alpha of 0x60 covers about 38 percent. A part drawn twice would cover about 61 percent, so
  // a double shows in the pixels.
  auto clear = FaceLook(0xC0606060);
  clear.SetTransparentMode(1);
  scene.top->SetGraphicAttributeSet(clear);
  scene.top->SetInheritanceMode(QORInheritColor | QORInheritAlpha);

  constexpr int Forced = 2;
  QORMaterialApplication application(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), Forced,
                                     VisMaterialApplication::NoLayer);
  application.SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
  QOR3DFilterBagRep* const place = QOR3DFilterBagRep::CreateRep();
  // The elements not written are 0, so just the first layer is shown below this place.
  const unsigned char shown[QORVisLayerFilter::LayerCount] = {1};
  place->AddFilter(Held<QORVisFilter>(QORVisLayerFilter::Create(shown, QORVisFilterReplace)).get());
  place->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 1.5f, 0)));
  place->AddMaterialApplication(application);
  place->AddChild(*scene.bag);
  // The bag is taken out and added again behind the new place, so it hangs in the tree twice:
  // first moved up by 1.5 under the place, then directly under top.
  scene.top->RemoveChild(*scene.bag);
  scene.top->AddChild(*place);
  scene.top->AddChild(*scene.bag);

  scene.Batch();
  scene.engine.Draw();
  const std::vector<uint32_t> first = scene.engine.GetPixels();
  scene.engine.Draw();
  // The first frame after Batch may neither miss a part nor draw one twice, so it has to equal the
  // frame that follows it.
  EXPECT_EQ(first, scene.engine.GetPixels());
}

// Answers with the same reps whatever element it is asked about, so a test decides which part an
// annotation reaches and the host's path doesn't matter.
struct PartStrategy : QORVisAnnotationStrategy {
  explicit PartStrategy(std::vector<QORRep*> reps) : reps(std::move(reps)) {}
  HRESULT BuildRepPath(QORRepPath& path, const QORPathElement&) override {
    for (QORRep* const rep : reps) path.AddRep(*rep, 1);
    return S_OK;
  }
  const std::vector<QORRep*> reps;
};

// The annotation is a filter of top at once but has no path yet. The caller gets the handle to add
// paths later or to clear them, between frames if need be.
Held<QORVisAnnotation> Annotate(BatchedScene& scene, std::vector<QORRep*> path) {
  QORVisAnnotation* annotation = nullptr;
  QORVisAnnotation::Create(annotation, Held<PartStrategy>(new PartStrategy(std::move(path))).get(),
                           QORVisAnnotation::Plain);
  scene.top->AddFilter(annotation);
  return Held<QORVisAnnotation>(annotation);
}
void AddPath(QORVisAnnotation& annotation, QORVisAnnotationValue::fAnnProp property) {
  // Any object will do, as PartStrategy never looks at the element.
  const Held<QORBaseUnknown> object(new QORBaseUnknown);
  QORPathElement path;
  path.AddChildElement(object.get());
  QORVisAnnotationValue value;
  // The colour is set in either case, but just the property named here is overloaded: with
  // PropInvisibility the red is not asked for.
  value.OverloadProperty(property);
  value.SetPropertyValue(QORVisAnnotationValue::ValueRGB, 0xFF0000FF);
  annotation.AddPath(&path, value);
}

// All come after the first frame.
TEST(Batches, FollowWhatReachesTheirParts) {
  using Edit = void (*)(BatchedScene&);
  const std::pair<const char*, Edit> edits[] = {
      {"a part is hidden by its path",
       [](BatchedScene& scene) {
         const Held<QORVisAnnotation> annotation = Annotate(scene, {scene.bag, scene.places[1]});
         // Draws with the annotation still empty, so the path arrives in a scene that is already
         // merged and shown.
         scene.Compare();
         AddPath(*annotation, QORVisAnnotationValue::PropInvisibility);
       }},
      {"a path into a bag with a colour of its own goes",
       [](BatchedScene& scene) {
         AddPath(*Annotate(scene, {scene.bag}), QORVisAnnotationValue::PropRGB);
         const Held<QORVisAnnotation> annotation = Annotate(scene, {scene.bag, scene.places[1]});
         AddPath(*annotation, QORVisAnnotationValue::PropInvisibility);
         scene.Compare();
         // Takes back the hidden part only; the red that the first annotation gives to the whole
         // bag stays.
         annotation->Clear();
       }},
      {"the bag gets a place",
       [](BatchedScene& scene) { scene.bag->SetMatrix(QOR4x4Matrix(QORMathVectorf(1, 0.5f, 0))); }},
      {"each solid is closed in its colour",
       [](BatchedScene& scene) {
         const float point[] = {0, 0, 0.4f}, normal[] = {0, 0, -1};
         const int flags = VisClipPlaneDesc::Capped;
         scene.top->AddFilter(
             Held<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, &flags, nullptr, 0)).get());
       }},
      {"a vertex moves", [](BatchedScene& scene) {
         QORVizVertexBufferEditHelper edit;
         ASSERT_EQ(edit.Reset(scene.bodies[0]->GeomFace(0)->GetVertexBuffer(), scene.bodies[0]), S_OK);
         // Moves the x of the first vertex of the first body. The helper goes out of scope before
         // the next frame is drawn.
         edit.GetVertices()[0] -= 2;
       }}};
  for (const auto& [what, edit] : edits) {
    SCOPED_TRACE(what);
    BatchedScene scene(MakePlace);
    scene.Compare();
    scene.Batch();
    scene.Compare();
    EXPECT_TRUE(scene.IsBatched());
    // Kept to show below that the edit changes the picture. Otherwise two stages that both ignored
    // it would agree and pass.
    const std::vector<uint32_t> before = scene.lists.GetPixels();
    edit(scene);
    scene.Compare();
    EXPECT_GT(CountDifferences(before, scene.lists.GetPixels()), 100);
    // Once the merged parts are gone, the single ones must show the edit too, although it came
    // while they were batched.
    scene.EndBatch();
    scene.Compare();
  }
}

// As hosts do that don't know the bag.
TEST(Annotations, ShowAndEndOnPartsWhoseBagTheirPathLeavesOut) {
  for (const bool isBatched : {false, true}) {
    SCOPED_TRACE(isBatched);
    BatchedScene scene(MakePlace);
    if (isBatched) scene.Batch();
    // The path starts at the place and skips the bag above it, batched or not.
    const Held<QORVisAnnotation> annotation = Annotate(scene, {scene.places[1]});
    scene.Compare();
    const std::vector<uint32_t> before = scene.lists.GetPixels();
    AddPath(*annotation, QORVisAnnotationValue::PropRGB);
    scene.Compare();
    EXPECT_GT(CountDifferences(before, scene.lists.GetPixels()), 100);
    // With the path gone, both stages must drop the red again.
    annotation->Clear();
    scene.Compare();
  }
}

}  // namespace
