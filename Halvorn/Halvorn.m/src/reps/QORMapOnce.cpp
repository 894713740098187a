#include "reps/QORMapOnce.h"

#include <mutex>

#include "System/QORMutex.h"
#include "culling/QORCullingRender.h"
#include "materials/QORMaterialStack.h"
#include "reps/QOR3DRep.h"

static constinit QORMutex mappingMutex;
// An operator may draw, pick or measure what it maps.
static constinit thread_local bool isMapping = false;

// All below a bag are looked at as well, whenever somebody comes to them.
void QORMapOnce(QORRep& rep, const QORMaterialStackEntry& material) {
  if (isMapping) return;
  // To frames and to those who observe the scene it is an edit, which they hear of. Without operators nothing
  // changes.
  std::unique_lock culling(QORCullingRender::GetCullingMutex(), std::defer_lock);
  if (QORMappingOperator::IsInUse()) culling.lock();
  const std::lock_guard lock(mappingMutex);
  if (rep.GetIsValidTC()) return;
  if (auto* const part = QORSysDynamicCast<QOR3DRep>(&rep)) {
    const struct Mapping {  // ends also when there is no memory
      Mapping() { isMapping = true; }
      ~Mapping() { isMapping = false; }
    } under;
    part->MapForFrame(material.FindMappingOperator(), material.layer, material.inheritance,
                      material.FindMappedSet());
    const list<QORRep>* const children = rep.GetChildren();
    for (int i = 0; QORRep* const child = children ? (*children)[i] : nullptr; ++i)
      if (auto* const below = QORSysDynamicCast<QOR3DRep>(child)) part->CheckTextureCoordinatesOf(*below);
  }
  rep.SetIsValidTC(1);
}

void QORMapUnlessDone(QORRep& rep) {
  if (!rep.GetIsValidTC()) QORMapOnce(rep, QORMaterialStackEntry());
}
