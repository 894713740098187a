/*
 * Defines the process-wide mutex, constant-initialised so that even static constructors may lock
 * it.
 */
#include "base/QORVizUnStreamCriticalSection.h"

constinit QORMutex QORVizUnStreamCriticalSection::_mutexUnStreamCriticalSection;
