/*
 * One mutex serves all reps; each QORParentsLock holds it while it lives.
 */
#include "graph/QORParentsLock.h"

static constinit QORMutex parentsMutex;

QORParentsLock::QORParentsLock() : _lock(parentsMutex) {}
