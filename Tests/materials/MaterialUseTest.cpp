/*
 * Covers what happens to materials once they are used on an object: stacked in layers, projected
 * as decals, mapped through UV slots and drawn by shader effects. A Feature stands for the object
 * and records the types of the model events it is sent, while the stack is reached through an
 * interface tied to it. The remaining tests work on applications, effects and models directly.
 * Some register images under a name in the shared image manager and remove them before they end,
 * as the manager outlives a test.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "System/QOROMModule.h"
#include "System/QORTie.h"
#include "materialmodels/l_VisShaderMaterialModel.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORDecalTree.h"
#include "materials/QORExtIGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/QORModifyVisMaterial.h"
#include "materials/QORVisFrontBackMaterial.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_QORGraphicMaterial.h"
#include "support/Held.h"
#include "support/ImageSupport.h"
#include "support/ReportCapture.h"
#include "support/TestEffect.h"
#include "textures/QORPixelImageManager.h"
#include "textures/VisTextureFactory.h"

using namespace VisMaterialValues;
using testing::ElementsAre;
using Operations = QORMaterialApplicationOperations;

namespace {

const VisMaterialFactory factory;

Held<QORGraphicMaterial> NewLegacy() {
  return Held<QORGraphicMaterial>(new QORGraphicMaterial);
}

// The temporary Held lives until the end of the full expression, so the material exists throughout
// the call that wraps it.
Held<QORGraphicMaterial> NewHolder(const VisMaterialModel* model) {
  return Held<QORGraphicMaterial>(
      factory.CreateGraphicMaterialWrapper(Held<VisMaterial>(factory.CreateMaterial(model)).get()));
}

// An object of an application, which notes the types of its model events.
struct Feature : QORIModelEvents {
  QORDeclareClass;
  using QORBaseUnknown::QueryInterface;
  // Answers for the model events itself and leaves other interfaces to the base. The reference is
  // counted before the pointer is handed out, so the caller has to release it.
  HRESULT QueryInterface(const IID& iid, void** out) override {
    if (iid != QORIModelEvents::ClassId()) return QORBaseUnknown::QueryInterface(iid, out);
    return AddRef(), *out = this, S_OK;
  }
  // The cast isn't checked at run time, so tests with a Feature may raise only events derived from
  // QORModifyAttribut.
  void Dispatch(QORModelNotification& event) override {
    heard.push_back(static_cast<QORModifyAttribut&>(event).GetType());
  }

  std::vector<int> heard;
};
QORImplementClass(Feature, QORBaseUnknown);

// Each call asks for the interface anew. What it shows must therefore be stored with the feature,
// not with the returned object.
Held<QORIGraphicMaterial> GetMaterials(Feature* feature) {
  return Held<QORIGraphicMaterial>(
      static_cast<QORIGraphicMaterial*>(CreateTIEQORIGraphicMaterialQORExtIGraphicMaterial(feature)));
}

// Joins the keys from stack position 0 onwards. With keys of one letter the string shows the order
// at a glance.
std::string GetKeys(const QORIGraphicMaterial& stack) {
  std::string keys;
  QORMaterialApplication application;
  QORString key;
  for (unsigned i = 0; i < stack.GetStackSize(); ++i)
    stack.GetElementsFromStack(i, application, key), keys += key.CastToCharPtr();
  return keys;
}

}  // namespace

TEST(QORIGraphicMaterial, LayersDecideTheTopAndTheStackStaysWithItsObject) {
  const Held<Feature> feature(new Feature);
  const auto material = NewLegacy();
  GetMaterials(feature.get())->AddGraphicMaterialWithLayer(material.get(), 1, "a", 3);
  // The first layer was added through a temporary interface that is gone by now. It must still be
  // found through this one.
  const auto stack = GetMaterials(feature.get());
  stack->AddGraphicMaterialWithLayer(material.get(), 1, "b", 5);
  stack->AddGraphicMaterialWithLayer(material.get(), 1, "c", 2);
  // The same key and layer as before, with another mode: the entry is replaced, not doubled.
  // Layers 5, 3 and 2 give the order b, a, c.
  stack->AddGraphicMaterialWithLayer(material.get(), 2, "c", 2);
  EXPECT_EQ(GetKeys(*stack), "bac");
  EXPECT_EQ(stack->GetInheritanceMode(), 2);
  // After the lock, layers no longer place new entries: d with layer 1 comes before c with 2, and
  // e with layer 9 doesn't reach the front.
  stack->Lock();
  stack->AddGraphicMaterialWithLayer(material.get(), 1, "d", 1);
  stack->Unlock();
  stack->AddGraphicMaterialWithLayer(material.get(), 1, "e", 9);
  EXPECT_EQ(GetKeys(*stack), "badec");
  // Removing c also makes d and e trade places. Code that walks the stack shouldn't keep positions
  // across a removal.
  stack->RemoveGraphicMaterialWithLayer(material.get(), "c", 2, 0);
  EXPECT_EQ(GetKeys(*stack), "baed");
  stack->RemoveAll("a", 0);
  EXPECT_EQ(GetKeys(*stack), "bed");
}

TEST(QORIGraphicMaterial, ChangesOfWhatIsSeenBecomeModelEvents) {
  const Held<Feature> feature(new Feature);
  const auto stack = GetMaterials(feature.get());
  const auto hidden = NewLegacy(), base = NewLegacy(), sticker = NewLegacy();
  stack->SetGraphicMaterial(hidden.get());
  stack->AddGraphicMaterial(base.get(), 1, "base");
  const QORMaterialApplication decal(sticker.get(), 1, 0);
  // The projector has to be on the application before the stack receives it, since it is what
  // makes the entry a decal.
  Operations::AddDecalProjector(&decal, Held<QORDecalProjector>(new QORDecalProjector).get(), true, true,
                                nullptr);
  stack->AddMaterialApplication(decal, "decal");
  // Four notifications and one removal are expected to yield three events, so a change isn't
  // passed on merely because its material is in the stack.
  hidden->SendMaterialNotification(QORMaterialChanged);
  base->SendMaterialNotification(QORMaterialChanged);
  sticker->SendMaterialNotification(QORMaterialMappingChanged);
  stack->Lock();
  stack->RemoveAll("decal", 0);
  sticker->SendMaterialNotification(QORMaterialChanged);
  EXPECT_THAT(feature->heard, ElementsAre(0, 2, 3));
}

TEST(QORModifyVisMaterial, ACloneHoldsItsOwnSubElements) {
  const auto material = NewLegacy();
  const Held<Feature> part(new Feature);
  Held<QORModifyVisMaterial> event(new QORModifyVisMaterial(nullptr, material.get(), part.get(), 2));
  const Held<QORModifyVisMaterial> clone(static_cast<QORModifyVisMaterial*>(event->Clone()));
  // The original goes first, so the expectations below hold only if the clone keeps its own
  // references.
  event.reset();
  EXPECT_EQ(clone->GetSubElement(0), part.get());
  EXPECT_EQ(clone->GetSubElement(1), nullptr);
  EXPECT_EQ(clone->GetLayer(), VisMaterialApplication::NoLayer);
  // Release returns the count that is left. After the extra AddRef is taken back, 2 remain: the
  // local Held and the clone.
  EXPECT_EQ((part->AddRef(), part->Release()), 2u);
}

// A node stands for a sequence of items. Equal sequences share a node that counts its users, and
// the tree is renumbered on demand.
TEST(QORDecalTree, SharesNumbersAndPrunesCombinations) {
  const Held<QORDecalTree> tree(new QORDecalTree);
  QORDecalTree::Item a, b, moved;
  // The items a and b differ in their UV placement, while moved differs from a in its matrix
  // alone. The matrix doesn't take part in the lookup, so moved and b lead to the same node as a
  // and b.
  b.uvPlacement[2] = 1;
  moved.matrix.SetTranslation(QORMathVectorf(1, 2, 3));
  EXPECT_EQ(tree->GetNode(nullptr, {}), nullptr);
  const auto *const child = tree->GetNode(nullptr, {a, b}), *const second = tree->GetNode(nullptr, {b});
  EXPECT_EQ(tree->GetNode(nullptr, {moved, b}), child);
  // The first call has new nodes to number and the second finds nothing to do. Ancestry is asked
  // for after this, when the numbers are set.
  EXPECT_TRUE(tree->RefreshTree());
  EXPECT_FALSE(tree->RefreshTree());
  EXPECT_TRUE(child->parent->IsAncestorOf(*child) && !second->IsAncestorOf(*child));
  struct : QORDecalTree::Visitor {
    void Visit(const QORDecalTree::Node& node) override {
      // Packs both numbers into one: preOrder 1 and postOrder 2 read as 12. The string isn't
      // cleared between the visits, so the expected text holds both in a row.
      seen += std::to_string(node.preOrder * 10 + node.postOrder) + " ";
    }
    std::string seen;
  } visitor;
  // The node was obtained twice, so it survives this release and is still visited. The second
  // release gives up the branch; child must not be used after it, while the node of b alone stays.
  tree->ReleaseNode(child);
  tree->Visit(visitor);
  tree->ReleaseNode(child);
  EXPECT_TRUE(tree->RefreshTree());
  tree->Visit(visitor);
  EXPECT_EQ(visitor.seen, "12 23 11 11 ");
}

TEST(VisMaterialApplication, ParametersKeepTheirSlotsAsLongAsTheModelStays) {
  const auto holder = NewHolder(factory.GetKVPBRModel_Latest());
  QORMaterialApplication application(holder.get(), 1, 7);
  VisMaterialApplication& impl = *application.GetVisuImpl();
  // Slots and transforms are addressed by the index in the material that was assigned. The
  // performance material may follow another model with other indices.
  const int albedo = impl.GetNonPerformanceMaterial()->GetParameterIndex("albedo");
  // Choosing the default slot is accepted but leaves the mapping default. The custom slot that
  // follows is what changes it.
  EXPECT_EQ(Operations::SetParameterUVSlot(&application, albedo, VisMaterialEnum::eUVSlot_Default), S_OK);
  EXPECT_TRUE(impl._IsDefaultMappingInfo());
  Operations::SetParameterUVSlot(&application, albedo, VisMaterialEnum::eUVSlot_Custom1);

  Operations::UVTransformation half;
  half.ApplyScale(0.5f);
  Held<VisMaterial>(factory.GetVisMaterialFromWrapper(holder.get()))->SetParameterSampler(albedo, {});
  QOR3x3Matrix read;
  // S_FALSE means that no transform has been set on the application yet. After the scale by 0.5 is
  // stored, the same query gives S_OK.
  EXPECT_EQ(Operations::GetParameterUVTransform(&application, albedo, read), S_FALSE);
  EXPECT_EQ(Operations::SetParameterUVTransform(&application, albedo, half), S_OK);
  EXPECT_EQ(Operations::GetParameterUVTransform(&application, albedo, read), S_OK);

  // Another material of the same model keeps the slots, as the indices still mean the same, and so
  // does a copy of the application.
  application.SetGraphicMaterial(NewHolder(factory.GetKVPBRModel_Latest()).get());
  EXPECT_EQ(QORMaterialApplication(application).GetVisuImpl()->GetParameterUVSlot(albedo),
            VisMaterialEnum::eUVSlot_Custom1);
  ReportCapture reports;
  EXPECT_EQ(Operations::SetParameterUVSlot(&application, 0, VisMaterialEnum::eUVSlot_None), S_FALSE);
  // A legacy material has no such parameters, so the stored slots are dropped and the index used
  // before becomes invalid.
  application.SetGraphicMaterial(NewLegacy().get());
  EXPECT_TRUE(impl.GetParameterListWithModifiedUVSlot().empty());
  EXPECT_EQ(Operations::SetParameterUVSlot(&application, albedo, VisMaterialEnum::eUVSlot_None),
            E_INVALIDARG);

  QORUnicodeString text;
  impl.Serialize(text);
  EXPECT_THAT(text.ConvertToChar(),
              testing::AllOf(testing::HasSubstr(R"("hasDefaultMapping":false)"),
                             testing::HasSubstr(R"("layer":7)"), testing::HasSubstr(R"("material":null)")));
}

TEST(QORGraphicMaterial, ItsEffectFollowsCoefficientsAndIsCopied) {
  const auto material = NewLegacy();
  // Parameters are numbered from 1 in the calls below: 1 is Shininess and 2 is map. The raw
  // pointer stays usable because the material keeps this very effect.
  auto* const effect = new TestEffect({{"Shininess", QORShaderFloat}, {"map", QORShaderString}});
  effect->isTransparent = true;
  material->SetShaderTex(effect);
  EXPECT_TRUE(material->GetLetter().IsTransparent());
  material->SetCoefficient(QORShininess, 7);
  const Held<QORGraphicMaterial> clone(material->Clone());
  // Done after cloning, so the clone must not see 0.25. It reads 1, although the coefficient was
  // given as 7.
  material->setParameterFloat(1, 0.25f);
  float value = 0;
  EXPECT_TRUE(clone->getParameterFloat(1, value));
  EXPECT_EQ(value, 1);

  // Covers a first image, one of the same size and one of another size under a single name. The
  // last pixel shows which is registered: 2 for the wide images, 9 for the narrow one.
  for (const int width : {2, 2, 1}) {
    material->SetParameterTexture(2, Make(width, 1, L, width == 2 ? std::vector{1, 2} : std::vector{9}).Get(),
                                  "live.proc", 1);
    EXPECT_EQ(effect->parameters[2].text, "live.proc");
    ASSERT_TRUE(QORPixelImageManager::GetImage("live.proc"));
    EXPECT_EQ(QORPixelImageManager::GetImage("live.proc")->GetPixelsToRead()[width - 1], width == 2 ? 2 : 9);
  }
  QORPixelImageManager::RemoveImage("live.proc");
  EXPECT_TRUE(material->GetStreamable());
  material->SetParameterTexture(2, VisTextureFactory::CreateTexture(Make(1, 1, L, {1}).Get(), true, true));
  EXPECT_FALSE(material->GetStreamable());
}

TEST(VisShaderMaterialModel, HasTheParametersOfItsBaseAndOfItsEffect) {
  // Declared before the model, so it is destroyed after it. Of its four parameters, odd has no
  // usable type and is skipped with a report, and roughness exists in the base and just gets a new
  // default. That leaves two to add.
  TestEffect effect({{"tint", QORShaderColor, {1, 2, 3, 4}},
                     {"odd", QORShaderNoParameter},
                     {"roughness", QORShaderFloat, {0.125f}},
                     {"map", QORShaderString, {}, "shown.proc"}});
  effect.inherited = "EVisuPBR";
  // The image has to be registered before the model is built, because the default of map refers to
  // it by name.
  const Held<QORPixelImage> image(QORPixelImageManager::GenerateImage("shown.proc", 1, 1, RGB));
  ReportCapture reports;
  const VisMaterialModel model(
      std::make_unique<l_VisShaderMaterialModel>("dir/VisSMAHvcPoints.xml", &effect));
  EXPECT_THAT(reports.Texts(), ElementsAre("Unsupported shader parameter type"));
  EXPECT_EQ(model.GetNumberOfParameters(), factory.GetEVisuPBRModel()->GetNumberOfParameters() + 2);
  EXPECT_EQ(model.GetTechniqueName(0), "Main");

  const auto holder = NewHolder(&model);
  EXPECT_FALSE(holder->GetStreamable());
  const Held<VisMaterial> material(factory.GetVisMaterialFromWrapper(holder.get()));
  EXPECT_EQ(GetFloat(*material, model.GetParameterIndex("roughness")), 0.125f);
  EXPECT_EQ(GetFloat(*material, model.GetParameterIndex("ior")), 1.5f);
  EXPECT_TRUE(GetDrawnTexture(*material, model.GetParameterIndex("map")));
  EXPECT_FALSE(material->IsTransparent());
  SetFloat(*material, model.GetParameterIndex("transparency"), 0.5f);
  EXPECT_TRUE(material->IsTransparent());

  const auto legacy = NewLegacy();
  legacy->SetShaderTex(effect.Clone());
  legacy->setParameterColor(1, 5, 6, 7, 8);
  // Takes the values from the effect of the legacy material, so tint changes from the defaults 1
  // to 4 into 5 to 8.
  model.GetLetter()->InitMaterial(material.get(), legacy.get());
  float tint[4];
  material->GetParameterValuesf(model.GetParameterIndex("tint"), tint, 4);
  EXPECT_THAT(tint, ElementsAre(5, 6, 7, 8));
  QORPixelImageManager::RemoveImage("shown.proc");

  // Two requests for one file share a model. With nothing to read from it, the material has just
  // the common parameters.
  const Held<VisMaterial> first(factory.CreateMaterialShader("none.xml")),
      second(factory.CreateMaterialShader("none.xml"));
  EXPECT_EQ(first->GetMaterialModel(), second->GetMaterialModel());
  EXPECT_EQ(first->GetNumberOfParameters(), l_VisMaterialModel::NB_COMMON_PARAMETERS);
}

TEST(QORVisFrontBackMaterial, ReportsItsUse) {
  ReportCapture reports;
  Held<QORGraphicMaterial> material(new QORVisFrontBackMaterial);
  EXPECT_EQ(material->GetMatType(), QORFrontBackMaterial);
  EXPECT_EQ(material->Clone(), nullptr);
  // Destroyed before counting, so that a report made on destruction is included in the three.
  material.reset();
  EXPECT_EQ(reports.Texts().size(), 3u);
}
