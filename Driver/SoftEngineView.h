#pragma once

#include <unordered_map>
#include <unordered_set>

#include "SoftEngineBlock.h"
#include "SoftEngineScene.h"
#include "System/QORHandler.h"
#include "System/list.h"

class QOR3DViewpoint;
class QORSupport;
class QORVisGPUStorageManager;
class SoftEngineRecorder;
class VisMaterialApplication;
class VisSGUniqueOccurrenceIDHandler;

// What one window draws of a SoftEngineScene, in blocks that are recorded when something in them has changed,
// and drawn as they are until then.
class SoftEngineView {
 public:
  // The root hangs in the bag of a viewpoint, or is that bag.
  SoftEngineView(QORSupport& support, QORVisGPUStorageManager& storages, const QORRep& bag, QORRep& root);
  SoftEngineView(const SoftEngineView&) = delete;
  ~SoftEngineView();

  const VisSGOccurrenceObserver& GetObserver() const { return _scene->GetObserver(); }
  const QORRep& GetBag() const { return *_bag; }
  // Whether it still follows this root.
  bool Follows(const QORRep& root) const { return GetObserver().GetRootRep() == &root; }
  // Whether the scene has changed since it was last asked.
  bool CatchUp();
  bool IsOutdated() const { return _scene->IsOutdated(); }
  // Puts the blocks that are seen, in a window if there is one, before the display lists of the viewpoint, a
  // clone of the original, and takes them out again.
  void Show(QOR3DViewpoint& viewpoint, const QORScissorStruct* window);
  void Hide(QOR3DViewpoint& viewpoint);
  // Of those that are shown; null for another list.
  SoftEngineBlock* FindBlock(const QORDisplayList& displayList) const;

  // Whether something with this identifier may be in the window that is shown.
  bool ShowsIdentifier(uint32_t id) const { return _seenIdentifiers.contains(id); }

  // For the scene, which may tell while another window is drawn.
  void AddRow() { _hasNewRows = true; }
  void RemoveRow(uint32_t row);
  void MarkStale(uint32_t row);
  void MarkMoved(uint32_t row);
  void MarkAllStale();

 private:
  static constexpr uint32_t NoBlock = 0xFFFFFFFF;

  // Where a row of the scene is.
  struct Place {
    uint32_t block = NoBlock;  // while it isn't arranged
    uint32_t place = 0;        // in the block
    uint32_t id = 0;           // under which the support knows it
  };
  // All that the choice and the look of what is drawn depends on, beside the scene.
  struct Circumstances {
    bool operator==(const Circumstances&) const = default;
    std::array<int64_t, 6> values{};
    QORHandler<VisMaterialApplication> defaultMaterial;  // the blocks refer to it
  };

  Circumstances GetCircumstances(const QOR3DViewpoint& viewpoint) const;
  // Null unless the support picks by them.
  VisSGUniqueOccurrenceIDHandler* GetIdentifiers() const;
  void FollowIdentifiers();
  // Puts new rows where they stand in the scene: of faces at one depth the last one shows.
  void Arrange();
  // Null while it isn't arranged.
  SoftEngineBlock* GetBlock(uint32_t row) const;
  void Record(SoftEngineBlock& block, QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder);
  void RecordStale(QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder);
  void PlaceMoved(SoftEngineRecorder& recorder);
  void FindIdentifiers(QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder);

  QORSupport& _support;
  QORVisGPUStorageManager& _storages;
  const QORRep* const _bag;
  const std::shared_ptr<SoftEngineScene> _scene;
  std::vector<Place> _places;
  std::vector<std::unique_ptr<SoftEngineBlock>> _blocks;
  bool _hasNewRows = true;
  Circumstances _circumstances;
  bool _isEdited = true;
  std::unordered_map<const QORDisplayList*, SoftEngineBlock*> _shown;
  list<QORPooledDisplayList> _others;  // that the viewpoint has of its own, while the blocks show
  std::unordered_set<uint32_t> _seenIdentifiers;
  std::vector<VisSGOccurrenceNode*> _units;  // scratch
};
