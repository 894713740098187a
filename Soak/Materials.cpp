// Materials and textures, on parts, bags and single faces.

#include "Scene.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "support/Held.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/QORTexturePixelImage.h"

namespace {

Held<QORGraphicMaterial> MakeMaterial(Dice& dice) {
  if (dice.Chance("texture", 2)) {
    const unsigned char squares[] = {255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255, 255, 255, 255};
    const Held<QORTexturePixelImage> image(
        new QORTexturePixelImage(2, 2, RGBA, const_cast<unsigned char*>(squares)));
    Held<QORGraphicMaterial> material(new QORGraphicMaterial(
        image.get(), QORTextureReplace, QORTextureNearest, QORTextureNearest,
        dice.One<QORMappingFunction>("mapping", {{"none", QORNoMapping}, {"planar", QORPlanarMapping}}),
        QORTextureRepeat, QORTextureRepeat, nullptr, nullptr));
    if (dice.Chance("operator", 2))
      material->SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
    return material;
  }
  Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  const uint32_t color = dice.Color("color");
  material->SetColor(QORDiffuseColor, float(color >> 24) / 255, float(color >> 16 & 255) / 255,
                     float(color >> 8 & 255) / 255);
  return material;
}

const Changes changes = {
    {"material",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       node.rep->AddMaterialApplication(QORMaterialApplication(
           MakeMaterial(dice).get(), 1 + dice.Below("inheritance", 2), dice.Below("layer", 3)));
     }},
    {"nomaterial", [](Scene::Node& node, Dice&, Scene&) { node.rep->RemoveAllMaterialApplication(); }},
    {"facematerial",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep);
       if (!body) return;
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       body->SetGeomFaceMaterial(0, MakeMaterial(dice).get(), 1 + dice.Below("inheritance", 2));
     }},
};

}  // namespace
