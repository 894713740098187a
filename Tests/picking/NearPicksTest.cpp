// What passes near a pixel, and what of it can be seen there.

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <map>
#include <random>
#include <set>

#include "builders/VisStreamlineHelper.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingContactRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORVid3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "support/EnginePrimitives.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DTo3DRep.h"

namespace {

// The tests build their scenes around the origin and pick around this position in the picture,
// adding offsets in pixels.
constexpr float CenterX = Stage::Width / 2.f, CenterY = Stage::Height / 2.f;
// With i % 3 as 0, 1 or 2, the loop in the first test makes one, two or three points, so the kinds
// take turns.
constexpr int NumberOfKinds = 3;  // markers, segments, triangles: by their number of points

// Runs one pick in its constructor and keeps the hits, so that a test can ask for single reps or
// for the number of paths in one expression, even on a temporary.
class Neighbourhood {
 public:
  // With confirms false the result holds whatever passes within the radius, hidden or not. With
  // true, what is hidden by a face is left out as well.
  Neighbourhood(QORSupport& support, float x, float y, float radius, bool confirms = true) {
    QORPickingNeighbourhoodRender render(support, x, y, radius, _hits);
    // The qualified call below bypasses virtual dispatch: it runs the Draw of the base class on
    // the same render, and so skips what the override adds, the confirmation.
    if (confirms)
      render.Draw(support.GetListOfViewpoint(), 0, 0);
    else
      render.QORRepRender::Draw(support.GetListOfViewpoint(), 0, 0);
  }
  // Null when the rep was not found.
  QORPickPath* Find(const QORRep* rep) const {
    // Hits are compared by the leaf of their path, so a rep is found below a bag too. If a rep had
    // several paths, the first would be returned.
    for (QORPickPath* const hit : _hits.GetPickPathList())
      if (GetLeaf(*hit) == rep) return hit;
    return nullptr;
  }
  int Count() const { return _hits.GetPathCount(); }

 private:
  QORPickPathList _hits;
};

// Makes a marker, a line or a triangle from one, two or three points. The list must not be empty,
// because its first element is read before the switch, and points after the third would have no
// effect on the face.
QOR3DCustomRep* MakeSimplex(const std::vector<QORMathPointf>& points) {
  // The indices of the face are offsets into the array of floats, not numbers of points: point 1
  // starts at float 3 and point 2 at float 6. The size counts floats too, 9 for a triangle.
  const int triangle[] = {0, 3, 6}, floats = static_cast<int>(3 * points.size());
  // Reads the points as one run of floats, which holds as long as QORMathPointf is nothing but x,
  // y and z. Callers often pass temporary lists, so the primitives must not go on using this
  // pointer after the call.
  const float* const all = &points[0].x;
  switch (points.size()) {
    case 1:
      return MakeRep(new QOR3DMarkerGP(all, 1, DOT, 1), LineLook(0xFFFFFFFF));
    case 2:
      return MakeRep(new QOR3DLineGP(all, 2, 1, QORLineOpen), LineLook(0xFFFFFFFF));
    default:
      return MakeRep(new QOR3DFaceGP(all, floats, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                     nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                     FaceLook(0xFFFFFFFF));
  }
}

// From a pixel to a point, a segment or a triangle on the screen.
double GetDistance(const QORMathPoint2D& pixel, const std::vector<QORMathPoint2D>& corners) {
  const size_t count = corners.size();
  // This is already the answer for a single corner, as the loop is then skipped.
  double nearest = pixel.DistanceTo(corners[0]);
  int left = 0, right = 0;
  // Two corners give the same segment there and back, which leaves the minimum as it is. Three
  // give the closed border of a triangle.
  for (size_t i = 0; count > 1 && i < count; ++i) {
    const QORMathPoint2D& from = corners[i];
    const QORMathVector2D way = corners[(i + 1) % count] - from;
    // The foot of the perpendicular, held between the ends. From (0, 0) to (10, 0), the pixel (13,
    // 4) gives 1.3, which becomes 1, so the distance is that to the end (10, 0), which is 5.
    const double position = std::clamp((pixel - from) * way / way.SquareNorm(), 0., 1.);
    nearest = std::min(nearest, pixel.DistanceTo(from + way * position));
    ((way ^ (pixel - from)) > 0 ? left : right) += 1;
  }
  // A pixel on the same side of all three borders is inside, whichever way round the corners go,
  // so mirrored triangles need no special case. For (0, 0), (10, 0), (0, 10) and the pixel (2, 2)
  // one of the counters stays 0, and the distance is 0 rather than 2.
  return count == 3 && (left == 0 || right == 0) ? 0 : nearest;
}

}  // namespace

// Small parts all over the picture, below a bag that turns, mirrors and scales.
TEST(NearPicks, DistancesAreThoseOnTheScreen) {
  // The seed is fixed, so a failure can be repeated with the same scene.
  std::mt19937 random(1);
  const auto roll = [&](float range) { return std::uniform_real_distribution<float>(-range, range)(random); };
  // Parts that are not hit are skipped below, so without this count the checks of distance and
  // position could pass without having run.
  int found = 0;
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    Stage stage(projection);
    // Halves all lengths and turns x around, which also reverses the winding of the triangles.
    const QOR4x4Matrix mirror(QORMathVector(-0.5, 0, 0), QORMathVector(0, 0.5, 0), QORMathVector(0, 0, 0.5),
                              {});
    // The same matrix goes to the bag and into the expected corners below. Both must stay equal,
    // or the distances compared belong to different places.
    const QOR4x4Matrix placement =
        mirror * QOR4x4Matrix(QORMathVectorf(0.3f, 0.2f, 1), QORMathVectorf(1, 0.4f, 0), QORMathPointf());
    struct Part {
      QOR3DCustomRep* rep;
      std::vector<QORMathPoint2D> corners;
    };
    std::vector<Part> parts;
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    bag->SetMatrix(placement);
    // 90 parts make 30 of each kind.
    for (int i = 0; i < 90; ++i) {
      const QORMathPointf middle(roll(3), roll(2), roll(2));
      std::vector<QORMathPointf> points;
      for (int k = 0; k <= i % NumberOfKinds; ++k)
        points.push_back(middle + QORMathVectorf(roll(0.8f), roll(0.8f), roll(0.8f)));
      // The reference is used only until the end of this round, since the next emplace_back may
      // move the parts.
      Part& part = parts.emplace_back(Part{MakeSimplex(points), {}});
      // The expected corners are projected one by one here, independently of the pick, with the
      // placement applied by hand because the points are those inside the bag.
      for (const QORMathPointf& point : points)
        stage.GetViewpoint().ComputePixelFromModel(
            placement * QORMathPoint(point), part.corners.emplace_back(), Stage::Width, Stage::Height,
            stage.GetSupport().GetMMInSupportUnit(), stage.GetSupport().GetRatioWH());
      bag->AddChild(*part.rep);
    }
    stage.Add(bag);
    for (int i = 0; i < 400; ++i) {
      // Odd rounds use a small radius and even ones a large one.
      const float x = CenterX + roll(90), y = CenterY + roll(65), radius = i % 2 ? 3.f : 12.f;
      // Without confirmation, because the parts overlap each other at random and GetDistance knows
      // nothing of what hides what.
      const Neighbourhood hits(stage.GetSupport(), x, y, radius, false);
      for (const Part& part : parts) {
        const double distance = GetDistance({x, y}, part.corners);
        const QORPickPath* const hit = hits.Find(part.rep);
        // Within 0.01 pixel of the rim rounding may decide either way, so both results are
        // accepted there. Elsewhere a part must be hit exactly when it is nearer than the radius.
        EXPECT_TRUE(std::abs(distance - radius) < 0.01 || (hit != nullptr) == (distance < radius))
            << distance;
        if (!hit) continue;
        ++found;
        EXPECT_NEAR(hit->GetDistance(), distance, 0.01);
        // 0 for a marker, 1 for a segment, 2 for a triangle.
        EXPECT_EQ(hit->GetDimension(), part.corners.size() - 1.f);
        // The point is seen that far from the pixel, and lies on the part.
        QORMathPoint2D pixel;
        // Projects the reported point back to the screen. It is in global coordinates, so the
        // placement is not applied again.
        stage.GetViewpoint().ComputePixelFromModel(hit->GetGlobalIntersectionPoint(), pixel, Stage::Width,
                                                   Stage::Height, stage.GetSupport().GetMMInSupportUnit(),
                                                   stage.GetSupport().GetRatioWH());
        EXPECT_NEAR(pixel.DistanceTo({x, y}), distance, 0.01);
        EXPECT_LT(GetDistance(pixel, part.corners), 0.01);
      }
    }
  }
  EXPECT_GT(found, 1000);
}

// Draws one wall with things before it, in its plane and behind it, and picks at its middle, at a
// group of lines and at its rim.
TEST(NearPicks, OnlyWhatCanBeSeenIsConfirmed) {
  Stage stage;
  // The fourth number is half the side, so the wall reaches from -1 to 1. The hidden one has the
  // same outline further back, and the far one is twice as large and sticks out on all sides.
  QOR3DCustomRep* const wall = MakeSquare(0, 0, 0, 1, 0xFF0000FF);
  QOR3DCustomRep* const hiddenWall = MakeSquare(0, 0, -1, 1, 0xFF0000FF);
  QOR3DCustomRep* const farWall = MakeSquare(0, 0, -2, 2, 0xFF0000FF);  // seen around the others
  const auto marker = [](float x, float z) { return MakeSimplex({{x, 0, z}}); };
  const auto line = [](float x, float z) { return MakeSimplex({{x, -2, z}, {x, 2, z}}); };
  // The markers front and second share x and y, so one lies exactly over the other. The markers
  // and lines at z 0 lie in the plane of the wall and must not count as hidden by it.
  QOR3DCustomRep *const front = marker(0, 1), *const onWall = marker(0.04f, 0),
                        *const second = marker(0, 0.5f), *const behind = marker(-0.04f, -0.5f),
                        *const frontLine = line(0.5f, 1), *const lineOnWall = line(0.54f, 0),
                        *const hiddenLine = line(0.46f, -0.5f);
  // The wall goes in last, after what it hides and what lies on it, so the expected result does
  // not follow from the order of insertion.
  for (QOR3DCustomRep* const rep :
       {hiddenWall, farWall, behind, hiddenLine, second, front, onWall, frontLine, lineOnWall, wall})
    stage.Add(rep);

  const Neighbourhood points(stage.GetSupport(), CenterX, CenterY, 5);
  QORVizPickPathHiddenMode mode;
  for (QOR3DCustomRep* const rep : {front, onWall, wall}) {
    // The assertion leaves the test when the rep is missing, which keeps the next line from using
    // a null pointer.
    ASSERT_TRUE(points.Find(rep));
    EXPECT_FALSE(points.Find(rep)->IsHidden(mode));
  }
  ASSERT_TRUE(points.Find(second));  // another marker hides it, no face
  EXPECT_TRUE(points.Find(second)->IsHidden(mode));
  // The three reps above and the second marker. The marker behind the wall and the two other walls
  // are missing.
  EXPECT_EQ(points.Count(), 4);

  const Neighbourhood lines(stage.GetSupport(), CenterX + 25, CenterY, 5);
  for (QOR3DCustomRep* const rep : {frontLine, lineOnWall, wall}) EXPECT_TRUE(lines.Find(rep));
  // The line behind the wall lies within reach as well, but is left out.
  EXPECT_EQ(lines.Count(), 3);

  // Both walls are seen somewhere at the rim; a radius without a grid looks at its middle.
  const Neighbourhood rim(stage.GetSupport(), CenterX + 50, CenterY + 30, 6);
  EXPECT_TRUE(rim.Find(wall) && rim.Find(farWall) && !rim.Find(hiddenWall));
  EXPECT_TRUE(Neighbourhood(stage.GetSupport(), CenterX - 20, CenterY, 1).Find(wall));
}

// Among dozens that two plates hide, or that lie before them.
TEST(NearPicks, LinesAreFoundInAGap) {
  // The size of a pixel in units of the scene, so that widths can be given in pixels.
  constexpr float Pixel = 1.f / Stage::PixelsPerUnit, HalfGap = 4 * Pixel;
  Stage stage;
  // The centres are moved out by half a side plus half the gap, so the inner borders lie 4 pixels
  // left and right of the cursor.
  for (const float side : {-1.f, 1.f}) stage.Add(MakeSquare(side * (HalfGap + 1), 0, 0, 1, 0x404040FF));
  std::map<QOR3DCustomRep*, bool> lines;
  for (int i = 0; i < 44; ++i) {
    // The lines run from -10.75 to 10.75 pixels in steps of a half, all within the radius of 12.
    // None falls on a border of the gap: the closest are at 3.75 and 4.25. Every fifth lies before
    // the plates.
    const float x = (static_cast<float>(i) / 2 - 10.75f) * Pixel, z = i % 5 == 0 ? 0.5f : -0.5f;
    QOR3DCustomRep* const line = MakeSimplex({{x, -0.5f, z}, {x, 0.5f, z}});
    stage.Add(line);
    // 9 lines lie in front and 16 in the gap, 3 of them both, so 22 of the 44 are expected and 22
    // are not.
    lines[line] = z > 0 || std::abs(x) < HalfGap;
  }
  const Neighbourhood hits(stage.GetSupport(), CenterX, CenterY, 12);
  for (const auto& [line, isSeen] : lines) EXPECT_EQ(hits.Find(line) != nullptr, isSeen);
}

// Where a plate ends, and another face begins beside it, or a hair before it, and leads towards the eye.
TEST(NearPicks, EdgesAreFoundBesideAGap) {
  constexpr float Pixel = 1.f / Stage::PixelsPerUnit;
  // Gaps in pixels; a negative one lets the faces overlap.
  for (const float gap : {-0.02f, 0.f, 0.02f, 0.2f}) {
    Stage stage;
    stage.Add(MakeSimplex({{-1, 0, 0}, {1, 0, 0}, {0, 1, -1}}));
    // The face rises by about two units in z for each unit downwards. At -0.02 it starts 0.02
    // pixel above the edge and as much behind it, so at the height of the edge it is already about
    // 0.02 pixel in front.
    stage.Add(MakeSimplex({{-1, -gap * Pixel, gap * Pixel}, {1, -gap * Pixel, gap * Pixel}, {0, -1, 2}}));
    QOR3DCustomRep* const edge = MakeSimplex({{-1, 0, 0}, {1, 0, 0}});
    stage.Add(edge);
    EXPECT_TRUE(Neighbourhood(stage.GetSupport(), CenterX, CenterY, 3).Find(edge)) << gap;
  }
}

// So that a cursor stays fast over what is small on the screen.
TEST(NearPicks, AFaceIsDrawnOnceForAllLinesAround) {
  constexpr float Pixel = 1.f / Stage::PixelsPerUnit;
  // Counts how often the face is drawn and then draws it as usual, so the pick sees an ordinary
  // face.
  struct CountedFace final : QOR3DFaceGP {
    using QOR3DFaceGP::QOR3DFaceGP;
    void Draw(QORRender& render) override {
      ++count;
      QOR3DFaceGP::Draw(render);
    }
    int count = 0;
  };
  const float corners[] = {-1, -1, 0, 1, -1, 0, 0, 1, 0};
  const int triangle[] = {0, 3, 6};
  // The plain pointer is kept beside the rep, to read the count after the pick.
  auto* const face = new CountedFace(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                     nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr);
  Stage stage;
  stage.Add(MakeRep(face, FaceLook(0x404040FF)));
  // 21 lines before the face, a quarter of a pixel apart, from -2.5 to 2.5 pixels and so all
  // within the radius of 3.
  for (int i = -10; i <= 10; ++i) {
    const float x = static_cast<float>(i) * Pixel / 4;
    stage.Add(MakeSimplex({{x, -1, 1}, {x, 1, 1}}));
  }
  // The 21 lines and the face. The stage itself is not drawn before, so the count below comes from
  // this one pick, and it must not grow with the number of lines.
  EXPECT_EQ(Neighbourhood(stage.GetSupport(), CenterX, CenterY, 3).Count(), 22);
  EXPECT_EQ(face->count, 2) << "when it is found, and when it is drawn";
}

// Whatever else is seen around the cursor: a line over the marker, or a strip in front that is as thin.
TEST(NearPicks, TheNearestInSightComesFirst) {
  constexpr float Pixel = 1.f / Stage::PixelsPerUnit;
  // A triangle 4 units long that is a quarter of a pixel high at its right end and runs to a point
  // at its left.
  const auto strip = [](float y, float z) {
    return MakeSimplex({{-2, y, z}, {2, y, z}, {2, y + Pixel / 4, z}});
  };
  // The first rep of each scene is the one expected in front. In the first scene the line passes
  // through the column of the cursor and is nearer to the eye, yet the marker 0.3 pixel away must
  // win. In the second, the strip in front is more than 2 pixels away.
  const std::vector<QOR3DCustomRep*> scenes[] = {
      {MakeSimplex({{0, 0, 0}}), MakeSimplex({{12 * Pixel, 0, 0}}), MakeSimplex({{0, -2, 1}, {0, 2, 1}})},
      {strip(0, 0), strip(2.6f * Pixel, 1)}};
  for (const auto& reps : scenes) {
    Stage stage;
    for (QOR3DCustomRep* const rep : reps) stage.Add(rep);
    QORPickPathList hits;
    // Uses the render directly, because the list itself is needed for sorting.
    QORPickingNeighbourhoodRender(stage.GetSupport(), CenterX, CenterY + 0.3f, 14, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    hits.SortGraphicAttributeSet(QORPickClosest);
    // With a single hit the order would say nothing, and with none the next line would read past
    // the end.
    ASSERT_GT(hits.GetPathCount(), 1);
    EXPECT_EQ(GetLeaf(*hits.GetPickPathList()[0]), reps[0]);
  }
}

// One primitive holds an element behind a square and another before it. The hidden one is nearer
// to the cursor on the screen, but the visible one must be reported.
TEST(NearPicks, FindTheElementInSightThoughAnotherOneOfItsPrimitiveIsNearer) {
  // Two pairs of points: the first at z -1, the second slightly higher at z 1. Drawn as lines they
  // are two segments, drawn as points four markers.
  const std::vector<float> points = {-1, 0, -1, 1, 0, -1, -1, 0.1f, 1, 1, 0.1f, 1};
  const auto makeGroup = [&](unsigned drawType) -> QOR3DRep* {
    // The release gives up the smart pointer's ownership, so the group gets a plain pointer.
    VisPrimitiveGroupRep* const group = VisPrimitiveGroupRep::CreateRep(
        MakeVisPrimitive(points, drawType).release(), *MakeAttribute(LineLook(0xFFFFFFFF)));
    // A sphere of radius 2 around the origin, given by hand. It holds all points, the farthest
    // being about 1.42 away.
    group->SetBoundingElement({{}, 2});
    return group;
  };
  const auto make = [](QORGraphicPrimitive* gp) -> QOR3DRep* { return MakeRep(gp, LineLook(0xFFFFFFFF)); };
  for (QOR3DRep* const rep : {makeGroup(VisDrawType_Lines), makeGroup(VisDrawType_Points),
                              make(new QOR3DLineGP(points.data(), 4, QORCopyPoints, QORLineSegments)),
                              make(new QOR3DMarkerGP(points.data(), 4, DOT, 1))}) {
    Stage stage;
    stage.Add(MakeSquare(0, 0, 0, 1.5f, 0x404040FF));
    stage.Add(rep);
    // At the right ends of both segments, one pixel from the hidden pair.
    const Neighbourhood hits(stage.GetSupport(), CenterX + Stage::PixelsPerUnit, CenterY - 1, 8);
    QORPickPath* const hit = hits.Find(rep);
    ASSERT_TRUE(hit);
    // Depth tells the two apart: 1 is the visible element, -1 would be the one behind the square.
    EXPECT_NEAR(hit->GetGlobalIntersectionPoint().z, 1, 1e-6);
  }
}

// A cursor prefers lines, but not the one that stands for a neighbour seen from afar.
TEST(NearPicks, PipesStayPipesWhereTheyShowAsALine) {
  constexpr float Pixel = 1.f / Stage::PixelsPerUnit;
  Stage stage;
  stage.Add(MakeSquare(0, 0, -1, 1, 0x0000FFFF));
  VisStreamlineHelper::LineStrip line;
  // The pipe runs two pixels beside the cursor and before the square, so both are in sight within
  // the radius.
  line.vertices = {-1, 2 * Pixel, 0, 1, 2 * Pixel, 0};
  QOR3DRep* const pipe = VisStreamlineHelper::CreatePipe(line, 0.001f, 0.0001f);
  stage.Add(pipe);
  const Neighbourhood hits(stage.GetSupport(), CenterX, CenterY, 5);
  ASSERT_TRUE(hits.Find(pipe));
  // The dimension of a face; a line would give 1.
  EXPECT_EQ(hits.Find(pipe)->GetDimension(), 2);
  // The pipe and the square, with no further hit for the line that replaces the pipe.
  EXPECT_EQ(hits.Count(), 2);
}

// Also of what reaches behind the eye.
TEST(NearPicks, AnInfiniteRadiusFindsWhatALargeOneDoes) {
  Stage stage(QORProjectionPerspective);
  // The lines run along the view, from far before the eye to behind it, so their ends cannot all
  // be projected in the usual way.
  for (const float x : {-2.f, -1.f, 0.f, 1.f, 2.f}) stage.Add(MakeSimplex({{x, 1, -100}, {x, 1, 100}}));
  for (const float radius : {1e5f, std::numeric_limits<float>::infinity()})
    EXPECT_EQ(Neighbourhood(stage.GetSupport(), CenterX, CenterY, radius).Count(), 5) << radius;
}

// Two squares lie in a bag that is hidden as a whole, and the viewpoint shows the hidden space
// instead of the visible one. The confirmation has to look in that same space, or it would see
// nothing.
TEST(NearPicks, HiddenBagsAreConfirmedInTheHiddenSpace) {
  // Takes either class of bag, which is why the parameter is auto.
  const auto fill = [](auto* bag) -> QOR3DRep* {
    for (const float z : {0.f, 1.f}) bag->AddChild(*MakeSquare(0, 0, z, 1, 0x404040FF));
    bag->SetShowMode(1, 0);
    return bag;
  };
  for (QOR3DRep* const bag : {fill(QOR3DBagRep::CreateRep()), fill(QORVid3DBagRep::CreateRep())}) {
    Stage stage;
    stage.Add(bag);
    stage.GetViewpoint().SetShowSpace(0);
    // The second child lies at z 1, before the first, so it is the one in sight.
    EXPECT_TRUE(Neighbourhood(stage.GetSupport(), CenterX, CenterY, 2).Find((*bag->GetChildren())[1]));
  }
}

// Squares at random depths, judged by the picture: what is seen at the cursor is found, and what is found is
// seen nearby.
TEST(NearPicks, FacesAreConfirmedWhereTheyShow) {
  std::mt19937 random(2);
  const auto roll = [&](float range) { return std::uniform_real_distribution<float>(-range, range)(random); };
  int found = 0;
  for (int scene = 0; scene < 10; ++scene) {
    SCOPED_TRACE(scene);
    Stage stage;
    // Without lighting a pixel has exactly the colour given to its square, which the comparisons
    // below rely on.
    stage.GetSupport().DisableLighting(1);
    std::map<const QORRep*, uint32_t> colors;
    for (uint32_t i = 1; i <= 40; ++i) {
      // Each square gets its own grey: 1 gives 0x050505FF and 40 gives 0xC8C8C8FF. Beyond 51 the
      // bytes would overflow into each other and the colours would no longer be plain greys.
      const uint32_t color = i * 0x05050500 | 0xFF;
      QOR3DCustomRep* const square = MakeSquare(roll(2), roll(1.5f), roll(2), 0.4f + roll(0.3f), color);
      colors.emplace(square, color);
      stage.Add(square);
    }
    // The picture must be drawn before At is read. One drawing serves all 50 cursors, as the scene
    // does not change.
    stage.Draw();
    for (int i = 0; i < 50; ++i) {
      const int x = Stage::Width / 2 + static_cast<int>(roll(80)),
                y = Stage::Height / 2 + static_cast<int>(roll(60)), radius = 1 + i % 12;
      // Half a pixel is added to pick at the middle of the pixel that At reads.
      const Neighbourhood hits(stage.GetSupport(), x + 0.5f, y + 0.5f, static_cast<float>(radius));
      std::set<uint32_t> nearby;
      constexpr int Margin = 4;  // around the samples
      const int reach = radius + Margin;
      // Cut off at the borders of the picture, so At is not asked for pixels outside.
      for (int row = std::max(y - reach, 0); row <= std::min(y + reach, Stage::Height - 1); ++row)
        for (int column = std::max(x - reach, 0); column <= std::min(x + reach, Stage::Width - 1); ++column)
          nearby.insert(stage.At(column, row));
      for (const auto& [square, color] : colors) {
        const bool isFound = hits.Find(square) != nullptr;
        found += isFound;
        // Two implications rather than one equality: a square that shows only somewhere around the
        // cursor may be missed, but the one under the cursor may not, and a hit needs its colour
        // nearby.
        EXPECT_TRUE(isFound || stage.At(x, y) != color) << x << " " << y << " " << radius;
        EXPECT_TRUE(!isFound || nearby.contains(color)) << x << " " << y << " " << radius;
      }
    }
  }
  EXPECT_GT(found, 500);
}

// A part hides the border that is nearest, and no more than a pixel behind it.
TEST(NearPicks, AreasInSpaceAreFoundWhereTheyShow) {
  // The left border is at x 0.02, just right of the cursor at 0.
  const float area[] = {0.02f, -0.5f, 0.5f, -0.5f, 0.5f, 0.5f, 0.02f, 0.5f};
  QOR2DCustomRep* const drawing = QOR2DCustomRep::CreateRep(
      new QOR2DPolygonGP(area, 4, 1, 1, nullptr, nullptr, nullptr), FaceLook(0xFF0000FF));
  drawing->SetBoundingElement(QOR2DBoundingBox(0, 0.5f, -0.5f, 0.5f));
  QOR2DBagRep* const sheet = QOR2DBagRep::CreateRep();
  sheet->AddChild(drawing);
  Stage stage;
  stage.Add(QOR2DTo3DRep::CreateRep(sheet, {}, {1, 0, 0}, {0, 1, 0}, 1));
  // Reaches from -1.96 to 0.04, so it covers the cursor and the border at 0.02, while the area
  // shows from 0.04 on.
  stage.Add(MakeSquare(-0.96f, 0, 1, 1, 0x0000FFFF));
  EXPECT_TRUE(Neighbourhood(stage.GetSupport(), CenterX, CenterY, 5).Find(drawing));
}

// With the precision of a new support: a bolt before its plate, and a tick on a sheet.
TEST(NearPicks, FindWhateverIsLargeEnoughToBeSeen) {
  constexpr float Pixel = 1.f / Stage::PixelsPerUnit;
  Stage stage;
  stage.GetSupport().SetCullingPrecision(2);
  QOR3DRep* const plate = MakeSquare(0, 0, 0, 2, 0x0000FFFF);
  // 10 pixels wide, so a radius of 1 around its middle sees nothing of the plate. Were the bolt
  // culled as too small, the plate would be found in its place.
  QOR3DRep* const bolt = MakeSquare(0, 0, 0.5f, 5 * Pixel, 0xFF0000FF);
  stage.Add(plate);
  stage.Add(bolt);
  const Neighbourhood hits(stage.GetSupport(), CenterX, CenterY, 1);
  EXPECT_TRUE(hits.Find(bolt));
  EXPECT_FALSE(hits.Find(plate));

  const float points[] = {-4, 0, 4, 0};
  QOR2DCustomRep* const tick =
      QOR2DCustomRep::CreateRep(new QOR2DLineGP(points, 2, 1, QORLineOpen), LineLook(0xFF));
  // The box has no height, so its size on the screen comes from its width of 8 alone.
  tick->SetBoundingElement(QOR2DBoundingBox(-4, 4, 0, 0));
  AddSheet(stage, tick);
  EXPECT_TRUE(Neighbourhood(stage.GetSupport(), CenterX, CenterY + 2, 5).Find(tick));
}

// A line that is drawn 6 pixels wide, by each pixel that shows it.
TEST(NearPicks, WideLinesAreFoundWhereverTheyShow) {
  constexpr unsigned Width = 6;
  Stage stage;
  const float points[] = {-1.3f, -0.7f, 0, 1.1f, 0.9f, 0.5f};
  QORGraphicAttributeSet look = LineLook(0xFFFFFFFF);
  look.SetThickness(Width);
  QOR3DCustomRep* const line = MakeRep(new QOR3DLineGP(points, 2, 1, QORLineOpen), look);
  stage.Add(line);
  stage.Draw();
  int shown = 0;
  for (int y = 0; y < Stage::Height; ++y)
    for (int x = 0; x < Stage::Width; ++x) {
      // Counts only pixels in the full colour of the line.
      if (stage.At(x, y) != 0xFFFFFFFF) continue;
      // Keeps the test from passing on an empty picture.
      ++shown;
      // Pixels whose middle is covered are shown, and the ends reach half a pixel further.
      EXPECT_EQ(Neighbourhood(stage.GetSupport(), x + 0.5f, y + 0.5f, Width / 2.f).Count(), 1)
          << x << " " << y;
    }
  EXPECT_GT(shown, 500);
}

// Two points may stand for the line through them.
TEST(NearPicks, EndlessLinesAreFoundBeyondTheirPoints) {
  // Both points lie left of the middle, and the pick is made to the right of it, where only the
  // continued line passes.
  const float points[] = {-1.5f, 0, 0, -1, 0, 0.1f};
  auto* const gp = new QOR3DLineGP(points, 2, 1, QORLineSegments);
  gp->SetTessStatus(TessInfinite);
  Stage stage(QORProjectionPerspective);
  stage.Add(MakeRep(gp, LineLook(0xFF)));
  // Each call makes a new pick, so that the change of the environment between the calls takes
  // effect.
  const auto pick = [&] { return Neighbourhood(stage.GetSupport(), CenterX + 40, CenterY + 3, 5).Count(); };
  EXPECT_EQ(pick(), 0);
  setenv("VUV_NEIGHBOUR_INFINITE_LINE_PICKING", "1", 1);
  EXPECT_EQ(pick(), 1);
  // The environment belongs to the whole process, so the variable is removed before it can change
  // other tests. The contact pick below finds the line without it.
  unsetenv("VUV_NEIGHBOUR_INFINITE_LINE_PICKING");
  QORPickPathList touched;
  QORPickingContactRender(stage.GetSupport(), 0, 0, 1, touched, {1, 0.1, 0.5}, 0.2f, {})
      .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  ASSERT_EQ(touched.GetPathCount(), 1);
  // From x -1 to 1 the line gains 0.2 in z for each unit, so at x 1 it passes through (1, 0, 0.5),
  // which is 0.1 below the point given.
  EXPECT_NEAR(touched.GetPickPathList()[0]->GetDistance(), 0.1, 0.0011);
}

// On a sheet, before the confirmation.
TEST(NearPicks, SheetsGiveDistancesToo) {
  Stage stage;
  // The cursor is at (3, 3) on the sheet, whose y grows upwards while that of the picture grows
  // downwards. The polygon is hollow on the right: the cursor is outside it, though inside its
  // convex hull.
  const float point[] = {10, 0}, line[] = {-30, 5, 30, 5}, hollow[] = {-20, -20, 20, -20, 0, -10, 0, 20};
  QOR2DCustomRep* const marker =
      QOR2DCustomRep::CreateRep(new QOR2DMarkerGP(point, 1, DOT, 1), LineLook(0xFF));
  QOR2DCustomRep* const segment =
      QOR2DCustomRep::CreateRep(new QOR2DLineGP(line, 2, 1, QORLineOpen), LineLook(0xFF));
  QOR2DCustomRep* const polygon = QOR2DCustomRep::CreateRep(
      new QOR2DPolygonGP(hollow, 4, 1, 0, nullptr, nullptr, nullptr), FaceLook(0xFF));
  QOR2DViewpoint& sheet = AddSheet(stage, marker);
  sheet.AddRep(segment);
  sheet.AddRep(polygon);
  const Neighbourhood hits(stage.GetSupport(), CenterX + 3, CenterY - 3, 8, false);
  EXPECT_TRUE(hits.Find(marker));
  EXPECT_TRUE(hits.Find(segment));
  ASSERT_TRUE(hits.Find(polygon));
  // From (3, 3) to (10, 0) it is about 7.62, inside the radius of 8 and outside the 7 tried at the
  // end.
  EXPECT_NEAR(hits.Find(marker)->GetDistance(), std::hypot(7, 3), 0.01);
  EXPECT_NEAR(hits.Find(segment)->GetDistance(), 2, 0.01);
  EXPECT_NEAR(hits.Find(segment)->GetIntersection().x, 3, 0.01);
  // The nearest border runs along x 0 from -10 to 20. Had the hollow been filled, the distance
  // would be 0.
  EXPECT_NEAR(hits.Find(polygon)->GetDistance(), 3, 0.01);
  EXPECT_FALSE(Neighbourhood(stage.GetSupport(), CenterX + 3, CenterY - 3, 7, false).Find(marker));
}

// Covers a triangle around the cursor, flat ones that have no inside and count only by their
// border, and corners that are not numbers, which must not make a hit.
TEST(NearPicks, TrianglesOnSheetsNeedACornerOnEachSide) {
  constexpr float NaN = std::numeric_limits<float>::quiet_NaN();
  // The indices count from 1.
  constexpr int triangles = 4, length = 3, indices[] = {1, 2, 3};
  // The flat triangles lie at y 5 and 15, one within the radius of 8 and one beyond it.
  struct {
    float points[6], distance;  // none: not found
  } const cases[] = {{{-20, -20, 20, -20, 0, 20}, 0},
                     {{-20, 5, 20, 5, -20, 5}, 5},
                     {{-20, 15, 20, 15, -20, 15}, NaN},
                     {{-20, -20, 20, -20, NaN, 0}, NaN},
                     {{NaN, NaN, NaN, NaN, NaN, NaN}, NaN}};
  for (const auto& [points, distance] : cases) {
    Stage stage;
    QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep(
        new QOR2DPolygonGP(points, 3, 1, 1, &triangles, &length, indices), FaceLook(0xFF));
    // A fixed box around the cursor in all cases, so that it is the corners that decide, even
    // where they are not numbers.
    rep->SetBoundingElement(QOR2DBoundingBox(-50, 50, -50, 50));
    AddSheet(stage, rep);
    const Neighbourhood hits(stage.GetSupport(), CenterX, CenterY, 8, false);
    ASSERT_EQ(hits.Count() != 0, !std::isnan(distance)) << testing::PrintToString(points);
    // Nothing was expected here, and Find would return null.
    if (hits.Count() == 0) continue;
    EXPECT_NEAR(hits.Find(rep)->GetDistance(), distance, 0.01);
  }
}
