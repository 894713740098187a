/*
 * Supplies the class support that QORRepEvent declares, under QORTimeStampedEvent.
 */
#include "graph/QORRepEvent.h"

QORImplementClass(QORRepEvent, QORTimeStampedEvent);
