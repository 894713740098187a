/*
 * Declares the letter for materials that mirror the legacy one; its enumerators select entries of
 * _ids, in the order of the parameter table.
 */
#pragma once

#include "materials/l_VisMaterialModel.h"

// "Visu.Basic": the legacy material, value for value.
class QOR_EXPORT l_VisBasicMaterialModel : public l_VisMaterialModel {
 public:
  // For GetId.
  enum Parameter : int {
    eAmbientColor,
    eDiffuseColor,
    eSpecularColor,
    eAmbientCoeff,
    eDiffuseCoeff,
    eSpecularCoeff,
    eTransparencyCoeff,
    eReflectionCoeff,
    eShininessCoeff,
    eTexture,
    eTextureFunction,
    eTextureMapping,
    eProjectionPlaneS,
    eProjectionPlaneT,
    eProjectionPlaneR,
    eProjectionPlaneQ,
    // Must stay last, since it is compared with the table's length at compile time.
    NB_PARAMETERS
  };

  l_VisBasicMaterialModel();

  unsigned char IsTransparent(const VisMaterial* material) const override;
  bool IsTransparencyInTexels(const VisMaterial& material) const override;
  // Does nothing and reports success: the output is left untouched, even by the base class.
  HRESULT UpdatePerformanceMaterial(const VisMaterial&, VisMaterial&, int) const override { return S_OK; }
  void InitMaterial(VisMaterial* pMat, const QORGraphicMaterial* ipOriginMat) const override;

 protected:
  void DrvInitLegacyMaterial(const VisMaterial* pVisMat, QORGraphicMaterial* iopMat) const override;
};
