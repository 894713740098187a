/*
 * Passes the request straight to the graphics driver and keeps nothing of the result.
 */
#include "materials/QORShaderManager.h"

#include "drawing/QORGraphicsDriver.h"

QORIShader* QORShaderManager::CreateShader() {
  return CreateKVFX0Effect();
}
