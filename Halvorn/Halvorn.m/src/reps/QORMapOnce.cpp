#include "reps/QORMapOnce.h"

#include <mutex>
#include <utility>

#include "System/QORMutex.h"
#include "materials/QORMaterialStack.h"
#include "render/QORRender.h"
#include "reps/QOR3DRep.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

static constinit QORMutex mappingMutex;
// An operator may measure what it maps.
static constinit thread_local bool isMapping = false;

// All below a bag are looked at as well, whenever somebody comes to them.
void QORMapOnce(QORRep& rep, const QORMaterialStackEntry& material) {
  const std::lock_guard lock(mappingMutex);
  if (rep.GetIsValidTC()) return;
  if (auto* const part = QORSysDynamicCast<QOR3DRep>(&rep)) {
    const struct Mapping {  // ends also when there is no memory
      ~Mapping() { isMapping = outer; }
      const bool outer;
    } under{std::exchange(isMapping, true)};
    part->MapForFrame(material.FindMappingOperator(), material.layer, material.inheritance,
                      material.FindMappedSet());
    const list<QORRep>* const children = rep.GetChildren();
    for (int i = 0; QORRep* const child = children ? (*children)[i] : nullptr; ++i)
      if (auto* const below = QORSysDynamicCast<QOR3DRep>(child)) part->CheckTextureCoordinatesOf(*below);
  }
  rep.SetIsValidTC(1);
}

void QORMapUnlessDone(QORRep& rep, const QORRender& render) {
  if (isMapping || rep.GetIsValidTC()) return;
  // Only frames know where the default material shows.
  const QORSupport* const support = render.GetSupport();
  const VisMaterialApplication* const byDefault =
      support ? support->GetLetter().GetDefaultMaterialApplication() : nullptr;
  if (!byDefault || !byDefault->FindMappingOperator()) QORMapOnce(rep, QORMaterialStackEntry());
}
