/*
 * Draws a viewpoint along the occurrence nodes of its observer, so that a branch can be passed
 * over by its box before its reps are visited. DrawViewpointReps finds the node of a listed rep,
 * and DrawOccurrence then either lets the rep draw itself with all below it or opens the bag and
 * recurses into its sons. Opening goes through DrawInside, which applies what the rep imposes, and
 * EnterFrame, which pushes matrix and filters around the callback that draws the sons.
 * _annotations mirrors the annotation filters in force, so pushes and pops of filters must nest.
 */
#include "culling/VisSGOccurrenceRender.h"

#include <algorithm>
#include <ranges>

#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGContext.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "filters/QORVisAnnotation.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "graph/QORBagNesting.h"
#include "graph/QORInsideHidden.h"
#include "occurrence/VisSGBBoxPP.h"
#include "occurrence/VisSGMatrixFeature.h"
#include "occurrence/VisSGObserverManager.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGRepClass.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLDHReps.h"
#include "reps/QOR3DPLMBagRep.h"
#include "reps/QORMapOnce.h"
#include "viewpoint/QORViewpoint.h"

namespace {

// In frames only composites of the engine's ring may draw in place of their rep. Draw information does so
// only for what is a leaf here.
bool HasFurtherComposites(const QORRep& rep) {
  QORSGCompositeRing* const ring = rep.GetCompositeRing();
  const QORSGCompositeRing* const own = ring ? ring->GetReserved(QORSGContext::RenderEngine) : nullptr;
  // The composite that GetComposite answers is allowed for: with it a count of 1 is fine and 2 is
  // too many, without it 1 is already too many.
  return own && own->Count() > (vImplDrawableUtils::GetComposite(rep) ? 1 : 0);
}

bool IsAnnotation(const QORVisFilter* filter) {
  return filter && filter->IsATypeOfFilter(QORVisAnnotation::GetFilterType());
}

}  // namespace

// Other bags choose among their children, or draw them in ways of their own.
bool VisSGOccurrenceRender::DrawsAllSons(const VisSGOccurrenceNode& node) {
  const QORRep& rep = *node.GetSGNode();
  // The kinds are compared by identity of their meta objects, not by inheritance, so a bag
  // qualifies only if its own meta object is one of these.
  const auto kinds = {QOR3DBagRep::MetaObject(), QOR3DFilterBagRep::MetaObject(),
                      QOR3DPLMBagRep::MetaObject(), QOR3DLDHBagRep::MetaObject()};
  return std::ranges::count(kinds, rep.GetMetaObject()) != 0 && !HasFurtherComposites(rep) &&
         !node.HasMissingChildInOccurrenceGraph();
}

void VisSGOccurrenceRender::PushFilter(QORVisFilter* filter) {
  QORCullingRender::PushFilter(filter);
  if (IsAnnotation(filter)) _annotations.push_back(static_cast<const QORVisAnnotation*>(filter));
}

void VisSGOccurrenceRender::PopFilter(QORVisFilter* filter) {
  // The last annotation goes without being compared with `filter`, which holds only if filters are
  // popped in the reverse order of their pushes.
  if (!_annotations.empty() && IsAnnotation(filter)) _annotations.pop_back();
  QORCullingRender::PopFilter(filter);
}

bool VisSGOccurrenceRender::TellsPartsApart(const QORRep& bag) const {
  return _cappingClippings != 0 || _annotationCounter != 0 || MovesTextures() ||
         std::ranges::any_of(_annotations, [&](const QORVisAnnotation* annotation) {
           return annotation->ReachesInto(bag, *GetFiltersStack());
         });
}

void VisSGOccurrenceRender::DrawViewpointReps(QORViewpoint& viewpoint) {
  VisSGOccurrenceObserver* const observer = VisSGObserverManager::GetObserver(viewpoint);
  if (!observer || !observer->HasRootNode()) return QORCullingRender::DrawViewpointReps(viewpoint);
  observer->UpdatePostProcess();
  VisSGOccurrenceNode* const root = observer->GetRootNode();
  // The rep list ends with a null entry, which also ends the loop.
  for (int i = 0; QORRep* const rep = viewpoint.GetRepList()[i]; ++i) {
    rep->ComputeIfInvalid();
    VisSGOccurrenceNode* const node =
        rep == root->GetSGNode() ? root : observer->RetrieveMatchingOccurrenceNode(*observer, *rep, root);
    // A rep without a node still draws, as on any render, but then no occurrence below it is
    // culled or filtered here.
    node ? DrawOccurrence(*node, !_unfiltered) : rep->Draw(*this, 0);
  }
}

// A box has only what is observed and shown.
bool VisSGOccurrenceRender::IsOutOfSight(const VisSGOccurrenceNode& node) {
  const bool isWhole = node.IsFullyCompiled() && _showSpace && _annotationCounter == 0 &&
                       !node.Has(node.AFForceShow | node.AFForceShowInHierarchy);
  const VisSGBBoxPP* const box = isWhole ? VisSGBBoxPP::GetFirstBBox(node) : nullptr;
  // Without a usable box the node counts as in sight: drawing too much costs time, skipping would
  // lose geometry.
  if (!box) return false;
  const QORMathVectorf diagonal = box->max - box->min;
  // The centre is the middle of the box: min 2 and max 6 on an axis give a diagonal part of 4 and
  // a centre of 4. The whole diagonal, not half of it, goes in as the size.
  const QOR3DBoundingSphere sphere(
      QORMathPointf(box->min.x + diagonal.x / 2, box->min.y + diagonal.y / 2, box->min.z + diagonal.z / 2),
      diagonal.Norm());
  return IsToSmall(sphere) || IsOutside(sphere);
}

void VisSGOccurrenceRender::DrawOccurrence(VisSGOccurrenceNode& node, bool filtered) {
  QORRep* const rep = node.GetSGNode();
  if (!rep || rep->IsFiltered() || IsOutOfSight(node)) return;
  // Filtered, an observable node is left to the engine once it is cullable or fully compiled. An
  // observable node that is neither is still opened, to reach sons that aren't observable.
  if (filtered && node.IsObservable() && (node.IsCullable() || node.IsFullyCompiled())) return;
  // Here the rep draws its whole branch and the recursion ends. DrawsAllSons counts only in the
  // unfiltered walk, where opening a bag that chooses among its children would draw too many of
  // them.
  if (node.IsCullable() || !node.IsObservable() || (!filtered && !DrawsAllSons(node)))
    return rep->Draw(*this, 0);
  DrawInside(node,
             [&] { node.ForEachAliveSon([&](VisSGOccurrenceNode& son) { DrawOccurrence(son, filtered); }); });
}

void VisSGOccurrenceRender::DrawInside(VisSGOccurrenceNode& bag, const std::function<void()>& draw) {
  QORRep& rep = *bag.GetSGNode();
  const bool hidden = rep.GetRepGAS().GetShowMode();
  if (hidden && !QORIsInDrawnSpace(rep.GetRepGAS(), *this) && _annotationCounter == 0) return;
  const QORInsideHidden marker(*this, hidden && !_showSpace);
  // The rep imposes its attributes and its material as it does on any render.
  void* context = nullptr;
  // EndDrawRepresentation below runs even when this refuses, with whatever context was set, so
  // don't return early from between the two.
  if (DrawRepresentation(rep, 0, context) && rep.IsOkToDraw(*this, 0)) {
    // The rep is mapped first because EnterFrame reads its matrix and its filters.
    QORMapBeforeReading(rep);
    EnterFrame(rep, draw);
  }
  EndDrawRepresentation(rep, context);
}

void VisSGOccurrenceRender::EnterFrame(QORRep& bag, const std::function<void()>& draw) {
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  const QOR4x4Matrix* const matrix = VisSGMatrixHandler::GetLocalMatrix(bag);
  // A failed push returns before filters or reference are pushed, so nothing is left to undo.
  // Without a matrix `moved` is merely non-null, and no matrix is popped at the end.
  QORRender* const moved = matrix ? PushMatrix(const_cast<QOR4x4Matrix&>(*matrix)) : this;
  if (!moved) return;
  std::span<const QORHolder<QORVisFilter>> filters;
  if (VisSGRepClass::Of(bag).isFilterBag) filters = static_cast<QOR3DFilterBagRep&>(bag).GetFilters();
  for (const auto& filter : filters) PushFilter(filter.get());
  PushReference();
  draw();
  PopReference();
  // Undone in reverse: filters A, B are popped as B, A, which PopFilter relies on when it drops
  // the last annotation.
  for (const auto& filter : filters | std::views::reverse) PopFilter(filter.get());
  if (matrix) PopMatrix(moved);
}
