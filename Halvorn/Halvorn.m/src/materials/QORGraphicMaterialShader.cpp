// The effect of a material.
#include "materials/QORGraphicMaterial.h"
#include "materials/QORShaderManager.h"
#include "materials/ShaderPossible.h"

void QORGraphicMaterial::setShaderFileName(const QORString& path, const char*) {
  if (!ShaderPossible()) return;
  _shader.reset(QORShaderManager::CreateShader());
  if (_shader) _shader->SetFileName(path);
}

int QORGraphicMaterial::getParameter(const char* name) const {
  return _shader && name ? _shader->GetParameterIndex(name) : -1;
}

int QORGraphicMaterial::setParameterColor(int index, float r, float g, float b, float a) {
  return _shader ? _shader->SetParameterColor(index, r, g, b, a) : 0;
}

void QORGraphicMaterial::SetParameterTexture(int index, const IVisTexturePtr& texture) {
  if (_shader) _shader->SetParameterTexture(index, texture);
}
