/*
 * Keeps an observer's views on the hooks of a rep tree. Registering a root walks down through the
 * children and makes sure that each rep has a hook with a view of this observer; unregistering
 * walks the same way, takes the views off and deletes a hook once no observer is left on it.
 * Observers share a rep's hook, so its creation allows for several threads.
 */
#include "occurrence/VisSGObserver.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <utility>

#include "System/QORFatalError.h"
#include "System/QORMutex.h"
#include "System/QORStripes.h"
#include "graph/QORSceneWalk.h"

void VisSGObserver::RegisterRootRep(QORRep& rep) {
  QORAssertFatal(rootRep_ == nullptr);
  rootRep_ = &rep;
  AddObserverToRepRecursively(rep);
}

void VisSGObserver::UnregisterRep(QORRep& rep) {
  RemoveObserverFromRepRecursively(rep);
  if (rootRep_ == &rep) rootRep_ = nullptr;
}

QORRep& VisSGObserver::GetRootRepRef() const {
  QORAssertFatal(rootRep_ != nullptr);
  return *rootRep_;
}

void VisSGObserver::DetachFromSceneGraph() {
  if (rootRep_) UnregisterRep(*rootRep_);
}

// The first frames of several windows may begin to observe a scene at the same time.
VisSGOccurrenceHook* VisSGObserver::CreateHookAndAttach(QORRep& rep) {
  const std::atomic_ref known(rep.GetObserverHook());
  VisSGOccurrenceHook* hook = known.load(std::memory_order_acquire);
  if (!hook) {
    // The new hook carries this observer's view before it is published, so no thread finds it
    // empty. When another thread was faster, the failed exchange puts that thread's hook into the
    // variable, the one made here is freed, and the view joins the other under the lock.
    auto first = std::make_unique<VisSGOccurrenceHook>();
    first->AddObserver(this, _observableByDefault);
    if (known.compare_exchange_strong(hook, first.get(), std::memory_order_acq_rel)) return first.release();
  }
  static constinit QORStripes<QORMutex> mutexes;
  const std::lock_guard lock(mutexes[&rep]);
  // A rep that is reached by several paths still gets one view.
  if (!hook->GetObserverView(this)) hook->AddObserver(this, _observableByDefault);
  return hook;
}

void VisSGObserver::DetachAndDeleteHook(QORRep& rep) {
  DetachHook(rep);
  if (rep.GetObserverHook() && !rep.GetObserverHook()->GetObservers()) DeleteRepHook(rep);
}

void VisSGObserver::DetachHook(QORRep& rep) {
  if (VisSGOccurrenceHook* const hook = rep.GetObserverHook()) hook->RemoveObserver(this);
}

void VisSGObserver::AddObserverToRepRecursively(QORRep& rep) {
  CreateHookAndAttach(rep);
  ForEachChild(rep, [this](QORRep& child) { AddObserverToRepRecursively(child); });
}

void VisSGObserver::RemoveObserverFromRepRecursively(QORRep& rep) {
  // Without a hook there is nothing to take off, so a shared rep whose hook went on an earlier
  // path is not walked again.
  if (!rep.GetObserverHook()) return;
  ForEachChild(rep, [this](QORRep& child) { RemoveObserverFromRepRecursively(child); });
  DetachAndDeleteHook(rep);
}

void VisSGObserver::DeleteRepHook(QORRep& rep) {
  VisSGOccurrenceHook* const hook = std::exchange(rep.GetObserverHook(), nullptr);
  QORAssertFatal(!hook || !hook->GetObservers());
  delete hook;
}

VisSGOccurrenceHook::ObserverView* VisSGObserver::GetObserverView(QORRep& rep) const {
  const VisSGOccurrenceHook* const hook = rep.GetObserverHook();
  return hook ? hook->GetObserverView(this) : nullptr;
}

list<QORRep>* VisSGObserver::GetChildren(QORRep& rep) {
  const QORAllSemanticLevels all;
  return rep.GetChildren();
}
