#pragma once

#include <memory>

#include "base/QORVisHashTable.h"

// Node of a tree of paths. It owns its children, keeps them in the order of their coming, and finds one by
// its key in constant time. `Node` is the derived class.
template <class Node>
class QORVisPathNode {
 public:
  QORVisPathNode() = default;
  QORVisPathNode(const QORVisPathNode&) = delete;
  QORVisPathNode& operator=(const QORVisPathNode&) = delete;
  ~QORVisPathNode() { DeleteChildren(); }

  void* GetKey() const { return _key; }
  Node* GetParent() const { return _parent; }
  Node* GetFirstChild() const { return _firstChild; }
  Node* GetNextSibling() const { return _next; }

  Node* FindChild(void* key) const {
    if (_index) {
      const QORVisHashTable::Record* const record = _index->LocateBucket(key);
      return record ? static_cast<Node*>(record->value) : nullptr;
    }
    Node* child = _firstChild;
    while (child && child->_key != key) child = child->_next;
    return child;
  }

  // No other child has the key.
  Node& AddChild(void* key) {
    Node* const child = new Node;
    child->_key = key;
    child->_parent = static_cast<Node*>(this);
    child->_previous = _lastChild;
    (_lastChild ? _lastChild->_next : _firstChild) = child;
    _lastChild = child;
    ++_childCount;
    if (_index) {
      _index->Insert(key, child);
    } else if (_childCount > MostWithoutIndex) {
      _index = std::make_unique<QORVisHashTable>();
      for (Node* each = _firstChild; each; each = each->_next) _index->Insert(each->_key, each);
    }
    return *child;
  }

  void DeleteChild(Node& child) {
    if (_index) _index->Remove(child._key);
    (child._previous ? child._previous->_next : _firstChild) = child._next;
    (child._next ? child._next->_previous : _lastChild) = child._previous;
    --_childCount;
    delete &child;
  }

  void DeleteChildren() {
    _index.reset();
    while (_firstChild) DeleteChild(*_firstChild);
  }

  // Deletes the node, and those above it, as far as they lead to no entry.
  static void Prune(Node* node) {
    while (node->_parent && !node->_firstChild && !node->entry) {
      Node* const parent = node->_parent;
      parent->DeleteChild(*node);
      node = parent;
    }
  }

 private:
  static constexpr int MostWithoutIndex = 4;

  void* _key = nullptr;
  Node* _next = nullptr;
  Node* _previous = nullptr;
  Node* _parent = nullptr;
  Node* _firstChild = nullptr;
  Node* _lastChild = nullptr;
  std::unique_ptr<QORVisHashTable> _index;
  int _childCount = 0;
};
