#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "occurrence/VisSGEdgeEdit.h"

class QOR3DBagRep;
class QOR3DViewpoint;
class QORDisplayList;
class QORRep;
class QORRepRender;
class QORSupport;
class QORVisGPUStorageManager;
class VisSGOccurrenceObserver;
class QORViewpoint;
class SoftEngineView;
struct QORScissorStruct;
struct SoftEngineBlock;

// Draws the 3D scenes of a support without a walk through them in each frame. Observers tell what changes,
// and each SoftEngineView keeps what it has to draw. The culling pass is left with what nobody observes, the
// highlights and the drawings.
class SoftEngine {
 public:
  SoftEngine(QORSupport& support, QORVisGPUStorageManager& storages);
  SoftEngine(const SoftEngine&) = delete;
  ~SoftEngine();

  QORSupport& GetSupport() const { return _support; }
  // False in modes that cut, choose or outline reps by a rule of the support, where it stands aside.
  bool IsActive() const { return _isActive; }
  void BeginFrame();
  // Follows the viewpoints of the support. Answers the number of a picture, which another frame and any edit
  // change.
  uint64_t CatchUp();
  // The render passes over all that the engine draws.
  void LeaveOut(QORRepRender& render) const;
  // Whether it follows what hangs in the bag of a viewpoint, but not the bag.
  bool FollowsBelow(const QORRep& bag) const;
  // Of those that follow this rep and all below it; or null.
  const VisSGOccurrenceObserver* FindObserver(const QORRep& root) const;

  // While it lives, the viewpoint has what the engine draws of it among its display lists, or of a window
  // there.
  class Presentation {
   public:
    Presentation(SoftEngine* engine, QORViewpoint* viewpoint, const QORScissorStruct* window = nullptr);
    Presentation(const Presentation&) = delete;
    Presentation& operator=(const Presentation&) = delete;
    // The one that is recorded there, or null.
    SoftEngineBlock* FindBlock(const QORDisplayList& displayList) const;
    // In the window.
    bool ShowsIdentifier(uint32_t id) const;
    ~Presentation() { Hide(); }

   private:
    Presentation() = default;
    void Hide();

    std::vector<SoftEngineView*> _views;  // that are shown, one upon the other
    QOR3DViewpoint* _viewpoint = nullptr;
    // A frame that computes texture coordinates edits parts. What observers do then waits for its end.
    std::optional<VisSGEdgeEdit> _edits;
  };

 private:
  bool Serves() const;
  // Also within a frame: another thread may put a full body in the place of a root.
  void FollowRoots();
  // What is observed of a viewpoint: its bag, or what hangs there and may hang in other windows, too.
  std::vector<QORRep*> FindRoots(QOR3DBagRep& bag) const;
  // Those of a viewpoint, or of its clone; none when it doesn't draw the scene.
  std::vector<SoftEngineView*> FindViews(QOR3DViewpoint& viewpoint) const;

  QORSupport& _support;
  QORVisGPUStorageManager& _storages;
  std::vector<std::unique_ptr<SoftEngineView>> _views;
  bool _isActive = false;
  uint64_t _picture = 0;
  uint64_t _structure = 0;  // of all scenes, when the roots were looked up
};
