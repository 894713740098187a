#pragma once

#include <array>
#include <list>
#include <unordered_map>
#include <vector>

#include "geometry/QOR4x4Matrix.h"

class QORDecalProjector;
class QORGraphicMaterial;
class VisMaterialApplication;

// The combinations of decals in a scene: a node stands for the decals on the path from the top to it. It
// lives while somebody counts it or it has children. Counted, and used by the one thread that edits the
// scene.
class QOR_EXPORT QORDecalTree {
 public:
  // Holds no references. Application and matrix don't tell items apart.
  struct Item {
    const QORDecalProjector* decalProj = nullptr;
    VisMaterialApplication* application = nullptr;
    QORGraphicMaterial* material = nullptr;
    QOR4x4Matrix matrix;                              // of the projector, in the world
    std::array<float, 4> uvPlacement = {0, 0, 0, 1};  // translation u and v, rotation, scale
    void* userData = nullptr;
  };

  struct Node {
    // Whether the other's combination begins with this one. Holds after RefreshTree.
    bool IsAncestorOf(const Node& other) const {
      return preOrder <= other.preOrder && other.postOrder <= postOrder;
    }

    std::list<Node> children;
    Item item;
    Node* parent = nullptr;
    std::list<Node>::iterator place{};  // among its siblings
    uint32_t references = 0;
    uint32_t preOrder = 0, postOrder = 0;
  };

  class Visitor {
   public:
    virtual void Visit(const Node& node) = 0;

   protected:
    ~Visitor() = default;
  };

  QORDecalTree() = default;
  QORDecalTree(const QORDecalTree&) = delete;
  QORDecalTree& operator=(const QORDecalTree&) = delete;
  void AddRef() { ++_references; }
  void Release();

  // The parent's combination (null: none) followed by the items, counted for the caller.
  const Node* GetNode(const Node* parent, const std::vector<Item>& items);
  void ReleaseNode(const Node* node);
  void UpdateTransform(const Node* node, const QOR4x4Matrix& matrix);
  // Numbers the nodes; false when none came or went since the last time.
  bool RefreshTree();
  // Level by level.
  void Visit(Visitor& visitor) const;

  void SetDirtyMaterials() { _materialsDirty = true; }
  void ClearDirtyMaterials() { _materialsDirty = false; }
  bool MaterialsDirty() const { return _materialsDirty; }
  void SetDirtyTransform() { _transformDirty = true; }
  void ClearDirtyTransform() { _transformDirty = false; }
  bool TransformDirty() const { return _transformDirty; }

 protected:
  virtual ~QORDecalTree();

 private:
  std::list<Node>& GetChildren(Node* parent) { return parent ? parent->children : _top; }

  std::list<Node> _top;
  // By parent and item: each part of a large scene may have a decal of its own.
  std::unordered_multimap<size_t, Node*> _nodes;
  uint32_t _references = 1;
  bool _structureDirty = false;
  bool _transformDirty = false;
  bool _materialsDirty = false;
};
