/*
 * Takes a visitor through the items of a collection and gives indexed collections a ready
 * iteration. AcceptItems starts an iteration, sets the visitor's filters on it, and passes the
 * properties and then the primitive of each item to the visitor. QORVizIndexedCollectionIterator
 * does its part with a CollectionState behind the handle, which has the flags, the filters and the
 * next index. A subclass of it supplies HasItem and the methods that create what an item holds.
 */
#include "iterators/QORVizCollectionIterator.h"

#include <algorithm>

#include "base/QORVizMetaClass.h"
#include "iterators/IterationState.h"
#include "iterators/QORVizIteratorVisitor.h"

QORVizImplementIterator(QORVizCollectionIterator, QORVizIterator, QORVizMetaIteratorCollection);

void QORVizCollectionIterator::Accept(QORVizIteratorVisitor& visitor, void* data) {
  void* level = nullptr;
  if (visitor.VisitCollection(*this, level) != QORVizIteratorContinue) return;
  if (visitor.VisitSubElements()) AcceptItems(visitor, data);
  visitor.EndVisitCollection(*this, level);
}

void QORVizCollectionIterator::AcceptItems(QORVizIteratorVisitor& visitor, void* data) {
  void* handle;
  if (FAILED(StartIteration(handle, visitor.GetIterationFlags()))) return;
  unsigned filterCount;
  const GUID* filters;
  visitor.GetFilters(filterCount, filters);
  if (filterCount) SetIterationFilters(handle, filterCount, filters);
  while (!visitor.IsStopped()) {
    QORVizCollectionItem item;
    const HRESULT result = GetNext(handle, item);
    // E_NOTIMPL marks an item that can't be given, and is a failure code too, so this test has to
    // come before the next.
    if (result == E_NOTIMPL && GoesOnAfterUnknownItem()) continue;
    if (FAILED(result)) break;
    if (item.GetGraphicProperties()) item.GetGraphicProperties()->Accept(visitor, data);
    if (item.GetPrimitive()) item.GetPrimitive()->Accept(visitor, data);
  }
  EndIteration(handle);
}

HRESULT QORVizCollectionIterator::StartIteration(void*&, unsigned) {
  return E_NOTIMPL;
}
HRESULT QORVizCollectionIterator::SetIterationFilters(void*, unsigned, const GUID*) {
  return E_NOTIMPL;
}
HRESULT QORVizCollectionIterator::GetNext(void*, QORVizCollectionItem&) {
  return E_NOTIMPL;
}
HRESULT QORVizCollectionIterator::EndIteration(void*) {
  return E_NOTIMPL;
}

namespace {

struct CollectionState : IterationState {
  bool Lets(QORVizPrimitiveIterator& primitive) const {
    // One filter that the primitive answers is enough. The reference that QueryInterface gives is
    // released at once, as only the answer matters.
    return filters.empty() || std::ranges::any_of(filters, [&](const GUID& iid) {
             void* answer = nullptr;
             if (FAILED(primitive.QueryInterface(iid, &answer))) return false;
             static_cast<QORVizIterator*>(answer)->Release();
             return true;
           });
  }

  unsigned flags;
  unsigned next = 0;
  std::vector<GUID> filters = {};
};

}  // namespace

HRESULT QORVizIndexedCollectionIterator::StartIteration(void*& handle, unsigned flags) {
  return BeginState(handle, new CollectionState{{}, flags});
}

HRESULT QORVizIndexedCollectionIterator::SetIterationFilters(void* handle, unsigned count, const GUID* iids) {
  if (!handle || count == 0 || !iids) return E_INVALIDARG;
  static_cast<CollectionState*>(handle)->filters.assign(iids, iids + count);
  return S_OK;
}

HRESULT QORVizIndexedCollectionIterator::GetNext(void* handle, QORVizCollectionItem& item) {
  item = {};
  if (!handle) return E_INVALIDARG;
  CollectionState& state = *static_cast<CollectionState*>(handle);
  const bool wantsPrimitive = state.flags & QORVizIteratePrimitives;
  while (HasItem(state.next)) {
    // Moved on before anything can fail, so that after E_NOTIMPL for item 3 the next call goes to
    // item 4 and not to 3 again.
    const unsigned index = state.next++;
    // Filters need the primitive even when the caller didn't ask for it; it is then tested and
    // dropped.
    if (wantsPrimitive || !state.filters.empty()) {
      QORHolder<QORVizPrimitiveIterator> primitive(CreatePrimitive(index));
      if (!primitive) return E_NOTIMPL;
      if (!state.Lets(*primitive)) continue;
      if (wantsPrimitive) item._primitive = std::move(primitive);
    }
    if (state.flags & QORVizIterateGraphicProperties) item._properties.reset(CreateGraphicProperties(index));
    return S_OK;
  }
  return E_FAIL;
}

HRESULT QORVizIndexedCollectionIterator::EndIteration(void* handle) {
  return EndState<CollectionState>(handle);
}
