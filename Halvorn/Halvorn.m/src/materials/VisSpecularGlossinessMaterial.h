#pragma once

#include "materials/VisMaterial.h"

// A material of the model "Visu.SpecularGlossiness". Its parameters "…UvTransform" are the transforms of the
// samplers: "diffuseUvTransform" that of "diffuse". Without a sampler they read as the identity, with
// S_FALSE.
class QOR_EXPORT VisSpecularGlossinessMaterial : public VisMaterial {
 public:
  VisSpecularGlossinessMaterial(const VisMaterialModel* model, unsigned char converted)
      : VisMaterial(model), _isConverted(converted) {}

  bool isConvertedFromREPhysicalMaterial() const override { return _isConverted; }

 protected:
  ~VisSpecularGlossinessMaterial() override = default;
  VisMaterial* Copy() const override;

  using VisMaterial::FastGetParameterValue;
  using VisMaterial::FastSetParameterValue;
  HRESULT FastSetParameterValue(int iIndex, int iNbElem, const float* iVal) override;
  HRESULT FastGetParameterValue(int iIndex, int iNbElem, float* oVal) const override;

 private:
  int GetUvTransformTextureIndex(int iIndex) const;

  const bool _isConverted;
};
