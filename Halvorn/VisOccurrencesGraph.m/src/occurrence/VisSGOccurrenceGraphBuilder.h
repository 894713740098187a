#pragma once

#include <unordered_set>

#include "occurrence/VisSGEdgesOperations.h"
#include "occurrence/VisSGOccurrenceGraphObserverBase.h"
#include "occurrence/VisSGOperationContext.h"

// How many occurrences were told of since the last dispatch, and how many there are.
struct VisSGNotificationCounters {
  uint64_t created = 0, modified = 0, marked = 0, deleted = 0, alive = 0;
};

// Turns edges that come and go into branches of the tree. A lazy builder only records additions until
// somebody asks; one that postpones deletions marks a removed branch, so that it keeps its nodes and ids if
// its edge comes back. A marked branch whose own structure is edited ends at once. The derived class makes
// the nodes.
//
// Edits of the scene need no memory of it: when there is none it lets go, and whoever wants the tree makes
// another observer.
class QOR_EXPORT VisSGOccurrenceGraphBuilder : public VisSGOccurrenceGraphObserverBase {
 public:
  enum class LazyMode { Immediate = 0, LazyAdditions = 1, LazyAdditionsAndDeletions = 2 };

  void RegisterRootRep(QORRep& rep) override;
  void RegisterSceneGraphEdge(QORRep& parent, QORRep& child) override;
  void UnregisterSceneGraphEdge(QORRep& parent, QORRep& child) override;
  void UnregisterRep(QORRep& rep) override;
  void ChildrenReordered(QORRep& parent) override;
  // Builds the child's branches anew.
  virtual void ObservableStatusModified(QORRep* parentRep, QORRep& child);
  // Observes nothing from now on. For a tree that somebody has left half done.
  void LetGo();
  bool HasLetGo() const { return _hasLetGo; }

  LazyMode GetLazyMode() const { return _lazyMode; }
  // Has no say where deletions are postponed.
  void SetLazyEdgesAdditions(bool lazy);
  void dbgForceLazyEdgesAddition(bool lazy) { SetLazyEdgesAdditions(lazy); }
  // Of the process: from mode 2 on, up to 4, observers postpone deletions. At first that of the variable
  // "VisSgForceNodesDeletionMode".
  static void dbgForceNodesDeletionMode(int mode);
  static bool DelayedNodesDeletion();
  // Answers how many edges got occurrences.
  unsigned ExecuteDelayedOperations();
  bool SanityCheckAfterExecuteDelayedOperations() const;

  // Both build what is pending of it.
  Node* GetOccurrenceChildOf(QORRep& rep, Node* parentOccurrence, bool includeMarked = false) override;
  Node* PartialOccurrenceGraphUpdate(QORRep& rep, Node* parentOccurrence);
  const NodesSet* FindOccurrencesNodes(QORRep& rep) const { return GetOccurrencesNodes(rep); }
  bool IsRepRegistered(QORRep& rep) const { return HasOccurrenceNodes(rep, true); }
  const VisSGNotificationCounters& GetNotificationCounters() const { return _counters; }

  virtual VisSGPostProcessFlags AllPostProcessesFlags() const = 0;

 protected:
  VisSGOccurrenceGraphBuilder();

  // Makes the branch of a rep below a node, or the whole tree. Answers the father, which a leaf can't stay.
  virtual VisSGOccurrenceBag* RegisterRep_Internal(QORRep& rep, Node* father,
                                                   VisSGOccurrenceModifiedFlags inherited) = 0;
  // A branch is back, and has missed the edits of the meantime.
  virtual void BranchResurrected(Node& top) = 0;
  // The rep lost a child, which may have had no occurrence.
  virtual void ChildRemoved(QORRep& parent, QORRep& child) = 0;
  virtual void DeleteOccurrenceNotification(Node& node) = 0;
  virtual void CleanupBeforeDetach(QORRep&, Node&) {}
  virtual void CleanupOccurrenceNode(Node&) {}
  virtual VisSGParentingOperation CreateParentingOperation(QORRep* parent, QORRep* child) = 0;
  virtual VisSGUnparentingOperation CreateUnparentingOperation(QORRep* parent, QORRep* child) = 0;
  virtual VisSGRegistrationContext CreateRegistrationContext(QORRep* rep) = 0;
  virtual VisSGUnregistrationContext CreateUnregistrationContext(QORRep* rep) = 0;

  VisSGNotificationCounters _counters;

 private:
  // A copy, for walks that change the set.
  Nodes OccurrencesOf(QORRep& rep) const;
  Nodes OccurrencesOfEdge(QORRep& parent, QORRep& child) const;
  bool RegisterSceneGraphEdgeImpl(QORRep& parent, QORRep& child);
  void UnregisterSceneGraphEdgeImpl(QORRep& parent, QORRep& child, bool immediate);
  void DeleteOccurrenceNodeImmediate(Node& top);
  void DeleteBranchImmediate(Node& node);
  void LetGoOf(const Node& node);
  void MarkOccurrenceSubBranchForDeletion(Node& node);
  void UnmarkSubBranchForDeletion(Node& node);
  void ResurrectBranch(QORRep& parent, QORRep& child);
  void DeleteMarkedBranchesOf(QORRep& rep);
  void PerformPostponedBranchesDeletions();
  void SortSons(QORRep& parent);

  VisSGEdgesOperations _edges;
  std::unordered_set<Node*> _deletedNodes;  // the tops of the marked branches
  std::unordered_set<QORRep*> _reordered;
  LazyMode _lazyMode;
  bool _hasLetGo = false;
};
