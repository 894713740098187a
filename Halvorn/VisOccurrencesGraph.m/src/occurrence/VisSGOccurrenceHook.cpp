#include "occurrence/VisSGOccurrenceHook.h"

#include "System/QORFatalError.h"
#include "occurrence/VisSGObserver.h"
#include "services/VisSGObservableStatus.h"

VisSGOccurrenceHook::~VisSGOccurrenceHook() {
  while (_views) RemoveObserver(_views->_observer);
}

void VisSGOccurrenceHook::FeatureModified(QORRep& rep, const VisSGOccurrenceUpdateData& change) {
  // Only these reps keep draw information that their setters don't drop themselves.
  if (change.dropDrawInformation && rep.GetCompositeRing() &&
      (rep.IsAKindOf("QOR3DCylinderRep") || rep.IsAKindOf("QOR3DCurvedPipeRep"))) {
    VisSGObservableStatus::ClearDrawInformation(rep);
  }
  const VisSGOccurrenceHook* const hook = rep.GetObserverHook();
  for (const ObserverView* view = hook ? hook->_views : nullptr; view;) {
    VisSGObserver* const obs = view->_observer;
    view = view->_next;
    QORAssertFatal(obs);
    obs->FeatureModified(rep, change);
  }
}

VisSGOccurrenceHook::ObserverView* VisSGOccurrenceHook::AddObserver(VisSGObserver* observer,
                                                                    bool observable) {
  ObserverView* const view = new ObserverView;
  view->_observer = observer;
  view->_next = _views;
  view->_observable = observable;
  return _views = view;
}

void VisSGOccurrenceHook::RemoveObserver(const VisSGObserver* observer) {
  for (ObserverView** link = &_views; ObserverView* const view = *link; link = &view->_next) {
    if (view->_observer != observer) continue;
    *link = view->_next;
    delete view;
    return;
  }
}

VisSGOccurrenceHook::ObserverView* VisSGOccurrenceHook::GetObserverView(const VisSGObserver* observer) const {
  ObserverView* view = _views;
  while (view && view->_observer != observer) view = view->_next;
  return view;
}

bool VisSGOccurrenceHook::IsObservable(const VisSGObserver* observer) const {
  const ObserverView* const view = GetObserverView(observer);
  return view && view->_observable;
}
