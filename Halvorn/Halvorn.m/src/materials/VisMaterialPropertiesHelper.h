#pragma once

#include <memory>

#include "materials/VisMaterialModelVersion.h"
#include "materials/VisMaterialTextureSampler.h"

class IVisTexturePtr;
class QORGraphicMaterial;
class VisMaterialModel;
class VisMaterialPropertiesClassicImpl;

// One simple view of legacy, physical and physically based materials. It doesn't keep its material alive.
//
// S_FALSE: the value is right, but a texture has a say too. E_NOTIMPL: the material has no such property.
// E_FAIL: there is no material (any more), or it can't tell.
class QOR_EXPORT VisMaterialPropertiesHelper {
 public:
  VisMaterialPropertiesHelper();
  virtual ~VisMaterialPropertiesHelper();

  // E_NOTIMPL for a material with an effect, and for the other kinds.
  HRESULT SetMaterial(QORGraphicMaterial* ipMat);

  HRESULT IsTransparent(bool& transparent) const;
  HRESULT GetColor(float& r, float& g, float& b) const;
  HRESULT SetColor(float r, float g, float b);
  HRESULT GetColorTexture(IVisTexturePtr& texture) const;
  HRESULT GetTransparency(float& transparency) const;
  HRESULT SetTransparency(float transparency);
  HRESULT GetAlphaCoefficient(float& alpha) const;
  HRESULT SetAlphaCoefficient(float alpha);
  // Only physically based materials answer these two.
  HRESULT IsEmissive(bool& emissive) const;
  HRESULT IsConvertedFromREPhysicalMaterial(bool& converted) const;

  static const VisMaterialModel* GetMaterialModel(const VisMaterialModelVersion::TypeDesc& desc);
  // Four integers, into the caller's array.
  static HRESULT GetPLMID(QORGraphicMaterial* material, int* identifier);
  static VisMaterialTextureSampler GetSamplerWithTransform(const QOR3x3Matrix& transform);

 private:
  HRESULT Forward(auto&& operation) const;

  std::unique_ptr<VisMaterialPropertiesClassicImpl> m_pImpl;
};
