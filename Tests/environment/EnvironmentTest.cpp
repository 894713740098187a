// What an environment does to the support that shows it.

#include <array>
#include <gtest/gtest.h>

#include "environment/QORVisInfiniteEnvironmentOverload.h"
#include "environment/QORVisInfiniteEnvironmentStack.h"
#include "materials/QORGraphicMaterial.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"

namespace {

using Color = std::array<float, 3>;
using Environment = QORVisInfiniteEnvironment;

Held<Environment> MakeEnvironment(const char* name, const QORVisColor& background) {
  Held<Environment> environment(Environment::Create(name));
  environment->SetBackgroundMainColor(background);
  return environment;
}

Color Background(const QORSupport& support) {
  Color color;
  support.GetBackgroundColor(&color[0], &color[1], &color[2]);
  return color;
}

Color Ambient(const QORSupport& support) {
  Color color;
  support.GetGlobalAmbientLight(&color[0], &color[1], &color[2]);
  return color;
}

// Turns the main background colour blue. The using declaration keeps the base's other functions
// named Overload visible, which the override below would otherwise hide.
class BlueSky : public QORVisInfiniteEnvironmentOverload {
  using QORVisInfiniteEnvironmentOverload::Overload;
  void Overload(QORVisInfiniteEnvironmentExtendedData& data) const override {
    data.SetOverloadBg(QORVisInfiniteEnvironmentExtendedData::MainColor);
    data.SetOverloadBgColor({0, 0, 255, 255});
  }
};

// Reports one slave and gives it for whichever index is asked, so a test can see what a support
// passes on to its slaves.
class MasterSupport : public QORSupport {
 public:
  MasterSupport() : QORSupport(200, 200, nullptr) {}
  int GetNbSlaveWindow() const override { return 1; }
  QORSupport* GetSlaveWindow(int) const override { return slave.get(); }

  // Built after the base class and destroyed before it. While the base's constructor or destructor
  // runs, a virtual call reaches the base's own version, so GetSlaveWindow above does not touch
  // this member outside its life.
  const Held<QORSupport> slave{new QORSupport(200, 200, nullptr)};
};

class EnvironmentTest : public testing::Test {
 protected:
  // What the next frame wants to know of the scene, and whether also while the view moves.
  std::pair<unsigned, unsigned> Introspection() {
    // The frame comes first, so the answer belongs to the state which that frame has left.
    stage.Draw();
    std::pair<unsigned, unsigned> type;
    support.GetLetter().IntrospectionType(type.first, type.second);
    return type;
  }

  Stage stage;
  QORSupport& support = stage.GetSupport();
  const Held<Environment> red = MakeEnvironment("Red", {255, 0, 0, 255});
  const Held<Environment> green = MakeEnvironment("Green", {0, 255, 0, 255});
};

TEST_F(EnvironmentTest, TheSupportsOwnSettingsWaitUntilItGoes) {
  const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  QORVisUniformGIEnvData illumination;
  // With the automatic colour off, the ambient light is the coefficient times the colour: 0.5 *
  // (1, 0, 1) gives the (0.5, 0, 0.5) expected below.
  illumination._coef = 0.5f;
  illumination._automaticColor = 0;
  illumination._color = {255, 0, 255, 255};
  red->SetGlobalIllumination(illumination);
  support.SetGlobalAmbientLight(0.1f, 0.2f, 0.3f);
  support.SetAmbientActivation(0);
  support.SetInfiniteEnvironment(red.get());
  // This colour and the material are set while red covers them. The getters go on giving red's
  // colour and no material, but both values are kept and come back with "None".
  support.SetBackgroundColor(0, 1, 1);
  support.SetGraphicMaterial(material.get());
  EXPECT_EQ(Background(support), (Color{1, 0, 0}));
  EXPECT_EQ(Ambient(support), (Color{0.5f, 0, 0.5f}));
  EXPECT_EQ(support.GetGraphicMaterial(), nullptr);

  support.SetInfiniteEnvironment("None");
  EXPECT_FALSE(support.IsEnvironmentActivated());
  EXPECT_EQ(Background(support), (Color{0, 1, 1}));
  EXPECT_EQ(support.GetGraphicMaterial(), material.get());
  // Black, because the ambient light was switched off before red came. Its colour outlives that:
  // the activation below brings back the three numbers.
  EXPECT_EQ(Ambient(support), (Color{0, 0, 0}));
  support.SetAmbientActivation(1);
  EXPECT_EQ(Ambient(support), (Color{0.1f, 0.2f, 0.3f}));
}

TEST_F(EnvironmentTest, PushedOnesCoverTheRootAndTheRootCoversTheGrid) {
  const auto shown = [this] { return std::string(support.GetInfiniteEnvironmentRootName().CastToCharPtr()); };
  support.ActivateGridPlane(1, {0, 0, 1}, {1, 0, 0});
  EXPECT_EQ(shown(), "DefaultGrid");
  support.SetInfiniteEnvironment(red.get());
  support.PushInfiniteEnvironment(green.get());
  EXPECT_EQ(Background(support), (Color{0, 1, 0}));
  // Pushing "None" removes nothing. It lays a neutral, black environment on top, so two are pushed
  // now.
  support.PushInfiniteEnvironment("None");
  EXPECT_EQ(shown(), "Neutral");
  EXPECT_EQ(Background(support), (Color{0, 0, 0}));
  EXPECT_EQ(support.IsEnvironmentActivated("PushEnv"), 2u);
  // One pop more than there are pushes: the third finds nothing to take away and must leave the
  // root alone.
  for (int i = 0; i < 3; ++i) support.PopInfiniteEnvironment();
  EXPECT_EQ(shown(), "Red");
  support.SetInfiniteEnvironment(nullptr);
  EXPECT_EQ(shown(), "DefaultGrid");

  support.ModifyGridPlane(0, {1, 2, 3}, 40);
  QORVisPlaneEnvData grid;
  // The temporary holds the clone only until the end of this statement, by which time grid has
  // been filled.
  Held<Environment>(support.GetCloneOfInfiniteEnvironment())->GetPlaneData(grid);
  EXPECT_EQ(grid._positionMode, QORVisPlaneEnvData::QORVisPositionManual);
  EXPECT_EQ(grid._radius, 40);
  support.ActivateGridPlane(0, {0, 0, 1}, {1, 0, 0});
  EXPECT_EQ(shown(), "");
}

TEST_F(EnvironmentTest, TheNextFrameShowsItsChanges) {
  support.SetInfiniteEnvironment(red.get());
  stage.Draw();
  EXPECT_EQ(stage.At(5, 5), 0xFF0000FF);
  // Changes the environment itself without setting it on the support again; the next frame has to
  // notice.
  red->SetBackgroundMainColor({255, 255, 0, 255});
  stage.Draw();
  EXPECT_EQ(stage.At(5, 5), 0xFFFF00FF);
}

TEST_F(EnvironmentTest, OverloadsChangeACopy) {
  QORVisInfiniteEnvironmentOverload* const sky = new BlueSky;
  support.SetInfiniteEnvironment(red.get());
  support.PushOverloadInfiniteEnvironment(sky);
  // Gives up this function's reference. The one the support took with the push keeps sky alive for
  // the calls below, up to the pop.
  sky->Release();
  EXPECT_EQ(Background(support), (Color{0, 0, 1}));
  EXPECT_EQ(red->GetExtendedData()->GetOverloadBgColor(), QORVisColor(255, 0, 0, 255));
  sky->DeActivate(1);
  stage.Draw();
  EXPECT_EQ(stage.At(5, 5), 0xFF0000FF);
  // Switched on again, so that the red seen after the pop is due to the pop and not to the
  // deactivation.
  sky->DeActivate(0);
  support.PopOverloadInfiniteEnvironment(sky);  // its end
  EXPECT_EQ(Background(support), (Color{1, 0, 0}));
}

TEST_F(EnvironmentTest, CopiesAndSlavesShowItAndGetTheirOwnColorBack) {
  const Held<MasterSupport> master(new MasterSupport);
  master->SetBackgroundColor(1, 1, 1);
  master->slave->SetBackgroundColor(1, 1, 1);
  master->PushInfiniteEnvironment(green.get());
  // Copied while green is pushed: the copy takes over that environment and the white beneath it,
  // and then has a stack of its own, which the master's pop does not touch.
  const Held<QORSupport> copy(new QORSupport(*master));
  EXPECT_EQ(Background(*master->slave), (Color{0, 1, 0}));
  EXPECT_EQ(Background(*copy), (Color{0, 1, 0}));
  master->PopInfiniteEnvironment();
  EXPECT_EQ(Background(*master->slave), (Color{1, 1, 1}));
  EXPECT_EQ(Background(*copy), (Color{0, 1, 0}));
  copy->PopInfiniteEnvironment();
  EXPECT_EQ(Background(*copy), (Color{1, 1, 1}));
}

TEST_F(EnvironmentTest, TheGroundAsksForTheLowestPointUnlessItIsLocked) {
  EXPECT_EQ(Introspection(), std::pair(0u, 0u));
  support.ActivateGridPlane(1, {0, 0, 1}, {1, 0, 0});
  // Its light casts a shadow on it.
  EXPECT_EQ(Introspection().first, l_QORSupport::SceneBox | l_QORSupport::LowestZ);
  support.SetWorldOrientation(QORVisYUp);
  EXPECT_EQ(Introspection().first, l_QORSupport::SceneBox | l_QORSupport::LowestY);

  // The lowest point serves to place the plane, so a locked plane has no need of it. The box is
  // still wanted for the shadow.
  support.LockGridPlaneAutoPosition(1);
  EXPECT_EQ(Introspection().first, l_QORSupport::SceneBox);
  l_QORSupport& letter = support.GetLetter();
  // Marked as current by hand to see what clears it: an update of the locked plane does not,
  // unlocking does.
  letter.SetUpToDateFlag(QORSupportUpdateWatcher::Shadows);
  support.UpdateGridPlane();
  EXPECT_TRUE(letter.GetUpToDateFlag(QORSupportUpdateWatcher::Shadows));
  support.LockGridPlaneAutoPosition(0);
  EXPECT_FALSE(letter.GetUpToDateFlag(QORSupportUpdateWatcher::Shadows));
}

TEST_F(EnvironmentTest, OtherClippingPlanesMakeItsShadowsStale) {
  red->AddLight({});
  support.SetInfiniteEnvironment(red.get());
  float point[] = {0, 0, 0}, normal[] = {1, 0, 0};
  // Marks the shadows as current, sets the planes and tells whether that has cleared the mark.
  const auto makesStale = [&](int count) {
    support.GetLetter().SetUpToDateFlag(QORSupportUpdateWatcher::Shadows);
    support.AddClippingPlane(count, point, normal, 1);
    return !support.GetLetter().GetUpToDateFlag(QORSupportUpdateWatcher::Shadows);
  };
  EXPECT_TRUE(makesStale(1));
  EXPECT_FALSE(makesStale(1));
  // Written into the same array as before, so the change shows only if the support compares with
  // numbers it has kept and not with the pointer.
  point[0] = 1;
  EXPECT_TRUE(makesStale(1));
  EXPECT_TRUE(makesStale(0));
}

TEST_F(EnvironmentTest, AShownLightThatCastsShadowsAsksForTheBoxOfTheScene) {
  stage.GetViewpoint().SetMain3DViewpoint(1);
  QOR3DLightSourceRep* const light = QOR3DLightSourceRep::CreateRep();
  QOR3DBagRep* const bag = MakeBag(QOR4x4Matrix(), light);
  stage.Add(bag);
  const auto asks = [this] {
    support.GetLetter().UpdateIntrospection();
    return Introspection().first == l_QORSupport::SceneBox;
  };
  EXPECT_FALSE(asks());
  support.AddShadowingLight(light);
  EXPECT_TRUE(asks());
  support.SetShadowBe(QORSupport::ShadowBeSphere);
  EXPECT_FALSE(asks());
  support.SetShadowBe(QORSupport::ShadowBeBox);
  // Hides the light by way of its bag. It has not been taken from the shadowing lights, but while
  // it is hidden it asks for nothing.
  bag->SetShowMode(1, 0);
  EXPECT_FALSE(asks());
}

}  // namespace
