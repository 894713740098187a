#pragma once

#include <memory>
#include <vector>

#include "occurrence/VisSGObserver.h"

class VisSGDumpCtx;

// An observer that owns a tree of occurrences, and the ways between that tree and the reps. Searches append
// to their lists, and pass through reps that have a view of the observer but no occurrence.
class QOR_EXPORT VisSGOccurrenceGraphObserverBase : public VisSGObserver {
 public:
  using Node = VisSGOccurrenceNode;
  using Nodes = std::vector<Node*>;
  using Reps = std::vector<QORRep*>;
  using Sets = std::vector<const NodesSet*>;
  using Base = VisSGOccurrenceGraphObserverBase;

  ~VisSGOccurrenceGraphObserverBase() override;
  virtual void DestroyNode(Node* node) = 0;
  virtual void FlushDeferredTasks() = 0;

  Node* GetRootNode() const { return rootNode_; }
  bool HasRootNode() const { return rootNode_; }
  VisSGObserverAllocationTable& AllocationTable() { return _table; }
  // Whether the variable "VisSGObsDump" is 1.
  static bool EnableObsDump();
  VisSGDumpCtx* GetDumpCtx() const { return _dump.get(); }

  // Null for a rep that the observer doesn't know.
  const NodesSet* GetOccurrencesNodes(QORRep& rep) const;
  // Whether it has any, or else whether none of them is marked for deletion.
  bool HasOccurrenceNodes(QORRep& rep, bool anyNode) const;
  virtual Node* GetOccurrenceChildOf(QORRep& rep, Node* parentOccurrence, bool includeMarked = false);
  static Node* RetrieveMatchingOccurrenceNode(const Base& observer, QORRep& rep, const Node* father);

  // Both replace the list by the occurrences that the path takes below `start`. The first wants the path to
  // begin right below it, and stops at an unknown rep; the second passes over those.
  static void ResolveRepPath(const Base& observer, const QORRepPath& path, Nodes& nodes, Node* start);
  static void GetNodeListForRepPath(const Base& observer, const QORRepPath& path, Nodes& nodes, Node* start);

  static void RetrieveOccurrencesNodesOrParentsOccurrencesNodes(const Base& observer, QORRep& rep,
                                                                Nodes& nodes, bool recurse,
                                                                bool includeMarked);
  static void RetrieveParentsOccurrencesNodes(const Base& observer, QORRep& rep, Nodes& nodes, bool recurse,
                                              bool includeMarked);
  static void RetrieveOccurrencesNodesOrChildrenOccurrencesNodes(const Base& observer, QORRep& rep,
                                                                 Nodes& nodes, bool recurse,
                                                                 bool includeMarked);
  static void RetrieveChildrenOccurrencesNodes(const Base& observer, QORRep& rep, Nodes& nodes, bool recurse,
                                               bool includeMarked);

  // The nearest reps with occurrences, or their sets. The forms "_Own" begin with the rep itself.
  static void FindFatherRepList(const Base& observer, QORRep& rep, Reps& reps);
  static void FindFatherRepList_Own(const Base& observer, QORRep& rep, Reps& reps);
  static void FindChildRepList(const Base& observer, QORRep& rep, Reps& reps);
  static void FindChildRepList_Own(const Base& observer, QORRep& rep, Reps& reps);
  static void FindFatherNodesSetList(const Base& observer, QORRep& rep, Sets& sets);
  static void FindFatherNodesSetList_Own(const Base& observer, QORRep& rep, Sets& sets);
  static void FindChildNodesSetList(const Base& observer, QORRep& rep, Sets& sets);
  static void FindChildNodesSetList_Own(const Base& observer, QORRep& rep, Sets& sets);
  // Whether the observer also reaches one of the rep's children by another parent.
  static bool NeedMultiFather(const Base& observer, QORRep& rep);

 protected:
  VisSGOccurrenceGraphObserverBase();
  void SetRootNode(Node* node) { rootNode_ = node; }

 private:
  Node* rootNode_ = nullptr;
  std::unique_ptr<VisSGDumpCtx> _dump;
  VisSGObserverAllocationTable _table;
};
