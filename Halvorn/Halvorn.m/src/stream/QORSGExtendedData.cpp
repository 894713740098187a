/*
 * Makes a new QORSGVisuData for type 1 and a new QORSGPlayRepData for type 2, which the caller has
 * to release.
 */
#include "stream/QORSGExtendedData.h"

#include "scenegraph/QORSGVisuData.h"
#include "stream/QORSGPlayRepData.h"

QORImplementClass(QORSGExtendedData, QORVizBaseIUnknown);

QORSGExtendedData* QORSGExtendedData::CreateExtendedData(int type) {
  if (type == SGVisuDataType) return new QORSGVisuData;
  return type == SGPlayRepDataType ? new QORSGPlayRepData : nullptr;
}
