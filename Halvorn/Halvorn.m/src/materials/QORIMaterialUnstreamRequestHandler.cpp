/*
 * Defines the interface under the fixed identifier that tells it apart.
 */
#include "materials/QORIMaterialUnstreamRequestHandler.h"

QORImplementInterface(QORIMaterialUnstreamRequestHandler, "{059BC28D-DD41-4F42-9CD6-01DD7F2057F0}");
