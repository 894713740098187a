#pragma once

#include "materialmodels/VisTranslatedModel.h"

// The kinds "MIA.…".
namespace VisMIATables {
extern const VisTranslatedModel::Tables Complex, Diffuse, AnisotropicMetal;
}

using l_VisMIAComplexModel = VisTranslatedKind<VisMaterialModelVersion::eMIAComplex, VisMIATables::Complex>;
using l_VisMIADiffuseModel = VisTranslatedKind<VisMaterialModelVersion::eMIADiffuse, VisMIATables::Diffuse>;
using l_VisMIAAnisotropicMetalModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIAAnisotropicMetal, VisMIATables::AnisotropicMetal>;
