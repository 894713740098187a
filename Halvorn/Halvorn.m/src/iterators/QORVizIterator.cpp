/*
 * Holds what iterators have in common: pooled memory, interface and kind queries, and defaults
 * that show a visitor nothing. A query climbs from class to base until an identifier matches, and
 * ends at QORVizBaseIUnknown.
 */
#include "iterators/QORVizIterator.h"

#include "base/QORVizAllocator.h"
#include "base/QORVizMetaClass.h"

void* QORVizIterator::operator new(size_t size) noexcept {
  return QORVizObjectPool::AllocateObject(size);
}
void QORVizIterator::operator delete(void* iterator, size_t size) {
  QORVizObjectPool::ReleaseObject(iterator, size);
}

HRESULT QORVizIterator::QueryInterface(const IID& iid, void** out) {
  return iid == GetIID() ? AnswerInterface(out) : QORVizBaseIUnknown::QueryInterface(iid, out);
}

HRESULT QORVizIterator::AnswerInterface(void** out) {
  // Refused before the count goes up, so that no reference is left without an owner; on success
  // the caller must release the one added here.
  if (!out) return E_INVALIDARG;
  AddRef();
  *out = this;
  return S_OK;
}

int QORVizIterator::IsAKindOf(const QORVizMetaClassList& kinds) const {
  return MetaClass().IsAKindOf(kinds);
}
int QORVizIterator::IsAKindOf(const QORVizMetaClass& kind) const {
  return MetaClass().IsAKindOf(kind);
}
const QORVizMetaClass& QORVizIterator::MetaClass() const {
  return QORVizMetaIterator;
}
const char* QORVizIterator::VizIsA() const {
  return "QORVizIterator";
}

void QORVizIterator::Accept(QORVizIteratorVisitor&, void*) {}

unsigned QORVizIterator::GetID() {
  return 0;
}
