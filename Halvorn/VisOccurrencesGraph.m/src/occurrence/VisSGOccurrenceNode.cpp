/*
 * Makes and frees the nodes of an occurrence tree in pooled memory, links sons to fathers, and
 * keeps the features and post-process records of a node. One 64-bit flag word holds the class of a
 * node and a bit for the kinds of feature and record that it has, so these bits and the linked
 * lists must change together. A father pointer and a place in the father's son list are likewise
 * two halves of one link, which the bag's methods keep in step. Dirty marks and forced-show flags
 * climb from a changed node towards the root.
 */
#include "occurrence/VisSGOccurrenceNode.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "graph/QORRep.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "occurrence/VisSGRepClass.h"

using Node = VisSGOccurrenceNode;

// Hands the feature over with its next pointer cleared, so that it can join another list. Its host
// pointer and the node's flag bit are left to Node::RemoveFeature.
VisSGOccurrenceFeature* VisSGFeaturesContainer::RemoveFeature(VisSGFeatureType kind) {
  VisSGOccurrenceFeature *previous = nullptr, *feature = _head;
  while (feature && !feature->IsFeature(kind)) previous = std::exchange(feature, feature->GetNextFeature());
  if (!feature) return nullptr;
  previous ? previous->SetNextFeature(feature->GetNextFeature()) : void(_head = feature->GetNextFeature());
  feature->SetNextFeature(nullptr);
  return feature;
}

// The receiver's own head is overwritten, so it must be empty, as in a bag that has just been
// made.
void VisSGFeaturesContainer::MoveDataFrom(VisSGFeaturesContainer& source, Node* newHost) {
  _head = std::exchange(source._head, nullptr);
  ForEachFeature([=](VisSGOccurrenceFeature& feature) { feature.AttachTo(newHost); });
}

Node::VisSGOccurrenceNode(QORRep* rep, NodeType type) : _flags(uint64_t(type) << TypeShift), _rep(rep) {
  if (rep) _flags |= uint64_t(VisSGRepClass::Of(*rep).registeredType) << RegisteredShift;
}

VisSGOccurrenceLeaf* Node::CreateLeaf(Table& table, QORRep* rep) {
  return new (table.Allocate(Table::Leaves, sizeof(VisSGOccurrenceLeaf))) VisSGOccurrenceLeaf(rep);
}

VisSGOccurrenceBag* Node::CreateBag(Table& table, QORRep* rep) {
  return new (table.Allocate(Table::Bags, sizeof(VisSGOccurrenceBag))) VisSGOccurrenceBag(rep);
}

VisSGExtendedBag* Node::CreateExtendedBag(Table& table, QORRep* rep) {
  return new (table.Allocate(Table::ExtendedBags, sizeof(VisSGExtendedBag))) VisSGExtendedBag(rep);
}

Node* Node::CreateNode(Table& table, QORRep* rep, NodeType type) {
  if (type == NodeType::Leaf) return CreateLeaf(table, rep);
  return type == NodeType::Bag ? CreateBag(table, rep) : CreateExtendedBag(table, rep);
}

// The pool is chosen before the destructor runs, because the class is read from the node's own
// flags.
void Node::Destroy(Table& table) {
  const Table::PoolId pool = IsLeaf() ? Table::Leaves : IsExtendedBag() ? Table::ExtendedBags : Table::Bags;
  if (IsBag()) NodeAsBag()->~VisSGOccurrenceBag();
  table.Free(pool, this);
}

size_t Node::GetNodeSize() const {
  return IsLeaf()          ? sizeof(VisSGOccurrenceLeaf)
         : IsExtendedBag() ? sizeof(VisSGExtendedBag)
                           : sizeof(VisSGOccurrenceBag);
}

uint32_t Node::GetNodeId() const {
  if (IsLeaf()) return static_cast<const VisSGOccurrenceLeaf*>(this)->GetLeafId();
  return IsExtendedBag() ? static_cast<const VisSGExtendedBag*>(this)->GetBagId() : 0;
}

void Node::SetNodeId(uint32_t id) {
  if (IsLeaf()) NodeAsLeaf()->SetLeafId(id);
  if (IsExtendedBag()) NodeAsExtendedBag()->SetBagId(id);
}

void Node::SetFather(VisSGOccurrenceBag* father) {
  if (father != _father) father ? father->AddSon(this) : ClearFather();
}

size_t Node::AliveSonsCount() const {
  return std::ranges::count(GetSons(), false, &Node::IsMarkedForDeletion);
}

Node* Node::GetFirstAliveSon() const {
  const Sons sons = GetSons();
  const auto first = std::ranges::find(sons, false, &Node::IsMarkedForDeletion);
  return first == sons.end() ? nullptr : *first;
}

// A node marked for deletion is passed over, since GetSGNode gives null for it. With a null stop
// the walk goes on to the root.
bool Node::IsHiddenParentUpTo(const Node* stop) const {
  for (const Node* node = this; node && node != stop; node = node->_father) {
    if (node->GetSGNode() && node->_rep->IsHidden()) return true;
  }
  return false;
}

Node* Node::GetFirstLeafNodeSafe() {
  return IsLeaf() ? this : NodeAsBag()->GetFirstLeafNode();
}

Node* Node::GetLastLeafNodeSafe() {
  return IsLeaf() ? this : NodeAsBag()->GetLastLeafNode();
}

uint32_t Node::GetNbLeafNodesSafe() {
  return IsLeaf() ? !IsMarkedForDeletion() && GetNodeId() != 0 : NodeAsBag()->GetNbLeafNodes();
}

// The hook's view becomes stale only if a bit really changes, so a repeated call has no effect on
// it.
void Node::SetInView(uint64_t flags, bool on, const VisSGObserver* observer) {
  const uint64_t before = _flags;
  Set(flags, on);
  const VisSGOccurrenceHook* const hook = before != _flags && _rep ? _rep->GetObserverHook() : nullptr;
  if (auto* const view = hook ? hook->GetObserverView(observer) : nullptr)
    view->SetFlag(VisSGOccurrenceHook::ObserverView::AllStale, true);
}

// Turning on climbs until an ancestor already has the flag. Turning off stops at the first
// ancestor with a living son that still forces: if A has the sons B and D, D is forced and C below
// B is released, then B loses the flag and A keeps it.
void Node::SetHasAFForceShowInHierarchyUptoRoot(bool on, const VisSGObserver* observer) {
  const auto forces = [](const Node* son) {
    return !son->IsMarkedForDeletion() && son->Has(AFForceShow | AFForceShowInHierarchy);
  };
  SetInView(AFForceShow, on, observer);
  for (Node* above = _father; above && above->HasAFForceShowInHierarchy() != on; above = above->_father) {
    if (!on && std::ranges::any_of(above->GetSons(), forces)) return;
    above->SetHasAFForceShowInHierarchy(on, observer);
  }
}

// Refuses null, a feature that already has a host, and a second one of the same kind. Kind 3 would
// set bit 10, as FeatureShift is 7; GetFeature tests that bit before it searches the list.
bool Node::AddFeature(VisSGOccurrenceFeature* feature) {
  if (!feature || feature->GetHost() || HasFeatureId(feature->GetFeatureId())) return false;
  feature->AttachTo(this);
  _features.AddFeature(feature);
  Set(uint64_t{1} << (FeatureShift + feature->GetFeatureId()), true);
  return true;
}

VisSGOccurrenceFeature* Node::RemoveFeature(VisSGFeatureType kind) {
  if (!HasFeatureId(kind)) return nullptr;
  Set(uint64_t{1} << (FeatureShift + kind), false);
  VisSGOccurrenceFeature* const feature = _features.RemoveFeature(kind);
  feature->AttachTo(nullptr);
  return feature;
}

// Searches depth first, the node itself before its sons, and leaves out branches whose top is
// marked for deletion.
VisSGOccurrenceFeature* Node::GetFeatureRecurseChildren(VisSGFeatureType kind) const {
  VisSGOccurrenceFeature* found = GetFeature(kind);
  for (const Node* const son : GetSons()) {
    if (found) break;
    if (!son->IsMarkedForDeletion()) found = son->GetFeatureRecurseChildren(kind);
  }
  return found;
}

VisSGFeatureFlags Node::GetFeatures(VisSGFeatureFlags requested, VisSGLeafFeatures& features) const {
  const VisSGFeatureFlags found = requested & GetFeatureFlags();
  if (found.IsEmpty()) return found;
  ForEachFeature([&](VisSGOccurrenceFeature& feature) {
    if (found.HasFeatureId(feature.GetFeatureId())) features.SetFeature(feature.GetFeatureId(), &feature);
  });
  return found;
}

void Node::SetFeatureStale(VisSGFeatureType kind, bool stale) {
  Set(uint64_t{1} << (StaleShift + kind), stale);
  if (VisSGOccurrenceFeature* const feature = GetFeature(kind))
    stale ? feature->SetDirty() : feature->ClearDirty();
}

// Appends at the tail, so records keep the order of their coming. The type's dirty bit is cleared
// here, so a caller that wants work done must mark the node afterwards.
bool Node::AddPostProc(VisSGPostProcess* record) {
  if (!record || record->_host || HasPostProc(record->_type)) return false;
  VisSGPostProcess** link = &_firstPostProc;
  while (*link) link = &(*link)->_next;
  *link = record;
  record->_host = this;
  Set(uint64_t{1} << (RecordShift + record->_type), true);
  SetPostProcDirty(record->_type, false);
  return true;
}

VisSGPostProcess* Node::RemovePostProc(VisSGPostProcessType type) {
  // The link is the pointer that leads to the record, be it the head or a _next, so the first
  // record needs no case of its own.
  VisSGPostProcess** link = &_firstPostProc;
  while (*link && !(*link)->IsPostProc(type)) link = &(*link)->_next;
  VisSGPostProcess* const record = *link;
  if (!record) return nullptr;
  *link = std::exchange(record->_next, nullptr);
  record->_host = nullptr;
  Set(uint64_t{1} << (RecordShift + type), false);
  return record;
}

VisSGPostProcess* Node::GetPostProc(VisSGPostProcessType type) const {
  VisSGPostProcess* record = _firstPostProc;
  while (record && !record->IsPostProc(type)) record = record->_next;
  return record;
}

// The whole path is marked because the observer's UpdatePostProcess looks at the root's bits to
// decide whether a handler has work.
void Node::SetDirtyUptoRoot(VisSGPostProcessFlags types) {
  for (Node* node = this; node; node = node->_father) node->SetPostProcDirty(types, true);
}

void Node::SetDirtyRecursively(VisSGPostProcessFlags types) {
  ForEachAliveSon([=](Node& son) { son.SetDirtyRecursively(types); });
  SetPostProcDirty(types, true);
}

// The flags come over except for the two class bits, so feature and record bits arrive with the
// lists they describe. Rep, father and sons are not moved.
void Node::MoveDataFrom(Node& source) {
  constexpr uint64_t TypeBits = uint64_t{3} << TypeShift;
  _flags = (source._flags & ~TypeBits) | (_flags & TypeBits);
  _firstPostProc = std::exchange(source._firstPostProc, nullptr);
  for (VisSGPostProcess* record = _firstPostProc; record; record = record->_next) record->_host = this;
  _features.MoveDataFrom(source._features, this);
}

VisSGOccurrenceBag* VisSGOccurrenceBag::CreateFromLeafAndDestroyLeaf(Table& table,
                                                                     VisSGOccurrenceLeaf* leaf) {
  if (!leaf || !leaf->GetSGNode()) return nullptr;
  VisSGOccurrenceBag* const bag = CreateBag(table, leaf->GetSGNode());
  // This must come before Destroy, while the leaf still knows its father. The observer's hook
  // entry and root pointer are for the caller to update.
  if (leaf->GetFather()) leaf->GetFather()->ReplaceSon(leaf, bag);
  bag->MoveDataFrom(*leaf);
  leaf->Destroy(table);
  return bag;
}

void VisSGOccurrenceBag::AddSon(Node* node) {
  if (!node) return;
  if (node->GetFather()) node->GetFather()->RemoveSon(node);
  _sons.Append(node);
  // SetFather would call AddSon again without end, so the pointer is set directly.
  node->l_SetFather(this);
}

void VisSGOccurrenceBag::RemoveSon(Node* iNode) {
  if (!iNode || !QORCheckTrue(iNode->GetFather() == this)) return;
  iNode->ClearFather();
  _sons.RemoveUnique(iNode);
}

// The new node takes the exact place of the former one and must not have a father yet. For the
// sons A, B, C and X in place of B: appending gives A, B, C, X, the swap of 1 and 3 gives A, X, C,
// B, and removing 3 leaves A, X, C.
void VisSGOccurrenceBag::ReplaceSon(Node* former, Node* node) {
  const int place = node ? _sons.FindUnique(former) : -1;
  if (place < 0) return;
  const int last = _sons.Append(node);
  _sons.Swap(place, last);
  _sons.RemoveAt(last);
  former->ClearFather();
  node->l_SetFather(this);
}

void VisSGOccurrenceBag::RemoveSonContainer() {
  for (Node* const son : _sons) son->ClearFather();
  _sons.Empty();
}
