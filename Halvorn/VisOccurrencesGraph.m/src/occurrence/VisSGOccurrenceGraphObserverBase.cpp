/*
 * Finds where reps stand in an observer's tree of occurrences, and which reps near a given one
 * have any. The Retrieve and Find lists are filled by one search that walks the scene graph up or
 * down and ends each way at the first rep with occurrences; they differ in direction, in whether
 * the rep itself counts and in what they collect. Paths of reps are followed separately, from
 * father to child occurrence. No node is made or destroyed here: the derived class does that, and
 * has to clear the root before this base is destroyed.
 */
#include "occurrence/VisSGOccurrenceGraphObserverBase.h"

#include <cstdio>
#include <string_view>

#include "System/QORFatalError.h"
#include "System/QORGetEnv.h"
#include "graph/QORRepPath.h"
#include "occurrence/VisSGDumpCtx.h"

namespace {

using Base = VisSGOccurrenceGraphObserverBase;
enum Direction { Up, Down };

// Hands the nearest reps with occurrences, and their sets, to `found`.
template <class Found>
struct Search {
  const Base& observer;
  Direction direction;
  Found found;
  // When off, an empty set ends the way: From then looks at its own rep alone, and Beyond at the
  // direct parents or children.
  bool recurse = true;

  void From(QORRep& rep) {
    const NodesSet* const nodes = observer.GetOccurrencesNodes(rep);
    if (nodes && !nodes->IsEmpty()) return found(rep, *nodes);
    if (nodes && recurse) Beyond(rep);
  }
  // Doesn't ask whether the rep itself has a view, so an unknown start still gets its neighbours
  // searched. Visited reps aren't noted: if two parents with empty sets share a grandparent with
  // one occurrence, that occurrence is listed twice.
  void Beyond(QORRep& rep) {
    if (direction == Down) return Base::ForEachChild(rep, [&](QORRep& child) { From(child); });
    for (int i = 0; QORRep* const parent = rep.GetRepParents(i); ++i) From(*parent);
  }
};

// The filter acts after the search has stopped. A rep whose occurrences are all marked adds
// nothing when marked ones aren't wanted, and the reps beyond it aren't tried instead.
auto Into(Base::Nodes& nodes, bool includeMarked) {
  return [&nodes, includeMarked](QORRep&, const NodesSet& set) {
    for (Base::Node* const node : set) {
      if (includeMarked || !node->IsMarkedForDeletion()) nodes.push_back(node);
    }
  };
}
auto Into(Base::Reps& reps) {
  return [&reps](QORRep& rep, const NodesSet&) { reps.push_back(&rep); };
}
auto Into(Base::Sets& sets) {
  return [&sets](QORRep&, const NodesSet& set) { sets.push_back(&set); };
}

// Unlike the search, this also climbs through reps without a view, and a view without occurrences
// is enough for it.
bool IsReached(const Base& observer, QORRep& rep) {
  bool reached = observer.GetObserverView(rep);
  for (int i = 0; !reached && i < rep.GetNbParents(); ++i)
    reached = IsReached(observer, *rep.GetRepParents(i));
  return reached;
}

void Follow(const Base& observer, const QORRepPath& path, Base::Nodes& nodes, Base::Node* current,
            bool stopsAtUnknown) {
  for (int i = 0; i < path.Size(); ++i) {
    const NodesSet* const set = path[i] ? observer.GetOccurrencesNodes(*path[i]) : nullptr;
    // A null entry in the path counts as an unknown rep.
    if (!set && stopsAtUnknown) return;
    // Without a match, `current` stays and the next rep is looked for below the same father. For a
    // path A, B, C where B has a view but no occurrence below that of A, the list gets A's node,
    // then C's if it hangs right below A's.
    if (Base::Node* const node = set ? set->FindOccurrenceChildOf(current) : nullptr)
      nodes.push_back(current = node);
  }
}

}  // namespace

Base::VisSGOccurrenceGraphObserverBase() {
  // Without the dump `_dump` stays null, and so does the answer of GetDumpCtx.
  if (!EnableObsDump()) return;
  char name[32];
  std::snprintf(name, sizeof name, "Observer%p", static_cast<void*>(this));
  _dump.reset(VisSGDumpCtx::CreateDumpCtx(name));
}

Base::~VisSGOccurrenceGraphObserverBase() {
  // The derived part is gone by now, and DestroyNode with it, so the tree can no longer be taken
  // down from here.
  QORAssertFatal(rootNode_ == nullptr);
}

bool Base::EnableObsDump() {
  // Both values are fixed at the first call; changing the variable later has no effect on the
  // process. Only the exact text counts: "01" or "true" leaves the dump off.
  static const char* const value = QORGetEnv("VisSGObsDump");
  static const bool enabled = value && std::string_view(value) == "1";
  return enabled;
}

const NodesSet* Base::GetOccurrencesNodes(QORRep& rep) const {
  const auto* const view = GetObserverView(rep);
  return view ? &view->GetNodes() : nullptr;
}

bool Base::HasOccurrenceNodes(QORRep& rep, bool anyNode) const {
  const NodesSet* const nodes = GetOccurrencesNodes(rep);
  return nodes && (anyNode ? !nodes->IsEmpty() : nodes->InstancesAreAllAlive());
}

auto Base::GetOccurrenceChildOf(QORRep& rep, Node* parentOccurrence, bool includeMarked) -> Node* {
  QORAssertFatal(parentOccurrence != nullptr);
  Node* const node = RetrieveMatchingOccurrenceNode(*this, rep, parentOccurrence);
  // A marked occurrence passes for absent unless asked for, whereas RetrieveMatchingOccurrenceNode
  // hands it out either way.
  return node && (includeMarked || !node->IsMarkedForDeletion()) ? node : nullptr;
}

auto Base::RetrieveMatchingOccurrenceNode(const Base& observer, QORRep& rep, const Node* father) -> Node* {
  const NodesSet* const nodes = observer.GetOccurrencesNodes(rep);
  return nodes ? nodes->FindOccurrenceChildOf(father) : nullptr;
}

void Base::ResolveRepPath(const Base& observer, const QORRepPath& path, Nodes& nodes, Node* start) {
  nodes.clear();
  if (!start || !path[0]) return;
  Nodes fathers;
  // `start` must belong to a nearest ancestor with occurrences, or the list stays empty. If the
  // direct parent of the first rep has an empty set and the grandparent has a node, that node is
  // accepted.
  RetrieveParentsOccurrencesNodes(observer, *path[0], fathers, true, true);
  if (std::ranges::count(fathers, start)) Follow(observer, path, nodes, start, true);
}

void Base::GetNodeListForRepPath(const Base& observer, const QORRepPath& path, Nodes& nodes, Node* start) {
  nodes.clear();
  // `start` isn't checked: if the first rep has no occurrence below it, the rest of the path is
  // still tried from there.
  if (start) Follow(observer, path, nodes, start, false);
}

void Base::RetrieveOccurrencesNodesOrParentsOccurrencesNodes(const Base& observer, QORRep& rep, Nodes& nodes,
                                                             bool recurse, bool includeMarked) {
  // If the rep has occurrences, marked or not, no parent is asked.
  Search{observer, Up, Into(nodes, includeMarked), recurse}.From(rep);
}
void Base::RetrieveParentsOccurrencesNodes(const Base& observer, QORRep& rep, Nodes& nodes, bool recurse,
                                           bool includeMarked) {
  Search{observer, Up, Into(nodes, includeMarked), recurse}.Beyond(rep);
}
void Base::RetrieveOccurrencesNodesOrChildrenOccurrencesNodes(const Base& observer, QORRep& rep, Nodes& nodes,
                                                              bool recurse, bool includeMarked) {
  Search{observer, Down, Into(nodes, includeMarked), recurse}.From(rep);
}
void Base::RetrieveChildrenOccurrencesNodes(const Base& observer, QORRep& rep, Nodes& nodes, bool recurse,
                                            bool includeMarked) {
  Search{observer, Down, Into(nodes, includeMarked), recurse}.Beyond(rep);
}

void Base::FindFatherRepList(const Base& observer, QORRep& rep, Reps& reps) {
  Search{observer, Up, Into(reps)}.Beyond(rep);
}
void Base::FindFatherRepList_Own(const Base& observer, QORRep& rep, Reps& reps) {
  Search{observer, Up, Into(reps)}.From(rep);
}
void Base::FindChildRepList(const Base& observer, QORRep& rep, Reps& reps) {
  Search{observer, Down, Into(reps)}.Beyond(rep);
}
void Base::FindChildRepList_Own(const Base& observer, QORRep& rep, Reps& reps) {
  Search{observer, Down, Into(reps)}.From(rep);
}
void Base::FindFatherNodesSetList(const Base& observer, QORRep& rep, Sets& sets) {
  Search{observer, Up, Into(sets)}.Beyond(rep);
}
void Base::FindFatherNodesSetList_Own(const Base& observer, QORRep& rep, Sets& sets) {
  Search{observer, Up, Into(sets)}.From(rep);
}
void Base::FindChildNodesSetList(const Base& observer, QORRep& rep, Sets& sets) {
  Search{observer, Down, Into(sets)}.Beyond(rep);
}
void Base::FindChildNodesSetList_Own(const Base& observer, QORRep& rep, Sets& sets) {
  Search{observer, Down, Into(sets)}.From(rep);
}

bool Base::NeedMultiFather(const Base& observer, QORRep& rep) {
  bool needed = false;
  ForEachChild(rep, [&](QORRep& child) {
    for (int i = 0; !needed && i < child.GetNbParents(); ++i) {
      QORRep& other = *child.GetRepParents(i);
      // A second link from the same rep doesn't count, only a different parent. The loop condition
      // keeps a hit from being overwritten by the next parent.
      needed = &other != &rep && IsReached(observer, other);
    }
  });
  return needed;
}
