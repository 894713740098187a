/*
 * Implements the common part of all reps: their life and reference counts, the links to their
 * parents, and what is attached to them on demand. TakeParent makes a link by counting a
 * reference, entering the parent and then telling the observers; RemoveParent takes the link out
 * before it gives the reference back. The word _parents holds one parent or a tagged list, which
 * is used under QORParentsLock. The word _attached holds nothing, a lone tagged pointer or a
 * block, which is made under attachmentsMutex. Children and drawing are mostly stubs here, for
 * derived classes to replace.
 */
#include "graph/QORRep.h"

#include <cstdio>
#include <mutex>
#include <new>

#include "System/QORFatalError.h"
#include "System/QORMutex.h"
#include "adapters/VisSGNodeAdapter.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVizAllocator.h"
#include "base/QORVizBaseAbstractManager.h"
#include "base/SGLifeTracker.h"
#include "geometry/QORBoundingElement.h"
#include "graph/QORBagChildren.h"
#include "graph/QORDistinctChildren.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QOREditWatch.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORLastLink.h"
#include "graph/QORParentsLock.h"
#include "graph/QORRepWeakRef.h"
#include "graph/QORRootReferences.h"
#include "materials/QORMappingOperator.h"
#include "occurrence/VisSGEdgeEdit.h"
#include "occurrence/VisSGObserver.h"
#include "picking/QORNearElements.h"
#include "reps/QOR3DRep.h"
#include "silhouettes/QOROutlineBuilder.h"

QORImplementClass(QORRep, QORBaseUnknown);

namespace {

// Guards what is attached to reps on demand, and the last moments of a rep against weak references.
constinit QORMutex attachmentsMutex;

using Lock = std::lock_guard<QORMutex>;

// GetNextParent counts down, so the step after index 0 leaves this value by itself and the next
// call fails.
constexpr intptr_t IterationEnd = -1;

// What is above a rep says by which operator its texture coordinates are computed, in all its places. Frames
// look below those that are not valid by themselves.
void CheckTextureCoordinates(QORRep& parent, QORRep& child, bool isMapped) {
  const bool isValid = parent.GetIsValidTC(),
             isSeen = isMapped || child.GetIsValidTC() ||
                      (QORMappingOperator::IsInUse() && child.GetChildren());  // or something in it is
  if ((!isSeen && !isValid) || !parent.IsA3DRep() || !child.IsA3DRep()) return;
  auto &bag = static_cast<QOR3DRep&>(parent), &part = static_cast<QOR3DRep&>(child);
  if (isSeen && bag.MapsBelow()) part.CheckOtherPlaces();
  // A bag that is not valid already needs no check, as frames look below it anyway.
  if (isValid) bag.CheckTextureCoordinatesOf(part);
}

intptr_t IndexOf(void* iterator) {
  return reinterpret_cast<intptr_t>(iterator);
}
void* IteratorAt(intptr_t index) {
  return reinterpret_cast<void*>(index);
}

// Calls every observer of the rep; one may take itself off the hook, and the last one deletes the hook.
void ForEachObserver(QORRep& rep, auto&& action) {
  const VisSGEdgeEdit edit(rep);
  const VisSGOccurrenceHook* const hook = rep.GetObserverHook();
  for (const auto* view = hook ? hook->GetObservers() : nullptr; view;) {
    VisSGObserver* const obs = view->GetObserver();
    // The next view is fetched before the action, which may end this one. The hook itself is not
    // read again after the loop has begun, as it may be gone, too.
    view = view->GetNext();
    QORAssertFatal(obs);
    action(*obs);
  }
}

}  // namespace

QORRep::QORRep() {
  SGLifeTracker::Tell(this, SGLifeTracker::Created);
}

QORRep::QORRep(QORModelIdentificator& identificator, void*) : _identificator(identificator) {
  SGLifeTracker::Tell(this, SGLifeTracker::Created);
}

QORRep::QORRep(const QORRep& other) : QORRep() {
  *this = other;
}

// Parents, reference count, weak reference and the other attachments stay those of this rep; only
// attributes, id, flags and manipulator are taken over.
QORRep& QORRep::operator=(const QORRep& other) {
  _attributes = other._attributes;
  _identificator = other._identificator;
  KeepBounds(nullptr, nullptr);
  // HiddenContent tells of bounds that this rep stores itself. Those of the other one are not
  // copied, so its flag must not come along.
  _flags = other.GetFlags() & ~HiddenContent;
  if (other.GetManipulator() || GetManipulator()) MakeAttachments().manipulator = other.GetManipulator();
  return *this;
}

QORRep::~QORRep() {
  const int lifecycle = QORVisBaseEnv::GetCheckLifecycle();
  // A rep that is deleted directly may still have the reference of its creation, hence the 1.
  if (lifecycle == 1) QORAssertFatal(m_cRef == 1 || m_cRef == 0);
  if (lifecycle != 0) m_cRef = 0;
  // After Destroy this is the second run, which normally finds no parents left. Virtual calls from
  // here reach the versions of QORRep, as the derived parts are gone.
  DestroyInternal();
  QORNearElements::Forget(this);
  SetCompositeRing(nullptr);
  // A list stays once it is made, even when the last parent has left, so it ends here. For a
  // single parent this gets null.
  delete GetParentList();
  KeepBounds(nullptr, nullptr);
  if (_attached != 0) {
    // The block goes last, since the builder and the weak reference are found through it.
    DropOutlineBuilder();
    UnreferenceWeakRef();
    QORVizAllocator::PermanentDeallocate(GetAttachments());
  }
  SGLifeTracker::Tell(this, SGLifeTracker::Destroyed);
}

uint32_t QORRep::AddRef() {
  const uint32_t count = QORBaseUnknown::AddRef();
  SGLifeTracker::Tell(this, SGLifeTracker::Referenced);
  SGLifeTracker::Tell(this, SGLifeTracker::TraceReferenced);
  return count;
}

uint32_t QORRep::Release() {
  if (!BelongsToGraph() && QORRootReferences::IsOnlyRoot(*this)) return GetRefCount();
  const uint32_t count = QORBaseUnknown::Release();
  // At 0 the rep may be gone already, so nothing more is told of it.
  if (count != 0) SGLifeTracker::Tell(this, SGLifeTracker::Released);
  return count;
}

// From here on no weak reference comes back to the rep.
void QORRep::UnreferenceWeakRef() {
  const Lock lock(attachmentsMutex);
  QORRepWeakRef* const weakRef = FindWeakRef();
  if (!weakRef) return;
  weakRef->KillRef();
  // One count is the rep's own. Only above 1 does somebody else hold a weak reference that has
  // just lost its rep.
  if (weakRef->_count > 1) QORGraphRevision::WeakReferences.Change();
  weakRef->Release();
}

QORRep* QORRep::CreateRep() {
  return new QORRep;
}

// Being noexcept, it may answer null: the new expression then gives null and runs no constructor.
void* QORRep::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGNodeAdapter<IVisSGNode>>(size);
}

void QORRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QORRep::QueryInterface(const IID& iid, void** out) {
  if (iid != IID_IVisSGNode || !out) return QORBaseUnknown::QueryInterface(iid, out);
  *out = GetInterface();
  if (!*out) return E_FAIL;
  // The reference of whoever asked is counted on the rep itself.
  AddRef();
  return S_OK;
}

IVisSGObject* QORRep::GetInterface() const {
  return VisSGInterfaceOf(this);
}

IVisSGNode* QORRep::GetIVisSGNode() const {
  return static_cast<IVisSGNode*>(GetInterface());
}

void QORRep::DestroyInternal() {
  const VisSGEdgeEdit edit(*this);
  ForEachObserver(*this, [this](VisSGObserver& observer) { observer.UnregisterRep(*this); });
  // The links stay while the rep is taken out of the children of its parents, so the index keeps
  // its meaning. The loop after this one then takes out the links, always the one at place 0;
  // UnlinkParent accepts that the rep is missing among the children by then.
  for (int i = 0; QORRep* const parent = GetRepParents(i); ++i) {
    if (list<QORRep>* const siblings = parent->GetChildren()) siblings->RemoveUnique(this);
    if (!parent->IsInvalid()) parent->SetInvalid();
  }
  while (QORRep* const parent = GetRepParents(0)) RemoveParent(parent);
  SetManipulator(nullptr);
  UnreferenceRepFromManager(0);
}

void QORRep::Destroy() {
  // DestroyInternal gives back a reference with each link. Where that of the creation is gone
  // already, the last link would end the rep in the middle of the work, so this one keeps it until
  // the function returns.
  const QORHolder<QORRep> held = QORHoldLeaving(*this);
  DestroyInternal();
  UnreferenceRepFromManager(IsA3DRep() ? 0 : 1);
  if (!QORVisBaseEnv::IsQORRepAddRefReleaseMode()) {
    delete this;
  } else if (BelongsToGraph() || QORRootReferences::TakeFromCaller(*this)) {
    // With a count of 2, that of its creation and one of a holder, the rep outlives this call. The
    // mark says that the first is gone, so that a later Destroy doesn't give it back again. It has
    // to be set before Release, after which the rep may be gone.
    if (m_cRef > 1) SetBelongsToGraph(false);
    Release();
  }
}

bool QORRep::BelongsToGraph() const {
  const Attachments* const attachments = GetAttachments();
  return !attachments || !attachments->isOnlyHeld;
}

void QORRep::SetBelongsToGraph(bool belongs) {
  // A rep without attachments counts as belonging to the graph, so the block is only made when the
  // answer changes.
  if (belongs != BelongsToGraph()) MakeAttachments().isOnlyHeld = !belongs;
}

HRESULT QORRep::AddChild(QORRep&) {
  return E_FAIL;
}
HRESULT QORRep::AddChild(QORRep*) {
  return E_FAIL;
}
void QORRep::RemoveChild(QORRep&) {}
HRESULT QORRep::RemoveChild(QORRep*) {
  return E_FAIL;
}
void QORRep::Empty() {}
list<QORRep>* QORRep::GetChildren() {
  return nullptr;
}
// Without children the start succeeds and GetNextChild fails at once, so the usual loop runs zero
// times.
HRESULT QORRep::StartIterationOnChildren(void*& iterator) {
  const list<QORRep>* const children = GetChildren();
  return children ? QORBagChildren::StartIteration(*children, iterator) : S_OK;
}
HRESULT QORRep::GetNextChild(void*& iterator, QORRep*& child) {
  const list<QORRep>* const children = GetChildren();
  return children ? QORBagChildren::GetNext(*children, iterator, child) : E_FAIL;
}
HRESULT QORRep::EndIterationOnChildren(void*& iterator) {
  return GetChildren() ? QORBagChildren::EndIteration(iterator) : S_OK;
}

// Stores nothing: it tells the observers of the edge and answers E_FAIL even so.
HRESULT QORRep::AddChildren(QORRep& child) {
  ForEachObserver(*this, [&](VisSGObserver& observer) { observer.RegisterSceneGraphEdge(*this, child); });
  return E_FAIL;
}

void QORRep::RemoveChildren(QORRep& child) {
  ForEachObserver(*this, [&](VisSGObserver& observer) { observer.UnregisterSceneGraphEdge(*this, child); });
}

// Both storages of the parents. A list is only used under the mutex.

list<QORRep>* QORRep::GetParentList() const {
  // The word is 0 without parents, the plain address of a single parent, or the address of a list
  // with the tag ParentList. The tag must lie in bits that are 0 in the addresses of reps and
  // lists.
  const uintptr_t parents = _parents.load(std::memory_order_acquire);
  return parents & ParentList ? reinterpret_cast<list<QORRep>*>(parents - ParentList) : nullptr;
}

// The caller holds QORParentsLock. The form never changes back to a single parent.
list<QORRep>& QORRep::ParentsAsList() {
  if (list<QORRep>* const parents = GetParentList()) return *parents;
  list<QORRep>* const parents = new list<QORRep>;
  // LinkParent may enter a first parent without the lock, even after the look above. The exchange
  // takes along whatever stands there, and readers who see the tag wait for the lock until it is
  // in the list.
  const uintptr_t only = _parents.exchange(reinterpret_cast<uintptr_t>(parents) | ParentList);
  if (only) parents->AppendItem(reinterpret_cast<QORRep*>(only));
  return *parents;
}

// Mostly the parent has far fewer children than the child has parents: then those are asked.
bool QORRep::IsAmong(const list<QORRep>& parents, QORRep& parent) const {
  constexpr int Few = 16;
  const list<QORRep>* const siblings = parents.Size() > Few ? parent.GetChildren() : nullptr;
  return siblings && siblings->Size() < parents.Size() ? siblings->HasUnique(this)
                                                       : parents.HasUnique(&parent);
}

bool QORRep::LinkParent(QORRep* parent) {
  uintptr_t former = 0;
  // A first parent needs no lock: the exchange only succeeds while the word is 0, so of two
  // threads one gets in. The other finds in former what stands there, a single parent or a tagged
  // list.
  if (_parents.compare_exchange_strong(former, reinterpret_cast<uintptr_t>(parent))) return true;
  if (former == reinterpret_cast<uintptr_t>(parent)) return false;
  const QORParentsLock lock;
  // The former parent may have left before the lock was taken. Then a list with one parent comes
  // about, which is just as valid.
  list<QORRep>& parents = ParentsAsList();
  if (!QORDistinctChildren::AreCertain() && IsAmong(parents, *parent)) return false;
  parents.AppendItem(parent);
  return true;
}

bool QORRep::UnlinkParent(QORRep& parent) {
  CheckTextureCoordinates(parent, *this, GetMappedAs() != 0);
  {
    const QORParentsLock lock;
    list<QORRep>* const parents = GetParentList();
    // The parent may have dropped the rep from its list already.
    if (parents ? !parents->RemoveUnique(&parent) : QORRep::GetRepParents(0) != &parent) return false;
    // This can't wipe out a newcomer: while the word isn't 0 the exchange in LinkParent fails, and
    // the way through the list needs the lock that is held here.
    if (!parents) _parents.store(0, std::memory_order_release);
    if (!parents || parents->Size() == 0) QORLastLink::TellGone(*this);
    QORGraphRevision::Structure.Change();
  }
  // The block above has given back its lock, so that it isn't what observers run under.
  QOREditWatch::Tell(parent);
  ForEachObserver(parent, [&](VisSGObserver& observer) { observer.UnregisterSceneGraphEdge(parent, *this); });
  return true;
}

// When that throws, it is none.
void QORRep::TellNewParent(QORRep& parent) try {
  QORGraphRevision::Structure.Change();
  CheckTextureCoordinates(parent, *this, GetMappedAs() != 0);
  QOREditWatch::Tell(parent);
  ForEachObserver(parent, [&](VisSGObserver& observer) { observer.RegisterSceneGraphEdge(parent, *this); });
} catch (...) {
  // This also gives back the reference that TakeParent has left to the link.
  RemoveParent(parent, nullptr);
  throw;
}

bool QORRep::TakeParent(QORRep& parent) {
  // The link's reference comes first: others may count both meanwhile.
  QORHolder<QORRep> reference = QORHold(QORVisBaseEnv::IsQORRepAddRefReleaseMode() ? this : nullptr);
  // If the rep has this parent already, the holder gives the extra reference back.
  if (!LinkParent(&parent)) return false;
  // From here on the link owns the reference. This must come before TellNewParent, which gives it
  // back itself when it fails; a holder that still had it would do so a second time.
  static_cast<void>(reference.release());
  TellNewParent(parent);
  return true;
}

// A bag has the lowest type of its children.
void QORRep::PassTypeTo(QORRep& parent) {
  const list<QORRep>* const siblings = parent.GetChildren();
  const unsigned type = _attributes.GetType();
  // With two children or more the type only goes down: a parent of type 5 becomes 3 for a child of
  // type 3 and stays 5 for one of type 7. With fewer it takes the type as it is, so 7 replaces 5.
  if (!siblings || (siblings->Size() >= 2 && type >= parent._attributes.GetType())) return;
  parent.NotifyIf(parent._attributes.SetType(type));
}

void QORRep::AddParent(QORRep& parent) {
  if (&parent == this) return;
  PassTypeTo(parent);
  TakeParent(parent);
}

// Unlike the version above it leaves the type of the parent alone, and it reports a parent that is
// linked already.
HRESULT QORRep::AddParent(QORRep* parent) {
  if (!parent || parent == this) return E_INVALIDARG;
  return TakeParent(*parent) ? S_OK : E_FAIL;
}

// The count that is left.
uint32_t QORRep::ReleaseParentLink() {
  // A release at 0 would take the unsigned count below zero, so this is only reported.
  if (GetRefCount() != 0) return Release();
  std::printf("Problem in lifecycle of this rep: %p\n", static_cast<void*>(this));
  return 0;
}

HRESULT QORRep::RemoveParent(QORRep& parent, uint32_t* count) {
  const VisSGEdgeEdit edit(parent);
  // Where links don't count, another thread may end the rep once it has lost its own.
  uint32_t left = GetRefCount();
  const bool wasParent = UnlinkParent(parent);
  // The link is out before its reference goes, so in between the count is too high for the links
  // and not too low, on which QORHasOnlyLinks relies. After this the rep may be gone: only locals
  // and parameters are used.
  if (wasParent && QORVisBaseEnv::IsQORRepAddRefReleaseMode()) left = ReleaseParentLink();
  if (count) *count = left;
  return wasParent ? S_OK : E_FAIL;
}

void QORRep::RemoveParent(QORRep& parent) {
  RemoveParent(parent, nullptr);
}

HRESULT QORRep::RemoveParent(QORRep* parent) {
  if (!parent || parent == this) return E_INVALIDARG;
  return RemoveParent(*parent, nullptr);
}

HRESULT QORRep::StartIterationOnParents(void*& iterator) {
  iterator = IteratorAt(GetNbParents());
  return S_OK;
}

HRESULT QORRep::GetNextParent(void*& iterator, QORRep*& parent) {
  if (IndexOf(iterator) == IterationEnd) return E_FAIL;
  const QORParentsLock lock;
  const intptr_t last = GetNbParents() - 1;
  // Goes from the last parent to the first, so a caller may remove the one he just got without
  // missing another. With 3 parents the iterator starts at 3, is cut to index 2, and then gives 1
  // and 0. The cut also keeps the index inside when parents leave meanwhile.
  const intptr_t index = IndexOf(iterator) <= last ? IndexOf(iterator) : last;
  QORRep* const found = index >= 0 ? GetRepParents(static_cast<int>(index)) : nullptr;
  iterator = IteratorAt(found ? index - 1 : index);
  if (!found) return E_FAIL;
  parent = found;
  return S_OK;
}

HRESULT QORRep::EndIterationOnParents(void*& iterator) {
  iterator = IteratorAt(IterationEnd);
  return S_OK;
}

int QORRep::GetNbParents() const {
  const uintptr_t parents = _parents.load(std::memory_order_acquire);
  if (!(parents & ParentList)) return parents != 0;
  // A list that was seen once stays until the destructor, so it can be fetched again after waiting
  // for the lock.
  const QORParentsLock lock;
  return GetParentList()->Size();
}

QORRep* QORRep::GetRepParents(int index) const {
  const uintptr_t parents = _parents.load(std::memory_order_acquire);
  if (!(parents & ParentList)) return index == 0 ? reinterpret_cast<QORRep*>(parents) : nullptr;
  const QORParentsLock lock;
  // The loops that count up until they get null rely on the list answering null for an index
  // behind its end.
  return (*GetParentList())[index];
}

// Without a virtual call: somebody else may be ending a bag that shares the rep.
QORRep* QORRep::GetRepAbove(int index) const {
  if (QORRep* const parent = QORRep::GetRepParents(index)) return parent;
  // The holder follows the parents: with two of them it has index 2, and index 3 gives null.
  const Attachments* const attachments = GetAttachments();
  return attachments && attachments->holder && index == QORRep::GetNbParents() ? attachments->holder
                                                                               : nullptr;
}

// Even a single parent or none becomes a list by this, and from then on each count takes the lock.
// The list remains the rep's own.
list<QORRep>* QORRep::GetParents() {
  const QORParentsLock lock;
  return &ParentsAsList();
}

// The caller owns the copy. Null means that there is neither parent nor list; a list that has lost
// all its parents gives an empty copy.
list<QORRep>* QORRep::GetParentListCopy() const {
  const QORParentsLock lock;
  if (!_parents) return nullptr;
  if (const list<QORRep>* const parents = GetParentList()) return new list<QORRep>(*parents);
  auto* const copy = new list<QORRep>;
  copy->AppendItem(QORRep::GetRepParents(0));
  return copy;
}

void QORRep::SetNewId(QORModelIdentificator& identificator) {
  // Only the value is copied. The manager isn't told here that the former id is gone.
  _identificator.SetModelId(identificator.GetIntId());
}

void QORRep::UnreferenceRepFromManager(int mode) {
  QORVizBaseAbstractManager* const manager = _identificator.GetIntId() ? sGetVizBaseManager() : nullptr;
  if (manager) manager->UnreferenceRep(this, _identificator, mode);
}

QORManipulator* QORRep::GetManipulator() const {
  const Attachments* const attachments = GetAttachments();
  return attachments ? attachments->manipulator : nullptr;
}

void QORRep::SetManipulator(QORManipulator* manipulator) {
  QORManipulator* current = GetManipulator();
  HalvornToVisuFConnectTool::DereferenceRep(current, this);
  // Without attachments there is no manipulator, so no block is made just to store null.
  if (manipulator || GetAttachments()) MakeAttachments().manipulator = manipulator;
}

QORRep::Attachments& QORRep::MakeAttachments() {
  // Keeps two threads from making a block each: the second one finds that of the first.
  const Lock lock(attachmentsMutex);
  if (Attachments* const attachments = GetAttachments()) return *attachments;
  auto* const attachments = new (QORVizAllocator::PermanentNew(sizeof(Attachments))) Attachments;
  uintptr_t attached = _attached;
  do {
    // A lone ring or weak reference moves into the block. Both can be attached without the mutex,
    // so when the word has changed meanwhile, the exchange fails, reads it anew, and the next turn
    // takes over what has come.
    attachments->ring = GetOnly<QORSGCompositeRing>(OnlyRing, attached);
    attachments->weakRef = GetOnly<QORRepWeakRef>(OnlyWeakRef, attached);
  } while (!_attached.compare_exchange_weak(attached, reinterpret_cast<uintptr_t>(attachments)));
  return *attachments;
}

void QORRep::AttachRing(QORSGCompositeRing* ring) {
  const uintptr_t wanted = ring ? reinterpret_cast<uintptr_t>(ring) | OnlyRing : 0;
  uintptr_t attached = _attached;
  // While nothing or only a ring is attached, the word itself is swapped, and a null ring makes it
  // 0 again. Beside a weak reference or a block the ring must go into the block.
  while (!attached || attached & OnlyRing) {
    if (_attached.compare_exchange_weak(attached, wanted)) return;
  }
  std::atomic_ref(MakeAttachments().ring).store(ring, std::memory_order_release);
}

QORRepWeakRef* QORRep::FindWeakRef() const {
  // The acquire goes with the exchange that has put the pointer there: whoever sees it also sees
  // the finished object behind it.
  const uintptr_t attached = _attached.load(std::memory_order_acquire);
  if (!attached || attached & OnlyRing) return nullptr;
  if (attached & OnlyWeakRef) return GetOnly<QORRepWeakRef>(OnlyWeakRef, attached);
  return std::atomic_ref(reinterpret_cast<Attachments*>(attached)->weakRef).load(std::memory_order_acquire);
}

// Picks ask each rep on their way, and selections all reps of a scene: they take no lock unless something
// else is attached as well. The rep keeps a reference of its own.
QORRepWeakRef* QORRep::GetRepWeakRef() {
  QORRepWeakRef* weakRef = FindWeakRef();
  if (!weakRef) {
    weakRef = new (QORVizAllocator::PermanentNew(sizeof(QORRepWeakRef))) QORRepWeakRef(this);
    weakRef->_count.store(2, std::memory_order_relaxed);  // the rep's and the caller's
    uintptr_t nothing = 0;
    if (_attached.compare_exchange_strong(nothing, reinterpret_cast<uintptr_t>(weakRef) | OnlyWeakRef))
      return weakRef;
    // Something else is attached, so the block has to take it. The count goes back to the rep's
    // own 1, since AddRef below adds the caller's, be it on this one or on one that another thread
    // attached first.
    weakRef->_count.store(1, std::memory_order_relaxed);
    weakRef = AttachWeakRef(weakRef);
  }
  weakRef->AddRef();
  return weakRef;
}

// Answers the one that another thread has attached meanwhile, if so.
QORRepWeakRef* QORRep::AttachWeakRef(QORRepWeakRef* weakRef) {
  const Lock lock(attachmentsMutex);
  // MakeAttachments locks the same mutex again, so QORMutex must let its owner in a second time.
  Attachments& attachments = MakeAttachments();
  // Nobody else has seen the new one yet, so its memory can go back without any release.
  if (attachments.weakRef)
    QORVizAllocator::PermanentDeallocate(weakRef);
  else
    std::atomic_ref(attachments.weakRef).store(weakRef, std::memory_order_release);
  return attachments.weakRef;
}

void QORRep::SetWeakRef(QORRepWeakRef* weakRef) {
  QORRepWeakRef* const former = std::exchange(MakeAttachments().weakRef, weakRef);
  // This reference is the rep's own, as in GetRepWeakRef; whoever passed the pointer keeps his.
  if (weakRef) weakRef->AddRef();
  if (!former) return;
  if (weakRef) former->KillRef();
  former->Release();
}

bool QORRep::AddRefIfAlive() {
  uint32_t count = m_cRef;
  // A plain AddRef could bring back a rep that is ending already. Here the count only rises from a
  // value other than 0, and a failed exchange reads it anew for the next turn.
  while (count != 0 && !m_cRef.compare_exchange_weak(count, count + 1)) {
  }
  if (count == 0) return false;
  SGLifeTracker::Tell(this, SGLifeTracker::Referenced);
  SGLifeTracker::Tell(this, SGLifeTracker::TraceReferenced);
  return true;
}

// UnreferenceWeakRef cuts the tie to the rep under this same mutex, so a look at the rep that
// holds it comes wholly before or wholly after that.
QORMutex& QORRepWeakRef::Mutex() {
  return attachmentsMutex;
}

// What other kinds of reps answer differently.

void QORRep::SortGraphicAttributeSet() {}
void QORRep::SetGraphicMaterial(QORGraphicMaterial*) {}
QORGraphicMaterial* QORRep::GetGraphicMaterial() const {
  return nullptr;
}
void QORRep::SetMaterialInheritance(int) {}
int QORRep::GetMaterialInheritance() {
  return 0;
}
void QORRep::AddMaterialApplication(const QORMaterialApplication&) {}
QORMaterialApplication* QORRep::GetMaterialApplication() const {
  return nullptr;
}
const list<QORMaterialApplication>& QORRep::GetListOfMaterialApplication() const {
  // The list is never deleted, so references to it stay valid even while the program ends.
  static const auto& none = *new list<QORMaterialApplication>;
  return none;
}
void QORRep::RemoveAllMaterialApplication() {}
void QORRep::SetTopMaterialLayer(unsigned) {}
unsigned QORRep::GetTopMaterialLayer() const {
  return 0xFFFFFFFE;
}
void QORRep::UpdateTextureCoordinates(QORMappingOperator*) {}
void QORRep::UpdateTextureCoordinatesWithLegacy(QORMappingOperator* mapping, unsigned, unsigned,
                                                const QORUnicodeString&) {
  UpdateTextureCoordinates(mapping);
}
void QORRep::SetIsValidTC(int) {}
int QORRep::GetIsValidTC() {
  return 1;
}

void QORRep::DrawShading(QORRender&, int) {}
void QORRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  // The object has a name so that it lives until Draw has returned.
  const QORDepthOnPath depth(render, *this, path);
  Draw(render, inside);
}
int QORRep::IsOkToDraw(QORRender&, int) {
  return 1;
}

int QORRep::IsInvalid() {
  return 0;
}
void QORRep::SetInvalid() {}
void QORRep::ComputeBoundingElement(int) {}
void QORRep::ComputeInvalid() {
  const int show = !IsHidden();
  QORBoundingElement* const bounds = GetBoundingCube();
  // Without an element nothing tells whether the bounds are up to date, so they are computed each
  // time.
  if (!bounds) return ComputeBoundingElement(show);
  const QORBoundsUpdate update(*bounds);
  // Derived classes may ask for it whatever the state of the element.
  if (update || (!bounds->IsInvalid() && IsInvalid())) ComputeBoundingElement(show);
}
QORBoundingElement* QORRep::GetBoundingCube() {
  return nullptr;
}

// Takes ownership of both and deletes the former ones. An element that is already stored here must
// not be passed again in the same place, as it would be deleted.
void QORRep::StoreBounds(QORBoundingElement* shown, QORBoundingElement* whole) {
  Attachments& attachments = MakeAttachments();
  for (const int i : {0, 1}) delete std::exchange(attachments.bounds[i], i == 0 ? shown : whole);
  SetFlag(HiddenContent, shown != nullptr);
}

// A frame may set it while somebody else takes the rep into another bag.
uint32_t QORRep::GetMappedAs() const {
  Attachments* const attachments = GetAttachments();
  return attachments ? std::atomic_ref(attachments->mappedAs).load() : 0;
}

void QORRep::SetMappedAs(uint32_t state) {
  // A rep without attachments answers 0 anyway, so storing 0 needs no block.
  if (state != 0 || GetAttachments()) std::atomic_ref(MakeAttachments().mappedAs) = state;
}

// Made at the first request and owned by the rep; the reference is good until DropOutlineBuilder.
QOROutlineBuilder& QORRep::KeepOutlineBuilder() {
  Attachments* const attachments = GetAttachments();
  QOROutlineBuilder*& builder = (attachments ? *attachments : MakeAttachments()).outlineBuilder;
  if (!builder) builder = new QOROutlineBuilder;
  return *builder;
}

void QORRep::DropOutlineBuilder() {
  if (Attachments* const attachments = GetAttachments())
    delete std::exchange(attachments->outlineBuilder, nullptr);
}

void QORRep::DropDerived(bool isOtherShape) {
  const Attachments* const attachments = GetAttachments();
  if (isOtherShape && attachments && attachments->outlineBuilder) attachments->outlineBuilder->DropFaces();
}

void QORRep::SetHolder(QORRep* holder) {
  if (holder || GetAttachments()) MakeAttachments().holder = holder;
}

void QORRep::InvalidateHolders() {
  for (int i = 0; QORRep* const above = GetRepAbove(i); ++i) above->SetInvalid();
}

// CheckTextureCoordinates casts to QOR3DRep by this answer, so only classes derived from that may
// answer anything but 0.
int QORRep::IsA3DRep() {
  return 0;
}
const QOR4x4Matrix* QORRep::GetPlacement() const {
  return nullptr;
}
void QORRep::FetchContent() const {}
void QORRep::SetViewMode(int, int, int) {}
int QORRep::ViewMode(int, int*) const {
  return 0;
}
unsigned QORRep::GetPLMRenderingStyle(unsigned) {
  return 0;
}
void QORRep::SetRepPickMode(int, int) {}
int QORRep::GetRepPickMode(int) const {
  return 0;
}
void QORRep::SetLayerNumber(int) {}
int QORRep::GetLayerNumber() {
  return -1;
}
int QORRep::IsAScissorRep() const {
  return 0;
}
float* QORRep::GetScissorPolygon() const {
  return nullptr;
}
QORGraphicPrimitive* QORRep::GetGeomElement(int) {
  return nullptr;
}
int QORRep::GetGeomIndex(const QORGraphicPrimitive*) {
  return -1;
}
void QORRep::NotifyGeomElementModification(int) {}

// Points into the rep, so it lives no longer than that, and a change made through it is a change
// of the rep's id.
QORModelIdentificator* QORRep::GetIdentificator() {
  return &_identificator;
}
void QORRep::SetZRWId(unsigned) {}
unsigned QORRep::GetZRWId() {
  return 0;
}
void QORRep::SetNamingContext(int) {}
int QORRep::GetNamingContext() {
  return 0;
}
vDrawInformation* QORRep::GetDrawInformation() {
  return nullptr;
}
