/*
 * Keeps the views that observers have of one rep, each with its set of occurrences, and passes
 * changes of the rep on to them. AddObserver has to come before InsertNode, as a node can only be
 * entered in an existing view; EraseNode and EraseAllNodes take nodes out, and RemoveObserver
 * drops the view. Questions about a whole set are answered from flag bits, which are worked out
 * again only after a change has marked them stale. Other threads may walk the list while a view is
 * added, which dictates the order of writes there.
 */
#include "occurrence/VisSGOccurrenceHook.h"

#include "System/QORFatalError.h"
#include "filters/QORVisFilter.h"
#include "occurrence/VisSGCutCounter.h"
#include "occurrence/VisSGEdgeEdit.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGOccurrenceObserver.h"

VisSGOccurrenceUpdateData VisSGOccurrenceUpdateData::MakeRenderPropUpdate(uint32_t propertyId,
                                                                          const QORVisFilter* filter) {
  VisSGOccurrenceUpdateData change;
  change.kind = VisSGFeature_RenderProperties;
  change.parameter = propertyId;
  VisSGCutCounter cuts;
  if (filter) filter->Visit(cuts);
  // The target is bool, so only whether a count differs from zero is kept. It has room for three,
  // which `counts` must not exceed.
  std::ranges::copy(cuts.counts, change.filterSeen);
  return change;
}

VisSGOccurrenceUpdateData VisSGOccurrenceUpdateData::MakeFilterUpdate() {
  VisSGOccurrenceUpdateData change;
  change.kind = VisSGFeature_Filter;
  return change;
}

// The head is the first match for its own observer, so each round removes exactly that view and
// the loop ends.
VisSGOccurrenceHook::~VisSGOccurrenceHook() {
  while (_views) RemoveObserver(_views->_observer);
}

void VisSGOccurrenceHook::FeatureModified(QORRep& rep, const VisSGOccurrenceUpdateData& change) {
  // Only these reps keep draw information that their setters don't drop themselves.
  if (change.dropDrawInformation && rep.GetCompositeRing() &&
      (rep.IsAKindOf("QOR3DCylinderRep") || rep.IsAKindOf("QOR3DCurvedPipeRep"))) {
    VisSGObservableStatus::ClearDrawInformation(rep);
  }
  const VisSGEdgeEdit edit(rep);
  const VisSGOccurrenceHook* const hook = rep.GetObserverHook();
  for (const ObserverView* view = hook ? hook->_views : nullptr; view;) {
    VisSGObserver* const obs = view->_observer;
    // Step on before the call: the observer may remove its own view, which can delete it. The view
    // after it must survive the call, since `view` already points there. An observer added
    // meanwhile goes to the head and isn't told of this change.
    view = view->_next;
    QORAssertFatal(obs);
    obs->FeatureModified(rep, change);
  }
}

VisSGOccurrenceHook::ObserverView* VisSGOccurrenceHook::AddObserver(VisSGObserver* observer,
                                                                    bool observable) {
  // The built-in view counts as free while its observer is null. A null observer therefore gets a
  // separate view; in the built-in one it would look free, and the next caller would be given the
  // same view again.
  ObserverView* const view = observer && !_ownView._observer ? &_ownView : new ObserverView;
  view->_observer = observer;
  view->_next = _views;
  // A new view has no valid answers yet, so all of them start stale. Observer, link and flags are
  // written before the view is published below, so that a reader who finds it sees them complete.
  view->_flags.store(ObserverView::AllStale | (observable ? ObserverView::Observable : 0u),
                     std::memory_order_relaxed);
  // Frames of other observers look through the views meanwhile.
  std::atomic_ref(_views).store(view, std::memory_order_release);
  return view;
}

void VisSGOccurrenceHook::RemoveObserver(const VisSGObserver* observer) {
  // `link` points at whichever pointer leads to the view, the head or a predecessor's, so both are
  // unlinked alike. An unknown observer changes nothing.
  for (ObserverView** link = &_views; ObserverView* const view = *link; link = &view->_next) {
    if (view->_observer != observer) continue;
    *link = view->_next;
    // This frees the built-in view for the next AddObserver, which doesn't empty the set itself;
    // hence the clearing here.
    view->_observer = nullptr;
    view->_nodes.Clear();
    if (view != &_ownView) delete view;
    return;
  }
}

VisSGOccurrenceHook::ObserverView* VisSGOccurrenceHook::GetObserverView(const VisSGObserver* observer) const {
  // Pairs with the release store in AddObserver: whoever sees the new head also sees its fields
  // and the links behind it.
  ObserverView* view = __atomic_load_n(&_views, __ATOMIC_ACQUIRE);
  while (view && view->_observer != observer) view = view->_next;
  return view;
}

bool VisSGOccurrenceHook::IsObservable(const VisSGObserver* observer) const {
  const ObserverView* const view = GetObserverView(observer);
  return view && view->IsObservable();
}

const NodesSet* VisSGOccurrenceHook::GetOccurrencesNodesForObserver(const VisSGObserver* observer) const {
  const ObserverView* const view = GetObserverView(observer);
  return view ? &view->_nodes : nullptr;
}

size_t VisSGOccurrenceHook::InsertNode(const VisSGObserver* observer, VisSGOccurrenceNode* father,
                                       VisSGOccurrenceNode* node) {
  ObserverView* const view = GetObserverView(observer);
  // Without a view the node is not recorded, and 0 says so; a successful insertion is counted in
  // the answer. Erasing without a view is fatal instead.
  if (!view) return 0;
  view->_nodes.Insert(father, node);
  // One more or one less node can turn any of the kept answers, so all are dropped together.
  view->SetFlag(ObserverView::AllStale, true);
  return view->_nodes.InstancesCount();
}

size_t VisSGOccurrenceHook::EraseNode(const VisSGObserver* observer, VisSGOccurrenceNode* father,
                                      VisSGOccurrenceNode* node) {
  ObserverView* const view = GetObserverView(observer);
  QORAssertFatal(view != nullptr);
  const bool found = view->_nodes.Erase(father, node);
  QORAssertFatal(found);
  view->SetFlag(ObserverView::AllStale, true);
  // At 0 the view still stays in the list; only RemoveObserver takes it out.
  return view->_nodes.InstancesCount();
}

void VisSGOccurrenceHook::EraseAllNodes(const VisSGObserver* observer, bool removeObserver) {
  ObserverView* const view = GetObserverView(observer);
  QORAssertFatal(view != nullptr);
  view->_nodes.Clear();
  view->SetFlag(ObserverView::AllStale, true);
  // Has to be last, as it may delete `view`.
  if (removeObserver) RemoveObserver(observer);
}

bool VisSGOccurrenceHook::AnyNodeHas(const VisSGObserver* observer, uint64_t nodeFlags, uint32_t answer,
                                     uint32_t stale) {
  ObserverView* const view = GetObserverView(observer);
  // Without a view nothing is known, so the answer is the one that rules nothing out.
  if (!view) return true;
  if (view->GetFlag(stale)) {
    view->SetFlag(answer,
                  view->_nodes.Any([&](const VisSGOccurrenceNode& node) { return node.Has(nodeFlags); }));
    // Cleared only after the answer is stored; the other way round, another thread could find it
    // fresh and read the old bit.
    view->SetFlag(stale, false);
  }
  return view->GetFlag(answer);
}

bool VisSGOccurrenceHook::HasUnobservedNodeInHierarchy(const VisSGObserver* observer, int mode) {
  using Node = VisSGOccurrenceNode;
  using View = ObserverView;
  // Each mode has its own answer and stale bit, so asking for one leaves the other as it was.
  return mode == 1 ? AnyNodeHas(observer, Node::UnobservedShowInHierarchy, View::UnobservedShow,
                                View::UnobservedShowStale)
                   : AnyNodeHas(observer, Node::UnobservedNoShowInHierarchy, View::UnobservedNoShow,
                                View::UnobservedNoShowStale);
}

bool VisSGOccurrenceHook::HasAFForceShowNodeInHierarchy(const VisSGObserver* observer) {
  return AnyNodeHas(observer, VisSGOccurrenceNode::AFForceShow | VisSGOccurrenceNode::AFForceShowInHierarchy,
                    ObserverView::AFForceShow, ObserverView::AFForceShowStale);
}

bool VisSGOccurrenceHook::HasMissingChildInOccurrenceGraph(const VisSGObserver* observer) {
  return AnyNodeHas(observer, VisSGOccurrenceNode::MissingChildInOccurrenceGraph, ObserverView::MissingChild,
                    ObserverView::MissingChildStale);
}

int VisSGOccurrenceHook::GetNextDrawOrder(const VisSGObserver* iObs, int drawOrder) const {
  QORAssertFatal(iObs != nullptr);
  // The cast below is unchecked and relies on this type.
  QORAssertFatal(iObs->GetObserverType() == VisSGObserver::ObserverType::OccurrenceGraphObserver);
  const auto& observer = static_cast<const VisSGOccurrenceObserver&>(*iObs);
  const NodesSet* const nodes = GetOccurrencesNodesForObserver(iObs);
  int next = -1;
  if (!nodes || !observer.IsDrawOrderActivated()) return next;
  for (VisSGOccurrenceNode* const node : *nodes) {
    // An occurrence without leaves below it has no end to compare, so the given place itself is
    // the answer, whatever the others would give.
    if (node->IsLeaf() || node->GetNbLeafNodesSafe() == 0) return drawOrder;
    const int end = static_cast<int>(observer.getDrawOrder(node->GetLastLeafNodeSafe(), true));
    // Keeps the smallest end that isn't before `drawOrder`. With ends 12, 5 and 20, place 8 gives
    // 12, place 12 gives 12 too, and place 21 leaves -1.
    if (end >= drawOrder && (next < 0 || end < next)) next = end;
  }
  return next;
}
