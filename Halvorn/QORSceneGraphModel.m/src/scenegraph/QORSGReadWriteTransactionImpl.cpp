/*
 * Works in two phases. The recording methods check an edit, enter structural changes in _tree, so
 * that the cursor sees them at once, and append an operation to _operations; the real reps stay
 * untouched. Commit then runs the operations in order on the reps, the index and the metadata.
 * Names and metadata of reps that leave the graph on the way are set aside, and SettleMoves gives
 * them back to those that are in the graph again at the end.
 */
#include "scenegraph/QORSGReadWriteTransactionImpl.h"

#include "graph/QORLastLink.h"
#include "reps/QOR3DCustomRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphIndexImpl.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "scenegraph/QORSceneGraphMetaDataManagerImpl.h"
#include "scenegraph/QORVisActor.h"
#include "scenegraph/QORVisSceneImpl.h"
#include "scenegraph/_SGLogger.h"

using Editor = QORSGReadWriteTransactionImpl;
using enum QORSGOperation::QORSGOperationVerb;
using enum QORSGOperation::QORSGOperationObjectType;

namespace {

// Hands back the result it is given, so that a caller can log and return in one statement. With
// S_OK the refusal is logged, but the call still succeeds.
HRESULT Refuse(const char* why, HRESULT result = E_FAIL, _SGLogger::Origin origin = _SGLogger::Error) {
  g_Logger.Log(origin, "QORSGReadWriteTransaction: ", why);
  return result;
}

// Faces in a pale blue.
QORGraphicAttributeSet GetLookOfAddedGPs() {
  QORGraphicAttributeSet look;
  look.SetColorRGBA(200, 200, 255, 255);
  look.SetType(QORTypeSkin);
  return look;
}

// Null for other reps.
QORVisSceneImpl* GetSceneOfActor(QORSceneGraphImpl& sceneGraph, const QORRep& rep) {
  // Callers take null as "nothing to do in the visual scene", whether the rep is no actor or the
  // graph gives no scene.
  return rep.GetMetaObject()->IsAKindOf(QORVisActor::MetaObject()) ? sceneGraph.GetVisSceneImpl() : nullptr;
}

// Why the rep can't hold the object; empty when it can.
const char* GetMisfit(const QORSGOperation& operation) {
  // The parent is null when it was destroyed after the recording. That counts as no misfit, since
  // Describe already calls it gone.
  const QORRep* const parent = operation.GetParentRep();
  const int type = operation.GetObjectType();
  const bool isForBags = type == SGObjRep || type == SGObjSceneGraph;
  if (parent && isForBags && !QORSceneGraphImpl::IsAQOR3DBagRep(parent)) return ", which is no 3D bag";
  if (parent && type == SGObjGP && !QORSceneGraphImpl::IsAQOR3DCustomRep(parent))
    return ", which is no 3D custom rep";
  return "";
}

// For people, as " (add, a rep, QOR3DBagRep)".
std::string Describe(const QORSGOperation& operation) {
  // Both tables are indexed by the enum values of QORSGOperation, so a new verb or object type
  // needs its entry at the matching place.
  static constexpr const char* Verbs[] = {"?", "add", "remove", "set"};
  static constexpr const char* Objects[] = {"?",     "a scene graph", "a name", "metadata",
                                            "a rep", "a primitive",   "?",      "a bounding element"};
  const QORRep* const parent = operation.GetParentRep();
  return std::string(" (") + Verbs[operation.GetVerb()] + ", " + Objects[operation.GetObjectType()] + ", " +
         (parent ? parent->IsA() : "gone") + GetMisfit(operation) + ")";
}

// The kind of rep isn't checked when the edit is recorded, so a primitive for anything but a 3D
// custom rep makes the commit fail here, as does a null primitive. Any verb other than add
// removes.
HRESULT EditGPs(const QORSGOperation& operation) {
  auto* const gp = static_cast<QORGraphicPrimitive*>(operation.GetObject());
  if (!gp || !QORSceneGraphImpl::IsAQOR3DCustomRep(operation.GetParentRep())) return E_FAIL;
  auto& rep = static_cast<QOR3DCustomRep&>(*operation.GetParentRep());
  return operation.GetVerb() == SGOpAdd ? rep.AddGP(gp, GetLookOfAddedGPs()) : rep.RemoveGP(gp);
}

}  // namespace

Editor::QORSGReadWriteTransactionImpl(QORSceneGraphImpl& sceneGraph)
    : QORSGReadOnlyTransactionImpl(sceneGraph), _tree(sceneGraph.GetRootRep()) {}

// Also the way out for a cursor whose rep has just been removed, see RemoveRep.
HRESULT Editor::MoveToRootRep() {
  _current = _tree.GetRoot();
  return S_OK;
}

// The tree has no access by position, so this steps through the parents: position 2 takes three
// calls of NextParent. Null beyond the last.
QORRep* Editor::GetParent(QORRep& rep, unsigned position) const {
  int cursor = 0;
  QORRep* parent = _tree.NextParent(rep, cursor);
  for (; parent && position > 0; --position) parent = _tree.NextParent(rep, cursor);
  return parent;
}

// Recording.

QORRep* Editor::GetTarget(QORRep* rep, const char* whenForeign, const char* whenNull) const {
  // A named rep is looked up in the real graph, not in _tree, while the current one is taken as it
  // stands. So the cursor can lead to a rep that is merely appended.
  if (rep ? _sceneGraph.ContainsRep(rep) : _current != nullptr) return rep ? rep : _current;
  Refuse(rep ? whenForeign : whenNull);
  return nullptr;
}

// The null that GetTarget returns for a refused rep ends up here as the parent and becomes E_FAIL.
// That is why the callers don't test it themselves.
HRESULT Editor::Record(const Operation& operation) {
  return operation.GetParentRep() ? _operations.AppendOperation(operation) : E_FAIL;
}

// Checks come first, then the link in the tree, then the record, so a refused edit leaves no trace
// in either. The parent is looked up in _tree, which lets a bag appended earlier in this
// transaction take children. The child is null just for a scene without a root: nothing is linked
// then, and Graft fails at the commit.
HRESULT Editor::RecordAppend(QORRep& parent, QORRep* child, const Operation& operation) {
  if (!Contains(&parent)) {
    g_Logger.Log(_SGLogger::Error,
                 "QORSGReadWriteTransaction::AppendChildRep: Cannot retrieve the state for the parent node",
                 ", which does not belong to the scene: append it before its children");
    return E_FAIL;
  }
  // With bag B under bag A, appending A to B is refused: climbing from B leads up to A.
  if (child && _tree.WouldCloseCycle(parent, *child))
    return Refuse("Cannot add a rep under itself or under a rep below it", E_INVALIDARG);
  if (child) _tree.Link(parent, *child);
  return Record(operation);
}

HRESULT Editor::AppendChildRep(QORRep* child, QORRep* parent) {
  if (!child) return E_INVALIDARG;
  if (!parent) parent = _current;
  if (!parent) return Refuse("Cannot add a child rep under nothing", S_OK);
  return RecordAppend(*parent, child, {SGOpAdd, parent, child, SGObjRep, 0});
}

// The tree gets the root of the other graph, but the operation carries its implementation, because
// Graft also needs the index and the metadata. Run casts the pointer back from void*, so its type
// here must match.
HRESULT Editor::AppendChildScene(const QORSceneGraph& scene, QORRep* parent) {
  if (!parent) parent = _current;
  if (!parent) return Refuse("Cannot add a child SG under nothing", S_OK);
  return RecordAppend(*parent, scene.GetRootRep(), {SGOpAdd, parent, scene.GetImpl(), SGObjSceneGraph, 0});
}

HRESULT Editor::RemoveRep(QORRep* rep, unsigned char destroy) {
  if (!rep) rep = _current;
  if (!rep) return Refuse("Cannot remove a null rep");
  if (!Contains(rep)) return Refuse("Cannot remove a rep that does not belong to the scene");
  // Collected before the first Unlink, which changes the very parents that NextParent steps
  // through.
  std::vector<QORRep*> parents;
  for (int cursor = 0; QORRep* const parent = _tree.NextParent(*rep, cursor);) parents.push_back(parent);
  // Records one removal for each parent, last parent first: for P1, P2 and P3 the list gets P3,
  // P2, P1. They must stay next to each other, since RemoveChild looks at the following operation.
  // A rep without parents records nothing.
  for (; !parents.empty(); parents.pop_back()) {
    _tree.Unlink(*parents.back(), *rep);
    Operation removal(SGOpRemove, parents.back(), rep, SGObjRep, 0);
    if (!destroy) removal.SetObjectLifeCycle(Operation::SGLifeKeep);
    Record(removal);
  }
  // Removing a rep may also cut off the current one below it, so the cursor is checked even when
  // another rep was named.
  return Contains(_current) ? S_OK : MoveToRootRep();
}

HRESULT Editor::AddGPToRep(QORGraphicPrimitive* gp, QORRep* rep) {
  rep = GetTarget(rep, "Cannot add a gp under a rep that does not belong to the scene",
                  "Cannot add a GP under a null rep");
  return Record({SGOpAdd, rep, gp, SGObjGP, 0});
}

HRESULT Editor::RemoveGPFromRep(QORGraphicPrimitive* gp, QORRep* rep) {
  if (!gp) return E_INVALIDARG;
  rep = GetTarget(rep, "Cannot remove a gp from a rep that does not belong to the scene",
                  "Cannot remove a GP from a null rep");
  return Record({SGOpRemove, rep, gp, SGObjGP, 0});
}

HRESULT Editor::SetRepIndexID(const QORUnicodeString& id, QORRep* rep) {
  rep = GetTarget(rep, "Cannot index a rep that does not belong to the scene", "set an index on a null rep");
  return Record({SGOpSet, rep, nullptr, SGObjIndexID, 0, id});
}

// The key travels as the parameter name and the value as the parameter value; Run reads them back
// the same way.
HRESULT Editor::SetRepMetadata(const QORUnicodeString& key, const QORUnicodeString& value, QORRep* rep) {
  rep = GetTarget(rep, "Cannot set metadata on a rep that does not belong to the scene",
                  "set a metadata on a null rep");
  return Record({SGOpSet, rep, nullptr, SGObjMetadata, 0, key, value});
}

HRESULT Editor::ComputeBoundingElement(int mode, QORRep* rep) {
  rep = GetTarget(rep, "Cannot compute boounding element of a rep that does not belong to the scene",
                  "Cannot compute the bounding element of a null rep");
  // The mode itself is stored in the pointer, not an address, and Run casts it back. Mode 0
  // therefore looks like a null object.
  return Record({SGOpSet, rep, reinterpret_cast<void*>(intptr_t{mode}), SGObjBoundingElement, 0});
}

// Empties the record but leaves _tree as it is, links and all.
HRESULT Editor::Rollback() {
  _operations.Clear();
  return S_OK;
}

// Committing.

HRESULT Editor::Commit() {
  // The result is tested before the next operation is fetched. So after a failure the operation
  // variable still holds the one that failed, for the log below. Otherwise the loop ends when
  // GetOperation finds nothing at the index.
  HRESULT result = S_OK;
  Operation operation;
  for (unsigned i = 0; SUCCEEDED(result) && SUCCEEDED(_operations.GetOperation(operation, i)); ++i) {
    Operation next;
    // The look-ahead matters to removals alone; after the last operation, next stays as
    // constructed.
    if (operation.GetVerb() == SGOpRemove) _operations.GetOperation(next, i + 1);
    result = Run(operation, next);
  }
  // Done after a failure, too: what was moved before it gets its names back, and nothing set aside
  // is left for a later commit. Reps in _taken are let go after that, as they may still be asked
  // about here.
  SettleMoves();
  _taken.clear();
  if (FAILED(result)) {
    g_Logger.Log(_SGLogger::Error, "Commit failed on the following operation: Verb:", operation.GetVerb(),
                 " object type: ", operation.GetObjectType(), Describe(operation).c_str());
    return result;
  }
  _operations.Clear();
  return result;
}

HRESULT Editor::Run(const Operation& operation, const Operation& next) {
  void* const object = operation.GetObject();
  // Record accepts no null parent, so one that is null now has gone since. A null object is an
  // error for reps alone: names and metadata carry none, and a bounding mode of 0 reads as null.
  if (!operation.GetParentRep() || (operation.GetObjectType() == SGObjRep && !object))
    return Refuse("Cannot edit a rep that was destroyed before the commit");
  QORRep& rep = *operation.GetParentRep();
  switch (operation.GetObjectType()) {
    case SGObjSceneGraph:
      return Graft(*static_cast<QORSceneGraphImpl*>(object), rep);
    case SGObjIndexID:
      return _sceneGraph.GetIndex()->GetImpl()->Name(&rep, operation.GetParamName());
    case SGObjMetadata:
      return _sceneGraph.GetMetadataManager()->SetData(&rep, operation.GetParamName(),
                                                       operation.GetParamValue());
    case SGObjRep:
      // The recording methods don't ask for a bag, so a wrong kind of parent first shows here.
      if (!QORSceneGraphImpl::IsAQOR3DBagRep(&rep)) return E_FAIL;
      return operation.GetVerb() == SGOpAdd ? AddChild(*static_cast<QORRep*>(object), rep)
                                            : RemoveChild(operation, next);
    case SGObjGP:
      return EditGPs(operation);
    case SGObjBoundingElement:
      rep.ComputeBoundingElement(static_cast<int>(reinterpret_cast<intptr_t>(object)));
      return S_OK;
  }
  return Refuse("unsupported object type");
}

// Adds the root first: if the bag refuses it, no names or metadata are merged for reps that aren't
// in this graph.
HRESULT Editor::Graft(QORSceneGraphImpl& other, QORRep& parent) {
  if (!other.GetRootRep() || !QORSceneGraphImpl::IsAQOR3DBagRep(&parent)) return E_FAIL;
  if (const HRESULT result = parent.AddChild(other.GetRootRep()); FAILED(result)) return result;
  _sceneGraph.GetIndex()->GetImpl()->Insert(other.GetIndex()->GetImpl());
  return _sceneGraph.GetMetadataManager()->GetImpl()->Insert(other.GetMetadataManager()->GetImpl());
}

// An actor needs a second entry, in the visual scene, made once the bag has accepted it. If that
// entry fails, so does the operation.
HRESULT Editor::AddChild(QORRep& child, QORRep& parent) {
  const HRESULT result = parent.AddChild(&child);
  QORVisSceneImpl* const scene = SUCCEEDED(result) ? GetSceneOfActor(_sceneGraph, child) : nullptr;
  return scene && !scene->AddActor(static_cast<QORVisActor*>(&child)) ? E_FAIL : result;
}

HRESULT Editor::RemoveChild(const Operation& operation, const Operation& next) {
  QORRep* const rep = static_cast<QORRep*>(operation.GetObject());
  // The link and the holder are taken before the removal, which may end the rep. Afterwards the
  // link tells whether the pointer may still be used.
  const QORSGRepLink link(rep);
  QORHolder<QORRep> held = QORHoldLeaving(*rep);
  const HRESULT result = operation.GetParentRep()->RemoveChild(rep);
  // Some end with their last place, such as slave lights.
  if (FAILED(result) || link.IsGone()) return result;
  // For a rep under P1 and P2, the removal from P2 sees that the next one concerns the same rep
  // and stops here, without searching the graph. The removal from P1 then does the rest, provided
  // that the graph holds the rep nowhere else.
  const bool leavesFurtherParents = next.GetVerb() == SGOpRemove && next.GetObject() == rep;
  if (leavesFurtherParents || _sceneGraph.ContainsRep(rep)) return result;
  if (QORVisSceneImpl* const scene = GetSceneOfActor(_sceneGraph, *rep))
    scene->RemoveActor(static_cast<QORVisActor*>(rep));
  // Must come before Destroy, because it walks the rep and its children. A rep that is kept goes
  // to _taken instead, so that a later append in this commit still finds it alive.
  SetAsideWhatLeft(*rep);
  if (operation.GetObjectLifeCycle() == Operation::SGLifeDestroy)
    rep->Destroy();
  else if (held)
    _taken.push_back(std::move(held));
  return result;
}

// A shared part stays, with all below it, when the graph holds it in another place.
void Editor::SetAsideWhatLeft(QORRep& removed) {
  QORSceneGraphIndexImpl& index = *_sceneGraph.GetIndex()->GetImpl();
  QORSceneGraphMetaDataManagerImpl& metadata = *_sceneGraph.GetMetadataManager()->GetImpl();
  std::vector<QORRep*> pending{&removed};
  std::unordered_set<const QORRep*> shared;
  while (!pending.empty()) {
    // Walks down with a stack of its own instead of recursion. Each rep reached hands its name and
    // metadata over from the graph to the stores set aside.
    QORRep* const rep = pending.back();
    pending.pop_back();
    index.HandOver(rep, _namesAside);
    metadata.HandOver(rep, _metadataAside);
    for (unsigned i = 0; QORRep* const child = QORSGGetChild(*rep, i); ++i) {
      // A child with one parent left along with it and needs no search. One with more is searched
      // for in the graph, at most once: if both its parents were cut off, the first visit pushes
      // it, and at the second the insert fails.
      if (child->GetNbParents() == 1 || (shared.insert(child).second && !_sceneGraph.ContainsRep(child)))
        pending.push_back(child);
    }
  }
}

void Editor::SettleMoves() {
  // Names are gathered in a temporary index and merged by Insert, as in Graft, while metadata goes
  // straight back to its manager.
  QORSceneGraphIndexImpl moved(nullptr);
  // Runs over what HoldReps returned, not over the index itself, from which HandOver takes entries
  // meanwhile.
  for (const auto& rep : _namesAside.HoldReps())
    if (_sceneGraph.ContainsRep(rep.get())) _namesAside.HandOver(rep.get(), moved);
  // Drops the names of reps that the commit has not put back into the graph.
  _namesAside.Clear();
  _sceneGraph.GetIndex()->GetImpl()->Insert(&moved);
  for (const auto& rep : _metadataAside.HoldReps())
    if (_sceneGraph.ContainsRep(rep.get()))
      _metadataAside.HandOver(rep.get(), *_sceneGraph.GetMetadataManager()->GetImpl());
  _metadataAside.Clear();
}
