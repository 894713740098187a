#include "graph/QOREditWatch.h"

#include <unordered_set>
#include <vector>

#include "graph/QORParentsLock.h"
#include "graph/QORRep.h"

constinit std::atomic<int> QOREditWatch::s_listeners{0};

void QOREditWatch::Climb(const QORRep& rep) {
  const auto tell = [](QORRep& root) {
    if (auto* const watch = dynamic_cast<QOREditWatch*>(&root)) watch->HearOfEdit();
  };
  const QORParentsLock lock;  // frames tell of the texture coordinates that they compute
  const QORRep* node = &rep;
  while (node->GetNbParents() == 1) {
    QORRep* const parent = node->GetRepParents(0);
    if (!parent) return;
    if (parent->GetNbParents() == 0) return tell(*parent);
    node = parent;
  }
  // Above here the graph branches.
  std::vector<const QORRep*> pending{node};
  std::unordered_set<const QORRep*> seen{node};
  while (!pending.empty() && s_listeners.load(std::memory_order_relaxed) > 0) {
    node = pending.back();
    pending.pop_back();
    for (int i = 0; QORRep* const parent = node->GetRepParents(i); ++i) {
      if (!seen.insert(parent).second) continue;
      if (parent->GetNbParents() == 0)
        tell(*parent);
      else
        pending.push_back(parent);
    }
  }
}
