/*
 * Describes three paint kinds as constant tables: the parameters a material of the kind has, the
 * settings its performance material gets whatever the parameters say, and the steps that carry a
 * parameter to a target. The small functions at the top are the factors and computed values that
 * steps point to; they read the source material through the translation and keep nothing. The
 * tables at the end tie the three parts together for the model classes declared in the header. A
 * target without a step has to be covered by the settings.
 */
#include "materialmodels/VisPaintModels.h"

namespace {

using Setting = VisTranslatedModel::Setting;
using Step = VisTranslatedModel::Step;
using enum VisMaterialParameter::Type;
using enum VisMaterialKind::Flags;
using enum VisTranslation::Target;
using enum Step::Passing;

// Template argument of PassGlossiness for spec_exp, which counts in exponents and not from 0 to 1.
constexpr int FullExponent = 255;

Step::Factor ExponentToGlossiness(const VisTranslation&) {
  // An exponent of 250 comes to 1, and 100 to 0.4.
  return 0.004f;
}
Step::Factor SpecularWeight(const VisTranslation& t) {
  return t.GetFloat("spec_weight");
}
Step::Factor StoredBaseColor(const VisTranslation& t) {
  return t.GetStoredColor("base_color");
}
Step::Factor FlakeRoughness(const VisTranslation& t) {
  // flake_exp counts in hundredths and runs against roughness: 40 gives 0.6, 100 gives 0. Nothing
  // is clamped here, so more than 100 turns negative.
  return 1 - t.GetFloat("flake_exp") * 0.01f;
}
Step::Factor CoatReflectance(const VisTranslation& t) {
  // A weight of 0.5 gives 0.12, and a full one 0.24.
  return t.GetFloat("reflection_base_weight", 1) * 0.24f;
}
Step::Factor CoatGain(const VisTranslation&) {
  return 10.0f;
}
Step::Factor HasCoat(const VisTranslation& t) {
  // The coat is switched by the edge weight, while its strength comes from the base weight. An
  // edge weight of 0 leaves it off, whatever the base weight is.
  return t.GetFloat("reflection_edge_weight") > 0;
}

// What the paints have in common. The edge colour isn't here because CarPaint and MetallicPaint
// have a step for it; Measured, which has no steps, adds it to its own settings.
constexpr auto Paint = std::to_array<Setting>({{eAnisotropy},
                                               {eAnisotropyAngle},
                                               {eBumpScale},
                                               {eTransparency},
                                               {eOpacity, {1}},
                                               {eDisplacement},
                                               {eEmissive},
                                               {eFlakesStrength},
                                               {eCoating}});
// CarPaint joins Paint directly instead, since its steps bring the colour and scale of the flakes
// and its settings turn them on.
constexpr auto WithoutFlakes = VisTranslatedModel::Join(Paint, {{eFlakesColor}, {eFlakesScale}, {eFlakes}});
// The factor reads spec_weight, so that is listed as a further trigger: an edit of the weight
// alone has to redo the colour.
constexpr Step LitColor = {"lit_color", eFresnelCoefficient, WithoutTexture, SpecularWeight, {"spec_weight"}};
constexpr Step EdgeColor = {"edge_color", eEdgeColor};

// clang-format off
constexpr VisMaterialKind::Parameter CarPaintParameters[] = {
    {"ambient",                eFloatParam, 3, Gamma},
    {"base_color",             eFloatParam, 3, Gamma},
    {"edge_color",             eFloatParam, 3, Gamma},
    {"lit_color",              eFloatParam, 3, Gamma},
    {"spec_weight",            eFloatParam},
    {"spec_exp",               eFloatParam},
    {"reflection_base_weight", eFloatParam},
    {"reflection_edge_weight", eFloatParam},
    {"flake_color",            eFloatParam, 3, Gamma},
    {"flake_exp",              eFloatParam},
    {"flake_density",          eFloatParam},
    {"flake_scale",            eFloatParam},
    {"bump",                   eTexture,    3},
};
// clang-format on
constexpr auto CarPaintSettings =
    VisTranslatedModel::Join(Paint, {{eEdgeColorBias}, {eFlakesWeight, {1}}, {eFlakes, {1}}});
// Each line leads from a source parameter to a target, straight or through a factor or a computed
// value. "ambient" and "bump" have no step, so they stay in the material without an effect on the
// translation.
constexpr Step CarPaintSteps[] = {
    {.source = "spec_exp",
     .target = eGlossiness,
     .factor = ExponentToGlossiness,
     .run = Step::PassGlossiness<FullExponent>},
    {"flake_scale", eFlakesScale},
    {.source = "flake_exp", .target = eFlakesRoughness, .value = FlakeRoughness},
    {"flake_density", eFlakesDensity},
    {"base_color", eDiffuse},
    LitColor,
    EdgeColor,
    {"flake_color", eFlakesColor},
    {.source = "reflection_base_weight",
     .target = eCoatingFresnelCoefficient,
     .factor = CoatGain,
     .value = CoatReflectance},
    {.source = "reflection_edge_weight", .target = eCoating, .value = HasCoat}};

// clang-format off
constexpr VisMaterialKind::Parameter MetallicPaintParameters[] = {
    {"ambient",     eFloatParam, 3, Gamma},
    {"base_color",  eFloatParam, 3, Gamma},
    {"edge_color",  eFloatParam, 3, Gamma},
    {"lit_color",   eFloatParam, 3, Gamma},
    {"spec_weight", eFloatParam},
    {"spec_exp",    eFloatParam},
    {"flake_bump",  eTexture,    3},
};
// clang-format on
constexpr auto MetallicPaintSettings =
    VisTranslatedModel::Join(WithoutFlakes, {{eEdgeColorBias, {1}}, {eFlakesWeight, {1}}});
// Unlike in CarPaint, the exponent takes just the factor, without PassGlossiness, and the diffuse
// colour is computed from the stored base colour instead of being passed. "ambient" and
// "flake_bump" have no step.
constexpr Step MetallicPaintSteps[] = {{"spec_exp", eGlossiness, WithoutTexture, ExponentToGlossiness},
                                       {.source = "base_color", .target = eDiffuse, .value = StoredBaseColor},
                                       LitColor,
                                       EdgeColor};

// Only kept: it is drawn as a neutral, glossy surface.
// clang-format off
constexpr VisMaterialKind::Parameter MeasuredParameters[] = {
    {"ct_coeffs",               eFloat,   4},
    {"ct_f0s",                  eFloat,   4},
    {"ct_spreads",              eFloat,   4},
    {"ct_n_lobes",              eInt},
    {"ct_diffuse",              eFloat},
    {"flakes_uv_trf_scale",     eFloat},
    {"num_thetaF",              eInt},
    {"num_thetaI",              eInt},
    {"max_thetaI",              eInt},
    {"clearcoat_enabled",       eInt,     1, Plain, {1}},
    {"clearcoat_no_refraction", eInt},
    {"clearcoat_ior",           eFloat,   1, Plain, {1.5f}, 1, 5},
    {"thetaFI_sliceLUT",        eInt,     64},
    {"clearcoat_normal",        eTexture, 3, MAD},
    {"brdf_colors",             eTexture, 2},
    {"btf_flakes",              eTexture, 3},
};
// clang-format on
constexpr auto MeasuredSettings = VisTranslatedModel::Join(
    WithoutFlakes, {{eGlossiness, {0.95f}}, {eEdgeColor}, {eEdgeColorBias}, {eFlakesWeight}});

}  // namespace

namespace VisPaintTables {

// constinit makes the compiler refuse a table that would need code at startup, so models built by
// other static initialisers can rely on it. A name given beside the parameters must be one of
// them.
constinit const VisTranslatedModel::Tables CarPaint = {
    {CarPaintParameters, "base_color", "base_color"}, CarPaintSettings, CarPaintSteps};
constinit const VisTranslatedModel::Tables MetallicPaint = {
    {MetallicPaintParameters, "base_color", "base_color"}, MetallicPaintSettings, MetallicPaintSteps};
// Without steps, no parameter reaches the performance material, which looks the same for each
// material of this kind.
constinit const VisTranslatedModel::Tables Measured = {{MeasuredParameters}, MeasuredSettings};

}  // namespace VisPaintTables
