// What a ball touches, and how faces push it back.

#include <algorithm>
#include <array>
#include <embree3/rtcore.h>
#include <functional>
#include <gtest/gtest.h>
#include <random>

#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "picking/PickSupport.h"
#include "picking/QORCollisionRender.h"
#include "picking/QORPickingContactRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCylinderGP.h"
#include "shapes/QOR3DCylinderRep.h"
#include "support/BoxBodies.h"
#include "support/EnginePrimitives.h"
#include "support/UVCylinder.h"

namespace {

// A fixed seed repeats the same dents and centres in each run. Another call to Roll shifts the
// values that come after it.
std::mt19937 dice(1);
float Roll(float range) {
  return std::uniform_real_distribution<float>(-range, range)(dice);
}

// A ball with dents, of radius 1.
struct Mesh {
  // Rings counts the steps from pole to pole, so there are 41 rows of 60 vertices, 2460 in all.
  static constexpr int Rings = 40, Sides = 60;

  Mesh() {
    for (int ring = 0; ring <= Rings; ++ring)
      for (int side = 0; side < Sides; ++side) {
        const float polar = float(M_PI) * ring / Rings, round = 2 * float(M_PI) * side / Sides;
        // The 60 vertices of a pole stand for one point and must share a radius. Rolled one by one
        // they would tear the ball open there.
        const bool pole = ring == 0 || ring == Rings;
        const float radius = pole ? 1 : 1 + Roll(0.04f);
        vertices.insert(vertices.end(),
                        {radius * std::sin(polar) * std::cos(round),
                         radius * std::sin(polar) * std::sin(round), radius * std::cos(polar)});
      }
    for (int ring = 0; ring < Rings; ++ring)
      for (int side = 0; side < Sides; ++side) {
        // The remainder leads the last side back to the first, so the seam is closed without a
        // second column of vertices.
        const int here = ring * Sides + side, next = ring * Sides + (side + 1) % Sides;
        // At a pole one triangle of the pair would have two corners in the same place. It is left
        // out, because Measure divides by the length of edges and normals. That leaves 2 * 39 * 60
        // = 4680 triangles.
        if (ring > 0) triangles.insert(triangles.end(), {3 * here, 3 * (here + Sides), 3 * next});
        if (ring + 1 < Rings)
          triangles.insert(triangles.end(), {3 * next, 3 * (here + Sides), 3 * (next + Sides)});
      }
  }

  QOR3DRep* MakeRep() const {
    QOR3DCustomRep* const rep =
        ::MakeRep(new QOR3DFaceGP(vertices.data(), static_cast<int>(vertices.size()), nullptr, 0,
                                  triangles.data(), static_cast<int>(triangles.size() / 3), nullptr, 0,
                                  nullptr, nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                  FaceLook(0xFFFFFFFF));
    // Dents reach out to 1.04, so 1.05 encloses the ball. A larger range for Roll in the
    // constructor needs a larger sphere.
    rep->SetBoundingElement(QOR3DBoundingSphere({}, 1.05f));
    return rep;
  }

  std::vector<float> vertices;
  // Offsets into vertices, three to a triangle, and so multiples of 3.
  std::vector<int> triangles;
};

// Embree visits the triangles near a point, nearest bounds first.
class Reference {
 public:
  // Points are placed in the world in double precision and kept. Embree gets float copies, which
  // serve to find candidates, while Measure works on the doubles.
  Reference(const Mesh& mesh, const QOR4x4Matrix& placement) {
    for (size_t i = 0; i < mesh.vertices.size(); i += 3)
      _points.push_back(placement * QORMathPoint(&mesh.vertices[i]));
    // Embree and _points count vertices and not floats, so an offset of 6 becomes index 2.
    for (const int offset : mesh.triangles) _corners.push_back(static_cast<unsigned>(offset) / 3);
    RTCGeometry geometry = rtcNewGeometry(_device, RTC_GEOMETRY_TYPE_TRIANGLE);
    auto* const vertices = static_cast<float*>(
        rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, 12, _points.size()));
    for (size_t i = 0; i < 3 * _points.size(); ++i) vertices[i] = static_cast<float>(_points[i / 3][i % 3]);
    std::ranges::copy(
        _corners, static_cast<unsigned*>(rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0,
                                                                 RTC_FORMAT_UINT3, 12, _corners.size() / 3)));
    // The callback has to be set before the geometry is committed, and the geometry attached
    // before the scene is.
    rtcSetGeometryPointQueryFunction(geometry, Visit);
    rtcCommitGeometry(geometry);
    rtcAttachGeometry(_scene, geometry);
    // The scene holds its own reference once the geometry is attached.
    rtcReleaseGeometry(geometry);
    rtcCommitScene(_scene);
  }
  ~Reference() {
    rtcReleaseScene(_scene);
    rtcReleaseDevice(_device);
  }

  // Starts at 10, which is farther than the mesh from the points asked for here, and lets Visit
  // lower it. A mesh beyond that would be reported as 10 away.
  double GetDistance(const QORMathPoint& point) {
    _query = point;
    _nearest = 10;
    RTCPointQuery query{static_cast<float>(point.x), static_cast<float>(point.y), static_cast<float>(point.z),
                        0, static_cast<float>(_nearest)};
    RTCPointQueryContext context;
    rtcInitPointQueryContext(&context);
    rtcPointQuery(_scene, &query, &context, nullptr, this);
    return _nearest;
  }

 private:
  // Returning true tells Embree that the radius has shrunk, so that it can skip triangles whose
  // bounds lie farther off than the best one so far.
  static bool Visit(RTCPointQueryFunctionArguments* arguments) {
    auto& self = *static_cast<Reference*>(arguments->userPtr);
    const unsigned* const corners = &self._corners[3 * arguments->primID];
    const double distance =
        self.Measure(self._points[corners[0]], self._points[corners[1]], self._points[corners[2]]);
    if (distance >= self._nearest) return false;
    self._nearest = distance;
    arguments->query->radius = static_cast<float>(distance);
    return true;
  }
  // ^ is the cross product and * between vectors the dot product. If the query lies above the
  // triangle, its distance to the plane counts, otherwise that to the nearest edge.
  double Measure(const QORMathPoint& a, const QORMathPoint& b, const QORMathPoint& c) const {
    const QORMathPoint corners[] = {a, b, c};
    const QORMathVector normal = (b - a) ^ (c - a);
    bool inside = true;
    double nearest = 10;
    for (int i = 0; i < 3; ++i) {
      const QORMathVector way = corners[(i + 1) % 3] - corners[i], toQuery = _query - corners[i];
      // The point is over the triangle if it is on the inner side of all three edges. The normal
      // comes from the same corners, so the winding doesn't matter.
      inside = inside && (way ^ toQuery) * normal >= 0;
      // Clamping keeps the foot on the edge: for an edge from (0, 0, 0) to (2, 0, 0) and a query
      // at (3, 1, 0), 6 / 4 = 1.5 becomes 1, the far corner.
      const double position = std::clamp(toQuery * way / way.SquareNorm(), 0., 1.);
      nearest = std::min(nearest, _query.DistanceTo(corners[i] + way * position));
    }
    return inside ? std::abs((_query - a) * normal) / normal.Norm() : nearest;
  }

  // The check for data races doesn't see how it orders threads.
  RTCDevice _device = rtcNewDevice("threads=1");
  // Must be declared after _device, which it is made from: members are initialized in this order.
  RTCScene _scene = rtcNewScene(_device);
  std::vector<QORMathPoint> _points;
  std::vector<unsigned> _corners;
  // GetDistance passes its question to Visit by way of _query and _nearest, so one Reference can
  // answer one query at a time.
  QORMathPoint _query;
  double _nearest = 0;
};

QOR4x4Matrix Scale(double x, double y, double z) {
  return {QORMathVector(x, 0, 0), QORMathVector(0, y, 0), QORMathVector(0, 0, z), QORMathVector()};
}

}  // namespace

TEST(Touch, ABallTouchesAMeshWhereTheMeshIsWithinReach) {
  const Mesh mesh;
  const QOR4x4Matrix turn(QORMathVectorf(0.2f, -0.1f, 0.3f), QORMathVectorf(0.5f, 1, 0.2f), QORMathPointf());
  // The last one makes balls of ellipsoids, and is felt in the frame of the roots all the same.
  for (const QOR4x4Matrix& placement :
       {QOR4x4Matrix(), Scale(-0.5, 0.5, 0.5) * turn, Scale(1, 0.4, 1.3) * turn}) {
    Stage stage;
    stage.Add(MakeBag(placement, mesh.MakeRep()));
    Reference reference(mesh, placement);
    int touched = 0;
    for (int i = 0; i < 400; ++i) {
      const QORMathPoint center(Roll(1.3f), Roll(1.3f), Roll(1.3f));
      const double distance = reference.GetDistance(center);
      // Even rounds stop 0.1 percent short of the mesh. Odd ones reach just past it or five times
      // as far, so the number of hits must be i % 2.
      const double radius = distance * std::array{0.999, 1.001, 0.999, 5.}[i % 4];
      QORPickPathList hits;
      // The pixel is not in the picture.
      QORPickingContactRender render(stage.GetSupport(), -500, 3000, 1, hits, center,
                                     static_cast<float>(radius), QORMathDirectionf());
      render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
      ASSERT_EQ(hits.GetPathCount(), i % 2) << distance;
      if (hits.GetPathCount() == 0) continue;
      ++touched;
      const QORMathPoint point = hits.GetPickPathList()[0]->GetGlobalIntersectionPoint();
      // The point must be as far from the centre as the nearest one, and the next check wants it
      // on the mesh. Together they rule out a hit that is merely within reach.
      EXPECT_NEAR(point.DistanceTo(center), distance, 1e-3 * distance);
      EXPECT_LT(reference.GetDistance(point), 1e-5);
    }
    EXPECT_EQ(touched, 200);
  }
}

TEST(Touch, LinesAndPointsAreFeltAndClippedOnesAreNot) {
  Stage stage;
  // The markers lie at heights 0.5, 0.3 and 0.4, out of order, so that taking the first or the
  // last one would be noticed.
  const float line[] = {-1, 0, 0, 1, 0, 0}, markers[] = {0, 0.5f, 0, 0, 0.3f, 0, 0, 0.4f, 0};
  QOR3DCustomRep* const segment = MakeRep(new QOR3DLineGP(line, 2, 1, QORLineOpen), LineLook(0xFF));
  QOR3DCustomRep* const points = MakeRep(new QOR3DMarkerGP(markers, 3, DOT, 1), LineLook(0xFF));
  stage.Add(MakeBag(Scale(2, 2, 2), segment));
  stage.Add(points);
  const auto touch = [&](const QORMathPoint& center, float radius, QORPickPathList& hits) {
    QORPickingContactRender render(stage.GetSupport(), 0, 0, 1, hits, center, radius, QORMathDirectionf());
    render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  };
  QORPickPathList hits, none;
  // The ball is 0.2 from the line and 0.3, 0.1 and 0.2 from the markers. Two markers are within
  // reach, but the points give one path, for the nearer, second marker, with id 2.
  touch({0, 0.2, 0}, 0.25f, hits);
  ASSERT_EQ(hits.GetPathCount(), 2);
  for (QORPickPath* const hit : hits.GetPickPathList()) {
    const bool isLine = GetLeaf(*hit) == segment;
    // The line is twice as large as its rep has it.
    EXPECT_NEAR(hit->GetDistance(), isLine ? 0.2 : 0.1, 1e-6);
    EXPECT_EQ(hit->GetId(), isLine ? 0 : 2);
    EXPECT_EQ(hit->GetDimension(), isLine ? 1 : 0);
  }
  // The line ends at x = 2, about 0.28 from this centre, though it would pass at 0.2 if it went
  // on.
  touch({2.2, 0.2, 0}, 0.25f, none);
  EXPECT_EQ(none.GetPathCount(), 0);
}

// Walls from x = 0 on, of every kind that has faces.
TEST(Touch, FacesPushABallOut) {
  using Maker = std::function<QOR3DRep*()>;
  // The quad lies in the plane x = 0, and the cylinder runs from x = -2 along its axis to that
  // same plane.
  const float corners[] = {0, -1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1}, base[] = {-2, 0, 0}, axis[] = {2, 0, 0};
  const std::pair<const char*, Maker> walls[] = {
      {"custom",
       [&] {
         const int triangles[] = {0, 3, 6, 0, 6, 9};
         return MakeRep(new QOR3DFaceGP(corners, 12, nullptr, 0, triangles, 2, nullptr, 0, nullptr, nullptr,
                                        0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                        FaceLook(0xFF));
       }},
      {"vertex buffer", [] { return BoxBodies::MakePackedBody(); }},
      {"surfacic", [] { return BoxBodies::MakeSurfacicBody(); }},
      {"cylinder", [&] { return MakeRep(new QOR3DCylinderGP(base, axis, 2, 0.01f), FaceLook(0xFF)); }},
      {"canonical",
       [] {
         // Starts at x = -1 and is 1 deep, so that its far side is the wall at x = 0.
         return QOR3DCanonicalCuboidRep::CreateRep({-1, -1, -1}, {1, 0, 0}, {0, 2, 0}, {0, 0, 2});
       }},
      {"refinable",
       [] {
         // Turns z onto x, x onto y and y onto z, so that an end of the cylinder becomes the wall.
         return MakeBag(
             {QORMathVector(0, 1, 0), QORMathVector(0, 0, 1), QORMathVector(1, 0, 0), QORMathVector()},
             UVCylinder::MakeCylinder());
       }},
      {"engine",
       [&] {
         return VisPrimitiveGroupRep::CreateRep(
             MakeVisPrimitive({corners, corners + 12}, VisDrawType_TriangleFan).release(),
             *Held<VisAttribute>(new VisAttribute));
       }},
  };
  for (const auto& [name, make] : walls) {
    SCOPED_TRACE(name);
    Stage stage;
    // Below two bags that are turned and scaled, and moved: from x to y.
    const QOR4x4Matrix turn(QORMathVector(0, 2, 0), QORMathVector(-2, 0, 0), QORMathVector(0, 0, 2),
                            QORMathVector());
    // The turn applies first, then this. The factors 2 and 0.5 cancel, and (x, y, z) ends up at (3
    // - y, x, z): the wall x = 0 becomes the plane y = 0.
    const QOR4x4Matrix shift(QORMathVector(0.5, 0, 0), QORMathVector(0, 0.5, 0), QORMathVector(0, 0, 0.5),
                             QORMathVector(3, 0, 0));
    const bool isBox = std::string_view(name) == "vertex buffer" || std::string_view(name) == "surfacic";
    QOR3DRep* const wall = make();
    wall->SetBoundingElement(QOR3DBoundingSphere({}, 5));
    QOR3DRep* const rep = MakeBag(shift, MakeBag(turn, wall));
    const double sign = isBox ? -1 : 1;  // the box begins at x = 0, the others end there
    // The box doesn't lie around the origin as the others do. The shift brings the probe to y = 1,
    // z = 1.5 of the wall, away from the edges of the box, whose own forces would disturb the
    // result.
    QORMathVector inPlane = isBox ? QORMathVector(-1, 0, 1.5) : QORMathVector();
    QORCollisionRender probe(stage.GetSupport());
    const QORMathVector center = QORMathVector(3, sign * 0.1, 0) + inPlane;
    probe.SetPositionDevice({QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(0, 0, 1), center});
    probe.SetRangeGainDevice(0.25f, 1);
    rep->Draw(probe, 0);
    QORMathVectorf force;
    EXPECT_GT(probe.GetResultRendering(2, force), 0);
    // The wall is 0.1 away and the range 0.25, so the ball goes 0.15 too deep. Passing 2 to
    // GetResultRendering halves that to 0.075. The sign points out of the wall.
    EXPECT_LT((QORMathVector(force) - QORMathVector(0, sign * 0.075, 0)).Norm(), 1e-5)
        << force.x << " " << force.y << " " << force.z;
    // The bags were not added to the stage, so the test gives back the reference itself, and does
    // so for each wall.
    Held<QOR3DRep>(rep).reset();
  }
}

TEST(Touch, ATubeIsFeltAllRound) {
  Stage stage;
  const float sag = 0.001f;
  const Held<QOR3DRep> tube(QOR3DCylinderRep::CreateRep({-1, 0, 0}, {1, 0, 0}, 1, &sag));
  // 6.3 is just over a full turn, so the steps go all the way round.
  for (double angle = 0; angle < 6.3; angle += 0.05) {
    QORCollisionRender probe(stage.GetSupport());
    probe.SetPositionDevice(QOR4x4Matrix(QORMathVectorf(QORMathVector(0, std::cos(angle), std::sin(angle)))));
    // The range must exceed the sag: the probe sits on the true circle, and the flat facets may
    // lie up to 0.001 inside it.
    probe.SetRangeGainDevice(0.02f, 1);
    tube->Draw(probe, 0);
    QORMathVectorf force;
    EXPECT_GT(probe.GetResultRendering(1, force), 0) << angle;
  }
}

TEST(Touch, SmallThingsBesideAWallDontHideIt) {
  Stage stage;
  // The small squares are about 0.11 from the probe and the wall 0.1, so the wall is the nearest
  // contact although it is added last.
  const Held<QOR3DBagRep> all(MakeBag(QOR4x4Matrix(), MakeSquare(0.1f, 0, 0.05f, 0.001f, 0xFF)));
  for (int i = 0; i < 40; ++i) all->AddChild(*MakeSquare(0.1f, 0, 0.05f, 0.001f, 0xFF));
  all->AddChild(*MakeSquare(0, 0, 0, 2, 0xFF));
  QORCollisionRender probe(stage.GetSupport());
  probe.SetPositionDevice(QOR4x4Matrix(QORMathVectorf(0, 0, 0.1f)));
  probe.SetRangeGainDevice(0.3f, 1);
  all->Draw(probe, 0);
  QORMathVectorf force;
  // There are more things in reach than contacts are kept. The force must still be that of the
  // wall, 0.3 - 0.1 = 0.2, so a full list has to make room for a nearer contact.
  EXPECT_EQ(probe.GetResultRendering(1, force), QORCollisionRender::MaxContacts);
  EXPECT_NEAR(force.z, 0.2, 0.001);
}

TEST(Touch, TheForceInACornerPointsAwayFromBothWalls) {
  Stage stage;
  QOR3DBagRep* const walls = MakeBag(QOR4x4Matrix(), MakeSquare(0, 0, 0, 2, 0xFF));
  // The turn takes the z axis onto x, so the second square stands in the plane x = 0 and meets the
  // first one in the corner.
  walls->AddChild(
      *MakeBag({QORMathVector(0, 0, -1), QORMathVector(0, 1, 0), QORMathVector(1, 0, 0), QORMathVector()},
               MakeSquare(0, 0, 0, 2, 0xFF)));
  const auto feel = [&](const QORMathVector& center, float range) {
    QORCollisionRender probe(stage.GetSupport());
    probe.SetPositionDevice({QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(0, 0, 1), center});
    probe.SetRangeGainDevice(range, 1);
    walls->Draw(probe, 0);
    QORMathVectorf force;
    probe.GetResultRendering(1, force);
    return force;
  };
  // The centre is 0.1 from both walls, so by symmetry x and z must be equal, and nothing pushes
  // along the corner.
  const QORMathVectorf force = feel({0.1, 0, 0.1}, 0.2f);
  EXPECT_NEAR(force.x, force.z, 1e-6);
  EXPECT_GT(force.x, 0.04);
  EXPECT_NEAR(force.y, 0, 1e-6);
  // Both walls are 0.5 away, beyond the range of 0.2, so the force must come back as zero.
  EXPECT_EQ(feel({0.5, 0, 0.5}, 0.2f), QORMathVectorf());
  // In the plane of a wall: along its normal.
  const QORMathVectorf centred = feel({1, 0, 0}, 0.2f);
  EXPECT_NEAR(centred.z, 0.2, 1e-5);
  EXPECT_NEAR(centred.x, 0, 1e-5);
  Held<QOR3DBagRep>(walls).reset();
}
