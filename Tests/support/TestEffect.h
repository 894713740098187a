/*
 * Keeps the parameters of a shader in a plain vector, so that tests can set and inspect them
 * without a graphics driver. The constructor puts a "technique" parameter in front of those it is
 * given, and names are turned into indices of this vector, by which the getters and setters then
 * work. Numeric values pass only if the caller's type matches the stored one. Strings and textures
 * are not checked for type, and a bad index makes them throw. The remaining answers are fixed or
 * come from public members that a test may change directly.
 */
#pragma once

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "System/QORUnicodeString.h"
#include "materials/QORIShader.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTexturePtr.h"

// Stands for the effect of a graphics driver. Its parameters follow the technique, from index 1.
struct TestEffect : QORIShader {
  struct Parameter {
    std::string name;
    QORShaderParameterType type;
    // The type decides how many of these count; the rest stay zero.
    std::array<float, MaxValueCount> values = {};
    std::string text = {};
    IVisTexturePtr texture = {};
  };

  explicit TestEffect(std::vector<Parameter> own) : parameters(std::move(own)) {
    parameters.insert(parameters.begin(), {"technique", QORShaderFloat});
  }

  // The copy has parameter values of its own, but shares the characters that inherited points to.
  QORIShader* Clone() const override { return new TestEffect(*this); }
  void SetFileName(const QORString& path) override { fileName = path; }
  const QORString& GetFileName() const override { return fileName; }
  bool Generate() override { return true; }
  bool IsUsable() const override { return true; }
  bool IsTransparent() const override { return isTransparent; }
  // Without an inherited effect the answer is S_FALSE, which SUCCEEDED still accepts, so callers
  // have to compare with S_OK.
  HRESULT GetInheritedEffect(QORString& name) const override {
    return name = inherited, inherited ? S_OK : S_FALSE;
  }
  int GetNbTechniques() const override { return 1; }
  HRESULT GetTechniqueName(int, QORUnicodeString& name) const override { return name = "Main", S_OK; }

  int GetNumParameters() const override { return static_cast<int>(parameters.size()); }
  int GetParameterIndex(const char* name) const override {
    // The first of equal names wins, and an unknown name gives -1, which GetParameterType then
    // maps to QORShaderNoParameter.
    const auto found = std::ranges::find(parameters, name, &Parameter::name);
    return found == parameters.end() ? -1 : static_cast<int>(found - parameters.begin());
  }
  QORShaderParameterType GetParameterType(int i) const override {
    return i >= 0 && i < GetNumParameters() ? parameters[i].type : QORShaderNoParameter;
  }
  const char* GetParameterName(int i) const override { return parameters.at(i).name.c_str(); }
  int GetParameterValues(int i, QORShaderParameterType type, float* values) const override {
    // The comma yields true after the copy, so the result is 1 on success; on another type it is 0
    // and the caller's values stay as they were.
    return GetParameterType(i) == type &&
           (std::copy_n(parameters[i].values.data(), GetValueCount(type), values), true);
  }
  int SetParameterValues(int i, QORShaderParameterType type, const float* values) override {
    return GetParameterType(i) == type &&
           (std::copy_n(values, GetValueCount(type), parameters[i].values.data()), true);
  }
  int GetParameterString(int i, const char*& text) const override {
    // The pointer leads into the stored string, so it holds only until that parameter's text or
    // the vector changes.
    return text = parameters.at(i).text.c_str(), 1;
  }
  int SetParameterString(int i, const char* text, int) override { return parameters.at(i).text = text, 1; }
  int SetParameterTexture(int i, const IVisTexturePtr& texture) override {
    return parameters.at(i).texture = texture, 1;
  }

  std::vector<Parameter> parameters;
  QORString fileName;
  const char* inherited = nullptr;
  bool isTransparent = false;
};
