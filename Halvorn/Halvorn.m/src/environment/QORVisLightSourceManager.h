#pragma once

#include <atomic>
#include <list>
#include <mutex>
#include <vector>

#include "System/QORExport.h"

class QOR3DLightSourceRep;
class QOR3DViewpoint;
class QORSupport;

// Knows all light sources of the process, so that those of a view are found without a walk over its scene.
// It can be had while any light source exists. Lights may come and go on the threads that read files.
class QOR_EXPORT QORVisLightSourceManager {
 public:
  QORVisLightSourceManager(const QORVisLightSourceManager&) = delete;
  QORVisLightSourceManager& operator=(const QORVisLightSourceManager&) = delete;

  // Users announce themselves; Get answers null while there is none.
  static void Instanciate();
  static void Release();
  static QORVisLightSourceManager* Get();

  // Null beyond the last one.
  QOR3DLightSourceRep* GetLight(unsigned index) const;
  // Append the lights that are shown.
  void GetLightList(QOR3DViewpoint& viewpoint, std::vector<QOR3DLightSourceRep*>& lights) const;
  void GetLightFromMain3DViewpoint(const QORSupport& support,
                                   std::vector<QOR3DLightSourceRep*>& lights) const;

 private:
  friend class QOR3DLightSourceRep;

  QORVisLightSourceManager() = default;
  ~QORVisLightSourceManager() = delete;

  using Lights = std::list<QOR3DLightSourceRep*>;
  Lights::iterator Add(QOR3DLightSourceRep* light);
  void Remove(Lights::iterator place);

  static std::atomic<unsigned> s_Ref;

  mutable std::mutex _mutex;
  Lights _lights;
};
