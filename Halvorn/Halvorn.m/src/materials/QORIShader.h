#pragma once

#include "System/QORString.h"
#include "System/QORSysTypes.h"

class IVisTexturePtr;
class QORShaderAbstraction;
class QORUnicodeString;

// Values are stored in files.
enum QORShaderParameterType : int32_t {
  QORShaderNoParameter = 0,
  QORShaderFloat = 1,
  QORShaderColor = 2,
  QORShaderMatrix = 3,
  QORShaderString = 4,  // the file of a texture
  QORShaderFloat2 = 5,
  QORShaderFloat3 = 6
};

// An effect that draws a material, with parameters that its file names; parameter 0 is its technique.
// Graphics drivers make them, see QORShaderManager. Getters and setters answer 0, and change nothing, for a
// parameter that is none or is of another type.
class QOR_EXPORT QORIShader {
 public:
  static constexpr int MaxValueCount = 16;
  // The floats of a parameter of this type.
  static constexpr int GetValueCount(QORShaderParameterType type) {
    constexpr int Counts[] = {0, 1, 4, MaxValueCount, 0, 2, 3};
    return type >= QORShaderNoParameter && type <= QORShaderFloat3 ? Counts[type] : 0;
  }

  virtual ~QORIShader() = default;
  virtual QORIShader* Clone() const = 0;

  // Loads the effect.
  virtual void SetFileName(const QORString& path) = 0;
  virtual const QORString& GetFileName() const = 0;
  // Makes it ready to draw; false when it can't be.
  virtual bool Generate() = 0;
  virtual bool IsUsable() const = 0;
  // Its code; null without any.
  virtual const char* GetSourceBuffer() const { return nullptr; }
  // S_OK when it builds on an effect of the driver's own.
  virtual HRESULT GetInheritedEffect(QORString&) const { return S_FALSE; }
  // What files keep of it.
  virtual HRESULT GetAbstraction(QORShaderAbstraction&) const { return E_NOTIMPL; }

  virtual bool IsTransparent() const { return false; }
  // Whether its pixels are either left out or opaque.
  virtual bool IsAlphaTestEnabled() const { return false; }
  virtual bool ContainsSparseTexture() const { return false; }

  virtual int GetNbTechniques() const = 0;
  virtual HRESULT GetTechniqueName(int index, QORUnicodeString& name) const = 0;

  virtual int GetNumParameters() const = 0;
  // -1, QORShaderNoParameter and null for what is none.
  virtual int GetParameterIndex(const char* name) const = 0;
  virtual QORShaderParameterType GetParameterType(int index) const = 0;
  virtual const char* GetParameterName(int index) const = 0;

  // As many floats as the type has.
  virtual int GetParameterValues(int index, QORShaderParameterType type, float* values) const = 0;
  virtual int SetParameterValues(int index, QORShaderParameterType type, const float* values) = 0;
  int GetParameterFloat(int index, float& x) const { return GetParameterValues(index, QORShaderFloat, &x); }
  int GetParameterFloat2(int index, float& x, float& y) const { return Get(index, QORShaderFloat2, x, y); }
  int GetParameterFloat3(int index, float& x, float& y, float& z) const {
    return Get(index, QORShaderFloat3, x, y, z);
  }
  int GetParameterColor(int index, float& r, float& g, float& b, float& a) const {
    return Get(index, QORShaderColor, r, g, b, a);
  }
  int GetParameterMatrix(int index, float* values) const {
    return GetParameterValues(index, QORShaderMatrix, values);
  }
  int SetParameterFloat(int index, float x) { return Set(index, QORShaderFloat, x); }
  int SetParameterFloat2(int index, float x, float y) { return Set(index, QORShaderFloat2, x, y); }
  int SetParameterFloat3(int index, float x, float y, float z) {
    return Set(index, QORShaderFloat3, x, y, z);
  }
  int SetParameterColor(int index, float r, float g, float b, float a) {
    return Set(index, QORShaderColor, r, g, b, a);
  }
  int SetParameterMatrix(int index, const float* values) {
    return SetParameterValues(index, QORShaderMatrix, values);
  }
  // What a user interface needs to offer a float: its range, its step and two texts of the effect's.
  virtual int GetParameterFloatMinMaxStep(int, float&, float&, float&, char**, char**) const { return 0; }

  // The text is the effect's, until the parameter changes; null when there is none.
  virtual int GetParameterString(int index, const char*& text) const = 0;
  // With `reuse`, a picture that has this name already is not loaded anew.
  virtual int SetParameterString(int index, const char* text, int reuse) = 0;
  virtual int SetParameterTexture(int index, const IVisTexturePtr& texture) = 0;

  // What it reflects: the picture of this file, or the scene's own.
  virtual void SetEnvMap(const char*) {}
  virtual void SetAutoEnvMap(bool) {}
  virtual bool HasAutomaticEnvironmentMap() const { return false; }

 private:
  template <class... Floats>
  int Get(int index, QORShaderParameterType type, Floats&... outputs) const {
    float values[] = {outputs...};
    const int result = GetParameterValues(index, type, values);
    const float* next = values;
    ((outputs = *next++), ...);
    return result;
  }
  template <class... Floats>
  int Set(int index, QORShaderParameterType type, Floats... inputs) {
    const float values[] = {inputs...};
    return SetParameterValues(index, type, values);
  }
};
