/*
 * Measures scenes by drawing them into bounding renders and compares the boxes with ones worked
 * out by hand or from the vertices. RandomTree builds a scene along with the points it should
 * cover, and SlantLetter stands in for a filter that cuts by a plane. A render gathers everything
 * drawn into it until Reset, so tests that reuse the render of the fixture have to reset it
 * between unrelated scenes. Further tests cover sheets, texts and pictures sized in pixels,
 * oriented boxes, and bounding spheres.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <optional>
#include <random>

#include "Image/QORPixelImage.h"
#include "Math/QORMathTransformation.h"
#include "System/QORRunOnThreads.h"
#include "System/QORUnicodeString.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "bounds/QOR3DBoundingBoxRep.h"
#include "bounds/QOR3DBoundingElementRender.h"
#include "bounds/QOR3DOrientedBoundingBoxRender.h"
#include "clouds/QOR3DPointCloudRep.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/QORVisFilter.h"
#include "filters/QORVisPolygonalScissorFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR3x3Matrix.h"
#include "graph/QORRepPath.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QORVizVoxelRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "sections/QORVisClippingProfile.h"
#include "shapes/QOR3DCylinderGP.h"
#include "shapes/QOR3DTorusRep.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/UVCylinder.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

using Render = QOR3DBoundingBoxRender;
using Points = std::vector<QORMathPointf>;

// Reps are ended by Destroy and not by delete. A Scene holds the root alone; the reps below it are
// left to their bags.
struct Destroyer {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
using Scene = std::unique_ptr<QOR3DRep, Destroyer>;

// Makes one strip with a single normal for all vertices. The primitive wants offsets into the
// coordinates, so vertex 4 becomes 12. Positions and normal must be copied because both arrays end
// before the primitive does. There must be at least one point.
QOR3DFaceGP* MakeFace(const Points& points, const std::vector<int>& strip) {
  const float normal[] = {0, 0, 1};
  std::vector<int> offsets;
  for (const int vertex : strip) offsets.push_back(3 * vertex);
  const int length = static_cast<int>(strip.size());
  return new QOR3DFaceGP(&points[0].x, 3 * static_cast<int>(points.size()), normal, 3, nullptr, 0,
                         offsets.data(), 1, &length, nullptr, 0, nullptr, nullptr, 0,
                         QORCopyPositions | QORCopyNormals, nullptr, nullptr);
}

// From the origin to this corner.
QOR3DCustomRep* MakeBrick(float x, float y, float z) {
  Points corners;
  // The bits of i choose the corner: 4 for x, 2 for y, 1 for z. So corner 6 is (x, y, 0), and the
  // 14 entries of the strip below make the 12 triangles of the six sides.
  for (int i = 0; i < 8; ++i) corners.emplace_back(i & 4 ? x : 0, i & 2 ? y : 0, i & 1 ? z : 0);
  return MakeRep(MakeFace(corners, {3, 7, 1, 5, 4, 7, 6, 3, 2, 1, 0, 4, 2, 6}), FaceLook(0xFF0000FF));
}

QOR4x4Matrix Move(float x, float y, float z) {
  return QOR4x4Matrix(QORMathVectorf(x, y, z));
}

QOR4x4Matrix Turn(float x, float y, float z) {
  return {QORMathVectorf(x, y, z), QORMathPointf()};
}

QOR4x4Matrix Axes(const QORMathVector& u, const QORMathVector& v, const QORMathVector& w) {
  return {u, v, w, QORMathVector()};
}

// With is3D the box is compared that leaves out polylines and markers. A failed ASSERT leaves this
// function only, and the calling test goes on.
void ExpectBox(const Render& render, const QORExtent& expected, bool is3D = false) {
  QORMathPointf min, max;
  ASSERT_EQ(is3D ? render.GetBoundingBox3D(min, max) : render.GetBoundingBox(min, max), S_OK);
  // The tolerance grows with the distance of the corners from the origin, as the error of floats
  // does. For a box from the origin to (1, 2, 3) it is about 3.7e-6.
  const double tolerance = 1e-6 * (expected.min.DistanceTo({}) + expected.max.DistanceTo({}));
  for (int c = 0; c < 3; ++c) {
    EXPECT_NEAR(min[c], expected.min[c], tolerance) << c;
    EXPECT_NEAR(max[c], expected.max[c], tolerance) << c;
  }
}

// A random tree, and all its vertices as its root sees them.
class RandomTree {
 public:
  // The points are given in the frame of the parent, so the matrix of the rep itself is already
  // applied. Solid points count in both boxes, thin ones in the wider box alone.
  struct Node {
    QOR3DRep* rep;
    std::vector<QORMathPoint> solid, thin;
  };
  // The seed names a failing tree. Some random numbers are drawn as function arguments, whose
  // order of evaluation is left to the compiler, so another compiler may build another tree from
  // the same seed.
  explicit RandomTree(unsigned seed) : _random(seed) {}

  // Gives a leaf at depth 0, otherwise a bag with four children: three new nodes, and the first of
  // them once more inside a bag of its own.
  Node Make(int depth) {
    if (depth == 0) return MakeLeaf();
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    const QOR4x4Matrix matrix = MakeMatrix();
    bag->SetMatrix(matrix);
    Node node{bag, {}, {}};
    const auto add = [&](QOR3DRep* rep, const Node& content, const QOR4x4Matrix& way) {
      bag->AddChild(rep);
      for (const QORMathPoint& point : content.solid) node.solid.push_back(way * point);
      for (const QORMathPoint& point : content.thin) node.thin.push_back(way * point);
    };
    for (int i = 0; i < 3; ++i) {
      const Node child = Make(depth - 1);
      add(child.rep, child, matrix);
      if (i != 0) continue;
      // The same rep now hangs in two places under different matrices, so a box remembered for one
      // place would be wrong at the other. In a product of these matrices the left one acts first,
      // hence the inner matrix stands before that of the bag.
      const QOR4x4Matrix again = MakeMatrix();
      add(MakeBag(again, child.rep), child, again * matrix);
    }
    return node;
  }

 private:
  float Any() { return std::uniform_real_distribution<float>(-2, 2)(_random); }

  QOR4x4Matrix MakeMatrix() {
    // No change, a turn, a turn so small that it is easily taken for none, a mirror, a shear, and
    // an uneven scaling whose factors may be negative. Half of the results are moved as well.
    const QOR4x4Matrix kinds[] = {{},
                                  Turn(Any(), Any(), Any()),
                                  Turn(0, 0, 1e-4f),
                                  Axes({1, 0, 0}, {0, -1, 0}, {0, 0, 1}),
                                  Axes({1, 0, 0}, {Any(), 1, 0}, {0, 0, 1}),
                                  Axes({Any(), 0, 0}, {0, Any(), 0}, {0, 0, 3})};
    const QOR4x4Matrix& matrix = kinds[_random() % std::size(kinds)];
    return _random() % 2 ? matrix : matrix * Move(Any(), Any(), Any());
  }

  // Five random points serve every kind of leaf. Polylines and markers are thin, the rest is
  // solid, and faces come up in two of six cases.
  Node MakeLeaf() {
    Points p(5);
    for (QORMathPointf& point : p) point = {Any(), Any(), Any()};
    const QORGraphicAttributeSet look = FaceLook(0xFF0000FF);
    switch (_random() % 6) {
      case 0:
        return {MakeRep(new QOR3DPolylineGP(&p[0].x, 5, QORCopyPoints), look), {}, {p.begin(), p.end()}};
      case 1:
        return {MakeRep(new QOR3DMarkerGP(&p[0].x, 5, CROSS, QORCopyPoints), look), {}, {p.begin(), p.end()}};
      case 2: {
        const unsigned indices[] = {3, 1};
        // Indexed lines count as solid, unlike polylines. The indices name points 1 and 3, so the
        // other three must not widen the box.
        return {MakeRep(new QOR3DIndexedLineGP(&p[0].x, 5, 2, indices, 1, QORLineOpen, QORCopyPoints), look),
                {p[1], p[3]},
                {}};
      }
      case 3: {
        const float base[] = {0, 0, 0};
        auto* const cylinder = new QOR3DCylinderGP(base, &p[0].x, 1, 0.1f);
        float *ring, *normals, axis[3], unitAxis[3];
        int count;
        // The expected points come from the ring that the primitive itself uses, not from an ideal
        // circle, which would reach further than the corners of the mesh.
        cylinder->Get(&ring, &count, &normals, axis, unitAxis);
        Node node{MakeRep(cylinder, look), {}, {}};
        // Each ring point is taken twice, for even i as it is and for odd i moved along the axis
        // to the other end.
        for (int i = 0; i < 2 * count; ++i)
          node.solid.push_back(QORMathPoint(ring + i / 2 * 3) + QORMathVector(axis) * (i % 2));
        return node;
      }
      default:
        return {MakeRep(MakeFace(p, {0, 1, 2, 3, 4}), look), {p.begin(), p.end()}, {}};
    }
  }

  std::mt19937 _random;
};

// Keeps x + y + z <= 0.5 in the frame of the box. A plain one cuts no polygons and judges no boxes.
class SlantLetter : public l_QORVisFilter {
 public:
  explicit SlantLetter(bool isPlain) : _isPlain(isPlain) {}
  // The cast holds for bounding box renders alone, so this filter must not be pushed to a render
  // of another kind.
  void Push(QORRepRender& render, QORVisFiltersStack&) override {
    static_cast<Render&>(render).AddScissor(this);
  }
  void Pop(QORRepRender& render, QORVisFiltersStack&) override {
    static_cast<Render&>(render).RemoveScissor(this);
  }

  using l_QORVisFilter::IsLineFiltered;
  using l_QORVisFilter::IsPointFiltered;
  using l_QORVisFilter::IsPolygonFiltered;
  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  // A result other than 0 means that the point is cut away. A point exactly on the plane stays.
  int IsPointFiltered(const QORMathPointf& point, QORRender& render) override {
    return Side(point, render) > 0;
  }
  // Gives 1 for a line that is cut away and 0 for one that is kept whole. If the plane crosses the
  // line, one piece of two points is handed over, from the kept end to the crossing.
  int IsLineFiltered(const QORMathPointf& a, const QORMathPointf& b, QORRender& render,
                     QORMathPointf*& pieces, int& count) override {
    const float here = Side(a, render), there = Side(b, render);
    if ((here > 0) == (there > 0)) return here > 0;
    Vis3DFloatBuffer kept;
    kept.AddPoint(here > 0 ? b : a);
    // From (0, -1, 0) to (1, -1, 3) the sides are -1.5 and 2.5, so the crossing lies at -1.5 / -4
    // = 0.375 of the way, at z = 1.125.
    kept.AddPoint(a + (b - a) * (here / (here - there)));
    count = 1;
    return HandOver(kept, pieces);
  }
  // The corners are cut as they come, without the current matrix, whereas points and lines go
  // through it in Side. What is left is handed over as separate triangles of three points each; if
  // nothing is left, the count is 0 and the result is still a cut.
  int IsTriangleFiltered(const QORMathPointf& a, const QORMathPointf& b, const QORMathPointf& c, QORRender&,
                         QORMathPointf*& pieces, int& count) override {
    Vis3DOptimizedPolygon polygon;
    for (const QORMathPointf& corner : {a, b, c}) polygon.AddPoint(corner);
    polygon.Cut(Plane);
    Vis3DFloatBuffer kept;
    polygon.GetTriangles(kept);
    count = static_cast<int>(kept.GetNumPoints() / 3);
    return HandOver(kept, pieces);
  }
  // The cut polygon is written to out even if the answer is that nothing was decided.
  int IsPolygonFiltered(const Vis3DOptimizedPolygon& in, Vis3DOptimizedPolygon& out, QORRender&) override {
    (out = in).Cut(Plane);
    return _isPlain ? VisFilterResult_Undecided : VisFilterResult_Cut;
  }
  // The kept region is a half space, so eight corners decide for the whole box: none beyond the
  // plane keeps it, all eight drop it. A brick from x = 5 to 6 has every sum at 5 or more and is
  // dropped without a look at its faces.
  VisFilterResult IsBoxFiltered(const QORMathPointf* box) override {
    const auto cut =
        std::count_if(box, box + 8, [](const QORMathPointf& p) { return p.x + p.y + p.z > 0.5f; });
    return _isPlain   ? VisFilterResult_Undecided
           : cut == 0 ? VisFilterResult_Kept
           : cut == 8 ? VisFilterResult_Filtered
                      : VisFilterResult_Cut;
  }

 private:
  // Holds the coefficients of x + y + z - 0.5, the same expression that Side computes; both must
  // change together. The positive side is cut away.
  static constexpr Vis3DPlane Plane{1, 1, 1, -0.5};
  static float Side(const QORMathPointf& local, QORRender& render) {
    QOR4x4Matrix matrix;
    render.GetCurrentMatrix(matrix);
    const QORMathPointf p = matrix * local;
    return p.x + p.y + p.z - 0.5f;
  }
  // The buffer ends with the calling method, so its points are copied to a malloc'ed block, which
  // this class does not keep.
  static int HandOver(const Vis3DFloatBuffer& kept, QORMathPointf*& pieces) {
    pieces = static_cast<QORMathPointf*>(std::malloc(kept.GetSize() * sizeof(float)));
    std::ranges::copy(kept, pieces);
    return VisFilterResult_Cut;
  }
  bool _isPlain;
};

struct SlantFilter : QORVisFilter {
  explicit SlantFilter(bool isPlain) : QORVisFilter(new SlantLetter(isPlain)) {}
};

class BoundingBox : public testing::Test {
 protected:
  // Must stay before the render, which takes the support in its initializer: members are
  // initialized in the order of their declaration.
  const Held<QORSupport> support{new QORSupport(100, 100, nullptr)};
  Render render{*support, {}, Render::BoxAndBox3D, false};
};

TEST_F(BoundingBox, IsThatOfAllVerticesInEveryModeAndFrame) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    SCOPED_TRACE(seed);
    RandomTree trees(seed);
    const RandomTree::Node first = trees.Make(3), second = trees.Make(seed % 3);
    const Scene scenes[] = {Scene(first.rep), Scene(second.rep)};
    const QORMathTransformation frame =
        seed % 2 ? QORMathTransformation({1, 2, 3}, QORMathDirection(1, 2, 0), 1) : QORMathTransformation();
    // The render measures along the axes of the frame, so the expected points are brought into it
    // by the inverse.
    QORMathTransformation toFrame;
    frame.GetInverse(toFrame);
    QORExtent all, solid;
    for (const RandomTree::Node* node : {&first, &second}) {
      for (const QORMathPoint& point : node->solid) solid.Add(toFrame * point);
      for (const QORMathPoint& point : node->thin) all.Add(toFrame * point);
    }
    // The wide box covers the solid points too, so they are added to the thin ones after both
    // trees are gathered.
    all.Add(solid);
    render.SetMatrix(frame);
    for (const int mode : {Render::OnePass, Render::TwoPasses}) {
      render.SetOptimizationMode(mode);
      // The loop and the comparisons below rely on the order of the enumerators: the two that give
      // a box come first, the three axes follow one another, and NoBound is last.
      for (int constraint = Render::BoxAndBox3D; constraint <= Render::NoBound; ++constraint) {
        render.SetConstraint(constraint);
        for (const Scene& scene : scenes) scene->Draw(render, 0);
        if (constraint <= Render::BoxOnly) ExpectBox(render, all);
        if (constraint == Render::BoxAndBox3D) ExpectBox(render, solid, true);
        QORMathPointf min, max;
        EXPECT_EQ(render.GetBoundingBox(min, max) == S_OK, constraint <= Render::BoxOnly);
        EXPECT_EQ(render.GetBoundingBox3D(min, max) == S_OK, constraint == Render::BoxAndBox3D);
        double least;
        const bool isAxis = constraint >= Render::MinAlongX && constraint <= Render::MinAlongZ;
        EXPECT_EQ(render.GetBoundingBoxMinAlongAxis(least) == S_OK, isAxis);
        // When no axis is asked for the call fails, but it must still write 0, as the variable is
        // not initialized. Otherwise the distance from MinAlongX gives the coordinate to compare.
        EXPECT_NEAR(least, isAxis ? all.min[constraint - Render::MinAlongX] : 0, 1e-4);
      }
    }
  }
}

// The primitives are so large that workers measure them.
TEST_F(BoundingBox, IsTheSameForRendersThatShareASceneAndTheWorkers) {
  constexpr int PointCount = 300, PartCount = 40;
  Points points;
  std::vector<int> strip;
  for (int i = 0; i < PointCount; ++i) {
    strip.push_back(i);
    points.emplace_back(i % 2, i / 2, i % 5);
  }
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  const Scene scene(bag);
  for (int i = 0; i < PartCount; ++i)
    bag->AddChild(MakeBag(Move(0, 0, i), MakeRep(MakeFace(points, strip), {})));
  // The scene is shared by the four threads, while each has a render of its own.
  QORRunOnThreads(4, [&] {
    Render own{*support, {}, Render::BoxAndBox3D, false};
    for (const int mode : {Render::OnePass, Render::OnePassWithThreads, Render::TwoPassesWithThreads}) {
      own.SetOptimizationMode(mode);
      scene->Draw(own, 0);
      // The strip covers y from 0 to 300 / 2 - 1 = 149 and z from 0 to 4, and the last of the 40
      // parts is moved by 39, so z ends at 43. The render is not reset between the modes, as each
      // must give the same box.
      ExpectBox(own, {{0, 0, 0}, {1, PointCount / 2 - 1, 4 + PartCount - 1}}, true);
    }
  });
}

TEST_F(BoundingBox, IsThatOfWhatFiltersKeep) {
  for (const bool isPlain : {false, true}) {
    for (const int mode : {Render::OnePass, Render::TwoPasses}) {
      QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
      const Scene scene(bag);
      // This reference goes at the end of the statement, so from then on the filter lives by the
      // reference of the bag.
      bag->AddFilter(Held<QORVisFilter>(new SlantFilter(isPlain)).get());
      // The matrix halves the brick and swaps x and y, so a filter that forgot the matrix would
      // cut it at the wrong place.
      bag->AddChild(MakeBag(Axes({0, 0.5, 0}, {0.5, 0, 0}, {0, 0, 0.5}), MakeBrick(2, 2, 2)));
      bag->AddChild(MakeBag(Move(5, 0, 0), MakeBrick(1, 1, 1)));
      const float line[] = {-1, -1, 0, 0, -1, 3}, markers[] = {0, 0, -3, 0, 4, 0};
      bag->AddChild(MakeBag(Move(1, 0, 0), MakeRep(new QOR3DPolylineGP(line, 2, QORCopyPoints), {})));
      bag->AddChild(MakeRep(new QOR3DMarkerGP(markers, 2, CROSS, QORCopyPoints), {}));
      render.SetOptimizationMode(mode);
      for (const bool applies : {true, false}) {
        render.Reset();
        render.SetFiltersApply(applies);
        bag->Draw(render, 0);
        // Cut, the first brick reaches 0.5 along each axis and the second is gone. Uncut, the
        // second ends at x = 5 + 1.
        ExpectBox(render, {{0, 0, 0}, applies ? QORMathPoint(0.5, 0.5, 0.5) : QORMathPoint(6, 1, 1)}, true);
        // The marker at z = -3 stays and the one at y = 4 goes. The line is cut at z = 1.125, and
        // without the filter it reaches z = 3.
        ExpectBox(render, {{0, -1, -3}, applies ? QORMathPoint(0.5, 0.5, 1.125) : QORMathPoint(6, 4, 3)});
      }
    }
  }
}

// Of a face and a line whose ends are all cut away, walls keep the middle.
TEST(BoundingBoxOfSections, EndsAtTheirWalls) {
  // Below z = 5 the walls enclose the strip from x = -1 to 1. Both ends of the line, at x = -4 and
  // 4, lie outside, so testing the end points alone would lose the part in between.
  const float wall[] = {-9, 0, -5, -1, 0, -5, -1, 0, 5, 1, 0, 5, 1, 0, -5, 9, 0, -5},
              line[] = {-4, 0, 1, 4, 0, 1};
  const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0, 1, 0}, -1));
  profile->SetPolygon(6, wall);
  const Held<QORVisClippingSectionsFilter> sections(QORVisClippingSectionsFilter::Create());
  sections->AddClippingGeom(profile.get());
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(sections.get());
  bag->AddChild(*MakeSquare(0, 0, 0, 4, 0xFF0000FF));
  bag->AddChild(*MakeRep(new QOR3DLineGP(line, 2, 1, 1), LineLook(0xFF0000FF)));
  Stage stage;
  stage.Add(bag);
  QORMathPoint low, high;
  ASSERT_EQ(stage.MeasureBox(*bag, low, high), S_OK);
  EXPECT_LT(low.DistanceTo({-1, -4, 0}), 1e-5);
  EXPECT_LT(high.DistanceTo({1, 4, 1}), 1e-5);
}

// Walls are endless one way, and narrow the other.
TEST(BoundingBoxOfSections, ReachesAsFarWhicheverWayItIsTurned) {
  constexpr int Corners = 12;
  std::vector<float> walls;
  for (int i = 0; i < Corners; ++i) {
    const float x = 2 * static_cast<float>(i) / (Corners - 1) - 1;
    // The corners lie on a flat parabola. Its ends are at x = -50 and 50 with y = -0.2, and its
    // lowest corners are near y = -0.66, so the walls are about a hundred times as wide as they
    // are high.
    walls.insert(walls.end(), {50 * x, 0.46f * x * x - 0.66f, 0});
  }
  const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0, 0, 1}, 1));
  profile->SetPolygon(Corners, walls.data());
  const Held<QORVisClippingSectionsFilter> sections(QORVisClippingSectionsFilter::Create());
  sections->AddClippingGeom(profile.get());
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(sections.get());
  bag->AddChild(*MakeSquare(0, 0, 0, 4, 0xFF0000FF));
  Stage stage;
  stage.Add(bag);
  const QORMathTransformation first({}, QORMathDirection(1, 2, 3), 0.7);
  // Each frame is turned about the direction to which the first one brings x. This leaves the x
  // axis of the frame where it is, so the width along it must not change.
  const QORMathDirection x(first * QORMathVector(1, 0, 0));
  std::optional<double> expected;
  for (int i = 0; i < 10; ++i) {
    Render render(stage.GetSupport(), QORMathTransformation({}, x, 0.1 * i) * first, Render::BoxOnly, false);
    render.SetFiltersApply(1);
    bag->Draw(render, 0);
    QORMathPoint low, high;
    ASSERT_EQ(render.GetBoundingBox(low, high), S_OK);
    // The first round sets the width that the other nine have to match.
    if (!expected) expected = high.x - low.x;
    EXPECT_NEAR(high.x - low.x, *expected, 1e-5) << i;
  }
}

TEST_F(BoundingBox, OneFilterCutsForSeveralThreads) {
  const float point[] = {1, 0, 0}, normal[] = {1, 0, 0};
  // All 100 bags share this one filter, and eight threads cut with it at the same time. It keeps
  // the side to which the normal points, so of each brick the part from x = 1 to 2 remains.
  const Held<QORVisFilter> filter(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, 0));
  const Scene scene(QOR3DBagRep::CreateRep());
  for (int i = 0; i < 100; ++i) {
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->SetMatrix(Move(0, i, 0));
    bag->AddFilter(filter.get());
    bag->AddChild(MakeBrick(2, 1, 1));
    scene->AddChild(*bag);
  }
  // Nobody waits for a render that has planes of its own and is at rest.
  VisClipPlaneDesc plane{};
  plane.count = 1;
  plane.points[0][0] = plane.normals[0][0] = 1;
  Render idle(*support, QORMathTransformation(), Render::BoxOnly, false);
  // The idle render is alive with its plane during all the draws below. If another render waited
  // for it, the threads would not end.
  idle.AddClippingPlanes(reinterpret_cast<float*>(&plane));
  QORRunOnThreads(8, [&] {
    for (int i = 0; i < 50; ++i) {
      Render own(*support, QORMathTransformation(), Render::BoxOnly, false);
      own.SetFiltersApply(1);
      scene->Draw(own, 0);
      // The last brick is moved by 99 and is 1 high, which gives 100.
      ExpectBox(own, {{1, 0, 0}, {2, 100, 1}});
    }
  });
}

TEST_F(BoundingBox, EnginePrimitivesAreCutRunByRun) {
  // Only what joins the first three points to the last three crosses the plane.
  const std::vector<float> points{0, 0, 0, -1, 0, 0, 0, -1, 0, 2, 0, 0, 0, 2, 0, 0, 0, 2};
  const Held<QORVisFilter> filter(new SlantFilter(false));
  const std::vector<uint16_t> twoRuns{0, 1, 2, 0xFFFF, 3, 4, 5};
  // Without a filter the points of both runs count, though not the 0xFFFF that parts them.
  render.DrawVisPrimitive(*MakeVisPrimitive(points, VisDrawType_TriangleFanRestart, twoRuns));
  ExpectBox(render, {{-1, -1, 0}, {2, 2, 2}});

  render.SetFiltersApply(1);
  render.PushFilter(filter.get());
  // If the runs were joined, the edge from (0, -1, 0) to (2, 0, 0) would cross the plane at (1,
  // -0.5, 0), and the box would reach x = 1 instead of 0.
  for (const unsigned type : {VisDrawType_LineStripRestart, VisDrawType_LineLoopRestart,
                              VisDrawType_TriangleStripRestart, VisDrawType_TriangleFanRestart}) {
    render.Reset();
    render.DrawVisPrimitive(*MakeVisPrimitive(points, type, twoRuns));
    ExpectBox(render, {{-1, -1, 0}, {0, 0, 0}});
  }
  render.Reset();
  // This triangle has corners at 2 on x and y, and the plane cuts both sides from the origin at
  // 0.5.
  render.DrawVisPrimitive(*MakeVisPrimitive(points, VisDrawType_Triangles, {0, 3, 4}));
  ExpectBox(render, {{0, 0, 0}, {0.5, 0.5, 0}});
  // The render belongs to the fixture and outlives the filter, so it must let go of it here.
  render.PopFilter(filter.get());
}

TEST_F(BoundingBox, NothingComesOfNothingNorOfDamage) {
  QORMathPointf min(1, 1, 1), max;
  Scene(MakeRep(new QOR3DFaceGP, {}))->Draw(render, 0);
  EXPECT_EQ(render.GetBoundingBox(min, max), E_FAIL);
  // A failed call clears its results: min was set to (1, 1, 1) before.
  EXPECT_EQ(min, QORMathPointf());
  for (const float damage : {NAN, INFINITY, 1e30f}) {
    render.Reset();
    // The damaged vertex and the index 1000000 must be left out, while the three other vertices
    // still count and give the box from the origin to (1, 2, 3).
    const Points points{{damage, 9, 9}, {1, 0, 0}, {0, 2, 0}, {0, 0, 3}};
    Scene(MakeRep(MakeFace(points, {0, 1, 2, 3, 1000000}), {}))->Draw(render, 0);
    // Neither brick may change the box: the first has a place that cannot be measured, and the
    // second shrinks to the origin, which is already inside.
    Scene(MakeBag(Move(damage, 0, 0), MakeBrick(1, 1, 1)))->Draw(render, 0);
    Scene(MakeBag(Axes({}, {}, {}), MakeBrick(1, 1, 1)))->Draw(render, 0);
    ExpectBox(render, {{0, 0, 0}, {1, 2, 3}});
  }
}

TEST_F(BoundingBox, CloudsAndSheetsArePlacedLikeAllElse) {
  struct Cloud : QOR3DPointCloudRep {
    // A cloud is measured by this box alone. Moved by 4, it must end at x = 5.
    QORMathBox GetBoundingBox() const override { return {{0, 0, 0}, {1, 1, 1}}; }
  };
  Scene(MakeBrick(1, 1, 1))->Draw(render, 0);
  Scene(MakeBag(Move(4, 0, 0), new Cloud))->Draw(render, 0);
  ExpectBox(render, {{0, 0, 0}, {5, 1, 1}});

  const float line[] = {0, 0, 1, 7};
  QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
  sheet->SetMatrix(QOR3x3Matrix(QORMathVector2Df(0, 1)));
  QOR2DCustomRep* const drawing =
      QOR2DCustomRep::CreateRep(new QOR2DLineGP(line, 2, QORCopyPoints, QORLineOpen), {});
  // The extent of a drawing is given by hand here, in the coordinates of the sheet: x from 0 to 1
  // and y from 0 to 7.
  drawing->SetBoundingElement(QOR2DBoundingBox(0, 1, 0, 7));
  sheet->AddChild(drawing);
  const Scene scene(QOR2DTo3DRep::CreateRep(sheet, QORMathPointf(0, 0, 2), {1, 0, 0}, {0, 1, 0}, 0));
  scene->Draw(render, 0);
  ExpectBox(render, {{0, 0, 0}, {5, 1, 1}});
  // Sheets are passed over until this is set. Then the line, moved by 1 along y and placed at z =
  // 2, reaches y = 8.
  render.SetEnable2DReps(1);
  scene->Draw(render, 0);
  ExpectBox(render, {{0, 0, 0}, {5, 8, 2}});
}

TEST_F(BoundingBox, HoldsWhatAScissorLeavesOfASheet) {
  // The window spans x from 1 to 3 and y from -1 to 2. The slanted side of the triangle is at y =
  // 5 or more in that range, so it plays no part.
  const float area[] = {0, 0, 8, 0, 0, 8}, line[] = {0, 0, 8, 0}, window[] = {1, -1, 3, -1, 3, 2, 1, 2};
  const auto measure = [&](QORGraphicPrimitive* gp) {
    QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
    QOR2DCustomRep* const drawing = QOR2DCustomRep::CreateRep(gp, {});
    drawing->SetBoundingElement(QOR2DBoundingBox(0, 8, 0, 8));
    sheet->AddChild(drawing);
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    bag->AddFilter(
        QORHolder<QORVisFilter>(QORVisPolygonalScissorFilter::Create(4, window, {}, {1, 0, 0}, {0, 1, 0}, {}))
            .get());
    // The sheet lies in the plane of the window, with the same axes, so the numbers of both can be
    // compared directly.
    bag->AddChild(QOR2DTo3DRep::CreateRep(sheet, {}, {1, 0, 0}, {0, 1, 0}, 0));
    render.Reset();
    Scene(bag)->Draw(render, 0);
  };
  render.SetEnable2DReps(1);
  render.SetFiltersApply(1);
  measure(new QOR2DLineGP(line, 2, QORCopyPoints, QORLineOpen));
  ExpectBox(render, {{1, 0, 0}, {3, 0, 0}});
  measure(new QOR2DPolygonGP(area, 3, QORFilled, 0, nullptr, nullptr, nullptr));
  // The filled area reaches the upper edge of the window at y = 2.
  ExpectBox(render, {{1, 0, 0}, {3, 2, 0}});
  measure(new QOR2DPolygonGP(area, 3, QOROutlined, 0, nullptr, nullptr, nullptr));
  // Of the outline the window leaves a part of the lower side alone. The left side at x = 0 and
  // the slanted one are outside, so the box has no height, unlike that of the filled area.
  ExpectBox(render, {{1, 0, 0}, {3, 0, 0}});
}

TEST_F(BoundingBox, HoldsWhatIsMadeOnlyForAFrame) {
  Scene(UVCylinder::MakeCylinder())->Draw(render, 0);  // its mesh has six sides
  QORMathPointf min, max;
  ASSERT_EQ(render.GetBoundingBox(min, max), S_OK);
  // A mesh with six sides would reach just cos 30° = 0.87 of the radius along one of the axes, so
  // the tolerance of 0.005 asks for the finer mesh of a frame.
  for (const float value : {-min.x, -min.y, max.x, max.y}) EXPECT_NEAR(value, 1, 0.005f);

  render.Reset();
  auto* const level = new _QORVizOctreeLevel;
  level->size = 1;
  level->bytes = new uint8_t[1]{0x80};  // one cube of eight
  QORVizPtrList<_QORVizOctreeLevel> levels;
  levels.AppendItem(level);
  Scene(QORVizVoxelRep::CreateRep({0, 0, 0}, 2, levels))->Draw(render, 0);
  ASSERT_EQ(render.GetBoundingBox(min, max), S_OK);
  EXPECT_EQ(max - min, QORMathVectorf(2, 2, 2));

  render.Reset();
  // Outside BeginDraw and EndDraw a pixel has no size in the scene, so the text counts as its
  // anchor point.
  Scene(MakeRep(new QOR3DAnnotationTextGP({3, 4, 5}, "Text", BASECENTER, 0, 0, 0), {}))->Draw(render, 0);
  ExpectBox(render, {{3, 4, 5}, {3, 4, 5}});
}

TEST_F(BoundingBox, KnowsTheKindOfItsMatrix) {
  // Each entry gives a matrix, its state and its kind of scaling. The last number is 1 if lengths
  // are kept, also by a mirror, 2 if all are scaled alike, and 3 for shears and uneven scalings. A
  // displacement changes the state but not the scaling.
  const std::tuple<QOR4x4Matrix, int, int> cases[] = {
      {{}, 2, 1},
      {Move(1, 0, 0), 3, 1},
      {Axes({1, 0, 0}, {0, -1, 0}, {0, 0, 1}), 4, 1},
      {Axes({2, 0, 0}, {0, 2, 0}, {0, 0, 2}), 5, 2},
      {Axes({1, 0, 0}, {1, 1, 0}, {0, 0, 1}), 6, 3},
      {Axes({1, 0, 0}, {0, 2, 0}, {0, 0, 3}) * Move(1, 0, 0), 7, 3},
      {Turn(0, 0, 1), 9, 1},
      {Turn(0, 0, 1) * Move(1, 0, 0), 14, 1}};
  for (const auto& [matrix, state, scaling] : cases) {
    render.SetMatrix(matrix);
    EXPECT_EQ(render.GetCurrentMatrixState(), state);
    EXPECT_EQ(render.GetCurrentMatrixScalingState(), scaling);
  }
}

TEST(BoundingBoxInAView, HoldsTheRepsInEveryViewModeAndTextsByTheirPixels) {
  Stage stage;
  stage.Add(MakeBag(Move(20, 0, 0), MakeBrick(1, 2, 3)));
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  Render render(stage.GetSupport(), {}, Render::BoxOnly, false);
  render.DrawViewpoint(&stage.GetViewpoint());
  ExpectBox(render, {{20, 0, 0}, {21, 2, 3}});

  render.Reset();
  render.BeginDraw(stage.GetViewpoint());
  // A text has its size in pixels, so the factor of 4 must not appear in the expected box. The
  // matrix needs a name because PushMatrix does not take a temporary here.
  QOR4x4Matrix magnify = Axes({4, 0, 0}, {0, 4, 0}, {0, 0, 4});
  render.PushMatrix(magnify);
  const float origin[3] = {};
  int height, width, descent;
  ASSERT_EQ(render.GetAnnotationSizes(origin, "Text", BASECENTER, 0, 0, height, width, descent), S_OK);
  render.ImmediateDraw3DAnnotationText(origin, "Text", BASECENTER, 0, 0);
  render.PopMatrix(&render);
  render.EndDraw(stage.GetViewpoint());
  constexpr double Pixel = 1. / Stage::PixelsPerUnit;
  // The anchor is in the middle of the base line: half the width lies on either side, the descent
  // below it, and the rest of the height above.
  ExpectBox(render,
            {{-width * Pixel / 2, -descent * Pixel, 0}, {width * Pixel / 2, (height - descent) * Pixel, 0}});
}

TEST(BoundingBoxInAView, HoldsPicturesAndTheTextsOfSheetsByTheirPixels) {
  const Held<QORPixelImage> image(new QORPixelImage(20, 10, RGBA));
  const auto makeSheet = [](QORGraphicPrimitive* gp) {
    QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
    QOR2DCustomRep* const drawing = QOR2DCustomRep::CreateRep(gp, {});
    drawing->SetBoundingElement(QOR2DBoundingBox(0, 1, 0, 1));
    sheet->AddChild(drawing);
    return QOR2DTo3DRep::CreateRep(sheet, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0);
  };
  constexpr float Pixel = 1.f / Stage::PixelsPerUnit;
  Stage stage;
  Render render(stage.GetSupport(), {}, Render::BoxOnly, false);
  render.SetEnable2DReps(1);
  // Pictures and texts need the viewpoint of this call to turn their pixels into lengths; it has
  // to be matched by EndDraw below.
  render.BeginDraw(stage.GetViewpoint());
  Scene(MakeRep(new QOR3DImagePixelGP({0.5f, 0, 0}, image.get(), 0, 0), {}))->Draw(render, 0);
  // The picture of 20 by 10 pixels is centred on its anchor, so it reaches 10 pixels to each side
  // and 5 up and down.
  ExpectBox(render, {{0.5f - 10 * Pixel, -5 * Pixel, 0}, {0.5f + 10 * Pixel, 5 * Pixel, 0}});
  render.Reset();
  Scene(makeSheet(new QOR2DAnnotationTextGP({0, 0}, "Text", BASECENTER, 0, 0)))->Draw(render, 0);
  QORMathPointf min, max;
  ASSERT_EQ(render.GetBoundingBox(min, max), S_OK);
  // The exact width depends on the font, so it is enough that the text is clearly wider than an
  // anchor point.
  EXPECT_GT(max.x - min.x, 10 * Pixel);
  render.EndDraw(stage.GetViewpoint());
}

TEST_F(BoundingBox, AlongAPathIsThatOfTheWholeBody) {
  const QORMathAxis axes({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  for (QOR3DRep* const body :
       std::initializer_list<QOR3DRep*>{BoxBodies::MakeSurfacicBody(), BoxBodies::MakePackedBody(),
                                        QOR3DTorusRep::CreateRep(axes, 0.6, 0.2, 1, 5, 0.01)}) {
    // The scene is declared before the path and so outlives it, which keeps the body alive as long
    // as the path refers to it.
    const Scene scene(body);
    QORMathPointf min, max;
    scene->Draw(render, 0);
    ASSERT_EQ(render.GetBoundingBox(min, max), S_OK);
    render.Reset();
    const Held<QORRepPath> path(new QORRepPath);
    path->AddRep(*body, 1);
    // After this the next element is the body itself, the single entry of the path, and drawing
    // starts there.
    path->InitToTopRep();
    path->NextElement()->DrawPath(render, 0, *path);
    ExpectBox(render, {min, max});
    render.Reset();
  }
}

TEST(OrientedBoundingBox, ATurnedBrickGetsItsOwnSides) {
  const QOR4x4Matrix inner = Turn(0.3f, 1, 0) * Move(5, 0, 1), outer = Turn(1, 0, 2);
  const Scene scene(MakeBag(outer, MakeBag(inner, MakeBrick(2, 4, 1))));
  QORMathPointf min, max;
  QOR4x4Matrix frame;
  // The measured sides come in the order of the axes found, here 1, 4 and 2 for a brick of 2 by 4
  // by 1.
  ASSERT_EQ(QORVizGetOrientedBoundingBox(scene.get(), min, max, frame), S_OK);
  EXPECT_LT((max - min - QORMathVectorf(1, 4, 2)).Norm(), 1e-4);
  // The middle of the brick, (1, 2, 0.5), goes through the inner matrix first and the outer one
  // second.
  EXPECT_LT((frame * (min + (max - min) / 2)).DistanceTo(inner * outer * QORMathPointf(1, 2, 0.5f)), 1e-4);
  // Measuring must leave the scene as it was, without a parent that it did not have before.
  EXPECT_EQ(scene->GetNbParents(), 0);
  EXPECT_EQ(QORVizGetOrientedBoundingBox(Scene(MakeBrick(0, 0, 0)).get(), min, max, frame), E_FAIL);

  // As importers bring it: each triangle with vertices of its own.
  const int strip[] = {3, 7, 1, 5, 4, 7, 6, 3, 2, 1, 0, 4, 2, 6};
  Points corners;
  std::vector<int> triangles;
  for (int i = 0; i < 36; ++i) {
    // Entry i is corner i % 3 of triangle i / 3, and triangle t uses the strip entries t to t + 2.
    // For i = 4 this is strip[2], corner 1.
    const int corner = strip[i / 3 + i % 3];
    corners.emplace_back(corner & 4 ? 2 : 0, corner & 2 ? 4 : 0, corner & 1 ? 1 : 0);
    // All 36 vertices are drawn as one strip. Two neighbouring triangles share two corners, so
    // each triangle that joins them repeats a corner and has no area.
    triangles.push_back(i);
  }
  const Scene soup(MakeBag(inner, MakeRep(MakeFace(corners, triangles), FaceLook(0xFF0000FF))));
  ASSERT_EQ(QORVizGetOrientedBoundingBox(soup.get(), min, max, frame), S_OK);
  EXPECT_LT((max - min - QORMathVectorf(1, 4, 2)).Norm(), 1e-4);

  QOR3DCustomRep* const sharing = MakeBrick(2, 4, 1);
  // The box must come out the same when the primitive is marked as borrowing its arrays.
  static_cast<QOR3DFaceGP*>(sharing->GetGP(0))->SetAllocMode(QORBorrowArrays);
  ASSERT_EQ(QORVizGetOrientedBoundingBox(Scene(sharing).get(), min, max, frame), S_OK);
  EXPECT_LT((max - min - QORMathVectorf(1, 4, 2)).Norm(), 1e-4);
}

TEST(OrientedBoundingBox, FitsWhatSpreadsAlikeInAllDirections) {
  // A cube spreads alike in all directions, so its spread alone favours no axes; the box must
  // still close tightly on its sides.
  const Scene cube(MakeBag(Turn(0.3f, 1, 0), MakeBag(Turn(1, 0, 2), MakeBrick(2, 2, 2))));
  QORMathPointf min, max;
  QOR4x4Matrix frame;
  ASSERT_EQ(QORVizGetOrientedBoundingBox(cube.get(), min, max, frame), S_OK);
  EXPECT_LT((max - min - QORMathVectorf(2, 2, 2)).Norm(), 1e-4);
}

TEST_F(BoundingBox, RepShowsTheCubeAroundASphereAndCopiesOutliveIt) {
  QOR3DRep* const leaf = MakeBrick(1, 1, 1);
  leaf->SetBoundingElement({QORMathPointf(), 2});
  QOR3DRep* const inner = MakeBag(Move(1, 0, 0), leaf);
  const Scene root(MakeBag(Axes({2, 0, 0}, {0, 1, 0}, {0, 0, 1}), inner));
  QORRepPath path;
  // The path runs from the root down to the leaf, so the matrices of both bags apply to the sphere
  // of the leaf.
  for (QOR3DRep* rep : {root.get(), inner, leaf}) path.AddRep(*rep, 0);
  QOR3DBoundingBoxRep* const cube = QOR3DBoundingBoxRep::CreateRep(leaf, &path);
  // Starts from another element on purpose, so that the assignment below has something to replace.
  QOR3DBoundingBoxRep* const assigned = QOR3DBoundingBoxRep::CreateRep(&root->GetBoundingElement());
  *assigned = *cube;
  const Scene copies[] = {Scene(new QOR3DBoundingBoxRep(*cube)), Scene(assigned)};
  // The original goes before the copies are drawn, so they may not lean on its data.
  cube->Destroy();
  for (const Scene& copy : copies) {
    render.Reset();
    copy->Draw(render, 0);
    // The cube around the sphere spans -2 to 2. Moved by 1 and doubled along x, it spans (-2 + 1)
    // * 2 = -2 to (2 + 1) * 2 = 6.
    ExpectBox(render, {{-2, -2, -2}, {6, 2, 2}});
  }
}

TEST(BoundingElementRender, AnswersForWhatTheBoxOfTheSupportShows) {
  Stage stage;
  // The move acts before the scaling, so this square lies at x = -1 with half a side of 0.2, the
  // mirror image of the other one.
  stage.Add(MakeBag(Axes({2, 0, 0}, {0, 2, 0}, {0, 0, 2}),
                    MakeBag(Move(-0.5f, 0, 0), MakeSquare(0, 0, 0, 0.1f, 255))));
  stage.Add(MakeBag(Move(1, 0, 0), MakeSquare(0, 0, 0, 0.2f, 255)));
  stage.GetViewpoint().SetMain3DViewpoint(1);
  const auto measure = [&] {
    QOR3DBoundingElementRender render(stage.GetSupport());
    list<QORViewpoint> viewpoints;
    viewpoints.AppendItem(&stage.GetViewpoint());
    render.Draw(viewpoints, 0, 0);
    // The display list of the viewpoint is emptied after each draw, so that the next measurement
    // starts without the entries of the last.
    stage.GetViewpoint().ResetFilledDisplayList();
    return render.GetBoundingElement();
  };
  // The centres are 1 away from the middle, and each square adds half its diagonal, 0.2 * √2.
  EXPECT_NEAR(measure().GetRadius(), 1 + 0.2 * M_SQRT2, 1e-4);
  const float points[] = {-2, 0, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
  const float normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
  // Six pairs of a point and an outward normal bound x from -2 to 0 and y and z from -1 to 1, so
  // the left square alone is shown.
  stage.GetSupport().SetBoxPointAndNormal(6, points, normals);
  const QOR3DBoundingSphere left = measure();
  EXPECT_NEAR(left.GetCenter().x, -1, 1e-4);
  EXPECT_NEAR(left.GetRadius(), 0.2 * M_SQRT2, 1e-4);

  // A box in the middle of the right square holds none of its corners.
  const float small[] = {0.9f, 0, 0, 1.1f, 0, 0, 0, -0.1f, 0, 0, 0.1f, 0, 0, 0, -1, 0, 0, 1};
  stage.GetSupport().SetBoxPointAndNormal(6, small, normals);
  // The right square must be found by its area, and its whole sphere counts, not the part inside
  // the box.
  EXPECT_NEAR(measure().GetCenter().x, 1, 1e-4);
}

TEST(BoundingElementRender, KnowsEveryKindOfSurface) {
  const Held<VisAttribute> look = MakeAttribute(FaceLook(255));
  for (QOR3DRep* const rep : std::initializer_list<QOR3DRep*>{
           UVCylinder::MakeCylinder(),
           VisPrimitiveGroupRep::CreateRep(
               MakeVisPrimitive({-1, -1, 0, 1, -1, 0, 0, 1, 0}, VisDrawType_Triangles).release(), *look)}) {
    SCOPED_TRACE(rep->IsA());
    // The sphere is larger than either surface, so the result shows that it is the set element
    // that is read. The move by 0.5 shifts its centre and leaves the radius.
    rep->SetBoundingElement({{0, 0, 0}, 1.5f});
    Stage stage;
    stage.Add(MakeBag(Move(0.5f, 0, 0), rep));
    QOR3DBoundingElementRender render(stage.GetSupport());
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    stage.GetViewpoint().ResetFilledDisplayList();
    EXPECT_FLOAT_EQ(render.GetBoundingElement().GetCenter().x, 0.5f);
    EXPECT_FLOAT_EQ(render.GetBoundingElement().GetRadius(), 1.5f);
  }
}

}  // namespace
