/*
 * Writes a rep into a memory block as QMV, and the materials and light maps held in m_pData as
 * Strov manifests with their buffers. That one QORSGVisuData links the steps: ExportToQMV lends it
 * to a temporary scene graph, and the later exports read their lists from it. It keeps its
 * contents between calls, so materials added for one export go out again with the next.
 */
#include "exchange/VisSceneExportServices.h"

#include <algorithm>
#include <deque>

#include "System/QORCheck.h"
#include "exchange/StrovWords.h"
#include "format/QORDescribeQmv.h"
#include "format/QORReadWriteQmv.h"
#include "graph/QORRep.h"
#include "graph/QORSupportTypes.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialHolder.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "shapes/QORVizPrimitiveCacheRender.h"
#include "support/QORSupport.h"

namespace {

// Canonical reps need no coordinates before somebody draws them.
class VisTexCoordUpdateRender final : public QORVizPrimitiveCacheRender {
 public:
  explicit VisTexCoordUpdateRender(const QORSupport& support)
      : QORVizPrimitiveCacheRender(support, VizPrimitiveCacheBehavior{}) {}

 private:
  void Draw3DCanonicalRep(QOR3DCanonicalRep&) override {}
};

}  // namespace

const VisSceneExportServices::Options& VisSceneExportServices::DefaultOptions() {
  // Created at the first call and never deleted, so the reference stays valid even while static
  // objects are destroyed at exit.
  static const Options& options = *new Options;
  return options;
}

VisSceneExportServices::VisSceneExportServices() : m_pData(new QORSGVisuData) {}
VisSceneExportServices::~VisSceneExportServices() = default;

HRESULT VisSceneExportServices::ExportToQMV(QORRep* ipRep, char*& oQMVBuffer, int& oSzQMVBuffer,
                                            const Options& iOptions) {
  if (!QORCheckPointer(ipRep)) return E_INVALIDARG;
  QORSceneGraphImpl scene;  // without a root: the rep belongs to whoever has it
  // Both flags are set anew for each export because m_pData outlives the call and would otherwise
  // keep those of the previous one.
  m_pData->SetExternalMaterialFlag(iOptions.flags & ExternalMaterials);
  m_pData->SetExternalLightmapFlag(iOptions.flags & ExternalLightmaps);
  scene.SetSGExtendedData(m_pData.get());
  QORQMVSetting settings;
  // The writer gets the address of a local copy, so nothing can change the caller's options, which
  // may be the shared defaults.
  QORSettingQmv qmvSetting = iOptions._qmvSetting;
  char* buffer = nullptr;
  unsigned size = 0;
  const int status = QmvWriteMain(ipRep, QORQMVCompoundStorage, QORDescribeQmv::GetCurrentVersion(), buffer,
                                  size, settings, &qmvSetting, nullptr, &scene);
  // The output parameters are assigned after this test, so a failed export leaves the caller's
  // pointer and size as they were.
  if (!QORCheckTrue(status == QORQmvSuccess)) return E_FAIL;
  oQMVBuffer = buffer;
  oSzQMVBuffer = static_cast<int>(size);
  return S_OK;
}

// Materials.

HRESULT VisSceneExportServices::ExportMaterialsToStrov(QORUnicodeString& manifest, Buffers& blocks,
                                                       const Settings& settings) {
  // The exporter takes pointers to these objects. A deque doesn't move its elements when it grows
  // at the end; a vector would, and the pointers collected so far would dangle.
  std::deque<QORMaterialApplication> applications;
  std::vector<QORMaterialApplication*> exported;
  for (QORGraphicMaterial* const material : GetMaterialList())
    exported.push_back(&applications.emplace_back(material, strov::Inherit, VisMaterialApplication::NoLayer));
  const HRESULT rc = QORExportToStrov().ExportMaterials(exported, manifest, blocks, settings);
  if (!QORCheckTrue(SUCCEEDED(rc), "QORExportToStrov::ExportMaterials FAILED")) return rc;
  // S_FALSE also passes SUCCEEDED, so a caller who must know whether there were materials has to
  // compare with S_OK.
  return exported.empty() ? S_FALSE : rc;
}

HRESULT VisSceneExportServices::ExportMaterialsToStrov(QORUnicodeString& manifest, Buffers& blocks,
                                                       const std::vector<QORGraphicMaterial*>& materials,
                                                       const Settings& settings) {
  // Tested before the first material is added: a list with a null fails as a whole and leaves
  // m_pData unchanged.
  if (std::ranges::count(materials, nullptr) > 0) return E_FAIL;
  for (QORGraphicMaterial* const material : materials) m_pData->AddToMaterialList(material);
  // Exports the whole list of m_pData, with what earlier calls left there, not just the materials
  // passed in.
  return ExportMaterialsToStrov(manifest, blocks, settings);
}

HRESULT VisSceneExportServices::ExportMaterialsToStrov(QORUnicodeString& manifest, Buffers& blocks,
                                                       const std::vector<VisMaterialHolder*>& materials,
                                                       const Settings& settings) {
  // The range constructor converts each holder pointer to its base class. A null stays null, so
  // the overload above still rejects it.
  return ExportMaterialsToStrov(
      manifest, blocks, std::vector<QORGraphicMaterial*>(materials.begin(), materials.end()), settings);
}

HRESULT VisSceneExportServices::ExportLightmapsToStrov(QORUnicodeString& manifest, Buffers& blocks,
                                                       const Settings& settings) {
  std::vector<IVisTexturePtr> lightmaps;
  for (int i = 0; i < m_pData->GetNumberOfLightmaps(); ++i) lightmaps.push_back(m_pData->GetLightmapAt(i));
  const HRESULT rc = QORExportToStrov().ExportTexture(lightmaps, manifest, blocks, settings);
  if (!QORCheckTrue(SUCCEEDED(rc), "QORExportToStrov::ExportTexture FAILED")) return rc;
  return lightmaps.empty() ? S_FALSE : rc;
}

void VisSceneExportServices::ForceUpdateTexureCoordinates(QORRep* ipRep) {
  if (!QORCheckPointer(ipRep)) return;
  const QORHolder<QORSupport> support(new QORSupport(100, 100, nullptr));
  // The mode has to be set before Draw, so that the reps are traversed as for a view with
  // materials.
  support->SetViewMode(QORViewMaterials, 1);
  VisTexCoordUpdateRender render(*support);
  ipRep->Draw(render, 0);
}
