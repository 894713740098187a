/*
 * Describes the QBK material kinds as constant tables and adds one override for the Complex kind.
 * Every kind lists its parameters, the settings that hold whatever the parameters say, and the
 * steps that take a parameter to a target of the performance material. Steps get their numbers
 * from the factor functions at the top, which read further parameters of the same material; those
 * must be listed as triggers of the step, or an edit of them would leave an old result. Shared
 * steps and settings come first, the kinds follow, and the tables at the end join them. The
 * override runs the table translation and then fills three more parameters for one output model.
 */
#include "materialmodels/VisQBKModels.h"

#include <algorithm>
#include <cmath>

#include "materialmodels/VisMaterialPerformanceTranslator.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialValues.h"
#include "textures/IVisTexture.h"

using VisMaterialPerformanceTranslator::GetReflectance;

namespace {

using Setting = VisTranslatedModel::Setting;
using Step = VisTranslatedModel::Step;
using enum VisMaterialParameter::Type;
using enum VisMaterialKind::Flags;
using enum VisTranslation::Target;
using enum Step::Passing;
// Upper end of a range that has none, as for the refraction indices below, which start at 1.
constexpr float Infinite = VisMaterialKind::Infinite;

// These names serve the steps and factors, while the parameter tables spell the same text out
// again. Parameters are found by their text, so a change must be made in both places.
constexpr const char* DiffuseColor = "default_slot_diffuse_color";
constexpr const char* DiffuseWeight = "default_generic_brdf_diffuse_weight";
constexpr const char* SpecularColor = "default_slot_specular_color";
constexpr const char* SpecularWeight = "default_generic_brdf_specular_weight";
constexpr const char* Glossiness = "default_slot_specular_glossiness";
constexpr const char* Ior = "default_generic_brdf_ior";
constexpr const char* Anisotropy = "default_generic_brdf_specular_anisotropy";
constexpr const char* EmissiveColor = "default_slot_emissive_color";
constexpr const char* EmissiveWeight = "default_generic_edf_diffuse_weight";
constexpr const char* Transparency = "default_slot_transparency";
constexpr const char* Opacity = "default_slot_opacity";
constexpr const char* VolumeColor = "default_vp_color";
constexpr const char* Normal = "default_slot_normal";
constexpr const char* Bump = "default_sp_bump";
constexpr const char* Displacement = "default_sp_displacement";
constexpr const char* FlopBias = "flake_flop_color_bias";

// Factors and computed values.

float GetSpecularLuminance(const VisTranslation& t) {
  const QORMathVectorf color = t.GetStoredColor(SpecularColor);
  // The Rec. 709 luminance weights. They sum to 1, so white gives 1, a mid grey of 0.5 gives 0.5,
  // and pure green 0.7152.
  return 0.7152f * color.y + 0.2126f * color.x + 0.0722f * color.z;
}
bool IsMirror(const VisTranslation& t) {
  // The limit itself doesn't count: the Complex kind's default of 0.95 is no mirror yet.
  return t.GetFloat(Glossiness) > 0.95f;
}

Step::Factor Reflectance(const VisTranslation& t) {
  // Light reflected head-on, before any colour or weight: an index of 1.5 gives 0.04.
  return GetReflectance(t.GetFloat(Ior));
}
Step::Factor WeightedReflectance(const VisTranslation& t) {
  // One number goes for all channels, so the first component is enough. Index 1.5 and weight 0.5
  // give 0.02.
  return Reflectance(t).x * t.GetFloat(SpecularWeight);
}
// What the reflection leaves to the diffuse colour.
Step::Factor Unreflected(const VisTranslation& t) {
  // From this index on, less is taken away, so the result jumps up at the border. An index of 1.5
  // leaves 1 - 0.04 = 0.96. Just below 10 about 0.33 is left, but at 10 the reflectance 0.67 is
  // multiplied by its root 0.82, which leaves about 0.45.
  constexpr float MetallicIor = 10;
  const float reflected = Reflectance(t).x;
  return 1 - (t.GetFloat(Ior) < MetallicIor ? reflected : reflected * std::sqrt(reflected));
}
Step::Factor MetalDiffuse(const VisTranslation& t) {
  // Below mirror gloss the index alone decides, and the specular colour plays no part.
  if (!IsMirror(t)) return Unreflected(t);
  const float luminance = GetSpecularLuminance(t);
  // For a mirror the index is ignored: a specular luminance of 0.9 scales the diffuse colour by
  // 0.9, while 0.5 leaves it as it is.
  return luminance > 0.8 ? luminance : 1;
}
Step::Factor VolumeTint(const VisTranslation& t) {
  // A colour used as a factor, so each channel of the diffuse colour is scaled by its own share.
  return t.GetStoredColor(VolumeColor);
}
Step::Factor TintWhenTransparent(const VisTranslation& t) {
  // The volume shows only through a material that lets light in. Up to a transparency of 0.01 the
  // factor is 1, so a dark volume colour can't darken an opaque surface.
  return t.GetFloat(Transparency) > 0.01f ? VolumeTint(t) : 1.0f;
}
Step::Factor ComplexDiffuse(const VisTranslation& t) {
  float share = MetalDiffuse(t).x;
  // A weaker reflection gives its light back to the diffuse part. With a share of 0.96 and a
  // specular weight of 0.75 it becomes 0.96 + 0.04 * 0.5 = 0.98; weight 1 changes nothing and
  // weight 0 gives 1. The max keeps the root real for weights above 1.
  if (!IsMirror(t)) share += (1 - share) * std::sqrt(std::max(1 - t.GetFloat(SpecularWeight), 0.0f));
  // Seven parameters meet in this product, and the diffuse step of the Complex kind lists all of
  // them as triggers.
  return TintWhenTransparent(t) * (t.GetFloat(DiffuseWeight, 1) * share);
}
// What reflects next to nothing has no gloss.
Step::Factor HasGloss(const VisTranslation& t) {
  // Either is enough to take the gloss away: an index below 1.2, where less than 1% is reflected,
  // or a specular colour that is practically black. The result is 1 or 0.
  return !(t.GetFloat(Ior) < 1.2f || GetSpecularLuminance(t) < 0.00001f);
}
Step::Factor HasWeightedGloss(const VisTranslation& t) {
  // The weight is tested first: below 0.1 the index and the colour no longer matter.
  return t.GetFloat(SpecularWeight) < 0.1f ? 0.0f : HasGloss(t);
}
Step::Factor Emission(const VisTranslation& t) {
  // Not limited to 1: the Emissive kind starts with a weight of 1000.
  return t.GetFloat(EmissiveWeight);
}
Step::Factor MattShare(const VisTranslation&) {
  return 0.966264f;
}
Step::Factor GlassReflectance(const VisTranslation&) {
  // The same number that GetReflectance gives for an index of 1.5. The material's own index isn't
  // asked.
  return 0.04f;
}
Step::Factor AlmostOne(const VisTranslation&) {
  // Keeps a full anisotropy just short of 1. Only the anisotropic metal needs it; the Complex kind
  // passes the value with a factor of one.
  return 0.999f;
}
Step::Factor HasFlakes(const VisTranslation& t) {
  // An intensity of 0 or less turns the flakes off; how strong they are is left to other steps.
  return t.GetFloat("flake_intensity") > 0;
}
Step::Factor FlakeRoughness(const VisTranslation& t) {
  // Gloss and roughness are opposites: 0.7 becomes 0.3.
  return 1 - t.GetFloat("flake_glossiness");
}
Step::Factor PearlDensity(const VisTranslation& t) {
  // The bias is the share of flakes that show the flop colour: a density of 0.4 with a bias of 0.5
  // gives 0.2.
  return t.GetFloat("flake_density") * t.GetFloat(FlopBias);
}
Step::Factor PearlAmount(const VisTranslation& t) {
  // The same for the Complex kind, which has an amount where the car paint has a density.
  return t.GetFloat("flake_amount") * t.GetFloat(FlopBias);
}
Step::Factor PearlColor(const VisTranslation& t) {
  // With a bias of 0 the colour becomes black, as the density becomes 0.
  return t.GetColor("flake_flop_color") * t.GetFloat(FlopBias);
}
Step::Factor CoatReflectance(const VisTranslation& t) {
  // The coat has its own index, apart from that of the base; at 1 it reflects nothing.
  return GetReflectance(t.GetFloat("coat_ior"));
}
Step::Factor CoatSwitch(const VisTranslation& t) {
  // A switch made from a weight: 0.3 already gives 1. Zero and negative weights pass as they are.
  // fmax prefers a number to NaN, so NaN and minus infinity both end at the lowest 32-bit integer
  // and the result can be converted to an int.
  const float weight = t.GetFloat("coat_weight");
  return weight > 0 ? 1 : std::fmax(weight, static_cast<float>(INT32_MIN));
}

// Odd steps.

// A texture of opacity takes the place of the diffuse texture's alpha.
void SetUseDiffuseAlphaForQBK(const VisTranslation& t, const Step& step) {
  // The value or texture goes over first, then the flag is decided. It is only cleared here and
  // never set, so without a texture of opacity it keeps its state.
  step.Pass(t);
  if (VisMaterialValues::GetDrawnTexture(t.input, t.GetIndex(step.source)))
    t.SetInt(eUseAlphaDiffuseChannel, 0);
}

void SwitchGloss(const VisTranslation& t, const Step& step) {
  // Writes the modifier and leaves the value alone. The value is fixed to 1 by the settings of
  // PolishedPlastic, so a multiplier of 1 or 0 with addend 0 turns the gloss on or off.
  const int index = t._pId(step.target);
  VisMaterialValues::Check(t.output.SetParameterMADModifier1f(index, HasGloss(t).x, 0),
                           "SetParameterMADModifier1f", t.output, index);
}

// Builds the glossiness step for the kinds, which differ only in the factor. Whatever that factor
// reads must be given as triggers: colour and index for HasGloss, the specular weight as well for
// HasWeightedGloss, nothing for Step::One.
constexpr Step Gloss(decltype(Step::factor) factor, decltype(Step::otherTriggers) otherTriggers = {}) {
  return {.source = Glossiness,
          .target = eGlossiness,
          .passing = WithTexture,
          .factor = factor,
          .otherTriggers = otherTriggers,
          .run = Step::PassGlossiness<1>};
}

// What kinds share.

constexpr Step Specular = {SpecularColor, eFresnelCoefficient, WithTexture, Reflectance, {Ior}};
// Like Specular, but for the kinds that have a specular weight. The weight joins the triggers
// because the factor multiplies by it.
constexpr Step WeightedSpecular = {
    SpecularColor, eFresnelCoefficient, WithTexture, WeightedReflectance, {SpecularWeight, Ior}};
// For a base below a reflecting layer, SoftPlastic included. With an index of 1.5 and a glossiness
// of 0.5 the diffuse colour is scaled by 0.96.
constexpr Step UnderMetal = {
    DiffuseColor, eDiffuse, WithTexture, MetalDiffuse, {Glossiness, SpecularColor, Ior}};
// Colour and weight are separate parameters but one target, so an edit of either has to redo the
// product.
constexpr Step Emits = {EmissiveColor, eEmissive, WithTexture, Emission, {EmissiveWeight}};
constexpr Step Transparent = {Transparency, eTransparency, WithTexture, Step::One};
// Marked to run always, so that the alpha flag is decided again when something other than the
// opacity changes, such as the diffuse texture.
constexpr Step CutOut = {.source = Opacity,
                         .target = eOpacity,
                         .passing = WithTexture,
                         .factor = Step::One,
                         .run = SetUseDiffuseAlphaForQBK,
                         .runsAlways = true};
// Glass has no diffuse parameter, so its volume colour takes that place.
constexpr Step Volume = {VolumeColor, eDiffuse};
constexpr Step Direction = {"default_slot_specular_anisotropy_direction", eAnisotropyAngle, WithTexture,
                            Step::One};
constexpr Step BumpScale = {Bump, eBumpScale};
constexpr Step NormalMap = {Normal, eNormalMap, WithTexture};
constexpr Step HeightScale = {Displacement, eDisplacement};
constexpr Step HeightMap = {"default_slot_height", eHeightMap, WithTexture};
constexpr Step Flakes = {.source = "flake_intensity", .target = eFlakes, .value = HasFlakes};
constexpr Step RoughFlakes = {
    .source = "flake_glossiness", .target = eFlakesRoughness, .value = FlakeRoughness};
// The colour is multiplied by the bias, which therefore triggers the step too.
constexpr Step Pearls = {.source = "flake_flop_color",
                         .target = ePearlFlakesColor,
                         .otherTriggers = {FlopBias},
                         .value = PearlColor};
constexpr Step Coat = {.source = "coat_ior", .target = eCoatingFresnelCoefficient, .value = CoatReflectance};

constexpr Setting WhiteFlakes = {eFlakesColor, {1, 1, 1}};
constexpr Setting GlassFresnel = {eFresnelCoefficient, {0.2315f, 0.2315f, 0.2315f}};
// This sets the modifier of the displacement and not its value: a multiplier of 0.01 and an addend
// of 0. A displacement of 2 thus counts as 0.02.
constexpr auto Always = std::to_array<Setting>({{eDisplacement, {0.01f, 0}, Setting::Modifier}});
// A starting point and no ban: the anisotropic metal is built on it too, and has steps for
// anisotropy and angle.
constexpr auto Isotropic = VisTranslatedModel::Join(Always, {{eAnisotropy}, {eAnisotropyAngle}, {eEmissive}});
// For kinds without a step for opacity or displacement. The second displacement entry is the
// value, beside the modifier from Always.
constexpr auto Flat = VisTranslatedModel::Join(Isotropic, {{eOpacity, {1}}, {eDisplacement}});
// Base of the metals, plastics and glasses, none of which has parameters for an edge colour, a
// coating or flakes. Opacity is left out because these kinds have the CutOut step; Emissive lacks
// that step and adds the setting itself.
constexpr auto NoLayers = VisTranslatedModel::Join(Isotropic, {{eEdgeColor},
                                                               {eEdgeColorBias},
                                                               {eCoatingScale, {1}},
                                                               {eProceduralCoating},
                                                               {eCoating},
                                                               {eFlakesWeight},
                                                               {eFlakesStrength},
                                                               {eFlakesScale},
                                                               {eFlakes}});
constexpr auto MetalSettings = VisTranslatedModel::Join(NoLayers, {{eTransparency}, {eFlakesColor}});
constexpr auto PlasticSettings = VisTranslatedModel::Join(NoLayers, {{eTransparency}, WhiteFlakes});
// Glass is fully transparent and fully glossy whatever its parameters say. Only the colour, the
// cut-out and the relief are left to the steps.
constexpr auto GlassSettings =
    VisTranslatedModel::Join(NoLayers, {{eTransparency, {1}}, {eGlossiness, {1}}, WhiteFlakes, GlassFresnel});
// Shared by coloured and frosted glass. Clarity, absorption and index have no step, so two such
// glasses with the same colour and maps translate alike.
constexpr Step TintedGlassSteps[] = {Volume, CutOut, HeightScale, HeightMap, BumpScale, NormalMap};

// The kinds.

// clang-format off
constexpr VisMaterialKind::Parameter ComplexParameters[] = {
    {"default_generic_brdf_ior",                   eFloat,      1, Plain,       {1.5f}, 1, Infinite},
    {"default_generic_brdf_diffuse_weight",        eFloat,      1, Plain,       {1}},
    {"default_slot_diffuse_color",                 eFloatParam, 3, Gamma | MAD, {0.22f, 0.22f, 0.22f}},
    {"default_generic_brdf_diffuse_glossiness",    eFloat},
    {"default_generic_brdf_specular_weight",       eFloat,      1, Plain,       {1}},
    {"default_slot_specular_color",                eFloatParam, 3, Gamma | MAD, {1, 1, 1}},
    {"default_slot_specular_glossiness",           eFloatParam, 1, MAD,         {0.95f}},
    {"default_generic_brdf_specular_anisotropy",   eFloatParam, 1, MAD},
    {"default_slot_specular_anisotropy_direction", eFloatParam, 1, MAD},
    {"default_sp_bump",                            eFloat},
    {"default_slot_normal",                        eTexture,    3},
    {"default_sp_displacement",                    eFloat},
    {"default_slot_height",                        eTexture,    1, MAD},
    {"default_slot_opacity",                       eFloatParam, 1, MAD,         {1}},
    {"default_slot_ambient_occlusion",             eFloatParam, 1, MAD,         {1}},
    {"thin_walled",                                eInt},
    {"default_slot_transparency",                  eFloatParam, 1, MAD},
    {"default_slot_clarity",                       eFloatParam, 1, MAD},
    {"default_generic_edf_diffuse_weight",         eFloat,      1, MAD},
    {"default_slot_emissive_color",                eFloatParam, 3, Gamma | MAD},
    {"default_vp_color",                           eFloat,      3, Gamma},
    {"default_vp_ior",                             eFloat},
    {"default_vp_absorption",                      eFloat},
    {"default_vp_scattering_distance",             eFloat},
    {"default_vp_abbe_number",                     eFloat},
    {"flake_intensity",                            eFloat},
    {"flake_color",                                eFloat,      3, Gamma},
    {"flake_size",                                 eFloat},
    {"flake_amount",                               eFloat},
    {"flake_glossiness",                           eFloat},
    {"flake_bumpiness",                            eFloat},
    {"flake_flop_color",                           eFloat,      3, Gamma},
    {"flake_flop_color_bias",                      eFloat},
    {"coat_weight",                                eFloat},
    {"coat_tint",                                  eFloatParam, 3, Gamma | MAD},
    {"coat_ior",                                   eFloat},
    {"clearcoat_tint_glossiness",                  eFloat},
    {"clearcoat_normal",                           eTexture,    3},
    {"clearcoat_normal_height",                    eFloat},
};
// clang-format on
constexpr auto ComplexSettings = VisTranslatedModel::Join(
    Always, {{eEdgeColor}, {eEdgeColorBias}, {eCoatingScale, {1}}, {eProceduralCoating}});
// The kind with the most layers, so its settings fix little. One source can serve several targets:
// flake_amount gives strength, density and, with the bias, the density of the pearls. The diffuse
// glossiness, the clarity and the coat tint have no step. thin_walled, absorption and scattering
// distance have none either, but UpdatePerformanceMaterial reads them at the end.
constexpr Step ComplexSteps[] = {
    Gloss(HasWeightedGloss, {SpecularColor, SpecularWeight, Ior}),
    {DiffuseColor,
     eDiffuse,
     WithTexture,
     ComplexDiffuse,
     {DiffuseWeight, Glossiness, SpecularColor, SpecularWeight, Transparency, VolumeColor, Ior}},
    WeightedSpecular,
    Emits,
    Transparent,
    CutOut,
    {Anisotropy, eAnisotropy, WithTexture, Step::One},
    Direction,
    Flakes,
    {"flake_intensity", eFlakesWeight},
    {"flake_color", eFlakesColor},
    {"flake_amount", eFlakesStrength},
    {"flake_amount", eFlakesDensity},
    {"flake_size", eFlakesScale},
    {"flake_bumpiness", eFlakesBump},
    {"flake_bumpiness", ePearlFlakesBump},
    RoughFlakes,
    {.source = "flake_amount",
     .target = ePearlFlakesDensity,
     .otherTriggers = {FlopBias},
     .value = PearlAmount},
    Pearls,
    {.source = "coat_weight", .target = eCoating, .value = CoatSwitch},
    Coat,
    {"clearcoat_normal_height", eCoatingBump},
    {"clearcoat_normal", eCoatingNormalMap, WithTexture},
    {"clearcoat_tint_glossiness", eCoatingGlossiness},
    BumpScale,
    NormalMap,
    HeightScale,
    HeightMap,
    {"default_slot_ambient_occlusion", eOcclusionMap, WithTexture}};

// clang-format off
constexpr VisMaterialKind::Parameter AnisotropicMetalParameters[] = {
    {"default_slot_diffuse_color",                 eFloatParam, 3, Gamma | MAD},
    {"default_slot_specular_color",                eFloatParam, 3, Gamma | MAD},
    {"default_generic_brdf_ior",                   eFloat},
    {"default_slot_specular_glossiness",           eFloatParam, 1, MAD},
    {"default_generic_brdf_specular_anisotropy",   eFloatParam, 1, MAD},
    {"default_slot_specular_anisotropy_direction", eFloatParam, 1, MAD},
    {"default_slot_normal",                        eTexture,    3},
    {"default_sp_bump",                            eFloat},
    {"default_sp_displacement",                    eFloat},
    {"default_slot_height",                        eTexture,    1, MAD},
    {"default_slot_opacity",                       eFloatParam, 1, MAD},
};
// clang-format on
constexpr Step AnisotropicMetalSteps[] = {UnderMetal,
                                          Gloss(HasGloss, {SpecularColor, Ior}),
                                          Specular,
                                          CutOut,
                                          {Anisotropy, eAnisotropy, WithTexture, AlmostOne},
                                          Direction,
                                          HeightScale,
                                          HeightMap,
                                          BumpScale,
                                          NormalMap};

// clang-format off
constexpr VisMaterialKind::Parameter BasicParameters[] = {
    {"default_slot_normal",              eTexture,    3},
    {"default_sp_bump",                  eFloat},
    {"default_generic_brdf_ior",         eFloat,      1, Plain,       {1.5f}},
    {"default_slot_diffuse_color",       eFloatParam, 3, Gamma | MAD, {1, 0.75f, 0.075f}},
    {"default_slot_specular_color",      eFloatParam, 3, Gamma | MAD, {1, 1, 1}},
    {"default_slot_specular_glossiness", eFloatParam, 1, MAD,         {0.95f}},
    {"default_slot_transparency",        eFloatParam, 1, MAD},
    {"default_vp_color",                 eFloat,      3, Gamma},
    {"default_slot_opacity",             eFloatParam, 1, MAD},
};
// clang-format on
constexpr auto BasicSettings = VisTranslatedModel::Join(
    Flat, {{eEdgeColor}, {eEdgeColorBias}, {eFlakesWeight}, {eFlakesStrength}, {eFlakesScale}, WhiteFlakes});
// Opacity is a parameter of this kind but has no step, and the settings hold the target at 1. The
// volume colour tints only a material with a transparency above 0.01.
constexpr Step BasicSteps[] = {
    Gloss(Step::One), {DiffuseColor, eDiffuse, WithTexture, TintWhenTransparent, {VolumeColor, Transparency}},
    Specular,         Transparent,
    BumpScale,        NormalMap};

// clang-format off
constexpr VisMaterialKind::Parameter CarPaintParameters[] = {
    {"default_slot_diffuse_color",       eFloatParam, 3, Gamma | MAD},
    {"edge_color",                       eFloat,      3, Gamma},
    {"edge_color_bias",                  eFloat},
    {"default_generic_brdf_ior",         eFloat},
    {"default_slot_specular_color",      eFloatParam, 3, Gamma | MAD},
    {"default_slot_specular_glossiness", eFloatParam, 1, MAD},
    {"flake_intensity",                  eFloat},
    {"flake_flip_color",                 eFloat,      3, Gamma},
    {"flake_flop_color",                 eFloat,      3, Gamma},
    {"flake_flop_color_bias",            eFloat},
    {"flake_size",                       eFloat},
    {"flake_density",                    eFloat},
    {"flake_glossiness",                 eFloat},
    {"flake_bumpiness",                  eFloat},
    {"coat_activation",                  eInt},
    {"coat_ior",                         eFloat},
    {"coat_absorption_color",            eFloat,      3, Gamma},
    {"coat_glossiness",                  eFloat},
    {"coat_normal",                      eTexture,    3},
    {"coat_normal_height",               eFloat},
};
// clang-format on
constexpr auto CarPaintSettings = VisTranslatedModel::Join(
    Flat, {{eBumpScale}, {eTransparency}, {eCoatingScale, {1}}, {eProceduralCoating}});
// Glossiness goes over directly here, without PassGlossiness. flake_density serves three targets.
// The flip colour becomes that of the flakes and the flop colour that of the pearls.
// coat_activation is a switch already, so it needs no CoatSwitch. coat_absorption_color has no
// step.
constexpr Step CarPaintSteps[] = {{DiffuseColor, eDiffuse, WithTexture, Step::One},
                                  Specular,
                                  {Glossiness, eGlossiness, WithTexture, Step::One},
                                  {"edge_color", eEdgeColor},
                                  {"edge_color_bias", eEdgeColorBias},
                                  Flakes,
                                  {"flake_intensity", eFlakesWeight},
                                  {"flake_density", eFlakesStrength},
                                  {"flake_density", eFlakesDensity},
                                  {"flake_size", eFlakesScale},
                                  {"flake_bumpiness", eFlakesBump},
                                  {"flake_bumpiness", ePearlFlakesBump},
                                  RoughFlakes,
                                  {.source = "flake_density",
                                   .target = ePearlFlakesDensity,
                                   .otherTriggers = {FlopBias},
                                   .value = PearlDensity},
                                  {"flake_flip_color", eFlakesColor},
                                  Pearls,
                                  Coat,
                                  {"coat_glossiness", eCoatingGlossiness},
                                  {"coat_normal_height", eCoatingBump},
                                  {"coat_normal", eCoatingNormalMap, WithTexture},
                                  {"coat_activation", eCoating}};

// clang-format off
constexpr VisMaterialKind::Parameter ClearGlassParameters[] = {
    {"thin_walled",             eInt},
    {"default_slot_normal",     eTexture,    3},
    {"default_sp_bump",         eFloat},
    {"default_sp_displacement", eFloat},
    {"default_slot_height",     eTexture,    1, MAD},
    {"default_slot_opacity",    eFloatParam, 1, MAD,   {1}},
    {"default_vp_ior",          eFloat,      1, Plain, {1.5f}, 1, Infinite},
};
// clang-format on
constexpr auto ClearGlassSettings = VisTranslatedModel::Join(GlassSettings, {{eDiffuse, {1, 1, 1}}});
// No colour step: the settings fix the diffuse colour to white. The index and thin_walled have
// none either, so only cut-out and relief tell two clear glasses apart.
constexpr Step ClearGlassSteps[] = {CutOut, HeightScale, HeightMap, BumpScale, NormalMap};

// clang-format off
constexpr VisMaterialKind::Parameter ColoredGlassParameters[] = {
    {"thin_walled",             eInt},
    {"default_slot_normal",     eTexture,    3},
    {"default_sp_bump",         eFloat},
    {"default_sp_displacement", eFloat},
    {"default_slot_height",     eTexture,    1, MAD},
    {"default_slot_opacity",    eFloatParam, 1, MAD},
    {"default_vp_color",        eFloat,      3, Gamma, {0.99f, 0.99f, 0.99f}},
    {"default_vp_ior",          eFloat},
    {"default_vp_absorption",   eFloat},
};
// clang-format on

// clang-format off
constexpr VisMaterialKind::Parameter FrostedGlassParameters[] = {
    {"thin_walled",             eInt},
    {"default_slot_normal",     eTexture,    3},
    {"default_sp_bump",         eFloat},
    {"default_sp_displacement", eFloat},
    {"default_slot_height",     eTexture,    1, MAD},
    {"default_slot_opacity",    eFloatParam, 1, MAD},
    {"default_slot_clarity",    eFloatParam, 1, MAD},
    {"default_vp_color",        eFloat,      3, Gamma},
    {"default_vp_ior",          eFloat},
    {"default_vp_absorption",   eFloat},
};
// clang-format on

// clang-format off
constexpr VisMaterialKind::Parameter DiamondParameters[] = {
    {"thin_walled",                 eInt},
    {"default_slot_specular_color", eFloatParam, 3, Gamma | MAD},
    {"default_slot_normal",         eTexture,    3},
    {"default_sp_bump",             eFloat},
    {"default_sp_displacement",     eFloat},
    {"default_slot_height",         eTexture,    1, MAD},
    {"default_slot_opacity",        eFloatParam, 1, MAD},
    {"default_slot_clarity",        eFloatParam, 1, MAD},
    {"default_vp_color",            eFloat,      3, Gamma},
    {"default_vp_ior",              eFloat},
    {"default_vp_absorption",       eFloat},
    {"default_vp_abbe_number",      eFloat},
};
// clang-format on
constexpr Step DiamondSteps[] = {
    Volume,    {SpecularColor, eFresnelCoefficient, WithTexture, GlassReflectance},
    CutOut,    HeightScale,
    HeightMap, BumpScale,
    NormalMap};

// clang-format off
constexpr VisMaterialKind::Parameter DiffuseParameters[] = {
    {"default_slot_diffuse_color",              eFloatParam, 3, Gamma | MAD},
    {"default_generic_brdf_diffuse_glossiness", eFloat},
    {"default_sp_bump",                         eFloat},
    {"default_slot_normal",                     eTexture,    3},
    {"default_sp_displacement",                 eFloat},
    {"default_slot_height",                     eTexture,    1, MAD},
    {"default_slot_opacity",                    eFloatParam, 1, MAD},
};
// clang-format on
constexpr auto DiffuseSettings = VisTranslatedModel::Join(PlasticSettings, {GlassFresnel, {eGlossiness}});
// The factor takes a little off the colour, 0.5 becoming about 0.483. The diffuse glossiness has
// no step, and the settings fix the gloss.
constexpr Step DiffuseSteps[] = {
    {DiffuseColor, eDiffuse, WithTexture, MattShare}, CutOut, HeightScale, HeightMap, BumpScale, NormalMap};

// clang-format off
constexpr VisMaterialKind::Parameter EmissiveParameters[] = {
    {"default_generic_edf_diffuse_weight", eFloat,      1, Plain,       {1000}},
    {"default_slot_emissive_color",        eFloatParam, 3, Gamma | MAD, {1, 1, 1}},
};
// clang-format on
constexpr auto EmissiveSettings = VisTranslatedModel::Join(
    PlasticSettings,
    {{eDiffuse}, {eFresnelCoefficient}, {eGlossiness}, {eOpacity, {1}}, {eBumpScale}, {eDisplacement}});
// A single step, as the settings hold all the rest. With the defaults, white at a weight of 1000,
// each channel is multiplied by 1000.
constexpr Step EmissiveSteps[] = {Emits};

// clang-format off
constexpr VisMaterialKind::Parameter PolishedMetalParameters[] = {
    {"default_slot_specular_color",          eFloatParam, 3, Gamma | MAD},
    {"default_generic_brdf_specular_weight", eFloat},
    {"default_generic_brdf_ior",             eFloat},
    {"default_slot_normal",                  eTexture,    3},
    {"default_sp_bump",                      eFloat},
    {"default_sp_displacement",              eFloat},
    {"default_slot_height",                  eTexture,    1, MAD},
    {"default_slot_opacity",                 eFloatParam, 1, MAD},
};
// clang-format on
constexpr auto PolishedMetalSettings =
    VisTranslatedModel::Join(MetalSettings, {{eDiffuse}, {eGlossiness, {1}}});
// The look rests on the specular colour: the settings fix the diffuse colour and put the gloss at
// 1, so there is no step for either.
constexpr Step PolishedMetalSteps[] = {WeightedSpecular, CutOut,    HeightScale,
                                       HeightMap,        BumpScale, NormalMap};

// clang-format off
constexpr VisMaterialKind::Parameter SatinatedMetalParameters[] = {
    {"default_slot_diffuse_color",       eFloatParam, 3, Gamma | MAD, {0.5f, 0.5f, 0.5f}},
    {"default_slot_specular_color",      eFloatParam, 3, Gamma | MAD, {0.5f, 0.5f, 0.5f}},
    {"default_generic_brdf_ior",         eFloat,      1, Plain,       {10}, 1, Infinite},
    {"default_slot_specular_glossiness", eFloatParam, 1, MAD,         {0.9f}},
    {"default_slot_normal",              eTexture,    3},
    {"default_sp_bump",                  eFloat},
    {"default_sp_displacement",          eFloat},
    {"default_slot_height",              eTexture,    1, MAD},
    {"default_slot_opacity",             eFloatParam, 1, MAD,         {1}},
};
// clang-format on
constexpr Step SatinatedMetalSteps[] = {UnderMetal,  Gloss(Step::One), Specular,  CutOut,
                                        HeightScale, HeightMap,        BumpScale, NormalMap};

// clang-format off
constexpr VisMaterialKind::Parameter PolishedPlasticParameters[] = {
    {"default_slot_diffuse_color",  eFloatParam, 3, Gamma | MAD},
    {"default_slot_specular_color", eFloatParam, 3, Gamma | MAD},
    {"default_generic_brdf_ior",    eFloat},
    {"default_slot_normal",         eTexture,    3},
    {"default_sp_bump",             eFloat},
    {"default_sp_displacement",     eFloat},
    {"default_slot_height",         eTexture,    1, MAD},
    {"default_slot_opacity",        eFloatParam, 1, MAD},
};
// clang-format on
constexpr auto PolishedPlasticSettings = VisTranslatedModel::Join(PlasticSettings, {{eGlossiness, {1}}});
// The first step has the specular colour as its source only to be run when that changes. This kind
// has no glossiness parameter, and SwitchGloss passes nothing from the source but works out 1 or 0
// from colour and index.
constexpr Step PolishedPlasticSteps[] = {
    {.source = SpecularColor, .target = eGlossiness, .otherTriggers = {Ior}, .run = SwitchGloss},
    {DiffuseColor, eDiffuse, WithTexture, Unreflected, {Ior}},
    Specular,
    CutOut,
    HeightScale,
    HeightMap,
    BumpScale,
    NormalMap};

// clang-format off
constexpr VisMaterialKind::Parameter SoftPlasticParameters[] = {
    {"default_slot_diffuse_color",       eFloatParam, 3, Gamma | MAD},
    {"default_slot_specular_color",      eFloatParam, 3, Gamma | MAD},
    {"default_generic_brdf_ior",         eFloat},
    {"default_slot_specular_glossiness", eFloatParam, 1, MAD},
    {"default_slot_normal",              eTexture,    3},
    {"default_sp_bump",                  eFloat},
    {"default_sp_displacement",          eFloat},
    {"default_slot_height",              eTexture,    1, MAD},
    {"default_slot_opacity",             eFloatParam, 1, MAD},
};
// clang-format on
constexpr Step SoftPlasticSteps[] = {Gloss(HasGloss, {SpecularColor, Ior}),
                                     UnderMetal,
                                     Specular,
                                     CutOut,
                                     HeightScale,
                                     HeightMap,
                                     BumpScale,
                                     NormalMap};

// clang-format off
constexpr VisMaterialKind::Parameter TranslucentParameters[] = {
    {"default_generic_brdf_ior",          eFloat},
    {"default_slot_diffuse_color",        eFloatParam, 3, Gamma | MAD},
    {"default_slot_specular_color",       eFloatParam, 3, Gamma | MAD},
    {"default_slot_specular_glossiness",  eFloatParam, 1, MAD},
    {"default_slot_transparency",         eFloatParam, 1, MAD},
    {"default_slot_translucency",         eFloatParam, 1, MAD},
    {"default_slot_normal",               eTexture,    3},
    {"default_slot_normal_height",        eFloat},
    {"thin_walled",                       eInt},
    {"default_vp_color",                  eFloat,      3, Gamma},
    {"default_vp_absorption",             eFloat},
    {"default_vp_scattering_coefficient", eFloat},
    {"coat_activation",                   eInt},
    {"coat_ior",                          eFloat},
    {"coat_absorption_color",             eFloat,      3, Gamma},
    {"coat_glossiness",                   eFloat},
    {"coat_normal",                       eTexture,    3},
};
// clang-format on
constexpr auto TranslucentSettings = VisTranslatedModel::Join(Flat, {{eFlakes}, {eEdgeColor}, {eCoating}});
// The volume colour tints at any transparency here, unlike in the Basic kind, so a black volume
// gives a black diffuse colour. Translucency, scattering and coat_activation have no step, and the
// settings fix the coating switch.
constexpr Step TranslucentSteps[] = {{DiffuseColor, eDiffuse, WithTexture, VolumeTint, {VolumeColor}},
                                     Specular,
                                     Gloss(Step::One),
                                     Transparent,
                                     Coat,
                                     NormalMap};

}  // namespace

namespace VisQBKTables {

// The names after the parameter table pick out parameters with a special part: the main colour and
// the one that lets light through. Each must occur in that table. This kind has both transparency
// and opacity, and names the transparency.
constinit const VisTranslatedModel::Tables Complex = {
    {ComplexParameters, DiffuseColor, DiffuseColor, Transparency}, ComplexSettings, ComplexSteps};
constinit const VisTranslatedModel::Tables AnisotropicMetal = {
    {AnisotropicMetalParameters, DiffuseColor, DiffuseColor, Opacity}, MetalSettings, AnisotropicMetalSteps};
constinit const VisTranslatedModel::Tables Basic = {
    {BasicParameters, DiffuseColor, DiffuseColor, Transparency}, BasicSettings, BasicSteps};
// Nothing is named for transparency: this kind has no such parameter, and its settings fix both
// transparency and opacity.
constinit const VisTranslatedModel::Tables CarPaint = {
    {CarPaintParameters, DiffuseColor, DiffuseColor}, CarPaintSettings, CarPaintSteps};
constinit const VisTranslatedModel::Tables ClearGlass = {
    {ClearGlassParameters, "", "", Opacity}, ClearGlassSettings, ClearGlassSteps};
constinit const VisTranslatedModel::Tables ColoredGlass = {
    {ColoredGlassParameters, VolumeColor, "", Opacity}, GlassSettings, TintedGlassSteps};
// Same settings and steps as ColoredGlass; the two differ only in their parameter tables.
constinit const VisTranslatedModel::Tables FrostedGlass = {
    {FrostedGlassParameters, VolumeColor, "", Opacity}, GlassSettings, TintedGlassSteps};
// Shares the glass settings, but its steps also pass the specular colour, at a fixed reflectance
// of 0.04.
constinit const VisTranslatedModel::Tables Diamond = {
    {DiamondParameters, VolumeColor, "", Opacity}, GlassSettings, DiamondSteps};
constinit const VisTranslatedModel::Tables Diffuse = {
    {DiffuseParameters, DiffuseColor, DiffuseColor, Opacity}, DiffuseSettings, DiffuseSteps};
constinit const VisTranslatedModel::Tables Emissive = {
    {EmissiveParameters, EmissiveColor, EmissiveColor}, EmissiveSettings, EmissiveSteps};
// Without a diffuse parameter, the specular colour stands as the main one.
constinit const VisTranslatedModel::Tables PolishedMetal = {
    {PolishedMetalParameters, SpecularColor, SpecularColor, Opacity},
    PolishedMetalSettings,
    PolishedMetalSteps};
constinit const VisTranslatedModel::Tables SatinatedMetal = {
    {SatinatedMetalParameters, DiffuseColor, DiffuseColor, Opacity}, MetalSettings, SatinatedMetalSteps};
constinit const VisTranslatedModel::Tables PolishedPlastic = {
    {PolishedPlasticParameters, DiffuseColor, DiffuseColor, Opacity},
    PolishedPlasticSettings,
    PolishedPlasticSteps};
constinit const VisTranslatedModel::Tables SoftPlastic = {
    {SoftPlasticParameters, DiffuseColor, DiffuseColor, Opacity}, PlasticSettings, SoftPlasticSteps};
constinit const VisTranslatedModel::Tables Translucent = {
    {TranslucentParameters, DiffuseColor, DiffuseColor, Transparency}, TranslucentSettings, TranslucentSteps};

}  // namespace VisQBKTables

HRESULT l_VisQBKComplexModel::UpdatePerformanceMaterial(const VisMaterial& ipMat, VisMaterial& opPerfMat,
                                                        int iParamIndex) const {
  using namespace VisMaterialModelVersion;
  // The model of the output decides, not that of the input: the tables are written for these two
  // output models alone.
  const Type type = opPerfMat.GetMaterialModel()->GetTypeDesc().GetType();
  if (type != eSpecularGlossiness && type != eKVPBR) {
    // For another output the general translation still runs in full, so the material isn't left
    // half done, and the error tells the caller that this kind's own steps were not applied.
    l_VisMaterialModel::UpdatePerformanceMaterial(ipMat, opPerfMat, AllParameters);
    return E_UNEXPECTED;
  }
  VisTranslatedModel::UpdatePerformanceMaterial(ipMat, opPerfMat, iParamIndex);
  // The specular-glossiness model is finished here. What follows belongs to the other model only.
  if (type != eKVPBR) return S_OK;
  // Whatever changed: the translation above is always a full one.
  const VisTranslation t(ipMat, opPerfMat, AllParameters);
  // The three parameters are no targets of the step tables, so they are looked up by name in the
  // output's own model.
  const l_VisMaterialModel& output = *opPerfMat.GetMaterialModel()->GetLetter();
  VisMaterialValues::SetFloat(opPerfMat, output.GetParamIndex("ior"), t.GetFloat(Ior));
  // Passed as an integer, as the Complex kind declares it.
  VisMaterialValues::SetInt(opPerfMat, output.GetParamIndex("thinWalled"), t.GetInt("thin_walled"));
  // The shorter of the two distances wins, since light is weakened by whichever acts first: an
  // absorption of 0.3 and a scattering distance of 2 give 0.3.
  VisMaterialValues::SetFloat(
      opPerfMat, output.GetParamIndex("attenuationDistance"),
      std::min(t.GetFloat("default_vp_absorption", 1), t.GetFloat("default_vp_scattering_distance", 1)));
  return S_OK;
}
