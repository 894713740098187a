#pragma once

#include <tuple>

#include "System/QORHolder.h"
#include "scenegraph/QORVisScene.h"
#include "scenegraph/QORVisSceneObject.h"
#include "scenegraph/QORVisSceneRegistry.h"
#include "textures/IVisTexturePtr.h"

class QORVisActor;
class QORVisAmbiance;
class QORVisCamera;
class QORVisLight;
class QORVisReflectionSystem;

// What stands behind a QORVisScene, for transactions and renderers. It holds references on cameras,
// ambiances, lights and maps, and deletes its actors and its reflection system when it ends. What answers
// false has changed nothing, not its outputs either.
class QOR_EXPORT QORVisSceneImpl {
 public:
  enum EAttachType : int32_t { eNotAttached = 0, eAttachedToActor = 1, eAttachedToCamera = 2 };

  // Hears of what comes when it is there, and of what goes while it still is. Lights leave an actor or a
  // camera that goes, or that they change for another, without a word.
  class CallbackItf {
   public:
    virtual void OnSceneDestroyed() = 0;
    virtual void OnCameraRegistered(uint32_t camera) = 0;
    virtual void OnCameraUnregistered(uint32_t camera) = 0;
    virtual void OnActiveCameraChanged(uint32_t camera) = 0;
    virtual void OnAmbianceRegistered(uint32_t ambiance) = 0;
    virtual void OnAmbianceUnregistered(uint32_t ambiance) = 0;
    virtual void OnActiveAmbianceChanged(uint32_t ambiance) = 0;
    virtual void OnActorAdded(uint32_t actor) = 0;
    virtual void OnActorRemoved(uint32_t actor) = 0;
    virtual void OnLightRegistered(uint32_t light) = 0;
    virtual void OnLightUnregistered(uint32_t light) = 0;
    virtual void OnLightAttachedToCamera(uint32_t light, uint32_t camera) = 0;
    virtual void OnLightAttachedToActor(uint32_t light, uint32_t actor) = 0;
    virtual void OnLightDetached(uint32_t light) = 0;
    virtual void OnReflectionSystemChanged() = 0;

   protected:
    ~CallbackItf() = default;
  };

  QORVisSceneImpl(const QORVisSceneImpl&) = delete;
  QORVisSceneImpl& operator=(const QORVisSceneImpl&) = delete;

  // They are called in the order of their addresses.
  bool RegisterCallback(CallbackItf* callback);
  bool UnregisterCallback(CallbackItf* callback) { return _callbacks.Remove(callback); }

  bool RegisterCamera(QORVisCamera* camera, uint32_t& id);
  bool UnregisterCamera(uint32_t id);
  bool SetActiveCamera(uint32_t id);
  uint32_t GetActiveCamera() const { return _cameras.active; }
  QORVisCamera* GetCameraFromID(uint32_t id) const { return _cameras.Get(id); }
  uint32_t GetIDFromCamera(const QORVisCamera* camera) const { return _cameras.GetID(camera); }
  std::set<uint32_t> GetCameraIDs() const { return _cameras.GetIDs(); }

  bool RegisterAmbiance(QORVisAmbiance* ambiance, uint32_t& id);
  bool UnregisterAmbiance(uint32_t id);
  bool SetActiveAmbiance(uint32_t id);
  uint32_t GetActiveAmbiance() const { return _ambiances.active; }
  QORVisAmbiance* GetAmbianceFromID(uint32_t id) const { return _ambiances.Get(id); }
  uint32_t GetIDFromAmbiance(const QORVisAmbiance* ambiance) const { return _ambiances.GetID(ambiance); }
  std::set<uint32_t> GetAmbianceIDs() const { return _ambiances.GetIDs(); }

  // For commits, which put actors into the graph and take them out.
  bool AddActor(QORVisActor* actor);
  bool RemoveActor(QORVisActor* actor);
  QORVisActor* GetActorFromID(uint32_t id) const;
  uint32_t GetIDFromActor(const QORVisActor* actor) const { return _actors.GetID(actor); }
  std::set<uint32_t> GetActorIDs() const { return _actors.GetIDs(); }

  bool RegisterLight(QORVisLight* light, uint32_t& id);
  bool UnregisterLight(uint32_t id);
  // To one at a time.
  bool AttachLightToActor(uint32_t light, uint32_t actor);
  bool AttachLightToCamera(uint32_t light, uint32_t camera);
  bool DetachLight(uint32_t light);
  // The actor or camera; 0, and no type, for none.
  uint32_t GetLightAttachment(uint32_t light, EAttachType& type) const;
  QORVisLight* GetLightFromID(uint32_t id) const;
  uint32_t GetIDFromLight(const QORVisLight* light) const { return _lights.GetID(light); }
  std::set<uint32_t> GetLightIDs() const { return _lights.GetIDs(); }

  // A texture may be registered several times. Callbacks hear nothing of maps.
  bool RegisterMap(const IVisTexturePtr& texture, QORVisMapUsage::Type usage, uint32_t& id);
  bool UnregisterMap(uint32_t id);
  bool AttachMap(uint32_t actor, uint32_t map);
  bool DetachMap(uint32_t actor, uint32_t map);
  bool GetMapFromID(uint32_t id, IVisTexturePtr& texture, QORVisMapUsage::Type& usage) const;
  // A new texture with the same texels, for the caller to hold or destroy.
  bool GetMapFromID(uint32_t id, IVisTexture*& texture, QORVisMapUsage::Type& usage) const;
  std::set<uint32_t> GetMapIDs() const { return _maps.GetIDs(); }

  // Refuses that of another scene. The former one is the caller's again.
  bool SetReflectionSystem(QORVisReflectionSystem* system);
  QORVisReflectionSystem* GetReflectionSystem() const { return _reflectionSystem; }

 private:
  friend class QORVisScene;
  using Event = void (CallbackItf::*)(uint32_t);

  // Objects of which one may be active.
  template <class T>
  struct Choice : QORVisSceneRegistry<QORHolder<T>> {
    Choice(Event registered, Event unregistered, Event activated)
        : onRegistered(registered), onUnregistered(unregistered), onActivated(activated) {}
    T* Get(uint32_t id) const {
      const QORHolder<T>* const held = this->Find(id);
      return held ? held->get() : nullptr;
    }

    const Event onRegistered, onUnregistered, onActivated;
    uint32_t active = 0;
  };
  struct _Light {
    QORHolder<QORVisLight> light;
    EAttachType type = eNotAttached;
    uint32_t target = 0;
  };
  struct Actor {
    QORVisActor* actor;
    std::set<uint32_t> maps;
  };
  struct Map {
    IVisTexturePtr texture;
    std::set<uint32_t> actors;
  };

  QORVisSceneImpl();
  ~QORVisSceneImpl();

  template <class T>
  bool Register(Choice<T>& choice, T* object, uint32_t& id);
  template <class T>
  bool Unregister(Choice<T>& choice, uint32_t id);
  template <class T>
  bool Activate(Choice<T>& choice, uint32_t id);
  bool AttachLight(uint32_t light, EAttachType type, uint32_t target);
  void ReleaseAttachment(uint32_t light);
  void ReleaseLightsOf(EAttachType type, uint32_t target);

  QORVisCallbacks<CallbackItf> _callbacks;
  Choice<QORVisCamera> _cameras;
  Choice<QORVisAmbiance> _ambiances;
  QORVisSceneRegistry<Actor> _actors;
  QORVisSceneRegistry<Map> _maps;
  QORVisSceneRegistry<_Light> _lights;
  std::set<std::tuple<EAttachType, uint32_t, uint32_t>> _attachments;  // target and light
  QORVisReflectionSystem* _reflectionSystem = nullptr;
};
