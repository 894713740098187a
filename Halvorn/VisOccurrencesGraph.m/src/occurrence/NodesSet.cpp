/*
 * Holds occurrence nodes under the father they belong to, with one node for each key; a node
 * without a father is its own key. A single entry lives in _key and _node without any allocation,
 * and a second one moves both into a Map on the heap. _key tells the two forms apart, so code must
 * test it before it uses _map. Erase can lead back to the single form.
 */
#include "occurrence/NodesSet.h"

#include <memory>
#include <vector>

#include "occurrence/VisSGPointerMap.h"

// The nodes lie densely, for walks; the last fills the place of one that goes.
struct NodesSet::Map {
  VisSGPointerMap<uint32_t> places;
  std::vector<const Node*> keys;
  std::vector<Node*> nodes;

  void Insert(const Node* key, Node* node) {
    // A key that is already there keeps its first node; the new one is dropped.
    if (!places.try_emplace(key, static_cast<uint32_t>(nodes.size())).second) return;
    keys.push_back(key);
    nodes.push_back(node);
  }

  bool Erase(const Node* key) {
    const auto found = places.find(key);
    if (found == places.end()) return false;
    const uint32_t place = found->second;
    // The last key must get its new place before `key` is erased, as both may be the same and the
    // lookup would then find nothing. Erasing A from A, B, C gives C place 0 and leaves C, B.
    places.at(keys.back()) = place;
    places.erase(key);
    keys[place] = keys.back(), keys.pop_back();
    nodes[place] = nodes.back(), nodes.pop_back();
    return true;
  }
};

auto NodesSet::GetMapNodes() const -> Node::Sons {
  return _map ? Node::Sons(_map->nodes) : Node::Sons();
}

auto NodesSet::MakeMap() -> Map& {
  if (!_key && _map) return *_map;
  // The new map is filled before any member changes, so an exception while inserting leaves the
  // single entry intact.
  auto map = std::make_unique<Map>();
  if (_key) map->Insert(_key, _node);
  _key = nullptr;
  return *(_map = map.release());
}

void NodesSet::Insert(const Node* father, Node* node) {
  const Node* const key = father ? father : node;
  if (!node || key == _key) return;
  if (_key || _map) return MakeMap().Insert(key, node);
  _key = key;
  _node = node;
}

bool NodesSet::Erase(const Node* father, Node* node, EraseBehavior behavior) {
  const Node* const key = father ? father : node;
  if (_key ? key != _key || node != _node : !_map || !_map->Erase(key)) return false;
  if (_key || _map->nodes.empty()) {
    Clear();
  } else if (behavior == Shrink && _map->nodes.size() == 1) {
    // The entry is copied out of the map before the map is deleted. With another behaviour than
    // Shrink, a map of one node stays, ready for further inserts.
    const Map* const map = _map;
    _key = map->keys[0];
    _node = map->nodes[0];
    delete map;
  }
  return true;
}

void NodesSet::Reserve(size_t count) {
  // Fewer than two nodes fit the single form, so no map is made for them.
  if (count >= 2) MakeMap().places.reserve(count);
}

void NodesSet::Clear() {
  if (!_key) delete _map;
  _key = nullptr;
  _map = nullptr;
}

auto NodesSet::FindOccurrenceChildOf(const Node* father) const -> Node* {
  if (!father) return FindOccurrenceWithoutParent();
  if (_key) return _key == father && _node != father ? _node : nullptr;
  if (!_map) return nullptr;
  const auto found = _map->places.find(father);
  return found == _map->places.end() ? nullptr : _map->nodes[found->second];
}

// A root is filed under itself, so a null father gives no key to look up and the nodes are walked
// until the first root.
auto NodesSet::FindOccurrenceWithoutParent() const -> Node* {
  const auto root = std::ranges::find_if(*this, &Node::IsRootNode);
  return root == end() ? nullptr : *root;
}

bool NodesSet::SanityCheck() const {
  // A node with a null father is checked against the first root found, so a second root in the set
  // fails the check.
  return !Any([&](const Node& node) { return FindOccurrenceChildOf(node.GetFather()) != &node; });
}

size_t NodesSet::getSizeInBytes() const {
  if (_key || !_map) return sizeof *this;
  // An estimate: `keys` isn't asked but counted as large as `nodes`, since both grow together.
  return sizeof *this + sizeof(Map) +
         (3 * _map->places.bucket_count() + 2 * _map->nodes.capacity()) * sizeof(void*);
}
