/*
 * Passes each edit on to the editing implementation behind the transaction, and answers E_FAIL
 * when there is none. No edit is checked or stored here: the implementation records them, and its
 * Commit applies them in the order of the calls.
 */
#include "scenegraph/QORSGReadWriteTransaction.h"

#include "scenegraph/QORSGReadWriteTransactionImpl.h"

// The base gets null, and its _impl is then filled with the editing implementation, which is
// itself a read-only one. So the cursor and the edits share one object and one current rep. For a
// null graph no editor is made.
QORSGReadWriteTransaction::QORSGReadWriteTransaction(QORSceneGraphImpl* sceneGraph)
    : QORSGReadOnlyTransaction(nullptr) {
  if (sceneGraph) _impl = std::make_unique<QORSGReadWriteTransactionImpl>(*sceneGraph);
}

// Dereferences _impl, so test that first, as the methods below do. The cast relies on the
// constructor having put an editing implementation there.
QORSGReadWriteTransactionImpl& QORSGReadWriteTransaction::GetEditor() const {
  return static_cast<QORSGReadWriteTransactionImpl&>(*_impl);
}

HRESULT QORSGReadWriteTransaction::AppendChildRep(QORRep* child, QORRep* parent) {
  return _impl ? GetEditor().AppendChildRep(child, parent) : E_FAIL;
}

HRESULT QORSGReadWriteTransaction::AppendChildScene(const QORSceneGraph& scene, QORRep* parent) {
  return _impl ? GetEditor().AppendChildScene(scene, parent) : E_FAIL;
}

HRESULT QORSGReadWriteTransaction::RemoveRep(QORRep* rep, unsigned char destroy) {
  return _impl ? GetEditor().RemoveRep(rep, destroy) : E_FAIL;
}

HRESULT QORSGReadWriteTransaction::AddGPToRep(QORGraphicPrimitive* gp, QORRep* rep) {
  return _impl ? GetEditor().AddGPToRep(gp, rep) : E_FAIL;
}

HRESULT QORSGReadWriteTransaction::RemoveGPFromRep(QORGraphicPrimitive* gp, QORRep* rep) {
  return _impl ? GetEditor().RemoveGPFromRep(gp, rep) : E_FAIL;
}

HRESULT QORSGReadWriteTransaction::SetRepIndexID(const QORUnicodeString& id, QORRep* rep) {
  return _impl ? GetEditor().SetRepIndexID(id, rep) : E_FAIL;
}

HRESULT QORSGReadWriteTransaction::SetRepMetadata(const QORUnicodeString& key, const QORUnicodeString& value,
                                                  QORRep* rep) {
  return _impl ? GetEditor().SetRepMetadata(key, value, rep) : E_FAIL;
}

HRESULT QORSGReadWriteTransaction::ComputeBoundingElement(int mode, QORRep* rep) {
  return _impl ? GetEditor().ComputeBoundingElement(mode, rep) : E_FAIL;
}

HRESULT QORSGReadWriteTransaction::Commit() {
  return _impl ? GetEditor().Commit() : E_FAIL;
}

HRESULT QORSGReadWriteTransaction::Rollback() {
  return _impl ? GetEditor().Rollback() : E_FAIL;
}
