// Each kind of primitive is drawn alone, and every pixel of the picture is picked: where it is seen it is
// hit, and away from there it isn't.

#include <algorithm>
#include <functional>
#include <gtest/gtest.h>
#include <limits>

#include "Image/QORPixelImage.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisPolygonalScissorFilter.h"
#include "fonts/VisFontServices.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingInsideRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORPickingNoInsideRender.h"
#include "picking/QORPickingNoOutsideRender.h"
#include "picking/QORPickingOutsideRender.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "support/Held.h"
#include "support/TextFormat.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DFixedArrowGP.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DImagePixelGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DNurbsGP.h"
#include "twod/QOR2DPolyBezierGP.h"
#include "twod/QOR2DPolyPolygonGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DQuadStripGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DScissorBagRep.h"
#include "twod/QOR2DSymbolGP.h"
#include "twod/QOR2DTo3DRep.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

constexpr uint32_t Black = 0x000000FF, White = 0xFFFFFFFF;
constexpr float NaN = std::numeric_limits<float>::quiet_NaN(),
                Infinity = std::numeric_limits<float>::infinity();

struct Kind {
  const char* name;
  std::function<QORGraphicPrimitive*()> make;
  int slack = 2;  // how far from its pixels it may be hit: texts are so anywhere in their box
};
constexpr int InBox = 12;

struct Tally {
  int shown = 0, missed = 0, stray = 0;
};

// Draws the stage and compares the picture with picks at the centres of its pixels. Each drawn
// pixel is picked, but of the others only one in nine, those with x and y divisible by 3. The
// picture stays in the stage, where the window and neighbour checks read it.
Tally PickAll(Stage& stage, int slack) {
  stage.Draw();
  // Looks through a square of pixels around (x, y), itself included, and cuts it off at the
  // borders so that nothing is read outside the picture: at x = 0 and distance 2 it tries columns
  // 0 to 2.
  const auto isNear = [](int x, int y, int distance, auto&& holds) {
    for (int j = std::max(y - distance, 0); j <= std::min(y + distance, Stage::Height - 1); ++j)
      for (int i = std::max(x - distance, 0); i <= std::min(x + distance, Stage::Width - 1); ++i)
        if (holds(i, j)) return true;
    return false;
  };
  const auto isShown = [&](int x, int y) { return stage.At(x, y) != Black; };
  // The Pick is gone when this returns, so the result serves only as a yes or no.
  const auto isHit = [&](int x, int y) {
    return Pick(stage.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, 1).Best();
  };
  Tally tally;
  for (int y = 0; y < Stage::Height; ++y)
    for (int x = 0; x < Stage::Width; ++x) {
      if (isShown(x, y)) {
        ++tally.shown;
        tally.missed += !isHit(x, y) && !isNear(x, y, 1, isHit);  // drawing rounds to whole pixels
      } else if (x % 3 == 0 && y % 3 == 0) {
        // A hit beside the shape is fine while a drawn pixel lies within slack in both directions;
        // with slack 2 that is a square of 5 by 5 pixels.
        tally.stray += isHit(x, y) && !isNear(x, y, slack, isShown);
      }
    }
  return tally;
}

void ExpectPicksFollowPicture(Stage& stage, int slack) {
  const Tally tally = PickAll(stage, slack);
  // Otherwise a primitive that is neither drawn nor hit would pass.
  EXPECT_GT(tally.shown, 0);
  EXPECT_EQ(tally.missed, 0);
  EXPECT_EQ(tally.stray, 0);
}

// A window around all pixels of the one leaf holds it, one beside them doesn't reach it. Texts are judged by
// their boxes.
void ExpectWindowsFollowPicture(Stage& stage, int slack) {
  // The box of the drawn pixels, so the stage must have been drawn before. Low starts at the far
  // corner and high at the near one, so that the first pixel sets both. High is one past the last
  // pixel: a single pixel (10, 20) gives 10, 20 and 11, 21.
  int low[] = {Stage::Width, Stage::Height}, high[] = {0, 0};
  for (int y = 0; y < Stage::Height; ++y)
    for (int x = 0; x < Stage::Width; ++x) {
      if (stage.At(x, y) == Black) continue;
      low[0] = std::min(low[0], x), low[1] = std::min(low[1], y);
      high[0] = std::max(high[0], x + 1), high[1] = std::max(high[1], y + 1);
    }
  // Takes the window by its edges and gives the render its centre and half sizes: edges 10 and 30
  // become centre 20 and half size 10. The render class has to be named at the call, as no
  // argument tells it.
  const auto count = [&]<class Render>(float left, float top, float right, float bottom) {
    QORPickPathList hits;
    Render render(stage.GetSupport(), (left + right) / 2, (top + bottom) / 2, (right - left) / 2,
                  (bottom - top) / 2, hits);
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    return hits.GetPathCount();
  };
  // The bool stands for the number of paths, 1 or 0, so a leaf found twice fails too. The first
  // two renders want the leaf within the window and the last two want it outside, so in these
  // windows each pair must answer alike.
  const auto expect = [&](bool isInside, auto... window) {
    EXPECT_EQ(count.template operator()<QORPickingInsideRender>(window...), isInside);
    EXPECT_EQ(count.template operator()<QORPickingNoOutsideRender>(window...), isInside);
    EXPECT_EQ(count.template operator()<QORPickingNoInsideRender>(window...), !isInside);
    EXPECT_EQ(count.template operator()<QORPickingOutsideRender>(window...), !isInside);
  };
  const float margin = static_cast<float>(slack);
  expect(true, low[0] - margin, low[1] - margin, high[0] + margin, high[1] + margin);
  // This window lies left of the shape and the next one below it. In the other direction both span
  // the whole shape, so only the margin keeps them apart from it.
  expect(false, -50.f, low[1] - margin, low[0] - margin, high[1] + margin);
  expect(false, low[0] - margin, high[1] + margin, high[0] + margin, 200.f);
}

// The one leaf is as far from the cursor as the nearest pixel that shows it.
void ExpectNeighboursFollowPicture(Stage& stage, int slack) {
  // Neighbours are searched up to this distance, in pixels. Like the window check, this one needs
  // a stage that has been drawn.
  constexpr double Radius = 30;
  std::vector<QORMathPoint2D> shown;
  for (int y = 0; y < Stage::Height; ++y)
    for (int x = 0; x < Stage::Width; ++x)
      if (stage.At(x, y) != Black) shown.emplace_back(x + 0.5, y + 0.5);
  const double margin = slack + 1;
  for (int y = 5; y < Stage::Height; y += 20)
    for (int x = 5; x < Stage::Width; x += 20) {
      const QORMathPoint2D cursor(x + 0.5, y + 0.5);
      // The width of the picture stands for nothing found, as it is far beyond Radius.
      double distance = Stage::Width;
      for (const QORMathPoint2D& pixel : shown) distance = std::min(distance, cursor.DistanceTo(pixel));
      QORPickPathList hits;
      QORPickingNeighbourhoodRender(stage.GetSupport(), x + 0.5f, y + 0.5f, Radius, hits)
          .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
      double nearest = Stage::Width;
      for (const QORPickPath* const hit : hits.GetPickPathList())
        nearest = std::min<double>(nearest, hit->GetDistance());
      // The distances are compared only if one of them is clearly below Radius; near the limit
      // either answer will do, and nearest is compared with itself. With slack 2 the margin is 3:
      // a shape 20 pixels away that isn't found fails, as 20 < 27, but one 28 pixels away may be
      // found or not.
      const bool isInReach = std::min(distance, nearest) < Radius - margin;
      EXPECT_NEAR(nearest, isInReach ? distance : nearest, margin) << x << " " << y;
    }
}

void ExpectNothing(Stage& stage) {
  stage.Draw();
  EXPECT_EQ(std::ranges::count(stage.GetPixels(), Black), Stage::Width * Stage::Height);
  // A window of half size Stage::Width around the middle covers the whole picture, so a hit
  // anywhere would count.
  EXPECT_EQ(Pick(stage.GetSupport(), Stage::Width / 2, Stage::Height / 2, Stage::Width).Count(), 0);
}

Held<QORPixelImage> MakeImage() {
  Held<QORPixelImage> image(new QORPixelImage(30, 20, RGB));
  std::fill_n(image->GetPixelsToModify(), 30 * 20 * 3, 255);
  return image;
}

QORGraphicPrimitive* MakeTextureText() {
  const auto format =
      GetTextFormat("DejaVu Sans", 20, QORFreeType::FontWeightNormal, QORFreeType::FormatHint3D);
  return new QORFreeTypeTextGP(QORMathPointf(-30, -5, 0), "Hand", format.get());
}

// In space, within about a unit of the origin.

constexpr float Zigzag[] = {-0.8f, -0.5f, 0, -0.2f, 0.6f, 0.3f, 0.3f, -0.4f, -0.3f, 0.8f, 0.5f, 0};
constexpr float Flat[] = {-0.8f, -0.5f, 0, 0.8f, -0.5f, 0, 0, 0.7f, 0}, Up[] = {0, 0, 1};
constexpr QORMathPointf Spot(0.2f, -0.1f, 0.3f);
constexpr QORMathDirectionf X(1, 0, 0), Y(0, 1, 0);

// The 9 counts floats and not vertices, and the indices are places in that array as well: 0, 3 and
// 6 begin the three corners of Flat.
QOR3DPlanarFaceGP* MakePlanarFace(const float* points, const std::vector<int>& triangle) {
  return new QOR3DPlanarFaceGP(points, 9, Up, triangle.data(), 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                               nullptr, 0, 0x15, nullptr, nullptr);
}

// The edge is made from a face that is held only within this function. Its indices are places
// among the floats of the face, as in MakePlanarFace. The count is given apart from them, so that
// a degenerate case can pass a negative one.
QORGraphicPrimitive* MakeEdge(const std::vector<int>& indices, int count) {
  const Held<QOR3DPlanarFaceGP> face(MakePlanarFace(Flat, {0, 3, 6}));
  return new QOR3DEdgeGP(face.get(), nullptr, indices.data(), count);
}

// Unlike those of faces and edges, these indices count whole points. The number of points given is
// 4, so 0 to 3 are valid.
QORGraphicPrimitive* MakeIndexedLine(const float* points, const std::vector<unsigned>& indices, int type) {
  return new QOR3DIndexedLineGP(points, 4, static_cast<unsigned>(indices.size()), indices.data(), 1, type, 1);
}

std::vector<Kind> GetShapes() {
  return {{"segments", [] { return new QOR3DLineGP(Zigzag, 4, 1, 0); }},
          {"polyline", [] { return new QOR3DLineGP(Zigzag, 4, 1, 1); }},
          {"closed line", [] { return new QOR3DLineGP(Zigzag, 4, 1, 2); }},
          {"indexed segments",
           [] {
             // Five indices make the pairs 3, 0 and 2, 1 and leave the last one without a partner.
             return MakeIndexedLine(Zigzag, {3, 0, 2, 1, 0}, 0);
           }},
          {"indexed line",
           [] {
             return MakeIndexedLine(Zigzag, {3, 0, 2}, 2);
           }},
          {"edge",
           [] {
             return MakeEdge({0, 6, 3}, 3);
           }},
          {"planar face",
           [] {
             return MakePlanarFace(Flat, {0, 3, 6});
           }},
          {"markers", [] { return new QOR3DMarkerGP(Zigzag, 4, SMALLDOT, 1); }},
          {"image", [] { return new QOR3DImagePixelGP(Spot, MakeImage().get(), 12, -7); }}};
}

std::vector<Kind> GetKindsInSpace() {
  std::vector<Kind> kinds = GetShapes();
  kinds.push_back({"arrow", [] { return new QOR3DArrowGP(QORMathPointf(-0.5f, 0, 0), X, 1, 1, 0); }});
  kinds.push_back({"fixed arrow", [] { return new QOR3DFixedArrowGP(Spot, Y, 12, 5, 1); }});
  kinds.push_back({"plane", [] { return new QOR3DFixedPlanGP(Spot, X, Y, 15); }});
  // The anchor is captured by value, since make is called after this loop has ended.
  for (const QORAnchorPoint anchor : {BOTTOMLEFT, BASECENTER, TOPRIGHT})
    kinds.push_back(
        {"text", [=] { return new QOR3DAnnotationTextGP(Spot, "Hugh", anchor, 0, 0, 0); }, InBox});
  return kinds;
}

// On a sheet, within 50 units of the origin.

constexpr float Hollow[] = {-40, -30, 40, -30, 40, 30, 0, -10},
                Star[] = {0, 40, 24, -36, -40, 12, 40, 12, -24, -36};
// The outer four corners come first, then the inner four, both in the same direction round. The
// contours of 4 and 4 in GetKindsOnSheets divide them.
constexpr float Frame[] = {-40, -30, 40, -30, 40, 30, -40, 30, -20, -15, 20, -15, 20, 15, -20, 15};
constexpr QORMathPoint2Df Place(5, -8);

QORGraphicPrimitive* MakeGeometricText(const QORFont* font, float height = 30, float ratio = 1,
                                       int path = QOR2DGeomTextAttributeSet::Right) {
  // With path 0 the three letters are centred on x = 5, counting height times ratio for each:
  // height 30 and ratio 1 begin at 5 - 45 = -40. With ratio -1 the text begins at 50 and runs back
  // to the left. For other paths it begins at x = 5.
  const float at[] = {5 - 1.5f * height * (path ? 0 : ratio), -10};
  return new QOR2DGeometricTextGP(at, "Hob", height, 0, 2, 1, font, path, 10, 0, ratio, 0, 0, 0xFFFFFFFF);
}

QORGraphicPrimitive* MakeFilledText(float height, float ratio = 1,
                                    int path = QOR2DGeomTextAttributeSet::Right) {
  return MakeGeometricText(VisFontServices::GetVisFontServices()->GetFont(
                               "Liberation Sans", QORFontStyleBold, QORFontMappingSubstitutes, 0xFFFFFFFF),
                           height, ratio, path);
}

std::vector<Kind> GetKindsOnSheets() {
  // Static, so that the lambdas can use these arrays without a capture and after this function has
  // returned.
  static constexpr int contours[] = {4, 4};
  // A curve of degree 2 with 4 control points needs 4 + 2 + 1 = 7 knots. The threefold knots at
  // both ends make it begin at the first control point and end at the last, while its parameter
  // runs from 0 to 2.
  static constexpr float knots[] = {0, 0, 0, 1, 2, 2, 2}, colors[] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
  static constexpr float strip[] = {-40, -20, -40, 20, 30, -10, 30, 10};
  // Kinds without a number keep the slack of 2. Among them are the stroke, filled, small and
  // mirrored texts, which are thus held to their letters, whereas the annotation text may be hit
  // in its whole box.
  return {{"segments", [] { return new QOR2DLineGP(Hollow, 4, 1, 0); }},
          {"polyline", [] { return new QOR2DLineGP(Hollow, 4, 1, 1); }},
          {"markers", [] { return new QOR2DMarkerGP(Hollow, 4, SMALLDOT, 1); }},
          {"rectangle", [] { return new QOR2DRectangleGP(0, -30, -20, 40, 25); }},
          {"hollow area", [] { return new QOR2DPolygonGP(Hollow, 4, 1, 0, nullptr, nullptr, nullptr); }, 3},
          {"star", [] { return new QOR2DPolygonGP(Star, 5, 1, 0, nullptr, nullptr, nullptr); }, 4},
          {"area with a hole", [] { return new QOR2DPolyPolygonGP(Frame, contours, 2, 1); }},
          {"strip", [] { return new QOR2DQuadStripGP(strip, 4, colors, 0); }},
          {"arc", [] { return new QOR2DArcEllipseGP(0, 0, 40, 20, 0, 4, 0.3, 0); }},
          {"disc", [] { return new QOR2DArcCircleGP(0, 0, 30, 0, 2 * M_PI, 1); }},
          {"Bezier", [] { return new QOR2DPolyBezierGP(Hollow, 4); }},
          {"NURBS", [] { return new QOR2DNurbsGP(2, knots, 7, Hollow, 4, 0, 2, nullptr, 1); }},
          {"symbol", [] { return new QOR2DSymbolGP(Place, Hollow, 4); }},
          {"arrow", [] { return new QOR2DFixedArrowGP(Place, QORMathDirection2Df(1, 1), 12, 5, 1); }},
          {"image", [] { return new QOR2DImagePixelGP(Place, MakeImage().get(), 0, -12, 7); }},
          {"text", [] { return new QOR2DAnnotationTextGP(Place, "Hugh", TOPCENTER, 0, 0); }, InBox},
          {"stroke text", [] { return MakeGeometricText(nullptr); }},
          {"filled text", [] { return MakeFilledText(30); }},
          {"small text", [] { return MakeFilledText(7); }},
          {"mirrored text", [] { return MakeFilledText(30, -1); }},
          {"mirrored column", [] { return MakeFilledText(12, -4, QOR2DGeomTextAttributeSet::Down); }},
          {"texture text", MakeTextureText, 2 * InBox}};
}

// Turned, scaled and moved; it shows all within a scissor, if there is one.
QOR2DBagRep* MakeSheet(QORGraphicPrimitive* gp, float scale, QOR2DBagRep* bag = QOR2DBagRep::CreateRep()) {
  // The two axes are perpendicular and equally long, so shapes are turned and scaled by about 1.14
  // but not skewed. With scale 1 the corner (-40, -30) of Hollow goes to (-28, -45). The shift is
  // scaled too, so a sheet in units of space looks like one in pixels.
  bag->SetMatrix(QOR3x3Matrix(QORMathVector2Df(1.1f * scale, 0.3f * scale),
                              QORMathVector2Df(-0.3f * scale, 1.1f * scale), QORMathPoint2Df(7 * scale, 0)));
  QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep(gp, {0xFF041400, White});
  // The kinds keep within 50 units of the origin, so bounds of 60 hold them with room to spare.
  rep->SetBoundingElement(QOR2DBoundingBox(-60, 60, -60, 60));
  bag->AddChild(rep);
  return bag;
}

QOR4x4Matrix MakePlacement() {
  // The factor is the same for all axes, so it changes the size of a shape but none of its angles.
  const QOR4x4Matrix scaling(QORMathVector(1.2, 0, 0), QORMathVector(0, 1.2, 0), QORMathVector(0, 0, 1.2),
                             QORMathVector());
  return scaling *
         QOR4x4Matrix(QORMathVectorf(0.1f, 0.1f, -1), QORMathVectorf(0.3f, 0.4f, 0.5f), QORMathPointf());
}

// The factors may differ from axis to axis, which changes angles as well as lengths.
void ScaleWorld(Stage& stage, const QORMathVector& scale) {
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetViewpoint().SetWorldScale(scale);
}

}  // namespace

// ExpectPicksFollowPicture has to come first, here and in the tests below, because the other two
// checks only read the picture it draws. Each kind gets a stage of its own, since those two count
// on a single leaf.
TEST(PickedKinds, InSpace) {
  for (const Kind& kind : GetKindsInSpace())
    for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
      SCOPED_TRACE(testing::Message() << kind.name << ", projection " << projection);
      Stage stage(projection);
      // Without lighting a face keeps its White however it is turned, and can't be taken for the
      // Black background.
      stage.GetSupport().DisableLighting(1);
      stage.Add(MakeBag(MakePlacement(), MakeRep(kind.make(), LineLook(White))));
      ExpectPicksFollowPicture(stage, kind.slack);
      ExpectWindowsFollowPicture(stage, kind.slack);
      ExpectNeighboursFollowPicture(stage, kind.slack);
    }
}

TEST(PickedKinds, InAPartOfThePicture) {
  for (const Kind& kind : GetKindsInSpace()) {
    SCOPED_TRACE(kind.name);
    Stage stage(QORProjectionPerspective);
    stage.GetSupport().DisableLighting(1);
    // Cursors still count from the corner of the whole picture, so picking has to take the offset
    // of the viewport into account.
    stage.GetViewpoint().SetGLViewport(50, 10, 140, 110);
    stage.Add(MakeRep(kind.make(), LineLook(White)));
    ExpectPicksFollowPicture(stage, kind.slack);
    ExpectWindowsFollowPicture(stage, kind.slack);
    ExpectNeighboursFollowPicture(stage, kind.slack);
  }
}

// Their bounds hold no more than their size on the screen.
TEST(PickedKinds, SymbolsInAPartOfThePicture) {
  Stage stage;
  stage.GetViewpoint().SetGLViewport(20, 5, 160, 60);
  QOR3DCustomRep* const plane = MakeRep(new QOR3DFixedPlanGP(Spot, X, Y, 12), LineLook(White));
  // The radius in space is 0 and only the 6 on the screen remains, so a test of the bounds that
  // left it out would see a mere point.
  plane->SetBoundingElement(QOR3DBoundingSphere(Spot, 0, 6));
  stage.Add(plane);
  ExpectPicksFollowPicture(stage, 2);
}

TEST(PickedKinds, InAScaledWorld) {
  for (const Kind& kind : GetKindsInSpace())
    for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
      SCOPED_TRACE(testing::Message() << kind.name << ", projection " << projection);
      Stage stage(projection);
      stage.GetSupport().DisableLighting(1);
      ScaleWorld(stage, {1.5, 0.7, 2});
      stage.Add(MakeBag(MakePlacement(), MakeRep(kind.make(), LineLook(White))));
      ExpectPicksFollowPicture(stage, kind.slack);
      ExpectWindowsFollowPicture(stage, kind.slack);
      ExpectNeighboursFollowPicture(stage, kind.slack);
    }
}

// They look as in a world without scale, at the place to which the scale takes their anchors. Their bounds
// hold no more than that place and their size on the screen.
TEST(PickedKinds, SymbolsKeepTheirShapesInAScaledWorld) {
  using Make = std::function<QORGraphicPrimitive*(const QORMathPointf&)>;
  // A unit vector aslant to the axes: if the world scale of 4 and 0.5 were applied to it, the
  // arrow would turn towards (2.4, 0.4) and no longer match the plain stage.
  static constexpr QORMathDirectionf slant(0.6f, 0.8f, 0);
  const Make symbols[] = {
      [](const QORMathPointf& at) { return new QOR3DFixedArrowGP(at, slant, 12, 5, 1); },
      [](const QORMathPointf& at) { return new QOR3DFixedPlanGP(at, X, Y, 15); },
      [](const QORMathPointf& at) { return new QOR3DImagePixelGP(at, MakeImage().get(), 5, 5); },
      [](const QORMathPointf& at) { return new QOR3DAnnotationTextGP(at, "Hugh", BASECENTER, 0.4f, 0, 0); }};
  for (const Make& make : symbols)
    for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
      SCOPED_TRACE(testing::Message() << "symbol " << &make - symbols << ", projection " << projection);
      const auto add = [&](Stage& stage, const QORMathPointf& at) {
        QOR3DCustomRep* const rep = MakeRep(make(at), LineLook(White));
        rep->SetBoundingElement(QOR3DBoundingSphere(at, 0, 15));
        stage.Add(rep);
      };
      Stage plain(projection), scaled(projection);
      ScaleWorld(scaled, {4, 0.5, 2});
      for (const float side : {-1.f, 1.f}) {
        add(plain, {side * 1.125f, side * 0.125f, 0.5f});
        // The anchors are divided by the scale, so both stages show them at the same places: 1.125
        // / 4 * 4 = 1.125, 0.25 * 0.5 = 0.125 and 0.25 * 2 = 0.5. The factors are powers of two,
        // so floats hold these values exactly and the pictures can be compared pixel by pixel.
        add(scaled, {side * 1.125f / 4, side * 0.25f, 0.25f});
      }
      // Has to be drawn here, as ExpectPicksFollowPicture draws only the scaled stage.
      plain.Draw();
      ExpectPicksFollowPicture(scaled, InBox);
      EXPECT_TRUE(scaled.GetPixels() == plain.GetPixels());
    }
}

TEST(PickedKinds, ARepMayLeaveTheScaleOfTheWorld) {
  Stage stage;
  ScaleWorld(stage, {0.5, 1, 1});
  QOR3DCustomRep* const square = MakeSquare(1, 0, 0, 0.2f, White);
  // Without the scale this square stays at x = 1, while the next one goes from x = 3 to 1.5. The
  // bag moves both up by 0.5, to y = 0.5 and -0.5, so they don't touch.
  square->SetWorldScalable(0);
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0.5f, 0)), square);
  bag->AddChild(*MakeSquare(3, -1, 0, 0.2f, White));
  // Both planes have the same anchor, and only the flag parts them: one stays at x = -1.5, the
  // other goes to -0.75.
  for (const int isScalable : {0, 1}) {
    QOR3DCustomRep* const plane = MakeRep(new QOR3DFixedPlanGP({-1.5f, -0.5f, 0}, X, Y, 10), LineLook(White));
    plane->SetWorldScalable(isScalable);
    bag->AddChild(*plane);
  }
  stage.Add(bag);
  ExpectPicksFollowPicture(stage, 2);
}

// Each plane is given below one more matrix.
TEST(PickedKinds, BelowNestedClippingPlanes) {
  // Clips what is below it by a plane through Spot. The plane is given in the coordinates of the
  // bag itself, and the child hangs one placement lower. Nested, the inner plane is thus placed
  // once against the outer one, and the square twice.
  class ClippingBag : public QOR3DBagRep {
   public:
    ClippingBag(QORMathVectorf normal, QOR3DRep* child)
        : _filter(QORVisClippingFilter::Create(1, &Spot.x, &normal.x, nullptr, nullptr, 0)) {
      AddChild(*MakeBag(MakePlacement(), child));
    }
    void DrawShading(QORRender& render, int inside) override {
      // The filter is in force only while the children are drawn and is taken off afterwards, so
      // that it doesn't reach what the render draws next. Nested bags pop in the opposite order of
      // their pushes, like a stack.
      render.PushFilter(_filter.get());
      QOR3DBagRep::DrawShading(render, inside);
      render.PopFilter(_filter.get());
    }

   private:
    const Held<QORVisClippingFilter> _filter;
  };
  Stage stage;
  stage.GetSupport().DisableLighting(1);
  stage.Add(new ClippingBag({1, 1, 0}, new ClippingBag({-1, 0.5f, 0}, MakeSquare(0, 0, 0, 3, White))));
  ExpectPicksFollowPicture(stage, 2);
  // The square is 6 units wide even before it is placed, so this much black shows that the planes
  // have cut it.
  EXPECT_GT(std::ranges::count(stage.GetPixels(), Black), Stage::Width * Stage::Height / 2);
}

TEST(PickedKinds, OnASheet) {
  for (const Kind& kind : GetKindsOnSheets()) {
    SCOPED_TRACE(kind.name);
    Stage stage;
    AddSheet(stage, MakeSheet(kind.make(), 1));
    ExpectPicksFollowPicture(stage, kind.slack);
    // Windows keep 12 pixels more away than the slack asks, so 14 for a kind with slack 2; the
    // distances to neighbours are held to the slack alone.
    ExpectWindowsFollowPicture(stage, kind.slack + InBox);
    ExpectNeighboursFollowPicture(stage, kind.slack);
  }
}

TEST(PickedKinds, OnASheetInAPartOfThePicture) {
  for (const Kind& kind : GetKindsOnSheets()) {
    SCOPED_TRACE(kind.name);
    Stage stage;
    AddSheet(stage, MakeSheet(kind.make(), 1)).SetGLViewport(40, 10, 150, 120);
    ExpectPicksFollowPicture(stage, kind.slack);
    ExpectWindowsFollowPicture(stage, kind.slack + InBox);
    ExpectNeighboursFollowPicture(stage, kind.slack);
  }
}

TEST(PickedKinds, OnAClippedSheet) {
  for (const Kind& kind : GetKindsOnSheets()) {
    SCOPED_TRACE(kind.name);
    Stage stage;
    // The left border at -10 cuts shapes such as those made from Hollow, whose first corner lies
    // at x = -28 once placed. What is cut from the picture mustn't be hit either.
    AddSheet(stage, MakeSheet(kind.make(), 1)).CreateClippedViewport({-10, -50}, {70, 50}, 1);
    ExpectPicksFollowPicture(stage, kind.slack + 1);
    // Of a filled outline only that is near, not the border of the view where it cuts the area.
    if (std::string_view(kind.name) != "disc") ExpectNeighboursFollowPicture(stage, kind.slack + 1);
  }
}

TEST(PickedKinds, OnASheetInSpace) {
  for (const Kind& kind : GetKindsOnSheets()) {
    SCOPED_TRACE(kind.name);
    Stage stage(QORProjectionPerspective);
    // One unit of the sheet becomes as long as one pixel at the origin. The x direction of the
    // sheet leans out of the plane of the picture, so its left and right parts lie at different
    // depths.
    stage.Add(QOR2DTo3DRep::CreateRep(MakeSheet(kind.make(), 1.f / Stage::PixelsPerUnit), QORMathPointf(),
                                      QORMathDirectionf(1, 0, 0.5f), Y, 0));
    ExpectPicksFollowPicture(stage, kind.slack);
  }
}

TEST(PickedKinds, SmallTextsAreHitOnce) {
  for (const bool isInSpace : {false, true}) {
    Stage stage;
    QOR2DBagRep* const sheet = MakeSheet(MakeFilledText(7), isInSpace ? 1.f / Stage::PixelsPerUnit : 1);
    if (isInSpace)
      stage.Add(QOR2DTo3DRep::CreateRep(sheet, {}, {1, 0, 0}, Y, 0));
    else
      AddSheet(stage, sheet);
    stage.Draw();
    int shown = 0;
    for (int y = 0; y < Stage::Height; ++y)
      for (int x = 0; x < Stage::Width; ++x) {
        if (stage.At(x, y) == Black) continue;
        ++shown;
        // Half size 0 asks for the very pixel; with 3 the window is 6 pixels wide and may touch
        // several letters, which still have to give one path and not one each.
        for (const float halfSize : {0, 3})
          EXPECT_EQ(
              Pick(stage.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, halfSize)
                  .Count(),
              1)
              << x << ", " << y << ", " << halfSize;
      }
    EXPECT_GT(shown, 20);
  }
}

// Two polygons side by side, the first one with a hole, within another scissor.
TEST(PickedKinds, WithinScissors) {
  // The first number is minus the count of polygons, then come the count of points of each and the
  // points themselves: -3, then 4, 4 and 3, then 11 pairs. The second polygon is the hole, as it
  // lies within the first: x from -40 to -10 inside -50 to 0.
  const float inner[] = {-3,  4,   4,   3,   -50, -40, 0,  -40, 0,   40, -50, 40, -40,
                         -20, -10, -20, -10, 20,  -40, 20, 10,  -40, 60, -40, 30, 40};
  const float outer[] = {-1, 3, -70, -30, 70, -30, 0, 90};
  QOR2DScissorBagRep *const window = QOR2DScissorBagRep::CreateRep(), *const around =
                                                                          QOR2DScissorBagRep::CreateRep();
  window->SetScissorPolygon(inner);
  around->SetScissorPolygon(outer);
  around->AddChild(MakeSheet(new QOR2DRectangleGP(1, -60, -60, 60, 60), 1, window));
  // This rectangle is a sibling of the inner scissor, so only the outer one may cut it. It would
  // be lost in part if the inner scissor stayed in force after its own bag.
  around->AddChild(MakeSheet(new QOR2DRectangleGP(1, 40, -60, 60, 60), 1));
  Stage stage;
  AddSheet(stage, around);
  ExpectPicksFollowPicture(stage, 3);
}

// A floor below the eye, of which most lies behind it, in a scissor that reaches far beyond what is seen.
TEST(PickedKinds, WithinAScissorThatReachesBehindTheEye) {
  // One polygon of four points, a strip 2 units wide from y = -60000 to 60. The floor is twice as
  // wide and ends at 80, so the scissor cuts it on both sides and at that end.
  const float window[] = {-1, 4, -1, -60000, 1, -60000, 1, 60, -1, 60};
  QOR2DScissorBagRep* const bag = QOR2DScissorBagRep::CreateRep();
  bag->SetScissorPolygon(window);
  QOR2DCustomRep* const floor =
      QOR2DCustomRep::CreateRep(new QOR2DRectangleGP(1, -2, -20, 2, 80), FaceLook(White));
  floor->SetBoundingElement(QOR2DBoundingBox(-2, 2, -20, 80));
  bag->AddChild(floor);
  Stage stage(QORProjectionPerspective);
  stage.GetSupport().DisableLighting(1);
  // The sheet lies one unit below the origin with its y along the z of space, so the floor runs
  // from z = -20 to 80.
  stage.Add(QOR2DTo3DRep::CreateRep(bag, {0, -1, 0}, {1, 0, 0}, {0, 0, 1}, 1));
  ExpectPicksFollowPicture(stage, 3);
}

// Nothing is seen as near as it lies.
TEST(PickedKinds, FarBehindAScissor) {
  const float window[] = {-0.5f, -0.5f, 0.8f, -0.5f, 0, 0.7f};
  const Held<QORVisFilter> scissor(QORVisPolygonalScissorFilter::Create(3, window, {}, X, Y, {}));
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(scissor.get());
  // The scissor lies in the plane z = 0 and the square 3 units behind it, so no point of the
  // square is itself in the triangle.
  bag->AddChild(*MakeSquare(0, 0, -3, 1, White));
  Stage stage(QORProjectionPerspective);
  stage.GetSupport().DisableLighting(1);
  stage.Add(bag);
  ExpectPicksFollowPicture(stage, 3);
}

// It has no limit on the other sides, and also keeps a part far beside the picture.
TEST(PickedKinds, OnOneSideOfAScissor) {
  constexpr float Far = 1e7f;
  // In the turned axes this is the half where the first coordinate is above 0, so a point is kept
  // if 0.8x + 0.6y > 0. The border runs aslant through the square at the origin.
  const float half[] = {0, -Far, Far, -Far, Far, Far, 0, Far};
  const Held<QORVisFilter> scissor(
      QORVisPolygonalScissorFilter::Create(4, half, {}, {0.8f, 0.6f, 0}, {-0.6f, 0.8f, 0}, {}));
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective})
    for (const bool isMirrored : {false, true}) {
      SCOPED_TRACE(testing::Message() << projection << ", " << isMirrored);
      QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
      bag->AddFilter(scissor.get());
      bag->AddChild(*MakeSquare(0, 0, 0, 1, White));
      // Here 0.8 * 50 = 40, so this square is kept whole, but it lies far outside the picture.
      bag->AddChild(*MakeSquare(50, 0, 0, 1, White));
      Stage stage(projection);
      stage.GetSupport().DisableLighting(1);
      if (isMirrored) stage.GetViewpoint().SetIndirectAxisMode();
      stage.Add(bag);
      ExpectPicksFollowPicture(stage, 2);
      QORPickPathList beside;
      QORPickingOutsideRender(stage.GetSupport(), Stage::Width / 2, Stage::Height / 2, Stage::Width / 2,
                              Stage::Height / 2, beside)
          .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
      // The window was the whole picture, so the one path outside it is the square at x = 50, also
      // when the axes are mirrored.
      EXPECT_EQ(beside.GetPathCount(), 1);
    }
}

TEST(PickedKinds, DegenerateInputIsNeitherDrawnNorHit) {
  // Each of the four points has at least one coordinate that isn't finite, so no pair of them
  // gives a line that could be drawn.
  static constexpr float senseless[] = {NaN, 0, 0, 0, Infinity, 0, 0, 0, NaN, -Infinity, NaN, 0};
  static constexpr float twice[6] = {};
  static constexpr QORMathPointf nowhere(NaN, 0, 0);
  const Kind kinds[] = {
      {"no points", [] { return new QOR3DLineGP(Zigzag, 0, 1, 1); }},
      {"no array", [] { return new QOR3DLineGP(nullptr, 4, 0, 1); }},
      {"negative count", [] { return new QOR3DLineGP(Zigzag, -4, 1, 2); }},
      {"one point", [] { return new QOR3DLineGP(Zigzag, 1, 1, 2); }},
      {"no length", [] { return new QOR3DLineGP(twice, 2, 1, 1); }},
      {"edge of no length",
       [] {
         return MakeEdge({3, 3}, 2);
       }},
      {"arrow of no length", [] { return new QOR3DFixedArrowGP(Spot, X, 0, 0, 0); }},
      {"plane of no length", [] { return new QOR3DFixedPlanGP(Spot, X, Y, 0); }},
      {"no numbers", [] { return new QOR3DLineGP(senseless, 4, 1, 2); }},
      {"no indices", [] { return MakeIndexedLine(Zigzag, {}, 2); }},
      {"no vertices",
       [] {
         return MakeIndexedLine(nullptr, {0, 1}, 1);
       }},
      {"indices beyond the line",
       [] {
         // Of these only 0 is valid, since the line has points 0 to 3; 4 is the first beyond, and
         // 0xFFFFFFFF would be -1 as a signed number. One point alone makes no line.
         return MakeIndexedLine(Zigzag, {0, 4, 0xFFFFFFFF}, 1);
       }},
      {"edge of one index", [] { return MakeEdge({0}, 1); }},
      {"edge of a negative count", [] { return MakeEdge({0}, -1); }},
      {"indices beyond the face",
       [] {
         // The face has 9 floats, so 9 is the first place beyond them; -3 lies before the array
         // and 3000000 far behind it.
         return MakeEdge({0, 9, -3, 3000000}, 4);
       }},
      {"edge without a face",
       [] {
         return new QOR3DEdgeGP(nullptr, nullptr, std::vector{0, 3}.data(), 2);
       }},
      {"face beyond its vertices",
       [] {
         return MakePlanarFace(Flat, {3000000, 3, 6});
       }},
      {"face of no numbers",
       [] {
         return MakePlanarFace(senseless, {0, 3, 6});
       }},
      {"face without an area",
       [] {
         // Two corners are the same, which leaves a mere line.
         return MakePlanarFace(Flat, {0, 3, 3});
       }},
      {"no markers", [] { return new QOR3DMarkerGP(nullptr, 1, STAR, 1); }},
      {"markers of no numbers", [] { return new QOR3DMarkerGP(senseless, 4, STAR, 1); }},
      {"empty text", [] { return new QOR3DAnnotationTextGP(Spot, "", BASELEFT, 0, 0, 0); }},
      {"text nowhere", [] { return new QOR3DAnnotationTextGP(nowhere, "text", BASELEFT, 0, 0, 0); }},
      {"text of no height", [] { return new QOR3DAnnotationTextGP(Spot, "text", BASELEFT, NaN, 0, 0); }},
      {"arrow nowhere", [] { return new QOR3DFixedArrowGP(nowhere, X, 10, 2, 0); }},
      {"plane of no size", [] { return new QOR3DFixedPlanGP(Spot, X, Y, NaN); }},
      {"no image", [] { return new QOR3DImagePixelGP(Spot, nullptr, 0, 0); }},
      {"image nowhere", [] { return new QOR3DImagePixelGP(nowhere, MakeImage().get(), 0, 0); }}};
  for (const Kind& kind : kinds) {
    SCOPED_TRACE(kind.name);
    Stage stage(QORProjectionPerspective);
    stage.Add(MakeRep(kind.make(), LineLook(White)));
    ExpectNothing(stage);
  }
}

TEST(PickedKinds, DegenerateInputOnASheet) {
  // Again each point has a coordinate that isn't finite. The other array is one point three times,
  // which gives a line of no length and an area of no size.
  static constexpr float senseless[] = {NaN, 0, 0, Infinity, -Infinity, NaN}, thrice[6] = {};
  static constexpr QORMathPoint2Df nowhere(NaN, 0);
  // The lambdas below capture this by reference, which holds because they are called only within
  // this test.
  const auto makeArea = [](const float* points, int count) {
    return new QOR2DPolygonGP(points, count, 1, 0, nullptr, nullptr, nullptr);
  };
  const Kind kinds[] = {
      {"no points", [] { return new QOR2DLineGP(Hollow, 0, 1, 1); }},
      {"one point", [] { return new QOR2DLineGP(Hollow, 1, 1, 2); }},
      {"no length", [] { return new QOR2DLineGP(thrice, 3, 1, 1); }},
      {"no numbers", [] { return new QOR2DLineGP(senseless, 3, 1, 1); }},
      {"no markers", [] { return new QOR2DMarkerGP(Hollow, 0, STAR, 1); }},
      {"markers of no numbers", [] { return new QOR2DMarkerGP(senseless, 3, STAR, 1); }},
      {"area of no points", [&] { return makeArea(Hollow, 0); }},
      {"area of two points", [&] { return makeArea(Hollow, 2); }},
      {"area of no size", [&] { return makeArea(thrice, 3); }},
      {"area of no numbers", [&] { return makeArea(senseless, 3); }},
      {"rectangle of no size", [] { return new QOR2DRectangleGP(0, 5, 5, 5, 5); }},
      {"circle of no size", [] { return new QOR2DArcCircleGP(0, 0, 0, 0, 2 * M_PI, 0); }},
      {"circle of no number", [] { return new QOR2DArcCircleGP(0, 0, NaN, 0, 2 * M_PI, 1); }},
      {"arrow nowhere", [] { return new QOR2DFixedArrowGP(nowhere, QORMathDirection2Df(1, 1), 12, 5, 1); }},
      {"empty text", [] { return new QOR2DAnnotationTextGP(Place, "", BASELEFT, 0, 0); }},
      {"text nowhere", [] { return new QOR2DAnnotationTextGP(nowhere, "text", BASELEFT, 0, 0); }},
      {"no image", [] { return new QOR2DImagePixelGP(Place, nullptr, 0, 0, 0); }},
      {"image nowhere", [] { return new QOR2DImagePixelGP(nowhere, MakeImage().get(), 0, 0, 0); }}};
  for (const Kind& kind : kinds) {
    SCOPED_TRACE(kind.name);
    Stage stage;
    // MakeSheet gives valid bounds of 60 units whatever the primitive holds, so it isn't the
    // bounds that keep these kinds out of the picture.
    AddSheet(stage, MakeSheet(kind.make(), 1));
    ExpectNothing(stage);
  }
}
