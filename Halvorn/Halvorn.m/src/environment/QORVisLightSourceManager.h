#pragma once

#include <vector>

#include "System/QORExport.h"

class QOR3DLightSourceRep;
class QOR3DViewpoint;
class QORSupport;

// Knows all light sources of the process, so that those of a view are found without a walk over its scene.
// It exists while any light source does. Like the scene graph, it belongs to one thread.
class QOR_EXPORT QORVisLightSourceManager {
 public:
  QORVisLightSourceManager(const QORVisLightSourceManager&) = delete;
  QORVisLightSourceManager& operator=(const QORVisLightSourceManager&) = delete;

  // Users announce themselves; the last to leave takes the manager along.
  static void Instanciate();
  static void Release();
  static QORVisLightSourceManager* Get() { return s_Manager; }

  // Null beyond the last one.
  QOR3DLightSourceRep* GetLight(unsigned index) const;
  // Append the lights that are shown.
  void GetLightList(QOR3DViewpoint& viewpoint, std::vector<QOR3DLightSourceRep*>& lights) const;
  void GetLightFromMain3DViewpoint(const QORSupport& support,
                                   std::vector<QOR3DLightSourceRep*>& lights) const;

 private:
  friend class QOR3DLightSourceRep;

  QORVisLightSourceManager() = default;
  ~QORVisLightSourceManager() = default;

  void Add(QOR3DLightSourceRep* light) { _lights.push_back(light); }
  void Remove(QOR3DLightSourceRep* light) { std::erase(_lights, light); }

  static QORVisLightSourceManager* s_Manager;
  static unsigned s_Ref;

  std::vector<QOR3DLightSourceRep*> _lights;
};
