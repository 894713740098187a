#pragma once

#include <cstdint>
#include <vector>

#include "System/QORHandler.h"
#include "exchange/QORIStrovHandler.h"

class QOR2DViewpoint;
class QOR3DLightSourceRep;
class QOR3DViewpoint;
class QORMaterialApplication;
class QORRep;
class QORStrovTemplate;
class QORVisAmbiance;
class QORVisPostEffects;
class VisJSONValue;

// Opens exchange packages, and loads single items from manifests. False means that there was no manifest to
// read, or that a block that it names is damaged, or lies behind the end of a file that is cut short; a
// report tells. What is wrong inside a manifest is printed and left out, and so is what needs a block that
// isn't there. All that is handed out is the caller's.
class QOR_EXPORT QORStrovReader {
 public:
  using Buffers = std::vector<QORStrovBinaryBuffer>;

  QORStrovReader();
  QORStrovReader(const char* path, QORRep*& root);
  ~QORStrovReader();

  // The handler stays the caller's. Any handler deregisters the registered one.
  bool RegisterCallBack(QORIStrovHandler& handler) { return _observer = &handler, true; }
  bool DeregisterCallBack(QORIStrovHandler&) { return _observer = nullptr, true; }
  QORIStrovHandler* GetObserver() const { return _observer; }

  // A zip package or a stream file, a stream in memory, or the entries of a package. What stands in several
  // places of a scene with one look is one rep there, too; each other look has a rep of its own.
  bool Open(const char* path, QORRep*& root);
  bool Open(const char* stream, uint64_t size, QORRep*& root);
  bool Open(const QORUnicodeString* names, const char* const* entries, const uint64_t* sizes, uint32_t count,
            QORRep*& root);
  // The same with the surroundings and the camera, which come with a reference, or null when the package has
  // none. After a failure the caller's own come back, with one more reference.
  bool Open(const char* path, QORRep*& root, QORVisAmbiance*& ambiance, QOR3DViewpoint*& viewpoint);
  bool Open(const char* stream, uint64_t size, QORRep*& root, QORVisAmbiance*& ambiance,
            QOR3DViewpoint*& viewpoint);
  bool Open(const QORUnicodeString* names, const char* const* entries, const uint64_t* sizes, uint32_t count,
            QORRep*& root, QORVisAmbiance*& ambiance, QOR3DViewpoint*& viewpoint);
  // The effects are left alone when the package has none.
  bool Open(const char* path, QORRep*& root, QORVisAmbiance*& ambiance, QOR3DViewpoint*& viewpoint,
            QORVisPostEffects*& effects);

  // Each appends. A path is that of a zip package.
  bool LoadCamera(std::vector<QOR2DViewpoint*>& viewpoints, const QORUnicodeString& manifest);
  bool LoadCamera(std::vector<QOR2DViewpoint*>& viewpoints, const VisJSONValue& manifest);
  bool LoadCamera(std::vector<QOR3DViewpoint*>& viewpoints, const QORUnicodeString& manifest);
  bool LoadCamera(std::vector<QOR3DViewpoint*>& viewpoints, const VisJSONValue& manifest);
  bool LoadCamera(const char* path, std::vector<QOR3DViewpoint*>& viewpoints);
  bool LoadLight(std::vector<QOR3DLightSourceRep*>& lights, const QORUnicodeString& manifest);
  bool LoadLight(std::vector<QOR3DLightSourceRep*>& lights, const VisJSONValue& manifest);
  bool LoadLight(const char* path, std::vector<QOR3DLightSourceRep*>& lights);
  bool LoadMaterials(std::vector<QORMaterialApplication*>& applications, const QORUnicodeString& manifest,
                     const Buffers& buffers);
  bool LoadTexture(std::vector<IVisTexturePtr>& textures, const QORUnicodeString& manifest,
                   const Buffers& buffers);

 protected:
  void SetAmbiance(QORVisAmbiance* ambiance);
  void SetViewpoint(QOR3DViewpoint* viewpoint);
  // A stream file.
  bool OpenC(const char* path, QORRep*& root);

 private:
  bool ReadScene(auto&& read, QORRep*& root);
  bool WithOutputs(auto&& open, QORVisAmbiance*& ambiance, QOR3DViewpoint*& viewpoint);

  QORHandler<QORVisAmbiance> _ambiance;
  QORHandler<QOR3DViewpoint> _viewpoint;
  QORHandler<QORVisPostEffects> _postEffects;
  QORIStrovHandler* _observer = nullptr;
};
