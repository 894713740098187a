#pragma once

#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

// When an occurrence is painted: by the priority of its custom rep, or by the layer of an ISO bag.
class VisSGLayerPriorityFeature : public VisSGFeatureOf<VisSGLayerPriorityFeature, VisSGFeature_LayerPriority,
                                                        VisSGObserverAllocationTable::LayerPriorities> {
 public:
  bool IsIsoPriority() const { return Has(HasIso); }
  unsigned GetIsoPriority() const { return IsIsoPriority() ? _bits >> IsoShift & 3 : 1; }
  void SetIsoPriority(bool on, unsigned priority) {
    Put(HasIso | 3 << IsoShift, on ? HasIso | priority << IsoShift : 0);
  }
  bool IsDrawPriority() const { return Has(HasDraw); }
  uint16_t GetDrawPriority() const { return static_cast<uint16_t>(_bits >> DrawShift); }
  void SetDrawPriority(bool on, uint16_t priority) {
    Put(HasDraw | 0xFFFF << DrawShift, (on ? HasDraw : 0) | uint64_t{priority} << DrawShift);
  }

 private:
  static constexpr uint64_t HasIso = 1 << 5, HasDraw = 1 << 6;
  static constexpr unsigned IsoShift = 7, DrawShift = 9;
};

// The selector of a change is a VisSGPriorityKind; its parameter is the layer of an ISO bag, whose later
// siblings get the next one, up to the next such bag.
class QOR_EXPORT VisSGLayerPriorityHandler : public VisSGHandlerOf<VisSGLayerPriorityFeature> {
 public:
  explicit VisSGLayerPriorityHandler(VisSGOccurrenceObserver& observer)
      : VisSGHandlerOf(observer, OnlyObserved) {}
  void UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) override;

 private:
  Feature* _CreateFeature(QORRep& rep, Node* father, bool, bool) override;
  VisSGLayerPriorityFeature* CreateDrawPriority(QORRep& rep);
  bool Refresh(Node& node) override;
  VisSGLayerPriorityFeature& MakeFeature(Node& node);
  void _SetIsoPriority(Node& node, unsigned priority);
};
