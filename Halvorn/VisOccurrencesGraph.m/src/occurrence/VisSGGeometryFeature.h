#pragma once

#include <vector>

#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

// The materials that the primitives of an occurrence bring with them, and the state of its texture
// coordinates.
class VisSGGeometryFeature : public VisSGFeatureOf<VisSGGeometryFeature, VisSGFeature_Geometry,
                                                   VisSGObserverAllocationTable::Geometries> {
 public:
  // Ids of the observer's VisSGMaterialUpdateSubscriber.
  const uint32_t* GetMaterials() const { return _materials.data(); }
  uint32_t NumMaterials() const { return static_cast<uint32_t>(_materials.size()); }
  bool NeedRebuild(const std::vector<uint32_t>& ids) const { return ids != _materials; }
  bool AreTCUpToDate() const { return Has(TCUpToDate); }
  void SetTCUpToDate(bool on) { Set(TCUpToDate, on); }

 private:
  friend class VisSGGeometryHandler;
  static constexpr uint64_t TCUpToDate = 1 << 5;

  std::vector<uint32_t> _materials;
  size_t _late = 0;  // its place in the list of the handler, from 1 on
};

// The parameter of a change is a VisSGGeometryUpdate.
class QOR_EXPORT VisSGGeometryHandler : public VisSGHandlerOf<VisSGGeometryFeature> {
 public:
  explicit VisSGGeometryHandler(VisSGOccurrenceObserver& observer)
      : VisSGHandlerOf(observer, OnlyObserved | OnlyTerminal) {}

  void UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) override;
  void CatchUp() override;
  uint64_t GetFeatureSize(const Feature& feature) const override;

 private:
  Feature* _CreateFeature(QORRep& rep, Node* father, bool, bool) override;
  void DestroyFeature(Feature& feature) override;
  bool Refresh(Node& node) override;
  VisSGGeometryFeature* Enumerate(QORRep& rep);
  VisSGGeometryFeature* Copy(const VisSGGeometryFeature& known);
  // Answers whether the materials are others now.
  bool Replace(Node& node, Feature* fresh);
  void UpdateFeature_Recurse(uint32_t update, Node& node);

  // A host that dresses each face of a body would have all of them read again for each, in every place. Where
  // the notifier hears later, they are read when it asks.
  std::vector<VisSGGeometryFeature*> _late;
};
