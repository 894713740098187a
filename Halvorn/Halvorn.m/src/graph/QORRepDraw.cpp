// Whether a rep takes part in a traversal.
#include "graph/QORInsideHidden.h"
#include "graph/QORRep.h"
#include "graph/QORRepPath.h"
#include "render/QORRepRender.h"
#include "reps/QORMapOnce.h"

bool QORRep::HighlightsHidden(const QORRender& render) {
  return render.IsHighlightOnHiddenObj() || render.IsPreHighlightOnHiddenObj() ||
         (render.IsTraverseDrawPath() && ShowsHiddenByAnnotation(render));  // it has been hit before
}

// The kind is tested first because the cast to QORRepRender is valid for such renders alone.
bool QORRep::ShowsHiddenByAnnotation(const QORRender& render) {
  return render.GetMetaObject()->IsAKindOf(QORRepRender::MetaObject()) &&
         static_cast<const QORRepRender&>(render).GetNumAF() != 0 &&
         (render.IsACullingRender() || render.IsAPickingRender() || render.IsA3DBoundingBoxRender());
}

QORContent QORRep::GetContentFor(const QORRender& render) {
  const bool seesHidden =
      !render.IsShowSpace() || HighlightsHidden(render) || ShowsHiddenByAnnotation(render);
  return seesHidden ? QORContent::Whole : QORContent::Shown;
}

// The annotation rule counts for a rep that is show-free or a render of the show space;
// highlighting of hidden objects counts without that condition.
bool QORRep::TakesPart(const QORRender& render) const {
  const bool followsVisible = IsShowFree() || render.IsShowSpace();
  return QORIsInDrawnSpace(_attributes, render) || HighlightsHidden(render) ||
         (followsVisible && ShowsHiddenByAnnotation(render));
}

static void Visit(QORRep& rep, QORRender& render, int inside) {
  void* context = nullptr;
  if (render.DrawRepresentation(rep, inside, context)) {
    QORMapBeforeReading(rep);
    rep.DrawShading(render, inside);
  }
  // Runs even if DrawRepresentation declined, and gets back the context which that call may have
  // set.
  render.EndDrawRepresentation(rep, context);
}

void QORRep::Draw(QORRender& render, int inside) {
  if (IsFiltered() || !TakesPart(render)) return;
  // Lives until the visit is over, so whatever is drawn within it falls under the mark.
  const QORInsideHidden marker(render, _attributes.GetShowMode() && !render.IsShowSpace());
  Visit(*this, render, inside);
}

void QORRep::DrawBag(QORRender& render, int inside) {
  if (IsFiltered()) return;
  const bool hidden = _attributes.GetShowMode();
  // Unlike Draw, lets a visible bag through whatever space is drawn, and does not ask
  // HighlightsHidden for a hidden one.
  if (hidden && !QORIsInDrawnSpace(_attributes, render) && !ShowsHiddenByAnnotation(render)) return;
  const QORInsideHidden marker(render, hidden && !render.IsShowSpace());
  Visit(*this, render, inside);
}

HRESULT QORRep::BuildRepPath(const QORPathElement&, QORRepPath& path) {
  path.AddRep(*this, 0);
  return S_OK;
}

HRESULT QORRep::BuildHightlightLook(const QORPathElement& element, QORRepPath& path) {
  // The qualified name calls this class's version, even if a derived class overrides BuildRepPath.
  return QORRep::BuildRepPath(element, path);
}

// Highlight adds bit 1 and lowlight bit 4: a mode of 8 becomes 9 or 12. With both on, the result
// is 0 and the mode is lost.
int QORRep::GetPathInheritance() const {
  const int mode = static_cast<int>(GetInheritanceMode());
  const bool highlighted = _attributes.GetHighlightMode(), lowlighted = _attributes.GetLowlightMode();
  if (highlighted && lowlighted) return 0;
  return highlighted ? mode | 1 : lowlighted ? mode | 4 : mode;
}
