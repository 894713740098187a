// What the driver makes of environments, against closed forms.

#include <cmath>
#include <gtest/gtest.h>

#include "System/QORHolder.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisEnvMapGenConfig.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/QORMaterialIBLParameters.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"
#include "textures/QOREnvMapGenerator.h"
#include "textures/QOREnvironmentMap.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizDDS.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/VisTextureFactory.h"

namespace {

using Color = QOREnvironmentMap::Color;

// Evaluates the light once for each texel direction of a map and copies the result into a float
// image, so a test can describe surroundings as a function of the direction.
QORHolder<QORPixelImage> MakeLatLong(const std::function<Color(const QORMathVectorf&)>& light) {
  const QOREnvironmentMap map(64, light);
  QORHolder<QORPixelImage> image(new QORPixelImage(map.GetWidth(), map.GetHeight(), RGBA_f));
  float* pixels = image->GetFloatingPixelsToModify();
  // The copy returns the place after the last float written, so pixels moves on by four floats a
  // texel. The texels must come in the order of the image's rows.
  for (const Color& texel : map.GetTexels()) pixels = std::ranges::copy(texel, pixels).out;
  return image;
}

IVisTexturePtr ToTexture(const QORHolder<QORPixelImage>& image) {
  return VisTextureFactory::CreateTexture(image.get(), false, true);
}

Color WhiteAbove(const QORMathVectorf& to) {
  return to.z > 0 ? Color{1, 1, 1, 1} : Color{0, 0, 0, 1};
}

// By the faces of a cube map.
constexpr uint32_t SixColors[] = {0xFF0000, 0x00FFFF, 0x00FF00, 0xFF00FF, 0x0000FF, 0xFFFF00};

// Gives the colour of the cube face that a direction points at, which is the face of its largest
// component. For (0.2, -0.9, 0.1) that is the fourth entry, -y, hence 0xFF00FF.
Color SixSides(const QORMathVectorf& to) {
  // The order must be that of SixColors, since the position of the maximum is the index into it.
  const float sides[] = {to.x, -to.x, to.y, -to.y, to.z, -to.z};
  const uint32_t color = SixColors[std::ranges::max_element(sides) - sides];
  // Each channel is either 0 or 0xFF, so one bit of it is enough to get 0 or 1: bit 23 for red,
  // bit 15 for green and bit 0 for blue.
  return {static_cast<float>(color >> 23), static_cast<float>(color >> 15 & 1), static_cast<float>(color & 1),
          1};
}

QORHolder<QORVizCubicEnvMap> MakeCube() {
  QORHolder<QORVizCubicEnvMap> cube(new QORVizCubicEnvMap(4, 4, RGB));
  for (int side = 0; side < 6; ++side) {
    const QORHolder<QORVizFacePixelImage> face(new QORVizFacePixelImage(4, 4, QORViz_CubeMap{side}, RGB));
    // A face has 4 * 4 texels of 3 bytes, which makes 48. The shift is 16, 8 and 0 in turn, so
    // 0x00FFFF is written as the bytes 00, FF, FF.
    for (int i = 0; i < 48; ++i)
      face->GetPixelsToModify()[i] = static_cast<uint8_t>(SixColors[side] >> (16 - 8 * (i % 3)));
    cube->AddFace(face.get());
  }
  return cube;
}

TEST(EnvMapGenerator, AConstantStaysAndAWhiteHalfFollowsTheCosine) {
  const auto constant = MakeLatLong([](const QORMathVectorf&) { return Color{3, 2000, 0, 1}; });
  void* handle;
  QORVizTextureWithMipMap* result;
  // A height of 50 is halved, rounding down, to 25, 12, 6, 3 and 1, which makes the six levels
  // expected below. GetMipMap counts them from 1.
  ASSERT_EQ(QOREnvMapGenerator::Begin({.source = constant.get(), .height = 50}, 64, handle), S_OK);
  QOREnvMapGenerator::StepLatLong(handle, result);
  ASSERT_EQ(result->GetMipMapCount(), 6u);
  for (unsigned level = 1; level <= 6; ++level) {
    const QOREnvironmentMap map(result->GetMipMap(level));
    for (const Color& texel : map.GetTexels())
      ASSERT_NEAR(texel[0] + texel[1] / 1000 + texel[2], 4, 1e-4) << level;
  }
  QOREnvMapGenerator::End(handle);

  const auto half = MakeLatLong(WhiteAbove);
  QOREnvMapGenerator::Begin(
      {.source = half.get(), .convolution = QOREnvMapGeneratorDesc::Lambert, .height = 32, .levelCount = 1},
      4096, handle);
  QOREnvMapGenerator::StepLatLong(handle, result);
  const QOREnvironmentMap lambert(result);
  // At this angle from the zenith the cosine-weighted share of the white half is (1 + cos) / 2: 1
  // straight up, 0.5 at the horizon and close to 0 straight down.
  for (float angle = 0; angle < 3.2f; angle += 0.3f)
    EXPECT_NEAR(lambert.Toward({std::sin(angle), 0, std::cos(angle)})[0], (1 + std::cos(angle)) / 2, 0.005);
  QOREnvMapGenerator::End(handle);
  // Without a source there is nothing to convolve, and Begin has to say so by its result.
  EXPECT_EQ(QOREnvMapGenerator::Begin({.height = 32}, 1, handle), E_INVALIDARG);

  const QOREnvironmentMap source(half.get());
  // About 17 degrees above the horizon. A narrow lobe still sees nearly only white there, while
  // the widest one spreads like the cosine and so has to agree with the Lambert map, at about (1 +
  // 0.29) / 2 = 0.64.
  const QORMathVectorf low(1, 0, 0.3f);
  EXPECT_GT(source.ConvolveGGX(0.2f, 64, 256).Toward(low)[0], 0.95f);
  EXPECT_NEAR(source.ConvolveGGX(1, 64, 256).Toward(low)[0], lambert.Toward(low)[0], 0.03f);
}

// A white ball of radius 1, seen from +z, in an environment without any light.
class EnvironmentPicture : public testing::Test {
 protected:
  // Strips the environment of its lights, plane, illumination and backgrounds, so what a test sees
  // comes from what it adds. The support is given the environment once; later changes to it show
  // in the next frame.
  EnvironmentPicture() {
    stage.GetViewpoint().SetMain3DViewpoint(1);
    stage.Add(ball);
    environment->RemoveAllLights();
    environment->RemovePlane();
    environment->RemoveGlobalIllumination();
    environment->RemoveAllBackgrounds();
    support.SetInfiniteEnvironment(environment.get());
  }
  // The red of the ball where its normal has these x and y, from 0 to 1.
  float RedAt(float x, float y) const { return (ColorAt(x, y) >> 16) / 255.f; }
  // The ball's centre is at pixel (100, 75), a unit is 50 pixels and rows count downwards, so
  // (0.5, 0.2) is read at (125, 65). Coordinates beyond 1 reach past the ball. The shift drops
  // alpha and leaves 0xRRGGBB. Nothing is drawn here, so a test must call Draw first.
  uint32_t ColorAt(float x, float y) const {
    return stage.At(static_cast<int>(100 + 50 * x), static_cast<int>(75 - 50 * y)) >> 8;
  }
  // The direction is the way the light travels: (-1, 0, 0) lights the side of the ball that faces
  // +x.
  static QORVisLightEnvData MakeLight(const QORMathDirectionf& direction) {
    QORVisLightEnvData light;
    light._direction = direction;
    light._kDiff = 1;
    return light;
  }
  // Looking along +x with z up, the right of the picture is -y. The second coordinate of RedAt and
  // ColorAt is then the z of the normal, and the visible half of the ball faces -x.
  void LookFromTheSide() {
    stage.GetViewpoint().SetOrigin({-10, 0, 0});
    stage.GetViewpoint().SetSightDirection({1, 0, 0});
    stage.GetViewpoint().SetUpDirection({0, 0, 1});
  }
  void LightBy(const IVisTexturePtr& map) {
    QORVisProceduralIBLData sky;
    sky.SetInputMap(map);
    environment->SetSkyLighting(sky);
  }

  Stage stage;
  QORSupport& support = stage.GetSupport();
  QOR3DCustomRep* const ball = MakeBall(0, 0, 0, 1, 0xFFFFFFFF);
  const QORHolder<QORVisInfiniteEnvironment> environment{QORVisInfiniteEnvironment::Create()};
};

TEST_F(EnvironmentPicture, ALightFollowsTheCosineLawAndALampTheEye) {
  environment->AddLight(MakeLight({-1, 0, 0}));
  stage.Draw();
  // The normal's x is the cosine to this light: 0.75 gives 0.75, while -0.5 faces away and is cut
  // to 0.
  for (const float x : {-0.5f, 0.25f, 0.75f}) EXPECT_NEAR(RedAt(x, 0.2f), std::max(x, 0.f), 0.02f);
  LookFromTheSide();
  stage.Draw();
  EXPECT_EQ(RedAt(0.5f, 0), 0);

  // The same direction now counts in the camera's frame, so the lamp shines from the right of the
  // picture wherever the eye is.
  environment->AddMinerLamp(MakeLight({-1, 0, 0}));
  stage.Draw();
  EXPECT_NEAR(RedAt(0.5f, 0), 0.5f, 0.02f);
}

TEST_F(EnvironmentPicture, LampsOfTheSceneShineOnWhereTheDefaultLightsGiveWay) {
  QOR3DLightSourceRep* const lamp =
      QOR3DLightSourceRep::CreateRep(QORPositionalLight, {}, {0, 0, 0}, {0, 0, -1}, 180);
  // At a distance of 1000 the lamp's rays reach the ball almost parallel, so the cosine law for a
  // directional light holds within the tolerance.
  stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(1000, 0, 0)), lamp));
  // The comma draws before the two values are read. Their difference cancels light that falls
  // equally on both sides and leaves the lamp's share.
  const auto getShine = [this] { return stage.Draw(), RedAt(0.6f, 0) - RedAt(-0.6f, 0); };
  EXPECT_NEAR(getShine(), 0.6f * 0.5f, 0.02f);
  // In this mode the lamp gives way to an environment, so it is dark here and shines again once
  // "None" has taken the environment away.
  lamp->SetApplicativeMode(1);
  EXPECT_EQ(getShine(), 0);
  support.SetInfiniteEnvironment("None");
  EXPECT_NEAR(getShine(), 0.6f * 0.5f, 0.02f);
}

TEST_F(EnvironmentPicture, ASkyLightsByTheNormalUnlessARepHasItsOwn) {
  LookFromTheSide();
  LightBy(ToTexture(MakeLatLong(WhiteAbove)));
  stage.Draw();
  // From the side the second coordinate is the normal's z, so -0.8 expects 0.1, 0 expects 0.5 and
  // 0.5 expects 0.75.
  for (const float z : {-0.8f, 0.f, 0.5f}) EXPECT_NEAR(RedAt(0.1f, z), (1 + z) / 2, 0.02f);

  const QORHolder<QORMaterialIBLParameters> local(new QORMaterialIBLParameters);
  local->SetLocalDiffuseTexture(ToTexture(MakeLatLong([](const QORMathVectorf&) {
    return Color{1, 0, 0, 1};
  })));
  const QORHolder<QORGraphicMaterial> material(new QORGraphicMaterial);
  material->SetMaterialPropertiesActivation(0);
  QORMaterialApplication application(material.get(), 1, 0);
  QORMaterialApplicationOperations::AddIBLParameters(&application, local.get(), nullptr);
  ball->AddMaterialApplication(application);
  support.SetViewMode(QORViewMaterials, 1);
  stage.Draw();
  // The white sky alone gave a grey of about 0.1 here. Full red without green or blue shows that
  // the local map has replaced it and is not added to it.
  EXPECT_EQ(ColorAt(0, -0.8f), 0xFF0000u);
}

TEST_F(EnvironmentPicture, AShotOfTheBackgroundsLightsTheScene) {
  // Counts the faces of the cube maps that are rendered, which tells how often a shot has been
  // taken.
  struct Config final : QORVisEnvMapGenConfig {
    void BeginCubeMapFaceRender(QORSupport&, QOR3DViewpoint&) override { ++faces; }
    int faces = 0;
  };
  const QORHolder<Config> config(new Config);
  support.GetLetter().SetEnvMapGenConfig(config.get());
  QORVisBackgroundEnvData background;
  background._color = {255, 0, 0, 255};
  environment->AddBasicBackground(background);
  QORVisProceduralIBLData sky;
  sky._inputType = QORVisProceduralIBLData::Shot;
  environment->SetSkyLighting(sky);
  stage.Draw();
  // Nothing has changed since the first frame, so this one must reuse the shot: the count stays at
  // the six faces of one cube.
  stage.Draw();
  EXPECT_EQ(ColorAt(0, 0), 0xFF0000u);
  EXPECT_EQ(config->faces, 6);
  background._color = {0, 0, 255, 255};
  // A changed background makes the shot stale, so six more faces are rendered and the ball turns
  // blue.
  environment->ModifyBackground(0, background);
  stage.Draw();
  EXPECT_EQ(ColorAt(0, 0), 0xFFu);
  EXPECT_EQ(config->faces, 12);
}

TEST_F(EnvironmentPicture, AMirrorBallShowsTheSidesOfACubeMapAndOfItsLatLongMap) {
  const auto cube = MakeCube();
  support.SetViewMode(QORViewMaterials, 1);
  support.GetLetter().ActivateAppearance({.type = VisAppearance::CustomMetal, .shininess = 1});
  // Where the mirror shows each side, in the order of SixColors. The ray that comes back from
  // normal n is (2 nz nx, 2 nz ny, 2 nz nz - 1). At x = 0.7 it is close to (1, 0, 0.02), hence +x;
  // at (0.68, 0.68), near the rim, it is about (0.37, 0.37, -0.85), hence -z.
  const float places[6][2] = {{0.7f, 0}, {-0.7f, 0}, {0, 0.7f}, {0, -0.7f}, {0, 0}, {0.68f, 0.68f}};
  for (const IVisTexturePtr& map :
       {VisTextureFactory::CreateTexture(cube.get(), false, true), ToTexture(MakeLatLong(SixSides))}) {
    LightBy(map);
    stage.Draw();
    for (int side = 0; side < 6; ++side)
      EXPECT_EQ(ColorAt(places[side][0], places[side][1]), SixColors[side]) << side;
  }

  // Of this one a shot is taken, which gives half of its light.
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Own"));
  QORVisAmbiance::Background::LatLong background;
  background.image = ToTexture(MakeLatLong(SixSides));
  ambiance->SetBackground(background);
  ambiance->SetSkyLight({.intensity = 0, .activation = true});
  support.GetLetter().SetAmbiance(ambiance.get(), nullptr);
  stage.Draw();
  // At half the light a full channel no longer reads 0xFF, so only the top bit of each is
  // compared: 128 or more counts as lit.
  for (int side = 0; side < 6; ++side)
    EXPECT_EQ(ColorAt(places[side][0], places[side][1]) & 0x808080, SixColors[side] & 0x808080) << side;
  const auto blue = MakeLatLong([](const QORMathVectorf&) { return Color{0, 0, 1, 1}; });
  // The texture is changed in place and the ambiance is not told, so the shot has to be renewed on
  // account of the texture's contents. This place was red before.
  background.image.GetTexture()->Update(blue.get(), 0, false, true);
  stage.Draw();
  EXPECT_EQ(ColorAt(places[0][0], places[0][1]) & 0x808080, 0x80u) << "the picture was painted over";
}

TEST_F(EnvironmentPicture, TheFarSideDoesNotShowAlongTheOutline) {
  QORVisBackgroundEnvData blue;
  blue._color = {0, 0, 255, 255};
  environment->AddBasicBackground(blue);
  environment->AddLight(MakeLight({0, 0, -1}));
  LookFromTheSide();
  stage.Draw();
  int darkCount = 0;
  // The rows end half a unit above the ball's centre. The front of the ball gets at least half of
  // the light there and the background is blue, so a pixel with each channel below 64 belongs to
  // neither.
  for (int y = 0; y < (Stage::Height - Stage::PixelsPerUnit) / 2; ++y)
    for (int x = 0; x < Stage::Width; ++x) darkCount += (stage.At(x, y) >> 8 & 0xC0C0C0) == 0;
  EXPECT_EQ(darkCount, 0);
}

TEST_F(EnvironmentPicture, ExposureAndTheCurvesComeBeforeTheCut) {
  environment->AddLight(MakeLight({0, 0, -1}));
  // A gamma of 1 leaves the values linear, so they can be compared with the formulas directly.
  QORVisGammaCorrectionData gamma;
  gamma._activation = 1;
  gamma._value = 1;
  environment->SetGammaCorrection(gamma);
  // The exposure is a power of two and the ball's centre gets a light of 1, so the curve receives
  // 2 for an exponent of 1 and 0.5 for -1.
  const auto show = [this](float exponent, const auto& curve) {
    QORVisExposureFixData exposure;
    exposure._value = exponent;
    environment->SetExposure(exposure);
    environment->SetToneMapping(curve);
    stage.Draw();
    return RedAt(0, 0);
  };
  EXPECT_NEAR(show(1, QORVisToneMappingFilmicALUData()),
              (0.942 / 1.54 - 1 / 30.0) / (27.9348 / 31.0168 - 1 / 30.0), 0.01);
  // 2 / (1 + 2). If the light were cut to 1 before the curve, this would be 1 / 2.
  EXPECT_NEAR(show(1, QORVisToneMappingReinhardData()), 2 / 3.0, 0.01);
  QORVisToneMappingPhotographicData photographic;
  photographic._crushBlacks = photographic._burnHighlights = 0;
  // 0.5 / (1 + 0.5). With _burnHighlights at 1, as below, the same light comes through as 0.5.
  EXPECT_NEAR(show(-1, photographic), 1 / 3.0, 0.01);
  photographic._burnHighlights = 1;
  EXPECT_NEAR(show(-1, photographic), 0.5, 0.01);
}

TEST_F(EnvironmentPicture, BackgroundsTurnWithTheAmbianceAndOneInFrontIsBlended) {
  QORVisBackgroundEnvData veil;
  veil._color = {255, 0, 0, 128};
  veil._position = QORVisBackgroundEnvData::FrontBackground;
  environment->AddBasicBackground(veil);
  stage.Draw();
  // The ball is black without a light, so what shows is the veil's own share, 128 / 255. Were the
  // veil behind the ball, this would be 0.
  EXPECT_NEAR(RedAt(0, 0), 0.5f, 0.01f);

  LookFromTheSide();
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Own"));
  QORVisAmbiance::Background::LatLong background;
  background.image = ToTexture(MakeLatLong(SixSides));
  ambiance->SetBackground(background);
  support.GetLetter().SetAmbiance(ambiance.get(), nullptr);
  stage.Draw();
  EXPECT_EQ(stage.At(20, 60) >> 8, SixColors[QORVizPositiveX]);
  // Turning the picture by 90 degrees about z brings what lay at -y to +x, which is where the
  // camera looks.
  ambiance->SetRotationAngles(0, 0, 90);
  stage.Draw();
  EXPECT_EQ(stage.At(20, 60) >> 8, SixColors[QORVizNegativeY]);
  // The identity also clears the angles set before, so the first picture is back.
  ambiance->SetTransformation(QORMathTransformation());
  stage.Draw();
  EXPECT_EQ(stage.At(20, 60) >> 8, SixColors[QORVizPositiveX]);

  // In a sphere that the eye at -10 almost touches, the far side lay to the left of a camera at its right.
  stage.GetViewpoint().SetProjectionType(QORProjectionPerspective);
  const auto look = [&](float size, const QORMathPoint& camera) {
    ambiance->SetBackgroundGeometry(QORVisAmbiance::BackgroundGeometry{size, camera});
    stage.Draw();
    return stage.At(20, 60) >> 8;
  };
  ambiance->SetBackgroundGeometry(QORVisAmbiance::BackgroundGeometry::Sphere());
  EXPECT_EQ(look(11, {}), SixColors[QORVizPositiveX]);
  // The far wall is met near (11, 0, 0). From this camera that point lies in the direction (11,
  // 20, 0), whose largest component is +y, so the picture's +y side shows there.
  EXPECT_EQ(look(11, {0, -20, 0}), SixColors[QORVizPositiveY]);
}

TEST_F(EnvironmentPicture, ALightThatIsRemovedFromAnAmbianceIsGone) {
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Own"));
  support.GetLetter().SetAmbiance(ambiance.get(), nullptr);
  QORVisAmbiance::Light light;
  light.SetDirection({0, 0, -1});
  light.axis = QORVisAmbiance::Light::eGlobal;
  light.value = 3;
  ambiance->AddLight(light);
  stage.Draw();
  const float lit = RedAt(0, 0);
  ambiance->RemoveLight(0);
  stage.Draw();
  // Compared with the lit frame and not with 0, since the ambiance may hold other light of its
  // own.
  EXPECT_LT(RedAt(0, 0), lit);
  EXPECT_TRUE(support.IsEnvironmentActivated("Update"));
  ball->SetShowMode(1, 0);
  EXPECT_FALSE(support.IsEnvironmentActivated("Update"));
}

TEST_F(EnvironmentPicture, TheGroundLiesBeyondTheFarPlaneAndItsGridMayBeOfAnySize) {
  QORVisPlaneEnvData ground;
  ground._positionMode = QORVisPlaneEnvData::QORVisPositionManual;
  // Far below the ball, but seen from +z the ball still covers the middle: the ground has to show
  // around it and end at its radius of 1.9, between the points 1.5 and 1.95.
  ground._origin = {0, 0, -1000};
  ground._radius = 1.9f;
  ground._radialRatioFading = 95;
  ground._lightColorActivation = ground._backgroundGeneration = 0;
  ground._color = {0, 255, 0, 255};
  ground._gridNum = 1000000000;
  environment->SetPlane(ground);
  stage.Draw();
  EXPECT_EQ(std::tuple(ColorAt(0, 0), ColorAt(1.5f, 0), ColorAt(1.95f, 0)), std::tuple(0u, 0x00FF00u, 0u));
  ground._gridNum = 4;
  environment->SetPlane(ground);
  stage.Draw();
  // With 4 the lines are 1.9 / 4 = 0.475 apart. The third one is at 1.425, while (1.2, 0.2) lies
  // inside a cell and keeps the plain colour.
  EXPECT_LT(ColorAt(1.425f, 0.2f), 0x00A000u);
  EXPECT_EQ(ColorAt(1.2f, 0.2f), 0x00FF00u);
  // Takes the ground out of the picture, so the point that was green a frame ago is black.
  support.GetLetter().FilterGround(1);
  stage.Draw();
  EXPECT_EQ(ColorAt(1.2f, 0.2f), 0u);
}

class PicturesFromFiles : public EnvironmentPicture {
 protected:
  PicturesFromFiles() { LookFromTheSide(); }
  // Its left half has the first colour.
  QORString Write(const char* name, uint32_t left, uint32_t right) const {
    const QORHolder<QORPixelImage> image(new QORPixelImage(8, 8, RGB));
    // 8 * 8 texels of 3 bytes make 192, and i / 3 % 8 is the column: byte 12 begins column 4, the
    // first of the right half.
    for (int i = 0; i < 192; ++i)
      image->GetPixelsToModify()[i] =
          static_cast<uint8_t>((i / 3 % 8 < 4 ? left : right) >> (16 - 8 * (i % 3)));
    const QORString path(folder.Path(name));
    EXPECT_EQ(image->WriteToFile("PNG", path), 0);
    return path;
  }
  // Draws a frame of its own on each call, so a change made just before it is already in the
  // picture.
  uint32_t BackgroundAt(int x, int y) {
    stage.Draw();
    return stage.At(x, y) >> 8;
  }

  TemporaryDirectory folder;
};

TEST_F(PicturesFromFiles, SixOfThemSurroundTheScene) {
  QORVisTexturedBackgroundEnvData cube;
  const char* const names[] = {"top.png", "bottom.png", "front.png", "back.png", "right.png", "left.png"};
  // Each picture has its own colour on the left and the next one's on the right, so a swapped,
  // mirrored or turned picture gives a wrong pair.
  for (int i = 0; i < 6; ++i) cube._textureFiles[i] = Write(names[i], SixColors[i], SixColors[(i + 1) % 6]);
  environment->AddTexturedBackground({}, cube);
  const auto expectTwo = [this](uint32_t left, uint32_t right) {
    EXPECT_EQ(BackgroundAt(20, 75), left);
    EXPECT_EQ(BackgroundAt(180, 75), right);
  };
  expectTwo(SixColors[2], SixColors[3]);
  stage.GetViewpoint().SetSightDirection({0, -1, 0});
  expectTwo(SixColors[4], SixColors[5]);
  // The up direction changes first, because the old one, +z, would be parallel to the new sight
  // direction. Tilting the view from +x up to +z turns its top towards -x.
  stage.GetViewpoint().SetUpDirection({-1, 0, 0});
  stage.GetViewpoint().SetSightDirection({0, 0, 1});
  expectTwo(SixColors[0], SixColors[1]);
}

TEST_F(PicturesFromFiles, OneFillsTheViewOrIsFittedToIt) {
  QORVisTextured2DBackgroundEnvData flat;
  flat._textureFile = Write("flat.png", 0xFF0000, 0x0000FF);
  environment->Add2DTexturedBackground({}, flat);
  EXPECT_EQ(BackgroundAt(5, 5), 0xFF0000u);
  EXPECT_EQ(BackgroundAt(195, 145), 0x0000FFu);

  using Plate = QORVisAmbiance::Background::BackPlate;
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Own"));
  Plate plate;
  plate.image = flat._textureFile;
  // The picture is square and the view is 200 by 150. Fitted to the height it is 150 wide and
  // leaves 25 pixels free on each side, so x = 5 is empty and x = 30 is not. The other two
  // scalings cover the full width.
  for (const auto& [scaling, corner] :
       {std::pair{Plate::eFitWidth, 0xFF0000u}, {Plate::eFitHeight, 0u}, {Plate::eBestFit, 0xFF0000u}}) {
    plate.sizeScaling = scaling;
    ambiance->SetBackground(plate);
    support.GetLetter().SetAmbiance(ambiance.get(), nullptr);
    EXPECT_EQ(BackgroundAt(5, 75), corner) << scaling;
    EXPECT_EQ(BackgroundAt(30, 5), 0xFF0000u) << scaling;
  }
}

TEST_F(PicturesFromFiles, OneLightsAnAmbianceAndIsItsBackground) {
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Own"));
  QORVisAmbiance::EnvironmentLight light;
  light.type = QORVisAmbiance::EnvironmentLight::eLatLong;
  // Both halves are alike, so light of one colour comes from all around and the white ball must
  // take on exactly that colour.
  light.image = Write("light.png", 0x00FF00, 0x00FF00);
  QORVisAmbiance::Background::LatLong background;
  background.image = light.image;
  ambiance->SetBackground(background);
  ambiance->SetEnvironmentLight(light);
  support.GetLetter().SetAmbiance(ambiance.get(), nullptr);
  EXPECT_EQ(BackgroundAt(5, 5), 0x00FF00u);
  EXPECT_EQ(ColorAt(0, 0), 0x00FF00u);
}

TEST_F(PicturesFromFiles, InstalledMapsOfAPresetSurroundAndLightTheScene) {
  const auto cube = MakeCube();
  for (const char* const name : {"Road_CubeMap.dds", "Road_IBL_Diffuse.dds", "Road_IBL_Specular.dds"})
    EXPECT_EQ(SaveTextureIntoDDSFile(QORUnicodeString(folder.Path(name)), cube.get()), S_OK);
  // The path must be set before the preset is chosen, and it is unset only after a frame has been
  // drawn with the maps.
  setenv("QORGraphicPath", folder.Path().c_str(), 1);
  support.SetInfiniteEnvironment("Road");
  // The first initialiser draws the frame and the second reads from it, so their order matters.
  const uint32_t ahead = BackgroundAt(20, 75), ball = ColorAt(0, 0);
  unsetenv("QORGraphicPath");
  EXPECT_TRUE(ahead > 0x800000 && (ahead & 0xFFFF) == 0) << std::hex << ahead;
  // Ahead is +x, which is red, but the visible half of the ball faces -x and gets that side's
  // cyan: much green and blue, little red.
  EXPECT_TRUE((ball & 0xFFFF) > 0x8080 && ball >> 16 < 0x20) << std::hex << ball;
}

TEST_F(EnvironmentPicture, APureWhiteStudioIsBrightWithoutItsMaps) {
  support.SetInfiniteEnvironment("OVL_studio_pure_white");
  stage.Draw();
  EXPECT_EQ(stage.At(5, 5), 0xECECEDFFu);
  const float red = RedAt(0, 0);
  EXPECT_GT(red, 0.6f);

  const QORHolder<QORVisInfiniteEnvironment> exposed(
      QORVisInfiniteEnvironment::Create("OVL_studio_pure_white"));
  exposed->SetExposure(QORVisExposureFixData());
  support.SetInfiniteEnvironment(exposed.get());
  stage.Draw();
  // Exposure data with its default values must change nothing, so the result has to be equal and
  // not just near.
  EXPECT_EQ(RedAt(0, 0), red);
}

TEST_F(EnvironmentPicture, AGradientMeetsTheGroundAtTheHorizon) {
  LookFromTheSide();
  QORVisAmbiance::Background::GradientWithHorizon gradient;
  gradient.top = {0, 0, 1, 1};
  gradient.bottom = {1, 0, 0, 1};
  gradient.groundTop = {0, 1, 0, 1};
  gradient.groundBottom = {0, 0, 0, 1};
  const QORHolder<QORVisAmbiance> ambiance(QORVisAmbiance::Create("Own"));
  ambiance->SetBackground(gradient);
  support.GetLetter().SetAmbiance(ambiance.get(), nullptr);
  stage.Draw();
  // The horizon lies at the middle, row 75. Just above it the sky ends in its bottom colour, red;
  // just below it the ground begins with its top colour, green.
  EXPECT_GT(stage.At(5, 73) >> 24, 0xF0u);
  EXPECT_GT(stage.At(5, 76) >> 16 & 0xFF, 0xF0u);
  const uint32_t top = stage.At(100, 0) >> 8;  // 0.2975 high: the lens sees 0.3 up
  // The gradient runs with the sine of the elevation, here about 0.286, which gives a blue of
  // about 73 and a red of about 182.
  const double height = 0.298 / std::hypot(1, 0.298);
  EXPECT_NEAR(top & 0xFF, 255 * height, 2);
  EXPECT_NEAR(top >> 16, 255 * (1 - height), 2);
}

TEST_F(EnvironmentPicture, ALampFadesInTheUnitsOfItsModel) {
  support.SetInfiniteEnvironment("None");
  std::vector<uint32_t> seen;
  for (const float unit : {1.f, 1000.f}) {
    QOR3DLightSourceRep* const lamp =
        QOR3DLightSourceRep::CreateRep(QORPositionalLight, {}, {0, 0, 4 * unit}, {0, 0, -1}, 180);
    // The bag shrinks the model by unit, so both lamps stand at z = 4. The coefficients are for
    // distances in the model's units: 3 away, 0.2 * 3 and 0.01 * 9 become 0.0002 * 3000 and
    // 0.00000001 * 9000000, the same 0.6 and 0.09.
    lamp->SetAttenuationParameters(1, 0.2f / unit, 0.01f / (unit * unit));
    QOR3DBagRep* const model =
        MakeBag(QOR4x4Matrix(QORMathVector(1 / unit, 0, 0), QORMathVector(0, 1 / unit, 0),
                             QORMathVector(0, 0, 1 / unit), QORMathVector(0, 0, 0)),
                lamp);
    stage.Add(model);
    stage.Draw();
    seen.push_back(ColorAt(0.3f, 0));
    // Removed before the next round, so that one lamp alone lights the ball each time.
    model->Destroy();
  }
  EXPECT_EQ(seen[0], seen[1]);
}

TEST_F(EnvironmentPicture, ASpotLightsItsCone) {
  support.SetInfiniteEnvironment("None");
  QOR3DRep* const wall = MakeSquare(0, 0, -1, 5, 0xFFFFFFFF);
  stage.Add(wall);
  QOR3DLightSourceRep* const spot =
      QOR3DLightSourceRep::CreateRep(QORPositionalLight, {}, {0, 0, 4}, {0, 0, -1}, 20);
  spot->SetSpotLightInnerParameters(10);
  stage.Add(MakeBag(QOR4x4Matrix(QORMathVectorf(0, 0, 0)), spot));
  // The ball would cover the middle of the wall, where the cone falls.
  ball->SetShowMode(1, 0);
  stage.Draw();
  const float dark = RedAt(1.95f, 0);
  EXPECT_GT(RedAt(0, 0), dark + 0.4f);
  // The wall is 5 below the lamp, so the inner angle of 10 degrees reaches 0.88 and the outer one
  // of 20 reaches 1.82. The point 0.8 has the full light, 1.3 lies in the fading ring and 1.95 is
  // outside.
  EXPECT_GT(RedAt(1.3f, 0), dark + 0.02f);
  EXPECT_LT(RedAt(1.3f, 0), RedAt(0.8f, 0));

  // The ground of an environment alike.
  QORVisPlaneEnvData ground;
  ground._positionMode = QORVisPlaneEnvData::QORVisPositionManual;
  ground._radius = 100;
  ground._lightColorActivation = 1;
  environment->SetPlane(ground);
  support.SetInfiniteEnvironment(environment.get());
  // The wall would otherwise stand in for the ground in the comparison below.
  wall->SetShowMode(1, 0);
  stage.Draw();
  EXPECT_GT(RedAt(0, 0), RedAt(1.95f, 0) + 0.1f);
}

}  // namespace
