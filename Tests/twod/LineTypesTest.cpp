// 2D lines whose type is a symbol.
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVizDisplayContext.h"
#include "fonts/QORFont.h"
#include "picking/PickSupport.h"
#include "stream/QORStreamer.h"
#include "support/Held.h"
#include "support/OwnProcess.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLineGP.h"
#include "twod/Vis2DLineTypeServices.h"

namespace {

constexpr double Turn = 2 * std::numbers::pi;
// Both ends are included, which makes eleven types. Type 1 serves as the plain line for
// comparison.
constexpr unsigned FirstSymbol = 9, LastSymbol = 19;

// Borrows the points of a line and is valid only while that line lives. The count is of points,
// two for each segment.
struct Segments {
  const QORMathPoint2Df* points = nullptr;
  int count = 0;
};

Segments GetSegments(const QOR2DLineGP& line) {
  const float* floats;
  int count, kind;
  line.Get(&floats, &count, &kind);
  EXPECT_EQ(kind, QORLineSegments);
  // Reads the flat array of floats as x and y pairs, which relies on a point being just two
  // floats.
  return {reinterpret_cast<const QORMathPoint2Df*>(floats), count};
}

// The caller owns the result, which is empty when the symbols were refused. Success and a line
// must always come together.
Held<QOR2DLineGP> Apply(const QOR2DLineGP& line, char16_t symbol, float height = 4) {
  QOR2DLineGP* out = nullptr;
  QORFont* const font = QORFont::sGetFont("LINE.font", 0xFFFFFFFF, false);
  const HRESULT result = Vis2DLineTypeServices::Apply2DLineType(line, symbol, height, font, out, 1);
  EXPECT_EQ(SUCCEEDED(result), out != nullptr);
  return Held<QOR2DLineGP>(out);
}

// How many of the symbols' lines cross the line, far from its ends. For patterns that have one bar each.
int CountBars(const QOR2DLineGP& symbols) {
  const Segments segments = GetSegments(symbols);
  int bars = 0;
  // A segment crosses when its ends have y of opposite signs: -2 and 2 give -4 and count, while 0
  // and 2 give 0 and don't. This works only for lines along y = 0.
  for (int i = 0; i + 1 < segments.count; i += 2)
    bars += segments.points[i].y * segments.points[i + 1].y < -0.01f;
  return bars;
}

TEST(LineTypes, SymbolsFillEachSegmentOfALine) {
  constexpr char16_t Bar = u'|';
  const float points[] = {0, 0, 100, 0, 100, 50, 0, 50};
  // The same four points serve three times: as one line of 100, as two separate lines of 100, and
  // as a closed outline of 100 + 50 + 100 + 50 = 300.
  const Held<QOR2DLineGP> straight(new QOR2DLineGP(points, 2, QORCopyPoints, QORLineOpen)),
      twice(new QOR2DLineGP(points, 4, QORCopyPoints, QORLineSegments)),
      closed(new QOR2DLineGP(points, 4, QORCopyPoints, QORLineClosed));
  const Held<QOR2DLineGP> one = Apply(*straight, Bar);
  ASSERT_TRUE(one);
  const int bars = CountBars(*one);
  EXPECT_GT(bars, 5);
  const Segments segments = GetSegments(*one);
  // The symbols have to reach exactly from one end to the other, neither stopping short nor
  // running over.
  const auto [first, last] = std::minmax_element(segments.points, segments.points + segments.count,
                                                 [](const auto& a, const auto& b) { return a.x < b.x; });
  EXPECT_NEAR(first->x, 0, 0.01);
  EXPECT_NEAR(last->x, 100, 0.01);
  EXPECT_EQ(GetSegments(*Apply(*twice, Bar)).count, 2 * segments.count);
  // The outline is three times as long as the single line, so it needs about three times the
  // points; four fewer are tolerated.
  EXPECT_GE(GetSegments(*Apply(*closed, Bar)).count, 3 * segments.count - 4);
  // Twice as high, so half as many.
  EXPECT_NEAR(CountBars(*Apply(*straight, Bar, 8)), bars / 2.0, 1);
  // Much shorter than one symbol, yet it must still get one.
  const float brief[] = {0, 0, 0.5f, 0};
  EXPECT_EQ(CountBars(*Apply(*Held<QOR2DLineGP>(new QOR2DLineGP(brief, 2, QORCopyPoints, QORLineOpen)), Bar)),
            1);
  EXPECT_FALSE(Apply(*straight, Bar, 1e-5f)) << "millions of symbols";
  // A negative height and a blank, which has nothing to draw, are refused as well.
  EXPECT_FALSE(Apply(*straight, Bar, -1) || Apply(*straight, u' '));
}

TEST(LineTypes, SymbolsFollowACurve) {
  const Held<QOR2DArcCircleGP> circle(new QOR2DArcCircleGP(3, 4, 40, 0, Turn, QOROutlined));
  QOR2DLineGP* polyline = nullptr;
  ASSERT_EQ(Vis2DLineTypeServices::GetPolylineFromEllipse(circle.get(), polyline, 1), S_OK);
  // Takes over the polyline, so that it is released however the test ends.
  const Held<QOR2DLineGP> hold(polyline);
  const Held<QOR2DLineGP> rails = Apply(*polyline, u'=');
  ASSERT_TRUE(rails);
  const Segments segments = GetSegments(*rails);
  // Two circles around the same centre.
  double inner = 0, outer = 0;
  for (int i = 0; i + 1 < segments.count; i += 2) {
    const QORMathPoint2Df &a = segments.points[i], &b = segments.points[i + 1];
    // The distance of the segment's middle from the circle's centre at (3, 4) tells which of the
    // two strokes it belongs to.
    const double radius = std::hypot((a.x + b.x) / 2 - 3, (a.y + b.y) / 2 - 4);
    EXPECT_NEAR(radius, 40, 1);
    (radius < 40 ? inner : outer) += (b - a).Norm();
  }
  // Each stroke goes round once, so its pieces add up to about 2π · 40 = 251.3. Gaps or doubled
  // symbols would change the sum.
  EXPECT_NEAR(inner, Turn * 40, 4);
  EXPECT_NEAR(outer, Turn * 40, 4);
  EXPECT_LT(inner, outer);
}

// In a frame of a sheet, of which a unit is a pixel.
std::vector<uint32_t> Draw(QORGraphicPrimitive* gp, unsigned lineType,
                           QORVizDisplayContext* context = nullptr) {
  Stage stage;
  if (context) stage.GetSupport().SetDisplayContext(context);
  auto look = QORGraphicAttributeSet::FromRGBA(0xFFFFFFFF, QORTypeOverlay);
  look.SetThickness(1);
  look.SetLineType(lineType);
  QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep();
  rep->AddGP(gp, look);
  // The box is the same whatever gp holds, even for a line of four million units, so pictures with
  // different line types can be compared pixel by pixel.
  rep->SetBoundingElement(QOR2DBoundingBox(-100, 100, -70, 70));
  AddSheet(stage, rep);
  stage.Draw();
  return stage.GetPixels();
}

TEST(LineTypes, EachSymbolShowsOnEveryKindOfLine) {
  const float points[] = {-80, -50, 80, -50, 80, 40};
  // Makes a new primitive for each picture, because Draw hands it over to a representation.
  const auto make = [&](int kind) -> QORGraphicPrimitive* {
    switch (kind) {
      case 0:
        return new QOR2DLineGP(points, 2, QORCopyPoints, QORLineOpen);
      case 1:
        return new QOR2DLineGP(points, 3, QORCopyPoints, QORLineOpen);
      case 2:
        return new QOR2DArcCircleGP(0, 0, 50, 0, Turn, QOROutlined);
      default:
        return new QOR2DArcEllipseGP(0, 0, 70, 40, 0, 4, 0.3, QOROutlined);
    }
  };
  for (int kind = 0; kind < 4; ++kind) {
    // The plain picture comes first, and the loop below measures the symbols against it.
    std::vector<std::vector<uint32_t>> pictures{Draw(make(kind), 1)};
    const auto count = [](const auto& picture) { return std::ranges::count(picture, 0xFFFFFFFF); };
    for (unsigned type = FirstSymbol; type <= LastSymbol; ++type) {
      pictures.push_back(Draw(make(kind), type));
      EXPECT_GT(count(pictures.back()), count(pictures[0]) / 3) << type;
    }
    // Sorting puts equal pictures side by side, so one pass finds any two of the twelve that look
    // alike. It also moves the plain picture from its place, so it must follow the counting.
    std::ranges::sort(pictures);
    EXPECT_EQ(std::ranges::adjacent_find(pictures), pictures.end()) << kind;
  }
}

TEST(LineTypes, ADisplayContextHasAFontForItselfAlone) {
  const float points[] = {-80, 0, 80, 0};
  const auto draw = [&](QORVizDisplayContext* context) {
    return Draw(new QOR2DLineGP(points, 2, QORCopyPoints, QORLineOpen), FirstSymbol, context);
  };
  const TemporaryDirectory directory;
  directory.Write("own.font", "");
  const Held<QORVizDisplayContext> context(new QORVizDisplayContext);
  // Set once before the first picture, so that the three pictures differ in nothing but the font.
  context->SetLinetype(FirstSymbol, 'A', 1, 2);
  const auto usual = draw(context.get());
  context->SetLineTypeFontName("own.font", directory.Path("").c_str());
  EXPECT_NE(draw(context.get()), usual);
  context->SetLineTypeFontName("LINE.font", "");
  // Going back to the first font must bring back the very same pixels, with nothing left over from
  // the other one.
  EXPECT_EQ(draw(context.get()), usual);
}

// The host's viewer appears after the first frame.
void CaptureASheet() {
  // Reports no viewer until sheet is set, which lets the test choose the frame in which it
  // appears.
  struct Host : HalvornToVisuFConnectTool {
    bool QORVizViewer_GetCurrentViewerImpl(QORVizViewer*& viewer) override {
      // Merely a pointer that isn't null. It points to no viewer and must not be dereferenced; the
      // function below ignores it.
      viewer = reinterpret_cast<QORVizViewer*>(this);
      return sheet != nullptr;
    }
    bool GetMain2DViewpointImpl(QORVizViewer*, QOR2DViewpoint*& viewpoint) override {
      viewpoint = sheet;
      return true;
    }
    QOR2DViewpoint* sheet = nullptr;
  } host;
  const TemporaryDirectory directory;
  // Set before anything is drawn, so that the capture lands in the directory that is removed
  // afterwards.
  setenv("QORTemp", directory.Path("").c_str(), 1);
  Stage stage;
  QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep();
  const float points[] = {-80, -50, 80, -50};
  // Two symbol types with a plain one between them, each on a line and on a circle.
  for (const unsigned type : {FirstSymbol, 1u, LastSymbol}) {
    auto look = QORGraphicAttributeSet::FromRGBA(0xFFFFFFFF, QORTypeOverlay);
    look.SetLineType(type);
    rep->AddGP(new QOR2DLineGP(points, 2, QORCopyPoints, QORLineOpen), look);
    rep->AddGP(new QOR2DArcCircleGP(0, 0, 50, 0, Turn, QOROutlined), look);
  }
  rep->SetBoundingElement(QOR2DBoundingBox(-100, 100, -70, 70));
  QOR2DViewpoint& sheet = AddSheet(stage, rep);
  stage.Draw();
  const std::vector<uint32_t> plain = stage.GetPixels();
  constexpr char Name[] = "Vis2DLineTypeServices_Input";
  EXPECT_FALSE(std::filesystem::exists(directory.Path(Name)));
  // From now on there is a viewer, so this frame writes the file, and it must look just like the
  // one before.
  host.sheet = &sheet;
  stage.Draw();
  EXPECT_EQ(stage.GetPixels(), plain);

  const std::string file = directory.Read(Name);
  ASSERT_GT(file.size(), 8u);
  int32_t head[2];
  std::memcpy(head, file.data(), sizeof head);
  EXPECT_EQ(head[0], 4);
  // The second number is the count of bytes after the eight of the head: a file of 108 bytes would
  // have 100 there.
  EXPECT_EQ(head[1] + sizeof head, file.size());
  // With the file gone, another frame shows whether the capture would be repeated.
  std::filesystem::remove(directory.Path(Name));
  stage.Draw();
  EXPECT_FALSE(std::filesystem::exists(directory.Path(Name)));
}

TEST(LineTypes, AreCapturedOnceForTheirMakers) {
  ExpectNoFailureWith("Stream_Vis2DLineType_Input", "1", CaptureASheet);
}

// Its symbols stay where they are when the view moves.
TEST(LineTypes, EndlessLinesHaveSymbolsWhereTheyAreSeen) {
  const float points[] = {-2e6f, 10, 2e6f, 10};
  const auto picture = Draw(new QOR2DLineGP(points, 2, QORCopyPoints, QORLineOpen), FirstSymbol);
  const auto plain = Draw(new QOR2DLineGP(points, 2, QORCopyPoints, QORLineOpen), 1);
  // Filling the whole length would take a vast number of symbols. There must be enough white to
  // see, and a picture unlike the plain line, so falling back to that wouldn't pass.
  EXPECT_GT(std::ranges::count(picture, 0xFFFFFFFF), 100);
  EXPECT_NE(picture, plain);
}

}  // namespace
