/*
 * Supplies the class information of QORRepEvent, with QORTimeStampedEvent as its base.
 */
#include "rep/QORRepEvent.h"

QORImplementClass(QORRepEvent, QORTimeStampedEvent);
