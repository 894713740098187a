/*
 * Finds an effect that is built into the driver by its name and puts together the text that
 * declares it. A constant table holds the techniques and parameters of each effect as ready pieces
 * of that text. The lookup sets them into a common frame and, for the two kinds of clouds, appends
 * the parameters that both share. Nothing is kept between calls.
 */
#include "SoftBuiltInEffects.h"

#include <algorithm>
#include <iterator>

namespace {

// The pieces carry their quotes and inner commas but not the brackets around the lists, which are
// added when the declaration is put together.
struct Effect {
  SoftBuiltIn kind;
  std::string_view name, techniques, parameters;
};

constexpr Effect Effects[] = {
    {SoftBuiltIn::PointCloud, "PointCloudEffect",
     R"("RGBColor", "RGBColorDynamicHillshade", "ScalarColor", "ScalarColorDynamicHillshade", "Palette",
        "PaletteColor", "PaletteDynamicHillshade", "PaletteColorDynamicHillshade", "Collision", "Hillshade",
        "DynamicHillshadeSimple", "Classification", "Hide")",
     R"({"name": "u_SplattingFactor", "type": "float"}, {"name": "u_MaximumSpacing", "type": "float"},
        {"name": "u_ClashComputingMode", "type": "float"},
        {"name": "u_ElevationMin", "type": "float"}, {"name": "u_ElevationMax", "type": "float"})"},
    {SoftBuiltIn::BlockCloud, "BlockCloudEffect", R"("RGBColor", "ScalarColor", "Palette", "PaletteColor")",
     R"({"name": "u_BlockDim", "type": "float3", "default": [10, 10, 10]})"},
    {SoftBuiltIn::Lattice, "LatticeInstancingV1", R"("Main")",
     R"({"name": "orientation", "type": "matrix", "default": [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]},
        {"name": "color", "type": "color", "default": [1, 1, 1, 1]})"},
    {SoftBuiltIn::BoxImpostor, "LdhBoxImpostor", R"("Main")",
     R"({"name": "u_color", "type": "color", "default": [1, 1, 1, 1]},
        {"name": "TextureGeometry", "type": "texture"})"}};

// Begins with a comma, since it follows the parameters of the effect itself: an effect that takes
// it must have at least one of its own.
constexpr std::string_view CloudParameters =
    R"(, {"name": "u_MinPointSize", "type": "float", "default": 1.5},
         {"name": "u_MaxPointSize", "type": "float", "default": 4},
         {"name": "u_OrthoPointSize", "type": "float", "default": 2},
         {"name": "u_ProjectionConic", "type": "float", "default": 1},
         {"name": "u_ScalarMinValue", "type": "float"}, {"name": "u_ScalarMaxValue", "type": "float"},
         {"name": "u_PaletteSize", "type": "float"}, {"name": "RGBPaletteTexture", "type": "texture"},
         {"name": "u_EnablePLMDiffuseColor", "type": "float"},
         {"name": "u_PLMDiffuseColor", "type": "float3"},
         {"name": "u_NBQueries", "type": "float"}, {"name": "QueriesTexture", "type": "texture"},
         {"name": "u_Frustum1", "type": "color"}, {"name": "u_Frustum2", "type": "color"},
         {"name": "u_Frustum3", "type": "color"}, {"name": "u_Frustum4", "type": "color"},
         {"name": "u_Frustum5", "type": "color"}, {"name": "u_Frustum6", "type": "color"})";

}  // namespace

SoftBuiltIn SoftFindBuiltInEffect(std::string_view name, std::string& declaration) {
  // The whole name has to match, with its case. On a miss the declaration stays as the caller left
  // it.
  const auto found = std::ranges::find(Effects, name, &Effect::name);
  if (found == std::end(Effects)) return SoftBuiltIn::None;
  const bool isCloud = found->kind == SoftBuiltIn::PointCloud || found->kind == SoftBuiltIn::BlockCloud;
  // BlockCloud, for example, gets its four techniques, then u_BlockDim and after it the shared
  // parameters, in one list.
  declaration = R"({"techniques": [)" + std::string(found->techniques) + R"(], "parameters": [)" +
                std::string(found->parameters) + std::string(isCloud ? CloudParameters : "") + "]}";
  return found->kind;
}
