#pragma once

#include <bit>
#include <cstdint>
#include <span>

#include "System/list.h"
#include "occurrence/VisSGOccurrenceFeature.h"

class QORRep;
class VisSGExtendedBag;
class VisSGObserver;
class VisSGOccurrenceBag;
class VisSGOccurrenceLeaf;

// A rep at the end of one path from an observer's root: a rep with two parents occurs twice. Bags have sons;
// what is drawn as a unit is "cullable", and has an id once it is announced. Only the observer makes, links
// and ends nodes. They exist in millions, so the flags tell the class and nothing is virtual.
class QOR_EXPORT VisSGOccurrenceNode {
 public:
  using Node = VisSGOccurrenceNode;
  using Table = VisSGObserverAllocationTable;
  using Sons = std::span<Node* const>;

  enum class NodeType { Leaf = 0, Bag = 1, ExtendedBag = 2 };
  enum class RegisteredTypes { Other = 0, Bag = 1, Actor = 2, LightSource = 3 };
  enum Flag : uint64_t {
    // A hidden or a shown rep at or below this one is not represented by the observer.
    UnobservedNoShowInHierarchy = 1 << 0,
    UnobservedShowInHierarchy = 1 << 1,
    MultiFather = 1 << 2,
    FullyCompiled = 1 << 3,
    Observable = 1 << 4,
    // An annotation shows this occurrence, or one below it.
    AFForceShow = 1 << 5,
    AFForceShowInHierarchy = 1 << 6,
    Cullable = uint64_t{1} << 40,  // of extended bags
    MissingChildInOccurrenceGraph = uint64_t{1} << 45,
    NotRaytraceable = uint64_t{1} << 46,
    MarkedForDeletion = uint64_t{1} << 47,
    AnnotatedInHierarchy = uint64_t{1} << 58,  // it, or a node below, has annotations or their values
    // Frames visit the rep whatever the observer represents: its host loads what they see.
    VisitedInFrames = uint64_t{1} << 59,
    // The path of an annotation may end here or within, though it doesn't name each node on the way.
    AnnotatedWithin = uint64_t{1} << 60
  };

  static Node* CreateNode(Table& table, QORRep* rep, NodeType type);
  static VisSGOccurrenceLeaf* CreateLeaf(Table& table, QORRep* rep);
  static VisSGOccurrenceBag* CreateBag(Table& table, QORRep* rep);
  static VisSGExtendedBag* CreateExtendedBag(Table& table, QORRep* rep);
  // Leaves the sons alone.
  void Destroy(Table& table);
  VisSGOccurrenceNode(const Node&) = delete;
  Node& operator=(const Node&) = delete;

  // Null once the node is marked for deletion.
  QORRep* GetSGNode() const { return IsMarkedForDeletion() ? nullptr : _rep; }
  QORRep* GetLastKnownSGNode() const { return _rep; }
  RegisteredTypes GetRegisteredType() const {
    return static_cast<RegisteredTypes>(_flags >> RegisteredShift & 3);
  }
  bool IsRegisteredType(RegisteredTypes type) const { return GetRegisteredType() == type; }

  // Its class.
  NodeType GetNodeType() const { return static_cast<NodeType>(_flags >> TypeShift & 3); }
  bool IsLeaf() const { return GetNodeType() == NodeType::Leaf; }
  bool IsBag() const { return !IsLeaf(); }
  bool IsExtendedBag() const { return GetNodeType() == NodeType::ExtendedBag; }
  bool IsCullable() const { return IsLeaf() || Has(Cullable); }
  VisSGOccurrenceBag* NodeAsBag();
  VisSGExtendedBag* NodeAsExtendedBag();
  VisSGOccurrenceLeaf* NodeAsLeaf();
  VisSGOccurrenceBag& NodeAsBagRef() { return *NodeAsBag(); }
  VisSGExtendedBag& NodeAsExtendedBagRef() { return *NodeAsExtendedBag(); }
  VisSGOccurrenceLeaf& NodeAsLeafRef() { return *NodeAsLeaf(); }
  size_t GetNodeSize() const;
  // The occurrence's id plus 1; 0 without one.
  uint32_t GetNodeId() const;
  uint32_t GetNodeIdSafe() const { return IsCullable() ? GetNodeId() : 0; }
  void SetNodeId(uint32_t id);

  // The tree.
  VisSGOccurrenceBag* GetFather() const { return _father; }
  bool IsRootNode() const { return !_father; }
  // Null leaves the node among the sons of its former father.
  void SetFather(VisSGOccurrenceBag* father);
  void l_SetFather(VisSGOccurrenceBag* father) { _father = father; }
  void ClearFather() { _father = nullptr; }
  // Also the marked ones; none for a leaf.
  Sons GetSons() const;
  void ForEachAliveSon(auto&& action) const {
    for (Node* const son : GetSons()) {
      if (!son->IsMarkedForDeletion()) action(*son);
    }
  }
  bool HasSons() const { return !GetSons().empty(); }
  bool IsTerminal() const { return !HasSons(); }
  size_t AliveSonsCount() const;
  Node* GetFirstAliveSon() const;
  // Whether a rep from this one up to, but without, that of `stop` is hidden.
  bool IsHiddenParentUpTo(const Node* stop) const;

  // The announced occurrences at or below it, as of the last compile post-process.
  Node* GetFirstLeafNodeSafe();
  Node* GetLastLeafNodeSafe();
  uint32_t GetNbLeafNodesSafe();

  // Flags.
  uint64_t GetFlags() const { return _flags; }
  // Any of them.
  bool Has(uint64_t flags) const { return _flags & flags; }
  void Set(uint64_t flags, bool on) { _flags = on ? _flags | flags : _flags & ~flags; }
  bool IsObservable() const { return Has(Observable); }
  void SetObservable(bool on) { Set(Observable, on); }
  bool IsMultiFather() const { return Has(MultiFather); }
  void SetMultiFather(bool on) { Set(MultiFather, on); }
  bool IsFullyCompiled() const { return Has(FullyCompiled); }
  void SetFullyCompiled(bool on) { Set(FullyCompiled, on); }
  bool IsRaytraceable() const { return !Has(NotRaytraceable); }
  void SetRaytraceable(bool on) { Set(NotRaytraceable, !on); }
  bool HasUnobservedNoShowInHierarchy() const { return Has(UnobservedNoShowInHierarchy); }
  bool HasUnobservedShowInHierarchy() const { return Has(UnobservedShowInHierarchy); }
  bool HasMissingChildInOccurrenceGraph() const { return Has(MissingChildInOccurrenceGraph); }
  bool HasAFForceShow() const { return Has(AFForceShow); }
  bool HasAFForceShowInHierarchy() const { return Has(AFForceShowInHierarchy); }
  // For flags that the rep's hook answers for: it forgets its answers when they change.
  void SetInView(uint64_t flags, bool on, const VisSGObserver* observer);
  void SetHasAFForceShowInHierarchy(bool on, const VisSGObserver* observer) {
    SetInView(AFForceShowInHierarchy, on, observer);
  }
  void SetHasAFForceShowInHierarchyUptoRoot(bool on, const VisSGObserver* observer);

  // A marked node waits for its end, and may come back; a detached one can't.
  bool IsMarkedForDeletion() const { return Has(MarkedForDeletion); }
  void MarkForDeletion() { Set(MarkedForDeletion, true); }
  void UnmarkForDeletion() { Set(MarkedForDeletion, false); }
  void DetachFromSceneGraph() { MarkForDeletion(), _rep = nullptr; }
  bool IsDetachedFromSceneGraph() const { return !_rep; }

  // Features: at most one of a kind.
  bool AddFeature(VisSGOccurrenceFeature* feature);
  VisSGOccurrenceFeature* RemoveFeature(VisSGFeatureType kind);
  VisSGFeatureFlags GetFeatureFlags() const {
    return VisSGFeatureFlags(static_cast<uint32_t>(_flags >> FeatureShift));
  }
  bool HasFeatureId(VisSGFeatureType kind) const { return GetFeatureFlags().HasFeatureId(kind); }
  int FeaturesCount() const { return std::popcount(GetFeatureFlags().GetScalar()); }
  VisSGOccurrenceFeature* GetFeature(VisSGFeatureType kind) const {
    return HasFeatureId(kind) ? _features.GetFeature(kind) : nullptr;
  }
  // Its own, or the nearest above, or the first below.
  VisSGOccurrenceFeature* GetFeatureRecurseParents(VisSGFeatureType kind) const;
  VisSGOccurrenceFeature* GetFeatureRecurseChildren(VisSGFeatureType kind) const;
  // Stores its own features of these kinds, and answers which those were.
  VisSGFeatureFlags GetFeatures(VisSGFeatureFlags requested, VisSGLeafFeatures& features) const;
  void ForEachFeature(auto&& action) const { _features.ForEachFeature(action); }
  template <class Feature>
  Feature* Own() const {
    return static_cast<Feature*>(GetFeature(Feature::FeatureId));
  }
  // What applies to a node; nothing to null.
  template <class Feature>
  static Feature* Nearest(const Node* node) {
    return node ? static_cast<Feature*>(node->GetFeatureRecurseParents(Feature::FeatureId)) : nullptr;
  }
  // The rep changed, and the kind is to be worked out anew from here down, whether the node has a feature or
  // not.
  bool IsFeatureStale(VisSGFeatureType kind) const { return Has(uint64_t{1} << (StaleShift + kind)); }
  void SetFeatureStale(VisSGFeatureType kind, bool stale);

  // Post-processes: their records, and which of them have work at or below the node.
  bool AddPostProc(VisSGPostProcess* record);
  VisSGPostProcess* RemovePostProc(VisSGPostProcessType type);
  VisSGPostProcess* GetPostProc(VisSGPostProcessType type) const;
  VisSGPostProcess* GetFirstPostProc() const { return _firstPostProc; }
  VisSGPostProcessFlags GetPostProcFlags() const {
    return VisSGPostProcessFlags(static_cast<uint32_t>(_flags >> RecordShift));
  }
  bool HasPostProc(VisSGPostProcessType type) const { return GetPostProcFlags().HasPostProcessId(type); }
  bool IsPostProcDirty(VisSGPostProcessFlags types = ~VisSGPostProcessFlags()) const {
    return Has(uint64_t{types.GetScalar()} << DirtyShift);
  }
  void SetPostProcDirty(VisSGPostProcessFlags types, bool dirty) {
    Set(uint64_t{types.GetScalar()} << DirtyShift, dirty);
  }
  void SetDirtyUptoRoot(VisSGPostProcessFlags types);
  void SetDirtyRecursively(VisSGPostProcessFlags types);

 protected:
  VisSGOccurrenceNode(QORRep* rep, NodeType type);
  ~VisSGOccurrenceNode() = default;
  // All but the class.
  void MoveDataFrom(Node& source);

 private:
  static constexpr unsigned FeatureShift = 7, RecordShift = 17, DirtyShift = 32, TypeShift = 41,
                            RegisteredShift = 43, StaleShift = 48;

  VisSGFeaturesContainer _features;
  uint64_t _flags;
  QORRep* _rep;
  VisSGPostProcess* _firstPostProc = nullptr;
  VisSGOccurrenceBag* _father = nullptr;
};

// Spares a leaf the search for its matrix. Null when it isn't known.
class LeafFeaturesCache {
 public:
  VisSGOccurrenceFeature* GetMatrixFeature() const { return _matrix; }
  void UpdateMatrixFeature(VisSGOccurrenceFeature* feature) { _matrix = feature; }
  void ClearUnusedFeatures(VisSGOccurrenceModifiedFlags modified) {
    if (!modified.HasMatrixUpdate()) _matrix = nullptr;
  }

 private:
  VisSGOccurrenceFeature* _matrix = nullptr;
};

class QOR_EXPORT VisSGOccurrenceLeaf : public VisSGOccurrenceNode {
 public:
  explicit VisSGOccurrenceLeaf(QORRep* rep) : Node(rep, NodeType::Leaf) {}

  LeafFeaturesCache& GetFeaturesCache() { return _cache; }
  uint32_t GetLeafId() const { return _id; }
  void SetLeafId(uint32_t id) { _id = id; }

 private:
  LeafFeaturesCache _cache;
  uint32_t _id = 0;
};

class QOR_EXPORT VisSGOccurrenceBag : public VisSGOccurrenceNode {
 public:
  explicit VisSGOccurrenceBag(QORRep* rep, NodeType type = NodeType::Bag) : Node(rep, type) {}
  // The bag takes the leaf's place and all that it has. Null for a leaf that is marked.
  static VisSGOccurrenceBag* CreateFromLeafAndDestroyLeaf(Table& table, VisSGOccurrenceLeaf* leaf);

  // In the order of their coming.
  Sons GetSonContainer() const { return {_sons.begin(), _sons.end()}; }
  size_t GetSonContainerSize() const { return static_cast<size_t>(_sons.Size()); }
  // Takes it from its former father.
  void AddSon(Node* node);
  void RemoveSon(Node* iNode);
  void ReplaceSon(Node* former, Node* node);
  void RemoveSonContainer();

  Node* GetFirstLeafNode() const { return IsMarkedForDeletion() ? nullptr : _firstLeaf; }
  Node* GetLastLeafNode() const { return IsMarkedForDeletion() ? nullptr : _lastLeaf; }
  uint32_t GetNbLeafNodes() const { return IsMarkedForDeletion() ? 0 : _leafCount; }
  void SetDrawOrderData(Node* first, Node* last, uint32_t count) {
    _firstLeaf = first, _lastLeaf = last, _leafCount = count;
  }
  void ResetDrawOrderData() { SetDrawOrderData(nullptr, nullptr, 0); }

 private:
  list<Node> _sons;
  uint32_t _leafCount = 0;
  Node* _firstLeaf = nullptr;
  Node* _lastLeaf = nullptr;
};

// Drawn as a unit until it gets sons, which it can without moving.
class QOR_EXPORT VisSGExtendedBag : public VisSGOccurrenceBag {
 public:
  explicit VisSGExtendedBag(QORRep* rep) : VisSGOccurrenceBag(rep, NodeType::ExtendedBag) {}

  uint32_t GetBagId() const { return _id; }
  // With an id it is its own only leaf.
  void SetBagId(uint32_t id) {
    _id = id;
    id ? SetDrawOrderData(this, this, 1) : ResetDrawOrderData();
  }

 private:
  uint32_t _id = 0;
};

inline VisSGOccurrenceBag* VisSGOccurrenceNode::NodeAsBag() {
  return static_cast<VisSGOccurrenceBag*>(this);
}
inline VisSGExtendedBag* VisSGOccurrenceNode::NodeAsExtendedBag() {
  return static_cast<VisSGExtendedBag*>(this);
}
inline VisSGOccurrenceLeaf* VisSGOccurrenceNode::NodeAsLeaf() {
  return static_cast<VisSGOccurrenceLeaf*>(this);
}
inline auto VisSGOccurrenceNode::GetSons() const -> Sons {
  return IsLeaf() ? Sons() : static_cast<const VisSGOccurrenceBag*>(this)->GetSonContainer();
}
inline VisSGOccurrenceFeature* VisSGOccurrenceNode::GetFeatureRecurseParents(VisSGFeatureType kind) const {
  const Node* node = this;
  while (node && !node->HasFeatureId(kind)) node = node->_father;
  return node ? node->_features.GetFeature(kind) : nullptr;
}
