/*
 * Pairs the header's QORDeclareClass with its implementation and names the base class.
 */
#include "materials/VisMaterialNotification.h"

QORImplementClass(VisMaterialNotification, QORMaterialNotification);
