/*
 * Sends small scenes through ToStream and FromStream, or through separate entries and files, and
 * checks what arrives: measured sizes, class names, materials, lights, cameras, or pixels drawn
 * before and after. Helpers between the tests build boxes, tiles, light maps and a black and white
 * picture whose colour on screen tells which texture coordinates were used. The last tests read
 * manifests written by hand and packages damaged on purpose. FromStream captures standard output
 * itself, so a test that holds a Printed has to Take its text before it reads a stream.
 */
#include <array>
#include <gmock/gmock.h>
#include <latch>
#include <mutex>
#include <numbers>
#include <random>
#include <thread>

#include "Engine/VisJSON.h"
#include "System/QORFiles.h"
#include "ambiance/QORVisAmbiance.h"
#include "builders/VisSolids.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "exchange/RoundTrip.h"
#include "exchange/StrovContainer.h"
#include "exchange/StrovVertexCodes.h"
#include "format/QORQMVRep.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/QOR4x4Matrix.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QOR3DPointRep.h"
#include "reps/QORVid3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "scenegraph/QORSGVisuTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORVisActor.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/BoxBodies.h"
#include "support/CommaLocale.h"
#include "support/EnginePrimitives.h"
#include "support/ReportCapture.h"
#include "support/Roads.h"
#include "support/SavedBytes.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/VisTextureFactory.h"

using testing::HasSubstr;

namespace {

QOR4x4Matrix Moved(float x, float y, float z) {
  return QOR4x4Matrix(QORMathVectorf(x, y, z));
}

// Holds faces and an open line through three corners, so it exercises both kinds of primitive that
// the export can write.
QOR3DRep* MakeCustomBox() {
  QOR3DCustomRep* rep =
      MakeRep(BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false)), FaceLook(0xFF0000FF));
  rep->AddGP(new QOR3DLineGP(BoxBodies::Corners, 3, QORCopyPoints, QORLineOpen), LineLook(0x00FF00FF));
  return rep;
}

TEST(StrovScene, WhatIsLeftOutIsPrintedOnceForEachClass) {
  const auto makePoint = [] { return QOR3DPointRep::CreateRep({1, 2, 3}, STAR); };
  QOR3DRep *const shared = makePoint(), *const hidden = makePoint();
  QORGraphicAttributeSet unseen;
  // Show mode 1 hides a rep, here and in the tests below.
  unseen.SetShowMode(1);
  hidden->SetGraphicAttributeSet(unseen);
  QOR3DBagRep* const bag = MakeBag(Moved(1, 0, 0), MakeBag(Moved(2, 0, 0), shared));
  const Scene scene(bag);
  // The shared point hangs here and below the inner bag but counts once, the hidden one doesn't
  // count and the unnamed one does, which makes 2 of class QOR3DPointRep. The empty custom rep,
  // bag and body have no geometry to lose and are not mentioned.
  for (QOR3DRep* child : std::initializer_list<QOR3DRep*>{
           shared, hidden, makePoint(), QOR3DCustomRep::CreateRep(), BoxBodies::MakeSurfacicBody(),
           QOR3DAxisSystemRep::CreateRep({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), QOR3DBagRep::CreateRep(),
           QORSurfacicRep::CreateRep()})
    bag->AddChild(*child);
  for (const bool batch : {false, true}) {
    QORStrovExportSettings settings;
    settings.visuBatch = batch;
    Printed printed;
    const std::string stream = ToStream(bag, settings);
    const std::string line = "Reps whose geometry can't be exported are left out: ";
    // Taking the text also ends the capture, which has to happen before FromStream begins its own.
    EXPECT_EQ(printed.Take(), line + "1 of class QOR3DAxisSystemRep\n" + line + "2 of class QOR3DPointRep\n");
    EXPECT_NEAR(Measure(FromStream(stream)).area, BoxBodies::Area, 0.05);
  }
  // The counterpart: a scene that can be written whole must print nothing at all.
  const Scene whole(MakeBag(Moved(1, 0, 0), MakeCustomBox()));
  Printed printed;
  ToStream(whole.get());
  EXPECT_EQ(printed.Take(), "");
}

// Declares a class name of its own, which the report prints, while its geometry is still that of a
// custom rep.
class Heir : public QOR3DCustomRep {
  QORDeclareClass;
};
QORImplementClass(Heir, QOR3DCustomRep);

// A cube with edges of length 1, so its six sides add up to the area of 6 that is expected below.
struct HeirOfShape : QOR3DCuboidRep {
  HeirOfShape() : QOR3DCuboidRep({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, AllSides) {}
};

// Derives straight from the leaf class and is neither a custom nor a surfacic rep, so its
// primitive has to be found through the base class.
struct OwnLeaf : QOR3DLeafRep {
  explicit OwnLeaf(QORGraphicPrimitive* gp) { ReplacePrimitive(gp); }
};

TEST(StrovScene, APartIsWrittenAsFarAsItCanBe) {
  const float corners[] = {-1, -1, 0, 1, -1, 0, 0, 1, 0}, normal[] = {0, 0, 1};
  for (const bool withText : {false, true}) {
    auto* const heir = new Heir;
    const Scene scene(MakeBag({}, heir));
    // The text comes before the face, so the test also shows that a primitive that is left out
    // doesn't end the search for those after it. The triangle has base 2 and height 2, hence the
    // area 2 in both rounds.
    if (withText) heir->AddGP(new QOR3DAnnotationTextGP({0, 0, 1}, "A", BASECENTER, 0, 0, 0), LineLook(0xFF));
    heir->AddGP(MakeFlatFace(corners, normal), FaceLook(0xFF));
    Printed printed;
    const std::string stream = ToStream(scene.get());
    EXPECT_EQ(printed.Take(),
              withText ? "Reps lose what is neither a face nor a line: 1 of class Heir\n" : "");
    EXPECT_NEAR(Measure(FromStream(stream)).area, 2, 1e-5);
  }
  const Scene shape(MakeBag({}, new HeirOfShape));
  EXPECT_NEAR(Measure(FromStream(ToStream(shape.get()))).area, 6, 1e-5);
  const Scene leaf(MakeBag({}, new OwnLeaf(MakeFlatFace(corners, normal))));
  EXPECT_NEAR(Measure(FromStream(ToStream(leaf.get()))).area, 2, 1e-5);
}

TEST(StrovScene, WhatHasNoPlaceIsLeftOut) {
  const float normal[] = {0, 0, 1};
  for (const float damage : {NAN, INFINITY}) {
    // The fourth corner has no finite place. The other three still form a triangle with two sides
    // of length 1, and its area of 0.5 is all that may arrive.
    const float corners[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, damage, 1, 0};
    const Scene scene(MakeBag({}, MakeRep(MakeFlatFace(corners, normal), FaceLook(0xFF))));
    // Here the matrix is what is damaged. The bag goes with everything below it: its square would
    // otherwise add to the area.
    static_cast<QOR3DBagRep&>(*scene).AddChild(*MakeBag(Moved(damage, 0, 0), MakeSquare(0, 0, 0, 1, 0xFF)));
    Printed printed;
    const std::string stream = ToStream(scene.get());
    EXPECT_THAT(printed.Take(), HasSubstr("1 of class QOR3DBagRep"));
    EXPECT_NEAR(Measure(FromStream(stream)).area, 0.5, 1e-3);
  }
}

// So that cameras frame the scene as before, and its ground is as large.
TEST(StrovScene, APartWithHiddenFacesOnlyStillTakesUpItsPlace) {
  const float corners[] = {-1, -1, 0, 1, -1, 0, 0, 1, 0}, normal[] = {0, 0, 1};
  QORGraphicAttributeSet hidden = FaceLook(0xFF);
  hidden.SetShowMode(1);
  QOR3DCustomRep* const part = MakeRep(MakeFlatFace(corners, normal), hidden);
  // The sphere is set by hand. Its faces are hidden, so after the trip nothing visible could give
  // the part its extent back.
  part->SetBoundingElement({{0, 0, 0}, 2});
  QOR3DBagRep* const bag = MakeBag({}, MakeBag(Moved(5, 0, 0), part));
  bag->AddChild(*BoxBodies::MakeSurfacicBody());
  Scene scene(bag);
  // A copy, since the loop replaces the scene from which it comes.
  const QOR3DBoundingSphere sent = static_cast<QOR3DRep&>(*scene).GetBoundingElement();
  // Two rounds, because a scene that was read might keep its bounds and still lose them when it is
  // sent on.
  for (int i = 0; i < 2; ++i) {
    scene = FromStream(ToStream(scene.get()));
    const QOR3DBoundingSphere& opened = static_cast<QOR3DRep&>(*scene).GetBoundingElement();
    EXPECT_NEAR(opened.GetCenter().x, sent.GetCenter().x, 1e-3);
    EXPECT_NEAR(opened.GetRadius(), sent.GetRadius(), 1e-3);
  }
}

TEST(StrovScene, WhatGoesToAndFroComesToRest) {
  // Writes a tree as text: the class name of a rep, then its children in parentheses. Two scenes
  // with equal texts have the same classes in the same nesting. The inner lambda gets itself as an
  // argument, since a lambda has no name by which to call itself.
  const auto describe = [](QORRep& rep) {
    std::string text;
    const auto walk = [&](QORRep& at, auto& self) -> void {
      text += at.IsA();
      if (!at.GetChildren()) return;
      text += '(';
      for (QORRep* const child : *at.GetChildren()) self(*child, self);
      text += ')';
    };
    walk(rep, walk);
    return text;
  };
  // Its surroundings place a part and a light, though they are no common bags.
  auto* const placed = QORVid3DBagRep::CreateRep();
  placed->SetMatrix(Moved(5, 0, 0));
  placed->AddChild(*BoxBodies::MakeSurfacicBody());
  // One light is off and one is on. Only the one that is on is expected back, so a single light is
  // found at the end.
  for (const int isOn : {0, 1}) {
    auto* const light =
        QOR3DLightSourceRep::CreateRep(QORPositionalLight, QORLightSourceMode{1}, {0, 0, 1}, {0, 0, -1}, 180);
    light->SetActive(isOn);
    placed->AddChild(*light);
  }
  // Its faces and edges name the same vertices.
  placed->AddChild(*CreateVis3DTube({}, {0, 0, 2}, 1, 0.5, 0.02));
  Scene scene(MakeBag({}, placed));
  // The first trip may exchange classes for others, so the tree is compared from the first scene
  // read onwards. The second stream may be up to a tenth larger than the first, and after that the
  // size must not change any more. Vertices written once for faces and again for edges would make
  // it grow.
  const std::string first = ToStream(scene.get());
  scene = FromStream(first);
  const std::string once = describe(*scene), second = ToStream(scene.get());
  for (int i = 0; i < 2; ++i) scene = FromStream(ToStream(scene.get()));
  EXPECT_EQ(describe(*scene), once);
  EXPECT_LT(second.size(), 1.1 * first.size());
  EXPECT_EQ(ToStream(scene.get()).size(), second.size());
  const auto lights = Leaves<QOR3DLightSourceRep>(*scene);
  ASSERT_EQ(lights.size(), 1u);
  QORMathPointf place;
  QORMathDirectionf direction;
  lights[0]->GetLocationParameters(place, direction);
  // The light stood at x = 0 under a bag moved by 5, so its place has to include the move,
  // wherever the reader keeps it.
  EXPECT_EQ(place.x, 5);
  EXPECT_GT(static_cast<QOR3DRep&>(*scene).GetBoundingElement().GetCenter().x, 4);
}

// The tiles meet at x = 0 and each is 1 wide and 2 high. Corner gives all four vertices the
// coordinates (0, 0), so a whole tile takes its colour from one corner of the picture.
constexpr float LeftTile[] = {-1, -1, 0, 0, -1, 0, 0, 1, 0, -1, 1, 0},
                RightTile[] = {0, -1, 0, 1, -1, 0, 1, 1, 0, 0, 1, 0}, TileNormal[] = {0, 0, 1},
                Corner[8] = {};

// To a face that lies in the rep.
void AddSet(const QOR3DFaceGP& face, QORRep* rep, const char* name, const float* places) {
  // Four vertices with two coordinates each, as many as a tile has.
  QORVisTextureCoordinateSet* const set = QORVisTextureCoordinateSet::Build(4, 2, places);
  set->SetIdentifier(name);
  QORVizVertexBufferEditHelper edit;
  // A failed assertion leaves this helper only; the test that called it goes on.
  ASSERT_EQ(edit.Reset(face.GetVertexBuffer(), rep), S_OK);
  ASSERT_EQ(edit.AddTextureCoordinateSet(set), S_OK);
}

// Black, but for its left half if that is white.
QORMaterialApplication MakeLightMap(const char* set, bool isLeftWhite = false) {
  const QORHolder<QORPixelImage> image(new QORPixelImage(2, 1, RGB));
  // The inner call fills the three bytes of the left texel and returns where the right one begins,
  // which the outer call sets to zero. With a white left half the bytes are 255, 255, 255, 0, 0,
  // 0.
  std::fill_n(std::fill_n(image->GetPixelsToModify(), 3, isLeftWhite ? 255 : 0), 3, 0);
  QORMaterialApplication application(nullptr, 1, VisMaterialApplication::NoLayer);
  application.GetVisuImpl()->SetLightMapTexture(VisTextureFactory::CreateTexture(image.get(), true, true));
  application.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  QORMaterialApplicationOperations::SetExplicitMapping(&application, VisMaterialEnum::eUVSlot_Lightmap, set,
                                                       nullptr);
  return application;
}

// The colours of the left and the right tile.
std::array<uint32_t, 2> SeeTiles(QORRep& scene, Road road = DisplayLists) {
  Stage stage;
  Take(stage, road);
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  stage.GetViewpoint().AddRep(static_cast<QOR3DRep*>(&scene));
  stage.Draw();
  // The scene belongs to the caller, so it is taken out again before the stage ends.
  stage.GetViewpoint().RemoveRep(static_cast<QOR3DRep*>(&scene));
  // The first pixel lies on the left tile, the second on the right one. Red is the highest byte
  // and alpha the lowest, so callers shift by 24 to get red alone and by 8 to drop alpha.
  return {stage.At(75, 75), stage.At(125, 75)};
}

TEST(StrovScene, LightMapsSpareFacesWithoutCoordinates) {
  for (const bool hasOwnSet : {false, true}) {
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    // The left face has coordinates either as its default set or as a set named "own"; the right
    // face has none in either round. The black light map must therefore darken the left tile and
    // leave the right one as it is.
    body->AddGeomFace(MakeFlatFace(LeftTile, TileNormal, hasOwnSet ? nullptr : Corner),
                      QORAllocateAttributes(FaceLook(0xFFFFFFFF)));
    body->AddGeomFace(MakeFlatFace(RightTile, TileNormal), QORAllocateAttributes(FaceLook(0xFFFFFFFF)));
    if (hasOwnSet) AddSet(*body->GeomFace(0), body, "own", Corner);
    body->AddMaterialApplication(MakeLightMap("own"));
    const Scene scene(MakeBag({}, body)), read = FromStream(ToStream(scene.get()));
    for (QORRep* const rep : {scene.get(), read.get()}) {
      for (const Road road : {DisplayLists, Engine}) {
        const auto [left, right] = SeeTiles(*rep, road);
        EXPECT_TRUE(left >> 8 == 0 && right >> 8 != 0)
            << roadNames[road] << ' ' << hasOwnSet << ' ' << (rep == read.get());
      }
    }
  }
}

// The default coordinates stand in.
TEST(StrovScene, LightMapsShowOnPrimitivesThatLackTheirSet) {
  // The left face has default coordinates only, the right one only the set that the light map
  // names. Both tiles must turn black, the left one by way of its default coordinates.
  QOR3DCustomRep* const rep = MakeRep(MakeFlatFace(LeftTile, TileNormal, Corner), FaceLook(0xFFFFFFFF));
  QOR3DFaceGP* const face = MakeFlatFace(RightTile, TileNormal);
  rep->AddGP(face, FaceLook(0xFFFFFFFF));
  AddSet(*face, rep, "own", Corner);
  rep->AddMaterialApplication(MakeLightMap("own"));
  const Scene scene(MakeBag({}, rep));
  for (const uint32_t color : SeeTiles(*FromStream(ToStream(scene.get())))) EXPECT_EQ(color >> 8, 0u);
}

// The first coordinate decides: from 0.2 to 0.3 lies in the black half of the picture below, from
// 0.7 to 0.8 in the white half. Corner, at 0, is black too, so white appears only where InWhite
// was used.
constexpr float InBlack[] = {0.2f, 0.5f, 0.3f, 0.5f, 0.3f, 0.6f, 0.2f, 0.6f},
                InWhite[] = {0.7f, 0.5f, 0.8f, 0.5f, 0.8f, 0.6f, 0.7f, 0.6f};

// The left half of its texture is black, the right one white.
QORMaterialApplication MakeBlackAndWhite(const char* set, bool isPhysical = false) {
  const unsigned char texels[] = {0, 0, 0, 255, 255, 255};
  const QORHolder<QORTexturePixelImage> image(new QORTexturePixelImage(2, 1, RGB, texels));
  QORHolder<QORGraphicMaterial> material(
      new QORGraphicMaterial(image.get(), QORTextureReplace, QORTextureNearest, QORTextureNearest,
                             QORNoMapping, QORTextureRepeat, QORTextureRepeat, nullptr, nullptr));
  // The physical material shows the same picture as its diffuse colour, so both kinds of material
  // can be judged by the same pixels.
  if (isPhysical) {
    auto* const holder = new QORPhysicalMaterialHolder;
    holder->SetMaterialPropertiesActivation(1);
    holder->GetMaterial()->SetParameter(KLT::ParameterFloat::eOpacity, 1);
    holder->GetMaterial()->SetParameter(KLT::ParameterFloat3::eDiffuse, image.get());
    holder->GetMaterial()->SetParameterMode(KLT::ParameterFloat3::eDiffuse, KLT::ParameterMode::eTexture);
    material = QORHolder<QORGraphicMaterial>(holder);
  }
  QORMaterialApplication application(material.get(), 1, 0);
  QORMaterialApplicationOperations::SetExplicitMapping(&application, VisMaterialEnum::eUVSlot_Default, set,
                                                       nullptr);
  return application;
}

bool IsLeftTileWhite(QORRep& scene) {
  return SeeTiles(scene)[0] >> 24 > 200;
}

// Whether it lies above the part or on it, and whatever other sets there are, also for a light map. One below
// the material brings mappings of its own, which frames heed.
TEST(StrovScene, TexturesKeepTheCoordinatesThatTheirMaterialNames) {
  for (const int kind : {0, 1, 2, 3, 4, 5, 6, 7}) {
    // The bits of kind choose the case: 1 puts the material on the bag above, 2 adds a light map
    // and 4 makes the material physical. Kind 6, for example, is a physical material on the part
    // itself, with a light map.
    const bool isAbove = kind & 1, isLit = kind & 2;
    const QORMaterialApplication application = MakeBlackAndWhite("own", kind & 4);
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    // The default set and those named "another" and "third" all lead to black, so a tile shows
    // white only if "own" was kept for the material.
    body->AddGeomFace(MakeFlatFace(LeftTile, TileNormal, Corner), nullptr);
    AddSet(*body->GeomFace(0), body, "another", InBlack);
    AddSet(*body->GeomFace(0), body, "own", InWhite);
    AddSet(*body->GeomFace(0), body, "third", Corner);
    const Scene scene(MakeBag({}, body));
    (isAbove ? static_cast<QOR3DRep&>(*scene) : *body).AddMaterialApplication(application);
    if (isLit) body->AddMaterialApplication(MakeLightMap("another", true));
    // With the material above and a light map on the part, the mappings of the light map lie
    // nearer to the faces. What is right is then read from a frame of the scene itself; in the
    // other cases it has to be white.
    const bool isWhite = !(isAbove && isLit) || IsLeftTileWhite(*scene);
    // Each case is written in both versions of the format, which must give the same picture.
    for (const float version : {3.2f, 4.0f}) {
      QORStrovExportSettings settings;
      settings.version = version;
      EXPECT_EQ(IsLeftTileWhite(*FromStream(ToStream(scene.get(), settings))), isWhite)
          << version << ' ' << kind;
    }
  }
}

// Also where what is between both is a batch.
TEST(StrovScene, TexturesLieByTheCoordinatesThatAMaterialBelowThemNames) {
  for (const bool isBatched : {false, true}) {
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    body->AddGeomFace(MakeFlatFace(LeftTile, TileNormal, Corner), nullptr);
    AddSet(*body->GeomFace(0), body, "above", Corner);
    AddSet(*body->GeomFace(0), body, "own", InWhite);
    // Both materials show the same picture, so the coordinates alone decide: "own" gives white and
    // "above" gives black. The tile has to follow the lower material, though the one on the bag is
    // applied too.
    QORMaterialApplication covered = MakeBlackAndWhite("own");
    covered.SetLayer(1);
    body->AddMaterialApplication(covered);
    QOR3DBagRep* const bag = MakeBag({}, body);
    // Puts a composite into the render ring of the bag in the middle, which makes it the batch
    // between the two materials.
    if (isBatched)
      QORSGGetRenderRing(bag, true)->AddComposite(
          QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
    const Scene scene(MakeBag({}, bag));
    static_cast<QOR3DRep&>(*scene).AddMaterialApplication(MakeBlackAndWhite("above"));
    EXPECT_TRUE(IsLeftTileWhite(*FromStream(ToStream(scene.get())))) << isBatched;
  }
}

TEST(StrovScene, EachFaceKeepsTheCoordinatesThatItsOwnMaterialNames) {
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  for (const bool isLeft : {true, false}) {
    QORMaterialApplication own = MakeBlackAndWhite(isLeft ? "left" : "right");
    list<QORMaterialApplication> applications;
    // The list takes the address of the application, so the face has to be added while that is
    // still alive, within the same round.
    applications.AppendItem(&own);
    QOR3DFaceGP* const face = MakeFlatFace(isLeft ? LeftTile : RightTile, TileNormal, Corner);
    body->AddGeomFace(face, nullptr, applications, nullptr);
    // The sets are crossed: "left" is white on the left face and black on the right one, "right"
    // the other way round. A face that used its neighbour's name, or "above", would show black.
    AddSet(*face, body, "left", isLeft ? InWhite : Corner);
    AddSet(*face, body, "right", isLeft ? Corner : InWhite);
    AddSet(*face, body, "above", Corner);
  }
  const Scene scene(MakeBag({}, body));
  static_cast<QOR3DRep&>(*scene).AddMaterialApplication(MakeBlackAndWhite("above"));
  for (const uint32_t color : SeeTiles(*FromStream(ToStream(scene.get())))) EXPECT_GT(color >> 24, 200u);
}

TEST(StrovScene, PlainPicturesCoverOrTintTheirPart) {
  for (const auto& [function, format] : {std::pair(QORTextureDecal, RGB),
                                         {QORTextureDecal, RGBA},
                                         {QORTextureModulate, RGB},
                                         {QORTextureBlend, R_f},
                                         {QORTextureReplace, RGBA_f}}) {
    // One texel, so the tile has a single colour and one pixel is enough to judge it.
    unsigned char texel[] = {200, 100, 40};
    const QORHolder<QORPixelImage> picture(new QORPixelImage(1, 1, RGB, texel, QORPixelsKeep));
    ASSERT_EQ(picture->ChangeFormat(format), 0);
    // The alpha has to be set before the texture image is created from the picture. At 100 of 255
    // the face's own colour shows through.
    if (format == RGBA) picture->GetPixelsToModify()[3] = 100;  // the part shows through
    const Held<QORTexturePixelImage> image(QORTexturePixelImage::Create(*picture));
    const Held<QORGraphicMaterial> material(
        new QORGraphicMaterial(image.get(), function, QORTextureNearest, QORTextureNearest, QORNoMapping,
                               QORTextureRepeat, QORTextureRepeat, nullptr, nullptr));
    const Scene scene(
        MakeBag({}, MakeRep(MakeFlatFace(RightTile, TileNormal, Corner), FaceLook(0x2060CCFF))));
    static_cast<QOR3DRep&>(*scene).AddMaterialApplication(
        {material.get(), 1, VisMaterialApplication::NoLayer});
    const Scene read = FromStream(ToStream(scene.get()));
    const auto draw = [](QORRep& rep, Road road) {
      Stage stage;
      Take(stage, road);
      stage.GetSupport().SetViewMode(QORViewMaterials, 1);
      stage.GetViewpoint().AddRep(static_cast<QOR3DRep*>(&rep));
      stage.Draw();
      stage.GetViewpoint().RemoveRep(static_cast<QOR3DRep*>(&rep));
      return stage.At(125, 75);
    };
    const uint32_t sent = draw(*scene, DisplayLists);
    // Makes sure that the picture has an effect at all: if the tile kept its plain colour, the
    // comparison below would prove nothing.
    EXPECT_NE(sent, 0x2060CCFF) << function;
    // The scene as sent, drawn with display lists, is the measure for all three ways of drawing
    // the scene that was read.
    for (const Road road : {DisplayLists, DrawInformation, Engine})
      EXPECT_TRUE(LooksAs(draw(*read, road), sent)) << function << ' ' << format << ' ' << roadNames[road];
  }
}

TEST(StrovScene, LightMapsKeepTheirLevels) {
  const Held<QORVizTextureWithMipMap> image(new QORVizTextureWithMipMap(4, 4, RGB));
  // Makes levels of 4, 2 and 1 pixels with the greys 160, 80 and 40. Levels computed anew from the
  // largest would all be 160, so these greys show whether the given ones were kept.
  for (int size = 4; size > 0; size /= 2) {
    const Held<QORVizMipMapPixelImage> level(new QORVizMipMapPixelImage(size, size, RGB));
    std::fill_n(level->GetPixelsToModify(), 3 * size * size, 40 * size);
    image->AddMipMap(level.get());
  }
  const IVisTexturePtr map =
      VisTextureFactory::CreateTexture(static_cast<QORTexturePixelImage*>(image.get()), true, true);
  QORMaterialApplication application(nullptr, 1, VisMaterialApplication::NoLayer);
  application.GetVisuImpl()->SetLightMapTexture(map);
  application.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  QOR3DRep* const part = MakeSquare(0, 0, 0, 1, 0xFFFFFFFF);
  part->AddMaterialApplication(application);
  const Scene scene(MakeBag({}, part)), read = FromStream(ToStream(scene.get()));
  const QORMaterialApplication* const found = Leaves<QORSurfacicRep>(*read).at(0)->GetMaterialApplication();
  ASSERT_TRUE(found && found->GetVisuImpl()->GetLightMapTexture());
  EXPECT_TRUE(found->GetVisuImpl()->GetLightMapTexture() == map);
}

TEST(StrovScene, AnActorBringsItsPlaceMaterialAndLightMap) {
  Stage stage;
  QORSceneGraph& graph = *stage.GetViewpoint().GetSceneGraph();
  QORSGVisuTransaction* edit = nullptr;
  ASSERT_EQ(graph.CreateVisuTransaction(edit), S_OK);
  QOR3DRep* const square = MakeSquare(0, 0, 0, 1, 0xFF);
  const Scene held(square);
  const uint32_t actor = edit->RegisterActor(square);
  edit->SetActorTransform(actor, Moved(5, 0, 0));
  const uint8_t color[] = {10, 20, 30};
  const QORHolder<QORPixelImage> image(new QORPixelImage(1, 1, RGB));
  std::copy_n(color, 3, image->GetPixelsToModify());
  const IVisTexturePtr map = VisTextureFactory::CreateTexture(image.get(), true, true);
  QORVisActorProperties properties;
  // The override only switches the light map on; the map itself is attached to the actor after the
  // transaction is closed. Both must reach the part, as the last two checks ask.
  properties.CreateOrGetMaterialOverride()->GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  edit->SetActorProperties(actor, properties);
  graph.CloseTransaction(edit);
  Leaves<QORVisActor>(*graph.GetRootRep()).at(0)->AttachMap(QORVisActor::eLightMap, map);
  const Scene read = FromStream(ToStream(graph.GetRootRep()));
  const QORSurfacicRep& part = *Leaves<QORSurfacicRep>(*read).at(0);
  // The part itself is not moved, so its parent is asked: the actor's transform has to arrive as a
  // bag around it whose centre lies at x = 5.
  EXPECT_EQ(static_cast<QOR3DRep&>(*part.GetRepParents(0)).GetBoundingElement().GetCenter().x, 5);
  ASSERT_TRUE(part.GetMaterialApplication());
  EXPECT_TRUE(part.GetMaterialApplication()->GetVisuImpl()->GetLightMapTexture());
}

TEST(StrovScene, LinkedFilesAreReadWhenTheyAreMet) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("box.qmv");
  const Scene box(MakeBag(Moved(50, 0, 0), MakeCustomBox()));
  ASSERT_EQ(QORWriteQmv(box.get(), path.c_str(), QORSettingQmv(), nullptr, 0), 0);
  // The scene holds nothing but the name of the file, so the one body found below can only come
  // from reading it during the export.
  const Scene scene(MakeBag(QOR4x4Matrix(), QORQMVRep::CreateRep(path.c_str())));
  Printed output;
  const std::string whole = ToStream(scene.get());
  EXPECT_EQ(output.Take(), "");
  EXPECT_EQ(Leaves<QORSurfacicRep>(*FromStream(whole)).size(), 1u);
  EXPECT_TRUE(ToStream(scene.get()) == whole);  // also the bounds of what lies above

  // A link to a file that doesn't exist must not go unnoticed: the export prints it among the
  // losses. The reports are captured meanwhile, but only the printed text is checked.
  static_cast<QOR3DBagRep&>(*scene).AddChild(*QORQMVRep::CreateRep(directory.Path("none.qmv").c_str()));
  const ReportCapture reports;
  Printed losses;
  ToStream(scene.get());
  EXPECT_THAT(losses.Take(), HasSubstr("Linked files that can't be read"));
}

TEST(StrovScene, AMissingFolderFails) {
  const Scene scene(MakeCustomBox());
  const TemporaryDirectory directory;
  // The package can't be created in a folder that doesn't exist, and the caller must learn of it
  // by the return value.
  EXPECT_EQ(QORExportToStrov().Export(directory.Path("none/scene").c_str(), scene.get()), E_FAIL);
}

TEST(StrovScene, FacesOfOneLookMergeOnlyWhenBatched) {
  QORSurfacicRep* body = QORSurfacicRep::CreateRep();
  const Scene scene(body);
  // Two opaque red boxes and a half transparent blue one. In a batch the red ones become one face,
  // so red is found once instead of twice; blue has another look and stays apart in both rounds.
  for (const uint32_t color : {0xFF0000FFu, 0xFF0000FFu, 0x0000FF80u}) {
    auto* look = QORAllocateAttributes(FaceLook(color));
    look->SetTransparentMode(look->GetAlpha() < 255);
    body->AddGeomFace(BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false)), look);
  }
  for (const bool batch : {true, false}) {
    QORStrovExportSettings settings;
    settings.visuBatch = batch;
    const Scene read = FromStream(ToStream(body, settings));
    const QORSurfacicRep& found = *Leaves<QORSurfacicRep>(*read).at(0);
    std::multiset<uint32_t> colors;
    for (int i = 0; i < found.GeomNumberOfFaces(); ++i) {
      QORGraphicAttributeSet look;
      found.GetGeomFaceAttribut(i, look);
      colors.insert(look.GetSecondWord());
    }
    EXPECT_EQ(colors.count(0xFF0000FF), batch ? 1u : 2u);
    EXPECT_EQ(colors.count(0x0000FF80), 1u);
    // Merging must not drop triangles: the volume remains that of three boxes, with or without a
    // batch.
    EXPECT_NEAR(Measure(read).volume, 3 * BoxBodies::Volume, 1e-4);
  }
}

// A custom rep keeps the assembly from being merged as a whole: its parts are merged below it.
TEST(StrovScene, AssembliesDressTheirPartsInPackagesAsInFrames) {
  // Edges are switched off and materials on, so the frames compare only how the faces are dressed.
  const auto draw = [](QOR3DRep* scene) {
    Stage stage;
    stage.Add(scene);
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    stage.GetSupport().SetViewMode(QORViewEdges, 0);
    stage.Draw();
    return stage.GetPixels();
  };
  const auto apply = [](QOR3DRep& rep, float red, float green) {
    VisMaterialFactory factory;
    const Held<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
    const float albedo[] = {red, green, 0};
    material->SetParameterValuesf(material->GetParameterIndex("albedo"), albedo, 3);
    const Held<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(material.get()));
    rep.AddMaterialApplication(QORMaterialApplication(wrapper.get(), 1, VisMaterialApplication::NoLayer));
  };
  for (const bool hasMaterial : {false, true}) {
    QOR3DBagRep* const parts = QOR3DBagRep::CreateRep();
    for (const float x : {-1.0f, 0.5f}) {
      QORSurfacicRep* const part = QORSurfacicRep::CreateRep();
      auto* const glass = QORAllocateAttributes(FaceLook(0xFFFF0040));
      glass->SetTransparentMode(1);
      part->AddGeomFace(BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false)), glass);
      // The parts are green below a red assembly, so the picture shows which of the two materials
      // reaches the faces.
      if (hasMaterial) apply(*part, 0, 1);
      parts->AddChild(*MakeBag(Moved(x, 0, 0), part));
    }
    QOR3DBagRep* const assembly = MakeBag(Moved(0, 0, 0), parts);
    assembly->AddChild(*MakeSquare(1.5f, 1.2f, 0, 0.1f, 0x0000FFFF));
    if (hasMaterial) apply(*assembly, 1, 0);
    // The faces have an alpha of 0x40, while the bag above them has opaque white and imposes alpha
    // alone. The package has to bring the same result as the frame drawn from the scene itself.
    parts->SetGraphicAttributeSet(FaceLook(0xFFFFFFFF));
    parts->SetInheritanceMode(QORInheritAlpha);
    const std::string package = ToStream(assembly);
    // Up to 30 pixels may differ. The scene that was read is released because the stage takes it
    // over.
    EXPECT_LE(CountDifferences(draw(assembly), draw(static_cast<QOR3DRep*>(FromStream(package).release()))),
              30)
        << hasMaterial;
  }
}

TEST(StrovScene, TwoThreadsWriteTheSameBytesWithADecimalComma) {
  const auto write = [] { return ToStream(Scene(MakeBag(Moved(0.5f, 0.25f, 0), MakeCustomBox())).get()); };
  // Written before any thread changes its locale, so the manifest has decimal points. A comma from
  // the locale in a number such as 0.5 would change the bytes.
  const std::string wanted = write();
  std::mutex environment;  // making the locale changes it
  std::latch ready(2);
  const auto work = [&] {
    environment.lock();
    const CommaLocale comma;
    environment.unlock();
    // Neither thread starts writing until both have set their locale, so that the exports overlap.
    ready.arrive_and_wait();
    for (int i = 0; i < 20; ++i) EXPECT_TRUE(write() == wanted);
  };
  // Both threads are joined when these objects end. They are declared last, so the mutex, the
  // latch and the wanted bytes outlive them.
  const std::jthread first(work), second(work);
}

TEST(StrovScene, ManyVerticesTakeWideIndicesAndTravelAsEntries) {
  // 90000 vertices are more than the 65536 that 16-bit indices can tell apart, so the manifest has
  // to name the wider format.
  constexpr int Count = 3 * 30000;
  std::vector<float> points;
  std::vector<int> offsets;
  for (int i = 0; i < Count; ++i) {
    // Three vertices in a row form a triangle with two sides of length 1, and each triangle has a
    // height of its own. 30000 triangles of area 0.5 give the 15000 expected below.
    points.insert(points.end(), {static_cast<float>(i % 3 == 1), static_cast<float>(i % 3 == 2),
                                 static_cast<float>(i / 3)});
    // Indices count floats rather than vertices: vertex 2 starts at float 6.
    offsets.push_back(3 * i);
  }
  const float normal[] = {0, 0, 1};
  const Scene scene(MakeRep(new QOR3DFaceGP(points.data(), 3 * Count, normal, 3, offsets.data(), Count / 3,
                                            {}, 0, {}, {}, 0, {}, {}, 0, QORCopyArrays, {}, {}),
                            FaceLook(0xFF)));
  std::string manifest;
  EXPECT_EQ(Measure(FromEntries(scene.get(), {}, &manifest)).area, Count / 3 / 2);
  EXPECT_THAT(manifest, HasSubstr("UNSIGNED_INT"));
}

TEST(StrovScene, ASharedPartKeepsEachColourAndItsVerticesOnceAndIsSeenThroughTheCamera) {
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    QOR3DBagRep* root = QOR3DBagRep::CreateRep();
    QOR3DCustomRep* ball = MakeBall(0, 0, 0, 0.4f, 0xFFFFFFFF);
    for (int i = 0; i < 3; ++i) {
      QOR3DBagRep* bag = QOR3DBagRep::CreateRep();
      // One ball hangs below three bags at x = -1, 0 and 1. The middle bag imposes another colour
      // than the two outer ones.
      bag->SetMatrix(Moved(i - 1.f, 0.5f * i - 0.5f, 0));
      bag->SetGraphicAttributeSet(FaceLook(i == 1 ? 0x0033FFFF : 0xFF7F00FF));
      bag->SetInheritanceMode(QORInheritColor);
      bag->AddChild(*ball);
      root->AddChild(*bag);
    }
    // Hidden, so it must not arrive: only the three balls are counted below, and a visible square
    // would change the picture.
    QOR3DCustomRep* hidden = MakeSquare(0, 0, 1, 1, 0x00FF00FF);
    hidden->SetShowMode(1, 0);
    root->AddChild(*hidden);
    Stage before(projection), after(projection);
    before.Add(root);
    before.GetViewpoint().SetMain3DViewpoint(1);
    before.Draw();
    // The support goes along so that the package also holds its camera.
    const std::string stream = ToStream(root, {}, &before.GetSupport());

    Printed quiet;
    QORRep* read = nullptr;
    QORVisAmbiance* ambiance = nullptr;
    QOR3DViewpoint* camera = nullptr;
    ASSERT_TRUE(QORStrovReader().Open(stream.data(), stream.size(), read, ambiance, camera));
    quiet.Take();
    const QORHolder<QORVisAmbiance> heldAmbiance(ambiance);
    const QORHolder<QOR3DViewpoint> heldCamera(camera);
    const auto bodies = Leaves<QORSurfacicRep>(*read);
    ASSERT_EQ(bodies.size(), 3u);
    // The first and third ball have the same colour and are one body on two paths. The second
    // needs a body of its own for its colour, yet all of them use the same vertex buffer.
    EXPECT_EQ(bodies[0], bodies[2]);
    EXPECT_NE(bodies[0], bodies[1]);
    EXPECT_EQ(bodies[0]->GetVertexBuffer(), bodies[1]->GetVertexBuffer());
    after.Add(static_cast<QOR3DRep*>(read));
    after.Draw();
    int lit = 0, different = 0;
    // A pixel other than opaque black counts as lit. The lower limit on lit pixels keeps two empty
    // frames from passing as equal, and one in fifty of them may differ.
    for (size_t i = 0; i < before.GetPixels().size(); ++i)
      lit += before.GetPixels()[i] != 0xFF, different += before.GetPixels()[i] != after.GetPixels()[i];
    EXPECT_GT(lit, 3000);
    EXPECT_LT(different, lit / 50);

    ASSERT_TRUE(camera);
    QORMathPoint2Df wanted, found;
    // The same point of the model has to fall on the same pixel, within a hundredth, through both
    // cameras.
    before.GetViewpoint().ComputePixelFromModel({1, -0.7f, 0.5f}, wanted, Stage::Width, Stage::Height, 1, 1);
    camera->ComputePixelFromModel({1, -0.7f, 0.5f}, found, Stage::Width, Stage::Height, 1, 1);
    EXPECT_NEAR(found.x, wanted.x, 0.01);
    EXPECT_NEAR(found.y, wanted.y, 0.01);
  }
}

TEST(StrovScene, FacesAndEdgesShowWhatTheRepsAboveImpose) {
  const auto none = [](auto&, auto&) {};
  const auto byPart = [](auto&, auto& settings) { settings.visuBatch = false; };
  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  const auto coated = [&](auto& body, auto& settings) {
    byPart(body, settings);
    body.AddMaterialApplication({material.get(), 1, 0});
  };
  const auto withClearFaces = [&](auto& body, auto& settings) {
    byPart(body, settings);
    QORGraphicAttributeSet clear = FaceLook(0xFF000080);
    clear.SetTransparentMode(1);
    body.SetGeomFaceAttribut(0, clear);
  };
  using Prepare = std::function<void(QORSurfacicRep&, QORStrovExportSettings&)>;
  // Each way of inheriting is tried with four preparations: as it is, without batches, with a
  // plain material, and with one half transparent face. The last two also turn batches off, since
  // they call byPart first.
  for (const int mode :
       std::initializer_list<int>{QORInheritNothing, QORInheritColor, QORInheritColor | QORInheritAlpha,
                                  QORInheritASMColor, QORInheritThickness}) {
    int kind = 0;
    for (const Prepare& prepare : std::initializer_list<Prepare>{none, byPart, coated, withClearFaces}) {
      SCOPED_TRACE(testing::Message() << mode << ' ' << kind++);
      QOR3DBagRep *const parts = QOR3DBagRep::CreateRep(), *const scene = MakeBag(Moved(0, 0, 0), parts);
      QORStrovExportSettings settings;
      for (const int side : {-1, 1}) {
        const float y = 0.5f * side, border[] = {-1, y, 4, 1, y, 4},
                    sharp[] = {-1, y + 0.2f, 4, 1, y + 0.2f, 4};
        QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
        body->AddGeomFace(BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false)),
                          QORAllocateAttributes(FaceLook(0x808080FF)));
        // The two sides differ in the colour and thickness of their edges, so merged parts must
        // still keep the edges of each apart where nothing is imposed.
        QORGraphicAttributeSet edge = LineLook(side < 0 ? 0xC0F080FF : 0x80C0F0FF);
        edge.SetThickness(side < 0 ? 1 : 3);
        for (const auto& [type, line] : {std::pair(QORBoundaryEdge, border), {QORInternalSharpeEdge, sharp}})
          body->AddGeomElt(type, new QOR3DLineGP(line, 2, QORCopyPoints, QORLineOpen),
                           QORAllocateAttributes(edge));
        // Runs once for each part, so the settings are changed twice, to the same value.
        prepare(*body, settings);
        parts->AddChild(*body);
      }
      QORGraphicAttributeSet imposed = FaceLook(0xC08040FF);
      imposed.SetThickness(5);
      parts->SetGraphicAttributeSet(imposed);
      parts->SetInheritanceMode(mode);
      Stage before, after;
      before.Add(scene);
      after.Add(static_cast<QOR3DRep*>(FromStream(ToStream(scene, settings)).release()));
      for (Stage* const stage : {&before, &after}) {
        stage->GetSupport().SetViewMode(QORViewEdges, 1);
        stage->Draw();
      }
      // No difference at all is allowed here, unlike in the tests that compare shaded or
      // transparent scenes.
      EXPECT_TRUE(before.GetPixels() == after.GetPixels());
    }
  }
}

TEST(StrovScene, APaintedBallHasItsBoundsAndIsDrawnInItsColour) {
  const QORMathAxis axis({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  QOR3DRep* const ball = CreateVis3DSphere(axis, 1, 0, 2 * M_PI, -M_PI / 2, M_PI / 2, 0.01);
  ball->SetGraphicAttributeSet(FaceLook(0xC05040FF));
  ball->SetInheritanceMode(QORInheritColor);
  std::string text;
  VisJSONValue manifest;
  Stage before, after;
  // The ball is exported before the other stage takes it over, so both frames start from the same
  // rep.
  after.Add(static_cast<QOR3DRep*>(FromEntries(ball, {}, &text).release()));
  before.Add(ball);
  for (Stage* const stage : {&before, &after}) {
    // Clears the modes in force, so that hidden lines are the only way in which both stages draw.
    stage->GetSupport().SetViewMode(stage->GetSupport().GetViewMode(), 0);
    stage->GetSupport().SetViewMode(QORViewHiddenLines, 1);
    stage->Draw();
  }
  EXPECT_TRUE(before.GetPixels() == after.GetPixels());
  ASSERT_TRUE(VisJSONReader::Parse(text, manifest));
  // The root in the manifest is an index into its nodes. The sphere has radius 1, and the record
  // must say so itself, without its vertices being read.
  EXPECT_NEAR(manifest["nodes"][manifest["root"].AsInt()]["boundingSphere"]["radius"].AsFloat(), 1, 0.01);
}

TEST(StrovScene, PartsShareAMaterialAndAnImposedColour) {
  const VisMaterialFactory factory;
  const QORHolder<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  const auto countMaterials = [&](int parts) {
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    const Scene scene(bag);
    bag->SetGraphicAttributeSet(FaceLook(0xC08040FF));
    bag->SetInheritanceMode(QORInheritColor);
    for (int i = 0; i < parts; ++i) {
      QORSurfacicRep* const part = BoxBodies::MakeSurfacicBody();
      part->AddGeomElt(QORInternalSharpeEdge,
                       new QOR3DLineGP(BoxBodies::Corners, 2, QORCopyPoints, QORLineOpen),
                       QORAllocateAttributes(LineLook(0xFF)));
      bag->AddChild(*part);
      // Every part gets a new wrapper around the same material. If the export told materials apart
      // by their wrappers, three parts would yield more records than one.
      const QORHolder<QORGraphicMaterial> wrapper(factory.CreateGraphicMaterialWrapper(material.get()));
      QORSurfacicRep* const dressed = BoxBodies::MakeSurfacicBody();
      dressed->AddMaterialApplication({wrapper.get(), 1, 1});
      bag->AddChild(*dressed);
    }
    QORStrovExportSettings settings;
    settings.visuBatch = false;
    std::string manifest;
    FromEntries(bag, settings, &manifest);
    VisJSONValue root;
    VisJSONReader::Parse(manifest, root);
    return root["materials"].Size();
  };
  // The number of records must not depend on the number of parts, neither for the material nor for
  // the imposed colour.
  EXPECT_EQ(countMaterials(3), countMaterials(1));
}

TEST(StrovScene, APartKeepsItsOwnMaterialWhenItsSceneIsSentOn) {
  const auto makeCoat = [](std::array<float, 3> albedo, int inheritance) {
    const VisMaterialFactory factory;
    const QORHolder<VisMaterial> material(factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
    material->SetParameterValuesf(material->GetParameterIndex("albedo"), albedo.data(), 3);
    material->SetParameterValue1f(material->GetParameterIndex("roughness"), 0.5f);
    return QORMaterialApplication(
        QORHolder<QORGraphicMaterial>(factory.CreateGraphicMaterialWrapper(material.get())).get(),
        inheritance, VisMaterialApplication::NoLayer);
  };
  QOR3DBagRep* const scene = QOR3DBagRep::CreateRep();
  for (const float x : {-1.f, 1.f}) {
    QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
    const float corners[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normal[] = {0, 0, 1};
    body->AddGeomFace(MakeFlatFace(corners, normal), QORAllocateAttributes(FaceLook(0x808080FF)));
    scene->AddChild(*MakeBag(Moved(x, 0, 0), body));
  }
  scene->AddMaterialApplication(makeCoat({0.9f, 0.1f, 0.1f}, 1));
  // The red coat on the scene has inheritance 1, the green one on the first part has 2. The green
  // part has to stay green, although a material is applied above it.
  Leaves<QORSurfacicRep>(*scene).at(0)->AddMaterialApplication(makeCoat({0.1f, 0.9f, 0.1f}, 2));
  Stage before, after;
  before.Add(scene);
  const Scene once = FromStream(ToStream(scene));
  // The scene is sent twice: what the first reading made of the two coats must still say which one
  // wins when it is exported again.
  after.Add(static_cast<QOR3DRep*>(FromStream(ToStream(once.get())).release()));
  for (Stage* const stage : {&before, &after}) {
    stage->GetSupport().SetViewMode(QORViewMaterials, 1);
    stage->Draw();
  }
  // Compares the second highest byte, green, with the highest, red. The black background has zero
  // in both and doesn't count.
  const auto isGreen = [](uint32_t pixel) { return (pixel >> 16 & 0xFF) > pixel >> 24; };
  const auto wanted = std::ranges::count_if(before.GetPixels(), isGreen);
  EXPECT_GT(wanted, 1000);
  EXPECT_EQ(std::ranges::count_if(after.GetPixels(), isGreen), wanted);
}

TEST(StrovScene, EveryKindOfLightShinesOnEachOfItsPaths) {
  const std::function<void(QOR3DLightSourceRep&)> kinds[] = {
      [](auto& light) { light.SetType(QORDirectionalLight); },
      [](auto&) {},
      [](auto& light) { light.SetSpotLightParameters(40, 1); },
      [](auto& light) { light.SetSphereArea(2); },
      [](auto& light) { light.SetDiskArea(3); },
      [](auto& light) { light.SetTubeArea(4, 5); },
      [](auto& light) { light.SetRectangleArea(6, 7); }};
  // Turns a light into a list of numbers, so that lights can be compared in one go with a
  // tolerance. The sizes a and b start at 0, so a light without an area has the same entries on
  // both sides.
  const auto describe = [](const QOR3DLightSourceRep& light) {
    QORLightSourceType type;
    QORMathPointf place;
    QORMathDirectionf way;
    float a = 0, b = 0, angle, intensity;
    light.GetType(type), light.GetLocationParameters(place, way),
        light.GetSpotLightParameters(angle, intensity);
    light.GetSphereAreaSize(a) || light.GetDiskAreaSize(a) || light.GetTubeAreaSize(a, b) ||
        light.GetRectangleAreaSize(a, b);
    return std::vector<float>{place.x,
                              place.y,
                              place.z,
                              way.x,
                              way.y,
                              way.z,
                              a,
                              b,
                              angle,
                              light.GetPhysicalPower(),
                              static_cast<float>(type),
                              static_cast<float>(light.GetAreaType())};
  };
  for (const auto& shape : kinds) {
    auto* light =
        QOR3DLightSourceRep::CreateRep(QORPositionalLight, QORLightSourceMode{1}, {1, 2, 3}, {-1, 0, 0}, 180);
    shape(*light);
    light->SetPhysicalPower(12);
    // The bag with the light hangs directly below the root and once more below a bag moved by 10,
    // so two lights are expected from one rep.
    QOR3DBagRep *shared = MakeBag({}, light), *root = MakeBag({}, shared), *moved = QOR3DBagRep::CreateRep();
    moved->SetMatrix(Moved(10, 0, 0));
    moved->AddChild(*shared);
    root->AddChild(*moved);
    const Scene scene(root), read = FromStream(ToStream(root));
    const auto lights = Leaves<QOR3DLightSourceRep>(*read);
    ASSERT_EQ(lights.size(), 2u);
    std::vector<float> wanted = describe(*light);
    EXPECT_THAT(describe(*lights[0]), testing::Pointwise(testing::FloatNear(1e-4f), wanted));
    // The first entry is the x of the place: the light at 1 appears at 11 on the moved path, with
    // all else unchanged.
    wanted[0] += 10;
    EXPECT_THAT(describe(*lights[1]), testing::Pointwise(testing::FloatNear(1e-4f), wanted));
  }
}

TEST(StrovScene, CompressedVerticesStayClose) {
  // A common range, a short one far from the origin, and one without extent. In the last the
  // tolerance is 0, so 7 must come back exactly and nothing may divide by the width of the range.
  // In the first the tolerance is 8 / 65535, about 0.00012.
  for (const auto& [min, max] : {std::pair{-3.f, 5.f}, {1e6f, 1e6f + 10}, {7.f, 7.f}})
    for (int i = 0; i <= 100; ++i) {
      const strov::Quantizer axis(min, max);
      const float value = min + (max - min) * i / 100;
      EXPECT_NEAR(axis.Decode(axis.Encode(value)), value, (max - min) / 65535);
    }
  // Pins the bytes themselves. Encoding and decoding could change together and still agree in the
  // loop below, but no longer fit packages written before.
  EXPECT_EQ(strov::EncodeOct24Normal({0, 0, 1}), (strov::Oct24{0x80, 0x08, 0}));
  std::mt19937 random;
  std::normal_distribution<float> any;
  for (int i = 0; i < 1000; ++i) {
    // Three normally distributed numbers give directions spread evenly over the sphere, so no
    // region of it is left out.
    const QORMathDirectionf n(any(random), any(random), any(random));
    EXPECT_LT((QORMathVectorf(strov::DecodeOct24Normal(strov::EncodeOct24Normal({n.x, n.y, n.z})).data()) - n)
                  .Norm(),
              0.0035);
  }
}

TEST(StrovScene, ReadsWhatOtherProgramsWrite) {
  // Doubles between floats; byte indices of which one is no vertex, and no indices at all; inches.
  struct [[gnu::packed]] Vertex {
    // Two floats and three doubles take 32 bytes, so three vertices fill 96. With the six index
    // bytes behind them the block has the 102 bytes that the manifest states.
    float uv[2];
    double position[3];
  } vertices[] = {{{}, {0, 0, 0}}, {{0.5f, 0.25f}, {1, 0, 0}}, {{}, {0, 2, 0}}};
  std::string printed;
  const Scene scene = FromStream(StreamOf(R"({"header": {"version": 3, "unit": "inch"}, "root": 0,
    "binaries": [{"uri": "b", "byteLength": 102}],
    "buffers": [{"binary": 0, "byteOffset": 0, "byteLength": 96}, {"binary": 0, "byteOffset": 96, "byteLength": 6, "format": "UNSIGNED_BYTE"}],
    "vertexLayouts": [[[{"attribute": "TEX_COORD_0", "format": "FLOAT", "dimension": 2}, {"attribute": "POSITION", "format": "DOUBLE", "dimension": 3}]]],
    "geometries": [{"vertexLayout": 0, "vertexBuffers": [0], "indexBuffer": 1, "drawingGroups": [{"start": 0, "count": 6, "mode": "TRIANGLES"}]},
                   {"vertexLayout": 0, "vertexBuffers": [0], "boundingBox": {"min": [0, 0, 0], "max": [1, 2, 0]},
                    "drawingGroups": [{"start": 0, "count": 3, "mode": "TRIANGLES"},
                                      {"start": 0, "count": 2, "mode": "LINES", "geometricType": "UNKNOWN"}]}],
    "nodes": [{"type": "Node3D", "children": [1, 2, 0, 2]}, {"type": "Node3D", "children": [2]},
              {"type": "Mesh3D", "geometries": [0, 1], "matrix": [2,0,0,0, 0,2,0,0, 0,0,2,0, 0,0,0,1]}]})",
                                          std::string(reinterpret_cast<char*>(vertices), sizeof vertices) +
                                              std::string("\0\1\2\0\1\3", 6)),
                                 &printed);
  // The triangle has sides of 1 and 2 and so area 1. Each geometry yields one, as the second
  // indexed triangle names the missing vertex 3. The matrix doubles lengths, which makes areas
  // four times as large, and the mesh counts twice: below node 1 and directly below the root,
  // where it is listed a second time without effect. Inches become millimetres by 25.4 in each
  // direction.
  EXPECT_NEAR(Measure(scene).area, 2 * 2 * 4 * 25.4 * 25.4, 0.01);
  // The line runs from vertex 0 to vertex 1, which is 1 long, doubled by the matrix and found on
  // two paths.
  EXPECT_NEAR(Measure(scene).length, 2 * 2 * 25.4, 0.001);
  const QORVizVertexBuffer& buffer = *Leaves<QORSurfacicRep>(*scene).at(0)->GetVertexBuffer();
  EXPECT_EQ(buffer.GetNumberOfVertices(), 3u);  // of both geometries
  const float* coordinates = buffer.GetTexturesReadOnly();
  // The buffer keeps three floats for each vertex, so entry 4 is the second coordinate of vertex
  // 1, which is 0.25.
  EXPECT_TRUE(coordinates && coordinates[4] == 0.25f);
  EXPECT_THAT(printed, HasSubstr("contains itself"));
  EXPECT_THAT(printed, HasSubstr("vertices are missing"));
}

TEST(StrovScene, EdgesOfAMeshKeepTheirLooksInOneRep) {
  const float points[] = {0, 0, 0, 1, 0, 0, 0, 2, 0};
  const Scene scene = FromStream(StreamOf(R"({"header": {"version": 3, "unit": "mm"}, "root": 0,
    "binaries": [{"uri": "b", "byteLength": 36}], "buffers": [{"binary": 0, "byteOffset": 0, "byteLength": 36}],
    "vertexLayouts": [[[{"attribute": "POSITION", "format": "FLOAT", "dimension": 3}]]],
    "materials": [{"type": "KVPBR"}, {"type": "KVPBR"}, {"type": "LineBasic", "color": [1, 0, 0]}, {"type": "LineBasic", "color": [0, 1, 0]}],
    "geometries": [{"vertexLayout": 0, "vertexBuffers": [0], "drawingGroups": [
      {"start": 0, "count": 2, "mode": "LINES", "geometricType": "SHARP_EDGE", "graphicAttributes": 2},
      {"start": 0, "count": 2, "mode": "LINES", "geometricType": "SHARP_EDGE", "graphicAttributes": 3}]}],
    "nodes": [{"type": "Node3D", "children": [1], "material": 0}, {"type": "Mesh3D", "geometries": [0], "material": 1}]})",
                                          std::string(reinterpret_cast<const char*>(points), sizeof points)));
  EXPECT_TRUE(scene->GetGraphicMaterial());
  // Saves the scene in the other format and reads it again, since the looks of single edges have
  // to last there as well.
  const std::string saved = SaveToBytes(*scene, 0);
  const Scene again(QORReadQmv(saved.data(), static_cast<unsigned>(saved.size())));
  for (const Scene* const each : {&scene, &again}) {
    const auto meshes = Leaves<QORSurfacicRep>(**each);
    ASSERT_EQ(meshes.size(), 1u);
    EXPECT_EQ(meshes[0]->GetMaterialInheritance(), 1);
    // The two edges take their colours from line materials 2 and 3, red and green, in the order of
    // their drawing groups. Both must lie in the one rep, each with its own look.
    for (const auto& [index, color] : {std::pair(0, 0xFF0000FFu), {1, 0x00FF00FFu}}) {
      QORGraphicAttributeSet look;
      EXPECT_EQ(meshes[0]->GetGeomEltAttribut(QORInternalSharpeEdge, index, look), S_OK);
      EXPECT_EQ(look.GetSecondWord(), color);
    }
  }
}

TEST(StrovScene, SurvivesDamageAndEndlessChains) {
  std::string chain = R"({"root": 0, "nodes": [)", printed;
  // Each node has the next one as its only child, 100000 deep. A reader that called itself for
  // every level without a limit could run out of stack; here a scene has to come back along with a
  // message.
  for (int i = 1; i < 100000; ++i) chain += R"({"type": "Node3D", "children": [)" + std::to_string(i) + "]},";
  EXPECT_TRUE(FromStream(StreamOf(chain + "{}]}", ""), &printed));
  EXPECT_THAT(printed, HasSubstr("too deeply"));

  // Each holds the two before it: no frame of all their occurrences would end.
  std::string doubling = R"({"root": 59, "nodes": [{"type": "Node3D"}, {"type": "Node3D"})";
  // The number of paths grows like the Fibonacci numbers: nodes 2, 3 and 4 lead to 2, 3 and 5
  // ends, and the root, node 59, to about 1.5 million million. The depth is harmless, so the
  // number of occurrences needs a limit of its own.
  for (int i = 2; i < 60; ++i)
    doubling +=
        R"(, {"type": "Node3D", "children": [)" + std::to_string(i - 1) + "," + std::to_string(i - 2) + "]}";
  EXPECT_TRUE(FromStream(StreamOf(doubling + "]}", ""), &printed));
  EXPECT_THAT(printed, HasSubstr("too often"));

  const Scene scene(MakeBag(Moved(1, 2, 3), MakeCustomBox()));
  // The texture, the light and the camera are there so that damage can strike their records too,
  // and not only the geometry.
  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetTextureImage(QORHolder<QORTexturePixelImage>(new QORTexturePixelImage(2, 2, RGB)).get());
  scene->AddMaterialApplication({material.get(), 1, 0});
  scene->AddChild(QOR3DLightSourceRep::CreateRep());
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  const std::string whole = ToStream(scene.get(), {}, &stage.GetSupport());
  const ReportCapture reports;
  // The generator has its fixed default seed, so each run does the same damage and a failure can
  // be repeated.
  std::mt19937 random;
  // Cuts the stream short, in steps of 499 bytes and then of 7 near its end. Nothing is expected
  // of the result: it is enough that reading and measuring come to an end, also where the scene is
  // null.
  for (size_t length = 0; length < whole.size(); length += length + 600 < whole.size() ? 499 : 7)
    Measure(FromStream(whole.substr(0, length)));
  for (size_t at = 0; at < whole.size(); ++at) {
    const bool isDigit = std::isdigit(static_cast<unsigned char>(whole[at]));
    // Random bytes go only into the first five and about the last 600 places. Elsewhere just the
    // digits are changed, which leaves the manifest readable, so that the wrong numbers get as far
    // as the code that uses them.
    if (!isDigit && at > 4 && at + 600 < whole.size()) continue;
    std::string damaged = whole;
    damaged[at] = static_cast<char>(isDigit ? '0' + random() % 10 : random());
    // Where a space stands two places before the digit, as in " 12", it may become a minus or a 9.
    // The number turns negative or gains a digit, and otherwise it stays as long as it was.
    if (isDigit && at > 4 && damaged[at - 2] == ' ') damaged[at - 2] = "-9 "[random() % 3];
    Measure(FromStream(damaged));
  }

  const TemporaryDirectory directory;
  const std::string path = directory.Path("scene.zip");
  ASSERT_EQ(QORExportToStrov().Export(path.c_str(), scene.get(), &stage.GetSupport(), {}), S_OK);
  std::vector<char> package;
  ASSERT_EQ(QORReadFile(path.c_str(), package), 0);
  const std::string intact(package.begin(), package.end());
  const auto open = [&](const std::string& damaged) {
    directory.Write("scene.zip", damaged);
    const Printed quiet;
    QORRep* root = nullptr;
    const bool isRead = QORStrovReader().Open(path.c_str(), root);
    // The return value and the rep must agree: no success without a scene, and no scene left over
    // from a failure.
    EXPECT_EQ(isRead, root != nullptr);
    return Measure(Scene(root)).area;
  };
  // The intact package has to open first, or the damaged ones would be refused for some other
  // reason.
  EXPECT_NEAR(open(intact), BoxBodies::Area, 0.01);
  constexpr size_t Directory = 700;  // about its size, at the end
  // Goes in steps of 41 bytes and of 3 within the directory, where a single byte matters more. At
  // each place the package is tried once with a random byte and once cut off there.
  for (size_t at = 0; at < intact.size(); at += at + Directory < intact.size() ? 41 : 3) {
    std::string damaged = intact;
    damaged[at] = static_cast<char>(random());
    open(damaged);
    open(intact.substr(0, at));
  }

  // The manifest comes first. No package of this size holds so much.
  std::string boasting = intact;
  // PK\1\2 begins an entry in the directory of a ZIP file, and the uncompressed size stands 24
  // bytes further on, in four bytes with the lowest first.
  const size_t sizeField = intact.find("PK\1\2") + 24;
  for (const char highest : {'\x10', '\x7F'}) {
    // Sets the highest byte of the size: 0x10 claims at least 256 MiB and 0x7F almost 2 GiB. The
    // package must be refused, which the area of 0 shows.
    boasting[sizeField + 3] = highest;
    EXPECT_EQ(open(boasting), 0);
  }
}

}  // namespace
