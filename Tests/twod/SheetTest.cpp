// What a 2D viewpoint shows in a frame of the software driver.
#include <algorithm>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <limits>
#include <map>
#include <vector>

#include "Image/QORPixelImage.h"
#include "System/list.h"
#include "culling/QORCullingRender.h"
#include "culling/QORPooledDisplayList.h"
#include "drawing/QORGraphicsDriver.h"
#include "fonts/QORFont.h"
#include "fonts/VisFontServices.h"
#include "geometry/QOR3x3Matrix.h"
#include "primitives/QORCharacterFont.h"
#include "support/QORSupport.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DFixedArrowGP.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DImagePixelGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DPolyPolygonGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DQuadStripGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DScissorBagRep.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

// Packed as At packs them: red in the highest byte, then green, blue and alpha. Black is the
// background, so a pixel of another value counts as drawn.
constexpr uint32_t Black = 0x000000FF, Red = 0xCC3311FF, Blue = 0x2040C0FF;

// Starts inside out, so the first pixel sets the four sides and an empty picture gives a width
// below zero. Both ends belong to the box, hence the 1. Rows are those of At, counted from below,
// so top is the lowest row that is lit and bottom the highest.
struct Box {
  int left = 1000, top = 1000, right = -1, bottom = -1;
  int GetWidth() const { return right - left + 1; }
  int GetHeight() const { return bottom - top + 1; }
};

// A unit of the sheet is ten pixels long; its origin lies in the lower left corner.
class SheetTest : public testing::Test {
 protected:
  static constexpr int Width = 200, Height = 100, PixelsPerUnit = 10;

  SheetTest() {
    QORSupport* const description = new QORSupport(Width, Height, nullptr);
    support = createSupport(description, nullptr, nullptr, 1);
    description->Release();
    support->SetBackgroundColor(0, 0, 0);
    support->SetCullingPrecision(0);
    viewpoint->SetAnchor(static_cast<QOR2DViewpoint::Anchor>(QOR2DViewpoint::Left | QOR2DViewpoint::Bottom));
    // A unit becomes as long as the zoom times the pixels of a millimetre; dividing by the latter
    // gives PixelsPerUnit whatever the resolution of the support.
    viewpoint->SetZoom(PixelsPerUnit / support->GetMMInSupportUnit());
    support->AddViewpoint(viewpoint, 0);
  }
  ~SheetTest() override {
    if (image) image->Release();
    support->Release();
  }

  static QOR2DCustomRep* MakeRep(QORGraphicPrimitive* gp, uint32_t color = Red) {
    return QOR2DCustomRep::CreateRep(gp, {0xFF041400, color});
  }
  static QOR2DGeometricTextGP* MakeText(const char* text, float height, float y = 3,
                                        const char* font = "Liberation Sans") {
    const unsigned version = QORFont::sGetVisuFontCurrentVersion();
    const float at[] = {5, y};
    return new QOR2DGeometricTextGP(at, text, height, 0, 3, 1,
                                    VisFontServices::GetVisFontServices()->GetFont(
                                        font, QORFontStyleRegular, QORFontMappingSubstitutes, version),
                                    0, 0, 0, 1, 0, 0, version);
  }
  void Add(QOR2DRep* rep) {
    reps.push_back(rep);
    viewpoint->AddRep(rep);
  }
  void Add(QORGraphicPrimitive* gp, uint32_t color = Red) { Add(MakeRep(gp, color)); }
  // What has been added is gone.
  void Clear() {
    // Takes the reps out of the viewpoint before they are destroyed, so it is not left with dead
    // ones. The image stays, which is why tests may call Clear first and measure afterwards.
    viewpoint->RemoveAll(QORVisRoleMain);
    for (QORRep* const rep : reps) rep->Destroy();
    reps.clear();
  }

  void Draw() {
    support->Draw();
    // The image of the last frame is passed in for reuse, so a test that compares frames copies
    // the pixels before it draws again.
    image = support->GrabPixelImage(0, 0, Width, Height, image, 0);
  }
  // From the lower left corner, as on the sheet.
  uint32_t At(int x, int y) const {
    const unsigned char* const pixel = image->GetPixelsToRead() + 4 * (y * Width + x);
    // The first byte is widened before the shift: as an int, values from 128 up would run into the
    // sign bit. Positions are not checked, so x and y must lie within the image.
    return uint32_t{pixel[0]} << 24 | pixel[1] << 16 | pixel[2] << 8 | pixel[3];
  }
  Box GetBox() const {
    Box box;
    for (int y = 0; y < Height; ++y)
      for (int x = 0; x < Width; ++x) {
        if (At(x, y) == Black) continue;
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x), std::max(box.bottom, y)};
      }
    return box;
  }
  int Count() const {
    int count = 0;
    for (int i = 0; i < Width * Height; ++i) count += At(i % Width, i / Width) != Black;
    return count;
  }

  QORSupport* support;
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint(QORMathPoint2Df(), 1);
  QORPixelImage* image = nullptr;
  std::vector<QOR2DRep*> reps;
};

}  // namespace

TEST_F(SheetTest, ShowsAreasAndLinesInTheirPlace) {
  // Both contours run the same way round, so the inner square becomes a hole by the even-odd rule
  // and not by its direction.
  const float frame[] = {1, 1, 6, 1, 6, 6, 1, 6, 3, 3, 4, 3, 4, 4, 3, 4};
  const int contours[] = {4, 4};
  Add(new QOR2DPolyPolygonGP(frame, contours, 2, 1));
  // The extra 0.05 puts the lower edge at 10.5 pixels, in the middle of row 10 and not on the
  // border of two rows.
  Add(new QOR2DRectangleGP(0, 10.05f, 1.05f, 15, 6), Blue);
  Draw();
  EXPECT_EQ(At(20, 20), Red);
  EXPECT_EQ(At(35, 35), Black) << "the hole";
  EXPECT_EQ(At(125, 10), Blue);
  EXPECT_EQ(At(125, 35), Black) << "an outline";
  const std::vector<unsigned char> first(image->GetPixelsToRead(),
                                         image->GetPixelsToRead() + 4 * Width * Height);
  Draw();
  EXPECT_TRUE(std::equal(first.begin(), first.end(), image->GetPixelsToRead())) << "every frame is the same";
}

TEST_F(SheetTest, BagsPlaceAndHideTheirChildren) {
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  // Twice the size and 10 units to the right: the unit square covers 10 to 12, that is pixels 100
  // to 119.
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(2, 0), QORMathVector2Df(0, 2), QORMathPoint2Df(10, 0)));
  QOR2DCustomRep* const square = MakeRep(new QOR2DRectangleGP(1, 0, 0, 1, 1));
  bag->AddChild(square);
  Add(bag);
  Draw();
  const Box box = GetBox();
  EXPECT_EQ(box.left, 100);
  EXPECT_EQ(box.GetWidth(), 2 * PixelsPerUnit);

  // Hidden things are seen in the hidden space only, also below a bag that is not hidden.
  square->SetShowMode(1, 0);
  Draw();
  EXPECT_EQ(Count(), 0);
  viewpoint->SetShowSpace(0);
  Draw();
  EXPECT_EQ(At(110, 10), Red);
}

TEST_F(SheetTest, SymbolsKeepTheirSize) {
  const auto draw = [&](QORGraphicPrimitive* gp, float zoom, float scale) {
    Clear();
    QOR2DBagRep* const first = QOR2DBagRep::CreateRep();
    QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
    // Of two under different matrices the second one is of interest.
    first->SetMatrix(QOR3x3Matrix(QORMathVector2Df(9, 0), QORMathVector2Df(0, 9), QORMathPoint2Df(500, 0)));
    // Lies 500 units away, outside the 20 that are seen, and so adds nothing to the box. The
    // factor 9 would show in the second symbol if the matrix of the first were kept.
    first->AddChild(MakeRep(new QOR2DFixedArrowGP(QORMathPoint2Df(), QORMathDirection2Df(1, 0), 1, 0, 0)));
    bag->SetMatrix(
        QOR3x3Matrix(QORMathVector2Df(scale, 0), QORMathVector2Df(0, scale), QORMathPoint2Df(2, 2)));
    bag->AddChild(MakeRep(gp));
    Add(first);
    Add(bag);
    viewpoint->SetZoom(zoom * PixelsPerUnit / support->GetMMInSupportUnit());
    Draw();
    return GetBox().GetWidth();
  };
  const float point[] = {0, 0};
  for (const auto& [zoom, scale] : {std::pair(1.f, 1.f), std::pair(2.f, 1.f), std::pair(1.f, 3.f)}) {
    // The arrow's length is in millimetres on the support, so neither zoom nor matrix may change
    // it. The marker is measured in pixels and stays 13 wide.
    QOR2DFixedArrowGP* const arrow =
        new QOR2DFixedArrowGP(QORMathPoint2Df(), QORMathDirection2Df(1, 0), 20, 5, 0);
    EXPECT_NEAR(draw(arrow, zoom, scale), 20 * support->GetMMInSupportUnit(), 2) << zoom << " " << scale;
    EXPECT_EQ(draw(new QOR2DMarkerGP(point, 1, FULLSQUARE2, 1), zoom, scale), 13) << zoom << " " << scale;
  }
}

TEST_F(SheetTest, TextsFillTheirBox) {
  const QORUnicodeString text("HHHH");
  QOR2DAnnotationTextGP* const gp = new QOR2DAnnotationTextGP(QORMathPoint2Df(5, 5), text, BASELEFT, 0, 0);
  Add(gp);
  Draw();
  const Box plain = GetBox();
  int width, height, descent;
  support->GetCharacterFont()->GetStringSize(text, &width, &height, &descent, 0);
  EXPECT_NEAR(plain.GetWidth(), width, 4);
  EXPECT_LT(plain.GetHeight(), height - descent + 1);
  EXPECT_NEAR(plain.top, 50, 1) << "the base line";
  // Changes the primitive that the rep already holds; the next frame must follow and not reuse the
  // narrower letters.
  gp->SetAnnotationTextFont(2, 0);
  Draw();
  EXPECT_GT(GetBox().GetWidth(), plain.GetWidth()) << "bold";

  // Too small to be read: a dash as long as the text has letters.
  Clear();
  Add(new QOR2DAnnotationTextGP(QORMathPoint2Df(5, 5), text, BASELEFT, 0.2f, 0));
  Draw();
  EXPECT_EQ(Count(), 4);
}

TEST_F(SheetTest, SmallLettersKeepThinStrokes) {
  for (const auto& [text, height, expected] :
       {std::tuple("±", 0.9f, 2), std::tuple("□", 0.9f, 2), std::tuple("\t", 0.9f, 2),
        std::tuple("−", 0.7f, 1), std::tuple("‒", 0.7f, 1)})
    for (float y = 3; y < 3.1f; y += 0.01f) {
      // The text moves up by a tenth of a pixel in each pass, over about a whole pixel in sum, so
      // that strokes which would fall between two rows are met as well.
      Add(MakeText(text, height, y));
      Draw();
      int bars = 0;
      for (int row = 0; row < Height; ++row) {
        int lit = 0;
        for (int x = 0; x < Width; ++x) lit += At(x, row) != Black;
        // Upright strokes light few pixels of a row, level ones more than 3, so this counts level
        // strokes: 2 for the plus-minus and the empty box, 1 for the minus. A stroke smeared over
        // two rows would count twice.
        bars += lit > 3;
      }
      EXPECT_EQ(bars, expected) << text << " " << y;
      Clear();
    }
}

// Strokes stand in for large letters one by one, and not for those that their font lacks.
TEST_F(SheetTest, SmallLettersStandWhereLargeOnesDo) {
  for (const char* const text : {"WWWW", "illi", ":", "     A", "図番: A-1234"}) {
    Box boxes[2];
    int counts[2];
    for (int i = 0; i < 2; ++i) {
      // 9.9 and 10 pixels high: nearly the same size, but on either side of the limit between
      // strokes and real letters, so the two pictures should nearly cover each other.
      Add(MakeText(text, i ? 1 : 0.99f));
      Draw();
      boxes[i] = GetBox();
      counts[i] = Count();
      Clear();
    }
    EXPECT_NEAR(boxes[0].left, boxes[1].left, 2) << text;
    EXPECT_NEAR(boxes[0].right, boxes[1].right, 2) << text;
    EXPECT_LT(counts[0], 1.2 * counts[1]) << text;
  }
}

TEST_F(SheetTest, SmallUnderscoresMakeALine) {
  for (const float height : {0.5f, 0.9f}) {
    Add(MakeText("____", height));
    Draw();
    // As many pixels as columns: a gap between the four signs would give fewer, a second row more.
    EXPECT_EQ(Count(), GetBox().GetWidth()) << height;
    Clear();
  }
}

TEST_F(SheetTest, SmallSymbolsAreNoLetters) {
  Add(MakeText("m", 0.9f, 3, "StandardSymbolsPS.otf"));
  Draw();
  // In this font the letter m stands for the Greek mu, whose foot reaches below the base line at
  // row 30; a Latin m would stand on it.
  EXPECT_LT(GetBox().top, 3 * PixelsPerUnit - 1) << "the foot of a micro sign";
}

// The sign for missing characters is empty in these fonts.
TEST_F(SheetTest, SmallTextsLeaveAGapWhereTheirFontDoes) {
  Add(MakeText("\t", 0.9f, 3, "NimbusSans-Regular.otf"));
  Add(MakeText("_", 0.9f, 3, "D050000L.pfb"));
  Draw();
  EXPECT_EQ(Count(), 0);
}

TEST_F(SheetTest, SmallTextsLookAlikeInBothFormatsOfAFont) {
  std::vector<unsigned char> pictures[2];
  for (int i = 0; i < 2; ++i) {
    Add(MakeText("Ø35 ±0,1 = W_il", 0.9f, 3, i ? "NimbusSans-Regular.pfb" : "NimbusSans-Regular.otf"));
    Draw();
    pictures[i].assign(image->GetPixelsToRead(), image->GetPixelsToRead() + 4 * Width * Height);
    Clear();
  }
  EXPECT_TRUE(pictures[0] == pictures[1]);
}

TEST_F(SheetTest, SmallTextsAreNoBars) {
  Add(MakeText("HHHHHHHH", 0.2f));
  Draw();
  // Letters 2 pixels high could easily fill their box and look like a bar, so less than half of it
  // may be lit.
  EXPECT_LT(2 * Count(), GetBox().GetWidth() * GetBox().GetHeight());

  Clear();
  Add(MakeText("0", 0.4f));
  Draw();
  const Box zero = GetBox();
  EXPECT_EQ(At(zero.left + 1, (zero.top + zero.bottom) / 2), Black) << "its hole";

  Clear();
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  bag->AddChild(MakeRep(MakeText("H", 0.9f)));
  Add(bag);
  Draw();
  // Measured before the bag sets a thickness for its children to inherit. The strokes in place of
  // letters must not grow by it.
  const int count = Count();
  bag->SetThickness(5);
  bag->SetInheritanceMode(QORInheritThickness);
  Draw();
  EXPECT_EQ(Count(), count) << "letters aren't lines";
}

TEST_F(SheetTest, ScissorsNarrowOneAnother) {
  // From the third number on these are corners as x, y pairs. The outer polygon spans 1 to 9 both
  // ways, the inner one 5 to 15 by 5 to 8, so what they share is 50 to 90 by 50 to 80 in pixels.
  const float outer[] = {-1, 4, 1, 1, 9, 1, 9, 9, 1, 9}, inner[] = {1, 4, 5, 5, 15, 5, 15, 8, 5, 8};
  QOR2DScissorBagRep* const first = QOR2DScissorBagRep::CreateRep();
  QOR2DScissorBagRep* const second = QOR2DScissorBagRep::CreateRep();
  first->SetScissorPolygon(outer);
  second->SetScissorPolygon(inner);
  second->AddChild(MakeRep(new QOR2DRectangleGP(1, 0, 0, 20, 10)));
  first->AddChild(second);
  // Added after the inner bag on purpose: it is cut by the outer polygon alone, provided that
  // leaving the inner bag brings that one back.
  first->AddChild(MakeRep(new QOR2DRectangleGP(1, 0, 0, 3, 3), Blue));
  Add(first);
  Add(MakeRep(new QOR2DRectangleGP(1, 18, 0, 20, 2), Blue));
  Draw();
  EXPECT_EQ(At(70, 60), Red);
  EXPECT_EQ(At(70, 30), Black) << "outside the inner one";
  EXPECT_EQ(At(120, 60), Black) << "outside the outer one";
  EXPECT_EQ(At(20, 20), Blue) << "behind the inner one the outer one counts again";
  EXPECT_EQ(At(5, 5), Black);
  EXPECT_EQ(At(190, 10), Blue);
}

TEST_F(SheetTest, AClippedViewShowsItsRectangle) {
  Add(new QOR2DRectangleGP(1, 0, 0, 20, 10));
  // The corners are in sheet units here: 5 to 15 becomes pixels 50 to 149, and 2 to 8 becomes rows
  // 20 to 79.
  viewpoint->CreateClippedViewport(QORMathPoint2Df(5, 2), QORMathPoint2Df(15, 8), 1);
  Draw();
  const Box box = GetBox();
  EXPECT_EQ(box.left, 50);
  EXPECT_EQ(box.right, 149);
  EXPECT_EQ(box.top, 20);
  EXPECT_EQ(box.bottom, 79);
}

TEST_F(SheetTest, ArcsWithoutASecondAxisAndThroughAngleZero) {
  const auto getBox = [this](QORGraphicPrimitive* arc) {
    Add(arc);
    Draw();
    Clear();
    return GetBox();
  };
  for (const bool isUpright : {false, true}) {  // circles seen from the side
    const double a = isUpright ? 0 : 3, b = isUpright ? 3 : 0;
    const Box box = getBox(new QOR2DArcEllipseGP(10, 5, a, b, 0, 2 * M_PI, 0, 0));
    EXPECT_NEAR(box.GetWidth(), 20 * a, 1);
    EXPECT_NEAR(box.GetHeight(), 20 * b, 1);
  }
  // From 315 to 45 degrees the end is smaller than the start, so the arc has to pass zero. It runs
  // from x = 10 + 3 * 0.707 = 12.12 to 13 and is 2 * 2.12 = 4.24 units high; the other way round
  // it would cover three quarters of the circle.
  const Box quarter = getBox(new QOR2DArcCircleGP(10, 5, 3, 1.75 * M_PI, 0.25 * M_PI, 0));
  EXPECT_NEAR(quarter.left, 121, 1);
  EXPECT_NEAR(quarter.right, 130, 1);
  EXPECT_NEAR(quarter.GetHeight(), 42, 2);
}

TEST_F(SheetTest, OnePointThatIsNoNumberIsLeftOut) {
  constexpr float nan = std::numeric_limits<float>::quiet_NaN();
  const float points[] = {5, 2, nan, 4, 15, 2, 15, 8, 5, 8};
  // A fan from the first corner, with indices counted from 1. Only the triangle 1, 2, 3 uses the
  // bad point; the other two cover the rectangle from (5, 2) to (15, 8) without it.
  const int kinds[] = {4}, lengths[] = {9}, indices[] = {1, 2, 3, 1, 3, 4, 1, 4, 5}, count = 5;
  for (const auto& make : std::initializer_list<std::function<QORGraphicPrimitive*()>>{
           [&] { return new QOR2DLineGP(points, count, 1, 2); },
           [&] { return new QOR2DPolygonGP(points, count, 1, 0, nullptr, nullptr, nullptr); },
           [&] { return new QOR2DPolygonGP(points, count, 1, 1, kinds, lengths, indices); },
           [&] { return new QOR2DPolyPolygonGP(points, &count, 1, 1); }}) {
    Add(make());
    Draw();
    Clear();
    const Box box = GetBox();
    EXPECT_NEAR(box.left, 50, 1);
    EXPECT_NEAR(box.top, 20, 1);
    EXPECT_NEAR(box.GetWidth(), 100, 2);
    EXPECT_NEAR(box.GetHeight(), 60, 2);
  }
}

// Wherever they begin, and whether they are convex, hollow, crossed, or stand still at a corner.
TEST_F(SheetTest, ContoursThatAHostDrawsLookAsPolygonsDo) {
  struct Contour final : QORDynamicGP {
    explicit Contour(const std::vector<float>& points) : points(points) {}
    void ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) override {
      render.ImmediateDraw2DPolygon(points.data(), static_cast<int>(points.size() / 2), 1, 0, nullptr,
                                    nullptr, nullptr, TessNone);
    }
    const std::vector<float> points;
  };
  const auto draw = [this](QORGraphicPrimitive* gp) {
    Add(gp);
    Draw();
    Clear();
    return std::vector(image->GetPixelsToRead(), image->GetPixelsToRead() + 4 * Width * Height);
  };
  for (std::vector<float> points : {std::vector<float>{2, 1, 15, 2, 14, 8, 9, 9, 3, 7},
                                    {2, 1, 10, 4, 18, 1, 10, 9},
                                    {5, 1, 10, 9, 15, 1, 3, 6, 17, 6},
                                    {8, 9, 9, 1, 18, 2, 17, 8, 3, 7, 4, 3, 7.5f, 3},
                                    {2, 1, 2, 1, 10, 4, 18, 1, 10, 9}}) {
    for (size_t corner = 0; corner < points.size(); corner += 2) {
      // Moves one corner, two floats, from the front to the end, so each corner comes first once,
      // and after the last pass the list is as it was.
      std::ranges::rotate(points, points.begin() + 2);
      const int count = static_cast<int>(points.size() / 2);
      EXPECT_EQ(draw(new Contour(points)),
                draw(new QOR2DPolygonGP(points.data(), count, 1, 0, nullptr, nullptr, nullptr)))
          << count << " corners, from " << points[0] << ", " << points[1];
    }
  }
}

// Bars across bars, as one area.
TEST_F(SheetTest, AreasThatCrossThemselvesOften) {
  constexpr int bars = 80;
  std::vector<float> points;
  for (const bool isUpright : {false, true}) {
    for (int i = 0; i < bars; ++i) {
      // A bar takes half of the spacing of 7.3 / 80 units, which is less than a pixel. Where two
      // bars cross, the even-odd rule leaves a hole, so a point counts if it lies in just one: 0.5
      // * 0.5 + 0.5 * 0.5 is half of 73 x 73 pixels, about 2665.
      const float low = 1 + 7.3f * i / bars, high = low + 3.65f / bars;
      for (const auto& [along, across] : {std::pair(1.f, low), {8.3f, low}, {8.3f, high}, {1.f, high}}) {
        points.push_back(isUpright ? across : along);
        points.push_back(isUpright ? along : across);
      }
    }
  }
  const std::vector<int> counts(2 * bars, 4);
  Add(new QOR2DPolyPolygonGP(points.data(), counts.data(), 2 * bars, 1));
  Draw();
  EXPECT_NEAR(Count(), 2665, 200) << "half of the square";
}

// Most of a large drawing lies beside the view, and is left out.
TEST_F(SheetTest, DrawsWhatReachesIntoTheView) {
  const QORFont* const font = QORFont::sGetFont("DejaVuSans.ttf", 0xFFFFFFFF, false);
  const auto makeText = [font](float x, float y, float angle) {
    const float position[] = {x, y};
    return new QOR2DGeometricTextGP(position, "\u00C5gj", 3, 1, 2, 1, font, 0, angle, 0, 1, 0, 0, 0xFFFFFFFF);
  };
  const std::function<QORGraphicPrimitive*(float, float)> shapes[] = {
      [&](float x, float y) { return makeText(x, y, 0); },
      [&](float x, float y) { return makeText(x, y, 70); },
      [](float x, float y) { return new QOR2DArcEllipseGP(x, y, 3, 2, 0, 7, 1, 0); }};
  constexpr int X = 10, Y = 5;  // the middle
  for (const auto& make : shapes) {
    const auto draw = [&](int x, int y) {
      QORGraphicAttributeSet look = {0xFF041400, Red};
      look.SetThickness(8);
      QOR2DCustomRep* const rep =
          QOR2DCustomRep::CreateRep(make(static_cast<float>(x), static_cast<float>(y)), look);
      // Far larger than the shape, so the rep as a whole reaches into the view and the extent of
      // the primitive itself has to decide.
      rep->SetBoundingElement(QOR2DBoundingBox(-100, 100, -100, 100));
      Add(rep);
      Draw();
      Clear();
      std::vector<uint32_t> pixels;
      for (int i = 0; i < Width * Height; ++i) pixels.push_back(At(i % Width, i / Width));
      return pixels;
    };
    const std::vector<uint32_t> whole = draw(X, Y);
    for (const auto& [dx, dy] : {std::pair(-12, 0), {12, 0}, {0, -6}, {0, 6}, {-11, 5}}) {
      const std::vector<uint32_t> moved = draw(X + dx, Y + dy);
      int shown = 0, wrong = 0;
      for (int i = 0; i < Width * Height; ++i) {
        // The pixel of the whole picture that should have moved here: with a shift of -12 units,
        // pixel 0 shows what was at 120. Places that the whole picture does not have are skipped.
        const int x = i % Width - dx * PixelsPerUnit, y = i / Width - dy * PixelsPerUnit;
        if (x < 0 || x >= Width || y < 0 || y >= Height) continue;
        shown += whole[y * Width + x] != Black;
        wrong += whole[y * Width + x] != moved[i];
      }
      // Without this a shape that was moved out of sight or not drawn at all would pass the
      // comparison.
      EXPECT_GT(shown, 0) << &make - shapes << " " << dx << " " << dy;
      EXPECT_LE(wrong, 10) << &make - shapes << " " << dx << " " << dy;
    }
  }
}

// As tiles of a print do.
TEST_F(SheetTest, ViewsThatMeetOnALineShowAllOfIt) {
  constexpr int Top = Height / PixelsPerUnit;
  const auto count = [this](int thickness, float y) {
    const float line[] = {-5, y, 25, y};
    QORGraphicAttributeSet look(0xFF041400, Red);
    look.SetThickness(thickness);
    QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep(new QOR2DLineGP(line, 2, 1, 1), look);
    // The box has no height. Culling by it must allow for the thickness, or a line just below the
    // edge would lose the rows that reach into the view.
    rep->SetBoundingElement(QOR2DBoundingBox(-5, 25, y, y));
    Add(rep);
    Draw();
    Clear();
    return Count();
  };
  for (const int thickness : {1, 8}) {
    const int whole = count(thickness, 5);
    // The view is 10 units high, so a line at y here lies at y + 10 in the view below. Both
    // together must light as many pixels as one line in the middle: no row is lost at the seam and
    // none drawn twice.
    for (const float y : {-0.2f, -0.1f, 0.f, 1e-6f, 0.1f, 0.2f})
      EXPECT_EQ(count(thickness, y) + count(thickness, y + Top), whole) << thickness << " at " << y;
  }
}

TEST_F(SheetTest, DegenerateInputDrawsNothing) {
  const float nan = std::numeric_limits<float>::quiet_NaN(),
              infinity = std::numeric_limits<float>::infinity();
  // Two equal points, then one that is no number and one at infinity; senseless begins at the
  // third.
  const float points[] = {5, 5, 5, 5, nan, 5, infinity, 5}, *const senseless = points + 4;
  const int kinds[] = {4}, lengths[] = {3}, indices[] = {1, 2, 9}, contours[] = {-1, 3};
  const QORMathPoint2Df nowhere(nan, nan), here(5, 5);
  for (const int count : {0, -5}) {
    Add(new QOR2DLineGP(points, count, 1, 1));
    Add(new QOR2DMarkerGP(points, count, STAR, 1));
    Add(new QOR2DPolygonGP(points, count, 1, 0, nullptr, nullptr, nullptr));
    Add(new QOR2DQuadStripGP(points, count, points, 0));
  }
  Add(new QOR2DLineGP(nullptr, 3, 1, 1));
  Add(new QOR2DLineGP(points, 1, 1, 2));
  Add(new QOR2DLineGP(points, 2, 1, 1));
  Add(new QOR2DLineGP(senseless, 2, 1, 1));
  Add(new QOR2DMarkerGP(senseless, 2, STAR, 1));
  // Index 9 lies beyond the three points, so the triangle has to be dropped before its corners are
  // read.
  Add(new QOR2DPolygonGP(points, 3, 1, 1, kinds, lengths, indices));
  Add(new QOR2DPolygonGP(points, 4, 1, 0, nullptr, nullptr, nullptr));
  Add(new QOR2DPolyPolygonGP(points, contours, 2, 1));
  Add(new QOR2DArcCircleGP(5, 5, 0, 0, 7, 1));
  Add(new QOR2DArcCircleGP(5, 5, nan, 0, 7, 0));
  Add(new QOR2DArcCircleGP(5, 5, 1, 0, infinity, 0));
  Add(new QOR2DAnnotationTextGP(nowhere, "text", BASELEFT, 0, 0));
  Add(new QOR2DAnnotationTextGP(here, "", BASELEFT, 0, 0));
  Add(new QOR2DAnnotationTextGP(here, "text", BASELEFT, nan, 0));
  Add(new QOR2DFixedArrowGP(nowhere, QORMathDirection2Df(1, 0), 10, 2, 0));
  Add(new QOR2DImagePixelGP(here, nullptr, 0, 0, 0));
  // One frame serves them all: a lit pixel tells that something was drawn, but not by which
  // primitive.
  Draw();
  EXPECT_EQ(Count(), 0);
}

// The draw render learns how much text a sheet has before it draws any.
TEST_F(SheetTest, CullingCountsCharactersAndLeavesOutLines) {
  const float position[] = {5, 5};
  for (const char* const text : {"ABC", "DEFGH"}) {
    Add(new QOR2DGeometricTextGP(position, text, 2, 0, 0, 0, nullptr, 0, 0, 0, 1, 0, 0,
                                 QOR2DGeometricTextGP::GetTextVersion()));
  }
  // One outline and one area of each shape, so leaving out lines halves their counts.
  for (const int fill : {0, 1}) {
    Add(new QOR2DRectangleGP(fill, 1, 1, 3, 3));
    Add(new QOR2DArcCircleGP(5, 5, 2, 0, 1, fill));
  }
  list<QORViewpoint> viewpoints;
  viewpoints.Append(viewpoint);
  const auto count = [&](bool lines) {
    // Records of the pass before would otherwise still be in the list and be counted again.
    viewpoint->ResetFilledDisplayList();
    QORCullingRender render(*support);
    if (!lines) render.DisableLineicElements();
    render.Draw(viewpoints, 0, 0);
    std::map<int, int> counts;
    QORDisplayList& records = *viewpoint->GetFilledDisplayList()[0];
    for (int type = records.FirstList(); type <= records.LastList(); ++type) {
      for (int i = 0; i < records.GetNbElem(type); ++i) {
        const int code = *records.GetTypes(type, i);
        // A counter record holds a number of characters, which is added up: 3 + 5 = 8. Other
        // records count as one each.
        counts[code] += code == QORDLOpcode::TextCounter ? *static_cast<int*>(*records.GetList(type, i)) : 1;
      }
    }
    return counts;
  };
  std::map<int, int> all = count(true), areas = count(false);
  EXPECT_EQ(8, all[QORDLOpcode::TextCounter]);
  EXPECT_EQ(2, all[QORDLOpcode::GeometricText2D]);
  EXPECT_EQ(2, all[QORDLOpcode::Rectangle2D]);
  EXPECT_EQ(2, all[QORDLOpcode::ArcCircle2D]);
  EXPECT_EQ(8, areas[QORDLOpcode::TextCounter]);
  EXPECT_EQ(1, areas[QORDLOpcode::Rectangle2D]);
  EXPECT_EQ(1, areas[QORDLOpcode::ArcCircle2D]);
}
