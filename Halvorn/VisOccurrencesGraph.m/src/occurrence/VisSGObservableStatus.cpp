/*
 * Changes a rep's observable flag without letting its observers fall out of step: their edges to
 * the rep are taken away under the old flag, then the flag changes, and the edges are registered
 * again under the new one. A thread-local mark lets CheckObsAuth tell whether a change comes from
 * inside SetObservable on the same thread.
 */
#include "occurrence/VisSGObservableStatus.h"

#include <vector>

#include "System/QORCheck.h"
#include "occurrence/VisSGEdgeEdit.h"
#include "occurrence/VisSGObserver.h"

static constinit thread_local bool isAuthorised = false;

namespace {

// The edges above the rep that an observer mirrors.
void ForEachObservedParent(QORRep& rep, const VisSGObserver& observer, auto&& action) {
  for (int i = 0, count = rep.GetNbParents(); i < count; ++i) {
    QORRep* const parent = rep.GetRepParents(i);
    if (parent && observer.GetObserverView(*parent)) action(*parent);
  }
}

}  // namespace

void VisSGObservableStatus::SetObservable(QORRep& rep, int observable) {
  if (rep.IsObservable() == (observable != 0)) return;
  const VisSGEdgeEdit edit(rep);
  // An observer may take its view off the hook while its edges go.
  std::vector<VisSGObserver*> observers;
  const VisSGOccurrenceHook* const hook = rep.GetObserverHook();
  for (const auto* view = hook ? hook->GetObservers() : nullptr; view; view = view->GetNext()) {
    observers.push_back(view->GetObserver());
  }
  // No edge leads to a root: its whole tree is made anew.
  std::vector<VisSGObserver*> ofRoot;
  for (VisSGObserver* observer : observers) {
    // An observer rooted here loses its root now and gets it back once the flag has changed,
    // because RegisterRootRep requires that no root is set.
    if (observer->GetRootRep() == &rep &&
        observer->GetObserverType() == VisSGObserver::ObserverType::OccurrenceGraphObserver)
      ofRoot.emplace_back(observer)->UnregisterRep(rep);
    ForEachObservedParent(rep, *observer,
                          [&](QORRep& parent) { observer->UnregisterSceneGraphEdge(parent, rep); });
  }
  isAuthorised = true;
  rep.SetObservable(observable);
  isAuthorised = false;
  for (VisSGObserver* observer : ofRoot) observer->RegisterRootRep(rep);
  for (VisSGObserver* observer : observers) {
    ForEachObservedParent(rep, *observer, [&](QORRep& parent) {
      // A newly registered edge may come last, whatever the child's place among its siblings, so
      // the order is reported after it.
      observer->RegisterSceneGraphEdge(parent, rep);
      observer->ChildrenReordered(parent);
    });
  }
}

void VisSGObservableStatus::ObserveAnew(QORRep& rep) {
  if (!rep.IsObservable()) return;
  // A single call with 1 would return at once, as the flag is already set.
  SetObservable(rep, 0);
  SetObservable(rep, 1);
}

void VisSGObservableStatus::CheckObsAuth() {
  if (!isAuthorised) CheckFailure__("Do not call SetObservable on derived QORRep!", __FILE__, __LINE__);
}

void VisSGObservableStatus::ClearDrawInformation(QORRep& rep) {
  rep.ClearDrawInformation(0);
}
