#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "occurrence/VisSGEdgeEdit.h"

class QOR3DViewpoint;
class QORDisplayList;
class QORRepRender;
class QORSupport;
class QORVisGPUStorageManager;
class QORViewpoint;
class SoftEngineView;
struct SoftEngineBlock;

// Draws the 3D scenes of a support without a walk through them in each frame. Observers tell what changes,
// and each SoftEngineView keeps what it has to draw. The culling pass is left with what nobody observes, the
// highlights and the drawings.
class SoftEngine {
 public:
  SoftEngine(QORSupport& support, QORVisGPUStorageManager& storages);
  SoftEngine(const SoftEngine&) = delete;
  ~SoftEngine();

  // The one that draws the viewpoint in a support, or null.
  static SoftEngine* Find(const QORViewpoint& viewpoint);

  QORSupport& GetSupport() const { return _support; }
  // False in modes that cut, choose or outline reps by a rule of the support, where it stands aside.
  bool IsActive() const { return _isActive; }
  // Follows the viewpoints of the support.
  void BeginFrame();
  // The number of a picture, which another frame and any edit change.
  uint64_t CatchUp();
  // The render passes over all that the engine draws.
  void LeaveOut(QORRepRender& render) const;

  // While it lives, the viewpoint has what the engine draws of it among its display lists.
  class Presentation {
   public:
    Presentation(SoftEngine* engine, QORViewpoint* viewpoint);
    Presentation(const Presentation&) = delete;
    Presentation& operator=(const Presentation&) = delete;
    // The one that is recorded there, or null.
    SoftEngineBlock* FindBlock(const QORDisplayList& displayList) const;
    ~Presentation();

   private:
    SoftEngineView* _view = nullptr;
    QOR3DViewpoint* _viewpoint = nullptr;
    // A frame that computes texture coordinates edits parts. What observers do then waits for its end.
    std::optional<VisSGEdgeEdit> _edits;
  };

 private:
  bool Serves() const;
  // Null for a viewpoint whose scene it doesn't draw.
  SoftEngineView* FindView(QOR3DViewpoint& viewpoint) const;

  QORSupport& _support;
  QORVisGPUStorageManager& _storages;
  std::vector<std::unique_ptr<SoftEngineView>> _views;
  bool _isActive = false;
  uint64_t _picture = 0;
};
