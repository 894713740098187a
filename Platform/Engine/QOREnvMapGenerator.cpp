/*
 * Answers each start and step with E_NOTIMPL and a null result; ending succeeds and does nothing.
 */
#include "Engine/QOREnvMapGenerator.h"

HRESULT QOREnvMapGenerator::Begin(const QOREnvMapGeneratorDesc&, unsigned, void*& handle) {
  handle = nullptr;
  return E_NOTIMPL;
}

HRESULT QOREnvMapGenerator::StepLatLong(void*, QORVizTextureWithMipMap*& texture) {
  texture = nullptr;
  return E_NOTIMPL;
}

HRESULT QOREnvMapGenerator::End(void*) {
  return S_OK;
}
