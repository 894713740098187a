/*
 * Wraps two questions to a visitor, the matrix of its current place and whether its strategy
 * removes unpickable geometry, so that callers get plain return values.
 */
#include "filters/QORVisVisitorQueries.h"

#include "visit/VisSGVisitor.h"

QOR4x4Matrix QORVisLocalToGlobal(VisSGVisitor& visitor) {
  QOR4x4Matrix matrix;
  visitor.GetVisitorContext().GetLocalToGlobalMatrix(matrix);
  return matrix;
}

bool QORVisVisitorPicks(const VisSGVisitor& visitor) {
  VisSGVisitorStrategyDefine strategy;
  visitor.GetStrategy(strategy);
  return strategy.IsFilterApply(VisSGVisitorStrategy_GeomRemoval_Unpickable);
}
