/*
 * Turns the document of a material into a list of parameter names and types and a text that
 * identifies them. The constructor does all the reading, and the getters answer from what it
 * stored.
 */
#include "materialmodels/VisKeptEffect.h"

#include <algorithm>

#include "Engine/VisJSON.h"
#include "System/QORUnicodeString.h"
#include "materials/VisMaterialStrings.h"

namespace {

// Counts the document's own parameters; "technique" comes on top, so the list ends at 1001.
constexpr size_t MostParameters = 1000;

// A number, a list of them, or a texture.
QORShaderParameterType GetType(const VisJSONValue& value) {
  if (value.IsFloat()) return QORShaderFloat;
  if (value.IsObject() && !value[VisMaterialStrings::g_texture].IsNULL()) return QORShaderString;
  // The first type with a matching count wins, so the order decides between types of equal length.
  for (const auto type : {QORShaderFloat2, QORShaderFloat3, QORShaderColor, QORShaderMatrix})
    if (value.IsArray() && static_cast<int>(value.Size()) == QORIShader::GetValueCount(type)) return type;
  return QORShaderNoParameter;
}

}  // namespace

VisKeptEffect::VisKeptEffect(const VisJSONValue& document)
    : _inherited(document["baseMaterial"].AsString()),
      _technique(document["activeTechnique"].AsString()),
      _description(_inherited + '\n' + _technique),
      _parameters{{"technique"}} {
  // Names and types enter the description but values don't, so documents that differ only in
  // values share one.
  for (const std::string& name : document.GetMemberNames()) {
    const QORShaderParameterType type = GetType(document[name]);
    if (type == QORShaderNoParameter || _parameters.size() > MostParameters) continue;
    _parameters.emplace_back(name, type);
    _description += '\n' + name + ' ' + std::to_string(type);
  }
}

HRESULT VisKeptEffect::GetInheritedEffect(QORString& name) const {
  if (_inherited.empty()) return S_FALSE;
  name = _inherited.c_str();
  return S_OK;
}

HRESULT VisKeptEffect::GetTechniqueName(int index, QORUnicodeString& name) const {
  if (index < 0 || index >= GetNbTechniques()) return E_INVALIDARG;
  name = _technique.c_str();
  return S_OK;
}

int VisKeptEffect::GetParameterIndex(const char* name) const {
  // A null name is sought as an empty one.
  const auto found = std::ranges::find(_parameters, name ? name : "", &Parameter::name);
  return found == _parameters.end() ? -1 : static_cast<int>(found - _parameters.begin());
}

QORShaderParameterType VisKeptEffect::GetParameterType(int index) const {
  // Index 0 is "technique", which has no type either.
  return Has(index) ? _parameters[index].type : QORShaderNoParameter;
}

const char* VisKeptEffect::GetParameterName(int index) const {
  return Has(index) ? _parameters[index].name.c_str() : nullptr;
}
