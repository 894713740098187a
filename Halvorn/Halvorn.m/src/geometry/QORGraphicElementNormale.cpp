/*
 * Gives both normal classes their QORImplementClass entry, each naming its direct base.
 */
#include "geometry/QORGraphicElementNormale.h"

QORImplementClass(QORGraphicElementNormale, QORBaseUnknown);
QORImplementClass(QORGraphicElementGlobalNormale, QORGraphicElementNormale);
