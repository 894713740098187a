#pragma once

#include <iterator>
#include <unordered_set>
#include <vector>

#include "graph/QORRep.h"

// Children of all semantic levels are listed while it lives.
class QORAllSemanticLevels {
 public:
  QORAllSemanticLevels() : _former(QORRep::GetSemanticLevel()) { QORRep::SetSemanticLevel(-1); }
  QORAllSemanticLevels(const QORAllSemanticLevels&) = delete;
  QORAllSemanticLevels& operator=(const QORAllSemanticLevels&) = delete;
  ~QORAllSemanticLevels() { QORRep::SetSemanticLevel(_former); }

 private:
  const int _former;
};

// The shared reps that a walk has met. What lies below one is the same on each path to it, and there may be
// more paths than any walk could follow.
class QORSharedReps {
 public:
  // True also for each rep that is not shared.
  bool IsNew(const QORRep& rep) { return rep.GetNbParents() < 2 || _met.insert(&rep).second; }

 private:
  std::unordered_set<const QORRep*> _met;
};

// Calls `visit` once for the rep and for each one below it, depth first and a bag before its children,
// however often a rep is shared and however deep it lies. False from a visit ends the walk, which then
// answers false.
template <class Visit>
bool QORVisitEachRepOnce(QORRep* root, Visit visit) {
  std::unordered_set<const QORRep*> known;
  std::vector<QORRep*> waiting{root};
  while (!waiting.empty()) {
    QORRep* const rep = waiting.back();
    waiting.pop_back();
    if (!rep || !known.insert(rep).second) continue;
    if (!visit(*rep)) return false;
    const QORAllSemanticLevels levels;
    if (const list<QORRep>* const children = rep->GetChildren())
      waiting.insert(waiting.end(), std::make_reverse_iterator(children->end()),
                     std::make_reverse_iterator(children->begin()));
  }
  return true;
}
