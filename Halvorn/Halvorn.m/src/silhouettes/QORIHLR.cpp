/*
 * Gives each of the two view interfaces its fixed identifier.
 */
#include "silhouettes/QORIHLR.h"

QORImplementInterface(QORIHLRExact, "{6CF9126A-2C02-11D4-8611-00108301D624}");
QORImplementInterface(QORIHLRPlaneView, "{7EF148E4-4E61-0000-0280-030B5A000000}");
