/*
 * Remembers, per root, how many scene graphs hold it and whether the reference of its creation is
 * still its caller's. Hold makes or updates the entry and Leave lowers it, while IsOnlyRoot and
 * TakeFromCaller settle the caller's share. The entries are spread over stripes with a mutex each,
 * and Change drops one when neither graphs nor a caller are left.
 */
#include "graph/QORRootReferences.h"

#include <mutex>
#include <unordered_map>
#include <utility>

#include "System/QORStripes.h"
#include "base/QORVisBaseEnv.h"
#include "graph/QORLastLink.h"
#include "graph/QORRep.h"

namespace {

struct Root {
  unsigned sceneGraphs = 0;
  bool isCallers = false;
  bool isDestroyed = false;
};

struct Roots {
  std::mutex mutex;
  std::unordered_map<const QORRep*, Root> all;
};

// Whoever ends many parts asks for each of them: users on several threads shouldn't wait for one another.
Roots& GetRootsBeside(const QORRep& rep) {
  static auto& roots = *new QORStripes<Roots>;
  return roots[&rep];
}

// Of what is no root there is nothing to change, and once nothing is left to know, it is forgotten.
bool Change(const QORRep& rep, auto&& change) {
  auto& [mutex, all] = GetRootsBeside(rep);
  const std::lock_guard lock(mutex);
  const auto root = all.find(&rep);
  if (root == all.end()) return false;
  const bool result = change(root->second);
  if (root->second.sceneGraphs == 0 && !root->second.isCallers) all.erase(root);
  return result;
}

}  // namespace

void QORRootReferences::Hold(QORRep& root) {
  const auto links = static_cast<unsigned>(root.GetNbParents());
  const bool isCounted = QORVisBaseEnv::IsQORRepAddRefReleaseMode();
  if (isCounted) {
    auto& [mutex, all] = GetRootsBeside(root);
    const std::lock_guard lock(mutex);
    Root& known = all[&root];
    ++known.sceneGraphs;
    // Read before SetBelongsToGraph(false) below, which would wipe out the sign that the caller
    // still has his reference.
    known.isCallers |= links == 0 && root.BelongsToGraph();
  }
  if (!isCounted || links == 0 || QORHasOnlyLinks(root)) root.SetBelongsToGraph(false);
  if (isCounted) root.AddRef();
}

void QORRootReferences::Leave(QORRep& root) {
  Change(root, [](Root& known) { return --known.sceneGraphs == 0; });
  // Comes after the entry is lowered, since the root may be gone once it is released.
  root.Release();
}

bool QORRootReferences::IsOnlyRoot(const QORRep& rep) {
  const unsigned others = rep.GetRefCount() - rep.GetNbParents();
  return Change(rep, [&](Root& known) {
    // One reference beyond those of bags and graphs settles the caller's share. With a count of 4,
    // one parent and two graphs, others is 3 = 2 + 1, so isCallers is cleared.
    known.isCallers &= others != known.sceneGraphs + 1;
    return known.isDestroyed && others == known.sceneGraphs;
  });
}

bool QORRootReferences::TakeFromCaller(const QORRep& rep) {
  return Change(rep, [](Root& known) {
    // Must precede the exchange, which clears isCallers. A second call thus answers false but
    // leaves isDestroyed set.
    known.isDestroyed |= known.isCallers;
    return std::exchange(known.isCallers, false);
  });
}
