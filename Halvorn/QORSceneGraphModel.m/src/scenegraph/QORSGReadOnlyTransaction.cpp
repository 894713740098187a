/*
 * Passes every call on to an implementation object, which holds the cursor and does the work. That
 * object exists only if the constructor was given a scene graph. Without it each method answers
 * with its own failure value: E_FAIL, null, false, 0 or -1, and leaves output arguments untouched.
 * The null test therefore has to be repeated in any method that is added.
 */
#include "scenegraph/QORSGReadOnlyTransaction.h"

#include "scenegraph/QORSGReadOnlyTransactionImpl.h"

QORSGReadOnlyTransaction::QORSGReadOnlyTransaction(QORSceneGraphImpl* sceneGraph)
    : QORSGTransaction(sceneGraph) {
  // A null scene graph leaves the pointer empty for the whole life of the transaction.
  if (sceneGraph) _impl = std::make_unique<QORSGReadOnlyTransactionImpl>(*sceneGraph);
}

// Defined here and not in the header, because unique_ptr needs the complete implementation class
// to delete it.
QORSGReadOnlyTransaction::~QORSGReadOnlyTransaction() = default;

QORRep* QORSGReadOnlyTransaction::GetCurrentRep() const {
  return _impl ? _impl->GetCurrentRep() : nullptr;
}

HRESULT QORSGReadOnlyTransaction::MoveToRootRep() {
  return _impl ? _impl->MoveToRootRep() : E_FAIL;
}

HRESULT QORSGReadOnlyTransaction::MoveToChildRep(unsigned position) {
  return _impl ? _impl->MoveToChildRep(position) : E_FAIL;
}

HRESULT QORSGReadOnlyTransaction::MoveToParentRep(unsigned position) {
  return _impl ? _impl->MoveToParentRep(position) : E_FAIL;
}

HRESULT QORSGReadOnlyTransaction::MoveToNextSibling(QORRep* parent) {
  // A null parent is passed on as it is; the implementation replaces it by the first parent of the
  // current rep.
  return _impl ? _impl->MoveToNextSibling(parent) : E_FAIL;
}

HRESULT QORSGReadOnlyTransaction::MoveToPrevSibling(QORRep* parent) {
  return _impl ? _impl->MoveToPrevSibling(parent) : E_FAIL;
}

HRESULT QORSGReadOnlyTransaction::MoveToRep(QORRep* rep) {
  return _impl ? _impl->MoveToRep(rep) : E_FAIL;
}

HRESULT QORSGReadOnlyTransaction::MoveToRep(const QORUnicodeString& elementID) {
  return _impl ? _impl->MoveToRep(elementID) : E_FAIL;
}

unsigned QORSGReadOnlyTransaction::GetChildRepCount() const {
  return _impl ? _impl->GetChildRepCount() : 0;
}

unsigned QORSGReadOnlyTransaction::GetPrimitiveCount() const {
  // A 0 may mean a missing scene graph as well as a rep without primitives.
  return _impl ? _impl->GetPrimitiveCount() : 0;
}

QORGraphicPrimitive* QORSGReadOnlyTransaction::GetPrimitive(unsigned position) const {
  return _impl ? _impl->GetPrimitive(position) : nullptr;
}

VisPrimitive* QORSGReadOnlyTransaction::GetVisPrimitive(unsigned position) const {
  return _impl ? _impl->GetVisPrimitive(position) : nullptr;
}

int QORSGReadOnlyTransaction::GetRepDimension() const {
  return _impl ? _impl->GetRepDimension() : -1;
}

HRESULT QORSGReadOnlyTransaction::GetRepID(QORUnicodeString& elementID) const {
  return _impl ? _impl->GetRepID(elementID) : E_FAIL;
}

HRESULT QORSGReadOnlyTransaction::GetRepIndexID(QORUnicodeString& id) const {
  return _impl ? _impl->GetRepIndexID(id) : E_FAIL;
}

bool QORSGReadOnlyTransaction::HasRepMetadata(const QORUnicodeString& key) const {
  return _impl ? _impl->HasRepMetadata(key) : false;
}

HRESULT QORSGReadOnlyTransaction::GetRepMetadata(const QORUnicodeString& key, QORUnicodeString& value) const {
  return _impl ? _impl->GetRepMetadata(key, value) : E_FAIL;
}

QORRep* QORSGReadOnlyTransaction::CloneCurrentRep() const {
  return _impl ? _impl->CloneCurrentRep() : nullptr;
}

HRESULT QORSGReadOnlyTransaction::CreatePrimitiveReadOnlyTransaction(
    QORSGPrimitiveReadOnlyTransaction*& transaction, unsigned position) {
  // The caller's pointer is written only once the new cursor stands on a primitive, so after
  // E_FAIL or E_INVALIDARG it still has its former value.
  return _impl ? _impl->CreatePrimitiveReadOnlyTransaction(transaction, position) : E_FAIL;
}

HRESULT QORSGReadOnlyTransaction::ClosePrimitiveTransaction(QORSGPrimitiveReadOnlyTransaction*& transaction) {
  // The pointer is passed by reference so that closing can set it to null.
  return _impl ? _impl->ClosePrimitiveTransaction(transaction) : E_FAIL;
}

bool QORSGReadOnlyTransaction::IsCurrentA(const char* className) const {
  return _impl ? _impl->IsCurrentA(className) : false;
}
