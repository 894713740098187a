// Pictures with every symbol, thickness and line type, and with things before and behind one another. At each
// pixel the best hit has the colour that the pixel shows.

#include <algorithm>
#include <functional>
#include <gtest/gtest.h>

#include "Image/QORPixelImage.h"
#include "picking/PickSupport.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "settings/QORThicknessRepository.h"
#include "support/Held.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DPolyBezierGP.h"

namespace {

constexpr uint32_t Black = 0x000000FF, White = 0xFFFFFFFF, Red = 0xFF0000FF, Blue = 0x0000FFFF;

uint32_t GetBestColor(Stage& stage, int x, int y, float halfSize) {
  const Pick pick(stage.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f, halfSize);
  return pick.Best() ? GetColor(*pick.Best()) : Black;
}

bool Shows(const Stage& stage, uint32_t color, int x, int y, int distance) {
  for (int j = std::max(y - distance, 0); j <= std::min(y + distance, Stage::Height - 1); ++j)
    for (int i = std::max(x - distance, 0); i <= std::min(x + distance, Stage::Width - 1); ++i)
      if (stage.At(i, j) == color) return true;
  return false;
}

// Each primitive is a rep of its own colour, whose bounds hold its points and no pixel more. Places are given
// in pixels from the middle of the picture.
enum Place { WithDepth, WithoutDepth, OnASheet };

class PickedLooks : public testing::TestWithParam<Place> {
 protected:
  PickedLooks() : _sheet(QOR2DBagRep::CreateRep()) { AddSheet(stage, _sheet); }

  void AddMarker(float x, float y, QORSymbolType symbol) {
    const float point[] = {x, y};
    const QORMathPointf at = ToSpace(x, y);
    if (GetParam() == OnASheet)
      Add(new QOR2DMarkerGP(point, 1, symbol, 1), NewLook(1, 1), QOR2DBoundingBox(x, x, y, y));
    else
      Add(new QOR3DMarkerGP(&at.x, 1, symbol, 1), NewLook(1, 1), QOR3DBoundingSphere(at, 0, 0.01f));
  }

  void AddLine(float x, float y, float dx, float dy, int thickness, int type) {
    const float points[] = {x - dx, y - dy, x + dx, y + dy};
    const QORMathPointf ends[] = {ToSpace(x - dx, y - dy), ToSpace(x + dx, y + dy)}, middle = ToSpace(x, y);
    if (GetParam() == OnASheet)
      Add(new QOR2DLineGP(points, 2, 1, 1), NewLook(thickness, type),
          QOR2DBoundingBox(x - dx, x + dx, y - dy, y + dy));
    else
      Add(new QOR3DLineGP(&ends[0].x, 2, 1, 1), NewLook(thickness, type),
          QOR3DBoundingSphere(middle, middle.DistanceTo(ends[0])));
  }

  // All that was added is seen and found, and nothing is found farther from its pixels than `slack`.
  void ExpectPicksFollowPicture(float halfSize, int slack) {
    stage.Draw();
    int wrong = 0, stray = 0;
    for (int y = 0; y < Stage::Height; ++y)
      for (int x = 0; x < Stage::Width; ++x) {
        const uint32_t shown = stage.At(x, y);
        if (shown == Black && (x % 2 || y % 2)) continue;
        const uint32_t hit = GetBestColor(stage, x, y, halfSize);
        if (shown != Black)
          wrong += hit != shown;
        else
          stray += hit != Black && !Shows(stage, hit, x, y, slack);
      }
    EXPECT_EQ(wrong, 0);
    EXPECT_EQ(stray, 0);
    for (uint32_t i = 1; i <= _count; ++i)
      EXPECT_GT(std::ranges::count(stage.GetPixels(), GetOwnColor(i)), 0) << i;
  }

  Stage stage{QORProjectionPerspective};

 private:
  static uint32_t GetOwnColor(uint32_t number) { return number * 0x3B1D07u << 8 | 0xFF; }
  static QORMathPointf ToSpace(float x, float y) {
    return {x / Stage::PixelsPerUnit, y / Stage::PixelsPerUnit, 0};
  }
  QORGraphicAttributeSet NewLook(int thickness, int type) {
    QORGraphicAttributeSet look = LineLook(GetOwnColor(++_count));
    look.SetType(GetParam() == WithDepth);
    look.SetThickness(thickness);
    look.SetLineType(type);
    return look;
  }
  void Add(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& look, const QOR3DBoundingSphere& bounds) {
    QOR3DCustomRep* const rep = MakeRep(gp, look);
    rep->SetBoundingElement(bounds);
    stage.Add(rep);
  }
  void Add(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& look, const QOR2DBoundingBox& bounds) {
    QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep(gp, look);
    rep->SetBoundingElement(bounds);
    _sheet->AddChild(rep);
  }

  QOR2DBagRep* const _sheet;
  uint32_t _count = 0;
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Places, PickedLooks, testing::Values(WithDepth, WithoutDepth, OnASheet));

// The window is the only tolerance of a pick. One as large as the largest symbol finds a marker on all its
// pixels.
TEST_P(PickedLooks, Symbols) {
  for (int i = 0; i < MANIPULATOR_TRIANGLE; ++i)
    AddMarker(static_cast<float>(i % 7) * 27.3f - 82, static_cast<float>(i / 7) * 27.3f - 55,
              static_cast<QORSymbolType>(i + 1));
  ExpectPicksFollowPicture(6.5f, 7);
}

// The gaps of a line belong to it.
TEST_P(PickedLooks, ThicknessesAndTypes) {
  constexpr int Widest = 8, LongestGap = 12;
  ASSERT_EQ(QORGetPixelThickness(Widest, 0), Widest);
  for (int i = 0; i < Widest; ++i) {
    const float x = static_cast<float>(i) * 23.3f - 85;
    AddLine(x, 38, 4, 26, i + 1, 1);
    AddLine(x, -38, 4, 26, Widest - i, i + 1);
  }
  ExpectPicksFollowPicture(Widest / 2 + 0.5f, Widest / 2 + LongestGap);
}

// Neither the size of a symbol nor the width of a line widens the window.
TEST_P(PickedLooks, ASmallWindowMustReachThePoints) {
  constexpr int X = Stage::Width / 2, Y = Stage::Height / 2;
  AddMarker(0.5f, -0.5f, FULLSQUARE2);
  AddLine(40.5f, 0, 0, 30, 8, 1);
  stage.Draw();
  for (const int x : {X, X + 40}) {
    EXPECT_EQ(GetBestColor(stage, x + 1, Y, 1.5f), stage.At(x, Y));
    EXPECT_EQ(stage.At(x + 3, Y), stage.At(x, Y));
    EXPECT_EQ(GetBestColor(stage, x + 3, Y, 1.5f), Black);
  }
}

// A white thing lies between a face that covers the picture and one that covers its left half. It is hit
// where it is seen, and where it is hidden the face is.
TEST(PickedOrder, WithAndWithoutDepth) {
  static constexpr QORMathPointf at(0.013f, 0.013f, 0);  // no rim runs through the middle of a pixel
  static constexpr QORMathDirectionf X(1, 0, 0), Y(0, 1, 0);
  static constexpr float ends[] = {-1, -0.3f, 0, 1, 0.3f, 0};
  const Held<QORPixelImage> image(new QORPixelImage(60, 20, RGB));
  std::fill_n(image->GetPixelsToModify(), 60 * 20 * 3, 255);
  const auto makeText = [](bool testsDepth) {
    return new QOR3DAnnotationTextGP(at, "HHH\u2588\u2588\u2588\u2588\u2588\u2588HHH", BASECENTER, 0, 0,
                                     testsDepth);
  };
  const struct {
    const char* name;
    std::function<QORGraphicPrimitive*()> make;
    bool bringsDepth = false;
  } kinds[] = {{"line", [] { return new QOR3DLineGP(ends, 2, 1, 1); }},
               {"markers", [] { return new QOR3DMarkerGP(ends, 2, SMALLDOT, 1); }},
               {"arrow",
                [] {
                  return new QOR3DFixedArrowGP({-0.5f, 0.01f, 0}, X, 20, 8, 0);
                }},
               {"plane", [] { return new QOR3DFixedPlanGP(at, X, Y, 20); }},
               {"image", [&] { return new QOR3DImagePixelGP(at, image.get(), 0, 0); }},
               {"text", [&] { return makeText(false); }},
               {"text that tests depth", [&] { return makeText(true); }, true}};
  for (const auto& kind : kinds)
    for (const unsigned type : {0, 1}) {
      SCOPED_TRACE(testing::Message() << kind.name << ", type " << type);
      QORGraphicAttributeSet look = LineLook(White);
      look.SetType(type);
      Stage stage;
      stage.GetSupport().DisableLighting(1);
      stage.Add(MakeSquare(0, 0, -1, 3, Blue));
      stage.Add(MakeRep(kind.make(), look));
      stage.Add(MakeSquare(-3, 0, 1, 3, Red));
      stage.Draw();
      int shown[2] = {}, wrong = 0;
      for (int y = 30; y < Stage::Height - 30; ++y)
        for (int x = 30; x < Stage::Width - 30; ++x) {
          const bool isLeft = x < Stage::Width / 2;
          if (std::abs(x - Stage::Width / 2) <= 1) continue;  // the window reaches the rim of the face
          if (stage.At(x, y) == White) {
            ++shown[isLeft];
            wrong += GetBestColor(stage, x, y, 1) != White;
          } else if (isLeft && (type == 1 || kind.bringsDepth)) {
            wrong += GetBestColor(stage, x, y, 1) != Red;
          }
        }
      EXPECT_GT(shown[false], 0);
      EXPECT_EQ(shown[true] > 0, type == 0 && !kind.bringsDepth);
      EXPECT_EQ(wrong, 0);
    }
}

// Not the nearest but the last one is seen; and a text's depth ends with the text.
TEST(PickedOrder, WhatHasNoDepthLiesInTheOrderOfDrawing) {
  for (const float z : {-1.f, 1.f}) {
    const auto makeLine = [](float depth) {
      const float ends[] = {-1, -0.01f, depth, 1, -0.01f, depth};
      return new QOR3DLineGP(ends, 2, 1, 1);
    };
    const auto makeText = [] { return new QOR3DAnnotationTextGP({0, 1, 0}, "text", BASELEFT, 0, 0, 1); };
    const auto over = [](uint32_t color) { return QORGraphicAttributeSet(0xFF041400, color); };
    Stage stage;
    QOR3DCustomRep* const rep = MakeRep(makeText(), over(White));
    rep->AddGP(makeLine(z), over(White));
    rep->AddGP(makeText(), over(White));
    stage.Add(MakeRep(makeLine(-z), over(Blue)));
    stage.Add(rep);
    stage.Add(MakeSquare(0, 0, 2, 2, Red));
    stage.Draw();
    constexpr int X = Stage::Width / 2, Y = Stage::Height / 2;
    EXPECT_NE(stage.At(X, Y), Red);
    EXPECT_EQ(GetBestColor(stage, X, Y, 1), stage.At(X, Y));
  }
}

// No view can be brought into the frame of what is flattened.
TEST(FlattenedDrawings, AreSeenAndPickedWhereverTheyCameFrom) {
  constexpr float Far = 30;
  const std::function<QORGraphicPrimitive*()> kinds[] = {
      [] { return new QOR2DArcCircleGP(-Far, 0, 0.5, 0, 7, 0); },
      [] {
        const float points[] = {-Far, 0, 0.5f - Far, 1, 1 - Far, -1, 1.5f - Far, 0};
        return new QOR2DPolyBezierGP(points, 4);
      },
      [] {
        const float position[] = {-Far, 0};
        return new QOR2DGeometricTextGP(position, "Text", 0.4f, 0, 3, 1, nullptr, 0, 0, 0, 1, 0, 0,
                                        0xFFFFFFFF);
      }};
  const QOR4x4Matrix flattening(QORMathVectorf(1, 0, 0), QORMathVectorf(0, 1, 0), QORMathVectorf(),
                                QORMathVectorf(Far, 0.5f, 0));
  for (const auto& make : kinds) {
    Stage stage;
    QOR3DCustomRep* const rep = MakeRep(make(), LineLook(White));
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(-Far, 0, 0), 5));
    stage.Add(MakeBag(flattening, rep));
    stage.Draw();
    int shown = 0, missed = 0;
    for (int y = 0; y < Stage::Height; ++y)
      for (int x = y % 3; x < Stage::Width; x += 3) {
        if (stage.At(x, y) != White) continue;
        ++shown;
        missed += GetBestColor(stage, x, y, 1) != White;
      }
    EXPECT_GT(shown, 10) << &make - kinds;
    EXPECT_EQ(missed, 0) << &make - kinds;
  }
}
