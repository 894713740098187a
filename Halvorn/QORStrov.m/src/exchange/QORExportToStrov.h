#pragma once

#include <cstdint>
#include <vector>

#include "exchange/QORIStrovHandler.h"
#include "units/UnitExport.h"

class QORRep;
class VisJSONValue;

struct QOR_EXPORT QORStrovExportSettings {
  // The environment variable VisuBatchStrx may switch batching off.
  QORStrovExportSettings();

  uint64_t maxBinarySize = 8 << 20;  // buffers share a block while it stays smaller
  bool visuBatch = true;             // faces or edges of a part that have one look become one
  bool writeZipPackage = true;       // else a stream file
  // Both need version 3.0.
  bool positionQuantization = false;  // to 16 bits
  bool normalCompression = false;     // to 24 bits
  float version = 3.2f;               // readers pass over the lights, camera and ambiance of one below 3.1
  bool exportPreconvolvedIBL = false;
  uint32_t iblLambertParameter = 4096;
  uint32_t iblGGXParameter = 1024;
  vis::unit::ImageExportSettings imageSettings;  // of single materials and textures, not of scenes
};

// Writes scenes as exchange packages, and single items as documents of their own. Nobody may change them
// meanwhile, and no other thread may draw or export the support that is given: beside its frames, export the
// scene without one. Linked files that nobody has read are read for it, and stay in the scene: on other
// threads that is an edit (QORQMVRep.h). A file that can't be written whole stays as it was. Blocks that are
// handed out are the caller's, who frees them with `::operator delete`.
class QOR_EXPORT QORExportToStrov {
 public:
  using BinaryBuffer = QORStrovBinaryBuffer;
  using Buffers = std::vector<BinaryBuffer>;
  using Settings = QORStrovExportSettings;

  // The handler stays the caller's, and hears of the images of single items only. Any handler deregisters it.
  bool RegisterCallBack(QORIStrovHandler& handler) { return _observer = &handler, true; }
  bool DeregisterCallBack(QORIStrovHandler&) { return _observer = nullptr, true; }
  QORIStrovHandler* GetObserver() const { return _observer; }

  // A scene. The support, which may be null, adds its camera and ambiance, and tells what numbers of colours
  // mean, such as that of parts without a colour.
  HRESULT Export(const QORUnicodeString& path, QORRep* root, const Settings& settings = {});
  HRESULT Export(const QORUnicodeString& path, QORRep* root, QORSupport* support, const Settings& settings);
  HRESULT Export(QORRep* root, QORSupport* support, const Settings& settings, char*& stream, uint64_t& size);
  // Both arrays go to `delete[]`. It fails for a scene without geometry.
  HRESULT Export(QORRep* root, const Settings& settings, char*& manifest, BinaryBuffer*& blocks,
                 uint32_t& count);

  // A document that the caller has.
  HRESULT Export(const QORUnicodeString& path, const QORUnicodeString& manifest, const Buffers& blocks,
                 const Settings& settings);
  HRESULT Export(const QORUnicodeString& path, const VisJSONValue& manifest, const Buffers& blocks,
                 const Settings& settings);

  // Single items. In memory they become unit documents, which have no null items, and not the form of scenes
  // unless the environment variable ZEDUVOVAZA_USE_LEGACY_API asks for it, where a null camera or light
  // fails.
  using Cameras2D = std::vector<QOR2DViewpoint*>;
  using Cameras3D = std::vector<QOR3DViewpoint*>;
  HRESULT ExportAmbiance(const QORUnicodeString& path, const QORVisAmbiance& ambiance,
                         const Settings& settings);
  HRESULT ExportAmbiance(const QORVisAmbiance& ambiance, VisJSONValue& manifest, Buffers& blocks,
                         const Settings& settings);
  HRESULT ExportAmbiance(const QORVisAmbiance& ambiance, QORUnicodeString& manifest, Buffers& blocks,
                         const Settings& settings);
  HRESULT ExportCamera(const Cameras2D& cameras, const QORSupport& support, VisJSONValue& manifest,
                       const Settings& settings);
  HRESULT ExportCamera(const Cameras2D& cameras, const QORSupport& support, QORUnicodeString& manifest,
                       const Settings& settings);
  HRESULT ExportCamera(const Cameras3D& cameras, const QORSupport& support, VisJSONValue& manifest,
                       const Settings& settings);
  HRESULT ExportCamera(const Cameras3D& cameras, const QORSupport& support, QORUnicodeString& manifest,
                       const Settings& settings);
  HRESULT ExportCamera(const QORUnicodeString& path, const Cameras3D& cameras, const QORSupport& support,
                       const Settings& settings);
  HRESULT ExportLight(const QORUnicodeString& path, const std::vector<QORRep*>& lights,
                      const Settings& settings);
  HRESULT ExportLight(const std::vector<QORRep*>& lights, VisJSONValue& manifest, const Settings& settings);
  HRESULT ExportLight(const std::vector<QORRep*>& lights, QORUnicodeString& manifest,
                      const Settings& settings);
  HRESULT ExportMaterial(const QORUnicodeString& path, QORMaterialApplication* application,
                         const Settings& settings);
  HRESULT ExportMaterials(const std::vector<QORMaterialApplication*>& applications,
                          QORUnicodeString& manifest, Buffers& blocks, const Settings& settings);
  // These two append their blocks, as ExportAmbiance does.
  HRESULT ExportTexture(const std::vector<IVisTexturePtr>& textures, QORUnicodeString& manifest,
                        Buffers& blocks, const Settings& settings);
  HRESULT ExportTexture(const std::vector<QORPixelImage*>& images, QORUnicodeString& manifest,
                        Buffers& blocks, const Settings& settings);

 private:
  QORIStrovHandler* _observer = nullptr;
};

// The name under which older hosts know the exports of scenes.
using QORPrivateExportToStrov = QORExportToStrov;
