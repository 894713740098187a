/*
 * Supplies what the class macro needs; the selection rule stands in the header.
 */
#include "picking/QORPickingOutsideRender.h"

QORImplementClass(QORPickingOutsideRender, QORPickingRender);
