// What a material tells people about itself.
#include <algorithm>

#include "Engine/VisJSON.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialModel.h"
#include "materials/l_VisMaterialModel.h"
#include "textures/IVisTexture.h"

namespace {

// Only parameters with these names get into the summary. They are compared in full and by case, so
// "Texture" is found and "texture" is not.
constexpr std::string_view WellKnownNames[] = {"UseGASColor",
                                               "DiffuseColor",
                                               "SpecularColor",
                                               "DiffuseCoeff",
                                               "SpecularCoeff",
                                               "TransparencyCoeff",
                                               "ShininessCoeff",
                                               "Texture",
                                               "diffuse",
                                               "fresnelCoefficient",
                                               "glossiness",
                                               "emissive",
                                               "transparency",
                                               "opacity",
                                               "albedo",
                                               "specularTint",
                                               "specular",
                                               "roughness",
                                               "metallic",
                                               "cutoutOpacity",
                                               "emissionColor",
                                               "emissionValue",
                                               "ior"};

// The getter is passed as a member pointer, so that ints and floats share this code. A single
// value stands alone and several make a list: 1, 0.5, 0 gives [1, 0.5, 0].
template <class T>
VisJSONValue DescribeValues(const VisMaterial& material, int index, int count,
                            HRESULT (VisMaterial::*get)(int, T*, int) const) {
  // At least one element, so that a count of 0 gives a single zero and not an empty list.
  std::vector<T> values(std::max(count, 1));
  (material.*get)(index, values.data(), count);
  if (values.size() == 1) return values[0];
  VisJSONValue list(VisJSONValue::listKind);
  for (const T value : values) list[list.Size()] = value;
  return list;
}

// Textures hide the values: a parameter with one is described as an object with "texture",
// "perf_texture" or both, each "assigned", and its numbers are not shown.
VisJSONValue DescribeParameter(const VisMaterial& material, int index,
                               const VisMaterialParameter& parameter) {
  VisJSONValue textures(VisJSONValue::recordKind);
  // Only the success of the call counts; the pointer itself isn't looked at.
  if (IVisTexturePtr texture; SUCCEEDED(material.GetParameterTexture(index, texture)))
    textures["texture"] = "assigned";
  if (IVisTexturePtr texture; SUCCEEDED(material.GetParameterPerformanceTexture(index, texture)))
    textures["perf_texture"] = "assigned";
  // A pure texture parameter has no numbers to fall back on, so without a texture it gives the
  // empty record.
  if (!textures.IsEmpty() || parameter.GetType() == VisMaterialParameter::eTexture) return textures;
  const int count = parameter.GetNumberOfElements();
  return parameter.GetType() == VisMaterialParameter::eInt
             ? DescribeValues(material, index, count, &VisMaterial::GetParameterValuesi)
             : DescribeValues(material, index, count, &VisMaterial::GetParameterValuesf);
}

}  // namespace

HRESULT VisMaterial::Serialize(VisJSONValue& json) const {
  json["class"] = "VisMaterial";
  // The model is tested in the condition, so a material without one still succeeds and writes just
  // its "class".
  for (int index = 0; m_pModel && index < m_pModel->GetNumberOfParameters(); ++index) {
    const VisMaterialParameter& parameter = m_pModel->GetLetter()->GetParam(index);
    const std::string_view name = parameter.GetName().ConvertToChar();
    // Each name stands once in the list, so the count is 0 or 1 and serves as a test for
    // membership.
    if (std::ranges::count(WellKnownNames, name)) json[name] = DescribeParameter(*this, index, parameter);
  }
  return S_OK;
}
