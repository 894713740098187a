/*
 * Exercises the mesh tools on small scenes and compares what a scene shows and holds before a tool
 * runs with what it shows and holds afterwards. Draw turns a rep into pixels, GetTriangles turns a
 * body into a sorted list that does not depend on how its triangles are divided into faces, and
 * the Make functions build bodies with known faces. OptimizeSceneGraph may put a new body in the
 * place of an old one, so its tests take their pictures first, run the tool and then fetch the
 * result through the children of a bag.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <map>
#include <meshoptimizer.h>
#include <random>

#include "format/QORQMVRep.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "meshtools/ExtractCells.h"
#include "meshtools/OptimizeSceneGraph.h"
#include "meshtools/QORRepMapping.h"
#include "occurrence/VisSGObserver.h"
#include "picking/QORPickPathAdjacency.h"
#include "picking/QORPickPathList.h"
#include "reps/QOR3DLodBagRep.h"
#include "shapes/QOR3DSimpleShapeReps.h"
#include "support/BoxBodies.h"
#include "support/UVCylinder.h"
#include "surfacic/Bodies.h"
#include "surfacic/QORVizUVRepConversion.h"

namespace {

// Ends a scene through Destroy on its root, where a plain unique_ptr would use delete.
struct Destroyer {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
using Scene = std::unique_ptr<QOR3DBagRep, Destroyer>;
using Picture = std::vector<uint32_t>;

// The order of the two mode calls matters: viewMode may itself contain QORViewEdges, which the
// first call names with 0, so it has to be set last.
Picture Draw(QOR3DRep& rep, int viewMode = QORViewFaces) {
  Stage stage;
  stage.GetSupport().SetViewMode(QORViewEdges | QORViewWithoutWires, 0);
  stage.GetSupport().SetViewMode(viewMode, 1);
  stage.Add(&rep);
  stage.Draw();
  // The rep belongs to the caller, who may draw it again, so it leaves the viewpoint before the
  // stage goes out of scope.
  stage.GetViewpoint().RemoveRep(&rep);
  return stage.GetPixels();
}

// Of all faces: corners with their normals and texture coordinates, each triangle from its smallest corner
// on.
using Corner = std::array<float, 8>;
// A corner holds the position in 0 to 2, the normal in 3 to 5 and the texture coordinates in 6 and
// 7. Two bodies give equal lists if they have the same triangles with the same orientation,
// whatever their face order, vertex order or sharing of vertices.
std::vector<std::array<Corner, 3>> GetTriangles(const QORSurfacicRep& body) {
  std::vector<std::array<Corner, 3>> triangles;
  for (int i = 0; i < body.GeomNumberOfFaces(); ++i) {
    const QORVizVertexBuffer& buffer = *body.GeomFace(i)->GetVertexBuffer();
    // Zero if the buffer has no texture coordinates. The last two numbers of a corner then keep
    // the 0 from its initialization.
    const unsigned dimension = buffer.GetNumberOfTextureCoordinates();
    QORViz3DFaceView view;
    QORVizRenumbering::GetIndices(*body.GeomFace(i))->GetView(view);
    const auto get = [&](unsigned vertex) {
      Corner corner{};
      // A normal in the view counts for the whole face. Without one, the buffer has three floats
      // per vertex.
      const float* const normal = view.normal ? view.normal : buffer.GetNormalsReadOnly() + 3 * vertex;
      std::copy_n(buffer.GetVerticesReadOnly() + 3 * vertex, 3, corner.begin());
      std::copy_n(normal, 3, corner.begin() + 3);
      // Steps by the dimension of the set but takes two numbers, so a set that is there must have
      // at least two per vertex.
      if (dimension) std::copy_n(buffer.GetTexturesReadOnly() + dimension * vertex, 2, corner.begin() + 6);
      // NaN is unequal to itself: left in, it would make equal lists differ and give the sort no
      // valid order.
      if (std::isnan(corner[6])) corner[6] = corner[7] = 0;  // it lies nowhere
      return corner;
    };
    view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
      std::array corners{get(a), get(b), get(c)};
      // Turning keeps the orientation: b, c, a and a, b, c end up the same, while a, c, b stays
      // different. A full sort of the corners would hide a flipped triangle.
      std::ranges::rotate(corners, std::ranges::min_element(corners));
      triangles.push_back(corners);
    });
  }
  std::ranges::sort(triangles);
  return triangles;
}

// The faces are numbered side, lower cap, upper cap. Each part of the test changes the body in one
// respect and extracts again, so the steps build on one another and undo what later ones must not
// see.
TEST(ExtractCells, DrawsChosenFacesAsTheirBodyDoes) {
  QORVizUV3DRep* const body = UVCylinder::MakeCylinder();
  const Held<QORRep> own(body);
  QORVizPrimitiveSet& faces = *body->GetSet(QORVizFace);
  QORVizPtrList<QORVizPrimitive> cells;
  // An empty list of cells and a null body both give null, not an empty rep.
  EXPECT_EQ(ExtractCells(body, &cells), nullptr);
  EXPECT_EQ(ExtractCells(nullptr, &cells), nullptr);
  for (unsigned i = 0; i < 3; ++i) cells.AppendItem(faces.GetPrimitive(i));
  const Held<QORVizUV3DRep> whole(ExtractCells(body, &cells));
  ASSERT_TRUE(whole);
  for (const int mode : {int{QORViewFaces}, QORViewFaces | QORViewEdges})
    EXPECT_EQ(Draw(*whole, mode), Draw(*body, mode));

  // The upper cap, with the circle that it only is the second face of.
  QORVizPtrList<QORVizPrimitive> cap;
  cap.AppendItem(faces.GetPrimitive(2));
  const Held<QORVizUV3DRep> part(ExtractCells(body, &cap));
  ASSERT_TRUE(part);
  // The cap brings just its own ring of vertices. Those that other faces use are not carried along
  // in the buffer.
  EXPECT_EQ(part->GetVertexBuffer()->GetNumberOfVertices(), UVCylinder::Sides);
  const QORVizPrimitiveSet* const edges = part->GetSet(QORVizInternalSharpEdge);
  ASSERT_TRUE(edges && edges->GetNumberOfPrimitives() == 1);
  const auto& edge = static_cast<QORVizUV3DEdge&>(*edges->GetPrimitive(0));
  // In the body the cap is the second face of this circle. The first one stays behind, so the cap
  // has to move up to the first place and leave the second one empty.
  EXPECT_TRUE(edge.GetFace1() == part->GetSet(QORVizFace)->GetPrimitive(0) && !edge.GetFace2());
  // One more than there are sides, because the closed circle names its first vertex again at the
  // end.
  EXPECT_EQ(edge.GetVerticesInFace(edge.GetFace1()).size(), UVCylinder::Sides + 1);
  // The cap covers the rest of the cylinder in the view of the stage, so the part alone must give
  // the picture of the whole body.
  EXPECT_EQ(Draw(*part, QORViewFaces | QORViewEdges), Draw(*body, QORViewFaces | QORViewEdges));
  // Extraction must not hang its new edge onto the face it reads from, which still has its one
  // circle.
  EXPECT_EQ(static_cast<QORVizUV3DFace*>(faces.GetPrimitive(2))->GetEdges()->Size(), 1u);

  // A seam is the border of a part that leaves out the face beyond it.
  auto& seam = static_cast<QORViz3DEdge&>(*body->GetSet(QORVizInternalSharpEdge)->GetPrimitive(1));
  seam.SetSeam(1);
  const Held<QORVizUV3DRep> closed(ExtractCells(body, &cells)), open(ExtractCells(body, &cap));
  // With the faces on both sides of the seam taken along, the copy has to show it as the body
  // does, so the seam flag must come along too.
  EXPECT_EQ(Draw(*closed, QORViewFaces | QORViewEdges), Draw(*body, QORViewFaces | QORViewEdges));
  EXPECT_EQ(Draw(*open, QORViewFaces | QORViewEdges), Draw(*part, QORViewFaces | QORViewEdges));
  // Back to a plain edge, since the body is drawn and extracted again below.
  seam.SetSeam(0);

  // A material that the faces hide, and a colour that hides theirs.
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMaterialPropertiesActivation(1);
  body->SetGraphicMaterial(material.get());
  body->SetColorRGBA(0, 0, 255, 255);
  for (const int mode : {QORInheritNothing, QORInheritColor}) {
    body->SetInheritanceMode(mode);
    const Held<QORVizUV3DRep> dressed(ExtractCells(body, &cells));
    EXPECT_EQ(Draw(*dressed, QORViewFaces | QORViewMaterials), Draw(*body, QORViewFaces | QORViewMaterials));
    // Filled by the conversion and not looked at. The check is that the inheritance mode survives
    // the change of rep type.
    float sag;
    const Held<QORRep> converted(QORVizConvertUVRepToStdRep(*body, sag));
    EXPECT_EQ(converted->GetInheritanceMode(), body->GetInheritanceMode());
  }

  // Each face with a buffer of its own.
  const Picture before = Draw(*body, QORViewFaces | QORViewEdges);
  EXPECT_EQ(body->RealExplode(), S_OK);
  // The list still holds the primitives from before the explosion, so these have to stay the same
  // objects while their vertices move to other buffers.
  const Held<QORVizUV3DRep> apart(ExtractCells(body, &cells));
  ASSERT_TRUE(apart);
  EXPECT_EQ(Draw(*apart, QORViewFaces | QORViewEdges), before);
}

// A unit square from left to left + 1, with one normal for the whole face. Strip entries are
// offsets into the floats, three per vertex: 0, 3, 9, 6 are the vertices 0, 1, 3, 2, the zigzag
// order in which a strip covers a square whose corners are listed around its border.
QOR3DFaceGP* MakeTexturedFace(float left) {
  const float points[] = {left, -.5f, 0, left + 1, -.5f, 0, left + 1, .5f, 0, left, .5f, 0};
  const float textures[] = {0, 0, 1, 0, 1, 1, 0, 1}, up[] = {0, 0, 1};
  const int strip[] = {0, 3, 9, 6}, length = 4;
  return new QOR3DFaceGP(points, 12, up, 3, nullptr, 0, strip, 1, &length, nullptr, 0, nullptr, textures, 2,
                         QORCopyArrays, nullptr, nullptr);
}

// Faces 0 and 2 look alike.
QORSurfacicRep* MakeStripedBody(QORGraphicMaterial* material = nullptr) {
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  for (int i = 0; i < 3; ++i)
    body->AddGeomFace(i == 0 ? MakeTexturedFace(-1.5f) : MakeFace(i - 1.5f, 1, i == 2),
                      QORAllocateAttributes(FaceLook(i == 1 ? Green : Red)));
  // The material sets face 2 apart from face 0, which has the same red but no material. Without it
  // the two can become one face.
  if (material) body->SetGeomFaceMaterial(2, material, 0);
  return body;
}

// Runs once with three faces that must stay apart and once with two that may merge. The picture,
// the triangles and the data of the body itself must come through in both runs.
TEST(OptimizeSceneGraph, KeepsPictureTrianglesAndMaterials) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  for (const bool hasMaterial : {false, true}) {
    QORSurfacicRep* const body = MakeStripedBody(hasMaterial ? material.get() : nullptr);
    // From here to the LOD, the body gets data that does not lie in its faces and would be lost if
    // a merge rebuilt the faces alone.
    body->SetZRWId(17);
    body->SetGeomSag(0.25f);
    body->SetEditMode(0);
    body->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(BoxBodies::Corners, 1, FULLSQUARE, 1), nullptr);
    body->AddLOD(MakeFace(-1.5f, 3), QORAllocateAttributes(FaceLook(Red)), 1);
    const Scene root(MakeBag(QOR4x4Matrix(), body));
    // The second bag hangs below the root beside the same body, so the body has two parents. The
    // optimizer must put one merged body in both places, not a copy in each.
    QOR3DBagRep* const second = MakeBag(QOR4x4Matrix(QORMathVectorf(0, 1, 0)), body);
    root->AddChild(second);
    const Picture before = Draw(*root);
    // Read before the optimizer runs, as the body may be replaced by another one.
    const auto triangles = GetTriangles(*body);
    OptimizeSceneGraph(root.get());
    EXPECT_EQ(Draw(*root), before);
    const auto* const merged = QORSysDynamicCast<QORSurfacicRep>((*second->GetChildren())[0]);
    ASSERT_TRUE(merged && merged->GetNbParents() == 2);
    EXPECT_EQ(GetTriangles(*merged), triangles);
    // Red, green and red: the two red faces become one, which leaves 2. With the material on the
    // last face there are still 3.
    EXPECT_EQ(merged->GeomNumberOfFaces(), hasMaterial ? 3 : 2);
    EXPECT_EQ(merged->NumberOfLODs(), 1);
    EXPECT_EQ(merged->GeomNumberOfElt(QORFreePoint), 1);
    EXPECT_TRUE(const_cast<QORSurfacicRep*>(merged)->GetZRWId() == 17 && merged->GeomSag() == 0.25f);
    EXPECT_FALSE(merged->EditMode());
  }
}

// How many are left of two faces that wear these.
int CountTidiedFaces(const std::array<QORMaterialApplication, 2>& worn) {
  // Both faces have the same geometry and color, so nothing but their material applications can
  // keep them apart. The result is 1 if they merged and 2 if not.
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  // A copy, since the list takes a pointer to an application that is not const.
  for (QORMaterialApplication application : worn) {
    list<QORMaterialApplication> applications;
    applications.AppendItem(&application);
    body->AddGeomFace(MakeFace(0), QORAllocateAttributes(FaceLook(White)), applications, nullptr);
  }
  const Scene root(MakeBag(QOR4x4Matrix(), body));
  OptimizeSceneGraph(root.get());
  return static_cast<QORSurfacicRep*>((*root->GetChildren())[0])->GeomNumberOfFaces();
}

// Both applications start with the same material and projector. One change to the second must be
// enough to keep the faces apart, as a merged face could show just one of the two looks.
TEST(OptimizeSceneGraph, LeavesFacesApartWhosePicturesLieOtherwise) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const QORHolder<QORDecalProjector> projector(new QORDecalProjector);
  using Change = void (*)(QORMaterialApplication&);
  // The element type is spelled out because each lambda has a type of its own, and they meet only
  // as function pointers.
  for (const Change change : std::initializer_list<Change>{
           [](QORMaterialApplication& application) {
             QORMaterialApplicationOperations::SetMappingOperator(
                 &application, VisMaterialEnum::eUVSlot_Default, VisMaterialEnum::eMappingCubic, {});
           },
           [](QORMaterialApplication& application) {
             VisMaterialApplication& own = *application.GetVisuImpl();
             own.SetDecalProjector(own.GetDecalProjector(), false, true);
           },
           [](QORMaterialApplication& application) {
             application.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
           }}) {
    QORMaterialApplication one(material.get(), 1, 0), other(material.get(), 1, 0);
    for (QORMaterialApplication* const application : {&one, &other})
      application->GetVisuImpl()->SetDecalProjector(projector.get(), true, true);
    change(other);
    EXPECT_EQ(CountTidiedFaces({one, other}), 2);
  }
}

// Two faces, of which only one has the named set: the other one shows its default coordinates there. All are
// x and y.
TEST(OptimizeSceneGraph, KeepsAllCoordinatesThatTexturesMayLieBy) {
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  const float up[] = {0, 0, 1};
  const int fan[] = {0, 3, 6, 9}, length = 4;
  for (const float left : {-1.f, 0.f}) {
    // Texture coordinates equal the x and y of their corner, so a mix-up of vertices or sets shows
    // up as a difference from the position.
    const float corners[] = {left, 0, 0, left + 1, 0, 0, left + 1, 1, 0, left, 1, 0},
                places[] = {left, 0, left + 1, 0, left + 1, 1, left, 1};
    auto* const face = new QOR3DFaceGP(corners, 12, up, 3, nullptr, 0, nullptr, 0, nullptr, fan, 1, &length,
                                       places, 2, QORCopyArrays, nullptr, places);
    body->AddGeomFace(face, nullptr);
    // The left face goes without the named set, so the merged buffer has to fill the gap for its
    // vertices.
    if (left < 0) continue;
    QORVisTextureCoordinateSet* const named = QORVisTextureCoordinateSet::Build(4, 2, places);
    named->SetIdentifier("own");
    QORVizVertexBufferEditHelper edit;
    ASSERT_EQ(edit.Reset(face->GetVertexBuffer(), body), S_OK);
    ASSERT_EQ(edit.AddTextureCoordinateSet(named), S_OK);
  }
  const Scene root(MakeBag(QOR4x4Matrix(), body));
  OptimizeSceneGraph(root.get());
  const auto& merged = static_cast<QORSurfacicRep&>(*(*root->GetChildren())[0]);
  // Without a merge there would be no gap to fill and the checks below would prove nothing.
  ASSERT_EQ(merged.GeomNumberOfFaces(), 1);
  const QORVizVertexBuffer& buffer = *merged.GeomFace(0)->GetVertexBuffer();
  const QORVisTextureCoordinateSet* const named = buffer.GetTextureCoordinateSetConst("own");
  ASSERT_TRUE(named && named->GetDimension() == 2 && buffer.GetUVReadOnly());
  for (unsigned i = 0; i < buffer.GetNumberOfVertices(); ++i) {
    const float* const position = buffer.GetVerticesReadOnly() + 3 * i;
    // The corner at (-1, 0) comes from the face without the set, yet must have (-1, 0) under "own"
    // too, taken from its default coordinates.
    for (const float* const place : {named->GetCoordinates(), buffer.GetUVReadOnly()})
      EXPECT_TRUE(std::equal(position, position + 2, place + 2 * i)) << i;
  }
}

// The counterpart of the mapping case above: an operator that both faces share is no reason to
// keep them apart.
TEST(OptimizeSceneGraph, MergesFacesThatOneOperatorMaps) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const Held<QORMappingOperator> mapping(new QORMappingOperator);
  QORMaterialApplication application(material.get(), 1, 0);
  application.SetMappingOperator(mapping.get());
  EXPECT_EQ(CountTidiedFaces({application, application}), 1);
}

TEST(OptimizeSceneGraph, RemovesBagsThatStayEmpty) {
  const Scene root(QOR3DBagRep::CreateRep());
  QOR3DRep* below = QOR3DBagRep::CreateRep();
  for (int i = 0; i < 40; ++i) {
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    // Both bags of a level share the level below, so about 120 bags give 2 to the power of 40
    // paths. A walk that visits shared bags once per path would not come to an end here.
    for (const float x : {0.f, 1.f}) bag->AddChild(MakeBag(QOR4x4Matrix(QORMathVectorf(x, 0, 0)), below));
    below = bag;
  }
  root->AddChild(below);
  // Neither this rep nor the LOD bag has ordinary children, yet both stand for something to show
  // and must not be taken for empty bags.
  QORRep* const file = QORQMVRep::CreateRep("/nowhere.qmv");
  root->AddChild(file);
  QOR3DLodBagRep* const coarse = QOR3DLodBagRep::CreateRep();
  coarse->AddLodRep(MakeSquare(0, 0, 0, 1, 0xFF0000FF), 1);
  root->AddChild(coarse);
  OptimizeSceneGraph(root.get());
  EXPECT_TRUE(root->GetChildren()->Size() == 2 && (*root->GetChildren())[0] == file &&
              (*root->GetChildren())[1] == coarse);
  QORSurfacicRep* const body = MakeStripedBody();
  root->AddChild(body);
  RecursiveSetEditMode(root.get(), 0);
  EXPECT_FALSE(body->EditMode());
  RecursiveSetEditMode(root.get(), 1);
  EXPECT_TRUE(body->EditMode());
  // The root may be a body without a bag above it, and the call after it passes null. Both must
  // simply return.
  OptimizeSceneGraph(body);
  RecursiveSetEditMode(nullptr, 1);
}

// As after an undo: the host held them while they were out of the scene. It gives them back before they leave
// it again, or meanwhile, as another thread may that looks at them.
TEST(OptimizeSceneGraph, TakesPartsThatOnlyTheirBagHolds) {
  struct Host : VisSGObserver {
    void RegisterSceneGraphEdge(QORRep&, QORRep&) override {}
    // Drops the hold while the edge is being removed, which is in the middle of the optimizer's
    // work in the second run.
    void UnregisterSceneGraphEdge(QORRep&, QORRep& part) override { held.erase(&part); }
    void FeatureModified(QORRep&, const VisSGOccurrenceUpdateData&) override {}
    std::map<QORRep*, Held<QORRep>> held;
  };
  for (const bool looks : {false, true}) {
    const Scene root(QOR3DBagRep::CreateRep());
    Host host;
    for (QORRep* const part :
         std::initializer_list<QORRep*>{BoxBodies::MakeSurfacicBody(), QOR3DBagRep::CreateRep()}) {
      root->AddChild(*part);
      host.held[part] = QORHold(part);
      // After this the host's hold keeps the part alive, until the next AddChild lets the bag hold
      // it as well.
      part->Destroy();
      root->AddChild(*part);
    }
    if (!looks) host.held.clear();
    host.RegisterRootRep(*root);
    OptimizeSceneGraph(root.get());
    // The body stays and the empty bag goes.
    EXPECT_EQ(root->GetChildren()->Size(), 1);
    EXPECT_TRUE(host.held.empty());
    host.UnregisterRep(*root);
  }
}

// Many faces with vertices on a small lattice, of which some differ only in their normals.
TEST(Weld, LeavesAsManyVerticesAsAnotherLibrary) {
  struct Vertex {
    float position[3], normal[3];
  };
  // A constant seed, so that a failure comes back in the next run.
  std::mt19937 random(1);
  const auto any = [&](int count) { return static_cast<float>(random() % count); };
  const Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  std::vector<Vertex> all;
  for (int i = 0; i < 300; ++i) {
    std::vector<float> positions, normals;
    for (int k = 0; k < 20; ++k) {
      // Nine values per axis and two normals allow 9 * 9 * 9 * 2 = 1458 different vertices. With
      // 6000 drawn, repeats are certain, within a face and across faces.
      const Vertex vertex{{1 + any(9), 1 + any(9), 1 + any(9)}, {1 + any(2), 1, 1}};
      positions.insert(positions.end(), vertex.position, vertex.position + 3);
      normals.insert(normals.end(), vertex.normal, vertex.normal + 3);
      all.push_back(vertex);
    }
    std::vector<int> triangles(30);
    // 7 and 20 have no common divisor, so 20 steps in a row reach all 20 vertices. A vertex
    // without a triangle could be dropped and spoil the count. The factor 3 turns a vertex number
    // into an offset.
    for (int k = 0; k < 30; ++k) triangles[k] = 3 * (k * 7 % 20);
    body->AddGeomFace(
        new QOR3DFaceGP(positions.data(), 60, normals.data(), 60, triangles.data(), 10, nullptr, 0, nullptr,
                        nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
        nullptr);
  }
  // Leaving edit mode is the step that welds the faces into the one buffer counted below.
  ASSERT_EQ(body->SetEditMode(0), S_OK);
  std::vector<unsigned> remap(all.size());
  // Compares whole vertices byte by byte, which works because six floats leave no padding in the
  // struct.
  EXPECT_EQ(
      body->GetVertexBuffer()->GetNumberOfVertices(),
      meshopt_generateVertexRemap(remap.data(), nullptr, all.size(), all.data(), all.size(), sizeof(Vertex)));
}

TEST(Adjacency, KnowsTheEdgesOfPackedFaces) {
  QORVizUV3DRep* const body = UVCylinder::MakeCylinder();
  const Held<QORRep> own(body);
  QORPickPathList hits;
  // Side, both caps, the lower and the upper circle.
  for (int i = 0; i < 5; ++i) {
    auto* const hit = new QORPickPath(body);
    hit->Load(i);
    hits += hit;
  }
  // The pairs below come in both orders, as the answer must not depend on which element was picked
  // first.
  const auto touch = [&](int a, int b) {
    return CheckForContiguity(hits.GetPickPathList()[a], hits.GetPickPathList()[b]);
  };
  EXPECT_TRUE(touch(0, 3) && touch(4, 0) && touch(1, 3) && touch(2, 4));
  // The side and the lower cap share a circle, but two faces do not count as touching. Neither do
  // a cap and the far circle or the two circles.
  EXPECT_FALSE(touch(0, 1) || touch(1, 4) || touch(3, 4));
}

// Eight sectors of a sphere, each a face.
QORSurfacicRep* MakeSphere(int resolution, float sag) {
  // Serves just as a source of triangles and is released at the end, since their corners are
  // copied out.
  const Held<QORRep> sphere(QOR3DSimpleSphereRep::CreateRep({}, 1, resolution));
  std::map<int, std::vector<float>> sectors;
  const auto& whole = static_cast<QOR3DFaceGP&>(*sphere->GetGeomElement(0));
  QORViz3DFaceView view;
  QORVizRenumbering::GetIndices(whole)->GetView(view);
  const float* const points = whole.GetVertexBuffer()->GetVerticesReadOnly();
  view.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
    // One bit per axis, set if the corners lie on the positive side on average. A triangle at
    // positive x, negative y and positive z goes to sector 1 + 4 = 5.
    int sector = 0;
    for (int axis = 0; axis < 3; ++axis)
      sector |= (points[3 * a + axis] + points[3 * b + axis] + points[3 * c + axis] > 0) << axis;
    for (const unsigned corner : {a, b, c})
      sectors[sector].insert(sectors[sector].end(), points + 3 * corner, points + 3 * corner + 3);
  });
  QORSurfacicRep* const rep = QORSurfacicRep::CreateRep();
  // The map is sorted by sector, so face i covers the same sector whatever the resolution. The
  // mapping test below relies on this.
  for (const auto& [sector, corners] : sectors) {
    std::vector<int> triangles(corners.size() / 3);
    // Corners are not shared between triangles, so the offsets simply run 0, 3, 6 and so on.
    for (size_t i = 0; i < triangles.size(); ++i) triangles[i] = static_cast<int>(3 * i);
    rep->AddGeomFace(
        new QOR3DFaceGP(corners.data(), static_cast<int>(corners.size()), nullptr, 0, triangles.data(),
                        static_cast<int>(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0, nullptr,
                        nullptr, 0, QORCopyArrays, nullptr, nullptr),
        QORAllocateAttributes(FaceLook(White)));
  }
  rep->SetGeomSag(sag);
  return rep;
}

TEST(RepMapping, CarriesColorsBetweenTessellationsOfOneShape) {
  // One shift by 10 against two nested ones by 5: the spheres coincide in the world, though not in
  // their own coordinates or in the depth of their trees.
  const QOR4x4Matrix there(QORMathVectorf(10, 0, 0)), half(QORMathVectorf(5, 0, 0));
  QORSurfacicRep *const fine = MakeSphere(64, 0.01f), *const coarse = MakeSphere(16, 0.05f);
  // Gives eight different colors, from 0x102030FF for face 0 to 0x810180FF for face 7.
  for (int i = 0; i < 8; ++i) fine->SetGeomFaceAttribut(i, FaceLook(0x10203000u * (i + 1) | 0xFF));
  const Scene colored(MakeBag(there, fine)), plain(MakeBag(half, MakeBag(half, coarse)));
  QORRepMapping mapping;
  EXPECT_EQ(mapping.DoMapping(colored.get(), nullptr), E_FAIL);
  mapping.DoColorMapping(1);
  // The second run must replace the lists of the first, which would otherwise hold 16 entries
  // instead of 8.
  for (int run = 0; run < 2; ++run) ASSERT_EQ(mapping.DoMapping(colored.get(), plain.get()), S_OK);
  const list<QORRep>*targets, *sources;
  const list<int>*subElements, *indices;
  mapping.GetMapping(&targets, &subElements, &sources, &indices);
  ASSERT_EQ(targets->Size(), 8);
  ASSERT_EQ(coarse->GeomNumberOfFaces(), 8);
  for (int i = 0; i < 8; ++i) {
    // The targets name the faces of the colored scene and the sources those of the plain one,
    // although the colors go from the former to the latter.
    EXPECT_TRUE((*targets)[i] == fine && (*sources)[i] == coarse);
    EXPECT_TRUE(*(*subElements)[i] == i && *(*indices)[i] == i);
    QORGraphicAttributeSet from, to;
    fine->GetGeomFaceAttribut(i, from);
    coarse->GetGeomFaceAttribut(i, to);
    EXPECT_EQ(from.GetSecondWord(), to.GetSecondWord());
  }
  // The mapping object is still alive here, and must have left no parent and no extra reference on
  // the scene.
  EXPECT_TRUE(colored->GetNbParents() == 0 && colored->GetRefCount() == 1);
}

TEST(RepMapping, ColorsAllFacesOfACustomRep) {
  QOR3DCustomRep* const squares = MakeSquare(-0.5f, 0, 0, 0.5f, White);
  squares->AddGP(MakeFace(0, 1), FaceLook(Green));
  squares->AddGP(new QOR3DMarkerGP(BoxBodies::Corners, 1, FULLSQUARE, 1), LineLook(Green));
  const Scene colored(MakeBag(QOR4x4Matrix(), MakeSquare(0, 0, 0, 2, Red))),
      plain(MakeBag(QOR4x4Matrix(), squares));
  QORRepMapping mapping;
  mapping.DoColorMapping(1);
  ASSERT_EQ(mapping.DoMapping(colored.get(), plain.get()), S_OK);
  // The red square lies under both faces, so slots 0 and 1 turn red. The marker in slot 2 is no
  // face and keeps its green.
  for (const auto& [index, color] : {std::pair(0, Red), {1, Red}, {2, Green}})
    EXPECT_EQ(squares->GetSlots()[index].attributes.GetSecondWord(), color) << index;
}

}  // namespace
