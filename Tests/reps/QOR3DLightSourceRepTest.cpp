/*
 * Checks how a light rep swaps its primitive on changes, counts the references to a profile image,
 * straightens its frame and ends with its links, and how a whole tree of reps is cleaned away. The
 * tests reach the primitive through GetGP and the process-wide list of lights through CountLights.
 * As that list is shared and the expected counts are absolute, a test that leaves a light behind
 * would upset the counts of those after it.
 */
#include <gtest/gtest.h>
#include <thread>

#include "environment/QORVisLightSourceManager.h"
#include "graph/QORCleanRepsWithoutModel.h"
#include "primitives/QOR3DLightSourceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DFinalBagRep.h"
#include "reps/QOR3DSlaveLightSourceRep.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "textures/QORTexturePixelImage.h"

namespace {

// Called anew after each change, since a setter may put another primitive in place and a reference
// kept from before would be to the former one. The cast is unchecked and relies on element 0 being
// the light primitive.
QOR3DLightSourceGP& GetGP(QOR3DLightSourceRep& light) {
  return static_cast<QOR3DLightSourceGP&>(*light.GetGeomElement(0));
}

// Indexes run up from 0 until GetLight gives null, so the first free index is the count. Without a
// manager it is 0.
int CountLights() {
  int count = 0;
  while (QORVisLightSourceManager::Get() && QORVisLightSourceManager::Get()->GetLight(count)) ++count;
  return count;
}

}  // namespace

TEST(QOR3DLightSourceRep, ChangesReachANewPrimitiveAndTheOldOneForgetsItsRep) {
  QOR3DLightSourceRep* const light =
      QOR3DLightSourceRep::CreateRep(QORPositionalLight, {}, {1, 2, 3}, {0, 0, -1}, 30);
  // Held so that it can still be read once the rep has let go of it.
  const auto old = QORHold(&GetGP(*light));
  light->SetSpotLightParameters(200, 5);
  // Of these values the angle of -10 ends as 0, while the -1 leaves the 5 of the call before.
  light->SetSpotLightParameters(-10, -1);
  light->SetSpotLightInnerParameters(360);
  light->SetSpotLightInnerParameters(120);
  QORMathPointf position;
  QORMathVectorf direction;
  float color[3], intensity, inner, angle;
  GetGP(*light).GatherSpotLightInfo(position, direction, color, intensity, inner, angle);
  EXPECT_EQ(std::tuple(position.z, direction.z, color[2], intensity, inner, angle),
            std::tuple(3, -1, 0.5f, 5, 360, 0));
  // The setters wrote to a new primitive, so the former one keeps the 30 it was created with.
  EXPECT_EQ(old->GetSpotAngle(), 30);
  EXPECT_EQ(old->GetMotherRepConnection(), nullptr);

  light->SetPhysicalPower(40);
  light->SetTubeArea(2, 3);
  float length, radius, power;
  GetGP(*light).GatherTubeLightInfo(position, direction, length, radius, nullptr, power);
  EXPECT_EQ(std::tuple(length, radius, power), std::tuple(2, 3, 40));
  // With a tube area set the light refuses to become non-physical, has no sphere size and no
  // profile.
  EXPECT_FALSE(light->SetPhysical(false) || light->GetSphereAreaSize(radius) || light->GetProfile());
  EXPECT_TRUE(GetGP(*light).IsPhysical());

  const auto last = QORHold(&GetGP(*light));
  EXPECT_EQ(last->GetMotherRepConnection(), light);
  light->Destroy();
  EXPECT_EQ(last->GetMotherRepConnection(), nullptr);
}

TEST(QOR3DLightSourceRep, ProfilesAreCounted) {
  const Held<QORTexturePixelImage> image(new QORTexturePixelImage(1, 1, L));
  // Release returns the count that is left, so taking and giving back one reference reads the
  // count without changing it.
  const auto references = [&] { return image->AddRef(), image->Release(); };
  QOR3DLightSourceRep* const light = QOR3DLightSourceRep::CreateRep();
  EXPECT_TRUE(light->SetProfile(image.get()));
  QOR3DLightSourceRep* const copy = QOR3DLightSourceRep::CreateRep(*light);
  // The light's reference to the profile has to go, be it at this change of type or at its end.
  light->SetType(QORPositionalLight);
  light->Destroy();
  QORTexturePixelImage* profile = nullptr;
  EXPECT_TRUE(copy->GetProfile(&profile));
  copy->Destroy();
  ASSERT_EQ(profile, image.get());
  // One reference is that of image, the other was handed out by GetProfile; both lights have given
  // theirs back.
  EXPECT_EQ(references(), 2u);
  profile->Release();

  const QORMathDirectionf z(0, 0, 1);
  const float size[] = {2, 3};
  const Held<QOR3DLightSourceGP> gp(new QOR3DLightSourceGP(
      QORProfileLight, QORLightSourceMode{}, QORMathPointf(), z, z, z, nullptr, nullptr, nullptr, true, 9,
      image.get(), 180, 0, 180, 1, 0, 0, 0, 1, QORNoArea, size));
  EXPECT_EQ(references(), 2u);
  EXPECT_EQ(gp->GetParameters().areaSize[1], 3);
}

TEST(QOR3DLightSourceRep, AnyFrameBecomesOrthogonal) {
  const QORMathDirectionf none(0, 0, 0), x(1, 0, 0), y(0, 1, 0), diagonal(1, 1, 1);
  // Zero, parallel and slanted axes, each of which must still lead to a full frame.
  const std::array<QORMathDirectionf, 3> frames[] = {
      {none, none, none}, {none, y, x}, {y, y, y}, {diagonal, diagonal, none}, {diagonal, y, x}};
  QOR3DLightSourceRep* const light = QOR3DLightSourceRep::CreateRep();
  // The axes are copied out of the table, so the getters below can write into them.
  for (auto [direction, up, right] : frames) {
    QORMathPointf position;
    light->SetLocationParameters(position, direction);
    light->SetUpAndRightParameters(up, right);
    EXPECT_TRUE(light->CorrectOrthogonalSpace());
    // The first call reports a correction, the second finds nothing left to correct.
    EXPECT_FALSE(light->CorrectOrthogonalSpace());
    light->GetLocationParameters(position, direction);
    light->GetUpAndRightParameters(up, right);
    // For unit vectors the triple product is 1 or -1 just when they are perpendicular; std::abs
    // admits either handedness.
    EXPECT_NEAR(std::abs((direction ^ up) * right), 1, 1e-5);
  }
  light->Destroy();
}

TEST(QOR3DSlaveLightSourceRep, EndsWithItsLastLinkHoweverThatGoes) {
  void (*const ways[])(QORRep&, QORRep&) = {[](QORRep& bag, QORRep& light) { bag.RemoveChild(light); },
                                            [](QORRep& bag, QORRep& light) { bag.RemoveChild(&light); },
                                            [](QORRep& bag, QORRep&) { bag.Empty(); },
                                            [](QORRep&, QORRep& light) { light.Destroy(); }};
  for (const auto letGo : ways) {
    QORRep *const first = QOR3DBagRep::CreateRep(), *const second = QOR3DBagRep::CreateRep(),
                  *const light = QOR3DSlaveLightSourceRep::CreateRep();
    first->AddChild(*light);
    second->AddChild(*light);
    // This takes one of the two links, which must not yet end the light.
    first->Destroy();
    EXPECT_EQ(CountLights(), 1);
    letGo(*second, *light);
    EXPECT_EQ(CountLights(), 0);
    // Must also work after the light was destroyed while still in this bag.
    second->Destroy();
  }
}

// For the data-race checks: the lights of the process are one list.
TEST(QOR3DLightSourceRep, FramesPassByThoseThatOthersMakeAndEnd) {
  Stage stage;
  stage.Draw();
  std::atomic<bool> isOver = false;
  std::jthread other([&] {
    for (int i = 0; i < 500; ++i) {
      const Held<QOR3DBagRep> bag(QOR3DFinalBagRep::CreateRep());
      bag->AddChild(*QOR3DLightSourceRep::CreateRep());
    }
    isOver = true;
  });
  std::vector<QOR3DLightSourceRep*> lights;
  while (!isOver) {
    if (const auto* const all = QORVisLightSourceManager::Get())
      all->GetLightList(stage.GetViewpoint(), lights);
  }
  // The other thread's lights hang in bags that were not added to the stage, so none belongs to
  // its viewpoint.
  EXPECT_TRUE(lights.empty());
}

TEST(QORCleanRepsWithoutModel, EndsTheTreeButNotWhatOtherTreesShare) {
  const auto bagOf = [](std::initializer_list<QORRep*> children) -> QORRep* {
    QORRep* const bag = QOR3DBagRep::CreateRep();
    for (QORRep* const child : children) bag->AddChild(*child);
    return bag;
  };
  // The light called twice hangs in two places of one tree, the bag called shared in two trees.
  QORRep *const twice = QOR3DLightSourceRep::CreateRep(), *const shared =
                                                              bagOf({QOR3DLightSourceRep::CreateRep()});
  QORRep *root = bagOf({bagOf({twice, QOR3DLightSourceRep::CreateRep()}), shared, twice}),
         *other = bagOf({shared});
  EXPECT_EQ(QORCleanRepsWithoutModel(root, false), S_OK);
  // Of the three lights, twice and its neighbour have ended; the one in shared lives on through
  // other.
  EXPECT_EQ(CountLights(), 1);
  EXPECT_EQ(shared->GetNbParents(), 1);
  // With false the root stayed usable for this call; after true a further call is refused.
  EXPECT_EQ(QORCleanRepsWithoutModel(root, true), S_OK);
  EXPECT_EQ(QORCleanRepsWithoutModel(root, true), E_INVALIDARG);
  QORCleanRepsWithoutModel(other, true);
  EXPECT_EQ(CountLights(), 0);
}
