#include "materials/QORDecalTree.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {

using Node = QORDecalTree::Node;

bool Match(const QORDecalTree::Item& a, const QORDecalTree::Item& b) {
  return a.decalProj == b.decalProj && a.material == b.material && a.userData == b.userData &&
         std::memcmp(&a.uvPlacement, &b.uvPlacement, sizeof(a.uvPlacement)) == 0;
}

// A node shares its first number with its first child. The depth is the number of decals on one part.
struct Numbering {
  void Number(Node& node) {
    if (std::exchange(hasLeft, false)) ++entry;
    node.preOrder = entry;
    for (const auto& child : node.children) Number(*child);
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
    Nodes& children = GetChildren(node);
    auto found = std::ranges::find_if(children, [&](const auto& child) { return Match(child->item, item); });
    if (found == children.end()) {
      found = children.emplace(found, new Node{{}, item, node});
      _structureDirty = true;
    }
    node = found->get();
  }
  if (node) ++node->references;
  return node;
}

void QORDecalTree::ReleaseNode(const Node* released) {
  auto* node = const_cast<Node*>(released);
  if (node && node->references > 0) --node->references;
  while (node && node->references == 0 && node->children.empty()) {
    const Node* const unused = std::exchange(node, node->parent);
    std::erase_if(GetChildren(node), [&](const auto& child) { return child.get() == unused; });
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
  for (const auto& node : _top) numbering.Number(*node);
  return true;
}

void QORDecalTree::Visit(Visitor& visitor) const {
  std::vector<const Node*> queue;
  for (const auto& node : _top) queue.push_back(node.get());
  for (size_t next = 0; next < queue.size(); ++next) {
    for (const auto& child : queue[next]->children) queue.push_back(child.get());
    visitor.Visit(*queue[next]);
  }
}
