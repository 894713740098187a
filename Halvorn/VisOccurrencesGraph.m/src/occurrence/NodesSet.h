#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <unordered_map>

#include "System/QORExport.h"
#include "occurrence/VisSGOccurrenceNode.h"

// The occurrences of one rep, at most one under each father. Most reps occur once, which takes no map.
class QOR_EXPORT NodesSet {
 public:
  using Node = VisSGOccurrenceNode;

  // The root has no father. A father that has its node keeps it.
  void Insert(Node* father, Node* node);
  bool Erase(Node* father, Node* node);
  void Clear() { *this = NodesSet(); }

  size_t InstancesCount() const { return (_first != nullptr) + (_others ? _others->size() : 0); }
  bool IsEmpty() const { return InstancesCount() == 0; }
  bool Any(auto&& test) const {
    const auto passes = [&](const auto& entry) { return std::invoke(test, *entry.second); };
    return (_first && std::invoke(test, *_first)) || (_others && std::ranges::any_of(*_others, passes));
  }

 private:
  const Node* _firstKey = nullptr;
  Node* _first = nullptr;
  std::unique_ptr<std::unordered_map<const Node*, Node*>> _others;
};
