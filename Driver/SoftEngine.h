#pragma once

#include <memory>
#include <vector>

class QOR3DViewpoint;
class QORRepRender;
class QORSupport;
class QORVisGPUStorageManager;
class QORViewpoint;
class SoftEngineView;

// Draws the 3D scenes of a support without a walk through them in each frame. Observers tell what changes,
// and each SoftEngineView keeps what it has to draw. The culling pass is left with what nobody observes, the
// highlights and the drawings.
class SoftEngine {
 public:
  SoftEngine();
  ~SoftEngine();

  // Follows the viewpoints of the support and catches up with the edits; stands aside in modes that cut or
  // choose reps by a rule of the support.
  void BeginFrame(QORSupport& support, QORVisGPUStorageManager& storages);
  // The render passes over all that the engine draws.
  void LeaveOut(QORRepRender& render) const;

  // While it lives, the viewpoint has what the engine draws of it among its display lists.
  class Presentation {
   public:
    Presentation(const SoftEngine* engine, QORViewpoint* viewpoint);
    Presentation(const Presentation&) = delete;
    Presentation& operator=(const Presentation&) = delete;
    ~Presentation();

   private:
    SoftEngineView* _view = nullptr;
    QOR3DViewpoint* _viewpoint = nullptr;
  };

 private:
  static bool Serves(const QORSupport& support);

  std::vector<std::unique_ptr<SoftEngineView>> _views;
  bool _isActive = false;
};
