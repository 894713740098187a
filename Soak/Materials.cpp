// Materials and textures, on parts, bags and single faces, and what places them there.

#include "Scene.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/VisMaterialApplication.h"
#include "support/Held.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"

namespace {

using Operations = QORMaterialApplicationOperations;

Held<QORTexturePixelImage> MakeImage() {
  const unsigned char squares[] = {255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255, 255, 255, 255};
  return Held<QORTexturePixelImage>(
      new QORTexturePixelImage(2, 2, RGBA, const_cast<unsigned char*>(squares)));
}

Held<QORGraphicMaterial> MakeMaterial(Dice& dice) {
  if (dice.Chance("texture", 2)) {
    enum How { ByPlanes, ByOperator, AsSupplied };
    const How how =
        dice.One<How>("mapping", {{"planar", ByPlanes}, {"operator", ByOperator}, {"supplied", AsSupplied}});
    Held<QORGraphicMaterial> material(
        new QORGraphicMaterial(MakeImage().get(), QORTextureReplace, QORTextureNearest, QORTextureNearest,
                               how == ByPlanes ? QORPlanarMapping : QORNoMapping, QORTextureRepeat,
                               QORTextureRepeat, nullptr, nullptr));
    if (how == ByOperator)
      material->SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
    return material;
  }
  Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const uint32_t color = dice.Color("color");
  material->SetColor(QORDiffuseColor, float(color >> 24) / 255, float(color >> 16 & 255) / 255,
                     float(color >> 8 & 255) / 255);
  return material;
}

// Sets what an application says beside its material.
void Place(QORMaterialApplication& application, Dice& dice) {
  if (dice.Chance("moved", 4)) application.SetUVTranslation(0.5f, 0);
  if (dice.Chance("turned", 6)) application.SetUVRotation(1);
  if (dice.Chance("scaled", 6)) application.SetUVScale(2);
  constexpr auto slot = VisMaterialEnum::eUVSlot_Default;
  if (dice.Chance("slotMoved", 6)) {
    Operations::UVTransformation half;
    half.ApplyTranslation(0, 0.5f);
    Operations::SetUVTransform(&application, slot, half);
  }
  if (dice.Chance("projected", 6))
    Operations::SetGPUMapping(&application, slot, VisMaterialEnum::eMappingPlanar, QOR4x4Matrix());
  if (dice.Chance("ownOperator", 6))
    application.SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
}

unsigned ChooseInheritance(Dice& dice) {
  return dice.One<unsigned>("inheritance", {{"usual", 1}, {"strong", 2}, {"none", 0}});
}

const Changes changes = {
    {"material",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       const unsigned layer =
           dice.Chance("layered", 2) ? dice.Below("layer", 3) : VisMaterialApplication::NoLayer;
       QORMaterialApplication application(MakeMaterial(dice).get(), ChooseInheritance(dice), layer);
       Place(application, dice);
       node.rep->AddMaterialApplication(application);
     }},
    {"nomaterial", [](Scene::Node& node, Dice&, Scene&) { node.rep->RemoveAllMaterialApplication(); }},
    // As a host does that keeps no application of its own.
    {"editmaterial",
     [](Scene::Node& node, Dice& dice, Scene&) {
       QORMaterialApplication* const held = node.rep->GetMaterialApplication();
       if (!held) return;
       if (dice.Chance("exchanged", 2)) held->SetGraphicMaterial(MakeMaterial(dice).get());
       if (dice.Chance("raised", 4)) held->SetLayer(0);
       if (dice.Chance("changedInheritance", 4)) held->SetMaterialInheritance(ChooseInheritance(dice));
       Place(*held, dice);
     }},
    {"lightmap",
     [](Scene::Node& node, Dice&, Scene& scene) {
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       QORMaterialApplication application(nullptr, 1, VisMaterialApplication::NoLayer);
       application.GetVisuImpl()->SetLightMapTexture(
           VisTextureFactory::CreateTexture(MakeImage().get(), true, true));
       node.rep->AddMaterialApplication(application);
     }},
    {"facematerial",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep);
       if (!body) return;
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       const int face = dice.Below("face", body->GeomNumberOfFaces());
       body->SetGeomFaceMaterial(face, MakeMaterial(dice).get(), ChooseInheritance(dice));
       QORMaterialApplication* held = nullptr;
       if (SUCCEEDED(body->GetGeomFaceMaterialApplication(face, held))) Place(*held, dice);
     }},
};

}  // namespace
