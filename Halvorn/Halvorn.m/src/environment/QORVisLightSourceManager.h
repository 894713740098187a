#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <mutex>
#include <vector>

#include "System/QORExport.h"

class QOR3DLightSourceRep;
class QOR3DViewpoint;
class QORSupport;
namespace VKL {
template <class T>
class vTMatrix44;
}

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
  // Append the lights that are shown, each once, and where the first way to it places it.
  using Placements = std::vector<VKL::vTMatrix44<double>>;
  void GetLightList(QOR3DViewpoint& viewpoint, std::vector<QOR3DLightSourceRep*>& lights,
                    Placements* placements = nullptr) const;
  void GetLightFromMain3DViewpoint(const QORSupport& support, std::vector<QOR3DLightSourceRep*>& lights,
                                   Placements* placements = nullptr) const;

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
  // Where GetLight was last, so that a loop over it is linear.
  mutable Lights::const_iterator _cursor;
  mutable size_t _cursorIndex = SIZE_MAX;
};
