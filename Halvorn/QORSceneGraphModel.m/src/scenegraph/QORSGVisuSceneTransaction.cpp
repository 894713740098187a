/*
 * Turns identifiers into calls on the scene, and their outcome into HRESULTs. Actors are looked up
 * here by FindActor and then called directly, while cameras, ambiances, lights and maps are passed
 * on by identifier and the scene does the lookup. The object holds nothing but references to the
 * scene graph and its scene, so several of them work on the same data and there is nothing to
 * commit.
 */
#include "scenegraph/QORSGVisuSceneTransaction.h"

#include "scenegraph/QORVisActor.h"
#include "scenegraph/QORVisSceneImpl.h"

using Transaction = QORSGVisuSceneTransaction;

// For calls whose only failure is a refusal by the scene or an unknown actor. Pointers may be
// given as well: null counts as not accepted.
static HRESULT Answer(bool isAccepted) {
  return isAccepted ? S_OK : E_INVALIDARG;
}

// Actors.

QORVisActor* Transaction::FindActor(uint32_t id) const {
  return _scene.GetActorFromID(id);
}

uint32_t Transaction::RegisterActor(QOR3DRep* rep, const QORUnicodeString& name) {
  // The actor is made for the scene graph, but its identifier is asked of _scene, so the two
  // references must belong together.
  return _scene.GetIDFromActor(QORVisActor::Create(&_sceneGraph, rep, name));
}

uint32_t Transaction::RegisterActor(const QORUnicodeString& name) {
  return _scene.GetIDFromActor(QORVisActor::Create(&_sceneGraph, name));
}

HRESULT Transaction::UnregisterActor(uint32_t id) {
  QORVisActor* const actor = FindActor(id);
  // An unknown identifier and an actor that refuses to be deleted give different errors:
  // E_INVALIDARG for the first, E_FAIL for the second.
  return !actor ? E_INVALIDARG : QORVisActor::Delete(actor) ? S_OK : E_FAIL;
}

QORUnicodeString Transaction::GetPhysicalID(uint32_t id) const {
  const QORVisActor* const actor = FindActor(id);
  // An unknown actor gives an empty string and no error. IsValidActorID tells whether the actor
  // exists.
  return actor ? actor->GetPhysicalID() : QORUnicodeString();
}

QOR3DRep* Transaction::GetRepFromID(uint32_t id) const {
  const QORVisActor* const actor = FindActor(id);
  return actor ? actor->GetRep() : nullptr;
}

HRESULT Transaction::AttachActor(uint32_t childID, uint32_t parentID) {
  QORVisActor *const child = FindActor(childID), *const parent = FindActor(parentID);
  // Both actors are looked up before anything is changed, so one unknown identifier leaves the
  // other actor as it was.
  return !child || !parent ? E_INVALIDARG : child->AttachTo(parent) ? S_OK : E_FAIL;
}

HRESULT Transaction::DetachActor(uint32_t id) {
  QORVisActor* const actor = FindActor(id);
  if (!actor) return E_INVALIDARG;
  // S_FALSE counts as success for SUCCEEDED, so detaching twice is no error to callers that test
  // with it.
  if (!actor->GetParent()) return S_FALSE;
  actor->DetachFromParent();
  return S_OK;
}

HRESULT Transaction::GetActorProperties(uint32_t id, QORVisActorProperties& properties) const {
  const QORVisActor* const actor = FindActor(id);
  // For an unknown actor the caller's properties are left untouched. GetActorTransform does the
  // same with its matrix.
  if (actor) properties = actor->GetProperties();
  return Answer(actor);
}

HRESULT Transaction::SetActorProperties(uint32_t id, const QORVisActorProperties& properties) {
  QORVisActor* const actor = FindActor(id);
  return !actor ? E_INVALIDARG : actor->SetProperties(properties) ? S_OK : E_FAIL;
}

HRESULT Transaction::GetActorTransform(uint32_t id, QOR4x4Matrix& transform) const {
  const QORVisActor* const actor = FindActor(id);
  if (actor) transform = actor->GetLocalTransform();
  return Answer(actor);
}

HRESULT Transaction::SetActorTransform(uint32_t id, const QOR4x4Matrix& transform) {
  QORVisActor* const actor = FindActor(id);
  // Unlike SetProperties, this call gives no answer that is looked at, so E_FAIL can't come from
  // here.
  if (actor) actor->SetLocalTransform(transform);
  return Answer(actor);
}

// Cameras.

uint32_t Transaction::RegisterCamera(QORVisCamera* camera) {
  uint32_t id = 0;
  // The answer of the scene isn't looked at. The identifier starts at 0, which is what callers
  // take for a failed registration; ambiances, lights and maps are registered in the same way.
  _scene.RegisterCamera(camera, id);
  return id;
}

HRESULT Transaction::UnregisterCamera(uint32_t camera) {
  return Answer(_scene.UnregisterCamera(camera));
}

bool Transaction::IsValidCameraID(uint32_t camera) const {
  return _scene.GetCameraFromID(camera) != nullptr;
}

HRESULT Transaction::SetActiveCamera(uint32_t camera) {
  // The comparison comes first, so the scene isn't called for what is active already. With camera
  // 3 active, 3 gives S_FALSE and 4 is left to the scene to accept or refuse. DeactivateCamera
  // comes here with 0.
  return camera == _scene.GetActiveCamera() ? S_FALSE : Answer(_scene.SetActiveCamera(camera));
}

// Ambiances.

uint32_t Transaction::RegisterAmbiance(QORVisAmbiance* ambiance) {
  uint32_t id = 0;
  _scene.RegisterAmbiance(ambiance, id);
  return id;
}

HRESULT Transaction::UnregisterAmbiance(uint32_t ambiance) {
  return Answer(_scene.UnregisterAmbiance(ambiance));
}

bool Transaction::IsValidAmbianceID(uint32_t ambiance) const {
  return _scene.GetAmbianceFromID(ambiance) != nullptr;
}

HRESULT Transaction::SetActiveAmbiance(uint32_t ambiance) {
  return ambiance == _scene.GetActiveAmbiance() ? S_FALSE : Answer(_scene.SetActiveAmbiance(ambiance));
}

// Lights.

uint32_t Transaction::RegisterLight(QORVisLight* light) {
  uint32_t id = 0;
  _scene.RegisterLight(light, id);
  return id;
}

HRESULT Transaction::UnregisterLight(uint32_t light) {
  return Answer(_scene.UnregisterLight(light));
}

bool Transaction::IsValidLightID(uint32_t light) const {
  return _scene.GetLightFromID(light) != nullptr;
}

HRESULT Transaction::AttachLightToActor(uint32_t light, uint32_t actor) {
  // The scene checks both identifiers, so E_INVALIDARG doesn't tell which of them it refused.
  return Answer(_scene.AttachLightToActor(light, actor));
}

HRESULT Transaction::DetachLight(uint32_t light) {
  return Answer(_scene.DetachLight(light));
}

// Maps.

uint32_t Transaction::RegisterMap(const IVisTexturePtr& texture, QORVisMapUsage::Type usage) {
  uint32_t id = 0;
  _scene.RegisterMap(texture, usage, id);
  return id;
}

HRESULT Transaction::UnregisterMap(uint32_t map) {
  return Answer(_scene.UnregisterMap(map));
}

bool Transaction::IsValidMapID(uint32_t map) const {
  IVisTexturePtr texture;
  QORVisMapUsage::Type usage;
  // Texture and usage are only there because the call hands them out. Its answer alone counts.
  return _scene.GetMapFromID(map, texture, usage);
}

HRESULT Transaction::AttachMap(uint32_t actor, uint32_t map) {
  // The actor comes first here, but second in AttachLightToActor. Both are plain numbers, so the
  // compiler won't notice when they are swapped.
  return Answer(_scene.AttachMap(actor, map));
}

HRESULT Transaction::DetachMap(uint32_t actor, uint32_t map) {
  return Answer(_scene.DetachMap(actor, map));
}
