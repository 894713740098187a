#pragma once

#include <memory>

#include "scenegraph/QORSGTransaction.h"

class QOR3DRep;
class QOR4x4Matrix;
class QORRep;
class QORSGVisuRepTransaction;
class QORSGVisuSceneTransaction;
class QORSGVisuTransactionImpl;
class QORVisActorProperties;

// Edits what a scene graph shows, at once and without a commit. It needs the graph's scene: while the graph
// is not displayed, everything answers E_FAIL, false or 0.
class QOR_EXPORT QORSGVisuTransaction : public QORSGTransaction {
 public:
  // As in QORSGVisuSceneTransaction, but an actor that can't be unregistered always gives E_FAIL. The rep
  // stays the caller's, who ends it by Destroy.
  uint32_t RegisterActor(QOR3DRep* rep);
  HRESULT UnregisterActor(uint32_t actor);
  bool IsValidActorID(uint32_t actor) const;
  HRESULT AttachActor(uint32_t child, uint32_t parent);
  HRESULT DetachActor(uint32_t actor);
  HRESULT GetActorProperties(uint32_t actor, QORVisActorProperties& properties) const;
  HRESULT SetActorProperties(uint32_t actor, const QORVisActorProperties& properties);
  HRESULT GetActorTransform(uint32_t actor, QOR4x4Matrix& transform) const;
  HRESULT SetActorTransform(uint32_t actor, const QOR4x4Matrix& transform);

  // For cameras, lights, ambiances and maps. The pointer comes in null; S_FALSE when it holds a transaction
  // of this scene already.
  HRESULT CreateSceneTransaction(QORSGVisuSceneTransaction*& transaction);
  HRESULT CloseSceneTransaction(QORSGVisuSceneTransaction*& transaction);
  // Likewise for one rep, or with null for the root. It needs no scene.
  HRESULT CreateRepTransaction(QORSGVisuRepTransaction*& transaction, QORRep* rep);
  HRESULT CloseRepTransaction(QORSGVisuRepTransaction*& transaction);

  QORSGVisuTransactionImpl* GetImpl() const { return _impl.get(); }

 private:
  friend class QORSceneGraphImpl;

  explicit QORSGVisuTransaction(QORSceneGraphImpl* sceneGraph);
  ~QORSGVisuTransaction() override;

  const std::unique_ptr<QORSGVisuTransactionImpl> _impl;
};
