/*
 * Shows a scene graph as the recorded edits will leave it, without touching the reps. Reps that
 * take part in an edit get a node; others are answered from the real graph. For a pair of nodes,
 * _edges overrides the real link: true means appended, false removed, and no entry leaves the real
 * link in force.
 */
#include "scenegraph/QORSGReadWriteTransactionImplStateTree.h"

#include "graph/QORBagChildren.h"

using StateTree = QORSGReadWriteTransactionImplStateTree;

// The node of a rep that was destroyed, say after a rollback, leaves the tree here.
StateTree::Node* StateTree::FindNode(QORRep* rep) {
  const auto found = _nodesByRep.find(rep);
  if (found == _nodesByRep.end()) return nullptr;
  Node* const node = found->second;
  if (!node->link.IsGone()) return node;
  for (Node* const parent : node->linkedParents) parent->children.RemoveUnique(rep);
  // Just the map entry goes. The node stays in _nodes, so pointers to it in _edges remain valid,
  // and a new rep at the same address gets a node and edges of its own.
  _nodesByRep.erase(found);
  return nullptr;
}

StateTree::Node& StateTree::MakeNode(QORRep& rep) {
  if (Node* const node = FindNode(&rep)) return *node;
  // The map, the edges and the parent lists keep this address, so _nodes must not move its
  // elements.
  return *(_nodesByRep[&rep] = &_nodes.emplace_back(&rep));
}

// Until the first call a node lists just its appended children. With real children a, b, c, where
// b was removed and d appended, the result is a, c, d.
const list<QORRep>& StateTree::GetAllChildren(Node& node) {
  if (node.hasAllChildren) return node.children;
  list<QORRep> all;
  for (unsigned i = 0; QORRep* const child = QORSGGetChild(*node.link.GetAddress(), i); ++i) {
    // Skips a child with an edge of either value: a removed one is gone, and an appended one
    // follows in the next loop.
    if (!_edges.contains({&node, FindNode(child)})) all.AppendItem(child);
  }
  for (QORRep* const child : node.children) all.AppendItem(child);
  node.children.swap(all);
  node.hasAllChildren = true;
  return node.children;
}

unsigned StateTree::CountChildren(QORRep& rep) {
  Node* const node = FindNode(&rep);
  return node ? GetAllChildren(*node).Size() : QORSGCountChildren(rep);
}

QORRep* StateTree::GetChild(QORRep& rep, unsigned position) {
  Node* const node = FindNode(&rep);
  if (!node) return QORSGGetChild(rep, position);
  QORRep* const child = GetAllChildren(*node)[static_cast<int>(position)];
  // FindNode gives null both for a rep without a node and for one that was destroyed, so the map
  // is asked first. A destroyed child is dropped, and its position answers null this once.
  if (!_nodesByRep.contains(child) || FindNode(child)) return child;
  node->children.RemoveItem(child);
  return nullptr;
}

// One cursor runs through two lists: with two real parents, 0 and 1 are those, and 2 is the first
// appended one. Real parents with an edge are skipped, being either removed or listed among the
// appended.
QORRep* StateTree::NextOfAllParents(QORRep& rep, int& cursor) {
  const Node* const node = FindNode(&rep);
  const int realCount = rep.QORRep::GetNbParents();
  while (cursor < realCount) {
    QORRep* const parent = rep.QORRep::GetRepParents(cursor++);
    if (!node || !_edges.contains({FindNode(parent), node})) return parent;
  }
  while (const Node* const parent = node ? node->linkedParents[cursor++ - realCount] : nullptr) {
    if (!parent->link.IsGone()) return parent->link.GetAddress();
  }
  return nullptr;
}

QORRep* StateTree::NextParent(QORRep& rep, int& cursor) {
  const QORParentsLock lock;  // other threads may be ending bags that share it
  while (QORRep* const parent = NextOfAllParents(rep, cursor)) {
    if (Contains(parent)) return parent;
  }
  return nullptr;
}

// Climbs through parents outside this graph as well, unlike NextParent, so a cycle that closes
// there is also found.
bool StateTree::LeadsUpTo(QORRep* rep, const QORRep* ancestor) {
  const QORParentsLock lock;
  return QORSGLeadsUpTo(rep, ancestor,
                        [this](QORRep& below, int& cursor) { return NextOfAllParents(below, cursor); });
}

bool StateTree::WouldCloseCycle(QORRep& parent, QORRep& child) {
  if (&parent == &child) return true;
  const Node* const node = FindNode(&child);
  // Nothing can lie below a child that has no children, real or appended, which spares the climb.
  const bool hasChildren = QORSGCountChildren(child) > 0 || (node && node->children.Size() > 0);
  return hasChildren && LeadsUpTo(&parent, &child);
}

void StateTree::Link(QORRep& parent, QORRep& child) {
  Node &above = MakeNode(parent), &below = MakeNode(child);
  const auto [edge, isNew] = _edges.try_emplace({&above, &below}, false);
  // Appending the same child twice changes nothing the second time.
  if (std::exchange(edge->second, true)) return;
  // A real child that is appended once more keeps one place.
  if (isNew && above.hasAllChildren && QORBagChildren::IsChildOf(child, parent))
    above.children.RemoveItem(&child);
  above.children.AppendItem(&child);
  below.linkedParents.AppendItem(&above);
}

void StateTree::Unlink(QORRep& parent, QORRep& child) {
  Node &above = MakeNode(parent), &below = MakeNode(child);
  // Creates the edge if there is none, so that a real link is hidden from now on.
  const bool wasLinked = std::exchange(_edges[{&above, &below}], false);
  if (wasLinked) below.linkedParents.RemoveUnique(&above);
  // Otherwise the list doesn't hold the child yet, and GetAllChildren will leave it out because of
  // the edge.
  if (wasLinked || above.hasAllChildren) above.children.RemoveUnique(&child);
}
