/*
 * Checks which materials a material stack accepts on top of the current one, and what it shows
 * when nothing was pushed. A push that is refused returns null and leaves the top unchanged.
 * Defaults are kept apart from pushed materials and show through when there are none.
 */
#include <gtest/gtest.h>

#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialStack.h"

namespace {

constexpr uint32_t NoLayer = VisMaterialApplication::NoLayer;

TEST(QORMaterialStack, RefusesWhatTheCurrentMaterialOutweighs) {
  // With layers on both sides the layer decides and inheritance does not: 3 beats 5, an equal 5 is
  // accepted, and 7 is refused despite its higher inheritance. Without layers, inheritance must be
  // strictly higher.
  const struct {
    uint32_t topInheritance, topLayer, inheritance, layer;
    bool pushed;
  } cases[] = {
      {1, NoLayer, 1, NoLayer, false},
      {1, NoLayer, 2, NoLayer, true},
      {1, NoLayer, 0, 3, false},
      {1, 5, 1, 3, true},
      {2, 5, 1, 5, true},
      {1, 5, 2, 7, false},
  };
  QORGraphicMaterial* const first = new QORGraphicMaterial;
  QORGraphicMaterial* const second = new QORGraphicMaterial;
  for (const auto& test : cases) {
    QORMaterialStack stack;
    ASSERT_TRUE(stack.Push(first, test.topInheritance, test.topLayer, 0));
    EXPECT_EQ(test.pushed, stack.Push(second, test.inheritance, test.layer, 0) != nullptr)
        << test.inheritance << ' ' << test.layer;
    EXPECT_EQ(test.pushed ? second : first, stack.Top().material);
  }
  first->Release();
  second->Release();
}

TEST(QORMaterialStack, FallsBackToTheDefaults) {
  QORMaterialStack stack;
  EXPECT_EQ(nullptr, stack.Top().material);
  QORGraphicMaterial* const material = new QORGraphicMaterial;
  VisMaterialApplication* const application = new VisMaterialApplication;
  application->SetGraphicMaterial(material);
  stack.PushDefault(application);
  EXPECT_EQ(material, stack.Top().material);
  stack.PopDefault();
  // One pop too many, of a default and of a material, must leave the stack empty and usable.
  stack.PopDefault();
  stack.Pop();
  EXPECT_EQ(nullptr, stack.Top().material);
  EXPECT_EQ(nullptr, stack.PushMaterialApplication(nullptr, 0));
  EXPECT_EQ(application, stack.PushMaterialApplication(application, 0)->application);
  application->Release();
  material->Release();
}

}  // namespace
