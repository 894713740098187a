/*
 * Each test builds a small scene on a Stage, lets the driver find the hidden lines, and checks
 * either single pixels or the list of instances that a render has recorded. The helpers at the top
 * make parts of known size, so that the expected pixels follow from the geometry: one unit is 50
 * pixels, and the origin lies in the middle of the picture. Rays and Plot serve the first test,
 * which compares the drawn lines with visibility found by ray tracing. Scenes must be complete,
 * and modes set, before Draw, and pixels are read after it.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <embree3/rtcore.h>
#include <gtest/gtest.h>
#include <map>
#include <numbers>
#include <optional>
#include <random>
#include <vector>

#include "Image/QORPixelImage.h"
#include "System/QORHolder.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "base/QORVizDisplayContext.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "graph/QORRepPath.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRepWithToleranceScale.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLodRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "reps/VisPrimitiveGroupBuilder.h"
#include "shapes/QOR3DCuboidRep.h"
#include "silhouettes/QORHLRCullingRender.h"
#include "silhouettes/QORHLROutputMaker.h"
#include "silhouettes/QORHLRPlaneView.h"
#include "support/Held.h"
#include "support/QORColorMap.h"
#include "support/Stage.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// Opaque black as red, green, blue and alpha. Tests that paint the background white find their
// outlines in this same colour, so there it stands for a line.
constexpr uint32_t Background = 0x000000FF;

// Records what the stage shows.
void Record(Stage& stage, QORHLRCullingRender& render) {
  list<QORViewpoint> viewpoints;
  viewpoints.AppendItem(&stage.GetViewpoint());
  render.Draw(viewpoints, 0, 0);
  stage.GetViewpoint().ResetFilledDisplayList();
}

// The left factor of a product acts first: a part turns about x, then y, then z, and is shifted
// last. The shift is therefore in units of the scene, even behind a Scale: Scale(0.5, 1, 1)
// followed by a shift of 0.5 along x takes a cuboid from -1..1 to 0..1.
QOR4x4Matrix Turn(double x, double y, double z, const QORMathVectorf& shift = {}) {
  return QOR4x4Matrix(QORMathVectorf(static_cast<float>(x), 0, 0), QORMathPointf()) *
         QOR4x4Matrix(QORMathVectorf(0, static_cast<float>(y), 0), QORMathPointf()) *
         QOR4x4Matrix(QORMathVectorf(0, 0, static_cast<float>(z)), QORMathPointf()) * QOR4x4Matrix(shift);
}

QOR4x4Matrix Scale(double x, double y, double z) {
  return QOR4x4Matrix(QORMathVector(x, 0, 0), QORMathVector(0, y, 0), QORMathVector(0, 0, z),
                      QORMathVector());
}

// From -1 to 1, as the next one.
QOR3DRep* MakeCuboid() {
  return QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides | QOR3DCuboidRep::AllEdges);
}

// A cube as a face with lines for its edges.
QOR3DRep* MakeCubeOfPrimitives() {
  std::vector<float> corners;
  for (int corner = 0; corner < 8; ++corner) {
    // Bit number axis of the corner chooses the sign of that coordinate, so corner 5, binary 101,
    // is (1, -1, 1). The strips and the edges below rely on this numbering.
    for (int axis = 0; axis < 3; ++axis) corners.push_back(corner >> axis & 1 ? 1.0f : -1.0f);
  }
  // The indices count floats, not points: 21 is corner 7. The strip of ten runs once round the x
  // axis through corners 0 1 2 3 6 7 4 5 0 1, which makes four sides, and the two strips of four
  // close the ends at x = -1 and x = 1.
  const int strips[] = {0, 3, 6, 9, 18, 21, 12, 15, 0, 3, 6, 18, 0, 12, 3, 9, 15, 21}, lengths[] = {10, 4, 4};
  QOR3DCustomRep* const rep =
      MakeRep(new QOR3DFaceGP(corners.data(), 24, nullptr, 0, nullptr, 0, strips, 3, lengths, nullptr, 0,
                              nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
              FaceLook(0x808080FF));
  for (int corner = 0; corner < 8; ++corner) {
    for (int axis = 0; axis < 3; ++axis) {
      // Setting a bit leads to the neighbour along that axis. Where the bit is set already the
      // result is the corner itself and is skipped, so that each of the 12 edges comes up once,
      // from its lower end.
      const int other = corner | 1 << axis;
      if (other == corner) continue;
      std::vector<float> ends(&corners[3 * corner], &corners[3 * corner] + 3);
      ends.insert(ends.end(), &corners[3 * other], &corners[3 * other] + 3);
      rep->AddGP(new QOR3DLineGP(ends.data(), 2, QORCopyPoints, QORLineSegments), LineLook(0xFFFFFFFF));
    }
  }
  return rep;
}

// Rays towards the eye.
class Rays {
 public:
  // Three points in a row make one triangle, and none are shared. Their number has to be a
  // multiple of three, as the loop writes one index for each point into a buffer made for count /
  // 3 triangles.
  explicit Rays(const std::vector<QORMathPoint>& triangles) : _device(rtcNewDevice("threads=1")) {
    _scene = rtcNewScene(_device);
    const RTCGeometry mesh = rtcNewGeometry(_device, RTC_GEOMETRY_TYPE_TRIANGLE);
    const unsigned count = static_cast<unsigned>(triangles.size());
    auto* const vertices = static_cast<float*>(rtcSetNewGeometryBuffer(
        mesh, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, 3 * sizeof(float), count));
    auto* const indices = static_cast<unsigned*>(rtcSetNewGeometryBuffer(
        mesh, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 3 * sizeof(unsigned), count / 3));
    for (unsigned i = 0; i < count; ++i) {
      for (int axis = 0; axis < 3; ++axis) vertices[3 * i + axis] = static_cast<float>(triangles[i][axis]);
      indices[i] = i;
    }
    rtcCommitGeometry(mesh);
    // The scene holds its own reference from here on, so the one from rtcNewGeometry can be given
    // back.
    rtcAttachGeometry(_scene, mesh);
    rtcReleaseGeometry(mesh);
    // Robust traversal keeps rays from slipping through between triangles that share an edge. The
    // flag has to be set before the commit, which builds the search structure.
    rtcSetSceneFlags(_scene, RTC_SCENE_FLAG_ROBUST);
    rtcCommitScene(_scene);
  }
  // The destructor gives both handles back, and a copy would do so a second time.
  Rays(const Rays&) = delete;
  ~Rays() {
    rtcReleaseScene(_scene);
    rtcReleaseDevice(_device);
  }

  // Unless something lies between the two, nearer to the eye than this part of the way.
  bool IsSeen(const QORMathPoint& point, const QORMathPoint& eye, float part) const {
    RTCRay ray{};
    const QORMathVector way = eye - point;
    ray.org_x = static_cast<float>(point.x), ray.org_y = static_cast<float>(point.y);
    ray.org_z = static_cast<float>(point.z);
    ray.dir_x = static_cast<float>(way.x), ray.dir_y = static_cast<float>(way.y);
    ray.dir_z = static_cast<float>(way.z);
    // The direction is not normalized, so distances along the ray are parts of the way: 0 is the
    // point and 1 the eye. Starting at part skips the surfaces on which the point itself lies.
    // With 1e-4 and an eye 10 units away, that is the first 0.001 units.
    ray.tnear = part, ray.tfar = 1, ray.mask = ~0u;
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    rtcOccluded1(_scene, &context, &ray);
    // On a hit, rtcOccluded1 sets tfar to minus infinity, otherwise it stays 1.
    return ray.tfar > 0;
  }

 private:
  RTCDevice _device;
  RTCScene _scene;
};

// What is drawn, as points in pixels from the middle of the picture.
class Plot {
 public:
  void Add(double x, double y) {
    if (std::abs(x) < Stage::Width / 2 && std::abs(y) < Stage::Height / 2)
      _cells[GetCell(x, y)].push_back({x, y});
  }
  size_t GetSize() const {
    size_t size = 0;
    for (const auto& [cell, points] : _cells) size += points.size();
    return size;
  }
  // The largest distance of a point from the nearest one of the other plot. Points at the border don't count.
  double GetDistance(const Plot& other) const {
    double largest = 0;
    for (const auto& [cell, points] : _cells) {
      for (const QORMathPoint2D& point : points) {
        // Add drops what lies outside the picture, so a point this close to the border may have
        // lost its partner in the other plot.
        if (std::abs(point.x) > Stage::Width / 2 - 3 || std::abs(point.y) > Stage::Height / 2 - 3) continue;
        // The cells are one pixel wide, and looking three of them to each side finds whatever lies
        // within 3 pixels. If there is nothing in them the result stays 10, which is beyond the
        // limits of the test. An empty plot, on the other hand, has the distance 0 from any other.
        double nearest = 10;
        for (int dx = -3; dx <= 3; ++dx) {
          for (int dy = -3; dy <= 3; ++dy) {
            const auto near = other._cells.find(GetCell(point.x + dx, point.y + dy));
            if (near == other._cells.end()) continue;
            for (const QORMathPoint2D& mark : near->second)
              nearest = std::min(nearest, point.DistanceTo(mark));
          }
        }
        largest = std::max(largest, nearest);
      }
    }
    return largest;
  }

 private:
  static std::pair<int, int> GetCell(double x, double y) {
    // Rounding down keeps the cells equally wide on both sides of zero. A plain cast would put
    // -0.5 and 0.5 into the same cell.
    return {static_cast<int>(std::floor(x)), static_cast<int>(std::floor(y))};
  }

  std::map<std::pair<int, int>, std::vector<QORMathPoint2D>> _cells;
};

TEST(HiddenLines, InAnAssemblyLinesEndWhereRaysSaySo) {
  const QORMathPoint eye(0, 0, 10);
  Stage stage(QORProjectionPerspective);
  std::vector<QORMathPoint> triangles;
  std::vector<std::pair<QORMathPoint, QORMathPoint>> edges;
  // The fixed seed gives the same boxes in each run of a build, so that a failure can be repeated.
  std::mt19937 random(7);
  const auto pick = [&](double low, double high) {
    return low + (high - low) * static_cast<double>(random()) / static_cast<double>(random.max());
  };
  for (int box = 0; box < 40; ++box) {
    // No box comes near the eye at z = 10: the centre lies at most at 2, and half a diagonal is at
    // most 0.5 * sqrt(3), about 0.87.
    const QORMathVectorf shift(static_cast<float>(pick(-1.5, 1.5)), static_cast<float>(pick(-1, 1)),
                               static_cast<float>(pick(-3, 2)));
    const QOR4x4Matrix placement = Scale(pick(0.05, 0.5), pick(0.05, 0.5), pick(0.05, 0.5)) *
                                   Turn(pick(0, 3), pick(0, 3), pick(0, 3), shift);
    stage.Add(MakeBag(placement, MakeCuboid()));
    const auto getCorner = [&](int corner) {
      return placement * QORMathPoint(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
    };
    for (int axis = 0; axis < 3; ++axis) {
      // The bits of the two other axes, for corners numbered by the signs of their coordinates.
      // For axis 1 these are u = 4 and v = 1.
      const int u = 1 << (axis + 1) % 3, v = 1 << (axis + 2) % 3;
      for (const int side : {0, 1 << axis}) {
        // Two triangles that share the diagonal from side to side | u | v. Opposite sides run
        // round in the same sense, which does not matter here, as the rays ask for any hit from
        // either side.
        for (const int corner : {side, side | u, side | u | v, side, side | u | v, side | v})
          triangles.push_back(getCorner(corner));
      }
      // The four edges along this axis start at the corners whose bit for it is clear, which gives
      // 12 for a box.
      for (const int corner : {0, u, v, u | v})
        edges.emplace_back(getCorner(corner), getCorner(corner | 1 << axis));
    }
  }
  const Rays rays(triangles);
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  stage.Draw();

  // Both are parts of the way to the eye. At a distance of 10 units, Touching is 0.001 units, just
  // enough to leave the edge's own sides, and Pixel is 0.02 units, or one pixel.
  constexpr float Touching = 1e-4f, Pixel = 2e-3f;
  Plot byRays, atMost, drawn;
  for (const auto& [from, to] : edges) {
    // About ten samples for each pixel of an edge at z = 0. Nearer edges are magnified by at most
    // 10 / 7.1, which leaves about seven.
    const int count = 2 + static_cast<int>(from.DistanceTo(to) * 10 * Stage::PixelsPerUnit);
    for (int i = 0; i < count; ++i) {
      // The samples lie in the middle of equal pieces, so the ends, where several edges meet, are
      // left out.
      const QORMathPoint point = from + (to - from) * ((i + 0.5) / count);
      // The perspective as seen from the eye on the z axis: 50 pixels for a unit at z = 0, and 500
      // / 8 = 62.5 at z = 2.
      const double scale = eye.z * Stage::PixelsPerUnit / (eye.z - point.z);
      // The strict plot holds what has to be drawn, the generous one what may be drawn. The latter
      // also takes points whose cover lies within about a pixel of them, where a picture cannot
      // tell whether the line has ended.
      if (rays.IsSeen(point, eye, Touching)) byRays.Add(point.x * scale, point.y * scale);
      if (rays.IsSeen(point, eye, Pixel)) atMost.Add(point.x * scale, point.y * scale);
    }
  }
  // Pixels count from the top left corner, the plots from the middle with y upwards, so the centre
  // of row 0 lies at Height / 2 - 0.5. Faces keep the colour of the background in this mode, and
  // whatever differs from it is a line.
  for (int y = 0; y < Stage::Height; ++y) {
    for (int x = 0; x < Stage::Width; ++x)
      if (stage.At(x, y) != Background) drawn.Add(x + 0.5 - Stage::Width / 2, Stage::Height / 2 - y - 0.5);
  }
  // With few or no points the distance below would be small for no good reason.
  EXPECT_GT(byRays.GetSize(), 20000u);
  // The two directions find different errors: the first one lines that are not drawn, the second
  // one lines that should be hidden or lie elsewhere.
  EXPECT_LE(byRays.GetDistance(drawn), 2);
  EXPECT_LE(drawn.GetDistance(atMost), 2);
}

// Takes over the references.
QOR3DRep* Below(QORVisFilter* filter, std::initializer_list<QOR3DRep*> children) {
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  // The bag gets the filter before the caller's reference is given up, so callers must not use the
  // filter after this.
  bag->AddFilter(filter);
  filter->Release();
  for (QOR3DRep* const child : children) bag->AddChild(*child);
  return bag;
}

// Keeps what lies to the left.
QORVisFilter* CutAt(float x) {
  // The normal points to the side that is kept.
  const float point[] = {x, 0, 0}, normal[] = {-1, 0, 0};
  return QORVisClippingFilter::Create(1, point, normal, nullptr, nullptr, VisClipPlaneDesc::CutsAllLines);
}

TEST(HiddenLines, InstancesAreRecordedOnceWithWhatCutsThem) {
  Stage stage;
  QOR3DRep* const cube = MakeCuboid();
  const auto place = [&](float x, QOR3DRep* rep) { return MakeBag(Turn(0, 0, 0, {x, 0, 0}), rep); };
  // The first three places count as one, since 1e-8 is too small a shift to make another, while
  // 1e-3 gives a second instance. Of the cut parts below, the one at 1.5 reaches from 0.5 to 2.5,
  // lies wholly beyond the cut at 0 and is not recorded. That leaves two more, four in all.
  for (const float x : {0.0f, 0.0f, 1e-8f, 1e-3f}) stage.Add(place(x, cube));
  // The inner plane takes nothing away, and must not end the cut around it.
  stage.Add(Below(CutAt(0), {Below(CutAt(50), {MakeCuboid()}), MakeCuboid(), place(1.5f, MakeCuboid())}));
  QORHLRCullingRender render(stage.GetSupport());
  Record(stage, render);
  QORHLRDisplayList& instances = *render.GetHLRDisplayList();
  ASSERT_EQ(instances.NbInstances(), 4);
  // The first two are the uncut cubes. The others have one plane each, even the one below both
  // filters, as the plane at 50 does not touch it and is not listed.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(instances.GetInstanceClippingVolume(i).size(), i < 2 ? 0u : 1u);
  // The cuts end with the bags that bring them, and none may stay open after the recording.
  EXPECT_FALSE(instances.IsClipping());
  EXPECT_EQ(instances.GetNbViews(), 1u);

  // The copy has to keep its instances while the original is emptied and filled again, which the
  // last check shows.
  const QORHLRDisplayList copy = instances;
  render.ReleasePendingElements();
  // One that was removed may come again.
  for (int i = 0; i < 2; ++i) {
    // The list has been emptied, so the cube is number 0 again. In the second round it would be
    // taken for a double if removing it left a trace in what is known to be recorded.
    render.AddPlainPart(*cube);
    ASSERT_EQ(instances.NbInstances(), 1);
    instances.RemoveInstance(0);
  }
  EXPECT_EQ(instances.NbInstances(), 0);
  EXPECT_EQ(copy.GetInstanceRep(0), cube);
}

// Of a bag that stands for one object, the first part does so.
TEST(HiddenLines, AnObjectIsOneInstanceUnderItsIdentifier) {
  constexpr unsigned char ClippedObject = 2;
  Stage stage;
  QOR3DSemanticBagRep* const bag = QOR3DSemanticBagRep::CreateRep(ClippedObject);
  QORModelIdentificator id(4711);
  bag->SetNewId(id);
  for (int i = 0; i < 3; ++i) bag->AddChild(*MakeCuboid());
  QOR3DBagRepWithToleranceScale* const scaled = QOR3DBagRepWithToleranceScale::CreateRep();
  scaled->SetToleranceScale(0.1f);
  scaled->AddChild(*MakeCuboid());
  stage.Add(bag);
  stage.Add(scaled);
  QORHLRCullingRender render(stage.GetSupport());
  Record(stage, render);
  const QORHLRDisplayList& instances = *render.GetHLRDisplayList();
  ASSERT_EQ(instances.NbInstances(), 2);
  EXPECT_EQ(instances.GetInstanceModelId(0)->GetIntId(), 4711);
  EXPECT_EQ(instances.GetInstanceModelId(1), nullptr);
  // A scale set on one bag within the scene is found again as that of the scene.
  EXPECT_FLOAT_EQ(render.GetSceneToleranceScale(), 0.1f);
}

// Most parts are recorded without their own Draw, which another class of render always calls.
TEST(HiddenLines, PlainPartsBecomeTheSameInstances) {
  // Nothing is overridden: being of another type is enough to send each part through its own Draw.
  struct Usual : QORHLRCullingRender {
    using QORHLRCullingRender::QORHLRCullingRender;
  };
  Stage stage;
  QOR3DBagRep* const scene = MakeBag(Turn(0.5, 0.6, 0.2), MakeCubeOfPrimitives());
  QOR3DRep* const shared = MakeSquare(0, 0, 0, 0.5f, 0xFF0000FF);
  // The last two lie in the same place and must not become two instances on either way.
  for (const float x : {0.5f, 1.0f, 1.0f}) scene->AddChild(MakeBag(Turn(0, 0, 0, {x, 0, 0}), shared));
  const float points[] = {0, 0, 0, 1, 0, 0};
  scene->AddChild(MakeRep(new QOR3DLineGP(points, 2, QORCopyPoints, QORLineOpen), LineLook(0x00FF00FF)));
  scene->AddChild(MakeRep(new QOR3DMarkerGP(points, 2, FULLSQUARE, QORCopyPoints), {0xFF040400, 0x0000FFFF}));
  // Both renders have to pass over a part that is not shown, or their numbers would differ from 5.
  QOR3DRep* const hidden = MakeSquare(0, 0, 0, 0.5f, 0xFF0000FF);
  hidden->SetShowMode(1, 0);
  scene->AddChild(hidden);
  QOR3DBagRep* const colored = MakeBag(Turn(0, 0, 0), MakeSquare(0, 0.5f, 0, 0.5f, 0xFF0000FF));
  colored->SetGraphicAttributeSet(FaceLook(0x123456FF));
  colored->SetInheritanceMode(QORInheritColor);
  scene->AddChild(colored);
  stage.Add(scene);
  QORHLRCullingRender quick(stage.GetSupport());
  Usual usual(stage.GetSupport());
  Record(stage, quick);
  Record(stage, usual);
  const QORHLRDisplayList &a = *quick.GetHLRDisplayList(), &b = *usual.GetHLRDisplayList();
  ASSERT_EQ(a.NbInstances(), 5);
  ASSERT_EQ(b.NbInstances(), 5);
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(a.GetInstanceRep(i), b.GetInstanceRep(i));
    EXPECT_EQ(a.GetInstanceAttribute(i), b.GetInstanceAttribute(i));
    EXPECT_EQ(a.GetInstanceGasInheritanceMode(i), b.GetInstanceGasInheritanceMode(i));
    // All 16 elements must be equal without a tolerance, so both ways have to multiply the
    // matrices alike.
    EXPECT_TRUE(std::equal(a.GetInstancePosition(i).GetElements(),
                           a.GetInstancePosition(i).GetElements() + 16,
                           b.GetInstancePosition(i).GetElements()));
  }
}

TEST(HiddenLines, ShowPartsWithoutTheirFaces) {
  constexpr uint32_t Green = 0x00FF00FF, Blue = 0x0000FFFF, Paper = 0xFFFFFFFF;
  // The square reaches from 50 to 150 across and from 25 to 125 down. The line at y = 0.5 lies in
  // row 75 - 25 = 50 and sticks out on both sides, so that it shows at 40 and is hidden at 100.
  // The symbol lies in row 100, wholly behind the square.
  const float behind[] = {-1.5f, 0.5f, -3, 1.5f, 0.5f, -3}, center[] = {0, -0.5f, -3};
  for (const bool isMain : {true, false}) {
    Stage stage;
    QORSupport& support = stage.GetSupport();
    stage.GetViewpoint().SetMain3DViewpoint(isMain);
    support.SetBackgroundColor(1, 1, 1);
    support.SetViewMode(QORViewHiddenLines, 1);
    QOR3DRep* const square = MakeSquare(0, 0, 0, 1, 0xFF0000FF);
    stage.Add(square);
    stage.Add(MakeRep(new QOR3DLineGP(behind, 2, QORCopyPoints, QORLineOpen), LineLook(Green)));
    stage.Add(MakeRep(new QOR3DMarkerGP(center, 1, FULLSQUARE, 1), LineLook(Blue)));
    // A line may fall on the row above or below the expected one. White is the largest value, so
    // the smallest of three rows is the line if there is one.
    const auto look = [&](int x, int y) {
      return std::min({stage.At(x, y - 1), stage.At(x, y), stage.At(x, y + 1)});
    };
    stage.Draw();
    EXPECT_EQ(look(40, 50), Green);
    EXPECT_EQ(look(100, 50), Paper);
    EXPECT_EQ(look(100, 100), Paper) << "a symbol shines through";
    EXPECT_EQ(look(100, 25), 0x000000FFu) << "no outline";
    if (isMain) {
      support.ActivateGridPlane(1, {0, 0, 1}, {1, 0, 0});
      stage.Draw();
      // This row lies within the square, where a grid behind it would change some of the pixels.
      for (int x = 60; x < 140; ++x)
        EXPECT_EQ(stage.At(x, 80), stage.At(60, 80)) << "the grid shines through";
      support.ActivateGridPlane(0, {0, 0, 1}, {1, 0, 0});
      // Stretching y by two takes the line from 0.5 to 1, from row 50 to row 25.
      stage.GetViewpoint().SetWorldScale(QORMathVector(1, 2, 1));
      stage.Draw();
      EXPECT_EQ(look(40, 25), Green);
      stage.GetViewpoint().SetWorldScale(QORMathVector(1, 1, 1));
    }
    square->SetHighlightMode(1, 0);
    stage.Draw();
    EXPECT_NE(look(100, 75), Paper) << "what is selected lights up";
  }
}

// Whatever the lines look at beside their pixels.
TEST(HiddenLines, AreTheSameInTilesOfAPicture) {
  constexpr int Size = 25;
  for (const int mode : {int{QORViewHiddenLines}, QORViewFaces | QORViewOutlines}) {
    Stage stage(QORProjectionPerspective);
    QORSupport& support = stage.GetSupport();
    support.SetViewMode(mode, 1);
    // Four columns and three rows of balls whose spacing is less than their radius, at five
    // depths, so that many outlines end on other balls and some do so near the border of a tile.
    for (int i = 0; i < 12; ++i)
      stage.Add(MakeBall(0.3f * static_cast<float>(i % 4) - 0.5f, 0.4f * static_cast<float>(i / 4) - 0.5f,
                         0.2f * static_cast<float>(i % 5), 0.5f, 0xFF0000FF));
    stage.Draw();
    int differences = 0;
    support.SetWidthAndHeight(Size, Size);
    for (int y = 0; y < Stage::Height; y += Size) {
      for (int x = 0; x < Stage::Width; x += Size) {
        // The viewport keeps the size of the whole picture and is moved so that the tile shows its
        // own part of it. Any difference then comes from what a line reads beyond the tile's
        // border.
        stage.GetViewpoint().SetGLViewport(-x, -y, Stage::Width, Stage::Height);
        support.Draw();
        const QORHolder<QORPixelImage> tile(support.GrabPixelImage(0, 0, Size, Size, nullptr, 0));
        for (int i = 0; i < Size * Size; ++i) {
          const unsigned char* const pixel = tile->GetPixelsToRead() + 4 * i;
          // Rows of the tile and its y count from the bottom, those of the stage from the top:
          // pixel 0 of the first tile belongs to the last row.
          const uint32_t whole = stage.At(x + i % Size, Stage::Height - 1 - y - i / Size);
          // Only the red byte is compared.
          differences += pixel[0] != whole >> 24;
        }
      }
    }
    EXPECT_EQ(differences, 0) << mode;
  }
}

// A computation that the application brings along.
template <class View>
class OwnComputation final : public QORProtocolHLRPlaneView {
 public:
  static QORVizBaseCodeExtension* Create() { return new OwnComputation; }
  QORVizBaseCodeExtensionID* GetID() const override { return GetProtocolID(); }
  QORHLRPlaneView* GetPlaneView() override { return new View; }
};

TEST(HiddenLines, AreThoseThatAnApplicationFinds) {
  struct View final : QORHLRPlaneView {
    void DoComputeHLR() override {
      // A line of 150 pixels along the top of the square, and nothing for its other sides.
      float ends[] = {-1.5f, 1, 0, 1.5f, 1, 0};
      _outputMaker->StartNewResult();
      _outputMaker->CreateOutputVectors(0, 2, ends, LineLook(0x00FF00FF), QORLineOpen, TessNone);
      _outputMaker->StopCurrentResult();
    }
  };
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  stage.Add(MakeSquare(0, 0, 0, 1, 0xFF0000FF));
  for (const bool hasOwn : {true, false}) {
    // The computation is on offer for as long as this object lives. It ends with each round, so
    // the second one, on the same stage, has to return to the driver's own outlines.
    std::optional<QORVizBaseCodeExtensionID> own;
    if (hasOwn)
      own.emplace("OwnComputation", "QORRep", QORProtocolHLRPlaneView::Protocol,
                  OwnComputation<View>::Create);
    stage.Draw();
    EXPECT_EQ(std::ranges::count(stage.GetPixels(), 0x00FF00FFu) > 100, hasOwn);
    // This pixel lies on the left side of the square, which the application's computation does not
    // draw.
    EXPECT_EQ(stage.At(50, 75) == Background, hasOwn) << "the driver's own outline";
  }
}

TEST(HiddenLines, ALevelOfDetailThatAnApplicationCannotReadShowsInEachFrame) {
  struct View final : QORHLRPlaneView {
    void DoComputeHLR() override { _outputMaker->AddNonHandledRep(0); }
  };
  const QORVizBaseCodeExtensionID own("OwnComputation", "QORRep", QORProtocolHLRPlaneView::Protocol,
                                      OwnComputation<View>::Create);
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  QOR3DLodRep* const levels = QOR3DLodRep::CreateRep();
  levels->AddLod(MakeSquare(0, 0, 0, 1, 0xFF0000FF), 0);
  stage.Add(levels);
  // One frame would not do, as later ones may build on what the first has left behind.
  for (int frame = 0; frame < 3; ++frame) {
    stage.Draw();
    EXPECT_NE(stage.At(50, 75), Background) << frame;
  }
}

// A little behind it, whose outline covers the same pixels.
TEST(HiddenLines, OfTwoOutlinesTheNearerOneShows) {
  constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF;
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  // The view is parallel and the two differ only in depth, so each pixel of the green outline has
  // a red one in front of it.
  for (const auto& [z, color] : {std::pair(0.f, Red), {-0.1f, Green}}) {
    QOR3DRep* const cuboid = QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides);
    cuboid->SetGraphicAttributeSet(FaceLook(color));
    cuboid->SetInheritanceMode(QORInheritColor);
    stage.Add(MakeBag(Scale(0.6, 0.6, 0.6) * Turn(0.6, 0.5, 0.4, QORMathVectorf(0, 0, z)), cuboid));
  }
  stage.Draw();
  EXPECT_GT(std::ranges::count(stage.GetPixels(), Red), 200);
  EXPECT_EQ(std::ranges::count(stage.GetPixels(), Green), 0);
}

// A near plane that is very near leaves little between the depths of the two.
TEST(HiddenLines, APartHasAnOutlineBeforeAnotherOne) {
  Stage stage(QORProjectionPerspective);
  QOR3DViewpoint& viewpoint = stage.GetViewpoint();
  viewpoint.SetMain3DViewpoint(1);
  viewpoint.SetClippingMode(3);
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  // The smaller triangle lies half a unit nearer and within the larger one as seen from the eye,
  // so all of its outline is drawn in front of another face.
  for (const float size : {1.f, 0.5f}) {
    const float z = -size;
    VisPrimitiveGroupBuilder triangle;
    triangle.AddComponent(VisVertexComponent_Position,
                          triangle.MakeBuffer(std::vector{-size, -size, z, size, -size, z, 0.f, size, z}), 3,
                          3, VisDataType_Float);
    triangle.SetAttribute(VisAttributeID_ElementKind, QORTypeVolume);
    stage.Add(triangle.CreateRep(VisDrawType_Triangles));
  }
  // At distances of 10.5 and 11, depths from 0 to 1 differ by about near * (1 / 10.5 - 1 / 11).
  // That is 0.004 for a near plane at 1, but only 4e-7 for one at 1e-4, a few steps of a depth
  // buffer of 24 bits.
  const auto countLines = [&](float nearPlane) {
    viewpoint.SetClippingValue(nearPlane, 100);
    viewpoint.SetBoundedNear(nearPlane);
    stage.Draw();
    return std::ranges::count_if(stage.GetPixels(), [](uint32_t color) { return color != Background; });
  };
  const auto count = countLines(1);
  EXPECT_GT(count, 300);
  EXPECT_EQ(countLines(1e-4f), count);
}

// A round part may be as narrow there, and lets its outline show.
TEST(HiddenLines, NarrowBoardsHideWhatLiesBelow) {
  constexpr uint32_t Red = 0xFF0000FF;
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  // The view is only about 12 degrees above the plane of the boards, so the top of each one is
  // about one pixel high in the picture.
  stage.GetViewpoint().Set(QORMathPoint(-3, -9, 2), {0.3f, 0.9f, -0.2f}, {0, 0, 1});
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  constexpr float Width = 0.1f;
  for (int i = -10; i <= 10; ++i) {
    const float y = Width * static_cast<float>(i);
    // Each board is as wide as the distance to the next, so they touch without a gap.
    stage.Add(MakeBag(Scale(1, Width / 2, 0.01) * QOR4x4Matrix(QORMathVectorf(0, y, 0)),
                      QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides)));
    // The lines run 0.001 below the undersides. Their spacing is 0.08 against 0.1 for the boards,
    // so they lie under different parts of them, the joints included.
    const float ends[] = {-0.9f, 0.8f * y, -0.011f, 0.9f, 0.8f * y, -0.011f};
    stage.Add(MakeRep(new QOR3DLineGP(ends, 2, QORCopyArrays, QORLineOpen), LineLook(Red)));
  }
  stage.Draw();
  EXPECT_EQ(std::ranges::count(stage.GetPixels(), Red), 0);
}

// The number of sides is a multiple of four, so that two lie as those of a cuboid. It may be a cone.
QOR3DRep* MakeRod(int sides, float top, double width = 1) {
  // The distance of the flat sides from the axis is width, so the corners have to lie further out.
  // With four sides the radius is 1.41 and the corners lie at (±1, ±1). Starting half a step round
  // puts the middle of one side at angle 0.
  const double radius = width / std::cos(std::numbers::pi / sides);
  std::vector<float> corners;
  std::vector<int> strip;
  // The first pair of corners is repeated at the end to close the ring, as points of its own. The
  // ends of the rod stay open. For 16 sides that makes 34 points.
  for (int i = 0; i <= sides; ++i) {
    const double angle = std::numbers::pi * (2 * i + 1) / sides;
    for (const float y : {-1.f, 1.f}) {
      const double reach = y > 0 ? top * radius : radius;
      // The index is taken before the point is added, and counts floats.
      strip.push_back(static_cast<int>(corners.size()));
      corners.insert(corners.end(), {static_cast<float>(reach * std::cos(angle)), y,
                                     static_cast<float>(reach * std::sin(angle))});
    }
  }
  const int length = static_cast<int>(strip.size());
  QOR3DCustomRep* const rod = QOR3DCustomRep::CreateRep(
      new QOR3DFaceGP(corners.data(), 3 * length, nullptr, 0, nullptr, 0, strip.data(), 1, &length, nullptr,
                      0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr),
      FaceLook(0xFFFFFFFF));
  // The sphere has to hold the furthest corner. With 12 sides that is sqrt(1 + 1.035 * 1.035),
  // about 1.44, for a width of 1. With only four it would be 1.73, too far for this radius.
  rod->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1.5f));
  return rod;
}

// The far end of that side is the silhouette, but the front may cover the same pixels. Parts that lean are
// much deeper than their sides.
TEST(HiddenLines, ASideThatIsHardlySeenLeavesTheFrontItsOutline) {
  constexpr uint32_t Red = 0xFF0000FF;
  // A cuboid's side is 60 pixels deep here, so a turn of 0.015 shows 0.9 pixels of it and one of
  // 0.005 only 0.3. The shifts move that sliver across the borders of the pixels.
  for (const auto& [sides, top] : {std::pair(4, 1.f), {12, 1.f}, {32, 1.f}, {24, 0.2f}})
    for (const double turn : {-0.015, -0.005, 0.005, 0.015})
      for (const float shift : {0.f, 0.2f, 0.4f, 0.6f, 0.8f}) {
        Stage stage;
        stage.GetViewpoint().SetMain3DViewpoint(1);
        stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
        const bool isRod = sides > 4;
        QOR3DRep* const part =
            isRod ? MakeRod(sides, top) : QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides);
        part->SetGraphicAttributeSet(FaceLook(Red));
        part->SetInheritanceMode(QORInheritColor);
        const QORMathVectorf way(shift / Stage::PixelsPerUnit, 0, 0);
        stage.Add(MakeBag(Scale(0.6, 0.6, 0.6) * Turn(isRod ? 0.5 : 0, 0, 0, way) * Turn(0, turn, 0), part));
        stage.Draw();
        // Half the width in the middle row. A cone has the mean of its two radii there: 30 * (1 +
        // 0.2) / 2 = 18 pixels, against 30 for a straight rod or the cuboid.
        const int reach = static_cast<int>(15 * (1 + top));
        for (const int x : {100 - reach, 100 + reach})
          EXPECT_EQ(std::max({stage.At(x - 1, 75), stage.At(x, 75), stage.At(x + 1, 75)}), Red)
              << sides << " sides, " << x << " turned by " << turn << " and moved by " << shift;
      }
}

// As some exporters write them. Seen edge-on, it belongs to the front as well as to the back.
TEST(HiddenLines, ATopThatRunsTheOtherWayRoundHasItsOutline) {
  std::vector<float> corners;
  for (int corner = 0; corner < 8; ++corner) {
    for (int axis = 0; axis < 3; ++axis) corners.push_back(corner >> axis & 1 ? 0.6f : -0.6f);
  }
  // Indices count floats again. The fourth fan, corners 2 3 7 6 at the top, runs so that its
  // normal points into the cube, while those of the other five point outwards.
  const int fans[] = {0, 12, 18, 6, 3, 9, 21, 15, 0, 3, 15, 12, 6, 9, 21, 18, 0, 6, 9, 3, 12, 15, 21, 18},
            lengths[] = {4, 4, 4, 4, 4, 4};
  for (const float shift : {0.f, 0.4f, 0.8f}) {
    Stage stage;
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
    stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(0, shift / Stage::PixelsPerUnit, 0)),
                      MakeRep(new QOR3DFaceGP(corners.data(), 24, nullptr, 0, nullptr, 0, nullptr, 0, nullptr,
                                              fans, 6, lengths, nullptr, 0, QORCopyArrays, nullptr, nullptr),
                              FaceLook(0xFF0000FF))));
    stage.Draw();
    // The top lies at 0.6, which is row 45, and the shift raises it by less than a pixel.
    EXPECT_NE(std::max({stage.At(100, 44), stage.At(100, 45), stage.At(100, 46)}), Background) << shift;
  }
}

// As on paper, where a line has many pixels. That of what they hide may be covered by them.
TEST(HiddenLines, WideOutlinesOfRoundPartsHaveTheirWidth) {
  constexpr int Width = 8, Radius = Stage::PixelsPerUnit;
  uint16_t pixels[55], visible[55] = {};
  float millimetres[55] = {};
  std::ranges::fill(pixels, uint16_t{Width});
  const Held<QORVizDisplayContext> context(new QORVizDisplayContext);
  context->SetThicknessTable(pixels, millimetres, visible);
  for (const int mode : {int{QORViewHiddenLines}, QORViewFaces | QORViewOutlines}) {
    Stage stage;
    stage.GetSupport().SetDisplayContext(context.get());
    stage.GetSupport().SetBackgroundColor(1, 1, 1);
    stage.GetSupport().SetViewMode(mode, 1);
    for (const float radius : {1.f, 0.94f}) stage.Add(MakeBall(0, 0, 0, radius, 0xFF0000FF));
    stage.Draw();
    // Taken just outside the ball's radius, where the outline must still reach. The steps below
    // count the pixels of this colour.
    const uint32_t line = stage.At(Stage::Width / 2 + Radius + 1, Stage::Height / 2);
    ASSERT_NE(line, 0xFFFFFFFFu);
    // Directions 15 degrees apart, beginning at 7.5, so that none runs along a row or a column.
    // The walk covers the line's width to both sides of the radius, and rounding to pixels
    // accounts for the tolerance of one.
    for (int i = 0; i < 24; ++i) {
      const double angle = (i + 0.5) * std::numbers::pi / 12;
      int width = 0;
      for (int r = Radius - Width; r < Radius + Width; ++r)
        width += stage.At(static_cast<int>(Stage::Width / 2 + r * std::cos(angle)),
                          static_cast<int>(Stage::Height / 2 + r * std::sin(angle))) == line;
      EXPECT_NEAR(width, Width, 1) << "at " << angle << " in mode " << mode;
    }
  }
}

// Of a small one several sides share the last pixel, and of a coarse one the last side may hide its end.
TEST(HiddenLines, ASmallRoundPartWithFlatSidesHasAllOfItsOutline) {
  // With 48 sides and a radius of 10 pixels, the corners next to the edge lie about 10.0, 9.8, 9.5
  // and 9.0 pixels from the axis, so three sides share the last pixel. With 16 sides the steps are
  // much coarser, and one side decides.
  for (const int mode : {int(QORViewHiddenLines), QORViewFaces | QORViewOutlines})
    for (const int sides : {16, 48})
      for (const double turn : {-0.08, -0.06, 0.06, 0.08})
        for (const float shift : {0.2f, 0.8f}) {
          Stage stage;
          stage.GetViewpoint().SetMain3DViewpoint(1);
          stage.GetSupport().SetBackgroundColor(1, 1, 1);
          stage.GetSupport().SetViewMode(QORViewFaces, 0);
          stage.GetSupport().SetViewMode(mode, 1);
          const QORMathVectorf way(shift / Stage::PixelsPerUnit, 0, 0);
          stage.Add(
              MakeBag(Scale(0.2, 0.2, 0.2) * Turn(0.5, 0, 0, way) * Turn(0, turn, 0), MakeRod(sides, 1)));
          stage.Draw();
          // The radius of 0.2 is 10 pixels on each side of the middle. Black is the smallest value
          // on white paper, hence the minimum.
          for (const int x : {90, 110})
            EXPECT_EQ(std::min({stage.At(x - 1, 75), stage.At(x, 75), stage.At(x + 1, 75)}), 0x000000FFu)
                << "mode " << mode << ", " << sides << " sides, " << x << " turned by " << turn
                << " and moved by " << shift;
        }
}

// Wherever it lies within a pixel, and with both sides as soon as there is room for them.
TEST(HiddenLines, AThinWireShowsAllAlong) {
  for (const double radius : {0.1, 0.3, 0.45, 2.0})
    for (const double shift : {0.1, 0.3, 0.5, 0.7, 0.9}) {
      Stage stage;
      stage.GetViewpoint().SetMain3DViewpoint(1);
      stage.GetSupport().SetBackgroundColor(1, 1, 1);
      stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
      // Leaning by 0.05 moves the wire sideways by 1.5 pixels over the 30 rows below, so it
      // crosses borders between pixels. The turn by half the angle of a side makes a corner, not a
      // flat side, point sideways.
      const QORMathVectorf way(static_cast<float>(shift / Stage::PixelsPerUnit), 0, 0);
      stage.Add(MakeBag(Turn(0, 0, 0.05, way) * Turn(0, std::numbers::pi / 16, 0),
                        MakeRod(16, 1, radius / Stage::PixelsPerUnit)));
      stage.Draw();
      for (int y = 60; y < 90; ++y) {
        int lines = 0;
        for (int x = 90; x < 110; ++x) lines += stage.At(x, y) == 0x000000FF;
        // A radius of 2 makes the wire 4 pixels wide, enough for two separate lines. Thinner ones
        // must still leave a pixel in each row, even at a width of 0.2 pixels.
        EXPECT_GE(lines, radius > 1 ? 2 : 1) << y << ", radius " << radius << ", moved by " << shift;
      }
    }
}

// Its silhouettes are as wide as those of a plain one, and cover them.
TEST(HiddenLines, NothingOfASelectedBodyKeepsItsColor) {
  constexpr int Steps = 48;
  std::vector<float> corners;
  std::vector<int> strip, ends[2];
  for (int i = 0; i <= Steps; ++i) {
    const float angle = static_cast<float>(2 * std::numbers::pi * (i % Steps) / Steps);
    for (const int end : {0, 1}) {
      // Two points of three floats belong to each step. The last step returns to the points of the
      // first, so the ring closes on shared corners, and so do the two edges, which use the same
      // indices.
      const int corner = 6 * (i % Steps) + 3 * end;
      if (i < Steps) corners.insert(corners.end(), {std::cos(angle), end ? 1.f : -1.f, std::sin(angle)});
      strip.push_back(corner);
      ends[end].push_back(corner);
    }
  }
  const int length = static_cast<int>(strip.size());
  QORSurfacicRep* const pipe = QORSurfacicRep::CreateRep();
  auto* const face = new QOR3DFaceGP(corners.data(), 6 * Steps, nullptr, 0, nullptr, 0, strip.data(), 1,
                                     &length, nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, {}, {});
  pipe->AddGeomFace(face, QORAllocateAttributes(FaceLook(0x808080FF)));
  for (const std::vector<int>& end : ends)
    pipe->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, end.data(), static_cast<int>(end.size())));
  pipe->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(), 1.5f));
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().SetBackgroundColor(1, 1, 1);
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  QOR3DBagRep* const place = MakeBag({}, pipe);
  stage.Add(place);
  // The path leads from the bag to the pipe and so names what is to be selected in its place.
  const QORHolder<QORRepPath> path(new QORRepPath);
  path->AddRep(*place, 0);
  path->AddRep(*pipe, 0);
  for (const int width : {1, 3}) {
    uint16_t pixels[55], visible[55] = {};
    float millimetres[55] = {};
    std::ranges::fill(pixels, static_cast<uint16_t>(width));
    const Held<QORVizDisplayContext> context(new QORVizDisplayContext);
    context->SetThicknessTable(pixels, millimetres, visible);
    stage.GetSupport().SetDisplayContext(context.get());
    for (const double turn : {0.4, 0.03, -0.03}) {  // the last sides may be narrow
      place->SetMatrix(Turn(turn, 0, 0.1));
      stage.Draw();
      // The paper is white, so this counts the black outlines of the plain pipe. Without it the
      // check after the selection could pass on an empty picture.
      EXPECT_GT(std::ranges::count(stage.GetPixels(), Background), 400);
      auto* const mark = new QORVizBasePathElementRep(path.get(), 1);
      mark->SetHighlightMode(1, 0);
      stage.GetViewpoint().AddRepForHighlight(mark);
      stage.Draw();
      // The selected outlines are drawn over the plain ones, so black that is left is a place they
      // did not cover.
      EXPECT_LE(std::ranges::count(stage.GetPixels(), Background), width == 1 ? 0 : 8)
          << width << " wide, turned by " << turn;
      // The next round counts the plain outlines first, so the selection must be gone by then.
      mark->Destroy();
    }
  }
}

// As any other view: what the looks of single elements of a body hide is shown.
TEST(HiddenLines, AHiddenEdgeLeavesTheOutlinesOfItsBody) {
  const float corners[] = {-1, -1, 0, 1, -1, 0, 1, 1, 0, -1, 1, 0}, normal[] = {0, 0, 1};
  // Floats again: from the first corner to the second, which is the bottom side of the square.
  const int ends[] = {0, 3};
  QORGraphicAttributeSet look = LineLook(0xFF0000FF);
  look.SetShowMode(1);
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  QOR3DFaceGP* const face = MakeFlatFace(corners, normal);
  body->AddGeomFace(face, QORAllocateAttributes(FaceLook(0x00FF00FF)));
  body->AddGeomElt(QORBoundaryEdge, new QOR3DEdgeGP(face, nullptr, ends, 2), QORAllocateAttributes(look));
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  stage.Add(body);
  stage.Draw();
  // The four sides have about 100 pixels each. Without the hidden edge there would be only about
  // 300.
  EXPECT_GT(std::ranges::count(stage.GetPixels(), 0xFF0000FF), 350);
}

// Two bricks of one colour that touch are cut by two planes, which meet in a line, too.
TEST(HiddenLines, EachCapHasABorder) {
  constexpr uint32_t Red = 0xFF0000FF;
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  // Both planes pass through y = 0.2, z = 0. Below that the cap is flat at z = 0, above it the
  // second plane slopes away from the viewer, so the caps meet in row 75 - 10 = 65.
  float points[] = {0, 0.2f, 0, 0, 0.2f, 0}, normals[] = {0, 0, -1, 0, -1, -1};
  stage.GetSupport().AddClippingPlane(2, points, normals, VisClipPlaneDesc::Capped);
  std::vector<QOR3DRep*> bricks;
  for (const float x : {-0.5f, 0.5f}) {
    QOR3DRep* const brick = QOR3DCuboidRep::CreateRep(QOR3DCuboidRep::AllSides);
    brick->SetGraphicAttributeSet(FaceLook(Red));
    brick->SetInheritanceMode(QORInheritColor);
    stage.Add(MakeBag(Scale(0.5, 1, 1) * QOR4x4Matrix(QORMathVectorf(x, 0, 0)), brick));
    bricks.push_back(brick);
  }
  stage.Draw();
  const uint32_t cap = stage.At(75, 90);
  EXPECT_NE(cap, Background);
  // Looks across the expected line, one pixel to each side of it. The colour must differ from the
  // cap and from what lies 3 pixels away on both sides, so a mere change from one cap to another,
  // or to the background, is no line.
  const auto hasLine = [&](int x, int y, int dx, int dy) {
    return std::ranges::any_of(std::array{-1, 0, 1}, [&](int i) {
      const uint32_t color = stage.At(x + i * dx, y + i * dy);
      return color != cap && color != stage.At(x - 3 * dx, y - 3 * dy) &&
             color != stage.At(x + 3 * dx, y + 3 * dy);
    });
  };
  // The left border, the joint and the right border. The bricks have the same colour, so at 100
  // nothing but a line can tell them apart.
  for (const int x : {50, 100, 150}) EXPECT_TRUE(hasLine(x, 90, 1, 0)) << x;
  for (const int x : {75, 125}) EXPECT_TRUE(hasLine(x, 65, 0, 1)) << x << " between the caps";
  // In the middle of a cap there is none, which shows that hasLine can fail.
  EXPECT_FALSE(hasLine(75, 90, 1, 0));

  constexpr uint32_t Lowlight = 0x006070FF;
  // The same colour as Lowlight. The first brick covers columns 50 to 100, so 75 belongs to it and
  // 125 to its neighbour, which must stay as it was.
  stage.GetSupport().GetColorMap()->SetColor(QORColorLowlight, 0, 0x60, 0x70);
  bricks[0]->SetLowlightMode(1);
  stage.Draw();
  const auto isLowlit = [&](int x) {
    return std::ranges::any_of(std::array{64, 65, 66}, [&](int y) { return stage.At(x, y) == Lowlight; });
  };
  EXPECT_TRUE(isLowlit(75));
  EXPECT_FALSE(isLowlit(125));
}

// A unit is 50 pixels, and floats are half a unit apart there.
TEST(HiddenLines, LieOnTheirPartsFarFromTheOrigin) {
  // The quarter lies just between two floats. Rounded to either, the square would be off by 0.25
  // units, or 12.5 pixels, while the check allows one. Eye and part are moved alike, so the square
  // has to appear in the middle as if nothing had moved.
  const QOR4x4Matrix way({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, QORMathVector((1 << 22) + 0.25, 0, 0));
  Stage stage;
  stage.GetViewpoint().SetMain3DViewpoint(1);
  stage.GetViewpoint() *= way;
  stage.GetSupport().SetViewMode(QORViewHiddenLines, 1);
  stage.Add(MakeBag(way, MakeSquare(0, 0, 0, 1, 0xFF0000FF)));
  stage.Draw();
  // The shift drops alpha, so any colour but black counts as a line.
  for (const int x : {50, 150})
    EXPECT_NE(std::max({stage.At(x - 1, 75), stage.At(x, 75), stage.At(x + 1, 75)}) >> 8, 0u) << x;
}

}  // namespace
