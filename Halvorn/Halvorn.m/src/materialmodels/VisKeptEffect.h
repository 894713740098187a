#pragma once

#include <string>
#include <vector>

#include "materials/QORIShader.h"

class VisJSONValue;

// Stands in where the graphics driver makes no effects, or can't read one. It draws nothing, but knows from
// the document of a material what the next document must say: the file, what the effect inherits, its
// technique and the names and types of its parameters, whose values the material has.
class VisKeptEffect final : public QORIShader {
 public:
  explicit VisKeptEffect(const VisJSONValue& document);
  QORIShader* Clone() const override { return new VisKeptEffect(*this); }

  // Tells it from other effects.
  const std::string& GetDescription() const { return _description; }

  void SetFileName(const QORString& path) override { _fileName = path; }
  const QORString& GetFileName() const override { return _fileName; }
  bool Generate() override { return false; }
  bool IsUsable() const override { return false; }
  HRESULT GetInheritedEffect(QORString& name) const override;

  int GetNbTechniques() const override { return !_technique.empty(); }
  HRESULT GetTechniqueName(int index, QORUnicodeString& name) const override;

  int GetNumParameters() const override { return static_cast<int>(_parameters.size()); }
  int GetParameterIndex(const char* name) const override;
  QORShaderParameterType GetParameterType(int index) const override;
  const char* GetParameterName(int index) const override;
  int GetParameterValues(int, QORShaderParameterType, float*) const override { return 0; }
  int SetParameterValues(int, QORShaderParameterType, const float*) override { return 0; }
  int GetParameterString(int, const char*&) const override { return 0; }
  int SetParameterString(int, const char*, int) override { return 0; }
  int SetParameterTexture(int, const IVisTexturePtr&) override { return 0; }

 private:
  struct Parameter {
    std::string name;
    QORShaderParameterType type = QORShaderNoParameter;
  };
  bool Has(int index) const { return index >= 0 && index < GetNumParameters(); }

  QORString _fileName;
  std::string _inherited, _technique, _description;
  std::vector<Parameter> _parameters;
};
