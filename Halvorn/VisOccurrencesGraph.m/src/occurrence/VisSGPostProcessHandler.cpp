/*
 * Runs one kind of post-processing down the occurrence graph. UpdatePostProcess takes a node,
 * calls the virtual _UpdatePostProcess if the node qualifies, and clears its mark. An override
 * passes on to the sons through UpdateDirtySons, which comes back to UpdatePostProcess, so
 * unmarked branches are skipped.
 */
#include "occurrence/VisSGPostProcessHandler.h"

#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"
#include "occurrence/VisSGOccurrenceObserver.h"

bool VisSGPostProcessHandler::Applicable(const Node& node) const {
  return !node.IsMarkedForDeletion() && (node.IsObservable() || !(_applicability & OnlyObservable)) &&
         !(_applicability & (node.IsCullable() ? OnlyInner : OnlyCullable));
}

bool VisSGPostProcessHandler::UpdatePostProcess(const Context& context, Node& node) {
  const bool changed = Applicable(node) && _UpdatePostProcess(context, node);
  // Cleared after the work, and also for a node that isn't applicable, whose sons this call
  // doesn't reach.
  node.SetPostProcDirty(_type, false);
  return changed;
}

void VisSGPostProcessHandler::UpdateDirtySons(const Context& context, Node& node) {
  node.ForEachAliveSon([&](Node& son) {
    if (son.IsPostProcDirty(_type)) UpdatePostProcess(context, son);
  });
}

void VisSGPostProcessHandler::ActivateCounters(bool on) {
  // Switching on twice keeps the counts gathered so far; switching off discards them.
  _counter = on ? std::optional(_counter.value_or(VKL::vPostProcessCounter())) : std::nullopt;
}

void VisSGPostProcessHandler::ResetCounters() {
  if (_counter) _counter->visits = _counter->visitsWithWork = 0;
}

void VisSGPostProcessHandler::IncrementCounters(bool withWork, bool second) {
  if (!_counter) return;
  ++(second ? _counter->secondVisits : _counter->visits);
  (second ? _counter->secondVisitsWithWork : _counter->visitsWithWork) += withWork;
}

bool VisSGDeferredPostProcess::_UpdatePostProcess(const Context& context, Node& node) {
  const bool isStale = node.IsFeatureStale(_kind);
  IncrementCounters(isStale);
  // A node that is up to date may still have stale ones below it, so the descent goes on either
  // way.
  if (isStale) GetObserver().GetFeatureHandler(_kind)->Update(node);
  UpdateDirtySons(context, node);
  return true;
}
