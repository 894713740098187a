/*
 * Counts and fetches a rep's primitives by position. The constructor picks one of two sources, a
 * geometry reader or the rep's own GetGeomElement, and both methods follow that choice.
 */
#include "scenegraph/QORSGPrimitiveList.h"

#include <climits>

#include "base/QORVizMetaClass.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/QORMadePrimitives.h"
#include "reps/QOR3DCustomRep.h"
#include "surfacic/QOR3DGeomRep.h"

QORSGPrimitiveList::QORSGPrimitiveList(QORRep& rep) : _rep(rep) {
  auto* const shape = QORSysDynamicCast<QOR3DRep>(&rep);
  // Custom and geometric reps are excepted although they are 3D: GetGeomElement numbers theirs.
  if (shape && !QORSysDynamicCast<QOR3DCustomRep>(&rep) && !QORSysDynamicCast<QOR3DGeomRep>(&rep))
    _geometry.emplace(*shape);
}

unsigned QORSGPrimitiveList::GetCount() const {
  if (_geometry) return static_cast<unsigned>(_geometry->GetCount());
  // Counting stops at the first null, so elements must stand without gaps.
  int count = 0;
  while (_rep.GetGeomElement(count)) ++count;
  return static_cast<unsigned>(count);
}

QORHolder<QORGraphicPrimitive> QORSGPrimitiveList::Get(unsigned position) const {
  if (position > INT_MAX) return nullptr;
  QORHolder<QORGraphicPrimitive> gp = _geometry ? _geometry->GetPrimitive(position)
                                                : QORHold(_rep.GetGeomElement(static_cast<int>(position)));
  if (gp && !QORIsReadable(*gp))
    if (auto shown = QORListShown(*gp); !shown.empty()) gp = std::move(shown[0]);
  // Faces and whatever is no bounding primitive go out as they are.
  if (!gp || gp->IsAKindOf(QORVizMetaFace) || !gp->IsAKindOf(QORVizMetaBounding)) return gp;
  // The identity matrix moves nothing; the call only serves to get a face. Where none can be made,
  // the primitive itself is answered.
  QORHolder<QORGraphicPrimitive> face = QORMakeMoved(*gp, QOR4x4Matrix());
  return face ? std::move(face) : std::move(gp);
}
