#pragma once

#include "materialmodels/VisTranslatedModel.h"

// The kinds "QBK.…".
namespace VisQBKTables {
extern const VisTranslatedModel::Tables Complex, AnisotropicMetal, Basic, CarPaint, ClearGlass, ColoredGlass,
    Diamond, Diffuse, Emissive, FrostedGlass, PolishedMetal, PolishedPlastic, SatinatedMetal, SoftPlastic,
    Translucent;
}

using l_VisQBKAnisotropicMetalModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKAnisotropicMetal, VisQBKTables::AnisotropicMetal>;
using l_VisQBKBasicModel = VisTranslatedKind<VisMaterialModelVersion::eQBKBasic, VisQBKTables::Basic>;
using l_VisQBKCarPaintModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKCarPaint, VisQBKTables::CarPaint>;
using l_VisQBKClearGlassModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKClearGlass, VisQBKTables::ClearGlass>;
using l_VisQBKColoredGlassModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKColoredGlass, VisQBKTables::ColoredGlass>;
using l_VisQBKDiamondModel = VisTranslatedKind<VisMaterialModelVersion::eQBKDiamond, VisQBKTables::Diamond>;
using l_VisQBKDiffuseModel = VisTranslatedKind<VisMaterialModelVersion::eQBKDiffuse, VisQBKTables::Diffuse>;
using l_VisQBKEmissiveModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKEmissive, VisQBKTables::Emissive>;
using l_VisQBKFrostedGlassModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKFrostedGlass, VisQBKTables::FrostedGlass>;
using l_VisQBKPolishedMetalModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKPolishedMetal, VisQBKTables::PolishedMetal>;
using l_VisQBKPolishedPlasticModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKPolishedPlastic, VisQBKTables::PolishedPlastic>;
using l_VisQBKSatinatedMetalModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKSatinatedMetal, VisQBKTables::SatinatedMetal>;
using l_VisQBKSoftPlasticModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKSoftPlastic, VisQBKTables::SoftPlastic>;
using l_VisQBKTranslucentModel =
    VisTranslatedKind<VisMaterialModelVersion::eQBKTranslucent, VisQBKTables::Translucent>;

// It tells a KVPBR material more than a specular-glossiness one can carry, and refuses other outputs with
// E_UNEXPECTED.
class l_VisQBKComplexModel
    : public VisTranslatedKind<VisMaterialModelVersion::eQBKComplex, VisQBKTables::Complex> {
 public:
  using VisTranslatedKind::VisTranslatedKind;
  HRESULT UpdatePerformanceMaterial(const VisMaterial& ipMat, VisMaterial& opPerfMat,
                                    int iParamIndex) const override;
};
