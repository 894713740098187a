/*
 * Checks the settings of an ambiance: what replaces what, how it compares, how angles and
 * directions become frames, and how pictures are loaded. Values are set through one type and read
 * back through the same or another, so the tests see what is kept and what falls back to defaults.
 * Held owns the ambiances for the length of a test.
 */
#include <gtest/gtest.h>

#include "Image/QORPixelImageIO.h"
#include "ambiance/QORVisAmbiance.h"
#include "support/Held.h"
#include "support/ImageSupport.h"
#include "support/TemporaryDirectory.h"

namespace {

using Ambiance = QORVisAmbiance;

TEST(Ambiance, HoldsOneKindOfEachAndComparesByContent) {
  const Held<Ambiance> ambiance(Ambiance::Create("studio"));
  ambiance->SetBackground(Ambiance::Background::Gradient{.top = {1, 0, 0, 1}});
  ambiance->SetBackground(Ambiance::Background::Color());
  Ambiance::Background::Gradient gradient;
  // The colour has replaced the gradient, so asking for a gradient gives the default one and not
  // the red set before.
  ambiance->GetBackground(gradient);
  EXPECT_EQ(gradient, Ambiance::Background::Gradient());
  EXPECT_EQ(ambiance->GetBackgroundType(), 1);
  ambiance->SetGround(Ambiance::Ground::Physical());
  EXPECT_EQ(ambiance->GetGroundType(), 2);
  ambiance->AddLight({});

  Ambiance::EnvironmentLight light;
  light.type = Ambiance::EnvironmentLight::eCubeMap;
  light.image = QORString("room.dds");
  ambiance->SetEnvironmentLight(light);
  ambiance->SetSkyLight({.activation = true});
  ambiance->GetEnvironmentLight(light);
  // With an active sky light set, the environment light reads back as type 0, though its picture
  // is still named.
  EXPECT_TRUE(light.type == 0 && light.image.GetPath() == "room.dds");

  const Held<Ambiance> clone(ambiance->Clone());
  EXPECT_TRUE(clone->GetID() == "Custom" && *clone == *ambiance);
  clone->SetAmbientOcclusion({.radius = 2});
  // These are the default values again, yet the two differ: having default settings is not the
  // same as having none.
  clone->SetAmbientOcclusion(QORVisAmbiance::RenderSettings::AmbientOcclusion{});
  EXPECT_TRUE(*clone != *ambiance);
}

TEST(Ambiance, TurnsAnglesIntoATransformationAndBack) {
  const Held<Ambiance> from(Ambiance::Create(nullptr)), to(Ambiance::Create(nullptr));
  // The last two put the middle angle at a quarter and three quarters of a turn, where the outer
  // two rotate about the same axis. The frame then fixes just their combination, and the third
  // angle is 0 so that the result is still definite.
  for (const QORMathVectorf angles :
       {QORMathVectorf(10, 20, 30), {350, 300, 200}, {40, 90, 0}, {40, 270, 0}}) {
    from->SetRotationAngles(angles.x, angles.y, angles.z);
    QORMathTransformation transformation;
    from->GetTransformation(transformation);
    to->SetTransformation(transformation);
    QORMathVectorf found;
    to->GetRotationAngles(found.x, found.y, found.z);
    EXPECT_LT((found - angles).Norm(), 1e-3) << angles.x << ' ' << angles.y;
  }
  for (const QORMathDirectionf direction : {QORMathDirectionf(0, 0, 1), {1, 1, 0}, {0, 1, 1}, {1, -2, 3}}) {
    Ambiance::Light light;
    light.SetDirection(direction);
    QORMathDirectionf found;
    light.GetDirection(found);
    EXPECT_LT((found - direction).Norm(), 1e-6);
    // A determinant of 1 means that the frame neither mirrors nor changes volume, whichever
    // direction it was built from.
    EXPECT_NEAR(light.frame.GetDeterminant(), 1, 1e-6);
  }
}

TEST(Ambiance, LoadsAPictureOnceAndMeasuresItsLight) {
  const TemporaryDirectory directory;
  unsigned char* bytes;
  int size;
  // One pixel wide and two high, black in one half and pure green in the other. The function
  // allocates the bytes, and the test has to free them.
  ASSERT_EQ(WriteToMemoryPNGPixelImage(*Make(1, 2, RGB, {0, 0, 0, 0, 255, 0}), bytes, size), 0);
  directory.Write("sky.png", std::string(bytes, bytes + size));
  ::operator delete(bytes);

  const Held<Ambiance> ambiance(Ambiance::Create(nullptr));
  Ambiance::Background::LatLong background;
  Ambiance::EnvironmentLight light;
  light.type = Ambiance::EnvironmentLight::eLatLong;
  light.image = background.image = QORString(directory.Path("sky.png").c_str());
  ambiance->SetBackground(background);
  ambiance->SetEnvironmentLight(light);
  // Green counts with the weight 0.7154 and covers half of the sphere; the black half adds
  // nothing, so the mean is 0.7154 / 2.
  EXPECT_NEAR(ambiance->GetIlluminance(), 0.7154 / 2, 1e-6);
  // Loading puts textures in place of paths. Background and light name the same file and must end
  // up sharing one texture.
  ambiance->LoadAllIVisTexture();
  ambiance->GetBackground(background);
  ambiance->GetEnvironmentLight(light);
  EXPECT_TRUE(light.image.GetTexture() && light.image.GetPath().IsEmpty());
  EXPECT_EQ(light.image.GetTexture(), background.image.GetTexture());
}

}  // namespace
