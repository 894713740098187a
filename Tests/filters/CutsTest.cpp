/*
 * Checks what clipping planes, scissors, layer filters and HLR volumes keep of a scene. Small
 * builders make a filter and a part, and Cut joins them in a bag and takes over their references.
 * The results are then read as bounding boxes, pixels or picks, which have to agree with numbers
 * worked out by hand or with each other. The ScissorAreas fixture needs no stage: it gives random
 * triangles straight to a scissor and compares the areas left with those that GEOS finds. Further
 * tests stream filters out and in again, to see their layout and how damaged records are met.
 */
#include <array>
#include <geos_c.h>
#include <gtest/gtest.h>
#include <random>

#include "Math/QORMathBox.h"
#include "Math/QORMathPlane.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "filters/QORVisCircularScissorFilter.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisHLRClippingVolume.h"
#include "filters/QORVisLayerFilter.h"
#include "filters/QORVisPolygonalScissorFilter.h"
#include "filters/l_QORVisClippingFilter.h"
#include "filters/l_QORVisScissorFilter.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/VisPrimitiveContainer.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "stream/QORStreamer.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"

namespace {

using Floats = std::vector<float>;
using Point4 = l_QORVisFilter::Point4;

constexpr uint32_t Black = 0x000000FF, Red = 0xFF0000FF;
constexpr QORMathDirectionf X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
// Pairs of x and y, counterclockwise: the square from -1 to 1 without its upper right quarter. The
// inner corner at the origin makes it concave, so a filter that only used its box would keep too
// much.
const Floats LShape{-1, -1, 1, -1, 1, 0, 0, 0, 0, 1, -1, 1};

// A point and a normal for each plane.
QORVisClippingFilter* Planes(std::initializer_list<std::array<float, 6>> planes) {
  // Create wants points and normals in two separate arrays, so the six floats of each plane are
  // split. What lies on the side the normal points to is kept.
  Floats points, normals;
  for (const auto& plane : planes) {
    points.insert(points.end(), plane.begin(), plane.begin() + 3);
    normals.insert(normals.end(), plane.begin() + 3, plane.end());
  }
  return QORVisClippingFilter::Create(static_cast<int>(planes.size()), points.data(), normals.data(), nullptr,
                                      nullptr, 0);
}

QORVisFilter* Scissor(const Floats& points, const QORMathDirectionf& v = Y) {
  // Points are pairs of coordinates along u and v in the plane of the scissor, so their number is
  // half that of the floats. With v = Z the scissor stands upright.
  return QORVisPolygonalScissorFilter::Create(static_cast<int>(points.size() / 2), points.data(), {}, X, v,
                                              {});
}

QORVisFilter* Circle(float a, float b, float radius) {
  const float center[] = {a, b};
  return QORVisCircularScissorFilter::Create(center, radius, {}, X, Y, {});
}

QOR3DRep* Line(float x1, float y1, float x2, float y2) {
  // The array ends with this function, so the line has to copy its points.
  const float points[] = {x1, y1, 0, x2, y2, 0};
  return MakeRep(new QOR3DLineGP(points, 2, QORCopyPoints, QORLineOpen), LineLook(Red));
}

QOR3DRep* Sheet() {
  return MakeSquare(0, 0, 0, 3, Red);
}

// Takes over the references.
QOR3DFilterBagRep* Cut(QORVisFilter* filter, QOR3DRep* child, const QOR4x4Matrix& placement = {}) {
  // The matrix belongs to the bag that also carries the filter, so it moves the filter along with
  // the child.
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(Held<QORVisFilter>(filter).get());
  bag->AddChild(*child);
  bag->SetMatrix(placement);
  return bag;
}

TEST(Cuts, ABoxIsThatOfWhatIsKept) {
  // Mirrors x, stretches it fourfold and shifts it by 10. The plane x + y = 4 keeps 1 to 3 of the
  // sheet in both directions, and -4x + 10 turns that x range into -2 to 6.
  const QOR4x4Matrix stretched(QORMathVector(-4, 0, 0), {0, 1, 0}, {0, 0, 1}, {10, 0, 0});
  const QOR4x4Matrix moved(QORMathVectorf(1, 0, 0));
  // The second square reaches to x = 9 but the sheet only to 3, so the joint box of what both keep
  // is -2 to 3 by -2 to 2.
  const Floats twoSquares{-2, -2, -1, -2, -1, -1, -2, -1, 2, 1, 9, 1, 9, 2, 2, 2};
  const int sizes[] = {4, 4};
  // Keeps x from 0 to 2. In the nested case the inner bag is shifted by 1, which gives 1 to 3, and
  // the outer one leaves 1 to 2 of that.
  QORVisFilter* const twice = Planes({{0, 0, 0, 1, 0, 0}, {2, 0, 0, -1, 0, 0}});
  // Cut takes over one reference each time, and this filter is passed to it twice.
  twice->AddRef();
  // The boxes can be worked out by hand. The first line obeys y = x + 5 and is kept for x from 0
  // to 1, so its box runs from (0, 5) to (1, 6). At y = 0.6 a circle of radius 1 spans x from -0.8
  // to 0.8.
  const struct {
    const char* name;
    QOR3DRep* scene;
    std::array<double, 4> box;  // x, y low; x, y high
  } cases[] = {
      {"a segment between two planes",
       Cut(Planes({{1, 0, 0, -1, 0, 0}, {0, 0, 0, 1, 0, 0}}), Line(-5, 0, 2, 7)),
       {0, 5, 1, 6}},
      {"a slanted plane, mirrored and stretched",
       Cut(Planes({{2, 2, 0, 1, 1, 0}}), Sheet(), stretched),
       {-2, 1, 6, 3}},
      {"planes inside a part",
       Cut(Planes({{-1, 0, 0, 1, 0, 0}, {1, 0, 0, -1, 0, 0}, {0, 0, 0, 0, 1, 0}, {0, 2, 0, 0, -1, 0}}),
           Sheet()),
       {-1, 0, 1, 2}},
      {"a wedge between the diagonals",
       Cut(Planes({{1, 0, 0, 1, 1, 0}, {1, 0, 0, 1, -1, 0}}), Sheet()),
       {1, -2, 3, 2}},
      {"a normal without direction",
       Cut(Planes({{0, 0, 0, 0, 0, 0}, {0, 0, 0, NAN, 0, 0}}), Sheet()),
       {-3, -3, 3, 3}},
      {"one filter in nested bags", Cut(twice, Cut(twice, Sheet(), moved)), {1, -3, 2, 3}},
      {"a concave scissor",
       Cut(Scissor(LShape), MakeSquare(1.5f, 1, 0, 1.25f, Red), moved),
       {1.25, -0.25, 2, 0}},
      {"a segment through it", Cut(Scissor(LShape), Line(-2, 2.5f, 2, -1.5f)), {-0.5, -0.5, 1, 1}},
      {"a face seen edge-on",
       Cut(Scissor(LShape, Z), MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0, 0.5f)), Sheet())),
       {-1, -3, 0, 3}},
      {"two polygons",
       Cut(QORVisPolygonalScissorFilter::Create(2, sizes, twoSquares.data(), {}, X, Y, {}), Sheet()),
       {-2, -2, 3, 2}},
      {"a segment through a circle", Cut(Circle(0, 0, 1), Line(-3, 0.6f, 3, 0.6f)), {-0.8, 0.6, 0.8, 0.6}},
      {"a corner in a circle", Cut(Circle(3.6f, 3.6f, 1), Sheet()), {2.8, 2.8, 3, 3}},
      {"a circle in planes",
       Cut(Planes({{0, 0.6f, 0, 0, 1, 0}}), Cut(Circle(0, 0, 1), Line(0, -3, 0, 3))),
       {0, 0.6, 0, 1}}};
  Stage stage;
  for (const auto& [name, scene, box] : cases) {
    stage.Add(scene);
    // Both ways of finding the box have to give the same result, so each scene is measured with
    // either of them.
    for (const int mode : {QOR3DBoundingBoxRender::OnePass, QOR3DBoundingBoxRender::TwoPasses}) {
      QOR3DBoundingBoxRender render(stage.GetSupport(), QORMathTransformation(),
                                    QOR3DBoundingBoxRender::BoxOnly, false);
      render.SetOptimizationMode(mode);
      // Filters have to take part in the measuring, as the expected boxes are those of the cut
      // parts.
      render.SetFiltersApply(1);
      scene->Draw(render, 0);
      QORMathPoint low, high;
      EXPECT_EQ(S_OK, render.GetBoundingBox(low, high)) << name;
      const double found[] = {low.x, low.y, high.x, high.y};
      for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(box[i], found[i], 1e-4) << name << ", mode " << mode << ", bound " << i;
    }
  }
}

TEST(Cuts, TheNarrowedBoxHoldsAllThatPlanesKeep) {
  // Three planes keep what is above 1 along each axis, the fourth what has x + y + z of at most 5.
  // Together they leave a tetrahedron with corners at (1, 1, 1), (3, 1, 1), (1, 3, 1) and (1, 1,
  // 3).
  const float points[] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 3, 1, 1},
              normals[] = {1, 0, 0, 0, 1, 0, 0, 0, 1, -1, -1, -1};
  const Held<l_QORVisClippingFilter> letter(
      l_QORVisClippingFilter::Create(4, points, normals, nullptr, nullptr, 0));
  letter->TransformPlanes(QOR4x4Matrix());
  QORMathPointf box[8];
  // The box reaches to 2.5 in z and so cuts off the tip of the tetrahedron. The narrowed box has
  // to respect both, with 3 as its upper bound in x and y but 2.5 in z.
  for (int i = 0; i < 8; ++i) box[i] = QORMathPointf(QORExtent{{-9, -9, -9}, {9, 9, 2.5}}.GetCorner(i));
  EXPECT_NE(VisFilterResult_Filtered, letter->IsBoxFiltered(box));
  // This call writes the narrowed box over the corners passed in, so the full box has to be tested
  // before it.
  ASSERT_EQ(VisFilterResult_Cut, letter->IsCoarseBoxFiltered(box));
  EXPECT_NEAR(0, box[0].DistanceTo({1, 1, 1}) + box[7].DistanceTo({3, 3, 2.5f}), 1e-5);
  VisFilterContext context;
  // A point 8e-6 outside a plane still counts as kept, one 1e-4 outside does not, so the tolerance
  // lies between the two.
  EXPECT_EQ(VisFilterResult_Kept, letter->IsPointFiltered({0.999992, 1, 1, 1}, context));
  EXPECT_EQ(VisFilterResult_Filtered, letter->IsPointFiltered({0.9999, 1, 1, 1}, context));
}

// The triangles are also held flat, as plain x and y, for GEOS. The scissor gets the same ones
// shifted and tilted, and since areas are measured along z, the two can be compared directly.
class ScissorAreas : public testing::Test {
 protected:
  ~ScissorAreas() override { GEOS_finish_r(geos); }

  GEOSGeometry* MakePolygon(const Floats& points) {
    std::vector<double> ring(points.begin(), points.end());
    // GEOS wants rings closed, so the first point is repeated at the end. The ring takes over the
    // sequence and the polygon the ring, which leaves only the polygon to be destroyed.
    ring.insert(ring.end(), points.begin(), points.begin() + 2);
    GEOSCoordSequence* const sequence =
        GEOSCoordSeq_copyFromBuffer_r(geos, ring.data(), ring.size() / 2, 0, 0);
    return GEOSGeom_createPolygon_r(geos, GEOSGeom_createLinearRing_r(geos, sequence), nullptr, 0);
  }
  double GetCommonArea(const Floats& first, const Floats& second) {
    GEOSGeometry *const a = MakePolygon(first), *const b = MakePolygon(second),
                        *const common = GEOSIntersection_r(geos, a, b);
    // No area is negative, so a failed computation would show as -1 and not pass for an empty
    // intersection.
    double area = -1;
    GEOSArea_r(geos, common, &area);
    for (GEOSGeometry* const geometry : {a, b, common}) GEOSGeom_destroy_r(geos, geometry);
    return area;
  }

  // The scissors lie 10 further along x, and the triangles in the plane z = x - y.
  static Held<l_QORVisScissorFilter> MakeScissor(const std::vector<int>& sizes, const Floats& points) {
    // The matrix adds 7 to x and the origin of the scissor 3, which makes the 10 by which the
    // triangles are shifted. If either were ignored, the areas would not match.
    const l_QORVisScissorFilter::Matrix toGlobal(1, 0, 0, 7, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1);
    return Held<l_QORVisScissorFilter>(l_QORVisScissorFilter::Create_MT(
        static_cast<int>(sizes.size()), sizes.data(), points.data(), {3, 0, 0}, X, Y, {}, toGlobal));
  }
  // With corners on a grid, so that many touch the boundary.
  Floats MakeTriangle(VisPrimitiveContainer& placed) {
    Floats flat;
    placed.Clear();
    // Gives multiples of a quarter from -3 to 3, which floats hold exactly.
    for (int i = 0; i < 6; ++i) flat.push_back(static_cast<int>(random() % 25) / 4.f - 3);
    for (int i = 0; i < 6; i += 2)
      placed.AddPoint({flat[i] + 10, flat[i + 1], flat[i] + 10 - flat[i + 1], 1});
    // A triangle without area is thrown away and another one drawn. The inner call clears the
    // container and fills it again, so what is returned matches what it holds.
    return GetArea(placed, 3) == 0 ? MakeTriangle(placed) : flat;
  }
  // Of polygons with so many corners each, seen along z.
  static double GetArea(const VisPrimitiveContainer& polygons, unsigned corners) {
    // Each polygon has its area taken by the shoelace formula and made positive before it is
    // added, so the winding does not matter, and pieces that overlap are counted twice and
    // noticed. An empty container gives 0, even with 0 corners.
    double area = 0;
    for (unsigned first = 0; first < polygons.GetNumPoints(); first += corners) {
      double own = 0;
      for (unsigned i = 0; i < corners; ++i) {
        const Point4 &a = polygons.GetPoint(first + i), &b = polygons.GetPoint(first + (i + 1) % corners);
        own += (a.x * b.y - a.y * b.x) / 2;
        // The filter makes new corners where it cuts, and these have to stay in the tilted plane
        // of the triangle.
        EXPECT_NEAR(a.x - a.y, a.z, 1e-6);
      }
      area += std::fabs(own);
    }
    return area;
  }
  static Floats MakeRing(int count, auto&& radius) {
    Floats points;
    for (int i = 0; i < count; ++i) {
      // Corners start half a step from the x axis. With 4 of them the first is at 45 degrees, and
      // with 256 at pi / 256.
      const double angle = (2 * i + 1) * QORPI / count, r = radius(i);
      points.insert(points.end(), {float(r * std::cos(angle)), float(r * std::sin(angle))});
    }
    return points;
  }

  const GEOSContextHandle_t geos = GEOS_init_r();
  // The seed is fixed and each test gets a fixture of its own, so a failing triangle comes up
  // again under the same number in the next run.
  std::mt19937 random{7};
  VisFilterContext context;
};

TEST_F(ScissorAreas, ConcavePolygonsAndHolesKeepWhatGEOSFinds) {
  // The star has seven spikes, between radius 1 and 2.5. The corners of the hole are about 0.71
  // from the middle, so it lies wholly within the star and its share can simply be subtracted.
  const Floats star = MakeRing(14, [](int i) { return i % 2 ? 2.5 : 1; }),
               hole{0.5, 0.5, 0.5, -0.5, -0.5, -0.5, -0.5, 0.5};
  Floats both = star;
  both.insert(both.end(), hole.begin(), hole.end());
  // The sizes tell where the joint list of points is divided: 14 corners for the star, then 4 for
  // the hole.
  const auto starWithHole = MakeScissor({14, 4}, both), lShape = MakeScissor({6}, LShape);
  for (int i = 0; i < 1000; ++i) {
    VisPrimitiveContainer triangle, inStar, inL;
    const Floats flat = MakeTriangle(triangle);
    starWithHole->IsPolygonFiltered(triangle, inStar, context);
    lShape->IsPolygonFiltered(triangle, inL, context);
    // What is kept comes as separate triangles, hence the 3 corners.
    ASSERT_NEAR(GetCommonArea(flat, star) - GetCommonArea(flat, hole), GetArea(inStar, 3), 1e-9) << i;
    ASSERT_NEAR(GetCommonArea(flat, LShape), GetArea(inL, 3), 1e-9) << i;
  }
}

TEST_F(ScissorAreas, ACircleLeavesOnePolygon) {
  for (const float radius : {0.25f, 2.f}) {
    const Floats disc = MakeRing(256, [=](int) { return radius; });
    const auto scissor = MakeScissor({256}, disc);
    // Tells the scissor that its corners lie on a circle. The last number is the angle of the
    // first corner, as MakeRing places it.
    scissor->SetCircularBoundary(radius, 0, 0, QORPI / 256);
    for (int i = 0; i < 1000; ++i) {
      VisPrimitiveContainer triangle, kept;
      const Floats flat = MakeTriangle(triangle);
      // When the whole triangle is kept, the answer alone says so, and the triangle itself is
      // measured in place of the output.
      if (scissor->IsPolygonFiltered(triangle, kept, context) == VisFilterResult_Kept) kept = triangle;
      // All points are read as a single polygon, so several pieces would give a wrong area. A ring
      // of 256 corners has about 3e-4 of the squared radius less area than its circle, which is
      // within the 1e-3 allowed.
      ASSERT_NEAR(GetCommonArea(flat, disc), GetArea(kept, kept.GetNumPoints()), 1e-3 * radius * radius) << i;
    }
  }
}

TEST(Scissors, ACircleOfAnySizeIsRoundAndItsPolygonBounded) {
  // The number of corners has bounds at both ends: a huge radius stops at 4096 and a tiny one at
  // 70. A radius that is not a number leaves 3.
  for (const auto& [radius, count] : {std::pair(1e30f, 4096), {0.03f, 70}, {1e-9f, 70}, {NAN, 3}}) {
    QORStreamer out;
    // The circle is written out and read back as a polygon, since the polygon can tell its number
    // of corners. The reader gets the version of the writer, as the layout depends on it.
    Held<QORVisFilter>(Circle(0, 0, radius))->Stream(out, 0);
    QORStreamer in(out.GetBuffer(), out.GetLength(), out.GetCurrentVersion());
    const Held<QORVisPolygonalScissorFilter> polygon(
        QORVisPolygonalScissorFilter::Create(0, nullptr, {}, X, Y, {}));
    polygon->UnStream(in);
    int found;
    QORMathPointf origin;
    QORMathDirectionf u, v;
    polygon->GetPolygonAndPlane(&found, nullptr, origin, u, v, nullptr);
    EXPECT_EQ(count, found) << radius;
  }
}

TEST(Scissors, RecordsKeepTheirLayoutAndDamagedOnesAreRefused) {
  constexpr int Old = 210021599, New = 210021600;
  // Writes a record by hand, lets a filter read it and write it again in the same version. True
  // means that it was accepted and came back unchanged.
  const auto read = [](int version, int count, const Floats& words) {
    QORStreamer out;
    out.SetCurrentVersion(version);
    for (int i = 0; i < 2; ++i) out.WriteBoolean(false);
    out.WriteInt(count);
    out.WriteFloat(words.data(), static_cast<int>(words.size()));
    QORStreamer in(out.GetBuffer(), out.GetLength(), version), again;
    const Held<QORVisFilter> filter(Scissor({}));
    filter->UnStream(in);
    again.SetCurrentVersion(version);
    filter->Stream(again, 0);
    // The first two bytes are the two booleans. They are left out, because what the filter writes
    // before the polygons need not match them.
    const std::string tail(out.GetBuffer() + 2, out.GetLength() - 2);
    return !in.IsCorrupted() && std::string(again.GetBuffer(), again.GetLength()).ends_with(tail);
  };
  EXPECT_TRUE(read(Old, 2, {-2, 1, 2, 3, 4}));
  // In the new layout the count is that of all floats after it. These 7 tell of 2 polygons with 1
  // corner each, at (1, 2) and (3, 4).
  EXPECT_TRUE(read(New, 7, {2, 1, 1, 1, 2, 3, 4}));
  EXPECT_FALSE(read(Old, 2000000000, {2, 1, 2, 3, 4}));
  // One polygon of 3 corners has only two given, 9 polygons do not fit into 6 floats, NAN is no
  // count, and sizes can be neither negative nor broken.
  for (const Floats& words :
       {Floats{1, 3, 1, 2, 3, 4}, {9, 1, 1, 1, 1, 1}, {NAN, 2, 1, 2, 3, 4}, {2, -1, 2.5f, 0, 0, 0}})
    EXPECT_FALSE(read(New, 6, words)) << words[0];
}

TEST(Scissors, PictureAndPicksAgreeAlsoAfterAFile) {
  // A quarter turn, shrunk to 0.8 and shifted by -1 in x: (x, y) goes to (-0.8y - 1, 0.8x). The
  // pixel (70, 55) is at (-0.6, 0.4), which comes from (0.5, -0.5), within the L.
  const QOR4x4Matrix left(QORMathVector(0, 0.8, 0), {-0.8, 0, 0}, {0, 0, 1}, {-1, 0, 0});
  unsigned char shown[1024] = {};
  // This green square lies nearer to the eye than the rest and would cover it all, and be picked
  // too, if its hidden layer were not filtered.
  QOR3DRep* const onHiddenLayer = MakeSquare(0, 0, 1, 3, 0x00FF00FF);
  onHiddenLayer->SetLayerNumber(3);
  QOR3DBagRep* const scene = MakeBag(QOR4x4Matrix(), Cut(Scissor(LShape), Sheet(), left));
  scene->AddChild(*Cut(Circle(1, 0, 0.7f), Sheet()));
  scene->AddChild(*Cut(QORVisLayerFilter::Create(shown, QORVisFilterReference), onHiddenLayer));
  Stage stage, copy;
  stage.Add(scene);
  stage.Draw();
  for (const auto& [x, y, isKept] : {std::tuple(30, 55, false),
                                     {70, 55, true},
                                     {30, 95, true},
                                     {70, 95, true},
                                     {100, 75, false},
                                     {150, 75, true},
                                     {150, 35, false}}) {
    QORPickPathList hits;
    // Picks within a single pixel, the same one whose colour is read, so that both answers are
    // about the same place.
    QORPickingRender render(stage.GetSupport(), x, y, 1, 1, hits);
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    EXPECT_EQ(isKept ? Red : Black, stage.At(x, y)) << x << " " << y;
    EXPECT_EQ(isKept, hits.GetPathCount() != 0) << x << " " << y;
  }
  const TemporaryDirectory directory;
  ASSERT_EQ(0, QORWriteQmv(scene, directory.Path("cuts").c_str(), {}, nullptr, 0));
  QORRep* const read = QORReadQmv(directory.Path("cuts").c_str(), {}, QORQMVCompoundStorage);
  ASSERT_TRUE(read);
  copy.Add(static_cast<QOR3DRep*>(read));
  copy.Draw();
  // The scene read from the file is drawn on a stage of its own, and the whole picture has to be
  // the same, filters included.
  EXPECT_TRUE(stage.GetPixels() == copy.GetPixels());
}

TEST(Cuts, ACopyOfAClippingFilterOutlivesTheOriginal) {
  Held<QORVisClippingFilter> original(Planes({{0, 0, 0, 1, 0, 0}}));
  // Switched on before the copy is made, so the copy is taken from a filter that has this state
  // too.
  original->ActivateCappingPicking();
  Stage stage;
  stage.Add(Cut(new QORVisClippingFilter(*original), Sheet()));
  // The original goes before the picking, so the copy has to work without it. The plane keeps
  // positive x, which is right of column 100.
  original.reset();
  for (const int x : {50, 150}) {
    QORPickPathList hits;
    QORPickingRender render(stage.GetSupport(), x, 70, 1, 1, hits);
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    EXPECT_EQ(x > 100, hits.GetPathCount() != 0);
  }
}

TEST(HLRClippingVolumes, TellWhereARepIs) {
  using Volume = QORVisHLRClippingVolume;
  Stage stage;
  QOR3DRep* const rep = MakeSquare(0, 0, 0, 0.1f, Red);
  // The corners of the square are 0.14 from its middle, so the sphere just holds them. It decides
  // the cases below: at y = 0.05 it crosses the edge of the L at y = 0, while at y = 0.5 it is
  // clear of it.
  rep->SetBoundingElement({{}, 0.15f});
  stage.Add(rep);
  list<QORMathPlane> planes;
  planes.AppendItem(new QORMathPlane(QORMathPoint(0, 0, 0), QORMathVector(-1, 0, 0)));
  planes.AppendItem(new QORMathPlane(QORMathPoint(0, 0, 0), QORMathVector(0, 1, 0)));
  const QOR3DBoundingSphere sphere({}, 2);
  const Held<Volume> byPlanes(new QORVisHLRClippingVolumeByPlanes(planes, sphere, nullptr));
  const Held<QORVisHLRClippingVolumeBy2DProfile> byProfile(
      new QORVisHLRClippingVolumeBy2DProfile(6, LShape.data(), QOR4x4Matrix(), sphere, stage.GetViewpoint()));
  for (const auto& [x, y, inPlanes, inProfile] : {std::tuple(-0.5f, 0.5f, Volume::Inside, Volume::Inside),
                                                  {0.5f, 0.5f, Volume::Outside, Volume::Outside},
                                                  {0.5f, 0.05f, Volume::Outside, Volume::AcrossOrUnknown},
                                                  {-0.5f, 0, Volume::AcrossOrUnknown, Volume::Inside}}) {
    const QOR4x4Matrix matrix(QORMathVectorf(x, y, 0));
    // Starts with a value that is none of the expected places, so a call that set nothing would
    // not pass by chance.
    int place = -1;
    byPlanes->Visibility(rep, &matrix, place);
    EXPECT_EQ(inPlanes, place) << x << " " << y;
    byProfile->Visibility(rep, &matrix, place);
    EXPECT_EQ(inProfile, place) << x << " " << y;
  }
  float* vertices;
  int count;
  ASSERT_EQ(S_OK, byProfile->ComputeVertex(vertices, count));
  // The corners come in two rows, one at z = 2 and then one at -2, as far as the sphere reaches.
  // The second corner of the L starts at float 3 in the first row and count corners later in the
  // second.
  EXPECT_EQ(QORMathPointf(1, -1, 2), QORMathPointf(vertices + 3));
  EXPECT_EQ(QORMathPointf(1, -1, -2), QORMathPointf(vertices + 3 * count + 3));
  // The vertices belong to the caller and have to be released with free.
  free(vertices);

  // In perspective the profile widens from the eye, and decides nothing.
  Stage perspective(QORProjectionPerspective);
  const Held<QORVisHLRClippingVolumeBy2DProfile> fromEye(new QORVisHLRClippingVolumeBy2DProfile(
      6, LShape.data(), QOR4x4Matrix(), sphere, perspective.GetViewpoint()));
  int place = -1;
  EXPECT_TRUE(fromEye->Visibility(rep, nullptr, place) == S_OK && place == Volume::AcrossOrUnknown);
  ASSERT_EQ(S_OK, fromEye->ComputeVertex(vertices, count));
  for (const int z : {2, -2}) {
    // By similar triangles the profile shrinks towards the eye and grows away from it. With the
    // eye at z = 10, for example, it would be 0.8 of its size at z = 2 and 1.2 at z = -2.
    const double part = 1 - z / double{perspective.GetViewpoint().GetOrigin().z};
    EXPECT_LT(QORMathPoint(vertices + (z > 0 ? 3 : 3 * count + 3)).DistanceTo(QORMathPoint(part, -part, z)),
              1e-5);
  }
  free(vertices);

  QORVisFilter* filter;
  QOR3DBoundingSphere same;
  // The volume makes a filter that keeps the same region, and Cut takes over the reference. The
  // planes leave the upper left quarter, so only the first of the three pixels is red.
  byPlanes->ComputeEquivalentFilter(filter, same);
  stage.Add(Cut(filter, Sheet()));
  stage.Draw();
  EXPECT_EQ((std::array{Red, Black, Black}),
            (std::array{stage.At(50, 40), stage.At(150, 40), stage.At(50, 110)}));

  const QOR4x4Matrix halved({0.5f, 0, 0}, {0, 0.5f, 0}, {0, 0, 0.5f}, QORMathVectorf());
  Stage small;
  // The volume is gone at the end of this statement, before the drawing, so the filter has to
  // stand on its own.
  Held<Volume>(new QORVisHLRClippingVolumeBy2DProfile(6, LShape.data(), halved, sphere, small.GetViewpoint()))
      ->ComputeEquivalentFilter(filter, same);
  small.Add(Cut(filter, Sheet()));
  small.Draw();
  // The second pixel is at about (-0.76, 0.26), which the L would cover in full size but not at
  // half. It shows that the scale of the matrix reached the filter.
  EXPECT_EQ((std::array{Red, Black}), (std::array{small.At(88, 62), small.At(62, 62)}));
}

}  // namespace
