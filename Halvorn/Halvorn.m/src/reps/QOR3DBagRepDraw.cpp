// How renders get through a bag to its children.
#include "Engine/VKLKernel.h"
#include "System/QORGetEnv.h"
#include "base/QORShuffle.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "composites/QORSGDrawOverride.h"
#include "culling/QORCullingRender.h"
#include "graph/QORBagNesting.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QORInsideHidden.h"
#include "primitives/QORGraphicPrimitive.h"
#include "render/QORRender.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QORFetchAhead.h"

namespace {

// The variable is looked up once, at the first call, and only its presence counts, not its value.
// Setting or removing it later changes nothing in a running process.
bool FiltersSketcherAxes() {
  static const bool filters = QORGetEnv("QORVisuSketcherAxisFilter") != nullptr;
  return filters;
}

}  // namespace

// An origin and two directions of constant size.
bool QOR3DBagRep::IsSketcherAxis() const {
  // The size test comes first because the loop below reads entries 0 to 2 without further checks.
  if (_children.Size() != 3 || !_children[0]->IsAKindOf("QOR3DPointRep")) return false;
  for (int i = 0; i < 3; ++i) {
    if (_children[i]->GetNamingContext() != 1) return false;
    if (i == 0) continue;
    if (!_children[i]->GetMetaObject()->IsAKindOf(QOR3DCustomRep::MetaObject())) return false;
    // The class test above is what allows this cast. A custom rep may hold no primitive, hence the
    // null test on the next line.
    const QORGraphicPrimitive* const arrow = static_cast<QOR3DCustomRep*>(_children[i])->GetGP(0);
    if (!arrow || !arrow->IsAKindOf("QOR3DFixedArrowGP")) return false;
  }
  return true;
}

int QOR3DBagRep::IsOkToDraw(QORRender& render, int inside) {
  // OkToDraw can rewrite the flag, but here that reaches only the local copy. A caller learns
  // whether the bag is drawn, not whether it lies wholly inside.
  return OkToDraw(render, &inside);
}

void QOR3DBagRep::FetchContent() const {
  if (_matrix) _matrix->Fetch();
  // A single child is fetched itself, otherwise the list is. DrawChildren calls this on its first
  // child before it visits any.
  if (_children.Size() == 1)
    QORFetch(_children[0]);
  else
    _children.Fetch();
}

void QOR3DBagRep::Draw(QORRender& render, int inside) {
  DrawBag(render, inside);
}

void QOR3DBagRep::DrawShading(QORRender& render, int inside) {
  // Two flags are needed: OkToDraw may change `wholeInside`, which then holds for the children,
  // while `inside` is what DrawChildren gives back to the render at the end.
  int wholeInside = inside;
  if (!OkToDraw(render, &wholeInside) || QORSGDrawShadingOverride(this, &render, wholeInside, nullptr))
    return;
  // With the filter on, axes are dropped if the view mode has none of QORViewAnyBits or if it has
  // QORViewWithoutAxes. The look at the children comes last, so other bags rarely pay for it.
  if (FiltersSketcherAxes() && (!render.ViewMode(QORViewAnyBits) || render.ViewMode(QORViewWithoutAxes)) &&
      IsSketcherAxis()) {
    return;
  }
  if (VKL::IsDrawOrderActivated() && render.GetMetaObject()->IsAKindOf(QORCullingRender::MetaObject())) {
    static_cast<QORCullingRender&>(render).SetDrawGeomIndex();
  }
  DrawChildren(render, inside, wholeInside);
}

void QOR3DBagRep::PushFilters(QORRender&) const {}

void QOR3DBagRep::PopFilters(QORRender&) const {}

// Calls `visit` with the render for the children, unless the render refuses the matrix.
void QOR3DBagRep::VisitInside(QORRender& render, auto&& visit) {
  // Lives until the visit is over, so bags nested in this one are visited while it still exists.
  // If it reports too much depth, the children are skipped and nothing was pushed yet.
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  const bool moved = IsMoved();
  // The matrix may lead to another render, so whatever concerns the children must go to `target`.
  // Null is a refusal, and leaving here is right because filters and reference come later.
  QORRender* const target = moved ? render.PushMatrix(*_matrix) : &render;
  if (!target) return;
  PushFilters(*target);
  target->PushReference();
  visit(*target);
  // Undone in the reverse order of the pushes. The matrix is popped from the outer render, which
  // is handed the target it gave out.
  target->PopReference();
  PopFilters(*target);
  if (moved) render.PopMatrix(target);
}

void QOR3DBagRep::DrawChildren(QORRender& render, int outerInside, int inside) {
  static QORShuffle shuffle("VisShuffleBagRepChildren");
  render.SetInside(inside);
  QORRep* const first = _children[0];
  if (first) first->FetchContent();
  VisitInside(render, [&](QORRender& target) {
    // Picking looks for a few reps among millions and needs no more than the bounds of the others. The
    // children of a bag are all 3D reps or, on a sheet in space, none is.
    if (target.IsAPickingRender() && !inside && !shuffle.IsOn() && first && first->IsA3DRep()) {
      // FindNextInReach gives the next index from `i` on. With five children of which 1 and 3 are
      // in reach, the loop draws 1, goes on from 2, draws 3, goes on from 4 and ends once the
      // result is at least 5.
      for (int i = 0; (i = target.FindNextInReach(_children, i)) < _children.Size(); ++i)
        if (QORRep* const child = _children[i]) child->Draw(target, inside);
      return;
    }
    // A host's own render may cull without being one of ours.
    if (target.IsACullingRender() && target.GetMetaObject()->IsAKindOf(QORCullingRender::MetaObject()) &&
        !shuffle.IsOn()) {
      QORCullingRender& recorder = static_cast<QORCullingRender&>(target);
      // This return leaves only the lambda. A recorder that doesn't take plain reps falls through
      // to the loop at the end, as does every render while the shuffle is on.
      if (recorder.TakesPlainReps()) return recorder.DrawPlainReps(_children, inside);
    }
    if (target.IsA3DBoundingBoxRender() && !shuffle.IsOn()) {
      QOR3DBoundingBoxRender& measure = static_cast<QOR3DBoundingBoxRender&>(target);
      if (measure.TakesPlainReps()) return measure.DrawPlainReps(_children);
    }
    shuffle.Visit(_children.Size(), [&](int i) {
      QORFetchAhead(_children, i);
      if (QORRep* const child = _children[i]) child->Draw(target, inside);
    });
  });
  // Reached on every way through, even if VisitInside skipped the children, so that the render
  // doesn't keep the flag of this bag for its siblings.
  render.SetInside(outerInside);
}

void QOR3DBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (IsFiltered() || QORSGDrawPathOverride(this, &render, inside, path)) return;
  if (IsHiddenFromPaths(render)) return;
  const QORInsideHidden marker(render, HidesChildrenOnPaths(render));
  // As in a frame: what the bag has its content look like also holds on a path.
  void* context = nullptr;
  // The end call below is made even if the content is refused, and must get the same `context`
  // that was filled here.
  if (render.DrawRepresentation(*this, inside, context)) DrawContentOnPath(render, inside, path);
  render.EndDrawRepresentation(*this, context);
}

bool QOR3DBagRep::IsHiddenFromPaths(const QORRender& render) const {
  // With show mode 0 both this and HidesChildrenOnPaths are false. With another mode the drawn
  // space decides: outside it the bag is skipped unless hidden things are highlighted, inside it
  // the bag is entered with the hidden marker set.
  return GetRepGAS().GetShowMode() && !QORIsInDrawnSpace(GetRepGAS(), render) && !HighlightsHidden(render);
}

bool QOR3DBagRep::HidesChildrenOnPaths(const QORRender& render) const {
  return GetRepGAS().GetShowMode() && QORIsInDrawnSpace(GetRepGAS(), render);
}

void QOR3DBagRep::DrawContentOnPath(QORRender& render, int inside, QORRepPath& path) {
  // Narrower than in DrawShading: a view mode without any of QORViewAnyBits doesn't drop the axes
  // here.
  if (FiltersSketcherAxes() && render.ViewMode(QORViewWithoutAxes) && IsSketcherAxis()) return;
  // OkToDraw may change `inside`, and the children get the changed value. It isn't asked at all
  // when the path is no longer intact.
  if (QORIsPathIntact(*this, path) && OkToDraw(render, &inside)) DrawChildrenOnPath(render, inside, path);
}

void QOR3DBagRep::DrawChildrenOnPath(QORRender& render, int inside, QORRepPath& path) {
  static QORShuffle shuffle("VisShuffleBagRepChildren");
  const QORGraphicAttributeSet& attributes = GetRepGAS();
  const int inheritance = GetPathInheritance();
  render.InheritAttributes(&attributes, inheritance);
  const auto drawChild = [&](QORRep* child) {
    if (!child || !render.IsDrawable(attributes, GetBoundsFor(render), *this, nullptr)) return;
    // Matrix and filters are pushed and popped anew for each child, whereas DrawChildren does so
    // once for all of them.
    VisitInside(render, [&](QORRender& target) { QORDrawOnPath(*child, target, inside, path); });
  };
  // A path that goes on below this bag narrows the drawing to one child; without a next child all
  // of them are drawn.
  if (QORRep* const next = QORFollowPath(*this, path)) {
    drawChild(next);
  } else {
    shuffle.Visit(_children.Size(), [&](int i) { drawChild(_children[i]); });
  }
  if (inheritance) render.InheritAttributes(&attributes, QOREndInheritance(inheritance));
}
