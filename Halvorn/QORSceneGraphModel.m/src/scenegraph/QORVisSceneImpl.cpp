/*
 * Keeps a scene's objects under their identifiers, links lights and maps to their targets, and
 * tells callbacks of changes. Cameras and ambiances share Register, Unregister and Activate, with
 * a Choice carrying the events of each. Links are noted twice: a light's in its record and in
 * _attachments, a map's in the map and in the actor. Both notes must change together, since
 * removal follows one to find the other.
 */
#include "scenegraph/QORVisSceneImpl.h"

#include "ambiance/QORVisAmbiance.h"
#include "scenegraph/QORVisActor.h"
#include "scenegraph/QORVisCamera.h"
#include "scenegraph/QORVisLight.h"
#include "scenegraph/QORVisReflectionSystem.h"
#include "textures/IVisTexture.h"

// Callbacks may edit the scene: no record is kept across a call of theirs.

QORVisSceneImpl::QORVisSceneImpl()
    : _cameras(&CallbackItf::OnCameraRegistered, &CallbackItf::OnCameraUnregistered,
               &CallbackItf::OnActiveCameraChanged),
      _ambiances(&CallbackItf::OnAmbianceRegistered, &CallbackItf::OnAmbianceUnregistered,
                 &CallbackItf::OnActiveAmbianceChanged) {}

QORVisSceneImpl::~QORVisSceneImpl() {
  // The newest first: the root finds them at the end of its children.
  const std::set<uint32_t> actors = GetActorIDs();
  for (auto id = actors.rbegin(); id != actors.rend(); ++id) QORVisActor::Delete(GetActorFromID(*id));
  // Sent while cameras, ambiances and lights are still registered, so that listeners can look them
  // up one last time.
  _callbacks.Send(&CallbackItf::OnSceneDestroyed);
  _cameras.Clear();
  _ambiances.Clear();
  _lights.Clear();
  // The system still knows this scene here, so its destructor fires eDetached before eDestroyed.
  delete _reflectionSystem;
}

bool QORVisSceneImpl::RegisterCallback(CallbackItf* callback) {
  if (!_callbacks.Add(callback)) return false;
  _callbacks.Sort();
  return true;
}

// Cameras and ambiances.

template <class T>
bool QORVisSceneImpl::Register(Choice<T>& choice, T* object, uint32_t& id) {
  const uint32_t taken = object ? choice.Add(QORHold(object), object) : 0;
  // The caller's id is written as the argument is formed, before the first callback runs. On
  // failure it stays as it was.
  if (taken) _callbacks.Send(choice.onRegistered, id = taken);
  return taken;
}

template <class T>
bool QORVisSceneImpl::Unregister(Choice<T>& choice, uint32_t id) {
  if (!choice.Find(id)) return false;
  // Each callback hears both events before the next one hears any. With camera 3 active and going,
  // it gets OnActiveCameraChanged(0), then OnCameraUnregistered(3). The first call may have
  // unregistered the callback, hence the check before the second.
  _callbacks.ForEach([&](CallbackItf& callback) {
    if (choice.active == id) (callback.*choice.onActivated)(0);
    if (_callbacks.Has(&callback)) (callback.*choice.onUnregistered)(id);
  });
  // A callback may have activated another object meanwhile; that choice stays.
  if (choice.active == id) choice.active = 0;
  choice.Remove(id);
  return true;
}

template <class T>
bool QORVisSceneImpl::Activate(Choice<T>& choice, uint32_t id) {
  // 0 needs no object: it leaves none active.
  if (id && !choice.Find(id)) return false;
  if (std::exchange(choice.active, id) != id) _callbacks.Send(choice.onActivated, id);
  return true;
}

bool QORVisSceneImpl::RegisterCamera(QORVisCamera* camera, uint32_t& id) {
  return Register(_cameras, camera, id);
}

bool QORVisSceneImpl::UnregisterCamera(uint32_t id) {
  if (!Unregister(_cameras, id)) return false;
  // The lights stay registered and only lose their target.
  ReleaseLightsOf(eAttachedToCamera, id);
  return true;
}

bool QORVisSceneImpl::SetActiveCamera(uint32_t id) {
  return Activate(_cameras, id);
}

bool QORVisSceneImpl::RegisterAmbiance(QORVisAmbiance* ambiance, uint32_t& id) {
  return Register(_ambiances, ambiance, id);
}

bool QORVisSceneImpl::UnregisterAmbiance(uint32_t id) {
  return Unregister(_ambiances, id);
}

bool QORVisSceneImpl::SetActiveAmbiance(uint32_t id) {
  return Activate(_ambiances, id);
}

// Actors.

bool QORVisSceneImpl::AddActor(QORVisActor* actor) {
  const uint32_t id = actor ? _actors.Add({actor, {}}, actor) : 0;
  if (id) _callbacks.Send(&CallbackItf::OnActorAdded, id);
  return id;
}

bool QORVisSceneImpl::RemoveActor(QORVisActor* actor) {
  const uint32_t id = GetIDFromActor(actor);
  if (!id) return false;
  _callbacks.Send(&CallbackItf::OnActorRemoved, id);
  // Looked up only after the callbacks, which may have changed the actor's maps or removed it.
  // Each map listed here still exists, because UnregisterMap detaches its actors first.
  if (const Actor* const record = _actors.Find(id)) {
    for (const uint32_t map : record->maps) _maps.Find(map)->actors.erase(id);
  }
  ReleaseLightsOf(eAttachedToActor, id);
  _actors.Remove(id);
  return true;
}

QORVisActor* QORVisSceneImpl::GetActorFromID(uint32_t id) const {
  const Actor* const record = _actors.Find(id);
  return record ? record->actor : nullptr;
}

// Lights.

bool QORVisSceneImpl::RegisterLight(QORVisLight* light, uint32_t& id) {
  const uint32_t taken = light ? _lights.Add({QORHold(light)}, light) : 0;
  if (taken) _callbacks.Send(&CallbackItf::OnLightRegistered, id = taken);
  return taken;
}

bool QORVisSceneImpl::UnregisterLight(uint32_t id) {
  if (!_lights.Find(id)) return false;
  _callbacks.Send(&CallbackItf::OnLightUnregistered, id);
  ReleaseAttachment(id);
  _lights.Remove(id);
  return true;
}

// The exchanges yield the old key for the set and clear the record in one go. For a free light the
// key is {eNotAttached, 0, light}, which is never in the set, so nothing happens.
void QORVisSceneImpl::ReleaseAttachment(uint32_t light) {
  if (_Light* const record = _lights.Find(light))
    _attachments.erase({std::exchange(record->type, eNotAttached), std::exchange(record->target, 0), light});
}

void QORVisSceneImpl::ReleaseLightsOf(EAttachType type, uint32_t target) {
  // The set is sorted by type, target and light, so the lights of one target lie side by side. For
  // camera 7 with lights 3 and 5 the range holds {2, 7, 3} and {2, 7, 5}, and ends before {2, 8,
  // 1}.
  const auto end = _attachments.upper_bound({type, target, UINT32_MAX});
  // The iterator must step on before the release, which erases the entry it stood on.
  for (auto next = _attachments.lower_bound({type, target, 0}); next != end;)
    ReleaseAttachment(std::get<2>(*next++));
}

bool QORVisSceneImpl::AttachLight(uint32_t light, EAttachType type, uint32_t target) {
  _Light* const record = _lights.Find(light);
  if (!record) return false;
  if (record->type == type && record->target == target) return true;
  // The old key has to go while the record still holds it; after the next line it could no longer
  // be found.
  ReleaseAttachment(light);
  _attachments.emplace(record->type = type, record->target = target, light);
  _callbacks.Send(
      type == eAttachedToActor ? &CallbackItf::OnLightAttachedToActor : &CallbackItf::OnLightAttachedToCamera,
      light, target);
  return true;
}

bool QORVisSceneImpl::AttachLightToActor(uint32_t light, uint32_t actor) {
  return _actors.Find(actor) && AttachLight(light, eAttachedToActor, actor);
}

bool QORVisSceneImpl::AttachLightToCamera(uint32_t light, uint32_t camera) {
  return _cameras.Find(camera) && AttachLight(light, eAttachedToCamera, camera);
}

bool QORVisSceneImpl::DetachLight(uint32_t light) {
  const _Light* const record = _lights.Find(light);
  if (!record) return false;
  // Sent before the release, so that listeners can still ask for the target. A free light sends
  // nothing, and the answer is true all the same.
  if (record->target) _callbacks.Send(&CallbackItf::OnLightDetached, light);
  ReleaseAttachment(light);
  return true;
}

uint32_t QORVisSceneImpl::GetLightAttachment(uint32_t light, EAttachType& type) const {
  const _Light* const record = _lights.Find(light);
  if (!record || !record->target) return 0;
  type = record->type;
  return record->target;
}

QORVisLight* QORVisSceneImpl::GetLightFromID(uint32_t id) const {
  const _Light* const record = _lights.Find(id);
  return record ? record->light.get() : nullptr;
}

// Maps.

bool QORVisSceneImpl::RegisterMap(const IVisTexturePtr& texture, QORVisMapUsage::Type usage, uint32_t& id) {
  if (!texture || usage != QORVisMapUsage::eLightMap) return false;
  id = _maps.Add({texture, {}});
  return true;
}

bool QORVisSceneImpl::UnregisterMap(uint32_t id) {
  // DetachMap erases the actor from this set before it touches the actor's texture, so each pass
  // shortens the set and the loop ends.
  const Map* const map = _maps.Find(id);
  if (!map) return false;
  while (!map->actors.empty()) DetachMap(*map->actors.begin(), id);
  _maps.Remove(id);
  return true;
}

bool QORVisSceneImpl::AttachMap(uint32_t actorID, uint32_t mapID) {
  Map* const map = _maps.Find(mapID);
  Actor* const actor = _actors.Find(actorID);
  if (!map || !actor) return false;
  actor->maps.insert(mapID);
  map->actors.insert(actorID);
  return actor->actor->AttachMap(QORVisActor::eLightMap, map->texture);
}

bool QORVisSceneImpl::DetachMap(uint32_t actorID, uint32_t mapID) {
  Map* const map = _maps.Find(mapID);
  if (!map) return false;
  // An actor without this map is no failure. Past this line the actor must exist, since
  // RemoveActor takes it out of its maps' sets.
  if (!map->actors.erase(actorID)) return true;
  Actor& actor = *_actors.Find(actorID);
  actor.maps.erase(mapID);
  // Another one may have taken its place.
  const IVisTexturePtr shown = actor.actor->GetMap(QORVisActor::eLightMap);
  if (!shown || !shown->IsEqual(map->texture)) return true;
  // The remaining map with the highest identifier takes over, not the one attached last. If 9 is
  // shown and goes while 2 and 5 remain, 5 is shown; with none left the actor gets null.
  return actor.actor->AttachMap(QORVisActor::eLightMap,
                                actor.maps.empty() ? nullptr : _maps.Find(*actor.maps.rbegin())->texture);
}

bool QORVisSceneImpl::GetMapFromID(uint32_t id, IVisTexturePtr& texture, QORVisMapUsage::Type& usage) const {
  const Map* const map = _maps.Find(id);
  if (!map) return false;
  texture = map->texture;
  usage = QORVisMapUsage::eLightMap;
  return true;
}

bool QORVisSceneImpl::GetMapFromID(uint32_t id, IVisTexture*& texture, QORVisMapUsage::Type& usage) const {
  // A local pointer, so that the caller's texture stays untouched on failure.
  IVisTexturePtr own;
  if (!GetMapFromID(id, own, usage)) return false;
  texture = own ? own->ShareLink() : nullptr;
  return true;
}

bool QORVisSceneImpl::SetReflectionSystem(QORVisReflectionSystem* system) {
  // Must come before the next check, which would refuse the present system for being in a scene:
  // this one.
  if (system == _reflectionSystem) return true;
  if (system && system->IsInScene()) return false;
  if (_reflectionSystem) _reflectionSystem->_SetScene(nullptr);
  _reflectionSystem = system;
  if (system) system->_SetScene(this);
  // Sent last, when the former system has fired eDetached and the new one eAttached.
  _callbacks.Send(&CallbackItf::OnReflectionSystemChanged);
  return true;
}
