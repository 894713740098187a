/*
 * Collects materials with their effect descriptions and completes them together. Add sorts each
 * into one of two lists, by whether its description names a template; Flush applies the parameters
 * of the first list to the legacy materials and translates the second into physical ones.
 * GetCgfxKvfxConverter hands out one shared converter, whose deleter flushes what is still
 * waiting.
 */
#include "materials/QORCgfxKvfxConverter.h"

#include "System/QORMutex.h"
#include "drawing/QORGraphicsDriver.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/QORShaderAbstractionManager.h"
#include "stream/QORStreamer.h"
#include "translation/QORVisRmaVisuTranslatorOVL.h"

namespace {

using Parameter = QORIShaderDesc::Parameter;

// False for a type that is not listed here or when the setter fails, which makes ApplyShaderDesc
// answer E_FAIL.
bool Apply(const Parameter& parameter, QORGraphicMaterial& material) {
  const int index = material.getParameter(parameter.name.c_str());
  const auto [x, y, z, w] = parameter.values;
  switch (parameter.type) {
    case Parameter::eFloat:
      return material.setParameterFloat(index, x);
    case Parameter::eColor:
      return material.setParameterColor(index, x, y, z, w);
    case Parameter::eText:
      return material.setParameterString(index, parameter.text.c_str(), 0);
    case Parameter::eFloat2:
      return material.setParameterFloat2(index, x, y);
    case Parameter::eFloat3:
      return material.setParameterFloat3(index, x, y, z);
  }
  return false;
}

}  // namespace

QORCgfxKvfxConverter* QORStreamer::GetCgfxKvfxConverter() {
  const std::lock_guard lock(s_MutexForCreateKVFX0Effect);
  if (!_objects->converter)
    _objects->converter.reset(new QORCgfxKvfxConverter, [](QORCgfxKvfxConverter* converter) {
      const std::lock_guard guard(s_MutexForCreateKVFX0Effect);
      converter->Flush();
      delete converter;
    });
  return _objects->converter.get();
}

QORCgfxKvfxConverter::QORCgfxKvfxConverter() = default;
QORCgfxKvfxConverter::~QORCgfxKvfxConverter() = default;

QORHandler<QORGraphicMaterial> QORCgfxKvfxConverter::Add(QORIShaderDesc description,
                                                         QORGraphicMaterial& material) {
  // Tested before the description is moved into a list, which may take its name away.
  const bool isTemplate = SUCCEEDED(IsPLMRenderingMaterial(description.name.c_str()));
  const auto holder =
      QORHandler<QORPhysicalMaterialHolder>::Adopt(isTemplate ? new QORPhysicalMaterialHolder : nullptr);
  const std::lock_guard lock(_mutex);
  if (!holder) return _legacyMaterials.emplace_back(std::move(description), &material).second;
  holder->SetPLMMaterial(material.IsPLMMaterial());
  return _holders.emplace_back(std::move(description), holder).second.Get();
}

HRESULT QORCgfxKvfxConverter::ApplyShaderDesc(const Entry<QORGraphicMaterial>& entry) {
  const auto& [description, material] = entry;
  material->setShaderFileName(description.name.c_str(), nullptr);
  // Without a shader none of the parameters is applied.
  if (!material->GenerateShader()) return E_FAIL;
  bool isComplete = true;
  for (const Parameter& parameter : description.parameters) isComplete &= Apply(parameter, *material);
  return isComplete ? S_OK : E_FAIL;
}

// Takes no lock, so no Add may run meanwhile. The &= evaluates every entry, so one reported
// failure does not keep the others from being completed. Both lists end empty, and a second call
// then answers S_OK.
HRESULT QORCgfxKvfxConverter::Flush() {
  bool isComplete = true;
  for (const auto& entry : _legacyMaterials) isComplete &= SUCCEEDED(ApplyShaderDesc(entry));
  for (const auto& [description, holder] : _holders) isComplete &= SUCCEEDED(Translate(description, *holder));
  // A pass of its own, so that no texture is cleaned from the cache while a later material still
  // waits for its translation.
  for (const auto& [description, holder] : _holders)
    for (const Parameter& parameter : description.parameters)
      if (parameter.type == Parameter::eText && parameter.text.find("blankTexture.JPEG") == std::string::npos)
        QORShaderAbstractionManager::CleanCache(parameter.text.c_str());
  _legacyMaterials.clear();
  _holders.clear();
  return isComplete ? S_OK : E_FAIL;
}
