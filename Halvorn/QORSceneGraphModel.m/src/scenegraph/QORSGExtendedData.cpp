#include "scenegraph/QORSGExtendedData.h"

QORImplementClass(QORSGExtendedData, QORVizBaseIUnknown);
