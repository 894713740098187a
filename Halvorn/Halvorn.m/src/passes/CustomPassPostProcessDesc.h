/*
 * Describes a shader pass with two stores: names and texture slots of its own, and the parameters
 * in a QORVisParameters. Setters of the first go through Change, which raises the mode to
 * NeedsGeneration on a difference. Those of the second are made by a macro that forwards the call
 * and raises the mode when the answer is S_OK, also for an equal value.
 */
#pragma once

#include <map>

#include "ambiance/QORVisParameters.h"
#include "passes/CustomPassDesc.h"

// A pass that runs a shader over its targets.
class QOR_EXPORT CustomPassPostProcessDesc : public CustomPassDrawDesc {
 public:
  CustomPassDesc* Clone() const override;
  EPassType GetPassType() const override { return PostProcessPass; }
  bool IsNormalMapNeeded() const override { return IsMapBound(NormalMapTarget); }

  void SetShaderName(const std::string& name) { Change(_shaderName, name); }
  const std::string& GetShaderName() const { return _shaderName; }
  void SetTechnique(const std::string& technique) { Change(_technique, technique); }
  const std::string& GetTechnique() const { return _technique; }
  void EnableShadowMap(bool on) { Change(_shadowMap, on); }
  bool IsShadowMapEnabled() const { return _shadowMap; }

  // Has the shader read a render target at a slot.
  void SetParamTexture(const std::string& slot, unsigned target) { Change(_textureSlots[slot], target); }
  // Searches only the values of _textureSlots, so textures that were set through _parameters do
  // not count.
  bool IsMapBound(unsigned target) const;
  const std::map<std::string, unsigned>& GetTextureSlots() const { return _textureSlots; }

  // The setters of the shader's parameters: arguments and answers are those of QORVisParameters.
  const QORVisParameters& GetPostFXParameters() const { return _parameters; }
// At least two values are required after the name, which leaves the call with just a slot and a
// target to the plain SetParamTexture above. The static_assert at the end takes the semicolon
// behind each use.
#define Setter(Name, mode)                                                                   \
  template <class... Values>                                                                 \
  requires(sizeof...(Values) >= 2) HRESULT Name(const char* name, const Values&... values) { \
    const HRESULT result = _parameters.Name(name, values...);                                \
    if (result == S_OK) SetDirty(mode);                                                      \
    return result;                                                                           \
  }                                                                                          \
  static_assert(true)

  Setter(SetParamBool, ParametersChanged);
  Setter(SetParamColorRGB, ParametersChanged);
  Setter(SetParamColorRGBA, ParametersChanged);
  Setter(SetParamDirection, ParametersChanged);
  Setter(SetParamMatrix, ParametersChanged);
  Setter(SetParamPosition, ParametersChanged);
  Setter(SetParamPosition2D, ParametersChanged);
  // The only one of these setters that asks for a new build of the pass; for the others new
  // parameters are enough.
  Setter(SetParamShaderOption, NeedsGeneration);
  Setter(SetParamState, ParametersChanged);
  Setter(SetParamString, ParametersChanged);
  Setter(SetParamTexture, ParametersChanged);
  Setter(SetParamUVTransfo, ParametersChanged);
  Setter(SetParamValue, ParametersChanged);
  Setter(SetParamVector, ParametersChanged);
  Setter(SetParamVector2D, ParametersChanged);
#undef Setter

 private:
  std::string _shaderName;
  std::string _technique = "PostProcess";
  QORVisParameters _parameters;
  bool _shadowMap = false;
  // From slot to render target; setting a slot again replaces its target.
  std::map<std::string, unsigned> _textureSlots;
};
