// The short way of most of a scene into the box.

#include <utility>

#include "bounds/QOR3DBoundingBoxRender.h"
#include "graph/QORBagNesting.h"
#include "graph/QORSupportTypes.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QORFetchAhead.h"
#include "reps/QORPlainReps.h"

// Adds simple reps to the box directly, without their own Draw. DrawPlainReps gives each rep to
// DrawPlain and falls back on Draw when that returns false, while bags lead back to DrawPlainReps
// through DrawPlainBag. TakesPlainReps permits this only without filters and for this exact class,
// because a derived render could override what is skipped here.
bool QOR3DBoundingBoxRender::TakesPlainReps() const {
  return QORIsExactly<QOR3DBoundingBoxRender>(*this) && !_options.filtersApply && _showSpace &&
         ViewMode(QORViewFaces);
}

void QOR3DBoundingBoxRender::DrawPlainReps(const list<QORRep>& reps) {
  for (int i = 0; i < reps.Size(); ++i) {
    QORFetchAhead(reps, i);
    QORRep* const rep = reps[i];
    if (rep && !DrawPlain(*rep)) rep->Draw(*this, 0);
  }
}

// False for a rep that has to be drawn in the usual way.
bool QOR3DBoundingBoxRender::DrawPlain(QORRep& rep) {
  const bool isBag = QORIsExactly<QOR3DBagRep>(rep);
  if (!isBag && !QORIsExactly<QOR3DCustomRep>(rep)) return false;
  if (!QORIsPlain(static_cast<QOR3DRep&>(rep))) return false;
  const QOR3DRep& part = static_cast<const QOR3DRep&>(rep);
  if (isBag) {
    if (IsDrawable({}, part.GetBoundingElement(), -1)) DrawPlainBag(static_cast<QOR3DBagRep&>(rep));
    return true;
  }
  const std::span<const QORGPSlot> slots = static_cast<const QOR3DCustomRep&>(part).GetSlots();
  // All slots are checked before the first face is drawn: false sends the rep to its usual Draw,
  // which would repeat faces already added.
  for (const QORGPSlot& slot : slots) {
    if (slot.attributes.GetShowMode() || !QORIsExactly<QOR3DFaceGP>(*slot.gp)) return false;
  }
  if (!IsDrawable({}, part.GetBoundingElement(), -1)) return true;
  for (const QORGPSlot& slot : slots) Draw3DFace(static_cast<QOR3DFaceGP&>(*slot.gp));
  return true;
}

void QOR3DBoundingBoxRender::DrawPlainBag(QOR3DBagRep& bag) {
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  QOR4x4Matrix* const matrix = bag.GetMatrix();
  // An identity needs no push, and the same flag decides on the pop, so the two stay paired.
  const bool isMoved = matrix && !matrix->IsIdentity();
  if (isMoved) PushMatrix(*matrix);
  DrawPlainReps(*bag.QOR3DBagRep::GetChildren());
  if (isMoved) PopMatrix(this);
}
