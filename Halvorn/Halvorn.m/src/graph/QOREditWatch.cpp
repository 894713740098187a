#include "graph/QOREditWatch.h"

#include <new>
#include <unordered_set>
#include <vector>

#include "graph/QORBagNesting.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORParentsLock.h"
#include "graph/QORRep.h"

constinit std::atomic<int> QOREditWatch::s_listeners{0};

// Also for destructors, and for edits that must not stop in the middle.
void QOREditWatch::Climb(const QORRep& rep) noexcept try {
  const auto tell = [](QORRep& root) {
    if (auto* const watch = dynamic_cast<QOREditWatch*>(&root)) watch->HearOfEdit();
  };
  const QORParentsLock lock;  // frames tell of the texture coordinates that they compute
  const QORRep* node = &rep;
  for (int depth = 0; depth < QORBagNesting::MaxDepth && !node->GetRepAbove(1); ++depth) {
    QORRep* const above = node->GetRepAbove(0);
    if (!above) return;
    if (!above->GetRepAbove(0)) return tell(*above);
    node = above;
  }
  // Above here the graph branches, or a level of detail holds itself.
  std::vector<const QORRep*> pending{node};
  std::unordered_set<const QORRep*> seen{node};
  while (!pending.empty() && s_listeners.load(std::memory_order_relaxed) > 0) {
    node = pending.back();
    pending.pop_back();
    for (int i = 0; QORRep* const above = node->GetRepAbove(i); ++i) {
      if (!seen.insert(above).second) continue;
      if (!above->GetRepAbove(0))
        tell(*above);
      else
        pending.push_back(above);
    }
  }
} catch (const std::bad_alloc&) {
  // Nobody knows who is above. What the roots watch for depends on materials, too.
  QORGraphRevision::Materials.Change();
}
