#pragma once

#include <map>
#include <memory>
#include <vector>

#include "System/QORHolder.h"
#include "composites/QORCompDrawInformations.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vIDrawable.h"
#include "graph/QORRepWeakRef.h"
#include "occurrence/IVisSGOccurrenceNotifier.h"

class BatchPlan;
class VisSGOccurrenceObserver;

// Draws the many small parts below a bag as a few batches. It is what the bag's drawable keeps with the bag,
// and follows the parts by an observer of its own. A batch can't take up an edit: after the first one, the
// bag is drawn part by part for good. It may move as a whole.
class QOR_EXPORT VisREAssemblyBatcher final : public vDrawableData, private IVisSGOccurrenceNotifier {
 public:
  using BatchingParameters = QORCompDrawInformations::BatchingParameters;

  // Null for what can't be merged; the log tells why. Of parts that also stand elsewhere a batch has copies,
  // which not every caller wants.
  static VisREAssemblyBatcher* CreateAndBatch(QORRep& rep, const BatchingParameters& parameters,
                                              bool mayCopy = true);
  // Within their limits.
  static BatchingParameters Clamp(BatchingParameters parameters);
  size_t GetSizeInBytes() const override { return sizeof(*this); }

  // False after an edit.
  bool CheckBatching() const { return !_isDisabled; }
  // Has the parts get the texture coordinates that materials above the bag ask for. False where this ends the
  // batches.
  bool MapParts();
  unsigned GetBatchCount() const { return static_cast<unsigned>(_matrices.size()); }
  // One for each batch.
  const QOR4x4Matrix* GetMatrices() const { return _matrices.data(); }
  const QOR3DBoundingSphere* GetSpheres() const { return _spheres.data(); }
  // For the caller, who can have it once. Null when the factory of the first request refused something.
  vDrawInformation* GetBatchDrawInfo(unsigned batch, vIDrawable::BufferFactory& factory);
  void EnumerateMaterials(vIDrawable::MaterialEnumerator& enumerator) const;

  // Has all observers look into the bag. Its composite must have the batcher.
  void Unbatch();

 private:
  using Observer = VisSGOccurrenceObserver;
  using Node = VisSGOccurrenceNode;
  using Flags = VisSGOccurrenceModifiedFlags;
  struct InfoDestroyer {
    void operator()(vDrawInformation* info) const;
  };
  struct Occurrence {
    const Node* node;
    QOR4x4Matrix placement;  // below the bag
  };

  VisREAssemblyBatcher(QORRep& rep, const BatchingParameters& parameters);
  ~VisREAssemblyBatcher() override;

  // Of reps that are drawn where they are, which all their occurrences share.
  using UnmovedInfos = std::map<const QORRep*, std::shared_ptr<vDrawInformation>>;

  // Both are false when something can't be merged.
  bool CollectAssemblies();
  bool Collect(const Occurrence& occurrence, UnmovedInfos& unmoved);
  QOR4x4Matrix GetPlacement(const Node& node) const;
  void FindMiddle();
  QORMathVector ChooseOrigin(const QOR3DBoundingSphere& part) const;

  void* OnOccurrenceCreated(Observer* observer, Node* node, const Flags& flags) override;
  void OnOccurrenceDeleted(Observer* observer, void* userData) override;
  void OnOccurrenceModified(Observer* observer, Node* node, const Flags& flags, void* userData) override;
  void OnResourcesModified(Observer* observer, VisSGFeatureType kind, unsigned begin, unsigned end) override;
  void OnRepLeftOut(Observer*) override { RequestUnbatch(); }
  void RequestUnbatch();

  QORRep_WR _rep;
  const BatchingParameters _parameters;
  QORHolder<Observer> _observer;
  std::vector<Occurrence> _occurrences;
  QORMathVector _middle;             // of all parts, or zero near the bag's own origin
  std::unique_ptr<BatchPlan> _plan;  // until the batches are built, all at the first request
  std::vector<std::unique_ptr<vDrawInformation, InfoDestroyer>> _infos;  // that nobody has fetched yet
  std::vector<QOR4x4Matrix> _matrices;
  std::vector<QOR3DBoundingSphere> _spheres;
  bool _isBatched = false, _hasUnsupported = false, _isUnbatching = false, _isDisabled = false;
};
