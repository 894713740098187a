/*
 * Offers a table to the scheduler when its last reference is released.
 */
#include "linetypes/QORACADdata.h"

#include "base/QORVisualizationScheduler.h"

uint32_t QORACADdata::Release() {
  return m_cRef == 1 && QORVisualizationScheduler::DestroyACADdata(this) ? 0 : QORVizBaseIUnknown::Release();
}
