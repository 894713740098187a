#include "occurrence/NodesSet.h"

void NodesSet::Insert(Node* father, Node* node) {
  const Node* const key = father ? father : node;
  if (!node || key == _firstKey) return;
  if (IsEmpty()) {
    _firstKey = key;
    _first = node;
    return;
  }
  if (!_others) _others = std::make_unique<std::unordered_map<const Node*, Node*>>();
  _others->try_emplace(key, node);
}

bool NodesSet::Erase(Node* father, Node* node) {
  const Node* const key = father ? father : node;
  if (node && key == _firstKey && node == _first) {
    _firstKey = _first = nullptr;
    return true;
  }
  if (!_others || _others->erase(key) == 0) return false;
  if (_others->empty()) _others.reset();
  return true;
}
