// The effect of a material.
#include "materials/QORGraphicMaterial.h"
#include "materials/QORShaderManager.h"
#include "materials/ShaderPossible.h"
#include "materials/l_QORGraphicMaterial.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTexturePtr.h"
#include "textures/QORPixelImageManager.h"

// Replaces the effect whatever the mode was. Where ShaderPossible() says no, nothing changes,
// neither the mode nor the streamable flag. Otherwise the mode becomes QORShaderFromFile even if
// the manager created no effect.
void QORGraphicMaterial::setShaderFileName(const QORString& path, const char*) {
  if (!ShaderPossible()) return;
  const QORString name = path;  // it may be the old effect's
  _shader.reset(QORShaderManager::CreateShader());
  if (_shader) _shader->SetFileName(name);
  _shaderMode = QORShaderFromFile;
  _streamable = l_QORGraphicMaterial::IsStreamable(_shader.get());
}

// Creates an effect if there is none yet, then generates it. When Generate fails the effect is
// destroyed and null is returned, but _shaderMode keeps its value, so the mode alone does not tell
// whether an effect exists. A later call starts again with a new effect that has not been given
// the old file name.
QORIShader* QORGraphicMaterial::GenerateShader() {
  if (!ShaderPossible()) return _shader.get();
  if (!_shader) _shader.reset(QORShaderManager::CreateShader());
  if (_shader && !_shader->Generate()) _shader.reset();
  return _shader.get();
}

// Choosing a mode creates no effect; that is left to GenerateShader and setShaderFileName. The
// effect is dropped only on a change to QORNoShader from another mode.
QORIShader* QORGraphicMaterial::setShaderMode(QORShaderType mode) {
  if (!ShaderPossible()) return nullptr;
  if (mode != _shaderMode && mode == QORNoShader) _shader.reset();
  _shaderMode = mode;
  return _shader.get();
}

void QORGraphicMaterial::SetShaderTex(QORIShader* shader) {
  // Handing in the effect already held must do nothing: reset with the same pointer would delete
  // it and leave _shader pointing at freed memory.
  if (shader != _shader.get()) _shader.reset(shader);
}

const QORString& QORGraphicMaterial::GetFileName() const {
  // Allocated once and deliberately not destroyed, so the reference handed out stays valid even
  // while static objects are torn down at exit.
  static const auto& none = *new QORString;
  // The reference belongs to the effect and ends with it, so a caller that may replace the effect
  // needs a copy, as setShaderFileName makes.
  return _shader ? _shader->GetFileName() : none;
}

const char* QORGraphicMaterial::getShaderBuffer() const {
  return _shader ? _shader->GetSourceBuffer() : nullptr;
}

void QORGraphicMaterial::setShaderManualEnvironmentMap(const char* path) {
  if (_shader) _shader->SetEnvMap(path);
}

bool QORGraphicMaterial::HasAutomaticEnvironmentMap() const {
  return _shader && _shader->HasAutomaticEnvironmentMap();
}

// Parameters.

int QORGraphicMaterial::getNumParameters() const {
  return _shader ? _shader->GetNumParameters() : 0;
}

int QORGraphicMaterial::getParameter(const char* name) const {
  // A null name gives -1 too, as does a material without an effect; 0 cannot stand for "not found"
  // because it may be an index.
  return _shader && name ? _shader->GetParameterIndex(name) : -1;
}

QORShaderParameterType QORGraphicMaterial::getParameterType(int index) const {
  return _shader ? _shader->GetParameterType(index) : QORShaderNoParameter;
}

const char* QORGraphicMaterial::getParameterName(int index) const {
  return _shader ? _shader->GetParameterName(index) : nullptr;
}

int QORGraphicMaterial::getParameterFloat(int index, float& x) const {
  // Without an effect, this getter and those below return 0 and leave their output arguments
  // untouched, so callers must test the result before using them.
  return _shader ? _shader->GetParameterFloat(index, x) : 0;
}

int QORGraphicMaterial::getParameterFloat2(int index, float& x, float& y) const {
  return _shader ? _shader->GetParameterFloat2(index, x, y) : 0;
}

int QORGraphicMaterial::getParameterFloat3(int index, float& x, float& y, float& z) const {
  return _shader ? _shader->GetParameterFloat3(index, x, y, z) : 0;
}

int QORGraphicMaterial::getParameterColor(int index, float& r, float& g, float& b, float& a) const {
  return _shader ? _shader->GetParameterColor(index, r, g, b, a) : 0;
}

int QORGraphicMaterial::getParameterMatrix(int index, float* values) const {
  return _shader ? _shader->GetParameterMatrix(index, values) : 0;
}

int QORGraphicMaterial::getParameterString(int index, const char*& text) const {
  return _shader ? _shader->GetParameterString(index, text) : 0;
}

int QORGraphicMaterial::getParameterFloatMinMaxStep(int index, float& min, float& max, float& step,
                                                    char** label, char** help) const {
  return _shader ? _shader->GetParameterFloatMinMaxStep(index, min, max, step, label, help) : 0;
}

// Whether there is an effect to change; a subscriber may have taken it away.
bool QORGraphicMaterial::AnnounceShaderChange() {
  if (_shader) SendMaterialNotification(QORMaterialChanged);
  return _shader != nullptr;
}

int QORGraphicMaterial::setParameterFloat(int index, float x) {
  // The condition runs first, so _shader is dereferenced only after the subscribers have returned
  // and the pointer was tested again. The notification goes out before the effect has seen the
  // index, hence also for a change that it then turns down. The other setters work the same way.
  return AnnounceShaderChange() ? _shader->SetParameterFloat(index, x) : 0;
}

int QORGraphicMaterial::setParameterFloat2(int index, float x, float y) {
  return AnnounceShaderChange() ? _shader->SetParameterFloat2(index, x, y) : 0;
}

int QORGraphicMaterial::setParameterFloat3(int index, float x, float y, float z) {
  return AnnounceShaderChange() ? _shader->SetParameterFloat3(index, x, y, z) : 0;
}

int QORGraphicMaterial::setParameterColor(int index, float r, float g, float b, float a) {
  return AnnounceShaderChange() ? _shader->SetParameterColor(index, r, g, b, a) : 0;
}

int QORGraphicMaterial::setParameterMatrix(int index, const float* values) {
  return AnnounceShaderChange() ? _shader->SetParameterMatrix(index, values) : 0;
}

int QORGraphicMaterial::setParameterString(int index, const char* text, int reuse) {
  return AnnounceShaderChange() ? _shader->SetParameterString(index, text, reuse) : 0;
}

void QORGraphicMaterial::SetParameterTexture(int index, const IVisTexturePtr& texture) {
  if (!_shader || !texture) return;
  // Cleared before the notification, so subscribers already see a material that is not streamable.
  // It stays cleared if one of them removes the effect, until SetStreamable or setShaderFileName
  // sets it again.
  _streamable = 0;  // files know the textures of an effect only by their names
  if (!AnnounceShaderChange()) return;
  _shader->SetParameterTexture(index, texture);
  // Asked of the whole effect after the change, since the new texture may add a sparse one or
  // replace one.
  _letter->SetContainsSparseTexture(_shader->ContainsSparseTexture());
}

void QORGraphicMaterial::SetParameterTexture(int index, IVisTexture* texture) {
  SetParameterTexture(index, IVisTexturePtr(texture));
}

void QORGraphicMaterial::SetParameterTexture(int index, const QORPixelImage* image, const char* name,
                                             int reuse) {
  if (!_shader || !image || !name) return;
  // The image is published before the effect gets the name, so that it can be found when the
  // effect looks it up. This overload leaves _streamable alone, because the effect refers to the
  // image by name.
  QORPixelImageManager::Publish(name, *image,
                                reuse ? QORPixelImageManager::Replace : QORPixelImageManager::Keep);
  setParameterString(index, name, reuse);
}
