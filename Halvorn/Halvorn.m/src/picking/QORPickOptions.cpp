/*
 * Answers the pick window size from the settings at each call.
 */
#include "picking/QORPickOptions.h"

#include "settings/QORVisualizationSettings.h"

QORPickOptions::~QORPickOptions() = default;

void QORPickOptions::GetSimplePickWindowSize(int& size) const {
  size = QORGetPickingWindowSize();
}
