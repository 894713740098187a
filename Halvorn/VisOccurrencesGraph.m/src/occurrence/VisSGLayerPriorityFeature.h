#pragma once

#include <optional>

#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

// When an occurrence is painted: by the priority of its custom rep, or by the layer of an ISO bag.
class VisSGLayerPriorityFeature : public VisSGFeatureOf<VisSGLayerPriorityFeature, VisSGFeature_LayerPriority,
                                                        VisSGObserverAllocationTable::LayerPriorities> {
 public:
  bool IsIsoPriority() const { return Has(HasIso); }
  unsigned GetIsoPriority() const { return IsIsoPriority() ? _bits >> IsoShift & 3 : DefaultIso; }
  void SetIsoPriority(bool on, unsigned priority) {
    Put(HasIso | 3 << IsoShift, on ? HasIso | priority << IsoShift : 0);
  }
  bool IsDrawPriority() const { return Has(HasDraw); }
  uint16_t GetDrawPriority() const { return static_cast<uint16_t>(_bits >> DrawShift); }
  void SetDrawPriority(bool on, uint16_t priority) {
    Put(HasDraw | 0xFFFF << DrawShift, (on ? HasDraw : 0) | uint64_t{priority} << DrawShift);
  }

 private:
  friend class VisSGLayerPriorityHandler;
  static constexpr uint64_t HasIso = 1 << 5, HasDraw = 1 << 6, HasIsoSons = 1 << 25,
                            AllBits = (2 * HasIsoSons - 1) & ~KindMask;
  static constexpr unsigned IsoShift = 7, DrawShift = 9, DefaultIso = 1;
};

// The selector of a change is a VisSGPriorityKind. An ISO bag has its layer, its later siblings the next one,
// up to the next such bag, and its father the default.
class QOR_EXPORT VisSGLayerPriorityHandler : public VisSGHandlerOf<VisSGLayerPriorityFeature> {
 public:
  explicit VisSGLayerPriorityHandler(VisSGOccurrenceObserver& observer)
      : VisSGHandlerOf(observer, OnlyObserved) {}
  void UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) override;
  // Of the bag's sons. They go by their order, so the compile post-process calls it, from the leaves up.
  void UpdateIsoPriorities(Node& bag);

 private:
  Feature* _CreateFeature(QORRep& rep, Node* father, bool, bool) override;
  bool Refresh(Node& node) override;
  // The node has a feature while that says anything. False when it stays the same.
  bool Change(Node& node, auto&& change);
  void _SetIsoPriority(Node& node, std::optional<unsigned> priority);
};
