// Selecting faces, edges and other sub-elements by window.

#include <gtest/gtest.h>
#include <map>
#include <optional>
#include <random>
#include <set>

#include "filters/QORVisClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "mesh/QORVizVertexBuffer.h"
#include "picking/PickSupport.h"
#include "picking/QORDecodeFacesInSelectionTrapRender.h"
#include "picking/QORPickingSubEltsInsideRender.h"
#include "picking/QORPickingSubEltsNoOutsideRender.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "support/BoxBodies.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

constexpr uint32_t White = 0xFFFFFFFF;

// The numbers of what is selected in each rep.
using Numbers = std::map<const QORRep*, std::multiset<int>>;

// The sequence hangs on the seed and on the order of calls, so a seed named by SCOPED_TRACE can be
// run again. A further call to Number in a test changes the shapes and windows drawn after it.
class RandomFaces {
 public:
  explicit RandomFaces(unsigned seed) : _random(seed) {}
  float Number(float low, float high) { return std::uniform_real_distribution<float>(low, high)(_random); }

  Held<QOR3DFaceGP> MakeFace() {
    const float x = Number(-2, 2), y = Number(-1.5f, 1.5f), z = Number(-1, 1);
    float points[12];
    // i % 3 chooses the axis, so points[4] is the y of the second corner. Each coordinate strays
    // from the centre by itself, so the four corners seldom lie in one plane.
    for (int i = 0; i < 12; ++i) points[i] = (i % 3 == 0 ? x : i % 3 == 1 ? y : z) + Number(-0.4f, 0.4f);
    const float normal[] = {0, 0, 1};
    // Indices are offsets into the float array, not vertex numbers: 3 is the second corner. The
    // two triangles share the diagonal from the first corner to the third.
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    // The arrays are locals that end with this method, so the face has to be made with
    // QORCopyArrays.
    return Held<QOR3DFaceGP>(new QOR3DFaceGP(points, 12, normal, 3, triangles, 2, nullptr, 0, nullptr,
                                             nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr,
                                             nullptr));
  }

 private:
  std::mt19937 _random;
};

// Render is named by the caller and the rest is deduced. The mode comes before the window here
// because a parameter pack must stand last to be deduced, while the render takes the window first
// and the mode last.
template <class Render, class Mode, class... Window>
QORPickPathList Select(QORSupport& support, Mode mode, Window... window) {
  QORPickPathList hits;
  Render render(support, window..., hits, mode);
  render.Draw(support.GetListOfViewpoint(), 0, 0);
  return hits;
}

// Paths are grouped by the rep they end at. A multiset keeps a number that is reported twice, so a
// duplicate fails a comparison. A rep without hits gets no entry, so callers must look before they
// use at().
Numbers GetNumbers(const QORPickPathList& hits) {
  Numbers numbers;
  for (QORPickPath* const hit : hits.GetPickPathList())
    numbers[GetLeaf(*hit)].insert(hit->GetCurrentSubElement());
  return numbers;
}

}  // namespace

// The same eight faces and eight edges go into one custom rep, one surfacic rep and, in a second
// stage, sixteen reps of their own. Picking whole reps there tells which numbers a window must
// find in the two shared reps.
TEST(SubElements, EachIsSelectedAsARepThatHeldItAlone) {
  size_t count = 0;
  for (unsigned seed = 0; seed < 20; ++seed) {
    SCOPED_TRACE(seed);
    RandomFaces random(seed);
    // The second stage copies the projection of the first, so one window cuts out the same space
    // in both. This relies on stage being declared before alone.
    Stage stage(seed % 2 ? QORProjectionPerspective : QORProjectionParallel),
        alone(stage.GetViewpoint().GetProjectionType());
    QOR3DCustomRep* const custom = QOR3DCustomRep::CreateRep();
    QORSurfacicRep* const surfacic = QORSurfacicRep::CreateRep();
    std::vector<const QORRep*> faces, edges;
    for (int i = 0; i < 8; ++i) {
      const Held<QOR3DFaceGP> face = random.MakeFace();
      // The edge has no points of its own: these are offsets into the vertices of the face, so it
      // follows the outline through the four corners.
      const int corners[] = {0, 3, 6, 9};
      const Held<QOR3DEdgeGP> edge(new QOR3DEdgeGP(face.get(), nullptr, corners, 4));
      for (QORGraphicPrimitive* const gp :
           {static_cast<QORGraphicPrimitive*>(face.get()), static_cast<QORGraphicPrimitive*>(edge.get())}) {
        // One reference for each of the three reps that take the primitive over: custom, surfacic
        // and its own. The one that Held has is given back at the end of the loop body.
        gp->AddRef(), gp->AddRef(), gp->AddRef();
        const bool isFace = gp == face.get();
        const QORGraphicAttributeSet look = isFace ? FaceLook(White) : LineLook(White);
        custom->AddGP(gp, look);
        isFace ? surfacic->AddGeomFace(gp, nullptr) : surfacic->AddGeomEdge(gp);
        QOR3DCustomRep* const rep = MakeRep(gp, look);
        alone.Add(rep);
        (isFace ? faces : edges).push_back(rep);
      }
    }
    // Corners reach at most (2.4, 1.9, 1.4), about 3.4 from the origin, so a radius of 5 encloses
    // them. Wider ranges in MakeFace would need a larger sphere.
    custom->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 5));
    stage.Add(custom);
    stage.Add(surfacic);

    for (int i = 0; i < 10; ++i) {
      // x and y are the centre and dx and dy half the size, so a window can hang over the border
      // of the picture.
      const float x = random.Number(0, 200), y = random.Number(0, 150), dx = random.Number(0, 90),
                  dy = random.Number(0, 70);
      const auto compare = [&](const Numbers& found, const QORPickPathList& expected) {
        std::set<const QORRep*> selected;
        for (QORPickPath* const hit : expected.GetPickPathList()) selected.insert(GetLeaf(*hit));
        std::multiset<int> inCustom, inSurfacic;
        for (int k = 0; k < 8; ++k) {
          // The custom rep numbers primitives in the order they were added, face and edge in turn,
          // while the surfacic rep counts its faces first and then its edges. For k = 3 that makes
          // 6 and 7 in the one, 3 and 11 in the other.
          if (selected.contains(faces[k])) inCustom.insert(2 * k), inSurfacic.insert(k);
          if (selected.contains(edges[k])) inCustom.insert(2 * k + 1), inSurfacic.insert(8 + k);
        }
        count += inCustom.size();
        // A window that selects nothing leaves no entry for the rep, which has to count as an
        // empty set here, since at() would throw.
        EXPECT_EQ(found.contains(custom) ? found.at(custom) : std::multiset<int>(), inCustom);
        EXPECT_EQ(found.contains(surfacic) ? found.at(surfacic) : std::multiset<int>(), inSurfacic);
      };
      QORPickPathList inside, notOutside;
      QORPickingInsideRender(alone.GetSupport(), x, y, dx, dy, inside)
          .Draw(alone.GetSupport().GetListOfViewpoint(), 0, 0);
      QORPickingNoOutsideRender(alone.GetSupport(), x, y, dx, dy, notOutside)
          .Draw(alone.GetSupport().GetListOfViewpoint(), 0, 0);
      compare(GetNumbers(Select<QORPickingSubEltsInsideRender>(stage.GetSupport(), QORSubEltsInsideAll, x, y,
                                                               dx, dy)),
              inside);
      compare(GetNumbers(Select<QORPickingSubEltsNoOutsideRender>(stage.GetSupport(), QORSubEltsNoOutsideAll,
                                                                  x, y, dx, dy)),
              notOutside);
      if (HasFailure()) return;
    }
  }
  // Empty results would agree as well, so the windows together must have selected a fair number of
  // primitives.
  EXPECT_GT(count, 500u);
}

// Clicks on the whole grid of pixels gather the numbers that can be hit, and one window over the
// entire picture must find the same ones, each exactly once.
TEST(SubElements, AClickAndAWindowGiveTheSameNumbers) {
  for (QOR3DRep* const rep : {static_cast<QOR3DRep*>(BoxBodies::MakePackedBody()),
                              static_cast<QOR3DRep*>(BoxBodies::MakeSurfacicBody())}) {
    Stage stage;
    rep->SetBoundingElement(QOR3DBoundingSphere({0.5f, 1, 1.5f}, 2));
    // The z axis is slanted to (-0.1, -0.2, 0.5), so sides that run along z take up some area in
    // the picture and clicks can land on them.
    stage.Add(MakeBag(
        QOR4x4Matrix({0.8, 0, 0.1}, {0, 0.8, 0.2}, {-0.1, -0.2, 0.5}, QORMathVector(-0.3, -0.5, 0)), rep));
    std::set<int> clicked;
    for (float y = 0; y < Stage::Height; ++y)
      for (float x = 0; x < Stage::Width; ++x) {
        const Pick pick(stage.GetSupport(), x, y, 1);
        for (const QORPickPath* const hit : pick.All()) clicked.insert(hit->GetCurrentSubElement());
      }
    const Numbers found = GetNumbers(Select<QORPickingSubEltsInsideRender>(
        stage.GetSupport(), QORSubEltsInsideAll, 100.f, 75.f, 100.f, 75.f));
    // A single key means that the paths end at the rep and not at the bag above it. It also has to
    // hold before at() is called.
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found.at(rep), std::multiset<int>(clicked.begin(), clicked.end()));
    EXPECT_GE(clicked.size(), 4u);
  }
}

TEST(SubElements, ARepCanAskToBeSelectedAsAWhole) {
  Stage stage;
  QOR3DRep* const body = BoxBodies::MakeSurfacicBody();
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(QORMathVectorf(-0.5f, -1, 0)), body);
  stage.Add(bag);
  for (QORRep* const whole : {static_cast<QORRep*>(body), static_cast<QORRep*>(bag)}) {
    for (const float halfHeight : {75.f, 20.f}) {
      QORPickPathList hits;
      // Built by hand and not by Select, because the requests must come between the construction
      // and Draw.
      QORPickingSubEltsInsideRender render(stage.GetSupport(), 100, 75, 100, halfHeight, hits,
                                           QORSubEltsInsideAll);
      render.BeginStopSubEltsPicking(*whole);
      // The second request comes while the first is in force and must not replace it: the path is
      // expected to end at the rep that was named first, whether that is the body or the bag.
      render.BeginStopSubEltsPicking(*(whole == body ? static_cast<QORRep*>(bag) : body));
      render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
      // The comparison gives 1 or 0. A half height of 75 covers the 150 rows, while 20 covers rows
      // 55 to 95, which the body overlaps, and a whole that is cut by the window isn't selected.
      ASSERT_EQ(hits.GetPathCount(), halfHeight == 75);
      if (halfHeight != 75) continue;
      EXPECT_EQ(GetLeaf(*hits.GetPickPathList()[0]), whole);
      // -1 stands for no sub-element, as the path means the whole rep.
      EXPECT_EQ(hits.GetPickPathList()[0]->GetCurrentSubElement(), -1);
    }
  }
}

// Each face has its own colour, so the colours in the drawn window tell which faces can be seen.
// The picks must agree with that count of pixels.
TEST(SubElements, ThoseCountAsVisibleThatTheFrameShows) {
  int seen = 0, hidden = 0;
  for (unsigned seed = 0; seed < 30; ++seed) {
    SCOPED_TRACE(seed);
    RandomFaces random(seed);
    Stage stage(seed % 2 ? QORProjectionPerspective : QORProjectionParallel);
    // With lighting a pixel would no longer have exactly the colour of its face, and the lookup by
    // colour would fail.
    stage.GetSupport().DisableLighting(1);
    constexpr int Count = 60;
    // Number 0 gives 0x040404FF and 59 gives 0xF0F0F0FF. From number 63 on, the steps of 4 would
    // carry from one channel into the next, so Count can't grow past 63.
    const auto getColor = [](int number) { return static_cast<uint32_t>(number + 1) * 0x04040400 | 0xFF; };
    QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
    for (int i = 0; i < Count; ++i) {
      QOR3DFaceGP* const face = random.MakeFace().release();
      QORGraphicAttributeSet look = FaceLook(getColor(i));
      if (i % 7 == 0) look.SetPickMode(1);  // hides others all the same
      rep->AddGP(face, look);
    }
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 5));
    stage.Add(rep);
    stage.Draw();
    const std::vector<uint32_t> before = stage.GetPixels();

    // The half sizes are drawn first because the range of the centre depends on them: this way the
    // window stays inside the picture.
    const float dx = random.Number(5, 40), dy = random.Number(5, 40), x = random.Number(dx, 200 - dx),
                y = random.Number(dy, 150 - dy);
    // Pixels count by their centres. With x = 50 and dx = 10 these are columns 40 to 59, as 39.5
    // and 60.5 are more than 10 away.
    std::map<uint32_t, int> pixels;
    for (int row = 0; row < Stage::Height; ++row)
      for (int column = 0; column < Stage::Width; ++column)
        if (std::abs(static_cast<float>(column) + 0.5f - x) <= dx &&
            std::abs(static_cast<float>(row) + 0.5f - y) <= dy)
          ++pixels[stage.At(column, row)];

    const Numbers all = GetNumbers(Select<QORPickingSubEltsNoOutsideRender>(
                      stage.GetSupport(), QORSubEltsNoOutsideAll, x, y, dx, dy)),
                  visible = GetNumbers(Select<QORPickingSubEltsNoOutsideRender>(
                      stage.GetSupport(), QORSubEltsNoOutsideVisible, x, y, dx, dy));
    const auto holds = [rep](const Numbers& numbers, int number) {
      return numbers.contains(rep) && numbers.at(rep).contains(number);
    };
    for (int i = 0; i < Count; ++i) {
      // A face with a single pixel is passed over, since rounding at its border may decide either
      // way. One with no pixels stays in, as it must be reported hidden.
      if (!holds(all, i) || (pixels.contains(getColor(i)) && pixels[getColor(i)] < 2)) continue;
      EXPECT_EQ(holds(visible, i), pixels.contains(getColor(i))) << i << " pixels " << pixels[getColor(i)];
      ++(pixels.contains(getColor(i)) ? seen : hidden);
    }
    // This mode returns hidden sub-elements too and marks them, so the mark is compared with the
    // absence of the colour.
    const QORPickPathList inside =
        Select<QORPickingSubEltsInsideRender>(stage.GetSupport(), QORSubEltsInsideMarkHidden, x, y, dx, dy);
    for (const QORPickPath* const hit : inside.GetPickPathList()) {
      const uint32_t color = getColor(hit->GetCurrentSubElement());
      QORVizPickPathHiddenMode mode;
      const bool isSliver = pixels.contains(color) && pixels[color] < 2;
      EXPECT_TRUE(isSliver || hit->IsHidden(mode) == !pixels.contains(color));
    }
    // Picking must leave no trace in the state of the support: a new frame has to equal the one
    // drawn before.
    stage.Draw();
    EXPECT_EQ(stage.GetPixels(), before);
    if (HasFailure()) return;
  }
  EXPECT_GT(seen, 100);
  EXPECT_GT(hidden, 20);
}

// Whether the path ends at the rep or already at the bag above it.
// One looks into a box from above, or at the cap over it, which is no part of its face.
TEST(SubElements, ACapHidesTheFacesThatItCloses) {
  for (const bool isCapped : {false, true}) {
    QORSurfacicRep* const body = BoxBodies::MakeSurfacicBody();
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    // The plane at z = 1 cuts the box open. Without a cap one sees face 0 through the opening.
    const float point[] = {0, 0, 1}, normal[] = {0, 0, -1};
    bag->AddFilter(Held<QORVisFilter>(QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr,
                                                                   isCapped ? VisClipPlaneDesc::Capped : 0))
                       .get());
    body->SetGeomFaceAttribut(0, FaceLook(0x00FF00FF));
    bag->AddChild(*body);
    Stage stage;
    stage.Add(bag);
    stage.Draw();
    const auto isFound = [&](QORPickingSubEltsNoOutsideMode mode) {
      const auto hits =
          Select<QORPickingSubEltsNoOutsideRender>(stage.GetSupport(), mode, 125.f, 25.f, 60.f, 60.f);
      // operator[] makes an empty set if the body has no hits, so the answer is false and nothing
      // is thrown.
      return GetNumbers(hits)[body].contains(0);
    };
    // The cap doesn't take the face out of the window, so this mode finds it in both rounds and
    // just the visible one differs.
    EXPECT_TRUE(isFound(QORSubEltsNoOutsideAll));
    EXPECT_EQ(isFound(QORSubEltsNoOutsideVisible), !isCapped);
  }
}

TEST(SubElements, FacesAreFoundByTheirVertices) {
  size_t found = 0;
  for (unsigned seed = 0; seed < 20; ++seed) {
    SCOPED_TRACE(seed);
    RandomFaces random(seed);
    // A quarter turn about z, scaled by 0.8 and moved: (1, 0, 0) lands on (0.2, 0.7, 0.3).
    const QOR4x4Matrix placement({0, 0.8, 0}, {-0.8, 0, 0}, {0, 0, 0.8}, QORMathVector(0.2, -0.1, 0.3));
    QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
    std::vector<std::vector<QORMathPoint>> faces;
    for (int i = 0; i < 20; ++i) {
      QOR3DFaceGP* const face = random.MakeFace().release();
      // Corners are kept in world coordinates, as they are compared with pixels and with global
      // intersection points.
      std::vector<QORMathPoint>& corners = faces.emplace_back();
      for (int k = 0; k < 4; ++k)
        corners.push_back(placement * QORMathPoint(face->GetVertexBuffer()->GetVerticesReadOnly() + 3 * k));
      rep->AddGP(face, FaceLook(White));
    }
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 5));
    QOR3DBagRep* const bag = MakeBag(placement, rep);
    Stage stage;
    stage.Add(bag);
    const float x = random.Number(40, 160), y = random.Number(30, 120), size = random.Number(5, 50);
    // The path may stop at the bag or go on to the rep. The same faces must be found either way.
    for (const bool endsAtBag : {true, false}) {
      QORRepPath path(&stage.GetViewpoint());
      path.AddRep(*bag, 0);
      if (!endsAtBag) path.AddRep(*rep, 0);
      QORPickPathList hits;
      QORDecodeFacesInSelectionTrapRender(stage.GetSupport(), x, y, size, size, hits)
          .DrawPath(path, stage.GetViewpoint(), 0);
      QORMathPoint eye, unused;
      // Nearness is measured from the point for the window's central pixel, and not from one for
      // the pixel of each corner.
      stage.GetViewpoint().ComputeModelFromPixel(x, y, eye, unused, Stage::Width, Stage::Height,
                                                 stage.GetSupport().GetMMInSupportUnit(), 1);
      std::map<int, double> heights;
      // emplace reports false for a number that is already there, so a face with several corners
      // in the window must still give one path.
      for (const QORPickPath* const hit : hits.GetPickPathList())
        EXPECT_TRUE(heights.emplace(hit->GetCurrentSubElement(), hit->GetGlobalIntersectionPoint().z).second);
      for (int i = 0; i < 20; ++i) {
        std::optional<double> nearest;
        double least = 1e9;
        for (const QORMathPoint& corner : faces[i]) {
          const bool isInside =
              std::abs(100 + 50 * corner.x - x) <= size && std::abs(75 - 50 * corner.y - y) <= size;
          if (!isInside || corner.DistanceTo(eye) >= least) continue;
          least = corner.DistanceTo(eye);
          nearest = corner.z;
        }
        // Stops before the next line if the two disagree. If neither has a corner, heights[i]
        // inserts 0 and is compared with 0.
        ASSERT_EQ(heights.contains(i), nearest.has_value()) << i;
        EXPECT_NEAR(heights[i], nearest.value_or(0), 1e-5);
      }
      found += static_cast<size_t>(hits.GetPathCount());
    }
  }
  EXPECT_GT(found, 50u);
}
