#include "occurrence/VisRaytraceabilityStatusHandler.h"

#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"

bool VisRaytraceabilityStatusHandler::CheckRepRaytraceabilityInCullingRenderContext(QORRep& rep,
                                                                                    const QORRender&) {
  const QORMetaClass* const meta = rep.GetMetaObject();
  return meta == QOR3DCustomRep::MetaObject() ||
         (rep.IsObservable() && meta->IsAKindOf(QOR3DBagRep::MetaObject()));
}
