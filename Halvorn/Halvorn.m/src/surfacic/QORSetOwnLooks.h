#pragma once

#include <span>

#include "System/QORExport.h"
#include "surfacic/QORGeomType.h"

class QORGraphicAttributeSet;
class QORSurfacicRep;

// Gives each element of a type, such as sharp edges, its own look: by themselves they all have that of the
// last one that was added. There is a look for each, at least.
QOR_EXPORT void QORSetOwnLooks(QORSurfacicRep& rep, QORGeomType type,
                               std::span<const QORGraphicAttributeSet> looks);
