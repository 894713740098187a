#include "materials/VisMaterialApplication.h"

#include <utility>

#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"

QORImplementClass(VisMaterialApplication, QORVizBaseIUnknown);

VisMaterialApplication::VisMaterialApplication(const VisMaterialApplication& source)
    : QORVizBaseIUnknown(source) {
  *this = source;
}

VisMaterialApplication& VisMaterialApplication::operator=(const VisMaterialApplication& source) {
  SetGraphicMaterial(source._material);
  SetDecalProjector(source._decal, source._decalApplied, source._decalAttached);
  _layer = source._layer;
  std::copy(std::begin(source._uvTranslation), std::end(source._uvTranslation), _uvTranslation);
  _uvRotation = source._uvRotation;
  _uvScale = source._uvScale;
  _inheritance = source._inheritance;
  return *this;
}

VisMaterialApplication::~VisMaterialApplication() {
  if (_material) _material->Release();
  if (_decal) _decal->Release();
}

void VisMaterialApplication::SetGraphicMaterial(QORGraphicMaterial* material) {
  if (material) material->AddRef();
  if (QORGraphicMaterial* const old = std::exchange(_material, material)) old->Release();
}

void VisMaterialApplication::SetDecalProjector(const QORDecalProjector* projector, bool applied,
                                               bool attached) {
  if (projector) projector->AddRef();
  if (const QORDecalProjector* const old = std::exchange(_decal, projector)) old->Release();
  _decalApplied = applied;
  _decalAttached = attached;
}

bool VisMaterialApplication::DoesNewMaterialWin(uint32_t currentInheritance, uint32_t currentLayer,
                                                uint32_t newInheritance, uint32_t newLayer) {
  if (newInheritance == 0) return false;
  if (newLayer != currentLayer) return newLayer < currentLayer;
  return newLayer < NoLayer || newInheritance == 2 || (newInheritance == 1 && currentInheritance == 0);
}
