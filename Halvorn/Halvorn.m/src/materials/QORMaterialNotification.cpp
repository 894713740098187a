/*
 * Registers the notification's class with QORNotification as its base.
 */
#include "materials/QORMaterialNotification.h"

QORImplementClass(QORMaterialNotification, QORNotification);
