#pragma once

#include "mesh/QORVizRefinementLevel.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"

// A refinement level of graphic primitives.
class QORRefinementLevel : public QORRefinementLevelOf<QORGraphicPrimitive, QOR3DFaceGP, QOR3DEdgeGP> {};
