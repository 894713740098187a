// The effect of a material.
#include "materials/QORGraphicMaterial.h"
#include "materials/QORShaderManager.h"
#include "materials/ShaderPossible.h"

void QORGraphicMaterial::setShaderFileName(const QORString& path, const char*) {
  if (!ShaderPossible()) return;
  _shader.reset(QORShaderManager::CreateShader());
  if (_shader) _shader->SetFileName(path);
}

void QORGraphicMaterial::SetShaderTex(QORIShader* shader) {
  if (shader != _shader.get()) _shader.reset(shader);
}

int QORGraphicMaterial::getParameter(const char* name) const {
  return _shader && name ? _shader->GetParameterIndex(name) : -1;
}

int QORGraphicMaterial::setParameterColor(int index, float r, float g, float b, float a) {
  if (!_shader) return 0;
  SendMaterialNotification(QORMaterialChanged);
  return _shader->SetParameterColor(index, r, g, b, a);
}

void QORGraphicMaterial::SetParameterTexture(int index, const IVisTexturePtr& texture) {
  if (!_shader) return;
  SendMaterialNotification(QORMaterialChanged);
  _shader->SetParameterTexture(index, texture);
}
