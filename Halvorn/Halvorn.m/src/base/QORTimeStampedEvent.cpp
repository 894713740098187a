/*
 * Implements the class declarations of both events, each with its base.
 */
#include "base/QORTimeStampedEvent.h"

QORImplementClass(QORTimeStampedEvent, QORNotification);
QORImplementClass(QORTimeStampedActionEvent, QORTimeStampedEvent);
