// Picks below filters that clip.

#include <gtest/gtest.h>
#include <numbers>

#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingContactRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORPickingNoOutsideRender.h"
#include "picking/QORPickingNormalRender.h"
#include "picking/QORVisFilterPickPath.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "sections/QORVisClippingProfile.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "support/Held.h"
#include "support/OwnProcess.h"
#include "support/PointCuts.h"
#include "support/Roads.h"

namespace {

constexpr uint32_t Red = 0xCC3311FF;
// The corners of a cube from -1 to 1, first the four at z = -1 and then those at z = 1 in the same
// order.
constexpr float Corners[] = {-1, -1, -1, 1, -1, -1, 1, 1, -1, -1, 1, -1,
                             -1, -1, 1,  1, -1, 1,  1, 1, 1,  -1, 1, 1};
// Each side goes counterclockwise as seen from outside. For {4, 5, 6, 7} the first two edges run
// along x and then along y, and their cross product points to +z, away from the cube. Which side
// of a face is solid depends on this order.
constexpr unsigned Sides[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4},
                                  {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};

// Its faces look outwards.
QOR3DCustomRep* MakeCube() {
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  for (const auto& side : Sides) {
    int fan[4];
    const int length = 4;
    // The primitive counts floats, so corner 5 becomes 15.
    for (int i = 0; i < 4; ++i) fan[i] = static_cast<int>(3 * side[i]);
    rep->AddGP(new QOR3DFaceGP(Corners, 24, nullptr, 0, nullptr, 0, nullptr, 0, nullptr, fan, 1, &length,
                               nullptr, 0, 0x15, nullptr, nullptr),
               FaceLook(Red));
  }
  // The corners are about 1.732 away from the middle, so a radius of 2 holds them.
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2));
  return rep;
}

// The stage is declared before the hits, so the hits are destroyed first, while the reps they lead
// to still stand. Each test gets a new pair of both.
class PickedCuts : public testing::Test {
 protected:
  PickedCuts() { stage.GetViewpoint().SetMain3DViewpoint(1); }

  // Heights of the hits above a point, the nearest one first.
  std::vector<int> PickAt(float x, float y, std::initializer_list<QORVisFilter*> filters) {
    // The list is a member, and a render adds to what is there, so without this the hits of the
    // last call would be counted again. After the call the tests may still look into the list for
    // details.
    hits.Reset();
    QORPickingRender render(stage.GetSupport(), Stage::Width / 2.f + x * Stage::PixelsPerUnit,
                            Stage::Height / 2.f - y * Stage::PixelsPerUnit, 0.5f, 0.5f, hits);
    for (QORVisFilter* filter : filters) render.AddFilterForMainViewpoints(filter);
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    hits.SortGraphicAttributeSet(QORPickNearest);
    std::vector<int> tenths;
    for (const QORPickPath* hit : hits.GetPickPathList())
      tenths.push_back(static_cast<int>(std::lround(10 * hit->GetGlobalIntersectionPoint().z)));
    return tenths;
  }

  // The normal points to the side that is kept: a plane at z = 0.5 with the normal (0, 0, -1)
  // leaves what lies below it. It is made for caps, but they can be hit only after
  // ActivateCappingPicking.
  static Held<QORVisClippingFilter> MakePlane(QORMathPointf point, QORMathVectorf normal) {
    constexpr unsigned Capped = 1;
    return Held<QORVisClippingFilter>(
        QORVisClippingFilter::Create(1, &point.x, &normal.x, nullptr, nullptr, Capped));
  }

  Stage stage;
  QORPickPathList hits;
};

using Heights = std::vector<int>;

}  // namespace

// The cube lies below a matrix, and the middle of the picture on the diagonals of its faces.
TEST_F(PickedCuts, CapsCloseWhatAPlaneCutsOpen) {
  // The matrix takes the x axis to -z and the z axis to x, then lifts all by 0.2. The cube
  // therefore reaches from z = -0.8 to 1.2, and these are the -8 and 12 expected below.
  stage.Add(MakeBag(QOR4x4Matrix(QORMathVector(0, 0, -1), QORMathVector(0, 1, 0), QORMathVector(1, 0, 0),
                                 QORMathVector(0, 0, 0.2)),
                    MakeCube()));
  const auto keepsBelow = MakePlane({0, 0, 0.5f}, {0, 0, -1}),
             keepsAbove = MakePlane({0, 0, 0.5f}, {0, 0, 2});
  // The top is cut away and the cap is not yet asked for, so the ray goes through the open cube
  // down to its bottom.
  EXPECT_EQ(PickAt(0, 0, {keepsBelow.get()}), Heights{-8});
  keepsBelow->ActivateCappingPicking();
  keepsAbove->ActivateCappingPicking();
  EXPECT_EQ(PickAt(0, 0, {keepsAbove.get()}), (Heights{12, 5}));
  // At x = 1.5 the plane still passes, but there is no cube to be closed.
  EXPECT_EQ(PickAt(1.5f, 0, {keepsBelow.get()}), Heights{});
  ASSERT_EQ(PickAt(0, 0, {keepsBelow.get()}), (Heights{5, -8}));

  // The nearest hit is the cap at 5. It belongs to the filter and not to a primitive, so it has
  // the dimension of a face but no sub-element.
  const auto& cap = static_cast<QORVisFilterPickPath&>(*hits.GetPickPathList()[0]);
  ASSERT_TRUE(cap.HasFilter());
  EXPECT_EQ(cap.GetDimension(), 2);
  EXPECT_FALSE(cap.HasSubElement());
  // The cap looks to the side that was cut away, against the normal of the plane.
  EXPECT_NEAR(cap.GetGlobalNormal().z, 1, 1e-6);
  QORVisFilter* filter;
  cap.GetFilter(filter);
  // Held takes over the reference that GetFilter handed out and gives it back at the end of the
  // statement.
  EXPECT_EQ(Held<QORVisFilter>(filter).get(), keepsBelow.get());
}

// Upright, with twelve sides. Below zero the radius is that of a hole.
void AddWall(float x, float radius, std::vector<std::array<QORMathPointf, 3>>& triangles) {
  // Twelve steps of 30 degrees make the round. With a negative radius the angle runs backwards, so
  // the triangles of a hole look inwards, while the distance is taken without its sign.
  const auto at = [&](int i, float z) {
    const double angle = std::copysign(std::numbers::pi / 6 * i, radius);
    return QORMathPointf(x + std::abs(radius) * static_cast<float>(std::cos(angle)),
                         std::abs(radius) * static_cast<float>(std::sin(angle)), z);
  };
  // Two triangles for each side, 24 for a wall, from z = -1 to 1. There is no lid at either end,
  // so what shows at the cut is the cap alone.
  for (int i = 0; i < 12; ++i) {
    triangles.push_back({at(i, -1), at(i + 1, -1), at(i + 1, 1)});
    triangles.push_back({at(i, -1), at(i + 1, 1), at(i, 1)});
  }
}

TEST_F(PickedCuts, CapsAreWholeWhereSingleTrianglesAreNot) {
  using Triangles = std::vector<std::array<QORMathPointf, 3>>;
  // Triangle 10 is the first one of side 5 in the outer wall. AtRims is how many pixels may differ
  // from the faultless picture.
  constexpr int One = 10, AtRims = 40;
  const std::pair<const char*, void (*)(Triangles&)> faults[] = {
      {"none", [](Triangles&) {}},
      {"missing", [](Triangles& triangles) { triangles.erase(triangles.begin() + One); }},
      {"doubled", [](Triangles& triangles) { triangles.push_back(triangles[One]); }},
      {"turned", [](Triangles& triangles) { std::swap(triangles[One][0], triangles[One][1]); }},
      {"cracks", [](Triangles& triangles) {
         // Triangles are moved by 0, 0.001 or 0.002 in turn, so neighbours no longer meet. That is
         // a tenth of a pixel at most, too little to be seen by itself.
         for (size_t i = 0; i < triangles.size(); ++i)
           for (QORMathPointf& corner : triangles[i]) corner.y += 1e-3f * static_cast<float>(i % 3);
       }}};
  float point[] = {0, 0, 0}, normal[] = {0, 0, -1};
  // Edges are left out of the picture, so that the pixels compared are those of faces and caps.
  stage.GetSupport().SetViewMode(QORViewEdges, 0);
  stage.GetSupport().AddClippingPlane(1, point, normal, VisClipPlaneDesc::Capped);
  std::vector<uint32_t> whole;
  for (const auto& [fault, make] : faults) {
    Triangles triangles;
    // A ring around x = -0.5 with the radii 1 and 0.6, and a full post around 0.8 that reaches
    // from 0.3 to 1.3. It overlaps the ring, which ends at 0.5, so the cap must also hold where
    // two solids share a place.
    AddWall(-0.5f, 1, triangles);
    AddWall(-0.5f, -0.6f, triangles);
    AddWall(0.8f, 0.5f, triangles);  // into the first one
    make(triangles);
    // No corner is shared between triangles, so each of the faults can change one triangle and
    // leave its neighbours alone.
    std::vector<int> corners(3 * triangles.size());
    for (size_t i = 0; i < corners.size(); ++i) corners[i] = static_cast<int>(3 * i);
    QOR3DCustomRep* const part =
        MakeRep(new QOR3DFaceGP(&triangles[0][0].x, static_cast<int>(3 * corners.size()), nullptr, 0,
                                corners.data(), static_cast<int>(triangles.size()), nullptr, 0, nullptr,
                                nullptr, 0, nullptr, nullptr, 0, 0x15, nullptr, nullptr),
                FaceLook(Red));
    stage.Add(part);
    stage.Draw();
    // The first round has no fault, and its picture is the measure for the later ones.
    if (whole.empty()) whole = stage.GetPixels();
    EXPECT_LE(CountDifferences(whole, stage.GetPixels()), AtRims) << fault;
    // Row 71 is at y = 0.07 and crosses the hole, while row 38 is at y = 0.73 and passes above it.
    // The formulas undo what PickAt does, so each pick goes through the middle of the pixel it is
    // compared with. Black there must mean no hit, and any other colour a hit.
    for (const int y : {38, 71})
      for (int x = 5; x < Stage::Width; x += 10)
        EXPECT_EQ(PickAt((x + 0.5f - Stage::Width / 2.f) / Stage::PixelsPerUnit,
                         (Stage::Height / 2.f - y - 0.5f) / Stage::PixelsPerUnit, {})
                      .empty(),
                  stage.At(x, y) == 0x000000FF)
            << fault << ' ' << x << ' ' << y;
    part->Destroy();
  }
}

TEST_F(PickedCuts, NoCapWhereAnotherPlaneClipsOrNothingIsCut) {
  stage.Add(MakeCube());
  const auto keepsRight = MakePlane({0, 0, 0}, {1, 0, 0}), cuts = MakePlane({0, 0, 0}, {0, 0, -1}),
             passes = MakePlane({0, 0, 3}, {0, 0, -1});
  cuts->ActivateCappingPicking();
  passes->ActivateCappingPicking();
  // On the right the cap lies at 0 and the bottom at -10. On the left the other plane takes away
  // the cube and must take the cap along. The last plane stands at z = 3, above the cube, so both
  // sides of the cube remain and there is no hit at 30.
  EXPECT_EQ(PickAt(0.5f, 0.2f, {keepsRight.get(), cuts.get()}), (Heights{0, -10}));
  EXPECT_EQ(PickAt(-0.5f, 0.2f, {keepsRight.get(), cuts.get()}), Heights{});
  EXPECT_EQ(PickAt(0.5f, 0.2f, {passes.get()}), (Heights{10, -10}));
}

TEST_F(PickedCuts, CapsShareTheSolidWithThePlanesOfTheSupport) {
  stage.Add(MakeCube());
  const auto cut = MakePlane({0, 0, 0.5f}, {0, 0, -1});
  cut->ActivateCappingPicking();
  float point[] = {0, 0, 0}, upwards[] = {0, 0, 1}, downwards[] = {0, 0, -1};
  stage.GetSupport().AddClippingPlane(1, point, upwards, 0);
  // What is left is a slab from 0 to 0.5, and the ray meets the cube just at 1 and -1, both
  // outside it. To know that the cap is inside the solid, the faces that were cut away still have
  // to be counted.
  EXPECT_EQ(PickAt(0.5f, 0.2f, {cut.get()}), Heights{5}) << "all faces on the ray are cut away";
  stage.GetSupport().RemoveClippingPlane();
  stage.GetSupport().AddClippingPlane(1, point, downwards, 0);
  // Turned round, the plane keeps what lies below 0. This takes away the cap at 0.5, and as the
  // plane has no cap of its own, the bottom is all that is left.
  EXPECT_EQ(PickAt(0.5f, 0.2f, {cut.get()}), Heights{-10}) << "the cap is";
}

TEST_F(PickedCuts, ACapIsNearWhereAnotherCutEndsIt) {
  // The cursor stands 0.1 units, or 5 pixels, left of the cut and within the radius of 8. Unless
  // there is exactly one hit, a point far from all expected ones comes back, and the comparison
  // fails.
  const auto pickLeftOf = [&](float x) {
    hits.Reset();
    QORPickingNeighbourhoodRender(stage.GetSupport(), Stage::Width / 2.f + (x - 0.1f) * Stage::PixelsPerUnit,
                                  Stage::Height / 2.f, 8, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    return hits.GetPathCount() == 1 ? hits.GetPickPathList()[0]->GetGlobalIntersectionPoint()
                                    : QORMathPoint(9, 9, 9);
  };
  QOR3DCustomRep* const cube = MakeCube();
  stage.Add(cube);
  // The first plane makes a cap at z = 0, and the second one ends it at x = 0. The nearest point
  // of the cap to a cursor at x = -0.1 is then the origin.
  float points[] = {0, 0, 0, 0, 0, 0}, normals[] = {0, 0, -1, 1, 0, 0};
  stage.GetSupport().AddClippingPlane(2, points, normals, VisClipPlaneDesc::Capped);
  EXPECT_LT(pickLeftOf(0).DistanceTo({0, 0, 0}), 1e-5);
  cube->Destroy();

  // The same arrays, but now one plane is read from them. The second cut comes from the filters in
  // the loop.
  stage.GetSupport().AddClippingPlane(1, points, normals, VisClipPlaneDesc::Capped);
  for (const Held<QORVisFilter>& filter : MakePointCuts()) {
    // What it keeps, below its z = 0, comes to lie right of x = -0.2.
    const QOR4x4Matrix frame(QORMathVector(0, 0, 1), QORMathVector(0, 1, 0), QORMathVector(-1, 0, 0),
                             QORMathVector(-0.2, 0, 0));
    // The inverse undoes the frame for the cube, which so stands as before in the scene, while the
    // filter between the two matrices is turned.
    QOR4x4Matrix back;
    frame.GetInvertedMatrix(back);
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->AddFilter(filter.get());
    bag->AddChild(*MakeBag(back, MakeCube()));
    QOR3DBagRep* const root = MakeBag(frame, bag);
    stage.Add(root);
    EXPECT_LT(pickLeftOf(-0.2f).DistanceTo({-0.2, 0, 0}), 0.03);
    root->Destroy();
  }
}

TEST_F(PickedCuts, FacesSeenEdgeOnShowAProfile) {
  // The triangle stands in the plane x = 0 and is seen as a line, so a ray finds no face in it.
  // Its half width shrinks from 1 at z = -1 to 0 at z = 2, which makes 0.5 at the cut: y = 0.2 is
  // on the outline and y = 0.8 is beside it.
  const float points[] = {0, -1, -1, 0, 1, -1, 0, 0, 2};
  const int triangle[] = {0, 3, 6};
  stage.Add(MakeRep(new QOR3DFaceGP(points, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                    nullptr, nullptr, 0, 0x15, nullptr, nullptr),
                    FaceLook(Red)));
  const auto plane = MakePlane({0, 0, 0.5f}, {0, 0, -1});
  EXPECT_EQ(PickAt(0, 0.2f, {plane.get()}), Heights{});
  plane->ActivateContourPicking();
  EXPECT_EQ(PickAt(0, 0.2f, {plane.get()}), Heights{5});
  EXPECT_EQ(PickAt(0, 0.8f, {plane.get()}), Heights{}) << "the cut is narrower";
}

// Also far from the origin, on a turned part, and below a plane of another filter.
TEST_F(PickedCuts, ACapIsAFaceForAllWhoAsk) {
  const double c = std::cos(0.5), s = std::sin(0.5);
  // Floats near 3e6 are 0.25 apart, so the 1e-5 asked for below can be kept only with doubles or
  // in the frame of the part.
  const QORMathVector place(1e6, -3e6, 2e5);
  const QOR4x4Matrix frame(QORMathVector(c, s, 0), QORMathVector(-s, c, 0), QORMathVector(0, 0, 1), place);
  const auto cut = MakePlane({0, 0, 0.5f}, {0, 0, -1}), keepsRight = MakePlane({0, 0, 0}, {1, 0, 0});
  cut->ActivateCappingPicking();
  cut->ActivateContourPicking();
  QOR3DFilterBagRep *const outer = QOR3DFilterBagRep::CreateRep(), *const inner =
                                                                       QOR3DFilterBagRep::CreateRep();
  // The cap comes from the outer filter, and the plane that ends it from the inner one. Both stand
  // below the matrix, so their planes are given in the coordinates of the part.
  outer->AddFilter(cut.get());
  inner->AddFilter(keepsRight.get());
  inner->AddChild(*MakeCube());
  outer->AddChild(*inner);
  stage.Add(MakeBag(frame, outer));
  // The eye moves with the part, which keeps it in the middle of the picture.
  stage.GetViewpoint().SetEyePosition(QORMathPoint() + place + QORMathVector(0, 0, 10));

  const auto check = [&](auto&& makeRender) {
    // The first point is on the cap. The second is on the side that the inner plane takes away, so
    // nothing may be found there.
    for (const QORMathPoint& expected : {QORMathPoint(0.3, 0.2, 0.5), QORMathPoint(-0.3, 0.2, 0)}) {
      // A vector is turned by the frame but not moved, which gives the offset from the middle of
      // the picture.
      const QORMathVector seen = frame * (expected - QORMathPoint());
      hits.Reset();
      makeRender(Stage::Width / 2.f + static_cast<float>(seen.x) * Stage::PixelsPerUnit,
                 Stage::Height / 2.f - static_cast<float>(seen.y) * Stage::PixelsPerUnit)
          .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
      hits.SortGraphicAttributeSet(QORPickClosest);
      if (expected.x < 0) {
        EXPECT_EQ(hits.GetPathCount(), 0);
        continue;
      }
      ASSERT_GT(hits.GetPathCount(), 0);
      hits.SortGraphicAttributeSet(QORPickNearest);
      const QORPickPath& best = *hits.GetPickPathList()[0];
      EXPECT_TRUE(best.HasFilter());
      // Compared in the frame of the part, where the cap is at z = 0.5 and its normal is (0, 0,
      // 1), wherever the part stands.
      EXPECT_LT(best.GetIntersectionPoint().DistanceTo(expected), 1e-5);
      EXPECT_NEAR(best.GetNormal().z, 1, 1e-5);
    }
  };
  QORSupport& support = stage.GetSupport();
  check([&](float x, float y) { return QORPickingRender(support, x, y, 0, 0, hits); });
  check([&](float x, float y) { return QORPickingNormalRender(support, x, y, 0, 0, hits); });
  check([&](float x, float y) { return QORPickingNeighbourhoodRender(support, x, y, 5, hits); });

  // Beside it the cap is nearer to a cursor than what it covers, and its outline is hit from above.
  const QORMathVector rim = frame * QORMathVector(1.04, 0.2, 0);
  const float x = Stage::Width / 2.f + static_cast<float>(rim.x) * Stage::PixelsPerUnit,
              y = Stage::Height / 2.f - static_cast<float>(rim.y) * Stage::PixelsPerUnit;
  hits.Reset();
  QORPickingNeighbourhoodRender(support, x, y, 5, hits).Draw(support.GetListOfViewpoint(), 0, 0);
  hits.SortGraphicAttributeSet(QORPickClosest);
  ASSERT_GT(hits.GetPathCount(), 0);
  for (const QORPickPath* const hit : hits.GetPickPathList())
    EXPECT_NEAR(hit->GetIntersectionPoint().z, 0.5, 1e-5);
  const Pick outline(support, x, y, 3);
  ASSERT_GT(outline.Count(), 0);
  EXPECT_LT(outline.Best()->GetIntersectionPoint().DistanceTo({1, 0.2, 0.5}), 0.05);
}

TEST_F(PickedCuts, PlanesKeepALabelByItsAnchor) {
  const auto keepsLeft = MakePlane({0, 0, 0}, {-1, 0, 0});
  // The text spreads to both sides of its anchor, so either way it crosses the plane at x = 0.
  // With the anchor at -0.1 it is found on both sides, also beyond the plane, and with 0.1 on
  // neither.
  for (const float anchor : {-0.1f, 0.1f}) {
    QOR3DCustomRep* const label =
        MakeRep(new QOR3DAnnotationTextGP({anchor, 0, 0}, "HHHHHHHH", BASECENTER, 0, 0, 1), LineLook(Red));
    stage.Add(label);
    for (const float x : {-0.3f, 0.3f})
      EXPECT_EQ(PickAt(x, 0.08f, {keepsLeft.get()}).size(), anchor < 0) << anchor << ' ' << x;
    label->Destroy();
  }
}

TEST_F(PickedCuts, VolumesKeepTheirOutsideOrTheirInside) {
  for (const float z : {-2.f, 0.f, 2.f}) stage.Add(MakeSquare(0, 0, z, 2, Red));
  std::vector<QORMathPoint> points;
  for (int i = 0; i < 8; ++i) points.emplace_back(Corners + 3 * i);
  std::vector<QORVisClippingVolume::TriangleIndices> triangles;
  // Each side is split along the diagonal from its first corner. This keeps the direction in which
  // it goes round and gives the 12 triangles passed below.
  for (const auto& side : Sides)
    triangles.insert(triangles.end(), {{{side[0], side[1], side[2]}}, {{side[0], side[2], side[3]}}});
  const Held<QORVisClippingVolume> cube(QORVisClippingVolume::Create(points.data(), 8, triangles.data(), 12));
  using Volumes = QORVisClippingVolumesFilter;
  const Held<Volumes> filter(Volumes::Create(Volumes::TriangleListMethod, 0));
  filter->AddVolume(cube.get());
  // Without a mode being set, the inside is taken away: the square at 0 is gone where the cube
  // stands, and all three are there at x = 1.5, beside it.
  EXPECT_EQ(PickAt(0, 0, {filter.get()}), (Heights{20, -20}));
  EXPECT_EQ(PickAt(1.5f, 0, {filter.get()}), (Heights{20, 0, -20}));
  filter->SetClippingDirectionMode(Volumes::KeepsInside);
  EXPECT_EQ(PickAt(0.3f, 0, {filter.get()}), Heights{0});
}

TEST_F(PickedCuts, SectionsKeepTheirFullZones) {
  for (const float z : {-0.5f, 0.5f, 4.f}) stage.Add(MakeSquare(0, 0, z, 2, Red));
  // A stair in x and z: at height 0 from x = -1 to 1, then up to 2 and on to x = 2. What lies
  // below it is kept, so at x = 0 only -0.5 remains, while at x = 1.5 the square at 0.5 remains
  // too.
  const float step[] = {-1, 0, 0, 1, 0, 0, 1, 0, 2, 2, 0, 2};
  const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0, -1, 0}, 1));
  profile->SetPolygon(4, step);
  const Held<QORVisClippingSectionsFilter> filter(QORVisClippingSectionsFilter::Create());
  filter->AddClippingGeom(profile.get());
  EXPECT_EQ(PickAt(0, 0, {filter.get()}), Heights{-5});
  EXPECT_EQ(PickAt(1.5f, 0.3f, {filter.get()}), (Heights{5, -5}));
  // Now the upper side is kept, which at x = 0 holds 0.5 and 4.
  profile->SetClippingOrientation(-1);
  EXPECT_EQ(PickAt(0, 0, {filter.get()}), (Heights{40, 5}));
}

// The near half of a ball is cut away, so its far half lies open. The filters stand in a frame of their own.
TEST_F(PickedCuts, WhatIsLaidOpenIsPickedAndWhatIsCutAwayIsNot) {
  const QOR4x4Matrix frame(QORMathVector(0, 1, 0), QORMathVector(-1, 0, 0), QORMathVector(0, 0, 1),
                           QORMathVector(0.5, 0, 0.2));
  QOR4x4Matrix back;
  frame.GetInvertedMatrix(back);
  // The window reaches 15 pixels to each side, or 0.3 units, and so just holds one of the small
  // squares.
  const auto select = [&](float x, float y) {
    hits.Reset();
    QORPickingNoOutsideRender(stage.GetSupport(), Stage::Width / 2.f + x * Stage::PixelsPerUnit,
                              Stage::Height / 2.f - y * Stage::PixelsPerUnit, 15, 15, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    return hits.GetPathCount();
  };
  int kind = 0;
  for (const Held<QORVisFilter>& filter : MakePointCuts()) {
    // Puts the number of the filter into the messages, since all of them go through the same
    // checks.
    SCOPED_TRACE(kind++);
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->AddFilter(filter.get());
    // The ball has no inverse matrix around it, so its middle comes to (0.5, 0, 0.2). The cut at z
    // = 0 of the frame is at 0.2 too, and the far end of the ball is at 0.2 - 1 = -0.8.
    bag->AddChild(*QOR3DCanonicalSphereRep::CreateRep({0, 0, 0}, 1));
    // The inverse puts the squares where their numbers say in the scene. One at z = 0 is below the
    // cut at 0.2 and stays, and one at z = 1 is above it and goes.
    bag->AddChild(*MakeBag(back, MakeSquare(-1.5f, 0, 0, 0.3f, Red)));
    bag->AddChild(*MakeBag(back, MakeSquare(-1.5f, 1, 1, 0.3f, Red)));
    QOR3DBagRep* const root = MakeBag(frame, bag);
    stage.Add(root);
    EXPECT_EQ(PickAt(0.5f, 0, {}), Heights{-8});
    EXPECT_EQ(PickAt(-1.5f, 0, {}), Heights{0});
    EXPECT_EQ(PickAt(-1.5f, 1, {}), Heights{});
    EXPECT_EQ(select(-1.5f, 0), 1);
    EXPECT_EQ(select(-1.5f, 1), 0);
    root->Destroy();
  }
}

// Computed hits lie a rounding beside it. A sheet bounds nothing, whichever side is cut away.
TEST_F(PickedCuts, AFaceInWhichThePlaneStandsIsFoundEverywhere) {
  // All corners have x = 0, so the face lies exactly in the plane used below.
  const float corners[] = {0, 1, -0.8f, 0, -1, -0.7f, 0, 0.1f, 0.9f};
  for (const QORAttributeType type : {QORTypeVolume, QORTypeSkin}) {
    QORGraphicAttributeSet look = FaceLook(Red);
    look.SetType(type);
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    // A skin gets the plane the other way round. In both cases the face itself lies on the border
    // and has to stay.
    bag->AddFilter(MakePlane({}, {type == QORTypeSkin ? -1.f : 1.f, 0, 0}).get());
    bag->AddChild(*MakeRep(MakeFlatFace(corners, nullptr), look));
    QOR3DBagRep* const turned = MakeBag(QOR4x4Matrix(QORMathVectorf(0.3f, 0.9f, 0.2f), QORMathPointf()), bag);
    stage.Add(turned);
    stage.Draw();
    int found = 0;
    // The points are a tenth of a pixel apart and cover ten pixels, so roundings to either side of
    // the plane are met. The pixels checked below are the same stretch of the picture.
    for (int i = 0; i < 100; ++i) found += !PickAt(0.002f * static_cast<float>(i), 0.1f, {}).empty();
    EXPECT_EQ(found, 100) << type;
    for (int x = 0; x < 10; ++x)
      EXPECT_NE(stage.At(Stage::Width / 2 + x, Stage::Height / 2 - 5), stage.At(0, 0)) << type;
    turned->Destroy();
  }
}

TEST_F(PickedCuts, PlanesOfTheSupport) {
  stage.Add(MakeCube());
  float point[] = {0, 0, 0}, normal[] = {0, 0, -1};
  stage.GetSupport().AddClippingPlane(1, point, normal, 0);
  EXPECT_EQ(PickAt(0.5f, 0.2f, {}), Heights{-10});
  stage.GetSupport().AddClippingPlane(1, point, normal, VisClipPlaneDesc::Capped);
  ASSERT_EQ(PickAt(0.5f, 0.2f, {}), (Heights{0, -10}));
  QORVisFilter* filter;
  static_cast<QORVisFilterPickPath&>(*hits.GetPickPathList()[0]).GetFilter(filter);
  // The plane was given to the support itself, so the cap names no filter.
  EXPECT_EQ(filter, nullptr);
  stage.GetViewpoint().SetWorldScale({1, 1, 2});
  point[2] = 0.5f;
  stage.GetSupport().AddClippingPlane(1, point, normal, VisClipPlaneDesc::Capped);
  // The scale doubles z after the cut: the plane at 0.5 shows at 1, and the bottom at -1 shows at
  // -2.
  EXPECT_EQ(PickAt(0.5f, 0.2f, {}), (Heights{10, -20})) << "they cut the model, wherever its scale takes it";
}

// The nearest square lies outside the filter, and the next two are clipped away.
TEST_F(PickedCuts, AListOfBestHitsFillsUpInsideASection) {
  ExpectNoFailureWith("PICKPATH_PSEUDO_SORT", "1", [this] {
    const float step[] = {-1, 0, 0, 1, 0, 0, 1, 0, 2, 2, 0, 2};
    const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0, -1, 0}, 1));
    profile->SetPolygon(4, step);
    const Held<QORVisClippingSectionsFilter> filter(QORVisClippingSectionsFilter::Create());
    filter->AddClippingGeom(profile.get());
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->AddFilter(filter.get());
    // At x = 0.1 the section keeps what is below 0. The squares at 2 and 1 come early and are
    // clipped, and if they took places in the list, the one at -2 would be pushed out.
    for (const float z : {2.f, -3.f, 1.f, -1.f, -2.f}) bag->AddChild(MakeSquare(0, 0, z, 1, Red));
    for (const float z : {3.f, -4.f}) stage.Add(MakeSquare(0, 0, z, 1, Red));
    stage.Add(bag);
    // Five squares remain on the ray, at 3, -1, -2, -3 and -4, and the list has to end with the
    // nearest three.
    hits.SetMaxPickLimit(3);
    EXPECT_EQ(PickAt(0.1f, 0, {}), (Heights{30, -10, -20}));
  });
}

TEST_F(PickedCuts, WhatIsNearOrTouchedEndsAtTheCut) {
  stage.Add(MakeSquare(0, 0, 0, 1, Red));
  list<QORViewpoint>& viewpoints = stage.GetSupport().GetListOfViewpoint();
  // Returns the number of hits and leaves them in the list, where the distance can be read.
  const auto pickNear = [&](float x, float radius, QORVisFilter& filter) {
    hits.Reset();
    QORPickingNeighbourhoodRender render(stage.GetSupport(), Stage::Width / 2.f + x * Stage::PixelsPerUnit,
                                         Stage::Height / 2.f, radius, hits);
    render.AddFilterForMainViewpoints(&filter);
    render.Draw(viewpoints, 0, 0);
    return hits.GetPathCount();
  };
  const Held<QORVisClippingFilter> left = MakePlane({0.2f, 0, 0}, {-1, 0, 0});
  ASSERT_EQ(pickNear(0.3f, 8, *left), 1);
  // The cursor is at 0.3 and the square now ends at 0.2, so 0.1 units are left, which are 5
  // pixels.
  EXPECT_NEAR(hits.GetPickPathList()[0]->GetDistance(), 5, 0.01);

  // The middle of the ball is at x = 0.4, over the part that was cut away, and 0.2 from what
  // remains. A radius of 0.25 reaches it at (0.2, 0.3, 0), and one of 0.15 does not.
  for (const float radius : {0.25f, 0.15f}) {
    hits.Reset();
    QORPickingContactRender ball(stage.GetSupport(), 0, 0, 1, hits, {0.4, 0.3, 0}, radius, {});
    ball.AddFilterForMainViewpoints(left.get());
    ball.Draw(viewpoints, 0, 0);
    EXPECT_EQ(hits.GetPathCount(), radius > 0.2f);
    for (const QORPickPath* const hit : hits.GetPickPathList())
      EXPECT_LT(hit->GetIntersectionPoint().DistanceTo({0.2, 0.3, 0}), 1e-5);
  }

  for (const Held<QORVisFilter>& filter : MakePointCuts()) {
    // Its z = 0 becomes x = 0.2.
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->AddFilter(filter.get());
    const QOR4x4Matrix frame(QORMathVector(0, 0, 1), QORMathVector(0, 1, 0), QORMathVector(1, 0, 0),
                             QORMathVector(0.2, 0, 0));
    QOR4x4Matrix back;
    frame.GetInvertedMatrix(back);
    // The inverse keeps this square upright in the scene at z = 2, cut at x = 0.2, while the first
    // one at z = 0 is whole.
    bag->AddChild(*MakeBag(back, MakeSquare(0, 0, 2, 1, Red)));
    QOR3DBagRep* const root = MakeBag(frame, bag);
    stage.Add(root);
    hits.Reset();
    QORPickingNeighbourhoodRender(stage.GetSupport(), Stage::Width / 2.f + 0.3f * Stage::PixelsPerUnit,
                                  Stage::Height / 2.f, 12, hits)
        .Draw(viewpoints, 0, 0);
    ASSERT_EQ(hits.GetPathCount(), 2);
    hits.SortGraphicAttributeSet(QORPickClosest);
    // The whole square is under the cursor and comes first. The second is the cut one, about 5
    // pixels away.
    EXPECT_NEAR(hits.GetPickPathList()[1]->GetDistance(), 5, 1.5);
    root->Destroy();
  }

  // What is cut away hides nothing.
  const float point[] = {0, 0, 0.2f};
  stage.Add(MakeRep(new QOR3DMarkerGP(point, 1, DOT, 1), LineLook(Red)));
  stage.Add(MakeSquare(0, 0, 0.5f, 1, Red));
  // The marker at 0.2 is covered by the square at 0.5. The plane at 0.3 removes that square, so
  // the marker and the square at 0 are found. The plane at 0.7 leaves it, and it alone answers.
  EXPECT_EQ(pickNear(0, 5, *MakePlane({0, 0, 0.3f}, {0, 0, -1})), 2);
  EXPECT_EQ(pickNear(0, 5, *MakePlane({0, 0, 0.7f}, {0, 0, -1})), 1);
}
