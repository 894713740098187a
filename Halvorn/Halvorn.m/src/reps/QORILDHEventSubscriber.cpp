/*
 * Registers QORILDHEventSubscriber as an interface under its own fixed id.
 */
#include "reps/QORILDHEventSubscriber.h"

QORImplementInterface(QORILDHEventSubscriber, "{D194B418-BD49-4049-8DEA-BA375B8AE0F0}");
