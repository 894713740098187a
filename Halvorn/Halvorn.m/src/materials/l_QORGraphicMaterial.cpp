/*
 * Holds the extra state of a legacy material and answers whether it is transparent. IsTransparent
 * asks the owner for its parts and applies one test to each, or to the owner itself when there are
 * none to iterate. Apart from that, a shader description read from a file is parked here:
 * CaptureShaderDesc fills it, and TakeShaderDesc hands it over once.
 */
#include "materials/l_QORGraphicMaterial.h"

#include <algorithm>
#include <fstream>

#include "materials/QORGraphicMaterial.h"
#include "materials/QORIShaderDesc.h"
#include "materials/QORShaderAbstraction.h"
#include "materials/QORVisMaterialIterator.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/QORVisuTexture.h"

namespace {

constexpr std::string_view BuiltInEffects[] = {"VisSMAHvc.xml", "VisSMAHvcFrontBack.xml",
                                               "VisSMAHvcPoints.xml", "VisSMAHvcStreamAnim.xml",
                                               "VisSMAMpaFrontBackTranslucent.xml"};

bool IsItselfTransparent(const QORGraphicMaterial& material) {
  // The order decides: a transparent shader or an active transparency coefficient wins before the
  // texture is looked at. A coefficient of 0.3 counts with activation 1, but not with 0.
  if (const QORIShader* const shader = material.IsShader(); shader && shader->IsTransparent()) return true;
  if (material.GetMaterialPropertiesActivation() == 1 && material.GetCoefficient(QORTransparency) > 0)
    return true;
  // In decal mode the alpha of the texels is not consulted.
  if (material.GetTextureFunction() == QORTextureDecal) return false;
  if (const QORTexturePixelImage* const image = material.GetTextureImage()) return image->IsTransparent();
  return material.GetLetter().GetVisuTexture();  // nobody knows its texels
}

}  // namespace

l_QORGraphicMaterial::l_QORGraphicMaterial(QORGraphicMaterial* owner) : _owner(owner) {}

// Defined here because the unique_ptr needs the complete QORIShaderDesc, which the header only
// declares.
l_QORGraphicMaterial::~l_QORGraphicMaterial() = default;

void l_QORGraphicMaterial::Reset() {
  SetVisuTexture(nullptr);
  _shaderDesc.reset();
  _isSticker = 0;
  _containsSparseTexture = false;
}

void l_QORGraphicMaterial::SetVisuTexture(QORVisuTexture* texture) {
  _visuTexture = texture;
}

int l_QORGraphicMaterial::IsTransparent() const {
  // Asked for every material of every frame: the plain one needs no iterator.
  const bool isPlain =
      _owner->GetMetaObject() == QORGraphicMaterial::MetaObject() && _owner->GetMatType() == QORPlainMaterial;
  // The meta object must match exactly, so a subclass is asked for an iterator even if its type is
  // plain.
  const QORVisMaterialIteratorPtr parts(isPlain ? nullptr : _owner->CreateIterator());
  if (!parts) return IsItselfTransparent(*_owner);
  parts->First();
  while (const QORGraphicMaterial* const part = parts->Next()) {
    if (!IsItselfTransparent(*part)) return 0;
  }
  return 1;
}

void l_QORGraphicMaterial::DumpShaderCode(const char* path) const {
  const char* const code = _owner->getShaderBuffer();
  // Replaces an existing file; one that can't be opened is passed over silently.
  if (code && path) std::ofstream(path) << code;
}

bool l_QORGraphicMaterial::IsStreamable(const QORIShader* shader) {
  if (!shader) return true;
  const std::string_view path = shader->GetFileName().CastToCharPtr();
  // Compares the bare file name, with case. Without a separator find_last_of gives npos, and npos
  // + 1 wraps to 0, which keeps the whole path.
  return std::ranges::count(BuiltInEffects, path.substr(path.find_last_of("/\\") + 1)) == 0;
}

void l_QORGraphicMaterial::CaptureShaderDesc(const QORShaderAbstraction& abstraction) {
  _shaderDesc = std::make_unique<QORIShaderDesc>();
  for (int position = 0; position < abstraction.GetNbParameters(); ++position) {
    // GetParameter may replace the index, and the name is then asked for by that index, not by the
    // position.
    int index = position;
    QORShaderParameterType type = QORShaderNoParameter;
    QORString name, texture;
    std::array<float, 4> v = {};
    abstraction.GetParameter(position, index, type, name, v[0], v[1], v[2], v[3], texture);
    abstraction.GetParameterName(index, name);
    _shaderDesc->parameters.push_back({name.CastToCharPtr(), static_cast<ShaderDescParameter::Type>(type), v,
                                       type == QORShaderString ? texture.CastToCharPtr() : ""});
  }
  QORShaderEffectAbstraction effect;
  abstraction.GetEffect(effect);
  _shaderDesc->name = effect.GetName().ConvertToChar();
}

std::unique_ptr<QORIShaderDesc> l_QORGraphicMaterial::TakeShaderDesc() {
  // The move leaves null behind, so a second call gets nothing until the next capture.
  return std::move(_shaderDesc);
}
