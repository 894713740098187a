#pragma once

#include "materials/VisMaterialFactory.h"

class VisMaterialApplication;

// The factory of the library's own services and of drivers: it reaches every model, converts legacy materials
// and makes the performance materials, the forms in which materials are drawn.
class QOR_EXPORT VisMaterialPrivateFactory : public VisMaterialFactory {
 public:
  using VisMaterialFactory::GetMaterialModel;

  // The caller releases it. Of a wrapper it is the material that it holds.
  VisMaterial* ConvertGraphicMaterial(const QORGraphicMaterial* ipOriginMat) const;
  // Replaces its legacy material by a wrapped conversion; the material's mappings become the application's.
  void ConvertMaterialApplication(VisMaterialApplication* application) const;

  // The material itself, or a translation that it owns and keeps up to date: a specular-glossiness material,
  // or as the alternative a KVPBR one. Any thread may ask.
  const VisMaterial* GetPerformanceMaterial(const VisMaterial& material, bool alternative) const;
  // For both forms. Takes over the caller's reference; null clears them.
  HRESULT SetCustomPerformanceMaterial(const VisMaterial& material, VisMaterial* performance) const;

 private:
  bool AcceptsAllMaterialModels() const override { return true; }
};
