/*
 * Checks what a rep keeps about itself: its material applications by layer, its bounds with and
 * without decals, its view modes, and the settings that survive a stream. The tests share a
 * fixture that GoogleTest builds anew for each of them, so each starts with a fresh rep and no
 * materials applied. Within a test the steps build on one another and cannot be reordered freely.
 */
#include <gtest/gtest.h>
#include <vector>

#include "geometry/QOR4x4Matrix.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "primitives/PrimitiveSupport.h"
#include "reps/QOR3DRep.h"

namespace {

struct QOR3DRepTest : testing::Test {
  // Gives the layers in the order of the rep's own list, so that the tests can check the sorting
  // too.
  std::vector<unsigned> Layers() const {
    std::vector<unsigned> layers;
    for (const QORMaterialApplication* application : rep->GetListOfMaterialApplication()) {
      layers.push_back(application->GetLayer());
    }
    return layers;
  }

  const Held<QORGraphicMaterial> gold{new QORGraphicMaterial}, wood{new QORGraphicMaterial};
  // Declared after the materials and therefore released before them.
  const Held<QOR3DRep> rep{QOR3DRep::CreateRep()};
};

}  // namespace

TEST_F(QOR3DRepTest, TheLowestMaterialLayerIsOnTop) {
  EXPECT_EQ(rep->GetTopMaterialLayer(), 0xFFFFFFFE);
  for (const unsigned layer : {5u, 1u, 3u}) rep->AddMaterialApplication({gold.get(), 0, layer});
  // Added as 5, 1, 3 but kept from the highest to the lowest, with the top one last.
  EXPECT_EQ(Layers(), (std::vector<unsigned>{5, 3, 1}));
  // The same material on the same layer is no new application.
  rep->AddMaterialApplication({gold.get(), 2, 1});
  EXPECT_EQ(Layers().size(), 3u);
  // The existing application on layer 1 took over the 2, though the list did not grow.
  EXPECT_EQ(rep->GetMaterialInheritance(), 2);
  // Without the top one the best of the others moves up.
  rep->RemoveMaterialApplication(*rep->GetMaterialApplication());
  EXPECT_EQ(rep->GetTopMaterialLayer(), 3u);
  rep->SetGraphicMaterial(wood.get());
  EXPECT_EQ(rep->GetGraphicMaterial(), wood.get());
  // Setting a material directly replaces the applications left on layers 5 and 3 by a single one.
  EXPECT_EQ(Layers().size(), 1u);

  const Held<QOR3DRep> copy(new QOR3DRep(*rep));
  rep->RemoveAllMaterialApplication();
  EXPECT_EQ(rep->GetMaterialApplication(), nullptr);
  EXPECT_EQ(copy->GetGraphicMaterial(), wood.get());
}

TEST_F(QOR3DRepTest, AttachedDecalsWidenTheBounds) {
  QORMaterialApplication application(gold.get(), 1, 0);
  QORDecalProjector* const projector = new QORDecalProjector;
  projector->SetMatrix(QOR4x4Matrix(QORMathVectorf(7, 0, 0)));
  QORMaterialApplicationOperations::AddDecalProjector(&application, projector, true, true, nullptr);
  // The application keeps the projector alive from here on.
  projector->Release();
  rep->AddMaterialApplication(application);
  EXPECT_TRUE(rep->IsInvalid());
  // The rep has no bounds of its own yet, so the decal at x = 7 alone decides the centre.
  EXPECT_FLOAT_EQ(rep->GetBoundingElement().GetCenter().x, 7);

  // What its host gave comes back without them, also to a copy.
  const QOR3DBoundingSphere given(QORMathPointf(1, 0, 0), 2);
  rep->SetBoundingElement(given);
  rep->SetInvalid();
  // The given sphere reaches from x = -1 to 3 and the decal lies around 7, so a sphere about both
  // is more than 8 wide.
  EXPECT_GT(rep->GetBoundingElement().GetRadius(), 4);
  // Copied while the bounds are widened, so the copy must carry the given sphere along as well.
  const Held<QOR3DRep> copy(new QOR3DRep(*rep));
  // So it is when nobody has asked for them before.
  const Held<QOR3DRep> unseen(QOR3DRep::CreateRep());
  unseen->AddMaterialApplication(application);
  unseen->SetBoundingElement(given);
  EXPECT_EQ(unseen->GetBoundingElement(), rep->GetBoundingElement());
  for (QOR3DRep* const each : {rep.get(), copy.get()}) {
    each->RemoveAllMaterialApplication();
    EXPECT_TRUE(each->IsInvalid());
    EXPECT_EQ(each->GetBoundingElement(), given);
  }
}

TEST_F(QOR3DRepTest, ViewModesExcludeOneAnother) {
  // The steps run on one rep. From 0x1, mode 32 brings 1, 2 and 4 along and gives 0x27; taking 4
  // away then takes 32 too and leaves 0x3. Mode 256 first clears the others and is set only by the
  // second call.
  const struct {
    int mode, add, expected;
  } steps[] = {{1, 1, 0x1},   {2, 1, 0x3},   {4, 1, 0x7}, {64, 1, 0x0},  {128, 1, 0x81},
               {128, 0, 0x1}, {32, 1, 0x27}, {4, 0, 0x3}, {256, 1, 0x0}, {256, 1, 0x100}};
  for (const auto& step : steps) {
    rep->SetViewMode(step.mode, step.add, 1);
    // Reset each time, so that a flag left unwritten is noticed.
    int flag = 0;
    EXPECT_EQ(rep->ViewMode(-1, &flag), step.expected) << step.mode;
    EXPECT_EQ(flag, 1);
  }
}

TEST_F(QOR3DRepTest, SettingsComeBackFromAStream) {
  rep->SetLayerNumber(12);
  rep->SetNamingContext(2);
  rep->SetZRWId(77);
  rep->SetColor(3);
  rep->SetInheritanceMode(4 | 16);
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(1, 2, 3), 4));
  for (const int version : {1100700, 1100800, 1101020, 210041800, 210041910, 210042530}) {
    // A new rep for each version, so no value can remain from the one before.
    const Held<QOR3DRep> copy(QOR3DRep::CreateRep());
    ASSERT_TRUE(Restore(*rep, *copy, version)) << version;
    EXPECT_EQ(copy->GetRepGAS(), rep->GetRepGAS());
    EXPECT_EQ(copy->GetInheritanceMode(), 20u);
    // Older streams lack some settings, which then keep their defaults: at 1100700 the layer is
    // -1, while at 1100800 it is 12 but the naming context is still 0.
    EXPECT_EQ(copy->GetLayerNumber(), version < 1100800 ? -1 : 12);
    EXPECT_EQ(copy->GetNamingContext(), version < 1101020 ? 0 : 2);
    EXPECT_FLOAT_EQ(copy->GetBoundingElement().GetRadius(), 4);
  }
}
