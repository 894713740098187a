/*
 * Keeps materials and light maps in two lists without duplicates, so that a stream can name them
 * by index. Nothing here removes or reorders entries, so an index stays good once given. The
 * material list holds raw pointers with one reference each, taken on first insertion and released
 * by the destructor.
 */
#include "scenegraph/QORSGVisuData.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "materials/QORGraphicMaterial.h"
#include "textures/IVisTexture.h"

QORSGVisuData::~QORSGVisuData() {
  for (QORGraphicMaterial* const material : _materials) material->Release();
}

int QORSGVisuData::AddToMaterialList(QORGraphicMaterial* pMat) {
  if (!QORCheckPointer(pMat)) return -1;
  const auto found = std::ranges::find(_materials, pMat);
  // For a new material this is the old size, which is the place push_back fills: with three
  // entries it is 3. It is worked out before push_back, which may invalidate the iterators.
  const int index = static_cast<int>(found - _materials.begin());
  if (found == _materials.end()) {
    pMat->AddRef();
    _materials.push_back(pMat);
  }
  return index;
}

QORGraphicMaterial* QORSGVisuData::GetMaterialAt(int i) const {
  return QORCheckTrue(0 <= i && i < GetNumberOfMaterials()) ? _materials[i] : nullptr;
}

int QORSGVisuData::AddToLightmapList(const IVisTexturePtr& iImg) {
  if (!QORCheckTrue(iImg)) return -1;
  const auto found = std::ranges::find(_lightmaps, iImg);
  const int index = static_cast<int>(found - _lightmaps.begin());
  if (found == _lightmaps.end()) _lightmaps.push_back(iImg);
  return index;
}

IVisTexturePtr QORSGVisuData::GetLightmapAt(int i) const {
  return QORCheckTrue(0 <= i && i < GetNumberOfLightmaps()) ? _lightmaps[i] : IVisTexturePtr();
}
