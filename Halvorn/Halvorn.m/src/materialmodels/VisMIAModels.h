/*
 * Gives names to a family of translated material models. Each alias binds one value of
 * VisMaterialModelVersion to one table object through VisTranslatedKind, so the kinds differ in
 * their template arguments and not in code written here. VisMaterialModelPool builds its letters
 * from these aliases.
 */
#pragma once

#include "materialmodels/VisTranslatedModel.h"

// The kinds "MIA.…".
namespace VisMIATables {
// These are declarations; one definition of each must be linked in. The tables have external
// linkage, so a template argument names the same object in every translation unit and each alias
// stays one and the same type everywhere. A new kind needs a table here, an alias below and a row
// in the pool's Makers.
extern const VisTranslatedModel::Tables Complex, Diffuse, AnisotropicMetal, ClearGlass, ColoredGlass,
    FrostedGlass, Diamond, ReflectiveTranslucent, PolishedMetal, SatinatedMetal, PolishedPlastic, SoftPlastic;
}

using l_VisMIAComplexModel = VisTranslatedKind<VisMaterialModelVersion::eMIAComplex, VisMIATables::Complex>;
using l_VisMIADiffuseModel = VisTranslatedKind<VisMaterialModelVersion::eMIADiffuse, VisMIATables::Diffuse>;
using l_VisMIAAnisotropicMetalModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIAAnisotropicMetal, VisMIATables::AnisotropicMetal>;
using l_VisMIAClearGlassModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIAClearGlass, VisMIATables::ClearGlass>;
using l_VisMIAColoredGlassModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIAColoredGlass, VisMIATables::ColoredGlass>;
using l_VisMIAFrostedGlassModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIAFrostedGlass, VisMIATables::FrostedGlass>;
using l_VisMIADiamondModel = VisTranslatedKind<VisMaterialModelVersion::eMIADiamond, VisMIATables::Diamond>;
using l_VisMIAReflectiveTranslucentModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIAReflectiveTranslucent,
                      VisMIATables::ReflectiveTranslucent>;
using l_VisMIAPolishedMetalModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIAPolishedMetal, VisMIATables::PolishedMetal>;
using l_VisMIASatinatedMetalModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIASatinatedMetal, VisMIATables::SatinatedMetal>;
using l_VisMIAPolishedPlasticModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIAPolishedPlastic, VisMIATables::PolishedPlastic>;
using l_VisMIASoftPlasticModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIASoftPlastic, VisMIATables::SoftPlastic>;
