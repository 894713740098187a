// The materials of the predefined appearances.

#include <iterator>
#include <string>

#include "System/QORFiles.h"
#include "System/QORHandler.h"
#include "System/QORString.h"
#include "geometry/QOR3x3Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORVisMaterialServices.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialMapping.h"
#include "support/VisViewModeServices.h"
#include "textures/IVisTexture.h"
#include "textures/VisTextureFactory.h"

namespace {

// A look with tiles is a metal, and takes at least albedo and roughness from them.
struct Look {
  // The middle part of the file names that SetTiles builds, or null for a look made of plain
  // numbers.
  const char* tiles = nullptr;
  bool hasNormalTile = false;
  bool hasAnisotropyTile = false;
  std::array<float, 3> albedo{1, 1, 1};
  float albedoFactor = 1;
  float roughness = 0.5f;
  float metallic = 0;
  float opacity = 1;
  bool useObjectColor = false;
  float clearcoat = 0;
  float clearcoatRoughness = 1;
  std::array<float, 3> specularTint{1, 1, 1};
  float anisotropy = 0;
  float anisotropyRotation = 0;
};

// By type.
constexpr Look Looks[] = {
    {.roughness = 0.34f, .useObjectColor = true},
    {.albedoFactor = 0.85f,
     .roughness = 0.3f,
     .useObjectColor = true,
     .clearcoat = 0.918f,
     .clearcoatRoughness = 0.1f},
    {.roughness = 0.34f, .opacity = 0.5f, .useObjectColor = true},
    {.albedo{0.64f, 0.34f, 0.26f}, .roughness = 0.41f, .specularTint{0.996f, 0.851f, 0.694f}},
    {.albedo{0.922f, 0.922f, 0.922f}, .roughness = 1},
    {.albedo{0.584f, 0.584f, 0.584f}, .roughness = 0.045f},
    {.tiles = "CastAluminum", .hasNormalTile = true},
    {.tiles = "MachinedAluminum", .hasNormalTile = true},
    {.tiles = "CastSteel"},
    {.tiles = "BrushedSteel", .hasNormalTile = true, .hasAnisotropyTile = true, .anisotropyRotation = 0.14f},
    {.tiles = "MachinedStainlessSteel",
     .hasNormalTile = true,
     .anisotropy = 0.17f,
     .anisotropyRotation = 0.09f},
    {.tiles = "Copper", .hasNormalTile = true},
    {.tiles = "Brass"}};
// GetLook uses the type as the index, so a new predefined type needs its row at the same position.
// This checks just the number of rows, 13 for the types 0 to 12; two rows in the wrong order would
// still compile.
static_assert(std::size(Looks) == VisAppearance::CustomPlastic);

// Custom types take their numbers from the appearance itself and leave the other fields at their
// defaults, so they have no tiles and no clearcoat. Shininess is turned around: 0.8 becomes a
// roughness of 0.2.
Look GetLook(const VisAppearance& appearance) {
  if (appearance.type == VisAppearance::CustomPlastic || appearance.type == VisAppearance::CustomMetal) {
    return {.albedo{appearance.color.Red(), appearance.color.Green(), appearance.color.Blue()},
            .roughness = 1 - appearance.shininess,
            .metallic = appearance.type == VisAppearance::CustomMetal ? 1.f : 0.f,
            .opacity = appearance.opacity,
            .useObjectColor = appearance.useObjectColor};
  }
  // As size_t a negative type turns into a huge number, so one comparison guards both ends of the
  // table. A type outside it gets the plain default look.
  Look look = static_cast<size_t>(appearance.type) < std::size(Looks) ? Looks[appearance.type] : Look{};
  if (look.tiles) {
    // Overwrites what the row says of these two, so rows with tiles needn't give them.
    look.metallic = 1;
    look.specularTint.fill(0.996f);
  }
  return look;
}

// The host's tiles come before ours.
IVisTexturePtr ReadTile(const std::string& file, VKL::EUsageFormat usage) {
  QORString path(file.c_str());
  const auto find = [&path] {
    return SUCCEEDED(QORVisMaterialServices::FindTextureFullPath(path, QORVisMaterialServices::Texture));
  };
  if (!find()) {
    // The path is built anew, so it doesn't matter what the failed search left in it. A tile found
    // in neither place gives an empty pointer.
    path = (QORGetResourceDirectory() + "/appearances/" + file).c_str();
    if (!find()) return {};
  }
  return VisTextureFactory::CreateTextureFromFile(path.CastToCharPtr(), true, true, usage);
}

void SetTiles(VisMaterial& material, const Look& look) {
  // Tries the compressed file first where asked to, then the PNG. For the albedo of copper that is
  // "Appearance_Copper_Albedo.basis", then "Appearance_Copper_Albedo.png"; normals go straight to
  // the PNG.
  const auto set = [&](const char* parameter, const char* suffix, VKL::EUsageFormat usage, bool compressed) {
    const std::string name = std::string("Appearance_") + look.tiles + "_" + suffix;
    IVisTexturePtr tile = compressed ? ReadTile(name + ".basis", usage) : IVisTexturePtr();
    if (!tile) tile = ReadTile(name + ".png", usage);
    material.SetParameterTexture(material.GetParameterIndex(parameter), tile);
  };
  set("albedo", "Albedo", VKL::eUsageRGB, true);
  set("roughness", "Roughness", VKL::eUsageGrayscale, true);
  if (look.hasNormalTile) set("normal", "Normal", VKL::eUsageRGB, false);
  if (look.hasAnisotropyTile) set("anisotropy", "Anisotropy", VKL::eUsageGrayscale, true);
}

void SetParameters(VisMaterial& material, const Look& look) {
  const auto index = [&](const char* name) { return material.GetParameterIndex(name); };
  const std::pair<const char*, float> numbers[] = {{"clearcoat", look.clearcoat},
                                                   {"clearcoatRoughness", look.clearcoatRoughness},
                                                   {"specular", 1},
                                                   {"transparency", 0},
                                                   {"ior", 1.5f},
                                                   {"anisotropyRotation", look.anisotropyRotation},
                                                   {"cutoutOpacity", 1},
                                                   {"roughness", look.roughness},
                                                   {"metallic", look.metallic},
                                                   {"anisotropy", look.anisotropy}};
  for (const auto& [name, value] : numbers) material.SetParameterValue1f(index(name), value);
  material.SetParameterValuesf(index("specularTint"), look.specularTint.data(), 3);
  material.SetParameterValuesf(index("albedo"), look.albedo.data(), 3);
  material.SetParameterValue1i(index("thinWalled"), 1);
  material.SetParameterValue1i(index("UseGASColor"), look.useObjectColor);
  // Opacity acts as a factor on the cutout, while transparency stays 0 whatever the look: with 0.5
  // the result is 1 * 0.5 + 0 = 0.5.
  material.SetParameterMADModifier1f(index("cutoutOpacity"), look.opacity, 0);
  if (const float factor = look.albedoFactor; factor != 1)
    material.SetParameterMADModifier3f(index("albedo"), {factor, factor, factor}, {0, 0, 0});
  if (look.tiles) SetTiles(material, look);
}

// A wrapper learns of this only from a change.
void AnnounceObjectColor(VisMaterial& material) {
  // SetParameters may have left the value at 1, and setting 1 again would change nothing. Going
  // through 0 makes a change, and the value ends at 1, so call this just for materials that are to
  // use the object's colour.
  for (const int on : {0, 1}) material.SetParameterValue1i(material.GetParameterIndex("UseGASColor"), on);
}

void MapOnCube(VisMaterialApplication& application) {
  // One tile spans 1 / 0.01 = 100 units, so a face of 250 units shows it two and a half times.
  constexpr float RepeatsPerUnit = 0.01f;
  const int id = application.GetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Default);
  VisMappingOperatorInfo mapping = application.GetMapping(id);
  mapping.m_ImplicitMOP = VisMaterialEnum::eMappingCubic;
  mapping.m_UVTransform.SetComponents({RepeatsPerUnit, 0}, {0, RepeatsPerUnit}, {0, 0});
  application.SetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Default, application.AddMapping(mapping, id));
}

}  // namespace

// The material gets its parameters before it is wrapped, and the object colour is announced
// afterwards, as the wrapper must exist to notice the change.
VisMaterialApplication* VisViewModeServices::BuildMaterialApplication(const VisAppearance& appearance) {
  const VisMaterialFactory factory;
  const bool isShader = appearance.type == VisAppearance::QAAutomation;
  const auto material =
      QORHandler<VisMaterial>::Adopt(isShader ? factory.CreateMaterialShader("QAAutomation")
                                              : factory.CreateMaterial(factory.GetKVPBRModel_Latest()));
  if (!material) return nullptr;
  const Look look = GetLook(appearance);
  if (!isShader) SetParameters(*material, look);

  const auto wrapper = QORHandler<QORGraphicMaterial>::Adopt(factory.CreateGraphicMaterialWrapper(material));
  // For the shader a missing wrapper ends in null. A physically based material without one still
  // gives an application, with no graphic material set.
  if (isShader && !wrapper) return nullptr;
  // The third row of the table uses the object's colour too, but its opacity of 0.5 keeps it from
  // being announced.
  if (isShader || (look.useObjectColor && look.opacity == 1)) AnnounceObjectColor(*material);
  // Made after the last early return. Its first reference goes to the caller, who adopts it.
  auto* const application = new VisMaterialApplication;
  if (wrapper) application->SetGraphicMaterial(wrapper);
  if (look.tiles) MapOnCube(*application);
  return application;
}
