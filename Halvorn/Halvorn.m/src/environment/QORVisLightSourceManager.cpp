#include "environment/QORVisLightSourceManager.h"

#include <utility>

#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

constinit QORVisLightSourceManager* QORVisLightSourceManager::s_Manager = nullptr;
constinit unsigned QORVisLightSourceManager::s_Ref = 0;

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
  if (s_Ref++ == 0) s_Manager = new QORVisLightSourceManager;
}

void QORVisLightSourceManager::Release() {
  if (s_Ref > 0 && --s_Ref == 0) delete std::exchange(s_Manager, nullptr);
}

QOR3DLightSourceRep* QORVisLightSourceManager::GetLight(unsigned index) const {
  return index < _lights.size() ? _lights[index] : nullptr;
}

void QORVisLightSourceManager::GetLightList(QOR3DViewpoint& viewpoint,
                                            std::vector<QOR3DLightSourceRep*>& lights) const {
  for (QOR3DLightSourceRep* const light : _lights) {
    if (IsShown(viewpoint, *light, viewpoint.IsShowSpace())) lights.push_back(light);
  }
}

void QORVisLightSourceManager::GetLightFromMain3DViewpoint(const QORSupport& support,
                                                           std::vector<QOR3DLightSourceRep*>& lights) const {
  for (QORViewpoint* const viewpoint : support.GetListOfViewpoint()) {
    if (QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(viewpoint)) return GetLightList(*main, lights);
  }
}
