/*
 * Turns a JSON declaration, built in or read from disk, into techniques and typed parameters,
 * which callers then query and change by index. SetFileName drives the loading: it fills a
 * separate object through Read and ReadParameter and assigns it over this one at the end, so a bad
 * declaration leaves a bare effect and not a half-read one. Parameter 0 is special: its first
 * value is the number of the chosen technique, and setting it as a string looks that number up by
 * name.
 */
#include "SoftEffect.h"

#include <algorithm>

#include "Engine/VKLKernel.h"
#include "Engine/VisJSON.h"
#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORShaderAbstraction.h"
#include "textures/IVisTexture.h"

namespace {

// Scenes name effect files, which may be anything.
constexpr uint64_t LargestFile = 1 << 18;
// MostEntries bounds techniques and parameters separately; LongestName applies to parameter names.
constexpr unsigned MostEntries = 256, LongestName = 256;

constexpr int Technique = 0;  // the first parameter

// Names must match exactly. A texture is a string parameter because its declaration gives a file
// name.
constexpr std::pair<std::string_view, QORShaderParameterType> Types[] = {
    {"float", QORShaderFloat}, {"float2", QORShaderFloat2}, {"float3", QORShaderFloat3},
    {"color", QORShaderColor}, {"matrix", QORShaderMatrix}, {"texture", QORShaderString}};

bool IsShortList(const VisJSONValue& list) {
  return list.IsNULL() || (list.IsArray() && list.Size() <= MostEntries);
}

bool Parse(const QORUnicodeString& path, VisJSONValue& declaration) {
  // The order matters: the size is checked before the file is read, so one that is too large is
  // not loaded.
  QORFileInfo info;
  std::vector<char> text;
  return QORGetFileInfo(path, info) == 0 && info.size <= LargestFile && QORReadFile(path, text) == 0 &&
         VisJSONReader::Parse({text.begin(), text.end()}, declaration);
}

}  // namespace

// The technique comes before the declared parameters, which keeps it at index 0 and makes its name
// a duplicate for any declaration that repeats it.
SoftEffect::SoftEffect() : _parameters{{"technique"}} {}

void SoftEffect::SetFileName(const QORString& path) {
  SoftEffect loaded;
  VisJSONValue declaration;
  std::string builtIn;
  // Built-in effects are looked up first, so a path that names one is not read from disk.
  loaded._builtIn = SoftFindBuiltInEffect(path.CastToCharPtr(), builtIn);
  const bool isRead = loaded._builtIn != SoftBuiltIn::None ? VisJSONReader::Parse(builtIn, declaration)
                                                           : Parse(path.CastToCharPtr(), declaration);
  loaded._isUsable = isRead && loaded.Read(declaration);
  if (!loaded._isUsable) {
    VKL::LogKvfx(VKL::vLogLevel_Error, "%s is no declaration of an effect", path.CastToCharPtr());
    loaded = SoftEffect();
  }
  // Set after the reset above, so the name is kept even when loading failed.
  loaded._fileName = path;
  *this = loaded;
}

// May return false with members partly filled; the caller must then discard the object.
bool SoftEffect::Read(const VisJSONValue& declaration) {
  const VisJSONValue &techniques = declaration["techniques"], &parameters = declaration["parameters"];
  if (!declaration.IsObject() || !IsShortList(techniques) || !IsShortList(parameters)) return false;
  _inherited = declaration["inherits"].AsString();
  _isTransparent = declaration["transparent"].AsBool();
  _isAlphaTested = declaration["alphaTest"].AsBool();
  // GetTechnique returns an empty string for no technique, so a declared name may not be empty.
  for (unsigned i = 0; i < techniques.Size(); ++i)
    if (_techniques.emplace_back(techniques[i].AsString()).empty()) return false;
  if (_techniques.empty()) _techniques = {"Main"};
  for (unsigned i = 0; i < parameters.Size(); ++i)
    if (!ReadParameter(parameters[i])) return false;
  return true;
}

bool SoftEffect::ReadParameter(const VisJSONValue& declaration) {
  const std::string name = declaration["name"].AsString(), typeName = declaration["type"].AsString();
  const auto type = std::ranges::find_if(Types, [&](const auto& entry) { return entry.first == typeName; });
  if (name.empty() || name.size() > LongestName || GetParameterIndex(name.c_str()) >= 0 ||
      type == std::end(Types))
    return false;
  Parameter& parameter = _parameters.emplace_back(name, type->second);
  parameter.min = declaration["min"].AsFloat();
  // The default maximum stays unless the declaration gives a number.
  if (declaration["max"].IsFloat()) parameter.max = declaration["max"].AsFloat();
  parameter.step = declaration["step"].AsFloat();

  const VisJSONValue& preset = declaration["default"];
  // A count of 0 marks a parameter without floats, whose preset is a file name. Values are filled
  // in first and judged by the return below: for a float3, [1, 0, 0] passes and [1, 0] fails. A
  // parameter without a preset is accepted.
  const unsigned count = GetValueCount(parameter.type);
  parameter.file = preset.AsString();
  if (count == 1) parameter.values[0] = preset.AsFloat();
  for (unsigned i = 0; count > 1 && i < count; ++i) parameter.values[i] = preset[i].AsFloat();
  return preset.IsNULL() || (count == 0   ? preset.IsString()
                             : count == 1 ? preset.IsFloat()
                                          : preset.IsArray() && preset.Size() == count);
}

const SoftEffect* SoftEffect::From(const QORGraphicMaterial* material) {
  return material ? dynamic_cast<const SoftEffect*>(material->IsShader()) : nullptr;
}

const std::string& SoftEffect::GetTechnique() const {
  // Never deleted, so the returned reference stays good even while other statics are destroyed.
  static const auto& none = *new std::string;
  const float number = _parameters[Technique].values[0];
  // The range is tested on the float, because converting one that does not fit is undefined; NaN
  // fails too. A value of 1.7 picks technique 1.
  return number >= 0 && number < static_cast<float>(_techniques.size()) ? _techniques[size_t(number)] : none;
}

const IVisTexture* SoftEffect::GetTexture(const char* name) const {
  const int index = GetParameterIndex(name);
  // A parameter that has only a file name gives null here, until SetParameterTexture supplies the
  // texture.
  return index >= 0 ? _parameters[index].texture.Get() : nullptr;
}

std::optional<std::array<float, 4>> SoftEffect::GetCommonColor() const {
  if (_builtIn == SoftBuiltIn::Lattice) return Get<4>("color");
  if (_builtIn == SoftBuiltIn::BoxImpostor) return Get<4>("u_color");
  return std::nullopt;
}

// The colour is read at each call, so lowering its alpha below 1 makes a built-in effect
// transparent whatever its declaration says.
bool SoftEffect::IsTransparent() const {
  const auto color = GetCommonColor();
  return _isTransparent || (color && (*color)[3] < 1);
}

HRESULT SoftEffect::GetInheritedEffect(QORString& name) const {
  // S_FALSE passes the SUCCEEDED test, so callers must compare with S_OK before they use name,
  // which is left untouched here.
  if (_inherited.empty()) return S_FALSE;
  name = _inherited.c_str();
  return S_OK;
}

HRESULT SoftEffect::GetAbstraction(QORShaderAbstraction& abstraction) const {
  if (!_isUsable) return E_FAIL;
  for (int index = 0; const Parameter& parameter : _parameters) {
    const auto& v = parameter.values;
    abstraction.AddParameter(index++, parameter.type, parameter.name.c_str(), v[0], v[1], v[2], v[3],
                             parameter.file.c_str());
  }
  const QORHolder<QORIShaderEffect> effect(new QORStreamShaderEffect(_fileName.CastToCharPtr()));
  abstraction.SetEffect(QORShaderEffectAbstraction(effect.get()));
  return S_OK;
}

HRESULT SoftEffect::GetTechniqueName(int index, QORUnicodeString& name) const {
  if (index < 0 || index >= GetNbTechniques()) return E_INVALIDARG;
  name = _techniques[index].c_str();
  return S_OK;
}

int SoftEffect::GetParameterIndex(const char* name) const {
  // A null name is searched as an empty one, which ReadParameter refuses, so the result is -1.
  const auto found = std::ranges::find(_parameters, name ? name : "", &Parameter::name);
  return found == _parameters.end() ? -1 : static_cast<int>(found - _parameters.begin());
}

QORShaderParameterType SoftEffect::GetParameterType(int index) const {
  return index >= 0 && index < GetNumParameters() ? _parameters[index].type : QORShaderNoParameter;
}

const char* SoftEffect::GetParameterName(int index) const {
  return GetParameterType(index) != QORShaderNoParameter ? _parameters[index].name.c_str() : nullptr;
}

int SoftEffect::GetParameterValues(int index, QORShaderParameterType type, float* values) const {
  if (!Is(index, type) || !values) return 0;
  std::copy_n(_parameters[index].values.data(), GetValueCount(type), values);
  return 1;
}

int SoftEffect::SetParameterValues(int index, QORShaderParameterType type, const float* values) {
  if (!Is(index, type) || !values) return 0;
  std::copy_n(values, GetValueCount(type), _parameters[index].values.data());
  return 1;
}

int SoftEffect::GetParameterFloatMinMaxStep(int index, float& min, float& max, float& step, char** label,
                                            char** help) const {
  if (!Is(index, QORShaderFloat)) return 0;
  const Parameter& parameter = _parameters[index];
  min = parameter.min, max = parameter.max, step = parameter.step;
  // Label and help are optional outputs, set to null so that callers do not read stale pointers.
  if (label) *label = nullptr;
  if (help) *help = nullptr;
  return 1;
}

int SoftEffect::GetParameterString(int index, const char*& text) const {
  if (index == Technique && !_techniques.empty()) {
    text = GetTechnique().c_str();
    return 1;
  }
  if (!Is(index, QORShaderString)) return 0;
  // An empty file name is reported as null, still with a result of 1.
  text = _parameters[index].file.empty() ? nullptr : _parameters[index].file.c_str();
  return 1;
}

int SoftEffect::SetParameterString(int index, const char* text, int) {
  if (index == Technique) {
    // With techniques Main and Glow, the text Glow stores 1. An unknown name returns 0 and keeps
    // the current choice.
    const auto found = std::ranges::find(_techniques, text ? text : "");
    if (found == _techniques.end()) return 0;
    _parameters[Technique].values[0] = static_cast<float>(found - _techniques.begin());
    return 1;
  }
  if (!Is(index, QORShaderString)) return 0;
  _parameters[index].file = text ? text : "";
  // The old texture does not belong to the new file name, so it is dropped.
  _parameters[index].texture = nullptr;
  return 1;
}

int SoftEffect::SetParameterTexture(int index, const IVisTexturePtr& texture) {
  // This clears the file name and the old texture, so it must run before the assignment. It also
  // refuses the technique's index, since null text matches no technique name.
  if (!SetParameterString(index, nullptr, 0)) return 0;
  _parameters[index].texture = texture;
  return 1;
}
