/*
 * Draws small scenes into a Stage, reads the pixels back and checks where outlines appear, how
 * they are dashed and when they are left out. Bodies come from MakeBody, the kinds table or the
 * library's own makers; DrawIn sets the view mode and draws; GetDifferences turns two drawings
 * into a picture of true and false, which GetBorder and GetStrayShare compare with the rim of the
 * shaded area. A stage keeps its bodies and its view mode from one drawing to the next, so the
 * order of draws within a test matters. Several tests take the first pixel as the background, so
 * nothing may cover that corner.
 */
#include <gtest/gtest.h>

#include "Math/QORMathTransformation.h"
#include "Meshes.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "builders/VisSolids.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "quality/VisQualityData.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCylinderRep.h"
#include "shapes/QOR3DTorusRep.h"
#include "support/UVCylinder.h"
#include "support/l_QORSupport.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

namespace {

constexpr uint32_t Red = 0xFF0000FF;
constexpr int Width = Stage::Width, Height = Stage::Height;

// The mesh needs at least one point, since the address of the first one is taken. The points
// themselves serve as normals, which suits a ball around the origin; for other shapes they are
// only rough directions.
Held<QORSurfacicRep> MakeBody(const Mesh& mesh) {
  std::vector<int> triangles;
  // The face counts in floats, not in points, so point 7 becomes offset 21, where its x lies.
  for (const Mesh::Triangle& triangle : mesh.triangles)
    for (const int point : triangle) triangles.push_back(3 * point);
  std::vector<float> normals;
  for (const QORMathPointf& point : mesh.points) normals.insert(normals.end(), {point.x, point.y, point.z});
  const int floats = static_cast<int>(3 * mesh.points.size());
  Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  body->AddGeomFace(new QOR3DFaceGP(&mesh.points[0].x, floats, normals.data(), floats, triangles.data(),
                                    static_cast<int>(mesh.triangles.size()), nullptr, 0, nullptr, nullptr, 0,
                                    nullptr, nullptr, 0, 0x15, nullptr, nullptr),
                    QORAllocateAttributes(FaceLook(Red)));
  return body;
}

// Hands back the type it was given, so that a maker can set the look and return the rep in one
// expression.
template <class T>
T* InRed(T* rep) {
  rep->SetGraphicAttributeSet(FaceLook(Red));
  return rep;
}

// A row of the table that several tests run through. It holds a function instead of a rep, so that
// each pass gets a fresh one which no earlier drawing has touched.
struct Kind {
  const char* name;
  QOR3DRep* (*make)();
  // The outline of a convex body lies wholly on the rim of the area it covers. Others, such as the
  // torus, may also have outlines inside that area, so for them the check that no line strays from
  // the rim is left out.
  bool isConvex = true;
};
const Kind kinds[] = {
    {"surfacic", []() -> QOR3DRep* { return MakeBody(MakeRound(48, 24, false)).release(); }},
    {"proxy",
     []() -> QOR3DRep* {
       auto* const proxy = QORVizSurfacicRepProxy::CreateRep();
       // The body is a temporary that Held lets go at the end of this statement, so the proxy has
       // to be built within it.
       proxy->BuildFrom(MakeBody(MakeRound(48, 24, false)).get(), 1);
       proxy->SetBoundingElement({{}, 1});
       return proxy;
     }},
    {"UV cylinder", []() -> QOR3DRep* { return UVCylinder::MakeCylinder(); }},
    {"cylinder",
     []() -> QOR3DRep* {
       return InRed(QOR3DCylinderRep::CreateRep({-0.5f, 0, 0}, {0.5f, 0.2f, 0.3f}, 0.5f, nullptr));
     }},
    {"canonical cylinder",
     []() -> QOR3DRep* {
       return InRed(QOR3DCanonicalCylinderRep::CreateRep({-0.5, 0, 0}, {0.5, 0.2, 0.3}, 0.5));
     }},
    {"canonical cuboid",
     []() -> QOR3DRep* {
       return InRed(
           QOR3DCanonicalCuboidRep::CreateRep({-0.5, -0.4, -0.3}, {1, 0, 0}, {0, 0.8, 0}, {0, 0, 0.6}));
     }},
    {"torus",
     []() -> QOR3DRep* {
       return InRed(
           QOR3DTorusRep::CreateRep(QORMathAxis(QORMathPoint(), QORMathDirection(1, 0, 0),
                                                QORMathDirection(0, 1, 0), QORMathDirection(0, 0, 1)),
                                    0.7, 0.25, 0, 2 * std::numbers::pi, 0.01));
     },
     false},
};

using Picture = std::vector<bool>;

// Both drawings must have the same size, as the second is read at each index of the first.
Picture GetDifferences(const std::vector<uint32_t>& pixels, const std::vector<uint32_t>& others) {
  Picture picture(pixels.size());
  for (size_t i = 0; i < pixels.size(); ++i) picture[i] = pixels[i] != others[i];
  return picture;
}

// What is covered and has an open neighbour.
Picture GetBorder(const Picture& covered) {
  // Starts out all false. The loop leaves out the first and last rows, so that the pixels above
  // and below exist. At the ends of a row the left or right neighbour belongs to the next row
  // over, which does not count later, because GetStrayShare ignores a margin of two pixels.
  Picture border(covered.size());
  for (int i = Width + 1; i < Width * (Height - 1) - 1; ++i)
    border[i] = covered[i] && !(covered[i - 1] && covered[i + 1] && covered[i - Width] && covered[i + Width]);
  return border;
}

// The share of the first picture's pixels that lie more than a pixel from any of the other's.
double GetStrayShare(const Picture& pixels, const Picture& others) {
  int count = 0, strays = 0;
  for (int y = 2; y < Height - 2; ++y) {
    for (int x = 2; x < Width - 2; ++x) {
      if (!pixels[y * Width + x]) continue;
      ++count;
      bool isNear = false;
      // The margin of two pixels keeps this window inside the picture. An offset of (2, 1) gives 5
      // and still counts as near, while (2, 2) gives 8 and does not, so the reach is a rough disc
      // and not a square.
      for (int i = -2; i <= 2; ++i)
        for (int j = -2; j <= 2; ++j) isNear |= i * i + j * j <= 5 && others[(y + i) * Width + x + j];
      strays += !isNear;
    }
  }
  // An empty first picture counts as all stray, so a drawing that shows nothing fails the checks
  // instead of passing them.
  return count == 0 ? 1 : double(strays) / count;
}

// Replaces the faces, edges, outlines and materials of the previous call by those in viewMode.
// Bits outside Shown, such as those for hidden lines, are set but not cleared here, so they last
// for later draws on the same stage.
std::vector<uint32_t> DrawIn(Stage& stage, int viewMode) {
  constexpr int Shown = QORViewFaces | QORViewEdges | QORViewOutlines | QORViewMaterials;
  stage.GetSupport().SetViewMode(Shown & ~viewMode, 0);
  stage.GetSupport().SetViewMode(viewMode, 1);
  stage.Draw();
  return stage.GetPixels();
}

TEST(OutlinePicture, EveryKindOfRepIsEdgedWhereItsFacesEnd) {
  const QOR4x4Matrix left(QORMathVector(0.3, 0.5, 0.1), QORMathVector(-0.5, 0.4, 0.2),
                          QORMathVector(0.1, -0.2, 0.6), QORMathVector(-1, 0, 0));
  // The determinant of these three axes is -0.22, against 0.25 for the matrix before. It turns the
  // body inside out, so triangles that ran one way round on the screen now run the other way, and
  // outlines must not depend on that.
  const QOR4x4Matrix mirrored(QORMathVector(0.6, 0, 0.2), QORMathVector(0.2, 0.7, 0),
                              QORMathVector(0.1, 0.1, -0.5), QORMathVector(1, 0.1, 0));
  for (const Kind& kind : kinds) {
    for (const bool isCompiled : {false, true}) {
      // Each way of drawing is paired with one projection, so two passes cover both projections
      // and both paths, but not their four combinations.
      const auto projection = isCompiled ? QORProjectionPerspective : QORProjectionParallel;
      SCOPED_TRACE(testing::Message() << kind.name << (isCompiled ? ", from its draw information" : ""));
      Stage stage(projection);
      // The quality is read, changed and stored again, so that its other settings stay as they
      // were. This has to come before the first draw, which makes the reference picture.
      VisQualityData quality = stage.GetSupport().GetLetter().GetCurrentQuality(true);
      quality.ForceCompiledPath = isCompiled;
      stage.GetSupport().GetLetter().ModifyQuality(VisQuality::Static, quality);
      QOR3DRep* const rep = kind.make();
      // One rep stands in both bags, so whatever is worked out for it must hold under two
      // different transformations in the same picture.
      stage.Add(MakeBag(left, rep));
      stage.Add(MakeBag(mirrored, rep));
      stage.GetSupport().SetBackgroundColor(0, 0, 1);
      const auto shaded = DrawIn(stage, QORViewFaces);
      // The first pixel gives the colour of the background, which saves knowing how the blue is
      // stored.
      const std::vector<uint32_t> empty(shaded.size(), shaded[0]);
      const Picture covered = GetDifferences(shaded, empty), border = GetBorder(covered);
      // Makes sure that the bodies are really in view. Without a fair number of covered pixels the
      // shares below would mean little.
      ASSERT_GT(std::ranges::count(covered, true), 1500);
      for (const int mode : {int(QORViewOutlines), QORViewFaces | QORViewOutlines}) {
        const auto outlined = DrawIn(stage, mode);
        // With faces on, lines are what differs from the shaded picture; without them, what
        // differs from the bare background. Comparing with the wrong one would count the faces as
        // lines.
        const Picture lines = GetDifferences(outlined, mode & QORViewFaces ? shaded : empty);
        // The first check finds rims without a line, the second finds lines away from a rim. Up to
        // one pixel in a hundred may stray, for the rounding of slanted lines.
        EXPECT_LT(GetStrayShare(border, lines), 0.01) << "mode " << mode;
        EXPECT_LT(kind.isConvex ? GetStrayShare(lines, border) : 0, 0.01) << "mode " << mode;
        // The same mode again must give the same pixels, so nothing that the first drawing leaves
        // behind may change the second.
        EXPECT_TRUE(DrawIn(stage, mode) == outlined) << "the second time";
      }
    }
  }
}

// The driver finds the outlines of refined bodies, whose last side may be narrower than a pixel.
TEST(OutlinePicture, ARefinedCylinderHasBothLongSidesWhereverItStands) {
  constexpr double Size = 0.25;
  const QOR4x4Matrix small({Size, 0, 0}, {0, Size, 0}, {0, 0, Size}, QORMathVector()),
      upright(QORMathVectorf(1.27f, 0, 0), QORMathPointf());
  // The turns differ by a few hundredths, which moves the outline from one narrow side of the
  // cylinder to another. They are written out on failure, since the projection alone does not tell
  // the passes apart.
  for (const auto& [projection, turn] : {std::pair(QORProjectionParallel, 0.512f),
                                         {QORProjectionParallel, 0.535f},
                                         {QORProjectionPerspective, 0.49f},
                                         {QORProjectionPerspective, 0.555f}}) {
    Stage stage(projection);
    stage.GetViewpoint().SetAngle(stage.GetViewpoint().GetAngle() / 2);
    stage.Add(MakeBag(small * QOR4x4Matrix(QORMathVectorf(0, 0, turn), QORMathPointf()) * upright,
                      UVCylinder::MakeCylinder()));
    const auto shaded = DrawIn(stage, QORViewFaces);
    const Picture border = GetBorder(GetDifferences(shaded, std::vector(shaded.size(), shaded[0])));
    const auto outlined = DrawIn(stage, QORViewFaces | QORViewOutlines);
    // Looks only for rims without a line. A long side that is missing would be far more than a
    // hundredth of the border, so the limit cannot hide it.
    EXPECT_LT(GetStrayShare(border, GetDifferences(outlined, shaded)), 0.01) << turn;
  }
}

// A plate whose sides have points between their corners, in line with them. Its ends are fans.
Mesh MakePlate(int stepsPerSide) {
  // Points 0 to count - 1 go round the lower end, and the next count go round the upper end in the
  // same order, so point i + count lies right above point i.
  Mesh plate;
  const int count = 4 * stepsPerSide;
  for (const float z : {-0.2f, 0.2f})
    for (int i = 0; i < count; ++i) {
      // Runs from -1 up to but not including 1, because that corner is the first point of the next
      // side. With three steps it takes -1, -1/3 and 1/3, and point 3 is the corner (1, -1).
      const float along = 2 * static_cast<float>(i % stepsPerSide) / static_cast<float>(stepsPerSide) - 1;
      const QORMathPointf places[] = {{along, -1, z}, {1, along, z}, {-along, 1, z}, {-1, -along, z}};
      plate.points.push_back(places[i / stepsPerSide]);
    }
  // The remainder joins the last point to the first and so closes the ring of sides.
  for (int i = 0; i < count; ++i) plate.AddQuad(i, (i + 1) % count, (i + 1) % count + count, i + count);
  // The two fans run opposite ways round, so that both ends face outward. With three steps, i = 2
  // and 3 lie on the first side and i = 10 and 11 on the last, both of which touch point 0, so
  // these triangles have no area. With one step there are none of that kind.
  for (int i = 2; i < count; ++i)
    plate.triangles.insert(plate.triangles.end(), {{0, i, i - 1}, {count, count + i - 1, count + i}});
  return plate;
}

TEST(OutlinePicture, TrianglesWithoutAreaChangeNothing) {
  // Has 24 points, the upper end starting at 12, so the point added next gets number 24 and lies
  // in the middle of that end. Points 12 and 18 are the opposite corners (-1, -1) and (1, 1).
  Mesh split = MakePlate(3);
  split.points.emplace_back(0, 0, 0.2f);
  split.triangles.push_back({12, 18, 24});  // on the diagonal, where two meet
  const auto draw = [](const Mesh& plate) {
    Stage stage;
    stage.GetSupport().SetBackgroundColor(0, 0, 1);
    const QOR4x4Matrix turn(QORMathVector(0.8, 0.3, -0.5), QORMathVector(-0.4, 0.9, 0),
                            QORMathVector(0.5, 0.2, 0.8), QORMathVector());
    stage.Add(MakeBag(turn, MakeBody(plate).release()));
    const auto lines = DrawIn(stage, QORViewOutlines);
    return GetDifferences(lines, std::vector(lines.size(), lines[0]));
  };
  // With one step per side the plate has the same shape but no triangle without area, which makes
  // it the measure for the split one.
  const Picture expected = draw(MakePlate(1));
  // The first pass draws the triangles as they were made, and the swap at its end readies the
  // second. The swap after the second pass has no further effect on the test.
  for (const bool areTurned : {false, true}) {
    const Picture lines = draw(split);
    EXPECT_EQ(GetStrayShare(expected, lines), 0) << areTurned;
    EXPECT_EQ(GetStrayShare(lines, expected), 0) << areTurned;
    // Nobody sees which way round they run.
    for (auto& [a, b, c] : split.triangles) {
      const QORMathPointf &p = split.points[a], &q = split.points[b], &r = split.points[c];
      // The cross product is exactly zero here, because the points of such a triangle lie on a
      // line along an axis or on the diagonal. Real triangles keep their direction, which their
      // facing depends on.
      if (((q - p) ^ (r - p)).Norm() == 0) std::swap(b, c);
    }
  }
}

// They run on from segment to segment. Half of the outline is an edge as well, whose dashes don't fill them.
TEST(OutlinePicture, TheDashesOfAHiddenBallHaveGaps) {
  // The background is white, so whatever is not white counts as dark below.
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().SetBackgroundColor(1, 1, 1);
  Mesh ball = MakeRound(48, 24, false);
  for (QORMathPointf& point : ball.points) point = {0.6f * point.x, 0.6f * point.y, 0.6f * point.z};
  QORSurfacicRep* const body = MakeBody(ball).release();
  int equator[25];
  // Offsets in floats again, into the points of face 0. They are points 546 to 570, within the run
  // of 48 that starts at 528, so the 24 segments make up half of a ring.
  for (int i = 0; i < 25; ++i) equator[i] = 3 * (11 * 48 + 18 + i);
  body->AddGeomEdge(
      new QOR3DEdgeGP(static_cast<QOR3DFaceGP*>(body->GetGeomElement(0)), nullptr, equator, 25));
  stage.Add(body);
  // The square lies at z = 1, beyond the ball's 0.6, and hides it. Its own sides do not disturb
  // the count: 0.6 is about 30 pixels, so they lie about 50 pixels from the centre, outside the
  // ring that is sampled.
  const float corners[] = {-1, -1, 1, 1, -1, 1, 1, 1, 1, -1, 1, 1}, normal[] = {0, 0, 1};
  stage.Add(MakeRep(MakeFlatFace(corners, normal), FaceLook(Red)));
  DrawIn(stage, QORViewHiddenLines | QORViewHiddenEdges);
  constexpr int Steps = 360;
  int dark = 0;
  // At a radius of 30 pixels a step is about half a pixel long, so no dash or gap on the ring is
  // skipped.
  for (int i = 0; i < Steps; ++i) {
    const double angle = 2 * std::numbers::pi * i / Steps;
    bool isDark = false;
    // Three radii allow for rounding, so a dash that lies a pixel further in or out is still
    // found.
    for (const int radius : {29, 30, 31})
      isDark |= stage.At(static_cast<int>(Width / 2 + radius * std::cos(angle)),
                         static_cast<int>(Height / 2 + radius * std::sin(angle))) != 0xFFFFFFFF;
    dark += isDark;
  }
  // Between 90 and 216 of the 360 steps must be dark. Fewer would mean that dashes are missing,
  // more that the edge and the outline fill each other's gaps.
  EXPECT_GT(dark, Steps / 4);
  EXPECT_LT(dark, Steps * 3 / 5);
}

// As those of a shaft in its bore, in a print: the gaps of one line hold no slivers of the other.
TEST(OutlinePicture, WideDashesThatLieSideBySideAreOneLine) {
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().SetBackgroundColor(1, 1, 1);
  // The second box is moved by 0.02 along each axis, far less than the width of the lines, so the
  // dashes of both overlap almost wholly.
  for (const float shift : {0.f, 0.02f}) {
    QOR3DRep* const body = CreateVis3DCuboid({-1, -0.5, 0}, {2, 0, 0}, {0, 1, 0}, {0, 0, 0.5});
    body->SetFixedThickness(6);
    body->SetInheritanceMode(QORInheritThickness);
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(shift, shift, shift)), body));
  }
  const float corners[] = {-1.4f, -1.4f, 1, 1.4f, -1.4f, 1, 1.4f, 1.4f, 1, -1.4f, 1.4f, 1},
              normal[] = {0, 0, 1};
  stage.Add(MakeRep(MakeFlatFace(corners, normal), FaceLook(Red)));
  DrawIn(stage, QORViewHiddenLines | QORViewHiddenEdges);
  const auto isDark = [&](int x, int y) { return stage.At(x, y) != 0xFFFFFFFF; };
  int slivers = 0, dark = 0;
  for (int y = 30; y < Height - 30; ++y)
    for (int x = 35; x < Width - 35; ++x) {
      dark += isDark(x, y);
      // A sliver is a dark pixel between two light ones in its row. Lines this wide have none
      // unless a second line peeps out beside a dash. The margin also keeps x - 1 and x + 1 inside
      // the picture.
      slivers += isDark(x, y) && !isDark(x - 1, y) && !isDark(x + 1, y);
    }
  // An empty picture has no slivers either, so this keeps the next check from passing on nothing.
  EXPECT_GT(dark, 100);
  EXPECT_EQ(slivers, 0);
}

// On the screen they have some pixels in common, and the others dotted the gaps.
TEST(OutlinePicture, ThinDashesThatLieSideBySideAreOneLine) {
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().SetBackgroundColor(1, 1, 1);
  const float corners[] = {-1.4f, -1.4f, 1, 1.4f, -1.4f, 1, 1.4f, 1.4f, 1, -1.4f, 1.4f, 1},
              normal[] = {0, 0, 1};
  stage.Add(MakeRep(MakeFlatFace(corners, normal), FaceLook(Red)));
  int64_t dark[2];
  // The stage is not emptied between the passes: the first draws one box, the second draws it
  // together with a copy moved by 0.01. The axes are slanted so that the lines cross rows and
  // columns of pixels.
  for (const int i : {0, 1}) {
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(0.9f, 0.4f, 0), QORMathVectorf(-0.4f, 0.9f, 0),
                                   QORMathVectorf(0, 0, 1), QORMathVectorf(0, 0.01f * i, 0)),
                      CreateVis3DCuboid({-1, -0.5, 0}, {2, 0, 0}, {0, 1, 0}, {0, 0, 0.5})));
    const std::vector<uint32_t> pixels = DrawIn(stage, QORViewHiddenLines | QORViewHiddenEdges);
    dark[i] = std::ssize(pixels) - std::ranges::count(pixels, 0xFFFFFFFF);
  }
  EXPECT_GT(dark[0], 100);
  // The plate is in both pictures and drops out of the comparison. If the second box had dashes of
  // its own rhythm, they would darken the gaps of the first and raise the count well beyond ten
  // pixels.
  EXPECT_NEAR(dark[1], dark[0], 10);
}

TEST(OutlinePicture, AMovingViewMayDoWithoutOutlines) {
  struct Host : HalvornToVisuFConnectTool {
    // The comma first stores moves in dynamic and then returns true, so the answer counts whether
    // the view moves or not.
    bool IsDynamicModeImpl(const l_QORSupport*, int& dynamic) override { return dynamic = moves, true; }
    int moves = 0;
  } host;
  // Made after the host, and therefore destroyed before it, so the host is there for as long as
  // the stage can ask it.
  Stage stage;
  stage.Add(MakeBody(MakeRound(48, 24, false)).release());
  // The order matters: the second call leaves faces and outlines switched on, which the plain Draw
  // calls below rely on. Both pictures are made while moves is 0.
  const auto shaded = DrawIn(stage, QORViewFaces), outlined = DrawIn(stage, QORViewFaces | QORViewOutlines);
  for (const bool isAllowed : {false, true}) {
    VisQualityData quality = stage.GetSupport().GetLetter().GetCurrentQuality(false);
    quality.AllowOutline = isAllowed;
    stage.GetSupport().GetLetter().ModifyQuality(VisQuality::Dynamic, quality);
    host.moves = 1;
    stage.Draw();
    // Allowing outlines makes the moving view equal to the still one; otherwise it equals the
    // picture of the faces alone.
    EXPECT_TRUE(stage.GetPixels() == (isAllowed ? outlined : shaded)) << isAllowed;
    host.moves = 0;
    stage.Draw();
    // Once the view rests, the outlines must be back, whatever the quality for moving views says.
    EXPECT_TRUE(stage.GetPixels() == outlined);
  }
}

TEST(OutlinePicture, ARepMayHaveFacesWithoutOutlinesButNotTheOtherWayRound) {
  Stage stage;
  QOR3DRep* const rep = MakeBody(MakeRound(48, 24, false)).release();
  stage.Add(rep);
  const auto shaded = DrawIn(stage, QORViewFaces);
  // Shows that outlines change this picture at all, without which the two comparisons after it
  // would prove nothing.
  EXPECT_FALSE(DrawIn(stage, QORViewFaces | QORViewOutlines) == shaded);
  // The rep now has a mode of its own with faces alone, and that holds although the view asks for
  // outlines as well.
  rep->SetViewMode(QORViewFaces, 1, 0);
  EXPECT_TRUE(DrawIn(stage, QORViewFaces | QORViewOutlines) == shaded);
  // Here the rep asks for outlines and the view shows none, so none may appear.
  rep->SetViewMode(QORViewOutlines, 1, 0);
  EXPECT_TRUE(DrawIn(stage, QORViewFaces) == shaded);
}

TEST(OutlinePicture, IsBlackOnAnAssemblyColorWhateverItsOwnColorIs) {
  constexpr unsigned MappedGreen = 5;
  std::vector<uint32_t> pictures[2];
  // Both passes build the same scene, except that the edges take their colour once directly and
  // once by number. The pictures are kept outside the loop because each stage ends with its pass.
  for (const bool isMapped : {false, true}) {
    QORSurfacicRep* const body = MakeBody(MakeRound(48, 24, false)).release();
    const int offsets[] = {0, 3};
    body->AddGeomEdge(new QOR3DEdgeGP(body->GeomFace(0), nullptr, offsets, 2));
    QORGraphicAttributeSet look = LineLook(0x0000FFFF);
    if (isMapped) look.SetColor(MappedGreen);
    body->SetGeomEdgesAttribut(look);
    QOR3DBagRep* const assembly = MakeBag(QOR4x4Matrix(), body);
    assembly->SetGraphicAttributeSet(FaceLook(0xFFFF00FF));
    // The colour of the assembly replaces that of the body, so the edge's own colour must not show
    // in either form.
    assembly->SetInheritanceMode(QORInheritASMColor);
    Stage stage;
    stage.GetSupport().SetBackgroundColor(0, 0, 1);
    stage.Add(assembly);
    pictures[isMapped] = DrawIn(stage, QORViewFaces | QORViewEdges | QORViewOutlines);
    // Opaque black in the pixel format. Equal pictures would not be enough, as both could lack the
    // outlines.
    EXPECT_GT(std::ranges::count(pictures[isMapped], 0x000000FF), 100);
  }
  EXPECT_TRUE(pictures[0] == pictures[1]);
}

TEST(OutlinePicture, EdgesWhatIsHighlighted) {
  for (const Kind& kind : kinds) {
    for (const int mode : {int(QORViewFaces), QORViewFaces | QORViewOutlines, int(QORViewOutlines)}) {
      if (mode == QORViewFaces && std::string_view(kind.name) != "cylinder")
        continue;  // it has no other edges
      SCOPED_TRACE(testing::Message() << kind.name << ", mode " << mode);
      const Held<QOR3DRep> rep(kind.make());
      const Held<QORRepPath> path(new QORRepPath);
      path->AddRep(*rep, 0);
      Stage stage, shadedStage;
      for (Stage* const each : {&stage, &shadedStage}) each->GetSupport().SetBackgroundColor(0, 0, 1);
      stage.Add(new QORVizBasePathElementRep(path.get(), 0));
      // The stage takes over a reference, as the calls with release() show, while Held gives up
      // its own at the end of the pass. The extra one keeps the two from releasing the same
      // reference.
      rep->AddRef();
      shadedStage.Add(rep.get());
      const auto shaded = DrawIn(shadedStage, QORViewFaces), lines = DrawIn(stage, mode);
      // Both stages have the same background, so the empty picture of one also serves for the
      // lines of the other.
      const std::vector<uint32_t> empty(shaded.size(), shaded[0]);
      EXPECT_LT(GetStrayShare(GetBorder(GetDifferences(shaded, empty)), GetDifferences(lines, empty)), 0.01);
    }
  }
}

TEST(OutlinePicture, ShowsTheWholeOfAHighlightedFace) {
  for (auto [kind, face] : {std::pair("surfacic", 0), {"proxy", 0}, {"canonical cuboid", 12}}) {
    // Compares the text of the names and not their addresses. The name must be one of the table,
    // since the result is used without a look at the end.
    const auto found = std::ranges::find(kinds, std::string_view(kind), &Kind::name);
    const Held<QOR3DRep> rep(found->make());
    const Held<QORRepPath> path(new QORRepPath);
    path->AddRep(*rep, 0);
    list<int> numbers;
    numbers.AppendItem(&face);
    path->SetSubElementList(numbers);
    Stage stage;
    stage.GetSupport().SetBackgroundColor(0, 0, 1);
    stage.Add(new QORVizBasePathElementRep(path.get(), 0));
    const auto shaded = DrawIn(stage, QORViewFaces);
    // Makes sure that the face covers something, so that the comparison below is not between two
    // empty pictures.
    EXPECT_GT(std::ranges::count(GetDifferences(shaded, std::vector(shaded.size(), shaded[0])), true), 300)
        << kind;
    // Even with outlines alone, the highlighted face is filled as in the shaded picture and not
    // just edged.
    EXPECT_TRUE(DrawIn(stage, QORViewOutlines) == shaded) << kind;
  }
}

}  // namespace
