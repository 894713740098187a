// What becomes of each class in a file, and what a save has to tell.
#include <filesystem>
#include <fstream>
#include <functional>
#include <future>
#include <gmock/gmock.h>
#include <map>
#include <set>

#include "FileScene.h"
#include "Image/QORPixelImage.h"
#include "builders/VisSolids.h"
#include "clouds/QOR3DBlockCloudRep.h"
#include "composites/QORCompModelIdentification.h"
#include "composites/QORCompStreamOptionsForRep.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGContext.h"
#include "environment/QORVisLightSourceManager.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisRepTypeFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DArcEllipseGP.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLightSourceGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DReferencePlaneGP.h"
#include "primitives/VisGPGPUPrimitive.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "reps/QOR3DReferencePlaneRep.h"
#include "reps/QORGPUSkinningServices.h"
#include "reps/QORVizBasePathElementRep.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "scenegraph/QORSGVisuData.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "settings/QORVisualizationSettings.h"
#include "shapes/QOR3DCanonicalRep.h"
#include "stream/QORStreamer.h"
#include "support/EnginePrimitives.h"
#include "support/ForgedFile.h"
#include "support/Held.h"
#include "support/HelperReps.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/IVisTexture.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DTo3DRep.h"
#include "twod/QORSightsRep.h"

namespace {

using Names = std::map<std::string, std::string>;

// Each class of the library's sources with its base.
Names FindClasses() {
  namespace fs = std::filesystem;
  Names bases;
  // The sources are looked up beside the test data, so the environment variable has to be set
  // before this runs: std::getenv gives null otherwise, and a path can't be built from that. A
  // directory that doesn't exist makes the iterator throw, which fails the test.
  const fs::path sources = fs::path(std::getenv("HALVORN_TEST_DATA")) / "../Halvorn";
  for (const fs::path& file : fs::recursive_directory_iterator(sources)) {
    if (file.extension() != ".cpp") continue;
    std::ifstream text(file);
    char name[100], base[100];
    for (std::string line; std::getline(text, line);) {
      // The pattern has to match from the start of the line, with name and base on that same line.
      // Each 99 leaves room for the closing zero in its array of 100. "QORImplementClass(A, B)"
      // gives the name A and the base B; a line with less than both yields another count than 2
      // and is passed over.
      if (std::sscanf(line.c_str(), "QORImplementClass(%99[^,], %99[^,)]", name, base) == 2)
        bases[name] = base;
    }
  }
  return bases;
}

// The class that each one of a scene has in its copy.
void Compare(QORRep& original, QORRep& copy, Names& became) {
  // The result is kept by class, not by object. Where a scene has several reps of one class, the
  // last one visited decides what the map says.
  became[original.IsA()] = copy.IsA();
  // Children are paired by position, so a copy has to keep their number and order. A rep with a
  // child list is done after its children; its own geometry elements aren't looked at.
  if (const list<QORRep>* const children = original.GetChildren()) {
    for (int i = 0; i < children->Size(); ++i) Compare(Child(original, i), Child(copy, i), became);
    return;
  }
  // A 3D rep that came back as another class may be built from other primitives, so pairing them
  // by position would say nothing. 2D reps are compared even then.
  if (original.GetMetaObject() != copy.GetMetaObject() && original.IsA3DRep()) return;
  // The elements end at the first null one. If the copy has fewer, the primitive is entered as
  // "nothing", which matches no class name and so shows up as a failure later.
  for (int i = 0; QORGraphicPrimitive* const gp = original.GetGeomElement(i); ++i)
    became[gp->IsA()] = copy.GetGeomElement(i) ? copy.GetGeomElement(i)->IsA() : "nothing";
}

Root Copy(QORRep& root) {
  // Root takes over the bare pointer of the load. It may be empty after a failed load, which is
  // why the tests assert the copy before they use it.
  return Root(Load(Save(root)).root);
}

IVisTexturePtr MakeLightMap() {
  const Held<QORPixelImage> image(new QORPixelImage(4, 2, RGBA));
  // Four by two pixels with four channels of one byte make 32 bytes, all set to the same value.
  std::fill_n(image->GetPixelsToModify(), 4 * 2 * 4, 77);
  return VisTextureFactory::CreateTexture(image.get(), false, true);
}

// A square whose material has a light map.
QOR3DRep* MakeLit(const IVisTexturePtr& lightMap) {
  // The square is returned as a bare pointer, so the caller has to give it to a Root, a Held or a
  // bag.
  QOR3DRep* const square = MakeSquare(0, 0, 0, 1, 0xFF0000FF);
  QORMaterialApplication application(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 1);
  application.GetVisuImpl()->SetLightMapTexture(lightMap);
  application.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
  square->AddMaterialApplication(application);
  return square;
}

// The rep must have a material application, as the pointer is followed without a check. The
// reference is good for as long as the rep keeps that application.
const VisMaterialApplication& GetApplication(QORRep& rep) {
  return *rep.GetMaterialApplication()->GetVisuImpl();
}

}  // namespace

// A new class of reps or primitives belongs into FileScene, where all tests of files meet it.
TEST(ClassesInFiles, AllComeBack) {
  // Classes that come back as another one on purpose. A class that isn't listed has to come back
  // as itself, so a new substitution in the library needs an entry here: a torus, for instance, is
  // expected as a curved pipe.
  const Names substitutes = {{"QOR2DAnnotationTextRep", "QOR2DCustomRep"},
                             {"QOR3DBagRepWithBox", "QOR3DBagRep"},
                             {"QOR3DFinalBagRep", "QOR3DBagRep"},
                             {"QOR3DFinalRep", "QOR3DCustomRep"},
                             {"QOR3DIndexedLineGP", "QOR3DLineGP"},
                             {"QOR3DIndexedLineGPVBO", "QOR3DLineGP"},
                             {"QOR3DLineGPWithCrvParams", "QOR3DLineGP"},
                             {"QOR3DBoundingBoxRep", "QOR3DBagRep"},
                             {"QOR3DTorusRep", "QOR3DCurvedPipeRep"},
                             {"QOR3DCuboidRep", "QOR3DCustomRep"},
                             {"QOR3DSimpleConeRep", "QOR3DCustomRep"},
                             {"QOR3DSimpleSphereRep", "QOR3DCustomRep"},
                             {"QORVizUV3DRep", "QORSurfacicRep"},
                             {"QORVizMonoWireRep", "QORMonoWireRep"},
                             {"QOR3DFinalFilterBagRep", "QOR3DFilterBagRep"},
                             {"QOR3DFinalPLMBagRep", "QOR3DPLMBagRep"},
                             {"QOR3DFinalLightSourceRep", "QOR3DLightSourceRep"},
                             {"QOR3DNoOccObsPLMBagRep", "QOR3DPLMBagRep"},
                             {"QOR3DLDHBagRep", "QOR3DPLMBagRep"},
                             {"QOR3DLDHGeomRep", "QOR3DCustomRep"}};
  // Bases for others to derive from, and the bag of a viewpoint's highlights.
  const std::set<std::string> inNoScene = {"QOR2DRep",          "QOR3DBlockCloudRep", "QOR3DBoundingGP",
                                           "QOR3DCanonicalRep", "QOR3DGeomRep",       "QOR3DRep",
                                           "QORDynamicGP",      "QORSorted3DBagRep"};
  const FileScene scene;
  ReportCapture reports;
  const Root copy = Copy(*scene.root);
  ASSERT_TRUE(copy);
  // A scene made of all these classes has to be saved and read without a single report, even
  // though some of them are substituted.
  EXPECT_THAT(reports.Texts(), testing::IsEmpty());
  Names became;
  Compare(*scene.root, *copy, became);

  // Erasing a class here also takes out those derived from it, since the walk up the bases below
  // stops at a name that the map no longer has.
  Names bases = FindClasses();
  // Hosts derive from the one, and keep dialogs in the other, which files report as lost.
  for (const char* const ofHosts : {"QORVisViewpointUpdate", "QORVid3DBagRep"}) bases.erase(ofHosts);
  // It needs a scene graph: the tests of scenes save it.
  bases.erase("QORVisActor");
  // So they do with reps that only show others again.
  for (const char* const name : {"QORVizBasePathElementRep", "QORVizBasePathElement2DRep"}) bases.erase(name);
  // And with the flat groups of the render engine.
  for (const char* const name : {"Vis2DFixedSizeNodeGroupRep", "Vis2DPrimitiveGroupRep"}) bases.erase(name);
  // Guards against a scan that found nothing: with an empty map the loop below would check no
  // class and the test would pass.
  ASSERT_TRUE(bases.contains("QOR3DBagRep"));
  // The pair is copied, so that base can climb towards the root while the map stays as it is. For
  // a class C with base B, where B derives from QORRep, base goes from B to QORRep and the climb
  // ends.
  for (auto [name, base] : bases) {
    while (base != "QORRep" && base != "QORGraphicPrimitive" && bases.contains(base)) base = bases.at(base);
    // What ends at neither root is no rep or primitive, or hangs on a class erased above.
    if ((base != "QORRep" && base != "QORGraphicPrimitive") || inNoScene.contains(name)) continue;
    // The index operator enters an empty string for a class that the scene didn't contain. That
    // fails the comparison, so a class that was added to the library but not to FileScene is
    // caught here.
    EXPECT_EQ(became[name], substitutes.contains(name) ? substitutes.at(name) : name) << name;
  }
}

// As an undo does, whose host has held them.
TEST(ClassesInFiles, AllAreWholeWhenTheirDeletionIsUndone) {
  const FileScene scene;
  const std::string before = Save(*scene.root);
  // Takes out and puts back everything below a bag, from the inside outwards. A std::function is
  // needed because the lambda calls itself by name.
  const std::function<void(QORRep&)> bringBack = [&](QORRep& bag) {
    // The number of children is read once, and each round moves the first child to the end. After
    // as many rounds as there are children the order is the old one again: a b c becomes b c a,
    // then c a b, then a b c. Without that the saved bytes would differ.
    for (int i = bag.GetChildren() ? bag.GetChildren()->Size() : 0; i > 0; --i) {
      // The hold keeps the part alive between its removal and its return, when the bag no longer
      // does.
      const Held<QORRep> part = QORHold(&Child(bag, 0));
      bringBack(*part);
      const bool isShared = part->GetNbParents() > 1;
      // A part with several parents just leaves this bag, as it still belongs to the others. One
      // with a single parent is destroyed like a deleted object, and has to be usable again when
      // it is added back.
      isShared ? bag.RemoveChild(*part) : part->Destroy();
      bag.AddChild(*part);
    }
  };
  bringBack(*scene.root);
  // Comparing inside EXPECT_TRUE keeps the bytes of two whole files out of the failure message.
  EXPECT_TRUE(Save(*scene.root) == before);
}

TEST(ClassesInFiles, HelpersDrawTheSamePicture) {
  // The older version has no record for reference planes.
  for (const QORVizTargetQMV target : {0, 210041800}) {
    for (const HelperReps::Kind& kind : HelperReps::kinds) {
      // The two are initialized from left to right, so rep exists by the time it is saved for the
      // copy.
      const Root rep(kind.make()), copy(Load(Save(*rep, target)).root);
      ASSERT_TRUE(copy) << kind.name << target;
      EXPECT_STREQ(copy->IsA(), rep->IsA());
      // The class alone doesn't show that sizes and colors survived, so the pictures are compared
      // as well.
      EXPECT_TRUE(Draw(*copy) == Draw(*rep)) << kind.name << target;
    }
  }
}

TEST(ClassesInFiles, ALightKeepsAllItsParameters) {
  // Gathers the parameters into one tuple, so that a single comparison covers them. Of position,
  // up and right it takes one component each, and those are set to 2, 1 and 1 below, so a vector
  // that came back as zeros would be noticed. The profile has to be set, as its first pixel is
  // read.
  const auto describe = [](QORRep& rep) {
    // Casting to a reference throws if the copy is of another class, which fails the test instead
    // of reading a wrong object.
    auto& light = dynamic_cast<QOR3DLightSourceRep&>(rep);
    const _LightsParameters& p = static_cast<QOR3DLightSourceGP*>(light.GetGeomElement(0))->GetParameters();
    return std::tuple(p.type, p.areaType, p.position.y, p.up.y, p.right.x, p.areaSize, p.falloff,
                      p.innerAngle, p.power, p.diffuse, int{p.profile->GetPixelsToRead()[0]},
                      light.IsActive(), light.GetNear(), light.GetShadowColor()[2],
                      light.GetApplicativeMode());
  };
  const unsigned char texel = 7;
  const float color[] = {0.1f, 0.2f, 0.3f, 0.4f};
  QOR3DLightSourceRep* const light =
      QOR3DLightSourceRep::CreateRep(QORPositionalLight, {}, {1, 2, 3}, {0, 0, 1}, 30);
  // From here on the root owns the light; the bare pointer is kept for the setters.
  const Root root(light);
  light->SetPhysicalPower(40);
  light->SetActive(0);
  light->SetNear(5);
  light->SetApplicativeMode(9);
  light->SetShadowColor(color);
  light->SetColorParameters(nullptr, color, nullptr);
  light->SetUpAndRightParameters({0, 1, 0}, {1, 0, 0});
  light->SetFalloffParameters(6, 7);
  light->SetSpotLightInnerParameters(10);
  light->SetTubeArea(2, 3);
  light->SetProfile(Held<QORTexturePixelImage>(new QORTexturePixelImage(1, 1, L, &texel)).get());
  // The temporary copy lives until the end of this statement, long enough to be described.
  EXPECT_EQ(describe(*Copy(*light)), describe(*light));
}

namespace {

// Four corners with three coordinates each. The last two lie at z = -1 and z = 1, so the triangles
// 0 1 2 and 0 2 3 are in different planes and their shading depends on the normals.
constexpr float Corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, -1, -1, 1, 1};

// Makes a face of two triangles: the first is 0 1 2, the second is given by vertex numbers.
// Passing fewer than four as normalCount leaves the last vertices without a normal.
QOR3DFaceGP* MakeFace(std::array<int, 3> second, int normalCount) {
  constexpr float normals[] = {0, 0, 1, 0, 1, 0, 1, 0, 0, 0, 0.6f, 0.8f};
  // The face wants offsets into the coordinates, not vertex numbers, hence the factor of three:
  // the vertices 0, 2 and 3 become 0, 6 and 9. A vertex 9 becomes 27, far beyond the 12
  // coordinates, which other tests use for broken faces.
  const int triangles[] = {0, 3, 6, 3 * second[0], 3 * second[1], 3 * second[2]};
  // A single one would be that of the face.
  return new QOR3DFaceGP(Corners, 12, normals, 3 * std::max(normalCount, 2), triangles, 2, nullptr, 0,
                         nullptr, nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr);
}

// The counterpart of MakeFace for vertex buffers: one triangle, whose vertices are given by number
// and not as offsets.
QORRep* MakePacked(std::array<unsigned, 3> vertices) {
  auto** const primitives = static_cast<QORVizPrimitive**>(std::malloc(sizeof(QORVizPrimitive*)));
  primitives[0] = new QORViz3DFace(vertices.data(), 1, nullptr, 0, nullptr, nullptr, 0, nullptr, 2, nullptr,
                                   1, 0, nullptr);
  auto** const sets = static_cast<QORVizPrimitiveSet**>(std::malloc(sizeof(QORVizPrimitiveSet*)));
  sets[0] = new QORVizSimplePrimitiveSet(1, primitives, nullptr, QORVizFace, 0);
  // Gives up the reference from creating the face. This has to come after the set is made, which
  // keeps the face from then on.
  primitives[0]->Release();
  // The constructor takes pointers to mutable data, but Corners is constant and must not be
  // written to. The buffer is therefore asked to copy the positions and normals.
  float* const corners = const_cast<float*>(Corners);
  constexpr unsigned CopyPositionsAndNormals = 5;
  // Four vertices but two normals, with the corners serving as both. The triangle 0 2 3 thus uses
  // two vertices that have no normal.
  const Held<QORVizVertexBuffer> buffer(new QORViz3DFaceMutableVertexBuffer(
      4, 2, corners, corners, nullptr, 0, nullptr, nullptr, CopyPositionsAndNormals));
  QORVizVertexBufferRep* const rep = QORVizVertexBufferRep::CreateRep(buffer.get(), 1, sets);
  // A radius of 2 takes in all corners: the farthest are about 1.73 from the origin.
  rep->SetBoundingElement(QOR3DBoundingSphere({}, 2, 0));
  return rep;
}

}  // namespace

TEST(ClassesInFiles, FacesWithoutAllNormalsLookTheSame) {
  const Root scene(QOR3DBagRep::CreateRep());
  // With three normals for four vertices, the second triangle uses one vertex that has none.
  scene->AddChild(*MakeRep(MakeFace({0, 2, 3}, 3), FaceLook(0xFF8040FF)));
  scene->AddChild(*MakePacked({0, 2, 3}));
  ReportCapture reports;
  const Root copy = Copy(*scene);
  ASSERT_TRUE(copy);
  EXPECT_THAT(reports.Texts(), testing::IsEmpty());
  EXPECT_EQ(Draw(*copy), Draw(*scene));
}

// For each case and version, a save may change the look if it reports that, or keep quiet if the
// picture stays the same. What must not happen is a silent change.
TEST(ClassesInFiles, WhatOlderVersionsLoseIsTold) {
  const float points[] = {-1, 0, 0, 0, 0.5f, 0, 1, 0, 0};
  const auto line = [](QORGraphicPrimitive* gp) { return MakeRep(gp, LineLook(0xFFFF00FF)); };
  const auto square = [] { return MakeSquare(0, 0, 0, 0.5f, 0xFF8040FF); };
  const std::pair<const char*, std::function<QOR3DRep*()>> cases[] = {
      {"arrow",
       [&] {
         return line(new QOR3DArrowGP({-1, 0, 0}, {1, 0, 0}, 1, 1, 1));
       }},
      {"fixed arrow",
       [&] {
         return line(new QOR3DFixedArrowGP({-1, 0, 0}, {1, 0, 0}, 20, 5, 15));
       }},
      {"marked line", [&] { return line(new QOR3DLineGP(points, 3, 1, 5)); }},
      {"fixed arc",
       [&] {
         auto* const arc = new QOR3DArcCircleGP({}, {0, 0, 1}, 10, {1, 0, 0}, 0, 4, 0);
         arc->FixArcGP(1);
         return line(arc);
       }},
      {"no symbol", [&] { return line(new QOR3DMarkerGP(points, 0, FULLSQUARE, 1)); }},
      {"reference plane",
       [&] {
         QOR3DReferencePlaneProperties properties;
         properties.SetZoomable(1);
         properties.SetAutoSize(1);
         properties.SetDimensions({}, 1, 2);
         return line(new QOR3DReferencePlaneGP(properties));
       }},
      {"fine shape",
       [] {
         return CreateVis3DCylinder({0, 0, -1}, {0, 0, 1}, 1, 0.002);
       }},
      {"filtered",
       [&] {
         QOR3DRep* const rep = square();
         rep->SetFiltered(1);
         return rep;
       }},
      {"lattice",
       [] {
         QOR3DRep* const lattice = HelperReps::MakeLattice();
         lattice->SetShowMode(1, 0);
         return lattice;
       }},
      {"lattice that imposes its look",
       [] {
         QOR3DRep* const lattice = HelperReps::MakeLattice();
         lattice->SetInheritanceMode(QORInheritColor);
         return lattice;
       }},
      {"lattice that is filtered",
       [] {
         QOR3DRep* const lattice = HelperReps::MakeLattice();
         lattice->SetFiltered(1);
         return lattice;
       }},
      {"plane that spares lines",
       [&] {
         // The plane stands across the line, which runs from x = -1 to x = 1, so whether it spares
         // lines can be seen in the picture.
         const float origin[3] = {}, normal[] = {1, 0, 0};
         QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
         bag->AddFilter(
             Held<QORVisFilter>(QORVisClippingFilter::Create(1, origin, normal, nullptr, nullptr, 0)).get());
         bag->AddChild(*line(new QOR3DLineGP(points, 3, 1, 1)));
         return bag;
       }},
      {"two materials", [&] {
         QOR3DRep* const rep = square();
         // Two layers with a material each, so a version that keeps one of them has something to
         // report.
         for (const unsigned layer : {0, 1})
           rep->AddMaterialApplication({Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, layer});
         return rep;
       }}};
  for (const auto& [name, make] : cases)
    for (const int version : {0, 210042500, 2100190}) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(version));
      const Root scene(QOR3DBagRep::CreateRep());
      // Each round makes its rep anew, so nothing that a save for one version did to it can reach
      // the next.
      scene->AddChild(*make());
      ReportCapture reports;
      const Root copy(Load(Save(*scene, version)).root);
      ASSERT_TRUE(copy);
      const bool isTold = !reports.Texts().empty();
      // The pictures are drawn only when nothing was reported, as a loss that was told needs no
      // further proof.
      EXPECT_TRUE(isTold || Draw(*copy) == Draw(*scene));
      // For version 0 no report is accepted at all, so together with the line above the picture
      // has to be the same there.
      EXPECT_TRUE(version || !isTold);
    }
  ReportCapture reports;
  Save(*Root(MakeLit(MakeLightMap())), 210042300);
  // Exactly one report is expected. The match minds upper and lower case, so this isn't the text
  // that begins with "Light maps" in EachLossIsToldOnce.
  EXPECT_THAT(reports.Texts(), testing::ElementsAre(testing::HasSubstr("light maps")));
}

TEST(ClassesInFiles, EachLossIsToldOnce) {
  // The mesh can't be built, so there is no shape that a file could fall back on.
  struct Shape : QOR3DCanonicalRep {
    HRESULT BuildMesh(QOR3DCanonical::Mesh::Arrays&) override { return E_FAIL; }
  };
  struct Cloud : QOR3DBlockCloudRep {
    QORMathBox GetBoundingBox() const override { return {{0, 0, 0}, {1, 1, 1}}; }
  };
  struct Unknown : QORGraphicPrimitive {
    void Draw(QORRender&) override {}
  };
  struct Bare : QOR3DRep {};  // it may draw by itself
  // The Held gives up its reference at the end of the statement; the bag has to keep its own to
  // the filter.
  const auto filtered = [](QORVisFilter* filter) {
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->AddFilter(Held<QORVisFilter>(filter).get());
    return bag;
  };
  // A null told means that the loss must not be reported. comesBackAs is the class expected in the
  // copy, since even a rep that loses its content keeps its place in the bag.
  const struct {
    const char* told;
    const char* comesBackAs;
    std::function<QORRep*()> make;
  } cases[] = {
      {"reps of this class", "QOR3DBagRep", [] { return new Shape; }},
      {"reps of this class", "QOR3DBagRep", [] { return new Bare; }},
      {"reps of this class", "QOR3DBagRep", [] { return new QORVizBasePathElementRep(nullptr, 0); }},
      {"without their points", "QOR3DPointCloudRep", [] { return new Cloud; }},
      {"this primitive", "QOR3DCustomRep", [] { return MakeRep(new Unknown, {}); }},
      {"this primitive", "QOR3DCustomRep",
       [] {
         const float points[6] = {};
         const unsigned indices[] = {0, 1};
         auto* const line = new QOR3DIndexedLineGPVBO(points, 2, 2, indices, 1, 1, 1);
         // The vertices are dropped before the save, so the line still exists but has no points to
         // write.
         line->EmptyVertices();
         return MakeRep(line, {});
       }},
      {"beyond its vertices", "QOR3DCustomRep",
       [] {
         QOR3DCustomRep* const rep = MakeRep(MakeFace({0, 1, 2}, 1), {});
         // The face has 12 coordinates, so the offset 12 would be a fifth vertex. The face itself
         // is valid, so the report has to come from the edge.
         constexpr int offsets[] = {0, 3, 12};
         rep->AddGP(new QOR3DEdgeGP(static_cast<QOR3DFaceGP*>(rep->GetGP(0)), nullptr, offsets, 3), {});
         return rep;
       }},
      {"beyond its vertices", "QOR3DCustomRep",
       [] {
         // The second triangle names vertex 9 of a face with four.
         return MakeRep(MakeFace({0, 1, 9}, 1), {});
       }},
      {"beyond its vertices", "QORVizVertexBufferRep",
       [] {
         return MakePacked({0, 1, 9});
       }},
      {"this primitive", "VisPrimitiveGroupRep",
       [] {
         VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep();
         group->AddVisPrimitive(new VisGPGPUPrimitive, *Held<VisAttribute>(new VisAttribute));
         return group;
       }},
      {"without their settings", "Vis3DBillboardRep",
       [] { return Vis3DBillboardRep::CreateRep(Vis3DBillboardType_Spherical); }},
      {"Light maps", "QOR3DCustomRep", [] { return MakeLit(MakeLightMap()); }},
      {"view and pick modes", "QOR3DBagRep",
       [] {
         QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
         bag->SetViewMode(QORViewEdges, 1, 0);
         return bag;
       }},
      {"without their style", "QOR3DCustomRep",
       [] {
         auto* const text = new QOR3DAnnotationTextGP({}, "bold", BASELEFT, 0, 0, 0);
         text->SetAnnotationTextFont(2, 0);
         return MakeRep(text, {});
       }},
      {"decals", "QOR3DCustomRep",
       [] {
         QOR3DRep* const square = MakeSquare(0, 0, 0, 1, 0xFF0000FF);
         QORMaterialApplication decal(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 1);
         decal.GetVisuImpl()->SetDecalProjector(Held<QORDecalProjector>(new QORDecalProjector).get(), true,
                                                true);
         square->AddMaterialApplication(decal);
         return square;
       }},
      {"reps of this class", "QOR2DTo3DRep",
       [] {
         QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
         // What is lost is the sights rep inside; the 3D rep around the 2D bag comes back as
         // itself.
         bag->AddChild(*QORSightsRep::CreateRep({0.f, 0.f}, 1, 1));
         return QOR2DTo3DRep::CreateRep(bag, {}, QORMathDirectionf(1, 0, 0), QORMathDirectionf(0, 1, 0), 0);
       }},
      {"skins", "VisPrimitiveGroupRep",
       [] {
         VisPrimitiveGroupRep* const skin = VisPrimitiveGroupRep::CreateRep();
         const auto bones = MakeRawBuffer(std::vector<int>(4));
         QORGPUSkinningServices().AddSkeleton(skin, bones.get(), bones.get());
         return skin;
       }},
      {"common look of edges", "QORSurfacicRep",
       [] {
         constexpr float points[] = {-1, 0, 0, 1, 0, 0};
         QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
         body->AddGeomElt(QORWireEdge, new QOR3DLineGP(points, 2, 1, 1), nullptr);
         body->SetGeomEdgesAttribut(LineLook(0xFF8040FF));
         return body;
       }},
      {"an edge whose face is gone", "QORSurfacicRep",
       [] {
         constexpr float corners[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normal[] = {0, 0, 1};
         const int ends[] = {0, 3};
         // The edge is made on this face, while the body gets another one with the same corners.
         // Equal coordinates don't make it the face of the edge, and the hold ends when the lambda
         // returns.
         const Held<QOR3DFaceGP> gone(MakeFlatFace(corners, normal));
         QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
         body->AddGeomFace(MakeFlatFace(corners, normal), nullptr);
         body->AddGeomEdge(new QOR3DEdgeGP(gone.get(), nullptr, ends, 2));
         return body;
       }},
      {"composites", "QOR3DCustomRep",
       [] {
         QOR3DRep* const square = MakeSquare(0, 0, 0, 1, 0xFF0000FF);
         const QORSGCompositeRing::Ptr ring(new QORSGCompositeRingDefaultImpl(QORSGContext::Get(0)));
         ring->AddComposite(QORCompositeTPtr<QORSGComposite>(new QORCompRepIdentifierImpl), QORRingAnnounce);
         ring->SetAssociation(square, QORAssociateRing);
         return square;
       }},
      {"filters", "QOR3DFilterBagRep", [&] { return filtered(QORVisRepTypeFilter::Create("QOR3DRep")); }},
      {nullptr, "QOR3DFilterBagRep", [&] {
         QORVisFilter* const filter = QORVisRepTypeFilter::Create("QOR3DRep");
         // The filter itself asks to be left out of files, so its absence in the copy is no loss
         // to report.
         filter->DesactivateStreaming();
         return filtered(filter);
       }}};
  for (const auto& [told, comesBackAs, make] : cases) {
    SCOPED_TRACE(comesBackAs);
    const Root scene(QOR3DBagRep::CreateRep());
    // Two of a kind go into the scene, so every loss happens twice, while the check below allows
    // one report.
    for (int i = 0; i < 2; ++i) scene->AddChild(*make());
    ReportCapture reports;
    const Root copy = Copy(*scene);
    ASSERT_TRUE(copy);
    EXPECT_FALSE(scene->IsInvalid()) << "others may be drawing it";
    // Looking at the second child shows that both are still there, not just the first.
    EXPECT_STREQ(Child(*copy, 1).IsA(), comesBackAs);
    if (told)
      EXPECT_THAT(reports.Texts(), testing::ElementsAre(testing::HasSubstr(told)));
    else
      EXPECT_THAT(reports.Texts(), testing::IsEmpty());
  }
}

TEST(ClassesInFiles, FiltersStayShared) {
  const FileScene scene;
  const Root copy = Copy(Child(*scene.root, FileScene::Clipped));
  // The file has the plane once; changed there, it cuts both squares on the other side.
  const float normal[] = {1, 1, 0}, opposite[] = {-1, -1, 0};
  // The change is made in the saved bytes: the normal is searched for as its twelve raw bytes, and
  // the opposite one of the same size is written over it, so nothing else in the data moves. Bytes
  // without the normal stay as they are.
  const Root flipped(Load(Forge(Save(*copy), [&](const std::string&, std::string& bytes) {
                       const size_t place =
                           bytes.find(reinterpret_cast<const char*>(normal), 0, sizeof normal);
                       if (place != bytes.npos) std::memcpy(&bytes[place], opposite, sizeof opposite);
                     })).root);
  ASSERT_TRUE(flipped);
  // One pass for each square, with a pixel on either side of the cut. The copy has to be hit at
  // the first pixel and not at the second, the flipped one the other way round. If each square had
  // a plane of its own in the file, the one replacement would flip just one of them.
  for (const float x : {125.f, 175.f}) {
    EXPECT_TRUE(CountHits(*copy, x + 5, 130, 1) == 1 && CountHits(*copy, x - 5, 140, 1) == 0);
    EXPECT_TRUE(CountHits(*flipped, x + 5, 130, 1) == 0 && CountHits(*flipped, x - 5, 140, 1) == 1);
  }
}

// They are the smallest of all shared objects.
TEST(ClassesInFiles, ABagMayHaveManyFiltersWithoutPlanes) {
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  const Root root(bag);
  for (int i = 1; i <= 255; ++i) {
    bag->AddFilter(
        Held<QORVisFilter>(QORVisClippingFilter::Create(0, nullptr, nullptr, nullptr, nullptr, 0)).get());
    // The interesting counts are the last two, so the smaller bags aren't saved.
    if (i < 254) continue;
    ReportCapture reports;
    const Root copy = Copy(*bag);
    ASSERT_TRUE(copy);
    // At 254 filters all come back and nothing is reported. At 255 the copy still has 254, and the
    // one too many gives a single report.
    EXPECT_EQ(static_cast<QOR3DFilterBagRep&>(*copy).GetFilterNumber(QORVisClippingFilter::GetFilterType()),
              254);
    EXPECT_EQ(reports.Texts().size(), i == 254 ? 0u : 1u);
  }
}

TEST(ClassesInFiles, ClippingFiltersKeepSixPlanes) {
  // Writes the bytes of a filter by hand: the announced number of planes, two blocks of three
  // floats per plane, then one long per plane. For two planes the blocks hold 1 to 6 and 100 to
  // 105. The announced number is separate from the real one so that it can lie.
  const auto record = [](int version, int announced, int count, int flags) {
    QORStreamer out;
    out.SetCurrentVersion(version);
    out.WriteInt(announced);
    for (const float first : {1.f, 100.f}) {
      for (int i = 0; i < 3 * count; ++i) out.WriteFloat(first + static_cast<float>(i));
    }
    for (int i = 0; i < count; ++i) out.WriteLong(i == 0 ? flags : i);
    return std::string(out.GetBuffer(), out.GetLength());
  };
  // Reads a filter from bytes of the given version and returns what it writes again. Bytes left
  // unread count as damage too, so a reader that stops early is noticed.
  const auto rewrite = [](int version, const std::string& bytes) {
    const Held<QORVisFilter> filter(QORVisClippingFilter::Create(0, nullptr, nullptr, nullptr, nullptr, 0));
    QORStreamer in(bytes.data(), static_cast<unsigned>(bytes.size()), version), out;
    filter->UnStream(in);
    filter->Stream(out, 0);
    return in.IsCorrupted() || in.GetRemaining() != 0 ? "damaged"
                                                      : std::string(out.GetBuffer(), out.GetLength());
  };
  constexpr int Version = 210042001;
  // Of seven planes the first six are kept. The data of the seventh still has to be read, or the
  // rest would be left in the stream.
  EXPECT_EQ(rewrite(Version, record(Version, 7, 7, 1)), record(Version, 6, 6, 1));
  // In the version before, the flags have another form: a 1 read from there is written as 61 now.
  EXPECT_EQ(rewrite(Version - 1, record(Version - 1, 2, 2, 1)), record(Version, 2, 2, 61));
  // Data for one plane is announced as two billion. Three floats for each would be six billion,
  // more than a 32-bit int can count, so the reader has to check the number against what is there.
  EXPECT_EQ(rewrite(Version, record(Version, 2000000000, 1, 1)), "damaged");
}

TEST(ClassesInFiles, SymbolsAreAsLongAsTheUserWantsThemNow) {
  const QORMathDirectionf x(1, 0, 0), y(0, 1, 0);
  const auto getReach = [](QORRep& bag) {
    return static_cast<QOR3DRep&>(bag).GetBoundingElement().GetRadiusMM();
  };
  for (QOR3DRep* const symbol : {static_cast<QOR3DRep*>(QOR3DAxisSystemRep::CreateRep({}, x, y)),
                                 static_cast<QOR3DRep*>(QOR3DReferencePlaneRep::CreateRep(
                                     {}, x, 1, y, 1, QORReferencePlaneFixedSize))}) {
    const Root bag(MakeBag({}, symbol));
    EXPECT_EQ(getReach(*bag), 11);
    const std::string bytes = Save(*bag);
    // The length is changed after the save, so a reader that took it from the file would give 11
    // below, not 41.
    QORSetAxisSystemLength(40);
    EXPECT_EQ(getReach(*bag), 41);
    const Root opened(Load(bytes, 1).root);
    ASSERT_TRUE(opened);
    EXPECT_EQ(getReach(*opened), 41);
    // Returns to the length that the first check of the next symbol relies on, and shows that a
    // symbol from a file follows later changes as well.
    QORSetAxisSystemLength(10);
    EXPECT_EQ(getReach(*opened), 11);
  }
}

TEST(ClassesInFiles, LightsShineOnceTheyAreRead) {
  const FileScene scene;
  Stage stage;
  const auto getLights = [&] {
    std::vector<QOR3DLightSourceRep*> lights;
    QORVisLightSourceManager::Get()->GetLightList(stage.GetViewpoint(), lights);
    return lights;
  };
  // Calling release hands the copy from its Root to the stage, so it isn't freed twice.
  stage.Add(static_cast<QOR3DRep*>(Copy(Child(*scene.root, FileScene::Light)).release()));
  ASSERT_EQ(getLights().size(), 1u);
  EXPECT_EQ(getLights()[0]->GetShadowFlag(), 1);
  {
    // The light counts as being read while this streamer lives. It is already on the stage, but
    // the manager lists it only after the scope ends.
    const QORStreamer streamer;
    stage.Add(QOR3DLightSourceRep::CreateRep(streamer));
    EXPECT_EQ(getLights().size(), 1u) << "another thread may be filling it";
  }
  EXPECT_EQ(getLights().size(), 2u);

  const Root many(QOR3DBagRep::CreateRep());
  for (int i = 0; i < 3000; ++i) many->AddChild(*QOR3DLightSourceRep::CreateRep());
  // Save runs here, before the thread starts, as arguments are evaluated by the caller. The 4 has
  // to be written out because default arguments don't apply to a function passed to std::async.
  // Without launch::async the call might be deferred, and the loop below would wait forever.
  auto loading = std::async(std::launch::async, Load, Save(*many), 4);
  // While the 3000 lights are being read, the list of this stage has to stay at its own two,
  // however the threads interleave.
  while (loading.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
    EXPECT_EQ(getLights().size(), 2u);
  EXPECT_TRUE(Root(loading.get().root));
}

TEST(ClassesInFiles, PrimitiveGroupsKeepWhatTheyShare) {
  const FileScene scene;
  const std::string file = Save(Child(*scene.root, FileScene::Groups));
  const Root copy(Load(file).root);
  ASSERT_TRUE(copy);
  auto &first = Child<VisPrimitiveGroupRep>(*copy, 0), &second = Child<VisPrimitiveGroupRep>(*copy, 1);
  // Both groups have to share one primitive after the load, not own one each.
  EXPECT_EQ(Held<VisPrimitive>(first.GetVisPrimitive(0)), Held<VisPrimitive>(second.GetVisPrimitive(0)));
  // Starts at zero, so a call that finds no attribute can't pass the check by chance.
  uint32_t instanceCount = 0;
  second.GetPrimitiveAttribute(reinterpret_cast<void*>(1), VisAttributeID_InstanceCount, VisDataType_UInt32,
                               &instanceCount);
  EXPECT_EQ(instanceCount, 4u);
  EXPECT_EQ(Held<VisAttribute>(second.GetAttribut(1))->GetTextureMatrix()->GetElements()[13], 2);
  EXPECT_TRUE(CountHits(*copy, 70, 100, 1) == 2 && CountHits(*copy, 130, 50, 1) == 2) << "both triangles";

  // Renders don't look at indices.
  const auto nameFifthVertex = [](const std::string&, std::string& bytes) {
    // Vertices count from 0, so 4 names a fifth one.
    if (const size_t place = bytes.find("\xFF\xFF\3"); place != bytes.npos) bytes[place + 2] = 4;
  };
  // Drawing wouldn't reveal a bad index, so the load has to reject it by its status.
  EXPECT_EQ(Load(Forge(file, nameFifthVertex)).status, Damaged);
}

TEST(ClassesInFiles, TextureTextsKeepTheirEffects) {
  const FileScene scene;
  // The picture is complete before the temporary copy goes. Counting exact colors leaves out the
  // blended pixels at the edges of letters.
  const std::vector<uint32_t> picture = Draw(*Copy(Child(*scene.root, FileScene::TextureText)));
  for (const uint32_t color : {0x00FF00FFu, 0xFF0000FFu, 0x0000FFFFu})
    EXPECT_GT(std::ranges::count(picture, color), 10) << std::hex << color;
}

TEST(ClassesInFiles, MaterialsKeepTheirMappings) {
  using Enum = VisMaterialEnum;
  QORMaterialApplication written, read;
  VisMaterialApplication &from = *written.GetVisuImpl(), &to = *read.GetVisuImpl();
  VisMappingOperatorInfo info("UV2");
  info.m_ImplicitMOP = Enum::eMappingPlanar;
  info.m_Projection = QOR4x4Matrix(QORMathVectorf(0.1f, 0, 0));
  info.m_UVTransform = QOR3x3Matrix(QORMathVector2Df(0.5f, 4));
  const int id = from.AddMapping(info, -1);
  from.SetMappingOnUVSlot(Enum::eUVSlot_Default, VisMaterialMapping::InvalidMappingID);
  // Two slots share one mapping while the default slot has none, so the text has to express both
  // sharing and absence.
  from.SetMappingOnUVSlot(Enum::eUVSlot_Lightmap, id);
  from.SetMappingOnUVSlot(Enum::eUVSlot_Custom4, id);
  from.SetUVTrfSemantic(Enum::UVTrfSemantic{2});
  QORStreamer out;
  written.Stream(out, QORStreamMapping);
  // Slots refer to mappings by their position in the list. Position 0 is the mapping added above,
  // named by two slots, and position 1 is a further one for a slot that this test didn't set. The
  // default slot isn't written, as it has no mapping.
  EXPECT_THAT(std::string(out.GetBuffer(), out.GetLength()),
              testing::EndsWith(R"("uvTrfSemantic":2},{"slot":"LEGACY_UV_SET","uvTrfSemantic":2}],)"
                                R"("uvSlots":{"Lightmap":0,"Sticker":1,"Custom4":0}})"));

  QORStreamer in(out.GetBuffer(), out.GetLength(), out.GetCurrentVersion());
  read.Unstream(in, QORStreamMapping);
  EXPECT_FALSE(in.IsCorrupted());
  EXPECT_EQ(to.GetMappingOnUVSlot(Enum::eUVSlot_Default), VisMaterialMapping::InvalidMappingID);
  // The ids of the copy needn't be those of the original, so the slots are compared with each
  // other and not with id.
  EXPECT_EQ(to.GetMappingOnUVSlot(Enum::eUVSlot_Lightmap), to.GetMappingOnUVSlot(Enum::eUVSlot_Custom4));
  EXPECT_EQ(to.GetUVTrfSemantic(), 2u);
  const VisMappingOperatorInfo& same = to.GetMapping(to.GetMappingOnUVSlot(Enum::eUVSlot_Lightmap));
  EXPECT_TRUE(same.m_TCName == "UV2" && same.m_ImplicitMOP == Enum::eMappingPlanar);
  EXPECT_TRUE(std::equal(same.m_Projection.GetElements(), same.m_Projection.GetElements() + 16,
                         info.m_Projection.GetElements()));
  EXPECT_EQ(same.m_UVTransform.GetTranslation().x, 0.5f);
}

TEST(ClassesInFiles, LightMapsStayOutsideOnRequest) {
  const TemporaryDirectory directory;
  const QORUnicodeString path(directory.Path("scene"));
  const IVisTexturePtr lightMap = MakeLightMap();
  const Held<QORSGVisuData> outside(new QORSGVisuData);
  const Held<QORRep> square(MakeLit(lightMap));
  QORSceneGraph graph;
  graph.AttachTo(square.get());
  // Has to be set before the save. The graph keeps it for the load as well, where the light map is
  // found again.
  graph.GetImpl()->SetSGExtendedData(outside.get());
  ASSERT_EQ(graph.SaveToQMV(path), S_OK);
  ASSERT_EQ(graph.LoadFromQMV(path), S_OK);
  // Makes sure that the load replaced the scene; with the old root still in place the next check
  // would prove nothing.
  ASSERT_NE(graph.GetRootRep(), square.get());
  // Compares the texture objects themselves: a light map read from the file would be another one.
  EXPECT_EQ(GetApplication(*graph.GetRootRep()).GetLightMapTexture().Get(), lightMap.Get());
}

TEST(ClassesInFiles, LightMapsGoInsideOnRequest) {
  ExpectNoFailureWith("VisStreamLightmapInQmv", "1", [] {
    const IVisTexturePtr lightMap = MakeLightMap();
    const Root scene(MakeBag(QOR4x4Matrix(), MakeLit(lightMap)));
    // Both squares use the same texture, which the copy has to reproduce with one object for the
    // two.
    scene->AddChild(*MakeLit(lightMap));
    const std::string file = Save(*scene);
    const Root copy(Load(file).root);
    ASSERT_TRUE(copy);
    const VisMaterialApplication &first = GetApplication(Child(*copy, 0)),
                                 &second = GetApplication(Child(*copy, 1));
    EXPECT_TRUE(first.GetLightMapTexture() == lightMap);
    EXPECT_EQ(first.GetLightMapTexture().Get(), second.GetLightMapTexture().Get());
    EXPECT_EQ(first.GetLightMapMode(), VisMaterialEnum::eLightMapModeOn);
    // Saving the copy again has to give the same bytes, so nothing was added or lost on the way.
    EXPECT_TRUE(Save(*copy) == file);
  });
}

// An empty bag keeps its place.
TEST(ClassesInFiles, ARepMayRefuseToBeSaved) {
  const Root scene(MakeBag(QOR4x4Matrix(), MakeSquare(0, 0, 0, 1, 0xFF0000FF)));
  QORCompositeTPtr<QORCompStreamOptionsForRep> options;
  ASSERT_EQ(GetStreamOptionsForRepFromRep(&Child(*scene, 0), options, true), S_OK);
  // Going back to true shows that a refusal lasts only as long as the option is off and leaves
  // nothing behind in the rep.
  for (const bool allow : {true, false, true}) {
    options->SetAllowStreamingInQMV(allow);
    const Root copy = Copy(*scene);
    ASSERT_TRUE(copy);
    EXPECT_STREQ(Child(*copy, 0).IsA(), allow ? "QOR3DCustomRep" : "QOR3DBagRep");
  }
}

// Old versions write the lengths of strips as wide as vertex numbers. One that would be cut fails the save.
TEST(ClassesInFiles, LongStripsStayStripsOnRequest) {
  ExpectNoFailureWith("QORVisUVRIndicesPatch", "0", [] {
    // Long enough for both lengths tried below, which read from its start.
    const std::vector<unsigned> strip(256, 3);
    for (const unsigned length : {255u, 256u}) {
      const Held<QORViz3DFace> face(
          new QORViz3DFace(nullptr, 0, strip.data(), 1, &length, nullptr, 0, nullptr, nullptr, 0, nullptr));
      QORStreamer out;
      out.SetCurrentVersion(2100169);
      // Three vertices have numbers that fit into one byte, so the lengths of strips get one byte
      // too: 255 still fits, 256 would be cut to 0.
      out.SetNumberOfVertices(3);
      face->Stream(out, 0);
      EXPECT_EQ(out.GetBuffer()[0], 0x42) << "strips of vertex numbers";
      // The strip that is too long has to mark the stream as corrupted rather than be written with
      // a wrong length.
      EXPECT_EQ(out.IsCorrupted(), length == 256);
    }
  });
}
