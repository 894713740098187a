/*
 * Drives a SoftRaster directly with triangles, lines, runs and layers, then reads back single
 * pixels or counts colours. At turns pixels into the raster's corners, DrawSquare builds squares
 * from two triangles and Get reads a pixel. The raster holds the state that the tests share
 * between calls: depths, clip, mask, outlines and layers act on what is drawn after they are set,
 * so the order of the calls is part of what is tested. Several tests compare two drawings with
 * each other instead of with a known picture. Random corners come from constant seeds, so a
 * failure can be repeated.
 */
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <vector>

#include "raster/SoftRaster.h"
#include "raster/SoftSlope.h"

namespace {

using Vertex = SoftRaster::Vertex;
constexpr uint32_t White = 0xFFFFFFFF, Black = 0xFF000000, Red = 0xFF0000FF, Green = 0xFF00FF00,
                   Blue = 0xFFFF0000;

// Converts pixels to units of 1 / Subpixels. The cast cuts towards zero and checks no range, so
// the product has to fit into int32_t. The depth isn't rounded along with the place, so a corner
// can lie slightly off the plane for which its depth was computed.
Vertex At(double x, double y, float z = 0.5f) {
  return {static_cast<int32_t>(x * SoftRaster::Subpixels), static_cast<int32_t>(y * SoftRaster::Subpixels), z,
          1};
}

// The triangles share the diagonal from (x, y) to the opposite corner and turn the same way.
// Pixels on it must be covered once, as CoversEachPixelOnce demands, or the half-transparent
// squares of MixesLayersByDepth would be mixed twice there.
void DrawSquare(SoftRaster& raster, double x, double y, double size, float z, uint32_t color) {
  raster.Triangle(At(x, y, z), At(x + size, y, z), At(x + size, y + size, z), {color, nullptr});
  raster.Triangle(At(x, y, z), At(x + size, y + size, z), At(x, y + size, z), {color, nullptr});
}

uint32_t Get(const SoftRaster& raster, int x, int y) {
  return raster.GetColors()[y * raster.GetWidth() + x];
}

}  // namespace

// A net of triangles with corners anywhere, also on the centres of pixels, covers each pixel exactly once.
TEST(SoftRaster, CoversEachPixelOnce) {
  constexpr int Size = 64;
  std::mt19937 random(1);
  for (const double cell : {0.5, 3.0, 16.0, 64.0}) {
    const int count = static_cast<int>(std::ceil(Size / cell)) + 1;
    std::vector<Vertex> net;
    for (int y = 0; y < count; ++y)
      for (int x = 0; x < count; ++x) {
        const bool isInside = x > 0 && y > 0 && x < count - 1 && y < count - 1;
        // Inner corners move right and down by at most 63/128 of a cell. Staying below half a cell
        // keeps triangles from folding over their neighbours, which would cover pixels twice.
        // Corners on the border stay in place, so the net still fills the picture.
        const auto shift = [&] { return isInside ? static_cast<int>(random() % 64) / 128.0 * cell : 0.0; };
        net.push_back(At(x * cell + shift(), y * cell + shift()));
      }
    std::vector<int> covered(Size * Size);
    SoftRaster raster(Size, Size);
    raster.SetDepthTest(SoftRaster::DepthTest::None, false);
    const auto draw = [&](int a, int b, int c) {
      // A cleared picture for each triangle lets covered count the triangles that reach a pixel.
      // In a common picture a second one would leave the pixel white and go unnoticed.
      raster.Clear(Black);
      raster.Triangle(net[a], net[b], net[c], {White, nullptr});
      for (int i = 0; i < Size * Size; ++i) covered[i] += raster.GetColors()[i] == White;
    };
    for (int y = 0; y + 1 < count; ++y)
      for (int x = 0; x + 1 < count; ++x) {
        const int corner = y * count + x;
        draw(corner, corner + 1, corner + count + 1);
        draw(corner, corner + count, corner + count + 1);
      }
    EXPECT_EQ(std::count(covered.begin(), covered.end(), 1), Size * Size) << cell;
  }
}

// What lies far outside must neither disturb the picture nor take time.
TEST(SoftRaster, CutsOffWhatExceedsThePicture) {
  SoftRaster raster(20, 10);
  // Left, top, right and bottom, the last two exclusive: x from 5 and y up to 7 remain. The clip
  // overhangs the picture at the top and on the right, so it has to be cut to 20 by 10 pixels.
  raster.SetClip({5, -3, 100, 8});
  const double far = 2e6;
  raster.Triangle(At(-far, -far), At(far, -far), At(0, far), {White, nullptr});
  for (int y = 0; y < 10; ++y)
    for (int x = 0; x < 20; ++x)
      ASSERT_EQ(Get(raster, x, y), x >= 5 && y < 8 ? White : Black) << x << " " << y;
  SoftRaster::LineStyle style;
  style.width = 3;
  raster.Line(At(-far, 5), At(far, 5), Red, style);
  EXPECT_EQ(Get(raster, 4, 5), Black);
  EXPECT_EQ(Get(raster, 19, 5), Red);
}

TEST(SoftRaster, TestsDepths) {
  SoftRaster raster(10, 10);
  // Smaller depths are nearer. At (3, 3) red with 0.6 fails against green with 0.5, while blue at
  // (1, 1) equals green and passes. Colouring a face in a second pass rests on this equality.
  DrawSquare(raster, 0, 0, 10, 0.5f, Green);
  DrawSquare(raster, 0, 0, 4, 0.6f, Red);
  DrawSquare(raster, 0, 0, 2, 0.5f, Blue);
  EXPECT_EQ(Get(raster, 3, 3), Green);
  EXPECT_EQ(Get(raster, 1, 1), Blue) << "the same depth counts as nearer";
  raster.SetDepthTest(SoftRaster::DepthTest::Farther, false);
  DrawSquare(raster, 6, 0, 2, 0.6f, Red);
  DrawSquare(raster, 6, 6, 2, 0.4f, Red);
  EXPECT_EQ(Get(raster, 7, 1), Red);
  EXPECT_EQ(Get(raster, 7, 7), Green);
}

// What is drawn for its depths first is coloured by a painter afterwards, also tiny triangles with corners on
// the centres of pixels.
TEST(SoftRaster, PaintsWhatHasItsDepthsAlready) {
  struct : SoftRaster::Painter {
    void GetColors(int, int, int count, uint32_t* colors) override { std::fill_n(colors, count, Red); }
  } painter;
  std::mt19937 random(1);
  SoftRaster raster(16, 16);
  int painted = 0, black = 0;
  for (int i = 0; i < 20000; ++i) {
    raster.Clear(White);
    Vertex corners[3];
    for (Vertex& corner : corners) {
      const double x = 2 + random() % 8 * 0.5, y = 2 + random() % 8 * 0.5;
      corner = At(x, y, static_cast<float>(random() % 1000) / 1000);
    }
    raster.Triangle(corners[0], corners[1], corners[2], {});
    // The same corners must give the same depths to the last bit, or this pass would fail the
    // depth test in places. The picture was cleared to white and the painter writes red, so black
    // can only be a pixel of the first pass that wasn't painted over.
    raster.Triangle(corners[0], corners[1], corners[2], {.painter = &painter});
    painted += static_cast<int>(std::count(raster.GetColors(), raster.GetColors() + 256, Red));
    black += static_cast<int>(std::count(raster.GetColors(), raster.GetColors() + 256, Black));
  }
  EXPECT_GT(painted, 20000);
  EXPECT_EQ(black, 0);
}

// However thin a sheet is, and however flat it is seen.
TEST(SoftRaster, ShowsLinesOnAFaceAndNoneBehindIt) {
  constexpr int Size = 64;
  std::mt19937 random(1);
  const auto get = [&](double most) { return (random() % 2001 / 1000.0 - 1) * most; };
  for (const uint16_t width : {1, 2, 5}) {
    const SoftRaster::LineStyle solid{.width = width};
    for (int i = 0; i < 500; ++i) {
      const double slopeX = get(0.005), slopeY = get(0.005),
                   step = std::max(std::abs(slopeX), std::abs(slopeY));
      const auto on = [&](double x, double y, double behind = 0) {
        return At(x, y, static_cast<float>(0.5 + slopeX * (x - 32) + slopeY * (y - 32) + behind));
      };
      const double fromX = 32 + get(24), fromY = 32 + get(24), toX = 32 + get(24), toY = 32 + get(24);
      const auto count = [&](bool hasFace, double behind) {
        SoftRaster raster(Size, Size);
        if (hasFace) raster.Triangle(on(-64, 0), on(128, 0), on(32, 160), {.color = Green});
        SoftRaster::LineStyle style = solid;
        raster.Line(on(fromX, fromY, behind), on(toX, toY, behind), Red, style);
        return std::count(raster.GetColors(), raster.GetColors() + Size * Size, Red);
      };
      EXPECT_EQ(count(true, 0), count(false, 0));
      // The distance is measured by the slope: at 0.005 per pixel it is 0.00075, 15 percent of the
      // change from one pixel to the next. The 1e-6 matters where step is 0, since the line would
      // otherwise lie in the face and show.
      EXPECT_EQ(count(true, 0.15 * step + 1e-6), 0);
    }
  }
}

// A plate that is seen nearly edge-on, with long triangles between its holes. One thread draws the rows that
// it covers, another one those beyond it.
TEST(SoftRaster, ShowsTheOutlineOfWhatIsNarrow) {
  constexpr int Size = 64;
  constexpr double Rows[] = {0, 1.4, 1.55, 2};
  for (int part = 0; part < 20; ++part) {
    // Here up counts against y, from the lower edge of the plate. A depth change of 0.02 per pixel
    // is steep, and part moves everything by twentieths of a pixel past the pixel centres.
    const auto at = [&](double x, double up) {
      return At(x, 34 + part / 20.0 - up, static_cast<float>(0.5 + 0.02 * up));
    };
    SoftRaster raster(Size, Size);
    for (int i = 0; i < 3; ++i) {
      raster.Triangle(at(0, Rows[i]), at(Size, Rows[i]), at(Size, Rows[i + 1]), {.color = Green});
      raster.Triangle(at(0, Rows[i]), at(Size, Rows[i + 1]), at(0, Rows[i + 1]), {.color = Green});
    }
    raster.BeginOutlines();
    // The same line is drawn once per band and limited to the rows of that band. Together they
    // must give 64 red pixels, as many as there are columns, so none may be lost or doubled where
    // bands meet.
    for (int row = 0; row < Size; row += raster.GetBandHeight())
      raster.Line(at(0, 2), at(Size, 2), Red, {.isOutline = true}, {row, row + raster.GetBandHeight()});
    EXPECT_EQ(std::count(raster.GetColors(), raster.GetColors() + Size * Size, Red), Size) << part;
  }
}

// The last side of a round part recedes along its outline, and begins behind a square. A mark doesn't tell
// that it repeats one.
TEST(SoftRaster, AWideOutlineIsSeenInOnePiece) {
  constexpr int Size = 64;
  constexpr double End = 32.4;
  const auto on = [&](double x, double y, double behind = 0) {
    return At(x, y, static_cast<float>(0.5 + 0.01 * (x - End) + 0.0035 * y + behind));
  };
  SoftRaster raster(Size, Size);
  const SoftRaster::Paint round{.color = Green, .turn = SoftRaster::Turn::Round};
  raster.Triangle(on(End - 1.5, 0), on(End, 0), on(End, Size), round);
  raster.Triangle(on(End - 1.5, 0), on(End, Size), on(End - 1.5, Size), round);
  DrawSquare(raster, 16, -13, 32, 0.1f, Blue);
  raster.BeginOutlines();
  for (const bool isMark : {false, true}) {
    SoftRaster::LineStyle style{
        .width = 8, .nearer = isMark ? 2 * SoftSlope::Tolerance : 0, .isOutline = !isMark};
    std::vector<Vertex> ends;
    // The pieces between successive ends are hidden and seen in turn, beginning with a hidden one,
    // as the blue square covers the start down to row 19. Three or four ends hold one seen piece,
    // since (3 - 1) / 2 and (4 - 1) / 2 are both 1. More would mean that the outline breaks up.
    raster.FindPieces(on(End - 0.7, 0, 0.025), on(End - 0.7, Size, 0.025), style, ends);
    EXPECT_EQ((ends.size() - 1) / 2, 1) << isMark;
    for (size_t i = 1; i < ends.size(); ++i) {
      style.isSeen = i % 2 == 0;
      raster.Line(ends[i - 1], ends[i], isMark ? Red : Black, style);
    }
    EXPECT_EQ(Get(raster, 31, Size - 8), isMark ? Red : Black);
  }
}

// What a mask or a cut keeps away doesn't take the place of the surface that it would cover.
TEST(SoftRaster, WideOutlinesThatAreMaskedChangeNothing) {
  constexpr int Size = 32;
  SoftRaster raster(Size, Size);
  DrawSquare(raster, 0, 0, Size, 0.4f, Green);
  raster.BeginMask();
  raster.EndMask();
  SoftRaster::LineStyle wide{.width = 8, .isOutline = true, .isSeen = true};
  raster.Line(At(0, 16), At(Size, 16), Red, wide);
  raster.RemoveMask();
  // Blue at 0.45 lies behind green at 0.4. Had the masked line, at 0.5, changed the stored depths,
  // blue would pass there and the count of green would drop.
  DrawSquare(raster, 0, 0, Size, 0.45f, Blue);
  EXPECT_EQ(std::count(raster.GetColors(), raster.GetColors() + Size * Size, Green), Size * Size);
}

// Also where the one behind is seen beside it.
TEST(SoftRaster, HidesLinesBehindOthers) {
  constexpr int Size = 32;
  constexpr float Slope = 0.001f, Behind = 0.01f;
  for (const uint16_t width : {1, 2, 3}) {
    SoftRaster raster(Size, Size);
    // At column x red has the depth 0.5 + 0.001x and the line behind it 0.01 more, as much as the
    // depth changes over 10 columns. Comparing depths from places that far apart would let white
    // through.
    const auto draw = [&](float z, uint32_t color, uint16_t lineWidth) {
      SoftRaster::LineStyle style{.width = lineWidth};
      raster.Line(At(0, 16.5, z), At(Size, 16.5, z + Slope * Size), color, style);
    };
    draw(0.5f, Red, 1);
    draw(0.5f + Behind, White, width);
    for (int x = 1; x < Size - 1; ++x) EXPECT_EQ(Get(raster, x, 16), Red) << x << ", " << width;
  }
}

// Seen nearly edge-on and triangulated as a fan, where rounded corners tilt most triangles.
TEST(SoftRaster, ShowsTheRimOfADisc) {
  constexpr int Size = 200, Sides = 400, Radius = 30;
  for (const double flat : {0.3, 0.1, 0.03}) {
    std::vector<Vertex> rim;
    for (int i = 0; i < Sides; ++i) {
      // A side is about 2 * pi * 30 / 400 = 0.47 pixels long. With flat at 0.03 the disc reaches
      // just 0.9 pixels to either side of its long axis.
      const double angle = 2 * M_PI * i / Sides, x = Radius * std::cos(angle), y = Radius * std::sin(angle);
      rim.push_back(At(100 + 0.8 * x - 0.6 * y * flat, 100 + 0.6 * x + 0.8 * y * flat,
                       static_cast<float>(0.5 + 0.003 * y)));
    }
    const auto count = [&](bool hasFace) {
      SoftRaster raster(Size, Size);
      for (int i = 2; hasFace && i < Sides; ++i)
        raster.Triangle(rim[0], rim[i - 1], rim[i], {.color = Green});
      SoftRaster::LineStyle style{.width = 2};
      for (int i = 0; i < Sides; ++i) raster.Line(rim[i], rim[(i + 1) % Sides], Red, style);
      return std::count(raster.GetColors(), raster.GetColors() + Size * Size, Red);
    };
    EXPECT_EQ(count(true), count(false)) << flat;
  }
}

// Their marks may come first.
TEST(SoftRaster, KeepsMarksBeforePaintedFacesThatComeLater) {
  struct Blue final : SoftRaster::Painter {
    void GetColors(int, int, int count, uint32_t* colors) override { std::fill_n(colors, count, 0xFFFF0000); }
  } painter;
  const Vertex corners[] = {At(2, 30, 0.5f), At(38, 35, 0.55f), At(20, 3, 0.1f)};
  for (const bool isMarkFirst : {false, true}) {
    SoftRaster raster(40, 40);
    const auto draw = [&](const SoftRaster::Paint& paint) {
      raster.Triangle(corners[0], corners[1], corners[2], paint);
    };
    // The mark has the same corners as the face. If it weren't drawn a little nearer, a face that
    // comes second would pass with an equal depth and cover it.
    const SoftRaster::Paint mark{.color = Red, .nearer = SoftSlope::Tolerance / 4};
    if (isMarkFirst) draw(mark);
    draw({.painter = &painter});
    if (!isMarkFirst) draw(mark);
    const uint32_t* const colors = raster.GetColors();
    EXPECT_GT(std::count(colors, colors + 1600, Red), 400) << isMarkFirst;
    EXPECT_EQ(std::count(colors, colors + 1600, 0xFFFF0000), 0) << isMarkFirst;
  }
}

// Else a part whose edges are drawn already would seem to have none in sight.
TEST(SoftRaster, ShowsMarksOfEdgesThatAreThere) {
  SoftRaster raster(40, 40);
  raster.Triangle(At(2, 30, 0.2f), At(38, 35, 0.9f), At(20, 3, 0.4f), {.color = Green});
  const Vertex from = At(2, 30, 0.2f), to = At(38, 35, 0.9f);
  SoftRaster::LineStyle style{.nearer = 1};
  // Asks at 19 places, from 0.05 to 0.95 of the way. The count must be the same before and after
  // the line is drawn, so the depths that a line leaves may not hide it from its own test.
  const auto countSeen = [&] {
    int seen = 0;
    for (int i = 1; i < 20; ++i) seen += raster.ShowsLine(from, to, style, i / 20.0);
    return seen;
  };
  const int seen = countSeen();
  EXPECT_GT(seen, 15);
  raster.Line(from, to, Red, style);
  EXPECT_EQ(countSeen(), seen);
}

// Layers are mixed from far to near, whatever the order in which they come.
TEST(SoftRaster, MixesLayersByDepth) {
  constexpr uint32_t HalfRed = 0x800000FF, HalfGreen = 0x8000FF00;
  uint32_t results[2];
  for (const bool nearFirst : {false, true}) {
    SoftRaster raster(4, 4);
    DrawSquare(raster, 2, 0, 4, 0.1f, Blue);
    raster.SetDepthTest(SoftRaster::DepthTest::Nearer, false);
    raster.SetBlend(true);
    raster.BeginLayers();
    DrawSquare(raster, 0, 0, 4, nearFirst ? 0.3f : 0.7f, nearFirst ? HalfRed : HalfGreen);
    DrawSquare(raster, 0, 0, 4, nearFirst ? 0.7f : 0.3f, nearFirst ? HalfGreen : HalfRed);
    raster.EndLayers();
    results[nearFirst] = Get(raster, 1, 1);
    EXPECT_EQ(Get(raster, 3, 1), Blue) << "hidden";
  }
  EXPECT_EQ(results[0], results[1]);
  // Over black, half green gives 128; half red in front of it gives red 128 and halves green to
  // 64. Mixed the other way round, the two values would be swapped.
  EXPECT_NEAR(static_cast<int>(results[0] & 0xFF), 128, 2);
  EXPECT_NEAR(static_cast<int>(results[0] >> 8 & 0xFF), 64, 2);
}

// Rims of texts mix with the lines behind them, whichever come first; in one plane the last one shows.
TEST(SoftRaster, MixesTextsWithWhatLiesBehindThem) {
  constexpr uint32_t HalfRed = 0x800000FF;
  constexpr float TextDepth = 0.5f;
  const auto draw = [](bool textFirst, float lineDepth) {
    SoftRaster raster(4, 4);
    raster.BeginMixedLayers();
    if (textFirst) raster.Mix(1, 1, TextDepth, HalfRed);
    raster.Run(0, 1, 4, lineDepth, Blue);
    if (!textFirst) raster.Mix(1, 1, TextDepth, HalfRed);
    raster.EndLayers();
    return Get(raster, 1, 1);
  };
  const uint32_t mixed = draw(false, 0.7f);
  EXPECT_NE(mixed, Blue);
  EXPECT_EQ(draw(true, 0.7f), mixed);
  EXPECT_EQ(draw(true, 0.3f), Blue);
  EXPECT_EQ(draw(false, 0.3f), Blue);
  // With equal depths the order decides: a line that follows the text covers it, while a text that
  // follows the line is mixed with it.
  EXPECT_EQ(draw(true, TextDepth), Blue);
  EXPECT_EQ(draw(false, TextDepth), mixed);
}

// Ten layers over each pixel of a wide picture, which is a single band.
TEST(SoftRaster, MixesManyLayersOfALargePicture) {
  constexpr int Width = 16384, LayerCount = 10;
  std::vector<uint32_t> results[2];
  for (const bool nearFirst : {false, true}) {
    SoftRaster raster(Width, 8);
    raster.SetDepthTest(SoftRaster::DepthTest::Nearer, false);
    raster.BeginLayers();
    for (int i = 0; i < LayerCount; ++i) {
      // Layer 0 is the nearest, at depth 0.05. The greys rise by 25 per layer up to 225, so the
      // sum never carries into the alpha of 0x80.
      const int layer = nearFirst ? i : LayerCount - 1 - i;
      for (int y = 0; y < 8; ++y)
        raster.Run(0, y, Width, 0.05f * static_cast<float>(layer + 1), 0x80000000 + 0x191919 * layer);
    }
    raster.EndLayers();
    results[nearFirst].assign(raster.GetColors(), raster.GetColors() + Width * 8);
  }
  EXPECT_TRUE(results[0] == results[1]);
}

TEST(SoftRaster, DrawsWithinAMask) {
  SoftRaster raster(10, 10);
  raster.BeginMask();
  DrawSquare(raster, 2, 2, 4, 0.5f, Red);
  raster.EndMask();
  EXPECT_EQ(Get(raster, 3, 3), Black) << "the mask itself isn't seen";
  DrawSquare(raster, 0, 0, 10, 0.9f, White);
  EXPECT_EQ(Get(raster, 3, 3), White);
  EXPECT_EQ(Get(raster, 7, 3), Black);
  raster.RemoveMask();
  DrawSquare(raster, 0, 0, 10, 0.9f, Green);
  EXPECT_EQ(Get(raster, 7, 3), Green);
}

TEST(SoftRaster, RunsThePatternOnAlongALine) {
  SoftRaster raster(40, 3);
  SoftRaster::LineStyle dashes{.pattern = 0x3333, .ratio = 2};  // 4 on, 4 off
  raster.Line(At(0.5, 1.5), At(9.5, 1.5), White, dashes);
  // The first line uses up 9 pixels of the pattern, so this one must begin one pixel into the
  // second dash, which covers 8 to 11. A pattern that started afresh would make pixel 12 white,
  // where black is expected.
  raster.Line(At(9.5, 1.5), At(39.5, 1.5), White, dashes);
  for (int x = 0; x < 40; ++x) EXPECT_EQ(Get(raster, x, 1), x % 8 < 4 ? White : Black) << x;
}

TEST(SoftRaster, LeavesNoNotchWhereAWideDashTurns) {
  for (const double end : {5, 35}) {
    SoftRaster raster(40, 40);
    SoftRaster::LineStyle dashes{.width = 7, .pattern = 0x0FFF, .ratio = 4};
    // The pattern is on for 12 * 4 = 48 pixels, so the path of 15 + 15 pixels lies within one
    // dash. Neither wide line covers the outer side of the corner: that is near row 21 when the
    // second one runs to 5, and near row 18 when it runs to 35.
    raster.Line(At(5, 20), At(20, 20), White, dashes);
    raster.Line(At(20, 20), At(20, end), White, dashes);
    EXPECT_EQ(Get(raster, 21, end < 20 ? 21 : 18), White) << end;
  }
}

// As an edge covers the outline on which it lies.
TEST(SoftRaster, DrawsLinesAlikeBothWays) {
  constexpr int Size = 32;
  std::mt19937 random(1);
  for (const uint16_t width : {1, 2, 3}) {
    SoftRaster raster(Size, Size);
    SoftRaster::LineStyle style{.width = width};
    int rest = 0;
    for (int i = 0; i < 1000; ++i) {
      Vertex ends[2];
      for (Vertex& end : ends)
        end = At(random() % (4 * Size) / 4.0, random() % (4 * Size) / 4.0,
                 static_cast<float>(random() % 1000) / 1000);
      raster.Clear(Black);
      raster.Line(ends[0], ends[1], White, style);
      raster.Line(ends[1], ends[0], Red, style);
      rest += static_cast<int>(std::count(raster.GetColors(), raster.GetColors() + Size * Size, White));
    }
    EXPECT_EQ(rest, 0) << width;
  }
}

// A mark may follow a line of a grid, and none is drawn exactly along the other.
TEST(SoftRaster, ShowsLinesOnLongerOnes) {
  constexpr int Size = 32;
  for (const uint16_t width : {1, 3}) {
    for (const bool hasFace : {false, true}) {
      std::mt19937 random(1);
      SoftRaster raster(Size, Size);
      SoftRaster::LineStyle style{.width = width};
      int rest = 0;
      for (int i = 0; i < 1000; ++i) {
        const auto place = [&] { return static_cast<float>(random() % 1000) / 1000; };
        const float from = place(), to = place(), along[] = {place(), place()};
        const auto at = [&](float along) { return At(along * Size, Size / 2, std::lerp(from, to, along)); };
        raster.Clear(Black);
        if (hasFace) DrawSquare(raster, 0, 0, Size, 1, Green);
        raster.Line(at(0), at(1), White, style);
        raster.Line(at(along[0]), at(along[1]), Red, style);
        // minmax returns references, which stay valid because along is an array in this scope. The
        // columns of the two ends are left out: for 0.1 and 0.5, which are 3.2 and 16, columns 4
        // to 15 are checked.
        const auto [low, high] = std::minmax(along[0], along[1]);
        for (int x = static_cast<int>(low * Size) + 1; x < static_cast<int>(high * Size); ++x)
          rest += Get(raster, x, Size / 2) != Red;
      }
      EXPECT_EQ(rest, 0) << width << (hasFace ? " on a face" : "");
    }
  }
}
