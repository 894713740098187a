/*
 * Describes twelve material models as constant data, each as a table of parameters, a list of
 * fixed settings and a list of steps. A step leads from a named source parameter to a target
 * channel, often scaled by one of the small functions at the top, which read further parameters
 * from the translation. Settings cover channels that a model has no parameter for, and are built
 * up by joining shared lists. Parameters that no step names are only declared here. Names are
 * plain strings, so the compiler won't notice a step whose source is missing from its model's
 * table.
 */
#include "materialmodels/VisMIAModels.h"

#include "materialmodels/VisMaterialPerformanceTranslator.h"

namespace {

using Setting = VisTranslatedModel::Setting;
using Step = VisTranslatedModel::Step;
using enum VisMaterialParameter::Type;
using enum VisMaterialKind::Flags;
using enum VisTranslation::Target;
using enum Step::Passing;

// These functions are handed to steps and run on the translation at hand. Whatever parameter one
// of them reads must be the step's source or stand among its other triggers, as all steps below
// do, so that the step depends on it visibly.
Step::Factor DiffuseWeight(const VisTranslation& t) {
  return t.GetFloat("diffuse_weight");
}
Step::Factor EmissiveIntensity(const VisTranslation& t) {
  return t.GetFloat("emissive_intensity");
}
// Turns the index of refraction into a reflectance through the translator, so the formula is kept
// in one place.
Step::Factor Reflectance(const VisTranslation& t) {
  return VisMaterialPerformanceTranslator::GetReflectance(t.GetFloat("refr_ior"));
}
// Takes x to get the single number back out of the factor. With a reflectivity of 0.5 and a
// reflectance of 0.04 the result is 0.02.
Step::Factor WeightedReflectance(const VisTranslation& t) {
  return t.GetFloat("reflectivity") * Reflectance(t).x;
}
// The bare weight, for coloured glass, whose step already has the reflectance as its value.
Step::Factor Reflectivity(const VisTranslation& t) {
  return t.GetFloat("reflectivity");
}
// Gives the index as it is, without turning it into a reflectance; the diamond uses it.
Step::Factor RefractiveIndex(const VisTranslation& t) {
  return t.GetFloat("refr_ior");
}
// The one factor here that differs by component: a diffuse of 0.8, 0.4, 0.2 and a reflectance of
// 0.5 give 0.4, 0.2, 0.1.
Step::Factor TintedReflectance(const VisTranslation& t) {
  return t.GetStoredColor("diffuse") * Reflectance(t).x;
}
// Scales the transparency of the reflective translucent model.
Step::Factor TranslucencyWeight(const VisTranslation& t) {
  return t.GetFloat("refr_trans_weight");
}

// The base of all settings below. An entry without a number takes the value that Setting has by
// default, so these channels don't keep what an earlier model put there.
constexpr auto NoLayers = std::to_array<Setting>({{eBumpScale},
                                                  {eEdgeColor},
                                                  {eEdgeColorBias},
                                                  {eDisplacement},
                                                  {eFlakesWeight},
                                                  {eFlakesStrength},
                                                  {eFlakesScale},
                                                  {eCoating},
                                                  {eFlakes}});
// For models without a parameter for anisotropy or cutout. Opacity is the one that needs a number,
// as 1 means fully opaque.
constexpr auto Isotropic =
    VisTranslatedModel::Join(NoLayers, {{eAnisotropy}, {eAnisotropyAngle}, {eFlakesColor}, {eOpacity, {1}}});
// Glass is fully transparent and smooth. Coloured and frosted glass share this list although their
// first step targets eDiffuse as well; clear glass has no colour parameter and relies on the
// setting.
constexpr auto GlassSettings =
    VisTranslatedModel::Join(Isotropic, {{eGlossiness, {1}}, {eTransparency, {1}}, {eDiffuse}});
// Gloss is fixed at 1 because the polished metal and plastic have no refl_gloss to take it from.
constexpr auto PolishedSettings = VisTranslatedModel::Join(Isotropic, {{eGlossiness, {1}}, {eTransparency}});
// Leaves gloss out on purpose of its users: satinated metal and soft plastic get it from a step,
// and the diffuse model joins its own setting.
constexpr auto MattSettings = VisTranslatedModel::Join(Isotropic, {{eTransparency}});

// Shared by five models, each of which must declare refl_gloss and leave eGlossiness out of its
// settings.
constexpr Step Glossiness = {"refl_gloss", eGlossiness};
// Coloured and frosted glass carry their tint in the falloff colour, which takes the place of a
// diffuse colour.
constexpr Step FalloffColor = {"refr_falloff_color", eDiffuse};
// Reflectance is given as the value and not as a factor, because the source is the very index that
// it is worked out from.
constexpr Step GlassFresnel = {
    .source = "refr_ior", .target = eFresnelCoefficient, .passing = WithTexture, .value = Reflectance};
// The factor reads both refr_ior and reflectivity, so both are triggers beside the source. A
// change here reaches the complex, reflective translucent, polished plastic and soft plastic
// models.
constexpr Step Specular = {
    "refl_color", eFresnelCoefficient, WithTexture, WeightedReflectance, {"refr_ior", "reflectivity"}};
// Only for models that declare diffuse_weight. The diffuse and reflective translucent models
// don't, and have steps of their own for the colour.
constexpr Step WeightedDiffuse = {"diffuse", eDiffuse, WithoutTexture, DiffuseWeight, {"diffuse_weight"}};
// Used by every model but the diamond, which has no emissive parameters and sets the channel
// instead.
constexpr Step Emissive = {
    "emissive_color", eEmissive, WithoutTexture, EmissiveIntensity, {"emissive_intensity"}};

// clang-format off
constexpr VisMaterialKind::Parameter DiffuseParameters[] = {
    {"diffuse",            eFloatParam, 3, Gamma | MAD},
    {"diffuse_roughness",  eFloatParam},
    {"emissive_color",     eFloatParam, 3, Gamma},
    {"emissive_intensity", eFloatParam},
    {"bump",               eTexture,    3},
};
// clang-format on
constexpr auto DiffuseSettings =
    VisTranslatedModel::Join(MattSettings, {{eGlossiness}, {eFresnelCoefficient, {0.04f, 0.04f, 0.04f}}});
// There is no diffuse_weight in this model, so the factor is the constant Step::One. The specular
// colour comes from the settings, a grey of 0.04.
constexpr Step DiffuseSteps[] = {{"diffuse", eDiffuse, WithTexture, Step::One}, Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter AnisotropicMetalParameters[] = {
    {"diffuse",            eFloatParam, 3, Gamma},
    {"diffuse_weight",     eFloatParam},
    {"refl_color",         eFloatParam, 3, Gamma},
    {"reflectivity",       eFloatParam},
    {"refr_ior",           eFloatParam},
    {"anisotropy",         eFloatParam},
    {"flatness",           eFloatParam},
    {"global_scale",       eFloatParam},
    {"refl_gloss",         eFloatParam},
    {"refl_gloss_samples", eInt},
    {"refl_interpolate",   eInt},
    {"intr_grid_density",  eInt},
    {"intr_refl_samples",  eInt},
    {"intr_refl_ddist_on", eInt},
    {"intr_refl_ddist",    eInt},
    {"emissive_color",     eFloatParam, 3, Gamma},
    {"emissive_intensity", eFloatParam},
    {"bump",               eTexture,    3},
};
// clang-format on
constexpr auto AnisotropicMetalSettings = VisTranslatedModel::Join(
    NoLayers, {{eAnisotropyAngle}, {eTransparency}, {eOpacity, {1}}, {eFlakesColor}});
// Anisotropy comes from a parameter here, so the settings start from NoLayers and not from
// Isotropic, and add only the angle. The factor of refl_color reads refr_ior alone, hence the
// single trigger, unlike in the shared Specular step.
constexpr Step AnisotropicMetalSteps[] = {
    Glossiness,
    {"anisotropy", eAnisotropy, WithTexture},
    WeightedDiffuse,
    {"refl_color", eFresnelCoefficient, WithTexture, Reflectance, {"refr_ior"}},
    Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter ComplexParameters[] = {
    {"diffuse_weight",         eFloatParam},
    {"diffuse",                eFloatParam, 3, Gamma | MAD},
    {"diffuse_roughness",      eFloatParam, 1, MAD},
    {"reflectivity",           eFloatParam, 1, MAD},
    {"refl_color",             eFloatParam, 3, Gamma | MAD},
    {"refl_gloss",             eFloat},
    {"refl_gloss_samples",     eInt},
    {"refl_interpolate",       eInt},
    {"refl_hl_only",           eInt},
    {"refl_is_metal",          eInt},
    {"transparency",           eFloatParam, 1, MAD},
    {"refr_ior",               eFloat},
    {"refr_color",             eFloatParam, 3, Gamma | MAD},
    {"refr_gloss",             eFloat},
    {"refr_gloss_samples",     eInt},
    {"refr_interpolate",       eInt},
    {"refr_translucency",      eInt},
    {"refr_trans_color",       eFloatParam, 3, Gamma | MAD},
    {"refr_trans_weight",      eFloat},
    {"anisotropy",             eFloat},
    {"anisotropy_rotation",    eFloat},
    {"anisotropy_channel",     eInt},
    {"brdf_fresnel",           eInt},
    {"brdf_0_degree_refl",     eFloat},
    {"brdf_90_degree_refl",    eFloat},
    {"brdf_curve",             eFloat},
    {"brdf_conserve_energy",   eInt},
    {"intr_grid_density",      eInt},
    {"intr_refl_samples",      eInt},
    {"intr_refl_ddist_on",     eInt},
    {"intr_refl_ddist",        eFloat},
    {"intr_refr_samples",      eInt},
    {"single_env_sample",      eInt},
    {"refl_falloff_on",        eInt},
    {"refl_falloff_dist",      eFloat},
    {"refl_falloff_color_on",  eInt},
    {"refl_falloff_color",     eFloat,      3, Gamma},
    {"refl_depth",             eInt},
    {"refl_cutoff",            eFloat},
    {"refr_falloff_on",        eInt},
    {"refr_falloff_dist",      eFloat},
    {"refr_falloff_color_on",  eInt},
    {"refr_falloff_color",     eFloat,      3, Gamma},
    {"refr_depth",             eInt},
    {"refr_cutoff",            eFloat},
    {"indirect_multiplier",    eFloat},
    {"fg_quality",             eFloat},
    {"fg_quality_w",           eFloat},
    {"ao_on",                  eInt},
    {"ao_samples",             eInt},
    {"ao_distance",            eFloat},
    {"ao_dark",                eFloat,      3, Gamma},
    {"ao_ambient",             eFloat,      3, Gamma},
    {"ao_do_details",          eInt},
    {"thin_walled",            eInt},
    {"no_visible_area_hl",     eInt},
    {"skip_inside_refl",       eInt},
    {"do_refractive_caustics", eInt},
    {"backface_cull",          eInt},
    {"propagate_alpha",        eInt},
    {"hl_vs_refl_balance",     eFloat},
    {"cutout_opacity",         eFloatParam, 1, MAD},
    {"emissive",               eInt},
    {"emissive_color",         eFloatParam, 3, Gamma | MAD},
    {"emissive_intensity",     eFloat},
    {"bump",                   eTexture,    3},
    {"no_diffuse_bump",        eInt},
    {"mode",                   eInt},
};
// clang-format on
constexpr auto ComplexSettings = VisTranslatedModel::Join(NoLayers, {{eFlakesColor, {1, 1, 1}}});
// Anisotropy, its angle, transparency and opacity all have parameters in this model. That is why
// its settings are little more than NoLayers: joining Isotropic would give those channels both a
// setting and a step.
constexpr Step ComplexSteps[] = {Glossiness,
                                 {"anisotropy", eAnisotropy},
                                 {"anisotropy_rotation", eAnisotropyAngle},
                                 {"transparency", eTransparency},
                                 {"cutout_opacity", eOpacity},
                                 WeightedDiffuse,
                                 Specular,
                                 Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter ClearGlassParameters[] = {
    {"refr_ior",               eFloatParam},
    {"thin_walled",            eInt},
    {"do_refractive_caustics", eInt},
    {"emissive_color",         eFloatParam, 3, Gamma},
    {"emissive_intensity",     eFloatParam},
    {"bump",                   eTexture,    3},
};
// clang-format on
constexpr Step ClearGlassSteps[] = {GlassFresnel, Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter ColoredGlassParameters[] = {
    {"refr_falloff_color",     eFloatParam, 3, Gamma},
    {"refr_falloff_dist",      eFloatParam},
    {"refr_ior",               eFloatParam},
    {"reflectivity",           eFloatParam},
    {"thin_walled",            eInt},
    {"do_refractive_caustics", eInt},
    {"emissive_color",         eFloatParam, 3, Gamma},
    {"emissive_intensity",     eFloatParam},
    {"bump",                   eTexture,    3},
};
// clang-format on
constexpr Step ColoredGlassSteps[] = {FalloffColor,
                                      {.source = "refr_ior",
                                       .target = eFresnelCoefficient,
                                       .passing = WithTexture,
                                       .factor = Reflectivity,
                                       .otherTriggers = {"reflectivity"},
                                       .value = Reflectance},
                                      Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter FrostedGlassParameters[] = {
    {"refr_falloff_color",     eFloatParam, 3, Gamma},
    {"refr_falloff_dist",      eFloatParam},
    {"refr_ior",               eFloatParam},
    {"thin_walled",            eInt},
    {"refr_gloss",             eFloatParam},
    {"refr_gloss_samples",     eInt},
    {"do_refractive_caustics", eInt},
    {"refr_interpolate",       eInt},
    {"intr_grid_density",      eInt},
    {"intr_refr_samples",      eInt},
    {"emissive_color",         eFloatParam, 3, Gamma},
    {"emissive_intensity",     eFloatParam},
    {"bump",                   eTexture,    3},
};
// clang-format on
constexpr Step FrostedGlassSteps[] = {FalloffColor, GlassFresnel, Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter DiamondParameters[] = {
    {"refr_ior",    eFloatParam},
    {"abbe_number", eFloatParam},
    {"refl_color",  eFloatParam, 3, Gamma},
    {"refr_color",  eFloatParam, 3, Gamma},
};
// clang-format on
constexpr auto DiamondSettings =
    VisTranslatedModel::Join(Isotropic, {{eGlossiness, {1}}, {eTransparency, {1}}, {eEmissive}});
// The body colour is refr_color, as there is no diffuse parameter. The reflection is scaled by the
// index itself, which makes refr_ior a trigger of that step.
constexpr Step DiamondSteps[] = {
    {"refr_color", eDiffuse, WithTexture},
    {"refl_color", eFresnelCoefficient, WithoutTexture, RefractiveIndex, {"refr_ior"}}};

// clang-format off
constexpr VisMaterialKind::Parameter ReflectiveTranslucentParameters[] = {
    {"diffuse",            eFloatParam, 3, Gamma},
    {"refr_trans_color",   eFloatParam, 3, Gamma},
    {"transparency",       eFloatParam},
    {"refr_trans_weight",  eFloatParam},
    {"refl_color",         eFloatParam, 3, Gamma},
    {"reflectivity",       eFloatParam},
    {"refr_ior",           eFloatParam},
    {"refl_gloss",         eFloatParam},
    {"refl_gloss_samples", eInt},
    {"refl_interpolate",   eInt},
    {"intr_grid_density",  eInt},
    {"intr_refl_samples",  eInt},
    {"intr_refl_ddist_on", eInt},
    {"intr_refl_ddist",    eInt},
    {"emissive_color",     eFloatParam, 3, Gamma},
    {"emissive_intensity", eFloatParam},
    {"bump",               eTexture,    3},
};
// clang-format on
constexpr auto ReflectiveTranslucentSettings =
    VisTranslatedModel::Join(ComplexSettings, {{eAnisotropy}, {eAnisotropyAngle}});
// Transparency is scaled by refr_trans_weight: 0.8 with a weight of 0.5 gives 0.4. The diffuse
// step has no factor, since the table has no weight for it.
constexpr Step ReflectiveTranslucentSteps[] = {
    Glossiness,
    {"transparency", eTransparency, WithoutTexture, TranslucencyWeight, {"refr_trans_weight"}},
    {"diffuse", eDiffuse},
    Specular,
    Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter PolishedMetalParameters[] = {
    {"diffuse",            eFloatParam, 3, Gamma},
    {"diffuse_weight",     eFloatParam},
    {"reflectivity",       eFloatParam},
    {"refr_ior",           eFloatParam},
    {"emissive_color",     eFloatParam, 3, Gamma},
    {"emissive_intensity", eFloatParam},
    {"bump",               eTexture,    3},
};
// clang-format on
// Its colour is that of the reflection, over a grey.
constexpr Step PolishedMetalSteps[] = {
    {"diffuse_weight", eDiffuse},
    {"reflectivity", eFresnelCoefficient, WithoutTexture, TintedReflectance, {"diffuse", "refr_ior"}},
    Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter SatinatedMetalParameters[] = {
    {"diffuse",            eFloatParam, 3, Gamma},
    {"diffuse_weight",     eFloatParam},
    {"reflectivity",       eFloatParam},
    {"refr_ior",           eFloatParam},
    {"refl_gloss",         eFloatParam},
    {"refl_gloss_samples", eInt},
    {"refl_interpolate",   eInt},
    {"intr_grid_density",  eInt},
    {"intr_refl_samples",  eInt},
    {"intr_refl_ddist_on", eInt},
    {"intr_refl_ddist",    eInt},
    {"emissive_color",     eFloatParam, 3, Gamma},
    {"emissive_intensity", eFloatParam},
    {"bump",               eTexture,    3},
};
// clang-format on
constexpr Step SatinatedMetalSteps[] = {
    Glossiness,
    WeightedDiffuse,
    {"reflectivity", eFresnelCoefficient, WithoutTexture, Reflectance, {"refr_ior"}},
    Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter PolishedPlasticParameters[] = {
    {"diffuse",            eFloatParam, 3, Gamma},
    {"diffuse_weight",     eFloatParam},
    {"refl_color",         eFloatParam, 3, Gamma},
    {"reflectivity",       eFloatParam},
    {"refr_ior",           eFloatParam},
    {"emissive_color",     eFloatParam, 3, Gamma},
    {"emissive_intensity", eFloatParam},
    {"bump",               eTexture,    3},
};
// clang-format on
constexpr Step PolishedPlasticSteps[] = {WeightedDiffuse, Specular, Emissive};

// clang-format off
constexpr VisMaterialKind::Parameter SoftPlasticParameters[] = {
    {"diffuse",            eFloatParam, 3, Gamma},
    {"diffuse_weight",     eFloatParam},
    {"refl_color",         eFloatParam, 3, Gamma},
    {"reflectivity",       eFloatParam},
    {"refr_ior",           eFloatParam},
    {"refl_gloss",         eFloatParam},
    {"refr_gloss_samples", eInt},
    {"refl_interpolate",   eInt},
    {"intr_grid_density",  eInt},
    {"intr_refl_samples",  eInt},
    {"intr_refl_ddist_on", eInt},
    {"intr_refl_ddist",    eInt},
    {"emissive_color",     eFloatParam, 3, Gamma},
    {"emissive_intensity", eFloatParam},
    {"bump",               eTexture,    3},
};
// clang-format on
constexpr Step SoftPlasticSteps[] = {
    Glossiness, WeightedDiffuse, Specular, Emissive, {"bump", eNormalMap, WithTexture}};

}  // namespace

namespace VisMIATables {

// Constant initialization puts these tables in place before any code runs, so static objects
// elsewhere can use them without regard to the order of initialization. The names beside the
// parameters must be in that model's own table.
constinit const VisTranslatedModel::Tables Diffuse = {
    {DiffuseParameters, "diffuse", "diffuse"}, DiffuseSettings, DiffuseSteps};
// Fixed at no transparency and full opacity, while gloss and anisotropy follow the parameters.
constinit const VisTranslatedModel::Tables AnisotropicMetal = {
    {AnisotropicMetalParameters, "diffuse", "diffuse"}, AnisotropicMetalSettings, AnisotropicMetalSteps};
// Names a third parameter, transparency, as does the reflective translucent model. These are the
// two models that take transparency from a step; the others fix it in their settings.
constinit const VisTranslatedModel::Tables Complex = {
    {ComplexParameters, "diffuse", "diffuse", "transparency"}, ComplexSettings, ComplexSteps};
// Has neither diffuse nor a falloff colour, so emissive_color, its only colour parameter, is named
// instead.
constinit const VisTranslatedModel::Tables ClearGlass = {
    {ClearGlassParameters, "emissive_color", "emissive_color"}, GlassSettings, ClearGlassSteps};
// Its reflection step starts from refr_ior and uses reflectivity as the factor. With a reflectance
// of 0.04 and a reflectivity of 0.5 these are the same two numbers that WeightedReflectance
// multiplies.
constinit const VisTranslatedModel::Tables ColoredGlass = {
    {ColoredGlassParameters, "refr_falloff_color", "refr_falloff_color"}, GlassSettings, ColoredGlassSteps};
// Differs from coloured glass in the reflection: without a reflectivity parameter it uses the
// shared GlassFresnel step, where the index alone decides.
constinit const VisTranslatedModel::Tables FrostedGlass = {
    {FrostedGlassParameters, "refr_falloff_color", "refr_falloff_color"}, GlassSettings, FrostedGlassSteps};
// Names refr_color, the source of its diffuse channel.
constinit const VisTranslatedModel::Tables Diamond = {
    {DiamondParameters, "refr_color", "refr_color"}, DiamondSettings, DiamondSteps};
// Builds on the settings of the complex model and adds the two for anisotropy, for which it has no
// parameters.
constinit const VisTranslatedModel::Tables ReflectiveTranslucent = {
    {ReflectiveTranslucentParameters, "diffuse", "diffuse", "transparency"},
    ReflectiveTranslucentSettings,
    ReflectiveTranslucentSteps};
// The diffuse channel is fed by diffuse_weight, a single number, and the diffuse colour goes into
// the factor of the reflection instead. This is why diffuse is a trigger of the reflectivity step
// and the source of none.
constinit const VisTranslatedModel::Tables PolishedMetal = {
    {PolishedMetalParameters, "diffuse", "diffuse"}, PolishedSettings, PolishedMetalSteps};
// Unlike the polished metal it keeps its colour in the diffuse channel, and the reflection is an
// untinted reflectance scaled by reflectivity.
constinit const VisTranslatedModel::Tables SatinatedMetal = {
    {SatinatedMetalParameters, "diffuse", "diffuse"}, MattSettings, SatinatedMetalSteps};
// Same steps as the soft plastic but for gloss, which the settings fix, and the bump.
constinit const VisTranslatedModel::Tables PolishedPlastic = {
    {PolishedPlasticParameters, "diffuse", "diffuse"}, PolishedSettings, PolishedPlasticSteps};
// The only model here with a step for bump, which leads to the normal map.
constinit const VisTranslatedModel::Tables SoftPlastic = {
    {SoftPlasticParameters, "diffuse", "diffuse"}, MattSettings, SoftPlasticSteps};

}  // namespace VisMIATables
