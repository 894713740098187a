/*
 * Groups 3D reps under an optional matrix and an optional identifier. A link between bag and child
 * is kept on both sides, in the list of children here and in the child's parents, so adding and
 * removing must update both. Changes to the children invalidate the bounds, which are later
 * measured from the children upwards, with the matrix applied last. Changes to the matrix are told
 * through NotifyMatrixChange. The list of children isn't part of copies or of what is streamed
 * here.
 */
#include "reps/QOR3DBagRep.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "Engine/VisSGTypes.h"
#include "System/QORGetEnv.h"
#include "System/QORNewOrThrow.h"
#include "System/QORUuid.h"
#include "adapters/VisSG3DNodeGroupAdapter.h"
#include "base/QORSizeInBytes.h"
#include "base/QORVisBaseEnv.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORPlace.h"
#include "geometry/VisMatrixValue.h"
#include "graph/QORBagChildren.h"
#include "graph/QORBagNesting.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORSceneWalk.h"
#include "occurrence/VisSGEdgeEdit.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGObserver.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DBagRep, QOR3DRep);

namespace {

// In streams.
enum Content : unsigned char { HasMatrix = 1, HasUuid = 2 };

// Relies on AddChild and AddChildren, which refuse reps that aren't 3D.
QOR3DRep& As3D(QORRep* child) {
  return *static_cast<QOR3DRep*>(child);
}

}  // namespace

QOR3DBagRep::QOR3DBagRep() = default;
QOR3DBagRep::QOR3DBagRep(QORModelIdentificator& identificator, QORVisuController* controller)
    : QOR3DRep(identificator, controller) {}

// Matrix and identifier are copied as objects of their own, so that each bag can release them. The
// children stay with the source.
QOR3DBagRep::QOR3DBagRep(const QOR3DBagRep& source) : QOR3DRep(source) {
  if (source._matrix) _matrix = new QOR4x4Matrix(*source._matrix);
  if (source._uuid) _uuid = new QORUuid(*source._uuid);
}

QOR3DBagRep& QOR3DBagRep::operator=(const QOR3DBagRep& source) {
  if (this == &source) return *this;
  QOR3DRep::operator=(source);
  // The new matrix is made before the old one is released, and the bag keeps its own children.
  QORBagChildren::ReleaseMatrix(
      std::exchange(_matrix, source._matrix ? new QOR4x4Matrix(*source._matrix) : nullptr));
  delete std::exchange(_uuid, source._uuid ? new QORUuid(*source._uuid) : nullptr);
  // Without children it keeps the bounds of the source, as copies do.
  if (_children.Size() != 0) NotifyMatrixChange(true);
  return *this;
}

QOR3DBagRep::~QOR3DBagRep() {
  // Goes first, so that the callbacks still find the children, the matrix and the identifier in
  // place.
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QOR3DBagRepDeleted,
                                                                             this);
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) {
    if (GetCompositeRing()) SetCompositeRing(nullptr);
    QORBagChildren::Destroy(*this, _children);
  } else {
    QORBagChildren::Empty(*this, _children);
  }
  QORBagChildren::ReleaseMatrix(_matrix);
  delete _uuid;
}

QOR3DBagRep* QOR3DBagRep::CreateRep() {
  QOR3DBagRep* const bag = new QOR3DBagRep;
  if (bag) VisSGObservableStatus::SetObservable(*bag, 1);
  return bag;
}

// Being noexcept, it may return null; the constructor is then skipped and new gives null, which is
// why CreateRep tests its result.
void* QOR3DBagRep::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSG3DNodeGroupAdapter>(size);
}
void QOR3DBagRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR3DBagRep::QueryInterface(const IID& iid, void** out) {
  // A request for the node group is answered with the node interface of the base; other ids pass
  // unchanged.
  return QOR3DRep::QueryInterface(iid == IID_IVisSG3DNodeGroup ? IID_IVisSGNode : iid, out);
}

IVisSG3DNodeGroup* QOR3DBagRep::GetIVisSG3DNodeGroup() const {
  return static_cast<IVisSG3DNodeGroup*>(GetInterface());
}

void QOR3DBagRep::Destroy() {
  // Has to happen before QORRep::Destroy, after which the bag may be gone. A bag that is still
  // held keeps its children.
  if (!QORBagChildren::IsHeld(*this)) QORBagChildren::Destroy(*this, _children);
  QORRep::Destroy();
}

unsigned QOR3DBagRep::GetSizeInBytes(int mode) {
  // Children count only as pointers in the list, not with their own sizes: three of them add 24
  // bytes where pointers have 8.
  const size_t owned =
      _children.Size() * sizeof(void*) + (_matrix ? sizeof *_matrix : 0) + (_uuid ? sizeof *_uuid : 0);
  return QORSizeInBytes(mode, sizeof(QOR3DBagRep), owned, 0,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

void QOR3DBagRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  // Tells the reader which parts follow: 3 means the matrix and then 16 bytes of identifier, 0
  // means nothing more.
  streamer.WriteUChar((_matrix ? HasMatrix : 0) | (_uuid ? HasUuid : 0));
  if (_matrix) _matrix->Stream(streamer, 0);
  if (!_uuid) return;
  uint8_t bytes[16];
  _uuid->get(bytes);
  streamer.WriteUChar(bytes, sizeof bytes);
}

void QOR3DBagRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  unsigned char content;
  streamer.ReadUChar(content);
  // The member is null before the allocation below can throw, so it never points to the released
  // matrix.
  if (_matrix) std::exchange(_matrix, nullptr)->Release();
  if (content & HasMatrix) {
    _matrix = QORNewOrThrow<QOR4x4Matrix>();
    _matrix->UnStream(streamer);
    QORCheckPlacement(*_matrix);
  }
  if (!(content & HasUuid)) return;
  uint8_t bytes[16];
  streamer.ReadUChar(bytes, sizeof bytes);
  SetUuid(QORUuid::FromBytes(bytes));
}

// Children.

HRESULT QOR3DBagRep::AddChild(QORRep* child) {
  // The last test prevents cycles: if this bag lies below the child, adding it would make the bag
  // its own ancestor and walks through the graph endless.
  const bool fits = child && child != this && child->IsA3DRep() && !QORBagChildren::IsBelow(*this, *child);
  if (!fits) return QORBagChildren::Tell(E_INVALIDARG, *this, child);
  const VisSGEdgeEdit edit(*this);
  // Linking the parent can fail, so it comes first; the list is then still untouched and nothing
  // has to be undone.
  const HRESULT result = child->AddParent(this);
  if (FAILED(result)) return QORBagChildren::Tell(result, *this, child);
  QORBagChildren::Append(*this, _children, *child);
  SetInvalid();
  return result;
}

HRESULT QOR3DBagRep::AddChild(QORRep& child) {
  const HRESULT result = AddChildren(child);
  if (SUCCEEDED(result)) SetInvalid();
  return QORBagChildren::Tell(result, *this, &child);
}

// Doesn't invalidate the bounds, so a caller that adds many children can do that once at the end,
// as AddChild does for one.
HRESULT QOR3DBagRep::AddChildren(QORRep& child) {
  // Read once per process; later changes of the variable have no effect.
  static const bool leavesFirst = QORGetEnv("QORSortRep") != nullptr;
  if (&child == this || !child.IsA3DRep() || child.GetRefCount() < 1) return E_FAIL;
  if (QORBagChildren::IsBelow(*this, child)) return E_INVALIDARG;
  const VisSGEdgeEdit edit(*this);
  if (!QORBagChildren::Link(*this, child)) return E_FAIL;
  // A leaf is a rep whose GetChildren gives null. An empty bag returns its empty list and so
  // doesn't count as one.
  QORBagChildren::Append(*this, _children, child, leavesFirst && !child.GetChildren());
  return S_OK;
}

HRESULT QOR3DBagRep::RemoveChild(QORRep* child) {
  if (!child || child == this) return E_INVALIDARG;
  // A rep that isn't in the list fails here, before its parents are touched.
  if (!_children.RemoveUnique(child)) return E_FAIL;
  const HRESULT result = child->RemoveParent(this);
  SetInvalid();
  return result;
}

void QOR3DBagRep::RemoveChild(QORRep& child) {
  RemoveChildren(child);
  SetInvalid();
}

// The counterpart of AddChildren: it leaves it to the caller to invalidate the bounds.
void QOR3DBagRep::RemoveChildren(QORRep& child) {
  if (&child == this) return;
  _children.RemoveUnique(&child);
  child.RemoveParent(*this);
}

void QOR3DBagRep::Empty() {
  QORBagChildren::Empty(*this, _children);
  SetInvalid();
}

list<QORRep>* QOR3DBagRep::GetChildren() {
  return &_children;
}

HRESULT QOR3DBagRep::StartIterationOnChildren(void*& iterator) {
  return QORBagChildren::StartIteration(_children, iterator);
}
HRESULT QOR3DBagRep::GetNextChild(void*& iterator, QORRep*& child) {
  return QORBagChildren::GetNext(_children, iterator, child);
}
HRESULT QOR3DBagRep::EndIterationOnChildren(void*& iterator) {
  return QORBagChildren::EndIteration(iterator);
}

// Placement and identity.

bool QOR3DBagRep::IsMoved() const {
  return _matrix && !_matrix->IsIdentity();
}

void QOR3DBagRep::SetMatrix(const QOR4x4Matrix& matrix) {
  // An equal matrix still invalidates the bounds but isn't told as a change of placement.
  if (_matrix && _matrix->IsEqualTo(matrix)) return SetInvalid();
  if (_matrix) {
    *_matrix = matrix;
  } else {
    _matrix = QORNewOrThrow<QOR4x4Matrix>(matrix);
  }
  QORCheckPlacement(*_matrix);
  NotifyMatrixChange(true);
}

void QOR3DBagRep::ResetMatrix() {
  // Must be asked before the matrix goes. Dropping an identity matrix moves nothing, so nobody is
  // told.
  const bool wasMoved = IsMoved();
  QORBagChildren::ReleaseMatrix(std::exchange(_matrix, nullptr));
  if (wasMoved) NotifyMatrixChange(true);
}

HRESULT QOR3DBagRep::SetUuid(const QORUuid& uuid) {
  QORGraphRevision::Structure.Change();
  if (_uuid) {
    *_uuid = uuid;
  } else {
    _uuid = new QORUuid(uuid);
  }
  return S_OK;
}

HRESULT QOR3DBagRep::GetUuid(QORUuid& uuid) {
  if (!_uuid) return E_FAIL;
  uuid = *_uuid;
  return S_OK;
}

HRESULT QOR3DBagRep::GetAttribute(_VisAttributeID id, _VisDataType type, void* data) {
  if (!data) return E_INVALIDARG;
  if (id != VisAttributeID_Matrix) return QOR3DRep::GetAttribute(id, type, data);
  if (!VisIsMatrix4x4(type)) return E_INVALIDARG;
  // Without a matrix a default one is written, so the caller gets data in either case.
  VisWriteMatrix(_matrix ? *_matrix : QOR4x4Matrix(), type, data);
  return S_OK;
}

HRESULT QOR3DBagRep::SetAttribute(_VisAttributeID id, _VisDataType type, void* data) {
  if (!data) return E_INVALIDARG;
  if (id != VisAttributeID_Matrix) return QOR3DRep::SetAttribute(id, type, data);
  if (!VisIsMatrix4x4(type)) return E_INVALIDARG;
  const QOR4x4Matrix matrix = VisReadMatrix(type, data);
  // An identity is kept as no matrix at all, which also keeps it out of streams.
  if (matrix.IsIdentity()) {
    ResetMatrix();
  } else {
    SetMatrix(matrix);
  }
  return S_OK;
}

// Attributes.

void QOR3DBagRep::SetHighlightMode(int on, int propagate) {
  QORGraphicAttributeSet attributes = GetRepGAS();
  attributes.SetHighlightMode(on);
  SetGraphicAttributeSet(attributes);
  for (int i = 0; propagate && i < _children.Size(); ++i) _children[i]->SetHighlightMode(on, propagate);
}

void QOR3DBagRep::SortGraphicAttributeSet() {
  for (QORRep* const child : _children) child->SortGraphicAttributeSet();
  std::vector<QORRep*> order(_children.begin(), _children.end());
  // Swapping the bytes makes the lowest byte of the word count most: 0x100 becomes 0x10000 and 0x1
  // becomes 0x1000000, so 0x100 comes first. Children with equal words keep their order.
  std::ranges::stable_sort(
      order, {}, [](const QORRep* child) { return __builtin_bswap32(child->GetRepGAS().GetFirstWord()); });
  list<QORRep> sorted;
  for (QORRep* const child : order) sorted.AppendItem(child);
  _children = std::move(sorted);
  QORGraphRevision::Structure.Change();
  const VisSGEdgeEdit edit(*this);
  // One may take itself off the hook.
  for (const auto* view = GetObserverHook() ? GetObserverHook()->GetObservers() : nullptr; view;)
    std::exchange(view, view->GetNext())->GetObserver()->ChildrenReordered(*this);
}

int QOR3DBagRep::IsUVMeshToCompute() const {
  return std::ranges::any_of(_children, [](QORRep* child) { return As3D(child).IsUVMeshToCompute() != 0; });
}

// Bounds.

void QOR3DBagRep::ComputeBoundingElement(int show) {
  // The argument show is a set of bits here, not a plain yes or no.
  if (show & QORBagChildren::AllAnew) QORBagChildren::InvalidateContent(*this);
  ComputeForEachContent(GetSphere(), !(show & QORBagChildren::WithoutHidden),
                        [this](QORContent content) { return MeasureContent(content); });
}

bool QOR3DBagRep::MeasureContent(QORContent content) {
  GetSphere().SetEmpty();
  QOR3DRep::ComputeBoundingElement(1);
  const QORBagNesting nesting;
  QORSphereAroundAll all;
  // Nested bags measure themselves through this same method, so the depth is limited; beyond it
  // the children are left out.
  const bool hasHidden = !nesting.IsTooDeep() && AddContent(content, all);
  AddBoundingElement(all.Get());
  // The children are measured in the coordinates of the bag, so the matrix comes after all have
  // been added: a centre at x = 1 in a bag moved by 10 ends at 11.
  if (IsMoved()) GetSphere() *= *_matrix;
  GetSphere().SetValid();
  return hasHidden;
}

bool QOR3DBagRep::AddContent(QORContent content, QORSphereAroundAll& all) {
  bool hasHidden = false, takesScale = true;
  for (int i = 0; QORRep* const child = _children[i]; ++i) {
    // The call stands on the right of |= so that it runs for each child, even once a hidden one
    // has been found.
    hasHidden |= AddBoundsOf(As3D(child), content, all);
    takesScale &= child->IsWorldScalable() != 0;
  }
  // What keeps its size in a scaled world leaves the bounds there: nothing may cull the bag.
  if (!takesScale) {
    QOR3DBoundingSphere infinite;
    infinite.SetInfinite();
    all.Add(infinite);
  }
  return hasHidden;
}

// Grows the bounds by a sphere given in the bag's own coordinates, without measuring the children
// again.
void QOR3DBagRep::UpdateBoundingElement(const QOR3DBoundingSphere& sphere) {
  QOR3DBoundingSphere moved = sphere;
  if (_matrix) moved *= *_matrix;
  AddBoundingElement(moved);
  // Only the first entries of GetRepAbove are parents, and only those may be cast to a bag. They
  // grow by the whole sphere, which already includes this bag's matrix; the others are invalidated
  // instead.
  const int parents = GetNbParents();
  for (int i = 0; QORRep* const above = GetRepAbove(i); ++i) {
    if (i < parents && above->GetMetaObject()->IsAKindOf(QOR3DBagRep::MetaObject())) {
      static_cast<QOR3DBagRep*>(above)->UpdateBoundingElement(GetSphere());
    } else {
      above->SetInvalid();
    }
  }
}
