#pragma once

#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"
#include "scenegraph/QORVisScene.h"

class IVisTexturePtr;
class QOR3DRep;
class QOR4x4Matrix;
class QORSceneGraphImpl;
class QORVisActor;
class QORVisActorProperties;
class QORVisAmbiance;
class QORVisCamera;
class QORVisLight;

// Edits the scene of a scene graph, at once and by identifiers; it must be closed before that scene ends.
//
// A registration answers the new identifier, or 0. E_INVALIDARG: the scene doesn't know an identifier.
// S_FALSE: there was nothing to do. E_FAIL: an actor refused, see QORVisActor.
class QOR_EXPORT QORSGVisuSceneTransaction {
 public:
  QORSGVisuSceneTransaction(const QORSGVisuSceneTransaction&) = delete;
  QORSGVisuSceneTransaction& operator=(const QORSGVisuSceneTransaction&) = delete;

  // The rep stays the caller's, who ends it by Destroy.
  uint32_t RegisterActor(QOR3DRep* rep, const QORUnicodeString& name = {});
  // Around an empty bag, which ends with the actor.
  uint32_t RegisterActor(const QORUnicodeString& name);
  HRESULT UnregisterActor(uint32_t actor);
  bool IsValidActorID(uint32_t actor) const { return FindActor(actor) != nullptr; }
  QORUnicodeString GetPhysicalID(uint32_t actor) const;
  QOR3DRep* GetRepFromID(uint32_t actor) const;
  HRESULT AttachActor(uint32_t child, uint32_t parent);
  HRESULT DetachActor(uint32_t actor);
  HRESULT GetActorProperties(uint32_t actor, QORVisActorProperties& properties) const;
  HRESULT SetActorProperties(uint32_t actor, const QORVisActorProperties& properties);
  // Relative to its parent.
  HRESULT GetActorTransform(uint32_t actor, QOR4x4Matrix& transform) const;
  HRESULT SetActorTransform(uint32_t actor, const QOR4x4Matrix& transform);

  uint32_t RegisterCamera(QORVisCamera* camera);
  HRESULT UnregisterCamera(uint32_t camera);
  bool IsValidCameraID(uint32_t camera) const;
  HRESULT SetActiveCamera(uint32_t camera);
  HRESULT DeactivateCamera() { return SetActiveCamera(0); }

  uint32_t RegisterAmbiance(QORVisAmbiance* ambiance);
  HRESULT UnregisterAmbiance(uint32_t ambiance);
  bool IsValidAmbianceID(uint32_t ambiance) const;
  HRESULT SetActiveAmbiance(uint32_t ambiance);
  HRESULT DeactivateAmbiance() { return SetActiveAmbiance(0); }

  uint32_t RegisterLight(QORVisLight* light);
  HRESULT UnregisterLight(uint32_t light);
  bool IsValidLightID(uint32_t light) const;
  HRESULT AttachLightToActor(uint32_t light, uint32_t actor);
  HRESULT DetachLight(uint32_t light);

  uint32_t RegisterMap(const IVisTexturePtr& texture, QORVisMapUsage::Type usage);
  HRESULT UnregisterMap(uint32_t map);
  bool IsValidMapID(uint32_t map) const;
  HRESULT AttachMap(uint32_t actor, uint32_t map);
  HRESULT DetachMap(uint32_t actor, uint32_t map);

 private:
  friend class QORSGVisuTransactionImpl;

  QORSGVisuSceneTransaction(QORSceneGraphImpl& sceneGraph, QORVisSceneImpl& scene)
      : _sceneGraph(sceneGraph), _scene(scene) {}
  ~QORSGVisuSceneTransaction() = default;

  QORVisActor* FindActor(uint32_t id) const;

  QORSceneGraphImpl& _sceneGraph;
  QORVisSceneImpl& _scene;
};
