// Whether a rep takes part in a traversal.
#include "render/QORRepRender.h"
#include "rep/QORRep.h"
#include "rep/QORRepPath.h"

namespace {

bool HighlightsHidden(const QORRender& render) {
  return render.IsHighlightOnHiddenObj() || render.IsPreHighlightOnHiddenObj();
}

// Annotation filters may show hidden reps, to the renders that look at reps one by one.
bool ShowsByAnnotation(const QORRender& render) {
  // The kind is tested first because the cast to QORRepRender is valid only after it.
  return render.IsAKindOf("QORRepRender") && static_cast<const QORRepRender&>(render).GetNumAF() != 0 &&
         (render.IsACullingRender() || render.IsAPickingRender() || render.IsA3DBoundingBoxRender());
}

bool TakesPart(const QORRep& rep, const QORRender& render) {
  const bool hidden = rep.GetRepGAS().GetShowMode();
  if (rep.IsShowFree() || render.IsShowSpace()) {
    return !hidden || HighlightsHidden(render) || ShowsByAnnotation(render);
  }
  // Outside the show space the test turns round: a hidden rep takes part, a shown one only if the
  // render is inside something hidden or highlights hidden objects.
  return hidden || render.IsInsideHidden() || HighlightsHidden(render);
}

}  // namespace

// A rep that is filtered or takes no part gets neither call. Otherwise EndDrawRepresentation
// follows with the same context, even when DrawRepresentation returns 0 and the shading is
// skipped.
void QORRep::Draw(QORRender& render, int inside) {
  if (IsFiltered() || !TakesPart(*this, render)) return;
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context)) DrawShading(render, inside);
  render.EndDrawRepresentation(*this, context);
}

HRESULT QORRep::BuildRepPath(const QORPathElement&, QORRepPath& path) {
  path.AddRep(*this, 0);
  return S_OK;
}

HRESULT QORRep::BuildHightlightLook(const QORPathElement& element, QORRepPath& path) {
  // The qualified call bypasses any override of BuildRepPath in a derived class.
  return QORRep::BuildRepPath(element, path);
}
