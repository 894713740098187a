#pragma once

#include <deque>
#include <unordered_map>

#include "scenegraph/QORSGRepLinks.h"

// What a read-write transaction has changed around one rep.
struct QORSGReadWriteTransactionImplStateNode {
  explicit QORSGReadWriteTransactionImplStateNode(QORRep* rep) : link(rep) {}

  QORSGRepLink link;
  // By position. Only those that were linked here, until somebody asks for all.
  list<QORRep> children;
  bool hasAllChildren = false;
  list<QORSGReadWriteTransactionImplStateNode> linkedParents;
};

// The graph as a read-write transaction sees it: the real one, with the links that were recorded in place of
// the real ones, whether committed or not. Children that were linked here come after the others.
//
// Only reps that were touched have a node, so a transaction costs nothing for the rest of the graph.
class QORSGReadWriteTransactionImplStateTree {
 public:
  explicit QORSGReadWriteTransactionImplStateTree(QORRep* root) : _root(root) {}

  QORRep* GetRoot() const { return _root; }
  bool Contains(QORRep* rep) { return _root && LeadsUpTo(rep, _root); }
  // Whether the child is the parent or lies above it.
  bool WouldCloseCycle(QORRep& parent, QORRep& child);

  unsigned CountChildren(QORRep& rep);
  QORRep* GetChild(QORRep& rep, unsigned position);
  // The parents that lie in the graph, one by one, for a cursor that starts at 0; then null.
  QORRep* NextParent(QORRep& rep, int& cursor);

  void Link(QORRep& parent, QORRep& child);
  void Unlink(QORRep& parent, QORRep& child);

 private:
  using Node = QORSGReadWriteTransactionImplStateNode;
  using Edge = std::pair<const Node*, const Node*>;  // parent and child
  struct EdgeHash {
    size_t operator()(const Edge& edge) const {
      return reinterpret_cast<uintptr_t>(edge.first) * 31 + reinterpret_cast<uintptr_t>(edge.second);
    }
  };

  Node* FindNode(QORRep* rep);
  Node& MakeNode(QORRep& rep);
  const list<QORRep>& GetAllChildren(Node& node);
  QORRep* NextOfAllParents(QORRep& rep, int& cursor);
  bool LeadsUpTo(QORRep* rep, const QORRep* ancestor);

  QORRep* const _root;
  std::deque<Node> _nodes;
  std::unordered_map<const QORRep*, Node*> _nodesByRep;
  // Those for which the real graph no longer counts, and whether they exist.
  std::unordered_map<Edge, bool, EdgeHash> _edges;
};
