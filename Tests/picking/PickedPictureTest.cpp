// Whole pictures are drawn, then picked pixel by pixel: a pick finds what the pixel shows.

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

#include "geometry/QOR4x4Matrix.h"
#include "picking/PickSupport.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"

namespace {

constexpr uint32_t Black = 0x000000FF;

// Boxes that are moved, turned and stretched under a bag that is so itself. Each face, edge, line and marker
// has a colour of its own.
class Scene : public Stage {
 public:
  enum Content { Faces, Edges, Lines, Markers };

  Scene(QORProjectionType projection, Content content, unsigned edgeThickness = 1)
      : Stage(projection), _edgeLook(0xFF040420 | edgeThickness << 12) {
    GetSupport().DisableLighting(1);
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    bag->SetMatrix(MakePlacement(0.2f));
    for (int i = 0; i < 12; ++i) bag->AddChild(*MakeBag(MakePlacement(1.2f), MakeBox(content)));
    Add(bag);
    Draw();
  }

  // Whether a colour is shown at a pixel or near it.
  bool Shows(uint32_t color, int x, int y, int distance) const {
    for (int i = -distance; i <= distance; ++i)
      for (int j = -distance; j <= distance; ++j)
        if (At(x + i, y + j) == color) return true;
    return false;
  }

 private:
  static constexpr float Half = 0.25f;
  static constexpr float Corners[] = {-Half, -Half, -Half, Half,  -Half, -Half, Half, Half,
                                      -Half, -Half, Half,  -Half, -Half, -Half, Half, Half,
                                      -Half, Half,  Half,  Half,  Half,  -Half, Half, Half};

  float Roll(float range) { return std::uniform_real_distribution<float>(-range, range)(_random); }
  QORMathVectorf RollVector(float range) {
    const float x = Roll(range), y = Roll(range), z = Roll(range);
    return QORMathVectorf(x, y, z);
  }
  uint32_t NewColor() { return ++_colors * 0x3B1D07u << 8 | 0xFF; }

  QOR4x4Matrix MakePlacement(float range) {
    const double scale[] = {1 + Roll(0.5f), 1 + Roll(0.5f), 1 + Roll(0.5f)};
    const QOR4x4Matrix scaling(QORMathVector(scale[0], 0, 0), QORMathVector(0, scale[1], 0),
                               QORMathVector(0, 0, scale[2]), QORMathVector());
    return scaling * QOR4x4Matrix(RollVector(range), RollVector(3), QORMathPointf());
  }

  QOR3DCustomRep* MakeBox(Content content) {
    static constexpr int Sides[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4},
                                        {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};
    QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
    QOR3DFaceGP* face = nullptr;
    for (const auto& side : Sides) {
      const int strip[] = {3 * side[0], 3 * side[1], 3 * side[3], 3 * side[2]}, length = 4;
      face = new QOR3DFaceGP(Corners, 24, nullptr, 0, nullptr, 0, strip, 1, &length, nullptr, 0, nullptr,
                             nullptr, 0, 0x15, nullptr, nullptr);
      rep->AddGP(face, FaceLook(NewColor()));
    }
    for (int i = 0; i < 12; ++i) {
      const int from = i < 8 ? i : i - 8, to = i < 8 ? i / 4 * 4 + (i + 1) % 4 : i - 4;
      const int ends[] = {3 * from, 3 * to};
      if (content == Edges)
        rep->AddGP(new QOR3DEdgeGP(face, nullptr, ends, 2), QORGraphicAttributeSet(_edgeLook, NewColor()));
    }
    if (content == Lines) {
      std::vector<float> points;
      for (int i = 0; i < 5; ++i)
        for (int k = 0; k < 3; ++k) points.push_back(Roll(0.5f));
      rep->AddGP(new QOR3DLineGP(points.data(), 5, 1, 1), LineLook(NewColor()));
    }
    if (content == Markers) {
      const float point[] = {Roll(0.5f), Roll(0.5f), Roll(0.5f)};
      rep->AddGP(new QOR3DMarkerGP(point, 1, DOT, 1), LineLook(NewColor()));
    }
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 0.9f, 0));
    return rep;
  }

  const uint32_t _edgeLook;
  std::mt19937 _random{1};
  uint32_t _colors = 0;
};

class PickedPicture : public testing::TestWithParam<QORProjectionType> {
 protected:
  struct Tally {
    int pixels = 0;       // that show something
    int notFound = 0;     // what they show was not among the hits
    int notShown = 0;     // the best hit is not to be seen there
    int misplaced = 0;    // hits whose point lies outside the window
    int fromNothing = 0;  // hits where the picture is empty
  };

  static Tally PickAll(Scene& scene, float halfSize) {
    constexpr int Margin = 8;
    const int reach = static_cast<int>(halfSize) + 1;
    Tally tally;
    for (int y = Margin; y < Stage::Height - Margin; y += 2)
      for (int x = Margin; x < Stage::Width - Margin; x += 2) {
        const Pick pick(scene.GetSupport(), static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f,
                        halfSize);
        const uint32_t shown = scene.At(x, y);
        if (shown != Black) {
          ++tally.pixels;
          tally.notFound += std::none_of(pick.All().begin(), pick.All().end(),
                                         [shown](QORPickPath* hit) { return GetColor(*hit) == shown; });
        }
        if (!pick.Best()) continue;
        tally.notShown += !scene.Shows(GetColor(*pick.Best()), x, y, reach);
        for (QORPickPath* hit : pick.All()) tally.misplaced += !IsWithin(scene, *hit, x, y, halfSize);
        bool empty = true;
        for (int i = -reach; i <= reach; ++i)
          for (int j = -reach; j <= reach; ++j) empty = empty && scene.At(x + i, y + j) == Black;
        tally.fromNothing += empty;
      }
    return tally;
  }

  // Pixels whose middle lies on a rim may be drawn with either side of it, and slivers may be left out. In a
  // wide window the nearest hit need not be the one that is seen.
  static void Check(const Tally& tally, int tolerance) {
    EXPECT_GT(tally.pixels, 1000);
    EXPECT_LE(tally.notFound, 3);
    EXPECT_LE(tally.notShown, tally.pixels / tolerance);
    EXPECT_EQ(tally.misplaced, 0);
    EXPECT_EQ(tally.fromNothing, 0);
  }

  static bool IsWithin(Scene& scene, const QORPickPath& hit, int x, int y, float halfSize) {
    QORMathPoint2D pixel;
    scene.GetViewpoint().ComputePixelFromModel(hit.GetGlobalIntersectionPoint(), pixel, Stage::Width,
                                               Stage::Height, scene.GetSupport().GetMMInSupportUnit(),
                                               scene.GetSupport().GetRatioWH());
    const double allowed = halfSize + 0.01;
    return std::abs(pixel.x - x - 0.5) <= allowed && std::abs(pixel.y - y - 0.5) <= allowed;
  }
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Projections, PickedPicture,
                         testing::Values(QORProjectionParallel, QORProjectionPerspective));

TEST_P(PickedPicture, Faces) {
  Scene scene(GetParam(), Scene::Faces);
  Check(PickAll(scene, 0), 100);
}

TEST_P(PickedPicture, EdgesAreHitBeforeTheirFaces) {
  Scene scene(GetParam(), Scene::Edges);
  Check(PickAll(scene, 0.5f), 100);
}

TEST_P(PickedPicture, ThickEdges) {
  Scene scene(GetParam(), Scene::Edges, 5);
  Check(PickAll(scene, 2.5f), 25);
}

TEST_P(PickedPicture, Lines) {
  Scene scene(GetParam(), Scene::Lines);
  Check(PickAll(scene, 0.5f), 30);
}

// The window has to reach the point that a marker stands on.
TEST_P(PickedPicture, Markers) {
  Scene scene(GetParam(), Scene::Markers);
  Check(PickAll(scene, 2), 10);
}
