#pragma once

#include "scenegraph/QORVisSceneObject.h"

class QORVisReflectionProbe;
class QORVisSceneImpl;

// The reflection probes of a scene. A system belongs to its creator, and to a scene while it is set there.
class QOR_EXPORT QORVisReflectionSystem {
 public:
  enum EType : int32_t { eManual = 0, eUnknown = 1 };
  enum EEvent : uint32_t {
    eAttached = 0,  // with the scene
    eDetached = 1,  // likewise
    eDestroyed = 2,
    eMapsSizeChanged = 3,
    eProbeInserted = 4,  // with the probe
    eProbeRemoved = 5    // likewise, before it goes
  };

  class CallbackItf {
   public:
    virtual void OnReflectionSystemEvent(const QORVisReflectionSystem* system, uint32_t event,
                                         const void* data) = 0;

   protected:
    ~CallbackItf() = default;
  };

  QORVisReflectionSystem(const QORVisReflectionSystem&) = delete;
  QORVisReflectionSystem& operator=(const QORVisReflectionSystem&) = delete;
  // Refuses one that is in a scene.
  static bool Destroy(QORVisReflectionSystem* system);

  virtual EType GetType() const { return eUnknown; }
  bool IsInScene() const { return _scene != nullptr; }

  bool RegisterCallback(CallbackItf* callback) { return _callbacks.Add(callback); }
  bool UnregisterCallback(CallbackItf* callback) { return _callbacks.Remove(callback); }

 protected:
  QORVisReflectionSystem() = default;
  virtual ~QORVisReflectionSystem();

  void Fire(EEvent event, const void* data = nullptr) const;

 private:
  friend class QORVisSceneImpl;

  void _SetScene(QORVisSceneImpl* scene);

  QORVisSceneImpl* _scene = nullptr;
  QORVisCallbacks<CallbackItf> _callbacks;
};

// The application places the probes, and chooses the size of their maps: a power of two.
class QOR_EXPORT QORVisManualReflectionSystem : public QORVisReflectionSystem {
 public:
  // Priorities lie below it.
  static constexpr unsigned kMaxPriority = 4;

  static QORVisManualReflectionSystem* Create(unsigned mapsSize);
  EType GetType() const override { return eManual; }

  unsigned GetMapsSize() const { return _mapsSize; }
  bool SetMapsSize(unsigned size);

  // The system holds references of its own.
  bool InsertProbe(QORVisReflectionProbe* probe);
  bool RemoveProbe(QORVisReflectionProbe* probe);
  unsigned GetProbesCount() const { return static_cast<unsigned>(_probes.size()); }
  // With a reference for the caller; null beyond the last.
  QORVisReflectionProbe* GetProbe(unsigned index) const;

 private:
  explicit QORVisManualReflectionSystem(unsigned mapsSize) : _mapsSize(mapsSize) {}
  ~QORVisManualReflectionSystem() override;

  std::vector<QORVisReflectionProbe*> _probes;
  unsigned _mapsSize;
};
