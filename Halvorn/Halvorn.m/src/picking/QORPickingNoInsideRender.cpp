/*
 * Supplies what the class macro needs; the selection rule stands in the header.
 */
#include "picking/QORPickingNoInsideRender.h"

QORImplementClass(QORPickingNoInsideRender, QORPickingRender);
