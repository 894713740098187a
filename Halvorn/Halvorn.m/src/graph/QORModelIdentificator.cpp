/*
 * Defines what the header's class macro declares, for a class without a base.
 */
#include "graph/QORModelIdentificator.h"

QORImplementRootClass(QORModelIdentificator);
