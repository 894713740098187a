// The viewpoint of one eye, and a viewport that is wide enough for both.

#include <cmath>
#include <gtest/gtest.h>

#include "geometry/QOR3DViewport.h"
#include "support/Held.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORViewpointFactory.h"
#include "viewpoint/QORViewportServices.h"

namespace {

// Looks along -z from z = 10, and sees 10 degrees to either side.
Held<QOR3DViewpoint> MakeViewpoint(QORProjectionType projection) {
  Held<QOR3DViewpoint> viewpoint(
      new QOR3DViewpoint({0, 0, 10}, {0, 0, -1}, {0, 1, 0}, 1, 100, projection, 10));
  viewpoint->SetAngle(10);
  viewpoint->SetClippingMode(3);
  viewpoint->CreateViewport(100, 100, 1, 1);
  return viewpoint;
}

// How far to the right the viewport reaches at z = 0.
double GetReach(const QOR3DViewport& viewport) {
  double a[6], b[6], c[6], d[6];
  int count = 6;
  viewport.GetPlanesEquation(a, b, c, d, count);
  // Plane 3 obeys ax + by + cz + d = 0, so at y = z = 0 it crosses the x axis at -d / a; a = -1
  // and d = 2 give 2.
  return -d[3] / a[3];
}

TEST(QORViewportServices, WideningMultipliesAnglesOrDistances) {
  const double degree = M_PI / 180;
  for (const QORProjectionType projection : {QORProjectionParallel, QORProjectionPerspective}) {
    const bool perspective = projection == QORProjectionPerspective;
    // Doubling 10 degrees in perspective reaches 10 * tan(20 degrees), about 3.64, at a distance
    // of 10; in parallel the half width of 10 * tan(10 degrees) doubles to about 3.53.
    const double expected = perspective ? 10 * std::tan(20 * degree) : 20 * std::tan(10 * degree);
    const Held<QOR3DViewpoint> viewpoint = MakeViewpoint(projection);
    QOR3DViewport& viewport = static_cast<QOR3DViewport&>(*viewpoint->GetViewport());
    // Copied before the widening, so that the overload without a viewpoint starts from the same
    // planes.
    QOR3DViewport withoutEye = viewport;
    // A rate of -1 is refused, and the reach below shows that it left no trace.
    EXPECT_FALSE(QORViewportServices::TransformToWidenViewport(*viewpoint, -1));
    EXPECT_TRUE(QORViewportServices::TransformToWidenViewport(*viewpoint, 2));
    EXPECT_NEAR(GetReach(viewport), expected, 1e-4);
    EXPECT_TRUE(QORViewportServices::TransformToWidenViewport(withoutEye, perspective, 2, nullptr));
    EXPECT_NEAR(GetReach(withoutEye), expected, 1e-4);
  }
}

TEST(QORViewportServices, TheRateMakesRoomForBothEyes) {
  const Held<QORSupport> support(new QORSupport(100, 100, nullptr));
  const Held<QOR3DViewpoint> viewpoint = MakeViewpoint(QORProjectionPerspective);
  const auto rate = [&] { return QORViewportServices::ComputeWidenRate(*support, *viewpoint); };
  EXPECT_FLOAT_EQ(rate(), 1.1f);
  support->GetLetter().SetSensorUpdateInfo({.passThroughMode = 0});
  // The result is now -1, a rate that TransformToWidenViewport turns down.
  EXPECT_FLOAT_EQ(rate(), -1);
  support->GetLetter().EnableSinglePassStereo();
  EXPECT_FLOAT_EQ(rate(), 1.01f);
  support->SetStereoMode(1, 2);
  EXPECT_FLOAT_EQ(rate(), 1.4f);
}

TEST(QORViewpointFactory, EyesStandToEitherSide) {
  const Held<QOR3DViewpoint> main = MakeViewpoint(QORProjectionPerspective);
  const auto eyeX = [&main](int eye, int mode) {
    const Held<QOR3DViewpoint> target(new QOR3DViewpoint);
    QORViewpointFactory::CreateStereoViewpoint(*target, *main, static_cast<QORVisEyeType>(eye), mode, 4);
    return target->GetOrigin().x;
  };
  EXPECT_FLOAT_EQ(eyeX(1, 0), 0);
  // The distance of 4 is shared between the eyes, half to each side of x = 0, whereas mode 0 above
  // leaves the eye in the middle.
  EXPECT_FLOAT_EQ(eyeX(1, 1), -2);
  EXPECT_FLOAT_EQ(eyeX(2, 1), 2);
  EXPECT_FLOAT_EQ(eyeX(2, 2), 0.1f);

  QOR3DViewpoint* const right = main->Clone();
  right->SetOrigin({7, 0, 10});
  // Stored viewpoints take precedence over computed ones: eye 2 in mode 1 moves from 2 to the 7 of
  // the right clone.
  main->SetStereoViewpoint(main->Clone(), right);
  EXPECT_FLOAT_EQ(eyeX(2, 1), 7);
  EXPECT_FLOAT_EQ(eyeX(4, 13), 7);
}

}  // namespace
