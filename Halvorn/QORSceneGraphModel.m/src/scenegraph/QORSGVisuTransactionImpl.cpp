/*
 * Runs edits on the scene that the graph has at the moment of the call, and makes and ends the
 * transactions that callers keep for longer. The actor methods go through InScene, which puts a
 * scene transaction on the stack for a single operation. No scene is remembered between calls, so
 * these methods follow the graph when its scene comes or goes. What a Create method hands out
 * belongs to the caller until it is given to the matching Close method.
 */
#include "scenegraph/QORSGVisuTransactionImpl.h"

#include <functional>
#include <new>

#include "scenegraph/QORSGVisuRepTransaction.h"
#include "scenegraph/QORSGVisuSceneTransaction.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORVisSceneImpl.h"

using Transaction = QORSGVisuTransactionImpl;
using SceneTransaction = QORSGVisuSceneTransaction;

// The first argument is the answer when there is no scene, and it also fixes the result type: 0u
// for an identifier, false for a question, E_FAIL for the rest. Arguments are taken by reference,
// so that properties or a transform read by the operation reach the caller's object and not a
// copy.
template <class Result>
Result Transaction::InScene(Result withoutScene, auto operation, auto&... arguments) const {
  QORVisSceneImpl* const scene = _sceneGraph.GetVisSceneImpl();
  if (!scene) return withoutScene;
  SceneTransaction transaction(_sceneGraph, *scene);
  return std::invoke(operation, transaction, arguments...);
}

uint32_t Transaction::RegisterActor(QOR3DRep* rep) {
  // A lambda, since RegisterActor is overloaded there and its name alone wouldn't say which one is
  // meant. It also lets the actor's name take its default.
  return InScene(0u, [&](SceneTransaction& scene) { return scene.RegisterActor(rep); });
}

HRESULT Transaction::UnregisterActor(uint32_t actor) {
  // An unknown identifier comes back as E_INVALIDARG and is turned into E_FAIL here, like a
  // refusal or a graph without a scene.
  return SUCCEEDED(InScene(E_FAIL, &SceneTransaction::UnregisterActor, actor)) ? S_OK : E_FAIL;
}

bool Transaction::IsValidActorID(uint32_t actor) const {
  return InScene(false, &SceneTransaction::IsValidActorID, actor);
}

HRESULT Transaction::AttachActor(uint32_t child, uint32_t parent) {
  return InScene(E_FAIL, &SceneTransaction::AttachActor, child, parent);
}

HRESULT Transaction::DetachActor(uint32_t actor) {
  return InScene(E_FAIL, &SceneTransaction::DetachActor, actor);
}

HRESULT Transaction::GetActorProperties(uint32_t actor, QORVisActorProperties& properties) const {
  return InScene(E_FAIL, &SceneTransaction::GetActorProperties, actor, properties);
}

HRESULT Transaction::SetActorProperties(uint32_t actor, const QORVisActorProperties& properties) {
  return InScene(E_FAIL, &SceneTransaction::SetActorProperties, actor, properties);
}

HRESULT Transaction::GetActorTransform(uint32_t actor, QOR4x4Matrix& transform) const {
  return InScene(E_FAIL, &SceneTransaction::GetActorTransform, actor, transform);
}

HRESULT Transaction::SetActorTransform(uint32_t actor, const QOR4x4Matrix& transform) {
  return InScene(E_FAIL, &SceneTransaction::SetActorTransform, actor, transform);
}

HRESULT Transaction::AttachLightToCamera(uint32_t light, uint32_t camera) {
  QORVisSceneImpl* const scene = _sceneGraph.GetVisSceneImpl();
  // The scene transaction has no such operation, so the scene is asked directly. E_FAIL means that
  // there is no scene, E_INVALIDARG that it refused.
  return !scene ? E_FAIL : scene->AttachLightToCamera(light, camera) ? S_OK : E_INVALIDARG;
}

HRESULT Transaction::AttachReflectionSystem(QORVisReflectionSystem* system) {
  QORVisSceneImpl* const scene = _sceneGraph.GetVisSceneImpl();
  if (!scene) return E_FAIL;
  if (system == scene->GetReflectionSystem()) return S_FALSE;
  return scene->SetReflectionSystem(system) ? S_OK : E_INVALIDARG;
}

HRESULT Transaction::CreateSceneTransaction(SceneTransaction*& transaction) {
  QORVisSceneImpl* const scene = _sceneGraph.GetVisSceneImpl();
  if (!scene) return E_FAIL;
  // An open transaction is never replaced, since that would lose the only pointer to it. If it
  // belongs to another scene than the present one, the caller has to close it first.
  if (transaction) return &transaction->_scene == scene ? S_FALSE : E_INVALIDARG;
  // This form of new gives null instead of throwing, so after a failure the caller's pointer is
  // still null.
  transaction = new (std::nothrow) SceneTransaction(_sceneGraph, *scene);
  return transaction ? S_OK : E_OUTOFMEMORY;
}

HRESULT Transaction::CloseSceneTransaction(SceneTransaction*& transaction) {
  if (!transaction) return E_INVALIDARG;
  // The caller's pointer is null before the object ends, so closing a second time through it gives
  // E_INVALIDARG and doesn't delete twice.
  delete std::exchange(transaction, nullptr);
  return S_OK;
}

HRESULT Transaction::CreateRepTransaction(QORSGVisuRepTransaction*& transaction, QORRep* rep) {
  // Null becomes the root before the comparison below. Asking again with null therefore gives
  // S_FALSE while the root is the same, and E_INVALIDARG once the graph has another root.
  if (!rep) rep = _sceneGraph.GetRootRep();
  if (!rep) return E_FAIL;
  if (transaction) return &transaction->GetImpl()->GetRep() == rep ? S_FALSE : E_INVALIDARG;
  transaction = new (std::nothrow) QORSGVisuRepTransaction(*rep);
  return transaction ? S_OK : E_OUTOFMEMORY;
}

HRESULT Transaction::CloseRepTransaction(QORSGVisuRepTransaction*& transaction) {
  if (!transaction) return E_INVALIDARG;
  // Only the transaction ends here. Its settings were written to the rep's data as they were made,
  // so nothing is left to apply.
  delete std::exchange(transaction, nullptr);
  return S_OK;
}
