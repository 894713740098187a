#pragma once

#include <unordered_map>
#include <unordered_set>

#include "SoftEngineBlock.h"
#include "System/QORHandler.h"
#include "System/QORHolder.h"
#include "occurrence/VisSGOccurrenceObserver.h"

class QOR3DBagRep;
class QOR3DViewpoint;
class QORSupport;
class QORVisGPUStorageManager;
class SoftEngineRecorder;
class VisMaterialApplication;
class VisSGUniqueOccurrenceIDHandler;

// The scene of one 3D viewpoint as its observer tells it: a table of the occurrences, in blocks that are
// recorded when something in them has changed, and drawn as they are until then.
class SoftEngineView final : public IVisSGOccurrenceNotifier {
 public:
  SoftEngineView(QORSupport& support, QORVisGPUStorageManager& storages, QOR3DBagRep& bag);
  ~SoftEngineView() override;

  const VisSGOccurrenceObserver& GetObserver() const { return *_observer; }
  // Whether it still follows this bag.
  bool Follows(const QORRep& bag) const { return _observer->GetRootRep() == &bag; }
  // Whether the scene has changed since it was last asked.
  bool CatchUp();
  // A bag came to be drawn as a whole, or part by part, after its parts were entered: start anew.
  bool IsOutdated() const { return _isOutdated; }
  // Puts the blocks that are seen before the display lists of the viewpoint, a clone of the original, and
  // takes them out again.
  void Show(QOR3DViewpoint& viewpoint);
  void Hide(QOR3DViewpoint& viewpoint);
  // Of those that are shown; null for another list.
  SoftEngineBlock* FindBlock(const QORDisplayList& displayList) const;

  void* OnOccurrenceCreated(VisSGOccurrenceObserver* observer, VisSGOccurrenceNode* node,
                            const VisSGOccurrenceModifiedFlags& flags) override;
  void OnOccurrenceDeleted(VisSGOccurrenceObserver* observer, void* userData) override;
  void OnOccurrenceModified(VisSGOccurrenceObserver* observer, VisSGOccurrenceNode* node,
                            const VisSGOccurrenceModifiedFlags& flags, void* userData) override;
  void OnResourcesModified(VisSGOccurrenceObserver* observer, VisSGFeatureType kind, unsigned begin,
                           unsigned end) override;

 private:
  static constexpr uint32_t NoBlock = 0xFFFFFFFF;

  // What is drawn as a unit; usually one occurrence.
  struct Row {
    VisSGOccurrenceNode* unit = nullptr;
    uint32_t block = NoBlock;  // while it isn't arranged
    uint32_t place = 0;        // in the block
    uint32_t users = 0;        // occurrences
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
  bool HasUnitsBelow(const VisSGOccurrenceNode& bag);
  bool HasUnitAbove(const VisSGOccurrenceNode& node) const;
  uint32_t AddRow(VisSGOccurrenceNode& unit);
  // Puts new rows where they stand in the scene: of faces at one depth the last one shows.
  void Arrange();
  void ListRows(const VisSGOccurrenceNode& node, std::vector<uint32_t>& rows);
  void Record(SoftEngineBlock& block, QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder);
  void RecordStale(QOR3DViewpoint& viewpoint, SoftEngineRecorder& recorder);
  void PlaceMoved(SoftEngineRecorder& recorder);
  // False when its records must be made anew.
  bool MarkMoved(const Row& row);
  void MarkStale(const Row& row);
  void MarkAllStale();
  void MarkUsersOfMaterialsStale();

  QORSupport& _support;
  QORVisGPUStorageManager& _storages;
  QORHolder<VisSGOccurrenceObserver> _observer;
  std::vector<Row> _rows;
  std::vector<uint32_t> _freeRows;
  std::unordered_map<const VisSGOccurrenceNode*, uint32_t> _bags;  // the rows of those drawn as a unit
  std::vector<std::unique_ptr<SoftEngineBlock>> _blocks;
  bool _hasNewRows = false;
  std::unordered_set<unsigned> _changedMaterials;
  Circumstances _circumstances;
  bool _isEdited = false, _isOutdated = false;
  std::unordered_map<const QORDisplayList*, SoftEngineBlock*> _shown;
  std::vector<QORPooledDisplayList*> _others;  // that the viewpoint has of its own, while the blocks show
  std::vector<VisSGOccurrenceNode*> _units;    // scratch
};
