#pragma once

#include "drawinfo/vIndexBufferRange.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "surfacic/QORGeomType.h"

// The kinds of content of a body, whichever class of rep holds it. They number the ranges of a build.
struct QORSurfacicRepDrawableConstants {
  enum Semantic : unsigned {
    eSemanticFace,
    eSemanticEdge,
    eSemanticBEdge,
    eSemanticISHAEdge,
    eSemanticISMEdge,
    eSemanticBPoint,
    eSemanticISHPoint,
    eSemanticISMPoint,
    eSemanticSurfPoint,
    eSemanticFreePoint,
    eSemanticWireEdge,
    eSemanticIsopar,
    eNumSemantic
  };
};
using QORVizVertexBufferRepDrawableConstants = QORSurfacicRepDrawableConstants;
using vBodySemantic = QORSurfacicRepDrawableConstants::Semantic;

// What has no counterpart ends the process.
QOR_EXPORT vDrawableSemantic::Type SurfacicSemanticToDrawSemantic(vBodySemantic semanticType);
QOR_EXPORT vBodySemantic SurfacicGeomTypeToSemantic(QORGeomType geomType);
QOR_EXPORT QORGeomType SurfacicSemanticToGeomType(vBodySemantic semanticType);
QOR_EXPORT vDrawableSemantic::Type SurfacicGeomTypeToDrawSemantic(QORGeomType geomType);
QOR_EXPORT vBodySemantic VBRepGeomTypeToSemantic(QORVizGeomType geomType);
QOR_EXPORT QORVizGeomType VBRepSemanticToGeomType(vBodySemantic semanticType);
inline constexpr auto& VBRepSemanticToDrawableSemantic = SurfacicSemanticToDrawSemantic;

// Whether the smooth edges along steps of high curvature can be shown without the other smooth ones.
QOR_EXPORT bool IsHCSSEStepEdgeActive();
