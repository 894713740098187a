/*
 * Draws one rep under a matrix and with lighting of the actor's own, as a child of the scene
 * graph's root. Create() adds the actor in a transaction and Delete() takes it out in another; the
 * destructor unties whatever links are left. The hierarchy of actors is separate from the graph
 * and affects placement only: a change of parent or local matrix is pushed down to the global
 * matrices of all actors below at once. Bounds and drawing read just the global one. DrawShading()
 * and DrawPath() share VisitInside(), which sets up matrix and lighting around what they draw.
 */
#include "scenegraph/QORVisActor.h"

#include "Math/QORMathTransformation.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "geometry/QORPlace.h"
#include "graph/QORBagChildren.h"
#include "graph/QORBagNesting.h"
#include "graph/QORDrawOnPath.h"
#include "graph/QORInsideHidden.h"
#include "graph/QORRepChange.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "reps/QOR3DBagRep.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORVisSceneImpl.h"
#include "support/QORFallbackSupport.h"
#include "textures/IVisTexture.h"

QORImplementClass(QORVisActor, QOR3DRep);

namespace {

// The rep is drawn without a transformation, so the box lies along the axes of its own
// coordinates, whatever the actor's placement. Corners (0,0,0) and (4,2,2) give the half size
// (2,1,1) and the centre (2,1,1).
QORMathOBB MeasureBox(QOR3DRep& rep) {
  QOR3DBoundingBoxRender render(QORFallbackSupport::GetInstance(), QORMathTransformation(),
                                QOR3DBoundingBoxRender::BoxOnly, false);
  rep.Draw(render, 0);
  QORMathPoint low, high;
  render.GetBoundingBox(low, high);
  const QORMathVector half = (high - low) / 2;
  return {low + half, QORMathI, QORMathJ, QORMathK, half};
}

// One edit in a transaction of its own.
HRESULT Edit(QORSceneGraphImpl& sceneGraph, auto&& record) {
  QORSGReadWriteTransaction* transaction;
  HRESULT result = sceneGraph.CreateReadWriteTransaction(transaction);
  // Each step runs only if the one before succeeded, so the result is that of the first failure,
  // and a failed edit isn't committed.
  if (SUCCEEDED(result)) result = record(*transaction);
  if (SUCCEEDED(result)) result = transaction->Commit();
  sceneGraph.CloseTransaction(transaction);
  return result;
}

}  // namespace

// The actor and the rep must know each other: it is in _children, and the actor is among its
// parents. The sphere starts invalid, to be computed when bounds are asked for.
QORVisActor::QORVisActor(QORSceneGraphImpl& sceneGraph, QOR3DRep& rep, const QORUnicodeString& physicalID)
    : _sceneGraph(sceneGraph.GetWeakPointer()), _physicalID(physicalID) {
  _properties._box = MeasureBox(rep);
  _children.AppendItem(&rep);
  rep.AddParent(*this);
  GetSphere().SetInvalid();
}

QORVisActor::~QORVisActor() {
  LeaveScene();
  // Erased directly and not through DetachFromParent(), which would compute matrices for an actor
  // that is ending. The child actors do go that way: each takes itself out of _childActors, which
  // ends the loop, and gets a global matrix without this parent.
  if (_parent) _parent->_childActors.erase(this);
  while (!_childActors.empty()) (*_childActors.begin())->DetachFromParent();
  if (_ownsRep) {
    QORBagChildren::Destroy(*this, _children);
  } else {
    QORBagChildren::Empty(*this, _children);
  }
}

QORVisActor* QORVisActor::Create(QORSceneGraphImpl* sceneGraph, QOR3DRep* rep,
                                 const QORUnicodeString& physicalID) {
  if (!sceneGraph || !sceneGraph->GetRootRep() || !rep) return nullptr;
  auto* const actor = new QORVisActor(*sceneGraph, *rep, physicalID);
  if (!actor) return nullptr;
  if (FAILED(Edit(*sceneGraph, [&](auto& transaction) { return transaction.AppendChildRep(actor); }))) {
    // The actor doesn't own the rep yet, so this only unties it from the rep, which stays with the
    // caller.
    actor->Destroy();
    return nullptr;
  }
  VisSGObservableStatus::SetObservable(*actor, 1);
  return actor;
}

QORVisActor* QORVisActor::Create(QORSceneGraphImpl* sceneGraph, const QORUnicodeString& physicalID) {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  QORVisActor* const actor = Create(sceneGraph, bag, physicalID);
  // Set only after success. If Create() fails, the actor it destroys leaves the bag alone, and the
  // next line destroys it once.
  if (actor) actor->_ownsRep = true;
  if (!actor && bag) bag->Destroy();
  return actor;
}

bool QORVisActor::Delete(QORVisActor* actor) {
  // The locked pointer keeps the scene graph alive to the end, since LeaveScene() empties the
  // actor's own. Placement and scene are left before the removal, while the actor surely exists.
  const auto sceneGraph = actor ? actor->_sceneGraph.lock() : nullptr;
  if (!sceneGraph) return false;
  actor->SetCompositeRing(nullptr);
  actor->DetachFromParent();
  actor->LeaveScene();
  Edit(*sceneGraph, [&](auto& transaction) { return transaction.RemoveRep(actor, 1); });
  return true;
}

// Also when the actor goes by other means than a transaction: the scene must not keep its address.
void QORVisActor::LeaveScene() {
  // The exchange makes a second call do nothing, as when the destructor runs after Delete().
  const auto sceneGraph = std::exchange(_sceneGraph, {}).lock();
  if (QORVisSceneImpl* const scene = sceneGraph ? sceneGraph->GetVisSceneImpl() : nullptr)
    scene->RemoveActor(this);
}

// Placement.

bool QORVisActor::AttachTo(QORVisActor* parent) {
  if (parent == _parent) return true;
  // An actor must be detached before it can get another parent. Its geometry mode may equal the
  // parent's or lie above it: mode 2 goes under mode 1, but not 1 under 2.
  if (parent && (_parent || _properties.GetGeometryMode() < parent->_properties.GetGeometryMode()))
    return false;
  // Looks for this actor among the new parent and those above it. Without child actors it can't be
  // above anything, so one step is enough to rule out that it becomes its own parent.
  for (const QORVisActor* above = parent; above; above = _childActors.empty() ? nullptr : above->_parent) {
    if (above == this) return false;
  }
  if (_parent) _parent->_childActors.erase(this);
  _parent = parent;
  if (parent) parent->_childActors.insert(this);
  // The local matrix stays as it is, so the actor moves in the world when its parent changes.
  UpdateGlobalTransforms();
  return true;
}

void QORVisActor::DetachFromParent() {
  AttachTo(nullptr);
}

void QORVisActor::SetLocalTransform(const QOR4x4Matrix& transform) {
  _local = transform;
  QORCheckPlacement(_local);
  UpdateGlobalTransforms();
}

// At once and not on demand, since renders on several threads read them.
void QORVisActor::UpdateGlobalTransforms() {
  // An actor is taken from the list before its children are added, so each child finds its
  // parent's matrix finished. With shifts along x of 10, 2 and 1 from parent to grandchild, the
  // global shifts are 10, 12 and 13.
  for (std::vector<QORVisActor*> pending{this}; !pending.empty();) {
    QORVisActor& actor = *pending.back();
    pending.pop_back();
    actor._global = actor._local;
    if (actor._parent) actor._global *= actor._parent->_global;
    actor.NotifyMatrixChange(true);
    pending.insert(pending.end(), actor._childActors.begin(), actor._childActors.end());
  }
}

void QORVisActor::ComputeBoundingElement(int show) {
  ComputeForEachContent(GetSphere(), !show, [this](QORContent content) {
    ResetBoundingElement();
    QORSphereAroundAll all;
    const bool hasHidden = GetRep() && AddBoundsOf(*GetRep(), content, all);
    // As that of a bag, its sphere isn't where such a rep is in a scaled world.
    if (GetRep() && !GetRep()->IsWorldScalable()) {
      QOR3DBoundingSphere infinite;
      infinite.SetInfinite();
      all.Add(infinite);
    }
    AddBoundingElement(all.Get());
    // The bounds were collected in the rep's coordinates, so the actor's matrix is applied last,
    // once for all of them. Without a rep the sphere is that of an empty collection.
    GetSphere() *= _global;
    GetSphere().SetValid();
    return hasHidden;
  });
}

// Properties.

void QORVisActor::NotifyRenderProperties() {
  constexpr uint32_t OfActor = 6;
  QORTellChange(*this, {.kind = VisSGFeature_RenderProperties, .parameter = OfActor});
}

bool QORVisActor::SetProperties(const QORVisActorProperties& properties) {
  // Tested before anything changes, so a refusal leaves the actor as it was.
  for (const QORVisActor* const child : _childActors) {
    if (properties.GetGeometryMode() > child->_properties.GetGeometryMode()) return false;
  }
  if (GetMaterialApplication()) RemoveAllMaterialApplication();
  if (properties._material) AddMaterialApplication(*properties._material);
  if (properties.IsVisible() != _properties.IsVisible()) SetShowMode(!properties.IsVisible(), 0);

  // The same lighting object may have changed inside. Comparing its revision with the stored one
  // notices this where the pointers are equal, for example when it went from 3 to 4.
  const uint32_t iblRevision = properties._ibl ? properties._ibl->GetRevision() : 0;
  const bool changesLighting = properties._lightChannels != _properties._lightChannels ||
                               properties._ibl.Get() != _properties._ibl.Get() ||
                               iblRevision != _iblRevision ||
                               (properties._flags ^ _properties._flags) & QORVisActorProperties::Lighting;
  // The box was measured from the rep at construction; the one in the given properties is ignored.
  const QORMathOBB box = _properties._box;
  _properties = properties;
  _properties._box = box;
  _iblRevision = iblRevision;
  if (changesLighting) NotifyRenderProperties();
  return true;
}

bool QORVisActor::AttachMap(EMapUsage usage, const IVisTexturePtr& texture) {
  if (usage != eLightMap) return false;
  // An equal texture is no change and isn't announced. Null skips this test, takes the map away
  // and is announced.
  if (_lightMap && texture && _lightMap->IsEqual(texture)) return true;
  _lightMap = texture;
  NotifyRenderProperties();
  return true;
}

IVisTexturePtr QORVisActor::GetMap(EMapUsage usage) const {
  return usage == eLightMap ? _lightMap : IVisTexturePtr();
}

// Drawing.

bool QORVisActor::UsesLightMap() const {
  uint32_t mode = VisMaterialEnum::eLightMapModeOff;
  // Without a map or a material the mode stays off. With both, the material decides, and only the
  // value for on counts.
  if (_lightMap && _properties._material) {
    QORMaterialApplicationOperations::GetPropertyValue(&*_properties._material,
                                                       VisMaterialEnum::ePropertyLightMapMode, mode);
  }
  return mode == VisMaterialEnum::eLightMapModeOn;
}

// Pushes what the actor sets, visits, and pops in reverse order under the same conditions, so that
// the render gets back the state it had. The map's texture is pushed even when the material
// doesn't switch it on.
void QORVisActor::VisitLit(QORRepRender& render, auto&& visit) {
  using Properties = QORVisActorProperties;
  // Which parts of the lighting are set, and the switch of the light map.
  constexpr uint32_t SetsChannels = 0x1, SetsFlags = 0x2, SetsLightMap = 0x40, LightMapOn = 0x80;
  const uint32_t lighting = _properties._flags & Properties::Lighting;
  const bool isUsual =
      lighting == Properties::Lighting && _properties._lightChannels == Properties::kInternalAllLightChannels;
  const bool usesLightMap = UsesLightMap(), setsLighting = usesLightMap || !isUsual;

  if (_properties._ibl) render.PushIBLParameters(_properties._ibl);
  if (_lightMap) render.PushChannelTexture(VisMaterialEnum::eUVSlot_Lightmap, _lightMap);
  if (setsLighting) {
    // The usual lighting without a light map pushes nothing. With the map on, it adds 0x40 and
    // 0x80 to the lighting flags. Unusual lighting without a map adds 0x40, 0x1 and 0x2: the map
    // is then explicitly off.
    render.PushLightingProperties({static_cast<int32_t>(_properties._lightChannels),
                                   lighting | SetsLightMap | (usesLightMap ? LightMapOn : 0) |
                                       (isUsual ? 0 : SetsChannels | SetsFlags)});
  }
  visit(render);
  if (setsLighting) render.PopLightingProperties();
  if (_lightMap) render.PopChannelTexture(VisMaterialEnum::eUVSlot_Lightmap);
  if (_properties._ibl) render.PopIBLParameters();
}

// As a bag does, so that actors out of view cost little and picked paths lead through them.
void QORVisActor::VisitInside(QORRender& render, int inside, auto&& visit) {
  const QORBagNesting nesting;
  // OkToDraw() gets the address of inside and may change it; the visitor receives the value as it
  // is afterwards.
  if (!GetRep() || nesting.IsTooDeep() || !OkToDraw(render, &inside)) return;
  // Display lists copy this one; they would refer to the actor's own, which a frame may outlive.
  QOR4x4Matrix placement = _global;
  QORRender* const target = render.PushMatrix(placement);
  if (!target) return;
  // Keeps the target alive during the visit, and is given back before PopMatrix() takes the
  // target.
  target->PushReference();
  const auto visitHere = [&](QORRender& here) { visit(here, inside); };
  // The type test makes the cast below valid. Other renders, such as one that only measures
  // bounds, get the matrix but no lighting.
  if (target->IsACullingRender() && target->GetMetaObject()->IsAKindOf(QORRepRender::MetaObject())) {
    VisitLit(static_cast<QORRepRender&>(*target), visitHere);
  } else {
    visitHere(*target);
  }
  target->PopReference();
  render.PopMatrix(target);
}

void QORVisActor::DrawShading(QORRender& render, int inside) {
  // GetRep() needs no test here: VisitInside() returns before the visit if there is no rep.
  VisitInside(render, inside, [this](QORRender& target, int inside) { GetRep()->Draw(target, inside); });
}

// A path that ends here means all that the actor shows.
void QORVisActor::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (QORIsEndOfPath(path)) return QOR3DRep::DrawPath(render, inside, path);
  if (IsFiltered() || !QORIsPathIntact(*this, path)) return;
  if (!QORIsInDrawnSpace(GetRepGAS(), render) && !HighlightsHidden(render)) return;
  // Lives until the end of the method, so what is drawn below counts as inside a hidden actor,
  // unless the render shows the hidden space anyway.
  const QORInsideHidden marker(render, IsHidden() && !render.IsShowSpace());
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context)) {
    QORRep& next = *QORFollowPath(*this, path);
    VisitInside(render, inside,
                [&](QORRender& target, int inside) { QORDrawOnPath(next, target, inside, path); });
  }
  // Called even if DrawRepresentation() refused, with the context that it may have filled.
  render.EndDrawRepresentation(*this, context);
}
