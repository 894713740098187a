/*
 * Keeps the occurrence graph in step with the scene graph, where a rep can have several nodes, one
 * below each occurrence of a parent. In Immediate mode a new edge gets its branches at once; in
 * the lazy modes it is noted in _edges until ExecuteDelayedOperations, or until
 * PartialOccurrenceGraphUpdate is asked for it. With LazyAdditionsAndDeletions a removed branch is
 * at first only marked, its top kept in _deletedNodes, so that adding the edge again can bring it
 * back. When memory runs out, LetGo gives up the graph, and RegisterRootRep does nothing from then
 * on.
 */
#include "occurrence/VisSGOccurrenceGraphBuilder.h"

#include <new>

#include "System/QORFatalError.h"
#include "base/QORVisBaseEnv.h"

namespace {

using Builder = VisSGOccurrenceGraphBuilder;
using Operation = VisSGEdgesOperations::operation;

// Modes 2 to 4 delay deletions; with 0 and 1 they happen at once.
constexpr int FirstDelayingMode = 2, LastDeletionMode = 4;

// One value for all builders, read from the environment on first use. A builder that exists
// already keeps its _lazyMode until SetLazyEdgesAdditions is called.
int& DeletionMode() {
  static int mode = QORVisBaseEnv::VisSg_Force_Nodes_Deletion_Mode();
  return mode;
}

}  // namespace

Builder::VisSGOccurrenceGraphBuilder()
    : _lazyMode(DelayedNodesDeletion() ? LazyMode::LazyAdditionsAndDeletions : LazyMode::Immediate) {}

void Builder::dbgForceNodesDeletionMode(int mode) {
  QORAssertFatal(mode >= 0 && mode <= LastDeletionMode);
  DeletionMode() = mode;
}

bool Builder::DelayedNodesDeletion() {
  return DeletionMode() >= FirstDelayingMode;
}

void Builder::SetLazyEdgesAdditions(bool lazy) {
  // Work noted under the old mode is finished before the mode changes. The argument counts only
  // while deletions are not delayed.
  ExecuteDelayedOperations();
  _lazyMode = DelayedNodesDeletion() ? LazyMode::LazyAdditionsAndDeletions
              : lazy                 ? LazyMode::LazyAdditions
                                     : LazyMode::Immediate;
}

// Answers a copy, because callers add and delete nodes while they go through it, which changes the
// hook's own set.
auto Builder::OccurrencesOf(QORRep& rep) const -> Nodes {
  const NodesSet* const nodes = GetOccurrencesNodes(rep);
  return nodes ? Nodes(nodes->begin(), nodes->end()) : Nodes();
}

auto Builder::OccurrencesOfEdge(QORRep& parent, QORRep& child) const -> Nodes {
  Nodes nodes = OccurrencesOf(parent);
  // Each father is replaced by its son for the child; a father without one yields null and drops
  // out.
  for (Node*& node : nodes) node = RetrieveMatchingOccurrenceNode(*this, child, node);
  std::erase(nodes, nullptr);
  return nodes;
}

void Builder::LetGo() {
  _hasLetGo = true;
  // The root's hook is taken off on its own, as a root rep may have no node.
  if (QORRep* const root = GetRootRep()) DetachAndDeleteHook(*root);
  if (HasRootNode()) LetGoOf(*GetRootNode());
  SetRootRep(nullptr);
  SetRootNode(nullptr);
  _edges.Clear();
  _deletedNodes.clear();
  _reordered.clear();
}

void Builder::LetGoOf(const Node& node) {
  for (const Node* const son : node.GetSons()) LetGoOf(*son);
  if (QORRep* const rep = node.GetLastKnownSGNode()) DetachAndDeleteHook(*rep);
}

// Additions.

void Builder::RegisterRootRep(QORRep& rep) try {
  if (_hasLetGo) return;
  QORAssertFatal(!HasRootRep() && !HasRootNode());
  const auto context = CreateRegistrationContext(&rep);
  SetRootRep(&rep);
  // Also a root that gets no occurrence must tell of its end.
  CreateHookAndAttach(rep);
  RegisterRep_Internal(rep, nullptr, {});
} catch (...) {
  // Unlike the edge calls, this one passes the exception on, so the caller learns that there is no
  // graph.
  LetGo();
  throw;
}

void Builder::RegisterSceneGraphEdge(QORRep& parent, QORRep& child) try {
  if (_lazyMode == LazyMode::Immediate) {
    RegisterSceneGraphEdgeImpl(parent, child);
    return;
  }
  if (!IsRepRegistered(parent)) return;
  const auto operation = CreateParentingOperation(&parent, &child);
  VisSGEdgesOperations::MarkedEdgeInfo& edge = _edges.MarkSceneGraphEdgeForAddition(parent, child);
  if (edge.current != Operation::neutral) return;
  // The old branches can come back only if the child is as observable as they were made for. If
  // wasObservable is true and the flag is now 0, the edge becomes a plain addition and its marked
  // branches are deleted at once.
  if (edge.wasObservable == (child.IsObservable() != 0)) return ResurrectBranch(parent, child);
  edge.initial = edge.current = Operation::addition;
  UnregisterSceneGraphEdgeImpl(parent, child, true);
} catch (const std::bad_alloc&) {
  LetGo();
}

bool Builder::RegisterSceneGraphEdgeImpl(QORRep& parent, QORRep& child) {
  const auto operation = CreateParentingOperation(&parent, &child);
  // Marked occurrences of the parent go first, or the loop would build below fathers that are
  // about to be deleted.
  DeleteMarkedBranchesOf(parent);
  bool registered = false;
  for (Node* const father : OccurrencesOf(parent)) {
    if (father->IsCullable() && !father->IsObservable()) continue;
    VisSGFeatureFlags inherited;
    // Collects the kinds found anywhere from the father to the root: a matrix on the root and a
    // material on the father give both.
    for (const Node* above = father; above; above = above->GetFather()) inherited |= above->GetFeatureFlags();
    RegisterRep_Internal(child, father, inherited)->SetDirtyUptoRoot(AllPostProcessesFlags());
    registered = true;
  }
  return registered;
}

void Builder::ObservableStatusModified(QORRep* parentRep, QORRep& child) try {
  QORAssertFatal(parentRep != nullptr);
  const auto operation = CreateParentingOperation(parentRep, &child);
  // Both steps take effect at once, whatever the lazy mode.
  UnregisterSceneGraphEdgeImpl(*parentRep, child, true);
  RegisterSceneGraphEdgeImpl(*parentRep, child);
} catch (const std::bad_alloc&) {
  LetGo();
}

void Builder::ChildrenReordered(QORRep& parent) try {
  if (_lazyMode == LazyMode::Immediate) return SortSons(parent);
  if (IsRepRegistered(parent)) _reordered.insert(&parent);
} catch (const std::bad_alloc&) {
  LetGo();
}

void Builder::SortSons(QORRep& parent) {
  for (Node* const father : OccurrencesOf(parent)) {
    if (father->GetSons().size() < 2) continue;
    ForEachChild(parent, [&](QORRep& child) {
      // Relies on AddSon putting a son that is there already at the end. With children a, b and
      // sons b, a, adding a leaves b, a, and adding b then gives a, b.
      father->NodeAsBag()->AddSon(RetrieveMatchingOccurrenceNode(*this, child, father));
    });
    father->SetDirtyUptoRoot(VisSGPostProcess_Compile);
  }
}

// Deletions.

void Builder::UnregisterSceneGraphEdge(QORRep& parent, QORRep& child) try {
  const auto operation = CreateUnparentingOperation(&parent, &child);
  const VisSGEdgesOperations::MarkedEdgeInfo* const edge = _edges.GetEdgeInfo(parent, child);
  // An edge whose addition is pending has occurrences all the same where its parent was placed anew.
  const bool postpones =
      _lazyMode == LazyMode::LazyAdditionsAndDeletions && (!edge || edge->initial == Operation::deletion);
  // A postponed edge keeps its branches, marked, for a possible return. An edge that began as an
  // addition is struck from the notes instead, and whatever it has been given so far is deleted at
  // once.
  if (postpones) {
    _edges.MarkSceneGraphEdgeForDeletion(parent, child);
  } else {
    _edges.UnmarkSceneGraphEdgeForAddition(parent, child);
  }
  UnregisterSceneGraphEdgeImpl(parent, child, !postpones);
  ChildRemoved(parent, child);
} catch (const std::bad_alloc&) {
  LetGo();
}

void Builder::UnregisterSceneGraphEdgeImpl(QORRep& parent, QORRep& child, bool immediate) {
  DeleteMarkedBranchesOf(parent);
  for (Node* const top : OccurrencesOfEdge(parent, child)) {
    if (immediate) {
      DeleteOccurrenceNodeImmediate(*top);
    } else {
      top->GetFather()->SetDirtyUptoRoot(AllPostProcessesFlags());
      MarkOccurrenceSubBranchForDeletion(*top);
      // Only the top is entered; the nodes below carry just the mark and are reached through it.
      _deletedNodes.insert(top);
    }
  }
}

void Builder::UnregisterRep(QORRep& rep) try {
  const auto context = CreateUnregistrationContext(&rep);
  for (Node* const node : OccurrencesOf(rep)) {
    // A marked branch around it can't come back as it was.
    if (Node* const father = node->GetFather(); father && father->IsMarkedForDeletion()) {
      DeleteMarkedBranchesOf(rep);
      break;
    }
  }
  // Asked for anew, because the loop above may have deleted some of them.
  for (Node* const node : OccurrencesOf(rep)) DeleteOccurrenceNodeImmediate(*node);
  if (&rep != GetRootRep()) return;
  // A root without an occurrence has no last node whose end would take its hook along.
  DetachAndDeleteHook(rep);
  _edges.Clear();
  SetRootRep(nullptr);
} catch (const std::bad_alloc&) {
  LetGo();
}

void Builder::DeleteOccurrenceNodeImmediate(Node& top) {
  // Read before the branch is taken down, which detaches the node.
  VisSGOccurrenceBag* const father = top.GetFather();
  DeleteBranchImmediate(top);
  if (father) {
    father->RemoveSon(&top);
    father->SetDirtyUptoRoot(AllPostProcessesFlags());
  } else {
    SetRootNode(nullptr);
  }
  DestroyNode(&top);
}

// Leaves the node itself to the caller.
void Builder::DeleteBranchImmediate(Node& node) {
  // Works from the bottom up. Each call leaves its own node alive, so the sons are destroyed here,
  // once all their branches are done.
  for (Node* const son : node.GetSons()) DeleteBranchImmediate(*son);
  for (Node* const son : node.GetSons()) DestroyNode(son);
  QORRep& rep = *node.GetLastKnownSGNode();
  // A branch that was removed earlier can lie inside this one. Its entry must go too, or
  // PerformPostponedBranchesDeletions would later meet a destroyed node.
  if (node.IsMarkedForDeletion()) _deletedNodes.erase(&node);
  if (node.IsCullable()) DeleteOccurrenceNotification(node);
  CleanupBeforeDetach(rep, node);
  CleanupOccurrenceNode(node);
  if (rep.GetObserverHook()->EraseNode(this, node.GetFather(), &node) == 0) {
    // With its last occurrence gone the rep may end at any time, so no note may lead back to it.
    _edges.ClearEntriesOfEdgesStartingWithParent(rep);
    _reordered.erase(&rep);
    DetachAndDeleteHook(rep);
  }
  node.DetachFromSceneGraph();
}

void Builder::MarkOccurrenceSubBranchForDeletion(Node& node) {
  // Sons that are marked already are passed over with all below them, so the counter takes each
  // node once and an earlier removal keeps its own entry.
  node.ForEachAliveSon([&](Node& son) { MarkOccurrenceSubBranchForDeletion(son); });
  node.MarkForDeletion();
  ++_counters.marked;
}

void Builder::UnmarkSubBranchForDeletion(Node& node) {
  node.UnmarkForDeletion();
  for (Node* const son : node.GetSons()) {
    // A son with its own entry was removed by its own edge and stays marked. If b loses c and then
    // a loses b, adding b to a again revives b but not c.
    if (!_deletedNodes.contains(son)) UnmarkSubBranchForDeletion(*son);
  }
}

void Builder::ResurrectBranch(QORRep& parent, QORRep& child) {
  DeleteMarkedBranchesOf(parent);
  for (Node* const top : OccurrencesOfEdge(parent, child)) {
    // Occurrences that this edge's removal did not enter are left as they are.
    if (!_deletedNodes.erase(top)) continue;
    UnmarkSubBranchForDeletion(*top);
    top->SetDirtyRecursively(AllPostProcessesFlags());
    top->SetDirtyUptoRoot(AllPostProcessesFlags());
    BranchResurrected(*top);
  }
}

void Builder::DeleteMarkedBranchesOf(QORRep& rep) {
  if (_deletedNodes.empty()) return;
  std::unordered_set<Node*> tops;
  for (Node* node : OccurrencesOf(rep)) {
    if (!node->IsMarkedForDeletion()) continue;
    while (node->GetFather()->IsMarkedForDeletion()) node = node->GetFather();
    // Several occurrences of the rep can lie in the same marked branch; the set makes sure that
    // its top is deleted once.
    tops.insert(node);
  }
  for (Node* const top : tops) DeleteOccurrenceNodeImmediate(*top);
}

// Starts from the first entry each time, since deleting one branch can remove other entries as
// well.
void Builder::PerformPostponedBranchesDeletions() {
  while (!_deletedNodes.empty()) DeleteOccurrenceNodeImmediate(**_deletedNodes.begin());
}

// Catching up.

unsigned Builder::ExecuteDelayedOperations() {
  if (_deletedNodes.empty() && _reordered.empty() && _edges.EdgesCount() == 0) return 0;
  const auto operation = CreateUnparentingOperation(nullptr, nullptr);
  PerformPostponedBranchesDeletions();
  unsigned count = 0;
  for (const VisSGEdgesOperations::MarkedEdgeInfo& edge : _edges.Take()) {
    // The branches of these edges went with the postponed deletions just before.
    if (edge.current == Operation::deletion) continue;
    // Sons that are there already, because they came back or were asked for, take their turn too.
    for (Node* const son : OccurrencesOfEdge(*edge.parent, *edge.child)) son->GetFather()->AddSon(son);
    const bool registered = RegisterSceneGraphEdgeImpl(*edge.parent, *edge.child);
    // An edge that PartialOccurrenceGraphUpdate carried out early stands at addition_executed; it
    // is gone through again but not counted.
    count += registered && edge.current == Operation::addition;
  }
  // Sorted last, when the pending sons are in place.
  for (QORRep* const parent : std::exchange(_reordered, {})) SortSons(*parent);
  return count;
}

bool Builder::SanityCheckAfterExecuteDelayedOperations() const {
  return _deletedNodes.empty();
}

auto Builder::GetOccurrenceChildOf(QORRep& rep, Node* parentOccurrence, bool includeMarked) -> Node* {
  // Asking can change the graph: a pending edge to this rep is carried out first.
  Node* const node = PartialOccurrenceGraphUpdate(rep, parentOccurrence);
  return node && (includeMarked || !node->IsMarkedForDeletion()) ? node : nullptr;
}

auto Builder::PartialOccurrenceGraphUpdate(QORRep& rep, Node* parentOccurrence) -> Node* {
  Node* const known = Base::GetOccurrenceChildOf(rep, parentOccurrence, true);
  QORRep* const parent = parentOccurrence->GetSGNode();
  auto* const edge = !known && parent ? _edges.GetEdgeInfo(*parent, rep) : nullptr;
  if (!edge || edge->current == Operation::deletion) return known;
  // The edge stays noted, so its sons still take their turn in ExecuteDelayedOperations.
  if (edge->current == Operation::addition) edge->current = Operation::addition_executed;
  // The father is replaced if it is a leaf.
  const Node* const above = parentOccurrence->GetFather();
  const auto operation = CreateParentingOperation(parent, &rep);
  RegisterSceneGraphEdgeImpl(*parent, rep);
  // The given father may be gone by now, so the new one is looked up from the node above, which
  // was read beforehand.
  return RetrieveMatchingOccurrenceNode(*this, rep, RetrieveMatchingOccurrenceNode(*this, *parent, above));
}
