// The same for drawings: what is drawn last lies on top.

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <random>

#include "Image/QORPixelImage.h"
#include "drawing/QORGraphicsDriver.h"
#include "geometry/QOR3x3Matrix.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "primitives/QORGPTypes.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DTo3DRep.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

// Opaque black in the byte order of At, with red on top and alpha at the bottom. It equals the
// background, so a pixel of this value counts as empty.
constexpr uint32_t Black = 0x000000FF;

// Ten pixels are a unit; the origin is the lower left corner.
class PickedSheet : public testing::Test {
 protected:
  // At ten pixels to a unit, the sheet is 20 units wide and 15 high.
  static constexpr int Width = 200, Height = 150, PixelsPerUnit = 10;

  PickedSheet() {
    QORSupport* const description = new QORSupport(Width, Height, nullptr);
    support = createSupport(description, nullptr, nullptr, 1);
    description->Release();
    support->SetBackgroundColor(0, 0, 0);
    support->SetCullingPrecision(0);
    // Joining two enumerators gives an integer, hence the cast. The anchor puts the origin into
    // the lower left corner, which Scatter relies on: its shifts are never negative.
    viewpoint->SetAnchor(static_cast<QOR2DViewpoint::Anchor>(QOR2DViewpoint::Left | QOR2DViewpoint::Bottom));
    viewpoint->SetZoom(PixelsPerUnit / support->GetMMInSupportUnit());
    support->AddViewpoint(viewpoint, 0);
  }
  // The image is still null if PickAll has not run.
  ~PickedSheet() override {
    if (image) image->Release();
    support->Release();
  }

  // All numbers come from one generator with a fixed seed. The fixture is built anew for each
  // test, so an added or moved call changes only the rest of the picture in its own test.
  float Roll(float from, float to) { return std::uniform_real_distribution<float>(from, to)(random); }
  // Somewhere on the sheet, turned and scaled under two bags.
  void Scatter(QORGraphicPrimitive* gp) {
    // Wraps a child in a bag that turns, scales and shifts it. The two columns are at right angles
    // and both as long as the scale, so shapes are not skewed: angle 0 and scale 1.5 give (1.5, 0)
    // and (0, 1.5).
    const auto place = [this](QOR2DRep* child, float range) {
      const float angle = Roll(0, 6.3f), scale = Roll(0.7f, 1.5f);
      const float c = scale * std::cos(angle), s = scale * std::sin(angle);
      QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
      bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(c, s), QORMathVector2Df(-s, c),
                                  QORMathPoint2Df(Roll(0, range), Roll(0, range))));
      bag->AddChild(child);
      return bag;
    };
    // The first colour is 0x3B1D07FF, the second 0x763A0EFF. The factor is odd, so the upper three
    // bytes do not repeat within 2^24 colours and are not zero before that. A colour thus stands
    // for one element and is never Black.
    const uint32_t color = ++colors * 0x3B1D07u << 8 | 0xFF;
    QOR2DBagRep* const inner = place(QOR2DCustomRep::CreateRep(gp, {0xFF041400, color}), 1);
    QOR2DBagRep* const outer = QOR2DBagRep::CreateRep();
    outer->SetMatrix(QOR3x3Matrix(QORMathVector2Df(Roll(2, 12), Roll(2, 12))));
    outer->AddChild(place(inner, 1));
    viewpoint->AddRep(outer);
  }
  uint32_t At(int x, int y) const {
    // Rows are counted from below here but from above in the image: y = 0 reads row 149. The first
    // byte is widened to unsigned before its shift, as a shift by 24 could reach the sign bit of
    // an int.
    const unsigned char* const pixel = image->GetPixelsToRead() + 4 * ((Height - 1 - y) * Width + x);
    return uint32_t{pixel[0]} << 24 | pixel[1] << 16 | pixel[2] << 8 | pixel[3];
  }

  struct Tally {
    int pixels = 0;    // that show something
    int notFound = 0;  // what they show was not among the hits
    // The best hit is missing or has another colour than the pixel. A pixel without hits counts
    // here and in notFound.
    int notFirst = 0;
  };
  // Draws the sheet once, then clicks the middle of every second pixel in both directions, at most
  // 7500 of them. Empty pixels are skipped, so a hit beside an element is not looked for. The
  // image of an earlier call is passed back in, and the member then holds what the destructor
  // releases.
  Tally PickAll(float halfSize) {
    support->Draw();
    image = support->GrabPixelImage(0, 0, Width, Height, image, 0);
    Tally tally;
    for (int y = 0; y < Height; y += 2)
      for (int x = 0; x < Width; x += 2) {
        const uint32_t shown = At(x, y);
        if (shown == Black) continue;
        const Pick pick(*support, static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, halfSize);
        ++tally.pixels;
        tally.notFirst += !pick.Best() || GetColor(*pick.Best()) != shown;
        tally.notFound += std::none_of(pick.All().begin(), pick.All().end(),
                                       [shown](QORPickPath* hit) { return GetColor(*hit) == shown; });
      }
    return tally;
  }

  std::mt19937 random{1};
  uint32_t colors = 0;
  QORSupport* support;
  // Made before the body of the constructor runs, which sets it up and adds it to the support.
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint(QORMathPoint2Df(), 1);
  QORPixelImage* image = nullptr;
};

}  // namespace

TEST_F(PickedSheet, Areas) {
  // At x = 1.5 the area ends at y = 1, while the straight line from (0, 0) to (3, 3) is at 1.5
  // there. A pick at (1.5, 1.2) must therefore miss it, though it lies between the corners.
  const float arrow[] = {0, 0, 3, 0, 3, 3, 1.5f, 1};  // hollow on one side
  for (int i = 0; i < 20; ++i) Scatter(new QOR2DPolygonGP(arrow, 4, 1, 0, nullptr, nullptr, nullptr));
  for (const float halfSize : {0, 3}) {  // what reaches into the window comes behind what is under the cursor
    const Tally tally = PickAll(halfSize);
    EXPECT_GT(tally.pixels, 2000);
    EXPECT_EQ(tally.notFirst, 0) << halfSize;
  }
}

// In space, at a slant. The lower area is made of two triangles, whose common edge leads below the clicks.
TEST(PickedSheetInSpace, ElementsAreHitAsTheyCover) {
  const float line[] = {-1, 0, 1, 0};
  for (const bool isLine : {false, true}) {
    Stage stage;
    QOR2DBagRep* const plan = QOR2DBagRep::CreateRep();
    // Elements cover each other in the order in which they are added, so the lower one has to come
    // first. Both lie in one plane and have the same colour; only the leaf tells them apart.
    const auto add = [&](QORGraphicPrimitive* gp, const QORGraphicAttributeSet& look) {
      QOR2DCustomRep* const element = QOR2DCustomRep::CreateRep(gp, look);
      element->SetBoundingElement(QOR2DBoundingBox(-2, 2, -2, 2));
      plan->AddChild(*element);
      return element;
    };
    add(new QOR2DRectangleGP(QORFilled, -2, -2, 2, 2), FaceLook(Black));
    const QORRep* const upper =
        isLine ? add(new QOR2DLineGP(line, 2, QORCopyPoints, QORLineOpen), LineLook(Black))
               : add(new QOR2DRectangleGP(QORFilled, -2, -2, 2, 1), FaceLook(Black));
    stage.Add(QOR2DTo3DRep::CreateRep(plan, {}, {1, 0, 0}, {0, 1, 0}, 0));
    for (const QORMathDirectionf& sight :
         {QORMathDirectionf(0.3f, 0.5f, -0.8f), {-0.7f, 0.2f, -0.5f}, {0.3f, 0.95f, -0.05f}}) {
      // Looks at the origin from ten sight vectors back, so the middle of the stage shows a point
      // that belongs to both elements. The last sight is almost level with the plane.
      stage.GetViewpoint().Set(QORMathPoint() - QORMathVector(sight) * 10, sight, {0, 0, 1});
      // The clicks are at most 2 pixels off the middle and the window reaches 3, so the middle is
      // always within it.
      for (int x = -2; x <= 2; ++x) {
        const Pick pick(stage.GetSupport(), Stage::Width / 2.f + static_cast<float>(x), Stage::Height / 2.f,
                        3);
        ASSERT_NE(pick.Best(), nullptr);
        EXPECT_EQ(GetLeaf(*pick.Best()), upper) << isLine << ' ' << sight.x << ' ' << x;
        QORPickPathList near;
        QORPickingNeighbourhoodRender snap(stage.GetSupport(), Stage::Width / 2.f + static_cast<float>(x),
                                           Stage::Height / 2.f, 3, near);
        snap.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
        // The first hit is only taken once the list is sorted by closeness.
        near.SortGraphicAttributeSet(QORPickClosest);
        ASSERT_GT(near.GetPathCount(), 0);
        EXPECT_EQ(GetLeaf(*near.GetPickPathList()[0]), upper) << isLine << ' ' << sight.x << ' ' << x;
      }
    }
  }
}

// A plan that is seen from its side, just above the cursor: its plane meets the ray in front of the ball.
TEST(PickedSheetInSpace, LiesBehindWhatHidesItsSide) {
  Stage stage;
  QOR3DRep* const ball = MakeBall(0, 0, 0, 0.3f, Black);
  stage.Add(ball);
  stage.Add(MakeBall(1, 0, 2, 0.3f, Black));
  QOR2DBagRep* const plan = QOR2DBagRep::CreateRep();
  const float line[] = {0, -1, 0, 1};
  QOR2DCustomRep* const wall =
      QOR2DCustomRep::CreateRep(new QOR2DLineGP(line, 2, QORCopyPoints, QORLineOpen), LineLook(Black));
  wall->SetBoundingElement(QOR2DBoundingBox(-1, 1, -1, 1));
  plan->AddChild(*wall);
  // The line runs from z = -4 to z = -2, behind the ball. Its plane, however, meets y = 0 at 0.03
  // / 0.0086 = 3.49 along the second axis, which is z = 0.49 and thus in front of the ball, whose
  // surface ends at 0.3. A depth taken from the plane instead of the line would put the plan
  // first.
  stage.Add(QOR2DTo3DRep::CreateRep(plan, {0, 0.03f, -3}, {1, 0, 0}, {0, -0.0086f, 1}, 0));
  const Pick pick(stage.GetSupport(), Stage::Width / 2.f, Stage::Height / 2.f, 3);
  ASSERT_EQ(pick.Count(), 2);
  EXPECT_EQ(GetLeaf(*pick.Best()), ball);
}

// What it leaves is drawn whole, and may be clicked.
TEST(PickedSheetInSpace, ShowsWhatAClippingBoxReaches) {
  // Six planes bound the box: x from -2 to 0, y and z from -1 to 1.
  const float points[] = {-2, 0, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1},
              normals[] = {-1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, -1, 0, 0, 1};
  int shown = 0;
  for (int step = 0; step < 20; ++step) {
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.GetSupport().SetBoxPointAndNormal(6, points, normals);
    QOR2DBagRep* const plan = QOR2DBagRep::CreateRep();
    const float x = 0.31f + 0.02f * static_cast<float>(step);
    // The first area, from -1.3 to -0.7, lies in the box, so the plan as a whole reaches into it
    // at each step. The second starts beyond the box, 0.01 away at first and 0.39 at the last
    // step.
    for (const float middle : {-1.f, x}) {
      const float left = middle - 0.3f, right = middle + 0.3f;
      QOR2DCustomRep* const area = QOR2DCustomRep::CreateRep(
          new QOR2DRectangleGP(QORFilled, left, -0.3f, right, 0.3f), FaceLook(0xCC3311FF));
      area->SetBoundingElement(QOR2DBoundingBox(left, right, -0.3f, 0.3f));
      plan->AddChild(*area);
    }
    stage.Add(QOR2DTo3DRep::CreateRep(plan, {}, {1, 0, 0}, {0, 1, 0}, 0));
    stage.Draw();
    const int column = Stage::Width / 2 + static_cast<int>(x * Stage::PixelsPerUnit);
    // The picture decides what is expected, and the click has to agree with it. The test does not
    // say at which step the area vanishes.
    const bool isShown = stage.At(column, Stage::Height / 2) != Black;
    const Pick pick(stage.GetSupport(), static_cast<float>(column), Stage::Height / 2.f, 0);
    EXPECT_EQ(pick.Count() != 0, isShown) << x;
    shown += isShown;
  }
  // Both cases have to occur among the 20 steps, or the comparison would have tried only one of
  // them.
  EXPECT_GT(shown, 0);
  EXPECT_LT(shown, 20);
}

// In a window there may be several of them.
TEST_F(PickedSheet, LinesAndMarkers) {
  const float line[] = {-2, 0, 1, 0, 2, 3}, point[] = {0, 0};
  for (int i = 0; i < 20; ++i) {
    Scatter(new QOR2DLineGP(line, 3, 1, 1));
    Scatter(new QOR2DMarkerGP(point, 1, DOT, 1));
  }
  // Only notFound is checked, since the best hit in the window may be a neighbour of the one that
  // the pixel shows.
  const Tally tally = PickAll(1.5f);
  EXPECT_GT(tally.pixels, 300);
  EXPECT_EQ(tally.notFound, 0);
}
