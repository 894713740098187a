// Picks of what is tiny or flattened, of texts by character, and what derived renders are given.

#include <gtest/gtest.h>

#include "fonts/QORFont.h"
#include "fonts/VisFontServices.h"
#include "picking/PickSupport.h"
#include "picking/QORIsInPlaneSupportRender.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "support/Held.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DLineGP.h"

namespace {

constexpr uint32_t Red = 0xCC3311FF;
constexpr float CenterX = Stage::Width / 2.f, CenterY = Stage::Height / 2.f;
const QORGraphicAttributeSet Ink(0xFF041400, Red);

// The vectors are the images of the x, y and z axes, and the shift. With z = 0 the matrix has no
// inverse: Scale(1, 0, {0.4, 0.2, 1}) takes (x, y, z) to (x + 0.4, y + 0.2, 1) whatever z was.
QOR4x4Matrix Scale(double xy, double z, const QORMathVector& shift) {
  return QOR4x4Matrix(QORMathVector(xy, 0, 0), QORMathVector(0, xy, 0), QORMathVector(0, 0, z), shift);
}

}  // namespace

TEST(PickedExtremes, SquaresAreHitWhereTheyAreDrawn) {
  // Size times xy is 0.5 in each case, so the same square one unit wide comes from very different
  // numbers. The last case flattens a square at z = 0.1 onto z = 0.
  const struct {
    float size;
    double xy, z;
  } cases[] = {{1e-6f, 5e5, 5e5}, {1e-9f, 5e8, 5e8}, {0.25f, 2, 0}};
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective})
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << "size " << c.size << ", projection " << projection);
      Stage stage(projection);
      stage.Add(MakeBag(Scale(c.xy, c.z, {0.4, 0.2, 0}), MakeSquare(0, 0, c.z == 0 ? 0.1f : 0, c.size, Red)));
      stage.Draw();
      int drawn = 0, wrong = 0;
      for (int y = 2; y < Stage::Height; y += 5)
        for (int x = 1; x < Stage::Width; x += 5) {
          const Pick pick(stage.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 0);
          const bool shown = stage.At(x, y) != stage.At(0, 0);
          drawn += shown;
          // A pixel that is shown needs exactly one path; two count as wrong as well as none.
          wrong += shown != (pick.Count() == 1);
          if (!pick.Best()) continue;
          // Rows of pixels run downwards while y runs upwards, hence the swapped difference. The
          // square lies at z = 0, where a unit has the same number of pixels in both projections.
          const QORMathPoint expected((x + 0.5 - CenterX) / Stage::PixelsPerUnit,
                                      (CenterY - y - 0.5) / Stage::PixelsPerUnit, 0);
          ASSERT_LT(pick.Best()->GetGlobalIntersectionPoint().DistanceTo(expected), 1e-3);
          ASSERT_NEAR(pick.Best()->GetGlobalNormal().z, 1, 1e-5);
        }
      // The square is 50 pixels wide, so a step of 5 meets it 10 times in each direction.
      EXPECT_EQ(drawn, 100);
      EXPECT_EQ(wrong, 0);
    }
}

TEST(PickedExtremes, FlattenedLinesAndMarkersAreHitOnTheirImage) {
  const float line[] = {-1, 0, -1, 1, 0, 2}, point[] = {0, -1, 3};
  Stage stage;
  stage.Add(MakeBag(Scale(1, 0, {0.4, 0.2, 1}), MakeRep(new QOR3DLineGP(line, 2, 1, 1), LineLook(Red))));
  stage.Add(MakeBag(Scale(1, 0, {0.4, 0.2, 1}), MakeRep(new QOR3DMarkerGP(point, 1, DOT, 1), LineLook(Red))));
  // Moved by (0.4, 0.2), the line lies 10 pixels above the centre and the marker, at y = -0.8, 40
  // pixels below it. Both are met 20 pixels to the right.
  for (const float y : {CenterY - 10, CenterY + 40}) {
    const Pick pick(stage.GetSupport(), CenterX + 20, y, 1);
    ASSERT_EQ(pick.Count(), 1);
    EXPECT_NEAR(pick.Best()->GetGlobalIntersectionPoint().z, 1, 1e-5);
  }
  EXPECT_EQ(Pick(stage.GetSupport(), CenterX, CenterY, 1).Count(), 0);

  const float slope[] = {0, 0, 10, 30};
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  // The second axis is 0, so (x, y) goes to (2x - 80, 50): the slope becomes a level line from
  // (-80, 50) to (-60, 50), and the cursor at (-70, 50) meets its middle.
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(2, 0), QORMathVector2Df(0, 0), QORMathPoint2Df(-80, 50)));
  bag->AddChild(QOR2DCustomRep::CreateRep(new QOR2DLineGP(slope, 2, 1, 1), Ink));
  AddSheet(stage, bag);
  const Pick pick(stage.GetSupport(), CenterX - 70, CenterY - 50, 1);
  ASSERT_EQ(pick.Count(), 1);
  EXPECT_LT(pick.Best()->GetGlobalIntersectionPoint().DistanceTo(QORMathPoint(-70, 50, 0)), 1e-3);
}

// The cells are 19 pixels wide and 30 high, and begin in the middle of the picture.
TEST(PickedExtremes, ATextWithARectangleGivesCharacterAndCaret) {
  const float at[] = {0, 0};
  auto* const text = new QOR2DGeometricTextGP(
      at, "HHH", 30, 0, 3, 1, QORFont::sGetFont("SSS2.font", 0, false), 0, 0, 0, 1, 0, 0, 0xFFFFFFFF);
  // The rectangle is given from -15 to 15, yet below y = 25 is a hit and y = -3 a miss: the cells,
  // from 0 to 30, decide.
  text->SetApplicativePickingRectangle(0, 57, -15, 15);
  QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep(text, Ink);
  rep->SetBoundingElement(QOR2DBoundingBox(-90, 90, -90, 90));
  Stage stage;
  AddSheet(stage, rep);
  constexpr int Miss = -1;
  // The caret goes to the nearer side of the cell: in cell 1, from 19 to 38 with its middle at
  // 28.5, x = 25 gives caret 1 and x = 32 gives 2. A cursor 1.5 pixels beside the text still hits,
  // one 3 pixels away doesn't.
  const struct {
    float x, y;
    int caret, character;
  } cases[] = {{3, 5, 0, 0},     {16, 5, 1, 0},     {25, 25, 1, 1},   {32, 5, 2, 1},     {55, 5, 3, 2},
               {-1.5f, 5, 0, 0}, {58.5f, 31, 3, 2}, {-3, 5, 0, Miss}, {25, 33, 0, Miss}, {25, -3, 0, Miss}};
  for (const auto& c : cases) {
    const Pick pick(stage.GetSupport(), CenterX + c.x, CenterY - c.y, 1);
    // The id holds the caret above the lower 16 bits and the character in them. For a miss, caret
    // 0 and character -1 add up to Miss itself.
    EXPECT_EQ(pick.Best() ? pick.Best()->GetId() : Miss, (c.caret << 16) + c.character) << c.x << ", " << c.y;
  }
}

TEST(PickedExtremes, ASmallTextIsPickedFromEndToEnd) {
  const QORFont* const font = VisFontServices::GetVisFontServices()->GetFont(
      "Liberation Sans", QORFontStyleBold, QORFontMappingSubstitutes, 0xFFFFFFFF);
  const float at[] = {-20, 0};
  Stage stage;
  AddSheet(stage, QOR2DCustomRep::CreateRep(new QOR2DGeometricTextGP(at, "illi.illi.illi", 4, 0, 2, 1, font,
                                                                     0, 0, 0, 1, 0, 0, 0xFFFFFFFF),
                                            Ink));
  stage.Draw();
  int seen = 0;
  for (int x = 0; x < Stage::Width; ++x) {
    bool isSeen = false;
    for (int y = 0; y < Stage::Height; ++y) isSeen |= stage.At(x, y) != stage.At(0, 0);
    if (!isSeen) continue;
    ++seen;
    EXPECT_TRUE(Pick(stage.GetSupport(), static_cast<float>(x) + 0.5f, CenterY, 3).Best()) << x;
  }
  // Without this an empty picture would pass, as no column would be picked.
  EXPECT_GT(seen, 10);
}

TEST(PickedExtremes, ADerivedRenderMayGetIndexedLinesOutsideTheWindow) {
  struct Render : QORPickingRender {
    using QORPickingRender::QORPickingRender;
    bool LooksBeyondWindow() const override { return beyond; }
    using QORPickingRender::IsOutside3DViewport;
    int IsOutside3DViewport(const QOR3DBoundingSphere&) override { return 0; }
    // Notes the x of each point instead of picking. getPoint takes a place in the list of indices
    // and not the index itself, so indices 2, 0, 1 give 3, 1, 2.
    void PickIndexedLine(int count, int, const std::function<const float*(int)>& getPoint) override {
      for (int i = 0; i < count; ++i) xs.push_back(*getPoint(i));
    }
    bool beyond = false;
    std::vector<float> xs;
  };
  float points[] = {1, 0, 0, 2, 0, 0, 3, 0, 0};
  unsigned indices[] = {2, 0, 1};
  Stage stage;
  QOR3DCustomRep* const rep = MakeRep(new QOR3DIndexedLineGP(points, 3, 3, indices, 1, 1, 1), LineLook(Red));
  // These bounds reach from x = 1 to 3, while the cursor stands at x = -1, over the square. So the
  // window meets the bag but not the line, whose points arrive only if the render looks beyond its
  // window.
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(2, 0, 0), 1));
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), rep);
  bag->AddChild(MakeSquare(-1, 0, 0, 0.5f, Red));
  stage.Add(bag);
  for (const bool beyond : {false, true}) {
    QORPickPathList hits;
    Render render(stage.GetSupport(), CenterX - 50, CenterY, 1, 1, hits);
    render.beyond = beyond;
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    EXPECT_EQ(render.xs, (beyond ? std::vector<float>{3, 1, 2} : std::vector<float>{}));
  }
}

// Its foot lies in both planes.
TEST(PickedExtremes, AnArrowTellsItselfWhetherItLiesInAPlane) {
  Stage stage;
  QORPickPathList hits;
  QORPickingRender source(stage.GetSupport(), 0, 0, 1, 1, hits);
  const Held<QOR3DFixedArrowGP> arrow(new QOR3DFixedArrowGP({}, QORMathDirectionf(1, 0, 0), 10, 2, 0));
  // The arrow runs along x: it stays in the plane with normal z, verdict 0, and leaves the one
  // with normal x, verdict 1.
  for (const auto& [normal, verdict] :
       {std::pair{QORMathVectorf(0, 0, 1), 0}, {QORMathVectorf(1, 0, 0), 1}}) {
    QORIsInPlaneSupportRender render(source);
    render.SetPlane(normal, {});
    render.DrawDynamicGP(*arrow);
    EXPECT_EQ(render.GetVerdict(), verdict);
  }
}
