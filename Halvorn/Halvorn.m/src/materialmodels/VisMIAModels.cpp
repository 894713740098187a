#include "materialmodels/VisMIAModels.h"

#include "materialmodels/VisMaterialPerformanceTranslator.h"

namespace {

using Setting = VisTranslatedModel::Setting;
using Step = VisTranslatedModel::Step;
using enum VisMaterialParameter::Type;
using enum VisMaterialKind::Flags;
using enum VisTranslation::Target;
using enum Step::Passing;

Step::Factor DiffuseWeight(const VisTranslation& t) {
  return t.GetFloat("diffuse_weight");
}
Step::Factor EmissiveIntensity(const VisTranslation& t) {
  return t.GetFloat("emissive_intensity");
}
Step::Factor Reflectance(const VisTranslation& t) {
  return VisMaterialPerformanceTranslator::GetReflectance(t.GetFloat("refr_ior"));
}
Step::Factor WeightedReflectance(const VisTranslation& t) {
  return t.GetFloat("reflectivity") * Reflectance(t).x;
}

constexpr Step WeightedDiffuse = {"diffuse", eDiffuse, WithoutTexture, DiffuseWeight, {"diffuse_weight"}};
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
constexpr Setting DiffuseSettings[] = {{eGlossiness},      {eAnisotropy},
                                       {eAnisotropyAngle}, {eBumpScale},
                                       {eTransparency},    {eOpacity, {1}},
                                       {eEdgeColor},       {eEdgeColorBias},
                                       {eDisplacement},    {eFlakesColor},
                                       {eFlakesWeight},    {eFlakesStrength},
                                       {eFlakesScale},     {eFresnelCoefficient, {0.04f, 0.04f, 0.04f}},
                                       {eCoating},         {eFlakes}};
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
constexpr Setting AnisotropicMetalSettings[] = {
    {eBumpScale},     {eAnisotropyAngle}, {eTransparency}, {eOpacity, {1}}, {eEdgeColor},
    {eEdgeColorBias}, {eDisplacement},    {eFlakesColor},  {eFlakesWeight}, {eFlakesStrength},
    {eFlakesScale},   {eCoating},         {eFlakes}};
constexpr Step AnisotropicMetalSteps[] = {
    {"refl_gloss", eGlossiness},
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
constexpr Setting ComplexSettings[] = {
    {eBumpScale},    {eEdgeColor},      {eEdgeColorBias}, {eDisplacement}, {eFlakesColor, {1, 1, 1}},
    {eFlakesWeight}, {eFlakesStrength}, {eFlakesScale},   {eCoating},      {eFlakes}};
constexpr Step ComplexSteps[] = {
    {"refl_gloss", eGlossiness},
    {"anisotropy", eAnisotropy},
    {"anisotropy_rotation", eAnisotropyAngle},
    {"transparency", eTransparency},
    {"cutout_opacity", eOpacity},
    WeightedDiffuse,
    {"refl_color", eFresnelCoefficient, WithTexture, WeightedReflectance, {"refr_ior", "reflectivity"}},
    Emissive};

}  // namespace

namespace VisMIATables {

constinit const VisTranslatedModel::Tables Diffuse = {
    {DiffuseParameters, "diffuse", "diffuse"}, DiffuseSettings, DiffuseSteps};
constinit const VisTranslatedModel::Tables AnisotropicMetal = {
    {AnisotropicMetalParameters, "diffuse", "diffuse"}, AnisotropicMetalSettings, AnisotropicMetalSteps};
constinit const VisTranslatedModel::Tables Complex = {
    {ComplexParameters, "diffuse", "diffuse", "transparency"}, ComplexSettings, ComplexSteps};

}  // namespace VisMIATables
