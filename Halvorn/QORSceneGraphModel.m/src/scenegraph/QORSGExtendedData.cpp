#include "scenegraph/QORSGExtendedData.h"

#include "scenegraph/QORSGPlayRepData.h"

QORImplementClass(QORSGExtendedData, QORVizBaseIUnknown);

QORSGExtendedData* QORSGExtendedData::CreateExtendedData(int type) {
  return type == SGPlayRepDataType ? new QORSGPlayRepData : nullptr;
}
