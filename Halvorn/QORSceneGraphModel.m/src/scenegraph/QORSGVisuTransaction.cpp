/*
 * Passes each call on to the QORSGVisuTransactionImpl it owns, with the same arguments, and gives
 * back the result unchanged. That object is made by the constructor and never replaced, so the
 * methods use it without a check. What happens without a scene, and which error stands for what,
 * is decided there.
 */
#include "scenegraph/QORSGVisuTransaction.h"

#include "scenegraph/QORSGVisuTransactionImpl.h"

// The pointer is dereferenced here, so it must not be null.
QORSGVisuTransaction::QORSGVisuTransaction(QORSceneGraphImpl* sceneGraph)
    : QORSGTransaction(sceneGraph), _impl(std::make_unique<QORSGVisuTransactionImpl>(*sceneGraph)) {}

// Defined here because unique_ptr can delete the implementation only where its class is complete;
// the header merely declares it.
QORSGVisuTransaction::~QORSGVisuTransaction() = default;

uint32_t QORSGVisuTransaction::RegisterActor(QOR3DRep* rep) {
  return _impl->RegisterActor(rep);
}

HRESULT QORSGVisuTransaction::UnregisterActor(uint32_t actor) {
  return _impl->UnregisterActor(actor);
}

bool QORSGVisuTransaction::IsValidActorID(uint32_t actor) const {
  return _impl->IsValidActorID(actor);
}

HRESULT QORSGVisuTransaction::AttachActor(uint32_t child, uint32_t parent) {
  return _impl->AttachActor(child, parent);
}

HRESULT QORSGVisuTransaction::DetachActor(uint32_t actor) {
  return _impl->DetachActor(actor);
}

HRESULT QORSGVisuTransaction::GetActorProperties(uint32_t actor, QORVisActorProperties& properties) const {
  return _impl->GetActorProperties(actor, properties);
}

HRESULT QORSGVisuTransaction::SetActorProperties(uint32_t actor, const QORVisActorProperties& properties) {
  return _impl->SetActorProperties(actor, properties);
}

HRESULT QORSGVisuTransaction::GetActorTransform(uint32_t actor, QOR4x4Matrix& transform) const {
  return _impl->GetActorTransform(actor, transform);
}

HRESULT QORSGVisuTransaction::SetActorTransform(uint32_t actor, const QOR4x4Matrix& transform) {
  return _impl->SetActorTransform(actor, transform);
}

// The pointer travels by reference, so the implementation sets the caller's own variable, and sets
// it back to null on closing.
HRESULT QORSGVisuTransaction::CreateSceneTransaction(QORSGVisuSceneTransaction*& transaction) {
  return _impl->CreateSceneTransaction(transaction);
}

HRESULT QORSGVisuTransaction::CloseSceneTransaction(QORSGVisuSceneTransaction*& transaction) {
  return _impl->CloseSceneTransaction(transaction);
}

HRESULT QORSGVisuTransaction::CreateRepTransaction(QORSGVisuRepTransaction*& transaction, QORRep* rep) {
  return _impl->CreateRepTransaction(transaction, rep);
}

HRESULT QORSGVisuTransaction::CloseRepTransaction(QORSGVisuRepTransaction*& transaction) {
  return _impl->CloseRepTransaction(transaction);
}
