/*
 * Shares equal decal combinations as paths in a tree of nodes. GetNode walks down from the parent,
 * finding each step in a hash table or adding a child, and ReleaseNode takes unused nodes off
 * again from the bottom up. Both mark the structure dirty when nodes come or go, and RefreshTree
 * then renumbers the tree, which IsAncestorOf relies on.
 */
#include "materials/QORDecalTree.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>

namespace {

using Node = QORDecalTree::Node;

bool Match(const QORDecalTree::Item& a, const QORDecalTree::Item& b) {
  return a.decalProj == b.decalProj && a.material == b.material && a.userData == b.userData &&
         std::memcmp(&a.uvPlacement, &b.uvPlacement, sizeof(a.uvPlacement)) == 0;
}

// Made from the same fields that Match compares, plus the parent. Matrix and application stay out,
// so UpdateTransform can change a node without moving it in the table.
size_t GetKey(const Node* parent, const QORDecalTree::Item& item) {
  const void* const parts[] = {parent, item.decalProj, item.material, item.userData};
  const auto hash = [](const void* bytes, size_t size) {
    return std::hash<std::string_view>()({static_cast<const char*>(bytes), size});
  };
  return hash(parts, sizeof parts) ^ hash(&item.uvPlacement, sizeof item.uvPlacement);
}

// A node shares its first number with its first child. The depth is the number of decals on one part.
struct Numbering {
  // The entry number rises only after some node was left. A with children B and C gets A 1/3, B
  // 1/1 and C 2/2, so A encloses both, while B and C don't enclose each other.
  void Number(Node& node) {
    if (std::exchange(hasLeft, false)) ++entry;
    node.preOrder = entry;
    for (Node& child : node.children) Number(child);
    node.postOrder = exit++;
    hasLeft = true;
  }

  uint32_t entry = 1, exit = 1;
  bool hasLeft = false;
};

}  // namespace

QORDecalTree::~QORDecalTree() = default;

void QORDecalTree::Release() {
  if (--_references == 0) delete this;
}

const Node* QORDecalTree::GetNode(const Node* parent, const std::vector<Item>& items) {
  auto* node = const_cast<Node*>(parent);
  for (const Item& item : items) {
    const size_t key = GetKey(node, item);
    const auto [first, last] = _nodes.equal_range(key);
    // Different parents and items can share a hash, so the candidates are compared in full.
    const auto found = std::find_if(first, last, [&](const auto& entry) {
      return entry.second->parent == node && Match(entry.second->item, item);
    });
    if (found != last) {
      node = found->second;
      continue;
    }
    std::list<Node>& children = GetChildren(node);
    const auto place = children.insert(children.end(), Node{{}, item, node});
    // The node keeps its own position so that ReleaseNode can erase it without a search. List
    // nodes don't move, so this and the pointers in the table stay valid.
    place->place = place;
    node = _nodes.emplace(key, &*place)->second;
    _structureDirty = true;
  }
  // Only the last node is counted; those above it live through their children. Without items this
  // counts the parent itself.
  if (node) ++node->references;
  return node;
}

void QORDecalTree::ReleaseNode(const Node* released) {
  auto* node = const_cast<Node*>(released);
  if (node && node->references > 0) --node->references;
  // Removing a leaf can leave its parent unused too. When B under A was the only combination,
  // releasing B removes both.
  while (node && node->references == 0 && node->children.empty()) {
    Node* const unused = std::exchange(node, node->parent);
    // The key has to be computed while the node still exists, so the table entry goes first and
    // the list entry, which owns the node, after it.
    const auto [first, last] = _nodes.equal_range(GetKey(node, unused->item));
    _nodes.erase(std::find_if(first, last, [&](const auto& entry) { return entry.second == unused; }));
    GetChildren(node).erase(unused->place);
    _structureDirty = true;
  }
}

void QORDecalTree::UpdateTransform(const Node* node, const QOR4x4Matrix& matrix) {
  if (!node) return;
  const_cast<Node*>(node)->item.matrix = matrix;
  _transformDirty = true;
}

bool QORDecalTree::RefreshTree() {
  if (!std::exchange(_structureDirty, false)) return false;
  Numbering numbering;
  for (Node& node : _top) numbering.Number(node);
  return true;
}

void QORDecalTree::Visit(Visitor& visitor) const {
  std::vector<const Node*> queue;
  for (const Node& node : _top) queue.push_back(&node);
  // Goes by index because the queue grows, and may reallocate, during the loop. It holds plain
  // pointers, so the visitor must not release nodes.
  for (size_t next = 0; next < queue.size(); ++next) {
    for (const Node& child : queue[next]->children) queue.push_back(&child);
    visitor.Visit(*queue[next]);
  }
}
