#pragma once

#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "System/QORHolder.h"
#include "occurrence/VisSGOccurrenceObserver.h"

class SoftEngineView;

// What an observer tells of all below a root: a table of the occurrences. All windows that show the root
// share it, for it costs more than what each of them records.
class SoftEngineScene final : public IVisSGOccurrenceNotifier {
 public:
  // What is drawn as a unit; usually one occurrence.
  struct Row {
    VisSGOccurrenceNode* unit = nullptr;
    uint32_t users = 0;  // occurrences
  };

  static std::shared_ptr<SoftEngineScene> Get(QORRep& root);
  explicit SoftEngineScene(QORRep& root);
  ~SoftEngineScene() override;

  const VisSGOccurrenceObserver& GetObserver() const { return *_observer; }
  // A bag came to be drawn as a whole, or part by part, after its parts were entered: start anew.
  bool IsOutdated() const { return _isOutdated; }
  // The views hear of what has changed.
  void AddView(SoftEngineView& view) { _views.push_back(&view); }
  void RemoveView(SoftEngineView& view) { std::erase(_views, &view); }
  void CatchUp();

  const std::vector<Row>& GetRows() const { return _rows; }
  VisSGOccurrenceNode& GetUnit(uint32_t row) const { return *_rows[row].unit; }
  // Those that are taken, as they stand in the scene.
  std::vector<uint32_t> ListRows();

  void* OnOccurrenceCreated(VisSGOccurrenceObserver* observer, VisSGOccurrenceNode* node,
                            const VisSGOccurrenceModifiedFlags& flags) override;
  void OnOccurrenceDeleted(VisSGOccurrenceObserver* observer, void* userData) override;
  void OnOccurrenceModified(VisSGOccurrenceObserver* observer, VisSGOccurrenceNode* node,
                            const VisSGOccurrenceModifiedFlags& flags, void* userData) override;
  void OnResourcesModified(VisSGOccurrenceObserver* observer, VisSGFeatureType kind, unsigned begin,
                           unsigned end) override;

 private:
  bool HasUnitsBelow(const VisSGOccurrenceNode& bag);
  bool HasUnitAbove(const VisSGOccurrenceNode& node) const;
  uint32_t AddRow(VisSGOccurrenceNode& unit);
  void ListRows(const VisSGOccurrenceNode& node, std::vector<uint32_t>& rows);
  void TellUsersOfMaterials();
  void Follow();

  QORHolder<VisSGOccurrenceObserver> _observer;
  std::vector<SoftEngineView*> _views;
  std::vector<Row> _rows;
  std::vector<uint32_t> _freeRows;
  std::unordered_map<const VisSGOccurrenceNode*, uint32_t> _bags;  // the rows of those drawn as a unit
  std::unordered_set<unsigned> _changedMaterials;
  bool _isOutdated = false;
};
