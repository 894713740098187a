/*
 * Creates the extended data object that a type number stands for; a number other than the two
 * known ones gives null.
 */
#include "scenegraph/QORSGExtendedData.h"

#include "scenegraph/QORSGPlayRepData.h"
#include "scenegraph/QORSGVisuData.h"

QORImplementClass(QORSGExtendedData, QORVizBaseIUnknown);

QORSGExtendedData* QORSGExtendedData::CreateExtendedData(int type) {
  if (type == SGVisuDataType) return new QORSGVisuData;
  return type == SGPlayRepDataType ? new QORSGPlayRepData : nullptr;
}
