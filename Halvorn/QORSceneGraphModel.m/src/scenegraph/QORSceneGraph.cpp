/*
 * Passes each call on to the QORSceneGraphImpl that the constructor makes and the destructor
 * deletes. No state is kept here besides that pointer, so the rules for the root, the transactions
 * and the files are those of the implementation.
 */
#include "scenegraph/QORSceneGraph.h"

#include "scenegraph/QORSceneGraphImpl.h"

QORSceneGraph::QORSceneGraph() : _impl(new QORSceneGraphImpl) {}

// Deleting the implementation runs its Clear, so a root that is still attached is given up here as
// well.
QORSceneGraph::~QORSceneGraph() {
  delete _impl;
}

HRESULT QORSceneGraph::AttachTo(QORRep* root) {
  return _impl->AttachTo(root);
}

HRESULT QORSceneGraph::DetachFrom(QORRep* root) {
  return _impl->DetachFrom(root);
}

HRESULT QORSceneGraph::Clear() {
  return _impl->Clear();
}

QORRep* QORSceneGraph::GetRootRep() const {
  return _impl->GetRootRep();
}

HRESULT QORSceneGraph::CreateReadOnlyTransaction(QORSGReadOnlyTransaction*& transaction) {
  return _impl->CreateReadOnlyTransaction(transaction);
}

HRESULT QORSceneGraph::CreateReadWriteTransaction(QORSGReadWriteTransaction*& transaction) {
  return _impl->CreateReadWriteTransaction(transaction);
}

HRESULT QORSceneGraph::CreateVisuTransaction(QORSGVisuTransaction*& transaction) {
  return _impl->CreateVisuTransaction(transaction);
}

HRESULT QORSceneGraph::CloseTransaction(QORSGReadOnlyTransaction*& transaction) {
  return _impl->CloseTransaction(transaction);
}

HRESULT QORSceneGraph::CloseTransaction(QORSGReadWriteTransaction*& transaction) {
  return _impl->CloseTransaction(transaction);
}

HRESULT QORSceneGraph::CloseTransaction(QORSGVisuTransaction*& transaction) {
  return _impl->CloseTransaction(transaction);
}

// The access mode is left at the default of the implementation, QORQMVCompoundStorage.
HRESULT QORSceneGraph::LoadFromQMV(const QORUnicodeString& path) {
  return _impl->LoadFromQMV(path);
}

HRESULT QORSceneGraph::SaveToQMV(const QORUnicodeString& path) {
  return _impl->SaveToQMV(path);
}

HRESULT QORSceneGraph::ImportFromFile(const QORUnicodeString& path) {
  return _impl->ImportFromFile(path);
}

HRESULT QORSceneGraph::ExportToFile(const QORUnicodeString& path) {
  return _impl->ExportToFile(path);
}

// The index is made by the first call, so asking for it is enough to create an empty one.
QORSceneGraphIndex* QORSceneGraph::GetIndex() const {
  return _impl->GetIndex();
}

QORSceneGraphMetaDataManager* QORSceneGraph::GetMetadataManager() const {
  return _impl->GetMetadataManager();
}

QORVisScene* QORSceneGraph::GetVisScene() const {
  return _impl->GetVisScene();
}
