// Scenes of primitives that are made of random numbers, many of them senseless, are drawn and picked. The
// checkers of memory and of undefined behaviour see most of what can go wrong.

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <random>

#include "Image/QORPixelImage.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "picking/PickSupport.h"
#include "picking/QORCollisionRender.h"
#include "picking/QORPickingContactRender.h"
#include "picking/QORPickingInsidePolygonRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORPickingNoInsideRender.h"
#include "picking/QORPickingNormalRender.h"
#include "picking/QORPickingOutsideRender.h"
#include "picking/QORPickingSubEltsInsideRender.h"
#include "picking/QORPickingSubEltsNoOutsideRender.h"
#include "picking/QORPickingVolumeRender.h"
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
#include "reps/QOR3DFilterBagRep.h"
#include "shapes/QOR3DCylinderGP.h"
#include "support/Held.h"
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

// Arrays are exactly as long as their counts say; only what they hold is wild.
class HostileScene {
 public:
  // The seed decides the whole scene, so a seed named in a failure can be run again. Each draw
  // moves the one engine on; an added or removed draw changes whatever comes after it.
  explicit HostileScene(unsigned seed) : _random(seed) {}

  // Gives 0 to end - 1. The end must be above zero, which is why callers whose count may be zero
  // pass count + 1.
  int Below(int end) { return static_cast<int>(_random() % static_cast<unsigned>(end)); }
  float Number() {
    using Limits = std::numeric_limits<float>;
    // Zero stands twice and so comes up twice as often as any other entry.
    static constexpr float odd[] = {
        0, 0, 1, 1e-30f, 1e-6f, 1e6f, 1e12f, 1e30f, Limits::max(), Limits::infinity(), Limits::quiet_NaN()};
    // Seven of eight numbers are ordinary: sixteenths from -1.25 to 1.25, so a draw of 36 gives 16
    // / 16 = 1. Too many odd values would leave hardly anything to see or to hit.
    if (Below(8) != 0) return static_cast<float>(Below(41) - 20) / 16;
    return Choose(odd) * (Below(2) ? 1.f : -1.f);
  }

  QOR3DRep* MakeSpace() {
    QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
    for (int i = 0; i < 4; ++i) rep->AddGP(MakeInSpace(), Look());
    // A radius of 3 covers the ordinary points, which lie at most 1.25 * sqrt(3), about 2.17, from
    // the origin. One time in four the radius is drawn as well and may be negative, infinite or
    // NaN.
    rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), Below(4) ? 3 : Number(), 0));
    const auto vector = [this] { return QORMathVector(Point()); };
    // One bag in three gets four random vectors as its matrix, which may well be flat or hold NaN.
    return MakeBag(Below(3) ? QOR4x4Matrix() : QOR4x4Matrix{vector(), vector(), vector(), vector()}, rep);
  }

  // The caller owns the filter it gets and has to release it.
  QORVisFilter* MakeCut() {
    // Both arrays have room for the greediest case: 12 floats are the four points of the curve,
    // and 6 are the two directions of the plane filter.
    const std::vector<float> points = Numbers(12), vectors = Numbers(6);
    switch (Below(4)) {
      case 0: {
        QORVisClippingSphereFilter* const spheres = QORVisClippingSphereFilter::Create(0);
        spheres->AddClippingSphere(QORMathPoint(points.data()), vectors[0]);
        return spheres;
      }
      case 1: {
        const unsigned count = 4;
        return QORVisCurveClippingFilter::Create(1, &count, points.data(), vectors.data(), true, 0);
      }
      case 2: {
        const QORMathPoint corners[] = {Point(), Point(), Point(), Point()};
        // The four sides close a tetrahedron, and each edge is run through once in each direction,
        // such as 0 to 1 in the second side and 1 to 0 in the first. Just the places of the
        // corners are random.
        const QORVisClippingVolume::TriangleIndices sides[] = {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}};
        QORVisClippingVolumesFilter* const volumes = QORVisClippingVolumesFilter::Create({}, 0);
        // Create may refuse such corners; the filter then stays without a volume.
        if (const Held<QORVisClippingVolume> volume{QORVisClippingVolume::Create(corners, 4, sides, 4)})
          volumes->AddVolume(volume.get());
        return volumes;
      }
      default:
        return QORVisClippingFilter::Create(2, points.data(), vectors.data(), nullptr, nullptr,
                                            VisClipPlaneDesc::Capped);
    }
  }

  QOR2DBagRep* MakeSheet() {
    QOR2DScissorBagRep* const bag = QOR2DScissorBagRep::CreateRep();
    if (Below(4) == 0) {
      std::vector<float> polygon = Numbers(8);
      // The first two numbers are kept tame. The second is 0 to 3, no more than the three pairs of
      // numbers that follow it in the array of eight.
      polygon[0] = Below(2) ? 1 : -1, polygon[1] = static_cast<float>(Below(4));
      bag->SetScissorPolygon(polygon.data());
    }
    if (Below(3) == 0)
      bag->SetMatrix(QOR3x3Matrix{QORMathVector2Df{Number(), Number()}, {Number(), Number()}, Point2D()});
    QOR2DCustomRep* const rep = QOR2DCustomRep::CreateRep();
    for (int i = 0; i < 4; ++i) rep->AddGP(MakeOnSheet(), Look());
    bag->AddChild(rep);
    return bag;
  }

 private:
  // Taking the array by reference lets the compiler find N, also for a list in braces as in
  // Choose({1, 3}).
  template <class T, size_t N>
  T Choose(const T (&values)[N]) {
    return values[Below(N)];
  }
  // One integer in eight ignores the end and is negative or far too large. Callers turn some of
  // them into enums or unsigned types, where -1 becomes the largest value.
  int Integer(int end) {
    static constexpr int odd[] = {-1, -3, 255, 65535, 3000000, INT32_MAX, INT32_MIN};
    return Below(8) != 0 ? Below(end) : Choose(odd);
  }
  std::vector<float> Numbers(int count) {
    std::vector<float> numbers(count);
    for (float& number : numbers) number = Number();
    return numbers;
  }
  // Most indices are first + step * n with n from 0 up to end itself, so one of them lies just
  // past the data. With four points and step 3 they are 0, 3, 6, 9 and the bad 12. One in sixteen
  // comes from Integer and need not even be a multiple of the step.
  std::vector<int> Indices(int count, int end, int step = 1, int first = 0) {
    std::vector<int> indices(count);
    for (int& index : indices) index = Below(16) ? first + step * Below(end + 1) : Integer(20);
    return indices;
  }
  QORMathPointf Point() { return {Number(), Number(), Number()}; }
  QORMathPoint2Df Point2D() { return {Number(), Number()}; }
  QORMathDirectionf Direction() { return QORMathDirectionf{Number(), Number(), Number()}; }
  QORAnchorPoint Anchor() { return static_cast<QORAnchorPoint>(Integer(9)); }
  const char* Text() { return Choose({"", " ", "Hugh", "a\nb", "\xD7\xA9\xD7\x9C", "\xFF\xFE"}); }
  QORGraphicAttributeSet Look() {
    // These two bits are cleared because things that are hidden or not pickable would leave the
    // picks with little to find.
    constexpr uint32_t Unseen = QORGraphicAttributeSet::NotPickable | QORGraphicAttributeSet::Hidden;
    return {static_cast<uint32_t>(_random()) & ~Unseen, static_cast<uint32_t>(_random())};
  }
  Held<QORPixelImage> Image() {
    // Width and height run from 0 to 3, so empty images occur too.
    return Held<QORPixelImage>(new QORPixelImage{Below(4), Below(4), Choose({L, RGB, RGBA, BILEVEL})});
  }

  QOR3DFaceGP* MakeFace(const std::vector<float>& points) {
    const int floats = static_cast<int>(points.size()), triangles = Below(3), length = Below(6);
    // The indices are places in the array of floats, hence step 3. Strip and fan share the same
    // run.
    const std::vector<int> list = Indices(3 * triangles, floats / 3, 3), run = Indices(length, floats / 3, 3);
    // There is at most one strip and one fan, so the address of the single length serves as the
    // array of lengths for both.
    const int strips = Below(2), fans = Below(2);
    // No normals, a single one, or one for each point. Exactly three floats lead to the planar
    // face, which is also the case when there is just one point.
    const std::vector<float> normals = Numbers(Choose({0, 3, floats}));
    if (normals.size() == 3)
      return new QOR3DPlanarFaceGP(points.data(), floats, normals.data(), list.data(), triangles, run.data(),
                                   strips, &length, run.data(), fans, &length, nullptr, 0, 0x15, nullptr,
                                   nullptr);
    return new QOR3DFaceGP(points.data(), floats, normals.data(), static_cast<int>(normals.size()),
                           list.data(), triangles, run.data(), strips, &length, run.data(), fans, &length,
                           nullptr, 0, 0x15, nullptr, nullptr);
  }

  // Braces draw the numbers in the order in which they stand.
  QORGraphicPrimitive* MakeInSpace() {
    // Both counts may be 0, so primitives without points or without indices are made as well.
    const int count = Below(6), indexCount = Below(6);
    const std::vector<float> points = Numbers(3 * count);
    // Step 1 gives numbers of points and step 3 places of floats. The primitives below get either
    // kind, whichever they expect.
    const std::vector<int> indices = Indices(indexCount, count, Choose({1, 3}));
    switch (Below(11)) {
      case 0:
        return new QOR3DLineGP{points.data(), count, 1, Integer(8)};
      case 1:
        return new QOR3DMarkerGP{points.data(), count, static_cast<unsigned short>(Integer(35)), 1};
      case 2:
        return new QOR3DIndexedLineGP{points.data(),
                                      static_cast<unsigned>(count),
                                      static_cast<unsigned>(indexCount),
                                      reinterpret_cast<const unsigned*>(indices.data()),
                                      Below(2) == 0,
                                      Integer(4),
                                      1};
      case 3:
        // The temporary Held keeps the face until the constructor has returned, and then lets go
        // of it.
        return new QOR3DEdgeGP{Held<QOR3DFaceGP>(MakeFace(points)).get(), nullptr, indices.data(),
                               indexCount};
      case 4:
        return new QOR3DAnnotationTextGP{Point(), Text(), Anchor(), Number(), Integer(2), Below(2) == 0};
      case 5:
        return new QOR3DArrowGP{Point(), Direction(), Integer(3), Integer(2), Integer(2)};
      case 6: {
        auto* const arrow = new QOR3DFixedArrowGP{Point(), Direction(), Integer(20), Integer(5), Integer(5)};
        arrow->AssociateText(Text());
        return arrow;
      }
      case 7:
        return new QOR3DFixedPlanGP{Point(), Direction(), Direction(), 10 * Number()};
      case 8:
        return new QOR3DImagePixelGP{Point(), Image().get(), Integer(9), Integer(9)};
      case 9:
        // The vectors behind these pointers live until the end of the whole expression, so they
        // outlast the constructor but not the statement.
        return new QOR3DCylinderGP{Numbers(3).data(), Numbers(3).data(), Number(), Number()};
      default:
        return MakeFace(points);
    }
  }

  QORGraphicPrimitive* MakeOnSheet() {
    const int count = Below(7);
    const std::vector<float> points = Numbers(2 * count);
    const float* const xy = points.data();
    switch (Below(14)) {
      case 0:
        return new QOR2DLineGP{xy, count, 1, Integer(3)};
      case 1:
        return new QOR2DMarkerGP{xy, count, static_cast<QORSymbolType>(Integer(35)), 1};
      case 2:
        return new QOR2DRectangleGP{Below(2), Number(), Number(), Number(), Number()};
      case 3:
        return new QOR2DPolygonGP{xy, count, Below(2), 0, nullptr, nullptr, nullptr};
      case 4: {
        const int kind = Integer(7), length = Below(7);
        // These indices count from 1, so they run from 1 to count + 1, where the last is one too
        // many. There is one kind and one length, so their addresses serve as arrays.
        return new QOR2DPolygonGP{xy, count, 1, 1, &kind, &length, Indices(length, count, 1, 1).data()};
      }
      case 5:
        // The type is named because plain 0 and 99 would make Choose return an int, which braces
        // do not narrow to a smaller type.
        return new QOR2DQuadStripGP{xy, count, Numbers(3 * count).data(), Choose<unsigned char>({0, 99})};
      case 6:
        return new QOR2DArcEllipseGP{Number(), Number(), Number(), Number(),
                                     Number(), Number(), Number(), Below(2)};
      case 7:
        return new QOR2DAnnotationTextGP{Point2D(), Text(), Anchor(), Number(), Integer(2)};
      case 8:
        return new QOR2DFixedArrowGP{Point2D(), QORMathDirection2Df{Number(), Number()}, Integer(20),
                                     Integer(5), Integer(5)};
      case 9:
        return new QOR2DImagePixelGP{Point2D(), Image().get(), Integer(3), Integer(9), Integer(9)};
      case 10: {
        std::vector<float> knots = Numbers(count + 3);
        // Eight knots in nine lie on an even rise, -0.75, -0.5, -0.25, 0 and so on, so that many
        // curves can be drawn at all. The others keep their random number and may break the order.
        for (int i = 0; i < count + 3; ++i) knots[i] = Below(9) ? static_cast<float>(i - 3) / 4 : knots[i];
        return new QOR2DNurbsGP{Integer(3), knots.data(),          count + 3, xy, count, Number(),
                                Number(),   Numbers(count).data(), 1};
      }
      case 11: {
        // The two counts add up to count, as 2 and 3 do for five points, so together they stay
        // within xy. Either may be 0.
        const int first = Below(count + 1), counts[] = {first, count - first};
        return new QOR2DPolyPolygonGP{xy, counts, 2, Below(2)};
      }
      case 12:
        return new QOR2DGeometricTextGP{Numbers(2).data(), Text(),   Number(),   Integer(3), Integer(5),
                                        Integer(2),        nullptr,  Integer(4), Number(),   Number(),
                                        Number(),          Number(), Below(2),   0xFFFFFFFF};
      default:
        if (Below(2)) return new QOR2DSymbolGP{Point2D(), xy, count};
        return new QOR2DPolyBezierGP{xy, count};
    }
  }

  std::mt19937 _random;
};

// What the renders find that select by window and lasso; the last ones also look for what is hidden.
int SelectAll(QORSupport& support, HostileScene& scene, float x, float y, float dx, float dy) {
  QORPickPathList hits;
  float polygon[10];
  // Ordinary corners lie between 37.5 and 162.5. The ten floats hold five points, the most that
  // Below(6) can ask for below.
  for (float& number : polygon) number = 100 + 50 * scene.Number();
  // The reference to a temporary lets each render be made, drawn over all viewpoints and dropped
  // in one line. What they find gathers in the one list.
  const auto select = [&](QORPickingRender&& render) { render.Draw(support.GetListOfViewpoint(), 0, 0); };
  select(QORPickingInsideRender(support, x, y, dx, dy, hits));
  select(QORPickingNoInsideRender(support, x, y, dx, dy, hits));
  select(QORPickingNoOutsideRender(support, x, y, dx, dy, hits));
  select(QORPickingOutsideRender(support, x, y, dx, dy, hits));
  select(QORPickingInsidePolygonRender(support, x, y, dx, dy, polygon, scene.Below(6), hits));
  select(QORPickingSubEltsInsideRender(support, x, y, dx, dy, hits, QORSubEltsInsideMarkHidden));
  select(QORPickingSubEltsNoOutsideRender(support, x, y, dx, dy, hits, QORSubEltsNoOutsideVisible));
  // Unlike IsSound, this leaves out depth and point of intersection.
  for (const QORPickPath* const hit : hits.GetPickPathList()) EXPECT_TRUE(hit->IsValid());
  return hits.GetPathCount();
}

// A NaN depth fails both comparisons. One sum is enough for the three coordinates, since NaN or
// infinity in any of them cannot add up to a finite number.
bool IsSound(const QORPickPath& hit) {
  const QORMathPoint& point = hit.GetIntersectionPoint();
  return hit.IsValid() && hit.GetDeep() > -0.01f && hit.GetDeep() <= 1 &&
         std::isfinite(point.x + point.y + point.z);
}

// With the renders that look for more than a pixel; answers how much they found.
int PickOtherwise(Stage& stage, float x, float y, float size) {
  QORSupport& support = stage.GetSupport();
  list<QORViewpoint>& viewpoints = support.GetListOfViewpoint();
  // Each render gets its own list, so no result depends on what another has found.
  QORPickPathList near, touched, normals, volumes;
  QORPickingNeighbourhoodRender(support, x, y, size, near).Draw(viewpoints, 0, 0);
  QORPickingContactRender(support, x, y, size, touched, {x / 100, y / 100, 0}, size / 10, {})
      .Draw(viewpoints, 0, 0);
  QORPickingNormalRender(support, x, y, size, size, normals).Draw(viewpoints, 0, 0);
  QORPickingVolumeRender(support, x, y, size, size, volumes).Draw(viewpoints, 0, 0);
  QORCollisionRender probe(support);
  // The limit tames an infinite size, but NaN gets through: 200 < NaN is false, so std::min
  // returns its first argument.
  probe.SetRangeGainDevice(std::min(size, 200.f), 1);
  // The probe is not drawn over the list of viewpoints like the others; the reps of the first
  // viewpoint are drawn into it by hand, before the force is asked for.
  for (QORRep* const rep : viewpoints[0]->GetRepList()) rep->Draw(probe, 0);
  QORMathVectorf force;
  probe.GetResultRendering(1, force);
  EXPECT_TRUE(std::isfinite(force.x + force.y + force.z));
  int count = 0;
  for (const QORPickPathList* const hits : {&near, &touched, &normals, &volumes}) {
    count += hits->GetPathCount();
    for (const QORPickPath* const hit : hits->GetPickPathList()) EXPECT_TRUE(IsSound(*hit));
  }
  return count;
}

}  // namespace

TEST(HostileScene, IsDrawnAndPickedWithoutHarm) {
  int hits = 0, selected = 0;
  for (unsigned seed = 0; seed < 300; ++seed) {
    SCOPED_TRACE(seed);
    HostileScene scene(seed);
    // Odd seeds look in parallel, even ones in perspective, so both projections get 150 scenes.
    Stage stage(seed % 2 ? QORProjectionParallel : QORProjectionPerspective);
    stage.Add(scene.MakeSpace());
    // Some lie beside the bounds that they claim, but between the near and the far plane.
    QOR3DCustomRep* const depth = QOR3DCustomRep::CreateRep();
    depth->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 2));
    stage.Add(depth);
    // The same kind of sheet comes twice: here tilted in space among the solid things, and below
    // in a 2D viewpoint of its own.
    stage.Add(QOR2DTo3DRep::CreateRep(scene.MakeSheet(), QORMathPointf(), QORMathDirectionf(1, 0, 0.5f),
                                      QORMathDirectionf(0, 1, 0), 0));
    QOR2DViewpoint* const sheet = new QOR2DViewpoint(QORMathPoint2Df(), 15);
    sheet->AddRep(scene.MakeSheet());
    stage.GetSupport().AddViewpoint(sheet, 1);
    stage.Draw();
    // From a window of no size to one of 200 each way, and at last a random one that may be
    // negative or NaN. Size 3 stands twice to try two places.
    for (const float halfSize : {0.f, 3.f, 3.f, 200.f, scene.Number()}) {
      // Ordinary places lie within 62.5 of (100, 75); odd numbers throw the window far off or make
      // it NaN.
      const float x = 100 + 50 * scene.Number(), y = 75 + 50 * scene.Number();
      const Pick pick(stage.GetSupport(), x, y, halfSize);
      hits += pick.Count();
      for (const QORPickPath* hit : pick.All()) EXPECT_TRUE(IsSound(*hit));
      hits += PickOtherwise(stage, x, y, halfSize);
      selected += SelectAll(stage.GetSupport(), scene, x, y, halfSize, scene.Number());
    }
  }
  // The checks on single hits pass when there are none. These floors, more than one hit and ten
  // selections for a seed on average, make sure that the loops had something to check.
  EXPECT_GT(hits, 300);
  EXPECT_GT(selected, 3000);
}

TEST(HostileScene, IsCutAndMeasuredWithoutHarm) {
  for (unsigned seed = 0; seed < 300; ++seed) {
    SCOPED_TRACE(seed);
    HostileScene scene(seed);
    QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
    // Held releases the reference that came from MakeCut once the bag has been given the filter.
    // Two filters also try how cuts of different kinds work together.
    for (int i = 0; i < 2; ++i) bag->AddFilter(Held<QORVisFilter>(scene.MakeCut()).get());
    bag->AddChild(*scene.MakeSpace());
    const QORMathVector axis{scene.Number(), scene.Number(), scene.Number()};
    // Just the first axis of this matrix is random, so the ball may be skewed, flattened or blown
    // up beyond all bounds.
    bag->AddChild(*MakeBag(QOR4x4Matrix(axis, {0, 1, 0}, {0, 0, 1}, {}), MakeBall(0, 0, 0, 1, 0xFF0000FF)));
    Stage stage(seed % 2 ? QORProjectionParallel : QORProjectionPerspective);
    stage.Add(bag);
    stage.GetViewpoint().SetMain3DViewpoint(1);
    // The same scene is drawn in each mode without being built anew, so what one mode leaves
    // behind meets the next.
    for (const int mode : {QORViewFaces, QORViewOutlines, QORViewHiddenLines}) {
      stage.GetSupport().SetViewMode(mode, 1);
      stage.Draw();
    }
    QORMathPoint min, max;
    stage.MeasureBox(*bag, min, max);
    // NaN or infinity in either corner would spoil the distance, so one check covers all six
    // coordinates.
    EXPECT_TRUE(std::isfinite(min.DistanceTo(max)));
  }
}

// A sweep of 100 radians is nearly 16 turns. It must give the very same pixels as a single turn,
// so what goes beyond a full circle may not show, not even at the seam.
TEST(HostileScene, AnArcOfManyTurnsIsACircle) {
  const auto draw = [](double sweep) {
    Stage stage;
    QOR2DViewpoint* const sheet = new QOR2DViewpoint(QORMathPoint2Df(), 1);
    sheet->AddRep(
        QOR2DCustomRep::CreateRep(new QOR2DArcCircleGP(0, 0, 9, 0, sweep, 1), FaceLook(0xFFFFFFFF)));
    stage.GetSupport().AddViewpoint(sheet, 1);
    stage.Draw();
    return stage.GetPixels();
  };
  EXPECT_EQ(draw(100), draw(2 * M_PI));
}

TEST(HostileScene, WhatIsMadeOfNoNumbersIsNeitherDrawnNorHitOnASheet) {
  constexpr float NaN = std::numeric_limits<float>::quiet_NaN(), Far = std::numeric_limits<float>::infinity();
  // Each of the four points has at least one coordinate that is NaN or infinite, so no corner is
  // left from which something could be drawn. The colours are three floats for each point.
  const float points[] = {NaN, 0, 0, NaN, Far, Far, NaN, -Far}, colors[12] = {1, 1, 1};
  const int count = 4;
  const QORMathPoint2Df nowhere(NaN, 0);
  const Held<QORPixelImage> image(new QORPixelImage(3, 3, RGB));
  // All of these are made before the first round starts, and each then gets a stage of its own, so
  // a stray pixel belongs to the type named in the trace.
  for (QORGraphicPrimitive* const gp : std::initializer_list<QORGraphicPrimitive*>{
           new QOR2DLineGP(points, count, 1, 2), new QOR2DMarkerGP(points, count, STAR, 1),
           new QOR2DMarkerGP(points, count, static_cast<QORSymbolType>(33), 1),
           new QOR2DRectangleGP(1, NaN, NaN, 9, 9),
           new QOR2DPolygonGP(points, count, 1, 0, nullptr, nullptr, nullptr),
           new QOR2DPolyPolygonGP(points, &count, 1, 1), new QOR2DQuadStripGP(points, count, colors, 0),
           new QOR2DArcCircleGP(0, 0, NaN, 0, 3, 1), new QOR2DArcCircleGP(NaN, 0, 9, 0, 3, 0),
           new QOR2DPolyBezierGP(points, count), new QOR2DAnnotationTextGP(nowhere, "text", BASELEFT, 0, 0),
           new QOR2DAnnotationTextGP({0, 0}, "text", BASELEFT, NaN, 0),
           new QOR2DImagePixelGP(nowhere, image.get(), 0, 0, 0)}) {
    SCOPED_TRACE(gp->IsA());
    Stage stage;
    QOR2DViewpoint* const sheet = new QOR2DViewpoint(QORMathPoint2Df(), 1);
    sheet->AddRep(QOR2DCustomRep::CreateRep(gp, {0xFF041400, 0xFFFFFFFF}));
    stage.GetSupport().AddViewpoint(sheet, 1);
    stage.Draw();
    // Every pixel must still have the background colour; a single one that differs fails.
    EXPECT_EQ(std::ranges::count(stage.GetPixels(), 0x000000FFu), Stage::Width * Stage::Height);
    // The window reaches a whole picture width from the middle to each side, so it covers all of
    // the sheet that can be seen.
    EXPECT_EQ(
        Pick(stage.GetSupport(), Stage::Width / 2 + 0.1f, Stage::Height / 2 - 0.1f, Stage::Width).Count(), 0);
  }
}
