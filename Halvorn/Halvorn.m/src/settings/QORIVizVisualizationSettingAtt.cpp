/*
 * Ties the visualization settings interface to the GUID that identifies it.
 */
#include "settings/QORIVizVisualizationSettingAtt.h"

QORImplementInterface(QORIVizVisualizationSettingAtt, "{66AE8229-A3EA-4C08-8F66-96A8DBF3C8A4}");
