/*
 * Defines the class data of QORCommand, with QOREventSubscriber as its base.
 */
#include "System/QORCommand.h"

QORImplementClass(QORCommand, QOREventSubscriber);
