// Faces of many triangles are picked through a tree of boxes, which must not show in the results.

#include <array>
#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <random>
#include <thread>

#include "filters/QORVisClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizFaceTree.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "picking/PickSupport.h"
#include "picking/QORCollisionRender.h"
#include "picking/QORNearElements.h"
#include "picking/QORPickingContactRender.h"
#include "picking/QORPickingInsidePolygonRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORPickingNoInsideRender.h"
#include "picking/QORPickingNoOutsideRender.h"
#include "picking/QORPickingNormalRender.h"
#include "picking/QORPickingOutsideRender.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DFaceGPEditHelper.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/VisPrimitiveGroupBuilder.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "support/EnginePrimitives.h"
#include "support/Held.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// The seed is fixed, so a run repeats its draws and a failure comes back with the same numbers.
// The results hang on the order of the calls: one more draw anywhere shifts whatever is drawn
// after it in the same test.
class Dice {
 public:
  float Number(float low, float high) { return std::uniform_real_distribution<float>(low, high)(_random); }
  // The end must be above 0, as the remainder of a division by 0 is undefined.
  int Below(int end) { return static_cast<int>(_random() % static_cast<unsigned>(end)); }

 private:
  std::mt19937 _random{7};
};

// Dented balls of radius 1 in triangles, strips and fans, in no useful order.
QOR3DFaceGP* MakeFace(Dice& dice, bool withRuns) {
  // This gives 21 rings of 30 points, so 630 points and 1890 floats. Without runs there are 20 *
  // 30 * 2 = 1200 triangles. With runs, 7 rings become 420 triangles, 7 become one strip each and
  // 6 become 180 fans.
  constexpr int Rings = 20, Sides = 30;
  std::vector<float> points;
  for (int ring = 0; ring <= Rings; ++ring)
    for (int side = 0; side < Sides; ++side) {
      // On the first and last ring the sine is about 0, so their 30 points all lie close to the
      // axis and differ only in height. Triangles there are very thin.
      const float polar = float(M_PI) * ring / Rings, round = 2 * float(M_PI) * side / Sides,
                  radius = dice.Number(0.9f, 1);
      points.insert(points.end(), {radius * std::sin(polar) * std::cos(round),
                                   radius * std::sin(polar) * std::sin(round), radius * std::cos(polar)});
    }
  std::vector<std::array<int, 3>> triangles;
  std::vector<int> strips, stripLengths, fans, fanLengths;
  // An index names the first float of a point, not the point, hence the factor 3. The remainder
  // closes the ring: side 30 is side 0 again.
  const auto at = [](int ring, int side) { return 3 * (ring * Sides + side % Sides); };
  for (int ring = 0; ring < Rings; ++ring) {
    const int kind = withRuns ? ring % 3 : 0;
    for (int side = 0; side < Sides; ++side) {
      const int a = at(ring, side), b = at(ring + 1, side), c = at(ring, side + 1),
                d = at(ring + 1, side + 1);
      if (kind == 0) triangles.insert(triangles.end(), {{a, b, c}, {c, b, d}});
      if (kind == 1) strips.insert(strips.end(), {a, b});
      if (kind == 2) fans.insert(fans.end(), {a, b, d, c}), fanLengths.push_back(4);
    }
    // A strip takes two indices for each side, here 60. It does not go back to side 0, so it makes
    // 58 triangles and leaves the last square of its ring open.
    if (kind == 1) stripLengths.push_back(2 * Sides);
  }
  // Whole triangles are swapped, so each keeps the order of its corners and with it its front
  // side. Without the shuffle, neighbours in space would also be neighbours in the array.
  for (size_t i = triangles.size(); i > 1; --i)
    std::swap(triangles[i - 1], triangles[static_cast<size_t>(dice.Below(static_cast<int>(i)))]);
  // The arrays must be copied, since the vectors end with this function.
  return new QOR3DFaceGP(points.data(), static_cast<int>(points.size()), nullptr, 0, triangles[0].data(),
                         static_cast<int>(triangles.size()), strips.data(),
                         static_cast<int>(stripLengths.size()), stripLengths.data(), fans.data(),
                         static_cast<int>(fanLengths.size()), fanLengths.data(), nullptr, 0, QORCopyArrays,
                         nullptr, nullptr);
}

// Find is asked with the same view and vertex buffer that the face itself gives out. What
// GetVizPrimitive writes into isOwned is not used.
bool HasTree(const QOR3DFaceGP& face) {
  int isOwned;
  QORViz3DFaceView view;
  face.GetVizPrimitive(isOwned)->GetView(view);
  return QORVizFaceTree::Find(view, *face.GetVertexBuffer()) != nullptr;
}

// All that a list of hits tells, in its order.
using Hits = std::vector<std::vector<double>>;
// Each hit becomes a row of 16 numbers, then one for each element of the path, then 16 for the
// matrix; a path of 3 elements makes 35. Rows are compared exactly, without tolerance, so a pick
// through a tree has to come to the very same bits and the same order.
Hits Describe(const QORPickPathList& list) {
  Hits hits;
  for (const QORPickPath* const path : list.GetPickPathList()) {
    const QORMathPoint& point = path->GetIntersectionPoint();
    const QORMathDirectionf normal = path->GetNormalVector(), tangent = path->GetTangentVector();
    std::vector<double>& hit = hits.emplace_back(std::vector<double>{
        point.x, point.y, point.z, normal.x, normal.y, normal.z, tangent.x, tangent.y, tangent.z,
        path->GetDeep(), path->GetDimension(), path->GetDistance(), double(path->GetId()),
        double(path->GetPriority()), double(path->IsFrontSide()), double(path->GetCurrentSubElement())});
    // The addresses of the elements stand in for their identity: equal rows mean the same objects,
    // not just similar ones. Such rows can only be compared within one run.
    for (int i = 0; i < path->Size(); ++i)
      hit.push_back(static_cast<double>(reinterpret_cast<uintptr_t>((*path)[i])));
    hit.insert(hit.end(), path->GetMatrix().GetElements(), path->GetMatrix().GetElements() + 16);
  }
  return hits;
}

// Both faces lie in several turned and mirrored places.
class PickedLargeFaces : public testing::TestWithParam<QORProjectionType> {
 protected:
  // Each face gets one part, which hangs in three bags. The bags of faces[0] are added first and
  // those of faces[1] after them, so places 0 and 3 of the list of reps begin the two groups;
  // EditsShowAtOnce counts on that.
  PickedLargeFaces() : stage(GetParam()) {
    stage.GetViewpoint().SetMain3DViewpoint(1);
    for (const bool withRuns : {false, true}) {
      faces.push_back(MakeFace(dice, withRuns));
      QOR3DCustomRep* const part = MakeRep(faces.back(), FaceLook(0xFF0000FF));
      // The points of MakeFace lie between 0.9 and 1 from the centre, so a sphere of radius 1
      // holds them.
      part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1));
      for (int i = 0; i < 3; ++i) {
        // Three free vectors make a matrix that may also stretch and shear, and that mirrors when
        // its determinant is negative.
        const auto number = [this] { return double{dice.Number(-1, 1)}; };
        stage.Add(MakeBag(QOR4x4Matrix(QORMathVector(number(), number(), number()),
                                       QORMathVector(number(), number(), number()),
                                       QORMathVector(number(), number(), number()),
                                       QORMathVector(number(), number(), number())),
                          part));
      }
    }
  }

  // Only the trees of the two faces of this fixture go, not those of faces that a test makes for
  // itself.
  void ForgetTrees() const {
    for (const QOR3DFaceGP* const face : faces) QORVizFaceTree::Forget(*face->GetVertexBuffer());
  }
  bool HasTrees() const {
    return std::ranges::all_of(faces, [](const QOR3DFaceGP* face) { return HasTree(*face); });
  }
  // What a pick finds that looks at all triangles, and one that has trees.
  void Compare(auto&& pick) {
    // The first pick starts with no tree for either face. After it, BeginPick is called until both
    // have one, which would not end if a tree failed to come. The pick runs twice, so it must not
    // draw from the dice or keep results from its first run, or the two would differ for reasons
    // of their own.
    ForgetTrees();
    const auto expected = pick();
    while (!HasTrees()) QORVizFaceTree::BeginPick();
    EXPECT_EQ(pick(), expected);
    // This adds 1 if the pick hit something. Tests check the sum at their end, as comparing empty
    // lists would prove nothing.
    found += !expected.empty();
  }
  // The arguments go to the constructor of the render after the position, and the list of hits
  // comes last. A render that wants more after the list can't be made here. The function may be
  // empty, and one that takes a base class of the render fits too.
  template <class Render, class... Arguments>
  Hits Run(const std::function<void(Render&)>& prepare, float x, float y, Arguments... arguments) {
    QORPickPathList hits;
    const auto run = [&](auto&&... rest) {
      // The render ends with this inner function, so it is gone before the hits are read.
      Render render(stage.GetSupport(), x, y, rest...);
      if (prepare) prepare(render);
      render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    };
    run(arguments..., hits);
    return Describe(hits);
  }

  Dice dice;
  Stage stage;
  std::vector<QOR3DFaceGP*> faces;
  int found = 0;
};

// Each TEST_P below runs once for each projection, with a new fixture and so with the dice at
// their start.
INSTANTIATE_TEST_SUITE_P(Projections, PickedLargeFaces,
                         testing::Values(QORProjectionParallel, QORProjectionPerspective));

}  // namespace

TEST_P(PickedLargeFaces, TreesChangeNoPick) {
#ifdef __SANITIZE_THREAD__
  constexpr int PlaceCount = 30;  // each takes seconds under the check for data races
#else
  constexpr int PlaceCount = 300;
#endif
  for (int i = 0; i < PlaceCount; ++i) {
    // Every third place gets a window of up to 20, the others at most 1, so both wide picks and
    // near points occur.
    const float x = dice.Number(40, 160), y = dice.Number(20, 130), size = dice.Number(0, i % 3 ? 1 : 20);
    // The mode holds several switches at once. Mode 3, for instance, stops after the first hit,
    // uses the window for faces and caps any planes, but leaves the sub-sub-elements off; mode 5
    // turns those on and doesn't stop.
    const int mode = dice.Below(8), planeCount = dice.Below(3);
    Held<QORVisClippingFilter> planes;
    if (planeCount > 0) {
      float points[6], normals[6];
      // All six numbers are drawn even for a single plane, which then uses the first three of each
      // array.
      for (int k = 0; k < 6; ++k) points[k] = dice.Number(-0.5f, 0.5f), normals[k] = dice.Number(-1, 1);
      planes = Held<QORVisClippingFilter>(
          QORVisClippingFilter::Create(planeCount, points, normals, nullptr, nullptr, mode & 1));
      if (mode & 1) planes->ActivateCappingPicking();
    }
    // It only reads what was drawn before, so both runs of a Compare get the same settings. The
    // planes live until the end of the round and so outlast each render that is lent them.
    const auto prepare = [&](QORPickingRender& render) {
      render.StopAfterFirstPick(mode == 3);
      render.SetSubSubElementsMode(mode & 4);
      render.UsePickingWindowSizeForFaces(mode & 1);
      if (planes) render.AddFilterForMainViewpoints(planes.get());
    };
    Compare([&] { return Run<QORPickingRender>(prepare, x, y, size, size); });
    Compare([&] { return Run<QORPickingNormalRender>(prepare, x, y, size, size); });
    Compare([&] { return Run<QORPickingNeighbourhoodRender>(prepare, x, y, size); });
    const QORMathPoint center(dice.Number(-1, 1), dice.Number(-1, 1), dice.Number(-1, 1));
    const float radius = dice.Number(0, 0.3f);
    // This render takes more arguments after the list, so Run can't make it.
    QORPickPathList hits;
    Compare([&] {
      // The list outlives a single run of the pick. Without the reset, the second run would also
      // hold the hits of the first.
      hits.Reset();
      QORPickingContactRender render(stage.GetSupport(), x, y, 1, hits, center, radius, QORMathDirectionf());
      prepare(render);
      render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
      return Describe(hits);
    });
    Compare([&] {
      // The probe makes no paths. Its result is the number of contacts and the force, or an empty
      // vector without contact, so that Compare can still tell whether anything was found.
      QORCollisionRender probe(stage.GetSupport());
      probe.SetPositionDevice(QOR4x4Matrix(QORMathVectorf(center - QORMathPoint())));
      probe.SetRangeGainDevice(radius, 1);
      // The reps are drawn one by one into the probe, not through the viewpoints as in the picks
      // above.
      for (QORRep* const rep : stage.GetViewpoint().GetRepList()) rep->Draw(probe, 0);
      QORMathVectorf force;
      const int contacts = probe.GetResultRendering(1, force);
      return contacts ? std::vector<float>{float(contacts), force.x, force.y, force.z} : std::vector<float>();
    });
  }
  // There are five compares at each place. With 300 places this asks for more than 500 hits in
  // 1500 compares, with 30 places for more than 50 in 150.
  EXPECT_GT(found, 5 * PlaceCount / 3);
}

TEST_P(PickedLargeFaces, TreesChangeNoSelection) {
  for (int i = 0; i < 200; ++i) {
    const float x = dice.Number(40, 160), y = dice.Number(20, 130), dx = dice.Number(0, 100),
                dy = dice.Number(0, 100);
    // Five corners, of which the third is drawn in to make a notch. For x = 100, y = 75, dx = 60
    // and dy = 40 they are (40, 35), (160, 55), (120, 75), (160, 115) and (70, 115).
    float lasso[] = {x - dx, y - dy, x + dx, y - dy / 2, x + dx / 3, y, x + dx, y + dy, x - dx / 2, y + dy};
    Compare([&] { return Run<QORPickingInsideRender>(nullptr, x, y, dx, dy); });
    Compare([&] { return Run<QORPickingNoInsideRender>(nullptr, x, y, dx, dy); });
    Compare([&] { return Run<QORPickingOutsideRender>(nullptr, x, y, dx, dy); });
    Compare([&] { return Run<QORPickingNoOutsideRender>(nullptr, x, y, dx, dy); });
    Compare([&] { return Run<QORPickingInsidePolygonRender>(nullptr, x, y, dx, dy, lasso, 5); });
  }
  // That is more than 300 of 200 * 5 = 1000 compares.
  EXPECT_GT(found, 300);
}

// A pick enters only what leads to a hit, or what may be special.
TEST_P(PickedLargeFaces, WhatIsPassedOverChangesNoPick) {
  QOR3DCustomRep* const marked = MakeRep(MakeFace(dice, false), FaceLook(0x00FF00FF));
  marked->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1));
  // The marker lies at the height 0.9, about where the surface of the ball is, so faces and a
  // point compete for the same pick.
  marked->AddGP(new QOR3DMarkerGP(std::vector{0.f, 0.f, 0.9f}.data(), 1, DOT, 1), LineLook(0x0000FFFF));
  // The parts in the bags of the fixture are added once for each bag, so each large part is in the
  // list three times and is drawn more often than the square or the marked one.
  std::vector<QOR3DRep*> parts = {MakeSquare(0, 0, 0, 0.7f, 0xFF0000FF), marked};
  for (QORRep* const bag : stage.GetViewpoint().GetRepList())
    parts.push_back(static_cast<QOR3DRep*>((*bag->GetChildren())[0]));
  // Every bag gets a priority from 0 to 15. On average 5 bags in 30 also get one of the special
  // settings, which a pick may not simply pass over.
  const auto setLook = [this](QORRep& rep) {
    QORGraphicAttributeSet look = rep.GetRepGAS();
    look.SetPriority(static_cast<unsigned>(dice.Below(16)));
    rep.SetGraphicAttributeSet(look);
    const int kind = dice.Below(30);
    if (kind == 0) rep.SetPickMode(1);
    if (kind == 1) rep.SetShowMode(1, 0);
    if (kind == 2) rep.SetHighlightMode(1, 0);
    if (kind == 3) rep.SetRepPickMode(2, 1);
    if (kind == 4) rep.SetFiltered(1);
  };
  // It is a std::function because it calls itself. Each bag has four children, so a depth of 4
  // makes 1 + 4 + 16 + 64 = 85 bags over 256 leaves. The leaves come from the same few parts, so
  // one part is reached by many paths with different matrices.
  const std::function<QOR3DRep*(int)> makeTree = [&](int depth) -> QOR3DRep* {
    if (depth == 0) return parts[static_cast<size_t>(dice.Below(static_cast<int>(parts.size())))];
    const QORMathVectorf turn(dice.Number(-3, 3), dice.Number(-3, 3), dice.Number(-3, 3));
    QOR4x4Matrix matrix(turn, QORMathPointf());
    const double scale = double{dice.Number(0.4f, 0.8f)};
    // About one bag in nine is mirrored and one in nine is flattened to no height, whose matrix
    // has no inverse. The scale shrinks what lies below at each level: after four levels it is
    // between about 0.03 and 0.41.
    matrix *= QOR4x4Matrix(QORMathVector(dice.Below(9) ? scale : -scale, 0, 0), QORMathVector(0, scale, 0),
                           QORMathVector(0, 0, dice.Below(9) ? scale : 0),
                           QORMathVector(dice.Number(-1, 1), dice.Number(-1, 1), dice.Number(-1, 1)));
    // One bag in five keeps the identity in place of the matrix drawn above.
    QOR3DBagRep* const bag = MakeBag(dice.Below(5) ? matrix : QOR4x4Matrix(), makeTree(depth - 1));
    for (int i = 0; i < 3; ++i) bag->AddChild(*makeTree(depth - 1));
    setLook(*bag);
    return bag;
  };
  for (int i = 0; i < 3; ++i) stage.Add(makeTree(4));
  int hitCount = 0;
  const QORMathPointf point(0.1f, 0.2f, 0.3f);
  const QORMathVectorf normal(0.3f, -0.2f, -1);
  // The filter is made once and lent to every fourth pick, so it must live as long as the loop.
  const Held<QORVisClippingFilter> plane(
      QORVisClippingFilter::Create(1, &point.x, &normal.x, nullptr, nullptr, VisClipPlaneDesc::Capped));
  plane->ActivateCappingPicking();
  for (int i = 0; i < 250; ++i) {
    const float x = dice.Number(20, 180), y = dice.Number(10, 140), size = dice.Number(0, i % 3 ? 1 : 20);
    stage.GetSupport().SetCullingPrecision(i % 2 ? 2.f : 0.f);
    // The periods 4, 5 and 7 share no factor, so the settings meet in many mixes; all three come
    // together at 0 and 140. The plane occurs only in even rounds, hence only with a culling
    // precision of 0.
    const auto prepare = [&](QORPickingRender& render) {
      if (i % 4 == 0) render.AddFilterForMainViewpoints(plane.get());
      render.SetIgnoreNoPickFlag(i % 5 == 0);
      render.StopAfterFirstPick(i % 7 == 0);
    };
    const Hits hits = Run<QORPickingRender>(prepare, x, y, size, size);
    EXPECT_EQ(hits, Run<VisitingRender>(prepare, x, y, size, size)) << i;
    hitCount += static_cast<int>(hits.size());
  }
  // Hits are counted here, not picks that hit: the 250 picks must find more than one each on
  // average.
  EXPECT_GT(hitCount, 250);
}

// A tree ends with the vertices and the indices that it was made from, also in the middle of an edit.
TEST_P(PickedLargeFaces, EditsShowAtOnce) {
  const auto pick = [this] { return Run<QORPickingRender>(nullptr, 100, 75, 2, 2); };
  for (int i = 0; i < 40; ++i) {
    while (!HasTrees()) QORVizFaceTree::BeginPick();
    // Odd rounds edit the face with strips and fans, whose first bag is at place 3. Both faces
    // have their trees before the edit opens, so there is something for it to make out of date.
    QOR3DFaceGP* const face = faces[static_cast<size_t>(i % 2)];
    QOR3DFaceGPEditHelper edit;
    QORRep* const bag = stage.GetViewpoint().GetRepList()[i % 2 ? 3 : 0];
    ASSERT_EQ(edit.Reset(face, (*bag->GetChildren())[0]), S_OK);
    for (int step = 0; step < 4; ++step) {
      float* vertices;
      int *triangles, *strips, *lengths, *fans, *fanLengths, count, floats, stripCount, fanCount;
      edit.GetVertices(&vertices, &floats);
      edit.GetIndices(&triangles, &count, &strips, &stripCount, &lengths, &fans, &fanCount, &fanLengths);
      // Even steps move the vertices, odd steps give the triangles new corners.
      for (int k = 0; k < floats && step % 2 == 0; ++k) vertices[k] += dice.Number(-0.1f, 0.1f);
      // Indices must stay multiples of 3 below the number of floats. With 1890 floats the largest
      // is 3 * 629 = 1887, the start of the last point. Strips and fans stay as they are.
      for (int k = 0; k < 3 * count && step % 2; ++k) triangles[k] = 3 * dice.Below(floats / 3);
      // The edit is still open here. A tree from before the write would give other hits than the
      // pick after ForgetTrees, which starts without one.
      const Hits now = pick();
      ForgetTrees();
      EXPECT_EQ(pick(), now);
      // One more pick, so that the next step writes after picks have gone on since ForgetTrees.
      pick();
    }
    // This closes the edit; the same check then follows for the finished face.
    edit.Reset(nullptr, nullptr);
    const Hits now = pick();
    ForgetTrees();
    EXPECT_EQ(pick(), now);
  }
}

// So it is for triangles and segments of the render engine, whose tree ends when somebody writes into a
// buffer.
TEST_P(PickedLargeFaces, TreesOfEnginePrimitivesChangeNoPick) {
  // The points make 2000 triangles or 3000 segments. The first three of every nine floats are a
  // free point, the next two points each lie within 0.1 of the one before along each axis.
  // Triangles are thus small, while every third segment joins two groups and may be long.
  constexpr size_t PointCount = 6000;
  std::vector<float> points(3 * PointCount);
  for (size_t i = 0; i < points.size(); ++i)
    points[i] = i % 9 < 3 ? dice.Number(-1, 1) : points[i - 3] + dice.Number(-0.1f, 0.1f);
  for (const unsigned drawType : {VisDrawType_Triangles, VisDrawType_Lines}) {
    VisPrimitiveGroupBuilder builder;
    const VisPrimitiveGroupBuilder::Buffer buffer = builder.MakeBuffer(points);
    builder.AddComponent(VisVertexComponent_Position, buffer, PointCount, 3, VisDataType_Float);
    builder.SetAttribute(VisAttributeID_ElementKind, QORTypeVolume);
    QOR3DRep* const rep = builder.CreateRep(drawType);
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2));
    Stage own(GetParam());
    own.Add(rep);
    int hitCount = 0;
    for (int i = 0; i < 100; ++i) {
      // The shift grows by 0.01 a round, to 0.5 after round 49. Round 50 takes 0.5 back, so the
      // points drift between 0.01 and 0.5 and don't leave the view.
      for (float& coordinate : points) coordinate += 0.01f;
      if (i == 50)
        for (float& coordinate : points) coordinate -= 0.5f;
      // The data is written between the start and the end of an update, and its size is given in
      // bytes.
      buffer->StartUpdate();
      buffer->SetData(points.data(), static_cast<unsigned>(points.size() * sizeof(float)), 0);
      buffer->EndUpdate();
      const float x = dice.Number(60, 140), y = dice.Number(40, 110);
      const auto pick = [&] {
        QORPickPathList hits;
        QORPickingRender render(own.GetSupport(), x, y, 2, 2, hits);
        render.SetSubSubElementsMode(i % 8);
        render.Draw(own.GetSupport().GetListOfViewpoint(), 0, 0);
        return Describe(hits);
      };
      // The first pick comes right after the write, when a tree of the old points would be wrong.
      // The three that follow may find a new tree and must agree with it.
      const Hits first = pick();
      hitCount += !first.empty();
      for (int again = 0; again < 3; ++again) EXPECT_EQ(pick(), first);
    }
    EXPECT_GT(hitCount, 30);
  }
}

// The largest get theirs beside the picks, which go on meanwhile, as edits do.
TEST(PickedMeshes, WaitForNoTree) {
  // The grid has 201 * 201 = 40401 points and 80000 triangles, far more than the faces of
  // MakeFace.
  constexpr int Side = 200;
  std::vector<float> points;
  std::vector<int> triangles;
  Dice dice;
  for (int i = 0; i <= Side; ++i)
    for (int k = 0; k <= Side; ++k) {
      // The next row begins 201 points further on, so the step is 603 floats. The last row and
      // column have no such neighbour and start no triangles.
      const int here = static_cast<int>(points.size()), above = here + 3 * (Side + 1);
      points.insert(points.end(), {i * 2.f / Side - 1, k * 2.f / Side - 1, dice.Number(-0.2f, 0.2f)});
      if (i < Side && k < Side)
        triangles.insert(triangles.end(), {here, above, here + 3, here + 3, above, above + 3});
    }
  const int floats = static_cast<int>(points.size());
  auto* const face =
      new QOR3DFaceGP(points.data(), floats, nullptr, 0, triangles.data(), 2 * Side * Side, nullptr, 0,
                      nullptr, nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr);
  QOR3DCustomRep* const part = MakeRep(face, FaceLook(0xFF0000FF));
  part->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2));
  Stage stage;
  stage.Add(part);
  const auto pick = [&stage] {
    QORPickPathList hits;
    QORPickingRender(stage.GetSupport(), 100, 75, 1, 1, hits)
        .Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
    return Describe(hits);
  };
  // It is empty at first, so the check against it can only tell something from the second round
  // on. Each later round must differ, since the edit before it raised the mesh.
  Hits before;
  for (int edit = 0; edit < 6; ++edit) {
    const Hits now = pick();
    EXPECT_FALSE(now.empty());
    EXPECT_NE(now, before);
    // Every other edit comes while the tree is being made.
    for (int i = 0; edit % 2 ? i < 20 : !HasTree(*face); ++i) EXPECT_EQ(pick(), now);
    // In even rounds the loop above ends only when the tree is there, so this pick comes after it
    // was made.
    EXPECT_EQ(pick(), now);
    before = now;
    QOR3DFaceGPEditHelper helper;
    ASSERT_EQ(helper.Reset(face, part), S_OK);
    float* vertices;
    int count;
    helper.GetVertices(&vertices, &count);
    // Only the third coordinate of each point changes, so the mesh moves as a whole and the pick
    // at the same place still hits it.
    for (int i = 2; i < count; i += 3) vertices[i] += 0.1f;
    helper.Reset(nullptr, nullptr);
  }
}

// Nobody waits until thousands of them have theirs.
TEST(PickedMeshes, GetSomeTreesInEachPick) {
  Dice dice;
  std::vector<QORHolder<QOR3DFaceGP>> faces;
  for (int i = 0; i < 300; ++i) faces.emplace_back(MakeFace(dice, false));
  size_t before = 0;
  for (int pick = 0; pick < 20; ++pick) {
    // Nothing is drawn in this test: BeginPick and the search in HasTree are all that runs, and
    // the trees must come from these.
    QORVizFaceTree::BeginPick();
    const size_t now = std::ranges::count_if(faces, [](const auto& face) { return HasTree(*face); });
    // One call may add at most 100 trees, so the 300 faces need at least three calls. The check
    // after the loop gives them 20.
    EXPECT_LE(now, before + 100);
    before = now;
  }
  EXPECT_EQ(before, faces.size());
}

// Memory that was freed comes back for a buffer of the same size.
TEST(PickedMeshes, TakeNewVerticesInPlaceOfOthers) {
  std::vector<float> there, away;
  // The same triangle 2000 times over, which makes 18000 floats. The other array has exactly as
  // many, 50 further on along each axis.
  for (int i = 0; i < 2000; ++i) there.insert(there.end(), {-1, -1, 0, 1, -1, 0, 0, 1, 0});
  for (const float coordinate : there) away.push_back(coordinate + 50);
  Held<VisPrimitive> held = MakeVisPrimitive(away, VisDrawType_Triangles);
  // The reference is taken before release() empties the holder, as the vertices are changed
  // through it later.
  VisPrimitive& mesh = *held;
  QOR3DRep* const rep = VisPrimitiveGroupRep::CreateRep(held.release(), *MakeAttribute(FaceLook(0xFF)));
  // The far triangles reach about 87 from the centre, so the sphere holds them in both places and
  // doesn't decide the result.
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 99));
  Stage stage;
  stage.Add(rep);
  for (int i = 0; i < 12; ++i) {
    const bool isThere = i % 2;
    // The present vertices are replaced first, so that their memory can be free when the next line
    // makes a buffer of the same size. A tree known only by address and size would then pass for
    // the new one. Odd rounds bring the triangles into view.
    mesh.SetVerticesDescription(MakePositions(away).get());
    mesh.SetVerticesDescription(MakePositions(isThere ? there : away).get());
    for (int again = 0; again < 3; ++again)
      EXPECT_EQ(Pick(stage.GetSupport(), 100, 75, 1).Count() > 0, isThere) << i << ", pick " << again;
  }
}

// Each thread has a view of its own.
TEST_P(PickedLargeFaces, OnTwoThreadsAtOnce) {
  Stage second(GetParam());
  // The second stage shows the same reps, so both threads pick the same faces and vertex buffers,
  // while each has its own support.
  for (QORRep* const rep : stage.GetViewpoint().GetRepList()) second.Add(static_cast<QOR3DRep*>(rep));
  // It uses only its stage and locals, no dice and no counter of the fixture, so two threads can
  // run it at once. The places go from (50, 30) to (149, 129).
  const auto pickAll = [](Stage& from) {
    Hits all;
    for (int i = 0; i < 100; ++i) {
      QORPickPathList hits;
      QORPickingRender render(from.GetSupport(), 50.f + float(i), 30.f + float(i), 1, 1, hits);
      render.Draw(from.GetSupport().GetListOfViewpoint(), 0, 0);
      std::ranges::move(Describe(hits), std::back_inserter(all));
    }
    return all;
  };
  const Hits expected = pickAll(stage);
  ASSERT_FALSE(expected.empty());
  for (int round = 0; round < 10; ++round) {
    // The trees are dropped while no other thread runs, so both threads start without them and may
    // need the same one at the same time.
    ForgetTrees();
    // This hides the counter of the fixture. Each thread writes an element of its own.
    Hits found[2];
    std::jthread other([&] { found[0] = pickAll(second); });
    found[1] = pickAll(stage);
    // The join must come before found[0] is read; the destructor of the thread would join only at
    // the end of the round.
    other.join();
    EXPECT_EQ(found[0], expected);
    EXPECT_EQ(found[1], expected);
  }
}

// Bodies of many small faces and edges, in each class of rep that holds them. Faces of the last one lie in
// buffers of their own.
TEST_P(PickedLargeFaces, ManySmallFaces) {
  constexpr int Side = 12;
  std::vector<float> points;
  for (int i = 0; i <= Side; ++i)
    for (int k = 0; k <= Side; ++k)
      points.insert(points.end(), {i * 2.f / Side - 1, k * 2.f / Side - 1, dice.Number(-0.2f, 0.2f)});
  const int floats = static_cast<int>(points.size());
  // A face is one square of two triangles. Number 13 lies in row 1, column 1: a = 3 * (1 * 13 + 1)
  // = 42 and b = 42 + 39 = 81, so the indices are 42, 81, 45, 45, 81, 84.
  const auto getFace = [](int number) {
    const int a = 3 * (number / Side * (Side + 1) + number % Side), b = a + 3 * (Side + 1);
    return std::array{a, b, a + 3, a + 3, b, b + 3};
  };
  const auto makeFace = [&](int number) {
    return new QOR3DFaceGP(points.data(), floats, nullptr, 0, getFace(number).data(), 2, nullptr, 0, nullptr,
                           nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr);
  };
  // The line runs along two sides of the square, from a over b to the corner opposite a.
  const auto getEdge = [&](int number) {
    const auto face = getFace(number);
    return std::array{face[0], face[1], face[5]};
  };

  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  QOR3DCustomRep* const plain = QOR3DCustomRep::CreateRep();
  std::vector<QORVizPrimitive*> facesInSet, edgesInSet;
  for (int i = 0; i < Side * Side; ++i) {
    body->AddGeomFace(makeFace(i), QORAllocateAttributes(FaceLook(0xFF0000FF)));
    // The edge refers to the face of the same number, so that must have been added before.
    body->AddGeomEdge(new QOR3DEdgeGP(body->GeomFace(i), body->GeomFace(i), getEdge(i).data(), 3));
    plain->AddGP(makeFace(i), FaceLook(0x00FF00FF));
    // Every ninth face also gets a marker at its first corner: 16 markers beside 144 faces, mixed
    // in among them.
    if (i % 9 == 0) plain->AddGP(new QOR3DMarkerGP(&points[getFace(i)[0]], 1, DOT, 1), LineLook(0x00FF00FF));
    const auto face = getFace(i);
    const auto edge = getEdge(i);
    facesInSet.push_back(new QORViz3DFace(reinterpret_cast<const unsigned*>(face.data()), 2, nullptr, 0,
                                          nullptr, nullptr, 0, nullptr, nullptr, 0, nullptr));
    edgesInSet.push_back(new QORViz3DEdge(reinterpret_cast<const unsigned*>(edge.data()), 3, 2, 1));
  }
  body->SetGeomEdgesAttribut(LineLook(0xFF0000FF));
  const auto makeSet = [](QORVizGeomType type, QORGraphicAttributeSet look,
                          const std::vector<QORVizPrimitive*>& primitives) {
    // The array is handed to the set and not freed here.
    auto** const array = static_cast<QORVizPrimitive**>(std::malloc(primitives.size() * sizeof(void*)));
    std::ranges::copy(primitives, array);
    auto* const set =
        new QORVizSimplePrimitiveSet(static_cast<unsigned>(primitives.size()), array, &look, type, 0);
    // This gives up the reference that each primitive got from new, so the set must hold them by
    // then.
    for (QORVizPrimitive* const primitive : primitives) primitive->Release();
    return set;
  };
  QORVizPrimitiveSet* const sets[] = {makeSet(QORVizFace, FaceLook(0x0000FFFF), facesInSet),
                                      makeSet(QORVizInternalSmoothEdge, LineLook(0x0000FFFF), edgesInSet)};
  const Held<QORVizVertexBuffer> buffer(
      new QORViz3DFaceMutableVertexBuffer(static_cast<unsigned>(points.size() / 3), 0, points.data(), nullptr,
                                          nullptr, 0, nullptr, nullptr, QORCopyArrays));
  QORVizVertexBufferRep* const packed = QORVizVertexBufferRep::CreateRep();
  packed->SetVertexBuffer(buffer.get());
  packed->SetSets(2, sets);

  Stage bodies(GetParam());
  for (QOR3DRep* const rep : std::initializer_list<QOR3DRep*>{body, plain, packed}) {
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1.5f));
    bodies.Add(
        MakeBag(QOR4x4Matrix(QORMathVectorf(dice.Number(-0.5f, 0.5f), 0, dice.Number(-1, 1)),
                             QORMathVectorf(dice.Number(-1, 1), dice.Number(-1, 1), 0), QORMathPointf()),
                rep));
  }
  int hitCount = 0;
  for (int i = 0; i < 300; ++i) {
    const float x = dice.Number(40, 160), y = dice.Number(20, 130), size = dice.Number(0, i % 3 ? 1 : 9);
    // What was kept for the reps and sets is dropped before each place, so the first pass starts
    // without it. The casts to QORRep matter: turning a derived pointer straight into a void
    // pointer could give another address than that of its base.
    for (const void* const owner : std::initializer_list<const void*>{
             static_cast<QORRep*>(body), static_cast<QORRep*>(plain), sets[0], sets[1]})
      QORNearElements::Forget(owner);
    Hits first;
    for (int pass = 0; pass < 3; ++pass) {
      QORPickPathList hits, near;
      QORPickingRender(bodies.GetSupport(), x, y, size, size, hits)
          .Draw(bodies.GetSupport().GetListOfViewpoint(), 0, 0);
      // The size is at least 1 here, even where the window of the first pick is 0.
      QORPickingNeighbourhoodRender(bodies.GetSupport(), x, y, size + 1, near)
          .Draw(bodies.GetSupport().GetListOfViewpoint(), 0, 0);
      Hits now = Describe(hits);
      std::ranges::move(Describe(near), std::back_inserter(now));
      if (pass == 0) first = now;
      // The first pass sets the measure, and the two after it, which may use what has been kept
      // since, must give the same hits in the same order.
      ASSERT_EQ(now, first);
    }
    hitCount += static_cast<int>(first.size());
  }
  EXPECT_GT(hitCount, 500);

  // Edits end the boxes.
  const auto countHits = [&] {
    return Pick(bodies.GetSupport(), Stage::Width / 2.f, Stage::Height / 2.f, 20).Count();
  };
  const int before = countHits();
  // Counting a second time shows that the number is steady before the edits and gives the boxes
  // another chance to be in use.
  ASSERT_EQ(countHits(), before);
  while (plain->GetGPSize() > 20) plain->RemoveGP(Held<QORGraphicPrimitive>(plain->GetGP(20)).get());
  // The loop above removed the element at place 20 until 20 were left: faces 0 to 17 and the
  // markers of faces 0 and 9.
  const int without = countHits();
  EXPECT_LT(without, before);
  {
    // The block ends the edit before the next count. Only the buffer of the packed rep moves, by
    // 100 along the first axis, which carries both of its sets away; the other two reps have
    // copies of the points.
    QORVizVertexBufferEditHelper edit;
    ASSERT_EQ(edit.Reset(buffer.get(), packed), S_OK);
    for (size_t i = 0; i < points.size(); i += 3) edit.GetVertices()[i] += 100;
  }
  EXPECT_LT(countHits(), without);
}
