/*
 * Gives the object model its class record, with QORBaseUnknown as base.
 */
#include "materials/QORVisAspect.h"

QORImplementClass(QORVisAspect, QORBaseUnknown);
