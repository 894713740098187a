#pragma once

#include <vector>

#include "graph/QORRep.h"

class VisSGOccurrenceObserver;

// Held while an edge is in one of its two reps only, and while the observers of a rep are told of a change
// one after the other. Their deferred tasks, which may edit the graph and take observers off the rep, wait
// until then. Costs a test where nobody observes the rep.
class QOR_EXPORT VisSGEdgeEdit {
 public:
  VisSGEdgeEdit() : _isObserved(true) { Begin(); }  // of many reps
  explicit VisSGEdgeEdit(QORRep& rep) : _isObserved(rep.GetObserverHook()) {
    if (_isObserved) Begin();
  }
  VisSGEdgeEdit(const VisSGEdgeEdit&) = delete;
  VisSGEdgeEdit& operator=(const VisSGEdgeEdit&) = delete;
  ~VisSGEdgeEdit() {
    if (_isObserved) End();
  }

  // False when no edit is under way on this thread; else the observer's tasks run at its end.
  static bool Postpone(VisSGOccurrenceObserver& observer);

 private:
  void Begin();
  void End();

  const bool _isObserved;
  std::vector<VisSGOccurrenceObserver*> _waiting;  // in the outermost, each with a reference
};
