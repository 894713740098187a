#include "materials/VisMaterial.h"

#include "base/QORVisualizationScheduler.h"

uint32_t VisMaterial::Release() {
  return m_cRef == 1 && QORVisualizationScheduler::DestroyMaterial(this) ? 0 : QORVizBaseIUnknown::Release();
}
