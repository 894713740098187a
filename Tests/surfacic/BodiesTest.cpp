/*
 * Checks surface bodies, wire bodies and some other reps, largely by drawing them and reading
 * colours back from the pixels. Draw puts a rep on a fresh stage and returns its picture, DrawPath
 * does so for a highlighted path, and Hue reduces one pixel to a pure colour that can be compared
 * with the constants. Other tests look at indices, buffers, attributes, bounds or saved bytes
 * instead. Faces are numbered before edges, so in the usual body 0 to 2 are the squares and 3 to 5
 * their upper sides. Adding a primitive gives its reference away, so one that is used twice is
 * held once more first.
 */
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

#include "Bodies.h"
#include "composites/QORCompMeshUtils.h"
#include "graph/QORRepPath.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QOR3DVoxelVolumeRep.h"
#include "reps/QOROldRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "stream/QORStreamer.h"
#include "support/Roads.h"
#include "support/SavedBytes.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORVisAlternateRepManager.h"

namespace {

using Picture = std::vector<uint32_t>;
constexpr int Shaded = QORViewFaces | QORViewEdges;

// Where the squares and their edges lie in the picture.
constexpr int Columns[] = {50, 100, 150}, Middle = 75, Upper = 50;

// Turns the wanted bits on and then, of faces, edges and QORViewWithoutWires, the unwanted ones
// off, so that these three do not depend on the defaults of the stage. With QORViewEdges alone,
// faces and QORViewWithoutWires go off. The rep leaves the viewpoint before the stage ends,
// because the caller still holds it and may draw it again.
Picture Draw(QOR3DRep& rep, int viewMode = Shaded) {
  Stage stage;
  stage.GetSupport().SetViewMode(viewMode, 1);
  stage.GetSupport().SetViewMode((Shaded | QORViewWithoutWires) & ~viewMode, 0);
  stage.Add(&rep);
  stage.Draw();
  stage.GetViewpoint().RemoveRep(&rep);
  return stage.GetPixels();
}

// Builds a path with the rep as its root and the numbers as sub-elements. The list takes pointers
// to int that are not const, so the numbers are first copied into a vector, which is complete
// before its addresses are taken and never grows afterwards. An empty list of numbers is allowed
// and stands for the whole rep.
Held<QOR3DRep> MakePathElement(QOR3DRep& rep, std::initializer_list<int> numbers) {
  const Held<QORRepPath> path(new QORRepPath);
  path->AddRep(rep, 0);
  std::vector<int> values(numbers);
  list<int> subElements;
  for (int& value : values) subElements.AppendItem(&value);
  path->SetSubElementList(subElements);
  return Held<QOR3DRep>(new QORVizBasePathElementRep(path.get(), 0));
}

// The path element is a temporary that lives until the end of the full expression, thus until Draw
// has taken it off its stage.
Picture DrawPath(QOR3DRep& rep, std::initializer_list<int> numbers) {
  return Draw(*MakePathElement(rep, numbers));
}

// Each component is full or 0, whatever the light.
uint32_t Hue(const Picture& picture, int x, int y) {
  // The picture is stored row by row with red in the top byte. The lowest byte is left out of the
  // comparison and comes out as 0xFF.
  const uint32_t color = picture[y * Stage::Width + x];
  const uint32_t brightest = std::max({color >> 24, color >> 16 & 0xFF, color >> 8 & 0xFF});
  // A component counts as full when it is more than half of the brightest one. For 0x80100000 the
  // brightest is 0x80: red passes with 0x100 > 0x80, green fails with 0x20, and the result is
  // 0xFF0000FF. If all three are 0, then 0 > 0 fails for each and the result is Black.
  uint32_t hue = 0xFF;
  for (const int shift : {24, 16, 8}) hue |= 2 * (color >> shift & 0xFF) > brightest ? 0xFFu << shift : 0;
  return hue;
}
// Hue gives this for the empty background too, so a check against Black means that nothing
// coloured was drawn there.
constexpr uint32_t Black = 0xFF;

// Runs across the squares from x = -1 to 1. A unit is 50 pixels and y = 0 lies on row 75, so a
// height y lands on row 75 - 50 * y: 0.5 gives Upper and -1 gives row 125.
QOR3DLineGP* MakeLine(float y) {
  const float points[] = {-1, y, 0, 1, y, 0};
  return new QOR3DLineGP(points, 2, 1, 1);
}

// The reference pictures are taken before the mode changes for the first time. The wire picture is
// black in the middle of a square, which proves that the view mode really left the faces out.
TEST(SurfacicRep, LooksTheSameInAndOutOfEditMode) {
  const auto body = MakeBody();
  const Picture shaded = Draw(*body), wires = Draw(*body, QORViewEdges);
  EXPECT_EQ(Hue(shaded, Columns[0], Middle), Red);
  EXPECT_EQ(Hue(shaded, Columns[2], Middle), Blue);
  EXPECT_EQ(Hue(shaded, Columns[1], Upper), White);
  EXPECT_EQ(Hue(wires, Columns[1], Middle), Black);
  // Mode 0 packs the vertices into one buffer and mode 1 gives them back to the faces. Whole
  // pictures are compared, so a single pixel that differs after either step is noticed.
  for (const int mode : {0, 1}) {
    ASSERT_EQ(body->SetEditMode(mode), S_OK);
    EXPECT_TRUE(Draw(*body) == shaded);
    EXPECT_TRUE(Draw(*body, QORViewEdges) == wires);
  }
}

// Black edges would not be seen on the black background. One face of each colour is there at
// first; giving face 0 the colour of another one makes two of three equal, first green, then blue.
// The second round also shows that the colour is worked out anew after a change.
TEST(SurfacicRep, GivesBlackEdgesOfAWireFrameTheColorOfMostFaces) {
  const auto body = MakeBody();
  body->SetGeomEdgesAttribut({0xFF043410, Black});
  for (const uint32_t color : {Green, Blue}) {
    body->SetGeomFaceAttribut(0, FaceLook(color));
    EXPECT_EQ(Hue(Draw(*body, QORViewEdges), Columns[0], Upper), color);
  }
}

// The level is one white square across all three faces, so the pixel in the middle tells which of
// them is drawn: white for the level with the tiny sag, green for the detailed face when the sag
// is 1000. A sag of -1 is refused, and the level added before is still used.
TEST(SurfacicRep, ShowsTheLevelThatItsSagAllows) {
  for (const auto& [sag, color] : {std::pair(1e-6f, White), {1e3f, Green}}) {
    const auto body = MakeBody();
    body->AddLOD(MakeFace(-1.5f, 3), QORAllocateAttributes(FaceLook(White)), sag);
    EXPECT_EQ(body->AddLOD(MakeFace(0), nullptr, -1), E_FAIL);
    EXPECT_EQ(Hue(Draw(*body), Columns[1], Middle), color);
  }
}

// Without numbers only the edges are highlighted, so the middle of a square stays black. Number 2
// is the blue face; 99 and -1 name no element and are passed over without spoiling the rest of the
// path. Number 3 is the first edge, as the three faces come before it.
TEST(SurfacicRep, HighlightsItsEdgesOrTheElementOfANumber) {
  const auto body = MakeBody();
  const Picture whole = DrawPath(*body, {}), face = DrawPath(*body, {2, 99, -1}), edge = DrawPath(*body, {3});
  EXPECT_TRUE(Hue(whole, Columns[1], Upper) == White && Hue(whole, Columns[1], Middle) == Black);
  EXPECT_TRUE(Hue(face, Columns[2], Middle) == Blue && Hue(face, Columns[1], Middle) == Black);
  EXPECT_TRUE(Hue(edge, Columns[0], Upper) == White && Hue(edge, Columns[1], Upper) == Black);
}

TEST(SurfacicRep, IsPickedByTheNumberOfItsElementWhateverIsShown) {
  Stage stage;
  // The stage takes the body over here, so no holder keeps it and it is not removed at the end.
  QORSurfacicRep* const body = MakeBody().release();
  // With so small a sag the level is what gets drawn. Picking must still answer with the numbers
  // of the detailed elements beneath it.
  body->AddLOD(MakeFace(-1.5f, 3), nullptr, 1e-6f);
  body->AddGeomElt(QORWireEdge, MakeLine(-1), QORAllocateAttributes(LineLook(White)));
  body->SetEditMode(0);
  stage.Add(body);
  // In column 100, row 75 hits face 1 and row 49 the upper side of that face, which is element 4.
  // Row 125 hits the line at y = -1, which follows three faces and three edges and so has number
  // 6.
  for (const auto& [y, number] : {std::pair(Middle, 1), {Upper - 1, 4}, {125, 6}}) {
    QORPickPathList hits;
    QORPickingRender render(stage.GetSupport(), Columns[1], y, 2, 2, hits);
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    // Exactly one hit is asked for, so an element that is reported twice fails as well as one that
    // is missed.
    EXPECT_EQ(std::ranges::count(hits.GetPickPathList(), number, &QORPickPath::GetCurrentSubElement), 1)
        << number;
  }
}

// Writes one value everywhere, so that any single coordinate tells which operator computed it
// last. The using declaration keeps the other overloads of the base visible, which the override
// would hide.
struct Constant : QORMappingOperator {
  explicit Constant(float u) : u(u) {}
  using QORMappingOperator::ComputeTextureCoordinates;
  void ComputeTextureCoordinates(const float*, int count, const float*, int, const float*, int,
                                 float* textures) const override {
    // There are three floats for each vertex.
    std::fill_n(textures, 3 * count, u);
  }
  const float u;
};

// Face 1 has a material and an operator of its own, which wins over the inherited one; faces 0 and
// 2 take the inherited one. The body is packed before the coordinates are computed, so
// neighbouring faces share corners at that moment and need different values there.
TEST(SurfacicRep, MapsEachFaceByTheOperatorThatWins) {
  const Held<Constant> inherited(new Constant(1)), own(new Constant(2));
  const auto body = MakeBody();
  body->SetGeomFaceMaterial(1, Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1);
  body->SetGeomFaceMappingOperator(1, own.get());
  body->SetEditMode(0);
  body->UpdateTextureCoordinates(inherited.get());
  // Vertices with other coordinates stay apart.
  ASSERT_EQ(body->SetEditMode(0), S_OK);
  // The number counts floats. Packed by position alone the squares need 8 vertices, since
  // neighbours share two corners. Here the shared corners have 1 on one side and 2 on the other,
  // so all 12 remain, which makes 36.
  EXPECT_EQ(body->GetNumberOfVertices(), 3 * 12);
  for (int i = 0; i < 3; ++i) {
    // Any vertex of the face will do, as the operator gives them the same value. The smallest
    // index is the easiest to get, and three floats for each vertex turn it into an offset.
    const unsigned vertex = QORVizRenumbering::GetIndices(*body->GeomFace(i))->GetMinIndex();
    EXPECT_EQ(body->GetVertexBuffer()->GetTexturesReadOnly()[3 * vertex], i == 1 ? 2 : 1);
  }
}

// The coordinates from the host are 1 at first. An operator on the material covers them while it
// is there, and they have to come back when it goes.
TEST(SurfacicRep, ShowsTheCoordinatesOfTheHostAgainWhenAnOperatorGoes) {
  Stage stage;
  stage.GetSupport().SetViewMode(QORViewMaterials, 1);
  QORSurfacicRep* const body = MakeBody().release();
  body->UpdateTextureCoordinates(Held<Constant>(new Constant(1)).get());
  stage.Add(body);
  // Replaces the application, draws, and returns the first coordinate that face 0 then has. The
  // drawing is part of the step, and the value is read only after it.
  const auto draw = [&](QORMappingOperator* mapping) {
    body->RemoveAllMaterialApplication();
    QORMaterialApplication application(Held<QORGraphicMaterial>(new QORGraphicMaterial).get(), 1, 1);
    application.SetMappingOperator(mapping);
    body->AddMaterialApplication(application);
    stage.Draw();
    return body->GeomFace(0)->GetVertexBuffer()->GetTexturesReadOnly()[0];
  };
  // Here 0 means no operator, and then the 1 of the host must be seen again. Going from 2 straight
  // to 3 checks that the values of one operator are not kept as those of the host when the next
  // one replaces it.
  for (const float u : {2, 3, 0, 4, 0})
    EXPECT_EQ(draw(u == 0 ? nullptr : Held<Constant>(new Constant(u)).get()), u == 0 ? 1 : u);

  // Operator 5 is shown while the vertex is copied, yet the copy has to contain the 1 of the host.
  draw(Held<Constant>(new Constant(5)).get());
  const unsigned first[] = {0};
  const Held<QORVizVertexBuffer> copy(
      QORVizRenumbering::CopyVertices(*body->GeomFace(0)->GetVertexBuffer(), first, 0));
  EXPECT_EQ(copy->GetTexturesReadOnly()[0], 1) << "copies outlast the operator";
  // The host changes its coordinates while an operator covers them. The new value 5 must be the
  // one that appears once the operator has gone.
  body->UpdateTextureCoordinates(Held<Constant>(new Constant(5)).get());
  EXPECT_EQ(draw(nullptr), 5);

  // Neither files nor the compact form take what only shows.
  for (const int isExploded : {1, 0}) {
    // Operator 6 is in place during both the change of mode and the saving. The loaded copy must
    // contain the 5 of the host, and so must the body itself afterwards, in the exploded form as
    // in the packed one.
    EXPECT_EQ(draw(Held<Constant>(new Constant(6)).get()), 6);
    body->SetEditMode(isExploded);
    const std::string bytes = SaveToBytes(*body);
    const Held<QORSurfacicRep> copy(
        static_cast<QORSurfacicRep*>(QORReadQmv(bytes.data(), static_cast<int>(bytes.size()))));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->GeomFace(0)->GetVertexBuffer()->GetTexturesReadOnly()[0], 5);
    EXPECT_EQ(draw(nullptr), 5);
  }
}

// The same face stands at 1 and 3, between different ones, and the line follows at 4. Asked for
// the face at place 3, the body answers 1.
TEST(SurfacicRep, NumbersWhatStandsTwiceByItsFirstPlace) {
  const Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  // Each place takes a reference over, so the second one needs a hold of its own. The list is
  // built completely before the first face is added, so that hold exists in time.
  QOR3DFaceGP* const twice = MakeFace(3);
  for (QOR3DFaceGP* const face : {MakeFace(0), twice, MakeFace(1), QORHold(twice).release()})
    body->AddGeomFace(face, QORAllocateAttributes(FaceLook(Red)));
  body->AddGeomElt(QORWireEdge, MakeLine(0), QORAllocateAttributes(LineLook(Red)));
  // The numbers are asked for forwards, twice in a row and back to the start, so an answer must
  // not depend on what was asked before.
  for (const int number : {0, 2, 3, 4, 4, 0})
    EXPECT_EQ(body->GetGeomIndex(body->GetGeomElement(number)), number == 3 ? 1 : number);
  // With the second place given to another face, the first must still be found at 1 and the
  // newcomer at 3. An index remembered from before the exchange would be wrong here.
  body->SetGeomElement(3, MakeFace(2));
  EXPECT_EQ(body->GetGeomIndex(twice), 1);
  EXPECT_EQ(body->GetGeomIndex(body->GetGeomElement(3)), 3);
}

TEST(SurfacicRep, RefusesWhatReachesBeyondItsVertices) {
  const auto body = MakeBody();
  const float corners[9] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
  // Indices are offsets into the floats, so three corners allow 0, 3 and 6. The value 9 is the
  // first one beyond the end, 300'000'000 lies far outside, and -3 lies before the start.
  for (const int wild : {9, 300'000'000, -3}) {
    const int offsets[] = {0, 3, wild};
    EXPECT_EQ(
        body->AddGeomFace(new QOR3DFaceGP(corners, 9, corners, 9, offsets, 1, nullptr, 0, nullptr, nullptr, 0,
                                          nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                          nullptr),
        E_FAIL);
    // The squares have 12 floats, so 9 is their last offset and 9 + 3 = 12 is just too far. For -3
    // the sum is 0, a valid offset, and the edge is accepted although both its ends are the same
    // vertex.
    const int ends[] = {0, wild + 3};
    EXPECT_EQ(body->AddGeomEdge(new QOR3DEdgeGP(body->GeomFace(0), nullptr, ends, 2)),
              wild == -3 ? S_OK : E_FAIL);
  }
  EXPECT_EQ(body->GeomNumberOfFaces(), 3);
}

// The line and the point lie far outside the squares on opposite sides, at y = 20 and y = -30, so
// leaving out either one breaks a bound. The small allowance on the lower side is for rounding.
TEST(SurfacicRep, HoldsWiresAndPointsInItsSphere) {
  const auto body = MakeBody();
  const float point[] = {0, -30, 0};
  body->AddGeomElt(QORWireEdge, MakeLine(20), nullptr);
  body->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(point, 1, CROSS, 1), nullptr);
  const QOR3DBoundingSphere& sphere = body->GetBoundingElement();
  EXPECT_FALSE(sphere.IsInfinite());
  EXPECT_GE(sphere.GetCenter().y + sphere.GetRadius(), 20);
  EXPECT_LE(sphere.GetCenter().y - sphere.GetRadius(), -29.999f);
}

// A disc and a collar around it: what fits the sphere around all points fills the view.
TEST(SurfacicRep, HasNoLargerSphereThanItNeeds) {
  const QORHolder<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  constexpr int Corners = 32;
  std::vector<float> points;
  for (int i = 0; i < Corners; ++i)
    for (const float z : {-3.f, 3.f})
      points.insert(points.end(), {10 * std::cos(float(2 * M_PI) * i / Corners),
                                   10 * std::sin(float(2 * M_PI) * i / Corners), z});
  // Corner i has its point at z = -3 under number 2 * i and the one at z = 3 under 2 * i + 1. Each
  // side of the collar is split into two triangles. Each disc is a fan around corner 0, in which
  // the triangles for i = 0 and i = 31 have two equal corners.
  std::vector<int> collar, discs[2];
  for (int i = 0; i < Corners; ++i) {
    const int next = (i + 1) % Corners;
    for (const int corner : {2 * i, 2 * next, 2 * i + 1, 2 * i + 1, 2 * next, 2 * next + 1})
      collar.push_back(3 * corner);
    for (int side = 0; side < 2; ++side)
      for (const int corner : {0, i, next}) discs[side].push_back(3 * (2 * corner + side));
  }
  // Each face gets vertices of its own, one for each index, so the new offsets simply count up: 0,
  // 3, 6 and so on.
  for (const std::vector<int>& triangles : {discs[0], collar, discs[1]}) {
    std::vector<float> own;
    std::vector<int> indices;
    for (const int corner : triangles) {
      indices.push_back(static_cast<int>(own.size()));
      own.insert(own.end(), points.begin() + corner, points.begin() + corner + 3);
    }
    body->AddGeomFace(new QOR3DFaceGP(own.data(), static_cast<int>(own.size()), nullptr, 0, indices.data(),
                                      static_cast<int>(indices.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                      nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                      nullptr);
  }
  // The rims are 10 from the axis and 3 from the middle, so the radius is about 10.44. Merging
  // only the spheres of the two discs, with radius 10 and centres at z = -3 and 3, would give 13.
  EXPECT_NEAR(body->GetBoundingElement().GetRadius(), std::hypot(10, 3), 0.1);
}

// Packed, the body has fewer normals than vertices, because a planar face needs none at its
// corners. GroupFaces has to fill them in again, so that both arrays are equally long.
TEST(SurfacicRep, JoinsItsFacesWithANormalForEachVertex) {
  const auto body = MakeBody();
  body->SetEditMode(0);
  float *vertices, *normals;
  int vertexFloats, normalFloats, *triangles, triangleCount, *strips, stripCount, *stripLengths, *fans,
      fanCount, *fanLengths;
  ASSERT_EQ(body->GroupFaces(vertices, vertexFloats, normals, normalFloats, triangles, triangleCount, strips,
                             stripCount, stripLengths, fans, fanCount, fanLengths),
            S_OK);
  // Four vertices for each of three faces make 36 floats. The two ordinary squares give two
  // triangles each, the planar one stays a fan, and there are no strips.
  ASSERT_TRUE(vertexFloats == 36 && normalFloats == 36 && triangleCount == 4 && fanCount == 1 && !strips);
  // An entry of the fan is the offset of an x, so the z of the normal lies two floats further on.
  for (int i = 0; i < fanLengths[0]; ++i) {
    EXPECT_EQ(vertices[fans[i]], Points(body->GeomFace(2))[3 * i]);
    EXPECT_EQ(normals[fans[i] + 2], 1);
  }
  // The arrays come from malloc and belong to the caller.
  for (void* const array : std::initializer_list<void*>{vertices, normals, triangles, fans, fanLengths})
    std::free(array);

  QORCompositeTPtr<QORCompMesh> mesh(new QORCompMeshDefaultImpl);
  EXPECT_EQ(QORCompMeshUtils::ImportRep(body.get(), mesh), S_OK);
}

// The twin is linked before the changes and gets them as they are made; the copy is not linked and
// gets them in one call afterwards.
TEST(SurfacicRep, PassesAttributesMaterialsAndGroupsToItsAlternate) {
  auto body = MakeBody();
  const auto twin = MakeBody(), copy = MakeBody();
  ASSERT_EQ(QORVisAlternateRepManager::SetAlternateRep(body.get(), twin.get()), S_OK);
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  QORGroupOfFacesWithMaterials group("Flange");
  group.AddFace(2);
  body->SetGraphicAttribut(1, FaceLook(White));
  body->SetGeomFaceMaterial(2, material.get(), 2);
  body->AddGroupOfFacesWithMaterials(&group);
  ASSERT_EQ(QORVisAlternateRepManager::CopyGraphicAttributes(body.get(), copy.get()), S_OK);
  // The body ends before the checks, so what the other two return must not depend on it.
  body.reset();
  for (const QORSurfacicRep* const rep : {twin.get(), copy.get()}) {
    QORGraphicAttributeSet look;
    QORGraphicMaterial* found = nullptr;
    QORGroupOfFacesWithMaterials* stored = nullptr;
    unsigned inheritance = 0;
    EXPECT_TRUE(rep->GetGeomFaceAttribut(1, look) == S_OK && look == FaceLook(White));
    EXPECT_TRUE(rep->GetGeomFaceMaterial(2, found, inheritance) == S_OK && found == material.get() &&
                inheritance == 2);
    // The overload without an inheritance cannot report the 2 stored here and refuses.
    EXPECT_EQ(rep->GetGeomFaceMaterial(2, found), E_INVALIDARG);
    EXPECT_TRUE(rep->GetGroupOfFacesWithMaterials(0, stored) == S_OK && stored->GetNumberOfFaces() == 1);
  }
}

// Face 0 is recoloured on the twin alone and so tells which of the two is drawn. Face 1 is
// recoloured on the body, which passes it on, so it is red in either case. A path element on both
// faces has to follow the switch like the body itself.
TEST(SurfacicRep, IsDrawnAndHighlightedAsItsAlternateWhileTheSwitchIsOn) {
  const auto body = MakeBody(), twin = MakeBody();
  ASSERT_EQ(QORVisAlternateRepManager::SetAlternateRep(body.get(), twin.get()), S_OK);
  twin->SetGeomFaceAttribut(0, FaceLook(Blue));
  body->SetGeomFaceAttribut(1, FaceLook(Red));
  const Held<QOR3DRep> element = MakePathElement(*body, {0, 1});
  for (QOR3DRep* const rep : {static_cast<QOR3DRep*>(body.get()), element.get()}) {
    for (const Road road : {DisplayLists, Engine}) {
      Stage stage;
      Take(stage, road);
      stage.Add(rep);
      // The last step checks that switching off brings the body back, and that nothing drawn for
      // the twin is used again.
      for (const bool isOn : {false, true, false}) {
        stage.GetSupport().GetLetter().ActivateAlternateRepVisu(isOn);
        stage.Draw();
        EXPECT_EQ(Hue(stage.GetPixels(), Columns[0], Middle), isOn ? Blue : Red) << roadNames[road];
        EXPECT_EQ(Hue(stage.GetPixels(), Columns[1], Middle), Red) << roadNames[road];
      }
      stage.GetViewpoint().RemoveRep(rep);
    }
  }
  const QOR3DBoundingSphere aside({50, 0, 0}, 1);
  twin->SetBoundingElement(aside);
  QORVisAlternateRepManager::SetAlternateRep(body.get(), twin.get());
  // A sphere around the body, of radius about 1.6, and the one at x = 50 reaches from -1.6 to 51,
  // so its radius is about 26. Without the twin it would stay far below 20.
  EXPECT_GT(body->GetBoundsOf(QORContent::Whole).GetRadius(), 20);
}

// The chain is ordered by type, not by the order of insertion. A set that is exchanged for another
// kind must take the same place in it and hand its primitives on without a reference gained or
// lost.
TEST(GeomGPSet, KeepsItsPrimitivesAndItsPlaceThroughAnUpgrade) {
  const Held<QOR3DLineGP> line(MakeLine(0));
  {
    const std::unique_ptr<QORGeomGPSet> head(
        QORGeomGPSet::Allocate(0, QORBoundaryPoint)
            ->Insert(QORGeomGPSet::Allocate(0, QORBoundaryEdge)
                         ->Insert(QORGeomGPSet::Allocate(2, QORInternalSharpeEdge))));
    QORGeomGPSet* set = head->Get(QORInternalSharpeEdge);
    set->SetBuffer(1);
    // The set takes over one reference, and line keeps another to look at the counts when the
    // chain has gone.
    set->SetGP(0, QORHold(line.get()).release());
    QORGraphicAttributeSet look = LineLook(Red);
    // A set with one attribute for all cannot take one for a single primitive, so it is first
    // exchanged for the upgraded kind.
    EXPECT_EQ(set->SetGAS(0, &look), E_FAIL);
    QORGeomGPSetUpgraded* const upgraded =
        QORGeomGPSet::ConstructUpgraded(static_cast<QORGeomGPSetOneGAS*>(set), head.get());
    EXPECT_TRUE(upgraded->SetGAS(0, &look) == S_OK && *upgraded->GetGAS(0) == look && !upgraded->WithGAS());
    set = QORGeomGPSet::ConstructDowngraded(upgraded, head.get());
    EXPECT_TRUE(head->GetNext() == set && set->GetNext()->GetType() == QORBoundaryPoint);
    EXPECT_TRUE(set->GetSize() == 1 && set->GetGP(0) == line.get() && line->GetShareCount() == 1);
  }
  // Deleting the head deletes the sets behind it too, and only the reference of line is left.
  EXPECT_TRUE(line->GetShareCount() == 0 && line->GetRefCount() == 1);
}

// A rail in micrometres is as long.
TEST(MonoWireRep, LongLinesHaveBounds) {
  const Held<QORMonoWireRep> wire(QORMonoWireRep::CreateRep());
  const float ends[] = {-1e6f, 0, 0, 1e6f, 0, 0};
  wire->AddGeomElt(QORWireEdge, new QOR3DLineGP(ends, 2, QORCopyPoints, QORLineOpen),
                   QORAllocateAttributes(LineLook(0xFF0000FF)));
  EXPECT_FALSE(wire->GetBoundingElement().IsInfinite());
  // The ends are 2e6 apart, so half of that is the radius.
  EXPECT_FLOAT_EQ(wire->GetBoundingElement().GetRadius(), 1e6f);
}

// The point is added last but gets number 0, so the two lines are 1 and 2 and the path with 2
// shows the red one. An edge of a surface is refused. The marker at (1, 1) lies in column 150, row
// 25.
TEST(MonoWireRep, NumbersPointsFirstAndHidesWithWires) {
  const Held<QORMonoWireRep> wire(QORMonoWireRep::CreateRep());
  const float point[] = {1, 1, 0};
  wire->AddGeomElt(QORWireEdge, MakeLine(0), QORAllocateAttributes({0xFF043410, Green}));
  wire->AddGeomElt(QORWireEdge, MakeLine(0.5f), QORAllocateAttributes({0xFF043410, Red}));
  wire->AddGeomElt(QORBoundaryPoint, new QOR3DMarkerGP(point, 1, FULLSQUARE, 1), QORAllocateAttributes({}));
  EXPECT_EQ(wire->AddGeomElt(QORBoundaryEdge, MakeLine(0), QORAllocateAttributes({})), E_FAIL);
  wire->SetGeomEltAttribut(QORBoundaryPoint, 0, LineLook(Blue));
  EXPECT_EQ(wire->GetGeomIndex(wire->GeomElt(QORWireEdge, 0)), 1);
  const Picture all = Draw(*wire), one = DrawPath(*wire, {2});
  EXPECT_TRUE(Hue(all, 100, Middle) == Green && Hue(all, 100, Upper) == Red && Hue(all, 150, 25) == Blue);
  EXPECT_TRUE(Hue(one, 100, Middle) == Black && Hue(one, 100, Upper) == Red);
  EXPECT_EQ(Hue(Draw(*wire, Shaded | QORViewWithoutWires), 100, Middle), Black);
}

// The child is the same filled square both times, and only the type of the bag decides whether
// QORViewWithoutWires hides it.
TEST(SemanticBagRep, HidesInTheViewModeOfItsType) {
  const Held<QOR3DSemanticBagRep> bag(QOR3DSemanticBagRep::CreateRep(QOR3DSemanticBagRep::Axes));
  bag->AddChild(*MakeSquare(0, 0, 0, 1, Red));
  EXPECT_EQ(Hue(Draw(*bag, Shaded | QORViewWithoutWires), 100, Middle), Red);
  bag->SetType(QOR3DSemanticBagRep::Wires);
  EXPECT_EQ(Hue(Draw(*bag, Shaded | QORViewWithoutWires), 100, Middle), Black);
}

// The 33 voxels are one more than a 32-bit word of the mask has bits, so voxel 32 falls into a
// second word. Only voxels 0 and 32 differ from the value 1 that is passed as the last argument.
TEST(VoxelVolumeRep, GivesItsGridBackAndRefusesAMaskThatPromisesMore) {
  std::vector<float> grid(33, 1), back(33);
  grid[0] = 2, grid[32] = 3;
  const Held<QOR3DVoxelVolumeRep> rep(
      QOR3DVoxelVolumeRep::CreateRep(11, 3, 1, IVisTextureFormat::eR32F, grid.data(), &grid[1]));
  EXPECT_EQ(QOR3DVoxelVolumeRep::CreateRep(1, 1, 1, IVisTextureFormat::eRGB8, grid.data(), grid.data()),
            nullptr);
  QORStreamer writer;
  rep->Stream(writer, 0);
  std::string bytes(writer.GetBuffer(), writer.GetLength());
  // Two words of the mask, and three values.
  char* const mask = &bytes[bytes.size() - 20];
  uint32_t firstWord;
  std::memcpy(&firstWord, mask, sizeof firstWord);
  // Voxel 0 has the highest bit of the first word; the 31 after it equal the common value and have
  // none.
  EXPECT_EQ(firstWord, 1u << 31);
  for (const bool isDamaged : {false, true}) {
    // Writing 0 changes nothing. Writing 1 sets one more bit, for which the stream has no value,
    // and the reader must notice it.
    mask[0] = isDamaged;
    QORStreamer reader(bytes.data(), writer.GetLength(), writer.GetCurrentVersion());
    const Held<QOR3DVoxelVolumeRep> read(QOR3DVoxelVolumeRep::CreateRep());
    read->UnStream(reader);
    EXPECT_EQ(reader.IsCorrupted(), isDamaged);
    read->CopyVoxelData(reinterpret_cast<unsigned char*>(back.data()));
    // In the second round back already contains the grid, so the check shows that a damaged rep
    // writes nothing else over it.
    EXPECT_EQ(back, grid);
  }
}

// The bag is declared outside the block and outlives its child, whose destructor has to take it
// off the list. Otherwise the list would keep a pointer to a rep that has ended. Adding the same
// parent twice counts once.
TEST(OldRep, LeavesItsParentsWhenItEnds) {
  struct Bag : QOROld3DRep {
    list<QOROldRep>* GetChildren() override { return &children; }
    list<QOROldRep> children;
  } bag;
  {
    QOROld3DRep child;
    bag.children.AppendItem(&child);
    child.AddParent(&bag);
    child.AddParent(&bag);
    EXPECT_EQ(child.GetParents()->Size(), 1);
  }
  EXPECT_EQ(bag.children.Size(), 0);
}

}  // namespace
