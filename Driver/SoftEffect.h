#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "SoftBuiltInEffects.h"
#include "materials/QORIShader.h"
#include "textures/IVisTexturePtr.h"

class QORGraphicMaterial;
class VisJSONValue;

// An effect of this driver: it holds the values that its file declares and runs no code. Its material is
// drawn as the effect that it inherits. All members of the file, a JSON object, may be missing:
//   {"inherits": "BaseShaded", "techniques": ["Main"], "transparent": false, "alphaTest": false,
//    "parameters": [{"name": "gain", "type": "float", "default": 1, "min": 0, "max": 2, "step": 0.1}]}
// It inherits "BaseShaded", "EVisuPBR" or "GASLook0". The types are "float", "float2", "float3", "color",
// "matrix" and "texture", whose default is the name of a file. A few effects are built in, and need no file.
class SoftEffect final : public QORIShader {
 public:
  SoftEffect();
  QORIShader* Clone() const override { return new SoftEffect(*this); }

  // Null for a material that is drawn otherwise.
  static const SoftEffect* From(const QORGraphicMaterial* material);
  SoftBuiltIn GetBuiltIn() const { return _builtIn; }
  const std::string& GetTechnique() const;
  // Zeros and null for unknown names.
  template <size_t Count>
  std::array<float, Count> Get(const char* name) const {
    std::array<float, Count> values = {};
    if (const int index = GetParameterIndex(name); index >= 0)
      std::copy_n(_parameters[index].values.data(), Count, values.data());
    return values;
  }
  const IVisTexture* GetTexture(const char* name) const;
  // Of all that a built-in effect places.
  std::optional<std::array<float, 4>> GetCommonColor() const;

  // A file that is no such declaration is reported, and leaves the effect unusable.
  void SetFileName(const QORString& path) override;
  const QORString& GetFileName() const override { return _fileName; }
  bool Generate() override { return _isUsable; }
  bool IsUsable() const override { return _isUsable; }
  HRESULT GetInheritedEffect(QORString& name) const override;
  HRESULT GetAbstraction(QORShaderAbstraction& abstraction) const override;

  bool IsTransparent() const override;
  bool IsAlphaTestEnabled() const override { return _isAlphaTested; }
  int GetNbTechniques() const override { return static_cast<int>(_techniques.size()); }
  HRESULT GetTechniqueName(int index, QORUnicodeString& name) const override;

  int GetNumParameters() const override { return static_cast<int>(_parameters.size()); }
  int GetParameterIndex(const char* name) const override;
  QORShaderParameterType GetParameterType(int index) const override;
  const char* GetParameterName(int index) const override;
  int GetParameterValues(int index, QORShaderParameterType type, float* values) const override;
  int SetParameterValues(int index, QORShaderParameterType type, const float* values) override;
  int GetParameterFloatMinMaxStep(int index, float& min, float& max, float& step, char** label,
                                  char** help) const override;
  // The technique has the text of its name.
  int GetParameterString(int index, const char*& text) const override;
  int SetParameterString(int index, const char* text, int reuse) override;
  int SetParameterTexture(int index, const IVisTexturePtr& texture) override;

 private:
  struct Parameter {
    std::string name;
    QORShaderParameterType type = QORShaderFloat;
    std::array<float, MaxValueCount> values = {};
    float min = 0, max = 1, step = 0;
    std::string file = {};
    IVisTexturePtr texture = {};
  };

  bool Read(const VisJSONValue& declaration);
  bool ReadParameter(const VisJSONValue& declaration);
  bool Is(int index, QORShaderParameterType type) const {
    return type != QORShaderNoParameter && GetParameterType(index) == type;
  }

  QORString _fileName;
  SoftBuiltIn _builtIn = SoftBuiltIn::None;
  std::string _inherited;
  std::vector<std::string> _techniques;
  std::vector<Parameter> _parameters;
  bool _isUsable = false, _isTransparent = false, _isAlphaTested = false;
};
