/*
 * Checks QOR3DViewpoint by comparing its answers with one another, with numbers worked out by hand
 * and with the notifications it sends. The parameterized tests build one camera per row of a table
 * and require that picking, projection matrix, clipping planes and zooming agree on it. The other
 * fixture gives each test a default viewpoint and counts its modifications; a test empties the
 * count before the calls it wants to measure. The rest follows who owns reps and viewpoints among
 * scenes, slaves, clones and copies. Viewpoints are reference counted and therefore held by a
 * pointer that calls Release, while a rep that was added ends with the scene unless a test takes
 * it out.
 */
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <memory>
#include <utility>

#include "Math/QORMathConstant.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "graph/QORRepWeakRef.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "support/Held.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// The picture is 4:3, so a frustum of 4 by 3 fits it without any widening; the lens test relies on
// that.
constexpr float Width = 800, Height = 600, PixelsPerMM = 3.6f;

// The viewpoint is reference counted, so the smart pointer gives back one reference instead of
// deleting. An object that somebody else still holds lives on.
struct Released {
  void operator()(QORBaseUnknown* object) const { object->Release(); }
};
using ViewpointPtr = std::unique_ptr<QOR3DViewpoint, Released>;

// One row of the table at the end of these tests, from which MakeViewpoint builds a camera.
struct View {
  const char* name;
  QORProjectionType projection;
  bool oblique;
  bool mirrored;
  float pixelRatio;
  // Left, bottom, width and height in pixels, in the order of SetGLViewport. A width of zero
  // stands for the whole picture.
  int window[4];
  // Zero leaves the frustum to the lens. Other values go to SetFrustum as its last argument; the
  // table uses 1 with a perspective and 2 with a parallel projection.
  int frustumMode = 0;
};

// googletest finds this function by the type of its argument and prints the name in messages;
// without it a failure would show the bytes of the struct.
void PrintTo(const View& view, std::ostream* out) {
  *out << view.name;
}

// A viewpoint somewhere in space that looks askew.
ViewpointPtr MakeViewpoint(const View& view) {
  // The up direction is not at a right angle to the sight, their dot product being -0.2 - 1.5 =
  // -1.7, and neither lies along an axis of the world. An error that cancels out in an aligned
  // view therefore has a chance to show.
  ViewpointPtr viewpoint(new QOR3DViewpoint(QORMathPointf(10, -20, 30), QORMathDirectionf(-1, 2, -1.5f),
                                            QORMathDirectionf(0.2f, 0, 1), 5, 200, view.projection, 60));
  if (view.mirrored) viewpoint->SetIndirectAxisMode();
  if (view.oblique) {
    // The projection leaves the sight by 0.3 to the right and 0.2 upwards per unit of depth, which
    // makes the frustum lopsided.
    const QORMathVectorf aside = viewpoint->GetRightDirection() * 0.3f + viewpoint->GetUpDirection() * 0.2f;
    viewpoint->SetProjectionDirectionAs(QORMathDirectionf(viewpoint->GetSightDirection() + aside));
  }
  viewpoint->SetGLViewport(view.window[0], view.window[1], view.window[2], view.window[3]);
  viewpoint->SetClippingValue(10, 150);
  if (view.frustumMode) {
    // Mode 3 takes both planes from the clipping values, here 10 and 150, whereas the frustum
    // below brings its own 6 and 180.
    viewpoint->SetClippingMode(3);  // which an explicit frustum doesn't follow
    viewpoint->SetFrustum(-2, 4, -1, 2, 6, 180, view.frustumMode);
  } else if (view.oblique) {
    viewpoint->SetClippingMode(1);  // the middle of the view stays
  }
  return viewpoint;
}

// Members are initialised in the order of their declaration, so each test starts with a finished
// viewpoint and with the rectangle that it should fill, given by its upper left corner and its
// size in pixels.
class ViewTest : public testing::TestWithParam<View> {
 protected:
  const ViewpointPtr viewpoint = MakeViewpoint(GetParam());
  const float ratio = GetParam().pixelRatio;
  const int* const window = GetParam().window;
  // Pixels count downwards from the top, but the window counts from the bottom. For {100, 50, 300,
  // 400} the corner is at x = 100 and y = 600 - 50 - 400 = 150.
  const QORMathPoint2D corner =
      window[2] ? QORMathPoint2D(window[0], Height - window[1] - window[3]) : QORMathPoint2D(0, 0);
  const QORMathVector2D size =
      window[2] ? QORMathVector2D(window[2], window[3]) : QORMathVector2D(Width, Height);
};

// Each pixel picks a segment between the near and the far plane, and every sample on that segment
// has to be projected onto the pixel it came from. The factors 0 and 1 reach the edges of the
// window.
TEST_P(ViewTest, PixelsFindTheirWayBackFromTheModel) {
  for (const double x : {0.0, 0.3, 1.0}) {
    for (const double y : {0.0, 0.6, 1.0}) {
      const QORMathPoint2D pixel(corner.x + x * size.x, corner.y + y * size.y);
      QORMathPoint nearPoint, farPoint;
      viewpoint->ComputeModelFromPixel(static_cast<float>(pixel.x), static_cast<float>(pixel.y), nearPoint,
                                       farPoint, Width, Height, PixelsPerMM, ratio);
      // The ends of the segment lie on the clipping planes; the sample at 0.4 shows that the
      // points between them are on the same ray.
      for (const double t : {0.0, 0.4, 1.0}) {
        QORMathPoint2D back;
        viewpoint->ComputePixelFromModel(nearPoint + (farPoint - nearPoint) * t, back, Width, Height,
                                         PixelsPerMM, ratio);
        EXPECT_NEAR(back.x, pixel.x, 0.01);
        EXPECT_NEAR(back.y, pixel.y, 0.01);
      }
    }
  }
}

// Repeats by hand what a graphics driver does with the matrix, and compares the result with
// ComputePixelFromModel, so that drawing and picking can't drift apart.
TEST_P(ViewTest, TheProjectionMatrixPutsPointsWherePickingSeesThem) {
  QOR4x4Matrix projection;
  viewpoint->ComputeProjectionMatrix(static_cast<float>(size.x), static_cast<float>(size.y), ratio,
                                     projection);
  const double* const p = projection.GetElements();
  // The eye looks along its negative z axis, so these points lie 20, 30 and 100 in front of it,
  // between the near and the far plane of each row.
  for (const QORMathPoint& eye :
       {QORMathPoint(0, 0, -20), QORMathPoint(4, -3, -30), QORMathPoint(-8, 5, -100)}) {
    double clip[4];
    // The elements are stored column by column: clip[0] takes p[0], p[4], p[8] and p[12], and the
    // last of these is the translation.
    for (int i = 0; i < 4; ++i) clip[i] = eye.x * p[i] + eye.y * p[4 + i] + eye.z * p[8 + i] + p[12 + i];
    QORMathPoint2D pixel;
    // The viewpoint's matrix leads from eye to model coordinates, which is what the pixel
    // computation expects.
    viewpoint->ComputePixelFromModel(viewpoint->GetMatrix() * eye, pixel, Width, Height, PixelsPerMM, ratio);
    // Dividing by the fourth coordinate gives a range from -1 to 1 across the window. In a window
    // that starts at 100 and is 300 wide, 0 becomes 100 + 300 / 2 = 250. The y below has the
    // opposite sign because pixels count downwards.
    EXPECT_NEAR(pixel.x, corner.x + (1 + clip[0] / clip[3]) * size.x / 2, 0.01);
    EXPECT_NEAR(pixel.y, corner.y + (1 - clip[1] / clip[3]) * size.y / 2, 0.01);
    // A depth beyond -1 or 1 would be clipped, although the point lies between the two planes.
    EXPECT_LT(std::fabs(clip[2] / clip[3]), 1);
  }
}

// Each corner must satisfy the equations of the three planes that meet in it and lie strictly on
// the negative side, which is the inside, of the other three.
TEST_P(ViewTest, TheClippingPlanesMeetInTheCornersOfTheFrustum) {
  // The reference is taken before CreateViewport, so the test relies on the viewpoint filling the
  // same object rather than replacing it.
  const QOR3DViewport& planes = static_cast<const QOR3DViewport&>(*viewpoint->GetViewport());
  viewpoint->AddRep(QOR3DBagRep::CreateRep());
  viewpoint->CreateViewport(Width, Height, PixelsPerMM, ratio);
  QORMathPointf corners[8];
  viewpoint->GetAbsoluteFrustum(corners, static_cast<float>(size.x), static_cast<float>(size.y), PixelsPerMM,
                                ratio);

  int count = 6;
  double a[6], b[6], c[6], d[6];
  planes.GetPlanesEquation(a, b, c, d, count);
  // Ends the test on a mismatch, since the loops below read six entries from each array.
  ASSERT_EQ(count, 6);
  // Opposite corners give the diagonal, which scales the tolerance: single precision errors grow
  // with the coordinates. With a diagonal of 200 a distance of up to 0.02 counts as zero. The name
  // hides the fixture's size from here on.
  const float size = corners[0].DistanceTo(corners[6]);
  for (int corner = 0; corner < 8; ++corner) {
    const QORMathPointf& point = corners[corner];
    // Within each group of four the corners run lower left, upper left, upper right, lower right.
    const bool left = corner % 4 < 2, bottom = corner % 4 == 0 || corner % 4 == 3;
    for (int plane = 0; plane < 6; ++plane) {
      const double distance = a[plane] * point.x + b[plane] * point.y + c[plane] * point.z + d[plane];
      // Corner 6, for example, is the third of the second group, hence right and top, and lies on
      // planes 1, 3 and 5.
      const bool on = plane == (corner < 4 ? 0 : 1) || plane == (left ? 2 : 3) || plane == (bottom ? 4 : 5);
      if (on)
        EXPECT_NEAR(distance, 0, 1e-4 * size) << "corner " << corner << ", plane " << plane;
      else
        EXPECT_LT(distance, 0) << "corner " << corner << ", plane " << plane;
    }
  }
}

// Zooming needs a viewer, which only the host knows.
struct Host : HalvornToVisuFConnectTool {
  Host() { SetNonVisuMode(false); }
  // Gives back the reference that came with the support's creation below.
  ~Host() { support->Release(); }
  // The comma expression hands out the support without adding a reference and then reports
  // success.
  bool GetSupportImpl(QORVizViewer*&, QORSupport*& out) override { return out = support, true; }
  bool GetGraphicSizeImpl(QORVizViewer*&, float& width, float& height) override {
    return width = Width, height = Height, true;
  }
  QORSupport* const support = new QORSupport(Width, Height, nullptr);
};

// The points seen in two corners of the rectangle before the zoom must appear in the corresponding
// corners of the view after it.
TEST_P(ViewTest, ZoomingToARectangleFillsTheViewWithIt) {
  Host host;
  host.support->SetRatioWH(ratio);
  // The overrides in Host don't look at the viewer they are given, so the address of the host can
  // take its place.
  viewpoint->SetViewer(reinterpret_cast<QORVizViewer*>(&host));
  viewpoint->SetGLViewport(window[0], window[1], window[2], window[3]);  // the last viewer's had gone
  // The rectangle is 60 by 90 pixels, whatever the shape of the view. To fill 800 by 600 it must
  // grow about 13.3 times in width but 6.7 times in height, so the two directions need scales of
  // their own.
  const int left = static_cast<int>(corner.x + size.x / 2), top = static_cast<int>(corner.y + size.y / 5),
            right = left + 60, bottom = top + 90;
  const double focus = viewpoint->GetFocusDistance();
  // Finds the model point behind a pixel at the focus distance. Depth grows evenly along the
  // segment, so with planes at 10 and 150 a focus of 24 lies (24 - 10) / (150 - 10) = 0.1 of the
  // way along.
  const auto getPoint = [&](int x, int y) {
    QORMathPoint points[2];
    viewpoint->ComputeModelFromPixel(static_cast<float>(x), static_cast<float>(y), points[0], points[1],
                                     Width, Height, PixelsPerMM, ratio);
    const double nearPlane = viewpoint->GetNearPlane(), farPlane = viewpoint->GetFarPlane();
    return points[0] + (points[1] - points[0]) * ((focus - nearPlane) / (farPlane - nearPlane));
  };
  // Both points have to be found before Stretch, after which the same pixels show something else.
  const QORMathPoint upperLeft = getPoint(left, top), lowerRight = getPoint(right, bottom);
  // Right comes before left, as when somebody drags from the upper right to the lower left, so
  // Stretch has to put the corners in order.
  viewpoint->Stretch(right, top, left, bottom);
  QORMathPoint2D pixels[2];
  viewpoint->ComputePixelFromModel(upperLeft, pixels[0], Width, Height, PixelsPerMM, ratio);
  viewpoint->ComputePixelFromModel(lowerRight, pixels[1], Width, Height, PixelsPerMM, ratio);
  EXPECT_NEAR(pixels[0].DistanceTo(corner), 0, 0.1);
  EXPECT_NEAR(pixels[1].DistanceTo(corner + size), 0, 0.1);
  // The host is a local variable and ends before the fixture's viewpoint does, which must not keep
  // its address.
  viewpoint->SetViewer(nullptr);
}

// Empty braces make the window all zero, and a missing last number means frustum mode 0. The last
// row is mirrored as well as having a frustum of its own.
constexpr View views[] = {
    {"Perspective", QORProjectionPerspective, false, false, 1, {}},
    {"Parallel", QORProjectionParallel, false, false, 1.25f, {}},
    {"Oblique", QORProjectionPerspective, true, false, 1.25f, {}},
    {"Mirrored", QORProjectionPerspective, false, true, 1, {}},
    {"PerspectiveWindow", QORProjectionPerspective, false, false, 1, {100, 50, 300, 400}},
    {"ParallelWindow", QORProjectionParallel, false, false, 1, {100, 50, 500, 200}},
    {"Frustum", QORProjectionPerspective, false, false, 1, {100, 50, 300, 400}, 1},
    {"ParallelFrustum", QORProjectionParallel, false, true, 1, {100, 50, 300, 400}, 2}};
// The name becomes part of the test's name, which googletest wants unique and without spaces or
// punctuation.
const auto viewName = [](const testing::TestParamInfo<View>& info) { return info.param.name; };
INSTANTIATE_TEST_SUITE_P(Views, ViewTest, testing::ValuesIn(views), viewName);

// Adds a rep that is a sphere; the viewpoint's scene owns it.
QOR3DCustomRep* AddSphere(QOR3DViewpoint& viewpoint, const QORMathPointf& center, float radius) {
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  rep->SetBoundingElement(QOR3DBoundingSphere(center, radius));
  viewpoint.AddRep(rep);
  return rep;
}

// Subscribes to the viewpoint's modifications, so a test can check how often listeners are told as
// well as what has changed.
class ViewpointTest : public testing::Test {
 protected:
  ViewpointTest() : viewpoint(new QOR3DViewpoint) {
    AddCallback(this, viewpoint.get(), QORViewpoint::VIEWPOINT_MODIFIED(), &ViewpointTest::OnModified);
  }
  // The body of the destructor runs before the members end, so the viewpoint still exists while
  // the callback is taken off.
  ~ViewpointTest() override { RemoveSubscriberCallbacks(this, viewpoint.get()); }

  void OnModified(const char*, void*, QORNotification*, void*, int) { ++modifications; }
  // Returns the count and starts again from zero, so successive checks don't add up.
  int TakeModifications() { return std::exchange(modifications, 0); }

  // Turns the camera at the origin and forgets the notifications of that, so a test counts just
  // what follows.
  void Look(const QORMathDirectionf& sight, const QORMathDirectionf& up) {
    viewpoint->Set(QORMathPoint(0, 0, 0), sight, up);
    TakeModifications();
  }

  const ViewpointPtr viewpoint;
  int modifications = 0;
};

TEST_F(ViewpointTest, NearAndFarFollowTheClippingMode) {
  // One set of inputs with the planes expected from it. All three inputs are set anew for each
  // case, because the viewpoint keeps them from one to the next.
  struct Case {
    int clippingMode;
    float boundedNear;
    int useMinimum;
    float nearPlane, farPlane;
  };
  viewpoint->SetModelNearAndFarPlanes(5, 1000);
  viewpoint->SetMinimumNearAndFarPlanes(0.5f, 2000);
  viewpoint->SetClippingValue(2, 3);
  // Mode 0 uses the model's planes, with the bounded near as a lower limit: 5 stays above 1 but is
  // raised to 8. Mode 1 replaces the near plane by 2 and mode 2 the far plane by 3, which also
  // pulls the near plane of 5 back to 3. Mode 3 replaces both. With the minimum planes in use, 0.5
  // holds even below the bounded near of 1.
  for (const Case& c : {Case{0, 1, 0, 5, 1000}, Case{0, 8, 0, 8, 1000}, Case{1, 1, 0, 2, 1000},
                        Case{2, 1, 0, 3, 3}, Case{3, 1, 0, 2, 3}, Case{0, 1, 1, 0.5f, 2000}}) {
    viewpoint->SetClippingMode(c.clippingMode);
    viewpoint->SetBoundedNear(c.boundedNear);
    viewpoint->UseMinimumNearAndFarPlanes(c.useMinimum);
    EXPECT_EQ(viewpoint->GetNearPlane(), c.nearPlane) << "mode " << c.clippingMode;
    EXPECT_EQ(viewpoint->GetFarPlane(), c.farPlane) << "mode " << c.clippingMode;
  }
}

TEST_F(ViewpointTest, NearAndFarFitTheScene) {
  Look(QORMathDirectionf(0, 0, -1), QORMathDirectionf(0, 1, 0));
  AddSphere(*viewpoint, QORMathPointf(0, 0, -100), 10);
  AddSphere(*viewpoint, QORMathPointf(0, 0, -140), 10);
  // The bounded near plane is a power of ten that grows with the focus distance, here between
  // 1/200 of it (0.1 for 20) and 1/40 (0.001 for 0.04). The model's planes stay the same
  // throughout.
  for (const auto& [focus, nearPlane] : {std::pair{0.04f, 0.001f}, {20, 0.1f}, {80, 1}, {60000, 1000}}) {
    viewpoint->SetFocus(focus);
    viewpoint->SetNearFar(Width, Height, PixelsPerMM);
    float modelNear, modelFar;
    viewpoint->GetModelNearAndFarPlanes(modelNear, modelFar);
    // The two spheres reach from 90 to 150 in front of the eye, so the one around both has its
    // centre at 120 and a radius of 30. A margin of 5 percent widens that to 31.5, giving planes
    // at 88.5 and 151.5.
    EXPECT_NEAR(modelNear, 120 - 30 * 1.05, 0.01);
    EXPECT_NEAR(modelFar, 120 + 30 * 1.05, 0.01);
    EXPECT_FLOAT_EQ(viewpoint->GetBoundedNear(), nearPlane);
  }
  viewpoint->SetMain3DViewpoint(1);
  // Unequal factors turn a sphere into an ellipsoid, and the sphere around it takes the largest:
  // the radius becomes 30 * 3 = 90 and the centre moves to -120 * 3 = -360.
  viewpoint->SetWorldScale(QORMathVector(1, 1, 3));
  EXPECT_NEAR(viewpoint->GetBoundingSphere().GetCenter().z, -360, 0.01);
  EXPECT_NEAR(viewpoint->GetBoundingSphere().GetRadius(), 90, 0.01);
}

TEST_F(ViewpointTest, APartFarAsideMakesThePlanesOfAPlanNoRougher) {
  constexpr float Away = 1e6f;
  viewpoint->SetProjectionType(QORProjectionParallel);
  viewpoint->SetFocus(100);
  AddSphere(*viewpoint, QORMathPointf(0, 0, -100), 10);
  AddSphere(*viewpoint, QORMathPointf(Away, 0, -100), 10);
  float modelNear, modelFar;
  // The lambda writes into the two variables above, so each call replaces the planes of the
  // previous one.
  const auto fit = [&](const QORMathDirectionf& sight) {
    Look(sight, QORMathDirectionf(0, 1, 0));
    viewpoint->SetNearFar(Width, Height, PixelsPerMM);
    viewpoint->GetModelNearAndFarPlanes(modelNear, modelFar);
  };
  fit(QORMathDirectionf(0, 0, -1));
  EXPECT_LT(modelNear, 90);
  EXPECT_GT(modelFar, 110);
  // The sphere around both parts has a radius of about 500000. Planes taken from it would lie a
  // million apart, although along this sight the parts reach only from 90 to 110; the limit here
  // is 20000.
  EXPECT_LT(modelFar - modelNear, Away / 50);
  // Along the x axis the distance between the parts is real depth and has to be covered. The near
  // plane then lies behind the eye, which a parallel projection allows.
  fit(QORMathDirectionf(1, 0, 0));
  EXPECT_LT(modelNear, -10);
  EXPECT_GT(modelFar, Away + 10);
}

TEST_F(ViewpointTest, AnExplicitFrustumLastsUntilTheCameraMoves) {
  viewpoint->Set(QORMathPoint(5, 6, 7), QORMathDirectionf(1, 0, 0), QORMathDirectionf(0, 0, 1));
  viewpoint->SetFrustum(-1, 1, -1, 1, 1, 100, 2);
  viewpoint->CreateViewport(Width, Height, PixelsPerMM, 1);
  const QOR3DViewport& planes = static_cast<const QOR3DViewport&>(*viewpoint->GetViewport());
  // Seen from (5, 6, 7) along x, the points lie 20 ahead, 20 behind, and 20 ahead but 30 to the
  // side, well outside a box that is 2 wide.
  const float before[3] = {25, 6, 7}, behind[3] = {-15, 6, 7}, beside[3] = {25, 36, 7};
  EXPECT_TRUE(planes.IsInside(before));
  EXPECT_FALSE(planes.IsInside(behind));
  EXPECT_FALSE(planes.IsInside(beside));
  EXPECT_EQ(viewpoint->GetViewportFromFrustum().GetNbPlanes(), 6);
  // Announcing a change is enough to drop the explicit frustum; no planes are left of it.
  viewpoint->Modify();
  EXPECT_EQ(viewpoint->GetViewportFromFrustum().GetNbPlanes(), 0);
}

TEST_F(ViewpointTest, TheLensShowsWhatAFrustumDid) {
  viewpoint->SetProjectionType(QORProjectionParallel);
  viewpoint->SetFocus(40);
  // In a parallel projection the width doesn't depend on the near plane. Scaling it by focus over
  // near, as a perspective needs, would give a negative width at -5 and a division by zero at 0.
  for (const float nearPlane : {-5.f, 0.f, 5.f}) {
    viewpoint->SetFrustum(-2, 2, -1.5f, 1.5f, nearPlane, 100, 2);
    // Drops the explicit frustum, so that the extent read below comes from the lens.
    viewpoint->Modify();
    float left, right, bottom, top, unused;
    // The near and far planes don't matter here, so both go to the same variable.
    viewpoint->GetFrustum(Width, Height, PixelsPerMM, 1, &left, &right, &bottom, &top, &unused, &unused);
    EXPECT_FLOAT_EQ(right - left, 4) << nearPlane;
    EXPECT_FLOAT_EQ(top - bottom, 3) << nearPlane;
    EXPECT_EQ(viewpoint->GetFocusDistance(), 40);
  }
}

// As each eye behind glasses has it.
TEST_F(ViewpointTest, AViewThatLiesAsideTurnsWithTheCamera) {
  const QORMathPoint eye(5, 6, 7);
  const QORMathDirectionf up(0, 0, 1), aside(0.6f, 0.8f, 0);
  // Each entry turns the camera in another way, and each starts from the same view because the
  // loop below sets it anew.
  const std::function<void()> turns[] = {[&] { viewpoint->Set(eye, aside, up); },
                                         [&] { viewpoint->SetSightDirectionAs(aside); },
                                         [&] {
                                           viewpoint->Rotate({0.1f, -1, 0.2f}, eye);
                                         },
                                         [&] {
                                           // The sight is along x here, so this rolls the camera
                                           // by 45 degrees without moving the sight.
                                           viewpoint->SetUpDirection({0, 1, 1});
                                         }};
  // Returns the pixel of a point straight ahead. A symmetric view has it in the middle at (400,
  // 300); in one that lies aside its offset tells how far.
  const auto findAhead = [&] {
    QORMathPoint2D pixel;
    viewpoint->ComputePixelFromModel(eye + QORMathVector(viewpoint->GetSightDirection()), pixel, Width,
                                     Height, PixelsPerMM, 1);
    return pixel;
  };
  for (const auto& turn : turns) {
    viewpoint->Set(eye, {1, 0, 0}, up);
    viewpoint->SetFrustum(-1, 1.5f, -0.9f, 1, 1, 100);
    // Without the explicit frustum, the shift has to survive in the projection direction that the
    // lens uses, and that is what must turn along.
    viewpoint->Modify();
    const QORMathPoint2D before = findAhead();
    // The frustum reaches from -1 to 1.5, so the sight crosses it at 1 / 2.5 = 0.4 of the width,
    // near pixel 320 instead of 400.
    EXPECT_LT(before.x, Width / 2 - 10);
    turn();
    EXPECT_LT(findAhead().DistanceTo(before), 0.01);
  }
}

// As the user has it who looks from above with the vertical of a front view.
TEST_F(ViewpointTest, AnUpDirectionAlongTheSightKeepsThePicture) {
  const QORMathDirectionf x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The mirrored pass comes second because the mode isn't switched back.
  for (const bool mirrored : {false, true}) {
    if (mirrored) viewpoint->SetIndirectAxisMode();
    Look(y, z);
    const QORMathDirectionf right = viewpoint->GetRightDirection();
    // The up direction z now lies along the sight and can't serve. The right direction is kept
    // instead, and the former sight y becomes the new up, as if the head were bent down.
    viewpoint->SetSightDirection(-z);
    EXPECT_EQ(viewpoint->GetUpDirection(), y);
    EXPECT_EQ(viewpoint->GetRightDirection(), right);
    Look(y, z);
    Look(x, x);
    EXPECT_EQ(viewpoint->GetUpDirection(), z) << "the right direction lies along the sight";
    // A direction without length, or one that isn't a number, is refused, and the former sight
    // stays.
    for (const float none : {0.f, std::numeric_limits<float>::quiet_NaN()}) {
      viewpoint->SetSightDirection({none, 0, 0});
      EXPECT_EQ(viewpoint->GetSightDirection(), x);
    }
    viewpoint->SetSightDirection(-y);
    EXPECT_EQ(viewpoint->GetSightDirection(), -y);
    EXPECT_EQ(viewpoint->GetUpDirection(), z);
  }
  // A new viewpoint has no former picture to keep, yet must come to the same right direction.
  const ViewpointPtr fromAbove(
      new QOR3DViewpoint(QORMathPointf(0, 0, 9), -z, z, 1, 100, QORProjectionParallel, 9));
  EXPECT_EQ(fromAbove->GetRightDirection(), x);
}

TEST_F(ViewpointTest, LensSettersTellOfChangesOnly) {
  constexpr float nan = std::numeric_limits<float>::quiet_NaN();
  // The default angle is 15 already, and the four calls after it pass values that are refused, so
  // nobody is told anything.
  viewpoint->SetAngle(15);
  viewpoint->SetAngle(nan);
  viewpoint->SetZoom(nan);
  viewpoint->SetBlades(-1);
  viewpoint->SetOrigin(QORMathPointf(nan, 0, 0));
  EXPECT_EQ(TakeModifications(), 0);
  viewpoint->SetFocus(0);  // refused, but told all the same
  EXPECT_EQ(TakeModifications(), 1);
  EXPECT_EQ(viewpoint->GetFocusDistance(), 1);
  // Angles outside the circle are wrapped: -30 + 360 = 330.
  viewpoint->SetBladeRotation(-30);
  EXPECT_EQ(viewpoint->GetBladeRotation(), 330);
  viewpoint->SetZoom(0.5f);
  viewpoint->SetZoom(0.5f);
  // One for the blade rotation and one for the first zoom; the second zoom changes nothing.
  EXPECT_EQ(TakeModifications(), 2);
  // The zoom is the reciprocal of the angle's tangent: 1 / 0.5 = 2, whose arc tangent is 63.4349
  // degrees.
  EXPECT_NEAR(viewpoint->GetAngle(), 63.4349, 1e-3);
  EXPECT_FLOAT_EQ(viewpoint->GetZoom(), 0.5f);
}

TEST_F(ViewpointTest, ReframingFillsTheViewWithTheSphere) {
  const QOR3DBoundingSphere sphere(QORMathPointf(1, 2, 3), 10);
  const QORMathDirectionf sight = viewpoint->GetSightDirection();
  // The radius of 10 grows by 5 percent, and at 15 degrees the distance is 10.5 / tan(15°) =
  // 39.187. In the view of 50 by 100 the width is half the height, so the eye has to go twice as
  // far away.
  for (const auto& [width, focus] : {std::pair{200.f, 39.187f}, {50.f, 78.374f}}) {
    viewpoint->Reframe(width, 100, PixelsPerMM, 1, sphere);
    EXPECT_NEAR(viewpoint->GetFocusDistance(), focus, 0.01);
    const QORMathPoint target = viewpoint->GetTargetPosition();
    EXPECT_NEAR(target.DistanceTo(QORMathPoint(1, 2, 3)), 0, 1e-4);
    EXPECT_NEAR(sight * viewpoint->GetSightDirection(), 1, 1e-6);
  }
  TakeModifications();
  // An angle of 0 has a tangent of 0, so no distance would fit the sphere. After the two calls,
  // which send three notifications together, the angle is 15.
  viewpoint->SetAngle(0);
  viewpoint->Reframe(200, 100, PixelsPerMM, 1, sphere);
  EXPECT_EQ(TakeModifications(), 3);
  EXPECT_EQ(viewpoint->GetAngle(), 15);
}

TEST_F(ViewpointTest, NothingToLookAtLeavesTheViewAsItIs) {
  constexpr float infinity = std::numeric_limits<float>::infinity();
  QOR3DBoundingSphere everywhere;
  everywhere.SetInfinite();
  viewpoint->Set(QORMathPoint(5, 6, 7), QORMathDirectionf(1, 0, 0), QORMathDirectionf(0, 0, 1));
  for (const QOR3DBoundingSphere& sphere :
       {QOR3DBoundingSphere(), everywhere, QOR3DBoundingSphere({1, 2, 3}, -1),
        QOR3DBoundingSphere({1, 2, 3}, infinity), QOR3DBoundingSphere({infinity, 2, 3}, 1)})
    viewpoint->Reframe(200, 100, PixelsPerMM, 1, sphere);
  // Without a sphere the bounds of the scene are used, and this scene is empty.
  viewpoint->Reframe(200, 100, PixelsPerMM, 1);
  EXPECT_EQ(viewpoint->GetEyePosition(), QORMathPoint(5, 6, 7));
  EXPECT_EQ(viewpoint->GetFocusDistance(), 1);
}

// Spheres have single precision, which is too rough there.
TEST_F(ViewpointTest, ASmallPartFarFromTheOriginIsFramed) {
  // Between two and four million, single precision numbers are 0.25 apart, far more than the
  // part's radius of 0.01. The target is right only if the site stays in double precision all the
  // way.
  const QORMathVector site(2600000.13, 1200000.07, 500.11);
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  bag->SetMatrix(QOR4x4Matrix(QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(0, 0, 1), site));
  QOR3DCustomRep* const part = QOR3DCustomRep::CreateRep();
  // The centre is relative to the bag, whose matrix moves it to the site.
  part->SetBoundingElement(QOR3DBoundingSphere({1, 0, 0}, 0.01f));
  bag->AddChild(part);
  viewpoint->AddRep(bag);
  viewpoint->Reframe(200, 100, PixelsPerMM, 1);
  EXPECT_NEAR(viewpoint->GetTargetPosition().DistanceTo(QORMathPoint(1, 0, 0) + site), 0, 1e-4);
  // The distance is 0.01 * 1.05 / tan(15°) = 0.0392.
  EXPECT_NEAR(viewpoint->GetFocusDistance(), 0.039, 0.001);
}

TEST_F(ViewpointTest, GravityKeepsTheViewUpright) {
  const QORMathDirectionf up(0, 0, 1);
  // Looks along x with the up direction turned about the sight by the given radians; 0 is upright.
  const auto tilt = [&](double twist) {
    Look(QORMathDirectionf(1, 0, 0),
         QORMathDirectionf(0, static_cast<float>(std::sin(twist)), static_cast<float>(std::cos(twist))));
  };
  tilt(0.3);
  const double twist = viewpoint->GetTwist(up);
  EXPECT_NEAR(std::fabs(twist), 0.3, 1e-6);
  viewpoint->SetGravityMode(QORGravityStepwise);
  viewpoint->ApplyGravity();
  // A step takes off pi / 64, about 0.049, so 0.251 of the 0.3 remains; the immediate mode below
  // removes the rest at once.
  EXPECT_NEAR(std::fabs(viewpoint->GetTwist(up)), 0.3 - QORPI / 64, 1e-6);
  viewpoint->SetGravityMode(QORGravityImmediate);
  viewpoint->ApplyGravity();
  EXPECT_NEAR(viewpoint->GetTwist(up), 0, 1e-6);
  EXPECT_NEAR(viewpoint->GetTrim(up), 0, 1e-6);

  // The roll is given in degrees but the twist is returned in radians: 30 degrees are pi / 6.
  viewpoint->SetRollAngle(30);
  EXPECT_NEAR(std::fabs(viewpoint->GetTwist(up)), QORPI / 6, 1e-6);

  // Turning about the vertical keeps it that way, and a mirrored view mirrored.
  tilt(0);
  viewpoint->Rotate(QORMathVectorf(0.2f, 0.5f, 0), QORMathPointf(10, 0, 0));
  EXPECT_NEAR(viewpoint->GetTwist(up), 0, 1e-5);
  // The eye started at the origin, 10 from the centre of the turn, and has to keep that distance.
  EXPECT_NEAR(viewpoint->GetOrigin().DistanceTo(QORMathPointf(10, 0, 0)), 10, 1e-4);

  viewpoint->SetIndirectAxisMode();
  viewpoint->Rotate(QORMathVectorf(0, 0.1f, 0), QORMathPointf());
  EXPECT_NEAR(viewpoint->GetTwist(up), 0, 1e-5);
  // A negative determinant means that the axes still form a mirrored system.
  EXPECT_LT(viewpoint->GetMatrix().GetDeterminant(), 0);

  // The sight is along the vertical, so no up direction is more upright than another and gravity
  // has to leave it alone.
  Look(up, QORMathDirectionf(0.6f, 0.8f, 0));
  viewpoint->ApplyGravity();
  EXPECT_EQ(viewpoint->GetUpDirection(), QORMathDirectionf(0.6f, 0.8f, 0));
  EXPECT_NEAR(viewpoint->GetTrim(up), QORPIBY2, 1e-9);
}

TEST_F(ViewpointTest, TurnsKeepTheirCentreFarFromTheOrigin) {
  // The second centre lies off the sight, so turning about it moves the eye without keeping the
  // target in the middle.
  const QORMathPoint target(2600000.1, 1200000.1, 500.1), clicked = target + QORMathVector(0, 0.1, 0.2);
  viewpoint->Set(target - QORMathVector(1, 0, 0), {1, 0, 0}, {0, 0, 1});
  viewpoint->SetFocus(1);
  viewpoint->Rotate({0.2f, 0.5f, 0}, viewpoint->GetTarget());
  // Single precision would round these coordinates to steps of 0.25, far beyond this tolerance.
  EXPECT_LT(viewpoint->GetTargetPosition().DistanceTo(target), 1e-6);

  const double distance = viewpoint->GetEyePosition().DistanceTo(clicked);
  viewpoint->Rotate({0.2f, 0.5f, 0}, clicked);
  EXPECT_NEAR(viewpoint->GetEyePosition().DistanceTo(clicked), distance, 1e-6);
}

TEST_F(ViewpointTest, EveryTurnIsToldOnce) {
  viewpoint->SetGravityMode(QORGravityImmediate);
  viewpoint->SetGravityDirection({0, 0, 1});
  Look({1, 0, 0}, {0, 0, 1});
  // Gravity may correct the view within the turn. Listeners must hear of both together, not once
  // for each.
  viewpoint->Rotate({0, 0.3f, 0}, {});
  EXPECT_EQ(TakeModifications(), 1);
  Look({0, 0, -1}, {0, 1, 0});
  viewpoint->Rotate({0, 0, 0.3f}, {});  // along the vertical, where gravity has nothing to do
  EXPECT_EQ(TakeModifications(), 1);
}

TEST(QOR3DViewpoint, ASlaveKeepsTheSceneOfAMasterThatGoesFirst) {
  QOR3DViewpoint* const master = new QOR3DViewpoint;
  QOR3DCustomRep* const rep = AddSphere(*master, {1, 2, 3}, 4);
  const ViewpointPtr slave(master->CloneForSlaveViewpoint());
  // From here on the slave alone keeps the scene alive; the rep's pointer below is borrowed from
  // it.
  master->Release();
  ASSERT_EQ(slave->GetRepList().Size(), 1);
  EXPECT_EQ(slave->GetRepList()[0], rep);
  EXPECT_EQ(rep->GetBoundingElement().GetRadius(), 4);
}

TEST(QOR3DViewpoint, ARepOfASlaveEndsWithIt) {
  const ViewpointPtr master(new QOR3DViewpoint);
  // Weak references don't keep a rep alive and yield null once it is gone, so they can be asked
  // after the slave's end.
  QORRep_WR shared, own;
  shared = AddSphere(*master, {}, 1);
  {
    const ViewpointPtr slave(master->CloneForSlaveViewpoint());
    own = AddSphere(*slave, {}, 1);
  }
  EXPECT_EQ(own.GiveRep(), nullptr);
  EXPECT_NE(shared.GiveRep(), nullptr);
}

TEST_F(ViewpointTest, RepsGoToTheBagOfTheirRole) {
  QOR3DRep* const reps[] = {QOR3DBagRep::CreateRep(), QOR3DBagRep::CreateRep(), QOR3DBagRep::CreateRep(),
                            QOR3DBagRep::CreateRep(), QOR3DBagRep::CreateRep()};
  // The roles are single bits, so shifting 1 by 0 to 4 goes through main, furtive, highlight,
  // multicolour highlight and prehighlight.
  for (int i = 0; i < 5; ++i)
    EXPECT_EQ(viewpoint->AddRep(*reps[i], static_cast<QORVisRepresentationRole>(1 << i)), S_OK);
  EXPECT_EQ(viewpoint->GetRepList()[0], reps[0]);
  EXPECT_EQ(viewpoint->GetFurtiveRepList()[0], reps[1]);
  EXPECT_EQ(viewpoint->GetHighlightRepList()[0], reps[2]);
  EXPECT_EQ(viewpoint->GetMultiColorHighlightRepList()[0], reps[3]);
  EXPECT_EQ(viewpoint->GetPrehighlightRepList()[0], reps[4]);

  QOR3DRep* const dialog = QOR3DBagRep::CreateRep();
  // The flag sends later reps to the dialog list, so the main list stays at one.
  viewpoint->SetAddToDialogFlag(1);
  viewpoint->AddRep(dialog);
  EXPECT_EQ(viewpoint->GetDialogRepList()[0], dialog);
  EXPECT_EQ(viewpoint->GetRepList().Size(), 1);

  QORRep* const notIn3D = QORRep::CreateRep();
  EXPECT_EQ(viewpoint->AddRep(*notIn3D, QORVisRoleMain), E_FAIL);
  // A rep that was refused still belongs to the caller.
  notIn3D->Destroy();

  // Each removal must empty the bag of its own role and leave the others as they are.
  viewpoint->RemoveAll(QORVisRoleMultiColorHighlight);
  EXPECT_EQ(viewpoint->GetMultiColorHighlightRepList().Size(), 0);
  EXPECT_EQ(viewpoint->GetHighlightRepList().Size(), 1);
  viewpoint->RemoveAll(QORVisRoleHighlight);
  EXPECT_EQ(viewpoint->GetHighlightRepList().Size(), 0);
  EXPECT_EQ(viewpoint->GetRepList().Size(), 1);
  EXPECT_EQ(viewpoint->GetPrehighlightRepList().Size(), 1);
  // These two were taken out of their bags and are destroyed here; the others end with the
  // viewpoint.
  for (const int removed : {2, 3}) reps[removed]->Destroy();
}

TEST_F(ViewpointTest, PartsThatAreTakenOutLeaveTheBounds) {
  using Change = void (QOR3DViewpoint::*)(QOR3DRep*);
  // Pairs each way of adding a rep with the one that takes it out of the same layer.
  constexpr std::pair<Change, Change> layers[] = {
      {&QOR3DViewpoint::AddRep, &QOR3DViewpoint::RemoveReps},
      {&QOR3DViewpoint::AddFurtiveRep, &QOR3DViewpoint::RemoveFurtiveReps},
      {&QOR3DViewpoint::AddOnTopRep, &QOR3DViewpoint::RemoveOnTopReps},
      {&QOR3DViewpoint::AddPrehighlightRep, &QOR3DViewpoint::RemovePrehighlightReps}};
  const Held<QOR3DBagRep> root(QOR3DBagRep::CreateRep());
  viewpoint->GetBagSG()->AttachTo(root.get());  // parts of the scene lie deeper then
  AddSphere(*viewpoint, QORMathPointf(), 1);
  for (const auto& [add, remove] : layers) {
    QOR3DCustomRep* const far = QOR3DCustomRep::CreateRep();
    far->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(100, 0, 0), 1));
    (viewpoint.get()->*add)(far);
    // The spheres reach from -1 to 101 along x, so one around both has a radius of 51. Once the
    // distant part is gone the radius must be exactly 1 again, or stale bounds are in use.
    EXPECT_GT(viewpoint->GetBoundingSphere().GetRadius(), 50);
    (viewpoint.get()->*remove)(far);
    EXPECT_EQ(viewpoint->GetBoundingSphere().GetRadius(), 1);
    far->Destroy();
  }
}

TEST_F(ViewpointTest, HighlightedRepsComeAndGoInAnyOrder) {
  constexpr int count = 50;
  QOR3DRep* reps[count];
  for (QOR3DRep*& rep : reps) {
    rep = QOR3DBagRep::CreateRep();
    // The test's own reference keeps the rep alive after its removal; it is given back before
    // Destroy.
    rep->AddRef();
    viewpoint->AddRepForHighlight(rep);
    // Adding a rep twice must leave a single entry, as the size checked below shows.
    viewpoint->AddRepForHighlight(rep);
  }
  list<QORRep>& highlighted = viewpoint->GetHighlightRepList();
  ASSERT_EQ(highlighted.Size(), count);
  for (int i = 0; i < count; ++i) {
    // 7 and 50 have no common divisor, so the index visits each rep once, in the order 0, 7, 14 up
    // to 49, then 6, 13 and so on.
    QOR3DRep* const rep = reps[i * 7 % count];
    viewpoint->RemoveRepFromHighlight(rep);
    EXPECT_LT(highlighted.Find(rep), 0);
    EXPECT_EQ(highlighted.Size(), count - 1 - i);
    EXPECT_EQ(rep->GetNbParents(), 0);
  }
  for (QOR3DRep* const rep : reps) {
    rep->Release();
    rep->Destroy();
  }
}

// Counts how often somebody asks for its bounds.
class CountingRep : public QOR3DBagRep {
 public:
  static CountingRep* Create() { return new CountingRep; }
  // Counts and then lets the base class do the work, so the bounds stay those of an ordinary bag.
  void ComputeBoundingElement(int show) override {
    ++computations;
    QOR3DBagRep::ComputeBoundingElement(show);
  }
  int computations = 0;
};

TEST_F(ViewpointTest, AFrameCloneShowsTheSceneWithoutVisitingIt) {
  CountingRep* const rep = CountingRep::Create();
  viewpoint->AddRep(rep);
  // Computes the bounds in advance; the count is then reset, so that it shows only what the clones
  // cause.
  viewpoint->GetBoundingSphere();
  rep->computations = 0;
  const uint32_t references = rep->GetRefCount();

  // The second clone is made after the first has gone, so anything the first left in the shared
  // scene would show.
  for (int frame = 0; frame < 2; ++frame) {
    const ViewpointPtr clone(viewpoint->FullClone());
    ASSERT_EQ(clone->GetRepList().Size(), 1);
    // The clone lists the viewpoint's whole bag as its one rep, which is why the reps inside need
    // neither a visit nor another reference.
    EXPECT_EQ(clone->GetRepList()[0], viewpoint->GetBag());
    EXPECT_EQ(clone->GetHighlightRepList().Size(), 1);
    EXPECT_EQ(clone->GetDisplayListPool(), viewpoint->GetDisplayListPool());
    clone->CreateViewport(Width, Height, PixelsPerMM, 1);
  }
  EXPECT_EQ(rep->computations, 0);
  EXPECT_EQ(rep->GetRefCount(), references);
  EXPECT_EQ(viewpoint->GetRepList().Size(), 1);
  // A clone that had entered itself as a parent of the bag would still be listed here.
  EXPECT_EQ(viewpoint->GetBag()->GetNbParents(), 0);
}

TEST_F(ViewpointTest, CopiesKeepTheirOwnReps) {
  viewpoint->AddRep(QOR3DBagRep::CreateRep());
  viewpoint->SetStereoViewpoint(new QOR3DViewpoint, nullptr);
  viewpoint->SetOrigin(QORMathPointf(1, 2, 3));
  const ViewpointPtr copy(viewpoint->Clone());
  EXPECT_EQ(copy->GetRepList().Size(), 0);
  QOR3DViewpoint *left, *right, *ownLeft;
  viewpoint->GetStereoViewpoint(ownLeft, right);
  copy->GetStereoViewpoint(left, right);
  EXPECT_NE(left, nullptr);
  // The copy has an eye of its own, so changing one viewpoint's eyes can't disturb the other's.
  EXPECT_NE(left, ownLeft);

  viewpoint->SetStereoViewpoint(nullptr, ownLeft);  // the other eye, without another reference
  viewpoint->SetStereoViewpoint(ownLeft, new QOR3DViewpoint);
  viewpoint->GetStereoViewpoint(left, right);
  // The same two pointers come back crosswise. Releasing the old eyes before taking the new ones
  // would destroy what is being passed in.
  viewpoint->SetStereoViewpoint(right, left);
  // Release returns the remaining count, so adding one first lets the test read it: the viewpoint
  // holds exactly one.
  left->AddRef();
  EXPECT_EQ(left->Release(), 1u);
  copy->GetStereoViewpoint(left, right);

  // This one has no eyes, so assigning it must also take away those that the copy had.
  const ViewpointPtr other(new QOR3DViewpoint);
  *copy = *other;
  copy->GetStereoViewpoint(left, right);
  EXPECT_EQ(left, nullptr);
  EXPECT_EQ(copy->GetOrigin(), QORMathPointf(0, 0, 0));
  other->Rotate({0.1f, 0.2f, 0.3f}, {});
  *copy = *other;
  EXPECT_EQ(copy->GetMatrix().IsEqualTo(other->GetMatrix()), 1);
}

TEST_F(ViewpointTest, ARawCloneChangesOnItsOwn) {
  QORViewpoint* block = nullptr;
  // A null block makes Clone provide the memory and store its address, and the clone lies at its
  // start.
  QOR3DViewpoint* const clone = static_cast<QOR3DViewpoint*>(viewpoint->Clone(&block));
  ASSERT_EQ(clone, block);
  EXPECT_FALSE(clone->IsMalloced());
  clone->SetOrigin(QORMathPointf(1, 1, 1));
  // The clone doesn't carry the subscription, so its changes don't reach the listeners of the
  // original.
  EXPECT_EQ(TakeModifications(), 0);
  EXPECT_EQ(viewpoint->GetOrigin(), QORMathPointf(0, 0, 0));
  // The block isn't null this time and is used again: the clone takes on the original's state, and
  // its origin of (1, 1, 1) is gone.
  viewpoint->Clone(&block);
  EXPECT_EQ(clone->GetOrigin(), QORMathPointf(0, 0, 0));
  // The clone doesn't own its memory, so the block is freed directly instead of through Release.
  std::free(block);
}

}  // namespace
