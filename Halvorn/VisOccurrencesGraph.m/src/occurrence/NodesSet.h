#pragma once

#include <algorithm>
#include <functional>

#include "occurrence/VisSGOccurrenceNode.h"

// The occurrences of one rep, at most one under each father. Most reps occur once, which takes two pointers
// and no map. Insert and Erase spoil a walk.
class QOR_EXPORT NodesSet {
 public:
  using Node = VisSGOccurrenceNode;
  enum EraseBehavior { Shrink = 0, KeepMap = 1 };

  NodesSet() = default;
  NodesSet(const NodesSet&) = delete;
  NodesSet& operator=(const NodesSet&) = delete;
  ~NodesSet() { Clear(); }

  // The root has no father. A father that has its node keeps it.
  void Insert(const Node* father, Node* node);
  bool Erase(const Node* father, Node* node, EraseBehavior behavior = Shrink);
  void Reserve(size_t count);
  void Clear();

  Node* FindOccurrenceChildOf(const Node* father) const;
  Node* FindOccurrenceWithoutParent() const;
  Node* FirstOccurrence() const { return IsEmpty() ? nullptr : *begin(); }
  Node* FirstParent() const { return IsEmpty() ? nullptr : (*begin())->GetFather(); }
  Node* const* begin() const { return GetNodes().data(); }
  Node* const* end() const { return begin() + InstancesCount(); }
  bool Any(auto&& test) const {
    return std::ranges::any_of(GetNodes(), [&](const Node* node) { return std::invoke(test, *node); });
  }

  size_t InstancesCount() const { return GetNodes().size(); }
  int InstancesCountInt() const { return static_cast<int>(InstancesCount()); }
  bool IsEmpty() const { return InstancesCount() == 0; }
  size_t DeadInstancesCount() const { return std::ranges::count_if(GetNodes(), &Node::IsMarkedForDeletion); }
  size_t AliveInstancesCount() const { return InstancesCount() - DeadInstancesCount(); }
  bool InstancesAreAllAlive() const { return !Any(&Node::IsMarkedForDeletion); }
  bool IsTwoPointersImplementation() const { return _key; }
  bool IsMapImplementation() const { return !_key; }
  // Whether each node is found under its father.
  bool SanityCheck() const;
  size_t getSizeInBytes() const;

 private:
  struct Map;
  Node::Sons GetNodes() const { return _key ? Node::Sons(&_node, 1) : GetMapNodes(); }
  Node::Sons GetMapNodes() const;
  Map& MakeMap();

  const Node* _key = nullptr;  // of the only node: its father, or itself
  union {
    Node* _node;
    Map* _map = nullptr;
  };
};
