/*
 * Declares the operations of a visual transaction on a scene graph; the graph itself is handed to
 * the base class QORSGTransactionImpl. Actors are addressed by numbers: RegisterActor takes a 3D
 * rep and answers one, and the calls that attach, detach, read or change an actor take it. Scene
 * and rep transactions come in pairs of create and close, which take the caller's pointer by
 * reference.
 */
#pragma once

#include "scenegraph/QORSGVisuTransaction.h"

class QORVisReflectionSystem;

// What stands behind a QORSGVisuTransaction.
class QOR_EXPORT QORSGVisuTransactionImpl : public QORSGTransactionImpl {
 public:
  explicit QORSGVisuTransactionImpl(QORSceneGraphImpl& sceneGraph) : QORSGTransactionImpl(sceneGraph) {}

  uint32_t RegisterActor(QOR3DRep* rep);
  HRESULT UnregisterActor(uint32_t actor);
  bool IsValidActorID(uint32_t actor) const;
  HRESULT AttachActor(uint32_t child, uint32_t parent);
  HRESULT DetachActor(uint32_t actor);
  HRESULT GetActorProperties(uint32_t actor, QORVisActorProperties& properties) const;
  HRESULT SetActorProperties(uint32_t actor, const QORVisActorProperties& properties);
  HRESULT GetActorTransform(uint32_t actor, QOR4x4Matrix& transform) const;
  HRESULT SetActorTransform(uint32_t actor, const QOR4x4Matrix& transform);

  HRESULT AttachLightToCamera(uint32_t light, uint32_t camera);
  // The scene owns the system until it is detached.
  HRESULT AttachReflectionSystem(QORVisReflectionSystem* system);
  // Detaching is attaching null, so both share one path and the same ownership rule.
  HRESULT DetachReflectionSystem() { return AttachReflectionSystem(nullptr); }

  HRESULT CreateSceneTransaction(QORSGVisuSceneTransaction*& transaction);
  HRESULT CloseSceneTransaction(QORSGVisuSceneTransaction*& transaction);
  HRESULT CreateRepTransaction(QORSGVisuRepTransaction*& transaction, QORRep* rep);
  HRESULT CloseRepTransaction(QORSGVisuRepTransaction*& transaction);

 private:
  // An operation of a scene transaction, or the answer for a graph without scene.
  template <class Result>
  Result InScene(Result withoutScene, auto operation, auto&... arguments) const;
};
