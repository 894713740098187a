/*
 * Binds each paint kind's version type to its constant tables, giving one model class per kind;
 * `extern` lets the const tables be shared beyond the file that defines them.
 */
#pragma once

#include "materialmodels/VisTranslatedModel.h"

// The kinds "MIP.…" and "XRite.CarPaint2".
namespace VisPaintTables {
extern const VisTranslatedModel::Tables CarPaint, MetallicPaint, Measured;
}

using l_VisMIPCarPaintModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIPCarPaint, VisPaintTables::CarPaint>;
using l_VisMIPMetallicPaintModel =
    VisTranslatedKind<VisMaterialModelVersion::eMIPMetallicPaint, VisPaintTables::MetallicPaint>;
using l_VisAxfModel = VisTranslatedKind<VisMaterialModelVersion::eXRiteCarPaint2, VisPaintTables::Measured>;
