/*
 * Passes the calls of the public index on to a QORSceneGraphIndexImpl, which it owns and which is
 * given the graph.
 */
#include "scenegraph/QORSceneGraphIndex.h"

#include "scenegraph/QORSceneGraphIndexImpl.h"

QORSceneGraphIndex::QORSceneGraphIndex(QORSceneGraphImpl* owner)
    : _impl(std::make_unique<QORSceneGraphIndexImpl>(owner)) {}

// Defined here because the unique_ptr needs the complete implementation class to delete it.
QORSceneGraphIndex::~QORSceneGraphIndex() = default;

HRESULT QORSceneGraphIndex::AddRepToIndex(QORRep* rep, const QORUnicodeString& id) {
  // Name and not the AddRepToIndex of the implementation, which would say nothing about a taken
  // name.
  return _impl->Name(rep, id);
}

HRESULT QORSceneGraphIndex::RemoveRep(const QORUnicodeString& id) {
  return _impl->RemoveRep(id);
}

HRESULT QORSceneGraphIndex::Clear() {
  return _impl->Clear();
}

QORRep* QORSceneGraphIndex::GetRep(const QORUnicodeString& id) const {
  return _impl->GetRep(id);
}

HRESULT QORSceneGraphIndex::GetRepID(QORRep* rep, QORUnicodeString& id) const {
  return _impl->GetRepID(rep, id);
}

unsigned QORSceneGraphIndex::GetIndexSize() const {
  return _impl->GetIndexSize();
}

QORRep* QORSceneGraphIndex::GetIndexedRep(unsigned position) const {
  return _impl->GetIndexedRep(position);
}
