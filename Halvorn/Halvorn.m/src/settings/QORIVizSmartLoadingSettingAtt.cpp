/*
 * Gives the smart loading interface its class identity under a fixed GUID.
 */
#include "settings/QORIVizSmartLoadingSettingAtt.h"

QORImplementInterface(QORIVizSmartLoadingSettingAtt, "{8A09F7F7-E259-4A5D-A00A-E016248269B0}");
