#pragma once

#include <cstdint>
#include <vector>

#include "System/QORExport.h"

class QORVisSceneImpl;

struct QORVisMapUsage {
  enum Type : int32_t { eLightMap = 0 };
};

// What a displayed scene graph holds beside its geometry: actors, cameras, lights, ambiances and maps. Each
// kind has identifiers of its own; 0 stands for none. Visual transactions edit it.
class QOR_EXPORT QORVisScene {
 public:
  QORVisScene(const QORVisScene&) = delete;
  QORVisScene& operator=(const QORVisScene&) = delete;

  uint32_t GetActiveCameraID() const;
  uint32_t GetActiveAmbianceID() const;
  // In rising order.
  std::vector<uint32_t> GetActorIDs() const;
  std::vector<uint32_t> GetCameraIDs() const;
  std::vector<uint32_t> GetLightIDs() const;
  std::vector<uint32_t> GetAmbianceIDs() const;
  std::vector<uint32_t> GetMapIDs() const;

  QORVisSceneImpl* GetImpl() const { return _impl; }

 private:
  friend class QORSceneGraphImpl;

  QORVisScene();
  ~QORVisScene();

  QORVisSceneImpl* const _impl;
};
