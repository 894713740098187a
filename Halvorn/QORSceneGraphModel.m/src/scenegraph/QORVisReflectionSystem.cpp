/*
 * Tells callbacks what happens to a reflection system, and keeps the probes and the map size of a
 * manual one. The scene sets itself through _SetScene, and Destroy refuses while it is set. Each
 * probe in the list stands for one reference, taken in InsertProbe and given back in RemoveProbe.
 */
#include "scenegraph/QORVisReflectionSystem.h"

#include <bit>
#include <new>

#include "scenegraph/QORVisReflectionProbe.h"

// A system still in a scene fires eDetached first, then eDestroyed. The derived part is gone by
// now, so GetType answers eUnknown to listeners.
QORVisReflectionSystem::~QORVisReflectionSystem() {
  _SetScene(nullptr);
  Fire(eDestroyed);
}

bool QORVisReflectionSystem::Destroy(QORVisReflectionSystem* system) {
  if (!system || system->IsInScene()) return false;
  delete system;
  return true;
}

void QORVisReflectionSystem::Fire(EEvent event, const void* data) const {
  _callbacks.Send(&CallbackItf::OnReflectionSystemEvent, this, event, data);
}

void QORVisReflectionSystem::_SetScene(QORVisSceneImpl* scene) {
  if (scene == _scene) return;
  if (_scene) Fire(eDetached, _scene);
  _scene = scene;
  if (scene) Fire(eAttached, scene);
}

QORVisManualReflectionSystem* QORVisManualReflectionSystem::Create(unsigned mapsSize) {
  // 512 passes; 500 and 0 don't.
  return std::has_single_bit(mapsSize) ? new (std::nothrow) QORVisManualReflectionSystem(mapsSize) : nullptr;
}

QORVisManualReflectionSystem::~QORVisManualReflectionSystem() {
  while (!_probes.empty()) RemoveProbe(_probes.front());
}

bool QORVisManualReflectionSystem::SetMapsSize(unsigned size) {
  if (!std::has_single_bit(size)) return false;
  if (std::exchange(_mapsSize, size) != size) Fire(eMapsSizeChanged);
  return true;
}

bool QORVisManualReflectionSystem::InsertProbe(QORVisReflectionProbe* probe) {
  if (!probe || probe->GetPriority() >= kMaxPriority || std::ranges::count(_probes, probe)) return false;
  _probes.push_back(probe);
  probe->AddRef();
  Fire(eProbeInserted, probe);
  return true;
}

bool QORVisManualReflectionSystem::RemoveProbe(QORVisReflectionProbe* probe) {
  if (!std::ranges::count(_probes, probe)) return false;
  Fire(eProbeRemoved, probe);
  // A callback may have removed the probe already. Then nothing is erased, and the reference isn't
  // given back twice.
  if (std::erase(_probes, probe)) probe->Release();
  return true;
}

QORVisReflectionProbe* QORVisManualReflectionSystem::GetProbe(unsigned index) const {
  return index < _probes.size() ? QORHold(_probes[index]).release() : nullptr;
}
