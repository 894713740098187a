#pragma once

#include <memory>
#include <optional>
#include <set>

#include "System/QORUnicodeString.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DRep.h"
#include "scenegraph/QORVisActorProperties.h"
#include "textures/IVisTexturePtr.h"

class QORRepRender;
class QORSceneGraphImpl;

// Places a rep in a scene graph, with a name and properties of its own. All actors are children of the root;
// beside that they form a hierarchy in which each moves with its parent.
//
// The rep stays its creator's, and may be shown by several actors. One that is destroyed leaves them empty.
class QOR_EXPORT QORVisActor : public QOR3DRep {
  QORDeclareClass;

  enum EMapUsage : int32_t { eLightMap = 0 };

  // Null when the root can't take it.
  static QORVisActor* Create(QORSceneGraphImpl* sceneGraph, QOR3DRep* rep,
                             const QORUnicodeString& physicalID);
  // Around an empty bag, which ends with the actor.
  static QORVisActor* Create(QORSceneGraphImpl* sceneGraph, const QORUnicodeString& physicalID);
  // Out of its scene graph, which destroys it. Its child actors stay, without a parent.
  static bool Delete(QORVisActor* actor);

  QOR3DRep* GetRep() const { return static_cast<QOR3DRep*>(_children[0]); }
  const QORUnicodeString& GetPhysicalID() const { return _physicalID; }

  // Refuses an actor that has another parent, a parent of a higher geometry mode, and cycles. Null detaches.
  bool AttachTo(QORVisActor* parent);
  void DetachFromParent();
  QORVisActor* GetParent() const { return _parent; }
  void SetLocalTransform(const QOR4x4Matrix& transform);
  const QOR4x4Matrix& GetLocalTransform() const { return _local; }
  const QOR4x4Matrix& GetGlobalTransform() const { return _global; }

  // Refuses a geometry mode above that of a child.
  bool SetProperties(const QORVisActorProperties& properties);
  const QORVisActorProperties& GetProperties() const { return _properties; }
  bool AttachMap(EMapUsage usage, const IVisTexturePtr& texture);
  bool DetachMap(EMapUsage usage) { return AttachMap(usage, nullptr); }
  IVisTexturePtr GetMap(EMapUsage usage) const;

  list<QORRep>* GetChildren() override { return &_children; }
  const QOR4x4Matrix* GetPlacement() const override { return &_global; }
  void ComputeBoundingElement(int show) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  int IsOkToDraw(QORRender&, int) override { return 1; }

 private:
  QORVisActor(QORSceneGraphImpl& sceneGraph, QOR3DRep& rep, const QORUnicodeString& physicalID);
  ~QORVisActor() override;

  void LeaveScene();
  void UpdateGlobalTransforms();
  void NotifyRenderProperties();
  bool UsesLightMap() const;
  void VisitInside(QORRender& render, int inside, auto&& visit);
  void VisitLit(QORRepRender& render, auto&& visit);

  std::weak_ptr<QORSceneGraphImpl> _sceneGraph;
  list<QORRep> _children;  // the rep, while it lives
  bool _ownsRep = false;
  const QORUnicodeString _physicalID;

  QORVisActor* _parent = nullptr;
  std::set<QORVisActor*> _childActors;
  QOR4x4Matrix _local, _global;

  QORVisActorProperties _properties;
  uint32_t _iblRevision = 0;
  IVisTexturePtr _lightMap;
};
