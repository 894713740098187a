/*
 * Gives three releases one implementation: the derived structs here only hand their release to the
 * protected constructor and inherit the rest. Parameters are named through the enumeration, which
 * the releases share, and are turned into indices through GetId. The public overrides answer
 * questions about a material or fill a new one, while DrvInitLegacyMaterial works the other way
 * and writes into a legacy material.
 */
#pragma once

#include "materials/l_VisMaterialModel.h"

// The layered, physically based model with metallic and roughness. Its three releases share one vocabulary.
class QOR_EXPORT l_VisKVPBRModel : public l_VisMaterialModel {
 public:
  // For GetId, which answers -1 for those that the release lacks.
  enum Parameter : int {
    eSubtype,
    eAlbedo,
    eSpecularTint,
    eRoughness,
    eAnisotropy,
    eAnisotropyRotation,
    eMetallic,
    eSpecular,
    eTransparency,
    eSheen,
    eSheenColor,
    eSheenRoughness,
    eNormal,
    eDisplacement,
    eClearcoat,
    eClearcoatRoughness,
    eClearcoatNormal,
    eCutoutOpacity,
    eEmissionColor,
    eEmissionValue,
    eEmissionMode,
    eEmissionEnergyNormalization,
    eFlakeColor,
    eFlakeCoverage,
    eFlakeSize,
    eFlakeRoughness,
    eFlipFlop,
    eFlipFlopColor,
    eThinWalled,
    eIOR,
    eAbbeNumber,
    eAttenuationColor,
    eAttenuationDistance,
    eSubsurfaceColor,
    eSubsurfaceAnisotropy,
    eTranslucency,
    // Equals the number of entries above, 36, because they count up from 0 without a gap; a new
    // parameter belongs before it.
    NB_PARAMETERS
  };

  unsigned char IsTransparent(const VisMaterial* material) const override;
  unsigned char IsEmissive(const VisMaterial* material) const override;
  void InitMaterial(VisMaterial* pMat, const QORGraphicMaterial* ipOriginMat) const override;

 protected:
  explicit l_VisKVPBRModel(VisMaterialModelVersion::Release release);
  void DrvInitLegacyMaterial(const VisMaterial* pVisMat, QORGraphicMaterial* iopMat) const override;

 private:
  // Takes the enumerator, not an index in the material.
  bool IsParamDifferentFrom(const VisMaterial& material, Parameter parameter, float reference) const;
};

// "Visu.EVisuPBR"
struct QOR_EXPORT l_EVisuPBRModel : l_VisKVPBRModel {
  l_EVisuPBRModel() : l_VisKVPBRModel(VisMaterialModelVersion::e19x) {}
};

// "Visu.KVPBR@21x"
struct QOR_EXPORT l_VisKVPBR21Model : l_VisKVPBRModel {
  l_VisKVPBR21Model() : l_VisKVPBRModel(VisMaterialModelVersion::e21x) {}
};

// "Visu.KVPBR@22x"
struct QOR_EXPORT l_VisKVPBR22Model : l_VisKVPBRModel {
  l_VisKVPBR22Model() : l_VisKVPBRModel(VisMaterialModelVersion::e22x) {}
};
