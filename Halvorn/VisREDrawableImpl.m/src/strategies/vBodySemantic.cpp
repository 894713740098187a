/*
 * Converts between the numberings that name the parts of a body: body semantics, draw semantics
 * and two sorts of geometry type. Draw semantics come from a table, the others from a fixed offset
 * or a cast, so the enums depend on each other's order. The last function stands apart from these
 * and answers whether a setting for edge steps is in force.
 */
#include "strategies/vBodySemantic.h"

#include "System/QORFatalError.h"
#include "base/QORVisBaseEnv.h"
#include "settings/QORGeomVisuTessParamHelper.h"

using enum vBodySemantic;

vDrawableSemantic::Type SurfacicSemanticToDrawSemantic(vBodySemantic semanticType) {
  using enum vDrawableSemantic::Type;
  // Indexed by vBodySemantic, so the entries must keep its order. A new semantic needs its entry
  // here, since the language fills a missing one at the end with zero and reports no error.
  constexpr vDrawableSemantic::Type Types[eNumSemantic] = {kFace,
                                                           kEdge,
                                                           kBoundaryEdge,
                                                           kInternalSharpEdge,
                                                           kInternalSmoothEdge,
                                                           kBoundaryPoint,
                                                           kInternalSharpPoint,
                                                           kInternalSmoothPoint,
                                                           kSurfacicPoint,
                                                           kFreePoint,
                                                           kWireEdge,
                                                           kIsopar};
  QORAssertFatal(semanticType < eNumSemantic);
  return Types[semanticType];
}

vBodySemantic SurfacicGeomTypeToSemantic(QORGeomType geomType) {
  QORAssertFatal(geomType >= QORBoundaryEdge && geomType <= QORWireEdge);
  // A type of value 2 becomes eSemanticBEdge + 2, and SurfacicSemanticToGeomType takes the offset
  // off again. The types up to QORWireEdge must therefore run in the same order as the semantics.
  return static_cast<vBodySemantic>(eSemanticBEdge + static_cast<unsigned>(geomType));
}

QORGeomType SurfacicSemanticToGeomType(vBodySemantic semanticType) {
  QORAssertFatal(semanticType >= eSemanticBEdge && semanticType <= eSemanticWireEdge);
  return static_cast<QORGeomType>(semanticType - eSemanticBEdge);
}

vDrawableSemantic::Type SurfacicGeomTypeToDrawSemantic(QORGeomType geomType) {
  return SurfacicSemanticToDrawSemantic(SurfacicGeomTypeToSemantic(geomType));
}

vBodySemantic VBRepGeomTypeToSemantic(QORVizGeomType geomType) {
  // Face, edge and isopar are outside the offset scheme and so are matched by name. The others are
  // cast, which needs equal values in both enums; the assertion in SurfacicGeomTypeToSemantic
  // checks the range.
  return geomType == QORVizFace     ? eSemanticFace
         : geomType == QORVizEdge   ? eSemanticEdge
         : geomType == QORVizIsopar ? eSemanticIsopar
                                    : SurfacicGeomTypeToSemantic(static_cast<QORGeomType>(geomType));
}

QORVizGeomType VBRepSemanticToGeomType(vBodySemantic semanticType) {
  return semanticType == eSemanticFace   ? QORVizFace
         : semanticType == eSemanticEdge ? QORVizEdge
         : semanticType == eSemanticIsopar
             ? QORVizIsopar
             : static_cast<QORVizGeomType>(SurfacicSemanticToGeomType(semanticType));
}

bool IsHCSSEStepEdgeActive() {
  // The threshold setting is asked for only when HCSSE is enabled.
  return QORVisBaseEnv::Is_HCSSE_Enabled() &&
         QORGeomVisuTessParamHelper::GetEdgeHighCurvatureStepThresholdActivated(false);
}
