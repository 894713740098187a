#include "materials/l_QORGraphicMaterial.h"

#include "materials/QORGraphicMaterial.h"
#include "materials/QORVisMaterialIterator.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/QORVisuTexture.h"

namespace {

bool IsItselfTransparent(const QORGraphicMaterial& material) {
  if (material.GetMaterialPropertiesActivation() == 1 && material.GetCoefficient(QORTransparency) > 0)
    return true;
  if (material.GetTextureFunction() == QORTextureDecal) return false;
  if (const QORTexturePixelImage* const image = material.GetTextureImage()) return image->IsTransparent();
  return material.GetLetter().GetVisuTexture();  // nobody knows its texels
}

}  // namespace

l_QORGraphicMaterial::l_QORGraphicMaterial(QORGraphicMaterial* owner) : _owner(owner) {}

l_QORGraphicMaterial::~l_QORGraphicMaterial() = default;

void l_QORGraphicMaterial::Reset() {
  SetVisuTexture(nullptr);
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
  const QORVisMaterialIteratorPtr parts(isPlain ? nullptr : _owner->CreateIterator());
  if (!parts) return IsItselfTransparent(*_owner);
  parts->First();
  while (const QORGraphicMaterial* const part = parts->Next()) {
    if (!IsItselfTransparent(*part)) return 0;
  }
  return 1;
}
