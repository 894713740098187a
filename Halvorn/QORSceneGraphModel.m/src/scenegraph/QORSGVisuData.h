#pragma once

#include <vector>

#include "System/QORUnicodeString.h"
#include "stream/QORSGExtendedData.h"
#include "textures/IVisTexturePtr.h"

class QORGraphicMaterial;

// Materials and light maps that lie outside of a stream, which names them by their places in these lists.
class QOR_EXPORT QORSGVisuData : public QORSGExtendedData {
 public:
  // The place, also of one that is in the list already; -1 for null.
  int AddToMaterialList(QORGraphicMaterial* pMat);
  // Null outside the list.
  QORGraphicMaterial* GetMaterialAt(int index) const;
  int GetNumberOfMaterials() const { return static_cast<int>(_materials.size()); }
  const std::vector<QORGraphicMaterial*>& GetMaterials() const { return _materials; }
  int AddToLightmapList(const IVisTexturePtr& iImg);
  IVisTexturePtr GetLightmapAt(int index) const;
  int GetNumberOfLightmaps() const { return static_cast<int>(_lightmaps.size()); }

  void SetExternalMaterialFlag(bool on) { _hasExternalMaterials = on; }
  bool GetExternalMaterialFlag() const { return _hasExternalMaterials; }
  void SetExternalLightmapFlag(bool on) { _hasExternalLightmaps = on; }
  bool GetExternalLightmapFlag() const { return _hasExternalLightmaps; }
  void SetURN(const QORUnicodeString& urn) { _urn = urn; }
  QORUnicodeString GetURN() const { return _urn; }

  QORSGVisuData* SafeCastToQORSGVisuData() override { return this; }
  QORSGExtendedDataType GetType() const override { return SGVisuDataType; }

 protected:
  ~QORSGVisuData() override;

 private:
  bool _hasExternalMaterials = true;
  bool _hasExternalLightmaps = true;
  QORUnicodeString _urn;
  std::vector<QORGraphicMaterial*> _materials;  // with a reference each
  std::vector<IVisTexturePtr> _lightmaps;
};
