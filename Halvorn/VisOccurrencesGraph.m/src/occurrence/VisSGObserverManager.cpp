/*
 * Maps a root rep to the observer that follows it, in one table behind a mutex. For a viewpoint
 * the search starts at its bag and steps down through single children until a registered rep turns
 * up. The table holds plain pointers, so an observer's entries must go before it does.
 */
#include "occurrence/VisSGObserverManager.h"

#include <map>
#include <mutex>

#include "occurrence/VisSGOccurrenceObserver.h"
#include "reps/QOR3DBagRep.h"
#include "twod/QOR2DBagRep.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Windows look for theirs on different threads.
struct Registry {
  static Registry& Get() {
    // The table is never destroyed, so an observer that ends during static destruction can still
    // take itself out.
    static auto& registry = *new Registry;
    return registry;
  }

  std::mutex mutex;
  std::map<const QORRep*, VisSGOccurrenceObserver*> observers;
};

}  // namespace

HRESULT VisSGObserverManager::RegisterObserver(const QORRep* rootRep, VisSGOccurrenceObserver* observer) {
  Registry& registry = Registry::Get();
  const std::lock_guard lock(registry.mutex);
  // An existing entry stays as it is: a second observer for the same rep gets E_FAIL.
  return registry.observers.try_emplace(rootRep, observer).second ? S_OK : E_FAIL;
}

HRESULT VisSGObserverManager::GetObserver(const QORRep* rootRep, VisSGOccurrenceObserver*& observer) {
  Registry& registry = Registry::Get();
  // The lock covers the lookup alone; the caller must see to it that the observer lives while it
  // is used.
  const std::lock_guard lock(registry.mutex);
  const auto found = registry.observers.find(rootRep);
  // Written on failure too, so the caller finds null and not an old value.
  observer = found == registry.observers.end() ? nullptr : found->second;
  return observer ? S_OK : E_FAIL;
}

HRESULT VisSGObserverManager::UnregisterObserver(const QORRep* rootRep) {
  Registry& registry = Registry::Get();
  const std::lock_guard lock(registry.mutex);
  return registry.observers.erase(rootRep) ? S_OK : E_FAIL;
}

void VisSGObserverManager::Forget(const VisSGOccurrenceObserver* observer) {
  Registry& registry = Registry::Get();
  const std::lock_guard lock(registry.mutex);
  // Searches by observer, since the same one may be entered under several reps.
  std::erase_if(registry.observers, [=](const auto& entry) { return entry.second == observer; });
}

VisSGOccurrenceObserver* VisSGObserverManager::GetObserver(QORViewpoint& viewpoint) {
  QORRep* bag = viewpoint.Is3D() ? static_cast<QORRep*>(static_cast<QOR3DViewpoint&>(viewpoint).GetBag())
                                 : static_cast<QOR2DViewpoint&>(viewpoint).GetBag();
  VisSGOccurrenceObserver* observer = nullptr;
  // The bag of a clone has that of its original as its only child.
  while (bag && FAILED(GetObserver(bag, observer))) {
    const list<QORRep>* const children = bag->GetChildren();
    // A bag without children, or with two or more, ends the search, and the last failed lookup has
    // left the observer null.
    bag = children && children->Size() == 1 ? (*children)[0] : nullptr;
  }
  return observer;
}

void GetViewpointObserverStats(QORViewpoint* viewpoint, uint64_t stats[4]) {
  // Filled first, so that the early return leaves zeros.
  std::fill_n(stats, 4, 0);
  const VisSGOccurrenceObserver* const observer =
      viewpoint ? VisSGObserverManager::GetObserver(*viewpoint) : nullptr;
  if (!observer) return;
  std::ranges::copy(std::array{observer->GetNbNodes(), observer->GetObserverSize(), observer->GetPoolsSize(),
                               observer->GetHookSize()},
                    stats);
}
