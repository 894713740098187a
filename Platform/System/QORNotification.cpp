/*
 * Implements the notification class declared in the header, based on QORBaseUnknown.
 */
#include "System/QORNotification.h"

QORImplementClass(QORNotification, QORBaseUnknown);
