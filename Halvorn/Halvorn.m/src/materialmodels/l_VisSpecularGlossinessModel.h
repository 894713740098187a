#pragma once

#include "materials/l_VisMaterialModel.h"

// "Visu.SpecularGlossiness": the real-time model, into which the kinds outside the family Visu are
// translated. It translates itself into the latest KVPBR model.
class QOR_EXPORT l_VisSpecularGlossinessModel : public l_VisMaterialModel {
 public:
  // For GetId.
  enum Parameter : int {
    eDiffuseAlphaMultiplier,
    eGlossiness,
    eGlossinessUvTransform,
    eDiffuse,
    eDiffuseUvTransform,
    eFresnelCoefficient,
    eFresnelCoefficientUvTransform,
    eEmissive,
    eEmissiveUvTransform,
    eEdgeColor,
    eEdgeColorUvTransform,
    eEdgeColorBias,
    eEdgeColorBiasUvTransform,
    eTransparency,
    eTransparencyUvTransform,
    eOpacity,
    eOpacityUvTransform,
    eAnisotropy,
    eAnisotropyUvTransform,
    eAnisotropyAngle,
    eAnisotropyAngleUvTransform,
    eBumpScale,
    eBumpScaleUvTransform,
    eDisplacement,
    eDisplacementUvTransform,
    eRepeatU,
    eRepeatV,
    eFlakes,
    eFlakesColor,
    eFlakesWeight,
    eFlakesStrength,
    eFlakesScale,
    eFlakesBump,
    eFlakesRoughness,
    eFlakesDensity,
    ePearlFlakesColor,
    ePearlFlakesBump,
    ePearlFlakesDensity,
    eCoating,
    eProceduralCoating,
    eCoatingFresnelCoefficient,
    eCoatingGlossiness,
    eCoatingBump,
    eCoatingScale,
    eNormalMapConventionPositiveY,
    eNormalMap,
    eNormalMapUvTransform,
    eHeightMap,
    eHeightMapUvTransform,
    eCoatingNormalMap,
    eCoatingNormalMapUvTransform,
    eOcclusionMap,
    eOcclusionMapUvTransform,
    eUseAlphaDiffuseChannel  // the common one
  };

  explicit l_VisSpecularGlossinessModel(VisMaterialModelVersion::Release release);

  unsigned char IsTransparent(const VisMaterial* material) const override;
  unsigned char IsEmissive(const VisMaterial* material) const override;
  // E_UNEXPECTED, after the common parameters, unless the output is of this model or the latest KVPBR one.
  HRESULT UpdatePerformanceMaterial(const VisMaterial& ipMat, VisMaterial& opPerfMat,
                                    int iParamIndex) const override;
  void InitMaterial(VisMaterial* pMat, const QORGraphicMaterial* ipOriginMat) const override;

 protected:
  void DrvInitLegacyMaterial(const VisMaterial* pVisMat, QORGraphicMaterial* iopMat) const override;
};
