/*
 * Keeps both sides of the link between a bag and its children: the parents a child knows and the
 * list of the bag. Link writes the child's side and Append then the bag's. Clear unlinks the
 * children and ends those that nothing else keeps, while Empty only unlinks. Destroying nested
 * bags can lead back into Clear, so the depth of that recursion is counted per thread. The
 * iterations allocate nothing, as their whole state fits into the iterator pointer.
 */
#include "graph/QORBagChildren.h"

#include <algorithm>
#include <new>
#include <unordered_set>
#include <vector>

#include "System/QORCheck.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "geometry/QORBoundingElement.h"
#include "graph/QORBagNesting.h"
#include "graph/QORDistinctChildren.h"
#include "graph/QORLastLink.h"
#include "graph/QORParentsLock.h"
#include "graph/QORSceneWalk.h"
#include "occurrence/VisSGEdgeEdit.h"

namespace {

// Of the bags whose destruction this thread is in the midst of.
constinit thread_local int destructionDepth = 0;
constinit thread_local std::vector<QORRep*>* postponed = nullptr;

void LetGo(QORRep& orphan) {
  if (!orphan.BelongsToGraph()) return;
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode() && orphan.GetRefCount() >= 2) {
    // Someone besides the graph holds the rep, so only the graph's reference is given up. The flag
    // is cleared first because the rep may be gone after Release.
    orphan.SetBelongsToGraph(false);
    orphan.Release();
  } else {
    orphan.Destroy();
  }
}

// What lies very deep is handed to the outermost call, which goes on from there with an empty stack.
void LetGo(std::vector<QORRep*>& orphans) {
  constexpr int MaxDepth = 256;
  // In a chain of nested bags the 257th call finds a depth of 256 and passes its orphans on.
  if (destructionDepth == MaxDepth) {
    postponed->insert(postponed->end(), orphans.begin(), orphans.end());
    return;
  }
  if (destructionDepth++ == 0) postponed = &orphans;
  // The size is read anew each time, since deep calls append to the outermost vector during this
  // loop.
  for (size_t i = 0; i < orphans.size(); ++i) LetGo(*orphans[i]);
  --destructionDepth;
}

}  // namespace

// Asks whoever has the shorter list.
bool QORBagChildren::IsChildOf(const QORRep& rep, QORRep& bag) {
  if (rep.GetNbParents() < 2) return rep.GetRepParents(0) == &bag;
  const QORParentsLock lock;
  const list<QORRep>& parents = *const_cast<QORRep&>(rep).GetParents();
  const list<QORRep>* const children = bag.GetChildren();
  return children && children->Size() < parents.Size() ? children->HasUnique(&rep) : parents.HasUnique(&bag);
}

bool QORBagChildren::Link(QORRep& bag, QORRep& child) {
  // The search is skipped for a child without parents, which can't be in the bag yet.
  if (child.GetNbParents() != 0 && !QORDistinctChildren::AreCertain() && IsChildOf(child, bag)) return false;
  child.AddParent(bag);
  return true;
}

void QORBagChildren::Append(QORRep& bag, list<QORRep>& children, QORRep& child, bool asFirst) {
  try {
    asFirst ? children.InsertItem(0, &child) : children.AppendItem(&child);
  } catch (const std::bad_alloc&) {
    // Takes back what Link did, or the child would name a bag that doesn't list it.
    child.RemoveParent(bag);
    throw;
  }
}

QORRep* QORBagChildren::FindBranch(QORRep& rep, const QORRep& below) {
  // Frames hang what a viewpoint shows into new bags, while others may replace parts of it.
  if (below.GetNbParents() == 0) return nullptr;
  const list<QORRep>* const children = rep.GetChildren();
  if (!children || children->Size() == 0) return nullptr;
  const QORParentsLock lock;
  const QORRep* node = &below;
  // While the way up is single, the climb needs no memory of where it has been.
  while (node->GetNbParents() == 1) {
    const QORRep* const parent = node->GetRepParents(0);
    if (parent == &rep) return const_cast<QORRep*>(node);
    node = parent;
  }
  if (node->GetNbParents() == 0) return nullptr;
  // Above here the graph branches.
  std::vector<const QORRep*> pending{node};
  // Shared ancestors are visited once; 20 levels with two parents each would otherwise mean about
  // a million paths.
  std::unordered_set<const QORRep*> seen{node};
  while (!pending.empty()) {
    node = pending.back();
    pending.pop_back();
    for (int i = 0; const QORRep* const parent = node->GetRepParents(i); ++i) {
      if (parent == &rep) return const_cast<QORRep*>(node);
      if (seen.insert(parent).second) pending.push_back(parent);
    }
  }
  return nullptr;
}

HRESULT QORBagChildren::Tell(HRESULT result, const QORRep& bag, QORRep* child) {
  if (SUCCEEDED(result)) return result;
  // The reason is sought only after a failure, so success costs no climb. The last text is what
  // remains when no other test fits.
  const char* const why = !child                                  ? "A bag is given no child"
                          : child == &bag || IsBelow(bag, *child) ? "A rep can't lie below itself"
                          : !child->IsA3DRep()                    ? "A 3D bag holds no reps of sheets"
                                                                  : "A bag holds the same child only once";
  CheckFailure__(why, __FILE__, __LINE__, child ? child->IsA() : nullptr);
  return result;
}

void QORBagChildren::Empty(QORRep& bag, list<QORRep>& children) {
  const VisSGEdgeEdit edit(bag);
  for (int i = 0; QORRep* const child = children[i]; ++i) child->RemoveParent(bag);
  children.Empty();
}

bool QORBagChildren::IsHeld(const QORRep& bag) {
  return QORVisBaseEnv::IsQORRepAddRefReleaseMode() && (bag.GetRefCount() > 1 || !bag.BelongsToGraph());
}

void QORBagChildren::Destroy(QORRep& bag, list<QORRep>& children) {
  // While others still refer to the bag, its children are unlinked but not ended.
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode() && bag.GetRefCount() > 1) {
    Empty(bag, children);
  } else {
    Clear(bag, children);
  }
}

void QORBagChildren::Clear(QORRep& bag, list<QORRep>& children) {
  const VisSGEdgeEdit edit(bag);
  const bool counted = QORVisBaseEnv::IsQORRepAddRefReleaseMode();
  std::vector<QORRep*> orphans;
  for (int i = 0; QORRep* const child = children[i]; ++i) {
    uint32_t left = 0;
    // Read before RemoveParent, after which the child may no longer exist.
    const bool isOnlyHeld = !child->BelongsToGraph();
    const QORLastLink link(*child);
    const bool wasParent = SUCCEEDED(child->RemoveParent(bag, &left));
    // Whoever holds it may end it on another thread from here on.
    if (isOnlyHeld || (counted && left == 0)) continue;
    // Only a child that lost its last link is an orphan. If the bag wasn't its parent, link says
    // nothing about that and the parent count decides.
    if (wasParent ? !link.IsGone() : child->GetNbParents() != 0) continue;
    if (child->GetRepAbove(0)) continue;  // a level of detail ends with its holder
    try {
      orphans.push_back(child);
    } catch (const std::bad_alloc&) {  // a destructor may be the caller
      // It is ended at once instead of after the loop, since an exception that leaves a destructor
      // terminates the program.
      LetGo(*child);
    }
  }
  // Emptied before the orphans end, so that code run by their destruction finds no children here.
  children.Empty();
  LetGo(orphans);
}

void QORBagChildren::ReleaseMatrix(QORBaseUnknown* matrix) {
  const auto release = [matrix] { matrix->Release(); };
  // If the scheduler doesn't take the release, it happens here. The lambda copies the pointer, as
  // it may run after this call.
  if (matrix && !QORVisualizationScheduler::RegisterGenericDelayedDestructor(release)) release();
}

static void InvalidateBelow(QORRep& bag, QORSharedReps& shared) {
  const list<QORRep>* const children = bag.GetChildren();
  const QORBagNesting nesting;
  if (!children || nesting.IsTooDeep()) return;
  for (QORRep* const child : *children) {
    // A rep reached by several ways is handled once, with all that lies below it. The bounds of
    // the starting bag itself are not touched.
    if (!shared.IsNew(*child)) continue;
    InvalidateBelow(*child, shared);
    if (QORBoundingElement* const bounds = child->GetBoundingCube()) bounds->SetInvalid();
  }
}

void QORBagChildren::InvalidateContent(QORRep& bag) {
  QORSharedReps shared;
  InvalidateBelow(bag, shared);
}

HRESULT QORBagChildren::StartIteration(const list<QORRep>& children, void*& iterator) {
  iterator = reinterpret_cast<void*>(intptr_t{children.Size()});
  return S_OK;
}

HRESULT QORBagChildren::GetNext(const list<QORRep>& children, void*& iterator, QORRep*& child) {
  const intptr_t left = reinterpret_cast<intptr_t>(iterator);
  if (left <= 0) return E_FAIL;
  // The iterator holds how many children are left, and they come last to first: 3 gives index 2
  // and stores 2. If the list has shrunk meanwhile, its size limits the index.
  const int index = static_cast<int>(std::min<intptr_t>(left, children.Size())) - 1;
  iterator = reinterpret_cast<void*>(intptr_t{index});
  if (index < 0) return E_FAIL;
  child = children[index];
  return S_OK;
}

HRESULT QORBagChildren::EndIteration(void*& iterator) {
  constexpr intptr_t end = -1;
  iterator = reinterpret_cast<void*>(end);
  return S_OK;
}

HRESULT QORBagChildren::StartIteration(QORRep* only, void*& iterator) {
  // The iterator is the child itself and GetNext swaps it for null, so it comes once. Such an
  // iterator must not go to the GetNext that takes a list, which would read the address as a
  // count.
  iterator = only;
  return S_OK;
}

HRESULT QORBagChildren::GetNext(void*& iterator, QORRep*& child) {
  if (!iterator) return E_FAIL;
  child = static_cast<QORRep*>(std::exchange(iterator, nullptr));
  return S_OK;
}
