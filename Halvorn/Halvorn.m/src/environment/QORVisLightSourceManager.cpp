#include "environment/QORVisLightSourceManager.h"

#include <iterator>

#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

constinit std::atomic<unsigned> QORVisLightSourceManager::s_Ref{0};

namespace {

// Whether some way leads from the rep up to the viewpoint on which it is shown.
bool IsShown(const QOR3DViewpoint& viewpoint, QORRep& rep, bool shownSoFar) {
  if (rep.IsHidden() && (rep.IsShowFree() || viewpoint.IsShowSpace())) return false;
  const bool shown = shownSoFar || rep.IsShowFree() || rep.IsHidden();
  if (&rep == viewpoint.GetBag() || &rep == viewpoint.GetBagDialog()) return shown;
  for (int i = 0; QORRep* const parent = rep.GetRepParents(i); ++i) {
    if (IsShown(viewpoint, *parent, shown)) return true;
  }
  return false;
}

}  // namespace

void QORVisLightSourceManager::Instanciate() {
  ++s_Ref;
}

void QORVisLightSourceManager::Release() {
  if (s_Ref > 0) --s_Ref;
}

// It is never destroyed: a frame may be asking it when another thread's last light goes.
QORVisLightSourceManager* QORVisLightSourceManager::Get() {
  static QORVisLightSourceManager* const s_Manager = new QORVisLightSourceManager;
  return s_Ref > 0 ? s_Manager : nullptr;
}

QORVisLightSourceManager::Lights::iterator QORVisLightSourceManager::Add(QOR3DLightSourceRep* light) {
  const std::lock_guard lock(_mutex);
  return _lights.insert(_lights.end(), light);
}

void QORVisLightSourceManager::Remove(Lights::iterator place) {
  const std::lock_guard lock(_mutex);
  _lights.erase(place);
}

QOR3DLightSourceRep* QORVisLightSourceManager::GetLight(unsigned index) const {
  const std::lock_guard lock(_mutex);
  return index < _lights.size() ? *std::next(_lights.begin(), index) : nullptr;
}

void QORVisLightSourceManager::GetLightList(QOR3DViewpoint& viewpoint,
                                            std::vector<QOR3DLightSourceRep*>& lights) const {
  const std::lock_guard lock(_mutex);
  for (QOR3DLightSourceRep* const light : _lights) {
    if (!light->IsBeingRead() && IsShown(viewpoint, *light, viewpoint.IsShowSpace())) lights.push_back(light);
  }
}

void QORVisLightSourceManager::GetLightFromMain3DViewpoint(const QORSupport& support,
                                                           std::vector<QOR3DLightSourceRep*>& lights) const {
  for (QORViewpoint* const viewpoint : support.GetListOfViewpoint()) {
    if (QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(viewpoint)) return GetLightList(*main, lights);
  }
}
