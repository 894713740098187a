#pragma once

#include "ambiance/QORVisEffectData.h"
#include "environment/QORVisInfiniteEnvironmentOverload.h"

// Adds one effect to whichever environment is shown.
class QOR_EXPORT QORVisEffectOverload : public QORVisInfiniteEnvironmentOverload {
  QORDeclareClass;

  // With a reference for the caller. It may take the place of the effects that have its shader files.
  static QORVisEffectOverload* Create(const QORVisEffectData& data, unsigned removeSimilar);

  HRESULT Activate(bool on);
  HRESULT ModifyPosition(QORVisEffectPositionEnum position);
  HRESULT ModifyRecursivity(unsigned passes);
  // These answer what the bag answers.
  HRESULT ModifyParamValue(const char* name, const QORString& textureFile);
  HRESULT ModifyParamValue(const char* name, const QORVisColorf& color);
  HRESULT ModifyParamValue(const char* name, float value);
  // Merges them into its own.
  HRESULT ModifyParameters(const QORVisParameters& parameters);

  HRESULT GetData(QORVisEffectData& data) const;
  HRESULT GetParameters(QORVisParameters& parameters) const;
  HRESULT GetParamName(unsigned index, QORString& name) const { return Bag().GetParamName(index, name); }
  HRESULT GetParamValue(const char* name, float& value) const { return Bag().GetParamValue(name, value); }
  HRESULT GetParamValue(const char* name, float& value, float& lower, float& upper, float& step) const {
    return Bag().GetParamValue(name, value, lower, upper, step);
  }
  HRESULT GetParamValue(const char* name, QORString& textureFile) const {
    return Bag().GetParamTexture(name, textureFile);
  }
  HRESULT GetParamValue(const char* name, QORVisColorf& color) const {
    return Bag().GetParamColor(name, color);
  }

 protected:
  QORVisEffectOverload(const QORVisEffectData& data, unsigned removeSimilar);
  ~QORVisEffectOverload() override;

  using QORVisInfiniteEnvironmentOverload::Overload;
  void Overload(QORVisInfiniteEnvironmentExtendedData& data) const override;

 private:
  const QORVisParameters& Bag() const { return _data._parameters; }
  HRESULT AfterEdit(HRESULT result);

  QORVisEffectData _data;
  const bool _removesSimilar;
};
