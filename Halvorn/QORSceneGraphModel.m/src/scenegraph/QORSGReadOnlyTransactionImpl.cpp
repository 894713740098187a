/*
 * Keeps a pointer to the current rep and answers questions about it or moves it. Moves to a child,
 * a parent, a sibling or a given rep end in MoveTo, which refuses null and so keeps the old place
 * on failure. Child and sibling moves also go through MoveDown, which remembers positions below
 * large parents for FindCurrent. Names, identifiers and metadata come from the scene graph, and
 * primitives get a cursor of their own.
 */
#include "scenegraph/QORSGReadOnlyTransactionImpl.h"

#include <new>

#include "format/QORReadWriteQmv.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "scenegraph/QORSGPrimitiveList.h"
#include "scenegraph/QORSGPrimitiveReadOnlyTransactionImpl.h"
#include "scenegraph/QORSGRepLinks.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "surfacic/QOR3DGeomRep.h"
#include "twod/QOR2DCustomRep.h"

using Cursor = QORSGReadOnlyTransactionImpl;

namespace {

// So many children are searched quickly enough.
constexpr unsigned FewChildren = 16;

// Adds up faces, edges and all element types from QORBoundaryEdge to QORVolumeElement. The loop
// relies on these enumerators being consecutive.
unsigned CountElements(const QOR3DGeomRep& body) {
  int count = body.GeomNumberOfFaces() + body.GeomNumberOfEdges();
  for (int type = QORBoundaryEdge; type <= QORVolumeElement; ++type)
    count += body.GeomNumberOfElt(static_cast<QORGeomType>(type));
  return count;
}

}  // namespace

Cursor::QORSGReadOnlyTransactionImpl(QORSceneGraphImpl& sceneGraph)
    : QORSGTransactionImpl(sceneGraph), _current(sceneGraph.GetRootRep()) {}

bool Cursor::Contains(QORRep* rep) const {
  return _sceneGraph.ContainsRep(rep);
}

unsigned Cursor::CountChildren(QORRep& rep) const {
  return QORSGCountChildren(rep);
}

QORRep* Cursor::GetChild(QORRep& rep, unsigned position) const {
  return QORSGGetChild(rep, position);
}

QORRep* Cursor::GetParent(QORRep& rep, unsigned position) const {
  // A position above the int range would turn negative in the cast, so it counts as no parent.
  return position <= INT32_MAX ? rep.GetRepParents(static_cast<int>(position)) : nullptr;
}

// Moves.

HRESULT Cursor::MoveTo(QORRep* rep) {
  if (!rep) return E_FAIL;
  _current = rep;
  return S_OK;
}

HRESULT Cursor::MoveDown(QORRep& parent, unsigned position) {
  // Stored before it is known whether a child is there. That does no harm, since FindCurrent
  // checks the position before using it.
  if (position >= FewChildren) _lastPositions[&parent] = position;
  return MoveTo(GetChild(parent, position));
}

HRESULT Cursor::MoveToRootRep() {
  _current = _sceneGraph.GetRootRep();
  return S_OK;
}

HRESULT Cursor::MoveToChildRep(unsigned position) {
  return _current ? MoveDown(*_current, position) : E_FAIL;
}

HRESULT Cursor::MoveToParentRep(unsigned position) {
  return _current ? MoveTo(GetParent(*_current, position)) : E_FAIL;
}

HRESULT Cursor::MoveToRep(QORRep* rep) {
  return Contains(rep) ? MoveTo(rep) : E_FAIL;
}

HRESULT Cursor::MoveToRep(const QORUnicodeString& elementID) {
  QORRep* rep = nullptr;
  _sceneGraph.GetElementFromID(elementID, rep);
  // The result code isn't needed: a rep that is still null makes MoveTo fail.
  return MoveTo(rep);
}

// The number of children when it is none of them.
unsigned Cursor::FindCurrent(QORRep& parent) const {
  const auto last = _lastPositions.find(&parent);
  // The remembered position is only a hint, as the children may have changed or the cursor may
  // have moved otherwise. At position 5000 of a bag, one comparison confirms it, where a search
  // from 0 would take 5001; walking through all siblings would then take quadratic time.
  if (last != _lastPositions.end() && GetChild(parent, last->second) == _current) return last->second;
  // A rep that stands several times below this parent is found at its first place.
  unsigned position = 0;
  while (position < CountChildren(parent) && GetChild(parent, position) != _current) ++position;
  return position;
}

HRESULT Cursor::MoveToSibling(QORRep* parent, int step) {
  if (!_current) return S_OK;
  if (parent && !Contains(parent)) return E_FAIL;
  if (!parent) parent = GetParent(*_current, 0);
  // Checked after the default parent is filled in, so this also has to catch a rep without
  // parents.
  if (!QORSceneGraphImpl::IsAQOR3DBagRep(parent)) return E_FAIL;
  // The sum is unsigned: position 5 and step -1 give 4, but position 0 wraps to 4294967295, and
  // the move fails as long as GetChild finds nothing there.
  return MoveDown(*parent, FindCurrent(*parent) + step);
}

// The current rep.

bool Cursor::IsCurrentA(const char* className) const {
  return QORSceneGraphImpl::IsA(_current, className);
}

unsigned Cursor::GetPrimitiveCount() const {
  // Classes that know their own count are asked first, and each test guards the cast beside it.
  // The general list comes last, because it may have to read the geometry or step through the
  // elements.
  if (IsCurrentAQOR3DCustomRep()) return static_cast<QOR3DCustomRep*>(_current)->GetGPSize();
  if (IsCurrentAQOR2DCustomRep()) return static_cast<QOR2DCustomRep*>(_current)->GetGPSize();
  if (IsCurrentAVisPrimitiveGroupRep())
    return static_cast<VisPrimitiveGroupRep*>(_current)->GetVisPrimitiveSize();
  // Point and plane reps count as one primitive without being asked.
  if (IsCurrentAQOR3DPointRep() || IsCurrentAQOR3DPlanRep()) return 1;
  const bool isBody = IsCurrentAQORSurfacicRep() || IsCurrentAQORMonoWireRep();
  if (isBody) return CountElements(static_cast<QOR3DGeomRep&>(*_current));
  return _current ? QORSGPrimitiveList(*_current).GetCount() : 0;
}

QORGraphicPrimitive* Cursor::GetPrimitive(unsigned position) const {
  // Asks the rep itself, not the list that GetPrimitiveCount may use, so a position below that
  // count can still give null.
  return _current && position <= INT32_MAX ? _current->GetGeomElement(static_cast<int>(position)) : nullptr;
}

VisPrimitive* Cursor::GetVisPrimitive(unsigned position) const {
  if (!IsCurrentAVisPrimitiveGroupRep()) return nullptr;
  return static_cast<VisPrimitiveGroupRep*>(_current)->GetVisPrimitive(static_cast<int>(position));
}

int Cursor::GetRepDimension() const {
  if (!_current) return -1;
  // Points and wires are decided by class, before the attributes are looked at: a wire body
  // answers 1 even if its attributes have the volume type.
  if (IsCurrentAQOR3DPointRep()) return 0;
  if (IsCurrentAQORMonoWireRep()) return 1;
  return _current->GetRepGAS().GetType() == QORTypeVolume ? 3 : 2;
}

HRESULT Cursor::GetBoundingSphere(QOR3DBoundingSphere& sphere) const {
  // The sphere is written only for a 3D rep and is otherwise left as it was.
  if (!IsCurrentAQOR3DRep()) return E_FAIL;
  sphere = static_cast<QOR3DRep*>(_current)->GetBoundingElement();
  return S_OK;
}

HRESULT Cursor::GetRepID(QORUnicodeString& elementID) const {
  return _current ? _sceneGraph.GetElementID(elementID, _current) : E_FAIL;
}

HRESULT Cursor::GetRepIndexID(QORUnicodeString& id) const {
  return _current ? _sceneGraph.GetIndex()->GetRepID(_current, id) : E_FAIL;
}

bool Cursor::HasRepMetadata(const QORUnicodeString& key) const {
  return _current && _sceneGraph.GetMetadataManager()->HasData(_current, key);
}

HRESULT Cursor::GetRepMetadata(const QORUnicodeString& key, QORUnicodeString& value) const {
  return _current ? _sceneGraph.GetMetadataManager()->GetData(_current, key, value) : E_FAIL;
}

QORRep* Cursor::CloneCurrentRep() const {
  return _current ? QORCopyRep(_current) : nullptr;
}

HRESULT Cursor::CreatePrimitiveReadOnlyTransaction(QORSGPrimitiveReadOnlyTransaction*& transaction,
                                                   unsigned position) {
  if (!_current) return E_INVALIDARG;
  auto impl = std::make_unique<QORSGPrimitiveReadOnlyTransactionImpl>(_sceneGraph, *_current);
  // Whatever made Attach fail is reported as E_INVALIDARG, and the unique_ptr frees the
  // implementation.
  if (FAILED(impl->Attach(position))) return E_INVALIDARG;
  // Only this allocation reports a lack of memory by null; the caller's pointer is then null too.
  // On success the transaction owns the implementation, and the caller gives it back through
  // ClosePrimitiveTransaction.
  transaction = new (std::nothrow) QORSGPrimitiveReadOnlyTransaction(std::move(impl));
  return transaction ? S_OK : E_OUTOFMEMORY;
}

HRESULT Cursor::ClosePrimitiveTransaction(QORSGPrimitiveReadOnlyTransaction*& transaction) {
  if (!transaction) return E_INVALIDARG;
  // Sets the caller's pointer to null, so that closing it a second time gives E_INVALIDARG and
  // doesn't delete twice.
  delete std::exchange(transaction, nullptr);
  return S_OK;
}
