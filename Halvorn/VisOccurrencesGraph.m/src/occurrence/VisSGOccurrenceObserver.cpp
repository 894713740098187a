/*
 * Builds and maintains the tree of occurrences that one observer sees of a scene graph, and tells
 * a notifier about it. Registering a rep creates a branch of nodes, equips them through the
 * feature handlers and announces the terminal ones. A change of a rep goes first to the handler of
 * its kind and then marks the dependent post-processes dirty up to the root, where
 * UpdatePostProcess later picks them up. Tasks that would edit the tree are queued while an
 * operation counter is above zero and run once it is back at zero. Handlers and the notifier are
 * meant to be set up before the tree has a root.
 */
#include "occurrence/VisSGOccurrenceObserver.h"

#include <typeinfo>

#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "materials/QORDecalTree.h"
#include "occurrence/VisRaytraceabilityStatusHandler.h"
#include "occurrence/VisSGAnnotationFilterFeature.h"
#include "occurrence/VisSGAnnotationValueFeature.h"
#include "occurrence/VisSGAttributesFeature.h"
#include "occurrence/VisSGBBoxPP.h"
#include "occurrence/VisSGClippingStores.h"
#include "occurrence/VisSGClippingVolumes.h"
#include "occurrence/VisSGCompilePostProcess.h"
#include "occurrence/VisSGDecals.h"
#include "occurrence/VisSGDrawOrderTable.h"
#include "occurrence/VisSGEdgeEdit.h"
#include "occurrence/VisSGFilterFeature.h"
#include "occurrence/VisSGGeometryFeature.h"
#include "occurrence/VisSGLayerPriorityFeature.h"
#include "occurrence/VisSGMaterialFeature.h"
#include "occurrence/VisSGMaterialUpdateSubscriber.h"
#include "occurrence/VisSGMatrixFeature.h"
#include "occurrence/VisSGNotifTable.h"
#include "occurrence/VisSGObserverManager.h"
#include "occurrence/VisSGReferencePlanes.h"
#include "occurrence/VisSGRenderPropFeature.h"
#include "occurrence/VisSGRepClass.h"
#include "occurrence/VisSGTextureMatrixFeature.h"
#include "reps/QOR3DLDHReps.h"

using Observer = VisSGOccurrenceObserver;
using Statuses = VisSGObserverRepStatusHandler;

// Keeps tasks from editing the graph under a walk.
class Observer::Busy {
 public:
  // Guards may nest: the counter falls back to zero with the outermost one, and until then
  // FlushDeferredTasks returns without running anything.
  explicit Busy(Observer& observer) : _depth(++observer._operationDepth) {}
  ~Busy() { --_depth; }

 private:
  int& _depth;
};

VisSGObserverAllocationTable& VisSGAllocationTableOf(Observer& observer) {
  return observer.AllocationTable();
}

// Life.

Observer::VisSGOccurrenceObserver(const Statuses* statusHandler, bool drawOrder)
    : _hasDefaultStatus(!statusHandler),
      m_StatusHandler(statusHandler ? statusHandler->Duplicate() : new VisSGObserverDefaultRepStatusHandler),
      m_NotifTable(std::make_unique<VisSGNotifTable>(*this, _counters)),
      _referencePlanes(std::make_unique<VisSGReferencePlanes>(*this)),
      _decalTree(new QORDecalTree),
      _materials(new VisSGMaterialUpdateSubscriber(false)),
      _decals(new VisSGDecalUpdateSubscriber(*_decalTree)),
      _planes(new VisSGClippingPlanes),
      _spheres(new VisSGClippingSpheres),
      _volumes(new VisSGClippingVolumes),
      _curves(new VisSGClippingCurves) {
  // Compile has no triggers, so a feature change doesn't mark it. New nodes, ChildRemoved and
  // ActivateDrawOrder do that instead.
  _AddPostProcess(CreateCompilePostProcess(*this), {});
  ActivateDrawOrder(drawOrder);
}

// The notifier goes first, so that it isn't told of the teardown. The handlers go last, because
// CleanupOccurrenceNode calls on them to take features and records off the nodes.
Observer::~VisSGOccurrenceObserver() {
  const Busy busy(*this);
  m_NotifTable->SetNotifier(nullptr, false);
  VisSGObserverManager::Forget(this);
  DetachFromSceneGraph();
  _referencePlanes->SetRefPlaneForceWireframeMode();
  for (auto& handler : _postProcesses) handler.reset();
  for (auto& handler : _handlers) handler.reset();
}

Observer* Observer::CreateObserver(const Statuses* statusHandler, bool drawOrder) {
  return new Observer(statusHandler, drawOrder);
}

// Answers the references left. At zero the observer has ended, and the caller must not touch it
// again.
uint32_t Observer::Release() {
  QORAssertFatal(m_cRef > 0);
  if (--m_cRef != 0) return m_cRef;
  delete this;
  return 0;
}

Observer* Observer::GetFromView(const VisSGOccurrenceHook::ObserverView& view) {
  return static_cast<Observer*>(GetObserverOfTypeImpl(view, ObserverType::OccurrenceGraphObserver));
}

// Handlers.

void Observer::_AddHandler(VisSGOccurrenceFeatureGenericHandler* handler) {
  auto& slot = _handlers[handler->GetFeatureId()];
  if (slot) CheckFailure__("Unsupported", __FILE__, __LINE__);
  slot.reset(handler);
}

// Takes ownership of the handler and keeps one for each type. The triggers are the feature kinds
// whose changes make it dirty, and a tree that already exists is marked at once so that the
// newcomer sees all of it.
void Observer::_AddPostProcess(VisSGPostProcessHandler* handler, VisSGFeatureFlags triggers) {
  const VisSGPostProcessType type = handler->GetPPShift();
  if (_postProcesses[type]) CheckFailure__("Unsupported", __FILE__, __LINE__);
  _postProcesses[type].reset(handler);
  _triggers[type] = triggers;
  ForcePPUpdate(type);
}

// Handlers are stored by kind, so the order of these calls doesn't decide the order in which nodes
// are equipped.
void Observer::ListenToAllFeatures() {
  ListenToAttributesFeature();
  ListenToMatrixFeature(true);
  ListenToMaterialFeature();
  ListenToAnnotationFilterFeature();
  ListenToAnnotationValueFeature();
  ListenToGeometryFeature();
  ListenToRenderPropFeature();
  ListenToTextureMatrixFeature();
  ListenToLayerPriorityFeature();
  ListenToFilterFeature();
}

void Observer::ListenToMatrixFeature(bool asynchronous) {
  VisSGMatrixHandler* const handler = asynchronous
                                          ? static_cast<VisSGMatrixHandler*>(CreateAsyncMatrixHandler(*this))
                                          : new VisSGDefaultMatrixHandler(*this);
  _AddHandler(handler);
  const VisSGDecalMatrixObserver decals(*_decalTree);
  for (const auto* const follower : std::initializer_list<const VisSGMatrixFeatureObserver*>{
           &decals, _planes->GetObserver(), _spheres->GetObserver(), _volumes->GetObserver(),
           _curves->GetObserver()}) {
    handler->AddFeatureObserver(follower);
  }
  // Without the asynchronous mode neither the matrix post-process nor the one for boxes exists.
  if (!asynchronous) return;
  _AddPostProcess(new VisSGDeferredPostProcess(*this, VisSGPostProcess_Matrix, VisSGFeature_Matrix),
                  VisSGFeature_Matrix);
  // What is hidden has no box.
  _AddPostProcess(new VisSGBBoxPPHandler(*this),
                  {VisSGFeature_Matrix, VisSGFeature_Geometry, VisSGFeature_Attributes});
}

// A deferred handler needs the post-process that finishes its work, whereas an immediate one
// stands alone. The attributes follow the same scheme.
void Observer::ListenToMaterialFeature(bool asynchronous) {
  using Handler = VisSGMaterialHandler;
  _AddHandler(new Handler(*this, asynchronous ? Handler::Deferred : Handler::Immediate));
  if (!asynchronous) return;
  _AddPostProcess(new VisSGDeferredPostProcess(*this, VisSGPostProcess_Material, VisSGFeature_Material),
                  VisSGFeature_Material);
}

void Observer::ListenToAttributesFeature(bool asynchronous) {
  using Handler = VisSGAttributesHandler;
  _AddHandler(new Handler(*this, asynchronous ? Handler::Deferred : Handler::Immediate));
  if (!asynchronous) return;
  _AddPostProcess(CreateAsyncAttributesPostProcess(*this), VisSGFeature_Attributes);
}

void Observer::ListenToAnnotationFilterFeature() {
  _AddHandler(new VisSGAnnotationFilterHandler(*this));
  _AddPostProcess(CreateAsyncAnnotationFilterPostProcess(*this), VisSGFeature_AnnotationFilter);
}

void Observer::ListenToAnnotationValueFeature() {
  _AddHandler(new VisSGAnnotationValueHandler(*this));
  _AddPostProcess(
      new VisSGDeferredPostProcess(*this, VisSGPostProcess_AnnotationValue, VisSGFeature_AnnotationValue),
      VisSGFeature_AnnotationValue);
}

void Observer::ListenToGeometryFeature() {
  _AddHandler(new VisSGGeometryHandler(*this));
}

void Observer::ListenToRenderPropFeature() {
  _AddHandler(new VisSGRenderPropHandler(*this));
}

void Observer::ListenToTextureMatrixFeature() {
  _AddHandler(new VisSGTextureMatrixHandler(*this));
}

void Observer::ListenToFilterFeature() {
  _AddHandler(new VisSGFilterHandler(*this));
  _AddPostProcess(CreateClippingFilterPostProcess(*this), VisSGFeature_Filter);
}

void Observer::ListenToLayerPriorityFeature() {
  _AddHandler(new VisSGLayerPriorityHandler(*this));
}

// This option and NotifyUnobservable exclude each other, though both may be off. Here an
// unobserved rep becomes a bag whose children are built too; with the other it becomes a terminal
// node that is announced. With both off it is a terminal node that nobody hears of.
void Observer::AcceptUnobservableAssembly(bool on) {
  _acceptsUnobservable = on;
  if (on) _notifiesUnobservable = false;
}

void Observer::NotifyUnobservable(bool on) {
  _notifiesUnobservable = on;
  if (on) _acceptsUnobservable = false;
}

// VisSGFeature_None is the upper bound of the kinds, so it gives null, as does a kind that isn't
// listened to.
VisSGOccurrenceFeatureGenericHandler* Observer::GetFeatureHandler(VisSGFeatureType kind) const {
  return kind < VisSGFeature_None ? _handlers[kind].get() : nullptr;
}

VisSGPostProcessHandler* Observer::GetPostProcessHandler(unsigned type) const {
  return type < VisSGPostProcess_Count ? _postProcesses[type].get() : nullptr;
}

// Null until ListenToMatrixFeature has been called.
VisMatrixPool* Observer::GetMatrixPool() const {
  const auto* const handler = static_cast<VisSGMatrixHandler*>(GetFeatureHandler(VisSGFeature_Matrix));
  return handler ? handler->GetPool() : nullptr;
}

// The tree.

VisSGOccurrenceBag* Observer::RegisterRep_Internal(QORRep& rep, Node* father, Flags inherited) {
  // The conversion may destroy the father node and put a bag in its place, so callers must go on
  // with the returned pointer. It is null when the rep becomes the root.
  VisSGOccurrenceBag* const bag =
      father ? &ClearOccurrencesNotificationsAndConvertToBag(*father, inherited) : nullptr;
  // The conversion builds branches for the children that the father's rep already lists. If this
  // rep is among them its edge exists by now, and a second branch would make it occur twice.
  if (!bag || !IsEdgeRegistered(bag, rep)) CreateBranch(rep, bag, inherited);
  return bag;
}

// Makes the node for a rep and, through CreateSons, all below it. The inherited flags gather the
// feature kinds found on the way down, so that a terminal node can be announced with those of its
// whole path.
void Observer::CreateBranch(QORRep& rep, VisSGOccurrenceBag* father, Flags inherited) {
  const VisSGRepClass repClass = VisSGRepClass::Of(rep);
  // Such a rep gets no node below a father, who remembers the gap in a flag that ChildRemoved may
  // clear later. As a root it is accepted.
  if (father && repClass.isLeftOut) {
    father->SetInView(Node::MissingChildInOccurrenceGraph, true, this);
    if (IVisSGOccurrenceNotifier* const notifier = m_NotifTable->GetNotifier()) notifier->OnRepLeftOut(this);
    return;
  }
  bool compiled = false;
  const Statuses::Status status = m_StatusHandler->GetStatus(rep, compiled);
  if (!father && status == Statuses::NotObserved) return;
  // A rep below an unobservable father is unobservable too, whatever its own status. If its status
  // is TerminalNode, it still becomes a bag when unobservable assemblies are accepted.
  const bool observed = status != Statuses::NotObserved && (!father || father->IsObservable());
  const bool terminal = observed ? status == Statuses::TerminalNode : !_acceptsUnobservable;
  using enum Node::NodeType;
  // The last argument is the rep's own status without regard to the father, because the hook's
  // view belongs to the rep and not to a single occurrence.
  Node& node = CreateOccurrenceNode(rep, father,
                                    !terminal               ? Bag
                                    : repClass.getsSonsLate ? ExtendedBag
                                                            : Leaf,
                                    status != Statuses::NotObserved);
  node.SetObservable(observed);
  // Whoever derives from the class of content that comes late hears in its DrawShading what is in sight.
  const bool isVisited = repClass.getsSonsLate && typeid(rep) != typeid(QOR3DLDHBagRep);
  node.Set(Node::VisitedInFrames, isVisited);
  if (repClass.isReferencePlane) _referencePlanes->AddRefPlaneToList(node);
  if (!terminal) {
    node.SetMultiFather(father);
    // The bag's features are made before the call starts, so they are in place when the sons are
    // created.
    return CreateSons(node.NodeAsBagRef(), inherited | CreateFeatures(node));
  }
  // Leaves count as cullable by their class; an extended bag needs the flag, which it loses once
  // it gets sons.
  node.Set(Node::Cullable, node.IsExtendedBag());
  node.SetFullyCompiled(compiled && !isVisited);
  node.SetRaytraceable((_hasDefaultStatus && status != Statuses::NotObserved) ||
                       VisRaytraceabilityStatusHandler::CheckRepRaytraceability(rep) !=
                           Statuses::NotObserved);
  // An unobserved terminal node gets no features of its own, so it is announced, if at all, with
  // the inherited kinds alone.
  if (observed) inherited |= CreateFeatures(node);
  if (observed || _notifiesUnobservable) m_NotifTable->Announce(node, inherited);
}

// The bag must not be marked for deletion, since its rep is used unchecked. The loop relies on the
// list giving null past its last child.
void Observer::CreateSons(VisSGOccurrenceBag& bag, Flags inherited) {
  const list<QORRep>* const children = GetChildren(*bag.GetSGNode());
  if (!children) return;
  for (int i = 0; QORRep* const child = (*children)[i]; ++i) CreateBranch(*child, &bag, inherited);
}

// The node is linked into the tree before the hook learns of it, and starts dirty for all
// post-processes. Its ancestors are not marked here.
auto Observer::CreateOccurrenceNode(QORRep& rep, VisSGOccurrenceBag* father, Node::NodeType type,
                                    bool observable) -> Node& {
  Node* const node = Node::CreateNode(AllocationTable(), &rep, type);
  father ? father->AddSon(node) : SetRootNode(node);
  VisSGOccurrenceHook* const hook = CreateHookAndAttach(rep);
  hook->GetObserverView(this)->SetFlag(VisSGOccurrenceHook::ObserverView::Observable, observable);
  hook->InsertNode(this, father, node);
  node->SetPostProcDirty(AllPostProcessesFlags(), true);
  return *node;
}

auto Observer::CreateFeatures(Node& node) -> Flags {
  for (const auto& handler : _handlers) {
    if (handler) handler->Equip(node);
  }
  return node.GetFeatureFlags();
}

// What was drawn as a unit is from now on drawn by its children, the former ones too.
VisSGOccurrenceBag& Observer::ClearOccurrencesNotificationsAndConvertToBag(Node& node, Flags inherited) {
  if (!node.IsCullable()) return node.NodeAsBagRef();
  // The notification is withdrawn while the node still exists, because the tables look it up by
  // its address.
  DeleteOccurrenceNotification(node);
  if (const auto& geometry = _handlers[VisSGFeature_Geometry]) geometry->EraseFeature(node);
  // The geometry was erased from this node just now, so its children must not be announced as
  // inheriting it.
  inherited.SetGeometryUpdate(false);
  node.Set(Node::Cullable, false);
  VisSGOccurrenceBag* bag;
  if (node.IsLeaf()) {
    // The hook is fetched before the leaf is destroyed, and forgets the leaf before it is given
    // the bag, so it doesn't keep a pointer to freed memory.
    VisSGOccurrenceHook& hook = *node.GetSGNode()->GetObserverHook();
    hook.EraseNode(this, node.GetFather(), &node);
    bag = VisSGOccurrenceBag::CreateFromLeafAndDestroyLeaf(AllocationTable(), node.NodeAsLeaf());
    hook.InsertNode(this, bag->GetFather(), bag);
    if (bag->IsRootNode()) SetRootNode(bag);
  } else {
    bag = node.NodeAsBag();
  }
  CreateSons(*bag, inherited);
  return *bag;
}

// Refreshes the features of the branch first, and then reports all kinds that have a handler to
// the terminal nodes below.
void Observer::BranchResurrected(Node& top) {
  Flags kinds;
  for (const auto& handler : _handlers) {
    if (!handler) continue;
    handler->RefreshBranch(top);
    kinds.SetFeatureId(handler->GetFeatureId());
  }
  SendUpdateNotification(top, kinds);
}

void Observer::ChildRemoved(QORRep& parent, QORRep& child) {
  const NodesSet* const fathers = GetOccurrencesNodes(parent);
  if (!fathers || !fathers->Any(&Node::HasMissingChildInOccurrenceGraph)) return;
  // Counted, not looked at: a bag that is being emptied lists children that have ended.
  const list<QORRep>* const children = GetChildren(parent);
  // The child may or may not still be in the list. With 5 children listed, the removed one among
  // them, 4 are left: a father with 4 living sons has no gap any more, one with 3 keeps the flag.
  // The child's own nodes must be gone or marked by now, or they would be counted as living.
  const size_t left = children ? children->Size() - children->HasUnique(&child) : 0;
  for (Node* const father : *fathers) {
    if (father->AliveSonsCount() < left) continue;
    father->SetInView(Node::MissingChildInOccurrenceGraph, false, this);
    father->SetDirtyUptoRoot(VisSGPostProcess_Compile);
  }
}

void Observer::DeleteOccurrenceNotification(Node& node) {
  // The pool may give the address to another node, which would otherwise take over this one's
  // position.
  if (_drawOrder) _drawOrder->current.positions.erase(&node);
  m_NotifTable->Withdraw(node);
}

void Observer::LeaveRep(QORRep& rep) {
  const VisSGEdgeEdit edit(rep);
  const VisSGOccurrenceHook* const hook = rep.GetObserverHook();
  for (const auto* view = hook ? hook->GetObservers() : nullptr; view;) {
    Observer* const observer = GetFromView(*view);
    // The next view is read first, because unregistering the rep may end the current one.
    view = view->GetNext();
    // An observer that has this rep as its root is left alone, unless its notifications are
    // asynchronous.
    if (observer && (observer->GetRootRep() != &rep || observer->NotificationsAreAsynchronous()))
      observer->UnregisterRep(rep);
  }
}

void Observer::CleanupOccurrenceNode(Node& node) {
  _referencePlanes->RemoveRefPlaneFromList(node);
  for (const auto& handler : _handlers) {
    if (handler && node.HasFeatureId(handler->GetFeatureId())) handler->EraseFeature(node);
  }
  // The loop ends only because ErasePostProcess takes the record off the node, so a handler must
  // do so even if it has nothing else to clean.
  while (const VisSGPostProcess* const record = node.GetFirstPostProc())
    _postProcesses[record->GetPostProcShift()]->ErasePostProcess(node);
}

// Carries out delayed operations first, which may change the tree; GetRootNode gives the root as
// it stands.
auto Observer::GetRoot() -> Node* {
  ExecuteDelayedOperations();
  return GetRootNode();
}

// The nearest feature wins. If matrix and material are wanted, and the leaf has a material while
// its father has both, the leaf gives the material, the father the matrix, and the walk ends
// there. The answer names the kinds that were found.
VisSGFeatureFlags Observer::GetOccurrenceFeatures(const Node* node, const Flags& modified,
                                                  VisSGLeafFeatures& features) const {
  features = {};
  VisSGFeatureFlags wanted = modified.GetFeatureFlags();
  for (; node && !wanted.IsEmpty(); node = node->GetFather()) wanted &= ~node->GetFeatures(wanted, features);
  return modified.GetFeatureFlags() & ~wanted;
}

// Changes.

void Observer::FeatureModified(QORRep& rep, const VisSGOccurrenceUpdateData& change) try {
  const NodesSet* const nodes = GetOccurrencesNodes(rep);
  if (!nodes || change.kind >= VisSGFeature_None) return;
  {
    // The guard has to end before the flush below, which would do nothing while the counter is
    // above zero.
    const Busy busy(*this);
    UpdateFeatures(rep, change, *nodes);
  }
  FlushDeferredTasks();
} catch (const std::bad_alloc&) {
  LetGo();
}

void Observer::UpdateFeatures(QORRep& rep, const VisSGOccurrenceUpdateData& change, const NodesSet& nodes) {
  if (const auto& handler = _handlers[change.kind]) handler->UpdateFeature(change, rep);
  // A bag that gets or loses an annotation also changes for the ray tracer.
  constexpr uint32_t AnnotationAdded = 1, AnnotationRemoved = 2;
  const bool changesBag = change.kind == VisSGFeature_AnnotationFilter &&
                          (change.parameter == AnnotationAdded || change.parameter == AnnotationRemoved);
  // The change is passed on as it is, still with the annotation filter as its kind, so this
  // handler must cope with that.
  if (const auto& handler = _handlers[VisSGFeature_RenderProperties]; handler && changesBag)
    handler->UpdateFeature(change, rep);
  // Runs after the handlers have taken in the change. A geometry change, for instance, marks the
  // box post-process but not the matrix one, whose only trigger is the matrix.
  for (const auto& handler : _postProcesses) {
    if (!handler || !_triggers[handler->GetPPShift()].HasFeatureId(change.kind)) continue;
    for (Node* const node : nodes) {
      if (handler->Applicable(*node)) node->SetDirtyUptoRoot(handler->GetPPShift());
    }
  }
}

// Delayed operations come before the root is read, as they may replace it. Handlers then catch up
// before any post-process runs. Tasks queued meanwhile stay in the queue, since nothing is flushed
// here.
void Observer::UpdatePostProcess(const VisSGPostProcessFlags& types) {
  ExecuteDelayedOperations();
  Node* const root = GetRootNode();
  if (!root) return;
  const Busy busy(*this);
  for (const auto& handler : _handlers) {
    if (handler) handler->CatchUp();
  }
  for (const auto& handler : _postProcesses) {
    // The root's bit stands for work anywhere in the tree, so a clean root spares the whole walk.
    if (!handler || !root->IsPostProcDirty(types & handler->GetPPShift())) continue;
    const bool reorders = _drawOrder && handler->GetPPShift() == VisSGPostProcess_Compile;
    const VisSGPostProcessUpdateContext context{handler->GetPPShift(), _drawOrder.get(), _counters, reorders};
    handler->StartUpdate(context);
    handler->UpdatePostProcess(context, *root);
    handler->EndUpdate(context);
  }
}

// With no tree there is nothing to do, as nodes are born dirty for all post-processes.
void Observer::ForcePPUpdate(VisSGPostProcessType type) {
  if (Node* const root = GetRoot()) root->SetDirtyRecursively(type);
}

void Observer::PushDeferedTask(VisSGObserverDeferedTask* task) {
  if (task) _tasks.emplace_back(task);
}

// Also for destructors.
void Observer::FlushDeferredTasks() {
  if (_operationDepth != 0 || _tasks.empty()) return;
  // A task may release the last reference. The hold is declared before the guard below, so it
  // outlives it and the counter is still there to be lowered.
  const QORHolder<Observer> alive = QORHold(this);
  try {
    // When the edit postpones the observer, the tasks remain queued for a later flush.
    if (VisSGEdgeEdit::Postpone(*this)) return;
    const Busy busy(*this);
    while (!_tasks.empty()) {
      // The queue is swapped out before it is walked, so a task may push others without disturbing
      // the loop. If A and B are queued and A pushes C, the first round runs A and B and the
      // second runs C.
      for (auto& task : std::exchange(_tasks, {})) std::exchange(task, nullptr)->Execute();
    }
  } catch (const std::bad_alloc&) {
    LetGo();
  }
}

// The notifier.

void Observer::AddOccurrencesObserver(IVisSGOccurrenceNotifier* iObs, bool asynchronous) {
  if (!iObs || iObs == m_NotifTable->GetNotifier()) return;
  QORAssertFatal(m_NotifTable->GetNotifier() == nullptr);
  if (asynchronous) SetLazyEdgesAdditions(true);
  m_NotifTable->SetNotifier(iObs, asynchronous);
  if (HasRootNode()) CheckFailure__("Not implemented", __FILE__, __LINE__);
}

// A notifier that isn't the current one is reported as a failure and changes nothing.
void Observer::RemoveOccurrencesObserver(IVisSGOccurrenceNotifier* notifier) {
  if (!notifier || !m_NotifTable->GetNotifier()) return;
  if (notifier != m_NotifTable->GetNotifier()) {
    CheckFailure__("Incoherent pointers to observers", __FILE__, __LINE__);
    return;
  }
  m_NotifTable->SetNotifier(nullptr, false);
  const Busy busy(*this);  // tasks may refer to the notifier, which may be ending
  SetLazyEdgesAdditions(false);
}

bool Observer::NotificationsAreAsynchronous() const {
  return m_NotifTable->IsAsynchronous();
}

void Observer::DispatchNotification(IVisSGOccurrenceNotifier* notifier) {
  {
    const Busy busy(*this);
    // Pending changes of the tree have to reach the notification table before it is dispatched.
    // They are carried out even if the notifier is a stranger or hears of things synchronously.
    ExecuteDelayedOperations();
    if (NotificationsAreAsynchronous() && notifier == m_NotifTable->GetNotifier()) m_NotifTable->Dispatch();
  }
  FlushDeferredTasks();
}

// Null for a notifier other than the current one, and for a node that is marked for deletion.
void* Observer::GetUserData(IVisSGOccurrenceNotifier* notifier, const Node& node) const {
  return notifier && notifier == m_NotifTable->GetNotifier() && node.GetSGNode()
             ? m_NotifTable->GetUserData(node)
             : nullptr;
}

// Goes down to the nearest nodes that are drawn as a unit and stops there, passing over sons
// marked for deletion.
void Observer::SendUpdateNotification(Node& node, const Flags& flags) {
  if (node.IsCullable()) return SendUpdateNotificationOnTerminalNode(node, flags);
  node.ForEachAliveSon([&](Node& son) { SendUpdateNotification(son, flags); });
}

void Observer::SendUpdateNotificationOnTerminalNode(Node& node, const Flags& flags) {
  // The cached matrix survives only if the flags report a matrix update; otherwise the leaf has to
  // look for it again.
  if (node.IsLeaf()) node.NodeAsLeaf()->GetFeaturesCache().ClearUnusedFeatures(flags);
  m_NotifTable->Report(node, flags);
}

void Observer::SendResourceUpdateNotification(VisSGFeatureType kind, unsigned begin, unsigned end) {
  m_NotifTable->ReportResources(kind, begin, end);
}

// The draw order.

void Observer::DrawOrderOccurrenceNotification(Node& node) {
  Flags flags;
  flags.SetDrawOrderUpdate();
  m_NotifTable->Report(node, flags);
}

// Switching on starts with an empty table, even if there was one before, and makes compile run
// over the whole tree to fill it.
void Observer::ActivateDrawOrder(bool on) {
  _drawOrder = on ? std::make_unique<VisSGDrawOrderTable>() : nullptr;
  if (on) ForcePPUpdate(VisSGPostProcess_Compile);
}

// Two consecutive numbers belong to a position, one for each pass: position 5 gives 12, and 13 in
// the second pass. A node without a position gets 2 or 3, the same as position 0. The answer 0
// means that there is no draw order or no node.
uint32_t Observer::getDrawOrder(const Node* node, bool secondPass) const {
  if (!_drawOrder || !node) return 0;
  const auto found = _drawOrder->current.positions.find(node);
  return secondPass + 2 + 2 * (found == _drawOrder->current.positions.end() ? 0 : found->second);
}
