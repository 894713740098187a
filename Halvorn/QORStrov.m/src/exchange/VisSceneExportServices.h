#pragma once

#include <vector>

#include "System/QORHolder.h"
#include "exchange/QORExportToStrov.h"
#include "scenegraph/QORSGVisuData.h"
#include "stream/QORQMVSetting.h"

class VisMaterialHolder;

// Exports a scene in parts: its geometry as a tessellated-geometry file, and the materials and light maps
// that this only names as documents of an exchange package. The geometry comes first: its export finds them.
class QOR_EXPORT VisSceneExportServices {
 public:
  enum Flag : unsigned { ExternalMaterials = 1, ExternalLightmaps = 2 };

  struct Options {
    QORUnicodeString urnPrefix = "urn:ext:strov:";  // for the caller's references to what lies outside
    QORSettingQmv _qmvSetting = 23;
    unsigned flags = ExternalMaterials | ExternalLightmaps;
  };
  static const Options& DefaultOptions();

  using Settings = QORStrovExportSettings;
  using Buffers = QORExportToStrov::Buffers;

  VisSceneExportServices();
  virtual ~VisSceneExportServices();

  QORSGVisuData* GetVisuData() const { return m_pData.get(); }
  const std::vector<QORGraphicMaterial*>& GetMaterialList() const { return m_pData->GetMaterials(); }

  // The block is the caller's, who frees it with free.
  HRESULT ExportToQMV(QORRep* ipRep, char*& oQMVBuffer, int& oSzQMVBuffer, const Options& iOptions);
  // S_FALSE when there was nothing to export. The second and the third export further materials, which are
  // kept with the others.
  HRESULT ExportMaterialsToStrov(QORUnicodeString& manifest, Buffers& blocks, const Settings& settings);
  HRESULT ExportMaterialsToStrov(QORUnicodeString& manifest, Buffers& blocks,
                                 const std::vector<QORGraphicMaterial*>& materials, const Settings& settings);
  HRESULT ExportMaterialsToStrov(QORUnicodeString& manifest, Buffers& blocks,
                                 const std::vector<VisMaterialHolder*>& materials, const Settings& settings);
  HRESULT ExportLightmapsToStrov(QORUnicodeString& manifest, Buffers& blocks, const Settings& settings);

  // Lets the reps bring up to date what they would when they are drawn with materials.
  static void ForceUpdateTexureCoordinates(QORRep* ipRep);

 private:
  QORHolder<QORSGVisuData> m_pData;
};
