// The short way of most of a scene into a selection.

#include "graph/QORBagNesting.h"
#include "picking/QORPickingInsidePolygonRender.h"
#include "picking/QORPickingNoInsideRender.h"
#include "picking/QORPickingNoOutsideRender.h"
#include "picking/QORPickingOutsideRender.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLineRep.h"
#include "reps/QORFetchAhead.h"
#include "reps/QORPlainReps.h"

// Compares exact classes, since a class derived from one of these may override steps that the
// short way leaves out. While a leaf is under visit the short way is closed as well.
bool QORPickingSelectionRender::SelectsPlainReps() const {
  const bool isUsual =
      QORIsExactly<QORPickingInsideRender>(*this) || QORIsExactly<QORPickingInsidePolygonRender>(*this) ||
      QORIsExactly<QORPickingNoInsideRender>(*this) || QORIsExactly<QORPickingNoOutsideRender>(*this) ||
      QORIsExactly<QORPickingOutsideRender>(*this);
  return isUsual && !_leaf && !MayCut() && _modelCulling == 0 && TakesPlainReps();
}

// Returns the index of the next rep the caller still has to draw. Reps that SelectPlain has dealt
// with are passed over, and a null entry ends the search with its index.
int QORPickingSelectionRender::FindNextInReach(const list<QORRep>& reps, int first) {
  const bool selectsPlainReps = SelectsPlainReps();
  for (int i = first;; ++i) {
    i = QORPickingRender::FindNextInReach(reps, i);
    if (!selectsPlainReps || !reps[i]) return i;
    QORFetchAhead(reps, i);
    if (!SelectPlain(*reps[i], 0)) return i;
  }
}

// False for a rep that has to be visited in the usual way. The places are those of all that lies around it, 0
// when they differ.
bool QORPickingSelectionRender::SelectPlain(QORRep& rep, unsigned places) {
  const bool isBag = QORIsExactly<QOR3DBagRep>(rep), isPart = QORIsExactly<QOR3DCustomRep>(rep);
  if (!isBag && !isPart && !QORIsExactly<QOR3DLineRep>(rep)) return false;
  QOR3DRep& part = static_cast<QOR3DRep&>(rep);
  if (!QORIsPlain(part) || part.QOR3DRep::GetRepPickMode(~0)) return false;
  // True means dealt with, not selected: a refused rep is passed over together with its children.
  if (IsRefused(part.GetRepGAS())) return true;
  if (!places) places = PlaceSphere(std::as_const(part).GetBoundingElement());
  // Only one clear place will do. Inside | Outside gives 3, which equals neither, so such a rep
  // gets the usual visit.
  if (places != Inside && places != Outside) return false;
  if (places != _verdict.wanted) return true;
  Accept(part.GetRepGAS(), rep);
  if (!isBag && !TrustsBounds() && !(isPart && ShowsFace(static_cast<QOR3DCustomRep&>(part)))) return false;
  if (isBag)
    SelectPlainIn(static_cast<QOR3DBagRep&>(part), places);
  else
    Record(rep);
  return true;
}

// Children take over the place of the bag, so their own bounds need no test. Those that
// SelectPlain turns down are drawn in full, which needs the matrix and the reference pushed here;
// both are popped in reverse order.
void QORPickingSelectionRender::SelectPlainIn(QOR3DBagRep& bag, unsigned places) {
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  QOR4x4Matrix* const matrix = bag.GetMatrix();
  const bool isMoved = matrix && !matrix->IsIdentity();
  if (isMoved) PushMatrix(*matrix);
  PushReference();
  const list<QORRep>& children = *bag.QOR3DBagRep::GetChildren();
  for (int i = 0; i < children.Size(); ++i) {
    QORFetchAhead(children, i);
    QORRep* const child = children[i];
    if (child && !SelectPlain(*child, places)) child->Draw(*this, 0);
  }
  PopReference();
  if (isMoved) PopMatrix(this);
}

// Of a part that lies inside by its bounds. Parts that show something else first are left to the usual visit.
bool QORPickingSelectionRender::ShowsFace(const QOR3DCustomRep& part) {
  _leaf = &part;
  _isLeafInside = true;
  _places = 0;
  for (size_t i = 0; i < part.GetSlots().size() && ViewMode(QORViewFaces | QORViewEdges) && !IsDecided();
       ++i) {
    const QORGraphicAttributeSet attributes = part.GetSlots()[i].attributes;
    QORGraphicPrimitive& gp = *part.GetSlots()[i].gp;
    const bool isShown = !attributes.GetShowMode() && !IsRefused(attributes);
    if (!isShown) continue;
    if (!QORIsExactly<QOR3DFaceGP>(gp)) break;
    SetCurrentAttribute(attributes, 1);
    gp.Draw(*this);
  }
  // Has to be null again, or SelectsPlainReps would refuse the short way from here on.
  _leaf = nullptr;
  return IsSelected();
}
