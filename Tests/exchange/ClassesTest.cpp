// Every class of rep with a drawable goes through packages.
#include <numbers>

#include "Engine/VisJSON.h"
#include "composites/QORCompDrawInformations.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "exchange/RoundTrip.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORSupportTypes.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterialApplication.h"
#include "picking/PickSupport.h"
#include "reps/QOR3DAxisRep.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DPlanRep.h"
#include "reps/QOR3DReferencePlaneRep.h"
#include "reps/QORGPUSkinningServices.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCuboidRep.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DCylinderGP.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/Roads.h"
#include "support/TemporaryDirectory.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"
#include "textures/QORTexturePixelImage.h"

namespace {

constexpr double Pi = std::numbers::pi;

// The three points make two segments. The table expects 1 + sqrt(5) for them: 1 along the short
// side of the box, then the diagonal sqrt(1 + 4) of its 1 by 2 face.
QOR3DRep* MakeWire() {
  QORMonoWireRep* const wire = QORMonoWireRep::CreateRep();
  wire->AddGeomElt(QORWireEdge, new QOR3DLineGP(BoxBodies::Corners, 3, QORCopyPoints, QORLineOpen),
                   QORAllocateAttributes(LineLook(0xFFFF00FF)));
  return wire;
}

// The body is held while BuildFrom runs, and the hold ends with this function. The proxy that is
// returned has to do without it.
QOR3DRep* MakeProxy() {
  const Held<QORSurfacicRep> body(BoxBodies::MakeSurfacicBody());
  QORVizSurfacicRepProxy* const proxy = QORVizSurfacicRepProxy::CreateRep();
  proxy->BuildFrom(body.get(), 1);
  return proxy;
}

// One level of detail with a cylinder of radius 1 from z = 0 to z = 2. Its side has 2 pi * 2 = 4
// pi and the two ends 2 pi together, which gives the 6 pi in the table.
QOR3DRep* MakePipe() {
  QOR3DCurvedPipeRep* const pipe = QOR3DCurvedPipeRep::CreateRep(1, 0.01f);
  const float base[] = {0, 0, 0}, along[] = {0, 0, 2};
  pipe->AddLOD(0, new QOR3DCylinderGP(base, along, 1, 0.01f));
  return pipe;
}

// Without a number of instances, neither attribute is set and the box is an ordinary primitive.
// With one, even 0, both the number and the buffer of places are set, so a count of 0 is not the
// same input as no count.
void AddBox(VisPrimitiveGroupRep& group, std::optional<uint32_t> instances = {},
            VisRawBuffer* places = nullptr) {
  const Held<VisAttribute> look = MakeAttribute(FaceLook(0x40C040FF));
  if (instances) {
    look->SetValue(VisAttributeID_InstanceCount, VisDataType_UInt32, &*instances);
    // The attribute's value is itself a pointer, so the address of the pointer is passed, just as
    // the line above passes the address of the number.
    look->SetValue(VisAttributeID_InstanceBuffer, VisDataType_Pointer, &places);
  }
  // Two triangles for each of the six sides, over eight shared corners. The winding matters:
  // Measure gives a signed volume, and the table expects +6 for this box.
  group.AddVisPrimitive(MakeVisPrimitive({BoxBodies::Corners, BoxBodies::Corners + 24}, VisDrawType_Triangles,
                                         {0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4,
                                          2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5})
                            .release(),
                        *look);
}

// A box for each of these numbers of instances, for which there are two places.
VisPrimitiveGroupRep* MakeGroup(std::initializer_list<std::optional<uint32_t>> boxes) {
  // Two places, one at the origin and one at x = -1.5. The box is 1 wide, so the two instances
  // stand 0.5 apart and their areas and volumes simply add up.
  const auto places = MakeRawBuffer<float>({0, 0, 0, -1.5f, 0, 0}, VisRawBufferContent_Other);
  VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep();
  for (const auto& instances : boxes) AddBox(*group, instances, places.get());
  return group;
}

// Eight corners with four entries each make the 32 ids and weights. Weights and bone are all zero,
// so a skinning with them would shrink the box to a point; the 22 and 6 in the table expect the
// box as it rests.
QOR3DRep* MakeSkin() {
  VisPrimitiveGroupRep* const skin = MakeGroup({std::nullopt});
  const auto ids = MakeRawBuffer(std::vector<int>(32)), weights = MakeRawBuffer(std::vector<float>(32)),
             bone = MakeRawBuffer(std::vector<float>(16));
  QORGPUSkinningServices services;
  EXPECT_EQ(services.AddSkeleton(skin, ids.get(), weights.get()), S_OK);
  EXPECT_EQ(services.AddAnimation(skin, bone.get(), 1, bone.get(), 1), S_OK);
  return skin;
}

// One that is drawn as a batch wherever it stands.
QOR3DRep* MakeCompiledBag(QOR3DRep* content) {
  // The result is typed as a plain rep to fit the table of kinds. A caller that wants to add a
  // second part casts it back to the bag that it is.
  QOR3DBagRep* const bag = MakeBag({}, content);
  QORSGGetRenderRing(bag, true)->AddComposite(
      QORSGCompositeRing::CompositePtr(new QORCompDrawInformationsImpl), QORRingAnnounce);
  return bag;
}

// Area, volume and length are those of one unplaced copy. `make` is a plain function pointer and
// builds a new rep at each call, so a kind can go into several scenes without sharing anything
// between them.
struct Kind {
  const char* name;
  QOR3DRep* (*make)();
  double area, volume, length;
  double tolerance = 0.01;  // a share of each
};
const double edgeAndWire = 1 + std::sqrt(13) + 1;
// The box kinds measure 1 by 2 by 3: area 2 * (2 + 3 + 6) = 22 and volume 6. The lambdas cast
// their result because a lambda converts to `make` only if its return type is exactly QOR3DRep*.
// Rows without a fifth number take the tolerance 0.01.
const Kind kinds[] = {
    {"body", [] { return static_cast<QOR3DRep*>(BoxBodies::MakeSurfacicBody()); }, 22, 6, edgeAndWire},
    {"packed body", [] { return static_cast<QOR3DRep*>(BoxBodies::MakePackedBody()); }, 22, 6, edgeAndWire},
    {"proxy", MakeProxy, 22, 6, edgeAndWire},
    {"custom",
     [] {
       QOR3DCustomRep* const rep =
           MakeRep(BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false)), FaceLook(0xFF0000FF));
       rep->AddGP(new QOR3DLineGP(BoxBodies::Corners, 3, QORCopyPoints, QORLineOpen), LineLook(0xFFFF00FF));
       return static_cast<QOR3DRep*>(rep);
     },
     22, 6, 1 + std::sqrt(5)},
    {"wire", MakeWire, 0, 0, 1 + std::sqrt(5)},
    {"group", [] { return static_cast<QOR3DRep*>(MakeGroup({std::nullopt})); }, 22, 6, 0},
    {"group with instances",
     [] {
       // One ordinary box and two instances make three boxes: 3 * 22 = 66 and 3 * 6 = 18.
       return static_cast<QOR3DRep*>(MakeGroup({std::nullopt, 2}));
     },
     66, 18, 0},
    {"instances without places",
     [] {
       // The expected 44 and 12 are those of two boxes. The count of 2 fits the two places; 0 and
       // 9, which is more than the buffer has, are expected to add nothing.
       return static_cast<QOR3DRep*>(MakeGroup({0, 2, 9}));
     },
     44, 12, 0},
    {"skin", MakeSkin, 22, 6, 0},
    {"cuboid",
     [] {
       return static_cast<QOR3DRep*>(
           QOR3DCuboidRep::CreateRep({0, 0, 0}, {1, 0, 0}, {0, 2, 0}, {0, 0, 3}, 1));
     },
     22, 6, 0},
    {"cylinder",
     [] {
       // The sag is passed by address, so it needs a variable that lives through the call. The
       // expected length 4 pi is that of the two rims of radius 1.
       const float sag = 0.001f;
       return static_cast<QOR3DRep*>(QOR3DCylinderRep::CreateRep({0, 0, 0}, {0, 0, 2}, 1, &sag));
     },
     6 * Pi, 2 * Pi, 4 * Pi},
    {"pipe", MakePipe, 6 * Pi, 2 * Pi, 0, 0.05},
    {"simple sphere", [] { return static_cast<QOR3DRep*>(QOR3DSimpleSphereRep::CreateRep({}, 1, 40)); },
     4 * Pi, 4 * Pi / 3, 0, 0.05},
    {"canonical cuboid",
     [] {
       // The length counts the twelve edges: 4 * (1 + 2 + 3) = 24.
       return static_cast<QOR3DRep*>(QOR3DCanonicalCuboidRep::CreateRep({}, {1, 0, 0}, {0, 2, 0}, {0, 0, 3}));
     },
     22, 6, 24},
    {"canonical cylinder",
     [] {
       return static_cast<QOR3DRep*>(QOR3DCanonicalCylinderRep::CreateRep({}, {0, 0, 2}, 1));
     },
     6 * Pi, 2 * Pi, 4 * Pi, 0.15},
    {"canonical cone",
     [] {
       // A cone cut off between the radii 1 and 0.5 at height 2. The slant is sqrt(4 + 0.25), so
       // the side has pi * 1.5 * sqrt(4.25) and the ends have pi * (1 + 0.25). The volume is pi *
       // 2 / 3 * (1 + 0.5 + 0.25) = 3.5 pi / 3, and the rims have 3 pi.
       return static_cast<QOR3DRep*>(QOR3DCanonicalConeRep::CreateRep({}, {0, 0, 2}, 1, 0.5));
     },
     1.25 * Pi + 1.5 * Pi* std::sqrt(4.25), 3.5 * Pi / 3, 3 * Pi, 0.15},
    {"canonical sphere", [] { return static_cast<QOR3DRep*>(QOR3DCanonicalSphereRep::CreateRep({}, 1)); },
     4 * Pi, 4 * Pi / 3, 0, 0.3},
    {"canonical torus",
     [] {
       // With 1 from the centre to the middle of the tube and a tube of 0.5, the area is 4 * pi *
       // pi * 0.5 and the volume 2 * pi * pi * 0.25.
       return static_cast<QOR3DRep*>(QOR3DCanonicalTorusRep::CreateRep({}, {0, 0, 1}, 0.5, 1));
     },
     2 * Pi* Pi, Pi* Pi / 2, 0, 0.3},
    {"compiled bag", [] { return MakeCompiledBag(BoxBodies::MakeSurfacicBody()); }, 22, 6, edgeAndWire},
};

// Form 0 goes through a stream, 1 through a list of entries, and 2 and 3 through a file. The last
// two differ only in writeZipPackage, which the caller must set to match the form.
Scene Send(QORRep* root, const QORStrovExportSettings& settings, int form) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("scene");
  QORRep* read = nullptr;
  if (form == 0) return FromStream(ToStream(root, settings));
  if (form == 1) return FromEntries(root, settings);
  EXPECT_EQ(QORExportToStrov().Export(path.c_str(), root, settings), S_OK);
  const Printed quiet;
  EXPECT_TRUE(QORStrovReader().Open(path.c_str(), read));
  // The scene takes over the rep that Open has written to `read`; if opening fails, that is still
  // the null from above.
  return Scene(read);
}

TEST(StrovClasses, EachKeepsItsMeasuresInEveryVersionAndForm) {
  // Both matrices double all lengths, so areas grow by 4 and volumes by 8. The first also turns by
  // 90 degrees about z and moves; the second mirrors x, which gives the volume the opposite sign.
  const double placements[][16] = {{0, 2, 0, 0, -2, 0, 0, 0, 0, 0, 2, 0, 1, 2, 3, 1},
                                   {-2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1}};
  for (const auto& [name, make, area, volume, length, tolerance] : kinds) {
    for (const auto& placement : placements) {
      // This tells the mirror by the first number alone, 0 in one matrix and -2 in the other.
      // Another placement would need a sign that follows its determinant.
      const int side = placement[0] < 0 ? -1 : 1;
      // Two nested bags make the export combine placements. The outer one only moves, so it must
      // not change any measure.
      const Scene scene(
          MakeBag(QOR4x4Matrix(QORMathVectorf(5, 6, 7)), MakeBag(QOR4x4Matrix(placement), make())));
      // Counts the ten combinations of version and batch for one scene. As batch changes at each
      // step as well, the even forms go with batch off and the odd ones with batch on.
      int form = 0;
      for (const float version : {2.9f, 3.0f, 3.1f, 3.2f, 4.0f}) {
        for (const bool batch : {false, true}) {
          SCOPED_TRACE(testing::Message()
                       << name << ' ' << side << ' ' << version << ' ' << batch << ' ' << form);
          QORStrovExportSettings settings;
          settings.version = version;
          settings.visuBatch = batch;
          // Forms 0, 3, 6 and 9 are written with shortened positions and normals. Steps of three
          // against the four ways of Send spread this: form 3 is a package, 6 a plain file and 9 a
          // list of entries.
          settings.positionQuantization = settings.normalCompression = form % 3 == 0;
          settings.writeZipPackage = form % 4 == 3;
          // The counter goes up only here, after the settings and the trace have used its old
          // value. Form 7, for example, sets writeZipPackage and is sent as 7 % 4 = 3.
          const Truth truth = Measure(Send(scene.get(), settings, form++ % 4));
          // The fixed 0.01 is for kinds whose measure is 0, where a share would allow nothing. For
          // a box, 88 may be off by 0.88 + 0.01.
          EXPECT_NEAR(truth.area, 4 * area, 4 * area * tolerance + 0.01);
          EXPECT_NEAR(truth.volume, side * 8 * volume, 8 * volume * tolerance + 0.01);
          EXPECT_NEAR(truth.length, 2 * length, 2 * length * tolerance + 0.01);
        }
      }
    }
  }
}

// What a grid of picks hits; nothing far away where there is nothing.
std::vector<QORMathPointf> PickAll(Stage& stage) {
  // The points stand row by row in a fixed order, so the same index in two lists means the same
  // pixel.
  std::vector<QORMathPointf> points;
  for (int y = 5; y < Stage::Height; y += 10) {
    for (int x = 5; x < Stage::Width; x += 10) {
      const Pick pick(stage.GetSupport(), static_cast<float>(x), static_cast<float>(y), 0.5f);
      // A miss gets a fixed point far away. Two misses are then at distance 0 and agree, while a
      // hit against a miss is far beyond the limit of the comparison.
      points.push_back(pick.Best() ? pick.Best()->GetIntersection() : QORMathPointf(1e6f, 0, 0));
    }
  }
  return points;
}

TEST(StrovClasses, EachLooksTheSameAndIsHitAtTheSamePoints) {
  // A pure rotation, as its rows have length 1, with a move by -0.5 in y. It turns the shapes so
  // that no side of the box faces the axes.
  const double askew[] = {0.6, 0.48, 0.64, 0, -0.8, 0.36, 0.48, 0, 0, -0.8, 0.6, 0, 0, -0.5, 0, 1};
  for (const Kind& kind : kinds) {
    SCOPED_TRACE(kind.name);
    QOR3DRep* const rep = kind.make();
    rep->SetBoundingElement({{0.5f, 1, 1.5f}, 3});
    QOR3DBagRep* const scene = MakeBag(QOR4x4Matrix(askew), rep);
    Stage before, after;
    before.Add(scene);
    // release() hands the rep that was read over to the stage, so the temporary scene doesn't take
    // it along.
    after.Add(static_cast<QOR3DRep*>(FromStream(ToStream(scene)).release()));
    for (Stage* const stage : {&before, &after}) {
      // Draw information has the edges of shapes thicker.
      if (kind.area > 0) stage->GetSupport().SetViewMode(QORViewEdges, 0);
      stage->GetSupport().SetBackgroundColor(0, 0, 1);
      stage->Draw();
    }
    // Faces without normals are shaded strip by strip or triangle by triangle.
    constexpr int Shades = 0x30;
    int lit = 0, different = 0;
    for (size_t i = 0; i < before.GetPixels().size(); ++i) {
      const int red = before.GetPixels()[i] >> 24, newRed = after.GetPixels()[i] >> 24;
      // The background is pure blue and opaque, 0x0000FFFF, so any other value is a pixel where
      // something was drawn.
      lit += before.GetPixels()[i] != 0x0000FFFF;
      different += std::abs(red - newRed) > Shades;
    }
    // Without this, two empty pictures would count as equal.
    EXPECT_GT(lit, 50);
    EXPECT_LE(different, lit / 50);
    int missed = 0;
    const auto wanted = PickAll(before), found = PickAll(after);
    // The negated comparison also counts a distance that is not a number as missed.
    for (size_t i = 0; i < wanted.size(); ++i) missed += !((wanted[i] - found[i]).Norm() < 0.03f);
    EXPECT_LE(missed, 1);
  }
}

TEST(StrovClasses, ABatchGetsAProjectedTextureInOneOfItsPlaces) {
  constexpr auto Diffuse = KLT::ParameterFloat3::eDiffuse;
  // Four texels of different colours, so a projection that is moved or turned shows in the
  // picture.
  unsigned char texels[] = {255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 255, 255};
  const QORHolder<QORPhysicalMaterialHolder> material(new QORPhysicalMaterialHolder);
  material->SetMaterialPropertiesActivation(1);
  material->GetMaterial()->SetParameter(KLT::ParameterFloat::eOpacity, 1);
  material->GetMaterial()->SetParameter(
      Diffuse, Held<QORTexturePixelImage>(new QORTexturePixelImage(2, 2, RGB, texels)).get());
  material->GetMaterial()->SetParameterMode(Diffuse, KLT::ParameterMode::eTexture);
  material->GetMaterial()->SetMappingOperator(KLT::MappingOperator::ePlanar);
  // The same batch stands in two places, at x = -1 directly under the scene and at x = -1 + 1.5 =
  // 0.5 inside `dressed`. Only the second has the material, so the texture must not show at the
  // first, although both share their geometry.
  QOR3DRep* const batch =
      MakeCompiledBag(MakeBag(QOR4x4Matrix(QORMathVectorf(0.25f, -0.75f, 0)), BoxBodies::MakeSurfacicBody()));
  QOR3DBagRep* const scene = MakeBag(QOR4x4Matrix(QORMathVectorf(-1, 0, 0)), batch);
  QOR3DBagRep* const dressed = MakeBag(QOR4x4Matrix(QORMathVectorf(1.5f, 0, 0)), batch);
  dressed->AddMaterialApplication(QORMaterialApplication(material.get(), 2, VisMaterialApplication::NoLayer));
  scene->AddChild(*dressed);
  const auto show = [](Stage& stage, QOR3DRep* shown) {
    stage.Add(shown);
    stage.GetSupport().SetViewMode(QORViewMaterials, 1);
    stage.Draw();
  };
  Stage before;
  // This picture is the reference for both passes below, with and without merging.
  show(before, scene);
  // All but the marks of points.
  for (const bool isMerged : {false, true}) {
    QORStrovExportSettings settings;
    settings.visuBatch = isMerged;
    Stage after;
    show(after, static_cast<QOR3DRep*>(FromStream(ToStream(scene, settings)).release()));
    EXPECT_LE(CountDifferences(before.GetPixels(), after.GetPixels()), 100) << isMerged;
  }
}

TEST(StrovClasses, ABatchThatNoFrameHasShownGetsItsTextureCoordinates) {
  QORMaterialApplication application(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 2,
                                     VisMaterialApplication::NoLayer);
  application.SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
  for (const bool isAbove : {false, true}) {
    // The material lies on the outer bag in one pass and on the body inside the batch in the
    // other. No stage draws the scene, so the export can't rely on coordinates that a frame has
    // left behind.
    QOR3DRep* const body = BoxBodies::MakeSurfacicBody();
    const Scene scene(MakeBag({}, MakeCompiledBag(body)));
    (isAbove ? scene.get() : body)->AddMaterialApplication(application);
    std::string manifest, again;
    FromEntries(scene.get(), {}, &manifest);
    EXPECT_NE(manifest.find("TEX_COORD_0"), std::string::npos);
    // The second export must give the same text as the first, so exporting may not leave anything
    // in the scene that changes the next document.
    FromEntries(scene.get(), {}, &again);
    EXPECT_EQ(manifest, again) << "merged once its parts are known";
  }
}

TEST(StrovClasses, AMaterialAboveASkinShowsBothSides) {
  const auto getSide = [](QOR3DRep* part) {
    const Scene scene(MakeBag({}, part));
    scene->AddMaterialApplication(QORMaterialApplication(
        Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 2, VisMaterialApplication::NoLayer));
    std::string manifest;
    FromEntries(scene.get(), {}, &manifest);
    VisJSONValue root;
    VisJSONReader::Parse(manifest, root);
    return root["materials"][0]["side"].AsInt();
  };
  const auto makeFace = [](QORAttributeType type) {
    return MakeRep(BoxBodies::MakeFaceGP(BoxBodies::MakeBoxFace<uint16_t>(false)),
                   QORGraphicAttributeSet::FromRGBA(0xFF0000FF, type));
  };
  // The two faces differ only in the type of their attributes, which alone decides between side 0
  // and side 2.
  EXPECT_EQ(getSide(makeFace(QORTypeVolume)), 0);
  EXPECT_EQ(getSide(makeFace(QORTypeSkin)), 2);

  QOR3DRep *const skin = BoxBodies::MakeSurfacicBody(), *const solid = BoxBodies::MakeSurfacicBody();
  solid->SetGraphicAttributeSet(FaceLook(0xFF0000FF));
  QOR3DRep* const batch = MakeCompiledBag(skin);
  static_cast<QOR3DBagRep*>(batch)->AddChild(*solid);
  // This has to hold for the next line to mean anything: the bag counts as a volume as a whole,
  // and yet the one skin inside must turn its material to side 2.
  ASSERT_EQ(batch->GetRepGAS().GetType(), QORTypeVolume);
  EXPECT_EQ(getSide(batch), 2);
}

// Buffers lie somewhere else in each run.
TEST(StrovClasses, InstancesKeepTheOrderOfTheirPrimitives) {
  const auto write = [](bool backwards) {
    // The buffers are made from first to last or from last to first, but each goes to the place
    // that its x = 2 * place belongs to. The group is therefore the same in both runs and only the
    // order of allocation differs, which an export sorted by address would show.
    std::array<Held<VisRawBuffer>, 5> buffers;
    for (int i = 0; i < 5; ++i) {
      const int place = backwards ? 4 - i : i;
      buffers[place] =
          MakeRawBuffer<float>({2.f * static_cast<float>(place), 0, 0}, VisRawBufferContent_Other);
    }
    VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep();
    const Scene scene(MakeBag({}, group));
    for (const auto& buffer : buffers) AddBox(*group, 1, buffer.get());
    return ToStream(scene.get());
  };
  // Comparing inside EXPECT_TRUE keeps a failure from printing two binary streams.
  EXPECT_TRUE(write(false) == write(true));
}

}  // namespace
