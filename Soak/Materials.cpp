// Materials and textures, on parts, bags and single faces, and what places them there.

#include <array>

#include "Scene.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORGroupOfFacesWithMaterials.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialTextureSampler.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "support/Held.h"
#include "surfacic/QORSurfacicRep.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"

namespace {

using Operations = QORMaterialApplicationOperations;

// Two by two pixels of four bytes. They all differ, so a picture that is turned, mirrored or
// shifted can be told from one that isn't. Only the last pixel can be clear, by its alpha.
Held<QORTexturePixelImage> MakeImage(int lastAlpha = 255) {
  const unsigned char squares[] = {255, 0, 0,   255, 0,   255, 0,   255,
                                   0,   0, 255, 255, 255, 255, 255, static_cast<unsigned char>(lastAlpha)};
  return Held<QORTexturePixelImage>(
      new QORTexturePixelImage(2, 2, RGBA, const_cast<unsigned char*>(squares)));
}

// Red, green and blue.
std::array<float, 3> Split(uint32_t color) {
  // The lowest byte, alpha, is left out, since materials take their transparency apart from the
  // colour. 0xC0C0FFFF gives 0.753, 0.753 and 1.
  return {float(color >> 24) / 255, float(color >> 16 & 255) / 255, float(color >> 8 & 255) / 255};
}

// Either a picture that replaces the colour, or a plain diffuse colour. A colour is drawn only for
// the latter.
Held<QORGraphicMaterial> MakeLegacyMaterial(Dice& dice) {
  if (dice.Chance("texture", 2)) {
    enum How { ByPlanes, ByOperator, AsSupplied };
    const How how =
        dice.One<How>("mapping", {{"planar", ByPlanes}, {"operator", ByOperator}, {"supplied", AsSupplied}});
    // The picture's temporary holder lives until the end of this statement, so its pointer is good
    // for the whole constructor call.
    Held<QORGraphicMaterial> material(
        new QORGraphicMaterial(MakeImage().get(), QORTextureReplace, QORTextureNearest, QORTextureNearest,
                               how == ByPlanes ? QORPlanarMapping : QORNoMapping, QORTextureRepeat,
                               QORTextureRepeat, nullptr, nullptr));
    // The constructor has dealt with "planar" already. "Supplied" gets neither a mapping nor an
    // operator, which leaves the coordinates that the part brings.
    if (how == ByOperator)
      material->SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
    return material;
  }
  Held<QORGraphicMaterial> material(new QORGraphicMaterial);
  // The material's own properties count only when this is on. MakeMaterial turns it off on purpose
  // for "colorOfPart".
  material->SetMaterialPropertiesActivation(1);
  const auto [red, green, blue] = Split(dice.Color("color"));
  material->SetColor(QORDiffuseColor, red, green, blue);
  return material;
}

// Physically based materials, and the basic one, by what they call their colour.
struct Model {
  // Which model the factory is asked for. It is null for the families that aren't built by
  // VisMaterialFactory, and MakeMaterial tests that before it calls through it.
  const VisMaterialModel* (VisMaterialFactory::*get)() const;
  // Parameter names, by which Paint looks up indices. Repaint also recognizes a material by the
  // name of its colour, so that one has to differ from model to model.
  const char *color, *texture, *transparency;
};
// Here and in the next one, the same parameter takes a colour or a texture. The basic model has
// one for each.
const Model metallic = {&VisMaterialFactory::GetKVPBRModel_Latest, "albedo", "albedo", "transparency"};
const Model glossy = {&VisMaterialFactory::GetSpecularGlossinessModel, "diffuse", "diffuse", "transparency"};
const Model basic = {&VisMaterialFactory::GetBasicMaterialModel, "DiffuseColor", "Texture",
                     "TransparencyCoeff"};

// A texture takes the place of the colour, which files leave out then.
void Paint(VisMaterial& material, const Model& model, Dice& dice) {
  // Works on new materials and, through Repaint, on those painted before. So it sets colour,
  // texture and transparency each time, also to their plain values, and nothing of an earlier coat
  // remains.
  const int textured = material.GetParameterIndex(model.texture);
  const bool hasTexture = dice.Chance("texture", 2);
  const uint32_t color = hasTexture ? 0xFFFFFFFF : dice.Color("color");
  material.SetParameterValuesf(material.GetParameterIndex(model.color), Split(color).data(), 3);
  IVisTexturePtr texture;
  if (hasTexture) {
    // The alpha of the last pixel: opaque, cut out, or half clear with 128 / 255 = 0.502.
    const int alpha = dice.One<int>("texels", {{"solid", 255}, {"withHole", 0}, {"withClear", 128}});
    texture = VisTextureFactory::CreateTexture(MakeImage(alpha).get(), true, true);
  }
  // Without a texture this pointer is null, which takes away the one from an earlier coat.
  material.SetParameterTexture(textured, texture);
  if (hasTexture) {
    // No blending between texels and no smaller versions, so the few pixels stay squares with hard
    // borders.
    VisMaterialTextureSampler sampler;
    sampler.minFilter = sampler.magFilter = VisMaterialTextureSampler::eNearest;
    sampler.mipFilter = VisMaterialTextureSampler::eNone;
    material.SetParameterSampler(textured, sampler);
  }
  // Here 0 is opaque. The older family below counts the other way, by opacity, where 1 is.
  material.SetParameterValue1f(material.GetParameterIndex(model.transparency),
                               dice.Chance("clear", 8) ? 0.5f : 0);
}

// Of the older physically based family.
Held<QORGraphicMaterial> MakePhysicalMaterial(Dice& dice) {
  constexpr auto diffuse = KLT::ParameterFloat3::eDiffuse;
  // The holder is what a part wears, and the material inside it has the parameters. The reference
  // below is good only as long as the holder lives.
  const Held<QORPhysicalMaterialHolder> holder(new QORPhysicalMaterialHolder);
  holder->SetMaterialPropertiesActivation(1);
  QORIPhysicalMaterial& material = *holder->GetMaterial();
  material.SetParameter(KLT::ParameterFloat::eOpacity, dice.Chance("clear", 8) ? 0.5f : 1);
  if (dice.Chance("texture", 2)) {
    material.SetParameter(diffuse, MakeImage().get());
    // The diffuse parameter can be a colour or a texture, and the mode says which one counts.
    material.SetParameterMode(diffuse, KLT::ParameterMode::eTexture);
    KLT::TextureSampler sampler;
    sampler.minFilter = sampler.magFilter = KLT::Filtering::eNearest;
    sampler.mipFilter = KLT::Filtering::eNone;
    material.SetParameterSampling(diffuse, sampler);
    // This family keeps its mapping in the material itself, and it is asked for only with a
    // texture.
    material.SetMappingOperator(dice.One<KLT::MappingOperator::Type>(
        "mapping", {{"supplied", KLT::MappingOperator::eNone}, {"planar", KLT::MappingOperator::ePlanar}}));
  } else {
    const auto [red, green, blue] = Split(dice.Color("color"));
    material.SetParameter(diffuse, KLT::Float3{red, green, blue});
  }
  // The local holder gives up its reference on return, so the result needs one of its own. QORHold
  // makes it, and release hands it on.
  return Held<QORGraphicMaterial>(QORHold<QORGraphicMaterial>(holder.get()).release());
}

Held<QORGraphicMaterial> MakeMaterial(Dice& dice) {
  // Has no getter, like the empty model of "legacy", but its names are empty strings and not null.
  // That is how the two are told apart below.
  const Model physical = {nullptr, "", "", ""};
  const Model model = dice.One<Model>(
      "model",
      {{"metallic", metallic}, {"legacy", {}}, {"glossy", glossy}, {"basic", basic}, {"physical", physical}});
  // Without a getter, a colour name that isn't null means the physical family, and a null one the
  // legacy family. So {"legacy", {}} ends in MakeLegacyMaterial.
  if (!model.get) return model.color ? MakePhysicalMaterial(dice) : MakeLegacyMaterial(dice);
  const VisMaterialFactory factory;
  const Held<VisMaterial> material(factory.CreateMaterial((factory.*model.get)()));
  Paint(*material, model, dice);
  // Parts wear graphic materials, so the new kind is wrapped in one. Repaint gets back to the
  // inner material through the same wrapper.
  Held<QORGraphicMaterial> worn(factory.CreateGraphicMaterialWrapper(material.get()));
  if (dice.Chance("colorOfPart", 6)) worn->SetMaterialPropertiesActivation(0);
  return worn;
}

// The material itself, whoever wears it, or its picture in place.
void Repaint(QORGraphicMaterial& worn, Dice& dice) {
  // Three ways, by what is worn: a picture is changed pixel by pixel, another material of the
  // older kinds gets a new diffuse colour, and a VisMaterial is painted anew.
  if (QORTexturePixelImage* const picture = worn.GetTextureImage()) {
    // Bytes in the picture of MakeImage: the blue of the first pixel, and the alpha of the fourth
    // at 3 * 4 + 3 = 15. They have to follow if its size or format changes.
    constexpr int Blue = 2, LastAlpha = 15;
    unsigned char* const pixels = picture->GetPixelsToModify();
    pixels[Blue] = 255;
    pixels[LastAlpha] = dice.Chance("withHole", 2) ? 0 : 255;
    // Writing through the bare pointer tells nobody. This reports the new pixels, and the next
    // call looks at their alpha again, which may have gone from 255 to 0 or back.
    picture->SetImagePixelsModification();
    return picture->UpdateTransparency();
  }
  if (worn.GetMatType() != REVisMaterial)
    return worn.SetColor(QORDiffuseColor, dice.Between("red", 0, 1, 0), 0.5f, 0);
  // The cast relies on the type that was tested just above.
  VisMaterial* const material = static_cast<VisMaterialHolder&>(worn).GetVisMaterial();
  // An index below 0 means that the material has no such parameter. The first model whose colour
  // is found is the one it was made by, and the search ends there.
  for (const Model& model : {metallic, glossy, basic})
    if (material->GetParameterIndex(model.color) >= 0) return Paint(*material, model, dice);
}

// Of any face that has one.
QORMaterialApplication* FindOfFace(const Scene::Node& node) {
  // Goes through the faces in order and stops at the first application. The result is null for a
  // rep that is no body, for a body without faces, and where no face has one.
  auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep);
  QORMaterialApplication* held = nullptr;
  for (int face = 0; body && !held && face < body->GeomNumberOfFaces(); ++face)
    body->GetGeomFaceMaterialApplication(face, held);
  return held;
}

// The set that the change "coordinates" adds.
void TakeOwnSet(QORMaterialApplication& application, VisMaterialEnum::UVSlot slot) {
  Operations::SetExplicitMapping(&application, slot, QORVisTextureCoordinateSet::s_ExternalTCSet0, nullptr);
}

// Sets what an application says beside its material.
void Place(QORMaterialApplication& application, Dice& dice) {
  // Each choice is made apart, so several may come together. Half a period is one texel of a
  // picture two wide: 0.5 * 2 = 1.
  if (dice.Chance("moved", 4)) application.SetUVTranslation(0.5f, 0);
  if (dice.Chance("turned", 6)) application.SetUVRotation(1);
  if (dice.Chance("scaled", 6)) application.SetUVScale(2);
  constexpr auto slot = VisMaterialEnum::eUVSlot_Default;
  // The same kind of shift, kept for one slot instead of the whole application. It goes along the
  // other axis, so the two can be told apart.
  if (dice.Chance("slotMoved", 6)) {
    Operations::UVTransformation half;
    half.ApplyTranslation(0, 0.5f);
    Operations::SetUVTransform(&application, slot, half);
  }
  if (dice.Chance("projected", 6))
    Operations::SetGPUMapping(&application, slot, VisMaterialEnum::eMappingPlanar, QOR4x4Matrix());
  // An operator and a set of coordinates are alternatives, so the set is asked for only without an
  // operator. The projection above may come with either.
  if (dice.Chance("ownOperator", 6))
    application.SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
  else if (dice.Chance("ownSet", 4))
    TakeOwnSet(application, slot);
}

// How a material gets on with those above or below it in the tree. "Share" passes 2 itself,
// "decal" and "lightmap" pass 1.
unsigned ChooseInheritance(Dice& dice) {
  return dice.One<unsigned>("inheritance", {{"usual", 1}, {"strong", 2}, {"none", 0}});
}

// Works on the application that the rep or face holds, not on a copy that is added again. A new
// material keeps the old placement, unless Place changes it, too.
void EditApplication(QORMaterialApplication& held, Dice& dice) {
  if (dice.Chance("exchanged", 2)) held.SetGraphicMaterial(MakeMaterial(dice).get());
  if (dice.Chance("raised", 4)) held.SetLayer(0);
  if (dice.Chance("changedInheritance", 4)) held.SetMaterialInheritance(ChooseInheritance(dice));
  Place(held, dice);
}

const Changes changes = {
    {"material",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       // Materials show only in this view mode. The changes that put one on a part turn it on, and
       // none here turns it off, so those that edit or remove don't touch it.
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       // Layers 0 to 2, or none at all, which has a value of its own and isn't 0.
       const unsigned layer =
           dice.Chance("layered", 2) ? dice.Below("layer", 3) : VisMaterialApplication::NoLayer;
       QORMaterialApplication application(MakeMaterial(dice).get(), ChooseInheritance(dice), layer);
       Place(application, dice);
       node.rep->AddMaterialApplication(application);
     }},
    // Once more, in another place, which may have texture coordinates of its own.
    {"share",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       // The new bag holds the very same top, not a copy, so later changes of the part show in
       // both places. The 0.1 along z keeps flat parts from lying in one plane with themselves.
       QOR3DBagRep* const place = MakeBag(
           QOR4x4Matrix(QORMathVectorf(dice.Between("x", -1, 1, 0.5f), dice.Between("y", -1, 1, 0), 0.1f)),
           &node.GetTop());
       // Fails where the chosen bag is the part's own top or lies below it. Nothing holds the new
       // bag then, so it is destroyed here.
       if (FAILED(scene.ChooseBag(dice).AddChild(place))) return place->Destroy();  // it would hold itself
       if (!dice.Chance("mapped", 6)) return;
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       // Goes on the new bag and not on the part, so the first place keeps its look.
       QORMaterialApplication application(MakeMaterial(dice).get(), 2, VisMaterialApplication::NoLayer);
       application.SetMappingOperator(Held<QORMappingOperator>(new QORMappingOperator).get());
       place->AddMaterialApplication(application);
     }},
    {"nomaterial", [](Scene::Node& node, Dice&, Scene&) { node.rep->RemoveAllMaterialApplication(); }},
    // As a host does that keeps no application of its own.
    {"editmaterial",
     [](Scene::Node& node, Dice& dice, Scene&) {
       // Null where the rep wears nothing. Then the dice aren't asked any further, either.
       if (QORMaterialApplication* const held = node.rep->GetMaterialApplication())
         EditApplication(*held, dice);
     }},
    {"editfacematerial",
     [](Scene::Node& node, Dice& dice, Scene&) {
       if (QORMaterialApplication* const held = FindOfFace(node)) EditApplication(*held, dice);
     }},
    {"repaint",
     [](Scene::Node& node, Dice& dice, Scene&) {
       // Changes the material and not the application, so all who wear the same one change with
       // it.
       const QORMaterialApplication *const own = node.rep->GetMaterialApplication(), *const ofFace =
                                                                                         FindOfFace(node);
       // Without an application of its own, the one of a face is taken, which may be null. With
       // both, the dice decide, and with only its own, that one stays.
       const QORMaterialApplication* const held = !own || (ofFace && dice.Chance("face", 2)) ? ofFace : own;
       // The second test is for light maps, whose application has no material.
       if (held && held->GetGraphicMaterial()) Repaint(*held->GetGraphicMaterial(), dice);
     }},
    {"facegroup",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep);
       if (!body) return;
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       QORGroupOfFacesWithMaterials group("ends");
       // Takes all faces, or all but the first: of three, these are 1 and 2. A body with a single
       // face then gives an empty group.
       for (int face = dice.Chance("all", 2) ? 0 : 1; face < body->GeomNumberOfFaces(); ++face)
         group.AddFace(face);
       // Braces evaluate from left to right, so material, inheritance and layer are drawn in this
       // order with any compiler.
       group.AddMaterialApplication(
           {MakeMaterial(dice).get(), ChooseInheritance(dice), unsigned(dice.Below("layer", 3))});
       body->AddGroupOfFacesWithMaterials(&group);
     }},
    {"decal",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       const Held<QORDecalProjector> projector(new QORDecalProjector);
       const float size = dice.Between("size", 0.5f, 2, 1);
       // Three axes and an origin. Size stretches the picture along x and y, while the depth along
       // z stays at 2 and only x is shifted.
       projector->SetMatrix(QOR4x4Matrix(QORMathVectorf(size, 0, 0), QORMathVectorf(0, size, 0),
                                         QORMathVectorf(0, 0, 2),
                                         QORMathVectorf(dice.Between("x", -0.5f, 0.5f, 0), 0, 0)));
       QORMaterialApplication application(MakeMaterial(dice).get(), 1, unsigned(dice.Below("layer", 3)));
       application.GetVisuImpl()->SetDecalProjector(projector.get(), true, true);
       auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep);
       // Without a body there are no faces to choose from, so the decal goes on the whole rep and
       // "onFace" isn't asked. The cast drops the result, as the change returns nothing.
       if (!body || !dice.Chance("onFace", 2)) return void(node.rep->AddMaterialApplication(application));
       QORGroupOfFacesWithMaterials group("sticker");
       // The group has just this face, which bounds the decal to it. The body needs at least one
       // face for the draw.
       group.AddFace(dice.Below("face", body->GeomNumberOfFaces()));
       group.AddMaterialApplication(application);
       body->AddGroupOfFacesWithMaterials(&group);
     }},
    {"lightmap",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       // No material, only light: the part keeps the look it has, and code that reads the material
       // of an application must expect null.
       QORMaterialApplication application(nullptr, 1, VisMaterialApplication::NoLayer);
       application.GetVisuImpl()->SetLightMapTexture(
           VisTextureFactory::CreateTexture(MakeImage().get(), true, true));
       // For the slot of light maps, not the default one that Place uses, so that a picture and a
       // light map can have different coordinates.
       if (dice.Chance("ownSet", 2)) TakeOwnSet(application, VisMaterialEnum::eUVSlot_Lightmap);
       // The texture is set in any case. "Off" leaves the mode as it is by default.
       if (!dice.Chance("off", 4))
         application.GetVisuImpl()->SetLightMapMode(VisMaterialEnum::eLightMapModeOn);
       node.rep->AddMaterialApplication(application);
     }},
    {"facematerial",
     [](Scene::Node& node, Dice& dice, Scene& scene) {
       auto* const body = QORSysDynamicCast<QORSurfacicRep>(node.rep);
       if (!body) return;
       scene.stage.GetSupport().SetViewMode(QORViewMaterials, 1);
       // Drawn once and used for both calls below, so the placement lands on the face that got the
       // material.
       const int face = dice.Below("face", body->GeomNumberOfFaces());
       body->SetGeomFaceMaterial(face, MakeMaterial(dice).get(), ChooseInheritance(dice));
       QORMaterialApplication* held = nullptr;
       // The call above takes no placement, so the application is fetched again from the body and
       // changed where it is.
       if (SUCCEEDED(body->GetGeomFaceMaterialApplication(face, held))) Place(*held, dice);
     }},
};

}  // namespace
