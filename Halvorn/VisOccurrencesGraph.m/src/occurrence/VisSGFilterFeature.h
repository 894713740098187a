#pragma once

#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

class VisSGPostProcessHandler;

// What the filters of a bag cut away from its occurrence: a collection in each of the observer's clipping
// stores. Those of the enclosing features cut as well.
class VisSGFilterFeature
    : public VisSGFeatureOf<VisSGFilterFeature, VisSGFeature_Filter, VisSGObserverAllocationTable::Filters> {
 public:
  enum Kind { Planes, Spheres, Volumes, Curves, KindCount };

  // -1 for none. It stays the same through edits.
  int32_t GetCollection(Kind kind) const { return _collections[kind]; }
  // The filter's flags.
  uint32_t GetMode(Kind kind) const { return _modes[kind]; }
  bool IsSection() const { return _isSection; }
  const VisSGFilterFeature* GetEnclosingFeature() const { return _enclosing; }

 private:
  friend class VisSGFilterHandler;

  int32_t _collections[KindCount] = {-1, -1, -1, -1};
  uint32_t _modes[KindCount] = {};
  bool _isSection = false;
  const VisSGFilterFeature* _enclosing = nullptr;
};

// Follows each change at once, unless the variable "VisSGFilterFeatureLazyness" is 1: then its post-process
// does, and tells what came of all changes together.
class QOR_EXPORT VisSGFilterHandler : public VisSGHandlerOf<VisSGFilterFeature> {
 public:
  explicit VisSGFilterHandler(VisSGOccurrenceObserver& observer);
  // Whether anything is clipped, and anything with a section.
  void GetFilterFlags(bool& hasFilters, bool& hasSections) const;

 private:
  struct Cuts;

  Feature* _CreateFeature(QORRep& rep, Node* father, bool, bool) override;
  void DestroyFeature(Feature& feature) override;
  bool Refresh(Node& node) override;
  void Notify(Node& top) override;
  void UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) override;
  // Answers the details for the notifier.
  Flags Fill(VisSGFilterFeature& feature, const Cuts& cuts, QORRep& rep, Node* father);
  void RemoveCollection(VisSGFilterFeature& feature, VisSGFilterFeature::Kind kind);

  int _sections = 0;
  Flags _details;  // of the branch that is being updated
};

QOR_EXPORT VisSGPostProcessHandler* CreateClippingFilterPostProcess(VisSGOccurrenceObserver& observer);
