#pragma once

#include <span>

#include "System/QORExport.h"

class QOR3DEdgeGP;
class QOR3DIndexedLineGPVBO;
class QOR3DLineGP;
class QORGeomGPSet;

// The many edges or lines of a body as one list of segments that the GPU keeps. Seams, and edges without
// vertices, are left out. The merges answer a new primitive, or null when there is no segment.

// The number of indices that the merge will have. 0 unless the set has only edges or only lines, which with
// `sameAttribute` must look alike.
QOR_EXPORT unsigned QORVizCheckEdgeGPSetForVBO(const QORGeomGPSet* set, bool sameAttribute);
// For a set that has passed that check.
QOR_EXPORT QOR3DIndexedLineGPVBO* QORVizCollectGPSetItems(const QORGeomGPSet& set);
// For the plain edges of a body.
QOR_EXPORT QOR3DIndexedLineGPVBO* QORVizMergeDMUEdgesForVBO(const QORGeomGPSet& edges);

QOR_EXPORT QOR3DIndexedLineGPVBO* QORVizMergeEdgesForVBO(std::span<QOR3DEdgeGP* const> edges);
QOR_EXPORT QOR3DIndexedLineGPVBO* QORVizMergeLinesForVBO(std::span<QOR3DLineGP* const> lines);
