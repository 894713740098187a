/*
 * Recognises the template names of old rendering materials and carries a description over to the
 * physical material of a holder. A caller asks for the name first if it needs to know whether a
 * description is of this kind, since the translation itself doesn't check it. The translation puts
 * description and material into one context and hands that to two passes. Both write to the same
 * material, so what the second pass sets replaces what the first has set.
 */
#include "translation/QORVisRmaVisuTranslatorOVL.h"

#include "materials/QORPhysicalMaterialHolder.h"
#include "translation/TranslationContext.h"

namespace {

// The names are in no sorted order, so the lookup has to scan them all; a binary search would miss
// some.
constexpr std::string_view Templates[] = {"PELMORATemplateUseMapCubic",
                                          "PELMORATemplateUseMapSpheric",
                                          "QBK_basic",
                                          "QBK_diffuse",
                                          "QBK_soft_plastic",
                                          "QBK_polished_plastic",
                                          "QBK_satinated_metal",
                                          "QBK_anisotropic_metal",
                                          "QBK_polished_metal",
                                          "QBK_clear_glass",
                                          "QBK_colored_glass",
                                          "QBK_frosted_glass",
                                          "QBK_diamond",
                                          "QBK_emissive",
                                          "QBK_material",
                                          "mia_phen_diffuse",
                                          "mia_phen_soft_plastic",
                                          "mia_phen_polished_plastic",
                                          "mia_phen_satinated_metal",
                                          "mia_phen_anisotropic_metal",
                                          "mia_phen_polished_metal",
                                          "mia_phen_clear_glass",
                                          "mia_phen_colored_glass",
                                          "mia_phen_frosted_glass",
                                          "diamond",
                                          "mia_phen_emissive",
                                          "mia_phen_material",
                                          "mia_phen_simple_translucent",
                                          "mia_phen_reflective_translucent",
                                          "mia_phen_backside_translucent",
                                          "mip_metallic_paint",
                                          "mip_car_paint",
                                          "PELMORA_Carbon_Matt",
                                          "PELMORA_Carbon_Polished",
                                          "PELMORA_CarPaint_Bump",
                                          "PELMORA_CarPaint_Polished",
                                          "PELMORA_Glass_Iridescent",
                                          "PELMORA_Glass_Transparent",
                                          "PELMORA_Leather",
                                          "PELMORA_Leather_BRDF",
                                          "PELMORA_Leather_Perforated",
                                          "PELMORA_Leather_Rough",
                                          "PELMORA_Metal_Brushed",
                                          "PELMORA_Metal_Grid",
                                          "PELMORA_Metal_Polished",
                                          "PELMORA_Plastic_Matt",
                                          "PELMORA_Plastic_Polished",
                                          "PELMORA_Toon",
                                          "PELMORA_Toon2",
                                          "PELMORA_Wood_Polished"};

// The order matters. Where the catalog names no parameter for a layer or a map, the second pass
// returns without touching it, and the value of the first pass stays. The other way round, the
// defaults would overwrite the actual values.
void TranslateRenderingMaterialParameters(const TranslationContext& context) {
  TranslateDefaults(context);
  TranslateActualValues(context);
}

}  // namespace

// Null is turned away before the comparison, which needs a real string. Names must match whole and
// in case: "QBK_diamond" and "diamond" are found only because each has its own entry.
HRESULT IsPLMRenderingMaterial(const char* name) {
  return name && std::ranges::count(Templates, name) ? S_OK : E_FAIL;
}

// S_OK says that both passes ran, not that each value was taken over. Values that can't be read
// are only reported through the context.
HRESULT Translate(const QORIShaderDesc& description, QORPhysicalMaterialHolder& holder) {
  if (!holder.GetMaterial()) return E_FAIL;
  TranslateRenderingMaterialParameters({description, *holder.GetMaterial()});
  return S_OK;
}
